/*
 * Fills reports that are nested in the bands of another report with rows, for one parent row after
 * another. rfRetrieveNestedReports walks the parent's rows, opens the child of each object whose
 * band stands with the row, and calls itself for that child, so deeper levels follow.
 * rfRetrieveChild turns the parent row into arguments and then borrows rows, calls a service or
 * retrieves. A failure is noted both in the child's RFNestedInfo and in the entry of the parent
 * row, and the first of these blocks further retrieves until rfForgetNestedFailures clears it. The
 * rest keeps children in step when parent rows change or are deleted.
 */
#include "rf/data/nested_retrieve.h"

#include "rf/data/database/connection.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/data/patience.h"
#include "rf/data/refused_row.h"
#include "rf/data/rest/rest_source.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/objects/nested/kept_connection.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/above/questions.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/raised_flag.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/operations/initial_values.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

bool rfHasDatabase(RFRowframe& report) {
    return rfConnectedReport(report).table->connection.hasDatabase();
}

namespace {

// Nothing is converted between families here: a text expression that yields "7" is refused for a
// number argument. The numeric test comes last and so takes every declared type that the lines
// before it let through.
bool fits(RFExprType given, RFValueType declared) {
    if (declared == RFValueType::string)
        return given == RFExprType::text;
    if (declared == RFValueType::time)
        return given == RFExprType::time;
    if (rfIsDateTime(declared))
        return given == RFExprType::date;
    return rfIsNumeric(given);
}

// A list is a text with its elements, or the name of a list that the parent was retrieved with.
std::optional<RFRetrieveValue> argumentFor(const RFRetrievalArgument& declared, const RFPropertyExpr& expression,
                                           RFInstance& parent, int row) {
    // The name of a list is looked up before the expression is evaluated, without regard to case
    // or outer blanks. A list of that name with another element type, or for an argument that is
    // no list, refuses the argument at once: the text is not tried as an expression after that.
    for (const RFRetrievalArgument& list : parent.columns->arguments)
        if (list.isArray && ShrEqualsIgnoringCase(list.name, ShrTrim(expression.source)))
            return declared.isArray && list.type == declared.type
                       ? std::optional(RFRetrieveValue{list.type, true, list.values})
                       : std::nullopt;
    const std::shared_ptr<RFExprNode> tree = expression.tree;
    // An argument that is a list must be given as text, whatever its element type, because its
    // elements are parsed from that text below. An expression without a tree has nothing to
    // evaluate and is refused too.
    if (!tree || !fits(tree->type, declared.isArray ? RFValueType::string : declared.type))
        return std::nullopt;
    const RFValue value = rfExprEvaluate(expression, {parent, *parent.columns, row, RFBufferKind::primary});
    if (declared.isArray) {
        // A null is parsed as an empty text, so that the parser decides what a missing list means.
        auto elements = rfParseArrayArgument(value.isNull() ? u"" : value.view().text, declared.type);
        return elements ? std::optional(RFRetrieveValue{declared.type, true, std::move(*elements)}) : std::nullopt;
    }
    // The retrieve refuses a decimal whose digits a number would lose.
    if (declared.type == RFValueType::number && value.type() == RFValueType::decimal)
        return RFRetrieveValue{RFValueType::decimal, false, {value}};
    // A null keeps the declared type, so the retrieve gets a typed null. A value that cannot be
    // converted gives no argument at all, which is something else: the caller then drops the whole
    // list.
    const std::optional<RFValue> converted =
        value.isNull() ? RFValue(RFValueView(declared.type)) : value.convertedTo(declared.type);
    return converted ? std::optional(RFRetrieveValue{declared.type, false, {*converted}}) : std::nullopt;
}

std::optional<RFRetrieveArgList> rfNestedBuildRetrieveArgs(RFInstance& child, int parentRow) {
    // Functions of the host may change either list.
    const std::vector<RFProperty> given = child.states.of<RFNestedInfo>().object->arguments;
    const std::vector<RFRetrievalArgument> declared = child.columns->arguments;
    // Arguments are paired by position, so the counts must agree. A child that declares none gets
    // an empty list, even when the object gives some.
    if (!declared.empty() && given.size() != declared.size())
        return std::nullopt;
    RFRetrieveArgList list;
    for (size_t i = 0; i < declared.size(); ++i) {
        std::optional<RFRetrieveValue> value = argumentFor(declared[i], *given[i], *rfNestedParent(child), parentRow);
        // The expression may have called a function of the host, and that may have ended the
        // child. This is asked before the value is used.
        child.stopIfEnded();
        if (!value)
            return std::nullopt;
        list.push_back(std::move(*value));
    }
    return list;
}

static std::u16string faultOfArguments(const RFReportGob& object, RFInstance& child) {
    std::u16string text =
        object.dataObject + u": nest_arguments= must give a value of the right type for each of its arguments";
    // The separator is chosen by address, which works because the loop goes over the vector itself
    // and not over a copy. Arguments named id and day give ": id, day" and then the full stop. The
    // first deferred expression adds its remark after that.
    for (const RFRetrievalArgument& argument : child.columns->arguments)
        text += (&argument == &child.columns->arguments.front() ? u": " : u", ") + argument.name;
    text += u".";
    for (const RFProperty& given : object.arguments)
        if (given->deferred)
            return text + rfExprRemark(*rfNestedParent(child), given->source);
    return text;
}

// Whether the object's band is shown with the row. Nested reports in headers and footers of later pages are retrieved
// when these are laid out.
bool standsWithRow(const RFBand& band, const RFDataBuffer& rows, int row) {
    const RFGroupBreak* groupBreak = rows.layout(row).groupBreak.get();
    switch (band.kind) {
    case RFBandKind::detail:
        return true;
    case RFBandKind::groupHeader:
        // The number is that of the outermost group that begins at the row, and all groups within
        // it begin too. With firstBeginning 1, the headers of bands 1 and 2 stand with the row,
        // and that of band 0 does not. A negative number means that none begins.
        return groupBreak && groupBreak->firstBeginning >= 0 && groupBreak->firstBeginning <= band.index;
    case RFBandKind::groupTrailer:
        return groupBreak && groupBreak->firstEnding >= 0 && groupBreak->firstEnding <= band.index;
    case RFBandKind::header:
        return row == 0;
    default:
        return row == rows.rowCount() - 1;
    }
}

// With the REST switch on, a select without a database connection is meant for a REST service.
int retrieveRowsOf(RFRowframe& child, const RFRetrieveArgList* arguments) {
    const bool hasSql = child.table->kind == RFTableKind::select || child.table->kind == RFTableKind::procedure;
    if (!rfRestSettings().isOn || !hasSql || rfHasDatabase(child))
        return child.Retrieve(false, arguments);
    rfRestRetrieveWithModel(child);
    // No count of rows is known here. rfRetrieveChild makes a failure of the -1 only when
    // errorText or lastMessage holds a text; with both empty, the child counts as having none.
    return -1;
}

// A state of the owner: a nested report may call its web service only after the owner was retrieved. Opening a saved
// report must not call services.
struct RFOwnerHasRetrieved {};
struct RFServiceWasPutOff {
    bool isTold = false;
};

bool mayRetrieve(RFInstance& child) {
    const RFTableKind kind = child.report->table->kind;
    if (kind != RFTableKind::webService || rfNestedOwner(child).states.find<RFOwnerHasRetrieved>())
        return kind != RFTableKind::none;
    // The exchange sets the mark and returns the old one, so the warning is logged once for a
    // child and not for each parent row.
    if (!std::exchange(child.states.of<RFServiceWasPutOff>().isTold, true))
        ShrLog(ShrLogSeverity::warning,
               u"A nested report stays empty: it calls its web service only when its owner has retrieved.");
    return false;
}

// On labels, copies of the object are shown, so its own `visible` does not count.
bool isShownWith(const RFReportGob& object, int row) {
    RFInstance& parent = object.band->instance;
    return (parent.presentation == RFPresentation::label && object.band->kind == RFBandKind::detail) ||
           rfIsVisible(parent, object, row);
}

// False only when the child's entry holds a failure or something nested deeper failed. An object
// that is not shown, or that has no child, counts as sound.
bool retrieveFor(RFReportGob& object, int row) {
    RFInstance& parent = object.band->instance;
    if (!isShownWith(object, row))
        return true;
    const RFNestedReport nested(object, rfNestedRowFor(object, row));
    try {
        return !nested || (nested.entry().failure.empty() && rfRetrieveNestedReports(nested.child()));
    } catch (const RFInvalidObjectException&) {
        // If the parent itself has ended, that must reach the caller. Otherwise just this child is
        // lost, and the walk goes on with the others.
        parent.stopIfEnded();
        return true;
    }
}

// Whether the rows of a nested report depend on its arguments alone. Then parent rows with equal arguments can share
// them, also in a report file.
bool goesByArgumentsAlone(const RFReportGob& object, const RFInstance& child) {
    // areEqual relies on the last condition: it compares single values, so a child with a list
    // among its arguments must not get that far.
    return object.band->kind != RFBandKind::detail && object.criteria.empty() && child.report->nestedReports.empty() &&
           child.presentation != RFPresentation::crosstab &&
           std::ranges::none_of(child.columns->arguments, &RFRetrievalArgument::isArray);
}

using Values = std::vector<std::vector<RFValue>>; // of each argument

bool areEqual(const Values& values, const RFRetrieveArgList& arguments) {
    const auto isSame = [](const std::vector<RFValue>& had, const RFRetrieveValue& wanted) {
        // Whoever calls this has asked goesByArgumentsAlone first, so `wanted` holds one value.
        // What was kept from an earlier row need not, and is checked before front() is used.
        if (had.size() != 1)
            return false;
        const RFValue& value = wanted.values.front();
        if (had.front().isNull() || value.isNull())
            return had.front().isNull() && value.isNull();
        if (wanted.type == RFValueType::string) // the database may tell apart what the user's order does not
            return value.view().text == had.front().view().text;
        // The types may differ, since argumentFor hands on a decimal for a number argument. The
        // new value is converted to the type of the old one: a decimal 5.00 equals a number 5. One
        // that cannot be converted counts as different.
        const std::optional<RFValue> converted = value.convertedTo(had.front().type());
        return converted && rfCompareValues(converted->view(), had.front().view()) == 0;
    };
    return std::equal(values.begin(), values.end(), arguments.begin(), arguments.end(), isSame);
}

// Without a database, takes the rows that another parent row has for equal arguments. That is needed when another paper
// size or sort order shows a header or footer with another row than before.
bool takeRowsOfEqual(RFInstance& child, const RFRetrieveArgList& arguments) {
    const RFNestedInfo& info = child.states.of<RFNestedInfo>();
    if (rfHasDatabase(*child.report) || !goesByArgumentsAlone(*info.object, child))
        return false;
    const int count = rfNestedParent(child)->report->RowCount();
    // Goes backwards from the nearest row and around the end, and leaves out the row itself. With
    // 5 rows and parentRow 1, it looks at 0, 4, 3 and 2. Adding `count` keeps the remainder from
    // being negative.
    for (int back = 1; back < count; ++back) {
        const RFNestedRowEntry* other = rfNestedFindRowEntry(*info.object, (info.parentRow + count - back) % count);
        if (other && other->isFilled && other->failure.empty() && areEqual(other->arguments, arguments) &&
            rfInstanceSetArguments(child, arguments))
            return rfNestedCopyRows(child, *other->rows->store), true;
    }
    return false;
}

// For headers and footers: retrieves for every row, since any row may begin or end a page. Neighbouring rows with equal
// arguments need one retrieve only.
void retrieveForAnyPage(RFReportGob& object) {
    const RFInstance& parent = object.band->instance;
    std::optional<Values> before;
    for (int row = 0; row < parent.report->RowCount(); ++row) {
        RFInstance* child = isShownWith(object, row) ? object.child() : nullptr;
        const auto arguments = child ? rfNestedBuildRetrieveArgs(*child, row) : std::nullopt;
        // Only the row before that was retrieved is compared, not all earlier ones. Arguments 7,
        // 7, 8, 7 lead to retrieves for rows 0, 2 and 3. Rows that give no arguments are passed
        // over and leave `before` as it was.
        if (!arguments || (before && goesByArgumentsAlone(object, *child) && areEqual(*before, *arguments)))
            continue;
        before.emplace();
        std::ranges::transform(*arguments, back_inserter(*before), &RFRetrieveValue::values);
        if (!retrieveFor(object, row))
            return;
    }
}

} // namespace

