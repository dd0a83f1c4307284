/*
 * Paints on a QPaintDevice through one QPainter, which itself keeps the transform, the clip and
 * the saved states. Drawing needs begin first and end before the surface goes away;
 * CVPictureDevice does this in its constructors and destructor, around an image that it owns or
 * whose pixels belong to the caller. Fills, strokes and pictures set edge smoothing themselves
 * before they paint, so none relies on what the last one left. Text is placed by CVGlyphs and
 * comes back as glyph runs and lines, with the pen's colour remembered in m_textColor.
 */
#include "platform/draw/painter_device.h"

#include "platform/desktop/application.h"
#include "platform/draw/qt_shapes.h"
#include "platform/draw/text/glyphs.h"

#include <QGlyphRun>
#include <QImage>
#include <QPaintEngine>
#include <QPainter>

#include <array>
#include <cmath>
#include <map>

namespace {
// Rows show the same few pictures in the same size again and again.
QImage reduced(const CVPicture& picture, const QRect& part, QSize size) {
    constexpr qsizetype kKeptBytes = 16 << 20;
    using Key = std::pair<qint64, std::array<int, 6>>;
    // Kept for each thread, so no lock is needed. When a new image takes the sum over 16 MiB,
    // everything is thrown away and the count starts again with that image. The key must change
    // with the picture's content, or old dots would be shown.
    thread_local std::map<Key, QImage> known;
    thread_local qsizetype bytes = 0;
    const Key key{picture.key(), {part.x(), part.y(), part.width(), part.height(), size.width(), size.height()}};
    if (const auto found = known.find(key); found != known.end())
        return found->second;
    // A part is copied out before scaling, so that smoothing does not mix in pixels from beside
    // it.
    const bool isWhole = part == QRect(0, 0, picture.size().width, picture.size().height);
    const QImage small = isWhole
                             ? picture.qt(size)
                             : picture.qt().copy(part).scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    if ((bytes += small.sizeInBytes()) > kKeptBytes) {
        known.clear();
        bytes = small.sizeInBytes();
    }
    return known[key] = small;
}

// A picture that has a dot for each of the screen stands on whole ones: between two it would blur.
QRectF onWholeDots(const QPainter& painter, const QRect& target, QSize picture) {
    const double density = painter.device()->devicePixelRatioF();
    const QTransform& place = painter.worldTransform();
    const QSizeF unlike = QSizeF(target.size()) * density - picture;
    // Leaves the target alone at whole densities, when scaled or turned, or when the sizes differ
    // by a dot or more. Otherwise, at density 1.5, a target 20 wide at x = 3 with a picture of 30
    // dots starts at dot 4.5, which is rounded to 5 and returned as 3.33.
    if (density == std::floor(density) || place.type() > QTransform::TxTranslate || std::abs(unlike.width()) >= 1 ||
        std::abs(unlike.height()) >= 1)
        return target;
    const QPointF moved(place.dx(), place.dy());
    const QPoint corner = ((target.topLeft() + moved) * density).toPoint();
    return {QPointF(corner) / density - moved, QSizeF(picture) / density};
}

// setRawData keeps pointers and copies nothing, so the indexes and positions must live until the
// run is drawn.
void drawGlyphs(QPainter& painter, QGlyphRun& run, const CVPlacedGlyphs& glyphs, QPointF at) {
    if (run.rawFont() != glyphs.font)
        run.setRawFont(glyphs.font);
    const int count = int(glyphs.indexes.size());
    if (glyphs.scale == QSizeF(1, 1)) {
        run.setRawData(glyphs.indexes.data(), glyphs.positions.data(), count);
        return painter.drawGlyphRun(at, run);
    }
    // The transform below scales positions as well as glyphs, so they are divided first: 30 at
    // scale 1.5 becomes 20 and lands on 30 again.
    std::vector<QPointF> positions;
    for (const QPointF& position : glyphs.positions)
        positions.emplace_back(position.x() / glyphs.scale.width(), position.y() / glyphs.scale.height());
    run.setRawData(glyphs.indexes.data(), positions.data(), count);
    const QTransform before = painter.worldTransform();
    painter.setWorldTransform(QTransform(glyphs.scale.width(), 0, 0, glyphs.scale.height(), at.x(), at.y()), true);
    painter.drawGlyphRun({}, run);
    painter.setWorldTransform(before);
}
} // namespace

CVPainterDevice::CVPainterDevice(const CVDeviceMetrics& metrics)
    : m_metrics(metrics), m_painter(std::make_unique<QPainter>()), m_run(std::make_unique<QGlyphRun>()) {}
CVPainterDevice::~CVPainterDevice() = default;

