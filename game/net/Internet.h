#pragma once
#include <cstdint>
#include <string>

struct sockaddr;

/// Addresses, names and certificates, for every link to another machine.
namespace Korvane::Net {

struct Place {
    std::string name; ///< or an address
    uint16_t port;
};

Place ReadPlace(const std::string& typed, uint16_t usualPort); ///< with a port behind a colon or without
std::string Text(const sockaddr* ip4);
std::string Resolve(const std::string& name); ///< its first IPv4 address; empty when there is none. It may take long
const char* TrustedCertificates();            ///< the file by which real servers are told from impostors

} // namespace Korvane::Net
