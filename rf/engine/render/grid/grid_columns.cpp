/*
 * Arranges the fields of a grid's detail band as columns side by side, and moves the headings,
 * computes and drawings that belong to them along. Building sorts the fields by their place, with
 * hidden ones last, and hands each other object of the bands to one column; placing then writes
 * new positions and widths into the properties of these objects. Moving, resizing and sorting
 * change the columns or widths and end with placing. Breaks between sheets of paper leave the
 * properties alone: they are kept as shifts for each object, which rfShiftOnPaper adds when
 * objects are laid out.
 */
#include "rf/engine/render/grid/grid_columns.h"

#include "platform/draw/look.h"
#include "rf/engine/definition/attributes/contexts.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/kinds/line.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/sliding_objects.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace {

// In report units. The extent is negative for a line that runs to the left.
struct Span {
    int64_t left, extent;

    int64_t right() const { return left + extent; }
    int64_t middle() const { return left + extent / 2; }
    // Reflected at zero, so that what was at the right comes first: 10 to 30 becomes -30 to -10,
    // with the same extent.
    Span mirrored() const { return {-right(), extent}; }
};

// Positions that depend on the row are those of the first one.
int32_t unitsOf(RFInstance& instance, const RFProperty& position) {
    return rfInstanceEvalInteger(instance, kFirstRow, position);
}

Span spanOf(RFInstance& instance, const RFGob& object) {
    if (object.kind == RFObjectKind::line) {
        const auto& line = static_cast<const RFLineGob&>(object);
        const int64_t start = unitsOf(instance, line.x1);
        return {start, unitsOf(instance, line.x2) - start};
    }
    const auto& box = static_cast<const RFBoxGob&>(object);
    // A `gridWidth` that the grid has set goes before the width of the definition.
    return {unitsOf(instance, box.x), box.gridWidth.value_or(unitsOf(instance, box.width))};
}

// The left half of the object decides. Where columns begin at the right, the caller passes mirrored spans, and the
// right half decides.
bool standsOver(const Span& object, const Span& column) {
    // An object from 60 to 180 has its middle at 120 and overlaps a column from 100 to 200; one
    // from 60 to 130, with its middle at 95, does not. The test with closed edges is for objects
    // without width: one at exactly 100 is inside, but overlaps nothing.
    const bool isInside = object.left >= column.left && object.left <= column.right() &&
                          object.middle() >= column.left && object.middle() <= column.right();
    const bool overlaps = object.left < column.right() && object.middle() > column.left;
    return (isInside || overlaps) && (object.extent / 2 >= 0 ? column.extent >= 0 : column.extent <= 0);
}

// The spans are those of the columns.
RFGridColumn& columnFor(RFInstance& instance, const RFGob& object, std::span<RFGridColumn> columns,
                        std::span<const Span> spans) {
    // There is no check for the end: build() makes a column for each field of the detail band
    // before objects are assigned.
    if (object.band->kind == RFBandKind::detail && object.isField())
        return *std::ranges::find(columns, &object, &RFGridColumn::object);

    const Span span = spanOf(instance, object);
    // What spans several columns in one of several header rows belongs to the first of them.
    if (object.band->kind == RFBandKind::header && instance.report->headers.size() > 1) {
        // Read from the right, "first" is the rightmost column, so the search runs backwards.
        if (rfIsDefinedFromRight(instance)) {
            for (size_t i = columns.size(); i-- > 0;)
                if (standsOver(span.mirrored(), spans[i].mirrored()))
                    return columns[i];
            return columns.front();
        }
        for (size_t i = 0; i < columns.size(); ++i)
            if (standsOver(span, spans[i]))
                return columns[i];
        return columns.back();
    }

    // Anything else belongs to the last column that it stands over, unless its name begins with that of another one:
    // "city_t" belongs to "city".
    RFGridColumn* last = nullptr;
    // Column 0 is not tested, because it is the answer when nothing else fits.
    for (size_t i = columns.size(); i-- > 1;) {
        RFGridColumn& column = columns[i];
        if (!standsOver(span, spans[i]))
            continue;
        // An empty name must be excluded, as each name begins with it.
        if (!column.object->name.empty() && object.name.starts_with(column.object->name))
            return column;
        if (!last)
            last = &column;
    }
    return last ? *last : columns.front();
}

// Whether the object gets the width of its column. Drawings keep their own.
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

