// The buttons of a letter's toolbar, as screen readers find them behind the elements of the report.
#pragma once

#include "platform/windows/accessible.h"
#include "rf/engine/render/paint/marks/letter_bars.h"

#include <functional>

class RFRowframeCtrl;

class RFAccessibleLetterTool final : public CVAccessible {
public:
    RFAccessibleLetterTool(CVAccessible& root, RFRowframeCtrl& control, size_t index)
        : m_root(root.weak_from_this()), m_control(control), m_index(index) {}

    bool isAlive() override;
    CVAccessibleFacts facts() override;
    CVAccessible* parent() override { return m_root.lock().get(); }
    int indexInParent() override;
    int childCount() override { return 0; }
    CVAccessible* child(int) override { return nullptr; }
    void act() override;

private:
    const std::weak_ptr<CVAccessible> m_root; // lives no longer than the control
    RFRowframeCtrl& m_control;
    const size_t m_index;
};
