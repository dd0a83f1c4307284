#include "rf/engine/rows/store/row_identity.h"

#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "runtime/text/text.h"

bool rfIsWritable(const RFColumnDef& column) {
    return column.isFetched() && column.type != RFValueType::timestamp;
}

bool rfIsKey(const RFColumnDef& column) {
    return column.flags.has(RFColumnFlag::key) && rfIsWritable(column);
}

RFRowIdentity::RFRowIdentity(const RFColumnTable& table) : m_table(table) {
    const RFTable* const definition = table.instance.rowframe ? table.instance.rowframe->table.get() : nullptr;
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[size_t(number)];
        if (rfIsKey(column))
            keys.push_back(number);
        if (!definition || !column.isFetched() || column.type != RFValueType::timestamp)
            continue;
        // The first one, unless a later one names the table that is updated.
        const size_t dot = column.databaseName.find(u'.');
        if (version == 0 || (dot != column.databaseName.npos &&
                             ShrEqualsIgnoringCase(column.databaseName.substr(0, dot), definition->updateTable)))
            version = number;
    }
    if (version != 0) // without it, the values say as much
        m_compared = Compared::updatable;
    else if (definition)
        m_compared = definition->updateWhere == 1   ? Compared::updatable
                     : definition->updateWhere == 2 ? Compared::changed
                                                    : Compared::none;
}

bool RFRowIdentity::isFoundBy(const RFRow& row, int number) const {
    const RFColumnDef& column = m_table.columns[size_t(number)];
    if (rfIsKey(column) || !rfIsWritable(column))
        return rfIsKey(column);
    if (column.flags.has(RFColumnFlag::notInWhere) || knowsVersion(row))
        return false;
    return m_compared == Compared::updatable ? column.flags.has(RFColumnFlag::updatable)
                                             : m_compared == Compared::changed && row.hasOriginal(number);
}

std::vector<std::vector<int>> RFRowIdentity::comparedColumns() const {
    if (version != 0)
        return {{version}};
    std::vector<std::vector<int>> lists;
    for (int number = 1; number < m_table.count(); ++number) {
        const RFColumnDef& column = m_table.columns[size_t(number)];
        if (!comparesValues() || !rfIsWritable(column) || rfIsKey(column) ||
            column.flags.has(RFColumnFlag::notInWhere) ||
            (m_compared == Compared::updatable && !column.flags.has(RFColumnFlag::updatable)))
            continue;
        if (m_compared == Compared::changed || lists.empty())
            lists.emplace_back();
        lists.back().push_back(number);
    }
    return lists;
}
