// Describe and Modify of "rowframe.…": finds the part of the report that a path names.
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Ties the name of a part to the function that finds it in a given report. answerAllNames uses
// what find returns without testing it for null, so a part that a report can be without must have
// isListed set to false.
struct Part {
    std::u16string_view name;
    RFObject* (*find)(RFRowframe&); // null: the report has none
    bool isListed = true;
};

// The pointer to member is a template argument, so each setting gets a plain function that fits
// Part::find. The report's output must exist, as it is used unchecked.
template <auto Setting>
RFObject* output(RFRowframe& report) {
    return (report.output.get()->*Setting).get();
}

// In the order in which "attributes" names what can be asked of them.
constexpr Part kParts[] = {
    {u"detail", [](RFRowframe& report) -> RFObject* { return report.detail.get(); }},
    {u"footer", [](RFRowframe& report) -> RFObject* { return report.footer.get(); }},
    {u"header", [](RFRowframe& report) -> RFObject* { return report.headers.front().get(); }},
    {u"summary", [](RFRowframe& report) -> RFObject* { return report.summary.get(); }},
    {u"table", [](RFRowframe& report) -> RFObject* { return report.table.get(); }},
    {u"htmltable", output<&RFOutputSettings::htmlTable>},
    {u"htmlgen", output<&RFOutputSettings::htmlGen>},
    {u"export.xml", output<&RFOutputSettings::xmlExport>},
    {u"import.xml", output<&RFOutputSettings::xmlImport>},
    {u"export.xhtml", output<&RFOutputSettings::xhtmlExport>},
    {u"export.pdf", output<&RFOutputSettings::pdfExport>},
    {u"cssgen", output<&RFOutputSettings::cssGen>},
    {u"jsgen", output<&RFOutputSettings::jsGen>},
    {u"xhtmlgen", output<&RFOutputSettings::xhtmlGen>},
    {u"xmlgen", output<&RFOutputSettings::xmlGen>},
    {u"xsltgen", output<&RFOutputSettings::xsltGen>},
    {u"tree", [](RFRowframe& report) -> RFObject* { return report.tree.get(); }, false}, // named even if there is none
    {u"viewport3d", [](RFRowframe& report) -> RFObject* { return &report.viewport3D; }, false},
};

// A null part means that the path names none. The attribute is a view into the text given to
// splitPath and must not outlive it.
struct Path {
    const Part* part = nullptr;
    std::u16string_view attribute;
};

// "detail.color" is the colour of the detail band, "export.pdf.method" the method of the PDF settings.
Path splitPath(std::u16string_view path) {
    size_t dot = path.find(u'.');
    std::u16string_view first = path.substr(0, dot);
    // The names of these parts have two words, so they end at the second dot. In
    // "export.pdf.method" the dot moves from position 6 to 10, which gives the part "export.pdf"
    // and the attribute "method".
    if (dot != path.npos && (first == u"export" || first == u"import"))
        dot = path.find(u'.', dot + 1);
    // A path without a dot, or "export.pdf" with nothing behind it, has no attribute and so names
    // no part.
    if (dot == path.npos)
        return {};
    auto part = std::find_if(std::begin(kParts), std::end(kParts),
                             [&](const Part& candidate) { return candidate.name == path.substr(0, dot); });
    return part == std::end(kParts) ? Path() : Path{part, path.substr(dot + 1)};
}

// Unlike Path it owns its attribute, which is put together from two pieces of the path.
struct GroupPath {
    RFGroup* group = nullptr;
    std::u16string attribute;
};

bool isGroupPath(std::u16string_view path) {
    size_t dot = path.find(u'.');
    // A digit right behind the first dot marks a group, as in "header.2.height". The size is
    // checked first, so that "header." does not read past its end.
    return dot != path.npos && dot + 1 < path.size() && ShrIsDigit(path[dot + 1]);
}

