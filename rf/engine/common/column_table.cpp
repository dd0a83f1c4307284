/*
 * Ties the column definitions of a report to a row store that several reports can share. show
 * points the three buffers at the store, columnsChanged and syncColumns pass the column types on
 * to it, and makeItem turns values into items of those types.
 */
#include "rf/engine/common/column_table.h"

#include "runtime/text/text.h"

RFColumnTable::RFColumnTable(RFInstance& instance)
    : primary(*this, RFBufferKind::primary), deleted(*this, RFBufferKind::deleted),
      filtered(*this, RFBufferKind::filtered), instance(instance) {
    // The header takes place 0, so that real columns count from 1 here and in the store's types.
    RFColumnDef header;
    header.type = RFValueType::rowHeader;
    columns.push_back(std::move(header));
    show(std::make_shared<RFRowStore>(), 0);
}

RFColumnTable::~RFColumnTable() = default;

void RFColumnTable::show(std::shared_ptr<RFRowStore> rows, int reportIndex) {
    m_rows = std::move(rows);
    m_reportIndex = reportIndex;
    // The buffers keep plain pointers into the store, so all three must be moved whenever m_rows
    // changes.
    for (RFDataBuffer* buffer :
         {&primary, static_cast<RFDataBuffer*>(&deleted), static_cast<RFDataBuffer*>(&filtered)}) {
        buffer->m_store = m_rows.get();
        buffer->m_rows = &m_rows->rows(buffer->m_kind);
    }
}

// Returns 0, the header's place, when no column that still exists has this name.
int RFColumnTable::numberOf(std::u16string_view name) const {
    for (int number = 1; number < count(); number++) {
        if (!columns[number].isDeleted() && ShrEqualsIgnoringCase(columns[number].name, name))
            return number;
    }
    return 0;
}

RFDataBuffer& RFColumnTable::buffer(RFBufferKind kind) {
    switch (kind) {
    case RFBufferKind::deleted:
        return deleted;
    case RFBufferKind::filtered:
        return filtered;
    default:
        return primary;
    }
}

void RFColumnTable::columnsChanged() {
    std::vector<RFValueType> types;
    for (const RFColumnDef& column : columns)
        types.push_back(column.type);
    m_rows->setColumns(std::move(types));
}

void RFColumnTable::syncColumns() {
    // An empty store takes the types anew each time, as a type may change while the count stays
    // the same.
    if (m_rows->isEmpty() || m_rows->columns().size() != columns.size())
        columnsChanged();
}

RFItem RFColumnTable::makeItem(int column, const RFValueView& value) {
    RFValueType type = m_rows->columns()[column];
    if (value.type == type || value.isNull())
        return m_rows->makeItem(value);
    std::optional<RFValue> converted = RFValue(value).convertedTo(type);
    // A value that cannot be converted becomes a null item.
    return converted ? m_rows->makeItem(*converted) : RFItem();
}
