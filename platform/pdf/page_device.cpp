/*
 * Turns drawing calls into the operators of one page's content. A call opens the fitting mark,
 * settles the clip, says colours that have changed and then adds its shape. m_places follows the
 * transformation and the clip, m_states the colours and what else the reader holds; both must move
 * in step with each q and Q, or operators would be left out wrongly. Where transparency is not
 * allowed, m_ground also learns what is painted, and see-through things take a way of their own.
 * takeContent() ends the page and gives the content away, so it comes last.
 */
#include "platform/pdf/page_device.h"

#include "platform/draw/painter_device.h"
#include "platform/draw/sheet_target.h"

#include <QPainterPath>
#include <QPen>

#include <cmath>

namespace cvpdf {
namespace {
constexpr int kTransparencySteps = 100;

int transparencyOf(const QColor& color) {
    return int(std::lround((1 - color.alphaF()) * kTransparencySteps));
}
} // namespace

std::string Resources::write(Objects& objects, bool listsGlyphs) {
    std::string text = "<< " + fonts.write(objects, listsGlyphs) + " " + pictures.resources();
    if (!isOpaque) {
        text += " /ExtGState << /Invert << /BM /Difference >> /Normal << /BM /Normal >>";
        // The names match those of setTransparency(): /T25 has an opacity of 0.75. Step 100 is
        // missing, since what cannot be seen is not drawn.
        for (int step = 0; step < kTransparencySteps; ++step) {
            std::string opacity;
            appendNumber(opacity, 1 - double(step) / kTransparencySteps);
            text += " /T" + std::to_string(step) + " << /ca " + opacity + " /CA " + opacity + " >>";
        }
        text += " >>";
    }
    return text + " >>";
}

PageDevice::PageDevice(const CVDeviceMetrics& metrics, QSizeF sizeInPoints, Resources& resources,
                       std::set<int> lastTexts)
    : m_metrics(metrics), m_resources(resources), m_places({int(std::ceil(sizeInPoints.width() * metrics.dpiX / 72)),
                                                            int(std::ceil(sizeInPoints.height() * metrics.dpiY / 72))}),
      m_lastTexts(std::move(lastTexts)) {
    // Our pages begin at the top, those of the file at the bottom.
    const double x = 72.0 / metrics.dpiX, y = 72.0 / metrics.dpiY;
    // With 96 dots to the inch and a height of 792 points, y = 0 lands at 792 and y = 1056 at 0.
    // m_places is not told, as it counts in dots from the top.
    add({x, 0, 0, -y, 0, sizeInPoints.height()}, "cm");
}

// The white ground can be put in front only now, when it is known whether something was inverted.
// Its own q and Q keep the white from the page, whose first state counts on black.
std::string PageDevice::takeContent() {
    // Bare paper has no colour that could be inverted.
    if (m_inverts)
        m_content.insert(0, "/Artifact BMC\nq 1 g -32768 -32768 65536 65536 re f Q\nEMC\n");
    // Before the last mark is closed, because these texts may open marks themselves.
    writeLastTexts();
    endMark();
    return std::move(graphics());
}

void PageDevice::setElement(int number, bool isPicture) {
    m_element = number;
    m_isPicture = isPicture;
}

// Whatever draws calls this first. Marks and text objects must not overlap.
void PageDevice::beginMark(bool isText) {
    // A line drawn in paragraph 7 is decoration, so 0; its text, or a line within a picture 7,
    // belongs to 7.
    const int element = isText || m_isPicture ? m_element : 0;
    if (!m_resources.isRead || element == m_marking)
        return;
    endMark();
    if (element != 0)
        return markElement(element);
    m_marking = element;
    graphics() += "/Artifact BMC\n";
}

void PageDevice::markElement(int element, std::string_view more) {
    m_marking = element;
    // The number is the place in m_marked that the element takes next, so it must be written
    // before the element is added.
    graphics() += "/Span << /MCID " + std::to_string(m_marked.size()) + " " + std::string(more) + ">> BDC\n";
    m_marked.push_back(element);
}

void PageDevice::endMark() {
    if (std::exchange(m_marking, kNoMark) != kNoMark)
        graphics() += "EMC\n";
}

std::string& PageDevice::graphics() {
    // Path and state operators such as cm and q may not stand within a text object, so an open one
    // is ended first.
    m_text.end();
    return m_content;
}

void PageDevice::add(std::initializer_list<double> numbers, std::string_view operation) {
    appendOperation(graphics(), numbers, operation);
}

void PageDevice::save() {
    graphics() += "q\n";
    m_places.save();
    m_states.push_back(m_states.back());
}

void PageDevice::restore() {
    // Without a saved place neither the Q is written nor a state dropped, so that the three stay
    // in step.
    if (!m_places.restore())
        return;
    graphics() += "Q\n";
    m_states.pop_back();
}

void PageDevice::transform(const QTransform& step) {
    // The new step stands on the left because it applies to the coordinates first, just as cm
    // does.
    m_places.transform() = step * m_places.transform();
    add({step.m11(), step.m12(), step.m21(), step.m22(), step.dx(), step.dy()}, "cm");
}

void PageDevice::translate(double dx, double dy) {
    transform(QTransform::fromTranslate(dx, dy));
}
void PageDevice::scale(double x, double y) {
    transform(QTransform::fromScale(x, y));
}

void PageDevice::rotate(double degrees, CVPoint about) {
    // An owed clip must be said before the turn: afterwards seen() would give the upright box
    // around a slanted rectangle, which is larger. Moving and scaling keep it exact, so there it
    // may stay owed.
    sayClip();
    transform(QTransform().translate(about.x, about.y).rotate(degrees).translate(-about.x, -about.y));
}

// Viewers round the edge of a clip to their pixels, and may hide a thin line beside it. So rectangles are cut here, and
// the clip is only said for the sake of what cannot be.
void PageDevice::clip(const CVRegion& region) {
    const bool isRectangle = region.isRectangle() && m_places.transform().type() <= QTransform::TxScale;
    if (!isRectangle)
        sayClip();
    m_places.clip(QRectF(cvToQt(region.bounds())));
    if (isRectangle) {
        m_states.back().owesClip = true;
        return;
    }
    // An empty region has no rectangles, yet W needs a path; one without area hides what follows.
    if (region.isEmpty())
        add({0, 0, 0, 0}, "re");
    for (const QRect& rect : region.qt())
        add({double(rect.x()), double(rect.y()), double(rect.width()), double(rect.height())}, "re");
    graphics() += "W n\n";
}

QRectF PageDevice::seen() const {
    return m_places.transform().inverted().mapRect(m_places.clipOnPage());
}

void PageDevice::sayClip() {
    // The debt belongs to the state. When Q takes back a clip that was said within, the outer
    // state still owes its own.
    if (!std::exchange(m_states.back().owesClip, false))
        return;
    const QRectF clip = seen();
    add({clip.x(), clip.y(), clip.width(), clip.height()}, "re W n");
}

void PageDevice::clipPath(const QPainterPath& path) {
    sayClip();
    m_places.clip(path.boundingRect());
    addPath(path);
    graphics() += "W* n\n";
}

void PageDevice::addPath(const QPainterPath& path) {
    // A curve takes three elements, its two control points and its end, so two more are skipped.
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element at = path.elementAt(i);
        if (at.isCurveTo()) {
            const QPainterPath::Element second = path.elementAt(i + 1), end = path.elementAt(i + 2);
            add({at.x, at.y, second.x, second.y, end.x, end.y}, "c");
            i += 2;
        } else {
            add({at.x, at.y}, at.isMoveTo() ? "m" : "l");
        }
    }
}

