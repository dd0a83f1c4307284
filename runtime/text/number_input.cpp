/*
 * Turns what people type into values of a type. For numbers, amountIn takes away signs, currency
 * and per cent, and readIn tries the remaining digits with one pair of point and separator after
 * another, writing them as programs do, with "-" and ".". Different results are collected, and a
 * number counts only when a single one remains. ShrParseValue brings the typed signs to plain ones
 * before that, because amountIn looks for the plain ones. Dates go to the functions of
 * datetime_input.h under the same rule: two possible days are no answer.
 */
#include "runtime/text/number_input.h"

#include "runtime/text/characters.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/folding.h"
#include "runtime/text/region_words.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <vector>

using namespace std::string_view_literals;

namespace {

// Compared by shrIsSameText, so one spelling of each word serves for small and capital letters.
constexpr std::u16string_view kTrue[] = {u"true",       u"t",      u"wahr",   u"vrai",  u"verdadero", u"vero",
                                         u"verdadeiro", u"waar",   u"prawda", u"sant",  u"sand",      u"sann",
                                         u"tosi",       u"pravda", u"igaz",   u"doğru", u"истина"};
constexpr std::u16string_view kFalse[] = {u"false",   u"f",        u"falsch", u"faux",   u"falso",
                                          u"onwaar",  u"fałsz",    u"falskt", u"falsk",  u"usann",
                                          u"epätosi", u"nepravda", u"hamis",  u"yanlış", u"ложь"};

constexpr std::pair<char16_t, char16_t> kSignsOfKeyboards[] = {
    {u'\u2212', u'-'}, {u'\u30FC', u'-'}, {u'\u30FB', u'/'},      {u'\u3002', u'.'},
    {u'\u3001', u','}, {u'\u060C', u','}, {u'\u3000', u' '},      {u'\u05F3', u'.'},
    {u'\u0970', u'.'}, {u'\u066A', u'%'}, {u'\uFFE5', u'\u00A5'}, {u'\uFFE6', u'\u20A9'},
};

// Takes a sign or text away wherever it stands around the number.
bool takeAway(std::u16string_view& text, std::u16string_view sign) {
    // An empty sign would be found in front of every text.
    if (sign.empty() || sign.size() > text.size())
        return false;
    const bool isInFront = ShrEqualsIgnoringCase(text.substr(0, sign.size()), sign);
    // One sign is taken at most: of "-5-" the second stays, and the text is then no number.
    const bool isBehind = !isInFront && ShrEqualsIgnoringCase(text.substr(text.size() - sign.size()), sign);
    if (isInFront)
        text.remove_prefix(sign.size());
    if (isBehind)
        text.remove_suffix(sign.size());
    text = ShrTrim(text);
    return isInFront || isBehind;
}

// "19,-" is a whole price, and "500/-" in India: what stands behind the point is no sign, but for the cents.
void takeDashForCents(std::u16string_view& text) {
    // For "19,-", end is 3, the comma before it follows a digit, and "19" remains. In "19-" a
    // digit stands before the dash, which is left to be a minus. A text of dashes alone gives 0.
    const size_t end = text.find_last_not_of(u"-\u2013\u2014") + 1;
    if (end > 1 && end < text.size() && u",./"sv.find(text[end - 1]) != text.npos && ShrIsDigit(text[end - 2]))
        text = text.substr(0, end - 1);
}

// One blank is as good as another, and so is the keyboard's apostrophe.
char16_t plainSeparator(char16_t sign) {
    return ShrIsBlank(sign) ? u' ' : sign == u'\u2019' ? u'\'' : sign;
}

// Copies the digits before the point. False when separators of thousands stand where none belongs.
bool takeWholePart(std::u16string_view& text, char16_t separator, int farGroupDigits, std::u16string& number) {
    // The number may already begin with "-", so its first digit is looked for from here.
    const size_t start = number.size();
    std::vector<size_t> groups(1); // how many digits each has
    for (; !text.empty(); text.remove_prefix(1)) {
        if (ShrIsDigit(text[0])) {
            number += text[0];
            ++groups.back();
        } else if (separator != 0 && plainSeparator(text[0]) == plainSeparator(separator)) {
            groups.push_back(0);
        } else {
            break;
        }
    }
    if (groups.size() == 1)
        return true;
    // "0.125" in Germany is no thousand.
    if (groups.front() == 0 || number[start] == u'0' || groups.back() != 3)
        return false;
    const auto areOf = [&](size_t size) {
        return groups.front() <= size &&
               std::all_of(groups.begin() + 1, groups.end() - 1, [size](size_t digits) { return digits == size; });
    };
    // With two digits in far groups, "12,34,567" has groups of 2, 2 and 3 and passes the second
    // test; "1,234,567" passes the first.
    return areOf(3) || areOf(size_t(farGroupDigits));
}

// An amount without what stands around its digits.
struct Amount {
    // Points into the text given to amountIn, which must live as long. Separators, point and
    // exponent are still in it.
    std::u16string_view digits;
    bool isNegative = false, isPercent = false;
};

std::optional<Amount> amountIn(std::u16string_view text, const ShrRegion& region) {
    text = ShrTrim(text);
    const bool isInParentheses = text.size() > 2 && text.front() == u'(' && text.back() == u')';
    if (isInParentheses)
        text = ShrTrim(text.substr(1, text.size() - 2));
    const bool isPercent = takeAway(text, u"%");
    // Comes before the minus is looked for; otherwise "19,-" would be a negative 19.
    takeDashForCents(text);
    bool hasSign = takeAway(text, u"-");
    // Between two digits there can be no currency around the number, and the names need not be
    // searched.
    if (!text.empty() && !(ShrIsDigit(text.front()) && ShrIsDigit(text.back()))) {
        const std::span<const std::u16string> names = shrCurrencyNames(region);
        // Stops at the first name that is found, so that one currency is taken and no more. The
        // region's own symbol is tried last, with the same plain signs as the text.
        if (std::ranges::none_of(names, [&](const std::u16string& name) { return takeAway(text, name); }))
            takeAway(text, shrWithPlainSigns(region.currencySymbol));
    }
    // In "19,- €" the dash comes to the end only now, and in "€ -5" the minus comes to the front.
    takeDashForCents(text);
    hasSign = hasSign || takeAway(text, u"-");
    // Parentheses mean a negative amount already, so "(-5)" would say it twice.
    if (hasSign && isInParentheses)
        return std::nullopt;
    if (!hasSign && !isInParentheses && text.starts_with(u'+'))
        text.remove_prefix(1);
    return Amount{text, hasSign || isInParentheses, isPercent};
}

// The amount is a copy because its digits are used up here, and the next way needs them again.
std::optional<std::u16string> readIn(const ShrNumberWay& way, Amount amount, int farGroupDigits) {
    std::u16string number(amount.isNegative, u'-');
    const size_t signLength = number.size();
    if (!takeWholePart(amount.digits, way.group, farGroupDigits, number))
        return std::nullopt;
    if (amount.digits.starts_with(way.point)) {
        number += u'.';
        amount.digits.remove_prefix(1);
    }
    number += amount.digits; // digits behind the point and an exponent; the rest is no number
    // A "." that is left is not this way's point: with a decimal comma and blanks for thousands,
    // "1.5" would otherwise slip through as 1.5. Without any digit, or with something else in
    // front, there is no number; ".5" is one.
    if (amount.digits.find(u'.') != amount.digits.npos || number.size() == signLength ||
        (!ShrIsDigit(number[signLength]) && number[signLength] != u'.'))
        return std::nullopt;
    if (amount.isPercent) {
        // Counted in decimals, "12.5" becomes 0.125 exactly. Where that gives null, an exponent
        // moves the point instead.
        const RFDecimal hundredth = RFDecimal::fromText(number) * RFDecimal::fromText("0.01");
        number = hundredth.isNull() ? number + u"e-2" : hundredth.toText();
    }
    return rfReadNumber(number) ? std::optional(number) : std::nullopt;
}

int digitsBehindPoint(std::u16string_view number) {
    const size_t point = number.find(u'.');
    return point == number.npos ? 0 : int(number.size() - point - 1);
}

constexpr char16_t kArabicPoint = u'\u066B', kArabicComma = u'\u066C';
constexpr int kDigitsOfThousands = 3;
constexpr ShrNumberWay kBritishWay{u'.', u','};

} // namespace

