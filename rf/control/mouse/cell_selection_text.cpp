#include "platform/clipboard.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/engine/definition/requests/report_answers.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/output/web/markup.h"
#include "runtime/text/pieces.h"
#include "runtime/text/text.h"

namespace {

std::vector<const RFGob*> livingObjects(const RFCellRange& range) {
    std::vector<const RFGob*> objects;
    for (const RFObjectRef& object : range.objects)
        if (object)
            objects.push_back(object.get());
    return objects;
}

std::u16string nameOf(const RFGob& object) {
    if (!object.name.empty())
        return object.name;
    return object.kind == RFObjectKind::column ? u"#" + ShrIntegerText(static_cast<const RFColumnGob&>(object).column)
                                               : u"no name";
}

std::u16string GetCellSelectionText(const RFRowframe& report) {
    std::u16string text;
    for (const RFCellRange& range : rfRendererOf(report.instance).marks.cells) {
        const std::vector<const RFGob*> objects = livingObjects(range);
        if (objects.empty())
            continue;
        text +=
            (text.empty() ? u"" : u";") + ShrIntegerText(range.startRow + 1) + u"/" + ShrIntegerText(range.endRow + 1);
        for (const RFGob* object : objects)
            text += u"/" + nameOf(*object);
    }
    return text;
}

std::u16string valueOf(RFInstance& instance, const RFGob& object, int row) {
    if (object.kind == RFObjectKind::compute)
        return rfInstanceEvalExprAsText(instance, row, static_cast<const RFComputeGob&>(object).expression);
    if (object.kind != RFObjectKind::column)
        return {};
    const auto& column = static_cast<const RFColumnGob&>(object);
    const std::optional<std::u16string> word =
        rfFormHabits(instance).cellsArePasted() && !column.editAs<RFCheckBoxSettings>()
            ? rfWordForValue(instance, column.column, instance.columns->primary.item(row, column.column))
            : std::nullopt;
    return word ? *word : rfInstanceGetEditText(instance, row, column);
}

// Spreadsheets and pasted cells keep a value together that holds the marks between cells.
std::u16string inQuotes(const std::u16string& value) {
    std::u16string text = u"\"";
    for (const char16_t c : value)
        text.append(c == u'"' ? 2 : 1, c);
    return text + u'"';
}

using Lines = std::vector<std::vector<std::u16string>>;

Lines selectedValues(const RFRowframe& report) {
    const RFRowPass pass(*report.instance.columns);
    Lines lines;
    for (const RFCellRange& range : std::vector(rfRendererOf(report.instance).marks.cells)) {
        const std::vector<const RFGob*> objects = livingObjects(range);
        if (objects.empty())
            continue;
        for (const int row : rfRowsOfCells(report.instance, range))
            for (std::vector<std::u16string>& line = lines.emplace_back(); const RFGob* object : objects)
                line.push_back(valueOf(report.instance, *object, row));
    }
    return lines;
}

std::u16string withTabs(const Lines& lines, bool quotes) {
    std::u16string text;
    std::u16string_view separator;
    for (const std::vector<std::u16string>& line : lines) {
        for (const std::u16string& value : line) {
            const bool isQuoted = quotes && value.find_first_of(u"\t\r\n") != value.npos;
            (text += std::exchange(separator, u"\t")) += isQuoted ? inQuotes(value) : value;
        }
        separator = u"\r\n";
    }
    return text;
}

std::u16string asTable(const Lines& lines) {
    RFMarkup table;
    table << u"<table>";
    for (const std::vector<std::u16string>& line : lines) {
        table << u"<tr>";
        for (const std::u16string& value : line)
            table << u"<td>" << RFElementText{value} << u"</td>";
        table << u"</tr>";
    }
    table << u"</table>";
    return table.release();
}

std::u16string GetCellSelectionData(const RFRowframe& report) {
    return withTabs(selectedValues(report), false);
}

// -1 for anything but a row of the report.
int rowOf(const RFRowframe& report, std::u16string_view digits) {
    constexpr size_t kMostDigits = 12;
    if (digits.size() > kMostDigits || digits.find_first_not_of(u"0123456789") != digits.npos)
        return -1;
    int64_t number = 0;
    for (const char16_t digit : digits)
        number = number * 10 + (digit - u'0');
    return number <= report.RowCount() ? int(number) - 1 : -1;
}

std::optional<std::vector<RFCellRange>> readRanges(const RFRowframe& report, std::u16string_view text) {
    std::vector<RFCellRange> ranges;
    // A number alone at the end names nothing.
    while (text.find_first_not_of(u"0123456789 ") != text.npos) {
        std::u16string_view part = ShrTakePiece(text, u';');
        const int startRow = rowOf(report, ShrTrim(ShrTakePiece(part, u'/')));
        RFCellRange range{startRow, rowOf(report, ShrTakePiece(part, u'/'))};
        if (range.firstRow() < 0 || part.empty())
            return std::nullopt;
        while (!part.empty()) {
            const std::u16string_view name = ShrTakePiece(part, u'/');
            const RFGob* object = !name.empty() && ShrIsAlphabetic(name[0]) ? report.FindObjectByName(name) : nullptr;
            if (!object)
                return std::nullopt;
            range.objects.push_back(rfRendererOf(report.instance).marks.watch(object));
        }
        ranges.push_back(std::move(range));
    }
    return ranges;
}

bool SetCellSelectionText(RFCompileContext& context, const RFAttribute&, void*) {
    const std::optional<std::u16string> text = context.readText();
    if (!text)
        return true; // nothing to select, and nothing to take back
    auto ranges = readRanges(*context.instance.rowframe, *text);
    if (ranges)
        rfSetCellSelection(context.instance, std::move(*ranges));
    return ranges.has_value();
}

constexpr RFAttributeCodec kSelected = {SetCellSelectionText, kAnswer<GetCellSelectionText>.describe, nullptr};

constexpr RFAttribute kAnswers[] = {
    custom(u"selected", kSelected).notInStatement().unwritten(),
    answer<GetCellSelectionData>(u"selected.data"),
};

} // namespace

bool rfCopyCells(RFInstance& instance) {
    if (rfRendererOf(instance).marks.cells.empty())
        return false;
    const Lines lines = selectedValues(*instance.rowframe);
    if (rfFormHabits(instance).cellsArePasted())
        cvSetClipboardText(withTabs(lines, true), asTable(lines));
    else
        cvSetClipboardText(withTabs(lines, false));
    return true;
}

std::span<const RFAttribute> rfCellSelectionAnswers() {
    return kAnswers;
}
