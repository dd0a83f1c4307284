// The objects of a band in an image.
#include "rf/engine/definition/statements.h"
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
#include "rf/storage/image/places.h"

// The names stand without a prefix, so the caller decides where they lead: after rfImageBackground
// has set "background.", "color" is looked up as "background.color", and with an empty prefix as
// "color" itself. The order of the names is the layout, since each takes the next 4 bytes, 0 to 47
// in all.
void rfImageBandBackground(RFImageRecord record) {
    record.expressions(0, {u"brushmode", u"color", u"transparency", u"gradient.color", u"gradient.transparency",
                           u"gradient.angle", u"gradient.repetition.mode", u"gradient.repetition.count",
                           u"gradient.repetition.length", u"gradient.focus", u"gradient.scale", u"gradient.spread"});
}

void rfImageBackground(RFImageRecord record, RFGob& object) {
    record = record.of(object, u"background.");
    record.expression(0, u"mode");
    // The block that at gives keeps the object and the prefix, so these names are looked up behind
    // "background." too. They end at 4 + 48 = 52, and the rest of the 88 bytes is left untouched.
    rfImageBandBackground(record.at(4));
}

void rfImageFont(RFImageRecord record) {
    record.expressions(0, {u"font.charset", u"font.face", u"font.family", u"font.height", u"font.italic", u"font.pitch",
                           u"font.strikethrough", u"font.weight", u"font.width", u"font.underline", u"font.orientation",
                           u"font.escapement"});
}

// Needs a record that is already tied to the object with an empty prefix, as objectPlaces does,
// because the font and the effects are looked up through it. Only the background gets a prefix of
// its own.
void rfImageLettering(RFImageRecord record, RFGob& object) {
    record.sharedPart(0, 60, rfImageFont);
    rfImageBackground(record.at(4), object);
    record.expressions(96, {u"transparency", u"blur"});
    // The colour lies at 92, in front of the effects, but is handled last: the offsets fix the
    // layout, while the order of the lines decides which entry gets which number, so reordering
    // them changes saved images.
    record.expression(92, u"color");
}

void rfImageBox(RFImageRecord record) {
    record.expressions(0, {u"x", u"y", u"height", u"width"});
}

// The arguments are made from their text again.
void rfImageHtmlLink(RFImageRecord holder, RFHtmlLink& link) {
    const bool isGiven = link.link || link.target || !link.argumentText.empty();
    // Two times 8 bytes for the fixed fields and 8 for each argument, so a link with three
    // arguments takes 40. Without a link, target or argument text the size is 0 and no record is
    // saved.
    holder.sharedPart(0, isGiven ? (link.arguments.size() + 2) * 8 : 0, [&](RFImageRecord record) {
        record.expression(0, link.link, RFExprKind::text);
        record.expression(4, link.target, RFExprKind::text);
        record.text(8, link.argumentText);
        // The count and the pairs from offset 12 on are only written. Loading leaves here after
        // parsing the text, and a text that does not parse fails the load.
        if (record.isLoading())
            return void(record.require(
                rfSyntaxParseHtmlLinkArgs(record.reader->context, std::u16string(link.argumentText), link)));
        record.count(12, link.arguments, 16, 8);
        for (size_t index = 0; index < link.arguments.size(); ++index) {
            record.text(16 + 8 * index, link.arguments[index].name);
            record.expression(20 + 8 * index, link.arguments[index].value);
        }
    });
}

void rfImageAccessibility(RFImageRecord record, RFAccessibility& accessibility) {
    record.expressions(0, {u"accessiblename", u"accessibledescription"});
    record.int32(8, accessibility.role);
}

void rfImageTabSequence(RFImageRecord record, int16_t& position) {
    record.int16(0, position);
    // A position of 0 or below, or from kNotInTabOrder on, does not count. The |= keeps what
    // earlier objects have found.
    if (record.isLoading())
        record.instance().report->hasTabOrder |= position > 0 && position < kNotInTabOrder;
}

