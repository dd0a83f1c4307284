/*
 * Reads numbers, days and answers whose writer's habits may be unknown, by working out several
 * readings and comparing them. shrReadPassed tries the plain form of the type first, then numbers
 * with point and with comma, or days in three orders through ShrDateOrders. Readings that agree,
 * or that a known region settles, give a value; otherwise the value is empty and the doubt names
 * the candidates. shrReadWritten builds on that and also raises a doubt where the user's own way
 * of typing gives another value. Neither value nor doubt means that the text was not understood.
 */
#include "runtime/text/readings.h"

#include "platform/rows_by.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/number_input.h"
#include "runtime/text/page_words.h"
#include "runtime/text/region_words.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"

#include <unicode/ucurr.h>

#include <algorithm>

namespace {

// The place in this list is the number of the order: m_regions and ShrDateReadings are indexed
// alike, so the three must change together.
constexpr std::u16string_view kOrders[] = {u"dmy", u"mdy", u"ymd"};
// Checks the count alone. That the forms stand in the sequence of the enum has to be kept by hand.
static_assert(std::size(kOrders) == cvValueCount<ShrDateOrder>());

// By the point. Some countries part thousands with blanks or apostrophes, and Arabic has signs of its own.
constexpr ShrNumberWay kWithPoint[] = {{u'.', u','}, {u'.', u' '}, {u'.', u'\''}, {u'\u066B', u'\u066C'}};
// The Arabic pair is in both lists, as its signs leave no question of point or comma: both
// readings then come out the same and raise no doubt.
constexpr ShrNumberWay kWithComma[] = {{u',', u'.'}, {u',', u' '}, {u',', u'\''}, {u'\u066B', u'\u066C'}};

// Reads in the given ways alone and takes the first meaning, so that the caller can set point and
// comma against each other. Nothing when none of the ways fits.
std::optional<std::u16string> readNumber(std::u16string_view text, std::span<const ShrNumberWay> ways) {
    // Built once, at the first call. It has no currency sign, because takeCurrency has dealt with
    // money before the number gets here.
    static const ShrRegion ofNobody = [] {
        ShrRegion region;
        region.farGroupDigits = 2; // or 3, as everywhere
        region.currencySymbol.clear();
        return region;
    }();
    std::vector<std::u16string> numbers = shrNumbersMeant(text, ofNobody, ways);
    return numbers.empty() ? std::nullopt : std::optional(std::move(numbers[0]));
}

// "-1234.5" or "1234,50", as most numbers are: nothing for any other form.
std::optional<ShrNumberReadings> readPlainNumber(std::u16string_view text) {
    // The 40 count the point and the decimals, too. Longer texts are not refused for good, but go
    // the longer way of shrReadNumberInAnyWay.
    constexpr size_t kMostDigits = 40, kDigitsOfThousands = 3;
    const std::u16string_view digits = text.substr(text.starts_with(u'-'));
    // The first of the two signs is taken as the point. A second one is left in the decimals and
    // fails the test for digits, so "1,234.50" is not plain.
    const size_t point = std::min(digits.find_first_of(u".,"), digits.size());
    // Without the min, a number with no point would ask for a substring from behind its end, which
    // throws.
    const std::u16string_view decimals = digits.substr(std::min(point + 1, digits.size()));
    const bool isWhole = point == digits.size();
    // A point at 0 means that no digit stands in front: this turns away "", "-" and ".5". The
    // second test turns away "12.", which has a point and nothing behind it.
    if (point == 0 || decimals.empty() != isWhole || digits.size() > kMostDigits ||
        !std::ranges::all_of(digits.substr(0, point), ShrIsDigit) || !std::ranges::all_of(decimals, ShrIsDigit))
        return std::nullopt;
    std::u16string number(text);
    if (isWhole)
        return ShrNumberReadings{number, number, {}};
    const bool hasPoint = digits[point] == u'.';
    std::optional<std::u16string> other; // "12.500" may be thousands
    // Just three digits can be a group: "12.500" is 12.500 with a point and 12500 with a comma,
    // while "12.50" has no second reading.
    if (decimals.size() == kDigitsOfThousands)
        other = hasPoint ? readNumber(text, kWithComma) : readNumber(text, kWithPoint);
    // Counted from the back, so a minus in front does not matter: in "-1234,50" it is 8 - 2 - 1 =
    // 5, the place of the comma.
    number[number.size() - decimals.size() - 1] = u'.';
    return hasPoint ? ShrNumberReadings{number, other, {}} : ShrNumberReadings{other, number, {}};
}

// "$", and "HK$" or "NT$": many countries share a sign, and put their letters before it.
bool isSignOfCountry(std::u16string_view word) {
    // A sign alone passes as well, since the test for capital letters then has nothing to look at.
    constexpr size_t kMostLetters = 3;
    return !word.empty() && word.size() <= kMostLetters + 1 && shrIsCurrencySign(word.back()) &&
           std::ranges::all_of(word.substr(0, word.size() - 1), [](char16_t c) { return c >= u'A' && c <= u'Z'; });
}

bool isCurrency(std::u16string_view word, const ShrRegion& region) {
    if (isSignOfCountry(word) || std::ranges::count(kShrCurrenciesAtHome, word, &ShrCurrencyAtHome::name) > 0)
        return true;
    // ICU gives 0 for a code that it does not know. It wants a text that ends with a zero, hence
    // the copy.
    return word == region.currencySymbol ||
           (word.size() == 3 && ucurr_getNumericCode(std::u16string(word).c_str()) != 0);
}

// "€" or "EUR", which may stand on either side of the number.
std::u16string takeCurrency(std::u16string& text, const ShrRegion& region) {
    // The word is the first run of characters outside this set. Blanks are in it, so "$ 12" gives
    // "$" and leaves the blank with the number.
    constexpr std::u16string_view kOfNumbers = u"0123456789.,+-()%' \u2019\u00A0\u202F\u066B\u066C\u2013\u2014";
    const size_t begin = text.find_first_not_of(kOfNumbers);
    if (begin == text.npos)
        return {};
    size_t end = std::min(text.find_first_of(kOfNumbers, begin), text.size());
    // With digits on both sides it is no currency: the "e" of "1e5" must stay where it is.
    const bool isInside =
        text.find_first_of(u"0123456789") < begin && text.find_first_of(u"0123456789", end) != text.npos;
    std::u16string word = text.substr(begin, end - begin);
    if (isInside || !isCurrency(word, region))
        return {};
    // The point of "Fr. 12.50" and "Rs.500" belongs to the word, but not that of "US$.50".
    const bool isShortened =
        !shrIsCurrencySign(word.back()) && std::ranges::count(kShrCurrenciesAtHome, word, &ShrCurrencyAtHome::name) > 0;
    const bool hasPoint = text.substr(end).starts_with(u'.');
    const bool isOfNumber = end + 1 < text.size() && ShrIsDigit(text[end + 1]);
    // The point could end the word or begin a fraction, 500 or 0.5. The text is left whole, and
    // its letters then keep shrReadNumberInAnyWay from giving a number.
    if (hasPoint && isOfNumber && !isShortened && !shrIsCurrencySign(word.back())) // "INR.500"
        return {};
    // Takes the point along with the word: "Fr. 12.50" leaves " 12.50". In "US$.50" a digit
    // follows and the word ends in a sign, so ".50" keeps its point.
    end += hasPoint && word.size() > 1 && (isShortened || !isOfNumber);
    text.erase(begin, end - begin);
    return word;
}

// The first sign stands for the whole date, and a blank for a date without any, like "31 Jan
// 2026".
char16_t signOf(std::u16string_view date) {
    const size_t sign = date.find_first_of(u"./-");
    return sign == date.npos ? u' ' : date[sign];
}

// "31.01.2026" or "31.01.2026 10:20", as most dates are: nothing for any other form.
std::optional<ShrDateReadings> readNumbers(std::u16string_view text, const ShrRegion& region) {
    // The year is expected last. "2026-01-31" fails after "20", where a sign should follow, and is
    // left to the other parsers.
    constexpr size_t kMostDigits[] = {2, 2, 4};
    int numbers[3] = {};
    size_t at = 0;
    for (size_t part = 0; part < 3; ++part) {
        if (part > 0 &&
            (at == text.size() || std::u16string_view(u"./-").find(text[at++]) == std::u16string_view::npos))
            return std::nullopt;
        const size_t begin = at;
        for (; at < text.size() && at - begin < kMostDigits[part] && ShrIsDigit(text[at]); ++at)
            numbers[part] = numbers[part] * 10 + (text[at] - u'0');
        if (at == begin)
            return std::nullopt;
    }
    const std::u16string_view behind = text.substr(at);
    const std::optional<RFDateTime> time = behind.starts_with(u' ') ? shrPlainTime(behind.substr(1)) : std::nullopt;
    // A fifth digit of the year also ends up in what is behind, and is refused here as it is no
    // time.
    if ((!behind.empty() && !time) || numbers[2] < 1000) // two digits of a year mean more
        return std::nullopt;
    // "03.04.2026" gives 3 April and 4 March. The third place stays empty, because the year did
    // not come first.
    ShrDateReadings readings{{RFDateTime::checkedDate(numbers[2], numbers[1], numbers[0]),
                              RFDateTime::checkedDate(numbers[2], numbers[0], numbers[1]), std::nullopt}};
    for (std::optional<RFDateTime>& day : readings) {
        // One such day ends the short way for both orders, and ShrDateOrders::read goes on with
        // the parsers that are given the region.
        if (day && shrCountsOtherYears(*day, region))
            return std::nullopt;
        if (day && time)
            day = day->withTimeOf(*time);
    }
    return readings;
}

// Empty where one reading is left, or none.
ShrPassedValue passedNumber(std::u16string_view text, RFValueType type, const ShrRegion& region) {
    const ShrNumberReadings readings = shrReadNumberInAnyWay(text, region);
    // A reading must also fit the type. One that does not drops out, and with it the doubt.
    const auto valueOf = [&](const std::optional<std::u16string>& number) {
        return number ? RFValue::parse(*number, type) : std::nullopt;
    };
    std::optional<RFValue> withPoint = valueOf(readings.withPoint), withComma = valueOf(readings.withComma);
    if (!withPoint || !withComma || readings.areSame())
        return {withPoint ? withPoint : withComma, {}};
    // A known region decides by its decimal sign: with a comma there, "12.500" is 12500. Without a
    // language nobody can decide, and both numbers are named.
    if (!region.language.empty())
        return {region.decimalPoint == u',' ? withComma : withPoint, {}};
    return {std::nullopt, *readings.withPoint + u" or " + *readings.withComma};
}

ShrPassedValue passedMoment(std::u16string_view text, RFValueType type, const ShrRegion& region) {
    const ShrDateOrders known(region, !region.language.empty());
    const ShrDateReadings readings = known.read(text, type == RFValueType::date);
    std::vector<ShrDateOrder> orders = readings.orders();
    const std::optional<ShrDateOrder> usual = known.usual(text);
    if (orders.size() > 1 && !readings.areSame()) {
        // "03/04/2026" from an unknown region ends here with both days in the doubt, whereas
        // "03.04.2026" has dots and goes on as 3 April.
        if (!usual || !readings.in(*usual))
            return {std::nullopt, readings.daysIn(orders)};
        orders = {*usual};
    }
    if (orders.empty())
        return {};
    // One order is left, or all give the same day, so the first will do. Midnight gives a mere day
    // the time that a datetime needs before it is converted to the type.
    const RFDateTime moment = readings.in(orders.front())->withMidnight();
    return {RFValue(RFValueView::ofDateTime(moment, RFValueType::datetime)).convertedTo(type), {}};
}

// Beside the words that pages show.
constexpr std::u16string_view kYes[] = {u"y",  u"j",  u"si",  u"on",  u"ein", u"да", u"jah", u"taip", u"jā",
                                        u"हाँ", u"हां", u"نعم", u"بله", u"네",  u"ใช่", u"có",  u"ya"};
constexpr std::u16string_view kNo[] = {u"n",   u"off",    u"aus", u"nē",    u"नहीं",  u"لا",
                                       u"خیر", u"아니오", u"ไม่",  u"không", u"tidak"};

// So that nobody takes its point for another sign: "1.2340".
std::u16string inClearForm(std::u16string number) {
    // "1.234" becomes "1.2340", which no longer looks like a group of thousands and is the same
    // number. "1.23" stays.
    constexpr size_t kOfThousands = 4; // ".000"
    if (number.size() > kOfThousands && number[number.size() - kOfThousands] == u'.')
        number += u'0';
    return number;
}

} // namespace

