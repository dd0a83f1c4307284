/*
 * Maps the keyword of a statement to the function that reads it, and puts the objects read into
 * their bands. A lookup asks the statements added by extensions first and then the built-in table,
 * which is searched by halves and so depends on its order. Settings readers write straight into
 * the report, while object readers return an object that still has to be handed to
 * rfSyntaxAddObjectToBand. That second step gives it a place, an entry in the name index and its
 * connection to the report.
 */
#include "rf/engine/definition/statements.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/table/data_statement.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/group_box.h"
#include "rf/engine/objects/kinds/line.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/objects/kinds/shapes.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/objects/nested/report_object.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Gives `combine` a reader, so that the keyword is accepted without any effect on the report. With
// no reader it would fail the compile, as `tablecolumn` does.
bool parseNothing(RFCompileContext&) {
    return true;
}

// Fits the header's reader, which wants the level as an argument, to the signature that the table
// asks for.
bool parseHeader(RFCompileContext& context) {
    return rfSyntaxParseHeader(context, context.level);
}

// In the order of the lower-cased keywords. A statement without a reader fails the compile.
constexpr RFStatement kStatements[] = {
    {.keyword = u"bitmap", .parseObject = rfSyntaxParseObject<RFBitmapGob>},
    {.keyword = u"button", .parseObject = rfSyntaxParseObject<RFButtonGob>},
    {.keyword = u"column", .parseObject = rfSyntaxParseObject<RFColumnGob>},
    {u"combine", parseNothing},
    {.keyword = u"compute", .parseObject = rfSyntaxParseObject<RFComputeGob>},
    {u"cssgen", rfSyntaxParseOutput<&RFOutputSettings::cssGen>},
    {u"data", rfSyntaxParseData},
    {u"detail", rfSyntaxParseDetail},
    {.keyword = u"ellipse", .parseObject = rfSyntaxParseObject<RFEllipseGob>},
    {u"export.pdf", rfSyntaxParseOutput<&RFOutputSettings::pdfExport>},
    {u"export.xhtml", rfSyntaxParseOutput<&RFOutputSettings::xhtmlExport>},
    {u"export.xml", rfSyntaxParseOutput<&RFOutputSettings::xmlExport>},
    {u"footer", rfSyntaxParseFooter},
    {u"group", rfSyntaxParseGroup},
    {.keyword = u"groupbox", .parseObject = rfSyntaxParseObject<RFGroupBoxGob>},
    {.keyword = u"header", .parseSettings = parseHeader, .takesLevel = true},
    {u"htmlgen", rfSyntaxParseOutput<&RFOutputSettings::htmlGen>},
    {u"htmltable", rfSyntaxParseOutput<&RFOutputSettings::htmlTable>},
    {u"import.xml", rfSyntaxParseOutput<&RFOutputSettings::xmlImport>},
    {u"jsgen", rfSyntaxParseOutput<&RFOutputSettings::jsGen>},
    {.keyword = u"line", .parseObject = rfSyntaxParseObject<RFLineGob>},
    {.keyword = u"oval", .parseObject = rfSyntaxParseObject<RFEllipseGob>},
    {.keyword = u"rectangle", .parseObject = rfSyntaxParseObject<RFRectGob>},
    {.keyword = u"report", .parseObject = rfSyntaxParseObject<RFReportGob>},
    {.keyword = u"roundrectangle", .parseObject = rfSyntaxParseObject<RFRoundRectGob>},
    {u"rowframe", rfSyntaxParseRowframe},
    {u"sparse", rfSyntaxParseSparse},
    {u"summary", rfSyntaxParseSummary},
    {u"table", rfSyntaxParseTable},
    {u"tablecolumn"},
    {.keyword = u"text", .parseObject = rfSyntaxParseObject<RFTextGob>},
    {u"tree", rfSyntaxParseTree},
    {u"viewport3d", rfSyntaxParseViewport3D},
    {u"xhtmlgen", rfSyntaxParseOutput<&RFOutputSettings::xhtmlGen>},
    {u"xmlgen", rfSyntaxParseOutput<&RFOutputSettings::xmlGen>},
    {u"xsltgen", rfSyntaxParseOutput<&RFOutputSettings::xsltGen>},
};

} // namespace

// An extension can replace a built-in statement by adding one with the same keyword, because its
// entry is found first. A keyword without a reader, such as `tablecolumn`, is still found, so
// callers must check the readers as well as null.
const RFStatement* rfStatementOf(const RFInstance& instance, std::u16string_view keyword) {
    for (const RFStatement& added : instance.extensions.statements)
        if (ShrEqualsIgnoringCase(added.keyword, keyword))
            return &added;
    auto isBefore = [](const RFStatement& statement, std::u16string_view word) {
        return ShrCompareIgnoringCase(statement.keyword, word) < 0;
    };
    // This gives the first keyword that is not before the word, which need not be the word itself:
    // "tables" ends up at `text`. Hence the comparison that follows. An entry out of order could
    // be missed.
    auto found = std::lower_bound(std::begin(kStatements), std::end(kStatements), keyword, isBefore);
    bool isFound = found != std::end(kStatements) && ShrEqualsIgnoringCase(found->keyword, keyword);
    return isFound ? found : nullptr;
}

// Leaves out entries without a reader. The pointers lead into the built-in table and into the
// instance's extensions, so they must not be used after those are gone or changed.
std::vector<const RFStatement*> rfStatements(const RFInstance& instance) {
    std::vector<const RFStatement*> statements;
    for (const std::span<const RFStatement> table :
         {std::span<const RFStatement>(kStatements), instance.extensions.statements})
        for (const RFStatement& statement : table)
            if (statement.parseObject || statement.parseSettings)
                statements.push_back(&statement);
    return statements;
}

// Settings statements give null here too, as they have no `parseObject`. The "(" is consumed
// before the reader starts, because readers begin behind it. The object is not in any band yet.
std::unique_ptr<RFGob> rfSyntaxReadObject(RFCompileContext& context) {
    auto keyword = context.scanner.next(ShrTokenClass::word);
    const RFStatement* statement = keyword ? rfStatementOf(context.instance, *keyword) : nullptr;
    bool isObject = statement && statement->parseObject && context.scanner.expect(ShrTokenClass::open);
    return isObject ? statement->parseObject(context) : nullptr;
}

// The order counts: the band must be known before the object can be inserted, and the object must
// have its final owner before it is indexed and joined. Without a band the compile fails and the
// object is destroyed on return.
RFGob* rfSyntaxAddObjectToBand(RFCompileContext& context, std::unique_ptr<RFGob> object) {
    // Fields of the rich-text style name no band: the text says where they stand.
    if (!object->band && object->isField() && context.instance.presentation == RFPresentation::richText)
        object->band = context.instance.report->detail.get();
    if (!object->band) {
        context.refuse(u"\"band\" is missing.");
        context.fail();
        return nullptr;
    }
    // Objects that are copies for further labels stay behind those of the definition.
    auto& objects = object->band->objects;
    // Steps back over the copies at the end. With two objects of the definition and three copies,
    // `place` goes from 5 to 2, and the new object becomes the third, ahead of the copies.
    auto place = objects.end();
    while (place != objects.begin() && place[-1]->flags.has(RFObjectFlag::labelCopy))
        --place;
    // Refers to the object, not to the pointer in the vector, so it stays valid when later
    // insertions move the pointers.
    RFGob& added = **objects.insert(place, std::move(object));
    context.instance.report->IndexObjectName(added);
    added.join(context);
    return &added;
}
