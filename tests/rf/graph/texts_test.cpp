// What the texts of a drawn chart say, and what becomes of them when room is short.
#include "rf/graph/model/graph_names.h"
#include "tests/platform/drawing.h"
#include "tests/rf/graph/drawn_chart.h"

#include <gmock/gmock.h>

#include <set>

namespace {

using testing::Contains;
using testing::Each;
using testing::EndsWith;
using testing::IsSupersetOf;
using testing::Not;
using testing::StartsWith;
using Type = BGRGraphType;

// Returns the bounding rectangle of each text that was drawn, in scene order, turned texts
// included since the bounds are taken over the lettering's corners. Empty texts are skipped.
// Several tests use one index for this list and for chart.texts(), so both must hold the same
// texts in the same order.
std::vector<CVRect> blocksOf(const DrawnChart& chart) {
    std::vector<CVRect> blocks;
    for (const BGRPlacedText& text : chart.graph.drawRoot->scene().texts())
        if (!text.shown.text.empty())
            blocks.push_back(zivBoundsOf(text.lettering->cornersOf(text.shown.text, text.at, text.alignment)));
    return blocks;
}

TEST(GraphTexts, TildesAreEscapesInNamesAndTitles) {
    // Outer braces are series and inner ones their values per category: here two series with one
    // category.
    DrawnChart chart(Type::column, {{50}, {20}});
    chart.graph.legend.position = BGRLegendPlace::bottom;
    // ~n becomes a line break and ~~ a single tilde, which gives "Sales", a break, then "in ~5
    // weeks".
    chart.graph.title = u"Sales~nin ~~5 weeks";
    // ~h takes a hexadecimal character code, so ~h41 is the letter A.
    chart.graph.valueAxis.title = u"~h41";
    // The tilde here is a quoted literal of a number format, not an escape: the value 50 must come
    // out as "~50".
    chart.graph.valueAxis.labelText.keepDisplayFormat(u"\"~\"0");
    // Only the two characters ~n are the escape, so the rest of the word stays. The expected
    // literal "\north" is a line break followed by "orth".
    chart.series(1).label = u"~north";
    chart.graph.categories.SetAt(1, RFValueView::ofText(u"two~nlines"));
    chart.draw();
    EXPECT_THAT(chart.texts(), IsSupersetOf({"Sales\nin ~5 weeks", "A", "~50", "\north", "two\nlines"}));
}

TEST(GraphTexts, ALegendNamesOverlaysWhereTheyAreShown) {
    // Series 2 is the overlay. Column and area3D charts name it ahead of the others, a line chart
    // keeps it in its place, and line3D leaves it out of the legend.
    const std::pair<Type, std::vector<std::string>> cases[] = {{Type::column, {"s2", "s1", "s3"}},
                                                               {Type::area3D, {"s2", "s1", "s3"}},
                                                               {Type::line, {"s1", "s2", "s3"}},
                                                               {Type::line3D, {"s1", "s3"}}};
    for (const auto& [type, names] : cases) {
        DrawnChart chart(type, {{1, 2}, {3, 4}, {5, 6}});
        chart.series(2).isOverlay = true;
        chart.graph.legend.position = BGRLegendPlace::bottom;
        // Names on a series axis would also begin with "s", pass the filter below and be mistaken
        // for legend entries.
        chart.graph.seriesAxis.primaryLine = BGRLineStyle::none;
        chart.draw();
        std::vector<std::string> found = chart.texts();
        std::erase_if(found, [](const std::string& text) { return !text.starts_with("s"); });
        EXPECT_EQ(found, names) << int(type);
    }
}

TEST(GraphTexts, ALegendWrapsBeforeItCutsOrLeavesOut) {
    using enum BGRLegendPlace;
    for (const BGRLegendPlace place : {left, right, top, bottom}) {
        // Six and sixteen entries must fit beside any edge, so the first and the last are looked
        // for. Four hundred cannot, and there the legend must end with the number of those left
        // out: with 30 shown, "+370".
        for (const int count : {6, 16, 400}) {
            SCOPED_TRACE(std::to_string(int(place)) + " " + std::to_string(count));
            DrawnChart chart(Type::column, std::vector<std::vector<double>>(size_t(count), {1}));
            chart.graph.legend.position = place;
            chart.graph.legend.text.expression = u"'Area ' + series";
            chart.draw();
            const BGRLegendGrid& legend = chart.layout().legend;
            const std::vector<std::string> texts = chart.texts();
            if (count < 400)
                EXPECT_THAT(texts, IsSupersetOf({std::string("Area s1"), "Area s" + std::to_string(count)}));
            else
                EXPECT_THAT(texts, Contains("+" + std::to_string(count - legend.shown)));

            const std::vector<CVRect> blocks = blocksOf(chart);
            // Intersecting with an outer rectangle and getting the same box back means that the
            // box lies wholly inside it. The same idiom tests each entry against the legend below.
            EXPECT_EQ(legend.box.intersected({0, 0, 400, 300}), legend.box);
            // Relies on legend entries being the first texts of the scene, so that index i is
            // entry i, both in blocks and in texts.
            for (size_t i = 0; i < size_t(legend.shown); i++) {
                EXPECT_EQ(blocks[i].intersected(legend.box), blocks[i]) << texts[i];
                for (size_t other = 0; other < i; other++)
                    EXPECT_FALSE(blocks[i].grown(0, -1).intersects(blocks[other])) << texts[i];
                // A point slightly inside the entry, 4 to the right of its left edge and 2 above
                // the y of placeOf. A click there must report the series of that entry, for
                // example "1 3 0" for i = 2, so hit testing has to follow the wrapped layout.
                const CVPoint middle = {blocks[i].left + 4, legend.placeOf(int(i)).y - 2};
                EXPECT_EQ(chart.click(middle), "1 " + std::to_string(i + 1) + " 0");
            }
        }
    }
}

TEST(GraphTexts, EntriesThatWouldBeCutToTheSameLettersStayWhole) {
    DrawnChart chart(Type::line, std::vector<std::vector<double>>(30, {1, 2}));
    chart.graph.legend.position = BGRLegendPlace::bottom;
    // The entries differ only in their last characters. Cut at the end, they would all read alike,
    // so the legend has to show fewer of them whole and count the rest.
    chart.graph.legend.text.expression = u"'Series number ' + series";
    chart.draw();
    const std::vector<std::string> texts = chart.texts();
    EXPECT_THAT(texts, IsSupersetOf({std::string("Series number s1"), std::string("Series number s8"),
                                     "+" + std::to_string(30 - chart.layout().legend.shown)}));
}

TEST(GraphTexts, SmallEntriesGetSmallerBeforeTheyAreLeftOut) {
    for (const bool isAutoSized : {true, false}) {
        DrawnChart chart(Type::line, std::vector<std::vector<double>>(8, {1, 2}));
        chart.graph.legend.position = BGRLegendPlace::bottom;
        // 26 letters and then the name of the series make entries of 28 characters, wide enough
        // that eight of them find no room at height 11.
        chart.graph.legend.text.expression = u"'" + std::u16string(26, u'n') + u"' + series";
        chart.graph.legend.text.font.height = 11;
        chart.graph.legend.text.isAutoSized = isAutoSized;
        chart.draw();
        // Compares two booleans, so both directions are tested: an automatic font must shrink
        // until all eight are shown, and a fixed one must leave some out. The second half proves
        // that room was really short.
        EXPECT_EQ(chart.layout().legend.shown == 8, isAutoSized) << chart.layout().legend.shown;
    }
}

TEST(GraphTexts, TheCountOfMissingEntriesIsNeverCut) {
    DrawnChart chart(Type::column, std::vector<std::vector<double>>(2000, {1}));
    chart.graph.legend.position = BGRLegendPlace::bottom;
    // Every entry is the single letter "a", while the count needs several characters, such as
    // "+1900". Room measured by the entries alone would be too narrow for it.
    chart.graph.legend.text.expression = u"'a'";
    chart.draw();
    EXPECT_THAT(chart.texts(), Contains("+" + std::to_string(2000 - chart.layout().legend.shown)));
}

TEST(GraphTexts, NamesAreCutWithAMarkAndNumbersNever) {
    // One huge value makes labels of 22 characters on the value axis, while the first category
    // gets a name of 40 wide letters. The name may be shortened, but a number with digits missing
    // would be read as another number.
    DrawnChart chart(Type::column, {{5e14, 1, 1, 1}});
    chart.graph.categories.SetAt(1, RFValueView::ofText(std::u16string(40, u'm')));
    chart.graph.valueAxis.labelText.keepDisplayFormat(u"#,##0.00");
    for (const bool isAutoSized : {true, false}) {
        chart.graph.valueAxis.labelText.isAutoSized = isAutoSized;
        // Drawing writes the fitted height back into the display definition, as the last
        // expectation of the loop shows. Without setting 15 again, a pass would start from the
        // height that the previous one left.
        chart.graph.valueAxis.labelText.font.height = 15;
        chart.draw();
        // The first text of the scene is taken to be the name of category 1.
        EXPECT_THAT(chart.texts().front(), EndsWith("…"));
        EXPECT_THAT(chart.texts(), Contains("500,000,000,000,000.00"));
        EXPECT_EQ(chart.graph.valueAxis.labelText.font.height < 15, isAutoSized);
    }
}

TEST(GraphTexts, TheEdgeOfTheChartPushesNoLabelOntoAnother) {
    // Whether a label at the edge gets pushed inwards onto its neighbour depends on a few pixels,
    // so many widths are tried instead of one.
    for (int width = 200; width < 420; width += 5) {
        DrawnChart chart(Type::line, {{1, 2, 3, 4, 5, 6, 7, 8}});
        chart.graph.size.width = width;
        for (int i = 1; i <= 8; i++)
            chart.graph.categories.SetAt(i, RFValueView::ofNumber(100'000'000. + i));
        chart.graph.categoryAxis.takeDataType(RFValueType::number);
        chart.draw();
        // Keeps only the category labels, 100000001 to 100000008. The value axis has small numbers
        // that do not start with "1000".
        std::vector<BGRPlacedText> labels;
        for (const BGRPlacedText& text : chart.graph.drawRoot->scene().texts())
            if (text.shown.text.starts_with(u"1000"))
                labels.push_back(text);
        // With no labels, the loop below would compare nothing and pass.
        ASSERT_FALSE(labels.empty());
        for (size_t i = 1; i < labels.size(); i++)
            EXPECT_FALSE(liesOn(labels[i], labels[i - 1])) << width << " " << i;
    }
}

TEST(GraphTexts, TitlesOfAxesKeepOffTheLegendAndFitTheirStrip) {
    DrawnChart chart(Type::column3D, {{1, 2}, {3, 4}});
    chart.graph.legend.position = BGRLegendPlace::bottom;
    chart.graph.categoryAxis.title = u"Region";
    // Escapement counts tenths of a degree, so 450 is a slant of 45 degrees. The slanted long name
    // reaches far down and pushes the title of the axis towards the legend.
    chart.graph.categoryAxis.labelText.font.escapement = 450;
    chart.graph.categories.SetAt(1, RFValueView::ofText(u"Northern Ireland"));
    chart.graph.seriesAxis.title = u"Kind of goods";
    chart.draw();
    // y grows downwards: the title has to end at or above the top of the legend.
    EXPECT_LE(chart.graph.drawRoot->boundsOfTitle(BGRObjectKind::categoryTitle)->bottom, chart.layout().legend.box.top);
    EXPECT_THAT(chart.texts(), Contains("Kind of goods"));
}

TEST(GraphTexts, AFontIsFittedToABox) {
    QMCPPDISPLAYDEF look;
    look.font.height = 40;
    // Measured at height 40, before any fitting, because FitFontToBox changes look.font.height in
    // place.
    const CVSize size = BGRLettering(look).RotatedTextExtent(u"one\ntwo");
    // The result tells the cases apart: -2 for a box without size, -3 for an empty text, -1 for a
    // font that is not auto-sized, and 0 when a height was fitted.
    EXPECT_EQ(FitFontToBox(look, u"one\ntwo", {}), -2);
    EXPECT_EQ(FitFontToBox(look, u"", size), -3);
    // The box keeps the full measured width, so only its height limits the font.
    EXPECT_EQ(FitFontToBox(look, u"one\ntwo", {size.width, size.height * 2 / 5}), 0);
    EXPECT_NEAR(look.font.height, 32, 1); // 0.4 for each of two lines
    look.isAutoSized = false;
    // The box would be big enough for this text, yet a fixed size is refused before any fitting.
    EXPECT_EQ(FitFontToBox(look, u"one", size), -1);
}

// A colour that changed unnoticed shows whether the rest was drawn again.
TEST(GraphTexts, ANewTitleAloneIsDrawnWhileNothingElseMoves) {
    // isAlone says whether the new title can be drawn by itself. It cannot when the number of
    // lines changes, the title vanishes or is too long for the width, or when another text is
    // computed from it, as upper(Title) is.
    const struct {
        std::u16string_view title, axisTitle;
        bool isAlone;
    } cases[] = {{u"Other, jiggly", u"", true},
                 {u"Two\nlines", u"", false},
                 {u"", u"", false},
                 {u"A title that is far too long for a chart of this width", u"", false},
                 {u"Other", u"upper(Title)", false}};
    for (const auto& test : cases) {
        DrawnChart chart(Type::column, {{50}});
        // Draws on a new device with each call, so anything in the picture that was not drawn
        // again must come from what the chart itself has kept.
        auto shown = [&] {
            CVPictureDevice device({400, 300});
            chart.graph.Draw(device, {0, 0, 400, 300});
            return device.picture();
        };
        chart.graph.SetTitle(u"First, quite long");
        chart.graph.valueAxis.titleText.expression = test.axisTitle;
        // The first drawing leaves the chart something to keep. Without it, the next one would
        // have to draw everything.
        shown();
        chart.graph.SetTitle(test.title);
        // Sets the colour directly in the series, without a setter that could tell the chart, and
        // remembers the old one. The pixel read next lies in the middle of the single column: old
        // colour means the column was kept, black means it was drawn again.
        const CVColor color = std::exchange(chart.series(1).colors.color, kBlack);
        const CVPicture picture = shown();
        EXPECT_EQ(picture.pixel({210, 150}), test.isAlone ? color : kBlack) << ShrToUtf8(test.title);
        // Gives the series the colour which the picture shows, so that the comparison with a
        // complete drawing finds only differences in title and layout.
        chart.series(1).colors.color = test.isAlone ? color : kBlack;
        EXPECT_TRUE(pixelsOf(picture) == pixelsOf(chart.draw())) << ShrToUtf8(test.title);
    }
}

TEST(GraphTexts, AStatementWithoutColoursForItsTextsCanBeRead) {
    // The statement sets one text colour and no background. Backgrounds then have to be
    // transparent, and a title without a colour of its own is black.
    const ChartedReport report(std::string(ChartedReport::kTotals) + "legend.dispattr.textcolor='255'");
    EXPECT_EQ(report.chart()->titleText.colors.background, kTransparentColor);
    EXPECT_EQ(report.chart()->legend.text.colors.background, kTransparentColor);
    EXPECT_EQ(report.chart()->titleText.colors.color, kBlack);
    // On a black chart the title must turn white, or it could not be seen.
    const ChartedReport black(std::string(ChartedReport::kTotals) + "backcolor='0'");
    EXPECT_EQ(black.chart()->titleText.colors.color, kWhite);
}

TEST(GraphTexts, WhatAStatementLeavesOutStaysAsTheChartHasIt) {
    const ChartedReport report(std::string(ChartedReport::kTotals) +
                               "category.labeldispattr.font.height='-9' values.dispattr.autosize='0'");
    const auto chart = report.chart();
    // Compares everything but the height. A text given only a height therefore shows up through
    // isAutoSized: naming a height fixes the size.
    const auto unlike = [&](const QMCPPDISPLAYDEF& given, const QMCPPDISPLAYDEF& usual) {
        return std::tuple(given.alignment, given.isAutoSized, given.font.weight, given.font.escapement) !=
               std::tuple(usual.alignment, usual.isAutoSized, usual.font.weight, usual.font.escapement);
    };
    // Collects the texts that differ from those of an empty chart, so a setting that spills over
    // to a text the statement did not mention appears as an extra element.
    std::vector<BGRText> changed;
    for (const BGRText text : kGraphTexts)
        if (unlike(*chart->GetDisplayDef(text), *emptyChart()->GetDisplayDef(text)))
            changed.push_back(text);
    EXPECT_EQ(changed, (std::vector{BGRText::categoryTitle, BGRText::valueLabels})); // only their size is fixed
    // 900 is a quarter turn: the title of the value axis still runs upwards though the statement
    // says nothing about it.
    EXPECT_EQ(chart->valueAxis.titleText.font.escapement, 900);
}

// Whatever the names are, they stay in the chart and off each other, and the data are seen.
TEST(GraphTexts, LongNamesAreCutInEveryType) {
    const std::u16string name = u"Donaudampfschifffahrtselektrizitaetenhauptbetriebswerkbauunterbeamtengesellschaft";
    for (const Type type : {Type::column, Type::column3D, Type::bar3D, Type::area3D, Type::pie, Type::pie3D})
        for (const int escapement : {0, 450}) {
            DrawnChart chart(type, {{1, 2, 3, 4, 5, 6}, {3, 4, 5, 6, 7, 8}});
            for (int i = 1; i <= 6; i++)
                chart.graph.categories.SetAt(i, RFValueView::ofText(name + ShrIntegerText(i)));
            chart.series(1).label = chart.series(2).label = name;
            // With a fixed size, these labels cannot escape being cut by shrinking.
            chart.graph.pieText.isAutoSized = chart.graph.seriesAxis.labelText.isAutoSized = false;
            chart.graph.categoryAxis.labelText.font.escapement = escapement;
            chart.draw();
            SCOPED_TRACE(std::to_string(int(type)) + " " + std::to_string(escapement));
            int cut = 0;
            for (const BGRPlacedText& text : chart.graph.drawRoot->scene().texts())
                if (text.shown.text.starts_with(u"Dona")) {
                    const CVRect block =
                        zivBoundsOf(text.lettering->cornersOf(text.shown.text, text.at, text.alignment));
                    // The chart measures 400 by 300. One unit beyond each side is tolerated.
                    EXPECT_EQ(block.intersected({-1, -1, 401, 301}), block);
                    cut += text.shown.text.ends_with(u"…");
                }
            // Guards against passing for the wrong reason: if names were dropped altogether, the
            // loop above would have little or nothing to check.
            EXPECT_GE(cut, 2);
            EXPECT_GT(chart.count(chart.colorOf(1)), 100);
        }
}

TEST(GraphTexts, WhatHasNoNameIsMarkedAndWhatHasNoTitleShowsNone) {
    // Three rows of series, category and number: the first has neither a series nor a category,
    // the second has both, and the third lacks only the date.
    const std::string rows = R"(table(column=(type=char(9) name=s dbname="s") column=(type=date name=d dbname="d")
        column=(type=number name=n dbname="n")) data(null, null, 5, "x", 2024-01-02, 4, "x", null, 8,))";
    for (const char* type : {"7", "13"}) {
        // The longer delimiter is needed because the text itself contains a closing parenthesis
        // followed by a quote, after "for graph", which would end a plain raw string.
        ChartedReport report(R"-(series="s" category="d" values="sum(n for graph)" category.dispattr.format="yyyy"
            legend.dispattr.format="yyyy" pie.dispattr.displayexpression="''" legend="4" graphtype=")-" +
                                 std::string(type) + "\"",
                             rows);
        CVPictureDevice device({300, 160});
        report.chart()->DrawDirect(device, {0, 0, 300, 160});
        std::vector<std::string> texts;
        // Drops labels that begin with 0 or 1, while "2024" stays. Other numbers may remain, since
        // the check below only asks for a superset.
        for (const BGRPlacedText& text : report.chart()->drawRoot->scene().texts())
            if (!text.shown.text.empty() && text.shown.text[0] != u'1' && text.shown.text[0] != u'0')
                texts.push_back(ShrToUtf8(text.shown.text));
        EXPECT_THAT(texts, testing::IsSupersetOf({"–", "2024"})) << type;
        EXPECT_THAT(texts, Not(Contains("(None)")));
        // The counts differ by type: 7 has one mark for the missing series and one for the missing
        // category, 13 has a single mark.
        EXPECT_EQ(std::ranges::count(texts, "–"), *type == '7' ? 2 : 1);
    }
}

