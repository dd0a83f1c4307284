/*
 * Runs the layout of one report, keeps what must last from one layout to the next, and answers the
 * model's questions about heights, lines and sheets. A layout first prepares nested children,
 * objects, totals and lines, and then sends an RFLayoutPass over the rows. It repeats the pass
 * while the fixed bands still grow, because the rows then need other places. For a preview the
 * pass is begun without placing a row and continued in slices of time; `m_begun` holds it until it
 * ends or another layout replaces it.
 */
#include "rf/engine/render/layout/layout_service.h"

#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/objects/nested/kept_connection.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/fixed_bands.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_pass.h"
#include "rf/engine/render/layout/nested_layout.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/above/printing.h"
#include "rf/engine/rows/totals/scattered_groups.h"
#include "rf/engine/rows/totals/totals.h"

#include <algorithm>

namespace {

// Rows of different groups never stand side by side.
void putRowsInLines(const RFInstance& instance) {
    const RFDataBuffer& rows = instance.columns->primary;
    // `placeInLine` has 16 bits, which limits the rows of a line. With three rows side by side and
    // a group that ends at the second row, the places run 0, 1, 0, 1, 2, 0: the row behind the
    // group opens a new line although the last one had room.
    const int most = std::min<int>(instance.rowsPerDetail, UINT16_MAX);
    for (int row = 0, place = 0; most > 1 && row < rows.rowCount(); ++row) {
        RFRowLayout& layout = rows.layout(row);
        layout.placeInLine = uint16_t(place);
        const bool endsGroup = layout.groupBreak && layout.groupBreak->firstEnding >= 0;
        place = endsGroup ? 0 : (place + 1) % most;
    }
}

} // namespace

RFLayoutService::RFLayoutService(RFInstance& instance) : sliding(instance), m_instance(instance) {}

// Stands here because the header only declares RFLayoutPass, and the unique_ptr needs the complete
// type to delete it.
RFLayoutService::~RFLayoutService() = default;

void RFLayoutService::placeRows(bool isFull) {
    // A child is laid out by its parent alone, and anew with every layout of the owner.
    if (const auto* nested = m_instance.states.find<RFNestedInfo>(); nested && nested->uses == 0)
        return;
    const RFKeptConnection connection(m_instance);
    prepare();
    // No guess is given, so rows that grow are measured in this pass.
    place(isFull, std::nullopt);
    if (RFPreviewMode* preview = m_instance.shownPreview())
        preview->settle();
}

void RFLayoutService::beginPlacing() {
    const RFKeptConnection connection(m_instance);
    prepare();
    m_hasGuesses = false;
    m_begun = std::make_unique<RFLayoutPass>(m_instance);
    m_begun->begin(true);
    // Rows that wait for their turn would otherwise keep the places of an earlier layout and could
    // show up among those already placed.
    m_begun->putRowsAside();
}

int RFLayoutService::rowsPlaced() const {
    // Without a begun pass, all rows count as placed.
    return m_begun ? m_begun->rowsPlaced() : m_instance.columns->primary.rowCount();
}

// False when time is over.
bool RFLayoutService::goOnUntil(std::chrono::steady_clock::time_point end) {
    // The clock is read after a portion, so a call places some rows even if `end` has already
    // passed. That way repeated calls get on however short their time is.
    constexpr int kRowsBetweenLooks = 16; // rows to place before the time is checked again
    const RFKeptConnection connection(m_instance);
    // When the report has changed, this pass is given up: the next painting lays out the report anew.
    while (!m_instance.isLayoutStale && m_begun->hasAllRows() && m_begun->goOn(kRowsBetweenLooks))
        if (std::chrono::steady_clock::now() > end)
            return false;
    // The pass is over here, either because no rows are left or because it was given up. Both
    // return true, so true alone does not tell that the places are up to date.
    m_begun.reset();
    // Whether the fixed bands must grow is asked only after the last row has its place. If they
    // do, all rows are placed again at once, without regard to `end`.
    if (!m_instance.isLayoutStale && rfGrowFixedBands(m_instance)) {
        place(false, std::nullopt);
        rfRendererOf(m_instance).invalidateAll();
    }
    return true;
}

void RFLayoutService::prepare() {
    if (RFNesting* nesting = m_instance.states.find<RFNesting>()) {
        ++nesting->generation;
        rfForEachNestedChild(m_instance, [&](RFInstance& child) { rfNestedInheritSettings(child, m_instance); });
    }
    arrangeBands();
}

