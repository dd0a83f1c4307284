/*
 * Reads and writes the `rowframe` statement, which fills the settings of the report as a whole.
 * Reading first takes the settings back to their defaults, then lets the attribute table put the
 * statement's values over them, and only after a successful parse settles what follows from them.
 * Writing goes through the same table.
 */
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "vm/context.h"

#include <utility>

namespace {

void startAgain(RFRowframe& report) {
    // Numbers and flags fall back to their defaults, but the texts moved back below outlast a
    // statement that leaves them out: `copies` of 3 becomes 1, `documentName` stays.
    RFReportSettings old = std::exchange(report.settings, {});
    report.settings.pointer = std::move(old.pointer);
    report.settings.print.documentName = std::move(old.print.documentName);
    report.settings.print.printerName = std::move(old.print.printerName);
    report.settings.print.fileName = std::move(old.print.fileName);
    report.settings.print.pageRange = std::move(old.print.pageRange);
    report.settings.label.name = std::move(old.label.name);
    report.settings.richText.initialFile = std::move(old.richText.initialFile);
    report.settings.oleClientClass = std::move(old.oleClientClass);
    report.settings.oleClientName = std::move(old.oleClientName);
    report.settings.sparse = std::move(old.sparse);
    report.settings.hasDynamicCrosstab = old.hasDynamicCrosstab;

    report.instance.presentation = RFPresentation::simple;
    report.instance.rowsPerDetail = 1;
    report.instance.isQuiet = report.instance.host && report.instance.host->isQuiet;
    report.instance.units.kind = RFUnitKind::engine;
    report.instance.units.isPreview = false;
}

} // namespace

bool rfSyntaxParseRowframe(RFCompileContext& context) {
    RFRowframe& report = *context.instance.report;
    startAgain(report);
    if (!report.attributes().parse(context, report))
        return false;
    report.settleSettings();
    // Only ever switched on here, so a tracking that something else asked for survives a report
    // without a pointer.
    report.instance.tracksPointer |= report.settings.pointer != nullptr;
    ++report.instance.metricsGeneration;
    return true;
}

void rfSyntaxWriteRowframe(RFSyntaxWriter& writer, const RFRowframe& report) {
    writer.raw(u"rowframe ( ");
    report.attributes().write(writer, report);
    writer.raw(u")\r\n");
}
