// The rows of an XML document. It is read twice: its paths tell which elements are rows, and then those come.
#include "rf/output/import/import.h"
#include "rf/output/import/named/sparse_row.h"
#include "rf/output/import/named/xml_paths.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace {

using Kind = RFNamedValue::Kind;

constexpr uint32_t kNone = RFFilePath::kNone;

// Collects the rows with the groups around them. The row, and each group with values to read,
// becomes a record. Its fields wait in m_fields until it closes and then go to the portion in one
// run. A record points to its group, so a row is put together by following around outwards.
class XmlRecords final : public RFXmlWalk {
public:
    // There are millions of both.
    struct Field {
        uint32_t name : 31, isOfEntry : 1;
        uint32_t size : 31, isNull : 1;
        uint64_t at; // in the texts
    };
    // The fields of a row or group itself. Many rows share those of their groups.
    struct Record {
        // An index into the records of the same portion. A portion changes only while no record is
        // open, so none points into another.
        uint32_t around = kNone; // its group
        uint32_t firstField = 0, fieldsEnd = 0;
        uint32_t rowCount = 0; // of a bank's entry
    };

    // Some rows with all that belongs to them. It goes when they were read.
    struct Portion {
        std::deque<uint32_t> rows; // their records
        std::deque<Record> records;
        std::deque<Field> fields;
        std::string texts; // UTF-8

        std::string_view textOf(const Field& field) const {
            return std::string_view(texts).substr(field.at, field.size);
        }
    };

    // No text is longer than the file.
    XmlRecords(RFXmlPaths& paths, const RFRowPaths& wanted, size_t fileSize)
        : RFXmlWalk(paths), m_wanted(wanted), m_fileSize(fileSize), m_isRecord(paths.all.size()) {
        // From the row up to the root, a path is a record if something other than the element just
        // left is read below it. In order/items/item with a number read in order, item and order
        // are records and items is not.
        for (uint32_t inner = kNone, path = wanted.row; path != kNone;
             inner = std::exchange(path, paths.all[path].above))
            m_isRecord[path] = path == wanted.row || std::ranges::any_of(paths.all[path].below, [&](uint32_t below) {
                                   return below != inner && wanted.isRead[below];
                               });
        beginPortion();
    }

    // A report with groups and no rows writes its outermost header all the same.
    void finish() {
        const bool isAlone = portions.size() == 1 && m_portion->rows.size() == 1;
        if (isAlone && std::ranges::none_of(m_portion->fields, [](const Field& field) { return field.size > 0; }))
            m_portion->rows.clear();
    }

    std::deque<Portion> portions;

private:
    struct Open {
        uint32_t record;
        int depth;
        size_t firstField; // of those that are not in the portion yet
    };

    // Texts would be copied as they grow. What stays unused costs nothing, but there may be many portions.
    void beginPortion() {
        if (m_portion)
            m_portion->texts.shrink_to_fit();
        m_portion = &portions.emplace_back();
        m_portion->texts.reserve(m_fileSize);
    }

    void begin(uint32_t path, std::span<const Value> attributes, bool isNull) override {
        ++m_depth;
        if (m_textDepth > 0) { // a mark in a text
            if (paths.names[path] == "br")
                append("\n");
            return;
        }
        if (path < m_isRecord.size() && m_isRecord[path]) {
            const uint32_t around = m_open.empty() ? kNone : m_open.back().record;
            m_open.push_back({uint32_t(m_portion->records.size()), m_depth, m_fields.size()});
            m_portion->records.push_back({around});
            // Set before addRow(): where the entry is the row itself, it counts itself, and its
            // end does not add it again.
            if (path == m_wanted.entry)
                m_entry = m_open.back().record;
            if (path == m_wanted.row)
                addRow(m_open.back().record);
        }
        // append() writes to the last field, so the attributes are finished before the element's
        // own text begins. Until that element ends, begin() adds no further field.
        for (const auto& [attribute, text] : attributes)
            if (beginField(attribute, false))
                append(text);
        if (beginField(path, isNull))
            m_textDepth = m_depth;
    }

    void end() override {
        // Both checks compare with the depth of the element that ends, so m_depth goes down last.
        if (m_textDepth == m_depth)
            m_textDepth = 0;
        if (!m_open.empty() && m_open.back().depth == m_depth)
            endRecord();
        --m_depth;
    }

    void addRow(uint32_t record) {
        m_portion->rows.push_back(record);
        if (m_entry != kNone)
            ++m_portion->records[m_entry].rowCount;
    }

    void endRecord() {
        Record& record = m_portion->records[m_open.back().record];
        // An entry without rows becomes a row itself. That is known at its end, when all elements
        // inside it have been counted.
        if (m_open.back().record == m_entry) {
            if (record.rowCount == 0)
                addRow(m_entry);
            m_entry = kNone;
        }
        record.firstField = uint32_t(m_portion->fields.size());
        // Inner records have taken their fields off the end by now, so what is left from here on
        // belongs to this one. With two fields of a group and then three of a row, the row gets 0
        // to 3 in the portion and the group 3 to 5.
        const auto first = m_fields.begin() + ptrdiff_t(m_open.back().firstField);
        m_portion->fields.insert(m_portion->fields.end(), first, m_fields.end());
        m_fields.erase(first, m_fields.end());
        record.fieldsEnd = uint32_t(m_portion->fields.size());
        m_open.pop_back();
        // Text offsets and record numbers count within a portion, so it can change only between
        // outermost records, and the last of them may take it far past the limit.
        if (m_open.empty() && m_portion->texts.size() > kPortion)
            beginPortion();
    }

