// How children come to be, and how they and their owner find each other.
#include "platform/process/library_call.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/messages.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

namespace {

// Reports that name each other without a circle could still be more than any machine holds.
constexpr int kDeepest = 32, kMostChildren = 2000;

// Refuses a child if a nested report around it has the same name, if it would lie deeper than 32
// levels, or once the whole tree holds 2000 loaded children. The top report has no name to compare
// here, so a report that nests itself is loaded once and refused one level further in.
bool wouldNeverEnd(const RFReportGob& object) {
    int depth = 0;
    const RFInstance* outer = &object.band->instance;
    for (; const auto* info = outer->states.find<RFNestedInfo>(); outer = rfNestedParent(*outer))
        if (++depth >= kDeepest || ShrEqualsIgnoringCase(info->object->dataObject, object.dataObject))
            return true;
    int children = 0;
    rfForEachNestedChild(*outer, [&](RFInstance&) { ++children; });
    return children >= kMostChildren;
}

// Why it cannot be nested.
RFMessage objectionTo(const RFInstance& child, const RFReportGob& object) {
    const RFColumnTable& table = *child.columns;
    const auto asksUser = [](const RFColumnDef& column) { return column.flags.has(RFColumnFlag::criteriaDialog); };
    if (child.presentation == RFPresentation::richText)
        return RFMessage::nestedRichText;
    if (child.report->table->kind == RFTableKind::select && std::ranges::any_of(table.columns, asksUser))
        return RFMessage::criteriaNotPossible;
    // A crosstab is refused only if the object passes arguments and the table declares some.
    // Inside a composite even that is allowed.
    if (child.presentation == RFPresentation::crosstab && !object.arguments.empty() && !table.arguments.empty() &&
        object.band->instance.presentation != RFPresentation::composite)
        return RFMessage::nestedCrosstab;
    return RFMessage::none;
}

// Only logs and stops nothing. applyCriteria calls it between its two toggles, once the criteria
// are loaded.
void warnOfIdleCriteria(const RFQueryMode& query, const RFInstance& child, const RFReportGob& object) {
    if (query.criteriaText().empty())
        ShrLog(ShrLogSeverity::warning,
               object.dataObject + u": no criteria are understood in \"" + object.criteria + u'"');
    for (int column = 1; column < child.columns->count(); ++column)
        if (query.text(0, column) && !query.isShown(column))
            ShrLog(ShrLogSeverity::warning, object.dataObject + u": criteria for " +
                                                child.columns->columns[size_t(column)].name +
                                                u" do not count, because the report does not show that column.");
}

// Enters the object's criteria in the child's query mode. ":name" in them is an item of the parent's row.
bool applyCriteria(RFInstance& child, const RFReportGob& object) {
    RFQueryMode& query = RFQueryMode::of(child);
    // Looks up the parent and its row on each call, so the same criteria follow parentRow as it
    // moves. A name that is no column of the parent, or a child without a parent, gives no value.
    query.parentItem = [&child](std::u16string_view name) -> std::optional<RFValue> {
        const RFInstance* parent = rfNestedParent(child);
        const int column = parent ? parent->names->columnNumber(ShrLower(name)) : 0;
        if (column == 0)
            return std::nullopt;
        return parent->columns->primary.item(child.states.of<RFNestedInfo>().parentRow, column);
    };
    // The first Toggle enters query mode and the second leaves it. If either fails, start answers
    // criteriaNotPossible.
    if (!query.Toggle())
        return false;
    query.loadCriteriaText(object.criteria);
    warnOfIdleCriteria(query, child, object);
    return query.Toggle();
}

void inheritSettings(RFInstance& child, const RFInstance& parent) {
    child.isDataStore = parent.isDataStore;
    child.isQuiet = parent.isQuiet;
    child.formats.setRegion(std::make_shared<const ShrRegion>(parent.formats.region()));
    // Uses find, so a parent without host settings does not make the child get any.
    if (const auto* host = parent.states.find<RFHostSettings>()) {
        RFHostSettings& own = child.states.of<RFHostSettings>();
        own.outputLocale = host->outputLocale;
        own.dateNames = host->dateNames;
    }
}

// Starts the child. The message says why that failed.
RFMessage start(RFInstance& child, RFReportGob& object) {
    if (const RFMessage message = objectionTo(child, object); message != RFMessage::none)
        return message;
    inheritSettings(child, object.band->instance);
    child.units.isPreview = false;
    child.isNestedChild = true;
    object.band->instance.workplace->join(*child.workplace);
    child.report->InitRuntime();
    // Rows that the report brought along are kept in RFNestedInfo. With them, criteria are not
    // applied and the warnings below are left out.
    std::shared_ptr<RFRowStore> stored = child.columns->rows().isEmpty() ? nullptr : child.columns->sharedRows();
    if (!stored && !object.criteria.empty() && !applyCriteria(child, object))
        return RFMessage::criteriaNotPossible;
    if (!stored && !object.arguments.empty() && child.columns->arguments.empty())
        ShrLog(ShrLogSeverity::warning,
               object.dataObject + u": nest_arguments do not count, because the report declares none.");
    if (!stored && child.presentation == RFPresentation::composite && child.report->table->kind == RFTableKind::none)
        ShrLog(ShrLogSeverity::warning, object.dataObject + u" stays empty: its table lacks unbound=\"yes\".");
    // Replaces the whole state, so the members not named here get their defaults. From here on
    // rfNestedParent finds the parent.
    child.states.of<RFNestedInfo>() = {.object = &object, .storedRows = std::move(stored)};
    return RFMessage::none;
}

} // namespace

