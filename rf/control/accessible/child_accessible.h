// An element that a client holds. It stays with its row when that moves. Once the row, the object or the report is
// deleted, the element is dead and is never used for another.
#pragma once

#include "rf/control/accessible/element_report.h"
#include "rf/engine/render/marks.h"

class RFRowframeAccessible;
class RFRowStore;

class RFChildAccessible final : public CVAccessible {
public:
    // Within the object of a nested report, or directly in the window's
    RFChildAccessible(RFRowframeAccessible& root, const std::shared_ptr<RFChildAccessible>& within,
                      RFInstance& instance, const RFElement& element);
    struct Found {
        std::unique_ptr<RFElementReport> report;
        RFElement element;
    };
    std::optional<Found> find(); // nothing when it is dead, and while the report is busy
    // What the nested report has for this object and its row. Nothing for other elements.
    std::unique_ptr<RFElementReport> findNested();
    std::shared_ptr<RFChildAccessible> nestedAt(CVPoint inWindow);
    // The object of the nested report that it belongs to; null directly in the window's.
    std::shared_ptr<RFChildAccessible> within() const { return m_within.lock(); }
    // Of a nested report: the first cell behind this index, or before it, that is no label. Null for none.
    std::shared_ptr<RFChildAccessible> cellBehind(int index, int direction);

    bool isAlive() override;
    CVAccessibleFacts facts() override;
    CVAccessible* parent() override;
    int indexInParent() override;
    int childCount() override;
    CVAccessible* child(int index) override;
    void act() override;
    void takeFocus() override;
    void select(CVSelection selection) override;
    void replace(CVSelection range, std::u16string_view text) override;
    void setNumber(double number) override;

    void announceChanges();
    void arriveFrom(const RFChildAccessible* former); // called when the focus comes to this element
    int32_t rowId() const { return m_rowId; }         // 0 outside the rows
    bool isOfSameRow(const RFChildAccessible* other) const;
    bool isBelowOrAbove(const RFChildAccessible& other) const;
    // True for the entries of its list and its radio buttons, too.
    bool isOfSameItem(const RFChildAccessible* other) const;
    bool wasSeenAt(std::pair<int, int> rows) const;
    uint64_t lastUse = 0;

private:
    std::unique_ptr<RFElementReport> findReport(const std::shared_ptr<RFRowframeAccessible>& root);
    bool findRow(const RFInstance& instance);
    // Of a nested report
    struct NestedRows {
        const RFRowStore* store = nullptr;
        uint64_t life = 0;
        int elements = 0;
        bool operator==(const NestedRows&) const = default;
    };
    static NestedRows nestedRows(const RFElementReport& nested);
    std::shared_ptr<RFChildAccessible> nestedChild(const RFElementReport& nested, int index);
    void announceNestedRows();
    // Calls a function with the control and the element, if the element still exists. Clients are notified of the
    // changes.
    template <typename Work>
    void perform(Work work);

    const std::weak_ptr<RFRowframeAccessible> m_root;
    const std::weak_ptr<RFChildAccessible> m_within;
    const bool m_isNested;
    RFElement m_element; // where it was found last
    const RFObjectRef m_object;
    int32_t m_rowId = 0;
    uint64_t m_life = 0;   // of the row store: after a retrieve, the same row id names another row
    std::u16string m_code; // of an entry
    bool m_isDead = false;
    std::optional<CVAccessibleFacts> m_told;
    std::optional<NestedRows> m_nestedRows; // as last announced to clients
};
