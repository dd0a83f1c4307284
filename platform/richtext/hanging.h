// Pictures and frames that hang beside a text, and the room that its lines find between them. Lengths are pixels from
// the corner of the text, in one piece.
#pragma once

#include "platform/richtext/layout.h"

class CVHangingRoom {
public:
    struct Strip {
        double begin, end;
    };

    // Of a cell or a newspaper column: all that hangs in it counts from there.
    enum class Of : std::int8_t { page, column, cell };
    CVHangingRoom(const CVRichLook& look, Of of);
    // Knows where the pages of the text begin, which all have the same pictures of header and footer. Only a footer
    // must know its height.
    CVHangingRoom(const CVRichText& text, const CVRichLook& look, std::vector<double> pages, double textHeight);

    // Gives the own edges of a picture or frame. Its paragraph begins at a height, between two edges.
    CVHangingPicture hang(const CVHangingPlace& place, CVSize size, Strip paragraph, double top);
    void add(CVHangingPicture picture, double anchor);
    // What is left of a line, which may be nothing.
    std::vector<Strip> stripsOf(Strip line, double top, double height) const;
    // Where the next of the pictures ends that take room from it.
    double nextEnd(Strip line, double top, double height) const;
    const std::vector<CVHangingPicture>& pictures() const { return m_pictures; }

private:
    struct Sheet {
        struct Axis {
            Strip edges, margins;
        } across, down;
    };

    double pixels(int twips) const { return twips * m_pixelsPerTwip; }
    Sheet sheetAt(double top) const;
    bool takesRoom(const CVHangingPicture& picture, Strip line, double top, double height) const;

    const Of m_of;
    const double m_pixelsPerTwip;
    std::optional<Sheet> m_sheet;
    bool m_yields = true; // lines of headers and footers do not
    std::vector<double> m_pages = {0};
    std::vector<CVHangingPicture> m_pictures;
};
