// The legend: a symbol and a text for every series, or for every category of a pie.
#include "rf/graph/render/parts/parts.h"
#include "runtime/text/text.h"

namespace {

using Kind = BGRObjectKind;

// add walks through the entries and sets m_at and m_room for each before the symbol and the text
// are drawn, as both are placed from there. A symbol stands on the base line at m_at, and its text
// follows after the indent.
class Legend {
public:
    explicit Legend(const BGRDrawing& drawing)
        : m_drawing(drawing), m_graph(drawing.graph), m_scene(drawing.scene), m_look(m_graph.legend.text),
          m_lettering(m_scene.lettering(m_look)), m_grid(drawing.layout.legend), m_symbol(m_grid.symbol),
          m_isSmooth(drawing.rules.isSmooth), m_isLine(m_graph.graphType() == BGRGraphType::line),
          m_showsPoints(m_isLine || drawing.is(BGRBaseType::scatter)) {}

    void add() {
        addBox();
        const bool isPie = m_drawing.is(BGRBaseType::pie);
        // A pie lists its categories, numbered from 1, and needs no series. Otherwise the list has
        // to hold at least as many series as the grid shows, since it is read by turn.
        const std::vector<int> series = isPie ? std::vector<int>() : zivLegendSeries(m_graph);
        for (int turn = 0; turn < m_grid.shown; turn++) {
            m_at = m_grid.placeOf(turn);
            m_room = m_grid.roomOf(turn);
            isPie ? addCategory(turn + 1) : addSeries(series[size_t(turn)]);
        }
        // The place after the last entry shown takes the count of the others: 12 entries with 9
        // shown give "+3".
        m_at = m_grid.placeOf(m_grid.shown);
        if (const int missing = zivLegendEntryCount(m_graph) - m_grid.shown; missing > 0)
            addCount(u"+" + ShrIntegerText(missing));
    }

private:
    void addBox() {
        QMCPPDRAWCONTEXT colors = m_look.colors;
        // A rectangle is filled with its color, while a text has its ground in the background, so
        // the two change places.
        std::swap(colors.color, colors.background);
        // Looks at the former background, now the fill: if it is transparent, the box takes the
        // ground of the graph.
        if (colors.color & kTransparentColor)
            colors.color = m_graph.colors.background;
        m_scene.addRectangle({{Kind::legend}, colors, kBackLayer, m_drawing.rules.isModernLook}, m_grid.box);
    }

    CVRect swatch() const { return CVRect::at(m_at.x, m_at.y - m_symbol.height, m_symbol.width, m_symbol.height); }

    void addText(const BGRMeaning& meaning, BGRShownText shown) {
        addText(meaning, std::move(shown), m_grid.indent, m_room);
    }

    void addText(const BGRMeaning& meaning, BGRShownText shown, int indent, int room) {
        // Shortened before the room is tested; without any room no text is added at all.
        shown.text = m_lettering.shortened(shown.text, room);
        const CVPoint at = {m_at.x + indent, m_at.y};
        if (room > 0)
            m_scene.addText({.meaning = meaning, .layer = kFrontLayer},
                            {&m_lettering, std::move(shown), at, {BGRAlignment::left, BGRVerticalAlignment::baseline}},
                            CVRect::at(at.x, at.y - m_symbol.height, room, m_symbol.height));
    }

    // Tells how many entries are missing. A number that does not fit becomes dots: half of it would be wrong.
    void addCount(const std::u16string& count) {
        // The count may use the rest of its row: with 4 columns and 9 entries shown, 3 places are
        // left. A list has one place in each row.
        const int places = m_grid.isList ? 1 : m_grid.columns - m_grid.shown % m_grid.columns;
        const int room = places * m_grid.step.x;
        // Shortening leaves a text alone if it fits, so an unchanged text is the test.
        auto fits = [&](int indent) { return m_lettering.shortened(count, room - indent) == count; };
        // The count has no symbol, so it may start at the left edge when it fits only without the
        // indent.
        const int indent = fits(m_grid.indent) ? m_grid.indent : 0;
        addText({Kind::legend}, {fits(indent) ? count : u"…"}, indent, room - indent);
    }

