#include "rf/output/import/named/file_evidence.h"

#include "rf/data/patience.h"

#include <cmath>

RFFileEvidence::RFFileEvidence(RFNamedRows& rows, const std::map<size_t, RFValueType>& fields,
                               const RFDateOrders& orders) {
    const auto look = [&](const RFNamedValue& value, size_t field, RFValueType type) {
        if (value.kind == RFNamedValue::Kind::nullOrWord && !rfIsText(type))
            m_wordsForNothing.emplace(value.text);
        if (!rfIsDateTime(type))
            return;
        if (value.kind == RFNamedValue::Kind::moment) {
            constexpr double kLastSecond = 1e11;
            const std::optional<RFValue> number = RFValue::parse(value.text, RFValueType::number);
            if (number && std::fabs(number->view().number) >= kLastSecond)
                m_withMilliseconds.insert(field);
        }
        if (value.kind != RFNamedValue::Kind::text)
            return;
        const RFDateReadings readings = orders.read(value.text, type == RFValueType::date);
        if (readings.orders().empty()) // no date at all
            return;
        std::array<bool, 3>& isAllowed = m_isAllowed.try_emplace(field, std::array{true, true, true}).first->second;
        for (size_t order = 0; order < readings.size(); ++order)
            isAllowed[order] &= readings[order].has_value();
    };
    try {
        for (int count = 1; rows.next() && RFPatience::goesOn(count); ++count)
            for (const auto& [field, type] : fields)
                if (field < rows.values.size())
                    look(rows.values[field], field, type);
    } catch (const RFUnreadableFile&) { // the import comes to the same place
    }
}

bool RFFileEvidence::allows(size_t field, RFDateOrder order) const {
    const auto found = m_isAllowed.find(field);
    return found == m_isAllowed.end() || found->second[size_t(order)];
}
