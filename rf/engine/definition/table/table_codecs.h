// How the attributes of the table statement are read, described and written. table.cpp lists them.
#pragma once

#include "rf/engine/definition/table/table.h"
#include "runtime/text/text.h"

namespace rftable {

using rfattribute::ownerAs;

inline constexpr size_t kMostColumns = 1000;

// Answers of some attributes follow the one before without a line break.
inline void answerDirectly(RFDescribeContext& context, std::u16string_view text) {
    context.answer += text;
}

inline void answerEscaped(RFDescribeContext& context, std::u16string_view text, std::u16string_view otherwise) {
    context.answerText(text.empty() ? std::u16string(otherwise) : rfSyntaxEscapeText(text));
}

// Texts of a table stand on lines of their own.
inline void writeLine(RFSyntaxWriter& writer, std::u16string_view name, std::u16string_view text) {
    writer.result.append(u" ").append(name).append(u"=\"").append(rfSyntaxEscapeText(text)).append(u"\"\r\n ");
}

template <auto Member>
constexpr RFAttributeCodec kEscapedText = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto text = context.readText();
        if (text)
            ownerAs<RFTable>(owner)->*Member = std::move(*text);
        return text.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        answerEscaped(context, ownerAs<RFTable>(owner)->*Member, u"?");
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        const std::u16string& text = ownerAs<RFTable>(owner)->*Member;
        if (!text.empty())
            writeLine(writer, name, text);
    }};

// table_source.cpp
extern const RFAttributeCodec kRetrieve, kSelect, kSelectAsStored, kProcedure, kUnbound, kWebService, kArguments;
// table_updates.cpp
extern const RFAttributeCodec kUpdateTable, kUpdates;
std::span<const RFAttribute> methodAttributes();

} // namespace rftable
