#include "runtime/text/number_input.h"

#include "runtime/text/characters.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <vector>

namespace {

constexpr std::u16string_view kTrue[] = {u"true",       u"t",      u"wahr",   u"vrai",  u"verdadero", u"vero",
                                         u"verdadeiro", u"waar",   u"prawda", u"sant",  u"sand",      u"sann",
                                         u"tosi",       u"pravda", u"igaz",   u"doğru", u"истина"};
constexpr std::u16string_view kFalse[] = {u"false",   u"f",        u"falsch", u"faux",   u"falso",
                                          u"onwaar",  u"fałsz",    u"falskt", u"falsk",  u"usann",
                                          u"epätosi", u"nepravda", u"hamis",  u"yanlış", u"ложь"};

// What the keys for "-", "/", "." and "," give where they write Japanese or Arabic, and the minus sign of texts
constexpr std::pair<char16_t, char16_t> kSignsOfKeyboards[] = {
    {u'\u2212', u'-'}, {u'\u30FC', u'-'}, {u'\u30FB', u'/'}, {u'\u3002', u'.'},
    {u'\u3001', u','}, {u'\u060C', u','}, {u'\u3000', u' '},
};

// Takes a sign or text away wherever it stands around the number.
bool takeAway(std::u16string_view& text, std::u16string_view sign) {
    if (sign.empty())
        return false;
    bool isInFront = text.starts_with(sign), isBehind = !isInFront && text.ends_with(sign);
    if (isInFront)
        text.remove_prefix(sign.size());
    if (isBehind)
        text.remove_suffix(sign.size());
    text = ShrTrim(text);
    return isInFront || isBehind;
}

// "19,-" is a whole price: what stands behind the point is no sign, but for the cents.
void takeDashForCents(std::u16string_view& text) {
    const size_t end = text.find_last_not_of(u"-\u2013\u2014") + 1;
    if (end > 1 && end < text.size() && (text[end - 1] == u',' || text[end - 1] == u'.') && ShrIsDigit(text[end - 2]))
        text = text.substr(0, end - 1);
}

// Copies the digits before the point. False when separators of thousands stand where none belongs.
bool takeWholePart(std::u16string_view& text, const ShrRegion& region, std::u16string& number) {
    const size_t start = number.size();
    std::vector<size_t> groups(1); // how many digits each has
    for (; !text.empty(); text.remove_prefix(1)) {
        if (ShrIsDigit(text[0])) {
            number += text[0];
            ++groups.back();
        } else if (shrSeparatesThousands(text[0], region)) {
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
    return areOf(3) || areOf(size_t(region.farGroupDigits));
}

} // namespace

// Keyboards of Arabic hide the sign of their numbers, and people type a comma.
static bool isCommaForPoint(const ShrRegion& region) {
    constexpr char16_t kArabicPoint = u'\u066B';
    return region.decimalPoint == kArabicPoint && !shrSeparatesThousands(u',', region);
}

bool shrSeparatesThousands(char16_t c, const ShrRegion& region) {
    // One blank is as good as another, and so is the keyboard's apostrophe.
    const auto plain = [](char16_t sign) { return ShrIsBlank(sign) ? u' ' : sign == u'\u2019' ? u'\'' : sign; };
    return c != region.decimalPoint && plain(c) == plain(region.thousandsSeparator);
}

bool shrIsDecimalPoint(char16_t c, const ShrRegion& region) {
    return c == region.decimalPoint || (c == u'.' && !shrSeparatesThousands(c, region)) ||
           (c == u',' && isCommaForPoint(region));
}

bool shrIsCurrencySign(char16_t c) {
    return u_charType(c) == U_CURRENCY_SYMBOL;
}

char16_t shrPlainSign(char16_t typed) {
    if (typed < 0x80)
        return typed;
    if (const int digit = u_charDigitValue(typed); digit >= 0)
        return char16_t(u'0' + digit);
    constexpr char16_t kFirstWide = u'\uFF01', kLastWide = u'\uFF5E';
    if (typed >= kFirstWide && typed <= kLastWide)
        return char16_t(typed - kFirstWide + u'!');
    const auto sign = std::ranges::find(kSignsOfKeyboards, typed, &std::pair<char16_t, char16_t>::first);
    return sign == std::end(kSignsOfKeyboards) ? typed : sign->second;
}

std::u16string shrWithPlainSigns(std::u16string_view typed) {
    std::u16string plain(typed);
    std::ranges::transform(plain, plain.begin(), shrPlainSign);
    return plain;
}

std::optional<std::u16string> ShrNumberTextStrip(std::u16string_view text, const ShrRegion& region) {
    text = ShrTrim(text);
    bool isNegative = text.size() > 2 && text.front() == u'(' && text.back() == u')';
    if (isNegative)
        text = ShrTrim(text.substr(1, text.size() - 2));
    bool isPercent = takeAway(text, u"%");
    takeDashForCents(text);
    bool hasSign = takeAway(text, u"-");
    takeAway(text, region.currencySymbol);
    takeDashForCents(text);
    hasSign = hasSign || takeAway(text, u"-");
    if (hasSign && isNegative)
        return std::nullopt;
    if (!hasSign && !isNegative && text.starts_with(u'+'))
        text.remove_prefix(1);

    std::u16string number = hasSign || isNegative ? u"-" : u"";
    size_t signLength = number.size();
    if (!takeWholePart(text, region, number))
        return std::nullopt;
    constexpr size_t kThousand = 4; // with the sign
    if (text.starts_with(u',') && text.size() == kThousand && isCommaForPoint(region))
        return std::nullopt; // others separate thousands with it
    if (!text.empty() && shrIsDecimalPoint(text[0], region)) {
        number += u'.';
        text.remove_prefix(1);
    }
    number += text; // digits behind the point and an exponent; the rest is no number
    if (number.size() == signLength || (!ShrIsDigit(number[signLength]) && number[signLength] != u'.'))
        return std::nullopt;
    if (isPercent) {
        RFDecimal hundredth = RFDecimal::fromText(number) * RFDecimal::fromText("0.01");
        number = hundredth.isNull() ? number + u"e-2" : hundredth.toText();
    }
    return rfReadNumber(number) ? std::optional(number) : std::nullopt;
}

std::optional<std::u16string> ShrNumberTextStrip(std::u16string_view text) {
    return ShrNumberTextStrip(text, *ShrUserRegion());
}

std::optional<double> ShrParseDouble(std::u16string_view text) {
    auto number = ShrNumberTextStrip(text);
    return number ? rfReadNumber(*number) : std::nullopt;
}

std::optional<RFValue> ShrParseValue(std::u16string_view typed, RFValueType type, const ShrRegion& region) {
    if (rfIsText(type))
        return RFValue::parse(typed, type);
    const std::u16string text = shrWithPlainSigns(typed);
    if (ShrTrim(text).empty())
        return RFValueView(type);
    if (rfIsNumeric(type)) {
        auto number = ShrNumberTextStrip(text, region);
        return number ? RFValue::parse(*number, type) : std::nullopt;
    }
    if (!rfIsDateTime(type))
        return std::nullopt;
    auto kind = type == RFValueType::date   ? ShrDateTimeKind::date
                : type == RFValueType::time ? ShrDateTimeKind::time
                                            : ShrDateTimeKind::dateTime;
    auto value = shrReadDay(text, kind, region);
    if (!value && type == RFValueType::datetime) // copied out of a file, perhaps of another office
        value = ShrZonedTimeParse(ShrTrim(text), region);
    return value ? std::optional<RFValue>(RFValueView::ofDateTime(*value, type)) : std::nullopt;
}

std::optional<RFValue> ShrParseValue(std::u16string_view text, RFValueType type) {
    return ShrParseValue(text, type, *ShrUserRegion());
}

std::optional<RFValue> ShrParseAnswer(std::u16string_view word, RFValueType type) {
    const auto isWord = [&](std::u16string_view known) { return shrIsSameText(word, known); };
    if (!rfIsNumeric(type))
        return std::nullopt;
    if (std::ranges::any_of(kTrue, isWord))
        return RFValue::parse(u"1", type);
    return std::ranges::any_of(kFalse, isWord) ? RFValue::parse(u"0", type) : std::nullopt;
}
