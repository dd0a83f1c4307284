#include "rf/output/import/named/unclear_values.h"

#include "platform/locale.h"
#include "rf/output/import/named/book_sides.h"
#include "runtime/log.h"
#include "runtime/settings.h"
#include "runtime/text/characters.h"
#include "runtime/text/datetime_input.h"
#include "runtime/text/folding.h"
#include "runtime/text/number_input.h"
#include "runtime/text/region_words.h"
#include "runtime/text/text.h"
#include "runtime/value/clocks.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>
#include <cmath>
#include <unicode/ucurr.h>

// Whether the number can be read in one way only. Three digits behind a sign may be a fraction or thousands.
static bool isPlain(std::u16string_view text, char16_t decimalPoint) {
    text.remove_prefix(text.starts_with(u'-'));
    const size_t point = std::min(text.find(decimalPoint), text.size());
    const std::u16string_view behind = text.substr(std::min(point + 1, text.size()));
    return point > 0 && behind.size() != 3 && std::ranges::all_of(text.substr(0, point), ShrIsDigit) &&
           std::ranges::all_of(behind, ShrIsDigit);
}

// As in Vietnam and Chile: "250.000" is no amount with three digits behind the point there.
bool rfHasNoCents(const ShrRegion& region) {
    const CVLocaleSettings locale = cvLocaleSettings(ShrFromUtf8(region.language));
    const auto currency = locale.find(u"sCurrencyCode");
    UErrorCode error = U_ZERO_ERROR;
    return currency != locale.end() &&
           ucurr_getDefaultFractionDigitsForUsage(currency->second.c_str(), UCURR_USAGE_CASH, &error) == 0;
}

bool rfHasCountry(const ShrRegion& region) {
    return !region.language.empty() || !cvUserLanguage().empty() ||
           !ShrProfileGetString(u"intl", u"sShortDate").empty();
}

RFFileEvidence& RFUnclearValues::evidence() {
    if (!m_evidence)
        m_evidence.emplace(*m_openAgain(), m_fields, m_orders, m_region);
    return *m_evidence;
}

void RFUnclearValues::guess(Guess kind, size_t field, std::u16string_view text, const std::u16string& meaning,
                            bool isDoubt) {
    if (Told& told = m_guesses[kind]; told.text.empty() || (isDoubt && !told.isDoubt))
        told = {m_rows.place() + u": \"" + std::u16string(text) + u"\" in " + m_fields[field].column + u" is " +
                    meaning,
                isDoubt};
}

void RFUnclearValues::tellGuesses(RFImportDoubts& doubts) const {
    for (const auto& [text, isDoubt] : m_guesses)
        if (isDoubt)
            doubts.add(text);
        else if (!text.empty())
            ShrLog(ShrLogSeverity::warning, text);
}

bool RFUnclearValues::isWord(size_t field, std::u16string_view text) {
    if (evidence().isNoValue(text))
        return false;
    constexpr std::u16string_view kWordsOfPeople[] = {u"NA", u"N/A", u"None"};
    guess(Guess::word, field, text,
          u"a text. Where it means no value, leave the field empty, and else put it in quotes",
          std::ranges::count(kWordsOfPeople, text) == 0);
    return true;
}

