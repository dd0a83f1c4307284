/*
 * Sorts row numbers by turning every key into unsigned codes first, so that the sort itself mostly
 * compares plain numbers. rfSortRowNumbers makes a KeyColumn for each key, feeds it all rows in
 * turn and finishes it; PackedKeys then joins the leading codes into one number per row. Only
 * where these are equal do the remaining keys and, if need be, the values themselves decide.
 * KeyColumn and PackedKeys count by place in the given list, not by row number. Finishing must
 * come after the last row and before packing, because it gives texts their codes and turns
 * descending keys round.
 */
#include "rf/engine/rows/operations/sort_order.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/operations/read_ahead.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/row_memory.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <bit>
#include <unordered_map>

namespace {

// Values as unsigned numbers that sort like the values. 0 is kept for null, and the complement of a code, which sorts
// the other way round, is never 0 either.
uint64_t codeOfNumber(double value) {
    constexpr uint64_t kSign = uint64_t(1) << 63;
    // The bits of a positive double already rise with its value, so it only gets the top bit to
    // stand above the negative ones. Those fall as their bits rise, hence the complement: -2, -1
    // and 1 become codes starting with hex 3FFF, 400F and BFF0. Comparing with 0 first makes -0.0
    // and 0.0 one code.
    uint64_t bits = std::bit_cast<uint64_t>(value == 0 ? 0.0 : value);
    return bits & kSign ? ~bits : bits | kSign;
}

uint64_t codeOfInteger(int64_t value) {
    // Moves the values up by 2^62, so that -5 comes just below 0 and neither gets the code 0.
    return uint64_t(value) + (uint64_t(1) << 62);
}

uint64_t codeOfDateTime(const RFDateTime& value, RFValueType type) {
    // Not a true count of days, but it rises with the date, since no month has more than 31 days.
    // Year 124, month 3, day 5 gives (124 * 12 + 3) * 32 + 5 = 47717. A part that is missing or
    // does not belong to the type counts as 0.
    int64_t day = type == RFValueType::time || !value.hasDate()
                      ? 0
                      : ((int64_t(value.yearSince1900) * 12 + value.month) * 32 + value.day);
    int64_t time =
        type == RFValueType::date || !value.hasTime()
            ? 0
            : ((int64_t(value.hour) * 60 + value.minute) * 60 + value.second) * 1'000'000 + value.microseconds;
    constexpr int64_t kDay = 24 * 60 * 60 * int64_t(1'000'000);
    return codeOfInteger(day * kDay + time);
}

// The first code units of a text. Different texts may have the same code.
uint64_t codeOfCodeUnits(std::u16string_view text) {
    uint64_t code = 0;
    for (size_t i = 0; i < 4; i++)
        code = code << 16 | (i < text.size() ? text[i] : 0);
    // Halving makes room for the + 1 that keeps 0 free for null. It costs the last bit of the
    // fourth unit: "abcb" and "abcc" share a code, and compare has to look at the texts.
    return (code >> 1) + 1;
}

// One sort key: a code for every row and, where different values may have the same code, the values themselves.
class KeyColumn {
public:
    // The key is kept by reference and must outlive this object. For a plain column the evaluator
    // is passed by and the item read directly.
    KeyColumn(const RFSortKey& key, size_t rows) : m_key(key), m_column(rfExprPlainColumn(*key.key->tree)) {
        m_codes.reserve(rows);
    }

    void add(RFExprEvaluator& evaluator) {
        RFValueView value = m_column ? evaluator.context.table.primary.item(evaluator.context.row, m_column)
                                     : evaluator.value(*m_key.key->tree);
        if (!value.isNull())
            m_type = value.type;
        if (rfIsText(value.type) || value.type == RFValueType::decimal) {
            // Texts in rows stay where they are during a sort.
            m_values.resize(m_codes.size());
            m_values.push_back(m_column && rfIsText(value.type) && !value.isNull() ? RFItem::ofText(value.text)
                                                                                   : rfMakeItem(m_texts, value));
        }
        // Texts get 0 for now, like nulls; their real codes can be made only when all of them are
        // known.
        m_codes.push_back(value.isNull() || rfIsText(value.type) ? 0 : codeOf(value));
    }

    const RFExprNode& tree() const { return *m_key.key->tree; }

    // To be called when all rows are there.
    void finish(RFWorkSteps& steps) {
        // Either no row has a value here or all have one, if only an empty one. No values at all
        // is the sign that codes alone decide.
        m_values.resize(m_values.empty() ? 0 : m_codes.size());
        if (rfIsText(m_type) && !rankTexts(steps))
            codeTexts(steps);
        // Comes after the text codes are made, so that they are turned too. Null keeps its 0 and
        // thus stays first.
        if (m_key.isDescending) {
            for (uint64_t& code : m_codes)
                code = code ? ~code : 0;
        }
    }

