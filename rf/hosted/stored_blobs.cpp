/*
 * Writes the blob cells and embedded objects of a report into a report file and reads them back.
 * Cells go one after another into a single byte stream, each as its content and, for ink pictures
 * only, the picture after it, so loading has to take them in the order in which saving appended
 * them. Embedded objects get a stream each in the storage instead, found again by its name.
 */
#include "rf/hosted/stored_blobs.h"

#include "rf/engine/rows/operations/row_changes.h"
#include "rf/hosted/objects/ole.h"
#include "runtime/text/text.h"

namespace {

// Stands in the place of the length for an item without bytes. No block follows it.
constexpr int32_t kNoValue = -1;

// Writes the length of the item, and then a block that begins with its own length.
bool append(std::string& stream, const RFKeptBytes& kept) {
    const std::optional<std::string> bytes = kept.read();
    // The outer length counts the four bytes of the inner one too and is stored as an int32_t,
    // hence the limit.
    if (!bytes || bytes->size() > INT32_MAX - 4)
        return false;
    // Five bytes become the lengths 9 and 5 and then the bytes themselves.
    if (bytes->empty())
        ShrAppend(stream, kNoValue);
    else
        ShrAppendAll(stream, int32_t(bytes->size() + 4), uint32_t(bytes->size()), *bytes);
    return true;
}

std::optional<RFKeptBytes> take(ShrByteReader& stream) {
    const auto length = stream.read<int32_t>();
    if (length == kNoValue)
        return RFKeptBytes();
    // The inner length is read from within the block, so it is checked against the outer one.
    ShrByteReader block(stream.take(uint32_t(length)));
    const std::string_view bytes = block.take(block.read<uint32_t>());
    return block.isSound() ? std::optional(RFKeptBytes(bytes)) : std::nullopt;
}

// Index 3 gives "ole_3" with the id -1, and "ole_3_7" with the id 7.
std::u16string streamOf(const RFOleGob& object, int id) {
    return u"ole_" + ShrIntegerText(object.binaryIndex) + (id == -1 ? u"" : u"_" + ShrIntegerText(id));
}

} // namespace

RFCellOutcome rfKVRSaveBlobCell(const RFStoredCell& stored, std::string& stream) {
    const RFGob* object = rfBlobObjectOf(*stored.instance.report, stored.column);
    if (!object)
        return RFCellOutcome::notMine;
    // A cell that has no blob yet is written as an empty one, since loading expects an item for
    // each cell of such a column.
    const RFBlobCell* found = rfBlobCell(stored.buffer.row(stored.row).item(stored.column));
    const RFBlobCell cell = found ? *found : RFBlobCell();
    const bool isWhole =
        append(stream, cell.content) && (object->kind != RFObjectKind::inkPicture || append(stream, cell.picture));
    return isWhole ? RFCellOutcome::done : RFCellOutcome::failed;
}

// Report files do not store which blobs of a changed row were changed, so that an update writes all of them.
RFCellOutcome rfKVRLoadBlobCell(const RFStoredCell& stored, ShrByteReader& stream) {
    const RFGob* object = rfBlobObjectOf(*stored.instance.report, stored.column);
    if (!object)
        return RFCellOutcome::notMine;
    const std::optional<RFKeptBytes> content = take(stream);
    // Other kinds get an empty picture rather than none, so that the check below fails only for a
    // damaged item.
    const std::optional<RFKeptBytes> picture = object->kind == RFObjectKind::inkPicture ? take(stream) : RFKeptBytes();
    if (!content || !picture)
        return RFCellOutcome::failed;
    RFRow& row = stored.buffer.row(stored.row);
    if (!content->isEmpty() || !picture->isEmpty())
        rfMakeBlobCell(row.item(stored.column)) = {*content, *picture, row.isModified() && !content->isEmpty()};
    return RFCellOutcome::done;
}

bool rfKVRSaveEmbeddedObjects(RFInstance& instance, ShrStorage& storage, int id) {
    for (RFOleGob* object : rfOleObjects(*instance.report)) {
        object->takeDataOfLibrary(instance);
        if (!object->dataBlock.empty())
            storage.createStream(streamOf(*object, id), object->dataBlock);
    }
    return true;
}

void rfKVRLoadEmbeddedObjects(RFInstance& instance, const ShrStorage& storage, int id) {
    const RFRowPass pass(*instance.columns);
    for (RFOleGob* object : rfOleObjects(*instance.report)) {
        const std::shared_ptr<ShrStream> stream =
            object->binaryIndex != 0 ? storage.findStream(streamOf(*object, id)) : nullptr;
        // Without a stream the block is empty, no length can be read from it, and the object is
        // skipped.
        ShrByteReader block(stream ? stream->bytes : std::string_view());
        const std::string_view bytes = block.take(block.read<uint32_t>());
        if (!block.isSound())
            continue;
        object->setData(bytes);
        object->releaseControl(instance);
    }
}
