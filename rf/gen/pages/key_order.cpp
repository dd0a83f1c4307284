/*
 * Builds sort expressions for texts that the alphabet would put in the wrong order, by looking at
 * the values that are there. rfNaturalKey() tries names of months and days first, then texts that
 * end in a year, then leading numbers, and takes the first reading that fits all values.
 * rfOrderByGroups() uses it to keep the rows of a group together, while rfOrderOfGroups() follows
 * the select's own keys up to that of the group. rfAgreedOrder() works without expressions and
 * merges the sequences of several lines into one.
 */
#include "rf/gen/pages/key_order.h"

#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/group_order.h"
#include "rf/gen/pages/layouts.h"
#include "runtime/format/display_format.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <map>

namespace {

using Texts = std::vector<std::u16string_view>;

constexpr size_t kYear = 4;         // digits
constexpr size_t kMostListed = 100; // in an expression

// The results are views into the set, which has to outlive them.
Texts trimmed(const std::set<std::u16string>& values) {
    Texts texts;
    for (const std::u16string_view value : values)
        if (!ShrTrim(value).empty() && value != u"–") // stands for null
            texts.push_back(ShrTrim(value));
    return texts;
}

// All values have to fit one form in one region: "May" and "Jun" are found as short months,
// because the long form has "June". The place of a name in the result is its rank, with Monday as
// 1. The values must not be empty, or the first form would fit.
std::vector<std::u16string> calendarOf(const Texts& values) {
    constexpr std::u16string_view kForms[] = {u"mmmm", u"mmm", u"dddd", u"ddd"};
    for (const ShrRegion& region : {*ShrUserRegion(), ShrRegion()})
        for (const std::u16string_view form : kForms) {
            const bool areMonths = form[0] == u'm';
            const auto prepared = ShrDisplayFormat::prepare(form, RFValueType::date, region);
            std::vector<std::u16string> names;
            for (int number = 1; number <= (areMonths ? 12 : 7); ++number) {
                const RFDateTime day = areMonths ? RFDateTime::date(2026, number, 1)
                                                 : RFDateTime::date(2026, 6, number); // which begins with a Monday
                std::u16string name;
                prepared->format(RFValueView::ofDateTime(day, RFValueType::date), name);
                names.push_back(ShrLower(name));
            }
            if (std::ranges::all_of(
                    values, [&](std::u16string_view value) { return std::ranges::count(names, ShrLower(value)) > 0; }))
                return names;
        }
    return {};
}

// Gives "case(lower(x) when 'jan' then 1 ... else 99)". Behind a year the 99 still stays in it:
// 202699 is less than 202701.
std::u16string keyOfCalendar(std::u16string_view shown, const std::vector<std::u16string>& names) {
    std::u16string key = u"case(lower(" + std::u16string(shown) + u")";
    for (size_t i = 0; i < names.size(); ++i)
        key += u" when " + rfTextLiteral(names[i]) + u" then " + ShrIntegerText(int64_t(i) + 1);
    return key + u" else 99)";
}

// The digits with which all texts begin, or go on behind the same letters: "5" of "5-9", "12" of "Room 12".
struct FirstNumbers {
    // Needs at least one value, as the first sets the place and the letters that all others must
    // share.
    explicit FirstNumbers(const Texts& values) {
        const auto digit = [](std::u16string_view text) { return text.find_first_of(u"0123456789"); };
        before = digit(values[0]);
        for (const std::u16string_view value : values) {
            const std::u16string_view number = value.substr(std::min(before, value.size()));
            const size_t length = std::min(number.find_first_not_of(u"0123456789"), number.size());
            // Without a digit in the first text, before is npos and number is empty, so that the
            // length of 0 settles it.
            areThere &= length > 0 && digit(value) == before && value.substr(0, before) == values[0].substr(0, before);
            shortest = std::min(shortest, length);
            longest = std::max(longest, length);
            const std::u16string_view rest = number.substr(length);
            // In "1/2/2026" the rest is "/2/2026": the second number ends at the next slash, and a
            // third follows. "5-9" ends with its second.
            const size_t second = digit(rest);
            const size_t end = rest.find_first_not_of(u"0123456789", second);
            mayBeDate |= second != rest.npos && end != rest.npos && digit(rest.substr(end)) != rest.npos;
        }
    }

    std::u16string key(std::u16string_view shown) const {
        const std::u16string text(shown);
        // mid() counts from 1: in "Room 12" the digits are behind 5 characters, so the text is
        // taken from the 6th.
        return before == 0 ? u"number(" + text + u")"
                           : u"number(mid(" + text + u", " + ShrIntegerText(int64_t(before) + 1) + u"))";
    }

