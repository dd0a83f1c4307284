/*
 * Puts into words what is wrong with a definition or a request that was refused, and where it can,
 * what the author may have meant. The functions look again at the text from a copy of the scanner,
 * or at the names that the instance knows, test for particular mistakes first, and end with a
 * guess at a similar name. Most hand back a sentence, and an empty one means that they found
 * nothing to blame. Only rfBlameOpenText changes its context: it may move the scanner back to the
 * guilty quote and leave a remark.
 */
#include "rf/engine/definition/mistakes.h"

#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/characters.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// The token as it is written, its quotes included.
std::u16string_view tokenAt(ShrTokenizer scanner, size_t start) {
    // The scanner is a copy, so the caller's position stays. The length of the token is the
    // difference between what remained before it and what remains behind it.
    scanner.moveTo(start);
    const std::u16string_view from = scanner.rest();
    scanner.next(scanner.peek());
    return ShrTrim(from.substr(0, from.size() - scanner.rest().size()));
}

// A quote that finds its partner gives a token of at least two characters, even for an empty text.
// A single one was left open.
bool isOpenQuote(std::u16string_view token) {
    return token == u"\"" || token == u"'";
}

// Whether the line around the position has a quote without a partner.
bool hasOddQuotes(std::u16string_view text, size_t position) {
    const char16_t quote = text[position];
    const size_t before = text.substr(0, position).rfind(u'\n');
    bool isOdd = false;
    // Only quotes of the same kind count, and "~" hides the character behind it: "a~"b" has two
    // quotes that count and is even, while "abc without an end has one and is odd.
    for (size_t i = before == text.npos ? 0 : before + 1; i < text.size() && text[i] != u'\n'; ++i)
        if (text[i] == u'~')
            ++i;
        else
            isOdd ^= text[i] == quote;
    return isOdd;
}

// A word of other programs, and the one that stands for it here.
struct Translation {
    std::u16string_view theirs, ours;
};
// The right side only steers the guess; the message still names the word that the author wrote. So
// "fontsize" is told as unknown, and the search for a similar name starts from "font.height".
constexpr Translation kAttributes[] = {
    {u"align", u"alignment"},
    {u"bgcolor", u"background.color"},
    {u"bold", u"font.weight"},
    {u"caption", u"text"},
    {u"font", u"font.face"},
    {u"font.bold", u"font.weight"},
    {u"font.name", u"font.face"},
    {u"font.size", u"font.height"},
    {u"fontsize", u"font.height"},
    {u"italic", u"font.italic"},
    {u"left", u"x"},
    {u"size", u"font.height"},
    {u"textcolor", u"color"},
    {u"top", u"y"},
    {u"hidden", u"visible"},
    {u"order", u"sort"},
    {u"where", u"filter"},
};
constexpr Translation kStatements[] = {
    {u"chart", u"graph"},    {u"field", u"column"},     {u"image", u"bitmap"},    {u"label", u"text"},
    {u"picture", u"bitmap"}, {u"subreport", u"report"}, {u"trailer", u"summary"},
};

std::u16string_view meantBy(std::u16string_view word, std::span<const Translation> translations) {
    for (const auto& [theirs, ours] : translations)
        if (ShrEqualsIgnoringCase(theirs, word))
            return ours;
    return word;
}

// The names that Describe of "attributes" answers for an object, a column or "rowframe".
std::vector<std::u16string> attributesOf(RFInstance& instance, std::u16string_view somebody) {
    const std::u16string list = rfInstanceDescribe(instance, std::u16string(somebody) + u".attributes");
    std::vector<std::u16string> names;
    // The end is at most the size of the list, so the last name needs no tab behind it, and the
    // next start lies beyond the size and ends the loop. An empty answer gives one empty name.
    for (size_t start = 0, end; start <= list.size(); start = end + 1) {
        end = std::min(list.find(u'\t', start), list.size());
        names.push_back(list.substr(start, end - start));
    }
    return names;
}

