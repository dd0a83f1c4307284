/*
 * Shows a graph as a 3D chart that an external module draws, and finds what was clicked in it. The
 * first showing translates the graph's measures, series, points and labels into calls of the
 * module, and the result is kept in the graph's directXSession. Later showings and clicks reuse
 * that chart and just set the view angles again. Showing draws into a pixel buffer, copies the
 * chart's rectangle to the device and records it, and a click is then looked up against the
 * recorded rectangle.
 */
#include "rf/graph/bridge/chart_bridge.h"

#include "platform/draw/painter_device.h"
#include "rf/graph/bridge/chart_module.h"
#include "rf/graph/model/anchor.h"
#include "rf/graph/model/host_records.h"

#include <cmath>

namespace {

// In radians, slightly rounded; four quarter turns make exactly one full turn here.
constexpr double kFullTurn = 6.283184, kQuarterTurn = 1.570796;
constexpr uint32_t kRgb = 0xFFFFFF;

// The chart as the module holds it.
struct ModuleChart {
    // Takes ownership of the handle, and copying is forbidden so that it is destroyed once. The
    // module is held by reference and must outlive the chart.
    ModuleChart(const BGRChartModule& module, BGRChartModule::Handle handle) : module(module), handle(handle) {}
    ModuleChart(const ModuleChart&) = delete;
    ~ModuleChart() {
        if (handle)
            module.DestroyChart(handle);
    }

    // The graph's angles are in degrees, the module's in radians with the opposite sign: a
    // rotation of 90 becomes about -1.57.
    void setView(const BGRGRAPH& graph) const {
        module.SetView(handle, float(-graph.elevation * kFullTurn / 360), float(-graph.rotation * kFullTurn / 360),
                       graph.perspective);
    }

    const BGRChartModule& module;
    const BGRChartModule::Handle handle;
    CVRect place; // where it was shown last
};

CVRect placeOf(const BGRGRAPH& graph, const BGRDrawnParts& parts) {
    constexpr int kWide = 2000;
    if (graph.graphType() == BGRGraphType::pie3D) {
        const CVRect body = parts.area(BGRArea::body);
        // Below 2000 in width, 5% is cut from the left edge alone; from there on 20% is cut, half
        // at each side. A body 1000 wide starts 50 further right and is 950 wide, and one 3000
        // wide starts 300 further right and is 2400 wide.
        const int cut = int(body.width() * (body.width() < kWide ? 0.05 : 0.2));
        return CVRect::at(body.left + (body.width() < kWide ? cut : cut / 2), body.top + int(body.height() * 0.05),
                          body.width() - cut, body.height() - int(body.height() * 0.05));
    }
    CVRect plot = parts.area(BGRArea::plot);
    // Each condition that holds takes a fifth off the height, and both can apply: 1000 becomes 800
    // and then 640.
    for (const bool isLower : {graph.GetSeriesCount() == 0, plot.width() >= kWide})
        plot.bottom = isLower ? plot.top + int(plot.height() * 0.8) : plot.bottom;
    return plot;
}

// Turns transparency in percent into opacity from 0 to 255, with values out of range clamped: 0
// gives 255, 50 gives 127 and 100 gives 0.
uint8_t alphaOf(const BGRSERIES& series, const BGRITEM& point) {
    return uint8_t((100 - std::clamp(series.transparencyOf(point), 0, 100)) / 100. * 255);
}

// Functions of the host in the labels may change the chart: series and points are looked up by number each time.
class Builder {
public:
    Builder(BGRGRAPH& graph, BGRPlotMeasures& measures, const BGRChartModule& module)
        : m_graph(graph), m_measures(measures), m_module(module) {}

    // The result is null when the module could not create the chart. The graph's session then
    // stays empty, and the next showing tries again.
    std::shared_ptr<ModuleChart> build() {
        m_graph.baseType() == BGRBaseType::pie ? buildPie() : buildCartesian();
        return m_chart;
    }

private:
    bool is(BGRBaseType type) const { return m_graph.baseType() == type; }
    // The distance from one series to the next: its width plus the gap, which is a share of that
    // width, rounded to whole pixels. A width of 20 with a gap of 0.5 gives 30.
    int spaced(double width) const { return int((m_graph.gap + 1) * width + 0.5); }
    bool begin(BGRChartModule::Handle handle) {
        m_chart = handle ? std::make_shared<ModuleChart>(m_module, handle) : nullptr;
        return handle != nullptr;
    }

