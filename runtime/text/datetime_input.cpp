#include "runtime/text/datetime_input.h"

#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"
#include "runtime/value/clocks.h"

#include <algorithm>
#include <ctime>
#include <span>
#include <vector>

namespace {

bool isDateSeparator(char16_t c) {
    return std::u16string_view(u"/-., \u00a0\u202f").find(c) != std::u16string_view::npos;
}

bool isWordCharacter(char16_t c) {
    return !ShrIsDigit(c) && !isDateSeparator(c) && c != u':';
}

// The number of the name that the word is or begins, from 1. 0 for none; three letters are enough.
int nameNumber(std::u16string_view word, std::span<const std::u16string> names) {
    for (size_t i = 0; i < names.size(); ++i) {
        bool isShortened = word.size() >= 3 && names[i].size() > word.size();
        if (shrIsSameText(word, isShortened ? std::u16string_view(names[i]).substr(0, word.size()) : names[i]))
            return int(i + 1);
    }
    return 0;
}

// "." in Hungary, " г." in Bulgaria.
std::u16string_view textBehindDates(const ShrRegion& region) {
    const std::u16string_view pattern = region.shortDate;
    return pattern.substr(pattern.find_last_of(u"dmyDMY") + 1);
}

class Reader {
public:
    Reader(std::u16string_view text, const ShrRegion& region) : m_text(ShrTrim(text)), m_region(region) {}

    bool isAtEnd() const { return m_text.empty(); }

    std::optional<RFDateTime> date();
    std::optional<RFDateTime> time();

    // What stands between a date and its time.
    bool skipGap() {
        size_t before = m_text.size();
        if (m_text.starts_with(u'T'))
            m_text.remove_prefix(1);
        m_text = ShrTrim(m_text);
        return m_text.size() < before;
    }

private:
    struct Item {
        int number = 0;
        size_t digits = 0;
        int month = 0; // of a month's name
    };

    std::u16string_view takeWhile(auto&& predicate) {
        size_t length = 0;
        while (length < m_text.size() && predicate(m_text[length]))
            ++length;
        std::u16string_view taken = m_text.substr(0, length);
        m_text.remove_prefix(length);
        return taken;
    }
    std::optional<Item> number(size_t maxDigits) {
        std::u16string_view digits = takeWhile(ShrIsDigit);
        if (digits.empty() || digits.size() > maxDigits)
            return std::nullopt;
        Item item{.digits = digits.size()};
        for (char16_t c : digits)
            item.number = item.number * 10 + (c - u'0');
        return item;
    }
    std::optional<Item> dateItem();
    int wholeMonthName();
    std::optional<RFDateTime> arranged(std::span<const Item, 3> items) const;
    bool acceptTimeSeparator();
    bool accept(std::u16string_view word);
    void skipWeekday();

