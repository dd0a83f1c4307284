/*
 * Fits freely placed objects into one table. CollectCells measures them in whole grid steps,
 * BuildColumns pushes overlapping cells of a band apart and cuts the width at the edges that
 * remain, and an RFSGMLBandGrid then cuts one band into rows and notes which cell holds each
 * place. The calls must come in that order, as each reads what the one before left in the cells.
 * Cells keep at least one step of width and height throughout, which the divisions and the column
 * cutting rely on.
 */
#include "rf/output/bands/table_layout.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/bands/render_driver.h"

#include <algorithm>
#include <tuple>

namespace {

using Cell = RFSGMLCell;

struct Edge {
    Cell* cell;
    bool isStart;
    int32_t at() const { return isStart ? cell->left : cell->right; }
};

// From the left; where one cell ends and another starts, the end comes first.
std::vector<Edge> edgesOf(std::span<Cell> cells) {
    std::vector<Edge> edges;
    for (Cell& cell : cells)
        edges.insert(edges.end(), {{&cell, true}, {&cell, false}});
    // The address comes last, so that cells with equal edges sort by their order in the array and
    // the layout is the same each time.
    std::ranges::sort(edges, {}, [](const Edge& e) { return std::tuple(e.at(), e.isStart, e.cell->top, e.cell); });
    return edges;
}

bool contains(const Cell& outer, const Cell& inner) {
    return outer.left <= inner.left && outer.right >= inner.right && outer.top <= inner.top &&
           outer.bottom >= inner.bottom;
}

int quarter(int64_t part, int64_t whole) {
    // Tells in which quarter a part ends, from 0 to 3: 3 of 10 gives 1, and 10 of 10 is held at 3.
    // `whole` must not be 0.
    return int(std::clamp<int64_t>(part * 4 / whole, 0, 3));
}

void moveBelow(Cell& cell, const Cell& above) {
    cell.bottom += above.bottom - cell.top;
    cell.top = above.bottom;
}

// `b` begins inside `a`, seen from the left. It goes the shorter way out: down or to the right.
void moveApart(Cell& a, Cell& b) {
    // Neither cell is moved here. The one marked invalid is skipped by later sweeps, so the pair
    // is not found again, but its edges still cut columns.
    if (contains(a, b) || contains(b, a)) {
        (a.left == b.left && a.right < b.right ? a : b).isValid = false;
        return;
    }
    const int32_t overlap = a.right - b.left, height = a.bottom - a.top;
    // Small numbers mean that `b` begins near the left or upper edge of `a`. An overlap of a
    // single step counts as 3, as if `b` began at the far end.
    const int across = overlap == 1 ? 3 : quarter(b.left - a.left, a.right - a.left);
    if (b.top >= a.top) {
        const bool isLevel = b.top - a.top == 1 || (b.top == a.top && b.bottom == a.bottom);
        const int down = isLevel ? 0 : a.bottom - b.top == 1 ? 3 : quarter(b.top - a.top, height);
        // Let `a` span 0 to 10 across and 0 to 4 down, and `b` 2 to 12 across and 3 to 7 down.
        // Across is 0 and down is 3, so `b` moves to 4 to 8 down.
        if (across < down)
            return moveBelow(b, a);
    } else if (b.bottom < a.bottom) {
        const int down = b.bottom - a.top == 1 ? 0 : a.bottom - b.bottom == 1 ? 3 : quarter(b.bottom - a.top, height);
        // Here `b` begins higher, so `a` is the one to go down, and only if `b` reaches less than
        // half into it.
        if (down < 2 && across + down < 3)
            return moveBelow(a, b);
    }
    // The width is kept, except that an overlap of one step is cut off: with `a` ending at 10, `b`
    // from 7 to 20 becomes 10 to 23, but from 9 to 20 it becomes 10 to 20. A cell one step wide is
    // moved whole, or nothing would be left of it.
    if (overlap != 1 || b.right - b.left == 1)
        b.right += overlap;
    b.left = a.right;
}

// An earlier cell that shares lines with this one. Which of several is found decides the whole layout: the first one,
// else one that begins above it, else one below.
Cell* findOverlapping(std::vector<Cell*> active, const Cell& cell) {
    while (!active.empty()) {
        Cell* const first = active.front();
        if (std::max(first->top, cell.top) < std::min(first->bottom, cell.bottom))
            return first;
        const auto below = std::stable_partition(active.begin() + 1, active.end(),
                                                 [&](const Cell* other) { return other->top < first->top; });
        const bool reachesDown =
            std::any_of(active.begin() + 1, below, [&](const Cell* other) { return other->bottom > cell.top; });
        // Dropping the other group loses no overlap. If `first` ends above the cell, one that
        // begins higher and reaches below the cell's top must overlap it; if `first` begins below
        // the cell, so do all that begin no higher than `first`. Each round removes `first`, so
        // the loop ends.
        active = reachesDown ? std::vector(active.begin() + 1, below) : std::vector(below, active.end());
    }
    return nullptr;
}

bool resolveOneOverlap(std::span<Cell> cells) {
    std::vector<Cell*> active;
    for (const Edge& edge : edgesOf(cells)) {
        Cell& cell = *edge.cell;
        if (!edge.isStart || !cell.isValid) {
            std::erase(active, &cell);
            continue;
        }
        if (Cell* const other = findOverlapping(active, cell)) {
            moveApart(*other, cell);
            // The move has made the sorted edges stale, so the caller starts a new sweep.
            return true;
        }
        active.push_back(&cell);
    }
    return false;
}

// What still overlaps after so many moves is left to the band's grid.
void resolveOverlaps(std::span<Cell> cells) {
    constexpr size_t kMostMoves = 2000;
    for (size_t moves = 0; moves < kMostMoves && resolveOneOverlap(cells);)
        ++moves;
}

} // namespace

