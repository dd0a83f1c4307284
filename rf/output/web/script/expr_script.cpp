/*
 * Turns a parsed expression into JavaScript statements that leave its value in a target, and
 * writes single values as script literals. valueOf sends a node to the method for its kind;
 * operands are worked out first and put their statements into one shared buffer, so a variable is
 * declared before the text that uses it. Each step hands back a text and the tests that tell when
 * it is null, which guarded turns into an if and else. A part without a form sets a lasting
 * failure flag, and Translate then gives nothing. The library sections that the script calls are
 * gathered on the way.
 */
#include "rf/output/web/script/expr_script.h"

#include "rf/engine/expr/functions/operations.h"
#include "rf/output/web/script/client_template.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>

using namespace rfexpr;

namespace {

constexpr std::u16string_view kAlways = u"true";

bool isOneOf(const RFExprNode& node, std::initializer_list<int> tokens) {
    return std::ranges::find(tokens, node.operation->token) != tokens.end();
}

bool isDateOrTime(const RFExprNode& node) {
    return node.type == RFExprType::date || node.type == RFExprType::time;
}

// Copies a form and puts the operands in its places. A row must not number an operand that a call
// may lack, unless it stands in brackets. With a, b and c, "RF_In(%1%*)" becomes "RF_In(a,b,c)".
// What an operand brings in is not scanned again, so a "%1" inside a text literal stays as it is.
std::u16string filledIn(std::u16string_view script, std::span<const std::u16string> operands) {
    std::u16string text;
    for (size_t at = 0; at < script.size(); ++at) {
        const std::u16string_view rest = script.substr(at);
        // A percent sign with neither digit nor star after it is copied, so "status % 2" stays a
        // remainder.
        const char16_t next = rest.size() > 1 ? rest[1] : u' ';
        if (rest.starts_with(u"[,")) {
            // For "[,%3]" this is ",%3". Its last character is the operand it needs, so it is
            // written with three operands and dropped with two.
            const std::u16string_view optional = rest.substr(1, rest.find(u']') - 1);
            if (size_t(optional.back() - u'0') <= operands.size())
                text += filledIn(optional, operands);
            // Ends on the closing bracket, which the loop then steps over.
            at += optional.size() + 1;
        } else if (rest.front() == u'%' && ShrIsDigit(next)) {
            text += operands[size_t(script[++at] - u'1')];
        } else if (rest.starts_with(u"%*")) {
            for (const std::u16string& operand : operands.subspan(1))
                text += u',' + operand;
            ++at;
        } else {
            text += rest.front();
        }
    }
    return text;
}

} // namespace

static bool hasMoreDigitsThanScripts(const RFDecimal& number) {
    constexpr ptrdiff_t kDigitsOfScripts = 15;
    char digits[kDecimalTextSize];
    // Sign and point do not count. A double gives back any 15 decimal digits, but not any 16.
    return std::ranges::count_if(std::string_view(digits, number.write(digits)), ShrIsDigit) > kDigitsOfScripts;
}

// The value must be a finite number and not null; writeTo tests that before it calls. Twenty
// digits are more than the 17 that bring a double back unchanged: 0.1 becomes
// 0.10000000000000000555, which reads as the same number, and 12 stays 12.
void rfWriteExactNumber(RFMarkup& out, const RFValueView& value) {
    char digits[std::max<size_t>(kDecimalTextSize, 32)];
    const auto written = [&](double number, int precision) {
        return std::to_chars(digits, std::end(digits), number, std::chars_format::general, precision).ptr;
    };
    if (value.type == RFValueType::decimal)
        out.ascii({digits, value.decimal.write(digits)});
    else if (value.type == RFValueType::real)
        out.ascii({digits, written(value.real, 10)});
    else if (value.type == RFValueType::number)
        out.ascii({digits, written(value.number, 20)});
    else
        out << int64_t(value.asNumber());
}

