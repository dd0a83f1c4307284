// Slots: the current item, what was clicked, and scrolling.
#include "platform/draw/pictures/picture.h"
#include "rf/api/slots/adapters.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/columns/column_requests.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/picture_files.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"

#include <bit>

namespace {

int setRowIndicator(RFInstance& instance, int32_t kind, bool namesPicture, CVPicture picture) {
    using Kind = RFRowIndicator::Kind;
    const bool isPicture =
        kind < int(Kind::none) || kind > int(Kind::hand) || (kind == int(Kind::none) && namesPicture);
    if (isPicture && !picture)
        return RF_FAILED;
    instance.view.rowIndicator = {.kind = isPicture ? Kind::picture : Kind(kind),
                                  .picture = isPicture ? std::make_shared<CVPicture>(std::move(picture)) : nullptr};
    instance.display->invalidateAll();
    return 1;
}

} // namespace

namespace RFSemanticFunctions {

int32_t GetRow(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, rfCurrentRow);
}

int32_t GetColumn(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, rfCurrentColumn);
}

int32_t GetColumnForWindow(RFWindow window, int32_t* result) {
    return GetColumn(rfControlReport(window), result);
}

int32_t GetColumnName(RFInstance* instance, const char16_t** name) {
    return rfSlotGives(instance, name,
                       [&](RFRowframe& report) { return std::bit_cast<RFText>(rfCurrentColumnForHost(report, true)); });
}

int32_t SetRow(RFInstance* instance, int32_t row, int32_t* result) {
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return rfSetCurrentRowCol(rfHandleOf(report.instance), row, 0); });
}

int32_t SetRowForWindow(RFWindow window, int32_t row, int32_t* result) {
    return SetRow(rfControlReport(window), row, result);
}

int32_t SetColumn(RFInstance* instance, int16_t column, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        return rfSetCurrentRowCol(rfHandleOf(report.instance), rfCurrentRow(report), column);
    });
}

int32_t SetColumnForWindow(RFWindow window, int16_t column, int32_t* result) {
    return SetColumn(rfControlReport(window), column, result);
}

int32_t GetCurrentText(RFInstance* instance, char16_t* buffer, int16_t capacity, int32_t* result) {
    return rfSlotCalls(instance, result, rfGetCurrentText, buffer, capacity);
}

int32_t SetCurrentText(RFInstance* instance, RFText text, int32_t* result) {
    return rfSlotCalls(instance, result, rfSetCurrentText, text);
}

int32_t AcceptText(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return rfAcceptText(report) ? 1 : RF_FAILED; });
}

int32_t GetClickedColumn(RFInstance* instance, int32_t* result) {
    return rfSlotSends(instance, result, 0, RFM_GETCLICKEDCOLUMN);
}

int32_t GetClickedRow(RFInstance* instance, int32_t* result) {
    return rfSlotSends(instance, result, 0, RFM_GETCLICKEDROW);
}

int32_t GetBandUnderMouse(RFWindow window, char16_t* buffer) {
    return window && (rfGetBandUnderMouse(window, buffer), true);
}

int32_t GetObjectUnderMouse(RFWindow window, char16_t* buffer) {
    return window && (rfGetObjectUnderMouse(window, buffer), true);
}

int32_t Scroll(RFInstance* instance, int32_t message, int32_t row, int32_t* result) {
    const bool scrolls = (message >= RFM_SCROLLTOROW && message <= RFM_SCROLLPRIORPAGE) || message == RFM_NAVIGATE1 ||
                         message == RFM_NAVIGATE3;
    if (!scrolls && rfLiveReport(instance))
        return 1;
    return rfSlotSends(instance, result, RF_FAILED, uint32_t(message), 0, row);
}

int32_t SetRowFocusIndicatorByName(RFInstance* instance, RFText pictureFile, int32_t kind, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        const std::u16string file = rfPictureFile(report.instance, report.ResolveResourceName(rfHostText(pictureFile)));
        return setRowIndicator(report.instance, kind, pictureFile && *pictureFile,
                               rfRendererOf(report.instance).pictures.find({file}));
    });
}

int32_t SetRowFocusIndicator(RFInstance* instance, const RFCanvas* picture, int32_t kind, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        return setRowIndicator(report.instance, kind, picture != nullptr, rfPictureOf(picture));
    });
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t GetCurrentTextLength(RFInstance* instance, int32_t* length) {
    return rfSlotMeasures(instance, length, rfGetCurrentTextLength);
}

int32_t ScrollCommand(RFInstance* instance) {
    return rfSlotSends(instance, nullptr, 0, RFM_NAVIGATE2);
}

int32_t GetEditorWindow(RFInstance* instance, RFWindow* editor) {
    return rfSlotGives(instance, editor, [&](RFRowframe& report) {
        return RFWindow(rfSendMessage(rfControlOf(report.instance), RFM_GETEDITORWINDOW, 0, 0));
    });
}

} // namespace RFExternalFunctions
