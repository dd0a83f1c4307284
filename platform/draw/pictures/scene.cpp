/*
 * Works out where flat sheets in space land in a camera's view, draws them there, and finds the
 * way back from a pixel to a point on a sheet. The methods of CVScene make a short-lived
 * Projection of a rectangle in a sheet's plane, which cuts off what is behind the camera or
 * outside the view and then divides by a weight. Drawing and finding share one order by depth,
 * read from opposite ends, so that the sheet on top is also the one that is found.
 */
#include "platform/draw/pictures/scene.h"

#include "platform/draw/painter_device.h"

#include <QImage>
#include <QPainter>

#include <cmath>
#include <numbers>
#include <numeric>

namespace {

// Places in the view come from a division by depth, so it must stay above 0. An orthogonal camera
// also counts with at least this distance.
constexpr double kNearest = 1;         // to the camera, of what it sees
// Serves both for the strip taken from the picture and for the floor it is drawn on; two different
// values would stretch or squash the reflection.
constexpr double kReflectedPart = 0.4; // of a sheet's height

// Turns a point in the plane of two axes, from the first axis towards the second.
void turn(double& first, double& second, double degrees) {
    // The second line still needs the old first value, hence the copy. (1, 0) turned by 90 degrees
    // gives (0, 1).
    const double angle = degrees * std::numbers::pi / 180, before = first;
    first = before * std::cos(angle) - second * std::sin(angle);
    second = before * std::sin(angle) + second * std::cos(angle);
}

// A point of a sheet, counted from its middle, with z as the distance from the camera.
CVVector seen(const CVCamera& camera, const CVSceneSheet& sheet, QPointF point) {
    // Turns about different axes cannot change places. With rotation.y at 90 the point (100, 0)
    // goes to x 0 and z -100; a camera that was not moved, 500 away, sees it at z 400.
    CVVector v{point.x() * sheet.scaleX, point.y() * sheet.scaleY, 0};
    turn(v.y, v.z, sheet.rotation.x);
    turn(v.z, v.x, sheet.rotation.y);
    turn(v.x, v.y, sheet.rotation.z);
    v = {v.x + sheet.translation.x, v.y + sheet.translation.y, v.z + sheet.translation.z};
    turn(v.z, v.x, camera.rotation);
    turn(v.y, v.z, camera.elevation);
    return {v.x, v.y, v.z + camera.distance};
}

// A rectangle in the plane of a sheet, on its way into the view.
class Projection {
public:
    Projection(const CVScene& scene, const CVSceneSheet& sheet, const QRectF& area) : m_scene(scene), m_sheet(sheet) {
        m_outline << area.topLeft() << area.topRight() << area.bottomRight() << area.bottomLeft();
        const double width = scene.view.width, height = scene.view.height;
        // Has to be the first cut: the other four multiply by the weight, and their comparisons
        // hold only where it is above 0.
        cut([&](QPointF p) { return seen(scene.camera, sheet, p).z - kNearest; });
        const auto cutAt = [&](double CVVector::*axis, double edge, double side) {
            cut([&](QPointF p) { return side * (weighted(p).*axis - edge * weighted(p).z); });
        };
        // The limits lie one pixel outside the view, so that an edge made by cutting is not seen.
        cutAt(&CVVector::x, -1, 1);
        cutAt(&CVVector::x, width + 1, -1);
        cutAt(&CVVector::y, -1, 1);
        cutAt(&CVVector::y, height + 1, -1);
        for (QPointF& corner : m_outline) {
            const CVVector v = weighted(corner);
            corner = {v.x / v.z, v.y / v.z};
        }
    }

    const QPolygonF& outline() const { return m_outline; } // of what is in view

    // From a picture of that size, which fills the area, into the view.
    QTransform fromPicture(const QRectF& area, QSizeF size) const {
        // Three corners are enough, as the steps are even before the division: in a picture 200
        // wide, pixel i adds i / 200 of r - o. QTransform does the division itself.
        const CVVector o = weighted(area.topLeft()), r = weighted(area.topRight()), b = weighted(area.bottomLeft());
        const double width = size.width(), height = size.height();
        return {(r.x - o.x) / width,
                (r.y - o.y) / width,
                (r.z - o.z) / width,
                (b.x - o.x) / height,
                (b.y - o.y) / height,
                (b.z - o.z) / height,
                o.x,
                o.y,
                o.z};
    }

    void draw(QPainter& painter, const QImage& image, const QRectF& area, double opacity) const {
        const QTransform toView = fromPicture(area, image.size());
        // A sheet seen exactly from its edge has no inverse and covers nothing.
        if (m_outline.size() < 3 || opacity <= 0 || !toView.isInvertible())
            return;
        painter.save();
        painter.setOpacity(opacity);
        if (m_isCut) { // corners behind the camera or far outside are more than the painter can take
            QBrush brush(image);
            brush.setTransform(toView);
            painter.setBrush(brush);
            painter.drawPolygon(m_outline);
        } else {
            // Dividing all nine values by one number leaves the mapping as it is. For an
            // orthogonal camera the last column becomes 0, 0 and 1, a transform without
            // perspective.
            painter.setTransform(toView / toView.m33(), true);
            painter.drawImage(0, 0, image);
        }
        painter.restore();
    }

private:
    // A point's place in the view is x and y divided by z. All three are linear in the plane.
    CVVector weighted(QPointF point) const {
        const CVCamera& camera = m_scene.camera;
        const CVVector v = seen(camera, m_sheet, point);
        // For x 100 at depth 1000 in a view 800 wide the weight is 2, and (100 + 2 * 400) / 2 =
        // 450: 50 from the middle, half of life size. An orthogonal camera has one weight for all
        // points, so depth does not change sizes.
        const double weight = (camera.isOrthogonal ? std::max(kNearest, camera.distance) : v.z) / CVCamera::kLifeSize;
        return {v.x + weight * m_scene.view.width / 2, v.y + weight * m_scene.view.height / 2, weight};
    }

