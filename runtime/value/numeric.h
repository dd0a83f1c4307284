// A number while it is calculated with.
#pragma once

#include "runtime/value/value.h"

// Exact as long as it can be: whole numbers, written ones and decimals are calculated as decimals. Where another double
// takes part, or where digits do not fit, the result is a double.
class RFNumeric {
public:
    RFNumeric() : m_number(kNullNumber) {} // null
    RFNumeric(const RFDecimal& decimal) : m_kind(decimal.isNull() ? Kind::null : Kind::exact), m_decimal(decimal) {}
    static RFNumeric of(double number); // what is no number is null
    static RFNumeric of(const RFValueView& value);
    static RFNumeric ofText(std::u16string_view text); // with "." as the point

    bool isNull() const { return m_kind == Kind::null; }
    bool isExact() const { return m_kind == Kind::exact; }
    bool isNegative() const { return isExact() ? m_decimal.isNegative() : m_number < 0; }

    double toDouble() const { return isExact() ? m_decimal.toDouble() : m_number; }
    RFDecimal toDecimal() const { return isExact() ? m_decimal : RFDecimal::fromDouble(m_number); }
    RFValueView view() const; // a decimal, or else a number

    // Without what calculations leave behind the last digit that counts: 1 / 3 * 3 is 1, and so is 0.1 * 10.
    RFNumeric settled() const;
    RFNumeric negated() const { return isExact() ? RFNumeric(m_decimal.negated()) : of(-m_number); }

    // Null operands and division by zero give null.
    friend RFNumeric operator+(const RFNumeric&, const RFNumeric&);
    friend RFNumeric operator-(const RFNumeric& a, const RFNumeric& b) { return a + b.negated(); }
    friend RFNumeric operator*(const RFNumeric&, const RFNumeric&);
    friend RFNumeric operator/(const RFNumeric&, const RFNumeric&);
    static RFNumeric remainder(const RFNumeric&, const RFNumeric&);

    // -1, 0 or 1, null first. Numbers that differ behind the last digit that counts are the same.
    static int compare(const RFNumeric&, const RFNumeric&);
    // The same for sorting: the last digit decides.
    static int compareAllDigits(const RFNumeric&, const RFNumeric&);

private:
    enum class Kind : uint8_t { null, exact, approximate };

    Kind m_kind = Kind::null;
    union {
        double m_number;
        RFDecimal m_decimal;
    };
};