void RFScriptValue::writeTo(RFMarkup& out) const {
    // An infinite or undefined number fails this test and ends as "null". A decimal is not asked.
    const bool isNumber = rfIsNumeric(value.type) && !value.isNull() &&
                          (value.type == RFValueType::decimal || std::isfinite(value.asNumber()));
    if (isNumber && value.type == RFValueType::real) { // the digits that it shows, not those of the nearest double
        out << value.asText();
    } else if (isNumber && value.type == RFValueType::decimal && hasMoreDigitsThanScripts(value.decimal)) {
        // Goes as a string, since the script would read a plain literal as a double and lose
        // digits.
        out << u"RF_Exact('" << value.asText() << u"')";
    } else if (isNumber) {
        rfWriteExactNumber(out, value);
    } else if (rfIsText(value.type) && !value.isNull()) {
        out << RFScriptText{value.text};
    } else if (rfIsDateTime(value.type) && !value.isNull()) {
        const RFDateTime& at = value.dateTime;
        // A date gets three arguments, a time four and a datetime all seven.
        const bool hasDate = value.type != RFValueType::time, hasTime = value.type != RFValueType::date;
        out << u"new RF_" << std::u16string_view(!hasDate ? u"Time" : hasTime ? u"Datetime" : u"Date") << u"Class(";
        // The year counts from 1900, so 2024 is written as 124.
        if (hasDate)
            out << int(at.yearSince1900) << u',' << int(at.month) << u',' << int(at.day);
        if (hasDate && hasTime)
            out << u',';
        if (hasTime)
            out << (at.hasTime() ? int(at.hour) : 0) << u',' << int(at.minute) << u',' << int(at.second) << u','
                << at.microseconds;
        out << u')';
    } else {
        out << u"null";
    }
}

bool RFExprScriptWriter::Value::isAlwaysNull() const {
    return std::ranges::find(nullWhen, kAlways) != nullWhen.end();
}

// Empty when there are no tests. Callers handle that case first, as "if ()" would not parse.
std::u16string RFExprScriptWriter::Value::condition() const {
    std::u16string all;
    for (const std::u16string& test : nullWhen)
        all += (all.empty() ? u"" : u" || ") + test;
    return all;
}

// The flag is not reset, so a writer that has failed gives nothing for a later expression either.
// The empty value just lets the callers return.
RFExprScriptWriter::Value RFExprScriptWriter::fail() {
    m_hasFailed = true;
    return {};
}

RFMarkup& RFExprScriptWriter::line(int deeper) {
    return m_statements << std::u16string(size_t(m_indent + deeper) * 4, u' ');
}

// One counter serves all prefixes, in hexadecimal: after "temp9" comes "tempA".
std::u16string RFExprScriptWriter::NextTempName(std::u16string_view prefix) {
    char digits[12];
    const std::string_view number(digits, std::to_chars(digits, std::end(digits), m_temporaries++, 16).ptr);
    return std::u16string(prefix) + ShrUpper(ShrFromUtf8(number));
}

// The parts of the library that have what a script calls.
void RFExprScriptWriter::requireFunctionsOf(std::u16string_view script) {
    // A name runs from "RF_" to a bracket, blank or comma, so "RF_BetweenByFunc(%1,%2,%3,
    // RF_DatetimeCompare)" asks for two. A section can enter the list more than once.
    for (size_t start; (start = script.find(u"RF_")) != script.npos;) {
        const size_t end = std::min(script.find_first_of(u"( ,)", start), script.size());
        if (const std::u16string_view section = rfSectionWith(script.substr(start, end - start)); !section.empty())
            sections.push_back(section);
        script.remove_prefix(end);
    }
}

RFExprScriptWriter::Value RFExprScriptWriter::variable(std::u16string_view value) {
    // The value is worked out once here, although its name then stands in the test and in the
    // result. In JavaScript "== null" holds for undefined too.
    const std::u16string name = NextTempName(u"temp");
    line() << u"var " << name << u" = " << value << u";\r\n";
    return {name, {name + u" == null"}, true};
}

