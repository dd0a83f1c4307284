/*
 * Fills three template sections with the names, patterns and signs of a region, and turns a mask
 * named in brackets into one that spells out its places. Texts are quoted as script strings before
 * they become arguments, because the template takes them as they are. The mask side shares nothing
 * with the sections but the region: it picks a pattern by the name, then puts the code of the
 * value type before the kind.
 */
#include "rf/output/web/script/regional_formats.h"

#include "platform/locale.h"
#include "runtime/text/number_input.h"
#include "runtime/text/region_words.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <ctime>

namespace {

// The opening bracket comes with the first name, so there must be at least one.
std::u16string listOf(std::span<const std::u16string> names) {
    std::u16string list;
    for (const std::u16string& name : names)
        list += (list.empty() ? u'[' : u',') + rfScriptString(name);
    return list + u']';
}

// A list or an object of the script with an entry for each of them.
std::u16string listOf(const auto& all, std::u16string_view ends, auto write) {
    // The opening sign is there from the start, so no entries give "[]" or "{}", and a length
    // above 1 means that an entry stands before this one.
    std::u16string list(1, ends[0]);
    for (const auto& each : all)
        list += (list.size() > 1 ? u"," : u"") + write(each);
    return list + ends[1];
}

void writeInput(RFMarkup& out, const RFClientTemplate& sections, const ShrRegion& region) {
    const auto quoted = [](char16_t sign) { return rfScriptString({&sign, 1}); };
    const ShrRegionWords& known = shrWordsOf(region);
    sections.ExpandSection(
        out, u"IntlInput",
        {.numbers = {known.firstDayOfWeek, known.otherYear},
         .flags = {known.hasBothOrders, known.hasBritishWays},
         .a = listOf(known.words, u"[]",
                     [&](const auto& word) {
                         return rfJoined(u'[', rfScriptString(word.letters), u',', quoted(word.sign), u']');
                     }),
         .b = listOf(shrCurrencyNames(region), u"[]", [](const auto& name) { return rfScriptString(name); }),
         .d = listOf(
             shrNumberWays(region), u"[]",
             [&](const ShrNumberWay& way) { return rfJoined(u'[', quoted(way.point), u',', quoted(way.group), u']'); }),
         .e = listOf(shrSignsOfKeyboards(), u"{}",
                     [&](const auto& sign) { return rfJoined(quoted(sign.first), u':', quoted(sign.second)); })});
}

std::u16string rfLocalizeNumberFormat(std::u16string format, const ShrRegion& region) {
    // Both signs change in one pass. Where a region swaps them, "#,##0.00" becomes "#.##0,00"; one
    // replacement after the other would turn both into the same sign.
    for (char16_t& c : format)
        c = c == u',' ? region.thousandsSeparator : c == u'.' ? region.decimalPoint : c;
    return format;
}

// The first "d" and the first "m" get two places when they stand alone.
std::u16string GetClientDateMask(const ShrRegion& region) {
    std::u16string mask = region.shortDate;
    std::ranges::replace(mask, u'D', u'd');
    std::ranges::replace(mask, u'M', u'm');
    for (const char16_t letter : {u'd', u'm'})
        if (const size_t at = mask.find(letter); at != mask.npos && mask[at + 1] != letter)
            mask.insert(at, 1, letter);
    return mask;
}

RFClientMask GetCurrencyEditMask(std::u16string_view format, const ShrRegion& region) {
    constexpr int kUsualDigits = 7, kMostDigits = 40;
    const size_t open = format.find(u'(');
    const bool hasCount = open != format.npos && format.find(u')', open) != format.npos;
    // The count includes the digits after the point. Without a closed pair of brackets it is 7,
    // and more than 40 are cut to 40.
    const int digits = std::min(hasCount ? rfReadLeadingInteger(format.substr(open + 1)) : kUsualDigits, kMostDigits);
    std::u16string mask;
    // With "[currency(7)]" and two currency digits, places 5 to 1 give "##,###", and ".00"
    // follows. A comma comes after place 4, 7 and so on, never after the last. Comma and point are
    // not those of the region here.
    for (int place = digits - region.currencyDigits; place > 0; --place)
        mask += place > 1 && place % 3 == 1 ? u"#," : u"#";
    if (region.currencyDigits > 0)
        mask += u'.' + std::u16string(size_t(region.currencyDigits), u'0');
    // Forms 1 and 3 put the symbol behind the number, the others before it; 2 and 3 add a blank.
    // The kind carries the same blank, as in "CT €" for form 3.
    const int form = region.positiveCurrency;
    const std::u16string gap = form == 2 || form == 3 ? u" " : u"";
    if (form == 1 || form == 3)
        return {mask + gap + region.currencySymbol, u"CT" + gap + region.currencySymbol};
    return {region.currencySymbol + gap + mask, u"CH" + region.currencySymbol + gap};
}

char16_t kindOf(RFValueType type) {
    using enum RFValueType;
    // Just these two types count as "2"; other numeric types are "6", and what is neither number,
    // date nor time is "1".
    if (rfIsNumeric(type))
        return type == longInteger || type == unsignedLong ? u'2' : u'6';
    return type == date ? u'3' : type == time ? u'4' : type == datetime ? u'5' : u'1';
}

} // namespace

