/*
 * Turns what a driver hands over for a column into the type that the report wants there, and
 * answers false when it would not survive that. The column types, set first by setWanted, steer
 * the put methods: texts go through putText and, for numbers and dates, on to putReadable, which
 * parses them and passes the result to the typed methods. Key columns are held to stricter rules,
 * since a changed key would point at another row. Values are views, and many of them lean on the
 * text buffer of their column, so they last until that column is filled again.
 */
#include "runtime/database/drivers/fetched_row.h"

#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/drivers/blob_value.h"
#include "runtime/log.h"
#include "runtime/text/padding.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/decimal_places.h"
#include "runtime/value/number_text.h"

#include <charconv>
#include <cmath>
#include <limits>
#include <utility>

namespace {

// Widens the text when it is pure ASCII, which nearly all texts are.
bool widenAscii(std::string_view text, char16_t* out) {
    // Gathers the bits of all bytes instead of leaving at the first odd one, which keeps the loop
    // free of branches. By the time it returns false the output has been written too, and the
    // caller has to replace it.
    unsigned char seen = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const auto c = static_cast<unsigned char>(text[i]);
        seen |= c;
        out[i] = c;
    }
    return seen < 0x80;
}

// The form in which nearly all dates are stored: 2024-01-31 or 2024-01-31 10:20:30.
std::optional<RFDateTime> readStoredDateTime(std::string_view text) {
    // A zero in the form stands for a digit and other characters must match exactly. A text with a
    // fraction or a zone has another length, gets nothing here and is left to the slower reader in
    // putReadable.
    constexpr std::string_view kForm = "0000-00-00 00:00:00";
    if (text.size() != 10 && text.size() != kForm.size())
        return std::nullopt;
    int parts[6] = {};
    int part = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (kForm[i] != '0') {
            if (text[i] != kForm[i])
                return std::nullopt;
            // A separator closes one number and opens the next: 2024-01-31 fills parts 0 to 2 with
            // 2024, 1 and 31.
            ++part;
            continue;
        }
        const int digit = text[i] - '0';
        if (digit < 0 || digit > 9)
            return std::nullopt;
        parts[part] = parts[part] * 10 + digit;
    }
    const auto date = RFDateTime::checkedDate(parts[0], parts[1], parts[2]);
    if (!date || text.size() == 10)
        return date;
    if (parts[3] > 23 || parts[4] > 59 || parts[5] > 59)
        return std::nullopt;
    RFDateTime moment = *date;
    moment.hour = uint8_t(parts[3]);
    moment.minute = uint8_t(parts[4]);
    moment.second = uint8_t(parts[5]);
    return moment;
}

// As PostgreSQL writes such numbers.
bool isNotFinite(std::u16string_view text) {
    return text == u"NaN" || text == u"Infinity" || text == u"-Infinity";
}

template <typename Integer>
bool fits(int64_t value) {
    return value >= std::numeric_limits<Integer>::min() && value <= std::numeric_limits<Integer>::max();
}

template <typename Integer>
bool isWhole(double value) {
    return value >= double(std::numeric_limits<Integer>::min()) &&
           value <= double(std::numeric_limits<Integer>::max()) && value == std::trunc(value);
}

// 2^53. From here on doubles skip whole numbers: 2^53 + 1 turns into 2^53.
constexpr int64_t kLastCountable = int64_t(1) << 53;

bool isExactAsNumber(int64_t value) {
    // The largest int64_t rounds up to 2^63 as a double, and casting that back would be undefined.
    // The comparison with 2^63 therefore has to come before the cast.
    const auto number = double(value);
    return number < 0x1p63 && int64_t(number) == value;
}

} // namespace

RFDecimal ShrDbExactDecimal(std::u16string_view text) {
    const RFDecimal number = RFDecimal::fromText(text);
    // Finds out whether parsing has dropped decimals. In 1.2300 the point is at 1 and the last
    // digit that is not zero at 3, so two places are needed, and a scale below 2 gives null. Texts
    // with an exponent or without such decimals are returned as they were parsed.
    const size_t point = std::min(text.find(u'.'), text.size());
    const size_t last = text.find_last_not_of(u'0');
    const bool isPlain = point < last && last < text.size() && text.find_first_of(u"eE") == text.npos;
    return isPlain && !number.isNull() && size_t(number.scale()) < last - point ? RFDecimal::null() : number;
}