    std::u16string_view m_text;
    const ShrRegion& m_region;
};

void Reader::skipWeekday() {
    std::u16string_view before = m_text;
    std::u16string_view word = takeWhile(isWordCharacter);
    static const ShrRegion english;
    if (nameNumber(word, m_region.days) || nameNumber(word, m_region.shortDays) || nameNumber(word, english.days))
        takeWhile(isDateSeparator);
    else
        m_text = before;
}

// Takes a name that is more than letters, such as "5月" or "ก.พ.". Gives its number, 0 when there is none.
int Reader::wholeMonthName() {
    for (const auto* names : {&m_region.months, &m_region.shortMonths})
        for (size_t i = 0; i < names->size(); ++i) {
            const std::u16string_view name = (*names)[i], behind = m_text.substr(std::min(name.size(), m_text.size()));
            if (name.empty() || ShrLower(name[0]) != ShrLower(m_text[0]))
                continue;
            const bool isEnded = behind.empty() || (!ShrIsDigit(behind[0]) && !isWordCharacter(behind[0]));
            if (isEnded && std::ranges::any_of(name, isWordCharacter) && accept(name))
                return int(i + 1);
        }
    return 0;
}

std::optional<Reader::Item> Reader::dateItem() {
    if (m_text.empty())
        return std::nullopt;
    if (const int month = wholeMonthName())
        return Item{.month = month};
    if (ShrIsDigit(m_text[0]))
        return number(4);
    static const ShrRegion english;
    std::u16string_view word = takeWhile(isWordCharacter);
    for (std::span<const std::u16string> names :
         {std::span<const std::u16string>(m_region.months), std::span<const std::u16string>(m_region.shortMonths),
          std::span<const std::u16string>(english.months)})
        if (int month = nameNumber(word, names))
            return Item{.month = month};
    return std::nullopt;
}

std::optional<RFDateTime> Reader::date() {
    bool isCompact = m_text.size() >= 8 && std::all_of(m_text.begin(), m_text.begin() + 8, ShrIsDigit);
    if (isCompact) {
        int digits = number(8).value_or(Item()).number;
        return RFDateTime::checkedDate(digits / 10000, digits / 100 % 100, digits % 100);
    }
    skipWeekday();
    Item items[3];
    for (Item& item : items) {
        if (&item != items && takeWhile(isDateSeparator).empty())
            return std::nullopt;
        auto read = dateItem();
        if (!read)
            return std::nullopt;
        item = *read;
    }
    if (!accept(textBehindDates(m_region)))
        accept(u".");
    return arranged(items);
}

// Gives each of the three items its meaning.
std::optional<RFDateTime> Reader::arranged(std::span<const Item, 3> items) const {
    std::u16string order;
    for (char16_t c : ShrLower(m_region.shortDate))
        if ((c == u'd' || c == u'm' || c == u'y') && order.find(c) == order.npos)
            order += c;
    if (order.size() != 3)
        order = u"mdy";

    auto named = std::ranges::find_if(items, [](const Item& item) { return item.month != 0; });
    if (items[0].digits == 4) {
        order = u"ymd";
    } else if (named != items.end()) {
        // Only day and year are left: the year is the one with four digits, else the region's order tells.
        std::erase(order, u'm');
        size_t place = size_t(named - items.begin());
        if (items[2].digits == 4)
            order = u"dy";
        order.insert(place, 1, u'm');
    }

    int year = 0, month = 0, day = 0;
    for (size_t i = 0; i < 3; ++i) {
        bool isYear = order[i] == u'y';
        if (items[i].month == 0 && (isYear ? items[i].digits != 2 && items[i].digits != 4 : items[i].digits > 2))
            return std::nullopt;
        if ((items[i].month != 0) != (named != items.end() && order[i] == u'm'))
            return std::nullopt;
        if (isYear)
            year = items[i].digits == 4 ? items[i].number : ShrWholeYear(items[i].number);
        else if (order[i] == u'm')
            month = items[i].month ? items[i].month : items[i].number;
        else
            day = items[i].number;
    }
    return RFDateTime::checkedDate(year, month, day);
}

bool Reader::accept(std::u16string_view word) {
    if (word.empty() || !shrIsSameText(m_text.substr(0, word.size()), word))
        return false;
    m_text.remove_prefix(word.size());
    return true;
}

bool Reader::acceptTimeSeparator() {
    return accept(u":") || accept(m_region.timeSeparator);
}

std::optional<RFDateTime> Reader::time() {
    auto hour = number(2);
    if (!hour)
        return std::nullopt;
    int parts[2] = {}; // minute and second
    int microseconds = 0;
    bool hasMinute = false;
    for (int& part : parts) {
        if (!acceptTimeSeparator())
            break;
        auto read = number(2);
        if (!read || read->digits != 2)
            return std::nullopt;
        part = read->number;
        hasMinute = true;
        const std::u16string_view point(&m_region.decimalPoint, 1);
        bool hasFraction = &part == &parts[1] && (accept(u".") || accept(u",") || accept(u":") || accept(point));
        if (!hasFraction)
            continue;
        std::u16string_view digits = takeWhile(ShrIsDigit);
        if (digits.empty())
            return std::nullopt;
        for (size_t i = 0; i < 6; ++i)
            microseconds = microseconds * 10 + (i < digits.size() ? digits[i] - u'0' : 0);
    }
    m_text = ShrTrim(m_text);
    bool isMorning = accept(m_region.beforeNoon) || accept(u"am");
    bool isAfternoon = !isMorning && (accept(m_region.afterNoon) || accept(u"pm"));
    if (isMorning || isAfternoon) {
        if (hour->number < 1 || hour->number > 12)
            return std::nullopt;
        hour->number = hour->number % 12 + (isAfternoon ? 12 : 0);
    } else if (!hasMinute) {
        return std::nullopt;
    }
    return RFDateTime::checkedTime(hour->number, parts[0], parts[1], microseconds);
}

// "2026\u5E741\u67089\u65E5": the year, the month and the day have a word behind them.
std::u16string withoutWordsOfEastAsia(std::u16string_view text) {
    std::u16string plain;
    for (const char16_t c : text)
        if (std::u16string_view(u"\u5E74\u6708\uB144\uC6D4").find(c) != std::u16string_view::npos)
            plain += u'-';
        else if (c != u'\u65E5' && c != u'\uC77C')
            plain += c;
    return plain;
}

constexpr std::u16string_view kZonesOfGreenwich[] = {u"Z", u"UTC", u"GMT"};

// The offset of a zone in seconds, for one of those names, "+01", "-0330", "+05:30" or, from the time before zones,
// "+01:34:52".
std::optional<int> offsetOf(std::u16string_view zone) {
    if (std::ranges::count(kZonesOfGreenwich, zone) > 0)
        return 0;
    std::u16string digits(zone.substr(1));
    for (const size_t colon : {5, 2})
        if (digits.size() > colon && digits[colon] == u':')
            digits.erase(colon, 1);
    if (digits.size() % 2 != 0 || digits.empty() || digits.size() > 6 || !std::ranges::all_of(digits, ShrIsDigit))
        return std::nullopt;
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
    return zone == text.npos || text.find(u':') > zone ? text.npos : zone;
}

} // namespace

