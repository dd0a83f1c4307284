/*
 * Does exact arithmetic on decimals that are kept as an unsigned magnitude, a scale and a sign in
 * sixteen bytes. An operation unpacks its operands into Parts, works on 128-bit integers and hands
 * the result to pack, which rounds it to the limits or gives null. Operators test for null
 * themselves, because unpack does not carry the null bit. Intermediate values may pass 33 digits
 * but must stay below 2^128; only multiplication needs a wider form. Conversions from and to
 * double use integers where these are exact, and text otherwise.
 */
#include "runtime/value/decimal.h"

#include "runtime/value/number_text.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cfloat>
#include <cmath>
#include <cstring>
#include <limits>

// unpack and pack copy the magnitude as it lies in memory, which puts its lowest byte first only
// on a little-endian machine.
static_assert(std::endian::native == std::endian::little);

namespace {

// The magnitude fills the first 14 bytes, lowest byte first.
using Magnitude = unsigned __int128;
constexpr size_t kMagnitudeBytes = 14;
// 10^33 is less than 2^112, so a magnitude of 33 digits fits into the 14 bytes.
constexpr int kMaxDigits = 33;
constexpr int kMaxScale = 30;

constexpr size_t kFlagByte = 14;
constexpr uint8_t kNegative = 0x01, kNull = 0x02;
// The scale sits above the two flag bits: -1.25 has the magnitude 125 and the flag byte 2 << 2 | 1
// = 9.
constexpr int kScaleShift = 2;

constexpr auto kPowers = [] {
    std::array<Magnitude, kMaxDigits + 1> powers{1};
    for (int i = 1; i <= kMaxDigits; ++i)
        powers[i] = powers[i - 1] * 10;
    return powers;
}();
constexpr Magnitude kLimit = kPowers[kMaxDigits]; // the first magnitude that does not fit

// The powers of ten that a double holds exactly.
constexpr auto kExactPowers = [] {
    // The last entry is 10^22: 5^22 still fits into the 53 bits of a double's mantissa, 5^23 does
    // not.
    std::array<double, 23> powers{};
    for (size_t i = 0; i < powers.size(); ++i)
        powers[i] = double(kPowers[i]);
    return powers;
}();

struct Parts {
    Magnitude magnitude = 0;
    int scale = 0;
    bool isNegative = false;
};

Parts unpack(const RFDecimal& decimal) {
    Parts parts;
    std::memcpy(&parts.magnitude, decimal.bytes, kMagnitudeBytes);
    parts.scale = decimal.scale();
    parts.isNegative = decimal.isNegative();
    return parts;
}

// Drops digits from the end, half away from zero.
Magnitude withoutDigits(Magnitude magnitude, int digits) {
    if (digits <= 0)
        return magnitude;
    // A magnitude of 33 digits is less than half of 10^34 and so rounds to 0. This also keeps the
    // index inside kPowers.
    if (digits > kMaxDigits)
        return 0;
    Magnitude unit = kPowers[digits];
    // For 1250 without two digits: 12, and the rest 50 reaches half of 100, so 13.
    return magnitude / unit + (magnitude % unit >= unit / 2 ? 1 : 0);
}

// Null when the digits before the point do not fit; digits behind it are rounded to what fits.
RFDecimal pack(Parts parts) {
    // Rounding up can give 10^33 again, so the test is repeated. Each pass lowers the scale, and
    // at scale 0 a magnitude that is still too large ends as null.
    while (parts.magnitude >= kLimit || parts.scale > kMaxScale) {
        if (parts.scale <= 0)
            return RFDecimal::null();
        int excess = std::max(1, parts.scale - kMaxScale);
        parts.magnitude = withoutDigits(parts.magnitude, excess);
        parts.scale -= excess;
    }
    RFDecimal decimal;
    // Zero loses its sign and scale here. compare looks at the signs first and would otherwise put
    // a negative zero below zero.
    if (parts.magnitude == 0)
        return decimal;
    std::memcpy(decimal.bytes, &parts.magnitude, kMagnitudeBytes);
    decimal.bytes[kFlagByte] = uint8_t(parts.scale << kScaleShift | (parts.isNegative ? kNegative : 0));
    return decimal;
}

// How many digits can be put behind the magnitude before it stops to fit.
int freeDigits(Magnitude magnitude) {
    // The index of the first larger power is the number of digits: for 123 that is 1000 at index
    // 3, which leaves 30. Zero leaves all 33.
    return kMaxDigits - int(std::ranges::upper_bound(kPowers, magnitude) - kPowers.begin());
}

// Gives both the same scale. When no room is left for more digits, the finer one is rounded.
void align(Parts& a, Parts& b) {
    Parts& coarse = a.scale < b.scale ? a : b;
    Parts& fine = a.scale < b.scale ? b : a;
    int gap = fine.scale - coarse.scale;
    if (gap == 0)
        return;
    // For 1.5 and 0.25 the gap is 1, and 15 becomes 150 at scale 2. The plain comparison spares
    // the search in freeDigits whenever the whole gap fits.
    const bool fits = coarse.magnitude < kPowers[kMaxDigits - gap];
    int widened = fits ? gap : std::min(gap, freeDigits(coarse.magnitude));
    coarse.magnitude *= kPowers[widened];
    fine.magnitude = withoutDigits(fine.magnitude, gap - widened);
    coarse.scale = fine.scale = coarse.scale + widened;
}

// The product of two magnitudes, in 64-bit limbs from the lowest.
using Product = std::array<uint64_t, 4>;

Product multiply(Magnitude a, Magnitude b) {
    uint64_t x[2] = {uint64_t(a), uint64_t(a >> 64)}, y[2] = {uint64_t(b), uint64_t(b >> 64)};
    Product product{};
    for (int i = 0; i < 2; ++i) {
        Magnitude carry = 0;
        for (int j = 0; j < 2; ++j) {
            // This cannot overflow: the largest product of two limbs plus two more full limbs is
            // exactly 2^128 - 1.
            carry += Magnitude(x[i]) * y[j] + product[i + j];
            product[i + j] = uint64_t(carry);
            carry >>= 64;
        }
        product[i + 2] = uint64_t(carry);
    }
    return product;
}

// Long division by ten from the highest limb down. The rest stays below 10, so each partial
// quotient fits into its limb.
int takeLastDigit(Product& product) {
    Magnitude rest = 0;
    for (int i = 3; i >= 0; --i) {
        rest = rest << 64 | product[i];
        product[i] = uint64_t(rest / 10);
        rest %= 10;
    }
    return int(rest);
}

template <typename Unsigned>
char* writeDigits(char* out, Unsigned magnitude, int scale) {
    for (; scale > 0 && magnitude % 10 == 0; --scale)
        magnitude /= 10;
    char digits[kDecimalTextSize];
    int count = 0;
    // Running on while count <= scale puts zeros in front, at least one before the point: 5 at
    // scale 2 gives "0.05", and zero gives "0".
    for (; magnitude != 0 || count <= scale; magnitude /= 10)
        digits[count++] = char('0' + int(magnitude % 10));
    while (count > 0) {
        if (count == scale)
            *out++ = '.';
        *out++ = digits[--count];
    }
    return out;
}

bool isNullOperation(const RFDecimal& a, const RFDecimal& b) {
    return a.isNull() || b.isNull();
}

} // namespace

