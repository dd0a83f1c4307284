// Exported functions: the host's own windows, editors and lists.
#include "include/rowframe/editing.h"

#include "platform/application.h"
#include "rf/api/entry.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/edit/list_box.h"
#include "rf/control/host_window.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/engine/render/grid/grid_columns.h"

#include <bit>

namespace {

template <typename Window>
int64_t sendTo(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return dynamic_cast<Window*>(rfFindWindow(window)) ? rfSendMessage(window, message, first, second) : 0;
}

template <typename Compare>
int32_t compareObjects(RFInstance* report, const RFObjectInfo* left, const RFObjectInfo* right, Compare compare) {
    return rfWithReport<int32_t>(report, 0, [&](RFRowframe& alive) {
        const RFGob* a = left ? alive.FindObjectByName(rfHostText(left->name)) : nullptr;
        const RFGob* b = right ? alive.FindObjectByName(rfHostText(right->name)) : nullptr;
        return a && b ? compare(alive.instance, *a, *b) : 0;
    });
}

} // namespace

RFWindow rfAdoptWindow(int32_t kind, uintptr_t native, RFWindowProcedure procedure) {
    RFWindow handle = 0;
    rfWithoutExceptions([&] {
        if (native == 0 || (kind != RF_QT_WIDGET && kind != RF_X11_WINDOW) || !CVWindow::isPossible())
            return;
        const CVParent window =
            kind == RF_QT_WIDGET ? CVParent::ofWidget(std::bit_cast<QWidget*>(native)) : CVParent::ofX11Window(native);
        handle = window ? rfHostWindowCreate(window, procedure) : 0;
    });
    return handle;
}

int32_t rfProcessMessages() {
    return cvProcessMessages();
}

int64_t rfWinProcEdit(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return sendTo<RFInPlaceEditor>(window, message, first, second);
}

int64_t rfWinProcStatic(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return sendTo<RFInPlaceEditor>(window, message, first, second);
}

int64_t rfWinProcListbox(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return sendTo<RFListBoxCtrl>(window, message, first, second);
}

int32_t rfLBSortCmp(const char16_t* left, const char16_t* right) {
    return rfListBoxCompare(rfHostText(left), rfHostText(right));
}

int32_t rfSelectNormalizeComp(RFInstance* report, const RFObjectInfo* left, const RFObjectInfo* right) {
    return compareObjects(report, left, right, rfCompareCellObjects);
}

int32_t rfSpreadSheetInitSort(RFInstance* report, const RFObjectInfo* left, const RFObjectInfo* right) {
    return compareObjects(report, left, right, [](RFInstance& instance, const RFGob& a, const RFGob& b) {
        const auto first = rfGridOrderOf(instance, a), second = rfGridOrderOf(instance, b);
        return (first > second) - (first < second);
    });
}

int32_t rfSpreadSheetModifyXSort(RFInstance* report, const RFObjectInfo* left, const RFObjectInfo* right) {
    return rfSpreadSheetInitSort(report, left, right);
}
