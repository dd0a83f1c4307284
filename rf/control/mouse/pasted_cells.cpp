#include "rf/control/mouse/cell_selection.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/engine/rows/tree/tree_nodes.h"
#include "runtime/text/number_input.h"

#include <algorithm>
#include <ranges>

namespace {

using Cells = std::vector<std::vector<std::u16string>>;

constexpr std::u16string_view kCellEnds = u"\t\n";

// A value that holds such marks itself stands in quotes.
std::u16string takeCell(std::u16string_view& rest) {
    std::u16string value;
    for (size_t at = 1; rest.starts_with(u'"') && at < rest.size(); ++at) {
        if (rest[at] != u'"') {
            value += rest[at];
        } else if (rest.substr(at + 1).starts_with(u'"')) {
            value += rest[++at];
        } else {
            const bool isEnd = at + 1 == rest.size() || kCellEnds.find(rest[at + 1]) != kCellEnds.npos;
            if (!isEnd || value.find_first_of(kCellEnds) == value.npos)
                break;
            rest.remove_prefix(at + 1);
            return value;
        }
    }
    value = rest.substr(0, rest.find_first_of(kCellEnds));
    rest.remove_prefix(value.size());
    return value;
}

// As spreadsheets copy them: lines of values with tabs between them.
Cells cellsIn(std::u16string text) {
    std::erase(text, u'\r');
    if (text.ends_with(u'\n'))
        text.pop_back();
    Cells cells(1);
    for (std::u16string_view rest = text;; rest.remove_prefix(1)) {
        cells.back().push_back(takeCell(rest));
        if (rest.empty())
            break;
        if (rest.front() == u'\n')
            cells.emplace_back();
    }
    // Tabs with nothing behind them in any line are none between two columns.
    size_t width = 1;
    for (const std::vector<std::u16string>& line : cells)
        for (size_t place = 1; place < line.size(); ++place)
            width = line[place].empty() ? width : std::max(width, place + 1);
    for (std::vector<std::u16string>& line : cells)
        line.resize(std::min(line.size(), width));
    return cells;
}

// What a spreadsheet calls TRUE is 1 in a column of numbers. Nothing for other texts.
std::optional<std::u16string> answerIn(const RFInstance& instance, int column, std::u16string_view text) {
    const std::optional<RFValue> answer = ShrParseAnswer(text, instance.columns->columns[size_t(column)].type);
    return answer ? std::optional(answer->view().asText()) : std::nullopt;
}

bool isBlock(RFInstance& instance, const Cells& cells, RFPasteTarget target) {
    const int column = instance.columns->currentColumn;
    if (cells.size() == 1 && cells[0].size() == 1 && answerIn(instance, column, cells[0][0]))
        return true;
    const bool hasColumns = std::ranges::any_of(cells, [](const auto& line) { return line.size() > 1; });
    const bool isText = rfIsText(instance.columns->columns[size_t(column)].type);
    switch (target) {
    case RFPasteTarget::line: // of a form takes an address as a whole
        return hasColumns || (cells.size() > 1 && (!isText || rfIsList(instance)));
    case RFPasteTarget::lines:
        return hasColumns && rfIsGrid(instance.presentation) && !instance.columns->typed;
    case RFPasteTarget::cell:
        break;
    }
    return true;
}

// Where a block goes: all of it, or when a value is refused, nothing.
class Pasting {
public:
    // From the upper left corner of the selected cells on, or from the current item.
    explicit Pasting(RFRowframeCtrl& control)
        : m_report(*control.instance().rowframe), m_instance(control.instance()), m_table(*m_instance.columns),
          m_addsRows(control.buttonFor(RFButtonAction::appendRow)) {
        const std::vector<RFCellRange>& selected = rfRendererOf(m_instance).marks.cells;
        const bool isSelected = !selected.empty() && selected.back().objects.front();
        const int row = isSelected ? selected.back().firstRow() : m_table.currentRow;
        const RFGob* corner = isSelected ? selected.back().objects.front().get() : rfCurrentObject(m_report);
        findFields(row, *corner);
        for (int below = row; below < m_report.RowCount(); ++below)
            if (rfTreeIsRowShown(m_instance, below))
                m_rows.push_back(m_table.primary.row(below).id);
    }