// Before there was a database, rows may have been entered here, or have come from another copy. None of those that
// somebody else has had may come from the table once more.
static bool mayBeStored(RFColumnTable& table) {
    // One such row in any of the buffers is enough to keep the child from being retrieved. A child
    // without rows gives false.
    const RFRowLedger& ledger = table.rows().ledger;
    for (const RFDataBuffer* buffer : table.buffers())
        for (int index = 0; index < buffer->rowCount(); ++index)
            if (const RFRow& row = buffer->row(index);
                !row.isNew() || ledger.account(row.id).origin || ledger.wasSent(row))
                return true;
    return false;
}

void rfRetrieveChild(RFInstance& child) {
    RFNestedInfo& info = child.states.of<RFNestedInfo>();
    RFTableConnection& connection = child.report->table->connection;
    if (!mayRetrieve(child))
        return;
    // A failure from the time without a database says nothing about the database that is there
    // now. One that came with a database stays, and spares the other parent rows the same attempt.
    if (!info.hadDatabase && rfHasDatabase(*child.report))
        info.failure.clear();
    // The failure of the child is copied to the entry of this parent row before anything is tried.
    // This also empties an old text in the entry once the child's own has been cleared.
    info.entry->failure = info.failure;
    if (!info.failure.empty() || mayBeStored(*child.columns))
        return;
    const RFRaisedFlag keepsNewRows(info.keepsNewRows);
    // The user is asked only if the object gives no arguments at all. If asking is not allowed,
    // the counts differ in rfNestedBuildRetrieveArgs, and the message about invalid arguments is
    // shown instead.
    const bool asksUser = info.object->arguments.empty() && !child.columns->arguments.empty() && rfMayAskUser(child);
    const std::optional<RFRetrieveArgList> arguments =
        asksUser ? std::nullopt : rfNestedBuildRetrieveArgs(child, info.parentRow);
    if (!asksUser && !arguments)
        return rfShowNestedMessage(child, rfLoadMessage(RFMessage::nestArgumentsNotValid),
                                   faultOfArguments(*info.object, child));
    if (arguments && takeRowsOfEqual(child, *arguments))
        return;

    // Both texts are emptied first, because after the retrieve they are taken as the reason for
    // its failure. An old one would be blamed on this row.
    connection.errorText.clear();
    child.lastMessage.clear();
    RFPatience::countOn();
    const int result = retrieveRowsOf(*child.report, arguments ? &*arguments : nullptr);
    child.stopIfEnded();
    const std::u16string& error = child.report->table->connection.errorText;
    info.hadDatabase = rfHasDatabase(*child.report);
    // Giving up comes before the result, so the user's or the limit's end is not reported as a
    // database error. Otherwise the connection's text is preferred to the child's last message.
    if (!RFPatience::goesOn(child.report->RowCount()))
        info.entry->failure = info.failure = ShrDbOutcome::kGivenUpText;
    else if (result < 0)
        info.entry->failure = info.failure = error.empty() ? child.lastMessage : error;
}

