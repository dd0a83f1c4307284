// Rows move between buffers and reports.
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/blob_cell.h"
#include "rf/engine/rows/store/items.h"
#include "runtime/reason.h"

#include <algorithm>

namespace {

// Moves, copies and discards ranges of rows between the buffers of one report or of two. The three
// RFRowframe methods take rows from 1 with an inclusive last row. RowMove::check, or DiscardRows
// itself, turns them into ranges from 0 that end one past the last, and the helpers work with
// those. Moving and copying both go through prepare, which accepts typed texts and checks the
// arguments before and after. Hosts are told only when the rows are in their final place, because
// a host may destroy a report. A refused call returns -5.
constexpr int kBadArgument = -5;

struct RowRange {
    RFDataBuffer& buffer;
    int first, end; // from 0, one past the last
    int count() const { return end - first; }
    bool isShown() const { return buffer.GetKind() == RFBufferKind::primary; }
    // Serves as the heir when these rows have gone: the row above them, or row 0 when the range
    // starts at the top.
    int rowBefore() const { return std::max(first - 1, 0); }
};

// Which rows a host means, and where they shall stand.
struct RowMove {
    // Rows come in from 1 and go out from 0. In a buffer of 10 rows, first 3, last 99 and before 4
    // give the range from 2 to 10, without 10, and an insertion before 3.
    static std::optional<RowMove> check(RFColumnTable& from, int first, int last, int buffer, RFColumnTable& to,
                                        int before, int targetBuffer) {
        RFDataBuffer* source = from.buffer(buffer);
        RFDataBuffer* target = to.buffer(targetBuffer);
        if (!source || !target)
            return ShrNoteReason(kNoBuffer), std::nullopt;
        if (from.rows().isInPass() || to.rows().isInPass())
            return ShrNoteReason(u"The rows are being retrieved or saved just now."), std::nullopt;
        // Numbers that are too large are cut down, not refused. One past the last row is a good
        // place to insert, for it appends. An empty source still fails below, as last becomes 0.
        last = std::min(last, source->rowCount());
        before = std::min(before, target->rowCount() + 1);
        if (first < 1 || last < first || before < 1)
            return ShrNoteReason(kNoRows), std::nullopt;
        // Reports that share one store have the same columns anyway, so only different stores are
        // compared.
        if (&from.rows() != &to.rows() && !from.hasSameColumns(to))
            return ShrNoteReason(kOtherColumns), std::nullopt;
        return RowMove{{*source, first - 1, last}, *target, before - 1};
    }

