// What a window in print preview shows: the sheet as it will print, with its frame and rulers.
#include "platform/draw/look.h"
#include "platform/draw/painter_device.h"
#include "platform/draw/pictures/sheet_picture.h"
#include "platform/draw/text/text.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/preview/preview.h"
#include "rf/output/preview/rulers.h"

#include <algorithm>
#include <cmath>

namespace {

// Places far outside the paper are all alike.
int scaled(double length, double scale) {
    // The limit is applied before the conversion, since a double beyond the range of int has no
    // defined result.
    constexpr double kFar = 1 << 28;
    return int(std::clamp(std::floor(length * scale), -kFar, kFar));
}

// Page numbers in expressions are those of the sheet while it lives.
class PaintedPage {
public:
    // The number is reset to 0 at the end, not to an earlier value, so these objects must not be
    // nested.
    PaintedPage(RFInstance& instance, int number) : m_instance(instance) { instance.view.pageNumber = number; }
    ~PaintedPage() { m_instance.view.pageNumber = 0; }

private:
    RFInstance& m_instance;
};
} // namespace

void RFPreview::PaintPreviewPage(CVDevice& device, const CVRegion& update) {
    // The sheet in view must be settled first: everything below reads its canvas, offset and page.
    settle();
    CVSavedState saved(device);
    device.clip(update);
    {
        // The inner state ends before the page note is painted, as that one is placed in the
        // window and not on the scrolled canvas.
        CVSavedState scrolled(device);
        device.translate(-m_offset.x, -m_offset.y);
        const CVRect& paper = m_canvas.paper;
        const bool isRead = rfFormHabits(m_instance).previewsAreRead(); // white on grey
        if (isRead) {
            device.fillRect(update.bounds().moved(m_offset.x, m_offset.y), GetSysColor(CVSystemColor::buttonFace));
            device.fillRect(paper, kWhite);
        }
        // The device is now shifted by the offset, so the update area is moved the same way to be
        // in canvas coordinates before it is cut to the paper.
        paintSheet(device, update.bounds().moved(m_offset.x, m_offset.y).intersected(paper));
        device.drawShape(CVShape::rectangle({paper.left, paper.top, paper.right + 1, paper.bottom + 1}),
                         CVPen::solid(isRead ? GetSysColor(CVLook::kPaleLine) : kBlack), CVBrush::none());
        rfPaintRulers(device, m_canvas, m_instance.units);
    }
    if (m_showsPageNumber)
        paintPageNumber(device);
}

void RFPreview::paintSheet(CVDevice& device, const CVRect& part) {
    if (part.isEmpty())
        return;
    const RFPrintSettings& print = m_instance.report->settings.print;
    const RFView& view = m_instance.view;
    const CVRect margins{view.marginLeft, view.marginTop, view.width, view.marginTop + view.height};
    // In dots of the screen, which count from the window's corner whatever part is painted.
    const double density = cvDensityOf(device);
    // Edges are rounded rather than widths, so neighbouring parts meet without a gap. At density
    // 1.5 an edge at 3 becomes dot 5 for the part that ends there and for the one that begins
    // there.
    const auto inDots = [&](const CVRect& place) {
        const auto dots = [&](int edge, int offset) { return int(std::lround((edge - offset) * density)); };
        return CVRect{dots(place.left, m_offset.x), dots(place.top, m_offset.y), dots(place.right, m_offset.x),
                      dots(place.bottom, m_offset.y)};
    };
    // The picture covers only the part to be painted; moving it by the paper's corner tells which
    // piece of the sheet that is.
    const CVRect paper = inDots(m_canvas.paper), seen = inDots(part);
    CVSheetPicture sheet(m_sheet, seen.moved(-paper.left, -paper.top), m_canvas.scaleX * density,
                         m_canvas.scaleY * density);
    // Background and outline come before the rows, which are therefore painted over them.
    if (print.previewHasBackground)
        rfPaintBackground(m_instance, sheet, rfReportBackground(m_instance), CVShape::rectangle(margins));
    if (print.previewHasOutline && !m_instance.hasNoMargins)
        sheet.drawShape(CVShape::rectangle({margins.left, margins.top, margins.right + 1, margins.bottom + 1}),
                        CVPen::solid(GetSysColor(CVLook::kPaleLine)), CVBrush::none());
    // The number counts sheets downwards only, so all sheets across one wide page share it. It
    // must be set before the rows are painted, as their expressions may use it.
    const PaintedPage page(m_instance, m_down + 1);
    m_sheets.paint(sheet);
    device.drawPicture(sheet.take(), part, {0, 0, seen.width(), seen.height()});
}

void RFPreview::paintPageNumber(CVDevice& device) const {
    // The note is 80 wide and starts 100 from the right, which leaves 20 pixels beside it.
    const CVRect note = CVRect::at(m_window.width - 100, m_window.height / 2, 80, 25);
    device.drawShape(CVShape::rectangle(note), CVPen::solid(kBlack), CVBrush::solid(kWhite));
    ShrDrawText(device, rfFormatMessage(u"%s: %ld", {rfLoadMessage(RFMessage::pageWord), m_down + 1}), note, CVFont(),
                {CVTextBit::singleLine, CVTextBit::center, CVTextBit::verticalCenter}, kBlack);
}

CVPoint RFPreview::toSheet(CVPoint inWindow) const {
    // Half a pixel is added to take the middle of the screen pixel: at scale 0.5, pixel 10 becomes
    // 10.5 / 0.5 = 21. Left of or above the paper the result is negative, since scaled() rounds
    // down.
    const auto along = [](int onPaper, double scale) { return scaled(onPaper + 0.5, 1 / scale); };
    return {along(inWindow.x + m_offset.x - m_canvas.paper.left, m_canvas.scaleX),
            along(inWindow.y + m_offset.y - m_canvas.paper.top, m_canvas.scaleY)};
}

// The point is initialised from m_preview, so that member has to stay declared first.
RFViewPoint::RFViewPoint(RFInstance& instance, CVPoint inWindow)
    : m_preview(rfPreviewOf(instance)), m_point(m_preview ? m_preview->toSheet(inWindow) : inWindow) {
    // A view already narrowed to a column is left as it is. Otherwise the column is found from the
    // point on the sheet, and the narrowing lasts as long as this object.
    if (const RFSheets sheets(instance); m_preview && instance.view.printColumn == 0)
        m_column.emplace(sheets, sheets.columnAt(m_point.x));
}

CVPoint RFViewPoint::distanceFrom(CVPoint inView) const {
    const CVPoint distance{m_point.x - inView.x, m_point.y - inView.y};
    if (!m_preview)
        return distance;
    // Both places are on the sheet, so their distance needs only the scale; the paper's corner and
    // the scroll offset cancel out.
    return {scaled(distance.x, m_preview->canvas().scaleX), scaled(distance.y, m_preview->canvas().scaleY)};
}
