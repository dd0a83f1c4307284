#include "rf/engine/render/layout/live_fields.h"

#include "platform/richtext/lists.h"
#include "rf/engine/render/layout/field_switches.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

namespace {

struct LetterPages {
    int page = 1, count = 1;

    LetterPages(const RFInstance& instance, int row) {
        const RFDataBuffer& rows = instance.columns->primary;
        const RFPages& pages = instance.pages;
        if (!pages.isPaginated || !rows.isRow(row))
            return;
        const int first = pages.pageAt(rows.layout(row).top);
        const int last = rows.isRow(row + 1) ? pages.pageAt(rows.layout(row + 1).top) - 1 : pages.count();
        count = std::max(1, last - first + 1);
        page = std::clamp(pages.pageAt(instance.view.scrollY) - first + 1, 1, count);
    }
};

// As in PAGE \* roman, where a capital letter at the beginning asks for capital ones.
int numbersOf(std::u16string_view instruction) {
    const size_t star = instruction.find(u"\\*");
    const std::u16string_view form =
        ShrTrim(instruction.substr(star == instruction.npos ? instruction.size() : star + 2));
    const bool isLarge = !form.empty() && form[0] >= u'A' && form[0] <= u'Z';
    if (ShrLower(form).starts_with(u"roman"))
        return isLarge ? CVListLevel::upperRoman : CVListLevel::lowerRoman;
    if (ShrLower(form).starts_with(u"alphabetic"))
        return isLarge ? CVListLevel::upperLetters : CVListLevel::lowerLetters;
    return CVListLevel::decimal;
}

std::u16string timeText(RFInstance& instance, std::u16string_view instruction) {
    const size_t begin = instruction.find(u'"'), end = instruction.find(u'"', begin + 1);
    const std::u16string usual = instruction.starts_with(u"TIME") ? u"[time]" : u"[shortdate]";
    const std::u16string pattern = begin < end && end != instruction.npos
                                       ? rfPatternOfWordProcessor(instruction.substr(begin + 1, end - begin - 1))
                                       : usual;
    std::u16string text;
    instance.formats.format(pattern, RFValueView::ofDateTime(RFDateTime::now()), text);
    return text;
}

} // namespace

int rfPageOfLetter(const RFInstance& instance, int row) {
    return LetterPages(instance, row).page;
}

std::u16string rfLiveFieldText(RFInstance& instance, std::u16string_view name, int row) {
    const std::u16string_view instruction = name.substr(1);
    const std::u16string kind = ShrUpper(instruction.substr(0, instruction.find(u' ')));
    if (kind == u"DATE" || kind == u"TIME")
        return timeText(instance, instruction);
    const LetterPages pages(instance, row);
    return cvListNumber(kind == u"PAGE" ? pages.page : pages.count, numbersOf(instruction));
}
