/*
 * Gives hosts reference-counted storage and stream objects over trees of ShrStorage and ShrStream,
 * and moves content between these trees and storages made elsewhere. A host calls through a table
 * of functions, and each function that needs the content reaches it through own() and the
 * wrapper's shared element. Changes stay in memory until Commit on a root saves the tree to its
 * file. rfReadHostStorage and rfWriteHostStorage know our storages by the address of the table and
 * then work on the tree directly; for any other storage they go through its own functions.
 */
#include "rf/api/storage_objects.h"

#include "platform/files.h"
#include "rf/api/entry.h"
#include "rf/output/saveas/facade.h"
#include "rf/storage/report_file.h"
#include "runtime/storage/bytes.h"

#include <atomic>

namespace {

constexpr uint32_t kCreateMode = 0x1012, kReadMode = 0x10;
constexpr uint32_t kStorageType = 1, kStreamType = 2;
// The most bytes for one Read or Write call. Their counts have 32 bits, so longer content has to
// go in pieces anyway.
constexpr size_t kPieceSize = 1 << 20;

// Lets a unique_ptr give back a reference through the object's own table. The object may come from
// the host or have other holders, so it must not be deleted here.
struct Releaser {
    void operator()(auto* object) const { object->functions->Release(object); }
};
template <typename Object>
using Held = std::unique_ptr<Object, Releaser>;

// A host's view of one stream. Several views may share an element and so see the same bytes, but
// each has its own reading position.
struct Stream : RFStream {
    static constexpr uint8_t kId = 0x0C;
    explicit Stream(std::shared_ptr<ShrStream> element);

    // The first reference belongs to whoever receives the new object, so no AddRef is needed on
    // handing it out.
    std::atomic<uint32_t> references = 1;
    std::shared_ptr<ShrStream> element;
    size_t position = 0;
};

struct Storage : RFStorage {
    static constexpr uint8_t kId = 0x0B;
    explicit Storage(std::shared_ptr<ShrStorage> element, bool isFile = false);

