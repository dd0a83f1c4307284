#include "rf/control/scroll_service.h"

#include "include/rowframe.h"
#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/render/strip.h"

#include <algorithm>

namespace {

constexpr int kLinesInPage = 5; // within a row that is taller than the view

// Layout evaluates expressions, and these may run host code that ends the report.
class Updating {
public:
    Updating(const RFInstance& instance, bool& mark) : m_guard(instance), m_mark(mark) { mark = true; }
    ~Updating() {
        if (m_guard.isAlive())
            m_mark = false;
    }

private:
    const RFInstanceGuard m_guard;
    bool& m_mark;
};

int32_t lineWidth(int32_t viewWidth) {
    constexpr int32_t kNarrow = 88;
    return viewWidth < kNarrow ? 10 : viewWidth / 8;
}

} // namespace

RFScrollService::RFScrollService(RFInstance& instance, CVWindow& window, uint32_t style)
    : m_instance(instance), m_window(window), m_style(style) {}

int32_t RFScrollService::contentWidth() const {
    return m_instance.units.toPixelsX(m_instance.contentWidth) + (rfIsGrid(m_instance.presentation) ? 1 : 0);
}

int32_t RFScrollService::lastX() const {
    return std::max(0, contentWidth() - m_instance.view.width);
}

// Scrolled to the end, the view still begins with a whole line, or with a whole page where groups make pages.
int32_t RFScrollService::lastY() const {
    const int32_t page = m_instance.pages.pageHeight, content = m_instance.pages.totalHeight;
    if (m_instance.columns->primary.rowCount() == 0 || page <= 0 || content <= page)
        return 0;
    if (!m_instance.rowframe->groups.empty())
        return (content - 1) / page * page;
    return lineTopFrom(content - page);
}

// The top of the first line that begins there or further down; the height itself when none does.
int32_t RFScrollService::lineTopFrom(int32_t y) const {
    const RFStrip strip(m_instance);
    const int count = m_instance.columns->primary.rowCount();
    for (int row = rfInstanceRowAtY(m_instance, y); row < count; row += strip.rowsInLine(row)) {
        const int32_t top = rfInstanceRowPosition(m_instance, row);
        if (top >= y)
            return top;
    }
    return y;
}

int32_t RFScrollService::lineTopAt(int32_t y) const {
    return std::max(0, rfInstanceRowPosition(m_instance, rfInstanceRowAtY(m_instance, std::max(0, y))));
}

void RFScrollService::layOut(CVSize size) {
    RFRowframe& report = *m_instance.rowframe;
    report.SetViewSize(size.width, size.height);
    const int32_t assumed = m_instance.pages.pageHeight;
    if (m_instance.isLayoutStale) {
        m_instance.isLayoutStale = false;
        report.Relayout(true);
        // Headers and footers that size themselves have been measured only now.
        report.SetViewSize(size.width, size.height);
        m_laidOutPage = assumed;
    }
    if (m_instance.pages.pageHeight != m_laidOutPage)
        report.Relayout(false);
    m_laidOutPage = m_instance.pages.pageHeight;
}

void RFScrollService::showBar(CVAxis axis, int32_t& position, int32_t maximum, int32_t page) {
    position = std::clamp(position, 0, maximum);
    const uint32_t wanted = axis == CVAxis::horizontal ? RF_HORIZONTAL_BAR : RF_VERTICAL_BAR;
    if (m_style & wanted)
        m_window.setScrollRange(axis, {position, maximum, page});
}

