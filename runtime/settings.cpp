/*
 * Reads settings from text in sections with "key=value" lines, and keeps those of the user as a
 * profile for the whole process. The profile is loaded on first use and never changed in place: a
 * new one takes its place as a whole, so readers on other threads go on with the one they hold.
 * Lookups ignore the case of sections and keys, since both storing and finding go through
 * fullKey().
 */
#include "runtime/settings.h"

#include "platform/files.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"
#include "runtime/user_profile.h"
#include "runtime/value/number_text.h"

#include <atomic>
#include <cstdlib>

namespace {

// A line break cannot occur in a section or key that was parsed, so no two pairs share a full key:
// "a" with "bc" differs from "ab" with "c".
std::u16string fullKey(std::u16string_view section, std::u16string_view key) {
    return ShrLower(section) + u'\n' + ShrLower(key);
}

// The first variable that is set decides, and the working directory serves when there is no home.
// ROWFRAME_SETTINGS names the file itself, the others a folder above it.
std::filesystem::path userFile() {
    if (const char* named = std::getenv("ROWFRAME_SETTINGS"))
        return named;
    if (const char* folder = std::getenv("XDG_CONFIG_HOME"); folder && *folder)
        return std::filesystem::path(folder) / "rowframe/settings.ini";
    const char* home = std::getenv("HOME");
    return std::filesystem::path(home ? home : ".") / ".config/rowframe/settings.ini";
}

std::atomic<std::shared_ptr<const ShrUserProfile>>& currentProfile() {
    static std::atomic<std::shared_ptr<const ShrUserProfile>> profile(
        std::make_shared<ShrUserProfile>(ShrSettings::load(userFile())));
    return profile;
}

// A no-break space stays: many regions group digits with it.
std::u16string_view trimmed(std::u16string_view text) {
    constexpr std::u16string_view kBlanks = u" \t";
    const size_t start = text.find_first_not_of(kBlanks);
    return start == text.npos ? std::u16string_view() : text.substr(start, text.find_last_not_of(kBlanks) + 1 - start);
}

} // namespace

std::shared_ptr<const ShrUserProfile> shrUserProfile() {
    return currentProfile().load();
}

ShrSettings ShrSettings::parse(std::u16string_view text) {
    ShrSettings settings;
    std::u16string section;
    while (!text.empty()) {
        // Either character ends a line. Between the two of "\r\n" lies an empty line, which is
        // skipped.
        size_t end = std::min(text.find_first_of(u"\r\n"), text.size());
        std::u16string_view line = trimmed(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
        if (line.empty() || line[0] == u';')
            continue;
        if (line[0] == u'[') {
            // For "[intl]" the bracket is found at 5, and 4 characters from 1 on are the name.
            // Without a closing bracket the rest of the line is the name.
            section = ShrTrim(line.substr(1, line.find(u']') - 1));
            continue;
        }
        // The first equals sign divides the line, so a value may contain more of them.
        size_t equals = line.find(u'=');
        if (equals == line.npos)
            continue;
        std::u16string_view value = trimmed(line.substr(equals + 1));
        // Only a matching pair is taken off, which lets a value keep blanks at its ends. A single
        // quotation mark alone stays.
        bool isQuoted = value.size() >= 2 && (value[0] == u'"' || value[0] == u'\'') && value.back() == value[0];
        if (isQuoted)
            value = value.substr(1, value.size() - 2);
        // The first of two equal keys counts.
        settings.m_values.try_emplace(fullKey(section, ShrTrim(line.substr(0, equals))), value);
    }
    return settings;
}

ShrSettings ShrSettings::parseFile(std::string_view content) {
    // Not in the user's code page: that is itself a setting.
    return parse(ShrDecodeText(content, kWesternCodePage));
}

ShrSettings ShrSettings::load(const std::filesystem::path& file) {
    // A file that cannot be read gives empty settings, so that each caller gets its own fallback.
    return parseFile(cvReadFile(file.u16string()).value_or(""));
}

// The view points into these settings and is valid only as long as they are.
std::optional<std::u16string_view> ShrSettings::find(std::u16string_view section, std::u16string_view key) const {
    auto found = m_values.find(fullKey(section, key));
    return found == m_values.end() ? std::nullopt : std::optional<std::u16string_view>(found->second);
}

bool ShrSettings::isOn(std::u16string_view section, std::u16string_view key, bool otherwise) const {
    const auto value = find(section, key);
    if (!value)
        return otherwise;
    // Any other value that is present means off, whatever the fallback: "on" and "2" do too.
    return ShrEqualsIgnoringCase(*value, u"yes") || ShrEqualsIgnoringCase(*value, u"true") || *value == u"1";
}

// Full keys are sorted, so the first one not below a start tells whether any begins with it. For
// "db" that finds keys in "db" and in "db/test", but not in "dbx"; a section without keys is not
// found.
bool ShrSettings::hasSectionsFrom(std::u16string_view section) const {
    const auto hasKeyFrom = [&](const std::u16string& start) {
        const auto next = m_values.lower_bound(start);
        return next != m_values.end() && next->first.starts_with(start);
    };
    return hasKeyFrom(fullKey(section, {})) || hasKeyFrom(ShrLower(section) + u'/');
}

std::u16string ShrProfileGetString(std::u16string_view section, std::u16string_view key,
                                   std::u16string_view otherwise) {
    // Copied before the statement ends, because the profile that the view points into may go with
    // it.
    return std::u16string(shrUserProfile()->settings.find(section, key).value_or(otherwise));
}

int ShrProfileGetInt(std::u16string_view section, std::u16string_view key, int otherwise) {
    return rfReadLeadingInteger(ShrProfileGetString(section, key), otherwise);
}

bool ShrProfileIsOn(std::u16string_view section, std::u16string_view key, bool otherwise) {
    return shrUserProfile()->settings.isOn(section, key, otherwise);
}

void ShrWinIniChanged() {
    currentProfile().store(std::make_shared<ShrUserProfile>(ShrSettings::load(userFile())));
}

// Overrides may be nested if they end in reverse order, as each puts back the profile that it
// found.
ShrSettingsOverride::ShrSettingsOverride(ShrSettings settings)
    : m_before(currentProfile().exchange(std::make_shared<ShrUserProfile>(std::move(settings)))) {}

ShrSettingsOverride::~ShrSettingsOverride() {
    currentProfile().store(m_before);
}

std::filesystem::path ShrSettingsFolder() {
    return userFile().parent_path();
}
