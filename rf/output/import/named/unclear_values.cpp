/*
 * Brings the texts of dates, numbers and counted moments into one plain form, and settles those
 * that fit several readings. The text itself is asked first, then the field's other values, and
 * last the user's region. What the other values show is gathered by opening the file again when it
 * is first needed, and is dropped when the fields or their types change. A text that stays open
 * comes back unchanged or with an obstacle that tells why. What had to be assumed is kept once for
 * each kind of guess.
 */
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
#include <unicode/uloc.h>

namespace {

constexpr int64_t kSecondsOfDay = 24 * 60 * 60;

// Whether the number can be read in one way only. Three digits behind a sign may be a fraction or thousands.
bool isPlain(std::u16string_view text, char16_t decimalPoint) {
    text.remove_prefix(text.starts_with(u'-'));
    const size_t point = std::min(text.find(decimalPoint), text.size());
    // Without a sign, point is the length of the text, and the inner min keeps substr from
    // throwing. With a point as the sign, "-12.5" is plain and so is "1250", which has nothing
    // behind; "1.250" and ".5" are not.
    const std::u16string_view behind = text.substr(std::min(point + 1, text.size()));
    return point > 0 && behind.size() != 3 && std::ranges::all_of(text.substr(0, point), ShrIsDigit) &&
           std::ranges::all_of(behind, ShrIsDigit);
}

} // namespace

// As in Vietnam and Chile: "250.000" is no amount with three digits behind the point there.
bool rfHasNoCents(const ShrRegion& region) {
    const std::string language = region.language.empty() ? cvUserLanguage() : region.language;
    UErrorCode error = U_ZERO_ERROR;
    char locale[ULOC_FULLNAME_CAPACITY] = {}; // "vi_Latn_VN" of "vi"
    char16_t currency[4] = {};
    // A currency belongs to a country, so a language alone gets its likely one first. ICU calls do
    // nothing once error holds a failure, so one check covers both, and a failure counts as false.
    uloc_addLikelySubtags(language.c_str(), locale, int32_t(std::size(locale)), &error);
    ucurr_forLocale(locale, currency, int32_t(std::size(currency)), &error);
    return U_SUCCESS(error) && ucurr_getDefaultFractionDigitsForUsage(currency, UCURR_USAGE_CASH, &error) == 0 &&
           U_SUCCESS(error);
}

bool rfHasCountry(const ShrRegion& region) {
    const auto isSet = [](std::u16string_view key) { return !ShrProfileGetString(u"intl", key).empty(); };
    return !region.language.empty() || !cvUserLanguage().empty() || isSet(u"sShortDate") || isSet(u"iDate");
}

RFFileEvidence& RFUnclearValues::evidence() {
    // The reopened rows live until the end of this statement, so what is needed of them has to be
    // taken while the evidence is built.
    if (!m_evidence)
        m_evidence.emplace(*m_openAgain(), m_fields, m_orders, m_region);
    return *m_evidence;
}

void RFUnclearValues::guess(RFGuess::Kind kind, size_t field, std::u16string_view text, const std::u16string& meaning,
                            const std::u16string& other) {
    // A place that is set marks the kind as taken, so later guesses of it change nothing.
    if (m_guesses[kind].place.empty())
        m_guesses[kind] = {m_rows.place() + u": \"" + std::u16string(text) + u"\" in " + m_fields[field].name, meaning,
                           other};
}

bool RFUnclearValues::isWord(size_t field, std::u16string_view text) {
    if (evidence().isNoValue(text))
        return false;
    constexpr std::u16string_view kWordsOfPeople[] = {u"NA", u"N/A", u"None"};
    guess(std::ranges::count(kWordsOfPeople, text) == 0 ? RFGuess::word : RFGuess::wordOfPeople, field, text);
    return true;
}

