// Exported functions: rows as files of other programs, and the report as a metafile.
#include "rf/api/entry.h"
#include "rf/output/import/named/named_import.h"
#include "rf/output/saveas/facade.h"
#include "rf/output/saveas/metafile_output.h"
#include "rf/output/saveas/shown_data.h"

#include <cstdlib>

int32_t rfSaveAs(RFWindow window, const char16_t* file, int32_t type, int32_t encoding) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        return rfSaveReportAs(report, RFSaveAsInfo::of(rfHostText(file), type, encoding));
    });
}

int32_t rfImportByName(RFWindow window, const char16_t* file, int32_t hasNames) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        return rfImportByName(report, std::u16string(rfHostText(file)), hasNames != 0);
    });
}

int64_t rfSaveAsAscii(RFWindow window, const char16_t* file, const char16_t* separator, const char16_t* quote,
                      const char16_t* lineEnd, int16_t keepsLineBreaks) {
    return rfWithWindow<int64_t>(window, RF_FAILED, [&](RFRowframe& report) {
        return rfSaveAsPlainText(report, rfHostText(file),
                                 {rfHostText(separator), rfHostText(quote), rfHostText(lineEnd), keepsLineBreaks != 0});
    });
}

int64_t RF_ImportDlgProc(RFWindow, uint32_t, int64_t, int64_t) {
    const RFExportedCall call;
    return 0;
}

// The picture and its metafile bytes share one allocation, with the bytes right behind the header.
// The third parameter is ignored. A report that gives no metafile and an allocation that fails
// both end in a null pointer.
RFMetafilePicture* rfMetaFile(RFWindow window, int32_t, int32_t width, int32_t height) {
    return rfWithWindow<RFMetafilePicture*>(window, nullptr, [&](RFRowframe& report) -> RFMetafilePicture* {
        constexpr int32_t kAnisotropic = 8;
        const std::optional<RFMetafile> file = rfBuildMetafile(report, RF_SAVE_WMF, {width, height});
        void* const block = file ? std::malloc(sizeof(RFMetafilePicture) + file->bytes.size()) : nullptr;
        if (!block)
            return nullptr;
        // The header's data pointer leads into the same block, so it must not be freed by itself.
        uint8_t* const bytes = static_cast<uint8_t*>(block) + sizeof(RFMetafilePicture);
        std::ranges::copy(file->bytes, bytes);
        const CVSize size = file->hundredthsOfMillimetre;
        // Adding 5 before the division by 10 rounds to the nearest unit: 1234 becomes 123 and 1235
        // becomes 124. The header is constructed last, in the room kept free at the start of the
        // block.
        return new (block) RFMetafilePicture{kAnisotropic, (size.width + 5) / 10, (size.height + 5) / 10, bytes,
                                             uint32_t(file->bytes.size())};
    });
}

// One call ends header and bytes together, because rfMetaFile takes them from malloc as one block.
// Null does nothing. The bytes must not be read afterwards.
void rfFreeMetaFile(RFMetafilePicture* picture) {
    std::free(picture);
}
