// The actions of a report's buttons. Each returns the result that the host gets in the event.
#include "platform/dialogs/user.h"
#include "rf/control/accessible/accessible_tree.h"
#include "rf/control/control_window.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/control/edit/in_place_editor.h"
#include "rf/control/mouse/cell_selection.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/control/rows/deleted_rows.h"
#include "rf/control/rows/unsaved_rows.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/data/patience.h"
#include "rf/data/refused_row.h"
#include "rf/data/updating.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/host/host_object.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/current/user_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/totals/totals.h"
#include "rf/engine/rows/tree/branch_keys.h"
#include "runtime/reason.h"

#include <algorithm>
#include <set>

namespace {

constexpr int kNoColumns = -2;

struct Push {
    RFRowframeCtrl& control;
    RFInstance& instance;
    RFRowframe& report;
    int ownRow; // from 1; 0 for a button outside the detail band

    // Some operations return a code when the report was destroyed, instead of throwing.
    template <typename Result>
    Result alive(Result result) const {
        instance.stopIfEnded();
        return result;
    }
    int send(uint32_t message, int64_t second = 0) const { return int(alive(control.WindowProc(message, 0, second))); }
    bool hasColumns() const { return send(RFM_GETCOLUMNCOUNT) > 0; }
    CVTransaction* transaction() const { return report.rowOwner().table->connection.transaction; }

