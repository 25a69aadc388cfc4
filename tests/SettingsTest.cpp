#include "engine/core/Settings.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

using namespace Engine;
namespace fs = std::filesystem;

namespace {

/// A folder of its own for each test.
class SettingsFile : public testing::Test {
protected:
    void SetUp() override { fs::create_directories(folder); }
    void TearDown() override
    {
        Settings::OpenInMemory();
        fs::remove_all(folder);
    }

    const fs::path folder = fs::temp_directory_path() / fmt::format("korvane-settings-{}", getpid());
    const fs::path file = folder / "settings.db", aside = folder / "settings.db.broken-1";
};

} // namespace

TEST_F(SettingsFile, KeepsValuesOfEachKind)
{
    Settings::Open(file);
    Settings::SetInt("Stars", 3);
    Settings::SetFloat("Volume", 0.5f);
    Settings::SetString("Name", "Ω'; DROP TABLE settings; --");
    Settings::SetInt("Stars", 4);
    Settings::SetInt("Gone", 1);
    Settings::Delete("Gone");
    Settings::OpenInMemory();
    EXPECT_FALSE(Settings::Has("Stars"));
    Settings::Open(file);
    EXPECT_EQ(Settings::GetInt("Stars"), 4);
    EXPECT_EQ(Settings::GetFloat("Volume"), 0.5f);
    EXPECT_EQ(Settings::GetString("Name"), "Ω'; DROP TABLE settings; --");
    EXPECT_EQ(Settings::GetInt("Gone", 7), 7);
    EXPECT_EQ(Settings::GetInt("Name", 7), 7);
    EXPECT_EQ(Settings::GetString("Stars", "none"), "none");
    Settings::SetFloat("Volume", NAN);
    EXPECT_EQ(Settings::GetFloat("Volume", 1), 1);
}

TEST_F(SettingsFile, IsSetAsideWhenBrokenAndNeverLost)
{
    const std::string rubbish(5000, 'x');
    std::ofstream(file) << rubbish;
    Settings::Open(file);
    Settings::SetInt("Stars", 3);
    EXPECT_EQ(Settings::GetInt("Stars"), 3);
    EXPECT_EQ(fs::file_size(aside), rubbish.size());

    for (int i = 0; i < 500; ++i)
        Settings::SetString(fmt::format("Key{}", i), "a value that fills a page or two");
    Settings::OpenInMemory(); // writes all into the one file
    std::fstream damaged(file, std::ios::in | std::ios::out | std::ios::binary);
    damaged.seekp(4096); // the table's own pages; the file's head is sound
    damaged << rubbish;
    damaged.close();
    Settings::Open(file);
    EXPECT_FALSE(Settings::Has("Stars"));
    EXPECT_TRUE(fs::exists(folder / "settings.db.broken-2"));
}

TEST_F(SettingsFile, StaysInPlaceWhenOnlyTheWayToItIsBarred)
{
    fs::create_directories(file); // cannot be opened, as a locked or forbidden file cannot
    Settings::Open(file);
    Settings::SetInt("Stars", 3);
    EXPECT_EQ(Settings::GetInt("Stars"), 3);
    EXPECT_TRUE(fs::is_directory(file));
    EXPECT_FALSE(fs::exists(aside));
}