// The value together with its tests for null.
std::u16string RFExprScriptWriter::guarded(const Value& value, std::u16string_view whenNull, std::u16string target) {
    // A value without tests stays an expression, and so does a variable that may keep its own
    // null. Otherwise "RF_Decimal(temp0 * 2)" with the test "temp0 == null" becomes a new "temp1"
    // that is set to whenNull or, in the else, to the text. The text is thus never evaluated with
    // a null that its tests name.
    const bool isPlain = value.nullWhen.empty() || (value.isVariable && whenNull == u"null" && target.empty());
    if (isPlain || value.isAlwaysNull()) {
        const std::u16string text = isPlain ? value.text : std::u16string(whenNull);
        if (!target.empty())
            line() << target << u" = " << text << u";\r\n";
        return text;
    }
    if (target.empty()) {
        target = NextTempName(whenNull == u"false" ? u"bool_temp" : u"temp");
        line() << u"var " << target << u";\r\n";
    }
    line() << u"if (" << value.condition() << u")\r\n";
    line(1) << target << u" = " << whenNull << u";\r\n";
    line() << u"else\r\n";
    line(1) << target << u" = " << value.text << u";\r\n";
    return target;
}

RFExprScriptWriter::Value RFExprScriptWriter::ofLiteral(const RFExprNode& node) {
    if (node.type == RFExprType::text)
        return {rfScriptString(node.text)};
    if (rfIsNumeric(node.type)) {
        const double number = node.literal.asNumber();
        const std::u16string text = rfJoined(RFScriptValue{RFValueView::ofNumber(number)});
        // The brackets keep two minus signs apart: the form "(-%1)" makes "(-(-5))" of -5, where
        // "(--5)" would not parse.
        return {number < 0 ? u'(' + text + u')' : text};
    }
    const RFDateTime& at = node.literal.dateTime;
    const auto type = !at.hasDate() ? RFValueType::time : at.hasTime() ? RFValueType::datetime : RFValueType::date;
    const std::u16string text = rfJoined(u'(', RFScriptValue{RFValueView::ofDateTime(at, type)}, u')');
    requireFunctionsOf(text);
    return {text};
}

RFExprScriptWriter::Value RFExprScriptWriter::ofField(const RFExprNode& node) {
    const bool isIdentifier = rfScriptIdentifier(node.text) == node.text;
    const std::u16string member = isIdentifier ? u'.' + node.text : rfJoined(u'[', RFScriptText{node.text}, u']');
    Value value = variable(u"exprCtx.rf.gobs" + member + u".compute(exprCtx)");
    // The method is called on the variable, so this text may only run after the test. That is why
    // the new value keeps the tests but is not marked as a variable.
    return node.type == RFExprType::date ? Value{value.text + u".asMoment()", std::move(value.nullWhen)} : value;
}

// A page knows neither the rows before it nor the values as they were retrieved.
RFExprScriptWriter::Value RFExprScriptWriter::ofColumn(const RFExprNode& node) {
    if (node.original || node.rowOffset < 0)
        return fail();
    const std::u16string row = node.rowOffset > 0 ? rfJoined(u"exprCtx.row+", int(node.rowOffset)) : u"exprCtx.row";
    // Column 3 of the next row is "exprCtx.rf.rows[exprCtx.row+1][3]".
    return variable(rfJoined(u"exprCtx.rf.rows[", row, u"][", node.number, u']'));
}

