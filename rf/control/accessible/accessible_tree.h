// A report's window as screen readers see it: the root of the accessible tree. It keeps the elements that clients have
// asked for, each bound to one object and row, and announces changes once they are complete.
#pragma once

#include "rf/control/accessible/element_order.h"
#include "rf/control/accessible/group_words.h"
#include "rf/engine/render/marks.h"

#include <array>
#include <map>

class RFAccessibleLetterTool;
class RFChildAccessible;
class RFNextLabel;

class RFRowframeAccessible final : public CVAccessible {
public:
    explicit RFRowframeAccessible(RFRowframeCtrl& control);
    void end(); // the window goes

    // To be called after any change of the report. It costs nothing while no client listens.
    void noticeChange();
    void announceIfDue();
    // Has a screen reader read a message that no element contains. It comes before the focused item, together with
    // earlier messages that were interrupted.
    void say(std::u16string_view words);
    // For a user who tries to go on above the first row or below the last one.
    void sayWhatIs(RFBeyondRows);
    // In a preview, where keys scroll by several lines: reads the next or previous one, and scrolls as far as it needs.
    // False when nobody listens, or there is none.
    bool readLineInPreview(int direction);
    int rowInPreview() const { return m_rowInPreview; }
    // Where nothing is typed (heard_cells.cpp): reads the next or previous cell of a line alone, and those of a nested
    // report behind its object. False when nobody listens, or there is none.
    bool readCellBeside(int direction);
    bool readCellBelow(int direction); // within a nested report
    // The cell of this element's line that is read alone; nothing while the line is read as a whole.
    std::optional<RFElement> cellReadAlone(const RFElement&) const;
    void forget(std::u16string_view words) { std::erase(m_said, words); } // a message that is no longer true
    void focusLeft() { m_focus.reset(); } // so that the focused element is announced when the focus returns

    // For hosts: the root object of the accessible tree in Qt, and whether rows or objects have changed since the last
    // call.
    void* provider();
    bool takeProviderChange();
    size_t elementsMade() const { return m_children.size(); }

    bool isAlive() override;
    CVAccessibleFacts facts() override;
    CVAccessible* parent() override { return nullptr; }
    int childCount() override;
    CVAccessible* child(int index) override;
    CVAccessible* childAt(CVPoint onScreen) override;
    CVAccessible* focusedChild() override;

private:
    friend class RFChildAccessible;
    using Child = std::shared_ptr<RFChildAccessible>;
    using Key = std::tuple<const RFChildAccessible* /*within*/, const RFGob*, int32_t /*the row's id*/, int, int>;

    bool bringUpToDate(); // false while the report cannot be asked
    Child childFor(const std::optional<RFElement>& element);
    Child focusedElement(); // or the cell that is read alone
    void readAlone(const Child& cell);
    Child childIn(RFInstance& instance, const Child& within, const std::optional<RFElement>& element);
    CVAccessible* letterTool(size_t index);
    void announce();
    void announcePage();
    void announceRows();
    void announceElements(CVAccessible& parent, const Child& added); // after others have gone, or all have moved
    void announceNext(const Child& focus);
    void leadTo(const Child& focus, std::u16string words);
    std::u16string wordsBefore(const Child& focus, bool hasMoved);
    std::u16string withWordsSaid(std::u16string words);
    std::u16string wordsOfGroups(const Child& focus);
    std::u16string boxAround(const Child& focus);
    void announceValues(const Child& focus, bool hasScrolled);
    void forgetOldest();

    RFRowframeCtrl* m_control;
    std::map<Key, Child> m_children;
    std::vector<std::shared_ptr<RFAccessibleLetterTool>> m_letterTools; // those that clients have asked for
    uint64_t m_uses = 0;
    bool m_wasAsked = false, m_hasProvider = false, m_isDue = false, m_isAnnouncing = false;

    // As last announced to clients
    struct Rows {
        uint32_t changes = 0;
        int elements = 0;
        bool operator==(const Rows&) const = default;
    };
    std::optional<Rows> m_rows;
    std::optional<std::array<int32_t, 3>> m_scrolled;
    uint32_t m_changeCount = 0;
    std::pair<int, int> m_rowsInView;
    std::weak_ptr<RFChildAccessible> m_focus;
    bool m_isRowNew = true; // the focus has come from another one
    std::shared_ptr<RFNextLabel> m_next;
    std::vector<std::u16string> m_said; // messages that were not read to the end
    bool m_hasSaidMore = false;
    int32_t m_rowInGroup = 0;      // id of the row whose group headings were read last
    bool m_areGroupsBegun = false; // headings of another row were begun, but not read to the end
    int m_page = 0;                // of the preview; 0 for none
    int m_rowInPreview = -1;       // whose line was read there last
    std::u16string m_box;          // title of the group box that was read last
    // The cell that is read alone, in whichever row is current
    RFObjectRef m_cell;
    int m_choice = -1;                            // among its radio buttons
    std::weak_ptr<RFChildAccessible> m_innerCell; // of a nested report there
    bool m_wasEditorShown = false, m_hadNoRows = false, m_wasListOpen = false;
};