void rfFollowParentRow(RFInstance& child) {
    const RFNestedInfo* const info = child.states.find<RFNestedInfo>();
    // The entry must still be that of parentRow in the primary buffer. If the row was deleted or
    // others moved, the number means another row, and its values would become the child's
    // arguments.
    if (!info || !info->entry || rfNestedFindRowEntry(*info->object, info->parentRow) != info->entry.get())
        return;
    const std::optional<RFRetrieveArgList> arguments = rfNestedBuildRetrieveArgs(child, info->parentRow);
    // Copied before rfInstanceSetArguments replaces them, since rfFollowArguments needs the old
    // values next to the new ones. Arguments that cannot be built leave the child as it is.
    const std::vector<RFRetrievalArgument> before = child.columns->arguments;
    if (arguments && rfInstanceSetArguments(child, *arguments))
        rfFollowArguments(*child.columns, before);
}

// False when one of them is refused.
static bool saveDeletionsIn(RFReportGob& object, int deletedRow) {
    const RFNestedRowEntry* const entry = rfNestedFindRowEntry(object, deletedRow, RFBufferKind::deleted);
    if (!entry || !entry->isFilled)
        return true;
    const RFNestedReport nested(object, deletedRow, RFNestedReport::Rows::asTheyAre, RFBufferKind::deleted);
    // Without deleted rows, or without a table to update, there is nothing to save, and that
    // counts as saved. Only a negative result of Update is a refusal.
    return !nested || nested.child().columns->deleted.rowCount() == 0 ||
           nested.child().report->table->updateTable.empty() || nested.child().report->Update() >= 0;
}

