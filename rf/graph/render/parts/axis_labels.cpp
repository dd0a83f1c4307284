/*
 * Decides which stops of an axis get a label, and puts each label beside the axis, shortened,
 * clipped or moved to suit the room. The entry function builds a Labels for one axis and calls
 * add, which goes one of two ways: category labels that repeat or stand unevenly are judged one by
 * one, and all others share a single "every Nth". Both ways end in addLabel, which marks the stop
 * in the caller's span and hands the text to the drawing. A stop finds its text by its index plus
 * one, so the span has to be in the order of the texts.
 */
#include "rf/graph/render/parts/axis_labels.h"

#include <cmath>

namespace {

using enum BGRAlignment;
using enum BGRVerticalAlignment;

// Serves one axis and one call of add. m_before carries the last block from label to label, so
// labels have to be added in their order along the axis.
class Labels {
public:
    // m_room gives up the distance between axis and label, except for slanted letterings, for
    // which slantedLength takes off parts of a line height instead.
    Labels(const BGRDrawing& drawing, const BGRAXIS& axis, const BGRDirection& direction, int edge, int outwards)
        : m_drawing(drawing), m_axis(axis), m_direction(direction), m_text(zivLabelsOf(axis.kind)),
          m_lettering(drawing.scene.lettering(drawing.layout.lookOfLabels(axis))),
          m_isHorizontal(direction.isHorizontal), m_hasScale(zivHasScale(drawing.graph, axis.kind)),
          m_areNames(!m_hasScale && axis.dataType() == RFValueType::string), m_outwards(outwards), m_edge(edge),
          m_extent(drawing.layout.extentOf(m_text)),
          m_room((m_isHorizontal ? drawing.layout.area(BGRArea::horizontalPlane).height()
                                 : drawing.layout.area(BGRArea::verticalPlane).width()) -
                 (m_lettering.isSlanted() ? 0 : drawing.layout.labelDistance())) {}

    void add(std::span<BGRAxisStop> stops) {
        // One "every Nth" for the whole axis needs even places. Categories that have none, and
        // dates whose labels repeat, leave by the other way.
        if (m_axis.kind == BGRAxisKind::category && !m_hasScale) {
            const bool repeat = rfIsDateTime(m_axis.dataType()) && hasRepeatedLabels(stops);
            if (repeat || !m_drawing.bars.places.areEven())
                return addWhereThereIsRoom(stops, repeat);
        }
        // Measured in pixels of the view, after projection, so a small view thins the labels out.
        const double spacing = seenSpacing(stops);
        // standApart measures each text by itself, so one long label among short ones need not
        // thin out the row. everyNth reckons with the longest text throughout.
        const int every = standApart(stops) ? wantedEvery() : everyNth(spacing);
        // The pixels from one labelled stop to the next, which become the width of a slanted
        // label's strip: a spacing of 12.4 with every 5th stop gives 62. The cap keeps the
        // conversion to int in range.
        const int share = int(std::min(spacing * every, 1e6) + 0.5);
        // The number finds the text, but the turn decides whether there is a label, so the count
        // may begin at a stop other than the first.
        for (int number = 1; number <= int(stops.size()); number++)
            if (BGRAxisStop& stop = stops[size_t(number) - 1]; zivIsNth(stop.turn, every))
                addLabel(number, stop, share);
    }

private:
    const std::u16string& labelOf(int number) const { return m_drawing.texts.at(m_text, number).text; }
    // The first label has none before it to compare with and so begins a period by definition.
    bool beginsPeriod(int number) const { return number == 1 || labelOf(number) != labelOf(number - 1); }
    // Days that are labelled by their month, for example.
    bool hasRepeatedLabels(std::span<const BGRAxisStop> stops) const {
        int count = 0;
        for (int number = 1; number <= int(stops.size()); number++)
            count += beginsPeriod(number);
        // On average a text has to last for two stops: 12 stops with 3 runs count as repeated, 12
        // stops with 7 runs do not. A single run for the whole axis does not count either.
        return count > 1 && count * 2 <= int(stops.size());
    }

