#include "rf/hosted/objects/ole_transfer.h"

#include "platform/richtext/rtf.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/totals/object_rows.h"
#include "runtime/text/text.h"

#include <numeric>

namespace {

enum class Taker { text, textWithHeadings, chart, sheet, cells, wordProcessor };

constexpr int kLastSheetRow = 1000, kLastSheetColumn = 256;

constexpr std::string_view kRtfHead =
    R"({\rtf1\ansi \deff4\deflang1033{\fonttbl{\f4\froman\fcharset0\fprq2 Times New Roman;}})"
    R"({\colortbl;\red0\green0\blue0;\red0\green0\blue255;\red0\green255\blue255;\red0\green255\blue0;)"
    R"(\red255\green0\blue255;\red255\green0\blue0;\red255\green255\blue0;\red255\green255\blue255;)"
    R"(\red0\green0\blue128;\red0\green128\blue128;\red0\green128\blue0;\red128\green0\blue128;\red128\green0\blue0;)"
    R"(\red128\green128\blue0;\red128\green128\blue128;\red192\green192\blue192;})"
    R"({\stylesheet{\f4\fs20 \snext0 Normal;}{\*\cs10 \additive Default Paragraph Font;}})"
    R"({\info{\version1}{\edmins1}{\nofpages0}{\nofwords0}{\nofchars0}{\vern49203}})"
    R"(\widowctrl\ftnbj\aenddoc\formshade \fet0\sectd \linex0\endnhere )"
    R"({\*\pnseclvl1\pnucrm\pnstart1\pnindent720\pnhang{\pntxta .}})"
    R"({\*\pnseclvl2\pnucltr\pnstart1\pnindent720\pnhang{\pntxta .}})"
    R"({\*\pnseclvl3\pndec\pnstart1\pnindent720\pnhang{\pntxta .}})"
    R"({\*\pnseclvl4\pnlcltr\pnstart1\pnindent720\pnhang{\pntxta )}})"
    R"({\*\pnseclvl5\pndec\pnstart1\pnindent720\pnhang{\pntxtb (}{\pntxta )}})"
    R"({\*\pnseclvl6\pnlcltr\pnstart1\pnindent720\pnhang{\pntxtb (}{\pntxta )}})"
    R"({\*\pnseclvl7\pnlcrm\pnstart1\pnindent720\pnhang{\pntxtb (}{\pntxta )}})"
    R"({\*\pnseclvl8\pnlcltr\pnstart1\pnindent720\pnhang{\pntxtb (}{\pntxta )}})"
    R"({\*\pnseclvl9\pnlcrm\pnstart1\pnindent720\pnhang{\pntxtb (}{\pntxta )}})";
static_assert(kRtfHead.size() == 1274);

Taker takerOf(const RFControlClass& control) {
    const std::u16string name = ShrLower(control.name), type = ShrLower(control.userType);
    const auto isOneOf = [&](std::initializer_list<std::u16string_view> types) {
        return std::ranges::count(types, type) > 0;
    };
    if (control.table.flags & RF_CONTROL_TAKES_HEADINGS)
        return Taker::textWithHeadings;
    if (type.starts_with(u"microsoft graph"))
        return Taker::chart;
    if (control.table.flags & RF_CONTROL_TAKES_CELLS)
        return Taker::cells;
    if (name.starts_with(u"excel.sheet") || isOneOf({u"microsoft excel 5.0 worksheet", u"microsoft excel worksheet",
                                                     u"microsoft excel macrosheet", u"microsoft excel 5.0 macrosheet"}))
        return Taker::sheet;
    if (name.starts_with(u"word.document") || isOneOf({u"microsoft word 6.0 document", u"microsoft word document"}))
        return Taker::wordProcessor;
    return Taker::text;
}

using Line = std::vector<std::optional<std::u16string>>; // nothing for null

// One line for each row. If the target list has totals and `joinsGroups` is set, one for each group.
std::vector<Line> readLines(RFInstance& instance, const RFOleGob& object, const RFPropertyExpr& target,
                            RFRowRange range, bool joinsGroups) {
    std::vector<int> rows(size_t(range.end - range.first));
    std::iota(rows.begin(), rows.end(), range.first);
    const auto isBefore = [&](int row, int other) { return rfOleCompareRows(instance, object, row, other) < 0; };
    const bool isGrouped = object.groupBy && std::ranges::any_of(target.elements, [](const RFProperty& item) {
                               return item->tree && rfExprContainsAggregate(*item->tree);
                           });
    if (isGrouped)
        std::ranges::stable_sort(rows, isBefore);
    std::vector<Line> lines;
    RFObjectRows totals(instance);
    for (size_t first = 0, end = 1; first < rows.size(); first = end++) {
        while (isGrouped && joinsGroups && end < rows.size() && !isBefore(rows[first], rows[end]))
            ++end;
        totals.moveTo(std::span(rows).subspan(first, end - first));
        const int row = rows[first]; // gives the values of the whole group
        Line& line = lines.emplace_back();
        for (const RFProperty& item : target.elements) {
            const bool isNull = rfExprEvaluate(*item, {instance, *instance.columns, row}).isNull();
            line.push_back(isNull ? std::nullopt : std::optional(rfInstanceEvalExprAsText(instance, row, item)));
        }
    }
    return lines;
}

bool isNumber(const RFProperty& item) {
    return item->tree && item->tree->type == RFExprType::number;
}

std::u16string onOneLine(std::u16string text) {
    std::ranges::replace_if(
        text, [](char16_t c) { return c < u' '; }, u' ');
    return text;
}

std::u16string quoted(const std::u16string& text) {
    return u'"' + ShrDoubled(onOneLine(text), u"\"") + u'"';
}

std::string rfOleBuildTextBlock(const RFPropertyExpr& target, const std::vector<Line>& lines, Taker taker) {
    std::u16string text = taker == Taker::chart ? u"\r\n" : u"";
    const auto addLine = [&](auto textOf) {
        for (size_t item = 0; item < target.elements.size(); ++item)
            text += textOf(item) + (item + 1 < target.elements.size() ? u"\t" : u"\r\n");
    };
    if (taker == Taker::textWithHeadings)
        addLine([&](size_t item) { return quoted(target.elements[item]->source); });
    for (const Line& line : lines)
        addLine([&](size_t item) {
            return isNumber(target.elements[item]) ? line[item].value_or(u"") : quoted(line[item].value_or(u""));
        });
    return ShrToUtf8(text);
}

std::string rfOleBuildRtfBlock(const std::vector<Line>& lines) {
    std::string rtf(kRtfHead);
    for (const Line& line : lines) {
        const bool isFirst = &line == lines.data();
        rtf += isFirst ? R"(\trowd \trgaph108\trleft-108 )" : R"( \trowd \trgaph108\trleft-108 )";
        for (size_t item = 0; item < line.size(); ++item)
            rtf += R"( \cellx)" + std::to_string(int16_t(1157 + 1500 * item));
        rtf += isFirst ? R"( \pard\plain \intbl \f4\fs20 )" : R"( \pard \intbl )";
        for (const auto& value : line)
            rtf += cvEscapeRtf(onOneLine(value.value_or(u""))) + R"(\cell )";
        rtf += R"(\pard \intbl \row)";
    }
    return rtf + R"( \pard \par })";
}

bool setCell(RFControlContainer& control, size_t row, size_t column, const RFHostValue& value) {
    return control.call(&RFHostedControl::set_cell, int32_t(row), int32_t(column), &value) == 1;
}

// Sets the last cell first, which tells the sheet its size.
bool rfOleFillSheet(RFControlContainer& control, const std::vector<Line>& lines) {
    const size_t lastRow = std::min<size_t>(lines.size(), kLastSheetRow),
                 lastColumn = std::min<size_t>(lines[0].size(), kLastSheetColumn);
    if (!setCell(control, lastRow, lastColumn, {.long_integer = 137, .form = RF_FORM_LONG, .type = RF_TYPE_LONG}))
        return false;
    for (size_t row = 1; row <= lines.size(); ++row) {
        for (size_t column = 1; column <= lines[0].size(); ++column) {
            const std::optional<std::u16string>& value = lines[row - 1][column - 1];
            if (!value && (row != lastRow || column != lastColumn))
                continue;
            const std::u16string text = (value && value->starts_with(u'=') ? u"'" : u"") + value.value_or(u"");
            if (!setCell(control, row, column, {.text = text.c_str(), .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT}))
                return false;
        }
    }
    return true;
}

bool PrepareSheetRange(RFControlContainer& control, size_t rows, size_t columns) {
    const double placeholder = 99;
    return setCell(control, std::min<size_t>(rows, kLastSheetRow), std::min<size_t>(columns, kLastSheetColumn),
                   {.number = &placeholder, .form = RF_FORM_POINTER, .type = RF_TYPE_DOUBLE});
}

} // namespace

