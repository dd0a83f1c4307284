/*
 * Checks the block of bytes in which one copy of a report sends its unsaved changes to another,
 * from the encoding of single values to whole exchanges. In a typical test the client changes rows
 * and sends them with GetChangeBlob, the server takes them with SetChangeBlob and marks them as
 * saved, and its own block goes back as the answer. The answer settles what was saved but must
 * leave whatever changed in the meantime unsaved. The order of these steps is what the tests vary.
 * Column numbers, and the rows that DeleteRow, InsertRow and MoveRows take, count from 1, while
 * rows of a buffer count from 0.
 */
#include "rf/engine/rows/changes/data_blob.h"
#include "rf/engine/rows/changes/ledger.h"
#include "runtime/text/text.h"
#include "tests/rf/rows/report.h"

#include <gtest/gtest.h>

namespace {

// Four rows, a to d, with the ids 1 to 4. Tests speak of rows by these names, so a position moves
// on after each deletion or insertion.
struct Orders : TestReport {
    Orders()
        : TestReport({{u"id", RFValueType::longInteger, {RFColumnFlag::updatable, RFColumnFlag::key}},
                      {u"name", RFValueType::string},
                      {u"price", RFValueType::number}}) {
        add({u"1", u"a", u"1.5"});
        add({u"2", u"b", u""});
        add({u"3", u"c", u"3"});
        add({u"4", u"d", u"4"});
    }
    std::vector<std::byte> changes() {
        int count = 0;
        return report().GetChangeBlob(count);
    }
    // Keeps the value from before as the original, which is what the tests later compare with what
    // was saved.
    void rename(int row, std::u16string_view name) {
        table().primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(name));
    }
    // As an update leaves the rows that keeps their status.
    void save() {
        for (RFDataBuffer* buffer : table().buffers())
            for (int row = 0; row < buffer->rowCount(); row++)
                if (buffer->row(row).flags.word() != 0)
                    buffer->row(row).flags.set(RFRowFlag::written);
    }
    // "b3" for an edited row, "c-" for a deleted one.
    std::string unsaved() {
        std::string rows;
        for (int row = 0; row < table().primary.rowCount(); row++)
            if (const auto status = table().primary.row(row).status(); status != RFRowStatus::notModified)
                rows += ShrToUtf8(table().primary.item(row, 2).asText()) + std::to_string(int(status));
        for (int row = 0; row < table().deleted.rowCount(); row++)
            rows += ShrToUtf8(table().deleted.item(row, 2).asText()) + '-';
        return rows;
    }
};

std::string hex(std::span<const std::byte> bytes) {
    std::string text;
    for (std::byte b : bytes)
        text += "0123456789ABCDEF"[int(b) >> 4], text += "0123456789ABCDEF"[int(b) & 15];
    return text;
}

// Where the part begins that earlier releases pass over.
size_t lengthOfRows(std::span<const std::byte> blob) {
    RF_MI_DATA_BLOB label;
    label.WriteText(u"NOTES");
    return size_t(std::ranges::search(blob, label.takeBytes()).begin() - blob.begin());
}

} // namespace

// The length of a text counts its closing zero, so "abc" has 4. The date puts the fraction first,
// then the year from 1900 (2024 - 1900 = 0x7C) and the month from 0, so January is 00 before the
// day 1F.
TEST(changeBlob, ValuesAreWrittenHighestByteFirst) {
    RF_MI_DATA_BLOB stream;
    stream.WriteInt32(258);
    stream.WriteInt16(-2);
    stream.WriteText(u"abc");
    stream.WriteDouble(1);
    stream.writeDateTime(RFDateTime::dateTime(2024, 1, 31, 10, 20, 30, 7));
    stream.writeDecimal(RFDecimal::fromInteger(1));
    EXPECT_EQ(hex(stream.takeBytes()), "00000102"
                                       "FFFE"
                                       "000000040061006200630000"
                                       "3FF0000000000000"
                                       "00000007007C001F0A141E"
                                       "00010000000000000000000000000200");
}

