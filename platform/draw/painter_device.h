// Devices that draw at once: into a picture in memory here, and whatever else the platform opens a painter on.
#pragma once

#include "platform/draw/path_device.h"
#include "platform/draw/pictures/picture.h"

#include <memory>
#include <optional>
#include <utility>

class QGlyphRun;
class QPaintDevice;
class QPainter;

class CVPainterDevice : public CVPathDevice {
public:
    ~CVPainterDevice() override;

    const CVDeviceMetrics& metrics() const override { return m_metrics; }
    void save() override;
    void restore() override;
    void translate(double dx, double dy) override;
    void scale(double x, double y) override;
    void rotate(double degrees, CVPoint about) override;
    void clip(const CVRegion& region) override;
    CVRect clipBounds() const override;
    void fillRect(const CVRect& rect, CVColor color, int transparency = 0) override;
    void fillGradient(const CVShape& shape, const CVGradient& gradient) override;
    void invertRect(const CVRect& rect) override;
    using CVDevice::drawPicture;
    void drawPicture(const CVPicture& picture, const CVRect& target, const CVRect& source,
                     int transparency = 0) override;
    void drawTextLine(std::u16string_view text, double x, double baseline, const CVFont& font,
                      const CVLineStyle& style) override;

    bool lacksFonts() const { return m_lacksFonts; } // texts are missing in what was drawn
    QPainter& painter() const { return *m_painter; } // for the platform itself

protected:
    CVPainterDevice(const CVDeviceMetrics& metrics);
    void begin(QPaintDevice& surface);
    void end();
    void smoothEdges(bool on);
    void strokePath(const QPainterPath& path, const QPen& pen) override;

private:
    void clipPath(const QPainterPath& path) override;
    void fillPath(const QPainterPath& path, CVColor color, int transparency) override;

    CVDeviceMetrics m_metrics;
    std::unique_ptr<QPainter> m_painter;
    std::unique_ptr<QGlyphRun> m_run; // the text being drawn
    bool m_lacksFonts = false;
    std::optional<std::pair<CVColor, int>> m_textColor; // what the painter's pen is set to, with its transparency
};

// Draws into memory. The ground is white unless another colour is given.
class CVPictureDevice final : public CVPainterDevice {
public:
    explicit CVPictureDevice(CVSize size, int dpi = 96, CVColor ground = kWhite);
    // With `density` dots along each pixel, to be shown on a device that has as many.
    static CVPictureDevice dense(CVSize size, double density);
    static CVPictureDevice withoutGround(CVSize size, double density); // what lies under the picture shows through
    // Draws on pixels that stay the caller's: 0xFFRRGGBB each, line after line from the top.
    CVPictureDevice(std::uint32_t* pixels, CVSize size, int bytesPerLine, int dpi = 96, bool isColor = true);
    // On an image that may have more pixels than that, for a dense screen. For the platform itself.
    CVPictureDevice(QImage& image, CVSize size);
    ~CVPictureDevice() override;
    CVPicture picture() const; // as drawn so far, with all its dots

private:
    CVPictureDevice(std::unique_ptr<QImage> image, CVSize size, double density);

    std::unique_ptr<QImage> m_image;
};

// How many dots lie along each pixel: more than one on a dense screen.
double cvDensityOf(const CVDevice&);