std::vector<ShrNumberWay> shrNumberWays(const ShrRegion& region) {
    const char16_t point = region.decimalPoint, group = region.thousandsSeparator;
    // The region's own way must stay first, as numbersIn gives it precedence. Ways that come twice
    // do no harm, since equal numbers are kept once.
    std::vector<ShrNumberWay> ways{{point, group}};
    if (group == 0) // the numbers of programs
        return ways;
    for (const char16_t other : {u' ', u'\''})
        ways.push_back({point, other});
    // Where "." has no other task, it may be typed as the point.
    if (point != u'.' && group != u'.')
        ways.push_back({u'.', group});
    // Here "1.234" can be read with both this way and the one before, as 1234 and as 1.234;
    // numbersIn then has to choose or to keep both.
    if (point == u',' && group != u'.')
        ways.push_back(shrWordsOf(region).hasBritishWays ? kBritishWay : ShrNumberWay{point, u'.'});
    if (point == kArabicPoint) // which keyboards hide
        ways.insert(ways.end(), {{u',', group}, {u'.', u','}});
    else
        ways.push_back({kArabicPoint, kArabicComma});
    return ways;
}

bool shrSeparatesThousands(char16_t c, const ShrRegion& region) {
    // Blanks of different kinds are the same separator, and so are both apostrophes.
    return c != region.decimalPoint && plainSeparator(c) == plainSeparator(region.thousandsSeparator);
}

