// The full state, rows in memory and listings of libraries, as hosts get them through the interfaces.
#include "include/rowframe/design.h"
#include "rf/api/slots/adapters.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/storage/storage.h"
#include "tests/rf/host/hosted_report.h"
#include "tests/rf/storage/stored.h"

#include <fstream>
#include <gmock/gmock.h>

namespace {

using StorageSlots = InFolder;
using namespace RFSemanticFunctions;
using namespace RFExternalFunctions;

const std::u16string kTwoGoods = std::u16string(kGoods) + u"data(1, null, null, null, null, 2, null, null, null, null)";

TEST_F(StorageSlots, AFullStateComesBackInAWindowLikeTheOld) {
    HostedReport old(kTwoGoods, RF_VERTICAL_BAR);
    old.instance->report->DeleteRow(1);
    void *block = nullptr, *storage = nullptr;
    int32_t length = 0, result = 0;
    ASSERT_EQ(GetFullState(old.instance, &block, &length, &result), 1);
    EXPECT_EQ(result, 1);

    RFInstance* made = nullptr;
    RFWindow window = 0;
    EXPECT_EQ(RestoreFullState(nullptr, block, length - 1, &storage, &made, &result), 1);
    EXPECT_EQ(result, -1);
    EXPECT_EQ(RestoreFullStateInWindow(nullptr, old.window, block, length, 0, nullptr, nullptr, nullptr, &storage,
                                       &made, &window, &result),
              1);
    EXPECT_EQ(result, 1);
    EXPECT_EQ(rfRowCount(window, RF_PRIMARY), 1);
    EXPECT_EQ(rfRowCount(window, RF_DELETED), 1);
    EXPECT_EQ(made->view.height, old.instance->view.height);
    rfFree(made);

    for (const int32_t givesWindows : {1, 0}) {
        const int32_t before = rfSetDataStoreHWndBehavior(givesWindows);
        RestoreFullStateInWindow(old.instance, 0, block, length, 1, nullptr, nullptr, nullptr, &storage, &made, &window,
                                 &result);
        rfSetDataStoreHWndBehavior(before);
        EXPECT_EQ(window != 0, givesWindows != 0);
        EXPECT_EQ(made->report->RowCount(), 1);
        EXPECT_TRUE(made->isDataStore);
        rfFree(made);
    }
    rfStgFree(0, static_cast<char16_t*>(block));
}

TEST_F(StorageSlots, AServersReportKeepsItsTableWhateverAClientSends) {
    const std::u16string ours =
        uR"(release 25; table(column=(type=long name=id dbname="id" key=yes update=yes) column=(type=char(9) name=name
        dbname="name") retrieve="select id, name from track" update="track" updatewhere=1) data(1, "a"))";
    HostedReport server(ours);
    const std::pair<std::u16string_view, std::u16string_view> cases[] = {
        {u"\"track\"", u"\"users\""},
        {u"dbname=\"name\"", u"dbname=\"admin\""},
        {u"dbname=\"name\"", u"update=yes dbname=\"name\""},
        {u"updatewhere=1", u"updatewhere=0"},
        {u"from track", u"from users"},
        {u"", u""}};
    for (const auto& [from, to] : cases) {
        std::u16string theirs = ours;
        HostedReport client(theirs.replace(theirs.find(from), from.size(), to));
        void *block = nullptr, *storage = nullptr;
        int32_t length = 0, result = 0;
        ASSERT_EQ(GetFullState(client.instance, &block, &length, &result), 1);
        RFInstance* made = nullptr;
        EXPECT_EQ(RestoreFullState(server.instance, block, length, &storage, &made, &result), 1);
        EXPECT_EQ(result, from.empty() ? 1 : -1) << ShrToUtf8(to);
        EXPECT_EQ(made != nullptr, from.empty());
        rfFree(made);
        rfStgFree(0, static_cast<char16_t*>(block));
    }
}

