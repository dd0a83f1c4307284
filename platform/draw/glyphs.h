// A font as one thread uses it: glyphs and advances of plain text from tables, everything else shaped once and kept.
// Plain text is set without kerning, so that a width is a sum and measuring costs next to nothing.
#pragma once

#include "platform/draw/device.h"
#include "platform/draw/font.h"

#include <QFont>
#include <QGlyphRun>
#include <QRawFont>

#include <array>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

class QPainter;

struct CVFont::Face {
    CVFontSpec spec;
    CVTextMetrics metrics;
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
    void draw(QPainter& painter, std::u16string_view text, QPointF at, const CVLineStyle& style);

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
    bool isPlain(std::u16string_view text);
    const ShapedText& shaped(std::u16string_view text, bool isRightToLeft);
    void drawShaped(QPainter& painter, std::u16string_view text, QPointF at, const CVLineStyle& style);
    void drawLines(QPainter& painter, QPointF at, double width); // below and through the text

    QFont m_font;
    QRawFont m_raw;
    double m_extra; // after every character
    bool m_isUnderlined, m_isStruckOut;
    std::array<std::unique_ptr<Page>, kPlainEnd / kPageSize> m_pages;
    std::unordered_map<std::u16string, ShapedText> m_shaped,
        m_shapedBefore;             // the older half goes when the newer is full
    std::vector<quint32> m_indexes; // of the text being drawn
    std::vector<QPointF> m_positions;
    QGlyphRun m_run;
};
