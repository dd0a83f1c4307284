/*
 * Writes down drawing calls as closures and text lines as plain entries, and plays both back in
 * their first order. The recorder also follows transforms and clips in m_places while it records,
 * since it has no device that could tell it the clip or the size of a picture on the page. take
 * hands over the finished page and clear drops it; both start the next one with the same metrics
 * and a fresh place.
 */
#include "platform/draw/recording.h"

#include "platform/draw/pictures/picture.h"
#include "platform/draw/place.h"
#include "platform/draw/text/font.h"

#include <string>

void CVRecording::replay(CVDevice& device) const {
    CVSavedState saved(device);
    std::size_t step = 0, start = 0;
    // Each line knows how many steps came before it, which is enough to merge the two lists. After
    // steps A and B, a line and step C, the line has 2: A and B run, then the line, then C. The
    // characters are found by adding up the lengths, so lines must stay in the order of their
    // text.
    for (const TextLine& line : m_lines) {
        for (; step < line.stepsBefore; ++step)
            m_steps[step](device);
        device.drawTextLine({m_characters.data() + start, line.length}, line.x, line.baseline, line.font, line.style);
        start += line.length;
    }
    for (; step < m_steps.size(); ++step)
        m_steps[step](device);
}

CVRecorder::CVRecorder(const CVDeviceMetrics& metrics) : m_places(std::make_unique<CVPlaces>(metrics.size)) {
    m_recording.m_metrics = metrics;
}

// Stands here because the header only declares CVPlaces, and unique_ptr needs the whole type to
// delete it.
CVRecorder::~CVRecorder() = default;

CVRecording CVRecorder::take() {
    CVRecording page = std::move(m_recording);
    // Assigned anew, as a moved-from recording need not be empty. The metrics come back from the
    // page that was taken.
    m_recording = {};
    m_recording.m_metrics = page.m_metrics;
    // Pages of a report are much alike.
    m_recording.m_steps.reserve(page.m_steps.size());
    m_recording.m_lines.reserve(page.m_lines.size());
    m_recording.m_characters.reserve(page.m_characters.size());
    *m_places = CVPlaces(page.m_metrics.size);
    m_heldBytes = 0;
    return page;
}

void CVRecorder::clear() {
    // Clearing the vectors keeps their capacity, unlike assigning a new recording.
    m_recording.m_steps.clear();
    m_recording.m_lines.clear();
    m_recording.m_characters.clear();
    m_recording.elements.clear();
    *m_places = CVPlaces(metrics().size);
    m_heldBytes = 0;
}

// A step runs long after the call that made it, so it must own what it captures. std::function
// also needs it to be copyable.
template <typename Step>
void CVRecorder::add(Step step) {
    m_recording.m_steps.emplace_back(std::move(step));
}

void CVRecorder::save() {
    m_places->save();
    add([](CVDevice& device) { device.save(); });
}

void CVRecorder::restore() {
    // One restore too many is left out, or on replay it would undo a state that this page did not
    // save.
    if (m_places->restore())
        add([](CVDevice& device) { device.restore(); });
}

void CVRecorder::translate(double dx, double dy) {
    // The place and the recorded step must change together, or clipBounds and the measuring of
    // pictures would no longer fit what is replayed.
    m_places->transform().translate(dx, dy);
    add([=](CVDevice& device) { device.translate(dx, dy); });
}

void CVRecorder::scale(double x, double y) {
    m_places->transform().scale(x, y);
    add([=](CVDevice& device) { device.scale(x, y); });
}

void CVRecorder::rotate(double degrees, CVPoint about) {
    m_places->rotate(degrees, about);
    add([=](CVDevice& device) { device.rotate(degrees, about); });
}

void CVRecorder::clip(const CVRegion& region) {
    // The place keeps only rectangles, so clipBounds may be larger than what the exact clip in the
    // step leaves.
    m_places->clip(QRectF(cvToQt(region.bounds())));
    add([=](CVDevice& device) { device.clip(region); });
}

void CVRecorder::clipShape(const CVShape& shape) {
    m_places->clip(QRectF(cvToQt(shape.rect)));
    add([=](CVDevice& device) { device.clipShape(shape); });
}

void CVRecorder::clipPolygon(std::span<const CVPoint> corners) {
    QPolygonF outline;
    for (const CVPoint corner : corners)
        outline << QPointF(corner.x, corner.y);
    m_places->clip(outline.boundingRect());
    // Copies the corners, because a captured span would still point to the caller's memory. The
    // other methods that take points do the same.
    add([corners = std::vector(corners.begin(), corners.end())](CVDevice& device) { device.clipPolygon(corners); });
}

