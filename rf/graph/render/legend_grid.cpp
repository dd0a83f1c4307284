/*
 * Works out the grid of a legend from the size of its largest text: the box, the rows and columns,
 * the symbols and how many entries are shown. The size of the symbol comes first because the
 * widths of entries include it; then a list at the side or rows above or below the chart are
 * arranged, and from that follow the number shown and the room for text. If places are missing,
 * some go to the number of entries left out. There has to be at least one entry, since widths are
 * divided by their count. Columns can get widths of their own afterwards, once the names are
 * measured one by one.
 */
#include "rf/graph/render/legend_grid.h"

#include "rf/graph/model/graph.h"
#include "rf/graph/render/scene/lettering.h"
#include "rf/graph/render/scene/scene.h"
#include "rf/graph/render/texts.h"
#include "runtime/text/text.h"

namespace {

// Rounds up: 7 entries in columns of 3 need 3 columns.
int sharesOf(int count, int parts) {
    return (count + parts - 1) / parts;
}

int edgeOf(int height) {
    return int(height * 0.08 + 0.5);
}

class Arranger {
public:
    Arranger(const BGRGRAPH& graph, CVSize margin, CVSize text, int top, bool cuts)
        : m_graph(graph), m_size(graph.size), m_margin(margin), m_across(margin.width / 3), m_down(margin.height / 3),
          m_text(text), m_row(text.height + text.height / 10), m_top(top), m_count(zivLegendEntryCount(graph)),
          m_isModernLook(zivPaintRulesOf(graph).isModernLook), m_cuts(cuts) {}

    // Can be called on a temporary only, because the grid is filled in once and not reset.
    BGRLegendGrid arrange() && {
        sizeSymbol();
        const BGRLegendPlace place = m_graph.legend.position;
        m_grid.isList = place == BGRLegendPlace::left || place == BGRLegendPlace::right;
        m_grid.isList ? arrangeList(place == BGRLegendPlace::left) : arrangeLine(place == BGRLegendPlace::top);

        keepLowerLinesInside();

        const int places = m_grid.columns * m_grid.rows;
        // Three columns of four rows are 12 places. For 15 entries, of which the number takes 2
        // places, 10 are shown.
        m_grid.shown = places < m_count ? places - placesOfCount() : m_count;
        m_grid.indent = indentOf(m_grid.symbol.width);
        m_grid.textRoom = m_grid.step.x - m_grid.indent - air();
        // Both are needed: no entry is missing and the widest text is not cut. The caller makes
        // the font smaller as long as this is false.
        m_grid.isWhole = m_grid.shown == m_count && m_grid.textRoom >= m_text.width;
        return m_grid;
    }

private:
    // The first lines of all entries stand beside their symbols, and the others hang below them.
    void keepLowerLinesInside() {
        const BGRLettering lettering(m_graph.legend.text);
        // With 3 rows 40 apart, a box that ends at 200, lines of 16 and 15 pixels below the first
        // line, the first row may start at 200 - 80 - 15 - 4 = 101 at most. It only ever moves up.
        const int line = lettering.lineHeight(), lower = m_text.height - line;
        if (lettering.escapement() == 0 && lower > 0)
            m_grid.first.y =
                std::min(m_grid.first.y, m_grid.box.bottom - (m_grid.rows - 1) * m_grid.step.y - lower - line / 4);
    }

    // How many places the number of missing entries takes, as it may be longer than the names.
    int placesOfCount() const {
        if (m_grid.isList)
            return 1;
        // For 12 entries and a height of 12 that is 3 * 12 * 2 / 3 = 24 pixels, or two places in
        // columns of 20. One column is left for an entry where there are several.
        const int width = int(ShrIntegerText(m_count).size() + 1) * m_text.height * 2 / 3;
        return std::clamp(sharesOf(width, std::max(m_grid.step.x, 1)), 1, std::max(m_grid.columns - 1, 1));
    }

    int air() const { return m_text.height / 4; } // behind a text
    int indentOf(int symbol) const { return symbol + (m_isModernLook ? m_across / 4 : m_across); }
    // At least 1, as rooms are divided by it. Likewise rowsIn gives one row even for a height
    // below zero.
    int entryWidth(int symbol, int text) const { return std::max(1, indentOf(symbol) + text + air()); }
    int rowsIn(int height) const { return std::max(1, height / std::max(m_row, 1)); }

    void sizeSymbol() {
        const bool isLine = m_graph.graphType() == BGRGraphType::line;
        const int height = std::min(m_size.height / 25, BGRLettering(m_graph.legend.text).lineHeight() * 3 / 4);
        const int width = m_isModernLook && !isLine ? height : m_size.width / 25;
        m_grid.symbol = !isLine && m_graph.baseType() != BGRBaseType::scatter ? CVSize{width, height}
                        : m_isModernLook ? CVSize{width, std::max(4, height / 4 * 4)}
                                         : CVSize{width * 7 / 8, height * 7 / 8};
    }

