// A host may do anything in the middle of any event. Most faults show under the sanitizers only.
#include "tests/rf/host/hosted_report.h"
#include "tests/support/test_database.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <set>
#include <unistd.h>

namespace {

// The validation rule refuses the "-1" that play() types, since -1 > 0 is false, and accepts 701
// and 702. The second column starts at 3100, far from the first, to leave something to scroll to.
constexpr char16_t kCities[] = uR"rf(release 25;
table(column=(type=char(10) update=yes key=yes name=city dbname="city")
  column=(type=long update=yes name=people dbname="people" validation="long(gettext()) > 0")
  retrieve="select city, people from cities" update="cities" updatewhere=0)
group(level=1 header.height=20 trailer.height=20 by=("city")) header(height=60) detail(height=400)
column(band=detail id=1 x="0" y="0" width="300" height="70" tabsequence=10 font.height="-10")
column(band=detail id=2 x="3100" y="0" width="300" height="70" tabsequence=20 font.height="-10")
compute(band=trailer.1 x="0" y="0" width="300" height="20" expression="sum(people for group 1)" font.height="-10"))rf";

// One report with its rows, and another one that shows them too.
struct Scene {
    explicit Scene(TestDatabase& database) : database(database) {
        // The table outlives the scene, and play() updates it, so each scene puts the same three
        // cities back first.
        database.run(u"delete from cities; insert into cities values ('Bern', 134), ('Oslo', 700), ('Rome', 2800)");
        rfShareData(peer.window, owner.window);
    }
    ~Scene() { std::filesystem::remove(pdf); }

    // Raises every event that there is.
    void play() {
        const RFWindow window = owner.window;
        rfRetrieve(window, nullptr, 0); // no login yet
        rfSetDBvendor(window, u"SQLite");
        rfSetDBdatabase(window, database.login().database->c_str());
        peer.send(RFM_RETRIEVE, 1);
        for (const HostedReport* typist : {&owner, &peer}) {
            rfSetCurrentRowCol(typist->window, 2, 2);
            rfSetCurrentText(typist->window, u"-1");
            typist->send(RFM_ACCEPTTEXT);
            // The two typists enter different numbers, so the second one still changes the value
            // if both show the same row.
            rfSetCurrentText(typist->window, typist == &owner ? u"701" : u"702");
            rfSetSort(window, u"people d");
        }
        rfSetCurrentText(window, u"Roma");
        // The rows wander from owner to other and as a copy on to peer; with the deletion and the
        // typed texts, rfUpdate() then has several kinds of change to deal with.
        rfRowsMove(window, 1, 1, RF_PRIMARY, other.window, 1, RF_PRIMARY, RF_MOVE);
        rfRowsMove(other.window, 1, 1, RF_PRIMARY, peer.window, 1, RF_PRIMARY, RF_COPY);
        rfDeleteRow(peer.window, 2);
        rfUpdate(window);
        owner.send(RFM_RESELECTROW, 0, 1);
        owner.send(RFM_NAVIGATE3);
        owner.send(RFM_SETTABORDER, 2, 0);
        rfInsertRow(window, 1);
        rfSetFilter(peer.window, u"people > 200");
        rfGroupCalc(window);
        owner.send(RF_WM_VSCROLL, RF_SCROLL_BOTTOM);
        owner.send(RF_WM_HSCROLL, RF_SCROLL_TOP);
        owner.send(RF_WM_SIZE, 0, RF_PAIR(300, 150));
        for (uint32_t message : {RF_WM_MOVE, RF_WM_SETFOCUS, RF_WM_KEYDOWN, RF_WM_SYSCHAR, RF_WM_NCHITTEST,
                                 RF_WM_NCLBUTTONDOWN, RF_WM_NCLBUTTONDBLCLK, RF_WM_NCRBUTTONDOWN, RF_WM_KILLFOCUS})
            owner.send(message);
        rfSavePdf(peer.window, pdf.u16string().c_str());
        rfRowsDiscard(window, 1, 9, RF_PRIMARY);
    }

    TestDatabase& database;
    HostedReport owner{kCities, RF_HORIZONTAL_BAR | RF_VERTICAL_BAR}, peer{kCities}, other{kCities};
    const std::filesystem::path pdf =
        std::filesystem::temp_directory_path() / ("rowframe-mischief-" + std::to_string(getpid()) + ".pdf");
};

