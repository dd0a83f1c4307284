#include "rf/engine/definition/attributes/contexts.h"
#include "rf/engine/definition/table/table.h"
#include "rf/storage/report_file.h"
#include "rf/storage/stored_parts.h"

namespace {

// Switches that no written definition tells.
void takeOver(RFInstance& restored, const RFInstance& old) {
    RFReportSettings& settings = restored.rowframe->settings;
    const RFReportSettings& oldSettings = old.rowframe->settings;
    settings.isReadOnly = oldSettings.isReadOnly;
    settings.selectsByMouse = oldSettings.selectsByMouse;
    restored.units.isPreview = old.units.isPreview;
    restored.isQuiet = old.isQuiet;
    restored.view = old.view;
}

// All that decides what a retrieve runs and what an update writes.
std::u16string rulesOf(const RFInstance& instance) {
    RFSyntaxWriter writer(instance);
    const RFTable& table = *instance.rowframe->table;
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

// The database never had these rows. Whoever saves the state has nothing to do for them, and nothing to tell.
void dropUnknownDeletions(RFInstance& instance) {
    RFDataBuffer& deleted = instance.columns->owner().deleted;
    for (int row = deleted.rowCount() - 1; row >= 0; --row)
        if (deleted.row(row).isNew())
            deleted.DestroyRow(row);
}

} // namespace

bool rfHasSameTable(const RFInstance& a, const RFInstance& b) {
    const RFTable *ours = a.rowframe->table.get(), *theirs = b.rowframe->table.get();
    return ours && theirs ? rulesOf(a) == rulesOf(b) : ours == theirs;
}

std::optional<std::string> rfGetFullState(RFInstance& instance) {
    // A drop-down list may be filtered for the current row only.
    const RFStoredPart::ChildVisitor settle = [](std::u16string_view, RFInstance& child) {
        child.rowframe->ApplyPendingFilter();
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
    if (!rfKVRLoadData(*storage, *instance, true))
        return {};
    dropUnknownDeletions(*instance);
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