    // Keeps the part where the function is not below 0.
    template <typename Inside>
    void cut(Inside inside) {
        // Goes round the outline and adds a corner where an edge crosses 0: with 3 here and -1
        // there, at 3/4 of the way. An outline that is wholly outside ends up empty.
        QPolygonF kept;
        for (qsizetype i = 0; i < m_outline.size(); ++i) {
            const QPointF from = m_outline[i], to = m_outline[(i + 1) % m_outline.size()];
            const double here = inside(from), there = inside(to);
            if (here >= 0)
                kept << from;
            if ((here >= 0) != (there >= 0))
                kept << from + (to - from) * (here / (here - there));
            m_isCut |= here < 0;
        }
        m_outline = kept;
    }

    // References only, so the scene and the sheet must outlive this object.
    const CVScene& m_scene;
    const CVSceneSheet& m_sheet;
    // In the sheet's plane during the cuts, in the view once the constructor is done.
    QPolygonF m_outline;
    bool m_isCut = false;
};

QRectF areaOf(const CVSceneSheet& sheet) {
    return {-sheet.size.width / 2.0, -sheet.size.height / 2.0, double(sheet.size.width), double(sheet.size.height)};
}

double opacityOf(const CVSceneSheet& sheet) {
    // Without a picture this is 0, which also suppresses the reflection. A transparency of 30
    // gives 0.7.
    return sheet.picture ? 1 - std::clamp(sheet.transparency, 0, 100) / 100.0 : 0;
}

std::vector<size_t> nearestFirst(const CVScene& scene) {
    std::vector<size_t> order(scene.sheets.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](size_t index) { return seen(scene.camera, scene.sheets[index], {}).z; });
    return order;
}

} // namespace

CVPicture cvReflectionOf(const CVPicture& picture) {
    const QImage& whole = picture.qt();
    // Of 200 rows the last 80 are taken and turned over, so that the row touching the floor comes
    // first.
    const int height = std::max(1, int(whole.height() * kReflectedPart));
    QImage image = whole.copy(0, whole.height() - height, whole.width(), height)
                       .mirrored()
                       .convertToFormat(QImage::Format_ARGB32_Premultiplied);
    QLinearGradient fading(0, 0, 0, height);
    fading.setStops({{0, Qt::black}, {1, Qt::transparent}});
    QPainter painter(&image);
    // Keeps the colours and multiplies their alpha by that of the gradient, which needs a format
    // with alpha.
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    painter.fillRect(image.rect(), fading);
    painter.end();
    return CVPicture(image);
}

void CVScene::render(CVPictureDevice& device) const {
    QPainter& painter = device.painter();
    painter.save();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.setPen(Qt::NoPen);
    const std::vector<size_t> order = nearestFirst(*this);
    for (auto index = order.rbegin(); index != order.rend(); ++index) {
        const CVSceneSheet& sheet = sheets[*index];
        const QRectF area = areaOf(sheet);
        // Continues the sheet's plane below its lower edge: with a height of 200, from y 100 to
        // 180.
        const QRectF floor(area.bottomLeft(), QSizeF(area.width(), area.height() * kReflectedPart));
        if (sheet.reflection)
            Projection(*this, sheet, floor)
                .draw(painter, sheet.reflection.qt(), floor,
                      opacityOf(sheet) * std::clamp(sheet.reflectionStrength, 0, 100) / 100);
        if (sheet.picture)
            Projection(*this, sheet, area).draw(painter, sheet.picture.qt(), area, opacityOf(sheet));
    }
    painter.restore();
}

int CVScene::sheetAt(CVPoint point) const {
    // The middle of the pixel is tested against the outline alone, so a transparent spot of a
    // picture still finds its sheet.
    const QPointF middle(point.x + 0.5, point.y + 0.5);
    for (const size_t index : nearestFirst(*this))
        if (const CVSceneSheet& sheet = sheets[index];
            opacityOf(sheet) > 0 &&
            Projection(*this, sheet, areaOf(sheet)).outline().containsPoint(middle, Qt::OddEvenFill))
            return int(index);
    return -1;
}

CVPoint CVScene::pointOnSheet(size_t index, CVPoint point) const {
    const CVSceneSheet& sheet = sheets[index];
    const QRectF area = areaOf(sheet);
    // With the area's own size as that of the picture, the inverse counts in the sheet's pixels
    // from its corner. Points beside the sheet go to its border: at a width of 200, x ends at 199.
    const QPointF there = Projection(*this, sheet, area)
                              .fromPicture(area, area.size())
                              .inverted()
                              .map(QPointF(point.x + 0.5, point.y + 0.5));
    return {int(std::clamp(there.x(), 0.0, area.width() - 1)), int(std::clamp(there.y(), 0.0, area.height() - 1))};
}

CVRect CVScene::boundsOf(size_t index, const CVRect& part) const {
    const CVSceneSheet& sheet = sheets[index];
    const QRectF whole = areaOf(sheet);
    // In a sheet 200 wide, a part that starts at 50 starts at -50 from the middle.
    const QRectF area = QRectF(part.left, part.top, part.width(), part.height()).translated(whole.topLeft()) & whole;
    if (area.isEmpty() || opacityOf(sheet) <= 0)
        return {};
    const QRect bounds = Projection(*this, sheet, area).outline().boundingRect().toRect();
    return CVRect::at(bounds.x(), bounds.y(), bounds.width(), bounds.height());
}