    std::atomic<uint32_t> references = 1;
    std::shared_ptr<ShrStorage> element;
    bool isFile; // the root, whose name is the file's
    std::optional<CVTempFile> temporary;
};

// The cast is valid only for an object made here. For a storage of unknown origin, compare its
// table with kStorageFunctions first.
Stream& own(RFStream* stream) {
    return *static_cast<Stream*>(stream);
}
Storage& own(RFStorage* storage) {
    return *static_cast<Storage*>(storage);
}

// Keeps standard exceptions from crossing into the host. Each of them becomes RF_STG_NO_MEMORY,
// whatever its cause.
int32_t guarded(auto work) try { return work(); } catch (const std::exception&) {
    return RF_STG_NO_MEMORY;
}

// What streams and storages do alike

template <int32_t Result, typename... Parameters>
int32_t always(Parameters...) {
    // Fills table entries that have a fixed answer. The parameters are deduced from the type of
    // the entry, so one template fits every signature.
    return Result;
}

template <typename Object>
uint32_t addReference(Object* object) {
    return ++own(object).references;
}

template <typename Object>
uint32_t release(Object* object) {
    // The count is taken from the decrement itself and not read again, so of several threads that
    // release at once only one sees 0 and deletes.
    const uint32_t left = --own(object).references;
    if (left == 0)
        delete &own(object);
    return left;
}

// The ids of the interfaces differ in their first byte. It is 0 in the id that every object supports.
template <typename Object>
int32_t query(Object* object, const void* id, void** result) {
    constexpr uint8_t kRest[] = {0, 0, 0, 0, 0, 0, 0, 0xC0, 0, 0, 0, 0, 0, 0, 0x46};
    const auto* bytes = static_cast<const uint8_t*>(id);
    if (!id || !result)
        return RF_STG_INVALID_POINTER;
    // All 16 bytes must match: the first is 0 or our kId, the others equal kRest. A storage asked
    // for the stream id 0x0C therefore hands out null.
    const bool isOurs = (bytes[0] == 0 || bytes[0] == own(object).kId) && std::equal(kRest, std::end(kRest), bytes + 1);
    *result = isOurs ? object : nullptr;
    // A reference is added only when the id matched. The new count is not 0, so it does not
    // disturb the condition.
    return isOurs && addReference(object) ? 0 : RF_STG_NOT_IMPLEMENTED;
}

// Bit 0 of the flags leaves out the name, which spares the caller an allocation to free.
int32_t tell(RFStorageStat* stat, const RFStorageStat& facts, const std::u16string& name, uint32_t flags) {
    if (!stat)
        return RF_STG_INVALID_POINTER;
    *stat = facts;
    if (flags & 1)
        return 0;
    // The host becomes the owner of this memory. calloc fills it with zeros, so the extra unit
    // ends the string: "source" takes 7 units, of which copy fills 6.
    stat->name = static_cast<char16_t*>(std::calloc(name.size() + 1, sizeof(char16_t)));
    if (stat->name)
        name.copy(stat->name, name.size());
    return stat->name ? 0 : RF_STG_NO_MEMORY;
}

// Writing into streams and storages that may belong to the host

// Stops when the target accepts no more bytes.
size_t writeAll(RFStream& target, std::string_view bytes) {
    size_t total = 0;
    // `written` starts at 1 only to enter the loop. Content of 2.5 MiB goes out as 1, 1 and 0.5
    // MiB, and a short write continues from where the target stopped.
    for (uint32_t written = 1; total < bytes.size() && written > 0; total += written) {
        const auto count = uint32_t(std::min(bytes.size() - total, kPieceSize));
        // The count is reset before each call, so a target that reports success without a count
        // ends the loop instead of repeating the last one.
        if (written = 0; target.functions->Write(&target, bytes.data() + total, count, &written) != 0)
            break;
        // A target that claims more than it was offered must not push the total past the end of
        // the bytes.
        written = std::min(written, count);
    }
    return total;
}

// Copies the streams of a level first and then descends into its storages. The first failure ends
// the copy, and what was written until then stays in the target.
bool copyInto(RFStorage& target, const ShrStorage& source) {
    for (const auto& stream : source.streams()) {
        RFStream* made = nullptr;
        // Held gives the new stream back at the end of the condition, whether or not the writing
        // worked.
        if (target.functions->CreateStream(&target, stream->name.c_str(), kCreateMode, 0, 0, &made) != 0 || !made ||
            writeAll(*Held<RFStream>(made), stream->bytes) != stream->bytes.size())
            return false;
    }
    for (const auto& storage : source.storages()) {
        RFStorage* made = nullptr;
        if (target.functions->CreateStorage(&target, storage->name.c_str(), kCreateMode, 0, 0, &made) != 0 || !made ||
            !copyInto(*Held<RFStorage>(made), *storage))
            return false;
    }
    return true;
}

Held<RFStream> openIn(RFStorage& storage, std::u16string_view name) {
    RFStream* stream = nullptr;
    // A view need not end with a zero, but OpenStream takes a pointer to a string that does.
    const std::u16string ended(name);
    const bool isOpen = storage.functions->OpenStream(&storage, ended.c_str(), nullptr, kReadMode, 0, &stream) == 0;
    return Held<RFStream>(isOpen ? stream : nullptr);
}

bool readAll(RFStream& stream, std::string& bytes) {
    std::string piece(kPieceSize, '\0');
    // Only a read of 0 bytes is the end; a short piece is not. Negative results are failures,
    // while positive ones count as success, since a stream may use them to report its end.
    for (uint32_t read = 1; read > 0; bytes.append(piece, 0, read))
        if (read = 0; stream.functions->Read(&stream, piece.data(), kPieceSize, &read) < 0)
            return false;
    return true;
}

// Streams

int32_t read(RFStream* stream, void* bytes, uint32_t count, uint32_t* done) {
    if (!bytes)
        return RF_STG_INVALID_POINTER;
    Stream& self = own(stream);
    // At the end of the content 0 bytes are copied and the result is still 0, so the reader knows
    // the end by the count.
    const size_t copied = self.element->bytes.copy(static_cast<char*>(bytes), count, self.position);
    self.position += copied;
    if (done)
        *done = uint32_t(copied);
    return 0;
}

// Appends to the content and leaves the reading position alone. A null pointer is accepted only
// with a count of 0, and on failure `done` becomes 0.
int32_t write(RFStream* stream, const void* bytes, uint32_t count, uint32_t* done) {
    const int32_t result = !bytes && count > 0 ? RF_STG_INVALID_POINTER : guarded([&] {
        own(stream).element->bytes += std::string_view(static_cast<const char*>(bytes), count);
        return 0;
    });
    if (done)
        *done = result == 0 ? count : 0;
    return result;
}

int32_t copyStream(RFStream* stream, RFStream* target, uint64_t count, uint64_t* read, uint64_t* written) {
    return !target ? RF_STG_INVALID_POINTER : guarded([&]() -> int32_t {
        // A count beyond the end takes what there is: 100 asked of a stream of 40 bytes copies 40.
        const std::string bytes = own(stream).element->bytes.substr(0, count); // the target may be this stream
        const size_t taken = writeAll(*target, bytes);
        if (read)
            *read = bytes.size();
        if (written)
            *written = taken;
        // Both counts are filled in even when the target took less, so the host can see how far
        // the copy came.
        return taken == bytes.size() ? 0 : RF_STG_FAILED;
    });
}

// The entries made with `always` answer without looking at the stream.
constexpr RFStreamFunctions kStreamFunctions = {
    .QueryInterface = query,
    .AddRef = addReference,
    .Release = release,
    .Read = read,
    .Write = write,
    .Seek = always<RF_STG_NOT_IMPLEMENTED>,
    .SetSize = always<0>,
    .CopyTo = copyStream,
    .Commit = always<RF_STG_NOT_IMPLEMENTED>,
    .Revert = always<RF_STG_NOT_IMPLEMENTED>,
    .LockRegion = always<RF_STG_INVALID_FUNCTION>,
    .UnlockRegion = always<RF_STG_INVALID_FUNCTION>,
    .Stat =
        [](RFStream* stream, RFStorageStat* stat, uint32_t flags) {
            const ShrStream& element = *own(stream).element;
            return tell(stat, {.type = kStreamType, .size = element.bytes.size()}, element.name, flags);
        },
    .Clone = always<RF_STG_NOT_IMPLEMENTED>,
};

// Storages

// Hands out an object for the element that is found or made.
template <typename Object, typename Interface>
int32_t handOut(Interface** result, int32_t refusal, auto find) {
    // The host's pointer is checked and cleared before the refusal is looked at, so it is null
    // after every failure that follows.
    if (!result)
        return RF_STG_INVALID_POINTER;
    *result = nullptr;
    // `find` runs only without a refusal, so it may rely on a name that is not null.
    return refusal != 0 ? refusal : guarded([&]() -> int32_t {
        if (auto element = find())
            *result = new Object(std::move(element));
        return *result ? 0 : RF_STG_NOT_FOUND;
    });
}

// The rule for names depends on the form of the storage: only the compound form asks
// ShrIsCompoundName, the others take any name that is not null.
int32_t refusalOf(RFStorage* storage, const char16_t* name) {
    const bool fits = name && (own(storage).element->form != ShrStorageForm::compound || ShrIsCompoundName(name));
    return fits ? 0 : RF_STG_INVALID_NAME;
}

int32_t createStream(RFStorage* storage, const char16_t* name, uint32_t, uint32_t zero, uint32_t zeroToo,
                     RFStream** stream) {
    ShrStorage& parent = *own(storage).element;
    const int32_t refusal = !name || zero || zeroToo ? RF_STG_INVALID_PARAMETER : refusalOf(storage, name);
    // createStream gives the element itself, but the wrapper needs shared ownership, so the
    // element is looked up again by the name it was stored under.
    return handOut<Stream>(stream, refusal, [&] { return parent.findStream(parent.createStream(name).name); });
}

int32_t openStream(RFStorage* storage, const char16_t* name, void* none, uint32_t, uint32_t zero, RFStream** stream) {
    return handOut<Stream>(stream, !name || none || zero ? RF_STG_INVALID_PARAMETER : 0,
                           [&] { return own(storage).element->findStream(name); });
}

int32_t createStorage(RFStorage* storage, const char16_t* name, uint32_t, uint32_t, uint32_t, RFStorage** child) {
    ShrStorage& parent = *own(storage).element;
    return handOut<Storage>(child, refusalOf(storage, name),
                            [&] { return parent.findStorage(parent.createStorage(name).name); });
}

int32_t openStorage(RFStorage* storage, const char16_t* name, RFStorage* priority, uint32_t, void* excluded,
                    uint32_t zero, RFStorage** child) {
    // Opening with a priority storage or with exclusions is not offered and is refused instead of
    // being ignored.
    return handOut<Storage>(child, !name || priority || excluded || zero ? RF_STG_INVALID_PARAMETER : 0,
                            [&] { return own(storage).element->findStorage(name); });
}

int32_t copyStorage(RFStorage* storage, uint32_t idCount, const void* ids, void* excluded, RFStorage* target) {
    // Comes before the check of the parameters, so copying a storage to itself gives RF_STG_FAILED
    // whatever else was passed.
    if (target == storage)
        return RF_STG_FAILED;
    // Only whole storages are copied. A list of ids or excluded names is refused, so the host does
    // not get more than it asked for.
    return !target || idCount || ids || excluded ? RF_STG_INVALID_PARAMETER : guarded([&]() -> int32_t {
        ShrStorage snapshot; // the target may lie inside
        own(storage).element->copyTo(snapshot);
        return copyInto(*target, snapshot) ? 0 : RF_STG_FAILED;
    });
}

// Only a root has a file, so on a child this fails and writes nothing. The name of the root
// element is the path that is written.
int32_t commit(RFStorage* storage, uint32_t) {
    const Storage& self = own(storage);
    return guarded(
        [&] { return self.isFile && ShrSaveStorage(*self.element, self.element->name) ? 0 : RF_STG_FAILED; });
}

int32_t setClass(RFStorage* storage, const void* id) {
    // The id must have at least as many bytes as classId; no length is passed that could be
    // checked. A null id leaves the former one in place.
    auto& classId = own(storage).element->classId;
    if (id)
        std::memcpy(classId.data(), id, classId.size());
    return id ? 0 : RF_STG_INVALID_POINTER;
}

int32_t tellStorage(RFStorage* storage, RFStorageStat* stat, uint32_t flags) {
    const ShrStorage& element = *own(storage).element;
    RFStorageStat facts = {.type = kStorageType};
    std::ranges::copy(element.classId, facts.class_id);
    return tell(stat, facts, element.name, flags);
}

constexpr RFStorageFunctions kStorageFunctions = {
    .QueryInterface = query,
    .AddRef = addReference,
    .Release = release,
    .CreateStream = createStream,
    .OpenStream = openStream,
    .CreateStorage = createStorage,
    .OpenStorage = openStorage,
    .CopyTo = copyStorage,
    .MoveElementTo = always<RF_STG_NOT_IMPLEMENTED>,
    .Commit = commit,
    .Revert = always<RF_STG_NOT_IMPLEMENTED>,
    .EnumElements = always<RF_STG_NOT_IMPLEMENTED>,
    .DestroyElement = always<RF_STG_NOT_IMPLEMENTED>,
    .RenameElement = always<RF_STG_NOT_IMPLEMENTED>,
    .SetElementTimes = always<RF_STG_NOT_IMPLEMENTED>,
    .SetClass = setClass,
    .SetStateBits = always<0>,
    .Stat = tellStorage,
};

Stream::Stream(std::shared_ptr<ShrStream> element) : RFStream{&kStreamFunctions}, element(std::move(element)) {}

Storage::Storage(std::shared_ptr<ShrStorage> element, bool isFile)
    : RFStorage{&kStorageFunctions}, element(std::move(element)), isFile(isFile) {}

} // namespace

