#include "rf/output/import/named/file_evidence.h"

#include "rf/data/patience.h"
#include "rf/output/import/named/book_sides.h"
#include "runtime/text/characters.h"

#include <algorithm>
#include <cmath>

ShrNumberReadings rfReadNumberOfFile(std::u16string_view text, bool isWhole, const ShrRegion& region) {
    const auto isWord = [](char16_t c) { return ShrIsAlphabetic(c) || ShrIsDigit(c); };
    if (!isWhole && std::ranges::count(text, u'-') == 1 && std::ranges::none_of(text, isWord))
        return {.withPoint = u"0", .withComma = u"0"}; // "-" and "- €", as spreadsheets show it
    std::u16string amount(text);
    if (!rfTakeSideOfBook(amount))
        return {};
    ShrNumberReadings readings = shrReadNumberInAnyWay(amount, region);
    for (std::optional<std::u16string>* const number : {&readings.withPoint, &readings.withComma}) {
        const size_t point = *number ? (*number)->find(u'.') : std::u16string::npos;
        if (isWhole && point != std::u16string::npos &&
            (*number)->find_first_not_of(u'0', point + 1) != std::u16string::npos)
            number->reset();
    }
    return readings;
}

RFFileEvidence::RFFileEvidence(RFNamedRows& rows, const RFFileFields& fields, const ShrDateOrders& orders,
                               const ShrRegion& region) {
    const auto noteIfLarge = [&](const std::optional<std::u16string>& text, size_t field) {
        const bool isNews = text && !m_withLargeNumbers.contains(field);
        const std::optional<RFValue> number = isNews ? RFValue::parse(*text, RFValueType::number) : std::nullopt;
        if (number && std::fabs(number->view().number) > 1)
            m_withLargeNumbers.insert(field);
    };
    const auto look = [&](const RFNamedValue& value, size_t field, RFValueType type, bool isWhole) {
        if (value.kind == RFNamedValue::Kind::nullOrWord && !rfIsText(type))
            m_wordsForNothing.emplace(value.text);
        if (type == RFValueType::none && !value.text.empty()) {
            const std::optional<bool> isTaken = rfIsTaken(value.text);
            (!isTaken ? m_withWords : *isTaken ? m_withTaken : m_withGiven).insert(field);
        }
        if (rfIsNumeric(type) && value.kind == RFNamedValue::Kind::moment)
            noteIfLarge(std::u16string(value.text), field);
        if (rfIsNumeric(type) && value.kind == RFNamedValue::Kind::text) {
            const ShrNumberReadings readings = rfReadNumberOfFile(value.text, isWhole, region);
            const bool isCode = value.text.size() > 1 && value.text[0] == u'0' && ShrIsDigit(value.text[1]);
            if (isCode || !(readings.withPoint || readings.withComma || value.text.empty()))
                m_withWords.insert(field);
            if (value.text.find(u'%') == value.text.npos)
                noteIfLarge(readings.withPoint ? readings.withPoint : readings.withComma, field);
            if (readings.withPoint || readings.withComma) {
                m_signs[field].point &= readings.withPoint.has_value();
                m_signs[field].comma &= readings.withComma.has_value();
            }
        }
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
        const ShrDateReadings readings = orders.read(value.text, type == RFValueType::date);
        if (readings.orders().empty()) { // no date at all
            m_withWords.insert(field);
            return;
        }
        std::array<bool, 3>& isAllowed = m_isAllowed.try_emplace(field, std::array{true, true, true}).first->second;
        for (size_t order = 0; order < readings.size(); ++order)
            isAllowed[order] &= readings[order].has_value();
    };
    try {
        int count = 0;
        rows.read([&] {
            for (const auto& [field, target] : fields)
                if (field < rows.values.size())
                    look(rows.values[field], field, target.type, target.digitsKept == 0);
            return RFPatience::goesOn(++count);
        });
    } catch (const RFUnreadableFile&) { // the import reports it when it gets there
    }
}

RFFileEvidence::Signs RFFileEvidence::signsOf(size_t field) const {
    const auto found = m_signs.find(field);
    if (found != m_signs.end() && !(found->second.point && found->second.comma))
        return found->second;
    const auto tells = [this](bool Signs::*one, bool Signs::*other) {
        return std::ranges::any_of(m_signs,
                                   [&](const auto& known) { return known.second.*one && !(known.second.*other); });
    };
    const bool point = tells(&Signs::point, &Signs::comma), comma = tells(&Signs::comma, &Signs::point);
    return point == comma ? Signs() : Signs{point, comma};
}

bool RFFileEvidence::allows(size_t field, ShrDateOrder order) const {
    const auto found = m_isAllowed.find(field);
    return found == m_isAllowed.end() || found->second[size_t(order)];
}
