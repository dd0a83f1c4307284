/*
 * Prepares a report so that its next retrieve hands on each portion of rows instead of waiting for
 * all of them. Both public functions first ask canPassRows and then leave a function in the
 * RFPassingRows state; the retrieve calls it with the table of rows and a next() that brings the
 * following portion. The first portion is already in the table at that call, so each loop here
 * takes first and asks for more afterwards.
 */
#include "rf/output/saveas/passing_rows.h"

#include "include/rowframe/generate.h"
#include "platform/files.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/above/passing_rows.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/json/export.h"
#include "rf/json/format.h"
#include "rf/output/saveas/facade.h"
#include "rf/output/saveas/stored_data.h"
#include "runtime/text/utf8.h"

// An array of rows, without those brackets that each portion has for itself.
static bool writeJson(std::u16string_view name, const RFColumnTable& rows, const std::function<bool()>& next) {
    CVOutputFile file(name);
    bool isSound = file.write("[");
    bool isFirst = true;
    CJsonSaxGenerator out;
    std::string portion;
    do {
        out.Clear();
        portion.clear();
        rfJsonRowExportRange(out, rows.instance, {}, RFJsonForm::plain);
        shrAppendUtf8(portion, out.GetText());
        // In a do loop this goes on to the condition, so the next portion is still fetched.
        if (portion.empty())
            continue;
        // Cuts the first and last character of each portion: [{"a":1}] and [{"a":2}] become
        // [{"a":1},{"a":2}]. The first portion skips the comma, because the exchange gives false
        // once and so ends the || only later.
        isSound = isSound && (std::exchange(isFirst, false) || file.write(",")) &&
                  file.write(std::string_view(portion).substr(1, portion.size() - 2));
    } while (isSound && next());
    // The file is committed only after the closing bracket, so a stopped or failed run commits
    // nothing.
    return isSound && file.write("]") && file.commit();
}

// Also forgets what was wanted before.
static bool canPassRows(RFInstance& instance) {
    // Cleared before the checks, so a refusal does not leave an earlier function waiting for the
    // next retrieve.
    instance.states.of<RFPassingRows>() = {};
    const RFTableKind kind = instance.report->table ? instance.report->table->kind : RFTableKind::none;
    return (kind == RFTableKind::select || kind == RFTableKind::procedure) && !rfDerivationOf(instance) &&
           rfRowsStayAsTheyCome(instance);
}

bool rfPassRowsOn(RFInstance& instance, std::function<bool(RFInstance&)> take) {
    if (!canPassRows(instance))
        return false;
    // The function is copied into the state, as it is called after this call has returned. The
    // result is true when the rows ran out and false when take wanted no more.
    instance.states.of<RFPassingRows>().take = [take](const RFColumnTable& rows, const std::function<bool()>& next) {
        bool isWanted = true;
        do
            isWanted = take(rows.instance);
        while (isWanted && next());
        return isWanted;
    };
    return true;
}

bool rfPassRowsTo(RFInstance& instance, const RFSaveAsInfo& info) {
    const RFSaveAsType* const type = rfSaveAsType(instance, info.format);
    const bool isJson = info.format == RF_ROWS_AS_JSON;
    // A number without a type or table counts as records, which the choice below refuses.
    const ShrExportKind kind = type && type->table ? ShrExportKindOf(*type->table) : ShrExportKind::records;
    const bool isWorkbook = kind == ShrExportKind::workbook;
    // JSON and workbooks have conditions of their own; among the other formats, only those written
    // as lines can start before all rows are known.
    const bool takesRows = isJson       ? rfJsonServes(instance)
                           : isWorkbook ? rfHasRowsAloneInWorkbook(instance, info.hasFields)
                                        : kind == ShrExportKind::lines;
    if (!canPassRows(instance) || !takesRows)
        return false;
    RFPassingRows& passing = instance.states.of<RFPassingRows>();
    passing.keepsLook = isWorkbook;
    // Runs during the later retrieve: info is copied for that, while the instance is held by
    // reference and has to live until then.
    passing.take = [&instance, info, isJson](const RFColumnTable& rows, const std::function<bool()>& next) {
        return rfWriteFile(info.file, [&] {
                   const bool isDone =
                       isJson ? writeJson(info.file, rows, next) : rfSavePassingRows(instance, rows, next, info);
                   return isDone ? 1 : RF_FAILED;
               }) > 0;
    };
    return true;
}
