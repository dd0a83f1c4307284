/*
 * Finds the words that people of a region use in dates and times, and replaces them in a typed
 * text by signs of one character each. findWords gathers them in a WordList from the region, the
 * platform's settings, fixed words and English; shrWordsOf keeps the result while the program
 * runs. shrWithSignsForWords then walks through a text and takes the longest word that fits at
 * each place, or else a beginning that tells enough. Both the list and the text lose their marks
 * in withoutMarks and are compared in small letters, so a change must reach both.
 */
#include "runtime/text/region_words.h"

#include "platform/locale.h"
#include "runtime/text/characters.h"
#include "runtime/text/number_input.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <unicode/ucal.h>
#include <unicode/uchar.h>
#include <unicode/ucurr.h>
#include <unicode/udat.h>
#include <unicode/unorm2.h>

#include <algorithm>
#include <deque>
#include <functional>
#include <iterator>
#include <mutex>

using namespace std::string_view_literals;

namespace {

// Months are "A" to "L". A blank stands for words that only part the numbers of a date, "t" for one before the time.
constexpr char16_t kJanuary = u'A', kDecember = u'L', kWeekday = u'w', kBetween = u' ', kBeforeTime = u't';
constexpr char16_t kHour = u'h', kMinute = u'm', kSecond = u's', kBeforeNoon = u'a', kAfterNoon = u'p';

constexpr std::pair<std::u16string_view, char16_t> kWordsEverywhere[] = {
    {u"h", kHour},          {u"uhr", kHour},      {u"ч", kHour},          {u"時", kHour},
    {u"时", kHour},         {u"點", kHour},       {u"点", kHour},         {u"시", kHour},
    {u"giờ", kHour},        {u"min", kMinute},    {u"分", kMinute},       {u"분", kMinute},
    {u"phút", kMinute},     {u"s", kSecond},      {u"秒", kSecond},       {u"초", kSecond},
    {u"giây", kSecond},     {u"hs", kHour},       {u"am", kBeforeNoon},   {u"凌晨", kBeforeNoon},
    {u"清晨", kBeforeNoon}, {u"pm", kAfterNoon},  {u"中午", kAfterNoon},  {u"晚上", kAfterNoon},
    {u"t", kBeforeTime},    {u"at", kBeforeTime}, {u"alas", kBeforeTime}, {u"godz", kBeforeTime},
    {u"年", kBetween},      {u"月", kBetween},    {u"日", kBetween},      {u"년", kBetween},
    {u"월", kBetween},      {u"일", kBetween},    {u"ngày", kBetween},    {u"năm", kBetween},
    {u"r", kBetween},       {u"roku", kBetween},  {u"st", kBetween},      {u"nd", kBetween},
    {u"rd", kBetween},      {u"th", kBetween},    {u"er", kBetween},      {u"º", kBetween},
    {u"thứ2", kWeekday},    {u"thứ3", kWeekday},  {u"thứ4", kWeekday},    {u"thứ5", kWeekday},
    {u"thứ6", kWeekday},    {u"thứ7", kWeekday},
};

bool isMonth(char16_t sign) {
    return sign >= kJanuary && sign <= kDecember;
}

// Combining signs count as letters here: the vowel signs of Hindi and Thai would otherwise cut a
// word in two.
bool isOfWord(char16_t c) {
    return ShrIsLetter(c) || (c >= 0x80 && (U_GET_GC_MASK(c) & (U_GC_L_MASK | U_GC_M_MASK)) != 0);
}

// Marks that many leave out: "fevrier", "फरवरी", "اغسطس". The script of web pages drops the same ones.
bool isMark(char16_t c) {
    return (c >= 0x300 && c <= 0x36F) || (c >= 0x653 && c <= 0x655) || c == 0x93C || c == 0x9BC || c == 0xA3C;
}
// Drops marks whether they stand alone or are part of a character: "é" falls into "e" and U+0301,
// of which the "e" stays. A character without such a mark in it is kept whole, so a Korean
// syllable does not fall into its letters.
std::u16string withoutMarks(std::u16string_view text) {
    UErrorCode status = U_ZERO_ERROR;
    const UNormalizer2* const normalizer = unorm2_getNFDInstance(&status);
    std::u16string plain;
    for (const char16_t c : text) {
        char16_t parts[8];
        const int length = c < 0x80 ? -1 : unorm2_getDecomposition(normalizer, c, parts, std::size(parts), &status);
        const std::u16string_view all(parts, size_t(std::max(length, 0)));
        if (std::ranges::any_of(all, isMark))
            std::ranges::copy_if(all, std::back_inserter(plain), std::not_fn(isMark));
        else if (!isMark(c))
            plain += c;
    }
    return plain;
}

// "thang11" for "tháng 11"
std::u16string lettersOf(std::u16string_view name) {
    std::u16string letters = withoutMarks(ShrLower(name));
    // Only a name that begins with a letter keeps its digits. Without them "tháng 1" to "tháng 12"
    // would all be "thang", and the first would win. "7月" in contrast becomes "月".
    const bool hasNumberBehind = !name.empty() && isOfWord(name[0]);
    std::erase_if(letters, [&](char16_t c) { return !isOfWord(c) && !(hasNumberBehind && ShrIsDigit(c)); });
    return letters;
}

// Keeps each word once, by its letters, in the order of arrival. An empty word is never added,
// which endsAt relies on.
class WordList {
public:
    // The first meaning of a word counts, but it may be a month and a weekday.
    void add(std::u16string_view name, char16_t sign) {
        const std::u16string letters = lettersOf(name);
        // "mar" as March has "C"; when it comes again as a weekday, it becomes "P", 13 places
        // further. That sign is neither a plain month nor a weekday, so nothing moves it a second
        // time.
        const auto known = std::ranges::find(m_words, letters, &ShrRegionWords::Word::letters);
        if (known == m_words.end() && !letters.empty())
            m_words.push_back({letters, sign});
        else if (known != m_words.end() && isMonth(known->sign) && sign == kWeekday)
            known->sign += kShrOrWeekday;
        else if (known != m_words.end() && known->sign == kWeekday && isMonth(sign))
            known->sign = sign + kShrOrWeekday;
    }
    // "7月" is the number of a month, and a word behind it.
    void addMonths(std::span<const std::u16string> names) {
        for (size_t i = 0; i < names.size(); ++i)
            add(names[i], !names[i].empty() && ShrIsDigit(names[i][0]) ? kBetween : char16_t(kJanuary + i));
    }
    void addWeekdays(std::span<const std::u16string> names) {
        for (const std::u16string& name : names)
            add(name, kWeekday);
    }
    // The words of "d 'de' mmmm 'de' yyyy", where these letters stand for numbers and names.
    void addFromPattern(std::u16string_view pattern, std::u16string_view letters = u"dmyDMY") {
        std::u16string word;
        bool isQuoted = false;
        for (const char16_t c : std::u16string(pattern) + u' ') {
            isQuoted = isQuoted != (c == u'\'');
            // In "d 'de' mmmm" the bare "d" and "m" are dropped and "de" is kept. A word such as
            // "年" counts even without quotes, as it is none of the pattern's letters.
            if (c != u'\'' && isOfWord(c) && (isQuoted || letters.find(c) == letters.npos))
                word += c;
            else if (!word.empty())
                add(std::exchange(word, {}), kBetween);
        }
    }
    std::vector<ShrRegionWords::Word> take() { return std::move(m_words); }

private:
    std::vector<ShrRegionWords::Word> m_words;
};

// A lookup that fails adds the code once more, which the removal of duplicates at the end takes
// away again.
std::vector<std::u16string> namesOfCurrency(const std::u16string& code, const std::string& language) {
    std::vector<std::u16string> names{code};
    const auto add = [&](const char16_t* name, int32_t length, UErrorCode status) {
        const std::u16string whole = name && U_SUCCESS(status) ? shrWithPlainSigns({name, size_t(length)}) : code;
        names.insert(names.end(), {whole, whole.substr(0, whole.find(u' '))}); // the riyal of its country
        if (whole.size() > 2 && whole.ends_with(u'.'))
            names.push_back(whole.substr(0, whole.size() - 1));
    };
    for (const UCurrNameStyle style : {UCURR_SYMBOL_NAME, UCURR_NARROW_SYMBOL_NAME}) {
        UErrorCode status = U_ZERO_ERROR;
        int32_t length = 0;
        const char16_t* const name = ucurr_getName(code.c_str(), language.c_str(), style, nullptr, &length, &status);
        add(name, length, status);
    }
    for (const char* const count : {"one", "few", "many", "other"}) {
        UErrorCode status = U_ZERO_ERROR;
        int32_t length = 0;
        const char16_t* const name =
            ucurr_getPluralName(code.c_str(), language.c_str(), nullptr, count, &length, &status);
        add(name, length, status);
    }
    for (const ShrCurrencyAtHome& known : kShrCurrenciesAtHome)
        if (known.code == code)
            names.insert(names.end(), {std::u16string(known.name), std::u16string(known.name) + u'.'});
    // Longest first, so that a name stands before any shorter one that it begins with; equal
    // lengths go by letters. This also puts equal names side by side, which std::unique needs.
    std::ranges::sort(names,
                      [](const auto& a, const auto& b) { return std::pair(b.size(), a) < std::pair(a.size(), b); });
    names.erase(std::unique(names.begin(), names.end()), names.end());
    return names;
}

// 0 stands for the Gregorian calendar and for any failure. A new calendar is set to the present
// moment, so a Thai one gives 2569 in 2026.
int thisYearIfOther(const std::string& language) {
    UErrorCode status = U_ZERO_ERROR;
    UCalendar* const calendar = ucal_open(nullptr, 0, language.c_str(), UCAL_DEFAULT, &status);
    const bool isOther = U_SUCCESS(status) && ucal_getType(calendar, &status) != "gregorian"sv;
    const int year = isOther ? ucal_get(calendar, UCAL_YEAR, &status) : 0;
    ucal_close(calendar);
    return U_SUCCESS(status) ? year : 0;
}

// How people join a date and a time: "d 'de' MMMM 'de' y 'às' HH:mm".
std::u16string patternOfMoments(const std::string& language) {
    UErrorCode status = U_ZERO_ERROR;
    std::u16string pattern(200, u'\0');
    UDateFormat* const format = udat_open(UDAT_SHORT, UDAT_LONG, language.c_str(), nullptr, 0, nullptr, 0, &status);
    const int32_t length = udat_toPattern(format, false, pattern.data(), int32_t(pattern.size()), &status);
    udat_close(format);
    // A pattern longer than the buffer is a failure too and gives an empty text, from which no
    // words come.
    pattern.resize(U_SUCCESS(status) ? size_t(length) : 0);
    return pattern;
}

// Where words have no capitals, the next one may follow at once.
bool endsAt(std::u16string_view text, size_t end) {
    // end must be at least 1. A number in a word has to end with the number in the text: "thang1"
    // does not fit the beginning of "thang11".
    const char16_t last = text[end - 1];
    if (ShrIsDigit(last))
        return end == text.size() || !ShrIsDigit(text[end]);
    // "h" ends in "14h05" because a digit is no part of a word, but not in "hour". "年" has no
    // capital form and ends anywhere.
    return end == text.size() || !isOfWord(text[end]) || ShrLower(last) == ShrUpper(last);
}

// How much of the text the word takes. Full stops, blanks and hyphens may stand between its letters.
size_t lengthOf(std::u16string_view word, std::u16string_view text) {
    size_t at = 0;
    for (char16_t before = 0; const char16_t letter : word) {
        const bool isInNumber = ShrIsDigit(std::exchange(before, letter)) && ShrIsDigit(letter);
        // For "am" the text "a. m." is taken up to its "m", 4 characters. Nothing is skipped
        // between two digits, so "thang11" does not fit "thang 1-12", where "thang1" does.
        while (at > 0 && !isInNumber && at < text.size() && u". -"sv.find(text[at]) != std::u16string_view::npos)
            ++at;
        if (at == text.size() || ShrLower(text[at++]) != letter)
            return 0;
    }
    return endsAt(text, at) ? at : 0;
}

// Three letters are enough for the name of a month or a day, if they begin no other one.
char16_t signOfBeginning(std::u16string_view letters, const ShrRegionWords& known) {
    constexpr size_t kEnough = 3;
    char16_t sign = 0;
    for (const ShrRegionWords::Word& word : known.words) {
        const bool isName = isMonth(word.sign) || word.sign == kWeekday;
        if (!isName || letters.size() < kEnough || !word.letters.starts_with(letters))
            continue;
        // In French "jui" begins both "juin" and "juillet" and so means nothing. Several weekdays
        // do not clash, since they share a sign.
        if (sign != 0 && sign != word.sign)
            return 0;
        sign = word.sign;
    }
    return sign;
}

} // namespace

