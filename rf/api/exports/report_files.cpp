// Exported functions: report files, and reports by name in libraries.
#include "platform/file_error.h"
#include "platform/files.h"
#include "platform/process/module.h"
#include "rf/api/assembly.h"
#include "rf/api/entry.h"
#include "rf/api/storage_objects.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/report_name.h"
#include "rf/output/saveas/facade.h"
#include "rf/storage/data_stream.h"
#include "rf/storage/image/image.h"
#include "rf/storage/library.h"
#include "rf/storage/report_file.h"
#include "runtime/text/text.h"

namespace {

using Text = const char16_t*;

constexpr std::u16string_view kNoFile = u"No file is named.", kNoStorage = u"There is no storage.";

// Runs the work and turns whatever it throws into the failure value, so that no exception reaches
// the host. This covers all exceptions, not just a lack of memory.
template <typename Result>
Result unlessOutOfMemory(Result failure, auto work) noexcept try {
    const RFExportedCall answered;
    const Result result = work();
    if constexpr (std::is_integral_v<Result>) {
        // Only these two codes are marked as failures here. Pointers skip the test, and loaded
        // handles null itself.
        if (result == RF_FAILED || result == RF_NO_STORAGE) {
            answered.explain(u"The report file cannot be used.");
            answered.fail({});
        }
    }
    return result;
} catch (...) {
    // The call object belongs to the try block and is already gone when this runs.
    rfNoteException();
    return failure;
}

// Common frame of the functions that load a report. Whatever load returns must convert to a
// unique_ptr; the caller gets the plain pointer and owns the report. A null result is marked as a
// failure with the given reason.
RFInstance* loaded(auto load, std::u16string_view otherwise = u"There is no such report.") {
    const ShrReasonScope call;
    // The pointer is released inside the guarded work, as its last step, so an exception before it
    // cannot leak the report.
    RFInstance* const instance =
        unlessOutOfMemory<RFInstance*>(nullptr, [&] { return std::unique_ptr<RFInstance>(load()).release(); });
    if (!instance)
        call.fail(otherwise);
    return instance;
}

// The cast checks nothing, so the host must pass a VmContext or null.
VmContext* contextOf(void* host) {
    return static_cast<VmContext*>(host);
}

// The report is looked up before the arguments are tested, so a missing report is answered first.
// Callers pass the pointer they need as hasArguments; work can then use it without a check. An
// exception gives RF_FAILED.
int16_t withReport(RFInstance* instance, bool hasArguments, auto work) {
    return rfWithReport<int16_t>(instance, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        if (hasArguments)
            return unlessOutOfMemory<int>(RF_FAILED, [&] { return int(work(report.instance)); });
        return rfRefuse(RF_UNKNOWN, kNoFile);
    });
}

// Functions that return 0 for a failure note the reason here.
bool saveOrTell(Text file, auto save) {
    const ShrReasonScope call;
    // Must exist before save runs, since the first error met during the save is read from it
    // below.
    const CVFileErrors errors;
    if (save())
        return true;
    const std::string& why = errors.first();
    // The reason names the file first, then the error; if no file error was met, the library is
    // taken to be missing.
    call.fail(std::u16string(rfHostText(file)) +
              (why.empty() ? u": there is no such library" : u": " + ShrFromUtf8(why)));
    return false;
}

// Offers a changed library entry to the source control module, if one is installed.
void offerToSourceControl(Text library, Text entry) {
    using Step = int32_t(const char16_t* library, const char16_t* entry, int32_t isReport);
    const CVModule module("cvsc");
    const auto isValid = module.entry<int32_t()>("IsGetSourceControlValid");
    const auto isKept = module.entry<Step>("IsObjectFileExported"), take = module.entry<Step>("ExportObjectFile");
    // All three functions must be present, and an entry is handed over only when isKept answers 0.
    // The answer of take is ignored, so the result of the save does not depend on it.
    if (isValid && isKept && take && isValid() != 0 && isKept(library, entry, 1) == 0)
        take(library, entry, 1);
}

// RF_NO_STORAGE is one of the codes that unlessOutOfMemory treats as a failure.
int16_t resultOf(bool isDone) {
    return isDone ? 0 : RF_NO_STORAGE;
}

