// Paints a window: the report's background, its panes, and the bar between them.
#include "platform/draw/painter_device.h"
#include "rf/control/page_view_3d.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/control/rows/heading_sort.h"
#include "rf/control/rows/unsaved_rows.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/preview/preview.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace {

constexpr int kUnseen = 100; // percent of transparency

CVRect wholeOf(const CVDevice& device) {
    return {0, 0, device.metrics().size.width, device.metrics().size.height};
}

void paintSplitBar(CVDevice& device, const RFView& view) {
    device.fillRect(CVRect::at(view.splitX, 0, rfSplitBarWidth() - 1, view.height),
                    GetSysColor(CVSystemColor::buttonShadow));
}

} // namespace

// The line length is first turned into whole pixels. At 4 bytes each, a width of 100 needs 400
// bytes: 399 / 4 gives 99 and is refused. Padded lines pass, and a negative length fails.
bool rfIsCanvas(const RFCanvas* canvas) {
    return canvas && canvas->pixels && canvas->width > 0 && canvas->height > 0 &&
           canvas->bytes_per_line / int(sizeof(*canvas->pixels)) >= canvas->width;
}

// An unusable canvas gives an empty picture. The copy is needed because in parentBackground the
// result outlives the pixels, which are a local buffer there.
CVPicture rfPictureOf(const RFCanvas* canvas) {
    if (!rfIsCanvas(canvas))
        return {};
    const CVSize size{canvas->width, canvas->height};
    CVPictureDevice copy(size); // the pixels stay the host's
    copy.drawPicture(CVPictureDevice(canvas->pixels, size, canvas->bytes_per_line).picture(), wholeOf(copy));
    return copy.picture();
}

void RFRowframeCtrl::EraseBackground(CVDevice& device) {
    const RFView& view = m_instance.view;
    if (m_instance.units.isPreview) {
        // A report without a background colour leaves the device as it is.
        if (!rfReportBackground(m_instance).hasNoColor)
            device.fillRect(wholeOf(device), GetSysColor(CVSystemColor::buttonFace));
        return;
    }
    const CVRect ground = !canShow() ? wholeOf(device) : CVRect{0, 0, view.width, view.height};
    rfPaintBackground(m_instance, device, rfReportBackground(m_instance), CVShape::rectangle(ground));
}

CVPicture RFRowframeCtrl::parentBackground() const {
    if (!m_parent)
        return {};
    const CVSize size = m_window->pictureSize();
    // All bits set is opaque white, which remains wherever the parent paints nothing.
    std::vector<uint32_t> pixels(size_t(size.width) * size_t(size.height), ~0u);
    const RFCanvas canvas{pixels.data(), size.width, size.height, size.width * int(sizeof(uint32_t))};
    // The message carries the address of the canvas as a number. Canvas and pixels are locals, so
    // the parent has to paint before tellParent returns. The cast compiles only where pointers
    // have 64 bits.
    tellParent(RFM_PAINTPARENTBACKGROUND, std::bit_cast<int64_t>(&canvas), handle());
    return rfPictureOf(&canvas);
}

void RFRowframeCtrl::paintParentBackground(CVDevice& device) const {
    if (m_parent && rfReportBackground(m_instance).hasNoColor && !rfShows3DView(m_instance))
        device.drawPicture(parentBackground(), CVPoint());
}

void RFRowframeCtrl::Paint(CVPictureDevice& device, const CVRegion& area) {
    const RFView& view = m_instance.view;
    const CVSavedState saved(device);
    device.clip(area);
    if (RF3DPageView* pages = canShow() ? pageView() : nullptr)
        return pages->Paint(device);
    EraseBackground(device);
    if (!canShow() || view.width <= 0 || view.height <= 0)
        return;
    // Has to be taken between the background and the rows, so that it shows the ground alone. With
    // a transparency of 30 it is drawn at the end with 100 - 30 = 70 percent transparency, and so
    // makes up 30 percent of the colour.
    const CVPicture ground = m_transparency > 0 ? device.picture() : CVPicture();
    if (RFPreview* preview = rfPreviewOf(m_instance)) {
        preview->PaintPreviewPage(device, area);
    } else {
        device.clip(CVRect{0, 0, view.width, view.height});
        rfPaintReport(m_instance, device, area);
        rfPaintSortArrows(m_instance, device);
        rfPaintUnsavedRows(m_instance, device);
    }
    // The bar comes after the panes, so that they cannot cover it.
    if (view.splitX > 0)
        paintSplitBar(device, view);
    // For a transparent window: the background is painted again over the finished report, so that it seems to shine
    // through.
    if (ground)
        device.drawPicture(ground, wholeOf(device), {0, 0, ground.size().width, ground.size().height},
                           kUnseen - m_transparency);
}

// Draws straight into the host's pixels. False means that the canvas cannot be used; nothing is
// painted then.
bool RFRowframeCtrl::paintForHost(const RFCanvas* canvas, std::optional<CVRect> area) {
    if (!rfIsCanvas(canvas))
        return false;
    bringUpToDate();
    CVPictureDevice device(canvas->pixels, {canvas->width, canvas->height}, canvas->bytes_per_line);
    Paint(device, area ? area->intersected(wholeOf(device)) : wholeOf(device));
    return true;
}

void RFRowframeCtrl::SetTransparency(int percent) {
    percent = std::clamp(percent, 0, kUnseen);
    // The value is stored even while there is no window. Asking for 130 when 100 is set repaints
    // nothing, since 130 has been clamped to 100.
    if (std::exchange(m_transparency, percent) != percent && m_window)
        m_window->invalidateAll();
}

void RFRowframeCtrl::OnSetRedraw(bool isOn) {
    // Goes on only when redrawing changes from off to on. Turning it on twice compares false with
    // true and returns; turning it off just sets the flag.
    if (std::exchange(m_instance.isRedrawOff, !isOn) != isOn || !isOn)
        return;
    // Changes while redrawing was off were neither laid out nor invalidated.
    m_instance.isLayoutStale = true;
    bringUpToDate();
}

// A frame needs just the row's rectangle, grown by 1 to include its edges. If the row has no
// rectangle, nothing is invalidated. A stale layout could give an outdated rectangle, hence the
// full repaint.
void RFRowframeCtrl::ShowCurrentRow() {
    if (m_instance.view.rowIndicator.kind == RFRowIndicator::Kind::none || m_instance.units.isPreview)
        return;
    // Of the marks for the current row, only the frame stays within the row; others need a full repaint.
    if (m_instance.isLayoutStale || isBusy() || m_instance.view.rowIndicator.kind != RFRowIndicator::Kind::frame)
        m_window->invalidateAll();
    else if (const std::optional<CVRect> row = rfInstanceGetRowRect(m_instance, m_instance.columns->currentRow))
        m_window->invalidate(row->grown(1, 1));
}
