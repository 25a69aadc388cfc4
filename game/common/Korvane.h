#pragma once

namespace Engine {
}

namespace Korvane {
using namespace Engine; // the game speaks the engine's words: Vec3, Component, Ref ...
}
