/*
 * Describes the attributes that several kinds of objects share: how each is parsed from syntax,
 * answered to a request and written back. A codec bundles these functions, and the constant rows
 * tie a name to a member or to such a codec, along with what has to be refreshed after a change.
 * rfObjectAttributes joins the rows into the table of a kind, where the order of the sections
 * matters. Codecs made for a whole object get that object as owner, while those bound to a member
 * get a pointer to the member itself, so the cast in each has to match the way its row was
 * declared.
 */
#include "rf/engine/objects/common_attributes.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <algorithm>

using rfattribute::ownerAs;

namespace {

// The first word of a value is the one written.
constexpr RFKeyword kSlideUpWords[] = {
    {u"allabove", int(RFObjectFlag::slideUpAllAbove)},
    {u"directlyabove", int(RFObjectFlag::slideUpDirectlyAbove)},
    {u"no", 0},
    {u"false", 0},
    {u"off", 0},
    {u"0", 0},
};

// Takes the first entry whose flag is set. Entries with the value 0 match any object, so the
// search ends at "no" at the latest and the iterator can be dereferenced. With both flags set the
// answer is "allabove"; "false", "off" and "0" are understood when read but never come out here.
std::u16string_view slideUpWord(const void* owner) {
    const RFGob& object = *ownerAs<RFGob>(owner);
    return std::find_if(std::begin(kSlideUpWords), std::end(kSlideUpWords),
                        [&](const RFKeyword& keyword) {
                            return keyword.value == 0 || object.flags.has(RFObjectFlag(keyword.value));
                        })
        ->word;
}

// A statement that gives both ways keeps both; "allabove" counts then.
constexpr RFAttributeCodec kSlideUp = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto word = context.readWord();
        auto found = std::find_if(std::begin(kSlideUpWords), std::end(kSlideUpWords),
                                  [&](const RFKeyword& keyword) { return word == keyword.word; });
        // An unknown word fails before the flags are touched, so the object keeps what it had.
        if (found == std::end(kSlideUpWords))
            return false;
        constexpr RFFlags kBoth = {RFObjectFlag::slideUpAllAbove, RFObjectFlag::slideUpDirectlyAbove};
        auto& flags = ownerAs<RFGob>(owner)->flags;
        // A request replaces the earlier way, while a statement adds to it; a word for "no" clears
        // both in either case. After "directlyabove", a request for "allabove" leaves one flag
        // set, and a statement leaves two.
        bool isReplaced = context.isModifying() || found->value == 0;
        // The flags share one word with unrelated ones such as moveable, so only the two bits of
        // sliding may be cleared.
        uint16_t others = isReplaced ? flags.word() & ~kBoth.word() : flags.word();
        flags = RFFlags<RFObjectFlag>::fromWord(uint16_t(others | found->value));
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) { context.answerText(slideUpWord(owner)); },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        // The comparison with "no" relies on that word being the first of the zero entries in the
        // table.
        if (std::u16string_view word = slideUpWord(owner); word != u"no")
            writer.word(name, word);
    }};

constexpr RFAttributeCodec kBand = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        RFGob& object = *ownerAs<RFGob>(owner);
        // A reference that cannot be resolved leaves the object without a band and makes the parse
        // fail, so an object parsed successfully has one.
        object.band = rfSyntaxParseBandRef(context);
        return object.band != nullptr;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        const RFBand* band = ownerAs<RFGob>(owner)->band;
        // Trees answer with their own name for group headers: the first is "tree.level.1" there
        // and "header.1" elsewhere. The writer below keeps to the "header." form for all styles.
        bool isTree = context.instance.report->tree || context.instance.presentation == RFPresentation::tree ||
                      context.instance.presentation == RFPresentation::treeGrid;
        context.answerText(band ? rfBandName(*band, isTree ? u"tree.level." : u"header.") : u"?");
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        if (const RFBand* band = ownerAs<RFGob>(owner)->band)
            writer.word(name, rfBandName(*band));
    }};

// The kind is fixed when the object is made, so there is nothing to read or to write, only an
// answer.
constexpr RFAttributeCodec kType = {
    nullptr,
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        context.answerText(rfObjectKeyword(ownerAs<RFGob>(owner)->kind));
    },
    nullptr,
};