// Graphs, crosstabs, nested reports and OLE objects stay where the definition has them when
// columns move, and also get no shift at sheet breaks.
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

// Units for lengths in the definition, which do not depend on the zoom or printer.
RFUnits screenUnits(const RFInstance& instance) {
    RFUnits units = instance.units;
    units.isPrinting = units.isPreview = false;
    units.zoom = 100;
    return units;
}

// Writes numbers into position properties by compiling them as constants. One mover serves a whole
// pass, since it carries the compile context.
class Mover {
public:
    explicit Mover(RFInstance& instance) : m_context(instance, u"") {}

    // A position may be a number and an expression. Only the number changes.
    void set(RFProperty& position, int64_t value) {
        if (rfDesignedValue(position) == value)
            return;
        // Clamped to what a 32-bit property can hold, as callers compute in 64 bits.
        constexpr int64_t kFarthest = std::numeric_limits<int32_t>::max();
        const std::u16string number = ShrIntegerText(int32_t(std::clamp(value, -kFarthest, kFarthest)));
        const std::optional<RFProperty> constant =
            m_context.compileProperty(number, RFExprKind::longInteger, RFAxis::horizontal);
        if (!constant)
            return;
        // The source has the form number, tab, expression. Setting "120<tab>expression" to 200
        // gives "200<tab>expression", with the same tree and the new number as its fallback.
        // Without an expression the constant replaces the whole property.
        const size_t tab = position && position->tree ? position->source.find(u'\t') : number.npos;
        if (tab == number.npos) {
            position = *constant;
            return;
        }
        // A new object is made because the old one is held by a shared pointer and may have other
        // owners.
        auto moved = std::make_shared<RFPropertyExpr>(position->kind, position->axis);
        moved->source = number + position->source.substr(tab);
        moved->tree = position->tree;
        moved->fallback = (*constant)->fallback;
        position = std::move(moved);
    }

    void shift(RFProperty& position, int64_t distance) { set(position, rfDesignedValue(position) + distance); }

private:
    RFCompileContext m_context;
};

// A grid has a column for each field of the detail band, wherever that stands.
void tellStackedFields(RFInstance& instance, const std::vector<RFGridColumn>& columns) {
    // Compares neighbours, so the columns must be sorted, and must still have the places of the
    // definition. After a field at 0 with a width of 100, one at 40 is told and one at 50 is not.
    for (size_t i = 1; i < columns.size(); ++i) {
        const RFDataGob &field = *columns[i].object, &before = *columns[i - 1].object;
        if (!columns[i].isHidden() && !columns[i - 1].isHidden() &&
            int64_t(columns[i].left) - columns[i - 1].left < rfDesignedValue(before.width) / 2)
            rfTellDoubt(instance, rfNameForAuthors(instance, field) + u": It stands in the place of " +
                                      ShrNamed(rfNameForAuthors(instance, before)) +
                                      u", and gets a column of its own beside it, as each field of a grid. A compute "
                                      u"can show both values in one.");
    }
}

// `before` counts in the order before the move. In A B C D, moving 0 before 2 gives B A C D, and
// moving 3 before 1 gives A D B C. An index beyond the end moves nothing.
template <typename Item>
void moveBefore(std::vector<Item>& items, int from, int before) {
    const auto first = items.begin();
    before = std::min(before, int(items.size()));
    if (from < before)
        std::rotate(first + from, first + from + 1, first + before);
    else if (from < int(items.size()))
        std::rotate(first + before, first + from, first + from + 1);
}

} // namespace

bool RFGridColumn::isHidden() const {
    return rfIsHiddenByDesign(*object);
}

int32_t RFGridColumn::width(RFInstance& instance) const {
    return std::max(0, object->gridWidth.value_or(unitsOf(instance, object->width)));
}

// The key for sorting columns. As false comes before true, hidden objects go to the end, which
// shown() relies on. A line has no single left edge and counts as 0.
std::pair<bool, int32_t> rfGridOrderOf(RFInstance& instance, const RFGob& object) {
    const bool hasLeftEdge = object.kind != RFObjectKind::line;
    return {rfIsHiddenByDesign(object), hasLeftEdge ? unitsOf(instance, static_cast<const RFBoxGob&>(object).x) : 0};
}

