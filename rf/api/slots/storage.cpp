// Slots: report files, libraries and the full state.
#include "include/rowframe/storage.h"
#include "rf/api/slots/adapters.h"

#include "rf/api/assembly.h"
#include "rf/engine/report/data_work.h"
#include "rf/storage/library.h"
#include "rf/storage/report_file.h"

#include <bit>

namespace {

// Returns the length, or nothing when it is too large for the host's number.
std::optional<int32_t> handOver(const std::optional<std::string>& bytes, void** block) {
    // Tested before a block is made, so a refusal leaves nothing for the host to free. Missing
    // bytes and more than 2147483647 of them look the same to the caller.
    if (!bytes || bytes->size() > size_t(INT32_MAX))
        return std::nullopt;
    // A host that passes no place for the block still gets the length.
    if (block)
        *block = rfNewHostBlock(std::as_bytes(std::span(*bytes)));
    return int32_t(bytes->size());
}

// A block of rows, which takes long when there are many. Nothing when another thread ends it.
std::optional<std::string> written(RFRowframe& report, std::optional<std::string> (*write)(RFInstance&)) {
    // Covers the whole write. finish() is reached only when `write` has returned; an exception
    // jumps past it.
    const RFDataWork work(report.instance, RFDataWork::Kind::leavesSource);
    try {
        auto bytes = write(report.instance);
        work.finish();
        return bytes;
    } catch (const RFGivenUp&) {
        // Only giving up becomes an empty answer. Other exceptions go on to the slot helper that
        // called.
        return std::nullopt;
    }
}

// The counterpart of LoadDataFromMemory: both use the memory form and the portable image, so a
// change to one needs the same change to the other.
std::optional<std::string> writeRows(RFInstance& instance) {
    ShrStorage storage(ShrStorageForm::memory, u"Temp");
    return rfKVRWriteData(storage, instance, true) ? ShrPortableImage(storage) : std::nullopt;
}

// The view points into the host's memory and must not outlive the call. A negative length gives an
// empty view; as a size_t, -1 would be a huge number.
std::string_view blockOf(const void* bytes, int32_t length) {
    return {static_cast<const char*>(bytes), size_t(std::max(length, 0))};
}

// False for a report without objects and columns, which any other may replace.
bool isDefined(const RFInstance& instance) {
    bool hasObjects = false;
    instance.report->forEachObject([&](const RFGob&) { hasObjects = true; });
    // A single column does not yet count as a definition, so a report with a table, one column and
    // no objects may still be replaced.
    return hasObjects || (instance.report->table && instance.columns->count() > 1);
}

// Restores a full state. The returned storage is null, because the rows are already in the report. A client takes over
// any report that its server sends. A server keeps its own definition and takes only rows from clients.
bool restore(RFInstance* old, bool isServer, const void* block, int32_t length, void* context, void** storage,
             RFInstance** made, int32_t* result) {
    // Set before the parameters are checked, so that every early return leaves null pointers and
    // RF_FAILED.
    rfPut(storage, nullptr);
    rfPut(made, nullptr);
    rfPut(result, RF_FAILED);
    // False means only that a parameter is missing. A block that cannot be restored gives true
    // with a null `*made`, so callers have to look at both.
    if (!block || !storage || !made || !result)
        return false;
    const RFExportedCall call;
    // Has to come before the next lines, which read from `old`; an ended report counts as none.
    old = rfLiveReport(old) ? old : nullptr;
    // The caller's context goes before the host of the old report. It matters only when a whole
    // state is loaded, not when rows are taken.
    VmContext* host = context ? static_cast<VmContext*>(context) : old ? static_cast<VmContext*>(old->host) : nullptr;
    // Rows alone are taken only by a server whose report has a definition. A server with an empty
    // report loads the whole state, as a client does.
    RFRestoredState restored = isServer && old && isDefined(*old)
                                   ? rfTakeFullState(*old, blockOf(block, length))
                                   : rfLoadFullState(rfExtensions(), old, blockOf(block, length), host);
    *made = restored.instance.release();
    *result = int32_t(restored.result);
    if (!*made)
        call.fail(u"The block is no full state.");
    return true;
}

// Makes a window with the place and style of the old one, which the host destroys later.
RFWindow windowLike(RFWindow old, RFInstance& instance, bool isDataStore) {
    const RFRowframeCtrl* control = rfWindowGetRowframeCtrl(old);
    const uint32_t kind = isDataStore ? RF_DATA_STORE : 0;
    // With no control behind the old window there is nothing to copy, and the new window starts at
    // 0, 0 without a size.
    if (!control)
        return rfCreateWindow(nullptr, nullptr, kind, 0, 0, 0, 0, 0, nullptr, nullptr, &instance);
    // A data store has no place on the screen, so its corner and size stay at their defaults and
    // it is never made visible below.
    const CVWindow* window = isDataStore ? nullptr : control->window();
    const CVPoint corner = window ? window->corner() : CVPoint();
    const CVSize size = window ? window->size() : CVSize();
    // Visibility comes from the window as it is now, not from the stored style: a window that is
    // hidden at the moment gets a hidden successor.
    const uint32_t style = (control->style() & ~uint32_t(RF_REPORT_IN_RECORD | RF_REPORT_BY_NAME | RF_VISIBLE)) |
                           (window && window->isShown() ? RF_VISIBLE : 0) | kind;
    // The creating call takes the control number in a pointer. It is widened to uintptr_t first,
    // because bit_cast needs both types to have the same size.
    const auto number = std::bit_cast<void*>(uintptr_t(control->instance().events.controlNumber));
    return rfCreateWindowEx(control->extendedStyle(), nullptr, nullptr, style, corner.x, corner.y, size.width,
                            size.height, control->parent(), number, nullptr, &instance);
}

using Listing = std::optional<std::u16string> (*)(std::u16string_view library);

// Gives the length without the ending null: for 10 characters `copy` needs a capacity of 11. A
// missing parameter answers 1 and writes nothing, while a library that cannot be listed answers 0
// with length 0.
int32_t measure(Listing list, RFText library, int32_t* length) {
    if (!library || !length)
        return 1;
    const auto text = list(library);
    rfPut(length, text ? text->size() : 0);
    return text.has_value();
}

int32_t copy(Listing list, RFText library, char16_t* buffer, int32_t capacity) {
    // A capacity of 0 must not get further, since there would be no room even for the null.
    if (!library || !buffer || capacity <= 0)
        return 1;
    const auto text = list(library);
    // `copy` returns how many characters it wrote, which is just where the null belongs. With
    // capacity 5, "abcdefg" becomes "abcd" and the null goes to index 4. A shortened text still
    // answers 1; a failed listing leaves an empty text and answers 0.
    buffer[text ? text->copy(buffer, size_t(capacity) - 1) : 0] = u'\0';
    return text.has_value();
}

} // namespace

