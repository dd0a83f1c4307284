/*
 * Turns the keys and texts of posted entries into values and finds the rows they mean. FindRow()
 * tries the posted number first, then an index by the digest of the keys, which is made once for
 * each buffer. Digests only narrow the search, as the values are compared afterwards. Ids and
 * places are noted once and corrected when rows have moved, so the context has to outlive this
 * object and keep its entries.
 */
#include "rf/output/web/posts/posted_rows.h"
#include "rf/engine/objects/columns/edit_text.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/row_identity.h"

#include <algorithm>
#include <bit>

// Many servers count in numbers that no double can tell from their neighbours.
static uint64_t digestOf(const RFDecimal& number) {
    constexpr size_t kExactDigits = 15;
    const std::u16string text = number.toText();
    // Up to 15 characters, sign and point included, go through a double; longer numbers are hashed
    // as text. Adding 0.0 turns a negative zero into a plain one, whose bits differ.
    return text.size() > kExactDigits ? std::hash<std::u16string>()(text)
                                      : std::bit_cast<uint64_t>(number.toDouble() + 0.0);
}

uint64_t rfMixedDigest(uint64_t digest, const RFValueView& value) {
    uint64_t own = 0;
    if (value.isNull())
        own = 1;
    else if (rfIsText(value.type))
        own = std::hash<std::u16string_view>()(value.text);
    else if (value.type == RFValueType::decimal)
        own = digestOf(value.decimal);
    else if (rfIsNumeric(value.type))
        own = std::bit_cast<uint64_t>(value.asNumber() + 0.0);
    else if (const RFDateTime at = value.dateTime.withMidnight(); rfIsDateTime(value.type))
        own = uint64_t(at.hasDate() ? at.dayNumber() : 0) << 32 | uint64_t((at.hour * 60 + at.minute) * 60 + at.second);
    // The rotation makes the order count, so that keys 1, 2 and 2, 1 differ.
    digest = (std::rotl(digest, 23) ^ own ^ own >> 32) * 0x9E3779B97F4A7C15;
    return digest ^ digest >> 29;
}

std::optional<RFValue> rfPostedValue(const RFColumnTable& table, const RFActionChange::Item& item) {
    if (!table.isColumn(item.column))
        return std::nullopt;
    const RFColumnDef& definition = table.columns[size_t(item.column)];
    if (!item.text)
        return RFValueView(definition.type);
    std::optional<RFValue> value = RFValue::parse(*item.text, definition.type);
    // The region's way of writing is tried only when the form of the context fails, so a text that
    // can be read both ways has the meaning of the context.
    if (!value)
        value = rfParseForColumn(definition, *item.text, table.instance.formats.region());
    return value ? table.owner().fitToColumn(item.column, *value) : std::nullopt;
}

RFPostedRows::RFPostedRows(const RFInstance& instance, const RFActionContext& context)
    : m_instance(instance), m_context(context) {
    const std::vector<RFColumnDef>& columns = instance.columns->owner().columns;
    for (int column = 1; column < int(columns.size()); ++column)
        if (rfIsKey(columns[size_t(column)]))
            m_keys.push_back(column);
}

std::optional<RFPostedRows::Key> RFPostedRows::keyOf(const RFActionChange& change) const {
    // The entry must name all key columns in ascending order: where 1 and 3 are keys, 3, 1 or 1
    // alone is refused.
    if (!std::ranges::equal(change.keys, m_keys, {}, &RFActionChange::Item::column))
        return std::nullopt;
    Key key;
    for (const RFActionChange::Item& item : change.keys) {
        std::optional<RFValue> value = rfPostedValue(*m_instance.columns, item);
        if (!value)
            return std::nullopt;
        key.hash = rfMixedDigest(key.hash, *value);
        key.values.push_back(std::move(*value));
    }
    return key;
}

// Holds only the rows that some entry asks for.
RFPostedRows::Index& RFPostedRows::indexOf(const RFDataBuffer& rows) {
    const auto [found, isNew] = m_indexes.try_emplace(rows.GetKind());
    Index& index = found->second;
    if (!isNew)
        return index;
    // History and changes are both entered at the first question, since the rows are not gone
    // through again for this buffer.
    for (const auto* list : {&m_context.history, &m_context.changes})
        for (const RFActionChange& change : *list)
            if (const std::optional<Key> wanted = change.keys.empty() ? std::nullopt : keyOf(change))
                index.try_emplace(wanted->hash);
    for (int row = 0; row < rows.rowCount(); ++row) {
        uint64_t hash = 0;
        // The items are read just as FindRow() reads them to compare; otherwise digest and
        // comparison could disagree.
        for (const int column : m_keys)
            hash = rfMixedDigest(hash, rows.item(row, column, true));
        if (const auto wanted = index.find(hash); wanted != index.end())
            wanted->second.push_back({rows.row(row).id, row});
    }
    return index;
}

int RFPostedRows::findNear(const RFDataBuffer& rows, Seen seen) {
    const int row = findAgain(rows, {seen.id, std::clamp(seen.index + m_moved, 0, rows.rowCount())});
    // When a row seen at 10 is found at 11, the next one, seen at 20, is looked for at 21 first.
    if (row >= 0)
        m_moved = row - seen.index;
    return row;
}

int RFPostedRows::FindRow(const RFActionChange& change, RFBufferKind buffer) {
    if (change.keys.empty())
        return kNone;
    const std::optional<Key> key = keyOf(change);
    if (!key)
        return kBadKeys;
    const RFDataBuffer& rows = m_instance.columns->buffer(buffer);
    const auto hasKey = [&](int row) {
        return rows.isRow(row) && std::ranges::equal(m_keys, key->values, [&](int column, const RFValue& value) {
                   return rfIsSameValue(rows.item(row, column, true), value);
               });
    };
    // Among rows with equal keys this favours the posted one, and it often saves making the index.
    if (hasKey(change.row))
        return change.row;
    Index& index = indexOf(rows);
    const auto found = index.find(key->hash);
    if (found == index.end())
        return kNone;
    // One that has gone would be looked for among all rows again.
    for (auto seen = found->second.begin(); seen != found->second.end();) {
        const int row = findNear(rows, *seen);
        if (hasKey(row))
            return row;
        // A row that has gone leaves the list; one that is there with other keys is only passed
        // over.
        seen = row < 0 ? found->second.erase(seen) : std::next(seen);
    }
    return kNone;
}

int RFPostedRows::findById(int32_t id) {
    const RFDataBuffer& rows = m_instance.columns->primary;
    // The places are noted at the first question, so a row that comes later is not found by its
    // id.
    if (!m_places) {
        m_places.emplace();
        for (int row = 0; row < rows.rowCount(); ++row)
            m_places->emplace(rows.row(row).id, row);
    }
    const auto seen = m_places->find(id);
    const int row = seen == m_places->end() ? kNone : findNear(rows, {id, seen->second});
    if (row < 0 && seen != m_places->end())
        m_places->erase(seen);
    return row;
}
