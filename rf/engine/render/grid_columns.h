// The columns of a grid: every column and computed field of the detail band is one, and every other object belongs to
// the one that it stands over or under. They stand side by side, and an object moves and widens with its column.
#pragma once

#include "rf/engine/common/rows/row_changes.h"
#include "rf/engine/definition/rowframe.h"

struct RFGridColumn {
    RFDataGob* object;
    int32_t left;                     // where it was placed, in report units
    std::vector<RFGob*> objects = {}; // of all bands, the one above included
};

class RFGridColumns {
public:
    explicit RFGridColumns(RFInstance& instance) : m_instance(instance) {}

    // Finds the columns and what belongs to them by where everything stands now.
    void Build();
    // After the objects of the detail band were moved: the others follow them.
    void SortByX();
    // Sets them side by side, as wide as defined or as their texts need.
    void Place() { place(true); }
    // Puts a shown column before another one, counted from 0; behind the last for their count. The tab key follows.
    // False when it stands there already.
    bool Move(int column, int before);

    void RowsChanged(const RFRowsEvent&);
    // Places them again when rows that changed since the last time make a difference.
    void SizeToRows();
    void Forget(const RFGob&); // it is about to go

    // From left to right, without the hidden ones: those come last.
    std::span<const RFGridColumn> shown() const;

private:
    RFInstance& m_instance;
    std::vector<RFGridColumn> m_columns;
    bool m_hasNewRows = true;
    int m_firstChanged = 0, m_lastChanged = -1; // rows with new values

    void sort();
    void assign(RFBand& band);
    RFGridColumn& columnFor(const RFGob& object);
    void place(bool movesDrawings);
    void size(RFDataGob& object) const;
    void hideWithColumns() const;
    void renumberTabSequence();
};

// After compiling, and when objects came, went or changed their column. Other styles have no grid columns.
void rfBuildGridColumns(RFRowframe& report);