char16_t shrTypedPoint(const ShrRegion& region) {
    return region.decimalPoint == kArabicPoint ? u'.' : region.decimalPoint;
}

bool shrIsDecimalPoint(char16_t c, const ShrRegion& region) {
    // A "." is a point unless it separates thousands: not in "1.234,5" of Germany, but where
    // blanks separate them.
    return c == region.decimalPoint || (c == u'.' && !shrSeparatesThousands(c, region)) ||
           (c == u',' && region.decimalPoint == kArabicPoint);
}

bool shrIsCurrencySign(char16_t c) {
    return u_charType(c) == U_CURRENCY_SYMBOL;
}

std::span<const std::pair<char16_t, char16_t>> shrSignsOfKeyboards() {
    return kSignsOfKeyboards;
}

char16_t shrPlainSign(char16_t typed) {
    if (typed < 0x80)
        return typed;
    // Digits of all scripts come first, the wide ones among them: "５" and "٥" both become "5".
    if (const int digit = u_charDigitValue(typed); digit >= 0)
        return char16_t(u'0' + digit);
    constexpr char16_t kFirstWide = u'\uFF01', kLastWide = u'\uFF5E';
    if (typed >= kFirstWide && typed <= kLastWide)
        return char16_t(typed - kFirstWide + u'!');
    const auto sign = std::ranges::find(kSignsOfKeyboards, typed, &std::pair<char16_t, char16_t>::first);
    return sign == std::end(kSignsOfKeyboards) ? typed : sign->second;
}

std::u16string shrWithPlainSigns(std::u16string_view typed) {
    std::u16string plain;
    plain.reserve(typed.size());
    for (const char16_t c : typed)
        if (c < 0x80 || u_charType(c) != U_FORMAT_CHAR)
            plain += shrPlainSign(c);
    return plain;
}

