#include "rf/engine/definition/attributes/contexts.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/expr/outside.h"
#include "rf/engine/objects/columns/record_name.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/changes/merged_rows.h"
#include "rf/engine/rows/changes/saved_row.h"
#include "rf/storage/drop_down_rows.h"
#include "rf/storage/report_file.h"
#include "rf/storage/stored_parts.h"
#include "runtime/log.h"

#include <map>

namespace {

// Takes over settings that a written definition does not contain.
void takeOver(RFInstance& restored, const RFInstance& old) {
    RFReportSettings& settings = restored.report->settings;
    const RFReportSettings& oldSettings = old.report->settings;
    settings.isReadOnly = oldSettings.isReadOnly;
    settings.selectsByMouse = oldSettings.selectsByMouse;
    restored.units.isPreview = old.units.isPreview;
    restored.isQuiet = old.isQuiet;
    restored.view = old.view;
}

// A text of all settings that decide what a retrieve runs and an update writes, to compare two reports.
std::u16string rulesOf(const RFInstance& instance) {
    RFSyntaxWriter writer(instance);
    const RFTable& table = *instance.report->table;
    writer.integer(u"kind", int(table.kind));
    writer.quoted(u"source", table.source);
    rfSyntaxWriteWebService(writer, u"webservice", table.webService);
    writer.quoted(u"update", table.updateTable);
    writer.integer(u"updatewhere", table.updateWhere);
    writer.integer(u"updatekeyinplace", table.updatesKeyInPlace);
    for (const RFUpdateMethod* method : {&table.insertMethod, &table.deleteMethod, &table.updateMethod}) {
        writer.integer(u"method", method->isDefined ? int(method->kind) : -1);
        writer.quoted(u"procedure", method->procedure);
        writer.quoted(u"arguments", rfMethodArgumentsText(method->arguments));
        rfSyntaxWriteWebService(writer, u"webservice", method->webService);
    }
    for (const RFColumnDef& column : instance.columns->columns) {
        if (column.isDeleted())
            continue;
        writer.quoted(u"name", column.name);
        writer.quoted(u"dbname", column.databaseName);
        writer.integer(u"type", int(column.type));
        writer.integer(u"flags", column.flags.word());
    }
    return writer.result;
}

bool hasSameTable(const RFInstance& a, const RFInstance& b) {
    const RFTable *ours = a.report->table.get(), *theirs = b.report->table.get();
    return ours && theirs ? rulesOf(a) == rulesOf(b) : ours == theirs;
}

// Takes over sort order and filter, unless their expressions use more than the rows, such as files or host functions.
void takeOrder(RFInstance& own, const RFTable& theirs) {
    RFRowframe& report = *own.report;
    const std::u16string sort = report.table->sort, filter = report.table->filter;
    const auto reachesOutside = [](const RFSortKey& key) { return rfExprReachesOutside(key.key); };
    if (report.SetSort(theirs.sort) < 0 || std::ranges::any_of(own.columns->sortKeys, reachesOutside))
        report.SetSort(sort);
    if (report.SetFilter(theirs.filter) < 0 || rfExprReachesOutside(own.columns->filtered.condition))
        report.SetFilter(filter);
}

// Takes over the places of grid columns, and of objects that users may move or size.
void takePlaces(RFInstance& own, const RFInstance& theirs) {
    std::map<std::u16string_view, const RFBoxGob*> arranged;
    theirs.report->forEachObject([&](const RFGob& object) {
        if (object.kind != RFObjectKind::line && !object.name.empty())
            arranged[object.name] = &static_cast<const RFBoxGob&>(object);
    });
    own.report->forEachObject([&](RFGob& object) {
        const auto found = arranged.find(object.name);
        const bool isArranged =
            rfIsGrid(own.presentation) || object.flags.hasAny({RFObjectFlag::moveable, RFObjectFlag::resizeable});
        if (found == arranged.end() || found->second->kind != object.kind || !isArranged)
            return;
        const auto take = [&](RFProperty& length, const RFProperty& wanted, RFAxis axis) {
            constexpr int32_t kFarthest = 100'000;
            if (const int32_t value = rfDesignedValue(wanted);
                value != rfDesignedValue(length) && value >= 0 && value <= kFarthest)
                length = rfConstantLength(own, value, axis);
        };
        auto& box = static_cast<RFBoxGob&>(object);
        take(box.x, found->second->x, RFAxis::horizontal);
        take(box.width, found->second->width, RFAxis::horizontal);
        take(box.y, found->second->y, RFAxis::vertical);
        take(box.height, found->second->height, RFAxis::vertical);
    });
}

// Drops the rows of drop-down lists from the client's block. They decide what codes mean, so the server keeps its own.
void dropLists(const ShrStorage& storage) {
    for (const auto& stream : storage.streams())
        if (stream->name.starts_with(u"dataddrf_"))
            stream->bytes.clear();
    for (const auto& each : storage.storages())
        dropLists(*each);
}

// The row was saved for its sender before, and that may have taken it out of the select.
bool wasSavedHere(RFInstance& own, const std::optional<RFRowOrigin>& origin, const RFKnownRows::StoredValues& valueOf) {
    if (!origin)
        return false;
    RFProcessReceipts receipts(RFReceipts::placeOf(*own.columns));
    const RFSavedRow saved(receipts, *origin, own.columns->rows().ledger.name());
    return saved.hasKeyOf(*own.columns, valueOf);
}

// Nothing is written of rows that the select of the server's report leaves out: they stay as their sender has them.
// Gives the names of those with changes. What the table does not have is no such row: the update tells of it, with all
// other conflicts.
std::vector<std::u16string> leaveOutStrangers(RFInstance& own, RFInstance& copy) {
    std::vector<std::pair<RFDataBuffer*, int>> unknown;
    std::vector<RFKeyValues> keys;
    RFKnownRows& known = own.states.of<RFKnownRows>();
    RFRowLedger& ledger = copy.columns->rows().ledger;
    for (RFDataBuffer* buffer : copy.columns->buffers())
        for (int index = 0; index < buffer->rowCount(); ++index) {
            RFRow& row = buffer->row(index);
            // An update deletes what stands among the deleted rows, whatever status the client gave it, and asks about
            // rows that were sent before.
            const bool isDeletion = buffer->GetKind() == RFBufferKind::deleted;
            const bool mayBeWritten = row.isUnsaved() || isDeletion || ledger.account(row.id).awaitsAnswer();
            if (row.isNew()) // calling a row new must not give access to any row of the table
                ledger.openAccount(row.id).mayBeAny =
                    known.has(*own.columns, [&](int column) { return buffer->item(index, column); });
            const auto stored = [=](int column) { return buffer->item(index, column, true); };
            if (row.isNew() || !mayBeWritten || known.has(*own.columns, stored) ||
                wasSavedHere(own, ledger.account(row.id).origin, stored))
                continue;
            unknown.emplace_back(buffer, index);
            keys.emplace_back(stored);
        }
    std::vector<std::u16string> strangers;
    if (unknown.empty())
        return strangers;
    const std::vector<bool> areGone = known.findGone(*own.columns, keys);
    RFMergedRows merged(*copy.columns);
    for (size_t i = 0; i < unknown.size(); i++) {
        const auto [buffer, index] = unknown[i];
        RFRow& row = buffer->row(index);
        if (!areGone[i] && known.has(*own.columns, keys[i]))
            continue;
        const bool isDeletion = buffer->GetKind() == RFBufferKind::deleted;
        const std::optional<RFRowOrigin> origin = ledger.account(row.id).origin;
        if (areGone[i] && !isDeletion && !ledger.account(row.id).deletions.empty())
            continue; // the update inserts it again: its sender has taken the deletion back
        if (!isDeletion && !ledger.isChanged(row)) { // its change was taken back
            row.flags = {};
            ledger.openAccount(row.id) = {.isLeftOut = true};
        } else if (areGone[i] && origin) {
            if (isDeletion)
                ledger.passOverDeletion(row); // the row was already deleted
            else
                ledger.noteRefusal(row, row.changes, {}); // whoever gets its key until then keeps it
        } else {
            const std::u16string name = rfRecordName(copy, *buffer, index);
            strangers.push_back(name.empty() ? keys[i](1).asText() : name); // a data store may show nothing
            ledger.openAccount(row.id).isLeftOut = true;
            if (isDeletion) // its sender has no such row any more
                merged.remove({buffer, index});
            if (isDeletion && origin)
                ledger.deletions.emplace_back(origin->label, "");
        }
    }
    merged.finish();
    return strangers;
}

RFRestoredState refuse(std::u16string_view reason) {
    ShrLog(ShrLogSeverity::warning, reason);
    return {};
}

} // namespace