// "trailer.2.height" is the trailer height of the second group.
GroupPath splitGroupPath(const RFRowframe& report, std::u16string_view path) {
    size_t dot = path.find(u'.');
    size_t end = path.find(u'.', dot + 1);
    std::u16string_view band = path.substr(0, dot);
    // A group has only these two bands, and an attribute must follow the number: "detail.1.color"
    // and "header.2" give no group, and the callers then fail.
    if (end == path.npos || (band != u"header" && band != u"trailer"))
        return {};
    auto number = RFValue::parse(path.substr(dot + 1, end - dot - 1), RFValueType::longInteger);
    if (!number || number->view().longInteger > int32_t(report.groups.size()))
        return {};
    size_t index = size_t(std::max(number->view().longInteger, 1)) - 1;
    // The number is cut out, so for "trailer.2.height" the group is asked for "trailer.height".
    return {report.groups[index].get(), std::u16string(band) + std::u16string(path.substr(end))};
}

struct IndexedBand {
    RFBand* band = nullptr;
    std::u16string attribute;
};

// The rest of "header[2].height".
IndexedBand readIndexedBand(const RFRowframe& report, ShrTokenizer& scanner) {
    // isIndexed has put this bracket back, so it is read again here. Bracket, number, bracket, dot
    // and word must follow in this order.
    scanner.accept(u'[');
    auto digits = scanner.next(ShrTokenClass::integer);
    auto number = digits ? RFValue::parse(*digits, RFValueType::longInteger) : std::nullopt;
    if (!number || !scanner.accept(u']') || !scanner.expect(ShrTokenClass::dot))
        return {};
    auto attribute = scanner.next(ShrTokenClass::word);
    if (!attribute)
        return {};
    // The request counts from 1 and index from 0, so "header[2]" is the header whose index is 1,
    // wherever it stands in the list. A number that no header has gives no band.
    for (const auto& header : report.headers)
        if (header->index + 1 == number->view().longInteger)
            return {header.get(), ShrLower(*attribute)};
    return {};
}

bool isIndexed(std::u16string_view path, ShrTokenizer& scanner) {
    // The word ends before the bracket, so the index is still in the scanner and not in the path.
    // It is taken on trial and put back, which leaves the scanner as it was for whoever reads
    // next.
    bool isIndex = path == u"header" && scanner.accept(u'[');
    if (isIndex)
        scanner.unget();
    return isIndex;
}

// For places where nobody is left to ask: notMine becomes failed, so that the caller does not pass
// the question on.
RFOutcome orFailed(RFOutcome outcome) {
    return outcome == RFOutcome::done ? outcome : RFOutcome::failed;
}

void answerAllNames(RFDescribeContext& context, RFRowframe& report) {
    std::vector<std::u16string> all;
    auto add = [&](const RFObject& object, std::u16string_view prefix) {
        // The prefix makes each name one that can be asked as it stands: "detail." and "color"
        // give "detail.color".
        for (std::u16string_view name : object.attributes().listedNames())
            all.push_back(std::u16string(prefix).append(name));
    };
    add(report, u"");
    for (const Part& part : kParts)
        if (part.isListed)
            add(*part.find(report), std::u16string(part.name) + u".");
    // The tree is not a listed part and may be missing from the report, so its names come from
    // this function and not from the object.
    for (std::u16string& name : rfTreeAttributeNames())
        all.push_back(std::move(name));
    context.answerNames({all.begin(), all.end()});
}

bool isRichTextOnly(const RFRowframe& report, std::u16string_view name) {
    // Describe fails for such names, while ModifySetting accepts them and then puts the old
    // settings back.
    return name.starts_with(u"richtext.") && report.instance.presentation != RFPresentation::richText;
}

// Names that begin with "crosstab." fail in all other reports, and "crosstab.staticmode" fails in a crosstab that has
// neither templates nor static mode.
bool lacksCrosstab(const RFRowframe& report, std::u16string_view name) {
    const RFDerivation* derivation = rfDerivationOf(report.instance);
    return name.starts_with(u"crosstab.") &&
           (!derivation ||
            (name == u"crosstab.staticmode" && !derivation->designCopy() && !derivation->isInStaticMode()));
}

