/*
 * Carries out one post of a browser on a report and leaves behind the state from which the next
 * page is made. rfPerformWebAction clears the last refusal, performAction parses the posted
 * context, and a WebAction made for this one call does the work: it replays what was posted on the
 * rows, asks the host by an event, performs the action and then settles with stay() where the next
 * page stands. Results below 0 are refusals, whose reason is noted apart and freed of the server's
 * words at the end. Results are remembered by the names of the posts, with the report and with the
 * user, so that a save that comes twice is answered and not done again. Rows are followed by their
 * ids, which a retrieve makes invalid; hence keys are collected before a retrieve and looked up
 * after it.
 */
#include "rf/output/web/posts/web_actions.h"

#include "rf/data/database/retrieve/arguments.h"
#include "rf/data/updating.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/columns/record_name.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/items.h"
#include "rf/output/bands/people_order.h"
#include "rf/output/web/posts/kept_order.h"
#include "rf/output/web/posts/known_pages.h"
#include "rf/output/web/posts/page_offer.h"
#include "rf/output/web/posts/page_request.h"
#include "rf/output/web/posts/post_names.h"
#include "rf/output/web/posts/posted_rows.h"
#include "rf/output/web/posts/replay.h"
#include "rf/output/web/posts/seen_rows.h"
#include "runtime/reason.h"

#include <algorithm>
#include <set>
#include <utility>

namespace {

// Counts the saves after the first one, so updateRows tries four times at most.
constexpr int kMostTries = 3; // to save what others change meanwhile

// Only the sign tells success from refusal, as an inserted row gives its number and a retrieve its
// count of rows. A 1 means kSaved just where the action was an update.
enum Result { kSaved = 1, kNoRow = -1, kNoColumns = -2, kHostRefused = -4, kRefused = -5 };

// What this report has done, by the names of the posts. Reload may send the last one again.
struct DonePosts {
    static constexpr size_t kMost = 100;
    RFNewest<int64_t, int, kMost> results;
};

// Words for visitors by the kind of a failure alone, with nothing in them that the server said.
std::u16string_view wordsFor(ShrFailureKind kind) {
    switch (kind) {
    case ShrFailureKind::conflict:
        return u"Somebody else has changed it meanwhile.";
    case ShrFailureKind::duplicate:
        return u"There is another row with the same value, where each must have its own.";
    case ShrFailureKind::rule:
        return u"A rule of the database does not allow that.";
    case ShrFailureKind::locked:
        return u"Somebody else works there just now. Try it again in a moment.";
    case ShrFailureKind::cancelled:
        return ShrDbOutcome::kGivenUpText;
    case ShrFailureKind::disconnected:
        return u"The database cannot be reached just now. Try it again later.";
    // The one kind after which saving again at once could do the same work twice, so the text
    // sends the visitor to the rows first.
    case ShrFailureKind::uncertain:
        return u"The database was lost while it saved: perhaps it has done so. Load the rows anew before you save "
               u"again.";
    // Both end at the general sentence below the switch, which also serves a value that the
    // enumeration does not name.
    case ShrFailureKind::lost:
    case ShrFailureKind::other:
        break;
    }
    return u"The database could not do it.";
}

// Kept with the owner of the rows and not with the report that was asked. The reference can be
// written, which is how rfPerformWebAction empties it before a new action.
std::optional<RFRefusedRow>& lastRefusal(const RFRowframe& report) {
    return report.rowOwner().instance.states.of<RFLastRefusal>().row;
}

// Prefers the most exact text that may be shown: the reason itself if it does not quote the
// server, else the one written for strangers, else the general one for the kind.
std::u16string wordsFor(const RFRefusedRow& refused) {
    return !refused.quotesServer           ? refused.reason
           : !refused.forStrangers.empty() ? refused.forStrangers
                                           : std::u16string(wordsFor(refused.kind));
}

// Visitors read the reason. What a server says, such as its address or how its tables are called, is in the log.
void sayItWithoutServer(RFInstance& instance, RFWebKeyword action) {
    // Without a kind the reason that was noted stays as it is.
    const std::optional<ShrFailureKind> kind = ShrKindOfServersWords();
    if (!kind)
        return;
    const std::optional<RFRefusedRow>& refused = lastRefusal(*instance.report);
    const RFDataBuffer& rows = instance.columns->buffer(refused ? refused->buffer : RFBufferKind::primary);
    // The refusal names its row by id and buffer, and the row may be gone by now, for instance
    // after a retrieve. Then neither its name nor its own words are used, and the kind alone
    // chooses the text.
    const int row = refused ? rows.FindRowById(refused->id) : -1;
    const std::u16string name = row < 0 ? u"" : rfRecordName(instance, rows, row);
    // Other actions had nothing to save, and after an uncertain end the sentence could be untrue.
    const bool isSurelyUnsaved = action == RFWebKeyword::update && *kind != ShrFailureKind::uncertain;
    const std::u16string why = row >= 0 ? wordsFor(*refused) : std::u16string(wordsFor(*kind));
    // For a conflict in a row named Order 7, an update gives: "Order 7": Somebody else has changed
    // it meanwhile. Nothing was saved.
    ShrNoteReason(rfJoined(name.empty() ? std::u16string() : u'"' + name + u"\": ", why,
                           std::u16string_view(isSurelyUnsaved ? u" Nothing was saved." : u"")),
                  *kind);
}

// Or the words that a field shows for its values.
bool namesField(const RFInstance& instance, const RFSortKey& key) {
    // True for an expression that is nothing but one column or one computed field. A constant has
    // no reference and fails here, as do a sum of two columns and an aggregate; these pass only if
    // their text equals the sort key made for a column.
    const RFExprNode& tree = *key.key->tree;
    const RFExprReferences used = rfExprCollectReferences(tree);
    const bool isField =
        tree.operands.empty() && !tree.aggregate && used.columns.size() + used.computedFields.size() == 1;
    return isField || std::ranges::any_of(instance.columns->columns, [&](const RFColumnDef& column) {
               return rfSortKeyOf(instance, column.name) == key.key->source;
           });
}

// Lives for one post. What must last until the next one is written to m_page, the state kept with
// the instance, while m_context is used up on the way. Rows are counted from 0 in here and from 1
// in calls to the report, hence the many + 1 and - 1.
class WebAction {
public:
    WebAction(RFRowframe& report, RFActionContext context)
        : m_report(report), m_instance(report.instance), m_page(RFWebGenState::of(m_instance)),
          m_step(rfWebPageStep(m_instance)), m_context(std::move(context)) {
        // What the post before this one met is forgotten, so that the next page marks only what is
        // refused now.
        m_page.isItemRefused = false;
        m_page.refusals.clear();
    }

