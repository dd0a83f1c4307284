/*
 * Replays the history and changes that a browser posts on a report, and turns what fails into one
 * result code and sentences for people. Both entry points build a Replay, whose state lasts for
 * one post: the page's offer, the refusals, the items named so far and the new rows by their page
 * numbers. Each change goes through replay(), which finds its row and hands values to store(),
 * where they are judged and stored in rounds. History has to come before changes(), which ends the
 * sealed state and may name rows that the history inserted. resultOf() comes last, as it reads the
 * collected refusals.
 */
#include "rf/output/web/posts/replay.h"

#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/columns/item_codes.h"
#include "rf/engine/objects/columns/record_name.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/validation_message.h"
#include "rf/engine/rows/store/items.h"
#include "rf/output/bands/reading.h"
#include "rf/output/web/posts/history_seal.h"
#include "rf/output/web/posts/known_pages.h"
#include "rf/output/web/posts/page_offer.h"
#include "rf/output/web/posts/page_request.h"
#include "rf/output/web/posts/posted_rows.h"
#include "rf/output/web/posts/seen_rows.h"
#include "runtime/log.h"
#include "runtime/reason.h"

#include <algorithm>
#include <set>

namespace {

// No row and a lost row are both -1, and the codes for failure are below 0 too. Hence the many
// tests for row < 0, which let a code through in place of an index.
constexpr int kNone = -1, kRowIsGone = -1, kRefused = RFPostedRows::kBadKeys;
constexpr int kNoSuchRow = -2;             // where -1 means the current one
constexpr int kOthersChange = -3;          // told as if the row was gone
constexpr int kLocked = -4;                // told as refused
constexpr size_t kMostToldRefusals = 1000; // in the next page
constexpr int kMostRefusals = 100;         // more than people type; each costs a search through the buttons

using Item = RFActionChange::Item;

// Every row operation may run host code: nothing of the rows is held across one.
class Replay {
public:
    // The text in context.seen has to outlive this object, because RFSeenRows keeps views into it.
    // The context itself is changed on the way: its action row, current row, followed rows and
    // even its history.
    Replay(RFInstance& instance, RFActionContext& context)
        : m_instance(instance), m_report(*instance.report), m_context(context), m_rows(instance, context),
          m_offer(RFWebGenArgs(instance), context.firstRow),
          m_seen(instance, context.seen ? std::u16string_view(*context.seen) : u"") {}

    void history() {
        const RFDataRows dataRows(m_instance);
        // With the data context switched off, row selections are all that comes back from the
        // history.
        const bool hasRowChanges = !m_report.output->htmlGen->runtime.disableDataContext;
        m_isSealed = rfIsSealed(m_instance, m_context);
        // A sealed history stays whole. An unsealed one is judged like typed changes, so items
        // that the changes name again have to leave it first, or isFirstFor() would refuse the
        // newer value as a repetition.
        if (!m_isSealed)
            leaveLatest();
        for (const RFActionChange& change : m_context.history) {
            if (change.isCriteria() || (!hasRowChanges && change.kind != RFWebKeyword::selectRow))
                continue; // criteria have been followed
            bringBack(change);
        }
    }

    // What the report had itself, before it read its rows anew.
    void ownChanges(const RFRowsAsRead& before) {
        // This history counts as sealed to its end, as changes() is not called on this path. With
        // m_before set, isAsJudged() can also recognize rows that still stand as they were read.
        m_isSealed = true;
        m_before = &before;
        for (const RFActionChange& change : m_context.history)
            if (!change.isCriteria())
                bringBack(change);
        // Each new row is entered under its number in the history, and replaces what follow() may
        // have written for that number.
        for (const auto& [number, seen] : m_inserted)
            m_context.followed[number] = seen.id;
    }

    // Takes the place of history() when the new rows are in the report already: locate() then only
    // needs to know which page number belongs to which row.
    void recognize(RFKnownPages::NewRows newRows) { m_inserted = std::move(newRows); }

