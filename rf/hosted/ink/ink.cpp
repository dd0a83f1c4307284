/*
 * Turns pen strokes into blob bytes and back, rubs out what an eraser touches, and paints strokes
 * on a device. Reading and writing share one layout, so a change to one needs the same change in
 * the other. Erasing cuts strokes where their segments cross a circle. Painting scales the device
 * to ink units and gives each stroke to a short-lived painter, which splits it into lines of
 * roughly even pressure.
 */
#include "rf/hosted/ink/ink.h"

#include "runtime/storage/bytes.h"

#include <cmath>

namespace {

constexpr std::string_view kMark = "RFIK";
constexpr uint16_t kVersion = 1;
constexpr size_t kPointSize = 10;
constexpr int32_t kFarthest = 1'000'000;

struct Spot {
    double x, y;
};

// The part of a line inside a circle, as fractions of the line's length.
std::optional<std::pair<double, double>> partInCircle(RFInkPoint from, RFInkPoint to, RFInkPoint centre,
                                                      double radius) {
    // Solves for the fractions at which the line crosses the circle, with b as half the usual
    // middle coefficient. From (0, 0) to (100, 0) with radius 10 around (50, 0), a is 10000, b is
    // -5000 and c is 2400, so the root is 1000 and the result is 0.4 to 0.6.
    const Spot way{double(to.x) - from.x, double(to.y) - from.y},
        start{double(from.x) - centre.x, double(from.y) - centre.y};
    const double a = way.x * way.x + way.y * way.y, b = way.x * start.x + way.y * start.y;
    const double c = start.x * start.x + start.y * start.y - radius * radius;
    // A line without length would divide by zero below; it is wholly inside or wholly outside.
    if (a == 0)
        return c <= 0 ? std::optional(std::pair(0., 1.)) : std::nullopt;
    // The value is negative when the line misses the circle. Taken as 0, it makes both fractions
    // equal before they are limited, so the last test fails.
    const double root = std::sqrt(std::max(0., b * b - a * c));
    const double enters = std::max(0., (-b - root) / a), leaves = std::min(1., (-b + root) / a);
    return enters < leaves ? std::optional(std::pair(enters, leaves)) : std::nullopt;
}

// The pressure is not interpolated: the new point takes that of the segment's end, which paint()
// goes by too.
RFInkPoint between(RFInkPoint from, RFInkPoint to, double share) {
    return {int32_t(std::lerp(from.x, to.x, share)), int32_t(std::lerp(from.y, to.y, share)), to.pressure};
}

// The parts of a stroke outside a circle. Nothing when the stroke does not touch the circle.
std::optional<std::vector<RFInkStroke>> cut(const RFInkStroke& stroke, RFInkPoint centre, double radius) {
    std::vector<RFInkStroke> parts = {{stroke.pen, {}}};
    for (size_t i = 0; i < stroke.points.size(); ++i) {
        // The first point is paired with itself, so that it is dropped when it lies inside the
        // circle.
        const RFInkPoint from = stroke.points[i ? i - 1 : 0], to = stroke.points[i];
        const auto inside = partInCircle(from, to, centre, radius);
        if (inside && inside->first > 0)
            parts.back().points.push_back(between(from, to, inside->first));
        // A touched segment closes the current part at the entry and opens another at the exit.
        // With the numbers above, the parts are (0, 0) to (40, 0) and (60, 0) to (100, 0). A
        // segment wholly inside just adds an empty part.
        if (inside)
            parts.push_back({stroke.pen, {}});
        if (inside && inside->second < 1)
            parts.back().points.push_back(between(from, to, inside->second));
        if (!inside || inside->second < 1)
            parts.back().points.push_back(to);
    }
    // A second part is the only sign of a touch. Test this before short parts are removed, because
    // a stroke that is wholly erased gives an empty list, not nothing.
    if (parts.size() == 1)
        return std::nullopt;
    std::erase_if(parts, [](const RFInkStroke& part) { return part.points.size() < 2; });
    return parts;
}

// Transparency 0 gives the ink and 255 the ground. Black ink on white with 51 gives 51 in each
// channel.
CVColor mixed(CVColor ink, CVColor ground, int transparency) {
    const auto channel = [&](int (*of)(CVColor)) { return of(ink) + (of(ground) - of(ink)) * transparency / 255; };
    return cvRgb(channel(cvRed), channel(cvGreen), channel(cvBlue));
}

// Holds references to the device and the pen, so it must not outlive either.
class StrokePainter {
public:
    StrokePainter(CVDevice& device, const RFInkPen& pen, CVColor ground, int thinnest)
        : m_device(device), m_pen(pen), m_color(mixed(pen.color, ground, pen.transparency)), m_thinnest(thinnest),
          m_edges(pen.isSmooth ? CVEdges::smooth : CVEdges::sharp) {}

    // Consecutive points with about the same pressure are painted as one line.
    void paint(std::span<const RFInkPoint> points) {
        constexpr int kStep = 32;
        std::vector<CVPoint> line;
        for (size_t i = 0; i < points.size(); ++i) {
            line.push_back({points[i].x, points[i].y});
            // The first point always joins the second, so its own pressure counts only in a stroke
            // of one point. Pressures 512 and 543 share step 16, while 544 starts a new line.
            const bool goesOn =
                i + 1 < points.size() && (i == 0 || points[i + 1].pressure / kStep == points[i].pressure / kStep);
            if (goesOn)
                continue;
            m_pen.isRectangular ? sweepRectangle(line, points[i].pressure) : rollBall(line, points[i].pressure);
            // The next line starts where this one ended, which leaves no gap.
            line = {line.back()};
        }
    }

private:
    int pressed(int size, int pressure) const {
        return std::max(m_thinnest, size * pressure / RFInkPoint::kUsualPressure);
    }

