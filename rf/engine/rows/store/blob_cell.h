// What a row holds in a blob column. For all other code the item is null. It points to its cell, which moves with the
// row and ends with it.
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
    bool operator==(const RFKeptBytes&) const = default; // copies of one another; contents are not compared

private:
    struct Kept;
    std::shared_ptr<const Kept> m_kept;
};

struct RFBlobCell {
    RFKeptBytes content;
    RFKeptBytes picture;    // on which the ink is drawn
    bool isChanged = false; // since the last update
    // The content before the change, as the database has it; nothing when it is unknown.
    std::optional<RFKeptBytes> stored = {};
    // For a change that came from another copy: digests of the contents that the database may have, as that copy knows
    // them.
    std::vector<std::string> expected = {};
};

RFBlobCell* rfBlobCell(const RFItem& item); // null when it has none
RFBlobCell& rfMakeBlobCell(RFItem& item);   // the one that it has, or a new one
void rfFreeBlobCell(RFItem& item);

constexpr bool rfIsBlob(RFValueType type) {
    return type == RFValueType::blob || type == RFValueType::ink;
}
