// A crosstab in a report with rows: each of them has its own source, and its own columns.
#include "include/rowframe/files.h"
#include "include/rowframe/storage.h"
#include "tests/rf/nested/family.h"

#include <array>
#include <set>

namespace {

using testing::HasSubstr, testing::IsEmpty;

// The trailing space lets the next clause be appended directly.
const std::string kGrowing = "detail(height=16 height.autosize=yes) ";

// Puts the crosstab x either straight into the parent or into a composite c, which takes the
// parent's n and hands it on to x as p. The helpers write their definitions into the fixture's
// folder, and openComposite() counts on x being defined there by its caller.
class NestedCrosstab : public Family {
protected:
    // The numbers that meet the condition, each in a column of its own; then their sum.
    void defineCrosstab(const std::string& condition, const std::string& arguments = {}) const {
        // The constant 'r' gathers all numbers into one row, so the trailer repeats the total of
        // that row. The condition lands inside the quoted SELECT and must not hold double quotes;
        // the arguments follow the closing quote, still within table().
        define("x",
               R"x(header[1](height=0) header[2](height=16) detail(height=16)
                  table(column=(type=char(9) name=r dbname="r") column=(type=number name=v dbname="v")
                        retrieve="SELECT n FROM t WHERE )x" +
                   condition + "\" " + arguments + R"x()
                  crosstab(band=foreground crosstabonly=yes sourcenames="n" rows="'r'" columns="'k' + n"
                           values="sum(n for crosstab)")
                  group(level=1 trailer.height=16 by=("r"))
                  compute(band=trailer.1 expression="'all' + sum(total for group 1)" x="90" y="0" width="40" height="16")
                  column(band=detail id=1 name=r x="0" y="0" width="40" height="16")
                  text(band=header[2] name=v_t text="@key" x="45" y="0" width="40" height="16")
                  column(band=detail id=2 name=v x="45" y="0" width="40" height="16")
                  compute(band=detail name=total expression="crosstabsum(1)" x="90" y="0" width="40" height="16"))x",
               "processing=4 crosstab.dynamic=yes");
    }

    void openThroughComposite() {
        // The remainder gives every row another width: p = 1 selects 10 and 11, p = 2 only 20, and
        // p = 3 selects 30 to 32.
        defineCrosstab("n BETWEEN :p * 10 AND :p * 10 + 2 - :p % 3", R"(arguments=(("p", number)))");
        openComposite();
    }

    void openComposite(const std::string& place = {}) {
        define("c",
               kGrowing + R"(table(column=(type=char(1) name=a dbname="a") unbound="yes" arguments=(("p", number))) )" +
                   child("detail", "x", R"(nest_arguments=(("p")) )" + place),
               "processing=5");
        // Three rows, with n = 1, 2 and 3, and each passes its n to c as p.
        open(kGrowing + numbers("n <= 3") + child("detail", "c", R"(nest_arguments=(("n")))") +
             R"(export.xml(usetemplate="t" template=(name="t" xml="<r><o __cvband='detail'>c</o></r>")))");
    }

    // What a report file of the parent prints, without a database.
    std::string printedFromFile() const {
        const std::u16string file = (folder / "all.kvr").u16string();
        // EXPECT and not ASSERT, since a fatal assertion can only stand in a function that returns
        // void.
        EXPECT_GT(rfSaveAs(parent->window, file.c_str(), RF_SAVE_REPORT, RF_UTF8), 0);
        RFInstance* loaded = rfLoadFile(file.c_str(), nullptr);
        // This window gets no transaction, so what it prints has to come out of the file: first
        // the definition, then the data.
        const RFWindow window =
            rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, loaded);
        EXPECT_GE(rfLoadData(file.c_str(), window), 0);
        const std::string words = printOf(*loaded).words();
        rfFree(loaded);
        return words;
    }
};

TEST_F(NestedCrosstab, OnlyACompositeMayGiveItArguments) {
    defineCrosstab("n = :p", R"(arguments=(("p", number)))");
    open(kGrowing + numbers("n <= 3") + child("detail", "x", R"(nest_arguments=(("n")))"));
    retrieve();
    EXPECT_EQ(printOf(*parent->instance).words(), "");
    // Without its first letter the word matches in either case.
    EXPECT_THAT(parent->message(), HasSubstr("rosstab"));

    openThroughComposite();
    EXPECT_EQ(retrieve(), 3);
    // Each row has only its own keys. The sum 10 + 11 = 21 stands once as the total and once in
    // the trailer, so a single number comes out three times: 20 20 all20.
    const std::string printed = "k10 k11 r 10 11 21 all21 k20 r 20 20 all20 k30 k31 k32 r 30 31 32 93 all93";
    EXPECT_EQ(printOf(*parent->instance).words(), printed);
    EXPECT_EQ(printedFromFile(), printed);
}

