#include "engine/core/Settings.h"

#include "engine/core/Log.h"
#include "engine/core/Time.h"

#include <chrono>
#include <filesystem>
#include <memory>
#include <sqlite3.h>
#include <thread>

namespace Engine::Settings {
namespace {

struct Closer {
    void operator()(sqlite3* base) const { sqlite3_close(base); }
    void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};
using Base = std::unique_ptr<sqlite3, Closer>;
using Statement = std::unique_ptr<sqlite3_stmt, Closer>;

Base store;

constexpr int LongestWait = 2000; ///< milliseconds for another running copy to finish writing

/// Readies an open file; the answer is SQLite's.
int MakeReady(sqlite3* base)
{
    const auto judge = [](void*, int, char** verdict, char**) { return std::string_view(verdict[0]) == "ok" ? 0 : 1; };
    if (const int failure = sqlite3_exec(base, "PRAGMA quick_check(1)", judge, nullptr, nullptr))
        return failure == SQLITE_ABORT ? SQLITE_CORRUPT : failure;
    return sqlite3_exec(base,
                        "PRAGMA journal_mode=WAL; PRAGMA synchronous=FULL;"
                        "CREATE TABLE IF NOT EXISTS settings (key TEXT PRIMARY KEY, value) WITHOUT ROWID;",
                        nullptr, nullptr, nullptr);
}

/// The file ready for use, or none. `broken` tells whether what it holds is to blame, and not a lock or a missing right.
Base OpenBase(const std::string& path, bool& broken)
{
    sqlite3* raw = nullptr;
    int failure = sqlite3_open(path.c_str(), &raw);
    Base base(raw);
    if (!failure) {
        sqlite3_busy_timeout(raw, LongestWait);
        const double began = Time::Real();
        // Two copies that start on a new file at once get "busy" without a wait.
        while ((failure = MakeReady(raw)) == SQLITE_BUSY && Time::Real() - began < LongestWait / 1000.0)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    broken = failure == SQLITE_CORRUPT || failure == SQLITE_NOTADB;
    return failure ? nullptr : std::move(base);
}

Statement Prepare(const char* sql, std::string_view key)
{
    if (!store)
        OpenInMemory();
    sqlite3_stmt* statement = nullptr;
    if (sqlite3_prepare_v2(store.get(), sql, -1, &statement, nullptr) != SQLITE_OK) {
        Log::Error("Settings: {}", sqlite3_errmsg(store.get()));
        return nullptr;
    }
    sqlite3_bind_text(statement, 1, key.data(), static_cast<int>(key.size()), SQLITE_TRANSIENT);
    return Statement(statement);
}

/// The row that holds a value of this kind (one of SQLite's), or none.
Statement Find(std::string_view key, int kind)
{
    Statement row = Prepare("SELECT value FROM settings WHERE key = ?1", key);
    const bool found = row && sqlite3_step(row.get()) == SQLITE_ROW && sqlite3_column_type(row.get(), 0) == kind;
    return found ? std::move(row) : nullptr;
}

void Finish(const Statement& change, std::string_view key)
{
    if (change && sqlite3_step(change.get()) != SQLITE_DONE)
        Log::Error("Setting {} could not be stored: {}", key, sqlite3_errmsg(store.get()));
}

template <class Bind> void Set(std::string_view key, Bind&& bind)
{
    const Statement statement =
        Prepare("INSERT INTO settings (key, value) VALUES (?1, ?2) ON CONFLICT (key) DO UPDATE SET value = ?2", key);
    if (statement)
        bind(statement.get());
    Finish(statement, key);
}

} // namespace

void Open(const std::string& path)
{
    namespace fs = std::filesystem;
    std::error_code ignored;
    if (fs::path(path).has_parent_path())
        fs::create_directories(fs::path(path).parent_path(), ignored);
    bool broken = false;
    store = OpenBase(path, broken);
    if (broken) {
        std::string aside;
        for (int number = 1; aside.empty() || fs::exists(aside, ignored); ++number)
            aside = fmt::format("{}.broken-{}", path, number);
        fs::rename(path, aside, ignored);
        for (const char* ending : {"-wal", "-shm"}) // they belong to the broken file
            fs::rename(path + ending, aside + ending, ignored);
        Log::Error("The settings could not be read; they were set aside as {} and start anew.", aside);
        store = OpenBase(path, broken);
    }
    if (!store) {
        Log::Error("Settings cannot be stored in {}; they last until the game ends.", path);
        OpenInMemory();
    }
}

void OpenInMemory()
{
    bool broken = false;
    store = OpenBase(":memory:", broken);
}

int GetInt(std::string_view key, int fallback)
{
    const Statement row = Find(key, SQLITE_INTEGER);
    return row ? sqlite3_column_int(row.get(), 0) : fallback;
}
float GetFloat(std::string_view key, float fallback)
{
    const Statement row = Find(key, SQLITE_FLOAT);
    return row ? static_cast<float>(sqlite3_column_double(row.get(), 0)) : fallback;
}
std::string GetString(std::string_view key, std::string_view fallback)
{
    const Statement row = Find(key, SQLITE_TEXT);
    return std::string(row ? reinterpret_cast<const char*>(sqlite3_column_text(row.get(), 0)) : fallback);
}
void SetInt(std::string_view key, int value)
{
    Set(key, [&](sqlite3_stmt* s) { sqlite3_bind_int(s, 2, value); });
}
void SetFloat(std::string_view key, float value)
{
    Set(key, [&](sqlite3_stmt* s) { sqlite3_bind_double(s, 2, value); });
}
void SetString(std::string_view key, std::string_view value)
{
    Set(key, [&](sqlite3_stmt* s) { sqlite3_bind_text(s, 2, value.data(), static_cast<int>(value.size()), SQLITE_TRANSIENT); });
}
bool Has(std::string_view key)
{
    const Statement row = Prepare("SELECT 1 FROM settings WHERE key = ?1", key);
    return row && sqlite3_step(row.get()) == SQLITE_ROW;
}
void Delete(std::string_view key) { Finish(Prepare("DELETE FROM settings WHERE key = ?1", key), key); }

Together::Together() { sqlite3_exec(store.get(), "BEGIN IMMEDIATE", nullptr, nullptr, nullptr); }
Together::~Together() { sqlite3_exec(store.get(), "COMMIT", nullptr, nullptr, nullptr); }

} // namespace Engine::Settings