// Worked out by hand from the rules of the format.
TEST(changeBlob, TheWholeBlock) {
    TestReport report({{u"name", RFValueType::string}, {u"price", RFValueType::number}});
    report.add({u"x", u""});
    report.add({u"untouched", u"1"});
    report.table().primary.SetItemKeepOriginal(0, 2, RFValueView::ofNumber(2.5));
    int count = 0;
    const std::vector<std::byte> blob = report.report().GetChangeBlob(count);
    // Only the part before the notes is compared.
    const std::string written = hex(std::span(blob).first(lengthOfRows(blob)));
    EXPECT_EQ(count, 1);
    auto text = [](std::u16string_view text) {
        RF_MI_DATA_BLOB stream;
        stream.WriteText(text);
        return hex(stream.takeBytes());
    };
    // One row is listed, as the untouched one is not sent. Its name "x" is 2 units long with the
    // closing zero, and 4004000000000000 is 2.5 as a double. The parts for deleted and filtered
    // rows are there even with no rows in them.
    EXPECT_EQ(written, text(u"Corvane ChangeBlob") + text(u"Version 25.0") +
                           "00000003"
                           "0000001100000004"
                           "00000001"
                           "00000002" +
                           text(u"DATA") +
                           "00000001"
                           "4000"
                           "00000001"
                           "00000001"
                           "00000001"
                           "00000000" +
                           "00"
                           "0000000200780000"
                           "04"
                           "00"
                           "4004000000000000"
                           "03" +
                           text(u"DELETE") + "00000000" + text(u"FILTER") + "00000000");
}

TEST(changeBlob, CarriesChangesToAnotherCopy) {
    Orders client, server;
    RFRowframe& report = client.report();
    client.table().primary.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"A"));
    report.DeleteRow(2);
    // Row 2 is by now the one with id 3, since the row with id 2 has just been deleted. It goes
    // from the primary buffer, 0, to the filtered one, 2.
    report.MoveRows(2, 2, 0, client.instance, 1, 2);
    client.table().filtered.SetItemKeepOriginal(0, 3, RFValueView::ofNumber(33));
    report.InsertRow(1);
    client.table().primary.SetItemKeepOriginal(0, 1, RFValueView::ofLong(5));

    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    // The new row was first in the client but is added at the end here. Its name was never set and
    // shows as "-".
    EXPECT_EQ(server.column(1), u"1,4,5");
    EXPECT_EQ(server.column(2), u"A,d,-");
    EXPECT_EQ(server.column(1, RFBufferKind::deleted), u"2");
    EXPECT_EQ(server.column(3, RFBufferKind::filtered), u"33") << "edited, then filtered: the edit counts";
    // With true as the last argument item() gives the original value, so an update on the server
    // can still look for "a".
    EXPECT_EQ(server.table().primary.item(0, 2, true).text, u"a");
    EXPECT_EQ(server.table().filtered.item(0, 3, true).number, 3);
    EXPECT_EQ(server.table().primary.row(0).status(), RFRowStatus::dataModified);
    EXPECT_EQ(server.table().primary.row(2).status(), RFRowStatus::newModified);

    // The ids that new rows get in the other copy may be those of yet other rows here.
    Orders author, reader;
    // Both new rows are inserted in the same position, and the first is filtered before the second
    // is made. The reader must keep them apart.
    for (const int id : {10, 11}) {
        author.report().InsertRow(0);
        author.table().primary.SetItemKeepOriginal(4, 1, RFValueView::ofLong(id));
        if (id == 10)
            author.report().MoveRows(5, 5, 0, author.instance, 1, 2);
    }
    EXPECT_EQ(reader.report().SetChangeBlob(author.changes()), 0);
    EXPECT_EQ(reader.column(1), u"1,2,3,4,11");
    EXPECT_EQ(reader.column(1, RFBufferKind::filtered), u"10");

    // A copy without rows takes them as they come.
    Orders empty;
    empty.report().resetRows();
    EXPECT_EQ(empty.report().SetChangeBlob(client.changes()), 0);
    // Only changed rows are in the block, so id 4 is missing, and they keep the client's order.
    EXPECT_EQ(empty.column(1), u"5,1");
}

// Rows of a report that has saved before, some of which changed again.
TEST(changeBlob, WhatWasSavedBeforeHidesNoChange) {
    Orders client, server;
    // All rows start with the mark of an earlier save. The rename and the deletion that follow
    // must count as new changes all the same.
    for (int row = 0; row < 4; row++)
        client.table().primary.row(row).flags.set(RFRowFlag::written);
    client.table().primary.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"A"));
    client.report().DeleteRow(2);
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    EXPECT_EQ(server.column(2), u"A,c,d");
    EXPECT_EQ(server.column(2, RFBufferKind::deleted), u"b") << "the database still has it";
    EXPECT_EQ(server.table().primary.row(0).status(), RFRowStatus::dataModified);
}

