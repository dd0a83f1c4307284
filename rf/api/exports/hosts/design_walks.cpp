// Exported functions: contexts for design records, and the walks over bands, objects and columns.
#include "rf/api/design/records.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/rows/store/column_table.h"

#include <ranges>

namespace {

RFRegionInfo& addRegion(RFInfoState& state, RFBand& band, int kind, int number = 0) {
    RFRegionInfo record{};
    rfFillRecord(state, band, record);
    record.first_object = band.objects.empty() ? nullptr : band.objects.front().get();
    record.height = band.height;
    record.height_autosize = band.heightAutosize;
    record.kind = int16_t(kind);
    record.number = int16_t(number);
    state.regions.push_back({&band, record});
    return state.regions.back().record;
}

RFRegionInfo& addGroupRegion(RFInfoState& state, const RFGroup& group, RFBand& band, int kind, int number) {
    auto* texts = static_cast<const char16_t**>(state.allocate(group.breaks.size() * sizeof(char16_t*)));
    std::ranges::transform(group.breaks, texts, [&](const RFProperty& by) { return state.keep(by); });
    RFRegionInfo& record = addRegion(state, band, kind, number);
    record.by_count = int16_t(group.breaks.size());
    record.by = texts;
    return record;
}

// Trailers stand innermost first, and are numbered in that order.
void addRegions(RFInfoState& state, RFRowframe& report) {
    if (report.background)
        addRegion(state, *report.background, RF_REGION_BACKGROUND);
    for (const auto& header : report.headers)
        addRegion(state, *header, RF_REGION_HEADER, header->index);
    for (const auto& group : report.groups) {
        RFRegionInfo& record = addGroupRegion(state, *group, group->header, RF_REGION_GROUP_HEADER, group->level + 1);
        record.sort = state.keepSort(group->sort);
        record.newpage = group->startsPage;
        record.resetpagecount = group->restartsPageCount;
        record.header_suppress = group->suppressesHeader;
    }
    addRegion(state, *report.detail, RF_REGION_DETAIL);
    for (size_t left = report.groups.size(); left > 0; --left) {
        RFGroup& group = *report.groups[left - 1];
        addGroupRegion(state, group, group.trailer, RF_REGION_GROUP_TRAILER, int(report.groups.size() - left) + 1);
    }
    addRegion(state, *report.summary, RF_REGION_SUMMARY);
    addRegion(state, *report.footer, RF_REGION_FOOTER);
    if (report.foreground)
        addRegion(state, *report.foreground, RF_REGION_FOREGROUND);
}

const RFTreeInfo* treeOf(RFInfoState& state, RFTree* tree) {
    if (!tree || tree->type != RFTreeType::byGroups)
        return nullptr;
    RFTreeInfo& record = state.make<RFTreeInfo>();
    rfFillRecord(state, *tree, record);
    record.defaultexpandtolevel = std::max(tree->expandedLevels, 1);
    RFTreeLevelInfo* last = nullptr;
    for (const auto& level : tree->levels) {
        RFTreeLevelInfo& entry = state.make<RFTreeLevelInfo>();
        rfFillRecord(state, *level, entry);
        entry.previous = last;
        if (last)
            last->next = &entry;
        else
            record.first_level = &entry;
        record.last_level = last = &entry;
    }
    return &record;
}

int32_t giveRegion(RFInfoContext* context, RFRegionInfo* info, bool isFirst) {
    return rfWithInfo(context, [&](RFInfoState& state) {
        state.region = isFirst ? 0 : state.region < state.regions.size() ? state.region + 1 : SIZE_MAX;
        if (!info || state.region >= state.regions.size())
            return 0;
        *info = state.regions[state.region].record;
        context->object = info->first_object;
        return 1;
    });
}

// The copies that fill a sheet of labels are not part of the definition.
const void* giveObject(RFInfoContext* context, bool isFirst) {
    return rfWithInfo(context, [&](RFInfoState& state) -> const void* {
        const RFBand* band = state.currentBand();
        const void* last = context->object;
        context->object = nullptr;
        bool isBehindLast = isFirst;
        for (size_t i = 0; band && i < band->objects.size(); ++i) {
            const RFGob* object = band->objects[i].get();
            if (isBehindLast && !object->flags.has(RFObjectFlag::labelCopy))
                return context->object = object;
            isBehindLast |= object == last;
        }
        return nullptr;
    });
}

RFColumnInfo columnRecord(RFInfoState& state, const RFColumnDef& column, int16_t number) {
    using enum RFColumnFlag;
    return {.name = state.keep(column.name),
            .dbname = state.keep(column.databaseName),
            .validation = state.keep(column.validation),
            .validationmsg = state.keep(column.validationMessage),
            .values = state.keep(column.values),
            .compute = state.keep(column.compute),
            .initial = state.keep(column.initial),
            .length = int32_t(column.length - (column.type == RFValueType::string)),
            .number = number,
            .type = int16_t(column.type),
            .key = column.flags.has(key),
            .update = column.flags.has(updatable),
            .criteria_dialog = column.flags.has(criteriaDialog),
            .identity = column.flags.has(identity),
            .updatewhereclause = !column.flags.has(notInWhere),
            .decimals = uint8_t(column.type == RFValueType::decimal ? column.scale : 0),
            .binaryhex = column.flags.has(binaryHex)};
}

} // namespace

void rfInfoBegin(RFInstance* instance, RFInfoContext* context) {
    if (!context)
        return ShrFail(kNoPlace);
    *context = {.column = -1};
    rfWithReport<int>(instance, 0, [&](RFRowframe& report) {
        auto state = std::make_unique<RFInfoState>(report.instance);
        addRegions(*state, *state->instance.report);
        context->report = &state->instance;
        context->tree = treeOf(*state, report.tree.get());
        context->regions = &state->regions;
        context->allocations = state.release();
        return 0;
    });
}

void rfInfoEnd(RFInfoContext* context) {
    if (!context)
        return;
    delete ShrLive<RFInfoState>::find(context->allocations);
    context->allocations = context->regions = nullptr;
    context->tree = nullptr;
}

int32_t rfInfoRegionFirst(RFInfoContext* context, RFRegionInfo* info) {
    return giveRegion(context, info, true);
}

int32_t rfInfoRegionNext(RFInfoContext* context, RFRegionInfo* info) {
    return giveRegion(context, info, false);
}

const void* rfInfoGetFirstObject(RFInfoContext* context) {
    return giveObject(context, true);
}

const void* rfInfoGetNextObject(RFInfoContext* context) {
    return giveObject(context, false);
}

int32_t rfInfoGetObjectType(RFInfoContext* context, const void* handle) {
    const RFGob* object = rfWithInfo(context, [&](RFInfoState& state) { return state.findObject(handle); });
    return object ? int32_t(object->kind) : rfRefuse(-1, u"The report has no such object.");
}

int32_t rfInfoGetFirstColumn(RFInfoContext* context, RFColumnInfo* info) {
    if (context)
        context->column = 1;
    return rfInfoGetNextColumn(context, info);
}

int32_t rfInfoGetNextColumn(RFInfoContext* context, RFColumnInfo* info) {
    return rfWithInfo(context, [&](RFInfoState& state) {
        const RFColumnTable& table = *state.instance.columns;
        const int16_t number = std::max<int16_t>(+context->column, 1);
        if (!info || number >= table.count() || table.columns[size_t(number)].isBlob())
            return 0;
        *info = columnRecord(state, table.columns[size_t(number)], number);
        context->column = int16_t(number + 1);
        return 1;
    });
}
