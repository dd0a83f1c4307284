// Slots: settings that hosts store in a report.
#include "rf/engine/report/host/host_settings.h"
#include "rf/api/slots/adapters.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/region.h"

namespace {

RFHostSettings& settingsOf(RFRowframe& report) {
    return report.instance.states.of<RFHostSettings>();
}

std::optional<std::u16string> copyOf(RFText text) {
    return text ? std::optional<std::u16string>(text) : std::nullopt;
}

std::vector<std::u16string> copyOf(const RFText* texts, size_t count) {
    std::vector<std::u16string> copies;
    for (size_t i = 0; texts && i < count; ++i)
        copies.emplace_back(rfHostText(texts[i]));
    return copies;
}

} // namespace

namespace RFSemanticFunctions {

int32_t SetOutputLocale(RFInstance* instance, RFText locale) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const auto set = [&](RFInstance& member) { settingsOf(*member.report).outputLocale = copyOf(locale); };
        set(report.instance);
        rfForEachNestedChild(report.instance, set);
    });
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

int32_t SetHostText(RFInstance* instance, RFText dataLocale) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const auto set = [&](RFInstance& member) {
            member.formats.setRegion(ShrRegion::named(rfHostText(dataLocale)));
        };
        set(report.instance);
        rfForEachNestedChild(report.instance, set);
        report.instance.display->invalidateAll();
    });
}

int32_t SetDateNames(RFInstance* instance, const char16_t* const* months, const char16_t* const* shortMonths,
                     const char16_t* const* days, const char16_t* const* shortDays) {
    return rfSlotDoes(instance, [&](RFRowframe& report) {
        const RFDateNames names = {copyOf(months, 12), copyOf(shortMonths, 12), copyOf(days, 7), copyOf(shortDays, 7)};
        const auto set = [&](RFInstance& member) { settingsOf(*member.report).dateNames = names; };
        set(report.instance);
        rfForEachNestedChild(report.instance, set);
    });
}

int32_t SetResourceCallback(RFInstance* instance, RFResourceCallback callback) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { settingsOf(report).resolveResource = callback; });
}

int32_t SetHostFunctionCallback(RFInstance* instance, RFFunctionCallback callback) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { settingsOf(report).runFunction = callback; });
}

int32_t SetHostFunctionCallbackIfReport(RFInstance* instance, RFFunctionCallback callback) {
    return SetHostFunctionCallback(instance, callback);
}

int32_t SetCriteriaCallback(RFInstance* instance, RFCriteriaCallback callback) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { settingsOf(report).askCriteria = callback; });
}

// Accepted but not used: objects of a web page always have the places that its markup allows.
int32_t SetReportValue16(RFInstance* instance, int32_t) {
    return rfLiveReport(instance) != nullptr;
}

int32_t SetReportValue32(RFInstance* instance, int32_t value) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { settingsOf(report).value32 = value; });
}

int32_t SetReportHostValue(RFInstance* instance, void* value) {
    return rfSlotDoes(instance,
                      [&](RFRowframe& report) { settingsOf(report).webTextCallback = RFWebTextCallback(value); });
}

int32_t SetWebImageCallback(RFInstance* instance, void* callback) {
    return rfSlotDoes(instance,
                      [&](RFRowframe& report) { settingsOf(report).webImageCallback = RFWebImageCallback(callback); });
}

int32_t SetWebPageValue(RFInstance* instance, int32_t value) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { settingsOf(report).webPage = value; });
}

int32_t GetWebPageValue(RFInstance* instance, int32_t* value) {
    return rfSlotGives(instance, value, [&](RFRowframe& report) { return settingsOf(report).webPage; });
}

int32_t MarkGroupHeader(RFInstance* instance, int32_t number) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { settingsOf(report).markedGroupHeaders.insert(number); });
}

int32_t UnmarkGroupHeader(RFInstance* instance, int32_t number) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { settingsOf(report).markedGroupHeaders.extract(number); });
}

// Does nothing: the editors notice changes of their window by themselves.
int32_t SetRichTextNotifyMode(RFInstance* instance, int32_t) {
    return rfLiveReport(instance) != nullptr;
}

int32_t DisableRichTextEditors(RFInstance* instance) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { settingsOf(report).hasRichTextEditors = false; });
}

int32_t SetPendingEdit(RFInstance* instance, int32_t value) {
    return rfSlotDoes(instance, [&](RFRowframe& report) { settingsOf(report).hasPendingEdit = value == 1; });
}

int32_t GetPendingEdit(RFInstance* instance, int32_t* flag) {
    return rfSlotGives(instance, flag, [&](RFRowframe& report) {
        return settingsOf(report).hasPendingEdit || report.instance.columns->typed;
    });
}

// Nothing ever sets this flag.
int32_t GetReportFlag(RFInstance* instance, int32_t* flag) {
    return rfSlotGives(instance, flag, [](RFRowframe&) { return 0; });
}

int32_t ClearReportFlag(RFInstance* instance) {
    return rfLiveReport(instance) != nullptr;
}

} // namespace RFExternalFunctions
