/*
 * Checks how texts are compared, sorted, converted and decoded: letter case, folding, the order of
 * names by language, UTF-8, code pages, and the encoding of a text that is read in pieces. Tables
 * pair an input with its exact result, and the place of a failing row is got from its address, as
 * in &c - cases. The tests share no state, so each can run alone. Some expectations tie two
 * functions together: the numbers for sorting have to agree with compare, and a position in a
 * folded text has to lead back to the original.
 */
#include "runtime/text/text.h"

#include "runtime/log.h"
#include "runtime/text/code_page.h"
#include "runtime/text/folding.h"
#include "runtime/text/language.h"

#include <gtest/gtest.h>

#include <random>

TEST(Text, CaseCoversAllLettersOfTheBasicPlane) {
    EXPECT_EQ(ShrLower(u"ÄÖÜ ŁÓDŹ ΣΩ ЖЯ Š1"), u"äöü łódź σω жя š1");
    // The capital of ÿ (U+00FF) is Ÿ (U+0178), so a fixed distance between small and capital
    // letters does not hold here.
    EXPECT_EQ(ShrUpper(u"äöü łódź σω жя ÿ"), u"ÄÖÜ ŁÓDŹ ΣΩ ЖЯ Ÿ");
    EXPECT_TRUE(ShrEqualsIgnoringCase(u"Ćevapčići", u"ĆEVAPČIĆI"));
    EXPECT_FALSE(ShrEqualsIgnoringCase(u"a", u"ab"));
    // × (U+00D7) stands among the capitals from À to Þ, whose small letters lie 32 places on.
    // Adding 32 blindly would make it ÷ (U+00F7).
    EXPECT_EQ(ShrLower(u'×'), u'×');
}

TEST(Text, TheSameInAnyCaseOfLettersInEveryLanguage) {
    constexpr std::u16string_view kSame[][3] = {
        {u"Yük Adı", u"YÜK ADI", u"yük adi"},    {u"βολος", u"ΒΟΛΟΣ", u"βολοσ"}, {u"Straße", u"STRASSE", u"strasse"},
        {u"İstanbul", u"ISTANBUL", u"istanbul"}, {u"title", u"TITLE", u"tıtle"}, {u"ﬁn 𐐀", u"FIN 𐐨", u"fin 𐐨"},
    };
    // All nine ordered pairs of a row are tried, a text with itself included: it must not matter
    // which side has the ß, the final sigma or the dotless ı.
    for (const auto& texts : kSame)
        for (const std::u16string_view a : texts)
            for (const std::u16string_view b : texts) {
                EXPECT_TRUE(shrIsSameText(a, b)) << ShrToUtf8(a) << ' ' << ShrToUtf8(b);
                EXPECT_TRUE(shrBeginsWith(std::u16string(a) + u" and more", b)) << ShrToUtf8(a) << ' ' << ShrToUtf8(b);
                EXPECT_FALSE(shrIsSameText(a, std::u16string(b) + u"x"));
            }
    EXPECT_FALSE(shrIsSameText(u"Zoë", u"Zoe"));
    // ß counts as ss, so seven letters are looked for in a text of five.
    EXPECT_FALSE(shrBeginsWith(u"stras", u"Straße"));
    // Folding makes ß two letters long, so the 7, at index 14 here, is found further on in the
    // folded text. The index has to be turned back before it can cut the original.
    const std::u16string_view text = u"İn der Straße 7";
    EXPECT_EQ(text.substr(shrLengthBeforeFolding(text, shrFolded(text).find(u'7'))), u"7");
}

TEST(Text, KeywordOrderPutsDotsBeforeLetters) {
    EXPECT_LT(ShrCompareIgnoringCase(u"Font.Face", u"fontface"), 0);
    EXPECT_GT(ShrCompareIgnoringCase(u"font_a", u"FONTA"), -40);
    EXPECT_EQ(ShrCompareIgnoringCase(u"FONT", u"font"), 0);
    EXPECT_LT(ShrCompareIgnoringCase(u"font", u"font.face"), 0);
}

TEST(Text, PeopleFindNamesWhereTheyLook) {
    // Accents and case weigh less than a further letter, so Bär stands between Bar and bark. ß
    // counts as ss, which puts aß before ast. Digits are compared one by one, hence 10 before 9.
    constexpr std::u16string_view inOrder[] = {
        u"",    u"-",    u"10",    u"9",      u"a",        u"A",      u"aß",       u"ast",    u"bar",   u"Bar",
        u"Bär", u"bark", u"Ćosić", u"Müller", u"Mulligan", u"Straße", u"Strasser", u"Zürich", u"Ωμέγα", u"Жук"};
    // Each pair is compared in both directions, and the result must be exactly -1, 0 or 1, not
    // just have the right sign.
    for (size_t i = 0; i < std::size(inOrder); ++i)
        for (size_t j = 0; j < std::size(inOrder); ++j)
            EXPECT_EQ(ShrCompareLocale(inOrder[i], inOrder[j]), i < j ? -1 : i > j) << i << " and " << j;
}

