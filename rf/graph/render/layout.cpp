#include "rf/graph/render/layout.h"

#include "rf/graph/model/graph.h"
#include "rf/graph/render/bar_geometry.h"
#include "rf/graph/render/scene/lettering.h"
#include "rf/graph/render/texts.h"

namespace {

void moveToX(CVRect& rect, int left) {
    rect = rect.moved(left - rect.left, 0);
}

void moveToY(CVRect& rect, int top) {
    rect = rect.moved(0, top - rect.top);
}

CVPoint middleOf(const CVRect& rect) {
    return {rect.left + rect.width() / 2, rect.top + rect.height() / 2};
}

} // namespace

class BGRLayouter {
    using enum BGRArea;

public:
    BGRLayouter(BGRLayout& layout, BGRGRAPH& graph, const BGRTexts& texts)
        : m_layout(layout), m_graph(graph), m_texts(texts), m_width(graph.size.width),
          m_height(graph.size.height), m_margin{int(m_width * 0.08 + 0.5), int(m_height * 0.08 + 0.5)},
          m_gap{m_margin.width / 3, m_margin.height / 3}, m_horizontal(graph.GetHorizontalAxis().kind),
          m_vertical(graph.GetVerticalAxis().kind) {}

    void run() {
        m_layout.margin = m_margin;
        UpdateTextSizes();
        m_layout.hasPlot = LayoutPlotArea();
        m_layout.depth = int(area(horizontalPlane).width() * m_graph.depth + 0.5);
        if (!m_graph.is3D || !m_layout.hasPlot)
            return;
        prepareView();
        if (!isPie())
            AdjustLayoutFor3D();
        ScaleAxisLabelFonts3D();
    }

private:
    CVRect& area(BGRArea which) { return m_layout.m_areas[size_t(which)]; }
    bool isPie() const { return m_graph.baseType() == BGRBaseType::pie; }

    void UpdateTextSizes() {
        const int size = std::min(m_width, m_height) / 20;
        if (m_graph.defaultText.isAutoSized)
            m_graph.defaultText.font.height = size;
        for (const BGRText text : kGraphTexts)
            if (QMCPPDISPLAYDEF& look = *m_graph.GetDisplayDef(text); look.isAutoSized)
                look.font.height = text == BGRText::title ? int(size * 1.5) : size;
        m_layout.majorTick = m_height / 75;
        m_layout.minorTick = m_height / 150;
    }

    CVSize measure(BGRText text) {
        CVSize& most = m_layout.m_extents[size_t(text)] = {};
        if (m_texts.all(text).empty())
            return most;
        const BGRLettering lettering(*m_graph.GetDisplayDef(text));
        for (const BGRShownText& shown : m_texts.all(text)) {
            const CVSize size = lettering.RotatedTextExtent(shown.text);
            most = {std::max(most.width, size.width), std::max(most.height, size.height)};
        }
        return most;
    }

    // An automatic font gets the largest height at which its texts fit.
    void shrink(BGRText text, int CVSize::*side, int room) {
        constexpr int kSmallest = 4;
        QMCPPDISPLAYDEF& look = *m_graph.GetDisplayDef(text);
        if (measure(text).*side <= room || !look.isAutoSized || look.font.height <= kSmallest)
            return;
        int fitting = kSmallest;
        for (int tooLarge = look.font.height; tooLarge - fitting > 1;) {
            look.font.height = (fitting + tooLarge) / 2;
            (measure(text).*side <= room ? fitting : tooLarge) = look.font.height;
        }
        look.font.height = fitting;
        measure(text);
    }