    // The innermost ring that shows it decides: all others look like that, unless somebody wants them to differ.
    uint32_t colorOfCategory(int number) const {
        for (const auto& ring : m_graph.allSeries())
            if (const BGRITEM* slice = ring->GetItem(number))
                return ring->shownColorsOf(*slice, number).color;
        // Reached when no ring has an item with this number.
        return m_graph.colorOfSlice(number);
    }

    void addCategory(int number) {
        const BGRMeaning meaning = {Kind::category, Kind::legend, 0, number};
        QMCPPDRAWCONTEXT colors = m_look.colors;
        // Has to come before the next line, which overwrites the color of the text.
        colors.background = colors.color;
        colors.color = colorOfCategory(number);
        m_scene.addRectangle({meaning, colors}, swatch());
        addText(meaning, m_drawing.texts.at(BGRText::legend, number));
    }

    void addSeries(int number) {
        const BGRSERIES& series = *m_graph.GetSeries(number);
        const BGRMeaning meaning = {Kind::series, Kind::legend, number};
        const bool showsPoints = m_showsPoints || series.isOverlay;
        // The low byte of a line type is its style; the width is above it and does not matter
        // here.
        const bool hasLine = showsPoints && BGRLineStyle(series.lineType & 0xFF) != BGRLineStyle::none;
        // Leaves the marker out where the smooth look has a line and the graph's markers are too
        // crowded, so that the entry looks like the series. A scatter graph keeps its markers.
        const bool hasMarker =
            showsPoints && series.symbol != 0 && zivCheckFillPattern(series.symbol) == series.symbol &&
            !(hasLine && !m_drawing.is(BGRBaseType::scatter) && m_isSmooth && zivWouldMarkersHideLines(m_drawing));
        // The marker goes first because addMarker draws the line through it as well where one
        // belongs there. Only an entry with neither gets a filled swatch.
        if (hasMarker)
            addMarker(series, number);
        else if (hasLine)
            addLine(series, {Kind::series, Kind::legend, number, -1}, kFrontLayer);
        else
            m_scene.addRectangle({meaning, series.colors}, swatch());
        addText(meaning, m_drawing.texts.at(BGRText::legend, number));
    }

    void addLine(const BGRSERIES& series, const BGRMeaning& meaning, int layer) {
        const int y = m_at.y - m_symbol.height / 2;
        m_scene.addLine({meaning, {series.lineColor.value_or(series.colors.color)}, layer}, {m_at.x, y},
                        {m_at.x + m_symbol.width, y}, zivPenOfLine(m_drawing, series.lineType));
    }

    void addMarker(const BGRSERIES& series, int number) {
        // Further back than the marker's layer, so the symbol covers the middle of the line.
        constexpr int kLineLayer = 25'000;
        const auto [width, height] = m_symbol;
        const int size = std::min(width, height), half = size / 2;
        BGRDRAWOBJECT marker = {zivSeriesMeaning(number, 0), series.colors, kFrontLayer};
        // The plain look has just the stamp, without a line through it.
        if (!m_isSmooth)
            return m_scene.addStamp(marker, {m_at.x + width / 2, m_at.y - height / 2}, size, series.symbol);
        const bool isOnLine = m_isLine || series.isOverlay;
        // On a line, the symbol is filled with the ground of the graph and so hides the line
        // behind it; elsewhere it is filled with its own color.
        marker.colors.background = isOnLine ? m_graph.colors.background : marker.colors.color;
        // A symbol area of 20 by 12 gives half = 6, with the left edge 7 after m_at and the top 9
        // above it. The middle is then 6 above the base line, just where addLine draws.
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
    const BGRLegendGrid& m_grid;
    const CVSize m_symbol;
    const bool m_isSmooth, m_isLine, m_showsPoints;
    CVPoint m_at;   // the left end of the base line of the present entry
    int m_room = 0; // for its text
};

} // namespace

void zivAddLegend(const BGRDrawing& drawing) {
    // An empty area means that the layout has given the legend no room.
    if (!drawing.layout.area(BGRArea::legend).isEmpty())
        Legend(drawing).add();
}
