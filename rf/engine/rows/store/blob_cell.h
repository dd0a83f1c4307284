// What a row holds in a blob column. To everybody else the item is null; the cell hangs on it, so it goes wherever the
// row goes and ends with it.
#pragma once

#include "platform/files.h"
#include "rf/engine/rows/store/row.h"

#include <vector>

// Bytes that never change: few lie in memory, many in a private temporary file that goes with their last copy.
class RFKeptBytes {
public:
    static constexpr size_t kMostInMemory = 10240;

    RFKeptBytes() = default;
    explicit RFKeptBytes(std::string_view bytes);

    bool isEmpty() const { return !m_kept; }
    std::optional<std::string> read() const;             // nothing when the file is gone or cut
    bool operator==(const RFKeptBytes&) const = default; // the very same

private:
    struct Kept;
    std::shared_ptr<const Kept> m_kept;
};

struct RFBlobCell {
    RFKeptBytes content;
    RFKeptBytes picture;                    // behind ink
    bool isChanged = false;                 // since the last update
    std::optional<RFKeptBytes> stored = {}; // before that, in the database; nothing when nobody knows
    // Where the change came from another copy: digests of what the database may have, as that knows it.
    std::vector<std::string> expected = {};
};

RFBlobCell* rfBlobCell(const RFItem& item); // null when it has none
RFBlobCell& rfMakeBlobCell(RFItem& item);   // the one that it has, or a new one
void rfFreeBlobCell(RFItem& item);

constexpr bool rfIsBlob(RFValueType type) {
    return type == RFValueType::blob || type == RFValueType::ink;
}