void rfBuildGridColumns(RFRowframe& report) {
    if (!rfIsGrid(report.instance.presentation))
        return rfLayoutOf(report.instance).gridColumns.reset();
    // An existing object is kept and only built again, so that it still knows the sheet width,
    // origin and frame of the last sheet breaks.
    if (!rfLayoutOf(report.instance).gridColumns)
        rfLayoutOf(report.instance).gridColumns = std::make_unique<RFGridColumns>(report.instance);
    rfLayoutOf(report.instance).gridColumns->build();
}

// Adds two independent shifts: that of a nested report in its row, and that of the column in the
// grid. Where one of them does not apply, it is 0.
int32_t rfShiftOnPaper(const RFInstance& instance, const RFGob& object, int row) {
    const RFReportGob* nested = rfAsNestedReport(&object);
    const RFNestedRowEntry* entry = nested ? rfNestedFindRowEntry(*nested, rfNestedRowFor(*nested, row)) : nullptr;
    const RFGridColumns* grid = rfLayoutOf(instance).gridColumns.get();
    return (entry ? entry->place.across.shift : 0) + (grid ? grid->shiftOnPaper(object) : 0);
}

// The order matters: fields that stand in one place can only be found before they are placed side
// by side, and objects are assigned by the positions of the definition. The final place(false)
// leaves drawings where the definition has them.
void RFGridColumns::build() {
    const RFRowPass pass(*m_instance.columns);
    RFRowframe& report = *m_instance.report;
    m_columns.clear();
    for (const auto& object : report.detail->objects) {
        if (!object->isField())
            continue;
        auto& column = static_cast<RFDataGob&>(*object);
        m_columns.push_back({.object = &column, .left = rfDesignedValue(column.x)});
    }
    sort();
    tellStackedFields(m_instance, m_columns);
    assignObjects();
    sizeAll();
    place(false);
}

// Lays out the columns again after a change. The objects stay with their columns, and drawings now
// move along.
void RFGridColumns::place() {
    const RFRowPass pass(*m_instance.columns);
    sizeAll();
    place(true);
}

void RFGridColumns::sortByX() {
    const RFRowPass pass(*m_instance.columns);
    sort();
    place();
}

// Both numbers count shown columns, and `before` refers to the order before the move. A column
// that would land where it is, before itself or before its right neighbour, is refused like one
// out of range.
bool RFGridColumns::move(int column, int before) {
    const int count = int(shown().size());
    before = std::clamp(before, 0, count);
    if (column < 0 || column >= count || before == column || before == column + 1)
        return false;

    // The levels of a tree stay in the first column, whichever that is.
    if (m_instance.presentation == RFPresentation::treeGrid && (column == 0 || before == 0)) {
        // Group headers and trailers are handed to the column that will be first afterwards: the
        // moved one if it goes to the front, or the second if the first one leaves. In that case
        // `before` is at least 2, so there is a second column.
        std::vector<RFGob*>& from = m_columns.front().objects;
        std::vector<RFGob*>& to = m_columns[size_t(column == 0 ? 1 : column)].objects;
        const auto levels = std::ranges::stable_partition(from, [](const RFGob* object) {
            return object->band->kind != RFBandKind::groupHeader && object->band->kind != RFBandKind::groupTrailer;
        });
        // Appended before they are erased, because `levels` points into `from`.
        to.insert(to.end(), levels.begin(), levels.end());
        from.erase(levels.begin(), levels.end());
    }

    // The object lists of the headers are reordered by the same numbers. A move to the end goes
    // behind all objects of a header, while the column itself stays before the hidden ones.
    for (const auto& header : m_instance.report->headers)
        moveBefore(header->objects, column, before == count ? int(header->objects.size()) : before);
    moveBefore(m_columns, column, before);
    // Done here even if the report has a tab order of its own; place() renumbers only when it has
    // none.
    renumberTabStops();
    place();
    rfRendererOf(m_instance).invalidateAll();
    return true;
}

