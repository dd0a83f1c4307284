// The rows of a child travel to another copy of the report as those of its parent do.
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/form_habits.h"
#include "rf/storage/report_file.h"
#include "tests/rf/nested/family.h"

namespace {

// A parent with two rows nests the jobs, and the tests use those under its first row. The office
// is the side that saves, the laptop a copy that was loaded from a full state. Changes go to the
// office with changesOf() and take(), and after save() the answer comes back in the same way.
struct NestedCopies : Family {
    using Report = std::unique_ptr<RFInstance>;

    // The check on the title gives the tests a row that the database refuses. The number is the
    // key and comes from the database, so a new row has none until it is saved.
    NestedCopies() {
        database.run(u"CREATE TABLE jobs (no INTEGER PRIMARY KEY AUTOINCREMENT, title TEXT CHECK (title <> 'bad'))");
        define("jobs", R"(detail(height=16) table(column=(type=long name=no dbname="no" key=yes identity=yes)
            column=(type=char(9) name=title dbname="title" update=yes) update="jobs" updatewhere=1
            retrieve="SELECT no, title FROM jobs ORDER BY no"))");
        open("detail(height=16 height.autosize=yes) " + numbers("n <= 2") + child("detail", "jobs"));
        rfResetTrans(parent->window);
        parent->instance->report->table->connection.login = database.login();
        EXPECT_EQ(retrieve(), 2);
    }
    // Writes the full state and loads it into a new instance, as after a restart. A test that lets
    // the copy use the database sets the login on it first.
    Report reopened(RFInstance& instance) {
        Report opened = rfLoadFullState(instance.extensions, nullptr, *rfGetFullState(instance), nullptr).instance;
        opened->report->InitRuntime();
        return opened;
    }
    // For the first row of the parent.
    template <typename Work>
    static auto withJobs(RFInstance& instance, Work work) {
        // This object gives access to the child, so the work is done while it lives, and the
        // result must not refer to the child.
        const RFNestedReport nested(*instance.report->nestedReports[0], 0);
        EXPECT_TRUE(nested);
        return work(*nested.child().report);
    }
    static std::vector<std::byte> changesOf(RFInstance& instance) {
        // GetChangeBlob also writes a count, which nobody needs here; mutable lets the lambda keep
        // it in its own copy. An empty blob means that there is nothing to send.
        return withJobs(instance, [count = 0](RFRowframe& jobs) mutable { return jobs.GetChangeBlob(count); });
    }
    // Gives 0 when the changes are taken and -1 when the blob is empty.
    static int take(RFInstance& instance, const std::vector<std::byte>& changes) {
        return withJobs(instance, [&](RFRowframe& jobs) { return jobs.SetChangeBlob(changes); });
    }
    static int save(RFInstance& instance) {
        return withJobs(instance, [](RFRowframe& jobs) { return jobs.Update(); });
    }
    static void add(RFInstance& instance, std::u16string_view title = u"roof") {
        withJobs(instance, [&](RFRowframe& jobs) {
            // InsertRow gives a number that counts from 1, while the store counts from 0.
            const int row = jobs.InsertRow(0) - 1;
            jobs.instance.columns->primary.SetItemKeepOriginal(row, 2, RFValueView::ofText(title));
        });
    }
};

// The laptop sends the same new row four times and reads only the last answer. It still has the
// row as unsaved after each restart, and the office must recognise it instead of inserting it
// again, so the table ends with the single row 1|roof.
TEST_F(NestedCopies, ANewRowIsSavedOnceAlsoAfterALostAnswerAndARestart) {
    RFInstance& office = *parent->instance;
    Report laptop = reopened(office);
    add(*laptop);
    for (int times = 0; times < 3; ++times) {
        EXPECT_EQ(take(office, changesOf(*laptop)), 0);
        EXPECT_EQ(save(office), 0);
        laptop = reopened(*laptop); // before the answer came
        // The retrieve renews the rows of the office, the child's among them, before the same
        // changes arrive again.
        EXPECT_EQ(retrieve(), 2);
    }
    EXPECT_EQ(take(office, changesOf(*laptop)), 0);
    EXPECT_EQ(save(office), 0);
    EXPECT_EQ(take(*laptop, changesOf(office)), 0);
    EXPECT_EQ(changesOf(*laptop), std::vector<std::byte>());
    EXPECT_EQ(database.query(u"SELECT * FROM jobs"), "1|roof\n");
}

