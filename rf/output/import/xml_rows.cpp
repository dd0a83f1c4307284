/*
 * Turns the events of an XML parser into rows of fields. RFXMLRowListener filters them first: it
 * strips prefixes, leaves out an inline schema with its wrapper, and passes the rest on as open,
 * addText and close. RowsByPlace collects one child of the root as a flat list of elements and,
 * when that child closes, decides whether it is a field, a row or a group of rows. Fields are
 * positions in one shared string, which therefore only grows until takeRows hands everything over
 * after the last event.
 */
#include "rf/output/import/xml_rows.h"

#include "runtime/text/text.h"
#include "runtime/xml/characters.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace {

// Without a colon find gives npos, and npos + 1 is 0, so the whole name is kept; "rs:data" gives
// "data".
std::string_view localName(std::string_view name) {
    return name.substr(name.find(':') + 1);
}

// The name alone is not enough, as data may have an element called schema. Some attribute must
// hold the namespace, whichever prefix it declares.
bool isSchema(std::string_view name, std::span<const ShrXmlListener::Attribute> attributes) {
    return localName(name) == "schema" && std::ranges::any_of(attributes, [](const auto& attribute) {
               return ShrFromUtf8(attribute.value) == kXmlSchemaNamespace;
           });
}

// Keeps one child of the root at a time.
class RowsByPlace final : public RFXMLRowFinder {
public:
    // The map's keys are views into m_columns, which is const and so never moves its strings. Of
    // columns with equal names the first is found. m_mostFields reads the size of m_columns and
    // has to be declared after it.
    RowsByPlace(std::vector<RFXMLNamedColumn> columns, size_t lastWanted)
        : m_columns(std::move(columns)), m_mostFields(lastWanted + m_columns.size()) {
        for (size_t i = 0; i < m_columns.size(); ++i)
            m_columnByName.try_emplace(m_columns[i].name, i);
    }

    RFXMLRows takeRows() override {
        // A report with groups and no rows writes the outermost header all the same.
        const auto importable = size_t(std::ranges::count(m_columns, true, &RFXMLNamedColumn::isImportable));
        if (m_rows.count() == 1 && m_rows.fields.size() < importable && !m_hasGroups && m_hasOnlyEmptyFields)
            return {};
        // Elements that hold only a text become rows only if nothing else did:
        // <r><a>1</a><b>2</b></r> gives the rows (1) and (2). Beside real rows they are dropped.
        if (m_rows.count() == 0)
            for (const RFXMLRows::Field& single : m_singles) {
                m_rows.fields.push_back(single);
                m_rows.ends.push_back(m_rows.fields.size());
            }
        return std::move(m_rows);
    }

private:
    // The elements stand in the order of the document: those below one reach up to its end.
    struct Element {
        std::string name;
        RFXMLRows::Field text;
        // One past the last element below it, and so also the index of its next sibling. For
        // <row><a/><b/></row> the ends are 3, 2 and 3.
        size_t end = 0;
    };

    void open(std::string_view name, std::span<const Attribute>) override {
        // The root is not listed; an empty prefix tells that it has not come yet.
        if (m_groupPrefix.empty())
            return void(m_groupPrefix = std::string(name) + "_group");
        m_open.push_back(m_count);
        // Entries are kept from one child of the root to the next, and only m_count goes back, so
        // their memory is used again.
        if (m_count == m_elements.size())
            m_elements.emplace_back();
        m_elements[m_count].name = name;
        m_elements[m_count++].text = {m_rows.texts.size(), 0};
    }

    void addText(std::string_view piece) override {
        // Only text before the first child element counts. In <a>x<b>y</b>z</a>, a keeps "x" and
        // the "z" is dropped. This also keeps each text in one piece, as a position and a size
        // require.
        if (!m_open.empty() && m_open.back() + 1 == m_count) {
            m_rows.texts += piece;
            m_elements[m_open.back()].text.size += piece.size();
        }
    }

    void close() override {
        if (m_open.empty())
            return;
        m_elements[m_open.back()].end = m_count;
        m_open.pop_back();
        if (!m_open.empty())
            return;
        if (isField(0))
            m_singles.push_back(m_elements[0].text);
        else
            addRowsOf(0);
        m_count = 0;
    }

    // The element for a row is empty when its groups hold all columns.
    bool isField(size_t index) const {
        const Element& element = m_elements[index];
        return element.end == index + 1 && (element.text.size > 0 || !element.name.starts_with(m_groupPrefix));
    }

    // Whether an element holds rows: its children that are no fields have one name.
    bool holdsRows(size_t index) const {
        const std::string* name = nullptr;
        for (size_t child = index + 1; child < m_elements[index].end; child = m_elements[child].end) {
            if (isField(child))
                continue;
            if (name && *name != m_elements[child].name)
                return false;
            name = &m_elements[child].name;
        }
        return name != nullptr;
    }

