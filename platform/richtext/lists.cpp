/*
 * Gives paragraphs that carry nothing but a marker a list of their own, and writes the markers
 * anew by counting. cvFindLists walks the paragraphs in order, lets Finder compare each unlisted
 * marker with what the open lists expect next, stores the lists in the text and then calls
 * cvCountItems. That function keeps one Counter for each counter number and turns the counts into
 * text with cvListNumber. numberOf goes the other way by comparing with what cvListNumber writes,
 * so reading and writing agree.
 */
#include "platform/richtext/lists.h"

#include "platform/richtext/rich_text.h"

#include <algorithm>
#include <array>

namespace {

constexpr size_t kMostLevels = 9;
constexpr int kMostNumbered = 1'000'000'000; // whoever counts on from there stays within an int

// The values fall, with pairs like 900 and 4 among them, so that romanOf can take the largest one
// that still fits: 1994 becomes m, cm, xc, iv.
constexpr std::pair<int, std::u16string_view> kRomanDigits[] = {
    {1000, u"m"}, {900, u"cm"}, {500, u"d"}, {400, u"cd"}, {100, u"c"}, {90, u"xc"}, {50, u"l"},
    {40, u"xl"},  {10, u"x"},   {9, u"ix"},  {5, u"v"},    {4, u"iv"},  {1, u"i"},
};

bool isLetterOrDigit(char16_t c) {
    // Setting the bit 0x20 turns ASCII capitals into small letters, so one range does for both.
    return (c >= u'0' && c <= u'9') || ((c | 0x20) >= u'a' && (c | 0x20) <= u'z');
}

std::u16string raised(std::u16string text) {
    for (char16_t& c : text)
        c = c >= u'a' && c <= u'z' ? char16_t(c - 0x20) : c;
    return text;
}

std::u16string digitsOf(int number) {
    const std::string digits = std::to_string(number);
    return {digits.begin(), digits.end()};
}

std::u16string romanOf(int number) {
    std::u16string text;
    for (const auto& [value, digits] : kRomanDigits)
        for (; number >= value; number -= value)
            text += digits;
    return text;
}

// a to z, then aa to zz
std::u16string lettersOf(int number) {
    // For 28, 27 / 26 + 1 gives two letters and 27 % 26 gives b, hence "bb".
    return number < 1 ? u"" : std::u16string(size_t((number - 1) / 26 + 1), char16_t(u'a' + (number - 1) % 26));
}

bool canBeCounted(int numbers) {
    return numbers <= CVListLevel::lowerLetters || numbers == CVListLevel::twoDigits ||
           numbers == CVListLevel::bullet || numbers == CVListLevel::none;
}

// The number that a text is, or 0.
int numberOf(std::u16string_view text, int numbers) {
    // A character that is no digit sets the number to the limit, and std::min holds it there
    // through further digits. Writing the number again and comparing turns down "007" and an empty
    // text.
    if (numbers == CVListLevel::decimal) {
        int64_t number = 0;
        for (const char16_t c : text)
            number = c < u'0' || c > u'9' ? kMostNumbered : std::min<int64_t>(number * 10 + c - u'0', kMostNumbered);
        return number < kMostNumbered && cvListNumber(int(number), numbers) == text ? int(number) : 0;
    }
    constexpr int kHighest = 200; // for Roman numbers and letters
    constexpr size_t kLongest = 12;
    // Spares the search for texts that cannot match. Up to 200 the longest number is clxxxviii,
    // with nine characters.
    const bool mayBe = !text.empty() && text.size() <= kLongest && text[0] >= u'A';
    for (int number = 1; mayBe && number <= kHighest; ++number)
        if (cvListNumber(number, numbers) == text)
            return number;
    return 0;
}

// Items that belong together have markers of the same form, whose numbers go on.
class Finder {
public:
    explicit Finder(CVRichLists& lists) : m_lists(lists), m_next(lists.empty() ? 1 : lists.rbegin()->first + 1) {}

