/*
 * Turns the column and computed objects of the detail band into grid columns and lays them out
 * from left to right. Building collects and sorts them, hands the objects of the other bands to
 * the column they stand over, and then places everything. Each placing measures widths, moves the
 * objects by how far their column went since the last placing, marks those of hidden columns and
 * works out sheet breaks again. Sorting, moving a column and changed rows all end in that same
 * placing. Hidden columns must stay at the end of the list, because the list of shown ones stops
 * at the first hidden.
 */
#include "rf/engine/render/grid_columns.h"

#include "rf/engine/common/column_table.h"
#include "rf/engine/definition/contexts.h"
#include "rf/engine/definition/group.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/line.h"
#include "rf/engine/render/evaluation_row.h"
#include "rf/engine/render/geometry.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/sliding_objects.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <limits>
#include <tuple>

namespace {

constexpr int kGap = 2; // pixels before every column

// In report units. Lines may run to the left.
struct Span {
    // A line from 300 to 100 has left 300 and extent -200, so right() is the smaller number there.
    // The sums are done in 64 bits, where coordinates of 32 bits cannot overflow.
    int64_t left, extent;

    int64_t right() const { return left + extent; }
    int64_t middle() const { return left + extent / 2; }
};

Span designedSpan(const RFGob& object) {
    if (object.kind == RFObjectKind::line) {
        const auto& line = static_cast<const RFLineGob&>(object);
        const int64_t start = rfDesignedValue(line.x1);
        return {start, rfDesignedValue(line.x2) - start};
    }
    const auto& box = static_cast<const RFBoxGob&>(object);
    return {rfDesignedValue(box.x), rfDesignedValue(box.width)};
}

// The left half of the object decides.
bool standsOver(const Span& object, const Span& column) {
    // Counts the edges as inside, which the overlap below does not: an object without width
    // exactly at the left edge of a column is found only here.
    const bool isInside = object.left >= column.left && object.left <= column.right() &&
                          object.middle() >= column.left && object.middle() <= column.right();
    // An object from 100 to 180 has its middle at 140. It stands over a column that begins at 120,
    // but not over one that begins at 150, although its right half reaches into that.
    const bool overlaps = object.left < column.right() && object.middle() > column.left;
    return (isInside || overlaps) && (object.extent / 2 >= 0 ? column.extent >= 0 : column.extent <= 0);
}

// Only a constant 0 counts. An expression may show the object in some row, so its column keeps its
// place among the shown ones.
bool isAlwaysHidden(const RFGob& object) {
    return object.visible && object.visible->isConstant() && rfDesignedValue(object.visible) == 0;
}

bool isGridObject(const RFGob& object) {
    return object.kind == RFObjectKind::column || object.kind == RFObjectKind::compute;
}

// Takes the width of its column. Drawings keep theirs.
bool fillsColumn(const RFGob& object) {
    switch (object.kind) {
    case RFObjectKind::column:
    case RFObjectKind::compute:
    case RFObjectKind::text:
    case RFObjectKind::tableBlob:
    case RFObjectKind::inkPicture:
    case RFObjectKind::custom:
        return true;
    default:
        return false;
    }
}

// These kinds keep their position when columns move, and get no shift at sheet breaks either.
// Lines do count as placed.
bool isPlaced(const RFGob& object) {
    switch (object.kind) {
    case RFObjectKind::graph:
    case RFObjectKind::crosstab:
    case RFObjectKind::report:
    case RFObjectKind::ole:
        return false;
    default:
        return true;
    }
}

// Definitions are not bound to a zoom or a printer.
RFUnits screenUnits(const RFInstance& instance) {
    // A copy, so the instance keeps its own zoom. Without this, the same layout would be written
    // into the definition with other numbers at each zoom.
    RFUnits units = instance.units;
    units.isPrinting = units.isPreview = false;
    units.zoom = 100;
    return units;
}

// Writes a number into a position by compiling its text, as if it stood in the definition. One
// compile context serves a whole placing.
class Mover {
public:
    explicit Mover(RFInstance& instance) : m_context(instance, u"") {}

