#include "engine/input/InputDevices.h"

namespace Engine::InputDevices {
void Open() {}
void Read() {}
void Close() {}
} // namespace Engine::InputDevices
