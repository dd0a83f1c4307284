/*
 * Reads, answers and writes the templates that XML and XHTML exports carry, and the choice of one
 * by name. Codecs that need more than one field go from the member to its owner with ownerAs; thus
 * kTemplates asks the export for a new template of its kind and appends it to the list. Writing
 * goes through that list again, and Describe picks an entry by its number. The import owns no
 * templates and chooses among those of the XML export.
 */
#include "rf/engine/definition/output/templates.h"

#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using rfattribute::ownerAs;

// The source of a template ends without the blank that other values have behind them.
constexpr RFAttributeCodec kSource = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* member) {
        return rfattribute::kText.parse(context, attribute, member);
    },
    [](RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
        rfattribute::kText.describe(context, attribute, member);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        const auto& source = *static_cast<const std::u16string*>(member);
        // An empty source leaves the whole attribute out. The text goes out raw, so it has to be
        // escaped here to keep its quotes from ending the value.
        if (!source.empty())
            writer.raw(std::u16string(name) + u"=\"" + rfSyntaxEscapeText(source) + u"\"");
    }};

constexpr RFAttribute kXmlTemplate[] = {
    text<&RFXMLTemplate::comment>(u"comment"),
    text<&RFXMLTemplate::encoding>(u"encoding"),
    text<&RFXMLTemplate::internalSubset>(u"internalsubset"),
    text<&RFXMLTemplate::name>(u"name"),
    text<&RFXMLTemplate::publicId>(u"publicid"),
    text<&RFXMLTemplate::systemId>(u"systemid"),
    custom<&RFXMLTemplate::xml>(u"xml", kSource),
    text<&RFXMLTemplate::options>(u"options"),
};

constexpr RFAttribute kXhtmlTemplate[] = {
    text<&RFXHTMLTemplate::comment>(u"comment"),
    text<&RFXHTMLTemplate::name>(u"name"),
    custom<&RFXHTMLTemplate::xhtml>(u"xhtml", kSource),
};

// A name must be that of a template. What an expression will give is not known yet.
bool isTemplateName(const RFProperty& useTemplate, const RFExportTemplates& templates) {
    // No property and an empty source pass, so a request can take the choice away. A tab marks a
    // source with an expression, which is accepted without a look at the templates.
    return !useTemplate || useTemplate->source.empty() || useTemplate->source.find(u'\t') != std::u16string::npos ||
           rfFindTemplate(templates, useTemplate->source);
}

constexpr RFAttributeCodec kUseTemplate = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        // The row in kChoice names no member, so the codec works on the statement as a whole. It
        // needs that anyway, as choices() depends on the kind of statement.
        auto& choice = *ownerAs<RFTemplateChoice>(member);
        auto name = context.readProperty(RFExprKind::text);
        // A request for a template that does not exist changes nothing, but is no error.
        if (name && (!context.isModifying() || isTemplateName(*name, choice.choices(context.instance))))
            choice.useTemplate = std::move(*name);
        // Success means that a value could be read, not that it was taken.
        return name.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerProperty(ownerAs<RFTemplateChoice>(member)->useTemplate.get());
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        writer.property(name, ownerAs<RFTemplateChoice>(member)->useTemplate.get());
    },
    [](const RFAttribute& attribute, void* member, const RFPropertyVisitor& visit) {
        visit(ownerAs<RFTemplateChoice>(member)->useTemplate, attribute);
    }};

// Definitions must open even when a template in them is broken: it is left out, up to its ")".
constexpr RFAttributeCodec kTemplates = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        // Without an opening parenthesis there is no template to read. That is no error, and
        // nothing is added.
        if (!context.scanner.expect(ShrTokenClass::open))
            return true;
        auto& choice = *ownerAs<RFTemplateExport>(member);
        auto read = choice.newTemplate();
        // The template joins the list only when its attributes and the ")" were both read.
        // Otherwise it is dropped with all it had taken so far.
        if (read->attributes().parse(context, *read) && context.scanner.expect(ShrTokenClass::close)) {
            choice.templates.push_back(std::move(read));
            return true;
        }
        // Skips token by token until a ")" has been consumed, so that reading can go on behind it.
        // The test for the end is needed: a text that stops inside the template would never leave
        // this loop, and it is the one case that fails the definition.
        while (!context.scanner.expect(ShrTokenClass::close))
            if (context.scanner.expect(ShrTokenClass::end))
                return false;
            else
                context.scanner.next(context.scanner.peek());
        return true;
    },
    nullptr,
    [](RFSyntaxWriter& writer, std::u16string_view, const RFAttribute&, const void* member) {
        // Each template writes its own " template=(", so the name passed in is not used. The order
        // of the list is kept, and with it the numbers by which requests reach the templates.
        for (const auto& one : ownerAs<RFTemplateExport>(member)->templates)
            one->WriteSyntax(writer);
    }};

constexpr RFAttributeCodec kTemplateCount = {nullptr,
                                             [](RFDescribeContext& context, const RFAttribute&, const void* member) {
                                                 context.answerInteger(
                                                     int64_t(ownerAs<RFTemplateExport>(member)->templates.size()));
                                             },
                                             nullptr};

constexpr RFAttribute kChoice[] = {
    custom(u"usetemplate", kUseTemplate).spelled(u"useTemplate").with([](RFAttribute& attribute) {
        attribute.kind = RFExprKind::text;
    })};
