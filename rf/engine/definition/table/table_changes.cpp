// Columns that come and go while the report is in use, and a table definition that takes the place of another.
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table_codecs.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/objects/blob_source.h"
#include "rf/engine/objects/columns/column_attributes.h"
#include "rf/engine/objects/dependencies.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/totals/totals.h"

namespace {

// Column numbers and names have changed: everything that may refer to them is compiled again.
void recompileExpressions(RFModifyContext& context) {
    // Only properties that are not constant, or that still wait to be compiled, are made again
    // from their source text. A compiled constant names no column, so a change of columns cannot
    // touch it.
    context.instance.report->forEachProperty([&](RFProperty& property, const RFAttribute&) {
        if (property && (!property->isConstant() || property->deferred))
            property = context.deferProperty(property->source, property->expected, property->axis);
    });
    RFColumnTable& table = *context.instance.columns;
    // A sort key that is just the name of a column becomes a direct reference to its present
    // number. Any other key is deferred like an ordinary expression.
    for (RFSortKey& key : table.sortKeys) {
        const int column = table.numberOf(key.key->source); // whose name may be one that expressions cannot spell
        if (column != 0)
            key.key = rfExprMakeColumnReference(*context.instance.names, column);
        else
            key.key =
                std::const_pointer_cast<RFPropertyExpr>(context.deferProperty(key.key->source, key.key->expected));
    }
    if (RFProperty& condition = table.filtered.condition)
        condition = context.deferProperty(condition->source, condition->expected);
    // Everything deferred above is compiled here in one go. Dependencies and groups come after it
    // because they are built from the finished expressions.
    context.compileDeferred();
    rfInstanceRegisterAllDependencies(context.instance);
    context.instance.totals->rebuildGroups(RFTotals::GroupOrder::keep);
    context.effects.set(RFModifyEffect::regroup);
    context.effects.set(RFModifyEffect::relayout);
    if (context.instance.presentation == RFPresentation::label)
        context.effects.set(RFModifyEffect::labels); // each copy reads the row of its own label
}

// The column that an object shows, be it as a value or as a blob. Null for all others.
int16_t* shownColumn(RFGob& object) {
    // The result points into the object itself, so that followColumns can write a new number
    // through it.
    if (object.kind == RFObjectKind::column)
        return &static_cast<RFColumnGob&>(object).column;
    // rfBlobSourceOf gives a pointer to const. The cast is needed for the same writing by
    // followColumns.
    auto* const blob = const_cast<RFBlobSource*>(rfBlobSourceOf(object));
    return blob ? &blob->column : nullptr;
}

void destroyObjectsOf(RFModifyContext& context, int column) {
    // The objects are gathered first and destroyed after the walk, so that forEachObject does not
    // run over a collection that changes under it.
    std::vector<RFGob*> shown;
    context.instance.report->forEachObject([&](RFGob& object) {
        if (const int16_t* const number = shownColumn(object); number && *number == column)
            shown.push_back(&object);
    });
    for (RFGob* object : shown)
        rfModifyDestroyObject(context, *object);
}

std::vector<RFGob*> withTheirGridColumns(const RFInstance& instance, const std::vector<RFGob*>& heads) {
    // The result begins with the heads and gains the other objects of their grid columns, each
    // once, since the caller destroys what it gets. With head a in a grid column of a and b the
    // result is a, b. The loop walks the heads and not the growing list, so push_back cannot
    // disturb it.
    std::vector<RFGob*> all = heads;
    for (const RFGob* head : heads) {
        for (RFGob* object : instance.layout->objectsOfGridColumn(*head))
            if (std::ranges::find(all, object) == all.end())
                all.push_back(object);
    }
    return all;
}

void destroyBrokenFields(RFModifyContext& context) {
    std::vector<RFGob*> broken;
    context.instance.report->forEachObject([&](RFGob& object) {
        const auto* field = object.kind == RFObjectKind::compute ? static_cast<RFComputeGob*>(&object) : nullptr;
        // A field that is still deferred once recompileExpressions has run could not be compiled
        // against the new columns. Called earlier, this test would also hit fields that merely
        // wait for their turn.
        if (field && (!field->expression || field->expression->deferred))
            broken.push_back(&object);
    });
    for (RFGob* object : broken)
        rfModifyDestroyObject(context, *object);
}

// Work on the rows may have called the host that asks for the change. It relies on the columns that it began with.
bool isAtWork(const RFInstance& instance) {
    // When rows are shared, the work may go on in the report that owns them, so both this report
    // and the owner are asked.
    const RFInstance& owner = instance.columns->owner().instance;
    return instance.columns->rows().isInPass() || instance.textBeingChecked || owner.textBeingChecked ||
           (owner.isRetrieving && owner.report->table->connection.retrieve);
}

// New columns change the items of all rows. Other reports that share the rows lose them. A report that only shares the
// rows of another cannot change its columns.
bool takeRowsForNewColumns(RFInstance& instance) {
    // Both tests come before the peers are dismissed: a refused change leaves the sharing as it
    // was.
    if (isAtWork(instance) || !instance.columns->ownsRows())
        return false;
    rfDismissPeers(instance.columns->rows());
    return true;
}

} // namespace

