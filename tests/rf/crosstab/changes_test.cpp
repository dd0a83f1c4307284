// Dynamic crosstabs with other data, other templates and other lists.
#include "include/rowframe/design.h"
#include "include/rowframe/interfaces.h"
#include "platform/process/library_call.h"
#include "resources/dialogs/tables.h"
#include "rf/api/assembly.h"
#include "rf/control/dialogs/placed_report.h"
#include "rf/crosstab/crosstab_object.h"
#include "rf/data/patience.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/storage/image/image.h"
#include "rf/storage/report_file.h"
#include "tests/rf/crosstab/sales.h"

#include <QApplication>
#include <QWidget>
#undef slots // a word of Qt, and the table of an interface

namespace {

using testing::HasSubstr;

// The cells of the usual sales by region and year: the region, 2023, 2024 and the total. The first
// row is the sale without a region. North has 1 + 2 + 4 = 7 in 2023 and 32 in 2024.
const std::string kByYear = "||64|64\nNorth|7|32|39\nSouth|16|8|24\n";

TEST_F(Crosstab, ColumnsFollowTheDataAndTheDefinitionStays) {
    const HostedReport host(sales.crosstab({}));
    // Taken before any retrieve and compared at the end: the columns made from the data must not
    // find their way into the definition.
    const std::u16string definition = syntaxOf(host.window);
    sales.retrieve(host);
    EXPECT_EQ(cellsOf(host), kByYear);
    // What is described and written are the templates, two columns and a heading with the
    // placeholder @yr. The first year uses the template's own name n; the copies for later years
    // are n_1, n_2 and so on.
    EXPECT_EQ(host.describe(u"rowframe.column.count n_t.text"), "2\n@yr");
    EXPECT_EQ(host.describe(u"n_t_1.text n_1.id"), "2024\n3");
    // A year that appears gets its column in order, before the others, and the years that are
    // deleted lose theirs.
    database.run(u"update sales set yr = 2020 where n = 1");
    sales.retrieve(host);
    EXPECT_EQ(headingsOf(host, 1), "Region|2020|2023|2024|Grand Total ");
    database.run(u"delete from sales where yr > 2020");
    sales.retrieve(host);
    EXPECT_EQ(cellsOf(host), "North|1|1\n");
    // Without any rows there are no keys to make columns from, so those of the last retrieve stay,
    // and no message is left.
    database.run(u"delete from sales");
    EXPECT_EQ(sales.retrieve(host), 0);
    EXPECT_EQ(headingsOf(host, 1), "Region|2020|Grand Total ");
    EXPECT_EQ(host.message(), "");
    EXPECT_EQ(ShrToUtf8(syntaxOf(host.window)), ShrToUtf8(definition));
}

TEST_F(Crosstab, EveryCopyFollowsItsTemplateAndReadsItsOwnGroup) {
    const HostedReport host(sales.crosstab({}));
    sales.retrieve(host);
    // New objects are placed at the x of n so that they stand in the repeated column and are
    // copied with it.
    const std::string x = host.describe(u"n.x");
    EXPECT_EQ(host.modify(
                  ShrFromUtf8(
                      "n.color='0~tif(n > 10 and #2 > 10, 255, 1)' "
                      "create compute(band=detail name=twice expression='n * 2' x='5000' y='1' width='50' height='9') "
                      "create compute(band=footer name=most expression='max(twice for all)' x='" +
                      x +
                      "' y='1' width='9' height='9') "
                      "create line(band=footer name=rule x1='" +
                      x + "' x2='" + x + "' y1='0' y2='5')")
                      .c_str()),
              "");
    // The same is expected again after another retrieve, which makes the copies anew from the
    // templates.
    for (int round = 0; round < 2; ++round, sales.retrieve(host)) {
        EXPECT_EQ(cellsOf(host), "|||64|128|64\nNorth|7|14|32|64|39\nSouth|16|32|8|16|24\n");
        // Each copy of the footer total has to read the copy of twice in its own year: 2 * 16 = 32
        // for 2023 and 2 * 64 = 128 for 2024.
        EXPECT_EQ(evaluated(host, "most") + " " + evaluated(host, "most_1"), "32 128");
        // Row 0 is the sale without a region. In North the colour of n_1 shows that #2 was changed
        // along with the name: there n_1 is 32, but column 2 is 7, and a condition that still read
        // column 2 would give 1 instead of 255.
        constexpr int kNorth = 1;
        for (const auto& [name, color] : {std::pair(u"n", 1), {u"n_1", 255}})
            EXPECT_EQ(rfInstanceEvalInteger(
                          *host.instance, kNorth,
                          static_cast<RFLetteredGob*>(host.instance->report->FindObjectByName(name))->color),
                      color);
        EXPECT_NEAR(std::stoi(host.describe(u"rule_1.x1")), std::stoi(host.describe(u"n_1.x")), 1);
    }
    // A copy cannot be changed by itself while the crosstab is dynamic. Destroying a template
    // takes its copies along, so the cells are those of the beginning again.
    EXPECT_NE(host.modify(u"n_1.color=3"), "");
    EXPECT_EQ(host.modify(u"destroy twice destroy most"), "");
    EXPECT_EQ(cellsOf(host), kByYear);

    // In static mode the copies become objects of their own: they can be changed one by one, are
    // written with the definition, and keep the change when it is read again.
    EXPECT_EQ(host.modify(u"rowframe.crosstab.staticmode=yes"), "");
    EXPECT_EQ(host.modify(u"n_1.color=3"), "");
    const HostedReport frozen(syntaxOf(host.window));
    sales.retrieve(frozen);
    EXPECT_EQ(cellsOf(frozen), kByYear);
    EXPECT_EQ(frozen.describe(u"n_1.color"), "3");
}

// The placeholder is shown until the first retrieve. After one without rows there is no key to put
// in its place, and the heading shows nothing; the text of the template is still @yr.
TEST_F(Crosstab, WithoutRowsThereIsNothingInThePlaceOfKeys) {
    const HostedReport host(sales.crosstab({}));
    const auto heading = [&] {
        RFShownText buffer;
        return ShrToUtf8(static_cast<RFTextGob*>(host.instance->report->FindObjectByName(u"n_t"))
                             ->GetText(*host.instance, 0, buffer));
    };
    EXPECT_EQ(heading(), "@yr"); // whoever designs it wants to see it
    database.run(u"delete from sales");
    EXPECT_EQ(sales.retrieve(host), 0);
    EXPECT_EQ(heading(), "");
    EXPECT_EQ(host.describe(u"n_t.text"), "@yr");
}

// 199 copies to the right, the line may be off by 1 at most. A rounding error that grew with every
// copy would have moved it far from its column by then.
TEST_F(Crosstab, LinesStayWithTheLastOfManyColumns) {
    database.run(u"insert into sales (yr, n) with recursive y(i) as (select 1 union all select i + 1 from y where i < "
                 u"200) select i, 1 from y");
    const HostedReport host(sales.crosstab({}));
    const std::string x = host.describe(u"n.x");
    EXPECT_EQ(
        host.modify(
            ShrFromUtf8("create line(band=detail name=rule x1='" + x + "' x2='" + x + "' y1='0' y2='5')").c_str()),
        "");
    sales.retrieve(host);
    EXPECT_NEAR(std::stoi(host.describe(u"rule_199.x1")), std::stoi(host.describe(u"n_199.x")), 1);
}

// All three stand at the x of n, but the chart and the picture are not repeated for each year,
// whereas the ellipse is, as mark_1 shows. The chart also stays where it was put.
TEST_F(Crosstab, ChartsAndPicturesAboveAllKeysAreThereOnce) {
    const HostedReport host(sales.crosstab({}));
    sales.retrieve(host);
    const std::string x = host.describe(u"n.x"), place = " x='" + x + "' y='1' width='9' height='9')";
    EXPECT_EQ(host.modify(ShrFromUtf8("create graph(band=summary name=chart category='region' values='1'" + place +
                                      " create bitmap(band=header name=logo filename='logo.png'" + place +
                                      " create ellipse(band=summary name=mark" + place)
                              .c_str()),
              "");
    sales.retrieve(host);
    EXPECT_EQ(host.describe(u"chart.type logo.type mark.type"), "graph\nbitmap\nellipse");
    EXPECT_EQ(host.describe(u"chart.x"), x);
    EXPECT_EQ(host.describe(u"chart_1.type logo_1.type mark_1.type"), "!");
    EXPECT_EQ(host.describe(u"mark_1.type"), "ellipse");
}

// Every copy puts its own keys in place of @yr and @q, in a colour as well as in a value. Level 2
// is the year and level 1 the quarter over all years. For North in the first column that is 1000 *
// 7 + 3 = 7003; n_2, the first quarter of 2024, gives 1000 * 32 + 3 = 32003.
TEST_F(Crosstab, TotalsInAnyExpressionOfACopyTakeItsOwnKeys) {
    const HostedReport host(sales.crosstab({"region", "yr, q"}));
    sales.retrieve(host);
    EXPECT_EQ(host.modify(uR"x(n.color="0~t1000 * crosstabsum(1, 2, '@yr') + crosstabsum(1, 1, '@q')")x"), "");
    constexpr int kNorth = 1;
    for (const auto& [name, color] : {std::pair(u"n", 7003), {u"n_1", 7004}, {u"n_2", 32003}, {u"n_3", 32032}})
        EXPECT_EQ(
            rfInstanceEvalInteger(*host.instance, kNorth,
                                  static_cast<RFLetteredGob*>(host.instance->report->FindObjectByName(name))->color),
            color);
}

TEST_F(Crosstab, WhatUsersDraggedOutlivesAChangeOfTheTemplates) {
    const HostedReport host(sales.crosstab({}));
    sales.retrieve(host);
    // Column 2 is the year 2024. Its width and place are known to the copies alone, so they have
    // to be carried over when a change of the templates makes the copies anew.
    rfLayoutOf(*host.instance).gridColumns->resize(2, 333);
    rfLayoutOf(*host.instance).gridColumns->move(2, 1);
    for (const char16_t* change : {u"n.color=255", u"n_t.font.italic=1"}) {
        EXPECT_EQ(host.modify(change), "");
        EXPECT_EQ(host.describe(u"n_1.width n_t_1.width"), "333\n333");
        EXPECT_EQ(headingsOf(host, 1), "Region|2024|2023|Grand Total ");
    }
    // A width given to the template is meant for all copies and replaces the one that was dragged.
    host.modify(u"n.width=222");
    EXPECT_EQ(host.describe(u"n_1.width"), "222");
}

// A second column level adds a header band. The first band keeps its colour and the last one takes
// that of the former last, now as band 3. The label in the summary is made anew and must not
// borrow the white of region_t, which belongs to the background of the header.
TEST_F(Crosstab, TextsStayReadableUnderNewLists) {
    const HostedReport host(sales.crosstab({}));
    sales.retrieve(host);
    EXPECT_EQ(host.modify(u"region_t.color=16777215 rowframe.header[1].color=1 rowframe.header[2].color=2"), "");
    for (const char16_t* lists : {u"rowframe.crosstab.columns='yr, q'", u"rowframe.crosstab.columns='q, yr'"}) {
        EXPECT_EQ(host.modify(lists), "");
        EXPECT_EQ(host.describe(u"region_t.color rowframe.header[1].color rowframe.header[3].color"), "16777215\n1\n2");
        const auto& label = dynamic_cast<const RFLetteredGob&>(*host.instance->report->summary->objects.front());
        EXPECT_NE(rfDesignedValue(label.color), 16777215);
    }
}

// New lists build the bands again, and the heights that were set before have to be carried over to
// them.
TEST_F(Crosstab, BandsKeepTheirHeightsUnderNewLists) {
    const HostedReport host(sales.crosstab({}));
    sales.retrieve(host);
    EXPECT_EQ(host.modify(u"rowframe.header[2].height=77 rowframe.summary.height=88 rowframe.crosstab.rows='city'"),
              "");
    EXPECT_EQ(host.describe(u"rowframe.header[2].height rowframe.summary.height"), "77\n88");
}

// The conditions on n were written for single values; a total would nearly always exceed 9. The
// totals made for the new lists take only the constant part before the tab, so 255 and not the
// condition, while n itself keeps both.
TEST_F(Crosstab, ConditionsOfSingleValuesDoNotJudgeTotals) {
    const HostedReport host(sales.crosstab({}));
    sales.retrieve(host);
    EXPECT_EQ(host.modify(u"n.background.mode='0' n.background.color='255~tif(n > 9, 1, 2)' n.font.weight='400~tif(n > "
                          u"9, 700, 400)'"),
              "");
    EXPECT_EQ(host.modify(u"rowframe.crosstab.rows='region, city'"), "");
    EXPECT_EQ(host.describe(u"n.background.color"), "\"255\tif(n > 9, 1, 2)\"");
    int totals = 0;
    host.instance->report->forEachObject([&](RFGob& object) {
        if (object.kind != RFObjectKind::compute)
            return;
        const auto& total = dynamic_cast<const RFLetteredGob&>(object);
        for (const RFProperty& property : {total.font.weight, total.background.color})
            EXPECT_TRUE(!property || property->isConstant());
        totals += total.background.color && total.background.color->source == u"255";
    });
    // Without this the test would also pass if no total had been found.
    EXPECT_GT(totals, 2);
}

// The filter and the sort name the column of the second year. North with 32 and the sale without a
// region with 64 pass, South with 8 does not. Once 2024 is gone there is no n_1, and the retrieve
// has to bring both remaining regions instead of failing.
TEST_F(Crosstab, AFilterCountsAsLongAsItsColumnIsThere) {
    const HostedReport host(sales.crosstab({}));
    sales.retrieve(host);
    EXPECT_EQ(host.modify(u"rowframe.table.filter='n_1 > 10' rowframe.table.sort='n_1 A'"), "");
    sales.retrieve(host);
    EXPECT_EQ(cellsOf(host), "North|7|32|39\n||64|64\n");
    database.run(u"delete from sales where yr = 2024");
    EXPECT_EQ(sales.retrieve(host), 2);
}

// Two row keys that differ by a digit and a value that is listed twice would easily get the same
// names. Each column showing its own numbers proves them distinct: in the last row 16 for 2023, 32
// + 64 = 96 for 2024, and 112 from 3 sales in all.
TEST_F(Crosstab, NamesOfCopiesNeverRepeat) {
    const HostedReport host(
        sales.crosstab({"n > 8, n > 2", "yr", "sum(n for crosstab), count(n for crosstab), sum(n for crosstab)"}));
    sales.retrieve(host);
    EXPECT_EQ(cellsOf(host),
              "false|false|3|2|3||||3|2|3\nfalse|true|4|1|4|8|1|8|12|2|12\ntrue|true|16|1|16|96|2|96|112|3|112\n");
}

TEST_F(Crosstab, NewListsNeedNoDatabaseAndKeepNamesAndFormats) {
    std::u16string definition = sales.crosstab({}, false);
    // Renames the value wherever the definition has it. The new text does not contain the old one,
    // so the loop comes to an end; 7 is the length of what is replaced.
    for (size_t at; (at = definition.find(u"name=n ")) != definition.npos;)
        definition.replace(at, 7, u"name=pieces ");
    const HostedReport host(definition);
    sales.retrieve(host);
    // From here on everything has to come from the rows that were retrieved, since no select can
    // succeed any more.
    database.run(u"drop table sales");
    host.modify(u"pieces.format='000'");
    const std::u16string before = syntaxOf(host.window);
    // An unknown column, an empty list, empty entries and a switch to dynamic=no are turned down,
    // and each of them must leave the definition exactly as it was.
    for (const char16_t* wrong : {u"rowframe.crosstab.rows='nothing'", u"rowframe.crosstab.values=''",
                                  u"rowframe.crosstab.columns='yr,,'", u"rowframe.crosstab.dynamic=no"}) {
        EXPECT_NE(host.modify(wrong), "");
        EXPECT_EQ(syntaxOf(host.window), before);
    }
    EXPECT_EQ(host.modify(u"rowframe.crosstab.values='count(city for crosstab), sum(n for crosstab)' "
                          u"rowframe.crosstab.rows='yr, region' rowframe.crosstab.columns='q = 1'"),
              "");
    EXPECT_EQ(cellsOf(host), "2023|North|1|4|2|3|3|7\n2023|South|1|16|||1|16\n2024||||1|64|1|64\n2024|North|1|32|||1|"
                             "32\n2024|South|||1|8|1|8\n");
    // The sum has moved from the first value to the second, behind two row keys and the count, so
    // its id is 4. It is still called pieces and its copies still have the format.
    EXPECT_EQ(host.describe(u"pieces.id pieces_1.format rowframe.crosstab.rows rowframe.sparse"),
              "4\n000\nyr, region\nyr");
    // The crosstab was static; with new lists its columns follow the data, so it is written as
    // dynamic.
    EXPECT_THAT(ShrToUtf8(syntaxOf(host.window)), HasSubstr("crosstab.dynamic=yes"));
    EXPECT_NE(host.modify(u"rowframe.crosstab.dynamic=yes"), "");
    EXPECT_EQ(host.modify(u"rowframe.crosstab.rows='region' rowframe.crosstab.columns='yr' "
                          u"rowframe.crosstab.values='sum(n for crosstab)'"),
              "");
    EXPECT_EQ(cellsOf(host), kByYear);
}

TEST_F(Crosstab, ModelsMakeOtherCrosstabsWithTheOldLook) {
    HostedReport host(sales.crosstab({}));
    sales.retrieve(host);
    host.modify(u"n.format='000'");
    const HostedReport design(syntaxOf(host.window));
    // A value that names no column of the source gives no model.
    EXPECT_EQ(rfCrosstabBuildModel(design.instance, u"q", u"region", u"sum(none for crosstab)", nullptr, host.instance),
              nullptr);
    // The columns come first here and the rows second: q goes across and yr down, as the cells
    // below show.
    RFCrosstabModel* model =
        rfCrosstabBuildModel(design.instance, u"q", u"yr", u"sum(n for crosstab)", nullptr, host.instance);
    std::vector<std::string> steps;
    host.during = [&](int event, const int64_t* arguments) {
        if (event == RF_CROSSTAB_MESSAGE)
            steps.push_back(textArgument(arguments[0]));
    };
    for (const auto modify : {rfCrosstabModifyStatic, rfCrosstabModifyDynamic}) {
        RFInstance* made = nullptr;
        const HostedReport other(takeMade(modify(host.instance, &made, model, nullptr)));
        sales.retrieve(other);
        EXPECT_EQ(cellsOf(other), "2023|3|20||23\n2024|72||32|104\n");
        EXPECT_EQ(other.describe(u"n_2.format"), "000");
        // The steps of both rounds go into one list, so they can only be judged after the first
        // round, the static one, which reports this single step.
        if (modify == rfCrosstabModifyStatic) {
            EXPECT_THAT(steps, testing::ElementsAre("Calculating crosstab columns."));
        }
    }
    EXPECT_EQ(host.describe(u"rowframe.crosstab.columns"), "q");
    // Compares two source rows by year: 1 where the first row has the later year, 0 where both
    // have the same.
    const RFCrosstabSortContext byYear{host.instance, 0, 0, 1, 0};
    EXPECT_EQ(rfCrosstabSortCmp(&byYear, 4, 1), 1);
    EXPECT_EQ(rfCrosstabSortCmp(&byYear, 1, 2), 0);
}

TEST_F(Crosstab, TheHostMayDoAnythingWhileItHearsOfTheProgress) {
    const std::u16string definition = sales.crosstab({});
    const std::string byQuarter = "|64|||64\nNorth|3|4|32|39\nSouth|8|16||24\n";
    // Each deed is done at each of the four steps, both during a modify and during a retrieve.
    // What the host asked for last has to win: with the columns set to q in between, the result is
    // by quarter although the work had begun by year.
    const std::pair<std::function<void(HostedReport&)>, std::string> cases[] = {
        {[](HostedReport& host) { rfRetrieve(host.window, nullptr, 0); }, kByYear},
        {[](HostedReport& host) {
             host.modify(u"n.color=1 create text(band=footer text='a' x='0' y='0' width='9' height='9')");
         },
         kByYear},
        {[](HostedReport& host) { host.modify(u"rowframe.crosstab.columns='q'"); }, byQuarter},
        {[](HostedReport& host) { host.instance->report->resetRows(); }, ""},
        {[](HostedReport& host) { rfDestroyWindow(host.window); }, "gone"}};
    const std::string steps[] = {"Calculating crosstab columns.", "Calculating crosstab rows.", "Populating crosstab.",
                                 "Building crosstab."};
    for (const auto& [deed, outcome] : cases) {
        for (const std::string& step : steps) {
            for (const bool byModify : {false, true}) {
                HostedReport host(definition);
                sales.retrieve(host);
                bool isDone = false;
                // The deeds report progress themselves, so isDone is set before the deed starts;
                // otherwise it would call itself without end.
                host.during = [&, &deed = deed](int event, const int64_t* arguments) {
                    if (event == RF_CROSSTAB_MESSAGE && textArgument(arguments[0]) == step &&
                        !std::exchange(isDone, true))
                        deed(host);
                };
                byModify ? void(host.modify(u"rowframe.crosstab.rows='region'")) : void(sales.retrieve(host));
                EXPECT_TRUE(isDone);
                // After the window was destroyed there is nothing left to read, so the instance is
                // asked about first.
                EXPECT_EQ(rfInstanceIsAlive(host.instance) ? cellsOf(host) : "gone", outcome) << step << byModify;
            }
        }
    }
}

TEST_F(Crosstab, ImagesAndReportFilesBringItBack) {
    for (const bool isDynamic : {false, true}) {
        const HostedReport host(sales.crosstab({}, isDynamic));
        const auto loaded = rfImageLoadReport(rfExtensions(), rfImageSaveReport(*host.instance).value(), nullptr);
        ASSERT_TRUE(loaded);
        // An image holds the templates and not the copies. Saved before and after a retrieve, it
        // gives back the same definition and the same number of columns.
        EXPECT_EQ(ShrToUtf8(rfSyntaxOf(*loaded->report)), ShrToUtf8(syntaxOf(host.window)));

        ShrStorage early(ShrStorageForm::portable, u"Temp");
        EXPECT_FALSE(rfKVRSaveReportToStorage(early, *host.instance, true)) << "no source yet";
        sales.retrieve(host);
        const auto retrieved = rfImageLoadReport(rfExtensions(), rfImageSaveReport(*host.instance).value(), nullptr);
        ASSERT_TRUE(retrieved);
        EXPECT_EQ(ShrToUtf8(rfSyntaxOf(*retrieved->report)), ShrToUtf8(syntaxOf(host.window)));
        EXPECT_EQ(retrieved->columns->count(), loaded->columns->count());

        ShrStorage storage(ShrStorageForm::portable, u"Temp");
        ASSERT_TRUE(rfKVRSaveReportToStorage(storage, *host.instance, true));
        const HostedReport copy(rfSyntaxOf(*rfKVRLoadReport(rfExtensions(), storage, nullptr)->report));
        // The copy has had no database at all; its rows come from the storage alone.
        ASSERT_TRUE(rfKVRLoadData(storage, *copy.instance, true));
        EXPECT_EQ(cellsOf(copy), kByYear);

        const CVLibraryCall call; // as every host comes in
        HostedReport impatient(syntaxOf(copy.window));
        bool isDone = false;
        // Starts a second load of the same data from within the first one. The exchange lets that
        // happen once, and both loads together must leave the rows there once, not doubled.
        impatient.during = [&](int event, const int64_t*) {
            if (event == RF_CROSSTAB_MESSAGE && !std::exchange(isDone, true))
                rfKVRLoadData(storage, *impatient.instance, true);
        };
        EXPECT_TRUE(rfKVRLoadData(storage, *impatient.instance, true));
        EXPECT_EQ(cellsOf(impatient), kByYear);
        EXPECT_TRUE(isDone);
        // New lists work on the loaded data as well, which takes the source rows and not only the
        // finished cells: totals by region and year could not be split by quarter.
        EXPECT_EQ(copy.modify(u"rowframe.crosstab.rows='q'"), "");
        EXPECT_EQ(cellsOf(copy), "1|3|72|75\n2|20||20\n3||32|32\n");
    }
}

// Its rows may all be there while their totals are those of a few.
TEST_F(Crosstab, TellsOfHowManyRowsItIsWhenTheirRetrieveWasEnded) {
    Form form(sales.crosstab({}));
    sales.retrieve(form);
    EXPECT_EQ(rfMissingRowsNote(*form.instance), u"");
    // The retrieve is ended while the fourth row is announced, and the fifth one still comes in.
    // The sales of 1, 2, 4, 8 and 16 are counted, those of 32 and 64 are missing, so North has
    // nothing in 2024 and the row without a region is not there.
    int rows = 0;
    form.during = [&](int event, const int64_t*) {
        if (event == RF_RETRIEVE_ROW && ++rows == 4)
            RFPatience::end();
    };
    EXPECT_EQ(form.send(RFM_RETRIEVE, 1), 2);
    EXPECT_EQ(cellsOf(form), "North|7||7\nSouth|16|8|24\n");
    EXPECT_THAT(ShrToUtf8(rfMissingRowsNote(*form.instance)), testing::StartsWith("Only the first 5 rows"));

    // The note is stored with the data: loading the part brings it back, and loading the whole
    // afterwards has to clear it again. The 21 characters compared are just the length of "Only
    // the first 5 rows".
    ShrStorage part, whole;
    ASSERT_TRUE(rfKVRWriteData(part, *form.instance, true));
    form.during = nullptr;
    sales.retrieve(form);
    EXPECT_EQ(rfMissingRowsNote(*form.instance), u"");
    ASSERT_TRUE(rfKVRWriteData(whole, *form.instance, true));
    for (const auto& [storage, note] : {std::pair{&part, "Only the first 5 rows"}, std::pair{&whole, ""}}) {
        ASSERT_TRUE(rfKVRLoadData(*storage, *form.instance, true));
        EXPECT_EQ(ShrToUtf8(rfMissingRowsNote(*form.instance)).substr(0, 21), note);
    }
}

TEST_F(Crosstab, HostsReadItsListsBeforeAnyRetrieve) {
    const HostedReport host(sales.crosstab({"region, left(city, 2)"}));
    host.modify(u"rowframe.crosstab.sourcenames='region, city, yr, quarter, sold, price, n'");
    ICV_RF_ExternalFunctions* methods = CreateExternalFunctions();
    char16_t** lists[4] = {};
    int32_t counts[4] = {}, code = 0;
    // The four lists are the sources, the columns, the rows and the values, in this order. The
    // names of the sources need the select, so without a transaction the answer is -1.
    const auto read = [&] {
        methods->slots->GetCrosstabDefinition(methods, host.instance, &lists[0], &counts[0], &lists[1], &counts[1],
                                              &lists[2], &counts[2], &lists[3], &counts[3], &code);
        return code;
    };
    EXPECT_EQ(read(), -1) << "no database";
    host.instance->report->SetTransaction(sales.transaction.get());
    ASSERT_EQ(read(), 1);
    EXPECT_THAT(counts, testing::ElementsAre(7, 1, 2, 1));
    EXPECT_EQ(ShrToUtf8(lists[0][3]) + " " + ShrToUtf8(lists[2][1]), "quarter left(city, 2)");
    // The lists belong to the caller, who has to free each of the four.
    for (char16_t** list : lists)
        rfStgFree(0, reinterpret_cast<char16_t*>(list));

    RFInfoContext context{};
    rfInfoBegin(host.instance, &context);
    RFCrosstabInfo info{};
    rfInfoCrosstab(&context, static_cast<RFGob*>(rfFindCrosstabObject(*host.instance)), &info);
    EXPECT_EQ(ShrToUtf8(+info.rows), "region, left(city, 2)");
    EXPECT_EQ(+info.options, 0xC0);
    EXPECT_EQ(static_cast<const RFTextList*>(info.source_names)->count, 7);
    // The list of source names is given back separately, while the context is still open.
    rfDeleteCrosstabSourceList(host.instance, info.source_names);
    rfInfoEnd(&context);
}

TEST_F(Crosstab, ToolsReadItsTemplatesAndCheckTextsForItsSource) {
    const HostedReport host(sales.crosstab({}));
    // Walks over all regions and their objects and notes their kinds, then the number of columns
    // and the statement. The text has to be the same after a retrieve, so tools see the templates
    // and no copies.
    const auto read = [&] {
        RFInfoContext context{};
        RFTableInfo table{};
        RFRegionInfo region{};
        std::string found;
        rfInfoBegin(host.instance, &context);
        rfInfoTable(&context, &table);
        for (int32_t more = rfInfoRegionFirst(&context, &region); more; more = rfInfoRegionNext(&context, &region))
            for (const void* object = rfInfoGetFirstObject(&context); object; object = rfInfoGetNextObject(&context))
                found +=
                    std::to_string(region.kind) + "." + std::to_string(rfInfoGetObjectType(&context, object)) + " ";
        found += std::to_string(table.column_count) + " " + ShrToUtf8(+table.statement);
        rfInfoEnd(&context);
        return found;
    };
    const std::string designed = read();
    sales.retrieve(host);
    EXPECT_EQ(read(), designed);

    ICV_RF_ExternalFunctions* methods = CreateExternalFunctions();
    // The flag starts at -1, so a call that does not set it is told from both answers. The city is
    // valid although no list of the crosstab uses it, because it is a column of the source; town
    // is not.
    const auto isValid = [&](const char16_t* text) {
        int32_t flag = -1;
        methods->slots->VerifyExpression(methods, host.instance, text, 11, &flag, nullptr, 0);
        return flag;
    };
    EXPECT_EQ(std::pair(isValid(u"left(city, 2)"), isValid(u"left(town, 2)")), std::pair(1, 0));
}

TEST(CrosstabStatement, IsWrittenBackAndNamesItsSources) {
    const HostedReport host(formOf(
        {{"a"}}, R"(crosstab(band=foreground values="x" rows="'~"'" columns="a" accessiblerole=-2 sourcenames="a"))"));
    EXPECT_THAT(ShrToUtf8(syntaxOf(host.window)),
                HasSubstr("crosstab(columns=\"a\" rows=\"'~\"'\" values=\"x\" sourcenames = \"a\" crosstabonly=no  "
                          "band=foreground accessiblerole=-2 )\r\n"));
    EXPECT_EQ(host.describe(u"rowframe.crosstab.rows"), "!");
    EXPECT_NE(host.modify(u"create crosstab(band=foreground)"), "");
    // One bad name voids the whole list: an empty one between commas, a repeated one whatever its
    // case, Data, one that begins with a digit, or one with a blank before the comma. A blank
    // after the comma is fine, and so is an empty end.
    const std::pair<const char16_t*, size_t> cases[] = {{u"a, B,c$", 3}, {u"a, ", 1},  {u"a,,b", 0}, {u"a,A", 0},
                                                        {u"a,Data", 0},  {u"a,1b", 0}, {u"a ,b", 0}};
    for (const auto& [names, count] : cases) {
        rfFindCrosstabObject(*host.instance)->sourceNames = names;
        EXPECT_EQ(rfInstanceGetCrosstabDef(*host.instance).size(), count) << ShrToUtf8(names);
    }
}

TEST_F(Crosstab, UsersDragItsLists) {
    using namespace crosstabDialog;
    // Gives a point near the middle of a line of a list, with the lines counted from 1: at a
    // height of 20 the first is at 9 and the third at 49.
    const auto line = [](int number) {
        const int height = rfDialogLineHeight({u"", QFontInfo(QApplication::font()).pointSize()}) * 96 / 1000;
        return CVPoint{20, number * height - height / 2 - 1};
    };
    Form form(sales.crosstab({}, false));
    sales.retrieve(form);
    // Without a row key the dialog cannot be confirmed. Leaving it by Escape returns 0 and changes
    // nothing.
    form.inNextDialog([&] {
        form.drag(rows, line(1), sources, line(1));
        EXPECT_FALSE(form.isEnabled(kOkButton));
        form.press("Escape");
    });
    EXPECT_EQ(rfCrosstabDLG(form.window), 0);
    EXPECT_EQ(cellsOf(form), kByYear);
    form.inNextDialog([&] {
        EXPECT_TRUE(form.isTicked(isDynamic) && !form.isEnabled(isDynamic));
        // The region becomes count(region for crosstab), as a text cannot be summed, and yr takes
        // its place among the rows. The source q goes to the values as the third one and from
        // there to the columns, where it has to lose its sum again and be a plain q.
        form.drag(rows, line(1), values, line(3));
        form.drag(columns, line(1), rows, line(1));
        form.drag(sources, line(4), values, line(4));
        form.drag(values, line(3), columns, line(1));
        form.click(kOkButton);
    });
    EXPECT_EQ(rfCrosstabDLG(form.window), 1);
    EXPECT_EQ(form.describe(u"rowframe.crosstab.rows rowframe.crosstab.columns rowframe.crosstab.values"),
              "yr\nq\nsum(n for crosstab), count(region for crosstab)");
    // The count leaves out nulls: the first quarter of 2024 has two sales, 8 + 64 = 72, but only
    // one of them has a region.
    EXPECT_EQ(cellsOf(form), "2023|3|2|20|2|||23|4\n2024|72|1|||32|1|104|2\n");

    const std::u16string before = syntaxOf(form.window);
    // Confirming without a change must leave the definition as it is, or each visit to the dialog
    // would alter the report.
    form.inNextDialog([&] { form.click(kOkButton); });
    EXPECT_EQ(rfCrosstabDLG(form.window), 1);
    EXPECT_EQ(ShrToUtf8(syntaxOf(form.window)), ShrToUtf8(before));
}

TEST_F(Crosstab, UsersFillItsListsByKeys) {
    Form form(sales.crosstab({}, false));
    sales.retrieve(form);
    form.inNextDialog([&] {
        // A letter sends the chosen entry to the list it stands for: V to the values, R to the
        // rows, C to the columns. Three steps down is the fourth source, q, which becomes sum(q
        // for crosstab).
        form.press("Down, Down, Down, V"); // among the sources
        // Tab goes on to the columns, where R sends yr to the rows; then to the rows, where V
        // sends the region to the values as the third entry; then to the values, where two steps
        // down reach it and C sends it to the columns.
        form.press("Tab, R, Tab, V, Tab, Down, Down, C, Return");
    });
    EXPECT_EQ(rfCrosstabDLG(form.window), 1);
    EXPECT_EQ(form.describe(u"rowframe.crosstab.rows rowframe.crosstab.columns rowframe.crosstab.values"),
              "yr\nregion\nsum(n for crosstab), sum(q for crosstab)");
}

} // namespace