// On several lines, turned, or only some of them.
TEST(GraphTexts, NamesInARowStayWhole) {
    const std::vector<std::u16string> customers = {u"Aurora Trading", u"Birch & Sons",    u"Cedar Valley Foods",
                                                   u"Delta Works",    u"Elm Street Shop", u"Falcon Logistics"};
    // Each case names the fewest labels that must be seen and how they may be arranged. With 24
    // names and every = 6, that is 24 / 6 = 4 labels. The defaults stand for level names on one
    // line, with the choice of which to show left to the chart.
    const struct {
        int count, leastShown;
        std::u16string_view name; // and the number; none: that of a customer
        int turn = 0, mostLines = 1, every = 0;
    } cases[] = {{4, 4, u"Area "},
                 {24, 4, u"Customer ", 0, 1, 6},
                 {6, 6, u"", 0, 3},
                 {12, 12, u"Customer ", 450},
                 {30, 30, u"Customer ", 900},
                 {3, 3, u"Donaudampfschifffahrtsgesellschaft ", 0, 4},
                 {400, 6, u"No "},
                 {400, 15, u"Customer number ", 450}};
    for (const auto& test : cases) {
        DrawnChart chart(Type::column, {std::vector<double>(size_t(test.count), 1)});
        // Numbers start at 101 and reach at most 500, so they have three digits throughout and the
        // names of a case are about equally wide.
        for (int i = 1; i <= test.count; i++)
            chart.graph.categories.SetAt(
                i, RFValueView::ofText(test.name.empty() ? customers[size_t(i - 1)]
                                                         : std::u16string(test.name) + ShrIntegerText(100 + i)));
        chart.graph.valueAxis.primaryLine = BGRLineStyle::none; // and so without labels
        chart.graph.categoryAxis.labelEveryN = int16_t(test.every);
        chart.draw();
        SCOPED_TRACE(testing::PrintToString(chart.texts()));
        EXPECT_GE(int(chart.texts().size()), test.leastShown);
        EXPECT_THAT(chart.texts(), Each(Not(EndsWith("…"))));
        // Names follow one another along the axis, so comparing each with the one before it is
        // enough to find an overlap.
        const BGRPlacedText* before = nullptr;
        int mostLines = 0;
        for (const BGRPlacedText& text : chart.graph.drawRoot->scene().texts()) {
            if (text.shown.text.empty())
                continue;
            // No escapement was requested in this test. A turn of 450 or 900 is the chart's own
            // answer to the lack of room.
            EXPECT_EQ(text.lettering->escapement(), test.turn);
            EXPECT_FALSE(before && liesOn(text, *before)) << ShrToUtf8(text.shown.text);
            // The names contain no line breaks, so the ones counted here were put in by wrapping.
            mostLines = std::max(mostLines, int(std::ranges::count(text.shown.text, u'\n')) + 1);
            before = &text;
        }
        EXPECT_EQ(mostLines, test.mostLines);
    }
}

