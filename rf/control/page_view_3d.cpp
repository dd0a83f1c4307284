/*
 * Draws a report as pictures of consecutive pages standing in a 3D scene, and turns its pages by
 * mouse or by a number of steps. Before painting, the scene is arranged again if the report, the
 * window size or the density has changed since the last time; the page pictures themselves are
 * dropped only when the state they were painted for differs or pressed objects look different. To
 * paint or examine a page, the report is laid out at page size and scrolled there for a moment,
 * under a guard object that puts the flat view back. Page positions are found one after the other
 * and remembered as long as the pictures' state holds.
 */
#include "rf/control/page_view_3d.h"

#include "platform/draw/painter_device.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/shown_changes.h"
#include "rf/engine/rows/operations/row_changes.h"

#include <cmath>

namespace {

constexpr int kMostPlaces = 256;
constexpr int kLongestSide = 16384;   // of a page, in pixels
constexpr double kMostDots = 1 << 25; // of all pictures together: larger pages get coarser ones

// The clicks, in the order of their numbers in "current.page.on.click".
constexpr std::pair<CVMouseAction, CVButton> kClicks[] = {
    {CVMouseAction::pressed, CVButton::left},       {CVMouseAction::released, CVButton::left},
    {CVMouseAction::pressed, CVButton::right},      {CVMouseAction::released, CVButton::right},
    {CVMouseAction::doubleClicked, CVButton::left}, {CVMouseAction::doubleClicked, CVButton::right},
};

// While this object lives, the report is laid out for a view as large as a page. `numbersPages` is only needed for
// painting, since numbering the pages takes a pass over all rows.
class PageLayout {
public:
    // The view is copied before it is changed, so the scrolling done while this object lives is
    // undone with the rest.
    PageLayout(RFInstance& instance, CVSize page, bool numbersPages = true)
        : m_instance(instance), m_view(instance.view), m_numbersPages(numbersPages) {
        RFView& view = instance.view;
        view.scrollX = view.splitX = 0;
        view.hasFocus = false;
        layOut(page);
    }
    // The saved view goes back first, and the layout for its size follows. An exception must not
    // leave a destructor, hence the wrapper.
    ~PageLayout() {
        m_instance.view = m_view;
        m_instance.view.lastRow = -1; // forces the totals of the page to be computed again
        rfWithoutExceptions([&] {
            layOut({m_view.width, m_view.height});
            rfInstanceComputeVisibleRows(m_instance);
        });
    }

private:
    // Laying out again is costly, so it happens only when the new size has changed the page
    // height. Without numbering, a report that is not paginated skips it even then.
    void layOut(CVSize size) {
        const int32_t before = m_instance.pages.pageHeight;
        m_instance.report->SetViewSize(size.width, size.height);
        if (m_instance.pages.pageHeight != before && (m_numbersPages || m_instance.pages.isPaginated))
            m_instance.report->Relayout(false);
    }

    RFInstance& m_instance;
    const RFView m_view;
    const bool m_numbersPages;
};

// A page begins with the first row that the one before had no room for. Nothing behind the last one.
std::optional<int32_t> rf3DNextPagePosition(const RFInstance& instance, int32_t position) {
    const RFPages& pages = instance.pages;
    if (pages.pageHeight < 1 || pages.totalHeight - position <= pages.pageHeight)
        return std::nullopt;
    // With pages of 1000 pixels and a row from 950 to 1050, the second page begins at 950 and
    // shows that row whole. A row from 0 to 2500 has no start behind the page's own, so the pages
    // begin at 0, 1000 and 2000. The result is thus greater than `position`, which lets the loop
    // in positionOf end.
    const int32_t end = position + pages.pageHeight;
    const int32_t row = rfInstanceRowPosition(instance, rfInstanceRowAtY(instance, end));
    return row > position && !pages.isPaginated ? row : end;
}

} // namespace

bool rfShows3DView(const RFInstance& instance) {
    return instance.report->viewport3D.quality > 0 && instance.display->isInWindow() && !instance.units.isOnPaper();
}

RF3DPageView::RF3DPageView(RFRowframeCtrl& control) : m_control(control), m_instance(control.instance()) {}

void RF3DPageView::showBlankPages() {
    m_isBlank = true;
    ReleaseBackBuffer();
}

void RF3DPageView::Paint(CVPictureDevice& device) {
    // The density is stored before arrange() runs, since it becomes part of the edition and limits
    // how finely pages are painted.
    const double before = std::exchange(m_density, cvDensityOf(device));
    if (m_arrangedAt != m_instance.changeCount || m_scene.view != m_control.window()->pictureSize() ||
        m_density != before)
        arrange();
    if (m_background)
        device.drawPicture(m_background, CVPoint());
    else
        device.fillRect(CVRect::at(0, 0, m_scene.view.width, m_scene.view.height), kWhite);
    m_scene.render(device);
}