std::shared_ptr<const ShrStorage> rfReadHostStorage(RFStorage& storage) {
    // The tree is returned itself and not copied, so later changes through the host's storage show
    // in it.
    if (storage.functions == &kStorageFunctions)
        return own(&storage).element;
    const auto tree = std::make_shared<ShrStorage>();
    // Lets the foreign storage write into the tree as if it were any target. The wrapper goes when
    // this function ends, and `tree` keeps the content.
    const Held<RFStorage> copy(new Storage(tree));
    const auto copyTo = storage.functions->CopyTo;
    // Only RF_STG_NOT_IMPLEMENTED leads on to the reading by name below. Any other result is
    // final: 0 gives the tree, the rest give null.
    if (const int32_t result = copyTo ? copyTo(&storage, 0, nullptr, nullptr, copy.get()) : RF_STG_NOT_IMPLEMENTED;
        result != RF_STG_NOT_IMPLEMENTED)
        return result == 0 ? tree : nullptr;

    // Without CopyTo only streams whose names are known can be fetched. One that does not open is
    // passed over, but one that opens and cannot be read makes the whole storage unreadable.
    std::vector<std::u16string_view> names = rfKVRDataStreamNames();
    names.insert(names.end(), {u"FSInfo", u"source", u"object"});
    for (std::u16string_view name : names)
        if (const auto stream = openIn(storage, name); stream && !readAll(*stream, tree->createStream(name).bytes))
            return nullptr;
    return tree;
}

