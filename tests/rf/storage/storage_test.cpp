// Storages in both their forms, and as hosts see them.
#include "platform/files.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "runtime/storage/storage.h"
#include "tests/rf/host/hosted_report.h"
#include "tests/rf/storage/stored.h"

#include <atomic>
#include <barrier>
#include <csignal>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {

using Storage = InFolder;

// The 65 characters make 130 bytes. An image of an empty root named Temp then has 4+130 bytes of
// counted banner, 4 for the number after it, 4+10 for the name, 4 for the count of child storages
// and 4 for the end tag, 160 in all.
constexpr std::u16string_view kBanner = u"Platform independent KVR File Format, portable storage rev. 1997.";
constexpr uint32_t kEndTag = 0xE100F17E;

// Shows streams before child storages, whatever order they were made in, and only the first five
// bytes of a stream.
std::string listing(const ShrStorage& storage) {
    std::string text;
    for (const auto& stream : storage.streams())
        text += ShrToUtf8(stream->name) + "=" + stream->bytes.substr(0, 5) + " ";
    for (const auto& child : storage.storages())
        text += ShrToUtf8(child->name) + "(" + listing(*child) + ") ";
    return text;
}

TEST_F(Storage, PortableImageIsWrittenDepthFirst) {
    ShrStorage root(ShrStorageForm::memory, u"Temp");
    EXPECT_EQ(ShrPortableImage(root)->size(), 160u);
    ShrStorage& first = root.createStorage(u"a");
    first.createStream(u"s", "old");
    first.createStream(u"S");
    // Making s again drops its old bytes and puts it last, behind S, which is another name here.
    first.createStream(u"s", "new");
    root.createStorage(u"b");

    Bytes expected;
    // After its name a storage has the count of its child storages, 2 for the root and 0 for a;
    // streams are not counted. Tag 1 opens a storage and tag 2 a stream. As a has no children, the
    // b that follows belongs to the root.
    expected.counted(ShrBytesOf(kBanner)).add(3).counted(ended(u"Temp")).add(2);
    expected.add(1).counted(ended(u"a")).add(0);
    expected.add(2).counted(ended(u"S")).counted("").add(2).counted(ended(u"s")).counted("new");
    expected.add(1).counted(ended(u"b")).add(0).add(kEndTag);
    EXPECT_EQ(ShrPortableImage(root), expected.all);
    EXPECT_EQ(listing(*ShrReadPortableImage(expected.all)), "a(S= s=new ) b() ");
    for (size_t size = 0; size < expected.all.size(); ++size)
        EXPECT_FALSE(ShrReadPortableImage(expected.all.substr(0, size))) << size;
    // Byte 10 lies in the banner, behind four bytes of count and three characters of two bytes.
    EXPECT_FALSE(ShrReadPortableImage(expected.put(10, 'x').all));
}