    bool hasRoomFor(const Cells& cells) const {
        // Of a card the next one is out of sight: nobody would see where the second line went.
        const bool isCard = !rfIsList(m_instance) && m_instance.view.firstRow == m_instance.view.lastRow;
        const size_t across = std::ranges::max(cells, {}, &std::vector<std::u16string>::size).size();
        const size_t down = isCard ? 1 : m_addsRows ? cells.size() : m_rows.size();
        return across <= m_fields.size() && cells.size() <= down;
    }

    // False when one of them is refused, which is told.
    bool run(const Cells& cells, std::u16string_view refusal) {
        const RFCurrentItem start = rfCurrentItem(m_report);
        const bool wasQuiet = std::exchange(m_instance.isQuiet, true); // one message tells all
        m_instance.lastMessage.clear();
        RFUserChanges& changes = m_instance.states.of<RFUserChanges>();
        changes.beginBlock();
        size_t line = 0;
        while (line < cells.size() && reachRow(line) && fillLine(m_rows[line], cells[line]))
            ++line;
        const std::u16string reason = m_instance.lastMessage;
        if (changes.endBlock() && line < cells.size()) {
            changes.takeBackLast(m_instance);
            changes.forgetTakenBack();
        }
        rfGoToItem(m_report, start);
        m_instance.isQuiet = wasQuiet;
        m_instance.stopIfEnded();
        if (line < cells.size())
            rfShowMessage(m_instance,
                          (reason.empty() ? u"" : reason + u"\n\n") + rfFormatMessage(refusal, {int(line) + 1}));
        return line == cells.size();
    }

private:
    // Those that stand beside the corner. In a form others stand above and below.
    void findFields(int row, const RFGob& corner) {
        const std::vector<RFObjectRef> all = rfFieldsAcross(m_instance, row);
        const RFRowPass pass(m_table);
        const CVRect place = rfDefinedRect(m_instance, corner, row);
        const auto isBeside = [&](const RFObjectRef& field) {
            const CVRect other = rfDefinedRect(m_instance, *field.get(), row);
            return rfIsGrid(m_instance.presentation) || (other.top < place.bottom && place.top < other.bottom);
        };
        const auto first = std::ranges::find(all, &corner, &RFObjectRef::get);
        std::copy_if(first, all.end(), std::back_inserter(m_fields), isBeside);
    }

    // False when the host has none.
    bool reachRow(size_t line) {
        if (line < m_rows.size())
            return true;
        const int row = m_report.InsertRow(0);
        m_instance.stopIfEnded();
        if (row <= 0)
            return false;
        m_rows.push_back(m_table.primary.row(row - 1).id);
        m_instance.states.of<RFUserChanges>().noteNewRow(m_rows.back());
        return true;
    }

    bool fillLine(int32_t rowId, const std::vector<std::u16string>& texts) {
        for (size_t place = 0; place < texts.size(); ++place)
            if (!fill(rowId, m_fields[place], texts[place]))
                return false;
        return true;
    }

    // Computed and protected items stay as they are. False when the text is refused.
    bool fill(int32_t rowId, const RFObjectRef& field, std::u16string_view text) {
        const int index = m_table.primary.FindRowById(rowId); // an accepted value may have moved it
        if (index < 0 || !field || field.get()->kind != RFObjectKind::column)
            return true;
        const auto* column = static_cast<const RFColumnGob*>(field.get());
        const std::vector<const RFColumnGob*> open = rfOpenColumns(m_report, index + 1);
        if (std::ranges::find(open, column) == open.end())
            return true;
        const RFCurrentItem item{index + 1, column->column, column};
        rfGoToItem(m_report, item);
        m_instance.stopIfEnded();
        if (rfCurrentItem(m_report) != item)
            return false; // the host keeps the row
        if (!isKnownToList(*column, index, text)) {
            rfShowMessage(m_instance, rfLoadMessage(RFMessage::notInList, text));
            return false;
        }
        rfTypeText(m_report, answerIn(m_instance, column->column, text).value_or(std::u16string(text)));
        return rfAcceptText(m_report);
    }