    bool beginField(uint32_t path, bool isNull) {
        const uint32_t name = path < m_wanted.fields.size() ? m_wanted.fields[path] : kNone;
        if (name == kNone || m_open.empty())
            return false;
        m_fields.push_back({name, m_wanted.isOfEntry[path], 0, isNull, m_portion->texts.size()});
        return true;
    }

    void append(std::string_view piece) {
        m_portion->texts += piece;
        m_fields.back().size += piece.size();
    }

    void addText(std::string_view piece) override {
        if (m_textDepth > 0)
            append(piece);
    }

    static constexpr size_t kPortion = 1 << 20;
    const RFRowPaths& m_wanted;
    const size_t m_fileSize;
    std::vector<bool> m_isRecord; // by path
    Portion* m_portion = nullptr; // the last one
    int m_depth = 0, m_textDepth = 0;
    uint32_t m_entry = kNone; // the record of one that is open
    std::vector<Open> m_open;
    std::vector<Field> m_fields; // of open records
};

class XmlRows final : public RFNamedRows {
public:
    explicit XmlRows(const RFNamedRequest& request) : m_file(request.file) {
        hasNames = request.hasNames;
        if (!m_file)
            throw RFUnreadableFile(RF_IMPORT_BAD_XML, u"it cannot be read");
        // The outline has to be complete before rows are looked for, as the last element may still
        // change what is known of a path. With hasNames set, no rows come until findNames() was
        // called.
        RFXmlOutline outline(m_paths);
        read(outline);
        if (!hasNames)
            find(nullptr);
    }

    void findNames(const Columns& columns) override { find(&columns); }

    bool next() override {
        // A portion is freed once its last row was read. One begun at the end of the file may have
        // no rows, so this has to loop.
        while (!m_portions.empty() && m_rowOfPortion == m_portions.front().rows.size()) {
            m_portions.pop_front();
            m_rowOfPortion = 0;
        }
        if (m_portions.empty())
            return false;
        ++m_row;
        m_texts.clear();
        m_values.begin(names.size());
        const XmlRecords::Portion& portion = m_portions.front();
        // From the row outwards, so that a row's own value is there before that of its entry.
        for (uint32_t record = portion.rows[m_rowOfPortion++]; record != kNone; record = portion.records[record].around)
            addFields(portion, portion.records[record]);
        values = m_values.values();
        return true;
    }

    Place at() const override { return {u"row", m_row}; }

private:
    void find(const Columns* columns) {
        m_wanted = rfFindRows(m_paths, columns);
        names = m_wanted.names;
        distant = m_wanted.distant;
        if (names.empty())
            return;
        XmlRecords records(m_paths, m_wanted, m_file.size());
        read(records);
        records.finish();
        m_portions = std::move(records.portions);
    }

    void read(ShrXmlListener& listener) const {
        if (const std::optional<ShrXmlError> error = ShrReadXml(m_file.input(), listener))
            throw RFUnreadableFile(RF_IMPORT_BAD_XML, error->text());
    }

    void addFields(const XmlRecords::Portion& portion, const XmlRecords::Record& record) {
        const bool isTable = m_paths.all[m_wanted.row].isTable;
        for (size_t i = record.firstField; i < record.fieldsEnd; ++i) {
            const XmlRecords::Field& field = portion.fields[i];
            // The row's own value wins. Otherwise the entry's is used, and refuseShared() is told
            // when the entry has several rows that could each get it.
            if (field.isOfEntry && m_values.has(field.name))
                continue;
            if (field.isOfEntry && record.rowCount > 1)
                refuseShared(field.name);
            const std::u16string& text = m_texts.emplace_back(ShrFromUtf8(portion.textOf(field)));
            // tellsNulls holds for the whole document once an element was marked as nil: then an
            // empty text and "NULL" are both texts. A field's own mark goes before all of this.
            const bool isGiven = !text.empty() || m_paths.tellsNulls;
            const bool isUnclear = isTable && text == u"NULL" && !m_paths.tellsNulls;
            m_values.add(field.name, {field.isNull ? Kind::null
                                      : isUnclear  ? Kind::nullOrWord
                                      : isGiven    ? Kind::text
                                                   : Kind::empty,
                                      text});
        }
    }

    const ShrXmlFile m_file;
    RFXmlPaths m_paths;
    RFRowPaths m_wanted;
    std::deque<XmlRecords::Portion> m_portions;
    size_t m_rowOfPortion = 0;
    int64_t m_row = 0;
    std::deque<std::u16string> m_texts; // of the row, which stay where they are
    RFSparseRow m_values;
};

} // namespace

// The document is read in the constructor, and by findNames() if the names come later, so a
// damaged one throws RFUnreadableFile from there and not from next().
std::unique_ptr<RFNamedRows> rfOpenXmlRows(const RFNamedRequest& request) {
    return std::make_unique<XmlRows>(request);
}
