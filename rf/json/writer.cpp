/*
 * Appends JSON tokens to one growing UTF-16 buffer. Each value first passes through separate,
 * which makes room and tells from the last character written whether a comma is due. After that,
 * characters are put without a check, so the room reserved must cover the longest form. Numbers
 * are formed in a small local buffer, and one that stays empty becomes null. Nesting is not
 * checked: callers must open, name and close in the right order.
 */
#include "rf/json/writer.h"

#include "platform/process/large_pages.h"
#include "runtime/value/datetime_text.h"
#include "runtime/value/number_text.h"

#include <charconv>
#include <cmath>

namespace {

// 0.00005 is written as 5e-05 and the double 1e15 as 1e+15, while 123456 stays plain.
constexpr double kLeastPlain = 1e-4, kBeyondPlainDoubles = 1e15, kBeyondPlainReals = 1e8;
constexpr size_t kLongestEscape = 6, kFirstRoom = 256;

// The shortest text that reads back as the same number. Large and small ones get an exponent.
template <typename Number>
char* writeFloating(char* out, Number value, double beyondPlain) {
    // JSON knows neither infinity nor NaN. Returning `out` unmoved makes WriteValue write null.
    if (!std::isfinite(value))
        return out;
    const double size = std::fabs(value);
    const bool isPlain = size == 0 || (size >= kLeastPlain && size < beyondPlain);
    const auto form = isPlain ? std::chars_format::fixed : std::chars_format::scientific;
    return std::to_chars(out, out + kNumberTextSize, value, form).ptr;
}

// Writes nothing for values of other types.
char* writeNumber(char* out, const RFValueView& value) {
    switch (value.type) {
    case RFValueType::number:
        return writeFloating(out, value.number, kBeyondPlainDoubles);
    case RFValueType::real:
        return writeFloating(out, value.real, kBeyondPlainReals);
    case RFValueType::decimal:
        return out + value.decimal.write(out);
    case RFValueType::longInteger:
        return std::to_chars(out, out + kNumberTextSize, value.longInteger).ptr;
    case RFValueType::unsignedLong:
        return std::to_chars(out, out + kNumberTextSize, value.unsignedLong).ptr;
    default:
        return out;
    }
}

} // namespace

void CJsonSaxGenerator::WriteString(std::u16string_view text) {
    separate(text.size() + 2);
    put(u'"');
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] >= u' ' && text[i] != u'"' && text[i] != u'\\') {
            put(text[i]);
            continue;
        }
        // Room for the longest escape, the rest of the text and the closing quote: at i = 3 of 10
        // characters, 6 + 6 + 1 = 13 units.
        reserve(kLongestEscape + text.size() - i);
        putEscaped(text[i]);
    }
    put(u'"');
}

void CJsonSaxGenerator::putEscaped(char16_t unit) {
    constexpr std::u16string_view kNamed = u"\b\t\n\f\r\"\\", kNames = u"btnfr\"\\", kDigits = u"0123456789ABCDEF";
    put(u'\\');
    if (const size_t named = kNamed.find(unit); named != kNamed.npos)
        return put(kNames[named]);
    // Only units below 32 get this far, so two digits are enough: 31 ends in 1F.
    for (const char16_t part : {u'u', u'0', u'0', kDigits[unit / 16], kDigits[unit % 16]})
        put(part);
}

void CJsonSaxGenerator::WriteValue(const RFValueView& value) {
    if (!value.isNull() && value.type == RFValueType::string)
        return WriteString(value.text);
    if (!value.isNull() && rfIsDateTime(value.type))
        return writeDateTime(value.dateTime);
    char digits[kNumberTextSize];
    char* const end = value.isNull() ? digits : writeNumber(digits, value);
    if (end == digits)
        return WriteRaw(u"null");
    separate(kNumberTextSize);
    m_end = std::copy(digits, end, m_end);
}

void CJsonSaxGenerator::writeDateTime(const RFDateTime& value) {
    separate(kMomentTextSize + 2);
    put(u'"');
    m_end += rfWriteMoment(m_end, value.isNull() ? RFDateTime::time(0, 0, 0) : value);
    put(u'"');
}

const char16_t* CJsonSaxGenerator::GetText() {
    // Gives even an empty text its memory, so the result is not null. m_end stays before the zero,
    // and the next token overwrites it.
    reserve(1);
    *m_end = u'\0';
    return m_text.get();
}

void CJsonSaxGenerator::Reset() {
    m_text.reset();
    m_end = m_limit = nullptr;
}

void CJsonSaxGenerator::grow(size_t units) {
    // At least doubles a long text, so many short tokens cause few moves: with 10 units asked for,
    // 100 grow to 356 and 1000 to 2000.
    const size_t length = size_t(m_end - m_text.get()), room = length + std::max({units, length, kFirstRoom});
    auto* text = static_cast<char16_t*>(std::realloc(m_text.get(), room * sizeof(char16_t)));
    if (!text)
        throw std::bad_alloc();
    cvPreferLargePages(text, room * sizeof(char16_t));
    // After realloc the old pointer is no longer ours to free, so the owner lets go of it first.
    // Had realloc failed, m_text would still own the old block.
    std::ignore = m_text.release();
    m_text.reset(text);
    m_end = text + length;
    m_limit = text + room;
}
