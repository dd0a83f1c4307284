#include "rf/engine/definition/statements.h"

#include "rf/engine/common/instance.h"
#include "rf/engine/definition/data_statement.h"
#include "rf/engine/definition/group.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table.h"
#include "rf/engine/definition/tree.h"
#include "rf/output/settings/output_settings.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

bool parseNothing(RFCompileContext&) {
    return true;
}

bool parseHeader(RFCompileContext& context) {
    return rfSyntaxParseHeader(context, context.level);
}

// In the order of the lower-cased keywords. A statement without a reader fails the compile.
constexpr RFStatement kStatements[] = {
    {u"bitmap"},
    {u"button"},
    {u"column"},
    {u"combine", parseNothing},
    {u"compute"},
    {u"crosstab"},
    {u"cssgen", rfSyntaxParseOutput<&RFOutputSettings::cssGen>},
    {u"custom"},
    {u"data", rfSyntaxParseData},
    {u"detail", rfSyntaxParseDetail},
    {u"ellipse"},
    {u"export.pdf", rfSyntaxParseOutput<&RFOutputSettings::pdfExport>},
    {u"export.xhtml", rfSyntaxParseOutput<&RFOutputSettings::xhtmlExport>},
    {u"export.xml", rfSyntaxParseOutput<&RFOutputSettings::xmlExport>},
    {u"footer", rfSyntaxParseFooter},
    {u"graph"},
    {u"group", rfSyntaxParseGroup},
    {u"groupbox"},
    {.keyword = u"header", .parseSettings = parseHeader, .takesLevel = true},
    {u"htmlgen", rfSyntaxParseOutput<&RFOutputSettings::htmlGen>},
    {u"htmltable", rfSyntaxParseOutput<&RFOutputSettings::htmlTable>},
    {u"import.xml", rfSyntaxParseOutput<&RFOutputSettings::xmlImport>},
    {u"inkpic"},
    {u"jsgen", rfSyntaxParseOutput<&RFOutputSettings::jsGen>},
    {u"line"},
    {u"ole"},
    {u"oval"},
    {u"rectangle"},
    {u"report"},
    {u"roundrectangle"},
    {u"rowframe", rfSyntaxParseRowframe},
    {u"sparse", rfSyntaxParseSparse},
    {u"summary", rfSyntaxParseSummary},
    {u"table", rfSyntaxParseTable},
    {u"tableblob"},
    {u"tablecolumn"},
    {u"text"},
    {u"tree", rfSyntaxParseTree},
    {u"viewport3d", rfSyntaxParseViewport3D},
    {u"xhtmlgen", rfSyntaxParseOutput<&RFOutputSettings::xhtmlGen>},
    {u"xmlgen", rfSyntaxParseOutput<&RFOutputSettings::xmlGen>},
    {u"xsltgen", rfSyntaxParseOutput<&RFOutputSettings::xsltGen>},
};

} // namespace

const RFStatement* rfStatementOf(std::u16string_view keyword) {
    auto isBefore = [](const RFStatement& statement, std::u16string_view word) {
        return ShrCompareIgnoringCase(statement.keyword, word) < 0;
    };
    auto found = std::lower_bound(std::begin(kStatements), std::end(kStatements), keyword, isBefore);
    bool isFound = found != std::end(kStatements) && ShrEqualsIgnoringCase(found->keyword, keyword);
    return isFound ? found : nullptr;
}

RFGob* rfSyntaxAddObjectToBand(RFCompileContext& context, std::unique_ptr<RFGob> object) {
    if (!object->band) {
        context.fail();
        return nullptr;
    }
    RFGob& added = *object;
    context.instance.rowframe->IndexObjectName(added);
    added.band->objects.push_back(std::move(object));
    return &added;
}