bool rfWriteHostStorage(RFStorage& storage, const std::function<bool(ShrStorage&)>& work) {
    if (storage.functions == &kStorageFunctions)
        return work(*own(&storage).element);
    ShrStorage old, changed;
    // Writing a stream creates a new object, so streams that the work has not changed still have their old address.
    for (std::u16string_view name : rfKVRDataStreamNames())
        if (openIn(storage, name))
            old.createStream(name);
    // Holds the streams themselves, not just addresses. A stream that the work replaces thus stays
    // allocated, and no new one can get its address and pass for unchanged.
    const std::vector untouched(old.streams().begin(), old.streams().end());
    if (!work(old))
        return false;
    // If A and B were there and the work rewrites B and adds C, only B and C are sent to the host.
    for (const auto& stream : old.streams())
        if (std::ranges::find(untouched, stream) == untouched.end())
            changed.createStream(stream->name, std::move(stream->bytes));
    for (const auto& child : old.storages())
        child->copyTo(changed.createStorage(child->name));
    return copyInto(storage, changed);
}

int32_t CVStgCreateDocfile(const char16_t* file, uint32_t, uint32_t, RFStorage** storage) {
    if (!storage)
        return rfRefuse(RF_STG_INVALID_POINTER, kNoPlace);
    *storage = nullptr;
    const auto create = [&]() -> int32_t {
        auto root = std::make_unique<Storage>(std::make_shared<ShrStorage>(), true);
        // Without a name the root gets a temporary file, which it holds as a member so that both
        // last equally long.
        root->element->name = file ? file : root->temporary.emplace().name();
        // Tries the file before the host gets a storage, so a path that cannot be written fails
        // here and not only at Commit. On failure the unique_ptr deletes the root.
        if (!CVOutputFile(root->element->name).isOpen())
            return RF_STG_FAILED;
        *storage = root.release();
        return 0;
    };
    return rfCaught<int32_t>([&] { return rfWriteFile(rfHostText(file), [&] { return guarded(create); }); });
}

int32_t CVStgOpenStorage(const char16_t* file, RFStorage*, uint32_t, void*, uint32_t, RFStorage** storage) {
    if (!storage)
        return rfRefuse(RF_STG_INVALID_POINTER, kNoPlace);
    *storage = nullptr;
    const auto open = [&]() -> int32_t {
        // A null name is treated like a file that cannot be opened. The root is marked as a file,
        // so Commit writes back to it.
        if (auto root = file ? ShrOpenStorage(file) : nullptr)
            *storage = new Storage(std::move(root), true);
        return *storage ? 0 : rfRefuse(RF_STG_FAILED, u"There is no such storage.");
    };
    return rfCaught<int32_t>([&] { return guarded(open); });
}
