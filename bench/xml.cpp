// Rows to XML and back beside libxml2's writer and reader, and XSL-FO beside the PDF of the same pages.
#include "bench/ratio.h"
#include "include/rowframe.h"
#include "include/rowframe/files.h"
#include "platform/files.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <libxml/xmlreader.h>
#include <libxml/xmlwriter.h>

#include <bit>
#include <filesystem>
#include <stdexcept>

namespace {

// Times saving and importing rows as XML against libxml2, and saving XSL-FO against saving PDF and
// against writing a file of nearly the same size. Report builds the data: it compiles a definition
// from kColumns, opens a window on it and fills the rows from textsOf. Saving goes through the
// window and filling through the instance's columns, so both are kept. Failed work throws through
// expect, so that a quick failure cannot pass for a good time.
constexpr int kRows = 200'000, kRowsOnPage = 50;
// The order is shared with textsOf, whose text number i belongs to column number i. Change both
// together.
constexpr std::pair<const char*, const char*> kColumns[] = {
    {"id", "long"},       {"customer", "long"},    {"name", "char(40)"}, {"city", "char(40)"},
    {"amount", "number"}, {"price", "decimal(2)"}, {"day", "date"},      {"moment", "datetime"}};

void expect(bool isSo) {
    if (!isSo)
        throw std::runtime_error("the work was not done");
}

// Only the pointer type changes and nothing is copied, so the text must live as long as libxml2
// uses it.
const xmlChar* xmlText(const char* text) {
    return reinterpret_cast<const xmlChar*>(text);
}

std::vector<std::string> textsOf(int row) {
    // Row 45 gives year 10 + 5 and day 10 + 7, so "2015-11-17". Years run from 10 to 29 and days
    // from 10 to 28, which keeps two digits without padding and stays within November.
    const std::string day = "20" + std::to_string(10 + row % 20) + "-11-" + std::to_string(10 + row % 19);
    return {std::to_string(row),
            std::to_string(row % 5000),
            "Customer " + std::to_string(row % 5000),
            "City of " + std::to_string(row % 300),
            std::to_string(row) + ".37",
            std::to_string(row % 10000) + ".25",
            day,
            day + " 10:20:" + std::to_string(10 + row % 50)};
}

struct Report {
    explicit Report(int rows) {
        std::string table = "release 25; rowframe(units=2 color=16777215 print.paper.size=1 print.margin.top=500 "
                            "print.margin.bottom=500) detail(height=200) table(",
                    objects;
        int number = 0;
        for (const auto& [name, type] : kColumns) {
            table += std::string("column=(type=") + type + " name=" + name + " dbname=\"" + name + "\") ";
            // The third column gets id=3 and x="1900". A step of 950 with a width of 940 leaves 10
            // units between columns.
            objects += "column(band=detail id=" + std::to_string(number + 1) + " name=" + name + " x=\"" +
                       std::to_string(number * 950) +
                       "\" y=\"0\" width=\"940\" height=\"190\" font.face=\"DejaVu Sans\" font.height=\"-6\" "
                       "background.mode=\"1\") ";
            ++number;
        }
        instance = rfCompile(ShrFromUtf8(table + ") " + objects).c_str(), nullptr, nullptr);
        window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, instance);
        RFColumnTable& columns = *instance->columns;
        for (int row = 0; row < rows; ++row) {
            size_t column = 0;
            for (const std::string& text : textsOf(row)) {
                // Columns count from 1, hence the increment before use, while rows count from 0.
                // The column's declared type decides how its text is parsed, and value() throws if
                // the text does not fit.
                const RFValueType type = columns.columns[++column].type;
                columns.primary.PutItem(row, int(column), RFValue::parse(ShrFromUtf8(text), type).value());
            }
        }
        // The rows were put directly into the buffer, so the instance is told of the insertion
        // once, after the last of them.
        rfInstanceRowsChanged(*instance, {RFRowsChange::inserted});
    }
    ~Report() { rfDestroyWindow(window); }

    void save(const CVTempFile& file, int type) const { expect(rfSaveAs(window, file.name().c_str(), type, 0) > 0); }

    RFInstance* instance;
    RFWindow window;
};

