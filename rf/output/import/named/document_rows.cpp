/*
 * Turns a file of nested elements into rows of named values, in two passes. findPaths() has tell()
 * report all elements to Outline, which notes how each path is used, and then rewinds. findNames()
 * or readRows() sets the wanted rows and fields and must come before next(). next() hands out rows
 * from the front portion and, when these are used up, has tell() feed Records, which stores
 * records, fields and texts. A row collects its fields from its own record outward, which is how
 * those of an outer element reach it.
 */
#include "rf/output/import/named/document_rows.h"

#include "rf/output/import/import.h"
#include "rf/output/import/named/book_sides.h"

#include <algorithm>
#include <utility>

namespace {

using Kind = RFNamedValue::Kind;
constexpr uint32_t kNone = RFFilePath::kNone;

// Finds out what each path holds.
class Outline final : public RFElementListener {
public:
    explicit Outline(RFFilePaths& paths) : m_paths(paths) {}

private:
    struct Element {
        uint32_t path, number;
    };

    void begin(uint32_t number, Kind, std::span<const Attribute> attributes) override {
        RFFilePath& path = m_paths.all[number];
        ++path.count;
        path.hasAttributes |= !attributes.empty();
        // Paths may have been added since the last element. A new entry is 0, the number of no
        // element, as m_count is raised before it is used.
        m_lastAround.resize(m_paths.all.size());
        if (!m_open.empty()) {
            m_paths.all[m_open.back().path].hasElements = true;
            // Stores the element around and gets back the one before: the first item in element 7
            // finds 0, the second finds 7 and so repeats.
            path.repeats |= std::exchange(m_lastAround[number], m_open.back().number) == m_open.back().number;
        }
        m_open.push_back({number, ++m_count});
    }

    void end() override { m_open.pop_back(); }

    void addText(std::string_view piece) override {
        RFFilePath& path = m_paths.all[m_open.back().path];
        // isSide holds while all texts so far were such words; the first other one settles it.
        if (path.hasText && !path.isSide)
            return;
        const std::u16string text = ShrFromUtf8(piece);
        if (const std::u16string_view word = ShrTrim(text); !word.empty()) {
            path.hasText = true;
            path.isSide = rfIsTaken(word).has_value();
        }
    }

    RFFilePaths& m_paths;
    std::vector<Element> m_open;
    std::vector<uint32_t> m_lastAround; // by path: the number of the element that had it last
    uint32_t m_count = 0;
};

} // namespace

// Keeps the wanted fields, with the records that they stand in.
class RFDocumentRows::Records final : public RFElementListener {
public:
    Records(const RFFilePaths& paths, const RFRowPaths& wanted, std::deque<Portion>& portions)
        : m_paths(paths), m_wanted(wanted), m_portions(portions), m_isRecord(paths.all.size()) {
        // Goes up from the row. A path above it is a record if something is read below it besides
        // the branch just left: with rows "item" in "items" in "order", a read "date" makes
        // "order" a record, while "items" is none.
        for (uint32_t inner = kNone, path = wanted.row; path != kNone;
             inner = std::exchange(path, paths.all[path].above))
            m_isRecord[path] = path == wanted.row || std::ranges::any_of(paths.all[path].below, [&](uint32_t below) {
                                   return below != inner && wanted.isRead[below];
                               });
    }

private:
    struct Open {
        uint32_t record;
        int depth;
        size_t firstField; // of those that are not in the portion yet
    };

    Portion& portion() { return m_portions.back(); }

    void begin(uint32_t path, Kind kind, std::span<const Attribute> attributes) override {
        ++m_depth;
        if (m_textDepth > 0) { // a mark in a text
            if (m_paths.all[path].name == u"br")
                append("\n");
            return;
        }
        if (m_isRecord[path]) {
            const uint32_t around = m_open.empty() ? kNone : m_open.back().record;
            m_open.push_back({uint32_t(portion().records.size()), m_depth, m_fields.size()});
            portion().records.push_back({around});
            // Set before addRow, so that an entry which is itself the row counts as one, and
            // endRecord adds no second.
            if (path == m_wanted.entry)
                m_entry = m_open.back().record;
            if (path == m_wanted.row)
                addRow(m_open.back().record);
        }
        for (const auto& [attribute, text] : attributes)
            if (beginField(attribute, Kind::text))
                append(text);
        // Comes after the attributes, because append() lengthens the last field.
        if (beginField(path, kind))
            m_textDepth = m_depth;
    }

    void addText(std::string_view piece) override {
        if (m_textDepth > 0)
            append(piece);
    }

    void end() override {
        if (m_textDepth == m_depth)
            m_textDepth = 0;
        if (!m_open.empty() && m_open.back().depth == m_depth)
            endRecord();
        --m_depth;
    }