bool isPresentedAs(const RFRowframe& report, std::initializer_list<RFPresentation> any) {
    return std::find(any.begin(), any.end(), report.instance.presentation) != any.end();
}

// Fields of the rich-text style may have no position and size. Every other style needs them, so a report that changes
// its style gets them here.
void placeFields(RFModifyContext& context, RFRowframe& report) {
    report.forEachObject([&](RFGob& object) {
        if (!object.isField())
            return;
        auto& field = static_cast<RFBoxGob&>(object);
        using enum RFAxis;
        // Each member is paired with the axis for which its zero is compiled. Values that are set
        // already stay, and if compiling fails the member stays null.
        for (const auto& [member, axis] : {std::pair(&field.x, horizontal), std::pair(&field.y, vertical),
                                           std::pair(&field.width, horizontal), std::pair(&field.height, vertical)})
            if (!*member)
                *member = context.compileProperty(u"0", RFExprKind::longInteger, axis).value_or(nullptr);
    });
}

} // namespace

// Tries the spellings in turn: "header[2].height" by index, "header.2.height" by group, then the
// extensions, the parts and the report's own attributes. Only notMine passes the question on; done
// and failed end it. The group has to be tested before splitPath, which would read
// "header.2.height" as the part "header" with the attribute "2.height".
RFOutcome RFRowframe::Describe(RFDescribeContext& context, std::u16string_view path) const {
    if (isIndexed(path, context.scanner)) {
        IndexedBand indexed = readIndexedBand(*this, context.scanner);
        return indexed.band ? orFailed(indexed.band->Describe(context, indexed.attribute)) : RFOutcome::failed;
    }
    if (isGroupPath(path)) {
        GroupPath split = splitGroupPath(*this, path);
        return split.group ? orFailed(split.group->Describe(context, split.attribute)) : RFOutcome::failed;
    }
    if (path == u"attributes") {
        answerAllNames(context, const_cast<RFRowframe&>(*this));
        return RFOutcome::done;
    }
    if (lacksCrosstab(*this, path))
        return RFOutcome::failed;
    if (RFOutcome outcome = instance.extensions.reportAnswers.describe(context, *this, path);
        outcome != RFOutcome::notMine)
        return outcome;
    if (Path split = splitPath(path); split.part) {
        const RFObject* part = split.part->find(const_cast<RFRowframe&>(*this));
        // A part that the report does not have is answered with "?" and counts as done, so the
        // questions behind it are still answered.
        if (!part) {
            context.answerText(u"?");
            return RFOutcome::done;
        }
        if (RFOutcome outcome = part->Describe(context, split.attribute); outcome != RFOutcome::notMine)
            return outcome;
    }
    // Also reached when a part was found but did not know the attribute; the whole path is then
    // looked up among the report's own.
    return isRichTextOnly(*this, path) ? RFOutcome::failed : orFailed(attributes().describe(context, *this, path));
}

RFOutcome RFRowframe::Modify(RFModifyContext& context, std::u16string_view path) {
    if (isIndexed(path, context.scanner)) {
        IndexedBand indexed = readIndexedBand(*this, context.scanner);
        // This form takes its own "=", because its index and attribute stand in the scanner before
        // it.
        bool isSound = indexed.band && context.acceptEquals();
        return isSound ? orFailed(indexed.band->Modify(context, indexed.attribute)) : RFOutcome::failed;
    }
    // Cleared first, so that a path without an index does not keep one from an earlier statement.
    // The index and the "=" are read before the path is taken apart, so the branches below find
    // the scanner at the value.
    context.index = 0;
    if (!rfReadIndex(context.scanner, context.index) || !context.acceptEquals())
        return RFOutcome::failed;
    if (isGroupPath(path)) {
        GroupPath split = splitGroupPath(*this, path);
        return split.group ? orFailed(split.group->Modify(context, split.attribute)) : RFOutcome::failed;
    }
    // The parts come before the extensions here, the other way round than in Describe, and a
    // missing part fails, since nothing is there to take the value.
    if (Path split = splitPath(path); split.part) {
        RFObject* part = split.part->find(*this);
        RFOutcome outcome = part ? part->Modify(context, split.attribute) : RFOutcome::failed;
        if (outcome != RFOutcome::notMine)
            return outcome;
    }
    if (lacksCrosstab(*this, path))
        return RFOutcome::failed;
    const RFOutcome outcome = instance.extensions.reportAnswers.modify(context, *this, path);
    return outcome == RFOutcome::notMine ? ModifySetting(context, path) : outcome;
}

