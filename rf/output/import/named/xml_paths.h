// Every path of names that an XML document has, and which of them leads to its rows: to the records of the list that
// fits the columns best, whatever lies inside or beside it.
#pragma once

#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/xml_rows.h"

#include <unordered_map>

struct RFXmlPath {
    static constexpr uint32_t kNone = UINT32_MAX;

    std::string name; // UTF-8
    uint32_t above = kNone;
    std::vector<uint32_t> below = {};
    uint32_t place = 0; // among those below the same one
    uint32_t count = 0; // elements that have it
    bool isAttribute = false;
    bool isTable = false; // it stands for the rows of a database's table, and is called like that
    bool hasText = false, hasElements = false, hasAttributes = false;
    bool repeats = false; // in one element around it
};

class RFXmlPaths {
public:
    // `above` is none for the root. A path that is not there yet is added.
    uint32_t find(uint32_t above, std::string_view name, bool isAttribute);

    std::vector<RFXmlPath> all; // that of the root comes first
    bool tellsNulls = false;    // what is empty elsewhere is an empty text

private:
    std::unordered_map<std::string, uint32_t> m_numbers;
};

// Hears a document with the path of each element.
class RFXmlWalk : public RFXMLRowListener {
protected:
    explicit RFXmlWalk(RFXmlPaths& paths) : paths(paths) {}

    struct Value {
        uint32_t path;
        std::string_view text;
    };
    virtual void begin(uint32_t path, std::span<const Value> attributes, bool isNull) = 0;
    virtual void end() = 0;

    RFXmlPaths& paths;

private:
    struct Open {
        uint32_t path;
        uint32_t next = 0;     // most records have the names of the first, in its order
        std::string name = {}; // that it has as an attribute
    };

    void open(std::string_view name, std::span<const Attribute> attributes) final;
    void close() final;
    void enter(std::string_view name, std::span<const Attribute> attributes);
    void beginTable();
    uint32_t pathBelow(std::string_view name, bool isAttribute);

    std::vector<Open> m_open;
    std::vector<Value> m_values;
};

// Finds out all paths.
class RFXmlOutline final : public RFXmlWalk {
public:
    explicit RFXmlOutline(RFXmlPaths& paths) : RFXmlWalk(paths) {}

private:
    void begin(uint32_t path, std::span<const Value> attributes, bool isNull) override;
    void end() override { m_open.pop_back(); }
    void addText(std::string_view piece) override;

    struct Element {
        uint32_t path, number;
    };
    std::vector<Element> m_open;
    std::vector<uint32_t> m_lastAround; // by path: the number of the element that had it last
    uint32_t m_count = 0;
};

struct RFXmlRowPaths {
    uint32_t row = RFXmlPath::kNone;
    std::vector<std::u16string> names = {};   // of the fields
    std::vector<uint32_t> fields = {};        // by path: its number among them
    std::vector<std::u16string> leftOut = {}; // other elements
    std::vector<std::u16string> shared = {};  // fields that stand once for several rows, in a group around them
};
// Throws an RFUnreadableFile when two lists fit alike. Without columns the places of the elements tell.
RFXmlRowPaths rfFindXmlRows(const RFXmlPaths& paths, const RFNamedRows::ColumnsOf& columnsOf);