// Finds the order of day and month from the column's other dates, or else from the signs in the date and the user's
// region. The order that is meant comes first. False when it stays open, as in a column with dates of both kinds.
bool RFUnclearValues::findOrder(size_t field, std::u16string_view text, std::vector<ShrDateOrder>& orders) {
    const auto isForeign = [&](ShrDateOrder order) { return !evidence().of(field).orders[size_t(order)]; };
    // Orders that the column rules out go, unless that leaves none. Then all stay and usual is
    // empty, which equals no order, so the result is false for two or more.
    const bool isMixed = std::ranges::all_of(orders, isForeign);
    if (!isMixed)
        std::erase_if(orders, isForeign);
    if (orders.size() == 1)
        return true;
    const std::optional<ShrDateOrder> usual = isMixed ? std::nullopt : m_orders.usual(text);
    const auto isUsual = [&](ShrDateOrder order) { return order == usual; };
    const bool isFound = std::ranges::any_of(orders, isUsual);
    std::ranges::stable_partition(orders, isUsual);
    return isFound;
}

RFUnclearValues::Reading RFUnclearValues::readDate(size_t field, std::u16string_view text) {
    constexpr std::u16string_view kNoDateOfMariaDb = u"0000-00-00";
    if (text.starts_with(kNoDateOfMariaDb))
        return {};
    const ShrDateReadings readings = m_orders.read(text, m_fields[field].type == RFValueType::date);
    std::vector<ShrDateOrder> orders = readings.orders();
    if (orders.empty()) {
        if (const std::optional<RFDateTime> first = m_orders.firstDayOf(text)) {
            guess(RFGuess::monthOnly, field, text, rfDateTimeText(*first));
            return {rfDateTimeText(*first)};
        }
        const std::vector<RFDateTime> meant = shrMomentsMeant(text, ShrDateTimeKind::dateTime, m_region);
        // The one moment meant is noted as a guess, but the text itself is returned as it came.
        if (meant.size() == 1 && m_fields[field].type != RFValueType::time) {
            const bool mayBeMonth = (ShrIsAlphabetic(text[0]) || text.find(u'/') != text.npos) &&
                                    !evidence().of(field).hasShortDays; // "Jan-26", "01/26"
            guess(mayBeMonth ? RFGuess::month : RFGuess::yearLeftOut, field, text, rfDateTimeText(meant[0]));
        }
        return {std::u16string(text)};
    }
    // In 05/05/2024 day and month may change places without changing the day, so no order has to
    // be found or guessed.
    if (readings.areSame())
        orders.resize(1);
    else if (!findOrder(field, text, orders))
        return {{}, u"it may be " + readings.daysIn(orders)};
    if (m_guesses[RFGuess::century].place.empty() && !shrHasWholeYear(text))
        guess(RFGuess::century, field, text, readings.daysIn({orders.front()}));
    // Several orders are left here when usual() chose between them. The first is the meaning, the
    // rest are what it might have been.
    if (m_guesses[RFGuess::order].place.empty() && orders.size() > 1 && !m_orders.isToldBySigns(text))
        guess(RFGuess::order, field, text, readings.daysIn({orders.front()}),
              readings.daysIn({orders.begin() + 1, orders.end()}));
    RFDateTime day = *readings.in(orders.front());
    if (m_fields[field].type == RFValueType::date && day.hasTime()) {
        // A date field drops the time. "2024-03-05 00:00:00" loses nothing by that; "2024-03-05
        // 14:30" does, and is noted.
        if (RFDateTime::compareTimes(day, RFDateTime::time(0, 0, 0)) != 0)
            guess(RFGuess::clock, field, text, rfDateTimeText(day.dateOnly()));
        day = day.dateOnly();
    }
    return {rfDateTimeText(day) + rfZoneText(day)};
}

bool RFUnclearValues::mayBe(RFValueType type, std::u16string_view text) const {
    if (rfMeansNothing(text, type) || RFValue::parse(text, type) || ShrParseAnswer(text, type))
        return true;
    const ShrNumberReadings number = rfReadNumberOfFile(text, false, m_region);
    return rfIsNumeric(type) ? number.withPoint || number.withComma
                             : !m_orders.read(text, type == RFValueType::date).orders().empty() ||
                                   !shrMomentsMeant(text, ShrDateTimeKind::time, m_region).empty();
}

