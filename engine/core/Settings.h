#pragma once
#include <string>
#include <string_view>

/// Stored values by key: integers, floats and strings that outlive the program. A change is on disk when the call
/// returns, whatever crashes next. What cannot be stored lasts until the game ends, and a line in the log says so; it is
/// tried again with the next change. Each running copy of the game goes by what it read at its start and changed itself.
namespace Engine::Settings {

/// Uses this file from now on. A file that cannot be read is set aside under a new name, never overwritten.
void Open(const std::string& path);
void OpenInMemory(); ///< for tests: nothing is stored
void Finish();       ///< waits for what is stored `Soon`
bool IsOutdated();   ///< another copy of the game has stored first what `Together` counts, so this one's is lost

// What was stored as another kind reads as the fallback.
int GetInt(std::string_view key, int fallback = 0);
float GetFloat(std::string_view key, float fallback = 0);
std::string GetString(std::string_view key, std::string_view fallback = "");
void SetInt(std::string_view key, int value);
void SetFloat(std::string_view key, float value);
void SetString(std::string_view key, std::string_view value);
bool Has(std::string_view key);
void Delete(std::string_view key);

/// A disk may take longer than a picture: while the game is flown, another thread waits for it.
enum class When { Now, Soon };

/// What is changed while one is open is stored as a whole or not at all.
class Together {
public:
    /// `count` is the key of a number that goes up by one each time. Once another copy of the game has stored under it since
    /// this one read or stored it last, nothing is stored any more: what that copy stored is newer.
    explicit Together(std::string_view count = {}, When when = When::Now);
    ~Together();
    Together(const Together&) = delete;

private:
    When when;
};

} // namespace Engine::Settings
