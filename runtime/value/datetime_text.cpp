/*
 * Turns date-time values into text of fixed-width parts and back. The writers build on one
 * another: rfWriteMoment calls rfWriteDateTime and puts the zone behind it, and the functions that
 * return strings run them on stack buffers. Reading goes through a Reader that consumes the text
 * from its front. A step that fails only clears a flag and parsing runs on, so the flag has to be
 * checked before a result is given out.
 */
#include "runtime/value/datetime_text.h"

#include "runtime/text/text.h"

#include <algorithm>
#include <cstdlib>

namespace {

template <int Digits>
char16_t* writeNumber(char16_t* out, int number) {
    // A negative number is written as 0. The digits are filled in from the last place, which gives
    // leading zeros: 7 in two digits is "07". Digits beyond the width are lost.
    auto rest = unsigned(std::max(number, 0));
    for (int place = Digits; place-- > 0; rest /= 10)
        out[place] = char16_t(u'0' + rest % 10);
    return out + Digits;
}

char16_t* writePart(char16_t* out, char16_t separator, int number) {
    *out = separator;
    return writeNumber<2>(out + 1, number);
}

// Reads from the front of a text and remembers whether all went well.
class Reader {
public:
    explicit Reader(std::u16string_view text) : m_text(text) {}

    bool isAtEnd() const { return m_text.empty(); }
    bool accept(char16_t c) {
        if (!m_text.starts_with(c))
            return false;
        m_text.remove_prefix(1);
        return true;
    }
    // accept stands first so that the character is consumed even when an earlier step has failed.
    void expect(char16_t c) { m_isSound = accept(c) && m_isSound; }
    // Stops at maxDigits even if more digits follow: from "2024" with at most two it takes 20 and
    // leaves "24" to trip the next step.
    int number(size_t minDigits, size_t maxDigits) {
        int value = 0;
        size_t digits = 0;
        while (digits < maxDigits && digits < m_text.size() && m_text[digits] >= u'0' && m_text[digits] <= u'9')
            value = value * 10 + (m_text[digits++] - u'0');
        m_text.remove_prefix(digits);
        m_isSound = m_isSound && digits >= minDigits;
        return value;
    }
    // Up to six digits count, more are passed over.
    int microseconds() {
        // The first digit is worth 100000, so "5" gives 500000 and "000123" gives 123. After six
        // digits the weight is 0.
        int value = 0, weight = 100'000;
        // Only an empty rest fails here. A character that is no digit stays in the text, where
        // rfReadDateTime's check for the end finds it.
        m_isSound = m_isSound && !m_text.empty();
        for (; !m_text.empty() && m_text[0] >= u'0' && m_text[0] <= u'9'; weight /= 10, m_text.remove_prefix(1))
            value += (m_text[0] - u'0') * weight;
        return value;
    }
    void skipBlanks() {
        while (accept(u' '))
            ;
    }
    bool isSound() const { return m_isSound; }

private:
    std::u16string_view m_text;
    bool m_isSound = true;
};

// Four digits and a "-" settle it, since a time has at most two digits before its ":".
bool beginsWithDate(std::u16string_view text) {
    return text.size() > 4 && text[4] == u'-' &&
           std::all_of(text.begin(), text.begin() + 4, [](char16_t c) { return c >= u'0' && c <= u'9'; });
}

} // namespace

size_t rfWriteDateTime(char16_t* out, const RFDateTime& value) {
    char16_t* end = out;
    // The value counts months from 0, hence the one added: 0 is written as "01".
    if (value.hasDate())
        end = writePart(writePart(writeNumber<4>(end, value.year()), u'-', value.month + 1), u'-', value.day);
    if (!value.hasTime())
        return size_t(end - out);
    if (value.hasDate())
        *end++ = u' ';
    end = writePart(writePart(writeNumber<2>(end, value.hour), u':', value.minute), u':', value.second);
    if (value.microseconds != 0) {
        *end++ = u'.';
        end = writeNumber<6>(end, value.microseconds);
    }
    return size_t(end - out);
}

size_t rfWriteMoment(char16_t* out, const RFDateTime& value) {
    char16_t* end = out + rfWriteDateTime(out, value);
    const std::optional<int> offset = value.offset();
    if (!offset)
        return size_t(end - out);
    const int minutes = std::abs(*offset) / 60;
    end = writePart(writePart(end, *offset < 0 ? u'-' : u'+', minutes / 60), u':', minutes % 60);
    return size_t(end - out);
}

std::u16string rfZoneText(const RFDateTime& value) {
    char16_t text[kMomentTextSize];
    // Date and time are written twice to the same place; what the second call puts behind the
    // first count is the zone.
    const size_t begin = rfWriteDateTime(text, value);
    return {text + begin, rfWriteMoment(text, value) - begin};
}

std::u16string rfDateTimeText(const RFDateTime& value) {
    char16_t text[kDateTimeTextSize];
    return {text, rfWriteDateTime(text, value)};
}

std::optional<RFDateTime> rfReadDateTime(std::u16string_view text) {
    text = ShrTrim(text);
    Reader reader(text);
    // When the text holds a time alone, the time is set on this empty value.
    std::optional<RFDateTime> date = RFDateTime();
    if (beginsWithDate(text)) {
        int year = reader.number(4, 4);
        reader.expect(u'-');
        int month = reader.number(1, 2);
        reader.expect(u'-');
        int day = reader.number(1, 2);
        date = RFDateTime::checkedDate(year, month, day);
        if (!date || !reader.isSound())
            return std::nullopt;
        if (reader.isAtEnd())
            return date;
        if (!reader.accept(u'T'))
            reader.expect(u' ');
        reader.skipBlanks();
    }
    int hour = reader.number(1, 2);
    reader.expect(u':');
    int minute = reader.number(2, 2);
    // Seconds may be left out, and a fraction can follow the minutes directly: "10:20.5" is half a
    // second past 10:20.
    int second = reader.accept(u':') ? reader.number(2, 2) : 0;
    int microseconds = reader.accept(u'.') || reader.accept(u':') ? reader.microseconds() : 0;
    auto time = RFDateTime::checkedTime(hour, minute, second, microseconds);
    if (!time || !reader.isSound() || !reader.isAtEnd())
        return std::nullopt;
    return date->withTimeOf(*time);
}

std::u16string rfFormatIsoDate(const RFDateTime& value) {
    return rfFormatIsoDateTime(value.dateOnly(), false);
}

std::u16string rfFormatIsoDateTime(const RFDateTime& value, bool withT) {
    std::u16string text = value.hasDate() ? rfDateTimeText(value) + rfZoneText(value) : u"";
    // The only blank is the one between date and time, so replacing all of them is enough.
    if (withT)
        std::ranges::replace(text, u' ', u'T');
    return text;
}
