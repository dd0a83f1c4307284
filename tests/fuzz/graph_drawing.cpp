// A chart of any settings and data is drawn and clicked. Nothing may be painted outside it.
#include "platform/draw/painter_device.h"
#include "rf/api/assembly.h"
#include "rf/graph/model/graph.h"
#include "runtime/settings.h"
#include "runtime/text/text.h"

#include <cstdlib>

namespace {

// Gives zeros when the input is used up.
class Choices {
public:
    explicit Choices(std::span<const uint8_t> bytes) : m_bytes(bytes) {}

    // One byte is used for each choice, so limits above 256 would gain nothing. At the end of the
    // input the answer is 0, which makes the first value of each list the ordinary one and is why
    // rare cases are tested with == 1.
    int below(int limit) { return m_next < m_bytes.size() ? m_bytes[m_next++] % limit : 0; }
    // Repeating a value makes it more likely; the first is also what an exhausted input gets.
    template <typename Value>
    Value oneOf(std::initializer_list<Value> values) {
        return values.begin()[below(int(values.size()))];
    }

    // The factor runs from 1 to 170. With 1e306 that reaches 1.7e308, just below the largest
    // double, so the sum or difference of two such values can overflow. With 1e-308 it begins
    // below the smallest normal double.
    double number() {
        const double unit = oneOf({1., 1., -1., 0., 0.001, 2e-7, 1e9, 1e306, -1e306, 1e-308});
        return unit * (below(170) + 1);
    }

    // Types other than number and string are made from a date and time. Days end at 28, so that
    // each is valid in February too. The minute is the second rounded down to an even number: 37
    // gives minute 36.
    RFValue value(RFValueType type) {
        if (type == RFValueType::number)
            return RFValueView::ofNumber(number());
        if (type == RFValueType::string)
            return RFValueView::ofText(text() + ShrIntegerText(below(256)));
        const int year = oneOf({2024, 2024, 2025, 1, 9999}), month = oneOf({1, 1, 2, 12}), day = 1 + below(28);
        const int hour = oneOf({0, 10, 23}), second = below(60);
        const RFDateTime at = RFDateTime::dateTime(year, month, day, hour, second / 2 * 2, second, below(5));
        return RFValueView::ofDateTime(type == RFValueType::date   ? at.dateOnly()
                                       : type == RFValueType::time ? at.timeOnly()
                                                                   : at,
                                       type);
    }

