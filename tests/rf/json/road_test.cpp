// JSON together with the rest: databases, drop-downs, groups, windows, events, and the neighbouring interfaces.
#include "include/rowframe/interfaces.h"
#include "include/rowframe/storage.h"
#include "rf/api/entry.h"
#include "rf/engine/rows/store/items.h"
#include "rf/storage/report_file.h"
#include "tests/rf/json/json_report.h"
#include "tests/support/test_database.h"

#include <fstream>
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

// The same columns in the same order as table t below, because "select *" fills them by position.
constexpr char kColumns[] = "id long, name char(20), price decimal(2), day date";

// Two reports share one transaction over a small table, so changes can be made in the source,
// carried to the copy as JSON and saved from there. Rows 2 to 4 have nulls, so that these travel
// too.
class JsonRoad : public testing::Test {
protected:
    JsonRoad() {
        // The table is created before the connection is made and handed to both reports.
        database.run(u"create table t (id integer primary key, name varchar(20), price decimal(9,2), day date);"
                     "insert into t values (1, 'one', 1.25, '2024-01-01'), (2, null, 2.5, null), (3, 'three', 3, null),"
                     "(4, 'four', 4, null)");
        transaction = database.connect();
        rfSetTrans(source.window, transaction.get());
        rfSetTrans(copy.window, transaction.get());
    }
    // Commits first, so that the query, which goes through the database object, finds what the
    // reports have updated. Rows come back as "id|name" lines.
    std::string stored() {
        ShrDbCommit(*transaction);
        return database.query(u"select id, name from t order by 1");
    }

    // Members are destroyed from the last to the first: the reports go before the transaction they
    // use, and that before the database.
    TestDatabase database{TestDatabaseKind::sqlite};
    std::unique_ptr<CVTransaction> transaction;
    JsonReport source{kColumns}, copy{kColumns};
};

TEST_F(JsonRoad, ChangesAreSavedFromACopy) {
    ASSERT_EQ(rfRetrieve(source.window, nullptr, 0), 4);
    const int32_t five = 5, nine = 9;
    // The quotation marks belong to the value: the export has to escape them and the import has to
    // bring them back.
    rfSetItemString(source.window, 2, 2, u"\"zwei\"");
    // Changes the key itself, so the update must still find the row under its old key 1.
    rfSetItemLong(source.window, 1, 1, &nine);
    // A row that is changed and then deleted must end as a deletion, without its new name being
    // stored.
    rfSetItemString(source.window, 3, 2, u"changed, then gone");
    rfDeleteRow(source.window, 3);
    rfSetItemLong(source.window, rfInsertRow(source.window, 0), 1, &five);

    ASSERT_EQ(copy.byPosition(source.exported(&IRowframeExSlots::ExportJson14, 1, 1)), 4) << copy.errors;
    ASSERT_EQ(rfUpdate(copy.window), 0) << copy.message();
    // Row 1 has become 9, 2 has its quoted name, 3 is gone, 4 is untouched, and 5 is new with a
    // null name.
    EXPECT_EQ(stored(), "2|\"zwei\"\n4|four\n5|null\n9|one\n");

    // Row status 4 brings a row that is to be deleted. The id is all it carries, and after the
    // update 5 is missing from the table.
    ASSERT_EQ(copy.byName(modelStore(R"("rows":[{"row-status":4,"columns":{"id":[5]}}])")), 1);
    ASSERT_EQ(rfUpdate(copy.window), 0) << copy.message();
    EXPECT_EQ(stored(), "2|\"zwei\"\n4|four\n9|one\n");
}

