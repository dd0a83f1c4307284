// The plan of a page: what hangs there, and the room that lines, rows of tables and columns find between that. Lengths
// are pixels from the corner of the text, in one piece.
#pragma once

#include "platform/richtext/layout.h"

class CVHangingRoom {
public:
    using Strip = CVStrip;
    // A newspaper column: where it begins in the one piece of all columns, and its place in the text around them.
    struct Column {
        double begin, left, top, height;

        bool operator==(const Column&) const = default;
    };

    // Of a cell or a frame: all that hangs in it counts from there.
    enum class Of : std::int8_t { page, column, cell };
    CVHangingRoom(const CVRichLook& look, Of of);
    // Knows where the pages of the text begin, which all have the same pictures of header and footer. Only a footer
    // must know its height.
    CVHangingRoom(const CVRichText& text, const CVRichLook& look, std::vector<double> pages,
                  std::span<const CVLetterPage> letterPages, double textHeight);
    // Of newspaper columns, into which hangs what hangs there in the text around them.
    CVHangingRoom(const CVRichLook& look, const CVHangingRoom& around, std::span<const Column> columns);

    // Gives the own edges of a picture or frame. Its paragraph begins at a height, between two edges.
    struct Size {
        double width, height;
    };
    CVHangingPicture hang(const CVHangingPlace& place, Size size, Strip paragraph, double top);
    // What is left of a line, which may be nothing.
    std::vector<Strip> stripsOf(Strip line, double top, double height) const;
    // Where the next of the pictures ends that take room from it.
    double nextEnd(Strip line, double top, double height) const;
    // Where the next rows of a table may begin. They move together if they fit the page below what hangs there.
    double topOfRows(Strip row, double top, double rowHeight, double tableHeight) const;
    // How far a table or a tab may go beyond its text.
    Strip reachOf(Strip text) const;

    std::vector<CVHangingPicture> pictures() const;
    bool isFree() const; // nothing hangs anywhere

private:
    struct Sheet {
        struct Axis {
            Strip edges, margins;
        } across, down;
    };

    double pixels(int twips) const { return twips * m_pixelsPerTwip; }
    size_t pageAt(double top) const;
    double sheetBegin(size_t page) const; // where the text of a page of the first section would begin
    Sheet sheetAt(double top) const;
    void add(CVHangingPicture picture, double anchor);
    bool takesRoom(const CVHangingPicture& picture, Strip line, double top, double height) const;
    double freeTop(Strip row, double top, double height) const;

    const Of m_of;
    const double m_pixelsPerTwip;
    const bool m_isOnPaper;
    std::optional<Sheet> m_sheet;
    bool m_yields = true; // lines of headers and footers do not
    std::vector<double> m_pages = {0};
    std::vector<CVLetterPage> m_letterPages;
    std::vector<std::vector<CVHangingPicture>> m_pictures{1}; // of each page
};
