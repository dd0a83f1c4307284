/*
 * Divides the pixels of a chart among title, legend, axis strips and data, and in 3-D searches for
 * the projection that fits. Each step measures what the steps before it left over: text heights
 * come first, then title, legend, body and axes, and last the view. The steps share three objects
 * that they change as they go: the layout with its rectangles and text extents, the graph with its
 * font heights, and the texts, which may get line breaks. An extent is that of the latest
 * measurement, so a font that changes has to be measured again before its extent is used. In 3-D
 * the whole pass may run a second time, without series names.
 */
#include "rf/graph/render/layout.h"

#include "rf/graph/model/graph.h"
#include "rf/graph/render/bar_geometry.h"
#include "rf/graph/render/category_names.h"
#include "rf/graph/render/scale/axis_scale.h"
#include "rf/graph/render/scene/lettering.h"
#include "rf/graph/render/scene/scene.h"
#include "rf/graph/render/texts.h"

#include <climits>
#include <numeric>

namespace {

// A chart without a title keeps its plot where one with a title has it.
int titleStrip(CVSize title, CVSize margin) {
    // With a margin of 40 the empty strip is 32 high. It starts at 40 / 5 = 8, so the plot begins
    // to be laid out at 40, just at the margin.
    return title.height > 0 ? title.height : 4 * margin.height / 5;
}

// Letters grow with a small chart; in a large one they need not be much larger to be read.
int automaticHeight(const BGRGRAPH& graph, BGRText text) {
    // A shorter side of 200 gives 200 / 20 = 10, one of 300 gives 15 and one of 600 gives 15 + 300
    // / 150 = 17. A title gets half as much again, so 25 in the last case. The side is taken in
    // units of dotsPerPixel and the result turned back into dots, so that a denser picture has the
    // same proportions.
    constexpr int kSmallChart = 300, kUsual = kSmallChart / 20, kPixelsForOneMore = 150;
    const int side = int(std::min(graph.size.width, graph.size.height) / graph.dotsPerPixel);
    const double height = side <= kSmallChart ? side / 20 : kUsual + double(side - kSmallChart) / kPixelsForOneMore;
    return int(height * graph.dotsPerPixel * (text == BGRText::title ? 1.5 : 1));
}

void moveToX(CVRect& rect, int left) {
    rect = rect.moved(left - rect.left, 0);
}

void moveToY(CVRect& rect, int top) {
    rect = rect.moved(0, top - rect.top);
}

CVPoint middleOf(const CVRect& rect) {
    return {rect.left + rect.width() / 2, rect.top + rect.height() / 2};
}

// The widest strips give way until a third of the room is left for the data.
void leaveRoomForData(int room, std::initializer_list<int*> strips) {
    // With a room of 300 the strips may take 200 together. Strips of 150, 100 and 50 are 100 too
    // many, and the first step takes 13 from the one of 150. The strips are changed through their
    // pointers.
    int surplus = -(room / 3 * 2);
    for (const int* strip : strips)
        surplus += *strip;
    while (surplus > 0) {
        // Rounded up, the step is at least 1 and never more than the surplus, so the loop ends
        // with the surplus at exactly 0. Small steps let the role of the widest strip pass from
        // one to another.
        const int step = (surplus + 7) / 8;
        **std::ranges::max_element(strips, {}, [](const int* strip) { return *strip; }) -= step;
        surplus -= step;
    }
}

} // namespace

// Does the work for one BGRLayout and is used for a single run. It holds references, so layout,
// graph and texts have to outlive it, and the sizes it takes from the graph at the start stay
// fixed.
class BGRLayouter {
    using enum BGRArea;

public:
    BGRLayouter(BGRLayout& layout, BGRGRAPH& graph, BGRTexts& texts)
        : m_layout(layout), m_graph(graph), m_texts(texts), m_width(graph.size.width),
          m_height(graph.size.height), m_margin{int(m_width * 0.08 + 0.5), int(m_height * 0.08 + 0.5)},
          m_gap{m_margin.width / 3, m_margin.height / 3}, m_smallest(int(kSmallestReadable * graph.dotsPerPixel)),
          m_horizontal(graph.GetHorizontalAxis().kind), m_vertical(graph.GetVerticalAxis().kind) {}

