#include "rf/control/edit/keyboard_layouts.h"

#include "platform/windows/input_method.h"
#include "platform/windows/keyboard.h"
#include "runtime/settings.h"

#include <utility>

namespace {

constexpr int kDefaultLayout = 0;

bool forgetsLayouts() {
    static const bool isOn = ShrProfileIsOn(u"Row Frame", u"ForgetColumnKeyboardLayout");
    return isOn;
}

} // namespace

int RFColumnLayouts::firstLayout(bool isRightToLeft, int active, int count) {
    if (!isRightToLeft && ShrProfileIsOn(u"Row Frame", u"useDefaultKeyboardLayout"))
        return kDefaultLayout;
    if (!isRightToLeft)
        return active == m_lent ? m_own : active;
    if (cvKeyboardLayoutIsRightToLeft(active))
        return active;
    for (int layout = 0; layout < count; ++layout)
        if (cvKeyboardLayoutIsRightToLeft(layout)) {
            m_own = active;
            return m_lent = layout;
        }
    return kDefaultLayout;
}

void RFColumnLayouts::enter(int column, bool isRightToLeft) {
    const int left = std::exchange(m_column, column);
    if (left == column)
        return;
    const int count = cvKeyboardLayoutCount();
    const Keys active{count < 2 ? kDefaultLayout : cvKeyboardLayout(), cvInputMethod()};
    if (left != 0 && !forgetsLayouts())
        m_keys[left] = active;
    if (column == 0)
        return;
    const auto saved = m_keys.find(column);
    const Keys wanted = saved != m_keys.end()
                            ? saved->second
                            : Keys{firstLayout(isRightToLeft, active.layout, count), active.inputMethod};
    if (wanted.layout != active.layout && wanted.layout < count)
        cvActivateKeyboardLayout(wanted.layout);
    if (wanted.inputMethod != active.inputMethod && !wanted.inputMethod.empty())
        cvActivateInputMethod(wanted.inputMethod);
}
