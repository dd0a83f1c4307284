// A report file is a storage that holds a definition, as text and as image, the definitions that it names, and its
// rows. docs/formats.md lists the elements. Saving never changes the report.
#pragma once

#include "rf/engine/report/instance.h"
#include "runtime/storage/storage.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// A state of a report: the library or file from which it was loaded.
struct RFReportFileRecord {
    std::u16string name, library; // its entry, and the library that holds it
    // The stored definitions of reports that it names, and embedded objects.
    std::shared_ptr<const ShrStorage> definitions, objects;
    bool isAnsi = false;
};

// Saving (report_saver.cpp). False leaves the elements that were written; the caller drops the storage.
void rfKVRSaveDefinition(ShrStorage&, std::u16string_view source, RFInstance&);
void rfKVRSaveStorage(ShrStorage&, std::u16string_view source, RFInstance&); // the same, and marked as a storage's
bool rfKVRSaveOleObjects(ShrStorage&, RFInstance&);
bool rfKVRSaveNestedObjects(ShrStorage&, RFInstance&);
bool rfKVRSaveReportToStorage(ShrStorage&, RFInstance&, bool withStatus); // all of it, with the rows
bool rfKVRSaveReportFile(std::u16string_view file, RFInstance&);          // as a platform-independent file

// Loading (report_loader.cpp). Rows come in a step of their own. Null when there is no sound definition.
std::shared_ptr<const ShrStorage> rfKVROpenToLoad(std::u16string_view file); // many rows stay in the file until then
std::unique_ptr<RFInstance> rfKVRLoadDefinition(const RFExtensions&, const ShrStorage&, VmContext* host);
// With the name, the embedded objects and the definitions that it names.
std::unique_ptr<RFInstance> rfKVRLoadReport(const RFExtensions&, const ShrStorage&, VmContext* host);
// Lets the report look in this storage first for reports that it names.
void rfKVRTieToStorage(RFInstance&, const ShrStorage&);
std::unique_ptr<RFInstance> rfKVRLoadNestedObject(const RFInstance& parent, std::u16string_view name);
void rfKVRLoadOleObjects(RFInstance&, const ShrStorage&);

// Rows (report_rows.cpp). Functions that write rows remove all rows of an earlier save.
bool rfKVRWriteData(ShrStorage&, RFInstance&, bool withStatus); // all buffers, with their original values
bool rfKVRWritePrimaryRows(ShrStorage&, RFInstance&, bool withStatus);
void rfKVREmptyData(ShrStorage&);
bool rfKVRHasUnsavedRows(RFInstance&); // also in its nested reports
// The rows of the primary buffer, and these storages if the source has them. False changes nothing.
bool rfKVRCopyData(ShrStorage& target, const ShrStorage& source, std::initializer_list<std::u16string_view> storages);
// Removes the old rows first, unless the storage has no rows. Throws when a host destroyed the report.
bool rfKVRLoadData(const ShrStorage&, RFInstance&, bool withStatus);
// The same with their status, but for deleted rows that were never in the database. Those that another copy may have
// inserted stay.
bool rfKVRLoadState(const ShrStorage&, RFInstance&);
// The rows of a report file with the changes that nobody had saved when it was written.
bool rfKVRLoadUnsavedData(const ShrStorage&, RFInstance&);
// Replaces the rows by those that `read` loads. Afterwards they are filtered and sorted, unless `keepsOrder`, and
// shown.
bool rfKVRReplaceRows(RFInstance&, bool keepsOrder, const std::function<bool()>& read);
// The streams in which rfKVRWriteData says what the rows are.
std::vector<std::u16string_view> rfKVRDataStreamNames();

// The full state (full_state.cpp): the definition and all rows with their status, as one block for the host.
std::optional<std::string> rfGetFullState(RFInstance&);

enum class RFRestoredAs { failure = -1, sameLayout = 1, otherLayout = 2, newReport = 3 };
struct RFRestoredState {
    RFRestoredAs result = RFRestoredAs::failure;
    std::unique_ptr<RFInstance> instance; // not started yet
};
// With the same layout as the old report the new one takes over its view. The old one stays as it is.
RFRestoredState rfLoadFullState(const RFExtensions&, const RFInstance* old, std::string_view block, VmContext* host);
// For a server whose clients send their copies of its own report: another copy of that, with the rows of the block and
// what users may arrange. Nothing else of the block's definition is used. A failure when it has another table. Changes
// of rows that the server's report has not retrieved stay in the copy, and are not saved.
RFRestoredState rfTakeFullState(RFInstance& own, std::string_view block);

// The names of stored definitions.
inline constexpr size_t kStoredNameCharacters = 42;
std::u16string rfKVRStoredName(std::u16string_view element, int id); // "source_3"; "source" for -1