void RFGridColumns::resize(int index, int32_t width) {
    const RFRowPass pass(*m_instance.columns);
    const RFGridColumn& column = m_columns[size_t(index)];
    // Measured before anything is changed, since the growth and the search for titles depend on
    // the old extent.
    const Span before = spanOf(m_instance, *column.object);
    const int64_t growth = width - before.extent;
    Mover mover(m_instance);
    const auto widen = [&](RFProperty& size) { mover.set(size, std::max<int64_t>(0, rfDesignedValue(size) + growth)); };
    // Only lines and drawings are widened here. What fills the column gets its width from place()
    // at the end.
    for (RFGob* object : column.objects) {
        if (object->kind == RFObjectKind::line)
            widen(static_cast<RFLineGob*>(object)->x2);
        else if (!fillsColumn(*object))
            widen(static_cast<RFBoxGob*>(object)->width);
    }
    // Titles over several columns
    for (const auto& header : std::span(m_instance.report->headers).first(m_instance.report->headers.size() - 1))
        for (const auto& object : header->objects)
            if (const Span span = spanOf(m_instance, *object);
                object->kind == RFObjectKind::text && span.left <= before.right() && span.right() >= before.left)
                widen(static_cast<RFBoxGob&>(*object).width);
    // Set after the titles have been compared with the old span, and before place(), which reads
    // it for the positions of all columns behind this one.
    column.object->width = rfConstantLength(m_instance, width, RFAxis::horizontal); // replaces an expression
    place();
}

bool rfIsOpenGrid(const RFInstance& instance) {
    return rfIsGrid(instance.presentation) && RFGridLines(instance.report->settings.grid.lines) == RFGridLines::open;
}

// The gap of an open grid is given in points and converted for 96 pixels per inch: 6 points would
// be 8 pixels.
int rfGridGap(const RFInstance& instance) {
    constexpr int kForLines = 2, kPixelsPerInch = 96, kPointsPerInch = 72;
    return rfIsOpenGrid(instance) ? int(CVLook::kCellGap * kPixelsPerInch / kPointsPerInch) : kForLines;
}

CVRect rfMarkedCell(const RFInstance& instance, const CVRect& text) {
    constexpr int kAbove = 3;
    // Half the gap goes to each side, so that marked neighbours meet in the middle of it. Other
    // grids get no air.
    const CVSize air = rfIsOpenGrid(instance) ? rfZoomedMetric(instance, {rfGridGap(instance) / 2, kAbove}) : CVSize();
    return text.grown(air.width, air.height);
}

CVSize rfAirOfField(const RFInstance& instance) {
    constexpr int kPixelsPerInch = 96, kPointsPerInch = 72, kFrame = 2;
    // Converted from points like the gap, less two pixels for the frame. It applies to reports
    // with the open look that are not grids.
    constexpr CVSize kAir = {int(CVLook::kFieldBeside * kPixelsPerInch / kPointsPerInch) - kFrame,
                             int(CVLook::kFieldAbove * kPixelsPerInch / kPointsPerInch) - kFrame};
    const bool isOpen = RFGridLines(instance.report->settings.grid.lines) == RFGridLines::open;
    return isOpen && !rfIsGrid(instance.presentation) ? rfZoomedMetric(instance, kAir) : CVSize();
}

bool rfGridLinesVisible(const RFInstance& instance) {
    // The setting that restricts lines to the other medium: on paper that is onScreen, in a window
    // onPaper.
    const RFGridLines elsewhere = instance.units.isOnPaper() ? RFGridLines::onScreen : RFGridLines::onPaper;
    const RFGridLines lines{instance.report->settings.grid.lines};
    return rfIsGrid(instance.presentation) && lines != RFGridLines::none && lines != elsewhere;
}

// Numbers the tab stops 10, 20, 30 as the columns are read: from left to right, or from the right. In columns of a
// computed field, objects above and below it are numbered, too.
void RFGridColumns::renumberTabStops() {
    const std::span<const RFGridColumn> columns = shown();
    const bool isFromRight = rfIsDefinedFromRight(m_instance);
    const auto isRightToLeft = [](const RFGridColumn& column) {
        return column.object->flags.has(RFObjectFlag::rightToLeft);
    };
    // In a grid defined from the left, a column with right-to-left text leaves the tab order as it
    // is.
    if (!isFromRight && std::ranges::any_of(columns, isRightToLeft))
        return;
    constexpr int16_t kStep = 10;
    int16_t next = kStep;
    for (size_t i = 0; i < columns.size(); ++i) {
        const RFGridColumn& column = columns[isFromRight ? columns.size() - 1 - i : i];
        for (RFGob* object : column.objects) {
            // In the column of a database field, only that field counts.
            const bool counts = object == column.object || column.object->kind != RFObjectKind::column;
            // Stops before the numbers reach the value that means "not in the tab order"; objects
            // after that keep what they have.
            if (!counts || !rfIsTabStop(*object) || next > kNotInTabOrder - kStep)
                continue;
            rfSetTabSequence(*object, next);
            next = int16_t(next + kStep);
        }
    }
}

