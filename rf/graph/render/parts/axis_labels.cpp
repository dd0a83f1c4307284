#include "rf/graph/render/parts/axis_labels.h"

#include <cmath>

namespace {

using enum BGRAlignment;
using enum BGRVerticalAlignment;

class Labels {
public:
    Labels(const BGRDrawing& drawing, const BGRAXIS& axis, const BGRDirection& direction, int edge, int outwards)
        : m_drawing(drawing), m_axis(axis), m_direction(direction), m_text(zivLabelsOf(axis.kind)),
          m_usual(drawing.scene.lettering(drawing.layout.lookOfLabels(axis))), m_lettering(&m_usual),
          m_isHorizontal(direction.isHorizontal), m_hasScale(zivHasScale(drawing.graph, axis.kind)),
          m_areNames(!m_hasScale && axis.dataType() == RFValueType::string), m_outwards(outwards), m_edge(edge),
          m_extent(drawing.layout.extentOf(m_text)),
          m_room((m_isHorizontal ? drawing.layout.area(BGRArea::horizontalPlane).height()
                                 : drawing.layout.area(BGRArea::verticalPlane).width()) -
                 (m_usual.isSlanted() ? 0 : drawing.layout.labelDistance())) {}

    int add(std::span<const BGRAxisStop> stops) {
        const double spacing = seenSpacing(stops);
        if (m_areNames && !stops.empty())
            m_ends = {seen(stops.front().at), seen(stops.back().at)};
        const int every = m_areNames && runsAlong() ? everyNthName(spacing) : everyNth(spacing);
        const int width = widthOf(spacing, every);
        for (int number = 1; number <= int(stops.size()); number++)
            if (const BGRAxisStop& stop = stops[size_t(number) - 1]; zivIsNth(stop.turn, every))
                addLabel(number, stop.at, width);
        return every;
    }

private:
    // Labels keep their distance from the axis however small a view shows it.
    CVPoint seen(int at) const {
        const CVPoint axis = m_drawing.layout.view.ProjectPoint(m_direction.point(at, m_edge, 0)).flat();
        const int distance = m_outwards * m_drawing.layout.labelDistance();
        return {axis.x + (m_isHorizontal ? 0 : distance), axis.y + (m_isHorizontal ? distance : 0)};
    }
    bool runsAlong() const { return !m_lettering->isSlanted() && m_lettering->isUpright() != m_isHorizontal; }

    double seenSpacing(std::span<const BGRAxisStop> stops) const {
        if (stops.size() < 2)
            return m_direction.length() * m_drawing.layout.view.GetScale();
        auto between = [&](size_t first, size_t last) {
            const CVPoint a = seen(stops[first].at), b = seen(stops[last].at);
            return std::abs(m_isHorizontal ? b.x - a.x : b.y - a.y) / double(last - first);
        };
        // Perspective crowds the far end.
        const size_t last = stops.size() - 1, third = std::max<size_t>(last / 3, 1);
        return m_drawing.graph.is3D ? std::min(between(0, third), between(last - third, last)) : between(0, last);
    }

    // How much of the axis a slanted line takes.
    double slantedWidth() const {
        constexpr int kFine = 1000;
        const CVPoint way = m_lettering->turned(kFine, 0);
        return m_lettering->lineHeight() * double(kFine) / std::max(1, std::abs(m_isHorizontal ? way.y : way.x));
    }

    int wantedEvery() const { return std::max<int>(m_axis.labelEveryN, 1); }
    int extentAlong() const { return m_isHorizontal ? m_extent.width : m_extent.height; }
    // Between two that run along the axis. Digits look alike on both sides of it.
    int air() const { return m_lettering->lineHeight() / (m_areNames ? 4 : 2); }

    // Labels that would lie on each other take turns: a number that is cut is a wrong number.
    int everyNth(double spacing) const {
        return everyNth(spacing, m_lettering->isSlanted() ? 0.8 * slantedWidth()
                                 : runsAlong()            ? extentAlong() + air()
                                                          : extentAlong() - m_lettering->lineHeight() / 5.);
    }

    int everyNth(double spacing, double needed) const {
        const double given = std::max(spacing * wantedEvery(), 1e-4);
        if (given >= needed)
            return wantedEvery();
        return int(std::min(double(wantedEvery()) * rounded(int(std::min(std::ceil(needed / given), 1e9))), 1e9));
    }

    int shareOf(double spacing) const { return int(shareOf(spacing, wantedEvery())); }
    double shareOf(double spacing, int every) const {
        const double share = std::min(spacing * every, 1e6);
        return runsAlong() ? std::min(share, roomAtEnds(share, size_t(every))) : share;
    }

