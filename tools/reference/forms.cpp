/*
 * Finds out which values an attribute takes, and what it is without any, by trying short texts on
 * the engine itself. rfFormOf hands candidate values to the statement's own parser through read,
 * and turns to formOfRequest, which modifies and describes a small report, for attributes that are
 * set by request or that no candidate fits. RFDefaults compiles one small report holding the
 * required attributes and then answers from Describe, changing the column's edit style where that
 * is needed. It calls rfFormOf again to decide how an answer is worded.
 */
#include "tools/reference/forms.h"

#include "rf/api/assembly.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>

using namespace rfattribute;

namespace {

struct Reading {
    const RFAttributeTable* table = nullptr; // the one that was asked last
    bool isAtEnd = false;
};

// Lets a statement read the beginning of its text. Letters read some things that others do not.
Reading read(const RFStatement& statement, const std::u16string& text, bool isLetter = false) {
    std::u16string error;
    // Each call compiles a report of its own, so nothing that one trial text sets can influence
    // the next trial.
    const auto instance = rfCompile(u"release 25; table(column=(type=long name=a dbname='a'))", error);
    if (isLetter)
        instance->presentation = RFPresentation::richText;
    // The small report has a table already. Without its columns, a table statement is read as if
    // it were the first.
    if (statement.keyword == u"table")
        instance->columns = nullptr;
    RFCompileContext context(*instance, text);
    if (statement.parseObject)
        statement.parseObject(context);
    else
        statement.parseSettings(context);
    // How far the scanner came is the whole verdict: a text counts as read when nothing of it is
    // left over.
    return {context.lastTable, context.scanner.position() == text.size()};
}

std::string formOfProperty(const RFAttribute& attribute) {
    switch (attribute.kind) {
    case RFExprKind::any:
    case RFExprKind::number:
        return "\"expression\"";
    case RFExprKind::list:
        return "\"expressions\"";
    case RFExprKind::longInteger:
        // A whole number that belongs to an axis is a distance on the page, so it is called a
        // length.
        return attribute.axis == RFAxis::none ? "\"number\" ƒ" : "\"length\" ƒ";
    case RFExprKind::boolean:
        return "\"yes or no\" ƒ";
    case RFExprKind::displayFormat:
        return "\"format\" ƒ";
    default:
        return "\"text\" ƒ";
    }
}

// Of an attribute that stands in no statement: two values of its form make a difference.
std::string formOfRequest(const RFSubject& subject, std::u16string_view name, const RFAttribute& attribute) {
    std::string forms;
    for (const RFKeyword& keyword : attribute.words)
        rfAddToList(forms, rfCode(keyword.word));
    if (!forms.empty())
        return forms;
    // For the statement table and the name sort this leads to "rowframe.table.sort", for rowframe
    // and units to "rowframe.units". An object's path has no "rowframe." before it, so "column.x"
    // reaches the column named column in the report below.
    const std::u16string statement = subject.statement->keyword == u"rowframe" ? u"" : subject.path + u".";
    const std::u16string path =
        (subject.statement->parseObject ? u"" : u"rowframe.") + statement + std::u16string(name);
    // Tries one value on a fresh report. The result is "!" when Modify refuses it, else what
    // Describe answers afterwards. An attribute that cannot be described gives back the value
    // itself, so two accepted values count as different.
    const auto changedTo = [&](std::u16string_view value) {
        std::u16string error;
        const auto instance =
            rfCompile(u"release 25; detail(height=9) table(column=(type=char(9) name=column dbname='a')"
                      u" retrieve='select a from b') viewport3d(quality=1)"
                      u" column(band=detail id=1 x='0' y='0' width='9' height='9')",
                      error);
        const bool isRefused = rfInstanceModify(*instance, path + u"=" + std::u16string(value)).has_value();
        return isRefused ? u"!" : attribute.describable ? rfInstanceDescribe(*instance, path) : std::u16string(value);
    };
    // When nonsense is accepted and cannot be asked back, no trial can tell one form from another.
    if (changedTo(u"anything") != u"!" && !attribute.describable)
        return {}; // nobody can tell
    constexpr std::tuple<const char*, std::u16string_view, std::u16string_view> kForms[] = {
        {"\"text\"", u"\"'a'\"", u"\"'b'\""},
        {"\"text\"", u"'1=1'", u"'1=2'"}, // a rule
        {"\"text\"", u"'nocopy!'", u"'noprint!'"},
        {"`yes`, `no`", u"yes", u"no"},
        {"number", u"1", u"2"}};
    // The first form whose two values lead to different answers wins, so the order of kForms
    // matters. For a number, yes and no are both refused, "!" equals "!", and the search goes on
    // until 1 and 2 differ.
    for (const auto& [form, one, other] : kForms)
        if (changedTo(one) != changedTo(other))
            return form;
    // Second pass, for attributes that accept a value but answer the same for both. Being accepted
    // proves something only if nonsense is refused.
    const bool takesAnything = changedTo(u"anything") != u"!";
    for (const auto& [form, one, other] : kForms)
        if (!takesAnything && changedTo(one) != u"!")
            return form;
    return {};
}

// " name=value", whatever the value is.
std::u16string anyValueOf(const RFSubject& subject, std::u16string_view name) {
    constexpr std::u16string_view kValues[] = {u"'1'", u"1", u"detail", u"('a')"};
    for (const std::u16string_view value : kValues) {
        const std::u16string pair = u" " + std::u16string(name) + u"=" + std::u16string(value);
        // The pair is written twice because reaching the end of the second shows that the first
        // value was understood. The blank in front lets the caller append the pair to a statement
        // directly; if no value fits, it appends nothing.
        if (read(*subject.statement, pair + pair).isAtEnd)
            return pair;
    }
    return {};
}

} // namespace

