// The rows of an XML document: the children of its root, or what repeats further in. Their elements and attributes are
// the fields, and so are those of the groups around them.
#include "rf/output/import/xml_rows.h"

#include "rf/output/import/import.h"
#include "rf/output/import/named/name_mapping.h"
#include "rf/output/import/named/sparse_row.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace {

using Kind = RFNamedValue::Kind;

constexpr uint32_t kNone = UINT32_MAX;

// Only what the names of elements cannot say stands in such attributes.
bool isAboutXml(std::string_view attribute) {
    return attribute.starts_with("xml") || attribute.starts_with("xsi:");
}

class RowsByName final : public RFXMLRowListener {
public:
    // There are millions of both.
    struct Field {
        Field(size_t name, size_t at, size_t size) : name(uint32_t(name)), size(uint32_t(size)), at(at) {}
        uint32_t name;
        uint32_t size : 31, isNull : 1 = false;
        uint64_t at; // in the texts
    };
    // The fields of a row or group itself. Many rows share those of their groups.
    struct Record {
        uint32_t around = kNone; // its group
        uint32_t firstField = 0, fieldsEnd = 0;
    };

    // Some children of the root, with all that belongs to them. It goes when its rows were read.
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
    explicit RowsByName(size_t fileSize) : m_fileSize(fileSize) { beginPortion(); }

    void finish() {
        const bool hasRows = portions.size() > 1 || !m_portion->rows.empty();
        if (!hasRows && !m_singles.empty())
            addSingles();
        else if (!m_singles.empty())
            for (const Field& field : m_singles)
                unread.numberOf(m_elementNames.names[field.name]);
        // A report with groups and no rows writes its outermost header all the same.
        const bool isAlone = portions.size() == 1 && m_portion->rows.size() == 1;
        if (isAlone && std::ranges::none_of(m_portion->fields, [](const Field& field) { return field.size > 0; }))
            m_portion->rows.clear();
    }

    std::deque<Portion> portions;
    RFNameList names, unread;
    RFNameList tables;       // of a database, whose rows these are
    bool tellsNulls = false; // what is empty elsewhere is an empty text

private:
    // The elements stand in the order of the document, attributes first: those below one reach up to its end.
    struct Element {
        Field field;
        size_t attributes = 0, end = 0;
        bool isGroupHeader = false; // "sales_group1", which is empty when its groups hold all columns
        bool isDatabaseRow = false; // its fields are called by their attributes
    };

    void open(std::string_view name, std::span<const Attribute> attributes) override {
        if (m_groupPrefix.empty())
            return void(m_groupPrefix = std::string(name) + "_group");
        m_open.push_back(m_elements.size());
        add(name, {});
        m_elements.back().isGroupHeader = name.starts_with(m_groupPrefix);
        const size_t element = m_open.back();
        for (const Attribute& attribute : attributes)
            if (attribute.name == "xsi:nil") {
                m_elements[element].field.isNull = true;
                tellsNulls = true;
            } else if (!isAboutXml(attribute.name)) {
                add(attribute.name.substr(attribute.name.find(':') + 1), attribute.value);
                m_elements.back().end = m_elements.size();
                ++m_elements[element].attributes;
            }
        m_elements[element].field.at = m_portion->texts.size();
    }

    void add(std::string_view name, std::string_view text) {
        m_elements.push_back({{m_elementNames.numberOf(ShrFromUtf8(name)), m_portion->texts.size(), text.size()}});
        m_portion->texts += text;
    }

    void addText(std::string_view piece) override {
        if (m_open.empty())
            return;
        Element& element = m_elements[m_open.back()];
        if (m_open.back() + 1 + element.attributes != m_elements.size())
            return; // between its children
        m_portion->texts += piece;
        element.field.size += piece.size();
    }

    void close() override {
        if (m_open.empty())
            return;
        m_elements[m_open.back()].end = m_elements.size();
        if (m_open.size() > 1 && takeNameOfField(m_open.back()))
            m_elements[m_open[m_open.size() - 2]].isDatabaseRow = true;
        m_open.pop_back();
        if (!m_open.empty())
            return;
        const bool isFromDatabase = std::ranges::any_of(m_elements, &Element::isDatabaseRow);
        if (isFromDatabase && !std::exchange(m_isFromDatabase, true))
            forgetRows();
        if (m_isFromDatabase)
            addDatabaseRows();
        else if (isField(0) && m_elements[0].attributes == 0)
            m_singles.push_back(m_elements[0].field);
        else
            addRowsOf(0, kNone);
        m_elements.clear();
        if (m_portion->texts.size() > kPortion && !m_portion->rows.empty())
            beginPortion();
    }

