#include "rf/engine/objects/captions.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

bool marksLetter(std::u16string_view rest) {
    return rest.size() > 1 && rest[0] == u'&' && rest[1] != u'&' && rest[1] != u' ' && !rest.starts_with(u"&nbsp;");
}

template <typename IsKey>
std::u16string withoutMarks(std::u16string_view caption, IsKey isKey) {
    std::u16string text;
    for (size_t at = 0; at < caption.size(); ++at) {
        const std::u16string_view rest = caption.substr(at);
        if (marksLetter(rest) && isKey(rest[1]))
            continue;
        text += rest.front();
        at += rest.starts_with(u"&&");
    }
    return text;
}

} // namespace

std::u16string rfCaptionText(std::u16string_view caption) {
    return withoutMarks(caption, [](char16_t) { return true; });
}

std::u16string_view rfCaptionKey(std::u16string_view caption) {
    for (size_t at = caption.find(u'&'); at < caption.size(); at = caption.find(u'&', at + 2))
        if (marksLetter(caption.substr(at)))
            return caption.substr(at + 1, 1);
    return {};
}

std::u16string rfPrintedCaption(const RFInstance& instance, std::u16string_view caption) {
    return withoutMarks(caption, [&](char16_t letter) {
        return std::ranges::any_of(instance.columns->columns, [&](const auto& column) {
            return column.object && ShrUpper(column.object->accelerator) == ShrUpper(letter);
        });
    });
}