namespace RFSemanticFunctions {

int32_t GetFullState(RFInstance* instance, void** block, int32_t* length, int32_t* result) {
    rfPut(block, nullptr);
    // Here the length is the answer that rfSlotAnswers writes, and the number of rows goes out
    // through `result` inside the lambda. If no block can be made, both are RF_FAILED.
    return rfSlotAnswers(instance, length, [&](RFRowframe& report) {
        const auto size = handOver(written(report, rfGetFullState), block);
        rfPut(result, size ? report.RowCount() : RF_FAILED);
        return size.value_or(RF_FAILED);
    });
}

int32_t RestoreFullState(RFInstance* old, const void* block, int32_t length, void** storage, RFInstance** made,
                         int32_t* result) {
    // Acts as the server, so a defined report keeps its definition. Without a context the host
    // comes from `old`.
    return restore(old, true, block, length, nullptr, storage, made, result);
}

int32_t RestoreFullStateInWindow(RFInstance* old, RFWindow oldWindow, const void* block, int32_t length,
                                 int32_t isWindowless, void* context, void*, void*, void** storage, RFInstance** made,
                                 RFWindow* window, int32_t* result) {
    rfPut(window, 0);
    // A host may name the old report by its window alone.
    old = old ? old : rfControlReport(oldWindow);
    // Decides two things: a data store restores as a server and anything else as a client, and the
    // new window takes its kind from it.
    const bool isDataStore = isWindowless || (rfLiveReport(old) && old->isDataStore);
    if (!restore(old, isDataStore, block, length, context, storage, made, result))
        return 0;
    // The block was no full state. `result` already says so, and the window stays 0.
    if (!*made)
        return 1;
    // The old report's own window goes before the one passed in. Liveness is asked again, because
    // `old` here is still the pointer as given.
    const RFWindow replaced = rfLiveReport(old) && rfControlOf(*old) ? rfControlOf(*old) : oldWindow;
    rfPut(window, windowLike(replaced, **made, isDataStore));
    return 1;
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t LoadLibraryEntry(const char16_t* const* libraries, int16_t count, RFText entry, void* host, RFInstance** made) {
    // Nothing is loaded without a place for the instance. The slot gives 1 either way, so the host
    // has to look at `*made`.
    if (made)
        *made = rfLoadLibrary(libraries, count, entry, host);
    return 1;
}

int32_t LoadFile(RFText file, void* host, RFInstance** made) {
    if (made)
        *made = rfLoadFile(file, host);
    return 1;
}

int32_t SetLibrary(RFInstance* instance, const char16_t* const* libraries, int16_t count) {
    // The functions behind these slots count success differently: here it is 0, for SaveLibrary a
    // positive number and for LoadData anything not negative, so loading 0 rows succeeds. Each
    // slot turns that into 1 or 0.
    return rfSetLibrary(instance, libraries, count) == 0;
}

int32_t SaveLibrary(RFInstance* instance, RFText library, RFText entry) {
    return rfSaveLibrary(instance, library, entry) > 0;
}

int32_t LoadData(RFInstance* instance, RFText file) {
    return rfLoadDataProg(file, instance) >= 0;
}

int32_t LoadDataStorage(RFInstance* instance, void* storage) {
    // The answer of the load is dropped; 1 says only that there was a report.
    return rfSlotDoes(instance, [&](RFRowframe&) { rfLoadDataStorage(static_cast<RFStorage*>(storage), instance, 1); });
}

int32_t SaveDataToMemory(RFInstance* instance, void** bytes, int32_t* length, int32_t* code) {
    if (!bytes || !length) {
        rfPut(code, RF_UNKNOWN);
        return 0;
    }
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        *bytes = nullptr;
        *length = handOver(written(report, writeRows), bytes).value_or(0);
        // Success is read from the block, not the length: a write that failed or was given up
        // leaves `*bytes` null.
        rfPut(code, *bytes ? 0 : RF_NO_STORAGE);
    });
}

