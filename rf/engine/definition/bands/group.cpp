/*
 * Carries the "group(" statement from text to RFGroup and back. One attribute table maps names to
 * the fields of the group, of its two bands and of their backgrounds; reading, writing and later
 * changes go through it. rfSyntaxParseGroup needs the columns of the table statement, fills a new
 * group and sorts it into the report's groups by the number in its statement. That number is
 * replaced by a place counted from 0 when the definition is finished, so WriteSyntax adds 1 again.
 */
#include "rf/engine/definition/bands/group.h"

#include "rf/engine/expr/context.h"
#include "rf/engine/objects/visitor.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// The row for "by" names a field, so its codec gets the address of the vector itself. The row for
// "sort" names none, and its codec gets the owning group.
std::vector<RFProperty>& breaksAt(void* member) {
    return *static_cast<std::vector<RFProperty>*>(member);
}

// A bare integer is the number of a column and must be one the table has; anything else is read as
// an expression. So (2, "left(name, 1)") gives a reference to column 2 and then a compiled
// expression. Uses instance.columns without a test, because rfSyntaxParseGroup has already refused
// a group without a table.
std::optional<RFProperty> parseBreak(RFCompileContext& context) {
    auto digits = context.scanner.next(ShrTokenClass::integer);
    if (!digits)
        return context.readProperty(RFExprKind::any);
    auto number = RFValue::parse(*digits, RFValueType::longInteger);
    if (!number || !context.instance.columns->isColumn(number->view().longInteger))
        return std::nullopt;
    return rfExprMakeColumnReference(*context.instance.names, number->view().longInteger);
}

// (1, 2, "left(name, 1)"): numbers of columns and expressions, with or without commas.
constexpr RFAttributeCodec kBreaks = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        context.want(uR"(a list like ("region"))");
        if (!context.scanner.expect(ShrTokenClass::open))
            return false;
        // Collected apart, so a list that breaks off in the middle leaves the group's breaks as
        // they were.
        std::vector<RFProperty> breaks;
        while (!context.scanner.expect(ShrTokenClass::close)) {
            auto item = parseBreak(context);
            if (!item || !*item)
                return false;
            breaks.push_back(std::move(*item));
            // The comma is optional, so (1 2) and (1, 2) read the same.
            context.scanner.accept(u',');
        }
        breaksAt(member) = std::move(breaks);
        // A group without breaks could never begin anew, so "()" is refused.
        return !breaksAt(member).empty();
    },
    nullptr,
    [](RFSyntaxWriter& writer, std::u16string_view, const RFAttribute&, const void* member) {
        writer.raw(u"by=(");
        // Breaks are written as quoted expressions, also those read as bare column numbers. The
        // blank behind the last one does no harm, since the reader goes on until the parenthesis
        // closes.
        for (const RFProperty& item : *static_cast<const std::vector<RFProperty>*>(member))
            writer.raw(u"\"" + rfSyntaxEscapeText(writer.renumbered(item->source)) + u"\" ");
        writer.raw(u") ");
    },
    [](const RFAttribute& attribute, void* member, const RFPropertyVisitor& visit) {
        // Breaks are expressions too, so a walk over the group's properties must reach them one by
        // one.
        for (RFProperty& item : breaksAt(member))
            visit(item, attribute);
    }};

// Looks only at the end of the text: "region, name desc" gives "desc" and true, while "name" has
// no blank, leaves the last word empty and gives false. The text must be trimmed, or a blank at
// its end would hide the direction.
bool endsInDirection(std::u16string_view sort) {
    constexpr std::u16string_view kDirections[] = {u"a", u"ai", u"as",   u"asc", u"ascending", u"d",
                                                   u"i", u"s",  u"desc", u"di",  u"ds",        u"descending"};
    size_t blank = sort.find_last_of(u" \t");
    std::u16string_view last = blank == sort.npos ? std::u16string_view() : sort.substr(blank + 1);
    bool isColumnNumber = sort.size() > 1 && sort[sort.size() - 2] >= u'0' && sort[sort.size() - 2] <= u'9';
    if (isColumnNumber && blank == sort.npos) // "2D": column 2, descending
        last = sort.substr(sort.size() - 1);
    return std::any_of(std::begin(kDirections), std::end(kDirections),
                       [&](std::u16string_view word) { return ShrEqualsIgnoringCase(word, last); });
}