// The rows of a child go with those of its parent, and so does its copy.
TEST_F(NestedCopies, WhatARetrieveOfTheParentGaveUpIsNoLongerSpokenOf) {
    RFInstance& office = *parent->instance;
    const Report laptop = reopened(office);
    laptop->report->table->connection.login = database.login();
    add(*laptop, u"bad");
    EXPECT_EQ(take(office, changesOf(*laptop)), 0);
    EXPECT_EQ(save(office), -1);
    // The answer about the refused row is made before the laptop retrieves and taken after it,
    // when that row is gone. It is accepted without effect, and the refused title does not reach
    // the office a second time.
    const std::vector<std::byte> answer = changesOf(office);
    EXPECT_EQ(laptop->report->Retrieve(), 2);
    EXPECT_EQ(take(*laptop, answer), 0);
    EXPECT_EQ(changesOf(*laptop), std::vector<std::byte>());
    add(*laptop);
    EXPECT_EQ(take(office, changesOf(*laptop)), 0);
    EXPECT_EQ(save(office), 0);
    EXPECT_EQ(database.query(u"SELECT title FROM jobs"), "roof\n");
}

TEST_F(NestedCopies, AnAnswerToAFullStateIsUnderstood) {
    const Report laptop = reopened(*parent->instance);
    add(*laptop);
    // In the first round the office saves the row, and its answer settles it on the laptop. In the
    // second the state holds nothing unsaved, so the save has no work, the answer is empty and
    // take() gives -1.
    for (int times = 0; times < 2; ++times) {
        const Report office = rfTakeFullState(*parent->instance, *rfGetFullState(*laptop)).instance;
        ASSERT_TRUE(office);
        office->report->InitRuntime();
        office->report->table->connection.login = database.login();
        EXPECT_EQ(save(*office), 0);
        EXPECT_EQ(take(*laptop, changesOf(*office)), times == 0 ? 0 : -1) << "there is nothing to tell";
    }
    EXPECT_EQ(database.query(u"SELECT * FROM jobs"), "1|roof\n");
}

// The row is deleted on the laptop and, before that reaches the office, in the database as well.
// The office takes the deletion of a row it no longer has without an error, and its answer still
// settles the matter for the laptop.
TEST_F(NestedCopies, ADeletionIsDoneWhereSomebodyElseWasFaster) {
    RFInstance& office = *parent->instance;
    add(office);
    EXPECT_EQ(save(office), 0);
    const Report laptop = reopened(office);
    // DeleteRow counts from 1, unlike the index 0 by which withJobs finds the row of the parent.
    withJobs(*laptop, [](RFRowframe& jobs) { return jobs.DeleteRow(1); });
    database.run(u"DELETE FROM jobs");
    EXPECT_EQ(retrieve(), 2);
    EXPECT_EQ(take(office, changesOf(*laptop)), 0);
    EXPECT_EQ(take(*laptop, changesOf(office)), 0);
    EXPECT_EQ(changesOf(*laptop), std::vector<std::byte>());
}

TEST_F(NestedCopies, AReportFileKeepsWhatNobodyHasSaved) {
    RFInstance& office = *parent->instance;
    add(office);
    ShrStorage file(ShrStorageForm::memory, u"file");
    ASSERT_TRUE(rfKVRSaveReportToStorage(file, office, false));
    // Both rounds load the same file and so save the same row. The second save succeeds but adds
    // nothing, and the table keeps one row.
    for (int times = 0; times < 2; ++times) { // whoever opens it again has the same new row
        const Report opened = rfKVRLoadReport(office.extensions, file, nullptr);
        opened->report->InitRuntime();
        // The unsaved rows are read from the storage in a step of their own, after InitRuntime and
        // before the save.
        ASSERT_TRUE(rfKVRLoadUnsavedData(file, *opened));
        opened->report->table->connection.login = database.login();
        EXPECT_EQ(save(*opened), 0);
        EXPECT_EQ(database.query(u"SELECT * FROM jobs"), "1|roof\n");
    }
}