RFExprScriptWriter::Value RFExprScriptWriter::ofChoice(const RFExprNode& node) {
    Value choice{NextTempName(u"cond_temp")};
    // The statements of the condition must come before the if. Its tests can be dropped:
    // ofOperands has already made null false, and a null would lead to the else as well.
    const std::u16string test = valueOf(*node.operands[0]).text;
    line() << u"var " << choice.text << u";\r\n";
    for (size_t branch = 1; branch <= 2; ++branch) {
        line() << (branch == 1 ? u"if (" + test + u")\r\n" : u"else\r\n");
        // What a branch needs is written inside its braces, so the page evaluates the chosen
        // branch alone.
        ++m_indent;
        line() << u"{\r\n";
        const RFExprNode& chosen = *node.operands[branch];
        Value value = valueOf(chosen);
        if (chosen.type == RFExprType::boolean)
            value.text = u"Number(" + value.text + u')';
        else if (rfIsToday(chosen))
            value.text += u".asMoment()";
        // guarded may write lines of its own, so it has to finish before the assignment begins its
        // line.
        const std::u16string text = guarded(value, u"null");
        line() << choice.text << u" = " << text << u";\r\n";
        line() << u"}\r\n";
        --m_indent;
        // One branch that can be null is enough. The test is set, not added, so two such branches
        // still leave one test.
        if (!value.nullWhen.empty())
            choice.nullWhen = {choice.text + u" == null"};
    }
    choice.isVariable = true;
    return choice;
}

// In a display format, which is a string of the script.
RFExprScriptWriter::Value RFExprScriptWriter::asText(const RFExprNode& node, Value value, std::u16string_view format) {
    const bool isTruth = node.type == RFExprType::boolean;
    // RF_FormatNumber gets a truth value as 1 or 0.
    if (isTruth)
        value.text = u"Number(" + value.text + u')';
    const std::u16string_view function = isDateOrTime(node)                  ? u"RF_FormatDate"
                                         : rfIsNumeric(node.type) || isTruth ? u"RF_FormatNumber"
                                                                             : u"RF_FormatString";
    requireFunctionsOf(function);
    return {rfJoined(function, u'(', format, u", ", value.text, u')'), std::move(value.nullWhen)};
}

// With a format, null has a text as well, except for dates.
RFExprScriptWriter::Value RFExprScriptWriter::ofString(const RFExprNode& node) {
    const RFExprNode& operand = *node.operands[0];
    Value value = valueOf(operand);
    if (node.operands.size() == 1)
        return operand.type == RFExprType::text ? value : asText(operand, value, u"\"[general]\"");
    const Value format = valueOf(*node.operands[1]);
    // The tests are used up here, so the format function is called with null itself. Dates keep
    // their tests and give null.
    if (!isDateOrTime(operand))
        value = {guarded(value, u"null")};
    // Date and time part both come from the same value, whose text therefore stands there twice.
    if (operand.type == RFExprType::date)
        value.text = rfJoined(u"new RF_DatetimeClass(", value.text, u", ", value.text, u')');
    value = asText(operand, value, format.text);
    // A format that is null makes the whole result null.
    value.nullWhen.insert(value.nullWhen.end(), format.nullWhen.begin(), format.nullWhen.end());
    return value;
}

RFExprScriptWriter::Value RFExprScriptWriter::ofNullTest(const RFExprNode& node) {
    const Value value = valueOf(*node.operands[0]);
    // A comparison has no tests left, since its null became false, so asking whether it is null
    // gives "false".
    return {value.nullWhen.empty() ? u"false" : value.isAlwaysNull() ? u"true" : u'(' + value.condition() + u')'};
}