    // Brings the rows to what the browser showed, then takes over its state of the page. The state
    // is taken over even when the replay was refused, because a page follows in that case too.
    int ApplyHTMLContext(RFWebKeyword action) {
        // Must come before the replay: a report that has made no page yet has to read and sort its
        // rows before posted changes can find theirs.
        int result = followRequest(true);
        if (result == 0)
            result = rfReplayContext(m_instance, m_context, action);
        // A valid posted row becomes the current one. Otherwise a posted column is still taken
        // over, in the row that is current already, unless a worked row was posted, which stay()
        // looks after.
        if (rows().isRow(m_context.currentRow))
            goTo(m_context.currentRow, m_context.currentColumn);
        else if (m_context.currentColumn > 0 && m_context.workedRow < 0)
            goTo(rfCurrentRow(m_report) - 1, m_context.currentColumn);
        // The assignment below replaces the whole state by the posted one. Generation, first row
        // and refusals belong to the server, so they are carried over first; m_context.posted is
        // moved from afterwards and must not be read again.
        m_context.posted.generation = m_page.generation;
        m_context.posted.firstRow = m_page.firstRow;
        m_context.posted.refusals = std::move(m_page.refusals);
        m_page = std::move(m_context.posted);
        // The posted first row goes through showFrom and not straight into the state, as it may
        // lie beyond the rows that there are now.
        if (m_context.firstRow != -1)
            showFrom(m_context.firstRow);
        return result;
    }

    // For a post without a context. The request is not followed and the state of the page stays as
    // it is.
    int replay(RFWebKeyword action) { return rfReplayContext(m_instance, m_context, action); }

    // The changes of the page are dropped, as a retrieve follows. Only its criteria are taken over.
    int applyCriteria() {
        // With false, a retrieve in the history is not repeated, since the action that comes next
        // retrieves anyway.
        if (const int result = followRequest(false))
            return result;
        // Stops at the first criterion that is refused; those before it stay accepted.
        const bool isAccepted = std::ranges::all_of(m_context.changes, [&](const RFActionChange& change) {
            RFDataWork::stopIfGivenUp();
            return !change.isCriteria() || rfAcceptPostedCriteria(m_instance, change);
        });
        return isAccepted ? 0 : kRefused;
    }

    // The next page shows the record that somebody works on, wherever it stands now.
    void stay(RFWebKeyword action) {
        using enum RFWebKeyword;
        m_instance.stopIfEnded();
        // Notes which generation has its answer. resultBefore compares this with a post that comes
        // again.
        m_page.answer(m_context.generation);
        if (m_instance.isQueryMode)
            return;
        // Each followed number is told its present place, with -1 for a row that has gone. The
        // lookup cannot fail, as placesOfFollowed enters every followed id before it searches.
        const std::unordered_map<int32_t, int> places = placesOfFollowed();
        for (const auto& [number, id] : m_context.followed)
            m_page.found.push_back({number, places.at(id)});
        // These actions have just chosen the rows to show, and going back to the worked row would
        // undo that.
        const bool turnsPage = action == pageFirst || action == pageLast || action == pageNext || action == pagePrior;
        if (m_context.workedRow < 0 || turnsPage)
            return;
        // After these the current row is what the action made it, so it is shown but not set to
        // the worked one. After a refused item it is not set either, as the current item then
        // marks the place of the refusal.
        const bool hasNewPlace = action == appendRow || action == insertRow || action == deleteRow;
        const auto worked = m_context.followed.find(m_context.workedRow);
        const int now = worked == m_context.followed.end() ? -1 : places.at(worked->second);
        if (now >= 0 && !hasNewPlace && !m_page.isItemRefused)
            goTo(now, m_context.currentColumn);
        if (now >= 0 || hasNewPlace)
            showCurrentRow();
    }

