/*
 * Checks the JSON that a report writes by comparing exact text. A JsonReport is built from a
 * column list or a full definition, changed through imports or rf calls, and exported through its
 * slot table. Two forms come out: a plain array with one object per row, and a data object that
 * adds meta-columns, row status and original values. Some tests read the exported text back in, so
 * they also need import and export to agree.
 */
#include "tests/rf/json/json_report.h"

#include <gmock/gmock.h>

namespace {

using Slots = IRowframeExSlots;
using testing::HasSubstr;

constexpr char kThree[] = R"(data(1, "a", 10, 2, "b", 20, 3, "c", 30))";

TEST(JsonExport, ValuesOfEveryType) {
    JsonReport report("s char(40), n number, d decimal(2), r real, l long, u ulong, day date, t time, m datetime, "
                      "v timestamp, b blob");
    // The same text is input and expected output, so each value must be stored without loss. The
    // decimal has 27 digits, more than a double can hold.
    std::string row =
        R"([{"s":"\b\t\n\f\r\"\\\u0001\u001F/é😀","n":0.333333333333333,"d":1234567890123456789012345.05,)"
        R"("r":0.1,"l":-2147483648,"u":-1,"day":"0987-01-02","t":"03:04:05.000500","m":"2024-02-29 00:00:00",)"
        R"("v":null,"b":null}])";
    ASSERT_EQ(report.byPosition(row), 1) << report.errors;
    EXPECT_EQ(report.item(1, 6), "4294967295");
    // Only the ulong changes on the way. The search includes the next key to find the right place,
    // but just the two characters of -1 are replaced.
    row.replace(row.find("-1,\"day"), 2, "4294967295");
    EXPECT_EQ(report.plain(), row);

    JsonReport numbers("n number, r real");
    // A real holds a 4-byte float, so 16777217 (2^24 + 1) becomes 16777216. A number can need 17
    // digits, as 0.30000000000000004 shows.
    numbers.byPosition("[[1e20,16777217],[0.00001,1e-5],[0.1234567890123456789,0.3],[100,3.4028235e38],"
                       "[0.30000000000000004,1023.99994],[9007199254740994,0]]");
    EXPECT_EQ(numbers.plain(), R"([{"n":1e+20,"r":16777216},{"n":1e-05,"r":1e-05},)"
                               R"({"n":0.12345678901234568,"r":0.3},{"n":100,"r":3.4028235e+38},)"
                               R"({"n":0.30000000000000004,"r":1023.99994},{"n":9.007199254740994e+15,"r":0}])");
}