bool ShrDbIsExactAsNumber(const RFDecimal& value) {
    const double number = value.toDouble();
    if (std::fabs(number) < double(kLastCountable))
        return true;
    // Some databases get the bits of the number, others its shortest digits.
    const auto whole = value.toInteger();
    // Both ways have to lead to the same value. 2^60 is 1152921504606846976 and exact in its bits,
    // but its shortest digits spell 1152921504606847000, so the answer is false.
    char text[kNumberTextSize];
    const char* end = std::to_chars(text, text + sizeof text, number, std::chars_format::scientific).ptr;
    return RFDecimal::fromText(std::string_view(text, end)) == value && (!whole || isExactAsNumber(*whole));
}

bool ShrDbIsMidnight(const RFDateTime& value) {
    return !value.hasTime() || (value.hour == 0 && value.minute == 0 && value.second == 0 && value.microseconds <= 0);
}

void ShrDbFetchedRow::setWanted(std::span<const ShrDbWanted> columns) {
    // Has to run before the first put, because the other methods index these vectors without a
    // check. The views start with the wanted types, and later calls decide by them.
    m_wanted.assign(columns.begin(), columns.end());
    m_values.clear();
    for (const ShrDbWanted& column : columns)
        m_values.emplace_back(column.type);
    m_texts.resize(columns.size());
}

// The view is written before the range is checked. After false it may hold a number that was cut,
// and must not be used.
bool ShrDbFetchedRow::putInteger(size_t column, int64_t value) {
    RFValueView& view = m_values[column];
    view.null = false;
    switch (view.type) {
    case RFValueType::longInteger:
        view.longInteger = int32_t(value);
        return fits<int32_t>(value);
    case RFValueType::unsignedLong:
        view.unsignedLong = uint32_t(value);
        return fits<uint32_t>(value);
    case RFValueType::number:
        view.number = double(value);
        // A key has to survive both as bits and as shortest digits. Other values need only their
        // bits, so 2^60 is accepted here unless it is a key.
        return (value > -kLastCountable && value < kLastCountable) ||
               (m_wanted[column].isKey ? ShrDbIsExactAsNumber(RFDecimal::fromInteger(value)) : isExactAsNumber(value));
    case RFValueType::real:
        // A whole number reaches a real by way of a double. For a key that step must be exact as
        // well, or the comparison in putNumber would look at a value that is already rounded.
        return (!m_wanted[column].isKey || isExactAsNumber(value)) && putNumber(column, double(value));
    case RFValueType::decimal:
        view.decimal = RFDecimal::fromInteger(value);
        return true;
    case RFValueType::string:
    case RFValueType::timestamp:
        m_texts[column] = ShrIntegerText(value);
        view.text = m_texts[column];
        return true;
    default:
        return false;
    }
}

bool ShrDbFetchedRow::putNumber(size_t column, double value) {
    RFValueView& view = m_values[column];
    view.null = !std::isfinite(value); // the engine has no other way to show "not a number"
    // A blank key would be the key of another row or of none, so the value is refused instead.
    if (view.null && m_wanted[column].isKey)
        return false;
    // The flag belongs to this object and setWanted leaves it alone: one warning, however many
    // such values follow.
    if (view.null && !std::exchange(m_hasToldOfInfinity, true))
        ShrLog(ShrLogSeverity::warning, u"Infinity and NaN are left blank, and totals leave them out.");
    switch (view.type) {
    case RFValueType::number:
        view.number = value;
        return true;
    case RFValueType::real:
        // A double slightly above FLT_MAX still rounds down to it, and half a step above is where
        // infinity begins. A larger value gives false, while a null leaves here with true.
        if (view.null || std::fabs(value) > double(FLT_MAX) * (1 + 0x1p-25))
            return view.null;
        view.real = float(value);
        // A tiny value such as 1e-50 would become 0 as a float, and is refused. A key must also
        // come back unchanged through rfWiden.
        return (view.real != 0 || value == 0) && (!m_wanted[column].isKey || rfWiden(view.real) == value);
    case RFValueType::longInteger:
    case RFValueType::unsignedLong:
        // 3.0 goes on to putInteger, which checks the range of the column; 2.5 is refused.
        return view.null || (isWhole<int64_t>(value) && putInteger(column, int64_t(value)));
    case RFValueType::decimal:
        return view.null || putDecimal(column, RFDecimal::fromDouble(value));
    case RFValueType::string:
    case RFValueType::timestamp:
        m_texts[column] = rfNumberText(value);
        view.text = m_texts[column];
        return true;
    default:
        return view.null;
    }
}