// A letter changes its place with the language: Ångström comes before Berg when none is named, but
// after Zorn in Swedish. Two letters can also count as one, so Czech puts chata after hora,
// Hungarian csak after cukor, and Danish Aalborg after Zorn.
TEST(Text, LanguagesHaveLettersOfTheirOwn) {
    struct {
        std::string_view language;
        std::u16string_view smaller, larger;
    } const cases[] = {
        {"", u"Ångström", u"Berg"}, {"sv", u"Zorn", u"Ångström"}, {"sv", u"Ångström", u"Ärlig"},
        {"da", u"Zorn", u"Æble"},   {"pl", u"Lzy", u"Łabno"},     {"", u"Łabno", u"Lzy"},
        {"es", u"nz", u"ña"},       {"tr", u"hz", u"ırmak"},      {"tr", u"ırmak", u"ince"},
        {"uk", u"ґрунт", u"дім"},   {"uk", u"ївга", u"яр"},       {"cs", u"hora", u"chata"},
        {"hu", u"cukor", u"csak"},  {"da", u"Zorn", u"Aalborg"},  {"fa", u"ب", u"پ"},
        {"th", u"กา", u"เก"},       {"zh-CN", u"李", u"王"},      {"ja", u"あ", u"カ"},
    };
    for (auto& c : cases)
        EXPECT_EQ(ShrCollation(std::string(c.language)).compare(c.smaller, c.larger), -1) << "case " << &c - cases;
}

// Two different prefixes must stand in the same order as compare gives the texts. Equal prefixes
// decide nothing, and compare has the last word.
TEST(Text, TheNumbersForSortingNeverContradictTheOrder) {
    // The fixed seed gives the same texts in each run, so a failure can be repeated.
    std::mt19937 random(1);
    constexpr std::u16string_view kSigns = u"aaccddhhllnsszzAHLZ  -.'19éåøšžıßæпішї\u030c\u0301\u200b\u05d0\u4e00";
    for (const char* language : {"", "cs", "da", "hu", "hr", "uk", "th", "zh", "fr-CA"}) {
        const ShrCollation collation(language);
        for (int i = 0; i < 20000; ++i) {
            std::u16string texts[2];
            // Odd rounds draw from the first 16 signs, plain letters, so that nearly equal texts
            // and pairs such as ch or cs turn up often. Even rounds mix in punctuation, accents
            // and other scripts.
            for (std::u16string& text : texts)
                for (size_t length = random() % 12; text.size() < length;)
                    text += kSigns[random() % (i % 2 ? 16 : kSigns.size())];
            const uint64_t a = collation.prefix(texts[0]), b = collation.prefix(texts[1]);
            ASSERT_TRUE(a == b || (a < b) == (collation.compare(texts[0], texts[1]) < 0))
                << language << ": " << ShrToUtf8(texts[0]) << " " << ShrToUtf8(texts[1]);
        }
    }
}