void rfWriteRegionalFormats(RFMarkup& out, const RFClientTemplate& sections, const ShrRegion& region) {
    const std::u16string names = rfJoined(
        u"{months:", listOf(region.months), u",shortMonths:", listOf(region.shortMonths), u",days:",
        listOf(region.days), u",shortDays:", listOf(region.shortDays), u",am:", rfScriptString(region.beforeNoon),
        u",pm:", rfScriptString(region.afterNoon), u",timeSeparator:", rfScriptString(region.timeSeparator), u'}');
    // The offset of the local zone in minutes east of UTC, as it holds while the page is written,
    // with summer time: two hours ahead gives 120.
    const std::time_t moment = std::time(nullptr);
    std::tm here{};
    localtime_r(&moment, &here);
    sections.ExpandSection(out, u"IntlDateFormats",
                           {.numbers = {int(here.tm_gmtoff / 60)},
                            .a = rfScriptString(region.shortDate),
                            .b = rfScriptString(region.longDate),
                            .d = rfScriptString(region.timePattern()),
                            .e = names,
                            .s = rfScriptString(ShrFromUtf8(cvFileLanguage()))});
    writeInput(out, sections, region);
    sections.ExpandSection(out, u"IntlNumberFormats",
                           {.numbers = {region.farGroupDigits},
                            .a = rfScriptString(rfLocalizeNumberFormat(region.currencyPattern(false), region)),
                            .b = rfScriptString(rfLocalizeNumberFormat(region.currencyPattern(true), region)),
                            .d = rfScriptString({&region.decimalPoint, 1}),
                            .e = rfScriptString({&region.thousandsSeparator, 1}),
                            .s = rfScriptString(region.currencySymbol)});
}

RFClientMask rfClientMask(std::u16string_view defined, RFValueType type, const ShrRegion& region) {
    const std::u16string name = ShrLower(defined), &separator = region.timeSeparator;
    RFClientMask client{std::u16string(defined)};
    // Order matters: "[shortdate] [time]" must meet the test for both parts before the single
    // names. Names match in any case, and a mask that no test knows stays as defined.
    if (name.starts_with(u"[currency"))
        client = GetCurrencyEditMask(defined, region);
    else if (name == u"[datetime]")
        client.mask =
            rfJoined(GetClientDateMask(region), u" hh", separator, u"mm", separator, u"ss", separator, u"fff");
    else if (name.find(u"date]") != name.npos && name.find(u"[time]") != name.npos)
        client.mask = GetClientDateMask(region) + u' ' + region.timePattern();
    else if (name == u"[date]" || name == u"[shortdate]")
        client.mask = GetClientDateMask(region);
    else if (name == u"[time]")
        client.mask = region.timePattern();
    constexpr std::u16string_view kHalves = u"AM/PM"; // of the day, typed in capitals
    // The place is found in a lower-case copy and the text has the same length, so only the
    // capitals change. Masks of other types keep theirs.
    if (const size_t at = ShrLower(client.mask).find(u"am/pm"); rfIsDateTime(type) && at != client.mask.npos)
        client.mask.replace(at, kHalves.size(), kHalves);
    // The type comes first, so a decimal with a leading dollar sign has the kind "6CH$".
    client.kind.insert(0, 1, kindOf(type));
    return client;
}