// Dates are left out in the same room: between two of them everybody knows the others.
TEST(GraphTexts, NamesAreTurnedAsWantedAndDatesAreNot) {
    for (const Type type : {Type::column, Type::bar}) {
        for (const int turn : {0, 450, 900}) {
            for (const bool areDates : {false, true}) {
                DrawnChart chart(type, {std::vector<double>(24, 1)});
                chart.graph.size = {600, 300};
                chart.graph.categoryAxis.takeDataType(areDates ? RFValueType::date : RFValueType::string);
                for (int i = 1; i <= 24; i++) {
                    const std::u16string name = u"Customer " + ShrIntegerText(100 + i);
                    const RFDateTime day = RFDateTime::date(2024, 1, i);
                    chart.graph.categories.SetAt(i, areDates ? RFValueView::ofDateTime(day, RFValueType::date)
                                                             : RFValueView::ofText(name));
                }
                chart.graph.valueAxis.primaryLine = BGRLineStyle::none; // and so without labels
                chart.graph.categoryAxis.labelText.font.escapement = turn;
                chart.draw();
                SCOPED_TRACE(testing::PrintToString(chart.texts()));
                EXPECT_GE(chart.texts().size(), 4u);
                // 24 categories in a width of 600 get at most 25 each, too little for a level
                // "Customer 101", so the chart turns the names by 45 degrees. Bars have their
                // names below one another and need no turn, dates are thinned out instead, and a
                // turn that was asked for is kept.
                const bool isTurnedToFit = turn == 0 && type == Type::column && !areDates;
                for (const BGRPlacedText& text : chart.graph.drawRoot->scene().texts()) {
                    if (!text.shown.text.empty()) {
                        EXPECT_EQ(text.lettering->escapement(), isTurnedToFit ? 450 : turn);
                    }
                }
            }
        }
    }
}

