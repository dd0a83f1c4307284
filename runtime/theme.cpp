/*
 * Loads a theme and answers questions about its styles. A Style is only a pointer to the theme and
 * a path; its lookups go to the theme's settings with that path as the section, and part()
 * lengthens the path without testing whether such a section exists.
 */
#include "runtime/theme.h"

#include "runtime/text/text.h"

#include <charconv>

std::optional<ShrTheme> ShrTheme::load() {
    const std::filesystem::path file = ShrToUtf8(ShrProfileGetString(u"Theme", u"File"));
    if (file.empty())
        return std::nullopt;
    ShrTheme theme;
    theme.m_values = ShrSettings::load(file);
    theme.m_folder = file.parent_path();
    theme.m_styleNames = ShrProfileGetString(u"Theme", u"Style");
    return theme;
}

// There is no folder and no list of preferred styles here, only the one section.
ShrTheme ShrTheme::flatControls() {
    ShrTheme theme;
    theme.m_values = ShrSettings::parse(u"[controls]\nenabled=yes");
    return theme;
}

bool ShrTheme::Style::exists() const {
    return m_theme->m_values.hasSectionsFrom(m_path);
}

ShrTheme::Style ShrTheme::Style::part(std::u16string_view name) const {
    return {*m_theme, m_path + u'/' + std::u16string(name)};
}

// A missing value and an empty one look the same to the caller.
std::u16string_view ShrTheme::Style::text(std::u16string_view key) const {
    return m_theme->m_values.find(m_path, key).value_or(u"");
}

bool ShrTheme::Style::isOn(std::u16string_view key, bool otherwise) const {
    return m_theme->m_values.isOn(m_path, key, otherwise);
}

std::optional<CVColor> ShrTheme::Style::color(std::u16string_view key) const {
    const std::string written = ShrToUtf8(text(key));
    const char* end = written.data() + written.size();
    unsigned rgb = 0;
    // from_chars stops at the first character that is no hexadecimal digit, so it must have
    // reached the end. "#FF8000" gives 255, 128 and 0.
    if (written.size() != 7 || written[0] != '#' || std::from_chars(written.data() + 1, end, rgb, 16).ptr != end)
        return std::nullopt;
    return cvRgb(int(rgb >> 16), int(rgb >> 8 & 255), int(rgb & 255));
}

std::u16string ShrTheme::Style::file(std::u16string_view key) const {
    const std::u16string_view name = text(key);
    // By the rules of std::filesystem, an absolute name replaces the folder.
    return name.empty() ? std::u16string() : ShrFromUtf8((m_theme->m_folder / ShrToUtf8(name)).string());
}

bool ShrIsModernLook() {
    return ShrProfileIsOn(u"Graph", u"ModernLook", true);
}
