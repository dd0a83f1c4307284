/*
 * Keeps blob bytes behind a shared pointer, in memory or in a temporary file, and manages the cell
 * whose address a row item carries in its raw data bytes. A bitwise copy of an item points to the
 * same cell, so only one of them may be freed.
 */
#include "rf/engine/rows/store/blob_cell.h"

#include <fstream>

struct RFKeptBytes::Kept {
    size_t size = 0;
    std::string bytes;
    std::optional<CVTempFile> file;
};

// When there is no room for a file, the bytes stay in memory.
RFKeptBytes::RFKeptBytes(std::string_view bytes) {
    if (bytes.empty())
        return;
    const auto kept = std::make_shared<Kept>();
    kept->size = bytes.size();
    if (bytes.size() > kMostInMemory) {
        std::fstream file(kept->file.emplace().path(), std::ios::binary | std::ios::in | std::ios::out);
        file.write(bytes.data(), std::streamsize(bytes.size()));
        // Closing flushes the stream, so a failed write may show only now; the file is then
        // dropped and the bytes stay in memory.
        file.close();
        if (!file)
            kept->file.reset();
    }
    if (!kept->file)
        kept->bytes = bytes;
    m_kept = kept;
}

std::optional<std::string> RFKeptBytes::read() const {
    if (!m_kept || !m_kept->file)
        return m_kept ? m_kept->bytes : std::string();
    std::optional<std::string> bytes = cvReadFile(m_kept->file->name());
    return bytes && bytes->size() == m_kept->size ? std::move(bytes) : std::nullopt;
}

RFBlobCell* rfBlobCell(const RFItem& item) {
    RFBlobCell* cell;
    std::memcpy(&cell, item.data, sizeof(cell));
    return cell;
}

RFBlobCell& rfMakeBlobCell(RFItem& item) {
    RFBlobCell* cell = rfBlobCell(item);
    if (!cell) {
        cell = new RFBlobCell;
        std::memcpy(item.data, &cell, sizeof(cell));
    }
    return *cell;
}

void rfFreeBlobCell(RFItem& item) {
    delete rfBlobCell(item);
    // Overwrites the dangling pointer, which a later free would delete again.
    item = RFItem();
}
