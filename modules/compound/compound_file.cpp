// A storage as an OLE compound file, through libgsf. Apart from the library, so that programs that never meet one do
// not pay for the dozen libraries that it brings.
#include "runtime/storage/compound_module.h"
#include "runtime/text/text.h"

#include <gsf/gsf.h>
#include <pthread.h>

namespace {

// libgsf registers each of its classes at the first use, which two threads may make at the same time: they all get
// ready before.
void registerClasses() {
    [[maybe_unused]] static const bool isDone = (gsf_init(), true);
}

struct Unref {
    void operator()(void* object) const { g_object_unref(object); }
};
template <typename Object>
using Held = std::unique_ptr<Object, Unref>;

thread_local bool isReading = false, isDamaged = false;

// What libgsf finds wrong with a file would land on the host's terminal. It then goes on without the streams that it
// cannot find, so we refuse the file. Some of it comes without a domain, like the host's own messages.
void listenToLibrary() {
    constexpr auto log = [](const char* domain, GLogLevelFlags level, const char* message, void*) {
        if (!isReading)
            g_log_default_handler(domain, level, message, nullptr);
        else if (level & (G_LOG_LEVEL_ERROR | G_LOG_LEVEL_CRITICAL | G_LOG_LEVEL_WARNING))
            isDamaged = true;
    };
    [[maybe_unused]] static const bool isHeard = [&] {
        for (const char* domain : {"", "libgsf", "libgsf:msole"})
            g_log_set_handler(domain, G_LOG_LEVEL_MASK, log, nullptr);
        return true;
    }();
    isReading = true;
}

bool writeElement(GsfOutfile* parent, const std::u16string& name, bool isStorage, auto fill) {
    if (!ShrIsCompoundName(name))
        return false;
    const Held<GsfOutput> element(gsf_outfile_new_child(parent, ShrToUtf8(name).c_str(), isStorage));
    if (!element)
        return false;
    const bool isFilled = fill(element.get());
    return gsf_output_close(element.get()) && isFilled;
}

bool writeStorage(const ShrStorage& storage, GsfOutput* output, int depth) {
    gsf_outfile_msole_set_class_id(GSF_OUTFILE_MSOLE(output), storage.classId.data());
    for (const auto& stream : storage.streams()) {
        const auto fill = [&](GsfOutput* element) {
            return gsf_output_write(element, stream->bytes.size(), reinterpret_cast<guint8*>(stream->bytes.data()));
        };
        // Here streams and storages share their names.
        if (storage.findStorage(stream->name) || !writeElement(GSF_OUTFILE(output), stream->name, false, fill))
            return false;
    }
    for (const auto& child : storage.storages()) {
        const auto fill = [&](GsfOutput* element) { return writeStorage(*child, element, depth + 1); };
        if (depth == ShrStorage::kDeepest || !writeElement(GSF_OUTFILE(output), child->name, true, fill))
            return false;
    }
    return true;
}

// Streams may claim the same sectors over and over: together they get no more room than the file has bytes.
bool readStorage(GsfInfile* input, ShrStorage& storage, int depth, size_t& room) {
    gsf_infile_msole_get_class_id(GSF_INFILE_MSOLE(input), storage.classId.data());
    for (int index = 0, count = gsf_infile_num_children(input); index < count; ++index) {
        const Held<GsfInput> element(gsf_infile_child_by_index(input, index));
        if (!element || !gsf_input_name(element.get()))
            return false;
        const std::u16string name = ShrFromUtf8(gsf_input_name(element.get()));
        if (GsfInfile* child = GSF_INFILE(element.get()); gsf_infile_num_children(child) >= 0) {
            if (depth == ShrStorage::kDeepest || !readStorage(child, storage.createStorage(name), depth + 1, room))
                return false;
            continue;
        }
        const auto size = size_t(gsf_input_size(element.get()));
        if (size > room)
            return false;
        room -= size;
        std::string& bytes = storage.createStream(name, std::string(size, '\0')).bytes;
        if (size > 0 && !gsf_input_read(element.get(), size, reinterpret_cast<guint8*>(bytes.data())))
            return false;
    }
    return true;
}

struct Reading {
    std::string_view image;
    std::shared_ptr<ShrStorage> root;
};

void* readImage(void* argument) {
    registerClasses();
    listenToLibrary();
    auto& [image, result] = *static_cast<Reading*>(argument);
    const auto* bytes = reinterpret_cast<const guint8*>(image.data());
    const Held<GsfInput> source(gsf_input_memory_new(bytes, gsf_off_t(image.size()), false));
    const Held<GsfInfile> input(gsf_infile_msole_new(source.get(), nullptr));
    try {
        auto root = std::make_shared<ShrStorage>(ShrStorageForm::compound);
        if (size_t room = image.size(); input && readStorage(input.get(), *root, 0, room) && !isDamaged)
            result = std::move(root);
    } catch (const std::bad_alloc&) {
        result = nullptr;
    }
    return nullptr;
}

} // namespace

bool WriteCompoundFile(const ShrStorage& root, std::string& image) {
    registerClasses();
    const Held<GsfOutput> sink(gsf_output_memory_new());
    const Held<GsfOutput> output(GSF_OUTPUT(gsf_outfile_msole_new(sink.get())));
    const bool isWritten = writeStorage(root, output.get(), 0);
    if (!gsf_output_close(output.get()) || !isWritten)
        return false;
    const guint8* bytes = gsf_output_memory_get_bytes(GSF_OUTPUT_MEMORY(sink.get()));
    image.assign(reinterpret_cast<const char*>(bytes), size_t(gsf_output_size(sink.get())));
    return true;
}

// libgsf goes one call deeper for every entry of the directory, so it gets a stack that grows with the file. Only
// what is used of that stack takes memory.
void ReadCompoundFile(std::string_view image, std::shared_ptr<ShrStorage>& root) {
    constexpr size_t kLeastStack = 1 << 20, kStackPerByte = 4;
    Reading reading = {image};
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, kLeastStack + image.size() * kStackPerByte);
    if (pthread_t thread; pthread_create(&thread, &attributes, readImage, &reading) == 0)
        pthread_join(thread, nullptr);
    pthread_attr_destroy(&attributes);
    root = std::move(reading.root);
}
