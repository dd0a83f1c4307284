// Exported functions: the windows of reports, and messages to them.
#include "platform/desktop/application.h"
#include "resources/dialogs/tables.h"
#include "rf/api/assembly.h"
#include "rf/api/entry.h"
#include "rf/control/host_messages.h"
#include "rf/control/host_window.h"
#include "rf/data/window_saves.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/report/form_habits.h"
#include "rf/storage/library.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

#include <atomic>
#include <bit>
#include <cerrno>

namespace {

template <typename Result, typename Operation>
Result withControl(RFWindow window, Result unknown, Operation operation) {
    return rfCaught<Result>([&]() -> Result {
        RFRowframeCtrl* control = rfWindowGetRowframeCtrl(window);
        return control ? operation(*control) : (rfNoteNoReport(), unknown);
    });
}

std::atomic<int32_t> givesDataStoresWindows = 1;

struct WindowRequest {
    std::u16string_view function;
    uint32_t extendedStyle;
    std::u16string_view title;
    uint32_t style;
    CVPoint corner;
    CVSize size;
    RFWindow parent;
    const void* number; // of the control, in the place of a menu
};

RFWindow refuse(const WindowRequest& request, const RFRowframe& report, int error, std::u16string_view reason) {
    ShrLog(ShrLogSeverity::error, std::u16string(request.function) + u": CreateWindow fails(last error: " +
                                      ShrIntegerText(error) + u"); DataObject: " + report.settings.print.documentName);
    ShrReasonScope().fail(reason);
    return 0;
}

RFWindow create(const WindowRequest& request, RFRowframe& report) {
    RFInstance& instance = report.instance;
    const bool isDataStore = (request.style & RF_DATA_STORE) != 0;
    if (rfControlOf(instance) != 0)
        return refuse(request, report, EEXIST, u"The report has a window already.");
    if (!isDataStore && !CVWindow::isPossible())
        return refuse(request, report, EPERM, u"Another thread runs the windows.");
    if (const RFMessageTarget* parent = rfFindWindow(request.parent);
        !isDataStore && request.parent != 0 && (!parent || !parent->asParent()))
        return refuse(request, report, EINVAL, u"There is no such parent.");

    instance.isDataStore = isDataStore;
    if (isDataStore && !(request.style & RF_RIGHT_TO_LEFT) && !givesDataStoresWindows) {
        report.InitRuntime();
        return 0;
    }
    // Pop-ups have no place in a parent, so the given control number does not count.
    constexpr uint16_t kNumberOfPopUps = 10;
    const bool isPopUp = !isDataStore && (request.style & RF_POP_UP);
    instance.events.controlNumber = isPopUp ? kNumberOfPopUps : uint16_t(std::bit_cast<uintptr_t>(request.number));
    const std::u16string_view title = request.title.empty() ? report.settings.print.documentName : request.title;
    const RFWindow window = rfControlCreate(instance, request.style, title, request.size, request.parent);
    rfWindowGetRowframeCtrl(window)->OnCreate(request.extendedStyle, request.corner, request.size);
    return window;
}

// "library(report)". The library "typ" holds the lists of dialogs.
std::unique_ptr<RFInstance> loadByTitle(std::u16string_view title) {
    const size_t open = std::min(title.find(u'('), title.size());
    const std::u16string_view library = title.substr(0, open), rest = title.substr(std::min(open + 1, title.size()));
    const std::u16string_view entry = rest.substr(0, rest.find(u')'));
    std::u16string error;
    if (library == u"typ")
        return rfCompile(rfExtensions(), cvListDefinition(entry), error);
    const std::u16string libraries[] = {std::u16string(library == u"rfo" ? u"cvrfo.dll" : library)};
    return library.empty() ? nullptr : rfLibraryLoadReport(rfExtensions(), libraries, entry, nullptr);
}

RFWindow createWindow(const WindowRequest& request, RFInstance* instance) {
    if ((request.style & RF_REPORT_IN_RECORD) && instance)
        instance = reinterpret_cast<RFInstance**>(instance)[2];
    if ((request.style & RF_REPORT_IN_RECORD) && !instance)
        return rfNoteNoReport(), 0;
    RFInstance* loaded = nullptr;
    if ((request.style & RF_REPORT_BY_NAME) || !rfInstanceIsAlive(instance))
        rfWithoutExceptions([&] { instance = loaded = loadByTitle(request.title).release(); });
    if (!rfInstanceIsAlive(instance))
        rfNoteNoReport();
    const auto window = rfWithReport<int64_t>(instance, 0, [&](RFRowframe& alive) { return create(request, alive); });
    if (window <= 0 && rfInstanceIsAlive(loaded))
        rfDestroyReport(*loaded);
    return window > 0 && rfControlReport(RFWindow(window)) ? RFWindow(window) : 0;
}

} // namespace