TEST(changeBlob, WhatTheSenderSavedLeavesOtherChangesUnsaved) {
    Orders client, server;
    client.rename(0, u"A");
    client.report().DeleteRow(2);
    client.report().InsertRow(0);
    client.rename(3, u"new");
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    EXPECT_EQ(server.unsaved(), "A1new3b-");
    server.save();
    // Row 2 is d, as b has been deleted. The answer settles A, the new row and b, and leaves this
    // one change.
    client.rename(2, u"D"); // while the server was at work
    EXPECT_EQ(client.report().SetChangeBlob(server.changes()), 0);
    EXPECT_EQ(client.unsaved(), "D1");

    // A new row that changes while the server inserts it is not inserted once more.
    client.report().InsertRow(0);
    client.rename(4, u"e");
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    server.save();
    client.rename(4, u"E");
    EXPECT_EQ(client.report().SetChangeBlob(server.changes()), 0);
    // The status falls from 3 to 1: the server has inserted the row, so what remains is an update
    // of it.
    EXPECT_EQ(client.unsaved(), "E1");
    EXPECT_TRUE(client.table().primary.row(4).hasOriginal(2)) << "or an update would not write it";

    // Both worked on the first row.
    Orders author, reader;
    author.rename(0, u"theirs");
    author.save();
    reader.rename(0, u"mine");
    reader.rename(1, u"B");
    reader.report().DeleteRow(3);
    reader.report().InsertRow(0);
    EXPECT_EQ(reader.report().SetChangeBlob(author.changes()), 0);
    // Read it as "mine" 1, "B" 1, an empty name with status 2 for the inserted row without values,
    // and the deleted c. The other copy's saved value does not replace "mine".
    EXPECT_EQ(reader.unsaved(), "mine1B12c-");
}

// Two copies send their changes to a third, which has not saved yet.
TEST(changeBlob, WhatOneCopySavedSaysNothingOfTheChangesOfOthers) {
    Orders first, second, server;
    first.rename(2, u"C");
    first.report().DeleteRow(2);
    first.report().InsertRow(0);
    first.rename(3, u"new");
    EXPECT_EQ(server.report().SetChangeBlob(first.changes()), 0);
    second.rename(0, u"A");
    // Saved before the next rename, so the block holds a row that is settled and one that is not.
    second.save();
    second.rename(3, u"D");
    const std::vector<std::byte> changes = second.changes();
    EXPECT_EQ(server.report().SetChangeBlob(changes), 0);
    // The saved A leaves nothing to do on the server, D is added, and the three changes of the
    // first copy stay unsaved.
    EXPECT_EQ(server.unsaved(), "C1D1new3b-");
    first.rename(0, u"copy");
    first.changes();
    // The row had the same id as the one that the second copy saved. Marked as new it stands for
    // another row, so that save must not settle it.
    first.table().primary.setRowStatus(0, RFRowStatus::newModified);
    first.rename(3, u"newer");
    EXPECT_EQ(first.report().SetChangeBlob(changes), 0);
    EXPECT_EQ(first.table().primary.row(3).status(), RFRowStatus::newModified) << "nobody has inserted it";
    EXPECT_EQ(first.table().primary.row(0).status(), RFRowStatus::newModified) << "it is to be another row";
}

// The deletion is not forgotten either: each answer names it to the copy that asked.
TEST(changeBlob, ADeletionThatIsDoneIsNotDoneAgain) {
    Orders client, other, server;
    client.report().DeleteRow(2);
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    server.save();
    server.report().ResetUpdate();
    client.rename(0, u"A");
    // The client has had no answer and still sends its deletion. The server has already carried it
    // out, and must take only the rename.
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    EXPECT_EQ(server.unsaved(), "A1");
    // This copy deletes the same row without ever having sent it. The server's block must settle
    // that deletion too, and bring the rename to both copies.
    other.report().DeleteRow(2);
    for (Orders* copy : {&client, &other}) {
        EXPECT_EQ(copy->report().SetChangeBlob(server.changes()), 0);
        EXPECT_EQ(copy->unsaved(), "A1");
    }
}

