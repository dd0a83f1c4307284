/*
 * Works out from the designed positions of a band's objects which words name a field, in which
 * order objects are read, and whether the report can be read as a table. Small helpers turn boxes
 * into spans across and down, and two boxes stand in one line or one column when half of the
 * smaller span is shared. The searches for labels and headings build on that, and rfSpokenName
 * tries their results in turn. RFReadTable collects the columns and headings once, in its
 * constructor, and its other methods answer from those lists. It keeps plain pointers to the
 * objects, so the report's bands must outlive it unchanged.
 */
#include "rf/output/bands/reading.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/paint/items/added_object.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/database/describe/describe.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <filesystem>
#include <ranges>
#include <tuple>

namespace {

struct Span {
    int64_t start = 0, end = 0;

    int64_t size() const { return end - start; }
    // A box 0 to 100 holds one from 60 to 130, whose middle is 95, but not one from 60 to 140: its
    // middle is 100, and the end lies outside the span.
    bool holds(const Span& other) const { // by its middle
        const int64_t middle = (other.start + other.end) / 2;
        return start <= middle && middle < end;
    }
    // The test gives the same answer from either side. Spans 0 to 100 and 80 to 120 share 20,
    // which is half of the smaller one's 40, so they count; with 81 to 121 the shared 19 are too
    // few. Spans that merely meet at an edge, or an empty one, share nothing.
    bool shares(const Span& other) const { // half of the smaller one
        const int64_t shared = std::min(end, other.end) - std::max(start, other.start);
        return shared > 0 && shared * 2 >= std::min(size(), other.size());
    }
};

Span across(const RFBoxGob& box) {
    const int64_t left = rfDesignedValue(box.x);
    return {left, left + rfDesignedValue(box.width)};
}

Span down(const RFBoxGob& box) {
    const int64_t top = rfDesignedValue(box.y);
    return {top, top + rfDesignedValue(box.height)};
}

// A smaller value means nearer to the beginning of the line in both directions. From the right, a
// box from 300 to 400 gives -400 and one from 100 to 200 gives -200, so the right one comes first.
int64_t beginOf(const RFBoxGob& box, bool isFromRight) {
    return isFromRight ? -across(box).end : across(box).start;
}

// Whether the text also stands over fields beside this one. Then it is a title of several fields, and no label.
bool isOverNeighbours(const RFTextGob& text, const RFBoxGob& field) {
    const Span words = across(text);
    // The other field must be in line with this one, lie wholly within the width of the words, and
    // stand beside this field. A field below this one therefore does not turn its label into a
    // title.
    return std::ranges::any_of(field.band->objects, [&](const auto& each) {
        const auto* other = dynamic_cast<const RFDataGob*>(each.get());
        return other && other != &field && down(*other).shares(down(field)) && across(*other).start >= words.start &&
               across(*other).end <= words.end && !across(*other).shares(across(field));
    });
}

// The nearest text before the object, unless another field stands between them. `isOnWay` says which objects stand in
// line with it, and `begin` where an object begins on that line.
const RFTextGob* lastTextBefore(const RFDataGob& object, auto isOnWay, auto begin) {
    // Columns compete with the texts here although they can't be the result. With a text at 0 and
    // columns at 100 and 200, the column at 100 is nearest to the one at 200, which so gets no
    // label instead of its neighbour's. Objects of other kinds, such as computed fields, do not
    // come between.
    const RFBoxGob* nearest = nullptr;
    for (const auto& each : object.band->objects) {
        const auto* box = dynamic_cast<const RFBoxGob*>(each.get());
        const bool isWords = each->kind == RFObjectKind::text || each->kind == RFObjectKind::column;
        if (!box || box == &object || !isWords || !isOnWay(*box) || begin(*box) >= begin(object))
            continue;
        // Of two that begin at the same place, the first in the band's order stays.
        if (!nearest || begin(*box) > begin(*nearest))
            nearest = box;
    }
    return nearest && nearest->kind == RFObjectKind::text ? static_cast<const RFTextGob*>(nearest) : nullptr;
}

// Looks along the line of the field, so left of it, or right of it in a report that is defined
// from the right.
const RFTextGob* labelBefore(const RFDataGob& object) {
    const bool isFromRight = rfIsDefinedFromRight(object.band->instance);
    return lastTextBefore(
        object, [&](const RFBoxGob& box) { return down(box).shares(down(object)); },
        [&](const RFBoxGob& box) { return beginOf(box, isFromRight); });
}

// Asks each field of the band for its label, so the answer agrees with labelBefore by definition.
// It must not ask rfLabelOf instead: that calls labelAbove, which calls this function, and they
// would go round in circles.
bool standsBeforeField(const RFTextGob& label) {
    return std::ranges::any_of(label.band->objects, [&](const auto& each) {
        const auto* field = dynamic_cast<const RFDataGob*>(each.get());
        return field && labelBefore(*field) == &label;
    });
}

// Fields that stand close below each other, like the lines of an address, may have a title, but no labels above them.
bool beginsBlock(const RFDataGob& object) {
    const Span own = down(object);
    return std::ranges::any_of(object.band->objects, [&](const auto& each) {
        const auto* next = dynamic_cast<const RFDataGob*>(each.get());
        // The next field has to begin between half a height below this one's top and half a height
        // below its bottom. For a field from 100 to 120, that is after 110 and before 130. A field
        // with a label before it belongs to no block, as it has a name of its own.
        return next && next != &object && across(*next).shares(across(object)) && !labelBefore(*next) &&
               down(*next).start > own.start + own.size() / 2 && down(*next).start < own.end + own.size() / 2;
    });
}

const RFTextGob* labelAbove(const RFDataGob& object) {
    // Here the line runs downwards: candidates share the field's width, and the nearest is the one
    // whose top is lowest but still above the field's top.
    const RFTextGob* const label = lastTextBefore(
        object, [&](const RFBoxGob& box) { return across(box).shares(across(object)); },
        [](const RFBoxGob& box) { return down(box).start; });
    // A text that is near enough may still belong to something else: to several fields side by
    // side, to a field that follows it in its own line, to a whole block, or to another group box.
    // Both may also stand in no box, as two nulls are equal.
    const bool isOwn = label && !isOverNeighbours(*label, object) && !standsBeforeField(*label) &&
                       !beginsBlock(object) && rfGroupBoxAround(*label) == rfGroupBoxAround(object);
    return isOwn ? label : nullptr;
}

// The group box that holds this field and no other. Its caption names the field.
const RFGroupBoxGob* ownGroupBox(const RFDataGob& field) {
    // Without a box around the field the result is null, whatever the other fields do.
    const RFGroupBoxGob* const box = rfGroupBoxAround(field);
    const bool isAlone = std::ranges::none_of(field.band->objects, [&](const auto& each) {
        return each.get() != &field && dynamic_cast<const RFDataGob*>(each.get()) && rfGroupBoxAround(*each) == box;
    });
    return isAlone ? box : nullptr;
}

// An object with all that decides its turn in rfReadingOrder. The box is mirrored there for
// reports from the right, so that a smaller left comes first in both directions.
struct Place {
    const RFGob* object;
    CVRect box;
    int label = 0; // number of the label on the sheet: labels are read one after the other
    int line = 0;