void RFGridColumns::sort() {
    // Expressions are evaluated once, before sorting: changing results during the sort would break it.
    std::unordered_map<const RFGob*, std::pair<bool, int32_t>> keys;
    for (const RFGridColumn& column : m_columns)
        keys[column.object] = rfGridOrderOf(m_instance, *column.object);
    // Stable, so that fields at the same place keep their order in the detail band.
    std::ranges::stable_sort(m_columns, {}, [&](const RFGridColumn& column) { return keys[column.object]; });
}

// Each field of the detail band also enters the list of its own column, and place() relies on that
// to move the field itself.
void RFGridColumns::assignObjects() {
    // Index for index the same as m_columns, as columnFor expects. They are measured once, before
    // the objects are handed out.
    std::vector<Span> spans;
    for (const RFGridColumn& column : m_columns)
        spans.push_back(spanOf(m_instance, *column.object));
    m_instance.report->forEachObject([&](RFGob& object) {
        // Hidden columns set this again in hideWithColumns() at the end of placing.
        object.isLeftOut = false;
        const RFBandKind band = object.band->kind;
        const bool isOfWindow = object.kind == RFObjectKind::button && band != RFBandKind::detail &&
                                rfFormHabits(m_instance).buttonsStayInGrids();
        const bool isOfColumns = band != RFBandKind::background && band != RFBandKind::foreground && !isOfWindow;
        if (!m_columns.empty() && isOfColumns && object.kind != RFObjectKind::crosstab)
            columnFor(m_instance, object, m_columns, spans).objects.push_back(&object);
    });
}

void RFGridColumns::place(bool movesDrawings) {
    RFRowframe& report = *m_instance.report;
    const RFUnits units = screenUnits(m_instance);
    Mover mover(m_instance);
    const int gap = rfGridGap(m_instance);
    // Counted in screen pixels at 100 percent, so that each column begins on a whole pixel there.
    // The first one has a gap before it, too.
    int64_t x = gap;
    const bool keepsRightEdges = rfIsDefinedFromRight(m_instance);
    for (RFGridColumn& column : m_columns) {
        // The first column of a tree has room for its buttons, and each level begins behind its own.
        const auto indentOf = [&](const RFGob& object) {
            return &column == &m_columns.front()
                       ? rfInstanceTreeIndentUnits(m_instance, units, rfTreeLevelOf(*object.band))
                       : 0;
        };
        const int32_t indent = indentOf(*column.object);
        // The indent is added to the width, so the fields of a tree's first column keep their full
        // width behind the buttons.
        const auto width = int32_t(std::clamp<int64_t>(int64_t(column.width(m_instance)) + indent, 0, INT32_MAX));
        const int32_t left = units.fromPixelsX(int32_t(std::min<int64_t>(x, std::numeric_limits<int32_t>::max())));
        // Drawings move by this distance and so keep their offset to the field. With a left edge
        // of 300, an indent of 20 and the field so far at 250, it is 70, and column.left becomes
        // 320.
        const int64_t distance = int64_t(left) + indent - column.left;
        column.left = int32_t(column.left + distance);
        for (RFGob* object : column.objects) {
            // While building, things that do not fill their column stay where they are defined;
            // graphs and the like stay at any time.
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
            // Headings above the last header may span several columns. They keep their width and
            // follow the left edge, or in a report from the right move by the distance, which
            // keeps their offset.
            const bool isUpperHeader = box.band->kind == RFBandKind::header && box.band != report.headers.back().get();
            if (isUpperHeader && keepsRightEdges) { // headings in upper headers may be wider than their column
                mover.shift(box.x, distance);
                continue;
            }
            // Each level begins behind its own indent and is narrower by the same amount, so that
            // all end at the same right edge.
            mover.set(box.x, int64_t(left) + indentOf(box));
            // The definition keeps the width that was given for the column itself.
            if (!isUpperHeader && (&box != column.object || !box.width->isConstant()))
                mover.set(box.width, std::max<int64_t>(0, int64_t(width) - indentOf(box)));
        }
        x += int64_t(units.toPixelsX(width)) + gap;
    }
    // What follows depends on the new positions: the sheet breaks are computed again with the
    // values of the last call, and the neighbours remembered for sliding are dropped.
    hideWithColumns();
    breakAtSheets(m_sheetWidth, m_origin, m_frame);
    rfLayoutOf(report.instance).sliding.forgetNeighbours();
    if (!report.hasTabOrder)
        renumberTabStops();
}

