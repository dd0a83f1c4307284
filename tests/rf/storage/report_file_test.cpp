/*
 * Checks what becomes of a report when it is stored and opened again: as a report file, as an
 * entry of a library, as a bare data stream, and as a full state that goes to another instance. A
 * test edits a hosted report, stores it, loads it into a second one and compares rows, row states
 * or the names of the stored streams. The tests of full states and change blobs let a client and a
 * server exchange changes, and check after the answer which rows still wait to be saved. Several
 * steps depend on their order, as an edit before a state is taken belongs to it and one after does
 * not.
 */
#include "platform/files.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/storage/data_stream.h"
#include "rf/storage/image/image.h"
#include "rf/storage/library.h"
#include "rf/storage/report_file.h"
#include "tests/rf/host/hosted_report.h"
#include "tests/rf/storage/stored.h"
#include "tests/support/test_database.h"

namespace {

using ReportFile = InFolder;

// Fifteen values for five columns make three rows. The second has an empty name and the third none
// at all, so that empty and null can be told apart after loading.
const std::u16string kThreeGoods =
    std::u16string(kGoods) + uR"(data(1, "nail", 0.05, 2024-02-29, 1.5, 2, "", null, null, null, 3, null, 7, null, 0))";

// Writes each item with a comma after it, a space after each row and a bar after each buffer; null
// is a dash. The second row of kThreeGoods becomes "2,,-,-,-, ", and a report without rows "|||".
// Column 0 is left out.
std::string rowsOf(RFInstance& instance) {
    std::string text;
    for (RFDataBuffer* buffer : instance.columns->buffers()) {
        for (int row = 0; row < buffer->rowCount(); ++row) {
            for (int column = 1; column < instance.columns->count(); ++column) {
                const RFValueView value = buffer->item(row, column);
                text += (value.isNull() ? "-" : ShrToUtf8(value.asText())) + ",";
            }
            text += " ";
        }
        text += "|";
    }
    return text;
}

// Streams come first and then storages, which are marked by a slash, each in the order in which
// they are stored. The expected texts depend on that order.
std::string namesIn(const ShrStorage& storage) {
    std::string names;
    for (const auto& stream : storage.streams())
        names += ShrToUtf8(stream->name) + " ";
    for (const auto& child : storage.storages())
        names += ShrToUtf8(child->name) + "/ ";
    return names;
}

TEST_F(ReportFile, HoldsDefinitionAndRowsButNoPassword) {
    HostedReport saved(kThreeGoods);
    rfSetDBlogpass(saved.window, u"sesame");
    saved.modify(u"rowframe.export.pdf.nativepdf.userpassword='sesame'");
    ASSERT_TRUE(rfKVRSaveReportFile(path("a.kvr"), *saved.instance));
    // The password was set both for the connection and for an export; neither may be found as
    // UTF-16 text anywhere in the file.
    EXPECT_EQ(cvReadFile(path("a.kvr"))->find(ShrBytesOf(u"sesame")), std::string::npos);
    EXPECT_EQ(namesIn(*ShrOpenStorage(path("a.kvr"))),
              "FSInfo source object RSM data original_data olestg/ rfstg/ neststg/ unsaved/ ");
    EXPECT_EQ(rfGetKvrDataVersion(path("a.kvr").c_str()), 110);

    const std::unique_ptr<RFInstance> again(rfLoadFile(path("a.kvr").c_str(), nullptr));
    ASSERT_TRUE(again);
    // Opening gives the definition alone, so the three buffers are empty until the rows are asked
    // for.
    EXPECT_EQ(rowsOf(*again), "|||");
    EXPECT_EQ(rfLoadDataProg(path("a.kvr").c_str(), again.get()), 0);
    EXPECT_EQ(rowsOf(*again), rowsOf(*saved.instance));

    // A file that is not there has no rows to give; one that is no report file is a failure.
    EXPECT_EQ(rfLoadData(path("none").c_str(), saved.window), 0);
    cvReplaceFile(path("other"), std::as_bytes(std::span("other")));
    EXPECT_EQ(rfLoadData(path("other").c_str(), saved.window), RF_NO_STORAGE);
    // Neither of the two failed attempts has touched the rows that were there.
    EXPECT_EQ(saved.rows(), "1 2 3");
    HostedReport other(kEverything);
    // This report has other columns than the one that was saved, so the rows are refused.
    EXPECT_EQ(rfLoadData(path("a.kvr").c_str(), other.window), RF_NO_STORAGE);
}

TEST_F(ReportFile, KeepsWhatTheTextOfADefinitionLeavesOut) {
    std::u16string grid = kEverything;
    // Replaces the 7 characters of units=1, which have to occur in the definition.
    grid.replace(grid.find(u"units=1"), 7, u"units=1 processing=1");
    const auto saved = compiled(grid);
    for (const char16_t* setting :
         {u"picture.rotation='90'", u"picture.page='2'", u"push.transparentcolor='7'", u"push.rotation='0\tid'",
          u"push.page='3'", u"as_edit.width.autosize=3", u"total.width.autosize=2", u"as_ink.inkedit.case=upper",
          u"rowframe.export.pdf.xslfop.print='1'"}) {
        EXPECT_FALSE(rfInstanceModify(*saved, setting));
        // Takes the characters before the equals sign, so that the same text serves as the change
        // and, cut short, as the question.
        const std::u16string name = std::u16string(setting, std::u16string_view(setting).find(u'='));
        ShrStorage storage;
        // The settings pile up in the saved report, and each round stores it anew and asks for the
        // latest one.
        ASSERT_TRUE(rfKVRSaveReportToStorage(storage, *saved, false));
        const auto again = rfKVRLoadReport(rfExtensions(), storage, nullptr);
        EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*again, name)), ShrToUtf8(rfInstanceDescribe(*saved, name)))
            << ShrToUtf8(name);
    }
}