// Otherwise the next update would look for values that the database has no more.
TEST(changeBlob, RowsThatChangeWhileTheyAreSavedKnowWhatWasSaved) {
    Orders client, server;
    RFDataBuffer &rows = client.table().primary, &deleted = client.table().deleted;
    client.report().InsertRow(0);
    for (const int row : {0, 1, 4}) {
        client.rename(row, u"first");
        rows.SetItemKeepOriginal(row, 3, RFValueView::ofNumber(9));
    }
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    server.save();
    // Two renames after sending: the original must become "first", the value that was saved, and
    // neither "a" nor "second".
    client.rename(0, u"second");
    client.rename(0, u"third");
    // The new row is deleted first and so is row 0 of the deleted buffer, and the row that was b
    // is row 1.
    client.report().DeleteRow(5);
    client.report().DeleteRow(2);
    // A second, equal answer must change nothing, so settling has to be repeatable.
    for (int answer = 0; answer < 2; answer++) { // the server repeats itself
        EXPECT_EQ(client.report().SetChangeBlob(server.changes()), 0);
        EXPECT_EQ(client.unsaved(), "third1first-first-");
        EXPECT_EQ(rows.item(0, 2, true).text, u"first");
        EXPECT_FALSE(rows.row(0).hasOriginal(3)) << "this value is saved";
        EXPECT_FALSE(deleted.row(0).isNew()) << "the server has inserted it";
        EXPECT_EQ(deleted.item(1, 2, true).text, u"first");
    }
}

// Marks that are set by hand are changes too.
TEST(changeBlob, RowsThatAreMarkedWhileTheyAreSavedKnowWhatWasSaved) {
    Orders client, server;
    RFDataBuffer& rows = client.table().primary;
    client.rename(0, u"A");
    client.rename(1, u"B");
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    server.save();
    // The marks are set after sending. The answer must not clear them, but it still replaces the
    // originals with the values that were saved.
    rows.setRowStatus(0, RFRowStatus::dataModified);
    rows.setColumnModified(1, 3, true);
    EXPECT_EQ(client.report().SetChangeBlob(server.changes()), 0);
    EXPECT_EQ(client.unsaved(), "A1B1");
    EXPECT_EQ(rows.item(0, 2, true).text, u"A");
    EXPECT_EQ(rows.item(1, 2, true).text, u"B");
}

TEST(changeBlob, ADeletionCanBeWithdrawn) {
    for (const bool isTooLate : {false, true}) {
        Orders client, server;
        client.report().DeleteRow(2);
        EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
        if (isTooLate)
            server.save();
        // Takes the row out of the deleted buffer, 1, and puts it at the end of the primary one,
        // 0.
        client.report().MoveRows(1, 1, 1, client.instance, 4, 0);
        // Only through this answer does the client learn that the row is gone from the database.
        if (isTooLate) {
            EXPECT_EQ(client.report().SetChangeBlob(server.changes()), 0);
        }
        EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
        // After the save the row returns as new, status 3, and is inserted. Before it, the row
        // still exists and status 1 is enough.
        EXPECT_EQ(server.unsaved(), isTooLate ? "b3" : "b1") << "the row is inserted again";
    }
}

// The server could not save the rows, and changed them itself. What was sent last counts.
TEST(changeBlob, AServerThatChangesRowsHearsOfLaterChanges) {
    Orders client, server;
    client.rename(1, u"B");
    client.rename(2, u"C");
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    for (const int row : {1, 2})
        server.table().primary.SetItemKeepOriginal(row, 3, RFValueView::ofNumber(7));
    // Tells the server's ledger that the save failed, so its rows may be replaced by what the
    // client sends next.
    server.table().rows().ledger.isSaveRefused = true;
    client.report().DeleteRow(2);
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    EXPECT_EQ(server.unsaved(), "C1B-");
    // C has its price of 3 again: the 7 that the server set gives way to the client's later block.
    EXPECT_EQ(server.column(3), u"1.5,3,4");
}

// Answers hold no values of saved rows, and the next update has to find the row.
TEST(changeBlob, NumbersFromTheDatabaseStay) {
    Orders client, server;
    for (Orders* copy : {&client, &server})
        copy->table().columns[1].flags.set(RFColumnFlag::identity);
    client.report().InsertRow(0);
    client.rename(4, u"new");
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    // Stands for the number that the database gives to the new row. The client never learns of it,
    // so its next block must not overwrite the 5 with an empty id.
    server.table().primary.SetItem(4, 1, RFValueView::ofLong(5));
    server.save();
    EXPECT_EQ(client.report().SetChangeBlob(server.changes()), 0);
    client.rename(4, u"newer");
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    EXPECT_EQ(server.column(1), u"1,2,3,4,5");
}