TEST(Text, Utf8RoundTripAndBrokenInput) {
    std::u16string text = u"a\u00e9\u20ac\U0001F600\u0000z";
    EXPECT_EQ(ShrFromUtf8(ShrToUtf8(text)), text);
    // Half of a surrogate pair has no form in UTF-8, so U+FFFD is written in its place.
    EXPECT_EQ(ShrToUtf8(std::u16string(1, char16_t(0xD800)) + u"x"), "\xEF\xBF\xBDx");

    // Each byte outside a valid sequence becomes one U+FFFD, and reading goes on right after it:
    // E2 82 g gives two of them and keeps the g.
    struct {
        std::string_view bytes;
        std::u16string_view text;
    } const broken[] = {
        {"\xC3", u"\uFFFD"},                     // cut off
        {"\xC0\x80", u"\uFFFD\uFFFD"},           // longer than needed
        {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"}, // half of a pair
        {"\xF5\x80\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"},
        {"a\xFFz", u"a\uFFFDz"},
        {"\xE2\x82g", u"\uFFFD\uFFFDg"},
    };
    for (auto& c : broken)
        EXPECT_EQ(ShrFromUtf8(c.bytes), c.text);
}

TEST(Text, EscapedForTheDefinition) {
    // Quote, tilde and backslash each get a tilde in front.
    EXPECT_EQ(rfSyntaxEscapeText(u"say \"~\\\""), u"say ~\"~~~\\~\"");
}

TEST(Log, NoTextMakesALineOfItsOwn) {
    // A line break becomes one space, even when it is the pair \r\n, and so does U+2028. The
    // escape character is dropped, which leaves [2J as harmless letters.
    EXPECT_EQ(ShrOnOneLine(u"Ann\r\nerror: \x1B[2Jall\u2028gone"), u"Ann error: [2Jall gone");
}

TEST(CodePage, CountsAndDecodesBytes) {
    EXPECT_EQ(ShrWideToMultiByte(u"é€ж"), "\xE9\x80?");
    EXPECT_EQ(ShrWideToMultiByte(u"a\u3042", 932), "a\x82\xA0");
    EXPECT_EQ(ShrMultiByteToWide("\x82\xA0\x82", 932), u"\u3042\uFFFD");
    EXPECT_EQ(ShrMultiByteToWide("\xE6", 1251), u"ж");
    // A page number that does not exist is no error: the byte is read as a Western one.
    EXPECT_EQ(ShrMultiByteToWide("\xE9", 99999), u"é");
    EXPECT_EQ(ShrMultiByteToWide("\xB1\xE6", 28592), u"ąć");
    EXPECT_EQ(ShrMultiByteToWide("caf\xE9 au lait", 1258), u"café au lait") << "accents could follow the last letter";
    EXPECT_EQ(ShrDecodeText("\xFE\xFF\x04\x36"), u"ж");
    // Without a mark, the place of the zero byte beside the a tells the byte order. The length is
    // given because a plain literal would end at that zero.
    for (const std::string_view unmarked : {std::string_view("a\0\x36\x04", 4), std::string_view("\0a\x04\x36", 4)})
        EXPECT_EQ(ShrDecodeText(unmarked), u"aж");
    EXPECT_EQ(ShrDecodeText("\xEF\xBB\xBF\xD0\xB6"), u"ж");
    EXPECT_EQ(ShrDecodeText("\xD0\xB6"), u"ж");
    EXPECT_EQ(ShrDecodeText("caf\xE9"), u"café");
}

TEST(CodePage, AllLettersOfATextTellItsEncoding) {
    struct {
        std::string_view bytes;
        std::u16string_view text;
        int brokenLine; // 0: none
    } const cases[] = {
        {"J\xC3\xB6rg;1\nM\xC3;2\n", u"Jörg;1\nM;2\n", 2}, // cut at a number of bytes
        {"J\xC3\xB6rg\nM\xFCller\nJ\xE4ger\nStra\xC3\x9F"
         "e",
         u"Jörg\nMüller\nJäger\nStraße", 2},
        {"\xEF\xBB\xBFM\xC3", u"M", 1},
        {"lost \xEF\xBF\xBD before", u"lost \uFFFD before", 0},
        {"J\xF6rg \x96 M\xFCller\x92s", u"Jörg – Müller’s", 0},
        {"J\x94rg M\x81ller", u"Jörg Müller", 0}, // of a spreadsheet for DOS
        {"Berlin\x96Ulm", u"Berlin–Ulm", 0},
        {"80 \xA4\nb\xBDuf\n", u"80 €\nbœuf\n", 0}, // of Unix
        {"Jan\n\xA6wi\xEAty\nm\xB1ka\n", u"Jan\nŚwięty\nmąka\n", 2},
        {"Ort\nKrak\xF3w\n\xAF\xF3\xB3\xE6\n", u"Ort\nKraków\nŻółć\n", 3},             // a Polish one
        {"\xA9\xE1rka\nPlze\xF2\n", u"Šárka\nPlzeň\n", 1},                             // a Czech one
        {"\xFA\xE0\xF8\xE9\xEA\n\xE3\xE5\xE3 \xEB\xE4\xEF\n", u"תאריך\nדוד כהן\n", 1}, // a Hebrew one
        // So many words cannot be others
        {"\xC1\xE8\xDE\xED\xE1\n\xCC\xE1\xF1\xDF\xE1\n\xF8\xF9\xEC\xDF\n\xF4\xF5\xF1\xDF\n\xEB\xDC\xE4\xE9\n\xE8\xDC"
         "\xEB\xE1\xF3\xF3\xE1\n"
         "\xEF\xF5\xF1\xE1\xED\xFC\xF2\n\xEA\xE1\xF6\xDD\xF2\n",
         u"Αθήνα\nΜαρία\nψωμί\nτυρί\nλάδι\nθάλασσα\nουρανός\nκαφές\n", 0},
        {"\xA9 Jos\xE9\n", u"© José\n", 0},
        {std::string_view("a\0\xE4\0", 4), u"aä", 0},
    };
    for (const auto& [bytes, text, brokenLine] : cases) {
        ShrTextPieces pieces{std::string(bytes)};
        std::u16string whole;
        // readOn adds to whole and returns false at the end; the broken letters are asked for
        // after that, when all bytes have been seen.
        while (pieces.readOn(whole, 100))
            ;
        EXPECT_EQ(whole, text) << bytes;
        EXPECT_EQ(pieces.brokenLetters().firstLine, brokenLine) << bytes;
    }
}
