/*
 * Copies UTF-16 text into memory a host can read, either a new array or a buffer whose capacity is
 * counted in characters, not bytes.
 */
#include "rf/engine/common/host/host_text.h"

#include "include/rowframe.h"

#include <algorithm>

// The caller owns the array and has to free it with delete[].
char16_t* rfNewHostText(std::u16string_view text) {
    char16_t* copy = new char16_t[text.size() + 1];
    std::copy(text.begin(), text.end(), copy);
    copy[text.size()] = u'\0';
    return copy;
}

void rfCopyToHost(std::u16string_view text, char16_t* buffer, int64_t capacity) {
    if (!buffer || capacity <= 0)
        return;
    // Text of the full capacity or longer is cut and gets no terminator; shorter text is followed
    // by zeros to the end.
    const size_t length = std::min(text.size(), size_t(capacity));
    std::copy_n(text.begin(), length, buffer);
    std::fill(buffer + length, buffer + capacity, u'\0');
}

int rfGiveText(std::u16string_view text, char16_t* buffer, int64_t capacity) {
    if (!buffer || capacity <= 0)
        return RF_UNKNOWN;
    rfCopyToHost(text, buffer, capacity);
    return 0;
}

void rfCopyEndedToHost(std::u16string_view text, char16_t* buffer, size_t capacity) {
    // The capacity must be at least 1. With 4, "abcdef" becomes "abc" and a zero at index 3, the
    // count that copy returns.
    buffer[text.copy(buffer, capacity - 1)] = u'\0';
}