    // The order matters: the plot needs the text sizes, the depth needs the width of the frame,
    // and the view needs the centre and the depth. A flat chart or one without room stops before
    // the view is made.
    void run() {
        m_layout.margin = m_margin;
        UpdateTextSizes();
        m_layout.hasPlot = LayoutPlotArea();
        m_layout.depth = int(area(horizontalPlane).width() * m_graph.depth + 0.5);
        if (!m_graph.is3D || !m_layout.hasPlot)
            return;
        // This view only tells which way the depth runs. The fitting that follows replaces it, and
        // the label fonts come last because they follow the final scale.
        prepareView();
        isPie() ? fitPie() : AdjustLayoutFor3D();
        ScaleAxisLabelFonts3D();
    }

private:
    CVRect& area(BGRArea which) { return m_layout.m_areas[size_t(which)]; }
    bool isPie() const { return m_graph.baseType() == BGRBaseType::pie; }

    // Automatic heights are computed afresh from the chart size, so a second run does not start
    // from the letters that the first one shrank. Fonts with a height of their own are left alone
    // here.
    void UpdateTextSizes() {
        if (m_graph.defaultText.isAutoSized)
            m_graph.defaultText.font.height = automaticHeight(m_graph, BGRText::legend);
        for (const BGRText text : kGraphTexts)
            if (QMCPPDISPLAYDEF& look = *m_graph.GetDisplayDef(text); look.isAutoSized)
                look.font.height = automaticHeight(m_graph, text);
        // For a height of 450 the ticks are 6 and 3 long, and labelDistance() becomes 9. They have
        // to be set before the axes are placed, as the strips include that distance.
        m_layout.majorTick = m_height / 75;
        m_layout.minorTick = m_height / 150;
    }

    // The stored extent is emptied first, so a kind without texts takes no room. Width and height
    // may come from different texts: 80 x 10 and 30 x 20 give 80 x 20.
    CVSize measure(BGRText text) {
        CVSize& most = m_layout.m_extents[size_t(text)] = {};
        if (m_texts.all(text).empty())
            return most;
        // Once writeNames has chosen a look for the categories, they are measured in that look and
        // not in the one of their axis.
        const BGRLettering lettering(text == BGRText::categoryLabels ? m_layout.lookOfLabels(m_graph.categoryAxis)
                                                                     : *m_graph.GetDisplayDef(text));
        for (const BGRShownText& shown : m_texts.all(text)) {
            const CVSize size = lettering.RotatedTextExtent(shown.text);
            most = {std::max(most.width, size.width), std::max(most.height, size.height)};
        }
        return most;
    }

    // An automatic font gets the largest height at which its texts fit.
    void shrink(BGRText text, int CVSize::*side, int room, int smallest = 4) {
        QMCPPDISPLAYDEF& look = *m_graph.GetDisplayDef(text);
        // Even when nothing has to shrink, this call has stored the extent, and callers read it
        // afterwards through extentOf.
        if (measure(text).*side <= room || !look.isAutoSized || look.font.height <= smallest)
            return;
        // Halves the range between a height taken as fitting and one known to be too large. From
        // 20 down to 4, where 11 is the largest that fits, it tries 12, 8, 10 and 11. The smallest
        // height itself is not tried, so at that height a text may still be longer than the room.
        int fitting = smallest;
        for (int tooLarge = look.font.height; tooLarge - fitting > 1;) {
            look.font.height = (fitting + tooLarge) / 2;
            (measure(text).*side <= room ? fitting : tooLarge) = look.font.height;
        }
        // The last height tried may have been too large, so the fitting one is set and measured
        // again to make font and extent agree.
        look.font.height = fitting;
        measure(text);
    }

    // A long title goes on several lines rather than in small letters.
    void wrapTitle(BGRText text, int length, int mostLines) {
        // A title that already has a line break keeps its lines, so a second call does not break
        // it anew. A wrapping is dropped when it has mostLines breaks or more: with 3, up to three
        // lines are taken. The extent is not updated here, so the title has to be measured
        // afterwards.
        const BGRLettering lettering(*m_graph.GetDisplayDef(text));
        for (BGRShownText& title : m_texts.all(text))
            if (std::u16string wrapped = lettering.wrapped(title.text, length);
                std::ranges::count(wrapped, u'\n') < mostLines && title.text.find(u'\n') == title.text.npos)
                title.text = std::move(wrapped);
    }

    // A title with much to say gets smaller letters before it takes more than two lines, but none that are hard to
    // read.
    void fitTitle(int room) {
        constexpr int kUsualLines = 2, kMostLines = 5;
        QMCPPDISPLAYDEF& look = m_graph.titleText;
        // The lettering is made anew at each call because the height of the font changes between
        // calls. Fewer than two breaks means two lines at most, and every title has to meet that.
        const auto takesUsualLines = [&] {
            return std::ranges::all_of(m_texts.all(BGRText::title), [&](const BGRShownText& title) {
                return std::ranges::count(BGRLettering(look).wrapped(title.text, room), u'\n') < kUsualLines;
            });
        };
        // Two thirds of the present height is the limit, so 30 goes no lower than about 20. A font
        // of fixed height skips this and is only wrapped.
        if (look.isAutoSized)
            zivShrinkUntil(look, takesUsualLines, look.font.height * 2 / 3);
        wrapTitle(BGRText::title, room, kMostLines);
    }