// RFAttributeTable::describe answers "attributes" itself.
constexpr RFAttributeCodec kAttributes = {};

constexpr RFAttribute kBeginning[] = {
    word<&RFGob::name>(u"name").otherwise(u"?").notModifiable(),
    property<&RFGob::visible>(u"visible").otherwise(u"1").refreshes(RFModifyEffect::horizontalExtent),
    property<&RFGob::pointer>(u"pointer", RFExprKind::pointer).refreshes(RFModifyEffect::cursor),
    property<&RFGob::tag>(u"tag", RFExprKind::text),
    flag<&RFGob::flags>(u"moveable", RFObjectFlag::moveable),
    flag<&RFGob::flags>(u"resizeable", RFObjectFlag::resizeable),
};
// Kept apart from the rows around it, because only kinds that ask for it get it, and it has to
// stand between them.
constexpr RFAttribute kRightToLeft[] = {flag<&RFGob::flags>(u"righttoleft", RFObjectFlag::rightToLeft)};
constexpr RFAttribute kSlideLeft[] = {
    yesNoFlag<&RFGob::flags>(u"slideleft", RFObjectFlag::slideLeft).refreshes(RFModifyEffect::repaint)};
// Both rows change how tall a row comes out, so a change needs a new layout and not just a
// repaint.
constexpr RFAttribute kHeightAutosize[] = {
    yesNoFlag<&RFGob::flags>(u"height.autosize", RFObjectFlag::heightAutosize).refreshes(RFModifyEffect::relayout),
    yesNoFlag<&RFGob::flags>(u"height.hasminheight", RFObjectFlag::keepsMinimumHeight)
        .refreshes(RFModifyEffect::relayout)
        .unlisted(),
};
constexpr RFAttribute kEnd[] = {
    flag<&RFGob::flags>(u"hidesnaked", RFObjectFlag::firstNewspaperColumnOnly).unlisted(),
    custom(u"slideup", kSlideUp).refreshes(RFModifyEffect::repaint),
    custom(u"band", kBand).notModifiable(),
    custom(u"type", kType).answersOnly(),
    custom(u"attributes", kAttributes).answersOnly(),
};

// Positions and sizes are expressions, and the axis says in which direction their numbers are
// measured. A new width can alter the height of the content as well, hence its two effects.
constexpr RFAttribute kBox[] = {
    property<&RFBoxGob::x>(u"x", RFExprKind::longInteger, RFAxis::horizontal)
        .refreshes(RFModifyEffect::horizontalExtent),
    property<&RFBoxGob::y>(u"y", RFExprKind::longInteger, RFAxis::vertical),
    property<&RFBoxGob::height>(u"height", RFExprKind::longInteger, RFAxis::vertical),
    property<&RFBoxGob::width>(u"width", RFExprKind::longInteger, RFAxis::horizontal)
        .refreshes({RFModifyEffect::horizontalExtent, RFModifyEffect::contentHeight}),
};

constexpr RFAttribute kHtmlText[] = {
    property<&RFTextualGob::valueIsHtml>(u"html.valueishtml", RFExprKind::boolean),
    property<&RFTextualGob::appendedHtml>(u"html.appendedhtml", RFExprKind::text),
};

constexpr RFAttribute kAccessibility[] = {
    property<&RFAccessibility::description>(u"accessibledescription", RFExprKind::text),
    property<&RFAccessibility::name>(u"accessiblename", RFExprKind::text),
    integer<&RFAccessibility::role>(u"accessiblerole"),
};

} // namespace

std::u16string rfBandName(const RFBand& band, std::u16string_view groupHeader) {
    // Indexes count from 0 and names from 1: the group header with index 0 is "header.1".
    std::u16string number = ShrIntegerText(band.index + 1);
    switch (band.kind) {
    case RFBandKind::background:
        return u"background";
    case RFBandKind::detail:
        return u"detail";
    case RFBandKind::footer:
        return u"footer";
    case RFBandKind::foreground:
        return u"foreground";
    case RFBandKind::summary:
        return u"summary";
    case RFBandKind::groupHeader:
        return std::u16string(groupHeader) + number;
    case RFBandKind::groupTrailer:
        return u"trailer." + number;
    case RFBandKind::header:
        // The number appears only where there are several headers: the second of two is
        // "header[2]", a single one is plain "header".
        return band.instance.report->headers.size() > 1 ? u"header[" + number + u"]" : u"header";
    }
    return u"?";
}