void PageDevice::setColor(CVColor color, CVColor& present, std::string_view grayOperation, std::string_view operation) {
    if (!m_resources.isColor)
        color = cvGrayed(color);
    // Compared after greying, because the state holds what was really written.
    if (color == present)
        return;
    present = color;
    const double red = cvRed(color) / 255.0, green = cvGreen(color) / 255.0, blue = cvBlue(color) / 255.0;
    // Equal parts need one number instead of three. This goes straight to m_content, as colours
    // may change within a text object without ending it.
    if (cvRed(color) == cvGreen(color) && cvGreen(color) == cvBlue(color))
        appendOperation(m_content, {red}, grayOperation);
    else
        appendOperation(m_content, {red, green, blue}, operation);
}

void PageDevice::setTransparency(int transparency) {
    // 100 would name a state that the resources do not have.
    transparency = std::clamp(transparency, 0, kTransparencySteps - 1);
    if (m_resources.isOpaque || transparency == m_states.back().transparency)
        return;
    m_states.back().transparency = transparency;
    m_content += "/T" + std::to_string(transparency) + " gs\n";
}

void PageDevice::setFill(CVColor color, int transparency) {
    setTransparency(transparency);
    setColor(color, m_states.back().fill, "g", "rg");
}

void PageDevice::setStroke(CVColor color, int transparency) {
    setTransparency(transparency);
    setColor(color, m_states.back().stroke, "G", "RG");
}

void PageDevice::fillRect(const CVRect& rect, CVColor color, int transparency) {
    if (rect.isEmpty() || transparency >= 100)
        return;
    QRectF area(cvToQt(rect));
    // The rectangle is cut instead of saying the clip: from 0 to 100 with a clip from 20 to 50, it
    // is written from 20 to 50.
    if (m_states.back().owesClip)
        area &= seen();
    if (area.isEmpty())
        return;
    beginMark(false);
    if (m_resources.isOpaque) {
        QPainterPath outline;
        outline.addRect(area);
        if (transparency > 0)
            return showThrough(outline, color, transparency);
        // The cut area goes to the ground, so that texts outside the clip do not count as covered.
        m_ground.add(areaOf(outline, color));
    }
    setFill(color, transparency);
    add({area.x(), area.y(), area.width(), area.height()}, "re f");
}

void PageDevice::fillPath(const QPainterPath& path, CVColor color, int transparency) {
    if (transparency >= 100)
        return;
    beginMark(false);
    sayClip();
    if (m_resources.isOpaque && transparency > 0)
        return showThrough(path, color, transparency);
    if (m_resources.isOpaque)
        m_ground.add(areaOf(path, color));
    setFill(color, transparency);
    addPath(path);
    graphics() += "f*\n";
}