TEST(GraphTexts, TheEdgeOfTheChartPushesNoNameOntoAnother) {
    for (const bool isAutoSized : {true, false}) {
        DrawnChart chart(Type::area, {{1, 2, 3, 4}});
        chart.graph.size = {800, 260};
        for (int i = 1; i <= 4; i++)
            chart.graph.categories.SetAt(i, RFValueView::ofText(ShrIntegerText(i) + u" of the longest names"));
        chart.graph.categoryAxis.labelText.font.height = 24;
        chart.graph.categoryAxis.labelText.isAutoSized = isAutoSized;
        chart.draw();
        // The end of a name may be lost, but its first twelve characters must be there on one
        // line, for each of the four names and with either kind of font.
        for (const char* name : {"1 of the lon", "2 of the lon", "3 of the lon", "4 of the lon"})
            EXPECT_THAT(chart.texts(), Contains(StartsWith(name)));
    }
    // From two to seven long names in a narrow chart: some may be left out, but two have to
    // remain, so that with count = 2 both are required.
    for (int count = 2; count < 8; count++) {
        DrawnChart chart(Type::line, {std::vector<double>(size_t(count), 1)});
        chart.graph.size = {300, 200};
        for (int i = 1; i <= count; i++)
            chart.graph.categories.SetAt(
                i, RFValueView::ofText(u"Customer number " + ShrIntegerText(i) + u" of the longest names"));
        chart.draw();
        EXPECT_GE(
            std::ranges::count_if(chart.texts(), [](const std::string& text) { return text.starts_with("Customer"); }),
            2)
            << count;
    }
}