    // Buttons switch modes by modifying the definition, which must not count as modified by that.
    void ModifyKeepingSyntaxFlag(std::u16string_view property, bool isOn) const {
        const bool wasModified = report.settings.isModified;
        alive(rfInstanceModify(instance, u"rowframe." + std::u16string(property) + (isOn ? u"=yes" : u"=no")));
        report.settings.isModified = wasModified;
    }
};
using In = const Push&;

// Asks the host before rows are deleted: it may have unfinished work with a record, such as orders of a customer. If
// the host changes the rows meanwhile, the action is dropped, so that the user sees the new rows first.
bool mayTakeRows(In in, const std::function<bool(int row)>& isTaken) {
    if (!rfFormHabits(in.instance).hostsKeepRecords() || in.instance.isQueryMode)
        return true;
    const uint32_t changes = in.instance.columns->rowChanges;
    return rfMayTakeCurrentRows(in.instance, isTaken) && in.instance.columns->rowChanges == changes;
}

bool mayTakeAllRows(In in) {
    return mayTakeRows(in, [](int) { return true; });
}

int changeCount(In in) {
    return in.send(RFM_MODIFIEDCOUNT) + in.send(RFM_DELETEDCOUNT);
}

int changesAtRisk(In in) {
    rfFinishSaving(in.report);
    in.instance.stopIfEnded();
    return in.instance.columns->owner().canUpdate() ? changeCount(in) : 0;
}

// Asks the user, because a retrieve would lose the unsaved changes.
bool mayReplaceRows(In in) {
    const int changes = changesAtRisk(in);
    if (changes == 0 || !rfMayAskUser(in.instance))
        return true;
    const std::u16string& title = in.instance.messageTitle;
    const std::u16string_view text = changes == 1 ? u"%d changed row is not saved." : u"%d changed rows are not saved.";
    const bool canSave = rfFormHabits(in.instance).keysPressSave() && in.control.buttonFor(RFButtonAction::update);
    const int answer = in.alive(
        cvAskBefore(canSave ? u"&Save Them First\nRetrieve &Without Them" : u"Retrieve &Without Them",
                    title.empty() ? rfLoadMessage(RFMessage::errorTitle) : title, rfFormatMessage(text, {changes})));
    if (!canSave || answer != 1)
        return answer != 0;
    in.alive(in.control.pressButtonFor(RFButtonAction::update));
    return changesAtRisk(in) == 0; // else the save has said why
}

// The criteria that the rows fit.
struct SearchedFor {
    std::u16string criteria;
};

int retrieveWith(In in, bool tellsEveryRow, const RFRetrieveArgList* arguments) {
    if (in.instance.isQueryMode || !mayReplaceRows(in) || !mayTakeAllRows(in))
        return 0;
    const std::u16string criteria = RFQueryMode::of(in.instance).criteriaText();
    const int rows = in.alive(in.report.Retrieve(tellsEveryRow, arguments));
    if (rows >= 0)
        in.instance.states.of<SearchedFor>().criteria = criteria;
    if (rfFormHabits(in.instance).retrievesKeepPlace())
        in.control.scrollToCurrentItem();
    // While more rows can be fetched on demand, there is no commit, because it would close their cursor.
    if (in.transaction() && in.report.RowCount() != 0 && !in.report.rowOwner().table->connection.retrieve) {
        const RFPatience patience(in.instance, u"Retrieving");
        in.alive(ShrDbCommit(*in.transaction()));
    }
    return rows;
}

template <bool TellsEveryRow>
int retrieve(In in) {
    return retrieveWith(in, TellsEveryRow, nullptr);
}

bool hasDatabase(In in) {
    return in.transaction() || in.report.rowOwner().table->connection.login.isComplete();
}

// "No rows" is said anyway.
void sayHowManyAreFound(In in, int rows) {
    if (rows > 0 && in.control.window())
        in.control.accessible().say(rows == 1 ? u"1 row found" : rfFormatMessage(u"%ld rows found", {rows}));
}

// Among the rows that somebody has asked for already: the arguments stay.
int retrieveSearched(In in) {
    if (!hasDatabase(in) ||
        in.instance.states.of<SearchedFor>().criteria == RFQueryMode::of(in.instance).criteriaText())
        return 0;
    const RFArgumentsLeftEmpty leftEmpty = in.instance.states.of<RFArgumentsLeftEmpty>();
    RFRetrieveArgList same;
    for (const RFRetrievalArgument& known : in.instance.columns->arguments)
        same.push_back({known.type, known.isArray, known.values, leftEmpty.contains(same.size())});
    const bool areKnown = std::ranges::none_of(same, [](const auto& value) { return value.values.empty(); });
    const int rows = retrieveWith(in, false, areKnown ? &same : nullptr);
    sayHowManyAreFound(in, rows);
    return rows;
}

int cancel(In in) {
    if (in.report.RowCount() == 0)
        return 0;
    RFPatience::end();
    in.alive(in.report.CancelRetrieve());
    if (in.transaction()) {
        const RFPatience patience(in.instance, u"Retrieving");
        in.alive(ShrDbRollback(*in.transaction()));
    }
    return 0;
}

template <uint32_t Message, int64_t Row = 0>
int scroll(In in) {
    return in.send(Message, Row);
}

// Without a text, the user is asked for one.
template <uint32_t Set, uint32_t Apply>
int arrange(In in) {
    if (!rfAcceptTypedTexts(in.instance))
        return RF_FAILED;
    RFArrangement before(in.report);
    if (in.send(Set) < 0)
        return 0;
    const RFPatience patience(in.instance, Apply == RFM_SORT ? u"Sorting" : u"Filtering", in.report.RowCount());
    const int result = before.tryOthers([&] { return in.send(Apply); });
    in.instance.totals->markStale();
    if (Apply == RFM_FILTER && result >= 0)
        sayHowManyAreFound(in, in.report.RowCount());
    return result;
}

// Accepts the typed text before its row is deleted, so that undo brings it back. A refused text gives no message.
void keepTypedText(In in) {
    if (!in.instance.columns->typed || !rfFormHabits(in.instance).changesAreTakenBack())
        return;
    const bool wasQuiet = std::exchange(in.instance.isQuiet, true);
    rfAcceptText(in.report);
    in.instance.isQuiet = wasQuiet;
}

// The rows with marked cells, counted from 1, the last one first. Empty for fewer than two rows: then the current row
// is meant.
std::vector<int> markedRows(In in) {
    std::set<int, std::greater<>> rows;
    if (rfFormHabits(in.instance).markedCellsAreErased())
        for (const RFCellRange& range : in.control.marks().cells)
            for (const int row : rfSeenCells(in.instance, range).rows)
                rows.insert(row + 1);
    return rows.size() > 1 ? std::vector<int>(rows.begin(), rows.end()) : std::vector<int>();
}

int deleteMarkedRows(In in, const std::vector<int>& rows) {
    const std::u16string& title = in.instance.messageTitle;
    if (!in.alive(cvAskBefore(u"&Delete Them", title.empty() ? rfLoadMessage(RFMessage::plainTitle) : title,
                              rfFormatMessage(u"%ld rows are marked.", {int(rows.size())}))) ||
        !mayTakeRows(in, [&](int row) { return std::ranges::count(rows, row + 1) > 0; }))
        return 0;
    rfClearCellSelection(in.instance);
    std::vector<RFDeletedRow> deleted;
    for (const int row : rows) {
        deleted.push_back(rfAboutToDelete(in.instance.columns->owner(), row));
        if (in.alive(in.report.DeleteRow(row)) != 1) {
            deleted.pop_back();
            break;
        }
    }
    in.control.accessible().say(rfFormatMessage(u"%ld rows deleted", {int(deleted.size())}));
    rfNoteDeletedRows(in.control, std::move(deleted));
    return 0;
}

// Whether a branch of a tree is selected. Then no row is current that the user could mean.
bool isAtBranch(In in) {
    in.control.editor().followIfDue();
    return !in.instance.isQueryMode && rfBranchHasKeys(in.instance);
}

int deleteRow(In in) {
    if (!in.hasColumns())
        return kNoColumns;
    const std::vector<int> marked = in.ownRow == 0 && !in.instance.isQueryMode ? markedRows(in) : std::vector<int>();
    if (in.ownRow == 0 && marked.empty() && isAtBranch(in)) {
        rfShowMessage(in.instance, u"No row is marked, but the heading above some. Go to the row that shall go.",
                      rfLoadMessage(RFMessage::plainTitle));
        return in.alive(0);
    }
    if (in.ownRow == 0 && in.control.scrolling().bringPlaceBack())
        return 0;
    if (!marked.empty())
        return deleteMarkedRows(in, marked);
    if (in.ownRow == 0)
        keepTypedText(in); // so that undo brings the text back with the row
    const int row = in.ownRow > 0 ? in.ownRow : rfCurrentRow(in.report);
    if (!mayTakeRows(in, [&](int taken) { return taken + 1 == row; }))
        return 0;
    const RFDeletedRow deleted = rfAboutToDelete(in.instance.columns->owner(), row);
    const bool wasOffered = row == in.control.offeredRow().number();
    const int result = in.report.DeleteRow(in.ownRow);
    if (in.alive(result) == 1 && !in.instance.isQueryMode && !wasOffered) {
        in.control.accessible().say(u"Deleted");
        rfNoteDeletedRows(in.control, {deleted});
    }
    if (result == 1 && in.ownRow == 0)
        in.control.scrolling().bringPlaceBack(); // to the item that has the keys now
    return in.ownRow > 0 ? result : 0;
}

// Deletes a new row again when the host has kept the user at another one, since the new row would go unnoticed. True
// when it was deleted.
bool takeBackUnreachedRow(In in, int32_t id) {
    const RFDataBuffer& rows = in.instance.columns->primary;
    const int now = rfCurrentRow(in.report), row = rows.FindRowById(id);
    if (!rfFormHabits(in.instance).hostsKeepRecords() || in.instance.isQueryMode || in.instance.units.isPreview ||
        now == 0 || now == row + 1 || row < 0 || rows.row(row).status() != RFRowStatus::isNew)
        return false;
    in.alive(in.report.DeleteRow(row + 1));
    return true;
}

template <bool IsAtEnd>
int insertRow(In in) {
    if (!in.hasColumns())
        return kNoColumns;
    const bool isOfCurrentRow = !IsAtEnd && in.ownRow == 0;
    if ((isOfCurrentRow || in.instance.units.isPreview) && in.control.scrolling().bringPlaceBack())
        return 0;
    if (!rfAcceptTypedTexts(in.instance))
        return RF_FAILED;
    // In query mode, a form leaves that mode first: the user wants a new record, not a further row of criteria.
    if (in.instance.isQueryMode && rfFormHabits(in.instance).newRecordsEndQuery())
        in.ModifyKeepingSyntaxFlag(u"querymode", false);
    if (const int offered = IsAtEnd ? in.control.offeredRow().number() : 0) {
        in.control.offeredRow().keep();
        in.control.scrolling().Navigate(RFNavigation::rowStart, offered);
        return offered;
    }
    const int row = in.report.InsertRow(IsAtEnd ? 0 : in.ownRow > 0 ? in.ownRow : rfCurrentRow(in.report));
    if (in.alive(row) <= 0)
        return row;
    const int32_t id = in.report.GetRowIdFromRow(row, int(RFBufferKind::primary));
    if (!in.instance.isQueryMode)
        in.instance.states.of<RFUserChanges>().noteNewRow(id);
    in.control.scrolling().Navigate(RFNavigation::rowStart, row);
    return takeBackUnreachedRow(in, id) ? 0 : row;
}

// Whose changes stay where somebody else was faster. True when the user takes theirs.
bool settleConflicts(In in, const std::vector<RFRefusedRow>& conflicts) {
    using Answer = RFConflictAnswer;
    const Answer answer = in.alive(rfConflictDialog(in.instance, conflicts.front(), int(conflicts.size()) - 1));
    const bool areAll = answer == Answer::allMine || answer == Answer::allTheirs;
    const bool takesTheirs = answer == Answer::theirs || answer == Answer::allTheirs;
    for (const RFRefusedRow& row : std::span(conflicts).first(answer == Answer::later ? 0
                                                              : areAll                ? conflicts.size()
                                                                                      : 1))
        if (takesTheirs)
            in.alive(rfGiveUpChanges(in.report.rowOwner(), row));
        else
            rfInsistOnChanges(in.report.rowOwner(), row);
    return takesTheirs;
}

// Who saves again what was refused has to decide what becomes of it. True when that was given up.
bool settleRefusedRows(In in) {
    std::vector<RFRefusedRow> undecided = in.instance.states.of<RFUnsavedRows>().undecided(in.instance);
    if (undecided.empty())
        return false;
    std::vector<RFRefusedRow> conflicts;
    std::ranges::copy_if(undecided, std::back_inserter(conflicts),
                         [](const RFRefusedRow& row) { return row.kind == ShrFailureKind::conflict; });
    if (!conflicts.empty())
        return settleConflicts(in, conflicts);
    undecided.front().othersSaved = 0;
    return in.alive(rfRefusedRowDialog(in.instance, undecided.front())) &&
           in.alive(rfGiveUpChanges(in.report.rowOwner(), undecided.front()));
}

// People go on at once, and hear later what is saved.
int saveBehind(In in) {
    if (settleRefusedRows(in) && changeCount(in) == 0) {
        in.instance.states.of<RFUnsavedRows>().hear(in.control, {});
        in.control.accessible().say(u"Undone, nothing saved");
        return in.alive(0);
    }
    rfSaveBehind(in.report, [window = in.control.handle()](const RFWindowSaved& answer) {
        if (RFRowframeCtrl* const control = rfWindowGetRowframeCtrl(window); control && control->window())
            control->instance().states.of<RFUnsavedRows>().hear(*control, answer);
    });
    return in.alive(0);
}

int writeChanges(In in) {
    if (!in.hasColumns())
        return kNoColumns;
    if (in.instance.isQueryMode && hasDatabase(in) && in.control.window())
        in.control.editor().explain(u"Nothing is saved while the search form is open.");
    if (!hasDatabase(in) || in.instance.isQueryMode)
        return 0;
    if (rfInstanceDescribe(in.report.rowOwner().instance, u"rowframe.table.updatetable").starts_with(u'?')) {
        rfShowMessage(in.instance, rfLoadMessage(RFMessage::notUpdatable));
        return in.alive(0);
    }
    if (!rfAcceptTypedTexts(in.instance))
        return RF_FAILED;
    if (in.control.window() && rfMaySaveBehind(in.report))
        return saveBehind(in);
    if (!in.alive(rfAcceptRequiredItems(in.report)))
        return RF_FAILED;
    const int changes = changeCount(in);
    in.instance.states.of<RFGivenUpRows>().count = 0;
    const bool isDone = in.alive(rfSaveRows(in.report)) >= 0;
    if (!isDone || changeCount(in) > 0) // rows may be refused while the others are saved
        return RF_FAILED;
    // A successful save changes nothing that is visible, so a screen reader says it. Errors have had a message box.
    const int givenUp = in.instance.states.of<RFGivenUpRows>().count;
    if (in.control.window())
        in.control.accessible().say(givenUp == 0        ? u"Saved"
                                    : givenUp < changes ? u"The others are saved"
                                                        : u"Undone, nothing saved");
    return 1;
}

int update(In in) {
    const int result = writeChanges(in);
    if (result == RF_FAILED && in.control.window() && ShrKindOfFailure() == ShrFailureKind::cancelled)
        in.control.editor().explain(u"Nothing was saved.");
    return result;
}

int saveRowsAs(In in) {
    if (!rfAcceptText(in.report))
        return RF_FAILED;
    const int result = in.send(RFM_SAVEAS);
    if (result == RF_FAILED)
        rfShowMessage(in.instance, u"Save Rows As failed.");
    return in.alive(result);
}

// Accepts the typed text, so that it is printed, too.
int print(In in) {
    if (!rfAcceptTypedTexts(in.instance))
        return RF_FAILED;
    return in.send(RFM_PRINT);
}

int switchPreview(In in) {
    if (!in.instance.units.isPreview && !rfAcceptTypedTexts(in.instance))
        return RF_FAILED;
    in.ModifyKeepingSyntaxFlag(u"print.preview", !in.instance.units.isPreview);
    return 0;
}

int switchRulers(In in) {
    if (in.instance.units.isPreview)
        in.ModifyKeepingSyntaxFlag(u"print.preview.rulers", !in.report.settings.print.previewHasRulers);
    return 0;
}

int switchQueryMode(In in) {
    if (!mayTakeAllRows(in))
        return 0;
    const bool wasOpen = in.instance.isQueryMode;
    in.ModifyKeepingSyntaxFlag(u"querymode", !wasOpen);
    const RFFormHabits& habits = rfFormHabits(in.instance);
    if (in.instance.isQueryMode == wasOpen) {
        if (!wasOpen && habits.refusalsExplain())
            rfShowMessage(in.instance, u"These rows have no search form. Their select must take the condition itself.",
                          rfLoadMessage(RFMessage::plainTitle));
        return in.alive(0);
    }
    if (wasOpen)
        return habits.searchesFindRows() ? retrieveSearched(in) : 0;
    in.control.accessible().say(u"Search form"); // an empty item alone does not tell that all are
    if (habits.searchesFindRows())
        in.control.editor().explain(
            u"Type what you look for, such as > 5 or like A%, and click the same button again.");
    return 0;
}

int switchQuerySort(In in) {
    const bool sorts = rfInstanceDescribe(in.instance, u"rowframe.querysort") == u"yes";
    const bool isQuerying = in.instance.isQueryMode;
    if (!mayTakeAllRows(in))
        return 0;
    if (sorts && !isQuerying)
        in.ModifyKeepingSyntaxFlag(u"querymode", true);
    in.ModifyKeepingSyntaxFlag(u"querysort", !sorts || !isQuerying);
    return 0;
}

int clearQuery(In in) {
    const bool findsRows = rfFormHabits(in.instance).searchesFindRows();
    in.ModifyKeepingSyntaxFlag(u"querysort", false);
    if (findsRows) {
        const bool wasQuiet = std::exchange(in.instance.isQuiet, true); // about a criterion that goes anyway
        in.ModifyKeepingSyntaxFlag(u"querymode", false);
        in.instance.isQuiet = wasQuiet;
    }
    in.ModifyKeepingSyntaxFlag(u"queryclear", true);
    return findsRows ? retrieveSearched(in) : 0;
}

constexpr std::pair<RFButtonAction, int (*)(In)> kActions[] = {
    {RFButtonAction::retrieveYielding, retrieve<true>},
    {RFButtonAction::retrieve, retrieve<false>},
    {RFButtonAction::cancel, cancel},
    {RFButtonAction::nextPage, scroll<RFM_SCROLLNEXTPAGE>},
    {RFButtonAction::priorPage, scroll<RFM_SCROLLPRIORPAGE>},
    {RFButtonAction::firstRow, scroll<RFM_SCROLLTOROW, 1>},
    {RFButtonAction::lastRow, scroll<RFM_SCROLLTOROW, INT32_MAX>},
    {RFButtonAction::sort, arrange<RFM_SETSORT, RFM_SORT>},
    {RFButtonAction::filter, arrange<RFM_SETFILTER, RFM_FILTER>},
    {RFButtonAction::deleteRow, deleteRow},
    {RFButtonAction::appendRow, insertRow<true>},
    {RFButtonAction::insertRow, insertRow<false>},
    {RFButtonAction::update, update},
    {RFButtonAction::saveRowsAs, saveRowsAs},
    {RFButtonAction::print, print},
    {RFButtonAction::preview, switchPreview},
    {RFButtonAction::previewWithRulers, switchRulers},
    {RFButtonAction::queryMode, switchQueryMode},
    {RFButtonAction::querySort, switchQuerySort},
    {RFButtonAction::queryClear, clearQuery},
};

// Nothing for a disabled button.
std::optional<RFButtonAction> actionOf(RFInstance& instance, const RFButtonGob& button, int row) {
    const RFRowPass pass(*instance.columns);
    row = std::max(0, row);
    if (!button.isEnabled(instance, row))
        return std::nullopt;
    return RFButtonAction(int16_t(rfInstanceEvalInteger(instance, row, button.action)));
}

} // namespace

