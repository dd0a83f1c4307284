/*
 * Reads ahead in a text file to find out how it writes quotes, backslashes and missing values,
 * before its rows are read. Files with tabs are searched sign by sign for the escapes of
 * databases; others are cut into fields by RFTextLines, and what these show is tallied. Where that
 * reading fails, a second one tries backslashes within quotes. Each pass opens the file for itself
 * and stops early when RFPatience says so.
 */
#include "rf/output/import/named/text_habits.h"

#include "rf/data/patience.h"
#include "rf/output/import/named/named_rows.h"
#include "runtime/text/characters.h"
#include "runtime/text/no_value.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Marks = RFTextLines::Marks;

// Clients end their lines as the system does, spreadsheets and we with CR LF; those write nothing for no value, and a
// NULL of theirs is a word.
RFTextHabits habitsBetweenTabs(const std::u16string& file) {
    constexpr std::u16string_view kNull = u"NULL", kEscaped = u"nt0\\";
    std::optional<ShrTextPieces> pieces = ShrTextPieces::ofFile(file);
    if (!pieces)
        return {};
    int line = 1;
    bool hasNull = false, hasReturns = false, isEscaped = true;
    RFLongText text(std::move(*pieces));
    while (text.has(1)) {
        size_t size = 0;
        for (; text.has(size + 1) && text[size] != u'\t' && !RFLongText::isLineEnd(text[size]); ++size)
            if (text[size] == u'\\' && text.has(size + 2)) {
                // A field of \N alone settles it at once, whatever came before.
                if (size == 0 && text[1] == u'N' &&
                    (!text.has(3) || text[2] == u'\t' || RFLongText::isLineEnd(text[2])))
                    return {Marks::backslashes, std::u16string(kShrNoValueOfDatabases)};
                // Passes the escaped sign, so that the loop does not take it for the end of the
                // field. One that is not in the list, as the U in C:\Users, speaks against
                // escapes.
                isEscaped &= kEscaped.find(text[++size]) != kEscaped.npos;
            }
        hasNull |= text.first(size) == kNull;
        text.take(size);
        if (text.accept(u'\t'))
            continue;
        hasReturns |= text.accept(u'\r');
        text.accept(u'\n');
        if (!RFPatience::goesOn(++line))
            break;
    }
    // NULL is no value only if no line read ended with a CR and no backslash spoke against
    // escapes.
    return hasNull && !hasReturns && isEscaped ? RFTextHabits{Marks::backslashes, std::u16string(kNull)}
                                               : RFTextHabits();
}

// Without quotes, such a word shows that the file leaves texts bare. A number shows nothing.
bool isWord(std::u16string_view text) {
    return !text.empty() && ShrIsAlphabetic(text[0]) && !shrStandsForNoValue(text) &&
           !ShrEqualsIgnoringCase(text, u"true") && !ShrEqualsIgnoringCase(text, u"false");
}

// A text such as a,b needs its quotes anyway, and so does not show that all texts have them.
bool asksForQuotes(std::u16string_view text) {
    return text.empty() || ShrTrim(text).size() < text.size() || text.find_first_of(u",;|\t\"\r\n") != text.npos ||
           shrStandsForNoValue(text);
}

bool canBeRead(const std::u16string& file, const ShrRegion& region, Marks marks) {
    RFTextLines lines(file, false);
    lines.findSeparator(region);
    lines.marks = marks;
    try {
        while (lines.hasMore() && RFPatience::goesOn(lines.line()))
            lines.readLine();
    } catch (const RFUnreadableFile&) {
        return false;
    }
    return true;
}

} // namespace

RFTextHabits rfHabitsOfText(const std::u16string& file, bool hasTabs, const ShrRegion& region) {
    RFTextLines lines(file, hasTabs);
    lines.findSeparator(region);
    if (lines.hasTabs())
        return habitsBetweenTabs(file);
    RFTextHabits habits;
    bool hasQuotedWords = false, hasBareWords = false, hasBlank = false, lacksBlank = false;
    try {
        for (bool isFirst = true; lines.hasMore() && RFPatience::goesOn(lines.line()); isFirst = false) {
            lines.readLine();
            for (const RFTextLines::Field& field : lines.fields()) {
                const std::u16string_view text = lines.textOf(field);
                const bool isSign = !field.isText && text == kShrNoValueOfDatabases;
                habits.hasBackslashes |= !isSign && text.find(u'\\') != text.npos;
                // One bare field without a blank is enough to undo hasBlanks below: a, b, c sets
                // it, and a later a,b clears it. The first field of a line has no say.
                if (!field.isText && !text.empty() && &field != lines.fields().data())
                    (text[0] == u' ' ? hasBlank : lacksBlank) = true;
                if (isFirst) // often the headings, which some write in their own way
                    continue;
                hasQuotedWords |= field.isText && !asksForQuotes(text);
                hasBareWords |= !field.isText && isWord(text);
            }
        }
    } catch (const RFUnreadableFile&) { // whoever reads the rows comes to the same place
        // If this fails as well, the tally up to the error is returned.
        if (canBeRead(file, region, Marks::backslashesInQuotes))
            return {Marks::backslashesInQuotes, std::u16string(kShrNoValueOfDatabases)};
    }
    habits.hasBlanks = hasBlank && !lacksBlank;
    // Decides whether a bare NULL is surely no value, or may be a word.
    habits.quotesTexts = hasQuotedWords && !hasBareWords;
    return habits;
}
