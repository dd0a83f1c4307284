// Shared by the message tables of all kinds of windows.
#pragma once

#include "include/rowframe.h"
#include "platform/windows/input.h"
#include "rf/engine/report/host/host_text.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <span>

// A parameter of a message is a number, a pair of numbers, or an address.
struct RFParameter {
    int64_t value;

    explicit operator bool() const { return value != 0; }
    // Stops at the ends of int instead of cutting bits off: 4294967297 becomes 2147483647 and not
    // 1, so a number far too large cannot pass for a small one.
    int number() const { return int(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }
    // Signed, since places left of or above the origin are negative: 0xFFFF gives -1.
    int low() const { return int16_t(value); }
    int high() const { return int16_t(value >> 16); }
    // Keeps more than 16 bits: where the upper part holds 70000 this gives 70000, but high() gives
    // 4464.
    int wideHigh() const { return RFParameter{value >> 16}.number(); }
    template <typename Record>
    Record* address() const {
        return std::bit_cast<Record*>(value);
    }
    std::u16string_view text() const { return rfHostText(address<const char16_t>()); }
};

template <typename Window>
struct RFMessageRow {
    uint32_t number;
    int64_t (*handle)(Window&, RFParameter first, RFParameter second);
};

template <typename Window>
int64_t rfDispatch(std::span<const RFMessageRow<Window>> table, Window& window, uint32_t message, int64_t first,
                   int64_t second) {
    // A linear search, so tables may stand in any order.
    const auto row = std::ranges::find(table, message, &RFMessageRow<Window>::number);
    return row == table.end() ? 0 : row->handle(window, {first}, {second});
}

// The mouse event of a message; nothing for other messages.
inline std::optional<CVMouseEvent> rfMouseEventOf(uint32_t message, RFParameter keys, RFParameter point) {
    using enum CVMouseAction;
    constexpr std::pair<CVMouseAction, CVButton> kEvents[] = {
        {moved, CVButton::none},         {pressed, CVButton::left},  {released, CVButton::left},
        {doubleClicked, CVButton::left}, {pressed, CVButton::right}, {released, CVButton::right},
        {doubleClicked, CVButton::right}};
    // kEvents is indexed by the distance from RF_WM_MOUSEMOVE, so its entries must follow the
    // message numbers without a gap up to RF_WM_RBUTTONDBLCLK.
    if (message < RF_WM_MOUSEMOVE || message > RF_WM_RBUTTONDBLCLK)
        return std::nullopt;
    constexpr int kLeftDown = 1, kShift = 4, kControl = 8;
    const auto has = [&](int bit) { return (keys.value & bit) != 0; };
    const auto [action, button] = kEvents[message - RF_WM_MOUSEMOVE];
    // A left press or double click counts as held down even when the keys lack that bit.
    const bool isPress = button == CVButton::left && action != released;
    return CVMouseEvent{
        action, button, {point.low(), point.high()}, {has(kShift), has(kControl)}, has(kLeftDown) || isPress};
}
