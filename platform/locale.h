// How the countries of the world write numbers, money, dates and times.
#pragma once

#include <map>
#include <string>
#include <string_view>

// Keys of the settings' section "intl" (sDecimal, sThousand, sGrouping, sCurrency, iCurrDigits, iCurrency, iNegCurr,
// sShortDate, sLongDate, sTime, iTime, s1159, s2359, iMeasure, iFirstDayOfWeek, where 0 is Monday) and names
// (sMonthName1, sAbbrevMonthName1, sDayName1 for Sunday ...). Besides, the codes sLanguage, sCountry and sCurrencyCode,
// and sMonthAloneName1 for a month without its day.
using CVLocaleSettings = std::map<std::u16string, std::u16string, std::less<>>;

// Of a name like "de_DE" or "de-DE", of the user without one. Empty for the plain C locale and for unknown names.
CVLocaleSettings cvLocaleSettings(std::u16string_view name);

// "de-DE" for a German; empty for the plain C locale.
std::string cvUserLanguage();

// What a file says of the language of its words: the user's, else that of our own.
std::string cvFileLanguage();

// The places of "$" and "N" in amounts of money, by the numbers that iCurrency and iNegCurr hold.
inline constexpr std::u16string_view kPositiveCurrencyForms[] = {u"$N", u"N$", u"$ N", u"N $"};
inline constexpr std::u16string_view kNegativeCurrencyForms[] = {u"($N)", u"-$N",  u"$-N",   u"$N-",  u"(N$)", u"-N$",
                                                                 u"N-$",  u"N$-",  u"-N $",  u"-$ N", u"N $-", u"$ N-",
                                                                 u"$ -N", u"N- $", u"($ N)", u"(N $)"};