    // Works from the top down: the legend starts below the title, the body is what the legend
    // leaves, and the axes divide the body. A false result ends up in hasPlot.
    bool LayoutPlotArea() {
        const int room = m_width - 2 * m_margin.width;
        // Wrapping goes first, so that letters shrink further only for what no line break could
        // shorten. The shrinking also stores the extent that the strip of the title is built from.
        fitTitle(room);
        shrink(BGRText::title, &CVSize::width, room);
        area(title) = CVRect::at(m_margin.width, m_margin.height / 5, room,
                                 titleStrip(m_layout.extentOf(BGRText::title), m_margin));
        if (!placeLegend(area(title).bottom + m_gap.height))
            return false;
        // Objects with depth in a flat chart reach up and to the right of their places. The offset
        // is computed once, from the body before either side moves.
        if (m_graph.objects3D) {
            const int offset = BGRBarGeometry(m_graph).Get3DObjectDepth(area(body));
            area(body).right -= offset;
            area(body).top += offset;
        }
        if (area(body).isEmpty())
            return false;
        placeAxes();
        if (isPie())
            return placePie();
        m_layout.centre = middleOf(area(plot));
        m_layout.plotSize = std::min(area(plot).width(), area(plot).height());
        return !area(plot).isEmpty();
    }

    // Places the legend, and the body in the room that it leaves. False for a position that does not exist.
    bool placeLegend(int top) {
        // The body starts as the chart less some gaps, and the room beside the legend as the whole
        // chart. Both names refer to the layout itself, so moving an edge below changes it there.
        // With a gap of 16 and a legend on the right that starts at 450, the room ends at 450 and
        // the body at 434.
        const auto [across, down] = m_gap;
        CVRect& rest = area(body) = {across, top + down, m_width - across, m_height - 2 * down};
        CVRect& free = m_layout.besideLegend = {0, 0, m_width, m_height};
        // Without entries the area of the legend stays empty, which the constructor of BGRLayout
        // reads as having no legend.
        if (zivLegendEntryCount(m_graph) == 0)
            return true;
        // As an unsigned number, a negative position counts as too large as well. The body is
        // emptied along with the refusal.
        if (uint32_t(m_graph.legend.position) > uint32_t(BGRLegendPlace::bottom)) {
            rest = {};
            return false;
        }
        const CVRect& box = area(legend) = arrangeLegend(top);
        switch (m_graph.legend.position) {
        case BGRLegendPlace::left:
            rest.left = (free.left = box.right) + across;
            break;
        case BGRLegendPlace::right:
            rest.right = (free.right = box.left) - across;
            break;
        case BGRLegendPlace::top:
            // With a gap of 10 and a box that ends at 80, the body starts at 90 in the modern look
            // and at 110 otherwise or for a pie.
            rest.top = (free.top = box.bottom) + (zivPaintRulesOf(m_graph).isModernLook && !isPie() ? 1 : 3) * down;
            rest.bottom = m_height - down;
            break;
        default:
            rest.bottom = (free.bottom = box.top) - down;
        }
        return true;
    }

    // Names of several lines go on one when that shows more of them.
    CVRect arrangeLegend(int top) {
        int& height = m_graph.legend.text.font.height;
        const int usual = height;
        // This has to be a copy, since a second attempt writes over the legend of the layout. The
        // font height is a reference too, and fitLegend may lower it.
        const BGRLegendGrid asWritten = fitLegend(top);
        std::vector<BGRShownText> names = m_texts.all(BGRText::legend);
        if (asWritten.shown == zivLegendEntryCount(m_graph) ||
            std::ranges::none_of(names,
                                 [](const BGRShownText& name) { return name.text.find(u'\n') != name.text.npos; }))
            return asWritten.box;
        for (BGRShownText& name : names)
            name.text = zivOnOneLine(name.text);
        // The second attempt starts from the same height as the first, or the comparison would be
        // unfair. The height that the first one ended with is kept for going back.
        const int shrunk = std::exchange(height, usual);
        m_texts.all(BGRText::legend).swap(names);
        // Only a real gain counts: 8 entries instead of 6 keep the joined names, while 6 against 6
        // brings back the names as written, with their font height and grid.
        if (fitLegend(top).shown > asWritten.shown)
            return m_layout.legend.box;
        m_texts.all(BGRText::legend).swap(names);
        height = shrunk;
        return (m_layout.legend = asWritten).box;
    }

