// Rich text as plain data: paragraphs of runs, and rows of tables. It is read from and written as RTF (rtf.h), placed
// and drawn by layout.h, and edited in Qt's text document. Lengths are twips, 1440 to the inch.
#pragma once

#include "platform/draw/pictures/picture.h"
#include "platform/draw/text/font.h"
#include "platform/flags.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

inline constexpr int kTwipsPerInch = 1440;

// The bits are those that hosts use.
enum class CVTextStyle : std::uint8_t {
    bold = 0x01,
    underlined = 0x02,
    italic = 0x04,
    struckOut = 0x08,
    subscript = 0x10,
    superscript = 0x20,
};

// What it leaves open is taken from whoever shows the text.
struct CVRichFormat {
    std::u16string face;
    CVFontFamily family = CVFontFamily::any;
    int halfPoints = 0;
    RFFlags<CVTextStyle> styles;
    std::optional<CVColor> color, ground;

    bool operator==(const CVRichFormat&) const = default;
};

struct CVRichPicture {
    std::string file; // PNG or JPEG, as it came
    CVPicture picture;
    CVSize size;
};

struct CVRichRun {
    std::u16string text; // may hold tabs and line feeds
    CVRichFormat format;
    std::u16string field = {};                         // the name of an input field; the text is what it shows
    std::shared_ptr<const CVRichPicture> picture = {}; // in place of a text
};

enum class CVAlignment : std::int8_t { left, right, center, justified };
enum class CVListKind : std::int8_t { none, bullets, numbers };

struct CVTabStop {
    enum class Kind : std::int8_t { left, right, center, decimal };
    int position = 0;
    Kind kind = Kind::left;
};

struct CVParagraphFormat {
    CVAlignment alignment = CVAlignment::left;
    int leftIndent = 0, rightIndent = 0, firstIndent = 0; // the last counts from the first
    int spaceBefore = 0, spaceAfter = 0;
    int lineSpacing = 0;            // above 0 at least, below 0 exactly so much
    bool isSpacingMultiple = false; // 240 is one line then
    bool startsPage = false, isRightToLeft = false;
    CVListKind list = CVListKind::none;
    std::vector<CVTabStop> tabs;
};

struct CVParagraph {
    CVParagraphFormat format;
    std::u16string marker; // of an item in a list: its bullet or number
    std::vector<CVRichRun> runs;
    CVRichFormat endFormat; // gives an empty paragraph its height
};

enum class CVBorderSide : std::uint8_t { top = 1, left = 2, bottom = 4, right = 8 };
using CVBorderSides = RFFlags<CVBorderSide>;
inline constexpr CVBorderSides kAllBorderSides{CVBorderSide::top, CVBorderSide::left, CVBorderSide::bottom,
                                               CVBorderSide::right};

struct CVTableCell {
    int right = 0; // its edge, from the left of the text
    CVBorderSides borders = {};
    std::optional<CVColor> ground;
    std::vector<CVParagraph> paragraphs;
};

// A paragraph, or a row of a table when it has cells.
struct CVRichBlock {
    CVParagraph paragraph;
    std::vector<CVTableCell> cells = {};
    int left = 0, cellGap = 0;
};

struct CVRichText {
    std::vector<CVRichBlock> blocks;

    static CVRichText ofPlainText(std::u16string_view text);
    // Paragraphs and rows are divided by CR LF, cells by tabs.
    std::u16string plainText() const;
    // A <div> of paragraphs and tables, well formed as XML, too. Nothing of the text can become markup, and nothing in
    // it refers to another file.
    std::u16string html() const;

    // Gives every input field its text. With `takesItsLine`, a paragraph goes that holds nothing else to be seen.
    struct FieldValue {
        std::u16string text;
        bool takesItsLine = false;
        std::optional<CVColor> color = {};
    };
    void fillFields(const std::function<FieldValue(std::u16string_view name)>& valueOf);
};
