#include "rf/json/export.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/store/given_item.h"
#include "rf/json/format.h"
#include "rf/storage/report_file.h"

#include <set>

namespace {

// Some columns of a table, ready to be written for any number of rows.
class Columns {
public:
    Columns(const RFColumnTable& table, int first = 1, int last = -1)
        : m_table(table), m_first(std::max(first, 1)),
          m_end(last > 0 && last < table.count() ? last + 1 : table.count()) {
        std::set<std::u16string> selectedNames;
        for (int number = m_first; number < m_end; ++number) {
            const std::u16string_view name = rfJsonColumnName(table.columns[size_t(number)]);
            if (name.empty())
                continue;
            const std::u16string& selected = table.columns[size_t(number)].databaseAlias;
            const bool isFree = !selected.empty() && selectedNames.insert(selected).second;
            m_cells.push_back({number, keyOf(name), keyOf(isFree ? std::u16string_view(selected) : name)});
        }
    }

    bool hasCells() const { return !m_cells.empty(); }

    void writeMetaColumns(CJsonSaxGenerator& out) const {
        out.StartArray();
        for (int number = m_first; number < m_end; ++number) {
            const RFColumnDef& column = m_table.columns[size_t(number)];
            out.StartObject();
            out.writeMember(u"name", rfJsonColumnName(column));
            out.writeMember(u"index", number - 1);
            out.writeMember(u"datatype", rfJsonTypeName(column.type));
            out.writeMember(u"nullable", !(column.object && rfColumnIsRequired(*column.object, column.values)));
            out.EndObject();
        }
        out.EndArray();
    }

    void writePlainRow(CJsonSaxGenerator& out, const RFDataBuffer& buffer, int index) const {
        out.StartObject();
        for (const Cell& cell : m_cells) {
            out.WriteRaw(cell.plainKey);
            out.WriteValue(buffer.item(index, cell.column));
        }
        out.EndObject();
    }

    void writeStatusRow(CJsonSaxGenerator& out, const RFDataBuffer& buffer, int index) const {
        const RFRow& row = buffer.row(index);
        out.StartObject();
        out.writeMember(u"row-status", int(row.status()));
        out.WriteKey(u"columns");
        out.StartObject();
        for (const Cell& cell : m_cells) {
            const RFValueView value = buffer.item(index, cell.column);
            const bool hasOriginal = row.hasOriginal(cell.column);
            out.WriteRaw(cell.key);
            out.StartArray();
            out.WriteValue(value);
            const bool isGiven = row.isModified() && !value.isNull(); // or emptied, which the database must not fill in
            if (row.isNew() ? isGiven || rfIsEmptied(row, cell.column) : hasOriginal) {
                out.WriteInt(1);
                out.WriteValue(hasOriginal ? buffer.item(index, cell.column, true) : RFValueView());
            }
            out.EndArray();
        }
        out.EndObject();
        out.EndObject();
    }

private:
    struct Cell {
        int column;
        std::u16string key;
        std::u16string plainKey; // that others know: as the user's select has it
    };
    static std::u16string keyOf(std::u16string_view name) {
        CJsonSaxGenerator key;
        key.WriteKey(name);
        return key.GetText();
    }

    const RFColumnTable& m_table;
    const int m_first, m_end;
    std::vector<Cell> m_cells;
};

// Rows of one buffer, counted from 0.
struct Rows {
    const RFDataBuffer& buffer;
    int first = 0, end = buffer.rowCount();
    bool onlyChanged = false;

    // The first one from there on that is exported, or the end.
    int from(int index) const {
        if (onlyChanged && buffer.GetKind() != RFBufferKind::deleted)
            while (index < end && !buffer.row(index).isModified())
                ++index;
        return index;
    }
};

struct Child {
    std::u16string name;
    RFInstance& instance;
};

// Gives how many.
int writePlainRows(CJsonSaxGenerator& out, const Columns& columns, const Rows& rows) {
    int count = 0;
    for (int row = rows.from(rows.first); row < rows.end && columns.hasCells(); row = rows.from(row + 1), ++count) {
        RFDataWork::stopIfGivenUp();
        columns.writePlainRow(out, rows.buffer, row);
    }
    return count;
}

int writeChildRows(CJsonSaxGenerator& out, const Child& child) {
    const RFDataRows dataRows(child.instance);
    return writePlainRows(out, Columns(*child.instance.columns), {child.instance.columns->primary});
}

void writeStatusRows(CJsonSaxGenerator& out, const Columns& columns, const Rows& rows) {
    const int first = rows.from(rows.first);
    if (first >= rows.end || !columns.hasCells())
        return;
    out.WriteKey(rfJsonBufferKey(rows.buffer.GetKind()));
    out.StartArray();
    for (int row = first; row < rows.end; row = rows.from(row + 1)) {
        RFDataWork::stopIfGivenUp();
        columns.writeStatusRow(out, rows.buffer, row);
    }
    out.EndArray();
}

// That of its entry in a library, which report files keep.
std::u16string_view dataObjectName(const RFInstance& instance) {
    const auto* origin = instance.states.find<RFReportFileRecord>();
    return origin ? std::u16string_view(origin->name) : u"";
}

struct Document {
    const RFInstance& instance;
    Columns columns;
    std::vector<Rows> parts;
    std::vector<Child> children;

