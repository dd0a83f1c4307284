// Moves the lines of a text to where its pages have room for them, and back. For layout.cpp.
#pragma once

#include "platform/richtext/layout.h"

#include <span>

struct CVPagesOfLines {
    double shift;               // by how much the end has moved down
    double pageEnd;             // of the page on which the last line begins
    std::vector<double> begins; // of each page, in one piece
};

// Where a text is once it was set, in one piece.
void cvRememberPlaces(std::span<CVRichLayout::Line> lines);
void cvRestorePlaces(std::span<CVRichLayout::Line> lines);

// A line that the end of a page would cut begins the next one. Pictures that push it down there count from where the
// page began when the lines were set.
struct CVPageSizes {
    enum class Rows : std::int8_t { areBroken, stayWhole }; // that are higher than a page
    double roomOnFirst, height;
    double spare = 0; // see CVRichLook
    Rows rows = Rows::areBroken;
    // What stays free above and below the text, on the first page and on the one that begins with a line.
    struct Rims {
        double above = 0, below = 0;
    };
    Rims onFirst = {};
    std::function<Rims(size_t line)> rimsOf = {};
};
CVPagesOfLines cvBreakLines(std::span<CVRichLayout::Line> lines, const CVPageSizes& pages,
                            std::span<const double> knownBegins);
