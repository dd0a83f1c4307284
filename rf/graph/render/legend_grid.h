// Where the entries of a legend stand: in one column beside the plot, or in one row above or below it. Entries that do
// not fit there get more columns or rows.
#pragma once

#include "platform/draw/geometry.h"

#include <span>
#include <vector>

class BGRGRAPH;

struct BGRLegendGrid {
    CVRect box;
    CVSize symbol;
    int indent = 0, textRoom = 0; // from the symbol's left edge to the text, and from there on
    int shown = 0;                // when these are not all, the next places tell how many are missing
    bool isWhole = true;          // no entry is cut or missing

    // The left end of the base line of an entry; they count from 0.
    CVPoint placeOf(int turn) const {
        const int column = isList ? turn / rows : turn % columns, row = isList ? turn % rows : turn / columns;
        return {own.empty() ? first.x + column * step.x : own[size_t(column)].left, first.y + row * step.y};
    }
    int roomOf(int turn) const { return own.empty() ? textRoom : own[size_t(turn % columns)].textRoom; }

    // Gives each column the width of its own texts, where all have room.
    void fitColumns(std::span<const int> widths, int air);
    struct Column {
        int left, textRoom;
    };
    std::vector<Column> own;

    bool isList = false; // it is read downwards
    int columns = 1, rows = 1;
    CVPoint first, step;
};

// `text` is the widest and the tallest entry, `top` where the room below the title begins. In a row, entries may be cut
// to show more of them.
BGRLegendGrid zivArrangeLegend(const BGRGRAPH&, CVSize margin, CVSize text, int top, bool cuts);
