/*
 * Keeps the categories of a chart in one list and moves the points of the series along when places
 * shift. A search takes one of three ways: halving while a sorted list is in order and of one
 * type, an index once searches have piled up, or a plain scan. m_type and m_isInOrder decide
 * whether halving is allowed, so noteType runs before an entry is stored. The index holds places
 * and views into the entries, so forgetPositions has to run before entries move or go. Labels and
 * index are made on demand, which means that const calls write too.
 */
#include "rf/graph/model/categories.h"

#include "rf/graph/model/graph.h"
#include "rf/graph/model/graph_values.h"
#include "rf/graph/model/insert_owned.h"

#include <algorithm>
#include <numeric>

namespace {
std::unique_ptr<const std::u16string> keptFormat(std::u16string_view format) {
    return format.empty() ? nullptr : std::make_unique<const std::u16string>(format);
}
} // namespace

// Has to agree with Equal: values that compare as equal must give the same hash, or the index
// misses them.
size_t BGRCATEGORY::Hash::operator()(const RFValueView& value) const {
    return zivHashValue(value);
}

bool BGRCATEGORY::Equal::operator()(const RFValueView& a, const RFValueView& b) const {
    return zivCompareValues(a, b) == 0;
}

BGRCATEGORY::BGRCATEGORY(BGRGRAPH& graph, const BGRCATEGORY& source)
    : m_graph(graph), m_sort(source.m_sort), m_type(source.m_type), m_isInOrder(source.m_isInOrder) {
    // Labels and index are not copied: the index would point into the entries of the source, and
    // labels depend on the default text of the chart.
    for (const auto& entry : source.m_entries)
        m_entries.push_back(std::make_unique<Entry>(
            Entry{entry->value, entry->colorTurn, keptFormat(entry->format ? *entry->format : u"")}));
}

const RFValue* BGRCATEGORY::GetAt(int position) const {
    return position >= 1 && position <= GetCount() ? &m_entries[size_t(position - 1)]->value : nullptr;
}

const std::u16string* BGRCATEGORY::label(int position) const {
    if (!GetAt(position))
        return nullptr;
    const Entry& entry = *m_entries[size_t(position - 1)];
    // A text is its own label, whatever format it was given. Other values take the format of the
    // entry, or else that of the chart's default text.
    if (!entry.label && entry.value.type() == RFValueType::string) {
        entry.label = std::make_unique<std::u16string>(entry.value.view().text);
    } else if (!entry.label) {
        QMCPPDISPLAYDEF text = m_graph.defaultText;
        if (entry.format)
            text.keepDisplayFormat(*entry.format);
        entry.label = std::make_unique<std::u16string>(text.Format(entry.value).text);
    }
    return entry.label.get();
}

int BGRCATEGORY::colorTurnOf(int position) const {
    const int turn = GetAt(position) ? m_entries[size_t(position) - 1]->colorTurn : 0;
    return turn > 0 ? turn : position;
}

int BGRCATEGORY::Find(const RFValueView& value) const {
    constexpr int kSearchesBeforeIndex = 16;
    auto isEqual = [&](const auto& entry) { return zivCompareValues(entry->value, value) == 0; };
    if (canHalve(value)) {
        const int place = sortedPlace(value);
        return place <= GetCount() && isEqual(m_entries[size_t(place - 1)]) ? place : -1;
    }
    // The first 16 searches scan; the 17th builds the index, and later ones use it until
    // forgetPositions. A value of another type than the list is always scanned for.
    if (value.type == m_type && (m_indexed > 0 || ++m_searches > kSearchesBeforeIndex))
        return findByHash(value);
    const auto found = std::ranges::find_if(m_entries, isEqual);
    return found == m_entries.end() ? -1 : int(found - m_entries.begin()) + 1;
}

int BGRCATEGORY::findByHash(const RFValueView& value) const {
    // Adds only what was appended since the last search: with 20 entries indexed and 21 in the
    // list, one. The views stay valid while the vector grows, because each entry has its own
    // allocation. Of equal values, emplace keeps the first place, as a scan would.
    for (; m_indexed < GetCount(); m_indexed++)
        m_positions.emplace(m_entries[size_t(m_indexed)]->value.view(), m_indexed + 1);
    const auto found = m_positions.find(value);
    return found == m_positions.end() ? -1 : found->second;
}

