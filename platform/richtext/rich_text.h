// Rich text as plain data: paragraphs of runs, and rows of tables. It is read from and written as RTF (rtf.h), placed
// and drawn by layout.h, and edited in Qt's text document. Lengths are twips, 1440 to the inch.
#pragma once

#include "platform/draw/pictures/picture.h"
#include "platform/draw/text/font.h"
#include "platform/flags.h"
#include "platform/richtext/lists.h"

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

inline constexpr int kTwipsPerInch = 1440, kCVUsualHalfPoints = 24;

// The bits are those that hosts use.
enum class CVTextStyle : std::uint8_t {
    bold = 0x01,
    underlined = 0x02,
    italic = 0x04,
    struckOut = 0x08,
    subscript = 0x10,
    superscript = 0x20,
};

enum class CVCapitals : std::int8_t { asWritten, all, small };

// What it leaves open is taken from whoever shows the text.
struct CVRichFormat {
    std::u16string face;
    CVFontFamily family = CVFontFamily::any;
    int halfPoints = 0;
    RFFlags<CVTextStyle> styles;
    int letterGap = 0; // behind each
    std::optional<CVColor> color, ground;
    CVCapitals capitals = CVCapitals::asWritten; // of an input field, whose letters come later
    std::u16string others = {};                  // words of RTF that nobody here reads, such as the language

    int smallCapitals() const { return (halfPoints ? halfPoints : kCVUsualHalfPoints) * 4 / 5; } // their size
    bool operator==(const CVRichFormat&) const = default;
};

// How lines go around what hangs beside them: on both sides, on one, on the wider one, or not at all.
enum class CVWrap : std::int8_t { both, left, right, widest, below, through };

// Where a picture hangs, and from what that counts: its paragraph, the margins, or the edges of the sheet.
struct CVHangingPlace {
    enum class From : std::int8_t { text, margin, sheet };
    enum class Side : std::int8_t { begin, middle, end }; // of that, where the corner counts from
    CVPoint corner;
    From across = From::text, down = From::text;
    Side sideAcross = Side::begin, sideDown = Side::begin;
    CVWrap wrap = CVWrap::both;
    bool isBehindText = false;
    CVRect gap = {180, 0, 180, 0}; // that lines leave on each side

    bool operator==(const CVHangingPlace&) const = default;
};

struct CVRichPicture {
    std::string file; // PNG or JPEG, as it came
    CVPicture picture;
    CVSize size;
    std::optional<CVHangingPlace> place = {}; // unless it stands in its line like a letter
};

// What stands in the instruction of a rule beside its words. In the rule's text, each is a character.
struct CVRuleLooks {
    std::vector<std::shared_ptr<const CVRichPicture>> pictures; // from kCVFirstPicture on
    std::vector<CVRichFormat> formats;                          // from kCVFirstLook on; of the words behind it
};

struct CVRichRun {
    std::u16string text; // may hold tabs and line feeds
    CVRichFormat format;
    std::u16string field = {};                         // the name of an input field; the text is what it shows
    std::shared_ptr<const CVRichPicture> picture = {}; // in place of a text
    // RTF that nobody edits here, like a frame or a footnote. Text and picture show what is in it.
    std::shared_ptr<const std::u16string> kept = {};
    std::u16string switches = {}; // of an input field, for word processors: how they show its value
    int language = 0;             // in which it writes dates, as office documents count them; 0 when that is open
    std::shared_ptr<const CVRuleLooks> looks = {}; // of what a rule chooses

    bool operator==(const CVRichRun&) const = default;
};

// None of these is a character of any text.
inline constexpr char16_t kCVFirstPicture = u'\uFDD0', kCVLastPicture = u'\uFDDF', kCVFirstLook = u'\uFDE0',
                          kCVLastLook = u'\uFDEF';

enum class CVAlignment : std::int8_t { left, right, center, justified };

struct CVTabStop {
    enum class Kind : std::int8_t { left, right, center, decimal };
    enum class Leader : std::int8_t { none, dots, middleDots, hyphens, line, thickLine, equalSigns }; // up to it
    int position = 0;
    Kind kind = Kind::left;
    Leader leader = Leader::none;

    bool operator==(const CVTabStop&) const = default;
};

// Where a page may not end, and the lines around a paragraph: what is seen on paper alone.
enum class CVParagraphBit : std::uint8_t {
    staysWithNext = 1 << 0,
    staysWhole = 1 << 1,
    leavesNoLineAlone = 1 << 2, // neither its first nor its last one
    lineAbove = 1 << 3,
    lineBelow = 1 << 4,
    linesBeside = 1 << 5,
};

struct CVParagraphFormat {
    CVAlignment alignment = CVAlignment::left;
    int leftIndent = 0, rightIndent = 0, firstIndent = 0; // the last counts from the first
    int spaceBefore = 0, spaceAfter = 0;
    // No space is seen between paragraphs of one style that ask for this, like the items of a list.
    bool joinsPrevious = false, joinsNext = false;
    int lineSpacing = 0;            // above 0 at least, below 0 exactly so much
    bool isSpacingMultiple = false; // 240 is one line then
    bool startsPage = false, isRightToLeft = false;
    RFFlags<CVParagraphBit> onPaper;
    std::optional<CVColor> lineColor = {}; // of the lines around it; else they are black
    CVRect linePadding = {};               // between them and the text
    std::optional<CVColor> ground = {};
    int list = 0, listLevel = 0; // 0 for no item of a list
    std::vector<CVTabStop> tabs;
    int usualTab = 720;         // from one stop to the next, behind these
    std::u16string others = {}; // as those of characters

    int seenBefore() const { return joinsPrevious ? 0 : spaceBefore; }
    int seenAfter() const { return joinsNext ? 0 : spaceAfter; }
    bool operator==(const CVParagraphFormat&) const = default;
};

