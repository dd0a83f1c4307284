// Which columns the names in a document fit.
#pragma once

#include "rf/output/import/named/documents/file_paths.h"
#include "rf/output/import/named/named_rows.h"

class RFPathNames {
public:
    RFPathNames(const RFFilePaths& paths, const RFNamedRows::Columns& columns);

    int column(uint32_t path) const { return m_own[path]; }                 // "city"
    int calledColumn(uint32_t path) const { return m_called[path].column; } // by its group as well: "address city"
    const std::u16string& called(uint32_t path) const { return m_called[path].name; }
    // "orders", or "order" for one of them.
    bool isLikeTable(uint32_t path) const;
    bool isOfList(uint32_t path) const;
    bool holdsOne(uint32_t group) const;                // and nothing else
    const std::u16string& titleOf(uint32_t path) const; // its name, or that of the file for a list without one

private:
    struct Call {
        std::u16string name;
        int column = RFNamedRows::kNoColumn;
        bool isForNumbers = false;
    };
    std::vector<Call> callsFor(uint32_t path) const;

    const std::u16string m_table;
    const std::vector<RFFilePath>& m_paths;
    std::vector<int> m_own;
    std::vector<Call> m_called;
};