// Requests can neither add nor change a template through this row; they can only ask. The count
// comes from the list and has no field of its own.
constexpr RFAttribute kBrought[] = {
    custom(u"template", kTemplates).notModifiable(),
    custom(u"templatecount", kTemplateCount).answersOnly(),
};

constexpr RFKeyword kMetadata[] = {{u"XMLNone!", 0}, {u"XMLSchema!", 1}, {u"XMLDTD!", 2}};
constexpr RFKeyword kSavedMetadata[] = {{u"MetaDataInternal!", 0}, {u"MetaDataExternal!", 1}};

constexpr RFAttribute kXmlExport[] = {
    switchProperty<&RFXMLExport::headGroups>(u"headgroups").spelled(u"headGroups"),
    switchProperty<&RFXMLExport::includesWhitespace>(u"includewhitespace"),
    switchProperty<&RFXMLExport::expandsEmptyTags>(u"expandemptytags").unlisted().unwritten(),
    enumeration<&RFXMLExport::metadata>(u"metadatatype", kMetadata),
    enumeration<&RFXMLExport::savesMetadataApart>(u"savemetadata", kSavedMetadata),
};

// A request without a name fails, but has taken the old one away.
constexpr RFAttributeCodec kTraceFile = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* member) {
        static_cast<std::u16string*>(member)->clear();
        return rfattribute::kText.parse(context, attribute, member);
    },
    [](RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
        rfattribute::kText.describe(context, attribute, member);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* member) {
        rfattribute::kText.write(writer, name, attribute, member);
    }};

// The row for the file is built as an ordinary text, which ties it to its member, and then gets
// kTraceFile in place of the usual codec.
constexpr RFAttribute kXmlImport[] = {
    yesNo<&RFXMLImport::traces>(u"trace"),
    text<&RFXMLImport::traceFile>(u"tracefile").with([](RFAttribute& row) { row.codec = &kTraceFile; }),
};

} // namespace

// Names are compared exactly, with upper and lower case distinct, and the first of two equal names
// wins. The pointer belongs to the list and lasts only as long as that template; null means there
// is none.
const RFExportTemplate* rfFindTemplate(const RFExportTemplates& templates, std::u16string_view name) {
    auto found = std::find_if(templates.begin(), templates.end(), [&](const auto& one) { return one->name == name; });
    return found == templates.end() ? nullptr : found->get();
}

void RFExportTemplate::WriteSyntax(RFSyntaxWriter& writer) const {
    // The blank in front separates this template from what was written before it, be it an
    // attribute or another template.
    writer.raw(u" template=(");
    attributes().write(writer, *this);
    writer.raw(u")");
}

const RFAttributeTable& RFXMLTemplate::attributes() const {
    static const RFAttributeTable table({own<RFXMLTemplate>(kXmlTemplate)});
    return table;
}

const RFAttributeTable& RFXHTMLTemplate::attributes() const {
    static const RFAttributeTable table({own<RFXHTMLTemplate>(kXhtmlTemplate)});
    return table;
}

// Answers "template[n].attribute" itself and leaves other names to the base class. The name alone,
// without a bracket, succeeds with no answer text.
RFOutcome RFTemplateExport::Describe(RFDescribeContext& context, std::u16string_view name) const {
    ShrTokenizer& scanner = context.scanner;
    if (name != u"template")
        return RFTemplateChoice::Describe(context, name);
    if (!scanner.accept(u'['))
        return RFOutcome::done;
    auto digits = scanner.next(ShrTokenClass::integer);
    auto number = digits ? RFValue::parse(*digits, RFValueType::longInteger) : std::nullopt;
    if (!number || !scanner.accept(u']') || !scanner.expect(ShrTokenClass::dot))
        return RFOutcome::failed;
    auto attribute = scanner.next(ShrTokenClass::word);
    // An empty list puts "?" into the answer and still fails below, since no index is less than a
    // size of 0.
    if (templates.empty())
        context.answerText(u"?");
    // Requests count from 1, so template[2] is index 1. Zero and negative numbers are raised to 1
    // and give the first template; a number above the size fails.
    size_t index = size_t(std::max(number->view().longInteger, 1)) - 1;
    if (!attribute || index >= templates.size())
        return RFOutcome::failed;
    // The word is put in lower case because the tables hold their names that way. Whatever a
    // template does not answer with done becomes a failure of the whole request.
    RFOutcome outcome = templates[index]->Describe(context, ShrLower(*attribute));
    return outcome == RFOutcome::done ? outcome : RFOutcome::failed;
}

// The rows come from three classes, and each own<> has to name the class whose members its rows
// point to. The table is built at the first call and shared by all objects of the class.
const RFAttributeTable& RFXMLExport::attributes() const {
    static const RFAttributeTable table(
        {own<RFTemplateChoice>(kChoice), own<RFXMLExport>(kXmlExport), own<RFTemplateExport>(kBrought)});
    return table;
}

const RFAttributeTable& RFXHTMLExport::attributes() const {
    static const RFAttributeTable table({own<RFTemplateChoice>(kChoice), own<RFTemplateExport>(kBrought)});
    return table;
}

const RFAttributeTable& RFXMLImport::attributes() const {
    static const RFAttributeTable table({own<RFTemplateChoice>(kChoice), own<RFXMLImport>(kXmlImport)});
    return table;
}

// Follows the report to its XML export without tests on the way, so all of these must exist before
// a choice is checked.
const RFExportTemplates& RFXMLImport::choices(const RFInstance& instance) const {
    return instance.report->output->xmlExport->templates;
}