// On sheets of 400 pixels, with so many columns of 40 in each of three rows, and their total behind them.
TEST_F(NestedCrosstab, NoColumnIsLostOrCutWhateverTheWidthsOfTheOthers) {
    for (const auto& counts : {std::array{12, 2, 20}, {20, 12, 1}, {1, 8, 9}, {9, 1, 1}}) {
        std::string keys;
        std::set<std::string> totals;
        for (const int count : counts) {
            for (int key = 10; key < 10 + count; ++key)
                keys += "k" + std::to_string(key) + " ";
            // The keys run from 10 to 9 + count, which makes the sum count * (10 + 9 + count) / 2,
            // for 12 keys 12 * 31 / 2 = 186. In a set, equal counts like the two 1s of {9, 1, 1}
            // leave one total.
            totals.insert("all" + std::to_string(count * (19 + count) / 2));
        }
        const std::string last = "9 + CASE :p WHEN 1 THEN " + std::to_string(counts[0]) + " WHEN 2 THEN " +
                                 std::to_string(counts[1]) + " ELSE " + std::to_string(counts[2]) + " END";
        defineCrosstab("n BETWEEN 10 AND " + last, R"(arguments=(("p", number)))");
        // The second and third repeat properties that child() has already written in the same
        // clause, so they count on the later value being the one in force.
        for (const std::string place : {"", R"(x="130")", R"(height.autosize=no height="80")"}) {
            SCOPED_TRACE(keys + place);
            openComposite(place);
            ASSERT_EQ(retrieve(), 3);
            // Header, detail and trailer of the crosstab take 48 pixels, so two rows would need 96
            // and cannot share a sheet of 90.
            const Printout printout = printOf(*parent->instance, 90); // one row on each page
            // Compares the order too, and finds a key that is missing or printed twice. The added
            // space matches the one that ends keys.
            EXPECT_EQ(withoutPages(printout.words("k")) + " ", keys);
            std::set<std::string> printed;
            for (const PrintedText& one : printout.startingWith("all"))
                printed.insert(one.text);
            EXPECT_EQ(printed, totals);
            std::set<int> named;
            for (const PrintedText& one : printout.startingWith("r"))
                named.insert(one.page);
            EXPECT_EQ(int(named.size()), printout.pages) << "the name of the row stands on each sheet";
            // Each field of x is 40 wide, so a text may start at 360 at the latest.
            for (const PrintedText& one : printout.texts)
                EXPECT_LE(one.x + 40, 400) << one.text << " on page " << one.page;
        }
    }
}

TEST_F(NestedCrosstab, GoesOnUnderItsOwnHeaderWhereAPageEnds) {
    define("x",
           R"x(header[1](height=0) header[2](height=16) detail(height=16)
              table(column=(type=char(9) name=r dbname="r") column=(type=number name=v dbname="v")
                    retrieve="SELECT n FROM t WHERE n BETWEEN :p * 10 AND :p * 10 + 5" arguments=(("p", number)))
              crosstab(band=foreground crosstabonly=yes sourcenames="n" rows="'r' + n" columns="'k' + int(n / 10)"
                       values="sum(n for crosstab)")
              column(band=detail id=1 name=r x="0" y="0" width="40" height="16")
              text(band=header[2] name=v_t text="@key" x="45" y="0" width="40" height="16")
              column(band=detail id=2 name=v x="45" y="0" width="40" height="16"))x",
           "processing=4 crosstab.dynamic=yes");
    openComposite();
    ASSERT_EQ(retrieve(), 3);
    // A crosstab is 16 + 6 * 16 = 112 pixels high. The first page holds k1 whole and k2 with two
    // rows (160 of 170), the second the other four rows of k2 and four of k3, each under a header
    // (80 + 80), and the third the last two of k3.
    const Printout printout = printOf(*parent->instance, 170);
    EXPECT_EQ(printout.words("k"), "k1 k2 | k2 k3 | k3");
    EXPECT_EQ(withoutPages(printout.words("r")),
              "r10 r11 r12 r13 r14 r15 r20 r21 r22 r23 r24 r25 r30 r31 r32 r33 r34 r35");
    for (const PrintedText& one : printout.texts)
        EXPECT_TRUE(one.isWhole) << one.text << " on page " << one.page;
}

TEST_F(NestedCrosstab, XmlHasTheColumnsOfEachRow) {
    openThroughComposite();
    retrieve();
    const std::string xml = parent->describe(u"rowframe.data.xml");
    // The closing tag right behind the last value shows that a row gets no empty cells for the
    // wider rows: the second ends after 20, while the third goes on to v_2.
    for (const char* cells : {"<v>10</v><v_1>11</v_1></x_group1>", "<v>20</v></x_group1>", "<v_2>32</v_2></x_group1>"})
        EXPECT_THAT(xml, HasSubstr(cells));
}

TEST_F(NestedCrosstab, NewListsReachEveryRowFromItsOwnSource) {
    defineCrosstab("n < 3");
    open(kGrowing + numbers("n <= 2") + child("detail", "x"));
    retrieve();
    EXPECT_EQ(printOf(*parent->instance).words(), "k1 k2 r 1 2 3 all3 k1 k2 r 1 2 3 all3");

    database.run(u"DELETE FROM t WHERE n = 1");
    // Only the crosstab in the second row retrieves again; the first keeps the number that was
    // deleted.
    const RFWindow second = acquire(u"x", 2);
    rfSetTrans(second, transaction.get());
    EXPECT_EQ(rfRetrieve(second, nullptr, 0), 1);
    EXPECT_EQ(printOf(*parent->instance).words(), "k1 k2 r 1 2 3 all3 k2 r 2 2 all2");
    EXPECT_EQ(printedFromFile(), "k1 k2 r 1 2 3 all3 k2 r 2 2 all2");

    // The transaction ends first, as a read left open could lock the table against the DROP. With
    // the table gone, new lists can only be made from the numbers each crosstab has kept.
    ShrDbCommit(*transaction);
    database.run(u"DROP TABLE t");
    EXPECT_EQ(rfModify(second, u"rowframe.crosstab.rows=\"'row' + n\""), nullptr);
    // The change made through the second row reaches both: the first crosstab still has 1 and 2,
    // the second only 2.
    EXPECT_EQ(printOf(*parent->instance).words("row"), "row1 row2 row2 | row1 row2"); // there stands the first total
    EXPECT_EQ(printOf(*parent->instance).words("k"), "k1 k2 k2");
    EXPECT_THAT(errors, IsEmpty());
}

} // namespace
