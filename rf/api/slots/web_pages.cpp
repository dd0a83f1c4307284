// Slots: web pages.
#include "include/rowframe/web.h"
#include "rf/api/slots/adapters.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/host/host_text.h"
#include "rf/output/bands/render_driver.h"
#include "rf/output/html/html_pages.h"
#include "rf/output/web/web_args.h"

namespace RFSemanticFunctions {

int32_t SetHTMLAction(RFInstance* instance, RFText action, RFText context, int32_t* result) {
    return rfSlotCalls(instance, result, rfSetHTMLAction, action, context);
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

// Unpacks two bit sets into single options: bits 0 to 3 of `groups`, then bits 0 and 1 of
// `switches`; the last option is fixed at 1. With groups = 5 the first four options are 1, 0, 1,
// 0.
int32_t GenerateScriptFile(RFText file, int32_t groups, int32_t switches, int32_t* code) {
    const RFJSFileOptions options{
        groups & 1, groups >> 1 & 1, groups >> 2 & 1, groups >> 3 & 1, switches & 1, switches >> 1 & 1, 1};
    const int32_t result = rfGenJSFile(file, &options);
    // A missing name gives -1, success 0, INT32_MIN gives -2 and other negative results -3. The
    // return value tells only whether a name was given, so a failure to write shows in the code
    // alone.
    rfPut(code, !file ? -1 : result >= 0 ? 0 : result == INT32_MIN ? -2 : -3);
    return file != nullptr;
}

int32_t GenerateHTMLFragment(RFInstance* instance, void* column, char16_t** text) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        if (!text)
            return;
        *text = nullptr;
        // The text was set to null above, so a column without a fragment leaves null and not an
        // old pointer.
        if (const auto fragment = rfGenerateHTMLFragment(report, rfHostText(static_cast<RFText>(column))))
            *text = rfNewHostText(*fragment);
    });
}

// Sets the tree node that is selected in the web page, by the id of its band.
int32_t SetWebStateText(RFInstance* instance, RFText text) {
    return rfSlotDoes(instance,
                      [&](RFRowframe& report) { RFWebGenState::of(report.instance).selectedNode = rfHostText(text); });
}

int32_t IsGroupHeaderMarked(RFInstance* instance, int32_t row, int32_t level, int32_t* flag) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const auto number = rfNumberOfGroupHeader(*instance, RFWebGenState::of(*instance).firstRow, row, level);
        // A row and level without a group header give no number, and the flag then becomes false.
        rfPut(flag, number && report.instance.states.of<RFHostSettings>().markedGroupHeaders.contains(*number));
    });
}

} // namespace RFExternalFunctions
