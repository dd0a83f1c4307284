// The walk over the bands: which of them are seen, what lies behind them, and their objects.
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/shared_fields.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/label_layout.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/layout/sliding_objects.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/paint/items/rich_texts.h"
#include "rf/engine/render/paint/marks/missing_rows.h"
#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/above/printing.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/sheet_totals.h"

#include <algorithm>

namespace {

// The object of a nested report that hides the background colours of its bands; null when they are shown.
const RFReportGob* objectWithoutGrounds(const RFInstance& instance) {
    const auto* nested = instance.states.find<RFNestedInfo>();
    const bool hides = nested && nested->object && !nested->object->options.has(RFReportOption::showsBackground);
    return hides ? nested->object : nullptr;
}

// Bands show their own ground on paper, in previews and inside another report only when the definition asks for it.
bool paintsBackgrounds(const RFInstance& instance) {
    if (objectWithoutGrounds(instance))
        return false;
    const RFPrintSettings& print = instance.report->settings.print;
    if (instance.units.isPrinting)
        return print.hasBackground;
    return !instance.units.isPreview || print.previewHasBackground;
}

// Nothing is painted for a crosstab that has neither rows nor the crosstab object that would make them.
bool isEmptyCrosstab(const RFInstance& instance) {
    const auto isCrosstab = [](const auto& object) { return object->kind == RFObjectKind::crosstab; };
    const RFBand* foreground = instance.report->foreground.get();
    return instance.presentation == RFPresentation::crosstab && instance.columns->primary.rowCount() == 0 &&
           !(foreground && std::ranges::any_of(foreground->objects, isCrosstab));
}

// Borders of its first objects, and the line between pages, reach into what stands above a band.
constexpr int32_t kReachAbove = 2;

// Enlarges the clip area on paper, so that frames around objects at the margin or at the end of the band are complete.
CVRect withRoomForFrames(const RFInstance& instance, CVRect clip) {
    if (!instance.units.isOnPaper())
        return clip;
    const RFBorderWidths frame = GetBorderMetrics(instance, RFBorderStyle::box);
    // Further sheets to the right have no margin. They begin with the rest of what the edge has cut.
    const bool isAtMargin = instance.view.sheetAcross == 0;
    return {clip.left - (isAtMargin ? frame.left : 0), clip.top, clip.right, clip.bottom + frame.bottom};
}

bool isLetterOnPaper(const RFInstance& instance) {
    return instance.presentation == RFPresentation::richText && instance.units.isOnPaper();
}

// Whether an object has the same left and right edge in every row, and draws nothing beyond them but its border.
bool standsStill(const RFGob& object) {
    const bool isText = object.isField() || object.kind == RFObjectKind::text;
    if (!isText || object.labelOriginal || object.flags.hasAny({RFObjectFlag::slideLeft, RFObjectFlag::sizeToDisplay}))
        return false;
    const auto& box = static_cast<const RFLetteredGob&>(object);
    const auto isConstant = [](const RFProperty& property) { return !property || property->isConstant(); };
    return isConstant(box.x) && isConstant(box.width) && isConstant(box.font.escapement) &&
           rfDesignedValue(box.font.escapement) == 0;
}

int rowWithin(const RFInstance& instance, int row) {
    return std::clamp(row, 0, std::max(0, instance.columns->primary.rowCount() - 1));
}

} // namespace

void rfPaintReport(RFInstance& instance, CVDevice& device, const CVRegion& update) {
    rfWarnOfDefinition(instance);
    RFPaintService(instance, device, update).VisitRowframe(*instance.report);
}

RFPaintService::RFPaintService(RFInstance& instance, CVDevice& device, const CVRegion& update)
    : m_instance(instance), m_device(device), m_witness(dynamic_cast<RFPaintWitness*>(&device)), m_update(update),
      m_updateBounds(update.bounds()), m_isUpdateWhole(update.isRectangle()), m_places(rfBandPlaces(instance)),
      m_style(rfThemeGetReportStyle(instance)), m_repeated(instance) {}

int RFPaintService::VisitRowframe(RFRowframe& report) {
    if (m_update.isEmpty() || isEmptyCrosstab(m_instance))
        return 1;
    CVSavedState saved(m_device);
    m_device.clip(m_update);
    paintPane(report, false);
    if (m_instance.view.splitX > 0)
        paintPane(report, true);
    if (!m_instance.isNestedChild)
        rfPaintMissingRowsNote(m_instance, m_device, m_places.whole);
    return 1;
}

void RFPaintService::paintPane(RFRowframe& report, bool isSecond) {
    const CVRect pane = rfPaneRect(m_instance, isSecond);
    if (!needsPaint(pane))
        return;
    m_isSecondPane = isSecond;
    m_objectsBeside.clear();
    std::optional<CVSavedState> saved;
    if (m_instance.view.splitX > 0) {
        saved.emplace(m_device);
        m_device.clip(pane);
    }
    if (report.background)
        report.background->Accept(*this);
    for (const auto& header : report.headers)
        header->Accept(*this);
    report.detail->Accept(*this);
    report.footer->Accept(*this);
    paintGridLines();
    paintCurrentRowMark();
    if (report.foreground)
        report.foreground->Accept(*this);
}

