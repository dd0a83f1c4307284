/*
 * Finds out which expression of the report's select gives each column, so that computed columns
 * can be told from others. The result is kept with the report instance and worked out again when
 * the select text or the number of columns changes. A column without a known expression has -1 and
 * does not count as computed.
 */
#include "rf/engine/rows/store/selected_columns.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Pairs the fetched columns with the select list in order. If columns 1 and 3 are fetched and 2 is
// not, the first two entries go to 1 and 3, and 2 keeps -1.
std::vector<int> givenBy(const ShrSqlTree& tree, const std::vector<RFColumnDef>& columns) {
    std::vector<int> given(columns.size(), -1);
    const ShrSqlSelect& select = tree.selects[size_t(tree.top)];
    const auto isMissing = [](const ShrSqlColumn& column) { return ShrTrim(column.text).empty(); };
    if (!select.isUnderstood || std::ranges::any_of(select.columns, isMissing)) // the database will tell
        return given;
    size_t place = 0;
    for (size_t number = 1; number < columns.size() && place < select.columns.size(); ++number) {
        if (!columns[number].isFetched())
            continue;
        const int value = select.columns[place++].value;
        // From here on the pairing is not certain, so this column and later ones keep -1.
        if (value < 0 || tree.nodes[size_t(value)].kind == ShrSqlNode::Kind::everyone)
            break;
        given[number] = value;
    }
    return given;
}

} // namespace

bool RFSelectedColumns::isComputed(int column) const {
    using Kind = ShrSqlNode::Kind;
    constexpr Kind kKinds[] = {Kind::number, Kind::text, Kind::null, Kind::operation, Kind::call, Kind::choice};
    // A negative number becomes very large as size_t, so it gives -1 like one beyond the list.
    const int node = size_t(column) < given.size() ? given[size_t(column)] : -1;
    return node >= 0 && std::ranges::find(kKinds, tree.nodes[size_t(node)].kind) != std::end(kKinds);
}

const RFSelectedColumns& RFSelectedColumns::of(const RFColumnTable& table) {
    const RFTable* const definition = table.instance.report ? table.instance.report->table.get() : nullptr;
    const bool isSelect = definition && definition->kind == RFTableKind::select;
    RFSelectedColumns& known = table.instance.states.of<RFSelectedColumns>();
    if (known.given.size() == table.columns.size() && known.select == (isSelect ? definition->source : u""))
        return known;
    known.select = isSelect ? definition->source : u"";
    known.tree = ShrSqlRead(known.select);
    known.given = givenBy(known.tree, table.columns);
    return known;
}
