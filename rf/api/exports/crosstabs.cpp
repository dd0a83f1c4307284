/*
 * Generates a new report from one that holds a crosstab and opens a window for it. The lists of
 * columns, rows and values come from the report itself or from a model, which is first checked
 * against the source and then handed to one of the modifying calls. Static crosstabs collect their
 * column keys from the source beforehand, while dynamic ones are generated without keys. Two
 * further functions compare source rows for sorting and run the dialog.
 */
#include "include/rowframe/crosstabs.h"

#include "resources/dialogs/tables.h"
#include "rf/api/entry.h"
#include "rf/control/dialogs/dialogs.h"
#include "rf/control/dialogs/report_dialog.h"
#include "rf/crosstab/crosstab_report.h"
#include "rf/crosstab/generator.h"
#include "rf/crosstab/grid.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/host/host_text.h"
#include "runtime/live.h"

#include <list>

// Lists that a later modifying call applies. The model refers to its report without owning it, so
// it must not outlive it. `live` registers the address, by which `modify` can check a pointer from
// the host before using it.
struct RFCrosstabModel {
    RFCrosstabModel(RFInstance& old, RFCrosstabTexts lists) : old(old), lists(std::move(lists)) {}

    RFInstance& old;
    const RFCrosstabTexts lists;
    ShrLive<RFCrosstabModel> live{this};
};

namespace {

constexpr std::u16string_view kNoSource =
    u"The crosstab has no source, or its columns, rows and values are no expressions of it.";

// A linked list, because hosts keep pointers to the models and these must stay valid when more are
// added.
struct Models {
    std::list<RFCrosstabModel> all;
};

// Null when the host names one that is not there.
std::shared_ptr<RFInstance> sourceOf(RFInstance& instance, RFInstance* named) {
    return !named ? rfCrosstabSourceOf(instance) : rfLiveReport(named) ? rfCrosstabSourceOf(*named) : nullptr;
}

// Without a model the lists of the report's own crosstab apply, and without a source the report's
// usual one.
struct Request {
    bool isDynamic;
    const RFCrosstabModel* model = nullptr;
    RFInstance* source = nullptr;
};

std::unique_ptr<RFInstance> generate(RFInstance& instance, const Request& request, bool& isTruncated) {
    // Checks both reports, since the model and its lists belong to the old one. It must pass
    // before `texts` below is taken from the model.
    const auto stopIfEnded = [&] {
        instance.stopIfEnded();
        if (request.model)
            request.model->old.stopIfEnded();
    };
    const std::shared_ptr<RFInstance> source = sourceOf(instance, request.source);
    stopIfEnded();
    const RFCrosstabTexts& texts = request.model ? request.model->lists : rfFindCrosstabObject(instance)->lists;
    const auto lists = source ? RFCrosstabLists::compile(*source, texts) : std::nullopt;
    if (!lists)
        return nullptr;
    if (RFCrosstabRF* crosstab = RFCrosstabRF::of(instance); crosstab && !request.isDynamic)
        crosstab->tellOfNewColumns();
    instance.stopIfEnded();
    RFCrosstabGrid grid(*source, *lists);
    // Only a static crosstab needs the keys now. They are collected before `isTruncated` is read,
    // because the collecting is what can run into the limit.
    if (!request.isDynamic)
        grid.CollectColumnKeys(true);
    stopIfEnded();
    isTruncated = grid.isTruncated();
    // The looks are taken from the model's report, otherwise from this one if it is already a
    // crosstab, otherwise from none.
    const RFInstance* old = request.model ? &request.model->old : RFCrosstabRF::of(instance) ? &instance : nullptr;
    if (old && rfDesignCopyOf(*old))
        old = &RFCrosstabRF::of(*old)->looks();
    return rfGenerateCrosstab({instance, *source, *lists, request.isDynamic ? nullptr : &grid.keys, old});
}

// Stores the lists of columns, rows and values. A crosstab that is already shown takes new lists only if it is dynamic,
// since its columns must be made anew.
void takeLists(RFInstance& instance, const RFCrosstabTexts& lists, const Request& request) {
    if (RFCrosstabRF* crosstab = RFCrosstabRF::of(instance)) {
        if (request.model && request.isDynamic)
            crosstab->redefine(lists);
        return;
    }
    rfFindCrosstabObject(instance)->lists = lists;
    // Once set, the mark stays, even if a static crosstab is made from the same report later.
    instance.report->settings.hasDynamicCrosstab |= request.isDynamic;
}

// Returns 0 on failure. `*made` is written only after generating has succeeded, so earlier
// failures leave it untouched.
RFWindow make(RFInstance* instance, RFInstance** made, const Request& request) noexcept {
    constexpr uint32_t kPopUp = 0x80000000;
    const RFExportedCall call;
    try {
        if (!rfLiveReport(instance))
            return rfNoteNoReport(), 0;
        if (!made || !rfFindCrosstabObject(*instance))
            return rfRefuse(0, made ? u"The report has no crosstab." : kNoPlace);
        bool isTruncated = false;
        std::unique_ptr<RFInstance> crosstab = generate(*instance, request, isTruncated);
        if (crosstab)
            takeLists(*instance, rfFindCrosstabObject(*crosstab)->lists, request);
        if (isTruncated)
            rfWarnOfColumnLimit(*instance);
        if (!crosstab)
            return rfRefuse(0, kNoSource);
        crosstab->libraries = instance->libraries;
        *made = crosstab.release();
        // A crosstab made from a data store becomes a data store as well.
        return rfCreateWindow(u"cvrf", nullptr, kPopUp | (instance->isDataStore ? uint32_t(RF_DATA_STORE) : 0), 0, 0, 0,
                              0, 0, nullptr, nullptr, *made);
    } catch (...) {
        return rfNoteException(), 0;
    }
}

RFWindow modify(RFInstance* instance, RFInstance** made, const Request& request) {
    return ShrLive<RFCrosstabModel>::find(request.model)
               ? make(instance, made, request)
               : rfRefuse(0, u"There is no such model of a crosstab, or its report is gone.");
}

} // namespace