RFOutcome RFRowframe::ModifySetting(RFModifyContext& context, std::u16string_view name) {
    if (isPresentedAs(*this, {RFPresentation::crosstab}) && (name == u"processing" || name == u"readonly"))
        return RFOutcome::failed;

    // Some presentations accept settings that they have no use for.
    bool isUseless = isRichTextOnly(*this, name) ||
                     (name == u"zoom" && isPresentedAs(*this, {RFPresentation::graph, RFPresentation::ole}));
    if (isUseless) {
        // The value is still read in the usual way, so a bad one fails and the scanner gets past
        // it. Afterwards both settings are put back: "zoom=50" on a graph report at 100 succeeds
        // and leaves 100.
        RFRichTextSettings richText = settings.richText;
        int zoom = instance.units.zoom;
        RFOutcome outcome = attributes().modify(context, *this, name);
        settings.richText = std::move(richText);
        instance.units.zoom = zoom;
        return orFailed(outcome);
    }

    bool wasPreview = instance.units.isPreview;
    RFOutcome outcome = attributes().modify(context, *this, name);
    bool needsPreview = isPresentedAs(*this, {RFPresentation::label}) || !nestedReports.empty();
    // Label reports and reports with nested ones cannot leave the preview: the flag is set again
    // and the statement fails. Only a change from on to off counts, so a report that was not in
    // preview passes.
    if (wasPreview && !instance.units.isPreview && needsPreview) {
        instance.units.isPreview = true;
        return RFOutcome::failed;
    }
    // Done for any name that begins this way, without looking at the outcome.
    if (name.starts_with(u"print"))
        UpdatePrintMetrics();
    return orFailed(outcome);
}

void RFRowframe::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    settleSettings();
    if (attribute.name == u"processing")
        placeFields(context, *this);
    // This can only turn the flag on; taking the pointer away later does not clear it.
    instance.tracksPointer |= settings.pointer != nullptr;
    if (attribute.effects.has(RFModifyEffect::recompileDrawing))
        ++instance.metricsGeneration;
    // A negative zoom asks to fit the window: -1 sets the flag and 80 clears it. Zero clears it
    // too, as settleSettings has made it 100 by now.
    if (attribute.name == u"print.preview.zoom")
        settings.print.previewFitsWindow = settings.print.previewZoom < 0;
}

// Brings values that a request may set freely back into range. It changes nothing when run twice,
// so it can follow every change.
void RFRowframe::settleSettings() {
    // Modes outside 1 to 6 become 0: 6 stays, 7 and -1 do not.
    if (settings.background.brushMode < 1 || settings.background.brushMode > 6)
        settings.background.brushMode = 0;
    // Keeps the low 16 bits and reads them as signed, so 65535 is kept as -1.
    settings.grid.lineColor = int16_t(settings.grid.lineColor);
    // At least one copy is printed: 0 and -3 both become 1.
    settings.print.copies = std::max<int16_t>(settings.print.copies, 1);
    if (instance.units.zoom == 0)
        instance.units.zoom = 100;
    // Only zero is replaced. Negative values have to pass, because afterChange reads them as
    // fitting the window.
    if (settings.print.previewZoom == 0)
        settings.print.previewZoom = 100;
}
