/*
 * Paints a whole report into one enhanced or Windows metafile and can write that picture to a
 * file. rfBuildMetafile lets paintWhole change the view through a WholeView, find a size, lay the
 * report out anew and paint it. When paintWhole returns, the WholeView has put the old view back,
 * and only then does rfBuildMetafile lay out the report for the screen again. That order matters,
 * since a layout made earlier would be that of the picture.
 */
#include "rf/output/saveas/metafile_output.h"

#include "include/rowframe.h"
#include "platform/files.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/layout/nested_width.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/above/printing.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/log.h"
#include "runtime/metafile/metafile.h"

namespace {

constexpr std::u16string_view kDescription = u"Corvane Rowframe Enhanced Metafile\\0\\0\\0";
// In pixels, added to the right of the content.
constexpr int kRightBorder = 8;
// The size of a graph in an enhanced metafile when the caller gives none.
constexpr CVSize kScreen = {1920, 1080};

// While it lives the report is seen from its top left corner, as on a screen without an end.
class WholeView {
public:
    // The old state is copied by the member initialisers, before the body changes it. The width is
    // kept as a start for the layout.
    explicit WholeView(RFInstance& instance)
        : m_instance(instance), m_view(instance.view), m_pages(instance.pages), m_wasPreview(instance.units.isPreview),
          m_preview(std::move(instance.preview)) {
        instance.units.isPreview = false;
        instance.view = {.width = m_view.width, .isWhole = true};
        instance.pages = {};
        // A new generation here and in the destructor keeps measures of one view from being used
        // in the other.
        ++instance.metricsGeneration;
    }
    ~WholeView() {
        m_instance.units.isPreview = m_wasPreview;
        m_instance.preview = std::move(m_preview);
        m_instance.view = m_view;
        m_instance.pages = m_pages;
        ++m_instance.metricsGeneration;
        m_instance.totals->pageChanged();
        m_instance.isLayoutStale = true;
    }
    // A copy would put the old view back a second time.
    WholeView(const WholeView&) = delete;

private:
    RFInstance& m_instance;
    const RFView m_view;
    const RFPages m_pages;
    const bool m_wasPreview;
    std::unique_ptr<RFPreviewMode> m_preview; // put aside, as it would restore its own view
};

// Needs a living WholeView, since it lays the report out and may change the width of the view.
CVSize ownSize(RFRowframe& report, int format) {
    RFInstance& instance = report.instance;
    if (instance.presentation == RFPresentation::graph && format == RF_SAVE_EMF)
        return kScreen;
    const bool isLetter = instance.presentation == RFPresentation::richText; // it has no objects to make it wide
    if (isLetter)
        instance.view.width = rfUsualLetterWidth(instance);
    const int64_t rows = report.Relayout(true);
    const RFBandPlaces places = rfBandPlaces(instance);
    int64_t height = places.footer.bottom + rows;
    rfInstanceComputeContentWidth(instance);
    report.forEachObject([&](RFGob& object) {
        // An object that fills the display decides the height alone, in place of the sum of bands
        // and rows, and may widen the content.
        if (!object.flags.has(RFObjectFlag::sizeToDisplay))
            return;
        height = instance.units.toPixelsY(rfObjectRowHeight(instance, object, 0));
        instance.contentWidth = std::max(instance.contentWidth, object.designedRight());
    });
    rfInstanceFitNestedReportWidth(instance);
    const int64_t width =
        isLetter ? instance.view.width : int64_t(instance.units.toPixelsX(instance.contentWidth)) + kRightBorder;
    // Both sides are reckoned in 64 bits and limited here, so a huge report arrives as a huge size
    // that paintWhole refuses and does not wrap round to a small one.
    return {int(std::clamp<int64_t>(width, 1, INT32_MAX)), int(std::clamp<int64_t>(height, 1, INT32_MAX))};
}

std::optional<RFMetafile> paintWhole(RFRowframe& report, int format, CVSize size) {
    RFInstance& instance = report.instance;
    const WholeView view(instance);
    // One side of 0 is enough to replace both: {640, 0} gives the report's own size.
    if (size.width == 0 || size.height == 0)
        size = ownSize(report, format);
    if (std::min(size.width, size.height) < 1 || std::max(size.width, size.height) > CVMetafileWriter::kLargestSide)
        return std::nullopt;
    // Size, layout and visible rows build on each other in this order, and painting needs all
    // three.
    report.SetViewSize(size.width, size.height);
    report.Relayout(true);
    rfInstanceComputeVisibleRows(instance);

    const std::unique_ptr<ShrMetafile> file =
        format == RF_SAVE_EMF ? ShrMakeEnhancedMetafile(size, kDescription) : ShrMakeWindowsMetafile(size);
    CVMetafileDevice device(*file);
    const CVRect whole{0, 0, size.width, size.height};
    // The background goes first, as the report is painted over it.
    rfPaintBackground(instance, device, rfReportBackground(instance), CVShape::rectangle(whole));
    rfPaintReport(instance, device, whole);
    return RFMetafile{file->finish(), file->hundredthsOfMillimetre()};
}

} // namespace

std::optional<RFMetafile> rfBuildMetafile(RFRowframe& report, int format, CVSize size) {
    RFInstance& instance = report.instance;
    // WholeView sets isWhole, so a call that comes while a picture is being painted ends here and
    // does not nest.
    if (instance.units.isPrinting || instance.view.isWhole)
        return std::nullopt;
    std::optional<RFMetafile> picture = paintWhole(report, format, size);
    // Needed without a picture too, as paintWhole may have changed the layout before it gave up.
    report.Relayout(true);
    rfInstanceComputeVisibleRows(instance);
    rfRendererOf(instance).invalidateAll();
    return picture;
}

int rfSaveAsMetafile(RFRowframe& report, const RFSaveAsInfo& info) {
    const std::optional<RFMetafile> picture = rfBuildMetafile(report, info.format);
    if (!picture) {
        ShrLog(ShrLogSeverity::warning, info.file + u": a metafile holds the whole report in at most 32767 pixels");
        return RF_FAILED;
    }
    // Opened only once the picture exists, so a report that is too large does not touch the file.
    CVOutputFile file(info.file);
    // The bytes of a Windows metafile come without this header, which has to stand in front of
    // them.
    if (info.format == RF_SAVE_WMF)
        file.write(ShrPlaceableHeader(picture->hundredthsOfMillimetre));
    return file.write(picture->bytes) && file.commit() ? report.RowCount() : RF_FAILED;
}
