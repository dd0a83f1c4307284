/*
 * Builds regions out of named text values, whether these come from the settings or from a locale
 * of the system. Both are wrapped as a Source, a function that takes a key and a fallback, and
 * regionFrom() reads either in the same way, with the English defaults of a new region as the last
 * resort. Regions asked for by name are kept for the life of the process, while the user's region
 * belongs to the current profile and changes with it.
 */
#include "runtime/region.h"

#include "platform/locale.h"
#include "runtime/text/text.h"
#include "runtime/text/written_language.h"
#include "runtime/user_profile.h"
#include "runtime/value/number_text.h"

#include <unicode/ulocdata.h>

#include <functional>
#include <map>
#include <mutex>

namespace {

// Gives the value of a key, or what the caller has for it.
using Source = std::function<std::u16string(std::u16string_view key, std::u16string_view otherwise)>;

// Keys count from 1, as in "sMonthName1" for January. A name that the source lacks keeps its
// default.
template <size_t Size>
void readNames(const Source& source, std::u16string_view key, std::array<std::u16string, Size>& names) {
    for (size_t i = 0; i < Size; ++i)
        names[i] = source(std::u16string(key) + ShrIntegerText(int64_t(i + 1)), names[i]);
}

// "iDate" and "sDate" say the same in an older way.
std::u16string shortDateOfOrder(const Source& source) {
    constexpr std::u16string_view orders[] = {u"m/d/y", u"d/m/y", u"y/m/d"};
    // Numbers outside 0 to 2 go to the nearest order. With "iDate" 1 and "sDate" "." the pattern
    // is "d.m.y", to which shrWithWholeYear() then gives four digits of the year.
    std::u16string_view order = orders[std::clamp(rfReadLeadingInteger(source(u"iDate", u"0"), 0), 0, 2)];
    std::u16string separator = source(u"sDate", u"/"), pattern;
    for (char16_t c : order)
        pattern += c == u'/' ? separator : std::u16string(1, c);
    return pattern;
}

ShrRegion regionFrom(const Source& source) {
    ShrRegion region;
    auto integer = [&](std::u16string_view key, int otherwise) {
        return rfReadLeadingInteger(source(key, u""), otherwise);
    };
    auto character = [&](std::u16string_view key, char16_t otherwise) {
        // Only the first character counts, and an empty value leaves the default.
        std::u16string text = source(key, {&otherwise, 1});
        return text.empty() ? otherwise : text[0];
    };
    region.decimalPoint = character(u"sDecimal", region.decimalPoint);
    region.thousandsSeparator = character(u"sThousand", region.thousandsSeparator);
    // A decimal comma beside a thousands separator that is still a comma turns the latter into a
    // point.
    if (region.thousandsSeparator == region.decimalPoint) // only one of them was set: no number could be read back
        region.thousandsSeparator = region.decimalPoint == u',' ? u'.' : u',';
    region.farGroupDigits = integer(u"sGrouping", region.farGroupDigits) == 2 ? 2 : 3;
    region.currencySymbol = source(u"sCurrency", region.currencySymbol);
    region.currencyDigits = std::clamp(integer(u"iCurrDigits", region.currencyDigits), 0, 9);
    // Neither form number is checked here; formOf() takes the first form for one that is out of
    // range.
    region.positiveCurrency = integer(u"iCurrency", region.positiveCurrency);
    region.negativeCurrency = integer(u"iNegCurr", region.negativeCurrency);
    // The older keys are read in any case, but their pattern only counts where "sShortDate" is
    // missing.
    region.shortDate = shrWithWholeYear(source(u"sShortDate", shortDateOfOrder(source)));
    region.longDate = source(u"sLongDate", region.longDate);
    region.timeSeparator = source(u"sTime", region.timeSeparator);
    // Only an explicit 0 gives twelve hours; a missing key reads as 1.
    region.hasTwelveHours = integer(u"iTime", 1) == 0;
    region.beginsWithHalfDay = integer(u"iTimePrefix", 0) == 1;
    region.beforeNoon = source(u"s1159", region.beforeNoon);
    region.afterNoon = source(u"s2359", region.afterNoon);
    readNames(source, u"sMonthName", region.months);
    readNames(source, u"sAbbrevMonthName", region.shortMonths);
    readNames(source, u"sDayName", region.days);
    readNames(source, u"sAbbrevDayName", region.shortDays);
    return region;
}

// The function owns its copy of the locale, so it may outlive the caller's.
Source valuesOf(CVLocaleSettings locale) {
    return [locale = std::move(locale)](std::u16string_view key, std::u16string_view otherwise) {
        auto found = locale.find(key);
        return std::u16string(found == locale.end() ? otherwise : found->second);
    };
}

// Holds the settings by reference, so it must not outlive them; fromSettings() uses it up before
// it returns. A key that is present with an empty value still wins over the system's: "sCurrency="
// means no symbol at all.
Source valuesOf(const ShrSettings& settings) {
    return
        [&settings, system = valuesOf(cvLocaleSettings({}))](std::u16string_view key, std::u16string_view otherwise) {
            auto own = settings.find(u"intl", key);
            return own ? std::u16string(*own) : system(key, otherwise);
        };
}

template <size_t Size>
std::u16string_view formOf(const std::u16string_view (&forms)[Size], int number) {
    return forms[number >= 0 && number < int(Size) ? number : 0];
}

} // namespace