    // The font gets a pixel smaller rather than that entries are left out. Where cut entries would look the same, a few
    // whole ones are shown instead.
    const BGRLegendGrid& fitLegend(int top) {
        // Each try measures the names at the present height and leaves its grid in the layout, so
        // after the shrinking the layout holds the grid of the last try.
        const auto isWhole = [&] {
            const CVSize text = measure(BGRText::legend);
            m_layout.legend = zivArrangeLegend(m_graph, m_margin, text, top, true);
            // A row planned for the widest name may break although the names together would fit.
            // The average width is tried then, and taken only if it gives a single whole row. The
            // columns get their own widths further down.
            if (!m_layout.legend.isList && m_layout.legend.rows > 1) // short names leave room for long ones
                if (const auto line = zivArrangeLegend(m_graph, m_margin, {usualEntry(), text.height}, top, true);
                    line.rows == 1 && line.isWhole)
                    m_layout.legend = line;
            return m_layout.legend.isWhole;
        };
        zivShrinkUntil(m_graph.legend.text, isWhole, m_smallest - 1);
        // Made after the shrinking, so that names are compared and measured in their final height.
        // Only names that are shown count, as the others cannot be mistaken for each other.
        const BGRLettering lettering(m_graph.legend.text);
        auto tellsApart = [&](const BGRLegendGrid& grid) {
            const std::span<const BGRShownText> names = m_texts.all(BGRText::legend);
            return lettering.tellsApart(names.first(std::min(names.size(), size_t(grid.shown))), grid.textRoom);
        };
        // The grid without cut texts is taken only if its names can be told apart. Otherwise the
        // one with cut texts stays, as it may show more entries.
        if (!m_layout.legend.isWhole && !tellsApart(m_layout.legend))
            if (const auto whole = zivArrangeLegend(m_graph, m_margin, m_layout.extentOf(BGRText::legend), top, false);
                tellsApart(whole))
                m_layout.legend = whole;
        // Comes after the last choice of a grid, because the columns belong to that grid. For
        // lists and for grids that are not whole it changes nothing.
        m_layout.legend.fitColumns(widthsOfEntries(lettering), 2 * lettering.lineHeight());
        return m_layout.legend;
    }

    std::vector<int> widthsOfEntries(const BGRLettering& lettering) const {
        std::vector<int> widths;
        for (const BGRShownText& name : m_texts.all(BGRText::legend))
            widths.push_back(lettering.RotatedTextExtent(name.text).width);
        return widths;
    }
    // The width of one among others, with the air between them.
    int usualEntry() const {
        // Widths of 40, 60 and 110 with a line height of 10 have two gaps of 15 between them: (210
        // + 30) / 3 = 80. Counting at least one name avoids a division by zero.
        const BGRLettering lettering(m_graph.legend.text);
        const std::vector<int> widths = widthsOfEntries(lettering);
        const int count = std::max(int(widths.size()), 1), air = 3 * lettering.lineHeight() / 2;
        return std::accumulate(widths.begin(), widths.end(), (count - 1) * air) / count;
    }

