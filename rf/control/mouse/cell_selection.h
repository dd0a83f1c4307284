// Ranges of cells that users select as in a spreadsheet, and their forms as texts: "3/5/id/name;7/7/total" for
// rowframe.selected, lines of values with tabs between them for rowframe.selected.data.
#pragma once

#include "rf/control/mouse/cell_block.h"
#include "rf/control/mouse/drag.h"
#include "rf/engine/definition/attributes/attributes.h"

// Ranges over the same rows become one, with its objects from left to right.
void rfSetCellSelection(RFInstance&, std::vector<RFCellRange> ranges);
void rfClearCellSelection(RFInstance&);
// Columns and computed fields that are seen in a row counted from 0, from left to right.
std::vector<RFObjectRef> rfFieldsAcross(RFInstance&, int row);
// What people see of some cells, and so all that they mean by them: no column that is hidden or has no width, and no
// row of a closed branch. To older hosts a range is all that it names.
struct RFSeenCells {
    std::vector<RFObjectRef> fields; // from left to right
    std::vector<int> rows;           // from 0
};
RFSeenCells rfSeenCells(RFInstance&, const RFCellRange&);
// The cell that somebody has come to, also when it cannot be changed. Null for a button and the like.
const RFGob* rfCellAtHand(RFRowframeCtrl&);
// Whether the fields of a record stand side by side, and the next record below it. Else it is a card.
bool rfIsList(RFInstance&);
// Below 0 when the first stands further left. 0 unless both are columns or computed fields.
int rfCompareCellObjects(RFInstance&, const RFGob&, const RFGob&);

// Ctrl adds a range, Shift stretches the last one, or in a form begins one at the current item. Without either, a drag
// from an item that is being edited selects only once it comes to another cell.
std::unique_ptr<RFDrag> rfCellRangeDrag(RFRowframeCtrl&, CVPoint start, CVHeldKeys, bool isFromEditor);

// Shift and an arrow stretch the selection, from the current item on. What was typed there belongs to its row first,
// and nothing is marked when that is refused. Gives the row that the selection reaches, if it was such a key.
std::optional<int> rfStretchCells(RFRowframeCtrl&, CVKey, CVHeldKeys);
// Puts the selected cells into the clipboard, or the one of a grid that somebody has come to; passwords as blanks,
// which are pasted over none. False when there are no cells.
bool rfCopyCells(RFRowframeCtrl&); // cell_selection_text.cpp

// Pasted texts, in a window with the habits of forms (pasted_cells.cpp)
// What would take the text otherwise: an editor of one line or of several, or none.
enum class RFPasteTarget { line, lines, cell };
// Puts a block of cells into the items from the current one on, all of it or nothing. Computed and protected ones stay.
// New rows make room for it where a button makes them. False for a text that belongs into the one item.
bool rfPasteCells(RFRowframeCtrl&, const RFCellBlock&, RFPasteTarget);
// Empties the marked cells, all of them or none. False when there are none.
bool rfEraseCells(RFRowframeCtrl&);

std::span<const RFAttribute> rfCellSelectionAnswers(); // cell_selection_text.cpp