    // Texts would be copied as they grow. What stays unused costs nothing, but there may be many portions.
    void beginPortion() {
        if (m_portion)
            m_portion->texts.shrink_to_fit();
        m_portion = &portions.emplace_back();
        m_portion->texts.reserve(m_fileSize);
    }

    // What stands around the rows of a database describes it: the types of its columns, its keys.
    void forgetRows() {
        while (portions.size() > 1)
            portions.pop_front();
        m_portion->rows.clear();
        m_portion->records.clear();
        m_portion->fields.clear();
        names = unread = {};
        m_fieldNames.clear();
        m_singles.clear();
    }

    void addDatabaseRows() {
        std::vector<size_t> around;
        for (size_t index = 0; index < m_elements.size(); ++index) {
            while (!around.empty() && m_elements[around.back()].end <= index)
                around.pop_back();
            if (m_elements[index].isDatabaseRow) {
                const std::u16string own = nameOf(index);
                tables.numberOf(own.empty() && !around.empty() ? nameOf(around.back()) : own);
                addDatabaseRow(index);
            }
            around.push_back(index);
        }
    }

    void addDatabaseRow(size_t index) {
        auto& [rows, records, fields, texts] = *m_portion;
        rows.push_back(uint32_t(records.size()));
        records.push_back({kNone, uint32_t(fields.size())});
        for (size_t child = index + 1 + m_elements[index].attributes; child < m_elements[index].end;
             child = m_elements[child].end)
            keep(m_elements[child].field);
        records.back().fieldsEnd = uint32_t(fields.size());
    }

    // That it has as an attribute.
    std::u16string nameOf(size_t index) const {
        for (size_t i = index + 1; i <= index + m_elements[index].attributes; ++i)
            if (m_elementNames.names[m_elements[i].field.name] == u"name")
                return ShrFromUtf8(m_portion->textOf(m_elements[i].field));
        return {};
    }

    // Databases write <field name="price">7.50</field> where others have an element for each column.
    bool takeNameOfField(size_t index) {
        Element& element = m_elements[index];
        const auto isCalled = [&](const Field& field, std::u16string_view name) {
            return m_elementNames.names[field.name] == name;
        };
        if (element.attributes != 1 || element.end != index + 2 || !isCalled(m_elements[index + 1].field, u"name") ||
            !(isCalled(element.field, u"field") || isCalled(element.field, u"column")))
            return false;
        const Field& name = m_elements[index + 1].field;
        element.field.name = uint32_t(m_elementNames.numberOf(ShrFromUtf8(m_portion->textOf(name))));
        element.attributes = 0;
        element.end = index + 1;
        m_elements.pop_back();
        return true;
    }

    bool hasText(size_t index) const {
        return m_portion->textOf(m_elements[index].field).find_first_not_of(" \t\r\n") != std::string_view::npos;
    }

    bool isField(size_t index) const {
        const Element& element = m_elements[index];
        const bool isLeaf = element.end == index + 1 + element.attributes;
        return isLeaf && (hasText(index) || (element.attributes == 0 && !element.isGroupHeader));
    }

    // Its children that are no fields have one name.
    bool holdsRows(size_t index) const {
        size_t name = kNone;
        for (size_t child = index + 1; child < m_elements[index].end; child = m_elements[child].end) {
            if (isField(child))
                continue;
            if (name != kNone && name != m_elements[child].field.name)
                return false;
            name = m_elements[child].field.name;
        }
        return name != kNone;
    }

    void addRowsOf(size_t index, uint32_t around) {
        auto& [rows, records, fields, texts] = *m_portion;
        const size_t end = m_elements[index].end;
        const auto record = uint32_t(records.size());
        const bool isGroup = holdsRows(index);
        records.push_back({around, uint32_t(fields.size())});
        if (isField(index)) // with attributes
            keep(m_elements[index].field);
        for (size_t child = index + 1; child < end;) {
            const bool isOne = isField(child);
            if (isOne)
                addField(child);
            child = isOne || isGroup ? m_elements[child].end : child + 1;
        }
        records[record].fieldsEnd = uint32_t(fields.size());
        if (!isGroup)
            rows.push_back(record);
        for (size_t child = index + 1; isGroup && child < end; child = m_elements[child].end)
            if (!isField(child))
                addRowsOf(child, record);
    }