    // Runs after the posted changes were replayed and the host has agreed. The count is taken
    // before the action, and the cases that turn pages reckon with it.
    int perform(RFWebKeyword action) {
        using enum RFWebKeyword;
        const int count = m_report.RowCount();
        const RFWebGenArgs page(m_instance);
        const bool isSearch = action == queryClear || action == queryModeOn || action == querySortOn;
        // Search is taken only where the page could have offered it, or where the report is in
        // query mode already and must be able to leave it.
        if (isSearch && !(page.queryModeRendering || page.clientScriptable || m_instance.isQueryMode))
            return ShrNoteReason(u"The page offers no search."), kRefused;
        switch (action) {
        case appendRow:
        case insertRow:
        case deleteRow:
            return changeRows(action);
        case pageFirst:
            return showFrom(0);
        case pageLast:
            // The last page is a full one and need not begin at a multiple of the step: 25 rows
            // with a step of 10 show from row 15, counted from 0. Fewer rows than a step give a
            // negative number, which showFrom raises to 0.
            return showFrom(count - m_step);
        case pageNext:
            // Stays where it is on the last page. With 25 rows and a step of 10, row 10 leads to
            // 20, and from 20 nothing moves, since 30 is not below 25.
            return m_page.firstRow + m_step < count ? showFrom(m_page.firstRow + m_step) : 0;
        case pagePrior:
            return showFrom(m_page.firstRow - m_step);
        case queryClear:
            return RFQueryMode::of(m_instance).Clear(), 0;
        case queryModeOn:
            // Asked for a second time, the same action sends the search off.
            if (m_instance.isQueryMode)
                return findRows();
            return RFQueryMode::of(m_instance).Toggle(), showFrom(0);
        case querySortOn:
            // Toggle is called only outside query mode, as it would end the mode otherwise. The
            // sort row is toggled if the mode was on before or could be turned on.
            if (m_instance.isQueryMode || RFQueryMode::of(m_instance).Toggle())
                RFQueryMode::of(m_instance).ToggleSortRow();
            return showFrom(0);
        case retrieve:
            return m_instance.isQueryMode ? findRows() : reload();
        case sort:
            return sortForVisitor();
        case update:
            // In query mode nothing is saved. The 0 is not kSaved, so performAction does not mark
            // the posts as saved.
            return m_instance.isQueryMode ? 0 : updateRows();
        default:
            return kRefused;
        }
    }

    // Set by saveRows before it saves. Names of posts are noted as saved only if it is true, so an
    // update without any work marks none.
    bool hasSaved = false; // something

    // For whoever loads a page again. A new report has just read its rows, and changes would be lost.
    void readAnew() {
        if (m_page.generation != 0 && !m_instance.isQueryMode && !hasChanges())
            reload();
    }

private:
    const RFDataBuffer& rows() const { return m_instance.columns->primary; }

    // Where the rows are now that the next page must find, by their ids; -1 for one that has gone.
    std::unordered_map<int32_t, int> placesOfFollowed() const {
        // Searches the primary buffer only, so a row that was filtered out or deleted counts as
        // gone. All ids start with -1 and keep it unless the row is met.
        std::unordered_map<int32_t, int> places;
        for (const auto& [number, id] : m_context.followed)
            places.emplace(id, -1);
        for (int row = 0; row < rows().rowCount() && !places.empty(); ++row)
            if (const auto place = places.find(rows().row(row).id); place != places.end())
                place->second = row;
        return places;
    }

    void goTo(int row, int column) {
        // Takes a row counted from 0. A column that the table does not have becomes 0, which
        // leaves the row without a chosen column.
        rfSetCurrentItem(m_report, row + 1, m_instance.columns->isColumn(column) ? column : 0);
        m_instance.stopIfEnded();
    }

    int showFrom(int row) {
        m_instance.stopIfEnded();
        // Keeps the first row between 0 and the last row, and at 0 for an empty report or one
        // without pages. The 0 returned lets actions that only move the page return this call.
        m_page.firstRow = m_step > 0 ? std::clamp(row, 0, std::max(m_report.RowCount() - 1, 0)) : 0;
        return 0;
    }

    // Whole pages away from the one that was shown, so that nothing else moves.
    void showCurrentRow() {
        const int row = rfCurrentRow(m_report) - 1;
        if (m_step <= 0 || row < 0)
            return;
        // Division drops the remainder towards 0, so going up needs m_step - 1 more to reach the
        // page before. With first row 20 and step 10, row 35 gives 15 / 10 = 1 and shows from 30;
        // row 19 gives (-1 - 9) / 10 = -1 and shows from 10; row 25 gives 0 and nothing moves.
        const int pages = (row - m_page.firstRow - (row < m_page.firstRow ? m_step - 1 : 0)) / m_step;
        showFrom(m_page.firstRow + pages * m_step);
    }

