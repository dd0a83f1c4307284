/*
 * Reads dates and times as people type them, in the order and with the words of a region.
 * shrMomentsMeant first tries the plain numeric forms, then has words replaced by single signs (A
 * to L for months, w for a weekday, a and p for the halves of the day) and tries the text as a
 * time, as a date and as both, split at different places. It returns each day the text may mean,
 * and ShrDateTimeParse accepts a text only if there is exactly one. ShrDateParseAs repeats that
 * with other date patterns, and ShrZonedTimeParse takes off the zone before it and converts the
 * result to local time.
 */
#include "runtime/text/datetime_input.h"

#include "runtime/text/characters.h"
#include "runtime/text/number_input.h"
#include "runtime/text/region_words.h"
#include "runtime/text/text.h"
#include "runtime/value/clocks.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>
#include <ctime>
#include <span>
#include <vector>

namespace {

constexpr std::u16string_view kDateSigns = u"/-., ";

bool isOneOf(char16_t c, std::u16string_view signs) {
    return signs.find(c) != signs.npos;
}

// Takes texts whose words are signs already: "12 G 2026 14h05".
class Reader {
public:
    // Keeps a view, so the text must outlive the reader. A copy of a reader remembers a position,
    // and assigning it back undoes what was taken since.
    explicit Reader(std::u16string_view text) : m_text(text) {}

    bool isAtEnd() const { return m_text.empty(); }
    std::u16string_view rest() const { return m_text; }

