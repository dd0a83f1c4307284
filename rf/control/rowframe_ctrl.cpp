#include "rf/control/rowframe_ctrl.h"

#include "include/rowframe.h"
#include "platform/draw/painter_device.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/rendering_engine.h"

#include <algorithm>
#include <exception>

namespace {

constexpr CVSize kUsualSize{900, 600};
constexpr std::chrono::milliseconds kLongestTimer{60000};

// The windows of the platform know no exceptions. One comes when the host destroyed the report, and this window with
// it, or when memory ran out: then the next try may do.
template <typename Work>
void withoutExceptions(Work work) noexcept {
    try {
        work();
    } catch (const std::exception&) {
    }
}

CVSize possible(CVSize size) {
    return {std::clamp(size.width, 0, INT16_MAX), std::clamp(size.height, 0, INT16_MAX)};
}

std::unique_ptr<CVWindow> makeWindow(CVWindowOwner& owner, uint32_t style, CVSize size) {
    if (style & RF_DATA_STORE)
        return nullptr;
    return std::make_unique<CVWindow>(owner, size.width > 0 && size.height > 0 ? possible(size) : kUsualSize);
}

} // namespace

RFRowframeCtrl::RFRowframeCtrl(RFInstance& instance, uint32_t style, std::u16string_view title, CVSize size)
    : m_instance(instance), m_guard(instance), m_style(style), m_window(makeWindow(*this, style, size)),
      m_scrolling(instance, m_window.get(), m_style) {
    if (!m_window)
        return;
    const std::u16string& documentName = instance.rowframe->settings.print.documentName;
    m_window->setTitle(title.empty() ? std::u16string_view(documentName) : title);
    const CVSize room = m_window->pictureSize();
    instance.rowframe->SetViewSize(room.width, room.height);
    rfRendererOf(instance).AttachView(this);
}

RFRowframeCtrl::~RFRowframeCtrl() {
    if (m_window && m_guard.isAlive())
        rfRendererOf(m_instance).AttachView(nullptr);
}

void RFRowframeCtrl::OnCreate(uint32_t extendedStyle, CVPoint corner, CVSize size) {
    RFRowframe& report = *m_instance.rowframe;
    m_extendedStyle = extendedStyle;
    if (m_style & RF_DROP_DOWN)
        m_style |= RF_SELECTS_CURRENT_ROW;
    if (m_style & (RF_SELECTS_CURRENT_ROW | RF_PASSIVE))
        report.settings.selectsByMouse = false;
    applyStyle();
    report.InitRuntime();
    if (m_window) {
        startTimer();
        if (corner != CVPoint())
            m_window->move({std::clamp(corner.x, INT16_MIN, INT16_MAX), std::clamp(corner.y, INT16_MIN, INT16_MAX)});
    }
    if (size.width > 0 && size.height > 0)
        OnSize(size, 0);
    if (m_window && (m_style & RF_VISIBLE))
        m_window->show();
}

void RFRowframeCtrl::applyStyle() {
    m_instance.selectsCurrentRow = (m_style & RF_SELECTS_CURRENT_ROW) != 0;
    const bool hasNoMargins = (m_style & RF_NO_MARGINS) != 0;
    m_instance.isLayoutStale |= std::exchange(m_instance.hasNoMargins, hasNoMargins) != hasNoMargins;
    m_instance.isDropDownChild = (m_style & RF_DROP_DOWN) != 0;
    if (m_window)
        m_window->setBarStyle({.isLive = (m_style & RF_LIVE_SCROLLING) || m_instance.units.isPreview,
                               .canSplit = (m_style & RF_SPLIT_PANES) != 0,
                               .isAtLeft = (m_style & RF_RIGHT_TO_LEFT) || (m_extendedStyle & RF_EX_LEFT_BAR)});
}

// A data store stays one, and no window becomes one.
void RFRowframeCtrl::SetControlStyle(uint32_t style) {
    m_style = (style & ~uint32_t(RF_DATA_STORE)) | (m_style & RF_DATA_STORE);
    applyStyle();
    if (!m_window)
        return;
    if (!(m_style & RF_SPLIT_PANES) || !(m_style & RF_HORIZONTAL_BAR))
        m_scrolling.SetSplitPosition(0);
    BringUpToDate();
    m_window->invalidateAll();
}

void RFRowframeCtrl::Invalidate(const CVRect& area, bool) {
    m_window->invalidate(area);
}

void RFRowframeCtrl::InvalidateAll(bool) {
    m_window->invalidateAll();
}

void RFRowframeCtrl::Update() {
    m_window->update();
}

void RFRowframeCtrl::InvalidateLater(const CVRect& area, std::chrono::milliseconds delay) {
    m_window->invalidateLater(area, delay);
}

// Rows may be half there, or the report laid out for paper.
bool RFRowframeCtrl::isBusy() const {
    return !m_guard.isAlive() || m_instance.isRetrieving || m_instance.printJob || m_instance.units.isPrinting;
}