// The order of the steps decides which meaning a word keeps, since WordList lets the first one
// count: the region's own months come before the fixed words, and English names come last.
static ShrRegionWords findWords(const ShrRegion& region) {
    const CVLocaleSettings locale = cvLocaleSettings(ShrFromUtf8(region.language));
    const auto setting = [&](std::u16string_view key) {
        const auto found = locale.find(key);
        return found == locale.end() ? std::u16string() : found->second;
    };
    // Some languages write a month in another form when no day stands beside it: Russian "январь",
    // but "5 января".
    std::array<std::u16string, 12> monthsAlone;
    for (size_t i = 0; i < monthsAlone.size(); ++i)
        monthsAlone[i] = setting(u"sMonthAloneName" + ShrIntegerText(int64_t(i + 1)));

    const std::u16string code = setting(u"sCurrencyCode");
    const std::string language = ShrToUtf8(setting(u"sLanguage"));

    static const ShrRegion english;
    WordList words;
    words.add(region.beforeNoon, kBeforeNoon);
    words.add(region.afterNoon, kAfterNoon);
    for (const std::span<const std::u16string> names :
         {std::span<const std::u16string>(region.months), std::span<const std::u16string>(monthsAlone),
          std::span<const std::u16string>(region.shortMonths)})
        words.addMonths(names);
    for (const auto& [word, sign] : kWordsEverywhere)
        words.add(word, sign);
    words.addWeekdays(region.days);
    words.addWeekdays(region.shortDays);
    words.addFromPattern(region.longDate);
    words.addFromPattern(region.shortDate);
    // ICU patterns also hold letters such as "H" for hours and "E" for weekdays. They must be
    // named here, or they would be taken for words.
    words.addFromPattern(patternOfMoments(language), u"GyMdEaBHhKkms");
    words.addMonths(english.months);
    words.addMonths(english.shortMonths);
    words.addWeekdays(english.days);
    // The setting counts from Monday as 0 and the result from Sunday as 0: 0 becomes 1, and 6
    // becomes 0.
    return {.words = words.take(),
            .currencies = code.empty() ? std::vector<std::u16string>() : namesOfCurrency(code, language),
            .firstDayOfWeek = (rfReadLeadingInteger(setting(u"iFirstDayOfWeek"), 6) + 1) % 7,
            .hasBothOrders = setting(u"sCountry") == u"CA",
            .hasBritishWays = setting(u"sCountry") == u"ZA",
            .otherYear = thisYearIfOther(language)};
}

