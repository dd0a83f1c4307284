// Slots: windows, messages and events.
#include "rf/api/slots/adapters.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/graph/report/graph_object.h"

namespace {

constexpr uint32_t kMirrored = 0x400000; // extended style: the whole window is mirrored, and trees begin at the right
constexpr uint32_t kReadsFromRight = 0x7000; // these styles only change the direction of reading

// The style as hosts see it. A style stored by SetStyleFlags comes first, then that of the
// control; a report without a control answers RF_DATA_STORE if it is a data store, otherwise 0.
uint32_t styleOf(RFInstance& instance) {
    // The test is whether a style was stored, not whether it has bits, so a stored 0 also hides
    // the style of the control.
    if (const auto& stored = instance.states.of<RFHostSettings>().style)
        return *stored;
    const RFRowframeCtrl* control = rfWindowGetRowframeCtrl(rfControlOf(instance));
    return control ? control->style() : instance.isDataStore ? RF_DATA_STORE : 0;
}

} // namespace

namespace RFSemanticFunctions {

// Answers 1 even for an instance that is not live; only the window, which is then 0, tells the
// difference.
int32_t GetWindow(RFInstance* instance, RFWindow* window) {
    rfPut(window, rfLiveReport(instance) ? rfControlOf(*instance) : 0);
    return 1;
}

// The message is handed on even when there is no window, so that the answer is still written. The
// return value tells whether a window was there.
int32_t SendMessage(RFInstance* instance, uint32_t message, int64_t first, int64_t second, int64_t* answer) {
    RFWindow window = 0;
    GetWindow(instance, &window);
    rfPut(answer, rfWinProc(window, message, first, second));
    return window != 0;
}

// Hands out a pointer into the instance's own string, not a copy. It holds only until the next
// change of lastMessage or the end of the instance.
int32_t GetMessageText(RFInstance* instance, const char16_t** text) {
    return rfSlotGives(instance, text, [&](RFRowframe& report) { return report.instance.lastMessage.c_str(); });
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t CreateRowframeWindowEx(uint32_t extendedStyle, RFText windowClass, RFText name, uint32_t style, int32_t x,
                               int32_t y, int32_t width, int32_t height, RFWindow parent, void* menu, void* module,
                               RFInstance* instance, RFWindow* window) {
    rfPut(window, rfCreateWindowEx(extendedStyle, windowClass, name, style, x, y, width, height, parent, menu, module,
                                   instance));
    return 1;
}

int32_t CreateRowframeWindow(RFText windowClass, RFText name, uint32_t style, int32_t x, int32_t y, int32_t width,
                             int32_t height, RFWindow parent, void* menu, void* module, RFInstance* instance,
                             RFWindow* window) {
    rfPut(window, rfCreateWindow(windowClass, name, style, x, y, width, height, parent, menu, module, instance));
    return 1;
}

int32_t SetDataStoreHWndBehavior(int32_t givesWindows, int32_t* previous) {
    rfPut(previous, rfSetDataStoreHWndBehavior(givesWindows));
    return 1;
}

// Fills the record in stages. The name, the cleared `other` and the frame style apply to every
// record, even without a live report; a rich text report then only swaps the name; the remaining
// styles and the parameter are for the other presentations.
int32_t PrepareWindowClass(RFInstance* instance, RFWindowClass* record) {
    constexpr uint32_t kOwnFrame = 0x1000, kClipsOthers = 0x6000000;
    if (!record)
        return 1;
    record->name = u"cvrf";
    record->other = nullptr;
    record->style |= kOwnFrame;
    if (!rfLiveReport(instance))
        return 1;
    if (instance->presentation == RFPresentation::richText)
        return record->name = u"CVRTCRF", 1;
    record->style |= kClipsOthers | (record->style & RF_SPLIT_PANES ? RF_HORIZONTAL_BAR : 0);
    const bool isTree =
        instance->presentation == RFPresentation::tree || instance->presentation == RFPresentation::treeGrid;
    // Trees are mirrored as a whole and lose the reading bits; other presentations only get the
    // reading bits. From an extended style of 0x1000, a tree ends with 0x400000 and a grid with
    // 0x7000.
    if (record->style & RF_RIGHT_TO_LEFT)
        record->extended_style =
            isTree ? (record->extended_style & ~kReadsFromRight) | kMirrored : record->extended_style | kReadsFromRight;
    // A parameter that the host has already set is kept.
    if (!record->parameter)
        record->parameter = instance;
    return 1;
}

int64_t SendControlMessage(RFWindow window, RFInstance* instance, uint32_t message, int64_t first, int64_t second) {
    if (!rfLiveReport(instance))
        return 0;
    // A handle that is no report's window may be that of its editor.
    return rfSendMessage(window && !rfControlReport(window) ? window : rfControlOf(*instance), message, first, second);
}

int64_t SendControlMessage2(RFWindow window, RFInstance* instance, uint32_t message, int64_t first, int64_t second) {
    return SendControlMessage(window, instance, message, first, second);
}

// Changes the control first. Only when that worked is the stored style dropped, so that styleOf
// reads the control again and not an older value that would hide the new one.
int32_t StyleChange(RFWindow window, uint32_t style) {
    if (rfStyleChange(window, style) != 0)
        return 0;
    rfSlotDoes(rfControlReport(window),
               [&](RFRowframe& report) { report.instance.states.of<RFHostSettings>().style.reset(); });
    return 1;
}

int32_t GetStyleFlags(RFInstance* instance, uint32_t* style) {
    return rfSlotGives(instance, style, [&](RFRowframe& report) { return styleOf(report.instance); });
}

// Only stores the style for styleOf to find; the control itself keeps its own.
int32_t SetStyleFlags(RFInstance* instance, uint32_t style) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { report.instance.states.of<RFHostSettings>().style = style; });
}