// The whole path is compared, not only its first part: for "header.height" the owner looked for
// was "header", but the report itself may have an attribute of that full name.
std::u16string unknownOwner(RFInstance& instance, std::u16string_view name, std::u16string_view path) {
    // Attributes of the report need its name in front: "rowframe.header.height".
    for (const std::u16string& attribute : attributesOf(instance, u"rowframe"))
        if (attribute == path)
            return u"There is no object " + ShrNamed(name) + u"; did you mean \"rowframe." + attribute + u"\"?";
    return rfUnknownObject(instance, name);
}

// Of an attribute that there is: who sets the format of a column wants it on the axis of a chart, too.
std::u16string whyRefused(RFInstance& instance, std::u16string_view owner, std::u16string_view attribute) {
    // Number 0 means that no column has this name. An explanation is due only for a column that no
    // object shows; in the other cases the reason lies elsewhere, and the answer is empty.
    const int column = instance.columns->numberOf(owner);
    if (column == 0 || instance.columns->columns[size_t(column)].object || instance.report->FindObjectByName(owner))
        return {};
    std::u16string why = u"No object shows the column " + ShrNamed(owner) + u".";
    instance.report->forEachObject([&](const RFGob& object) {
        if (object.kind == RFObjectKind::graph && !object.name.empty() && attribute == u"format")
            why += u" The axis of the chart has " + ShrNamed(object.name + u".values.dispattr.format") + u".";
    });
    return why;
}

// Empty when the path is good, so that something else must be wrong.
std::u16string mistakeInPath(RFInstance& instance, std::u16string_view path) {
    // These begin requests of their own and are not paths to an attribute, so nothing is looked up
    // for them.
    if (path == u"evaluate" || path == u"create" || path == u"destroy")
        return {};
    const size_t dot = path.find(u'.');
    const std::u16string_view owner = path.substr(0, dot);
    // A number behind "#" is taken as known here, because rfMistakeInRequest has already turned
    // away those that fit no column.
    const bool isKnown = owner == u"rowframe" || owner.starts_with(u'#') || instance.report->FindObjectByName(owner) ||
                         instance.columns->numberOf(owner) != 0;
    if (!isKnown)
        return unknownOwner(instance, owner, path);
    if (dot == path.npos)
        return u"An attribute of " + ShrNamed(owner) + u" must follow, as in \"" + std::u16string(owner) +
               (owner == u"rowframe" ? u".units\"." : u".x\".");
    const std::u16string_view attribute = path.substr(dot + 1);
    if (attribute == u"attributes") // always known; attributesOf asks for it, and would come back here without end
        return {};
    // For "header.1.height" this is "1.height", whose digit tells of a group. For "header.height"
    // it is "height", and the search among the attributes goes on.
    const std::u16string_view group = attribute.substr(attribute.find(u'.') + 1);
    if (owner == u"rowframe" && (attribute.starts_with(u"header.") || attribute.starts_with(u"trailer.")) &&
        !group.empty() && ShrIsDigit(group[0]))
        return u"There is no such group, or \"" + std::u16string(attribute) + u"\" is nothing that it has.";
    ShrGuess guess(meantBy(attribute, kAttributes));
    // The comparison heeds case, so the path must arrive in lower case, as rfMistakeInRequest
    // passes it. An exact match means that the attribute exists and was refused for another
    // reason.
    for (const std::u16string& name : attributesOf(instance, owner)) {
        if (name == attribute)
            return whyRefused(instance, owner, attribute);
        guess.consider(name);
    }
    return ShrNamed(owner) + u" has no attribute " + ShrNamed(attribute) + guess.endOfSentence();
}

} // namespace

// A column object without a name goes by the name of its table column. If that is empty too, the
// keyword of its kind stands in, so that a message has something to call it.
std::u16string rfNameForAuthors(const RFInstance& instance, const RFGob& object) {
    const std::u16string& name =
        object.name.empty() && object.kind == RFObjectKind::column
            ? instance.columns->columns[size_t(static_cast<const RFColumnGob&>(object).column)].name
            : object.name;
    return name.empty() ? std::u16string(rfObjectKeyword(object.kind)) : name;
}