// The column's other dates tell the order of day and month, or else the signs in the date and the user's region.
RFUnclearValues::Reading RFUnclearValues::readDate(size_t field, std::u16string_view text) {
    constexpr std::u16string_view kNoDateOfMariaDb = u"0000-00-00";
    if (text.starts_with(kNoDateOfMariaDb))
        return {};
    const ShrDateReadings readings = m_orders.read(text, m_fields[field].type == RFValueType::date);
    std::vector<ShrDateOrder> orders = readings.orders();
    if (orders.empty()) {
        const std::vector<RFDateTime> meant = shrMomentsMeant(text, ShrDateTimeKind::dateTime, m_region);
        if (meant.size() == 1)
            guess(Guess::year, field, text, rfDateTimeText(meant[0]) + u": days without a year are those of this year");
        return {std::u16string(text)};
    }
    if (readings.areSame())
        orders.resize(1);
    else
        std::erase_if(orders, [&](ShrDateOrder order) { return !evidence().of(field).orders[size_t(order)]; });
    const std::optional<ShrDateOrder> usual = orders.size() > 1 ? m_orders.usual(text) : std::nullopt;
    if (usual && std::erase(orders, *usual) > 0) {
        if (!m_orders.isToldBySigns(text))
            guess(Guess::order, field, text,
                  readings.daysIn({*usual}) + u", as your region writes it, and not " + readings.daysIn(orders));
        orders = {*usual};
    }
    if (orders.size() != 1) // also in a column with dates of both kinds
        return {{}, u"it may be " + readings.daysIn(readings.orders())};
    if (!shrHasWholeYear(text))
        guess(Guess::year, field, text, readings.daysIn(orders) + u": years of two digits are those from 1950 to 2049");
    const RFDateTime day = *readings.in(orders.front());
    return {rfDateTimeText(day) + rfZoneText(day)};
}

bool RFUnclearValues::holdsOnly(RFValueType type, size_t field) {
    if (std::exchange(m_fields[field].type, type) != type)
        m_evidence.reset(); // it knows nothing of this field yet
    return !evidence().of(field).hasWords;
}

bool RFUnclearValues::areMostPlain(size_t amount, size_t field, std::u16string_view word) const {
    int64_t more = 0;
    const std::unique_ptr<RFNamedRows> rows = m_openAgain();
    try {
        rows->read([&] {
            const std::u16string_view text = rows->trimmed(amount);
            const bool isNotZero = std::ranges::any_of(text, [](char16_t c) { return ShrIsDigit(c) && c != u'0'; });
            if (isNotZero && (word.empty() || shrIsSameText(rows->trimmed(field), word)))
                more += rfHasSign(text) ? -1 : 1;
            return true;
        });
    } catch (const RFUnreadableFile&) { // the import reports it when it gets there
    }
    return more > 0;
}

// 19% is 0.19. It is refused where other numbers of the column have no sign, as then a 7 may mean 7%.
RFUnclearValues::Reading RFUnclearValues::readNumber(size_t field, std::u16string_view text) {
    Reading reading = readAmount(field, text);
    if (text.find(u'%') == text.npos || reading.plain == text)
        return reading;
    std::u16string number(text);
    std::erase_if(number, [](char16_t c) { return c == u'%' || ShrIsBlank(c); });
    if (evidence().of(field).hasBareNumbers)
        return {{}, u"it may be " + reading.plain + u" or " + number + u", as others of its column have no %"};
    guess(Guess::percent, field, text, reading.plain + u", and not " + number);
    return reading;
}

