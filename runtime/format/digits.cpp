/*
 * Turns a number into decimal text and keeps its digits and the position of the point, so that
 * rounding works on the digits people read. The constructor hands the text to read(), and
 * roundTo() later cuts the digits in place. Both leave no zeros at the end and give a zero no
 * digits and an m_whole of 0; number formats rely on that.
 */
#include "runtime/format/digits.h"

#include "runtime/value/number_text.h"

#include <algorithm>
#include <charconv>

ShrDigits::ShrDigits(const RFValueView& number) : m_isExact(number.type == RFValueType::decimal) {
    char text[std::max<size_t>(kNumberTextSize, kDecimalTextSize)];
    char* end = text;
    if (number.type == RFValueType::decimal)
        end = text + number.decimal.write(text);
    else if (number.type == RFValueType::real)
        end = std::to_chars(text, std::end(text), number.real, std::chars_format::scientific).ptr;
    else
        end = std::to_chars(text, std::end(text), number.asNumber(), std::chars_format::scientific).ptr;
    read(text, size_t(end - text));
}

void ShrDigits::read(const char* text, size_t length) {
    const char* end = text + length;
    if (text != end && *text == '-') {
        m_isNegative = true;
        ++text;
    }
    bool isBehindPoint = false;
    for (; text != end && *text != 'e'; ++text) {
        if (*text == '.') {
            isBehindPoint = true;
            continue;
        }
        // Zeros in front are no digits of the number.
        if (m_count > 0 || *text != '0') {
            // Digits past kMaxDigits are dropped, yet m_whole still counts them, so the magnitude
            // stays right.
            if (m_count < kMaxDigits)
                m_digits[m_count++] = *text;
            m_whole += !isBehindPoint;
        } else {
            // 0.00123 becomes the digits 123 with m_whole -2.
            m_whole -= isBehindPoint;
        }
    }
    if (text != end) {
        int exponent = 0;
        // std::from_chars accepts a minus but no plus.
        const char* digits = text[1] == '+' ? text + 2 : text + 1;
        std::from_chars(digits, end, exponent);
        m_whole += exponent;
    }
    while (m_count > 0 && m_digits[m_count - 1] == '0')
        --m_count;
    if (m_count == 0)
        m_whole = 0;
}

void ShrDigits::roundTo(int digitsBehindPoint) {
    int kept = m_whole + digitsBehindPoint;
    if (kept >= m_count)
        return;
    bool roundsUp = kept >= 0 && m_digits[kept] >= '5';
    m_count = std::max(kept, 0);
    if (roundsUp) {
        while (m_count > 0 && m_digits[m_count - 1] == '9')
            --m_count;
        if (m_count > 0) {
            ++m_digits[m_count - 1];
        } else {
            m_digits[m_count++] = '1';
            // No kept digit could take the carry: 9.99 to one place becomes 1 with m_whole 2, thus
            // 10; 0.006 to two places becomes 1 with m_whole -1, thus 0.01.
            m_whole = kept > 0 ? m_whole + 1 : 1 - digitsBehindPoint;
        }
    }
    while (m_count > 0 && m_digits[m_count - 1] == '0')
        --m_count;
    if (m_count == 0)
        m_whole = 0;
}
