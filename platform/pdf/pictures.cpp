/*
 * Turns pictures, gradients and coloured glyphs into image objects and gives the names that pages
 * call them by. Each way in looks for a known name first. Gradients and glyphs are painted into an
 * image and then go the way of drawings: a mask if there is an alpha channel, then the points.
 * Photographs become JPEG streams, with the bytes of their own file where nothing has to change.
 * The list of stored objects gives both the names and the entries of the resources, so its order
 * must stay.
 */
#include "platform/pdf/pictures.h"

#include "platform/draw/painter_device.h"
#include "platform/draw/qt_shapes.h"
#include "platform/pdf/photograph.h"

#include <QBuffer>
#include <QGlyphRun>
#include <QPainter>

#include <span>

namespace cvpdf {
namespace {
constexpr int kSmallPicture = 4096; // pixels; below that nothing is won by leaving something out
constexpr int kPhotographQuality = 90;
constexpr int kFinestGradient = 1024; // pixels in either direction
constexpr double kGlyphSize = 96;     // pixels of the em

std::string_view lineOf(const QImage& image, int y, int bytes) {
    return {static_cast<const char*>(static_cast<const void*>(image.constScanLine(y))), std::size_t(bytes)};
}

// Lines are copied one by one because QImage fills each up to a multiple of four bytes, which a
// PDF does not expect: 5 points in RGB use 15 of 16 bytes.
std::string linesOf(const QImage& image, int bytesPerPixel) {
    std::string content;
    content.reserve(std::size_t(image.width()) * std::size_t(image.height()) * std::size_t(bytesPerPixel));
    for (int y = 0; y < image.height(); ++y)
        content += lineOf(image, y, image.width() * bytesPerPixel);
    return content;
}

std::string entriesOf(QSize size) {
    return "/Type /XObject /Subtype /Image /Width " + std::to_string(size.width()) + " /Height " +
           std::to_string(size.height());
}

std::string colorSpace(bool isGray) {
    return isGray ? " /BitsPerComponent 8 /ColorSpace /DeviceGray" : " /BitsPerComponent 8 /ColorSpace /DeviceRGB";
}

// A colour below is the ground, on which the picture is painted with what its transparency leaves:
// 30 gives an opacity of 0.7. A colour above is laid over the picture, which stands on white. The
// result has no alpha channel either way.
QImage mix(const QImage& image, const MixedColor& mixed) {
    QImage result(image.size(), QImage::Format_RGB32);
    result.fill(mixed.isAbove ? Qt::white : cvToQt(mixed.color));
    QPainter painter(&result);
    painter.setOpacity(mixed.isAbove ? 1 : 1 - mixed.transparency / 100.0);
    painter.drawImage(0, 0, image);
    painter.setOpacity(1);
    if (mixed.isAbove)
        painter.fillRect(result.rect(), cvToQt(mixed.color, mixed.transparency));
    return result;
}

std::string inJpeg(const QImage& image) {
    QByteArray file;
    QBuffer buffer(&file);
    return image.save(&buffer, "JPEG", kPhotographQuality) ? file.toStdString() : std::string();
}

// Draws on a ground that lets through what is not covered.
class Overlay : public CVPainterDevice {
public:
    explicit Overlay(CVSize size)
        : CVPainterDevice({CVDeviceKind::picture, 96, 96, size}),
          image(size.width, size.height, QImage::Format_ARGB32_Premultiplied) {
        image.fill(Qt::transparent);
        begin(image);
    }
    // The body of a destructor runs before the members go, so painting ends while the image still
    // exists.
    ~Overlay() override { end(); }

