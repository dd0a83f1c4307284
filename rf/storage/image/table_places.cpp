// The table of a definition in an image: its columns, source, ways to update, order, filter and stored rows.
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/nested/definition_rows.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/store/row_identity.h"
#include "rf/storage/image/places.h"
#include "rf/storage/stored_value.h"
#include "runtime/text/text.h"
#include "runtime/value/decimal_places.h"

namespace {

// The columns follow in the same record, so neither can grow. Free are 108 to 127 of the table, and 0 to 7 of a column.
constexpr size_t kTableSize = 132, kColumnSize = 60;
constexpr std::u16string_view kUpdatedByMethods = u"Stored Procedure";

template <typename Value>
bool isAmong(Value value, std::initializer_list<Value> allowed) {
    return std::ranges::find(allowed, value) != allowed.end();
}

// Saves a text as an expression that is not compiled.
void saveUncompiled(RFImageRecord record, const std::u16string& text) {
    RFPropertyExpr root(RFExprKind::any);
    root.source = text;
    root.deferred = true;
    record.derived(0, record.writer->addExpression(&root));
}

// Expressions that may name any column are compiled when the table is complete.
void laterExpression(RFImageRecord record, RFProperty& property, RFExprKind kind) {
    if (record.isLoading())
        property = record.reader->context.deferProperty(record.reader->source(record.read<uint32_t>(0)), kind);
    else
        record.expression(0, property);
}

void columnPlaces(RFImageRecord record, RFColumnDef& column, int number) {
    // The entry is known only if the object has been saved already, so the bands must come first.
    // Loading does not read this reference here.
    if (record.writer && column.object)
        record.derived(8, record.writer->objects[column.object]);
    record.texts(12, column.name, column.databaseName, column.databaseAlias);
    laterExpression(record.at(24), column.compute, RFExprKind::any);
    record.texts(28, column.initial, column.values);
    laterExpression(record.at(36), column.validation, RFExprKind::boolean);
    laterExpression(record.at(40), column.validationMessage, RFExprKind::text);
    record.derived(44, int32_t(number));
    record.int32(48, column.length);
    // The type is read before the scale, as only decimals have one; for the other types byte 55 is
    // not touched.
    record.int8(54, column.type);
    if (column.type == RFValueType::decimal)
        record.int8(55, column.scale);
    record.int16(56, column.flags);
    const bool isKnown = rfIsText(column.type) || rfIsNumeric(column.type) || rfIsDateTime(column.type) ||
                         column.isBlob() || column.isDeleted();
    // Checked both ways. A length may be at most 2147483648, which still fits the 32-bit field as
    // a bit pattern, and a string column must have one above 0.
    record.require(isKnown && column.scale <= kMostDecimalPlaces && column.length <= uint32_t(INT32_MAX) + 1 &&
                   (column.type != RFValueType::string || column.length > 0));
}

void columns(RFImageRecord record, RFColumnTable& table) {
    constexpr int32_t kRowHeaderLength = 34;
    // The count includes column 0, which stands for the row header, and when loading it also sizes
    // the vector. With 4 columns the record must have at least 132 + 4 * 60 = 372 bytes.
    record.count(88, table.columns, kTableSize, kColumnSize);
    if (!record.require(table.count() >= 1))
        return;
    record.derived(92, int16_t(std::ranges::count_if(table.columns, &RFColumnDef::isBlob)));
    // Column 0 has just these three fields, at the offsets 48, 54 and 56 that columnPlaces uses
    // for the others, so the loop below starts at 1. Only the flags are read back.
    record.derived(kTableSize + 48, kRowHeaderLength);
    record.derived(kTableSize + 54, RFValueType::rowHeader);
    record.int16(kTableSize + 56, table.columns.front().flags);
    for (int number = 1; number < table.count(); ++number)
        columnPlaces(record.at(kTableSize + size_t(number) * kColumnSize), table.columns[size_t(number)], number);
}

void saveKeyColumns(RFImageRecord holder, const RFColumnTable& table) {
    std::vector<int16_t> keys;
    for (int number = 1; number < table.count(); ++number)
        if (table.columns[size_t(number)].flags.has(RFColumnFlag::key))
            keys.push_back(int16_t(number));
    // The record is written even without keys, then as 2 bytes with a count of 0; with the keys 1
    // and 3 it has 6. Loading gets the keys from the flags of the columns instead.
    holder.part(12, 2 + 2 * keys.size(), [&](RFImageRecord record) {
        record.count(0, keys, 2, 2);
        for (size_t index = 0; index < keys.size(); ++index)
            record.int16(2 + 2 * index, keys[index]);
    });
}

// A select or procedure has a mark where it names an argument; a list has the names, with their colons.
constexpr char16_t kReferenceMark = 1;

void saveReferences(RFImageRecord holder, RFTable& table) {
    // The names follow in the order of the references, which namedSource relies on when it matches
    // them with the marks.
    holder.list(4, table.references, 12, [&](RFImageRecord record, RFArgumentRef& reference) {
        std::u16string name = table.source.substr(reference.position, reference.length);
        record.text(0, name);
        record.int16(8, reference.argument);
    });
}

std::u16string markedSource(const RFTable& table) {
    std::u16string text = table.source;
    // Goes from the last reference to the first, since a replacement moves the text behind it; the
    // references must be sorted by position. In "a=:x and b=:yy" the names lie at 2 and 11; if
    // ":x" went first, ":yy" would move to 10.
    for (auto reference = table.references.rbegin(); reference != table.references.rend(); ++reference)
        text.replace(reference->position, reference->length, 1, kReferenceMark);
    return text;
}

// Puts the names of the arguments back into the source, in the place of the marks. Further marks are ordinary
// characters.
std::u16string namedSource(RFImageRecord holder, const std::u16string& marked) {
    std::vector<std::u16string> names;
    holder.list(4, names, 12, [](RFImageRecord record, std::u16string& name) { record.text(0, name); });
    std::u16string text;
    auto name = names.begin();
    for (const char16_t c : marked) {
        if (c == kReferenceMark && name != names.end())
            text += *name++;
        else
            text += c;
    }
    return text;
}

void argument(RFImageRecord record, RFRetrieveArgument& argument) {
    using enum RFValueType;
    record.texts(0, argument.name, argument.extra);
    record.int16s(8, argument.type, argument.isList);
    record.require(isAmong(argument.type, {string, number, decimal, datetime, date, time}));
}

void webService(RFImageRecord holder, size_t offset, RFWebServiceDef& service) {
    holder.part(offset, 40, [&](RFImageRecord record) {
        record.texts(0, service.assembly, service.nameSpace, service.className, service.method,
                     service.methodDefinition);
        record.texts(24, service.structureName, service.inputParameters, service.location);
        record.int32(36, service.resultSetParameter);
    });
}

void methodArgument(RFImageRecord record, RFMethodArgument& argument) {
    using Kind = RFMethodArgumentKind;
    record.int8(0, argument.kind);
    record.int8(1, argument.direction);
    // The column number is only written. After loading, tieLoadedTable has the columns of the
    // method arguments resolved again, when the table and its methods are complete.
    record.derived(2, int16_t(argument.column));
    record.int16(4, argument.version);
    record.texts(8, argument.valueName, argument.name);
    laterExpression(record.at(16), argument.expression, RFExprKind::any);
    record.require(isAmong(argument.kind, {Kind::none, Kind::column, Kind::compute, Kind::expression, Kind::unused}) &&
                   argument.direction >= RFMethodDirection::in && argument.direction <= RFMethodDirection::inOut);
}

void method(RFImageRecord block, RFUpdateMethod& method) {
    block.part(0, method.isDefined ? 12 : 0, [&](RFImageRecord record) {
        // While loading, the places run only if there is a record, so reaching this line means
        // that the method exists. While saving it is true already.
        method.isDefined = true;
        record.int16(0, method.kind);
        if (method.kind == RFMethodKind::webService)
            webService(record, 4, method.webService);
        else if (method.kind == RFMethodKind::procedure)
            record.text(4, method.procedure);
        else
            record.require(method.kind == RFMethodKind::sql);
        // A method with an empty argument list differs from one without a list: the first gets a
        // record of 4 bytes with a count of 0, the second none. Three arguments take 4 + 3 * 20 =
        // 64.
        record.part(8, method.hasArguments ? 4 + 20 * method.arguments.size() : 0, [&](RFImageRecord list) {
            method.hasArguments = true;
            list.count(0, method.arguments, 4, 20);
            for (size_t index = 0; index < method.arguments.size(); ++index)
                methodArgument(list.at(4 + 20 * index), method.arguments[index]);
        });
    });
}

void updates(RFImageRecord record, RFTable& table) {
    const bool hasMethods =
        table.deleteMethod.isDefined || table.insertMethod.isDefined || table.updateMethod.isDefined;
    std::u16string standIn(kUpdatedByMethods);
    // An empty name is saved as kUpdatedByMethods when at least one method is defined, and is not
    // saved at all otherwise.
    record.text(16, hasMethods && table.updateTable.empty() ? standIn : table.updateTable);
    record.part(20, hasMethods ? 12 : 0, [&](RFImageRecord block) {
        method(block.at(0), table.deleteMethod);
        method(block.at(4), table.insertMethod);
        method(block.at(8), table.updateMethod);
    });
    record.int16(94, table.updateWhere);
    record.require(table.updateWhere >= 0 && table.updateWhere <= int16_t(RFRowIdentity::Compared::last));
}

void filter(RFImageRecord holder, RFTable& table, RFProperty& condition) {
    holder.part(100, table.filter.empty() ? 0 : 4, [&](RFImageRecord record) {
        // Loading takes just the text. Saving stores the compiled condition only when it was made
        // from the current filter text; if the two differ, the text goes in uncompiled, so that
        // the image does not hold the condition of another filter.
        if (record.isLoading())
            table.filter = record.reader->source(record.read<uint32_t>(0));
        else if (condition && condition->source == table.filter)
            record.expression(0, condition);
        else
            saveUncompiled(record, table.filter);
    });
}

void source(RFImageRecord record, RFTable& table) {
    record.int8(128, table.kind);
    record.require(table.kind >= RFTableKind::none && table.kind <= RFTableKind::webService);
    if (table.kind == RFTableKind::select || table.kind == RFTableKind::procedure) {
        // Saving works on a marked copy and leaves table.source alone. Loading puts the names back
        // before setSource sees the text, and a source that it refuses fails the load.
        std::u16string text = record.isLoading() ? std::u16string() : markedSource(table);
        record.text(44, text);
        if (record.isLoading())
            record.require(table.setSource(table.kind, namedSource(record, text)));
    }
    record.text(48, table.language);
    if (table.kind == RFTableKind::webService)
        webService(record, 104, table.webService);
}

void saveItem(RFImageRecord record, const RFValueView& value) {
    // A null writes nothing, so the slot stays without an entry, and loadItem then leaves the item
    // as NewRow made it.
    if (!value.isNull())
        record.derived(0, rfIsText(value.type) ? record.writer->addText(value.text)
                                               : record.writer->addBytes(rfStoredBytes(value)));
}

void loadItem(RFImageRecord record, RFColumnTable& table, int row, int column) {
    RFImageReader& reader = *record.reader;
    const RFColumnDef& definition = table.columns[size_t(column)];
    const auto entry = record.read<uint32_t>(0);
    if (!reader.has(entry) || definition.isBlob() || definition.isDeleted() || definition.compute)
        return;
    if (rfIsText(definition.type))
        return table.primary.SetItem(row, column, RFValueView::ofText(reader.text(entry), definition.type));
    // The stored bytes of an item do not pass through RFImageRecord, so its swapping of numbers
    // does not reach them, and the byte order has to be handed to the reader of values.
    RFStoredValueReader values({.isSwapped = reader.isSwapped});
    const auto value = values.read(reader.open(entry, RFImageReader::Use::shared), definition.type);
    if (record.require(value.has_value()))
        table.primary.SetItem(row, column, *value);
}

void saveRows(RFImageRecord record, const RFInstance& instance) {
    const RFDataRows dataRows(instance);
    const RFDefinitionRows rows(instance);
    const int columns = instance.columns->count();
    record.derived(72, uint32_t(rows.count()));
    // Without rows the size is 0 and no list is saved. Within a row, the slot at 0 belongs to
    // column 0 and is not written: column 3 lies at 12.
    record.part(76, 4 * size_t(rows.count()), [&](RFImageRecord list) {
        for (int row = 0; row < rows.count(); ++row)
            list.part(4 * size_t(row), 4 * size_t(columns), [&](RFImageRecord items) {
                for (int column = 1; column < columns; ++column)
                    saveItem(items.at(4 * size_t(column)), rows.item(row, column));
            });
    });
}

void loadRows(RFImageRecord record, RFColumnTable& table) {
    const auto count = record.read<uint32_t>(72);
    const size_t size = 4 * table.columns.size();
    table.rows().setOfDefinition();
    record.part(76, 4 * size_t(count), [&](RFImageRecord list) {
        // Each earlier round must have added its row. If the record of row 2 is absent, no row is
        // added, and round 3 fails because rowCount is still 2. A count that is far too high thus
        // ends the loop early.
        for (int row = 0; uint32_t(row) < count && list.require(row == table.primary.rowCount()); ++row)
            list.part(4 * size_t(row), size, [&](RFImageRecord items) {
                // A record with fewer slots than the table has columns fails the load before a row
                // is added for it.
                if (!items.require(items.loadedSize() >= size))
                    return;
                table.primary.NewRow();
                for (int column = 1; column < table.count(); ++column)
                    loadItem(items.at(4 * size_t(column)), table, row, column);
            });
    });
}

void tieLoadedTable(RFTable& table, RFColumnTable& columns) {
    // Needs the columns, arguments and methods to be loaded, because it copies the arguments and
    // resolves those of the methods against the columns.
    for (const RFRetrieveArgument& argument : table.arguments)
        columns.arguments.push_back({argument.name, argument.type, argument.isList, {}});
    for (RFUpdateMethod* method : {&table.deleteMethod, &table.insertMethod, &table.updateMethod})
        rfTableResolveMethodArgColumns(columns, method->arguments);
}

std::u16string loadSortList(RFImageRecord holder) {
    constexpr uint16_t kUncompiledRoot = 247;
    const RFColumnTable& table = *holder.instance().columns;
    std::vector<RFSortKey> keys;
    std::u16string text;
    holder.list(0, keys, 8, [&](RFImageRecord record, RFSortKey& key) {
        const auto entry = record.read<uint32_t>(0);
        const std::u16string source = record.reader->source(entry);
        // A source that is not a plain name but does name a column is written as its number, "#3"
        // for the third; a result of 0 keeps the source as it is. The columns must be loaded by
        // now.
        const int column = rfIsPlainName(source) ? 0 : table.numberOf(source);
        text += (text.empty() ? u"" : u", ") + (column == 0 ? source : u"#" + ShrIntegerText(column));
        record.int8(4, key.isDescending);
        record.int8(5, key.isBinary);
        // A key that is not compiled holds a whole sort text, as rfImageSortList saved it, so no
        // direction may be appended. The others get one: "#3" descending and a binary ascending
        // "name" give "#3 D, name S".
        if (RFImageRecord(*record.reader, entry, RFImageReader::Use::expression).read<uint16_t>(0) != kUncompiledRoot)
            text += key.isBinary ? (key.isDescending ? u" DS" : u" S") : (key.isDescending ? u" D" : u" A");
    });
    return text;
}

} // namespace

