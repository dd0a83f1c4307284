/*
 * Finds out whether a column would give back exactly the value that is written to it.
 * ShrDbDescribeTargets first collects what the database tells about the columns, and
 * ShrDbHoldsExactly then tests one value against one such target, by moment, text or number.
 * ShrDbMayBeRounded is the cheap test before that, as it needs no target. ShrDbTakesAsText picks
 * out the numbers that have to travel as text. The tests touch no shared state; describing the
 * columns runs on the transaction and may interrupt it.
 */
#include "runtime/database/dialects/exact_values.h"

#include "runtime/database/describe/table_columns.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>

namespace {

constexpr double kNoise = 1e-15; // what calculations leave in the last digits of a number

// A whole number may be too long for a double and still fit an integer of 64 bits:
// 9007199254740993 fails the first test and passes the second.
bool survivesAsIntegerOrNumber(const RFDecimal& value) {
    return ShrDbFitsNumber(value) || (value.truncated(0) == value && value.toInteger());
}

// The tolerance grows with the number, and "<=" lets zero match zero, where the tolerance is zero
// too.
bool isNear(double stored, double number) {
    return std::fabs(stored - number) <= std::fabs(number) * kNoise;
}

bool fitsScale(int scale, const RFValueView& value) {
    // More digits than the scale are fine when they are zeros: 1.50 rounded to one digit is still
    // the same number.
    if (value.type == RFValueType::decimal)
        return value.decimal.scale() <= scale || value.decimal.rounded(scale) == value.decimal;
    const double number = value.asNumber();
    // With a scale of 1, 0.1 + 0.2 rounds to 0.3, which differs by less than the noise and so
    // fits, while 0.25 does not. A double that gives no decimal is let through here and left to
    // fitsDigits.
    const RFDecimal digits = RFDecimal::fromDouble(number);
    return digits.isNull() || isNear(digits.rounded(scale).toDouble(), number);
}

bool fitsDigits(ShrDbDigits digits, const RFValueView& value) {
    const bool isDecimal = value.type == RFValueType::decimal;
    switch (digits) {
    case ShrDbDigits::single: {
        const double number = value.asNumber();
        // The limit lies just below the point where rounding would go to infinity instead of
        // FLT_MAX. It has to be tested first, because converting a double outside the range of
        // float is undefined.
        return std::fabs(number) <= double(FLT_MAX) * (1 + 0x1p-25) && isNear(rfWiden(float(number)), number);
    }
    case ShrDbDigits::twofold:
        // A double fits a column of doubles as it is, so just decimals need the test.
        return !isDecimal || ShrDbFitsNumber(value.decimal);
    case ShrDbDigits::twofoldOrWhole:
        return !isDecimal || survivesAsIntegerOrNumber(value.decimal);
    default:
        return true;
    }
}

bool holdsMoment(const ShrDbTarget& column, const RFDateTime& moment) {
    if (!column.scale || !moment.hasTime())
        return true;
    if (column.type == ShrDbType::date)
        return ShrDbIsMidnight(moment);
    // The step is the smallest fraction that the column keeps, in microseconds. A scale of 3 gives
    // 1000, so 123000 fits and 123400 does not; from 6 digits on the step is 1.
    int step = 1;
    for (int digit = *column.scale; digit < 6; ++digit)
        step *= 10;
    return moment.microseconds <= 0 || moment.microseconds % step == 0;
}

// The number that a database would make of a text: " 007", "1.10", "12e3".
std::optional<double> numberIn(std::u16string_view text) {
    // This also keeps out "inf" and "nan", which std::from_chars would accept as numbers.
    const auto isOfNumber = [](char16_t c) {
        return ShrIsDigit(c) || c <= u' ' || std::u16string_view(u"+-.eE").find(c) != std::u16string_view::npos;
    };
    if (!std::ranges::all_of(text, isOfNumber))
        return std::nullopt;
    const std::string digits = ShrToUtf8(ShrTrim(text));
    // std::from_chars takes no leading plus sign, so it is skipped. Reading has to reach the end,
    // which refuses texts such as "1-2" or "1 2"; an empty text is an invalid argument.
    const char* const end = digits.data() + digits.size();
    double number = INFINITY; // stays when it is out of range
    const auto read = std::from_chars(digits.data() + digits.starts_with('+'), end, number);
    return read.ec != std::errc::invalid_argument && read.ptr == end ? std::optional(number) : std::nullopt;
}

// SQLite makes a number of such a text in every column of a type that it does not know, such as "string" or "uuid".
bool holdsText(const ShrDbTarget& column, std::u16string_view text) {
    const bool makesNumbers = column.type == ShrDbType::anything && column.digits == ShrDbDigits::twofoldOrWhole;
    const std::optional<double> number = makesNumbers ? numberIn(text) : std::nullopt;
    if (!number)
        return true;
    // The text survives if the number is written back the same way: "42" does, "007" comes back as
    // "7" and does not. The integer is tried first because it keeps whole numbers that are too
    // long for a double.
    const std::optional<int64_t> whole = RFDecimal::fromText(text).toInteger();
    return (whole && ShrIntegerText(*whole) == text) || (std::isfinite(*number) && rfNumberText(*number) == text);
}

} // namespace

