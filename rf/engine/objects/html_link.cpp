#include "rf/engine/objects/settings.h"

namespace {

constexpr RFAttributeCodec kArguments = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto text = context.readText();
        return text && rfSyntaxParseHtmlLinkArgs(context, *text, *static_cast<RFHtmlLink*>(owner));
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        const auto& text = static_cast<const RFHtmlLink*>(owner)->argumentText;
        context.answerText(text.empty() ? u"?" : text);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        const auto& text = static_cast<const RFHtmlLink*>(owner)->argumentText;
        if (!text.empty())
            writer.quoted(name, text);
    },
    [](const RFAttribute& attribute, void* owner, const RFPropertyVisitor& visit) {
        for (auto& argument : static_cast<RFHtmlLink*>(owner)->arguments)
            visit(argument.value, attribute);
    }};

constexpr RFAttribute kHtmlLink[] = {
    property<&RFHtmlLink::link>(u"html.link", RFExprKind::text),
    custom(u"html.linkargs", kArguments).spelled(u"html.linkArgs"),
    property<&RFHtmlLink::target>(u"html.linktarget", RFExprKind::text).spelled(u"html.linkTarget"),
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
