/*
 * Brings drawing calls down to the fills, text lines and bitmaps that a CVMetafileWriter takes.
 * Coordinates pass through the transform in m_places into pixels of the picture, then through
 * unitsOf into the file's units. The clip is kept twice, as bounds in m_places and as pixel
 * regions in m_clips, so save, restore and the clip methods must change both. Before something is
 * written, clipFor has to set the writer's clip for it or report that nothing is seen. Fills and
 * pictures then ask takeHoles whether they must cut themselves; text keeps a clip with holes.
 */
#include "platform/draw/metafile/metafile_device.h"

#include "platform/draw/painter_device.h"
#include "platform/draw/place.h"
#include "platform/draw/text/glyphs.h"

#include <QImage>
#include <QPainter>

#include <cmath>

namespace {

using Mix = CVMetafileWriter::Mix;
constexpr int kUnseen = 100;

// Metafiles know nothing see-through: a colour is made as pale as it would look on white.
CVColor paled(CVColor color, int transparency) {
    // A channel moves towards 255 by its share: 55 at transparency 50 becomes 55 + 200 * 50 / 100
    // = 155. Negative transparency counts as 0.
    const auto pale = [&](int channel) { return channel + (255 - channel) * std::max(transparency, 0) / kUnseen; };
    return cvRgb(pale(cvRed(color)), pale(cvGreen(color)), pale(cvBlue(color)));
}

QPainterPath pathOf(const CVRect& rect) {
    return cvShapePath(CVShape::rectangle(rect), cvToQt(rect));
}

// Clamped before rounding, so that a far-off coordinate ends at 32767 or -32767 and still fits
// into 16 bits.
int unitsOf(double length) {
    return int(
        std::lround(std::clamp<double>(length, -CVMetafileWriter::kLargestSide, CVMetafileWriter::kLargestSide)));
}

template <typename ColorOf>
std::string linesOf(const QImage& image, ColorOf colorOf) {
    std::string lines;
    for (int y = image.height() - 1; y >= 0; --y) {
        const auto* pixels = reinterpret_cast<const QRgb*>(image.constScanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            const CVColor color = colorOf(pixels[x]);
            lines += {char(cvBlue(color)), char(cvGreen(color)), char(cvRed(color))};
        }
        // Earlier lines already end on a multiple of four, so rounding up the total pads just this
        // one: three pixels make 9 bytes and become 12. The added bytes are zero, which addBitmap
        // needs when it searches a mask for white.
        lines.resize((lines.size() + 3) / 4 * 4);
    }
    return lines;
}

// Each character takes its own width; joined letters share what the whole line takes.
std::vector<int> advancesOf(std::u16string_view text, CVGlyphs& glyphs, const CVLineStyle& style, double scale) {
    std::vector<double> widths(text.size());
    double sum = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        // A surrogate pair is measured as one character. Its width stands at the first half and
        // the second keeps 0, so the advances still match the code units.
        const bool isPair = QChar::isHighSurrogate(text[i]) && i + 1 < text.size();
        sum += widths[i] = glyphs.width(text.substr(i, 1 + isPair));
        i += isPair;
    }
    // If letters measure 12 singly but 9 when shaped together, share is 0.75. Text without width
    // gets 0 instead of a division by zero.
    const double share = sum > 0 ? glyphs.width(text, style.isRightToLeft) / sum : 0;
    std::vector<int> advances;
    double end = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const double start = end;
        end += (widths[i] * share + (text[i] == u' ' ? style.wordGap : 0)) * scale;
        // The ends are rounded, not the widths, so errors do not add up: widths of 4.5 and 4.5 end
        // at 4.5 and 9 and give 5 and 4, not 5 and 5.
        advances.push_back(unitsOf(std::round(end) - std::round(start)));
    }
    return advances;
}

