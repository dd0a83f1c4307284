// Exact decimal numbers: what money and keys are stored in.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

inline constexpr size_t kDecimalTextSize = 40;

// Up to 33 digits, 30 of them behind the point.
// Sixteen bytes that also travel in change blobs and host records. Byte 14 holds the flags (bit 0x02: null),
// and a zero ends in the bytes 00 02.
class RFDecimal {
public:
    RFDecimal() = default; // zero
    static RFDecimal null();
    static RFDecimal fromInteger(int64_t value, int scale = 0); // so many digits of it stand behind the point
    static RFDecimal fromUnsigned(uint64_t value);
    // Null for a number that is no number or does not fit.
    static RFDecimal fromDouble(double value);
    // Reads the whole text. Digits behind the point that do not fit are rounded away.
    static RFDecimal fromText(std::u16string_view text, char16_t decimalPoint = u'.');
    static RFDecimal fromText(std::string_view text);

    bool isNull() const { return (bytes[14] & 0x02) != 0; }
    bool isWellFormed() const; // for bytes from outside: digits and scale are within the limits
    bool isZero() const;
    bool isNegative() const;
    int scale() const;                    // digits behind the point
    std::optional<int64_t> units() const; // all digits without the point; nothing when they are too many

    // Null counts as the evaluators' null number.
    double toDouble() const;
    std::optional<int64_t> toInteger() const; // cut towards zero; nothing when null or too large
    std::u16string toText() const;            // shortest exact text, "." as the point; empty when null
    // The same into a buffer of kDecimalTextSize characters; gives their count.
    size_t write(char* out) const;

    RFDecimal rounded(int digitsBehindPoint) const; // half away from zero
    RFDecimal truncated(int digitsBehindPoint) const;
    RFDecimal negated() const;

    // Null operands, overflow and division by zero give null.
    friend RFDecimal operator+(const RFDecimal&, const RFDecimal&);
    friend RFDecimal operator-(const RFDecimal&, const RFDecimal&);
    friend RFDecimal operator*(const RFDecimal&, const RFDecimal&);
    friend RFDecimal operator/(const RFDecimal&, const RFDecimal&);
    static RFDecimal remainder(const RFDecimal&, const RFDecimal&);

    // -1, 0 or 1 by value; null sorts first.
    static int compare(const RFDecimal&, const RFDecimal&);
    friend bool operator==(const RFDecimal& a, const RFDecimal& b) { return compare(a, b) == 0; }

    uint8_t bytes[16] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2};
};
static_assert(sizeof(RFDecimal) == 16);