TEST_F(ReportFile, KeepsItsFormAndNoRowsOfEarlierSaves) {
    for (ShrStorageForm form : {ShrStorageForm::compound, ShrStorageForm::portable}) {
        HostedReport saved(kThreeGoods), loaded(kGoods);
        const std::u16string file = path("f.kvr");
        if (form == ShrStorageForm::compound) {
            // There is no file yet, and saving rows does not make one. The next call writes the
            // definition without rows, so the file has no data version afterwards.
            EXPECT_EQ(rfSaveData(file.c_str(), saved.window), RF_NO_STORAGE);
            ASSERT_EQ(rfSaveFile(file.c_str(), kGoods, saved.instance, nullptr, nullptr), 1);
            EXPECT_EQ(namesIn(*ShrOpenStorage(file)), "object source olestg/ ");
            EXPECT_EQ(rfGetKvrDataVersion(file.c_str()), RF_FAILED);
        } else {
            ASSERT_TRUE(rfKVRSaveReportFile(file, *saved.instance));
        }
        // Saves over the same file each time and reads it back, giving the shown rows and then the
        // deleted ones.
        const auto travels = [&] {
            EXPECT_EQ(rfSaveData(file.c_str(), saved.window), 0);
            EXPECT_EQ(rfLoadData(file.c_str(), loaded.window), 0);
            return loaded.rows() + "|" + loaded.rows(RF_DELETED);
        };
        // Methods of the report count rows from 1, so this deletes the row with id 2. The buffers
        // count from 0.
        saved.instance->report->DeleteRow(2);
        EXPECT_EQ(travels(), "1 3|2");
        saved.instance->report->ResetUpdate();
        // ResetUpdate has emptied the deleted buffer. A deleted row that turned up here would come
        // from the save before.
        EXPECT_EQ(travels(), "1 3|");
        EXPECT_EQ(ShrOpenStorage(file)->form, form);

        // The source does not exist. The copy fails and the file still has its data version, so
        // its rows were not given up first.
        EXPECT_EQ(rfSaveDataCopy(file.c_str(), path("none").c_str(), nullptr, nullptr), RF_NO_STORAGE);
        EXPECT_EQ(rfGetKvrDataVersion(file.c_str()), 110);
        // Without a window the file is left with no rows, and loading it empties the report.
        EXPECT_EQ(rfSaveData(file.c_str(), 0), 0);
        EXPECT_EQ(rfLoadData(file.c_str(), loaded.window), 0);
        EXPECT_EQ(loaded.rows(), "");
    }
}

// Its totals would look like those of all rows.
TEST_F(ReportFile, APartOfTheRowsSaysSoWhereverItGoes) {
    HostedReport report(kThreeGoods);
    const std::u16string file = path("part.kvr"), copy = path("copy.kvr");
    for (const std::u16string& name : {file, copy})
        ASSERT_TRUE(rfKVRSaveReportFile(name, *report.instance));
    // The order matters: the first way writes the file with the present mark, and the second
    // copies the rows from that file. Each way gives 0 when it succeeds.
    const std::pair<const char*, std::function<int(HostedReport&)>> kWays[] = {
        {"rows in a file",
         [&](HostedReport& to) {
             return rfSaveData(file.c_str(), report.window) == 0 ? rfLoadData(file.c_str(), to.window) : -1;
         }},
        {"rows of one file in another",
         [&](HostedReport& to) {
             return rfSaveDataCopy(copy.c_str(), file.c_str(), nullptr, nullptr) == 0
                        ? rfLoadData(copy.c_str(), to.window)
                        : -1;
         }},
        {"rows in memory",
         [&](HostedReport& to) {
             ShrStorage storage;
             return rfKVRWriteData(storage, *report.instance, true) && rfKVRLoadData(storage, *to.instance, true) ? 0
                                                                                                                  : -1;
         }},
        {"copied rows",
         [&](HostedReport& to) { return report.instance->report->copyRows(1, 3, 0, *to.instance, 1, 0); }},
        {"shared rows", [&](HostedReport& to) { return report.instance->report->ShareData(*to.instance); }},
    };
    for (const auto& [isPart, note] :
         {std::pair{true, "Only the first 3 rows are here, as their retrieve was ended."}, std::pair{false, ""}}) {
        // The second round clears the mark and uses the same files again, so a note left over from
        // the first round would be noticed.
        report.instance->columns->rows().flaws.isPart = isPart;
        for (const auto& [name, pass] : kWays) {
            // A fresh target for each way, so that its note can only come from the rows that were
            // passed.
            HostedReport other(kGoods);
            EXPECT_EQ(pass(other), 0) << name;
            EXPECT_EQ(rfRowCount(other.window, RF_PRIMARY), 3) << name;
            EXPECT_EQ(ShrToUtf8(rfMissingRowsNote(*other.instance)), note) << name;
        }
    }
}

TEST_F(ReportFile, RowsWhoseSortingWasEndedSaySoUntilSomebodySortsThem) {
    HostedReport saved(kThreeGoods), loaded(kGoods);
    saved.instance->columns->rows().flaws.isUnarranged = true;
    ShrStorage storage;
    ASSERT_TRUE(rfKVRWriteData(storage, *saved.instance, true));
    ASSERT_TRUE(rfKVRLoadData(storage, *loaded.instance, true));
    EXPECT_EQ(rfMissingRowsNote(*loaded.instance), u"The rows are not sorted, as that was ended.");
    // Sorting the loaded rows makes the mark untrue, and with it the note goes.
    loaded.instance->report->Sort();
    EXPECT_EQ(rfMissingRowsNote(*loaded.instance), u"");
}