// A region has no identity of its own: copies of it differ in the order of their dates, and settings may change while
// the program runs. So the words are found again by those that they were made of.
const ShrRegionWords& shrWordsOf(const ShrRegion& region) {
    struct Known {
        ShrRegion region;
        ShrRegionWords words;
    };
    static std::mutex mutex;
    // References to entries are handed out and kept in last. A deque leaves its elements in place
    // when one is added behind them; a vector could move them.
    static std::deque<Known> all;
    thread_local const Known* last = nullptr;
    const auto isIt = [&](const Known& known) {
        const ShrRegion& other = known.region;
        return other.language == region.language && other.months == region.months &&
               other.longDate == region.longDate && other.days == region.days && other.beforeNoon == region.beforeNoon;
    };
    if (last && isIt(*last))
        return last->words;
    // The lock is held while findWords runs, so no region is worked out twice. findWords must not
    // call shrWordsOf, as one thread cannot lock this mutex twice.
    const std::lock_guard lock(mutex);
    const auto found = std::ranges::find_if(all, isIt);
    last = found != all.end() ? &*found : &all.emplace_back(Known{region, findWords(region)});
    return last->words;
}

std::span<const std::u16string> shrCurrencyNames(const ShrRegion& region) {
    const std::vector<std::u16string>& names = shrWordsOf(region).currencies;
    const bool isOfCountry = std::ranges::count(names, shrWithPlainSigns(region.currencySymbol)) > 0;
    return isOfCountry ? std::span(names) : std::span<const std::u16string>();
}