const RFGob& rfFirstCopyOf(const RFInstance& instance, const RFGob& object) {
    const auto* const box = dynamic_cast<const RFBoxGob*>(&object);
    if (!box || !rfDesignCopyOf(instance))
        return object;
    // Kind, designed y and designed width must agree, while x is not compared: boxes side by side
    // in one band count as copies. The first in the order of the band stands for them, so callers
    // can use its address as a key.
    for (const auto& each : object.band->objects) {
        const auto* const other = dynamic_cast<const RFBoxGob*>(each.get());
        if (other && other->kind == object.kind && rfDesignedValue(other->y) == rfDesignedValue(box->y) &&
            rfDesignedValue(other->width) == rfDesignedValue(box->width))
            return *other;
    }
    return object;
}

std::u16string rfMistakeInValue(const RFCompileContext& context, std::u16string_view name, const RFAttribute& attribute,
                                size_t start) {
    const std::u16string_view token = tokenAt(context.scanner, start);
    if (isOpenQuote(token))
        return u"The text of " + ShrNamed(name) + u" has no quote at its end.";
    const RFRange& range = context.isModifying() ? attribute.modifyRange : attribute.range;
    std::u16string wanted(context.wanted);
    // A list of words replaces what the context wanted, and a range is then not mentioned.
    if (!attribute.words.empty()) {
        wanted = u"one of ";
        // Comparing addresses finds the first word, the only one without a comma before it.
        for (const RFKeyword& keyword : attribute.words)
            wanted += (&keyword == attribute.words.data() ? u"" : u", ") + std::u16string(keyword.word);
    } else if (range.lowest > INT16_MIN && range.highest < INT16_MAX) {
        wanted = (wanted.empty() ? u"a whole number" : wanted) + u" from " + ShrIntegerText(range.lowest) + u" to " +
                 ShrIntegerText(range.highest);
    }
    if (token == u"(") // the beginning of a list
        return u"The value of " + ShrNamed(name) + u" is faulty" +
               (wanted.empty() ? u"." : u"; it takes " + wanted + u".");
    const std::u16string mistake = ShrNamed(name) +
                                   (wanted.empty() ? u" cannot be " : u" takes " + wanted + u", not ") +
                                   ShrShortened(token) + u".";
    // Whoever writes a word where a number belongs probably does not know the numbers, so their
    // meaning is added. A list of words has already told what fits.
    const bool isWord = !token.empty() && ShrIsAlphabetic(token[0]) && attribute.words.empty();
    return isWord && range.highest < INT16_MAX ? mistake + u" " + rfMeaningOfNumbers(name) : mistake;
}

std::u16string rfMisplacedAttribute(std::u16string_view name) {
    constexpr std::u16string_view kOfTableColumns[] = {u"dbname", u"identity",   u"initial", u"key",
                                                       u"update", u"validation", u"values"};
    return std::ranges::count(kOfTableColumns, ShrLower(name)) > 0
               ? ShrNamed(name) + u" stands in the column of the table, column=(type=...), and not in the field."
               : std::u16string();
}