// Asks in up to three steps, each adding to the targets of the one before: a query without rows,
// the definition of the table, and the list of its JSON columns. The later steps are skipped when
// they cannot change the answer.
std::vector<ShrDbTarget> ShrDbDescribeTargets(CVTransaction& transaction, std::u16string_view table,
                                              std::span<const std::u16string_view> columns) {
    const ShrSqlWriter& writer = transaction.connection->writer();
    std::u16string query;
    for (const std::u16string_view column : columns)
        query.append(query.empty() ? u"select " : u", ").append(writer.lastName(column));
    std::vector<ShrDbTarget> targets;
    // The condition is never true, so the statement describes its columns in the order of the
    // request without fetching rows.
    if (const auto statement = ShrDbPrepare(transaction, query + u" from " + writer.name(table) + u" where 1 = 0")) {
        for (const ShrDbColumn& column : statement->describe())
            targets.push_back({column.type, column.digits,
                               column.digits == ShrDbDigits::upToScale ? std::optional(column.scale) : std::nullopt,
                               column.oddity, false, true, column.isLoose});
        if (statement->isInterrupted())
            transaction.fail(*statement);
    }
    // Keeps one target for each column even when the statement failed or described fewer; the
    // added ones have the defaults, which accept every value.
    targets.resize(columns.size());
    if (transaction.isInterrupted())
        return targets;
    const auto isInDoubt = [](const ShrDbTarget& target) {
        return target.type == ShrDbType::datetime || !target.scale;
    };
    if (std::ranges::none_of(targets, isInDoubt))
        return targets;
    bool hasLongTexts = false;
    for (const ShrDbTableColumn& stored : ShrDbTableColumns(transaction, table)) {
        for (size_t i = 0; i < columns.size(); ++i) {
            if (!writer.isNameOf(columns[i], stored.name))
                continue;
            // The comparison relies on the order of ShrDbType, where the text types stand up to
            // longText.
            hasLongTexts |= targets[i].type <= ShrDbType::longText && !stored.length;
            targets[i].oddity = stored.oddity;
            targets[i].isNeverNull = stored.isNeverNull;
            targets[i].hasEmptyText = stored.hasEmptyText;
            targets[i].isLoose |= stored.isLoose;
            // A scale from the definition replaces the described one, which stays when the
            // definition has none.
            targets[i].scale = stored.digits ? stored.digits : targets[i].scale;
            if (stored.oddity == ShrDbOddity::money)
                targets[i].digits = ShrDbDigits::upToScale;
        }
    }
    // Such a dialect reports JSON columns as long texts without a length. An empty text is not
    // valid JSON, so it must not stand in for null there.
    if (hasLongTexts && writer.dialect().jsonIsText)
        for (const std::u16string& name : ShrDbJsonColumns(transaction, table))
            for (size_t i = 0; i < columns.size(); ++i)
                if (writer.isNameOf(columns[i], name))
                    targets[i].isNeverNull = targets[i].hasEmptyText = false;
    return targets;
}

bool ShrDbMayBeRounded(const RFValueView& value) {
    // Up to 2^24 even a float of 32 bits holds each integer; 16777217 would already become
    // 16777216.
    constexpr double kLastOfAnyType = 1 << 24;
    if (value.isNull())
        return false;
    if (rfIsText(value.type))
        return numberIn(value.text).has_value();
    const bool isInteger = value.type == RFValueType::longInteger || value.type == RFValueType::unsignedLong;
    return !isInteger || std::fabs(value.asNumber()) > kLastOfAnyType;
}

bool ShrDbHoldsExactly(const ShrDbTarget& column, const RFValueView& value) {
    if (value.isNull())
        return true;
    if (rfIsDateTime(value.type))
        return holdsMoment(column, value.dateTime);
    if (!rfIsNumeric(value.type))
        return holdsText(column, value.text);
    // Both limits have to hold: the scale bounds the digits behind the point, the other test the
    // digits as a whole. A column with ShrDbDigits::upToScale is judged by its scale alone.
    return (!column.scale || fitsScale(*column.scale, value)) && fitsDigits(column.digits, value);
}

bool ShrDbTakesAsText(const ShrDbTarget& column, const RFValueView& value) {
    if (value.isNull() || !rfIsNumeric(value.type))
        return false;
    return column.type == ShrDbType::looseText ||
           (column.type == ShrDbType::anything && column.digits == ShrDbDigits::all &&
            value.type == RFValueType::decimal && !survivesAsIntegerOrNumber(value.decimal));
}

// A double keeps any fifteen digits, so the round trip is needed just for longer numbers.
bool ShrDbFitsNumber(const RFDecimal& value) {
    constexpr int64_t kAlwaysKept = 1'000'000'000'000'000; // fifteen digits
    const std::optional<int64_t> digits = value.units();
    return (digits && std::abs(*digits) < kAlwaysKept) || RFDecimal::fromDouble(value.toDouble()) == value;
}

bool ShrDbIsWholeText(std::u16string_view text) {
    for (size_t i = 0; i < text.size(); ++i) {
        // The mask matches both halves of a pair, 0xD800 to 0xDFFF. A second half in first place
        // fails, and a first half needs a second one behind it, which the increment steps over.
        if ((text[i] & 0xF800) != 0xD800)
            continue;
        if (text[i] >= 0xDC00 || ++i == text.size() || (text[i] & 0xFC00) != 0xDC00)
            return false;
    }
    return true;
}
