#pragma once

namespace Korvane::Net {

/// The connection to the other machines of a match.
class NetSession {
public:
    bool IsHost = false;
    bool IsCoop = false; ///< the pilots play the campaign together
};

} // namespace Korvane::Net
