/*
 * Writes the page and date fields of a letter as text. The letter's row gives its first and last
 * page in the paginated strip, and the page under the view's scroll position is counted from the
 * first. The switches in the field's instruction then decide how the number or date looks.
 */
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
        // Without pages or for a row that does not exist, the letter stays at page 1 of 1.
        if (!pages.isPaginated || !rows.isRow(row))
            return;
        const int first = pages.pageAt(rows.layout(row).top);
        // A letter ends on the page before the next row's. With rows on pages 3 and 6 the count is
        // 3, and a view on page 4 shows page 2.
        const int last = rows.isRow(row + 1) ? pages.pageAt(rows.layout(row + 1).top) - 1 : pages.count();
        count = std::max(1, last - first + 1);
        page = std::clamp(pages.pageAt(instance.view.scrollY) - first + 1, 1, count);
    }
};

// As in PAGE \* roman, where a capital letter at the beginning asks for capital ones.
int numbersOf(std::u16string_view instruction) {
    const size_t star = instruction.find(u"\\*");
    // Without a switch the form is empty, which leads to decimal numbers.
    const std::u16string_view form =
        ShrTrim(instruction.substr(star == instruction.npos ? instruction.size() : star + 2));
    const bool isLarge = !form.empty() && form[0] >= u'A' && form[0] <= u'Z';
    if (ShrLower(form).starts_with(u"roman"))
        return isLarge ? CVListLevel::upperRoman : CVListLevel::lowerRoman;
    if (ShrLower(form).starts_with(u"alphabetic"))
        return isLarge ? CVListLevel::upperLetters : CVListLevel::lowerLetters;
    return CVListLevel::decimal;
}

std::u16string timeText(RFInstance& instance, std::u16string_view instruction, int language) {
    const RFValueView now = RFValueView::ofDateTime(RFDateTime::now());
    std::u16string text;
    instance.formats.format(ShrUpper(instruction).starts_with(u"TIME") ? u"[time]" : u"[shortdate]", now, text);
    return rfAsSwitchesWant(instance, instruction, language, now, std::move(text));
}

} // namespace

int rfPageOfLetter(const RFInstance& instance, int row) {
    return LetterPages(instance, row).page;
}

std::u16string rfLiveFieldText(RFInstance& instance, const CVRichRun& field, int row) {
    // The first character is no part of the instruction, so the field must not be empty.
    const std::u16string_view instruction = std::u16string_view(field.field).substr(1);
    const std::u16string kind = ShrUpper(instruction.substr(0, instruction.find(u' ')));
    if (kind == u"DATE" || kind == u"TIME")
        return timeText(instance, instruction, field.language);
    const LetterPages pages(instance, row);
    // A kind other than PAGE, DATE or TIME gets the count of pages.
    return cvListNumber(kind == u"PAGE" ? pages.page : pages.count, numbersOf(instruction));
}
