#include "engine/core/Log.h"

#include <array>
#include <atomic>
#include <cstdio>
#include <mutex>

namespace Engine::Log {
namespace {

constexpr std::string_view Prefix = "[Korvane]";
std::mutex writing;
std::function<void(Level, std::string_view)> listening;
std::array<std::atomic<int>, 3> counts{};

} // namespace

void Write(Level level, std::string_view text)
{
    std::string line;
    if (!text.starts_with('['))
        line = fmt::format("{} ", Prefix);
    line += text;
    ++counts[static_cast<int>(level)];
    const std::lock_guard lock(writing);
    std::FILE* to = level == Level::Info ? stdout : stderr;
    const char* mark = level == Level::Error ? " (error)" : level == Level::Warning ? " (warning)" : "";
    std::fprintf(to, "%s%s\n", line.c_str(), mark);
    std::fflush(to);
    if (listening)
        listening(level, line);
}

void Listen(std::function<void(Level, std::string_view)> listener)
{
    const std::lock_guard lock(writing);
    listening = std::move(listener);
}

int Count(Level level) { return counts[static_cast<int>(level)]; }

} // namespace Engine::Log