    // The label decides first, then the line, and the left edge only within one line.
    bool comesBefore(const Place& other) const {
        return std::tie(label, line, box.left) < std::tie(other.label, other.line, other.box.left);
    }
    // Boxes that merely share an edge do not touch, so neighbours without a gap are still ordered
    // by their lines.
    bool touches(const Place& other) const {
        return box.left < other.box.right && other.box.left < box.right && box.top < other.box.bottom &&
               other.box.top < box.bottom;
    }
};

// An object that begins below the middle of one in the line begins the next line. Drawn lines and frames begin none.
void findLines(std::vector<Place>& places) {
    // Pointers are sorted, not the places, because rfReadingOrder needs these in the band's order
    // afterwards. The line numbers are written through the pointers.
    std::vector<Place*> fromTop;
    for (Place& place : places)
        fromTop.push_back(&place);
    std::ranges::stable_sort(fromTop, {}, [](const Place* place) { return place->box.top; });
    int line = 0, end = INT32_MAX;
    for (Place* place : fromTop) {
        if (rfIsRead(*place->object)) {
            // The height counts as 2 at least, which puts the middle below the top. With a middle
            // at the top itself, a flat object would push the next one with the same top into
            // another line.
            const int middle = place->box.top + std::max(place->box.bottom - place->box.top, 2) / 2;
            line += place->box.top >= end;
            // Within a line the highest middle counts. An object from 10 to 30 sets the end to 20,
            // one from 15 to 19 in the same line lowers it to 17, and an object with its top at 18
            // then begins the next line.
            end = place->box.top >= end ? middle : std::min(end, middle);
        }
        // Lines and frames take the number of the line reached so far, without changing where it
        // ends.
        place->line = line;
    }
}

} // namespace

