// Exported functions: the design records of the report as a whole and of its table.
#include "rf/api/design/records.h"
#include "rf/api/design/template_lists.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/alignment.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/query/query_mode.h"
#include "rf/storage/report_file.h"
#include "runtime/text/text.h"

namespace {

// Behind the first one, the fields follow from the last to the second.
template <typename Record>
const Record* fieldsOf(RFInfoState& state, RFObjectKind kind) {
    std::vector<RFGob*> objects;
    state.instance.report->forEachObject([&](RFGob& object) {
        if (object.kind == kind)
            objects.push_back(&object);
    });
    Record* head = nullptr;
    for (RFGob* object : objects) {
        const auto& field = static_cast<const RFDataGob&>(*object);
        Record& record = state.make<Record>();
        rfFillRecord(state, *object, record);
        record.options = uint16_t(0x20 | (rfDesignedValue(field.alignment) == RFAlignment::right) |
                                  field.options.has(RFDataOption::lineRemove) << 6 |
                                  !field.flags.has(RFObjectFlag::widthAutosize) << 7 |
                                  field.options.has(RFDataOption::multiline) << 8);
        record.width = int16_t(field.width ? rfCoordinateConstantToPixels(state.instance, field.width) : 0);
        if (!head) {
            head = &record;
            continue;
        }
        record.next = head->next;
        head->next = &record;
    }
    return head;
}

void addRichText(RFInfoState& state, const RFRowframe& report, RFRowframeInfo& info) {
    info.detail_text = state.keep(report.detail->text());
    info.header_text = state.keep(report.headers.front()->text());
    info.footer_text = state.keep(report.footer->text());
    info.computed_fields = fieldsOf<RFInputFieldInfo>(state, RFObjectKind::compute);
    info.column_fields = fieldsOf<RFColumnFieldInfo>(state, RFObjectKind::column);
    info.richtext_units_per_inch = state.instance.units.kind == RFUnitKind::thousandthsInch ? 1000 : 2540;
}

uint8_t argumentCode(const RFRetrieveArgument& argument) {
    using enum RFValueType;
    constexpr RFValueType kTypes[] = {number, string, datetime, date, time, decimal};
    const auto* found = std::ranges::find(kTypes, argument.type);
    return found == std::end(kTypes) ? 0 : uint8_t(2 * (found - kTypes) + 1 + argument.isList);
}

const RFArgumentInfo* argumentsOf(RFInfoState& state, const std::vector<RFRetrieveArgument>& arguments) {
    if (arguments.empty())
        return nullptr;
    RFArgumentInfo& block = state.make<RFArgumentInfo>(arguments.size() * sizeof(RFArgumentEntry));
    block.capacity = block.count = int16_t(arguments.size());
    auto* entry = static_cast<RFArgumentEntry*>(static_cast<void*>(&block + 1));
    for (const RFRetrieveArgument& argument : arguments) {
        std::memcpy(entry->name, argument.name.data(), std::min(2 * argument.name.size(), sizeof(entry->name) - 2));
        std::memcpy(entry->extra, argument.extra.data(), std::min(2 * argument.extra.size(), sizeof(entry->extra) - 2));
        entry++->type = argumentCode(argument);
    }
    return &block;
}

RFWebServiceInfo serviceOf(RFInfoState& state, const RFWebServiceDef& service) {
    return {.assembly = state.keep(service.assembly),
            .name_space = state.keep(service.nameSpace),
            .class_name = state.keep(service.className),
            .method = state.keep(service.method),
            .method_definition = state.keep(service.methodDefinition),
            .structure_name = state.keep(service.structureName),
            .input_parameters = state.keep(service.inputParameters),
            .wsdl = state.keep(service.location),
            .result_set_parameter = service.resultSetParameter};
}

const RFMethodInfo* methodOf(RFInfoState& state, const RFUpdateMethod& method) {
    if (!method.isDefined)
        return nullptr;
    RFMethodInfo& record = state.make<RFMethodInfo>((method.arguments.size() + 1) * sizeof(RFMethodArgumentInfo));
    record.kind = int16_t(method.kind);
    if (method.kind == RFMethodKind::procedure)
        record.name = state.keep(method.procedure);
    if (method.kind == RFMethodKind::webService)
        record.web_service = &(state.make<RFWebServiceInfo>() = serviceOf(state, method.webService));
    record.count = int16_t(method.arguments.size());
    auto* entry = static_cast<RFMethodArgumentInfo*>(static_cast<void*>(&record + 1));
    for (const RFMethodArgument& argument : method.arguments)
        *entry++ = {.name = state.keep(argument.name),
                    .value_name = state.keep(argument.valueName),
                    .expression = state.keep(argument.expression),
                    .direction = int16_t(argument.direction),
                    .is_original = argument.version == RFValueVersion::original};
    return &record;
}

std::u16string storedValue(const RFValueView& value) {
    if (rfIsText(value.type))
        return u"\"" + rfSyntaxEscapeText(value.text) + u"\"";
    if (!rfIsDateTime(value.type))
        return value.asText();
    const RFDateTime& at = value.dateTime;
    char day[40], time[40];
    std::snprintf(day, sizeof(day), "%04d-%02d-%02d", int(at.year()), at.month + 1, int(at.day));
    std::snprintf(time, sizeof(time), "%02d:%02d:%02d:%06d", int(at.hour), int(at.minute), int(at.second),
                  int(at.microseconds));
    return ShrFromUtf8(value.type == RFValueType::date   ? day
                       : value.type == RFValueType::time ? time
                                                         : std::string(day) + " " + time);
}

const char16_t* storedRows(RFInfoState& state) {
    const RFDataRows dataRows(state.instance);
    const RFColumnTable& table = *state.instance.columns;
    std::u16string text = u"data(";
    for (int row = 0; row < table.primary.rowCount(); ++row) {
        for (int number = 1; number < table.count(); ++number) {
            const RFColumnDef& column = table.columns[size_t(number)];
            if (column.isBlob() || column.compute || column.flags.has(RFColumnFlag::notFetched))
                continue;
            const RFValueView value = table.primary.item(row, number);
            text += value.isNull() ? u"null " : storedValue(value) + u", ";
        }
    }
    return table.primary.rowCount() ? state.keep(text + u") ") : nullptr;
}

RFTableInfo tableRecord(RFInfoState& state, const RFTable& table, const RFColumnTable& columns) {
    const bool isService = table.kind == RFTableKind::webService;
    const auto isKey = [](const RFColumnDef& column) { return column.flags.has(RFColumnFlag::key); };
    std::vector<const char16_t*> crosstabData;
    for (const std::u16string& text : table.crosstabData)
        crosstabData.push_back(state.keepAlways(text));
    return {.sort = state.keepSort(table.sort),
            .arguments = argumentsOf(state, table.arguments),
            .update_table = state.keep(table.updateTable),
            .filter = state.keep(table.filter),
            .statement = isService || table.kind == RFTableKind::none ? nullptr : state.keep(table.source),
            .language = state.keep(table.language),
            .data = storedRows(state),
            .column_count = int16_t(columns.count() - 1),
            .kind = int16_t(table.kind),
            .updatewhere = table.updateWhere,
            .updatekeyinplace = table.updatesKeyInPlace,
            .is_updatable = !table.updateTable.empty() && std::ranges::any_of(columns.columns, isKey),
            .retrieve_asneeded = table.retrievesAsNeeded,
            .is_in_memory = !table.isStoredOnDisk,
            .crosstab_data = state.keepCounted(crosstabData, sizeof(int32_t)),
            .insert_method = methodOf(state, table.insertMethod),
            .delete_method = methodOf(state, table.deleteMethod),
            .update_method = methodOf(state, table.updateMethod),
            .web_service = isService ? serviceOf(state, table.webService) : RFWebServiceInfo()};
}

} // namespace