std::string rfCode(std::u16string_view text) {
    return "`" + ShrToUtf8(text) + "`";
}

void rfAddToList(std::string& list, const std::string& item, const char* between) {
    list += (list.empty() ? "" : between) + item;
}

const RFAttributeTable* rfTableOf(const RFSubject& subject) {
    // A name is enough to make the parser look into its table of attributes, and the opening
    // decides which part's table that is.
    return read(*subject.statement, subject.opening + u"unknown=1").table;
}

// Objects are refused without their place, which only letters do not need.
bool rfIsRequired(const RFSubject& subject, std::u16string_view name, const RFAttribute& attribute) {
    constexpr std::u16string_view kPlace[] = {u"band", u"x", u"y", u"width", u"height"};
    return attribute.required ||
           (subject.statement->parseObject && std::ranges::find(kPlace, name) != std::end(kPlace));
}

std::string rfFormOf(const RFSubject& subject, std::u16string_view name, const RFAttribute& attribute) {
    // Such an attribute is not read in the statement, so the parser could not judge its values;
    // only a request can.
    if (!attribute.inStatement && attribute.modifiable && attribute.codec->parse)
        return formOfRequest(subject, name, attribute);
    std::string forms;
    if (attribute.codec == &kProperty)
        return formOfProperty(attribute);
    // A value is understood when the reader gets to a second one behind it.
    const auto takes = [&](std::u16string_view value) {
        const std::u16string pair = std::u16string(name) + u"=" + std::u16string(value);
        const std::u16string text = subject.opening + pair + u" " + pair;
        // Both trials are needed since some attributes are read only in a letter, and others may
        // be refused there. Outside a statement nothing is taken, which leaves the forms empty.
        return attribute.inStatement &&
               (read(*subject.statement, text).isAtEnd || read(*subject.statement, text, true).isAtEnd);
    };
    // A keyword that is not taken as a word may still be taken as its number. With the word left
    // and the value 0, the list then shows "0 left".
    for (const RFKeyword& keyword : attribute.words)
        if (takes(keyword.word))
            rfAddToList(forms, rfCode(keyword.word));
        else if (takes(ShrIntegerText(keyword.value)))
            rfAddToList(forms, ShrToUtf8(ShrIntegerText(keyword.value)) + " " + ShrToUtf8(keyword.word));
    if (!forms.empty())
        return forms;
    // The trial number must lie within the range, or a number attribute would seem to refuse
    // numbers: 1 for 0 to 100, 5 for 5 to 50, 0 for -10 to 0. The lowest value must not exceed the
    // highest.
    const std::u16string number = ShrIntegerText(std::clamp(1, attribute.range.lowest, attribute.range.highest));
    // An attribute that takes an arbitrary word takes yes as well, so this trial has to come
    // first.
    if (takes(u"someword"))
        rfAddToList(forms, "word");
    else if (takes(u"yes"))
        rfAddToList(forms, "`yes`, `no`");
    // A highest value of 32767 or more is shown as plain "number". Below that the range is spelled
    // out, starting at 0 at the least: -1 to 100 appears as "0 to 100".
    if (takes(number) && attribute.range.highest < INT16_MAX)
        rfAddToList(forms, std::to_string(std::max(0, attribute.range.lowest)) + " to " +
                               std::to_string(attribute.range.highest));
    else if (takes(number))
        rfAddToList(forms, "number");
    if (takes(u"'some text'") || takes(u"'a'"))
        rfAddToList(forms, attribute.codec->forEachProperty ? formOfProperty(attribute) : "\"text\"");
    else if (takes(u"'" + number + u"'"))
        rfAddToList(forms, "\"number\"");
    if (!forms.empty() || !attribute.inStatement)
        return forms;
    if (name == u"template")
        return subject.path == u"export.xml" ? R"(such as `(name="t" xml="<a/>")`)"
                                             : R"(such as `(name="t" xhtml="<a/>")`)";
    constexpr std::u16string_view kExamples[] = {u"detail",
                                                 u"allabove",
                                                 u"memory",
                                                 u"WS",
                                                 u"char(20)",
                                                 uR"("rtf")",
                                                 uR"("id='a'")",
                                                 uR"((wsdl="shop.wsdl" method="items"))",
                                                 uR"((expandedtreenodeiconname="open.png"))",
                                                 uR"((("id", COLUMN=("a", NEW, IN))))",
                                                 uR"((("since", date)))",
                                                 uR"(("a"))",
                                                 uR"((("a")))"};
    // The first example that the parser reads is shown, so simple words stand before nested lists.
    // If none fits, a request is the last resort.
    const auto example = std::ranges::find_if(kExamples, takes);
    return example == std::end(kExamples) ? formOfRequest(subject, name, attribute) : "such as " + rfCode(*example);
}

