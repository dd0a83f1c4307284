#include "rf/output/bands/web_style.h"

#include "runtime/text/text.h"

std::u16string RFWebFont::shorthand(bool quotesFace) const {
    constexpr std::u16string_view kFamilies[] = {u"",        u", serif",   u", sans-serif",
                                                 u", serif", u", cursive", u", fantasy"};
    const std::u16string quote = quotesFace ? u"\"" : u"";
    std::u16string text = ShrIntegerText(points) + u"pt " + quote + face + quote;
    if (family >= 1 && family <= 5)
        return text += kFamilies[family];
    if (pitch == 1)
        return text + u", monospaced";
    return face.empty() ? text + u", sans-serif" : text; // as it is painted; browsers would take one with serifs
}