    // Brings a report that has made no page yet to the rows of the one that was posted.
    int followRequest(bool mayRetrieve) {
        // A report that has made a page still holds its rows, and one without data contexts is not
        // brought back at all.
        if (m_page.generation != 0 || m_report.output->htmlGen->runtime.disableDataContext)
            return 0;
        // The order comes from the browser and is judged like one that a visitor asks for. A
        // refused order does not fail the request.
        if (m_context.knownSort && *m_context.knownSort != (m_report.table ? m_report.table->sort : u""))
            if (judgeSort(*m_context.knownSort) == 0) // else it keeps the order that it has
                sortRows(*m_context.knownSort);
        for (const RFActionChange& change : m_context.history) {
            RFDataWork::stopIfGivenUp();
            if (change.isCriteria() && !rfAcceptPostedCriteria(m_instance, change))
                return kRefused;
            if (change.kind == RFWebKeyword::queryClear)
                RFQueryMode::of(m_instance).Clear();
            // The exchange lets the first retrieve of the history run and skips later ones, while
            // criteria after it are still accepted. It is reached only for a retrieve, so other
            // changes do not use the permission up.
            if (change.kind != RFWebKeyword::retrieve || !std::exchange(mayRetrieve, false))
                continue;
            leaveQueryMode();
            if (const int result = retrieveRows(); result < 0)
                return result;
        }
        leaveQueryMode();
        return 0;
    }

    void leaveQueryMode() {
        m_instance.stopIfEnded();
        // Toggle works both ways, so it must not be called when the mode is off.
        if (m_instance.isQueryMode)
            RFQueryMode::of(m_instance).Toggle();
        m_instance.stopIfEnded();
    }

    int changeRows(RFWebKeyword action) {
        const int count = m_report.RowCount(), row = m_context.actionRow;
        // Columns are numbered from 1 and the count includes number 0, so a count of 1 means that
        // there are none.
        if (m_instance.columns->count() <= 1)
            return kNoColumns;
        if (action == RFWebKeyword::deleteRow) {
            // A row of -1 is let through and reaches DeleteRow as 0; anything lower, or past the
            // last row, is refused here.
            const int result = row < -1 || row >= count ? kNoRow : m_report.DeleteRow(row + 1);
            // Run after the row has gone, as the page may now begin past the end: with 21 rows
            // shown from row 20, one deletion moves the first row to 19.
            return showFrom(m_page.firstRow), result;
        }
        if (RFPageOffer(RFWebGenArgs(m_instance)).roomForNewRows() == 0)
            return ShrNoteReason(u"Save first: too many new rows wait."), kRefused;
        // A row outside the report counts as no row, and the new one goes to the end, which
        // InsertRow is asked for with 0.
        const bool isAtEnd = action == RFWebKeyword::appendRow || row < 0 || row >= count;
        const int inserted = m_report.InsertRow(isAtEnd ? 0 : row + 1);
        m_instance.stopIfEnded();
        // The count is from before the insertion. With 25 rows and a step of 10 the page begins at
        // 16, and the new row, number 25 from 0, is its last.
        if (inserted > 0 && isAtEnd)
            showFrom(count - m_step + 1);
        if (inserted > 0)
            goTo(inserted - 1, 0);
        return inserted;
    }

    // What a save would send. New rows in which nothing was entered are not in it; hasChanges
    // counts them as well.
    bool hasWork() const { return rfTableModifiedCount(*m_instance.columns) + m_report.DeletedCount() > 0; }

    bool hasChanges() const {
        bool isFound = hasWork();
        for (int row = 0; row < rows().rowCount() && !isFound; ++row)
            isFound = rows().row(row).isNew();
        return isFound;
    }

    // Whoever leaves the search form wants to see what it finds; changes that wait to be saved come first.
    int findRows() {
        leaveQueryMode();
        // The count of rows found is cut to 0 so that only a failure is handed on.
        const int result = hasChanges() ? 0 : std::min(reload(), 0);
        return showFrom(0), result;
    }

    int reload() {
        const bool isAskedByHost = m_context.generation == 0; // then pages that are still open bring their changes back
        // The first row is kept over the retrieve and then limited by showFrom to the rows that
        // came. In between, the rows are found again by the keys that the page posted.
        const int firstRow = m_page.firstRow, result = retrieveRows(true, !isAskedByHost);
        followAgain(m_context, m_context.changes);
        showFrom(firstRow);
        return result;
    }