    std::u16string_view takeAll(std::u16string_view signs) {
        const size_t length = std::min(m_text.find_first_not_of(signs), m_text.size());
        const std::u16string_view taken = m_text.substr(0, length);
        m_text.remove_prefix(length);
        return taken;
    }
    // Returns 0 and takes nothing when no sign fits, so callers can use the result as a condition.
    char16_t takeOne(std::u16string_view signs) {
        if (m_text.empty() || !isOneOf(m_text[0], signs))
            return 0;
        const char16_t taken = m_text[0];
        m_text.remove_prefix(1);
        return taken;
    }
    std::u16string_view takeDigits() { return takeAll(u"0123456789"); }
    void skipBlanks() { takeAll(u" "); }

private:
    std::u16string_view m_text;
};

// Gives 0 for no digits and does not check for overflow: callers limit the length first, to four
// digits at most.
int numberOf(std::u16string_view digits) {
    int number = 0;
    for (const char16_t c : digits)
        number = number * 10 + (c - u'0');
    return number;
}

// "14:05:30.5", "14h05", "2 p", "p 2:05". Into a field for times people also type "14.05".
std::optional<RFDateTime> readTime(std::u16string_view text, const ShrRegion& region, bool isTyped = false) {
    const std::u16string point(1, region.decimalPoint);
    Reader reader(text);
    // The t is the one between date and time, as in "2026-01-05T10:20", which may be left in front
    // of the clock.
    reader.takeAll(u" t.");
    char16_t half = reader.takeOne(u"ap");
    reader.takeAll(u" .");
    const std::u16string_view hours = reader.takeDigits();
    if (hours.empty() || hours.size() > 2)
        return std::nullopt;
    int hour = numberOf(hours), parts[2] = {}, microseconds = 0; // minute and second
    bool isTime = false, hasSecond = false;
    // Runs once for the minute and once for the second; a missing part stays 0.
    for (int& part : parts) {
        const bool isMinute = &part == &parts[0];
        // A sign without digits behind it is given back. In "14h" the h is taken as a separator
        // first, then returned, so that it can be read as the unit below and make this 14:00.
        const Reader before = reader;
        reader.skipBlanks();
        const char16_t sign = reader.takeOne((!isMinute ? u":m" : isTyped ? u":h." : u":h") + region.timeSeparator);
        reader.skipBlanks();
        const std::u16string_view digits = reader.takeDigits();
        // A colon has to be followed by digits: "14:" goes on to the length check and fails there,
        // while "14h" is complete.
        if (sign == 0 || (digits.empty() && sign != u':')) {
            reader = before;
            break;
        }
        reader.skipBlanks();
        const bool hasUnit = reader.rest().starts_with(isMinute ? u'm' : u's'); // "14時5分", but not "14:5"
        if (digits.size() != 2 && !(digits.size() == 1 && hasUnit))
            return std::nullopt;
        part = numberOf(digits);
        isTime = true;
        hasSecond = !isMinute;
    }
    if (hasSecond && reader.takeOne(u".,:" + point)) {
        const std::u16string_view digits = reader.takeDigits();
        if (digits.empty())
            return std::nullopt;
        // Digits fill six places from the left: "5" becomes 500000, and what follows the sixth
        // digit is dropped.
        for (size_t i = 0; i < 6; ++i)
            microseconds = microseconds * 10 + (i < digits.size() ? digits[i] - u'0' : 0);
    }
    reader.skipBlanks();
    const char16_t unit = reader.takeOne(u"hms");
    reader.takeAll(u" .");
    // With a half of the day in front, one at the end is left unread, so "p 2:05 p" fails the
    // check for the end.
    half = half ? half : reader.takeOne(u"ap");
    reader.takeAll(u" .");
    // A number alone is no time: "14" needs a minute, a half of the day or an h. With a half,
    // hours above 12 are refused, as in "14 p".
    if (!reader.isAtEnd() || !(isTime || half || unit == u'h') || (half && hour > 12))
        return std::nullopt;
    // 12 counts as 0 within its half: "12 a" gives 0, "12 p" gives 12 and "2 p" gives 14.
    if (half)
        hour = hour % 12 + (half == u'p' ? 12 : 0);
    return RFDateTime::checkedTime(hour, parts[0], parts[1], microseconds);
}

// The letters of a pattern in their order, without names of weekdays: "dmy".
std::u16string orderOf(std::u16string_view pattern) {
    std::u16string order;
    for (size_t at = 0; at < pattern.size();) {
        const char16_t letter = ShrLower(pattern[at]);
        // Goes by runs of the same letter, since the length tells a day from a weekday: "dddd, d.
        // MMMM yyyy" skips the run of four and gives "dmy".
        const size_t end = std::min(pattern.find_first_not_of(pattern[at], at), pattern.size());
        if (isOneOf(letter, u"dmy") && !(letter == u'd' && end - at > 2) && order.find(letter) == order.npos)
            order += letter;
        at = end;
    }
    return order;
}

std::u16string ownOrder(const ShrRegion& region) {
    const std::u16string own = orderOf(region.shortDate);
    // A pattern that lacks day, month or year counts as month first, so callers can rely on three
    // letters.
    return own.size() == 3 ? own : u"mdy";
}

// In which orders a date of numbers may be meant, by the sign between them. A pattern without signs leaves nothing
// open.
std::vector<std::u16string> ordersFor(char16_t sign, bool hasYearAtEnd, const ShrRegion& region) {
    const std::u16string_view pattern = region.shortDate;
    const std::u16string own = ownOrder(region);
    const bool hasSigns = pattern.find_first_not_of(u"dmyDMY") != pattern.npos;
    const bool isOwnSign = sign == u' ' || isOneOf(sign, pattern);
    // Regions that do not begin with the year keep their order, with one exception: under
    // "M/d/yyyy" a dot is a foreign sign, and "3.4.2026" is read as 3 April.
    if (!hasSigns || (own[0] != u'y' && !(own[0] == u'm' && sign == u'.' && !isOwnSign)))
        return {own};
    if (own[0] == u'm')
        return {u"dmy"};
    const bool isAlwaysYearFirst = orderOf(region.longDate).starts_with(u'y');
    // From here on the region writes the year first. Without a four-digit year at the end its own
    // order holds, with day first as a second reading where hasBritishWays is set.
    if (!hasYearAtEnd && (isOwnSign || isAlwaysYearFirst))
        return shrWordsOf(region).hasBritishWays ? std::vector<std::u16string>{u"dmy", own} : std::vector{own};
    // The year stands at the end or the sign is foreign, so the region's order does not help. Dots
    // mean day first; other signs leave both orders open if the region's long date begins with the
    // year or its words say so.
    if (sign == u'.' || !(isAlwaysYearFirst || shrWordsOf(region).hasBothOrders))
        return {u"dmy"};
    return {u"dmy", u"mdy"};
}

struct DateItem {
    // A view into the text that was read; empty when the month came as a name.
    std::u16string_view digits;
    int month = 0; // of a month's name
};

std::optional<RFDateTime> arranged(std::span<const DateItem, 3> items, std::u16string_view order) {
    int year = 0, month = 0, day = 0;
    for (size_t i = 0; i < 3; ++i) {
        const auto& [digits, named] = items[i];
        // A year has two or four digits, day and month at most two, and a named month fits no
        // place but that of the month. This also refuses texts with two month names.
        if ((order[i] == u'y' ? digits.size() != 2 && digits.size() != 4 : digits.size() > 2) ||
            (named != 0 && order[i] != u'm'))
            return std::nullopt;
        const int number = numberOf(digits);
        if (order[i] == u'y')
            year = digits.size() == 4 ? number : ShrWholeYear(number);
        else
            (order[i] == u'm' ? month : day) = named ? named : number;
    }
    return RFDateTime::checkedDate(year, month, day);
}

// All days that the text may be.
std::vector<RFDateTime> readDate(std::u16string_view text, const ShrRegion& region, ShrYear year) {
    constexpr size_t kCompact = 8; // 20240131
    Reader reader(text);
    if (reader.takeOne(u"w"))
        reader.takeAll(kDateSigns);
    std::vector<DateItem> items;
    std::u16string_view gaps[2];
    while (items.size() < 3) {
        DateItem item{reader.takeDigits()};
        if (item.digits.empty())
            if (const char16_t month = reader.takeOne(u"ABCDEFGHIJKL"))
                item.month = month - u'A' + 1;
        if (item.digits.empty() && item.month == 0)
            break;
        // Fills the three items at once, which ends the loop. The gaps stay empty, and the four
        // digits in front make the order "ymd" further down.
        if (items.empty() && item.digits.size() == kCompact)
            items = {{item.digits.substr(0, 4)}, {item.digits.substr(4, 2)}, {item.digits.substr(6)}};
        else
            items.push_back(item);
        if (items.size() < 3)
            gaps[items.size() - 1] = reader.takeAll(kDateSigns);
    }
    const bool isShort = items.size() == 2 && year == ShrYear::mayLack;
    reader.takeAll(isShort ? kDateSigns : u" .");
    // A weekday may also stand at the end. If none follows, the commas and blanks are given back
    // and make the check for the end fail.
    if (const Reader before = reader; reader.takeAll(u", "), !reader.takeOne(u"w"))
        reader = before;
    if (!reader.isAtEnd() || (items.size() != 3 && !isShort))
        return {};

    const std::u16string signs = std::u16string(gaps[0]).append(gaps[1]);
    const size_t firstSign = signs.find_first_not_of(u' ');
    // The first sign that is no blank decides, so "12. 5. 2026" counts as written with dots.
    const char16_t sign = firstSign == signs.npos ? u' ' : signs[firstSign];
    const bool hasYearAtEnd = !isShort && items[2].digits.size() == 4;
    std::vector<std::u16string> orders = ordersFor(sign, hasYearAtEnd, region);
    // thisYear is declared outside the block because the item added there keeps a view of it until
    // the orders are tried.
    std::u16string own = ownOrder(region), thisYear;
    if (isShort) {
        thisYear = ShrIntegerText(RFDateTime::now().year());
        // The current year is appended as the third item, so each order must have its year last:
        // "ymd" becomes "mdy".
        const auto moveYear = [](std::u16string& order) { std::erase(order, u'y'), order += u'y'; };
        std::ranges::for_each(orders, moveYear);
        moveYear(own);
        items.push_back({thisYear});
    }
    // The place of the month's name, or items.size() if there is none. It is taken after the year
    // has been added, so that 3 means none for short dates too.
    const size_t name =
        size_t(std::ranges::find_if(items, [](const auto& item) { return item.month != 0; }) - items.begin());
    const auto isJoint = [](std::u16string_view gap) { return gap.size() == 1 && isOneOf(gap[0], u"/-."); };
    // Two joined numbers after a month's name are day and month themselves, so the word in front
    // was meant as a weekday. readDays then finds the day by its other reading.
    const bool namesDay = name == 0 && !hasYearAtEnd && isJoint(gaps[1]) && !isJoint(gaps[0]); // "Tue 12/05"
    const bool beginsWithYear = items[0].digits.size() == 4;
    const bool isYearFirst =
        beginsWithYear || (!isShort && !hasYearAtEnd && orderOf(region.longDate).starts_with(u'y'));
    if (namesDay || (name == 2 && !isYearFirst))
        return {};
    if (beginsWithYear && name == items.size()) {
        orders = {u"ymd"};
    } else if (name < items.size()) {
        // Only day and year are left.
        orders = {isYearFirst ? u"yd" : u"dy"};
        // The name fixes the place of the month: "12 C 2026" turns "dy" into "dmy", and "C 12
        // 2026" turns it into "mdy".
        orders[0].insert(name, 1, u'm');
    }
    std::vector<RFDateTime> days;
    const auto take = [&](const std::u16string& order) {
        const auto day = arranged(std::span<const DateItem, 3>(items), order);
        const auto isIt = [&](const RFDateTime& other) { return RFDateTime::compareDates(*day, other) == 0; };
        // Orders that lead to the same day count once, so "5/5/2026" stays clear even where both
        // orders are open.
        if (day && !shrCountsOtherYears(*day, region) && std::ranges::none_of(days, isIt))
            days.push_back(*day);
    };
    std::ranges::for_each(orders, take);
    if (days.empty()) // 3.14.2026 has no day in front
        take(own);
    return days;
}

// The same with words that are the name of a month or of a weekday, each of them once read as the weekday. "mar 12"
// alone is no day in March.
std::vector<RFDateTime> readDays(std::u16string_view text, const ShrRegion& region, ShrYear year) {
    const auto isEither = [](char16_t sign) { return sign >= u'A' + kShrOrWeekday && sign <= u'L' + kShrOrWeekday; };
    std::u16string months(ShrTrim(text));
    std::vector<size_t> places;
    for (size_t at = 0; at < months.size(); ++at)
        if (isEither(months[at])) {
            // An ambiguous word has the sign of its month moved up by kShrOrWeekday. Here it
            // becomes the plain month, and its place is kept for the second round.
            months[at] -= kShrOrWeekday;
            places.push_back(at);
        }
    const bool mayNameDay = !places.empty() && places.front() == 0;
    // If such a word comes first, its reading as a month needs a written year. For "mar 12/05"
    // that leaves the reading as a weekday, where the year may still be lacking.
    std::vector<RFDateTime> days = readDate(months, region, mayNameDay ? ShrYear::standsThere : year);
    for (const size_t place : places) {
        std::u16string other = months;
        other[place] = u'w';
        const std::vector<RFDateTime> more = readDate(other, region, year);
        // Readings are collected, not chosen between: a text that gives days in both ways has
        // several results, and ShrDateTimeParse turns it down.
        days.insert(days.end(), more.begin(), more.end());
    }
    return days;
}

// placeOfZone lets the last match win. "+0000 UTC" also ends with "UTC", and the shorter name
// would leave "+0000" with the clock.
constexpr std::u16string_view kZonesOfGreenwich[] = {u"Z", u"UTC", u"GMT", u"+0000 UTC"}; // the longest last

// Those that mean one zone alone, as "CST" does not.
struct NamedZone {
    // The blank belongs to the name, so that the letters match as a word of their own and not as
    // the end of another.
    std::u16string_view name;
    int hours;
};
constexpr NamedZone kNamedZones[] = {{u" PST", -8}, {u" PDT", -7}, {u" EST", -5},
                                     {u" EDT", -4}, {u" CET", 1},  {u" CEST", 2}};

// The offset of a zone in seconds, for one of these names, "+01", "-0330", "+05:30" or, from the time before zones,
// "+01:34:52".
std::optional<int> offsetOf(std::u16string_view zone) {
    if (std::ranges::count(kZonesOfGreenwich, zone) > 0)
        return 0;
    constexpr int kSecondsOfHour = 3600;
    if (const auto named = std::ranges::find(kNamedZones, zone, &NamedZone::name); named != std::end(kNamedZones))
        return named->hours * kSecondsOfHour;
    std::u16string digits(zone.substr(1));
    // The later colon goes first, since erasing the one at 2 would move it: "01:34:52" becomes
    // "01:3452", then "013452".
    for (const size_t colon : {5, 2})
        if (digits.size() > colon && digits[colon] == u':')
            digits.erase(colon, 1);
    // Pairs of digits are required, which refuses "+1"; offsetAt adds the zero where a single
    // digit is meant as a zone.
    if (digits.size() % 2 != 0 || digits.empty() || digits.size() > 6 || !std::ranges::all_of(digits, ShrIsDigit))
        return std::nullopt;
    // Missing minutes and seconds become zeros: "-0330" is read as 033000 and gives -12600
    // seconds.
    digits.resize(6, u'0');
    const auto number = [&](size_t at) { return (digits[at] - u'0') * 10 + digits[at + 1] - u'0'; };
    const std::optional<RFDateTime> offset = RFDateTime::checkedTime(number(0), number(2), number(4));
    const int sign = zone[0] == u'-' ? -1 : 1;
    return offset ? std::optional(sign * ((offset->hour * 60 + offset->minute) * 60 + offset->second)) : std::nullopt;
}

// Where the zone begins that stands behind a time.
size_t placeOfZone(std::u16string_view text) {
    size_t zone = text.find_last_of(u"+-");
    for (const std::u16string_view name : kZonesOfGreenwich)
        if (text.ends_with(name))
            zone = text.size() - name.size();
    for (const NamedZone& named : kNamedZones)
        if (text.ends_with(named.name))
            zone = text.size() - named.name.size();
    // A time with a colon must stand before the zone. In "2026-01-05 10:00" the last hyphen is at
    // 7 and the colon at 13, so the hyphen belongs to the date; in "2026-01-05 10:00+01:00" the
    // plus is at 16.
    return zone == text.npos || text.find(u':') > zone ? text.npos : zone;
}

// "GMT+1" and "UTC+5:30", as forms on the web have them. A bare +1 is the next day.
std::optional<int> offsetAt(std::u16string_view text, size_t zone) {
    std::u16string offset(text.substr(zone));
    const std::u16string_view before = text.substr(0, zone);
    // One digit for the hour, alone or before a colon: behind "GMT" or "UTC", "+1" becomes "+01"
    // and "+5:30" becomes "+05:30".
    const bool isShort = offset.size() == 2 || (offset.size() > 2 && offset[2] == u':');
    if (isShort && (before.ends_with(u"GMT") || before.ends_with(u"UTC")))
        offset.insert(1, 1, u'0');
    return offsetOf(offset);
}

// Whether the text is one of these, with any digits.
bool isInForm(std::u16string_view text, std::initializer_list<std::u16string_view> forms) {
    const auto fits = [](char16_t c, char16_t form) { return form == u'0' ? ShrIsDigit(c) : c == form; };
    // equal also compares the lengths, so a text with something before or after the form does not
    // fit.
    return std::ranges::any_of(forms, [&](std::u16string_view form) { return std::ranges::equal(text, form, fits); });
}

} // namespace

