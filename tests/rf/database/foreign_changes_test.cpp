// A client changes rows that the select of the server leaves out.
#include "rf/engine/definition/table/table.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/store/items.h"
#include "rf/json/export.h"
#include "rf/json/import.h"
#include "rf/storage/report_file.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

namespace {

class ForeignChanges : public ReportTest {
protected:
    ForeignChanges() {
        database.run(
            u"create table notes (id integer primary key, owner varchar(9), note varchar(9)); insert into notes "
            u"values (1, 'ann', 'a'), (2, 'berta', 'b'), (3, 'ann', 'c')");
    }
    std::unique_ptr<RFInstance> open(std::u16string_view condition) {
        compile(u"column=(type=long name=id dbname=\"id\" key=yes update=yes) column=(type=char(9) name=note "
                u"dbname=\"note\" update=yes) retrieve=\"select id, note from notes " +
                std::u16string(condition) + u" order by id\" update=\"notes\" updatewhere=0");
        instance->report->table->connection.login = database.login();
        EXPECT_GT(report().Retrieve(), 0) << (messages.empty() ? "" : messages.back());
        m_hosts.push_back(std::move(host));
        return std::move(instance);
    }
    std::vector<std::unique_ptr<ReportHost>> m_hosts; // they go after their reports

    std::string notes() { return database.query(u"select id, note from notes order by id"); }
};
ROWFRAME_ON_EVERY_DATABASE(ForeignChanges);

std::vector<std::byte> changesOf(RFInstance& instance) {
    int count = 0;
    return instance.report->GetChangeBlob(count);
}

// By a full state beside the server's report, of which the answer is made.
std::unique_ptr<RFInstance> copyOf(RFInstance& client, RFInstance& server) {
    std::unique_ptr<RFInstance> copy = rfTakeFullState(server, *rfGetFullState(client)).instance;
    if (copy)
        copy->report->table->connection.login = server.report->table->connection.login;
    return copy;
}

TEST_P(ForeignChanges, ReachOnlyRowsThatTheServerRetrieved) {
    const std::string before = notes();
    for (const bool isDeletion : {false, true}) {
        const auto server = open(u"where owner = 'ann'"), client = open(u"");
        RFDataBuffer& rows = client->columns->primary;
        if (isDeletion)
            client->report->DeleteRow(2);
        else
            rows.SetItemKeepOriginal(1, 2, RFValueView::ofText(u"stolen"));
        client->report->table->source = server->report->table->source; // the client claims the server's select
        EXPECT_EQ(copyOf(*client, *server)->report->Update(), -1);
        EXPECT_EQ(server->report->SetChangeBlob(changesOf(*client)), -1);
        if (isDeletion) {
            client->columns->deleted.row(0).flags = {}; // as if it were not changed
            EXPECT_EQ(copyOf(*client, *server)->report->Update(), -1);
        } else { // as if the server's row had been sent from here, and the new text were what is retrieved
            for (const std::u16string_view text : {u"b", u"stolen"}) {
                rows.SetItemKeepOriginal(1, 2, RFValueView::ofText(text));
                changesOf(*client);
            }
            rows.dropOriginal(1, 2);
            rows.row(1).flags = {};
            copyOf(*client, *server)->report->Update();
        }
        EXPECT_EQ(server->report->Update(), 0);
        EXPECT_EQ(notes(), before);
    }

    // A client that claims another key for its row reaches no other row either.
    const auto server = open(u"where owner = 'ann'"), client = open(u"");
    RFDataBuffer& rows = client->columns->primary;
    rows.SetItemKeepOriginal(0, 1, RFValueView::ofLong(2));
    EXPECT_EQ(server->report->SetChangeBlob(changesOf(*client)), 0);
    rows.row(0).flags.set(RFRowFlag::written);
    EXPECT_EQ(server->report->SetChangeBlob(changesOf(*client)), 0);
    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"stolen"));
    client->report->ResetUpdate();
    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"stolen!"));
    server->report->SetChangeBlob(changesOf(*client));
    server->report->Update();
    EXPECT_EQ(notes(), before);
}