    // Dates stand as far apart as they are in time, so each label needs its own look for room. That of a period stands
    // where it begins; the first may have begun before the axis, and gives way to the next.
    void addWhereThereIsRoom(std::span<BGRAxisStop> stops, bool ofPeriods) {
        const auto placeOf = [&](int number) {
            const CVPoint at = seen(stops[size_t(number) - 1].at);
            return m_isHorizontal ? at.x : at.y;
        };
        // Three beginnings are enough to measure the first two periods. Without periods the list
        // stays empty and isCut is false.
        std::vector<int> begins;
        for (int number = 1; ofPeriods && number <= int(stops.size()) && begins.size() < 3; number++)
            if (beginsPeriod(number))
                begins.push_back(number);
        const auto between = [&](size_t turn) { return std::abs(placeOf(begins[turn + 1]) - placeOf(begins[turn])); };
        // The size is tested first, as between reads up to begins[2]. With 40 needed, a first
        // period of 20 before one of 60 is cut, because 20 * 4 < 60 * 3, and labels start at the
        // second period. A first period of 50 has room enough and stays.
        const bool isCut = begins.size() == 3 && between(0) < neededSpacing() && between(0) * 4 < between(1) * 3;
        const int first = isCut ? begins[1] : 1;
        // The place of the last label added, not of the last stop, so stops that are passed over
        // do not use up the distance.
        std::optional<int> before;
        for (int number = first; number <= int(stops.size()); number++) {
            BGRAxisStop& stop = stops[size_t(number) - 1];
            const int at = placeOf(number);
            // Periods ignore the wanted "every Nth": with 1 each turn passes, and the beginning of
            // a period decides instead.
            if (!zivIsNth(stop.turn, ofPeriods ? 1 : wantedEvery()) || (ofPeriods && !beginsPeriod(number)) ||
                (before && std::abs(at - *before) < neededSpacing()))
                continue;
            before = at;
            addLabel(number, stop, int(neededSpacing() + 0.5));
        }
    }

    // Labels keep their distance from the axis however small a view shows it.
    CVPoint seen(int at) const {
        // The point is projected first and the distance added afterwards, in pixels; the other way
        // round the scale of the view would change the distance.
        const CVPoint axis = m_drawing.layout.view.ProjectPoint(m_direction.point(at, m_edge, 0)).flat();
        const int distance = m_outwards * m_drawing.layout.labelDistance();
        return {axis.x + (m_isHorizontal ? 0 : distance), axis.y + (m_isHorizontal ? distance : 0)};
    }
    // True for lying text on a horizontal axis and for upright text on a vertical one. Then the
    // length of a text uses up the axis, otherwise its height does.
    bool runsAlong() const { return !m_lettering.isSlanted() && m_lettering.isUpright() != m_isHorizontal; }

    double seenSpacing(std::span<const BGRAxisStop> stops) const {
        // Fewer than two stops have no distance between them, so the whole axis counts as the
        // spacing.
        if (stops.size() < 2)
            return m_direction.length() * m_drawing.layout.view.GetScale();
        auto between = [&](size_t first, size_t last) {
            const CVPoint a = seen(stops[first].at), b = seen(stops[last].at);
            return std::abs(m_isHorizontal ? b.x - a.x : b.y - a.y) / double(last - first);
        };
        // Perspective crowds the far end.
        const size_t last = stops.size() - 1, third = std::max<size_t>(last / 3, 1);
        // With 13 stops, last is 12 and third is 4: the mean gaps of stops 0 to 4 and 8 to 12 are
        // compared, and the narrower one counts. A flat axis needs only the mean over its whole
        // length.
        return m_drawing.graph.is3D ? std::min(between(0, third), between(last - third, last)) : between(0, last);
    }

    // How much of the axis a slanted line takes.
    double slantedWidth() const {
        constexpr int kFine = 1000;
        const CVPoint way = m_lettering.turned(kFine, 0);
        return m_lettering.lineHeight() * double(kFine) / std::max(1, std::abs(m_isHorizontal ? way.y : way.x));
    }

    int wantedEvery() const { return std::max<int>(m_axis.labelEveryN, 1); }
    int extentAlong() const { return m_isHorizontal ? m_extent.width : m_extent.height; }
    // The room between two labels along the axis. Numbers need more, as there are digits on both sides of it.
    int air() const { return m_lettering.lineHeight() / (m_areNames ? 4 : 2); }

    double neededSpacing() const {
        return m_lettering.isSlanted() ? 0.8 * slantedWidth()
               : runsAlong()           ? extentAlong() + air()
                                       : extentAlong() - m_lettering.lineHeight() / 5.;
    }

