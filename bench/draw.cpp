// A page of a plain list: 50 rows of 6 short texts, through our device and as bare glyph runs.
#include "bench/ratio.h"
#include "platform/desktop/application.h"
#include "platform/draw/painter_device.h"
#include "platform/draw/recording.h"
#include "platform/draw/text/text.h"
#include "platform/pdf/pdf_file.h"

#include <QGlyphRun>
#include <QImage>
#include <QPainter>
#include <QPdfWriter>
#include <QSaveFile>
#include <QTextLayout>

#include <string>
#include <vector>

namespace {
// 50 rows of 20 end at 1010 and 6 columns of 120 at 730, with the margin of 10 included, so all
// cells lie inside the page.
constexpr int kRows = 50, kColumns = 6, kWidth = 120, kHeight = 20, kPages = 20;
constexpr int kPageWidth = 794, kPageHeight = 1123;

// Texts are stored row by row: number i belongs to row i / 6 and column i % 6. Row 2, column 1 is
// number 13 and reads "Customer 75", from 2 * 37 + 1.
std::vector<std::u16string> texts() {
    std::vector<std::u16string> texts;
    const std::u16string_view words[] = {u"Order ", u"Customer ", u"2024-03-", u"Amount ", u"Region ", u"Note "};
    for (int row = 0; row < kRows; ++row) {
        for (int column = 0; column < kColumns; ++column)
            texts.push_back(std::u16string(words[column]) + QString::number(row * 37 + column).toStdU16String());
    }
    return texts;
}

// The same face and size as the bare side, which asks for 12 pixels; change both together or the
// comparison is uneven.
CVFont font() {
    CVFontSpec spec;
    spec.face = u"DejaVu Sans";
    spec.height = -12;
    return CVFont(spec);
}

void drawPage(CVDevice& device, const std::vector<std::u16string>& texts) {
    const CVFont used = font();
    for (int i = 0; i < kRows * kColumns; ++i) {
        // Evaluated from left to right, so the integer division comes before the multiplication.
        // Text 13 lands at x = 10 + 1 * 120 = 130 and y = 10 + 2 * 20 = 50.
        const CVRect cell = CVRect::at(10 + i % kColumns * kWidth, 10 + i / kColumns * kHeight, kWidth, kHeight);
        ShrDrawText(device, texts[std::size_t(i)], cell, used, {CVTextBit::noPrefix, CVTextBit::singleLine}, kBlack);
    }
}

std::vector<QGlyphRun> glyphRuns(const std::vector<std::u16string>& texts) {
    // Qt's fonts need the application object, so it is ensured before the first QFont.
    cvEnsureApplication();
    QFont font(QStringLiteral("DejaVu Sans"));
    font.setPixelSize(12);
    font.setHintingPreference(QFont::PreferVerticalHinting);
    std::vector<QGlyphRun> runs;
    for (const std::u16string& text : texts) {
        // Glyph runs exist only after a line has been laid out between beginLayout and endLayout.
        QTextLayout layout(QString::fromStdU16String(text), font);
        layout.beginLayout();
        layout.createLine();
        layout.endLayout();
        // Takes the first run alone, which is enough as long as one font covers the whole text.
        // value(0) gives an empty run instead of failing when there is none.
        runs.push_back(layout.glyphRuns().value(0));
    }
    return runs;
}

void drawRuns(QPainter& painter, const std::vector<QGlyphRun>& runs) {
    // Uses the same grid as drawPage, so both sides spread the texts over the page alike.
    for (int i = 0; i < kRows * kColumns; ++i)
        painter.drawGlyphRun(QPointF(10 + i % kColumns * kWidth, 10 + i / kColumns * kHeight), runs[std::size_t(i)]);
}

void pageOnPicture(benchmark::State& state) {
    const auto words = texts();
    // The layout is done before the timing, so the yardstick is nothing but the drawing of
    // finished glyphs.
    const auto runs = glyphRuns(words);
    CVPictureDevice ours({kPageWidth, kPageHeight});
    QImage image(kPageWidth, kPageHeight, QImage::Format_RGB32);
    image.fill(Qt::white);
    // Declared after the image so that it is destroyed before it; a QPainter must not outlive what
    // it paints on. All rounds draw over the same picture.
    QPainter painter(&image);
    compareWithYardstick(
        state, [&] { drawPage(ours, words); }, [&] { drawRuns(painter, runs); });
}
BENCHMARK(pageOnPicture)->Unit(benchmark::kMicrosecond);

void pageInPdf(benchmark::State& state) {
    const auto words = texts();
    const auto runs = glyphRuns(words);
    // A round covers the whole file, from opening it to finishing it, just as on the bare side.
    const auto ours = [&] {
        CVPdfFile file(u"/tmp/rowframe-bench-ours.pdf", {});
        for (int page = 0; page < kPages; ++page) {
            drawPage(*file.beginSheet(), words);
            file.endSheet();
        }
        file.finish();
    };
    const auto bare = [&] {
        QSaveFile file(QStringLiteral("/tmp/rowframe-bench-bare.pdf"));
        file.open(QIODevice::WriteOnly);
        QPdfWriter writer(&file);
        // With 96 dots per inch the coordinates of drawRuns can be used unchanged; at the writer's
        // much finer default the page would shrink into a corner.
        writer.setResolution(96);
        QPainter painter(&writer);
        for (int page = 0; page < kPages; ++page) {
            // A QPdfWriter starts with its first page already open, so 20 pages need only 19
            // calls.
            if (page > 0)
                writer.newPage();
            drawRuns(painter, runs);
        }
        // Ending the painter writes the rest of the document. It must come before commit, which
        // closes the temporary file and moves it to its final name.
        painter.end();
        file.commit();
    };
    compareWithYardstick(state, ours, bare);
}
BENCHMARK(pageInPdf)->Unit(benchmark::kMicrosecond);

// Measuring a text for the first time, beside what laying it out costs.
void measuring(benchmark::State& state) {
    const auto words = texts();
    const CVFont used = font();
    QFont qtFont(QStringLiteral("DejaVu Sans"));
    qtFont.setPixelSize(12);
    compareWithYardstick(
        state,
        [&] {
            for (const std::u16string& word : words)
                benchmark::DoNotOptimize(cvMeasureText(word, kWidth, used, CVTextBit::wordBreak));
        },
        [&] {
            for (const std::u16string& word : words) {
                QTextLayout layout(QString::fromStdU16String(word), qtFont);
                layout.beginLayout();
                // Only one line is created, so a text wider than 120 would be measured up to its
                // first break.
                layout.createLine().setLineWidth(kWidth);
                layout.endLayout();
                benchmark::DoNotOptimize(layout.boundingRect());
            }
        });
}
BENCHMARK(measuring)->Unit(benchmark::kMicrosecond);
} // namespace

BENCHMARK_MAIN();
