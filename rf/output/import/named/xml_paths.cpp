/*
 * Turns the tags of an XML document into numbered paths, so that elements of one name in one place
 * share a number. A stack of open elements tells where a name belongs, and begin() and end() hand
 * the path on to the derived walk. Fields written with a name attribute go below an added table
 * level, which gives each column its own path. The outline walk notes what each path holds, and a
 * later walk over the same paths finds the same numbers.
 */
#include "rf/output/import/named/xml_paths.h"

#include "rf/output/import/named/book_sides.h"

#include <algorithm>

namespace {

// Only what the names of elements cannot say stands in such attributes.
bool isAboutXml(std::string_view attribute) {
    return attribute.starts_with("xml") || attribute.starts_with("xsi:");
}

// Databases write <field name="price">7.50</field> where others have an element for each column.
bool isFieldOfDatabase(std::string_view name, std::span<const ShrXmlListener::Attribute> attributes) {
    // An xsi:nil beside the name does not count. The number is checked first, so that find_if
    // surely has an attribute to point to.
    const auto isOwn = [](const auto& attribute) { return !isAboutXml(attribute.name); };
    return (name == "field" || name == "column") && std::ranges::count_if(attributes, isOwn) == 1 &&
           std::ranges::find_if(attributes, isOwn)->name == "name";
}

} // namespace

void RFXmlWalk::open(std::string_view name, std::span<const Attribute> attributes) {
    if (!m_open.empty() && isFieldOfDatabase(name, attributes)) {
        // The first field of a row opens the table level. It is on top of the stack again after
        // each field, so the next ones find it there.
        if (!paths.all[m_open.back().path].isTable)
            beginTable();
        const auto isName = [](const Attribute& attribute) { return attribute.name == "name"; };
        const std::string_view column = std::ranges::find_if(attributes, isName)->value;
        std::vector<Attribute> others;
        std::ranges::remove_copy_if(attributes, std::back_inserter(others), isName);
        return enter(column, others);
    }
    enter(name, attributes);
}

void RFXmlWalk::enter(std::string_view name, std::span<const Attribute> attributes) {
    m_open.push_back({pathBelow(name, false)});
    m_values.clear();
    bool isNull = false;
    for (const Attribute& attribute : attributes) {
        isNull |= attribute.name == "xsi:nil" && attribute.value != "false" && attribute.value != "0";
        if (isAboutXml(attribute.name))
            continue;
        const std::string_view own = attribute.name.substr(attribute.name.find(':') + 1);
        m_values.push_back({pathBelow(own, true), attribute.value});
        if (own == "name")
            m_open.back().name = attribute.value;
    }
    begin(m_open.back().path, m_values, isNull);
}

// Rows of all tables have one name in some dumps, and what holds them is called like the table.
void RFXmlWalk::beginTable() {
    // A row without a name takes that of the element around it: inside one named "books" the table
    // is called books.
    std::string table = m_open.back().name;
    if (table.empty() && m_open.size() > 1)
        table = m_open[m_open.size() - 2].name;
    const uint32_t path = pathBelow(table, false);
    paths.all[path].isTable = true;
    m_open.push_back({path});
    begin(path, {}, false);
}

void RFXmlWalk::close() {
    // The table level has no tag of its own, so it ends with the element that holds it, and end()
    // comes twice.
    if (paths.all[m_open.back().path].isTable) { // its row ends
        m_open.pop_back();
        end();
    }
    m_open.pop_back();
    end();
}

uint32_t RFXmlWalk::pathBelow(std::string_view name, bool isAttribute) {
    if (m_open.empty()) // a schema may have stood before the root
        return find(paths.all.empty() || paths.names[0] == name ? RFFilePath::kNone : 0, name, isAttribute);
    auto& [above, next, own] = m_open.back();
    const std::vector<uint32_t>& below = paths.all[above].below;
    // The place after the last one found is tried first, then that last one again, for a name that
    // repeats. With next at 0, next - 1 wraps to the largest number and fails the size check.
    for (const uint32_t place : {next, next - 1})
        if (place < below.size() && paths.all[below[place]].isAttribute == isAttribute &&
            paths.names[below[place]] == name) {
            next = place + 1;
            return below[place];
        }
    const uint32_t path = find(above, name, isAttribute);
    next = paths.all[path].place + 1;
    return path;
}

uint32_t RFXmlWalk::find(uint32_t above, std::string_view name, bool isAttribute) {
    const uint32_t path = paths.find(above, ShrFromUtf8(name), isAttribute);
    if (path == paths.names.size())
        paths.names.emplace_back(name);
    return path;
}

void RFXmlOutline::begin(uint32_t number, std::span<const Value> attributes, bool isNull) {
    RFFilePath& path = paths.all[number];
    ++path.count;
    path.hasAttributes |= !attributes.empty();
    paths.tellsNulls |= isNull;
    m_lastAround.resize(paths.all.size());
    if (!m_open.empty()) {
        paths.all[m_open.back().path].hasElements = true;
        // With two of one path in element 7, the first leaves a 7 here, and the second gets it
        // back and sets repeats. Numbers start at 1, so the 0 of a new entry fits no element.
        path.repeats |= std::exchange(m_lastAround[number], m_open.back().number) == m_open.back().number;
    }
    m_open.push_back({number, ++m_count});
}

void RFXmlOutline::addText(std::string_view piece) {
    if (m_open.empty())
        return;
    RFFilePath& path = paths.all[m_open.back().path];
    // isSide holds while each text so far names a side. One other word ends that, and later texts
    // are not even converted.
    if (path.hasText && !path.isSide)
        return;
    const std::u16string text = ShrFromUtf8(piece);
    if (const std::u16string_view word = ShrTrim(text); !word.empty()) {
        path.hasText = true;
        path.isSide = rfIsTaken(word).has_value();
    }
}