    void addRow(uint32_t record) {
        portion().rows.push_back(record);
        if (m_entry != kNone)
            ++portion().records[m_entry].rowCount;
    }

    void endRecord() {
        constexpr size_t kPortion = 1 << 20;
        Record& record = portion().records[m_open.back().record];
        // An entry with no row inside becomes a row itself. m_entry is cleared afterwards, as
        // addRow still needs it.
        if (m_open.back().record == m_entry) {
            if (record.rowCount == 0)
                addRow(m_entry);
            m_entry = kNone;
        }
        // Inner records have ended and taken their fields away by now, so what is left from
        // firstField on is this record's own, in one piece.
        const auto first = m_fields.begin() + ptrdiff_t(m_open.back().firstField);
        record.firstField = uint32_t(portion().fields.size());
        portion().fields.insert(portion().fields.end(), first, m_fields.end());
        record.fieldsEnd = uint32_t(portion().fields.size());
        m_fields.erase(first, m_fields.end());
        m_open.pop_back();
        // A portion ends only between outermost records, because record numbers and text positions
        // count within one portion.
        if (m_open.empty() && portion().texts.size() > kPortion)
            m_portions.emplace_back();
    }

    bool beginField(uint32_t path, Kind kind) {
        const uint32_t name = m_wanted.fields[path];
        if (name == kNone || m_open.empty())
            return false;
        m_fields.push_back({name, m_wanted.isOfEntry[path], kind, 0, portion().texts.size()});
        return true;
    }

    void append(std::string_view piece) {
        portion().texts += piece;
        m_fields.back().size += uint32_t(piece.size());
    }

    const RFFilePaths& m_paths;
    const RFRowPaths& m_wanted;
    std::deque<Portion>& m_portions;
    std::vector<bool> m_isRecord; // by path
    int m_depth = 0, m_textDepth = 0;
    uint32_t m_entry = kNone; // the record of one that is open
    std::vector<Open> m_open;
    std::vector<Field> m_fields; // of open records
};

void RFDocumentRows::findPaths() {
    Outline outline(paths);
    while (tell(outline))
        ;
    rewind();
}

void RFDocumentRows::findNames(const Columns& columns) {
    readRows(rfFindRows(paths, columns));
}

void RFDocumentRows::readRows(RFRowPaths rows) {
    wanted = std::move(rows);
    names = wanted.names;
    leftOut = wanted.leftOut;
    foreign = wanted.foreign;
    // Records works out its paths from wanted when it is made and keeps references to wanted and
    // m_portions, so both are set before.
    m_portions.assign(1, {});
    m_records = std::make_unique<Records>(paths, wanted, m_portions);
}

bool RFDocumentRows::next() {
    while (wanted.row != kNone && !names.empty()) {
        Portion& portion = m_portions.front();
        if (m_nextRow < portion.rows.size()) {
            ++m_row;
            m_texts.clear();
            m_values.begin(names.size());
            for (uint32_t record = portion.rows[m_nextRow++]; record != kNone; record = portion.records[record].around)
                addFields(portion, portion.records[record]);
            values = m_values.values();
            return true;
        }
        if (m_portions.size() > 1) {
            // No open record can point into it, since a new portion begins when none is open.
            m_portions.pop_front();
            m_nextRow = 0;
        } else if (!tell(*m_records)) {
            return false;
        }
    }
    return false;
}

void RFDocumentRows::addFields(const Portion& portion, const Record& record) {
    const bool isTable = paths.all[wanted.row].isTable;
    for (size_t i = record.firstField; i < record.fieldsEnd; ++i) {
        const Field& field = portion.fields[i];
        // Records come from the inside out, so the value nearest to the row wins.
        if (field.isOfEntry && m_values.has(field.name))
            continue;
        // An entry of 100 with two payments that have no amount would otherwise give 100 to both.
        if (field.isOfEntry && record.rowCount > 1) // the amount of several payments is that of none
            throw RFUnreadableFile(RF_IMPORT_REJECTED, place() + u" has no " + names[field.name] +
                                                           u" of its own, only one that it shares with others");
        if (field.kind == kRFUnsoundText)
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, place() + u" has a text with a zero or half a character");
        const std::u16string& text =
            m_texts.emplace_back(ShrFromUtf8(std::string_view(portion.texts).substr(field.at, field.size)));
        // Without tellsNulls an empty text is no value, and "NULL" in a table is left open between
        // null and the word. With it, both keep the kind that they came with.
        const bool isUnclear = field.kind == Kind::text && !tellsNulls;
        m_values.add(field.name, {isUnclear && text.empty()                 ? Kind::empty
                                  : isUnclear && isTable && text == u"NULL" ? Kind::nullOrWord
                                                                            : field.kind,
                                  text});
    }
}
