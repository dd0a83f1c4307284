/*
 * Visits the output settings of a report and reads a statement into a setting that the caller may
 * then put in place.
 */
#include "rf/engine/definition/output/output_settings.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"

// The list is kept by hand: a new member of RFOutputSettings is not visited until it is added
// here, at its place in the written order.
void RFOutputSettings::forEach(const std::function<void(RFOutputSetting&)>& visit) const {
    for (RFOutputSetting* setting : std::initializer_list<RFOutputSetting*>{
             htmlTable.get(), htmlGen.get(), xhtmlGen.get(), cssGen.get(), xmlGen.get(), xsltGen.get(), jsGen.get(),
             xmlExport.get(), xmlImport.get(), pdfExport.get(), xhtmlExport.get()})
        visit(*setting);
}

RFOutputSettings& rfOutputSettings(RFCompileContext& context) {
    return *context.instance.report->output;
}

// Defaults come before parsing, so that the statement can override them, and settle comes after,
// once all values are known. A failed parse leaves isGiven false.
bool rfSyntaxParseOutputInto(RFCompileContext& context, RFOutputSetting& fresh) {
    fresh.startStatement();
    if (!fresh.attributes().parse(context, fresh))
        return false;
    fresh.settle();
    fresh.isGiven = true;
    return true;
}