    // Retrieves with the arguments of the last time, as there is no user to be asked. Where an update follows, the
    // host's transaction goes on.
    int retrieveRows(bool isLast = true, bool keepsPages = true) {
        // If any argument has no values, none are handed over, and Retrieve is called with a null
        // list.
        RFRetrieveArgList arguments;
        bool hasAll = true;
        for (const RFRetrievalArgument& known : m_report.rowOwner().instance.columns->arguments) {
            arguments.push_back({known.type, known.isArray, known.values});
            hasAll &= !known.values.empty();
        }
        RFKnownPages& pages = RFKnownPages::of(m_instance);
        // Asked before the retrieve, as the pages are compared with the rows that it replaces.
        const bool knowsPages = keepsPages && pages.areOfTheseRows();
        const int rows = m_report.Retrieve(false, hasAll && !arguments.empty() ? &arguments : nullptr);
        m_instance.stopIfEnded();
        if (knowsPages)
            pages.followRetrieve();
        // The remaining rows are read at once, as changes may be meant for any of them.
        if (!rfRetrieveRemainingRows(m_instance))
            return m_instance.stopIfEnded(), kNoRow;
        if (rows >= 0)
            RFPageRequest::of(m_instance).retrievedBy = rfPostedCriteriaText(m_instance);
        m_instance.stopIfEnded();
        const RFTable* const table = m_report.rowOwner().table.get();
        // Commits only if nothing more is to follow in the same transaction, rows have come and
        // the owner has a table with a transaction. judgeAnew passes false for its first round,
        // before anything was saved.
        if (CVTransaction* const read = isLast && rows > 0 && table ? table->connection.transaction : nullptr) {
            ShrDbCommit(*read);
            rfFollowRollback(m_instance);
        }
        return rows;
    }

    // A retrieve makes all rows anew. By now each has the key under which it is known from then on.
    std::optional<RFActionContext> keysOfFollowed() const {
        // Written in the form that a page posts and then parsed, so that followAgain can treat
        // these keys like posted ones. New rows and those that have gone are left out, as a
        // retrieve could not bring them back by a key.
        RFMarkup text;
        text << u"(page 0)(0 ";
        const std::unordered_map<int32_t, int> places = placesOfFollowed();
        for (const auto& [number, id] : m_context.followed) {
            const int row = places.at(id);
            if (row < 0 || rows().row(row).isNew())
                continue;
            rfAppendRowKey(text << u"(CurrentKey " << number << u' ', *m_instance.columns, rows().row(row));
            text << u')';
        }
        return RFActionContext::Parse((text << u')').view());
    }

    void followAgain(const RFActionContext& context, const std::vector<RFActionChange>& keys) {
        RFPostedRows posted(m_instance, context);
        // No id from before the retrieve may remain, since those rows no longer exist. A number
        // whose row is not found keeps 0. As reload passes m_context itself, nothing but its
        // followed rows may be changed here.
        for (auto& [number, id] : m_context.followed)
            id = 0;
        for (const RFActionChange& change : keys) {
            if (change.kind != RFWebKeyword::currentKey)
                continue;
            const int row =
                change.keys.empty() ? change.row : posted.FindRow(change); // without keys, the number must do
            m_context.followed[change.row] = rows().isRow(row) ? rows().row(row).id : 0;
        }
    }

    // New rows that are still empty wait to be filled in, and a retrieve would remove them.
    bool hasOnlyEmptyNewRows() const {
        bool isFound = false;
        for (int index = 0; index < rows().rowCount(); ++index)
            isFound |= rows().row(index).isNew();
        return isFound && rfTableModifiedCount(*m_instance.columns) == 0 && m_report.DeletedCount() == 0;
    }

    void showRefusedRow() {
        const std::optional<RFRefusedRow>& refused = lastRefusal(m_report);
        // Only a row of the primary buffer can be shown; for a filtered or deleted one the noted
        // reason has to do.
        const int row = refused && refused->buffer == RFBufferKind::primary ? rows().FindRowById(refused->id) : -1;
        if (row < 0)
            return;
        const RFColumnTable& table = *m_instance.columns;
        const RFColumnGob* const field =
            table.isColumn(refused->column) ? table.columns[size_t(refused->column)].object : nullptr;
        goTo(row,
             field && rfIsTabStop(*field) ? refused->column : 0); // a place without a field has a reason of its own
        // Tells stay() to leave the current item on the refused field and not to return to the
        // worked one.
        m_page.isItemRefused = true;
        m_page.refusals.push_back({refused->id, wordsFor(*refused)});
        showCurrentRow();
    }

    int saveRows() {
        // Asked before the save, which settles the very changes that are counted here.
        hasSaved = hasWork();
        const int result = rfSaveRows(m_report);
        m_instance.stopIfEnded();
        return result;
    }

    // On the page, by whoever has changed the row: it would keep all others from being saved.
    bool cannotBeMended() const {
        // A conflict needs the row as it is now, and a deleted row is no longer on the page, so
        // neither can be corrected there. Other refusals go back to the visitor through
        // showRefusedRow.
        const std::optional<RFRefusedRow>& refused = lastRefusal(m_report);
        return refused && (refused->kind == ShrFailureKind::conflict || refused->buffer == RFBufferKind::deleted);
    }