// The laptop has no database, and the parts of a visit belong to it by the key that it gets when it is saved.
struct NestedParts : Family {
    // With isNumbered the database gives the visits their number; otherwise the test puts it in.
    // keyOfParts goes into the definition of the parts' visit column, where key=yes makes it a
    // part of their key. A new part starts with the number of its visit through its initial value.
    void openVisits(bool isNumbered, const std::string& keyOfParts = "") {
        database.run(
            u"DROP TABLE IF EXISTS parts; DROP TABLE IF EXISTS visits; CREATE TABLE visits (no INTEGER PRIMARY "
            u"KEY, lift TEXT); CREATE TABLE parts (no INTEGER PRIMARY KEY, visit INTEGER, part TEXT)");
        define("parts", R"(detail(height=16) table(column=(type=long name=no dbname="no" key=yes identity=yes)
            column=(type=long name=visit dbname="visit" update=yes initial=":visit" )" +
                            keyOfParts + R"()
            column=(type=char(9) name=part dbname="part" update=yes) update="parts" updatewhere=1
            retrieve="SELECT no, visit, part FROM parts WHERE visit = :visit" arguments=(("visit", number))))");
        open(std::string(R"(detail(height=16) table(column=(type=long name=no dbname="no" key=yes update=yes )") +
             (isNumbered ? "identity=yes" : "") +
             R"() column=(type=char(9) name=lift dbname="lift" update=yes) update="visits" updatewhere=1
            retrieve="SELECT no, lift FROM visits") )" +
             child("detail", "parts", "nest_arguments=((\"no\"))"));
        rfResetTrans(parent->window);
    }
    // Writes into the last row, so the report must have one. Rows from InsertRow(0) are added at
    // the end, which makes a new row the one that is written.
    static void put(RFRowframe& report, int column, const RFValueView& value) {
        report.instance.columns->primary.SetItemKeepOriginal(report.RowCount() - 1, column, value);
    }
    // For each visit, as the table has it in the end.
    template <typename Work>
    static void forEachVisit(RFInstance& instance, Work work) {
        for (int row = 0; row < instance.report->RowCount(); ++row)
            if (const RFNestedReport nested(*instance.report->nestedReports[0], row); nested)
                work(*nested.child().report);
    }
    // Gives the report of the visits.
    RFRowframe& logIn() {
        RFRowframe& visits = *parent->instance->report;
        visits.table->connection.login = database.login();
        return visits;
    }
};

// The parts are entered before their visit is saved, and all of it travels in one full state. The
// join finds them only if each part was saved with the number of its visit.
TEST_F(NestedParts, NewRowsTakeTheirsAlong) {
    for (const bool isNumbered : {true, false}) {
        openVisits(isNumbered);
        for (const char16_t* const lift : {u"tower", u"museum"}) {
            RFRowframe& visits = *parent->instance->report;
            // The numbers are 1 and 2 here, so visits that the database does not number get the
            // keys 10 and 20.
            const int number = visits.InsertRow(0);
            if (!isNumbered)
                put(visits, 1, RFValueView::ofLong(number * 10));
            put(visits, 2, RFValueView::ofText(lift));
        }
        forEachVisit(*parent->instance, [](RFRowframe& parts) {
            parts.InsertRow(0);
            put(parts, 3, RFValueView::ofText(u"lamp"));
        });
        // A visit without parts is saved too, but the join leaves it out.
        const int withoutParts = parent->instance->report->InsertRow(0);
        if (!isNumbered)
            put(*parent->instance->report, 1, RFValueView::ofLong(withoutParts * 10));
        const std::unique_ptr<RFInstance> office =
            rfLoadFullState(parent->instance->extensions, nullptr, *rfGetFullState(*parent->instance), nullptr)
                .instance;
        office->report->InitRuntime();
        forEachVisit(*office, [](RFRowframe& parts) { EXPECT_LE(parts.Update(), 0); }); // before anybody has logged in
        office->report->table->connection.login = database.login();
        EXPECT_EQ(office->report->Update(), 0);
        forEachVisit(*office, [](RFRowframe& parts) { EXPECT_EQ(parts.Update(), 0); });
        EXPECT_TRUE(rfGetFullState(*office)) << "nothing has failed since";
        EXPECT_EQ(database.query(u"SELECT lift, part FROM visits JOIN parts ON parts.visit = visits.no ORDER BY lift"),
                  "museum|lamp\ntower|lamp\n")
            << isNumbered;
    }
}