// An empty order is not written at all. Otherwise a direction is always written: "name" becomes
// "name A", which stays the same when it is read and written again.
constexpr RFAttributeCodec kSort = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        auto text = context.readText();
        if (text)
            rfattribute::ownerAs<RFGroup>(member)->sort = std::move(*text);
        return text.has_value();
    },
    nullptr,
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        std::u16string_view sort = ShrTrim(rfattribute::ownerAs<RFGroup>(member)->sort);
        if (!sort.empty())
            writer.quoted(name, writer.renumbered(sort) + (endsInDirection(sort) ? u"" : u" A"));
    }};

// Groups have no background mode. Asking for it is no error, but adds nothing to the answer.
constexpr RFAttributeCodec kNoMode = {nullptr, [](RFDescribeContext&, const RFAttribute&, const void*) {}, nullptr};
constexpr RFAttribute kBackgroundMode[] = {custom(u"mode", kNoMode).notInStatement().notModifiable()};

// Unwritten, because WriteSyntax writes the level itself, counted from 1.
constexpr RFAttribute kLevel[] = {integer<&RFGroup::level>(u"level").isRequired().statementOnly().unwritten()};
constexpr RFAttribute kBreakRows[] = {
    yesNo<&RFGroup::suppressesHeader>(u"header.suppress").refreshes(RFModifyEffect::autosize),
    custom<&RFGroup::breaks>(u"by", kBreaks).isRequired().statementOnly(),
};
constexpr RFAttribute kRest[] = {
    custom(u"sort", kSort).statementOnly(),
    yesNo<&RFGroup::startsPage>(u"newpage").statementOnly(),
    yesNo<&RFGroup::restartsPageCount>(u"resetpagecount").statementOnly(),
};

// The rows work on the background inside a band, not on the group. The band is a template
// argument, so the lambda needs no capture and header and trailer can share the same rows under
// different prefixes.
template <auto Band>
RFAttributeSection backgroundOf(std::span<const RFAttribute> rows, std::u16string_view prefix) {
    return {rows, [](RFObject& group) -> void* { return &(static_cast<RFGroup&>(group).*Band).background; }, prefix};
}

} // namespace

// Built at the first call and shared by all groups. The prefix tells the two bands apart: the same
// height rows serve as "header." and as "trailer." names. RFTree relies on this when it passes the
// attributes of a level on to the header.
const RFAttributeTable& RFGroup::attributes() const {
    static const RFAttributeTable table({
        own<RFGroup>(kLevel),
        group<&RFGroup::header>(rfGroupBandHeightAttributes(), u"header."),
        group<&RFGroup::trailer>(rfGroupBandHeightAttributes(), u"trailer."),
        own<RFGroup>(kBreakRows),
        backgroundOf<&RFGroup::header>(rfBandBackgroundAttributes(), u"header."),
        backgroundOf<&RFGroup::header>(kBackgroundMode, u"header."),
        group<&RFGroup::header>(rfBandPointerAttributes(), u"header."),
        backgroundOf<&RFGroup::trailer>(rfBandBackgroundAttributes(), u"trailer."),
        backgroundOf<&RFGroup::trailer>(kBackgroundMode, u"trailer."),
        group<&RFGroup::trailer>(rfBandPointerAttributes(), u"trailer."),
        own<RFGroup>(kRest),
    });
    return table;
}

void RFGroup::afterChange(RFModifyContext& context, const RFAttribute&) {
    // Only ever switched on here: taking one pointer away says nothing about the other bands. Both
    // bands belong to the same instance, so either could be asked for it.
    header.instance.tracksPointer |= header.pointer || trailer.pointer;
    context.effects.set(RFModifyEffect::repaint);
}

void RFGroup::WriteSyntax(RFSyntaxWriter& writer) const {
    writer.raw(u"group(");
    writer.integer(u"level", level + 1);
    attributes().write(writer, *this);
    writer.raw(u")\r\n");
}

int RFGroup::Accept(IRFVisitor& visitor) {
    return visitor.VisitGroup(*this);
}

bool rfSyntaxParseGroup(RFCompileContext& context) {
    RFInstance& instance = context.instance;
    // The breaks may be numbers of columns, which can't be checked before the columns are known.
    if (!instance.columns)
        return context.refuse(u"The table statement must stand before its groups.");
    auto group = std::make_unique<RFGroup>(instance);
    if (!group->attributes().parse(context, *group) || group->level == 0)
        return false;
    instance.tracksPointer |= group->header.pointer || group->trailer.pointer;

    auto& groups = instance.report->groups;
    // Keeps the groups in ascending order whatever order the statements have: with 1 and 3
    // present, 2 goes between them. Gaps are fine until numberGroups closes them. Of two groups
    // with the same number, the one read later stands first.
    auto place =
        std::find_if(groups.begin(), groups.end(), [&](const auto& other) { return other->level >= group->level; });
    groups.insert(place, std::move(group));
    return true;
}
