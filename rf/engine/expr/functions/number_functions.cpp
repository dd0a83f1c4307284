// Mathematics.
#include "rf/engine/expr/functions/operations.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

using namespace rfexpr;

namespace {

RFNumeric absolute(RFNumeric x) {
    return x.isNegative() ? x.negated() : x;
}

// Towards smaller numbers: INT(-1.5) is -2.
RFNumeric floored(RFNumeric x) {
    // An exact value is cut towards zero and then corrected: -1.5 is cut to -1, is less than that,
    // and so becomes -2. For 2.5 the cut gives 2 and stays.
    x = x.settled();
    if (!x.isExact())
        return RFNumeric::of(std::floor(x.toDouble()));
    const RFNumeric whole = x.toDecimal().truncated(0);
    return RFNumeric::compare(x, whole) < 0 ? whole - RFNumeric::ofInteger(1) : whole;
}
// Mirrors floored, so exact and inexact values keep their separate paths: 1.2 becomes -1.2, then
// -2, then 2.
RFNumeric ceiling(RFNumeric x) {
    return floored(x.negated()).negated();
}
RFNumeric modulo(RFNumeric x, RFNumeric y) {
    return RFNumeric::remainder(x.settled(), y.settled());
}
double sign(RFNumeric x) {
    return RFNumeric::compare(x, RFNumeric::ofInteger(0));
}
double squareRoot(double x) {
    return x < 0 ? kNullNumber : std::sqrt(x);
}
double exponential(double x) {
    return std::exp(x);
}
double naturalLog(double x) {
    return std::log(x);
}
double decimalLog(double x) {
    return std::log10(x);
}
double timesPi(double x) {
    return x * std::numbers::pi;
}
double cosine(double x) {
    return std::cos(x);
}
double sine(double x) {
    return std::sin(x);
}
double tangent(double x) {
    return std::tan(x);
}
double arcTangent(double x) {
    return std::atan(x);
}
double arcSine(double x) {
    return std::asin(x);
}
double arcCosine(double x) {
    return std::acos(x);
}

// The product would be 1.005 * 100 = 100.49999999999999: the last bit is pushed outwards before the cut.
double roundDouble(double x, int digits) {
    double power = std::pow(10, digits);
    // With digits such as -400 the power underflows to 0, and the division below must not be
    // reached.
    if (power == 0)
        return 0;
    double scaled = std::fabs(x * power);
    // A number already whole at this scale goes back untouched. If the power overflows, scaled is
    // infinite and equals its own trunc, so x comes back too; zero needs its own test because 0
    // times infinity is NaN.
    if (x == 0 || scaled == std::trunc(scaled))
        return x;
    scaled += 0.5;
    int exponent = 0;
    double mantissa = std::frexp(scaled, &exponent);
    // Doubles from 0.5 to 1 lie about 1.1e-16 apart, so 1e-16 moves the mantissa to the next one,
    // whatever the size of the number. For 1.005 and 2 digits, 100.99999999999999 becomes 101 and
    // the result 1.01.
    double rounded = std::floor(std::ldexp(mantissa + 1e-16, exponent)) / power;
    return x < 0 ? -rounded : rounded;
}

// 4.35 * 100 is 434.99999999999994, and the cut must not take the last cent.
double truncateDouble(double x, int digits) {
    const double power = std::pow(10, digits), scaled = std::fabs(x * power);
    if (power == 0)
        return 0;
    // The last test finds numbers with no more digits than asked for: 434.99999999999994 rounds to
    // 435, and 435 / 100 is 4.35 again.
    if (x == 0 || scaled == std::trunc(scaled) || std::round(scaled) / power == std::fabs(x))
        return x;
    const double cut = std::floor(scaled + 5e-15) / power;
    return x < 0 ? -cut : cut;
}

RFNumeric roundTo(RFNumeric x, double digits) {
    const int places = rfToInteger(digits);
    return x.isExact() ? x.settled().toDecimal().rounded(places) : RFNumeric::of(roundDouble(x.toDouble(), places));
}
RFNumeric truncateTo(RFNumeric x, double digits) {
    const int places = rfToInteger(digits);
    return x.isExact() ? x.settled().toDecimal().truncated(places)
                       : RFNumeric::of(truncateDouble(x.toDouble(), places));
}

double factorial(double n) {
    // 171! is beyond the range of a double. NaN also gives null, since it differs from its own
    // trunc.
    if (n < 1 || n > 170 || n != std::trunc(n))
        return kNullNumber;
    double product = 1;
    for (int factor = 2; factor <= int(n); ++factor)
        product *= factor;
    return product;
}

// A whole number from 0 to n.
double randomUpTo(double n) {
    if (n <= 0)
        return kNullNumber;
    // Each thread seeds its own generator at its first call, so no lock is needed.
    thread_local std::minstd_rand generator{std::random_device{}()};
    constexpr int kSteps = 32768;
    // With n = 6, draw 1 gives 1 and draw 32767 gives 6, while 0 comes from draw 0 alone. However
    // large n is, there are at most 32768 different results.
    return std::ceil(n * std::uniform_int_distribution(0, kSteps - 1)(generator) / kSteps);
}

double rgb(double red, double green, double blue) {
    // Only the low eight bits count: 300 becomes 44. Red is the lowest byte, so 255, 128, 0 gives
    // 128 * 256 + 255 = 33023.
    auto part = [](double value) { return rfToInteger(value) & 255; };
    return part(blue) * 65536 + part(green) * 256 + part(red);
}

// The decimal rows of ABS and MOD stand before their N rows, which accept decimals too; in the
// other order a decimal operand would meet the N row first and the node would become a number.
constexpr RFExprOperation kNumberFunctions[] = {
    {u"ABS", 310, "m", kDecimal, call<absolute>, u"Math.abs(%1)", u"abs( x )"},
    {u"ABS", 138, "N", kNumber, call<absolute>, u"Math.abs(%1)"},
    {u"ACOS", 275, "N", kNumber, call<arcCosine>, u"Math.acos(%1)", u"acos( x )"},
    {u"ASIN", 274, "N", kNumber, call<arcSine>, u"Math.asin(%1)", u"asin( s )"},
    {u"ATAN", 273, "N", kNumber, call<arcTangent>, u"Math.atan(%1)", u"atan( s )"},
    {u"CEILING", 108, "N", kNumber, call<ceiling>, u"Math.ceil(RF_Decimal(%1))", u"ceiling( x )"},
    {u"COS", 109, "N", kNumber, call<cosine>, u"Math.cos(%1)", u"cos( x )"},
    {u"EXP", 110, "N", kNumber, call<exponential>, u"Math.exp(%1)", u"exp( x )"},
    {u"FACT", 111, "N", kNumber, call<factorial>, orNull(u"RF_Fact(%1)"), u"fact( x )"},
    {u"INT", 112, "N", kNumber, call<floored>, u"Math.floor(RF_Decimal(%1))", u"int( x )"},
    {u"LOG", 113, "N", kNumber, call<naturalLog>, u"Math.log(%1)", u"log( x )"},
    {u"LOGTEN", 114, "N", kNumber, call<decimalLog>, u"RF_LogTen(%1)", u"logten( x )"},
    {u"MOD", 324, "mm", kDecimal, call<modulo>, orNull(u"RF_DecimalMod(%1, %2)"), u"mod( x, y )"},
    {u"MOD", 115, "NN", kNumber, call<modulo>, orNull(u"RF_DecimalMod(%1, %2)")},
    {u"PI", 116, "N", kNumber, call<timesPi>, u"(Math.PI * %1)", u"pi( x )"},
    {u"RAND", 117, "N", kNumber, call<randomUpTo>, kByServer, u"rand( x )"},
    {u"RGB", 269, "NNN", kNumber, call<rgb>, u"RF_Rgb(%1, %2, %3)", u"rgb( r, g, b)"},
    {u"ROUND", 118, "NN", kNumber, call<roundTo>, u"RF_Round( %1, %2)", u"round( x, x )"},
    {u"SIGN", 119, "N", kNumber, call<sign>, u"RF_Sign(%1)", u"sign( x )"},
    {u"SIN", 120, "N", kNumber, call<sine>, u"Math.sin(%1)", u"sin( x )"},
    {u"SQRT", 121, "N", kNumber, call<squareRoot>, orNull(u"RF_Finite(Math.sqrt(%1))"), u"sqrt( x )"},
    {u"TAN", 122, "N", kNumber, call<tangent>, u"Math.tan(%1)", u"tan( x )"},
    {u"TRUNCATE", 123, "NN", kNumber, call<truncateTo>, u"RF_Truncate(%1, %2)", u"truncate( x, y )"},
};

} // namespace

std::span<const RFExprOperation> rfNumberFunctions() {
    return kNumberFunctions;
}