void rfSaveNestedDeletions(RFInstance& parent) {
    const RFDataBuffer& deleted = parent.columns->deleted;
    // The rows are taken from the last to the first, so that one that leaves the buffer when its
    // deletion is taken back does not shift those still to come.
    for (RFReportGob* object : parent.report->nestedReports)
        for (int row = deleted.rowCount() - 1; row >= 0; --row) {
            // Noted before saving, because the index may no longer lead to this row afterwards.
            const int32_t id = deleted.row(row).id;
            const bool isSaved = saveDeletionsIn(*object, row);
            parent.stopIfEnded();
            // The row would take along what others have written there.
            if (!isSaved && rfFormHabits(rfNestedOwner(parent)).keptRowsComeBack())
                rfTakeBackDeletion(*parent.report, id);
        }
}

bool rfBelongsToDeletedRow(const RFInstance& child) {
    const RFNestedInfo* const info = child.states.find<RFNestedInfo>();
    // The entries are compared, not the row numbers: both buffers count from 0, so row 2 can exist
    // in each of them.
    return info && info->entry &&
           rfNestedFindRowEntry(*info->object, info->parentRow, RFBufferKind::deleted) == info->entry.get();
}

bool rfRetrieveNestedReports(RFInstance& parent) {
    if (parent.report->nestedReports.empty())
        return true;
    const RFPatience patience(parent, u"Retrieving");
    const RFRowPass pass(*parent.columns);
    const RFKeptConnection connection(parent);
    // standsWithRow reads the group breaks from the layout of the rows, so these must be up to
    // date before the loop.
    parent.totals->refreshGroups(RFTotals::GroupOrder::keep);
    // Failures are gathered with &=, which does not cut the call short: after one child has
    // failed, the other objects and rows still get theirs.
    bool isSound = true;
    const RFDataBuffer& rows = parent.columns->primary;
    for (int row = 0; row < rows.rowCount(); ++row)
        for (RFReportGob* object : parent.report->nestedReports)
            if (standsWithRow(*object->band, rows, row))
                isSound &= retrieveFor(*object, row);
    return isSound || !RFPatience::goesOn(0); // who ends it knows that some have no rows
}

