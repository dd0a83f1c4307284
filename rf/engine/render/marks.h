// Marks of a report in its window: the object that has the focus, is hot (under the pointer) or pressed, the selected
// cells, and words that were found. Paper shows none of them.
#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

class RFGob;

// A weak pointer to an object. It becomes null when the object is destroyed, which hosts may do in any event.
class RFObjectRef {
public:
    RFObjectRef() = default;
    RFGob* get() const { return m_object ? *m_object : nullptr; }
    explicit operator bool() const { return get() != nullptr; }

private:
    friend class RFMarks;
    std::shared_ptr<RFGob*> m_object;
};

// An object as it stands in one row, counted from 0.
struct RFObjectInRow {
    RFObjectRef object = {};
    int row = -1;

    // Rows are compared only for objects in bands that belong to rows.
    bool is(const RFGob* other, int otherRow) const;
};

struct RFCellRange {
    int startRow = 0, endRow = 0; // counted from 0; `endRow` may be above `startRow`
    std::vector<RFObjectRef> objects = {};

    int firstRow() const { return std::min(startRow, endRow); }
    int lastRow() const { return std::max(startRow, endRow); }
};

class RFMarks {
public:
    RFObjectRef watch(const RFGob* object);
    void forget(const RFGob& object);
    bool isSelected(const RFGob& object, int row) const;

    RFObjectInRow focus; // the focus of an object that is not edited, while there is no current column
    RFObjectInRow hot;
    int hotChoice = -1; // among radio buttons
    RFObjectInRow pressed;
    bool isPressedDown = false; // the pointer is still over it
    std::vector<RFCellRange> cells;
    // The words that a search has found in the letter of a row
    std::u16string words; // folded
    int rowOfWords = -1;

private:
    std::unordered_map<const RFGob*, RFObjectRef> m_watched;
};