void PageDevice::strokePath(const QPainterPath& path, const QPen& pen) {
    const CVColor color = cvRgb(pen.color().red(), pen.color().green(), pen.color().blue());
    const int transparency = transparencyOf(pen.color());
    beginMark(false);
    sayClip();
    if (m_resources.isOpaque) {
        // The ground knows filled areas only, so the line is turned into its outline for it; the
        // page still gets the stroke.
        const QPainterPath outline = QPainterPathStroker(pen).createStroke(path);
        if (transparency > 0)
            return showThrough(outline, color, transparency);
        m_ground.add(areaOf(outline, color));
    }
    setStroke(color, transparency);
    graphics() += '[';
    // Qt counts dashes in pen widths, PDF in units of the page's coordinates: 4 and 2 with a pen
    // of 1.5 become 6 and 3. A solid line writes an empty list, which ends the dashes of an
    // earlier one.
    for (double length : pen.style() == Qt::SolidLine ? QList<qreal>() : pen.dashPattern()) {
        appendNumber(m_content, length * pen.widthF());
        graphics() += ' ';
    }
    graphics() += "] 0 d\n";
    add({pen.widthF()}, "w");
    // State does not hold the join, so it is set back right after the stroke; otherwise later
    // lines would be bevelled too.
    const bool isBevelled = pen.joinStyle() == Qt::BevelJoin;
    graphics() += isBevelled ? "2 j\n" : "";
    addPath(path);
    graphics() += isBevelled ? "S\n0 j\n" : "S\n";
}

// Where the page shows black it becomes white, and the other way round.
void PageDevice::invertRect(const CVRect& rect) {
    if (m_resources.isOpaque)
        return;
    // White in the Difference mode turns a value v into 1 - v, so black 0 becomes 1. The flag
    // makes takeContent() lay white under the page, and /Normal must follow, or later drawings
    // would invert as well.
    m_inverts = true;
    graphics() += "/Invert gs\n";
    fillRect(rect, kWhite);
    graphics() += "/Normal gs\n";
}

void PageDevice::placePicture(const std::string& name, const QRectF& target) {
    // Said outside the q, since the Q would drop the clip while the state takes it for said.
    sayClip();
    // A picture fills the unit square from the bottom up.
    graphics() += "q\n";
    // For a target at 10, 20 that is 100 wide and 50 high, the corner 0, 0 lands at 10, 70 and 1,
    // 1 at 110, 20.
    add({target.width(), 0, 0, -target.height(), target.x(), target.bottom()}, "cm");
    graphics() += "/" + name + " Do\nQ\n";
}

QSizeF PageDevice::inches(QSizeF size) const {
    const QSizeF dots = m_places.sizeOnPage(size);
    return {dots.width() / m_metrics.dpiX, dots.height() / m_metrics.dpiY};
}

void PageDevice::fillGradient(const CVShape& shape, const CVGradient& gradient) {
    if (shape.rect.isEmpty())
        return;
    const std::string name = m_resources.pictures.add(gradient, {shape.rect.width(), shape.rect.height()});
    beginMark(false);
    const QRectF place(cvToQt(shape.rect));
    if (m_resources.isOpaque) {
        // The ground holds one colour for an area, so an opaque gradient is entered with one made
        // of both its ends. A see-through one hides no text for good and only veils it.
        if (gradient.fromTransparency > 0 || gradient.toTransparency > 0)
            m_ground.veil(onPage(place));
        else
            m_ground.add(areaOf(cvShapePath(shape, place), cvSeenOn(gradient.from, gradient.to, 50)));
    }
    // Takes back the clip and the transparency at the end of the call.
    CVSavedState saved(*this);
    clipShape(shape);
    setTransparency(0);
    placePicture(name, place);
}

void PageDevice::drawPicture(const CVPicture& picture, const CVRect& target, const CVRect& source, int transparency) {
    if (!picture || target.isEmpty() || source.isEmpty() || transparency >= 100)
        return;
    const CVSize size = picture.size();
    const double x = double(target.width()) / source.width(), y = double(target.height()) / source.height();
    // Where the whole picture would lie if its source part filled the target. With a source from
    // 10, 50 wide, and a target from 100, 100 wide, the scale is 2 and the picture begins at 80.
    const QRectF whole(target.left - source.left * x, target.top - source.top * y, size.width * x, size.height * y);
    beginMark(false);
    CVSavedState saved(*this);
    // The parts outside the source would show beside the target, so they are clipped away; a
    // picture used as a whole needs no clip.
    if (source != CVRect{0, 0, size.width, size.height})
        clip(target);
    if (m_resources.isOpaque)
        return drawOpaquely(picture, whole, transparency);
    const std::string name = m_resources.pictures.add(picture, inches(whole.size()));
    setTransparency(transparency);
    placePicture(name, whole);
}

QRectF PageDevice::onPage(const QRectF& place) const {
    return m_places.transform().mapRect(place) & m_places.clipOnPage();
}

} // namespace cvpdf
