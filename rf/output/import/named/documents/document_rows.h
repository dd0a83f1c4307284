// The rows of a document, in XML or JSON. It is read twice: first for its paths, which tell which elements are rows,
// and then for the rows.
#pragma once

#include "rf/output/import/named/documents/row_finder.h"

inline constexpr RFNamedValue::Kind kRFUnsoundText = RFNamedValue::Kind::missing; // with a zero or half a character

// Hears the elements in their order.
class RFElementListener {
public:
    struct Attribute {
        uint32_t path;
        std::string_view text; // UTF-8
    };
    virtual ~RFElementListener() = default;
    // The kind is that of its text, which may come in pieces.
    virtual void begin(uint32_t path, RFNamedValue::Kind kind, std::span<const Attribute> attributes = {}) = 0;
    virtual bool takesText() const = 0;
    virtual void addText(std::u16string_view piece) = 0;
    virtual void end() = 0;
    virtual bool goesOn() const { return true; }
};

class RFDocumentRows : public RFNamedRows {
public:
    void findNames(const Columns& columns) override;
    void read(const Taker& take) override;
    Place at() const override { return {u"row", m_row}; }

protected:
    virtual void tell(RFElementListener& listener) = 0; // all elements, each time
    void findPaths();                                   // before the names

    RFFilePaths paths;
    RFRowPaths wanted;

private:
    int64_t m_row = 0;
};