void rfInfoRowframe(RFInfoContext* context, RFRowframeInfo* info) {
    if (!info)
        return ShrFail(kNoPlace);
    *info = {};
    rfWithInfo(context, [&](RFInfoState& state) {
        RFRowframe& report = state.report;
        RFInstance& instance = report.instance;
        rfFillRecord(state, report, *info);
        // The printer that the definition names. Describe returns the one that is used.
        rfCopyEndedToHost(report.settings.print.printerName, info->print_printername,
                          std::size(info->print_printername));
        info->rows_per_detail = instance.presentation == RFPresentation::label ? 1 : instance.rowsPerDetail;
        info->units = int16_t(instance.units.kind);
        info->processing = int16_t(instance.presentation);
        info->selected_mouse = report.selectsByMouse();
        info->data_export_format = report.settings.exportFormat;
        const RFReportLists lists = rfReportTemplateLists(instance);
        info->export_lists = lists.exports;
        info->import_list = lists.imports;
        if (instance.presentation == RFPresentation::richText)
            addRichText(state, report, *info);
    });
}

void rfInfoTable(RFInfoContext* context, RFTableInfo* info) {
    if (!info)
        return ShrFail(kNoPlace);
    *info = {};
    rfWithInfo(context, [&](RFInfoState& state) {
        context->column = 0;
        *info = tableRecord(state, *state.report.table, *state.instance.columns);
    });
}

const char16_t* rfInfoSparse(RFInfoContext* context) {
    return rfWithInfo(context, [](RFInfoState& state) { return state.keep(state.report.settings.sparse); });
}

uint16_t rfInfoProcessType(RFInstance* instance) {
    return rfWithReport<uint16_t>(instance, 0, [](RFRowframe& report) { return report.instance.presentation; });
}

const void* rfInfoTableExtract(RFInstance* instance) {
    return rfWithReport<const void*>(instance, nullptr,
                                     [](RFRowframe& report) { return report.instance.columns.get(); });
}

void rfInfoSetKVRFileName(RFInstance* instance, const char16_t* file) {
    struct IsNamed {
        bool already = false;
    };
    rfWithReport<int>(instance, 0, [&](RFRowframe& report) {
        if (file && !std::exchange(report.instance.states.of<IsNamed>().already, true))
            if (const auto storage = rfKVROpenToLoad(file))
                rfKVRTieToStorage(report.instance, *storage);
        return 0;
    });
}

int32_t rfInfoGetRFWidth(RFWindow window) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [](RFRowframe& report) {
        const RFPrintSettings& print = report.settings.print;
        const int64_t columnsWidth = std::clamp<int64_t>(int64_t(print.columns) * print.columnsWidth, 0, INT32_MAX);
        return report.instance.units.toPixelsX(print.columns < 2 ? report.instance.contentWidth
                                                                 : int32_t(columnsWidth));
    });
}
