// The rows of a report in a storage: three buffers, each with its nested rows and its original values.
#include "rf/engine/query/query_mode.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/changes/sent_rows.h"
#include "rf/engine/rows/changes/state_notes.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/storage/data_stream.h"
#include "rf/storage/nested_rows.h"
#include "rf/storage/report_file.h"
#include "runtime/log.h"

namespace {

struct Elements {
    RFBufferKind kind;
    std::u16string_view rows, nested, originals;
};

constexpr Elements kPrimary = {RFBufferKind::primary, u"data", u"neststg", u"original_data"};
constexpr Elements kDeleted = {RFBufferKind::deleted, u"data_deleted", u"nestdata_deleted", u"original_data_deleted"};
constexpr Elements kFiltered = {RFBufferKind::filtered, u"data_filtered", u"nestdata_filtered",
                                u"original_data_filtered"};
constexpr std::string_view kNoRows("\0\0\0\0", 4);    // stands for a stream without rows
constexpr std::u16string_view kNotes = u"data_notes"; // of rows with their status
// The rows once more, with their status and their names, when there is anything that nobody has saved, or that others
// have saved by these names: empty otherwise. Older releases pass over it, and their files have none.
constexpr std::u16string_view kUnsaved = u"unsaved";

// What was ended before it was done, by a character each.
constexpr std::u16string_view kFlaws = u"data_part";
constexpr char kArePart = '1', kAreUnarranged = '2';

bool writeRows(ShrStorage& storage, RFInstance& instance, const Elements& elements, bool withStatus) {
    storage.createStorage(elements.nested);
    return rfKVRPutDataStream(storage, elements.rows, instance,
                              {elements.kind, storage.findStorage(elements.nested), withStatus});
}

// Empties the streams of an earlier save, whose rows would otherwise be loaded with the new ones. Each keeps a header
// with no rows.
void clearStaleRows(ShrStorage& storage, std::string_view primary) {
    std::string empty(primary.substr(0, kDataHeaderSize));
    empty.resize(kDataHeaderSize + sizeof(int32_t));
    empty.replace(0, 8, std::string_view("DAT110\0\0", 8));
    if (primary.size() >= kDataHeaderSize && primary[6] != '\0') // its count of columns has the other byte order
        std::reverse(&empty[8], &empty[kDataHeaderSize]);
    for (std::u16string_view name : rfKVRDataStreamNames())
        if (name != kPrimary.rows && storage.findStream(name))
            storage.createStream(name, name == kFlaws ? "" : empty);
    for (std::u16string_view name : {kDeleted.nested, kFiltered.nested, kUnsaved})
        if (storage.findStorage(name))
            storage.createStorage(name);
}

void writeFlaws(ShrStorage& storage, const RFRowStore::Flaws& flaws) {
    std::string marks;
    if (flaws.isPart)
        marks += kArePart;
    if (flaws.isUnarranged)
        marks += kAreUnarranged;
    if (!marks.empty())
        storage.createStream(kFlaws, marks);
}

void readFlaws(const ShrStorage& storage, RFInstance& instance) {
    const auto marks = storage.findStream(kFlaws);
    if (!marks || marks->bytes.empty())
        return;
    const auto has = [&](char mark) { return marks->bytes.find(mark) != std::string::npos; };
    rfKVRSavedTable(instance).rows().flaws = {
        .isPart = has(kArePart), .isUnarranged = has(kAreUnarranged), .areWanted = true}; // by whoever saved them
}

// The last release kept only what changed items had held before, and no status. A row that the database has yet to
// number is new, if there is anything to save: a join may have rows without a number, too.
void markUnsavedRows(RFColumnTable& table) {
    if (!table.canUpdate())
        return;
    const auto isNew = [&](const RFRow& row) {
        bool isUnnumbered = false, hasValue = false;
        for (int column = 1; column < table.count(); column++) {
            const RFFlags<RFColumnFlag> flags = table.columns[size_t(column)].flags;
            isUnnumbered |= flags.has(RFColumnFlag::identity) && row.item(column).isNull();
            hasValue |= flags.has(RFColumnFlag::updatable) && !row.item(column).isNull();
        }
        return isUnnumbered && hasValue;
    };
    for (const Elements& elements : {kPrimary, kDeleted, kFiltered})
        for (RFRow* row : table.rows().rows(elements.kind)) {
            const bool isDeleted = elements.kind == RFBufferKind::deleted;
            row->flags.set(RFRowFlag::excluded, isDeleted);
            row->flags.set(RFRowFlag::isNew, isNew(*row));
            row->flags.set(RFRowFlag::modified, !isDeleted && (row->isNew() || row->originals));
        }
}

// Others may have saved some of the rows, and know these by their names.
bool areRowsNamed(const RFRowLedger& ledger) {
    return !ledger.accounts().empty() ||
           std::ranges::any_of(ledger.formerCopies(), [](const RFFormerCopy& copy) { return copy.lastNumber > 0; });
}

bool readBuffers(const ShrStorage& storage, RFInstance& instance, bool withStatus) {
    for (const Elements& elements : {kPrimary, kDeleted, kFiltered})
        if (const auto stream = storage.findStream(elements.rows))
            if (!rfKVRReadRows(instance, *stream, {elements.kind, storage.findStorage(elements.nested), withStatus}))
                return false;
    for (const Elements& elements : {kPrimary, kFiltered, kDeleted})
        if (const auto stream = storage.findStream(elements.originals))
            if (!rfKVRReadOriginalValues(instance, *stream, elements.kind))
                return false;
    if (withStatus)
        rfKVRTakeNotes(storage, kNotes, instance);
    readFlaws(storage, instance);
    return true;
}

} // namespace