    // The edges of the chart move the outer names inwards, where they must leave their neighbours the place.
    double roomAtEnds(double share, size_t every) const {
        const std::span<const BGRShownText> names = m_drawing.texts.all(m_text);
        const size_t last = names.size() - 1;
        if (!m_isHorizontal || names.size() <= every || m_ends[0].x >= m_ends[1].x)
            return share;
        const CVRect& chart = m_drawing.layout.besideLegend;
        auto roomAt = [&](size_t name) {
            auto placeOf = [&](size_t name) {
                return m_ends[0].x + double(m_ends[1].x - m_ends[0].x) * double(name) / double(last);
            };
            auto widthOf = [&](size_t name) {
                return std::min<double>(m_lettering->MeasureTextBlock(names[name].text).width + air(), share);
            };
            const double left = placeOf(name), right = placeOf(name + every);
            const double leftWidth = widthOf(name), rightWidth = widthOf(name + every);
            const bool fits = std::max(left + leftWidth / 2, chart.left + leftWidth) <=
                              std::min(right - rightWidth / 2, chart.right - rightWidth);
            return fits ? share
                        : std::min({share, chart.width() / 2., (right - chart.left) / 1.5, (chart.right - left) / 1.5});
        };
        return std::min(roomAt(0), roomAt((last / every - 1) * every));
    }

    // Names in a row may be cut to their share of the axis. They take turns when only a few letters would be left, or
    // the same ones of several names.
    int everyNthName(double spacing) {
        const int share = shareOf(spacing);
        if (extentAlong() + air() <= share ||
            (3 * m_lettering->lineHeight() <= share &&
             m_lettering->tellsApart(m_drawing.texts.all(m_text), share - air(), wantedEvery())))
            return wantedEvery();
        if (m_lettering != &m_usual)
            use(m_usual);
        // One long name takes no room from all others, as long as they are told apart.
        int every = 1;
        auto tellsApartIn = [&](int part) {
            m_most = std::max(m_direction.length(), 12 * m_lettering->lineHeight()) / part + air();
            every = everyNth(spacing, std::min<double>(extentAlong() + air(), m_most));
            return m_lettering->tellsApart(m_drawing.texts.all(m_text), widthOf(spacing, every) - air(), every);
        };
        if (tellsApartIn(3) || tellsApartIn(2))
            return every;
        m_leavesRoomAtEnds = false; // rather lose a name there than cut all of them to the same letters
        if (!tellsApartIn(3) && !tellsApartIn(2))
            tellsApartIn(3);
        return every;
    }

    // Of a label and the air behind it, in its share of the axis.
    int widthOf(double spacing, int every) const {
        const double share = m_areNames && m_leavesRoomAtEnds ? shareOf(spacing, every) : spacing * every;
        return int(std::min(share, extentAlong() + air() <= share ? 1e6 : m_most) + 0.5);
    }

    void use(const BGRLettering& lettering) {
        m_lettering = &lettering;
        m_extent = {};
        for (const BGRShownText& shown : m_drawing.texts.all(m_text)) {
            const CVSize size = lettering.RotatedTextExtent(shown.text);
            m_extent = {std::max(m_extent.width, size.width), std::max(m_extent.height, size.height)};
        }
    }

    // People count in tens: 477 becomes 500. Who wants every twelfth label counts in dozens.
    static int rounded(int number) {
        int step = 1;
        while (number / step >= 100)
            step *= 10;
        step *= number < 10 ? 1 : number / step < 50 ? 5 : 10;
        return (number + step - 1) / step * step;
    }

    // From its place at the axis to the end of the room for labels, or of the chart.
    int slantedLength(const BGRPlacedText& text) const {
        constexpr int kFine = 1000;
        const int sign = text.alignment.horizontal == right ? -kFine : kFine;
        const CVPoint way = m_lettering->turned(sign, 0);
        const CVRect& chart = m_drawing.layout.besideLegend;
        auto reach = [&](int slope, int before, int behind, bool isAcross) {
            const int room = slope < 0 ? before : behind;
            const int line = m_lettering->lineHeight();
            const int64_t given = isAcross ? std::min(room - line * 3 / 4, m_room - line / 2) : room;
            return int(std::clamp<int64_t>(given * kFine / std::max(std::abs(slope), 1), 0, 1'000'000));
        };
        return std::min(reach(way.x, text.at.x - chart.left, chart.right - text.at.x, !m_isHorizontal),
                        reach(way.y, text.at.y - chart.top, chart.bottom - text.at.y, m_isHorizontal));
    }