TEST(GraphTexts, AnAutomaticFontGivesWayBeforeNamesAreCutOrLeftOut) {
    const std::vector<std::vector<double>> data(5, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10});
    for (const bool isAutoSized : {true, false}) {
        // Two places where length is limited: upright names below the columns of one chart, and
        // names along the series axis of the other.
        DrawnChart turned(Type::column, data);
        turned.graph.categoryAxis.labelText.font.escapement = 900;
        DrawnChart deep(Type::column3D, data);
        for (int i = 1; i <= 10; i++)
            turned.graph.categories.SetAt(i, RFValueView::ofText(u"Customer number " + ShrIntegerText(i)));
        for (int i = 1; i <= 5; i++)
            deep.series(i).label = u"Customer number " + ShrIntegerText(i);
        for (DrawnChart* chart : {&turned, &deep}) {
            chart->graph.categoryAxis.labelText.isAutoSized = chart->graph.seriesAxis.labelText.isAutoSized =
                isAutoSized;
            chart->graph.categoryAxis.labelText.font.height = chart->graph.seriesAxis.labelText.font.height = 15;
            chart->draw();
            const int whole = int(std::ranges::count_if(chart->texts(), [](const std::string& text) {
                return text.starts_with("Customer") && !text.ends_with("…");
            }));
            // All names, 10 or 5, must be whole exactly when the font may shrink. With the fixed
            // size at least one has to be cut or missing, which proves that the names do not fit
            // at height 15.
            EXPECT_EQ(whole == (chart == &turned ? 10 : 5), isAutoSized) << whole;
        }
    }
}

