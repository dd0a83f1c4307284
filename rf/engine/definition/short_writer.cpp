#include "rf/engine/definition/short_writer.h"

#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/table/data_statement.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

// Attributes that identify a statement, or that it cannot lack. They are always written, in this order and before all
// others; those from `x1` on only in objects, which have a band.
// clang-format off
constexpr std::u16string_view kFirst[] = {
    u"units=", u"processing=", u"level=", u"type=", u"compute=", u"name=", u"names=", u"band=", u"id=", u"by=", u"dbname=",
    u"text=", u"filename=", u"label=", u"class=", u"table=", u"template=", u"keyclause=", u"backimage=", u"expression=",
    u"x1=", u"y1=", u"x2=", u"y2=", u"x=", u"y=", u"width=", u"height=", u"checkbox.text=", u"checkbox.on=",
    u"checkbox.off=", u"ddrf.name=", u"ddrf.displaycolumn=", u"ddrf.datacolumn=", u"editmask.mask="};
// clang-format on
constexpr size_t kPlace = 20;

// `text(name=title ...)`, `column=(type=long ...)` in a table, or one attribute.
struct Part {
    std::u16string text;     // of a statement only the beginning, with its parenthesis
    std::vector<Part> parts; // that stand in the parentheses
    bool isStatement = false;
    bool isKept = true;
};

bool isBlank(char16_t c) {
    return c == u' ' || c == u'\t' || c == u'\r' || c == u'\n';
}

// Blanks in parentheses, in quotes and around an equals sign do not separate words.
std::vector<std::u16string_view> wordsOf(std::u16string_view text) {
    std::vector<std::u16string_view> words;
    size_t start = 0;
    int depth = 0;
    bool isQuoted = false, isOpen = false; // isOpen: behind "=", where the value belongs to the same word
    for (size_t i = 0; i < text.size(); ++i) {
        const char16_t c = text[i];
        if (isQuoted) {
            if (c == u'~')
                ++i;
            isQuoted = c != u'"';
            continue;
        }
        if (isBlank(c) && depth == 0)
            continue;
        const bool isFirst = i == 0 || (depth == 0 && isBlank(text[i - 1]));
        if (isFirst && !isOpen && c != u'=' && c != u'(') {
            if (i > 0)
                words.push_back(text.substr(start, i - start));
            start = i;
        }
        isQuoted = c == u'"';
        depth += c == u'(' ? 1 : c == u')' ? -1 : 0;
        isOpen = c == u'=';
    }
    words.push_back(text.substr(start));
    for (std::u16string_view& word : words)
        while (!word.empty() && isBlank(word.back()))
            word.remove_suffix(1);
    std::erase(words, std::u16string_view());
    return words;
}

bool isAttribute(std::u16string_view word) {
    const size_t end = word.find_first_of(u"=\"(");
    return end != word.npos && end > 0 && word[end] == u'=';
}

// `by = ("region" )` as people write it.
std::u16string tidied(std::u16string_view attribute) {
    const size_t sign = attribute.find(u'=');
    std::u16string name(attribute.substr(0, sign)), value(attribute.substr(sign + 1));
    std::erase_if(name, isBlank);
    value.erase(0, value.find_first_not_of(u" \t\r\n"));
    if (value.ends_with(u"\" )"))
        value.erase(value.size() - 2, 1);
    return name + u'=' + value;
}

Part read(std::u16string_view text) {
    const size_t opening = text.find_first_of(u"(\"");
    const bool isStatement = opening != text.npos && text[opening] == u'(' && text.back() == u')';
    const auto words =
        isStatement ? wordsOf(text.substr(opening + 1, text.size() - opening - 2)) : std::vector<std::u16string_view>();
    if (!isStatement || !std::ranges::all_of(words, isAttribute))
        return {isAttribute(text) ? tidied(text) : std::u16string(text), {}};
    Part statement{std::u16string(text.substr(0, opening)) + u"(", {}, true};
    std::erase_if(statement.text, isBlank);
    for (const std::u16string_view word : words)
        statement.parts.push_back(read(word));
    return statement;
}

std::vector<Part> readDefinition(std::u16string_view text) {
    std::vector<Part> statements = {{std::u16string(text.substr(0, text.find(u';') + 1)), {}}};
    for (const std::u16string_view word : wordsOf(text.substr(text.find(u';') + 1)))
        statements.push_back(read(word));
    return statements;
}

size_t rankOf(const Part& part) {
    const auto isBeginning = [&](std::u16string_view first) { return part.text.starts_with(first); };
    return size_t(std::ranges::find_if(kFirst, isBeginning) - std::begin(kFirst));
}

void keepFirst(Part& statement) {
    const bool isObject =
        std::ranges::any_of(statement.parts, [](const Part& part) { return part.text.starts_with(u"band="); });
    for (Part& part : statement.parts) {
        keepFirst(part);
        const bool isZero = part.text.ends_with(u"=0"); // a number without quotes, such as the default "units=0"
        part.isKept = part.isStatement || (rankOf(part) < (isObject ? std::size(kFirst) : kPlace) && !isZero);
    }
    std::ranges::stable_sort(statement.parts, {}, [](const Part& part) { return part.isStatement ? 0 : rankOf(part); });
    // A second header band, "header[2]()", is kept even when it is empty: objects may stand in it.
    statement.isKept = !statement.isStatement || statement.text.find(u'[') != statement.text.npos ||
                       std::ranges::any_of(statement.parts, &Part::isKept);
}

