/*
 * Puts digests of the original values of rows into a page, and later tells from that text whether
 * a row still has them. rfAppendSeenRows writes a record per row: a digest of its key, then one
 * for each group of compared columns. RFSeenRows cuts the text into such records, and isAsSeen
 * digests a row the same way to compare. Both sides take their groups from comparedColumns, and
 * the records don't name columns, so the definition must give the same groups both times.
 */
#include "rf/output/web/seen_rows.h"

#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/web/posted_rows.h"

#include <algorithm>

namespace {

constexpr size_t kDigestSize = 16; // hexadecimal digits

// Columns that the update compares together: all of them, or each that was changed.
std::vector<std::vector<int>> comparedColumns(const RFInstance& instance) {
    const RFColumnTable& table = instance.columns->owner();
    const RFTable* const definition = table.instance.rowframe->table.get();
    if (!definition || !table.canUpdate())
        return {};
    std::vector<int> all, versions;
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[size_t(number)];
        if (column.isDeleted() || column.isBlob() || column.compute)
            continue;
        if (column.type == RFValueType::timestamp)
            versions.push_back(number);
        else if (column.flags.has(RFColumnFlag::updatable) && !column.flags.has(RFColumnFlag::notInWhere))
            all.push_back(number);
    }
    // Timestamp columns, where there are some, make up the single group, and updateWhere no longer
    // matters.
    if (!versions.empty())
        return {versions};
    if (definition->updateWhere == 1)
        return {all};
    // With 2, each column is a group of its own. Values other than 1 and 2 leave the list empty:
    // no records are written then, and isAsSeen finds nothing to compare.
    std::vector<std::vector<int>> each;
    for (const int number : all)
        if (definition->updateWhere == 2)
            each.push_back({number});
    return each;
}

std::u16string digestOf(const RFInstance& instance, const RFRow& row, const std::vector<int>& columns) {
    uint64_t digest = 0;
    for (const int column : columns)
        digest = rfMixedDigest(digest, row.original(column).view(instance.columns->rows().columns()[size_t(column)]));
    // The lowest digit comes first, and zeros fill up to the fixed size: 0x1A gives "a1" and
    // fourteen zeros.
    std::u16string text;
    for (size_t digit = 0; digit < kDigestSize; ++digit, digest >>= 4)
        text += u"0123456789abcdef"[digest & 15];
    return text;
}

std::u16string keyOf(const RFInstance& instance, const RFRow& row) {
    std::vector<int> keys;
    const std::vector<RFColumnDef>& columns = instance.columns->owner().columns;
    for (int number = 1; number < int(columns.size()); ++number)
        if (columns[size_t(number)].flags.has(RFColumnFlag::key) && !columns[size_t(number)].isBlob())
            keys.push_back(number);
    return digestOf(instance, row, keys);
}

} // namespace

void rfAppendSeenRows(RFMarkup& out, RFInstance& instance) {
    const std::vector<std::vector<int>> compared = comparedColumns(instance);
    if (compared.empty())
        return;
    const int first = RFWebGenState::of(instance).firstRow, step = rfWebPageStep(instance);
    out << u"(Seen '";
    for (const RFDataBuffer* rows : instance.columns->buffers()) {
        for (int index = 0; index < rows->rowCount(); ++index) {
            const RFRow& row = rows->row(index);
            // With first 20 and step 10, these are rows 20 to 29 of the primary buffer. Row 35
            // gets a record only if it is modified; rows of the deleted buffer get one wherever
            // they stand.
            const bool isOnPage =
                rows->GetKind() == RFBufferKind::primary && index >= first && (step <= 0 || index < first + step);
            if (row.isNew() || (!isOnPage && !row.isModified() && rows->GetKind() != RFBufferKind::deleted))
                continue;
            out << keyOf(instance, row);
            for (const std::vector<int>& columns : compared)
                out << digestOf(instance, row, columns);
        }
    }
    out << u"')";
}

RFSeenRows::RFSeenRows(const RFInstance& instance, std::u16string_view text) : m_instance(instance) {
    // Two groups make records of 48 digits: 0 to 15 are the key, 16 to 31 the first group, 32 to
    // 47 the second. A shorter rest at the end is dropped.
    const size_t size = (comparedColumns(instance).size() + 1) * kDigestSize;
    for (; text.size() >= size; text.remove_prefix(size))
        m_rows.emplace(text.substr(0, kDigestSize), text.substr(kDigestSize, size - kDigestSize));
}

bool RFSeenRows::isAsSeen(const RFRow& row, const RFActionChange& change) const {
    if (m_rows.empty() || row.isNew())
        return true;
    const auto seen = m_rows.find(keyOf(m_instance, row));
    if (seen == m_rows.end())
        return true;
    const std::vector<std::vector<int>> compared = comparedColumns(m_instance);
    for (size_t i = 0; i < compared.size(); ++i) {
        // Several groups exist only where each has one column, so the first column stands for its
        // group. A single group is compared whatever was changed.
        const bool isChanged =
            std::ranges::find(change.values, compared[i].front(), &RFActionChange::Item::column) != change.values.end();
        if ((compared.size() == 1 || isChanged) &&
            digestOf(m_instance, row, compared[i]) != seen->second.substr(i * kDigestSize, kDigestSize))
            return false;
    }
    return true;
}