TEST(JsonExport, EveryFormOfARange) {
    const JsonReport report("i long, s char(4), n long", kThree);
    const std::string one = R"({"i":1,"s":"a","n":10})", two = R"({"i":2,"s":"b","n":20})",
                      three = R"({"i":3,"s":"c","n":30})", all = "[" + one + "," + two + "," + three + "]";
    // In the range forms the buffer is followed by first row, last row, first column and last
    // column, as far as the form takes them. A start of 0 or less means the first, and a last row
    // of 99 is cut to 3, but a start past the end or a last before its start gives empty text. The
    // flag 0x100, whose low byte is 0, still gives the plain form. Index 2 for column n is its
    // zero-based place in the report, not in the range.
    const std::pair<std::string, std::string> cases[] = {
        {report.exported(&Slots::ExportJson1, 0, 2, 2, 2, 2, 0), R"([{"s":"b"}])"},
        {report.exported(&Slots::ExportJson2, 0, 0, 1, -5, 1), R"([{"i":1}])"},
        {report.exported(&Slots::ExportJson3, 0, 3, 99, 2, 0), R"([{"s":"c","n":30}])"},
        {report.exported(&Slots::ExportJson4, 0, 1, 1, 3), R"([{"n":10}])"},
        {report.exported(&Slots::ExportJson5, 0, 2, 2, 0x100), "[" + two + "]"},
        {report.exported(&Slots::ExportJson6, 0, 1, 2), "[" + one + "," + two + "]"},
        {report.exported(&Slots::ExportJson7, 0, 3, 0), "[" + three + "]"},
        {report.exported(&Slots::ExportJson8, 0, INT32_MIN), all},
        {report.exported(&Slots::ExportJson9, 0, 0), all},
        {report.exported(&Slots::ExportJson11, 0, 1, 0), ""},
        {report.exported(&Slots::ExportJson13, 1, 0, 0, 1), all},
        {report.exported(&Slots::ExportJson15, 0), all},
        {report.exported(&Slots::ExportJson16), all},
        {report.exported(&Slots::ExportJsonText1, 3, 0), three},
        {report.exported(&Slots::ExportJsonText2, 2), two},
        {report.exported(&Slots::ExportJson1, 0, 3, 3, 3, 3, 1),
         dataObject(R"("name":"","meta-columns":[{"name":"n","index":2,"datatype":"long","nullable":1}],)"
                    R"("primary-rows":[{"row-status":0,"columns":{"n":[30]}}])")},
        // Bad ranges
        {report.exported(&Slots::ExportJsonText2, 0), ""},
        {report.exported(&Slots::ExportJsonText2, 4), ""},
        {report.exported(&Slots::ExportJsonText1, 1, 7), ""},
        {report.exported(&Slots::ExportJson7, 0, 4, 1), ""},
        {report.exported(&Slots::ExportJson6, 0, 3, 2), ""},
        {report.exported(&Slots::ExportJson4, 0, 1, 1, 4), ""},
        {report.exported(&Slots::ExportJson2, 0, 1, 1, 3, 2), ""},
        {report.exported(&Slots::ExportJson9, RF_DELETED, 1), ""},
    };
    for (const auto& each : cases)
        EXPECT_EQ(each.first, each.second) << "case " << &each - cases;
    EXPECT_THAT(report.exported(&Slots::ExportJson11, 0, 1, 1), testing::EndsWith(R"("nullable":1}]}})"));
}

