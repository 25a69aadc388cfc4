#include "engine/audio/AudioDevice.h"

namespace Engine::AudioDevice {
void Open(bool) {}
void Update() {}
void Close() {}
} // namespace Engine::AudioDevice