TEST_F(ReportFile, ManyRowsGoStraightToTheFileAndBack) {
    HostedReport saved(kGoods), loaded(kGoods);
    RFDataBuffer& rows = saved.instance->columns->primary;
    constexpr int kRows = 9000;
    for (int row = 0; row < kRows; ++row) {
        rows.PutItem(row, 1, RFValueView::ofLong(row));
        // Names are 0 to 22 characters long, except that of row 5000 with 150,000 characters or
        // 300,000 bytes, which makes one item far longer than the rest.
        rows.SetItem(row, 2, RFValueView::ofText(std::u16string(row == 5000 ? 150'000 : row % 23, u'a' + row % 26)));
    }
    // One changed item gives the stream of original values something to hold.
    rows.SetItemKeepOriginal(kRows - 1, 2, RFValueView::ofText(u"changed"));
    ASSERT_TRUE(rfKVRSaveReportFile(path("a.kvr"), *saved.instance));
    ShrStorage inMemory(ShrStorageForm::portable, u"Temp");
    ASSERT_TRUE(rfKVRSaveReportToStorage(inMemory, *saved.instance, false));
    const auto inFile = ShrOpenStorage(path("a.kvr"));
    // The file and the storage in memory are written by different calls, and have to hold the same
    // bytes in each stream. The plain comparison keeps a failure from printing whole streams.
    for (const auto& stream : inMemory.streams())
        EXPECT_TRUE(inFile->findStream(stream->name)->bytes == stream->bytes) << ShrToUtf8(stream->name);

    const auto opened = rfKVROpenToLoad(path("a.kvr"));
    // These streams stay in the file and are read from there while rows are loaded, which is why
    // the file can still change under the opened storage below.
    EXPECT_TRUE(opened->findStream(u"data")->inFile && opened->findStream(u"original_data")->inFile);
    ASSERT_EQ(rfLoadData(path("a.kvr").c_str(), loaded.window), 0);
    EXPECT_TRUE(rowsOf(*loaded.instance) == rowsOf(*saved.instance));
    EXPECT_TRUE(loaded.instance->columns->primary.item(kRows - 1, 2, true).text == rows.item(kRows - 1, 2, true).text);

    // Cut short by somebody else while it is open, and before it is opened.
    std::filesystem::resize_file(folder / "a.kvr", 400'000);
    EXPECT_FALSE(rfKVRLoadData(*opened, *loaded.instance, false));
    EXPECT_FALSE(rfKVROpenToLoad(path("a.kvr")));
}

TEST_F(ReportFile, KeepsWhatNobodyHasSaved) {
    HostedReport saved(kThreeGoods);
    RFRowframe& report = *saved.instance->report;
    // Starts from rows without changes, so that the states below come from the three edits that
    // follow.
    report.ResetUpdate();
    saved.instance->columns->primary.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"screw"));
    report.DeleteRow(2, 0);
    report.InsertRow(0, 0);
    // Loads the file into a new report by the given function. It gives a digit for the status of
    // each shown row (0 unchanged, 1 changed, 2 new), then a dash for each deleted row that has
    // the excluded flag and a question mark for one without it.
    const auto statesAfter = [&](auto load) { // of the shown rows, and the number of those that an update deletes
        HostedReport loaded(kGoods);
        EXPECT_EQ(load(path("a.kvr").c_str(), loaded.window), 0);
        EXPECT_EQ(rowsOf(*loaded.instance), rowsOf(*saved.instance));
        std::string states;
        for (const RFRow* row : loaded.instance->columns->rows().rows(RFBufferKind::primary))
            states += std::to_string(int(row->status()));
        for (const RFRow* row : loaded.instance->columns->rows().rows(RFBufferKind::deleted))
            states += row->flags.has(RFRowFlag::excluded) ? "-" : "?";
        return states;
    };
    ASSERT_TRUE(rfKVRSaveReportFile(path("a.kvr"), *saved.instance));
    // Changed, unchanged and new row, and one deletion still to be done. The plain load below
    // brings the same rows, but takes them as saved.
    EXPECT_EQ(statesAfter(rfLoadUnsavedData), "102-");
    EXPECT_EQ(statesAfter(rfLoadData), "000?");

    // The last release kept only what changed items had held before.
    const auto file = ShrOpenStorage(path("a.kvr"));
    // Copies the streams and the storages except the one named unsaved. The changed item and the
    // deletion are still known from the rest, while the new row has lost its state and loads as
    // unchanged.
    ShrStorage older;
    for (const auto& stream : file->streams())
        older.createStream(stream->name, stream->bytes);
    for (const auto& storage : file->storages())
        if (storage->name != u"unsaved")
            storage->copyTo(older.createStorage(storage->name));
    ASSERT_TRUE(ShrSaveStorage(older, path("a.kvr")));
    EXPECT_EQ(statesAfter(rfLoadUnsavedData), "100-");

    report.ResetUpdate();
    ASSERT_EQ(rfSaveData(path("a.kvr").c_str(), saved.window), 0);
    // ResetUpdate settles the change and the deletion, but a new row in which nothing was typed
    // stays new.
    EXPECT_EQ(statesAfter(rfLoadUnsavedData), "002") << "what is typed into the new row later is inserted";
    saved.instance->columns->primary.row(2).flags = {}; // as if it were saved
    ASSERT_EQ(rfSaveData(path("a.kvr").c_str(), saved.window), 0);
    EXPECT_EQ(statesAfter(rfLoadUnsavedData), "000");
}

TEST_F(ReportFile, OfAReportThatLostAColumnLoads) {
    HostedReport saved(kThreeGoods);
    ASSERT_EQ(saved.modify(u"destroy column price"), "");
    // Without a present instance the state has to bring its own definition, which no longer has
    // the price. The rows have four items each and must not be shifted into the wrong columns.
    const auto restored = rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(*saved.instance), nullptr);
    ASSERT_EQ(restored.result, RFRestoredAs::newReport);
    EXPECT_EQ(rowsOf(*restored.instance), "1,nail,2024-02-29,1.5, 2,,-,-, 3,-,-,0, |||");
}

TEST_F(ReportFile, GroupsThatLostTheirColumnLoad) {
    HostedReport host(uR"rf(release 25; table(column=(type=long name=a dbname="a") column=(type=long name=b dbname="b"))
        group(level=1 header.height=9 by=("#2") sort="#2 D") group(level=2 by=(2 "a"))
        compute(band=header.1 name=total x="1" y="1" width="9" height="9" expression="count(a for group 1)")
        data(1, 5, 2, 6, 3, 5))rf");
    // Group 1 goes by column b, with the values 5, 6 and 5. The group of the first row has one
    // row, so the total is 1. When b is destroyed nothing divides group 1 any more, and it counts
    // all 3 rows.
    EXPECT_EQ(host.describe(u"evaluate('total', 1)"), "1");
    EXPECT_EQ(host.modify(u"destroy column b"), "");
    EXPECT_EQ(host.describe(u"evaluate('total', 1)"), "3");
    const auto image = rfImageLoadReport(rfExtensions(), rfImageSaveReport(*host.instance).value(), nullptr);
    ASSERT_TRUE(image);
    std::u16string error;
    // The definition that is written after the loss has to compile, though one column of its
    // groups is gone.
    const auto text = rfCompile(rfSyntaxOf(*host.instance->report), error);
    ASSERT_TRUE(text) << ShrToUtf8(error);
    EXPECT_EQ(rfInstanceDescribe(*image, u"evaluate('total', 1)"), u"3");
}

TEST_F(ReportFile, FullStateUpdatesAsTheReportWould) {
    // The same edits are made twice, the second time with a full state restored before the update.
    // The statements and the final table of both rounds have to agree.
    std::vector<std::string> statements[2];
    for (int isRestored = 0; isRestored < 2; ++isRestored) {
        TestDatabase database(TestDatabaseKind::sqlite);
        database.run(u"create table goods (id integer, name text, price numeric, day date, weight double);"
                     "insert into goods values (1, 'nail', 0.05, '2024-02-29', null), (2, 'bolt', null, null, 2),"
                     "(3, 'nut', 3, null, 3), (4, 'saw', 4, null, null), (5, 'axe', 5, null, 5)");
        std::unique_ptr<RFInstance> owner = compiled(kGoods);
        owner->report->table->connection.login = database.login();
        RFWindow window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, owner.get());
        // The instance is freed by rfFree at the end of the round, so the owner has to let go of
        // it.
        RFInstance* instance = owner.release();
        const char16_t* arguments[] = {u"axe"};
        ASSERT_EQ(rfRetrieve(window, arguments, 1), 4);
        RFDataBuffer& rows = instance->columns->primary;
        rows.SetItemKeepOriginal(0, 1, RFValueView::ofLong(10));
        rows.SetItemKeepOriginal(1, 3, RFValueView::ofLong(2));
        // The third row is changed and then deleted, as DeleteRow counts from 1. The update has to
        // delete it by what the database holds, not by the changed name.
        rows.SetItemKeepOriginal(2, 2, RFValueView::ofText(u"gone"));
        instance->report->DeleteRow(3);
        // InsertRow appends when given 0 and returns the row counted from 1, while the buffer
        // counts from 0.
        rows.SetItemKeepOriginal(instance->report->InsertRow(0) - 1, 1, RFValueView::ofLong(6));
        instance->report->SetFilter(u"id <> 2");
        instance->report->ApplyFilter();
        rows.SetItemKeepOriginal(1, 1, RFValueView::ofLong(2)); // it stays in view until the next filtering

        if (isRestored) {
            auto restored = rfLoadFullState(rfExtensions(), instance, *rfGetFullState(*instance), nullptr);
            ASSERT_EQ(restored.result, RFRestoredAs::sameLayout);
            // The old instance is kept for the comparisons and freed after them. The new one needs
            // a window and a login of its own.
            RFInstance* old = std::exchange(instance, restored.instance.release());
            window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, instance);
            EXPECT_EQ(rowsOf(*instance), rowsOf(*old));
            EXPECT_EQ(instance->report->GetRowIdFromRow(3, 0), old->report->GetRowIdFromRow(3, 0));
            EXPECT_EQ(instance->columns->arguments[0].values.at(0).view().text, u"axe");
            rfFree(old);
            instance->report->table->connection.login = database.login();
        }
        // The callback is a plain function pointer and can capture nothing, so it reaches the list
        // of the present round through a static pointer.
        static std::vector<std::string>* heard;
        heard = &statements[isRestored];
        DS_SetNotifyFunc(instance,
                         [](RFWindow from, uint32_t, uint32_t event, RFWindow, void*, RFInstance* one) -> int64_t {
                             // The upper 16 bits of the event hold its code; the third argument of
                             // a preview is the statement.
                             if (event >> 16 == RF_SQL_PREVIEW)
                                 heard->push_back(textArgument(rfGetNotifyArgs(from, one)[2]));
                             return 0;
                         });
        rfSetEventFlags(window, ~0u, ~0u, nullptr);
        EXPECT_EQ(instance->report->Update(), 0);
        // The content of the table is added to the statements, so the comparison at the end covers
        // the result as well.
        statements[isRestored].push_back(database.query(u"select id, name, price from goods order by id, name"));
        rfFree(instance);
    }
    // More than five entries mean at least five statements besides the content of the table. Two
    // lists that are short because nothing was updated would be equal too.
    EXPECT_GT(statements[0].size(), 5u);
    EXPECT_EQ(statements[1], statements[0]);
}

