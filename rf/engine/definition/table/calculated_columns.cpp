// Columns of the table that are calculated. They are no data: once the definition has been read, the objects that show
// them are computed fields and the columns are gone.
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/statements.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

namespace {

// Empties `shown` by moving its properties out, so the caller must be done with it. The expression
// is copied instead, because several objects may show the same column and the hidden fields need
// it too.
std::unique_ptr<RFComputeGob> computedFieldLike(RFColumnGob& shown, const RFProperty& expression) {
    auto field = std::make_unique<RFComputeGob>();
    field->expression = expression;
    field->format = std::move(shown.format);
    field->widthAutosizeMode = shown.widthAutosizeMode;

    field->name = std::move(shown.name);
    field->visible = std::move(shown.visible);
    field->tag = std::move(shown.tag);
    field->pointer = std::move(shown.pointer);
    field->tooltip = std::move(shown.tooltip);
    field->band = shown.band;
    field->flags = shown.flags;

    field->x = std::move(shown.x);
    field->y = std::move(shown.y);
    field->width = std::move(shown.width);
    field->height = std::move(shown.height);
    field->border = std::move(shown.border);

    field->font = std::move(shown.font);
    field->background = std::move(shown.background);
    field->effects = std::move(shown.effects);
    field->color = std::move(shown.color);
    field->accessibility = std::move(shown.accessibility);

    field->alignment = std::move(shown.alignment);
    field->htmlLink = std::move(shown.htmlLink);
    field->valueIsHtml = std::move(shown.valueIsHtml);
    field->appendedHtml = std::move(shown.appendedHtml);
    return field;
}

// Puts each computed field into the slot of the object it replaces, so the order of objects within
// the band stays the same.
void replaceObjects(RFRowframe& report, const RFColumnTable& table) {
    RFCompileContext context(report.instance, u"");
    report.forEachBand([&](RFBand& band) {
        for (std::unique_ptr<RFGob>& object : band.objects) {
            if (object->kind != RFObjectKind::column)
                continue;
            auto& shown = static_cast<RFColumnGob&>(*object);
            const RFColumnDef& column = table.columns[shown.column];
            if (!column.compute)
                continue;
            // Expressions may use the column's name, so the first nameless object that shows it
            // takes that name over. A second one finds the name in use and stays nameless.
            if (shown.name.empty() && !report.FindObjectByName(column.name))
                shown.name = column.name;
            // Must come before the conversion, which moves the name out of `shown` and then
            // destroys the object that the index refers to.
            report.forgetObjectName(shown);
            object = computedFieldLike(shown, column.compute);
            report.IndexObjectName(*object);
            object->join(context);
        }
    });
}

// Expressions may name a calculated column that no object shows: a hidden computed field takes its place.
void addHiddenFields(RFRowframe& report, const RFColumnTable& table) {
    // Has no text to scan; it serves to compile the constants and to take the fields into the
    // band.
    RFCompileContext context(report.instance, u"");
    const auto constant = [&] { return *context.compileProperty(u"0", RFExprKind::longInteger); };
    for (const RFColumnDef& column : table.columns) {
        // Runs after replaceObjects, so a column whose name an object has just taken over needs no
        // hidden field.
        if (!column.compute || column.name.empty() || report.FindObjectByName(column.name))
            continue;
        auto field = std::make_unique<RFComputeGob>();
        field->name = column.name;
        field->expression = column.compute;
        field->band = report.detail.get();
        // Zero for `visible` hides the field, and zero for the rest gives it no extent in the
        // detail band.
        for (RFProperty* property : {&field->visible, &field->x, &field->y, &field->width, &field->height})
            *property = constant();
        rfSyntaxAddObjectToBand(context, std::move(field));
    }
}

} // namespace

void rfConvertCalculatedColumns(RFInstance& instance) {
    RFColumnTable& table = *instance.columns;
    auto isCalculated = [](const RFColumnDef& column) { return column.compute != nullptr; };
    // Also leaves early for a table without columns.
    if (std::none_of(table.columns.begin(), table.columns.end(), isCalculated))
        return;
    // Both steps read the expressions from the table, so they have to finish before the columns
    // are removed or cleared below.
    replaceObjects(*instance.report, table);
    addHiddenFields(*instance.report, table);

    // Numbers of other columns must not shift, so only those at the end go without a trace.
    while (isCalculated(table.columns.back()))
        table.columns.pop_back();
    for (RFColumnDef& column : table.columns) {
        if (!isCalculated(column))
            continue;
        // Keeps an empty column as a placeholder. With data, calculated, data, the middle one
        // loses its name and expression, and the last is still the third. The flag marks the
        // placeholder as not fetched.
        column = {};
        column.flags = RFColumnFlag::notFetched;
    }
    // Comes last, when the number of columns and their contents are final.
    table.columnsChanged();
}