// A colleague has saved the visit, with a part that the laptop has not seen. It shows that once it has a database.
TEST_F(NestedParts, StandBesideThoseThatWereEnteredBeforeTheLogin) {
    openVisits(true);
    RFRowframe& visits = *parent->instance->report;
    visits.InsertRow(0);
    put(visits, 2, RFValueView::ofText(u"tower"));
    const std::unique_ptr<RFInstance> office =
        rfLoadFullState(visits.instance.extensions, nullptr, *rfGetFullState(visits.instance), nullptr).instance;
    office->report->InitRuntime();
    office->report->table->connection.login = database.login();
    EXPECT_EQ(office->report->Update(), 0);
    int count = 0;
    // The answer of the office brings the laptop the number 1 that the visit got in the database.
    EXPECT_EQ(visits.SetChangeBlob(office->report->GetChangeBlob(count)), 0);
    database.run(u"INSERT INTO parts VALUES (7, 1, 'lamp')");

    const auto parts = [&] {
        std::string names;
        forEachVisit(visits.instance, [&](RFRowframe& parts) {
            for (int row = 0; row < parts.RowCount(); row++)
                names += ShrToUtf8(parts.instance.columns->primary.item(row, 3).asText()) + " ";
        });
        return names;
    };
    forEachVisit(visits.instance, [](RFRowframe& parts) {
        parts.InsertRow(0);
        put(parts, 3, RFValueView::ofText(u"rope"));
    });
    // Without a login only the part entered here is shown; the lamp appears behind it after the
    // login.
    EXPECT_EQ(parts(), "rope ");
    logIn();
    EXPECT_EQ(parts(), "rope lamp ");
    forEachVisit(visits.instance, [](RFRowframe& parts) { EXPECT_EQ(parts.Update(), 0); });
    EXPECT_EQ(parts(), "rope lamp ");
    // The lamp has the number 7, so the database gives the rope 8 and it comes second.
    EXPECT_EQ(database.query(u"SELECT visit, part FROM parts ORDER BY no"), "1|lamp\n1|rope\n");
}

// Databases let nobody delete a visit that has parts. A part that was entered before the visit was deleted is no part.
TEST_F(NestedParts, AreDeletedBeforeTheirRow) {
    openVisits(true);
    // The reference has no cascade, so the database refuses to delete visit 1 while the lamp is
    // there.
    database.run(u"DROP TABLE parts; CREATE TABLE parts (no INTEGER PRIMARY KEY, visit INTEGER REFERENCES visits, "
                 u"part TEXT); INSERT INTO visits VALUES (1, 'tower'), (2, 'museum'); "
                 u"INSERT INTO parts VALUES (1, 1, 'lamp'), (2, 2, 'door')");
    rfResetTrans(parent->window);
    RFRowframe& visits = logIn();
    ASSERT_EQ(retrieve(), 2);
    {
        const RFNestedReport nested(*visits.nestedReports[0], 0);
        RFRowframe& parts = *nested.child().report;
        // The parts get no Update of their own, so the update of the visits has to deal with both
        // changes: it deletes the lamp before the visit and does not save the rope.
        parts.DeleteRow(1);
        parts.InsertRow(0);
        put(parts, 3, RFValueView::ofText(u"rope"));
    }
    visits.DeleteRow(1);
    EXPECT_EQ(visits.Update(), 0);
    EXPECT_EQ(database.query(u"SELECT lift, part FROM visits JOIN parts ON parts.visit = visits.no"), "museum|door\n");
    EXPECT_EQ(database.query(u"SELECT count(*) FROM parts"), "1\n");
}

