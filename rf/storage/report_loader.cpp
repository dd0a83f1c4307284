#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/requests/report_answers.h"
#include "rf/engine/definition/short_writer.h"
#include "rf/storage/image/image.h"
#include "rf/storage/report_file.h"
#include "rf/storage/stored_parts.h"
#include "runtime/settings.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <algorithm>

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

struct StoredName {
    std::u16string name;
    int id;
};

std::vector<StoredName> storedNames(const RFReportFileRecord& record) {
    std::vector<StoredName> names;
    const auto directory = record.definitions ? record.definitions->findStream(u"rflookup") : nullptr;
    if (!directory)
        return names;
    ShrByteReader bytes(directory->bytes);
    for (auto count = bytes.read<uint32_t>(); count > 0; --count) {
        const std::string_view stored = bytes.take(kStoredNameCharacters * (record.isAnsi ? 1 : sizeof(char16_t)));
        const int id = bytes.read<uint16_t>();
        if (!bytes.isSound())
            break;
        names.push_back({textOf(stored, record.isAnsi), id});
    }
    return names;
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
    const std::vector<StoredName> names = record ? storedNames(*record) : std::vector<StoredName>();
    const auto stored = std::ranges::find_if(names, [&](const StoredName& each) {
        return ShrEqualsIgnoringCase(each.name, name.substr(0, kStoredNameCharacters - 1));
    });
    if (stored == names.end())
        return nullptr;
    auto child = loadDefinition(parent.extensions, *record->definitions, stored->id, record->isAnsi, parent.host);
    if (!child)
        return nullptr;
    child->states.of<RFReportFileRecord>(*record).name = name; // its own children stand in the same file
    if (record->objects)
        rfRunStoredParts(*child, &RFStoredPart::loadObjects, *child, *record->objects, stored->id);
    return child;
}

std::u16string rfKVRStoredSyntax(const RFRowframe& report) {
    std::u16string text;
    const auto* record = report.instance.states.find<RFReportFileRecord>();
    for (const auto& [name, id] : record ? storedNames(*record) : std::vector<StoredName>()) {
        const auto stored =
            loadDefinition(report.instance.extensions, *record->definitions, id, record->isAnsi, nullptr);
        text += text.empty() ? u"" : u"\r\n\r\n";
        text += name + u":\r\n\r\n" + (stored ? rfShortSyntaxOf(*stored->rowframe) : u"(damaged)\r\n");
    }
    return text;
}

std::span<const RFAttribute> rfReportFileAnswers() {
    static constexpr RFAttribute kAnswers[] = {answer<rfKVRStoredSyntax>(u"syntax.stored").unlisted()};
    return kAnswers;
}

void rfKVRLoadOleObjects(RFInstance& instance, const ShrStorage& storage) {
    if (const auto objects = storage.findStorage(u"olestg"))
        rfRunStoredParts(instance, &RFStoredPart::loadObjects, instance, *objects, -1);
}
