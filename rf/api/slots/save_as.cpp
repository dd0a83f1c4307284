// Slots: saving as files of other programs, and importing from them.
#include "rf/api/slots/adapters.h"
#include "rf/output/saveas/facade.h"
#include "rf/output/saveas/shown_data.h"

namespace RFSemanticFunctions {

// RF_RESOLVE_ONLY travels as a bit inside the encoding. It is looked for in positive numbers only,
// because a negative one such as -1 has its high bits set and would seem to carry it.
int32_t SaveAs(RFInstance* instance, int32_t type, RFText file, int32_t encoding, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        const bool resolvesOnly = encoding > 0 && (encoding & RF_RESOLVE_ONLY);
        // The flag is taken out first, so that the info holds a plain encoding.
        RFSaveAsInfo info =
            RFSaveAsInfo::of(rfHostText(file), type, resolvesOnly ? encoding & ~RF_RESOLVE_ONLY : encoding);
        // With the flag nothing is saved: the slot answers 1 when the info could be resolved,
        // otherwise RF_NOT_CHOSEN.
        if (resolvesOnly)
            return rfResolveSaveAs(report.instance, info) ? 1 : int(RF_NOT_CHOSEN);
        return rfSaveReportAs(report, std::move(info));
    });
}

// Unlike its neighbours this slot returns the result itself. Without a live report that is 0, with
// a report but no `block` it is RF_FAILED, and then no PDF is made.
int32_t SaveAsPDFBlob(RFInstance* instance, int32_t type, void*, void** block, int32_t* length) {
    RFSaveAsRequest request = {.type = type};
    int32_t result = 0;
    if (block)
        rfSlotAnswers(
            instance, &result, [&](RFRowframe& report) { return rfSaveAsPdfBlob(report, request); }, 0);
    // Both are put on every path, also after a failure, so the host does not go on with what its
    // variables held before.
    rfPut(block, request.blob);
    rfPut(length, request.blob_length);
    return block || !rfLiveReport(instance) ? result : RF_FAILED;
}

int32_t SaveAsAscii(RFInstance* instance, RFText file, RFText separator, RFText quote, RFText lineEnd,
                    int32_t keepsLineBreaks, int32_t encoding, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        return rfSaveAsPlainText(report, rfHostText(file),
                                 {rfHostText(separator), rfHostText(quote), rfHostText(lineEnd), keepsLineBreaks != 0,
                                  ShrEncoding(encoding)});
    });
}

int32_t SaveAsAsciiForward(RFInstance* instance, RFText file, RFText separator, RFText quote, RFText lineEnd,
                           int32_t keepsLineBreaks, int32_t* result) {
    return SaveAsAscii(instance, file, separator, quote, lineEnd, keepsLineBreaks, int(ShrEncoding::codePage), result);
}

// Resolves the type, name and encoding but saves nothing; the host saves in a second call. `type`
// and `encoding` are read as starting values, and a null one counts as 0.
int32_t SaveAsWithDialog(RFInstance* instance, int32_t* type, char16_t* file, int32_t* encoding, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) -> int {
        constexpr size_t kRoomForName = 260;
        RFSaveAsInfo info = RFSaveAsInfo::of({}, type ? *type : 0, encoding ? *encoding & ~RF_RESOLVE_ONLY : 0);
        if (!rfResolveSaveAs(report.instance, info))
            return RF_NOT_CHOSEN;
        // Checked before anything is written, so a name that is too long leaves the host's
        // variables as they were. With room for 260 characters and the ending null among them, 259
        // pass and 260 are refused.
        if (info.file.size() >= kRoomForName)
            return RF_FAILED;
        // Without room for the name the type and encoding are not handed back either; the answer
        // is still 1.
        if (file) {
            rfCopyEndedToHost(info.file, file, kRoomForName);
            rfPut(type, info.type());
            rfPut(encoding, int(info.encoding));
        }
        return 1;
    });
}

int32_t Import(RFInstance* instance, int32_t, void* request, int32_t* result) {
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return report.Import(static_cast<RFImportRequest*>(request)); });
}

int32_t ImportWithDialog(RFInstance* instance, int32_t, void* record, int32_t* result) {
    // A null record is treated like a missing report: the result is RF_NOT_AVAILABLE and the slot
    // gives 0, before the lambda could touch the record.
    return rfSlotAnswers(record ? instance : nullptr, result, [&](RFRowframe& report) {
        auto* request = static_cast<RFImportRequest*>(record);
        // The sign is turned in the host's own record, not in a copy: flags of 5 go into Import as
        // -5.
        request->flags = int16_t(-request->flags);
        return report.Import(request);
    });
}

} // namespace RFSemanticFunctions