    // What an expression says counts for as long as it stands there.
    void set(RFProperty& position, int64_t value) {
        // The second test spares compiling when nothing changes, which is the common case when a
        // grid is placed again.
        const bool isExpression = position && !position->isConstant();
        if (isExpression || rfDesignedValue(position) == value)
            return;
        // Limits the value to 2147483647 on either side before it is narrowed, so a far position
        // stays far instead of wrapping round to the other side.
        constexpr int64_t kFarthest = std::numeric_limits<int32_t>::max();
        const int32_t units = int32_t(std::clamp(value, -kFarthest, kFarthest));
        // If the text does not compile, the old position stays.
        if (auto moved = m_context.compileProperty(ShrIntegerText(units), RFExprKind::longInteger, RFAxis::horizontal))
            position = std::move(*moved);
    }

    // Expressions stay untouched here, too, since set() turns them away.
    void shift(RFProperty& position, int64_t distance) { set(position, rfDesignedValue(position) + distance); }

private:
    RFCompileContext m_context;
};

} // namespace

void rfBuildGridColumns(RFRowframe& report) {
    if (!rfIsGrid(report.instance.presentation))
        return report.gridColumns.reset();
    // An existing object is built anew rather than replaced, so the sheet width it was last given
    // stays in force.
    if (!report.gridColumns)
        report.gridColumns = std::make_unique<RFGridColumns>(report.instance);
    report.gridColumns->Build();
}

int32_t rfShiftOnPaper(const RFInstance& instance, const RFGob& object) {
    const RFGridColumns* grid = instance.rowframe->gridColumns.get();
    return grid ? grid->shiftOnPaper(object) : 0;
}

// The order matters: columnFor() picks the first or last match in the list, so the columns must be
// sorted before objects are assigned, and place() needs to know what belongs to each.
void RFGridColumns::Build() {
    RFRowframe& report = *m_instance.rowframe;
    m_columns.clear();
    for (const auto& object : report.detail->objects) {
        if (!isGridObject(*object))
            continue;
        auto& column = static_cast<RFDataGob&>(*object);
        // Starts as the designed position; place() replaces it with the one it sets and measures
        // the next move from there.
        m_columns.push_back({.object = &column, .left = rfDesignedValue(column.x)});
    }
    sort();
    report.forEachBand([&](RFBand& band) { assign(band); });
    // Drawings stay where they were designed this time. Later placings carry them along by the
    // distance that their column moves.
    place(false);
}

// What belongs to a column is not determined again, only the order changes.
void RFGridColumns::SortByX() {
    sort();
    Place();
}

bool RFGridColumns::Move(int column, int before) {
    const int count = int(shown().size());
    // The target is counted before the column is taken out, so its own index and the one after it
    // both mean no move. With four columns, Move(1, 2) returns false and Move(1, 9) puts the
    // column last.
    before = std::clamp(before, 0, count);
    if (column < 0 || column >= count || before == column || before == column + 1)
        return false;

    // The levels of a tree stay in the first column, whichever that is.
    if (m_instance.presentation == RFPresentation::treeGrid && (column == 0 || before == 0)) {
        // The old first column hands its group objects to the new first one. When column 0 moves,
        // `before` is at least 2 here, so there is a column 1 to take them.
        std::vector<RFGob*>& from = m_columns.front().objects;
        std::vector<RFGob*>& to = m_columns[size_t(column == 0 ? 1 : column)].objects;
        // Yields the objects of group headers and trailers, gathered at the end of the list. They
        // are copied over before they are erased, as the range points into `from`.
        const auto levels = std::ranges::stable_partition(from, [](const RFGob* object) {
            return object->band->kind != RFBandKind::groupHeader && object->band->kind != RFBandKind::groupTrailer;
        });
        to.insert(to.end(), levels.begin(), levels.end());
        from.erase(levels.begin(), levels.end());
    }

    // With A B C D, Move(0, 3) gives B C A D, and Move(3, 1) gives A D B C.
    const auto first = m_columns.begin();
    if (column < before)
        std::rotate(first + column, first + column + 1, first + before);
    else
        std::rotate(first + before, first + column, first + column + 1);
    // Must follow the rotation, because it numbers the columns in their new order.
    renumberTabSequence();
    Place();
    m_instance.renderer->InvalidateAll();
    return true;
}

