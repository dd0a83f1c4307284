/*
 * Reads, describes and writes the attributes of a nested report object, and loads and ends its
 * child. The codecs at the top serve the attribute table: each parses a value from syntax or from
 * a request, answers queries and writes the syntax back. The object enters itself in the parent's
 * list of nested reports when it joins and leaves it on release. The child is made on the first
 * call of child() and gets a new number, by which the rows kept for an earlier child are
 * recognised as outdated.
 */
#include "rf/engine/objects/nested/report_object.h"

#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/objects/visitor.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <atomic>
#include <utility>

using rfattribute::ownerAs;

namespace {

// (("id"),("city")); the commas may be missing.
bool parseArguments(RFCompileContext& context, const RFAttribute& attribute, void* owner) {
    ShrTokenizer& scanner = context.scanner;
    context.want(uR"(a list like (("region")))");
    if (!scanner.expect(ShrTokenClass::open))
        return false;
    // Collected aside and moved to the object only after the last bracket, so a faulty list leaves
    // the old arguments untouched.
    std::vector<RFProperty> arguments;
    while (scanner.peek() == ShrTokenClass::open) {
        scanner.expect(ShrTokenClass::open);
        const std::optional<std::u16string> text = context.readText();
        const std::optional<RFProperty> argument = text ? context.compileProperty(*text, attribute.kind) : std::nullopt;
        // An argument that compiles to nothing is refused too, as an empty place would shift the
        // meaning of those after it.
        if (!argument || !*argument || !scanner.expect(ShrTokenClass::close))
            return false;
        arguments.push_back(*argument);
        // Accepted but not required: (("id")("city")) gives the same two arguments as the form
        // with a comma.
        scanner.accept(u',');
    }
    if (!scanner.expect(ShrTokenClass::close))
        return false;
    ownerAs<RFReportGob>(owner)->arguments = std::move(arguments);
    return true;
}

// Empty for none.
std::u16string argumentsText(const RFSyntaxWriter& writer, const void* owner) {
    // The first argument opens the outer bracket and the last line closes it: id gives (("id"),
    // city adds ,("city") and the end adds the final bracket. Without arguments no bracket is
    // written at all.
    std::u16string text;
    for (const RFProperty& argument : ownerAs<RFReportGob>(owner)->arguments) {
        text += text.empty() ? u"((\"" : u",(\"";
        text += rfSyntaxEscapeText(writer.renumbered(argument->source)) + u"\")";
    }
    return text.empty() ? text : text + u")";
}

// A list without arguments is described as "?" but left out of the syntax, since parsing demands a
// well-formed list. The visitor reaches every argument, so changes to expressions reach them as
// well.
constexpr RFAttributeCodec kArguments = {
    parseArguments,
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        const std::u16string text = argumentsText(RFSyntaxWriter(context.instance), owner);
        context.answerText(text.empty() ? u"?" : text);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        if (const std::u16string text = argumentsText(writer, owner); !text.empty())
            writer.word(name, text);
    },
    [](const RFAttribute& attribute, void* owner, const RFPropertyVisitor& visit) {
        for (RFProperty& argument : ownerAs<RFReportGob>(owner)->arguments)
            visit(argument, attribute);
    }};

// Requests change these in the detail band only.
bool parseOption(RFCompileContext& context, const RFAttribute& attribute, void* owner) {
    RFReportGob& object = *ownerAs<RFReportGob>(owner);
    const std::optional<bool> isOn = context.readBoolean();
    // In other bands a request succeeds without effect. Only a value that is no boolean makes it
    // fail.
    if (isOn && (!context.isModifying() || object.band->kind == RFBandKind::detail))
        object.options.set(RFReportOption(attribute.bit), *isOn);
    return isOn.has_value();
}

constexpr RFAttributeCodec kOption = {
    parseOption,
    [](RFDescribeContext& context, const RFAttribute& attribute, const void* owner) {
        context.answerYesNo(ownerAs<RFReportGob>(owner)->options.has(RFReportOption(attribute.bit)));
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* owner) {
        // An option that is off is written only when its attribute asks for that.
        const bool isOn = ownerAs<RFReportGob>(owner)->options.has(RFReportOption(attribute.bit));
        if (isOn || attribute.writesFallback)
            writer.word(name, isOn ? u"yes" : u"no");
    }};

