/*
 * Counts the objects alive under one mutex: the first notes the LC_CTYPE locale, the last restores
 * it if it changed.
 */
#include "platform/process/kept_letters.h"

#include <clocale>
#include <mutex>
#include <string>

namespace {
std::mutex mutex;
int inside = 0;
// A copy, since setlocale may reuse its string.
std::string before;
} // namespace

CVKeptLetters::CVKeptLetters() {
    const std::lock_guard lock(mutex);
    if (inside++ == 0)
        before = std::setlocale(LC_CTYPE, nullptr);
}

CVKeptLetters::~CVKeptLetters() {
    const std::lock_guard lock(mutex);
    if (--inside == 0 && before != std::setlocale(LC_CTYPE, nullptr))
        std::setlocale(LC_CTYPE, before.c_str());
}