    // Among these are an empty text, a line break, letters written from right to left, and a
    // character that takes two UTF-16 units.
    std::u16string text() {
        return oneOf<const char16_t*>({u"a", u"", u"two~nlines", u"Čáslav 東京 \U0001F600", u"~h0~", u"שלום",
                                       u"a name that is much longer than any place that a chart has for it"});
    }

private:
    std::span<const uint8_t> m_bytes;
    size_t m_next = 0;
};

void chooseLook(Choices& choices, QMCPPDISPLAYDEF& look) {
    look.font.escapement = choices.oneOf({0, 0, 900, 450, 2700, 3150, 1800, 1, -899, 1350, 40'000});
    look.isAutoSized = choices.below(3) != 1;
    look.font.height = choices.oneOf({-11, 0, 1, 90});
    look.alignment = BGRAlignment(choices.below(4));
}

// The data type of the axis must be set before, since it decides whether a range of dates is
// chosen as well.
void chooseAxis(Choices& choices, BGRAXIS& axis) {
    axis.title = choices.text();
    axis.scale = BGRScale(choices.below(4));
    axis.autoScale = choices.below(3) != 1;
    // The two ends are drawn independently, so the highest may lie below the lowest or be equal to
    // it.
    const double lowest = choices.number();
    axis.SetMinMaxValue(lowest, choices.number());
    if (rfIsDateTime(axis.dataType())) {
        const RFValue first = choices.value(axis.dataType());
        axis.SetMinMaxDateTime(first.view().dateTime, choices.value(axis.dataType()).view().dateTime);
    }
    axis.roundTo = choices.oneOf({0., 0., 0.5, 1., 7., 0.001, 1e300, -3., 100'000.});
    axis.SetRoundToUnit(BGRUnit(choices.below(9)));
    // The largest values here and in the next two lines are the limits of the 16-bit types, or of
    // their signed half.
    axis.majorDivisions = uint16_t(choices.oneOf({0, 0, 1, 3, 300, 65'535}));
    axis.minorDivisions = uint16_t(choices.oneOf({0, 1, 4, 32'767}));
    axis.labelEveryN = int16_t(choices.oneOf({0, 0, 3, -1, 32'767}));
    for (BGRLineStyle* style : {&axis.frame, &axis.primaryLine, &axis.secondaryLine, &axis.majorGridLine,
                                &axis.minorGridLine, &axis.dropLines, &axis.originLine})
        *style = BGRLineStyle(choices.oneOf({0, 5, 1, 2, 4, 9, -1}));
    axis.majorTick = BGRTick(choices.below(5));
    axis.minorTick = BGRTick(choices.below(5));
}

// Needs the data types of both axes, for which it makes the values. There may be no series, or
// series without points.
void chooseData(Choices& choices, BGRGRAPH& graph) {
    const int seriesCount = choices.below(5), pointCount = choices.oneOf({4, 1, 0, 2, 9, 40});
    for (int number = 1; number <= seriesCount; number++) {
        // The number at the end keeps the names apart when the same text is drawn twice, as in a1
        // and a2.
        BGRSERIES& series = *graph.GetSeries(graph.appendSeries(choices.text() + ShrIntegerText(number)));
        series.SetOverlay(choices.below(4) == 1, number);
        series.SetBitmapEnum(choices.below(16));
        series.colors.fill = int16_t(choices.oneOf({0, 0, 3, 6, 7, -1}));
        series.lineType = choices.oneOf({0, 5, 2, 0x301, 88, 99, -1});
        for (int i = 0; i < pointCount; i++) {
            const RFValue x = choices.value(graph.categoryAxis.dataType());
            // About one value in six is null.
            const RFValue y = choices.below(6) == 1 ? RFValue() : choices.value(graph.valueAxis.dataType());
            // Points go in at position 0. A point that the series did not take gives no item and
            // is passed over.
            if (BGRITEM* point = series.GetItem(series.InsertItemValues(0, &x, y)))
                point->lookToChange().explodePercent = choices.oneOf({0, 0, 25, 500});
        }
    }
}

void chooseChart(Choices& choices, BGRGRAPH& graph) {
    graph.SetGraphType(BGRGraphType(choices.below(kGraphTypeCount + 1)));
    // This comes before chooseAxis and chooseData, because both ask the axes for their types.
    for (const BGRAxisKind axis : {BGRAxisKind::category, BGRAxisKind::value})
        graph.SetDataType(axis, RFValueType(choices.below(6)));
    // Elevation and rotation run from -90 to 90; an exhausted input gives -90.
    graph.SetElevation(choices.below(181) - 90);
    graph.SetRotation(choices.below(181) - 90);
    graph.SetPerspective(choices.below(101));
    graph.SetDepth(choices.oneOf({100, 10, 500}));
    graph.SetGap(choices.oneOf({100, 0, 999}));
    graph.SetOverlap(choices.below(101));
    graph.legend.position = BGRLegendPlace(choices.oneOf({4, 0, 1, 2, 3, 4, 4, 7}));
    // The last two values lie outside 0 to 100 on purpose.
    graph.transparency = choices.oneOf({0, 50, 100, -5, 1000});
    graph.nullDataPlotOption = choices.below(2);
    graph.title = choices.text();
    for (BGRAXIS* axis : {&graph.seriesAxis, &graph.categoryAxis, &graph.valueAxis})
        chooseAxis(choices, *axis);
    for (const BGRText text : kGraphTexts)
        chooseLook(choices, *graph.GetDisplayDef(text));
    chooseData(choices, graph);
}

// Where it is drawn alone, the picture must be that of the whole chart drawn anew.
void checkNewTitle(BGRGRAPH& graph, const CVRect& place, std::u16string_view title) {
    constexpr int kNoise = 100; // the edges of large turned letters differ from one drawing to the next
    // The place starts at 10, 10, so the picture must reach its right and bottom edges, not just
    // its width and height: 240 by 180 needs 250 by 190.
    const CVSize size = {place.right, place.bottom};
    CVPictureDevice alone(size), whole(size);
    graph.SetTitle(title);
    graph.Draw(alone, place);
    // Makes the second drawing a whole one. Without it both pictures could come from the same
    // shortened way and agree in the same mistake.
    graph.MarkDirty();
    graph.Draw(whole, place);
    const CVPicture first = alone.picture(), second = whole.picture();
    // The comparison covers the upper 60 lines at most, and the green part of the colours.
    for (int y = 0; y < std::min(size.height, 60); y++)
        for (int x = 0; x < size.width; x++)
            if (std::abs(cvGreen(first.pixel({x, y})) - cvGreen(second.pixel({x, y}))) > kNoise)
                std::abort();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // The canvas starts in this unusual colour, so a pixel outside the place that has another one
    // was painted by the chart.
    constexpr CVColor kOutside = cvRgb(1, 2, 3);
    constexpr CVSize kCanvas = {260, 200};
    Choices choices({data, size});
    const ShrSettingsOverride look(choices.below(2) ? u"[Graph]\nModernLook=no" : u"");
    const int width = choices.oneOf({240, 240, 240, 0, 1, 30, 32'767});
    // The usual 240 by 180 leaves a margin of 10 on each side of the canvas. The largest sizes run
    // far beyond it, and 0 leaves no place at all.
    const CVRect place = CVRect::at(10, 10, width, choices.oneOf({180, 180, 180, 0, 1, 30, 32'767}));
    const bool isDirect = choices.below(2);
    BGRGRAPH graph({&rfExtensions()}, {place.width(), place.height()});
    // Must come before the choices, which it could otherwise overwrite.
    graph.ApplyDefaults();
    chooseChart(choices, graph);

    CVPictureDevice device(kCanvas, 96, kOutside);
    isDirect ? graph.DrawDirect(device, place) : graph.Draw(device, place);
    const CVPicture picture = device.picture();
    // Every third pixel in both directions is enough to find a stray line of some size and keeps a
    // run short.
    for (int y = 0; y < kCanvas.height; y += 3)
        for (int x = 0; x < kCanvas.width; x += 3)
            if (!place.contains({x, y}) && picture.pixel({x, y}) != kOutside)
                std::abort();
    for (int at = 0; at < kCanvas.height; at += 20)
        if (graph.GetClickedObject({at, at}).series > graph.GetSeriesCount())
            std::abort();
    // Larger places are left out, as their two pictures could be over 32,000 pixels wide and high.
    // The added letters make sure that the title changes.
    if (!isDirect && place.width() <= kCanvas.width && place.height() <= kCanvas.height)
        checkNewTitle(graph, place, graph.title + u"jq");
    return 0;
}