// That was the database, and nobody else.
TEST_F(NestedParts, FollowTheirRowToItsNewKey) {
    for (const char* const keyOfParts : {"", "key=yes"}) {
        openVisits(false, keyOfParts);
        database.run(
            u"DROP TABLE parts; CREATE TABLE parts (no INTEGER PRIMARY KEY, visit INTEGER REFERENCES visits ON "
            u"UPDATE CASCADE, part TEXT); INSERT INTO visits VALUES (1, 'tower'); "
            u"INSERT INTO parts VALUES (1, 1, 'lamp'), (2, 1, 'door')");
        RFRowframe& visits = logIn();
        // The key changes by an update of the row, which the cascade needs; a delete with an
        // insert would not move the parts.
        visits.table->updatesKeyInPlace = true;
        ASSERT_EQ(retrieve(), 1);
        forEachVisit(visits.instance, [](RFRowframe& parts) {
            // Row 2 is the door. put() then writes to the last row that is left, the lamp.
            parts.DeleteRow(2);
            put(parts, 3, RFValueView::ofText(u"rope"));
        });
        // The cascade moves the stored parts to visit 7 while the report has read them under 1, so
        // their own update has to follow them there.
        put(visits, 1, RFValueView::ofLong(7));
        EXPECT_EQ(visits.Update(), 0);
        forEachVisit(visits.instance, [](RFRowframe& parts) {
            EXPECT_EQ(parts.Update(), 0);
            EXPECT_EQ(parts.instance.columns->primary.item(0, 2).asNumber(), 7);
        });
        EXPECT_EQ(database.query(u"SELECT * FROM parts"), "1|7|rope\n") << keyOfParts;
    }
}

// Other visits have the same year, and others the same number.
TEST_F(NestedParts, FollowTheirRowWhereItsKeyHasTwoColumns) {
    // With 2026 only the number of the visit changes, with 2027 both columns of its key.
    for (const char* const keyOfParts : {"", "key=yes"})
        for (const int year : {2026, 2027}) {
            database.run(u"DROP TABLE IF EXISTS parts; DROP TABLE IF EXISTS visits; CREATE TABLE visits (year INTEGER, "
                         u"no INTEGER, lift TEXT, PRIMARY KEY (year, no)); CREATE TABLE parts (no INTEGER PRIMARY KEY, "
                         u"year INTEGER, visit INTEGER, part TEXT, FOREIGN KEY (year, visit) REFERENCES visits ON "
                         u"UPDATE CASCADE); INSERT INTO visits VALUES (2026, 1, 'tower'), (2026, 2, 'museum'), "
                         u"(2027, 1, 'bridge'); INSERT INTO parts VALUES (1, 2026, 1, 'lamp'), (2, 2026, 1, 'door'), "
                         u"(3, 2026, 2, 'rope'), (4, 2027, 1, 'rail')");
            define("parts", R"(detail(height=16) table(column=(type=long name=no dbname="no" key=yes identity=yes)
                column=(type=long name=year dbname="year" update=yes initial=":year" )" +
                                std::string(keyOfParts) + R"()
                column=(type=long name=visit dbname="visit" update=yes initial=":visit" )" +
                                keyOfParts + R"()
                column=(type=char(9) name=part dbname="part" update=yes) update="parts" updatewhere=1
                retrieve="SELECT no, year, visit, part FROM parts WHERE year = :year AND visit = :visit"
                arguments=(("year", number), ("visit", number))))");
            open(R"(detail(height=16) table(column=(type=long name=year dbname="year" key=yes update=yes)
                column=(type=long name=no dbname="no" key=yes update=yes)
                column=(type=char(9) name=lift dbname="lift" update=yes) update="visits" updatewhere=1
                updatekeyinplace=yes retrieve="SELECT year, no, lift FROM visits ORDER BY year, no") )" +
                 child("detail", "parts", "nest_arguments=((\"year\"), (\"no\"))"));
            rfResetTrans(parent->window);
            RFRowframe& visits = logIn();
            ASSERT_EQ(retrieve(), 3);
            {
                const RFNestedReport nested(*visits.nestedReports[0], 0);
                RFRowframe& parts = *nested.child().report;
                // In the first visit the door goes, the lamp becomes a net and a new part comes.
                parts.DeleteRow(2);
                put(parts, 4, RFValueView::ofText(u"net"));
                parts.InsertRow(0);
                put(parts, 4, RFValueView::ofText(u"new"));
            }
            // The visit moves to (year, 7). The museum shares its old year and the bridge its old
            // number, so a search by one column alone would also touch the rope or the rail.
            visits.instance.columns->primary.SetItemKeepOriginal(0, 1, RFValueView::ofLong(year));
            visits.instance.columns->primary.SetItemKeepOriginal(0, 2, RFValueView::ofLong(7));
            EXPECT_EQ(visits.Update(), 0);
            forEachVisit(visits.instance, [](RFRowframe& parts) { EXPECT_EQ(parts.Update(), 0); });
            const std::string moved = "|" + std::to_string(year) + "|7|";
            // The highest number is 4 when the new part is saved, so it gets 5. For 2027 the moved
            // rows are 1|2027|7|net and 5|2027|7|new, beside the untouched 3 and 4.
            EXPECT_EQ(database.query(u"SELECT * FROM parts ORDER BY no"),
                      "1" + moved + "net\n3|2026|2|rope\n4|2027|1|rail\n5" + moved + "new\n")
                << keyOfParts;
        }
}

