#include "runtime/value/datetime_text.h"

#include "runtime/text/text.h"

namespace {

void appendNumber(std::u16string& text, int number, int digits) {
    size_t end = text.size() + size_t(digits);
    text.resize(end, u'0');
    for (; number > 0 && digits > 0; number /= 10, --digits)
        text[--end] = char16_t(u'0' + number % 10);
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
    void expect(char16_t c) { m_isSound = accept(c) && m_isSound; }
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
        int value = 0, weight = 100'000;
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

bool beginsWithDate(std::u16string_view text) {
    size_t digits = text.find_first_not_of(u"0123456789");
    return digits == 4 && text[digits] == u'-';
}

} // namespace

std::u16string rfDateTimeText(const RFDateTime& value) {
    std::u16string text;
    if (value.hasDate()) {
        appendNumber(text, value.year(), 4);
        text += u'-';
        appendNumber(text, value.month + 1, 2);
        text += u'-';
        appendNumber(text, value.day, 2);
    }
    if (!value.hasTime())
        return text;
    if (value.hasDate())
        text += u' ';
    appendNumber(text, value.hour, 2);
    text += u':';
    appendNumber(text, value.minute, 2);
    text += u':';
    appendNumber(text, value.second, 2);
    if (value.microseconds != 0) {
        text += u'.';
        appendNumber(text, value.microseconds, 6);
    }
    return text;
}

std::optional<RFDateTime> rfReadDateTime(std::u16string_view text) {
    Reader reader(ShrTrim(text));
    std::optional<RFDateTime> date = RFDateTime();
    if (beginsWithDate(ShrTrim(text))) {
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
    int second = reader.accept(u':') ? reader.number(2, 2) : 0;
    int microseconds = reader.accept(u'.') || reader.accept(u':') ? reader.microseconds() : 0;
    auto time = RFDateTime::checkedTime(hour, minute, second, microseconds);
    if (!time || !reader.isSound() || !reader.isAtEnd())
        return std::nullopt;
    return date->withTimeOf(*time);
}