// All changes come with who they are, so they may come again, and whoever has saved them can answer.
TEST_F(JsonRoad, ChangesAreSavedOnceWithTheirPicturesAndAnswered) {
    database.run(u"create table jobs (no integer primary key autoincrement, title text, body blob)");
    // Written by hand because definitionOf knows no identity columns. The key comes from the
    // database, and the body is left out of the select: it is reached through the tableblob object
    // with id 3.
    const std::u16string definition =
        u"release 25; detail(height=20) table(column=(type=long name=no dbname=\"no\" key=yes identity=yes) "
        u"column=(type=char(9) name=title dbname=\"title\" update=yes) column=(type=blob name=body dbname=\"body\") "
        u"retrieve=\"select no, title from jobs order by no\" update=\"jobs\" updatewhere=1) tableblob(band=detail "
        u"id=3 "
        u"table=\"jobs\" keyclause=\"no = :no\" filetype=\"img\" x=\"0\" y=\"0\" width=\"9\" height=\"9\")";
    JsonReport laptop(definition), office(definition);
    rfSetTrans(office.window, transaction.get());
    const int row = rfInsertRow(laptop.window, 0);
    rfSetItemString(laptop.window, row, 2, u"roof");
    // The functions count rows from 1 and the store counts them from 0, hence row - 1; the column
    // number still counts from 1.
    laptop.instance->columns->primary.changeBlob(row - 1, 3, "picture");
    const std::string changes = laptop.exported(&IRowframeExSlots::ExportJson14, 1, 1);
    // Importing its own changes must not add a second row, which the check of the laptop's rows
    // further down confirms.
    EXPECT_EQ(laptop.byPosition(changes), 1) << "it has them already";
    // The same changes arrive twice in a report that has retrieved nothing and once more after a
    // retrieve. The job must not be stored again, so the table still holds one row at the end.
    for (const bool hasRetrieved : {false, false, true}) {
        if (hasRetrieved) {
            EXPECT_EQ(rfRetrieve(office.window, nullptr, 0), 1);
        }
        EXPECT_EQ(office.byPosition(changes), 1) << office.errors;
        EXPECT_EQ(rfUpdate(office.window), 0) << office.message();
    }
    // The answer gives the laptop the key that the database chose. Its new row becomes row 1 with
    // nothing left to save, instead of a second row beside the first.
    EXPECT_EQ(laptop.byName(office.exported(&IRowframeExSlots::ExportJson14, 1, 1)), 1) << laptop.errors;
    EXPECT_EQ(laptop.rows(), "1");
    EXPECT_EQ(rfTableModifiedCount(*laptop.instance->columns), 0);
    ShrDbCommit(*transaction);
    EXPECT_EQ(database.query(u"select no, title, cast(body as text) from jobs"), "1|roof|picture\n");

    // This report has no column for the picture. The import still takes the row, but the error
    // text must say what could not be kept.
    JsonReport other("no long, title char(9)");
    EXPECT_EQ(other.byName(changes), 1);
    EXPECT_THAT(other.errors, HasSubstr("Row 1 brings a new \"body\""));
}

// A new key means a new row in the database. What the copy never had goes along, or the update is refused.
TEST_F(JsonRoad, ACopyLosesNothingThatItDoesNotHave) {
    // The first pass has a body column without an object, the second has a tableblob object that
    // can fetch the body.
    for (const std::u16string_view blob :
         {u"", u"tableblob(band=detail id=4 table=\"docs\" keyclause=\"id = :id\" filetype=\"img\" x=\"0\" y=\"0\" "
               u"width=\"9\" height=\"9\")"}) {
        // The table is made anew for both passes, since the second changes the key. The name is
        // longer than the char(4) of the report, and the blob holds the letters abc.
        database.run(u"drop table if exists docs; create table docs (id integer primary key, name text, weight real, "
                     u"body blob); insert into docs values (1, 'a long name', 0.1, x'616263')");
        std::u16string definition = definitionOf("id long, name char(4), weight number, body blob");
        // The text looked for must be there: otherwise find gives npos and replace throws.
        const auto replace = [&](std::u16string_view from, std::u16string_view to) {
            definition.replace(definition.find(from), from.size(), to);
        };
        replace(u"select * from t", u"select id, name, weight from docs");
        replace(u"update=\"t\" updatewhere=1", u"update=\"docs\" updatewhere=0");
        // Column 4 is the last, so this cuts off its generated object and nothing else. In the
        // second pass the tableblob takes its place under the same id.
        definition.resize(definition.find(u"column(band=detail id=4"));
        JsonReport from(definition + std::u16string(blob)), to(definition + std::u16string(blob));
        for (JsonReport* report : {&from, &to})
            rfSetTrans(report->window, transaction.get());
        ASSERT_EQ(rfRetrieve(from.window, nullptr, 0), 1);
        const int32_t nine = 9;
        rfSetItemLong(from.window, 1, 1, &nine);
        ASSERT_EQ(to.byPosition(from.whole()), 1) << to.errors;
        // The receiving report has retrieved nothing itself. Without the blob object it cannot
        // carry the body over to key 9, so the update fails and the old row stays whole. With it,
        // the body and the full name arrive under the new key.
        EXPECT_EQ(rfUpdate(to.window), blob.empty() ? -1 : 0) << to.message();
        ShrDbCommit(*transaction);
        EXPECT_EQ(database.query(u"select id, name, weight, cast(body as text) from docs"),
                  blob.empty() ? "1|a long name|0.1|abc\n" : "9|a long name|0.1|abc\n");
    }
}