    bool changesOldRows() const {
        // New rows are passed over, as nobody else can have changed them in the database. Filtered
        // rows count, since they are saved too.
        const auto isChanged = [](const RFDataBuffer& buffer) {
            for (int row = 0; row < buffer.rowCount(); ++row)
                if (!buffer.row(row).isNew() && buffer.row(row).isModified())
                    return true;
            return false;
        };
        return m_report.DeletedCount() > 0 || isChanged(rows()) || isChanged(m_instance.columns->filtered);
    }

    // The rows are read anew, and what waits to be saved is judged by them. Below 0 when some of it is not to be saved:
    // then those rows are as the database has them, and the reason tells what was lost.
    int judgeAnew(const std::optional<RFRefusedRow> refused) {
        const RFInstance& owner = m_report.rowOwner().instance;
        const RFKnownRows* const known = owner.states.find<RFKnownRows>(); // else a host has made them, and no select
        const auto isBlob = [&](const RFColumnDef& column) { return column.isBlob(); }; // no context carries one
        // Without rows of a select, or with a blob, the changes could not be brought back after a
        // retrieve. Then the first round lets the save go on, and a later one lets the refusal
        // stand.
        if (!known || !known->areRetrieved() || std::ranges::any_of(owner.columns->columns, isBlob))
            return refused ? int(kNoRow) : 0;
        std::u16string told;
        std::optional<RFActionContext> own = ownChanges();
        const RFDataBuffer& deleted = m_instance.columns->deleted;
        const int row = refused && refused->buffer == RFBufferKind::deleted ? deleted.FindRowById(refused->id) : -1;
        // A deletion refused for another reason than a conflict would be refused again. It is
        // taken out of the own changes, so the retrieve brings the row back and the others can
        // still be judged.
        if (row >= 0 && refused->kind != ShrFailureKind::conflict) {
            const std::u16string why =
                refused->quotesServer ? rfJoined(u"It cannot be deleted. ", wordsFor(refused->kind)) : refused->reason;
            told = rfJoined(u'"', rfRecordName(m_instance, deleted, row), u"\": ", why);
            const std::vector<std::optional<std::u16string>> key = postedKeyOf(deleted.row(row));
            std::erase_if(own->history, [&](const RFActionChange& change) {
                return change.kind == RFWebKeyword::deleteRow &&
                       std::ranges::equal(change.keys, key, {}, &RFActionChange::Item::text);
            });
        }
        // Everything up to the retrieve below must be gathered now: the keys, the places of the
        // new rows and the rows as they were read.
        const std::optional<RFActionContext> keys = keysOfFollowed();
        std::map<int32_t, int> newRows; // where they stood, by their ids
        for (int each = 0; each < rows().rowCount(); ++each)
            if (rows().row(each).isNew())
                newRows[rows().row(each).id] = each;
        const std::map<int, int32_t> followed = m_context.followed;
        const RFRowsAsRead before(m_instance);
        if (retrieveRows(refused.has_value()) < 0)
            return refused ? int(kNoRow) : 0; // the save will tell
        const ShrReasonScope judging;
        int result = rfBringBackOwnChanges(m_instance, *own, before);
        if (keys)
            followAgain(*keys, keys->history);
        // New rows have no key and are followed by where they stood. The copy of the followed rows
        // is needed because followAgain has set their ids to 0.
        for (const auto& [number, id] : followed)
            if (const auto place = newRows.find(id); place != newRows.end())
                m_context.followed[number] = own->followed[place->second];
        // A deletion that was given up makes the result a refusal even if all else came back, so
        // that updateRows stops and the visitor learns of it before anything is saved. Reasons
        // from bringing back the rest go on a second line.
        if (!told.empty()) {
            ShrNoteReason(told + (result < 0 ? u'\n' + judging.reason({}) : u""), refused->kind);
            result = kNoRow;
        }
        return result;
    }

    std::vector<std::optional<std::u16string>> postedKeyOf(const RFRow& row) const {
        // The key takes the same way through writer and parser as the changes in ownChanges, so
        // the two can be compared item by item. It relies on the text giving exactly one change to
        // the history.
        RFMarkup text;
        rfAppendRowKey(text << u"(page 0)(0 (DeleteRow ", *m_instance.columns, row);
        const std::optional<RFActionContext> context = RFActionContext::Parse((text << u"))()").view());
        std::vector<std::optional<std::u16string>> key;
        for (const RFActionChange::Item& item : context->history.front().keys)
            key.push_back(item.text);
        return key;
    }

    // As a page would bring them back.
    std::optional<RFActionContext> ownChanges() const {
        RFWebGenArgs args(m_instance);
        // The changes are needed here even if the pages of this report carry no data context.
        args.disableDataContext = false;
        RFMarkup text;
        rfAppendRowChanges(text << u"(page 0)(", args);
        std::optional<RFActionContext> context = RFActionContext::Parse((text << u")()").view());
        // Takes the generation of the post or, where that is 0, the one of the page.
        context->generation = m_context.generation != 0 ? m_context.generation : m_page.generation;
        return context;
    }

