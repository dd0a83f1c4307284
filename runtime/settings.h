// Settings of the user: sections of keys and values, as an INI file holds them. The file is the one that
// ROWFRAME_SETTINGS names, else rowframe/settings.ini in the user's configuration folder.
#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

// Names of sections and keys count in any case.
class ShrSettings {
public:
    ShrSettings() = default;
    static ShrSettings parse(std::u16string_view iniText);
    static ShrSettings parseFile(std::string_view content);
    // No settings at all when the file cannot be read.
    static ShrSettings load(const std::filesystem::path& file);

    std::optional<std::u16string_view> find(std::u16string_view section, std::u16string_view key) const;
    // On for "YES", "1" and "TRUE" in any case.
    bool isOn(std::u16string_view section, std::u16string_view key, bool otherwise) const;
    // The section has a key, or one whose name goes on with "/" has.
    bool hasSectionsFrom(std::u16string_view section) const;

private:
    std::map<std::u16string, std::u16string, std::less<>> m_values; // by section, line feed, key
};

std::filesystem::path ShrSettingsFolder(); // where that file lies

// The user's own settings. They are read once; any thread may ask.
std::u16string ShrProfileGetString(std::u16string_view section, std::u16string_view key,
                                   std::u16string_view otherwise = {});
int ShrProfileGetInt(std::u16string_view section, std::u16string_view key, int otherwise = 0);
bool ShrProfileIsOn(std::u16string_view section, std::u16string_view key, bool otherwise = false);
void ShrWinIniChanged(); // reads them again

// Other settings for the time that this object lives; for tests and tools. One after the other, last in, first out.
class ShrSettingsOverride {
public:
    explicit ShrSettingsOverride(ShrSettings settings);
    explicit ShrSettingsOverride(std::u16string_view iniText) : ShrSettingsOverride(ShrSettings::parse(iniText)) {}
    ~ShrSettingsOverride();
    ShrSettingsOverride(const ShrSettingsOverride&) = delete;

private:
    std::shared_ptr<const struct ShrUserProfile> m_before;
};