// The number of changes, without requests that only turned pages.
uint32_t RF3DPageView::reportChanges() const {
    // Turning a page raises both counts, so the difference stays the same and the pictures are
    // kept, while m_arrangedAt, which holds the full count, still has the scene arranged again.
    return m_instance.changeCount - m_instance.states.of<RFShownChanges>().sceneRequests;
}

void RF3DPageView::lookAt(CVPoint point, const std::function<void(CVPoint)>& look) {
    if (m_edition.changes != reportChanges())
        arrange();
    const int place = m_scene.sheetAt(point);
    const auto page = m_pages.find(m_firstPage + place);
    if (place < 0 || page == m_pages.end() || !page->second.position)
        return;
    // The guard lives until `look` has returned or thrown, so the callback works on the page's
    // layout and the flat view comes back afterwards.
    const PageLayout layout(m_instance, m_edition.page, false);
    scrollTo(*page->second.position);
    look(m_scene.pointOnSheet(size_t(place), point));
}

void RF3DPageView::arrange() {
    m_background = m_control.parentBackground();
    const RFViewport3D& settings = m_instance.report->viewport3D;
    // These numbers are set before the expressions below are evaluated. The 0 stands for no
    // particular page; the loop further down sets the place before it evaluates a sheet's own
    // properties.
    RFDrawingState& drawing = m_instance.drawing;
    drawing.viewCurrentPage = uint32_t(settings.focalPage);
    drawing.viewPageAtPointer = uint32_t(m_placeAtPointer);
    drawing.viewPage = 0;
    const Edition edition{
        reportChanges(),
        std::clamp(rfInstanceEvalInteger(m_instance, kFirstRow, settings.visiblePages, 1), 0, kMostPlaces),
        {std::clamp(m_instance.units.toPixelsX(settings.pagesWidth), 1, kLongestSide),
         std::clamp(m_instance.units.toPixelsY(settings.pagesHeight), 1, kLongestSide)},
        m_control.window()->pictureSize(),
        m_density};
    const bool isRemarked = std::exchange(m_isRemarked, false);
    // Both flags are read and replaced in any case, so a remark is used up even when the edition
    // differs too. The first page begins at 0, and positionOf needs that entry to go on from.
    if (std::exchange(m_edition, edition) != edition || isRemarked) {
        m_pages.clear();
        m_positions = {0};
    }
    m_scene = {edition.view,
               {double(settings.cameraDistance), double(settings.cameraRotation), double(settings.cameraElevation),
                settings.isOrthogonal != 0}};
    // With focal page 5 at focal position 2 the first page is 4. With focal page 1 there it is 0,
    // a page outside the report, which still takes up its place with an empty picture.
    m_firstPage =
        int64_t(settings.focalPage) - rfInstanceEvalInteger(m_instance, kFirstRow, settings.focalPosition, 1) + 1;
    BuildPages(m_firstPage);
    // The map is sorted and has an entry for every place, so a sheet's index is its page number
    // minus m_firstPage. The mouse and lookAt() rely on this to get from a sheet to its page.
    for (auto& [number, page] : m_pages) {
        drawing.viewPage = uint32_t(number - m_firstPage + 1);
        m_scene.sheets.push_back(sheetOf(page));
    }
    // Read after the pages were built, so that changes counted meanwhile do not make the new scene
    // stale at once.
    m_arrangedAt = m_instance.changeCount;
    ++m_arrangements;
}

std::optional<uint32_t> RF3DPageView::arrangement() const {
    return m_arrangedAt == m_instance.changeCount ? std::optional(m_arrangements) : std::nullopt;
}

void RF3DPageView::forEachSheet(const std::function<void(size_t)>& visit) {
    const PageLayout layout(m_instance, m_edition.page);
    const int64_t current = m_instance.report->viewport3D.focalPage;
    for (const bool isCurrent : {true, false})
        for (const auto& [number, page] : m_pages)
            if (page.position && (number == current) == isCurrent) {
                scrollTo(*page.position);
                visit(size_t(number - m_firstPage));
            }
}

// Pages that stay in the scene keep their pictures.
void RF3DPageView::BuildPages(int64_t first) {
    const int64_t end = first + m_edition.places;
    std::erase_if(m_pages, [&](const auto& page) { return page.first < first || page.first >= end; });
    // Returning here spares the report two changes of layout when no page is lacking. After
    // turning from pages 4 to 6 on to 5 to 7, page 4 is dropped and just page 7 is painted.
    if (int(m_pages.size()) == m_edition.places)
        return;
    const PageLayout layout(m_instance, m_edition.page);
    for (int64_t number = first; number < end; ++number) {
        if (m_pages.contains(number))
            continue;
        const std::optional<int32_t> position = m_isBlank ? 0 : positionOf(number);
        const CVPicture picture = position ? paintPage(*position) : CVPicture();
        // A blank page is painted at position 0 but stored without one, so lookAt() and
        // forEachSheet() pass over it.
        m_pages[number] = {picture, {}, m_isBlank ? std::nullopt : position};
    }
}