// Readers set letters that join, carry marks or run from the right each in their own way, and some know them not at
// all.
bool needsOutlines(char16_t c) {
    constexpr char16_t kHebrew = 0x0590, kHangul = 0x1100;
    return (c >= kHebrew && c < kHangul) || QChar::isMark(c) || QChar::isSurrogate(c) ||
           QChar::category(c) == QChar::Other_Format;
}

bool isUnseen(char16_t c) {
    return QChar::isSpace(c) || QChar::category(c) == QChar::Other_Format;
}

} // namespace

CVMetafileDevice::CVMetafileDevice(CVMetafileWriter& writer)
    : m_writer(writer), m_metrics{CVDeviceKind::recording, 96, 96, writer.size},
      m_places(std::make_unique<CVPlaces>(writer.size)), m_clips{CVRect{0, 0, writer.size.width, writer.size.height}} {}

CVMetafileDevice::~CVMetafileDevice() = default;

void CVMetafileDevice::save() {
    m_places->save();
    m_clips.push_back(m_clips.back());
}

// Pops only when m_places->restore() returns true, so that a refused restore leaves the first
// region, on which m_clips.back() depends.
void CVMetafileDevice::restore() {
    if (m_places->restore())
        m_clips.pop_back();
}

void CVMetafileDevice::translate(double dx, double dy) {
    m_places->transform().translate(dx, dy);
}

void CVMetafileDevice::scale(double x, double y) {
    m_places->transform().scale(x, y);
}

void CVMetafileDevice::rotate(double degrees, CVPoint about) {
    m_places->rotate(degrees, about);
}

// The region arrives in current coordinates. m_clips takes its shape, mapped to pixels; m_places
// takes just the bounds, so clipBounds can be larger than what is seen.
void CVMetafileDevice::clip(const CVRegion& region) {
    const CVRegion seen = region.intersected(clipBounds());
    m_clips.back() = m_clips.back().intersected(CVRegion(m_places->transform().map(seen.qt())));
    m_places->clip(cvToQt(seen.bounds()));
}

void CVMetafileDevice::clipPath(const QPainterPath& path) {
    const QPolygonF outline = path.toFillPolygon(m_places->transform()).intersected(m_places->clipOnPage());
    m_clips.back() = m_clips.back().intersected(CVRegion(QRegion(outline.toPolygon())));
    m_places->clip(path.boundingRect());
}

CVRect CVMetafileDevice::clipBounds() const {
    return m_places->clipBounds();
}

CVRect CVMetafileDevice::inUnits(const QRectF& area) const {
    const double units = m_writer.unitsPerPixel;
    return {unitsOf(area.left() * units), unitsOf(area.top() * units), unitsOf(area.right() * units),
            unitsOf(area.bottom() * units)};
}

// The area is in pixels, already transformed. Where the current region covers it wholly, the
// writer gets no clip; an area from 0 to 100 under a region from 0 to 40 gets bounds from 0 to 40.
bool CVMetafileDevice::clipFor(const QRectF& area) {
    // The margin of two pixels matters: cut exactly to the clip, an area reaching beyond it would
    // look fully seen and get no clip. The cut also keeps huge coordinates out of the conversion
    // to int.
    const QRect pixels = area.intersected(m_places->clipOnPage().adjusted(-2, -2, 2, 2)).toAlignedRect();
    const QRegion seen = m_clips.back().qt().intersected(pixels);
    m_writer.clip.reset();
    if (seen.isEmpty() || seen == QRegion(pixels))
        return !seen.isEmpty();
    m_writer.clip = {inUnits(seen.boundingRect())};
    for (const QRect& hole : QRegion(seen.boundingRect()).subtracted(seen))
        m_writer.clip->holes.push_back(inUnits(hole));
    return true;
}

// Goes after clipFor for the same thing. The bounds are dropped together with the holes, so the
// caller must cut to the whole of m_clips.back().
bool CVMetafileDevice::takeHoles() {
    const bool hasHoles = m_writer.clip && !m_writer.clip->holes.empty();
    if (hasHoles)
        m_writer.clip.reset();
    return hasHoles;
}