// Widens the first run of y only, whatever its length: "dd.mm.yy" becomes "dd.mm.yyyy". Without a
// year both positions are the end of the text, and the pattern stays as it is.
std::u16string shrWithWholeYear(std::u16string pattern) {
    const size_t start = std::min(pattern.find_first_of(u"yY"), pattern.size());
    const size_t end = std::min(pattern.find_first_not_of(u"yY", start), pattern.size());
    if (start < end)
        pattern.replace(start, end - start, u"yyyy");
    return pattern;
}

ShrRegion::ShrRegion()
    : months{u"January", u"February", u"March",     u"April",   u"May",      u"June",
             u"July",    u"August",   u"September", u"October", u"November", u"December"},
      days{u"Sunday", u"Monday", u"Tuesday", u"Wednesday", u"Thursday", u"Friday", u"Saturday"} {
    for (size_t i = 0; i < months.size(); ++i)
        shortMonths[i] = months[i].substr(0, 3);
    for (size_t i = 0; i < days.size(); ++i)
        shortDays[i] = days[i].substr(0, 3);
}

std::u16string ShrRegion::timePattern() const {
    const std::u16string clock = u"hh" + timeSeparator + u"mm" + timeSeparator + u"ss";
    // The place of the half day matters only where twelve hours are counted.
    return !hasTwelveHours ? clock : beginsWithHalfDay ? u"AM/PM " + clock : clock + u" AM/PM";
}

std::u16string ShrRegion::currencyPattern(bool isNegative) const {
    std::u16string pattern;
    for (char16_t c : isNegative ? formOf(kNegativeCurrencyForms, negativeCurrency)
                                 : formOf(kPositiveCurrencyForms, positiveCurrency)) {
        if (c == u'$')
            pattern += currencySymbol;
        else if (c == u'N')
            pattern += u"#,##0" + (currencyDigits > 0 ? u'.' + std::u16string(size_t(currencyDigits), u'0') : u"");
        else
            pattern += c;
    }
    return pattern;
}

ShrRegion ShrRegion::fromSettings(const ShrSettings& settings) {
    return regionFrom(valuesOf(settings));
}

std::shared_ptr<const ShrRegion> ShrRegion::named(std::u16string_view name) {
    static std::mutex mutex;
    static std::map<std::u16string, std::shared_ptr<const ShrRegion>, std::less<>> known;
    // Held while a region is built, so that two threads do not build the same one. The mutex is
    // not recursive: nothing called from here may ask for a region by name.
    std::lock_guard lock(mutex);
    if (auto found = known.find(name); found != known.end())
        return found->second;
    CVLocaleSettings locale = name.empty() ? CVLocaleSettings() : cvLocaleSettings(name);
    // Not kept in the map, so that each call for an unknown name gets the user's region as it is
    // by then.
    if (locale.empty())
        return ShrUserRegion();
    ShrRegion region = regionFrom(valuesOf(std::move(locale)));
    region.language = shrLanguageTag(name);
    return known.emplace(name, std::make_shared<const ShrRegion>(std::move(region))).first->second;
}

std::shared_ptr<const ShrRegion> ShrUserRegion() {
    auto profile = shrUserProfile();
    // Points to the region but shares ownership of the whole profile, which therefore outlives a
    // change of the settings for as long as somebody holds this.
    return {profile, &profile->region};
}

int ShrUserPaper() {
    constexpr int kLetter = 1, kA4 = 9, kLetterHeight = 279;
    const std::string language = cvUserLanguage();
    int32_t height = 0, width = 0;
    // ICU functions do nothing once the status tells of a failure, so one check after both calls
    // is enough.
    UErrorCode status = U_ZERO_ERROR;
    char locale[ULOC_FULLNAME_CAPACITY] = "";
    uloc_forLanguageTag(language.c_str(), locale, sizeof locale, nullptr, &status);
    ulocdata_getPaperSize(locale, &height, &width, &status);
    // Told by the height in millimetres alone: 279 is letter, and any other height counts as A4.
    return language.empty() || U_FAILURE(status) ? 0 : height == kLetterHeight ? kLetter : kA4;
}