bool shrCountsOtherYears(const RFDateTime& day, const ShrRegion& region) {
    constexpr int kLifetime = 100, kOursFrom = 1700, kOursTo = 2400;
    if (day.year() > kOursFrom && day.year() < kOursTo) // as nearly all days: no need to look at the region
        return false;
    const int thisYear = shrWordsOf(region).otherYear;
    // An otherYear of 0 means that the region has no second count. With 2569, the year 2560 is
    // within a lifetime and belongs to that count, but 2700 does not.
    return thisYear != 0 && std::abs(day.year() - thisYear) <= kLifetime;
}

std::optional<RFDateTime> shrPlainMoment(std::u16string_view text, const ShrRegion& region) {
    const bool isPlain = isInForm(text, {u"0000-00-00", u"0000-00-00 00:00", u"0000-00-00 00:00:00"});
    const std::optional<RFDateTime> moment = isPlain ? rfReadDateTime(text) : std::nullopt;
    return moment && !shrCountsOtherYears(*moment, region) ? moment : std::nullopt;
}

std::optional<RFDateTime> shrPlainTime(std::u16string_view text) {
    return isInForm(text, {u"00:00", u"00:00:00"}) ? rfReadDateTime(text) : std::nullopt;
}

std::vector<RFDateTime> shrMomentsMeant(std::u16string_view typed, ShrDateTimeKind kind, const ShrRegion& region,
                                        ShrYear year) {
    // Comes first so that year, month and day in this form do not depend on the region or its
    // words.
    if (const std::optional<RFDateTime> moment = shrPlainMoment(typed, region))
        return {*moment};
    const std::optional<std::u16string> signs = shrWithSignsForWords(ShrTrim(typed), shrWordsOf(region));
    if (!signs)
        return {};
    const std::u16string_view text = *signs;
    // Where the year may be lacking, "14.05" is accepted as a time too. This must come before the
    // dates, which would read it as a day and month.
    if (kind == ShrDateTimeKind::time)
        if (const auto time = readTime(text, region, year == ShrYear::mayLack))
            return {*time};
    // The whole text is tried as a date before it is split, so that no part of a date is taken for
    // a clock.
    if (std::vector<RFDateTime> days = readDays(text, region, year); !days.empty())
        return days;
    const auto readMoments = [&](std::u16string_view date, std::u16string_view clock) {
        // Reads the clock without the typed form, so a dot does not separate hour and minute
        // beside a date.
        const auto time = readTime(clock, region);
        std::vector<RFDateTime> days = time ? readDays(date, region, year) : std::vector<RFDateTime>();
        for (RFDateTime& day : days)
            day = day.withTimeOf(*time);
        return days;
    };
    const size_t hyphen = text.rfind(u'-'); // "02/01/2025-10:20:31", and no zone of some hours
    if (hyphen != text.npos && std::ranges::count(text.substr(hyphen), u':') == 2)
        if (std::vector<RFDateTime> days = readMoments(text.substr(0, hyphen), text.substr(hyphen + 1)); !days.empty())
            return days;
    // Each gap is tried until both halves can be read. "5 C 2026 14:05" fails after "5" and after
    // "C", where no clock follows, and succeeds after "2026". The second round swaps the halves.
    for (const bool isTimeFirst : {false, true}) // as in Vietnam
        for (size_t gap = text.find_first_of(u" ,t"); gap != text.npos; gap = text.find_first_of(u" ,t", gap + 1)) {
            std::u16string_view date = text.substr(0, gap),
                                clock = text.substr(std::min(text.find_first_not_of(u" ,t", gap), text.size()));
            if (isTimeFirst)
                std::swap(date, clock);
            if (std::vector<RFDateTime> days = readMoments(date, clock); !days.empty())
                return days;
        }
    return {};
}

