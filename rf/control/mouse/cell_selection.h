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
// The same in the order of the columns, which a copied block keeps in every program: the first may stand at the right.
std::vector<RFObjectRef> rfFieldsInOrder(RFInstance&, int row);
// The visible cells of a range, without hidden columns, columns without width and rows of closed branches. For older
// hosts, all cells of the range.
struct RFSeenCells {
    std::vector<RFObjectRef> fields; // in the order of the columns; for older hosts from left to right
    std::vector<int> rows;           // from 0
};
RFSeenCells rfSeenCells(RFInstance&, const RFCellRange&);
// "Marked: 3 down, 2 across", for screen readers.
std::u16string rfWordsForCells(std::u16string_view done, size_t down, size_t across);
// The current cell, also when it cannot be edited. Null for buttons and the like.
const RFGob* rfCellAtHand(RFRowframeCtrl&);
// Whether the fields of a record stand side by side, and the next record below it. Else it is a card.
bool rfIsList(RFInstance&);
// Below 0 when the first stands further left. 0 unless both are columns or computed fields.
int rfCompareCellObjects(RFInstance&, const RFGob&, const RFGob&);

// Ctrl adds a range, Shift stretches the last one, or in a form begins one at the current item. Without either, a drag
// from an item that is being edited selects only once it comes to another cell.
std::unique_ptr<RFDrag> rfCellRangeDrag(RFRowframeCtrl&, CVPoint start, CVHeldKeys, bool isFromEditor);

// Shift and an arrow key extend the selection, starting at the current item. A typed text must be accepted first; if it
// is refused, nothing is selected. Returns the row that the selection reaches, or nothing for other keys.
std::optional<int> rfStretchCells(RFRowframeCtrl&, CVKey, CVHeldKeys);
// Copies the selected cells, or the current cell of a grid. Passwords are copied as blanks, and pasting such a blank
// changes no password. Nothing when there are no cells, false when the user has ended it: then the clipboard stays.
std::optional<bool> rfCopyCells(RFRowframeCtrl&); // cell_selection_text.cpp

// Pasted texts, in a window with the habits of forms (pasted_cells.cpp). What else could take the pasted text: a field
// of one line, a text that the cursor is in or that has several lines, or nothing.
enum class RFPasteTarget { line, text, cell };
// Puts a block of cells into the items from the current one on, all of it or nothing. Computed and protected ones stay.
// New rows make room for it where a button makes them. False for a text that belongs into the one item.
bool rfPasteCells(RFRowframeCtrl&, const RFCellBlock&, RFPasteTarget);
// Empties the marked cells, all of them or none. False when there are none.
bool rfEraseCells(RFRowframeCtrl&);

std::span<const RFAttribute> rfCellSelectionAnswers(); // cell_selection_text.cpp
