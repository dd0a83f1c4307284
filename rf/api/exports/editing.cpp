// Exported functions: the host's own windows, editors and lists.
#include "include/rowframe/editing.h"

#include "platform/desktop/application.h"
#include "rf/api/entry.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/edit/list_box.h"
#include "rf/control/host_window.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/engine/render/grid/grid_columns.h"

#include <bit>

namespace {

// The cast checks the kind of window before anything is sent. It gives null both for an unknown
// handle and for a window of another kind, so both end in the same refusal.
template <typename Window>
int64_t sendTo(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return dynamic_cast<Window*>(rfFindWindow(window)) ? rfSendMessage(window, message, first, second)
                                                       : rfRefuse(0, u"There is no such editor or list, or no longer.");
}

// Both objects are looked up by name in the living report, and only the name is read from the
// host's records. If either is missing the result is 0, which a sort takes as equal.
template <typename Compare>
int32_t compareObjects(RFInstance* instance, const RFObjectInfo* left, const RFObjectInfo* right, Compare compare) {
    return rfWithReport<int32_t>(instance, 0, [&](RFRowframe& alive) {
        const RFGob* a = left ? alive.FindObjectByName(rfHostText(left->name)) : nullptr;
        const RFGob* b = right ? alive.FindObjectByName(rfHostText(right->name)) : nullptr;
        return a && b ? compare(alive.instance, *a, *b) : 0;
    });
}

} // namespace

RFWindow rfAdoptWindow(int32_t kind, uintptr_t native, RFWindowProcedure procedure) {
    const auto adopt = [&]() -> int64_t {
        if (native == 0 || (kind != RF_QT_WIDGET && kind != RF_X11_WINDOW))
            return rfRefuse(0, u"A widget of Qt or a window of X11 is wanted.");
        // Checked before the native handle is used, because widgets may only be touched by the
        // thread that runs the windows.
        if (!CVWindow::isPossible())
            return rfRefuse(0, u"Another thread runs the windows.");
        const CVParent window =
            kind == RF_QT_WIDGET ? CVParent::ofWidget(std::bit_cast<QWidget*>(native)) : CVParent::ofX11Window(native);
        return window ? rfHostWindowCreate(window, procedure) : rfRefuse(0, u"There is no such window.");
    };
    // Negative codes are raised to 0, so a host has a single value to test for failure.
    return RFWindow(std::max<int64_t>(rfCaught<int64_t>(adopt), 0));
}

int32_t rfProcessMessages() {
    const RFExportedCall call;
    return cvProcessMessages();
}

int64_t rfWinProcEdit(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return sendTo<RFInPlaceEditor>(window, message, first, second);
}

int64_t rfWinProcStatic(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    // The same kind of window as in rfWinProcEdit is expected here, so one handle works with both.
    return sendTo<RFInPlaceEditor>(window, message, first, second);
}

int64_t rfWinProcListbox(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return sendTo<RFListBoxCtrl>(window, message, first, second);
}

int32_t rfLBSortCmp(const char16_t* left, const char16_t* right) {
    const RFExportedCall call;
    return rfListBoxCompare(rfHostText(left), rfHostText(right));
}

int32_t rfSelectNormalizeComp(RFInstance* instance, const RFObjectInfo* left, const RFObjectInfo* right) {
    return compareObjects(instance, left, right, rfCompareCellObjects);
}

int32_t rfSpreadSheetInitSort(RFInstance* instance, const RFObjectInfo* left, const RFObjectInfo* right) {
    return compareObjects(instance, left, right, [](RFInstance& instance, const RFGob& a, const RFGob& b) {
        const auto first = rfGridOrderOf(instance, a), second = rfGridOrderOf(instance, b);
        // Subtracting the two comparisons gives -1, 0 or 1 without computing a difference that
        // could overflow: for 3 and 5 it is 0 - 1, so the left object comes first.
        return (first > second) - (first < second);
    });
}

int32_t rfSpreadSheetModifyXSort(RFInstance* instance, const RFObjectInfo* left, const RFObjectInfo* right) {
    return rfSpreadSheetInitSort(instance, left, right);
}