    // Settles the widths first, since the names below need the length of the axis, and then the
    // heights, which depend on how those names are written. Strips have upper limits of their own
    // before leaveRoomForData weighs them against each other.
    void placeAxes() {
        const CVRect all = area(body);
        const int distance = m_layout.labelDistance(), indent = m_margin.width / 5, mostForLabels = m_height * 2 / 5;
        wrapTitle(zivTitleOf(m_horizontal), all.width() * 3 / 4, 3);
        wrapTitle(zivTitleOf(m_vertical), all.height() / 2, 3);
        // The names have to be written before their strip is measured, as that may change their
        // look. The height of the frame is not known yet, so four fifths of the body stands in for
        // it.
        if (m_vertical == BGRAxisKind::category)
            writeNames({.isHorizontal = false, .room = m_width / 3 - distance}, all.height() * 4 / 5);
        int labelsBeside = std::min(m_width / 3, measure(zivLabelsOf(m_vertical)).width) + distance;
        int titleBeside = std::min(m_width / 4, measure(zivTitleOf(m_vertical)).width);
        const bool hasNames = m_graph.is3D && m_layout.hasSeriesNames;
        const int seriesLabels = hasNames ? std::min(m_width / 3, measure(BGRText::seriesLabels).width) : 0;
        const int seriesName = m_graph.is3D ? std::min(m_width / 5, measure(BGRText::seriesTitle).width) : 0;
        int seriesStrip = std::max(seriesLabels, seriesName); // for both
        leaveRoomForData(all.width() - indent - m_gap.width, {&labelsBeside, &titleBeside, &seriesStrip});
        // The strip may have become narrower than the labels, so this has to follow the sharing of
        // the room. The strip includes the distance to the axis, which is no room for letters.
        if (m_graph.GetAxis(m_vertical)->dataType() != RFValueType::string) // only names can be cut
            shrink(zivLabelsOf(m_vertical), &CVSize::width, labelsBeside - distance);
        const bool isFlatColumns = m_graph.baseType() == BGRBaseType::column && !m_graph.is3D;
        int left = all.left + indent + titleBeside + labelsBeside;
        const int right = all.right - seriesStrip - distance - (isFlatColumns ? 0 : m_gap.width);

        // The names learn how far the frame starts from the edge of the free room, so that the
        // first one can reach out to the left. What they need beyond that moves the left side of
        // the frame inwards, and in a flat chart a sixth of its width is offered for it.
        if (m_horizontal == BGRAxisKind::category)
            left += writeNames({.first = double(left - m_layout.besideLegend.left),
                                .room = mostForLabels,
                                .spare = m_graph.is3D ? 0 : (right - left) / 6},
                               right - left);
        int labelsBelow = std::min(mostForLabels, measure(zivLabelsOf(m_horizontal)).height) + distance;
        int titleBelow = std::min(m_height / 3, measure(zivTitleOf(m_horizontal)).height);
        // A third of the height of the title is added as air between it and the labels: a title of
        // 18 adds 6.
        labelsBelow += titleBelow / 3;
        leaveRoomForData(all.height(), {&labelsBelow, &titleBelow});
        // The frame gets what the strips leave, and the strips are then set against its edges.
        // Below it, labels and title together reach exactly to the bottom of the body.
        const CVRect& frame = area(plot) = {left, all.top, right, all.bottom - titleBelow - labelsBelow};
        area(horizontalPlane) = CVRect::at(frame.left, frame.bottom, frame.width(), labelsBelow);
        area(horizontalTitle) = CVRect::at(frame.left, all.bottom - titleBelow, frame.width(), titleBelow);
        area(verticalPlane) = CVRect::at(frame.left - labelsBeside, frame.top, labelsBeside, frame.height());
        area(verticalTitle) = CVRect::at(all.left, frame.top, titleBeside, frame.height());
        if (m_graph.is3D) {
            area(floor) =
                CVRect::at(frame.right, frame.top, std::min(seriesLabels, seriesStrip) + distance, frame.height());
            area(seriesTitle) = CVRect::at(all.right - m_gap.width - seriesStrip, frame.top,
                                           std::min(seriesName, seriesStrip), frame.height());
        }
        fitAxisTitles();
    }

    void fitAxisTitles() {
        const CVRect& frame = area(plot);
        // A title that runs along its axis is limited by the length of the frame. The calls of
        // fitTitle then check the titles against both sides of their strips, and need the extents
        // measured here.
        if (m_graph.GetHorizontalAxis().titleText.font.escapement == 0)
            shrink(zivTitleOf(m_horizontal), &CVSize::width, frame.width(), m_smallest);
        if (BGRLettering(m_graph.GetVerticalAxis().titleText).isUpright())
            shrink(zivTitleOf(m_vertical), &CVSize::height, frame.height(), m_smallest);
        fitTitle(zivTitleOf(m_horizontal), area(horizontalTitle));
        fitTitle(zivTitleOf(m_vertical), area(verticalTitle));
        fitTitle(BGRText::seriesTitle, area(seriesTitle));
    }

    // Gives how much room they want beside the frame.
    int writeNames(BGRNamePlaces places, int length) {
        constexpr double kSeenIn3D = 0.7; // roughly, of the length
        // With a scale on this axis nothing is written: no look is stored, and the frame need not
        // give way.
        if (zivHasScale(m_graph, BGRAxisKind::category))
            return 0;
        std::vector<BGRShownText>& names = m_texts.all(BGRText::categoryLabels);
        const double seen = m_graph.is3D ? kSeenIn3D : 1;
        if (m_graph.IsAreaBarOrColumnType() && m_graph.baseType() != BGRBaseType::area) {
            const BGRBarGeometry bars(m_graph);
            places.spacing = bars.zivCategoryStep(length) * bars.places.usualStep() * seen;
            // Moves the first place from the start of the frame to the first bar: a gap of 10 and
            // a step of 50 add 30.
            places.first += (bars.zivCategoryGap(length) + bars.zivCategoryStep(length)) / 2;
        } else {
            // Here the names go from edge to edge, so five names over 400 pixels are 100 apart.
            // The lower limit of 1 keeps a single name from dividing by zero.
            places.spacing = length * seen / std::max<double>(double(names.size()) - 1, 1);
        }
        places.areNames = m_graph.categoryAxis.dataType() == RFValueType::string;
        places.every = std::max<int>(m_graph.categoryAxis.labelEveryN, 1);
        places.length = m_layout.besideLegend.width();
        places.smallest = m_smallest;
        places.mayTurn = !m_graph.is3D; // beside slanted edges they would be hard to read
        const BGRWrittenNames written = zivWriteNames(m_graph.categoryAxis.labelText, names, places);
        // From now on lookOfLabels answers with this look for the categories, so their labels have
        // to be measured after this call.
        m_layout.m_names = written.look;
        return written.beyondEdge;
    }