void CVMetafileDevice::fillArea(const QPainterPath& path, CVColor color, Mix mix) {
    QPainterPath placed = m_places->transform().map(path);
    if (!clipFor(placed.boundingRect()))
        return;
    // Points beyond 32767 units would be clamped one by one in unitsOf and bend the shape. At 2540
    // / 96 units to the pixel that begins about 1238 pixels from the origin, so such paths are
    // first cut to the clip's bounds.
    const double units = m_writer.unitsPerPixel, reach = CVMetafileWriter::kLargestSide / units;
    if (!QRectF(-reach, -reach, 2 * reach, 2 * reach).contains(placed.boundingRect()))
        placed &= pathOf(m_clips.back().bounds());
    if (takeHoles()) {
        QPainterPath seen;
        seen.addRegion(m_clips.back().qt());
        placed &= seen;
    }
    std::vector<CVMetafileWriter::Polygon> polygons;
    for (const QPolygonF& outline : placed.toSubpathPolygons(QTransform::fromScale(units, units))) {
        CVMetafileWriter::Polygon& polygon = polygons.emplace_back();
        for (const QPointF& point : outline)
            polygon.push_back({unitsOf(point.x()), unitsOf(point.y())});
    }
    if (polygons.empty())
        return;
    m_writer.useBrush(color, mix);
    m_writer.fill(polygons, placed.fillRule() == Qt::WindingFill);
}

void CVMetafileDevice::fillPath(const QPainterPath& path, CVColor color, int transparency) {
    if (transparency < kUnseen)
        fillArea(path, paled(color, transparency), transparency > 0 ? Mix::tints : Mix::covers);
}

// The stroke becomes an area, made before the transform, which then widens it along with the path.
// Alpha 255 gives transparency 0, 128 gives 100 - 50 = 50, and 0 gives 100, which fillPath leaves
// out.
void CVMetafileDevice::strokePath(const QPainterPath& path, const QPen& pen) {
    const QColor color = pen.color();
    fillPath(QPainterPathStroker(pen).createStroke(path), cvRgb(color.red(), color.green(), color.blue()),
             kUnseen - color.alpha() * kUnseen / 255);
}

void CVMetafileDevice::fillRect(const CVRect& rect, CVColor color, int transparency) {
    if (const CVRect seen = rect.intersected(clipBounds()); !seen.isEmpty())
        fillPath(pathOf(seen), color, transparency);
}

void CVMetafileDevice::invertRect(const CVRect& rect) {
    if (const CVRect seen = rect.intersected(clipBounds()); !seen.isEmpty())
        fillArea(pathOf(seen), kBlack, Mix::inverts);
}

void CVMetafileDevice::fillGradient(const CVShape& shape, const CVGradient& gradient) {
    constexpr int kFinest = 256; // pixels: finer steps of colour do not exist
    const CVRect& rect = shape.rect;
    if (rect.isEmpty())
        return;
    // The longer side gets at most 256 pixels: 1024 by 100 shrinks by 0.25 to 256 by 25. Rounding
    // up keeps a thin shape at least one pixel wide.
    const double shrink = std::min(1.0, double(kFinest) / std::max(rect.width(), rect.height()));
    const CVSize size{int(std::ceil(rect.width() * shrink)), int(std::ceil(rect.height() * shrink))};
    CVPictureDevice colors(size);
    colors.fillGradient(CVShape::rectangle({0, 0, size.width, size.height}), gradient);
    const CVSavedState saved(*this);
    clipShape(shape);
    drawPicture(colors.picture(), rect);
}