RFRestoredState rfTakeFullState(RFInstance& own, std::string_view block) {
    const auto storage = ShrReadPortableImage(block, ShrStorageForm::memory);
    const auto theirs = storage ? rfKVRLoadDefinition(own.extensions, *storage, own.host) : nullptr;
    if (!theirs)
        return {};
    if (!hasSameTable(own, *theirs))
        return refuse(u"The full state was refused: it would read or write something else than the report that takes "
                      u"it.");

    std::unique_ptr<RFInstance> copy = rfCopyDefinition(own);
    if (!copy)
        return {};
    copy->libraries = own.libraries;
    if (const auto* record = own.states.find<RFReportFileRecord>()) {
        copy->states.of<RFReportFileRecord>(*record);
        if (record->objects)
            rfRunStoredParts(*copy, &RFStoredPart::loadObjects, *copy, *record->objects, -1);
    }
    if (copy->report->table)
        takeOrder(*copy, *theirs->report->table);
    takePlaces(*copy, *theirs);
    dropLists(*storage);
    if (const auto lists = storage->findStorage(u"neststg"))
        rfKVRWriteDropDownData({own, own.columns->primary, lists});
    if (!rfKVRLoadState(*storage, *copy))
        return {};
    copy->columns->arguments = own.columns->arguments; // the next retrieve may use the server's arguments
    std::u16string names;
    for (const std::u16string& stranger : leaveOutStrangers(own, *copy))
        names += (names.empty() ? u": " : u", ") + stranger;
    if (!names.empty())
        copy->columns->rows().ledger.untaken = std::u16string(RFKnownRows::kNotListed) + names + u'.';
    takeOver(*copy, own);
    return {RFRestoredAs::sameLayout, std::move(copy)};
}