int BGRCATEGORY::sortedPlace(const RFValueView& value) const {
    const bool isAscending = m_sort == BGRSort::ascending;
    auto isGreater = [&](const auto& entry) { return zivCompareValues(entry->value, value) > 0; };
    if (canHalve(value)) {
        auto standsBefore = [&](const auto& entry) {
            return isAscending ? zivCompareValues(entry->value, value) < 0 : isGreater(entry);
        };
        // Values that arrive in order need just this one comparison. The test for an empty list
        // must come first, as back() needs an entry.
        if (m_entries.empty() || standsBefore(m_entries.back()))
            return GetCount() + 1;
        // In 10, 20, 30 ascending, 20 gives 2 and 25 gives 3; in 30, 20, 10 descending, 25 gives
        // 2.
        return int(std::ranges::partition_point(m_entries, standsBefore) - m_entries.begin()) + 1;
    }
    if (isAscending)
        return int(std::ranges::find_if(m_entries, isGreater) - m_entries.begin()) + 1;
    // Behind the last greater entry: 15 goes to place 3 of 30, 20, 10. With none greater it
    // becomes the first.
    return int(m_entries.rend() - std::find_if(m_entries.rbegin(), m_entries.rend(), isGreater)) + 1;
}

int BGRCATEGORY::Insert(const RFValue& value, int position, std::u16string_view format) {
    if (position < 0 || value.isNull())
        return zivRefuse(value.isNull() ? u"The category is null." : u"There is no such place among the categories.");
    if (const int found = Find(value); found > 0)
        return found;
    if (isSorted())
        position = sortedPlace(value);
    if (position == 0 || position > GetCount())
        position = GetCount() + 1;
    noteType(value.type());
    const bool isAppended = position > GetCount();
    zivInsertOwned(m_entries, size_t(position) - 1, std::make_unique<Entry>(Entry{value, 0, keptFormat(format)}));
    // An appended category has no points behind it to shift, and the index can simply grow.
    // Anywhere else each series gets an empty point at the same place, so that the later points
    // keep their categories.
    if (!isAppended) {
        forgetPositions();
        for (const auto& series : m_graph.allSeries())
            series->InsertEmptyItem(position);
    }
    m_graph.markChanged();
    return position;
}

int BGRCATEGORY::SetAt(int position, const RFValue& value) {
    if (position < 1)
        return 0;
    position = std::min(position, GetCount() + 1);
    forgetPositions();
    noteType(value.type());
    // The value stays where the caller wants it, even in a sorted list, so halving is off until
    // the list is sorted again or has been emptied.
    m_isInOrder = false;
    m_entries.resize(size_t(std::max(position, GetCount())));
    m_entries[size_t(position - 1)] = std::make_unique<Entry>(Entry{value});
    m_graph.markChanged();
    return position;
}

int BGRCATEGORY::Delete(const RFValueView& value) {
    const int position = Find(value);
    if (position < 1)
        return zivRefuse(u"There is no such category.");
    forgetPositions();
    m_entries.erase(m_entries.begin() + (position - 1));
    for (const auto& series : m_graph.allSeries())
        series->removeEntry(position);
    m_graph.markChanged();
    return kGraphDone;
}

void BGRCATEGORY::Clear() {
    forgetPositions();
    m_entries.clear();
    for (const auto& series : m_graph.allSeries())
        series->DeleteAllItems();
}

int BGRCATEGORY::SetSort(BGRSort sort) {
    if (sort == m_sort)
        return kGraphDone;
    m_sort = sort;
    m_graph.markChanged();
    // m_sort is already the new one here, since sortEntries reads it. An unsorted list keeps the
    // order it has.
    if (!m_graph.RefreshSampleData() && isSorted())
        sortEntries();
    return kGraphDone;
}

void BGRCATEGORY::sortEntries() {
    // Values of several types have no order among each other: each type keeps together, and null stands last.
    std::vector<int> order(m_entries.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, [&](int a, int b) {
        const RFValue &x = m_entries[size_t(a)]->value, &y = m_entries[size_t(b)]->value;
        if (x.isNull() || y.isNull())
            return !x.isNull();
        if (x.type() != y.type())
            return x.type() < y.type();
        return zivCompareValues(x, y) == (m_sort == BGRSort::ascending ? -1 : 1);
    });
    forgetPositions();
    std::vector<std::unique_ptr<Entry>> sorted;
    // order[k] is the old index of what now stands at k: 30, 10, 20 ascending gives 1, 2, 0. The
    // series get the same list for their points.
    for (const int index : order)
        sorted.push_back(std::move(m_entries[size_t(index)]));
    m_entries = std::move(sorted);
    m_isInOrder = true;
    // The points of a scatter graph have places of their own.
    if (m_graph.baseType() != BGRBaseType::scatter)
        for (const auto& series : m_graph.allSeries())
            series->reorder(order);
}

void BGRCATEGORY::noteType(RFValueType type) {
    m_isInOrder |= m_entries.empty();
    // One value of another type makes this none, and it stays none until a value enters an empty
    // list.
    m_type = m_entries.empty() || type == m_type ? type : RFValueType::none;
}

void BGRCATEGORY::forgetPositions() {
    if (m_indexed > 0)
        m_positions = {};
    m_indexed = m_searches = 0;
}
