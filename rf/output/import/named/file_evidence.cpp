#include "rf/output/import/named/file_evidence.h"

#include "rf/data/patience.h"
#include "rf/output/import/named/book_sides.h"
#include "runtime/text/characters.h"

#include <algorithm>

ShrNumberReadings rfReadNumberOfFile(std::u16string_view text, bool isWhole, const ShrRegion& region) {
    const auto isOfWord = [](char16_t c) { return ShrIsAlphabetic(c) || ShrIsDigit(c); };
    if (!isWhole && std::ranges::count(text, u'-') == 1 && std::ranges::none_of(text, isOfWord))
        return {.withPoint = u"0", .withComma = u"0"}; // "-" and "- €", as spreadsheets show it
    std::u16string amount(text);
    rfTakeSideOfBook(amount);
    ShrNumberReadings readings = shrReadNumberInAnyWay(amount, region);
    for (std::optional<std::u16string>* const number : {&readings.withPoint, &readings.withComma})
        if (isWhole && *number && (*number)->find_last_not_of(u'0') > (*number)->find(u'.'))
            number->reset();
    return readings;
}

void RFFileEvidence::look(Field& seen, const RFNamedValue& value, const RFFileField& target,
                          const ShrDateOrders& orders, const ShrRegion& region) {
    using Kind = RFNamedValue::Kind;
    const std::u16string_view text = value.text;
    if (text.empty() || value.kind == Kind::null || target.answer.leavesOut(ShrTrim(text)))
        return;
    if (value.kind == Kind::nullOrWord) {
        if (!rfIsText(target.type))
            m_wordsForNothing.emplace(text);
    } else if (target.type == RFValueType::none) {
        const std::optional<bool> isTaken = rfIsTaken(text);
        (!isTaken ? seen.hasWords : *isTaken ? seen.hasTaken : seen.hasGiven) = true;
    } else if (rfIsNumeric(target.type)) {
        const auto [withPoint, withComma, currency] = rfReadNumberOfFile(text, target.digitsKept == 0, region);
        const bool isNumber = withPoint || withComma,
                   isCode = text[0] == u'0' && text.size() > 1 && ShrIsDigit(text[1]);
        seen.hasWords |= isCode || !isNumber;
        seen.hasPoint &= withPoint || !isNumber;
        seen.hasComma &= withComma || !isNumber;
        seen.hasBareNumbers |= isNumber && text != u"0" && text.find(u'%') == text.npos;
    } else if (value.kind == Kind::moment) {
        constexpr size_t kDigitsOfSeconds = 11;
        seen.hasMilliseconds |= std::min(text.find(u'.'), text.size()) > kDigitsOfSeconds;
    } else if (rfIsDateTime(target.type)) {
        const ShrDateReadings readings = orders.read(text, target.type == RFValueType::date);
        const bool isDate = !readings.orders().empty();
        seen.hasWords |= !isDate;
        for (size_t order = 0; order < readings.size(); ++order)
            seen.orders[order] &= readings[order] || !isDate;
    }
}

RFFileEvidence::RFFileEvidence(RFNamedRows& rows, const RFFileFields& fields, const ShrDateOrders& orders,
                               const ShrRegion& region) {
    try {
        int count = 0;
        rows.read([&] {
            for (const auto& [field, target] : fields)
                if (field < rows.values.size())
                    look(m_fields[field], rows.values[field], target, orders, region);
            return RFPatience::goesOn(++count);
        });
    } catch (const RFUnreadableFile&) { // the import reports it when it gets there
    }
    bool point = false, comma = false; // that some field needs
    for (const auto& [number, field] : m_fields) {
        point |= !field.hasComma;
        comma |= !field.hasPoint;
    }
    for (auto& [number, field] : m_fields)
        if (point != comma) {
            field.hasPoint = point;
            field.hasComma = comma;
        }
}