// Where the server could not insert it, it must not try again.
TEST(changeBlob, ANewRowThatWasSentCanBeDeleted) {
    for (const bool isInserted : {false, true}) {
        Orders client, server;
        client.report().InsertRow(0);
        client.rename(4, u"new");
        EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
        if (isInserted) {
            server.save();
            server.report().ResetUpdate();
        }
        client.report().DeleteRow(5);
        EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
        EXPECT_EQ(server.column(2), u"a,b,c,d");
        // A row that was never inserted stays marked as new among the deleted ones, so there is
        // nothing to delete in the database. An inserted one must be deleted there.
        EXPECT_EQ(server.table().deleted.row(0).isNew(), !isInserted) << "whether the database knows it";
    }
}

TEST(changeBlob, BothCopiesSpeakOfARowByTheSameId) {
    Orders client, server;
    client.report().InsertRow(0);
    // Inserting, deleting and inserting again makes the row's id differ from its position.
    client.report().DeleteRow(5);
    client.report().InsertRow(0);
    for (const std::u16string_view name : {u"e", u"E"}) {
        client.rename(4, name);
        EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    }
    // The second block finds the row by its id and renames it. Otherwise both e and E would be
    // there.
    EXPECT_EQ(server.column(2), u"a,b,c,d,E");

    // A server that has no rows of its own gives back what it could not save.
    server.report().resetRows();
    client.rename(2, u"C");
    EXPECT_EQ(server.report().SetChangeBlob(client.changes()), 0);
    // After the reset the server holds only the rows that were sent, so its row 0 is the client's
    // row 2.
    server.rename(0, u"checked");
    EXPECT_EQ(client.report().SetChangeBlob(server.changes()), 0);
    EXPECT_EQ(client.column(2), u"a,b,checked,d,E");
}

TEST(changeBlob, RefusesWhatDoesNotFit) {
    Orders client;
    EXPECT_TRUE(client.changes().empty());
    client.table().primary.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"A"));
    client.report().DeleteRow(2);
    std::vector<std::byte> blob = client.changes();

    TestReport other({{u"id", RFValueType::longInteger}, {u"day", RFValueType::date}, {u"price", RFValueType::number}});
    // The second column has another type here, which is refused as -3, while unreadable or empty
    // input gives -1.
    EXPECT_EQ(other.report().SetChangeBlob(blob), -3);
    EXPECT_EQ(other.report().SetChangeBlob({}), -1);

    // Cut off anywhere: whole rows or nothing.
    for (size_t size = 0; size < blob.size(); size++) {
        Orders server;
        // Cut exactly before the notes, the block is complete as earlier releases wrote it, and is
        // taken.
        const bool isOfEarlierRelease = size == lengthOfRows(blob);
        EXPECT_EQ(server.report().SetChangeBlob(std::span(blob).first(size)), isOfEarlierRelease ? 0 : -1) << size;
        std::u16string names = server.column(2);
        // Rows are applied in turn, so a failure may leave the rename done, or the rename and the
        // deletion, but never half a row.
        EXPECT_TRUE(names == u"a,b,c,d" || names == u"A,b,c,d" || names == u"A,c,d") << size;
    }
}

TEST(changeBlob, RefusesDecimalsThatNoTextCanShow) {
    struct Prices : TestReport {
        Prices() : TestReport({TestColumn{u"price", RFValueType::decimal}}) {}
    };
    Prices client;
    client.add({u"1"});
    client.table().primary.SetItemKeepOriginal(0, 1, RFValueView::ofDecimal(RFDecimal::fromInteger(2)));
    int count = 0;
    const std::vector<std::byte> good = client.report().GetChangeBlob(count);
    RF_MI_DATA_BLOB two;
    two.writeDecimal(RFDecimal::fromInteger(2));
    // Finds where the changed value stands in the block, so that single bytes of it can be
    // replaced.
    const auto at = std::ranges::search(good, two.takeBytes()).begin() - good.begin();
    // The highest of its digits, and how many of them stand behind the point.
    for (const auto& [byte, value] : {std::pair(12, 0x80), {15, 31 << 2}, {15, 9 << 2}}) {
        std::vector<std::byte> blob = good;
        blob[size_t(at + byte)] = std::byte(value);
        Prices server;
        // Nine places behind the point can be shown, while 31 places or a highest digit of 0x80
        // cannot.
        EXPECT_EQ(server.report().SetChangeBlob(blob), value == 9 << 2 ? 0 : -1) << byte;
    }
}
