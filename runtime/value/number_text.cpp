/*
 * Converts floating-point numbers to their shortest exact text and reads typed text back. Reading
 * tries rfPlainNumber first, which handles short plain numbers without a copy; whatever it turns
 * down goes through rfPlainNumberText into narrow text with "." as the point. The double parser
 * then decides whether that is a number, since the copying step checks characters but not their
 * order.
 */
#include "runtime/value/number_text.h"

#include "runtime/text/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace {

template <typename Number>
size_t write(char* out, Number value) {
    Number size = std::fabs(value);
    // From 1e-7 up to just below 1e21 the digits are written out, beyond that with an exponent.
    // Zero needs its own test because it lies below the range.
    bool isWrittenOut = size == 0 || (size >= Number(1e-7) && size < Number(1e21));
    auto format = isWrittenOut ? std::chars_format::fixed : std::chars_format::scientific;
    // Negative zero equals 0 and is replaced, so that no "-0" appears. Without a precision,
    // to_chars gives the fewest digits that read back as the same value of this type.
    return size_t(std::to_chars(out, out + kNumberTextSize, value == 0 ? Number(0) : value, format).ptr - out);
}

} // namespace

size_t rfWriteNumber(char* out, double value) {
    return write(out, value);
}

std::u16string rfNumberText(double value) {
    char text[kNumberTextSize];
    return std::u16string(text, text + write(text, value));
}

std::u16string rfNumberText(float value) {
    char text[kNumberTextSize];
    return std::u16string(text, text + write(text, value));
}

double rfWiden(float value) {
    char text[kNumberTextSize];
    double number = value;
    // Going through the shortest text makes 0.1f the double 0.1, where a plain cast would give
    // 0.10000000149.
    if (value != std::trunc(value)) // whole numbers are what they are
        std::from_chars(text, std::to_chars(text, text + sizeof text, value).ptr, number);
    return number;
}

std::optional<double> rfReadNumber(std::string_view text) {
    // std::from_chars does not take a leading "+".
    if (text.starts_with('+'))
        text.remove_prefix(1);
    size_t firstDigit = text.starts_with('-') ? 1 : 0;
    bool beginsWell =
        firstDigit < text.size() && (text[firstDigit] == '.' || (text[firstDigit] >= '0' && text[firstDigit] <= '9'));
    if (!beginsWell) // neither "inf" nor "nan" is a number here
        return std::nullopt;
    double value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (end != text.data() + text.size())
        return std::nullopt;
    // from_chars leaves the value untouched in this case and does not tell which end was passed,
    // so the text has to: "1e-400" gives 0, "1e400" gives nothing.
    if (error == std::errc::result_out_of_range) {
        // Too small is zero, too large is no number of ours.
        size_t exponent = text.find_first_of("eE");
        bool isTiny = exponent != text.npos ? text.substr(exponent + 1).starts_with('-')
                                            : text[firstDigit] == '0' || text[firstDigit] == '.';
        return isTiny ? std::optional(0.0) : std::nullopt;
    }
    return error == std::errc() ? std::optional(value) : std::nullopt;
}

std::optional<double> rfReadNumber(std::u16string_view text, char16_t decimalPoint) {
    // At most 15 digits stay below 2^53, so the conversion to double is exact. Numbers with a
    // point take the longer way, which rounds correctly.
    if (const std::optional<RFPlainNumber> number = rfPlainNumber(text, decimalPoint); number && number->scale == 0)
        return double(number->units);
    std::string plain;
    return rfPlainNumberText(text, decimalPoint, plain) ? rfReadNumber(std::string_view(plain)) : std::nullopt;
}

std::optional<RFPlainNumber> rfPlainNumber(std::u16string_view text, char16_t decimalPoint) {
    // Counted without the sign. So many digits cannot overflow the units.
    constexpr size_t kMostCharacters = 15;
    const bool isNegative = text.starts_with(u'-');
    text.remove_prefix(isNegative);
    if (text.empty() || text.size() > kMostCharacters)
        return std::nullopt;
    RFPlainNumber number;
    bool hasPoint = false;
    for (const char16_t c : text) {
        if (c >= u'0' && c <= u'9') {
            number.units = number.units * 10 + (c - u'0');
            // Counts digits only once the point has been seen: "12.50" gives 1250 units at scale
            // 2.
            number.scale += hasPoint;
        } else if (c != decimalPoint || hasPoint) {
            return std::nullopt;
        } else {
            hasPoint = true;
        }
    }
    // Turns down "5." and ".5", which the callers then try by way of rfPlainNumberText.
    if (hasPoint && (number.scale == 0 || text[0] == decimalPoint))
        return std::nullopt;
    number.units = isNegative ? -number.units : number.units;
    return number;
}

bool rfPlainNumberText(std::u16string_view text, char16_t decimalPoint, std::string& plain) {
    text = ShrTrim(text);
    plain.resize(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        // With a comma as the point, "1.5" is refused instead of being read as one and a half.
        // Characters beyond ASCII would be mangled by the cast to char.
        if (text[i] != decimalPoint && (text[i] == u'.' || text[i] >= 0x80))
            return false;
        plain[i] = text[i] == decimalPoint ? '.' : char(text[i]);
    }
    return !plain.empty();
}

// Reads as far as the digits go, so "12 pt" gives 12; the fallback is used only when no digit
// follows the optional sign.
int rfReadLeadingInteger(std::u16string_view text, int otherwise) {
    text = ShrTrim(text);
    bool isNegative = text.starts_with(u'-');
    if (isNegative || text.starts_with(u'+'))
        text.remove_prefix(1);
    if (text.empty() || text[0] < u'0' || text[0] > u'9')
        return otherwise;
    int64_t value = 0;
    for (char16_t c : text) {
        if (c < u'0' || c > u'9')
            break;
        // Held at the largest int after each digit, so the 64-bit product cannot overflow however
        // long the text is.
        value = std::min<int64_t>(value * 10 + (c - u'0'), std::numeric_limits<int>::max());
    }
    return int(isNegative ? -value : value);
}
