// Exported function: what a hosted control tells and asks its report.
#include "rf/api/entry.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/hosted/controls/open_control.h"
#include "runtime/text/text.h"

#include <cstring>

namespace {

// One notice with all that its answer needs. Answers for the control are written into the caller's
// record by the `give` functions, which return 0, because the returned number is a separate yes or
// no in which 1 means yes. `view()` can be null; `parent()` is then 0 and `ownRect()` empty.
struct Notice {
    RFControlNotice& record;
    RFControlContainer& control;
    RFInstance& instance = control.instance;
    RFOpenControl& open = instance.states.of<RFOpenControl>();
    const RFWindow window = rfControlOf(instance);

    const RFRowframeCtrl* view() const { return rfWindowGetRowframeCtrl(window); }
    RFWindow parent() const { return view() ? view()->parent() : 0; }

    RFWindow frame() const {
        RFWindow frame = parent();
        // In frame mode this climbs through nested reports: if the report lies in another report
        // and that one in a plain window, the result is the plain window. Otherwise it is the
        // direct parent.
        for (const RFRowframeCtrl* around;
             open.info.frame_mode && (around = rfWindowGetRowframeCtrl(frame)) && around->parent();)
            frame = around->parent();
        return frame;
    }

    CVRect ownRect() const {
        const CVWindow* own = view() ? view()->window() : nullptr;
        return own ? CVRect::at(own->corner().x, own->corner().y, own->size().width, own->size().height) : CVRect();
    }

    // The area of the window around the report, or the report itself if there is none.
    CVRect insideOf(RFWindow around) const {
        const RFMessageTarget* target = rfFindWindow(around);
        const CVSize size = target ? target->asParent().size() : CVSize();
        return size.width > 0 ? CVRect{0, 0, size.width, size.height}
                              : CVRect{0, 0, ownRect().width(), ownRect().height()};
    }

    bool fillsParent() const { return control.fillsView && open.container.get() == &control && parent(); }

    int32_t give(const CVRect& rect) const {
        std::ranges::copy(std::array{rect.left, rect.top, rect.right, rect.bottom}, record.rectangle);
        return 0;
    }
    int32_t giveWindow(RFWindow handle) const { return record.window = handle, 0; }
    int32_t giveNumber(int32_t number) const { return record.number = number, 0; }
    // The host's answer to the event is dropped, so it cannot turn into the answer to the notice.
    int32_t fire(int code) const { return instance.report->FireEvent(RFEventCode(code)), 0; }
};

int32_t repaint(const Notice& notice) {
    if (!notice.control.isBusy)
        notice.instance.display->invalidateAll();
    return 0;
}

int32_t takeData(const Notice& notice) {
    // The data must be taken before the repaint, which would otherwise show the old state. A busy
    // control gets neither.
    if (!notice.control.isBusy)
        rfTakeControlData(notice.control);
    return repaint(notice);
}

int32_t activated(const Notice& notice) {
    notice.fire(RF_EVENT_OLE_ACTIVATED);
    // A control that is already open is not begun again. The event has gone out before this test,
    // so what the host did in its handler counts here.
    if (notice.open.container.get() != &notice.control && notice.control.takeData && !notice.control.isBlob)
        notice.open.begin(notice.control.shared_from_this());
    notice.open.info.window = notice.window;
    return 0;
}

// Whether there is room for a control's tools around the report. 1 when there is not.
int32_t askBorderSpace(const Notice& notice) {
    const int32_t* wanted = notice.record.rectangle;
    // Limited to 16 bits, so that adding them to the window's edges does not overflow.
    const auto side = [&](int index) { return std::clamp<int>(wanted[index], INT16_MIN, INT16_MAX); };
    const CVRect all = notice.insideOf(notice.frame()), own = notice.ownRect();
    const CVRect left{all.left + side(0), all.top + side(1), all.right - side(2), all.bottom - side(3)};
    // In an area of 400 by 300 that the report fills, a wanted top of 30 cuts into the report and
    // gives 1. If the report began at 40, the answer would be 0.
    if (!notice.open.info.frame_mode)
        return left.intersected(own) != own;
    // In frame mode there is always room, because the child window is moved into what the tools
    // leave.
    if (const RFMessageTarget* child = rfFindWindow(RFWindow(notice.open.info.frame_child)))
        child->asParent().place(left.grown(1, 1));
    return 0;
}

int32_t storeValue(const Notice& notice) {
    // The 64-bit value arrives in the first two numbers of the rectangle. It is stored before the
    // event, so that the host finds it there.
    std::memcpy(&notice.open.info.stored_value, notice.record.rectangle, sizeof(int64_t));
    return notice.fire(RF_EVENT_OLE_VALUE_STORED);
}

struct Handler {
    int32_t firstCode, lastCode;
    int32_t (*answer)(const Notice&);
};
using In = const Notice&;
// Both ends of a range belong to it, and the ranges do not overlap. Codes between them, such as 1
// or 5, are unknown and refused.
constexpr Handler kHandlers[] = {
    {0, 0, repaint},
    {2, 4, repaint},
    {6, 9, repaint},
    {10, 10, takeData},
    {18, 18, activated},
    {19, 19, [](In in) { return in.fire(RF_EVENT_OLE_NOTICE); }},
    {49, 49, [](In in) { return in.giveWindow(in.control.isBlob ? in.window : in.parent()); }},
    {50, 50, [](In in) { return in.giveWindow(in.window); }},
    {51, 51, [](In in) { return in.giveWindow(in.frame()); }},
    {52, 53,
     [](In in) {
         return in.give(in.fillsParent() ? in.control.rect.moved(in.ownRect().left, in.ownRect().top)
                                         : in.control.rect);
     }},
    {54, 54, [](In in) { return in.give(in.insideOf(in.parent()).grown(-in.fillsParent(), -in.fillsParent())); }},
    {55, 55, [](In in) { return in.giveNumber(in.open.info.frame_mode); }},
    {57, 58, [](In in) { return in.give(in.insideOf(in.frame())); }},
    {60, 63, [](In) { return 1; }},
    {71, 71, askBorderSpace},
    {73, 73, [](In in) { return in.fire(RF_EVENT_OLE_VALUE_ASKED), in.giveNumber(in.open.info.host_value); }},
    {74, 74, storeValue},
    {81, 81, [](In in) { return rfOleDeactivate(in.window, 0, 0), 0; }},
    {82, 82, [](In in) { return in.giveNumber(!in.control.fillsView); }},
    {84, 84, [](In in) { return in.giveNumber(!in.control.fillsView); }},
    {87, 87, [](In in) { return in.giveNumber(1); }},
};

} // namespace

int32_t RF_ole_control_notify(RFControlNotice* notice, void* record) {
    RFControlContainer* control = ShrLive<RFControlContainer>::find(record);
    // The address counts only if it is registered as live. The shared pointer then keeps the
    // control alive while events run that could close it.
    const std::shared_ptr<RFControlContainer> kept = control ? control->weak_from_this().lock() : nullptr;
    if (!notice || !kept || kept->instance.hasEnded())
        return rfRefuse(0, u"There is no such control, or no longer.");
    // Just an answer of exactly 1 reaches the control as 1: from codes 60 to 63, and from 71 when
    // there is no room.
    for (const Handler& handler : kHandlers)
        if (notice->code >= handler.firstCode && notice->code <= handler.lastCode)
            return rfCaught<int32_t>([&] { return handler.answer({*notice, *kept}); }) == 1;
    return rfRefuse(0, u"Reports know no notice " + ShrIntegerText(notice->code) + u" of a control.");
}