// Whatever a client writes into its copy, the server goes on with its own definition and the client's rows.
TEST_F(StorageSlots, NothingOfAClientsDefinitionReachesTheServer) {
    std::ofstream(folder / "server.ini") << "[db]\npassword=sesame\n";
    const std::u16string leak = u"profilestring('" + path("server.ini") + u"', 'db', 'password', '')";
    const std::u16string place = u"band=detail x=\"0\" y=\"0\" width=\"9\" height=\"9\"";
    const auto definition = [&](std::u16string_view style, std::u16string_view more) {
        return u"release 25; rowframe() detail(height=20) table(column=(type=long name=id dbname=\"id\" key=yes "
               u"update=yes) column=(type=char(9) name=name dbname=\"name\" update=yes) column=(type=blob name=photo "
               u"dbname=\"photo\") retrieve=\"select id, name from "
               u"track\" update=\"track\" updatewhere=1) column(name=name id=2 alignment=\"0\" " +
               place + u" " + std::u16string(style) + u") " + std::u16string(more) + u" data(1, \"a\", 2, \"b\")";
    };
    HostedReport server(definition(u"edit.limit=0", u""));
    const std::pair<std::u16string, std::u16string> copies[] = {
        {u"edit.limit=0", u"compute(name=leak alignment=\"0\" expression=\"" + leak + u"\" " + place + u")"},
        {u"edit.limit=0", u"report(name=orders dataobject=\"staff\" " + place + u")"},
        {u"edit.limit=0",
         u"tableblob(name=photo id=3 filetype=\"img\" table=\"staff\" keyclause=\"login = 'a'\" " + place + u")"},
        {u"ddrf.name=staff ddrf.displaycolumn=name ddrf.datacolumn=login", u""},
        {u"visible=\"1~t" + leak + u"= 'x'\"", u""}};
    for (const auto& [style, more] : copies) {
        HostedReport client(definition(style, more));
        client.instance->columns->primary.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"edited"));
        EXPECT_EQ(client.instance->report->SetSort(leak + u" a"), 1);
        EXPECT_EQ(client.instance->report->SetFilter(leak + u" = 'x'"), 0);
        void *block = nullptr, *storage = nullptr;
        int32_t length = 0, result = 0;
        ASSERT_EQ(GetFullState(client.instance, &block, &length, &result), 1);
        RFInstance* made = nullptr;
        EXPECT_EQ(RestoreFullState(server.instance, block, length, &storage, &made, &result), 1);
        rfStgFree(0, static_cast<char16_t*>(block));
        ASSERT_EQ(result, 1) << ShrToUtf8(style + more);
        EXPECT_EQ(ShrToUtf8(rfSyntaxOf(*made->report)), ShrToUtf8(rfSyntaxOf(*server.instance->report)));
        EXPECT_EQ(made->columns->primary.item(0, 2).text, u"edited");
        EXPECT_EQ(made->columns->primary.item(0, 2, true).text, u"a");
        rfFree(made);
    }
}

TEST_F(StorageSlots, AServerTakesOverWhatUsersMayArrange) {
    const std::u16string_view grid =
        uR"(release 25; rowframe(processing=1) detail(height=20) header(height=20) table(column=(type=long name=id
        dbname="id") column=(type=char(9) name=name dbname="name") retrieve="select id, name from track")
        column(name=id id=1 band=detail alignment="0" x="0" y="0" width="50" height="9")
        column(name=name id=2 band=detail alignment="0" x="50" y="0" width="50" height="9") data(1, "a", 2, "b", 3, "c"))";
    HostedReport server(grid), client(grid);
    EXPECT_EQ(client.modify(u"name.width=80"), "");
    EXPECT_EQ(client.instance->report->SetSort(u"id d"), 1);
    EXPECT_EQ(client.instance->report->Sort(), 1);
    EXPECT_EQ(client.instance->report->SetFilter(u"id > 1"), 0);
    EXPECT_EQ(client.instance->report->ApplyFilter(), 1);
    void *block = nullptr, *storage = nullptr;
    int32_t length = 0, result = 0;
    ASSERT_EQ(GetFullState(client.instance, &block, &length, &result), 1);
    RFInstance* made = nullptr;
    EXPECT_EQ(RestoreFullState(server.instance, block, length, &storage, &made, &result), 1);
    rfStgFree(0, static_cast<char16_t*>(block));
    ASSERT_EQ(result, 1);
    EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*made, u"name.width rowframe.table.sort rowframe.table.filter")),
              "80\nid D\nid > 1");
    EXPECT_EQ(made->columns->primary.item(0, 1).asText(), u"3");
    EXPECT_EQ(made->columns->filtered.rowCount(), 1);
    rfFree(made);
}

