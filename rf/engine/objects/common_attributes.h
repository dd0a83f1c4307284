// Attribute rows that several kinds of objects share, in the order in which they are written.
#pragma once

#include "rf/engine/objects/gob.h"

// The table of a kind: what every kind has, with rightToLeft and heightAutosize where the kind names them, then the
// kind's own sections.
RFAttributeTable rfObjectAttributes(RFFlags<RFObjectFlag> extras, const std::vector<RFAttributeSection>& sections);

// x, y, height and width
std::span<const RFAttribute> rfBoxAttributes();
// How pages in HTML write a text.
std::span<const RFAttribute> rfHtmlTextAttributes();
RFAttributeSection rfHtmlLinkSection(); // of texts; a target without a link is neither read nor written
// Of columns and computed fields
std::span<const RFAttribute> rfDataAttributes();
// Accessible description, name and role; part of the object's own names.
std::span<const RFAttribute> rfAccessibilityAttributes();

// As "band=" has it.
std::u16string rfBandName(const RFBand&, std::u16string_view groupHeader = u"header.");

// How values of a type are shown when nobody says otherwise.
RFProperty rfSyntaxDefaultDisplayFormat(RFCompileContext&, RFValueType);

// "tabsequence=5"; positions that mean nothing are not written.
extern const RFAttributeCodec kTabSequence;
// A bool, given and written as yes or no but answered as 1 or 0.
extern const RFAttributeCodec kAnsweredAsNumber;

// A property that is read in a way of its own and answered and written like all others.
template <bool (*Parse)(RFCompileContext&, const RFAttribute&, void* member)>
inline constexpr RFAttributeCodec kPropertyReadBy = {
    Parse,
    [](RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
        context.answerProperty(static_cast<const RFProperty*>(member)->get(), attribute.fallbackText);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        writer.property(name, static_cast<const RFProperty*>(member)->get());
    },
    [](const RFAttribute& attribute, void* member, const RFPropertyVisitor& visit) {
        visit(*static_cast<RFProperty*>(member), attribute);
    }};

// Any other value than yes or no stays unread.
std::optional<bool> rfReadYesNoOrNothing(RFCompileContext&);
// The expression of "enabled"; requests may also say yes or no.
bool rfParseEnabled(RFCompileContext&, const RFAttribute&, void* member);

template <auto Member>
constexpr RFAttribute tabSequence() {
    return custom<Member>(u"tabsequence", kTabSequence);
}

template <auto Member>
constexpr RFAttribute enabled() {
    return {.name = u"enabled",
            .codec = &kPropertyReadBy<rfParseEnabled>,
            .member = rfattribute::memberOf<Member>,
            .fallbackText = u"1"};
}

template <auto Member>
constexpr RFAttribute answeredAsNumber(std::u16string_view name) {
    return {.name = name, .codec = &kAnsweredAsNumber, .member = rfattribute::memberOf<Member>, .writesFallback = true};
}
