#include "rf/engine/common/totals/distinct.h"

namespace {

// Equal values give equal keys, and different rows of values never give the same one. False for null.
bool appendKey(std::string& key, const RFValueView& value) {
    if (value.isNull())
        return false;
    std::u16string text;
    std::u16string_view written = value.text;
    if (!rfIsText(value.type)) {
        // Numbers of any type and scale are the same when they are written the same.
        text = value.asText();
        written = text;
    }
    uint32_t size = uint32_t(written.size());
    key.append(reinterpret_cast<const char*>(&size), sizeof(size));
    key.append(reinterpret_cast<const char*>(written.data()), written.size() * sizeof(char16_t));
    return true;
}

} // namespace

bool RFDistinctValues::isFirst(RFExprEvaluator& evaluator) {
    std::string key;
    if (m_total.distinctBy.empty()) {
        const RFExprNode* own = m_total.order ? m_total.order.get() : m_total.argument.get();
        if (!appendKey(key, evaluator.value(*own)))
            return true;
    }
    for (const auto& expression : m_total.distinctBy) {
        if (!appendKey(key, evaluator.value(*expression)))
            return true;
    }
    return m_seen.insert(std::move(key)).second;
}