void RFLayoutService::arrangeBands() {
    m_repeated.reset();
    rfArrangeObjects(*m_instance.report);
    m_instance.report->UpdatePrintMetrics();
    // The groups come before `putRowsInLines`, which reads the group breaks of the rows to begin
    // new lines.
    m_instance.totals->refreshGroups(RFTotals::GroupOrder::keep);
    rfTellScatteredGroups(m_instance);
    putRowsInLines(m_instance);
    if (gridColumns)
        gridColumns->sizeToRows();
}

void RFLayoutService::place(bool isFull, std::optional<int32_t> guess) {
    constexpr int kMostRounds = 5; // each round may move other rows to the top of the pages
    m_begun.reset();
    // The first round runs in any case, the others only if a fixed band has grown. The limit is
    // tested before the call, so that after the fifth round no band grows without a pass that
    // makes room for it.
    for (int round = 1; round == 1 || (round <= kMostRounds && rfGrowFixedBands(m_instance)); ++round) {
        RFLayoutPass pass(m_instance, guess);
        // Only the first round may measure the header, footer and summary bands from scratch; the
        // later ones just place the rows anew.
        pass.run(isFull && round == 1);
        m_hasGuesses = pass.hasGuessed();
    }
    m_nextToMeasure = 0;
}

void RFLayoutService::forgetPlaces() {
    m_begun.reset();
    // Everything about the pages goes back to its default except their height, which `setViewSize`
    // finds and not the layout.
    m_instance.pages = {.pageHeight = m_instance.pages.pageHeight};
    const RFDataBuffer& rows = m_instance.columns->primary;
    for (int row = 0; row < rows.rowCount(); ++row) {
        RFRowLayout* const layout = rows.findLayout(row);
        // The first row without a layout ends the loop; those behind it are taken to have none
        // either.
        if (!layout)
            return;
        // `measuredHeight` is left alone, so that a later layout with a guess can still use it.
        layout->top = layout->height = 0;
        layout->page = layout->groupPage = 1;
        layout->headers = nullptr;
    }
}

void RFLayoutService::setViewSize(int32_t width, int32_t height) {
    if (m_instance.units.isPreview && !m_instance.preview)
        m_instance.report->UpdatePrintMetrics();
    if (RFPreviewMode* preview = m_instance.shownPreview())
        return preview->setWindowSize({std::max(width, 0), std::max(height, 0)});
    // In a window, a size set in the report wins over the given one, and 0 means that the window
    // decides. On paper the given size stands.
    if (const RFReportSettings& settings = m_instance.report->settings; !m_instance.units.isOnPaper()) {
        width = settings.viewWidth > 0 ? m_instance.units.toPixelsX(settings.viewWidth) : width;
        height = settings.viewHeight > 0 ? m_instance.units.toPixelsY(settings.viewHeight) : height;
    }
    const std::pair before(m_instance.view.width, m_instance.pages.pageHeight);
    m_instance.view.width = std::max(width, 0);
    m_instance.view.height = height;
    // Comes after the new view size is stored, since the places of the bands are worked out from
    // the instance.
    m_instance.pages.pageHeight = rfBandPlaces(m_instance).rows.height();
    // Letters are wrapped at the width of the window and fill its height, so that they depend on its size.
    m_instance.isLayoutStale |= m_instance.presentation == RFPresentation::richText &&
                                before != std::pair(m_instance.view.width, m_instance.pages.pageHeight);
}

void RFLayoutService::findContentWidth() {
    rfInstanceComputeContentWidth(m_instance);
}

void RFLayoutService::rowsChanged(const RFRowsEvent& event) {
    if (event.change == RFRowsChange::deleted && event.row >= 0)
        rfInstanceKeepRowsInView(m_instance, event.row);
    if (event.change == RFRowsChange::itemChanged && m_instance.columns->primary.isRow(event.row)) {
        // Rows side by side share the height of their line, so the line is looked up and not the
        // row itself. A height of -1 means not measured.
        if (RFRowLayout* layout = m_instance.columns->primary.findLayout(lineOf(event.row))) {
            layout->measuredHeight = -1;
            layout->lowItemsFor = 0;
        }
    }
    const RFDataBuffer& hidden = m_instance.columns->filtered;
    for (int row = 0; event.change == RFRowsChange::ordered && row < hidden.rowCount(); ++row)
        if (RFRowLayout* layout = hidden.findLayout(row))
            layout->measuredHeight = -1; // what changes it meanwhile is not noticed
    sliding.beginRow();
    if (gridColumns)
        gridColumns->rowsChanged(event);
}

