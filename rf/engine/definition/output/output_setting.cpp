/*
 * Holds the codecs for coded numbers, switches and optional texts, and writes a whole setting as a
 * statement. A codec gets its member as an untyped address, so the attribute must be declared on a
 * member of the type the codec casts to: int32_t, RFProperty or an optional text. Reading asks
 * isModifying throughout, because requests take more forms than definitions and treat wrong values
 * differently.
 */
#include "rf/engine/definition/output/output_setting.h"

#include "rf/engine/definition/attributes/attributes.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using rfattribute::at;

// Takes off one "!" at the end. An empty text does not end with it, so the size is never reduced
// below zero.
std::u16string_view withoutMark(std::u16string_view word) {
    return word.ends_with(u'!') ? word.substr(0, word.size() - 1) : word;
}

std::optional<int32_t> valueOf(std::span<const RFKeyword> words, std::u16string_view name) {
    for (const RFKeyword& keyword : words)
        if (ShrEqualsIgnoringCase(withoutMark(keyword.word), withoutMark(name)))
            return keyword.value;
    return std::nullopt;
}

// A number, "Word!", or either of them quoted.
std::optional<int32_t> readCode(RFCompileContext& context, const RFAttribute& attribute) {
    // Words and quotes are for requests alone; a definition goes straight to readInteger.
    if (context.isModifying()) {
        if (auto word = context.scanner.next(ShrTokenClass::word)) {
            auto value = valueOf(attribute.words, *word);
            // An unquoted word needs its mark: without punctuation behind it even a known word
            // fails.
            return context.scanner.expect(ShrTokenClass::punctuation) ? value : std::nullopt;
        }
        if (auto quoted = context.scanner.next(ShrTokenClass::quoted)) {
            // A quoted text is tried as a number first, so "1" gives 1, and only then as a word,
            // where the "!" may be missing.
            auto number = RFValue::parse(*quoted, RFValueType::longInteger);
            return number ? number->view().longInteger : valueOf(attribute.words, *quoted);
        }
    }
    return context.readInteger();
}

const RFKeyword* keywordOf(const RFAttribute& attribute, int32_t value) {
    auto found = std::find_if(attribute.words.begin(), attribute.words.end(),
                              [&](const RFKeyword& keyword) { return keyword.value == value; });
    return found == attribute.words.end() ? nullptr : &*found;
}

// Writes the number even where a description answers with a word, because a definition can only
// read numbers back.
void writeCode(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
    writer.integer(name, at<int32_t>(member));
}

} // namespace

const RFAttributeCodec kRFEnumeration = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* member) {
        auto value = readCode(context, attribute);
        // A definition may hold a number without a word. With kPaging, 7 in a definition is
        // stored, described as "?" and written as 7 again; in a request it fails and the old value
        // stays.
        if (!value || (context.isModifying() && !keywordOf(attribute, *value)))
            return false;
        at<int32_t>(member) = *value;
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
        const RFKeyword* keyword = keywordOf(attribute, at<int32_t>(member));
        context.answerText(keyword ? keyword->word : u"?");
    },
    writeCode};

const RFAttributeCodec kRFCode = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* member) {
        const std::optional<int32_t> value = readCode(context, attribute);
        const bool isKnown = value && attribute.range.contains(*value), isModifying = context.isModifying();
        // The member is set even on failure. With a highest value of 3, a 7 in a request stores -1
        // and fails, while in a definition it stores 0 and succeeds. A definition fails only if no
        // number can be read.
        at<int32_t>(member) = isKnown ? *value : isModifying ? -1 : 0;
        return isModifying ? isKnown : value.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
        const int32_t value = at<int32_t>(member);
        // The range begins at 0, so the -1 left by a wrong request is answered as "!".
        context.answerText(attribute.range.contains(value) ? ShrIntegerText(value) : u"!");
    },
    writeCode};

const RFAttributeCodec kRFSwitchProperty = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        // The expression kind differs because a request may give any number. If reading fails, the
        // old expression stays.
        auto property = context.readProperty(context.isModifying() ? RFExprKind::longInteger : RFExprKind::boolean);
        if (property)
            at<RFProperty>(member) = std::move(*property);
        return property.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerProperty(at<RFProperty>(member).get());
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        writer.property(name, at<RFProperty>(member).get());
    },
    [](const RFAttribute& attribute, void* member, const RFPropertyVisitor& visit) {
        // Hands the expression to visitors. The other codecs here hold no RFProperty and have no
        // such function.
        visit(at<RFProperty>(member), attribute);
    }};

const RFAttributeCodec kRFOptionalText = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        // The result is stored before it is judged: a request without a text clears the member and
        // succeeds, a definition without one fails.
        at<std::optional<std::u16string>>(member) = context.readText();
        return context.isModifying() || at<std::optional<std::u16string>>(member).has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        // A missing text gives no answer at all, whereas an empty one is answered as an empty
        // text.
        if (const auto& text = at<std::optional<std::u16string>>(member))
            context.answerText(*text);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        if (const auto& text = at<std::optional<std::u16string>>(member))
            writer.quoted(name, *text);
    }};

// For RFHTMLGen this gives "htmlgen(", the attributes, then ")" and a line end.
void RFOutputSetting::WriteSyntax(RFSyntaxWriter& writer) const {
    writer.raw(std::u16string(keyword) + u"(");
    attributes().write(writer, *this);
    writer.raw(m_ending);
}