    int updateRows() {
        if (!m_report.rowOwner().instance.columns->canUpdate())
            return kNoColumns;
        // The required items are judged first, before anything is read or sent. The current row is
        // taken as the one that lacks something, and the scope yields the reason shown beside it.
        if (const ShrReasonScope judging; !rfAcceptRequiredItems(m_report)) {
            m_page.isItemRefused = true;
            if (const int row = rfCurrentRow(m_report) - 1; rows().isRow(row))
                m_page.refusals.push_back({rows().row(row).id, judging.reason({})});
            return showCurrentRow(), kNoRow;
        }
        // Asked before the save, for after it the rows may no longer count as new.
        const bool isNewAndEmpty = hasOnlyEmptyNewRows();
        const bool areOfBefore = m_page.generation != 0; // they were there for an earlier page
        // A report without an earlier page has just read its rows, so there is nothing older to
        // compare. Otherwise changes to old rows are judged by fresh ones before the first save.
        int result = areOfBefore && changesOldRows() ? judgeAnew(std::nullopt) : 0;
        if (result < 0)
            return result;
        result = saveRows();
        // Goes on only while the refusal is one that the visitor could not mend. Each round reads
        // the rows anew, puts the own changes back and saves again; a judgement below 0 ends it
        // with its own reason.
        for (int tries = 0; result < 0 && tries < kMostTries && cannotBeMended(); ++tries) {
            if (const int judged = judgeAnew(lastRefusal(m_report)); judged < 0)
                return judged;
            result = saveRows(); // others had saved the same
        }
        if (result < 0)
            return showRefusedRow(), result;
        // The retrieve below would take the empty rows away from the visitor.
        if (isNewAndEmpty)
            return kSaved;
        const int firstRow = m_page.firstRow;
        // Keys and order are taken from the saved rows before the retrieve replaces them. The
        // order is restored before the rows are looked up again.
        const std::optional<RFActionContext> keys = keysOfFollowed();
        RFKeptOrder order(m_report);
        retrieveRows();
        order.restore();
        m_instance.stopIfEnded();
        if (keys)
            followAgain(*keys, keys->history);
        return showFrom(firstRow), kSaved;
    }

    // As the window does it, and from the first row on.
    int sortForVisitor() {
        const std::u16string present = m_report.table ? m_report.table->sort : u"";
        const std::u16string text = m_context.sortText.value_or(present);
        if (const int refusal = judgeSort(text))
            return refusal;
        // Asking for the order that is there sorts again by the same text; only a new one is
        // adapted for people first.
        const int result = sortRows(text == present ? text : rfOrderForPeople(m_report, text));
        return result < 0 ? result : (showFrom(0), result);
    }

    // The report's own order may have expressions, as may what its groups go by, with which each order begins. Visitors
    // can only name fields, each of them once.
    int judgeSort(std::u16string_view text) const {
        constexpr size_t kLongestKey = 300;
        const RFRowframe& owner = m_report.rowOwner();
        // Limits the length before the text is parsed: 10 columns and 2 computed fields allow 2 *
        // 12 * 300 = 7200 characters.
        const size_t fields = 2 * (owner.instance.columns->columns.size() + owner.computedFields.size());
        if (RFFormHabits& habits = owner.instance.states.of<RFFormHabits>(); !habits.columnsSortByWords())
            habits.turnOn(false); // somebody sorts, though there is no window
        // The order that the report has already is accepted without a look at its keys.
        if (owner.table && text == owner.table->sort)
            return 0;
        if (text.size() > fields * kLongestKey)
            return kRefused;
        std::u16string message;
        const std::vector<RFSortKey> keys = rfReadSortKeys(owner.instance, text, false, message);
        if (!message.empty() && keys.empty())
            return kNoRow;
        std::set<std::u16string_view> names;
        // The set refuses a second key with the same text, whatever its direction. If no keys were
        // read and there is no message, the order passes.
        return std::ranges::all_of(keys,
                                   [&](const RFSortKey& key) {
                                       return names.insert(key.key->source).second &&
                                              (namesField(owner.instance, key) || isOfGroup(key));
                                   })
                   ? 0
                   : kRefused;
    }

    bool isOfGroup(const RFSortKey& key) const {
        // Compares the text of the expressions, so a key must be written just as in the group.
        return std::ranges::any_of(m_report.groups, [&](const auto& group) {
            return std::ranges::any_of(group->breaks,
                                       [&](const RFProperty& by) { return by->source == key.key->source; });
        });
    }

    // The first result tells whether the text was accepted, the second whether the rows could be
    // sorted. An accepted order is noted for later pages, and a refused one does not take an
    // earlier note back.
    int sortRows(std::u16string text) {
        const int result = m_report.SetSort(text);
        m_instance.stopIfEnded();
        RFPageRequest::of(m_instance).hasSort |= result >= 0;
        return result < 0 ? result : m_report.Sort();
    }