void RFGridColumns::hideWithColumns() const {
    for (const RFGridColumn& column : m_columns)
        for (RFGob* object : column.objects)
            object->isLeftOut = column.isHidden();
}

// `head` must be the field of a column; for another object the list is empty.
std::vector<RFGob*> RFGridColumns::objectsOf(const RFGob& head) const {
    for (const RFGridColumn& column : m_columns) {
        if (column.object == &head)
            return column.objects;
    }
    return {};
}

// Columns, shifts and headings hold plain pointers to objects. All of these must go when the
// object does, or a later layout would follow a dangling one. If the object is the field of a
// column, the whole column goes.
void RFGridColumns::forget(const RFGob& gone) {
    std::erase_if(m_columns, [&](const RFGridColumn& column) { return column.object == &gone; });
    for (RFGridColumn& column : m_columns)
        std::erase(column.objects, &gone);
    m_shifts.erase(&gone);
    m_onEverySheet.erase(&gone);
    std::erase_if(m_keyHeadings, [&](const KeyHeading& heading) { return heading.text == &gone; });
}

// The shown columns in reading order. The first of them stand on the first sheet.
std::vector<const RFGridColumn*> RFGridColumns::fromTheirBeginning() const {
    std::vector<const RFGridColumn*> columns;
    for (const RFGridColumn& column : shown())
        columns.push_back(&column);
    if (m_isFromRight)
        std::ranges::reverse(columns);
    return columns;
}

std::vector<const RFGridColumn*> RFGridColumns::namesOfRows() const {
    const RFDerivation* const crosstab = rfDerivationOf(m_instance);
    const auto isValue = [&](const RFGridColumn* column) {
        return column->object->kind != RFObjectKind::column ||
               static_cast<const RFColumnGob*>(column->object)->column > crosstab->rowKeyCount();
    };
    // Takes columns in reading order up to the first value. With two row keys, columns 1 and 2 are
    // names and 3 is a value; a key that was moved behind a value is not among them. Without a
    // crosstab the list is empty.
    std::vector<const RFGridColumn*> columns = fromTheirBeginning();
    columns.erase(crosstab ? std::ranges::find_if(columns, isValue) : columns.begin(), columns.end());
    return columns;
}

// In pixels from the edge where the report begins: the right one if it is read from the right.
int32_t RFGridColumns::distanceOf(const RFGob& object) const {
    const int32_t x = object.GetUnitX(m_instance);
    // In a report 1000 wide, an object at 700 with a width of 100 is 200 away from the right edge.
    return m_isFromRight ? m_wholeWidth - x - object.GetUnitWidth(m_instance) : x;
}

// Returns the room that the row names of a crosstab take on each sheet, or 0 when it would be more than half of the
// sheet: then they are not repeated.
int32_t RFGridColumns::repeatNamesOfRows() {
    const std::vector<const RFGridColumn*> names = namesOfRows();
    if (names.empty())
        return 0;
    const RFDataGob& last = *names.back()->object;
    const int32_t width = distanceOf(last) + last.GetUnitWidth(m_instance);
    // On a sheet of 800, names that take 450 are not repeated, and those that take 300 are.
    if (width > m_sheetWidth / 2)
        return 0;
    for (const RFGridColumn* column : names)
        m_onEverySheet.insert(column->objects.begin(), column->objects.end());
    return width;
}

