// How a user's country writes numbers, money, dates and times. The values come from the settings' section "intl", what
// is missing there from the system's locale.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>

class ShrSettings;

struct ShrRegion {
    // Numbers and money
    char16_t decimalPoint = u'.';
    char16_t thousandsSeparator = u',';
    int farGroupDigits = 3; // of each group but the last: India has 12,34,567
    std::u16string currencySymbol = u"$";
    int currencyDigits = 2;
    int positiveCurrency = 0; // places of symbol, number and sign, see kPositiveCurrencyForms
    int negativeCurrency = 0;
    bool countsPercents = false; // where people see 18%: there they also type 18 for it

    // Dates and times
    std::u16string shortDate = u"m/d/yyyy"; // with the whole year, so that what is shown can be read back
    std::u16string longDate = u"mmmm d, yyyy";
    std::u16string timeSeparator = u":";
    bool hasTwelveHours = false, beginsWithHalfDay = false; // "오후 05:05:00" in Korea
    std::u16string beforeNoon = u"AM", afterNoon = u"PM";
    std::array<std::u16string, 12> months, shortMonths;
    std::array<std::u16string, 7> days, shortDays; // from Sunday

    std::string language; // "de-DE" of a region that was asked for by name, else empty

    ShrRegion(); // English names, nothing from outside

    // The pattern of a time: "hh:mm:ss", with "AM/PM" where half days are counted.
    std::u16string timePattern() const;
    // "$#,##0.00" or "($#,##0.00)", separators as the format language writes them.
    std::u16string currencyPattern(bool isNegative) const;

    static ShrRegion fromSettings(const ShrSettings& settings);
    // The region of a name like "de_DE" or "de-DE"; the user's when the system does not know the name.
    static std::shared_ptr<const ShrRegion> named(std::u16string_view name);
};

// Whether a separator of thousands stands in front of so many digits.
constexpr bool shrGroupsAt(int digitsBehind, int farGroupDigits) {
    return digitsBehind >= 3 && (digitsBehind - 3) % farGroupDigits == 0;
}

// The pattern of a date with all digits of its year.
std::u16string shrWithWholeYear(std::u16string pattern);

// The region of the user's settings. What it gives stays valid as long as it is held.
std::shared_ptr<const ShrRegion> ShrUserRegion();

// The paper of the user's country, as printer drivers count: 1 is letter and 9 A4; 0 when no country is known.
int ShrUserPaper();