// Needs the page layout in force and at least one known position. If three are known and page 5 is
// wanted, two more are added. Numbers below 1 skip the loop and give nothing.
std::optional<int32_t> RF3DPageView::positionOf(int64_t page) {
    while (std::ssize(m_positions) < page) {
        const std::optional<int32_t> next = rf3DNextPagePosition(m_instance, m_positions.back());
        if (!next)
            return std::nullopt;
        m_positions.push_back(*next);
    }
    return page < 1 ? std::nullopt : std::optional(m_positions[size_t(page - 1)]);
}

void RF3DPageView::scrollTo(int32_t position) {
    m_instance.view.scrollY = position;
    rfInstanceComputeVisibleRows(m_instance);
}

CVPicture RF3DPageView::paintPage(int32_t position) {
    const CVSize size = m_edition.page;
    // For 8 pages of 1024 by 1024 pixels the limit is the root of 4, a density of 2; for 128 such
    // pages it is 0.5. There is at least one place whenever a page is painted, so nothing is
    // divided by zero.
    const double finest = std::sqrt(kMostDots / m_edition.places / size.width / size.height);
    CVPictureDevice device = CVPictureDevice::dense(size, std::min(m_density, finest));
    const CVRect whole = CVRect::at(0, 0, size.width, size.height);
    scrollTo(position);
    rfPaintBackground(m_instance, device, rfReportBackground(m_instance), CVShape::rectangle(whole));
    if (!m_isBlank)
        rfPaintReport(m_instance, device, whole);
    return device.picture();
}

CVSceneSheet RF3DPageView::sheetOf(Page& page) {
    const RFViewport3D& settings = m_instance.report->viewport3D;
    const RFUnits& units = m_instance.units;
    const auto whole = [&](const RFProperty& property) {
        return rfInstanceEvalInteger(m_instance, kFirstRow, property);
    };
    const auto angle = [&](const RFProperty& property) { return double(whole(property)); };
    const auto factor = [&](const RFProperty& property) {
        return rfInstanceEvalInteger(m_instance, kFirstRow, property, 100) / 100.0;
    };
    const int reflection = whole(settings.reflection);
    // The reflection is made when first wanted and kept with the picture, so rearranging the scene
    // does not compute it again.
    if (reflection > 0 && page.picture && !page.reflection)
        page.reflection = cvReflectionOf(page.picture);
    return {.picture = page.picture,
            .reflection = page.reflection,
            .size = m_edition.page,
            .scaleX = factor(settings.scalingWidth),
            .scaleY = factor(settings.scalingHeight),
            .rotation = {angle(settings.rotationX), angle(settings.rotationY), angle(settings.rotationZ)},
            .translation = {double(units.toPixelsX(whole(settings.translationX))),
                            double(units.toPixelsY(whole(settings.translationY))),
                            double(units.toPixelsX(whole(settings.translationZ)))},
            .transparency = whole(settings.transparency),
            .reflectionStrength = reflection};
}

void RF3DPageView::takeMouse(const CVMouseEvent& event) {
    // The setting counts from 1, so 3 means pressing the right button. For 0 the subtraction wraps
    // to the largest size_t, which fails the range check below, and no click turns pages.
    const auto click = size_t(m_instance.report->viewport3D.turnsToClickedPage) - 1;
    if (event.action == CVMouseAction::moved)
        TrackPointer(event.point);
    else if (click < std::size(kClicks) && kClicks[click] == std::pair(event.action, event.button))
        SelectPageAtPointer(event.point);
}

void RF3DPageView::TrackPointer(std::optional<CVPoint> point) {
    if (m_instance.report->viewport3D.refreshesOnMouseOver < 1)
        return;
    // Places count from 1 here, and 0 means no page. Moving within the same page ends below
    // without repainting.
    const int place = point ? m_scene.sheetAt(*point) + 1 : 0;
    if (std::exchange(m_placeAtPointer, place) == place)
        return;
    ReleaseBackBuffer();
    m_control.window()->invalidateAll();
}

void RF3DPageView::SelectPageAtPointer(CVPoint point) {
    if (const int place = m_scene.sheetAt(point); place >= 0)
        selectPage(m_firstPage + place);
}

void RF3DPageView::turnBy(int pages) {
    const int64_t page = int64_t(m_instance.report->viewport3D.focalPage) + pages;
    // The page layout ends with this lambda, so the flat view is back before the page is selected.
    // No positions exist until the scene was arranged once, and then nothing is turned.
    const auto isInReport = [&] {
        const PageLayout layout(m_instance, m_edition.page);
        return positionOf(page).has_value();
    };
    if (!m_positions.empty() && isInReport())
        selectPage(page);
}

void RF3DPageView::selectPage(int64_t page) {
    const auto number = int32_t(std::clamp<int64_t>(page, INT32_MIN, INT32_MAX));
    if (std::exchange(m_instance.report->viewport3D.focalPage, number) == number)
        return;
    ReleaseBackBuffer();
    m_control.window()->invalidateAll();
}
