// The rows of a document, in XML or JSON:
// - A reader tells its elements, each with its path. The first reading finds out what every path holds.
// - Their names are compared with those of the columns once: "city", or "customer city" (path_names.h).
// - A record has what stands in it and in its parts, and what is said around it, but for an id, a name and an amount
//   (offers.h).
// - The records that fill most columns are the rows. In doubt those that are called like the table are (row_finder.h).
// - The second reading collects what they have.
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