RFDecimal RFDecimal::null() {
    RFDecimal decimal;
    decimal.bytes[kFlagByte] = kNull;
    return decimal;
}

RFDecimal RFDecimal::fromInteger(int64_t value, int scale) {
    // Negating in unsigned arithmetic also works for the smallest int64_t, whose positive
    // counterpart does not exist as a signed number.
    return pack({value < 0 ? uint64_t(0) - uint64_t(value) : uint64_t(value), scale, value < 0});
}

RFDecimal RFDecimal::fromUnsigned(uint64_t value) {
    return pack({value, 0, false});
}

RFDecimal RFDecimal::fromDouble(double value) {
    if (value == DBL_MAX || !std::isfinite(value))
        return null();
    // Amounts of money need no text in between: their hundredths are whole.
    const double hundredths = std::nearbyint(value * 100);
    // Below 1e15 the hundredths are exact integers, and the division proves that they stand for
    // this very double. 12.5 gives 1250, which is then cut to 125 at scale 1.
    if (std::fabs(hundredths) < 1e15 && hundredths / 100 == value) {
        auto magnitude = uint64_t(std::fabs(hundredths));
        int scale = 2;
        for (; scale > 0 && magnitude % 10 == 0; --scale)
            magnitude /= 10;
        return pack({magnitude, scale, value < 0});
    }
    char text[kNumberTextSize];
    return fromText(std::string_view(text, rfWriteNumber(text, value)));
}