// The yardstick has its texts made beforehand.
void RowsToXml(benchmark::State& state) {
    const Report report(kRows);
    std::vector<std::vector<std::string>> rows;
    for (int row = 0; row < kRows; ++row)
        rows.push_back(textsOf(row));
    const CVTempFile ours(u".xml"), bare(u".xml");
    // Both files use element names taken from the stem of our file, so the yardstick writes names
    // of the same length: a stem abc gives the root abc and rows abc_row.
    const std::string root = std::filesystem::path(ours.path()).stem(), rowName = root + "_row";
    compareWithYardstick(
        state, [&] { report.save(ours, RF_SAVE_XML); },
        [&] {
            xmlTextWriter* writer = xmlNewTextWriterFilename(bare.path().c_str(), 0);
            // The writer is fed UTF-8 and converts it to UTF-16LE, so that conversion is part of
            // the yardstick's time.
            xmlTextWriterStartDocument(writer, "1.0", "UTF-16LE", "no");
            xmlTextWriterStartElement(writer, xmlText(root.c_str()));
            for (const std::vector<std::string>& row : rows) {
                xmlTextWriterStartElement(writer, xmlText(rowName.c_str()));
                for (size_t i = 0; i < row.size(); ++i)
                    xmlTextWriterWriteElement(writer, xmlText(kColumns[i].first), xmlText(row[i].c_str()));
                xmlTextWriterEndElement(writer);
            }
            // Ending the document also closes the root element, which has no end call of its own,
            // and it has to come before the writer is freed.
            expect(xmlTextWriterEndDocument(writer) >= 0);
            xmlFreeTextWriter(writer);
        });
}

void RowsFromXml(benchmark::State& state) {
    const CVTempFile file(u".xml");
    // The temporary report is gone after this statement; only its file is left for both sides to
    // read.
    Report(kRows).save(file, RF_SAVE_XML);
    compareWithYardstick(
        state,
        [&] {
            // Each pass needs an empty report, or the rows of earlier passes would still be there.
            // Compiling it and opening its window therefore count in our time.
            const Report report(0);
            std::u16string name = file.name();
            // The request only points into name, so name must outlive the message. Its address
            // travels as a 64-bit integer.
            RFImportRequest request = {name.data(), RF_IMPORT_BY_ENDING};
            expect(rfSendMessage(report.window, RFM_IMPORTFILE, 0, std::bit_cast<int64_t>(&request)) == kRows);
        },
        [&] {
            std::vector<std::string> values;
            xmlTextReader* reader = xmlReaderForFile(file.path().c_str(), nullptr, XML_PARSE_NONET);
            // The loop ends at the end of the file and also on a parse error. The count afterwards
            // tells them apart: 200,000 rows of 8 columns must give 1,600,000 texts.
            while (xmlTextReaderRead(reader) == 1)
                if (xmlTextReaderNodeType(reader) == XML_READER_TYPE_TEXT)
                    values.emplace_back(reinterpret_cast<const char*>(xmlTextReaderConstValue(reader)));
            xmlFreeTextReader(reader);
            expect(values.size() == kRows * std::size(kColumns));
        });
}

void PagesToXslfo(benchmark::State& state) {
    // The argument is a number of pages: 100 asks for 5,000 rows.
    const Report report(int(state.range(0)) * kRowsOnPage);
    const CVTempFile ours(u".fo"), pdf(u".pdf");
    compareWithYardstick(
        state, [&] { report.save(ours, RF_SAVE_XSLFO); }, [&] { report.save(pdf, RF_SAVE_PDF); });
    // Reads the ours_us counter, so it has to follow the comparison.
    state.counters["page_us"] = state.counters["ours_us"] / double(state.range(0));
}

// The markup of XSL-FO is long. This says how much of the time above is the disk's.
void XslfoBesideItsBytes(benchmark::State& state) {
    const Report report(1000 * kRowsOnPage);
    const CVTempFile ours(u".fo"), bare(u".fo");
    const std::vector<std::byte> block(1 << 17);
    compareWithYardstick(
        state, [&] { report.save(ours, RF_SAVE_XSLFO); },
        [&] {
            CVOutputFile file(bare.name());
            // The size comes from the file that our side saved, so that save must have run before.
            // Only whole blocks of 131,072 bytes are written: 1,000,000 bytes would give 7 blocks,
            // or 917,504 bytes.
            for (uintmax_t left = std::filesystem::file_size(ours.path()) / block.size(); left > 0; --left)
                file.write(block);
            expect(file.commit());
        });
    state.counters["megabytes"] = double(std::filesystem::file_size(ours.path())) / 1e6;
}

BENCHMARK(RowsToXml)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(RowsFromXml)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(PagesToXslfo)->Arg(100)->Arg(1000)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(XslfoBesideItsBytes)->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