// CollectCells reads each accepted object as an RFBoxGob, so an override may accept only kinds
// that derive from it.
bool RFSGMLTableRenderer::AcceptsObject(const RFGob& object) const {
    using enum RFObjectKind;
    if (object.kind != column)
        return object.kind == bitmap || object.kind == compute || object.kind == text || object.kind == button;
    const int number = static_cast<const RFColumnGob&>(object).column;
    return m_options.lastColumn < 0 || (number >= m_options.firstColumn && number <= m_options.lastColumn);
}

void RFSGMLTableRenderer::CollectCells(RFInstance& instance, int firstRow, int zoom) {
    constexpr int32_t kFarthest = 1 << 16, kFarthestUnit = 1 << 29, kScreenPerInch = 96;
    const RFUnits grid{
        .kind = instance.units.kind, .screenX = m_options.stepsAcross, .screenY = m_options.stepsDown, .zoom = zoom};
    const auto extent = [&](int32_t start, int32_t end, int steps) {
        int64_t from = start, to = end;
        // Pixels are scaled to steps here: at 8 steps an inch, 96 pixels give 8 and 50 give 4.
        if (grid.kind == RFUnitKind::pixels)
            from = from * steps / kScreenPerInch, to = to * steps / kScreenPerInch;
        from = std::clamp<int64_t>(from, 0, kFarthest);
        // The end lies at least one step behind the start, so an object without size, or one
        // wholly left of 0, still gets a cell of one step.
        return std::pair(int32_t(from), int32_t(std::clamp<int64_t>(to, from + 1, kFarthest + 1)));
    };
    const auto number = [&](const RFProperty& property) {
        // Two values held to this range can be added without overflowing 32 bits.
        return std::clamp(rfInstanceEvalInteger(instance, firstRow, property), -kFarthestUnit, kFarthestUnit);
    };
    const bool isLabel = instance.presentation == RFPresentation::label;
    instance.report->forEachObject([&](RFGob& object) {
        // A sheet of labels shows the copies of the objects, not the objects that are defined.
        if (!AcceptsObject(object) || (isLabel && object.band->kind == RFBandKind::detail && !object.labelOriginal))
            return;
        const auto& box = static_cast<const RFBoxGob&>(object);
        const int32_t x = number(box.x), y = number(box.y), width = box.gridWidth ? *box.gridWidth : number(box.width);
        // Both edges are rounded alike, so that neighbours stay neighbours.
        Cell cell{&object};
        std::tie(cell.left, cell.right) = extent(grid.toPixelsX(x), grid.toPixelsX(x + width), grid.screenX);
        std::tie(cell.top, cell.bottom) =
            extent(grid.toPixelsY(y), grid.toPixelsY(y + number(box.height)), grid.screenY);
        // An index stays right while `cells` grows, where a pointer would not; the cells must
        // therefore never be reordered.
        m_indexes[&object] = cells.size();
        cells.push_back(cell);
    });
}

