// The legend: a symbol and a text for every series, or for every category of a pie.
#include "rf/graph/render/parts/parts.h"

namespace {

using Kind = BGRObjectKind;

class Legend {
public:
    Legend(const BGRDrawing& drawing, int count)
        : m_drawing(drawing), m_graph(drawing.graph), m_scene(drawing.scene), m_look(m_graph.legend.text),
          m_lettering(m_scene.lettering(m_look)), m_box(drawing.layout.area(BGRArea::legend)),
          m_isSmooth(drawing.rules.isSmooth), m_isLine(m_graph.graphType() == BGRGraphType::line),
          m_showsPoints(m_isLine || drawing.is(BGRBaseType::scatter)) {
        sizeSymbol();
        arrange(count);
    }

    void add() {
        addBox();
        if (m_drawing.is(BGRBaseType::pie)) {
            for (int number = 1; number <= m_graph.categories.GetCount(); number++)
                addCategory(number);
            return;
        }
        for (const bool overlays : {true, false})
            for (int number = 1; number <= m_graph.GetSeriesCount(); number++)
                if (m_graph.GetSeries(number)->isOverlay == overlays)
                    addSeries(number);
    }

private:
    void sizeSymbol() {
        auto& [width, height] = m_symbol;
        height = m_graph.size.height / 25;
        width = m_isSmooth && !m_isLine ? height : m_graph.size.width / 25;
        if (m_showsPoints)
            m_symbol = m_isSmooth ? CVSize{width, std::max(4, height / 4 * 4)} : CVSize{width * 7 / 8, height * 7 / 8};
    }

    void arrange(int count) {
        const int gap = m_drawing.layout.margin.width / 3, edge = int(m_box.height() * 0.08 + 0.5);
        int room = m_box.width();
        if (m_graph.legend.position == BGRLegendPlace::left || m_graph.legend.position == BGRLegendPlace::right) {
            m_step.y = (m_box.height() - 3 * (edge / 2)) / count;
            m_symbol.height = std::min(m_symbol.height, m_step.y * 7 / 8);
            m_at = {m_box.left + gap, m_box.top + m_step.y};
        } else {
            room = m_step.x = (m_box.width() - 3 * gap) / count;
            if (m_symbol.width > room / (m_isSmooth ? 2 : 4))
                m_symbol.width = room / (m_isSmooth ? 3 : 12);
            m_at = {m_box.left + gap, m_box.bottom - 3 * edge};
        }
        m_indent = m_symbol.width + (m_isSmooth ? gap / 4 : gap);
        m_textRoom = room - m_indent;
    }

    void addBox() {
        QMCPPDRAWCONTEXT colors = m_look.colors;
        std::swap(colors.color, colors.background);
        if (colors.color & kTransparentColor)
            colors.color = m_graph.colors.background;
        m_scene.addRectangle({{Kind::legend}, colors, kBackLayer}, m_box);
    }

    CVRect swatch() const { return CVRect::at(m_at.x, m_at.y - m_symbol.height, m_symbol.width, m_symbol.height); }

    // It ends the entry.
    void addText(const BGRMeaning& meaning, int number) {
        BGRShownText shown = m_drawing.texts.at(BGRText::legend, number);
        shown.text = m_lettering.cut(shown.text, m_textRoom);
        const CVPoint at = {m_at.x + m_indent, m_at.y};
        if (m_textRoom > 0 && at.y > -m_step.y && at.y < m_graph.size.height + m_step.y)
            m_scene.addText({.meaning = meaning, .layer = kFrontLayer},
                            {&m_lettering, std::move(shown), at, {BGRAlignment::left, BGRVerticalAlignment::baseline}},
                            CVRect::at(at.x, at.y - m_symbol.height, m_textRoom, m_symbol.height));
        m_at = {m_at.x + m_step.x, m_at.y + m_step.y};
    }

    void addCategory(int number) {
        const BGRMeaning meaning = {Kind::category, Kind::legend, 0, number};
        const BGRITEM* point = m_graph.GetSeriesCount() == 1 ? m_graph.GetSeries(1)->GetItem(number) : nullptr;
        QMCPPDRAWCONTEXT colors = m_look.colors;
        colors.background = colors.color;
        colors.color = point ? m_graph.GetSeries(1)->shownColorsOf(*point, number).color
                             : m_graph.palette.zivDefaultSeriesColor(number);
        m_scene.addRectangle({meaning, colors}, swatch());
        addText(meaning, number);
    }

    void addSeries(int number) {
        const BGRSERIES& series = *m_graph.GetSeries(number);
        const BGRMeaning meaning = {Kind::series, Kind::legend, number};
        const bool showsPoints = m_showsPoints || series.isOverlay;
        const bool hasPicture = series.symbol == kPictureSymbol ||
                                (series.symbol != 0 && zivCheckFillPattern(series.symbol) == series.symbol);
        if (showsPoints && hasPicture)
            addMarker(series, number);
        else if (showsPoints && BGRLineStyle(series.lineType & 0xFF) != BGRLineStyle::none)
            addLine(series, {Kind::series, Kind::legend, number, -1}, kFrontLayer);
        else
            m_scene.addRectangle({meaning, series.colors}, swatch());
        addText(meaning, number);
    }

    void addLine(const BGRSERIES& series, const BGRMeaning& meaning, int layer) {
        const int y = m_at.y - m_symbol.height / 2;
        m_scene.addLine({meaning, {series.lineColor.value_or(series.colors.color)}, layer}, {m_at.x, y},
                        {m_at.x + m_symbol.width, y}, series.lineType);
    }

    void addMarker(const BGRSERIES& series, int number) {
        constexpr int kLineLayer = 25'000;
        const auto [width, height] = m_symbol;
        const int size = std::min(width, height), half = size / 2;
        BGRDRAWOBJECT marker = {zivSeriesMeaning(number, 0), series.colors, kFrontLayer};
        if (!m_isSmooth)
            return m_scene.addStamp(marker, {m_at.x + width / 2, m_at.y - height / 2}, size, series.symbol,
                                    series.picture);
        const bool isOnLine = m_isLine || series.isOverlay;
        marker.colors.background = isOnLine ? m_graph.colors.background : marker.colors.color;
        m_scene.addSymbol(marker,
                          isOnLine ? CVRect::at(m_at.x + (width - half) / 2, m_at.y - (height + half) / 2, half, half)
                                   : CVRect::at(m_at.x + width / 4, m_at.y - 3 * height / 4, half, half),
                          series.symbol);
        if (isOnLine)
            addLine(series, zivPointMeaning(number, -1), kLineLayer);
    }

    const BGRDrawing& m_drawing;
    const BGRGRAPH& m_graph;
    BGRScene& m_scene;
    const QMCPPDISPLAYDEF& m_look;
    const BGRLettering& m_lettering;
    const CVRect m_box;
    const bool m_isSmooth, m_isLine, m_showsPoints;
    CVSize m_symbol;
    CVPoint m_at, m_step; // the left end of the base line of the next entry
    int m_indent = 0, m_textRoom = 0;
};

} // namespace

void zivAddLegend(const BGRDrawing& drawing) {
    if (const int count = zivLegendEntryCount(drawing.graph);
        count > 0 && !drawing.layout.area(BGRArea::legend).isEmpty())
        Legend(drawing, count).add();
}
