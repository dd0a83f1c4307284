// An element that a client holds. It follows its row wherever that moves; once the row, the object or the report has
// gone it is dead, and never stands for another.
#pragma once

#include "rf/control/accessible/element.h"
#include "rf/engine/render/marks.h"

class RFRowframeAccessible;
class RFRowStore;

class RFChildAccessible final : public CVAccessible {
public:
    RFChildAccessible(RFRowframeAccessible& root, const RFElement& element);
    std::optional<RFElement> find(); // nothing when it is dead, and while the report is busy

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
    void arriveFrom(const RFChildAccessible* former);        // the focus does
    bool isOfSameItem(const RFChildAccessible* other) const; // its list, its entries and its buttons are
    bool wasSeenAt(std::pair<int, int> rows) const;
    uint64_t lastUse = 0;

private:
    bool findRow(const RFInstance& instance);
    // With the control and the element, if that is still there. Clients hear the outcome.
    template <typename Work>
    void perform(Work work);

    const std::weak_ptr<RFRowframeAccessible> m_root;
    RFElement m_element; // where it was found last
    const RFObjectRef m_object;
    std::weak_ptr<RFRowStore> m_rows;
    int32_t m_rowId = 0;
    uint32_t m_replacements = 0;
    std::u16string m_code; // of an entry
    bool m_isDead = false;
    std::optional<CVAccessibleFacts> m_told;
};