    // Where nothing can be typed there is no other word than those of the list.
    bool isKnownToList(const RFColumnGob& column, int row, std::u16string_view text) const {
        const RFEditControl& control = column.edit.control();
        return (!control.isList && !control.listsReport) || column.edit.has(RFEditOption::allowEdit) || text.empty() ||
               rfWordForCode(m_instance, column, row, text) || rfCodeForWord(m_instance, column, row, text);
    }

    RFRowframe& m_report;
    RFInstance& m_instance;
    RFColumnTable& m_table;
    std::vector<RFObjectRef> m_fields; // from left to right
    std::vector<int32_t> m_rows;       // by their ids
    const bool m_addsRows;
};

// Several marked cells are filled as often as the block goes into them.
void fillMarks(RFInstance& instance, Cells& cells) {
    const std::vector<RFCellRange>& marked = rfRendererOf(instance).marks.cells;
    if (marked.empty())
        return;
    const size_t down = rfRowsOfCells(instance, marked.back()).size(), across = marked.back().objects.size();
    const size_t width = cells.front().size(), height = cells.size();
    const bool isBlock = std::ranges::all_of(cells, [&](const auto& line) { return line.size() == width; });
    if (!isBlock || down % height != 0 || across % width != 0)
        return;
    for (std::vector<std::u16string>& line : cells)
        for (size_t place = width; place < across; ++place)
            line.push_back(line[place - width]);
    for (size_t line = height; line < down; ++line)
        cells.push_back(cells[line - height]);
}

} // namespace

bool rfPasteCells(RFRowframeCtrl& control, std::u16string_view text, RFPasteTarget target) {
    RFInstance& instance = control.instance();
    RFRowframe& report = *instance.rowframe;
    if (text.empty() || instance.isQueryMode || instance.units.isPreview || report.settings.isReadOnly ||
        !rfFormHabits(instance).cellsArePasted() || !rfCurrentObject(report))
        return false;
    Cells cells = cellsIn(std::u16string(text));
    if (!isBlock(instance, cells, target))
        return false;
    if (!rfAcceptText(report))
        return true;
    Pasting pasting(control);
    fillMarks(instance, cells);
    rfClearCellSelection(instance);
    if (pasting.hasRoomFor(cells)) {
        pasting.run(cells, u"Line %d of the copied cells is refused. Nothing was pasted.");
    } else {
        const size_t across = std::ranges::max(cells, {}, &std::vector<std::u16string>::size).size();
        rfShowMessage(instance, rfFormatMessage(u"The copied cells, %d down and %d across, have no room from here on.",
                                                {int(cells.size()), int(across)}));
    }
    return true;
}

bool rfEraseCells(RFRowframeCtrl& control) {
    RFInstance& instance = control.instance();
    const std::vector<RFCellRange> marked = control.marks().cells;
    if (marked.empty() || instance.isQueryMode || instance.units.isPreview || !rfCurrentObject(*instance.rowframe) ||
        instance.rowframe->settings.isReadOnly || !rfFormHabits(instance).markedCellsAreErased())
        return false;
    for (const RFCellRange& range : marked) {
        rfSetCellSelection(instance, {range});
        const size_t rows = rfRowsOfCells(instance, range).size();
        if (!Pasting(control).run(Cells(rows, std::vector<std::u16string>(range.objects.size())),
                                  u"Line %d of the marked cells cannot be empty. Nothing was erased."))
            break;
    }
    rfSetCellSelection(instance, marked);
    return true;
}
