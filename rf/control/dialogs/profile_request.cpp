/*
 * Loads the settings file afresh on every call, lets the kind choose an action, and writes the
 * collected text to the output file at the end. A failed action returns before that, so the output
 * file is then not touched. A save collects no text: its output holds only the byte order mark.
 */
#include "rf/control/dialogs/profile_request.h"

#include "include/rowframe/files.h"
#include "platform/files.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/items.h"
#include "rf/output/saveas/facade.h"
#include "runtime/settings.h"
#include "runtime/value/number_text.h"

int rfServeProfileRequest(RFRowframe& report, int kind) {
    enum { describe = 1, readItem, save };
    const ShrSettings profile = ShrSettings::load(ShrSettingsFolder() / "qmqarfi.ini");
    const auto text = [&](std::u16string_view section, std::u16string_view key) {
        return profile.find(section, key).value_or(u"");
    };
    // A missing key is read like an empty text.
    const auto number = [&](std::u16string_view section, std::u16string_view key) {
        return rfReadLeadingInteger(text(section, key));
    };

    std::u16string answer = u"\uFEFF";
    if (kind == describe) {
        if (text(u"Describe", u"Command").empty())
            return RF_UNKNOWN;
        answer += rfInstanceDescribe(report.instance, text(u"Describe", u"Command"));
    } else if (kind == readItem) {
        const RFItemPlace place{0, number(u"Item", u"Row"), number(u"Item", u"Column")};
        // Rows and columns count from 1, so 0 cannot name an item.
        if (place.row == 0 || place.column == 0)
            return RF_UNKNOWN;
        const RFItemAnswer<std::u16string> item = rfTableGetItemString(*report.instance.columns, place);
        if (!item.isDone())
            return int(item.result);
        answer += item.value;
    } else if (kind == save) {
        const std::u16string_view target = text(u"Save", u"Filename");
        // Limited before 1 is added, so the sum cannot overflow. The sign carries the headings,
        // which is why the type must not be 0: a Type of 4 becomes 5, or -5 with headings.
        const int type = std::clamp(number(u"Save", u"Type"), 0, int(INT16_MAX)) + 1; // tools count them from 0
        const int result =
            target.empty()
                ? RF_FAILED
                : rfSaveReportAs(report,
                                 RFSaveAsInfo::of(target, number(u"Save", u"Headings") ? -type : type, RF_UTF16LE));
        if (result < 0)
            return result;
    }
    const std::u16string_view file = text(u"Output", u"Filename");
    // A save that was done above stays done even when this fails.
    return !file.empty() && cvReplaceFile(file, std::as_bytes(std::span(answer))) ? 0 : RF_FAILED;
}