TEST_F(ReportFile, ChangesThatWentAsAFullStateAreSettledByTheAnswer) {
    HostedReport client(kThreeGoods);
    RFRowframe& report = *client.instance->report;
    RFDataBuffer& rows = client.instance->columns->primary;
    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"screw"));
    rows.SetItemKeepOriginal(report.InsertRow(0) - 1, 1, RFValueView::ofLong(4));
    // The server is a new report made from the state. What the client does after this is unknown
    // to it.
    const auto server = rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(*client.instance), nullptr).instance;
    // Row 0 is the changed one and row 3 the inserted one; marking them as written stands for a
    // successful update.
    for (const int saved : {0, 3})
        server->columns->primary.row(saved).flags.set(RFRowFlag::written);
    rows.SetItemKeepOriginal(1, 2, RFValueView::ofText(u"meanwhile"));
    int count = 0;
    EXPECT_EQ(report.SetChangeBlob(server->report->GetChangeBlob(count)), 0);
    std::string statuses;
    for (int row = 0; row < rows.rowCount(); ++row)
        statuses += std::to_string(int(rows.row(row).status()));
    // The two saved rows are settled. Row 1 was edited after the state was taken, so the answer
    // says nothing of it and it stays changed.
    EXPECT_EQ(statuses, "0100");
}

// As an update does.
void save(RFInstance& instance) {
    for (RFDataBuffer* buffer : instance.columns->buffers())
        for (int row = 0; row < buffer->rowCount(); ++row)
            if (buffer->row(row).flags.word() != 0)
                buffer->row(row).flags.set(RFRowFlag::written);
    instance.report->ResetUpdate();
}

// Each time another server is made from the full state, saves it or not, and answers by its changes.
TEST_F(ReportFile, FullStatesAreSettledAgainAndAgain) {
    HostedReport client(kThreeGoods);
    RFRowframe& report = *client.instance->report;
    RFDataBuffer& rows = client.instance->columns->primary;
    const auto answer = [&](bool isSaved) {
        const auto server =
            rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(*client.instance), nullptr).instance;
        if (isSaved)
            save(*server);
        int count = 0;
        EXPECT_EQ(report.SetChangeBlob(server->report->GetChangeBlob(count)), 0);
    };
    int count = 0;
    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"went by itself"));
    // This blob gets no answer. The edit that follows replaces what it carried, and the full
    // states below have to settle the later value.
    ASSERT_FALSE(report.GetChangeBlob(count).empty());
    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"refused"));
    report.DeleteRow(2);
    // The first server saves nothing, so the change and the deletion stay. The second settles
    // both. The edit at the end of each round makes row 0 changed again, which the third server
    // settles in its turn.
    for (const bool isSaved : {false, true, true}) {
        answer(isSaved);
        EXPECT_EQ(rows.row(0).status(), isSaved ? RFRowStatus::notModified : RFRowStatus::dataModified);
        EXPECT_EQ(report.DeletedCount(), isSaved ? 0 : 1);
        rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"corrected"));
    }
}

// While the user goes on: the deletion is done, and the edited row is to be saved again.
TEST_F(ReportFile, EditsDuringTheSaveOfAFullStateAreToBeSaved) {
    HostedReport client(kThreeGoods);
    RFRowframe& report = *client.instance->report;
    RFDataBuffer& rows = client.instance->columns->primary;
    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"screw"));
    report.DeleteRow(2);
    const auto server = rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(*client.instance), nullptr).instance;
    save(*server);
    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"bolt"));
    // Taking another state must not make the name bolt look as if it had been sent: the server has
    // saved screw, and its answer must not settle the later edit.
    ASSERT_TRUE(rfGetFullState(*client.instance)) << "a backup";
    int count = 0;
    EXPECT_EQ(report.SetChangeBlob(server->report->GetChangeBlob(count)), 0);
    EXPECT_EQ(rows.row(0).status(), RFRowStatus::dataModified);
    EXPECT_EQ(report.DeletedCount(), 0);
}

