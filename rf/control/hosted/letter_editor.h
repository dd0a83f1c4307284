// Editing the text of a letter as in a word processor. It is the text of a band, so a change counts for the letters of
// all rows. Input fields show their names meanwhile. The text is stored in the definition when the user pauses, or when
// it is needed, because storing after each key would be slow with large pictures.
#pragma once

#include "platform/windows/editor.h"

#include <optional>

class RFBand;
class RFRowframeCtrl;
struct RFInstance;

class RFLetterEditor final : private CVEditorOwner {
public:
    explicit RFLetterEditor(RFRowframeCtrl& control);

    // False when there is no editable text at the point.
    bool press(CVPoint point);
    bool openNext(); // goes on to the next text: the letter itself, its header, its footer
    void follow();   // to be called after changes of the view, the current item or the text
    void close();
    void store();            // stores changes since the last call
    void tellDoubts() const; // once the letters are seen
    CVEditor* editor() const { return m_band ? m_editor.get() : nullptr; }

private:
    struct Place {
        CVRect seen;
        int32_t hidden = 0; // height of the text above
    };
    bool mayWrite() const;
    bool makeReady(); // accepts what was typed, and lays the letter out
    std::optional<Place> placeOf(const RFBand& band) const;
    bool open(RFBand& band, const Place& place, bool isOfFirstPage);
    std::u16string textIn(const std::u16string& ofBand) const; // the part of the band's text that is edited
    void tellWriter(bool isWriting);
    void noteChange(); // makes the change an undo step

    bool keyPressed(const CVKeyStroke& stroke) override;
    bool mouseUsed(const CVMouseEvent& event) override;
    void edited() override;
    void rested() override { store(); }

    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    std::unique_ptr<CVEditor> m_editor; // from its first use on
    RFBand* m_band = nullptr;           // the band whose text is edited
    bool m_isOfFirstPage = false;       // the header or footer has its own text for the first page, and that is edited
    int m_row = -1, m_height = 0;
    bool m_isAhead = false;           // the editor has changes that the band's text does not have yet
    std::u16string m_found, m_stored; // the band's text when the editor was opened, and as last stored
};