void RFGridColumns::renumberTabSequence() {
    const auto isRightToLeft = [](const RFGridColumn& column) {
        return column.object->flags.has(RFObjectFlag::rightToLeft);
    };
    // One shown column that runs from right to left is enough to leave all tab numbers as they
    // are.
    if (std::ranges::any_of(shown(), isRightToLeft))
        return;
    constexpr int16_t kStep = 10;
    int16_t next = kStep;
    for (const RFGridColumn& column : shown()) {
        int16_t& sequence = column.object->tabSequence;
        // Columns out of the tab order keep their number and use none up: 30, 0, 10 become 10, 0,
        // 20. The last test keeps new numbers below kNotInTabOrder, which would take a column out
        // of the order.
        if (sequence <= 0 || sequence >= kNotInTabOrder || next > kNotInTabOrder - kStep)
            continue;
        sequence = next;
        next = int16_t(next + kStep);
    }
}

// False sorts before true, so hidden columns go last whatever their position. Columns at the same
// x keep their former order.
void RFGridColumns::sort() {
    std::ranges::stable_sort(m_columns, {}, [](const RFGridColumn& column) {
        return std::tuple(isAlwaysHidden(*column.object), rfDesignedValue(column.object->x));
    });
}

void RFGridColumns::assign(RFBand& band) {
    const bool isOfColumns = band.kind != RFBandKind::background && band.kind != RFBandKind::foreground;
    for (const auto& object : band.objects) {
        // Cleared for the objects of every band, as some may belong to no column now;
        // hideWithColumns() sets it again for those that do.
        object->isInHiddenColumn = false;
        // columnFor() falls back to the first or last column, so it must not be called when there
        // is none.
        if (!m_columns.empty() && isOfColumns && object->kind != RFObjectKind::crosstab)
            columnFor(*object).objects.push_back(object.get());
    }
}

RFGridColumn& RFGridColumns::columnFor(const RFGob& object) {
    // The search cannot miss, since Build() took in all such objects of the detail band.
    if (object.band->kind == RFBandKind::detail && isGridObject(object))
        return *std::ranges::find(m_columns, &object, &RFGridColumn::object);

    const Span span = designedSpan(object);
    // What spans several columns in one of several header rows belongs to the first of them.
    if (object.band->kind == RFBandKind::header && m_instance.rowframe->headers.size() > 1) {
        for (RFGridColumn& column : m_columns)
            if (standsOver(span, designedSpan(*column.object)))
                return column;
        return m_columns.back();
    }

    // Elsewhere to the last, unless it is named after another: "city_t" stands over "city".
    RFGridColumn* last = nullptr;
    // Runs from the last column down to index 1. The first one is not tested, being the answer
    // when no other fits.
    for (size_t i = m_columns.size(); i-- > 1;) {
        RFGridColumn& column = m_columns[i];
        if (!standsOver(span, designedSpan(*column.object)))
            continue;
        // Every name starts with an empty one, so a column without a name must not take part in
        // this test.
        if (!column.object->name.empty() && object.name.starts_with(column.object->name))
            return column;
        if (!last)
            last = &column;
    }
    return last ? *last : m_columns.front();
}

