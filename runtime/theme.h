// A theme: styles in an INI file that the user's settings name ([Theme] File=...). A section is a style, and styles lie
// within each other as files do in folders: [report/grid/column]. docs/themes.md lists what the engine reads.
#pragma once

#include "platform/draw/color.h"
#include "runtime/settings.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

class ShrTheme {
public:
    // Reads the file anew. None when the settings name no file.
    static std::optional<ShrTheme> load();
    // Flat buttons and boxes, and nothing else.
    static ShrTheme flatControls();

    // A view of the theme, which must outlive it. A style that the theme does not have has no values and no parts.
    class Style {
    public:
        Style(const ShrTheme& theme, std::u16string path) : m_theme(&theme), m_path(std::move(path)) {}

        // It has a value or a part.
        bool exists() const;
        // It exists and does not say "enabled=no".
        bool isEnabled() const { return exists() && isOn(u"enabled", true); }
        Style part(std::u16string_view name) const;

        std::u16string_view text(std::u16string_view key) const;
        bool isOn(std::u16string_view key, bool otherwise) const;
        // "#RRGGBB"; none for anything else.
        std::optional<CVColor> color(std::u16string_view key) const;
        // A name counts from the folder of the theme. Empty for none.
        std::u16string file(std::u16string_view key) const;

    private:
        const ShrTheme* m_theme;
        std::u16string m_path;
    };
    Style style(std::u16string_view name) const { return {*this, std::u16string(name)}; }

    // Of the styles that the user prefers for reports, separated by commas, the best one first.
    std::u16string_view styleNames() const { return m_styleNames; }

private:
    ShrSettings m_values;
    std::filesystem::path m_folder;
    std::u16string m_styleNames;
};

// Of graphs and of generated reports. On unless the user's settings say [Graph] ModernLook=no.
bool ShrIsModernLook();