std::optional<RFValue> shrWholeMoment(const RFDateTime& moment, RFValueType type) {
    const bool isMidnight = !moment.hasTime() || moment.timeOnly() == RFDateTime::time(0, 0, 0);
    // Refuses what the type would lose: a date in a time, or a time other than midnight in a date.
    // A datetime without a time gets midnight instead.
    if (type == RFValueType::time ? moment.hasDate() : !moment.hasDate() || (type == RFValueType::date && !isMidnight))
        return std::nullopt;
    return RFValueView::ofDateTime(type == RFValueType::date       ? moment.dateOnly()
                                   : type == RFValueType::datetime ? moment.withMidnight()
                                                                   : moment,
                                   type);
}

std::optional<RFDateTime> ShrDateTimeParse(std::u16string_view text, ShrDateTimeKind kind, const ShrRegion& region) {
    const std::vector<RFDateTime> meant = shrMomentsMeant(text, kind, region, ShrYear::standsThere);
    // Several readings are as good as none, because the caller could not know which was meant. The
    // part that the kind asks for must be there as well.
    if (meant.size() != 1 || (kind == ShrDateTimeKind::time ? !meant[0].hasTime() : !meant[0].hasDate()))
        return std::nullopt;
    switch (kind) {
    case ShrDateTimeKind::date:
        return meant[0].dateOnly();
    case ShrDateTimeKind::time:
        return meant[0].timeOnly();
    default:
        return meant[0].withMidnight();
    }
}

