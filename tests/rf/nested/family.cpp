/*
 * Runs reports for the nested tests and turns their pages into text that can be compared. The
 * fixture fills a table, opens a transaction and makes a folder; define() writes children into
 * that folder, and open() hosts a parent that has it as its library. printOf() then runs a print
 * job on sheets that paint nothing but note each visible text with its page, and Printout::words()
 * joins these into one line. The lists of logged messages are static, so each fixture empties them
 * when it starts.
 */
#include "tests/rf/nested/family.h"

#include "rf/output/print/print_job.h"

#include <fstream>
#include <unistd.h>

namespace {

// Notes the texts, and whether their letters are cut.
class NotingSheets final : public CVSheetTarget, public CVDevice {
public:
    explicit NotingSheets(int height) : m_metrics{CVDeviceKind::printer, 96, 96, {400, height}} {}

    Printout printout;

    const CVDeviceMetrics& metrics() const override { return m_metrics; }
    CVDevice* beginSheet() override {
        // Each sheet starts with a single clip, the whole sheet, so clipBounds() has an entry to
        // read. The page is counted before anything is drawn, which makes the first one 1.
        m_clips = {CVRect::at(0, 0, m_metrics.size.width, m_metrics.size.height)};
        ++printout.pages;
        return this;
    }
    bool endSheet() override { return true; }
    bool finish() override { return true; }

    // Copies the clip in force, so that clip() narrows only the copy and restore() brings the old
    // one back. The calls have to come in pairs, since the last entry must stay.
    void save() override { m_clips.push_back(m_clips.back()); }
    void restore() override { m_clips.pop_back(); }
    // Only the bounds of the region count, even if it is not a rectangle.
    void clip(const CVRegion& region) override { m_clips.back() = m_clips.back().intersected(region.bounds()); }
    CVRect clipBounds() const override { return m_clips.back(); }
    void drawTextLine(std::u16string_view text, double x, double baseline, const CVFont&, const CVLineStyle&) override {
        const CVRect letters = CVRect::at(int(x), int(baseline) - 9, 8, 11);
        // A text whose box is wholly clipped is not noted at all; one that is partly clipped is
        // noted with isWhole false.
        if (const CVRect seen = letters.intersected(clipBounds()); !seen.isEmpty())
            printout.texts.push_back({ShrToUtf8(text), printout.pages, int(x), int(baseline), seen == letters});
    }

    // Transforms and shaped clips leave no trace, so positions are noted just as they are handed
    // in.
    void translate(double, double) override {}
    void scale(double, double) override {}
    void rotate(double, CVPoint) override {}
    void clipShape(const CVShape&) override {}
    void clipPolygon(std::span<const CVPoint>) override {}
    void fillRect(const CVRect& rect, CVColor, int) override {
        if (!rect.intersected(clipBounds()).isEmpty())
            printout.filled.push_back(printout.pages);
    }
    void fillGradient(const CVShape&, const CVGradient&) override {}
    void invertRect(const CVRect&) override {}
    void drawShape(const CVShape&, const CVPen&, const CVBrush&) override {}
    void drawLine(CVPoint, CVPoint, const CVPen&) override {}
    void drawPolyline(std::span<const CVPoint>, const CVPen&) override {}
    void drawPolygon(std::span<const CVPoint>, const CVPen&, const CVBrush&) override {}
    void fillPolygon(std::span<const CVPoint>, const CVBrush&, CVEdges) override {}
    void strokePolyline(std::span<const CVPoint>, const CVPen&, CVEdges) override {}
    void drawSlice(const CVSlice&, const CVPen&, const CVBrush&, CVEdges) override {}
    void drawPicture(const CVPicture&, const CVRect&, const CVRect&, int) override {}

private:
    const CVDeviceMetrics m_metrics;
    std::vector<CVRect> m_clips;
};

} // namespace

// An empty prefix matches every text. The order of painting is kept.
std::vector<PrintedText> Printout::startingWith(const std::string& prefix) const {
    std::vector<PrintedText> found;
    std::ranges::copy_if(texts, back_inserter(found), [&](const auto& one) { return one.text.starts_with(prefix); });
    return found;
}

std::string Printout::words(const std::string& prefix) const {
    std::string all;
    int page = 1;
    for (const PrintedText& one : startingWith(prefix)) {
        // One bar for each page passed, even if nothing on it matches: a on page 1 and b on page 3
        // give "a | | b". Pages after the last match add no bar.
        for (; page < one.page; ++page)
            all += " |";
        all += " " + one.text;
    }
    // Drops the leading space. An empty string is returned as it is, since substr(1) would throw
    // on it.
    return all.empty() ? all : all.substr(1);
}