TEST_F(StorageSlots, RowsInMemoryKeepTheirStatus) {
    HostedReport from(kTwoGoods), to(kGoods);
    from.instance->report->InsertRow(0);
    void* block = nullptr;
    int32_t length = 0, code = 1;
    ASSERT_EQ(SaveDataToMemory(from.instance, &block, &length, &code), 1);
    EXPECT_EQ(LoadDataFromMemory(to.instance, block, length, &code), 1);
    EXPECT_EQ(code, 0);
    EXPECT_EQ(to.rows(), "1 2 null");
    EXPECT_TRUE(to.instance->columns->primary.row(2).isNew());
    rfStgFree(0, static_cast<char16_t*>(block));
}

TEST_F(StorageSlots, LibrariesListTheirEntries) {
    const auto instance = compiled(kGoods);
    const std::u16string library = path("a.cvl");
    char16_t text[100];
    EXPECT_EQ(LibraryEntryNames(library.c_str(), text, 100), 0);
    rfSaveRfoFile(instance.get(), library.c_str(), u"one", 1);
    rfSaveLibrary(instance.get(), library.c_str(), u"two");
    EXPECT_EQ(LibraryEntryNames(library.c_str(), text, 7), 1);
    EXPECT_EQ(ShrToUtf8(text), "one\ttw");
    int32_t length = 0;
    EXPECT_EQ(LibraryDirectoryLength(library.c_str(), &length), 1);
    EXPECT_EQ(size_t(length), std::string_view("one\t01/31/2024 10:20:30\t\r\ntwo\t01/31/2024 10:20:30\t").size());

    // The record tells of the entry that joined others. Each keeps the time of its own saving.
    uint32_t time = 0;
    int32_t size = 0;
    EXPECT_NE(rfGetLastCompiledRfEntryInfo(nullptr, &size, &time), 0u);
    const auto storage = ShrOpenStorage(library);
    EXPECT_EQ(size_t(size), storage->findStream(u"two.rfo")->bytes.size());
    EXPECT_EQ(ShrByteReader(storage->findStorage(u"times")->findStream(u"two.rfo")->bytes).read<uint32_t>(), time);
    storage->findStorage(u"times")->createStream(u"one.rfo", Bytes().add(uint32_t(1706696430)).all);
    storage->createStorage(u"comments").createStream(u"one.rfo", "for\tall\r\nshops");
    ASSERT_TRUE(ShrSaveStorage(*storage, library));
    rfSaveLibrary(instance.get(), library.c_str(), u"two");
    EXPECT_EQ(LibraryDirectory(library.c_str(), text, 100), 1);
    EXPECT_THAT(ShrToUtf8(text), testing::MatchesRegex("one\t01/31/2024 .*:30\tfor all  shops\r\ntwo\t.*\t"));
    EXPECT_THAT(ShrToUtf8(text), testing::Not(testing::HasSubstr("two\t01/31/2024")));
}

TEST_F(StorageSlots, DirectoriesShowWhatHostsAddedToALibrary) {
    const auto directoryOf = [](const std::u16string& library) {
        char16_t text[100];
        EXPECT_EQ(LibraryDirectory(library.c_str(), text, 100), 1);
        return ShrToUtf8(text);
    };
    ShrStorage storage;
    for (const std::u16string_view name : {u"One.rfo", u"two.rfo"})
        storage.createStream(name, "image");
    storage.createStorage(u"comments").createStream(u"one.RFO", std::string("first\0hidden", 12));
    ASSERT_TRUE(ShrSaveStorage(storage, path("a.cvl")));
    EXPECT_THAT(directoryOf(path("a.cvl")), testing::MatchesRegex("One\t.*\tfirst\r\ntwo\t.*\t"));

    storage.createStream(u"source.srf", "release 12;");
    for (const auto& [file, shown] : {std::pair("a.CVL", "source\t.*\t"), {"a.rfo", "One\t.*\r\ntwo\t.*\t"}}) {
        ASSERT_TRUE(ShrSaveStorage(storage, path(file)));
        EXPECT_THAT(directoryOf(path(file)), testing::MatchesRegex(shown));
    }
}

} // namespace