std::optional<std::string> rfGetFullState(RFInstance& instance) {
    // A drop-down list may be filtered for the current row only.
    const RFStoredPart::ChildVisitor settle = [](std::u16string_view, RFInstance& child) {
        child.report->ApplyPendingFilter();
    };
    rfRunStoredParts(instance, &RFStoredPart::forEachChild, instance, settle);
    ShrStorage storage(ShrStorageForm::memory, u"Temp");
    return rfKVRSaveReportToStorage(storage, instance, true) ? ShrPortableImage(storage) : std::nullopt;
}

RFRestoredState rfLoadFullState(const RFExtensions& extensions, const RFInstance* old, std::string_view block,
                                VmContext* host) {
    const auto storage = ShrReadPortableImage(block, ShrStorageForm::memory);
    auto instance = storage ? rfKVRLoadReport(extensions, *storage, host) : nullptr;
    if (!instance)
        return {};
    if (old)
        instance->libraries = old->libraries;
    if (!rfKVRLoadState(*storage, *instance))
        return {};
    if (!old)
        return {RFRestoredAs::newReport, std::move(instance)};
    if (instance->presentation != old->presentation) {
        const bool isComposite = instance->presentation == RFPresentation::composite;
        return {isComposite ? RFRestoredAs::newReport : RFRestoredAs::otherLayout, std::move(instance)};
    }
    if (!instance->columns->hasSameColumns(*old->columns))
        return {RFRestoredAs::otherLayout, std::move(instance)};
    takeOver(*instance, *old);
    return {RFRestoredAs::sameLayout, std::move(instance)};
}