TEST(GraphTexts, NoTitleIsWrittenOver) {
    // The legend stands at the left, next to the names and the title of the axis, and grows with
    // the number of series, so various counts are tried.
    for (const int count : {4, 16, 18, 20, 22, 24}) {
        DrawnChart chart(Type::bar, std::vector<std::vector<double>>(size_t(count), {1, 2, 3}));
        chart.graph.size = {300, 500};
        chart.graph.legend.position = BGRLegendPlace::left;
        chart.graph.title = u"Sales of the year";
        chart.graph.categoryAxis.title = u"Kind of goods";
        chart.graph.legend.text.expression = u"'Region ' + series";
        for (int i = 1; i <= 3; i++)
            chart.graph.categories.SetAt(i, RFValueView::ofText(u"Somewhat longer name " + ShrIntegerText(i)));
        chart.draw();
        const std::vector<std::string> texts = chart.texts();
        const std::vector<CVRect> blocks = blocksOf(chart);
        for (size_t title = 0; title < texts.size(); title++)
            for (size_t i = 0; i < texts.size(); i++)
                if (texts[title].starts_with("Sales") || texts[title].starts_with("Kind")) {
                    // A block intersects itself, hence i != title. The legend entries and names
                    // begin with other words, so only the two titles are tested against the rest.
                    EXPECT_FALSE(i != title && blocks[title].intersects(blocks[i])) << count << ": " << texts[i];
                }
    }
}

