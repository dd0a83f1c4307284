#include "rf/control/edit/keyboard_layouts.h"

#include "platform/windows/keyboard.h"
#include "runtime/settings.h"

#include <utility>

namespace {

constexpr int kDefaultLayout = 0;

bool forgetsLayouts() {
    static const bool isOn = ShrProfileIsOn(u"Row Frame", u"ForgetColumnKeyboardLayout");
    return isOn;
}

int firstLayoutFor(bool isRightToLeft, int active, int count) {
    if (!isRightToLeft && ShrProfileIsOn(u"Row Frame", u"useDefaultKeyboardLayout"))
        return kDefaultLayout;
    if (cvKeyboardLayoutIsRightToLeft(active) == isRightToLeft)
        return active;
    for (int layout = 0; layout < count; ++layout)
        if (cvKeyboardLayoutIsRightToLeft(layout) == isRightToLeft)
            return layout;
    return kDefaultLayout;
}

} // namespace

void RFColumnLayouts::enter(int column, bool isRightToLeft) {
    const int left = std::exchange(m_column, column);
    const int count = left == column ? 0 : cvKeyboardLayoutCount();
    if (count < 2)
        return;
    const int active = cvKeyboardLayout();
    if (left != 0 && !forgetsLayouts())
        m_layouts[left] = active;
    if (column == 0)
        return;
    const auto saved = m_layouts.find(column);
    const int wanted = saved != m_layouts.end() && saved->second < count ? saved->second
                                                                         : firstLayoutFor(isRightToLeft, active, count);
    if (wanted != active)
        cvActivateKeyboardLayout(wanted);
}