// Works on a copy of the scanner and sorts by the first token that could not be read. The order of
// the tests matters: a lone quote and a token right behind a quote are explained before the
// general answers, which would mislead there.
std::u16string rfMistakeInStatement(const RFCompileContext& context) {
    ShrTokenizer scanner = context.scanner;
    const ShrTokenClass next = scanner.peek();
    if (next == ShrTokenClass::end)
        return u"A \")\" is missing at the end.";
    const std::u16string token(*scanner.next(next));
    if (isOpenQuote(token))
        return u"A quote opens here, and none closes it.";
    // The position lies behind the token, so its length is taken off to find where it began; the
    // minimum keeps this from passing below zero.
    const size_t behind = scanner.position(), start = behind - std::min(behind, token.size());
    scanner.moveTo(0);
    // In text="say "hi" now" the text ends behind "say ", and hi touches the closing quote. That
    // is the sign of a quote within a text.
    const bool isBehindQuote = start > 0 && scanner.rest()[start - 1] == u'"';
    // Back behind the token, since the tests below peek at what follows it.
    scanner.moveTo(behind);
    // Behind a comma that separates attributes stands the next one, and not more of the text.
    if (isBehindQuote && (token != u"," || scanner.peek() != ShrTokenClass::word))
        return u"A quote within a text is written ~\".";
    if (token == u",")
        return u"No comma stands between attributes.";
    if (next != ShrTokenClass::word)
        return ShrNamed(token) + u" is no attribute. Is a quote or a \")\" missing before it?";
    const std::u16string_view rest = ShrTrim(scanner.rest());
    // A new column or the beginning of a known statement cannot stand within this one, so the list
    // before it was not closed.
    const bool beginsColumn = token == u"column" && rest.starts_with(u'=') && ShrTrim(rest.substr(1)).starts_with(u'(');
    if (beginsColumn || (scanner.peek() == ShrTokenClass::open && rfStatementOf(context.instance, token)))
        return u"A \")\" is missing before " + ShrNamed(token) + u".";
    ShrGuess guess(meantBy(token, kAttributes));
    bool isField = false;
    // Without a table of attributes there is nothing to compare with, and the message ends without
    // a suggestion. The presence of "tabsequence" marks the table as that of a field, and only
    // there is the advice on misplaced attributes given.
    if (context.lastTable)
        context.lastTable->forEachAttribute([&](std::u16string_view name, const RFAttribute& attribute) {
            isField |= name == u"tabsequence";
            if (attribute.inStatement)
                guess.consider(name);
        });
    if (const std::u16string misplaced = rfMisplacedAttribute(token); isField && !misplaced.empty())
        return misplaced;
    return u"There is no attribute " + ShrNamed(token) + u" here" +
           (token == u"expression" ? u"; a compute has one." : guess.endOfSentence());
}

// Looks for the quote that was left open, which can lie far before the place where reading
// stopped. In text="abc color="0" the text runs on to the quote before 0 and seems to end there.
// As 0 follows without a blank and the line has three quotes, the text that began behind text= is
// blamed.
void rfBlameOpenText(RFCompileContext& context) {
    const size_t end = context.scanner.position();
    ShrTokenizer scanner = context.scanner;
    scanner.moveTo(0);
    const std::u16string_view text = scanner.rest();
    std::u16string attribute;
    for (ShrTokenClass next = scanner.peek(); next != ShrTokenClass::end && scanner.position() <= end;
         next = scanner.peek()) {
        // The scanner may stand before blanks, but hasOddQuotes reads the quote at exactly this
        // position.
        size_t start = scanner.position();
        while (ShrIsBlank(text[start]))
            ++start;
        const std::u16string token(*scanner.next(next));
        // The last word before a text is taken as the attribute to which it belongs.
        if (next == ShrTokenClass::word)
            attribute = token;
        const bool isOpen = next == ShrTokenClass::punctuation && isOpenQuote(token);
        // Behind a text stands a blank or the end of a list, and not the beginning of the next text.
        const bool runsOn = next == ShrTokenClass::quoted && !ShrIsBlank(scanner.following()) &&
                            std::u16string_view(u"),\0", 3).find(scanner.following()) == std::u16string_view::npos;
        // A suspicious token alone is not enough: when the quotes of its line pair up, the search
        // goes on.
        if (!(isOpen || runsOn) || !hasOddQuotes(text, start))
            continue;
        // From here on the context points at the opening quote, so that what is told of the place
        // fits the remark.
        context.scanner.moveTo(start);
        context.remark = u"The text of " + ShrNamed(attribute) + u" has no quote at its end.";
        return;
    }
    // Reached only when no quote was blamed. In order-date the sign touches the name before it;
    // behind a blank no remark is made.
    if (context.scanner.following() == u'-' && end > 0 && !ShrIsBlank(text[end - 1]))
        context.remark = u"A name with \"-\" stands in quotes.";
}

std::u16string rfUnknownStatement(const RFInstance& instance, std::u16string_view keyword) {
    ShrGuess guess(meantBy(keyword, kStatements));
    for (const RFStatement* statement : rfStatements(instance))
        guess.consider(statement->keyword);
    return u"There is no statement " + ShrNamed(keyword) + guess.endOfSentence();
}