// Adds up in screen pixels and stores in report units. Columns 50 and 80 pixels wide begin at 2
// and 54, and the next one at 136. Hidden columns are placed as well, behind the shown ones.
void RFGridColumns::place(bool movesDrawings) {
    RFRowframe& report = *m_instance.rowframe;
    const RFUnits units = screenUnits(m_instance);
    Mover mover(m_instance);
    int64_t x = kGap;
    for (RFGridColumn& column : m_columns) {
        // Comes first, because the width read next may be the one it has just measured.
        size(*column.object);
        const int32_t width = column.object->gridWidth.value_or(rfDesignedValue(column.object->width));
        const int32_t left = units.fromPixelsX(int32_t(std::min<int64_t>(x, std::numeric_limits<int32_t>::max())));
        // Must be taken before `left` is overwritten with the new position.
        const int64_t distance = int64_t(left) - column.left;
        column.left = left;
        for (RFGob* object : column.objects) {
            if (!isPlaced(*object) || (!movesDrawings && !fillsColumn(*object)))
                continue;
            if (object->kind == RFObjectKind::line) {
                auto& line = static_cast<RFLineGob&>(*object);
                mover.shift(line.x1, distance);
                mover.shift(line.x2, distance);
                continue;
            }
            auto& box = static_cast<RFBoxGob&>(*object);
            if (!fillsColumn(*object)) {
                mover.shift(box.x, distance);
                continue;
            }
            mover.set(box.x, left);
            // Objects in all header rows but the lowest may span several columns, so they move to
            // the left edge but keep their width.
            const bool isUpperHeader = box.band->kind == RFBandKind::header && box.band != report.headers.back().get();
            // The width of the column object itself stays as defined, since size() goes back to
            // it. The measured one is kept in gridWidth.
            if (&box != column.object && !isUpperHeader)
                mover.set(box.width, std::max(0, width));
        }
        x += std::max(0, units.toPixelsX(width)) + kGap;
    }
    hideWithColumns();
    // Needs the final positions and widths, so it comes after the loop.
    BreakAtSheets(m_sheetWidth);
    report.sliding->forgetNeighbours();
    // The widths have just been measured, so the changes noted until now are dealt with.
    m_hasNewRows = false;
    m_lastChanged = -1;
}

void RFGridColumns::hideWithColumns() const {
    for (const RFGridColumn& column : m_columns)
        for (RFGob* object : column.objects)
            object->isInHiddenColumn = isAlwaysHidden(*column.object);
}

// Columns sized by mode 2 become narrow again with their texts, the others only grow. None is narrower than defined.
void RFGridColumns::size(RFDataGob& object) const {
    constexpr int kNone = 0, kShrinks = 2, kAllRows = 3;
    const int rowCount = m_instance.columns->primary.rowCount();
    const int mode = object.widthAutosizeMode;
    // Done before the return below, so a column of mode 2 goes back to its defined width when the
    // rows are gone, while modes that only grow keep what they had.
    if (mode == kNone || mode == kShrinks)
        object.gridWidth.reset();
    if (mode == kNone || rowCount == 0 || isAlwaysHidden(object))
        return;

    int first = 0, last = rowCount - 1;
    const RFView& view = m_instance.view;
    // Unless all rows are asked for, only those in sight are measured. Before the view has a
    // height, all of them are.
    if (mode != kAllRows && view.height > 0) {
        const int rowHeight = std::max(1, m_instance.units.toPixelsY(m_instance.rowframe->detail->height));
        first = std::clamp(view.firstRow, 0, last);
        // With first row 20, a view 400 pixels high and rows of 20 pixels, rows 20 to 40 are
        // measured, even if lastRow still says 25.
        last = std::min(last, std::max(view.lastRow, first + view.height / rowHeight));
    }
    const int32_t widest = m_instance.units.fromPixelsX(rfMeasureWidestText(m_instance, object, first, last));
    if (widest > object.gridWidth.value_or(rfDesignedValue(object.width)))
        object.gridWidth = widest;
}

// Collects single changed items into one range of rows. Any other change, or one without a row,
// makes SizeToRows() place everything again.
void RFGridColumns::RowsChanged(const RFRowsEvent& event) {
    if (event.change != RFRowsChange::itemChanged || event.row < 0) {
        m_hasNewRows = true;
        return;
    }
    // A last row of -1 means an empty range, which starts afresh: changes in rows 7, 3 and 9 give
    // 3 to 9.
    m_firstChanged = m_lastChanged < 0 ? event.row : std::min(m_firstChanged, event.row);
    m_lastChanged = std::max(m_lastChanged, event.row);
}

