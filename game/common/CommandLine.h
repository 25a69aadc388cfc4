#pragma once
#include "engine/core/Math.h"

#include <optional>
#include <string>
#include <vector>

namespace Korvane {

/// The options with which the game was started.
struct CommandLine {
    std::string scene; ///< empty: the first one
    Engine::Int2 size{1280, 720};
    bool fullscreen = false;
    bool touch = false; ///< the controls of a phone, on any machine
    // For those who build the game: see tools/picture and tools/frametimes.
    std::optional<int> seed;           ///< of the levels, in place of their own
    std::optional<int> planet, sector; ///< where they lie; a planet above 3 is the uncharted one of that seed
    std::string picture;
    int series = 1;
    std::optional<float> after; ///< seconds until the (last) picture
    std::string keys;
    struct Pose {
        Engine::Vec3 position, degrees;
    }; ///< degrees: pitch, yaw, roll
    std::optional<Pose> pose;
    bool frametimes = false;
    float scale = 0; ///< of the scene's resolution; 0 follows the frame time
    float seconds = 20;
    bool matchTest = false; ///< the game plays a match by itself
    bool help = false;
    std::vector<std::string> all; ///< every word as it came

    /// Throws std::invalid_argument with one clear sentence.
    static CommandLine Parse(int count, const char* const* words);
    static std::string Usage(const std::vector<std::string>& scenes);

    // The switches of the test that plays a match by itself are looked up where they matter, in what the program was started
    // with.
    static bool Has(std::string_view name);                       ///< in capitals or not
    static std::string Value(std::string_view name);              ///< the word behind it; empty without
    static bool SameWord(std::string_view a, std::string_view b); ///< in capitals or not
};

} // namespace Korvane
