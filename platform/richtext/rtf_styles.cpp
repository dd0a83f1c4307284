// The formats that the reader is in: fonts, and what a paragraph has from its style.
#include "platform/richtext/rtf_reader.h"
#include "platform/richtext/signs.h"

#include <QString>

namespace {

constexpr std::pair<int, int> kCodePagesOfCharsets[] = {
    {0, 1252},   {77, 10000}, {128, 932},  {129, 949},  {134, 936},  {136, 950}, {161, 1253}, {162, 1254},
    {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874}, {238, 1250}, {255, 850},
};

} // namespace

// 0 for that of the whole text.
int CVRtfReader::codePageOf(int charset) {
    const auto found = std::ranges::find(kCodePagesOfCharsets, charset, &std::pair<int, int>::first);
    return found == std::end(kCodePagesOfCharsets) ? 0 : found->second;
}

// Empty for a font whose letters we know as signs. Others of that kind may have logos, or plain letters.
std::u16string CVRtfReader::faceOf(const Font& font) {
    const std::u16string face = QStringView(font.face).trimmed().toString().toStdU16String();
    return font.charset == kSymbolCharset && cvHasSigns(face) ? std::u16string() : face;
}

void CVRtfReader::chooseFont(int number) {
    if (m_now.target == Target::fonts)
        return void(m_describedFont = number);
    constexpr size_t kMostFonts = 500; // to be looked for, which takes a moment each: no letter has so many
    if (!isEdited() && m_shownFonts.size() < kMostFonts)
        m_shownFonts.insert(number);
    const auto found = m_fonts.find(number);
    const bool isKnown = found != m_fonts.end() && (isEdited() || m_shownFonts.contains(number));
    const Font font = isKnown ? found->second : Font();
    m_now.format.face = faceOf(font);
    m_now.format.family = font.family;
    m_now.codePage = codePageOf(font.charset);
    m_now.signFont = font.charset == kSymbolCharset && m_now.format.face.empty() ? number : kNoFont;
}

void CVRtfReader::resetCharacters() {
    m_now.format = {};
    m_now.language = m_usualLanguage;
    m_now.isHidden = m_now.runsFromTheRight = m_now.hasOwnFont = m_now.isInCapitals = m_now.isInSmallCapitals = false;
    m_now.isBoldFromTheRight = m_now.isItalicFromTheRight = std::nullopt;
    m_now.halfPointsFromTheRight = std::nullopt;
    chooseFont(m_defaultFont);
}

namespace {

// Takes what others say, unless something of it is said here: a style that names one of these means all.
template <auto... kMembers>
void takeUnlessSaid(auto& own, const auto& others) {
    const std::remove_reference_t<decltype(own)> nothing = {};
    if (const bool isSaid[] = {own.*kMembers != nothing.*kMembers...}; !std::ranges::count(isSaid, true))
        ((own.*kMembers = others.*kMembers), ...);
}

// Leaves alone what both say alike.
template <auto... kMembers>
void forgetUnlessAlike(auto& basis, const auto& own) {
    const std::remove_reference_t<decltype(basis)> nothing = {};
    if (const bool isOther[] = {own.*kMembers != basis.*kMembers...}; std::ranges::count(isOther, true))
        ((basis.*kMembers = nothing.*kMembers), ...);
}

} // namespace

// A paragraph repeats the most of what its own style says, but nothing that this has from others.
void CVRtfReader::applyStyle(int number) {
    using Format = CVParagraphFormat;
    m_now.style = number;
    const auto style = m_styles.find(number);
    if (m_now.target == Target::styles || style == m_styles.end())
        return;
    const State& own = style->second.look;
    CVParagraphFormat& now = m_now.paragraph;
    const CVParagraphFormat said = now; // some programs name the style last
    if (std::optional<State> basis = lookOfBasis(style->second.basis)) {
        State fromOthers = *std::move(basis);
        forgetUnlessAlike<&Format::spaceBefore, &Format::spaceAfter>(fromOthers.paragraph, own.paragraph);
        forgetUnlessAlike<&Format::leftIndent, &Format::rightIndent, &Format::firstIndent>(fromOthers.paragraph,
                                                                                           own.paragraph);
        forgetUnlessAlike<&CVRichFormat::halfPoints>(fromOthers.format, own.format);
        forgetUnlessAlike<&CVRichFormat::color>(fromOthers.format, own.format);
        inherit(fromOthers);
    }
    now.alignment = said.alignment;
    now.lineSpacing = said.lineSpacing;
    now.isSpacingMultiple = said.isSpacingMultiple;
    takeUnlessSaid<&Format::alignment>(now, own.paragraph);
    takeUnlessSaid<&Format::lineSpacing, &Format::isSpacingMultiple>(now, own.paragraph);
    m_now.hasTabsOfStyle |= said.tabs.empty();
    now.tabs = m_now.hasTabsOfStyle ? own.paragraph.tabs : said.tabs;
}

// Programs write into each paragraph what it has of Normal's lengths, unless it has none.
std::optional<CVRtfReader::State> CVRtfReader::lookOfBasis(int number) const {
    constexpr int kNormal = 0;
    const auto basis = m_styles.find(number);
    if (basis == m_styles.end())
        return {};
    State look = basis->second.look;
    if (number == kNormal) {
        const CVParagraphFormat all = std::exchange(look.paragraph, {});
        look.paragraph.alignment = all.alignment;
        look.paragraph.tabs = all.tabs;
    }
    return look;
}

void CVRtfReader::inherit(const State& basis) {
    using Format = CVParagraphFormat;
    if (!m_now.hasOwnFont && basis.hasOwnFont) {
        m_now.format.face = basis.format.face;
        m_now.format.family = basis.format.family;
        m_now.codePage = basis.codePage;
        m_now.signFont = basis.signFont;
        m_now.hasOwnFont = true;
    }
    takeUnlessSaid<&CVRichFormat::halfPoints>(m_now.format, basis.format);
    takeUnlessSaid<&CVRichFormat::color>(m_now.format, basis.format);
    takeUnlessSaid<&CVRichFormat::styles>(m_now.format, basis.format);
    takeUnlessSaid<&Format::alignment>(m_now.paragraph, basis.paragraph);
    takeUnlessSaid<&Format::leftIndent, &Format::rightIndent, &Format::firstIndent>(m_now.paragraph, basis.paragraph);
    takeUnlessSaid<&Format::spaceBefore, &Format::spaceAfter>(m_now.paragraph, basis.paragraph);
    takeUnlessSaid<&Format::lineSpacing, &Format::isSpacingMultiple>(m_now.paragraph, basis.paragraph);
    takeUnlessSaid<&Format::tabs>(m_now.paragraph, basis.paragraph);
}