int32_t LoadDataFromMemory(RFInstance* instance, const void* bytes, int32_t length, int32_t* code) {
    // The image is read before the report is looked for. Null or unreadable bytes give RF_FAILED
    // and 0, whatever the instance is.
    const auto storage = bytes ? ShrReadPortableImage(blockOf(bytes, length), ShrStorageForm::memory) : nullptr;
    if (!storage) {
        rfPut(code, RF_FAILED);
        return 0;
    }
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        // Once the image is readable, the slot gives 1 for any live report, and a failed load
        // shows only in `code`.
        rfPut(code, rfKVRLoadData(*storage, report.instance, true) ? 0 : RF_NO_STORAGE);
    });
}

int32_t LibraryEntryNamesLength(RFText library, int32_t* length) {
    return measure(rfLibraryEntryNames, library, length);
}

int32_t LibraryEntryNames(RFText library, char16_t* buffer, int32_t capacity) {
    return copy(rfLibraryEntryNames, library, buffer, capacity);
}

int32_t LibraryDirectoryLength(RFText library, int32_t* length) {
    // Measuring and copying list the library separately. If it grows in between, the copy is cut
    // to the capacity.
    return measure(rfLibraryDirectory, library, length);
}

int32_t LibraryDirectory(RFText library, char16_t* buffer, int32_t capacity) {
    return copy(rfLibraryDirectory, library, buffer, capacity);
}

} // namespace RFExternalFunctions
