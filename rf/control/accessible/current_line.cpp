/*
 * Finds the element that stands for a whole line of a report, and the elements that are read
 * together with it. The current line comes from the page in print preview, from the selected node
 * in a tree, and from the current row elsewhere; a chart in view takes its place where that line
 * has no visible element. A cell that is read alone replaces the line's first element as the last
 * step, so the search itself always works on lines. The other functions tell cells from labels,
 * and headers that stand for a branch from the rest.
 */
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/accessible/element_report.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/bands/reading.h"

namespace {

// A visible value ends the search at once, while a label is kept in case no value follows. So
// label, label, column gives the column, and a line of labels alone gives its first label.
std::optional<RFElement> firstOfLine(RFRowframeCtrl& control, const RFBand* band, int row) {
    std::optional<RFElement> first;
    for (RFElement element : rfElementsOfBand(control.instance(), band)) {
        // The row must be set before the two tests, as both judge the element in that row. The
        // loop works on a copy.
        element.row = row;
        if (!RFElementOrder(control.instance()).contains(element) || !rfElementPlace(control, element).isVisible)
            continue;
        if (element.object->kind != RFObjectKind::text) // a label says the same in every row, so a value is preferred
            return element;
        if (!first)
            first = element;
    }
    return first;
}

// Where no line of a row is seen. Charts stand there, or in a window of their own.
std::optional<RFElement> firstChartInView(RFRowframeCtrl& control) {
    const RFElementOrder& order = RFElementOrder::of(control.instance());
    for (const std::vector<RFElement>& elements : {order.beforeRows(), order.afterRows()})
        for (const RFElement& element : elements)
            if (element.object->kind == RFObjectKind::graph && rfElementPlace(control, element).isInView)
                return element;
    return std::nullopt;
}

// The line of a preview's page that was read last, else the first one in view, or the one that fills the window.
std::optional<RFElement> lineOfPage(RFRowframeCtrl& control) {
    // The row read last may be gone or scrolled away. rfLineInView gives nothing then, and the
    // rows of the page are searched.
    if (const std::optional<RFElement> read = rfLineInView(control, control.accessible().rowInPreview()))
        return read;
    const RFInstance& instance = control.instance();
    std::optional<RFElement> first;
    for (int row = instance.view.firstRow; row <= instance.view.lastRow; ++row) {
        const std::optional<RFElement> element = firstOfLine(control, instance.report->detail.get(), row);
        const RFElementPlace place = element ? rfElementPlace(control, *element) : RFElementPlace();
        if (place.isInView)
            return element;
        if (place.rect.top > 0)
            break;
        // With no line in view, this ends as the last line that starts at or above the window's
        // top. With tops at -900, -300 and 700, the loop stops at 700 and the line at -300 is
        // returned: the one that fills the window.
        first = element ? element : first;
    }
    return first;
}

// By its first element, also where that is out of view.
std::optional<RFElement> currentLine(RFRowframeCtrl& control) {
    RFInstance& instance = control.instance();
    if (instance.units.isPreview) // keys turn pages there, and do not change the current row
        return lineOfPage(control);
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    const RFTreeNodes::Node node = nodes ? nodes->selected() : std::nullopt;
    // With a leaf level of 2, nodes of level 0 and 1 stand for the headers of groups 0 and 1. A
    // leaf, or no selected node, stands for the detail band.
    const RFBand* band = node && node->level < nodes->leafLevel()
                             ? &instance.report->groups[size_t(node->level)]->header
                             : instance.report->detail.get();
    const std::optional<RFElement> first = firstOfLine(control, band, node ? node->row : instance.columns->currentRow);
    return first ? first : firstChartInView(control);
}

} // namespace

bool rfIsCell(const RFElementReport& report, const RFElement& element) {
    const RFGob& object = *element.object;
    const bool isLabel = object.kind == RFObjectKind::text &&
                         (rfComesWithRows(*object.band) || RFReadTable(report.instance()).isHeading(object) ||
                          rfLabelledField(static_cast<const RFTextGob&>(object)));
    return rfIsRead(object) && !isLabel && report.place(element).isVisible;
}

// The outer loop gives the reading order, the inner one finds the elements of an object, which can
// be several for radio buttons. Where rows stand side by side, objects at another place in the
// line belong to another row and are left out.
std::vector<RFElement> rfCellsOfLine(const RFElementReport& report, const RFElement& of) {
    const RFBand& band = *of.object->band;
    const std::vector<RFElement> elements = rfElementsOfBand(report.instance(), &band);
    std::vector<RFElement> cells;
    for (const RFGob* object : rfReadingOrder(report.instance(), band))
        for (RFElement element : elements)
            if (element.object == object && rfPlaceInLine(*object) == rfPlaceInLine(*of.object)) {
                element.row = of.row;
                if (rfIsCell(report, element))
                    cells.push_back(element);
            }
    return cells;
}

std::optional<RFElement> rfLineInView(RFRowframeCtrl& control, int row) {
    const RFInstance& instance = control.instance();
    const bool isThere = instance.columns->primary.isRow(row);
    const std::optional<RFElement> element =
        isThere ? firstOfLine(control, instance.report->detail.get(), row) : std::nullopt;
    const std::optional<RFElement> alone = element ? control.accessible().cellReadAlone(*element) : std::nullopt;
    // The cell read alone decides whether the line is in view, but the line's first element is
    // still what is returned.
    return element && rfElementPlace(control, alone.value_or(*element)).isInView ? element : std::nullopt;
}

// rfFocusedElement uses the current object without a test once this is false, so a missing object
// must count as a whole line.
bool rfIsWholeLineCurrent(RFRowframeCtrl& control) {
    RFInstance& instance = control.instance();
    return !control.scrolling().currentObject() || instance.units.isPreview ||
           !rfTreeIsRowShown(instance, instance.columns->currentRow);
}

std::optional<RFElement> rfFirstOfCurrentLine(RFRowframeCtrl& control) {
    const std::optional<RFElement> first = currentLine(control);
    return first ? control.accessible().cellReadAlone(*first).value_or(*first) : first;
}

std::optional<RFTreeNode> rfElementBranch(RFInstance& instance, const RFElement& element) {
    const RFBand& band = *element.object->band;
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    // Only the first object of a header stands for the node, or a header with three objects would
    // be told as three branches.
    if (!nodes || band.kind != RFBandKind::groupHeader ||
        rfElementsOfBand(instance, &band).front().object != element.object)
        return std::nullopt;
    return nodes->nodeOf(element.row, rfTreeLevelOf(band));
}
