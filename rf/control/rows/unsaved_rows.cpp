/*
 * Keeps the refusals of a save by row id and turns them into a title, a note at the editor and
 * coloured bars. The answer to a save first clears outdated refusals, then adds the new ones, and
 * the messages are made from what is left. A refusal holds only while the row's change count is
 * the one noted with it, so a further edit ends it without touching the map. Painting and the
 * decision before the next save ask the same test.
 */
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
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>

namespace {

constexpr CVColor kRefusedColor = cvRgb(0xC4, 0x2B, 0x1C);

// Databases end their sentences with a line break and the statement. What is said here may go on in the next line.
std::u16string inOneLine(const std::u16string& text, bool quotesServer) {
    // Without a line break find_first_of gives npos, and substr keeps the whole text.
    if (quotesServer)
        return text.substr(0, text.find_first_of(u"\r\n"));
    std::u16string line = text;
    // Dropping the carriage returns first makes "a\r\nb" into "a b", with a single space.
    std::erase(line, u'\r');
    std::ranges::replace(line, u'\n', u' ');
    return line;
}

} // namespace

// A row whose deletion was refused is first put back, so its index and change count come from the
// primary buffer and not from the deleted one. Nothing is noted when there is no description of
// what was refused or the row cannot be found.
void RFUnsavedRows::note(RFInstance& instance, RFRefusedRow refused) {
    const RFDataBuffer& rows = instance.columns->buffer(refused.buffer);
    const std::u16string what = rfWhatIsRefused(instance, refused);
    if (what.empty())
        return;
    const bool isBack = refused.buffer == RFBufferKind::deleted;
    if (isBack)
        rfTakeBackDeletion(*instance.report, refused.id);
    const int index = isBack ? instance.columns->primary.FindRowById(refused.id) : rows.FindRowById(refused.id);
    if (index < 0)
        return;
    const std::u16string text = what + u": " + inOneLine(refused.reason, refused.quotesServer);
    const int32_t id = refused.id, changes = (isBack ? instance.columns->primary : rows).row(index).changes;
    // The reason is already known, so the earlier text stays. Only the change count is renewed,
    // which makes isRefused() true again after an edit.
    if (const auto told = m_refused.find(id); refused.wasTold && told != m_refused.end()) {
        told->second.changes = changes;
        return;
    }
    m_refused[id] = {std::move(refused), changes, text};
}

void RFUnsavedRows::hear(RFRowframeCtrl& control, const RFWindowSaved& answer) {
    RFInstance& instance = control.instance();
    // Refusals the answer marks as already told must survive this step, even if the row was edited
    // since, because note() takes their text from here.
    std::erase_if(m_refused, [&](const auto& each) { // of deletions nothing is left to save
        const auto isSame = [&](const RFRefusedRow& row) { return row.wasTold && row.id == each.first; };
        return each.second.row.buffer == RFBufferKind::deleted ||
               (!isRefused(instance, instance.columns->primary.FindRowById(each.first)) &&
                std::ranges::none_of(answer.refused, isSame));
    });
    const int current = instance.columns->currentRow;
    // The reason is posted below, so tellReason() must not repeat it for the row the user is on.
    m_told = instance.columns->primary.isRow(current) ? instance.columns->primary.row(current).id : 0;
    for (const RFRefusedRow& refused : answer.refused)
        note(instance, refused);
    instance.stopIfEnded();
    m_failure = answer.failure.empty() ? u"" : u"Nothing is saved: " + inOneLine(answer.failure, true);
    const std::u16string text = summary(instance);
    control.showInTitle(text);
    control.window()->invalidateAll();
    if (text.empty())
        return control.accessible().say(u"Saved");
    control.post(
        [text](RFRowframeCtrl& later) { // a row that has come back takes the keys, and notes go when these move
            later.editor().followIfDue();
            later.editor().explain(text);
        });
}

