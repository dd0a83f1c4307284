// What every exported function does first and last: it turns the handle into a report that is alive, and lets no
// exception out of the library.
#pragma once

#include "include/rowframe.h"
#include "rf/control/control_window.h"
#include "rf/engine/definition/rowframe.h"

#include <limits>
#include <type_traits>

// Lengths and counts that are too large for a function's result become the largest it has; cut, they would read as
// failures.
template <typename Result, typename Value>
Result rfHostResult(Value value) {
    if constexpr (std::is_integral_v<Result> && std::is_integral_v<Value> && sizeof(Value) > sizeof(Result)) {
        constexpr Result kLargest = std::numeric_limits<Result>::max();
        if (value > Value(kLargest))
            return kLargest;
    }
    return static_cast<Result>(value);
}

template <typename Result, typename Operation>
Result rfWithReport(RFInstance* instance, Result unknown, Operation operation) noexcept {
    try {
        if (!instance || !rfInstanceIsAlive(instance) || !instance->rowframe)
            return unknown;
        return rfHostResult<Result>(operation(*instance->rowframe));
    } catch (...) {
        // The report vanished during a call into host code, or memory ran out.
        if constexpr (std::is_pointer_v<Result>)
            return nullptr;
        else
            return Result(RF_FAILED);
    }
}

template <typename Result, typename Operation>
Result rfWithWindow(RFWindow window, Result unknown, Operation operation) noexcept {
    return rfWithReport<Result>(rfControlReport(window), unknown, operation);
}

// A host's text; a null pointer reads as an empty one.
inline std::u16string_view rfHostText(const char16_t* text) {
    return text ? std::u16string_view(text) : std::u16string_view();
}

// As much of the text as fits; the rest of the buffer becomes zero. There is no zero behind a text that fills it.
void rfCopyToHost(std::u16string_view text, char16_t* buffer, int64_t capacity);
// The same with the host's answer: 0, or RF_UNKNOWN when there is no buffer.
int rfGiveText(std::u16string_view text, char16_t* buffer, int64_t capacity);
// As much of the text as fits before a zero. The buffer has room for one character at least.
void rfCopyEndedToHost(std::u16string_view text, char16_t* buffer, size_t capacity);
// A text of its own for the host, who gives it back with rfStgFree.
char16_t* rfNewHostText(std::u16string_view text);

// The one way of function and message, with arguments that are texts.
int rfRetrieveForHost(RFRowframe&, bool tellsEveryRow, RFRetrieveArgs arguments);
