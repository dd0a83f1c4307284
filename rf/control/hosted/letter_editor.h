// People write in a letter as in a word processor: what they change is the text of a band, so it counts for the letters
// of all rows. Input fields show their names meanwhile. What is written goes into the definition in the next pause, or
// when somebody asks for it: with a large picture each letter would have to wait for it.
#pragma once

#include "platform/windows/editor.h"

#include <optional>

class RFBand;
class RFRowframeCtrl;
struct RFInstance;

class RFLetterEditor final : private CVEditorOwner {
public:
    explicit RFLetterEditor(RFRowframeCtrl& control);

    // False where no text is that may be changed.
    bool press(CVPoint point);
    bool openNext(); // of the letter itself, its header and its footer
    void follow();   // the view, the current item or the text may be others now
    void close();
    void store(); // what was written since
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
    std::u16string textIn(const std::u16string& ofBand) const; // that is written
    void tellWriter(bool isWriting);
    void noteChange(); // to be taken back, also once the letter was left

    bool keyPressed(const CVKeyStroke& stroke) override;
    bool mouseUsed(const CVMouseEvent& event) override;
    void edited() override;
    void rested() override { store(); }

    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    std::unique_ptr<CVEditor> m_editor; // from its first use on
    RFBand* m_band = nullptr;           // whose text is written
    bool m_isOfFirstPage = false;       // the one that a header or footer has for that alone
    int m_row = -1, m_height = 0;
    bool m_isAhead = false;           // of the band
    std::u16string m_found, m_stored; // the text as it was, and as the band has it
};
