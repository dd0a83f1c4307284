/*
 * Turns a report into lines of texts and hands them one by one to a callback. Objects are measured
 * on a coarse grid and get one column each from a set that all bands share; the edges of the
 * objects in a band then cut it into lines. RFRenderDriver walks the rows and calls the renderer,
 * whose Region fills the lines of one band from the prepared items. The columns must be built
 * before a Region is made, because it works out its places once and keeps pointers into the
 * table's cells.
 */
#include "rf/output/bands/shown_lines.h"

#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/bands/item_preparer.h"
#include "rf/output/bands/render_driver.h"
#include "rf/output/bands/table_layout.h"

#include <algorithm>
#include <tuple>

namespace {

using Cell = RFSGMLCell;

bool isInDetail(const Cell& cell) {
    return cell.object->band->kind == RFBandKind::detail;
}

// An object that some rows hide keeps its column, whatever the first row says.
bool canBeShown(RFInstance& instance, const RFGob& object) {
    // The width is read for the first row alone. A visibility that is an expression counts as
    // shown without being evaluated; a constant one is evaluated once, as it holds for all rows.
    return !object.isLeftOut && object.GetWidth(instance, kFirstRow) != 0 &&
           ((object.visible && !object.visible->isConstant()) || rfIsVisible(instance, object, kFirstRow));
}

// The detail band makes the columns; other objects go to the one that their middle stands in.
class TextColumns final : public RFSGMLTableRenderer {
public:
    TextColumns() : RFSGMLTableRenderer({.stepsAcross = 8, .stepsDown = 6}) {}

    void BuildColumns(RFInstance& instance) override {
        // Cells that do not get into this list keep endColumn 0, which linesOf reads as left out.
        std::vector<Cell*> order;
        for (Cell& cell : cells)
            if (canBeShown(instance, *cell.object))
                order.push_back(&cell);
        // Detail cells sort first, so that their columns exist before the objects of other bands
        // look for one.
        std::ranges::stable_sort(order, {}, [](const Cell* cell) {
            return std::tuple(!isInDetail(*cell), cell->left, cell->right, cell->top);
        });
        for (Cell* cell : order) {
            cell->firstColumn = columnFor(*cell);
            cell->endColumn = cell->firstColumn + 1;
        }
    }

private:
    int columnFor(const Cell& cell) {
        // Twice the middle, compared with twice a column's edge, so that no half is lost in
        // integers.
        const int32_t doubleMiddle = cell.left + cell.right;
        for (int index = 0; index < columnCount(); ++index) {
            RFSGMLColumn& column = columns[size_t(index)];
            if (cell.left < column.start) {
                // With a column that starts at 10, a cell from 2 to 12 has its middle at 7 and
                // gets a new column from 2 to 10. A cell from 8 to 14 has its middle at 11 and
                // joins the column that is there.
                if (doubleMiddle < 2 * column.start)
                    insertColumn(index, {cell.left, column.start});
                return index;
            }
            const bool holdsMiddle = doubleMiddle <= 2 * column.end;
            // In a column from 0 to 10, a detail cell from 4 to 16 has its middle at 10 and
            // stretches the column to 12, its own width. Cells of other bands never stretch a
            // column, so a wide title does not take in its neighbours.
            if (holdsMiddle && isInDetail(cell))
                column.end = std::max(column.end, column.start + cell.right - cell.left);
            if (holdsMiddle || cell.left == column.start)
                return index;
        }
        columns.push_back({cell.left, cell.right});
        return columnCount() - 1;
    }

    void insertColumn(int index, RFSGMLColumn column) {
        columns.insert(columns.begin() + index, column);
        // Cells that still wait for a column have endColumn 0 and are not shifted.
        for (Cell& cell : cells)
            if (cell.endColumn > index)
                ++cell.firstColumn, ++cell.endColumn;
    }
};

using Places = std::vector<const Cell*>; // of one line; null where no object stands

// Objects that share a column stand side by side, and push the rest of their line to the right.
void place(Places& line, const Cell& cell) {
    size_t at = size_t(cell.firstColumn);
    line.resize(std::max(line.size(), at + 1));
    if (!line[at]) {
        line[at] = &cell;
        return;
    }
    // Earlier insertions may have pushed objects from columns further left into this place, so the
    // search first goes back to where the cell belongs by its left edge.
    while (at > 0 && line[at] && cell.left < line[at]->left && line[at - 1] && cell.left < line[at - 1]->left)
        --at;
    // If the places hold objects at 5 and 20 and a cell at 25 shares the second one, it goes to
    // index 2, and what stood there moves to 3. An empty place ends the search.
    while (at < line.size() && line[at] && line[at]->left < cell.left)
        ++at;
    line.insert(line.begin() + ptrdiff_t(at), &cell);
}

std::vector<Places> linesOf(RFInstance& instance, const TextColumns& table, const RFBand& band) {
    const RFSGMLBandGrid grid(instance, table, band);
    std::vector<Places> lines(size_t(grid.rowCount()));
    if (lines.empty())
        return lines;
    // Labels get at least the columns of the whole table; in other reports the longest line of the
    // band sets the length of all its lines.
    size_t width = instance.presentation == RFPresentation::label ? size_t(table.columnCount()) : 0;
    for (const auto& object : band.objects) {
        // Without the test of endColumn, an object that was left out would land in column 0, the
        // default.
        if (const Cell* cell = table.cellOf(*object); cell && cell->endColumn > 0) {
            Places& line = lines[size_t(grid.firstRowOf(*cell))];
            place(line, *cell);
            width = std::max(width, line.size());
        }
    }
    for (Places& line : lines)
        line.resize(std::max<size_t>(width, 1));
    return lines;
}

std::vector<int> widthsOf(const Places& line) {
    constexpr int kPixelsPerCharacter = 7; // as spreadsheets count
    std::vector<int> widths;
    for (const Cell* cell : line) {
        const int steps = cell ? cell->right - cell->left : 0;
        // Rounded up: 8 steps are 88 pixels and give 13 characters. An empty place gives 0.
        widths.push_back((steps * RFSGMLColumn::kPixelsPerStep + kPixelsPerCharacter - 1) / kPixelsPerCharacter);
    }
    return widths;
}

class RFDataRenderer final : public RFTextRenderer {
public:
    RFDataRenderer(RFInstance& instance, bool hasHeadings, const std::function<void(RFShownLine&)>& take)
        : m_instance(instance), m_hasHeadings(hasHeadings), m_take(take),
          m_items(instance, {.dialect = RFItemRules::Dialect::xslfo}) {}