void RFSGMLTableRenderer::BuildColumns(RFInstance&) {
    // Takes the cells band by band, which needs those of one band to be neighbours in `cells`.
    // Layer bands may overlap others by intent and are not pulled apart.
    for (auto first = cells.begin(); first != cells.end();) {
        const RFBand* band = first->object->band;
        const auto end = std::find_if(first, cells.end(), [&](const Cell& cell) { return cell.object->band != band; });
        if (!rfIsLayerBand(*band))
            resolveOverlaps({first, end});
        first = end;
    }
    int32_t boundary = 0;
    for (const Edge& edge : edgesOf(cells)) {
        Cell& cell = *edge.cell;
        // Edges one step apart are one, unless a cell would lose its only column.
        if (edge.at() > boundary + 1 || (!edge.isStart && cell.firstColumn == columnCount())) {
            columns.push_back({boundary, edge.at()});
            boundary = edge.at();
            // A cut at a footer's edge does not count here until an edge of another band cuts
            // further right.
            if (cell.object->band->kind != RFBandKind::footer)
                widthWithoutFooter = boundary * RFSGMLColumn::kPixelsPerStep;
        }
        (edge.isStart ? cell.firstColumn : cell.endColumn) = columnCount();
    }
    totalWidth = boundary * RFSGMLColumn::kPixelsPerStep;
}

const RFSGMLCell* RFSGMLTableRenderer::cellOf(const RFGob& object) const {
    const auto found = m_indexes.find(&object);
    return found == m_indexes.end() ? nullptr : &cells[found->second];
}

RFSGMLBandGrid::RFSGMLBandGrid(RFInstance& instance, const RFSGMLTableRenderer& table, const RFBand& band)
    : m_edges{0}, m_columnCount(size_t(table.columnCount())) {
    if (!rfHasRoom(band))
        return;
    std::vector<const Cell*> cells;
    for (const auto& object : band.objects) {
        if (const Cell* cell = table.cellOf(*object)) {
            cells.push_back(cell);
            m_edges.insert(m_edges.end(), {cell->top, cell->bottom});
        }
    }
    std::ranges::sort(m_edges);
    m_edges.erase(std::unique(m_edges.begin(), m_edges.end()), m_edges.end());
    // The edges start with 0, so a gap above the first object is a row too: objects from 1 to 3
    // and from 3 to 5 give the edges 0, 1, 3, 5 and three rows. With no objects only the 0 is
    // left, and no row.
    m_rowCount = int(m_edges.size()) - 1;
    m_entries.resize(size_t(m_rowCount) * m_columnCount);

    const bool isCrosstabHeader = instance.presentation == RFPresentation::crosstab && band.kind == RFBandKind::header;
    for (const Cell* cell : cells) {
        const auto* text = isCrosstabHeader ? dynamic_cast<const RFTextGob*>(cell->object) : nullptr;
        // In the header of a crosstab, a text that is empty in the first row does not displace
        // what already stands there.
        place(*cell, text && rfInstanceEvalStringProperty(instance, kFirstRow, text->text).empty());
    }
}

// Exact only for edges of this band's own cells, which are all in the list.
int RFSGMLBandGrid::rowAt(int32_t edge) const {
    return int(std::ranges::lower_bound(m_edges, edge) - m_edges.begin());
}

void RFSGMLBandGrid::place(const RFSGMLCell& cell, bool givesWay) {
    const auto forEachPlace = [&](const Cell& of, auto visit) {
        for (int row = rowAt(of.top); row < rowAt(of.bottom); ++row)
            for (int column = of.firstColumn; column < of.endColumn; ++column)
                visit(m_entries[size_t(row) * m_columnCount + size_t(column)]);
    };
    bool isTaken = false;
    // All places are looked at before any is written, so a cell that gives way leaves nothing
    // behind.
    forEachPlace(cell, [&](const Entry& entry) { isTaken |= entry.cell != nullptr; });
    if (isTaken && givesWay)
        return;
    bool isCovered = false;
    forEachPlace(cell, [&](Entry& entry) {
        // A displaced cell is cleared from all its places, not just the shared ones. A cell thus
        // holds all its places or none, and no covered place is left without its beginning.
        if (entry.cell)
            forEachPlace(*entry.cell, [](Entry& lost) { lost = {}; });
        // The first place visited is the upper left one and is the only one not covered. A cell
        // over two rows and two columns has one open place and three covered ones, all with a
        // rowSpan of 2.
        entry = {&cell, std::exchange(isCovered, true), rowAt(cell.bottom) - rowAt(cell.top)};
    });
}