    // The action is judged first, as the user saw the page: changes may well close the button that saves them.
    void changes(RFWebKeyword action) {
        // What a sealed history has named does not count against the page, which may name the same
        // item once more. After an unsealed history the set stays, so that both together name an
        // item once.
        if (std::exchange(m_isSealed, false))
            m_changed.clear();
        const int row = m_instance.isQueryMode ? kNone : rowOfAction();
        if (action == RFWebKeyword::deleteRow && m_offer.isLocked(row)) {
            note({action, row}, kLocked);
        } else if (!m_offer.hasButton(action, row)) {
            ShrLog(ShrLogSeverity::warning, u"A post was refused: the report shows no button for what it wants. If the "
                                            u"page has buttons of its own, set htmlgen.clientScriptable.");
            // Noted without row and keys, so sentenceFor() has nothing to say about it. Unless
            // another refusal has a sentence, reason() falls back on its general one.
            note({action}, kRefused);
        } else if (action == RFWebKeyword::deleteRow && row >= 0 && !m_seen.isAsSeen(table().primary.row(row), {})) {
            note({action, row}, kOthersChange);
        }
        // Id and index are taken before the changes, because insertions and deletions move rows.
        // If row 4 is judged and a change then inserts one above it, the row stands at 5, and
        // index 4 alone would mean another.
        const RFPostedRows::Seen judged{row < 0 ? 0 : table().primary.row(row).id, row};
        for (const RFActionChange& change : m_context.changes)
            note(change, replay(change));
        if (m_instance.isQueryMode)
            return;
        if (action == RFWebKeyword::deleteRow) {
            // If the changes have removed the judged row, the context gets -2. With -1 the
            // deletion would fall on the current row instead.
            const int found = row < 0 ? kNone : RFPostedRows::findAgain(table().primary, judged);
            m_context.actionRow = found < 0 ? kNoSuchRow : found;
        }
        // Numbers that follow() has entered already keep their entry, since try_emplace() does not
        // overwrite.
        for (const auto& [number, seen] : m_inserted)
            m_context.followed.try_emplace(number, seen.id);
    }

    // The result of the first change that was refused, or 0. All other changes are done.
    int result() const {
        // The first refusal decides, whatever comes after it. kLocked exists for the wording alone
        // and leaves here as kRefused, while kOthersChange stays -3 until resultOf() has logged
        // it.
        const int first = m_refusals.empty() ? 0 : m_refusals.front().result;
        return first == kLocked ? kRefused : first;
    }

    // For people: the next page shows the rows without what they typed there.
    std::u16string reason() {
        // One line for each refusal that has a sentence. The general text is used when none has
        // one.
        std::u16string reason;
        for (const Refusal& refusal : m_refusals)
            if (const std::u16string sentence = sentenceFor(refusal); !sentence.empty())
                reason += (reason.empty() ? u"" : u"\n") + sentence;
        return reason.empty() ? u"The page asks for more than it offered, or for rows that have gone. Open it anew."
                              : reason;
    }

    // For the rows that are still there
    std::vector<RFWebGenState::Refusal> besideRows() {
        // Rows are looked up after all changes and told by id rather than by index. A refusal
        // whose row cannot be found is left out here, but reason() still tells of it.
        std::vector<RFWebGenState::Refusal> told;
        for (const Refusal& refusal : m_refusals)
            if (const int row = locate(refusal.change); table().primary.isRow(row))
                if (std::u16string sentence = sentenceFor(refusal); !sentence.empty())
                    told.push_back({table().primary.row(row).id, std::move(sentence)});
        return told;
    }

private:
    // The change names the row by number and keys, and its values are what typedWords() quotes
    // back to the user.
    struct Refusal {
        RFActionChange change;
        int result = 0;
        std::u16string why = {}; // in the words of the report
    };

    RFColumnTable& table() const { return *m_instance.columns; }

    void bringBack(const RFActionChange& change) {
        // A deletion in the history whose row has gone already has what it wanted and is not
        // noted. The page's own changes do not pass through here, so there the same deletion is
        // told.
        const int result = replay(change);
        if (result != kRowIsGone || change.kind != RFWebKeyword::deleteRow)
            note(change, result);
    }

