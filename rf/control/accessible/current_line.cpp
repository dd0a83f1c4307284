#include "rf/control/accessible/element_order.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/tree_geometry.h"

bool rfIsWholeLineCurrent(RFRowframeCtrl& control) {
    RFInstance& instance = control.instance();
    return !control.scrolling().currentObject() || !rfTreeIsRowShown(instance, instance.columns->currentRow);
}

std::optional<RFElement> rfFirstOfCurrentLine(RFRowframeCtrl& control) {
    RFInstance& instance = control.instance();
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    const RFTreeNodes::Node node = nodes ? nodes->selected() : std::nullopt;
    const RFBand* band = node && node->level < nodes->leafLevel()
                             ? &instance.rowframe->groups[size_t(node->level)]->header
                             : instance.rowframe->detail.get();
    std::optional<RFElement> first;
    for (RFElement element : rfElementsOfBand(instance, band)) {
        element.row = node ? node->row : instance.columns->currentRow;
        if (!RFElementOrder(instance).contains(element) || !rfElementPlace(control, element).isVisible)
            continue;
        if (element.object->kind != RFObjectKind::text) // which is the same in each line
            return element;
        if (!first)
            first = element;
    }
    return first;
}

std::optional<RFTreeNode> rfElementBranch(RFInstance& instance, const RFElement& element) {
    const RFBand& band = *element.object->band;
    const RFTreeNodes* nodes = RFTreeNodes::of(instance);
    if (!nodes || band.kind != RFBandKind::groupHeader ||
        rfElementsOfBand(instance, &band).front().object != element.object)
        return std::nullopt;
    return nodes->nodeOf(element.row, rfTreeLevelOf(band));
}
