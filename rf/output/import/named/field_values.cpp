#include "rf/output/import/named/field_values.h"

#include "include/rowframe/files.h"
#include "rf/output/import/named/name_mapping.h"
#include "runtime/log.h"
#include "runtime/text/characters.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <utility>

using Kind = RFNamedValue::Kind;

bool RFFieldValues::put(RFImportTarget& target, const RFAmountSigns::Amount& amount, const RFNamedValue& value) {
    const size_t field = amount.field;
    const int column = target.column;
    const RFValueType type = m_items.typeOf(column);
    if (value.kind == Kind::text && rfMeansNothing(value.text, type) && !m_items.isCode(column, value.text))
        return m_items.putNull(column);
    if (rfIsDateTime(type) && isSaidBeside(field))
        return m_items.putNull(column);
    const bool isMoment = rfIsDateTime(type) && (value.kind == Kind::moment || shrNamesZone(value.text));
    if (isMoment && rfHasOtherClocks(m_report, column))
        return m_items.refuse(column, value.text, kRFOtherClocks);
    switch (value.kind) {
    case Kind::missing: // it has the column's first value, or is the database's to fill
        return true;
    case Kind::empty:
        return m_items.putNull(column, RFNullKind::blank);
    case Kind::null:
        return m_items.putNull(column);
    case Kind::nullOrWord:
        if (m_items.isCode(column, value.text) || (m_items.takesAnyText(column) && m_unclear.isWord(field, value.text)))
            break;
        return m_items.putNull(column);
    case Kind::json:
        if (m_columns.json.has(m_report, column)) // the report knows them as texts
            break;
        if (value.text == u"[]" || value.text == u"{}")
            return m_items.putNull(column);
        [[fallthrough]];
    case Kind::several:
        refuseSeveral(column);
    case Kind::moment:
        if (!rfIsDateTime(type))
            break;
        return m_items.put(column, m_unclear.readMoment(field, value.text));
    case Kind::text:
        // in a column that refers to another table, an empty text is null
        if (!value.text.empty() || (m_items.takesAnyText(column) && !m_columns.naming.has(m_report, column)))
            break;
        return m_items.putNull(column, RFNullKind::blank);
    }
    if (!m_rows.hasPlainNumbers && type != RFValueType::number && type != RFValueType::real)
        m_unclear.noteIfShortened(field, value.text);
    if (target.isNumber && (rfIsNumeric(type) || std::ranges::any_of(value.text, ShrIsDigit))) // "-" is a text
        return putNumber(amount, column, value.text);
    constexpr size_t kPlainDay = 10; // "2026-01-31"
    const bool isDay =
        type == RFValueType::date || type == RFValueType::datetime
            ? !RFValue::parse(value.text, type) || (type == RFValueType::date && value.text.size() > kPlainDay)
            : type == RFValueType::string && isDayAmongTexts(target, value.text);
    return isDay ? putReading(column, value.text, m_unclear.readDate(field, value.text))
                 : m_items.put(column, value.text);
}

// "Pending" is the state of a payment, and stands in the place of its day, too: it has none yet.
bool RFFieldValues::isSaidBeside(size_t field) {
    const std::u16string_view word = m_rows.trimmed(field);
    if (word.empty() || std::ranges::any_of(word, ShrIsDigit))
        return false;
    size_t beside = 0;
    for (size_t other = 0; other < m_rows.values.size(); ++other)
        beside += other != field && m_rows.trimmed(other) == word;
    if (beside > 0 && !std::exchange(m_isNoDayTold, true))
        ShrLog(ShrLogSeverity::warning,
               m_rows.place() + u" has \"" + std::u16string(word) + u"\" for a day, as beside it: it has none yet");
    return beside > 0;
}

bool RFFieldValues::putNumber(const RFAmountSigns::Amount& amount, int column, std::u16string_view text) {
    const bool isCode = text.size() > 1 && text[0] == u'0' && ShrIsDigit(text[1]);
    if (isCode && m_columns.untyped.has(m_report, column))
        return m_items.refuse(column, text,
                              u"the database gives the column no type, such as TEXT, and it would lose its zeros");
    const bool isPlain = m_rows.hasPlainNumbers && RFValue::parse(text, RFValueType::number);
    RFUnclearValues::Reading reading = isPlain || m_items.isCode(column, text)
                                           ? RFUnclearValues::Reading{std::u16string(text)}
                                           : m_unclear.readNumber(amount.field, text);
    if (!rfIsNumeric(m_items.typeOf(column))) // the database would keep the text, and add up nothing
        std::ranges::replace(reading.plain, m_region.decimalPoint, u'.');
    if (amount.sign < 0)
        reading.plain = u'-' + reading.plain;
    else if (amount.sign > 0 && reading.plain.starts_with(u'-'))
        reading.plain.erase(0, 1);
    return putReading(column, text, reading);
}

// SQLite keeps days as texts, and its functions read 2026-01-31 alone. 1/01/2026 may be an invoice, unless the
// column has days already.
bool RFFieldValues::isDayAmongTexts(RFImportTarget& target, std::u16string_view text) {
    constexpr size_t kYear = 4;
    const bool mayBeYear = text.size() > kYear && text[text.size() - kYear] != u'0'; // "01.02.0010" is a position
    const char16_t sign = mayBeYear ? text[text.size() - kYear - 1] : u' ';
    if (sign != u'.' && sign != u'/')
        return false;
    if (!target.hasDays)
        target.hasDays = (sign == u'.' ? m_columns.dayTexts : m_columns.datedTexts).has(m_report, target.column) &&
                         m_unclear.holdsOnly(RFValueType::date, target.field);
    return *target.hasDays;
}

void RFFieldValues::refuseSeveral(int column) const {
    const auto fields = m_rows.inTurn.find(column);
    const std::u16string way = fields == m_rows.inTurn.end()
                                   ? u". A select without this column takes the rest"
                                   : u": " + rfListOfNames(fields->second) + u". A select decides, as in: " +
                                         rfSelectAs(m_report, {{column, fields->second.back()}});
    throw RFUnreadableFile(RF_IMPORT_REJECTED,
                           m_rows.place() + u" has several values for " + m_items.nameOf(column) + way);
}

bool RFFieldValues::putReading(int column, std::u16string_view text, const RFUnclearValues::Reading& reading) {
    const auto& [plain, obstacle] = reading;
    if (!obstacle.empty())
        return m_items.refuse(column, text, obstacle);
    return plain.empty() ? m_items.putNull(column) : m_items.put(column, plain);
}