// A failure of the whole save goes before the reasons of single rows. The text is empty when
// neither exists, which hear() takes as success.
std::u16string RFUnsavedRows::summary(const RFInstance& instance) const {
    if (!m_failure.empty() || m_refused.empty())
        return m_failure;
    const auto isAbove = [&](const auto& a, const auto& b) {
        const RFDataBuffer& rows = instance.columns->primary;
        // A row that is not found has a negative index, which becomes a huge unsigned number.
        return unsigned(rows.FindRowById(a.first)) < unsigned(rows.FindRowById(b.first)); // hidden rows come last
    };
    const std::u16string& first = std::ranges::min_element(m_refused, isAbove)->second.text;
    // The count includes the row whose reason is given.
    return m_refused.size() == 1 ? first
                                 : first + rfFormatMessage(u" %ld rows are not saved.", {int(m_refused.size())});
}

void RFUnsavedRows::tellReason(RFRowframeCtrl& control) {
    const RFInstance& instance = control.instance();
    const int row = instance.columns->currentRow;
    const int32_t id = instance.columns->primary.isRow(row) ? instance.columns->primary.row(row).id : 0;
    // The id is exchanged even when nothing is told. Coming to rows 7, 7, 9 and 7 therefore tells
    // the reason of 7 at the first and the last visit, but not at the second.
    if (std::exchange(m_told, id) == id || !isRefused(instance, row))
        return;
    // The text is copied, since the entry may be gone when the posted call runs.
    control.post([text = m_refused.at(id).text](RFRowframeCtrl& later) {
        later.editor().explain(text); // once the click is over that has led there
    });
}

bool RFUnsavedRows::isRefused(const RFInstance& instance, int row) const {
    const RFDataBuffer& rows = instance.columns->primary;
    const auto refused = rows.isRow(row) ? m_refused.find(rows.row(row).id) : m_refused.end();
    // A row whose deletion was refused may have no changes of its own, so it counts without being
    // unsaved.
    return refused != m_refused.end() && refused->second.changes == rows.row(row).changes &&
           (rows.row(row).isUnsaved() || refused->second.row.buffer == RFBufferKind::deleted);
}

// The result is all or nothing: one modified row that is not refused, or one deletion still
// waiting, makes it empty. Otherwise the rows come in their order on the screen.
std::vector<RFRefusedRow> RFUnsavedRows::undecided(const RFInstance& instance) {
    std::vector<RFRefusedRow> refused;
    const RFDataBuffer& rows = instance.columns->primary;
    const RFRowLedger& ledger = instance.columns->rows().ledger;
    for (int index = 0; index < rows.rowCount(); ++index) {
        if (!rows.row(index).isModified())
            continue;
        if (!isRefused(instance, index))
            return {};
        const RFRefusedRow& row = m_refused.at(rows.row(index).id).row;
        // What others have made of the rest of the row is shown by now, and that was all.
        if (row.kind == ShrFailureKind::conflict && !row.isGone && !ledger.isRefused(rows.row(index)))
            return {};
        refused.push_back(row);
    }
    if (refused.empty() || instance.columns->deleted.rowCount() > 0)
        return {};
    // The box tells the reason of this row, so tellReason() stays silent if it is the current one.
    m_told = refused.front().id;
    return refused;
}

// The strip is at the left edge and as high as the view. It is also empty for a report without a
// table to update, where changes are never saved.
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
    // This may be null, and changed rows then have the accent colour.
    const RFUnsavedRows* const known = instance.states.find<RFUnsavedRows>();
    const RFView& view = instance.view;
    for (int index = std::max(0, view.firstRow); index <= view.lastRow; ++index) {
        const bool isRefused = known && known->isRefused(instance, index);
        if (!instance.columns->primary.isRow(index) ||
            !(isRefused || instance.columns->primary.row(index).isModified()))
            continue;
        const std::optional<CVRect> place = rfInstanceGetRowRect(instance, index);
        if (!place)
            continue;
        // One pixel is left free above and below, so the bars of adjoining rows stay apart: rows
        // at 20 to 40 and 40 to 60 get bars at 21 to 39 and 41 to 59. When nothing could be saved,
        // each changed row has the warning colour.
        device.fillRect({marks.left, place->top + 1, marks.right, place->bottom - 1},
                        isRefused || (known && known->isNothingSaved()) ? kRefusedColor : GetSysColor(CVLook::kAccent));
    }
}