    // A history that nobody has sealed is typed now, as far as anybody knows: an item that the changes name again has
    // their value alone.
    void leaveLatest() {
        // Two changes mean the same row when their key texts are equal in the same order. A key
        // without text differs from one with an empty text.
        const auto keyOf = [](const RFActionChange& change) {
            std::vector<std::optional<std::u16string>> key;
            for (const Item& item : change.keys)
                key.push_back(item.text);
            return key;
        };
        // If the history sets column 3 of key 7 to 5 and the changes set it to 6, the pair of key
        // 7 and column 3 is entered here, and the 5 is dropped below. Changes without keys are not
        // entered, so nothing is dropped for them.
        std::set<std::pair<std::vector<std::optional<std::u16string>>, int>> later;
        for (const RFActionChange& change : m_context.changes)
            for (const Item& item : change.values)
                if (change.kind == RFWebKeyword::modifyRow && !change.keys.empty())
                    later.emplace(keyOf(change), item.column);
        // This alters the history in the context itself. A change that loses its last value stays
        // in the list, and store() then ends at once for it.
        for (RFActionChange& change : m_context.history)
            if (change.kind == RFWebKeyword::modifyRow)
                std::erase_if(change.values, [&](const Item& item) {
                    return later.contains({keyOf(change), item.column});
                });
    }

    void note(const RFActionChange& change, int result, const std::u16string& why = {}) {
        // Only refused and locked changes count towards the limit in replay(), not rows that are
        // gone or changed by others. Counting goes on when the list is full, and since the list
        // fills from the front, result() still finds the first refusal.
        m_refusedCount += result == kRefused || result == kLocked;
        if (result != 0 && m_refusals.size() < kMostToldRefusals)
            m_refusals.push_back({change, result, why});
    }

    // A row that has gone is named by its key, if the page shows that.
    std::u16string nameOf(const RFActionChange& change) {
        if (const int row = locate(change); row >= 0)
            return u'"' + rfRecordName(m_instance, m_instance.columns->primary, row) + u'"';
        std::u16string key;
        // Only keys whose column has an object in the report are quoted, so that a message does
        // not give away a key the page does not show. The keys 7 and Oslo give "7 Oslo".
        for (const Item& item : change.keys)
            if (item.text && table().isColumn(item.column) && table().columns[size_t(item.column)].object)
                key += (key.empty() ? u"\"" : u" ") + *item.text;
        return key.empty() ? std::u16string(u"A row that you changed") : key + u'"';
    }

    // Gives an empty text when there is nothing to tell. The two tests for deletions have to come
    // first: a deletion usually brings no typed values, and would otherwise end at the test for
    // empty words.
    std::u16string sentenceFor(const Refusal& refusal) {
        const auto& [change, result, why] = refusal;
        const bool isDelete = change.kind == RFWebKeyword::deleteRow;
        const std::u16string typed = typedWords(change);
        if (result == kLocked && isDelete)
            return nameOf(change) + u" is locked, and cannot be deleted.";
        if (result == kRefused && isDelete && !change.keys.empty())
            return nameOf(change) + u" cannot be deleted any more.";
        if ((result == kRefused || result == kLocked) && typed.empty())
            return {};
        // If somebody else has changed row "7" while 19.00 was typed as its price, this gives: "7"
        // has been changed by somebody else since the page was made. What you typed there is not
        // saved: Price 19.00.
        return rfJoined(isDelete && change.row < 0 ? std::u16string(u"A row that you deleted") : nameOf(change),
                        result == kRefused        ? u" does not take what you typed there."
                        : result == kLocked       ? u" cannot be changed there any more."
                        : result == kOthersChange ? u" has been changed by somebody else since the page was made."
                                                  : u" has gone since the page was made.",
                        isDelete && result == kOthersChange ? u" It is still there." : u"",
                        typed.empty() ? std::u16string() : u" What you typed there is not saved: " + typed + u'.', why);
    }