std::optional<std::u16string> shrWithSignsForWords(std::u16string_view typed, const ShrRegionWords& known) {
    const std::u16string plain = withoutMarks(typed);
    std::u16string_view text = plain;
    std::u16string signs;
    while (!text.empty()) {
        if (!isOfWord(text[0])) {
            signs += ShrIsBlank(text[0]) ? u' ' : text[0];
            text.remove_prefix(1);
            continue;
        }
        // The longest word wins, and among equals the first. In "日曜日" the word "日" fits too, but
        // would take only the first character of the Sunday.
        size_t length = 0;
        char16_t sign = 0;
        for (const ShrRegionWords::Word& word : known.words)
            if (const size_t taken = lengthOf(word.letters, text); taken > length) {
                length = taken;
                sign = word.sign;
            }
        if (length == 0) {
            length = size_t(std::ranges::find_if_not(text, isOfWord) - text.begin());
            sign = signOfBeginning(ShrLower(text.substr(0, length)), known);
        }
        if (sign == 0)
            return std::nullopt;
        signs += sign;
        text.remove_prefix(length);
    }
    // "(w)" becomes " w ": the brackets turn into blanks and the sign between them stays. The
    // first of each kind is changed.
    for (const std::u16string_view weekday :
         {u"(w)", u"( )"}) // the second is a Sunday in Japan, whose sign is that of days
        if (const size_t at = signs.find(weekday); at != signs.npos)
            signs[at] = signs[at + 2] = u' ';
    return signs;
}
