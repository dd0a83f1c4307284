// Drawing a chart goes in steps. Its axes are scaled (scale/), its texts evaluated (texts.h) and everything is given
// its place (layout.h). Then its parts (parts/) put their shapes into a scene (scene/), which is painted on any device
// and kept to answer clicks.
#pragma once

#include "platform/draw/pictures/picture.h"
#include "rf/graph/bridge/chart_bridge.h"
#include "rf/graph/render/parts/parts.h"

// One drawing of a chart, which keeps the last one.
class QMCPPDRAWROOT final : public BGRPlotMeasures {
public:
    explicit QMCPPDRAWROOT(BGRGRAPH&);

    void BuildDrawList();
    void paint(CVDevice&); // at its corner
    void FillBackground(CVDevice&) const;
    // Puts a new title into the scene and the cached picture. False when it would move or change anything else.
    bool redrawTitle();

    const BGRLayout& layout() const { return m_layout; }
    const BGRScene& scene() const { return m_scene; }
    bool cutsData(BGRAxisKind kind) const { return zivCutsData(m_graph, kind, drawnScale(kind)); }
    CVPicture cachedPicture;
    double density = 1;     // dots along each pixel of that picture
    bool isDrawing = false; // the host may be called meanwhile

    // For finding the parts of the chart
    CVRect area(BGRArea which) const override { return m_layout.area(which); }
    std::optional<CVRect> boundsOfTitle(BGRObjectKind kind) const override { return m_scene.boundsOfText(kind); }
    CVPoint project(CVPoint at, int depth) const override {
        return m_layout.view.ProjectPoint({at.x, at.y, depth}).flat();
    }
    bool DepthRunsRight() const override { return m_layout.depthRunsRight; }
    bool DepthRunsUp() const override { return m_layout.depthRunsUp; }

    // For the outside 3-D module
    double GetPieRadius(int halfPlotSize) const override { return zivComputePieRadius(m_graph, halfPlotSize); }
    double zivBarWidth(int length) const override { return bars().zivBarWidth(length); }
    double zivCategoryStep(int length) const override { return bars().zivCategoryStep(length); }
    double zivCategoryGap(int length) const override { return bars().zivCategoryGap(length); }
    double zivSeriesBarWidth(int length) const override { return ::zivSeriesBarWidth(m_graph, length); }
    int DataValueToPixel(const RFValue& value, int start, int end) const override {
        return m_values->DataValueToPixel({start, end}, value);
    }
    std::optional<int> OriginToPixel(int start, int end) const override;
    int valueDivisions() const override { return m_values->divisions; }
    std::vector<std::u16string> labelsOf(BGRAxisKind) override;

private:
    BGRDrawing drawing() { return {m_graph, *m_categories, *m_values, m_texts, m_layout, m_rules, bars(), m_scene}; }
    BGRBarGeometry bars() const { return BGRBarGeometry(m_graph); }
    const BGRAxisScale& drawnScale(BGRAxisKind kind) const {
        return kind == BGRAxisKind::value ? *m_values : *m_categories;
    }

    BGRGRAPH& m_graph;
    std::unique_ptr<BGRAxisScale> m_categories, m_values;
    BGRTexts m_texts;
    BGRLayout m_layout;
    BGRPaintRules m_rules;
    BGRScene m_scene;
    bool m_isForModule = false;
};
