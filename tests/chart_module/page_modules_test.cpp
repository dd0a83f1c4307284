// The property sheet with the modules for help and display formats beside the library.
#include "include/rowframe/graph_pages.h"
#include "platform/dialogs/sheet.h"
#include "resources/dialogs/graph_pages.h"
#include "tests/chart_module/page_modules.h"
#include "tests/rf/graph/hosted_graph.h"
#include "tests/support/scripted_user.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(PageModules, BringHelpAndFormats) {
    using namespace textpage;
    ScriptedUser user;
    const HostedGraph graph;
    ZIV_CreateTestData(graph);
    // Only send is given, so helpTopic starts at 0 and the topics checked below must be written
    // while the sheet is open.
    PageHost host = {rfSendMessage};
    const RFGraphDialogRecord record = {.graph = graph, .host_context = &host, .text = ZIV_TITLE};
    // Registered ahead of the call that opens the sheet, because that call returns only after OK
    // has been clicked.
    user.inNextDialog([&] {
        EXPECT_THAT(user.entries(kFormat), ElementsAre("[General]", "@@@"));
        user.click(kFormats);
        EXPECT_EQ(user.text(kFormat), "[General]");
        user.pick(kObjects, u"Value Axis Text");
        // The list of formats depends on the chosen object: this one offers a format with a
        // literal t in place of @@@.
        EXPECT_THAT(user.entries(kFormat), ElementsAre("[General]", "0.0 \"t\""));
        user.click(kFormats);
        user.click(kSheetHelpButton);
        EXPECT_EQ(host.helpTopic, 312);
        user.pick(kSheetTabs, u"Value Axis");
        user.click(kSheetHelpButton);
        EXPECT_EQ(host.helpTopic, 174);
        user.click(kOkButton);
    });
    EXPECT_EQ(ZIV_GraphTextDlg(0, &record), 1);
    // The first click on the formats button left [General] standing; the second one, made for the
    // axis text, has to bring this format into the chart.
    EXPECT_EQ(graph.chart().valueAxis.labelText.displayFormat(), u"0.000");
    EXPECT_THAT(user.messages, testing::IsEmpty());
}