ShrNumberReadings shrReadNumberInAnyWay(std::u16string_view text, const ShrRegion& region) {
    if (std::optional<ShrNumberReadings> readings = readPlainNumber(text))
        return std::move(*readings);
    // Must come before the currency is taken, since takeCurrency knows no digits but 0 to 9.
    std::u16string plain = shrWithPlainSigns(text);
    std::u16string currency = takeCurrency(plain, region);
    // The "e" of "1e5" may stay. Any other letter left after the currency means that this is no
    // number, but the currency is still reported.
    const auto isOfWord = [](char16_t c) { return ShrIsLetter(c) && c != u'e' && c != u'E'; };
    if (std::ranges::any_of(plain, isOfWord)) // as in most texts
        return {{}, {}, std::move(currency)};
    return {readNumber(plain, kWithPoint), readNumber(plain, kWithComma), std::move(currency)};
}

// True also for one reading or none, so callers look at orders() as well. Comparing each with the
// one before is enough, as equality carries over.
bool ShrDateReadings::areSame() const {
    const std::optional<RFDateTime>* known = nullptr;
    for (const std::optional<RFDateTime>& reading : *this) {
        if (!reading)
            continue;
        if (known && RFDateTime::compareDates(**known, *reading) != 0)
            return false;
        known = &reading;
    }
    return true;
}

