// Rich text broken into lines for a width, and over pages. It reaches a device as text, so that PDF files can be
// searched. Lengths are pixels from the corner of the text.
#pragma once

#include "platform/draw/structure.h"
#include "platform/richtext/rich_text.h"

#include <deque>
#include <span>

// Something that hangs, with the gap that lines leave around it.
struct CVHangingPicture {
    double left, top, right, bottom;
    CVWrap wrap = CVWrap::widest;

    bool operator==(const CVHangingPicture&) const = default;
};

// Which header and footer a page has.
struct CVLetterPage {
    int section = 0;
    bool isFirst = false; // of the section
    double lower = 0;     // its text begins so far below that of the first one

    bool operator==(const CVLetterPage&) const = default;
};

struct CVRichLook {
    int width = 0;
    double pixelsPerInch = 96; // with the zoom
    CVRichFormat format = {};  // for what the text leaves open; else 12 points of the usual face
    bool wraps = true;
    bool isOnPaper = false; // where lines need not begin at whole pixels
    double spareHeight = 0; // of a page, as margins are rounded; may be negative
    bool showsSpaces = false, showsTabs = false, showsReturns = false, framesPictures = false;
    std::optional<CVColor> fieldGround = {};
    // Of input fields: 0 for one that is as wide as its text. One whose text needs more is so, too.
    struct FieldRoom {
        int width = 0;
        CVAlignment alignment = CVAlignment::left;

        bool operator==(const FieldRoom&) const = default;
    };
    std::function<FieldRoom(std::u16string_view name)> roomOf = {};
    // Of the body of a letter on paper: where it begins on the sheet, and what hangs there from header and footer.
    std::optional<double> topOnSheet = {};
    std::function<std::vector<CVHangingPicture>(const CVLetterPage&)> hangingOn = {};
    CVTextHabits habits = {};           // those of the text that is set
    std::optional<CVColor> ground = {}; // below it, as in a coloured cell
};

// What a line is made of.
struct CVRichPiece {
    enum class Kind : std::int8_t { text, mark, picture, hanging, ground, frame };
    Kind kind = Kind::text;
    double x = 0, top = 0, width = 0, height = 0;
    double baseline = 0;
    std::u16string text = {};
    CVFont font = {};
    CVLineStyle style = {};
    const CVRichRun* run = nullptr;
    CVBorderSides sides = kAllBorderSides; // of a frame
    CVTextTurn turn = CVTextTurn::none;    // the baseline counts from the left then, or from the right
};

class CVHangingRoom;

// Between two edges.
struct CVStrip {
    double begin, end;
};

class CVRichLayout {
public:
    CVRichLayout(CVRichText text, const CVRichLook& look);
    CVRichLayout(const CVRichLayout&) = delete;

    int height() const;
    int heightInOnePiece() const;
    // What hangs beside it. Lines of a letter go around the pictures of its header and footer, but these do not.
    const std::vector<CVHangingPicture>& hanging() const { return m_hanging; }
    // A line that the end of a page would cut begins the next one, and so does a paragraph that asks for it. A row of
    // a table goes on over the next page where each of its texts can begin before that.
    void breakOverPages(int roomOnFirst, int pageHeight);
    void joinPages(); // in one piece again
    // Of a text that is broken over pages
    const std::vector<CVLetterPage>& pages() const { return m_letterPages; }
    // The lines that have a part between two heights of the device. A colour replaces all others.
    void draw(CVDevice& device, CVPoint corner, int top, int bottom, std::optional<CVColor> color = {}) const;

    // Where input fields stand, in the order of the text; one that is wrapped has a place in each of its lines.
    struct FieldPlace {
        std::u16string name;
        CVRect rect;
        CVFont font;
        const CVRichRun* run;
    };
    std::vector<FieldPlace> fieldPlaces() const;
    std::optional<CVRect> firstOnGround(CVColor color) const;
    // Whether the end of a text has no room in its row.
    bool hidesText() const;
    // The first one that no installed font can show.
    std::optional<char32_t> missingCharacter() const;

    // A line, or a row of a table. Its pieces, and the lines of its cells, count from its own top.
    struct Line {
        double top = 0, height = 0, topInOnePiece = 0, heightInOnePiece = 0;
        double spaceAbove = 0; // of its paragraph
        double spacing = 0;    // below its letters, for which a page needs no room
        bool startsPage = false, startsParagraph = false;
        int paragraph = 0; // its number in the text
        const CVTextCell* cell = nullptr;
        bool isRow = false;         // of a table; cells may also be columns
        bool staysWhole = false;    // such a row, where a page ends
        bool staysWithNext = false; // on one page, if that can hold both
        bool isFrame = false;       // the others stand beside it
        bool hidesText = false;     // a row whose height is exact, and too small
        std::vector<CVRichPiece> pieces;
        std::vector<std::vector<Line>> cells;
    };

private:
    void layOut();
    CVStrip edgesOf(const CVTextSection& section) const;
    double rimAbove(const CVTextSection& section) const;
    const CVTextSection& sectionOf(size_t line) const;
    void addColumns(std::span<const CVRichBlock> blocks, const CVTextSection& section, const CVHangingRoom& room);
    void findSections(int roomOnFirst, int pageHeight);
    void findReaches();
    void findStructure(std::vector<Line>& lines, const CVTextCell* around, int& paragraph);
    std::span<const Line> linesBetween(double top, double bottom) const;
    double roomBelow(double top) const;
    void breakInto(int roomOnFirst, int pageHeight);

    // Of a line, with all that are before it or behind it.
    struct Reach {
        double lowestSoFar, highestFromHere;
    };
    const CVRichText m_text;
    const CVRichLook m_look;
    std::vector<Line> m_lines;
    std::vector<Reach> m_reaches;
    std::deque<CVTextCell> m_cells; // as whoever hears the text knows them
    int m_tables = 0, m_rows = 0;
    mutable std::optional<std::optional<char32_t>> m_missing; // once somebody asked
    std::vector<CVHangingPicture> m_hanging;
    // Where they begin in one piece: as far as pictures have asked for that, and as it came out.
    std::vector<double> m_pages = {0}, m_begins;
    std::vector<CVLetterPage> m_letterPages = {{0, true}};
    struct Section {
        size_t firstLine;
        CVTextSection look;
    };
    std::vector<Section> m_sections;
    double m_height = 0, m_heightInOnePiece = 0;
    int m_pageHeight = 0;             // as far as columns ask for it
    std::pair<int, int> m_brokenInto; // the room on the first page, and the height of the others
    bool m_isBroken = false;
};