    QImage image;
};
} // namespace

std::string Pictures::add(const CVPicture& picture, QSizeF inches, const MixedColor& mixed) {
    const QSize size = picture.sizeOnPaper(inches);
    const bool isWhole = size == QSize(picture.size().width, picture.size().height);
    // An empty name means not stored yet. A std::map does not move its entries, so the reference
    // can be filled in at the end.
    std::string& name = m_byKey[{picture.key(), size.width(), mixed}];
    if (!name.empty())
        return name;
    // The bytes of the file can be taken over only if no point changes: full size, colours kept
    // and nothing mixed in. If pictureAlone gives nothing, the picture is encoded again below.
    if (isWhole && m_isColor && mixed == MixedColor())
        if (const std::string photograph = pictureAlone(picture.photograph()); !photograph.empty())
            return name = store(writePhotograph(entriesOf(size), picture.isGrayPhotograph(), photograph));
    QImage shown = picture.qt(size);
    if (!picture.isPhotograph())
        return name = storeDrawing(shown, mixed);
    if (mixed != MixedColor())
        shown = mix(shown, mixed);
    // Comes after mixing, so that the mixed colour turns grey too. The format then decides the
    // colour space.
    if (!m_isColor)
        shown.convertTo(QImage::Format_Grayscale8);
    return name = store(
               writePhotograph(entriesOf(shown.size()), shown.format() == QImage::Format_Grayscale8, inJpeg(shown)));
}

std::string Pictures::add(const QImage& image) {
    std::string& name = m_byKey[{image.cacheKey(), image.width(), MixedColor()}];
    return name.empty() ? name = storeDrawing(image) : name;
}

std::string Pictures::storeDrawing(const QImage& image, const MixedColor& mixed) {
    std::string entries = entriesOf(image.size());
    // The mask is written first because the picture's entries refer to its object.
    if (image.hasAlphaChannel())
        entries += (m_isOpaque ? " /Mask " : " /SMask ") + reference(writeMask(image));
    // With a mask of whole points, those that are half transparent need a ground of their own. The
    // default mixed colour gives them white.
    const bool isMixed = mixed != MixedColor() || (m_isOpaque && image.hasAlphaChannel());
    return store(write(isMixed ? mix(image, mixed) : image, entries));
}

std::string Pictures::store(int object) {
    // Names count from one: P1 is the first entry here, as resources() lists them.
    m_pictures.push_back(object);
    return "P" + std::to_string(m_pictures.size());
}

std::string Pictures::add(const CVGradient& gradient, CVSize size) {
    // Clamped before the search, so widths of 2000 and 3000 share one picture of 1024. At least
    // one point is needed for an image.
    size = {std::clamp(size.width, 1, kFinestGradient), std::clamp(size.height, 1, kFinestGradient)};
    for (const Gradient& known : m_gradients) {
        if (known.gradient == gradient && known.size == size)
            return known.name;
    }
    Overlay overlay(size);
    overlay.fillGradient(CVShape::rectangle({0, 0, size.width, size.height}), gradient);
    // Without an alpha channel storeDrawing writes no mask.
    const bool isOpaque = gradient.fromTransparency <= 0 && gradient.toTransparency <= 0;
    const std::string name = add(isOpaque ? overlay.image.convertToFormat(QImage::Format_RGB32) : overlay.image.copy());
    m_gradients.push_back({gradient, size, name});
    return name;
}

std::string Pictures::add(const QRawFont& font, quint32 glyph) {
    // A QHash may move its entries when it grows. The reference holds because nothing below adds
    // to m_glyphs.
    std::string& name = m_glyphs[{font, glyph}];
    if (!name.empty())
        return name;
    QImage image((kGlyphBox.size() * kGlyphSize).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QRawFont large = font;
    large.setPixelSize(kGlyphSize);
    QGlyphRun run;
    run.setRawFont(large);
    run.setGlyphIndexes({glyph});
    run.setPositions({QPointF()});
    // Puts the start of the base line at 12, 108 in a picture of 144 by 144 points. The painter is
    // a temporary, so it has finished before the image is stored.
    QPainter(&image).drawGlyphRun(-kGlyphBox.topLeft() * kGlyphSize, run);
    return name = add(image);
}

QImage Pictures::outlineOf(const QImage& image) {
    constexpr uchar kFaintest = 12; // of 255
    QImage alpha = image.convertToFormat(QImage::Format_Alpha8);
    // An alpha of 11 becomes 0 and one of 12 becomes 255. The span leaves out the bytes that fill
    // up a line.
    for (int y = 0; y < alpha.height(); ++y)
        for (uchar& point : std::span(alpha.scanLine(y), std::size_t(alpha.width())))
            point = point < kFaintest ? 0 : 255;
    return alpha;
}

int Pictures::writeMask(const QImage& image) {
    if (!m_isOpaque)
        return m_objects.addStream(entriesOf(image.size()) + colorSpace(true),
                                   linesOf(image.convertToFormat(QImage::Format_Alpha8), 1));
    const QImage outline = outlineOf(image);
    // Each line of the mask begins at a whole byte: 10 points take 2 bytes.
    const std::size_t bytes = std::size_t(image.width() + 7) / 8;
    std::string hidden(bytes * std::size_t(image.height()), '\0');
    // In such a mask a set bit hides its point, and the highest bit is the leftmost: point 10 is
    // 0x20 in the second byte of its line.
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (outline.constScanLine(y)[x] == 0)
                hidden[std::size_t(y) * bytes + std::size_t(x / 8)] |= char(0x80 >> x % 8);
    return m_objects.addStream(entriesOf(image.size()) + " /BitsPerComponent 1 /ImageMask true", hidden);
}

int Pictures::write(const QImage& image, std::string entries) {
    const bool isGray = !m_isColor || image.isGrayscale();
    const QImage plain = image.convertToFormat(isGray ? QImage::Format_Grayscale8 : QImage::Format_RGB888);
    // A picture of 64 by 64 is just small enough to stay exact. If encoding fails, the plain lines
    // are written instead.
    if (!m_keepsExact && image.width() * image.height() > kSmallPicture)
        if (const std::string file = inJpeg(plain); !file.empty())
            return writePhotograph(entries, isGray, file);
    return m_objects.addStream(entries + colorSpace(isGray), linesOf(plain, isGray ? 1 : 3));
}

int Pictures::writePhotograph(const std::string& entries, bool isGray, std::string_view file) {
    return m_objects.addStream(entries + colorSpace(isGray) + " /Filter /DCTDecode", file, false);
}

std::string Pictures::resources() const {
    std::string entries = "/XObject <<";
    for (std::size_t i = 0; i < m_pictures.size(); ++i)
        entries += " /P" + std::to_string(i + 1) + " " + reference(m_pictures[i]);
    return entries + " >>";
}

} // namespace cvpdf