// Reading goes through the usual integer codec, which stores the number in the member, so the
// position can be looked at only after that has succeeded.
const RFAttributeCodec kTabSequence = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* member) {
        if (!rfattribute::NumberCodecs<int16_t>::integer.parse(context, attribute, member))
            return false;
        const int16_t position = *static_cast<int16_t*>(member);
        // One object with a real position is enough to give the report a tab order, and later
        // objects without one do not take it back. Zero, negative numbers and kNotInTabOrder do
        // not count.
        context.instance.report->hasTabOrder |= position > 0 && position < kNotInTabOrder;
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerInteger(*static_cast<const int16_t*>(member));
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        int16_t position = *static_cast<const int16_t*>(member);
        if (position > 0 && position != kNotInTabOrder)
            writer.integer(name, position);
    }};

const RFAttributeCodec kAnsweredAsNumber = {
    rfattribute::kYesNo.parse,
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerInteger(*static_cast<const bool*>(member));
    },
    rfattribute::kYesNo.write,
};

std::optional<bool> rfReadYesNoOrNothing(RFCompileContext& context) {
    auto value = context.readBoolean();
    // The word goes back to the scanner, so that the caller can read the same value again as an
    // expression.
    if (!value)
        context.scanner.unget();
    return value;
}

bool rfParseEnabled(RFCompileContext& context, const RFAttribute& attribute, void* member) {
    auto& enabled = *static_cast<RFProperty*>(member);
    // Only requests try yes or no first. Statements, and requests with any other value, fall
    // through to the ordinary property parser, which relies on the word having been put back.
    if (auto isEnabled = context.isModifying() ? rfReadYesNoOrNothing(context) : std::nullopt) {
        // Yes is stored as no expression at all, which is answered with the fallback "1"; no
        // becomes the constant expression "0".
        enabled = *isEnabled ? nullptr : *context.compileProperty(u"0", attribute.kind);
        return true;
    }
    return rfattribute::kProperty.parse(context, attribute, member);
}

// Only rightToLeft and heightAutosize are looked at in extras; other flags have no effect. The
// sections are added in the order in which they are to be written, with those of the kind itself
// last.
RFAttributeTable rfObjectAttributes(RFFlags<RFObjectFlag> extras, const std::vector<RFAttributeSection>& more) {
    std::vector<RFAttributeSection> sections = {own(kBeginning)};
    if (extras.has(RFObjectFlag::rightToLeft))
        sections.push_back(own(kRightToLeft));
    sections.push_back(own(kSlideLeft));
    if (extras.has(RFObjectFlag::heightAutosize))
        sections.push_back(own(kHeightAutosize));
    sections.push_back(own(kEnd));
    sections.insert(sections.end(), more.begin(), more.end());
    return RFAttributeTable(std::move(sections));
}

// The span points to a constant that lives as long as the program, so callers may keep it.
std::span<const RFAttribute> rfBoxAttributes() {
    return kBox;
}

RFAttributeSection rfHtmlLinkSection() {
    RFAttributeSection section = group<&RFTextualGob::htmlLink>(rfHtmlLinkAttributes()).listedAt(0);
    // Arguments alone are enough for the section to be written, even when there is no link.
    section.isWritten = [](const RFObject& object) {
        // The cast is unchecked, so this section may go only into tables of kinds derived from
        // RFTextualGob.
        const RFHtmlLink& link = static_cast<const RFTextualGob&>(object).htmlLink;
        return link.link || !link.argumentText.empty();
    };
    return section;
}

std::span<const RFAttribute> rfHtmlTextAttributes() {
    return kHtmlText;
}

std::span<const RFAttribute> rfAccessibilityAttributes() {
    return kAccessibility;
}
