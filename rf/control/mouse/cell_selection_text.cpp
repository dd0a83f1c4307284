/*
 * Carries the selected cells out of the report as text, and reads ranges back from text. The
 * attribute selected is written from the stored ranges and parsed into ranges again; its rows
 * count from 1, those in the code from 0. Values take another path: linesOf asks which cells of a
 * range are visible and makes a line for each row, with a text and spreadsheet attributes for each
 * cell. withTabs and asTable turn these lines into plain text and into a table. rfCopyCells offers
 * the table beside the text where the form habits let cells be pasted, and tabbed text alone
 * elsewhere.
 */
#include "platform/desktop/clipboard.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/requests/report_answers.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/output/web/markup.h"
#include "runtime/text/characters.h"
#include "runtime/text/number_input.h"
#include "runtime/text/pieces.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <charconv>

namespace {

// References in a range can be empty. They are dropped here, so that nameOf can dereference each
// pointer it gets.
std::vector<const RFGob*> livingObjects(const RFCellRange& range) {
    std::vector<const RFGob*> objects;
    for (const RFObjectRef& object : range.objects)
        if (object)
            objects.push_back(object.get());
    return objects;
}

// A column without a name is written by its number, such as #3. readRanges wants a letter first
// and does not take this form back.
std::u16string nameOf(const RFGob& object) {
    if (!object.name.empty())
        return object.name;
    return object.kind == RFObjectKind::column ? u"#" + ShrIntegerText(static_cast<const RFColumnGob&>(object).column)
                                               : u"no name";
}

// Rows 2 to 4 with the objects id and name give 3/5/id/name. The start is written first even where
// it is the higher row.
std::u16string GetCellSelectionText(const RFRowframe& report) {
    std::u16string text;
    for (const RFCellRange& range : rfRendererOf(report.instance).marks.cells) {
        const std::vector<const RFGob*> objects = livingObjects(range);
        // The semicolon depends on whether text has been written, not on the position of the
        // range, so a range without living objects leaves no stray separator.
        if (objects.empty())
            continue;
        text +=
            (text.empty() ? u"" : u";") + ShrIntegerText(range.startRow + 1) + u"/" + ShrIntegerText(range.endRow + 1);
        for (const RFGob* object : objects)
            text += u"/" + nameOf(*object);
    }
    return text;
}

// None for boxes to tick: their values are what others can count.
std::optional<std::u16string> wordOf(RFInstance& instance, const RFColumnGob& column, int row) {
    if (column.editAs<RFCheckBoxSettings>())
        return std::nullopt;
    return rfWordForValue(instance, column.column, instance.columns->primary.item(row, column.column));
}

std::u16string valueOf(RFInstance& instance, const RFGob& object, int row) {
    if (object.kind == RFObjectKind::compute)
        return rfInstanceEvalExprAsText(instance, row, static_cast<const RFComputeGob&>(object).expression);
    if (object.kind != RFObjectKind::column)
        return {};
    const auto& column = static_cast<const RFColumnGob&>(object);
    const bool isPasted = rfFormHabits(instance).cellsArePasted();
    // No dots either, because pasting them would change a password.
    if (isPasted && column.edit.has(RFEditOption::password))
        return {};
    const std::optional<std::u16string> word = isPasted ? wordOf(instance, column, row) : std::nullopt;
    std::u16string text = word ? *word : rfInstanceGetEditText(instance, row, column);
    // Only the edit text of a numeric column is changed. A word that stands for a value keeps its
    // characters, even when the column holds numbers.
    const ShrRegion& region = instance.formats.region();
    if (!word && rfIsNumeric(instance.columns->columns[size_t(column.column)].type)) // no spreadsheet reads "1234٫5"
        std::ranges::replace(text, region.decimalPoint, shrTypedPoint(region));
    return text;
}

// The shown text of a cell, with attributes that tell spreadsheets its value.
struct ShownCell {
    std::u16string text;
    std::u16string attributes = {};
};
using Lines = std::vector<std::vector<ShownCell>>;

// to_chars writes the shortest form that reads back as the same number, with a point in every
// locale. The longest such form of a double has 24 characters, so 32 are enough.
std::u16string inAscii(double number) {
    char digits[32];
    return ShrFromUtf8({digits, std::to_chars(digits, std::end(digits), number).ptr});
}

// Days since 1899-12-30, the time of day as a part of one.
double countOfDays(const RFDateTime& moment) {
    constexpr double kSecondsOfDay = 24 * 60 * 60;
    // A value without a date counts from day 0, so 18:00 alone gives 0.75. 1900-01-01 at 06:00
    // lies two days after the start and gives 2.25.
    const int64_t days =
        moment.hasDate() ? moment.dayNumber() - RFDateTime::date(1899, 12, 30).dayNumber() : int64_t(0);
    const int seconds = moment.hasTime() ? (moment.hour * 60 + moment.minute) * 60 + moment.second : 0;
    return double(days) + (seconds + moment.microseconds / 1e6) / kSecondsOfDay;
}

// Spreadsheets keep no more digits of a number: an account would end in zeros.
bool hasTooManyDigits(std::u16string_view number) {
    constexpr ptrdiff_t kMostDigits = 15;
    // Counting starts at the first digit that is not zero, so 0.00123 has three. Without such a
    // digit the search returns npos, which substr would refuse with an exception; the size gives
    // an empty rest instead.
    const size_t first = std::min(number.find_first_of(u"123456789"), number.size());
    return std::ranges::count_if(number.substr(first), ShrIsDigit) > kMostDigits;
}

// With these attributes, spreadsheets recognise dates and numbers in any format. A text that looks like one, such as
// 007 or 1-2, is marked as text. 1033 is the language of the value and of a format; a number has the spreadsheet's own.
std::u16string attributesOf(const RFValueView& value, std::u16string_view text) {
    const auto with = [](std::u16string_view count, std::u16string_view format) {
        return u" sdval=\"" + std::u16string(count) + u"\" sdnum=\"1033;" + std::u16string(format) + u'"';
    };
    // The empty text must be tested before the value is used: valueOf blanks a password that could
    // be pasted, and its value would otherwise reach the clipboard in the attributes.
    if (text.empty() || value.isNull())
        return {};
    // A number with too many digits falls through to the last step, which marks it as text and so
    // keeps its digits.
    if (rfIsNumeric(value.type) && !hasTooManyDigits(value.asText()))
        return with(value.asText(), u"");
    if (rfIsDateTime(value.type))
        return with(inAscii(countOfDays(value.dateTime)), value.type == RFValueType::date ? u"1033;YYYY-MM-DD"
                                                          : value.type == RFValueType::time
                                                              ? u"1033;HH:MM:SS"
                                                              : u"1033;YYYY-MM-DD HH:MM:SS");
    // One digit anywhere is enough for the mark, so Room 7 gets it too. A text without digits goes
    // without attributes.
    const bool mayBeNumber = text.find_first_of(u"0123456789") != text.npos;
    return mayBeNumber ? u" sdnum=\"1033;1033;@\"" : u"";
}

// A computed field carries its text alone. For a column that shows a word, the attributes are made
// from the word and not from the stored code, else a spreadsheet would show the code in its place.
ShownCell cellOf(RFInstance& instance, const RFGob& field, int row) {
    std::u16string text = valueOf(instance, field, row);
    if (field.kind != RFObjectKind::column)
        return {std::move(text)};
    const auto& column = static_cast<const RFColumnGob&>(field);
    const RFValueView value = instance.columns->primary.item(row, column.column);
    const bool isWord = wordOf(instance, column, row).has_value();
    std::u16string attributes = attributesOf(isWord ? RFValueView::ofText(text) : value, text);
    return {std::move(text), std::move(attributes)};
}

// None when the user ends the work.
Lines linesOf(RFInstance& instance, const std::vector<RFCellRange>& ranges) {
    const RFRowPass pass(*instance.columns);
    Lines lines;
    for (const RFCellRange& range : ranges) {
        const RFSeenCells cells = rfSeenCells(instance, range);
        // A range without visible fields gives no lines, rather than a blank one for each row.
        // rfCopyCells relies on this when it takes an empty result for nothing to copy.
        for (const int row : cells.fields.empty() ? std::vector<int>() : cells.rows) {
            // The lines made so far are thrown away when the user ends the work, so a caller gets
            // the whole selection or nothing.
            if (!RFPatience::goesOn(int(lines.size())))
                return {};
            for (std::vector<ShownCell>& line = lines.emplace_back(); const RFObjectRef& field : cells.fields)
                line.push_back(cellOf(instance, *field.get(), row));
        }
    }
    return lines;
}

// Spreadsheets and pasted cells keep a value together that holds the marks between cells.
std::u16string inQuotes(const std::u16string& value) {
    return u'"' + ShrDoubled(value, u"\"") + u'"';
}

// The separator is written before a cell, not after it. It is empty for the first cell, then a
// tab, and a line break once a line is done. The cells a, b and below them c, d give a, tab, b,
// line break, c, tab, d, with nothing at the end.
std::u16string withTabs(const Lines& lines, bool quotes) {
    std::u16string text;
    std::u16string_view separator;
    for (const std::vector<ShownCell>& line : lines) {
        for (const ShownCell& cell : line) {
            // A quotation mark alone does not bring quotes; a tab or line break inside the value
            // does.
            const bool isQuoted = quotes && cell.text.find_first_of(u"\t\r\n") != cell.text.npos;
            (text += std::exchange(separator, u"\t")) += isQuoted ? inQuotes(cell.text) : cell.text;
        }
        separator = u"\r\n";
    }
    return text;
}

// Browsers and spreadsheets drop blanks at an edge and behind other blanks, unless they are hard.
void writeWithBlanks(RFMarkup& out, std::u16string_view text) {
    // For the first character, at - 1 wraps round to the largest size_t. That is beyond the size
    // too, so the start of the text counts as blank just like its end.
    const auto isBlank = [&](size_t at) {
        return at >= text.size() || std::u16string_view(u" \r\n").find(text[at]) != text.npos;
    };
    size_t begin = 0;
    // In a text of a, two blanks and b, each blank has the other as neighbour and both become
    // hard. A single blank between two letters stays soft, so that the line can still break there.
    for (size_t at = 0; at < text.size(); ++at)
        if (text[at] == u' ' && (isBlank(at - 1) || isBlank(at + 1))) {
            out << RFElementText{.text = text.substr(begin, at - begin), .isValue = true} << u"&nbsp;";
            begin = at + 1;
        }
    out << RFElementText{.text = text.substr(begin), .isValue = true};
}

std::u16string asTable(const Lines& lines) {
    RFMarkup table;
    table << u"<table>";
    for (const std::vector<ShownCell>& line : lines) {
        table << u"<tr>";
        for (const ShownCell& cell : line) {
            // The attributes come from attributesOf with a leading blank and their quotes, and are
            // written as they are. The text goes through writeWithBlanks instead.
            table << u"<td" << cell.attributes << u">";
            writeWithBlanks(table, cell.text);
            table << u"</td>";
        }
        table << u"</tr>";
    }
    table << u"</table>";
    return table.release();
}

// Values with tabs or line breaks stand here without quotes. If the user ends the work, the answer
// is empty.
std::u16string GetCellSelectionData(const RFRowframe& report) {
    return withTabs(linesOf(report.instance, rfRendererOf(report.instance).marks.cells), false);
}

// -1 for anything but a row of the report.
int rowOf(const RFRowframe& report, std::u16string_view digits) {
    // Twelve digits fit easily into int64_t, so the sum cannot overflow, and the comparison with
    // the row count comes before the number is narrowed to int. The text 3 gives row 2; 0 and an
    // empty text both give -1.
    constexpr size_t kMostDigits = 12;
    if (digits.size() > kMostDigits || digits.find_first_not_of(u"0123456789") != digits.npos)
        return -1;
    int64_t number = 0;
    for (const char16_t digit : digits)
        number = number * 10 + (digit - u'0');
    return number <= report.RowCount() ? int(number) - 1 : -1;
}

// One bad part refuses the whole text, so the caller never sets half a selection. In
// 3/5/id/name;7/7/total the first part gives the rows 2 and 4 with two objects, the second row 6
// with one. An empty text succeeds with no ranges.
std::optional<std::vector<RFCellRange>> readRanges(const RFRowframe& report, std::u16string_view text) {
    std::vector<RFCellRange> ranges;
    // A number without columns at the end is ignored.
    while (text.find_first_not_of(u"0123456789 ") != text.npos) {
        std::u16string_view part = ShrTakePiece(text, u';');
        const int startRow = rowOf(report, ShrTrim(ShrTakePiece(part, u'/')));
        RFCellRange range{startRow, rowOf(report, ShrTakePiece(part, u'/'))};
        // rowOf has given -1 for a row that does not exist. Two rows without an object behind them
        // are refused as well.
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

// The text is read completely before the selection is touched, so a refused one, reported as
// false, leaves the former selection in place.
bool SetCellSelectionText(RFCompileContext& context, const RFAttribute&, void*) {
    const std::optional<std::u16string> text = context.readText();
    if (!text)
        return true; // without a text the selection stays as it is
    auto ranges = readRanges(*context.instance.report, *text);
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

std::optional<bool> rfCopyCells(RFRowframeCtrl& control) {
    RFInstance& instance = control.instance();
    const std::vector<RFCellRange>& marked = control.marks().cells;
    const bool isPasted = rfFormHabits(instance).cellsArePasted(), isOneCell = marked.empty();
    // Without marked cells, the current cell is copied only where cells can be pasted and the
    // editor stands at a cell.
    if (isOneCell && (!isPasted || !control.editor().isAtCell()))
        return std::nullopt;
    const int row = instance.columns->currentRow;
    const RFCellRange current{row, row, {control.marks().watch(rfCellAtHand(control))}};
    // Declared outside the condition so that it lives until the function returns. The question
    // below, whether the user has ended the work, is asked while it still exists.
    std::optional<RFPatience> patience;
    if (!isOneCell)
        patience.emplace(instance, u"Copying");
    const Lines lines = linesOf(instance, isOneCell ? std::vector{current} : marked);
    if (lines.empty())
        return RFPatience::isEndedByUser() ? std::optional(false) : std::nullopt;
    if (!isPasted)
        return cvSetClipboardText(withTabs(lines, false)), true;
    // A cell copied alone gets no quotes, so its line breaks arrive as they are. Among several
    // cells they would be taken for the ends of rows.
    std::u16string text = withTabs(lines, !isOneCell);
    // Decided before the line end below is added. A blank cell does not count as one line and
    // therefore gets a table.
    const bool isOneLine = isOneCell && !text.empty() && text.find_first_of(u"\t\r\n") == text.npos;
    if (text.empty() || text.ends_with(u'\n')) // a blank last line would be taken for the end of the one before
        text += u"\r\n";
    // A single word needs no table, which word processors would paste as one.
    cvSetClipboardText(text, isOneLine ? u"" : asTable(lines));
    if (!isOneCell)
        control.accessible().say(rfWordsForCells(u"Copied", lines.size(), lines.front().size()));
    return true;
}

std::span<const RFAttribute> rfCellSelectionAnswers() {
    return kAnswers;
}
