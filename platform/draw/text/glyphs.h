// A font as one thread uses it: glyphs and advances of plain text from tables, everything else shaped once and kept.
// Plain text is set without kerning, so that a width is a sum and measuring costs next to nothing.
#pragma once

#include "platform/draw/device.h"
#include "platform/draw/text/font.h"
#include "platform/draw/text/shaped_text.h"

#include <QFont>
#include <QRawFont>

#include <array>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

struct CVFont::Face {
    CVFontSpec spec;
    CVTextMetrics metrics;
};

// Glyphs of one font with their places on the base line.
struct CVPlacedGlyphs {
    const QRawFont& font;
    std::span<const quint32> indexes;
    std::span<const QPointF> positions;
    QSizeF scale;              // of the glyphs against those of the font; the positions are final
    std::u16string_view plain; // one character for every glyph; empty when the text was shaped as a whole
    std::span<const std::u16string> meanings = {}; // of shaped glyphs, unless the order is any; see CVShapedText
    bool hasMarks = false;

    std::u16string_view meaning(std::size_t glyph) const {
        return plain.empty() ? std::u16string_view(meanings[glyph]) : plain.substr(glyph, 1);
    }
};

constexpr std::u16string_view kCVNoFonts =
    u"The text cannot be drawn, as no font can be read. Install fonts, such as fonts-dejavu-core and "
    u"fonts-liberation. If they are installed, too many files may be open.";

// The whole pixels that a text takes.
int cvWholePixels(double width);

class CVGlyphs {
public:
    explicit CVGlyphs(const CVFontSpec& spec);
    static CVGlyphs& of(const CVFont& font); // of the present thread

    double width(std::u16string_view text, bool isRightToLeft = false);
    std::optional<double> plainWidth(std::u16string_view text); // nothing for a text that is not plain
    // How many characters from the start fit into the width.
    std::size_t fitting(std::u16string_view text, double width);
    std::optional<char32_t> missing(std::u16string_view text); // the first character that is drawn as a box
    // Calls `draw` for every run of one font, then for every line below or through the text `drawLine` with its
    // distance from the base line and its thickness.
    using Draw = std::function<void(const CVPlacedGlyphs&)>;
    using DrawLine = std::function<void(double below, double width, double thickness)>;
    void place(std::u16string_view text, const CVLineStyle& style, const Draw& draw, const DrawLine& drawLine,
               CVGlyphOrder order = CVGlyphOrder::any);

    bool isStandIn() const { return m_isStandIn; }    // no font can be had
    const QRawFont& ownFont() const { return m_raw; } // others stand in for what it lacks
    CVTextMetrics metrics() const;
    // In fractions of a pixel, which many lines add up to some.
    struct Height {
        double ascent, descent, leading;
    };
    Height exactHeight() const;
    const QFont& font() const { return m_font; }

private:
    struct Glyph {
        quint32 index = 0;
        float advance = 0;
    };
    static constexpr int kPageSize = 64;
    static constexpr char16_t kPlainEnd = 0x2400;
    using Page = std::array<Glyph, kPageSize>;

    const Glyph* plainGlyph(char16_t c) {
        if (c >= kPlainEnd)
            return nullptr;
        const Page* page = m_pages[c / kPageSize].get();
        const Glyph& glyph = (page ? *page : readPage(c / kPageSize))[c % kPageSize];
        return glyph.index ? &glyph : nullptr;
    }
    const Page& readPage(int number);
    const CVShapedText& shaped(std::u16string_view text, bool isRightToLeft, CVGlyphOrder order = CVGlyphOrder::any);
    double placeShaped(const CVShapedText& line, double wordGap, const Draw& draw);

    // Qt's fonts have sizes of whole pixels: exact sizes and widths are had by scaling.
    QFont m_font;
    QRawFont m_raw, m_large; // the same font, so large that its advances are not rounded
    QSizeF m_scale;
    double m_extra; // after every character
    bool m_isUnderlined, m_isStruckOut, m_isStandIn;
    std::array<std::unique_ptr<Page>, kPlainEnd / kPageSize> m_pages;
    // Of the shaped texts the older half goes when the newer is full.
    std::unordered_map<std::u16string, CVShapedText> m_shaped, m_shapedBefore;
    std::vector<quint32> m_indexes; // of the text being placed
    std::vector<QPointF> m_positions;
};
