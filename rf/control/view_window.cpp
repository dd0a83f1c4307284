/*
 * Connects a platform window with a report. The renderer's requests to repaint go out through the
 * `Invalidate...` methods and `Update`, while the platform's events come in and go on to the
 * scroll service, the painting code or the refresh of objects that depend on time. Events other
 * than `paint` are dropped while `isBusy` holds, and their work runs inside `withoutExceptions`.
 * The window is the renderer's view from the end of its constructor until its destructor.
 */
#include "rf/control/view_window.h"

#include "include/rowframe.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/backgrounds.h"
#include "rf/engine/render/paint_service.h"

#include <exception>

namespace {

constexpr CVSize kUsualSize{900, 600};

// The windows of the platform know no exceptions. One comes when the host destroyed the report, and this window with
// it, or when memory ran out: then the next try may do.
template <typename Work>
void withoutExceptions(Work work) noexcept {
    // Work may throw only what derives from `std::exception`. Anything else would reach the
    // `noexcept` and end the program.
    try {
        work();
    } catch (const std::exception&) {
    }
}

} // namespace

// The given size counts only if both sides are positive: 0 by 400 gives 900 by 600. The scroll
// service gets a reference to the window, so `m_window` must stay declared before `m_scrolling`.
RFRowframeCtrl::RFRowframeCtrl(RFInstance& instance, uint32_t style, std::u16string_view title, CVSize size)
    : m_instance(instance), m_guard(instance), m_window(*this, size.width > 0 && size.height > 0 ? size : kUsualSize),
      m_scrolling(instance, m_window, style) {
    const std::u16string& documentName = instance.rowframe->settings.print.documentName;
    m_window.setTitle(title.empty() ? std::u16string_view(documentName) : title);
    m_window.setLiveScrolling((style & RF_LIVE_SCROLLING) != 0);
    const CVSize room = m_window.pictureSize();
    instance.rowframe->SetViewSize(room.width, room.height);
    // Comes last, so that the renderer gets a view whose title and size are already set.
    instance.renderer->AttachView(this);
}

RFRowframeCtrl::~RFRowframeCtrl() {
    // If the report has gone first, `m_instance` refers to nothing and must not be touched.
    if (m_guard.isAlive())
        m_instance.renderer->AttachView(nullptr);
}

void RFRowframeCtrl::Invalidate(const CVRect& area, bool) {
    m_window.invalidate(area);
}

void RFRowframeCtrl::InvalidateAll(bool) {
    m_window.invalidateAll();
}

void RFRowframeCtrl::Update() {
    m_window.update();
}

void RFRowframeCtrl::InvalidateLater(const CVRect& area, std::chrono::milliseconds delay) {
    m_window.invalidateLater(area, delay);
}

// Rows may be half there, or the report laid out for paper.
bool RFRowframeCtrl::isBusy() const {
    // The guard has to be asked first, because the other tests read the instance.
    return !m_guard.isAlive() || m_instance.isRetrieving || m_instance.isRedrawOff || m_instance.printJob ||
           m_instance.units.isPrinting;
}

bool RFRowframeCtrl::prepareToPaint() {
    if (isBusy())
        return false;
    withoutExceptions([&] {
        // Rows may have moved anywhere.
        if (m_instance.isLayoutStale)
            m_window.invalidateAll();
        m_scrolling.UpdateScrollBars();
        m_window.setTimer(std::chrono::milliseconds(m_instance.rowframe->settings.timerInterval));
    });
    // Also true when the work above was cut short by an exception.
    return true;
}

void RFRowframeCtrl::paint(CVDevice& device, const CVRegion& area) {
    withoutExceptions([&] {
        const CVSize size = m_window.pictureSize();
        const CVRect whole{0, 0, size.width, size.height};
        {
            // The inner block ends the clipping before the report is painted, which gets the area
            // itself.
            CVSavedState saved(device);
            device.clip(area);
            device.fillRect(whole, kWhite);
            rfPaintBackground(m_instance, device, rfReportBackground(m_instance), CVShape::rectangle(whole));
        }
        rfPaintReport(m_instance, device, area);
    });
}

void RFRowframeCtrl::resized() {
    // A change of size while busy is not lost: `prepareToPaint` updates the scroll bars too.
    if (!isBusy())
        withoutExceptions([&] { m_scrolling.UpdateScrollBars(); });
}

void RFRowframeCtrl::scrolled(CVAxis axis, CVScrollStep step, int32_t position) {
    if (isBusy())
        return;
    withoutExceptions([&] {
        if (axis == CVAxis::horizontal)
            m_scrolling.HScroll(step, position);
        else
            m_scrolling.VScroll(step, position);
    });
}

void RFRowframeCtrl::timerElapsed() {
    if (!isBusy())
        withoutExceptions([&] { rfInstanceRefreshDependentObjects(m_instance, RFDependency::time); });
}
