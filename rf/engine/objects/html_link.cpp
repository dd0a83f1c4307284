/*
 * Reads, answers, writes and visits the arguments of a link, a text such as a="1"|b="2", and lists
 * them with the link's other attributes. Parsing keeps the text as given beside one compiled
 * property for each argument. Answers use the text, and so does writing while columns keep their
 * numbers; otherwise the text is built again from the compiled values.
 */
#include "rf/engine/objects/html_link.h"

#include "runtime/text/text.h"

namespace {

// As it was given, until the columns get other numbers.
std::u16string writtenArguments(const RFSyntaxWriter& writer, const RFHtmlLink& link) {
    if (writer.columnNumbers.empty())
        return link.argumentText;
    std::u16string text;
    for (const auto& [name, value] : link.arguments) {
        const std::u16string source = value ? value->source : u"";
        // A plain constant goes out unchanged. Anything else may name columns, a deferred constant
        // included, and has its source renumbered.
        const bool isText = !value || (value->isConstant() && !value->deferred);
        // The separator depends on whether something was written before, so the first argument
        // gets none.
        text.append(text.empty() ? u"" : u"|").append(name).append(u"=\"");
        text.append(rfSyntaxEscapeText(isText ? source : writer.renumbered(source))) += u'"';
    }
    return text;
}

} // namespace

constexpr RFAttributeCodec rfHtmlLinkArguments = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto text = context.readText();
        return text && rfSyntaxParseHtmlLinkArgs(context, *text, *static_cast<RFHtmlLink*>(owner));
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        const auto& text = static_cast<const RFHtmlLink*>(owner)->argumentText;
        context.answerText(text.empty() ? u"?" : text);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        const std::u16string text = writtenArguments(writer, *static_cast<const RFHtmlLink*>(owner));
        // A link without arguments leaves the attribute out of the statement altogether.
        if (!text.empty())
            writer.quoted(name, text);
    },
    [](const RFAttribute& attribute, void* owner, const RFPropertyVisitor& visit) {
        for (auto& argument : static_cast<RFHtmlLink*>(owner)->arguments)
            visit(argument.value, attribute);
    }};

namespace {

constexpr RFAttribute kHtmlLink[] = {
    property<&RFHtmlLink::link>(u"html.link", RFExprKind::text),
    custom(u"html.linkargs", rfHtmlLinkArguments).spelled(u"html.linkArgs"),
    property<&RFHtmlLink::target>(u"html.linktarget", RFExprKind::text).spelled(u"html.linkTarget"),
};

} // namespace

std::span<const RFAttribute> rfHtmlLinkAttributes() {
    return kHtmlLink;
}

bool rfSyntaxParseHtmlLinkArgs(RFCompileContext& context, std::u16string_view text, RFHtmlLink& link) {
    // Collected apart from the link, so that an error halfway leaves its former arguments whole.
    std::vector<RFHtmlLink::Argument> arguments;
    ShrTokenizer scanner(text);
    // An empty text is valid and gives no arguments. A separator at the end is refused, because a
    // name has to follow it.
    while (scanner.peek() != ShrTokenClass::end) {
        if (!arguments.empty() && !scanner.accept(u'|'))
            return false;
        auto name = scanner.next(ShrTokenClass::word);
        if (!name)
            return false;
        RFHtmlLink::Argument& argument = arguments.emplace_back(std::u16string(*name));
        // A missing equals sign, a value without quotes and an expression that does not compile
        // all end as an empty property, and one test refuses them.
        auto value = scanner.accept(u'=') ? scanner.next(ShrTokenClass::quoted) : std::nullopt;
        auto property = value ? context.compileProperty(*value, RFExprKind::any) : std::nullopt;
        if (!property)
            return false;
        argument.value = std::move(*property);
    }
    // Text and compiled values are replaced together, since writing takes one or the other and
    // they must agree.
    link.argumentText = text;
    link.arguments = std::move(arguments);
    return true;
}
