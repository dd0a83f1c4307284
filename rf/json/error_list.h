// An import goes on after a bad value. This counts what was wrong, and keeps the first messages.
#pragma once

#include "rf/engine/report/messages.h"

class RFJsonErrorList {
public:
    template <typename... Arguments>
    void Add(RFMessage message, const Arguments&... arguments) {
        if (++m_total <= kLimit)
            m_lines += u"\r\n" + rfLoadMessage(message, arguments...);
    }
    void add(const std::u16string& line) {
        if (++m_total <= kLimit)
            m_lines += u"\r\n" + line;
    }

    // Empty when all went well.
    std::u16string text() const {
        if (m_total == 0)
            return {};
        return rfLoadMessage(RFMessage::jsonErrorCount, m_total) + m_lines + (m_total > kLimit ? u"\r\n..." : u"");
    }

private:
    static constexpr int kLimit = 10;

    int64_t m_total = 0;
    std::u16string m_lines;
};
