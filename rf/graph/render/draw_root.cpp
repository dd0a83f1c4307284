/*
 * Builds the scene of a chart and paints it, either whole or just the strip with its title.
 * BuildDrawList has to come first: it fills the scales, texts, layout, rules and scene that
 * painting and the pixel queries read. When the 3-D module draws the plot, the scene holds only
 * the title and legend, and paint() lets the module draw beneath them.
 */
#include "rf/graph/render/draw_root.h"

#include "platform/draw/painter_device.h"

namespace {

// Of shapes in one layer, the later lies on top.
void addBody(const BGRDrawing& drawing) {
    if (drawing.is(BGRBaseType::pie))
        return zivAddPie(drawing);
    zivAddAxisPlanes(drawing);
    zivAddAxisTitles(drawing);
    // Areas are tested first and so do not reach the bars. Both go in before the axes, and lines
    // after them.
    if (drawing.is(BGRBaseType::area))
        zivAddAreas(drawing);
    else if (drawing.graph.IsAreaBarOrColumnType())
        zivAddBars(drawing);
    zivAddAxes(drawing);
    if (drawing.is(BGRBaseType::scatter))
        zivAddScatter(drawing);
    else
        zivAddLines(drawing);
}

} // namespace

QMCPPDRAWROOT::QMCPPDRAWROOT(BGRGRAPH& graph) : m_graph(graph) {}

void QMCPPDRAWROOT::BuildDrawList() {
    // Each step needs the ones before: texts are read with both scales, the layout measures the
    // texts, and the scene takes its view from the layout.
    m_categories = zivScaleAxis(m_graph, BGRAxisKind::category);
    m_values = zivScaleAxis(m_graph, BGRAxisKind::value);
    m_texts = BGRTexts(m_graph, *m_categories, *m_values);
    m_isForModule = zivEnsureDirectX(m_graph);
    m_layout = BGRLayout(m_graph, m_texts);
    m_graph.plotSize = m_layout.plotSize;
    m_rules = zivPaintRulesOf(m_graph);
    m_scene.reset(m_layout.view, m_graph.baseType() != BGRBaseType::pie);

    const BGRDrawing drawing = this->drawing();
    zivAddTitle(drawing);
    zivAddLegend(drawing);
    if (m_layout.hasPlot && !m_isForModule)
        addBody(drawing);
    m_scene.order();
}

void QMCPPDRAWROOT::FillBackground(CVDevice& device) const {
    const QMCPPDRAWCONTEXT& colors = m_graph.colors;
    if (colors.background & kTransparentColor)
        return;
    const auto [width, height] = m_graph.size;
    const CVBrush ground = zivBrushOf(colors.fill, zivResolveSysColor(colors.background) & kWhite, kWhite);
    if (m_graph.border)
        device.drawShape(CVShape::rectangle(CVRect::at(0, 0, width, height)),
                         CVPen::solid(zivResolveSysColor(colors.color) & kWhite), ground);
    else // a shape without an outline is a pixel smaller
        device.drawShape(CVShape::rectangle(CVRect::at(0, 0, width + 1, height + 1)), CVPen::none(), ground);
}

void QMCPPDRAWROOT::paint(CVDevice& device) {
    FillBackground(device);
    if (m_layout.hasPlot && m_isForModule)
        zivShowDirectXChart(m_graph, *this, device);
    m_scene.PaintAll(device, m_rules);
}

bool QMCPPDRAWROOT::redrawTitle() {
    // These tests come before readTitle, which is skipped when the picture cannot be patched
    // anyway. A faded or transparent picture could not simply be painted over. isDirty is tested
    // after readTitle, so that changes made while the title is evaluated count.
    if (m_isForModule || m_graph.transparency > 0 || m_graph.colors.background & kTransparentColor ||
        !m_texts.readTitle(m_graph) || m_graph.isDirty ||
        !m_layout.takesTitle(m_graph, m_texts.at(BGRText::title).text))
        return false;
    m_scene.replaceText(BGRObjectKind::title, m_texts.at(BGRText::title));

    const CVRect whole = CVRect::at(0, 0, m_graph.size.width, m_graph.size.height);
    // Spans the chart's width from the top to a little below the title: a margin of 12 adds 4 + 2
    // pixels, but never beyond the chart.
    const CVRect strip = {0, 0, whole.right,
                          std::min(area(BGRArea::title).bottom + m_layout.margin.height / 3 + 2, whole.bottom)};
    CVPictureDevice device = CVPictureDevice::dense(m_graph.size, density);
    // The old picture is copied before clipping. Within the strip, white and the ground then cover
    // the old title, and the shapes that were there are painted again.
    device.drawPicture(cachedPicture, whole);
    device.clip(strip);
    device.fillRect(strip, kWhite);
    FillBackground(device);
    m_scene.PaintAll(device, m_rules, strip);
    cachedPicture = device.picture();
    return true;
}

// Empty when the value scale has no share for its origin; callers must allow for that.
std::optional<int> QMCPPDRAWROOT::OriginToPixel(int start, int end) const {
    const std::optional<double> share = m_values->originShare();
    return share ? std::optional(BGRAxisEnds{start, end}.at(*share)) : std::nullopt;
}

std::vector<std::u16string> QMCPPDRAWROOT::labelsOf(BGRAxisKind axis) {
    std::vector<std::u16string> labels;
    for (const BGRShownText& shown : m_texts.all(zivLabelsOf(axis)))
        labels.push_back(shown.text);
    return labels;
}