    // A title that is turned across its strip may need more room than there is. Its font gets smaller, but stays
    // readable: then the title is cut.
    void fitTitle(BGRText text, const CVRect& box) {
        const CVSize size = m_layout.extentOf(text);
        if (size.width <= box.width() && size.height <= box.height())
            return;
        QMCPPDISPLAYDEF& look = *m_graph.GetDisplayDef(text);
        const int before = look.font.height;
        if (FitFontToBox(look, m_texts.at(text).text, {box.width(), box.height()}) != kGraphDone)
            return;
        // The font never gets larger than it was and is not pushed below the readable height. With
        // a limit of 9, a fitted height of 6 becomes 9 if it was 14 before, but 8 if it was 8.
        look.font.height = std::min(before, std::max(look.font.height, m_smallest));
        measure(text);
    }

    // Longer labels than that are cut.
    int widestOfPie() { return area(body).width() / 4; }
    CVSize labelOfPie() {
        const CVSize label = m_layout.extentOf(BGRText::pieLabels);
        return {std::min(label.width, widestOfPie()), label.height};
    }

    // Labels may stand on every side, so their size goes off twice. A body of 400 x 300 with
    // labels of 60 x 12 leaves min(280, 276) = 276 for the diameter. Below the smallest size there
    // is no plot.
    bool placePie() {
        constexpr int kSmallest = 10;
        shrink(BGRText::pieLabels, &CVSize::width, widestOfPie(), m_smallest);
        const CVSize label = labelOfPie();
        const int size = std::min(area(body).width() - 2 * label.width, area(body).height() - 2 * label.height);
        m_layout.centre = middleOf(area(body));
        m_layout.plotSize = size < kSmallest ? 0 : size;
        return size >= kSmallest;
    }

    // Tilted, it leaves room above and below for a larger one.
    void fitPie() {
        constexpr int kCorners = 24;
        const CVSize label = labelOfPie();
        const int depth = int(m_layout.plotSize * m_graph.depth);
        const int air = int(zivSeriesBarWidth(m_graph, depth) * m_graph.gap); // around the rings
        // Scales are tried from large to small and the first that fits is taken. The bounds come
        // from points on the front and back rims, projected without a shift.
        for (double scale = 2; scale > 0.2; scale -= 0.02) {
            m_layout.view = viewOf(depth, scale);
            std::vector<CVPoint> rim;
            for (int corner = 0; corner < kCorners; corner++)
                for (const int z : {air, depth - air}) {
                    const CVPoint at =
                        zivPointAtAngle(m_layout.centre, m_layout.plotSize / 2., corner * 6.283184 / kCorners);
                    rim.push_back(m_layout.view.ProjectPoint({at.x, at.y, z}).flat());
                }
            const CVRect seen = zivBoundsOf(rim);
            if (seen.width() > area(body).width() - 2 * label.width ||
                seen.height() > area(body).height() - 3 * label.height)
                continue;
            // The shift is known only after projecting: it carries the middle of what is seen to
            // the middle of the body, at the same scale.
            const CVPoint middle = middleOf(area(body));
            m_layout.view = viewOf(depth, scale, {middle.x - middleOf(seen).x, middle.y - middleOf(seen).y});
            return;
        }
    }

    // A pie has a box of its own, and so is turned about its middle.
    void prepareView() {
        const int depth = isPie() ? int(m_layout.plotSize * m_graph.depth) : m_layout.depth - 2;
        const QMCPPVIEW& view = m_layout.view = viewOf(depth);
        const int right = m_width - m_margin.width, top = m_margin.height;
        // The same point is projected at the back and at the front, and the two places are
        // compared. On the screen a smaller y is higher up.
        m_layout.depthRunsRight =
            view.ProjectPoint({right, m_height / 2, depth}).x > view.ProjectPoint({right, m_height / 2, 0}).x;
        m_layout.depthRunsUp =
            view.ProjectPoint({m_width / 2, top, depth}).y < view.ProjectPoint({m_width / 2, top, 0}).y;
        m_layout.isFromBelow = !m_layout.depthRunsUp && m_graph.elevation < 0;
        m_layout.isFromLeft = !m_layout.depthRunsRight && m_graph.rotation > 0;
    }