// A host's transaction gets all changes or none. Who has deleted the row saves the others the next time.
TEST_P(ForeignChanges, OfARowThatWasGivenAwayAreNotPassedOverInAHostsTransaction) {
    std::unique_ptr<RFInstance> client = open(u"where owner = 'ann'");
    for (const int row : {0, 1})
        client->columns->primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(u"new"));
    database.run(u"update notes set owner = 'berta' where id = 3");
    const auto server = open(u"where owner = 'ann'");
    const auto transaction = database.connect();
    for (const int result : {-1, -1, 0}) {
        const auto copy = copyOf(*client, *server);
        copy->report->SetTransaction(transaction.get());
        EXPECT_EQ(copy->report->Update(), result);
        EXPECT_TRUE(ShrDbCommit(*transaction));
        EXPECT_EQ(notes(), result == 0 ? "1|new\n2|b\n3|c\n" : "1|a\n2|b\n3|c\n");
        client = copyOf(*copy, *client);
        if (client->report->RowCount() == 2)
            client->report->DeleteRow(2);
    }
}

// It counts as deleted when the table does not have it, and not when it came after the server had retrieved.
TEST_P(ForeignChanges, CountAsDoneWhereTheTableHasNoSuchRow) {
    for (const bool isState : {false, true}) {
        const auto server = open(u"");
        database.run(u"insert into notes values (4, 'ann', 'new')");
        const auto client = open(u""), colleague = open(u"");
        const auto save = [&](RFInstance& client) {
            if (isState)
                return copyOf(client, *server)->report->Update() == 0;
            return server->report->SetChangeBlob(changesOf(client)) == 0 && server->report->Update() == 0;
        };
        for (const auto* const each : {&client, &colleague}) {
            (*each)->report->DeleteRow(4);
            changesOf(**each); // which were lost
        }
        EXPECT_FALSE(save(*client));
        EXPECT_EQ(server->report->Retrieve(), 4);
        EXPECT_TRUE(save(*client));
        EXPECT_EQ(notes(), "1|a\n2|b\n3|c\n");
        EXPECT_EQ(server->report->Retrieve(), 3);
        EXPECT_TRUE(save(*colleague));
    }
}

// Whoever sent them looks for all such rows at once.
TEST_P(ForeignChanges, ThatAreRefusedAreAllNamed) {
    const auto server = open(u"where owner = 'berta'"), client = open(u"");
    for (const int row : {0, 2})
        client->columns->primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(u"new"));
    client->report->table->source = server->report->table->source;
    const ShrReasonScope call;
    EXPECT_EQ(copyOf(*client, *server)->report->Update(), -1);
    EXPECT_EQ(ShrToUtf8(call.reason({})),
              "The row is not in this list, or no longer, and nothing was saved of it: 1, 3.");
}

// The others are saved. Who deletes the row, or takes the change back, is rid of it.
TEST_P(ForeignChanges, OfARowThatWasGivenAwayHoldUpNoOthers) {
    for (const bool isState : {false, true})
        for (const bool isDeletion : {false, true}) {
            database.run(u"update notes set owner = 'ann', note = 'old'");
            std::unique_ptr<RFInstance> client = open(u"where owner = 'ann'");
            for (const int row : {0, 2})
                client->columns->primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(u"new"));
            database.run(u"update notes set owner = 'berta' where id = 3");
            const auto server = open(u"where owner = 'ann'");
            const auto save = [&] {
                if (isState) {
                    const auto copy = copyOf(*client, *server);
                    const int result = copy->report->Update();
                    client = copyOf(*copy, *client);
                    return result;
                }
                const int result = server->report->SetChangeBlob(changesOf(*client));
                EXPECT_EQ(server->report->Update(), 0);
                client->report->SetChangeBlob(changesOf(*server));
                return result;
            };
            EXPECT_EQ(save(), -1);
            EXPECT_EQ(notes(), "1|new\n2|old\n3|old\n");
            EXPECT_EQ(rfUnsavedRowCount(*client->report), 1);
            if (isDeletion)
                client->report->DeleteRow(3);
            else
                client->columns->primary.SetItemKeepOriginal(2, 2, RFValueView::ofText(u"old"));
            EXPECT_EQ(save(), isDeletion ? -1 : 0);
            EXPECT_EQ(rfUnsavedRowCount(*client->report) + client->report->DeletedCount(), 0);
            EXPECT_EQ(client->report->RowCount(), isDeletion ? 2 : 3);
            EXPECT_EQ(notes(), "1|new\n2|old\n3|old\n");
        }
}