void CVPainterDevice::begin(QPaintDevice& surface) {
    m_painter->begin(&surface);
    m_painter->setRenderHints(QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    m_textColor.reset();
}

void CVPainterDevice::end() {
    if (m_painter->isActive())
        m_painter->end();
}

void CVPainterDevice::save() {
    m_painter->save();
}

void CVPainterDevice::restore() {
    m_painter->restore();
    // The painter now has an older pen again, so the remembered colour no longer tells which one
    // is set.
    m_textColor.reset();
}

void CVPainterDevice::translate(double dx, double dy) {
    m_painter->translate(dx, dy);
}
void CVPainterDevice::scale(double x, double y) {
    m_painter->scale(x, y);
}

void CVPainterDevice::rotate(double degrees, CVPoint about) {
    m_painter->translate(about.x, about.y);
    m_painter->rotate(degrees);
    m_painter->translate(-about.x, -about.y);
}

void CVPainterDevice::clip(const CVRegion& region) {
    // An empty region counts 0 rectangles and goes this way too; its empty bounds then shut out
    // everything.
    if (region.qt().rectCount() <= 1)
        m_painter->setClipRect(region.qt().boundingRect(), Qt::IntersectClip);
    else
        m_painter->setClipRegion(region.qt(), Qt::IntersectClip);
}

CVRect CVPainterDevice::clipBounds() const {
    const QRectF whole(0, 0, m_metrics.size.width, m_metrics.size.height);
    const QRectF page = m_painter->worldTransform().inverted().mapRect(whole);
    // In current coordinates and rounded outwards, so that no pixel partly inside is lost: a
    // surface 101 wide at scale 2 gives 50.5 and becomes 51.
    const QRect bounds =
        (m_painter->hasClipping() ? page.intersected(m_painter->clipBoundingRect()) : page).toAlignedRect();
    return CVRect::at(bounds.x(), bounds.y(), bounds.width(), bounds.height());
}

void CVPainterDevice::smoothEdges(bool on) {
    if (m_painter->testRenderHint(QPainter::Antialiasing) != on)
        m_painter->setRenderHint(QPainter::Antialiasing, on);
}

void CVPainterDevice::fillRect(const CVRect& rect, CVColor color, int transparency) {
    if (rect.isEmpty() || transparency >= 100)
        return;
    // Upright rectangles keep hard edges, so that neighbours meet without a pale seam; turned ones
    // are smoothed.
    smoothEdges(m_painter->worldTransform().type() > QTransform::TxScale);
    m_painter->fillRect(cvToQt(rect), cvToQt(color, transparency));
}

void CVPainterDevice::invertRect(const CVRect& rect) {
    if (rect.isEmpty() || !m_painter->paintEngine()->hasFeature(QPaintEngine::BlendModes))
        return;
    // The difference from white turns 200 into 55, and a second call turns it back into 200.
    // Engines without blend modes draw nothing, since plain white would cover the content.
    const QPainter::CompositionMode mode = m_painter->compositionMode();
    m_painter->setCompositionMode(QPainter::CompositionMode_Difference);
    fillRect(rect, kWhite);
    m_painter->setCompositionMode(mode);
}

void CVPainterDevice::clipPath(const QPainterPath& path) {
    m_painter->setClipPath(path, Qt::IntersectClip);
}

void CVPainterDevice::fillPath(const QPainterPath& path, CVColor color, int transparency) {
    smoothEdges(edges() == CVEdges::smooth);
    m_painter->fillPath(path, cvToQt(color, transparency));
}

void CVPainterDevice::strokePath(const QPainterPath& path, const QPen& pen) {
    smoothEdges(edges() == CVEdges::smooth);
    m_painter->strokePath(path, pen);
}

void CVPainterDevice::drawPicture(const CVPicture& picture, const CVRect& target, const CVRect& source,
                                  int transparency) {
    if (!picture || target.isEmpty() || source.isEmpty() || transparency >= 100)
        return;
    smoothEdges(m_painter->worldTransform().type() > QTransform::TxScale);
    const double opacity = m_painter->opacity();
    if (transparency > 0)
        m_painter->setOpacity(opacity * (100 - transparency) / 100);
    // The painter looks at four pixels for each that it draws: of a much larger picture it would miss most.
    const QSize shown =
        m_painter->worldTransform().mapRect(cvToQt(target)).size() * m_painter->device()->devicePixelRatioF();
    // shown is in dots of the surface. Both sides must be more than halved: 100 by 100 shown on 40
    // by 40 is reduced first, on 50 by 50 it is not. Other engines get the full picture.
    const bool isRaster = m_painter->paintEngine()->type() == QPaintEngine::Raster;
    if (isRaster && !shown.isEmpty() && source.width() > 2 * shown.width() && source.height() > 2 * shown.height())
        m_painter->drawImage(cvToQt(target), reduced(picture, cvToQt(source), shown));
    else
        m_painter->drawImage(onWholeDots(*m_painter, cvToQt(target), cvToQt(source).size()), picture.qt(),
                             QRectF(cvToQt(source)));
    if (transparency > 0)
        m_painter->setOpacity(opacity);
}

void CVPainterDevice::drawTextLine(std::u16string_view text, double x, double baseline, const CVFont& font,
                                   const CVLineStyle& style) {
    if (text.empty() || style.transparency >= 100)
        return;
    const std::pair color(style.color, style.transparency);
    if (m_textColor != color) {
        m_painter->setPen(cvToQt(style.color, style.transparency));
        m_textColor = color;
    }
    const QPointF at(x, baseline);
    CVGlyphs& letters = CVGlyphs::of(font);
    m_lacksFonts |= letters.isStandIn();
    letters.place(
        text, style, [&](const CVPlacedGlyphs& glyphs) { drawGlyphs(*m_painter, *m_run, glyphs, at); },
        [&](double below, double width, double thickness) {
            m_painter->fillRect(QRectF(x, baseline + below, width, thickness), cvToQt(style.color, style.transparency));
        });
}

static std::unique_ptr<QImage> denseImage(CVSize size, double density, QImage::Format format) {
    cvEnsureApplication();
    // Dots are rounded and at least one each way, since no painter can begin on an empty image: 33
    // by 21 at density 1.5 becomes 50 by 32.
    auto image =
        std::make_unique<QImage>((QSizeF(size.width, size.height) * density).toSize().expandedTo({1, 1}), format);
    image->fill(image->hasAlphaChannel() ? Qt::transparent : Qt::white);
    return image;
}

CVPictureDevice::CVPictureDevice(CVSize size, int dpi, CVColor ground)
    : CVPainterDevice({CVDeviceKind::picture, dpi, dpi, size}) {
    cvEnsureApplication();
    m_image = std::make_unique<QImage>(std::max(size.width, 1), std::max(size.height, 1), QImage::Format_RGB32);
    m_image->fill(cvToQt(ground));
    begin(*m_image);
}

// The image wraps the caller's memory without copying, so drawing lands there directly and the
// pixels must outlive the device.
CVPictureDevice::CVPictureDevice(std::uint32_t* pixels, CVSize size, int bytesPerLine, int dpi, bool isColor)
    : CVPainterDevice({CVDeviceKind::picture, dpi, dpi, size, isColor}) {
    cvEnsureApplication();
    m_image = std::make_unique<QImage>(reinterpret_cast<uchar*>(pixels), size.width, size.height, bytesPerLine,
                                       QImage::Format_RGB32);
    begin(*m_image);
}

// Wraps the bits of the given image, which therefore must outlive the device and shows what is
// drawn. The size is in current coordinates, the image's own in dots.
CVPictureDevice::CVPictureDevice(QImage& image, CVSize size)
    : CVPictureDevice(
          std::make_unique<QImage>(image.bits(), image.width(), image.height(), image.bytesPerLine(), image.format()),
          size, image.devicePixelRatio()) {}

CVPictureDevice::CVPictureDevice(std::unique_ptr<QImage> image, CVSize size, double density)
    : CVPainterDevice({.size = size}), m_image(std::move(image)) {
    // Set before begin, because the painter takes its scale from the surface when it starts.
    m_image->setDevicePixelRatio(density);
    begin(*m_image);
}

CVPictureDevice CVPictureDevice::dense(CVSize size, double density) {
    return {denseImage(size, density, QImage::Format_RGB32), size, density};
}

CVPictureDevice CVPictureDevice::withoutGround(CVSize size, double density) {
    return {denseImage(size, density, QImage::Format_ARGB32_Premultiplied), size, density};
}

// m_image is destroyed before the painter in the base class, so painting has to end here.
CVPictureDevice::~CVPictureDevice() {
    end();
}
CVPicture CVPictureDevice::picture() const {
    // A deep copy, so later drawing does not change the picture. With a density of 1 its size
    // counts in dots.
    QImage dots = m_image->copy();
    dots.setDevicePixelRatio(1);
    return CVPicture(dots);
}

// A painter device must have begun, as its painter has no surface before; other devices count as
// 1.
double cvDensityOf(const CVDevice& device) {
    const auto* const painted = dynamic_cast<const CVPainterDevice*>(&device);
    return painted ? painted->painter().device()->devicePixelRatioF() : 1;
}
