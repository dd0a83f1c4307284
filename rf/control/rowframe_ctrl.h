// The controller of a report's window. It handles input of users and messages of hosts, and the engine asks it through
// the report's renderer to repaint. A data store has a controller without a window. Typing happens in edit/, clicking
// and dragging in mouse/, moving about in scroll/. Functions that fire events throw RFInvalidObjectException when the
// host has destroyed the report.
#pragma once

#include "include/rowframe.h"
#include "platform/windows/window.h"
#include "rf/control/handles.h"
#include "rf/control/letter_pace.h"
#include "rf/control/rows/offered_row.h"
#include "rf/control/scroll/scroll_service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/user_changes.h"

#include <functional>
#include <optional>

class RF3DPageView;
class RFButtonGob;
class RFHostedItems;
class RFInPlaceEditor;
class RFMouse;
class RFRowframeAccessible;

enum class RFButtonAction : int32_t;
enum class RFViewPosition { across, secondAcross, split, down };
enum class RFKeyResult {
    unused, // the windows around may want it
    used,
    stopped, // by the host, at the last tab stop, or by choosing a radio button
};

class RFRowframeCtrl final : public RFReportView, public RFMessageTarget, private CVWindowOwner {
public:
    // The style is made of the RF_... window styles that hosts use.
    RFRowframeCtrl(RFInstance& instance, uint32_t style, std::u16string_view title, CVSize size, uint32_t parent,
                   uint32_t formerHandle = 0);
    ~RFRowframeCtrl() override;
    void end(); // removes the window and its handle

    // Call this after the window has a handle. Prepares the report, and shows it if the style includes that.
    void OnCreate(uint32_t extendedStyle, CVPoint corner, CVSize size);
    uint32_t extendedStyle() const { return m_extendedStyle; }

    bool hasReport() const { return !m_instance.hasEnded(); }
    RFInstance& instance() const { return m_instance; }
    RFMarks& marks() const { return rfRendererOf(m_instance).marks; }
    RFScrollService& scrolling() { return m_scrolling; }
    RFOfferedRow& offeredRow() { return m_offeredRow; }
    // A data store has none of these four.
    CVWindow* window() const { return m_window.get(); }
    RFInPlaceEditor& editor() const { return *m_editor; }
    RFMouse& mouse() const { return *m_mouse; }
    RFHostedItems& hosted() const { return *m_hosted; }
    RFRowframeAccessible& accessible() const { return *m_accessible; }
    RF3DPageView* pageView(); // none while the report is shown flat
    uint32_t parent() const { return m_parent; }
    void setParent(uint32_t parent) { m_parent = parent; }  // of a data store, which ends with it
    const std::u16string& title() const { return m_title; } // as the host gave it
    void showInTitle(std::u16string_view text);             // before it; empty: nothing more
    uint32_t style() const { return m_style; }
    void SetControlStyle(uint32_t style);
    // Whether rows are being processed or the report is laid out for paper, so that input must wait.
    bool isBusy() const;
    bool canShow() const; // also while a retrieve lets the view follow its rows
    // Updates the layout, the rows in view and the limits of scrolling. To be called before they are used.
    void bringUpToDate();
    void widenToForm(); // a window that got no size from the host, before it is shown first
    void setViewPosition(RFViewPosition which, int32_t pixels);
    // Calls the function after the present event, if the report still exists.
    void post(std::function<void(RFRowframeCtrl&)> work) const;

    // For the engine
    void Invalidate(const CVRect& area, bool erases) override;
    void invalidateAll(bool erases) override;
    void Update() override;
    void invalidateLater(const CVRect& area, std::chrono::milliseconds delay) override;
    void ShowCurrentRow() override;
    void scrollToCurrentItem() override;
    void editorChanged() override;
    void finishComposing() override;
    void finishWriting() override;

    // For other windows
    int64_t WindowProc(uint32_t message, int64_t first, int64_t second) override;
    CVParent asParent() const override { return m_window ? m_window->asParent() : CVParent(); }
    void tellParent(uint32_t message, int64_t first, int64_t second = 0) const;

    // Painting (control_painting.cpp). False for an invalid canvas.
    bool paintForHost(const RFCanvas* canvas, std::optional<CVRect> area = {});
    CVPicture parentBackground() const; // as the parent paints it; none without a parent
    void SetTransparency(int percent);
    void OnSetRedraw(bool isOn);

    // What happens to the window
    void OnSize(CVSize size, int kind);
    void OnMove();
    void OnTimer();
    void onFocus(bool hasFocus);
    void onMouseActivate(const CVParent& hadFocus) const;
    void takeFocus();