// The server has deleted them by then. Backups in between change nothing.
TEST_F(ReportFile, RowsThatComeBackWhileTheyAreDeletedAreInsertedAgain) {
    for (const bool isFullState : {false, true}) {
        HostedReport client(kThreeGoods), keptServer(kThreeGoods);
        RFRowframe& report = *client.instance->report;
        // An identity column gets its number from the database, so a row that is inserted again
        // must give up the old one.
        client.instance->columns->columns[1].flags.set(RFColumnFlag::identity);
        report.DeleteRow(2);
        std::unique_ptr<RFInstance> madeServer;
        int count = 0;
        if (isFullState) {
            madeServer = rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(*client.instance), nullptr).instance;
        } else {
            // The two rounds differ in how the deletion reaches the server: within a full state,
            // or as a blob to a report that existed before.
            ASSERT_EQ(keptServer.instance->report->SetChangeBlob(report.GetChangeBlob(count)), 0);
        }
        ASSERT_TRUE(rfGetFullState(*client.instance));
        // Moves the first row of the deleted buffer, 1, back into the primary one, 0, before row
        // 3. Two rows are left there, so it becomes the last one, with index 2.
        report.MoveRows(1, 1, 1, *client.instance, 3, 0);
        ASSERT_TRUE(rfGetFullState(*client.instance));
        RFInstance& server = isFullState ? *madeServer : *keptServer.instance;
        save(server);
        ASSERT_EQ(report.SetChangeBlob(server.report->GetChangeBlob(count)), 0);
        const RFDataBuffer& rows = client.instance->columns->primary;
        // The server has deleted the row in the database, so an unchanged state would lose it. It
        // has to count as new with values.
        EXPECT_EQ(rows.row(2).status(), RFRowStatus::newModified) << isFullState;
        EXPECT_TRUE(rows.item(2, 1).isNull()) << "the database gives it another number";
    }
}

// The server gives back what it got, and the user has gone on since.
TEST_F(ReportFile, ARefusedSaveTakesBackNothingThatWasDoneMeanwhile) {
    for (const bool isFullState : {false, true}) {
        HostedReport client(kThreeGoods), keptServer(kThreeGoods);
        RFRowframe& report = *client.instance->report;
        RFDataBuffer& rows = client.instance->columns->primary;
        rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"first"));
        rows.SetItemKeepOriginal(1, 2, RFValueView::ofText(u"refused"));
        report.DeleteRow(3);
        std::unique_ptr<RFInstance> madeServer;
        int count = 0;
        if (isFullState) {
            madeServer = rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(*client.instance), nullptr).instance;
        } else {
            ASSERT_EQ(keptServer.instance->report->SetChangeBlob(report.GetChangeBlob(count)), 0);
        }
        // From here on the server does not know what happens: row 1 gets another name, the deleted
        // row 3 comes back and row 2 goes instead. The ids 1 and 3 remain.
        rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"second"));
        report.MoveRows(1, 1, 1, *client.instance, 3, 0);
        report.DeleteRow(2);
        RFInstance& server = isFullState ? *madeServer : *keptServer.instance;
        // The server answers without having saved, so its rows still have their changes. Taking
        // the answer over must not bring back the first name, the deleted row or the one that was
        // deleted since.
        ASSERT_EQ(report.SetChangeBlob(server.report->GetChangeBlob(count)), 0);
        ASSERT_EQ(report.RowCount(), 2) << isFullState;
        EXPECT_EQ(rows.item(0, 2).text, u"second") << isFullState;
        EXPECT_EQ(client.instance->columns->deleted.item(0, 2).text, u"refused") << isFullState;
        // A server that is kept can also be sent the next blob, which has to undo the deletion it
        // heard of first and to pass on the new one.
        if (!isFullState) {
            ASSERT_EQ(server.report->SetChangeBlob(report.GetChangeBlob(count)), 0);
            EXPECT_EQ(server.report->RowCount(), 2) << "it hears that a row is back, and that another one went";
            EXPECT_EQ(server.columns->deleted.item(0, 2).text, u"refused");
        }
    }
}

// New rows of others can have the same ids, and what went into a backup only is nobody's to save.
TEST_F(ReportFile, AnswersDoNotSpeakOfBackups) {
    for (const bool isFullState : {false, true}) {
        HostedReport client(kThreeGoods), keptServer(kThreeGoods);
        RFRowframe& report = *client.instance->report;
        RFDataBuffer& rows = client.instance->columns->primary;
        // Made before any edit, so this server knows nothing of the rows that the client adds and
        // deletes next.
        const auto madeServer =
            rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(*client.instance), nullptr).instance;
        for (const int id : {4, 5})
            rows.SetItemKeepOriginal(report.InsertRow(0) - 1, 1, RFValueView::ofLong(id));
        report.DeleteRow(2);
        // A backup between the two deletions, which is given to nobody.
        ASSERT_TRUE(rfGetFullState(*client.instance));
        // The rows are 1, 3, 4 and 5 now, so the new row 4 goes. The move then brings row 2 back
        // to the front, which leaves 2, 1, 3 and 5.
        report.DeleteRow(3);
        report.MoveRows(1, 1, 1, *client.instance, 1, 0);

        RFInstance& server = isFullState ? *madeServer : *keptServer.instance;
        // These rows are new on the server as the client's rows 4 and 5 are new there. Their
        // having been saved must not settle the client's.
        for (const int id : {6, 7})
            server.columns->primary.SetItemKeepOriginal(server.report->InsertRow(0) - 1, 1, RFValueView::ofLong(id));
        if (!isFullState)
            server.report->DeleteRow(2);
        save(server);
        int count = 0;
        if (!isFullState) {
            // The blob is asked for and not passed on, so the server's answer cannot be about it.
            ASSERT_FALSE(report.GetChangeBlob(count).empty());
        }
        ASSERT_EQ(report.SetChangeBlob(server.report->GetChangeBlob(count)), 0);
        EXPECT_EQ(report.DeletedCount(), 0) << isFullState;
        EXPECT_EQ(rows.row(0).status(), RFRowStatus::notModified) << isFullState;
        if (isFullState) {
            // Index 3 is the row with id 5, which was in the backup but went to no server.
            EXPECT_EQ(rows.row(3).status(), RFRowStatus::newModified) << "nobody has inserted it";
        }
    }
}