bool rfModifyCreateColumn(RFModifyContext& context) {
    const RFDataRows dataRows(context.instance);
    RFColumnTable& table = *context.instance.columns;
    // One pair of parentheses will do; a second one around the column has always been accepted.
    size_t start = context.scanner.position();
    // In "((type=long ...))" a second parenthesis follows the first, so the outer one stays
    // consumed and is closed further down. In "(type=long ...)" the scanner goes back to the
    // start, because rfSyntaxParseTableColumn expects to read the opening parenthesis itself.
    context.scanner.expect(ShrTokenClass::open);
    bool isDoubled = context.scanner.peek() == ShrTokenClass::open;
    if (!isDoubled)
        context.scanner.moveTo(start);
    auto column = rfSyntaxParseTableColumn(context);
    if (isDoubled && !context.scanner.expect(ShrTokenClass::close))
        return false;
    // numberOf gives 0 for an unknown name, so any other number means that the name is taken.
    // Columns without a name are not compared.
    if (!column || (!column->name.empty() && table.numberOf(column->name) != 0))
        return false;
    const auto slot = std::ranges::find_if(table.columns, &RFColumnDef::isDeleted);
    // Number 0 stands for no column, so the vector holds one entry more than there are numbers to
    // use. At size 1000 one more column fits and gets number 1000; at size 1001 the table is full
    // unless a deleted entry can be filled.
    const bool isFull = slot == table.columns.end() && table.columns.size() > rftable::kMostColumns;
    // A full table is refused before takeRowsForNewColumns runs, because that call already takes
    // the rows away from other reports.
    if (isFull || !takeRowsForNewColumns(context.instance))
        return false;

    if (slot == table.columns.end())
        table.columns.push_back(std::move(*column));
    else
        *slot = std::move(*column);
    table.columnsChanged();
    rfConvertCalculatedColumns(context.instance);
    // This comes after the column has its place in the table. Its own compute and validation
    // expressions were only deferred while it was parsed and are compiled in here, where they may
    // name any column, the new one included.
    recompileExpressions(context);
    return true;
}

void rfModifyFindColumnObjects(const RFRowframe& report) {
    std::vector<RFColumnDef>& columns = report.instance.columns->columns;
    // The marks of an earlier search are cleared first, since the walk below takes an object that
    // is already set for one it has just met.
    for (RFColumnDef& column : columns) {
        column.object = nullptr;
        column.hasSeveralObjects = false;
    }
    report.forEachObject([&](RFGob& object) {
        // Copies made for labels are left out. Otherwise a column shown once would seem to have
        // several objects.
        if (object.kind != RFObjectKind::column || object.labelOriginal)
            return;
        auto& shown = static_cast<RFColumnGob&>(object);
        RFColumnDef& column = columns[shown.column];
        // The first object found stays the object of the column, and each further one sets the
        // mark. With objects a and b on one column, a leaves the mark false and b turns it true
        // while the column keeps a.
        column.hasSeveralObjects = column.object != nullptr;
        column.object = column.object ? column.object : &shown;
    });
}

