// What copies of earlier releases have sent and stored is read for good. keep.py beside this tells how the files came
// about.
#include "platform/process/shared_marks.h"
#include "rf/api/assembly.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/rows/changes/receipts.h"
#include "rf/engine/rows/store/items.h"
#include "rf/json/import.h"
#include "rf/storage/report_file.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <filesystem>
#include <fstream>
#include <functional>

namespace {

// One kept release with a database of its own, seeded the way the kept files expect it. Tests feed
// the files to reports on that database and compare jobs() with the rows they expect.
struct Release {
    explicit Release(std::filesystem::path folder) : folder(std::move(folder)) {
        // The same signatures as where the files come from: whoever replaces one tells what it was.
        const auto ink = [](std::u16string_view letters) {
            return u"x'5246494B0100" + std::u16string(letters) + u"64006400000000010000000900000009000000F401'";
        };
        // The order gives the numbers: roof 1, door 2, wall 3. With autoincrement SQLite does not
        // reuse a number, so a job inserted later gets 4.
        database.run(u"create table job (no integer primary key autoincrement, title text, work text, signature blob);"
                     u"insert into job (title, signature) values ('roof', " +
                     ink(u"416E6E20") + u"), ('door', null), ('wall', " + ink(u"426F6220") + u")");
    }
    std::string file(const std::string& name) const {
        std::ifstream file(folder / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // Expects three rows whenever it is called: roof, door and wall at first, and roof, wall and
    // gate once the kept changes are saved.
    std::unique_ptr<RFInstance> open(std::string definition) {
        std::u16string error;
        std::unique_ptr<RFInstance> instance = rfCompile(ShrFromUtf8(definition), error);
        instance->report->table->connection.login = database.login();
        EXPECT_EQ(instance->report->Retrieve(), 3) << ShrToUtf8(error);
        return instance;
    }
    std::string jobs() {
        // The letters start behind twelve hex digits, so six digits from the 13th on tell the
        // signatures apart: the roof starts with 416E6E.
        return database.query(u"select no, title, work, substr(hex(signature), 13, 6) from job order by no");
    }
    std::filesystem::path folder;
    TestDatabase database{TestDatabaseKind::sqlite};
};

// Runs the test for each folder under kept, so adding a folder is enough to cover a release. Each
// run seeds a new database. ROWFRAME_SOURCES has to be set to the root of the sources.
void forEachRelease(const std::function<void(Release&)>& test) {
    for (const auto& folder : std::filesystem::directory_iterator(std::getenv("ROWFRAME_SOURCES") +
                                                                  std::string("/tests/rf/database/kept"))) {
        SCOPED_TRACE(folder.path());
        Release release(folder);
        test(release);
    }
}

void takeChangesAndAnswer(Release& release) {
    const auto office = release.open(release.file("jobs.srf"));
    const std::string changes = release.file("changes"), answer = release.file("answer");
    const auto take = [](RFInstance& instance, std::span<const std::byte> blob) {
        return instance.report->SetChangeBlob(blob);
    };
    const auto blobOf = [](RFInstance& instance) {
        int count = 0;
        return instance.report->GetChangeBlob(count);
    };
    // The second turn sends the same changes again. It has to succeed too and leave the table
    // alone; a repeated insert would show as another gate with the number 5.
    for (int times = 0; times < 2; ++times) {
        EXPECT_EQ(take(*office, std::as_bytes(std::span(changes))), 0);
        EXPECT_EQ(office->report->Update(), 0);
        EXPECT_EQ(release.jobs(), "1|roof|mended|436C65\n3|wall|null|426F62\n4|gate|new|44616E\n");
    }

    const auto laptop = rfLoadFullState(rfExtensions(), nullptr, release.file("state"), nullptr).instance;
    ASSERT_TRUE(laptop);
    EXPECT_EQ(take(*laptop, std::as_bytes(std::span(answer))), 0);
    EXPECT_EQ(rfTableModifiedCount(*laptop->columns), 1) << "it was painted after that";
    EXPECT_EQ(laptop->report->DeletedCount(), 0);
    // The paint travels to the office and the office's answer back, now in blobs of this release.
    // Taking that answer brings the laptop's modified rows from 1 to 0.
    EXPECT_EQ(take(*office, blobOf(*laptop)), 0);
    EXPECT_EQ(office->report->Update(), 0);
    EXPECT_EQ(take(*laptop, blobOf(*office)), 0);
    EXPECT_EQ(rfTableModifiedCount(*laptop->columns), 0);
    EXPECT_EQ(release.jobs(), "1|roof|painted|436C65\n3|wall|null|426F62\n4|gate|new|44616E\n");
}

void takeJson(Release& release) {
    const std::string definition = release.file("jobs.srf");
    // The definition ends where inkpic first occurs, so the import works without that part: the
    // roof keeps its signature 416E6E, where the blobs bring 436C65.
    const auto office = release.open(definition.substr(0, definition.find("inkpic")));
    const std::u16string text = ShrFromUtf8(release.file("changes.json"));
    RFJsonErrorList errors;
    EXPECT_EQ(rfJsonImport(*office->report, {RFJsonImportRequest::Way::byName, text.c_str()}, errors), 3);
    EXPECT_EQ(office->report->Update(), 0);
    EXPECT_EQ(release.jobs(), "1|roof|mended|416E6E\n3|wall|null|426F62\n4|gate|null|\n");
}

void saveWorkOfFile(Release& release) {
    const std::u16string file = ShrFromUtf8((release.folder / "jobs.kvr").string());
    const auto storage = rfKVROpenToLoad(file);
    if (!storage)
        return; // of a release before such files kept what nobody had saved
    const auto laptop = rfKVRLoadReport(rfExtensions(), *storage, nullptr);
    ASSERT_TRUE(laptop && rfKVRLoadUnsavedData(*storage, *laptop));
    // Nothing is retrieved here. Update has to work from the rows and changes the file holds, and
    // just the connection is set to this test's database.
    laptop->report->table->connection.login = release.database.login();
    EXPECT_EQ(laptop->report->Update(), 0);
    EXPECT_EQ(release.jobs(), "1|roof|painted|436C65\n3|wall|null|426F62\n4|gate|new|44616E\n");
}

TEST(EarlierReleases, WhatAReportFileHasAsUnsavedIsSaved) {
    forEachRelease(saveWorkOfFile);
}

TEST(EarlierReleases, ChangesAndAnswersAreUnderstood) {
    forEachRelease(takeChangesAndAnswer);
}

// The answer got lost, and the process that has saved them was replaced by one of this release.
TEST(EarlierReleases, WhatWasSavedBeforeAnUpgradeIsNotSavedTwice) {
    forEachRelease([](Release& release) {
        const std::string changes = release.file("changes");
        const CVSharedMarks::Elsewhere machine; // the process of that release tells nothing
        // The first round saves. The later two bring the same changes and have to be refused, with
        // the rows staying as the first round left them.
        for (const int result : {0, -1, -1}) {
            // Renews the receipts of the process in place, so that each round starts like a new
            // process. Nothing may use the object between these two calls.
            std::destroy_at(&RFReceipts::ofProcess());
            std::construct_at(&RFReceipts::ofProcess());
            const auto office = release.open(release.file("jobs.srf"));
            office->report->SetChangeBlob(std::as_bytes(std::span(changes)));
            EXPECT_EQ(office->report->Update(), result);
            EXPECT_EQ(release.jobs(), "1|roof|mended|436C65\n3|wall|null|426F62\n4|gate|new|44616E\n");
        }
    });
}

TEST(EarlierReleases, RowsAsJsonAreSaved) {
    forEachRelease(takeJson);
}

} // namespace