    void write(CJsonSaxGenerator& out, RFJsonForm form) const {
        form == RFJsonForm::plain ? writePlain(out) : writeWithHeader(out);
    }

    void writePlain(CJsonSaxGenerator& out) const {
        int64_t count = 0;
        out.StartArray();
        for (const Rows& rows : parts)
            count += writePlainRows(out, columns, rows);
        for (const Child& child : children)
            count += writeChildRows(out, child);
        out.EndArray();
        if (count == 0)
            out.Reset();
    }

    void writeWithHeader(CJsonSaxGenerator& out) const {
        out.StartObject();
        out.writeMember(u"identity", kJsonDataObjectIdentity);
        out.writeMember(u"version", 1);
        out.writeMember(u"platform", u"Corvane");
        out.writeMember(u"mapping-method", 0);
        out.WriteKey(u"dataobject");
        out.StartObject();
        out.writeMember(u"name", dataObjectName(instance));
        out.WriteKey(u"meta-columns");
        columns.writeMetaColumns(out);
        for (const Rows& rows : parts)
            writeStatusRows(out, columns, rows);
        if (!children.empty())
            writeChildren(out);
        out.EndObject();
        out.EndObject();
    }

    void writeChildren(CJsonSaxGenerator& out) const {
        out.WriteKey(u"rfchilds");
        out.StartObject();
        for (const Child& child : children) {
            out.WriteKey(child.name);
            out.StartArray();
            writeChildRows(out, child);
            out.EndArray();
        }
        out.EndObject();
    }
};

std::vector<Child> findChildren(RFInstance& instance) {
    std::vector<Child> children;
    for (int number = 1; number < instance.columns->count(); ++number) {
        std::u16string name(rfJsonColumnName(instance.columns->columns[size_t(number)]));
        RFInstance* const found = name.empty() ? nullptr : rfJsonChild(instance, name);
        if (found && std::ranges::none_of(children, [&](const Child& child) { return &child.instance == found; }))
            children.push_back({std::move(name), *found});
    }
    for (const Child& child : children)
        child.instance.stopIfEnded();
    return children;
}

} // namespace

void rfJsonRowExportRow(CJsonSaxGenerator& out, RFInstance& instance, int row, int bufferNumber) {
    const RFDataRows dataRows(instance);
    if (const RFDataBuffer* buffer = instance.columns->buffer(bufferNumber); buffer && buffer->isRowNumber(row))
        writePlainRows(out, Columns(*instance.columns), {*buffer, row - 1, row});
}

void rfJsonRowExportRange(CJsonSaxGenerator& out, RFInstance& instance, const RFJsonExportRange& range,
                          RFJsonForm form) {
    const RFDataRows dataRows(instance);
    if (!rfRetrieveRemainingRows(instance))
        return;
    const RFColumnTable& table = *instance.columns;
    const RFDataBuffer* buffer = table.buffer(range.buffer);
    if (!buffer || range.firstRow > buffer->rowCount() || range.firstColumn >= table.count() ||
        !rfJsonIsOrdered(range.firstRow, range.lastRow) || !rfJsonIsOrdered(range.firstColumn, range.lastColumn))
        return;
    const int end = buffer->isRowNumber(range.lastRow) ? range.lastRow : buffer->rowCount();
    const Rows rows{*buffer, std::max(range.firstRow, 1) - 1, end, range.onlyChanged};
    Document{instance, Columns(table, range.firstColumn, range.lastColumn), {rows}}.write(out, form);
}

void rfJsonRowExportRangeWithChildren(CJsonSaxGenerator& out, RFInstance& instance, const RFJsonExportBuffers& wanted,
                                      RFJsonForm form) {
    std::vector<Child> children = wanted.children ? findChildren(instance) : std::vector<Child>();
    const RFDataRows dataRows(instance);
    if (!rfRetrieveRemainingRows(instance))
        return;
    const bool isWanted[] = {wanted.primary, wanted.deleted, wanted.filtered};
    Document document{instance, Columns(*instance.columns), {}, std::move(children)};
    for (const RFBufferKind kind : kJsonBuffers)
        if (isWanted[size_t(kind)])
            document.parts.push_back({.buffer = instance.columns->buffer(kind), .onlyChanged = wanted.onlyChanged});
    document.write(out, form);
}