TEST_F(JsonRoad, ImportsInsideTheEventsOfARetrieveAndAnUpdate) {
    std::map<int, int> results;
    // Runs inside the events of the copy, so the imports happen while a retrieve or an update is
    // still at work. The results are kept by event and compared at the end.
    copy.during = [&](int event, const int64_t*) {
        // The entry is set to 0 before the import starts: should the import raise this event
        // again, the test for contains already stops a second one.
        if (event == RF_RETRIEVE_ROW && !results.contains(event))
            results[event] = 0, results[event] = copy.byPosition("[[7]]");
        // A preview that comes before the first row has been taken is passed over, so the
        // statement of the retrieve itself does not count.
        if (event == RF_SQL_PREVIEW && !results.empty())
            results[event] = copy.byPosition("[[8]]");
    };
    copy.send(RFM_RETRIEVE, 1);
    // The import ran in the event of the first row, and its 7 stands right behind that row while
    // the retrieve goes on.
    EXPECT_EQ(copy.rows(), "1 7 2 3 4");
    ASSERT_EQ(rfUpdate(copy.window), 0);
    // During the update the import is refused. The update still finishes and stores 7, and there
    // is no 8.
    EXPECT_EQ(results, (std::map<int, int>{{RF_RETRIEVE_ROW, 1}, {RF_SQL_PREVIEW, RF_FAILED}}));
    EXPECT_THAT(stored(), testing::EndsWith("4|four\n7|null\n"));
}

TEST_F(JsonRoad, TheBaseInterface) {
    auto* base = static_cast<IBaseRowframe*>(CreateRowframeInterface(copy.instance, RF_BASE_INTERFACE));
    const IBaseRowframeSlots& slots = *base->slots;
    EXPECT_EQ(slots.Retrieve(base, 0, nullptr), 4);
    EXPECT_EQ(slots.InsertRow(base, copy.instance, 2), 2);
    // The row goes into the filtered buffer and counts from 1 there, independent of the rows in
    // the primary buffer.
    EXPECT_EQ(slots.InsertRowInBuffer(base, source.instance, 0, RF_FILTERED), 1);
    EXPECT_EQ(slots.GetChild(base, u"name", nullptr), nullptr);
    rfDeleteRow(copy.window, 1);
    // Forgets the deletion of row 1, so the database keeps it. After that the rows are the
    // inserted one, 2, 3 and 4, and deleting row 2 removes id 2, the one change that the update
    // sends.
    slots.ResetUpdate(base);
    rfDeleteRow(copy.window, 2);
    EXPECT_EQ(slots.Update(base, 0, 0), 1);
    EXPECT_EQ(stored(), "1|one\n3|three\n4|four\n");
    // The interface outlives its report: it answers with a failure from here on and still has to
    // be deleted by its owner.
    rfFree(copy.instance);
    EXPECT_EQ(slots.Update(base, 0, 0), RF_FAILED);
    slots.DeleteThis(base);
}

