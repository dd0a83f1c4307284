// Exported functions: reports come and go, answer questions and are changed.
#include "include/rowframe/call.h"
#include "platform/dialogs/user.h"
#include "rf/api/assembly.h"
#include "rf/api/design/dependent_groups.h"
#include "rf/api/entry.h"
#include "rf/engine/definition/bands/band.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "runtime/log.h"
#include "runtime/text/text.h"
#include "vm/context.h"

#include <algorithm>
#include <span>

static constexpr size_t kErrorLength = 255;

// For hosts that do not ask for the error: it is shown to the user, or else logged.
static void showCompileError(const std::u16string& message, const VmHost& host) {
    if (host && host->isQuiet)
        return;
    const std::u16string title = rfLoadMessage(RFMessage::compileErrorTitle);
    if (!cvShowMessageBox(title, message))
        ShrLog(ShrLogSeverity::error, title + u": " + message);
}

// The host gets an error with the place in the definition. The log also has the cause.
static void logFailure(const ShrReasonScope& call, const std::u16string& error) {
    call.fail(error);
    if (ShrFailure() != error)
        ShrLog(ShrLogSeverity::error, ShrFailure());
}

RFInstance* rfCompile(const char16_t* definition, char16_t* error, void* host) {
    const RFExportedCall call;
    std::u16string message;
    RFInstance* instance = nullptr;
    try {
        instance = rfCompile(rfHostText(definition), message, static_cast<VmContext*>(host)).release();
        if (host)
            rfCollectDependentGroups(instance);
    } catch (const std::exception&) {
        message = rfReasonOfException();
    }
    if (!instance && message.empty())
        message = u"The definition is empty.";
    if (!instance)
        logFailure(call, message);
    if (error && !instance)
        rfCopyEndedToHost(message, error, kErrorLength);
    else if (!instance)
        rfCaught<int32_t>([&] { return showCompileError(message, static_cast<VmContext*>(host)), 0; });
    return instance;
}

RFInstance* rfCompile2(const char16_t* definition, const RFCall* call) {
    return rfCompile(definition, nullptr, call ? call->context : nullptr);
}

int32_t rfFree(RFInstance* instance) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    return rfWithReport<int32_t>(instance, 0, [](RFRowframe& report) {
        rfDestroyReport(report.instance);
        return 1;
    });
}

RFInstance* rfGetProgram(RFWindow window) {
    const RFExportedCall call;
    RFInstance* const instance = rfPeekAtReport(window);
    if (!instance)
        rfNoteNoReport();
    return instance;
}

char16_t* rfDescribe(RFWindow window, const char16_t* request) {
    return rfWithWindow<char16_t*>(window, nullptr, [&](RFRowframe& report) {
        const ShrReasonScope call;
        const RFDescribeResult result = rfInstanceDescribeEx(report.instance, rfHostText(request));
        if (!result.isAnswered)
            call.fail(u"Requests are written like title.text, or evaluate(\"amount * 2\", 1) with a row.");
        else if (result.text.empty() && !call.reason({}).empty()) // a web page could not be generated
            call.fail({});
        return rfNewHostText(result.text);
    });
}

char16_t* rfModify(RFWindow window, const char16_t* request) {
    return rfWithWindow<char16_t*>(window, nullptr, [&](RFRowframe& report) -> char16_t* {
        const ShrReasonScope call;
        const auto error = rfInstanceModify(report.instance, rfHostText(request));
        if (!error)
            return nullptr;
        logFailure(call, *error);
        return rfNewHostText(*error);
    });
}

int16_t rfSetPropertyText(RFInstance* instance, const char16_t* property, const char16_t* text) {
    return rfWithReport<int16_t>(instance, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        const std::u16string_view name = rfHostText(property);
        if (name.empty() || name.find_first_of(u"= \t\r\n\"'~") != name.npos) // a request of several parts
            return rfRefuse(RF_FAILED, u"A property is named like title.text.");
        const std::u16string value = rfSyntaxEscapeText(rfSyntaxPlainText(rfHostText(text)));
        return rfInstanceModify(report.instance, std::u16string(name) + u"=\"" + value + u'"') ? RF_FAILED : 0;
    });
}

