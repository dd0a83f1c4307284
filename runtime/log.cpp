/*
 * Passes each logged text, made into one line, to the appenders in the order they were added. One
 * lock covers the list and the writing, so records of different threads do not mix.
 */
#include "runtime/log.h"

#include "runtime/reason.h"

#include <mutex>
#include <pthread.h>
#include <vector>

namespace {

struct Logger {
    std::recursive_mutex mutex; // an appender may do what logs again
    std::vector<ShrLogAppender*> appenders;
};

Logger& logger() {
    static Logger theLogger;
    return theLogger;
}

} // namespace

void ShrAddLogAppender(ShrLogAppender& appender) {
    std::lock_guard lock(logger().mutex);
    logger().appenders.push_back(&appender);
}

std::u16string ShrOnOneLine(std::u16string_view text) {
    std::u16string line;
    for (const char16_t c : text) {
        const bool isControl = c < u' ' || (c >= 0x7F && c < 0xA0) || c == 0x2028 || c == 0x2029;
        if (!isControl)
            line += c;
        else if (!line.ends_with(u' '))
            line += u' ';
    }
    return line;
}

void ShrLog(ShrLogSeverity severity, std::u16string_view text, std::source_location where) {
    // Comes before the test for appenders, so the reason is noted even when nothing is written.
    if (severity <= ShrLogSeverity::warning)
        ShrNoteReason(text);
    std::lock_guard lock(logger().mutex);
    if (logger().appenders.empty())
        return;
    const std::u16string line = ShrOnOneLine(text);
    ShrLogRecord record{
        severity, std::chrono::system_clock::now(), uint64_t(pthread_self()), where.function_name(), int(where.line()),
        line};
    // Counts by index because an appender may add another while it writes, which would invalidate
    // iterators. The record's text lives only until this function returns.
    for (size_t i = 0; i < logger().appenders.size(); ++i)
        logger().appenders[i]->write(record);
}