    // Each series becomes a disc of its own at its own depth, from the last and largest to the
    // first.
    void buildPie() {
        const int count = m_graph.GetSeriesCount();
        const double radius = m_measures.GetPieRadius(m_graph.plotSize / 2), length = 2 * radius * m_graph.depth;
        const double thickness = m_measures.zivSeriesBarWidth(int(length));
        int depth = int(length - 0.5 - thickness * m_graph.gap) - int(thickness + 0.5) - 1;
        if (!begin(m_module.CreatePieChart(m_module.session, count)))
            return;
        for (int number = count; number >= 1; number--) {
            // A series without a positive value is left out before depth is lowered, so it leaves
            // no hole between its neighbours. This also keeps addSlices from dividing by a sum of
            // zero.
            const BGRSERIES* series = m_graph.GetSeries(number);
            if (!series || !(zivSeriesPositiveSum(*series) > 0))
                continue;
            // The root makes the discs' areas grow in equal steps. With four series and a radius
            // of 100, the radii are 50, 70.7, 86.6 and 100.
            const double ring = std::sqrt(radius * radius * number / count);
            m_module.CreatePieChartSeries(m_chart->handle, number, series->GetItemCount(), float(int(ring + 0.5)),
                                          depth, spaced(thickness));
            addSlices(number, ring);
            depth -= spaced(thickness);
        }
    }

    void addSlices(int number, double radius) {
        // The sum is taken once, and each slice begins where the one before it ended, a quarter
        // turn being the start. Values 1 and 3 give a slice from 1.57 to 3.14 and one from there
        // to 7.85.
        const double sum = zivSeriesPositiveSum(*m_graph.GetSeries(number));
        double share = 0, start = kQuarterTurn;
        // The series is looked up again for each test, because a label's function may have removed
        // it or changed its number of points.
        for (int position = 1; m_graph.GetSeries(number) && position <= m_graph.GetSeries(number)->GetItemCount();
             position++) {
            const BGRSERIES& series = *m_graph.GetSeries(number);
            if (series.termAt(position) <= 0)
                continue;
            const BGRITEM& point = *series.GetItem(position);
            // With a single series each slice has a label. With several, just the first slice
            // drawn of each series has one, which is the one that finds share still at 0.
            const bool isLabelled = m_graph.GetSeriesCount() == 1 || share == 0;
            share += series.termAt(position) / sum;
            const double end = share * kFullTurn + kQuarterTurn, middle = (start + end) / 2;
            // An exploded slice is moved outwards along its middle angle by a percentage of the
            // radius: 10 percent of 200 is 20 pixels.
            const double distance = point.look().explodePercent / 100. * radius;
            // Color and opacity are read before the label is made. Its functions may change the
            // chart, so series and point must not be used after that.
            const uint32_t color = series.shownColorsOf(point, position).color & kRgb;
            const uint8_t alpha = alphaOf(series, point);

            // The anchor has to be set to this point before Text is called, since the label's text
            // is made for the point that is loaded.
            m_graph.anchor().LoadAnchorDataPoint(number, position);
            const BGRShownText label = isLabelled ? m_graph.anchor().Text(BGRText::pieLabels) : BGRShownText();
            const QMCPPDISPLAYDEF& look = m_graph.pieText;
            const RFGraphFont font = zivFontRecordOf(look);
            m_module.CreatePieSlice(m_chart->handle, number, position, float(start), float(end),
                                    int(std::cos(middle) * distance), int(std::sin(middle) * distance), color, alpha,
                                    label.text.c_str(), isLabelled ? &font : nullptr,
                                    isLabelled ? (label.formatColor ? label.formatColor : look.colors.color) & kRgb : 0,
                                    isLabelled ? look.colors.background : 0);
            start = end;
        }
    }

    // Pixels along the two axes. The module counts from their centres.
    struct Frame {
        // For bars the values run from left to right, for the other types from bottom to top.
        // There valueStart is the larger number, because pixels count downwards.
        int valueStart, valueEnd, valueCentre, origin;
        double firstCategory, categoryStep, categoryCentre, barWidth;
    };

    Frame frame() const {
        const CVRect plot = m_measures.area(BGRArea::plot);
        const bool isBar = is(BGRBaseType::bar);
        const int length = isBar ? plot.height() : plot.width();
        const double first = m_measures.zivCategoryGap(length) + (isBar ? plot.top : plot.left);
        const int start = isBar ? plot.left : plot.bottom, end = isBar ? plot.right : plot.top;
        // When the origin has no pixel of its own, the end of the axis nearer to zero replaces it:
        // valueEnd if the maximum is negative, otherwise valueStart.
        return {.valueStart = start,
                .valueEnd = end,
                .valueCentre = int(isBar ? plot.width() * 0.5 + plot.left : plot.height() * 0.5 + plot.top),
                .origin = m_measures.OriginToPixel(start, end).value_or(m_graph.valueAxis.maximum < 0 ? end : start),
                .firstCategory = first,
                .categoryStep = m_measures.zivCategoryStep(length),
                .categoryCentre = (isBar ? first : plot.left) + length * 0.5,
                .barWidth = m_measures.zivBarWidth(length)};
    }