TEST(JsonExport, StatusOriginalsAndBuffers) {
    const JsonReport report("i long, s char(4)", R"(data(1, null, 2, "b", 3, "c", 4, "d"))");
    // Changing row 1 gives status 1 and keeps the old null as the third entry of ["x",1,null]. The
    // blank inserted row gets 2, and the inserted row that is set to 5 gets 3. Untouched rows stay
    // 0, even in the delete or filter buffer.
    rfSetItemString(report.window, 1, 2, u"x");
    rfDeleteRow(report.window, 2);
    rfInsertRow(report.window, 0);
    const int32_t five = 5;
    rfSetItemLong(report.window, rfInsertRow(report.window, 0), 1, &five);
    ASSERT_EQ(report.modify(u"rowframe.table.filter='isnull(i) or i <> 3'"), "");
    report.send(RFM_FILTER);
    EXPECT_EQ(report.body(), R"("primary-rows":[{"row-status":1,"columns":{"i":[1],"s":["x",1,null]}},)"
                             R"({"row-status":0,"columns":{"i":[4],"s":["d"]}},)"
                             R"({"row-status":2,"columns":{"i":[null],"s":[null]}},)"
                             R"({"row-status":3,"columns":{"i":[5,1,null],"s":[null]}}],)"
                             R"("filter-rows":[{"row-status":0,"columns":{"i":[3],"s":["c"]}}],)"
                             R"("delete-rows":[{"row-status":0,"columns":{"i":[2],"s":["b"]}}])");
    // Form 14 writes only the changed rows here: the modified 1, the new and filled 5 and the
    // deleted 2. The untouched 4 and the blank new row are left out.
    EXPECT_EQ(report.exported(&Slots::ExportJson14, 1, 0), R"([{"i":1,"s":"x"},{"i":5,"s":null},{"i":2,"s":"b"}])");
    EXPECT_EQ(report.exported(&Slots::ExportJson13, 0, 1, 1, 0), R"([{"i":3,"s":"c"},{"i":2,"s":"b"}])");
    EXPECT_THAT(report.exported(&Slots::ExportJson9, RF_FILTERED, 1), HasSubstr(R"(}],"filter-rows":[{"row)"));
}

TEST(JsonExport, NullableFollowsTheEditStyle) {
    // Check boxes and radio buttons have no required setting here, so they count as nullable only
    // when one of their values is null!.
    const std::pair<std::string, int> cases[] = {
        {"|edit.required=yes", 0},
        {"|edit.required=no", 1},
        {"|ddlb.required=yes ddlb.limit=0 ddlb.allowedit=no ddlb.case=any", 0},
        {"|editmask.required=yes editmask.mask=\"##\"", 0},
        {"|checkbox.text=\"\" checkbox.on=\"y\" checkbox.off=\"n\"", 0},
        {"|checkbox.text=\"\" checkbox.on=\"y\" checkbox.off=\"null!\"", 1},
        {" values=\"A\ta/\"|radiobuttons.columns=1", 0},
        {" values=\"A\tnull!/\"|radiobuttons.columns=1", 1},
    };
    for (const auto& [style, nullable] : cases)
        EXPECT_THAT(JsonReport("s char(4)" + style).whole(), HasSubstr("\"nullable\":" + std::to_string(nullable)))
            << style;
}

TEST(JsonExport, AnyNameIsAValidKey) {
    // The tilde escapes the quote in the definition. The key must escape both the quote and the
    // backslash, or the copy could not find its column by name.
    const std::u16string definition = uR"(release 25; table(column=(type=long name="a~"b\c" dbname="x")) data(1))";
    JsonReport report(definition), copy(definition);
    EXPECT_EQ(report.body(), R"("primary-rows":[{"row-status":0,"columns":{"a\"b\\c":[1]}}])");
    EXPECT_EQ(copy.byName(report.whole()), 1);
}

TEST(JsonExport, RowsOnDiskSharedOrBehindCriteria) {
    JsonReport owner("i long, s char(4)"), peer("k long, t char(4)");
    ASSERT_EQ(owner.modify(u"rowframe.table.data.storage=disk"), "");
    ASSERT_EQ(owner.byPosition(R"([[1,"a"]])"), 1);
    // Sharing pairs the columns by position, so i and k show the same data. The row added through
    // the peer must reach the owner although the owner is in query mode, and the import must leave
    // that mode on.
    ASSERT_GE(rfShareData(peer.window, owner.window), 0);
    ASSERT_EQ(owner.modify(u"rowframe.querymode=yes"), "");
    EXPECT_EQ(peer.byName(R"([{"k":2}])"), 1);
    EXPECT_EQ(owner.plain(), R"([{"i":1,"s":"a"},{"i":2,"s":null}])");
    EXPECT_EQ(peer.plain(), R"([{"k":1,"t":"a"},{"k":2,"t":null}])");
    EXPECT_EQ(owner.describe(u"rowframe.querymode"), "yes");
}

TEST(JsonExport, ATextLastsUntilTheNextOfItsForm) {
    JsonReport report("i long", "data(1)");
    // These raw pointers are held while a data object export and a second object's export and
    // failed import run. None of that may overwrite or free the texts, even once the second object
    // is gone.
    const char16_t *plain = report.slots.ExportJson16(report.json), *errors = nullptr;
    report.slots.ImportJson13(report.json, u"[", &errors);
    const std::u16string told = errors;
    report.whole();
    {
        JsonReport other("i long", "data(2)");
        other.slots.SetMemoryContext(other.json, nullptr, nullptr);
        other.plain();
        other.byName("nonsense");
    }
    EXPECT_EQ(ShrToUtf8(plain), R"([{"i":1}])");
    EXPECT_EQ(errors, told);
    EXPECT_EQ(report.slots.ImportJson14(report.json, plain), 1);
}

} // namespace