std::optional<RFDateTime> ShrDateTimeParse(std::u16string_view text, ShrDateTimeKind kind, const ShrRegion& region) {
    if (text.find_first_of(u"\u5E74\uB144") != text.npos)
        return ShrDateTimeParse(withoutWordsOfEastAsia(text), kind, region);
    if (kind == ShrDateTimeKind::time) {
        Reader reader(text, region);
        auto time = reader.time();
        if (time && reader.isAtEnd())
            return time;
    }
    Reader reader(text, region);
    auto date = reader.date();
    if (!date)
        return std::nullopt;
    if (!reader.isAtEnd()) {
        bool hasGap = reader.skipGap();
        auto time = reader.time();
        if (!hasGap || !time || !reader.isAtEnd())
            return std::nullopt;
        date = date->withTimeOf(*time);
    }
    switch (kind) {
    case ShrDateTimeKind::date:
        return date->dateOnly();
    case ShrDateTimeKind::time:
        return date->hasTime() ? std::optional(date->timeOnly()) : std::nullopt;
    default:
        return date->withMidnight();
    }
}

std::optional<RFDateTime> ShrDateTimeParse(std::u16string_view text, ShrDateTimeKind kind) {
    return ShrDateTimeParse(text, kind, *ShrUserRegion());
}

bool shrDotsTurnOrder(std::u16string_view date, std::u16string_view pattern) {
    const size_t sign = date.find_first_of(u"./-"), first = pattern.find_first_of(u"dmyDMY");
    const bool isMonthFirst = first != pattern.npos && ShrLower(pattern[first]) == u'm';
    return isMonthFirst && pattern.find(u'.') == pattern.npos && sign != date.npos && date[sign] == u'.';
}

