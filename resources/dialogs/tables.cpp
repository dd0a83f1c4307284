/*
 * Lays out the dialogs of a report as constant tables and joins each table with its title. Code
 * that opens a dialog finds its controls by number, and a number counts within one dialog only:
 * 110 is a button in the filter and the text in the expression dialog. The table for arguments is
 * computed by a function, as its rows repeat. At the end, a function puts together the report
 * definitions for the lists that show entries to be dragged.
 */
#include "resources/dialogs/tables.h"

#include <array>

namespace {

using enum CVControlKind;

// Neither names a cell, so both go to the foot of the dialog, in the order of the table.
constexpr CVControl kOk = {kOkButton, button, u"OK"}, kCancel = {kCancelButton, button, u"Cancel"};
constexpr int kSigns = 200; // a panel

// clang-format off
constexpr CVControl kFilterControls[] = {
    {103, lines, u"Filter", {0, 0, 1, 2}, 0, 64, 6},
    {kSigns, panel, u"", {1, 0, 1, 2}},
    {107, button, u"<", {0, 0}, kSigns},  {108, button, u">", {0, 1}, kSigns},
    {110, button, u"<=", {0, 2}, kSigns}, {109, button, u">=", {0, 3}, kSigns},
    {112, button, u"(", {0, 4}, kSigns},  {113, button, u")", {0, 5}, kSigns},
    {kNoId, label, u"", {0, 6}, kSigns, 1},
    {104, button, u"&Verify", {0, 7}, kSigns},
    {kNoId, label, u"Functions:", {2, 0}}, {105, list, u"", {3, 0}, 0, 36, 10},
    {kNoId, label, u"Columns:", {2, 1}},   {106, list, u"", {3, 1}, 0, 28, 10},
    kOk, kCancel, {114, button, u"&Help"},
};

// The empty label in the panel of signs is a spring: it alone names a width there, so it takes the
// spare room and pushes Verify to the right end. The numbers of the signs do not follow their
// places: "(" is 116 but stands after 118.
constexpr CVControl kExpressionControls[] = {
    {kNoId, label, u"&Expression:", {0, 0}}, {110, lines, u"", {1, 0, 1, 2}, 0, 64, 6},
    {kSigns, panel, u"", {2, 0, 1, 2}},
    {114, button, u"+", {0, 0}, kSigns}, {115, button, u"-", {0, 1}, kSigns},
    {117, button, u"*", {0, 2}, kSigns}, {118, button, u"/", {0, 3}, kSigns},
    {116, button, u"(", {0, 4}, kSigns}, {119, button, u")", {0, 5}, kSigns},
    {kNoId, label, u"", {0, 6}, kSigns, 1},
    {111, button, u"&Verify", {0, 7}, kSigns},
    {kNoId, label, u"Functions:", {3, 0}}, {113, list, u"", {4, 0}, 0, 36, 10},
    {kNoId, label, u"Columns:", {3, 1}},   {112, list, u"", {4, 1}, 0, 28, 10},
    kOk, kCancel, {122, button, u"&Help"},
};

// The titles over the right-hand list are two labels, while the list spans both of their columns.
// It has a text of its own because screen readers would otherwise call it by the label just before
// it, "Ascending".
constexpr CVControl kSortControls[] = {
    {sortDialog::howTo, label, u"1) Drag and Drop items.", {0, 0, 1, 3}},
    {sortDialog::toEdit, label, u"2) Double-click column to edit expression.", {1, 0, 1, 3}},
    {sortDialog::byKeys, label, u"By keys: Space adds, Delete removes, Ctrl+Up and Ctrl+Down move, F2 edits.", {2, 0, 1, 3}},
    {sortDialog::sourcesTitle, label, u"Source Data", {3, 0}}, {sortDialog::sources, place, u"", {4, 0}, 0, 26, 12},
    {sortDialog::keysTitle, label, u"Columns", {3, 1}, 0, 32}, {kNoId, label, u"Ascending", {3, 2}},
    {sortDialog::keys, place, u"Sort Columns", {4, 1, 1, 2}, 0, 0, 12},
    kOk, kCancel, {sortDialog::help, button, u"&Help"},
};

constexpr CVControl kFindControls[] = {
    {kNoId, label, u"&Text:", {0, 0}}, {findDialog::text, edit, u"", {0, 1}, 0, 32},
    {kNoId, label, u"F3 goes on to the next one.", {1, 1}},
    {kOkButton, button, u"Find"}, kCancel,
};

// The places are arranged like a crosstab: columns above the values, rows to the left of them, and
// the sources beside it all over three rows. The numbers 115 to 117 fill the gap that the enum
// leaves between sources, 114, and isDynamic, 118.
constexpr CVControl kCrosstabControls[] = {
    {kNoId, label, u"Source Data", {0, 0}}, {crosstabDialog::sources, place, u"", {1, 0, 3, 1}, 0, 24, 12},
    {115, label, u"1) Click and Drag items", {4, 0, 1, 3}},
    {116, label, u"2) Drop over COLUMNS, ROWS, or VALUES", {5, 0, 1, 3}},
    {117, label, u"3) Double-click to edit item", {6, 0, 1, 3}},
    {kNoId, label, u"By keys: C, R and V put an item into Columns, Rows and Values,", {7, 0, 1, 3}},
    {kNoId, label, u"Delete removes it, Ctrl+Up and Ctrl+Down move it, F2 edits it.", {8, 0, 1, 3}},
    {kNoId, label, u"Columns", {0, 2}}, {crosstabDialog::columns, place, u"", {1, 2}, 0, 36, 5},
    {kNoId, label, u"Rows", {2, 1}},    {crosstabDialog::rows, place, u"", {3, 1}, 0, 24, 6},
    {kNoId, label, u"Values", {2, 2}},  {crosstabDialog::values, place, u"", {3, 2}, 0, 36, 6},
    {crosstabDialog::isDynamic, checkBox, u"&Rebuild columns at runtime", {9, 0, 1, 3}},
    kOk, kCancel, {crosstabDialog::help, button, u"&Help"},
};

// The labels stand beside the first three lines of the grid, which are made as high as they are.
constexpr int kLabels = 200;
// The labels and the grid have to stay the first four entries, since kPage takes just those. The
// grid covers one row more than there are labels.
constexpr CVControl kCriteriaControls[] = {
    {kNoId, label, u"Column:", {0, 0}}, {kLabels, label, u"Criteria:", {1, 0}}, {kNoId, label, u"Or:", {2, 0}},
    {criteriaDialog::grid, place, u"Criteria", {0, 1, 4, 1}, 0, 72, 12},
    kOk, kCancel, {criteriaDialog::help, button, u"&Help"},
};

constexpr auto argumentControls(int widthOfTypes) {
    using namespace argumentsDialog;
    // 5 entries before the rows, 6 in each row and 6 after them: 35 for 4 rows. With too small a
    // count this would not compile; one too large would leave blank labels with the number 0 at
    // the foot.
    std::array<CVControl, 11 + 6 * rows> table = {{
        {frame, group, u"Argument", {0, 0}, 0, 1, 1},
        {positionTitle, label, u"Position", {0, 1}, frame}, {kNoId, label, u"Name", {0, 2}, frame},
        {typeTitle, label, u"Type", {0, 3}, frame},         {kNoId, label, u"Value", {0, 4}, frame},
    }};
    auto next = table.begin() + 5;
    // Row 0 holds the titles. The first row has the numbers 110 to 114 and 135, the fourth, with
    // an offset of 15, has 125 to 129 and 150. A fifth would begin at 130, which is the number of
    // the bar, so more rows need other numbers.
    for (int row = 1, offset = 0; row <= rows; ++row, offset += step) {
        *next++ = {marker + offset, picture, u"", {row, 0}, frame, 2};
        *next++ = {position + offset, field, u"", {row, 1}, frame};
        *next++ = {name + offset, field, u"", {row, 2}, frame, 16};
        *next++ = {type + offset, field, u"", {row, 3}, frame, widthOfTypes};
        *next++ = {value + offset, edit, u"", {row, 4}, frame, 28};
        *next++ = {isNull + offset, checkBox, u"Null", {row, 5}, frame};
    }
    *next++ = {bar, barDown, u"Arguments", {1, 6, rows, 1}, frame};
    *next++ = {remember, checkBox, u"&Remember retrieval arguments", {1, 0}};
    *next++ = kOk;
    *next++ = kCancel;
    *next++ = {cancelAll, button, u"Cancel All"};
    *next++ = {help, button, u"&Help"};
    return table;
}
// Both have the same numbers in the same order, so code that fills one can fill the other. A width
// of 0 names none for the types.
constexpr auto kArgumentControls = argumentControls(16), kPlainArgumentControls = argumentControls(0);

// The boxes for the first and last page have texts for screen readers, as "Pages from" and "to"
// say little by themselves. The button that prints has the number of OK.
constexpr CVControl kPrintControls[] = {
    {kNoId, label, u"&Printer:", {0, 0}},     {printDialog::printer, dropList, u"", {0, 1, 1, 4}, 0, 44},
    {kNoId, label, u"P&aper:", {1, 0}},       {printDialog::paper, dropList, u"", {1, 1, 1, 4}},
    {kNoId, label, u"&Orientation:", {2, 0}}, {printDialog::orientation, dropList, u"", {2, 1, 1, 4}},
    {kNoId, label, u"&Tray:", {3, 0}},        {printDialog::tray, dropList, u"", {3, 1, 1, 4}},
    {kNoId, label, u"&Sides:", {4, 0}},       {printDialog::sides, dropList, u"", {4, 1, 1, 4}},
    {kNoId, label, u"Co&lours:", {5, 0}},     {printDialog::colors, dropList, u"", {5, 1, 1, 4}},
    {kNoId, label, u"&Copies:", {6, 0}},      {printDialog::copies, spin, u"", {6, 1}},
    {printDialog::isCollated, checkBox, u"One cop&y after the other", {6, 2, 1, 3}},
    {printDialog::hasRange, checkBox, u"Pages &from", {7, 0}}, {printDialog::from, spin, u"First page", {7, 1}},
    {kNoId, label, u"to", {7, 2}},            {printDialog::to, spin, u"Last page", {7, 3}},
    {printDialog::pageSet, dropList, u"Of these", {7, 4}, 0, 14},
    {printDialog::isShown, checkBox, u"Only the pag&es that are shown", {8, 0, 1, 5}},
    {printDialog::whyNone, label, u"", {9, 0, 1, 5}},
    {kOkButton, button, u"Print"}, kCancel,
};
// clang-format on

// Measures are thousandths of an inch. r1, r2 and r3 show where a dragged entry would land.
constexpr std::u16string_view kListStart =
    u"release 12; rowframe(units=2 processing=0 color=1073741824) detail(height=166) ";
constexpr std::u16string_view kListEntry =
    uR"(column(band=detail id=1 name=entry x="40" y="0" width="2000" height="166" color="33554432" background.mode="1"
               font.height="-8" tabsequence=0 edit.autohscroll=yes edit.useellipsis=yes)
        line(band=foreground name=r1 x1="0" y1="0" x2="2000" y2="0" pen.width="20" pen.color="134217741" visible="0")
        rectangle(band=foreground name=r2 x="0" y="0" width="41" height="104" pen.style="5" brush.hatch="6"
                  brush.color="134217741" visible="0")
        rectangle(band=foreground name=r3 x="2000" y="0" width="41" height="104" pen.style="5" brush.hatch="6"
                  brush.color="134217741" visible="0") )";
