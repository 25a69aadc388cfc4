#pragma once
#include <cstdint>
#include <string>

struct sockaddr;

/// What every link to another machine asks first.
namespace Korvane::Net {

struct Place {
    std::string name; ///< or an address
    uint16_t port;
};

Place ReadPlace(const std::string& typed, uint16_t usualPort); ///< with a port behind a colon or without
std::string Text(const sockaddr* ip4);
std::string Resolve(const std::string& name); ///< its first IPv4 address; empty when there is none. It may take long
const char* TrustedCertificates();            ///< the file by which servers are told from those who pose as them

} // namespace Korvane::Net