    // Takes the centre that the layout has at this moment, so the centre has to be set before a
    // view is made.
    QMCPPVIEW viewOf(int depth, double scale = 0.8, CVPoint shift = {}, double stretch = 1) {
        return QMCPPVIEW({depth, m_layout.centre, m_graph.elevation, m_graph.rotation, m_graph.perspective, scale,
                          shift, m_graph.standsUpright, stretch});
    }

    void AdjustLayoutFor3D() {
        // From above, the order becomes title, labels, frame. The old top of the frame is read
        // first, and the frame itself moves last.
        if (m_layout.isFromBelow) {
            moveToY(area(horizontalTitle), area(plot).top);
            moveToY(area(horizontalPlane), area(horizontalTitle).bottom);
            for (const BGRArea beside : {verticalPlane, verticalTitle, floor, seriesTitle, plot})
                moveToY(area(beside), area(horizontalPlane).bottom);
        }
        if (m_layout.isFromLeft) {
            const int left = area(verticalTitle).left, distance = m_layout.labelDistance();
            const int name = area(seriesTitle).width() + distance, labels = area(floor).width();
            // From the left come series names, frame, labels and title of the vertical axis. If
            // the name of the series axis is wider than the labels, it decides: with left at 10,
            // labels of 40 and a name of 60, the labels take 30 to 70 and the name starts at 10.
            moveToX(area(floor), labels < name ? left + name - labels : left + distance);
            moveToX(area(seriesTitle), area(floor).right - name);
            // Each strip is set against the right edge of one that has just moved, so these steps
            // cannot change places.
            for (const BGRArea between : {horizontalPlane, horizontalTitle, plot})
                moveToX(area(between), area(floor).right);
            moveToX(area(verticalPlane), area(plot).right);
            moveToX(area(verticalTitle), area(verticalPlane).right);
        }
        // The box turns about the middle of the frame, which may have moved just now.
        m_layout.centre = middleOf(area(plot));
        fitBox();
    }

    // The box is as large as the strips around it allow, and stands on that of the labels. Where it is too high to get
    // larger, it gets wider.
    void fitBox() {
        constexpr double kWidest = 1.5;
        const int depth = m_layout.depth - 2;
        const CVRect &frame = area(plot), &all = area(body);
        const int above = std::max(area(title).bottom, m_layout.besideLegend.top) + m_gap.height / 2;
        // The side with the horizontal labels stays where the frame has it. The opposite side may
        // go beyond the frame, up to the title or a legend above it, or down to the end of the
        // free room when seen from below.
        const CVRect room = {frame.left, m_layout.isFromBelow ? frame.top : frame.top - all.top + above, frame.right,
                             m_layout.isFromBelow ? frame.bottom - all.bottom + m_layout.besideLegend.bottom
                                                  : frame.bottom};
        // Each try leaves its view in the layout, where boundsOfBox reads it, even if the box
        // turns out too large.
        const auto seenAt = [&](double scale, double stretch) {
            m_layout.view = viewOf(depth, scale, {}, stretch);
            const CVRect seen = boundsOfBox();
            return seen.width() > room.width() || seen.height() > room.height() ? std::nullopt : std::optional(seen);
        };
        double scale = 1, stretch = 1;
        while (scale > 0.2 && !seenAt(scale, stretch))
            scale -= 0.02;
        // The next stretch is tried before it is taken, so the last try may have failed. That is
        // why the chosen pair is projected once more below.
        while (stretch < kWidest && seenAt(scale, stretch + 0.02))
            stretch += 0.02;
        if (const std::optional<CVRect> seen = seenAt(scale, stretch)) {
            // The box is centred across the room, but set against the edge where the labels are:
            // if the room ends at 380 and the box at 365, it goes down by 15.
            const int down = m_layout.isFromBelow ? room.top - seen->top : room.bottom - seen->bottom;
            m_layout.view = viewOf(depth, scale, {middleOf(room).x - middleOf(*seen).x, down}, stretch);
        }
    }

    CVRect boundsOfBox() const {
        const CVRect& frame = m_layout.frame();
        std::vector<CVPoint> corners;
        for (const int x : {frame.left, frame.right})
            for (const int y : {frame.top, frame.bottom})
                for (const int z : {0, m_layout.depth})
                    corners.push_back(m_layout.view.ProjectPoint({x, y, z}).flat());
        return zivBoundsOf(corners);
    }

