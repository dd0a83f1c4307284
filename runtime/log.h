// The one logger of a process. Without an appender nothing is written.
#pragma once

#include <chrono>
#include <source_location>
#include <string>
#include <string_view>

enum class ShrLogSeverity : int { none = 0, fatal = 1, error = 2, warning = 3, info = 4, debug = 5, verbose = 6 };

struct ShrLogRecord {
    ShrLogSeverity severity;
    std::chrono::system_clock::time_point time;
    uint64_t thread;
    std::string_view function;
    int line;
    std::u16string_view text;
};

class ShrLogAppender {
public:
    virtual ~ShrLogAppender() = default;
    virtual void write(const ShrLogRecord& record) = 0;
};

// The appender stays the caller's and must live as long as the process.
void ShrAddLogAppender(ShrLogAppender& appender);

// Names and data often stand in what is logged: a blank takes the place of line breaks and other controls, so that no
// text can pass for a record of its own.
std::u16string ShrOnOneLine(std::u16string_view text);

void ShrLog(ShrLogSeverity severity, std::u16string_view text,
            std::source_location where = std::source_location::current());
