// Input for editable objects that are no columns: ink pictures, blobs of rich text, letters and hosted controls. Rows
// count from 0. Functions that fire events or call controls throw RFInvalidObjectException when the report was
// destroyed.
#pragma once

#include "rf/control/edit/text_visit.h"
#include "rf/control/hosted/letter_editor.h"
#include "rf/engine/render/marks.h"
#include "rf/engine/render/paint/marks/letter_bars.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/hosted/ink/ink.h"

class RFInkPicGob;
class RFRowframeCtrl;
class RFTableBlobGob;
struct RFInstance;

class RFHostedItems final : private CVEditorOwner {
public:
    explicit RFHostedItems(RFRowframeCtrl& control);

    // To be called before the report handles the event. True when it was used here.
    bool takeMouse(const CVMouseEvent& event);
    bool takeKey(const CVKeyStroke& stroke);
    // Handles a press or double click that the host has not refused. True when it was used.
    bool press(const RFObjectInRow& target, const CVMouseEvent& event);
    void ShowBlobControl(const RFTableBlobGob& blob, int row, int verb);
    void useLetterTool(RFLetterTool);
    void finishWriting() { m_letter.store(); }
    void tellLetterDoubts() const { m_letter.tellDoubts(); }
    bool enterText();          // puts the cursor at the end of a blob, or opens the next part of a letter
    void follow();             // to be called after changes of the rows, the view or the current item
    void liftPen();            // ends the stroke and keeps it
    CVEditor* editor();        // of a blob of rich text or of a letter, while it is open
    bool isInsideText() const; // see RFRowframeCtrl::isInsideText

private:
    // An object in a row, as long as the rows stay where they are.
    struct Cell {
        RFObjectRef object = {};
        int row = 0;
        uint32_t rowChanges = 0;
    };
    Cell cellOf(const RFGob& object, int row) const;
    RFGob* objectOf(const Cell& cell) const;
    std::optional<CVRect> rectOf(const Cell& cell) const;
    bool mayEdit(const RFGob& object, int row) const;

    // Ink (ink_input.cpp)
    bool lowerPen(RFInkPicGob& picture, int row, const CVMouseEvent& event);
    void movePen(const CVMouseEvent& event);
    bool clearInk();
    void changeInk(const RFInkPicGob& picture, int row, const std::string& bytes);

    // Rich text (blob_editor.cpp)
    void noticeArrival();
    void arriveAtBlob(const RFTableBlobGob& blob, int row);
    void openEditor(const RFTableBlobGob& blob, int row);
    void closeEditor();
    RFTextAtHand textAtHand() const;
    bool keyPressed(const CVKeyStroke& stroke) override;
    bool mouseUsed(const CVMouseEvent& event) override;
    void edited() override;

    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    RFLetterEditor m_letter;

    Cell m_drawnOn;
    RFInk m_ink;
    std::optional<RFInkPoint> m_lastPoint;
    bool m_isInkChanged = false, m_isErasing = false;

    Cell m_written;
    RFTextVisit m_visit;
    RFObjectInRow m_arrivedAt;          // the object that had the keyboard focus last
    std::unique_ptr<CVEditor> m_editor; // from its first use on
    std::u16string m_loaded, m_stored;  // the text as it came, and as the row has it
    RFItemChange m_before;              // the row's blob when the editor was opened, for undo
};

// See rfOleDeactivate.
bool rfDeactivateControl(RFRowframeCtrl&, bool isRetry, uint32_t windowToClose);