// Where the database has not moved them, the new value leads to the parts of another visit.
TEST_F(NestedParts, StayWhereTheDatabaseHasThem) {
    openVisits(false, "key=yes");
    // There is no reference, so the lamp stays under visit 1 when the visit becomes 7. Another
    // part 1 exists under visit 7, and the number alone does not tell the two apart.
    database.run(
        u"DROP TABLE parts; CREATE TABLE parts (no INTEGER, visit INTEGER, part TEXT, PRIMARY KEY (no, visit)); "
        u"INSERT INTO visits VALUES (1, 'tower'); INSERT INTO parts VALUES (1, 1, 'lamp'), (1, 7, 'lamp')");
    RFRowframe& visits = logIn();
    visits.table->updatesKeyInPlace = true;
    ASSERT_EQ(retrieve(), 1);
    forEachVisit(visits.instance, [](RFRowframe& parts) { put(parts, 3, RFValueView::ofText(u"rope")); });
    put(visits, 1, RFValueView::ofLong(7));
    EXPECT_EQ(visits.Update(), 0);
    // The change has to go to the part under 1; following the visit to 7 would overwrite the other
    // lamp.
    forEachVisit(visits.instance, [](RFRowframe& parts) { EXPECT_EQ(parts.Update(), 0); });
    EXPECT_EQ(database.query(u"SELECT * FROM parts ORDER BY visit"), "1|1|rope\n1|7|lamp\n");
}

// The database would delete a colleague's part together with the visit.
TEST_F(NestedParts, KeepTheirRowWhenSomebodyElseHasChangedThem) {
    openVisits(true);
    database.run(u"DROP TABLE parts; CREATE TABLE parts (no INTEGER PRIMARY KEY, visit INTEGER REFERENCES visits ON "
                 u"DELETE CASCADE, part TEXT); INSERT INTO visits VALUES (1, 'tower'), (2, 'museum'); "
                 u"INSERT INTO parts VALUES (1, 1, 'lamp')");
    RFRowframe& visits = logIn();
    visits.instance.states.of<RFFormHabits>().turnOn(false);
    ASSERT_EQ(retrieve(), 2);
    {
        const RFNestedReport nested(*visits.nestedReports[0], 0);
        nested.child().report->DeleteRow(1);
    }
    visits.DeleteRow(1);
    // The part changes in the database after the report has deleted its own row of it, so that row
    // is out of date when the update comes.
    database.run(u"UPDATE parts SET part = 'theirs'");
    // The update gives no error, yet the deleted visit stands in the report again and the changed
    // part is still in the database.
    EXPECT_EQ(visits.Update(), 0);
    EXPECT_EQ(visits.RowCount(), 2);
    EXPECT_EQ(database.query(u"SELECT part FROM parts"), "theirs\n");
}

} // namespace
