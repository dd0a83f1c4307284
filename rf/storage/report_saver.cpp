#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/objects/nested/definition_rows.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/storage/image/image.h"
#include "rf/storage/report_file.h"
#include "rf/storage/stored_parts.h"
#include "runtime/text/text.h"

namespace {

// A definition that no image can hold gets an empty one of an older version: loaders then compile the text.
void writeDefinition(ShrStorage& storage, std::u16string_view source, RFInstance& compiled, int id) {
    constexpr int kOlderVersion = 2400;
    storage.createStream(rfKVRStoredName(u"source", id), std::string(ShrBytesOf(source)));
    storage.createStream(rfKVRStoredName(u"object", id),
                         rfImageSaveReport(compiled).value_or(rfImageHeader(kOlderVersion, 0)));
}

// The definition as it is now, without what a running report has added to it.
struct WrittenDefinition {
    explicit WrittenDefinition(const RFInstance& instance) {
        // Writing the text changes this setting, so it is restored: saving must not change the report.
        int32_t& usesPrintSettings = instance.report->output->pdfExport->usesPrintSettings;
        const int32_t before = usesPrintSettings;
        source = rfSyntaxOf(*instance.report);
        compiled = rfCopyDefinition(instance);
        usesPrintSettings = before;
    }
    std::u16string source;
    std::unique_ptr<RFInstance> compiled;
};

void writeName(ShrStorage& storage, const RFInstance& instance) {
    constexpr uint16_t kSize = 132, kVersion = 250;
    constexpr size_t kNameCharacters = 64;
    const auto* record = instance.states.find<RFReportFileRecord>();
    std::string& bytes = storage.createStream(u"FSInfo").bytes;
    ShrAppend(bytes, kSize);
    ShrAppend(bytes, kVersion);
    ShrAppendField(bytes, record ? record->name : u"", kNameCharacters);
}

// Stores every definition that a report names once, however deep it stands.
class ChildSaver {
public:
    ChildSaver(ShrStorage& definitions, ShrStorage& objects) : m_definitions(definitions), m_objects(objects) {}

    void saveChildrenOf(RFInstance& instance) {
        const RFStoredPart::ChildVisitor save = [&](std::u16string_view name, RFInstance& child) {
            if (!name.empty())
                m_isSound &= saveOnce(name, child);
            saveChildrenOf(child);
        };
        rfRunStoredParts(instance, &RFStoredPart::forEachChild, instance, save);
    }

    bool finish() {
        std::string& directory = m_definitions.createStream(u"rflookup").bytes;
        if (!m_names.empty())
            ShrAppend(directory, uint32_t(m_names.size()));
        for (size_t index = 0; index < m_names.size(); ++index) {
            ShrAppendField(directory, m_names[index], kStoredNameCharacters);
            ShrAppend(directory, uint16_t(index + 1));
        }
        return m_isSound;
    }

private:
    // Names are cut in the storage's directory. Saving fails when two names would become the same.
    bool saveOnce(std::u16string_view name, RFInstance& child) {
        constexpr size_t kKept = kStoredNameCharacters - 1;
        for (std::u16string_view known : m_names)
            if (ShrEqualsIgnoringCase(known.substr(0, kKept), name.substr(0, kKept)))
                return ShrEqualsIgnoringCase(known, name);
        WrittenDefinition written(child);
        if (!written.compiled)
            return false;
        if (const RFDefinitionRows rows(child); rows.count() > 0 && !rfDesignCopyOf(child)) {
            rows.copyTo(*written.compiled);
            written.source += rfSyntaxDataOf(*written.compiled->report);
        }
        m_names.emplace_back(name);
        const int id = int(m_names.size());
        writeDefinition(m_definitions, written.source, *written.compiled, id);
        return rfRunStoredParts(child, &RFStoredPart::saveObjects, child, m_objects, id);
    }

    ShrStorage& m_definitions;
    ShrStorage& m_objects;
    std::vector<std::u16string> m_names; // the id of the first is 1
    bool m_isSound = true;
};

} // namespace

std::u16string rfKVRStoredName(std::u16string_view element, int id) {
    return std::u16string(element) + (id < 0 ? u"" : u"_" + ShrIntegerText(id));
}

void rfKVRSaveDefinition(ShrStorage& storage, std::u16string_view source, RFInstance& instance) {
    storage.createStorage(u"olestg");
    writeDefinition(storage, source, instance, -1);
}

void rfKVRSaveStorage(ShrStorage& storage, std::u16string_view source, RFInstance& instance) {
    rfKVRSaveDefinition(storage, source, instance);
    storage.createStream(u"RSM");
}

bool rfKVRSaveOleObjects(ShrStorage& storage, RFInstance& instance) {
    const auto objects = storage.findStorage(u"olestg");
    return objects && rfRunStoredParts(instance, &RFStoredPart::saveObjects, instance, *objects, -1);
}

bool rfKVRSaveNestedObjects(ShrStorage& storage, RFInstance& instance) {
    const auto objects = storage.findStorage(u"olestg");
    if (!objects)
        return false;
    ChildSaver saver(storage.createStorage(u"rfstg"), *objects);
    saver.saveChildrenOf(instance);
    return saver.finish();
}

bool rfKVRSaveReportToStorage(ShrStorage& storage, RFInstance& instance, bool withStatus) {
    const WrittenDefinition written(instance);
    if (!written.compiled)
        return false;
    writeName(storage, instance);
    rfKVRSaveStorage(storage, written.source, *written.compiled);
    const bool hasObjects = rfKVRSaveOleObjects(storage, instance);
    const bool hasChildren = rfKVRSaveNestedObjects(storage, instance);
    return rfKVRWriteData(storage, instance, withStatus) && hasObjects && hasChildren;
}

// The root has no name of its own, so that equal reports give equal files wherever they lie.
bool rfKVRSaveReportFile(std::u16string_view file, RFInstance& instance) {
    ShrStorage storage(ShrStorageForm::portable, u"Temp");
    storage.takesProducers = true;
    if (!rfKVRSaveReportToStorage(storage, instance, false))
        return false;
    const RFDataRows dataRows(instance); // the rows are read only when the storage is saved
    return ShrSaveStorage(storage, file);
}
