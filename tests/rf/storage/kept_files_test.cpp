// Files that earlier releases have written (keep.py) open for good.
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/storage/image/image.h"
#include "rf/storage/library.h"
#include "rf/storage/report_file.h"
#include "tests/rf/storage/stored.h"

namespace {

// Searches the subfolders as well; ROWFRAME_SOURCES has to be set.
std::vector<std::filesystem::path> keptFiles(const char* ending) {
    std::vector<std::filesystem::path> files;
    const auto folder = std::filesystem::path(std::getenv("ROWFRAME_SOURCES")) / "tests/rf/storage/kept";
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder))
        if (file.path().extension() == ending)
            files.push_back(file.path());
    return files;
}

std::string definitionOf(const RFInstance& instance) {
    return ShrToUtf8(rfSyntaxOf(*instance.report));
}

TEST(KeptFiles, GiveTheirDefinitionsAndRows) {
    const auto files = keptFiles(".kvr");
    // Keeps the loop from passing because hardly a file was found.
    ASSERT_GE(files.size(), 15u);
    for (const auto& path : files) {
        const std::u16string file = ShrFromUtf8(path.string());
        const auto storage = ShrOpenStorage(file);
        const auto image = rfImageLoadReport(rfExtensions(), storage->findStream(u"object")->bytes, nullptr);
        // The stored text is compiled anew and serves as the measure for the image beside it. Both
        // are written out again before they are compared, so differences of spelling in the stored
        // text do not matter.
        const auto source = compiled(ShrUpToZero(ShrTextOf(storage->findStream(u"source")->bytes)));
        ASSERT_TRUE(image) << path;
        EXPECT_EQ(definitionOf(*image), definitionOf(*source)) << path;

        const std::unique_ptr<RFInstance> instance(rfLoadFile(file.c_str(), nullptr));
        // Opening a file brings the definition; its rows are loaded by this second call.
        EXPECT_EQ(rfLoadDataProg(file.c_str(), instance.get()), 0) << path;
        if (path.stem() == "goods" || path.stem() == "compound") {
            const RFDataBuffer& rows = *instance->columns->buffer(0);
            ASSERT_EQ(rows.rowCount(), 3) << path;
            // Rows count from 0 here and columns from 1: the day of the first row, then name and
            // price of the third, joined without a separator.
            EXPECT_EQ(ShrToUtf8(rows.item(0, 4).asText() + rows.item(2, 2).asText() + rows.item(2, 3).asText()),
                      "2024-02-29Größe 漢-7")
                << path;
        }
    }
}

TEST(KeptFiles, OfLibrariesHaveTheSameEntries) {
    for (const auto& path : keptFiles(".cvl")) {
        const std::u16string library = ShrFromUtf8(path.string());
        const char16_t* libraries[] = {library.c_str()};
        for (const auto& file : keptFiles(".kvr")) {
            // A library is compared with the report files in its own folder only. Each of those,
            // except compound, has to be found in it under the name of the file.
            if (file.parent_path() != path.parent_path() || file.stem() == "compound")
                continue;
            const std::unique_ptr<RFInstance> entry(
                rfLoadLibrary(libraries, 1, ShrFromUtf8(file.stem().string()).c_str(), nullptr)),
                instance(rfLoadFile(ShrFromUtf8(file.string()).c_str(), nullptr));
            ASSERT_TRUE(entry) << file;
            const std::u16string request =
                u"rowframe.objects rowframe.bands rowframe.table.select rowframe.detail.height";
            // Compares a few answers that depend on objects, bands, table and sizes.
            EXPECT_EQ(rfInstanceDescribe(*entry, request), rfInstanceDescribe(*instance, request)) << file;
        }
    }
}

} // namespace