// The column's other numbers tell which sign stands before the fraction, or else the user's region does. A number that
// fits neither stays as it is, and is refused.
RFUnclearValues::Reading RFUnclearValues::readAmount(size_t field, std::u16string_view text) {
    if (isPlain(text, m_region.decimalPoint)) // as most are
        return {std::u16string(text)};
    const int digitsKept = m_fields[field].digitsKept;
    const ShrNumberReadings readings = rfReadNumberOfFile(text, digitsKept == 0, m_region);
    if (readings.withPoint && std::ranges::none_of(text, ShrIsDigit))
        guess(Guess::zero, field, text, u"0. Leave the field empty where there is no amount");
    if (!readings.currency.empty()) {
        // "zł" and "PLN" are one in Poland.
        const auto isIt = [&](std::u16string_view name) { return ShrEqualsIgnoringCase(name, readings.currency); };
        const bool isOwn = std::ranges::any_of(shrCurrencyNames(m_region), isIt);
        const std::u16string& currency = isOwn ? m_region.currencySymbol : readings.currency;
        const std::u16string& known = m_currencies.try_emplace(field, currency).first->second;
        if (known != currency)
            return {{}, u"the amounts above it are in " + known};
    }
    const auto inRegion = [this](std::u16string number) {
        std::ranges::replace(number, u'.', m_region.decimalPoint);
        return number;
    };
    const bool hasComma = m_usesCommas && !m_rows.hasCommas;
    const auto& [usual, other] = hasComma ? std::pair(readings.withComma, readings.withPoint)
                                          : std::pair(readings.withPoint, readings.withComma);
    if (usual == other || !other)
        return {usual ? inRegion(*usual) : std::u16string(text)};
    const RFFileEvidence::Field& all = evidence().of(field);
    const bool isUsual = hasComma ? all.hasComma : all.hasPoint, isOther = hasComma ? all.hasPoint : all.hasComma;
    if (isOther && !isUsual)
        return {inRegion(*other)};
    if (!isOther || !usual)
        return {usual ? inRegion(*usual) : std::u16string(text)};

    // In a file with commas, "250.000" of money has hardly three digits behind the point.
    const bool isTooFine = m_rows.hasCommas && m_usesCommas && digitsKept < 3;
    const bool isWhole = isTooFine && m_hasNoCents;
    // In France, "1.250" may be meant either way.
    const bool hasOneMeaning = digitsKept == 0 || shrNumbersMeant(text, m_region, digitsKept).size() < 2;
    const bool isKnown = m_rows.hasCommas || (rfHasCountry(m_region) && hasOneMeaning);
    const std::u16string writer = m_rows.hasCommas && !isWhole ? u"files with commas have" : u"your region writes",
                         meant = inRegion(isWhole ? *other : *usual), unlikely = inRegion(isWhole ? *usual : *other);
    std::u16string way;
    if (isTooFine && !isWhole)
        way = u". LC_ALL=en_US.UTF-8 says the first, and semicolons between the values the second";
    else if (!isKnown)
        way = u". A region decides, as in LC_ALL=en_US.UTF-8 or LC_ALL=de_DE.UTF-8";
    guess(Guess::number, field, text, meant + u", as " + writer + u" it, and not " + unlikely + way, !way.empty());
    return {meant};
}

void RFUnclearValues::noteIfShortened(size_t field, std::u16string_view text) {
    const size_t power = std::min(text.find_first_not_of(u"0123456789.,-"), text.size());
    if (power > 0 && text.substr(power).starts_with(u"E+1")) // of ten digits or more
        guess(Guess::shortened, field, text, u"a long number that a spreadsheet has shortened: save all its digits",
              true);
}

// Of seconds since 1970, or of milliseconds.
std::u16string RFUnclearValues::readMoment(size_t field, std::u16string_view count) {
    constexpr double kBeyondTimes = 1e15;
    constexpr int64_t kSecondsOfDay = 24 * 60 * 60;
    const std::optional<RFValue> number = RFValue::parse(count, RFValueType::number);
    const bool isFine = m_rows.hasMomentsOfTables || evidence().of(field).hasMilliseconds;
    const double milliseconds = number ? std::round(number->view().number * (isFine ? 1 : 1000)) : kBeyondTimes;
    if (std::fabs(milliseconds) >= kBeyondTimes)
        return std::u16string(count);
    const auto seconds = int64_t(std::floor(milliseconds / 1000));
    const bool isDay = m_fields[field].type == RFValueType::date && seconds % kSecondsOfDay == 0;
    std::optional<RFDateTime> moment =
        m_rows.hasMomentsOfTables || isDay ? shrTimeOfGreenwich(seconds) : ShrLocalTimeOf(seconds);
    if (!moment)
        return std::u16string(count);
    moment->microseconds = int(int64_t(milliseconds) - seconds * 1000) * 1000;
    return rfDateTimeText(*moment) + rfZoneText(*moment);
}