bool rfIsRead(const RFGob& object) {
    using enum RFObjectKind;
    return object.kind == text || object.kind == column || object.kind == compute || object.kind == button ||
           object.kind == bitmap || object.kind == graph || object.kind == report;
}

const RFGroupBoxGob* rfGroupBoxAround(const RFGob& object) {
    // An object without a box of its own leaves this null, and the result is null, too.
    const auto* const inner = dynamic_cast<const RFBoxGob*>(&object);
    const RFGroupBoxGob* found = nullptr;
    for (const auto& each : object.band->objects) {
        const auto* box =
            each->kind == RFObjectKind::groupBox ? static_cast<const RFGroupBoxGob*>(each.get()) : nullptr;
        // Boxes around the same object are compared by width alone, and the narrowest counts as
        // the innermost. The object itself is left out, so that a group box can be asked for the
        // one around it.
        if (inner && box && box != inner && across(*box).holds(across(*inner)) && down(*box).holds(down(*inner)) &&
            (!found || across(*box).size() < across(*found).size()))
            found = box;
    }
    return found;
}

// The lowest text of the band that stands over the field.
static const RFTextGob* headingIn(const RFBand& band, const RFBoxGob& field) {
    const RFTextGob* heading = nullptr;
    for (const auto& each : band.objects) {
        if (each->kind != RFObjectKind::text)
            continue;
        const auto& text = static_cast<const RFTextGob&>(*each);
        // The lowest is the one whose top is lowest. A title that spans several fields side by
        // side is passed over, even if it is the only text there.
        if (across(field).shares(across(text)) && !isOverNeighbours(text, field) &&
            (!heading || down(text).start > down(*heading).start))
            heading = &text;
    }
    return heading;
}

// In the header of a group, most texts are labels of its fields. Headings stand beside each other alone.
static bool isInLineOfHeadings(const RFTextGob& text) {
    // The text counts itself, so there must be at least one other text in its line, and no field.
    int texts = 0, fields = 0;
    for (const auto& each : text.band->objects)
        if (const auto* box = dynamic_cast<const RFBoxGob*>(each.get()); box && down(*box).shares(down(text))) {
            texts += each->kind == RFObjectKind::text;
            fields += each->isField();
        }
    return texts > 1 && fields == 0;
}

const RFTextGob* rfHeadingOver(const RFRowframe& report, const RFGob& object) {
    const auto* field = dynamic_cast<const RFBoxGob*>(&object);
    if (!field || object.band->kind != RFBandKind::detail)
        return nullptr;
    // The search goes upwards from the rows: the innermost group's header first, then the outer
    // ones, then the report's headers from the last to the first. Texts in group headers must pass
    // the test for a line of headings, those in the report's headers need not.
    for (const auto& group : report.groups | std::views::reverse)
        if (const RFTextGob* const heading = headingIn(group->header, *field); heading && isInLineOfHeadings(*heading))
            return heading;
    for (const auto& header : report.headers | std::views::reverse)
        if (const RFTextGob* const heading = headingIn(*header, *field))
            return heading;
    return nullptr;
}

