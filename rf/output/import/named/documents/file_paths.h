// Every path of names that a document of XML or JSON has, and what stands there.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

// An element of XML or one of its attributes, a member of JSON, or an element of a list there.
struct RFFilePath {
    static constexpr uint32_t kNone = UINT32_MAX;

    std::u16string name;
    bool saysNothing = false;  // a name such as "data" does not tell what its records are
    std::u16string title = {}; // for such a path: the name of the file
    uint32_t above = kNone;
    std::vector<uint32_t> below = {};
    size_t next = 0;         // the place in it behind the one that was found last
    uint32_t count = 0;      // how often it is there
    uint32_t lastAround = 0; // the number of the element that had it last
    bool isAttribute = false;
    bool isTable = false;    // it stands for the rows of a database's table, and is called like that
    bool isOwnGroup = false; // "sales_group1", as we write the groups of sales
    bool isJson = false;     // a column may keep it whole
    bool hasText = false, hasElements = false, hasAttributes = false;
    bool repeats = false; // in one element around it
    bool isSide = true;   // all its texts are "debit" or "credit"
};

class RFFilePaths {
public:
    // `above` is none for the root. A path that is not there yet is added.
    uint32_t find(uint32_t above, std::u16string_view name);
    bool has(uint32_t above, std::u16string_view name) const;

    std::vector<RFFilePath> all; // that of the root comes first, and each one behind that above it
    bool tellsNulls = false;     // the file marks nulls, so an empty text is one

private:
    std::unordered_map<std::u16string, uint32_t> m_numbers; // by the path above and the name
    std::u16string m_key;                                   // keeps its memory
};