int RFPaintService::VisitBackgroundBand(RFBand& band) {
    paintFixedBand(band, m_places.whole, m_instance.view.lastRow);
    return 1;
}

int RFPaintService::VisitForegroundBand(RFBand& band) {
    paintFixedBand(band, m_places.whole, m_instance.view.lastRow);
    return 1;
}

int RFPaintService::VisitHeaderBand(RFBand& band) {
    const size_t level = rfHeaderPlace(band);
    const CVRect& place = m_places.headers[level];
    // In a crosstab, the heading of a total reaches down to the rows. The gap between two headers gets their
    // background, because no grid line covers it there.
    if (m_instance.presentation == RFPresentation::crosstab && level + 1 < m_places.headers.size())
        paintBandBackground(band, kFirstRow, {place.left, place.bottom, place.right, m_places.headers[level + 1].top},
                            false);
    paintFixedBand(band, place, m_instance.view.firstRow);
    return 1;
}

int RFPaintService::VisitFooterBand(RFBand& band) {
    paintFixedBand(band, m_places.footer, m_instance.view.lastRow);
    return 1;
}

int RFPaintService::VisitDetailBand(RFBand&) {
    const CVRect rows = m_places.rows;
    const CVRect reach{rows.left, rows.top - 1, rows.right, rows.bottom};
    const CVRect seen = reach.intersected(m_updateBounds);
    if (rows.isEmpty() || seen.isEmpty() || m_instance.columns->primary.rowCount() == 0)
        return 1;
    CVSavedState saved(m_device);
    // Pictures and frames of a letter may be in the margins.
    m_device.clip(withRoomForFrames(m_instance, isLetterOnPaper(m_instance)
                                                    ? m_updateBounds
                                                    : CVRect{seen.left, reach.top, seen.right, reach.bottom}));
    m_focusFrame.reset();
    rfForEachStripBand(m_instance, rfClientToStripY(m_instance, m_places, std::max(seen.top - 1, rows.top)),
                       rfClientToStripY(m_instance, m_places, std::min(seen.bottom + kReachAbove, rows.bottom)),
                       [&](const RFStripBand& band) { paintStripBand(band); });
    if (m_focusFrame)
        paintFocusFrame(*m_focusFrame);
    return 1;
}

void RFPaintService::paintFixedBand(RFBand& band, const CVRect& rect, int row) {
    if (!needsPaint(rect))
        return;
    row = rowWithin(m_instance, row);
    paintBandBackground(band, row, rect, false);
    const CVPoint origin{rfInstanceReportToClientX(m_instance, 0, m_isSecondPane), rect.top};
    paintObjects(band, {.origin = origin, .clip = withRoomForFrames(m_instance, rect), .row = row});
}

void RFPaintService::paintStripBand(const RFStripBand& band) {
    if (m_instance.printJob)
        m_instance.printJob->PumpPrintMessages();
    const int32_t top = rfStripToClientY(m_instance, m_places, band.top);
    CVRect rect{m_places.rows.left, top, m_places.rows.right, rfStripToClientY(m_instance, m_places, band.bottom)};
    if (!needsPaint({rect.left, rect.top - kReachAbove, rect.right, rect.bottom + 1}))
        return;
    if (isLetterOnPaper(m_instance)) {
        rect = rect.intersected(m_places.rows);
        if (rect.isEmpty()) // it begins on the next page
            return;
    }
    const bool isDetail = band.band->kind == RFBandKind::detail;
    const bool isAlone = m_instance.rowsPerDetail < 2;
    const bool isSelected = isDetail && m_instance.columns->primary.layout(band.row).isSelected;
    const bool isHighlighted = isSelected && isAlone && !isOnPaper();

    const bool isNode = isSelectedNode(band);
    paintBandBackground(*band.band, band.row, rect,
                        isHighlighted || (isNode && (isDetail || band.band->background.color)));
    Place place{.origin = {rfInstanceReportToClientX(m_instance, 0, m_isSecondPane), top},
                .clip = withRoomForFrames(m_instance, {rect.left, rect.top - 1, rect.right, rect.bottom}),
                .row = band.row,
                .isHighlighted = isHighlighted,
                .isSelectedNode = isNode};
    if (!isAlone)
        place.rowsInLine = RFStrip(m_instance).rowsInLine(band.row);
    if (isDetail)
        m_repeated.moveTo(band.row);
    if (!rect.isEmpty()) { // folded rows of a tree show no borders
        paintObjects(*band.band, place);
        paintTreeMarks(band, place);
    }
    if (isDetail && m_instance.presentation == RFPresentation::label && m_instance.units.isPreview)
        rfPaintLabelGuides(m_device, *m_instance.report, place.origin);
    // In a window, pages are only noticed by the group headers that each of them repeats. Reports without groups have
    // no line.
    if (band.startsPage && !m_instance.report->groups.empty() && !m_instance.report->settings.hidesGrayLine)
        paintPageLine(isDetail ? rect.top : rect.top - 2, band.row);
}