bool rfKVRHasUnsavedRows(RFInstance& instance) {
    const RFColumnTable& table = rfKVRSavedTable(instance);
    for (const Elements& elements : {kPrimary, kDeleted, kFiltered})
        for (const RFRow* row : table.rows().rows(elements.kind))
            if (row->isUnsaved() && table.canUpdate())
                return true;
    return !rfUnwantedRows(table).empty() || rfKVRHasUnsavedNestedRows(instance);
}

std::vector<std::u16string_view> rfKVRDataStreamNames() {
    return {kPrimary.rows,       kDeleted.rows,      kFiltered.rows, kPrimary.originals,
            kFiltered.originals, kDeleted.originals, kFlaws};
}

bool rfKVRWritePrimaryRows(ShrStorage& storage, RFInstance& instance, bool withStatus) {
    const RFDataRows dataRows(instance);
    if (!rfRetrieveRemainingRows(instance) || !writeRows(storage, instance, kPrimary, withStatus))
        return false;
    clearStaleRows(storage, storage.findStream(kPrimary.rows)->bytes);
    writeFlaws(storage, rfKVRSavedTable(instance).rows().flaws);
    return true;
}

bool rfKVRWriteData(ShrStorage& storage, RFInstance& instance, bool withStatus) {
    const RFDataRows dataRows(instance);
    const auto hasRows = [&](const Elements& elements) {
        return rfKVRSavedTable(instance).buffer(elements.kind).rowCount() > 0;
    };
    if (!rfRetrieveRemainingRows(instance))
        return false;
    if (withStatus)
        rfKVRWriteNotes(storage, kNotes, instance);
    if (!rfKVRWritePrimaryRows(storage, instance, withStatus))
        return false;
    for (const Elements& elements : {kDeleted, kFiltered})
        if (hasRows(elements) && !writeRows(storage, instance, elements, withStatus))
            return false;
    for (const Elements& elements : {kPrimary, kFiltered, kDeleted})
        if (elements.kind == RFBufferKind::primary || hasRows(elements))
            rfKVRWriteOriginalValues(storage, elements.originals, instance, elements.kind);
    if (withStatus)
        return true;
    ShrStorage& unsaved = storage.createStorage(kUnsaved);
    if (!rfKVRHasUnsavedRows(instance) && !areRowsNamed(rfKVRSavedTable(instance).rows().ledger))
        return true;
    unsaved.takesProducers = storage.takesProducers;
    return rfKVRWriteData(unsaved, instance, true);
}