    // "Price 19.00, Pieces 3": what the page has fields for.
    std::u16string typedWords(const RFActionChange& change) {
        std::u16string words;
        for (const Item& item : change.values) {
            const RFColumnGob* field =
                table().isColumn(item.column) ? table().columns[size_t(item.column)].object : nullptr;
            // Fields outside the tab order are no place for typing, and a password must not be
            // repeated in a message.
            if (!field || !rfIsTabStop(*field) || field->edit.has(RFEditOption::password))
                continue;
            const std::optional<RFValue> value = rfPostedValue(table(), item);
            // A text that cannot be read as a value of the column is quoted as it was posted.
            std::optional<std::u16string> word = value ? rfWordForValue(m_instance, item.column, *value) : item.text;
            // A check box has no text that a person typed, so its code is compared with the one
            // for on and told as yes or no.
            if (const auto* box = field->editAs<RFCheckBoxSettings>(); box && value && !value->isNull())
                word = rfOfferedCode(m_instance, *field, *value) == box->on ? u"yes" : u"no";
            words += words.empty() ? u"" : u", ";
            // Without a word for it, the value is quoted in the format of its field. An empty
            // result is spelled out, or the name would stand there alone.
            const std::u16string shown = word ? *word : rfInstanceFormatItem(m_instance, kFirstRow, *value, *field);
            words += rfJoined(rfSpokenName(m_instance, *field, kFirstRow), u' ', shown.empty() ? u"(nothing)" : shown);
        }
        return words;
    }

    // A result of 0 does not mean that all was stored: store() notes its own refusals and then
    // gives 0, so that the caller does not note them a second time.
    int replay(const RFActionChange& change) {
        using enum RFWebKeyword;
        RFDataWork::stopIfGivenUp();
        // From here on each further change is refused without a look at it, which also spares its
        // search through the buttons.
        if (m_refusedCount >= kMostRefusals)
            return kRefused;
        if (change.isCriteria())
            return rfAcceptPostedCriteria(m_instance, change) ? 0 : kRefused;
        // These touch no rows here. They are let through before the test for editing, which would
        // refuse them on a page that lets nobody edit.
        if (change.kind == queryClear || change.kind == retrieve)
            return 0;
        const RFDataRows dataRows(m_instance);
        if (change.kind == selectRow)
            return select(change);
        // The context keeps the index as found, while min() makes the result: index 5 gives 0, and
        // a code below 0 passes through.
        if (change.kind == row)
            return std::min(m_context.actionRow = locate(change), 0);
        // A current row that has gone is no refusal. The context just learns that there is none.
        if (change.kind == currentKey)
            return follow(change), 0;
        // Position and selection are dealt with above, whether the page lets anybody edit or not.
        // All kinds below alter rows.
        if (!m_isSealed && !m_offer.letsEdit())
            return kRefused;
        if (change.kind == insertRow)
            return insert(change);
        if (change.kind == unmodifyRow)
            return unmodify(change);
        return change.kind == deleteRow ? remove(change) : modify(change);
    }

    // Gives an index from 0, or kNone. A row named among the changes goes first, then the
    // context's action row, then the current row. It has to run before the changes are replayed,
    // as the action is judged by the page as it was shown.
    int rowOfAction() {
        const RFDataBuffer& rows = table().primary;
        const auto named = std::ranges::find(m_context.changes, RFWebKeyword::row, &RFActionChange::kind);
        // rfCurrentRow() counts from 1, so its row 5 is index 4 here.
        const int current = rows.isRow(m_context.currentRow) ? m_context.currentRow : rfCurrentRow(m_report) - 1;
        const int row = named != m_context.changes.end() ? locate(*named)
                        : m_context.actionRow == kNone   ? current
                                                         : m_context.actionRow;
        return rows.isRow(row) ? row : kNone;
    }