    RowRange rows;
    RFDataBuffer& target;
    int before;
};

// The rows keep their identity, status and original values.
void moveWithinReport(RFInstance& instance, const RowMove& move) {
    const RowRange& from = move.rows;
    const bool isOneBuffer = &from.buffer == &move.target;
    // Rows put before themselves, among themselves or right behind themselves stay where they are.
    // For a range from 2 to 5 that is each place from 2 to 5, and nobody is told of a change.
    if (isOneBuffer && move.before >= from.first && move.before <= from.end)
        return;
    // The place was counted while the rows still stood above it. Once they are taken out, it moves
    // up by their number: rows 0 and 1 moved before 5 are inserted at 3.
    const int before = isOneBuffer && move.before > from.first ? move.before - from.count() : move.before;
    const std::vector<RFRow*> rows = from.buffer.removeRows(from.first, from.end);
    for (RFRow* row : rows)
        move.target.markDeleted(*row);
    move.target.insertRows(before, rows);

    // The shown rows changed if either end is the primary buffer. Otherwise only objects that
    // depend on hidden rows are refreshed.
    if (from.isShown() || move.target.GetKind() == RFBufferKind::primary)
        rfInstanceRowsChanged(instance, {.change = RFRowsChange::moved, .heir = from.rowBefore()});
    else
        rfInstanceHiddenRowsChanged(instance);
}

// The copies are new rows. Gives their place.
RowRange copy(const RFColumnTable& from, const RowMove& move) {
    std::vector<RFRow*> copies;
    for (int row = move.rows.first; row < move.rows.end; row++) {
        // Each copy is built at the end of the target and taken out again below. When source and
        // target are one buffer, the source rows thus keep their numbers until the loop is done,
        // and all copies go in together.
        RFRow& copy = move.target.NewRow();
        for (int column = 1; column < from.count(); column++) {
            const RFItem& item = move.rows.buffer.row(row).item(column);
            // A blob gets a cell of its own, and only where the source row has one. Otherwise the
            // item stays as NewRow left it.
            if (rfIsBlob(move.rows.buffer.store().columns()[size_t(column)])) {
                if (const RFBlobCell* cell = rfBlobCell(item))
                    rfMakeBlobCell(copy.item(column)) = *cell;
            } else if (item.isNull()) { // copied as it is: the database may fill a null that nobody has touched
                copy.item(column) = item;
            } else {
                // The new row is still the last one of the target, which gives its number here.
                move.target.SetItem(move.target.rowCount() - 1, column, move.rows.buffer.item(row, column));
            }
        }
        // Set after the items, so that the copy ends up as new and modified whatever the status of
        // its source row was and whatever setting the items did to the flags.
        copy.flags = {RFRowFlag::isNew, RFRowFlag::modified};
        move.target.markDeleted(copy);
        copies.push_back(move.target.RemoveRowAt(move.target.rowCount() - 1));
    }
    move.target.insertRows(move.before, copies);
    return {move.target, move.before, move.before + move.rows.count()};
}

// News for hosts is only gathered here and told later by the caller, while objects that depend on
// hidden rows are refreshed at once.
void addArrival(RFRowsNews& news, RFInstance& instance, const RowRange& rows) {
    if (rows.isShown())
        news.add(instance, {RFRowsChange::inserted});
    else
        rfInstanceHiddenRowsChanged(instance);
}

// The rows go first, so the heir is counted among those that remain: when rows 3 to 5 have gone,
// row 2 is the heir.
void discard(RFRowsNews& news, RFInstance& instance, const RowRange& rows) {
    rows.buffer.destroyRows(rows.first, rows.end);
    if (rows.isShown())
        news.add(instance, {.change = RFRowsChange::deleted, .heir = rows.rowBefore()});
    else
        rfInstanceHiddenRowsChanged(instance);
}

// Accepts typed texts first, so that they go with the rows. Events may change anything meanwhile, so the move is
// checked once more.
std::optional<RowMove> prepare(RFInstance& source, int first, int last, int buffer, RFInstance& target, int before,
                               int targetBuffer) {
    // Worked out afresh at each call, because accepted texts can change the number of rows that
    // the limits and ranges come from.
    const auto check = [&] {
        return RowMove::check(source.columns->owner(), first, last, buffer, target.columns->owner(), before,
                              targetBuffer);
    };
    // The first check stands before the texts, so that a call with bad arguments leaves what the
    // user is typing alone.
    if (!check() || !rfAcceptTypedTexts(source))
        return std::nullopt;
    // Events of the source may have ended the target, and events of the target may have ended the
    // source. Each is therefore checked before it is used again.
    target.stopIfEnded();
    if (!rfAcceptTypedTexts(target))
        return std::nullopt;
    source.stopIfEnded();
    const std::optional<RowMove> move = check();
    RFRowStore &from = source.columns->rows(), &to = target.columns->rows();
    if (!move || !to.isEmpty())
        return move;
    to.moments = from.moments;                                                   // the columns with time zones
    // The mark goes along only with a whole buffer. If 20 of 50 rows leave an incomplete report,
    // the target is not marked as incomplete.
    if (from.flaws.isPart && move->rows.count() == move->rows.buffer.rowCount()) // as if there were no others
        to.flaws = from.flaws;
    return move;
}

} // namespace

int RFRowframe::MoveRows(int first, int last, int buffer, RFInstance& target, int before, int targetBuffer) {
    const RFDataRows dataRows(instance), targetRows(target);
    const std::optional<RowMove> move = prepare(instance, first, last, buffer, target, before, targetBuffer);
    if (!move)
        return kBadArgument;
    // Within one store the row objects themselves change place. Between two stores the rows are
    // copied and the originals destroyed, so they arrive as new rows.
    if (&instance.columns->rows() == &target.columns->rows()) {
        moveWithinReport(instance, *move);
        return 0;
    }
    // The rows have left one report and are in the other before any host hears of it.
    RFRowsNews news(instance);
    const RowRange arrived = copy(*instance.columns, *move);
    // The numbers of the source rows still hold, since the copies went into another store.
    discard(news, instance, move->rows);
    addArrival(news, target, arrived);
    news.tellHosts();
    return 0;
}

int RFRowframe::copyRows(int first, int last, int buffer, RFInstance& target, int before, int targetBuffer) {
    const RFDataRows dataRows(instance), targetRows(target);
    const std::optional<RowMove> move = prepare(instance, first, last, buffer, target, before, targetBuffer);
    if (!move)
        return kBadArgument;
    RFRowsNews news(instance);
    // Copies are made even within one store, unlike in a move, and the source rows stay as they
    // are.
    addArrival(news, target, copy(*instance.columns, *move));
    news.tellHosts();
    return 0;
}

int RFRowframe::DiscardRows(int first, int last, int bufferNumber) {
    const RFDataRows dataRows(instance);
    RFDataBuffer* buffer = instance.columns->buffer(bufferNumber);
    if (!buffer)
        return ShrNoteReason(kNoBuffer), kBadArgument;
    // Nothing to discard counts as success in the other buffers. An empty primary buffer is
    // refused below, as last becomes 0.
    if (buffer->GetKind() != RFBufferKind::primary && buffer->rowCount() == 0)
        return 0;
    last = std::min(last, buffer->rowCount());
    if (first < 1 || last < first)
        return ShrNoteReason(kNoRows), kBadArgument;
    // A pass relies on the rows staying where they are, so none may be destroyed while it runs.
    if (buffer->store().isInPass())
        return kBadArgument;
    RFRowsNews news(instance);
    discard(news, instance, {*buffer, first - 1, last});
    news.tellHosts();
    return 0;
}