TEST_P(ForeignChanges, OfRowsThatTheTableDoesNotHaveAreTold) {
    const auto client = open(u"");
    for (const int row : {0, 1})
        client->columns->primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(u"new"));
    client->report->DeleteRow(3);
    database.run(u"delete from notes where id <> 2");
    const auto server = open(u"");
    const ShrReasonScope call;
    EXPECT_EQ(open(u"")->report->SetChangeBlob(changesOf(*client)), -1);
    EXPECT_EQ(ShrToUtf8(call.reason({})), "Somebody else has changed or deleted the row: 1.");
    const RFRestoredState state = rfTakeFullState(*server, *rfGetFullState(*client));
    ASSERT_TRUE(state.instance);
    state.instance->report->table->connection.login = database.login();
    EXPECT_EQ(state.instance->report->Update(), -1);
    EXPECT_EQ(ShrToUtf8(call.reason({})),
              "Row 1: Somebody else has deleted it, or changed its key. Nothing was saved.");
    database.run(u"insert into notes values (1, 'cleo', 'd')"); // a client cannot wait for other people's keys
    EXPECT_EQ(state.instance->report->Update(), -1);
    EXPECT_EQ(notes(), "1|d\n2|b\n");
}

TEST_P(ForeignChanges, ThatTheTableHasAlreadyAreNotNamed) {
    const auto client = open(u""), server = open(u"");
    for (const int row : {0, 2})
        client->columns->primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(u"new"));
    server->report->table->updateWhere = 1;
    database.run(u"update notes set note = case id when 1 then 'new' else 'theirs' end where id <> 2");
    EXPECT_EQ(server->report->SetChangeBlob(changesOf(*client)), 0);
    const ShrReasonScope saving;
    EXPECT_EQ(server->report->Update(), -1);
    EXPECT_EQ(ShrToUtf8(saving.reason({})),
              "Row 3: Somebody else has changed note after it was read here. Nothing was saved.");
}

TEST_P(ForeignChanges, OfManyUnknownRowsAreToldApart) {
    constexpr int kRows = 600;
    std::u16string insert = u"insert into notes values ";
    for (int id = 4; id <= kRows; id++)
        insert += (id == 4 ? u"(" : u", (") + ShrFromUtf8(std::to_string(id)) + u", 'berta', 'd')";
    database.run(insert);
    const auto client = open(u"");
    for (int row = 0; row < kRows; row++)
        client->columns->primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(u"new"));
    database.run(u"delete from notes where owner = 'berta' and id <> 7 and id <> 500");
    const ShrReasonScope call;
    EXPECT_EQ(open(u"where owner = 'ann'")->report->SetChangeBlob(changesOf(*client)), -1);
    const std::string reason = ShrToUtf8(call.reason({}));
    EXPECT_NE(reason.find("The row is not in this list, or no longer, and nothing was saved of it: 7, 500."),
              reason.npos)
        << reason;
    EXPECT_NE(reason.find("Somebody else has changed or deleted the row: 2, 4, 5, 6, 8, 9,"), reason.npos) << reason;
}

// The first row cannot be read any more, which nobody notices who asks for the second one alone.
TEST_P(ForeignChanges, OfARowThatCameIntoTheSelectAskForNoOther) {
    database.run(u"alter table notes add weight bigint default 1");
    const auto server = open(u"where owner = 'ann'"), client = open(u"");
    server->events.handler = nullptr; // who hears the select may change it
    server->report->table->source = u"select id, note, abs(weight) from notes where owner = 'ann' order by id";
    client->columns->primary.SetItemKeepOriginal(1, 2, RFValueView::ofText(u"new"));
    database.run(u"update notes set owner = 'ann' where id = 2;"
                 u"update notes set weight = -9223372036854775808 where id = 1");
    EXPECT_EQ(server->report->SetChangeBlob(changesOf(*client)), 0);
    EXPECT_EQ(server->report->Update(), 0);
    EXPECT_EQ(notes(), "1|a\n2|new\n3|c\n");
}

