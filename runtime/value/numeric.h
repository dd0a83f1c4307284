// A number while it is calculated with.
#pragma once

#include "runtime/value/value.h"

// Exact as long as it can be: whole numbers, written ones and decimals are calculated as decimals. Where another double
// takes part, or where digits do not fit, the result is a double.
class RFNumeric {
public:
    RFNumeric() : m_number(kNullNumber) {} // null
    RFNumeric(const RFDecimal& decimal);
    static RFNumeric of(double number); // what is no number is null
    static RFNumeric of(const RFValueView& value);
    static RFNumeric ofInteger(int64_t value) { return {value, 0}; }
    static RFNumeric ofText(std::u16string_view text); // with "." as the point

    bool isNull() const { return m_kind == Kind::null; }
    bool isExact() const { return m_kind == Kind::small || m_kind == Kind::decimal; }
    bool isNegative() const;

    double toDouble() const;
    RFDecimal toDecimal() const;
    RFValueView view() const; // a decimal, or else a number

    // Without what calculations leave behind the last digit that counts: 1 / 3 * 3 is 1, and so is 0.1 * 10.
    RFNumeric settled() const;
    RFNumeric negated() const;

    // Null operands and division by zero give null.
    friend RFNumeric operator+(const RFNumeric& a, const RFNumeric& b) {
        int64_t sum = 0;
        const bool isQuick = a.isLike(b) && !__builtin_add_overflow(a.m_units, b.m_units, &sum);
        return isQuick ? RFNumeric(sum, a.m_places) : add(a, b);
    }
    friend RFNumeric operator-(const RFNumeric& a, const RFNumeric& b) { return a + b.negated(); }
    friend RFNumeric operator*(const RFNumeric& a, const RFNumeric& b) {
        int64_t product = 0;
        const bool isQuick = a.m_kind == Kind::small && b.m_kind == Kind::small && a.m_places + b.m_places <= kPlaces &&
                             !__builtin_mul_overflow(a.m_units, b.m_units, &product);
        return isQuick ? RFNumeric(product, uint8_t(a.m_places + b.m_places)) : multiply(a, b);
    }
    friend RFNumeric operator/(const RFNumeric&, const RFNumeric&);
    static RFNumeric remainder(const RFNumeric&, const RFNumeric&);

    // -1, 0 or 1, null first. Numbers that differ behind the last digit that counts are the same.
    static int compare(const RFNumeric& a, const RFNumeric& b) {
        return a.isLike(b) ? (a.m_units > b.m_units) - (a.m_units < b.m_units) : compareAny(a, b);
    }
    // The same for sorting: the last digit decides.
    static int compareAllDigits(const RFNumeric&, const RFNumeric&);

private:
    // Most numbers are small: so many hundredths, which one instruction adds up.
    enum class Kind : uint8_t { null, small, decimal, approximate };
    // Digits of a decimal behind the point that count. Those behind them are where divisions were cut off.
    static constexpr int kPlaces = 18;

    RFNumeric(int64_t units, uint8_t places) : m_kind(Kind::small), m_places(places), m_units(units) {}
    bool isLike(const RFNumeric& other) const {
        return m_kind == Kind::small && other.m_kind == Kind::small && m_places == other.m_places;
    }
    static RFNumeric add(const RFNumeric&, const RFNumeric&);
    static RFNumeric multiply(const RFNumeric&, const RFNumeric&);
    static int compareAny(const RFNumeric&, const RFNumeric&);

    Kind m_kind = Kind::null;
    uint8_t m_places = 0; // of a small one
    union {
        double m_number;
        int64_t m_units;
        RFDecimal m_decimal;
    };
};