std::optional<RFDateTime> ShrDateTimeParse(std::u16string_view text, ShrDateTimeKind kind) {
    return ShrDateTimeParse(text, kind, *ShrUserRegion());
}

// Tells beforehand when ordersFor will read the day first against a pattern with the month first:
// "3.4.2026" under "M/d/yyyy".
bool shrDotsTurnOrder(std::u16string_view date, std::u16string_view pattern) {
    const size_t sign = date.find_first_of(u"./-");
    return sign != date.npos && date[sign] == u'.' && pattern.find(u'.') == pattern.npos &&
           orderOf(pattern).starts_with(u'm');
}

bool shrHasWholeYear(std::u16string_view date) {
    size_t digits = 0;
    // The count starts again at whatever is no digit and stops at the fourth in a row, so
    // "20240131" has a whole year as well.
    return std::ranges::any_of(
        date, [&](char16_t c) { return (digits = ShrIsDigit(shrPlainSign(c)) ? digits + 1 : 0) == 4; });
}

std::optional<RFDateTime> ShrDateParseAs(std::u16string_view form, std::u16string_view text, const ShrRegion& region) {
    // Parses with a copy of the region that has another short date. An order without signs, such
    // as "dmy", makes ordersFor return that one alone.
    const auto readIn = [&](std::u16string_view order) {
        ShrRegion other = region;
        other.shortDate = order;
        return ShrDateTimeParse(text, ShrDateTimeKind::date, other);
    };
    const auto areSame = [](const auto& one, const auto& other) {
        return one && other && RFDateTime::compareDates(*one, *other) == 0;
    };
    const auto hasSeparatorOf = [&](std::u16string_view pattern) {
        const size_t at = pattern.find_first_not_of(u"dmyDMY");
        return at != pattern.npos && text.find(pattern[at]) != text.npos;
    };
    const bool isShort = !shrHasWholeYear(text);
    // With a two-digit year nothing shows which number it is. The form is not trusted if dots
    // would turn its order, or if it puts a four-digit year first and the region does not.
    if (isShort &&
        (shrDotsTurnOrder(text, form) || (form.starts_with(u"yyyy") && ShrLower(region.shortDate)[0] != u'y')))
        return std::nullopt;
    const auto inForm = readIn(form.starts_with(u'y') ? u"ymd" : form), inRegion = readIn(region.shortDate);
    // The signs speak for the region and against the form: "3/4/2026" for "dd.MM.yyyy" under
    // "M/d/yyyy" would be 3 April or 4 March, so neither is returned.
    if (inForm && inRegion && !areSame(inForm, inRegion) && hasSeparatorOf(region.shortDate) && !hasSeparatorOf(form))
        return std::nullopt;
    if (inForm || isShort)
        return inForm;
    const auto dayFirst = readIn(u"dmy"), monthFirst = readIn(u"mdy");
    // The form did not fit, but the year is clear. If one order gives a day, or both give the
    // same, nothing is left to decide.
    if (!dayFirst || !monthFirst || areSame(dayFirst, monthFirst))
        return dayFirst ? dayFirst : monthFirst;
    // Both orders give a day, so the region decides, provided that the text has its sign or a dot.
    // "03/04/2026" for "yyyy-MM-dd" becomes 4 March under "M/d/yyyy".
    return hasSeparatorOf(region.shortDate) || hasSeparatorOf(u".") ? inRegion : std::nullopt;
}

