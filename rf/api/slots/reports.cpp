// Slots: reports come and go, answer questions and are changed.
#include "platform/rows_by.h"
#include "rf/api/slots/adapters.h"
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <numeric>

namespace {

// The laid-out height counts only when the band sizes itself and that height is above 0. Before a
// layout, or for a band of fixed size, the defined height answers.
int32_t heightOf(const RFBand& band) {
    return band.heightAutosize && band.laidOutHeight > 0 ? band.laidOutHeight : band.height;
}

// Null when there is no such row.
const RFRowLayout* laidOut(RFRowframe& report, int32_t row) {
    const RFDataBuffer& rows = report.instance.columns->primary;
    // The order matters: a stale layout is renewed first, then the rows are measured, and only
    // then is a row's layout read.
    if (report.instance.isLayoutStale)
        report.Relayout(true);
    rfLayoutOf(report.instance).measureAllRows();
    // Callers count rows from 1 and the buffer counts from 0, so row 1 reads layout(0).
    return rows.isRowNumber(row) ? &rows.layout(row - 1) : nullptr;
}

// Takes the measured height of this row's group header or trailer. The band's defined height
// stands in when there is no layout, no entry for the level or an entry of 0 or less.
int32_t groupBandHeight(const RFBand& band, const RFRowLayout* layout) {
    const std::vector<int32_t>* heights = nullptr;
    if (layout && band.heightAutosize && band.kind == RFBandKind::groupHeader && layout->headers)
        heights = &layout->headers->heights;
    if (layout && band.heightAutosize && band.kind == RFBandKind::groupTrailer && layout->groupBreak)
        heights = &layout->groupBreak->trailerHeights;
    // A negative index turns into a huge size_t and fails the size test below, so it also ends at
    // the defined height.
    const size_t level = size_t(band.index);
    return heights && level < heights->size() && (*heights)[level] > 0 ? (*heights)[level] : band.height;
}

// Names are compared exactly, so the caller passes them in lower case. An unknown name gives 0,
// and so does "detail" for a row that does not exist.
int32_t bandHeight(RFRowframe& report, const std::u16string& name, int32_t row) {
    // Done for each name, also for bands that do not depend on a row, so that a stale layout is
    // renewed before a height is read.
    const RFRowLayout* layout = laidOut(report, row);
    if (name == u"detail")
        return layout ? report.instance.units.fromPixelsY(layout->height) : 0;
    if (name == u"header" || name == u"footer" || name == u"summary")
        return heightOf(name == u"header"   ? *report.headers.front()
                        : name == u"footer" ? *report.footer
                                            : *report.summary);
    for (const auto& group : report.groups) {
        // Levels count from 0 and names from 1: the group of level 0 answers to "header.1" and
        // "trailer.1".
        const std::u16string number = ShrIntegerText(group->level + 1);
        if (name == u"header." + number || name == u"trailer." + number)
            return groupBandHeight(name[0] == u'h' ? group->header : group->trailer, layout);
    }
    return 0;
}

} // namespace

namespace RFSemanticFunctions {

int32_t Compile(RFText definition, char16_t* error, RFInstance** made) {
    return RFExternalFunctions::Compile(definition, error, nullptr, nullptr, made);
}

int32_t Describe(RFInstance* instance, RFText request, char16_t** answer) {
    return rfSlotDoes(instance,
                      [&](RFRowframe& report) { rfPutOwn(answer, rfDescribe(rfHandleOf(report.instance), request)); });
}

int32_t DescribeForWindow(RFWindow window, RFText request, char16_t** answer) {
    return Describe(rfControlReport(window), request, answer);
}

int32_t Modify(RFInstance* instance, RFText request, char16_t** error) {
    return rfSlotDoes(instance,
                      [&](RFRowframe& report) { rfPutOwn(error, rfModify(rfHandleOf(report.instance), request)); });
}

int32_t ModifyForWindow(RFWindow window, RFText request, char16_t** error) {
    return Modify(rfControlReport(window), request, error);
}

} // namespace RFSemanticFunctions

