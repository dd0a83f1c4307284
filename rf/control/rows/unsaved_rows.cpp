#include "rf/control/rows/unsaved_rows.h"

#include "platform/draw/device.h"
#include "platform/draw/look.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/data/refused_row.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/paint/window_colors.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

namespace {

constexpr CVColor kRefusedColor = cvRgb(0xC4, 0x2B, 0x1C);

// Databases end their sentences with a line break and the statement.
std::u16string firstLine(const std::u16string& text) {
    return text.substr(0, text.find_first_of(u"\r\n"));
}

} // namespace

void RFUnsavedRows::hear(RFRowframeCtrl& control, const RFWindowSaved& answer) {
    RFInstance& instance = control.instance();
    std::erase_if(m_refused, [&](const auto& each) {
        return !isRefused(instance, instance.columns->primary.FindRowById(each.first));
    });
    const int current = instance.columns->currentRow;
    m_told = instance.columns->primary.isRow(current) ? instance.columns->primary.row(current).id : 0;
    std::u16string text;
    for (const RFRefusedRow& refused : answer.refused) {
        const RFDataBuffer& rows = instance.columns->buffer(refused.buffer);
        const int index = rows.FindRowById(refused.id);
        if (text.empty())
            text = rfWhatIsRefused(instance, refused) + u": " + firstLine(refused.reason);
        if (refused.buffer == RFBufferKind::deleted && rows.isRow(index))
            rfTakeBackDeletion(*instance.report, refused.id);
        else if (rows.isRow(index))
            m_refused[refused.id] = {refused, rows.row(index).changes};
    }
    instance.stopIfEnded();
    if (!answer.failure.empty())
        text = u"Nothing is saved: " + firstLine(answer.failure);
    else if (answer.refused.size() > 1)
        text += rfFormatMessage(u" %ld rows are not saved.", {int(answer.refused.size())});
    control.window()->invalidateAll();
    if (text.empty())
        return control.accessible().say(u"Saved");
    control.post(
        [text](RFRowframeCtrl& later) { // a row that has come back takes the keys, and notes go when these move
            later.editor().followIfDue();
            later.editor().explain(text);
        });
}

void RFUnsavedRows::tellReason(RFRowframeCtrl& control) {
    const RFInstance& instance = control.instance();
    const int row = instance.columns->currentRow;
    const int32_t id = instance.columns->primary.isRow(row) ? instance.columns->primary.row(row).id : 0;
    if (std::exchange(m_told, id) == id || !isRefused(instance, row))
        return;
    control.post([text = u"Not saved: " + firstLine(m_refused.at(id).row.reason)](RFRowframeCtrl& later) {
        later.editor().explain(text); // once the click is over that has led there
    });
}

bool RFUnsavedRows::isRefused(const RFInstance& instance, int row) const {
    const RFDataBuffer& rows = instance.columns->primary;
    const auto refused = rows.isRow(row) ? m_refused.find(rows.row(row).id) : m_refused.end();
    return refused != m_refused.end() && refused->second.changes == rows.row(row).changes && rows.row(row).isUnsaved();
}

std::optional<RFRefusedRow> RFUnsavedRows::undecided(const RFInstance& instance) const {
    std::optional<RFRefusedRow> first;
    const RFDataBuffer& rows = instance.columns->primary;
    for (int index = 0; index < rows.rowCount(); ++index) {
        if (!rows.row(index).isModified())
            continue;
        if (!isRefused(instance, index))
            return std::nullopt;
        if (!first)
            first = m_refused.at(rows.row(index).id).row;
    }
    return instance.columns->deleted.rowCount() == 0 ? first : std::nullopt;
}

CVRect rfMarksOfUnsavedRows(const RFInstance& instance) {
    constexpr int kWidth = 3;
    if (!rfFormHabits(instance).unsavedRowsAreMarked() || instance.isQueryMode || instance.units.isPreview ||
        instance.report->rowOwner().table->updateTable.empty())
        return {};
    return {0, 0, rfZoomedMetric(instance, {kWidth, 0}).width, instance.view.height};
}

void rfPaintUnsavedRows(RFInstance& instance, CVDevice& device) {
    const CVRect marks = rfMarksOfUnsavedRows(instance);
    if (marks.isEmpty())
        return;
    const RFUnsavedRows* const known = instance.states.find<RFUnsavedRows>();
    const RFView& view = instance.view;
    for (int index = std::max(0, view.firstRow); index <= view.lastRow; ++index) {
        if (!instance.columns->primary.isRow(index) || !instance.columns->primary.row(index).isModified())
            continue;
        const std::optional<CVRect> place = rfInstanceGetRowRect(instance, index);
        if (!place)
            continue;
        const bool isRefused = known && known->isRefused(instance, index);
        device.fillRect({marks.left, place->top + 1, marks.right, place->bottom - 1},
                        isRefused ? kRefusedColor : GetSysColor(CVLook::kAccent));
    }
}
