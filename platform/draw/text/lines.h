// Where the lines of a text end.
#pragma once

#include "platform/draw/text/glyphs.h"
#include "platform/draw/text/text.h"

#include <cmath>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct CVTextLine {
    std::u16string_view text;
    bool endsParagraph = true;
};

// The text as it is drawn: without prefix marks, tabs and line ends where those are only blanks.
class CVPreparedText {
public:
    // The text must stay as long as this does.
    CVPreparedText(std::u16string_view text, CVTextFlags flags);
    CVPreparedText(const CVPreparedText&) = delete;

    std::u16string_view text() const { return m_text; }
    // The character behind a prefix mark, or npos.
    std::size_t underlined() const { return m_underlined; }

private:
    std::u16string_view m_text;
    std::u16string m_changed;
    std::size_t m_underlined = std::u16string::npos;
};

class CVLineBreaker {
public:
    CVLineBreaker(const CVFont& font, CVTextFlags flags, const CVLineBreaks* breaks);

    double width(std::u16string_view text) const;
    // Tells where each part between two tabs begins.
    template <typename Draw>
    void forEachTabbedPart(std::u16string_view text, Draw draw) const {
        double x = 0;
        while (true) {
            const std::size_t tab = text.find(u'\t');
            const std::u16string_view part = text.substr(0, tab);
            draw(part, x);
            if (tab == text.npos)
                return;
            x += m_glyphs.width(part);
            x = (std::floor(x / m_tab) + 1) * m_tab;
            text.remove_prefix(tab + 1);
        }
    }

    // Nothing in the text ends its line or stands for something else. That is so of nearly all texts.
    bool staysOnOneLine(std::u16string_view text, double width) const;
    std::vector<CVTextLine> breakLines(std::u16string_view text, double width) const;
    // What fits into the line where lines are broken for another device must not be cut here.
    bool fitsElsewhere(std::u16string_view text, double width) const;
    std::u16string withEllipsis(std::u16string_view text, double width) const;

private:
    void wrap(std::u16string_view text, double width, std::vector<CVTextLine>& lines) const;
    std::size_t countFitting(std::u16string_view text, double width) const;
    std::size_t breakPosition(std::u16string_view text, double width) const;

    CVGlyphs &m_glyphs, &m_breaking;
    double m_breakScale;
    CVTextFlags m_flags;
    double m_tab;
};