const RFTextGob* rfLabelOf(const RFDataGob& field) {
    // A text before the field wins over one above it, which is not even looked for then.
    const RFTextGob* const before = labelBefore(field);
    return before ? before : labelAbove(field);
}

const RFDataGob* rfLabelledField(const RFTextGob& label) {
    // Goes through rfLabelOf, so that both directions agree. If several fields have the same
    // label, the first in the band's order is given.
    for (const auto& object : label.band->objects)
        if (const auto* field = dynamic_cast<const RFDataGob*>(object.get()); field && rfLabelOf(*field) == &label)
            return field;
    return nullptr;
}

// Tries one source of words after the other and stops at the first that isn't empty. The result
// may be empty, when the object has no words and its own name begins with "obj_".
std::u16string rfSpokenName(RFInstance& instance, const RFDataGob& column, int row) {
    const auto textOf = [&](const RFProperty& property) {
        return property ? rfInstanceEvalStringProperty(instance, row, property) : std::u16string_view();
    };
    std::u16string name(textOf(column.accessibility.name));
    // A text above a field that has a label before it may be the title of several fields.
    const RFTextGob *const before = labelBefore(column), *const above = before ? nullptr : labelAbove(column);
    // The order matters: a label above in the same band comes before the heading, and the heading
    // comes before a label in the same line. Null entries are skipped, and a text that evaluates
    // to nothing gives way to the next.
    for (const RFTextGob* words : {above, rfHeadingOver(*instance.report, column), before})
        if (name.empty() && words)
            name = rfPrintedCaption(instance, textOf(words->text));
    if (const RFGroupBoxGob* const box = name.empty() ? ownGroupBox(column) : nullptr)
        name = rfPrintedCaption(instance, textOf(box->text));
    // Line breaks in a caption become spaces, so that a heading on two lines is spoken as one. The
    // colon of a label such as "Price:" is then dropped.
    std::ranges::replace_if(name, ShrIsBlank, u' ');
    name = ShrTrim(name);
    while (name.ends_with(u':'))
        name.pop_back();
    const bool isNamed = !column.name.starts_with(u"obj_"); // else the report has made the name itself
    return name.empty() && isNamed ? ShrNameNormalize(column.name) : name;
}

std::u16string rfNameInTable(RFInstance& instance, const RFDataGob& column, int row) {
    std::u16string name;
    const auto& headers = instance.report->headers;
    const RFTextGob* const own =
        instance.presentation == RFPresentation::crosstab ? rfHeadingOver(*instance.report, column) : nullptr;
    // Walks down from the second header to the one with the column's own heading, and takes each
    // text whose width holds the middle of the column. "Office" above "Coffee" gives "Office
    // Coffee". Without a crosstab or a heading the loop does not run, and the spoken name stands
    // alone.
    for (size_t level = 1; own && level < headers.size() && headers[level].get() != own->band; ++level)
        for (const auto& each : headers[level]->objects)
            if (const auto* outer = dynamic_cast<const RFTextGob*>(each.get());
                outer && across(*outer).holds(across(column)))
                name += rfPrintedCaption(instance, rfInstanceEvalStringProperty(instance, row, outer->text)) + u' ';
    return std::u16string(ShrTrim(name + rfSpokenName(instance, column, row)));
}

bool rfMustBeFilled(const RFInstance& instance, const RFDataGob& field) {
    // The kind is tested before the cast, which relies on it. In query mode no field has to be
    // filled.
    return field.kind == RFObjectKind::column && !instance.isQueryMode &&
           static_cast<const RFColumnGob&>(field).edit.has(RFEditOption::required);
}

