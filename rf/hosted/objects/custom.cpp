/*
 * Defines the attributes of custom controls and draws such a control in a row. Painting finds the
 * first object for the same column, takes the control's class from the root element of that
 * object's markup, and opens a container for it. It then sets the items and content properties,
 * draws the control and releases the container. Two attribute tables are built from the same
 * sections: one to parse, answer and write, the other just to list names.
 */
#include "rf/hosted/objects/custom.h"

#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/hosted/controls/container.h"
#include "runtime/text/text.h"
#include "vm/call.h"

namespace {

using Wpf = RFWpfGob;

// Unlike for other objects, Modify does not accept "yes" or "no" here.
bool parseEnabled(RFCompileContext& context, const RFAttribute& attribute, void* member) {
    // A bare word is refused before the usual parser for properties sees it.
    return context.scanner.peek() != ShrTokenClass::word && rfattribute::kProperty.parse(context, attribute, member);
}

// None of its functions is set, so it suits only rows that are neither parsed, answered nor
// written.
constexpr RFAttributeCodec kNever = {};
constexpr RFAttribute kControl[] = {
    text<&Wpf::contentProperty>(u"contentproperty").statementOnly().unwritten(),
    text<&Wpf::itemsProperty>(u"itemsproperty").statementOnly().unwritten(),
    text<&Wpf::markup>(u"xaml").statementOnly().unwritten(),
    integer<&Wpf::column>(u"id").statementOnly().unwritten(),
    custom(u"keyclause", kNever).answersOnly().notDescribable(),
    custom(u"table", kNever).answersOnly().notDescribable(),
};
constexpr RFAttribute kFocus[] = {
    yesNoFlag<&RFGob::flags>(u"focusrectangle", RFObjectFlag::focusRectangle),
    tabSequence<&Wpf::tabSequence>(),
    {.name = u"enabled",
     .codec = &kPropertyReadBy<parseEnabled>,
     .member = rfattribute::memberOf<&Wpf::enabled>,
     .fallbackText = u"1"},
};

// Shared by both tables, so an attribute added here is also listed by Describe. Sections in looks
// come last.
RFAttributeTable tableWith(const std::vector<RFAttributeSection>& looks) {
    std::vector<RFAttributeSection> sections = {
        group<&Wpf::tooltip>(rfTooltipAttributes()).listedAt(2), own(rfBoxAttributes()), own(kControl),
        group<&Wpf::accessibility>(rfAccessibilityAttributes()).listedAt(0), own(kFocus)};
    sections.insert(sections.end(), looks.begin(), looks.end());
    return rfObjectAttributes({}, sections);
}

// The list of attributes in Describe has a background and a font, although the object has neither.
const RFAttributeTable& listedAttributes() {
    // Use this table for its names only. Its background and font rows refer to members of
    // RFTextGob, which an RFWpfGob does not have.
    static const RFAttributeTable table =
        tableWith({group<&RFTextGob::background>(rfBackgroundAttributes(), u"background.").listedAt(1),
                   group<&RFTextGob::font>(rfFontAttributes()).listedAt(3)});
    return table;
}

// The name of the root element without its namespace prefix.
std::u16string rootElementOf(std::u16string_view markup) {
    // Skips declarations and comments. For <?xml version="1.0"?><!-- a --><x:Gauge Width="3"> the
    // result is Gauge.
    for (size_t at = markup.find(u'<'); at != markup.npos; at = markup.find(u'<', at + 1)) {
        // Moves to the end of a comment, so that a tag inside it is not taken for the root. There
        // markup[at] is a hyphen, which fails the test below and lets the search go on. A comment
        // without an end gives an empty name.
        if (markup.substr(at).starts_with(u"<!--") && (at = markup.find(u"-->", at)) == markup.npos)
            break;
        const std::u16string_view name = markup.substr(at + 1, markup.find_first_of(u" \t\r\n/>", at) - at - 1);
        // Without a colon, npos + 1 wraps to 0 and the whole name is kept.
        if (markup[at] == u'<' && !name.starts_with(u'?') && !name.starts_with(u'!'))
            return std::u16string(name.substr(name.find(u':') + 1));
    }
    return {};
}

void setProperty(RFControlContainer& control, const std::u16string& name, const RFValue& value) {
    if (name.empty())
        return;
    const auto end = [](RFCall* call) { VmEndCall(*call); };
    RFCall record = {};
    // Owns no heap memory: it ends the call record when the function is left. It is declared
    // before the value made through that record, so the record is ended after the control has used
    // the value.
    const std::unique_ptr<RFCall, decltype(end)> memory(&record, end);
    const RFHostValue given = VmCall(record).make(value.view());
    const RFBusyControl busy(control);
    control.call(&RFHostedControl::set_property, name.c_str(), &given);
}

} // namespace

const RFAttributeTable& RFWpfGob::attributes() const {
    static const RFAttributeTable table = tableWith({});
    return table;
}

RFOutcome RFWpfGob::Describe(RFDescribeContext& context, std::u16string_view name) const {
    if (name == u"type")
        context.answerText(u"wpf");
    else if (name == u"attributes")
        context.answerNames(listedAttributes().listedNames());
    else
        return RFHostedGob::Describe(context, name);
    return RFOutcome::done;
}

void RFWpfGob::WriteSyntax(RFSyntaxWriter& writer) const {
    // The content and items properties, the markup and the id are marked as unwritten, so the
    // syntax does not carry them.
    writer.raw(u"text(");
    attributes().write(writer, *this);
    writer.raw(u"text=\"\" )\r\n");
}

void RFWpfGob::Paint(RFInstance& instance, int firstRow, CVDevice& device, const CVRect& place) {
    const RFColumnTable& table = *instance.columns;
    const int row = firstRow + rfPlaceInLine(*this);
    if (!table.primary.isRow(row) || column < 0 || column >= table.count())
        return;
    // All objects of one column use the markup and properties of the first.
    const RFWpfGob* first = nullptr;
    // This object matches too, so the search finds at least it, provided that the object belongs
    // to the report.
    instance.report->forEachObject([&](RFGob& object) {
        if (!first && object.kind == kind && static_cast<RFWpfGob&>(object).column == column)
            first = static_cast<RFWpfGob*>(&object);
    });
    const std::string bytes = ShrToUtf8(first->markup);
    const RFStoredObject object{rootElementOf(first->markup), bytes};
    std::shared_ptr<RFControlContainer> control = RFControlContainer::open(instance, object, {name});
    if (!control)
        return rfDrawLabelledFrame(instance, device, place, object.className);
    // The items go in before the content, so a control that looks its content up among its items
    // can find it.
    setProperty(*control, first->itemsProperty, RFValueView::ofText(table.columns[size_t(column)].values));
    setProperty(*control, first->contentProperty, table.primary.item(row, column));
    control->VmOleDraw(device, place);
    RFControlContainer::VmOleRelease(control);
}

void rfImageWpf(RFImageRecord record, RFWpfGob& object) {
    rfImageBox(record);
    // Offsets are fixed by the image format. Five texts of four bytes reach from 16 to 36, where
    // accessibility begins, and the column at 54 fills the last two of the 56 bytes in kWpfImage.
    record.texts(16, object.contentProperty, object.itemsProperty, object.markup, object.reservedTexts[0],
                 object.reservedTexts[1]);
    rfImageAccessibility(record.at(36), object.accessibility);
    record.expression(48, u"enabled");
    rfImageTabSequence(record.at(52), object.tabSequence);
    record.int16(54, object.column);
}