static std::vector<std::u16string> numbersIn(const Amount& amount, const ShrRegion& region,
                                             std::span<const ShrNumberWay> ways, int digitsKept) {
    std::vector<std::u16string> numbers;
    // A region with a decimal comma that also knows the British way has no precedence for its own:
    // "1,234" is collected as 1.234 and as 1234. The ways must not be empty.
    const bool hasOwnWay = ways[0].point != u',' || std::ranges::count(ways, kBritishWay) == 0;
    for (const ShrNumberWay& way : ways) {
        std::optional<std::u16string> number = readIn(way, amount, region.farGroupDigits);
        if (!number || std::ranges::count(numbers, *number) > 0)
            continue;
        numbers.push_back(std::move(*number));
        if (&way != ways.data() || !hasOwnWay)
            continue;
        // "2,000" pieces are a thousand times as many elsewhere, and nobody writes 2 like that.
        if (digitsKept == 0 && way.point == u',' && digitsBehindPoint(numbers[0]) == kDigitsOfThousands)
            if (std::optional<std::u16string> other = readIn(kBritishWay, amount, region.farGroupDigits))
                numbers.push_back(std::move(*other));
        // The region's own reading settles it, and the other ways are not tried: "1.234" in
        // Germany is 1234, though another way could make it 1.234.
        return numbers;
    }
    const auto isTooFine = [&](const std::u16string& number) { return digitsBehindPoint(number) > digitsKept; };
    // Digits that would be lost speak against a reading: with two kept, 1.234 goes and 1234 stays.
    // From three on, both are as likely, since a group of thousands has three digits as well. A
    // single number is left as it is, however fine.
    if (numbers.size() > 1 && digitsKept >= 0 && digitsKept < kDigitsOfThousands)
        std::erase_if(numbers, isTooFine);
    return numbers;
}

// Below 1, "0.5" may be half a per cent, and half of all.
static std::vector<std::u16string> percentsIn(Amount amount, const ShrRegion& region,
                                              std::span<const ShrNumberWay> ways, int digitsKept) {
    // Read without a limit of digits, because a share and its per cent differ by two places; the
    // limit is applied at the end.
    const std::vector<std::u16string> shares = numbersIn(amount, region, ways, kShrAnyDigits);
    amount.isPercent = true;
    std::vector<std::u16string> percents = numbersIn(amount, region, ways, kShrAnyDigits);
    // With no single share there is nothing to weigh, and 0 is the same either way. "50" is not
    // below 1 and can only be 0.5.
    const double size = shares.size() == 1 ? std::fabs(rfReadNumber(shares[0]).value_or(0)) : 0;
    if (size == 0 || size >= 1)
        return percents;
    // "0.5" may be 0.005 or 0.5. With two digits kept, 0.005 would be lost, so 0.5 is meant; with
    // three, both are returned.
    const bool isTooFine = digitsKept >= 0 && digitsBehindPoint(percents[0]) > digitsKept;
    return isTooFine ? shares : std::vector{percents[0], shares[0]};
}

std::vector<std::u16string> shrNumbersMeant(std::u16string_view text, const ShrRegion& region,
                                            std::span<const ShrNumberWay> ways, int digitsKept) {
    const std::optional<Amount> amount = amountIn(text, region);
    if (!amount)
        return {};
    // A typed "%" settles the question, and readIn divides by a hundred.
    return region.countsPercents && !amount->isPercent ? percentsIn(*amount, region, ways, digitsKept)
                                                       : numbersIn(*amount, region, ways, digitsKept);
}

std::vector<std::u16string> shrNumbersMeant(std::u16string_view text, const ShrRegion& region, int digitsKept) {
    return shrNumbersMeant(text, region, shrNumberWays(region), digitsKept);
}

std::optional<std::u16string> ShrNumberTextStrip(std::u16string_view text, const ShrRegion& region, int digitsKept) {
    std::vector<std::u16string> numbers = shrNumbersMeant(text, region, digitsKept);
    // Several meanings are treated like none, so that no guess gets into the data.
    return numbers.size() == 1 ? std::optional(std::move(numbers[0])) : std::nullopt;
}

std::optional<std::u16string> ShrNumberTextStrip(std::u16string_view text) {
    return ShrNumberTextStrip(text, *ShrUserRegion());
}

std::optional<double> ShrParseDouble(std::u16string_view text) {
    auto number = ShrNumberTextStrip(text);
    return number ? rfReadNumber(*number) : std::nullopt;
}