// Writes the decimal without looking at the type of the column or at its scale, so it is meant for
// decimal columns alone. Infinity and NaN take the usual way through putNumber.
bool ShrDbFetchedRow::putFraction(size_t column, double value) {
    if (!std::isfinite(value))
        return putNumber(column, value);
    m_values[column].null = false;
    m_values[column].decimal = RFDecimal::fromDouble(value);
    return !m_values[column].decimal.isNull();
}

bool ShrDbFetchedRow::putDecimal(size_t column, const RFDecimal& value) {
    RFValueView& view = m_values[column];
    view.null = false;
    // Extra places are rounded away. With a scale of 1 the key 1.50 passes, as nothing is lost,
    // but 1.25 is refused.
    view.decimal = value.scale() > m_wanted[column].scale ? value.rounded(m_wanted[column].scale) : value;
    return !value.isNull() && (!m_wanted[column].isKey || view.decimal == value);
}

// Keys keep their blanks: without them a key may be that of another row, or of none.
std::u16string_view ShrDbFetchedRow::kept(RFValueType type, std::u16string_view text) const {
    return reading.trimsTexts && type == RFValueType::string ? ShrWithoutPadding(text) : text;
}

bool ShrDbFetchedRow::putText(size_t column, std::string_view utf8) {
    RFValueView& view = m_values[column];
    if (view.type == RFValueType::blob)
        return putBytes(column, utf8);
    if (rfIsDateTime(view.type))
        if (const auto moment = readStoredDateTime(utf8))
            return putDateTime(column, *moment);
    std::u16string& text = m_texts[column];
    // A UTF-8 text has at least as many bytes as it has UTF-16 units, so this is room enough. The
    // buffer may be longer than the text, which is why views take their length from the text.
    if (text.size() < utf8.size())
        text.resize(utf8.size());
    if (!widenAscii(utf8, text.data())) {
        // A text that really holds U+FFFD turns back into the same bytes and stays a valid key.
        // Only one that was damaged by the conversion is refused.
        const std::u16string wide = ShrFromUtf8(utf8);
        // Bytes that are no UTF-8 are shown as U+FFFD, which is the key of another row or of none.
        const bool isOtherKey = m_wanted[column].isKey && wide.find(u'\uFFFD') != wide.npos && ShrToUtf8(wide) != utf8;
        return !isOtherKey && putText(column, wide);
    }
    const std::u16string_view wide(text.data(), utf8.size());
    if (!rfIsText(view.type))
        return putReadable(column, wide);
    view.null = false;
    view.text = m_wanted[column].isKey ? wide : kept(view.type, wide);
    return true;
}

bool ShrDbFetchedRow::putText(size_t column, std::u16string_view source) {
    RFValueView& view = m_values[column];
    if (view.type == RFValueType::blob) {
        // The converted bytes are local, but the view has to outlast this call. They are copied
        // into the buffer of the column, whose units serve as plain memory here.
        const std::string utf8 = ShrToUtf8(source);
        m_texts[column].resize(utf8.size());
        char* kept = reinterpret_cast<char*>(m_texts[column].data());
        return putBytes(column, {kept, utf8.copy(kept, utf8.size())});
    }
    if (!rfIsText(view.type))
        return putReadable(column, source);
    std::u16string& text = m_texts[column];
    if (text.size() < source.size())
        text.resize(source.size());
    if (!m_wanted[column].isKey)
        source = kept(view.type, source);
    source.copy(text.data(), source.size());
    view.null = false;
    view.text = {text.data(), source.size()};
    return true;
}