    void addField(size_t index) {
        keep(m_elements[index].field);
        for (size_t i = 1; i <= m_elements[index].attributes; ++i)
            unread.numberOf(m_elementNames.names[m_elements[index + i].field.name]);
    }

    // Many elements are no fields, and their names none of the file's columns.
    void keep(const Field& field) {
        m_fieldNames.resize(m_elementNames.names.size(), kNone);
        size_t& name = m_fieldNames[field.name];
        if (name == kNone)
            name = names.numberOf(m_elementNames.names[field.name]);
        m_portion->fields.push_back(field);
        m_portion->fields.back().name = uint32_t(name);
    }

    // Children of the root that hold only a text are rows when they have one name, else the fields of one row.
    void addSingles() {
        auto& [rows, records, fields, texts] = *m_portion;
        const bool areRows =
            std::ranges::all_of(m_singles, [&](const Field& field) { return field.name == m_singles.front().name; });
        for (const Field& field : m_singles) {
            if (areRows || records.empty()) {
                rows.push_back(uint32_t(records.size()));
                records.push_back({kNone, uint32_t(fields.size())});
            }
            keep(field);
            records.back().fieldsEnd = uint32_t(fields.size());
        }
    }

    static constexpr size_t kPortion = 1 << 20;
    const size_t m_fileSize;
    Portion* m_portion = nullptr; // the last one
    std::string m_groupPrefix;
    bool m_isFromDatabase = false;
    RFNameList m_elementNames;
    std::vector<size_t> m_fieldNames; // by the number of the element's name
    std::vector<Element> m_elements;  // below one child of the root
    std::vector<size_t> m_open;
    std::vector<Field> m_singles; // rows only when there are no others, and then there is one portion
};

class XmlRows final : public RFNamedRows {
public:
    explicit XmlRows(const RFNamedRequest& request) : XmlRows(request, ShrXmlFile(request.file)) {}

    bool next() override {
        std::deque<RowsByName::Portion>& portions = m_found.portions;
        while (m_rowOfPortion == portions.front().rows.size()) {
            if (portions.size() == 1)
                return false;
            portions.pop_front();
            m_rowOfPortion = 0;
        }
        ++m_row;
        m_texts.clear();
        m_values.begin(names.size());
        const RowsByName::Portion& portion = portions.front();
        for (uint32_t record = portion.rows[m_rowOfPortion++]; record != kNone; record = portion.records[record].around)
            addFields(portion, portion.records[record]);
        values = m_values.values();
        return true;
    }

    Place at() const override { return {u"row", m_row}; }

private:
    XmlRows(const RFNamedRequest& request, const ShrXmlFile& file) : m_found(file.size()) {
        hasNames = request.hasNames;
        if (!file)
            throw RFUnreadableFile(RF_IMPORT_BAD_XML, u"it cannot be read");
        if (const std::optional<ShrXmlError> error = ShrReadXml(file.input(), m_found))
            throw RFUnreadableFile(RF_IMPORT_BAD_XML, error->text());
        m_found.finish();
        if (m_found.tables.names.size() > 1)
            throw RFUnreadableFile(RF_IMPORT_BAD_NAMES, u"it has the rows of several tables: " +
                                                            rfListOfNames(m_found.tables.names) + u". Save one alone");
        names = m_found.names.names;
        unread = m_found.unread.names;
    }

    void addFields(const RowsByName::Portion& portion, const RowsByName::Record& record) {
        for (size_t i = record.firstField; i < record.fieldsEnd; ++i) {
            const RowsByName::Field& field = portion.fields[i];
            const std::u16string& text = m_texts.emplace_back(ShrFromUtf8(portion.textOf(field)));
            const bool isGiven = !text.empty() || m_found.tellsNulls;
            const bool isUnclear = text == u"NULL" && !m_found.tellsNulls && !m_found.tables.names.empty();
            m_values.add(field.name, {field.isNull ? Kind::null
                                      : isUnclear  ? Kind::nullOrWord
                                      : isGiven    ? Kind::text
                                                   : Kind::empty,
                                      text});
        }
    }

    RowsByName m_found;
    size_t m_rowOfPortion = 0;
    int64_t m_row = 0;
    std::deque<std::u16string> m_texts; // of the row, which stay where they are
    RFSparseRow m_values;
};

} // namespace

std::unique_ptr<RFNamedRows> rfOpenXmlRows(const RFNamedRequest& request) {
    return std::make_unique<XmlRows>(request);
}
