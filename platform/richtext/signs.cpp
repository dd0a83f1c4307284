/*
 * Looks up Unicode signs for the codes of sign fonts in one table of runs. A run gives a font, a
 * first code and the signs of the codes that follow without a gap. Both functions search this
 * table from the top and compare font names exactly, so a font counts as known as soon as it has
 * one row, even one with a mere space.
 */
#include "platform/richtext/signs.h"

#include <algorithm>

namespace {

constexpr std::u16string_view kWingdings = u"Wingdings", kWingdings2 = u"Wingdings 2", kWingdings3 = u"Wingdings 3",
                              kWebdings = u"Webdings", kSymbol = u"Symbol";

struct Row {
    std::u16string_view font;
    int first; // the code of the first sign, which the others follow
    std::u16string_view signs;
};
// Each sign must be a single UTF-16 unit, since its index in the string is its distance from the
// first code.
constexpr Row kRows[] = {
    {kWingdings, 0x20, u" ✏✂✁"},
    {kWingdings, 0x28, u"☎✆✉✉"},
    {kWingdings, 0x36, u"⌛⌨"},
    {kWingdings, 0x45, u"☜☞☝☟"},
    {kWingdings, 0x4A, u"☺"},
    {kWingdings, 0x4C, u"☹"},
    {kWingdings, 0x51, u"✈☼"},
    {kWingdings, 0x6C, u"●❍■□□❑❒⬧⧫◆❖⬥☒"},
    {kWingdings, 0x80, u"⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿"},
    {kWingdings, 0x9E, u"·•"},
    {kWingdings, 0xA1, u"○○○◉◎○▪☐"},
    {kWingdings, 0xAB, u"★"},
    {kWingdings, 0xD8, u"➢"},
    {kWingdings, 0xDF, u"←→↑↓↖↗↙↘←➔↑↓↖↗↙↘⇦⇨⇧⇩⇔⇳"},
    {kWingdings, 0xFB, u"✗✓☒☑"},
    {kWingdings2, 0x20, u" "},
    {kWingdings2, 0x4F, u"✗✓☒☑☒☒"},
    {kWingdings2, 0xA3, u"☐"},
    {kWingdings3, 0x20, u" "}, // known by its name, so that no letters stand for its arrows
    {kWebdings, 0x20, u" "},
    {kWebdings, 0x33, u"◀▶▲▼"},
    {kWebdings, 0x61, u"✔"},
    {kWebdings, 0x63, u"☐"},
    {kWebdings, 0x67, u"■"},
    {kWebdings, 0x72, u"✖"},
    {kSymbol, 0x20, u" !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼"},
    {kSymbol, 0xA0, u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…"},
    {kSymbol, 0xBF, u"↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊⟨®©™∑"},
    {kSymbol, 0xF1, u"⟩∫"},
};

} // namespace

bool cvHasSigns(std::u16string_view font) {
    return std::ranges::find(kRows, font, &Row::font) != std::end(kRows);
}

// Code 0x29 in Wingdings falls into the run from 0x28 at index 1; 0x4B lies between two runs and
// gives 0. The test against the first code comes before the cast, which would turn a negative
// distance into a huge one.
char16_t cvSignOf(std::u16string_view font, int code) {
    for (const Row& row : kRows)
        if (row.font == font && code >= row.first && size_t(code - row.first) < row.signs.size())
            return row.signs[size_t(code - row.first)];
    return 0;
}
