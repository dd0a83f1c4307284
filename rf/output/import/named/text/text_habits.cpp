#include "rf/output/import/named/text/text_habits.h"

#include "rf/data/patience.h"
#include "rf/output/import/named/named_rows.h"
#include "runtime/text/no_value.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Marks = RFTextLines::Marks;

// Databases put texts in quotes, and a backslash before the quotes inside.
bool hasBackslashesInQuotes(const std::u16string& file, const ShrRegion& region) {
    RFTextLines lines(file, false);
    lines.findSeparator(region);
    lines.marks = Marks::backslashesInQuotes;
    try {
        while (lines.hasMore() && RFPatience::goesOn(lines.line()))
            lines.readLine();
    } catch (const RFUnreadableFile&) {
        return false;
    }
    return true;
}

// Finds out what stands for no value between tabs. Database clients write \N or NULL, and end lines as the system does.
// Spreadsheets and our own files write nothing, and end lines with CR LF: there, NULL is a word.
RFTextHabits habitsBetweenTabs(RFTextLines& lines) {
    bool hasNull = false, hasQuotes = false;
    lines.marks = Marks::backslashes;
    while (lines.hasMore() && RFPatience::goesOn(lines.line())) {
        lines.readLine();
        for (const RFTextLines::Field& field : lines.fields()) {
            const std::u16string_view text = lines.textOf(field);
            if (!field.isText && text == kShrNoValueOfDatabases)
                return {.marks = Marks::backslashes, .quotesTexts = true};
            hasNull |= !field.isText && lines.end() != u'\r';
            hasQuotes |= text.starts_with(u'"') && std::ranges::count(text, u'"') != 2; // around a sign that needs them
        }
    }
    if (!hasNull)
        return {};
    return {.marks = hasQuotes ? Marks::quotes : Marks::backslashes, .quotesTexts = true}; // libraries write quotes
}

} // namespace

RFTextHabits rfHabitsOfText(const std::u16string& file, bool hasTabs, const ShrRegion& region) {
    constexpr std::u16string_view kSigns = u",;|\t\"\r\n"; // that ask for quotes
    RFTextLines lines(file, hasTabs);
    lines.findSeparator(region);
    if (lines.separator() == u'\t')
        return habitsBetweenTabs(lines);
    RFTextHabits habits{.hasBlanks = true};
    bool hasBareWords = false;
    try {
        for (bool isFirst = true; lines.hasMore() && RFPatience::goesOn(lines.line()); isFirst = false) {
            lines.readLine();
            for (const RFTextLines::Field& field : lines.fields()) {
                const std::u16string_view text = lines.textOf(field);
                const bool isBare = !field.isText && !text.empty();
                habits.hasBackslashes |= text.find(u'\\') != text.npos && !(isBare && text == kShrNoValueOfDatabases);
                habits.hasBlanks &= !isBare || text[0] == u' ' || &field == lines.fields().data();
                if (isFirst) // often the headings, which some write in their own way
                    continue;
                habits.quotesTexts |= field.isText && text.find_first_of(kSigns) == text.npos;
                hasBareWords |= isBare && ShrIsAlphabetic(text[0]) && !shrStandsForNoValue(text);
            }
        }
    } catch (const RFUnreadableFile&) { // reading the rows reports it
        if (hasBackslashesInQuotes(file, region))
            return {.marks = Marks::backslashesInQuotes, .quotesTexts = true};
    }
    habits.quotesTexts &= !hasBareWords;
    return habits;
}
