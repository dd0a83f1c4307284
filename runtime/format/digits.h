// A number taken apart into its digits, so that it can be rounded and written by any pattern.
#pragma once

#include "runtime/value/value.h"

class ShrDigits {
public:
    // The shortest digits that name the number: 1.005 is 1005, whatever binary fraction stands behind it.
    explicit ShrDigits(const RFValueView& number);

    bool isNegative() const { return m_isNegative; }
    // Decimals mean every digit; of a double or real the last ones are chance.
    bool isExact() const { return m_isExact; }
    bool isZero() const { return m_count == 0; }
    // How many digits there are altogether, and how many of them before the point (below 0: zeros behind the point).
    int count() const { return m_count; }
    int whole() const { return m_whole; }
    // The digit at a place: 0 for ones, 1 for tens, -1 for tenths.
    char at(int place) const {
        int index = m_whole - 1 - place;
        return index >= 0 && index < m_count ? m_digits[index] : '0';
    }

    void shift(int places) { m_whole += places; }
    // Half away from zero.
    void roundTo(int digitsBehindPoint);

private:
    static constexpr int kMaxDigits = 40;

    void read(const char* text, size_t length);

    char m_digits[kMaxDigits];
    int m_count = 0;
    int m_whole = 0;
    bool m_isNegative = false;
    bool m_isExact = false;
};
