// A font as one thread uses it: glyphs and advances of plain text from tables, everything else shaped once and kept.
// Plain text is set without kerning, so that a width is a sum and measuring costs next to nothing.
#pragma once

#include "platform/draw/device.h"
#include "platform/draw/text/font.h"

#include <QFont>
#include <QGlyphRun>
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
    QPointF offset;            // to be added to every position
    std::u16string_view plain; // one character for every glyph; empty when the text was shaped as a whole
};

// The whole pixels that a text takes.
int cvWholePixels(double width);

class CVGlyphs {
public:
    explicit CVGlyphs(const CVFontSpec& spec);
    static CVGlyphs& of(const CVFont& font); // of the present thread

    double width(std::u16string_view text, bool isRightToLeft = false);
    // How many characters from the start fit into the width.
    std::size_t fitting(std::u16string_view text, double width);
    // Calls `draw` for every run of one font, then for every line below or through the text `drawLine` with its
    // distance from the base line and its thickness. Gives the width.
    using Draw = std::function<void(const CVPlacedGlyphs&)>;
    using DrawLine = std::function<void(double below, double width, double thickness)>;
    void place(std::u16string_view text, const CVLineStyle& style, const Draw& draw, const DrawLine& drawLine);

    CVTextMetrics metrics() const;

private:
    struct Glyph {
        quint32 index = 0;
        float advance = 0;
    };
    static constexpr int kPageSize = 64;
    static constexpr char16_t kPlainEnd = 0x2400;
    using Page = std::array<Glyph, kPageSize>;

    struct ShapedText {
        QList<QGlyphRun> runs;
        QPointF origin; // of the base line within the runs
        double width = 0;
    };

    const Glyph* plainGlyph(char16_t c);
    const ShapedText& shaped(std::u16string_view text, bool isRightToLeft);
    double placeShaped(std::u16string_view text, const CVLineStyle& style, const Draw& draw);

    QFont m_font;
    QRawFont m_raw;
    double m_extra; // after every character
    bool m_isUnderlined, m_isStruckOut;
    std::array<std::unique_ptr<Page>, kPlainEnd / kPageSize> m_pages;
    std::unordered_map<std::u16string, ShapedText> m_shaped,
        m_shapedBefore;             // the older half goes when the newer is full
    std::vector<quint32> m_indexes; // of the text being placed
    std::vector<QPointF> m_positions;
};