// All options share one codec; the bit stored in the attribute tells it which of them is meant.
constexpr RFAttribute option(std::u16string_view name, RFReportOption bit) {
    return custom(name, kOption)
        .with([=](RFAttribute& attribute) { attribute.bit = uint32_t(bit); })
        .refreshes(RFModifyEffect::relayout);
}

bool parseCriteria(RFCompileContext& context, const RFAttribute&, void* owner) {
    // A request with something other than quoted text is taken as done: the token is consumed, so
    // that scanning can go on, and the old criteria stay.
    if (context.isModifying() && context.scanner.peek() != ShrTokenClass::quoted)
        return context.scanner.next(context.scanner.peek()), true;
    const std::optional<std::u16string> text = context.readText();
    // Text of nothing but tabs and line breaks counts as none. A single space is kept as it is.
    if (text)
        ownerAs<RFReportGob>(owner)->criteria = text->find_first_not_of(u"\t\r\n") == text->npos ? u"" : *text;
    return text.has_value();
}

// A request can only name a report that can be loaded. It is refused while somebody may work with the child.
bool parseDataObject(RFCompileContext& context, const RFAttribute&, void* owner) {
    RFReportGob& object = *ownerAs<RFReportGob>(owner);
    const std::optional<std::u16string> name = context.readText();
    if (!name)
        return false;
    if (context.isModifying()) {
        // Both tests come before the reset, so a refused name leaves the old child and its rows in
        // place. When a definition is first compiled, the name is stored unchecked and a failure
        // shows only on loading.
        if (context.instance.columns->rows().isInPass() ||
            !context.instance.extensions.loadReport(context.instance, *name))
            return false;
        object.ResetNestedData();
    }
    object.dataObject = *name;
    return true;
}

// One codec for both text attributes: they differ in the member and in how it is read, not in how
// they are described or written.
template <auto Member, auto Parse>
constexpr RFAttributeCodec kTextReadBy = {
    Parse,
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        const std::u16string& text = ownerAs<RFReportGob>(owner)->*Member;
        context.answerText(text.empty() ? u"?" : text);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        if (const std::u16string& text = ownerAs<RFReportGob>(owner)->*Member; !text.empty())
            writer.quoted(name, text);
    }};

constexpr RFAttribute kReport[] = {
    property<&RFReportGob::border>(u"border").refreshes({RFModifyEffect::horizontalExtent, RFModifyEffect::relayout}),
    option(u"trail_footer", RFReportOption::trailsFooter).alwaysWritten(),
    option(u"newpage", RFReportOption::startsPage),
    option(u"showbackground", RFReportOption::showsBackground),
    custom(u"criteria", kTextReadBy<&RFReportGob::criteria, parseCriteria>),
    custom(u"dataobject", kTextReadBy<&RFReportGob::dataObject, parseDataObject>).refreshes(RFModifyEffect::relayout),
    custom(u"nest_arguments", kArguments).with([](RFAttribute& attribute) { attribute.kind = RFExprKind::any; }),
};

constexpr RFAttribute kEnd[] = {
    yesNoFlag<&RFReportGob::flags>(u"focusrectangle", RFObjectFlag::focusRectangle),
    tabSequence<&RFReportGob::tabSequence>(),
    enabled<&RFReportGob::enabled>(),
};

// Counts over all parents and threads. The first child gets 1, so 0 means that the object never
// tried to load one.
std::atomic<uint64_t> lastChildNumber = 0;

} // namespace

RFReportGob::~RFReportGob() {
    ResetNestedData();
}

const RFAttributeTable& RFReportGob::attributes() const {
    // Built on the first call and shared by all report objects.
    static const RFAttributeTable table = rfObjectAttributes(
        RFObjectFlag::heightAutosize,
        {group<&RFReportGob::tooltip>(rfTooltipAttributes()).listedAt(1), own(rfBoxAttributes()), own(kReport),
         group<&RFReportGob::accessibility>(rfAccessibilityAttributes()).listedAt(0), own(kEnd)});
    return table;
}