// There is nobody who has to be told of deletions.
TEST_F(ReportFile, BackupsLeaveNoChangesBehind) {
    HostedReport hosted(kThreeGoods);
    RFRowframe& report = *hosted.instance->report;
    hosted.instance->columns->primary.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"screw"));
    report.DeleteRow(2);
    // Row 2 is deleted twice, which takes the ids 2 and 3, as the later row moves up.
    report.DeleteRow(2);
    ASSERT_TRUE(rfGetFullState(*hosted.instance));
    report.MoveRows(1, 1, 1, *hosted.instance, 1, 0);
    // The row with id 2 is back at the front. It was not changed, and nobody has deleted it in the
    // meantime, so there is nothing to save.
    EXPECT_EQ(hosted.instance->columns->primary.row(0).status(), RFRowStatus::notModified);
    report.DeleteRow(2);
    save(*hosted.instance);
    int count = 0;
    // The last deletion took the row with the changed name, and everything was saved after that.
    // Nothing may be left that a blob would have to tell.
    EXPECT_TRUE(report.GetChangeBlob(count).empty());
}

// A full state may be a backup, and a copy repeats with each blob what it saved long ago.
TEST_F(ReportFile, ChangesInAFullStateAreNotTakenForSaved) {
    HostedReport client(kThreeGoods), server(kThreeGoods);
    RFRowframe& report = *client.instance->report;
    // The count that GetChangeBlob gives back is not needed here.
    const auto blobOf = [](HostedReport& from) {
        int count = 0;
        return from.instance->report->GetChangeBlob(count);
    };
    RFDataBuffer& rows = client.instance->columns->primary;
    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"screw"));
    ASSERT_EQ(server.instance->report->SetChangeBlob(blobOf(client)), 0);
    server.instance->columns->primary.row(0).flags.set(RFRowFlag::written);
    server.instance->report->ResetUpdate();
    // The answer is kept, as it is applied again later, when it is out of date.
    const auto answer = blobOf(server);
    ASSERT_EQ(report.SetChangeBlob(answer), 0);
    EXPECT_EQ(rows.row(0).status(), RFRowStatus::notModified);

    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"bolt"));
    report.DeleteRow(2);
    ASSERT_TRUE(rfGetFullState(*client.instance));
    // The old answer says that row 0 was saved, which was true of screw. The name is bolt now and
    // was only in a backup, so both the change and the deletion have to stay.
    ASSERT_EQ(report.SetChangeBlob(answer), 0);
    EXPECT_EQ(rows.row(0).status(), RFRowStatus::dataModified);
    EXPECT_EQ(report.DeletedCount(), 1);

    const int added = report.InsertRow(0) - 1;
    rows.SetItemKeepOriginal(added, 1, RFValueView::ofLong(4));
    ASSERT_EQ(server.instance->report->SetChangeBlob(blobOf(client)), 0);
    server.instance->columns->primary.row(3).flags.set(RFRowFlag::written);
    rows.SetItemKeepOriginal(added, 2, RFValueView::ofText(u"filled in later"));
    ASSERT_TRUE(rfGetFullState(*client.instance));
    ASSERT_EQ(report.SetChangeBlob(blobOf(server)), 0);
    // The new row was saved, so it is no longer new. The name came after its blob, so it is left
    // as changed and needs an update rather than another insert.
    EXPECT_EQ(rows.row(added).status(), RFRowStatus::dataModified);

    // A report made from the server's state takes over what the server had settled. Its own edit
    // came later, and an old answer must not settle that either.
    const auto joined = rfLoadFullState(rfExtensions(), nullptr, *rfGetFullState(*server.instance), nullptr).instance;
    joined->columns->primary.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"rivet"));
    ASSERT_TRUE(rfGetFullState(*joined));
    ASSERT_EQ(joined->report->SetChangeBlob(answer), 0);
    EXPECT_EQ(joined->columns->primary.row(0).status(), RFRowStatus::dataModified);
}

TEST_F(ReportFile, FullStateTellsHowItFits) {
    HostedReport goods(kGoods), other(kEverything);
    const std::string block = *rfGetFullState(*goods.instance);
    goods.instance->view.scrollY = 40;
    // The state was taken before the view was scrolled, so the 40 can only come from the present
    // instance that is passed in.
    EXPECT_EQ(rfLoadFullState(rfExtensions(), goods.instance, block, nullptr).instance->view.scrollY, 40);
    EXPECT_EQ(rfLoadFullState(rfExtensions(), other.instance, block, nullptr).result, RFRestoredAs::otherLayout);
    // Without its first byte the block is no full state any more, although a fitting instance is
    // given.
    EXPECT_EQ(rfLoadFullState(rfExtensions(), goods.instance, block.substr(1), nullptr).result, RFRestoredAs::failure);
}

constexpr char16_t kTwoColumns[] =
    uR"(release 25; table(column=(type=char(5) name=a dbname="a") column=(type=decimal(2) name=b dbname="b")))";

// One row of kTwoColumns.
std::string dataStream(std::string_view version, size_t nameSize, std::string_view text, std::string_view decimal,
                       bool isSwapped = false) {
    Bytes bytes{"DAT", isSwapped};
    // Only the count in the head follows the given byte order, as swapping ends with this line.
    // The caller has to swap the content of an item itself.
    bytes.raw(version).add(uint8_t(isSwapped)).add(uint8_t(0)).add(3).isSwapped = false;
    const auto name = [&](const char* letter) { return nameSize > 0 ? letter : ""; };
    bytes.raw("", nameSize).add(34).add(uint8_t(17)).add(uint8_t(0));
    bytes.raw(name("a"), nameSize).add(6).add(uint8_t(1)).add(uint8_t(0));
    bytes.raw(name("b"), nameSize).add(16).add(uint8_t(10)).add(uint8_t(2));
    // One row: the -1 stands in place of a size for column 0, which has no value.
    return bytes.add(1).add(-1).counted(text).counted(decimal).all;
}