bool RFUnclearValues::holdsOnly(RFValueType type, size_t field) {
    // The type is tried out: the evidence is gathered anew with it, and a field with words gets
    // its former type back. A field that was not there stays among the fields either way, marked
    // isBeside.
    const auto [known, isNew] = m_fields.try_emplace(field, RFFileField{.isBeside = true});
    const RFValueType before = std::exchange(known->second.type, type);
    if (before != type || isNew)
        m_evidence.reset(); // it knows nothing of this field yet
    const bool isIt = !evidence().of(field).hasWords;
    if (!isIt)
        known->second.type = before;
    return isIt;
}

void RFUnclearValues::readAgain(const std::function<void(const RFNamedRows&)>& look) const {
    // Opening stands outside the try, so an RFUnreadableFile from it reaches the caller. One that
    // comes while rows are read ends the look quietly.
    const std::unique_ptr<RFNamedRows> rows = m_openAgain();
    try {
        rows->read([&] {
            look(*rows);
            return true;
        });
    } catch (const RFUnreadableFile&) { // the import reports it when it gets there
    }
}

// 19% is 0.19. It is refused where other numbers of the column have no sign, as then a 7 may mean 7%.
RFUnclearValues::Reading RFUnclearValues::readNumber(size_t field, std::u16string_view text) {
    Reading reading = readAmount(field, text);
    const size_t sign = text.find(u'%');
    if (sign == text.npos || reading.plain == text || !reading.obstacle.empty())
        return reading;
    // The second reading, without the sign, gives the 19 beside the 0.19: both go into the
    // obstacle or the guess.
    std::u16string number(text);
    number.erase(sign, 1);
    number = readAmount(field, number).plain;
    if (evidence().of(field).hasLargeNumbers)
        return {{}, u"it may be " + reading.plain + u" or " + number + u", as others of its column have no %"};
    guess(RFGuess::percent, field, text, reading.plain, number);
    return reading;
}

// The column's other numbers tell which sign stands before the fraction, or else the user's region does. A number that
// fits neither stays as it is, and is refused.
RFUnclearValues::Reading RFUnclearValues::readAmount(size_t field, std::u16string_view text) {
    if (isPlain(text, m_region.decimalPoint))
        return {std::u16string(text)};
    const ShrNumberReadings readings = rfReadNumberOfFile(text, m_fields[field].digitsKept == 0, m_region);
    if (readings.withPoint && std::ranges::none_of(shrWithPlainSigns(text), ShrIsDigit))
        guess(RFGuess::zero, field, text, u"0");
    if (!readings.currency.empty()) {
        // "zł" and "PLN" are one in Poland.
        const auto isIt = [&](std::u16string_view name) { return ShrEqualsIgnoringCase(name, readings.currency); };
        const bool isOwn = std::ranges::any_of(shrCurrencyNames(m_region), isIt);
        const std::u16string& currency = isOwn ? m_region.currencySymbol : readings.currency;
        // The first currency met in a field stays for it, and a later amount in another is
        // refused, as "5 $" after "5 €". Amounts without a currency are not compared.
        const std::u16string& known = m_currencies.try_emplace(field, currency).first->second;
        if (known != currency)
            return {{}, u"the amounts above it are in " + known};
    }
    const auto inRegion = [this](std::u16string number) {
        std::ranges::replace(number, u'.', m_region.decimalPoint);
        return number;
    };
    const bool hasComma = m_usesCommas && !m_rows.hasCommas;
    // The usual reading goes by the sign expected here, a comma if the user writes one and commas
    // do not separate the fields. For "1.250" usual is then 1250, and other is 1.250.
    const auto& [usual, other] = hasComma ? std::pair(readings.withComma, readings.withPoint)
                                          : std::pair(readings.withPoint, readings.withComma);
    if (usual == other || !other)
        return {usual ? inRegion(*usual) : std::u16string(text)};
    const RFFileEvidence::Field& all = evidence().of(field);
    const bool isUsual = hasComma ? all.hasComma : all.hasPoint, isOther = hasComma ? all.hasPoint : all.hasComma;
    // The column speaks for the other sign alone, or the usual one gives no number: "1.250" then
    // stays one and a quarter, written with the region's sign.
    if (isOther && !(isUsual && usual))
        return {inRegion(*other)};
    if (!usual)
        return {std::u16string(text)};
    const int digitsKept = m_fields[field].digitsKept;
    // Both signs fit the column here, so a field that keeps digits refuses what still has several
    // meanings.
    if (isOther && digitsKept != 0 && shrNumbersMeant(text, m_region, digitsKept).size() > 1)
        return {{}, u"it may be " + *usual + u" or " + *other};
    const bool isTooFine = m_rows.hasCommas && m_usesCommas && digitsKept < 3; // "250.000" of money
    if (isTooFine && !readings.currency.empty())                               // and "250.000 €" is no fraction
        return {inRegion(*other)};
    if (isOther)
        guess(isTooFine                ? RFGuess::tooFine
              : m_rows.hasCommas       ? RFGuess::numberOfCommas
              : rfHasCountry(m_region) ? RFGuess::numberOfRegion
                                       : RFGuess::numberOfNobody,
              field, text, inRegion(*usual), inRegion(*other));
    // A field that keeps no digits gets "250.000" as 250, since the sign and what follows are cut
    // off.
    return {
        inRegion(isTooFine && digitsKept == 0 ? usual->substr(0, usual->find(u'.')) : *usual)}; // no more than zeros
}