    void rollBall(std::span<const CVPoint> line, int pressure) {
        const int width = pressed(m_pen.width, pressure);
        if (line.size() > 1)
            m_device.strokePolyline(line, CVPen::solid(m_color, width), m_edges);
        // Discs round off both ends, and are all that is painted for a single point.
        for (const CVPoint end : {line.front(), line.back()})
            m_device.drawSlice({end, width / 2, {end.x + 1, end.y}, {end.x + 1, end.y}}, CVPen::none(),
                               CVBrush::solid(m_color), m_edges);
    }

    void sweepRectangle(std::span<const CVPoint> line, int pressure) {
        const int dx = (pressed(m_pen.width, pressure) + 1) / 2, half = (pressed(m_pen.height, pressure) + 1) / 2;
        // A single point is paired with itself and gives one rectangle.
        for (size_t i = line.size() > 1 ? 1 : 0; i < line.size(); ++i) {
            const auto [a, b] = std::ranges::minmax({line[i ? i - 1 : 0], line[i]}, {}, &CVPoint::x);
            // The sign of dy picks the corners, so that the six points outline the area swept
            // between both rectangles whether the line goes up or down to the right.
            const int dy = b.y >= a.y ? half : -half;
            const CVPoint corners[] = {{a.x - dx, a.y - dy}, {a.x + dx, a.y - dy}, {b.x + dx, b.y - dy},
                                       {b.x + dx, b.y + dy}, {b.x - dx, b.y + dy}, {a.x - dx, a.y + dy}};
            m_device.fillPolygon(corners, CVBrush::solid(m_color), m_edges);
        }
    }

    CVDevice& m_device;
    const RFInkPen& m_pen;
    const CVColor m_color;
    const int m_thinnest;
    const CVEdges m_edges;
};

} // namespace

std::optional<RFInk> RFInk::read(std::string_view bytes) {
    RFInk ink;
    ShrByteReader reader(bytes);
    if (!bytes.empty() && (reader.take(kMark.size()) != kMark || reader.read<uint16_t>() != kVersion))
        return std::nullopt;
    while (reader.left() > 0) {
        RFInkStroke& stroke = ink.strokes.emplace_back();
        // Values in braces are read from left to right, which the order of the fields depends on.
        stroke.pen = {reader.read<uint32_t>() & kWhite, reader.read<uint16_t>(), reader.read<uint16_t>(),
                      reader.read<uint8_t>(),           reader.read<uint8_t>(),  reader.read<uint8_t>()};
        const auto count = reader.read<uint32_t>();
        // Checked before the loop, so that a damaged count cannot make a huge list: with 25 bytes
        // left, at most 2 points are accepted.
        if (!reader.isSound() || count > reader.left() / kPointSize)
            return std::nullopt;
        const auto coordinate = [&] { return std::clamp(reader.read<int32_t>(), -kFarthest, kFarthest); };
        for (uint32_t i = 0; i < count; ++i)
            stroke.points.push_back(
                {coordinate(), coordinate(), std::min(reader.read<uint16_t>(), RFInkPoint::kFullPressure)});
    }
    return ink;
}

std::string RFInk::bytes() const {
    std::string bytes;
    // Ink without strokes becomes an empty blob, which read() accepts without a mark.
    if (!strokes.empty())
        ShrAppendAll(bytes, kMark, kVersion);
    for (const auto& [pen, points] : strokes) {
        ShrAppendAll(bytes, pen.color, pen.width, pen.height, pen.isRectangular, pen.transparency, pen.isSmooth,
                     uint32_t(points.size()));
        for (const RFInkPoint& point : points)
            ShrAppendAll(bytes, point.x, point.y, point.pressure);
    }
    return bytes;
}

bool RFInk::erase(RFInkPoint at, int width, bool takesWholeStrokes) {
    std::vector<RFInkStroke> left;
    bool hasErased = false;
    for (RFInkStroke& stroke : strokes) {
        // The points are the middle of the line, so half the pen's width is added to the eraser's
        // radius: 212 and 53 give 132.5.
        const auto parts = cut(stroke, at, (double(width) + stroke.pen.width) / 2);
        hasErased |= parts.has_value();
        if (!parts)
            left.push_back(std::move(stroke));
        else if (!takesWholeStrokes)
            left.insert(left.end(), parts->begin(), parts->end());
    }
    strokes = std::move(left);
    return hasErased;
}

void RFInk::draw(CVDevice& device, CVPoint corner, double pixelsPerInch, CVColor ground) const {
    const CVSavedState saved(device);
    device.translate(corner.x + 0.5, corner.y + 0.5);
    device.scale(pixelsPerInch / kInkUnitsPerInch, pixelsPerInch / kInkUnitsPerInch);
    // The least width is one pixel in ink units, rounded up: 27 at 96 pixels per inch.
    for (const RFInkStroke& stroke : strokes)
        StrokePainter(device, stroke.pen, ground, int(std::ceil(kInkUnitsPerInch / pixelsPerInch)))
            .paint(stroke.points);
}