    // New rows and those of a table without keys go by their number.
    int locate(const RFActionChange& change) {
        const RFDataBuffer& rows = table().primary;
        const bool isKeyless = change.keys.empty() || !change.keys.front().text;
        const int byKeys = isKeyless ? RFPostedRows::kNone : m_rows.FindRow(change);
        if (byKeys != RFPostedRows::kNone)
            return byKeys;
        // A page number tells where the row stood on the page, not where it stands now. For new
        // rows the id is known, so this has to be asked before the bare number is tried.
        if (const auto inserted = m_inserted.find(change.row); inserted != m_inserted.end())
            return RFPostedRows::findAgain(rows, inserted->second);
        // The bare number holds if the change has no keys at all, or if the row at that place is
        // new. Otherwise a change with an empty key could hit a retrieved row that happens to
        // stand there.
        if (isKeyless && rows.isRow(change.row) && (change.keys.empty() || rows.row(change.row).isNew()))
            return change.row;
        return isKeyless ? m_rows.FindRow(change) : kRowIsGone;
    }

    // The row that somebody works on.
    void follow(const RFActionChange& change) {
        m_context.currentRow = locate(change);
        const RFDataBuffer& rows = table().primary;
        // An id of 0 records that the row with this number is not there any more.
        m_context.followed[change.row] = rows.isRow(m_context.currentRow) ? rows.row(m_context.currentRow).id : 0;
    }

    int insert(const RFActionChange& change) {
        // Room is used up by unsealed insertions alone, and before the buttons are asked. With
        // room for 2, the third is refused.
        if (!m_isSealed && (m_roomForNewRows-- <= 0 || (!m_offer.hasButton(RFWebKeyword::insertRow) &&
                                                        !m_offer.hasButton(RFWebKeyword::appendRow))))
            return kRefused;
        // InsertRow() counts from 1: page row 3 in a report of 10 rows asks for 4, which is index
        // 3 again. A place at or past the end, or below 0, asks for 0.
        const int number = m_report.InsertRow(change.row < m_report.RowCount() ? std::max(change.row + 1, 0) : 0);
        if (!table().primary.isRowNumber(number))
            return kRefused;
        RFRow& row = table().primary.row(number - 1);
        // Unless the generation is known to be unsaved, the row may have reached the database
        // before, and the ledger is told of that doubt.
        if (!RFWebGenState::isSurelyUnsaved(m_context.generation))
            table().rows().ledger.noteDoubt(row);
        // Entered before the values are stored, so that nameOf() and later changes find the row by
        // its page number, even if a value is refused.
        m_inserted[change.row] = {row.id, number - 1};
        return store(change, RFBufferKind::primary, number - 1);
    }

    // A retrieved row would lose the values by which the update finds it.
    int unmodify(const RFActionChange& change) {
        const int row = locate(change);
        // A row that is not found keeps the code from locate(). A retrieved row is there, but
        // refused.
        if (row < 0 || !table().primary.row(row).isNew())
            return row < 0 ? row : kRefused;
        return int(rfTableSetRowStatus(table().owner(), 0, row + 1, int(RFRowStatus::notModified)));
    }

    int remove(const RFActionChange& change) {
        const int row = m_rows.FindRow(change);
        // In a sealed history a deletion needs no button if visitors could not delete at all, so
        // that the host must have done it, or if the row still stands as it was read before.
        const bool isOfHost =
            m_isSealed && (!m_offer.mayLetDelete() || (row >= 0 && isAsJudged(table().primary.row(row))));
        // A row that is found only among the filtered ones is refused, even for a sealed history,
        // rather than told as gone.
        const bool isHidden = row < 0 && m_rows.FindRow(change, RFBufferKind::filtered) >= 0;
        if (isHidden || (!isOfHost && !m_offer.hasButton(RFWebKeyword::deleteRow, row)))
            return kRefused;
        if (row >= 0 && !m_seen.isAsSeen(table().primary.row(row), change))
            return kOthersChange;
        // A positive result of DeleteRow() becomes 0, and a negative one is passed on.
        return row < 0 ? row : std::min(m_report.DeleteRow(row + 1), 0);
    }