namespace {

// Uses 12 bytes, but both callers go on 20 bytes after its start: a line at 88 + 20 = 108, a shape
// at 20.
void pen(RFImageRecord record) {
    record.expressions(0, {u"pen.style", u"pen.width", u"pen.color"});
}

void line(RFImageRecord record, RFLineGob& object) {
    rfImageBackground(record, object);
    pen(record.at(88));
    record.expressions(108, {u"x1", u"y1", u"x2", u"y2"});
}

void shape(RFImageRecord record, RFShapeGob& object) {
    pen(record);
    record.expressions(20, {u"brush.hatch", u"brush.color"});
    rfImageBackground(record.at(28), object);
    rfImageBox(record.at(116));
    // The other two kinds end at 132, which with the 88 common bytes gives their 220 in kKinds.
    // Saving these two fields for them would write behind the record.
    if (object.kind == RFObjectKind::roundRectangle)
        record.expressions(132, {u"ellipseheight", u"ellipsewidth"});
}

void groupBox(RFImageRecord record, RFGroupBoxGob& object) {
    rfImageLettering(record, object);
    record.expression(108, u"border");
    rfImageBox(record.at(112));
    record.expression(128, u"text");
    rfImageAccessibility(record.at(132), object.accessibility);
}

void textObject(RFImageRecord record, RFTextGob& object) {
    rfImageLettering(record, object);
    record.expressions(104, {u"alignment", u"border"});
    rfImageBox(record.at(112));
    record.expression(128, u"text");
    record.expressions(136, {u"html.valueishtml", u"html.appendedhtml"});
    rfImageAccessibility(record.at(144), object.accessibility);
    record.expression(156, u"enabled");
    rfImageHtmlLink(record.at(132), object.htmlLink);
    rfImageTabSequence(record.at(160), object.tabSequence);
}

void compute(RFImageRecord record, RFComputeGob& object) {
    rfImageLettering(record, object);
    rfImageBox(record.at(104));
    record.expressions(120, {u"format", u"expression", u"alignment", u"border"});
    record.expressions(140, {u"html.valueishtml", u"html.appendedhtml"});
    rfImageAccessibility(record.at(164), object.accessibility);
    record.expression(176, u"enabled");
    rfImageHtmlLink(record.at(136), object.htmlLink);
    record.int16(152, object.number);
    size_t offset = 154;
    // Each option takes 2 bytes, so the three lie at 154, 156 and 158, right before the mode at
    // 160. The detour over isOn lets one loop serve both ways: saving sets each option to the
    // value it had.
    for (RFDataOption option : {RFDataOption::crosstabRepeat, RFDataOption::lineRemove, RFDataOption::multiline}) {
        bool isOn = object.options.has(option);
        record.int16((offset += 2) - 2, isOn);
        object.options.set(option, isOn);
    }
    record.int16(160, object.widthAutosizeMode);
    rfImageTabSequence(record.at(162), object.tabSequence);
    record.require(object.expression && object.widthAutosizeMode >= 0 && object.widthAutosizeMode <= 3);
}

void picture(RFImageRecord record, RFBitmapGob& object) {
    record.expression(0, u"filename");
    rfImageBox(record.at(4));
    record.expressions(
        20, {u"stretch", u"invert", u"border", u"transparentcolor", u"transparency", u"blur", u"rotation", u"page"});
    record.expression(56, u"html.appendedhtml");
    rfImageAccessibility(record.at(64), object.accessibility);
    record.expression(80, u"enabled");
    rfImageHtmlLink(record.at(52), object.htmlLink);
    record.bits16(76, {{0x80, &object.originalSize}});
    rfImageTabSequence(record.at(78), object.tabSequence);
}

void button(RFImageRecord record, RFButtonGob& object) {
    rfImageLettering(record, object);
    record.expressions(104, {u"action", u"border", u"vtextalign", u"htextalign", u"filename"});
    rfImageBox(record.at(124));
    record.expressions(140, {u"text", u"transparentcolor", u"rotation", u"page"});
    record.bits16(160, {{0x80, &object.defaultPicture},
                        {0x40, &object.suppressEventProcessing},
                        {0x20, &object.isEnabledByDefault},
                        {0x10, &object.originalSize}});
    rfImageTabSequence(record.at(162), object.tabSequence);
    rfImageAccessibility(record.at(168), object.accessibility);
    record.expression(180, u"enabled");
}

void nestedReport(RFImageRecord record, RFReportGob& object) {
    rfImageBox(record);
    record.expression(16, u"border");
    record.texts(20, object.criteria, object.dataObject);
    record.list(32, object.arguments, 4, [](RFImageRecord item, RFProperty& argument) {
        item.expression(0, argument, RFExprKind::any);
        item.require(argument != nullptr);
    });
    // While loading, derived would ignore the value, but its argument would still be evaluated,
    // and the object is not in its band yet: loadObject adds it only after its places are done.
    if (!record.isLoading())
        record.derived(36, uint16_t(object.numberInBand()));
    record.int16(38, object.options);
    rfImageAccessibility(record.at(40), object.accessibility);
    record.expression(52, u"enabled");
    rfImageTabSequence(record.at(56), object.tabSequence);
}

// The size is what a saved record gets and also the least that loadObject accepts, so raising one
// makes shorter stored records fail. It must reach the end of the last field: a line ends at 88 +
// 108 + 16 = 212.
constexpr RFImageKind kKinds[] = {
    rfImageKind<RFBitmapGob, picture>(RFObjectKind::bitmap, 172),
    rfImageKind<RFColumnGob, rfImageColumn>(RFObjectKind::column, 316),
    rfImageKind<RFComputeGob, compute>(RFObjectKind::compute, 268),
    rfImageKind<RFEllipseGob, shape>(RFObjectKind::ellipse, 220),
    rfImageKind<RFLineGob, line>(RFObjectKind::line, 212),
    rfImageKind<RFRectGob, shape>(RFObjectKind::rectangle, 220),
    rfImageKind<RFRoundRectGob, shape>(RFObjectKind::roundRectangle, 228),
    rfImageKind<RFTextGob, textObject>(RFObjectKind::text, 252),
    rfImageKind<RFReportGob, nestedReport>(RFObjectKind::report, 148),
    rfImageKind<RFButtonGob, button>(RFObjectKind::button, 272),
    rfImageKind<RFGroupBoxGob, groupBox>(RFObjectKind::groupBox, 232),
};

// The built-in kinds come first, so a row of the extensions for one of them is not reached. The
// pointer leads into the table itself, not into a copy, and is null for an unknown kind.
const RFImageKind* imageKindOf(const RFInstance& instance, RFObjectKind kind) {
    for (const auto kinds : {std::span<const RFImageKind>(kKinds), instance.extensions.imageKinds})
        if (const auto found = std::ranges::find(kinds, kind, &RFImageKind::kind); found != kinds.end())
            return &*found;
    return nullptr;
}

constexpr size_t kKindOffset = 32;

void objectPlaces(RFImageRecord record, RFGob& object, const RFImageKind& kind) {
    record = record.of(object);
    record.derived(kKindOffset, uint16_t(object.kind));
    if (object.kind == RFObjectKind::crosstab) // a crosstab object has none of the common fields, not even a name
        return kind.places(record.at(kCommonObjectSize), object);
    record.int16(34, object.flags);
    record.text(8, object.name);
    record.expression(12, u"visible");
    record.expressions(20, {u"tag", u"pointer"});
    // Since of returns a copy, the prefix is gone again when the places of the kind run. Thirteen
    // references from 36 on end exactly at 88, where those places begin.
    record.of(object, u"tooltip.")
        .expressions(36, {u"enabled", u"tip", u"title", u"isbubble", u"textcolor", u"backcolor", u"icon", u"maxwidth",
                          u"transparency", u"delay.visible", u"delay.initial", u"hasclosebutton", u"position"});
    kind.places(record.at(kCommonObjectSize), object);
}

void loadObject(RFImageRecord record, RFBand& band) {
    RFCompileContext& context = record.reader->context;
    const RFImageKind* kind = imageKindOf(band.instance, RFObjectKind(record.read<uint16_t>(kKindOffset)));
    if (!record.require(kind && record.loadedSize() >= kind->size))
        return;
    std::unique_ptr<RFGob> object = kind->make();
    object->band = &band;
    objectPlaces(record, *object, *kind);
    // Label copies are left out when saving, so an object with a record of its own is not one,
    // whatever the stored flags say.
    object->flags.set(RFObjectFlag::labelCopy, false);
    if (!record.reader->isSound || !record.require(object->finishLoading(context)))
        return;
    // Adding a computed field to the report gives it a new number. The stored one is set again, since it decides the
    // order of the fields later.
    auto* field = object->kind == RFObjectKind::compute ? static_cast<RFComputeGob*>(object.get()) : nullptr;
    const int16_t number = field ? field->number : 0;
    record.reader->objects[record.entry] = rfSyntaxAddObjectToBand(context, std::move(object));
    if (field)
        field->number = number;
}

} // namespace

uint32_t rfImageObjects(RFImageRecord holder, RFBand& band) {
    if (holder.isLoading())
        return holder.chain(0, {}, [&](RFImageRecord record, size_t) { loadObject(record, band); });

    // The chain must know the count before the first record, so the objects to save are collected
    // first. An unknown kind fails the save, even for a label copy, as require runs before the
    // flag is tested.
    std::vector<std::pair<RFGob*, const RFImageKind*>> objects;
    for (const auto& object : band.objects)
        if (const RFImageKind* kind = imageKindOf(band.instance, object->kind);
            holder.require(kind) && !object->flags.has(RFObjectFlag::labelCopy))
            objects.emplace_back(object.get(), kind);
    const auto size = [&](size_t index) { return objects[index].second->size; };
    return holder.chain(0, {objects.size(), size}, [&](RFImageRecord record, size_t index) {
        const auto [object, kind] = objects[index];
        // Columns of the table refer to their objects by this entry, so the bands must be saved
        // before the table.
        record.writer->objects[object] = record.entry;
        record.derived(16, holder.entry);
        objectPlaces(record, *object, *kind);
    });
}
