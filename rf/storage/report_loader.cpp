#include "rf/engine/definition/compiler.h"
#include "rf/storage/image/image.h"
#include "rf/storage/report_file.h"
#include "rf/storage/stored_parts.h"
#include "runtime/settings.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

namespace {

// Old files have texts of 8 bits.
bool isAnsiFile(const ShrStorage& storage) {
    constexpr int kFirstUnicodeInfo = 100, kFirstUnicodeImage = 1000;
    if (const auto info = storage.findStream(u"FSInfo")) {
        ShrByteReader bytes(info->bytes);
        bytes.read<uint16_t>();
        return bytes.read<uint16_t>() < kFirstUnicodeInfo;
    }
    const auto image = storage.findStream(u"object");
    return !image || rfImageVersion(image->bytes) < kFirstUnicodeImage;
}

std::u16string textOf(std::string_view bytes, bool isAnsi) {
    return ShrUpToZero(isAnsi ? ShrMultiByteToWide(bytes, ShrProfileGetInt(u"cv", u"ANSIKVRCodePage"))
                              : ShrTextOf(bytes));
}

std::unique_ptr<RFInstance> loadDefinition(const RFExtensions& extensions, const ShrStorage& storage, int id,
                                           bool isAnsi, VmContext* host) {
    const auto image = storage.findStream(rfKVRStoredName(u"object", id));
    if (!image)
        return nullptr;
    if (image->bytes.starts_with("ZRF") && rfImageVersion(image->bytes) >= kImageVersion &&
        rfImageIsWhole(image->bytes))
        return rfImageLoadReport(extensions, image->bytes, host);
    const auto source = storage.findStream(rfKVRStoredName(u"source", id));
    std::u16string ignored;
    return source ? rfCompile(extensions, textOf(source->bytes, isAnsi), ignored, host) : nullptr;
}

std::optional<int> idOf(const RFReportFileRecord& record, std::u16string_view name) {
    const auto directory = record.definitions->findStream(u"rflookup");
    if (!directory)
        return std::nullopt;
    ShrByteReader bytes(directory->bytes);
    for (auto count = bytes.read<uint32_t>(); count > 0; --count) {
        const std::string_view stored = bytes.take(kStoredNameCharacters * (record.isAnsi ? 1 : sizeof(char16_t)));
        const int id = bytes.read<uint16_t>();
        if (!bytes.isSound())
            break;
        if (ShrEqualsIgnoringCase(textOf(stored, record.isAnsi), name.substr(0, kStoredNameCharacters - 1)))
            return id;
    }
    return std::nullopt;
}

} // namespace

std::shared_ptr<const ShrStorage> rfKVROpenToLoad(std::u16string_view file) {
    return ShrOpenStorage(file, rfKVRDataStreamNames());
}

std::unique_ptr<RFInstance> rfKVRLoadDefinition(const RFExtensions& extensions, const ShrStorage& storage,
                                                VmContext* host) {
    return loadDefinition(extensions, storage, -1, isAnsiFile(storage), host);
}

std::unique_ptr<RFInstance> rfKVRLoadReport(const RFExtensions& extensions, const ShrStorage& storage,
                                            VmContext* host) {
    constexpr size_t kNameOffset = 4, kNameSize = 126;
    auto instance = rfKVRLoadDefinition(extensions, storage, host);
    if (!instance)
        return nullptr;
    rfKVRTieToStorage(*instance, storage);
    RFReportFileRecord& record = instance->states.of<RFReportFileRecord>();
    if (const auto info = storage.findStream(u"FSInfo"); info && !record.isAnsi)
        record.name = textOf(info->bytes.substr(kNameOffset, kNameSize), false);
    rfKVRLoadOleObjects(*instance, storage);
    return instance;
}

void rfKVRTieToStorage(RFInstance& instance, const ShrStorage& storage) {
    RFReportFileRecord& record = instance.states.of<RFReportFileRecord>();
    record.definitions = storage.findStorage(u"rfstg");
    record.objects = storage.findStorage(u"olestg");
    record.isAnsi = isAnsiFile(storage);
}

std::unique_ptr<RFInstance> rfKVRLoadNestedObject(const RFInstance& parent, std::u16string_view name) {
    const auto* record = parent.states.find<RFReportFileRecord>();
    const auto id = record && record->definitions ? idOf(*record, name) : std::nullopt;
    auto child =
        id ? loadDefinition(parent.extensions, *record->definitions, *id, record->isAnsi, parent.host) : nullptr;
    if (!child)
        return nullptr;
    child->states.of<RFReportFileRecord>(*record).name = name; // its own children stand in the same file
    if (record->objects)
        rfRunStoredParts(*child, &RFStoredPart::loadObjects, *child, *record->objects, *id);
    return child;
}

void rfKVRLoadOleObjects(RFInstance& instance, const ShrStorage& storage) {
    if (const auto objects = storage.findStorage(u"olestg"))
        rfRunStoredParts(instance, &RFStoredPart::loadObjects, instance, *objects, -1);
}