std::u16string rfButtonName(RFInstance& instance, const RFButtonGob& button, int row) {
    if (const std::u16string_view name = rfInstanceEvalStringProperty(instance, row, button.accessibility.name);
        !name.empty())
        return std::u16string(name);
    // The caption is used only if the author has given no name, and the object's own name only if
    // the caption is empty as well.
    const std::u16string caption = rfCaptionText(rfInstanceEvalStringProperty(instance, row, button.text));
    return caption.empty() ? ShrNameNormalize(button.name) : caption;
}

std::u16string rfPictureWords(RFInstance& instance, const RFGob& object, int row) {
    if (const auto* field = dynamic_cast<const RFDataGob*>(&object))
        return rfSpokenName(instance, *field, row);
    // A picture without words from its author gives an empty text here, unlike a graph, which gets
    // at least "Chart".
    if (const auto* picture = dynamic_cast<const RFBitmapGob*>(&object))
        return std::u16string(rfInstanceEvalStringProperty(instance, row, picture->accessibility.name));
    const std::u16string title = rfInstanceDescribe(instance, object.name + u".title");
    // A description of one character counts as no title.
    return title.size() > 1 ? title : u"Chart";
}

std::u16string rfPictureInFull(RFInstance& instance, const RFGob& object, int row) {
    std::u16string words = rfPictureWords(instance, object, row);
    if (object.kind != RFObjectKind::graph)
        return words;
    // Only graphs get this far, and the cast relies on that. A negative row is taken as row 0. The
    // values follow the title as a sentence of their own, as in "Sales. " and then the figures.
    auto& chart = static_cast<RFAddedGob&>(const_cast<RFGob&>(object));
    const std::u16string values = chart.valuesInWords(instance, std::max(0, row));
    return values.empty() ? words : words + u". " + values;
}

const RFTextGob* rfTitleOf(RFInstance& instance) {
    const RFRowframe& report = *instance.report;
    // Built to keep the headings out of the search; otherwise a column's heading in large type
    // could pass for the title.
    const RFReadTable table(instance);
    const RFTextGob* title = nullptr;
    // Sizes are compared without their sign, because a font height may be negative.
    const auto size = [](const RFTextGob& text) { return std::abs(rfDesignedValue(text.font.height)); };
    const auto look = [&](const RFBand& band) {
        for (const auto& object : band.objects) {
            if (object->kind != RFObjectKind::text || table.isHeading(*object))
                continue;
            const auto& text = static_cast<const RFTextGob&>(*object);
            // A text of equal size does not replace the one found before. So the upper header wins
            // over the lower one, and the headers win over the foreground.
            if (text.text && !text.text->source.empty() && (!title || size(text) > size(*title)))
                title = &text;
        }
    };
    for (const auto& header : report.headers)
        look(*header);
    if (report.foreground)
        look(*report.foreground);
    return title;
}

std::u16string rfTitleOfFile(RFInstance& instance, std::u16string_view file) {
    const std::u16string& name = instance.report->settings.print.documentName;
    if (!name.empty())
        return name;
    std::u16string title;
    if (const RFTextGob* text = rfTitleOf(instance))
        title = rfPrintedCaption(instance, rfInstanceEvalStringProperty(instance, kFirstRow, text->text));
    std::ranges::replace_if(title, ShrIsBlank, u' ');
    title = ShrTrim(title);
    // The last resort is the file's name without folder and ending: "out/sales.html" gives
    // "sales".
    return title.empty() ? std::filesystem::path(file).stem().u16string() : title;
}

bool rfStandsBelow(const RFGob& object, const RFGob& other) {
    const auto *const lower = dynamic_cast<const RFBoxGob*>(&object), *const upper =
                                                                          dynamic_cast<const RFBoxGob*>(&other);
    // A lower top alone is not enough: two boxes that share half of the smaller height are in the
    // same line, even if one is a little lower.
    return lower && upper && down(*lower).start > down(*upper).start && !down(*lower).shares(down(*upper));
}

