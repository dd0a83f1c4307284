// Finds the rows in an XML document: by their places, or as a template says. A whole document is read before the first
// row is given out, so a broken one gives none.
#pragma once

#include "runtime/xml/parser.h"

#include <functional>

struct RFXMLRows {
    struct Field {
        size_t at = 0, size = 0; // in the texts
    };

    size_t count() const { return ends.size(); }
    std::span<const Field> row(size_t index) const {
        const size_t begin = index == 0 ? 0 : ends[index - 1];
        return std::span(fields).subspan(begin, ends[index] - begin);
    }

    std::string texts; // UTF-8
    std::vector<Field> fields;
    std::vector<size_t> ends; // of each row, in the fields
};

// Hears the rows alone of a document that has its schema inline, and names without their prefixes.
class RFXMLRowListener : public ShrXmlListener {
public:
    virtual ~RFXMLRowListener() = default;

protected:
    virtual void open(std::string_view name, std::span<const Attribute>) = 0;
    std::string_view prefix() const { return m_prefix; } // of the element that is opened
    virtual void close() = 0;
    virtual void addText(std::string_view piece) = 0;

private:
    void startElement(std::string_view name, std::span<const Attribute>) final;
    void endElement() final;
    void text(std::string_view piece) final;
    void openRoot();

    std::string_view m_prefix;
    int m_depth = 0;
    bool m_isWrapped = false;
    bool m_isInSchema = false;
    std::optional<std::string> m_rootName; // until it is known that no schema follows
    std::vector<std::pair<std::string, std::string>> m_rootAttributes;
    std::string m_rootText;
};

class RFXMLRowFinder : public RFXMLRowListener {
public:
    virtual RFXMLRows takeRows() = 0;
};

// The children of the root are the rows, and theirs the fields. Where elements repeat further in, those are the rows,
// and each gets the fields of its groups too. These come first in the document; when all fields bear names of columns,
// they are given in the order of the columns.
struct RFXMLNamedColumn {
    std::string name;
    bool isImportable;
};
std::unique_ptr<RFXMLRowFinder> rfXmlRowsByPlace(std::vector<RFXMLNamedColumn> columns, size_t lastWanted);

// A text, CDATA section or attribute of a template.
struct RFXMLTemplateItem {
    std::u16string location;   // "/staff/person"
    std::u16string name;       // of an attribute
    std::u16string columnName; // what it holds
};
// Each row has a field for each item that is wanted, in the order in which they were offered.
std::unique_ptr<RFXMLRowFinder> rfXmlRowsByTemplate(const ShrXmlNode& root,
                                                    const std::function<bool(const RFXMLTemplateItem&)>& isWanted);