// The part that is seen is drawn upright into a bitmap of its own, as fine as the picture is but for no more than paper
// needs.
void CVMetafileDevice::drawPicture(const CVPicture& picture, const CVRect& target, const CVRect& source,
                                   int transparency) {
    constexpr double kFinest = 4, kMostPixels = 1 << 24;
    if (!picture || target.isEmpty() || source.isEmpty() || transparency >= kUnseen)
        return;
    const QTransform& transform = m_places->transform();
    const QRectF whole = transform.mapRect(QRectF(cvToQt(target))), area = whole & m_places->clipOnPage();
    if (!clipFor(area))
        return;
    // Bitmap pixels for one pixel of the picture, along one side: 300 source pixels shown on 100
    // give 3, and 1000 give the limit of 4. The root divides the limit on the total between both
    // sides, so an area of 8192 by 4096, twice that limit, gets about 0.7. Turned pictures take at
    // most 2, since their sides no longer run along the bitmap's.
    const auto fineness = [&](double pixels, double length) {
        return std::min({transform.isRotating() ? 2 : pixels / length, kFinest,
                         std::sqrt(kMostPixels / (area.width() * area.height()))});
    };
    QImage image(std::max(1, qRound(area.width() * fineness(source.width(), whole.width()))),
                 std::max(1, qRound(area.height() * fineness(source.height(), whole.height()))), QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.scale(image.width() / area.width(), image.height() / area.height());
    painter.translate(-area.topLeft());
    // Must come before the transform is added below: m_clips is in pixels of the picture, the
    // target in current coordinates.
    if (takeHoles())
        painter.setClipRegion(m_clips.back().qt());
    painter.setTransform(transform, true);
    painter.drawImage(cvToQt(target), picture.qt(), cvToQt(source));
    painter.end();
    addBitmap(area, image, transparency);
}

void CVMetafileDevice::addBitmap(const QRectF& area, const QImage& image, int transparency) {
    using Role = CVMetafileWriter::BitmapRole;
    const auto isHole = [](QRgb pixel) { return qAlpha(pixel) < 32; };
    const CVSize size{image.width(), image.height()};
    const std::string mask = linesOf(image, [&](QRgb pixel) { return isHole(pixel) ? kWhite : kBlack; });
    // Holes are white in the mask, so a byte other than zero proves that there is one. Without
    // holes the bitmap goes out alone.
    const bool hasHoles = mask.find_first_not_of('\0') != mask.npos;
    if (hasHoles)
        m_writer.bitmap(inUnits(area), size, mask, Role::mask);
    // Holes are black here, which adds nothing to what the mask kept. Other pixels are mixed with
    // white: at transparency 50, alpha 255 gives a clearness of 50 and alpha 128 gives 100 - 25 =
    // 75.
    const std::string lines = linesOf(image, [&](QRgb pixel) {
        const int clearness = kUnseen - (kUnseen - std::max(transparency, 0)) * qAlpha(pixel) / 255;
        return isHole(pixel) ? kBlack : paled(cvRgb(qRed(pixel), qGreen(pixel), qBlue(pixel)), clearness);
    });
    m_writer.bitmap(inUnits(area), size, lines, hasHoles ? Role::behindMask : Role::whole);
}

void CVMetafileDevice::drawTextLine(std::u16string_view text, double x, double baseline, const CVFont& font,
                                    const CVLineStyle& style) {
    if (text.empty() || style.transparency >= kUnseen)
        return;
    // A character that is no text leads to outlines if the font has the whole text, or if some
    // character must be drawn regardless. A combining mark that the writer takes but the font
    // lacks is not such a character, so alone it leaves the line as text.
    const auto isNoText = [this](char16_t c) { return needsOutlines(c) || !m_writer.hasLetter(c); };
    const auto mustBeDrawn = [&](char16_t c) {
        return !m_writer.hasLetter(c) || (needsOutlines(c) && QChar::isLetter(c) && !font.missingCharacter({&c, 1}));
    };
    // Readers may have the letters that no font here has.
    if (std::ranges::any_of(text, isNoText) && (!font.missingCharacter(text) || std::ranges::any_of(text, mustBeDrawn)))
        fillOutlines(text, {x, baseline}, font, style);
    else
        addText(text, {x, baseline}, font, style);
}

void CVMetafileDevice::addText(std::u16string_view text, QPointF start, const CVFont& font, const CVLineStyle& style) {
    CVGlyphs& glyphs = CVGlyphs::of(font);
    const CVTextMetrics& measures = font.metrics();
    const QTransform& transform = m_places->transform();
    const double width =
        glyphs.width(text, style.isRightToLeft) + style.wordGap * double(std::ranges::count(text, u' '));
    if (!clipFor(transform.mapRect(QRectF(start.x(), start.y() - measures.ascent, width, measures.height))))
        return;
    const double units = m_writer.unitsPerPixel;
    // One step along the base line, once mapped, tells where the text starts, how much its widths
    // are stretched and at what angle it runs. The stretch of its height may differ and is
    // measured apart.
    const QLineF along = transform.map(QLineF(start, start + QPointF(1, 0)));
    const double tallness = transform.map(QLineF(0, 0, 0, 1)).length();
    CVFontSpec spec = font.spec();
    if (spec.face.empty())
        spec.face = glyphs.ownFont().familyName().toStdU16String();
    // Negative heights leave out the internal leading. A positive one is converted: a font 16 high
    // with a leading of 3 gives 13, and at 2540 / 96 units to the pixel -344.
    spec.height =
        -unitsOf((spec.height < 0 ? -spec.height : measures.height - measures.internalLeading) * tallness * units);
    // In tenths of a degree. An angle of 359.96 rounds to 3600, which the remainder turns into 0.
    spec.escapement = int(std::lround(along.angle() * 10)) % 3600;
    m_writer.text(text, advancesOf(text, glyphs, style, along.length() * units),
                  {unitsOf(along.x1() * units), unitsOf(along.y1() * units)}, spec,
                  paled(style.color, style.transparency));
}

void CVMetafileDevice::fillOutlines(std::u16string_view text, QPointF start, const CVFont& font,
                                    const CVLineStyle& style) {
    const auto hasLetter = [this](char16_t c) { return m_writer.hasLetter(c); };
    const auto fillGlyphs = [&](const CVPlacedGlyphs& glyphs) {
        // Asked for an outline, a font of coloured pictures forgets how wide they are.
        const bool hasOutlines = glyphs.font.fontTable("CBLC").isEmpty();
        for (size_t i = 0; i < glyphs.indexes.size(); ++i) {
            const QPointF at = start + glyphs.positions[i];
            // Index 0 is the font's box for a missing glyph. If the writer takes the characters,
            // they go out as text below, for a reader whose fonts may have them; otherwise the box
            // itself is drawn.
            const bool isBox = glyphs.indexes[i] == 0 && std::ranges::all_of(glyphs.meaning(i), hasLetter);
            QPainterPath outline = hasOutlines && !isBox ? glyphs.font.pathForGlyph(glyphs.indexes[i]) : QPainterPath();
            // Contours of a glyph may overlap, and the odd-even rule would leave gaps there.
            outline.setFillRule(Qt::WindingFill);
            if (!outline.isEmpty())
                fillPath(QTransform(glyphs.scale.width(), 0, 0, glyphs.scale.height(), at.x(), at.y()).map(outline),
                         style.color, style.transparency);
            else if (!std::ranges::all_of(glyphs.meaning(i), isUnseen))
                addText(glyphs.meaning(i), at, font, style);
        }
    };
    const auto fillLine = [&](double below, double width, double thickness) {
        QPainterPath line;
        line.addRect(start.x(), start.y() + below, width, thickness);
        fillPath(line, style.color, style.transparency);
    };
    CVGlyphs::of(font).place(text, style, fillGlyphs, fillLine, CVGlyphOrder::seen);
}
