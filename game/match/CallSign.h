#pragma once
#include <string>

/// How pilots may call themselves.
namespace Korvane::Net::CallSign {

/// What a pilot has typed, as capitals: letters and digits of all scripts that the game can draw, blanks, "-" and "_", 16 at
/// most.
std::string Spell(std::string_view typed);

} // namespace Korvane::Net::CallSign