    bool areThere = true, mayBeDate = false; // with a third number
    size_t before = 0, shortest = std::u16string_view::npos, longest = 0;
};

// "Jan" of "Jan 2026". Nothing without a year at the end.
std::optional<std::u16string_view> beforeYear(std::u16string_view value) {
    constexpr std::u16string_view kBetween = u" -/.'";
    // At least one character, a separator and four digits.
    if (value.size() < kYear + 2 || kBetween.find(value.end()[-int(kYear) - 1]) == kBetween.npos)
        return std::nullopt;
    const std::u16string_view year = value.substr(value.size() - kYear);
    // Comparing as text is enough, because both sides have four digits.
    const bool isYear = year.find_first_not_of(u"0123456789") == year.npos && year >= u"1800" && year <= u"2099";
    return isYear ? std::optional(value.substr(0, value.size() - kYear - 1)) : std::nullopt;
}

// "Q4 2024" becomes 202404 and "Q1 2025" 202501. Empty unless every value ends in a year and what
// is before it is a name from the calendar or a number below 100, which cannot reach into the next
// year.
std::u16string keyOfYears(const std::u16string& shown, const Texts& values) {
    constexpr size_t kLongest = 2; // week 52
    Texts parts;
    for (const std::u16string_view value : values)
        if (const auto part = beforeYear(value))
            parts.push_back(*part);
    if (parts.size() != values.size())
        return {};
    const std::u16string part =
                             u"left(" + shown + u", len(" + shown + u") - " + ShrIntegerText(int64_t(kYear) + 1) + u")",
                         year = u"number(right(" + shown + u", " + ShrIntegerText(int64_t(kYear)) + u")) * 100 + ";
    if (const std::vector<std::u16string> names = calendarOf(parts); !names.empty())
        return year + keyOfCalendar(part, names);
    const FirstNumbers numbers(parts);
    const bool areNumbers =
        numbers.areThere && numbers.longest <= kLongest && std::ranges::all_of(parts, [&](std::u16string_view text) {
            // A second number, as in the "5.12" of "5.12.2025", would be lost in the key.
            return text.find_first_of(u"0123456789", numbers.before + numbers.longest) == text.npos;
        });
    return areNumbers ? year + numbers.key(part) : u"";
}

} // namespace

// The texts of a column, each once. Empty when it has others, or too many for a list.
static std::vector<std::u16string> asTheyCome(const RFDataBuffer& rows, const RFPageColumn& column) {
    std::vector<std::u16string> values;
    for (int row = 0; row < rows.rowCount() && rfIsText(column.type); ++row)
        if (std::u16string value(rows.item(row, column.number).asText()); std::ranges::count(values, value) == 0) {
            // Asked before adding, so that 100 different texts still pass and the next one gives
            // up the list.
            if (values.size() == kMostListed)
                return {};
            values.push_back(std::move(value));
        }
    return values;
}

std::set<std::u16string> rfValuesOf(const RFDataBuffer& rows, const RFPageColumn& column) {
    std::set<std::u16string> values;
    std::u16string last;
    // Equal neighbours skip the search in the set. The test for an empty set lets in a first value
    // that is itself empty, like last at the start.
    for (int row = 0; row < rows.rowCount(); ++row)
        if (const RFValueView item = rows.item(row, column.number); values.empty() || item.asText() != last)
            last = *values.insert(std::u16string(item.asText())).first;
    return values;
}

std::vector<std::u16string> rfCalendarOf(const std::set<std::u16string>& values) {
    const Texts texts = trimmed(values);
    return texts.size() < 2 ? std::vector<std::u16string>() : calendarOf(texts);
}

std::u16string rfNaturalKey(std::u16string_view expression, const std::set<std::u16string>& values) {
    const Texts texts = trimmed(values);
    if (texts.size() < 2)
        return {};
    const std::u16string shown = u"trim(" + std::u16string(expression) + u")"; // PostgreSQL's months have blanks
    if (const std::vector<std::u16string> names = calendarOf(texts); !names.empty())
        return keyOfCalendar(shown, names);
    // Before the plain numbers, which would put "Week 5 2025" ahead of "Week 12 2024"; with the
    // year they are 202505 and 202412.
    if (std::u16string key = keyOfYears(shown, texts); !key.empty())
        return key;
    const FirstNumbers numbers(texts);
    // Numbers of equal length sort as well by letters. "5-9" and "10-19" have 1 and 2 digits and
    // need the key.
    const bool serveLetters = numbers.shortest == numbers.longest; // "2026-01"
    return numbers.areThere && !numbers.mayBeDate && !serveLetters ? numbers.key(shown) : u"";
}

