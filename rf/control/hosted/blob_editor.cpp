// The editor of a blob of rich text. Every change goes into the row at once, so nothing is lost however it is left.
#include "platform/richtext/rtf.h"
#include "rf/control/actions.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/hosted/hosted_items.h"
#include "rf/control/mouse/mouse.h"
#include "rf/control/page_view_3d.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/hosted/objects/table_blob.h"
#include "runtime/text/text.h"

namespace {

// Depends on the row, whose background the editor shares, so follow() makes it anew each time it
// places the editor.
CVEditorLook lookOf(RFInstance& instance, const RFTableBlobGob& blob, int row) {
    const double pixelsPerInch = rfRichLook(instance).pixelsPerInch;
    return {.kind = CVEditorLook::Kind::rich,
            .font = CVFont({.height = cvFontHeightFromPoints(12, int(pixelsPerInch))}),
            .ground = rfDetailBandColor(instance, row),
            .isReadOnly = blob.editOptions.has(RFBlobEditOption::displayOnly),
            .hasVerticalBar = blob.editOptions.has(RFBlobEditOption::vScrollBar),
            .keepsWheel = rfFormHabits(instance).clicksEnterNotes(),
            .pixelsPerInch = pixelsPerInch};
}

} // namespace

// While a blob is open, m_written is its cell. When there is none, or its object no longer exists,
// the question goes to the editor of the letter.
bool RFHostedItems::isInsideText() const {
    return objectOf(m_written) ? m_visit.isInLines(textAtHand()) : m_letter.editor() != nullptr;
}

bool RFHostedItems::enterText() {
    if (!objectOf(m_written))
        return m_letter.openNext();
    rfGoToEndOfText(*m_editor, CVKey::end);
    m_visit.goIn();
    return true;
}

// Reads from m_editor, so it may be called only when a blob is open or by a call from the editor
// itself.
RFTextAtHand RFHostedItems::textAtHand() const {
    return {.room = RFTextAtHand::Room::lines,
            .text = m_editor->plainText(),
            .selected = m_editor->selection(),
            .showsLines = true,
            .isReadOnly = m_editor->look().isReadOnly,
            .isMeantOnArrival = rfFormHabits(m_instance).arrivalSelectsText()};
}

CVEditor* RFHostedItems::editor() {
    return objectOf(m_written) ? m_editor.get() : m_letter.editor();
}

void RFHostedItems::openEditor(const RFTableBlobGob& blob, int row) {
    const Cell cell = cellOf(blob, row);
    const std::optional<std::string> bytes = blob.bytesOf(m_instance, row);
    if (!bytes || !m_instance.states.of<RFHostSettings>().hasRichTextEditors)
        return;
    // Navigation counts rows from 1. It may also fail or run the host's events, hence the second
    // look at the cell and the row below.
    if (m_instance.columns->currentRow != row)
        m_control.scrolling().Navigate(RFNavigation::row, row + 1);
    if (!objectOf(cell) || m_instance.columns->currentRow != row || rfGoToItem(*m_instance.report, {row + 1, 0}) != 0)
        return;
    // Makes the in-place editor leave its item before the blob's editor opens. This can change the
    // report too, so the cell is looked up once more.
    m_control.editor().follow();
    if (!objectOf(cell))
        return;
    if (!m_editor)
        m_editor = std::make_unique<CVEditor>(static_cast<CVEditorOwner&>(*this), *m_control.window());
    m_editor->setLook(lookOf(m_instance, blob, row));
    // The state before the first change, which closeEditor() hands on and edited() uses to restore
    // the bytes.
    m_before = rfBlobBefore(m_instance, row, blob.column);
    // Both start alike, but m_loaded keeps the text as it was opened while m_stored follows each
    // change. The difference between them and the editor tells edited() what to do.
    m_stored = m_loaded = cvRtfOfFile(*bytes);
    m_editor->setText(m_loaded);
    m_editor->select({0, blob.editOptions.has(RFBlobEditOption::autoSelect) ? m_loaded.size() : 0});
    // From here on the editor counts as open for this cell, and follow() can give it its place.
    m_written = cell;
    m_visit.arrive();
    m_visit.goIn();
    follow();
}

// Opens the editor when the tab key comes to a rich text, as a click does.
void RFHostedItems::noticeArrival() {
    const bool canOpen = m_instance.view.hasFocus && !m_instance.units.isOnPaper() && !rfShows3DView(m_instance);
    const RFGob* object = canOpen ? m_control.scrolling().currentObject() : nullptr;
    const int row = m_instance.columns->currentRow;
    const bool isThere = !object || m_arrivedAt.is(object, row);
    // Remembered even when nothing is opened, so that leaving the blob and coming back counts as a
    // new arrival, but staying there does not open a closed editor again.
    m_arrivedAt = {m_control.marks().watch(object), row};
    if (isThere || object->kind != RFObjectKind::tableBlob ||
        static_cast<const RFTableBlobGob*>(object)->fileType != RFBlobFileType::rtf)
        return;
    // Opened by a posted call, after the work that led here has ended. By then the item may have
    // been left or the editor opened by a click, so both are checked again.
    m_control.post([at = m_arrivedAt](RFRowframeCtrl& control) {
        const RFHostedItems& items = control.hosted();
        const bool isOpen = at.is(items.objectOf(items.m_written), items.m_written.row);
        if (!isOpen && at.is(control.scrolling().currentObject(), control.instance().columns->currentRow))
            control.hosted().arriveAtBlob(static_cast<const RFTableBlobGob&>(*at.object.get()), at.row);
    });
}

