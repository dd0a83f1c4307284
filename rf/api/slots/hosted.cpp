// Slots: hosted controls and ink.
#include "include/rowframe/hosted.h"
#include "rf/api/slots/adapters.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/hosted/objects/ink_picture.h"
#include "runtime/storage/bytes.h"
#include "runtime/text/text.h"

namespace {

// The operation gets the ink picture and tells whether it did something.
template <typename Operation>
int32_t withInk(RFInstance* instance, const char16_t* name, int32_t row, int32_t lowestRow, int32_t* result,
                Operation operation) {
    if (const RFRowframe* report = rfLiveReport(instance); report && row > report->RowCount())
        return rfPut(result, RF_UNKNOWN), 0;
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) -> int {
        const RFGob* object = report.FindObjectByName(ShrLower(rfHostText(name)));
        if (!object || object->kind != RFObjectKind::inkPicture || row < lowestRow)
            return RF_UNKNOWN;
        return operation(static_cast<const RFInkPicGob&>(*object)) ? 1 : RF_FAILED;
    });
}

} // namespace

namespace RFSemanticFunctions {

int32_t ActivateBlobItem(RFInstance* instance, int32_t row, int16_t column, int16_t verb, int32_t* result) {
    return rfSlotCalls(instance, result, rfOleActivateItem, row, column, verb);
}

int32_t InkPictureReset(RFInstance* instance, RFText name, int32_t row, int32_t* result) {
    return withInk(instance, name, row, -1, result, [&](const RFInkPicGob& picture) {
        const RFRowPass pass(*instance->columns);
        bool hasCleared = false;
        for (int index = std::max(row - 1, 0), end = row > 0 ? row : instance->report->RowCount(); index < end;
             ++index) {
            const RFBlobCell* cell = rfBlobCellOf(*instance, picture, index);
            if (!cell || cell->content.isEmpty())
                continue;
            picture.change(*instance, index, {});
            hasCleared = true;
        }
        return hasCleared;
    });
}

int32_t InkPictureSave(RFInstance* instance, RFText name, int32_t row, RFText file, int32_t, int32_t, int32_t* result) {
    return withInk(instance, name, row, 1, result, [&](const RFInkPicGob& picture) {
        const std::optional<std::string> bytes = picture.bytesOf(*instance, row - 1);
        return bytes && !bytes->empty() && cvReplaceFile(rfHostText(file), std::as_bytes(std::span(*bytes)));
    });
}

int32_t InkPictureGetBlob(RFInstance* instance, RFText name, int32_t row, void** block, int32_t* result) {
    return withInk(instance, name, row, 1, result, [&](const RFInkPicGob& picture) {
        const std::optional<std::string> bytes = picture.bytesOf(*instance, row - 1);
        if (!bytes || bytes->empty() || !block)
            return false;
        std::string counted;
        ShrAppendAll(counted, uint32_t(bytes->size()), *bytes);
        return (*block = rfNewHostBlock(std::as_bytes(std::span(counted)))) != nullptr;
    });
}

int32_t InkPictureLoad(RFInstance* instance, RFText name, int32_t row, RFText file, int32_t, int32_t, int32_t* result) {
    return withInk(instance, name, row, 1, result, [&](const RFInkPicGob& picture) {
        const std::optional<std::string> bytes = cvReadFile(rfHostText(file));
        if (!bytes || bytes->empty() || !RFInk::read(*bytes))
            return false;
        picture.change(*instance, row - 1, *bytes);
        return true;
    });
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t OleGetControlInfo(RFWindow window, void** info) {
    rfPut(info, static_cast<void*>(rfOleGetControlInfo(window)));
    return rfReportOfHandle(window) != nullptr;
}

int32_t OleIPactivate(RFWindow window, int32_t code) {
    return rfOleIPactivate(window, code), 1;
}

int32_t OleDeactivate(RFWindow window, int32_t isRetry, void* windowToClose, int32_t* result) {
    rfPut(result, rfOleDeactivate(window, isRetry, RFWindow(reinterpret_cast<uintptr_t>(windowToClose))));
    return 1;
}

int32_t OleIPResize(RFWindow window) {
    return rfOleIPResize(window), 1;
}

} // namespace RFExternalFunctions