bool shrNamesZone(std::u16string_view text) {
    const size_t zone = placeOfZone(text);
    return zone != text.npos && offsetAt(text, zone).has_value();
}

std::optional<RFDateTime> ShrZonedTimeParse(std::u16string_view text, const ShrRegion& region, bool isForDay) {
    constexpr std::u16string_view kUtc = u" UTC";
    if (const size_t between = text.find(u" UTC "); between != text.npos) { // "09:10:11 UTC 2026-01-05"
        std::u16string moment(text);
        // Moves the zone to the end, where placeOfZone looks for it, and starts again with
        // "09:10:11 2026-01-05 UTC".
        return ShrZonedTimeParse(moment.erase(between, kUtc.size()) += kUtc, region, isForDay);
    }
    const size_t zone = placeOfZone(text);
    if (zone == text.npos)
        return std::nullopt;
    const std::optional<int> offset = offsetAt(text, zone);
    std::u16string_view clock = ShrTrim(text.substr(0, zone));
    // The offset behind "GMT" has been cut off already; the name would keep the clock from being
    // read.
    for (const std::u16string_view name : kZonesOfGreenwich) // "GMT+0100"
        if (clock.size() > name.size() && clock.ends_with(name))
            clock.remove_suffix(name.size());
    const auto there = ShrDateTimeParse(clock, ShrDateTimeKind::dateTime, region);
    if (!offset || !there || !there->hasDate() || !there->hasTime())
        return std::nullopt;
    // Reports that name the zone of an office, such as "PST", have its days.
    const bool isOfOffice = std::ranges::count(kNamedZones, text.substr(zone), &NamedZone::name) > 0;
    // For a day, midnight stands for the date itself. Converting "2026-01-05 00:00+02:00" could
    // move it to 4 January, so it is returned as written.
    if (isForDay && (isOfOffice || there->timeOnly() == RFDateTime::time(0, 0, 0)))
        return there;
    // The offset is subtracted to reach Greenwich: 10:00+01:00 is 09:00 there. The way through
    // seconds loses the fraction, which is put back afterwards.
    std::optional<RFDateTime> here = ShrLocalTimeOf(shrSecondsOfGreenwich(*there) - *offset);
    if (here)
        here->microseconds = there->microseconds;
    return here;
}