    void buildCartesian() {
        const Frame at = frame();
        const int count = m_graph.GetSeriesCount(), points = m_graph.GetPointCount();
        const double length = (m_measures.area(BGRArea::horizontalPlane).width() - 2) * m_graph.depth;
        const double thickness = m_measures.zivSeriesBarWidth(int(length));
        // The depth of the last series; the others follow at intervals of step.
        const int step = spaced(thickness), nearest = int(length - 1 - (thickness * m_graph.gap + 0.5) - thickness);
        // The depth range has one step of room beyond the first and the last series. With three
        // series, step 10 and nearest 50, they stand at 30, 40 and 50 in a range from 20 to 60,
        // and half is then subtracted to centre it.
        const int span = count > 0 ? (count + 1) * step : m_measures.area(BGRArea::plot).width(),
                  half = int(span * 0.5);
        // One category step before the first category, counted from the centre. The other end lies
        // points + 1 steps further, which leaves the same room after the last category.
        const double left = at.firstCategory - at.categoryStep - at.categoryCentre;
        const auto create = is(BGRBaseType::column) ? m_module.CreateColumnChart
                            : is(BGRBaseType::bar)  ? m_module.CreateBarChart
                            : is(BGRBaseType::line) ? m_module.CreateLineChart
                                                    : m_module.CreateAreaChart;
        if (!begin(create(m_module.session, count, float(at.valueEnd - at.valueCentre),
                          float(at.valueStart - at.valueCentre), float(at.origin - at.valueCentre),
                          float(int(at.barWidth)), float(thickness), float(nearest + step - span - half),
                          float(nearest + step - half), count, float(left),
                          float((points + 1) * at.categoryStep + left), points, m_measures.valueDivisions(), 0)))
            return;
        for (const BGRAxisKind axis : {BGRAxisKind::series, BGRAxisKind::category, BGRAxisKind::value})
            addAxis(*m_graph.GetAxis(axis));
        // The count from the start fixes the depths, but each series is checked again because the
        // text functions run for the axis titles may have removed it.
        for (int number = count; number >= 1; number--)
            if (m_graph.GetSeries(number))
                addSeries(number, float(nearest - (count - number) * step - half), at);
    }

    void addAxis(const BGRAXIS& axis) {
        const std::vector<std::u16string> labels = m_measures.labelsOf(axis.kind);
        RFGraphFont font = zivFontRecordOf(axis.labelText);
        for (int i = 0; i < int(labels.size()); i++) {
            const char16_t* full = labels[size_t(i)].c_str();
            // An interval of 0 shows each label, and 3 shows those with index 0, 3, 6 and so on.
            // Hidden labels still create their tick, with an empty text to show and the full text
            // as the last argument.
            const bool isShown = axis.labelEveryN == 0 || i % axis.labelEveryN == 0;
            m_module.createTic[size_t(axis.kind)](m_chart->handle, i, isShown ? full : u"", &font,
                                                  axis.labelText.colors.color & kRgb, axis.labelText.colors.background,
                                                  full);
        }
        const std::u16string title = m_graph.anchor().Text(zivTitleOf(axis.kind)).text;
        font = zivFontRecordOf(axis.titleText);
        m_module.createTitle[size_t(axis.kind)](m_chart->handle, title.c_str(), &font,
                                                axis.titleText.colors.color & kRgb, axis.titleText.colors.background);
    }

    void addSeries(int number, float depth, const Frame& at) {
        const BGRSERIES& series = *m_graph.GetSeries(number);
        const int count = series.GetItemCount();
        // Line charts leave out overlay series altogether, while the other types pass the overlay
        // flag on to the module.
        if (is(BGRBaseType::line) && series.isOverlay)
            return;
        if (is(BGRBaseType::line))
            m_module.CreateLineChartSeries(m_chart->handle, number, count, depth);
        else
            (is(BGRBaseType::column) ? m_module.CreateColumnChartSeries
             : is(BGRBaseType::bar)
                 ? m_module.CreateBarChartSeries
                 : m_module.CreateAreaChartSeries)(m_chart->handle, number, count, depth, series.isOverlay);
        // Null points are skipped but keep their number, so the points after them stay in their
        // own categories.
        for (int position = 1; position <= count; position++)
            if (const BGRITEM* point = series.GetItem(position); point && !point->isNull())
                addPoint(series, number, position, at);
    }