    int modify(const RFActionChange& change) {
        const bool isOfFiltered = change.kind == RFWebKeyword::modifyRowF;
        // A row that was filtered on the page may be in the primary buffer by now, so that is
        // tried first for both kinds. Only -1 leads on to the filtered rows; other codes below 0
        // are returned as they are.
        if (const int row = isOfFiltered ? m_rows.FindRow(change) : locate(change); row != kRowIsGone)
            return row < 0 ? row : store(change, RFBufferKind::primary, row);
        // A fresh report may hide what the page showed.
        const int row = isOfFiltered || m_isSealed ? m_rows.FindRow(change, RFBufferKind::filtered) : kRowIsGone;
        return row < 0 ? row : store(change, RFBufferKind::filtered, row);
    }

    int select(const RFActionChange& change) {
        // Keys go first, then the row's id, then the bare number. A selection that finds no row is
        // dropped without a refusal, since no data is lost with it.
        int row = m_rows.FindRow(change);
        if (row < 0 && change.rowId > 0)
            row = m_rows.findById(change.rowId);
        if (row < 0)
            row = change.row;
        if (table().primary.isRow(row))
            rfSelectRow(m_report, row + 1, change.selects);
        return 0;
    }

    // When its changes were made.
    bool isAsJudged(const RFRow& row) const { return m_before && m_before->isSame(row); }

    // Nobody else could have changed it: where no visitor can type, and in a new row, which begins with values of its
    // own.
    bool isOfHost(int column, const RFRow& row) const {
        return m_isSealed && (row.isNew() || isAsJudged(row) || !m_offer.mayLetType(column));
    }

    bool isOfRow(int column, const RFValue& value, RFBufferKind buffer, int row) const {
        // The buffer has two readings of an item, and the value may equal either of them.
        const RFDataBuffer& rows = table().buffer(buffer);
        return rfIsSameValue(value, rows.item(row, column)) || rfIsSameValue(value, rows.item(row, column, true));
    }

    // As the page's script writes them while somebody types.
    static RFValue inItsLetters(const RFColumnGob& field, const RFValue& value) {
        const std::u16string_view text = value.view().text;
        // Upper case wins where a field has both options.
        if (field.edit.has(RFEditOption::upperCase))
            return RFValueView::ofText(ShrUpper(text));
        return field.edit.has(RFEditOption::lowerCase) ? RFValue(RFValueView::ofText(ShrLower(text))) : value;
    }

    // What the item becomes. Nothing when the page could not ask for that; what was there already may always come back.
    std::optional<RFValue> valueFor(const Item& item, RFBufferKind buffer, int row) const {
        std::optional<RFValue> value = rfPostedValue(table(), item);
        if (!value)
            return value;
        const RFColumnDef& column = table().columns[size_t(item.column)];
        // Letters are changed only if the row does not hold the value yet. In an upper-case field
        // a stored "Oslo" may come back as it is, while a typed "Bergen" becomes "BERGEN".
        if (rfIsText(column.type) && !value->isNull() && column.object && !isOfRow(item.column, *value, buffer, row))
            value = inItsLetters(*column.object, *value);
        // Takes the value by reference, so that the last call judges the null that may have
        // replaced an empty text.
        const auto isOffered = [&] {
            return isOfRow(item.column, *value, buffer, row) || m_offer.canGive(item.column, row, *value);
        };
        // The limit itself is too long: a column of length 10 takes 9 characters. Lengths up to 1
        // are not checked.
        const bool isTooLong =
            rfIsText(column.type) && item.text && column.length > 1 && item.text->size() >= column.length;
        if (column.isBlob() || column.compute || isTooLong)
            return std::nullopt;
        // A list that has no empty entry shows one for null.
        if (item.text && item.text->empty() && !isOffered())
            value = RFValueView(column.type);
        return isOffered() ? value : std::nullopt;
    }

    // All rules are checked again here: a page cannot evaluate every rule, and a forged post evaluates none.
    std::optional<std::u16string> objectionTo(const Item& item, RFBufferKind buffer, int row) const {
        if (!table().isColumn(item.column) || !table().columns[size_t(item.column)].validation)
            return std::nullopt;
        // An item without a usable value raises no objection here. It is refused in store(), where
        // valueFor() gives nothing for it again.
        const std::optional<RFValue> value = valueFor(item, buffer, row);
        if (!value || isOfRow(item.column, *value, buffer, row))
            return std::nullopt;
        auto objection = rfRuleObjection(m_instance, row, item.column, rfInstanceValueDataText(m_instance, *value));
        // The rule may have run host code that ended the instance, so that is asked before the
        // objection is used.
        m_instance.stopIfEnded();
        return objection;
    }