// By a client that says that a new row with such a key may be saved already, by a process that has ended. It may even
// know what stands there.
TEST_P(ForeignChanges, ReachNoOtherRowAsANewOne) {
    const std::string before = notes();
    for (const auto& [isState, knowsNote] : {std::pair(false, false), {true, false}, {false, true}, {true, true}}) {
        const auto server = open(u"where owner = 'ann'"), client = open(u"");
        RFDataBuffer& rows = client->columns->primary;
        const int row = client->report->InsertRow(0) - 1;
        rows.SetItemKeepOriginal(row, 1, RFValueView::ofLong(2));
        if (knowsNote)
            rows.SetItemKeepOriginal(row, 2, RFValueView::ofText(u"b"));
        changesOf(*client);
        client->columns->rows().ledger.savedBy = 1;
        client->report->table->source = server->report->table->source;
        rows.SetItemKeepOriginal(row, 2, RFValueView::ofText(u"stolen"));
        const RFRestoredState state = isState ? rfTakeFullState(*server, *rfGetFullState(*client)) : RFRestoredState();
        ASSERT_EQ(state.instance != nullptr, isState);
        RFInstance& saving = isState ? *state.instance : *server;
        if (isState)
            saving.report->table->connection.login = database.login();
        else
            EXPECT_EQ(server->report->SetChangeBlob(changesOf(*client)), 0);
        EXPECT_EQ(saving.report->Update(), -1);
        EXPECT_EQ(notes(), before);
    }
}

