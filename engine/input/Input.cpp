#include "engine/input/Input.h"

namespace Engine::Input {
void Press(Key, bool) {}
} // namespace Engine::Input