std::vector<ShrDateOrder> ShrDateReadings::orders() const {
    std::vector<ShrDateOrder> orders;
    for (const ShrDateOrder order : {ShrDateOrder::dayFirst, ShrDateOrder::monthFirst, ShrDateOrder::yearFirst})
        if (in(order))
            orders.push_back(order);
    return orders;
}

// The orders must be those that have a reading, as orders() gives them: each is dereferenced
// without a test.
std::u16string ShrDateReadings::daysIn(const std::vector<ShrDateOrder>& orders) const {
    std::u16string days;
    for (const ShrDateOrder order : orders)
        days += (days.empty() ? u"" : u" or ") + rfDateTimeText(in(order)->dateOnly());
    return days;
}

// Three copies of the region differ in their short date alone, so that one parser can be run in
// each order. m_own keeps the region unchanged, and is empty where its order is not to be relied
// on.
ShrDateOrders::ShrDateOrders(const ShrRegion& region, bool isOrderKnown)
    : m_regions{region, region, region}, m_own(isOrderKnown ? std::optional(region) : std::nullopt) {
    for (size_t order = 0; order < m_regions.size(); ++order)
        m_regions[order].shortDate = kOrders[order];
}

static bool beginsWithDay(std::u16string_view text) {
    const size_t length = size_t(std::ranges::find_if_not(text, ShrIsDigit) - text.begin());
    // Two digits compare as text just as they do as numbers. "26" may be a day, "85" may not, and
    // the four digits of "2026" are too long.
    return length == 1 || (length == 2 && text.substr(0, 2) <= u"31");
}

