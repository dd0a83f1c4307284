// Drawing charts, next to the bare painter with the same shapes and texts.
#include "bench/ratio.h"
#include "platform/draw/painter_device.h"
#include "rf/api/assembly.h"
#include "rf/graph/model/graph.h"
#include "runtime/text/text.h"

#include <QImage>
#include <QPainter>

#include <cmath>

namespace {

// Draws charts of made-up values and paints about the same picture by hand with QPainter. valueOf
// supplies the values of both: chartOf puts them into a BGRGRAPH, and heightOf turns them into
// pixels for the yardstick. compare joins the two sides for lines and columns, while growth and
// unchanged set a graph against a smaller one or its finished picture. kPlace starts at 0, 0, so
// its right and bottom also serve as width and height.
constexpr CVRect kPlace = {0, 0, 1600, 800}, kPlot = {150, 110, 1540, 560};
constexpr int kCircle = 12;

// Series lie 8 apart, with a wave of 6 either way and a jitter from 0 to 2.4. For series 1 to 10
// the values stay between 12 and 98.4, inside the scale of 100 that heightOf uses.
double valueOf(int series, int point) {
    return 10 + series * 8 + 6 * std::sin(point * 0.05 + series) + point * 7919 % 13 * 0.2;
}

std::shared_ptr<BGRGRAPH> chartOf(BGRGraphType type, int seriesCount, int pointCount, int symbol = 0) {
    auto graph = std::make_shared<BGRGRAPH>(BGRHome{&rfExtensions()}, CVSize{kPlace.right, kPlace.bottom});
    graph->ApplyDefaults();
    graph->SetGraphType(type);
    graph->SetGap(0);
    graph->categories.SetSort(BGRSort::unsorted);
    // Gives about ten labels whatever the size: every 1000th of 10,000 points, every 20th of 200.
    graph->categoryAxis.labelEveryN = int16_t(pointCount / 10);
    for (int number = 1; number <= seriesCount; number++) {
        // appendSeries returns the number by which GetSeries finds the new series.
        BGRSERIES& series = *graph->GetSeries(graph->appendSeries(u"s" + ShrIntegerText(number)));
        series.SetBitmapEnum(symbol);
        for (int point = 1; point <= pointCount; point++)
            series.SetItem(point, ShrIntegerText(point), valueOf(number, point));
    }
    return graph;
}

// Reads the colour from the graph, so the yardstick paints with the same ones.
QColor colorOf(const BGRGRAPH& graph, int series) {
    const CVColor color = graph.GetSeries(series)->colors.color;
    return {cvRed(color), cvGreen(color), cvBlue(color)};
}

// The plot is 450 high, so a value of 50 gives 225 pixels; fractions are cut off.
int heightOf(int series, int point) {
    return int(valueOf(series, point) * kPlot.height() / 100);
}

// Ground, titles, legend, ten categories and six values.
void paintFrame(QPainter& painter, const BGRGRAPH& graph) {
    // The painter is kept between rounds and lines turns antialiasing on, so it is turned off
    // again for the frame.
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.fillRect(0, 0, kPlace.right, kPlace.bottom, Qt::white);
    painter.setPen(Qt::black);
    painter.drawRect(0, 0, kPlace.right - 1, kPlace.bottom - 1);
    painter.drawLine(kPlot.left, kPlot.bottom, kPlot.right, kPlot.bottom);
    for (const int y : {60, 300, 660})
        painter.drawText(y, y, QStringLiteral("(None)"));
    // The ticks and numbers of both axes, ten and six, are all painted along the bottom.
    for (int i = 0; i < 16; i++) {
        painter.drawLine(90 * i, kPlot.bottom, 90 * i, kPlot.bottom + 10);
        painter.drawText(90 * i, 610, QString::number(i * graph.GetPointCount() / 10));
    }
    for (int series = 1; series <= graph.GetSeriesCount(); series++) {
        painter.fillRect(130 * series, 700, 32, 32, colorOf(graph, series));
        painter.drawText(130 * series + 40, 730, QStringLiteral("s%1").arg(series));
    }
}

// paintData paints one series on top of the finished frame and may change the painter's pen and
// brush. What it leaves set is still there in the next round, since all rounds share one painter.
template <typename PaintData>
void compare(benchmark::State& state, BGRGRAPH& graph, PaintData paintData) {
    CVPictureDevice device({kPlace.right, kPlace.bottom});
    QImage image(kPlace.right, kPlace.bottom, QImage::Format_RGB32);
    // Declared after the image and so destroyed before it, as a painter must end before the image
    // it paints on.
    QPainter painter(&image);
    QFont font(QString::fromStdU16String(graph.titleText.font.face));
    font.setPixelSize(35);
    painter.setFont(font);
    compareWithYardstick(
        state, [&] { graph.DrawDirect(device, kPlace); },
        [&] {
            paintFrame(painter, graph);
            // Goes from the last series to the first, so series 1 ends up on top.
            for (int series = graph.GetSeriesCount(); series >= 1; series--)
                paintData(painter, series);
        });
}

void lines(benchmark::State& state) {
    constexpr int kPoints = 10'000;
    const bool hasMarkers = state.range();
    const auto graph = chartOf(BGRGraphType::line, 10, kPoints, hasMarkers ? kCircle : 0);
    // Series count from 1, so place 0 stays empty.
    std::vector<std::vector<QPointF>> points(11);
    // The places are worked out before the timing. Point 5000 lies 5000 * 1390 / 10000 = 695
    // pixels into the plot; the added 0.5 is the middle of a pixel.
    for (int series = 1; series <= 10; series++)
        for (int i = 1; i <= kPoints; i++)
            points[size_t(series)].emplace_back(kPlot.left + i * kPlot.width() / kPoints + 0.5,
                                                kPlot.bottom - heightOf(series, i) + 0.5);
    compare(state, *graph, [&](QPainter& painter, int series) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(colorOf(*graph, series));
        painter.setBrush(colorOf(*graph, series));
        painter.drawPolyline(points[size_t(series)].data(), kPoints);
        // Without markers the condition fails at once and no circle is painted.
        for (size_t i = 0; hasMarkers && i < kPoints; i++)
            painter.drawEllipse(points[size_t(series)][i], 10, 10);
        // A brush left set would fill the rectangle that paintFrame draws around the picture in
        // the next round.
        painter.setBrush(Qt::NoBrush);
    });
}

