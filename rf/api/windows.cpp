// Exported functions: the windows of reports, and messages to them.
#include "rf/api/entry.h"
#include "rf/control/messages.h"

namespace {

// Runs the operation on the control of a window. The control is not checked for null, so this
// relies on rfWithWindow running the lambda only for a window that has a report; otherwise
// `unknown` is the result.
template <typename Result, typename Operation>
Result withControl(RFWindow window, Result unknown, Operation operation) {
    return rfWithWindow<Result>(window, unknown,
                                [&](RFRowframe&) { return operation(*rfWindowGetRowframeCtrl(window)); });
}

} // namespace

int32_t rfDestroyWindow(RFWindow window) {
    return rfFree(rfControlReport(window));
}

int64_t rfWinProc(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return withControl<int64_t>(
        window, 0, [&](RFRowframeCtrl& control) { return rfHandleMessage(control, message, first, second); });
}

// Takes the same way as rfWinProc, without a queue: the message has been handled when this
// returns.
int64_t rfSendMessage(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return rfWinProc(window, message, first, second);
}

int64_t rfPaintDC(RFWindow window, const RFCanvas* canvas, const int32_t area[4]) {
    return withControl<int64_t>(window, 0, [&](RFRowframeCtrl& control) {
        // The four numbers go into CVRect in their order. Without an area the control gets no
        // rectangle at all, which differs from an empty one.
        const auto part = area ? std::optional(CVRect{area[0], area[1], area[2], area[3]}) : std::nullopt;
        return control.PaintForHost(canvas, part) ? 0 : RF_UNKNOWN;
    });
}

// Gives 0 once the control has the style. StyleChange takes any other result to mean that nothing
// was changed.
int64_t rfStyleChange(RFWindow window, uint32_t style) {
    return withControl<int64_t>(window, RF_UNKNOWN, [&](RFRowframeCtrl& control) {
        control.SetControlStyle(style);
        return 0;
    });
}

// A window without a control is passed over silently.
void rfSetTransparency(RFWindow window, int32_t percent) {
    if (RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window))
        control->SetTransparency(percent);
}

// The second argument has no effect; the result only tells whether the window shows a report.
int16_t rfGDICacheControl(RFWindow window, int16_t) {
    return rfControlReport(window) ? 0 : RF_UNKNOWN;
}
