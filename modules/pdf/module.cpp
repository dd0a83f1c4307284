// The entry points that the engine looks up by name. Every instance is one document, known by a number from 1 on.
#include "modules/pdf/document.h"

#include <map>
#include <mutex>

namespace {

struct Documents {
    std::mutex mutex;
    std::map<int, std::shared_ptr<pdf::Document>> byId;
    int lastId = 0;
};

Documents& documents() {
    static Documents theDocuments;
    return theDocuments;
}

int add() {
    std::lock_guard lock(documents().mutex);
    documents().byId[++documents().lastId] = std::make_shared<pdf::Document>();
    return documents().lastId;
}

std::shared_ptr<pdf::Document> find(int id) {
    std::lock_guard lock(documents().mutex);
    const auto found = documents().byId.find(id);
    return found == documents().byId.end() ? nullptr : found->second;
}

} // namespace

#pragma GCC visibility push(default)
extern "C" {

void CreateInstance(int* id) {
    *id = add();
}

void Release(int id) {
    std::lock_guard lock(documents().mutex);
    documents().byId.erase(id);
}

int SetPDFProperty(int id, const char16_t* name, const char16_t* value) {
    const auto document = find(id);
    return document && document->setProperty(name, value);
}

// The pages arrive as recordings, each with its own size and resolution, and with fonts: the other arguments, and the
// file for a page picture, are for writers that need them.
int EmfFile_SetParamEx(int* id, const char16_t*, const char16_t* file, int, int, int, int) {
    if (!find(*id))
        *id = add();
    find(*id)->setFile(file);
    return 1;
}

int EmfFile_SavePageEx(int id, CVRecording* page, void*) {
    const auto document = find(id);
    return document && page && document->addPage(std::move(*page));
}

// Writes the document under its name. Whoever releases it before leaves nothing behind.
int Finish(int id) {
    const auto document = find(id);
    return document && document->finish();
}

const std::byte* GetData(int* length, int id, const char16_t* name) {
    *length = 0;
    const auto document = find(id);
    if (!document || std::u16string_view(name) != u"getpdfbuffer" || !document->finish())
        return nullptr;
    *length = int(document->bytes().size());
    return document->bytes().data();
}

void GetError(int id, char16_t* buffer, int capacity) {
    const auto document = find(id);
    if (!document || capacity < 1)
        return;
    const std::size_t length = document->error().copy(buffer, std::size_t(capacity - 1));
    buffer[length] = u'\0';
}
}
#pragma GCC visibility pop