RFDecimal RFDecimal::fromText(std::string_view text) {
    Parts parts;
    size_t i = 0;
    auto isDigitAt = [&](size_t at) { return at < text.size() && text[at] >= '0' && text[at] <= '9'; };
    if (i < text.size() && (text[i] == '-' || text[i] == '+'))
        parts.isNegative = text[i++] == '-';

    // Digits that do not fit any more: the first of them rounds, those before the point count as zeros.
    int dropped = 0, firstDropped = 0;
    bool hasDigits = false, isBehindPoint = false;
    for (; isDigitAt(i) || (!isBehindPoint && i < text.size() && text[i] == '.'); ++i) {
        if (text[i] == '.') {
            isBehindPoint = true;
            continue;
        }
        hasDigits = true;
        int digit = text[i] - '0';
        // Once one digit has been dropped all later ones are too, even a zero that would fit, or
        // the places would shift.
        if (dropped == 0 && parts.magnitude * 10 + digit < kLimit) {
            parts.magnitude = parts.magnitude * 10 + digit;
            parts.scale += isBehindPoint;
            continue;
        }
        if (dropped++ == 0)
            firstDropped = digit;
        // A dropped digit before the point leaves the magnitude ten times too small, which a
        // negative scale records. A negative exponent can still make up for it.
        parts.scale -= !isBehindPoint;
    }
    if (!hasDigits)
        return null();
    if (firstDropped >= 5)
        ++parts.magnitude;

    if (i < text.size() && (text[i] == 'e' || text[i] == 'E')) {
        ++i;
        bool isNegativeExponent = i < text.size() && text[i] == '-';
        if (i < text.size() && (text[i] == '-' || text[i] == '+'))
            ++i;
        if (!isDigitAt(i))
            return null();
        int exponent = 0;
        // The cap keeps a long exponent from overflowing an int and is still far beyond any scale
        // that fits.
        for (; isDigitAt(i); ++i)
            exponent = std::min(exponent * 10 + (text[i] - '0'), 10'000);
        parts.scale += isNegativeExponent ? exponent : -exponent;
    }
    if (i != text.size())
        return null();

    if (parts.magnitude == 0)
        return {};
    // "1e5" arrives with scale -5 and becomes 100000 at scale 0. pack must not see a negative
    // scale, as the flag byte has no room for its sign.
    if (parts.scale < 0) {
        if (-parts.scale > freeDigits(parts.magnitude))
            return null();
        parts.magnitude *= kPowers[-parts.scale];
        parts.scale = 0;
    }
    return pack(parts);
}

RFDecimal RFDecimal::fromText(std::u16string_view text, char16_t decimalPoint) {
    // Short plain numbers skip the copy into narrow text. Nothing from rfPlainNumber only means
    // that the slower way has to decide.
    if (const std::optional<RFPlainNumber> number = rfPlainNumber(text, decimalPoint))
        return fromInteger(number->units, number->scale);
    std::string plain;
    return rfPlainNumberText(text, decimalPoint, plain) ? fromText(plain) : null();
}

bool RFDecimal::isWellFormed() const {
    // Looks at the raw scale bits, because scale() would hide a value above the limit.
    return isNull() || (unpack(*this).magnitude < kLimit && bytes[kFlagByte] >> kScaleShift <= kMaxScale);
}

bool RFDecimal::isZero() const {
    return !isNull() && unpack(*this).magnitude == 0;
}

bool RFDecimal::isNegative() const {
    return (bytes[kFlagByte] & kNegative) != 0;
}

int RFDecimal::scale() const {
    // The clamp keeps indexes into kPowers in range even for bytes that are not well formed.
    return std::min(bytes[kFlagByte] >> kScaleShift, kMaxScale);
}

std::optional<int64_t> RFDecimal::units() const {
    const Parts parts = unpack(*this);
    if (isNull() || parts.magnitude > Magnitude(std::numeric_limits<int64_t>::max()))
        return std::nullopt;
    return parts.isNegative ? -int64_t(parts.magnitude) : int64_t(parts.magnitude);
}

double RFDecimal::toDouble() const {
    if (isNull())
        return DBL_MAX;
    // Up to 2^53 and 10^22 both are exact, so one division rounds correctly.
    uint64_t low, high = 0;
    std::memcpy(&low, bytes, sizeof(low));
    std::memcpy(&high, bytes + sizeof(low), kMagnitudeBytes - sizeof(low));
    size_t digits = size_t(scale());
    if (high == 0 && low >> DBL_MANT_DIG == 0 && digits < kExactPowers.size()) {
        double value = double(int64_t(low)) / kExactPowers[digits];
        return isNegative() ? -value : value;
    }
    char text[kDecimalTextSize];
    return rfReadNumber(std::string_view(text, write(text))).value_or(DBL_MAX);
}

std::optional<int64_t> RFDecimal::toInteger() const {
    if (isNull())
        return std::nullopt;
    Parts parts = unpack(truncated(0));
    // The negative side reaches one further, to -2^63. The subtraction from zero below is unsigned
    // for the same reason.
    Magnitude limit = Magnitude(std::numeric_limits<int64_t>::max()) + parts.isNegative;
    if (parts.magnitude > limit)
        return std::nullopt;
    return int64_t(parts.isNegative ? uint64_t(0) - uint64_t(parts.magnitude) : uint64_t(parts.magnitude));
}

size_t RFDecimal::write(char* out) const {
    if (isNull())
        return 0;
    const Parts parts = unpack(*this);
    char* digits = out;
    if (parts.isNegative)
        *digits++ = '-';
    // Dividing is much faster in 64 bits.
    const char* end = parts.magnitude <= UINT64_MAX ? writeDigits(digits, uint64_t(parts.magnitude), parts.scale)
                                                    : writeDigits(digits, parts.magnitude, parts.scale);
    return size_t(end - out);
}

std::u16string RFDecimal::toText() const {
    char text[kDecimalTextSize];
    return std::u16string(text, text + write(text));
}

RFDecimal RFDecimal::rounded(int digitsBehindPoint) const {
    Parts parts = unpack(*this);
    if (isNull() || digitsBehindPoint >= parts.scale)
        return *this;
    // Negative places round before the point: 1250 at -2 drops two digits to 13, which is
    // multiplied back to 1300. If that no longer fits, pack gives null.
    int dropped = parts.scale - std::max(digitsBehindPoint, -kMaxDigits);
    parts.magnitude = withoutDigits(parts.magnitude, dropped);
    parts.scale = std::max(digitsBehindPoint, 0);
    if (digitsBehindPoint < 0 && parts.magnitude != 0)
        parts.magnitude *= kPowers[std::min(-digitsBehindPoint, kMaxDigits)];
    return pack(parts);
}

RFDecimal RFDecimal::truncated(int digitsBehindPoint) const {
    Parts parts = unpack(*this);
    if (isNull() || digitsBehindPoint >= parts.scale)
        return *this;
    int dropped = parts.scale - std::max(digitsBehindPoint, -kMaxDigits);
    Magnitude unit = kPowers[std::min(dropped, kMaxDigits)];
    // Clearing the digits first leaves rounded only zeros to drop, so it cannot round up: 1.29 to
    // one place goes from 129 to 120 and then to 12.
    parts.magnitude -= parts.magnitude % unit;
    return pack(parts).rounded(std::max(digitsBehindPoint, 0));
}

RFDecimal RFDecimal::negated() const {
    RFDecimal decimal = *this;
    if (!isNull() && !isZero())
        decimal.bytes[kFlagByte] ^= kNegative;
    return decimal;
}

RFDecimal operator+(const RFDecimal& a, const RFDecimal& b) {
    if (isNullOperation(a, b))
        return RFDecimal::null();
    Parts x = unpack(a), y = unpack(b);
    align(x, y);
    // Both magnitudes are at most 10^33 after align, so the sum has ample room in 128 bits, and
    // pack rounds away a digit too many.
    if (x.isNegative == y.isNegative)
        return pack({x.magnitude + y.magnitude, x.scale, x.isNegative});
    bool isFirstLarger = x.magnitude >= y.magnitude;
    return pack({isFirstLarger ? x.magnitude - y.magnitude : y.magnitude - x.magnitude, x.scale,
                 isFirstLarger ? x.isNegative : y.isNegative});
}

RFDecimal operator-(const RFDecimal& a, const RFDecimal& b) {
    return a + b.negated();
}

RFDecimal operator*(const RFDecimal& a, const RFDecimal& b) {
    if (isNullOperation(a, b))
        return RFDecimal::null();
    Parts x = unpack(a), y = unpack(b);
    Product product = multiply(x.magnitude, y.magnitude);
    int scale = x.scale + y.scale, lastDropped = 0;
    auto low = [&] { return Magnitude(product[1]) << 64 | product[0]; };
    auto fits = [&] { return product[3] == 0 && product[2] == 0 && low() < kLimit; };
    // Digits go one by one until the product fits, but only the last one dropped decides the
    // rounding. Rounding at each step could carry a small rest upwards.
    while (scale > kMaxScale || (!fits() && scale > 0)) {
        lastDropped = takeLastDigit(product);
        --scale;
    }
    if (!fits())
        return RFDecimal::null();
    return pack({low() + (lastDropped >= 5), scale, x.isNegative != y.isNegative});
}

RFDecimal operator/(const RFDecimal& a, const RFDecimal& b) {
    if (isNullOperation(a, b) || b.isZero())
        return RFDecimal::null();
    Parts x = unpack(a), y = unpack(b);
    Magnitude quotient = x.magnitude / y.magnitude, rest = x.magnitude % y.magnitude;
    int scale = x.scale - y.scale;
    // Until nothing is left or no more digits fit. Money is shared out in a few digits, or goes on for ever.
    constexpr int kFewDigits = 4, kMoreThanFit = 5; // 128 bits hold five digits more than a decimal
    int done = 0;
    while ((rest != 0 && scale < kMaxScale) || scale < 0) {
        // The limits keep the quotient within 33 digits, the widened rest below 10^38 and the
        // scale at 30 or less.
        const int most = std::min({freeDigits(quotient), freeDigits(y.magnitude) + kMoreThanFit, kMaxScale - scale});
        // The first four digits come singly so that short results stop early; then as many as
        // possible at once. 1 / 4 ends after two steps with 25 at scale 2.
        const int digits = std::min(most, done < kFewDigits ? 1 : kMaxScale);
        if (digits == 0)
            break;
        rest *= kPowers[digits];
        quotient = quotient * kPowers[digits] + rest / y.magnitude;
        rest %= y.magnitude;
        scale += digits;
        done += digits;
    }
    // The large step overshoots: 1 / 32 has 312 after four digits, then 3125 with 25 zeros behind
    // it. These are taken off again, down to 0.03125.
    for (; rest == 0 && done > kFewDigits && scale > 0 && quotient % 10 == 0; --done, --scale)
        quotient /= 10;
    // The quotient ran out of room before the scale reached 0, so digits before the point are
    // missing.
    if (scale < 0)
        return RFDecimal::null();
    // True when the rest is at least half of the divisor.
    if (rest >= y.magnitude - rest)
        ++quotient;
    return pack({quotient, scale, x.isNegative != y.isNegative});
}

RFDecimal RFDecimal::remainder(const RFDecimal& a, const RFDecimal& b) {
    if (isNullOperation(a, b) || b.isZero())
        return null();
    Parts x = unpack(a), y = unpack(b);
    int scale = std::max(x.scale, y.scale);
    // Scaled up, b would have at least 34 digits, while a has at most 33. So a is its own
    // remainder.
    if (scale - y.scale > freeDigits(y.magnitude))
        return a; // b is larger than any number with the scale of a
    Magnitude divisor = y.magnitude * kPowers[scale - y.scale];
    // One digit more at a time: the rest stays below the divisor, so it always fits.
    Magnitude rest = x.magnitude % divisor;
    // Reducing after each digit gives the same rest as scaling a at once, which could overflow.
    // For 7 and 0.25 the rests are 7, 20 and 0. The sign follows a.
    for (int i = x.scale; i < scale; ++i)
        rest = rest * 10 % divisor;
    return pack({rest, scale, x.isNegative});
}

int RFDecimal::compare(const RFDecimal& a, const RFDecimal& b) {
    // Equal bytes settle it quickly, but different bytes prove nothing: 1.5 and 1.50 can be stored
    // with different scales and still compare equal.
    if (std::memcmp(a.bytes, b.bytes, sizeof(a.bytes)) == 0)
        return 0;
    if (isNullOperation(a, b))
        return int(b.isNull()) - int(a.isNull());
    Parts x = unpack(a), y = unpack(b);
    if (x.isNegative != y.isNegative)
        return x.isNegative ? -1 : 1;
    // Among negative numbers the larger magnitude is the smaller value, so the sign turns the
    // result round.
    int sign = x.isNegative ? -1 : 1;
    Parts& coarse = x.scale < y.scale ? x : y;
    if (const int gap = std::abs(x.scale - y.scale); coarse.magnitude < kPowers[kMaxDigits - gap]) {
        coarse.magnitude *= kPowers[gap];
        return x.magnitude == y.magnitude ? 0 : x.magnitude < y.magnitude ? -sign : sign;
    }
    // Whole parts first: then the fractions have room to be compared digit by digit.
    Magnitude wholeX = x.magnitude / kPowers[x.scale], wholeY = y.magnitude / kPowers[y.scale];
    if (wholeX != wholeY)
        return wholeX < wholeY ? -sign : sign;
    int scale = std::max(x.scale, y.scale);
    // A fraction brought to the common scale stays below 10^30, so this widening cannot overflow.
    Magnitude fractionX = x.magnitude % kPowers[x.scale] * kPowers[scale - x.scale];
    Magnitude fractionY = y.magnitude % kPowers[y.scale] * kPowers[scale - y.scale];
    return fractionX == fractionY ? 0 : fractionX < fractionY ? -sign : sign;
}