// Compares the texts as they are, without trimming or small letters, unlike the natural key.
std::u16string rfKeyInOrder(std::u16string_view shown, const std::vector<std::u16string>& values) {
    std::u16string key = u"case(" + std::u16string(shown);
    for (size_t i = 0; i < values.size(); ++i)
        key += u" when " + rfTextLiteral(values[i]) + u" then " + ShrIntegerText(int64_t(i) + 1);
    return key + u" else " + ShrIntegerText(int64_t(values.size()) + 1) + u")";
}

std::u16string rfOrderByGroups(const RFPageMaterial& request) {
    std::vector<const RFPageColumn*> groups;
    for (const RFPageColumn& column : request.columns)
        if (column.groupLevel > 0)
            groups.push_back(&column);
    std::ranges::sort(groups, {}, &RFPageColumn::groupLevel);
    std::u16string order;
    for (const RFPageColumn* const group : groups) {
        const auto asked = std::ranges::find(request.asked, group->number, &RFAskedKey::column);
        // A calculated key says nothing about the direction of the column itself.
        const bool isDescending = asked != request.asked.end() && !asked->isCalculated && asked->isDescending;
        const std::u16string natural = rfIsText(group->type) && group->words.empty()
                                           ? rfNaturalKey(group->name, rfValuesOf(request.rows.primary, *group))
                                           : u"";
        // The name follows its natural key, because "5-9" and "5-10" both have the key 5 and their
        // rows would mix.
        for (const std::u16string& key : {natural, group->name})
            if (!key.empty())
                order += (order.empty() ? u"" : u", ") + key + (isDescending ? u" D" : u" A");
    }
    return order;
}

// The group needs a level of at least 1, since the level minus 1 is taken without a sign.
std::u16string rfOrderOfGroups(const RFPageMaterial& request, const RFPageColumn& group) {
    std::u16string order;
    const auto add = [&](const std::u16string& key) { order += (order.empty() ? u"" : u", ") + key; };
    for (const auto& [number, isDescending, isCalculated] : request.asked) {
        const auto column = std::ranges::find(request.columns, number, &RFPageColumn::number);
        // From here on the groups go by their own name, and later keys cannot change their order.
        if (number == group.number && !isCalculated)
            break;
        // Column 0 is not found, so column may be looked into only after this test.
        const bool isShown = column != request.columns.end();
        if (isShown && column->groupLevel > 0 && column->groupLevel < group.groupLevel)
            continue; // all of them have the same
        const bool isKey = isShown && !isCalculated && !column->isBytes;
        if (isKey)
            add(rfKeyOfFirstRow(column->name, size_t(group.groupLevel) - 1, isDescending));
        else if (const std::vector<std::u16string> names = asTheyCome(request.rows.primary, group); !names.empty())
            add(rfKeyInOrder(group.name, names) + u" A");
        // A list ranks all groups, and without one a later key must not take the place of the one
        // left out.
        if (!isKey)
            break;
    }
    return order;
}

// With A, C in one line and B, C in another, C waits for both and the result is A, B, C. Where
// several keys are free, the one that occurred first goes first. Rows of different lines may be
// mixed, but those of one line have to be in their order.
std::vector<std::u16string> rfAgreedOrder(const std::vector<RFKeyInLine>& rows) {
    std::vector<std::u16string> waiting;                                           // keys, as they first occur
    std::map<std::u16string, std::set<std::u16string>, std::less<>> before;        // those that come before each
    std::map<std::u16string, std::vector<std::u16string>, std::less<>> keysOfLine; // as they follow each other
    for (const auto& [line, key] : rows) {
        std::vector<std::u16string>& keys = keysOfLine[line];
        if (!keys.empty() && keys.back() == key)
            continue;
        // The key comes back after another one, so the line contradicts itself.
        if (std::ranges::count(keys, key) > 0)
            return {};
        if (before.try_emplace(key).second)
            waiting.push_back(key);
        // The direct neighbour is enough, as the earlier keys come before that one.
        if (!keys.empty())
            before[key].insert(keys.back());
        keys.push_back(key);
    }
    std::vector<std::u16string> order;
    while (!waiting.empty()) {
        const auto next = std::ranges::find_if(waiting, [&](const auto& key) { return before[key].empty(); });
        // Each key left waits for another: A, B in one line and B, A in the next.
        if (next == waiting.end())
            return {};
        order.push_back(*next);
        waiting.erase(next);
        // Uses order.back(), because next no longer refers to this key after the erase.
        for (auto& [key, others] : before)
            others.erase(order.back());
    }
    return order;
}
