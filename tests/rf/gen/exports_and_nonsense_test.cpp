// Generating as a host in C does it.
#include "runtime/text/text.h"

#include <gmock/gmock.h>
#include <rowframe/files.h>
#include <rowframe/generate.h>

#include <cstring>

namespace {

using testing::HasSubstr;

std::string taken(char16_t* text) {
    const std::string copy = text ? ShrToUtf8(text) : "(null)";
    rfSyntaxFree(nullptr, text);
    return copy;
}

#pragma pack(push, 1)
struct OneArgument {
    RFArgumentInfo head{1, 1};
    RFArgumentEntry entry{u"days", RF_ARGUMENT_DATE + 1};
};
struct TwoColumns {
    RFResultSetDesc head;
    RFResultSetColumn columns[2];
};
#pragma pack(pop)

TEST(GeneratingHost, HearsWhatIsWrong) {
    char16_t error[256] = {};
    EXPECT_EQ(rfSyntaxFromSQL(nullptr, nullptr, nullptr, u"", nullptr, u"", error), nullptr);
    EXPECT_EQ(ShrToUtf8(error), "Empty string is not a valid SQL Select.");
    EXPECT_EQ(rfSyntaxFromSQL(nullptr, nullptr, nullptr, u"select 1", nullptr, u"", error), nullptr);
    EXPECT_THAT(ShrToUtf8(error), HasSubstr("transaction"));
}

TEST(GeneratingHost, HandsInPackedRecords) {
    const RFDescFontRecord font{u"-9", nullptr, u"400", u"0", u"1", nullptr, u"0", u"2", u"2", u"Arial"};
    const RFDescColumnRecord column{.font = font,
                                    .width = u"300",
                                    .height = u"60",
                                    .y = u"4",
                                    .edit_flags = 0x20000020,
                                    .display_column = u"1~9",
                                    .edit_format = u"#",
                                    .limit = 2};
    const RFDescComputeRecord compute{.is_bold = 1,
                                      .font = font,
                                      .background = {u"1", u"5"},
                                      .color = u"6",
                                      .y = u"4",
                                      .width = u"200",
                                      .height = u"60",
                                      .alignment = u"1",
                                      .border = u"2"};
    const void* records[] = {&column, &compute};
    TwoColumns block{{.count = 2},
                     {{.name = u"My Size", .type = 12, .attributes = records},
                      {.name = u"twice", .expression = u"my_size * 2", .attributes = records + 1}}};
    const OneArgument arguments;
    char16_t error[256];
    char16_t* const text =
        rfSyntaxFromDesc(nullptr, nullptr, &block.head, u"select :days", &arguments.head, u"", error, nullptr);
    RFInstance* const instance = rfCompile(text, error, nullptr);
    EXPECT_NE(instance, nullptr) << ShrToUtf8(error);
    rfFree(instance);
    EXPECT_THAT(
        taken(text),
        testing::AllOf(
            HasSubstr("arguments=((\"days\", datelist))"),
            HasSubstr("editmask.spin=yes editmask.mask=\"#\" editmask.spinrange=\"1~~9\" editmask.spinincr=2 "
                      "editmask.focusrectangle=no "),
            HasSubstr("height=\"60\"  width= \"200\" font.face=\"Arial\" font.height=\"-9\" font.weight=\"700\"")));
    EXPECT_EQ(std::memcmp(reinterpret_cast<char*>(block.columns) + 2048, u"my_size", 16), 0);
    EXPECT_EQ(int32_t(block.columns[0].width), 300);

    block.head.assembly = u"shop";
    EXPECT_THAT(taken(rfSyntaxFromDesc(nullptr, nullptr, &block.head, nullptr, nullptr, nullptr, nullptr, nullptr)),
                HasSubstr("\r\n\twebservice=(\r\nassembly=\"shop\"\r\nnamespace=\"\"\r\n"));
}

TEST(GeneratingHost, GetsNamesAndAnswersToNonsense) {
    const RFResultColumnName column{u"x.Unit Price", u"sale"};
    EXPECT_EQ(taken(rfGenTableName(nullptr, nullptr, 1, 2, 3, &column, 2, 1)), "sale_unit_price_t_3");
    EXPECT_EQ(taken(rfGenXTableName(nullptr, nullptr, 0, -1, 1, u"1.a", 0)), "c_a");
    EXPECT_EQ(taken(rfGenXTableName(nullptr, nullptr, 0, INT32_MAX, 1, nullptr, 7)), "column_0007");
    EXPECT_EQ(taken(rfGenTableName(nullptr, nullptr, 0, 0, 0, nullptr, 0, 0)), "(null)");
    EXPECT_EQ(taken(rfSyntaxFromSQL(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr)), "(null)");
    EXPECT_EQ(taken(rfNewDriverSyntaxFromSql(nullptr, nullptr, nullptr, u"", nullptr, nullptr, nullptr)), "(null)");
    EXPECT_EQ(taken(rfCloudSyntaxFromSql(nullptr, nullptr, nullptr, u"", nullptr, nullptr, nullptr)), "(null)");
    EXPECT_EQ(taken(rfSyntaxFromDesc(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr)),
              "(null)");
    int16_t unused = 0;
    EXPECT_EQ(rfDefaultArgs(nullptr, u":a", nullptr, nullptr, &unused), nullptr);
    EXPECT_EQ(unused, -2);
    rfDefaultArgsFree(nullptr, rfDefaultArgs(nullptr, nullptr, nullptr, nullptr, nullptr));
}

TEST(GeneratingHost, GetsNoPageFromNothing) {
    RFInstance* const select = rfOpenSelect(nullptr, nullptr, nullptr);
    EXPECT_EQ(rfSelectDefinition(select), nullptr);
    EXPECT_EQ(rfSelectDefinition(nullptr), nullptr);
    EXPECT_LT(rfTakeSelectedRows(0, select), 0);
    EXPECT_LT(rfPassRowsOn(nullptr, nullptr, nullptr), 0);
    EXPECT_LT(rfPassRowsOn(select, nullptr, nullptr), 0);
    EXPECT_LT(rfSetMostRows(nullptr, 1), 0);
    EXPECT_LT(rfPassRowsTo(nullptr, u"x.csv", RF_SAVE_CSV, RF_UTF8), 0);
    EXPECT_LT(rfPassRowsTo(select, nullptr, RF_SAVE_PDF, -1), 0);
    rfFree(select);
    RFInstance* const unretrieved = rfOpenSelect(u"select 1", nullptr, nullptr);
    ASSERT_NE(unretrieved, nullptr);
    EXPECT_EQ(rfSelectDefinition(unretrieved), nullptr);
    EXPECT_EQ(rfSelectDefinitionFor(unretrieved, u"= ' '.format=("), nullptr);
    const RFWindow rows = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, unretrieved);
    EXPECT_EQ(rfSaveAs(rows, u"/nowhere/x.csv", RF_SAVE_CSV, RF_UTF8), RF_FAILED);
    EXPECT_THAT(ShrToUtf8(rfGetFailure()), testing::HasSubstr("rfTakeSelectedRows"));
    rfFree(unretrieved);
}

} // namespace
