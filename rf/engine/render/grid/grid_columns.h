// The columns of a grid: every column and computed field of the detail band is one, and every other object belongs to
// the one that it stands over or under. They stand side by side, and an object moves and widens with its column.
#pragma once

#include "rf/engine/definition/settings/grid_lines.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"

#include <unordered_map>
#include <unordered_set>

bool rfIsOpenGrid(const RFInstance&);
int rfGridGap(const RFInstance&); // pixels before every column
// What is marked of a cell: in an open grid also the air around its text, so that marked cells are one block.
CVRect rfMarkedCell(const RFInstance&, const CVRect& text);

// Between the text of a field and its frame, in pixels: none but in forms with open lines.
CVSize rfAirOfField(const RFInstance&);

struct RFGridColumn {
    RFDataGob* object;
    int32_t left;                     // where it was placed, in report units
    std::vector<RFGob*> objects = {}; // of all bands, including `object`

    bool isHidden() const;            // in every row
    int32_t width(RFInstance&) const; // in report units
};

// The sort key of a column: smaller ones stand further left. Columns that are hidden in every row come last.
std::pair<bool, int32_t> rfGridOrderOf(RFInstance&, const RFGob&);

class RFGridColumns {
public:
    explicit RFGridColumns(RFInstance& instance) : m_instance(instance) {}

    // Finds the columns and their objects from the present positions.
    void build();
    // Call this after objects of the detail band were moved. The objects above and below follow them.
    void sortByX();
    // Sets them side by side, as wide as defined or as their texts need.
    void place();
    // Puts a shown column before another one, counted from 0; behind the last for their count. The tab key follows.
    // False when it stands there already.
    bool move(int column, int before);
    void resize(int column, int32_t width); // in report units; what belongs to it grows as much

    // Widths that follow the texts (grid_widths.cpp)
    void rowsChanged(const RFRowsEvent&);
    // Places the columns again if rows that have changed since the last call need other widths.
    void sizeToRows();
    // The same after other rows came into view. True when a column has another width now.
    bool sizeToShownRows();

    void forget(const RFGob&); // the object is about to be destroyed

    // Printed on sheets of this width, in pixels: a column that the edge of a sheet would cut begins on the next one.
    // 0 puts them side by side again. The definition does not change. A nested grid begins `origin` pixels
    // from the left of the first sheet, behind its frame. The names of a crosstab's rows stand on every sheet that it
    // has.
    void breakAtSheets(int32_t sheetWidth, int32_t origin = 0, int32_t frame = 0);
    // Fits headings over several columns of a crosstab to those columns that are on the sheet.
    void turnToSheet(int across);
    int32_t shiftOnPaper(const RFGob&) const;
    // How far such a nested grid has to move when its very first column would be cut.
    int32_t distanceToNextSheet(int32_t sheetWidth, int32_t origin, int32_t frame) const;

    // From left to right, without the hidden ones: those come last.
    std::span<const RFGridColumn> shown() const;
    std::vector<RFGob*> objectsOf(const RFGob& head) const;

private:
    RFInstance& m_instance;
    std::vector<RFGridColumn> m_columns;
    bool m_hasNewRows = true;
    uint32_t m_sizedFor = 0; // RFInstance::metricsGeneration
    int32_t m_sheetWidth = 0, m_origin = 0, m_frame = 0;
    std::unordered_map<const RFGob*, int32_t> m_shifts;
    std::unordered_set<const RFGob*> m_onEverySheet;
    int m_firstChanged = 0, m_lastChanged = -1; // rows with new values

    void sort();
    void assignObjects();
    void place(bool movesDrawings);
    bool size(const RFGridColumn& column) const;
    void sizeAll();
    void hideWithColumns() const;
    void renumberTabStops();
    struct KeyHeading {
        RFBoxGob* text;
        std::vector<std::pair<int32_t, int32_t>> columns; // left and right edges of the columns below it, on paper
    };
    std::vector<KeyHeading> m_keyHeadings;
    void findKeyHeadings();

    // For reports that are read from the right
    bool m_isFromRight = false;
    int32_t m_wholeWidth = 0, m_widthOnPaper = 0; // in pixels, without and with the gaps at the edges of sheets
    int32_t shiftOfAll() const;
    int32_t distanceOf(const RFGob&) const;
    std::vector<const RFGridColumn*> fromTheirBeginning() const;

    std::vector<const RFGridColumn*> namesOfRows() const;
    int32_t repeatNamesOfRows();
};

// After compiling, and when objects came, went or changed their column. Other styles have no grid columns.
void rfBuildGridColumns(RFRowframe& report);
void rfArrangeGridColumns(RFRowframe& report, RFFlags<RFModifyEffect> effects);
bool rfGridLinesVisible(const RFInstance&);
// How far the edges of sheets push an object to the right, in pixels: with its column, or as a nested grid, which has
// columns of its own in each row.
int32_t rfShiftOnPaper(const RFInstance&, const RFGob&, int row = 0);