TEST_F(JsonRoad, NothingPretendsToHaveReachedARestService) {
    ASSERT_EQ(rfRetrieve(copy.window, nullptr, 0), 4);
    auto* rest = static_cast<IRestRowframe*>(CreateRowframeInterface(copy.instance, RF_REST_INTERFACE));
    const IRestRowframeSlots& slots = *rest->slots;
    // A failed call leaves its reason where rfGetFailure finds it, so the text is read before the
    // next call.
    EXPECT_EQ(slots.RetrieveGuarded(rest, nullptr, 0), RF_FAILED);
    EXPECT_EQ(ShrToUtf8(rfGetFailure()), "This build has no REST client.");
    EXPECT_EQ(slots.CommandOperation1(rest, nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(slots.GetDataCommand(rest, 3, nullptr, nullptr), nullptr);
    // The commands for update and retrieve are one cached object, while kind 3 has none.
    // CreateDataCommand below makes a separate one, which the caller must delete.
    IDataCommand* cached = slots.GetDataCommand(rest, RF_REST_UPDATE, nullptr, nullptr);
    EXPECT_EQ(slots.GetDataCommand(rest, RF_REST_RETRIEVE, nullptr, nullptr), cached);
    EXPECT_EQ(slots.CommandOperation3(rest, nullptr, nullptr, nullptr), RF_FAILED);
    IDataCommand* own = slots.CreateDataCommand(rest, RF_REST_RETRIEVE_OR_UPDATE);
    EXPECT_NE(own, cached);
    own->slots->DeleteThis(own);
    // This slot's failure is seen through the database error event, and the rows retrieved before
    // must survive it.
    slots.RetrieveWithModel(rest, copy.instance, nullptr, 0, nullptr);
    EXPECT_EQ(copy.heard.back(), RF_DB_ERROR);
    EXPECT_EQ(copy.rows(), "1 2 3 4");
    slots.DeleteThis(rest);
    // The cached command still answers after the interface that gave it is gone.
    EXPECT_EQ(cached->slots->GetResultCode(cached), RF_FAILED);

    // Both calls return the same object, so a setting made in one test reaches the next unless it
    // is put back.
    ISettings* settings = CreateDotNetDataStoreSettings();
    EXPECT_EQ(CreateDotNetDataStoreSettings(), settings);
    EXPECT_EQ(settings->slots->GetRequestValue(settings), 3'600'000);
    settings->slots->SetFirstText(settings, u"a");
    settings->slots->SetSecondText(settings, nullptr);
    EXPECT_EQ(ShrToUtf8(settings->slots->GetFirstText(settings)) + ShrToUtf8(settings->slots->GetSecondText(settings)),
              "a");
    rfDeleteRow(copy.window, 1);
    // With the switch on, the update fails and row 1 stays in the table. With it off again, the
    // same deletion is still pending and goes through.
    settings->slots->SetSwitch(settings, 1);
    EXPECT_EQ(rfUpdate(copy.window), RF_FAILED);
    settings->slots->SetSwitch(settings, 0);
    EXPECT_THAT(stored(), testing::StartsWith("1|one"));
    EXPECT_EQ(rfUpdate(copy.window), 0);
}

TEST(JsonWithOthers, DropDownRowsTravelAndTheEntryGivesTheName) {
    // The process number keeps test runs at the same time out of each other's folder.
    const std::filesystem::path folder = testing::TempDir() + "json-library-" + std::to_string(getpid());
    std::filesystem::create_directories(folder);
    const std::string list = "|ddrf.name=towns ddrf.displaycolumn=town ddrf.datacolumn=id";
    // The stream is a temporary and closes at the end of the statement, so the file is complete
    // before it is loaded.
    std::ofstream(folder / "towns.srf") << ShrToUtf8(definitionOf("id long, town char(9)"));
    // Both columns use the same drop-down: they store the id and show the town.
    const std::u16string people = definitionOf("home long" + list + ", work long" + list), library = folder.u16string();
    std::ofstream(folder / "people.srf") << ShrToUtf8(people);
    const char16_t* libraries[] = {library.c_str()};
    JsonReport report(people);
    rfSetLibrary(report.instance, libraries, 1);

    // The drop-down rows belong to "HOME", which finds the column home despite its capitals. The
    // result counts the primary row alone; the bad id and the unknown column "nobody" are reported
    // as errors.
    EXPECT_EQ(report.byName(dataObject(R"("primary-rows":[{"row-status":0,"columns":{"home":[2]}}],)"
                                       R"("rfchilds":{"HOME":[{"town":"Oslo","id":2},{"id":"x"}],"nobody":[]})")),
              1);
    EXPECT_EQ(report.errors, "Total errors: 2\r\nRow 2, node \"id\"  in the JSON object has a different data type from "
                             "column 1 of the RowframeChild at column \"HOME\"\r\n"
                             "Cannot get column \"nobody\" in the RowframeChild object.");
    EXPECT_EQ(report.describe(u"evaluate('lookupdisplay(home)', 1)"), "Oslo");
    // The row with the bad id has not been kept. Columns leave in the order of their definition,
    // though "town" came first in the import.
    EXPECT_THAT(report.body(), testing::EndsWith(R"(,"rfchilds":{"home":[{"id":2,"town":"Oslo"}],"work":[]})"));
    EXPECT_EQ(report.exported(&IRowframeExSlots::ExportJson13, 1, 0, 0, 1),
              R"([{"home":2,"work":null},{"id":2,"town":"Oslo"}])");

    RFInstance* loaded = rfLoadLibrary(libraries, 1, u"people", nullptr);
    auto* json = static_cast<IRowframeEx*>(CreateRowframeInterface(loaded, RF_EXTENDED_INTERFACE));
    EXPECT_EQ(json->slots->ImportJson14(json, ShrFromUtf8(report.whole()).c_str()), 1);
    // The body equals that of the report built from text; what the library adds is the name of the
    // entry.
    EXPECT_THAT(ShrToUtf8(json->slots->ExportJson12(json, 1, 1, 1, 1, 1)),
                testing::AllOf(HasSubstr(R"({"name":"people","meta)"), HasSubstr(report.body())));
    json->slots->DeleteThis(json);

    // Saved as a file and loaded without the library, the report must still export its name.
    const std::u16string file = (folder / "people.kvr").u16string();
    ASSERT_TRUE(rfKVRSaveReportFile(file, *loaded));
    rfFree(loaded);
    loaded = rfLoadFile(file.c_str(), nullptr);
    json = static_cast<IRowframeEx*>(CreateRowframeInterface(loaded, RF_EXTENDED_INTERFACE));
    EXPECT_THAT(ShrToUtf8(json->slots->ExportJson12(json, 1, 1, 1, 0, 1)), HasSubstr(R"({"name":"people","meta)"));
    json->slots->DeleteThis(json);
    rfFree(loaded);
    std::filesystem::remove_all(folder);
}

TEST(JsonWithOthers, EachRowHasItsOwnNestedRows) {
    const std::filesystem::path folder = testing::TempDir() + "json-nested-" + std::to_string(getpid());
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "lines.srf") << ShrToUtf8(definitionOf("n long"));
    const std::u16string library = folder.u16string();
    const char16_t* libraries[] = {library.c_str()};
    JsonReport parent("id long",
                      R"(report(band=detail name=lines dataobject="lines" x="0" y="0" width="90" height="70"))");
    rfSetLibrary(parent.instance, libraries, 1);
    ISettings* settings = CreateDotNetDataStoreSettings();
    settings->slots->SetSwitch(settings, 1); // and there is no database
    ASSERT_EQ(parent.byPosition("[[1],[2]]"), 2);

    // Takes the nested report of one row, imports into it, reads its rows and hands it back. The
    // JSON interface is deleted first, because it works on the instance that is then released.
    const auto rowsOf = [&](int row, const char16_t* added) {
        ICV_RF_ExternalFunctions* functions = CreateExternalFunctions();
        RFInstance* child = nullptr;
        functions->slots->AcquireNestedInstance(functions, parent.instance, u"lines", row, &child, nullptr);
        auto* json = static_cast<IRowframeEx*>(CreateRowframeInterface(child, RF_EXTENDED_INTERFACE));
        EXPECT_GE(json->slots->ImportJson14(json, added), 0);
        const std::string rows = ShrToUtf8(rfHostText(json->slots->ExportJson16(json)));
        json->slots->DeleteThis(json);
        functions->slots->ReleaseNestedInstance(functions, nullptr, child, row);
        return rows;
    };
    EXPECT_EQ(rowsOf(1, u"[[10],[11]]"), R"([{"n":10},{"n":11}])");
    EXPECT_EQ(rowsOf(2, u"[[20]]"), R"([{"n":20}])");
    // Row 1 is taken again after row 2 was in use, and still has its own 10 and 11. An empty array
    // adds nothing and clears nothing.
    EXPECT_EQ(rowsOf(1, u"[]"), R"([{"n":10},{"n":11}])");
    EXPECT_THAT(parent.message(), HasSubstr("no REST client"));
    // The settings are shared, so the switch must not stay on for other tests.
    settings->slots->SetSwitch(settings, 0);
    std::filesystem::remove_all(folder);
}

TEST(JsonWithOthers, TotalsGroupsWindowAndPeersFollow) {
    JsonReport report("g long, n long", R"(group(level=1 header.height=0 trailer.height=9 by=("g")))", 0);
    const JsonReport peer("g long, n long");
    ASSERT_EQ(report.modify(u"rowframe.table.sort='g a'"), "");
    // The peer shares the rows while there are none, so what it shows below must have come through
    // the import.
    ASSERT_GE(rfShareData(peer.window, report.window), 0);
    EXPECT_EQ(peer.describe(u"evaluate('count(n)', 0)"), "0");
    // The rows arrive unsorted. Sorting by g gives 1, 2, 2, so the second group has n 1 and 100
    // with the sum 101, and all three rows together make 111.
    ASSERT_EQ(report.byPosition("[[2,1],[1,10],[2,100]]"), 3);
    EXPECT_EQ(peer.rows(), "1 2 2");
    EXPECT_EQ(report.describe(u"evaluate('sum(n for group 1)', 2)"), "101");
    EXPECT_EQ(peer.describe(u"evaluate('sum(n)', 1)"), "111");
    EXPECT_EQ(report.currentRow(), 1);
    EXPECT_EQ(report.describe(u"rowframe.firstrowonpage"), "1");
}

TEST(JsonWithOthers, AnEventMayEndTheReportOrTheInterface) {
    // An array whose second row is bad and a single object: in both, one row can be taken, and an
    // event comes while the import is at work.
    for (const char* text : {R"([{"i":1},{"i":"x"}])", R"({"i":1})"}) {
        JsonReport ended("i long"), deleted("i long"), busy("i long");
        // The report is freed in the middle of its own import, which must notice this and return.
        // The second import meets a report that is already gone.
        ended.during = [&](int, const int64_t*) { rfFree(ended.instance); };
        EXPECT_EQ(ended.byName(text), RF_JSON_NO_REPORT);
        EXPECT_EQ(ended.byName(text), RF_JSON_NO_REPORT);
        EXPECT_EQ(ended.plain(), "(null)");

        // The interface goes while its slot is still running. The import ends with its row but
        // leaves no error text, even for the array with the bad value.
        deleted.during = [&](int, const int64_t*) { deleted.slots.DeleteThis(deleted.json); };
        EXPECT_EQ(deleted.byName(text), 1);
        EXPECT_EQ(deleted.errors, "");

        busy.during = [&](int, const int64_t*) {
            // Without this limit the inner import would start another one from its own event,
            // without end. Its row stands before that of the outer import, hence "2 1".
            if (busy.heard.size() == 1)
                busy.slots.ImportJsonRows4(busy.json, uR"({"i":2})", 1);
        };
        EXPECT_EQ(busy.byName(text), 1);
        EXPECT_EQ(busy.rows(), "2 1");
    }
}

} // namespace
