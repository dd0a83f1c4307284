// An import goes on after a bad value. This counts what was wrong, and keeps the first messages.
#pragma once

#include "rf/engine/report/messages.h"

enum class RFJsonMessage {
    invalid = 5807,
    noChild = 5811,
    total = 5812,
    noMetaColumns = 5813,
    noNode = 5814,
    badItem = 5817,
    primaryValue = 5825,
    filterValue,
    deleteValue,
    primaryOriginal,
    filterOriginal,
    deleteOriginal,
    childValue,
};

class RFJsonErrorList {
public:
    template <typename... Arguments>
    void Add(RFJsonMessage message, const Arguments&... arguments) {
        if (++m_total <= kLimit)
            m_lines += u"\r\n" + rfLoadMessage(int(message), arguments...);
    }

    // Empty when all went well.
    std::u16string text() const {
        if (m_total == 0)
            return {};
        return rfLoadMessage(int(RFJsonMessage::total), m_total) + m_lines + (m_total > kLimit ? u"\r\n..." : u"");
    }

private:
    static constexpr int kLimit = 10;

    int64_t m_total = 0;
    std::u16string m_lines;
};