int RFReportGob::Accept(IRFVisitor& visitor) {
    return visitor.VisitReport(*this);
}

// Whatever the syntax says, the object can be neither moved nor resized, and outside composite
// reports the footer option is switched on. The result is false in a crosstab, which cannot hold a
// nested report.
bool RFReportGob::finishStatement(RFCompileContext& context) {
    flags.set(RFObjectFlag::moveable, false);
    flags.set(RFObjectFlag::resizeable, false);
    if (context.instance.presentation != RFPresentation::composite)
        options.set(RFReportOption::trailsFooter);
    return context.instance.presentation != RFPresentation::crosstab && RFBoxGob::finishStatement(context);
}

// A report that has others inside is shown as it will be printed.
void RFReportGob::join(RFCompileContext& context) {
    RFBoxGob::join(context);
    RFInstance& parent = context.instance;
    parent.report->nestedReports.push_back(this);
    if (!parent.report->isStarted())
        return;
    parent.isLayoutStale = true;
    // The exchange stands last, so preview is switched on only for an outermost report that is not
    // printing, and the metrics are computed only when it was off before.
    if (!parent.isNestedChild && !parent.units.isPrinting && !std::exchange(parent.units.isPreview, true))
        parent.report->UpdatePrintMetrics();
}

void RFReportGob::Release(RFInstance& parent) {
    RFBoxGob::Release(parent);
    // The parent's list holds plain pointers, so the object must leave it here.
    std::erase(parent.report->nestedReports, this);
    parent.isLayoutStale = true;
}

// The child's pages depend on where the object stands.
void RFReportGob::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    if (attribute.axis != RFAxis::none || attribute.name == u"visible" || attribute.name == u"slideup")
        context.effects.set(RFModifyEffect::relayout);
    RFBoxGob::afterChange(context, attribute);
}

int32_t RFReportGob::GetRowWidth(RFInstance& parent, int row) const {
    // A copy on a sheet of labels uses the child of its original but a later row: row 10 with
    // slideGroup 3 asks for row 12.
    const RFNestedReport nested(defined(), rfNestedRowFor(*this, labelOriginal ? row + slideGroup - 1 : row));
    // A child that failed to get its rows keeps its full width, unlike one that has none.
    if (nested && nested.child().report->RowCount() == 0 && nested.entry().failure.empty())
        return 0;
    if (!nested || !flags.has(RFObjectFlag::slideLeft) || !rfIsGrid(nested.child().presentation))
        return GetWidth(parent, row);
    // The child's width is in its own report units, so the parent's units are copied and only
    // their kind is replaced for the conversion.
    RFUnits units = parent.units;
    units.kind = nested.child().units.kind;
    const RFNestedPlace& place = nested.entry().place;
    // Generation 0 means that this row was not laid out yet; until then the width of the child's
    // definition serves.
    return units.toPixelsX(place.generation > 0 ? place.contentWidth : nested.child().contentWidth);
}

RFInstance* RFReportGob::child() {
    // Set before the load, so a call from within it or after a failure returns what is there and
    // does not try again.
    if (std::exchange(m_wasLoaded, true))
        return loadedChild();
    RFInstance* const made = rfNestedCreateChildInstance(*this).release();
    m_child = made ? RFInstanceRef(*made) : RFInstanceRef();
    // The number rises even when nothing was made, so entries of an earlier child no longer match.
    m_childNumber = ++lastChildNumber;
    return made;
}

void RFReportGob::ResetNestedData() {
    // The reference is cleared before the child is ended, so code that runs during the ending
    // finds no child here. After that, child() may load again.
    RFInstance* const old = std::exchange(m_child, {}).get();
    m_wasLoaded = false;
    if (old)
        old->extensions.endReport(*old);
}

// With two reports in the header and one in the detail band, the second in the header gets 2 and
// the one in the detail band gets 1. The order is that of forEachObject, and 0 is returned when
// the object is not among them.
int RFReportGob::numberInBand() const {
    int count = 0, number = 0;
    band->instance.report->forEachObject([&](const RFGob& other) {
        count += other.kind == kind && other.band->kind == band->kind;
        number = &other == this ? count : number;
    });
    return number;
}
