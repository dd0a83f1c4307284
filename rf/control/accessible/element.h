// An element of a report for screen readers: an object in one row, one of its radio buttons, or an entry of its list.
// element_order.h finds the elements, element_facts.cpp describes them, element_actions.cpp carries out their actions,
// and element_report.h opens nested reports. accessible_tree.h keeps the elements that clients have asked for, and
// announces changes.
#pragma once

#include "platform/windows/accessible.h"
#include "rf/engine/rows/tree/tree_nodes.h"

#include <vector>

class RFColumnGob;
class RFGob;
class RFElementReport;
class RFRowframeCtrl;
struct RFCodeTableEntry;
struct RFInstance;

// Valid until rows or objects change.
struct RFElement {
    RFGob* object = nullptr;
    int row = -1;    // from 0; -1 in bands that do not come with rows
    int choice = -1; // among radio buttons
    int entry = -1;  // of the list

    const RFColumnGob* column() const;
    RFElement cell() const { return {object, row, choice}; } // of an entry: the item whose list has it
    auto operator<=>(const RFElement&) const = default;
};

enum class RFElementKind { other, text, button, edit, checkBox, radioButton, list, reportList, entry };
RFElementKind rfElementKind(const RFInstance&, const RFElement&);

// The row that its expressions are evaluated for.
int rfElementRow(const RFInstance&, const RFElement&);
// The label without its single ampersand, and the keys that this names.
std::u16string rfAccessibleNameFromText(std::u16string_view label);
std::u16string rfAccessibleShortcutFromText(std::u16string_view label);

// What a spin field counts: a number as it is, dates and times in days, words by their places in the code table
// (spin_field.cpp). Nothing for other elements.
std::optional<double> rfElementNumber(RFRowframeCtrl&, const RFElement&);

int rfElementEntryCount(RFInstance&, const RFElement& cell);
// Readers go through all children of a field that they come to. So a long list has only some of its entries there:
// those around the chosen one.
struct RFToldEntries {
    int first = 0, count = 0;
};
RFToldEntries rfElementToldEntries(RFRowframeCtrl&, const RFElement& cell);
std::optional<RFCodeTableEntry> rfElementEntry(RFInstance&, const RFElement&);
int rfElementEntryWith(RFInstance&, const RFElement& cell, std::u16string_view code); // -1 for none

// Where it is (element_places.cpp)
struct RFElementPlace {
    CVRect rect;  // in the window, also far outside of it
    CVRect shown; // the part of the surface where it can be in view
    bool isSecondPane = false;
    bool isVisible = false; // or it would be, if it were scrolled to
    bool isInView = false;
    int row = 0; // the row that is shown at this place
};
RFElementPlace rfElementPlace(RFRowframeCtrl&, const RFElement&);
std::optional<RFElement> rfElementAt(RFRowframeCtrl&, CVPoint inWindow);
// On the surface that the report is painted on, which in print preview is the sheet.
RFElementPlace rfElementPlaceOnSurface(RFInstance&, const RFElement&, bool isSecondPane);
RFElementPlace rfFromSurfaceToWindow(RFRowframeCtrl&, RFElementPlace);
std::optional<RFElement> rfElementOnSurface(RFInstance&, CVPoint);

// When no item has the keyboard focus, the current row or the selected node of a tree is announced as a whole, by its
// first element (current_line.cpp).
bool rfIsWholeLineCurrent(RFRowframeCtrl&);
std::optional<RFElement> rfFirstOfCurrentLine(RFRowframeCtrl&); // or the cell that keys have led to
bool rfIsReadAlone(RFRowframeCtrl&, const RFElement&);          // it is that cell
// Whether it says something of its own, and is no label or heading.
bool rfIsCell(const RFElementReport&, const RFElement&);
// The cells of this element's line, as people read them.
std::vector<RFElement> rfCellsOfLine(const RFElementReport&, const RFElement&);
std::optional<RFElement> rfLineInView(RFRowframeCtrl&, int row);          // its first element
std::optional<RFTreeNode> rfElementBranch(RFInstance&, const RFElement&); // of a tree, that the element stands for

// The element with the keyboard focus; nothing while the window does not have it.
std::optional<RFElement> rfFocusedElement(RFRowframeCtrl&);
bool rfElementIsCurrent(RFRowframeCtrl&, const RFElement&);    // for radio buttons, their item
bool rfElementTakesFocus(RFRowframeCtrl&, const RFElement&);   // a click could make it current
bool rfElementMayBeChanged(RFRowframeCtrl&, const RFElement&); // and users could change its item then

// Actions of assistive tools. They do the same as a user, so the host gets its events, may refuse, and may end the
// report.
void rfActOnElement(RFRowframeCtrl&, const RFElement&);
bool rfGoToElement(RFRowframeCtrl&, const RFElement&);
void rfSpinElementTo(RFRowframeCtrl&, const RFElement&, double number); // 1 opens a branch, 0 closes it
void rfTypeIntoElement(RFRowframeCtrl&, const RFElement&, CVSelection replaced, std::u16string_view text);