bool rfStandInOneColumn(const RFGob& object, const RFGob& other) {
    const auto *const one = dynamic_cast<const RFBoxGob*>(&object), *const two = dynamic_cast<const RFBoxGob*>(&other);
    return one && two && across(*one).shares(across(*two));
}

std::vector<const RFGob*> rfReadingOrder(RFInstance& instance, const RFBand& band) {
    std::vector<Place> places;
    for (const auto& object : band.objects) {
        const RFRect rect = rfDefinedRect(instance, *object, 0);
        places.push_back({object.get(),
                          {rect.left, rect.top, rect.right, rect.bottom},
                          instance.presentation == RFPresentation::label ? rfPlaceInLine(*object) : 0});
    }
    // Mirrors the boxes, so that what is on the right gets the smaller left edge: 300 to 400
    // becomes -400 to -300. The pair holds both new values before either edge is overwritten.
    if (rfIsDefinedFromRight(instance))
        for (CVRect& box : places | std::views::transform(&Place::box))
            std::tie(box.left, box.right) = std::pair(-box.right, -box.left);
    findLines(places);
    std::vector<const RFGob*> order;
    // Each round takes the place that comes first among those that lie over no other one still
    // waiting. The places stay in the band's order, so whatever lies under a place stands before
    // it in the list. The first place has nothing under it, which is why every round finds one and
    // the loop ends.
    while (!places.empty()) {
        size_t next = 0;
        for (size_t i = 1; i < places.size(); ++i) {
            const auto below = std::span(places).first(i);
            // A place that touches an earlier one waits until that one has been taken. A text over
            // a picture is therefore read after it, even if it begins further left.
            if (places[i].comesBefore(places[next]) &&
                std::ranges::none_of(below, [&](const Place& other) { return other.touches(places[i]); }))
                next = i;
        }
        order.push_back(places[next].object);
        places.erase(places.begin() + ptrdiff_t(next));
    }
    return order;
}

RFReadTable::RFReadTable(RFInstance& instance) {
    const RFRowframe& report = *instance.report;
    if (const RFDerivation* const crosstab = rfDerivationOf(instance))
        m_lineKeys = crosstab->rowKeyCount();
    // Takes an object as a new column if it shares its width with none of the columns so far, and
    // tells whether it did.
    const auto add = [&](const RFGob& object) {
        const auto* box = dynamic_cast<const RFBoxGob*>(&object);
        const auto isBeside = [&](const RFBoxGob* other) { return !across(*box).shares(across(*other)); };
        const bool hasRoom = box && std::ranges::all_of(m_columns, isBeside);
        if (hasRoom)
            m_columns.push_back(box);
        return hasRoom;
    };
    for (const auto& field : report.detail->objects)
        if (rfIsRead(*field) && !field->isLeftOut && !add(*field)) {
            // Without columns, isTable is false. The headings are still empty at this point, so
            // isHeading finds none either.
            m_columns.clear(); // it has more than one line
            return;
        }
    for (const RFBoxGob* column : m_columns)
        if (const RFTextGob* heading = rfHeadingOver(report, *column))
            m_headings.push_back(heading);
    // A table needs two columns, and headings for at least half of them: with five columns, three
    // headings will do and two won't. Passing this test also proves that there is a heading, which
    // the loop below relies on. If it fails, the headings are kept, and isHeading still knows
    // them.
    if (instance.rowsPerDetail > 1 || m_columns.size() < 2 || m_headings.size() * 2 < m_columns.size()) {
        m_columns.clear();
        return;
    }
    // A value that stands only in the header of a group has a heading, too, but no field in the rows. The heading makes
    // its column.
    for (const auto& object : m_headings.front()->band->objects)
        if (isHeading(*object) && add(*object))
            m_headings.push_back(static_cast<const RFTextGob*>(object.get()));
    // The columns must be in reading order before anyone calls cellsOf, because cells are counted
    // by their positions in this list.
    std::ranges::sort(m_columns, {}, [isFromRight = rfIsDefinedFromRight(instance)](const RFBoxGob* column) {
        return beginOf(*column, isFromRight);
    });
}

