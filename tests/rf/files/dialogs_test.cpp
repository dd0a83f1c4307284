/*
 * Plays a user in the file dialogs for saving and importing and checks what is answered, written
 * and read. Each test first queues what the user will do in the next dialog or message box, then
 * sends the message that opens it, so the queued steps run while send() is waiting. The fixture
 * shares one scripted user and one report with two number columns.
 */
#include "platform/dialogs/file_box.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "tests/rf/files/saved_report.h"
#include "tests/support/scripted_user.h"

namespace {

class FileDialogs : public Files {
protected:
    // To be called from within a queued step, when the dialog is open.
    void choose(const std::u16string& file) {
        user.type(file);
        user.press("Return");
    }

    ScriptedUser user;
    SavedReport report{tableOf(u"long id, long n"), 0};
};

TEST_F(FileDialogs, TheUserChoosesFileTypeAndEncoding) {
    report.add({u"1", u"2"});
    user.inNextDialog([&] {
        EXPECT_GE(user.entries(kFileTypeList).size(), 31u);
        EXPECT_TRUE(user.text(kFileTypeList).starts_with("Text with headers"));
        EXPECT_EQ(user.text(kFileChoiceList), "Unicode LE");
        user.type(folder / "rows");
        user.pick(kFileTypeList, u"XML");
        // The encoding can't be chosen for XML; going back to CSV makes the list usable again.
        EXPECT_FALSE(user.isEnabled(kFileChoiceList));
        user.pick(kFileTypeList, u"CSV with headers");
        user.pick(kFileChoiceList, u"UTF8");
        user.press("Return");
    });
    EXPECT_EQ(report.send(RFM_SAVEAS), 1);
    // The name was typed without an ending, so .csv comes from the chosen type.
    EXPECT_EQ(folder.read("rows.csv"), "id,n\r\n1,2\r\n");

    user.inNextDialog([&] { user.press("Escape"); });
    EXPECT_EQ(report.send(RFM_SAVEAS), RF_NOT_CHOSEN);
}

TEST_F(FileDialogs, AWindowWithTheHabitsOfFormsWritesWhatOtherProgramsRead) {
    report.add({u"1", u"2"});
    report.instance->states.of<RFFormHabits>().turnOn(true);
    // No type is picked here: the ending typed by the user decides, and rows.html begins with a
    // tag.
    for (const auto& [name, written] : {std::pair{u"rows.csv", "id,n\r\n1,2\r\n"}, {u"rows.html", "<"}}) {
        user.inNextDialog([&, name = name] { choose(folder / ShrToUtf8(name).c_str()); });
        EXPECT_EQ(report.send(RFM_SAVEAS), 1);
        EXPECT_TRUE(folder.read(ShrToUtf8(name).c_str()).starts_with(written)) << folder.read(ShrToUtf8(name).c_str());
    }
}

TEST_F(FileDialogs, ShortListsGiveTheTypeOfTheirEntry) {
    const std::tuple<int, size_t, const char16_t*, int> cases[] = {{RF_SAVE_ASK_COMMON_TYPES, 12, u"Enhanced", 21},
                                                                   {RF_SAVE_ASK_DATA_TYPES, 13, u"Excel8 with", -20}};
    for (const auto& [asked, count, entry, type] : cases) {
        user.inNextDialog([&, count = count, entry = entry] {
            EXPECT_EQ(user.entries(kFileTypeList).size(), count);
            user.type(folder / "f");
            user.pick(kFileTypeList, entry);
            user.press("Return");
        });
        // RF_RESOLVE_ONLY has the choice written into the request without saving, which is why the
        // folder stays empty. "Excel8 with" comes back as -20, where the minus stands for headers.
        RFSaveAsRequest request = {.type = asked, .encoding = RF_RESOLVE_ONLY | RF_UTF8};
        EXPECT_EQ(report.send(RFM_SAVEAS, 0, std::bit_cast<int64_t>(&request)), 1);
        EXPECT_EQ(std::pair(+request.type, +request.encoding), std::pair(type, -1));
        EXPECT_EQ(folder.fileCount(), 0);
    }
}

TEST_F(FileDialogs, TheUserPicksAFileAndDecidesAboutBadValues) {
    const std::u16string file = folder.write("rows.csv", "x,2\ny,4\n5,6\n");
    report.modify(u"id.initial='9'"); // it must not pass for a value of the file
    user.inNextDialog([&] {
        EXPECT_EQ(user.title(), "Select Import File");
        choose(file);
    });
    // Four boxes for two bad values: Return goes on past x, and the last box, about y, is answered
    // with Escape.
    for (const char* key : {"Return", "Return", "Return", "Escape"})
        user.inNextMessageBox([&, key] { user.press(key); });
    EXPECT_EQ(report.send(RFM_IMPORTFILE), RF_IMPORT_REJECTED);
    EXPECT_EQ(user.messages.back(),
              "Row 2, column \"id\": \"y\"\r\n\r\nItem validation error on IMPORT. Continue IMPORT?");
    // The refused x leaves null beside its 2. At y the import stops, so row 2 keeps the initial 9
    // and gets no n, and "5,6" isn't added.
    EXPECT_EQ(report.values(), "null|2\n9|null\n");

    char16_t name[260] = {};
    // The request is filled in by the call: the buffer receives the chosen path, which must fit,
    // and the negative flags are replaced by 4.
    RFImportRequest request = {name, -RF_IMPORT_CSV};
    user.inNextDialog([&] { choose(file); });
    EXPECT_EQ(report.send(RFM_IMPORTFILE, 0, std::bit_cast<int64_t>(&request)), 1);
    EXPECT_EQ(std::pair(std::u16string(name), +request.flags), std::pair(file, 4));
}

} // namespace