namespace RFExternalFunctions {

// Returns 1 whatever rfCompile gives, so the return value says nothing about the definition.
// Without made, nothing is compiled.
int32_t Compile(RFText definition, char16_t* error, void* host, void*, RFInstance** made) {
    if (made)
        *made = rfCompile(definition, error, host);
    return 1;
}

int32_t InitRuntime(RFInstance* instance) {
    RFRowframe* report = rfLiveReport(instance);
    // An instance without a control is marked as a data store before InitRuntime, so that the
    // start already sees the mark.
    if (report && !rfControlOf(*instance))
        instance->isDataStore = true;
    return report && report->InitRuntime();
}

int32_t IsValid(RFInstance* instance, RFWindow window, int32_t* flag) {
    // The window is looked up only when no instance is given. The validity goes into the flag; the
    // return value only tells whether there was a flag to fill.
    rfPut(flag, rfLiveReport(instance ? instance : rfControlReport(window)) != nullptr);
    return flag != nullptr;
}

int32_t Destroy(RFInstance* instance) {
    return rfFree(instance);
}

// Unlike Destroy, this answers 1 whatever rfFree returns.
int32_t Free(RFInstance* instance) {
    rfFree(instance);
    return 1;
}

int32_t GetPresentationCode(RFInstance* instance, int32_t* code) {
    static constexpr CVRowsBy<RFPresentation, int32_t> kCodes({1, 2, 6, 4, 8, 9, 0, 0, 10, 11});
    constexpr int32_t kSideBySide = 7;
    return rfSlotGives(instance, code, [&](RFRowframe& report) {
        // Several rows per detail override the table: with rowsPerDetail 3 a style gives 7, but
        // the label style keeps its own code from kCodes.
        const RFPresentation style = report.instance.presentation;
        return report.instance.rowsPerDetail > 1 && style != RFPresentation::label ? kSideBySide : kCodes[style];
    });
}

int32_t GetGroupCount(RFInstance* instance, int32_t* count) {
    return rfSlotGives(instance, count, [&](RFRowframe& report) { return report.groups.size(); });
}

// Two groups already make a layout count as not empty, even if their bands hold no objects. Page
// header, footer and summary are not looked at.
int32_t IsLayoutEmpty(RFInstance* instance, int32_t* flag) {
    return rfSlotGives(instance, flag, [&](RFRowframe& report) {
        const auto isEmpty = [](const auto& group) {
            return group->header.objects.empty() && group->trailer.objects.empty();
        };
        return report.detail->objects.empty() && report.groups.size() <= 1 &&
               std::ranges::all_of(report.groups, isEmpty);
    });
}

int32_t GetBandHeight(RFInstance* instance, RFText band, int32_t row, int32_t* height) {
    return rfSlotGives(instance, height,
                       [&](RFRowframe& report) { return bandHeight(report, ShrLower(rfHostText(band)), row); });
}

// A suppressed header counts only where its group begins.
int32_t SumGroupHeadersAtRow(RFInstance* instance, int32_t row, int32_t* height) {
    return rfSlotGives(instance, height, [&](RFRowframe& report) {
        const RFRowLayout* layout = laidOut(report, row);
        // -1 stands for no group that begins here. With firstBeginning 1, suppressed headers of
        // levels 1 and 2 count and that of level 0 does not. Without a layout, each header counts.
        const int firstBeginning = layout && layout->groupBreak ? layout->groupBreak->firstBeginning : -1;
        int64_t sum = 0;
        for (const auto& group : report.groups)
            if (!layout || !group->suppressesHeader || (firstBeginning >= 0 && group->level >= firstBeginning))
                sum += groupBandHeight(group->header, layout);
        return sum;
    });
}

} // namespace RFExternalFunctions
