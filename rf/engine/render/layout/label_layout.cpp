/*
 * Lays out a report of labels by copying the objects of the detail band once for each label on a
 * sheet and marking the originals as left out. A copy is made from the syntax of its original,
 * moved into its cell and tied to its row, so that one line of the report covers as many rows as
 * the sheet has labels. Old copies are removed before new ones are made. Placing, cutting and
 * guides share the arithmetic of rfLabelCell, so a change there moves all of them together.
 */
#include "rf/engine/render/layout/label_layout.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/dependencies.h"
#include "rf/engine/objects/kinds/line.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/sliding_objects.h"
#include "rf/engine/report/instance.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <vector>

namespace {

// Hides the objects of labels behind the last row.
constexpr std::u16string_view kVisibleWithRow = u"1\tif(getrow()>rowcount(),0,1)";
constexpr std::u16string_view kNever = u"0";

constexpr int kMostLabels = 1024;      // on one sheet: each has its own copy of every object
// Positions come from expressions and may be huge; this limit leaves ample room to add the edge of
// a cell in 32 bits.
constexpr int32_t kFarthest = 1 << 24; // in report units, far beyond the edge of any label

// Rows or columns set to zero count as one, which keeps the divisions in rfLabelCell valid.
int atLeastOne(int value) {
    return std::max(value, 1);
}

class RFLabelSheet {
public:
    explicit RFLabelSheet(RFRowframe& report)
        : m_report(report), m_instance(report.instance), m_context(report.instance, u""),
          m_visibleWithRow(number(kVisibleWithRow)), m_never(number(kNever)) {}

    void fill(int labelCount) {
        // The pointers are gathered first because addCopy appends to the same list: a loop over
        // the list itself would break when it grows, and would reach the copies too.
        std::vector<RFGob*> defined;
        for (const auto& object : m_report.detail->objects)
            defined.push_back(object.get());
        for (RFGob* object : defined) {
            std::u16string statement = statementOf(*object);
            for (int label = 0; label < labelCount; ++label)
                addCopy(*object, statement, label);
            object->isLeftOut = true; // only the copies are shown
        }
    }

private:
    RFProperty number(std::u16string_view text, RFAxis axis = RFAxis::none) {
        return m_context.compileProperty(text, RFExprKind::longInteger, axis).value_or(nullptr);
    }

    std::u16string statementOf(const RFGob& object) const {
        RFSyntaxWriter writer(m_instance);
        object.WriteSyntax(writer);
        return std::move(writer.result);
    }

    // Positions are worked out from the expressions of the original and stored as plain numbers
    // before row offsets are applied. If the statement cannot be read back, the label goes without
    // this object.
    void addCopy(RFGob& original, std::u16string_view statement, int label) {
        RFCompileContext context(m_instance, statement);
        std::unique_ptr<RFGob> copy = rfSyntaxReadObject(context);
        context.compileDeferred();
        if (!copy)
            return;
        copy->name.clear();
        copy->flags.set(RFObjectFlag::labelCopy);
        copy->labelOriginal = &original;
        // Groups are counted from 1, so label 0 gets 1; kMostLabels keeps the number within 16
        // bits.
        copy->slideGroup = int16_t(label + 1);

        RFLabelCell cell = rfLabelCell(m_report.settings.label, label);
        if (original.kind == RFObjectKind::line)
            placeLine(static_cast<RFLineGob&>(*copy), cell);
        else
            placeBox(static_cast<RFBoxGob&>(*copy), cell);

        if (original.kind == RFObjectKind::column) {
            static_cast<RFColumnGob&>(*copy).rowInDetail = label;
        } else {
            // This follows placeBox, so that a box hidden there keeps its kNever. It precedes the
            // offsets because the default needs them too: with 10 rows and four labels, the sheet
            // that begins at row 9 tests rows 9 to 12 and hides such objects on its last two
            // labels.
            if (!copy->visible)
                copy->visible = m_visibleWithRow;
            copy->attributes().forEachProperty(*copy, [&](RFProperty& property, const RFAttribute&) {
                if (property && !property->isConstant())
                    property = rfExprWithRowOffset(property, label);
            });
        }
        // The reference is taken before the move empties `copy`; the object stays at the same
        // address under its new owner.
        RFGob& added = *copy;
        m_report.detail->AppendGob(std::move(copy));
        added.Bind(context);
    }