std::unique_ptr<RFInstance> rfNestedCreateChildInstance(RFReportGob& object) {
    RFInstance& parent = object.band->instance;
    RFNesting& nesting = rfNestedOwner(parent).states.of<RFNesting>();
    // The flag sits on the top report, so one refusal for endless nesting ends loading for the
    // whole tree, and later calls return here without another message.
    if (nesting.isRecursive)
        return nullptr;
    nesting.isRecursive = wouldNeverEnd(object);
    const RFRowPass pass(*parent.columns);
    std::unique_ptr<RFInstance> child;
    RFMessage message = RFMessage::nestedRecursion;
    if (!nesting.isRecursive) {
        child = parent.extensions.loadReport(parent, object.dataObject);
        message = child ? start(*child, object) : RFMessage::nestedNotLoaded;
    }
    parent.stopIfEnded();
    if (message == RFMessage::none)
        return child;
    rfShowNestedMessage(parent, rfLoadMessage(message, object.dataObject));
    return nullptr;
}

RFInstance* rfNestedParent(const RFInstance& instance) {
    const RFNestedInfo* info = instance.states.find<RFNestedInfo>();
    return info ? &info->object->band->instance : nullptr;
}

// Climbs to the top; a report that is not nested is its own owner. The const_cast lets code with a
// const member change the state that is shared there.
RFInstance& rfNestedOwner(const RFInstance& instance) {
    const RFInstance* parent = rfNestedParent(instance);
    return parent ? rfNestedOwner(*parent) : const_cast<RFInstance&>(instance);
}

// Gives the first report on the way up that has a database, or the top one if none has.
RFRowframe& rfConnectedReport(RFRowframe& report) {
    const RFInstance* parent = report.table->connection.hasDatabase() ? nullptr : rfNestedParent(report.instance);
    return parent ? rfConnectedReport(parent->report->rowOwner()) : report;
}

// Each child comes before its own children: if A holds A1 and B follows A, the order is A, A1, B.
// Objects without a loaded child are passed over.
void rfForEachNestedChild(const RFInstance& parent, const std::function<void(RFInstance&)>& visit) {
    for (const RFReportGob* object : parent.report->nestedReports) {
        if (RFInstance* child = object->loadedChild()) {
            visit(*child);
            rfForEachNestedChild(*child, visit);
        }
    }
}

// The transaction is only compared, never followed. The parent's own connection is left alone.
void rfResetNestedTransactions(const RFInstance& parent, const void* transaction) {
    rfForEachNestedChild(parent, [&](RFInstance& child) {
        if (CVTransaction*& own = child.report->table->connection.transaction; own == transaction)
            own = nullptr;
    });
}

void rfShowNestedMessage(const RFInstance& member, const std::u16string& text, std::u16string_view reason) {
    RFInstance& owner = rfNestedOwner(member);
    std::vector<std::u16string>& shown = owner.states.of<RFNesting>().messages;
    if (std::ranges::count(shown, text) > 0)
        return;
    // Noted before it is shown, so the same text raised meanwhile is already known. The list is
    // the owner's, so a message that many children raise appears once.
    shown.push_back(text);
    if (!reason.empty())
        ShrLog(ShrLogSeverity::warning, reason);
    rfShowMessage(owner, text);
    member.stopIfEnded();
}

void rfNestedChildChanged(const RFInstance& child) {
    const RFNestedInfo* info = child.states.find<RFNestedInfo>();
    // The parent must be alive before the climb to the owner, which goes through it. A child with
    // uses above 0 reports nothing.
    if (!info || info->uses > 0 || !rfInstanceIsAlive(rfNestedParent(child)))
        return;
    RFInstance& owner = rfNestedOwner(child);
    if (!rfInstanceIsAlive(&owner))
        return;
    ++owner.states.of<RFNesting>().generation;
    ++owner.changeCount;
    owner.isLayoutStale = true;
    owner.display->invalidateAll();
}