    uint64_t code(int row) const { return m_codes[row]; }
    const std::vector<uint64_t>& codes() const { return m_codes; }
    bool isExact() const { return m_values.empty(); }
    int compare(int a, int b) const {
        if (m_codes[a] != m_codes[b])
            return m_codes[a] < m_codes[b] ? -1 : 1;
        if (isExact() || m_codes[a] == 0)
            return 0;
        int order = compareValues(m_values[a].view(m_type), m_values[b].view(m_type));
        // Only the order of the values is turned here; the codes compared above were already
        // turned by finish.
        return m_key.isDescending ? -order : order;
    }

private:
    uint64_t codeOf(const RFValueView& value) const {
        switch (value.type) {
        case RFValueType::number:
        case RFValueType::real:
            return codeOfNumber(value.asNumber());
        case RFValueType::longInteger:
            return codeOfInteger(value.longInteger);
        case RFValueType::unsignedLong:
            return codeOfInteger(value.unsignedLong);
        case RFValueType::decimal: {
            // The limit keeps the sum in codeOfInteger above 0 and below 2^63. Decimals beyond it
            // share a code, but their values are kept as well, and compare tells them apart.
            constexpr int64_t kLimit = int64_t(1) << 61;
            int64_t integer = value.decimal.toInteger().value_or(value.decimal.isNegative() ? -kLimit : kLimit);
            return codeOfInteger(std::clamp(integer, -kLimit, kLimit));
        }
        default:
            return codeOfDateTime(value.dateTime, value.type);
        }
    }

    int compareValues(const RFValueView& a, const RFValueView& b) const {
        return m_key.isBinary && rfIsText(m_type) ? a.text.compare(b.text) : rfCompareValues(a, b);
    }

    // Where texts repeat, only the different ones are compared: a text's code is its rank among them. False when there
    // are too many.
    bool rankTexts(RFWorkSteps& steps) {
        constexpr size_t kMost = 20'000;
        std::unordered_map<std::u16string_view, uint64_t> ranks;
        std::vector<std::unordered_map<std::u16string_view, uint64_t>::value_type*> entries(m_values.size());
        for (size_t row = 0; row < m_values.size(); row++) {
            steps.next();
            if (m_values[row].isNull())
                continue;
            // Pointers to entries of an unordered_map stay valid while it grows, so each row can
            // remember its entry and read the rank later without another search.
            entries[row] = &*ranks.try_emplace(m_values[row].view(m_type).text).first;
            if (ranks.size() > kMost)
                return false;
        }
        std::vector<std::u16string_view> sorted;
        for (const auto& [text, rank] : ranks)
            sorted.push_back(text);
        std::stable_sort(sorted.begin(), sorted.end(), [&](std::u16string_view a, std::u16string_view b) {
            steps.next();
            return compareValues(RFValueView::ofText(a), RFValueView::ofText(b)) < 0;
        });
        for (size_t i = 0; i < sorted.size(); i++)
            ranks[sorted[i]] = i + 1;
        // For "b", "a", "b" and a null, the ranks are 1 for "a" and 2 for "b", and the codes
        // become 2, 1, 2, 0.
        for (size_t row = 0; row < m_values.size(); row++)
            m_codes[row] = entries[row] ? entries[row]->second : 0;
        m_values.clear();
        return true;
    }

    // Makes codes of the characters that follow the common beginning of all texts.
    void codeTexts(RFWorkSteps& steps) {
        // A code covers only the start of a text, so a shared beginning would use it up. With
        // "INV-2023-001" and "INV-2023-017", "INV-2023-0" is dropped and the codes are made of
        // "01" and "17".
        std::optional<std::u16string_view> common;
        for (const RFItem& item : m_values) {
            if (item.isNull())
                continue;
            std::u16string_view text = item.view(m_type).text;
            if (!common)
                common = text;
            common = common->substr(0, std::mismatch(common->begin(), common->end(), text.begin(), text.end()).first -
                                           common->begin());
        }
        while (common && !common->empty() && ShrIsAlphabetic(common->back())) // it may be half of a letter like "ch"
            common->remove_suffix(1);
        for (size_t row = 0; row < m_values.size(); row++) {
            steps.next();
            if (m_values[row].isNull())
                continue;
            std::u16string_view text = m_values[row].view(m_type).text.substr(common->size());
            // The shortened text replaces the whole one, so compare skips the common beginning
            // too.
            m_values[row] = RFItem::ofText(text);
            m_codes[row] = m_key.isBinary ? codeOfCodeUnits(text) : (ShrLocalePrefix(text) >> 1) + 1;
        }
    }

