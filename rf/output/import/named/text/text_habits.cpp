/*
 * Finds out how the fields of a text were written: which marks hold or escape texts, what stands
 * for no value, and whether blanks follow the separators. rfHabitsOfText has RFTextLines find the
 * separator and leaves files with tabs to habitsBetweenTabs, which goes through the characters
 * itself; for others it gathers signs from the fields as they are read. Where these leave a doubt,
 * canBeRead tries other marks on the file. Reading stops where RFPatience ends it, so a habit may
 * rest on the first lines alone.
 */
#include "rf/output/import/named/text/text_habits.h"

#include "rf/data/patience.h"
#include "rf/output/import/named/named_rows.h"
#include "runtime/text/characters.h"
#include "runtime/text/no_value.h"
#include "runtime/text/text.h"

namespace {

using Marks = RFTextLines::Marks;

// A text in quotes that has quotes inside: "1/2"" pipe".
bool isQuoted(std::u16string_view text) {
    // Four is the least: two quotes around the text and one pair inside.
    if (text.size() < 4 || text.front() != u'"' || text.back() != u'"')
        return false;
    text = text.substr(1, text.size() - 2);
    size_t quotes = 0;
    // Goes on behind both quotes of a pair, so that a third in a row needs a partner of its own.
    for (size_t at = text.find(u'"'); at != text.npos; at = text.find(u'"', at + 2), ++quotes)
        if (text.substr(at, 2) != u"\"\"")
            return false;
    return quotes > 0;
}

bool canBeRead(const std::u16string& file, bool hasTabs, const ShrRegion& region, Marks marks) {
    RFTextLines lines(file, hasTabs);
    lines.findSeparator(region);
    lines.marks = marks;
    size_t fields = 0;
    try {
        while (lines.hasMore() && RFPatience::goesOn(lines.line())) {
            lines.readLine();
            // A line with nothing in it takes over the count before it, and so is not mistaken for
            // one with lost fields.
            const size_t count = lines.filled() > 0 ? lines.fields().size() : fields;
            if (marks == Marks::none && fields != 0 && count != fields) // a text has ended too early
                return false;
            fields = count;
        }
    } catch (const RFUnreadableFile&) {
        return false;
    }
    return true;
}

// Finds out what stands for no value between tabs. Database clients write NULL, and end lines as the system does.
// Spreadsheets and our own files write nothing, and end lines with CR LF: there, NULL is a word.
RFTextHabits habitsBetweenTabs(const std::u16string& file, const ShrRegion& region) {
    constexpr std::u16string_view kNull = u"NULL", kEscaped = u"nt0\\";
    int line = 1;
    // isEscaped stays true in a file without backslashes, so that NULL can still count as no value
    // there.
    bool hasNull = false, hasReturns = false, isEscaped = true, doublesQuotes = false, hasOpenQuote = false,
         marksQuotes = false;
    RFLongText text(ShrTextPieces::ofFile(file).value_or(ShrTextPieces()));
    while (text.has(1)) {
        size_t size = 0;
        for (; text.has(size + 1) && text[size] != u'\t' && !RFLongText::isLineEnd(text[size]); ++size)
            if (text[size] == u'\\' && text.has(size + 2)) {
                // A field that is \N and nothing more decides at once, whatever else was seen.
                // \Name does not, as its third character ends no field.
                if (size == 0 && text[1] == u'N' &&
                    (!text.has(3) || text[2] == u'\t' || RFLongText::isLineEnd(text[2])))
                    return {Marks::backslashes, std::u16string(kShrNoValueOfDatabases)};
                // Steps over the escaped character, so a tab behind a backslash does not end the
                // field. Any other character than these four, as the U in C:\Users, means that
                // backslashes are not used as escapes.
                isEscaped &= kEscaped.find(text[++size]) != kEscaped.npos;
            }
        hasNull |= text.first(size) == kNull;
        doublesQuotes |= isQuoted(text.first(size));
        // The field was cut at the first tab or line end, so a text that goes on behind it shows
        // only its opening quote.
        hasOpenQuote |= text.isAt(u'"') && text.first(size).find(u'"', 1) == std::u16string_view::npos;
        marksQuotes |= text.isAt(u'"') && text.first(size).find(u"\\\"") != std::u16string_view::npos;
        // Comes after the tests, which look at the front of the text.
        text.take(size);
        if (text.accept(u'\t'))
            continue;
        hasReturns |= text.accept(u'\r');
        text.accept(u'\n');
        if (!RFPatience::goesOn(++line))
            break;
    }
    // Comes before the question of NULL, as this way of writing can be told without one.
    if (marksQuotes && canBeRead(file, true, region, Marks::backslashesInQuotes)) // as programs for statistics do
        return {Marks::backslashesInQuotes, std::u16string(kShrNoValueOfDatabases), true};
    if (!hasNull || hasReturns)
        return {};
    if (doublesQuotes || (hasOpenQuote && canBeRead(file, true, region, Marks::quotes))) // table libraries write so
        return {.quotesTexts = true};
    return isEscaped ? RFTextHabits{Marks::backslashes, std::u16string(kNull)} : RFTextHabits();
}

// A bare true, false or sign for no value does not count as a word, since it may stand without
// quotes where all texts have them.
bool isWord(std::u16string_view text) {
    return !text.empty() && ShrIsAlphabetic(text[0]) && !shrStandsForNoValue(text) &&
           !ShrEqualsIgnoringCase(text, u"true") && !ShrEqualsIgnoringCase(text, u"false");
}

} // namespace

RFTextHabits rfHabitsOfText(const std::u16string& file, bool hasTabs, const ShrRegion& region) {
    RFTextLines lines(file, hasTabs);
    lines.findSeparator(region);
    if (lines.hasTabs())
        return habitsBetweenTabs(file, region);
    RFTextHabits habits;
    bool hasQuotedWords = false, hasBareWords = false, hasBlank = false, lacksBlank = false;
    try {
        for (bool isFirst = true; lines.hasMore() && RFPatience::goesOn(lines.line()); isFirst = false) {
            lines.readLine();
            for (const RFTextLines::Field& field : lines.fields()) {
                const std::u16string_view text = lines.textOf(field);
                const bool isSign = !field.isText && text == kShrNoValueOfDatabases;
                habits.hasBackslashes |= !isSign && text.find(u'\\') != text.npos;
                // The first field has no separator before it and an empty one tells nothing. One
                // field without a blank is enough to deny the habit.
                if (!field.isText && !text.empty() && &field != lines.fields().data())
                    (text[0] == u' ' ? hasBlank : lacksBlank) = true;
                if (isFirst) // often the headings, which some write in their own way
                    continue;
                hasQuotedWords |= field.isText && !text.empty();
                hasBareWords = hasBareWords || (!field.isText && isWord(text));
            }
        }
    } catch (const RFUnreadableFile&) { // reading the rows reports it
        // What was gathered is dropped if other marks can read the file. If none can, the habits
        // found up to the failure are returned.
        if (canBeRead(file, false, region, Marks::backslashesInQuotes))
            return {Marks::backslashesInQuotes, std::u16string(kShrNoValueOfDatabases)};
        if (canBeRead(file, false, region, Marks::none))
            return {Marks::none};
    }
    habits.hasBlanks = hasBlank && !lacksBlank;
    // A line with "Pipe",12 speaks for the habit, and a single "Pipe",Steel in the rows denies it.
    habits.quotesTexts = hasQuotedWords && !hasBareWords;
    return habits;
}
