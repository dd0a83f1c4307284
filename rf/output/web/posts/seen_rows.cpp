/*
 * Sums up the original values of rows as digests, and tells later whether a row still has them.
 * rfAppendSeenRows() writes a digest of the key and one for each compared list, and RFSeenRows
 * cuts that text up by the same fixed width, so both need the same keys and lists in the same
 * order. RFRowsAsRead keeps similar digests in memory for rows that wait to be saved. Unsaved
 * edits do not count, as only originals are read.
 */
#include "rf/output/web/posts/seen_rows.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/row_identity.h"
#include "rf/output/web/posts/posted_rows.h"

#include <algorithm>

namespace {

constexpr size_t kDigestSize = 16; // hexadecimal digits

std::u16string digestOf(const RFInstance& instance, const RFRow& row, const std::vector<int>& columns) {
    uint64_t digest = 0;
    for (const int column : columns)
        digest = rfMixedDigest(digest, row.original(column).view(instance.columns->rows().columns()[size_t(column)]));
    std::u16string text;
    // The lowest digit comes first: 0x1f begins with "f1" and goes on with zeros.
    for (size_t digit = 0; digit < kDigestSize; ++digit, digest >>= 4)
        text += u"0123456789abcdef"[digest & 15];
    return text;
}

} // namespace

void rfAppendSeenRows(RFMarkup& out, RFInstance& instance) {
    const RFSeenRows seen(instance, {});
    if (seen.compared.empty())
        return;
    const int first = RFWebGenState::of(instance).firstRow, step = rfWebPageStep(instance);
    out << u"(Seen '";
    for (const RFDataBuffer* rows : instance.columns->buffers()) {
        for (int index = 0; index < rows->rowCount(); ++index) {
            const RFRow& row = rows->row(index);
            // With first 20 and step 10 these are the indexes 20 to 29. A step of 0 or less sets
            // no end.
            const bool isOnPage =
                rows->GetKind() == RFBufferKind::primary && index >= first && (step <= 0 || index < first + step);
            // A new row has nothing in the database to compare with.
            if (row.isNew() || (!isOnPage && !row.isModified() && rows->GetKind() != RFBufferKind::deleted))
                continue;
            out << digestOf(instance, row, seen.keys);
            for (const std::vector<int>& columns : seen.compared)
                out << digestOf(instance, row, columns);
        }
    }
    out << u"')";
}

RFSeenRows::RFSeenRows(const RFInstance& instance, std::u16string_view text) : m_instance(instance) {
    const RFColumnTable& table = instance.columns->owner();
    const RFRowIdentity identity(table);
    keys = identity.keys;
    if (table.canUpdate())
        compared = identity.comparedColumns();
    // With two lists an entry takes 48 characters, and a shorter rest is dropped. The entries are
    // views, so the text has to outlive this object.
    const size_t size = (compared.size() + 1) * kDigestSize;
    for (; text.size() >= size; text.remove_prefix(size))
        m_rows.emplace(text.substr(0, kDigestSize), text.substr(kDigestSize, size - kDigestSize));
}

bool RFSeenRows::isAsSeen(const RFRow& row, const RFActionChange& change) const {
    if (m_rows.empty() || row.isNew())
        return true;
    const auto seen = m_rows.find(digestOf(m_instance, row, keys));
    if (seen == m_rows.end())
        return true;
    for (size_t i = 0; i < compared.size(); ++i) {
        // A single list counts for each change, but of several only those whose first column the
        // change names. The digest of list 2 begins at character 32.
        const bool isChanged =
            std::ranges::find(change.values, compared[i].front(), &RFActionChange::Item::column) != change.values.end();
        if ((compared.size() == 1 || isChanged) &&
            digestOf(m_instance, row, compared[i]) != seen->second.substr(i * kDigestSize, kDigestSize))
            return false;
    }
    return true;
}

RFRowsAsRead::RFRowsAsRead(const RFInstance& instance) : m_instance(instance) {
    for (const RFDataBuffer* rows : instance.columns->buffers())
        for (int row = 0; row < rows->rowCount(); ++row)
            if (const RFRow& each = rows->row(row);
                !each.isNew() && (each.isModified() || rows->GetKind() == RFBufferKind::deleted))
                m_rows.emplace(digestOf(each, true), digestOf(each, false));
}

bool RFRowsAsRead::isSame(const RFRow& row) const {
    const auto before = row.isNew() ? m_rows.end() : m_rows.find(digestOf(row, true));
    return before != m_rows.end() && before->second == digestOf(row, false);
}

uint64_t RFRowsAsRead::digestOf(const RFRow& row, bool ofKey) const {
    const std::vector<RFColumnDef>& columns = m_instance.columns->owner().columns;
    uint64_t digest = 0;
    // Index 0 is left out, as are blobs and computed columns.
    for (size_t column = 1; column < columns.size(); ++column)
        if (const RFColumnDef& each = columns[column]; !each.isBlob() && !each.compute && (!ofKey || rfIsKey(each)))
            digest = rfMixedDigest(digest, row.original(int(column)).view(each.type));
    return digest;
}
