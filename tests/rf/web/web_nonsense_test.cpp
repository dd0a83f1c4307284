/*
 * Feeds the exported web functions null, unknown and unusable arguments and expects a code back,
 * with one ordinary call in between to show that the same options do work.
 */
#include "platform/files.h"
#include "tests/rf/web/web_report.h"

TEST(WebNonsense, IsRefused) {
    const RFJSFileOptions options{2};
    const CVTempFile file;
    EXPECT_EQ(uint32_t(rfGenJSFile(nullptr, &options)), 0x80004005);
    EXPECT_EQ(uint32_t(rfGenJSFile(file.name().c_str(), nullptr)), 0x80004005);
    // /dev/full can be opened but refuses the bytes. The missing folder below fails at opening and
    // has a code of its own.
    EXPECT_EQ(uint32_t(rfGenJSFile(u"/dev/full", &options)), 0x80004005);
    EXPECT_EQ(rfGenJSFile(u"/no/such/folder/x.js", &options), INT32_MIN);
    EXPECT_EQ(rfGenJSFile(file.name().c_str(), &options), 0);
    EXPECT_EQ(cvReadFile(file.name())->find("function"), std::string::npos);

    const WebReport report(kPeople);
    EXPECT_EQ(rfSetHTMLAction(rfHandleOf(*report.instance), nullptr, nullptr), 0);
    EXPECT_EQ(rfSetHTMLAction(12345, u"Update", nullptr), RF_UNKNOWN);
    EXPECT_EQ(rfGenerateHTMLForm(rfHandleOf(*report.instance), nullptr, nullptr, nullptr, -1, -1, -1, -1, -1),
              RF_UNKNOWN);
}