void RFUnclearValues::noteIfShortened(size_t field, std::u16string_view text) {
    constexpr std::u16string_view kPower = u"E+12";
    if (text.size() <= kPower.size())
        return;
    const std::u16string_view power = text.substr(text.size() - kPower.size());
    // In "4.00638E+12" the last four characters are the power, and the seven before it are digits
    // and signs. The exponent needs two digits from 10 up, so E+09 is not noted.
    const bool isLong = power.starts_with(u"E+") && power[2] != u'0' && ShrIsDigit(power[2]) && ShrIsDigit(power[3]);
    if (isLong && text.find_first_not_of(u"0123456789.,-") == text.size() - kPower.size())
        guess(RFGuess::shortened, field, text);
}

// Of seconds since 1970, or of milliseconds.
std::u16string RFUnclearValues::readMoment(size_t field, std::u16string_view count) {
    constexpr double kBeyondTimes = 1e12;
    const std::optional<RFValue> number = RFValue::parse(count, RFValueType::number);
    const bool isFine = m_rows.hasMomentsOfTables || evidence().of(field).hasMilliseconds;
    // Brought to seconds with three decimals: "1700000000123" as milliseconds is 1700000000.123.
    // What does not parse gets the limit itself and goes back unchanged, like a number too large
    // for the cast below.
    const double seconds = number ? std::round(number->view().number * (isFine ? 1 : 1000)) / 1000 : kBeyondTimes;
    if (std::fabs(seconds) >= kBeyondTimes)
        return std::u16string(count);
    const auto whole = int64_t(std::floor(seconds));
    // 1700006400 is midnight of 2023-11-15 in Greenwich. West of it the local time is still on the
    // day before, so a date field reads whole days as Greenwich has them.
    const bool isDay = m_fields[field].type == RFValueType::date && whole % kSecondsOfDay == 0;
    std::optional<RFDateTime> moment =
        m_rows.hasMomentsOfTables || isDay ? shrTimeOfGreenwich(whole) : ShrLocalTimeOf(whole);
    if (!moment)
        return std::u16string(count);
    // Floor keeps the rest from being negative: -0.5 is second -1 and 500000 microseconds. As
    // seconds were rounded to thousandths, the rest cannot reach a whole second.
    moment->microseconds = int(std::lround((seconds - double(whole)) * 1000)) * 1000;
    return rfDateTimeText(*moment) + rfZoneText(*moment);
}