std::string withoutPages(std::string words) {
    // The space before a bar stays and parates the words: "a | b" becomes "a b".
    for (size_t bar; (bar = words.find("| ")) != words.npos;)
        words.erase(bar, 2);
    return words;
}

Printout printOf(RFInstance& instance, int height) {
    NotingSheets sheets(height);
    RFPrintJob(instance, sheets, {}).run();
    return sheets.printout;
}

std::string field(const std::string& band, const std::string& expression, int x, int y, const std::string& more) {
    // The expression stands within double quotes, so its own strings need single ones.
    return "compute(band=" + band + " expression=\"" + expression + "\" x=\"" + std::to_string(x) + "\" y=\"" +
           std::to_string(y) + R"(" width="100" height="16" alignment="0" font.face="DejaVu Sans" font.height="-9" )" +
           more + ") ";
}

std::string child(const std::string& band, const std::string& name, const std::string& more, int y) {
    // The name serves twice, for the object in the band and for the definition that define() saved
    // under it. What the caller adds comes last, behind the default place and size.
    return "report(band=" + band + " name=" + name + " dataobject=\"" + name + "\" x=\"0\" y=\"" + std::to_string(y) +
           R"(" width="300" height="16" height.autosize=yes )" + more + ") ";
}

std::string definitionOf(const std::string& statements, const std::string& settings) {
    // Without margins, a position in a definition is also the position on the sheet, and all 400
    // pixels can be used.
    return "release 25; rowframe(units=1 print.margin.left=0 print.margin.right=0 print.margin.top=0 "
           "print.margin.bottom=0 " +
           settings + ") " + statements;
}

std::string numbers(const std::string& condition, bool hasArgument) {
    // The order is fixed so that tests can tell which number stands in which row. Both endings
    // also close the bracket of table().
    return R"(table(column=(type=long name=n dbname="n" key=yes update=yes) update="t" retrieve="SELECT n FROM t WHERE )" +
           condition + " ORDER BY n\" " + (hasArgument ? R"(arguments=(("p", number))) )" : ") ");
}

Family::Family(TestDatabaseKind kind)
    : database(kind), folder(std::filesystem::temp_directory_path() / ("rowframe_family_" + std::to_string(getpid()))) {
    std::filesystem::create_directory(folder);
    // The recursion adds n + 1 while n is below 60, so 60 is the last number.
    database.run(u"CREATE TABLE t (n INTEGER); INSERT INTO t WITH RECURSIVE c(n) AS "
                 u"(SELECT 1 UNION ALL SELECT n + 1 FROM c WHERE n < 60) SELECT n FROM c");
    transaction = database.connect();
    errors.clear();
    warnings.clear();
    // A static local, so the listener is set once for the whole process. It captures nothing and
    // writes only to the static lists, and so can outlive each fixture.
    [[maybe_unused]] static const bool isListening = (rfInitLog([](int32_t severity, const char16_t* text) {
                                                          const bool isError =
                                                              severity <= int32_t(ShrLogSeverity::error);
                                                          (isError ? errors : warnings).push_back(ShrToUtf8(text));
                                                      }),
                                                      true);
}

Family::~Family() {
    // The report goes first, while the folder that is its library still exists.
    parent = nullptr;
    std::filesystem::remove_all(folder);
}

void Family::define(const std::string& name, const std::string& statements, const std::string& settings) const {
    // The stream closes at the end of the statement, so the file is complete on return. A second
    // definition under the same name replaces the first.
    std::ofstream(folder / (name + ".srf")) << definitionOf(statements, settings);
}

HostedReport& Family::open(const std::string& statements, const std::string& settings, uint32_t style) {
    // Frees the old report before the new one is built; the assignment below alone would have both
    // alive for a while.
    parent = nullptr;
    parent = std::make_unique<HostedReport>(ShrFromUtf8(definitionOf(statements, settings)), style);
    const std::u16string library = folder.u16string();
    const char16_t* const libraries[] = {library.c_str()};
    rfSetLibrary(parent->instance, libraries, 1);
    rfSetTrans(parent->window, transaction.get());
    return *parent;
}

RFWindow Family::acquire(const char16_t* name, int row, RFInstance** nested) const {
    // Stays 0 if the call sets no window. Rows count from 1.
    RFWindow window = 0;
    functions->slots->AcquireNestedInstance(functions, parent->instance, name, row, nested, &window);
    return window;
}
