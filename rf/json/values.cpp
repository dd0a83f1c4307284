/*
 * Converts single JSON values to the types of columns and turns nodes back into JSON text.
 * rfJsonConvertValue picks the conversion by the column's type; no result means that the value
 * does not fit, which callers keep apart from a result that is null. Numbers are read from their
 * digits as written, so decimals do not pass through a double. Texts are checked for broken
 * character pairs before they are taken.
 */
#include "rf/json/values.h"

#include "rf/json/writer.h"
#include "runtime/text/datetime_input.h"
#include "runtime/value/clocks.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <cmath>

namespace {

using Converted = std::optional<RFValueView>;

// Well below the largest int64_t, about 9.2e18, so the cast in integerOf cannot overflow.
constexpr double kBeyondIntegers = 1e18;
constexpr double kBeyondReals = 0x1.ffffffp127; // the first that is not rounded to the largest

// Calls `read` with the digits of a number; true and false count as 1 and 0.
template <typename Read>
auto withDigits(const JsonNode& value, Read read) {
    if (value.kind == JsonKind::boolean)
        return read(std::string_view(value.GetBool() ? "1" : "0"));
    const std::u16string_view text = value.text();
    char digits[kNumberTextSize];
    if (text.size() > std::size(digits))
        return read(std::string_view(ShrToUtf8(text)));
    return read(std::string_view(digits, std::ranges::copy(text, digits).out));
}

std::optional<double> doubleOf(const JsonNode& value) {
    return withDigits(value, [](std::string_view digits) { return rfReadNumber(digits); });
}

// Cut towards zero.
std::optional<int64_t> integerOf(const JsonNode& value) {
    // Tried first because a double holds whole numbers exactly only up to 2 to the power of 53.
    if (const std::optional<int64_t> integer = value.GetInt64())
        return integer;
    const std::optional<double> number = doubleOf(value);
    return number && std::fabs(*number) < kBeyondIntegers ? std::optional(int64_t(*number)) : std::nullopt;
}

// Whether a decimal would silently lose digits, because it can hold only `kMostDigits`.
bool losesDigits(std::string_view digits, const RFDecimal& decimal, int scale) {
    constexpr size_t kMostDigits = 33;
    if (digits.size() <= kMostDigits)
        return false;
    std::string_view significant = digits.substr(0, digits.find_first_of("eE"));
    // Strips what carries no precision: -0.0012300 leaves 12300 here and 123 after the next line.
    // For zero nothing is left; std::min then keeps the removal within the text.
    significant.remove_prefix(std::min(significant.find_first_not_of("-0."), significant.size()));
    significant = significant.substr(0, significant.find_last_not_of("0.") + 1);
    const size_t beforePoint = decimal.truncated(0).toText().size() - decimal.truncated(0).isNegative();
    // Many digits alone do no harm if the scale rounds them away. With 30 digits before the point,
    // scale 2 needs 32 places and fits, while scale 4 needs 34 and is refused.
    return significant.size() - size_t(std::ranges::count(significant, '.')) > kMostDigits &&
           beforePoint + size_t(scale) > kMostDigits;
}

Converted asDecimal(std::string_view digits, int scale) {
    const RFDecimal given = RFDecimal::fromText(digits), decimal = given.rounded(scale);
    // A column without decimals refuses 2.5 instead of rounding it. With a scale of 1, 2.55 is
    // accepted and returned as given; RFJsonRowLoader::ConvertValue rounds it later.
    const bool losesFraction = scale == 0 && !(decimal == given);
    return decimal.isNull() || losesFraction || losesDigits(digits, decimal, scale) ? Converted()
                                                                                    : RFValueView::ofDecimal(given);
}

Converted asNumber(const JsonNode& value, const RFColumnDef& column) {
    if (column.type == RFValueType::decimal)
        return withDigits(value, [&](std::string_view digits) { return asDecimal(digits, column.scale); });
    if (column.type == RFValueType::number || column.type == RFValueType::real) {
        const bool isReal = column.type == RFValueType::real;
        const std::optional<double> number = doubleOf(value);
        // Infinity is refused, and so is the one number that stands for null, which could not be
        // told from a missing value.
        if (!number || std::fabs(*number) >= (isReal ? kBeyondReals : INFINITY) || *number == kNullNumber)
            return std::nullopt;
        return isReal ? RFValueView::ofReal(float(*number)) : RFValueView::ofNumber(*number);
    }
    // Other programs write large unsigned numbers as negative ones.
    const bool isUnsigned = column.type == RFValueType::unsignedLong;
    const std::optional<int64_t> integer = integerOf(value);
    // Comparing with the double finds fractions: 2.5 is cut to 2, differs and is refused.
    // 3000000000 fits an unsigned column but not a signed one, and -1 in an unsigned column
    // becomes 4294967295.
    if (!integer || doubleOf(value) != double(*integer) || *integer < INT32_MIN ||
        *integer > (isUnsigned ? int64_t(UINT32_MAX) : INT32_MAX))
        return std::nullopt;
    return isUnsigned ? RFValueView::ofUnsignedLong(uint32_t(*integer)) : RFValueView::ofLong(int32_t(*integer));
}

bool isFirstHalf(char16_t unit) {
    return (unit & 0xFC00) == 0xD800;
}

Converted asText(const JsonNode& value, const RFColumnDef& column) {
    if (value.kind == JsonKind::boolean)
        return RFValueView::ofText(value.GetBool() ? u"1" : u"0");
    if (value.kind != JsonKind::string || !rfJsonIsSound(value.text()))
        return std::nullopt;
    std::u16string_view text = value.text();
    // The length includes one unit for the end, so length 5 holds four units. If the fourth is the
    // first half of a pair, three are kept, as half a character would be invalid text. A length of
    // 0 or 1 sets no limit.
    if (column.length > 1 && text.size() >= column.length)
        text = text.substr(0, column.length - 1 - isFirstHalf(text[column.length - 2]));
    return RFValueView::ofText(text);
}

std::optional<RFDateTime> dateTimeOf(const JsonNode& value, RFValueType type, const ShrRegion& region) {
    if (value.kind != JsonKind::string) {
        // Anything but a string is taken as a count of seconds, with a fraction cut off.
        const std::optional<int64_t> seconds = integerOf(value);
        return seconds ? ShrLocalTimeOf(*seconds) : std::nullopt;
    }
    // Tries the usual format of programs first, which is read much faster.
    std::optional<RFDateTime> read = rfReadDateTime(value.text());
    if (!read)
        read = ShrZonedTimeParse(value.text(), region, type == RFValueType::date);
    // A time column tries a bare time before the general form. Whatever fails all attempts gives
    // no result.
    if (!read && type == RFValueType::time)
        read = ShrDateTimeParse(value.text(), ShrDateTimeKind::time, region);
    return read ? read : ShrDateTimeParse(value.text(), ShrDateTimeKind::dateTime, region);
}

Converted asDateTime(const JsonNode& value, RFValueType type, const ShrRegion& region) {
    const std::optional<RFDateTime> read = dateTimeOf(value, type, region);
    // A bare time is enough for a time column only; the other types need a date.
    if (!read || (type != RFValueType::time && !read->hasDate()))
        return std::nullopt;
    if (type == RFValueType::date)
        return RFValueView::ofDateTime(read->dateOnly(), type);
    const RFDateTime whole = read->withMidnight();
    return RFValueView::ofDateTime(type == RFValueType::time ? whole.timeOnly() : whole, type);
}

} // namespace

