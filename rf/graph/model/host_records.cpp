/*
 * Carries settings and values between packed records of fixed layout and the objects of a chart.
 * Each zivSaveSettings fills a record from an object and may lend it pointers to the object's
 * texts; zivApplySettings goes the other way and resolves desktop colours as it does. zivMakeGraph
 * builds a whole chart from such a record, down to its texts, axes and sort orders. Single values
 * become views first and then pass through zivValueOf, which decides what a chart can hold.
 */
#include "rf/graph/model/host_records.h"

#include "rf/engine/report/host/host_text.h"
#include "rf/graph/model/graph_values.h"
#include "vm/value.h"

#include <bit>
#include <cstddef>
#include <cstring>

// The layout is shared with code that counts bytes: a member that is added, or packing that
// changes, must stop the build here.
static_assert(sizeof(RFGraphValue) == 12 && sizeof(RFGraphFont) == 92 && sizeof(RFGraphText) == 134);
static_assert(sizeof(RFGraphAxisSettings) == 390 && offsetof(RFGraphAxisSettings, labels) == 88);
static_assert(sizeof(BGRGRAPHSETTINGS) == 1800 && offsetof(BGRGRAPHSETTINGS, series_axis) == 80 &&
              offsetof(BGRGRAPHSETTINGS, legend) == 1520);

namespace {

// Parts of packed records may lie at any address: they are copied before anything refers to them.
template <typename Value>
Value readAt(const void* address) {
    // Works only for types that may be copied byte by byte.
    Value value;
    std::memcpy(static_cast<void*>(&value), address, sizeof value);
    return value;
}

RFDateTimeValue recordOf(const RFValue& dateTime) {
    // bit_cast compiles only while both types have the same size, which ties the record to
    // RFDateTime. A null value gives an empty record.
    return dateTime.isNull() ? RFDateTimeValue() : std::bit_cast<RFDateTimeValue>(dateTime.view().dateTime);
}

void takeFont(QMCPPDISPLAYDEF& text, const RFGraphFont& font) {
    // The face is reached by its offset, so that nothing refers to characters at an odd address. A
    // name that fills all 32 places has no 0 at its end and is taken whole.
    const auto face =
        readAt<std::array<char16_t, 32>>(reinterpret_cast<const char*>(&font) + offsetof(RFGraphFont, face));
    // The last byte holds the family in its high four bits and the pitch in its low two: 0x26 is
    // family 2 and pitch 2. Numbers beyond the last name of either are brought down to it.
    text.font = {.face = std::u16string(face.begin(), std::ranges::find(face, u'\0')),
                 .height = font.height,
                 .width = font.width,
                 .weight = font.weight,
                 .isItalic = font.italic != 0,
                 .isUnderlined = font.underline != 0,
                 .isStruckOut = font.strike_out != 0,
                 .escapement = font.escapement,
                 .charset = font.charset,
                 .family = CVFontFamily(std::min(font.pitch_and_family >> 4, int(CVFontFamily::decorative))),
                 .pitch = CVFontPitch(std::min(font.pitch_and_family & 3, int(CVFontPitch::variable)))};
    // Kept beside the font only so that zivFontRecordOf can give them back.
    text.fontOrientation = font.orientation;
    text.fontPrecisions = {font.out_precision, font.clip_precision, font.quality};
}

// Small values lie in the record itself, larger ones behind its address, where a missing address
// gives null. A view of a text refers to the caller's memory and must be used while that lasts.
RFValueView viewOf(const RFGraphValue& record) {
    const void* address = record.value.address;
    switch (VmType(record.type)) {
    case VmType::integer:
        return RFValueView::ofLong(record.value.integer);
    case VmType::longInteger:
        return RFValueView::ofLong(record.value.long_integer);
    case VmType::real:
        return RFValueView::ofReal(record.value.real);
    case VmType::unsignedInteger:
        return RFValueView::ofLong(record.value.unsigned_integer);
    case VmType::unsignedLong:
        return RFValueView::ofUnsignedLong(record.value.unsigned_long);
    case VmType::number:
        return address ? RFValueView::ofNumber(readAt<double>(address)) : RFValueView();
    case VmType::decimal:
        return address ? RFValueView::ofDecimal(readAt<RFDecimal>(address)) : RFValueView();
    case VmType::text:
        return address ? RFValueView::ofText(static_cast<const char16_t*>(address)) : RFValueView();
    case VmType::date:
        return address ? RFValueView::ofDateTime(readAt<RFDateTime>(address).dateOnly()) : RFValueView();
    case VmType::time:
        return address ? RFValueView::ofDateTime(readAt<RFDateTime>(address).timeOnly(), RFValueType::time)
                       : RFValueView();
    // Without a date the value counts as a time. A missing address takes this way too, and
    // zivValueOf then makes it null.
    case VmType::datetime: {
        const RFDateTime value = address ? readAt<RFDateTime>(address) : RFDateTime();
        return RFValueView::ofDateTime(value, value.hasDate() ? RFValueType::datetime : RFValueType::time);
    }
    default:
        return {};
    }
}

} // namespace

