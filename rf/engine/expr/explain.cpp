/*
 * Finds words for what is wrong with a text that did not compile. rfExprRemark() parses the text
 * again and judges by what the parser leaves behind: whether it made a tree, which name it did not
 * know, its own remark, and the place where it stopped. rfExprRefuse() asks it about the items of
 * a list, and rfExprExplain() about the expression of a property, behind the compiler's message.
 * Remarks begin with a space so that they can follow a message directly, and are empty when there
 * is nothing to add.
 */
#include "rf/engine/expr/explain.h"

#include "rf/engine/definition/mistakes.h"
#include "rf/engine/expr/compiler/parser.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/text/characters.h"
#include "runtime/text/guess.h"
#include "runtime/text/readings.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// What an expression may name.
void considerNames(RFInstance& instance, ShrGuess& guess) {
    for (const RFColumnDef& column : instance.columns->columns)
        guess.consider(column.name);
    for (const RFRetrievalArgument& argument : instance.names->arguments())
        guess.consider(argument.name);
    instance.report->forEachObject([&](const RFGob& object) {
        // Other objects are not proposed, since their names do not stand for a value in an
        // expression.
        if (object.kind == RFObjectKind::compute || object.kind == RFObjectKind::column)
            guess.consider(object.name);
    });
}

// " There are id, region and 12 more columns."
std::u16string listOfColumns(const RFInstance& instance) {
    constexpr size_t kMost = 20;
    std::u16string list;
    size_t count = 0;
    // Counting goes on past kMost, for the number at the end: 23 named columns give 20 names and "
    // and 3 more columns". Columns without a name are neither listed nor counted.
    for (const RFColumnDef& column : instance.columns->columns)
        if (!column.name.empty() && ++count <= kMost)
            list += (count == 1 ? u" There are " : u", ") + column.name;
    if (count > kMost)
        list += u" and " + ShrIntegerText(int64_t(count - kMost)) + u" more columns";
    return list.empty() ? list : list + u".";
}

std::u16string aboutName(RFInstance& instance, std::u16string_view name, bool isCalled) {
    ShrGuess guess(name);
    if (isCalled) {
        for (const RFExprOperation* function : rfExprFunctions())
            guess.consider(ShrLower(function->name));
        return u"There is no function " + ShrNamed(name) + guess.endOfSentence();
    }
    // Constants that other languages have.
    constexpr std::pair<std::u16string_view, std::u16string_view> kWords[] = {{u"true", u"; it is the number 1."},
                                                                              {u"false", u"; it is the number 0."},
                                                                              {u"null", u"; isNull(...) asks for it."}};
    for (const auto& [word, meant] : kWords)
        if (ShrLower(name) == word)
            return u"Nothing is called " + ShrNamed(name) + std::u16string(meant);
    considerNames(instance, guess);
    // Without a similar name the word may have been meant as a text, hence the hint about quotes
    // and the list of what exists.
    return u"Nothing is called " + ShrNamed(name) +
           (guess.word().empty() ? u"; a text stands in quotes." + listOfColumns(instance) : guess.endOfSentence());
}

// Operators of other languages, and what to write instead.
std::u16string meantBy(std::u16string_view rest) {
    // The first match counts, so "&&" has to stand before "&". The blank in "is " keeps words such
    // as "island" from matching.
    constexpr std::pair<std::u16string_view, std::u16string_view> kSigns[] = {
        {u"!=", u"; \"<>\" is unequal"},          {u"=", u"; a single \"=\" compares"},
        {u"&&", u"; \"and\" joins conditions"},   {u"||", u"; \"+\" joins texts, and \"or\" conditions"},
        {u"&", u"; \"+\" joins texts"},           {u"%", u"; 19 % is 0.19"},
        {u"[", u"; a name stands as it is"},      {u"{", u"; a name stands as it is"},
        {u"is ", u"; isNull(...) asks for null"}, {u"'", u"; in a text, ~' is a quote"},
    };
    // A rest like ",5" looks like the decimals of 1,5. With a blank behind the comma it is more
    // likely a list, and gets no hint.
    if (rest.size() > 1 && rest[0] == u',' && ShrIsDigit(rest[1]))
        return u"; decimals stand behind a point";
    for (const auto& [sign, meant] : kSigns)
        if (ShrLower(rest).starts_with(sign))
            return std::u16string(meant);
    return {};
}

} // namespace

std::u16string_view rfFaultyFieldIn(const RFInstance& instance, std::u16string_view text) {
    ShrTokenizer scanner(text);
    for (ShrTokenClass next = scanner.peek(); next != ShrTokenClass::end; next = scanner.peek()) {
        const std::u16string_view token = *scanner.next(next);
        const RFGob* const field =
            next == ShrTokenClass::word ? instance.report->FindObjectByName(ShrLower(token)) : nullptr;
        // A name that a column has as well is not blamed on the field. The sources are compared so
        // that a field's own text does not name the field itself as the cause.
        if (field && field->kind == RFObjectKind::compute && instance.columns->numberOf(token) == 0 &&
            static_cast<const RFComputeGob*>(field)->expression->deferred &&
            static_cast<const RFComputeGob*>(field)->expression->source != text) // the field itself
            return field->name;
    }
    return {};
}

