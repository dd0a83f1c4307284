// The columns and keys of a database's tables and views. Each is read from the catalogue only once.
#pragma once

#include "rf/gen/pages/values/relation.h"
#include "runtime/database/dialects/sql_writer.h"

#include <map>

class RFCatalogue {
public:
    explicit RFCatalogue(CVTransaction& transaction) : m_transaction(transaction) {}

    // `name` is as written in the select. The result is valid as long as this object.
    const RFRelation& relationOf(std::u16string_view name);
    const ShrSqlDialect& dialect() const { return m_transaction.connection->writer().dialect(); }
    bool givesSets(std::u16string_view function); // several values, and a line for each

private:
    RFRelation read(std::u16string_view name);
    std::vector<std::u16string> looseColumns(std::u16string_view table);
    RFRelation readView(std::u16string_view name, std::u16string_view text,
                        const std::vector<ShrDbHeldColumn>& columns);

    CVTransaction& m_transaction;
    std::map<std::u16string, RFRelation, std::less<>> m_relations;
    std::map<std::u16string, bool, std::less<>> m_functions;
    int m_depth = 0; // of nested views
};