std::optional<RFValueView> rfJsonConvertValue(const JsonNode& value, const RFColumnDef& column,
                                              const ShrRegion& region) {
    // Nested arrays and objects become null without an error. The loader therefore looks for
    // containers itself where they matter.
    if (value.kind == JsonKind::null || value.isContainer())
        return RFValueView(column.type);
    if (column.type == RFValueType::string)
        return asText(value, column);
    if (rfIsDateTime(column.type))
        return asDateTime(value, column.type, region);
    // Strings are not read as numbers, so "12" does not fit a numeric column, while true and false
    // do, as 1 and 0.
    if (rfIsNumeric(column.type) && value.kind != JsonKind::string)
        return asNumber(value, column);
    return std::nullopt;
}

bool rfJsonIsSound(std::u16string_view text) {
    bool wantsSecondHalf = false;
    for (const char16_t unit : text) {
        // One comparison finds both errors: a second half without a first, and a first half
        // followed by something else. A first half at the very end is caught by the return below.
        if (unit == 0 || ((unit & 0xFC00) == 0xDC00) != wantsSecondHalf)
            return false;
        wantsSecondHalf = isFirstHalf(unit);
    }
    return !wantsSecondHalf;
}

std::optional<double> rfJsonNumber(const JsonNode& value) {
    // Without the test of the kind, true would be read as 1.
    return value.kind == JsonKind::number ? doubleOf(value) : std::nullopt;
}

// The nodes stand in the order of the text, and may be nested deeper than calls can be.
std::u16string rfJsonText(const JsonNode& container) {
    CJsonSaxGenerator out;
    std::vector<const JsonNode*> open;
    const auto closeUpTo = [&](const JsonNode* node) {
        // A container's next() is the node after all its contents, so several can end at the same
        // node: in [[1]] both arrays close after the 1.
        for (; !open.empty() && open.back()->next() == node; open.pop_back())
            open.back()->kind == JsonKind::object ? out.EndObject() : out.EndArray();
    };
    // Stepping by one node enters containers, which replaces recursion; the stack of open
    // containers keeps track of the depth.
    for (const JsonNode* node = &container; node != container.next(); ++node) {
        // Must come before the key is written, because the key belongs to the container that is
        // still open afterwards.
        closeUpTo(node);
        if (!open.empty() && open.back()->kind == JsonKind::object)
            out.WriteKey(node->GetMemberName());
        if (node->isContainer()) {
            node->kind == JsonKind::object ? out.StartObject() : out.StartArray();
            open.push_back(node);
        } else if (node->kind == JsonKind::string) {
            out.WriteString(node->text());
        } else if (node->kind == JsonKind::number) {
            // Copied as written, so no digits are lost by a conversion.
            out.WriteRaw(node->text());
        } else {
            out.WriteRaw(node->kind == JsonKind::null ? u"null" : node->GetBool() ? u"true" : u"false");
        }
    }
    // Closes what ends together with the outermost container, as the loop stops before that node.
    closeUpTo(container.next());
    return out.GetText();
}