    int listOf(const std::u16string& marker) {
        const auto first = std::ranges::find_if(marker, isLetterOrDigit);
        const auto end = std::find_if_not(first, marker.end(), isLetterOrDigit);
        const std::u16string number(first, end);
        // "(a)" gives the number "a" and the form "(", U+0000, ")". The form can serve as the text
        // of a level as it is, because U+0000 stands for the number of the first level.
        const std::u16string form = std::u16string(marker.begin(), first) + u'\0' + std::u16string(end, marker.end());
        const bool isNumber = marker.size() > 1 && std::none_of(end, marker.end(), isLetterOrDigit); // "o" is a bullet
        std::vector<Open> candidates;
        // One marker may be read in several ways: "i." is Roman 1 or the letter 9, and "c." is
        // Roman 100 or the letter 3. Letters come last, so that candidates.back() below prefers
        // them.
        for (const int numbers : {CVListLevel::decimal, CVListLevel::lowerRoman, CVListLevel::upperRoman,
                                  CVListLevel::lowerLetters, CVListLevel::upperLetters})
            if (const int value = isNumber ? numberOf(number, numbers) : 0)
                candidates.push_back({0, {numbers, value, form}});
        if (candidates.empty())
            candidates.push_back({0, {CVListLevel::bullet, 1, marker}});
        // The list begun last is asked first. After "h." an open list of letters expects 9, so
        // "i." goes on with it and does not begin a Roman one.
        for (auto open = m_open.rbegin(); open != m_open.rend(); ++open)
            for (const Open& candidate : candidates)
                if (open->next == candidate.next) {
                    open->next.start += open->next.numbers != CVListLevel::bullet;
                    return open->list;
                }
        // "i" begins a list of Roman numbers, and "c" one of letters.
        const auto begins = std::ranges::find_if(candidates, [](const Open& item) { return item.next.start == 1; });
        Open& chosen = begins == candidates.end() ? candidates.back() : *begins;
        // Stored before the start is raised: the list keeps the number of its first item, and
        // m_open gets that of the next. For a list that begins with "5." these are 5 and 6.
        m_lists[m_next] = {{chosen.next}, m_next, true};
        chosen.list = m_next++;
        chosen.next.start += chosen.next.numbers != CVListLevel::bullet;
        m_open.push_back(chosen);
        if (m_open.size() > kMostOpen)
            m_open.erase(m_open.begin());
        return chosen.list;
    }

private:
    static constexpr size_t kMostOpen = 20;
    struct Open {
        int list;
        CVListLevel next; // what the marker of its next item would be
    };
    CVRichLists& m_lists;
    int m_next;
    std::vector<Open> m_open;
};

// Counts one list, whose levels begin anew below each item.
struct Counter {
    std::array<int, kMostLevels> items = {}; // of each level so far

    // The level must lie within the levels of the list and within items; cvCountItems limits it to
    // both.
    std::u16string next(const CVRichList& list, size_t level) {
        ++items[level];
        std::fill(items.begin() + ptrdiff_t(level) + 1, items.end(), 0);
        std::u16string marker;
        for (const char16_t c : list.levels[level].text) {
            if (c >= list.levels.size() || c >= kMostLevels) {
                marker += c;
                continue;
            }
            const CVListLevel& counted = list.levels[c];
            // An outer level that has no item yet is shown as if it were at its first. With a
            // start of 5, the third item gets 5 + 3 - 1 = 7.
            marker += cvListNumber(counted.start + std::max(items[c], 1) - 1, counted.numbers);
        }
        return marker;
    }
};

} // namespace

std::u16string cvListNumber(int number, int numbers) {
    constexpr int kHighestRoman = 4000;
    switch (numbers) {
    case CVListLevel::upperRoman:
    case CVListLevel::lowerRoman: {
        const std::u16string roman = number < kHighestRoman ? romanOf(number) : digitsOf(number);
        return numbers == CVListLevel::upperRoman ? raised(roman) : roman;
    }
    case CVListLevel::upperLetters:
        // Letters are repeated, so without a limit a high number would make a huge text. 4000
        // already gives 154 letters.
        return raised(lettersOf(std::min(number, kHighestRoman)));
    case CVListLevel::lowerLetters:
        return lettersOf(std::min(number, kHighestRoman));
    case CVListLevel::twoDigits:
        return (number < 10 ? u"0" : u"") + digitsOf(number);
    case CVListLevel::bullet:
    case CVListLevel::none:
        return {};
    default:
        return digitsOf(number);
    }
}

void cvFindLists(CVRichText& text) {
    // A copy, because the lists of a text are const. Finder adds to it by reference, and it
    // replaces the old ones below, before cvCountItems looks at them.
    CVRichLists lists = text.lists ? *text.lists : CVRichLists();
    Finder finder(lists);
    bool hasItems = false;
    cvForEachParagraph(text.blocks, [&](CVParagraph& paragraph) {
        if (!lists.contains(paragraph.format.list))
            paragraph.format.list = paragraph.marker.empty() ? 0 : finder.listOf(paragraph.marker);
        hasItems |= paragraph.format.list != 0;
    });
    text.lists = hasItems ? std::make_shared<const CVRichLists>(std::move(lists)) : nullptr;
    cvCountItems(text);
}

void cvCountItems(CVRichText& text) {
    if (!text.lists)
        return;
    std::map<int, Counter> counters;
    cvForEachParagraph(text.blocks, [&](CVParagraph& paragraph) {
        const auto found = text.lists->find(paragraph.format.list);
        // Without levels, size() - 1 below would wrap around.
        if (found == text.lists->end() || found->second.levels.empty())
            return;
        const CVRichList& list = found->second;
        const size_t level = std::min({size_t(paragraph.format.listLevel), list.levels.size() - 1, kMostLevels - 1});
        // The item is counted even when its marker is kept as it was, so that the items behind it
        // get the right numbers.
        std::u16string marker = counters[list.counter].next(list, level);
        if (std::ranges::all_of(list.levels[level].text, [&](char16_t c) {
                return c >= list.levels.size() || canBeCounted(list.levels[c].numbers);
            }))
            paragraph.marker = std::move(marker);
    });
}