// The values "a" and "d" are those of the direction column in cvListDefinition; change them in
// both. It starts at 2100, to the right of the entry, which ends at 40 + 2000 = 2040.
constexpr std::u16string_view kListDirection =
    uR"(column(band=detail id=2 name=direction x="2100" y="0" width="400" height="166" color="33554432" background.mode="1"
               tabsequence=10 alignment="2" checkbox.on="a" checkbox.off="d" checkbox.text="" checkbox.scale=no checkbox.threed=yes
               accessiblename="Ascending") )";

} // namespace

// The last five numbers are text, verify, help, functions and columns, in the order of the struct.
// The expression dialog has its functions at 113 and its columns at 112, so there the higher one
// comes first.
const CVExpressionTemplate kFilterDialog = {{u"Specify Filter", kFilterControls}, 103, 104, 114, 105, 106};
const CVExpressionTemplate kExpressionDialog = {{u"Modify Expression", kExpressionControls}, 110, 111, 122, 113, 112};
const CVDialogTemplate sortDialog::kTable = {u"Specify Sort Columns", kSortControls};
const CVDialogTemplate findDialog::kTable = {u"Find", kFindControls};
const CVDialogTemplate crosstabDialog::kTable = {u"Crosstab Definition", kCrosstabControls};
const CVDialogTemplate criteriaDialog::kTable = {u"Specify Retrieval Criteria", kCriteriaControls};
// The grid with its labels alone, without title and buttons.
const CVDialogTemplate criteriaDialog::kPage = {u"", std::span(kCriteriaControls).first(4)};
const CVDialogTemplate argumentsDialog::kTable = {u"Specify Retrieval Arguments", kArgumentControls};
const CVDialogTemplate argumentsDialog::kPlainTable = {u"Specify Retrieval Arguments", kPlainArgumentControls};

const CVDialogTemplate printDialog::kTable = {u"Print", kPrintControls};

// Names have to match exactly. Both lists have the entry; "sort_expr" also has the direction, once
// as a column of the table and once as a check box that shows it.
std::u16string cvListDefinition(std::u16string_view name) {
    if (name != u"crosstab" && name != u"sort_expr")
        return {};
    const bool hasDirection = name == u"sort_expr";
    std::u16string text(kListStart);
    text += u"table(column=(type=char(32000) name=entry dbname=\"entry\") ";
    // Either text also brings the parenthesis that closes "table(". The direction comes second
    // here and has id=2 in its control, so the order has to stay.
    text += hasDirection
                ? uR"(column=(type=char(1) name=direction dbname="direction" initial="a" values="a~ta/d~td/")) )"
                : u") ";
    return text.append(kListEntry).append(hasDirection ? kListDirection : u"");
}
