// A line of text whose letters join, change places, run from right to left or come from other fonts.
#pragma once

#include <QFont>
#include <QRawFont>
#include <QTextLayout>

#include <string>
#include <string_view>
#include <vector>

// Which glyphs come first, and whether it is known what they stand for. Finding that takes several times as long as the
// rest.
enum class CVGlyphOrder {
    any,  // nothing is known
    seen, // from left to right, as files usually keep them
    read  // as people read, also from the right
};

struct CVShapedText {
    // Glyphs of one font. Glyph 0 is the box for a character that no font has.
    struct Run {
        QRawFont font;
        std::vector<quint32> indexes;
        std::vector<QPointF> positions; // from the start of the base line
        // What each glyph stands for. Empty for a glyph that is only a part of a letter.
        std::vector<std::u16string> meanings;
        bool hasMarks = false; // some glyphs stand above or below others
    };

    std::vector<Run> runs;
    double width = 0;
    CVGlyphOrder order = CVGlyphOrder::any;
};

// Where no font can be had, Qt hands out a stand-in that has every character, but neither a name nor a file.
bool cvIsStandIn(const QRawFont& font);

CVShapedText cvShapeText(std::u16string_view text, const QFont& font, bool isRightToLeft, CVGlyphOrder order);

// Many fonts have Arabic or Hebrew only upright: in a text that should be slanted such letters stand rather than become
// boxes. And an emoji of several characters needs one font for all of them.
QList<QTextLayout::FormatRange> cvLettersOfOtherFonts(const QString& text, const QFont& font);