    void ScaleAxisLabelFonts3D() {
        // Letters follow the box by only a third: a scale of 0.4 gives a factor of 0.8. With a
        // readable height of 9, a height of 10 would become 8 and is kept at 9, while one of 7
        // stays 7.
        const double factor = (m_layout.view.GetScale() + 2) / 3;
        for (BGRAXIS* axis : {&m_graph.seriesAxis, &m_graph.categoryAxis, &m_graph.valueAxis}) {
            if (!axis->labelText.isAutoSized)
                continue;
            const auto scale = [&](int& height) {
                height = std::max(int(height * factor + 0.5), std::min(height, m_smallest));
            };
            scale(axis->labelText.font.height);
            // The look chosen for the categories is a copy of its own and would otherwise keep its
            // old height.
            if (axis->kind == BGRAxisKind::category && m_layout.m_names)
                scale(m_layout.m_names->font.height);
            measure(zivLabelsOf(axis->kind));
        }
    }

    BGRLayout& m_layout;
    BGRGRAPH& m_graph;
    BGRTexts& m_texts;
    // Members are initialised in the order of their declaration, and each of these is computed
    // from earlier ones: the margins from the size, the gaps from the margins.
    const int m_width, m_height;
    const CVSize m_margin, m_gap;
    const int m_smallest; // height of letters that can be read
    const BGRAxisKind m_horizontal, m_vertical;
};

BGRLayout::BGRLayout(BGRGRAPH& graph, BGRTexts& texts) {
    // Only a 3-D chart can need a second attempt, so only then are the texts copied.
    const BGRTexts asWritten = graph.is3D ? texts : BGRTexts();
    BGRLayouter(*this, graph, texts).run();
    const BGRLettering names(graph.seriesAxis.labelText);
    const bool areInLegend = !area(BGRArea::legend).isEmpty() && zivPaintRulesOf(graph).isModernLook;
    const bool areLong = area(BGRArea::floor).width() > graph.size.width / 8;
    // The first attempt stands unless a modern legend already names the series and their names are
    // in the way: either their strip takes more than an eighth of the width, or they lie closer
    // together than a line is high.
    if (!graph.is3D || !hasPlot || !areInLegend ||
        (!areLong && names.lineHeight() <= spacingOfSeriesNames(graph, names)))
        return;
    *this = {};
    // This has to follow the reset, which turns it on again. The reset also drops the areas and
    // the look of the categories, so nothing of the first attempt is measured.
    hasSeriesNames = false; // the chart takes their room
    texts = asWritten;      // without the line breaks of the first attempt
    BGRLayouter(*this, graph, texts).run();
}

CVPoint BGRLayout::cornerOfSeries() const {
    return {isFromLeft ? frame().left : frame().right, isFromBelow ? frame().top : frame().bottom};
}

// The middle of the place of a series along the depth: with slots of 20 and a gap of 0.5, turn 2
// lies at 20 * (2 * 1.5 + 0.5) = 70.
int BGRLayout::depthOfSeries(const BGRGRAPH& graph, int turn) const {
    const double slot = zivSeriesBarWidth(graph, depth);
    return int(slot * (turn * (1 + graph.gap) + 0.5) + 0.5);
}

CVPoint BGRLayout::placeOfSeriesName(const BGRGRAPH& graph, int turn) const {
    const auto [x, y] = cornerOfSeries();
    return view.ProjectPoint({x + (isFromLeft ? -1 : 1) * labelDistance(), y, depthOfSeries(graph, turn)}).flat();
}

// The two series that lie deepest are compared. With fewer than two there is no distance, and the
// largest number means that names are never too close.
int BGRLayout::spacingOfSeriesNames(const BGRGRAPH& graph, const BGRLettering& lettering) const {
    const int last = graph.GetSeriesCount() - 1;
    return last < 1 ? INT_MAX : lettering.distance(placeOfSeriesName(graph, last - 1), placeOfSeriesName(graph, last));
}

bool BGRLayout::takesTitle(const BGRGRAPH& graph, std::u16string_view text) {
    const QMCPPDISPLAYDEF& look = graph.titleText;
    const CVSize size = BGRLettering(look).RotatedTextExtent(text);
    const CVRect& box = area(BGRArea::title);
    // An automatic font that was made smaller for the old text might be larger for the new one, so
    // that calls for a new layout. The strip must also keep its exact height, as all else hangs
    // below it. On success only the extent is replaced, not the text.
    const bool hasShrunk = look.isAutoSized && look.font.height != automaticHeight(graph, BGRText::title);
    if (hasShrunk || titleStrip(size, margin) != box.height() || size.width > box.width())
        return false;
    m_extents[size_t(BGRText::title)] = size;
    return true;
}
