// What a record of a document has for the columns of a table.
//
//     <order><no>7</no>                                       has no;   gives order_no to what is inside
//         <customer><id>5</id><name>Ann</name></customer>             customer_id, customer_name
//         <address><city>Ulm</city></address>                         city
//         <item><sku>A1</sku></item><item><sku>B2</sku></item>        nothing: there are several
//
// It has its own fields and those of its parts, such as the address. The customer is another thing, as its id says:
// what is said of it has to be called "customer name". What is said around a record holds for it as well, but for an
// id, a name and an amount. The nearest field counts, and of two that are as near none.
#pragma once

#include "rf/output/import/named/documents/path_names.h"

#include <map>
#include <optional>
#include <set>

struct RFOffer {
    std::vector<uint32_t> fields; // of which a record has one, or the same value in all
    int distance;
    bool isCalled;         // the column's name has that of the group as well
    bool isShared = false; // with other records
    bool isOpen = false;   // other fields are as near

    static constexpr int kAround = 1 << 10; // the distance of what is said around the record
    bool isInside() const { return distance < kAround; }
};

class RFOffers {
public:
    RFOffers(const RFFilePaths& paths, const RFNamedRows::Columns& columns);

    using ByColumn = std::map<int, RFOffer>;
    ByColumn to(uint32_t record) const;

    // What an element is
    bool isField(uint32_t path) const { return m_isField[path]; } // it has a value
    bool isMark(uint32_t path) const { return m_isMark[path]; }   // it stands in a text
    bool isThing(uint32_t path) const { return m_isThing[path]; } // of its own, unlike an address
    bool isIdentity(uint32_t field) const;                        // which tells one thing from another
    bool isOfList(uint32_t path) const { return isOwnGroup(path) || names.isOfList(path); }
    bool holdsOwnGroups(uint32_t path) const;
    bool holdsRecord(uint32_t group) const;
    bool holdsSide(uint32_t group) const; // "debit" or "credit"

    const RFPathNames names;
    const bool hasTables; // the document is a database's

private:
    std::optional<RFOffer> offer(uint32_t field, int column, bool isCalled, uint32_t record) const;
    bool goesDown(uint32_t field, int column, uint32_t group) const;
    void take(ByColumn& offers, int column, const RFOffer& offer) const;
    bool isOneOf(uint32_t field, uint32_t other, int column) const;
    bool isOwnGroup(uint32_t path) const { return m_paths[path].name.starts_with(m_paths[0].name + u"_group"); }
    bool holdsValue(uint32_t path) const;
    bool isSaidAround(uint32_t field, uint32_t group) const;

    const RFFilePaths& m_all;
    const std::vector<RFFilePath>& m_paths = m_all.all;
    const RFNamedRows::Columns& m_columns;
    std::vector<bool> m_isField, m_isMark, m_isThing; // by path
    std::vector<uint32_t> m_fitting;                  // fields that fit a column
    std::set<std::pair<uint32_t, int>> m_filled;      // groups, and the columns that a field there fits by its own name
};