    BGRTextAlignment alignment() const {
        const int angle = m_lettering->escapement();
        const bool isUsualSide = (m_outwards > 0) == m_isHorizontal, rises = angle <= 1800;
        const bool isSteep = m_lettering->isSlanted() && angle > 450 && angle < 3150;
        if (angle == 0)
            return m_isHorizontal ? BGRTextAlignment{centre, isUsualSide ? top : bottom}
                                  : BGRTextAlignment{isUsualSide ? right : left, top};
        if (m_isHorizontal)
            return {rises == isUsualSide ? right : left, isSteep || angle == 1800                  ? baseline
                                                         : isUsualSide || m_lettering->isUpright() ? top
                                                                                                   : bottom};
        const BGRVerticalAlignment vertical = isSteep || angle == 1800 ? baseline : rises == isUsualSide ? bottom : top;
        // A text that points to the left ends away from the axis.
        const bool pointsRight = angle < 900 || angle > 2700;
        return {m_lettering->isUpright() ? centre : isUsualSide == pointsRight ? right : left, vertical};
    }

    // The strip that a slanted label may fill, up to the end of the room for labels.
    std::vector<CVPoint> stripOf(const BGRPlacedText& text, int width) const {
        const auto block = m_lettering->cornersOf(text.shown.text, text.at, text.alignment);
        const CVPoint way = m_lettering->turned(1000, 0);
        auto along = [&](CVPoint point) { return m_isHorizontal ? point.x : point.y; };
        auto across = [&](CVPoint point) { return m_isHorizontal ? point.y : point.x; };
        const CVPoint middle = {(block[0].x + block[3].x) / 2, (block[0].y + block[3].y) / 2};
        const double slope = across(way) == 0 ? 0 : double(along(way)) / across(way);
        const double half = std::max<double>(width, slantedWidth()) / 2 + 1;
        const int near = across(text.at) - m_outwards * m_lettering->lineHeight(),
                  far = across(text.at) + m_outwards * m_room;
        auto corner = [&](int at, double side) {
            const double centre = along(middle) + (at - across(middle)) * slope;
            return m_direction.point(int(std::clamp(centre + side, -1e6, 1e6)), at);
        };
        return {corner(near, -half), corner(near, half), corner(far, half), corner(far, -half)};
    }

    void addLabel(int number, int at, int width) {
        BGRPlacedText text = {m_lettering, m_drawing.texts.at(m_text, number), seen(at), alignment()};
        const int length = runsAlong() ? width - air() : m_room,
                  longest = m_lettering->isUpright() ? m_extent.height : m_extent.width;
        if (m_lettering->isSlanted() && m_areNames)
            text.shown.text = m_lettering->shortened(text.shown.text, slantedLength(text));
        if (m_lettering->isSlanted())
            text.clip = stripOf(text, width);
        else if (longest > length && m_areNames)
            text.shown.text = m_lettering->shortened(text.shown.text, length);
        // Labels across the axis have their middle at their place.
        if (!m_lettering->isSlanted() && !runsAlong() && m_lettering->escapement() != 1800) {
            const CVPoint shift = m_lettering->turned(0, -(m_lettering->MeasureTextBlock(text.shown.text).height / 2));
            text.at = {text.at.x + shift.x, text.at.y + shift.y};
        }
        // The edge of the chart may push the last one back onto the one before.
        if (const CVRect block = m_drawing.moveInside(text); runsAlong() && !text.shown.text.empty()) {
            if (block.intersects(m_before))
                return;
            m_before = block;
        }
        const BGRObjectKind own = m_axis.GetObjectCode();
        const BGRMeaning meaning = m_hasScale ? BGRMeaning{own} : BGRMeaning{BGRObjectKind::category, own, 0, number};
        m_drawing.addLabel({meaning}, std::move(text), m_drawing.graph.is3D);
    }

    const BGRDrawing& m_drawing;
    const BGRAXIS& m_axis;
    const BGRDirection& m_direction;
    const BGRText m_text;
    const BGRLettering& m_usual;
    const BGRLettering* m_lettering; // that one or a smaller one
    const bool m_isHorizontal, m_hasScale, m_areNames;
    bool m_leavesRoomAtEnds = true;
    const int m_outwards, m_edge;
    std::array<CVPoint, 2> m_ends; // where the first and the last name stand
    CVSize m_extent;               // of the longest and the highest one
    const int m_room;              // across the axis
    double m_most = 1e6;           // along it
    CVRect m_before;               // the last label
};

} // namespace

int zivAddAxisLabels(const BGRDrawing& drawing, const BGRAXIS& axis, const BGRDirection& direction,
                     std::span<const BGRAxisStop> stops, int edge, int outwards) {
    return Labels(drawing, axis, direction, edge, outwards).add(stops);
}
