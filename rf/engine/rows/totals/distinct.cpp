#include "rf/engine/rows/totals/distinct.h"

namespace {

void append(std::string& key, const void* bytes, size_t size) {
    key.append(static_cast<const char*>(bytes), size);
}

// Equal values give equal keys, and different rows of values never give the same one. False for null.
bool appendKey(std::string& key, const RFValueView& value) {
    if (value.isNull())
        return false;
    if (rfIsDateTime(value.type)) {
        RFDateTime dateTime = value.dateTime;
        dateTime.zone = 0;
        append(key, &dateTime, sizeof(dateTime));
    } else if (rfIsNumeric(value.type) && value.type != RFValueType::decimal) {
        double number = value.asNumber() + 0.0; // one zero, not two
        append(key, &number, sizeof(number));
    } else {
        // Decimals of any scale are the same when they are written the same.
        std::u16string written;
        std::u16string_view text = value.text;
        if (!rfIsText(value.type))
            text = written = value.asText();
        size_t size = text.size();
        append(key, &size, sizeof(size));
        append(key, text.data(), size * sizeof(char16_t));
    }
    return true;
}

} // namespace

bool RFDistinctValues::add(RFExprEvaluator& evaluator) {
    m_key.clear();
    if (m_total.distinctBy.empty()) {
        const RFExprNode* own = m_total.order ? m_total.order.get() : m_total.argument.get();
        if (!appendKey(m_key, evaluator.value(*own)))
            return true;
    }
    for (const auto& expression : m_total.distinctBy) {
        if (!appendKey(m_key, evaluator.value(*expression)))
            return true;
    }
    if (m_seen.contains(m_key))
        return false;
    m_seen.insert(m_key);
    return true;
}
