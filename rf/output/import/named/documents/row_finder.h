// Which elements of a document are the rows of a table: those that fill most of its columns, whatever lies inside or
// beside them.
#pragma once

#include "rf/output/import/named/documents/file_paths.h"
#include "rf/output/import/named/named_rows.h"

struct RFRowPaths : RFFieldNames {
    explicit RFRowPaths(size_t pathCount = 0) : fields(pathCount, RFFilePath::kNone), isOfEntry(pathCount) {}

    uint32_t row = RFFilePath::kNone;
    std::vector<uint32_t> fields; // by path: its number among the names
    // A bank's entry has one payment, several or none. Its amount is that of the only one.
    uint32_t entry = RFFilePath::kNone;
    std::vector<bool> isOfEntry; // by path: the amount, which is read under the name that the payments have for it
};

// Thrown when two records fit alike.
struct RFSeveralLists : RFUnreadableFile {
    using RFUnreadableFile::RFUnreadableFile;
};
RFRowPaths rfFindRows(const RFFilePaths& paths, const RFNamedRows::Columns& columns);