void rfRetrieveNestedReportsToKeep(RFInstance& parent) {
    if (parent.report->nestedReports.empty() || !rfHasDatabase(parent.report->rowOwner()))
        return;
    const RFRowPass pass(*parent.columns);
    const RFKeptConnection connection(parent);
    rfRetrieveNestedReports(parent);
    for (RFReportGob* object : parent.report->nestedReports) {
        using enum RFBandKind;
        const RFBandKind band = object->band->kind;
        // The three bands left out belong to fixed rows: every row, the last of its group, or the
        // last of all. The retrieve above has covered them. The others may show any row, depending
        // on where a page begins or ends.
        if (band != detail && band != groupTrailer && band != summary)
            retrieveForAnyPage(*object);
    }
}

void rfForgetNestedFailures(RFInstance& owner) {
    if (owner.isNestedChild || owner.report->nestedReports.empty())
        return;
    // Called for its effect alone: it creates the state that mayRetrieve looks for. Until then,
    // nested web services are put off, so this has to run before the nested reports are retrieved.
    owner.states.of<RFOwnerHasRetrieved>();
    RFNesting& nesting = owner.states.of<RFNesting>();
    nesting.messages.clear();
    nesting.isRecursive = false;
    const auto allowLoads = [](RFInstance& parent) {
        for (RFReportGob* object : parent.report->nestedReports)
            object->allowNewLoad();
    };
    allowLoads(owner);
    // Children at each level are released as well, or their old failure would stop
    // rfRetrieveChild. The texts in the row entries are left alone here and are overwritten by
    // that function.
    rfForEachNestedChild(owner, [&](RFInstance& child) {
        child.states.of<RFNestedInfo>().failure.clear();
        allowLoads(child);
    });
}
