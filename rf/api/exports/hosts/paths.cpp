// Exported functions: the steps of property paths, and what becomes of their errors.
#include "rf/api/entry.h"
#include "rf/api/paths/path.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"
#include "vm/host_context.h"

#include <cmath>

using enum RFPathResult;

namespace {

struct Step {
    explicit Step(RFCall& record) : call(record) {
        record.error = 0;
        record.error_text = nullptr;
        record.result = call.make(RFValueView());
        if (const RFObjectStorage* storage = ShrLive<RFObjectStorage>::find(call.VmPopObjectArg(RF_TYPE_OBJECT)))
            path = storage->path;
        name = call.VmPopStringArg().value_or(u"");
    }

    RFPathResult popIndexes();
    int32_t end(RFPathResult result, bool isRead);

    const ShrReasonScope host;
    VmCall call;
    std::optional<RFPath> path;
    std::u16string name;
    std::vector<uint32_t> indexes;
    bool isIndexed = false;
    std::u16string reason;
};

RFPathResult Step::popIndexes() {
    isIndexed = true;
    const int32_t count = call.VmPopLongArg().value_or(0);
    const std::span<const RFHostValue> given = VmValueItems(call.VmPopValueArg());
    if (count <= 0)
        return wrongIndexes;
    if (size_t(count) > given.size())
        return failed;
    for (const RFHostValue& index : given.first(size_t(count))) {
        const std::optional<RFValueView> value = VmValueView(index);
        if (!value || value->isNull() || !rfIsNumeric(value->type))
            return failed;
        const double number = value->asNumber();
        indexes.push_back(number >= 0 && number <= UINT32_MAX ? uint32_t(number) : UINT32_MAX);
    }
    return done;
}

// The error number for scripts. Steps without indexes have fewer of them.
int32_t errorNumber(RFPathResult result, bool isIndexed) {
    switch (result) {
    case noSuchName:
        return RF_ERROR_NAME;
    case wrongType:
        return RF_ERROR_TYPE;
    case wrongIndexes:
        return isIndexed ? RF_ERROR_INDEXES : RF_ERROR_ACCESS;
    case noColumn:
        return isIndexed ? RF_ERROR_COLUMN : RF_ERROR_ACCESS;
    case noRow:
        return isIndexed ? RF_ERROR_ROW : RF_ERROR_ACCESS;
    case noNumber:
        return RF_ERROR_NUMBER;
    default:
        return RF_ERROR_ACCESS;
    }
}

std::u16string inWords(RFPathResult result, const std::u16string& name) {
    switch (result) {
    case noSuchName:
        return u"Nothing is called \"" + name + u"\".";
    case wrongType:
        return u"The value does not fit \"" + name + u"\".";
    case noColumn:
        return u"There is no such column.";
    case noRow:
        return u"There is no such row.";
    case noNumber:
        return u"This is no number.";
    default:
        return u"\"" + name + u"\" cannot be used like this.";
    }
}

// The host's error event may let the script go on, with a null or with a value of its own.
int32_t Step::end(RFPathResult result, bool isRead) {
    if (result == done)
        return 1;
    RFCall& record = call.record;
    const std::u16string why = host.reason(inWords(result, name));
    call.VmThrowRuntimeError(errorNumber(result, isIndexed),
                             reason.empty() ? name : name + u"\r\n(" + reason + u")\r\n");
    ShrFail(why);
    if (!path || !path->known.get())
        return 0;
    const VmHostContext* context = VmHostContext::find(record.context);
    if (!context)
        context = VmHostContext::find(path->errorContext ? path->errorContext : path->instance->host);
    const int32_t action =
        context && context->errorEvent ? context->errorEvent(context->errorUser, &record) : RF_ACTION_FAIL;
    const bool substitutes = isRead && action == RF_ACTION_SUBSTITUTE;
    record.result = substitutes ? call.copy(record.result) : call.make(RFValueView());
    if (!substitutes && action != RF_ACTION_IGNORE)
        return 0;
    record.error = 0;
    record.error_text = nullptr;
    return 1;
}

template <typename Operation>
int32_t runStep(RFCall* record, bool isRead, Operation operation) noexcept {
    const auto run = [&] {
        Step step(*record);
        RFPathResult result = failed;
        try {
            const bool isThere = step.path && step.path->isAlive() &&
                                 (!step.path->hostRow || step.path->hostRow->showAgain(*step.path->instance));
            if (isThere) {
                rfFollowRollback(*step.path->instance);
                result = operation(step);
            }
        } catch (const RFInvalidObjectException&) {
            // The host ended the report meanwhile.
        }
        return step.end(result, isRead);
    };
    return record ? rfCaught<int32_t>(run) == 1 : rfRefuse(0, u"There is no call.");
}

RFPathResult get(Step& step) {
    const bool isValueWanted = step.call.VmPopLongArg().value_or(0) != 0;
    return rfPathGet(step.call, *step.path, step.name, step.indexes, isValueWanted);
}

RFPathResult set(Step& step) {
    if (step.call.remaining() == 0)
        return failed;
    return rfPathSet(*step.path, step.name, step.indexes, step.call.VmPopValueArg(), step.reason);
}

template <RFPathResult (*Operation)(Step&)>
RFPathResult indexed(Step& step) {
    const RFPathResult result = step.popIndexes();
    return result == done ? Operation(step) : result;
}

} // namespace

RFObjectStorage* rfCreateObjectStorage(RFWindow window, void* dataStore, RFContext* context) {
    RFInstance* instance = window ? rfControlReport(window) : static_cast<RFInstance*>(dataStore);
    return rfWithReport<RFObjectStorage*>(instance, nullptr, [&](RFRowframe& report) {
        RFPath path(report.instance);
        path.hostRow.reset(); // the slots mean the row that a nested report shows, too
        path.errorContext = VmHostContext::find(context);
        return new RFObjectStorage(std::move(path));
    });
}

RFObjectStorage* rfNewRfoObject(RFInstance* instance, const RFObjectInfo* object, int16_t column) {
    return rfWithReport<RFObjectStorage*>(instance, nullptr, [&](RFRowframe& report) -> RFObjectStorage* {
        RFPath path(report.instance);
        const std::u16string name = object   ? std::u16string(rfHostText(object->name))
                                    : column ? u"#" + ShrIntegerText(column)
                                             : u"rowframe";
        if (name == u"rowframe")
            path.text = name;
        else if (!path.startAt(name))
            return rfRefuse(nullptr, u"The report has no object \"" + name + u"\".");
        return new RFObjectStorage(std::move(path));
    });
}

int32_t rfDestroyObjectStorage(RFCall* record) {
    const ShrCallReasons call(ShrCallReasons::Earlier::kept);
    if (record)
        delete ShrLive<RFObjectStorage>::find(VmCall(*record).VmPopObjectArg(RF_TYPE_OBJECT));
    return 1;
}

int32_t rfGetProperty(RFCall* call) {
    return runStep(call, true, get);
}

int32_t rfGetPropertyItem(RFCall* call) {
    return runStep(call, true, indexed<get>);
}

int32_t rfSetProperty(RFCall* call, int32_t count) {
    return runStep(call, false, [&](Step& step) { return count == 2 ? set(step) : failed; });
}

int32_t rfSetPropertyItem(RFCall* call) {
    return runStep(call, false, indexed<set>);
}

int32_t rfInvokeMethod(RFCall* call, int32_t) {
    return runStep(call, true, [](Step& step) { return rfPathInvoke(step.call, *step.path, step.name); });
}
