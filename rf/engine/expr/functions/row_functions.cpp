// Where the row stands, what state it is in, and what is being drawn.
#include "rf/engine/expr/functions/operations.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/tree/tree_nodes.h"

using namespace rfexpr;

namespace {

// Rows are counted from 0 inside and from 1 in expressions. The conversion comes before the
// addition, so the sum cannot overflow an int.
double rowNumber(const RFExprNode&, RFExprEvaluator& e) {
    return double(e.context.row) + 1;
}

// Counts the buffer that is being evaluated, which need not be the primary one.
double rowCount(RFExprEvaluator& e) {
    return double(e.context.table.rows().rows(e.context.buffer).size());
}

// The current row of the table, not the row being evaluated. A negative one means that there is
// none and gives null; row 0 gives 1.
double currentRow(RFExprEvaluator& e) {
    int row = e.context.table.currentRow;
    return row < 0 ? kNullNumber : row + 1;
}

// The row that a function is about: its argument, counted from 1, or without one the row that is evaluated.
const RFRow* rowOfArgument(const RFExprNode& node, RFExprEvaluator& e) {
    // A missing argument and one that is null are treated alike: both mean the evaluated row.
    double row = node.operands.empty() ? kNullNumber : rfExprEvalNumber(*node.operands[0], e);
    if (rfIsNull(row))
        return e.rowAt(0);
    const RFRowStore::Rows& rows = e.context.table.rows().rows(e.context.buffer);
    // Fractions are cut off: of 5 rows, 5.9 means the fifth, while 0.9 and 6 give no row. The
    // range is checked before the cast, because converting a double that does not fit into size_t
    // is undefined.
    return row >= 1 && row < double(rows.size()) + 1 ? rows[size_t(row) - 1] : nullptr;
}

// Without a row the answer is false, here and in the two functions below.
int isRowModified(const RFExprNode& node, RFExprEvaluator& e) {
    const RFRow* row = rowOfArgument(node, e);
    return row && row->isModified();
}

int isRowNew(const RFExprNode& node, RFExprEvaluator& e) {
    const RFRow* row = rowOfArgument(node, e);
    return row && row->isNew();
}

int isRowSelected(const RFExprNode& node, RFExprEvaluator& e) {
    const RFRow* row = rowOfArgument(node, e);
    // The selection is asked of the shown rows, whichever buffer the row was taken from.
    return row && e.context.table.shownRows()->isSelected(*row);
}

// Only reports with a tree of rows have nodes that open and close.
int isExpanded(const RFExprNode& node, RFExprEvaluator& e) {
    // Both arguments are evaluated, the row first, before the tree is looked at.
    const double row = rfExprEvalNumber(*node.operands[0], e), level = rfExprEvalNumber(*node.operands[1], e);
    // Turns a number counted from 1 into an index from 0: 3 gives 2. Null gives the stand-by
    // value, and numbers below 1 or too large for an int give -1.
    const auto index = [](double number, int otherwise) {
        return rfIsNull(number) ? otherwise : number >= 1 && number < INT32_MAX ? int(number) - 1 : -1;
    };
    const RFTreeNodes* nodes = RFTreeNodes::of(e.context.instance);
    // A null row means the evaluated one, a null level the topmost. Without a tree there is no
    // node, and the answer is false.
    const RFTreeNodes::Node found = nodes ? nodes->nodeOf(index(row, e.context.row), index(level, 0)) : std::nullopt;
    // A node on the leaf level never counts as expanded, even if it is not collapsed.
    return found && found->level < nodes->leafLevel() && !found->isCollapsed;
}

// Takes the first height that applies: the row's own, the fixed one of the detail band, or the one
// the layout found. Rows outside the primary buffer have no layout and give null.
double rowHeight(RFExprEvaluator& e) {
    const RFInstance& instance = e.context.instance;
    const RFDataBuffer& rows = e.context.table.primary;
    bool isShown = e.context.buffer == RFBufferKind::primary && rows.isRow(e.context.row);
    const RFRowLayout* layout = isShown ? &rows.layout(e.context.row) : nullptr;
    if (!layout || !instance.report)
        return kNullNumber;
    if (layout->hasOwnHeight)
        return layout->ownHeight;
    const RFBand* detail = instance.report->detail.get();
    // Without autosize all rows without a height of their own are as high as the band; without a
    // band the height is 0.
    if (!detail || !detail->heightAutosize)
        return detail ? detail->height : 0;
    // Only this height is in pixels and has to be converted; the others are returned as they are
    // stored.
    return instance.units.fromPixelsY(layout->height);
}

// The view is measured in pixels, while expressions get report units.
double viewportWidth(RFExprEvaluator& e) {
    return e.context.instance.units.fromPixelsX(e.context.instance.view.width);
}

double viewportHeight(RFExprEvaluator& e) {
    return e.context.instance.units.fromPixelsY(e.context.instance.view.height);
}

// Member is a pointer to a field, so each entry of the table gets its own function from this one
// body. The field is returned without a conversion, unlike the two sizes above.
template <auto Member>
double viewport(RFExprEvaluator& e) {
    return e.context.instance.report->viewport3D.*Member;
}

// Works like viewport(), on the drawing state of the instance: the result is whatever that holds
// at the moment of the call.
template <auto Member>
double drawing(RFExprEvaluator& e) {
    return e.context.instance.drawing.*Member;
}

// Functions with an optional argument, marked by the bar in |n, take the node themselves to see
// whether it is there; most others go through call<>. In the expressions for the browser the
// status combines two facts: odd is modified, 2 or more is new, so 3 is both.
constexpr RFExprOperation kRowFunctions[] = {
    {u"CURRENTROW", 270, "", kNumber, call<currentRow>, kByServer, u"currentRow()"},
    {u"GETROW", kRowNumber, "", kNumber, rowNumber, u"(exprCtx.row + 1)", u"getrow()"},
    {u"ISEXPANDED", 338, "nn", kBoolean, isExpanded, kByServer, u"isExpanded( n,n )"},
    {u"ISROWMODIFIED", 245, "|n", kBoolean, isRowModified, u"(exprCtx.rf.rows[exprCtx.row][0].status % 2 == 1)",
     u"isRowModified()"},
    {u"ISROWNEW", 246, "|n", kBoolean, isRowNew, u"(exprCtx.rf.rows[exprCtx.row][0].status >= 2)", u"isRowNew()"},
    {u"ISSELECTED", 156, "|n", kBoolean, isRowSelected, kByServer, u"isSelected()"},
    {u"ROWCOUNT", 190, "", kNumber, call<rowCount>, u"exprCtx.rf.rowCount", u"rowcount()"},
    {u"ROWHEIGHT", 208, "", kNumber, call<rowHeight>, kByServer, u"rowheight()"},

    {u"GETPAINTDC", 351, "", kNumber, call<drawing<&RFDrawingState::paintDevice>>, kByServer, u"getpaintdc()"},
    {u"GETPAINTRECTX", 352, "", kNumber, call<drawing<&RFDrawingState::paintX>>, kByServer, u"getpaintrectx()"},
    {u"GETPAINTRECTY", 353, "", kNumber, call<drawing<&RFDrawingState::paintY>>, kByServer, u"getpaintrecty()"},
    {u"GETPAINTRECTWIDTH", 354, "", kNumber, call<drawing<&RFDrawingState::paintWidth>>, kByServer,
     u"getpaintrectwidth()"},
    {u"GETPAINTRECTHEIGHT", 355, "", kNumber, call<drawing<&RFDrawingState::paintHeight>>, kByServer,
     u"getpaintrectheight()"},
    {u"V3DGETPAGE", 341, "", kNumber, call<drawing<&RFDrawingState::viewPage>>, kByServer, kUnlisted},
    {u"V3DCURRENTPAGE", 342, "", kNumber, call<drawing<&RFDrawingState::viewCurrentPage>>, kByServer, kUnlisted},
    {u"V3DPAGEATPOINTER", 343, "", kNumber, call<drawing<&RFDrawingState::viewPageAtPointer>>, kByServer, kUnlisted},
    {u"V3DGETVIEWPORTWIDTH", 344, "", kNumber, call<viewportWidth>, kByServer, kUnlisted},
    {u"V3DGETVIEWPORTHEIGHT", 345, "", kNumber, call<viewportHeight>, kByServer, kUnlisted},
    {u"V3DGETPAGEWIDTH", 346, "", kNumber, call<viewport<&RFViewport3D::pagesWidth>>, kByServer, kUnlisted},
    {u"V3DGETPAGEHEIGHT", 347, "", kNumber, call<viewport<&RFViewport3D::pagesHeight>>, kByServer, kUnlisted},
};

} // namespace

std::span<const RFExprOperation> rfRowFunctions() {
    return kRowFunctions;
}
