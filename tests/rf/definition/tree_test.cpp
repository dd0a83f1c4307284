/*
 * Checks the tree statement and the 3D viewport of a report: how they are read and written, and
 * which requests they accept. Each CompiledReport is made from statements and tested for success
 * before its parts are used. The rows given to expectAnswers hold a change, whether it must
 * succeed, a request and its answer, and they build on each other in order.
 */
#include "tests/rf/definition/compiled_report.h"

#include "rf/engine/definition/bands/tree.h"

TEST(Tree, StatementsAddUp) {
    // The second statement adds to the first: indent=20 survives and the new level is placed
    // behind the earlier one. A defaultexpandtolevel of 0 comes out as 1, and treenodeiconname is
    // written under its longer name.
    CompiledReport report("tree(indent=20 defaultexpandtolevel=0 level=(treenodeiconname=\"a.bmp\")) "
                          "tree(type=1 showconnectlines=yes level=(collapsedtreenodeiconname=\"b.bmp\"))");
    ASSERT_TRUE(report) << report.error;
    EXPECT_EQ(report.written(*report.report().tree),
              "tree(type=1 showconnectlines=yes showleafnodeconnectLines=no indent=20 showtreenodeicon=no "
              "defaultexpandtolevel=1 stateiconalignmode=0 \r\nlevel=(expandedtreenodeiconname=\"a.bmp\" ) "
              "\r\nlevel=(collapsedtreenodeIconname=\"b.bmp\" ) \r\n) ");
    for (const char* wrong : {"tree(level=5)", "tree(level=(icon=\"a\"))", "tree(indent=\"\")", "tree(colour=5)"})
        EXPECT_FALSE(CompiledReport(wrong)) << wrong;
}

TEST(Tree, Requests) {
    CompiledReport report("tree(type=1 level=(treenodeiconname=\"a.bmp\"))", "group(level=1 by=(1) header.height=9)");
    ASSERT_TRUE(report) << report.error;
    // The whole text is compared because the answer 0 alone would not show a trace that the
    // refused change left in the written statement.
    const std::string before = report.written(*report.report().tree);
    report.expectAnswers({{"tree.rtollayout = perhaps", false, "tree.rtollayout", "0"}});
    EXPECT_EQ(report.written(*report.report().tree), before);
    // With one group the leaves are level 2. While that level does not exist its height cannot be
    // set, but giving an icon to level 9 creates it, as the second level and not the ninth.
    report.expectAnswers({
        {"tree.defaultexpandtolevel = -3", true, "tree.defaultexpandtolevel", "1"},
        {"tree.showconnectlines = perhaps", false, "tree.showconnectlines", "no"},
        {"tree.rtollayout = yes", true, "tree.rtollayout", "1"},
        {"tree.level = 5", false, "tree.level", "?!"},
        {"tree.level.1.height = 12", true, "tree.level.1.height", "12"},
        {"tree.level.2.height = 12", false, "tree.level.2.height", "?!"},
        {"tree.level.0.treenodeiconname = \"x\"", false, "tree.level.1.expandedtreenodeiconname", "a.bmp"},
        {"tree.indent = 4", true, "tree.leaf.treenodeiconname", ""}, // the leaves have no level yet
        {"tree.level.9.treenodeiconname = \"leaf.bmp\"", true, "tree.leaf.treenodeiconname", "leaf.bmp"},
        {"tree.leaf.collapsedtreenodeicontranscolor = 5", true, "tree.level.2.collapsedtreenodeicontranscolor", "5"},
    });
    EXPECT_EQ(report.report().tree->levels.size(), 2u);

    // Unlike the viewport below, a tree does not come into being through a request.
    CompiledReport noTree("");
    EXPECT_EQ(noTree.describe("tree.indent"), "?");
    EXPECT_FALSE(noTree.modify("tree.indent = 5"));
}

TEST(Viewport3D, ExistsOnceGivenOrAskedFor) {
    CompiledReport report("");
    EXPECT_EQ(report.describe("viewport3d.quality"), "?");
    EXPECT_EQ(report.written(report.report().viewport3D), "");
    // Setting one property creates the viewport, and the others then answer with their defaults.
    EXPECT_TRUE(report.modify("viewport3d.camera.distance = 7"));
    EXPECT_EQ(report.describe("viewport3d.pages.width"), "1000");
    EXPECT_EQ(report.describe("viewport3d.pages.focal.page"), "1");

    CompiledReport given("viewport3d(quality=2 rotation.x=\"30\")");
    ASSERT_TRUE(given) << given.error;
    EXPECT_EQ(given.written(given.report().viewport3D),
              "viewport3d(camera.distance=500 camera.elevation=0 camera.rotation=0 animation.duration=0 "
              "animation.transitions=0 current.page.on.click=0 pages.width=1000 pages.height=1000 perspective=0 "
              "quality=2 orthogonal=0 refresh.on.mouseover=0 rotation.x=\"30\" \r\n) ");
    // The focal page can be asked for but is not accepted in a definition, and the written
    // statement above leaves it out.
    EXPECT_FALSE(CompiledReport("viewport3d(pages.focal.page=2)"));
}
