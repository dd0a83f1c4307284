/*
 * Turns what Qt knows of a locale into a map of text settings, and names the user's language.
 * cvLocaleSettings() picks the locale, gives up with an empty map for the C locale and otherwise
 * fills the map from Qt's names and patterns. The helpers above it bring patterns into our
 * notation and find out by writing a sample number what Qt does not tell directly, such as the
 * place of the currency sign or the size of digit groups.
 */
#include "platform/locale.h"

#include <QtCore/QLocale>

#include <span>

namespace {

std::u16string textOf(const QString& text) {
    return text.toStdU16String();
}

std::u16string numberText(int number) {
    return textOf(QString::number(number));
}

// Qt writes months as "M"; everything else is as we have it.
std::u16string datePattern(const QLocale& locale, QLocale::FormatType type) {
    return textOf(locale.dateFormat(type).replace(u'M', u'm'));
}

// Marks of direction would turn the parts around when the date stands in a line of another direction.
std::u16string shortDatePattern(const QLocale& locale) {
    std::u16string pattern = datePattern(locale, QLocale::ShortFormat);
    // Qt's quotes around literal words go as well, while the words themselves stay.
    std::erase_if(pattern, [](char16_t c) { return c == u'\u200e' || c == u'\u200f' || c == u'\u061c' || c == u'\''; });
    return pattern;
}

// The number of the form in which the locale writes an amount.
std::u16string currencyForm(const QLocale& locale, double amount, std::span<const std::u16string_view> forms) {
    // A fixed "$" and no decimals make the result comparable with the forms, whatever the
    // currency. The amount needs a single digit, since each digit adds an N: "1 $" becomes "N $",
    // which is number 3 of the positive forms.
    QString text = locale.toCurrencyString(amount, QStringLiteral("$"), 0);
    std::u16string form;
    // No-break spaces count as plain ones and both minus signs as a hyphen. Other characters, such
    // as marks of direction, are dropped, or they would spoil the comparison.
    for (QChar c : text) {
        if (c.isSpace())
            form += u' ';
        else if (c.isDigit())
            form += u'N';
        else if (c == u'$' || c == u'(' || c == u')')
            form += char16_t(c.unicode());
        else if (c == u'-' || c == u'\u2212')
            form += u'-';
    }
    for (size_t i = 0; i < forms.size(); ++i)
        if (forms[i] == form)
            return numberText(int(i));
    // A form that the table lacks counts as the first one.
    return u"0";
}

// India writes 12,34,567, also where the words of the desktop are those of another country.
int farGroupDigits(QLocale locale) {
    // The first variable that is set wins, in the order in which POSIX ranks them. A locale asked
    // for by another name is left as it is.
    if (locale == QLocale::system())
        for (const char* const setting : {"LC_ALL", "LC_NUMERIC", "LANG"})
            if (const QString name = qEnvironmentVariable(setting); !name.isEmpty()) {
                locale = QLocale(name);
                break;
            }
    // The distance of the last two separators shows the size of the far groups. In 1,00,00,00,000
    // they stand at 10 and 7, a distance of 3, so two digits; in 1,000,000,000 at 9 and 5, so
    // three. Without separators both searches give -1 and the answer is three.
    const QString text = locale.toString(1'000'000'000);
    const qsizetype last = text.lastIndexOf(locale.groupSeparator()),
                    before = text.lastIndexOf(locale.groupSeparator(), last - 1);
    return last > before && before > 0 && last - before == 3 ? 2 : 3;
}

} // namespace

CVLocaleSettings cvLocaleSettings(std::u16string_view name) {
    QString wanted = QString::fromUtf16(name.data(), qsizetype(name.size()));
    QLocale locale = name.empty() ? QLocale::system() : QLocale(wanted);
    // Qt answers an unknown name with the C locale, so this catches both cases.
    if (locale.language() == QLocale::C)
        return {};

    const QString time = locale.timeFormat(QLocale::ShortFormat);
    const std::u16string currency = textOf(locale.currencySymbol(QLocale::CurrencyIsoCode));
    const std::u16string symbol = textOf(locale.currencySymbol());
    // The clock settings are read off the time pattern. With "h:mm AP" the separator is ":", iTime
    // is 0 for the twelve-hour clock, and iTimePrefix is 0 because the marker does not come first.
    CVLocaleSettings settings{
        {u"sDecimal", textOf(locale.decimalPoint())},
        {u"sThousand", textOf(locale.groupSeparator())},
        {u"sLanguage", textOf(locale.bcp47Name())},
        {u"sCountry", textOf(QLocale::territoryToCode(locale.territory()))},
        {u"sCurrency", symbol.empty() ? currency : symbol}, // as in Ticino
        {u"sCurrencyCode", currency},
        {u"iCurrency", currencyForm(locale, 1, kPositiveCurrencyForms)},
        {u"iNegCurr", currencyForm(locale, -1, kNegativeCurrencyForms)},
        {u"sShortDate", shortDatePattern(locale)},
        {u"sLongDate", datePattern(locale, QLocale::LongFormat)},
        {u"sGrouping", numberText(farGroupDigits(locale))},
        {u"sTime", time.contains(u'.') ? u"." : u":"}, // words between the numbers, as in Canadian French, are no sign
        {u"iTimePrefix", time.startsWith(QStringLiteral("ap"), Qt::CaseInsensitive) ? u"1" : u"0"},
        {u"iTime", time.contains(QStringLiteral("ap"), Qt::CaseInsensitive) ? u"0" : u"1"},
        {u"iFirstDayOfWeek", numberText(locale.firstDayOfWeek() - Qt::Monday)},
        {u"iMeasure", locale.measurementSystem() == QLocale::ImperialUSSystem ? u"1" : u"0"},
        {u"s1159", textOf(locale.amText())},
        {u"s2359", textOf(locale.pmText())},
    };
    for (int month = 1; month <= 12; ++month) {
        settings[u"sMonthName" + numberText(month)] = textOf(locale.monthName(month));
        settings[u"sMonthAloneName" + numberText(month)] = textOf(locale.standaloneMonthName(month));
        settings[u"sAbbrevMonthName" + numberText(month)] = textOf(locale.monthName(month, QLocale::ShortFormat));
    }
    for (int day = 1; day <= 7; ++day) {
        // The settings count days from Sunday as 1, Qt from Monday as 1: day 1 becomes 7, and day
        // 2 becomes 1.
        int fromMonday = day == 1 ? 7 : day - 1;
        settings[u"sDayName" + numberText(day)] = textOf(locale.dayName(fromMonday));
        settings[u"sAbbrevDayName" + numberText(day)] = textOf(locale.dayName(fromMonday, QLocale::ShortFormat));
    }
    return settings;
}

std::string cvUserLanguage() {
    QLocale locale = QLocale::system();
    return locale.language() == QLocale::C ? std::string() : locale.bcp47Name().toStdString();
}

std::string cvFileLanguage() {
    const std::string language = cvUserLanguage();
    return language.empty() ? "en" : language;
}
