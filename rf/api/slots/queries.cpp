// Slots: query mode and its criteria, and the dialog for expressions.
#include "rf/api/slots/adapters.h"
#include "rf/control/dialogs/criteria_grid.h"
#include "rf/engine/query/query_mode.h"
#include "runtime/value/number_text.h"

namespace {

RFCriteriaGridFont fontOf(const RFDescFontRecord* record) {
    RFCriteriaGridFont font;
    if (!record)
        return font;
    const auto take = [](RFText text, int& number) { number = text ? int(rfReadLeadingInteger(text)) : number; };
    take(record->height, font.height);
    take(record->italic, font.italic);
    take(record->underline, font.underline);
    take(record->charset, font.charset);
    take(record->pitch, font.pitch);
    take(record->family, font.family);
    if (record->face)
        font.face = record->face;
    return font;
}

} // namespace

namespace RFExternalFunctions {

int32_t SyntaxFromColumns(RFInstance* instance, RFText select, const RFDescFontRecord* font, char16_t** syntax) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const auto text = select ? rfCriteriaGridSyntax(report.instance, {select}, fontOf(font)) : std::nullopt;
        rfPutOwn(syntax, text ? rfNewHostText(*text) : nullptr);
    });
}

int32_t CopyColumnDbNames(RFInstance* instance, RFInstance* grid) {
    return rfLiveReport(grid) && grid != instance && rfSlotDoes(instance, [&](RFRowframe& report) {
               grid->report->InitRuntime();
               rfCriteriaGridSetup(report.instance, *grid);
           });
}

int32_t IsQueryMode(RFInstance* instance, int32_t* flag) {
    return rfSlotGives(instance, flag, [&](RFRowframe& report) { return report.instance.isQueryMode; });
}

// Rows of criteria count from 0 in these two.
int32_t AcceptCriteriaText(RFInstance* instance, int32_t row, int16_t column, RFText text, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe&) {
        return RFQueryMode::of(*instance).AcceptCriteriaText(std::u16string(rfHostText(text)), column, row);
    });
}

int32_t SetQueryCriteria(RFInstance* instance, int16_t column, int32_t row, RFText text, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe&) {
        return !RFQueryMode::of(*instance).SetCriteria(rfHostText(text), column, row);
    });
}

int32_t QueryModeCanChange(RFInstance* instance, int32_t* flag) {
    return rfSlotGives(instance, flag, [](RFRowframe& report) { return RFQueryMode::CanChange(report.instance); });
}

int32_t StoreQueryCriteriaData(RFInstance* target, RFInstance* source) {
    return rfLiveReport(source) && rfSlotDoes(target, [&](RFRowframe&) { rfCriteriaGridSaveData(*target, *source); });
}

// The host asks for the dialog explicitly, so it opens for a quiet report, too.
int32_t ModifyExpressionDialog(RFInstance* instance, RFWindow parent, int32_t, int16_t, char16_t** expression,
                               int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe&) -> int {
        if (!expression)
            return rfRefuse(RF_REFUSED, kNoPlace);
        const RFMessageTarget* owner = rfFindWindow(parent);
        const bool wasQuiet = std::exchange(instance->isQuiet, false);
        const auto text = rfExpressionDialog(*instance, {.text = std::u16string(rfHostText(*expression)),
                                                         .owner = owner ? owner->asParent() : CVParent()});
        instance->isQuiet = wasQuiet;
        if (text)
            *expression = rfNewHostText(*text);
        return text ? 0 : rfRefuse(RF_REFUSED, kNotConfirmed);
    });
}

} // namespace RFExternalFunctions