void RFGridColumns::SizeToRows() {
    // Rows may have been removed since the change was noted.
    const int last = std::min(m_lastChanged, m_instance.columns->primary.rowCount() - 1);
    // A changed item matters only if its text is wider than the column; a shorter one alone does
    // not narrow it. Columns without autosizing are not measured.
    const bool isOutgrown = std::ranges::any_of(m_columns, [&](const RFGridColumn& column) {
        const RFDataGob& object = *column.object;
        return object.widthAutosizeMode != 0 &&
               (m_hasNewRows ||
                rfMeasureWidestText(m_instance, object, m_firstChanged, last) > object.GetWidth(m_instance));
    });
    m_hasNewRows = false;
    m_lastChanged = -1;
    if (isOutgrown)
        Place();
}

// Nothing here owns the objects, so each list that points to this one must drop it before it is
// destroyed. If it was a column, the others that belonged to it have none until the next Build().
void RFGridColumns::Forget(const RFGob& gone) {
    std::erase_if(m_columns, [&](const RFGridColumn& column) { return column.object == &gone; });
    for (RFGridColumn& column : m_columns)
        std::erase(column.objects, &gone);
    m_shifts.erase(&gone);
}

void RFGridColumns::BreakAtSheets(int32_t sheetWidth) {
    m_sheetWidth = sheetWidth;
    m_shifts.clear();
    // Starts from the width without breaks, as the loop below can only raise it.
    rfInstanceComputeContentWidth(m_instance);
    if (sheetWidth <= 0)
        return;

    const RFUnits& units = m_instance.units;
    const int32_t gap = units.toPixelsX(screenUnits(m_instance).fromPixelsX(kGap));
    int32_t shift = 0, lastRight = 0;
    for (const RFGridColumn& column : shown()) {
        const int32_t left = column.object->GetUnitX(m_instance) + shift;
        // With sheets of 1000, a column at 1850 lies on the sheet from 1000 to 2000.
        const int32_t sheet = left / sheetWidth * sheetWidth, nextSheet = sheet + sheetWidth;
        // The width of the content is kept in report units: what they round up must fit, too.
        const int32_t right = units.toPixelsX(units.fromPixelsX(left + column.object->GetUnitWidth(m_instance)));
        // One that is wider than a sheet goes on from sheet to sheet.
        const bool isFirstOnSheet = lastRight <= sheet;
        // A column from 900 to 1100 on sheets of 1000, with a gap of 2, moves by 102 and begins at
        // 1002. The shift adds up, so all columns after it move as well. The first on a sheet
        // stays, or a very wide one would be pushed on without ever fitting.
        if (right > nextSheet && !isFirstOnSheet)
            shift += nextSheet + gap - left;
        // Worked out anew, because `left` does not include a shift that was added just now.
        lastRight = column.object->GetUnitX(m_instance) + column.object->GetUnitWidth(m_instance) + shift;
        // Columns before the first break get no entry, and shiftOnPaper() gives 0 for them.
        if (shift == 0)
            continue;
        for (const RFGob* object : column.objects) {
            if (!isPlaced(*object))
                continue;
            m_shifts[object] = shift;
            const int32_t end = object->GetUnitX(m_instance) + object->GetUnitWidth(m_instance) + shift;
            // Objects of other bands may reach further right than their column, so each one is
            // counted.
            m_instance.contentWidth = std::max(m_instance.contentWidth, units.fromPixelsX(end));
        }
    }
}

int32_t RFGridColumns::shiftOnPaper(const RFGob& object) const {
    const auto shift = m_shifts.find(&object);
    return shift == m_shifts.end() ? 0 : shift->second;
}

// Relies on sort() having put the hidden ones last. The span points into m_columns, so it must not
// be kept across Build() or Forget().
std::span<const RFGridColumn> RFGridColumns::shown() const {
    const auto hidden =
        std::ranges::find_if(m_columns, [](const RFGridColumn& column) { return isAlwaysHidden(*column.object); });
    return {m_columns.begin(), hidden};
}
