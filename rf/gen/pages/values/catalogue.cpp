/*
 * Answers what a select's tables, views and functions are made of, asking the database and
 * remembering each answer by name. A table is described by its columns, keys and loose columns.
 * For a view, its text goes to RFSelectValues together with this catalogue, so relationOf can be
 * entered again while an outer call is still reading. That is why placeholders, a depth count and
 * stable entries matter here.
 */
#include "rf/gen/pages/values/catalogue.h"

#include "rf/gen/pages/values/select_values.h"
#include "rf/gen/pages/values/words.h"
#include "runtime/database/describe/describe.h"

#include <algorithm>

namespace {

// Has a doubt but no columns, so a search for a column in it finds nothing.
RFRelation unknown(std::u16string doubt) {
    RFRelation relation;
    relation.doubt = std::move(doubt);
    relation.rows = {RFCounted()};
    return relation;
}

} // namespace

const RFRelation& RFCatalogue::relationOf(std::u16string_view name) {
    constexpr size_t kMostRelations = 200;
    constexpr int kDeepestView = 20;
    if (const auto known = m_relations.find(name); known != m_relations.end())
        return known->second;
    // This entry ends the recursion for views that refer to themselves.
    RFRelation& relation = m_relations[std::u16string(name)] = unknown(u"there are too many views behind it");
    // The new entry is already counted: the 201st name is not read and keeps its placeholder, as
    // does a name met 20 reads deep.
    if (m_relations.size() > kMostRelations || m_depth == kDeepestView)
        return relation;
    ++m_depth;
    RFRelation read = this->read(name);
    --m_depth;
    // Nested reads may have added entries since `relation` was bound, so m_relations must be a
    // container whose references survive insertion.
    return relation = std::move(read);
}

bool RFCatalogue::givesSets(std::u16string_view function) {
    const auto [known, isNew] = m_functions.try_emplace(std::u16string(function));
    if (isNew)
        known->second = ShrDbGivesSets(m_transaction, function);
    return known->second;
}

// Servers compare columns of two collations by the stricter one, or refuse to. SQLite takes that of the first column.
std::vector<std::u16string> RFCatalogue::looseColumns(std::u16string_view table) {
    // Stays empty unless the dialect has columnsTakeAll. The statement is prepared only to be
    // described; no row is fetched.
    std::vector<std::u16string> names;
    const auto statement =
        dialect().columnsTakeAll ? ShrDbPrepare(m_transaction, u"select * from " + std::u16string(table)) : nullptr;
    for (const ShrDbColumn& column : statement ? statement->describe() : std::vector<ShrDbColumn>())
        if (column.isLoose)
            names.push_back(column.name);
    return names;
}

RFRelation RFCatalogue::read(std::u16string_view name) {
    const std::vector<ShrDbHeldColumn> columns = ShrDbHeldColumns(m_transaction, name);
    if (const std::optional<std::u16string> text = ShrDbViewText(m_transaction, name))
        return readView(name, *text, columns);
    const std::vector<std::u16string> naming = ShrDbNamingColumns(m_transaction, name), loose = looseColumns(name);
    // Entries are only added, so no two tables share a number: a view asked for first is entry 1,
    // and the table it reads gets 2.
    const int number = int(m_relations.size()); // its own entry is among them
    RFRelation relation;
    relation.isWhole = !columns.empty();
    relation.rows = {{number}};
    for (const ShrDbHeldColumn& column : columns) {
        const bool isKey = std::ranges::count(naming, column.name) > 0;
        // `counted` pairs the table's number with the column's place, taken before the column is
        // added: the second column of table 2 gets {2, 1}.
        relation.add(column.name, {.addend = isKey ? RFAddend::key : rfAddendCalled(column.name),
                                   .held = column.held,
                                   .isPlain = true,
                                   .isLoose = std::ranges::count(loose, column.name) > 0,
                                   .counted = {{number, int(relation.columns().size())}}});
    }
    const auto add = [&](std::vector<RFRelation::Key>& keys, const std::vector<std::u16string>& names) {
        RFRelation::Key key;
        for (const std::u16string& column : names)
            if (const std::optional<size_t> place = relation.find(column))
                key.push_back(*place);
        // A key counts only with all its columns. If (a, b) were kept as (a) because b was not
        // found, a alone would pass for unique.
        if (!key.empty() && key.size() == names.size())
            keys.push_back(std::move(key));
    };
    add(relation.keys, ShrDbGetKeyColumns(m_transaction, name));
    for (const std::vector<std::u16string>& unique : ShrDbUniqueKeys(m_transaction, name))
        add(relation.uniqueKeys, unique);
    return relation;
}

RFRelation RFCatalogue::readView(std::u16string_view name, std::u16string_view text,
                                 const std::vector<ShrDbHeldColumn>& columns) {
    const RFRelation inner = RFSelectValues(*this, text).result();
    RFRelation view;
    view.isWhole = true;
    view.rows = inner.rows;
    // Without a match by position, neither values nor keys can be assigned to columns, so each
    // column gets a doubt and only the rows are taken over.
    if (inner.columns().size() != columns.size()) {
        for (const ShrDbHeldColumn& column : columns)
            view.add(column.name, {.held = column.held,
                                   .counted = {RFCounted()},
                                   .doubt = u"nobody can tell how the view " + std::u16string(name) + u" computes it"});
        return view;
    }
    // Keys hold places of columns, which stay valid because the loop below adds the columns in the
    // same order.
    view.keys = inner.keys;
    view.requirements = inner.requirements;
    for (size_t i = 0; i < columns.size(); ++i) {
        RFSelectValue value = inner.columns()[i].value;
        // What the database says of the column wins over what was derived from the text, unless it
        // is unknown.
        value.held = columns[i].held == ShrDbHeld::unknown ? value.held : columns[i].held;
        view.add(columns[i].name, std::move(value));
    }
    return view;
}