static constexpr size_t kLengthOfDay = 10; // 2012-03-01

// "2012:03:01", as cameras write days.
static bool hasColonsInDay(std::u16string_view text) {
    constexpr size_t kYear = 4, kMonth = 7;
    return text.size() >= kLengthOfDay && text[kYear] == u':' && text[kMonth] == u':' &&
           std::ranges::all_of(text.substr(0, kYear), ShrIsDigit) &&
           (text.size() == kLengthOfDay || text[kLengthOfDay] == u' ');
}

ShrDateReadings ShrDateOrders::read(std::u16string_view text, bool isForDay) const {
    if (hasColonsInDay(text)) {
        std::u16string day(text);
        // Changes the day alone, so the colons of a time behind it stay. The call to itself ends
        // there, since the fifth character is now a hyphen.
        std::replace(day.begin(), day.begin() + kLengthOfDay, u':', u'-');
        return read(day, isForDay);
    }
    // A plain moment reads the same in all orders. Filling all three places makes areSame() true,
    // so that no caller sees a doubt.
    if (const std::optional<RFDateTime> moment = shrPlainMoment(text, m_regions[0]))
        return {{moment->withMidnight(), moment->withMidnight(), moment->withMidnight()}};
    if (const std::optional<ShrDateReadings> readings = readNumbers(text, m_regions[0]))
        return *readings;
    ShrDateReadings readings;
    const std::u16string plain = shrWithPlainSigns(text);
    for (size_t order = 0; order < readings.size(); ++order) {
        // A text with a zone is tried first in each order, then one without. An order in which
        // neither parser succeeds stays empty.
        readings[order] = ShrZonedTimeParse(plain, m_regions[order], isForDay);
        if (!readings[order])
            readings[order] = ShrDateTimeParse(plain, ShrDateTimeKind::dateTime, m_regions[order]);
    }
    // Two digits in front may be a year where dates look like 26-01-31, and to those who write it first.
    const std::optional<ShrDateOrder> usual = m_own ? ownOrder(plain, readings) : std::nullopt;
    // "26-01-31" keeps its reading as 2026 for its hyphens. "31.11.26" has dots and begins like a
    // day, so 2031 is dropped. "85/01/31" can begin with no day and keeps the year if that is its
    // one reading.
    const bool mayBeginWithYear =
        shrHasWholeYear(plain) || usual == ShrDateOrder::yearFirst ||
        (signOf(plain) == u'-' && std::ranges::none_of(plain, [](char16_t c) { return ShrIsAlphabetic(c); }));
    // 31.11.26 is a day that there is not, and none of 2031.
    if (!mayBeginWithYear && (readings.orders().size() > 1 || beginsWithDay(plain)))
        readings[size_t(ShrDateOrder::yearFirst)].reset();
    return readings;
}