    // m_fields works as a stack: it holds the fields of the groups around, and is cut back at the
    // end. <g><n>A</n><r><x>1</x></r><r><x>2</x></r></g> gives (A, 1) and (A, 2). A group takes
    // its direct fields, also those behind its rows, before it goes into the rows; an element that
    // is a row takes the fields at every depth.
    void addRowsOf(size_t index) {
        const size_t around = m_fields.size(), end = m_elements[index].end;
        const bool isGroup = holdsRows(index);
        for (size_t child = index + 1; child < end; child = isGroup ? m_elements[child].end : child + 1)
            if (isField(child) && m_fields.size() < m_mostFields)
                m_fields.push_back(child);
        if (!isGroup)
            addRow(index > 0);
        for (size_t child = index + 1; isGroup && child < end; child = m_elements[child].end)
            if (!isField(child))
                addRowsOf(child);
        m_fields.resize(around);
    }

    void addRow(bool isInGroup) {
        m_hasGroups |= isInGroup;
        m_sorted = m_fields;
        // A group's fields that stand behind its rows were collected first, so sorting by index
        // restores the order of the document.
        if (isInGroup && !sortByColumns())
            std::ranges::sort(m_sorted);
        for (const size_t index : m_sorted) {
            m_rows.fields.push_back(index == kMissing ? RFXMLRows::Field() : m_elements[index].text);
            m_hasOnlyEmptyFields &= m_rows.fields.back().size == 0;
        }
        m_rows.ends.push_back(m_rows.fields.size());
    }

    // Fails at the first name that is no column, before m_sorted is touched. Otherwise the row
    // gets one entry for each importable column, with kMissing where no field came, so later
    // fields do not slip to the left. Of fields with one name the last counts.
    bool sortByColumns() {
        m_byColumn.assign(m_columns.size(), kMissing);
        for (const size_t index : m_fields) {
            const auto column = m_columnByName.find(m_elements[index].name);
            if (column == m_columnByName.end())
                return false;
            m_byColumn[column->second] = index;
        }
        m_sorted.clear();
        for (size_t column = 0; column < m_columns.size(); ++column)
            if (m_columns[column].isImportable)
                m_sorted.push_back(m_byColumn[column]);
        return true;
    }

    static constexpr size_t kMissing = SIZE_MAX;
    const std::vector<RFXMLNamedColumn> m_columns;
    const size_t m_mostFields; // or a small document with a wide group and many rows would fill the memory
    std::unordered_map<std::string_view, size_t> m_columnByName;
    std::string m_groupPrefix;
    std::vector<Element> m_elements;
    size_t m_count = 0;
    std::vector<size_t> m_open, m_fields, m_sorted, m_byColumn;
    std::vector<RFXMLRows::Field> m_singles; // children of the root that hold only a text
    bool m_hasGroups = false, m_hasOnlyEmptyFields = true;
    RFXMLRows m_rows;
};

} // namespace

// Tells the listener of the held-back root, once: later calls find no name and return. The
// attributes are views of the copies kept in the members.
void RFXMLRowListener::openRoot() {
    if (!m_rootName)
        return;
    std::vector<Attribute> attributes;
    for (const auto& [name, value] : m_rootAttributes)
        attributes.push_back({name, value});
    open(*std::exchange(m_rootName, std::nullopt), attributes);
    addText(m_rootText);
}

void RFXMLRowListener::startElement(std::string_view name, std::span<const Attribute> attributes) {
    if (++m_depth == 1) {
        m_rootName = localName(name);
        for (const Attribute& attribute : attributes)
            m_rootAttributes.emplace_back(attribute.name, attribute.value);
    } else if (m_rootName && isSchema(name, attributes)) {
        m_rootName.reset();
        m_isWrapped = m_isInSchema = true;
    } else if (!m_isInSchema) {
        openRoot();
        m_prefix = name.substr(0, name.size() - localName(name).size());
        open(localName(name), attributes);
    }
}

void RFXMLRowListener::endElement() {
    // A root without child elements is still held back here, and must be opened before it can be
    // closed.
    openRoot();
    if (!m_isInSchema && (m_depth > 1 || !m_isWrapped))
        close();
    // The schema stands at depth 2. The end of an element inside it leaves the depth at 2 or more
    // and the flag set; its own end leaves 1 and clears it.
    m_isInSchema &= --m_depth > 1;
}

void RFXMLRowListener::text(std::string_view piece) {
    if (m_rootName)
        m_rootText += piece;
    else if (!m_isInSchema && (m_depth > 1 || !m_isWrapped))
        addText(piece);
}

std::unique_ptr<RFXMLRowFinder> rfXmlRowsByPlace(std::vector<RFXMLNamedColumn> columns, size_t lastWanted) {
    return std::make_unique<RowsByPlace>(std::move(columns), lastWanted);
}
