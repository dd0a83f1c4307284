// Objects that stand anywhere, put into the rows and columns of one table: for web pages without positions, and for
// saving what is shown. Everything is measured on a coarse grid, so that edges which nearly meet do meet.
#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

class RFBand;
class RFGob;
struct RFInstance;

struct RFSGMLCell {
    const RFGob* object = nullptr;
    int32_t left = 0, top = 0, right = 0, bottom = 0; // on the grid
    int firstColumn = 0, endColumn = 0;
    bool isValid = true; // false: it lies inside another one, and is not moved out of it
};

struct RFSGMLColumn {
    int32_t start = 0, end = 0; // on the grid

    static constexpr int kPixelsPerStep = 11;
    int32_t width() const { return (end - start) * kPixelsPerStep; }
};

// The columns that all bands share.
class RFSGMLTableRenderer {
public:
    struct Options {
        int firstColumn = -1, lastColumn = -1; // numbers of the report's columns that take part; below 0: all
        int stepsAcross = 8, stepsDown = 8;    // of the grid, for an inch
    };
    explicit RFSGMLTableRenderer(const Options& options) : m_options(options) {}
    virtual ~RFSGMLTableRenderer() = default;

    // Call this before BuildColumns. It takes the places that the objects have in the first row.
    void CollectCells(RFInstance&, int firstRow, int zoom);
    // Moves objects of a band apart that overlap, and cuts the width at their edges.
    virtual void BuildColumns(RFInstance&);

    const RFSGMLCell* cellOf(const RFGob&) const; // null when the object takes no part
    int columnCount() const { return int(columns.size()); }

    std::vector<RFSGMLCell> cells;
    std::vector<RFSGMLColumn> columns;
    int32_t totalWidth = 0, widthWithoutFooter = 0; // in pixels

protected:
    virtual bool AcceptsObject(const RFGob&) const;

private:
    const Options m_options;
    std::unordered_map<const RFGob*, size_t> m_indexes;
};

// The rows of one band, and what stands in each place.
class RFSGMLBandGrid {
public:
    struct Entry {
        const RFSGMLCell* cell = nullptr; // null: the place is empty
        bool isCovered = false;           // by a cell that begins left of it or above it
        int rowSpan = 1;
    };
    // A band without height or objects has no rows. Of objects in one place the later one stays.
    RFSGMLBandGrid(RFInstance&, const RFSGMLTableRenderer&, const RFBand&);

    int rowCount() const { return m_rowCount; }
    std::span<const Entry> row(int index) const {
        return std::span(m_entries).subspan(size_t(index) * m_columnCount, m_columnCount);
    }
    int firstRowOf(const RFSGMLCell& cell) const { return rowAt(cell.top); }

private:
    int rowAt(int32_t edge) const;
    void place(const RFSGMLCell&, bool givesWay);

    std::vector<int32_t> m_edges; // between rows, from the top
    int m_rowCount = 0;
    size_t m_columnCount = 0;
    std::vector<Entry> m_entries;
};