    bool store(int number, RFValue value, RFBufferKind buffer, int row) {
        const RFColumnDef& column = table().columns[size_t(number)];
        // Values of the host come here without valueFor(), and such a column would otherwise be
        // told as refused. Typed ones have been stopped there already.
        if (column.isBlob() || column.compute)
            return true;
        // An empty text becomes null, so that the value still counts as missing when the row is saved.
        if (!value.isNull() && value.view().text.empty() && rfIsText(column.type) && column.object &&
            rfColumnIsRequired(*column.object, column.values))
            value = RFValueView(column.type);
        // A new row that stays empty is not inserted into the database.
        if (value.isNull() && table().buffer(buffer).item(row, number).isNull())
            return true;
        // Rows count from 1 in this call. Any result but done makes the caller list the item as
        // refused.
        return rfTableSetItemTyped(table().owner(), {int(buffer), row + 1, number}, value) == RFItemResult::done;
    }

    // A page names each item once. Whoever names it again has the rules checked for that.
    bool isFirstFor(const RFActionChange& change, int32_t row) {
        std::set<std::pair<int32_t, int>> ofNewRow; // each has its own
        auto& named = change.kind == RFWebKeyword::insertRow ? ofNewRow : m_changed;
        // emplace() tests and enters in one step. Rows are kept by id, since their indexes move
        // with insertions and deletions.
        return std::ranges::all_of(change.values,
                                   [&](const Item& item) { return named.emplace(row, item.column).second; });
    }

    // One value may open the column of another, or close it, and rules read other items: each is judged before any of
    // its round is stored. What is refused keeps nothing else from its row.
    int store(RFActionChange change, RFBufferKind buffer, int row) {
        // Perhaps it was saved, and the answer got lost; or somebody else has typed the same.
        const auto isThere = [&](const Item& item) {
            const std::optional<RFValue> value = rfPostedValue(table(), item);
            return value && rfIsSameValue(*value, table().buffer(buffer).item(row, item.column));
        };
        // Has to run before the comparison with what the page saw: a change with nothing left to
        // store is done, even if somebody else has altered the row.
        std::erase_if(change.values, isThere);
        if (change.values.empty())
            return 0;
        // Noted here with the values that are still missing. The 0 keeps the caller from noting
        // the whole change again.
        if (!m_seen.isAsSeen(table().buffer(buffer).row(row), change))
            return note(change, kOthersChange), 0;
        RFActionChange refused{.kind = change.kind, .row = change.row, .keys = change.keys};
        // One repeated item refuses the whole change before any of it is stored. The refusal
        // carries no values, so it adds no sentence of its own.
        if (!isFirstFor(change, table().buffer(buffer).row(row).id) && !m_isSealed)
            return note(refused, kRefused), 0;
        std::vector<Item> waiting = change.values;
        // The returned range is the second group, here the items of the host. They are not held
        // against fields or rules, and wait until the typed ones are done.
        const auto hosts = std::ranges::stable_partition(
            waiting, [&](const Item& item) { return !isOfHost(item.column, table().buffer(buffer).row(row)); });
        // Copied first, because the erase below invalidates the range.
        const std::vector<Item> ofHost(hosts.begin(), hosts.end());
        waiting.erase(hosts.begin(), hosts.end());
        // A filtered row takes nothing but values of the host. Those need a sealed history, so
        // anything typed for such a row ends here.
        if (buffer != RFBufferKind::primary && !waiting.empty()) // the row is hidden now
            return kRowIsGone;
        // Each round takes at least one item out or ends the loop. If the field for a discount
        // opens only with a certain customer type, the first round stores the type and the second
        // the discount.
        while (!waiting.empty()) {
            // Here the returned range holds the items that have a field and meet no objection.
            const auto open = std::ranges::stable_partition(waiting, [&](const Item& item) {
                return !m_offer.hasField(item.column, row) || objectionTo(item, buffer, row);
            });
            if (open.empty())
                break;
            // All values of a round are settled before the first is stored, because storing one
            // may change what is offered for the next.
            std::vector<std::optional<RFValue>> values;
            for (const Item& item : open)
                values.push_back(valueFor(item, buffer, row));
            for (size_t i = 0; i < open.size(); ++i)
                if (!values[i] || !store(open[i].column, *values[i], buffer, row))
                    refused.values.push_back(open[i]);
            waiting.erase(open.begin(), open.end());
        }
        std::u16string why;
        for (const Item& item : waiting) {
            // Host code that ran while other items were stored may have set this value meanwhile.
            if (isThere(item))
                continue;
            refused.values.push_back(item);
            if (const auto objection = objectionTo(item, buffer, row); objection && !objection->empty())
                why += u'\n' + *objection;
        }
        // What the host has set beside it may rest on what was typed.
        for (const Item& item : refused.values.empty() ? ofHost : std::vector<Item>())
            if (const auto value = rfPostedValue(table(), item); !value || !store(item.column, *value, buffer, row))
                refused.values.push_back(item);
        // Locked means that items are left and none of them has a field. If one has a field and a
        // rule objects, the sentence must speak of the typed value instead.
        const bool isLocked = !waiting.empty() && std::ranges::none_of(waiting, [&](const Item& item) {
            return m_offer.hasField(item.column, row);
        });
        if (!refused.values.empty())
            note(refused, isLocked ? kLocked : kRefused, why);
        return 0;
    }