    void arrangeList(bool isLeft) {
        const int entry = entryWidth(m_grid.symbol.width, m_text.width), widest = m_size.width / 2;
        int width = m_text.width + m_size.width / 35 + 4 * m_across, top = 0;
        m_grid.rows = m_count;
        // One column is enough unless it is higher than the room below the title. The product is
        // taken in 64 bits so that many entries cannot overflow it.
        if (int64_t(m_count) * m_row + 5 * m_down > m_size.height - m_top) {
            top = m_top;
            const int mostRows = rowsIn(m_size.height - top - 6 * m_down);
            // As many columns as half the chart holds, but no more than are needed: 10 entries in
            // 4 rows at most make 3 columns.
            m_grid.columns = std::clamp((widest - m_across) / entry, 1, sharesOf(m_count, mostRows));
            m_grid.rows = std::min(mostRows, sharesOf(m_count, m_grid.columns));
        }
        width = std::min(widest, std::max(width, m_across + m_grid.columns * entry));
        const int height = m_grid.rows * m_row + 5 * m_down;
        // A short list is centred on the whole height, one with top set on the part below the
        // title. Neither starts above m_top.
        m_grid.box = CVRect::at(isLeft ? m_across : m_size.width - 2 * m_across - width,
                                std::max(m_top, (top + m_size.height - height) / 2), width, height);
        m_grid.step = {(width - m_across) / m_grid.columns, (height - 3 * (edgeOf(height) / 2)) / m_grid.rows};
        m_grid.symbol.height = std::min(m_grid.symbol.height, m_grid.step.y * 7 / 8);
        m_grid.first = {m_grid.box.left + m_across, m_grid.box.top + m_grid.step.y};
    }

    void arrangeLine(bool isAbove) {
        const int room = m_size.width - 7 * m_across, share = room / m_count;
        const int symbol = m_grid.symbol.width;
        // A symbol that takes too much of its share is made narrower: in the modern look, with a
        // share of 60, one of 32 becomes 20. This is used only if all entries then fit in one row.
        const int squeezed = symbol > share / (m_isModernLook ? 2 : 4) ? share / (m_isModernLook ? 3 : 12) : symbol;
        m_grid.columns = m_count;
        if (entryWidth(squeezed, m_text.width) <= share)
            m_grid.symbol.width = squeezed;
        else
            wrap(room);

        const int usual = m_isModernLook ? 3 * m_row / 2 : 4 * m_down;
        const int line = m_row > usual && m_row < m_size.height / 2 ? m_row : usual;
        const int height = line + (m_grid.rows - 1) * m_row;
        const int top = isAbove ? m_top + (m_isModernLook ? 0 : m_down)
                                : m_size.height - height - (m_isModernLook ? m_down : m_margin.height);
        m_grid.box = CVRect::at(2 * m_across, top, m_size.width - 4 * m_across, height);
        // Entries stand together in the middle.
        const int wanted = entryWidth(m_grid.symbol.width, m_text.width) + 2 * m_text.height;
        // Short names do not spread over all the room. Four columns of 100 in a box of 560 start
        // 80 from its left side.
        m_grid.step = {std::min(room / m_grid.columns, wanted), m_row};
        m_grid.first = {m_grid.box.left + (m_grid.box.width() - m_grid.columns * m_grid.step.x) / 2,
                        top + line - 3 * edgeOf(line)};
    }

    // Into rows that take a fifth of the chart at most. Beyond that texts are cut, down to a few letters.
    void wrap(int room) {
        const int symbol = m_grid.symbol.width, mostRows = rowsIn(m_size.height / 5);
        const int whole = std::max(1, room / entryWidth(symbol, m_text.width));
        const int cut = m_cuts ? std::max(whole, room / entryWidth(symbol, 4 * m_text.height)) : whole;
        // If whole texts fit 3 to a row, 10 entries want 4 rows. Where only 2 are allowed, cutting
        // may give 5 columns and show all; without cutting there are 6 places.
        m_grid.rows = std::min(mostRows, sharesOf(m_count, whole));
        m_grid.columns = std::min(cut, sharesOf(m_count, m_grid.rows));
        if (m_grid.rows > 1)
            m_grid.symbol.height = std::min(m_grid.symbol.height, m_row * 7 / 8);
    }

    const BGRGRAPH& m_graph;
    const CVSize m_size, m_margin;
    const int m_across, m_down;
    const CVSize m_text;
    const int m_row, m_top, m_count;
    const bool m_isModernLook, m_cuts;
    BGRLegendGrid m_grid;
};

} // namespace

void BGRLegendGrid::fitColumns(std::span<const int> widths, int air) {
    // In a list or a grid with missing or cut entries the equal steps stay in force.
    if (isList || !isWhole || widths.empty())
        return;
    own.assign(size_t(columns), {});
    for (size_t turn = 0; turn < widths.size(); turn++) {
        // Entries run along the rows, so with 4 columns entry 5, counted from 0, falls into column
        // 1. The widest entry decides the room of its column.
        Column& column = own[turn % own.size()];
        column.textRoom = std::max(column.textRoom, widths[turn] + 1);
    }
    // Each column adds the air behind it, also the last one, so one is taken off beforehand. Rooms
    // of 40 and 60 with an indent of 20 and air of 10 make 150, which is then centred on the box.
    int all = -air;
    for (const Column& column : own)
        all += indent + column.textRoom + air;
    int left = (box.left + box.right - all) / 2;
    for (Column& column : own) {
        column.left = left;
        left += indent + column.textRoom + air;
    }
}

BGRLegendGrid zivArrangeLegend(const BGRGRAPH& graph, CVSize margin, CVSize text, int top, bool cuts) {
    return Arranger(graph, margin, text, top, cuts).arrange();
}