std::optional<RFDateTime> shrReadDay(std::u16string_view text, ShrDateTimeKind kind, const ShrRegion& region) {
    const auto readDayFirst = [&] {
        ShrRegion dayFirst = region;
        dayFirst.shortDate = u"d.m.yyyy";
        return ShrDateTimeParse(text, kind, dayFirst);
    };
    if (shrDotsTurnOrder(text, region.shortDate))
        if (const auto day = readDayFirst())
            return day;
    const auto own = ShrDateTimeParse(text, kind, region);
    // Also where years come first, nobody doubts one that stands at the end.
    return own || text.find(u'.') == text.npos || !shrHasWholeYear(text) ? own : readDayFirst();
}

bool shrHasWholeYear(std::u16string_view date) {
    size_t digits = 0;
    return std::ranges::any_of(date, [&](char16_t c) { return (digits = ShrIsDigit(c) ? digits + 1 : 0) == 4; });
}

std::optional<RFDateTime> ShrDayOfThisYearParse(std::u16string_view text, const ShrRegion& region) {
    text = ShrTrim(text);
    while (!text.empty() && isDateSeparator(text.back()))
        text.remove_suffix(1);
    const std::u16string year = ShrIntegerText(RFDateTime::now().year());
    const bool isYearFirst = ShrLower(region.shortDate)[0] == u'y';
    const std::u16string day(text);
    return shrReadDay(isYearFirst ? year + u'-' + day : day + u'-' + year, ShrDateTimeKind::date, region);
}

std::optional<RFDateTime> ShrDateParseAs(std::u16string_view form, std::u16string_view text, const ShrRegion& region) {
    const auto readIn = [&](std::u16string_view order) {
        ShrRegion other = region;
        other.shortDate = order;
        return shrReadDay(text, ShrDateTimeKind::date, other);
    };
    const auto areSame = [](const auto& one, const auto& other) {
        return one && other && RFDateTime::compareDates(*one, *other) == 0;
    };
    const auto hasSeparatorOf = [&](std::u16string_view pattern) {
        const size_t at = pattern.find_first_not_of(u"dmyDMY");
        return at != pattern.npos && text.find(pattern[at]) != text.npos;
    };
    const bool isShort = !shrHasWholeYear(text);
    if (isShort &&
        (shrDotsTurnOrder(text, form) || (form.starts_with(u"yyyy") && ShrLower(region.shortDate)[0] != u'y')))
        return std::nullopt;
    const auto inForm = readIn(form), inRegion = readIn(region.shortDate);
    if (inForm && inRegion && !areSame(inForm, inRegion) && hasSeparatorOf(region.shortDate) && !hasSeparatorOf(form))
        return std::nullopt;
    if (inForm || isShort)
        return inForm;
    const auto dayFirst = readIn(u"dmy"), monthFirst = readIn(u"mdy");
    if (!dayFirst || !monthFirst || areSame(dayFirst, monthFirst))
        return dayFirst ? dayFirst : monthFirst;
    return hasSeparatorOf(region.shortDate) ? inRegion : std::nullopt;
}

bool shrNamesZone(std::u16string_view text) {
    const size_t zone = placeOfZone(text);
    return zone != text.npos && offsetOf(text.substr(zone)).has_value();
}

std::optional<RFDateTime> ShrZonedTimeParse(std::u16string_view text, const ShrRegion& region, bool isForDay) {
    const size_t zone = placeOfZone(text);
    if (zone == text.npos)
        return std::nullopt;
    const std::optional<int> offset = offsetOf(text.substr(zone));
    const auto there = ShrDateTimeParse(text.substr(0, zone), ShrDateTimeKind::dateTime, region);
    if (!offset || !there || !there->hasDate() || !there->hasTime())
        return std::nullopt;
    if (isForDay && there->timeOnly() == RFDateTime::time(0, 0, 0))
        return there;
    std::optional<RFDateTime> here = ShrLocalTimeOf(shrSecondsOfGreenwich(*there) - *offset);
    if (here)
        here->microseconds = there->microseconds;
    return here;
}