    // Positions that depend on the row are those of the first row, on every sheet.
    int32_t unitsOf(const RFProperty& position) {
        return std::clamp(rfInstanceEvalInteger(m_instance, kFirstRow, position), -kFarthest, kFarthest);
    }

    RFProperty horizontal(int32_t units) { return number(ShrIntegerText(units), RFAxis::horizontal); }
    RFProperty vertical(int32_t units) { return number(ShrIntegerText(units), RFAxis::vertical); }

    // Each end is held inside the cell on its own, so an end beyond the label lands on its edge.
    void placeLine(RFLineGob& line, const RFLabelCell& cell) {
        for (RFProperty* x : {&line.x1, &line.x2})
            *x = horizontal(std::clamp(unitsOf(*x) + cell.left, cell.left, cell.right));
        for (RFProperty* y : {&line.y1, &line.y2})
            *y = vertical(std::clamp(unitsOf(*y) + cell.top, cell.top, cell.bottom));
    }

    // What reaches over the edge of the label is cut; what lies beyond it is not shown.
    void placeBox(RFBoxGob& box, const RFLabelCell& cell) {
        int32_t left = std::max(unitsOf(box.x) + cell.left, cell.left);
        int32_t top = std::max(unitsOf(box.y) + cell.top, cell.top);
        // In a cell from 1000 to 3001, a box at 1500 begins at 2500, and a width of 800 is cut to
        // 501. A box that begins beyond the edge gets a negative width and is hidden below.
        int32_t width = std::min(unitsOf(box.width), cell.right - left);
        int32_t height = std::min(unitsOf(box.height), cell.bottom - top);
        // A box without height may still grow and stays; a negative height means that it begins
        // below the label.
        const bool mayGrow = box.flags.has(RFObjectFlag::heightAutosize) && height >= 0;
        if (m_instance.units.toPixelsX(width) <= 0 || (m_instance.units.toPixelsY(height) <= 0 && !mayGrow))
            box.visible = m_never;
        box.x = horizontal(left);
        box.y = vertical(top);
        box.width = horizontal(width);
        box.height = vertical(height);
    }

    RFRowframe& m_report;
    RFInstance& m_instance;
    // Must be declared before the two properties, whose initializers compile through it.
    RFCompileContext m_context;
    RFProperty m_visibleWithRow, m_never;
};

bool isCopy(const std::unique_ptr<RFGob>& object) {
    return object->flags.has(RFObjectFlag::labelCopy);
}

} // namespace

RFLabelCell rfLabelCell(const RFLabelSettings& settings, int label) {
    int rows = atLeastOne(settings.rows), columns = atLeastOne(settings.columns);
    RFLabelCell cell;
    // With three rows and two columns, label 4 stands in row 1, column 1 when counted top down,
    // and in row 2, column 0 when counted across.
    cell.row = settings.isTopDown ? label % rows : label / columns;
    cell.column = settings.isTopDown ? label / rows : label % columns;
    cell.left = cell.column * (settings.width + settings.columnsSpacing);
    cell.top = cell.row * (settings.height + settings.rowsSpacing);
    // The far edges leave out the spacing but lie one unit beyond the label: width 2000 and
    // spacing 100 give column 1 the range 2100 to 4101.
    cell.right = cell.left + settings.width + 1;
    cell.bottom = cell.top + settings.height + 1;
    return cell;
}

CVRect rfLabelRect(const RFRowframe& report, int label) {
    const RFLabelSettings& settings = report.settings.label;
    const RFUnits& units = report.instance.units;
    const RFLabelCell cell = rfLabelCell(settings, label);
    // The size is converted on its own rather than as a difference of edges, so rounding gives all
    // labels the same size in pixels.
    return CVRect::at(units.toPixelsX(cell.left), units.toPixelsY(cell.top), units.toPixelsX(settings.width),
                      units.toPixelsY(settings.height));
}

