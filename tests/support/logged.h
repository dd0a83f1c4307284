#pragma once

#include "runtime/log.h"
#include "runtime/text/text.h"

#include <string>
#include <utility>

// Warnings and errors that were logged since the last call, each on a line of its own. The first call begins to listen.
inline std::string takeLogged() {
    struct Lines final : ShrLogAppender {
        void write(const ShrLogRecord& record) override {
            if (record.severity <= ShrLogSeverity::warning)
                text += ShrToUtf8(record.text) + "\n";
        }
        std::string text;
    };
    static Lines lines;
    static const bool isHeard = (ShrAddLogAppender(lines), true);
    return isHeard ? std::exchange(lines.text, {}) : std::string();
}