const RFButtonGob* RFRowframeCtrl::buttonFor(RFButtonAction action) const {
    const RFRowPass pass(*m_instance.columns);
    const RFButtonGob* found = nullptr;
    m_instance.report->forEachObject([&](RFGob& object) {
        const auto* button = object.kind == RFObjectKind::button ? static_cast<const RFButtonGob*>(&object) : nullptr;
        if (button && !found && actionOf(m_instance, *button, m_instance.columns->currentRow) == action)
            found = button;
    });
    const bool meansRows = action != RFButtonAction::update; // that one can be meant anywhere, or says why not
    return meansRows && (m_instance.isQueryMode || m_instance.units.isPreview) ? nullptr : found;
}

// A double click presses the buttons that turn pages twice, and any other button once.
bool RFRowframeCtrl::mayRepeat(const RFButtonGob& button) const {
    using enum RFButtonAction;
    const std::optional<RFButtonAction> action = actionOf(m_instance, button, m_instance.columns->currentRow);
    return action == nextPage || action == priorPage;
}

bool RFRowframeCtrl::pressButtonFor(RFButtonAction action) {
    const RFButtonGob* button = rfFormHabits(m_instance).keysPressSave() ? buttonFor(action) : nullptr;
    if (button)
        PerformButtonAction(*button, m_instance.columns->currentRow);
    return button;
}