TEST_F(ReportFile, DataStreamsOfEveryAgeAreRead) {
    const std::string wide = ended(u"café"), narrow("caf\xE9", 5);
    const RFDecimal value = RFDecimal::fromText("-0.05");
    const std::string decimal(std::begin(value.bytes), std::end(value.bytes));
    // The older form of a decimal is a whole number of 8 bytes and a scale of 2 bytes, here -5 and
    // 2 for -0.05.
    const std::string old = Bytes().add(int64_t(-5)).add(int16_t(2)).all;
    const std::string today = dataStream("110", 524, wide, decimal);
    for (const std::string& stream :
         {today, dataStream("105", 524, wide, decimal), dataStream("104", 524, wide, old),
          dataStream("000", 82, wide, old), dataStream("071", 262, narrow, old), dataStream("075", 41, narrow, old),
          dataStream("081", 262, narrow, Bytes{{}, true}.add(int64_t(-5)).add(int16_t(2)).all, true)}) {
        const auto instance = compiled(kTwoColumns);
        EXPECT_TRUE(rfKVRReadRows(*instance, stream, {})) << stream.substr(0, 6);
        EXPECT_EQ(rowsOf(*instance), "café,-0.05, |||");
        // Whatever the age of the stream, writing the rows again gives today's form.
        EXPECT_TRUE(rfKVRWriteDataStream(*instance, {}) == today);
    }

    const auto instance = compiled(kTwoColumns);
    // In turn: a text without its closing zero, a text of an odd size, an older decimal in a
    // stream of today, bytes that are no decimal, a count of 4 columns, another type for column 1,
    // and an end that lacks one byte. The type stands at 12 + 530 + 524 = 1066, after the head,
    // column 0 and the name.
    for (const std::string& damaged :
         {dataStream("110", 524, wide.substr(0, 8), decimal), dataStream("110", 524, wide.substr(1), decimal),
          dataStream("110", 524, wide, old), dataStream("110", 524, wide, std::string(16, '\x7D')),
          Bytes{today}.put(8, 4).all, Bytes{today}.put(12 + 530 + 524, 7).all, today.substr(0, today.size() - 1)})
        EXPECT_FALSE(rfKVRReadRows(*instance, damaged, {}));
    EXPECT_EQ(rowsOf(*instance), "|||");
    // The number of rows stands at 12 + 3 * 530 = 1602. The stream ends after the first row, so
    // reading fails, but the row that was read stays.
    EXPECT_FALSE(rfKVRReadRows(*instance, Bytes{today}.put(12 + 3 * 530, INT32_MAX).all, {}));
    EXPECT_EQ(rowsOf(*instance), "café,-0.05, |||");
}

TEST_F(ReportFile, WithAnOldImageIsCompiledFromItsText) {
    const std::u16string definition = std::u16string(kTwoColumns) + u"rowframe(print.documentname=\"é\")";
    // Keeps one byte per character. That suffices here, as the é is below 256, and gives the text
    // in the narrow form that goes with the older version.
    std::string narrow(definition.begin(), definition.end());
    for (const auto& [version, source] :
         {std::pair("ZRF2400", std::string(ShrBytesOf(definition))), {"ZRF0900", narrow}}) {
        ShrStorage storage;
        // The image has nothing but a version and zero bytes, so the report can only come from the
        // text beside it.
        storage.createStream(u"object", Bytes{version}.raw("", 5).all);
        storage.createStream(u"source", source);
        const auto instance = rfKVRLoadReport(rfExtensions(), storage, nullptr);
        ASSERT_TRUE(instance) << version;
        EXPECT_EQ(instance->report->settings.print.documentName, u"é");
    }
}

// Stands for the rooms that have children: every report of goods names two.
TEST_F(ReportFile, TakesAlongWhatOtherRoomsBring) {
    // The functions below are used without captures, so they find the names and the child through
    // statics.
    static std::u16string names[2];
    static std::unique_ptr<RFInstance> child;
    const RFStoredPart parts[] = {{
        .forEachChild =
            [](RFInstance& instance, const RFStoredPart::ChildVisitor& visit) {
                for (const std::u16string& name : names)
                    if (&instance != child.get())
                        visit(name, *child);
            },
        .saveRows =
            [](const RFStoredRows& rows) {
                return !rows.nested->createStream(u"child", *rfKVRWriteDataStream(*child, {})).bytes.empty();
            },
        .loadRows =
            [](const RFStoredRows& rows) {
                return rfKVRReadRows(*child, rows.nested->findStream(u"child")->bytes, {});
            },
    }};
    RFExtensions extensions = rfExtensions();
    extensions.storedParts = parts;
    std::u16string error;
    const auto parent = rfCompile(extensions, kGoods, error);
    child = compiled(std::u16string(kTwoColumns) + u"data(\"x\", 1)");
    // Both names are the same, so the child is stored once, with one source and one object.
    names[0] = names[1] = std::u16string(50, u'k');
    ShrStorage storage;
    ASSERT_TRUE(rfKVRSaveReportToStorage(storage, *parent, false));
    EXPECT_EQ(namesIn(*storage.findStorage(u"rfstg")), "source_1 object_1 rflookup ");

    const auto again = rfKVRLoadReport(extensions, storage, nullptr);
    EXPECT_FALSE(rfLoadRF(again.get(), u"other"));
    EXPECT_TRUE(rfLoadNamedReport(*again, names[0]));
    EXPECT_TRUE(rfKVRLoadData(storage, *again, false));
    // The child was saved with its own row and is still the same report, so loading adds that row
    // a second time.
    EXPECT_EQ(rowsOf(*child), "x,1, x,1, |||");

    // The names now differ in the last of 50 characters only, and saving such a pair has to fail.
    names[1].back() = u'x';
    EXPECT_FALSE(rfKVRSaveReportToStorage(storage, *parent, false));
    // Frees the child now rather than when the statics are destroyed at the end of the program.
    child.reset();
}

TEST_F(ReportFile, BringsItsDropDownListsAndTheirRows) {
    const std::string kinds = "release 25; rowframe() table(column=(type=long name=code dbname=\"code\")"
                              "column=(type=char(9) name=word dbname=\"word\")) data(1, \"one\", 2, \"two\")";
    cvReplaceFile(path("kinds.srf"), std::as_bytes(std::span(kinds)));
    HostedReport saved(kThreeGoods + uR"(column(band=detail id=1 name=id x="0" y="0" width="9" height="9"
                                         ddrf.name=kinds ddrf.datacolumn=code ddrf.displaycolumn=word))");
    saved.instance->libraries = {path("")};
    ASSERT_TRUE(rfKVRSaveReportFile(path("a.kvr"), *saved.instance));
    // With the source gone, the list can only come from the report file.
    std::filesystem::remove(folder / "kinds.srf");
    EXPECT_EQ(namesIn(*ShrOpenStorage(path("a.kvr"))->findStorage(u"neststg")), "dataddrf_0_1_0 ");

    const std::unique_ptr<RFInstance> again(rfLoadFile(path("a.kvr").c_str(), nullptr));
    again->report->InitRuntime();
    // Loading twice must replace the rows of the list: two entries are expected at the end, not
    // four.
    for (int round = 0; round < 2; ++round)
        EXPECT_EQ(rfLoadDataProg(path("a.kvr").c_str(), again.get()), 0);
    EXPECT_EQ(rfInstanceDescribe(*again, u"evaluate('lookupdisplay(id)', 2)"), u"two");
    EXPECT_EQ(RFDropDownReport::of(*again, *again->columns->columns[1].object)->entries().size(), 2u);
}

