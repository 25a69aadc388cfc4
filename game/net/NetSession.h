#pragma once

namespace Korvane::Net {

/// The connection to the other machines of a match.
class NetSession {
public:
    bool IsHost = false;
};

} // namespace Korvane::Net