int32_t GetInstanceState(RFInstance* instance, int32_t* state) {
    return rfSlotGives(instance, state, [&](RFRowframe& report) {
        constexpr int kDropDown = 1, kReleased = 2;
        const auto* nested = report.instance.states.find<RFNestedInfo>();
        // The drop-down style is tested first, so a released nested report that has this style
        // answers 1 and not 2.
        return styleOf(report.instance) & RF_DROP_DOWN ? kDropDown : nested && nested->isReleased ? kReleased : 0;
    });
}

int32_t SetRightToLeft(RFInstance* instance, int32_t isOn) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        report.forEachObject([&](RFGob& object) {
            if (object.kind == RFObjectKind::column)
                object.flags.set(RFObjectFlag::rightToLeft, isOn != 0);
        });
        // The bit is cleared before it is perhaps set, so the other styles stay as they were in
        // both directions. This has to be read before StyleChange, which drops a stored style.
        const uint32_t style = (styleOf(report.instance) & ~uint32_t(RF_RIGHT_TO_LEFT)) | (isOn ? RF_RIGHT_TO_LEFT : 0);
        // StyleChange answers 0 when the report has no control to change, and the style is then
        // stored in the settings instead.
        if (!StyleChange(rfControlOf(report.instance), style))
            SetStyleFlags(instance, style);
    });
}

int32_t SetTransparency(RFInstance* instance, int32_t percent) {
    const RFWindow window = rfLiveReport(instance) ? rfControlOf(*instance) : 0;
    rfSetTransparency(window, percent);
    return window != 0;
}

// Paints with the view resized to the area for the time of the call, then restores the former
// size. Without a window or canvas nothing is painted.
int32_t PaintToDC(RFInstance* instance, const RFCanvas* canvas, const int32_t* area) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const RFWindow window = rfControlOf(report.instance);
        if (!window || !canvas)
            return;
        const RFView& view = report.instance.view;
        // A copy is needed, because `view` is a reference and shows the new size after
        // SetViewSize.
        const CVSize before{view.width, view.height};
        // An area of {10, 0, 210, 50} gives 200 by 50; without an area the canvas gives the size.
        // The subtraction has 64 bits so that far apart edges cannot overflow, and edges in the
        // wrong order give 0.
        const auto extent = [&](int from, int to, int32_t all) {
            return int32_t(std::clamp<int64_t>(area ? int64_t(area[to]) - area[from] : all, 0, INT16_MAX));
        };
        report.SetViewSize(extent(0, 2, canvas->width), extent(1, 3, canvas->height));
        rfPaintDC(window, canvas, area);
        report.instance.stopIfEnded();
        report.SetViewSize(before.width, before.height);
        rfDestroyAllGraphs(report);
    });
}

// The callback is passed on whether or not the instance is live; the return value tells which it
// was.
int32_t SetNotifyFunc(RFInstance* instance, RFNotify callback) {
    DS_SetNotifyFunc(instance, callback);
    return rfLiveReport(instance) != nullptr;
}

// rfSetRC reports success as 0, so the result is turned round for the host.
int32_t SetRC(RFWindow window, RFInstance* instance, int32_t answer) {
    return rfSetRC(window, answer, instance) == 0;
}

int32_t SetEventFlags(RFWindow window, RFInstance* instance, uint32_t mask1, uint32_t mask2) {
    rfSetEventFlags(window, mask1, mask2, instance);
    return 1;
}

// Without a block `arguments` is left untouched, so the return value must be checked before it is
// read.
int32_t GetNotifyArgs(RFWindow window, RFInstance* instance, const int64_t** arguments) {
    const int64_t* block = rfGetNotifyArgs(window, instance);
    if (block)
        rfPut(arguments, block);
    return block != nullptr;
}

} // namespace RFExternalFunctions
