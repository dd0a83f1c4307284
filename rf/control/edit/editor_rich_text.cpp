// What the editor does for a column of rich text, whose item is the RTF and not the letters that are seen.
#include "platform/richtext/rtf.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

namespace {

enum TooLongAnswer { kTellUser = 0, kUndo = 1, kTellUserToo = 2 };

} // namespace

// A text that is too long for its column stays typed, and is refused when it is to be accepted.
void RFInPlaceEditor::announceRichEdit(size_t sizeBefore) {
    const Item item = m_item;
    const int row = m_instance.columns->currentRow + 1;
    const RFHostObject object(&column());
    const int64_t length = m_instance.columns->columns[size_t(column().column)].length;
    const int64_t room = column().limit > 0 && column().limit < length ? column().limit : length - 1;
    const auto size = int64_t(m_text.size());
    m_instance.report->FireEvent(RFEventCode::richTextChanged, {row, object.asArgument()});
    if (room < 1 || size <= room || size <= int64_t(sizeBefore) || !staysAt(item))
        return;
    const std::u16string plain = cvReadRtf(m_text).plainText();
    const int answer = m_instance.report->FireEvent(RFEventCode::richTextRequest,
                                                    {row, object.asArgument(), std::u16string_view(plain)});
    // Later, because the edit field is still processing its change.
    m_control.post([=](RFRowframeCtrl& control) {
        if (answer == kUndo && control.editor().staysAt(item))
            control.editor().run(CVEditCommand::undo);
        else if (answer == kTellUser || answer == kTellUserToo)
            rfShowMessage(control.instance(), rfLoadMessage(RFMessage::richTextTooLong, size, room));
    });
}

void RFInPlaceEditor::announceRichLeaving(bool atOnce) {
    if (!hasItem() || m_plan.look.kind != CVEditorLook::Kind::rich)
        return;
    const auto announce = [item = m_item](RFRowframeCtrl& control) {
        const RFHostObject object(item.object.get());
        const int row = control.instance().columns->primary.FindRowById(item.rowId) + 1;
        control.instance().report->FireEvent(RFEventCode::dropDownClosed, {row, object.asArgument()});
    };
    if (atOnce)
        announce(m_control);
    else
        m_control.post(announce);
}