// Where a paragraph stands in the RTF that it came from; nowhere when that does not hold its whole format. Before
// "format" stands what belongs to no paragraph, like the end of a section.
struct CVRtfPlace {
    std::uint32_t begin = 0, format = 0, end = 0;

    bool operator==(const CVRtfPlace&) const = default;
};
struct CVRtfOrigin;

struct CVParagraph {
    CVParagraphFormat format;
    std::u16string marker; // of an item in a list: its bullet or number
    std::vector<CVRichRun> runs;
    CVRichFormat endFormat;         // gives an empty paragraph its height
    CVRichFormat markerFormat = {}; // with a size when the document says how its marker looks
    CVRtfPlace place = {};
};

enum class CVBorderSide : std::uint8_t { top = 1, left = 2, bottom = 4, right = 8 };
using CVBorderSides = RFFlags<CVBorderSide>;
inline constexpr CVBorderSides kAllBorderSides{CVBorderSide::top, CVBorderSide::left, CVBorderSide::bottom,
                                               CVBorderSide::right};

enum class CVCellPlace : std::int8_t { top, middle, bottom }; // of a text in its cell
enum class CVTextTurn : std::int8_t { none, upwards, downwards };

struct CVRichBlock;

struct CVTableCell {
    enum class Merged : std::int8_t { no, withBelow, withAbove };
    int right = 0; // its edge, from the left of the text
    Merged merged = Merged::no;
    bool goesOnFromLeft = false; // is one with the cell before it
    CVCellPlace place = CVCellPlace::top;
    CVTextTurn turn = CVTextTurn::none;
    CVBorderSides borders = {};
    int borderWidth = 0; // for which its texts make room above them
    std::optional<CVColor> borderColor = {}, ground = {};
    std::vector<CVRichBlock> blocks; // in a text that is edited, paragraphs alone
    int firstParagraph = 0;          // of a merged cell in a text that is edited: where these stood in it
    // Around its texts; without any the sides have the row's.
    std::optional<int> paddingTop = {}, paddingLeft = {}, paddingBottom = {}, paddingRight = {};
};

struct CVNewspaperColumns {
    int count = 1, gap = 720;
    bool isBalanced = false; // all are as high; else one is full before the next begins

    bool operator==(const CVNewspaperColumns&) const = default;
};

struct CVTextSection {
    int number = 0;
    CVNewspaperColumns columns = {};
    int left = 0, right = 0, top = 0, bottom = 0; // what its margins are wider than those of the first one

    bool operator==(const CVTextSection&) const = default;
};

// A paragraph, or a row of a table when it has cells.
struct CVRichBlock {
    CVParagraph paragraph;
    std::vector<CVTableCell> cells = {};
    int left = 0, cellGap = 0;
    int height = 0;                            // of a row: above 0 at least, below 0 exactly so much
    CVAlignment alignment = CVAlignment::left; // of the row on the page
    bool isRightToLeft = false;                // the first cell is the rightmost
    bool staysWhole = false;                   // where a page ends
    std::u16string definition = {};            // the RTF that all this came from
    // Of a frame, which is one cell that hangs on the next paragraph. It is at least so large; without a width, as wide
    // as its text.
    std::optional<CVSize> frame = {};
    CVHangingPlace frameLook = {};
    CVTextSection section = {};

    bool isEmpty() const { return cells.empty() && paragraph.runs.empty(); }
};

// Also those in cells and frames.
void cvForEachParagraph(auto& blocks, const auto& visit) {
    for (auto& block : blocks) {
        if (block.cells.empty())
            visit(block.paragraph);
        for (auto& cell : block.cells)
            cvForEachParagraph(cell.blocks, visit);
    }
}

// Where the text stands on its sheet, as far as the document says it. Headers and footers have edges of their own.
struct CVPageSetup {
    std::optional<int> left, top, right, bottom;
    std::optional<int> width, height; // of the paper
    bool isLandscape = false;
    int headerTop = 720, footerBottom = 720;
    bool isFirstOther = false; // in its header and footer

    static constexpr int kUsualHeight = 15840;

    bool hasMargins() const { return left || top || right || bottom; }
};

// What programs of different times take for granted.
struct CVTextHabits {
    bool joinsSpaces = false;          // between two paragraphs stands the larger of their spaces, and not both
    bool stretchesBrokenLines = false; // also a justified line that somebody has ended

    bool operator==(const CVTextHabits&) const = default;
};

enum class CVRichPart : std::int8_t { body, header, footer };

struct CVSectionPart;

struct CVRichText {
    std::vector<CVRichBlock> blocks;
    CVRichPart part = CVRichPart::body; // of a letter
    CVPageSetup page = {};
    CVTextHabits habits = {};
    std::vector<std::shared_ptr<const CVSectionPart>> sectionParts = {}; // of the second section and those behind it
    std::shared_ptr<const CVRichLists> lists = {};
    std::set<std::u16string> notDrawn = {};         // what it has besides, as "a line" or "a border of its pages"
    bool lacksPictures = false;                     // as their form is none that can be shown
    std::vector<std::u16string> unknownSigns = {};  // as "Wingdings 36": they are left out
    std::vector<std::u16string> storedAnswers = {}; // fields that a mail merge answers, such as IF: not here
    std::shared_ptr<const CVRtfOrigin> origin = {}; // of a text that was read to be edited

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

        bool operator==(const FieldValue&) const = default;
    };
    using ValueOfField = std::function<FieldValue(const CVRichRun& field)>;
    void fillFields(const ValueOfField& valueOf);
};

// The header or footer with which a section begins; those behind it keep it.
struct CVSectionPart {
    int section;
    bool isOfFirstPage; // of the section
    CVRichText text;
};