void RFScrollService::UpdateScrollBars() {
    if (m_isUpdating)
        return;
    const Updating updating(m_instance, m_isUpdating);
    // A bar that comes or goes changes the room for the report, and with it the other bar.
    constexpr int kPasses = 3;
    CVSize laidOut;
    for (int pass = 0; pass < kPasses && laidOut != m_window.pictureSize(); ++pass) {
        laidOut = m_window.pictureSize();
        layOut(laidOut);
        RFView& view = m_instance.view;
        // Two bars that only cover what the other one hides are none.
        const CVSize whole = m_window.size();
        const RFBandPlaces places = rfBandPlaces(m_instance);
        const int32_t room = places.footer.top - places.rows.top + whole.height - laidOut.height;
        const bool fits = contentWidth() <= whole.width && m_instance.pages.totalHeight <= room;
        showBar(CVAxis::horizontal, view.scrollX, fits ? 0 : lastX(), view.width);
        showBar(CVAxis::vertical, view.scrollY, fits ? 0 : lastY(), m_instance.pages.pageHeight);
    }
    if (laidOut != m_window.pictureSize())
        layOut(m_window.pictureSize());
    rfInstanceComputeVisibleRows(m_instance);
}

void RFScrollService::HScroll(CVScrollStep step, int32_t position) {
    UpdateScrollBars();
    RFView& view = m_instance.view;
    int32_t x = view.scrollX;
    switch (step) {
    case CVScrollStep::lineBack:
        x -= lineWidth(view.width);
        break;
    case CVScrollStep::lineForward:
        x += lineWidth(view.width);
        break;
    case CVScrollStep::pageBack:
        x -= view.width;
        break;
    case CVScrollStep::pageForward:
        x += view.width;
        break;
    case CVScrollStep::position:
        x = position;
        break;
    case CVScrollStep::start:
    case CVScrollStep::end:
        return;
    }
    x = std::clamp(x, 0, lastX());
    if (x == view.scrollX)
        return;
    view.scrollX = x;
    ScrollView();
    m_instance.rowframe->FireEvent(RFEventCode::scrolledAcross, {m_instance.units.fromPixelsX(x), 1});
}

// Steps go from line to line. A line that is taller than the view is passed in smaller steps, so that all of it is
// seen.
int32_t RFScrollService::target(CVScrollStep step, int32_t position) const {
    const int32_t y = m_instance.view.scrollY, page = std::max(1, m_instance.pages.pageHeight);
    const int32_t part = std::max(1, page / kLinesInPage);
    switch (step) {
    case CVScrollStep::lineForward: {
        const int32_t next = lineTopFrom(y + 1);
        return next - y > page ? y + part : next;
    }
    case CVScrollStep::lineBack: {
        const int32_t before = lineTopAt(y - 1);
        return y - before > page ? y - part : before;
    }
    case CVScrollStep::pageForward: {
        const int32_t next = lineTopAt(y + page);
        return next > y ? next : y + page;
    }
    case CVScrollStep::pageBack: {
        const int32_t before = lineTopFrom(std::max(0, y - page));
        return before < y ? before : y - page;
    }
    case CVScrollStep::start:
        return 0;
    case CVScrollStep::end:
        return lastY();
    case CVScrollStep::position:
        break;
    }
    const int32_t top = lineTopAt(position);
    return position >= lastY() || position - top > page ? position : top;
}

void RFScrollService::VScroll(CVScrollStep step, int32_t position) {
    UpdateScrollBars();
    if (m_instance.rowframe->settings.scrollsByPage) {
        if (step == CVScrollStep::lineBack)
            step = CVScrollStep::pageBack;
        if (step == CVScrollStep::lineForward)
            step = CVScrollStep::pageForward;
    }
    int32_t& scrollY = m_instance.view.scrollY;
    int32_t y = target(step, position);
    // Rows that are fetched as needed are needed now.
    if (y >= lastY() && y >= scrollY && m_instance.rowframe->RetrieveMore(step == CVScrollStep::end) == 1) {
        UpdateScrollBars();
        y = target(step, position);
    }
    y = std::clamp(y, 0, lastY());
    if (y == scrollY)
        return;
    scrollY = y;
    ScrollView();
    m_instance.rowframe->FireEvent(RFEventCode::scrolledDown, {m_instance.units.fromPixelsY(y)});
}

void RFScrollService::ScrollView() {
    UpdateScrollBars();
    rfInstanceRefreshDependentObjects(m_instance, RFDependency::shownRows);
    m_window.invalidateAll();
}
