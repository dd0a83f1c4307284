#include "rf/output/web/posts/posted_rows.h"

#include "rf/engine/report/instance.h"
#include "runtime/text/number_input.h"

#include <bit>

uint64_t rfMixedDigest(uint64_t digest, const RFValueView& value) {
    uint64_t own = 0;
    if (value.isNull())
        own = 1;
    else if (rfIsText(value.type))
        own = std::hash<std::u16string_view>()(value.text);
    else if (rfIsNumeric(value.type))
        own = std::bit_cast<uint64_t>(value.asNumber() + 0.0);
    else if (const RFDateTime at = value.dateTime.withMidnight(); rfIsDateTime(value.type))
        own = uint64_t(at.hasDate() ? at.dayNumber() : 0) << 32 | uint64_t((at.hour * 60 + at.minute) * 60 + at.second);
    digest = (std::rotl(digest, 23) ^ own ^ own >> 32) * 0x9E3779B97F4A7C15;
    return digest ^ digest >> 29;
}

std::optional<RFValue> rfPostedValue(const RFColumnTable& table, const RFActionChange::Item& item) {
    if (!table.isColumn(item.column))
        return std::nullopt;
    const RFValueType type = table.columns[size_t(item.column)].type;
    if (!item.text)
        return RFValueView(type);
    std::optional<RFValue> value = RFValue::parse(*item.text, type);
    if (!value)
        value = ShrParseValue(*item.text, type, table.instance.formats.region());
    return value ? table.owner().fitToColumn(item.column, *value) : std::nullopt;
}

std::optional<RFPostedRows::Key> RFPostedRows::keyOf(const RFActionChange& change) const {
    Key key;
    for (const RFActionChange::Item& item : change.keys) {
        std::optional<RFValue> value = rfPostedValue(*m_instance.columns, item);
        if (!value)
            return std::nullopt;
        key.hash = rfMixedDigest(key.hash, *value);
        key.columns.push_back(item.column);
        key.values.push_back(std::move(*value));
    }
    return key;
}

// Holds only the rows that some entry asks for.
const RFPostedRows::Index& RFPostedRows::indexFor(const Key& key, const RFDataBuffer& rows) {
    const auto [found, isNew] = m_indexes.try_emplace({rows.GetKind(), key.columns});
    Index& index = found->second;
    if (!isNew)
        return index;
    const auto hasColumns = [&](const RFActionChange& change) {
        return std::ranges::equal(change.keys, key.columns, {}, &RFActionChange::Item::column);
    };
    for (const auto* list : {&m_context.history, &m_context.changes})
        for (const RFActionChange& change : *list)
            if (const std::optional<Key> wanted = hasColumns(change) ? keyOf(change) : std::nullopt)
                index.try_emplace(wanted->hash);
    for (int row = 0; row < rows.rowCount(); ++row) {
        uint64_t hash = 0;
        for (const int column : key.columns)
            hash = rfMixedDigest(hash, rows.item(row, column, true));
        if (const auto wanted = index.find(hash); wanted != index.end())
            wanted->second.push_back({rows.row(row).id, row});
    }
    return index;
}

int RFPostedRows::FindRow(const RFActionChange& change, RFBufferKind buffer) {
    const std::optional<Key> key = keyOf(change);
    if (!key || key->columns.empty())
        return key ? kNone : kBadKeys;
    const RFDataBuffer& rows = m_instance.columns->buffer(buffer);
    const auto hasKey = [&](int row) {
        return rows.isRow(row) && std::ranges::equal(key->columns, key->values, [&](int column, const RFValue& value) {
                   return rfIsSameValue(rows.item(row, column, true), value);
               });
    };
    if (hasKey(change.row))
        return change.row;
    const Index& index = indexFor(*key, rows);
    if (const auto candidates = index.find(key->hash); candidates != index.end())
        for (const Seen& seen : candidates->second)
            if (const int row = findAgain(rows, seen); hasKey(row))
                return row;
    return kNone;
}