std::u16string rfMeaningOfNumbers(std::u16string_view attribute) {
    constexpr std::pair<std::u16string_view, std::u16string_view> kMeanings[] = {
        {u"action", u"2 retrieves, 11 adds a row, 10 deletes one, 13 saves."},
        {u"alignment", u"0 is left, 1 right, 2 centred, 3 justified."},
        {u"border", u"0 is none, 2 a box, 4 a line below, 5 lowered, 6 raised."},
        {u"color", u"255 is red, 32768 green, 16711680 blue, 8421504 grey, 16777215 white."},
        {u"font.weight", u"400 is normal, 700 bold."},
        {u"print.orientation", u"1 is landscape, 2 portrait."},
        {u"print.paper.size", u"1 is letter, 9 A4."},
        {u"processing", u"0 is a page, 1 a grid, 2 labels, 3 a chart, 4 a crosstab."},
        {u"units", u"1 is a pixel, 2 a thousandth of an inch, 3 of a centimetre."},
    };
    // The end of the name decides, so "background.color" finds the line for "color", and a name
    // with its object in front fits as well. Case counts.
    for (const auto& [name, meaning] : kMeanings)
        if (attribute.ends_with(name))
            return std::u16string(meaning);
    return u"The reference tells what each number means.";
}

std::u16string rfUnusableMask(std::u16string_view mask) {
    return u"Nothing can be typed into the mask " + ShrNamed(mask) +
           u". \"#\" stands for a digit, \"a\" for a letter or digit and \"x\" for anything; dates have masks like "
           u"\"yyyy-mm-dd\".";
}

std::u16string rfUnknownBand(std::u16string_view name) {
    // A point and a group behind it mean a band that exists only once its group does, so a guess
    // among the fixed bands would not help.
    if (name.starts_with(u"header.") || name.starts_with(u"trailer."))
        return u"There is no band " + ShrNamed(name) + u": the statement of its group must stand before this one.";
    ShrGuess guess(name);
    for (const std::u16string_view band : {u"background", u"header", u"detail", u"summary", u"footer", u"foreground"})
        guess.consider(band);
    return u"There is no band " + ShrNamed(name) + guess.endOfSentence();
}

// Goes from the certain to the vague: a column that no object is named after, then a column that a
// crosstab has used up, and only then a guess among "rowframe", the objects and the columns.
std::u16string rfUnknownObject(const RFInstance& instance, std::u16string_view name) {
    if (instance.columns->numberOf(name) != 0)
        return u"There is no object " + ShrNamed(name) +
               u", only a column of the table. Give the field that shows it this name.";
    const RFDerivation* const derivation = rfDerivationOf(instance);
    if (derivation && derivation->sourceTable() && derivation->sourceTable()->numberOf(name) != 0)
        return u"There is no object " + ShrNamed(name) + u": it makes the columns of the crosstab.";
    ShrGuess guess(name);
    guess.consider(u"rowframe");
    instance.report->forEachObject([&](const RFGob& object) { guess.consider(object.name); });
    for (const RFColumnDef& column : instance.columns->columns)
        guess.consider(column.name);
    return u"There is no object " + ShrNamed(name) + guess.endOfSentence();
}

std::u16string rfMistakeInRequest(RFInstance& instance, std::u16string_view request, size_t start) {
    ShrTokenizer scanner(request);
    scanner.moveTo(start);
    // "#3" is checked as a number first, since mistakeInPath accepts whatever begins with "#". The
    // count includes the entry with number 0, hence one less in the message.
    if (const auto digits = scanner.next(ShrTokenClass::columnNumber)) {
        const std::u16string column = u"#" + std::u16string(*digits);
        if (rfColumnNumberIn(*instance.columns, *digits) == 0)
            return u"There is no column " + column + u", but " + ShrIntegerText(instance.columns->count() - 1) +
                   u" of them, counted from 1.";
        const auto attribute = scanner.expect(ShrTokenClass::dot) ? scanner.next(ShrTokenClass::word) : std::nullopt;
        return attribute ? mistakeInPath(instance, column + u"." + ShrLower(*attribute)) : u"";
    }
    // The word holds the whole path, points included. It is lowered because the names are compared
    // exactly further on. Without a word the answer is empty.
    const auto word = scanner.next(ShrTokenClass::word);
    return word ? mistakeInPath(instance, ShrLower(*word)) : u"";
}