RFWindow rfCrosstabDef(RFInstance* instance, RFInstance** made) {
    return make(instance, made, {.isDynamic = false});
}

RFWindow rfCrosstabDefDynamic(RFInstance* instance, RFInstance** made) {
    return make(instance, made, {.isDynamic = true});
}

RFCrosstabModel* rfCrosstabBuildModel(RFInstance* old, const char16_t* columns, const char16_t* rows,
                                      const char16_t* values, RFInstance* source, RFInstance* compiler) {
    return rfWithReport<RFCrosstabModel*>(old, nullptr, [&](RFRowframe&) -> RFCrosstabModel* {
        const RFCrosstabTexts texts{std::u16string(rfHostText(columns)), std::u16string(rfHostText(rows)),
                                    std::u16string(rfHostText(values))};
        // An explicit source is preferred to `compiler`, and if both are null the report's own
        // source is used.
        const auto names = rfFindCrosstabObject(*old) ? sourceOf(*old, source ? source : compiler) : nullptr;
        old->stopIfEnded();
        // Compiling serves as a check only. The texts are kept, and `generate` compiles them again
        // against the source of its own request.
        if (!names || !RFCrosstabLists::compile(*names, texts))
            return rfRefuse(nullptr, kNoSource);
        return &old->states.of<Models>().all.emplace_back(*old, texts);
    });
}

RFWindow rfCrosstabModifyDynamic(RFInstance* instance, RFInstance** made, RFCrosstabModel* model, RFInstance* source) {
    return modify(instance, made, {true, model, source});
}

RFWindow rfCrosstabModifyStatic(RFInstance* instance, RFInstance** made, RFCrosstabModel* model, RFInstance* source) {
    return modify(instance, made, {false, model, source});
}

void rfDeleteCrosstabSourceList(RFInstance*, const void* list) {
    rfStgFree(0, static_cast<char16_t*>(const_cast<void*>(list)));
}

// Compares two source rows by the key of one level. The answer is 0, as for equal keys, whenever
// something needed is missing. If both directions are marked, the column wins.
int32_t rfCrosstabSortCmp(const RFCrosstabSortContext* context, int32_t row, int32_t otherRow) {
    return rfWithReport<int32_t>(context ? context->report : nullptr, 0, [&](RFRowframe& report) {
        const RFCrosstabGob* object = rfFindCrosstabObject(report.instance);
        const auto source =
            object && (context->by_column || context->by_row) ? rfCrosstabSourceOf(report.instance) : nullptr;
        const auto lists = source ? RFCrosstabLists::compile(*source, object->lists) : std::nullopt;
        if (!lists)
            return 0;
        const std::vector<RFProperty>& keys = context->by_column ? lists->columns : lists->rows;
        const size_t level = size_t(context->by_column ? context->column_level : context->row_level);
        const RFColumnTable& table = *source->columns;
        // Levels count from 0. A negative one becomes huge as `size_t` and is refused here too.
        if (level >= keys.size() || !table.primary.isRowNumber(row) || !table.primary.isRowNumber(otherRow))
            return 0;
        // Hosts count rows from 1 and the evaluation from 0, so row 5 is evaluated as 4.
        const RFValue first = rfExprEvaluate(*keys[level], {*source, table, row - 1});
        return rfCrosstabCompareKeys(first, rfExprEvaluate(*keys[level], {*source, table, otherRow - 1}));
    });
}

int64_t rfCrosstabDLG(RFWindow window) {
    // The comparison reduces the dialog's result to 1 for a positive number and 0 for everything
    // else, including failures.
    return rfWithWindow<int64_t>(window, 0, [](RFRowframe& report) { return rfCrosstabDialog(report.instance); }) > 0;
}

int64_t rfCrosstabDlgProc(RFWindow, uint32_t message, int64_t first, int64_t) {
    const RFExportedCall call;
    return RFReportDialog::procedure(crosstabDialog::kTable, message, first);
}
