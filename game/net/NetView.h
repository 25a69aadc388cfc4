#pragma once

namespace Korvane::Net::NetView {

/// One of the match's screens is open; nobody else reads input.
inline bool MenuOpen = false;

} // namespace Korvane::Net::NetView
