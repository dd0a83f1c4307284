/*
 * Draws a sample chart for a type and returns it as a small picture. A chart model is set to the
 * type and then answers what to draw: its base type, whether it is stacked or has depth, and its
 * series colours. All shapes pass through fill, which turns points into pixels of a larger
 * picture, and finished scales that down at the end. Later shapes cover earlier ones, so the order
 * of drawing decides what is in front.
 */
#include "rf/graph/dialogs/type_icons.h"

#include "platform/draw/painter_device.h"
#include "rf/graph/model/graph.h"

#include <cmath>
#include <numbers>

namespace {

// Drawn several times as large and scaled down, for smooth edges. Points count from the lower left corner of 32 by 32.
class Icon {
public:
    explicit Icon(BGRGraphType type) : m_chart({}, {}) { m_chart.SetGraphType(type); }

    CVPicture draw() {
        switch (m_chart.baseType()) {
        case BGRBaseType::pie:
            // Returns before the axes below, which a pie does not have.
            drawPie();
            return finished();
        case BGRBaseType::scatter:
            drawDots();
            break;
        case BGRBaseType::area:
        case BGRBaseType::line:
            // Series 2 comes first so that series 1 lies over it.
            drawCurve(2, {{3, 14}, {11, 24}, {19, 17}, {27, 25}});
            drawCurve(1, {{3, 6}, {11, 12}, {19, 8}, {27, 15}});
            break;
        default:
            drawBars();
        }
        // One L-shaped polygon for both axes, drawn last so that it covers the edges of the
        // shapes. It is symmetric, so the swap in fill leaves it unchanged.
        fill({{1, 1}, {31, 1}, {31, 2}, {2, 2}, {2, 31}, {1, 31}}, 0x606060);
        return finished();
    }

private:
    static constexpr int kSide = 32, kScale = 4;
    struct Point {
        double x, y;
    };
    using Points = std::vector<Point>;

    CVPicture finished() const { return m_device.picture().scaled({kSide, kSide}); }
    CVColor color(int series) const { return m_chart.palette.zivDefaultSeriesColor(series); }

    void fill(const Points& corners, CVColor color) {
        std::vector<CVPoint> pixels;
        for (Point corner : corners) {
            // Swapping x and y lays the columns on their side, so bar types need no drawing of
            // their own.
            if (m_chart.baseType() == BGRBaseType::bar)
                std::swap(corner.x, corner.y);
            // Pixels count from the top, so y is turned over: the point (1, 1) becomes (4, 124).
            pixels.push_back({int(corner.x * kScale), int((kSide - corner.y) * kScale)});
        }
        m_device.drawPolygon(pixels, CVPen::none(), CVBrush::solid(color));
    }

    // The edge as it runs into the depth.
    void extrude(Point a, Point b, CVColor color) {
        constexpr double kDepth = 3;
        fill({a, b, {b.x + kDepth, b.y + kDepth}, {a.x + kDepth, a.y + kDepth}}, color);
    }

    void drawBox(double left, double bottom, double width, double height, int series) {
        const double right = left + width, top = bottom + height;
        if (m_chart.is3D || m_chart.objects3D) {
            // The top and the right side in shade; the front is filled after them and covers the
            // shared edges.
            extrude({left, top}, {right, top}, zivShadeOf(color(series)));
            extrude({right, bottom}, {right, top}, zivShadeOf(color(series)));
        }
        fill({{left, bottom}, {right, bottom}, {right, top}, {left, top}}, color(series));
    }

    // Draws two groups. In 3D, series 2 stands behind: it is drawn first, moved right and up. When
    // stacked, it sits on series 1, in the first group from 11 to 21 above a bar from 2 to 11.
    // Otherwise it stands beside it.
    void drawBars() {
        for (const auto& [left, height] : {std::pair(4., 9.), std::pair(17., 14.)}) {
            if (m_chart.is3D)
                drawBox(left + 4, 6, 6, height + 7, 2);
            drawBox(left, 2, m_chart.stacked ? 9 : 5, height, 1);
            if (m_chart.stacked)
                drawBox(left, 2 + height, 9, 10, 2);
            else if (!m_chart.is3D)
                drawBox(left + 5, 2, 5, height + 10, 2);
        }
    }

    void drawCurve(int series, Points points) {
        const bool isArea = m_chart.baseType() == BGRBaseType::area;
        for (size_t i = 1; i < points.size(); i++) {
            const Point a = points[i - 1], b = points[i];
            if (m_chart.is3D)
                extrude(a, b, zivShadeOf(color(series)));
            // An area reaches down to the axis at 2; a line is a strip 2.5 thick below its points.
            fill({a, b, {b.x, isArea ? 2 : b.y - 2.5}, {a.x, isArea ? 2 : a.y - 2.5}}, color(series));
        }
    }

    void drawDots() {
        int series = 0;
        for (const Point at : Points{{5, 6}, {8, 17}, {13, 10}, {16, 23}, {21, 15}, {25, 25}})
            drawBox(at.x, at.y, 3.5, 3.5, series++ % 2 + 1);
    }

    void drawPie() {
        // Steps of 10 degrees, clockwise from the top: the slices take 160, 110 and 90 degrees,
        // and 36 closes the circle.
        constexpr int kSteps[] = {0, 16, 27, 36};
        // With depth the pie is painted seven times from the bottom up, its centre rising from 13
        // to 19. The lower layers are in shade and form the rim; the last has the full colours. A
        // flat pie takes one pass.
        for (double drop = m_chart.is3D ? 6 : 0; drop >= 0; drop--) {
            const Point centre = {16, m_chart.is3D ? 19 - drop : 16};
            for (int slice = 1; slice <= 3; slice++) {
                Points corners = {centre};
                for (int step = kSteps[slice - 1]; step <= kSteps[slice]; step++)
                    corners.push_back({centre.x + 14 * std::sin(step * std::numbers::pi / 18),
                                       centre.y + (m_chart.is3D ? 8 : 14) * std::cos(step * std::numbers::pi / 18)});
                fill(corners, drop > 0 ? zivShadeOf(color(slice)) : color(slice));
            }
        }
    }

    BGRGRAPH m_chart; // knows what the type means
    CVPictureDevice m_device{{kSide * kScale, kSide* kScale}};
};

} // namespace

CVPicture zivGraphTypeIcon(BGRGraphType type) {
    return Icon(type).draw();
}