void rfKVRWriteNotes(ShrStorage& storage, std::u16string_view name, RFInstance& instance) {
    const std::vector<std::byte> notes = rfNotesOfState(rfKVRSavedTable(instance));
    storage.createStream(name, {reinterpret_cast<const char*>(notes.data()), notes.size()});
}

void rfKVRTakeNotes(const ShrStorage& storage, std::u16string_view name, RFInstance& instance) {
    const auto notes = storage.findStream(name);
    const std::string_view bytes = notes ? std::string_view(notes->bytes) : std::string_view();
    rfTakeNotesOfState(rfKVRSavedTable(instance), std::as_bytes(std::span(bytes)));
}

void rfKVREmptyData(ShrStorage& storage) {
    clearStaleRows(storage, storage.createStream(kPrimary.rows, std::string(kNoRows)).bytes);
    storage.createStorage(kPrimary.nested);
}

bool rfKVRCopyData(ShrStorage& target, const ShrStorage& source, std::initializer_list<std::u16string_view> storages) {
    const auto rows = source.findStream(kPrimary.rows);
    if (!rows || &target == &source)
        return rows != nullptr;
    clearStaleRows(target, target.createStream(kPrimary.rows, rows->bytes).bytes);
    if (const auto flaws = source.findStream(kFlaws))
        target.createStream(kFlaws, flaws->bytes);
    if (target.findStorage(kPrimary.nested))
        target.createStorage(kPrimary.nested);
    for (std::u16string_view name : storages)
        if (const auto storage = source.findStorage(name))
            storage->copyTo(target.createStorage(name));
    return true;
}

bool rfKVRReplaceRows(RFInstance& instance, bool keepsOrder, const std::function<bool()>& read) {
    const RFDataRows dataRows(instance);
    RFRowframe& report = *instance.report;
    if (instance.columns->rows().isInPass() || instance.isRetrieving)
        return false;
    report.CancelRetrieve(); // a retrieve that would still fetch rows on demand
    instance.stopIfEnded();
    instance.columns->rows().reset();
    instance.states.of<RFKnownRows>().beginAnew(false);
    for (RFColumnTable* shown : instance.columns->rows().reports())
        shown->leaveCurrentItem();

    const bool isRead = read();
    instance.stopIfEnded();
    report.hasRestoredRows = keepsOrder;
    if (!report.isStarted())
        return isRead;
    if (!keepsOrder)
        rfArrangeRows(report);
    rfInstanceRowsChanged(instance, {RFRowsChange::replaced});
    return isRead;
}

// Rows that are loaded with their definition or their status keep their order.
bool rfKVRLoadData(const ShrStorage& storage, RFInstance& instance, bool withStatus) {
    const auto rows = storage.findStream(kPrimary.rows);
    const auto* record = instance.states.find<RFReportFileRecord>();
    const bool isLoaded = rows && rfKVRReplaceRows(instance, withStatus || (record && record->definitions), [&] {
                              return rows->bytes == kNoRows || readBuffers(storage, instance, withStatus);
                          });
    if (const std::u16string note = rfMissingRowsNote(instance); isLoaded && !note.empty())
        ShrLog(ShrLogSeverity::warning, note);
    return isLoaded;
}

bool rfKVRLoadState(const ShrStorage& storage, RFInstance& instance) {
    if (!rfKVRLoadData(storage, instance, true))
        return false;
    RFDataBuffer& deleted = instance.columns->owner().deleted;
    const RFRowLedger& ledger = deleted.store().ledger;
    for (int row = deleted.rowCount() - 1; row >= 0; --row)
        if (deleted.row(row).isNew() && !ledger.account(deleted.row(row).id).awaitsAnswer())
            deleted.DestroyRow(row);
    return true;
}

bool rfKVRLoadUnsavedData(const ShrStorage& storage, RFInstance& instance) {
    const auto unsaved = storage.findStorage(kUnsaved);
    if (unsaved && unsaved->findStream(kPrimary.rows))
        return rfKVRLoadState(*unsaved, instance);
    if (!rfKVRLoadData(storage, instance, false))
        return false;
    if (!unsaved)
        markUnsavedRows(rfKVRSavedTable(instance));
    return true;
}
