// Draws into a metafile. Readers of such files agree on little, so everything is brought down to four plain things in
// the picture's own coordinates: filled areas, lines of text, bitmaps, and clips made of rectangles.
#pragma once

#include "platform/draw/path_device.h"
#include "platform/draw/text/font.h"

#include <optional>
#include <string>
#include <vector>

class CVPlaces;
class QImage;
class QPointF;
class QRectF;

// Takes these things and writes records.
class CVMetafileWriter {
public:
    static constexpr int kLargestSide = 0x7FFF;

    // How a colour meets what lies below: covering it, tinting it, or only turning it into its opposite.
    enum class Mix { covers, tints, inverts };
    // Masks keep what is white in them; the picture that follows adds to what is black.
    enum class BitmapRole { whole, mask, behindMask };
    using Polygon = std::vector<CVPoint>;

    explicit CVMetafileWriter(CVSize pixels)
        : size(pixels),
          unitsPerPixel(std::min(2540 / 96.0, double(kLargestSide) / std::max(pixels.width, pixels.height))) {}
    virtual ~CVMetafileWriter() = default;

    const CVSize size;
    // Hundredths of a millimetre, which some readers take for granted; coarser when 16 bits cannot count those.
    const double unitsPerPixel;
    CVSize sizeInUnits() const {
        return {int(size.width * unitsPerPixel + 0.5), int(size.height * unitsPerPixel + 0.5)};
    }

    virtual void useBrush(CVColor color, Mix mix) = 0;
    virtual void fill(std::span<const Polygon> polygons, bool isWinding) = 0;
    virtual bool hasLetter(char16_t) const { return true; } // in texts
    // The font's height and escapement are final. There is one advance for each code unit.
    virtual void text(std::u16string_view text, std::span<const int> advances, CVPoint baseline, const CVFontSpec& font,
                      CVColor color) = 0;
    // Lines of blue, green and red from the bottom up, each filled to a multiple of four bytes.
    virtual void bitmap(const CVRect& target, CVSize pixels, std::string_view lines, BitmapRole role) = 0;

    // For what follows, until another is set.
    struct Clip {
        CVRect bounds;
        std::vector<CVRect> holes;
    };
    std::optional<Clip> clip;
};

class CVMetafileDevice final : public CVPathDevice {
public:
    explicit CVMetafileDevice(CVMetafileWriter& writer);
    ~CVMetafileDevice() override;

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

private:
    void clipPath(const QPainterPath& path) override;
    void fillPath(const QPainterPath& path, CVColor color, int transparency) override;
    void strokePath(const QPainterPath& path, const QPen& pen) override;

    // Gives the writer the clip that something in this area of the picture needs. False when nothing of it is seen.
    bool clipFor(const QRectF& area);
    // Some programs do not know a clip with holes. True when there was one: what is drawn must be cut to it before.
    bool takeHoles();
    void fillArea(const QPainterPath& path, CVColor color, CVMetafileWriter::Mix mix);
    void addText(std::u16string_view text, QPointF start, const CVFont& font, const CVLineStyle& style);
    void fillOutlines(std::u16string_view text, QPointF start, const CVFont& font, const CVLineStyle& style);
    void addBitmap(const QRectF& area, const QImage& image, int transparency);
    CVRect inUnits(const QRectF& area) const;

    CVMetafileWriter& m_writer;
    const CVDeviceMetrics m_metrics;
    std::unique_ptr<CVPlaces> m_places;
    std::vector<CVRegion> m_clips; // in pixels of the picture; the innermost last
};