CVRect rfCutAtLabel(const RFGob& copy, CVPoint corner, CVRect area) {
    using enum RFObjectFlag;
    // Other objects were already held within their cell when they were placed; these can still
    // move or grow while rows are laid out.
    if (copy.flags.hasAny({heightAutosize, slideUpAllAbove, slideUpDirectlyAbove})) {
        const CVRect label = rfLabelRect(*copy.band->instance.report, rfPlaceInLine(copy));
        area.bottom = std::min(area.bottom, corner.y + label.bottom + 1);
    }
    return area;
}

void rfOpenLabels(RFRowframe& report) {
    // One object that is not hidden is enough to keep every `visible` as it is. Clearing must come
    // before the copies are made, since they are written from these objects.
    if (std::ranges::all_of(report.detail->objects, [](const auto& object) { return rfIsHiddenByDesign(*object); }))
        for (const auto& object : report.detail->objects)
            object->visible = nullptr;
    rfPrepareLabelLayout(report);
}

void rfPrepareLabelLayout(RFRowframe& report) {
    // Copies left in the band would be taken for defined objects and copied again.
    rfRemoveLabelCopies(report);
    RFInstance& instance = report.instance;
    instance.units.isPreview = true;
    report.forEachBand([](RFBand& band) {
        if (band.kind != RFBandKind::background && band.kind != RFBandKind::foreground)
            band.height = 0;
    });

    const RFLabelSettings& settings = report.settings.label;
    // This number is both the rows that a sheet takes up and the copies made of each object, so
    // the two must not differ.
    instance.rowsPerDetail = std::clamp(settings.rows * settings.columns, 1, kMostLabels);
    RFLabelSheet(report).fill(instance.rowsPerDetail);
    // Set after the loop that clears band heights. The spacing below the last row counts too:
    // three rows of 1000 with a spacing of 50 give 3150.
    report.detail->height = (settings.height + settings.rowsSpacing) * atLeastOne(settings.rows);

    rfInstanceComputeContentWidth(instance);
}

void rfRemoveLabelCopies(RFRowframe& report) {
    auto& objects = report.detail->objects;
    // Dependencies are released while the copies still exist, because erasing them from the list
    // destroys them.
    for (const auto& object : objects)
        if (isCopy(object))
            rfInstanceUnregisterObjectDependencies(report.instance, *object);
    std::erase_if(objects, isCopy);
    rfLayoutOf(report.instance).sliding.forgetNeighbours();
}

void rfPaintLabelGuides(CVDevice& device, const RFRowframe& report, CVPoint corner) {
    const RFLabelSettings& settings = report.settings.label;
    const RFUnits& units = report.instance.units;
    CVShapeKind kind = settings.shape == RFLabelSettings::Shape::oval        ? CVShapeKind::ellipse
                       : settings.shape == RFLabelSettings::Shape::rectangle ? CVShapeKind::rectangle
                                                                             : CVShapeKind::roundRectangle;
    CVSize rounding = {units.toPixelsX(settings.ellipseWidth), units.toPixelsY(settings.ellipseHeight)};
    CVRect clip = device.clipBounds();
    // Runs over the same number that the copies were made for, so outlines and contents agree even
    // when the settings exceed the limit.
    for (int label = 0; label < report.instance.rowsPerDetail; ++label) {
        CVRect rect = rfLabelRect(report, label).moved(corner.x, corner.y);
        // Labels without a gap between them share their outline; the last row keeps its own on the sheet.
        ++rect.right;
        if (rfLabelCell(settings, label).row + 1 < settings.rows)
            ++rect.bottom;
        if (rect.intersects(clip))
            device.drawShape({rect, kind, rounding}, CVPen::solid(kBlack), CVBrush::none());
    }
}
