// Every path of names that a document of XML or JSON has, and what stands there.
#pragma once

#include "rf/output/import/named/file_ways.h"

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

// An element of XML or one of its attributes, a member of JSON, or an element of a list there.
struct RFFilePath {
    static constexpr uint32_t kNone = UINT32_MAX;

    std::u16string name; // without a prefix, where nothing else beside it has the name
    std::u16string key = name;
    bool saysNothing = false;  // a name such as "data" does not tell what its records are
    std::u16string title = {}; // for such a path: the name of the file
    uint32_t above = kNone;
    std::vector<uint32_t> below = {};
    uint32_t place = 0;      // among those below the same one
    uint32_t next = 0;       // the place below it where the next name is looked for
    uint32_t lastAround = 0; // number of the element around that had it last
    uint32_t count = 0;      // how often it is there
    bool isAttribute = false;
    bool isPrefixed = false; // the element is of another namespace than that around it
    bool isTable = false;    // it stands for the rows of a database's table, and is called like that
    bool isJson = false;     // a column may keep it whole
    bool hasText = false, hasElements = false, hasAttributes = false;
    bool repeats = false;    // in one element around it, or may do so as it is a list
    bool hasSeveral = false; // an element around it does have more than one
    bool isSide = true;      // all its texts are "debit" or "credit"
    bool isDay = true;       // they are days in numbers
    RFFileWays ways = {};    // which tell this
};

class RFFilePaths {
public:
    // `above` is none for the root. A path that is not there yet is added.
    uint32_t find(uint32_t above, std::u16string_view name, bool isAttribute = false);
    bool has(uint32_t above, std::u16string_view name) const;
    bool isAround(uint32_t path, uint32_t other) const; // or the same
    void dropPrefixes();                                // when all are known

    std::vector<RFFilePath> all; // that of the root comes first, and each one behind that above it
    bool tellsNulls = false;     // the file marks nulls, so an empty text is one

private:
    static std::u16string keyOf(uint32_t above, std::u16string_view name, bool isAttribute);
    std::unordered_map<std::u16string, uint32_t> m_numbers;
};