std::vector<std::u16string_view> shrSplitNumbers(std::u16string_view list,
                                                 const std::function<bool(std::u16string_view)>& isNumber) {
    const auto isApart = [&](size_t comma) { return comma + 1 < list.size() && ShrIsBlank(list[comma + 1]); };
    const auto nextComma = [&](size_t from) { return std::min(list.find(u',', from), list.size()); };
    bool hasBlanks = false;
    // One comma with a blank behind it changes how the whole list is read: the commas without a
    // blank may then be decimal ones.
    for (size_t comma = nextComma(0); comma < list.size(); comma = nextComma(comma + 1))
        hasBlanks |= isApart(comma);
    std::vector<std::u16string_view> numbers;
    // Ends when a piece reaches the end of the list. An empty list has no pieces, while a comma at
    // the end leaves an empty last one.
    for (size_t begin = 0, end = 0; end < list.size(); begin = end + 1) {
        end = nextComma(begin);
        if (size_t whole = end; hasBlanks) {
            // In "1,5, 2" this goes on from the first comma to the second, and "1,5" is one piece
            // if isNumber agrees. If not, the list is split at the first comma after all.
            while (whole < list.size() && !isApart(whole))
                whole = nextComma(whole + 1);
            if (isNumber(ShrTrim(list.substr(begin, whole - begin))))
                end = whole;
        }
        numbers.push_back(ShrTrim(list.substr(begin, end - begin)));
    }
    return numbers;
}

std::optional<RFValue> ShrParseValue(std::u16string_view typed, RFValueType type, const ShrRegion& region,
                                     int digitsKept) {
    if (rfIsText(type))
        return RFValue::parse(typed, type);
    // Tried on the text as typed, before any signs are replaced, as this form is quickly read and
    // the same everywhere.
    if (const std::optional<RFDateTime> moment = rfIsDateTime(type) ? shrPlainMoment(typed, region) : std::nullopt)
        return shrWholeMoment(*moment, type);
    const std::u16string text = shrWithPlainSigns(typed);
    if (ShrTrim(text).empty())
        return RFValueView(type);
    if (rfIsNumeric(type)) {
        const bool isWhole = type == RFValueType::longInteger || type == RFValueType::unsignedLong;
        // Whole numbers keep no digits behind the point, which helps to tell thousands from
        // fractions in numbersIn.
        const auto number = ShrNumberTextStrip(text, region, isWhole ? 0 : digitsKept);
        return number ? RFValue::parse(*number, type) : std::nullopt;
    }
    if (!rfIsDateTime(type))
        return std::nullopt;
    // A type for days also asks for both parts, so that shrWholeMoment can refuse a time that
    // would be lost.
    const ShrDateTimeKind kind = type == RFValueType::time ? ShrDateTimeKind::time : ShrDateTimeKind::dateTime;
    const std::vector<RFDateTime> meant = shrMomentsMeant(text, kind, region);
    std::optional<RFDateTime> moment = meant.size() == 1 ? std::optional(meant[0]) : std::nullopt;
    // Comes last, when the region's order gave no moment or more than one.
    if (!moment && type == RFValueType::datetime) // copied out of a file, perhaps of another office
        moment = ShrZonedTimeParse(ShrTrim(text), region);
    return moment ? shrWholeMoment(*moment, type) : std::nullopt;
}

std::optional<RFValue> ShrParseValue(std::u16string_view text, RFValueType type) {
    return ShrParseValue(text, type, *ShrUserRegion());
}

std::optional<RFValue> ShrParseAnswer(std::u16string_view word, RFValueType type) {
    // Blanks around the word are not taken away here, so " true" is no answer.
    const auto isWord = [&](std::u16string_view known) { return shrIsSameText(word, known); };
    if (!rfIsNumeric(type))
        return std::nullopt;
    if (std::ranges::any_of(kTrue, isWord))
        return RFValue::parse(u"1", type);
    return std::ranges::any_of(kFalse, isWord) ? RFValue::parse(u"0", type) : std::nullopt;
}