// Changes a report file in its own format. When the work fails, the file stays as it was.
int16_t changeFile(Text file, const std::function<bool(ShrStorage&)>& work) {
    // Opening, changing and saving all happen inside rfWriteFile. The file must already be a
    // report file; none is created here.
    const auto change = [&] {
        const auto storage = ShrOpenStorage(file);
        if (!storage)
            ShrNoteReason(std::u16string(file) +
                          (cvFileExists(file) ? u": this is no report file" : u": there is no such file"));
        // The order matters: a storage that did not open or a work that failed ends the chain
        // before anything is saved.
        return resultOf(storage && work(*storage) && ShrSaveStorage(*storage, file));
    };
    return unlessOutOfMemory<int16_t>(RF_NO_STORAGE, [&] { return int16_t(rfWriteFile(file, change)); });
}

// For changes that take their content from the report of a window. A null file is refused by
// withReport before the work starts.
int16_t changeFileFrom(Text file, RFWindow window, bool (*work)(ShrStorage&, RFInstance&)) {
    return withReport(rfControlReport(window), file, [&](RFInstance& instance) {
        const RFFileWork endable(instance);
        return changeFile(file, [&](ShrStorage& storage) { return work(storage, instance); });
    });
}

// The storage is dereferenced here, so callers must have ruled out null.
int16_t changeStorage(RFStorage* storage, const std::function<bool(ShrStorage&)>& work) {
    return unlessOutOfMemory<int16_t>(RF_NO_STORAGE, [&] { return resultOf(rfWriteHostStorage(*storage, work)); });
}

// Replaces the rows in a storage after the new ones are written completely.
bool replaceRows(ShrStorage& storage, RFInstance& instance) {
    // The new rows go into a storage of their own, so a failed write returns while the target
    // still has its old rows.
    ShrStorage rows;
    const RFDataWork work(instance, RFDataWork::Kind::leavesSource);
    if (!rfKVRWritePrimaryRows(rows, instance, false))
        return false;
    // Reached only after the rows were written; a failure leaves the work unfinished.
    work.finish();
    return rfKVRCopyData(storage, rows, {u"neststg"});
}

using Load = bool (*)(const ShrStorage&, RFInstance&);

// This and the next one differ only in the last argument. Having no captures, they convert to the
// same pointer type as rfKVRLoadUnsavedData, so loadFile takes any of the three.
constexpr Load loadAsSaved = [](const ShrStorage& storage, RFInstance& to) {
    return rfKVRLoadData(storage, to, false);
};
constexpr Load loadWithStatus = [](const ShrStorage& storage, RFInstance& to) {
    return rfKVRLoadData(storage, to, true);
};

// Loads rows into a report. A storage without saved rows changes nothing.
int16_t loadRows(const ShrStorage* storage, RFInstance& instance, Load load) {
    const ShrReasonScope call;
    // Without a storage this is false; without a data stream it is true and load is not called;
    // otherwise load decides.
    const bool isRead = storage && (!storage->findStream(u"data") || load(*storage, instance));
    if (!isRead)
        call.explain(storage ? u"The rows in the file are damaged." : u"The file is no report file.");
    return resultOf(isRead);
}

// A file that does not exist gives 0 and leaves the report as it is. The opened storage is a
// temporary that lives until loadRows returns.
int16_t loadFile(Text file, RFInstance& instance, Load load) {
    return cvFileExists(file) ? loadRows(rfKVROpenToLoad(file).get(), instance, load) : int16_t(0);
}

} // namespace

RFInstance* rfLoadFile(Text file, void* host) {
    return loaded(
        [&] {
            const auto storage = rfKVROpenToLoad(rfHostText(file));
            auto instance = storage ? rfKVRLoadReport(rfExtensions(), *storage, contextOf(host)) : nullptr;
            // Set only for a report loaded from a file, which is then known by its path.
            if (instance)
                instance->states.of<RFReportName>().text = rfHostText(file);
            return instance;
        },
        cvFileExists(rfHostText(file)) ? u"The file holds no report." : u"There is no such file.");
}