TEST(GraphTexts, LabelsAndTitlesKeepApartFromEverySide) {
    for (const Type type : {Type::area3D, Type::column3D, Type::line3D})
        for (const auto& [elevation, rotation] : {std::pair(20, -20), {20, 30}, {54, -35}, {-40, 30}, {30, 50}}) {
            DrawnChart chart(type, {{500, 900, 200, 400}, {300, 800, 100, 700}});
            chart.graph.size = {700, 300};
            chart.graph.SetElevation(elevation);
            chart.graph.SetRotation(rotation);
            chart.graph.valueAxis.title = u"Amount";
            chart.graph.categoryAxis.title = u"Quarter";
            chart.graph.categories.SetAt(1, RFValueView::ofText(u"Two words"));
            chart.draw();
            const std::vector<CVRect> blocks = blocksOf(chart);
            // Compares every pair once. Shrinking one block by 3 at top and bottom allows for the
            // empty space that bounds have around the letters.
            for (size_t i = 0; i < blocks.size(); i++)
                for (size_t other = 0; other < i; other++)
                    EXPECT_FALSE(blocks[i].grown(0, -3).intersects(blocks[other]))
                        << int(type) << " " << elevation << " " << rotation << ": " << chart.texts()[i];
        }
}

TEST(GraphTexts, ADeepChartAboveTallLabelsKeepsOffTheTitles) {
    DrawnChart chart(Type::column3D, {{5, 9}, {8, 3}});
    chart.graph.size = {600, 300};
    chart.graph.title = u"Sales";
    chart.graph.categoryAxis.title = u"Regions";
    chart.graph.legend.position = BGRLegendPlace::bottom;
    // Upright long names take much of the height, which leaves little for the chart and its depth
    // between them and the title.
    chart.graph.categoryAxis.labelText.font.escapement = 900;
    for (int i = 1; i <= 2; i++)
        chart.graph.categories.SetAt(i, RFValueView::ofText(u"One of the longest names " + ShrIntegerText(i)));
    chart.draw();
    const std::vector<CVRect> blocks = blocksOf(chart);
    for (size_t title = 0; title < blocks.size(); title++)
        for (size_t i = 0; i < blocks.size(); i++) {
            EXPECT_FALSE(chart.texts()[title] == "Regions" && i != title && blocks[title].intersects(blocks[i])) << i;
        }
    const CVRect& frame = chart.layout().frame();
    // Projects the upper left corner of the frame at full depth, the back edge of the drawing. It
    // must not rise above the bottom of the first text, taken to be the title "Sales". Checking
    // the front of the frame alone would miss the part that depth adds.
    EXPECT_GE(chart.graph.drawRoot->project({frame.left, frame.top}, chart.layout().depth).y, blocks[0].bottom);
}