    void addPoint(const BGRSERIES& series, int number, int position, const Frame& at) {
        constexpr size_t kLongestLabel = 127;
        const BGRITEM& point = *series.GetItem(position);
        // Rounded to a whole pixel before the centre is subtracted. With the first category at 60,
        // a step of 40 and the centre at 200, the third point lies at 140 and is passed as -60.
        const auto x = float(int(at.firstCategory + (position - 1) * at.categoryStep + 0.5) - at.categoryCentre);
        const double y = m_measures.DataValueToPixel(point.y, at.valueStart, at.valueEnd);
        const std::u16string label =
            series.labellingOf(point) ? m_graph.defaultText.Format(point.y).text.substr(0, kLongestLabel) : u"";
        const RFGraphFont font = zivFontRecordOf(m_graph.valueAxis.labelText);
        const uint32_t color = series.colorsOf(point).color & kRgb;
        if (is(BGRBaseType::line) || is(BGRBaseType::area))
            return (is(BGRBaseType::line) ? m_module.CreateLine : m_module.CreateArea)(
                m_chart->handle, number, position, x, float(y - at.valueCentre), color, alphaOf(series, point),
                label.c_str(), &font, 0);
        (is(BGRBaseType::bar) ? m_module.CreateBar : m_module.CreateColumn)(
            m_chart->handle, number, position, x,
            float((series.isOverlay ? y : std::max<double>(y, at.origin)) - at.valueCentre),
            float(series.isOverlay ? y - at.origin : std::abs(y - at.origin)), color, alphaOf(series, point),
            label.c_str(), &font, 0);
    }

    BGRGRAPH& m_graph;
    BGRPlotMeasures& m_measures;
    const BGRChartModule& m_module;
    std::shared_ptr<ModuleChart> m_chart;
};

} // namespace

// If the module cannot be loaded, the setting is cleared in the graph itself, so later calls do
// not try again. Scatter graphs are refused in any case.
bool zivEnsureDirectX(BGRGRAPH& graph) {
    if (graph.is3D && graph.new3DRendering && !zivLoadDirectXChart())
        graph.new3DRendering = 0;
    return graph.is3D && graph.new3DRendering && graph.baseType() != BGRBaseType::scatter;
}

void zivShowDirectXChart(BGRGRAPH& graph, BGRPlotMeasures& measures, CVDevice& device) {
    const BGRChartModule* module = zivLoadDirectXChart();
    // An existing chart is reused as it is, so changed data shows only after directXSession has
    // been cleared.
    if (module && !graph.directXSession)
        graph.directXSession = Builder(graph, measures, *module).build();
    const auto chart = std::static_pointer_cast<ModuleChart>(graph.directXSession);
    const CVRect place = placeOf(graph, measures).intersected(CVRect::at(0, 0, graph.size.width, graph.size.height));
    // The limit is 67,108,864 pixels, or 256 MiB of buffer; 8192 by 8192 is just allowed. The
    // product is formed in 64 bits so that large sizes cannot overflow before the comparison.
    constexpr int64_t kMostPixels = 1 << 26;
    if (!chart || place.isEmpty() || int64_t(graph.size.width) * graph.size.height > kMostPixels)
        return;
    chart->place = place;
    chart->setView(graph);
    module->SetBkColor(chart->handle, graph.colors.background);

    // The buffer covers the whole graph although just place is drawn, so that the same coordinates
    // hold in the buffer, the module and the device.
    std::vector<uint32_t> pixels(size_t(graph.size.width) * size_t(graph.size.height));
    const RFCanvas canvas = {pixels.data(), graph.size.width, graph.size.height,
                             graph.size.width * int(sizeof(uint32_t))};
    CVPictureDevice surface(pixels.data(), graph.size, canvas.bytes_per_line);
    // The surface and the canvas share the same pixels, so the background must be filled before
    // the module draws over it. A transparent background is filled with white.
    surface.fillRect(place, graph.colors.background & kTransparentColor ? kWhite : graph.colors.background & kRgb);
    module->ShowChart(chart->handle, &canvas, place.left, place.top, place.width(), place.height());
    device.drawPicture(surface.picture(), place, place);
}

void zivGetDirectXClickedObject(const BGRGRAPH& graph, CVPoint point, BGRClickedObject& clicked) {
    const auto chart = std::static_pointer_cast<ModuleChart>(graph.directXSession);
    if (!chart)
        return;
    // The view is set again so that the search uses the graph's current angles.
    chart->setView(graph);
    // The -1 remains when the module finds no series. The series and point in clicked then keep
    // their values, while the kind is replaced in either case.
    int32_t series = -1, number = -1;
    const CVRect& place = chart->place;
    clicked.kind = BGRObjectKind(chart->module.GetClickedObject(chart->handle, point.x, point.y, place.left, place.top,
                                                                place.width(), place.height(), &series, &number));
    if (series >= 0) {
        clicked.series = series;
        clicked.point = number;
    }
}
