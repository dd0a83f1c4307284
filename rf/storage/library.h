// Reports by name. A library is a platform-independent storage with one stream for each entry, or, for reading, a
// folder: NAME.srf is its entry then. Names of entries ignore case.
#pragma once

#include "rf/engine/report/instance.h"
#include "runtime/storage/storage.h"

#include <memory>
#include <span>
#include <string>

// From the first library that holds the name. Null when none does, or when that entry is damaged.
std::unique_ptr<RFInstance> rfLibraryLoadReport(const RFExtensions&, std::span<const std::u16string> libraries,
                                                std::u16string_view entry, VmContext* host);

// Loads a report that another one names, from the parent's report file or else from its libraries. It inherits these
// libraries.
std::unique_ptr<RFInstance> rfLoadNamedReport(const RFInstance& parent, std::u16string_view name);
// "rowframe.syntax.named": the definitions of all named reports as texts.
std::span<const RFAttribute> rfLibraryAnswers();

// "NAME.bin" beside the entry that the report came from: the data of its embedded objects.
std::optional<std::string> rfLibraryReadCompanion(const RFInstance&);

// Beside the entries of a library, these storages hold the second since 1970 in which each was saved, and what hosts
// have written about it.
inline constexpr std::u16string_view kLibraryTimes = u"times", kLibraryComments = u"comments";

// An entry without an ending in its name has ".rfo".
std::u16string rfLibraryEntryName(std::u16string_view entry);
std::shared_ptr<ShrStream> rfLibraryFindEntry(const ShrStorage& library, std::u16string_view entry);

// For people who choose an entry; nothing when the file is no library. The names, separated by tabs; and a line for
// each with name, the time when it was saved, and its comment.
std::optional<std::u16string> rfLibraryEntryNames(std::u16string_view library);
std::optional<std::u16string> rfLibraryDirectory(std::u16string_view library);

// Writing (library_writer.cpp). False leaves an older file as it was.
// Keeps the other entries.
bool rfLibraryWriteEntry(RFInstance&, std::u16string_view library, std::u16string_view entry);
// A new library with only this entry.
bool rfLibraryWriteNew(RFInstance&, std::u16string_view library, std::u16string_view entry);
bool rfEntryFileWrite(RFInstance&, std::u16string_view file); // as a chain of blocks; makes its folder

struct RFWrittenEntry {
    int32_t length = 0; // of its image
    uint32_t time = 0;  // seconds since 1970
};
RFWrittenEntry rfLastWrittenEntry(); // the last entry written into an existing library