struct Mischief {
    const char* name;
    // asked is the report whose event is still running, so commit pulls the ground from under the
    // code that raised it.
    void (*commit)(Scene&, HostedReport& asked);
};

const Mischief kMischiefs[] = {
    {"EndsTheReport", [](Scene&, HostedReport& asked) { rfFree(asked.instance); }},
    {"EndsTheOwner", [](Scene& scene, HostedReport&) { rfDestroyWindow(scene.owner.window); }},
    {"EndsTheOthers",
     [](Scene& scene, HostedReport& asked) {
         for (HostedReport* report : {&scene.owner, &scene.peer, &scene.other})
             if (report != &asked)
                 rfDestroyWindow(report->window);
     }},
    {"ResetsTheRows", [](Scene&, HostedReport& asked) { asked.send(RFM_RESET); }},
    {"Retrieves", [](Scene&, HostedReport& asked) { rfRetrieve(asked.window, nullptr, 0); }},
    {"Updates", [](Scene&, HostedReport& asked) { rfUpdate(asked.window); }},
    {"EndsTheSharing", [](Scene&, HostedReport& asked) { rfShareDataOff(asked.window); }},
    {"SharesOtherRows", [](Scene& scene, HostedReport& asked) { rfShareData(asked.window, scene.other.window); }},
    {"DestroysAColumn", [](Scene&, HostedReport& asked) { asked.modify(u"destroy column people"); }},
    {"ReplacesTheTable",
     [](Scene&, HostedReport& asked) { asked.modify(u"table(column=(type=date name=city dbname=\"city\"))"); }},
};

class InEveryEventTheHost : public testing::TestWithParam<Mischief> {};
INSTANTIATE_TEST_SUITE_P(Events, InEveryEventTheHost, testing::ValuesIn(kMischiefs),
                         [](const auto& mischief) { return mischief.param.name; });

// Plays the scene again and again, doing the mischief in the first event, then in the second, and
// so on until a scene has no event with the chosen number.
TEST_P(InEveryEventTheHost, AndNothingBreaks) {
    TestDatabase database(TestDatabaseKind::sqlite);
    database.run(u"create table cities (city text primary key, people integer)");
    std::set<int> events;
    // count starts at 1 just to let the first round in. If chosen is 3 and a scene raises only
    // three events, count ends at 3, and 4 < 3 stops the loop.
    for (int chosen = 0, count = 1; chosen < count; ++chosen) {
        Scene scene(database);
        count = 0;
        for (HostedReport* report : {&scene.owner, &scene.peer, &scene.other}) {
            report->during = [&, report](int event, const int64_t*) {
                // The increment happens before the mischief, so events raised inside it already
                // count beyond chosen and cannot start it a second time.
                if (count++ != chosen)
                    return;
                events.insert(event);
                GetParam().commit(scene, *report);
                // The mischief may have silenced the rest of the scene, which would leave count at
                // chosen + 1 and stop the loop too early. With chosen = 3 this sets 5, so round 4
                // takes place.
                count = chosen + 2; // there may be another one
            };
        }
        scene.play();
        // Taken away before the checks and the destructors, whose events belong to no round.
        scene.owner.during = scene.peer.during = scene.other.during = nullptr;
        for (HostedReport* report : {&scene.owner, &scene.peer, &scene.other}) {
            // A report that was ended has no program and is passed over; one that survived must
            // still take a new row and have a current row.
            if (rfGetProgram(report->window)) {
                EXPECT_GT(rfInsertRow(report->window, 0), 0) << "after event " << chosen;
                EXPECT_GT(report->currentRow(), 0) << "after event " << chosen;
            }
        }
    }
    // Guards the scene itself: if a change to play() stops raising one of these events, the test
    // fails instead of quietly covering less.
    EXPECT_THAT(events, testing::IsSupersetOf({256,  512,  768,  769,  770,  1024, 1025, 1536, 1792, 2048,
                                               2050, 2309, 2310, 2317, 2318, 2319, 2320, 2321, 2322, 2323,
                                               2324, 2325, 2326, 2336, 2337, 2339, 2340, 2341}));
}

} // namespace
