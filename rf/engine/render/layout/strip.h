// The strip of all rows, band after band: the headers of groups, the rows, the trailers and the summary. Painting, hit
// tests and grid lines all walk along it.
#pragma once

#include "rf/engine/definition/bands/band.h"
#include "rf/engine/rows/store/row_layout.h"

#include <optional>
#include <vector>

struct RFStripBand {
    RFBand* band = nullptr;
    int row = 0;                 // its expressions are evaluated for this row, counted from 0
    int32_t top = 0, bottom = 0; // in pixels of the strip
    bool startsPage = false;     // in a window that shows pages one below the other
};

// A line is one row, or several that stand side by side.
class RFStrip {
public:
    explicit RFStrip(const RFInstance& instance);

    // The first row of the line that holds the row.
    int lineOf(int row) const;
    int rowsInLine(int firstRow) const;
    // The next line. In a run of lines without height, such as folded rows of a tree, only the first and the last are
    // visited.
    int nextLine(int firstRow) const;
    int32_t lineBottom(int firstRow) const { return layout(firstRow).top + layout(firstRow).height; }

    // The first line that reaches below y with any of its bands. The number of rows when there are none.
    int firstLineBelow(int32_t y) const;
    // Everything that belongs to a line, from the top down.
    const std::vector<RFStripBand>& bandsOfLine(int firstRow);

private:
    const RFRowLayout& layout(int row) const;
    void addHeaders(int row, const RFRowLayout&);
    void addTrailers(int row, const RFRowLayout&);

    const RFInstance& m_instance;
    int m_rowCount;
    std::vector<RFStripBand> m_bands;
};

// Nothing for a band that is not shown with the row.
std::optional<int32_t> rfBandTopOnStrip(const RFInstance&, const RFBand&, int row);

// The bands that have a part between two heights of the strip, from the top down.
template <typename Visit>
void rfForEachStripBand(const RFInstance& instance, int32_t top, int32_t bottom, Visit visit) {
    RFStrip strip(instance);
    for (int row = strip.firstLineBelow(top);; row = strip.nextLine(row)) {
        const std::vector<RFStripBand>& bands = strip.bandsOfLine(row);
        if (bands.empty() || bands.front().top >= bottom)
            return;
        for (const RFStripBand& band : bands)
            if (band.bottom > top && band.top < bottom)
                visit(band);
    }
}
