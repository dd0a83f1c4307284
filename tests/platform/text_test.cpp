#include "platform/draw/text/text.h"

#include "platform/draw/text/glyphs.h"
#include "tests/platform/drawing.h"
#include "tests/support/picture_difference.h"

#include <gtest/gtest.h>

namespace {
CVFont fontOf(std::u16string face, int height = -13) {
    CVFontSpec spec;
    spec.face = std::move(face);
    spec.height = height;
    return CVFont(spec);
}

CVPicture draw(std::u16string_view text, CVTextFlags flags, const CVRect& rect = {20, 20, 120, 80},
               const CVFont& font = fontOf(u"DejaVu Sans")) {
    CVPictureDevice device({160, 100});
    ShrDrawText(device, text, rect, font, flags, kBlack);
    return device.picture();
}

TEST(Font, HasTheSizeThatWasAskedFor) {
    EXPECT_EQ(fontOf(u"DejaVu Sans", 30).metrics().height, 30);
    const CVTextMetrics small = fontOf(u"DejaVu Sans", -10).metrics(), large = fontOf(u"DejaVu Sans", -100).metrics();
    EXPECT_NEAR(large.averageCharWidth, 10 * small.averageCharWidth, 10);
    EXPECT_EQ(large.height - large.internalLeading, 100);
    EXPECT_EQ(cvFontHeightFromPoints(9, 96), -12);
    EXPECT_EQ(fontOf(u"DejaVu Sans"), fontOf(u"DejaVu Sans"));
}

TEST(Font, FallsBackWhenAFaceOrACharacterIsMissing) {
    const CVFont font = fontOf(u"No Such Face");
    EXPECT_GT(font.metrics().height, 10);
    for (std::u16string_view text : {u"plain", u"\u0645\u0631\u062D\u0628\u0627", u"\u05E9\u05DC\u05D5\u05DD"}) {
        const CVRect ink = inkOf(draw(text, {}, {20, 20, 120, 80}, font));
        EXPECT_GT(ink.width(), 10);
        EXPECT_NEAR(ink.width(), font.textExtent(text).width, 4);
    }
}

TEST(Font, LettersThatNoSlantedFontHasStandUpright) {
    const CVFont slanted({.face = u"DejaVu Sans", .height = -13, .isItalic = true});
    EXPECT_EQ(CVGlyphs::of(slanted).missing(u"abc \u0645\u0631\u062D\u0628\u0627 \u05E9\u05DC"), std::nullopt);
    EXPECT_NE(CVGlyphs::of(slanted).missing(u"\U00013000"), std::nullopt);
}

TEST(Text, MoreFitsIntoMoreRoom) {
    for (const bool isItalic : {false, true}) {
        const CVFont font({.face = u"DejaVu Sans Mono", .height = -12, .weight = 700, .isItalic = isItalic});
        size_t before = 0;
        for (double width = 0; width < 130; width += 0.25) {
            const size_t fitting = CVGlyphs::of(font).fitting(u"fa\u0301r wafer \u05E9\u05DC \u0645\u0631 away", width);
            EXPECT_GE(fitting, before) << width;
            before = fitting;
        }
    }
}

TEST(Text, LinesOfALongTextAreFoundAgainWhenItChanges) {
    const CVFont font = fontOf(u"DejaVu Sans");
    std::u16string text(2 * kCVLongText, u'a');
    for (const CVTextFlags flags : {CVTextFlags(), CVTextFlags(CVTextBit::kept)}) {
        for (size_t lines = 1; lines < 5; ++lines) {
            EXPECT_EQ(cvMeasureText(text, 0, font, flags).height, int(lines) * font.metrics().height);
            text[lines * 100] = u'\n';
            cvKeptTextGoes();
        }
        std::ranges::replace(text, u'\n', u'a');
        cvKeptTextGoes();
    }
}

TEST(Text, OfALongTextOnlyWhatIsSeenIsDrawn) {
    const CVFont font = fontOf(u"DejaVu Sans Mono");
    const int line = font.metrics().height;
    std::u16string text;
    for (int i = 0; i < 10'000; ++i)
        text += i % 2 == 0 ? u"xxxx\n" : u"\n";
    CVPictureDevice device({160, 10 * line});
    ShrDrawText(device, text, {0, -5000 * line, 160, 5000 * line}, font, CVTextBit::wordBreak, kBlack);
    CVPictureDevice expected({160, 10 * line});
    ShrDrawText(expected, u"xxxx\n\nxxxx\n\nxxxx\n\nxxxx\n\nxxxx", {0, 0, 160, 10 * line}, font, {}, kBlack);
    EXPECT_EQ(cvPictureDifference(device.picture(), expected.picture(), 0), 0);
}

TEST(Text, WrapsToTheWidth) {
    const CVFont font = fontOf(u"DejaVu Sans Mono");
    const double letter = CVGlyphs::of(font).width(u"m");
    struct Case {
        std::u16string_view text;
        int letters;
        int lines;
    };
    const Case cases[] = {
        {u"", 10, 1},
        {u"one two", 7, 1},
        {u"one two", 6, 2},
        {u"one two three four", 10, 2},
        {u"one two  ", 7, 1},            // blanks at the end take no line
        {u"one\r\ntwo\nthree\r", 20, 4}, // a line end at the end begins a new line
        {u"abcdefghijkl", 5, 3},         // nothing is lost of a word that is too wide
        {u"x abcdefghijkl", 5, 4},
        {u"well-known", 6, 2},
        {u"abc .55 xx", 5, 3},      // a number keeps its point
        {u"ab cd .55 xx", 7, 2},    // which takes no word along
        {u"abc -$55 x", 5, 3},      // and its sign
        {u"a 1, 2, 3, 4, 5", 8, 2}, // lists of numbers are words like others
        {u"ab 12 345 c", 5, 3},     // but a number stays whole
        {u"a $ 55 x", 4, 2},        // beside its currency it is a word like others
        {u"x ab...5 y", 7, 3},      // and behind all its points
        {u"(12) 8:30 = 510", 8, 3}, // times and fractions stay whole behind a bracket
        {u"[3] 3/4 Tag", 6, 3},
        {u"8:30 + 0:45 = 9:15", 7, 3}, // and beside a sign
        {u"8:30 = 5", 5, 2},
        {u"Mo 8:30 100 x", 7, 3},           // what looks like one number parts at its blank, never inside the digits
        {u"Tel. 0711/123 456 7890", 13, 3}, // as the digits of a telephone number do
        {u"am 1.5.2024 100 x", 11, 3},
        {u"Karte 1:50 000 xy", 10, 3}, // but scales are numbers
        {u"carte 1/2 500 000 x", 10, 3},
        {u"zu 7/10 000 xy", 8, 3},
        {u"Tel. 01/234 567 x", 11, 3},
        {u"3/11 = 64 362 xyz", 9, 3},        // numbers stay whole behind a sign
        {u"5/2003) 1:100 000, 50 x", 13, 3}, // and behind a bracket
        {u"1/2/3/4/5/6/7/8/9", 6, 3},        // what is too long ends behind the last mark that fits
        {u"a bcdef-(2)3/4 gh", 13, 2},       // the line before a fraction stays as long as it can
        {u"\"ab\" (cdef) g", 7, 3},          // words are not broken where a blank would do
        {u"ab", 0, 2},
        {u"e\u0301\U0001F44D\U0001F3FD", 0, 2}, // accents stay with their letter, and skin colours with the hand
    };
    for (const Case& test : cases) {
        const int width = int(letter * test.letters + 1);
        const CVSize size = cvMeasureText(test.text, width, font, CVTextBit::wordBreak);
        EXPECT_EQ(size.height, test.lines * font.metrics().height)
            << QString::fromUtf16(test.text.data()).toStdString();
        CVPictureDevice device({10, 10});
        EXPECT_EQ(ShrDrawText(device, test.text, CVRect::at(0, 0, width, 1), font, CVTextBit::wordBreak, kBlack).height,
                  size.height);
    }
    EXPECT_EQ(cvMeasureText(u"one\ntwo", 5, font, CVTextBit::singleLine).height, font.metrics().height);
    EXPECT_EQ(cvMeasureText(u"one two\nthree", 5, font, {}).height, 2 * font.metrics().height);
}

// Six pixels of a printer for one of the window, whose letters are not just a sixth of those on paper.
TEST(Text, BreaksAsOnAnotherDevice) {
    const std::u16string text = u"Several words of several lengths that fill a good many lines of a narrow field";
    const CVFont paper({.face = u"DejaVu Sans", .height = -60}), window({.face = u"DejaVu Sans", .height = -11});
    const CVLineBreaks breaks{window, 1 / 6.};
    const auto lines = [&](const CVFont& font, int width, const CVLineBreaks* breaks = nullptr) {
        return cvMeasureText(text, width, font, CVTextBit::wordBreak, breaks).height / font.metrics().height;
    };
    int differing = 0;
    for (int width = 60; width < 300; width += 7) {
        differing += lines(paper, width * 6) != lines(window, width);
        for (const int rounded : {-2, 0, 2})
            EXPECT_EQ(lines(paper, width * 6 + rounded, &breaks), lines(window, width)) << width;
    }
    EXPECT_GT(differing, 3);

    // The other way round the lines are too wide for the field, and stay in it all the same.
    const CVLineBreaks narrower{fontOf(u"DejaVu Sans", -12)};
    const std::pair<const char16_t*, CVTextFlags> texts[] = {
        {u"ab cd ef gh ij kl mn op qr st uv", CVTextBit::wordBreak},
        {u"abcdefghijklmnopqrstuvwxyz", CVTextBit::wordBreak},
        {u"abcdefghijklmno", CVTextBit::singleLine}};
    for (const auto& [words, flags] : texts) {
        CVPictureDevice device({160, 100});
        ShrDrawText(device, words, {20, 20, 120, 80}, fontOf(u"DejaVu Sans"), flags | CVTextBit::noClip, kBlack, 0,
                    &narrower);
        EXPECT_LE(inkOf(device.picture()).right, 121);
    }
}

TEST(Text, StandsWhereTheFlagsSay) {
    const CVRect rect{20, 20, 120, 80};
    const auto ink = [&](CVTextFlags flags) { return inkOf(draw(u"HHH", flags, rect)); };
    const CVRect plain = ink({});
    EXPECT_NEAR(plain.left, rect.left, 2);
    EXPECT_NEAR(ink(CVTextBit::right).right, rect.right, 2);
    const CVRect middle = ink({CVTextBit::center, CVTextBit::verticalCenter});
    EXPECT_NEAR(middle.left + middle.right, rect.left + rect.right, 3);
    EXPECT_NEAR(middle.top + middle.bottom, rect.top + rect.bottom, 3);
    EXPECT_GT(ink(CVTextBit::bottom).bottom, rect.bottom - 6);

    const CVRect justified = inkOf(draw(u"I I I I I I I I I I I I I I I I I I I I I",
                                        {CVTextBit::wordBreak, CVTextBit::justify}, {20, 20, 120, 34}));
    EXPECT_NEAR(justified.right, rect.right, 2);
    // What only says how letters join is no blank that could grow.
    const CVRect joined = inkOf(draw(u"I\u200cI\u2060I I I I I I I I I I I I I I I I I I I I",
                                     {CVTextBit::wordBreak, CVTextBit::justify}, {20, 20, 120, 34}));
    EXPECT_NEAR(joined.right, rect.right, 2);
}

TEST(Text, HasItsAccentsAboveItsLetters) {
    const auto top = [](std::u16string_view text) { return inkOf(draw(text, {})).top; };
    EXPECT_NEAR(top(u"\u0430\u0301"), top(u"\u00e1"), 2); // a Russian letter, which has no joined form
    EXPECT_NEAR(top(u"\u0410\u0301"), top(u"\u00c1"), 2);
}

TEST(Text, IsReadFromTheRightWhereItsFlagSaysSo) {
    const CVRect rect{20, 20, 120, 80};
    const auto pixels = [&](std::u16string_view text, CVTextFlags flags) { return pixelsOf(draw(text, flags, rect)); };
    EXPECT_EQ(pixels(u"Ab cd.", CVTextBit::rightToLeft), pixels(u".Ab cd", {}));
    EXPECT_EQ(pixels(u"-12.50", CVTextBit::rightToLeft), pixels(u"-12.50", {}));
    EXPECT_EQ(pixels(u"-12.50 \u20ac", CVTextBit::rightToLeft), pixels(u"-12.50 \u20ac", {}));
    EXPECT_EQ(pixels(u"\u05d0", {CVTextBit::wordBreak, CVTextBit::justify, CVTextBit::rightToLeft}),
              pixels(u"\u05d0", CVTextBit::right)); // the last line of a paragraph
}

TEST(Text, StaysInItsRectangle) {
    const std::u16string_view text = u"a text that is much wider than the rectangle";
    const CVRect rect{20, 20, 70, 36};
    for (CVTextFlags flags : {CVTextFlags(), CVTextFlags(CVTextBit::right), CVTextFlags(CVTextBit::wordBreak)}) {
        const CVRect ink = inkOf(draw(text, flags, rect));
        EXPECT_EQ(ink.intersected(rect), ink);
    }
    EXPECT_GT(inkOf(draw(text, CVTextBit::noClip, rect)).right, 140);
    EXPECT_NEAR(inkOf(draw(text, CVTextBit::endEllipsis, rect)).right, rect.right, 9);
}

TEST(Text, KeepsItsAccentsInTheMiddleOfALowPlace) {
    const CVTextMetrics metrics = fontOf(u"DejaVu Sans").metrics();
    const int whole = inkOf(draw(u"ÄÄÄ", {})).height();
    for (int height = metrics.ascent; height < metrics.height; ++height)
        EXPECT_EQ(inkOf(draw(u"ÄÄÄ", {CVTextBit::singleLine, CVTextBit::verticalCenter}, {20, 20, 120, 20 + height}))
                      .height(),
                  whole)
            << height;
}

TEST(Text, MarksTheCharacterBehindAPrefix) {
    const CVRect plain = inkOf(draw(u"Name", {})), marked = inkOf(draw(u"&Name", {}));
    EXPECT_NEAR(marked.width(), plain.width(), 1);
    EXPECT_EQ(marked.bottom, plain.bottom + 2);
    EXPECT_GT(inkOf(draw(u"&Name", CVTextBit::noPrefix)).width(), plain.width() + 5);
    for (const char16_t* text : {u"a && b", u"a & b"})
        EXPECT_EQ(pixelsOf(draw(text, {})), pixelsOf(draw(u"a & b", CVTextBit::noPrefix)));
}

TEST(Text, TurnsAboutAPoint) {
    CVFontSpec spec;
    spec.height = -13;
    spec.escapement = 900; // upwards
    CVPictureDevice device({100, 100});
    ShrDrawEscapedText(device, u"upwards", {50, 60, 110, 76}, CVFont(spec), {}, kBlack, {50, 76});
    const CVRect ink = inkOf(device.picture());
    EXPECT_GT(ink.height(), 2 * ink.width());
    EXPECT_LE(ink.right, 50);
    EXPECT_NEAR(ink.bottom, 76, 2);
}
} // namespace