    const RFSortKey& m_key;
    const int m_column;
    RFValueType m_type = RFValueType::none;
    std::vector<uint64_t> m_codes;
    std::vector<RFItem> m_values;
    RFRowMemory m_texts;
};

// The codes of as many keys as fit into one number: most comparisons need nothing else.
class PackedKeys {
public:
    // Needs at least one key and one row. Each key takes only the bits that its range of codes
    // needs: codes 5 to 7 take two, and a second key with codes 0 and 1 takes one more. A row with
    // 7 and 1 is packed as (7 - 5) * 2 + 1 = 5.
    explicit PackedKeys(const std::vector<std::unique_ptr<KeyColumn>>& columns)
        : m_columns(columns), m_packed(columns[0]->codes().size()) {
        int free = 64;
        for (m_next = 0; m_next < columns.size() && free > 0; m_next++) {
            const std::vector<uint64_t>& codes = columns[m_next]->codes();
            auto [lowest, highest] = std::minmax_element(codes.begin(), codes.end());
            uint64_t base = *lowest;
            int width = std::bit_width(*highest - base);
            // When too few bits are left, the key gives its highest ones. The break below then
            // comes before m_next moves on, so compareRest starts with this same key.
            int cut = std::max(width - free, 0);
            if (width > 0) {
                for (size_t row = 0; row < codes.size(); row++)
                    m_packed[row] =
                        (width - cut == 64 ? 0 : m_packed[row] << (width - cut)) | (codes[row] - base) >> cut;
            }
            free -= width - cut;
            if (cut > 0 || !columns[m_next]->isExact())
                break; // equal codes leave this key open
        }
    }

    uint64_t operator[](size_t row) const { return m_packed[row]; }
    // The order of two rows whose packed codes are equal.
    int compareRest(int a, int b) const {
        int order = 0;
        for (size_t i = m_next; order == 0 && i < m_columns.size(); i++)
            order = m_columns[i]->compare(a, b);
        return order;
    }

private:
    const std::vector<std::unique_ptr<KeyColumn>>& m_columns;
    std::vector<uint64_t> m_packed;
    size_t m_next = 0; // the first key that is not decided by the packed codes
};

} // namespace

std::vector<RFSortKey> rfSoundSortKeys(std::vector<RFSortKey> keys) {
    std::erase_if(keys, [](const RFSortKey& key) { return key.key->deferred; });
    return keys;
}

void rfSortRowNumbers(RFInstance& instance, std::span<const RFSortKey> keys, std::vector<int>& rows,
                      const RFDataWork* work) {
    RFRowPass pass(*instance.columns);
    std::vector<std::unique_ptr<KeyColumn>> columns;
    for (const RFSortKey& key : keys) {
        if (key.key && key.key->tree)
            columns.push_back(std::make_unique<KeyColumn>(key, rows.size()));
    }
    // PackedKeys reads the first key and the lowest code, so neither list may be empty from here
    // on.
    if (columns.empty() || rows.empty())
        return;

    RFExprEvaluator evaluator({instance, *instance.columns});
    RFReadAhead readAhead(instance.columns->primary);
    for (const auto& column : columns)
        readAhead.add(column->tree());
    RFWorkSteps steps(work);
    for (int row : rows) {
        steps.next();
        readAhead.at(row);
        evaluator.context.row = row;
        evaluator.moveTo(instance.columns->primary.row(row)); // without neighbours: their order is not known yet
        for (auto& column : columns)
            column->add(evaluator);
    }
    for (auto& column : columns)
        column->finish(steps);

    // The place finds the codes of the row, and the row is what the caller gets back. They differ
    // when only some rows are sorted: for rows 7 and 3 the places are 0 and 1.
    struct Entry {
        uint64_t code;
        int place;
        int row;
    };
    PackedKeys packed(columns);
    std::vector<Entry> entries(rows.size());
    for (size_t place = 0; place < rows.size(); place++)
        entries[place] = {packed[place], int(place), rows[place]};
    std::stable_sort(entries.begin(), entries.end(), [&](const Entry& a, const Entry& b) {
        steps.next();
        if (a.code != b.code)
            return a.code < b.code;
        return packed.compareRest(a.place, b.place) < 0;
    });
    // The caller's list is written only now, so work that is given up during the sort leaves it as
    // it was.
    std::transform(entries.begin(), entries.end(), rows.begin(), [](const Entry& entry) { return entry.row; });
}

int rfCompareRows(RFInstance& instance, std::span<const RFSortKey> keys, int row, int otherRow) {
    // The sort is stable, so equal rows come back as they went in, and the two results differ.
    // Rows 4 and 9 give 4, 9 and 9, 4 if they are equal, but 9, 4 twice if 9 comes first.
    std::vector<int> forwards = {row, otherRow}, backwards = {otherRow, row};
    rfSortRowNumbers(instance, keys, forwards);
    rfSortRowNumbers(instance, keys, backwards);
    if (row == otherRow || forwards != backwards)
        return 0; // equal rows keep their order
    return forwards[0] == row ? -1 : 1;
}