void RFPaintService::paintBandBackground(const RFBand& band, int row, const CVRect& rect, bool isHighlighted) {
    if (!paintsBackgrounds(m_instance))
        return rfWarnOfUnprintedColor(m_instance, row, band, objectWithoutGrounds(m_instance));
    if (const RFThemeColor color = isHighlighted ? selectionColor() : themeColorOf(band))
        m_device.fillRect(rect, *color);
    else
        rfPaintBackground(m_instance, m_device, rfReadBackground(m_instance, row, band.background),
                          CVShape::rectangle(rect));
}

RFThemeColor RFPaintService::themeColorOf(const RFBand& band) const {
    if (!band.background.color)
        return band.kind == RFBandKind::header ? m_style.bareHeader : std::nullopt;
    switch (band.kind) {
    case RFBandKind::header:
        return m_style.header;
    case RFBandKind::detail:
        return m_style.detail;
    case RFBandKind::footer:
        return m_style.footer;
    case RFBandKind::summary:
        return m_style.summary;
    default:
        return std::nullopt;
    }
}

// The line that shows in a window where a page ends.
void RFPaintService::paintPageLine(int32_t y, int row) {
    const CVColor ground = rfDetailBandColor(m_instance, row);
    const auto otherThanGround = [&](CVSystemColor usual, CVSystemColor instead) {
        return GetSysColor(usual) == ground ? GetSysColor(instead) : GetSysColor(usual);
    };
    const int32_t right = m_places.rows.right;
    m_device.fillRect({0, y, right, y + 1}, otherThanGround(CVSystemColor::light, CVSystemColor::buttonHighlight));
    m_device.fillRect({0, y + 1, right, y + 2},
                      otherThanGround(CVSystemColor::buttonShadow, CVSystemColor::darkShadow));
}

// Which objects of a band lie left or right of the painted area in every row. A wide report prints on several sheets
// across, and each shows only a few of its objects.
const std::vector<bool>& RFPaintService::objectsBeside(const RFBand& band, const Place& place) {
    std::vector<bool>& beside = m_objectsBeside[&band];
    if (beside.size() == band.objects.size())
        return beside;
    const int32_t reach = m_device.metrics().dpiX; // more than the width of any border
    beside.clear();
    for (const auto& object : band.objects) {
        const int32_t left = standsStill(*object) ? place.origin.x + rfObjectRowX(m_instance, *object, place.row) : 0;
        const int32_t right = left + (standsStill(*object) ? object->GetWidth(m_instance, place.row) : 0);
        beside.push_back(standsStill(*object) &&
                         (right + reach < m_updateBounds.left || left - reach > m_updateBounds.right));
    }
    return beside;
}

void RFPaintService::paintObjects(RFBand& band, const Place& place) {
    const bool isLetter = rfIsLetterBand(band);
    if (isLetter) {
        const Told told(m_witness, band, nullptr, place.row);
        rfPaintLetterBand(m_instance, m_device, band, place.row, place.origin, place.clip);
    }
    if (band.objects.empty())
        return;
    m_place = place;
    m_place.hasGrowingText = std::ranges::any_of(
        band.objects, [](const auto& object) { return object->flags.has(RFObjectFlag::heightAutosize); });
    const RFRowPass pass(*m_instance.columns); // functions of the host take neither rows nor objects away meanwhile
    rfLayoutOf(m_instance).sliding.beginRow();
    const RFSharedFields fields(m_instance, place.row);
    const std::vector<bool>& beside = objectsBeside(band, place);
    const bool isMarked = marks() != nullptr;
    const bool hidesRepeated = band.kind == RFBandKind::detail && !m_instance.isQueryMode;
    const bool isLaterColumn = m_instance.view.printColumn > 1;
    for (size_t i = 0; i < band.objects.size(); ++i) {
        if (m_instance.printJob && m_instance.printJob->isCancelled())
            return;
        if (i < beside.size() && beside[i])
            continue;
        RFGob& object = *band.objects[i];
        if (isLaterColumn && object.flags.has(RFObjectFlag::firstNewspaperColumnOnly))
            continue;
        if ((isLetter && rfIsInputField(object)) || !rfIsVisibleInLine(m_instance, object, place.row))
            continue;
        if (hidesRepeated && m_repeated.hides(object))
            continue;
        m_place.clip = object.labelOriginal ? rfCutAtLabel(object, place.origin, place.clip) : place.clip;
        // A title that stands only once may run across all newspaper columns.
        std::optional<RFSheetTotals> totals;
        if (m_instance.view.printColumn == 1 && object.flags.has(RFObjectFlag::firstNewspaperColumnOnly)) {
            m_place.clip.right = std::max(m_place.clip.right, m_updateBounds.right);
            totals.emplace(m_instance, m_instance.report->settings.print.columns);
        }
        const Told told(m_witness, band, &object, place.row);
        if (isMarked || place.isSelectedNode)
            paintMarkedObject(object);
        else
            object.Accept(*this);
    }
}