    // Keys and wheel (control_input.cpp)
    struct KeyMove {
        CVKey key;
        RFNavigation alone, withControl;
        // When the current row has no mark: how the view scrolls, and by how many rows a screen reader moves on
        CVScrollStep step;
        int rowsRead;
    };
    RFKeyResult OnKeyDown(CVKey key, CVHeldKeys held);
    bool offerKeyToHost(CVKey key, CVHeldKeys held); // true when the host takes it
    void spareHostNextKey(bool spares) { m_sparesHostNextKey = spares; }
    RFKeyResult steer(CVKey key, CVHeldKeys held); // once the host has let the key pass
    // Scrolls to the current item before a key acts on it. False when it was in view.
    bool bringPlaceBack(const CVKeyStroke& stroke);
    bool OnChar(std::u16string_view text); // true when an editor or a mnemonic took it
    // Used when it is a mnemonic, or else the key's Latin letter is one.
    RFKeyResult OnSysChar(char16_t character, CVKey key = CVKey::none);
    bool pressShortcut(const CVKeyStroke& stroke); // the same for an editor, whose report may end
    // Whether the cursor is in a text of several lines, in an item, a blob or a letter. Arrow and page keys then belong
    // to the text.
    bool isInsideText() const;
    char16_t systemKey() const { return m_systemKey; }
    bool takeBackChange();  // undo of the last unsaved change; false where that means nothing
    bool makeChangeAgain(); // redo
    RFUserChanges& changes() const { return m_instance.states.of<RFUserChanges>(); }
    void onWheel(int angle, CVHeldKeys held);
    void zoomBy(int percent);

    // Check boxes, radio buttons and mnemonics (choices.cpp). True when the current item was offered a new value.
    bool choose(int choice);
    bool eraseChoice(); // of a box or button. False when the item may not be null
    bool stepRadioButtons(int direction);
    bool chooseByLetters(std::u16string_view typed); // false when the current item has no radio buttons
    int chosenRadioButton() const;                   // of the current item; -1: none
    bool ActivateMnemonic(char16_t character);

    // The row counts from 0 (button_actions.cpp). Gives the host's last answer.
    int64_t PerformButtonAction(const RFButtonGob& button, int row);
    bool mayRepeat(const RFButtonGob& button) const; // by the second half of a double click
    // The first button with this action. Null in query mode and in previews.
    const RFButtonGob* buttonFor(RFButtonAction action) const;
    bool pressButtonFor(RFButtonAction action); // by a key; false when there is none

private:
    bool prepareToPaint() override;
    void paint(CVPictureDevice& device, const CVRegion& area) override;
    void takeChoice(std::u16string_view word, const std::u16string& value);
    bool mayClose() const override { return m_instance.hasEnded() || !m_instance.printJob; }
    void resized() override;
    void moved() override;
    void displaced() override;
    void parentEnded() override;
    void focusChanged(bool hasFocus) override;
    void activatedByMouse(const CVParent& hadFocus) override { onMouseActivate(hadFocus); }
    void prepareForInput() override;
    bool keyPressed(const CVKeyStroke& stroke) override;
    bool mouseUsed(const CVMouseEvent& event) override;
    void pointerLeft() override;
    void scrolled(CVBar bar, CVScrollStep step, int32_t position) override;
    void thumbHeld(CVBar bar, bool isHeld) override;
    void wheelTurned(int angle, CVHeldKeys held) override;
    void timerElapsed() override;
    void followView();
    bool isInEntry() const;

    void applyStyle();
    void sendEventsToParent();
    void startTimer();
    // Where the report's background is transparent, the device keeps its content.
    void Paint(CVPictureDevice& device, const CVRegion& area);
    void EraseBackground(CVDevice& device);
    void paintParentBackground(CVDevice& device) const;
    std::optional<RFKeyResult> closeListByKey(CVKey key);
    RFKeyResult NavigateByKey(CVKey key, CVHeldKeys held);
    RFKeyResult tabOn(bool isBack);
    bool scrollByKey(const KeyMove& move, CVKey key, CVHeldKeys held);
    void goByKey(const KeyMove& move, CVKey key, CVHeldKeys held);
    bool selectsRows() const { return (m_style & RF_SELECTS_CURRENT_ROW) != 0; }
    void goThroughCard(CVKey key, int direction);
    void readRow(int distance);
    bool pushFocusedButton();
    void tellButtons(char16_t key, std::span<const RFGob* const> buttons);
    void pressSpace();

    RFInstance& m_instance;
    uint32_t m_style;
    uint32_t m_extendedStyle = 0;
    uint32_t m_parent;
    const std::u16string m_title;
    bool m_hasUsualSize; // the host has given no size, and the window was not shown yet
    const std::unique_ptr<CVWindow> m_window;
    RFScrollService m_scrolling;
    RFOfferedRow m_offeredRow{*this};
    std::shared_ptr<RFRowframeAccessible> m_accessible; // destroyed after the editor, which reports changes to it
    std::unique_ptr<RFInPlaceEditor> m_editor;
    std::unique_ptr<RFMouse> m_mouse;
    std::unique_ptr<RF3DPageView> m_pageView;
    std::unique_ptr<RFHostedItems> m_hosted;

    std::u16string m_letters; // typed where buttons are chosen
    RFLetterPace m_letterPace;
    int m_transparency = 0;                // percent
    std::chrono::milliseconds m_waited{0}; // since objects that show the time were painted
    int m_wheelAngle = 0;                  // turned, but less than a notch
    char16_t m_systemKey = 0;              // while the host handles it
    bool m_sparesHostNextKey = false;
    bool m_isThumbHeld = false;
    bool m_isEnding = false;
};

bool rfIsCanvas(const RFCanvas*);       // checks a canvas that the host has passed
CVPicture rfPictureOf(const RFCanvas*); // a copy; empty for an invalid canvas
