#include "platform/pdf/pictures.h"

#include "platform/draw/painter_device.h"

#include <QBuffer>
#include <QGlyphRun>
#include <QPainter>

namespace cvpdf {
namespace {
constexpr int kSmallPicture = 4096; // pixels; below that nothing is won by leaving something out
constexpr int kPhotographQuality = 90;
constexpr int kFinestGradient = 1024; // pixels in either direction
constexpr double kGlyphSize = 96;     // pixels of the em

std::string_view lineOf(const QImage& image, int y, int bytes) {
    return {static_cast<const char*>(static_cast<const void*>(image.constScanLine(y))), std::size_t(bytes)};
}

std::string linesOf(const QImage& image, int bytesPerPixel) {
    std::string content;
    content.reserve(std::size_t(image.width()) * std::size_t(image.height()) * std::size_t(bytesPerPixel));
    for (int y = 0; y < image.height(); ++y)
        content += lineOf(image, y, image.width() * bytesPerPixel);
    return content;
}

QImage onWhite(const QImage& image) {
    QImage ground(image.size(), QImage::Format_RGB32);
    ground.fill(Qt::white);
    QPainter(&ground).drawImage(0, 0, image);
    return ground;
}

// Draws on a ground that lets through what is not covered.
class Overlay : public CVPainterDevice {
public:
    explicit Overlay(CVSize size)
        : CVPainterDevice({CVDeviceKind::picture, 96, 96, size, size}),
          image(size.width, size.height, QImage::Format_ARGB32_Premultiplied) {
        image.fill(Qt::transparent);
        begin(image);
    }
    ~Overlay() override { end(); }

    QImage image;
};
} // namespace

std::string Pictures::add(const CVPicture& picture) {
    return add(picture.qt(), picture.photograph());
}

std::string Pictures::add(const QImage& image, std::string_view photograph) {
    std::string& name = m_byKey[image.cacheKey()];
    if (name.empty()) {
        m_pictures.push_back(write(m_isOpaque && image.hasAlphaChannel() ? onWhite(image) : image, photograph));
        name = "P" + std::to_string(m_pictures.size());
    }
    return name;
}

std::string Pictures::add(const CVGradient& gradient, CVSize size) {
    size = {std::clamp(size.width, 1, kFinestGradient), std::clamp(size.height, 1, kFinestGradient)};
    for (const Gradient& known : m_gradients) {
        if (known.gradient == gradient && known.size == size)
            return known.name;
    }
    Overlay overlay(size);
    overlay.fillGradient(CVShape::rectangle({0, 0, size.width, size.height}), gradient);
    const bool isOpaque = gradient.fromTransparency <= 0 && gradient.toTransparency <= 0;
    const std::string name =
        add(isOpaque ? overlay.image.convertToFormat(QImage::Format_RGB32) : overlay.image.copy(), {});
    m_gradients.push_back({gradient, size, name});
    return name;
}

std::string Pictures::add(const QRawFont& font, quint32 glyph) {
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
    QPainter(&image).drawGlyphRun(-kGlyphBox.topLeft() * kGlyphSize, run);
    return name = add(image, {});
}

int Pictures::write(const QImage& image, std::string_view photograph) {
    std::string entries = "/Type /XObject /Subtype /Image /Width " + std::to_string(image.width()) + " /Height " +
                          std::to_string(image.height()) + " /BitsPerComponent 8";
    if (image.hasAlphaChannel()) {
        const int mask = m_objects.addStream(entries + " /ColorSpace /DeviceGray",
                                             linesOf(image.convertToFormat(QImage::Format_Alpha8), 1));
        entries += " /SMask " + reference(mask);
    }
    if (!m_isColor)
        photograph = {};
    const bool isGray =
        !m_isColor || (photograph.empty() ? image.isGrayscale() : image.format() == QImage::Format_Grayscale8);
    entries += isGray ? " /ColorSpace /DeviceGray" : " /ColorSpace /DeviceRGB";
    if (!photograph.empty())
        return m_objects.addStream(entries + " /Filter /DCTDecode", photograph, false);
    const QImage plain = image.convertToFormat(isGray ? QImage::Format_Grayscale8 : QImage::Format_RGB888);
    if (!m_keepsExact && image.width() * image.height() > kSmallPicture) {
        QByteArray photograph;
        QBuffer buffer(&photograph);
        if (plain.save(&buffer, "JPEG", kPhotographQuality))
            return m_objects.addStream(entries + " /Filter /DCTDecode",
                                       {photograph.constData(), std::size_t(photograph.size())}, false);
    }
    return m_objects.addStream(entries, linesOf(plain, isGray ? 1 : 3));
}

std::string Pictures::resources() const {
    std::string entries = "/XObject <<";
    for (std::size_t i = 0; i < m_pictures.size(); ++i)
        entries += " /P" + std::to_string(i + 1) + " " + reference(m_pictures[i]);
    return entries + " >>";
}

} // namespace cvpdf
