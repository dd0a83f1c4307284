#include "rf/engine/objects/settings.h"

namespace {

// Written as it always was, in mixed case.
constexpr RFAttributeCodec kTarget = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* member) {
        return rfattribute::kProperty.parse(context, attribute, member);
    },
    [](RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
        rfattribute::kProperty.describe(context, attribute, member);
    },
    [](RFSyntaxWriter& writer, std::u16string_view, const RFAttribute&, const void* member) {
        writer.property(u"html.linkTarget", static_cast<const RFProperty*>(member)->get());
    },
    [](const RFAttribute& attribute, void* member, const RFPropertyVisitor& visit) {
        visit(*static_cast<RFProperty*>(member), attribute);
    }};

constexpr RFAttributeCodec kArguments = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto text = context.readText();
        return text && rfSyntaxParseHtmlLinkArgs(context, *text, *static_cast<RFHtmlLink*>(owner));
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        const auto& text = static_cast<const RFHtmlLink*>(owner)->argumentText;
        context.answerText(text.empty() ? u"?" : text);
    },
    [](RFSyntaxWriter& writer, std::u16string_view, const RFAttribute&, const void* owner) {
        const auto& text = static_cast<const RFHtmlLink*>(owner)->argumentText;
        if (!text.empty())
            writer.quoted(u"html.linkArgs", text);
    },
    [](const RFAttribute& attribute, void* owner, const RFPropertyVisitor& visit) {
        for (auto& argument : static_cast<RFHtmlLink*>(owner)->arguments)
            visit(argument.value, attribute);
    }};

constexpr RFAttribute kHtmlLink[] = {
    property<&RFHtmlLink::link>(u"html.link", RFExprKind::text),
    custom(u"html.linkargs", kArguments),
    {.name = u"html.linktarget",
     .codec = &kTarget,
     .member = rfattribute::memberOf<&RFHtmlLink::target>,
     .kind = RFExprKind::text},
};

} // namespace

std::span<const RFAttribute> rfHtmlLinkAttributes() {
    return kHtmlLink;
}

bool rfSyntaxParseHtmlLinkArgs(RFCompileContext& context, std::u16string_view text, RFHtmlLink& link) {
    std::vector<RFHtmlLink::Argument> arguments;
    ShrTokenizer scanner(text);
    while (scanner.peek() != ShrTokenClass::end) {
        if (!arguments.empty() && !scanner.accept(u'|'))
            return false;
        auto name = scanner.next(ShrTokenClass::word);
        if (!name)
            return false;
        RFHtmlLink::Argument& argument = arguments.emplace_back(std::u16string(*name));
        auto value = scanner.accept(u'=') ? scanner.next(ShrTokenClass::quoted) : std::nullopt;
        auto property = value ? context.compileProperty(*value, RFExprKind::any) : std::nullopt;
        if (!property)
            return false;
        argument.value = std::move(*property);
    }
    link.argumentText = text;
    link.arguments = std::move(arguments);
    return true;
}