RFGraphFont zivFontRecordOf(const QMCPPDISPLAYDEF& text) {
    // This bit is set in each record and ignored by takeFont: family 2 and pitch 2 are written as
    // 0x26.
    constexpr int kScalable = 4;
    const CVFontSpec& font = text.font;
    RFGraphFont record = {font.height,
                          font.width,
                          font.escapement,
                          text.fontOrientation,
                          font.weight,
                          font.isItalic,
                          font.isUnderlined,
                          font.isStruckOut,
                          uint8_t(font.charset),
                          text.fontPrecisions[0],
                          text.fontPrecisions[1],
                          text.fontPrecisions[2],
                          uint8_t(int(font.family) << 4 | kScalable | int(font.pitch))};
    // At most 31 characters are copied. The rest of the face was set to 0 with the record, so the
    // name always has an end.
    for (size_t i = 0; i < std::min<size_t>(font.face.size(), 31); i++)
        record.face[i] = font.face[i];
    return record;
}

// The record borrows its expression from the text and must not be used after that is changed or
// destroyed.
RFGraphText zivSaveSettings(const QMCPPDISPLAYDEF& text) {
    RFGraphText record = {.color = text.colors.color,
                          .background = text.colors.background,
                          .fill = text.colors.fill,
                          .auto_size = text.isAutoSized,
                          .alignment = int32_t(text.alignment),
                          .font = zivFontRecordOf(text),
                          .format = text.displayFormat().c_str(),
                          .expression = text.expression.c_str()};
    // A height of 0 stands for one that is found automatically; the height in use now is not
    // passed on.
    if (text.isAutoSized)
        record.font.height = 0;
    return record;
}

void zivApplySettings(QMCPPDISPLAYDEF& text, const RFGraphText& record) {
    // Any other number means left.
    text.alignment =
        record.alignment == 1 || record.alignment == 2 ? BGRAlignment(record.alignment) : BGRAlignment::left;
    text.isAutoSized = record.auto_size != 0;
    takeFont(text, record.font);
    // The shade stays, since it does not come from the record.
    text.colors = {zivResolveSysColor(record.color), zivResolveSysColor(record.background), text.colors.shade,
                   record.fill};
    // The pointer may lead into this very string if the record came from zivSaveSettings. Equal
    // text is therefore left alone, and other text is copied before the old one is given up. A
    // null pointer keeps the present expression.
    if (const char16_t* expression = record.expression; expression && text.expression != expression)
        text.expression = std::u16string(expression);
    if (const char16_t* format = record.format)
        text.keepDisplayFormat(format);
}

RFGraphAxisSettings zivSaveSettings(const BGRAXIS& axis) {
    // Limits are written only if they were fixed by hand, and only in the form that fits the data
    // type. The other form stays 0 or empty.
    const bool hasNumbers = !axis.autoScale && axis.dataType() == RFValueType::number;
    const bool hasDates = !axis.autoScale && rfIsDateTime(axis.dataType());
    // The title is borrowed as well: the record is good only as long as the axis keeps it.
    return {.title = axis.title.c_str(),
            .auto_scale = axis.autoScale,
            .minimum = hasNumbers ? axis.minimum : 0,
            .maximum = hasNumbers ? axis.maximum : 0,
            .round_to = axis.roundTo,
            .major_divisions = int16_t(axis.majorDivisions),
            .minor_divisions = int16_t(axis.minorDivisions),
            .value_type = int32_t(axis.valueKind),
            .scale_type = int32_t(axis.scale),
            .frame = int32_t(axis.frame),
            .primary_line = int32_t(axis.primaryLine),
            .secondary_line = int32_t(axis.secondaryLine),
            .major_grid_line = int32_t(axis.majorGridLine),
            .minor_grid_line = int32_t(axis.minorGridLine),
            .drop_lines = int32_t(axis.dropLines),
            .origin_line = int32_t(axis.originLine),
            .major_tic = int32_t(axis.majorTick),
            .minor_tic = int32_t(axis.minorTick),
            .shade_back_edge = axis.shadeBackEdge,
            .labels = zivSaveSettings(axis.labelText),
            .title_text = zivSaveSettings(axis.titleText),
            .data_type = int32_t(axis.dataType()),
            .round_to_unit = int32_t(axis.roundToUnit()),
            .label_every_n = axis.labelEveryN,
            .minimum_date_time = recordOf(hasDates ? axis.minimumDateTime : RFValue()),
            .maximum_date_time = recordOf(hasDates ? axis.maximumDateTime : RFValue())};
}