void columns(benchmark::State& state) {
    const auto graph = chartOf(BGRGraphType::column, 5, 200);
    compare(state, *graph, [&](QPainter& painter, int series) {
        const QColor color = colorOf(*graph, series);
        // Each category is 6.9 pixels wide and holds five columns of one pixel. The last one
        // starts at 1380 + 5, still within the plot's width of 1390.
        for (int i = 1; i <= 200; i++)
            painter.fillRect(kPlot.left + i * 69 / 10 + series, kPlot.bottom - 2 * heightOf(series, i), 1,
                             2 * heightOf(series, i), color);
    });
}

// Next to a tenth of the points.
void growth(benchmark::State& state) {
    const auto type = BGRGraphType(state.range());
    // Both graphs have five series and are drawn at the same size, so only the number of points
    // differs.
    const auto large = chartOf(type, 5, 10'000), small = chartOf(type, 5, 1000);
    CVPictureDevice device({kPlace.right, kPlace.bottom});
    compareWithYardstick(
        state, [&] { large->DrawDirect(device, kPlace); }, [&] { small->DrawDirect(device, kPlace); });
}

void unchanged(benchmark::State& state) {
    const auto graph = chartOf(BGRGraphType::line, 10, 10'000);
    CVPictureDevice device({kPlace.right, kPlace.bottom});
    // The first drawing happens before the timing, so each timed Draw meets a graph that was
    // already drawn at this place and has not changed since.
    graph->Draw(device, kPlace);
    const CVPicture picture = device.picture();
    // The least that showing it again can take is copying the finished picture.
    compareWithYardstick(
        state, [&] { graph->Draw(device, kPlace); }, [&] { device.painter().drawImage(0, 0, picture.qt()); });
}

} // namespace

BENCHMARK(lines)->ArgName("markers")->Arg(0)->Arg(1)->Iterations(7)->Unit(benchmark::kMillisecond);
BENCHMARK(columns)->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK(growth)
    ->ArgName("type")
    ->Arg(int(BGRGraphType::area))
    ->Arg(int(BGRGraphType::column))
    ->Arg(int(BGRGraphType::stackedBar))
    ->Arg(int(BGRGraphType::line))
    ->Iterations(9)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(unchanged)->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK_MAIN();
