// The clauses of an edit style, of the database's catalog or of a description.
#include "rf/gen/context.h"
#include "runtime/database/describe/describe.h"
#include "runtime/text/scanner.h"

#include <algorithm>

namespace {

enum KindBit { kEdit = 0, kList = 1, kCheckBox = 2, kRadio = 3, kDropDown = 4, kMask = 5, kInk = 6, kRich = 7 };

// One attribute, named without the prefix of its kind. Its value is a bit of the flags, or the setting of its name.
struct Clause {
    enum class Form { ifSet, ifClear, yesNo, number, ifNumber, text, word, letterCase, mask, checkItems };
    enum class Query { same, never, always }; // "never" makes a number 0
    static constexpr int kSetting = -1, kNo = -2;

    std::u16string_view name;
    Form form = Form::ifSet;
    int bit = kSetting;
    Query inQuery = Query::same;
    int otherBit = kNo;
};
using enum Clause::Form;
using enum Clause::Query;
constexpr int kSetting = Clause::kSetting, kNo = Clause::kNo;

constexpr Clause kLimit = {u"limit", number, kSetting, never};
constexpr Clause kFocus = {u"focusrectangle", ifClear};

// clang-format off
constexpr Clause kEditClauses[] = {
    kLimit, {u"case", letterCase, 31}, {u"format", text}, kFocus, {u"autoselect", yesNo, 29},
    {u"password", ifSet, 28, never}, {u"required", ifSet, 19, never}, {u"nilisnull", ifSet, 20},
    {u"autohscroll", ifSet, 27, always}, {u"autovscroll", ifSet, 26}, {u"hscrollbar", ifSet, 25},
    {u"vscrollbar", ifSet, 24}, {u"displayonly", ifSet, 21, never}, {u"codetable", ifSet, 23, never},
    {u"validatecode", ifSet, 22, never}};
constexpr Clause kInkClauses[] = {
    kLimit, kFocus, {u"autoselect", yesNo, 29}, {u"required", ifSet, 19, never}, {u"nilisnull", ifSet, 20},
    {u"hscrollbar", ifSet, 25}, {u"vscrollbar", ifSet, 24}, {u"displayonly", ifSet, 21, never},
    {u"insertastext", ifClear}, {u"usemouseforinput"}, {u"factoid", text}, {u"inkmode", number},
    {u"recognitiontimer", number}};
constexpr Clause kPenClauses[] = {
    {u"antialiased", ifClear}, {u"fittocurve"}, {u"ignorepressure"}, {u"pentip", number}, {u"transparency", number},
    {u"rasteroperation", number}, {u"color", number}, {u"height", number}, {u"width", number}};
constexpr Clause kRichClauses[] = {
    kLimit, kFocus, {u"autoselect", ifClear, 31}, {u"required", ifSet, 19, never, 24}, {u"nilisnull", ifSet, 25},
    {u"hscrollbar", ifSet, 28}, {u"vscrollbar", ifSet, 27}, {u"displayonly", ifSet, 26, never},
    {u"autohscroll", ifSet, 30, always}, {u"autovscroll", ifSet, 29}};
constexpr Clause kListClauses[] = {
    kLimit, {u"sorted", ifSet, 31}, {u"allowedit", yesNo, 30, always}, {u"case", letterCase, 25},
    {u"required", ifSet, 22, never}, {u"nilisnull", ifSet, 23}, {u"autohscroll", ifSet, 29, always},
    {u"vscrollbar", ifSet, 28}, {u"showlist", ifSet, 27, never}, {u"useasborder", ifSet, 26, never}};
constexpr Clause kCheckBoxClauses[] = {
    {u"values", checkItems}, {u"lefttext", ifSet, 31}, {u"scale", yesNo, 28}, {u"3d", yesNo, 29}};
constexpr Clause kDropDownClauses[] = {
    {u"name", word}, {u"displaycolumn", word}, {u"datacolumn", word}, {u"percentwidth", number}, {u"lines", number},
    {u"limit", number}, {u"allowedit", yesNo, 31, always}, {u"case", letterCase, 27}, {u"required", ifSet, 22, never},
    {u"nilisnull", ifSet, 23}, {u"autohscroll", ifSet, 30}, {u"hsplitscroll", ifSet, 24}, {u"hscrollbar", ifSet, 25},
    {u"vscrollbar", ifSet, 29}, {u"showlist", ifSet, 28, never}, {u"useasborder", yesNo, 21, never}};
constexpr Clause kRadioClauses[] = {
    {u"columns", number}, {u"lefttext", ifSet, 31}, {u"3d", ifSet, 30}, {u"scale", yesNo, 29}};
constexpr Clause kMaskClauses[] = {
    {u"mask", mask}, kFocus, {u"autoskip", ifSet, 30}, {u"spin", ifSet, 29}, {u"readonly", ifSet, 28, never},
    {u"codetable", ifSet, 27}, {u"required", ifSet, 31, never}, {u"useformat", ifSet, 26}, {u"ddcalendar", ifSet, 25},
    {u"spinrange", text}, {u"spinincr", ifNumber}};

// For descriptions, some attributes are written in another order.
constexpr Clause kDescDropDownClauses[] = {
    {u"name", word}, {u"displaycolumn", word}, {u"datacolumn", word}, {u"percentwidth", number}, {u"limit", number},
    {u"allowedit", yesNo, 31}, {u"useasborder", yesNo, 21}, {u"case", letterCase, 27}, {u"required", ifSet, 22},
    {u"nilisnull", ifSet, 23}, {u"autohscroll", ifSet, 30}, {u"autoretrieve", yesNo, 20}, {u"hsplitscroll", ifSet, 24},
    {u"hscrollbar", ifSet, 25}, {u"vscrollbar", ifSet, 29}, {u"showlist", ifSet, 28}};
constexpr Clause kDescRadioClauses[] = {
    {u"columns", number}, {u"lefttext", ifSet, 31}, {u"scale", yesNo, 29}, {u"3d", yesNo, 30}};
constexpr Clause kDescMaskClauses[] = {
    {u"required", ifSet, 31}, {u"autoskip", ifSet, 30}, {u"readonly", ifSet, 28}, {u"codetable", ifSet, 27},
    {u"spin", ifSet, 29}, {u"useformat", ifSet, 26}, {u"ddcalendar", ifSet, 25}, {u"mask", mask}, {u"spinrange", text},
    {u"spinincr", ifNumber, 29}, kFocus};
// clang-format on

struct Kind {
    KindBit bit;
    std::u16string_view prefix;
    std::span<const Clause> clauses, ofDescription;
};

// The first whose bit is set counts.
constexpr Kind kKinds[] = {
    {kEdit, u"edit", kEditClauses, kEditClauses},
    {kInk, u"inkedit", kInkClauses, std::span(kInkClauses).first(8)},
    {kRich, u"richedit", kRichClauses, {}},
    {kList, u"ddlb", kListClauses, kListClauses},
    {kCheckBox, u"checkbox", kCheckBoxClauses, {}},
    {kDropDown, u"ddrf", kDropDownClauses, kDescDropDownClauses},
    {kRadio, u"radiobuttons", kRadioClauses, kDescRadioClauses},
    {kMask, u"editmask", kMaskClauses, kDescMaskClauses},
};

const Kind* kindOf(const CVEditStyle& style) {
    const Kind* const kind = std::ranges::find_if(kKinds, [&](const Kind& known) { return style.has(known.bit); });
    return kind == std::end(kKinds) ? nullptr : kind;
}

// The first three items of a code table: on, off, and the third state.
std::vector<std::u16string> checkBoxItems(std::u16string_view table) {
    std::vector<std::u16string> items(1);
    for (size_t i = table.starts_with(u'/'); i < table.size(); ++i) {
        if (table[i] == u'/' && table.substr(i, 2) != u"//") {
            items.emplace_back();
        } else {
            items.back() += table[i];
            i += table[i] == u'/';
        }
    }
    items.resize(std::min<size_t>(items.size() - items.back().empty(), 3));
    return items;
}

std::u16string_view valueOf(std::u16string_view item) {
    return item.substr(item.rfind(u'\t') + 1);
}

void writeCheckItems(RFSyntaxGenContext& run, std::u16string_view table) {
    constexpr std::u16string_view kStates[] = {u"checkbox.on", u"checkbox.off", u"checkbox.other"};
    const std::vector<std::u16string> items = checkBoxItems(table);
    if (items.empty())
        return run.write(uR"(checkbox.text=" " checkbox.on=" " checkbox.off=" " )");
    const size_t tab = items[0].find(u'\t');
    // A check box always has a text attribute.
    run.writeQuoted(u"checkbox.text", tab == table.npos ? u" " : items[0].substr(0, tab));
    for (size_t i = 0; i < items.size(); ++i)
        run.writeQuoted(kStates[i], valueOf(items[i]));
}

void writeClause(RFSyntaxGenContext& run, const CVEditStyle& style, std::u16string_view prefix, const Clause& clause,
                 bool isQuery) {
    const std::u16string name = std::u16string(prefix) + u"." + std::u16string(clause.name);
    const std::u16string_view setting = style.text(clause.name);
    const bool isStored = clause.bit == kSetting
                              ? style.number(clause.name) != 0
                              : style.has(clause.bit) || (clause.otherBit != kNo && style.has(clause.otherBit));
    const bool isOn = isQuery && clause.inQuery != same ? clause.inQuery == always : isStored;
    switch (clause.form) {
    case ifSet:
    case ifClear:
    case yesNo:
        if (clause.form == yesNo || isOn == (clause.form == ifSet))
            run.write(u"{}={} ", name, isOn);
        return;
    case number:
    case ifNumber:
        if (clause.form == number || isOn)
            run.write(u"{}={} ", name, isOn ? style.number(clause.name) : 0);
        return;
    case text:
    case mask:
        if (!setting.empty() || clause.form == mask)
            run.writeQuoted(name, setting.empty() ? u" " : setting);
        return;
    case word:
        if (ShrTokenizer(setting).next(ShrTokenClass::word) == setting)
            run.write(u"{}={} ", name, setting);
        else if (!setting.empty())
            run.writeQuoted(name, setting);
        return;
    case letterCase:
        return run.write(u"{}={} ", name, isOn ? u"upper" : style.has(clause.bit - 1) ? u"lower" : u"any");
    case checkItems:
        return writeCheckItems(run, setting);
    }
}

void writeClauses(RFSyntaxGenContext& run, const CVEditStyle& style, std::u16string_view prefix,
                  std::span<const Clause> clauses, bool isQuery) {
    for (const Clause& clause : clauses)
        writeClause(run, style, prefix, clause, isQuery);
}

// In query mode, criteria are typed as text or chosen from a list, so that masks and check boxes become one of these.
CVEditStyle simplifiedForQuery(CVEditStyle style) {
    const bool hasCodes = !style.text(u"values").empty();
    if (style.has(kEdit) && hasCodes)
        style.flags = 1u << kList | uint32_t(style.has(31)) << 25 | uint32_t(style.has(30)) << 24;
    else if (!style.has(kEdit) && (style.has(kMask) || style.has(kCheckBox)))
        style.flags = 1u << (hasCodes ? kList : kEdit);
    return style;
}

} // namespace

