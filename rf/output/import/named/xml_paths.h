// An XML document, heard with the path of each element.
#pragma once

#include "rf/output/import/named/file_paths.h"
#include "rf/output/import/xml_rows.h"

struct RFXmlPaths : RFFilePaths {
    std::vector<std::string> names; // of them all, in UTF-8
    bool tellsNulls = false;        // what is empty elsewhere is an empty text
};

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
    uint32_t find(uint32_t above, std::string_view name, bool isAttribute);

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
