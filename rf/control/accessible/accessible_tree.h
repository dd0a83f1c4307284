// A report's window as screen readers see it: the root of its tree. It keeps the elements that somebody has asked for,
// each bound to its own object and row for good, and tells what has changed once the change is over.
#pragma once

#include "rf/control/accessible/element_order.h"

#include <array>
#include <map>

class RFAccessibleLetterTool;
class RFChildAccessible;
class RFNextLabel;

class RFRowframeAccessible final : public CVAccessible {
public:
    explicit RFRowframeAccessible(RFRowframeCtrl& control);
    void end(); // the window goes

    // Anything may be different now. That costs nothing while nobody listens.
    void noticeChange();
    void announceIfDue();
    // What people see or are told, and nobody hears from the items. It is read out before the item that has the focus
    // then, together with what they have not heard to its end.
    void say(std::u16string_view words);
    void forget(std::u16string_view words) { std::erase(m_said, words); } // they are no longer true
    void focusLeft() { m_focus.reset(); } // what has it once it comes back is news, even if nothing else has changed

    // For hosts: the root as Qt knows it, and whether rows or objects have changed since they last asked.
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
    Child childIn(RFInstance& instance, const Child& within, const std::optional<RFElement>& element);
    CVAccessible* letterTool(size_t index);
    void announce();
    void announceRows();
    void announceElements(CVAccessible& parent, const Child& added); // after others have gone, or all have moved
    void announceNext(const Child& focus);
    void leadTo(const Child& focus, std::u16string words);
    std::u16string wordsBefore(const Child& focus, bool hasMoved);
    std::u16string wordsOfGroups(const Child& focus);
    std::u16string boxAround(const Child& focus);
    void announceValues(const Child& focus, bool hasScrolled);
    void forgetOldest();

    RFRowframeCtrl* m_control;
    std::map<Key, Child> m_children;
    std::vector<std::shared_ptr<RFAccessibleLetterTool>> m_letterTools; // that somebody asked for
    uint64_t m_uses = 0;
    bool m_wasAsked = false, m_hasProvider = false, m_isDue = false, m_isAnnouncing = false;

    // As clients know them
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
    std::vector<std::u16string> m_said; // and not heard to the end
    bool m_hasSaidMore = false;
    int32_t m_rowInGroup = 0;      // whose groups were heard last
    bool m_areGroupsBegun = false; // those of another row, but not heard to the end
    std::u16string m_box;          // that was heard last
    bool m_wasEditorShown = false, m_wasListOpen = false;
};