bool rfSyntaxGenWriteEditStyle(RFSyntaxGenContext& run, const std::u16string& name) {
    const CVEditStyle* const stored = ShrDbGetEditStyle(*run.transaction, name);
    if (!stored)
        return false;
    run.writeQuoted(u"edit.name", name);
    if (const std::u16string_view key = stored->text(u"accelerator").substr(0, 1); key == u"\"")
        run.write(u"accelerator='\"' ");
    else if (!key.empty() && key != u" ")
        run.writeQuoted(u"accelerator", key);

    const bool isQuery = run.style.isQuery;
    const CVEditStyle style = isQuery ? simplifiedForQuery(*stored) : *stored;
    const Kind* const kind = kindOf(style);
    if (kind && kind->bit == kRadio && isQuery)
        run.write(u"ddlb.limit=0 ddlb.allowedit=yes ddlb.case=any ddlb.autohscroll=yes ddlb.useasborder=no ");
    else if (kind)
        writeClauses(run, style, kind->prefix, kind->clauses, isQuery);
    if (kind && kind->bit == kInk)
        writeClauses(run, style, u"ink", kPenClauses, isQuery);
    return true;
}

void rfSyntaxGenWriteDescEditStyle(RFSyntaxGenContext& run, const CVEditStyle& given) {
    CVEditStyle style = given;
    style.flags &= ~(1u << kRich);
    if (style.has(kEdit) || style.has(kInk))
        style.flags &= ~(1u << 29); // these edits never select their text when they get the focus
    if (const Kind* const kind = kindOf(style))
        writeClauses(run, style, kind->prefix, kind->ofDescription, false);
}

void rfSyntaxGenWriteValues(RFSyntaxGenContext& run, const std::u16string& name) {
    const CVEditStyle* const style = ShrDbGetEditStyle(*run.transaction, name);
    if (!style)
        return;
    std::u16string values(style->text(u"values"));
    if (values.empty() ||
        std::ranges::none_of(std::array{kEdit, kList, kRadio, kMask, kInk}, [&](int bit) { return style->has(bit); })) {
        if (!run.style.isQuery || !style->has(kCheckBox))
            return;
        for (const std::u16string& item : checkBoxItems(std::exchange(values, {})))
            values.append(valueOf(item)).append(u"/");
    }
    run.writeQuoted(u" values", values);
}
