// A chart of 400 by 300 pixels without any title, filled from lists of numbers, and its picture.
#pragma once

#include "platform/draw/painter_device.h"
#include "rf/graph/render/draw_root.h"
#include "runtime/settings.h"
#include "tests/rf/graph/charted_report.h"

#include <cmath>

inline constexpr std::u16string_view kClassicLook = u"[Graph]\nModernLook=no";
// A NaN in the data stands for a gap: the constructor of DrawnChart turns it into an empty value,
// so the point keeps its category but has no number.
inline const double kNoValue = std::nan("");

// Of two texts that are turned alike: one is written over the other.
inline bool liesOn(const BGRPlacedText& text, const BGRPlacedText& other) {
    // Projects the corners of a placed text on a direction and gives the lowest and highest place.
    // The direction is about 1000 long, so dividing by 1000 gives pixels: a corner at (30, 7)
    // along (1000, 0) is at 30.
    auto spanOf = [](const BGRPlacedText& placed, CVPoint way) {
        // The span starts inside out, so that the first corner sets both of its ends.
        std::pair span = {1e9, -1e9};
        for (const CVPoint corner : placed.lettering->cornersOf(placed.shown.text, placed.at, placed.alignment)) {
            const double at = (corner.x * double(way.x) + corner.y * double(way.y)) / 1000;
            span = {std::min(span.first, at), std::max(span.second, at)};
        }
        return span;
    };
    auto overlaps = [&](CVPoint way) {
        const auto [start, end] = spanOf(text, way);
        const auto [otherStart, otherEnd] = spanOf(other, way);
        // Sharing up to 3 pixels does not count: spans of 0 to 20 and 18 to 40 share 2 and stay
        // apart, while 0 to 20 and 16 to 40 share 4.
        return std::min(end, otherEnd) - std::max(start, otherStart) > 3; // lines have air
    };
    // Two equally turned boxes meet only if they overlap both along and across their lines. Both
    // directions come from the first text, which is why the two must be turned alike.
    return overlaps(text.lettering->turned(1000, 0)) && overlaps(text.lettering->turned(0, 1000));
}

// The constructor fills the chart and draw() makes its picture. Call draw() before pixel(),
// count() and the methods that read the layout or the scene, and again after changing the graph,
// as these show the last drawing.
class DrawnChart {
public:
    DrawnChart(BGRGraphType type, const std::vector<std::vector<double>>& data) {
        graph.SetGraphType(type);
        graph.title = graph.seriesAxis.title = graph.categoryAxis.title = graph.valueAxis.title = u"";
        graph.legend.position = BGRLegendPlace::none;
        for (const std::vector<double>& values : data) {
            // The count is read before the series is appended, so the first series of an empty
            // chart is named s1.
            BGRSERIES& added = series(graph.appendSeries(u"s" + ShrIntegerText(graph.GetSeriesCount() + 1)));
            for (int i = 1; i <= int(values.size()); i++) {
                // Fewer than ten values give c1 to c9. From ten values on, the names have three
                // digits, c001 to c010, so that sorting them as text keeps the order of the
                // numbers; c10 would come before c2. This holds for up to 999 values.
                const std::u16string name = u"c" + ShrIntegerText(1000 + i).substr(values.size() < 10 ? 3 : 1);
                const RFValue x = type == BGRGraphType::scatter ? RFValueView::ofNumber(i) : RFValueView::ofText(name);
                const double y = values[size_t(i) - 1];
                added.InsertItemValues(0, &x, std::isnan(y) ? RFValueView() : RFValueView::ofNumber(y));
            }
        }
    }

    // The result refers to the member that the next drawing overwrites; copy it to compare two
    // drawings.
    const CVPicture& draw() {
        CVPictureDevice device(graph.size);
        EXPECT_EQ(graph.DrawDirect(device, CVRect::at(0, 0, graph.size.width, graph.size.height)), 0);
        return picture = device.picture();
    }

    // The number must be that of an existing series, as the pointer is followed without a check.
    BGRSERIES& series(int number) const { return *graph.GetSeries(number); }
    CVColor colorOf(int number) const { return series(number).colors.color; }
    // The sides of its bars and bands.
    CVColor sideOf(int number) { return cvSeenOn(series(number).colors.color, series(number).colors.shade, 50); }
    const BGRLayout& layout() const { return graph.drawRoot->layout(); }
    // In the frame, from its lower left corner.
    CVPoint at(double right, double up) const {
        // Pixel rows count downwards, so the height is taken off the bottom. In a frame 300 wide,
        // 0.5 to the right is 150 pixels from its left side; the added 0.5 rounds to the nearest
        // pixel.
        const CVRect& frame = layout().frame();
        return {frame.left + int(right * frame.width() + 0.5), frame.bottom - int(up * frame.height() + 0.5)};
    }
    CVColor pixel(double right, double up) const { return picture.pixel(at(right, up)); }

    // "kind series point"
    std::string click(CVPoint point) const {
        const BGRClickedObject hit = graph.GetClickedObject(point);
        return std::to_string(int(hit.kind)) + " " + std::to_string(hit.series) + " " + std::to_string(hit.point);
    }

    // Of the last drawing, in the order in which they were placed: the title first.
    std::vector<std::string> texts() const {
        std::vector<std::string> all;
        for (const BGRPlacedText& text : graph.drawRoot->scene().texts())
            if (!text.shown.text.empty())
                all.push_back(ShrToUtf8(text.shown.text));
        return all;
    }

    // Counts exact matches only, so pixels blended at a smoothed edge are left out.
    int count(CVColor color) const {
        int found = 0;
        for (int y = 0; y < picture.size().height; y++)
            for (int x = 0; x < picture.size().width; x++)
                found += picture.pixel({x, y}) == color;
        return found;
    }

private:
    const std::shared_ptr<BGRGRAPH> m_graph = emptyChart();

public:
    // Members are initialised in the order of their declaration, so this must stay below m_graph,
    // which it refers to and which keeps the chart alive.
    BGRGRAPH& graph = *m_graph;
    CVPicture picture;
};