bool rfModifyDestroyColumn(RFModifyContext& context) {
    const RFDataRows dataRows(context.instance);
    RFInstance& instance = context.instance;
    RFColumnTable& table = *instance.columns;
    int number = 0;
    if (auto name = context.scanner.next(ShrTokenClass::word))
        number = table.numberOf(*name);
    else if (auto digits = context.scanner.next(ShrTokenClass::columnNumber))
        number = rfColumnNumberIn(table, *digits);
    // An unknown column counts as success, and so does any request in a crosstab. Neither
    // dismisses the reports that share the rows.
    if (number == 0 || instance.presentation == RFPresentation::crosstab)
        return true; // nothing to take away
    if (!takeRowsForNewColumns(instance))
        return false;

    destroyObjectsOf(context, number);
    // The entry is emptied and not erased, so the columns behind it keep their numbers: without
    // column 3, columns 4 and 5 are still 4 and 5. The objects went first because they were found
    // by this number.
    table.columns[number] = {};
    table.columns[number].flags = RFColumnFlag::notFetched;
    table.columnsChanged();
    recompileExpressions(context);
    return true;
}

// Objects follow their columns by name. Gives those whose column is gone.
static std::vector<RFGob*> followColumns(const RFInstance& instance, const RFColumnTable& old) {
    std::vector<RFGob*> orphans;
    instance.report->forEachObject([&](RFGob& object) {
        // The old number leads to a name in the old table, and the name to a number in the new
        // one. An object on column 2 named "city" gets 5 if "city" is now the fifth column, and 0
        // if no column has that name.
        int16_t* const shown = shownColumn(object);
        if (!shown)
            return;
        *shown = int16_t(instance.columns->numberOf(old.columns[*shown].name));
        RFColumnDef& column = instance.columns->columns[*shown];
        auto* value = object.kind == RFObjectKind::column ? static_cast<RFColumnGob*>(&object) : nullptr;
        // A blob object also loses its place when the column of that name is no longer a blob. For
        // a check box the code table is made from its edit settings and takes the place of the
        // values read with the new column.
        if (*shown == 0 || (!value && !column.isBlob()))
            orphans.push_back(&object);
        else if (value && value->editAs<RFCheckBoxSettings>())
            column.values = rfColumnCheckBoxCodeTable(value->edit);
    });
    return orphans;
}

bool rfModifyTable(RFModifyContext& context) {
    const RFDataRows dataRows(context.instance);
    if (!context.scanner.expect(ShrTokenClass::open))
        return false;
    // The whole statement is read into parts of its own before the instance is touched, so a
    // syntax error leaves the present table in use.
    auto parts = rfSyntaxReadTable(context);
    if (!parts || !context.scanner.expect(ShrTokenClass::close))
        return false;

    RFInstance& instance = context.instance;
    if (isAtWork(instance))
        return false;
    // Unlike the creation of a column, this is open to a report that shares its rows: it leaves
    // the sharing instead of being refused.
    instance.report->ShareDataOff();
    // The connection moves on to the new table below. A retrieve with more rows to come would go
    // with it, though it was begun for the old columns.
    instance.report->table->connection.retrieve = nullptr;

    // The old columns live until the end of the function: followColumns needs their names and
    // takeCriteriaFrom their criteria.
    const std::unique_ptr<RFColumnTable> old = std::exchange(instance.columns, std::move(parts->columns));
    const std::vector<RFGob*> orphans = followColumns(instance, *old);
    // This uses the number in each object as an index into the new columns, so followColumns must
    // have set the numbers before.
    rfModifyFindColumnObjects(*instance.report);
    // The transaction, the login and the last database error belong to the report in use and not
    // to the statement, so they outlive the old table.
    parts->table->connection = std::move(instance.report->table->connection);
    instance.report->table = std::move(parts->table);
    for (RFGob* object : withTheirGridColumns(instance, orphans))
        rfModifyDestroyObject(context, *object);
    recompileExpressions(context);
    destroyBrokenFields(context);
    RFQueryMode::of(instance).takeCriteriaFrom(*old);
    rfTableApplyRowSettings(instance);
    rfInstanceRowsChanged(instance, {RFRowsChange::replaced});
    context.effects.set(RFModifyEffect::gridRebuild);
    return true;
}
