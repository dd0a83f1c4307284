// What the elements of a document offer to the columns of a table.
//
//     <order><no>7</no>                                       offers no;   order_no to what is inside
//         <customer><id>5</id><name>Ann</name></customer>             customer_id, customer_name
//         <address><city>Ulm</city></address>                         city
//         <item><sku>A1</sku></item><item><sku>B2</sku></item>        nothing: there are several
//
// A column takes what is called like it. By its own name alone comes what stands in the row itself, or in a part of it
// such as the address. The customer is a thing, as its id says: what is said of it has to be called "customer name".
// What is said around the rows holds for each of them. The nearest value counts, and of two that are as near none.
#pragma once

#include "rf/output/import/named/documents/path_names.h"

#include <map>
#include <set>

struct RFOffer {
    std::vector<uint32_t> fields; // of which a row has one, or the same value in all
    int distance;                 // from the row
    bool isCalled;                // the column's name has that of the group as well
    bool isOpen = false;          // other fields are as near, so none is taken

    static constexpr int kAround = 1 << 10; // the distance of what is said around the row
};

class RFOffers {
public:
    RFOffers(const RFFilePaths& paths, const RFNamedRows::Columns& columns);

    using ByColumn = std::map<int, RFOffer>;
    // What the row itself offers.
    ByColumn of(uint32_t row) const { return offersOf(row, Taker::itself); }
    // What the row offers together with the elements around it: with those that hold it alone, or with all.
    enum class Around : uint8_t { ofItAlone, all };
    ByColumn to(uint32_t row, Around around = Around::all) const;

    // What an element is
    bool isField(uint32_t path) const { return m_isField[path]; } // it has a value
    bool isMark(uint32_t path) const { return m_isMark[path]; }   // an element inside a text
    bool isThing(uint32_t path) const { return m_isThing[path]; } // of its own, unlike an address
    bool isIdentity(uint32_t field) const;                        // which tells one thing from another
    bool isOfList(uint32_t path) const { return isOwnGroup(path) || names.isOfList(path); }
    bool isOwnGroup(uint32_t path) const { return m_paths[path].name.starts_with(m_groupMark); }
    bool holdsOwnGroups(uint32_t path) const;
    bool holdsRecord(uint32_t group) const;
    bool isInside(uint32_t path, uint32_t other) const;

    const RFPathNames names;
    const bool hasTables; // the document is a database's

private:
    // Itself as a row; a record around it; or rows inside of it, which have an id and a name of their own.
    enum class Taker : uint8_t { itself, around, inside };
    ByColumn offersOf(uint32_t path, Taker taker) const;
    void take(ByColumn& offers, int column, const RFOffer& offer) const;
    bool areInTurn(uint32_t field, uint32_t other) const;
    bool sayTheSame(uint32_t field, uint32_t other) const;
    bool holdsValue(uint32_t path) const;
    bool findThing(uint32_t path) const;
    bool isSaidAround(uint32_t field, uint32_t group) const;
    bool isAboutAll(const RFOffer& offer) const;
    bool isSumOfRows(int column, const RFOffer& offer) const;

    const RFFilePaths& m_all;
    const std::vector<RFFilePath>& m_paths = m_all.all;
    const RFNamedRows::Columns& m_columns;
    const std::u16string m_groupMark; // "sales_group1", as we write the groups of sales

    // By path
    std::vector<bool> m_isField, m_isMark, m_isThing;
    std::vector<std::set<int>> m_filled; // columns, by its own fields
    std::vector<ByColumn> m_inner;       // offers of the groups in it
    std::vector<ByColumn> m_inwards;     // offers to the rows in it
};