std::optional<RFDateTime> ShrDateOrders::firstDayOf(std::u16string_view month) const {
    // Without a whole year, "March 12" could be a day as well as a month.
    if (!shrHasWholeYear(month))
        return std::nullopt;
    const std::u16string text(month);
    // One form for each way to write a month: "March 2026" becomes "1 March 2026", "2026-03"
    // becomes "2026-03-01", and "03/2026" becomes "1/03/2026", which needs the region that puts
    // the day first.
    for (const std::u16string& day : {u"1 " + text, text + u"-01", u"1/" + text})
        if (const auto first = ShrDateTimeParse(shrWithPlainSigns(day), ShrDateTimeKind::date, m_regions[0]))
            return first->dateOnly();
    return std::nullopt;
}

// That in which people of the region read it.
std::optional<ShrDateOrder> ShrDateOrders::ownOrder(std::u16string_view text, const ShrDateReadings& readings) const {
    // The order counts just when the region sees a single moment. Where several orders give that
    // day, as in 03/03/2026, the first of them is returned.
    const std::vector<RFDateTime> meant = shrMomentsMeant(text, ShrDateTimeKind::dateTime, *m_own);
    for (const ShrDateOrder order : readings.orders())
        if (meant.size() == 1 && RFDateTime::compareDates(*readings.in(order), meant[0]) == 0)
            return order;
    return std::nullopt;
}

// Nobody writes the month first with dots.
bool ShrDateOrders::isToldBySigns(std::u16string_view text) const {
    return signOf(text) == u'.' && usual(text) == ShrDateOrder::dayFirst;
}