TEST(GraphTexts, LongNamesBesideALegendLeaveRoomForTheData) {
    const std::u16string name = u"Donaudampfschifffahrtselektrizitaetenhauptbetriebswerkbauunterbeamtengesellschaft";
    for (const Type type : {Type::bar, Type::solidBar, Type::column3D, Type::line3D})
        for (const auto place : {BGRLegendPlace::left, BGRLegendPlace::right}) {
            DrawnChart chart(type, {{1, 2, 3}, {3, 4, 5}});
            chart.graph.legend.position = place;
            for (int i = 1; i <= 3; i++)
                chart.graph.categories.SetAt(i, RFValueView::ofText(ShrIntegerText(i) + name));
            chart.series(1).label = chart.series(2).label = name;
            chart.graph.categoryAxis.title = chart.graph.seriesAxis.title = u"Names";
            chart.draw();
            // The plot keeps at least a quarter of the width of the body: with a body of 240, the
            // frame needs 60 or more.
            EXPECT_GE(4 * chart.layout().frame().width(), chart.layout().area(BGRArea::body).width()) << int(type);
            EXPECT_GT(chart.count(chart.colorOf(1)), 40) << int(type); // without those on a smooth edge
        }
}

TEST(GraphTexts, CodesGoByTheirNames) {
    // Going from a code to its name and back need not return the same code: 9 is called "Default",
    // while "Default" gives 0.
    EXPECT_EQ(kUnitNames.codeOf(u"Default"), 0);
    EXPECT_EQ(kUnitNames.nameOf(9), u"Default");
    // A name that the table does not know gives kUnknownCode, and a code without a name gives an
    // empty text, so callers can tell both from a hit.
    EXPECT_EQ(kSortNames.codeOf(u"ascending"), kUnknownCode);
    EXPECT_EQ(kDataTypeNames.nameOf(0), u"");
    const auto graph = emptyChart();
    // An unknown place is reported by the result -1.
    EXPECT_EQ(graph->SetLegendByName(u"Middle"), -1);
}

} // namespace