// A text in one line with the headings is a heading, too: it may stand over several columns.
bool RFReadTable::isHeading(const RFGob& object) const {
    if (object.kind != RFObjectKind::text)
        return false;
    // Being in the same band is part of the test, as positions down are compared within one band.
    return std::ranges::any_of(m_headings, [&](const RFTextGob* heading) {
        return heading->band == object.band && down(*heading).shares(down(static_cast<const RFTextGob&>(object)));
    });
}

bool RFReadTable::beginsWith(const RFBand& band) const {
    return band.kind == RFBandKind::groupHeader && !m_headings.empty() && m_headings.front()->band == &band;
}

bool RFReadTable::holds(const RFBand& band) const {
    const RFBand* const first = m_headings.empty() ? nullptr : m_headings.front()->band;
    // If the headings stand in a group's header, the headers of the groups outside it are not part
    // of the table, while its own and the inner ones are. If they stand elsewhere, each group
    // header belongs to it.
    return isTable() && (band.kind != RFBandKind::groupHeader || !first || first->kind != RFBandKind::groupHeader ||
                         band.index >= first->index);
}

std::optional<RFReadTable::Cells> RFReadTable::cellsOf(const RFGob& object) const {
    const auto* box = dynamic_cast<const RFBoxGob*>(&object);
    std::optional<Cells> cells;
    // The first match sets the beginning, and each later one moves the end. An object over columns
    // 1 and 3 gives 1 to 4, with column 2 included, even if it has a gap there.
    for (int column = 0; box && column < int(m_columns.size()); ++column)
        if (across(*box).shares(across(*m_columns[size_t(column)])))
            cells = {cells ? cells->first : column, column + 1};
    return cells;
}

bool RFReadTable::namesLine(const Cells& cells) const {
    // One column in the range that is no line key makes the answer false. What is compared is the
    // column's number, not its position in the table: with two line keys, numbers up to 2 pass.
    return std::ranges::all_of(std::span(m_columns).subspan(size_t(cells.first), size_t(cells.end - cells.first)),
                               [&](const RFBoxGob* box) {
                                   const auto* column = dynamic_cast<const RFColumnGob*>(box);
                                   return column && column->column <= m_lineKeys;
                               });
}

std::u16string RFReadTable::nameOver(RFInstance& instance, const RFGob& object, int row) const {
    const std::optional<Cells> cells = cellsOf(object);
    // An object over several columns gets no name, since none of them would be right for it alone.
    if (!cells || cells->end != cells->first + 1)
        return {};
    const RFBoxGob* const column = m_columns[size_t(cells->first)];
    // A column may also be a heading that had no field in the rows. That one names itself by its
    // caption.
    if (const auto* field = dynamic_cast<const RFDataGob*>(column))
        return rfNameInTable(instance, *field, row);
    return column->kind == RFObjectKind::text
               ? rfPrintedCaption(
                     instance, rfInstanceEvalStringProperty(instance, row, static_cast<const RFTextGob*>(column)->text))
               : std::u16string();
}

bool rfTabKeyFollows(const RFRowframe& report, std::span<const RFGob* const> objectsOfRow) {
    std::vector<const RFGob*> written, stops;
    const auto isStop = [](const RFGob* object) {
        return object->kind == RFObjectKind::column && rfIsTabStop(*object);
    };
    std::ranges::copy_if(objectsOfRow, std::back_inserter(written), isStop);
    std::ranges::copy_if(rfTabStops(report), std::back_inserter(stops), isStop);
    // Both lists must have the same objects in the same order. A column elsewhere in the report
    // that is a tab stop makes the second list longer, and the answer is no. So it is with several
    // rows side by side.
    return report.instance.rowsPerDetail <= 1 && written == stops;
}