// Finds the columns that a sheet edge would cut and moves them, with all that follow, to the next
// sheet. The arguments are kept so that place() can repeat this. Without a sheet width, as the
// early return shows, old shifts are removed and no new ones are made.
void RFGridColumns::breakAtSheets(int32_t sheetWidth, int32_t origin, int32_t frame) {
    m_sheetWidth = sheetWidth;
    m_origin = origin;
    m_frame = frame;
    m_shifts.clear();
    m_onEverySheet.clear();
    // turnToSheet() has narrowed these headings to a part of their columns. They need their own
    // width back before the content is measured.
    for (const KeyHeading& heading : std::exchange(m_keyHeadings, {}))
        heading.text->gridWidth.reset();
    rfInstanceComputeContentWidth(m_instance);
    const RFUnits& units = m_instance.units;
    // The first stays the width without breaks, the second grows with the shifts below.
    m_wholeWidth = m_widthOnPaper = units.toPixelsX(m_instance.contentWidth);
    if (sheetWidth <= 0)
        return;

    m_isFromRight = !m_instance.isNestedChild && rfIsDefinedFromRight(m_instance);
    // Read from the right, an open grid has no air before its first column.
    const int32_t gap = m_isFromRight && rfIsOpenGrid(m_instance)
                            ? 0
                            : units.toPixelsX(screenUnits(m_instance).fromPixelsX(rfGridGap(m_instance)));
    // Needs m_isFromRight and m_wholeWidth, because distances are measured from the edge where the
    // report begins.
    const int32_t names = repeatNamesOfRows();
    // A nested report may begin on a later sheet. On the one where it begins, the names stand
    // anyway and need no extra room.
    const int32_t firstSheet = origin / sheetWidth;
    int32_t shift = 0, lastRight = origin - frame;
    for (const RFGridColumn* column : fromTheirBeginning()) {
        const int32_t left = origin + distanceOf(*column->object) + shift;
        const int32_t sheet = left / sheetWidth * sheetWidth, nextSheet = sheet + sheetWidth;
        // Includes rounding, because the width of the content is stored in report units.
        const int32_t right = units.toPixelsX(units.fromPixelsX(left + column->object->GetUnitWidth(m_instance)));
        // A column that is wider than a sheet continues on the next sheets.
        const bool isFirstOnSheet = lastRight <= sheet;
        // With sheets of 800, names of 100 and a gap of 2, a column from 750 to 850 gets a shift
        // of 800 + 100 + 2 - 750 = 152 and begins at 902. One that already begins a later sheet
        // only makes room for the names. The shift adds up and applies to all columns behind it.
        if (right > nextSheet && !isFirstOnSheet)
            shift += nextSheet + names + gap - left;
        else if (isFirstOnSheet && sheet / sheetWidth > firstSheet)
            shift += names;
        lastRight = origin + distanceOf(*column->object) + column->object->GetUnitWidth(m_instance) + shift;
        if (shift == 0)
            continue;
        for (const RFGob* object : column->objects) {
            if (!isPlaced(*object))
                continue;
            // Read from the right, further sheets lie to the left, hence the sign.
            m_shifts[object] = m_isFromRight ? -shift : shift;
            const int32_t end = distanceOf(*object) + object->GetUnitWidth(m_instance) + shift;
            m_instance.contentWidth = std::max(m_instance.contentWidth, units.fromPixelsX(end));
        }
    }
    // Has to be final before findKeyHeadings(), which reads shifts that depend on it. If nothing
    // was shifted, headings still stand over their columns and need no care.
    m_widthOnPaper = units.toPixelsX(m_instance.contentWidth);
    if (shift > 0)
        findKeyHeadings();
}

// Keys stand in the headers between the first, which holds titles, and the last, which holds the headings of single
// columns.
void RFGridColumns::findKeyHeadings() {
    const auto& headers = m_instance.report->headers;
    if (m_instance.presentation != RFPresentation::crosstab)
        return;
    for (size_t level = 1; level + 1 < headers.size(); ++level)
        for (const auto& object : headers[level]->objects) {
            if (object->kind != RFObjectKind::text || m_onEverySheet.contains(object.get()))
                continue;
            KeyHeading heading{static_cast<RFBoxGob*>(object.get()), {}};
            const int32_t left = object->GetUnitX(m_instance), right = left + object->GetUnitWidth(m_instance);
            for (const RFGridColumn& column : shown()) {
                const int32_t x = column.object->GetUnitX(m_instance), width = column.object->GetUnitWidth(m_instance);
                const int32_t onPaper = x + shiftOnPaper(*column.object);
                // A column belongs to the heading that its middle lies under. This compares places
                // without shifts, but the places on paper are what is stored.
                if (left <= x + width / 2 && x + width / 2 < right)
                    heading.columns.emplace_back(onPaper, onPaper + width);
            }
            // A heading over a single column already moves with it.
            if (heading.columns.size() > 1)
                m_keyHeadings.push_back(std::move(heading));
        }
}