std::optional<ShrDateOrder> ShrDateOrders::usual(std::u16string_view text) const {
    // read() calls ownOrder and not this method, so the two do not run in a circle.
    if (m_own)
        return ownOrder(shrWithPlainSigns(text), read(text, false));
    return signOf(text) == u'.' ? std::optional(ShrDateOrder::dayFirst) : std::nullopt;
}

ShrPassedValue shrReadPassed(std::u16string_view text, RFValueType type, const ShrRegion& region) {
    // Blanks belong to a text and are kept; for other types they are trimmed. The plain form wins
    // at once, so "12.500" as a decimal is 12.5 here, without a doubt.
    if (std::optional<RFValue> plain = RFValue::parse(rfIsText(type) ? text : ShrTrim(text), type))
        return {std::move(plain), {}};
    if (rfIsNumeric(type) && RFValue::parse(ShrTrim(text), RFValueType::decimal))
        return {}; // 1.005 is not 1005 where only whole numbers fit
    if (rfIsNumeric(type))
        return passedNumber(text, type, region);
    if (type != RFValueType::time)
        return rfIsDateTime(type) ? passedMoment(text, type, region) : ShrPassedValue();
    const auto time = ShrDateTimeParse(text, ShrDateTimeKind::time, region);
    return {time ? std::optional<RFValue>(RFValueView::ofDateTime(*time, type)) : std::nullopt, {}};
}

ShrPassedValue shrReadWritten(std::u16string_view text, RFValueType type, bool isWhole) {
    ShrPassedValue passed = shrReadPassed(text, type);
    if (rfIsDateTime(type) && passed.doubt.empty()) { // a cell takes "18.00" and "5.3.", too
        // The second opinion on moments: both readings must agree where both exist, and one alone
        // is enough.
        const std::optional<RFValue> typed = ShrParseValue(text, type);
        if (passed.value && typed && rfCompareValues(*passed.value, *typed) != 0) {
            const auto textOf = [](const RFValue& moment) {
                const RFDateTime& own = moment.view().dateTime;
                return rfDateTimeText(own.hasDate() ? own.dateOnly() : own);
            };
            return {std::nullopt, textOf(*passed.value) + u" or " + textOf(*typed)};
        }
        return {passed.value ? passed.value : typed, {}};
    }
    if (!passed.value || passed.value->isNull() || !rfIsNumeric(type))
        return passed;
    std::vector<std::u16string> meant = shrNumbersMeant(text, *ShrUserRegion());
    // In a column of whole numbers a point rather parts thousands. "1.234" was read as 1.234, the
    // comma reading adds 1234, and the doubt becomes "1234 or 1.2340".
    if (const std::optional<std::u16string> other = shrReadNumberInAnyWay(text, ShrRegion()).withComma;
        isWhole && other)
        meant.push_back(*other);
    // The first meaning with another value ends it. Those that do not fit the type, or equal the
    // value, raise no doubt.
    for (const std::u16string& number : meant)
        if (const std::optional<RFValue> other = RFValue::parse(number, type);
            other && rfCompareValues(*other, *passed.value) != 0)
            return {std::nullopt, number + u" or " + inClearForm(std::u16string(passed.value->view().asText()))};
    return passed;
}

// The first list that knows the word decides: the short words above, then the words of pages, then
// those of databases and spreadsheets, which come as 1 or 0 and are turned into true or false.
std::optional<bool> shrReadYesOrNo(std::u16string_view word) {
    const auto isIt = [&](std::u16string_view known) { return shrIsSameText(word, known); };
    if (std::ranges::any_of(kYes, isIt))
        return true;
    if (std::ranges::any_of(kNo, isIt))
        return false;
    if (const std::optional<bool> shown = shrAnswerOnPages(word))
        return shown;
    const std::optional<RFValue> answer = ShrParseAnswer(word, RFValueType::longInteger);
    return answer ? std::optional(answer->view().longInteger != 0) : std::nullopt;
}
