#include "game/net/Internet.h"

#include <arpa/inet.h>
#include <charconv>
#include <cstdlib>
#include <netdb.h>

namespace Korvane::Net {

Place ReadPlace(const std::string& typed, uint16_t usualPort)
{
    const size_t from = typed.find_first_not_of(" \t\r\n"), to = typed.find_last_not_of(" \t\r\n");
    const std::string all = from == std::string::npos ? "" : typed.substr(from, to - from + 1);
    if (const size_t colon = all.rfind(':'); colon != std::string::npos && colon > 0) {
        const char *begin = all.data() + colon + 1, *end = all.data() + all.size();
        uint16_t port = 0;
        if (const auto [rest, error] = std::from_chars(begin, end, port); error == std::errc() && rest == end && port > 0)
            return {all.substr(0, colon), port};
    }
    return {all, usualPort};
}

std::string Text(const sockaddr* address)
{
    char text[INET_ADDRSTRLEN];
    const auto* ip = reinterpret_cast<const sockaddr_in*>(address);
    return inet_ntop(AF_INET, &ip->sin_addr, text, sizeof text) ? text : "";
}

std::string Resolve(const std::string& name)
{
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_DGRAM;
    addrinfo* found = nullptr;
    if (name.empty() || getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0)
        return {};
    const std::string ip = Text(found->ai_addr);
    freeaddrinfo(found);
    return ip;
}

const char* TrustedCertificates()
{
    const char* own = std::getenv("SSL_CERT_FILE"); // which other programs go by, too
    return own && *own ? own : "/etc/ssl/certs/ca-certificates.crt";
}

} // namespace Korvane::Net
