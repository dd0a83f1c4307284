/*
 * Checks how message texts get their arguments and how they reach the handler, with a default
 * title unless the report has its own.
 */
#include "rf/engine/report/messages.h"

#include "rf/api/assembly.h"
#include "rf/engine/report/instance.h"

#include <gtest/gtest.h>

TEST(Messages, MarkersAreFilledInOrder) {
    EXPECT_EQ(rfLoadMessage(RFMessage(62), u"abc"), u"Item 'abc' does not pass the validation test.");
    EXPECT_EQ(rfLoadMessage(RFMessage(85), 2, 70000), u"Expecting 2 retrieval arguments but got 70000.");
    // Unknown markers stay as they are, and %% is passed over as a pair, so the s after it is not
    // taken for a marker.
    EXPECT_EQ(rfFormatMessage(u"%x %% %%s %ld%", {70000}), u"%x %% %%s 70000%");
    // Inserted text is not searched for markers again, and a number without an argument becomes 0.
    EXPECT_EQ(rfFormatMessage(u"%s %d", {std::u16string(u"%s")}), u"%s 0");
    EXPECT_EQ(rfLoadMessage(RFMessage(9999)), u"Message 9999 not in resource file.");
    EXPECT_EQ(rfLoadMessage(RFMessage(1)), u"");
    EXPECT_EQ(rfLoadMessage(RFMessage(3509)), u"if(seriescount > 1, series,string(percentofseries,\"0.00%\"))");
}

TEST(Messages, AreShownUnlessTheReportIsQuiet) {
    std::u16string shown;
    auto before = rfSetMessageHandler([&](const RFInstance&, std::u16string_view title, std::u16string_view text) {
        shown = std::u16string(title) + u"/" + std::u16string(text);
    });
    RFInstance instance{rfExtensions()};
    rfShowMessage(instance, u"hello");
    EXPECT_EQ(shown, u"Rowframe Error/hello");
    instance.messageTitle = u"Sales";
    rfShowMessage(instance, u"hello");
    EXPECT_EQ(shown, u"Sales/hello");
    shown.clear();
    instance.isQuiet = true;
    rfShowMessage(instance, u"hello");
    EXPECT_EQ(shown, u"");
    // The handler outlives the test, so the earlier one is put back.
    rfSetMessageHandler(before);
}