CVRect CVRecorder::clipBounds() const {
    return m_places->clipBounds();
}

void CVRecorder::fillRect(const CVRect& rect, CVColor color, int transparency) {
    // Positions are kept as given. The recorded transforms act on them again at replay, so
    // applying the place here would do it twice.
    add([=](CVDevice& device) { device.fillRect(rect, color, transparency); });
}

void CVRecorder::fillGradient(const CVShape& shape, const CVGradient& gradient) {
    add([=](CVDevice& device) { device.fillGradient(shape, gradient); });
}

void CVRecorder::invertRect(const CVRect& rect) {
    add([=](CVDevice& device) { device.invertRect(rect); });
}

void CVRecorder::drawShape(const CVShape& shape, const CVPen& pen, const CVBrush& brush) {
    add([=](CVDevice& device) { device.drawShape(shape, pen, brush); });
}

void CVRecorder::drawLine(CVPoint from, CVPoint to, const CVPen& pen) {
    add([=](CVDevice& device) { device.drawLine(from, to, pen); });
}

void CVRecorder::drawPolyline(std::span<const CVPoint> points, const CVPen& pen) {
    add([points = std::vector(points.begin(), points.end()), pen](CVDevice& device) {
        device.drawPolyline(points, pen);
    });
}

void CVRecorder::drawPolygon(std::span<const CVPoint> points, const CVPen& pen, const CVBrush& brush) {
    add([points = std::vector(points.begin(), points.end()), pen, brush](CVDevice& device) {
        device.drawPolygon(points, pen, brush);
    });
}

void CVRecorder::fillPolygon(std::span<const CVPoint> corners, const CVBrush& brush, CVEdges edges) {
    add([corners = std::vector(corners.begin(), corners.end()), brush, edges](CVDevice& device) {
        device.fillPolygon(corners, brush, edges);
    });
}

void CVRecorder::strokePolyline(std::span<const CVPoint> points, const CVPen& pen, CVEdges edges) {
    add([points = std::vector(points.begin(), points.end()), pen, edges](CVDevice& device) {
        device.strokePolyline(points, pen, edges);
    });
}

void CVRecorder::drawSlice(const CVSlice& slice, const CVPen& pen, const CVBrush& brush, CVEdges edges) {
    add([=](CVDevice& device) { device.drawSlice(slice, pen, brush, edges); });
}

void CVRecorder::drawPicture(const CVPicture& picture, const CVRect& target, const CVRect& source, int transparency) {
    // Measures the whole picture at the scale of its visible part: 4000 wide, with 1000 of them
    // drawn on 200, makes 800. An empty source would divide by 0; the step is recorded all the
    // same.
    if (picture && !target.isEmpty() && !source.isEmpty())
        holdPoints(picture, QSizeF(double(picture.size().width) * target.width() / source.width(),
                                   double(picture.size().height) * target.height() / source.height()));
    add([=](CVDevice& device) { device.drawPicture(picture, target, source, transparency); });
}

// The points are at hand now. Without those that the page shows, it reads the file again.
void CVRecorder::holdPoints(const CVPicture& picture, QSizeF size) {
    constexpr std::int64_t kMostBytes = 256 << 20; // of a page
    // Depends on the transform of this moment, so it cannot wait until the page is done. 1200 dots
    // at 600 dpi are 2 inches.
    const QSizeF dots = m_places->sizeOnPage(size);
    // The limit is tested before the bytes are added, so the last picture held may go beyond it.
    // Later ones are still recorded, but not held.
    if (m_heldBytes < kMostBytes)
        m_heldBytes += picture.hold({dots.width() / metrics().dpiX, dots.height() / metrics().dpiY});
}

void CVRecorder::drawTextLine(std::u16string_view text, double x, double baseline, const CVFont& font,
                              const CVLineStyle& style) {
    // Stores a length and no pointer, since the common string may move as it grows. Entry and text
    // must be added in the same order, as replay counts through both.
    m_recording.m_lines.push_back({m_recording.m_steps.size(), text.size(), x, baseline, font, style});
    m_recording.m_characters += text;
}

void CVRecorder::setElement(int number, bool isPicture) {
    // A step like the others, so that it reaches the device between the same drawings and lines as
    // here.
    add([=](CVDevice& device) { device.setElement(number, isPicture); });
}
