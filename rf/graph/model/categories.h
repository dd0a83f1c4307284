// The categories of a chart, counted from 1. Point i of every series belongs to category i, and stays with it whatever
// is inserted, deleted or sorted here.
#pragma once

#include "rf/graph/model/graph_codes.h"
#include "runtime/value/value.h"

#include <memory>
#include <unordered_map>
#include <vector>

class BGRGRAPH;

class BGRCATEGORY {
public:
    explicit BGRCATEGORY(BGRGRAPH& graph) : m_graph(graph) {}
    BGRCATEGORY(BGRGRAPH& graph, const BGRCATEGORY& source);

    int GetCount() const { return int(m_entries.size()); }
    const RFValue* GetAt(int position) const; // null outside the list
    // As a text for hosts, which stays where it is until the category changes.
    const std::u16string* label(int position) const;
    int Find(const RFValueView&) const; // -1: none

    // Gives the position, also of an equal category that is there already. In a sorted list the order decides; else 0
    // appends. The format is that of its label.
    int Insert(const RFValue&, int position, std::u16string_view format = {});
    int SetAt(int position, const RFValue&); // appends behind the end
    int Delete(const RFValueView&);
    void Clear();

    // Which colour of the palette a category has as the slice of a pie: that of its position, until it is told another.
    int colorTurnOf(int position) const;
    void setColorTurn(int position, int turn) { m_entries[size_t(position) - 1]->colorTurn = turn; }

    BGRSort GetSort() const { return m_sort; }
    int SetSort(BGRSort);
    void forgetPositions(); // frees the index that many searches have built

private:
    struct Entry {
        RFValue value;
        int colorTurn = 0;
        std::unique_ptr<const std::u16string> format = {};  // of its label
        mutable std::unique_ptr<std::u16string> label = {}; // since somebody asked for it
    };
    struct Hash {
        size_t operator()(const RFValueView&) const;
    };
    struct Equal {
        bool operator()(const RFValueView&, const RFValueView&) const;
    };

    bool isSorted() const { return m_sort == BGRSort::ascending || m_sort == BGRSort::descending; }
    // The list is in order and all its values are of the value's type, so that halving finds it.
    bool canHalve(const RFValueView& value) const { return isSorted() && m_isInOrder && value.type == m_type; }
    int sortedPlace(const RFValueView&) const; // where an equal one stands, or else where it belongs
    int findByHash(const RFValueView&) const;
    void noteType(RFValueType);
    void sortEntries();

    BGRGRAPH& m_graph;
    std::vector<std::unique_ptr<Entry>> m_entries;
    BGRSort m_sort = BGRSort::ascending;
    RFValueType m_type = RFValueType::none; // of all entries; none when they differ
    bool m_isInOrder = true;

    // Positions of the first so many entries. Made when several searches follow each other without a change between.
    mutable std::unordered_map<RFValueView, int, Hash, Equal> m_positions;
    mutable int m_indexed = 0, m_searches = 0;
};
