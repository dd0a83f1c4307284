// What the tables and views of a database give. Each is asked for once.
#pragma once

#include "rf/gen/pages/values/relation.h"

#include <map>

class RFCatalogue {
public:
    explicit RFCatalogue(CVTransaction& transaction) : m_transaction(transaction) {}

    // By its name as a select writes it. It stays as long as the catalogue.
    const RFRelation& relationOf(std::u16string_view name);

private:
    RFRelation read(std::u16string_view name);
    RFRelation readView(std::u16string_view name, std::u16string_view text,
                        const std::vector<ShrDbHeldColumn>& columns);

    CVTransaction& m_transaction;
    std::map<std::u16string, RFRelation, std::less<>> m_relations;
    int m_depth = 0; // of views within views
};
