/*
 * Converts between the runtime's values and the texts of XML Schema. Writing is led by the kind of
 * the schema type, reading first by the value type that is wanted and then by the kind. Durations
 * pass through seconds, and numbers through RFDecimal where exact digits count. A value or text
 * that does not fit gives nothing, and the caller words the error, as the Envelope does with the
 * name of the parameter.
 */
#include "runtime/soap/types.h"

#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/number_text.h"

namespace {

using Kind = ShrSoapKind;

std::string_view trimmed(std::string_view text) {
    constexpr std::string_view kBlanks = " \t\r\n";
    // When there are only blanks, both searches give npos: min then cuts the whole text, and npos
    // + 1 wraps round to 0, so the result is empty.
    text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
    return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

// "P1DT2H3M4.5S". Years and months have no length in seconds.
std::optional<double> readDuration(std::string_view text) {
    const double sign = text.starts_with('-') ? -1 : 1;
    text.remove_prefix(sign < 0);
    if (!text.starts_with('P') || text.size() == 1)
        return std::nullopt;
    double seconds = 0;
    bool isTime = false;
    // Each turn takes a number and its unit letter, or the T alone. "P1DT2H3M4.5S" adds up 86400,
    // 7200, 180 and 4.5 to 93784.5.
    for (text.remove_prefix(1); !text.empty();) {
        const size_t end = text.find_first_not_of("0123456789.");
        if (end == text.npos)
            return std::nullopt;
        const char unit = text[end];
        const std::optional<double> count = rfReadNumber(text.substr(0, end));
        text.remove_prefix(end + 1);
        if (unit == 'T' && end == 0 && !std::exchange(isTime, true))
            continue;
        // M is a month before the T and a minute after it. Years, months and unknown letters get
        // the length 0 and pass only with a count of 0: "P0Y0M1D" is 86400, but "P1M" is nothing.
        const double length = isTime ? (unit == 'H' ? 3600 : unit == 'M' ? 60 : unit == 'S') : (unit == 'D') * 86400;
        if (!count || (length == 0 && *count != 0))
            return std::nullopt;
        seconds += *count * length;
    }
    return sign * seconds;
}

std::string_view withoutZone(std::string_view text) {
    constexpr size_t kOffset = 6; // "+01:00"
    if (text.ends_with('Z'))
        return text.substr(0, text.size() - 1);
    const std::string_view end = text.substr(text.size() - std::min(text.size(), kOffset));
    // The colon tells an offset from a date: the last six characters of "2024-05-17" are "-05-17",
    // with a dash at index 3. The size is compared first, because a shorter text may lack these
    // indexes.
    const bool hasOffset = text.size() > kOffset && (end[0] == '+' || end[0] == '-') && end[3] == ':';
    return text.substr(0, text.size() - (hasOffset ? kOffset : 0));
}

std::optional<RFValue> readMoment(std::string_view text, RFValueType wanted) {
    constexpr size_t kFraction = 7; // the point and microseconds
    // The zone has to go before the fraction is cut, or "10:15:30.5+01:00" would keep ".5+01:0". A
    // fraction such as ".1234567" is cut to ".123456", not rounded.
    text = withoutZone(text);
    if (const size_t point = text.find('.'); point != text.npos)
        text = text.substr(0, point + kFraction);
    return RFValue::parse(ShrFromUtf8(text), wanted);
}

std::optional<RFValue> readNumber(std::string_view text, Kind kind, RFValueType wanted) {
    if (text == "true" || text == "false")
        text = text == "true" ? "1" : "0";
    // A decimal is read exactly first, since a double keeps only some 15 to 17 digits. A text that
    // RFDecimal cannot read still gets its chance as a double below.
    if (wanted == RFValueType::decimal && kind != Kind::duration)
        if (const RFDecimal exact = RFDecimal::fromText(text); !exact.isNull())
            return RFValueView::ofDecimal(exact);
    const std::optional<double> number = kind == Kind::duration ? readDuration(text) : rfReadNumber(text);
    return number ? RFValue(RFValueView::ofNumber(*number)).convertedTo(wanted) : std::nullopt;
}

std::optional<std::u16string> writeMoment(RFValueView given, RFValueType type) {
    // Many services have one type for all three, and pay no heed to the day of a time.
    if (given.type == RFValueType::time && type == RFValueType::datetime)
        given = RFValueView::ofDateTime(RFDateTime::date(1900, 1, 1).withTimeOf(given.dateTime));
    const auto value = rfIsText(given.type) ? RFValue::parse(given.text, type) : RFValue(given).convertedTo(type);
    if (!value)
        return std::nullopt;
    std::u16string text = rfDateTimeText(value->view().dateTime);
    // XML Schema puts a T between the day and the time, where the runtime's text has a blank.
    std::ranges::replace(text, u' ', u'T');
    return text;
}

std::optional<std::u16string> writeNumber(const RFValueView& value, const ShrSoapType& type) {
    const RFDecimal number = rfIsText(value.type) ? RFDecimal::fromText(value.text) : value.asDecimal();
    // This comes before the null check, so a number for a real need not fit RFDecimal. A text for
    // a real must.
    if (type.kind == Kind::real && rfIsNumeric(value.type))
        return value.asText();
    if (number.isNull())
        return std::nullopt;
    if (type.kind == Kind::boolean)
        return number == RFDecimal::fromInteger(1) ? u"true" : u"false";
    // The sign stands before the P, so the number is negated first: -90 is written as "-PT90S",
    // which readDuration takes back.
    if (type.kind == Kind::duration)
        return number.isNegative() ? u"-PT" + number.negated().toText() + u"S" : u"PT" + number.toText() + u"S";
    // The limits are texts because the highest, 18446744073709551615, fits neither a signed 64-bit
    // integer nor exactly a double.
    const auto beyond = [&](const char* limit) { return RFDecimal::compare(number, RFDecimal::fromText(limit)); };
    // Nothing is rounded or clipped to fit: 3.5 differs from its truncation 3, and 300 lies above
    // the 127 of a byte, so both give nothing.
    if (type.kind == Kind::integer && (number != number.truncated(0) || (type.lowest && beyond(type.lowest) < 0) ||
                                       (type.highest && beyond(type.highest) > 0)))
        return std::nullopt;
    return number.toText();
}

} // namespace

const ShrSoapType& ShrSoapBuiltInType(std::string_view name) {
    // Fields keep pointers into this table, so it has to live as long as the program.
    static const std::map<std::string_view, ShrSoapType> kTypes = {
        {"string", {Kind::text}},
        {"boolean", {Kind::boolean}},
        {"decimal", {Kind::decimal}},
        {"float", {Kind::real}},
        {"double", {Kind::real}},
        {"dateTime", {Kind::dateTime}},
        {"date", {Kind::date}},
        {"time", {Kind::time}},
        {"duration", {Kind::duration}},
        {"integer", {Kind::integer}},
        {"nonNegativeInteger", {Kind::integer, "0"}},
        {"positiveInteger", {Kind::integer, "1"}},
        {"nonPositiveInteger", {Kind::integer, nullptr, "0"}},
        {"negativeInteger", {Kind::integer, nullptr, "-1"}},
        {"byte", {Kind::integer, "-128", "127"}},
        {"short", {Kind::integer, "-32768", "32767"}},
        {"int", {Kind::integer, "-2147483648", "2147483647"}},
        {"long", {Kind::integer, "-9223372036854775808", "9223372036854775807"}},
        {"unsignedByte", {Kind::integer, "0", "255"}},
        {"unsignedShort", {Kind::integer, "0", "65535"}},
        {"unsignedInt", {Kind::integer, "0", "4294967295"}},
        {"unsignedLong", {Kind::integer, "0", "18446744073709551615"}},
    };
    const auto found = kTypes.find(name);
    // The fallback is used unchecked, so "string" must stay in the table. It serves names that are
    // not listed, such as "anyURI".
    return (found != kTypes.end() ? found : kTypes.find("string"))->second;
}

std::optional<std::u16string> ShrSoapWriteValue(const RFValueView& value, const ShrSoapType& type) {
    switch (type.kind) {
    case Kind::text:
        return value.asText();
    case Kind::character:
        // A character travels as its UTF-16 code: "A" becomes "65". A text must be exactly one
        // unit long, so an empty one or a surrogate pair gives nothing. A number is taken as the
        // code itself, from 0 to 65535.
        if (!rfIsText(value.type))
            return writeNumber(value, ShrSoapBuiltInType("unsignedShort"));
        return value.text.size() == 1 ? std::optional(ShrIntegerText(value.text[0])) : std::nullopt;
    case Kind::dateTime:
        return writeMoment(value, RFValueType::datetime);
    case Kind::date:
        return writeMoment(value, RFValueType::date);
    case Kind::time:
        return writeMoment(value, RFValueType::time);
    case Kind::structure:
        return std::nullopt;
    default:
        return writeNumber(value, type);
    }
}

std::optional<RFValue> ShrSoapReadValue(std::string_view text, const ShrSoapType& type, RFValueType wanted) {
    if (type.kind == Kind::structure)
        return std::nullopt;
    // This comes before the trimming because blanks are part of a text. The kind hardly matters:
    // an int that is wanted as text arrives just as it was sent.
    if (rfIsText(wanted) && type.kind != Kind::character)
        return RFValueView::ofText(ShrFromUtf8(text), wanted);
    text = trimmed(text);
    if (text.empty())
        return RFValueView(wanted);
    if (rfIsDateTime(wanted))
        return readMoment(text, wanted);
    if (!rfIsText(wanted))
        return readNumber(text, type.kind, wanted);
    const std::optional<double> code = rfReadNumber(text);
    if (!code || *code < 0 || *code > UINT16_MAX)
        return std::nullopt;
    // The comparison serves as the length, 1 or 0: "65" gives "A", while "0" gives an empty text
    // and not one that holds a zero character.
    return RFValueView::ofText(std::u16string(*code > 0, char16_t(*code)), wanted);
}