// Fits each key heading to those of its columns that stand on the given sheet, so that the key can
// be read on each sheet its columns reach. It changes the width and the shift of the heading, so
// it must be called before that sheet is laid out.
void RFGridColumns::turnToSheet(int across) {
    for (const KeyHeading& heading : m_keyHeadings) {
        const auto isOnSheet = [&](const std::pair<int32_t, int32_t>& column) {
            // No division by zero: headings are only collected when there is a sheet width.
            return (m_isFromRight ? m_widthOnPaper - column.second : m_origin + column.first) / m_sheetWidth == across;
        };
        const auto first = std::ranges::find_if(heading.columns, isOnSheet);
        if (first == heading.columns.end())
            continue; // none of its columns is on this sheet
        // The columns of one sheet stand together, so the part ends before the first one that is
        // elsewhere.
        const auto last = std::find_if_not(first, heading.columns.end(), isOnSheet) - 1;
        // For columns on paper from 902 to 1002 and from 1004 to 1104, the heading becomes 202
        // wide.
        heading.text->gridWidth = m_instance.units.fromPixelsX(last->second - first->first);
        // shiftOnPaper() adds shiftOfAll() again, so it is taken off here; the heading then begins
        // exactly at the first column.
        m_shifts[heading.text] = first->first - heading.text->GetUnitX(m_instance) - shiftOfAll();
    }
}

// How far a grid that begins in the middle of a sheet should move so that its first column is not
// cut; 0 if it fits or begins at the sheet's edge anyway.
int32_t RFGridColumns::distanceToNextSheet(int32_t sheetWidth, int32_t origin, int32_t frame) const {
    if (sheetWidth <= 0 || (origin - frame) % sheetWidth <= 0 || shown().empty())
        return 0;
    // The index below is the number of row names, which is that of the first value, or 0 without
    // names. It is limited to the last column if there are only names.
    const int32_t nextSheet = (origin / sheetWidth + 1) * sheetWidth;
    // The row names of a crosstab must have at least one value beside them.
    const RFGob& first = *shown()[std::min(namesOfRows().size(), shown().size() - 1)].object;
    const bool isCut = origin + first.GetUnitX(m_instance) + first.GetUnitWidth(m_instance) > nextSheet;
    // With sheets of 800, an origin of 702 and a frame of 2, a first column ending at 854 gives
    // 100. The new origin 802 leaves room for the frame again.
    return isCut ? nextSheet - origin + frame : 0;
}

// Further sheets of a report that is read from the right lie to the left of the first one.
int32_t RFGridColumns::shiftOfAll() const {
    // If breaks widen a report from 1000 to 1152, everything moves 152 to the right. The first
    // sheet then ends at the right edge, and the negative shifts have room.
    return m_isFromRight ? m_widthOnPaper - m_wholeWidth : 0;
}

int32_t RFGridColumns::shiftOnPaper(const RFGob& object) const {
    // Repeated names follow the sheet being shown, which only the outermost report knows. On sheet
    // 1 of width 800 with an origin of 50 they move by 750, on sheet 0 not at all.
    if (m_onEverySheet.contains(&object)) {
        const int32_t sheet = rfNestedOwner(m_instance).view.sheetAcross * m_sheetWidth;
        return m_isFromRight ? shiftOfAll() - sheet : std::max(sheet - m_origin, 0);
    }
    const auto shift = m_shifts.find(&object);
    return shiftOfAll() + (shift == m_shifts.end() ? 0 : shift->second);
}

// Correct only while hidden columns are last, as sort() and move() leave them. The span points
// into m_columns and ends with the next change of that list.
std::span<const RFGridColumn> RFGridColumns::shown() const {
    const auto hidden = std::ranges::find_if(m_columns, [](const RFGridColumn& column) { return column.isHidden(); });
    return {m_columns.begin(), hidden};
}

void rfArrangeGridColumns(RFRowframe& report, RFFlags<RFModifyEffect> effects) {
    RFGridColumns* const grid = rfLayoutOf(report.instance).gridColumns.get();
    // Sorting places the columns as well, so the two effects need only one of the calls. A rebuild
    // comes last and starts from the definition again; it is also done when there is no grid yet,
    // and rfBuildGridColumns decides whether there should be one.
    if (grid && effects.has(RFModifyEffect::gridResort))
        grid->sortByX();
    else if (grid && effects.has(RFModifyEffect::gridAutosize))
        grid->place();
    if (!grid || effects.has(RFModifyEffect::gridRebuild))
        rfBuildGridColumns(report);
}