std::u16string rfExprRemark(RFInstance& instance, std::u16string_view text) {
    if (!instance.report || !instance.columns)
        return {};
    RFExprParser parser(*instance.names, text);
    const bool isParsed = parser.parseExpression() != nullptr;
    const bool isWhole = isParsed && parser.scanner.peek() == ShrTokenClass::end;
    const std::u16string_view name = parser.unknownName;
    if (!isWhole && !name.empty()) {
        // This works only because unknownName is a view into the text itself, not a copy. In "foo
        // (2)" the name ends at 3, and the trimmed rest "(2)" shows that it is called.
        const size_t behind = size_t(name.data() + name.size() - text.data());
        const bool isCalled = ShrTrim(text.substr(behind)).starts_with(u'(');
        // A name that an object bears does exist; the reason is then sought below, for instance in
        // a field that does not compile.
        if (isCalled || !instance.report->FindObjectByName(name))
            return u" " + aboutName(instance, name, isCalled);
    }
    if (const std::u16string_view faulty = isWhole ? u"" : rfFaultyFieldIn(instance, text); !faulty.empty())
        return u" The field " + ShrNamed(faulty) + u" does not compile itself.";
    const std::u16string_view stopped = ShrTrim(parser.scanner.rest());
    // A sign of another language where the parser stopped explains more than the parser's remark,
    // so it goes first and is told at the end. A quote does not take precedence in this way.
    const bool isForeign = !isWhole && !meantBy(stopped).empty() && !stopped.starts_with(u'\'');
    if (!parser.remark.empty() && !isForeign)
        return u" " + parser.remark;
    rfExprAcceptDirection(parser.scanner); // it may be a sort key
    const std::u16string_view rest = ShrTrim(parser.scanner.rest());
    // Everything was read. If that made no tree, as with "price +", the end is missing; a blank
    // text gets no remark.
    if (rest.empty())
        return isParsed || ShrTrim(text).empty() ? u"" : u" Something is missing at its end.";
    return u" It cannot be read from " + ShrNamed(rest) + u" on" + meantBy(rest) + u".";
}

void rfExprRefuse(RFInstance& told, RFInstance& owner, std::u16string_view list, std::u16string_view message) {
    std::u16string remark;
    // Names are looked up in the owner, while the message goes to the instance told. The first
    // item that yields a remark decides, and later ones are not parsed.
    for (const std::u16string_view text : ShrSqlSplitList(list))
        if (remark.empty())
            remark = rfExprRemark(owner, text);
    const std::u16string reason = std::u16string(message) + remark;
    if (!remark.empty() && !told.isQuiet)
        ShrLog(ShrLogSeverity::error, ShrTrim(remark));
    rfShowMessage(told, message);
    ShrNoteReason(reason);
}

// The remark about a word like "center", or a colour like "#ff8000", where a number is wanted.
static std::u16string asNumber(std::u16string_view attribute, std::u16string_view text) {
    constexpr size_t kLength = 7;
    // The search starts behind a minus sign. "12px" stops at 2 and gives "12"; "center" stops at 0
    // and "12" nowhere, so both go on to the checks below.
    if (const size_t end = text.find_first_not_of(u"0123456789", text.starts_with(u'-')); end != 0 && end != text.npos)
        return u" Write the number alone: " + ShrNamed(text.substr(0, end)) + u".";
    if (const std::optional<bool> answer = shrReadYesOrNo(text))
        return u" Write " + ShrNamed(*answer ? u"1" : u"0") + u".";
    // Past this check there are exactly six hexadecimal digits behind the "#", so std::stol cannot
    // throw.
    if (text.size() != kLength || text[0] != u'#' || text.find_first_not_of(u"0123456789abcdefABCDEF", 1) != text.npos)
        return u" " + rfMeaningOfNumbers(attribute);
    const long rgb = std::stol(ShrToUtf8(text.substr(1)), nullptr, 16);
    // Red and blue change places, as red is the lowest byte of the number: "#ff8000" becomes
    // 0x0080FF, which is 33023.
    return u" As a colour, " + std::u16string(text) + u" is written " +
           ShrIntegerText((rgb & 0xFF) << 16 | (rgb & 0xFF00) | rgb >> 16) + u".";
}

std::u16string rfExprExplain(RFInstance& instance, std::u16string_view attribute, const RFPropertyExpr& property) {
    const bool isWhole = rfHasNoDefault(property.expected);
    const size_t tab = isWhole ? std::u16string::npos : property.source.find(u'\t');
    std::u16string message;
    rfExprCompile(*instance.names, property.source, property.expected,
                  isWhole ? RFExprForm::whole : RFExprForm::defaultAndExpression, message);
    // The remark is a sentence of its own, so the message has to end with a full stop. It is empty
    // when the compiler had no complaint to give.
    if (message.empty() || !message.ends_with(u'.'))
        message += message.empty() ? u"It is no value of this kind." : u".";
    // For a whole expression tab is npos, and npos + 1 wraps to 0, so the entire source is
    // examined; otherwise only what stands behind the tab.
    if (isWhole || tab != std::u16string::npos)
        return message + rfExprRemark(instance, property.source.substr(tab + 1));
    std::u16string ignored;
    // There is a default but no tab. If the source compiles as an expression by itself, only the
    // tab before it was forgotten.
    const bool isExpression =
        rfExprCompile(*instance.names, property.source, RFExprKind::any, RFExprForm::whole, ignored) != nullptr;
    return message +
           (isExpression ? u" Before an expression \"~t\" must stand." : asNumber(attribute, property.source));
}