// Keeps a reference to the subject, which must therefore outlive this object. The table is needed
// only while the text is put together.
RFDefaults::RFDefaults(const RFSubject& subject, const RFAttributeTable& table) : m_subject(subject) {
    const std::u16string keyword(subject.statement->keyword);
    const bool isObject = subject.statement->parseObject;
    m_text = u"release 25;";
    // A table statement brings its own table, and a second one would get in its way. A part is
    // asked for through the first column, so it gets the helper table in any case.
    if (keyword != u"table" || !subject.opening.empty()) {
        const bool showsBlob = keyword == u"tableblob" || keyword == u"inkpic";
        m_text += u" table(column=(type=" + std::u16string(showsBlob ? u"blob" : u"char(9)") +
                  u" name=a dbname='a') retrieve='select a from b')";
    }
    if (subject.opening.empty()) {
        m_text += u" " + keyword + u"(" + (isObject ? u" name=it" : u"");
        if (keyword == u"tableblob")
            m_text += u" filetype='rtf'"; // the usual type needs more
        table.forEachAttribute([&](std::u16string_view name, const RFAttribute& attribute) {
            if (rfIsRequired(subject, name, attribute))
                m_text += anyValueOf(subject, name);
        });
        m_text += u")";
    }
    std::u16string error;
    // The error text is dropped: a report that does not compile leaves a null instance, for which
    // of() answers nothing.
    m_instance = rfCompile(m_text, error);
    m_path = !subject.opening.empty() ? u"#1."
             : isObject               ? u"it."
             : keyword == u"rowframe" ? u"rowframe."
                                      : u"rowframe." + keyword + u".";
}

RFDefaults::~RFDefaults() = default;

std::string RFDefaults::of(std::u16string_view name, const RFAttribute& attribute) const {
    const bool isOfObject = !m_subject.opening.empty() && (name == u"type" || name == u"id"); // not the column's own
    // A value written into the report is no default, so names found in its text are skipped. The
    // blank before the name keeps "name" from matching inside "dbname".
    if (!m_instance || isOfObject || m_text.find(u" " + std::u16string(name) + u"=") != m_text.npos)
        return {};
    std::u16string path = m_path + std::u16string(name);
    // The group's number goes before the first dot, or to the end of a name without one.
    if (m_subject.statement->keyword == u"group") // "rowframe.header.1.height"
        path = u"rowframe." + std::u16string(name).insert(std::min(name.find(u'.'), name.size()), u".1");
    std::u16string answer = rfInstanceDescribe(*m_instance, path);
    if (name.starts_with(u"richtext.")) { // only letters answer
        m_instance->presentation = RFPresentation::richText;
        answer = rfInstanceDescribe(*m_instance, path);
        // The same report serves all later questions, so the presentation is put back.
        m_instance->presentation = RFPresentation::simple;
    }
    // An edit style has its settings only while the column has that style, and a calendar only where it is asked for.
    if (RFColumnGob* column = m_instance->columns->columns.back().object) {
        // Does nothing once there is an answer, so the first edit style that knows the attribute
        // decides.
        const auto askAs = [&](const RFColumnEdit& edit) {
            if (answer != u"?")
                return;
            column->edit = edit;
            answer = rfInstanceDescribe(*m_instance, path);
        };
        // Edit styles are numbered by single bits, 1, 2, 4 and so on, one for each alternative of
        // the settings variant.
        for (size_t style = 0; style < std::variant_size_v<RFEditStyleSettings>; ++style)
            askAs(RFColumnEdit::usual(RFEditStyle(1u << style)));
        RFColumnEdit withCalendar = RFColumnEdit::usual(RFEditStyle::editMask);
        withCalendar.options.set(RFEditOption::calendar);
        askAs(withCalendar);
    }
    const bool isNumber = attribute.codec == &kProperty && attribute.kind == RFExprKind::longInteger;
    // What no number says stands there as one that nobody would give.
    const bool isTold = attribute.fallback != INT32_MIN && attribute.fallback != kNoTransparentColor;
    // Where Describe tells no value, the number in the attribute's own table stands in for it.
    if ((answer == u"?" || answer == u"!") && isNumber && isTold)
        answer = ShrIntegerText(attribute.fallback);
    const bool isContent = answer.find(u'\n') != answer.npos; // of a request that has the same name
    if (answer.empty() || answer == u"?" || answer == u"!" || isContent)
        return {};
    // Only an attribute whose form is exactly yes or no has its digits reworded, so 0 stays 0 for
    // a real number.
    const bool isSwitch = rfFormOf(m_subject, name, attribute) == "`yes`, `no`"; // some answer with a number
    return rfCode(isSwitch && answer == u"0" ? u"no" : isSwitch && answer == u"1" ? u"yes" : answer);
}