// A destroyed column is no longer among the stored ones, and a filter hides rows of a running report.
TEST_F(ReportFile, RowsOfADefinitionAreStoredWithIt) {
    const std::string list = "release 25; table(column=(type=long name=gone dbname=\"g\") column=(type=long name=code "
                             "dbname=\"c\") column=(type=char(9) name=word dbname=\"w\")) "
                             "data(7, 1, \"one\", 8, 2, null, 9, 3, \"three\")";
    cvReplaceFile(path("list.srf"), std::as_bytes(std::span(list)));
    HostedReport host(kThreeGoods + uR"(column(band=detail id=1 name=id x="0" y="0" width="9" height="9"
                                        ddrf.name=list ddrf.datacolumn=code ddrf.displaycolumn=word)
                                        report(band=detail dataobject="list" x="0" y="9" width="9" height="9"))");
    host.instance->libraries = {path("")};
    // Writes the entry into the library and loads it from there, so the result shows what was
    // stored with the definition.
    const auto libraryCopyOf = [&](RFInstance& instance) {
        EXPECT_EQ(rfSaveRfoFile(&instance, path("a.cvl").c_str(), u"entry", 1), 1);
        return rfLibraryLoadReport(rfExtensions(), std::vector{path("a.cvl")}, u"entry", nullptr);
    };
    HostedReport running(ShrFromUtf8(list));
    rfInstanceModify(*running.instance, u"destroy column gone");
    running.instance->report->SetFilter(u"code > 1");
    running.instance->report->ApplyFilter();
    // The destroyed column still has its place and is null. The row with code 1, which the filter
    // hides, follows the shown rows and is an ordinary row after loading.
    EXPECT_EQ(rowsOf(*libraryCopyOf(*running.instance)), "-,2,-, -,3,three, -,1,one, |||");
    running.instance->report->resetRows();
    running.instance->report->InsertRow(0);
    // The rows of the definition were cleared and another one was inserted, which does not belong
    // to the definition and is not stored.
    EXPECT_EQ(rowsOf(*libraryCopyOf(*running.instance)), "|||") << "these came otherwise";

    ShrStorage storage;
    ASSERT_TRUE(rfKVRSaveReportToStorage(storage, *host.instance, false));
    const auto again = rfKVRLoadReport(rfExtensions(), storage, nullptr);
    // The list is stored with the report that names it and brings its three rows with all columns.
    EXPECT_EQ(rowsOf(*rfLoadNamedReport(*again, u"list")), "7,1,one, 8,2,-, 9,3,three, |||");
}

using Library = InFolder;

TEST_F(Library, TheFirstThatHoldsANameWins) {
    // Gives the number of columns, without column 0, as a sign of which report was found: 5 for
    // goods, 2 for kTwoColumns, 6 for kEverything and 0 for none.
    const auto columnsOf = [&](std::vector<std::u16string> libraries, const char16_t* entry) {
        const auto instance = rfLibraryLoadReport(rfExtensions(), libraries, entry, nullptr);
        return instance ? instance->columns->count() - 1 : 0;
    };
    const auto goods = compiled(kGoods), two = compiled(kTwoColumns);
    const std::u16string library = path("a.cvl"), here = path("");
    // The library does not exist yet and this call does not make one; the next one does. After
    // that the same call succeeds.
    EXPECT_EQ(rfSaveLibrary(goods.get(), library.c_str(), u"goods"), 0);
    EXPECT_EQ(rfSaveRfoFile(two.get(), library.c_str(), u"Goods", 1), 1);
    EXPECT_EQ(rfSaveLibrary(two.get(), library.c_str(), u"two.rfo"), 1);
    EXPECT_EQ(columnsOf({library}, u"goods"), 2);
    EXPECT_EQ(rfSaveLibrary(goods.get(), library.c_str(), u"GOODS"), 1);
    // Names are compared without regard to case, so GOODS has replaced the entry. It keeps its
    // spelling and now stands behind the other one.
    EXPECT_EQ(namesIn(*ShrOpenStorage(library)), "two.rfo Goods.rfo times/ ");

    // Two bytes that mark UTF-16 and a heading line precede the definition; both have to be passed
    // over.
    const std::string source = "\xFF\xFE" + std::string(ShrBytesOf(u"$Heading\r\n" + std::u16string(kEverything)));
    cvReplaceFile(path("Goods.srf"), std::as_bytes(std::span(source)));
    // A library that does not exist is passed over, and then the order decides: 5 columns come
    // from the library and 6 from the source in the folder.
    EXPECT_EQ(columnsOf({path("none.cvl"), library, here}, u"goods"), 5);
    EXPECT_EQ(columnsOf({here, library}, u"goods"), 6);
    // The project file does not exist, yet the source beside it is found before the entry of the
    // library.
    EXPECT_EQ(columnsOf({path("project.cvlx"), library}, u"GOODS.rfo"), 6);
    EXPECT_EQ(columnsOf({here, library}, u"two"), 2);
    std::filesystem::create_directory(folder / "inner");
    // A name that leads out of the folder finds nothing, although a source lies there.
    EXPECT_EQ(columnsOf({path("inner")}, u"/../Goods"), 0);
}

TEST_F(Library, ASourceIsWhateverCompiles) {
    const std::string table = "table(column=(type=long name=id dbname=\"id\"))";
    // The forms differ in case, in having a release at all and in a heading before it. Each is
    // found as a source by its name alone.
    for (const std::string& source :
         {"release 25; " + table, "RELEASE 25; ROWFRAME(units=1) " + table, "Rowframe(units=1) " + table,
          "$Heading\r\nRelease 25;\r\n" + table + " data(1)"}) {
        cvReplaceFile(path("one.srf"), std::as_bytes(std::span(source)));
        EXPECT_TRUE(rfLibraryLoadReport(rfExtensions(), std::vector{path("")}, u"one", nullptr)) << source;
    }
}

TEST_F(Library, AnEntryFileIsAChainOfBlocks) {
    const auto goods = compiled(kGoods);
    // The folder new does not exist before and has to be made by the save.
    ASSERT_EQ(rfSaveRfoFile(goods.get(), path("new/goods.rfo").c_str(), u"goods", 0), 1);
    const std::string file = *cvReadFile(path("new/goods.rfo"));
    std::string content;
    uint32_t next = 0;
    do {
        // A block has 512 bytes: a mark of 4, the offset of the next block in 4, the size of its
        // content in 2, and up to 502 bytes of content. An offset of 0 ends the chain.
        ShrByteReader block(std::string_view(file).substr(next, 512));
        EXPECT_EQ(block.take(4), "DAT*");
        next = block.read<uint32_t>();
        content += block.take(block.read<uint16_t>());
    } while (next != 0);
    // Adding 501 rounds up to whole blocks, so 503 bytes of content would need 2 blocks or 1,024
    // bytes. The last one is filled up to its full size.
    EXPECT_EQ(file.size(), (content.size() + 501) / 502 * 512);
    // An entry file holds the image in the form of version 2200, not in that which is written by
    // default.
    EXPECT_TRUE(content == rfImageSaveReport(*goods, 2200));
    EXPECT_EQ(content.substr(0, 7), "ZRF2200");
}

} // namespace
