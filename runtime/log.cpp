#include "runtime/log.h"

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

void ShrLog(ShrLogSeverity severity, std::u16string_view text, std::source_location where) {
    std::lock_guard lock(logger().mutex);
    if (logger().appenders.empty())
        return;
    ShrLogRecord record{
        severity, std::chrono::system_clock::now(), uint64_t(pthread_self()), where.function_name(), int(where.line()),
        text};
    for (size_t i = 0; i < logger().appenders.size(); ++i)
        logger().appenders[i]->write(record);
}