RFInstance* rfLoadStorage(RFStorage* storage, void* host) {
    return loaded([&] {
        const auto tree = storage ? rfReadHostStorage(*storage) : nullptr;
        return tree ? rfKVRLoadDefinition(rfExtensions(), *tree, contextOf(host)) : nullptr;
    });
}

RFInstance* rfLoadRF(RFInstance* instance, Text entry) {
    return loaded([&] {
        // Checked first, because the instance is dereferenced on the next line.
        if (rfInstanceIsAlive(instance))
            return rfKVRLoadNestedObject(*instance, rfHostText(entry));
        rfNoteNoReport();
        // The type is written out because both returns of the lambda must have the same one.
        return std::unique_ptr<RFInstance>();
    });
}

int16_t rfLoadData(Text file, RFWindow window) {
    return rfLoadDataProg(file, rfControlReport(window));
}

int16_t rfLoadDataProg(Text file, RFInstance* instance) {
    return withReport(instance, file, [&](RFInstance& instance) { return loadFile(file, instance, loadAsSaved); });
}

// Follows the path of rfLoadDataProg with another loader, so a missing file gives 0 here too.
int16_t rfLoadUnsavedData(Text file, RFWindow window) {
    return withReport(rfControlReport(window), file,
                      [&](RFInstance& instance) { return loadFile(file, instance, rfKVRLoadUnsavedData); });
}

int16_t rfLoadDataStorage(RFStorage* storage, RFInstance* instance, int16_t withStatus) {
    return withReport(instance, storage, [&](RFInstance& instance) {
        const auto tree = rfReadHostStorage(*storage);
        // Reading calls the host's storage, which may end the report, so this must come before the
        // rows are loaded into it.
        instance.stopIfEnded();
        return loadRows(tree.get(), instance, withStatus != 0 ? loadWithStatus : loadAsSaved);
    });
}

// Has no result, so a file that cannot be opened is passed over without changing the report.
void rfLoadDataOle(Text file, RFInstance* instance) {
    withReport(instance, file, [&](RFInstance& instance) {
        if (const auto storage = rfKVROpenToLoad(file))
            rfKVRLoadOleObjects(instance, *storage);
        return 0;
    });
}

// A file that does not open, has no data stream or has no readable version gives RF_FAILED.
int16_t rfGetKvrDataVersion(Text file) {
    return unlessOutOfMemory<int16_t>(RF_FAILED, [&] {
        const auto storage = ShrOpenStorage(rfHostText(file));
        const auto rows = storage ? storage->findStream(u"data") : nullptr;
        return int16_t(rows ? rfKVRStreamVersion(rows->bytes).value_or(RF_FAILED) : RF_FAILED);
    });
}

int16_t rfSaveFile(Text file, Text definition, RFInstance* instance, void*, void*) {
    return withReport(instance, file, [&](RFInstance& instance) {
        // Built anew, unlike in changeFile: nothing of a file already there is read or kept.
        ShrStorage storage(ShrStorageForm::compound);
        rfKVRSaveDefinition(storage, rfHostText(definition), instance);
        // Success is 1 here, while the functions that save data return 0.
        return rfWriteFile(file, [&] { return ShrSaveStorage(storage, file) ? 1 : RF_FAILED; });
    });
}

int16_t rfSaveStorage(RFStorage* storage, Text definition, RFInstance* instance, void*, void*) {
    return withReport(instance, storage, [&](RFInstance& instance) {
        // The report is saved completely into this storage before the host's storage is touched.
        ShrStorage saved;
        rfKVRSaveStorage(saved, rfHostText(definition), instance);
        const auto copy = [&](ShrStorage& target) {
            saved.copyTo(target);
            return true;
        };
        // changeStorage gives 0 for success, which becomes the 1 that this function promises.
        return changeStorage(storage, copy) == 0 ? 1 : RF_NO_STORAGE;
    });
}

int16_t rfSaveData(Text file, RFWindow window) {
    // A missing file takes this way too, so that withReport gives the refusal.
    if (window != 0 || !file)
        return changeFileFrom(
            file, window, [](ShrStorage& storage, RFInstance& from) { return rfKVRWriteData(storage, from, false); });
    // With window 0 there is no report to take rows from: the file gets empty data and an olestg
    // storage.
    return changeFile(file, [](ShrStorage& storage) {
        rfKVREmptyData(storage);
        storage.createStorage(u"olestg");
        return true;
    });
}

