// How a report is read aloud: what a field is called, and what comes after what. People who see it read the same words
// in the same order.
#pragma once

#include "rf/engine/objects/kinds/group_box.h"
#include "rf/engine/objects/kinds/text.h"

#include <optional>
#include <span>
#include <vector>

class RFBand;
class RFButtonGob;
class RFRowframe;

bool rfIsRead(const RFGob&); // not a line or a frame

// The lowest text of the headers that stands over an object of the rows, at least by half of the smaller one's width.
const RFTextGob* rfHeadingOver(const RFRowframe&, const RFGob& object);

// What a field has before or above it in its band; null for none.
const RFTextGob* rfLabelOf(const RFDataGob&);
// The field whose label this text is: it stands before or above the field in the same band. Null for other texts.
const RFDataGob* rfLabelledField(const RFTextGob&);

// The innermost one in its band; null for none.
const RFGroupBoxGob* rfGroupBoxAround(const RFGob& object);

// What a field is called in a row: by its author, else by the heading over it or its label, before or above it, else by
// the group box that it has for itself, else by its own name.
std::u16string rfSpokenName(RFInstance&, const RFDataGob&, int row);
// The same, behind the names of the outer levels that stand over a crosstab's column: "Office Coffee".
std::u16string rfNameInTable(RFInstance&, const RFDataGob&, int row);

// Readers hear of it before somebody leaves the field empty.
bool rfMustBeFilled(const RFInstance&, const RFDataGob&);

// What a button is called: by its author, else by its words, else by its own name.
std::u16string rfButtonName(RFInstance&, const RFButtonGob&, int row);

// What a picture tells who does not see it: its author's words, the title of a graph, the heading over a column.
std::u16string rfPictureWords(RFInstance&, const RFGob&, int row);
// For readers of a page: a chart also tells its values.
std::u16string rfPictureInFull(RFInstance&, const RFGob&, int row);

// The largest text of the headers or the foreground that is no heading; none in a report without a title.
const RFTextGob* rfTitleOf(RFInstance&);
// The document's name, else what stands over the report; a file without either is known by its own name.
std::u16string rfTitleOfFile(RFInstance&, std::u16string_view file);

// Whether the object begins another line than this one in its band.
bool rfStandsBelow(const RFGob& object, const RFGob& other);
// Whether one stands above or below the other, in whatever bands.
bool rfStandInOneColumn(const RFGob&, const RFGob&);
// The objects of a band line by line. What lies over another object stays behind it.
std::vector<const RFGob*> rfReadingOrder(RFInstance&, const RFBand&);
// The report as a table for screen readers: fields side by side, under headings.
class RFReadTable {
public:
    explicit RFReadTable(RFInstance&);

    bool isTable() const { return !m_columns.empty(); }
    int columnCount() const { return int(m_columns.size()); }
    bool isHeading(const RFGob& object) const;
    // With headings in the header of a group, each group has a table of its own, which begins there. The headers of the
    // groups around it stand before it.
    bool beginsWith(const RFBand& band) const;
    bool holds(const RFBand& band) const; // one that comes with rows, or the summary
    struct Cells {
        int first, end; // columns, from 0
    };
    std::optional<Cells> cellsOf(const RFGob& object) const; // the columns that the object stands over or under
    // In a crosstab, each figure has a second heading: the beginning of its line, such as "North" or "Grand Total".
    bool namesLine(const Cells& cells) const;
    // What the column of an object is called, such as that of a total. Empty for none, or several.
    std::u16string nameOver(RFInstance&, const RFGob& object, int row) const;

private:
    std::vector<const RFBoxGob*> m_columns;
    std::vector<const RFTextGob*> m_headings;
    int m_lineKeys = 0; // the first columns of a crosstab's rows
};

// Whether the tab key takes the objects in this order anyway, and stops nowhere but in the rows.
bool rfTabKeyFollows(const RFRowframe&, std::span<const RFGob* const> objectsOfRow);