    bool LayoutPlotArea() {
        const int room = m_width - 2 * m_margin.width;
        shrink(BGRText::title, &CVSize::width, room);
        area(title) = CVRect::at(m_margin.width, m_margin.height / 5, room, m_layout.extentOf(BGRText::title).height);
        if (!placeLegend(area(title).bottom + m_gap.height))
            return false;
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

    // And the body, in what it leaves. False for a place that there is not.
    bool placeLegend(int top) {
        const auto [across, down] = m_gap;
        CVRect& rest = area(body) = {across, top + down, m_width - across, m_height - 2 * down};
        const int count = zivLegendEntryCount(m_graph);
        if (count == 0)
            return true;
        const CVSize text = measure(BGRText::legend);
        const int row = text.height + text.height / 10;
        const int listWidth = std::min(m_width / 2, text.width + m_width / 35 + 4 * across);
        const int listHeight = int(std::min<int64_t>(int64_t(count) * row + 5 * down, INT32_MAX / 4));
        const CVRect list = CVRect::at(0, (m_height - listHeight) / 2, listWidth, listHeight);
        const CVRect line = {2 * across, 0, m_width - 2 * across,
                             row > 4 * down && row < m_height / 2 ? row : 4 * down};
        switch (m_graph.legend.position) {
        case BGRLegendPlace::left:
            area(legend) = list.moved(across, 0);
            rest.left = area(legend).right + across;
            return true;
        case BGRLegendPlace::right:
            area(legend) = list.moved(m_width - 2 * across - listWidth, 0);
            rest.right = area(legend).left - across;
            return true;
        case BGRLegendPlace::top:
            area(legend) = line.moved(0, top + down);
            rest.top = area(legend).bottom + 3 * down;
            rest.bottom = m_height - down;
            return true;
        case BGRLegendPlace::bottom:
            area(legend) = line.moved(0, m_height - line.height() - m_margin.height);
            rest.bottom = area(legend).top - down;
            return true;
        default:
            rest = {};
            return false;
        }
    }

    void placeAxes() {
        const CVRect all = area(body);
        const int distance = m_layout.labelDistance(), indent = m_margin.width / 5;
        const int labelsBelow = std::min(m_height / 3, measure(zivLabelsOf(m_horizontal)).height) + distance;
        const int labelsBeside = std::min(m_width / 3, measure(zivLabelsOf(m_vertical)).width) + distance;
        const int titleBelow = std::min(m_height / 3, measure(zivTitleOf(m_horizontal)).height);
        const int titleBeside = std::min(m_width / 4, measure(zivTitleOf(m_vertical)).width);
        const int seriesLabels =
            m_graph.is3D ? std::min(m_width / 3, measure(BGRText::seriesLabels).width) + distance : 0;
        const int seriesName = m_graph.is3D ? std::min(m_width / 5, measure(BGRText::seriesTitle).width) : 0;
        const bool isFlatColumns = m_graph.baseType() == BGRBaseType::column && !m_graph.is3D;

        const CVRect& frame =
            area(plot) = {all.left + indent + titleBeside + labelsBeside, all.top,
                          all.right - std::max(seriesName + distance, seriesLabels) - (isFlatColumns ? 0 : m_gap.width),
                          all.bottom - titleBelow - labelsBelow};
        area(horizontalPlane) = CVRect::at(frame.left, frame.bottom, frame.width(), labelsBelow);
        area(horizontalTitle) = CVRect::at(frame.left, all.bottom - titleBelow, frame.width(), titleBelow);
        area(verticalPlane) = CVRect::at(frame.left - labelsBeside, frame.top, labelsBeside, frame.height());
        area(verticalTitle) = CVRect::at(all.left, frame.top, titleBeside, frame.height());
        if (m_graph.is3D) {
            area(floor) = CVRect::at(frame.right, frame.top, seriesLabels, frame.height());
            area(seriesTitle) = CVRect::at(all.right - m_gap.width - std::max(seriesName, seriesLabels - distance),
                                           frame.top, seriesName, frame.height());
        }
        if (m_graph.GetHorizontalAxis().titleText.font.escapement == 0)
            shrink(zivTitleOf(m_horizontal), &CVSize::width, frame.width());
        if (BGRLettering(m_graph.GetVerticalAxis().titleText).isUpright())
            shrink(zivTitleOf(m_vertical), &CVSize::height, frame.height());
    }

    bool placePie() {
        constexpr int kSmallest = 10;
        shrink(BGRText::pieLabels, &CVSize::width, area(body).width() / 4);
        const CVSize label = m_layout.extentOf(BGRText::pieLabels);
        const int size = std::min(area(body).width() - 2 * label.width, area(body).height() - 2 * label.height);
        m_layout.centre = middleOf(area(body));
        m_layout.plotSize = size < kSmallest ? 0 : size;
        return size >= kSmallest;
    }

    // A pie has a box of its own, and so is turned about its middle.
    void prepareView() {
        const int depth = isPie() ? int(m_layout.plotSize * m_graph.depth) : m_layout.depth - 2;
        const QMCPPVIEW& view = m_layout.view = viewOf(depth);
        const int right = m_width - m_margin.width, top = m_margin.height;
        m_layout.depthRunsRight =
            view.ProjectPoint({right, m_height / 2, depth}).x > view.ProjectPoint({right, m_height / 2, 0}).x;
        m_layout.depthRunsUp =
            view.ProjectPoint({m_width / 2, top, depth}).y < view.ProjectPoint({m_width / 2, top, 0}).y;
        m_layout.isFromBelow = !m_layout.depthRunsUp && m_graph.elevation < 0;
        m_layout.isFromLeft = !m_layout.depthRunsRight && m_graph.rotation > 0;
    }

    QMCPPVIEW viewOf(int depth) {
        return QMCPPVIEW({{area(body).width(), area(body).height()},
                          depth,
                          m_layout.centre,
                          m_graph.elevation,
                          m_graph.rotation,
                          m_graph.perspective,
                          !isPie()});
    }

    void AdjustLayoutFor3D() {
        if (m_layout.isFromBelow) {
            moveToY(area(horizontalTitle), area(plot).top);
            moveToY(area(horizontalPlane), area(horizontalTitle).bottom);
            for (const BGRArea beside : {verticalPlane, verticalTitle, floor, seriesTitle, plot})
                moveToY(area(beside), area(horizontalPlane).bottom);
        }
        if (m_layout.isFromLeft) {
            const int left = area(verticalTitle).left, distance = m_layout.labelDistance();
            const int name = area(seriesTitle).width() + distance, labels = area(floor).width();
            moveToX(area(floor), labels < name ? left + name - labels : left + distance);
            moveToX(area(seriesTitle), area(floor).right - name);
            for (const BGRArea between : {horizontalPlane, horizontalTitle, plot})
                moveToX(area(between), area(floor).right);
            moveToX(area(verticalPlane), area(plot).right);
            moveToX(area(verticalTitle), area(verticalPlane).right);
        }
        m_layout.centre = middleOf(area(plot));
        m_layout.view = viewOf(m_layout.depth - 2);
    }

    void ScaleAxisLabelFonts3D() {
        const double factor = (m_layout.view.GetScale() + 2) / 3;
        for (BGRAXIS* axis : {&m_graph.seriesAxis, &m_graph.categoryAxis, &m_graph.valueAxis}) {
            if (!axis->labelText.isAutoSized)
                continue;
            axis->labelText.font.height = int(axis->labelText.font.height * factor + 0.5);
            measure(zivLabelsOf(axis->kind));
        }
    }

    BGRLayout& m_layout;
    BGRGRAPH& m_graph;
    const BGRTexts& m_texts;
    const int m_width, m_height;
    const CVSize m_margin, m_gap;
    const BGRAxisKind m_horizontal, m_vertical;
};

BGRLayout::BGRLayout(BGRGRAPH& graph, const BGRTexts& texts) {
    BGRLayouter(*this, graph, texts).run();
}
