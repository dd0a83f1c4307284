// Exported functions: reports come and go, answer questions and are changed.
#include "platform/application.h"
#include "rf/api/entry.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/requests.h"
#include "rf/engine/render/label_layout.h"

#include <algorithm>

namespace {

constexpr size_t kErrorLength = 255;

char16_t* newHostText(std::u16string_view text) {
    char16_t* copy = new char16_t[text.size() + 1];
    std::copy(text.begin(), text.end(), copy);
    copy[text.size()] = u'\0';
    return copy;
}

} // namespace

void rfCopyToHost(std::u16string_view text, char16_t* buffer, int64_t capacity) {
    if (!buffer || capacity <= 0)
        return;
    const size_t length = std::min(text.size(), size_t(capacity));
    std::copy_n(text.begin(), length, buffer);
    std::fill(buffer + length, buffer + capacity, u'\0');
}

RFInstance* rfCompile(const char16_t* definition, char16_t* error, void* host) {
    std::u16string message;
    RFInstance* report = nullptr;
    try {
        report = rfCompile(rfHostText(definition), message, static_cast<VmContext*>(host)).release();
    } catch (const std::exception&) {
        message = u"Out of memory.";
    }
    if (error && !report) {
        rfCopyToHost(std::u16string_view(message).substr(0, kErrorLength - 1), error, kErrorLength);
    }
    return report;
}

RFWindow rfCreateWindow(const char16_t*, const char16_t* name, uint32_t style, int32_t x, int32_t y, int32_t width,
                        int32_t height, RFWindow, void*, void*, RFInstance* report) {
    return rfWithReport<RFWindow>(report, 0, [&](RFRowframe& rowframe) {
        rowframe.instance.isDataStore = (style & RF_DATA_STORE) != 0;
        const RFWindow window = rfControlCreate(rowframe.instance, style, rfHostText(name), {width, height});
        if (window == 0)
            return window;
        RFRowframeCtrl* view = rfControlView(window);
        if (!view && width > 0 && height > 0)
            rowframe.SetViewSize(width, height);
        if (rowframe.instance.presentation == RFPresentation::label)
            rfPrepareLabelLayout(rowframe);
        rowframe.ApplyFilter();
        rowframe.SortRows();
        if (view && (x != 0 || y != 0))
            view->window().move({x, y});
        if (view && (style & RF_VISIBLE))
            view->window().show();
        return window;
    });
}

int32_t rfShowWindow(RFWindow window) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe&) {
        RFRowframeCtrl* view = rfControlView(window);
        if (!view || !cvHasDisplay())
            return int32_t(RF_NOT_AVAILABLE);
        view->window().showUntilClosed();
        return 0;
    });
}

int32_t rfFree(RFInstance* report) {
    if (!rfInstanceIsAlive(report))
        return 0;
    rfControlForget(*report);
    delete report;
    return 1;
}

RFInstance* rfGetProgram(RFWindow window) {
    return rfControlReport(window);
}

char16_t* rfDescribe(RFWindow window, const char16_t* request) {
    return rfWithWindow<char16_t*>(window, nullptr, [&](RFRowframe& rowframe) {
        return newHostText(rfInstanceDescribe(rowframe.instance, rfHostText(request)));
    });
}

char16_t* rfModify(RFWindow window, const char16_t* request) {
    return rfWithWindow<char16_t*>(window, nullptr, [&](RFRowframe& rowframe) -> char16_t* {
        const auto error = rfInstanceModify(rowframe.instance, rfHostText(request));
        return error ? newHostText(*error) : nullptr;
    });
}

void rfStgFree(RFWindow, char16_t* text) {
    delete[] text;
}

int32_t DS_SetNotifyFunc(RFInstance* report, RFNotify callback) {
    return rfWithReport<int32_t>(report, 0, [&](RFRowframe& rowframe) {
        RFHostEvents& events = rowframe.instance.events;
        events.handler = nullptr;
        if (callback)
            events.handler = [callback](RFInstance& instance, RFEventCode code) { callback(&instance, int32_t(code)); };
        return 0;
    });
}

int16_t rfSetEventFlags(RFWindow window, uint32_t mask1, uint32_t mask2, RFInstance* report) {
    return rfWithReport<int16_t>(window ? rfControlReport(window) : report, RF_UNKNOWN, [&](RFRowframe& rowframe) {
        rowframe.instance.events.mask1 = mask1;
        rowframe.instance.events.mask2 = mask2;
        return 0;
    });
}

int16_t rfSetRC(RFWindow window, int32_t answer, RFInstance* report) {
    return rfWithReport<int16_t>(window ? rfControlReport(window) : report, RF_UNKNOWN, [&](RFRowframe& rowframe) {
        rowframe.instance.events.answer = answer;
        return 0;
    });
}