// A long statement continues on indented lines. A part with parentheses of its own gets lines of its own.
void write(const Part& part, const std::u16string& margin, std::u16string& text) {
    constexpr size_t kWidth = 110;
    text += part.text;
    size_t lineStart = text.rfind(u'\n') + 1;
    bool isFirst = true, isBehindStatement = false;
    for (const Part& inner : part.parts) {
        if (!inner.isKept)
            continue;
        const bool breaks = inner.isStatement || isBehindStatement ||
                            (!isFirst && text.size() - lineStart + inner.text.size() >= kWidth);
        if (breaks) {
            text += u'\n' + margin + u"  ";
            lineStart = text.size();
        } else if (!isFirst)
            text += u' ';
        write(inner, margin + u"  ", text);
        isFirst = false;
        isBehindStatement = inner.isStatement;
    }
    if (part.isStatement)
        text += u')';
}

std::u16string textOf(const std::vector<Part>& statements) {
    std::u16string text;
    for (const Part& statement : statements) {
        if (!statement.isKept)
            continue;
        write(statement, u"", text);
        text += u'\n';
    }
    return text;
}

// One setting of an edit style, such as "ddlb.showlist=yes", is enough to give the others of its group their defaults.
// This finds the best one to write: one that is switched on or has a value.
const Part& firstOfGroup(const std::vector<Part>& parts, std::u16string_view group) {
    const Part* first = nullptr;
    for (const Part& part : parts)
        if (part.text.starts_with(group)) {
            const std::u16string_view value = std::u16string_view(part.text).substr(part.text.find(u'=') + 1);
            if (value != u"no" && value != u"0" && value != u"none" && value != u"any")
                return part;
            first = first ? first : &part;
        }
    return *first;
}

bool waitsForOthers(const Part& part, const std::vector<Part>& parts, const std::vector<Part>& others) {
    const std::u16string_view name = std::u16string_view(part.text).substr(0, part.text.find(u'='));
    const std::u16string_view group = name.substr(0, name.rfind(u'.') + 1); // none: npos + 1 is 0
    if (group.empty() || std::ranges::any_of(others, [&](const Part& other) { return other.text.starts_with(group); }))
        return false;
    const Part& first = firstOfGroup(parts, group);
    return &first != &part && !first.isKept;
}

// Compares the definition with `others`, what its short form was written as in full, and marks the parts that are
// missing there to be kept. False when nothing is missing.
bool keepWhatDiffers(std::vector<Part>& parts, const std::vector<Part>& others) {
    bool isFound = false;
    std::vector<Part*> missing;
    auto place = others.begin(); // statements keep their order
    for (Part& part : parts) {
        const auto other =
            std::ranges::find(part.isStatement ? place : others.begin(), others.end(), part.text, &Part::text);
        if (other == others.end()) {
            if (!part.isKept && !waitsForOthers(part, parts, others))
                missing.push_back(&part);
        } else if (part.isStatement) {
            place = std::next(other);
            const bool hasMore = keepWhatDiffers(part.parts, other->parts);
            part.isKept |= hasMore;
            isFound |= hasMore;
        }
    }
    for (Part* const part : missing)
        part->isKept = true;
    return isFound || !missing.empty();
}

// A report without a source keeps its rows.
std::u16string ownRowsOf(const RFRowframe& report) {
    const RFTableKind source = report.table->kind;
    const bool isOwn = source == RFTableKind::none || source == RFTableKind::unbound;
    const RFColumnTable& table = *report.instance.columns;
    return isOwn && table.primary.rowCount() > 0 ? rfSyntaxDataInLines(table) : std::u16string();
}

// Describe of the objects' names gives a name like "obj_12" to each object without one. These names are left out,
// unless something refers to one of them.
std::u16string withoutMadeNames(std::u16string text) {
    constexpr std::u16string_view kMade = u"obj_", kNaming = u"name=obj_";
    for (size_t at = 0; (at = text.find(kMade, at)) != text.npos; at += kMade.size())
        if (at < 5 || text.compare(at - 5, kNaming.size(), kNaming) != 0)
            return text;
    for (size_t at = 0; (at = text.find(kNaming, at)) != text.npos;)
        text.erase(at, text.find(u' ', at) + 1 - at);
    return text;
}

// Leaves out all attributes that have their default. To find them, the short definition is compiled and written in full
// again; what is missing then is put back. A default may depend on another attribute, so this is repeated until nothing
// is missing.
std::u16string shortened(const RFRowframe& report) {
    std::u16string again, ignored;
    const auto compiled = [&](const std::u16string& text) {
        return rfCompileOwn(report.instance.extensions, text, ignored, report.instance.host);
    };
    // A running report has settings that no definition can give.
    const auto whole = compiled(withoutMadeNames(rfSyntaxOf(report)));
    if (!whole)
        return rfSyntaxOf(report);
    const std::u16string written = rfSyntaxThatCountsOf(*whole->report);
    std::vector<Part> statements = readDefinition(written);
    std::ranges::for_each(statements, keepFirst);
    do {
        const auto copy = compiled(textOf(statements));
        again = copy ? rfSyntaxThatCountsOf(*copy->report) : std::u16string();
    } while (keepWhatDiffers(statements, readDefinition(again)));
    return again == written ? textOf(statements) : rfSyntaxOf(report);
}

// A tab is written as "~t", because editors may turn tabs into blanks. A backslash needs no tilde.
std::u16string easyToEdit(std::u16string_view text) {
    std::u16string easy;
    easy.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == u'~' && i + 1 < text.size() && text[++i] != u'\\')
            easy += u'~';
        easy += text[i] == u'\t' ? std::u16string_view(u"~t") : text.substr(i, 1);
    }
    return easy;
}

} // namespace

std::u16string rfShortSyntaxOf(const RFRowframe& report) {
    return easyToEdit(shortened(report) + ownRowsOf(report));
}
