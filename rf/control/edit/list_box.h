// A list of plain texts that pops up over a report.
#pragma once

#include "platform/desktop/timer.h"
#include "platform/draw/text/font.h"
#include "rf/control/edit/choice_list.h"
#include "rf/control/handles.h"
#include "rf/engine/rows/store/code_table.h"

class RFListBoxCtrl final : public RFChoiceList, public RFMessageTarget, private CVWindowOwner {
public:
    struct Look {
        CVFont font;
        CVColor text, ground, chosenText, chosenGround;
        bool isRightToLeft = false, isSorted = false, hasBar = false;
        bool staysOpen = false; // after a click
    };
    // A user has picked an entry with the mouse. It may destroy the list.
    using Picked = std::function<void(int index)>;

    RFListBoxCtrl(CVParent owner, Look look, Picked picked);

    int add(RFCodeTableEntry entry); // gives its index among all entries
    void sort();                     // if the look says so
    void clear();
    int findAmongAll(std::u16string_view text) const;

    int count() override { return int(m_shown.size()); }
    std::u16string text(int index) override { return entry(index).display; }
    std::u16string code(int index) override { return entry(index).value; }
    int findCode(std::u16string_view code) override;
    int current() override { return m_current; }
    void select(int index) override;
    void reveal(int index) override;
    void setFilter(std::u16string_view text) override;
    CVWindow* window() override;
    bool isOpen() override { return m_window && m_window->isShown(); }
    int wantedHeight() override;
    void turnWheel(int angle) override { wheelTurned(angle, {}); }

    int64_t WindowProc(uint32_t message, int64_t first, int64_t second) override; // list_messages.cpp

    // As a user would; the position is an entry.
    bool mouseUsed(const CVMouseEvent& event) override;
    void scrolled(CVBar bar, CVScrollStep step, int32_t position) override;

private:
    bool prepareToPaint() override;
    void paint(CVPictureDevice& device, const CVRegion& area) override;
    void wheelTurned(int angle, CVHeldKeys) override;
    void displaced() override { m_tracking.stop(); }

    const RFCodeTableEntry& entry(int index) const { return m_entries[size_t(m_shown[size_t(index)])]; }
    int itemHeight() const;
    int visibleLines() const;
    void scrollTo(int top);
    void track();

    const CVParent m_owner;
    const Look m_look;
    const Picked m_picked;
    std::vector<RFCodeTableEntry> m_entries;
    std::vector<int> m_shown;
    std::u16string m_filter;
    int m_current = -1, m_top = 0;
    int m_pointerY = 0;
    CVTimer m_tracking; // while the button is held
    std::unique_ptr<CVWindow> m_window;
};

// The order of a sorted list.
int rfListBoxCompare(std::u16string_view a, std::u16string_view b);
