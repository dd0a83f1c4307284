// A report as a host holds it: through the exported functions alone.
#pragma once

#include "include/rowframe.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

#include <bit>
#include <functional>
#include <map>
#include <string>
#include <vector>

// Owns one compiled report and its window, and records the events it raises. The notify function
// is static, so it finds its object through a map from window to host; the address must therefore
// stay the same, which is why copying is deleted.
class HostedReport {
public:
    explicit HostedReport(std::u16string_view definition, uint32_t style = RF_DATA_STORE, uint32_t extendedStyle = 0,
                          void* host = nullptr) {
        char16_t error[256] = {};
        // The view need not end in a zero, so a temporary string supplies one for the length of
        // the call.
        instance = rfCompile(std::u16string(definition).c_str(), error, host);
        EXPECT_NE(instance, nullptr) << ShrToUtf8(error);
        window = extendedStyle == 0
                     ? rfCreateWindow(nullptr, nullptr, style, 0, 0, 400, 200, 0, nullptr, nullptr, instance)
                     : rfCreateWindowEx(extendedStyle, nullptr, nullptr, style, 0, 0, 400, 200, 0, nullptr, nullptr,
                                        instance);
        // Entered before the notify function is set, so that hear() finds the host from the first
        // event on.
        hosts()[window] = this;
        DS_SetNotifyFunc(instance, hear);
    }
    ~HostedReport() {
        // Erased first: events raised while the window goes down then find no host and get 0,
        // instead of reaching an object that is being destroyed.
        hosts().erase(window);
        rfDestroyWindow(window);
    }
    HostedReport(const HostedReport&) = delete;

    int64_t send(uint32_t message, int64_t first = 0, int64_t second = 0) const {
        return rfSendMessage(window, message, first, second);
    }
    std::string describe(const char16_t* request) const { return take(rfDescribe(window, request)); }
    std::string modify(const char16_t* request) const { return take(rfModify(window, request)); } // what was wrong
    std::string message() const { return ShrToUtf8(rfGetMessageText(window)); }

    std::string item(int row, int16_t column, int16_t buffer = RF_PRIMARY) const {
        char16_t* text = nullptr;
        return rfGetItemStringEx(window, row, column, &text, 0, buffer, 0) == RF_NULL ? "null" : take(text);
    }
    // The first column of all rows: "a b c".
    std::string rows(int16_t buffer = RF_PRIMARY) const {
        std::string all;
        for (int row = 1; row <= rfRowCount(window, buffer); ++row)
            all += (row > 1 ? " " : "") + item(row, 1, buffer);
        return all;
    }
    int currentRow() const { return int(send(RFM_GETROW)); }
    int currentColumn() const { return int(rfGetCurrentCol(window, 0)); }

    RFInstance* instance = nullptr;
    RFWindow window = 0;

    std::vector<int> heard;                          // the numbers of the events so far
    std::map<int, int32_t> answers;                  // by event
    std::function<void(int, const int64_t*)> during; // any event, with its arguments

private:
    static std::map<RFWindow, HostedReport*>& hosts() {
        static std::map<RFWindow, HostedReport*> all;
        return all;
    }

    static int64_t hear(RFWindow window, uint32_t, uint32_t event, RFWindow, void*, RFInstance*) {
        const auto found = hosts().find(window);
        if (found == hosts().end())
            return 0;
        HostedReport& host = *found->second;
        // The upper 16 bits carry the number: 0x01000000 gives 256.
        const int number = int(event >> 16);
        host.heard.push_back(number);
        // operator[] adds a 0 for an event without a chosen answer. Set before during runs, so
        // that the callback can still override it.
        rfSetRC(window, host.answers[number], nullptr);
        // Comes last because the callback may end the report; nothing uses the host or the window
        // after it.
        if (host.during)
            host.during(number, rfGetNotifyArgs(window, nullptr));
        return 0;
    }

    std::string take(char16_t* text) const {
        // Copies before freeing, and turns a null text into an empty string.
        const std::string copy = text ? ShrToUtf8(text) : "";
        rfStgFree(window, text);
        return copy;
    }
};

// A text or a record among the arguments of an event.
inline std::string textArgument(int64_t argument) {
    // The pointer travels in the 64-bit argument, and bit_cast compiles only where pointers have
    // that size.
    return ShrToUtf8(std::bit_cast<const char16_t*>(argument));
}
inline const RFObjectInfo& objectArgument(int64_t argument) {
    return *std::bit_cast<const RFObjectInfo*>(argument);
}
