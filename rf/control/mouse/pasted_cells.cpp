#include "platform/clipboard.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"

#include <algorithm>

namespace {

using Cells = std::vector<std::vector<std::u16string>>;

std::vector<std::u16string> split(std::u16string_view text, char16_t mark) {
    std::vector<std::u16string> parts;
    for (size_t end = 0; end != text.npos; text.remove_prefix(end == text.npos ? 0 : end + 1))
        parts.emplace_back(text.substr(0, end = text.find(mark)));
    return parts;
}

// As spreadsheets copy them: lines of values with tabs between them.
Cells cellsIn(std::u16string text) {
    std::erase(text, u'\r');
    text.erase(text.find_last_not_of(u'\n') + 1);
    Cells cells;
    for (const std::u16string& line : split(text, u'\n'))
        cells.push_back(split(line, u'\t'));
    return cells;
}

// False when it is refused.
bool fill(RFRowframe& report, int row, const RFObjectRef& field, std::u16string_view text) {
    if (!field || field.get()->kind != RFObjectKind::column)
        return true;
    const auto* column = static_cast<const RFColumnGob*>(field.get());
    const std::vector<const RFColumnGob*> open = rfOpenColumns(report, row);
    if (std::ranges::find(open, column) == open.end())
        return true;
    rfGoToItem(report, {row, column->column, column});
    report.instance.stopIfEnded();
    if (rfCurrentItem(report) != RFCurrentItem{row, column->column})
        return false; // the host keeps the row
    rfTypeText(report, text);
    return rfAcceptText(report);
}

} // namespace

bool rfPasteCells(RFInstance& instance, CVKey key, CVHeldKeys held) {
    const bool isPaste = !held.alt && held.control != held.shift && key == (held.control ? CVKey('V') : CVKey::insert);
    if (!isPaste || instance.isQueryMode || !instance.states.of<RFFormHabits>().areOn ||
        !rfCurrentObject(*instance.rowframe))
        return false;
    const Cells cells = cellsIn(cvClipboardText().value_or(u""));
    const size_t across = std::ranges::max(cells, {}, &std::vector<std::u16string>::size).size();
    // Elsewhere than in a grid, lines without tabs are a text.
    if (across < 2 && (cells.size() < 2 || !rfIsGrid(instance.presentation)))
        return false;

    RFRowframe& report = *instance.rowframe;
    if (!rfAcceptText(report))
        return true;
    const RFCurrentItem start = rfCurrentItem(report);
    const std::vector<RFObjectRef> fields = rfFieldsAcross(instance, start.row - 1);
    const size_t first = size_t(std::ranges::find(fields, rfCurrentObject(report), &RFObjectRef::get) - fields.begin());
    if (first + across > fields.size() || start.row - 1 + int(cells.size()) > report.RowCount()) {
        rfShowMessage(instance, rfFormatMessage(u"The copied cells, %d down and %d across, have no room from here on.",
                                                {int(cells.size()), int(across)}));
        return true;
    }
    for (size_t line = 0; line < cells.size(); ++line)
        for (size_t place = 0; place < cells[line].size(); ++place)
            if (!fill(report, start.row + int(line), fields[first + place], cells[line][place]))
                return true;
    rfGoToItem(report, start);
    return true;
}
