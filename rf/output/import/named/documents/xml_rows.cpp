// XML, as a document or by the places of its elements.
#include "rf/output/import/xml_rows.h"
#include "rf/output/import/import.h"
#include "rf/output/import/named/documents/document_rows.h"
#include "runtime/text/utf8.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace {

using Kind = RFNamedValue::Kind;

// Attributes such as xmlns and xsi:nil hold no values.
bool isAboutXml(std::string_view attribute) {
    return attribute == "xmlns" || attribute.starts_with("xmlns:") || attribute.starts_with("xml:") ||
           attribute.starts_with("xsi:");
}

// Databases write <field name="price">7.50</field> where others have an element for each column.
bool isFieldOfDatabase(std::string_view name, std::span<const ShrXmlListener::Attribute> attributes) {
    // The count is tested first, so find_if surely finds an attribute. With a second attribute of
    // its own, as in <field name="price" type="x">, the element is an ordinary one.
    const auto isOwn = [](const auto& attribute) { return !isAboutXml(attribute.name); };
    return (name == "field" || name == "column") && std::ranges::count_if(attributes, isOwn) == 1 &&
           std::ranges::find_if(attributes, isOwn)->name == "name";
}

// Turns the parser's tags into begin and end calls of the listener and finds a path in m_paths for
// the elements and attributes. m_open is the stack of what is open, innermost last. It also holds
// tables for which the document has no tag; they get a begin and an end too, so that the calls
// stay balanced.
class XmlElements final : public RFXMLRowListener {
public:
    XmlElements(RFFilePaths& paths, RFElementListener& listener) : m_paths(paths), m_listener(listener) {}

private:
    struct Open {
        uint32_t path;
        std::string prefix = {};
        std::string name = {}; // that it has as an attribute
        bool isTable = false;  // it stands around the next one without being an element
    };

    // The first field in an element opens a table between the two, and the next ones find it open:
    // <row><field name="id">1</field><field name="price">2</field></row> becomes a row, in it a
    // table, and in that id and price. The outermost element is entered as it stands, since
    // beginTable needs one around it.
    void open(std::string_view name, std::span<const Attribute> attributes) override {
        if (m_open.empty() || !isFieldOfDatabase(name, attributes))
            return enter(name, attributes);
        if (!m_open.back().isTable)
            beginTable();
        const auto isName = [](const Attribute& attribute) { return attribute.name == "name"; };
        // The others may hold xsi:nil, by which enter tells a null from a text.
        std::vector<Attribute> others;
        std::ranges::remove_copy_if(attributes, std::back_inserter(others), isName);
        enter(std::ranges::find_if(attributes, isName)->value, others);
    }

    void enter(std::string_view name, std::span<const Attribute> attributes) {
        // A prefix counts only where it differs from that of the element around: in <a:order>,
        // <a:id> is plain id, but <b:id> has its prefix put before the name, so that the two do
        // not share a path.
        const bool isForeign = !m_open.empty() && !prefix().empty() && prefix() != m_open.back().prefix;
        const std::string whole = isForeign ? std::string(prefix()) + std::string(name) : std::string();
        const uint32_t path = pathBelow(isForeign ? whole : name, false);
        m_paths.all[path].isPrefixed = isForeign;
        // Pushed after its own path is found and before those of its attributes, as pathBelow
        // looks below the innermost open element.
        m_open.push_back({.path = path, .prefix = std::string(prefix())});
        m_values.clear();
        Kind kind = Kind::text;
        for (const Attribute& attribute : attributes) {
            if (attribute.name == "xsi:nil" && attribute.value != "false" && attribute.value != "0")
                kind = Kind::null;
            if (isAboutXml(attribute.name))
                continue;
            // Without a colon, npos + 1 is 0 and the whole name is kept.
            const std::string_view own = attribute.name.substr(attribute.name.find(':') + 1);
            m_values.push_back({pathBelow(own, true), attribute.value});
            if (own == "name")
                m_open.back().name = attribute.value;
        }
        m_paths.tellsNulls |= kind == Kind::null;
        m_listener.begin(m_open.back().path, kind, m_values);
    }