TEST_F(Storage, OldImagesHaveNarrowNamesAndDeepOnesAreRefused) {
    Bytes old;
    // Here the number after the banner is 1, and names have one byte for a character and no ending
    // zero.
    old.counted(std::string(65, '?')).add(1).counted("root").add(0);
    EXPECT_EQ(listing(*ShrReadPortableImage(Bytes(old).add(2).counted("caf\xE9").counted("x").add(kEndTag).all)),
              "café=x ");
    // The last four bytes are the root's count of children. With 1 there and in each d, the
    // storages nest instead of lying side by side.
    old.put(old.all.size() - 4, 1);
    for (int depth = 0; depth < 100'000; ++depth)
        old.add(1).counted("d").add(1);
    EXPECT_FALSE(ShrReadPortableImage(old.add(kEndTag).all));
}

TEST_F(Storage, CompoundFilesAreReadByOthersAndByUs) {
    ShrStorage root(ShrStorageForm::compound);
    // More than 4,096 bytes get sectors of their own in a compound file, while the three bytes of
    // small go to its mini stream, so both ways are tested.
    root.createStream(u"Größe", std::string(10'000, 'x'));
    root.createStream(u"none");
    root.createStorage(u"inner").createStream(u"small", "abc");
    root.createStorage(u"void");
    ASSERT_TRUE(ShrSaveStorage(root, path("c")));
    // By default olefile overlooks lesser defects; raise_defects makes it stop at them. The
    // doubled backslashes leave the escapes to Python. Without olefile the exit status is not 0
    // and the test fails.
    const std::string judge = "/usr/bin/python3 -c \"import olefile, sys; f = olefile.OleFileIO(sys.argv[1], "
                              "raise_defects=olefile.DEFECT_INCORRECT); "
                              "assert f.openstream('inner/small').read() == b'abc' and f.exists('void'); "
                              "assert f.openstream('Gr\\xf6\\xdfe').read() == b'x' * 10000\" ";
    EXPECT_EQ(std::system((judge + ShrToUtf8(path("c"))).c_str()), 0);
    const auto again = ShrOpenStorage(path("c"));
    ASSERT_TRUE(again);
    // Compound files order names by length first, so none comes before Größe and void before
    // inner.
    EXPECT_EQ(listing(*again), "none= Größe=xxxxx void() inner(small=abc ) ");
    EXPECT_TRUE(again->findStream(u"NONE"));

    const auto before = cvReadFile(path("c"));
    // The name field has room for 32 units with the ending zero, so 31 characters are the most.
    root.createStream(std::u16string(32, u'n'));
    EXPECT_FALSE(ShrSaveStorage(root, path("c")));
    EXPECT_EQ(cvReadFile(path("c")), before);
}

[[noreturn]] void writeFirstFilesTogether() {
    constexpr int kThreads = 8;
    std::barrier start(kThreads);
    std::atomic<int> written = 0;
    std::vector<std::thread> threads;
    for (int thread = 0; thread < kThreads; ++thread)
        threads.emplace_back([&] {
            // Holds each thread until all eight are here, so that their first images are made at
            // the same time.
            start.arrive_and_wait();
            written += ShrCompoundImage(ShrStorage(ShrStorageForm::compound)).has_value();
        });
    for (std::thread& thread : threads)
        thread.join();
    _exit(written == kThreads ? 0 : 1);
}

TEST_F(Storage, ThreadsMayWriteTheFirstCompoundFilesOfAProcess) {
    // This style starts the test program anew for the child, so nothing that earlier tests set up
    // is there.
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // in a process that has written none
    EXPECT_EXIT(writeFirstFilesTogether(), testing::ExitedWithCode(0), "");
}

TEST_F(Storage, CompoundFilesThatLostAnElementAreRefused) {
    // A directory entry begins with 64 bytes of name and two of its length, which puts the type at
    // 66.
    constexpr size_t kNameSize = 64, kTypeAt = 66;
    ShrStorage root(ShrStorageForm::compound);
    root.createStream(u"data", std::string(10'000, 'x'));
    root.createStream(u"other", "abc");
    const std::string good = *ShrCompoundImage(root);
    ASSERT_EQ(listing(*ShrReadCompoundImage(good)), "data=xxxxx other=abc ");
    for (const std::u16string_view name : {u"data", u"other"}) {
        std::string damaged = good;
        // The zeros up to the full field, 56 after the 8 bytes of data, make the match a directory
        // entry and not some other text.
        const size_t entry = damaged.find(std::string(ShrBytesOf(name)).append(kNameSize - 2 * name.size(), '\0'));
        ASSERT_NE(entry, damaged.npos);
        // Type 0 marks the entry as unused, while the links of the directory still lead to it.
        damaged[entry + kTypeAt] = 0;
        EXPECT_FALSE(ShrReadCompoundImage(damaged)) << ShrToUtf8(name);
    }
}

TEST_F(Storage, AFullDiskLeavesTheOldFile) {
    for (ShrStorageForm form : {ShrStorageForm::portable, ShrStorageForm::compound}) {
        ShrStorage root(form);
        ASSERT_TRUE(ShrSaveStorage(root, path("f")));
        root.createStream(u"large", std::string(100'000, 'x'));
        rlimit before, small;
        getrlimit(RLIMIT_FSIZE, &before);
        (small = before).rlim_cur = 50'000;
        // The signal would end the process. Ignored, it lets the write beyond 50,000 bytes fail
        // with an error that the save can report.
        const auto handler = std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &small);
        // Kept until limit and handler are restored, as the limit holds for whatever this process
        // writes, the test's own output included.
        const bool isSaved = ShrSaveStorage(root, path("f"));
        setrlimit(RLIMIT_FSIZE, &before);
        std::signal(SIGXFSZ, handler);
        EXPECT_FALSE(isSaved);
        EXPECT_EQ(listing(*ShrOpenStorage(path("f"))), "");
    }
}

TEST_F(Storage, HostsFillAndReadItThroughItsFunctions) {
    RFStorage *root = nullptr, *child = nullptr;
    RFStream* stream = nullptr;
    EXPECT_EQ(CVStgCreateDocfile(path("no/such").c_str(), 0, 0, &root), RF_STG_FAILED);
    EXPECT_EQ(CVStgOpenStorage(path("s").c_str(), nullptr, 0, nullptr, 0, &root), RF_STG_FAILED);
    ASSERT_EQ(CVStgCreateDocfile(path("s").c_str(), 0, 0, &root), 0);
    const RFStorageFunctions& storages = *root->functions;
    ASSERT_EQ(storages.CreateStorage(root, u"child", 0, 0, 0, &child), 0);
    EXPECT_EQ(storages.OpenStream(child, u"s", nullptr, 0, 0, &stream), RF_STG_NOT_FOUND);
    EXPECT_EQ(storages.CreateStream(child, u"s", 0, 1, 0, &stream), RF_STG_INVALID_PARAMETER);
    ASSERT_EQ(storages.CreateStream(child, u"s", 0, 0, 0, &stream), 0);
    const RFStreamFunctions& streams = *stream->functions;
    EXPECT_EQ(streams.Write(stream, "abc", 3, nullptr), 0);
    // Only the root stands for the file; a child cannot be committed by itself.
    EXPECT_EQ(storages.Commit(child, 0), RF_STG_FAILED);
    EXPECT_EQ(storages.Commit(root, 0), 0);
    // The target lies inside the source. The copy holds the tree as it was before, so child gets
    // one more child and no endless nesting.
    EXPECT_EQ(storages.CopyTo(root, 0, nullptr, nullptr, child), 0);
    EXPECT_EQ(storages.Commit(root, 0), 0);
    EXPECT_EQ(listing(*ShrOpenStorage(path("s"))), "child(s=abc child(s=abc ) ) ");
    storages.Release(child);
    EXPECT_EQ(storages.Release(root), 0u);

    // The stream has outlived its tree.
    char bytes[8] = {};
    uint32_t count = 0;
    // Reading starts at the first byte although three were just written through this stream.
    // Getting fewer bytes than asked for is no error.
    EXPECT_EQ(streams.Read(stream, bytes, 8, &count), 0);
    EXPECT_EQ(std::string(bytes, count), "abc");
    EXPECT_EQ(streams.Seek(stream, 0, 0, nullptr), RF_STG_NOT_IMPLEMENTED);
    RFStorageStat stat;
    EXPECT_EQ(streams.Stat(stream, &stat, 0), 0);
    EXPECT_EQ(stat.size, 3u);
    EXPECT_EQ(std::u16string(stat.name), u"s");
    // The name was allocated for the caller, who must free it.
    std::free(stat.name);
    streams.Release(stream);
}

// A host's own kind of storage: it hands all on to one of ours, and may not know how to copy itself.
struct ForeignStorage : RFStorage {
    // The base only keeps the address of the table, which is filled afterwards. Functions not set
    // here stay null, and so does CopyTo without canCopy.
    explicit ForeignStorage(bool canCopy) : RFStorage{&table} {
        CVStgCreateDocfile(nullptr, 0, 0, &inner);
        table.CreateStream = forward<&RFStorageFunctions::CreateStream>;
        table.OpenStream = forward<&RFStorageFunctions::OpenStream>;
        table.CreateStorage = forward<&RFStorageFunctions::CreateStorage>;
        if (canCopy)
            table.CopyTo = forward<&RFStorageFunctions::CopyTo>;
    }
    ~ForeignStorage() { inner->functions->Release(inner); }

    // Assigning it to a slot of the table deduces the arguments from that slot's type, so one
    // template serves all four functions.
    template <auto Function, typename... Arguments>
    static int32_t forward(RFStorage* self, Arguments... arguments) {
        RFStorage* inner = static_cast<ForeignStorage*>(self)->inner;
        return (inner->functions->*Function)(inner, arguments...);
    }

    RFStorageFunctions table = {};
    RFStorage* inner = nullptr;
};

TEST_F(Storage, OfAHostTakesAReportAndItsRows) {
    for (bool canCopy : {true, false}) {
        ForeignStorage storage(canCopy), other(canCopy);
        HostedReport saved(std::u16string(kGoods) + u"data(7, \"nail\", 0.05, null, null)");
        EXPECT_EQ(rfSaveStorage(&storage, kGoods, saved.instance, nullptr, nullptr), 1);
        EXPECT_EQ(saved.instance->report->InsertRow(0), 2);
        saved.instance->columns->rows().flaws.isPart = true;
        EXPECT_EQ(rfSaveDataStorage(&storage, saved.window), 0);
        // The first storage is the target and the second the source. As other holds no data yet,
        // the copy is refused; the next call fills it from storage.
        EXPECT_EQ(rfSaveDataCopyStorage(&storage, &other, nullptr, nullptr), RF_NO_STORAGE);
        EXPECT_EQ(rfSaveDataCopyStorage(&other, &storage, nullptr, nullptr), 0);
        RFInstance* instance = rfLoadStorage(&storage, nullptr);
        ASSERT_TRUE(instance);
        const RFWindow window =
            rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, instance);
        EXPECT_EQ(rfRowCount(window, RF_PRIMARY), 1) << "that of the definition";
        EXPECT_EQ(rfLoadDataStorage(&other, instance, 0), 0);
        EXPECT_EQ(rfRowCount(window, RF_PRIMARY), 2);
        EXPECT_NE(rfMissingRowsNote(*instance), u"");
        // The mark travels with the stored rows, so saving without it and loading again must also
        // clear the note.
        saved.instance->columns->rows().flaws.isPart = false;
        EXPECT_EQ(rfSaveDataStorage(&other, saved.window), 0);
        EXPECT_EQ(rfLoadDataStorage(&other, instance, 0), 0);
        EXPECT_EQ(rfMissingRowsNote(*instance), u"") << "of the older rows";
        // Without a window the stored data has no rows, and loading it empties the table.
        EXPECT_EQ(rfSaveDataStorage(&other, 0), 0);
        EXPECT_EQ(rfLoadDataStorage(&other, instance, 0), 0);
        EXPECT_EQ(rfRowCount(window, RF_PRIMARY), 0);
        rfFree(instance);
    }
}

} // namespace