// A sort text without valid keys is stored as a single key that is not compiled.
void rfImageSortList(RFImageRecord holder, std::u16string& text, const std::vector<RFSortKey>& compiled) {
    if (holder.isLoading()) {
        text = loadSortList(holder);
        return;
    }
    std::vector<RFSortKey> keys = rfSoundSortKeys(compiled);
    if (keys.empty() && !text.empty())
        keys.emplace_back();
    holder.list(0, keys, 8, [&](RFImageRecord record, RFSortKey& key) {
        if (!key.key)
            return saveUncompiled(record, text);
        record.derived(0, record.writer->addRoot(*key.key));
        record.int8(4, key.isDescending);
        record.int8(5, key.isBinary);
    });
}

void rfImageTotals(RFImageRecord holder, int range, bool withValues) {
    // While loading, the lists stay empty, so the function returns below and the stored totals are
    // not looked at. Saving works on a copy of the aggregates.
    RFAggregateLists lists = holder.writer ? holder.instance().columns->aggregates : RFAggregateLists();
    RFAggregateLists::List& totals = lists.of(range);
    if (totals.empty())
        return;
    holder.list(0, totals, 4, [](RFImageRecord slot, const std::shared_ptr<RFAggregate>& total) {
        slot.derived(0, total ? slot.writer->addTotal(*total) : 0);
    });
    // The second list gets a count and a slot for each total, but the places write nothing into
    // the slots.
    if (withValues)
        holder.list(4, totals, 4, [](RFImageRecord, const std::shared_ptr<RFAggregate>&) {});
}