    RFInstance& m_instance;
    RFRowframe& m_report;
    RFActionContext& m_context;
    RFPostedRows m_rows;
    const RFPageOffer m_offer;
    const RFSeenRows m_seen;
    bool m_isSealed = false; // the history, as long as it comes back
    // Belongs to the caller of ownChanges(), and stays null for a post from a page.
    const RFRowsAsRead* m_before = nullptr;
    // Has to be declared after m_offer, because members are initialized in the order of their
    // declaration.
    int m_roomForNewRows = m_offer.roomForNewRows();
    std::vector<Refusal> m_refusals;
    int m_refusedCount = 0;
    std::set<std::pair<int32_t, int>> m_changed; // items that the post has named, by row and column
    // Page number to id and last known index, filled by recognize() or insert() and read by
    // locate().
    RFKnownPages::NewRows m_inserted;
};

int resultOf(RFInstance& instance, Replay& replay) {
    const int result = replay.result();
    // Set even when nothing was refused, so that messages from an earlier post do not stay beside
    // the rows.
    RFWebGenState::of(instance).refusals = replay.besideRows();
    if (result == kOthersChange)
        ShrLog(ShrLogSeverity::warning,
               u"A post was refused: somebody else has changed a row since its page was made.");
    if (result != 0)
        ShrNoteReason(replay.reason(), result == kOthersChange || result == kRowIsGone ? ShrFailureKind::conflict
                                                                                       : ShrFailureKind::rule);
    // The difference between a changed and a lost row matters for the log and the sentences only,
    // and callers get -1 for both.
    return result == kOthersChange ? kRowIsGone : result;
}

} // namespace

int rfReplayContext(RFInstance& instance, RFActionContext& context, RFWebKeyword action) {
    Replay replay(instance, context);
    // If the new rows of this generation are known, the report holds its changes already, and
    // replaying the history would insert those rows a second time.
    if (std::optional<RFKnownPages::NewRows> newRows = RFKnownPages::of(instance).newRowsOf(context.generation))
        replay.recognize(std::move(*newRows));
    else
        replay.history();
    replay.changes(action);
    return resultOf(instance, replay);
}

int rfBringBackOwnChanges(RFInstance& instance, RFActionContext& context, const RFRowsAsRead& before) {
    Replay replay(instance, context);
    // No action is judged on this path, and m_isSealed stays set throughout.
    replay.ownChanges(before);
    return resultOf(instance, replay);
}