void zivApplySettings(BGRGRAPH& graph, BGRAXIS& axis, const RFGraphAxisSettings& record) {
    // The texts may be the axis' own: they are taken before a new data type changes them.
    axis.title = std::u16string(rfHostText(record.title));
    zivApplySettings(axis.labelText, record.labels);
    zivApplySettings(axis.titleText, record.title_text);
    // As an unsigned number -1 is 4294967295, so one comparison rejects negative types along with
    // those that are too large. The axis then keeps its type.
    if (uint32_t(record.data_type) <= uint32_t(RFValueType::time))
        graph.SetDataType(axis.kind, RFValueType(record.data_type));
    axis.SetRoundToUnit(BGRUnit(record.round_to_unit));

    axis.autoScale = record.auto_scale;
    // Both forms are cleared first, so that no limit of an earlier data type stays behind.
    axis.minimum = axis.maximum = 0;
    axis.minimumDateTime = axis.maximumDateTime = {};
    // Copied out of the packed record, because bit_cast takes its argument by reference.
    const RFDateTimeValue first = record.minimum_date_time, last = record.maximum_date_time;
    // Goes by the type that the axis has now, so the data type must be set before the limits.
    if (!axis.autoScale && rfIsDateTime(axis.dataType()))
        axis.SetMinMaxDateTime(std::bit_cast<RFDateTime>(first), std::bit_cast<RFDateTime>(last));
    else if (!axis.autoScale)
        axis.SetMinMaxValue(record.minimum, record.maximum);

    axis.roundTo = record.round_to;
    axis.labelEveryN = record.label_every_n;
    // Undoes the narrowing in zivSaveSettings: 40000 divisions are stored as -25536 and come back
    // as 40000.
    axis.majorDivisions = uint16_t(record.major_divisions);
    axis.minorDivisions = uint16_t(record.minor_divisions);
    axis.valueKind = BGRValueKind(record.value_type);
    axis.scale = BGRScale(record.scale_type);
    axis.frame = BGRLineStyle(record.frame);
    axis.primaryLine = BGRLineStyle(record.primary_line);
    axis.secondaryLine = BGRLineStyle(record.secondary_line);
    axis.majorGridLine = BGRLineStyle(record.major_grid_line);
    axis.minorGridLine = BGRLineStyle(record.minor_grid_line);
    axis.dropLines = BGRLineStyle(record.drop_lines);
    axis.originLine = BGRLineStyle(record.origin_line);
    axis.majorTick = BGRTick(record.major_tic);
    axis.minorTick = BGRTick(record.minor_tic);
    axis.shadeBackEdge = record.shade_back_edge;
    graph.EnsureDefaultExpressions();
    // The fields above were set directly, so the chart learns of the change only here.
    graph.markChanged();
}

std::shared_ptr<BGRGRAPH> zivMakeGraph(const BGRHome& home, const BGRGRAPHSETTINGS& record) {
    const uint32_t background = zivResolveSysColor(record.background);
    const QMCPPDRAWCONTEXT colors = {zivResolveSysColor(record.color), background,
                                     record.use_defaults ? zivShadeOf(background) : zivResolveSysColor(record.shade)};
    const auto graph = std::make_shared<BGRGRAPH>(home, CVSize{record.width, record.height}, colors);
    // With defaults only the size, the colour and the background of the record count; everything
    // below is skipped.
    if (record.use_defaults) {
        graph->ApplyDefaults();
        return graph;
    }
    graph->SetGraphType(BGRGraphType(record.graph_type));
    graph->new3DRendering = record.new_3d_rendering;
    graph->border = record.border;
    graph->legend.position = BGRLegendPlace(record.legend);
    // Percent become a share: 25 is 0.25, and 140 counts as 100.
    graph->overlap = std::clamp(int(record.overlap), 0, 100) / 100.;
    graph->SetGap(record.gap);
    graph->SetElevation(record.elevation);
    graph->SetRotation(record.rotation);
    graph->SetPerspective(record.perspective);
    graph->SetDepth(record.depth);
    graph->nullDataPlotOption = record.null_data_plot_option;
    graph->title = rfHostText(record.title);
    // The record of the legend's text serves twice, for the default text and for the legend.
    zivApplySettings(graph->defaultText, record.legend_text);
    zivApplySettings(graph->legend.text, record.legend_text);
    zivApplySettings(graph->titleText, record.title_text);
    zivApplySettings(graph->pieText, record.pie_text);
    // The axes need the chart as well, because a data type is set through it.
    zivApplySettings(*graph, graph->seriesAxis, record.series_axis);
    zivApplySettings(*graph, graph->categoryAxis, record.category_axis);
    zivApplySettings(*graph, graph->valueAxis, record.value_axis);
    graph->categories.SetSort(BGRSort(record.category_sort));
    // Stored for later: AddSeries looks at this order for each series that it puts in.
    graph->SetSeriesSort(BGRSort(record.series_sort));
    // The chart has no handle yet. It lives only as long as the caller holds it or registers it.
    return graph;
}

std::optional<RFValue> zivValueFromVmValue(const RFGraphValue& record) {
    // A value that is marked as null is a valid answer, unlike the empty optional below.
    if (record.flags & 1)
        return RFValue();
    RFValue value = zivValueOf(viewOf(record));
    // Null without the mark means that the record could not be used: a missing address, an unknown
    // type, a number that is not finite or a day that does not exist.
    return value.isNull() ? std::nullopt : std::optional(std::move(value));
}
