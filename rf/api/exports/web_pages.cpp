// Exported functions: web pages.
#include "include/rowframe/web.h"
#include "platform/files.h"
#include "rf/api/entry.h"
#include "rf/engine/report/host/host_text.h"
#include "rf/output/html/html_pages.h"
#include "rf/output/saveas/facade.h"
#include "rf/output/web/posts/web_actions.h"
#include "rf/output/web/script/client_template.h"
#include "rf/output/xhtml/xhtml_pages.h"
#include "runtime/text/text.h"

namespace {

void give(void* place, std::optional<std::u16string_view> text) {
    if (place)
        *static_cast<char16_t**>(place) = text ? rfNewHostText(*text) : nullptr;
}

} // namespace

int64_t rfSetHTMLAction(RFWindow window, const char16_t* action, const char16_t* context) {
    return rfWithWindow<int64_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        return rfPerformWebAction(report, rfHostText(action), rfHostText(context));
    });
}

int64_t rfGenerateHTMLForm(RFWindow window, void* form, void* style, void* action, int32_t firstRow, int32_t lastRow,
                           int16_t firstColumn, int16_t lastColumn, int16_t) {
    return rfWithWindow<int64_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        give(form, {});
        give(style, {});
        const RFHTMLFormRequest request{std::u16string(rfHostText(static_cast<const char16_t*>(action))), firstRow,
                                        lastRow, firstColumn, lastColumn};
        if (!form)
            return rfRefuse(RF_UNKNOWN, kNoPlace);
        const std::optional<std::u16string> text = rfGenerateHTMLFormText(report, request);
        if (!text)
            return RF_UNKNOWN;
        give(form, *text);
        give(style, u"  "); // the style sheet is part of the form
        return 0;
    });
}

int64_t rfBuildXHTMLTemplate(RFWindow window, void* document, void* styleSheet) {
    return rfWithWindow<int64_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        give(document, {});
        give(styleSheet, {});
        if (!document)
            return rfRefuse(RF_UNKNOWN, kNoPlace);
        const std::optional<RFBuiltTemplate> built = rfBuildXHTMLTemplateText(report);
        if (!built)
            return RF_UNKNOWN;
        give(document, built->document);
        give(styleSheet, built->styleSheet);
        return 0;
    });
}

int32_t rfGenJSFile(const char16_t* name, const RFJSFileOptions* options) {
    constexpr auto kFailed = int32_t(0x80004005), kNoFile = INT32_MIN;
    if (rfHostText(name).empty() || !options)
        return rfRefuse(kFailed, options ? u"No file is named." : u"Nobody said what the file shall hold.");
    const auto write = [&] {
        std::vector<RFScriptFile> groups;
        const int32_t wanted[] = {options->common, options->date, options->number, options->string};
        for (size_t group = 0; group < std::size(wanted); ++group)
            if (wanted[group] == 1)
                groups.push_back(RFScriptFile(group));
        RFWebGenArgs switches;
        switches.clientEvents = options->client_events;
        switches.clientScriptable = options->client_scriptable;
        switches.scriptLevel4 = options->script_level_4;
        CVOutputFile file(name);
        if (!file.isOpen())
            return kNoFile;
        return file.write(ShrToUtf8(rfClientLibrary(groups, switches))) && file.commit() ? 0 : kFailed;
    };
    return rfCaught<int32_t>([&] { return rfWriteFile(name, write); });
}