    // Labels that would lie on each other take turns: a number that is cut is a wrong number.
    int everyNth(double spacing) const {
        // The small lower limit keeps the division below defined when all stops fall on one pixel.
        const double needed = neededSpacing(), given = std::max(spacing * wantedEvery(), 1e-4);
        if (given >= needed)
            return wantedEvery();
        // The result is a multiple of the wanted step. With 70 needed, 5 given and every stop
        // wanted, 14 is rounded up to every 15th. Both caps keep the values within an int.
        return int(std::min(double(wantedEvery()) * rounded(int(std::min(std::ceil(needed / given), 1e9))), 1e9));
    }

    // Whether labels in a row stay apart. The edges of the chart push the outer ones inwards.
    bool standApart(std::span<const BGRAxisStop> stops) const {
        // Only a row of lying labels is measured one by one; all other cases are left to everyNth.
        if (!m_isHorizontal || !runsAlong())
            return false;
        const CVRect& chart = m_drawing.layout.besideLegend;
        // Starts one gap before the chart, so that the first label may begin right at its edge.
        int end = chart.left - air();
        for (size_t i = 0; i < stops.size(); i++) {
            if (!zivIsNth(stops[i].turn, wantedEvery()))
                continue;
            const int width = m_lettering.RotatedTextExtent(m_drawing.texts.at(m_text, int(i) + 1).text).width;
            // Repeats the push inwards that the chart's edge gives a label. The left edge is
            // applied last and wins when a text is wider than the chart.
            const int start = std::max(std::min(seen(stops[i].at).x - width / 2, chart.right - width), chart.left);
            if (start < end + air())
                return false;
            end = start + width;
        }
        return true;
    }

    // Rounds up to a number that people count in: 477 becomes 500.
    static int rounded(int number) {
        // For 477 the step becomes 10, then 50 because 47 is below 50, and the result is 500. For
        // 620 it becomes 100, which gives 700. Numbers below 10 stay as they are.
        int step = 1;
        while (number / step >= 100)
            step *= 10;
        step *= number < 10 ? 1 : number / step < 50 ? 5 : 10;
        return (number + step - 1) / step * step;
    }

    // From its place at the axis to the end of the room for labels, or of the chart.
    int slantedLength(const BGRPlacedText& text) const {
        constexpr int kFine = 1000;
        // A text aligned to the right ends at its place, so it runs backwards from there.
        const int sign = text.alignment.horizontal == right ? -kFine : kFine;
        const CVPoint way = m_lettering.turned(sign, 0);
        const CVRect& chart = m_drawing.layout.besideLegend;
        // Turns the room in one direction into a length along the text: 100 pixels at a slope of
        // 500 in 1000 allow 200. Across the axis the room for labels limits it too, less a part of
        // the line height. The 64 bits keep the product from overflowing.
        auto reach = [&](int slope, int before, int behind, bool isAcross) {
            const int room = slope < 0 ? before : behind;
            const int line = m_lettering.lineHeight();
            const int64_t given = isAcross ? std::min(room - line * 3 / 4, m_room - line / 2) : room;
            return int(std::clamp<int64_t>(given * kFine / std::max(std::abs(slope), 1), 0, 1'000'000));
        };
        return std::min(reach(way.x, text.at.x - chart.left, chart.right - text.at.x, !m_isHorizontal),
                        reach(way.y, text.at.y - chart.top, chart.bottom - text.at.y, m_isHorizontal));
    }

    BGRTextAlignment alignment() const {
        // Angles are in tenths of a degree, so 1800 is upside down.
        const int angle = m_lettering.escapement();
        // The usual side is below a horizontal axis and to the left of a vertical one.
        const bool isUsualSide = (m_outwards > 0) == m_isHorizontal, rises = angle <= 1800;
        const bool isSteep = m_lettering.isSlanted() && angle > 450 && angle < 3150;
        // Beside a vertical axis the text hangs from its top, because addLabel then lifts it by
        // half its height.
        if (angle == 0)
            return m_isHorizontal ? BGRTextAlignment{centre, isUsualSide ? top : bottom}
                                  : BGRTextAlignment{isUsualSide ? right : left, top};
        if (m_isHorizontal)
            return {rises == isUsualSide ? right : left, isSteep || angle == 1800                 ? baseline
                                                         : isUsualSide || m_lettering.isUpright() ? top
                                                                                                  : bottom};
        const BGRVerticalAlignment vertical = isSteep || angle == 1800 ? baseline : rises == isUsualSide ? bottom : top;
        // A text that points to the left ends away from the axis.
        const bool pointsRight = angle < 900 || angle > 2700;
        return {m_lettering.isUpright() ? centre : isUsualSide == pointsRight ? right : left, vertical};
    }

