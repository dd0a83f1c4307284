// An invisible label that gets the accessible focus for a moment, so that readers say a text that no item has. Some
// readers also miss the item that the focus moves to unless a label comes first; for them it says "Next".
#pragma once

#include "platform/desktop/timer.h"
#include "platform/windows/accessible.h"

class RFNextLabel final : public CVAccessible {
public:
    static bool isWanted();

    explicit RFNextLabel(CVAccessible& root) : m_root(root.weak_from_this()) {}
    // Afterwards the item gets the focus, if `stillHasIt` returns true.
    void leadTo(const std::shared_ptr<CVAccessible>& item, std::u16string text, std::function<bool()> stillHasIt);

    bool isLeading() const { return m_pause && m_pause->isRunning(); }
    void arrive() { m_pause->startOnce({}); } // the item gets the focus at once

    bool isAlive() override { return m_pause && m_root.lock() && m_root.lock()->isAlive(); }
    CVAccessibleFacts facts() override;
    void nameWasRead() override;
    CVAccessible* parent() override { return m_root.lock().get(); }
    int childCount() override { return 0; }
    CVAccessible* child(int) override { return nullptr; }

private:
    const std::weak_ptr<CVAccessible> m_root;
    std::u16string m_text;
    CVRect m_rect;
    std::unique_ptr<CVTimer> m_pause;
    std::chrono::milliseconds m_length{};           // of the text, when it is spoken
    std::chrono::steady_clock::time_point m_latest; // that the item has to wait for it
    bool m_isTold = false;                          // who asks now is a reader
};