RFExprScriptWriter::Value RFExprScriptWriter::ofOperands(const RFExprNode& node) {
    const auto& [script, traits] = node.operation->script;
    const bool isAboutOtherRow = node.operation->operands == "|n" && !node.operands.empty();
    // Fails for a trait that the client lacks, and for a row status that is asked of a row given
    // as an operand, since the form reads the current row.
    if ((traits & m_lacking) || isAboutOtherRow)
        return fail();
    requireFunctionsOf(script);
    const bool isList = script.find(u"%*") != script.npos;
    const bool isText = node.operation->token == kConcatenate;
    Value result;
    std::vector<std::u16string> texts;
    for (const auto& operand : node.operands) {
        Value value = valueOf(*operand);
        // A null among the later entries of a list must not make the whole result null, so it is
        // passed on as a value. The first operand keeps its tests.
        if (isList && !texts.empty())
            value = {guarded(value, u"null")};
        if (isText && (rfIsNumeric(operand->type) || isDateOrTime(*operand)))
            value = asText(*operand, value, u"\"\"");
        else if (isText && operand->type == RFExprType::boolean)
            value.text = u"String(" + value.text + u')';
        texts.push_back(std::move(value.text));
        result.nullWhen.insert(result.nullWhen.end(), value.nullWhen.begin(), value.nullWhen.end());
    }
    result.text = filledIn(script, texts);
    // The form has two places, so further operands are wrapped around the result: a, b and c give
    // "((a + b) + c)".
    for (size_t next = 2; (traits & isChain) && next < texts.size(); ++next)
        result.text = filledIn(script, std::array{std::move(result.text), texts[next]});

    // Null ends here as false. With x null, "x > 5" is false and its negation is therefore true.
    if (node.type == RFExprType::boolean)
        return {guarded(result, u"false")};
    if (!(traits & mayGiveNull))
        return result;
    // The function can give null for operands that are not, so the result needs a test of its own:
    // "var temp1 = temp0 == null ? null : RF_Quotient(temp0, 2);". The one test on temp1 then
    // covers both cases.
    return variable(result.nullWhen.empty() ? result.text : result.condition() + u" ? null : " + result.text);
}

RFExprScriptWriter::Value RFExprScriptWriter::valueOf(const RFExprNode& node) {
    const RFExprOperation& operation = *node.operation;
    if (m_hasFailed || (operation.script.traits & isOfServer))
        return fail();
    // From here on come the operations without a row of their own. One that no case below names
    // ends as a literal, so a new one needs its case here.
    if (!(operation.script.traits & isOfWriter))
        return ofOperands(node);
    if (operation.syntax == RFExprSyntax::choice)
        return ofChoice(node);
    if (operation.name == u"STRING")
        return ofString(node);
    if (operation.name == u"ISNULL")
        return ofNullTest(node);
    if (rfExprIsColumn(node))
        return ofColumn(node);
    return isOneOf(node, {kNumberField, kTextField, kDateField, kTimeField, kDecimalField}) ? ofField(node)
                                                                                            : ofLiteral(node);
}

void RFExprScriptWriter::WriteSourceComment(RFMarkup& out, const RFPropertyExpr& expression) {
    // Nothing of it ends the comment, the script or a section of character data.
    out << u"/* ";
    // Holds the last character of the source, not one put in between, so each pair is judged as it
    // was written.
    char16_t before = 0;
    for (const char16_t c : expression.source) {
        if ((before == u'*' && c == u'/') || (before == u']' && c == u'>'))
            out << u' ';
        else if (before == u'<' && (c == u'/' || c == u'!' || c == u's' || c == u'S'))
            out << u'\\';
        out << (before = c);
    }
    out << u" */\r\n";
}

std::optional<std::u16string> RFExprScriptWriter::Translate(const RFPropertyExpr& expression,
                                                            std::u16string_view target) {
    // The result is everything in the buffer, so a second call on the same writer would also
    // return the statements of the first.
    WriteSourceComment(line(), expression);
    if (rfIsDateTime(expression.fallback.type()))
        requireFunctionsOf(u"RF_DateClass");
    Value value = expression.tree ? valueOf(*expression.tree) : Value{rfJoined(RFScriptValue{expression.fallback})};
    guarded(value, u"null", std::u16string(target));
    // Sections met before a failure stay in the list. A deferred expression gives nothing even if
    // all of it could be written.
    if (m_hasFailed || expression.deferred)
        return std::nullopt;
    return std::u16string(m_statements.view());
}