    // The strip that a slanted label may fill, up to the end of the room for labels.
    std::vector<CVPoint> stripOf(const BGRPlacedText& text, int width) const {
        // Measures the text as it stands, so a name has to be shortened before this is called.
        const auto block = m_lettering.cornersOf(text.shown.text, text.at, text.alignment);
        const CVPoint way = m_lettering.turned(1000, 0);
        auto along = [&](CVPoint point) { return m_isHorizontal ? point.x : point.y; };
        auto across = [&](CVPoint point) { return m_isHorizontal ? point.y : point.x; };
        const CVPoint middle = {(block[0].x + block[3].x) / 2, (block[0].y + block[3].y) / 2};
        // How far the text moves along the axis for each pixel away from it. A text parallel to
        // the axis has no such value and gets 0.
        const double slope = across(way) == 0 ? 0 : double(along(way)) / across(way);
        const double half = std::max<double>(width, slantedWidth()) / 2 + 1;
        // The strip begins one line height on the inner side of the label's place, so the start of
        // the text is not cut off.
        const int near = across(text.at) - m_outwards * m_lettering.lineHeight(),
                  far = across(text.at) + m_outwards * m_room;
        auto corner = [&](int at, double side) {
            const double centre = along(middle) + (at - across(middle)) * slope;
            return m_direction.point(int(std::clamp(centre + side, -1e6, 1e6)), at);
        };
        // The corners go round the strip in turn, so that its sides do not cross.
        return {corner(near, -half), corner(near, half), corner(far, half), corner(far, -half)};
    }

    // The order of the steps counts: shortening comes before anything that measures the text, and
    // the move into the chart comes last, before the comparison with the label before.
    void addLabel(int number, BGRAxisStop& stop, int width) {
        // The mark reaches the caller through the span, and stays when the label itself is left
        // out below for want of room.
        stop.isLabelled = true;
        BGRPlacedText text = {&m_lettering, m_drawing.texts.at(m_text, number), seen(stop.at), alignment()};
        // What a text may fill in its own direction: the whole axis if it runs along it, otherwise
        // the room across.
        const int length = runsAlong() ? m_direction.length() : m_room,
                  longest = m_lettering.isUpright() ? m_extent.height : m_extent.width;
        if (m_lettering.isSlanted() && m_areNames)
            text.shown.text = m_lettering.shortened(text.shown.text, slantedLength(text));
        if (m_lettering.isSlanted())
            text.clip = stripOf(text, width);
        else if (longest > length && m_areNames)
            text.shown.text = m_lettering.shortened(text.shown.text, length);
        // Labels across the axis have their middle at their place.
        if (!m_lettering.isSlanted() && !runsAlong() && m_lettering.escapement() != 1800) {
            // Uses the height of the text after shortening, and turns the shift with the lettering
            // so that upright labels move sideways.
            const CVPoint shift = m_lettering.turned(0, -(m_lettering.MeasureTextBlock(text.shown.text).height / 2));
            text.at = {text.at.x + shift.x, text.at.y + shift.y};
        }
        // The edge of the chart may push the last one back onto the one before.
        if (const CVRect block = m_drawing.moveInside(text); runsAlong() && !text.shown.text.empty()) {
            // m_before stays as it is here, so the next label is compared with the last one that
            // was really added.
            if (block.intersects(m_before))
                return;
            m_before = block;
        }
        const BGRObjectKind own = m_axis.GetObjectCode();
        // On a scale a label stands for the axis as a whole; that of a category also carries its
        // number.
        const BGRMeaning meaning = m_hasScale ? BGRMeaning{own} : BGRMeaning{BGRObjectKind::category, own, 0, number};
        m_drawing.addLabel({meaning}, std::move(text), m_drawing.graph.is3D);
    }

    // The constructor works out some members from others, such as m_room from m_lettering and
    // m_isHorizontal, so the order of declaration matters.
    const BGRDrawing& m_drawing;
    const BGRAXIS& m_axis;
    const BGRDirection& m_direction;
    const BGRText m_text;
    const BGRLettering& m_lettering;
    const bool m_isHorizontal, m_hasScale, m_areNames;
    const int m_outwards, m_edge;
    const CVSize m_extent; // of the longest and the highest one
    const int m_room;      // across the axis
    CVRect m_before;       // the last label
};

} // namespace

void zivAddAxisLabels(const BGRDrawing& drawing, const BGRAXIS& axis, const BGRDirection& direction,
                      std::span<BGRAxisStop> stops, int edge, int outwards) {
    Labels(drawing, axis, direction, edge, outwards).add(stops);
}