    // Rows of all tables have one name in some dumps, and what holds them is called like the table.
    void beginTable() {
        // In <table_data name="orders"><row> the row has no name, so that of the element around it
        // is taken. Where <table name="orders"> holds the fields itself, its own name comes first.
        std::string table = m_open.back().name;
        if (table.empty() && m_open.size() > 1)
            table = m_open[m_open.size() - 2].name;
        const uint32_t path = pathBelow(table, false);
        m_paths.all[path].isTable = true;
        m_open.push_back({.path = path, .isTable = true});
        m_listener.begin(path, Kind::text);
    }

    void addText(std::string_view piece) override {
        if (!m_open.empty() && m_listener.takesText())
            m_listener.addText(ShrFromUtf8(piece));
    }

    void close() override {
        // The parser knows nothing of an inserted table. The end of a field leaves the table open
        // for the next field; the end of the element around finds the table on top and closes
        // both.
        for (bool isRowOfTable = true; isRowOfTable;) { // which ends with the element around it
            isRowOfTable = m_open.back().isTable;
            m_open.pop_back();
            m_listener.end();
        }
    }

    uint32_t pathBelow(std::string_view name, bool isAttribute) {
        m_name.clear();
        shrAppendUtf16(m_name, name);
        if (!m_open.empty())
            return m_paths.find(m_open.back().path, m_name, isAttribute);
        // A further outermost element of the same name shares path 0, and one with another name is
        // put below it, so that the paths remain one tree.
        const bool isRoot = m_paths.all.empty() || m_paths.all[0].name == m_name; // a schema may have stood before it
        return m_paths.find(isRoot ? RFFilePath::kNone : 0, m_name);
    }

    RFFilePaths& m_paths;
    RFElementListener& m_listener;
    std::vector<Open> m_open;
    std::vector<RFElementListener::Attribute> m_values;
    std::u16string m_name;
};

ShrXmlFile open(const RFNamedRequest& request) {
    ShrXmlFile file(request.file);
    return file ? std::move(file) : throw RFUnreadableFile(RF_IMPORT_BAD_XML, u"it cannot be read");
}

void hear(const ShrXmlFile& file, ShrXmlListener& listener) {
    // The listener keeps what it heard before the error; the exception stops callers from going on
    // with half a document.
    if (const std::optional<ShrXmlError> error = ShrReadXml(file.input(), listener))
        throw RFUnreadableFile(RF_IMPORT_BAD_XML, error->text());
}

class XmlRows final : public RFDocumentRows {
public:
    // The file is opened before the body runs, so that findPaths can already have it told.
    explicit XmlRows(const RFNamedRequest& request) : m_file(open(request)) { findPaths(); }

private:
    void tell(RFElementListener& listener) override {
        XmlElements elements(paths, listener);
        hear(m_file, elements);
    }

    const ShrXmlFile m_file;
};

class XmlRowsByPlace final : public RFNamedRows {
public:
    // Reads the whole document at once and keeps its rows. The names are empty strings, as many as
    // the first row has fields, and there are none without rows.
    explicit XmlRowsByPlace(const RFNamedRequest& request) {
        constexpr size_t kMostFields = 1 << 16;
        hasNames = false;
        const std::unique_ptr<RFXMLRowFinder> finder = rfXmlRowsByPlace({}, kMostFields);
        hear(open(request), *finder);
        m_rows = finder->takeRows();
        if (m_rows.count() > 0)
            names.resize(m_rows.row(0).size());
    }

    // The row is already counted by next, so the first one is 1.
    Place at() const override { return {u"row", int64_t(m_row)}; }

private:
    bool next() override {
        if (m_row == m_rows.count())
            return false;
        // A deque leaves its strings in place as it grows, so a view of an earlier field's text
        // stays valid until the next row clears them.
        m_texts.clear();
        values.clear();
        for (const RFXMLRows::Field& field : m_rows.row(m_row++)) {
            m_texts.push_back(ShrFromUtf8(std::string_view(m_rows.texts).substr(field.at, field.size)));
            values.push_back({m_texts.back().empty() ? Kind::empty : Kind::text, m_texts.back()});
        }
        return true;
    }

    RFXMLRows m_rows;
    size_t m_row = 0;
    std::deque<std::u16string> m_texts;
};

} // namespace

std::unique_ptr<RFNamedRows> rfOpenXmlRows(const RFNamedRequest& request) {
    if (request.hasNames)
        return std::make_unique<XmlRows>(request);
    return std::make_unique<XmlRowsByPlace>(request);
}