    void Begin(RFInstance&) override {}
    RFRenderedRows GetRowRange() override { return rfAllRows(m_instance); }
    void BeginDocument() override {
        m_table.CollectCells(m_instance, kFirstRow, m_instance.units.zoom);
        m_table.BuildColumns(m_instance);
    }
    void BeginBlock(int, bool) override {}
    void EndDocument(std::u16string&) override {}
    // A page break repeats the texts of the detail band, without a row.
    void breakPage(int row) override { Region(*this, *m_instance.report->detail).write(row, false, true, INT_MAX); }

    std::unique_ptr<RFTextRegion> CreateRegion(const RFBand& band) override {
        return std::make_unique<Region>(*this, band);
    }
    // A heading that is not wanted is dropped before it is prepared, so the callback gets no line
    // for it.
    void RenderBand(const RFBand& band, int row, bool isHeading) override {
        if (m_hasHeadings || !isHeading)
            RFTextRenderer::RenderBand(band, row, isHeading);
    }

private:
    class Region final : public RFTextRegion {
    public:
        Region(RFDataRenderer& owner, const RFBand& band)
            : m_owner(owner), m_band(band), m_lines(linesOf(owner.m_instance, owner.m_table, band)) {}

        void Render(int row, bool isHeading, int rowLimit) override { write(row, isHeading, false, rowLimit); }

        void write(int row, bool isHeading, bool isPageBreak, int rowLimit) {
            // Must come first: textOf asks the preparer about objects without naming the band or
            // the limit.
            m_owner.m_items.beginBand(m_band, row, rowLimit);
            for (const Places& places : m_lines) {
                RFShownLine line{.isHeading = isHeading, .isPageBreak = isPageBreak};
                line.texts.resize(places.size());
                for (size_t at = 0; at < places.size(); ++at) {
                    if (!places[at])
                        continue;
                    const RFGob& object = *places[at]->object;
                    // At a page break, objects of other kinds keep their place with an empty text,
                    // while a place without an object stays unset.
                    line.texts[at] =
                        isPageBreak && object.kind != RFObjectKind::text ? u"" : m_owner.textOf(object, row);
                }
                if (row == 0 && m_band.kind == RFBandKind::detail && !isPageBreak)
                    line.widths = widthsOf(places);
                // The line is built anew each time round, so the callback may move the texts out
                // of it.
                m_owner.m_take(line);
            }
        }

    private:
        RFDataRenderer& m_owner;
        const RFBand& m_band;
        const std::vector<Places> m_lines;
    };

    std::u16string textOf(const RFGob& object, int row) {
        if (!m_items.hasRow(object) || !m_items.isVisible(object))
            return {};
        const std::u16string_view text = m_items.text(object);
        // Formatted text is reduced to its plain characters. The row can be below 0 in a report
        // without rows, hence the lower limit.
        if (!text.empty() && rfShowsRichText(m_instance, object) && !m_instance.report->settings.showsDefinition)
            return rfRichTextOf(m_instance, object, std::max(row, 0)).plainText();
        if (object.kind == RFObjectKind::text)
            return rfPrintedCaption(m_instance, text);
        return object.kind == RFObjectKind::button ? rfCaptionText(text) : std::u16string(text);
    }

    RFInstance& m_instance;
    const bool m_hasHeadings;
    const std::function<void(RFShownLine&)>& m_take;
    RFItemPreparer m_items;
    TextColumns m_table;
};

} // namespace

void rfForEachShownLine(RFInstance& instance, bool hasHeadings, const std::function<void(RFShownLine&)>& take) {
    rfArrangeObjects(*instance.report);
    RFDataRenderer renderer(instance, hasHeadings, take);
    std::u16string unused;
    // The text output stays empty, since EndDocument writes nothing; all results go through the
    // callback. The flag also tells the driver to mark the closing bands as headings, so without
    // headings those bands are not dropped along with the header.
    RFRenderDriver(renderer, instance).Render(unused, hasHeadings);
}
