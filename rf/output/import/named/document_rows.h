// The rows of a document, in XML or JSON. Its elements are told twice: their paths say which of them are rows, and then
// those come.
#pragma once

#include "rf/output/import/named/file_paths.h"
#include "rf/output/import/named/sparse_row.h"

#include <deque>

inline constexpr RFNamedValue::Kind kRFUnsoundText = RFNamedValue::Kind::missing; // with a zero or half a character

// Hears the elements in their order.
class RFElementListener {
public:
    struct Attribute {
        uint32_t path;
        std::string_view text;
    };
    virtual ~RFElementListener() = default;
    // The kind is that of its text, which comes in pieces of UTF-8.
    virtual void begin(uint32_t path, RFNamedValue::Kind kind, std::span<const Attribute> attributes = {}) = 0;
    virtual void addText(std::string_view piece) = 0;
    virtual void end() = 0;
};

class RFDocumentRows : public RFNamedRows {
public:
    void findNames(const Columns& columns) override;
    bool next() override;
    Place at() const override { return {u"row", m_row}; }

protected:
    // Tells the elements, or a portion of them. False when there are no more.
    virtual bool tell(RFElementListener& listener) = 0;
    virtual void rewind() = 0;
    void findPaths(); // before the names
    void readRows(RFRowPaths rows);
    bool hasMore() const { return m_nextRow < m_portions.front().rows.size() || m_portions.size() > 1; }

    RFFilePaths paths;
    RFRowPaths wanted;
    bool tellsNulls = true; // what is empty elsewhere is an empty text

private:
    class Records;

    // There are millions of both.
    struct Field {
        uint32_t name : 27, isOfEntry : 1;
        RFNamedValue::Kind kind : 4;
        uint32_t size;
        uint64_t at; // in the texts
    };
    // The fields of a row or group itself. Many rows share those of their groups.
    struct Record {
        uint32_t around; // its group
        uint32_t firstField = 0, fieldsEnd = 0;
        uint32_t rowCount = 0; // of a bank's entry
    };
    // Some rows with all that belongs to them. It goes when they were read.
    struct Portion {
        std::deque<uint32_t> rows; // their records
        std::deque<Record> records;
        std::deque<Field> fields;
        std::string texts; // UTF-8
    };

    void addFields(const Portion& portion, const Record& record);

    std::unique_ptr<RFElementListener> m_records;
    std::deque<Portion> m_portions;
    size_t m_nextRow = 0; // of the first portion
    int64_t m_row = 0;
    std::deque<std::u16string> m_texts; // of the row, which stay where they are
    RFSparseRow m_values;
};