int rfOleCompareRows(RFInstance& instance, const RFOleGob& object, int row, int otherRow) {
    const RFProperty keys = object.groupBy;
    for (const RFProperty& key : keys ? std::span(keys->elements) : std::span<const RFProperty>()) {
        const RFValue value = rfExprEvaluate(*key, {instance, *instance.columns, row});
        if (const int order = rfCompareValues(value, rfExprEvaluate(*key, {instance, *instance.columns, otherRow})))
            return order;
    }
    return 0;
}

bool rfOleTransferData(RFInstance& instance, const RFOleGob& object, RFControlContainer& control, RFRowRange rows) {
    const RFProperty target = object.target;
    if (target->elements.empty())
        return true;
    const RFBusyControl busy(control);
    const Taker taker = takerOf(*control.controlClass);
    const std::vector<Line> lines = readLines(instance, object, *target, rows, taker != Taker::cells);
    if (taker == Taker::cells)
        return rfOleFillSheet(control, lines);
    if (taker == Taker::sheet && !PrepareSheetRange(control, size_t(rows.end - rows.first), target->elements.size()))
        return false;
    const bool isRich = taker == Taker::wordProcessor;
    const std::string block = isRich ? rfOleBuildRtfBlock(lines) : rfOleBuildTextBlock(*target, lines, taker);
    return control.call(&RFHostedControl::set_table, isRich ? RF_TABLE_RTF : RF_TABLE_TEXT, block.c_str()) == 1;
}