int64_t RFRowframeCtrl::PerformButtonAction(const RFButtonGob& button, int row) {
    RFRowframe& report = *m_instance.report;
    const RFDataBuffer& rows = m_instance.columns->primary;
    const bool hasOwnRow = button.band->kind == RFBandKind::detail && rows.isRow(row);
    const std::optional<RFButtonAction> action =
        actionOf(m_instance, button, hasOwnRow ? row : m_instance.columns->currentRow);
    if (!action)
        return 0;
    m_editor->closeList(); // a key may have come here from it, and other rows may follow
    marks().pressed = {marks().watch(&button), row};
    const RFHostObject object(&button);
    const bool tellsHost = !button.suppressEventProcessing;
    const int32_t rowId = hasOwnRow ? rows.row(row).id : 0;
    if (const int32_t answer =
            tellsHost ? report.FireEvent(RFEventCode::buttonClicking, {row + 1, object.asArgument()}) : 0)
        return answer;

    // The host may have moved the button's row, or deleted it.
    const int ownRow = hasOwnRow ? rows.FindRowById(rowId) + 1 : 0;
    const auto known = std::ranges::find(kActions, *action, &std::pair<RFButtonAction, int (*)(In)>::first);
    int result = 0;
    if (hasOwnRow && ownRow == 0)
        result = RF_FAILED;
    else if (known != std::end(kActions))
        result = known->second({*this, m_instance, report, ownRow});
    if (m_window && *action != RFButtonAction::update) // whoever saves goes on where the cursor stands
        m_editor->noteClickElsewhere();
    return tellsHost ? report.FireEvent(RFEventCode::buttonClicked, {row + 1, result, object.asArgument()}) : 0;
}