RFWindow rfCreateWindow(const char16_t*, const char16_t* name, uint32_t style, int32_t x, int32_t y, int32_t width,
                        int32_t height, RFWindow parent, void* number, void*, RFInstance* instance) {
    if (style & RF_SPLIT_PANES)
        style |= RF_HORIZONTAL_BAR;
    return createWindow({u"rfCreateWindow", 0, rfHostText(name), style, {x, y}, {width, height}, parent, number},
                        instance);
}

RFWindow rfCreateWindowEx(uint32_t extendedStyle, const char16_t*, const char16_t* name, uint32_t style, int32_t x,
                          int32_t y, int32_t width, int32_t height, RFWindow parent, void* number, void*,
                          RFInstance* instance) {
    return createWindow(
        {u"rfCreateWindowEx", extendedStyle, rfHostText(name), style, {x, y}, {width, height}, parent, number},
        instance);
}

RFWindow rfCreateRichTextWindow(uint32_t extendedStyle, int32_t usesExtendedStyle, const char16_t*,
                                const char16_t* name, uint32_t style, int32_t x, int32_t y, int32_t width,
                                int32_t height, RFWindow parent, void* number, void*, RFInstance* instance) {
    if (!rfInstanceIsAlive(instance))
        return rfNoteNoReport(), 0;
    if (instance->presentation != RFPresentation::richText || instance->isDataStore)
        return ShrFail(u"The report is no letter in rich text, or is a data store."), 0;
    return createWindow({u"rfCreateRichTextWindow",
                         usesExtendedStyle ? extendedStyle : 0,
                         rfHostText(name),
                         style,
                         {x, y},
                         {width, height},
                         parent,
                         number},
                        instance);
}

int32_t rfSetDataStoreHWndBehavior(int32_t givesWindows) {
    const RFExportedCall call;
    return givesDataStoresWindows.exchange(givesWindows);
}

void WEP() {
    const RFExportedCall call;
}

int32_t rfShowWindow(RFWindow window) {
    return withControl<int32_t>(window, RF_UNKNOWN, [&](RFRowframeCtrl& control) -> int {
        if (!control.window())
            return rfRefuse(RF_NOT_AVAILABLE, u"The report is a data store, which nobody sees.");
        if (!cvHasDisplay())
            return rfRefuse(RF_NOT_AVAILABLE, u"There is no display.");
        control.widenToForm();
        control.window()->showUntilClosed(rfFormHabits(control.instance()).closedWindowsWait());
        if (control.hasReport())
            rfFinishSaving(*control.instance().report);
        return 0;
    });
}

int32_t rfDestroyWindow(RFWindow window) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    return rfHostWindowRelease(window) ? 1 : rfFree(rfPeekAtReport(window));
}

int64_t rfWinProc(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return withControl<int64_t>(
        window, 0, [&](RFRowframeCtrl& control) { return rfHandleMessage(control, message, first, second); });
}

int64_t rfSendMessage(RFWindow window, uint32_t message, int64_t first, int64_t second) {
    return rfCaught<int64_t>([&] {
        return rfFindWindow(window) ? rfSendToWindow(window, message, first, second)
                                    : rfRefuse(int64_t(0), u"There is no such window, or no longer.");
    });
}

int64_t rfPaintDC(RFWindow window, const RFCanvas* canvas, const int32_t area[4]) {
    return withControl<int64_t>(window, 0, [&](RFRowframeCtrl& control) {
        const auto part = area ? std::optional(CVRect{area[0], area[1], area[2], area[3]}) : std::nullopt;
        return control.paintForHost(canvas, part) ? 0 : rfRefuse(RF_UNKNOWN, u"There is nothing to paint on.");
    });
}

int64_t rfStyleChange(RFWindow window, uint32_t style) {
    return withControl<int64_t>(window, RF_UNKNOWN, [&](RFRowframeCtrl& control) {
        control.SetControlStyle(style);
        return 0;
    });
}

void rfSetTransparency(RFWindow window, int32_t percent) {
    withControl<int32_t>(window, RF_UNKNOWN, [&](RFRowframeCtrl& control) {
        control.SetTransparency(percent);
        return 0;
    });
}

int16_t rfGDICacheControl(RFWindow window, int16_t) {
    return withControl<int16_t>(window, RF_UNKNOWN, [](RFRowframeCtrl&) { return int16_t(0); });
}