// Selects the whole text, as in any other item: typing replaces it, and arrow keys move on.
void RFHostedItems::arriveAtBlob(const RFTableBlobGob& blob, int row) {
    ShowBlobControl(blob, row, 0);
    // The call above may have opened nothing, for instance when the host has no rich text editors.
    if (!objectOf(m_written) || !rfFormHabits(m_instance).arrivalSelectsText())
        return;
    m_editor->select({m_editor->plainText().size(), 0});
    // Opening has already gone into the text, as for a click. Arriving anew takes this back, so
    // that arrow keys lead on to the next item.
    m_visit.arrive();
}

void RFHostedItems::follow() {
    noticeArrival();
    m_letter.follow();
    // An open blob goes with current column 0, which openEditor() has set. The editor closes when
    // another item or row becomes current, the object is gone or the report is on paper.
    if (m_written.object && (!objectOf(m_written) || m_instance.columns->currentColumn != 0 ||
                             m_instance.columns->currentRow != m_written.row || m_instance.units.isOnPaper()))
        closeEditor();
    if (!m_editor)
        return;
    const CVRect rect = rectOf(m_written).value_or(CVRect());
    // At least one line high, so a blob of 10 pixels with a font of 16 gets an editor of 16, but
    // cut off where the area of the rows ends.
    const CVRect seen = CVRect{rect.left, rect.top, rect.right,
                               std::max(rect.bottom, rect.top + m_editor->look().font.metrics().height)}
                            .intersected(rfBandPlaces(m_instance).rows);
    // Without a place the rectangle has no width, so this also ends the method before
    // m_written.object is dereferenced below.
    if (seen.isEmpty())
        return m_editor->hide();
    m_editor->setLook(lookOf(m_instance, static_cast<const RFTableBlobGob&>(*m_written.object.get()), m_written.row));
    m_editor->show(seen);
}

void RFHostedItems::closeEditor() {
    // Emptied before anything else, so a second call on the way finds nothing to close.
    const Cell cell = std::exchange(m_written, {});
    if (!cell.object)
        return;
    m_editor->hide();
    rfNoteBlobChange(m_instance, std::move(m_before));
    // The host hears of it only after the current work has ended. The cell is copied, because
    // m_written is already empty by then.
    m_control.post([cell](RFRowframeCtrl& control) {
        const RFHostObject object(cell.object.get());
        control.instance().report->FireEvent(RFEventCode::dropDownClosed, {cell.row + 1, object.asArgument()});
    });
}

bool RFHostedItems::keyPressed(const CVKeyStroke& stroke) {
    // The answer true keeps the key from the editor, so nothing can be typed while the control is
    // busy.
    if (m_control.isBusy())
        return true;
    if (stroke.held.alt && !stroke.text.empty())
        return m_control.pressShortcut(stroke);
    const RFKeyMeaning meaning = m_visit.meaningOf(stroke, textAtHand());
    // A key that does not lead on stays with the editor: the answer is false, so that the editor
    // handles it itself, unless an action or the move to the end of the text has already used it.
    if (meaning != RFKeyMeaning::leadsOn) {
        if (meaning == RFKeyMeaning::lineBehind)
            enterText();
        if (rfActByKeyOfEditor(m_control, stroke))
            return true;
        m_visit.hear(stroke, textAtHand());
        if (meaning == RFKeyMeaning::endOfText)
            rfGoToEndOfText(*m_editor, stroke.key);
        return meaning == RFKeyMeaning::endOfText;
    }
    rfWithoutExceptions([&] {
        // The editor closes first, so that the control handles the key as if no blob were open.
        // Esc does nothing more than close it.
        closeEditor();
        if (stroke.key != CVKey::escape)
            m_control.OnKeyDown(stroke.key, stroke.held);
    });
    return true;
}

// The host gets an event for each click, and may refuse it.
bool RFHostedItems::mouseUsed(const CVMouseEvent& event) {
    bool isTaken = true;
    if (m_control.isBusy())
        return true;
    rfWithoutExceptions([&] {
        // Moves are never refused, whatever the answer. An event also counts as taken when the
        // editor was closed while it was handled; if the call throws, isTaken stays true.
        const bool isRefused = m_control.mouse().take(event, true) != 0 && event.action != CVMouseAction::moved;
        isTaken = isRefused || !objectOf(m_written);
    });
    return isTaken;
}

// When everything is undone, the row gets exactly the bytes that it had, not the editor's spelling of them.
void RFHostedItems::edited() {
    const RFGob* object = m_control.hasReport() ? objectOf(m_written) : nullptr;
    // Without a new text there is nothing to store, which also ends calls that come after the text
    // was already taken over.
    if (!object || m_editor->text() == m_stored)
        return;
    rfWithoutExceptions([&] {
        const RFHostObject told(object);
        const int row = m_written.row;
        // Set before the row changes and the host gets its event, so that a call from there finds
        // no difference and does not store the text twice.
        m_stored = m_editor->text();
        const auto& blob = static_cast<const RFBlobGob&>(*object);
        // If the text goes from A to B, the row gets B as UTF-8; if undo brings back A, which
        // equals m_loaded, the row gets its former bytes.
        m_stored == m_loaded ? blob.putBack(m_instance, row, *m_before.blobBefore)
                             : blob.change(m_instance, row, ShrToUtf8(m_stored));
        m_control.editorChanged();
        m_instance.report->FireEvent(RFEventCode::richTextChanged, {row + 1, told.asArgument()});
    });
}
