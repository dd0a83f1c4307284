/*
 * Works out from receipts and marks whether a row that another copy has sent was saved already,
 * and turns such a row into a stored one. The constructor looks up the receipt, the key and the
 * marks once and settles the flags; the queries then read these, going back to the store for marks
 * on single items. rfBecomeStored takes the finished object and merges the stored values into the
 * items, column by column.
 */
#include "rf/engine/rows/changes/saved_row.h"

#include "rf/engine/rows/store/row_identity.h"

#include <algorithm>

// Column 0 belongs to no item, as columns count from 1, so its name can stand for the version that
// was given up.
RFSavedRow::RFSavedRow(RFReceiptStore& receipts, const RFRowOrigin& origin, uint64_t copy)
    : m_receipts(receipts), m_name(origin.name), m_receipt(receipts.find(m_name)), m_key(receipts.keyOf(m_name)),
      m_isGivenUp(receipts.isMarked(m_name, {rfNameOfItem(origin.label.copy, 0), 0, origin.label.version})) {
    const std::vector<RFRowLabel> names = origin.names();
    // A receipt settles the question by itself; marks are asked only when there is none.
    const auto isSaved = [&](const RFRowLabel& version) {
        return m_receipt ? m_receipt->has(version) : receipts.isMarked(m_name, version);
    };
    const bool isOfFile = !origin.isEdited && !origin.isHandedOn;
    // Who opens an older file, and has not changed the row since, has what was sent then.
    const bool isOlder = isOfFile && names.size() > 1 && isSaved(names[1]);
    const RFRowLabel forAll = {rfNameOfVersion(origin.label.version), origin.label.number, origin.label.version};
    const bool isAsItWas = isSaved(origin.label) || isOlder || (isOfFile && isSaved(forAll));
    // This must come before the flags below: isDeleted() reads both members, so clearing them
    // changes its answer.
    if (isDeleted() && origin.isCorrected && !isAsItWas) { // it is another row than the one that was deleted
        m_receipt.reset();
        m_key.reset();
    }
    m_isAsSent = !isDeleted() && isAsItWas;
    m_isNews = (m_receipt && m_receipt->isNewsFor(copy, origin.senders())) || (isDeleted() && isAsItWas);
}

// A mark under the copy alone covers the whole version, one under rfNameOfItem just this column.
bool RFSavedRow::hasItem(int column, const RFItemAuthor& author, bool believesOthers) const {
    const auto isMarked = [&](uint64_t name) {
        return m_receipts.isMarked(m_name, {name, m_name.number, author.version});
    };
    return (m_receipt && m_receipt->hasItem(column, author)) ||
           (believesOthers && (isMarked(author.copy) || isMarked(rfNameOfItem(author.copy, column))));
}

bool RFSavedRow::mayComeBack(bool isNew, const std::vector<int32_t>& deletions) const {
    const bool isAskedFor = m_receipt ? m_receipt->isAskedFor : m_key == RFReceipts::kDeleted;
    return (isNew && isAskedFor && !m_isNews) || !deletions.empty();
}

const std::vector<RFValue>& RFSavedRow::written() const {
    static const std::vector<RFValue> kNothing;
    // The caller gets a reference, so the empty list has to outlive the call.
    return m_receipt ? m_receipt->written : kNothing;
}

std::optional<int64_t> RFSavedRow::madeOf(int column) const {
    // Once there is a receipt, its map alone counts, even when it lacks the column.
    if (!m_receipt)
        return m_key ? m_receipts.madeOf(m_name, column) : std::nullopt;
    const auto made = m_receipt->made.find(column);
    return made == m_receipt->made.end() ? std::nullopt : std::optional(made->second);
}

bool RFSavedRow::isSeen(int column, const RFValueView& value, const RFEarlierItems& earlier,
                        const RFValueView& now) const {
    return isMade(column, value) || isMadeOf(column, now, value) ||
           std::ranges::any_of(earlier.values, [&](const auto& each) {
               return each.first == column &&
                      (rfIsSameValue(each.second, value) || isMadeOf(column, each.second, value));
           });
}

bool RFSavedRow::isNumberKnown(const RFColumnTable& table,
                               const std::function<RFValueView(int column)>& valueOf) const {
    // Without a receipt nothing is written, the loop does not run, and the number counts as known.
    for (int column = 1; column < int(written().size()); column++)
        if (table.columns[size_t(column)].flags.has(RFColumnFlag::identity) &&
            !rfIsSameValue(valueOf(column), written()[size_t(column)]))
            return false;
    return true;
}

bool rfIsFilledIn(const RFColumnDef& column, const RFItemRecord& item, bool isNew) {
    return item.value.type() == RFValueType::none || // the sender may not even have the column
           (item.value.isNull() && (column.flags.has(RFColumnFlag::identity) || (isNew && !item.original)));
}

// Expects `items`, `stored` and the table's columns to share one numbering. The blob stays in its
// item in either branch.
void rfBecomeStored(const RFColumnTable& table, std::vector<RFItemRecord>& items, const RFEarlierItems& earlier,
                    const std::vector<RFValue>& stored, const RFSavedRow& saved, bool isNews, bool isDeleted) {
    for (int column = 1; column < int(items.size()); column++) {
        const RFColumnDef& definition = table.columns[size_t(column)];
        if (!rfTravels(definition.type))
            continue;
        RFItemRecord& item = items[size_t(column)];
        const RFValue& known = stored[size_t(column)];
        const bool isNumber = definition.flags.has(RFColumnFlag::identity);
        const bool isFoundBy = isNumber || rfIsKey(definition);
        const bool wasShown = item.original && rfIsSameValue(*item.original, known);
        const bool isSeen = wasShown || saved.isSeen(column, known, earlier, item.value);
        // The sender has not seen this stored value. Taking it over would hide the difference from
        // the DELETE, so the item keeps what the sender had.
        if (isDeleted && !isFoundBy && item.value.type() != RFValueType::none && !isSeen) {
            item.original.reset();
            continue;
        }
        // Without a change, the sender had the item like that when others were first told of it.
        const RFValue* const before = earlier.before(column, item.value);
        const bool isMadeKey = isFoundBy && saved.isMadeOf(column, item.value, known); // which nobody has changed
        // When the row is news and nothing came before, the item ends here. That is why `before`
        // can be dereferenced below: had "A" become "B" while "C" is stored unseen, the original
        // becomes "A", not "C".
        if (rfIsFilledIn(definition, item, true) || isNumber || isMadeKey || (isNews && !before))
            item = {known, std::nullopt, std::move(item.blob)};
        else if (item.original || !rfIsSameValue(item.value, known))
            item.original = isNews && !isSeen ? *before : known;
    }
}