int16_t rfSaveDataStorage(RFStorage* storage, RFWindow window) {
    if (!storage)
        return rfRefuse(RF_UNKNOWN, kNoStorage);
    // Tested before the host's storage is used, so an unknown window changes nothing in it.
    if (window != 0 && !rfControlReport(window))
        return rfNoteNoReport(), RF_UNKNOWN;
    return changeStorage(storage, [&](ShrStorage& tree) {
        if (window == 0)
            rfKVREmptyData(tree);
        // Looked up again, because calls of the host's storage may have ended the report.
        RFInstance* instance = rfControlReport(window);
        // Window 0 is finished once the data is emptied. Otherwise a report that has ended makes
        // the change fail.
        return window == 0 || (instance && replaceRows(tree, *instance));
    });
}

// The target must be an existing report file, because changeFile opens it before the source.
int16_t rfSaveDataCopy(Text targetFile, Text sourceFile, void*, void*) {
    if (!targetFile || !sourceFile)
        return rfRefuse(RF_UNKNOWN, kNoFile);
    return changeFile(targetFile, [&](ShrStorage& target) {
        const auto source = ShrOpenStorage(sourceFile);
        // A source that does not open makes the work fail, so the target is not saved.
        return source && rfKVRCopyData(target, *source, {u"neststg"});
    });
}

int16_t rfSaveDataCopyStorage(RFStorage* target, RFStorage* source, void*, void*) {
    if (!target || !source)
        return rfRefuse(RF_UNKNOWN, kNoStorage);
    return changeStorage(target, [&](ShrStorage& tree) {
        // The source is read completely before anything is copied into the target.
        const auto rows = rfReadHostStorage(*source);
        return rows && rfKVRCopyData(tree, *rows, {u"neststg", u"rfstg", u"olestg"});
    });
}

int16_t rfSaveOle(Text file, RFWindow window) {
    return changeFileFrom(file, window, rfKVRSaveOleObjects);
}

int16_t rfSaveObjects(Text file, RFWindow window) {
    return changeFileFrom(file, window, rfKVRSaveNestedObjects);
}

RFInstance* rfLoadLibrary(const Text* libraries, int16_t count, Text entry, void* host) {
    return loaded([&] {
        std::vector<std::u16string> paths;
        // A null list gives no paths, whatever the count says.
        for (int index = 0; libraries && index < count; ++index)
            paths.emplace_back(rfHostText(libraries[index]));
        return rfLibraryLoadReport(rfExtensions(), paths, rfHostText(entry), contextOf(host));
    });
}

RFInstance* rfLoadMemory(const void* image, void* host) {
    return loaded([&] {
        // The version is read from the header alone, so an image that is too old is turned down
        // before the rest is used. The host must supply at least kImageHeaderSize readable bytes.
        const bool isNew =
            image && rfImageVersion({static_cast<const char*>(image), kImageHeaderSize}) >= kImageVersion;
        return isNew ? rfImageLoadReport(rfExtensions(), rfImageInMemory(image), contextOf(host)) : nullptr;
    });
}

int16_t rfSaveLibrary(RFInstance* instance, Text library, Text entry) {
    const int16_t result = withReport(instance, true, [&](RFInstance& instance) {
        return saveOrTell(library,
                          [&] { return rfLibraryWriteEntry(instance, rfHostText(library), rfHostText(entry)); });
    });
    // Only 1 means that the entry was written: 0 is a failed save and other values come from
    // withReport.
    if (result == 1)
        offerToSourceControl(library, entry);
    return result;
}

// Writes a new library with the named entry, or a file with the report alone, for which the entry
// name is not used. Without a file it returns 0.
int16_t rfSaveRfoFile(RFInstance* instance, Text file, Text entry, int32_t asLibrary) {
    return withReport(instance, true, [&](RFInstance& instance) {
        return file && saveOrTell(file, [&] {
                   return asLibrary ? rfLibraryWriteNew(instance, file, rfHostText(entry))
                                    : rfEntryFileWrite(instance, file);
               });
    });
}