// A document may first claim a row, and then change it.
TEST_P(ForeignChanges, ReachNoOtherRowsAsJson) {
    const auto import = [](RFInstance& server, int id, int status) {
        const std::u16string text =
            uR"({"identity": "70c86603-983b-4bd9-adbc-259436e43cbd", "version": 1, "platform": "Corvane",
                 "mapping-method": 0, "dataobject": {"name": "notes", "meta-columns": [{"name": "id"}, {"name": "note"}],
                 "primary-rows": [{"row-status": )" +
            ShrIntegerText(status) + uR"(, "columns": {"id": [)" + ShrIntegerText(id) +
            uR"(], "note": ["json", 1, "b"]}}]}})";
        RFJsonErrorList errors;
        rfJsonImport(*server.report, {RFJsonImportRequest::Way::byName, text.c_str()}, errors);
        return errors.text().empty();
    };
    const auto server = open(u"where owner = 'ann'");
    for (const int status : {1, 0, 1})
        EXPECT_EQ(import(*server, 2, status), status == 0);
    RFJsonErrorList errors;
    rfJsonImport(*server->report, {RFJsonImportRequest::Way::oneRow, u"{\"id\": 2, \"note\": \"b\"}"}, errors);
    EXPECT_FALSE(import(*server, 2, 1));
    EXPECT_TRUE(import(*server, 3, 1));
    EXPECT_EQ(server->report->Update(), 0);
    EXPECT_EQ(notes(), "1|a\n2|b\n3|json\n");
}

TEST_P(ForeignChanges, ReachAllRowsThatTheServerHas) {
    const auto server = open(u"where owner = 'ann'"), client = open(u"where owner = 'ann'");
    RFDataBuffer& rows = client->columns->primary;
    rows.SetItemKeepOriginal(0, 2, RFValueView::ofText(u"A"));
    rows.SetItemKeepOriginal(client->report->InsertRow(0) - 1, 1, RFValueView::ofLong(4));
    for (const std::u16string_view note : {u"new", u"newer"}) {
        rows.SetItemKeepOriginal(2, 2, RFValueView::ofText(note));
        EXPECT_EQ(server->report->SetChangeBlob(changesOf(*client)), 0);
        EXPECT_EQ(server->report->Update(), 0);
        EXPECT_EQ(client->report->SetChangeBlob(changesOf(*server)), 0);
    }
    rows.SetItemKeepOriginal(1, 2, RFValueView::ofText(u"C"));
    const RFRestoredState restored = rfTakeFullState(*server, *rfGetFullState(*client));
    ASSERT_TRUE(restored.instance);
    restored.instance->report->table->connection.login = database.login();
    EXPECT_EQ(restored.instance->report->Update(), 0);
    EXPECT_EQ(notes(), "1|A\n2|b\n3|C\n4|newer\n");
}

// Its host has not said yet that they are saved, and the answer gets lost.
TEST_P(ForeignChanges, AreSavedOnceAlsoWhereTheServerKeepsTheirStatus) {
    const auto server = open(u""), client = open(u"");
    client->columns->primary.SetItemKeepOriginal(client->report->InsertRow(0) - 1, 1, RFValueView::ofLong(4));
    const std::vector<std::byte> changes = changesOf(*client);
    for (int time = 0; time < 2; time++) {
        EXPECT_EQ(server->report->SetChangeBlob(changes), 0);
        EXPECT_EQ(server->report->Update(false), 0) << (messages.empty() ? "" : messages.back());
        EXPECT_EQ(server->report->Retrieve(), 4);
    }
}

// Whichever way the answer goes.
TEST_P(ForeignChanges, CountAsSavedOnceTheyAreCommitted) {
    enum class End { none, rollback, commit };
    for (const bool isJson : {false, true})
        for (const End end : {End::none, End::rollback, End::commit}) {
            const auto server = open(u""), client = open(u"");
            const auto transaction = database.connect();
            server->report->SetTransaction(transaction.get());
            const auto tell = [&](RFInstance& from, RFInstance& to) {
                if (const std::vector<std::byte> blob = isJson ? std::vector<std::byte>() : changesOf(from); !isJson)
                    return blob.empty() || to.report->SetChangeBlob(blob) == 0;
                CJsonSaxGenerator json;
                rfJsonRowExportRangeWithChildren(json, from, {.onlyChanged = true}, RFJsonForm::withHeader);
                RFJsonErrorList errors;
                return rfJsonImport(*to.report, {RFJsonImportRequest::Way::byName, json.GetText()}, errors) >= 0;
            };
            client->columns->primary.SetItemKeepOriginal(0, 2, RFValueView::ofText(isJson ? u"json" : u"blob"));
            client->report->DeleteRow(2);
            EXPECT_TRUE(tell(*client, *server));
            EXPECT_EQ(server->report->Update(false), 0);
            if (end != End::none) {
                EXPECT_TRUE(end == End::commit ? ShrDbCommit(*transaction) : ShrDbRollback(*transaction));
            }
            EXPECT_TRUE(tell(*server, *client));
            const int unsaved = end == End::commit ? 0 : 1;
            EXPECT_EQ(rfTableModifiedCount(*client->columns), unsaved) << isJson << int(end);
            EXPECT_EQ(client->report->DeletedCount(), unsaved) << isJson << int(end);
            if (end == End::commit)
                database.run(u"insert into notes values (2, 'berta', 'b')");
        }
}

// The client hears what the database has, of all such rows at once, also when the server works in a host's transaction
// that has begun before.
TEST_P(ForeignChanges, AreRefusedWhereOthersWereQuickerAndSavedOnceTheyAreCorrected) {
    for (const bool isOfHost : {false, true}) {
        database.run(u"update notes set note = 'old'");
        const auto server = open(u""), client = open(u"");
        for (const auto& each : {server.get(), client.get()})
            each->report->table->updateWhere = 1;
        const auto transaction = database.connect();
        if (isOfHost) {
            server->report->SetTransaction(transaction.get());
            EXPECT_EQ(server->report->Retrieve(), 3);
        }
        RFDataBuffer& rows = client->columns->primary;
        const auto save = [&](std::u16string_view note) {
            for (const int row : {0, 1, 2})
                rows.SetItemKeepOriginal(row, 2, RFValueView::ofText(note));
            EXPECT_EQ(server->report->SetChangeBlob(changesOf(*client)), 0);
            const int result = server->report->Update();
            EXPECT_EQ(client->report->SetChangeBlob(changesOf(*server)), 0);
            if (isOfHost) {
                EXPECT_TRUE(ShrDbCommit(*transaction));
            }
            return result;
        };
        if (isOfHost && GetParam() == TestDatabaseKind::sqlite) { // nobody else could write there
            EXPECT_TRUE(ShrDbCommit(*transaction));
        }
        database.run(u"update notes set note = 'theirs' where id <> 2");
        const ShrReasonScope saving;
        EXPECT_EQ(save(u"ours"), -1);
        EXPECT_EQ(ShrToUtf8(saving.reason(u"")),
                  "Row 1: Somebody else has changed note after it was read here. The same holds for Row 3. Nothing was "
                  "saved.");
        EXPECT_EQ(rows.item(0, 2, true).text, u"theirs");
        EXPECT_EQ(rows.item(2, 2, true).text, u"theirs");
        EXPECT_EQ(save(u"agreed"), 0) << isOfHost << (messages.empty() ? "" : messages.back());
        EXPECT_EQ(notes(), "1|agreed\n2|agreed\n3|agreed\n");
    }
}

} // namespace