void rfStgFree(RFWindow, char16_t* text) {
    delete[] text;
}

int16_t rfFreeBlob(RFWindow window, void* block) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe&) {
        rfStgFree(window, static_cast<char16_t*>(block));
        return 0;
    });
}

void DS_Destroy(RFInstance* instance) {
    rfFree(instance);
}

int16_t RF_User_Prompts_Are_NOT_Allowed(RFInstance* instance) {
    return rfWithReport<int16_t>(
        instance, 0, [](RFRowframe& report) { return report.instance.isQuiet || report.instance.isDataStore; });
}

const char16_t* rfGetMessageText(RFWindow window) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    return rfWithWindow<const char16_t*>(window, nullptr,
                                         [](RFRowframe& report) { return report.instance.lastMessage.c_str(); });
}

const char16_t* rfGetFailure() {
    thread_local std::u16string told; // the text stays valid during later calls
    told = ShrFailure();
    return told.c_str();
}

int32_t rfGetFailureKind() {
    static_assert(int32_t(ShrFailureKind::lost) == RF_FAILURE_LOST);
    const std::optional<ShrFailureKind> kind = ShrKindOfFailure();
    return kind ? int32_t(*kind) : 0;
}

int16_t rfSetLibrary(RFInstance* instance, const char16_t* const* libraries, int16_t count) {
    return rfWithReport<int16_t>(instance, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        if (count < 0 || (count > 0 && !libraries))
            return rfRefuse(RF_UNKNOWN, u"There are no names of libraries.");
        const std::span names(libraries, size_t(count));
        if (std::ranges::find(names, nullptr) != names.end())
            return rfRefuse(RF_UNKNOWN, u"One of the libraries has no name.");
        report.instance.libraries.assign(names.begin(), names.end());
        return 0;
    });
}

int16_t rfSetWebLoadCallback(RFWindow window, int64_t callback) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        report.instance.webLoadCallback = callback;
        return 0;
    });
}

int16_t rfPosition(RFWindow window, const char16_t* object, const char16_t* band, int16_t toFront) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) -> int {
        RFGob* moved = report.FindObjectByName(ShrLower(rfHostText(object)));
        if (!moved || !moved->band)
            return rfRefuse(RF_UNKNOWN, u"There is no object \"" + std::u16string(rfHostText(object)) + u"\" to move.");
        if (report.instance.columns->rows().isInPass())
            return RF_UNKNOWN;
        RFModifyContext context(report.instance, rfHostText(band));
        RFBand* target = rfSyntaxParseBandRef(context);
        if (!target)
            target = moved->band;
        std::unique_ptr<RFGob> object = moved->band->UnlinkGob(*moved);
        if (toFront)
            target->AppendGob(std::move(object));
        else
            target->PrependGob(std::move(object));
        context.effects = {RFModifyEffect::relayout, RFModifyEffect::gridRebuild, RFModifyEffect::labels};
        rfModifyRefresh(context);
        return 0;
    });
}

int16_t rfGroupCalc(RFWindow window) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [](RFRowframe& report) -> int {
        RFInstance& instance = report.instance;
        if (instance.presentation == RFPresentation::richText)
            return rfRefuse(RF_UNKNOWN, u"Letters in rich text have no groups.");
        if (report.groups.empty())
            return 0;
        if (instance.columns->rows().isInPass() || !rfAcceptTypedTexts(instance))
            return RF_FAILED;
        {
            const RFDataWork work(instance, RFDataWork::Kind::leavesSource);
            rfRearrange(instance, work, [] { return true; });
        }
        rfInstanceRowsChanged(instance, {RFRowsChange::ordered});
        rfGoToTop(instance);
        return 0;
    });
}
