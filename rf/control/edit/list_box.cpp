#include "rf/control/edit/list_box.h"

#include "platform/draw/painter_device.h"
#include "platform/draw/text/text.h"
#include "rf/engine/render/direction.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <numeric>

namespace {
constexpr int kMostLines = 8;
constexpr int kTextInset = 2;
constexpr std::chrono::milliseconds kTrackingStep{100};
} // namespace

int rfListBoxCompare(std::u16string_view a, std::u16string_view b) {
    return ShrCompareLocale(a, b);
}

RFListBoxCtrl::RFListBoxCtrl(CVParent owner, Look look, Picked picked)
    : m_owner(std::move(owner)), m_look(look), m_picked(std::move(picked)), m_tracking([this] { track(); }) {}

int RFListBoxCtrl::add(RFCodeTableEntry entry) {
    const int index = int(m_entries.size());
    m_entries.push_back(std::move(entry));
    if (m_filter.empty())
        m_shown.push_back(index);
    scrollTo(m_top);
    return index;
}

void RFListBoxCtrl::sort() {
    if (!m_look.isSorted || !m_filter.empty())
        return;
    std::ranges::stable_sort(m_entries, [](const RFCodeTableEntry& a, const RFCodeTableEntry& b) {
        return rfListBoxCompare(a.display, b.display) < 0;
    });
    scrollTo(m_top);
}

void RFListBoxCtrl::clear() {
    m_entries.clear();
    m_shown.clear();
    select(-1);
}

int RFListBoxCtrl::findAmongAll(std::u16string_view text) const {
    const auto found = std::ranges::find(m_entries, text, &RFCodeTableEntry::display);
    return found == m_entries.end() ? -1 : int(found - m_entries.begin());
}

int RFListBoxCtrl::findCode(std::u16string_view code) {
    const auto found =
        std::ranges::find_if(m_shown, [&](int index) { return rfIsSameCode(m_entries[size_t(index)].value, code); });
    return found == m_shown.end() ? -1 : int(found - m_shown.begin());
}

void RFListBoxCtrl::select(int index) {
    m_current = index < count() ? std::max(index, -1) : -1;
    reveal(m_current);
}

void RFListBoxCtrl::reveal(int index) {
    scrollTo(index < 0 ? 0 : std::clamp(m_top, index - visibleLines() + 1, index));
}

// The chosen entry stays so as long as it is shown.
void RFListBoxCtrl::setFilter(std::u16string_view text) {
    const std::u16string filter = shrFolded(text);
    if (filter == m_filter)
        return;
    m_filter = filter;
    const int chosen = m_current < 0 ? -1 : m_shown[size_t(m_current)];
    m_shown.clear();
    for (size_t i = 0; i < m_entries.size(); ++i)
        if (shrFolded(m_entries[i].display).find(filter) != filter.npos)
            m_shown.push_back(int(i));
    select(int(std::ranges::find(m_shown, chosen) - m_shown.begin()));
}

CVWindow* RFListBoxCtrl::window() {
    if (!m_window) {
        m_window = std::make_unique<CVWindow>(static_cast<CVWindowOwner&>(*this), CVSize{1, wantedHeight()},
                                              CVWindowPlace{.parent = m_owner, .isPopUp = true, .hasBorder = true});
        m_window->setBarStyle({.isLive = true, .isAtLeft = m_look.isRightToLeft});
    }
    return m_window.get();
}

int RFListBoxCtrl::itemHeight() const {
    return m_look.font.metrics().height + m_look.font.metrics().externalLeading + 1;
}

int RFListBoxCtrl::visibleLines() const {
    return std::clamp(int(m_shown.size()), 1, kMostLines);
}

int RFListBoxCtrl::wantedHeight() {
    return visibleLines() * itemHeight();
}

void RFListBoxCtrl::scrollTo(int top) {
    m_top = std::clamp(top, 0, std::max(0, count() - visibleLines()));
    if (m_window)
        m_window->invalidateAll();
}

bool RFListBoxCtrl::prepareToPaint() {
    const int last = m_look.hasBar ? std::max(0, count() - visibleLines()) : 0;
    m_window->setScrollRange(CVBar::vertical, {m_top, last, visibleLines()});
    return true;
}

void RFListBoxCtrl::paint(CVPictureDevice& device, const CVRegion&) {
    const CVSize size = m_window->pictureSize();
    device.fillRect({0, 0, size.width, size.height}, m_look.ground);
    CVTextFlags flags = {CVTextBit::singleLine, CVTextBit::verticalCenter, CVTextBit::noPrefix};
    flags.set(CVTextBit::right, m_look.isRightToLeft);
    for (int index = m_top; index < std::min(count(), m_top + visibleLines()); ++index) {
        const CVRect line = CVRect::at(0, (index - m_top) * itemHeight(), size.width, itemHeight());
        if (index == m_current)
            device.fillRect(line, m_look.chosenGround);
        flags.set(CVTextBit::rightToLeft, rfReadsFromRight(entry(index).display));
        ShrDrawText(device, entry(index).display, line.grown(-kTextInset, 0), m_look.font, flags,
                    index == m_current ? m_look.chosenText : m_look.text);
    }
}

// Follows the pointer while the button is held. Above or below the list, it scrolls by one line.
void RFListBoxCtrl::track() {
    if (count() == 0)
        return;
    const int line = m_pointerY < 0 ? -1 : std::min(m_pointerY / itemHeight(), visibleLines());
    select(std::clamp(m_top + line, 0, count() - 1));
}

bool RFListBoxCtrl::mouseUsed(const CVMouseEvent& event) {
    m_pointerY = event.point.y;
    if (event.isLeftPress())
        m_tracking.startRepeating(kTrackingStep);
    if (!m_tracking.isRunning())
        return true;
    if (event.isLeftDown) {
        track();
        return true;
    }
    m_tracking.stop();
    if (!event.isLeft(CVMouseAction::released)) // the release of the button was lost
        return true;
    if (!m_look.staysOpen && m_window)
        m_window->close();
    if (m_current >= 0)
        rfWithoutExceptions([picked = m_picked, index = m_current] { picked(index); });
    return true;
}

void RFListBoxCtrl::scrolled(CVBar bar, CVScrollStep step, int32_t position) {
    const int page = visibleLines();
    const int tops[] = {m_top - 1, m_top + 1, m_top - page, m_top + page, 0, count(), position};
    if (bar == CVBar::vertical)
        scrollTo(tops[size_t(step)]);
}

void RFListBoxCtrl::wheelTurned(int angle, CVHeldKeys) {
    const int lines = std::clamp(CVWindow::linesPerWheelNotch(), 1, visibleLines());
    scrollTo(m_top + (angle > 0 ? -lines : lines));
}