// A text for a column of numbers or dates. An empty one is how some databases say null there.
bool ShrDbFetchedRow::putReadable(size_t column, std::u16string_view text) {
    // Only a single comma is taken for the decimal point: 1,5 is read as 1.5, while 1,234,567
    // stays as it is. The second call finds no comma and goes on.
    if (const size_t comma = reading.hasDecimalComma ? text.find(u',') : text.npos;
        comma != text.npos && comma == text.rfind(u',') && rfIsNumeric(m_values[column].type))
        return putReadable(column, std::u16string(text).replace(comma, 1, 1, u'.'));
    const std::u16string_view trimmed = ShrTrim(text);
    if (trimmed.empty())
        return putNull(column);
    // Infinity goes in as NAN too: putNumber blanks both alike, warns and refuses keys.
    if (rfIsNumeric(m_values[column].type) && isNotFinite(trimmed))
        return putNumber(column, NAN);
    if (m_values[column].type == RFValueType::decimal) {
        const RFDecimal number = RFDecimal::fromText(trimmed);
        const ShrDbWanted& wanted = m_wanted[column];
        const bool mayLoseLast = !wanted.isKey && wanted.scale == kMostDecimalPlaces; // a division has endless digits
        // When parsing gives fewer places than the column wants, digits may have been lost for
        // lack of room. ShrDbExactDecimal then decides, unless the column may lose its last ones.
        const bool hasRoom = number.scale() >= wanted.scale || mayLoseLast || !ShrDbExactDecimal(trimmed).isNull();
        return hasRoom && putDecimal(column, number);
    }
    if (rfIsDateTime(m_values[column].type)) {
        // MariaDB's date of no day, and what a driver makes of PostgreSQL's infinity.
        if (trimmed.starts_with(u"0000-00-00"))
            return !m_wanted[column].isKey && putNull(column);
        const auto moment = rfReadDateTime(trimmed);
        return moment && putDateTime(column, *moment);
    }
    const auto number = rfReadNumber(trimmed);
    if (number && m_wanted[column].isKey) {
        // The number must spell the same decimal as the text: the key 9007199254740993 would
        // become ...992 and is refused. Texts that no decimal can hold skip this check.
        const RFDecimal digits = RFDecimal::fromText(trimmed);
        if (!digits.isNull() && !(RFDecimal::fromDouble(*number) == digits && ShrDbIsExactAsNumber(digits)))
            return false;
    }
    return number && putNumber(column, *number);
}

bool ShrDbFetchedRow::putDateTime(size_t column, const RFDateTime& value) {
    RFValueView& view = m_values[column];
    view.null = false;
    // A missing time becomes midnight, but a missing date is refused for dates and datetimes. A
    // date key with a time of day is refused as well, since 2024-01-31 10:20 is not the key
    // 2024-01-31.
    switch (view.type) {
    case RFValueType::datetime:
        view.dateTime = value.withMidnight();
        return value.hasDate();
    case RFValueType::date:
        view.dateTime = value.dateOnly();
        return value.hasDate() && (!m_wanted[column].isKey || ShrDbIsMidnight(value));
    case RFValueType::time:
        view.dateTime = value.timeOnly();
        return value.hasTime();
    case RFValueType::string:
    case RFValueType::timestamp:
        m_texts[column] = rfDateTimeText(value);
        view.text = m_texts[column];
        return true;
    default:
        return false;
    }
}

bool ShrDbFetchedRow::putBytes(size_t column, std::string_view bytes) {
    RFValueView& view = m_values[column];
    // The blob view points at the caller's memory and copies nothing. Text columns get a copy,
    // written as 0x and digits.
    if (view.type == RFValueType::blob)
        return view = ShrDbBlobValue(bytes), true;
    if (!rfIsText(view.type))
        return false;
    m_texts[column] = ShrTextOfBytes(bytes);
    view.null = false;
    view.text = m_texts[column];
    return true;
}