    RFRowframe& m_report;
    RFInstance& m_instance;
    RFWebGenState& m_page;
    // Rows on one page. Where it is 0 or less, the whole report is one page and the first row
    // stays 0.
    const int m_step;
    RFActionContext m_context;
};

// What is dropped from a post that was saved before. Criteria, keys of rows and the other kinds
// remain, as the next page still needs them.
bool changesRows(const RFActionChange& change) {
    using enum RFWebKeyword;
    return change.kind == insertRow || change.kind == modifyRow || change.kind == modifyRowF ||
           change.kind == deleteRow || change.kind == unmodifyRow;
}

// What became of a post that has come before. Of one that was saved only the action is left to do.
std::optional<int> resultBefore(RFInstance& instance, RFActionContext& context, RFWebKeyword action, bool hasAction) {
    // A post without names cannot be recognised, so it is carried out each time.
    if (context.names.empty())
        return std::nullopt;
    const int* const done = instance.states.of<DonePosts>().results.find(context.names.front());
    std::vector<int64_t> saved = context.names;
    // A name can be saved without a result in this report, for instance when another report of the
    // same user saved it.
    std::erase_if(saved, [](int64_t name) { return !RFPostNames::ofUser().isSaved(name); });
    const bool isSaved = !saved.empty();
    if (isSaved) {
        // So that the next page tells it. What was typed after that is not saved, and the browser offers it there.
        RFPostNames::ofUser().noteSaved(saved);
        for (std::vector<RFActionChange>* const changes : {&context.history, &context.changes})
            std::erase_if(*changes, changesRows);
    }
    const bool isUpdate = action == RFWebKeyword::update || !hasAction;
    // A retrieve is done again even if it has a result, as reading twice does no harm. A saved
    // post whose only purpose was to save is answered without being done.
    if ((!done || action == RFWebKeyword::retrieve) && !(isSaved && isUpdate))
        return std::nullopt;
    if (RFWebGenState& page = RFWebGenState::of(instance); page.answered != context.generation)
        page.answer(context.generation);
    return done ? *done : int(kSaved);
}

int performAction(RFRowframe& report, std::u16string_view name, std::u16string_view text) {
    constexpr auto kWebAction = RFEventCode::importError; // the two have one number
    // The value with which the handler of the host forbids the action.
    constexpr int kRefuses = 1;
    const RFWebKeyword keyword = rfWebKeywordOf(name);
    // Posted changes may be meant for any row, so all rows and drop-downs must be there before the
    // context is used.
    if (!rfRetrieveRemainingRows(report.instance) || !rfDropDownsAreRead(report.instance))
        return kNoRow;
    std::optional<RFActionContext> context = text.empty() ? std::nullopt : RFActionContext::Parse(text);
    const bool hasContext = context.has_value();
    // A retrieve drops the posted changes anyway, so it goes on even with a text that cannot be
    // read.
    if (!hasContext && !text.empty() && keyword != RFWebKeyword::retrieve)
        return ShrNoteReason(u"What was posted is no context of a page."), kRefused;
    if (!hasContext)
        context.emplace();
    // Copied here because the context is moved into the action before they are needed.
    const std::vector<int64_t> names = context->names;
    const int32_t generation = context->generation;
    const std::optional<int> before = resultBefore(report.instance, *context, keyword, !name.empty());
    WebAction action(report, std::move(*context));
    if (before)
        return action.readAnew(), *before;
    int result = 0;
    {
        const RFDataWork work(report.rowOwner().instance, RFDataWork::Kind::leavesSource);
        if (keyword != RFWebKeyword::retrieve)
            result = hasContext ? action.ApplyHTMLContext(keyword) : action.replay(keyword);
        else if (hasContext)
            result = action.applyCriteria();
    }
    const std::u16string_view known = rfWebNameOf(keyword);
    // A refused replay leaves out both event and action. The host gets the known spelling of a
    // keyword, or the posted name if it is none. A count is cut to 32767, so 40000 retrieved rows
    // return that number.
    if (result == 0 && !name.empty())
        result = report.FireEvent(kWebAction, {known.empty() ? name : known}) == kRefuses
                     ? int(kHostRefused)
                     : std::min(action.perform(keyword), int(INT16_MAX));
    // Also after a refusal, since a page follows that must find its rows.
    action.stay(keyword);
    if (keyword == RFWebKeyword::update && result == kSaved) {
        if (action.hasSaved)
            RFPostNames::ofUser().noteSaved(names);
        RFWebGenState::noteSaved(generation);
    }
    // Refusals are not remembered, so the same post can be tried again.
    if (result >= 0 && !names.empty())
        report.instance.states.of<DonePosts>().results.open(names.front()) = result;
    return result;
}

} // namespace

int rfPerformWebAction(RFRowframe& report, std::u16string_view name, std::u16string_view context) {
    // Must be first, or the words for a failure now could name the row of an earlier one.
    lastRefusal(report).reset();
    const int result = performAction(report, name, context);
    if (result < 0)
        sayItWithoutServer(report.instance, rfWebKeywordOf(name));
    return result;
}