void rfImageTable(RFImageRecord holder, RFRowframe& report) {
    RFInstance& instance = report.instance;
    // Matters only for saving: without columns the size is 0 and no table is saved. With columns,
    // report.table must exist too, as it is dereferenced below.
    const size_t size = instance.columns ? kTableSize + kColumnSize * instance.columns->columns.size() : 0;
    holder.sharedPart(0, size, [&](RFImageRecord record) {
        // The columns are loaded before the rest because the sort list looks up column numbers in
        // them. Saving handles them after the filter instead: the offsets are the same either way,
        // but the entries are numbered in the order of the lines.
        if (record.isLoading()) {
            instance.columns = std::make_unique<RFColumnTable>(instance);
            report.table = std::make_unique<RFTable>(instance);
            columns(record, *instance.columns);
            if (!record.reader->isSound)
                return;
        }
        RFTable& table = *report.table;
        rfImageSortList(record, table.sort, instance.columns->sortKeys);
        if (record.writer)
            saveReferences(record, table);
        record.list(8, table.arguments, 12, argument);
        if (record.writer)
            saveKeyColumns(record, *instance.columns);
        updates(record, table);
        record.int16(24, table.isStoredOnDisk);
        record.bits32(96, {{0x40000000, &table.updatesKeyInPlace}, {0x08000000, &table.retrievesAsNeeded}});
        rfImageTotals(record.at(52), kOverAllRows);
        filter(record, table, instance.columns->filtered.condition);
        if (record.writer)
            columns(record, *instance.columns);
        source(record, table);
        record.texts(60, table.sortSequence, report.settings.oleClientClass, report.settings.oleClientName);
        record.list(80, table.crosstabData, 4, [](RFImageRecord slot, std::u16string& text) { slot.text(0, text); });
        if (record.isLoading())
            tieLoadedTable(table, *instance.columns);
        if (record.isLoading())
            loadRows(record, *instance.columns);
        else
            saveRows(record, instance);
    });
}