// Whether the height of a row depends on that row alone. Computed fields may depend on other rows, columns do not.
bool RFLayoutService::dependsOnRowsAlone() const {
    return !m_instance.hasRowProperties &&
           std::ranges::all_of(m_instance.report->detail->objects, [](const auto& object) {
               return !object->flags.has(RFObjectFlag::heightAutosize) || object->kind == RFObjectKind::column;
           });
}

bool RFLayoutService::keepsHeight(int row) const {
    const RFBand& detail = *m_instance.report->detail;
    const bool isInPages = m_instance.pages.isPaginated || m_instance.units.isOnPaper();
    // A stale layout has no height worth comparing. On pages the height may also depend on where
    // the row stands, because long texts and nested reports go on over the page end.
    if (m_instance.isLayoutStale || isInPages || !dependsOnRowsAlone() || m_instance.rowsPerDetail > 1 ||
        !m_instance.columns->primary.isRow(row))
        return false;
    const RFRowPass pass(*m_instance.columns);
    return rfBandHeightForRow(m_instance, detail, row) == m_instance.columns->primary.layout(row).height;
}

bool RFLayoutService::keepsOtherHeights(const RFRowsEvent& event) const {
    using enum RFRowsChange;
    const bool movesOthers = event.change == inserted || event.change == deleted || event.change == ordered;
    // With three rows in a line, deleting row 1 pulls row 3 up beside rows 0 and 2, so that lines
    // get other rows and perhaps other heights. A changed item leaves the others alone only if its
    // row and column are known.
    const bool areOthersSame = (movesOthers && m_instance.rowsPerDetail < 2) || // else they stand in other lines
                               (event.change == itemChanged && event.row >= 0 && event.column > 0);
    return areOthersSame && dependsOnRowsAlone();
}

bool RFLayoutService::hidesRepeated(const RFGob& object, int row) {
    if (m_instance.report->settings.sparse.empty() || !m_instance.units.isOnPaper() || m_instance.isQueryMode ||
        object.band->kind != RFBandKind::detail || !m_instance.columns->primary.isRow(row))
        return false;
    // Made when first asked for and kept for the following rows, until a new arrangement or a
    // change of the objects drops it. `moveTo` must come before `hides`, which answers for the
    // current row.
    if (!m_repeated)
        m_repeated.emplace(m_instance);
    m_repeated->moveTo(row);
    return m_repeated->hides(object);
}

void RFLayoutService::forget(const RFGob& object) {
    m_repeated.reset();
    if (gridColumns)
        gridColumns->forget(object);
}

int RFLayoutService::lineOf(int row) const {
    return RFStrip(m_instance).lineOf(row);
}

int RFLayoutService::sheetsAcross() const {
    constexpr int64_t kMost = 1000; // limits the paper for an object at an absurd position
    const bool hasColumns = m_instance.report && m_instance.report->settings.print.columns > 1;
    if (hasColumns || m_instance.presentation == RFPresentation::label)
        return 1;
    // At least 1, because it is the divisor below.
    const int64_t usable = std::max(m_instance.view.width - m_instance.view.marginLeft, 1);
    const int64_t content = m_instance.units.toPixelsX(m_instance.contentWidth);
    // Rounds up: with 750 usable pixels, 1500 pixels of content take (1500 + 749) / 750 = 2 sheets
    // and 1501 take 3. Empty content gives 0, which is raised to one sheet. The sum has 64 bits,
    // so a huge width does not overflow.
    return int(std::clamp<int64_t>((content + usable - 1) / usable, 1, kMost));
}

std::vector<RFGob*> RFLayoutService::objectsOfGridColumn(const RFGob& head) const {
    return gridColumns ? gridColumns->objectsOf(head) : std::vector<RFGob*>();
}

std::optional<std::vector<const RFDataGob*>> RFLayoutService::shownGridColumns() const {
    // No value means that the report is no grid, while an empty list means a grid that shows no
    // column.
    if (!gridColumns)
        return std::nullopt;
    std::vector<const RFDataGob*> objects;
    for (const RFGridColumn& column : gridColumns->shown())
        objects.push_back(column.object);
    return objects;
}