void RFRowframeCtrl::BringUpToDate() {
    if (isBusy())
        return;
    // Rows may have moved anywhere.
    if (m_window && m_instance.isLayoutStale)
        m_window->invalidateAll();
    m_scrolling.UpdateScrollBars();
}

void RFRowframeCtrl::SetViewPosition(RFViewPosition which, int32_t pixels) {
    if (which == RFViewPosition::split)
        m_scrolling.SetSplitPosition(pixels);
    else if (which == RFViewPosition::down)
        m_scrolling.ScrollToPixel(CVBar::vertical, pixels);
    else
        m_scrolling.HScroll(which == RFViewPosition::secondAcross, CVScrollStep::position, pixels);
}

// The size is that of the whole window, with its bars.
void RFRowframeCtrl::OnSize(CVSize size, int kind) {
    RFRowframe& report = *m_instance.rowframe;
    size = possible(size);
    if (m_window)
        m_window->resize(size);
    if (!isBusy()) {
        if (m_window) {
            BringUpToDate();
            // A view that has grown may need rows that are not fetched yet.
            if (!m_instance.units.isPreview && m_instance.view.scrollY >= m_instance.view.limits.bottom)
                report.RetrieveMore(false);
        } else {
            report.SetViewSize(size.width, size.height);
            m_instance.isLayoutStale = true;
        }
    }
    const CVSize room = m_window ? m_window->pictureSize() : size;
    report.FireEvent(RFEventCode::resized, {kind, room.width, room.height});
}

void RFRowframeCtrl::OnFocus(bool hasFocus) {
    m_instance.view.hasFocus = hasFocus;
    ShowCurrentRow();
    m_instance.display->RefreshCurrentDropDown();
    m_instance.rowframe->FireEvent(hasFocus ? RFEventCode::focusGot : RFEventCode::focusLost);
}

// Only reports that show the time have a timer; it ticks at least once a minute.
void RFRowframeCtrl::startTimer() {
    RFRowframe& report = *m_instance.rowframe;
    if (report.dependencies.of(RFDependency::time).empty())
        return m_window->setTimer({});
    if (report.settings.timerInterval <= 0)
        report.settings.timerInterval = int32_t(kLongestTimer.count());
    m_window->setTimer(std::min(std::chrono::milliseconds(report.settings.timerInterval), kLongestTimer));
}

void RFRowframeCtrl::OnTimer() {
    const std::chrono::milliseconds interval(m_instance.rowframe->settings.timerInterval);
    m_waited += std::min(interval, kLongestTimer);
    if (m_waited < interval || isBusy())
        return;
    m_waited = {};
    BringUpToDate();
    rfInstanceRefreshDependentObjects(m_instance, RFDependency::time);
}

bool RFRowframeCtrl::prepareToPaint() {
    if (isBusy() || m_instance.isRedrawOff)
        return false;
    withoutExceptions([&] {
        BringUpToDate();
        startTimer();
    });
    return true;
}

void RFRowframeCtrl::paint(CVPictureDevice& device, const CVRegion& area) {
    withoutExceptions([&] {
        {
            const CVSavedState saved(device);
            device.clip(area);
            device.fillRect(area.bounds(), kWhite);
        }
        Paint(device, area);
    });
}

void RFRowframeCtrl::resized() {
    withoutExceptions([&] { OnSize(m_window->size(), 0); });
}

void RFRowframeCtrl::moved() {
    withoutExceptions([&] { m_instance.rowframe->FireEvent(RFEventCode::moved); });
}

void RFRowframeCtrl::focusChanged(bool hasFocus) {
    withoutExceptions([&] { OnFocus(hasFocus); });
}

void RFRowframeCtrl::keyPressed(CVKey key, CVHeldKeys held) {
    if (!isBusy())
        withoutExceptions([&] { OnKeyDown(key, held); });
}

void RFRowframeCtrl::scrolled(CVBar bar, CVScrollStep step, int32_t position) {
    if (!isBusy())
        withoutExceptions([&] { m_scrolling.Scroll(bar, step, position); });
}

// The print preview, which always follows the thumb, may have come or gone.
void RFRowframeCtrl::thumbHeld(CVBar bar, bool isHeld) {
    if (isHeld)
        applyStyle();
    m_scrolling.ThumbHeld(bar, isHeld);
}

void RFRowframeCtrl::splitDragged(int x) {
    if (!isBusy())
        withoutExceptions([&] { m_scrolling.SetSplitPosition(x + 1); });
}

void RFRowframeCtrl::wheelTurned(int angle, CVHeldKeys held) {
    if (!isBusy())
        withoutExceptions([&] { OnWheel(angle, held); });
}

void RFRowframeCtrl::timerElapsed() {
    withoutExceptions([&] { OnTimer(); });
}
