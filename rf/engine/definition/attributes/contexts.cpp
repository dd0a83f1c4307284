/*
 * Reads attribute values from definition text or a Modify request, collects the answers of a
 * Describe request and writes values back as definition text. A reader notes the wanted form,
 * takes tokens from the context's one scanner and clears the note once the value has that form.
 * Property texts end in compileProperty, which reuses a known constant, compiles the text or, in a
 * definition, defers it. compileDeferred belongs after the last statement, when the names that
 * were missing can be known. The first error and the first remark are kept, so later failures
 * don't hide the cause.
 */
#include "rf/engine/definition/attributes/contexts.h"

#include "rf/engine/expr/context.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "runtime/text/characters.h"
#include "runtime/text/hash.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Digits of any length; what does not fit becomes the nearest number.
int32_t integerOf(std::u16string_view digits, bool isNegative) {
    // Capping at each step keeps any number of digits from overflowing the sum. The cap is one
    // above INT32_MAX so that "-2147483648" keeps its exact value; without the minus the same
    // digits are clamped to 2147483647.
    int64_t value = 0;
    for (char16_t digit : digits)
        value = std::min<int64_t>(value * 10 + (digit - u'0'), int64_t(INT32_MAX) + 1);
    value = isNegative ? -value : value;
    return int32_t(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

// One sign may lead and the rest must be digits: "+12" gives 12, while "-", "1.5", "--5" and an
// empty text give nothing.
std::optional<int32_t> integerInText(std::u16string_view text) {
    bool isNegative = text.starts_with(u'-');
    if (isNegative || text.starts_with(u'+'))
        text.remove_prefix(1);
    bool isNumber = !text.empty() && std::all_of(text.begin(), text.end(), ShrIsDigit);
    return isNumber ? std::optional(integerOf(text, isNegative)) : std::nullopt;
}

std::optional<bool> booleanOf(std::u16string_view word) {
    if (ShrEqualsIgnoringCase(word, u"yes") || ShrEqualsIgnoringCase(word, u"true"))
        return true;
    if (ShrEqualsIgnoringCase(word, u"no") || ShrEqualsIgnoringCase(word, u"false"))
        return false;
    return std::nullopt;
}

// Kinds that have a default are written as the default, a tab and the expression. The others are
// one expression from start to end, and a tab in them separates nothing.
RFExprForm formOf(RFExprKind kind) {
    return rfHasNoDefault(kind) ? RFExprForm::whole : RFExprForm::defaultAndExpression;
}

// A deferred boolean property did not compile as a plain yes or no, so without a tab all of it is an expression.
RFExprForm formOfDeferred(const RFPropertyExpr& property) {
    bool isCondition = property.kind == RFExprKind::boolean && property.source.find(u'\t') == std::u16string::npos;
    return isCondition ? RFExprForm::whole : formOf(property.kind);
}

// A value of the right form can only be refused for its content, so the message no longer names the form.
template <typename Value>
std::optional<Value> formed(RFCompileContext& context, std::optional<Value> value) {
    // An unfit value leaves the note standing, so that the message can still name the form.
    if (value)
        context.wanted = {};
    return value;
}

bool isNumeric(RFExprKind kind) {
    return kind == RFExprKind::longInteger || kind == RFExprKind::number;
}

} // namespace

// An absent index is a success. False means that a parenthesis was opened but no usable number or
// no closing parenthesis followed, and by then the scanner has moved on.
bool rfReadIndex(ShrTokenizer& scanner, int& index) {
    if (!scanner.expect(ShrTokenClass::open))
        return true;
    auto digits = scanner.next(ShrTokenClass::integer);
    constexpr size_t kMostDigits = 9;
    // Nine digits reach 999999999 at most, which fits an int, so the sum below needs no overflow
    // check.
    if (!digits || digits->size() > kMostDigits)
        return false;
    index = 0;
    for (char16_t digit : *digits)
        index = index * 10 + (digit - u'0');
    return scanner.expect(ShrTokenClass::close);
}

RFCompileContext::RFCompileContext(RFInstance& instance, std::u16string_view text) : instance(instance), scanner(text) {
    constexpr size_t kUsualConstants = 500;
    // One constant is expected for every 16 characters, so only a text of more than 8000 is worth
    // making room for 500 in advance.
    if (text.size() > kUsualConstants * 16)
        m_constants.reserve(kUsualConstants);
}

std::optional<int32_t> RFCompileContext::readInteger() {
    want(isModifying() ? u"a whole number" : u"a whole number without quotes");
    // Only a definition may put the number in parentheses, as in (12).
    bool isOpen = !isModifying() && scanner.expect(ShrTokenClass::open);
    auto sign = scanner.next(ShrTokenClass::punctuation);
    bool isNegative = sign == u"-";
    if (auto digits = scanner.next(ShrTokenClass::integer)) {
        // A number out of range is not refused but becomes the nearest one: 99999999999 is read as
        // 2147483647.
        int32_t value = integerOf(*digits, isNegative);
        if (isOpen)
            scanner.expect(ShrTokenClass::close);
        return formed<int32_t>(*this, value);
    }
    if (!isModifying())
        return std::nullopt;
    // A request may also quote the number. This text carries its own sign, so integerInText looks
    // for it again.
    auto text = scanner.next(ShrTokenClass::quoted);
    return text ? formed(*this, integerInText(*text)) : std::nullopt;
}

std::optional<bool> RFCompileContext::readBoolean() {
    want(u"yes or no");
    auto word = scanner.next(ShrTokenClass::word);
    if (!word && isModifying())
        word = scanner.next(ShrTokenClass::quoted);
    return word ? formed(*this, booleanOf(*word)) : std::nullopt;
}

std::optional<std::u16string> RFCompileContext::readText() {
    want(u"a text in quotes");
    auto text = scanner.next(ShrTokenClass::quoted);
    return text ? formed<std::u16string>(*this, std::u16string(*text)) : std::nullopt;
}

std::optional<std::u16string> RFCompileContext::readWord() {
    want(u"a word without quotes");
    auto word = scanner.next(ShrTokenClass::word);
    if (!word && isModifying())
        word = scanner.next(ShrTokenClass::quoted);
    // Lower case lets callers compare the word with plain literals, as rfSyntaxParseBandRef does.
    return word ? formed<std::u16string>(*this, ShrLower(*word)) : std::nullopt;
}

std::optional<RFProperty> RFCompileContext::readProperty(RFExprKind kind, RFAxis axis) {
    want(isModifying() && isNumeric(kind) ? u"a number, or a value in quotes" : u"a value in quotes");
    // A definition never takes the bare route: without a quoted text it gets nothing.
    if (isModifying() && scanner.peek() != ShrTokenClass::quoted)
        return readBareProperty(kind, axis);
    auto text = scanner.next(ShrTokenClass::quoted);
    return text ? compileProperty(*text, kind, axis) : std::nullopt;
}

std::optional<RFProperty> RFCompileContext::readPlainProperty() {
    if (scanner.peek() != ShrTokenClass::quoted)
        return readProperty(RFExprKind::text);
    // The text is converted before it is compiled, or its content could be taken for an
    // expression. The peek above has shown a quoted token, so the result can be used unchecked.
    return compileProperty(rfSyntaxPlainText(*scanner.next(ShrTokenClass::quoted)), RFExprKind::text);
}

// Requests may give numbers and yes or no without quotes.
std::optional<RFProperty> RFCompileContext::readBareProperty(RFExprKind kind, RFAxis axis) {
    if (auto word = scanner.next(ShrTokenClass::word)) {
        auto value = booleanOf(*word);
        if (!value)
            return std::nullopt;
        // For numeric kinds yes and true become 1, no and false become 0.
        if (isNumeric(kind))
            return compileProperty(*value ? u"1" : u"0", kind, axis);
        // A text property takes only yes and no as bare words; true and false are refused there,
        // though a boolean property takes all four.
        bool isYesOrNo = ShrEqualsIgnoringCase(*word, *value ? u"yes" : u"no");
        if (kind == RFExprKind::boolean || (kind == RFExprKind::text && isYesOrNo))
            return compileProperty(std::u16string(*word), kind, axis);
        return std::nullopt;
    }
    if (!isNumeric(kind))
        return std::nullopt;
    // The minus is a token of its own and is put back in front of the digits, so that "-" and "12"
    // compile as "-12".
    std::u16string text = scanner.accept(u'-') ? u"-" : u"";
    auto digits = scanner.next(ShrTokenClass::integer);
    // Whole-number kinds stop at integer tokens; only the number kind goes on to real and then
    // decimal ones.
    if (!digits && kind == RFExprKind::number)
        digits = scanner.next(ShrTokenClass::real);
    if (!digits && kind == RFExprKind::number)
        digits = scanner.next(ShrTokenClass::decimal);
    if (!digits)
        return std::nullopt;
    return compileProperty(text.append(*digits), kind, axis);
}

void RFCompileContext::compileDeferred() {
    auto waiting = std::move(deferred);
    deferred.clear();
    std::u16string message;
    // Starting one above the size lets the first pass run; a pass that compiles nothing ends the
    // loop. If A names B and B names C, the first pass over A, B, C does only C. Reversed, the
    // second pass meets B before A and does both.
    for (size_t before = waiting.size() + 1; waiting.size() < before;) {
        before = waiting.size();
        // Compiles in place: the attribute got the same shared object from deferProperty and sees
        // the result without being set again.
        std::erase_if(waiting, [&](const Deferred& each) {
            const auto& property = each.property;
            if (!rfExprRecompile(*instance.names, *property, formOfDeferred(*property), message))
                return false;
            property->deferred = false;
            hasRowProperties |= !property->isConstant() && !rfHasNoDefault(property->expected);
            return true;
        });
        std::reverse(waiting.begin(), waiting.end()); // fields that name the next one are done in the second pass
    }
    // Looking up lines moves a copy, since syntaxError still needs the position of the real
    // scanner.
    ShrTokenizer place = scanner;
    for (const Deferred& faulty : waiting) {
        place.moveTo(faulty.position);
        faulty.property->line = int(place.line());
    }
}

std::optional<RFProperty> RFCompileContext::compileProperty(std::u16string_view text, RFExprKind kind, RFAxis axis) {
    // Only a text without a tab, of a kind that has a default, is shared. Kind and axis belong to
    // the key because the same characters compile differently for each kind.
    bool isPlain = !rfHasNoDefault(kind) && text.find(u'\t') == std::u16string_view::npos;
    if (isPlain) {
        auto known = m_constants.find(ConstantKey{text, kind, axis});
        if (known != m_constants.end())
            return known->second;
    }

    std::u16string message;
    std::shared_ptr<RFPropertyExpr> property = rfExprCompile(*instance.names, text, kind, formOf(kind), message);
    // Neither a property nor a message is a success with a null property, not a failure.
    if (!property && message.empty())
        return RFProperty();
    // A request is refused at once instead of being deferred. The remark looks at the expression
    // behind the tab; without a tab, npos + 1 wraps to 0 and the whole text is taken.
    if (!property && isModifying()) {
        refuse(message + rfExprRemark(instance, text.substr(text.find(u'\t') + 1)));
        return std::nullopt;
    }
    if (!property)
        return deferProperty(text, kind, axis);
    property->axis = axis;
    hasRowProperties |= !property->isConstant() && !rfHasNoDefault(kind);
    // The key must view the property's own source, not the argument, which may be a temporary as
    // in readBareProperty. The map holds the property too, so the view lives as long as its entry.
    if (isPlain)
        m_constants.emplace(ConstantKey{property->source, kind, axis}, property);
    return property;
}

RFProperty RFCompileContext::deferProperty(std::u16string_view text, RFExprKind kind, RFAxis axis) {
    if (text.empty())
        return {};
    auto property = std::make_shared<RFPropertyExpr>(kind, axis);
    property->source = text;
    property->deferred = true;
    // The position is kept because the scanner will be far ahead when compileDeferred needs the
    // line of a faulty text.
    deferred.push_back({property, scanner.position()});
    return property;
}

void RFCompileContext::fail(std::u16string message) {
    if (!error.empty())
        return;
    // Line and column come from where the scanner stands now, so a caller must fail before it
    // reads on.
    error = message.empty() ? syntaxError() : std::move(message);
}

bool RFCompileContext::acceptEquals() {
    // A name followed by "(" looks like the start of the next statement, so the remark points to
    // the parenthesis left open before it.
    return scanner.accept(u'=') || refuse(scanner.following() == u'(' ? u"A \")\" is missing before this statement."
                                                                      : u"A \"=\" and a value must follow here.");
}

void RFCompileContext::want(std::u16string_view form) {
    if (wanted.empty())
        wanted = form;
}

bool RFCompileContext::refuse(std::u16string why) {
    if (remark.empty())
        remark = std::move(why);
    return false;
}

std::u16string RFCompileContext::reason() const {
    return remark.empty() ? error : error + u" " + remark;
}

std::u16string RFCompileContext::syntaxError() const {
    return rfLoadMessage(RFMessage::syntaxError, scanner.line(), scanner.column());
}

bool RFCompileContext::ConstantKey::operator==(const ConstantKey& other) const {
    return kind == other.kind && axis == other.axis && ShrIsSameText(text, other.text);
}

size_t RFCompileContext::ConstantHash::operator()(const ConstantKey& key) const {
    // Kind 2 with axis 1 adds 9 to the text's hash. Different keys may still meet in one value;
    // operator== then tells them apart.
    return ShrHashText(key.text) + size_t(key.kind) * 4 + size_t(key.axis);
}

void RFDescribeContext::answerText(std::u16string_view text) {
    if (!answer.empty())
        answer += u'\n';
    answer += text;
}

void RFDescribeContext::answerInteger(int64_t value) {
    answerText(ShrIntegerText(value));
}

void RFDescribeContext::answerProperty(const RFPropertyExpr* property, std::u16string_view fallback) {
    if (!property)
        return answerText(fallback.empty() ? u"?" : fallback);
    const std::u16string& source = property->source;
    // A bare "?" would look like the answer for no property, and a tab or line break would look
    // like a separator between answers. A quotation mark matters only in front, where it would
    // look like the opening one.
    bool isClear = source.find_first_of(u"?!\t\n") == std::u16string::npos && !source.starts_with(u'"');
    if (isClear)
        return answerText(source);

    // Only the opening mark goes through answerText, which starts the new line; the rest is
    // appended directly to stay on it. The source "x" with its own marks comes out as "~"x~"".
    answerText(u"\"");
    for (char16_t c : source) {
        if (c == u'"')
            answer += u'~';
        answer += c;
    }
    answer += u'"';
}

void RFDescribeContext::answerNames(const std::vector<std::u16string_view>& names) {
    // The list is joined first because each call of answerText would put a name on a line of its
    // own.
    std::u16string list;
    for (std::u16string_view name : names) {
        if (!list.empty())
            list += u'\t';
        list += ShrLower(name);
    }
    answerText(list);
}

void RFSyntaxWriter::word(std::u16string_view name, std::u16string_view value) {
    // The value is written as it is, so one with spaces or quotation marks belongs in quoted().
    // The space at the end separates the next attribute.
    result.append(name).append(u"=").append(value) += u' ';
}

void RFSyntaxWriter::integer(std::u16string_view name, int64_t value) {
    word(name, ShrIntegerText(value));
}

void RFSyntaxWriter::quoted(std::u16string_view name, std::u16string_view value) {
    result.append(name).append(u"=\"").append(rfSyntaxEscapeText(value)).append(u"\" ");
}

void RFSyntaxWriter::property(std::u16string_view name, const RFPropertyExpr* property) {
    if (!property)
        return;
    const std::u16string& source = property->source;
    // A deferred property was never compiled, so its text may name columns whatever isConstant
    // says.
    if (columnNumbers.empty() || (property->isConstant() && !property->deferred))
        return quoted(name, source);
    size_t tab = rfHasNoDefault(property->expected) ? source.npos : source.find(u'\t');
    // The default and its tab are copied unchanged, since digits there are no column numbers: in a
    // text with its tab at 1, renumbering starts at 2.
    size_t start = tab == source.npos ? 0 : tab + 1;
    quoted(name, source.substr(0, start) + renumbered(std::u16string_view(source).substr(start)));
}

std::u16string RFSyntaxWriter::renumbered(std::u16string_view expression) const {
    std::u16string text;
    ShrTokenizer scanner(expression);
    // Everything before this position is already in the result. Only the number tokens are
    // replaced, so spacing and spelling between them survive.
    size_t copied = 0;
    for (ShrTokenClass next; (next = scanner.peek()) != ShrTokenClass::end;) {
        std::u16string_view token = *scanner.next(next);
        if (next != ShrTokenClass::columnNumber || columnNumbers.empty())
            continue;
        auto column = RFValue::parse(token, RFValueType::longInteger);
        // The scanner stands behind the token: one of two characters that ends at 20 starts at 18.
        size_t start = scanner.position() - token.size();
        text.append(expression.substr(copied, start - copied));
        // With columnNumbers {0, 1, 0, 2} column 3 becomes 2, while 7 lies outside and stays 7. A
        // negative number turns huge in the cast and stays as well.
        bool isKnown = column && size_t(column->view().longInteger) < columnNumbers.size();
        text += isKnown ? ShrIntegerText(columnNumbers[column->view().longInteger]) : std::u16string(token);
        copied = scanner.position();
    }
    return text.append(expression.substr(copied));
}
