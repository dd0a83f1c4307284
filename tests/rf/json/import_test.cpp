/*
 * Checks how JSON text becomes rows of a report, and which result and error text come back. Each
 * test builds a JsonReport, imports by position, by name or by the index in the meta-columns, and
 * then exports the rows to see where the values landed. The text may be an array of rows, a data
 * object, a model store or one flat object. A result of 0 or more means the text was accepted,
 * while negative results tell the kinds of refusal apart. A value of the wrong type is no refusal:
 * the row still arrives and the error text names the value.
 */
#include "tests/rf/json/json_report.h"

#include <gmock/gmock.h>

namespace {

using Slots = IRowframeExSlots;
using testing::EndsWith;
using testing::HasSubstr;

// A char(3) counts UTF-16 units: "ab" plus an emoji is four units, and the emoji is dropped whole
// rather than cut in half. True becomes "1" while the number 5 is a mismatch, and an object
// becomes null without an error.
TEST(JsonImport, Conversions) {
    // The tiny number needs care with its exponent: ten decimals and -2147483639 make -2147483649,
    // one below the 32-bit range, and the result must still be 0. A decimal(18) value with 16 + 18
    // = 34 digits is a mismatch, but it fits when its last digit is a zero that can be dropped.
    // Decimal(2) rounds 12.505 to 12.51, whereas decimal(0) and long refuse a fraction other than
    // zero.
    const struct {
        std::string type, json, item; // no item: a mismatch
    } cases[] = {
        {"char(3)", R"("abcdef")", R"("abc")"},
        {"char(3)", R"("ab😀")", R"("ab")"},
        {"char(3)", R"("\ud83d\ude00\/")", R"("😀/")"},
        {"char(3)", R"("")", R"("")"},
        {"char(3)", "true", R"("1")"},
        {"char(3)", "5"},
        {"char(3)", R"("a\u0000")"},
        {"char(3)", R"("\udc00")"},
        {"char(3)", R"({"a":[1]})", "null"},
        {"number", "true", "1"},
        {"number", "18446744073709551616000", "1.8446744073709552e+22"},
        {"number", "0.0000000001e-2147483639", "0"},
        {"number", "0." + std::string(90, '5'), "0.5555555555555556"},
        {"number", "9e308"},
        {"number", R"("5")"},
        {"real", "1e39"},
        {"decimal(2)", "12.505", "12.51"},
        {"decimal(2)", "-1.5E2", "-150"},
        {"decimal(2)", "false", "0"},
        {"decimal(10)", "12345678901234567890.0123456789", "12345678901234567890.0123456789"},
        {"decimal(2)", "1e40"},
        {"decimal(18)", "1234567890123456.123456789012345678"},
        {"decimal(18)", "-1234567890123456.123456789012345670", "-1234567890123456.12345678901234567"},
        {"decimal(2)", "0." + std::string(90, '3'), "0.33"},
        {"decimal(0)", "2.5"},
        {"decimal(0)", "2.0", "2"},
        {"long", "-7.9"},
        {"long", "-7.0", "-7"},
        {"long", "2147483647", "2147483647"},
        {"long", "2147483648"},
        {"long", "5000000000"},
        {"long", "1e30"},
        {"ulong", "4294967295", "4294967295"},
        {"ulong", "4294967296"},
        {"ulong", "-2147483649"},
        {"timestamp", R"("x")"},
        {"date", R"("2024-01-31T10:20:30")", R"("2024-01-31")"},
        {"date", R"("31 January 2024")", R"("2024-01-31")"},
        {"date", R"("2023-02-29")"},
        {"date", R"("10:20")"},
        {"date", "1e15"},
        {"time", R"("2024-01-31 10:20:30.25")", R"("10:20:30.250000")"},
        {"time", R"("2024-01-31")", R"("00:00:00")"},
        {"time", R"("3 pm")", R"("15:00:00")"},
        {"datetime", R"("2024-01-31")", R"("2024-01-31 00:00:00")"},
        {"datetime", R"("2024-01-31T23:20:30.250Z")", R"("2024-02-01 01:20:30.250000")"},
        {"datetime", R"("2024-01-31T10:00:00.1234567-05:30")", R"("2024-01-31 17:30:00.123456")"},
        {"datetime", R"("2024-01-31T10:00:00+25:00")"},
        {"date", R"("2024-01-30T22:00:00.000Z")", R"("2024-01-31")"},
        {"date", R"("2024-01-31T00:00:00+09:00")", R"("2024-01-31")"},
        {"datetime", "86400.9", R"("1970-01-02 02:00:00")"},
    };
    // POSIX counts this offset westward, so XXX-2 is two hours ahead of UTC, and tzset makes it
    // take effect. The expected times depend on it: 10:00 at -05:30 is 15:30 UTC and 17:30 here,
    // and 86400.9 seconds give 02:00:00 on 2 January 1970 with the fraction dropped. The date
    // written as midnight at +09:00 keeps its day, although that instant is 17:00 on the 30th
    // here.
    setenv("TZ", "XXX-2", 1);
    tzset();
    for (const auto& [type, json, item] : cases) {
        SCOPED_TRACE(type + " " + json);
        JsonReport report("i long, v " + type);
        // The keys a and b match no column name, so this also shows that byPosition ignores the
        // keys of a plain array. The result is 1 even for a mismatch, because the row is added
        // with null in that column.
        ASSERT_EQ(report.byPosition(R"([{"a":1,"b":)" + json + "}]"), 1) << report.errors;
        EXPECT_EQ(report.plain(), R"([{"i":1,"v":)" + (item.empty() ? "null" : item) + "}]");
        EXPECT_EQ(report.errors, !item.empty()
                                     ? ""
                                     : "Total errors: 1\r\nRow 1, node \"b\"  in the JSON object has a different "
                                       "data type from column 2 in the Primary buffer. ");
    }
}

TEST(JsonImport, DocumentsThatAreRefused) {
    const auto lacks = [](const std::string& node) { return "Cannot get the \"" + node + "\" node."; };
    // The old text must occur in the document, since replacing at npos throws. Only its first
    // occurrence changes.
    const auto replaced = [](std::string text, const std::string& old, const std::string& with) {
        return text.replace(text.find(old), old.size(), with);
    };
    // The results fall into groups: -4 for text that is not JSON, -5 for JSON of the wrong shape,
    // -8 for a mapping method out of range, and 0 for a document that is accepted but adds no row.
    // A mapping method given as the string "0" counts as absent. The million nested brackets must
    // not exhaust the stack, whether they are closed or not.
    const struct {
        std::string text;
        int result;
        std::string error;
    } cases[] = {
        {"", -4, "Total errors: 1\r\nInvalid JSON: The document is empty (character 1)."},
        {"[[1],", -4, "Invalid JSON"},
        {"[[1],]", -4, "Invalid JSON"},
        {"[[1]] x", -4, "Invalid JSON"},
        {"[[1e999]]", -4, "Number too big"},
        {R"([["\ud800"]])", -4, "surrogate"},
        {std::string(1'000'000, '['), -4, "Invalid JSON"},
        {std::string(1'000'000, '[') + std::string(1'000'000, ']'), 0},
        {R"([1, "a", null, {}, [null]])", 0},
        {"5", -5},
        {R"("a")", -5},
        {"{}", -5},
        {R"({"i":1})", -5},
        {replaced(dataObject(""), "cbd", "cbd "), -5},
        {replaced(dataObject(""), "\"version\":1", "\"version\":1.5"), -5},
        {replaced(dataObject(""), "mapping-", ""), -5, lacks("mapping-method")},
        {dataObject("", "\"0\""), -5, lacks("mapping-method")},
        {dataObject("", "2"), -8},
        {dataObject("", "-1"), -8},
        {replaced(dataObject(""), "{}", "7"), -5, lacks("dataobject")},
        {replaced(modelStore(""), "modelstore", "other"), -5, lacks("modelstore")},
        {modelStore(""), -5, lacks("rows")},
        {dataObject(R"("meta-columns":[])", "1"), -5, "Failed to get the meta-columns information"},
        {modelStore(R"("rows":[])"), 0},
        {dataObject(R"("primary-rows":7,"rfchilds":7)"), 0},
    };
    for (const auto& [text, result, error] : cases) {
        SCOPED_TRACE(text.substr(0, 200));
        JsonReport report("i long");
        EXPECT_EQ(report.byPosition(text), result);
        EXPECT_THAT(report.errors, HasSubstr(error));
        // An empty expected error matches any text in the check above, so this line is what
        // demands that no message was written, for instance for the bare value 5, which gives -5
        // silently.
        EXPECT_EQ(report.errors.empty(), error.empty());
        EXPECT_EQ(report.rows(), "");
    }
}

TEST(JsonImport, RangesOfRowsAndColumns) {
    // A last row or column of 0 or less means up to the end, and a target of 0 or less means
    // column 1. The second case thus takes values 2 and 3 of row 2 and puts 5 and 6 into a and b.
    // A first column past the values adds no row and is no error, but a first row past the end
    // gives -2. Reversed ranges and a target beyond column 3 give -3.
    const struct {
        int firstRow, lastRow, firstColumn, lastColumn, target, result;
        std::string rows;
    } cases[] = {
        {2, 2, -1, -1, -1, 1, R"([{"a":4,"b":5,"c":6}])"},
        {2, 0, 2, 0, 0, 1, R"([{"a":5,"b":6,"c":null}])"},
        {-1, 1, 1, 1, 3, 1, R"([{"a":null,"b":null,"c":1}])"},
        {INT32_MIN, INT32_MAX, 3, INT32_MAX, 2, 2, R"([{"a":null,"b":3,"c":null},{"a":null,"b":6,"c":null}])"},
        {1, 2, INT32_MAX, -1, -1, 0},
        {3, -1, -1, -1, -1, -2},
        {2, 1, -1, -1, -1, -3},
        {1, 1, 2, 1, -1, -3},
        {1, 1, 1, 1, 4, -3},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        JsonReport report("a long, b long, c long");
        EXPECT_EQ(report.imported(&Slots::ImportJson1, "[[1,2,3],[4,5,6]]", RF_FILTERED, each.firstRow, each.lastRow,
                                  each.firstColumn, each.lastColumn, each.target),
                  each.result);
        EXPECT_EQ(report.plain(RF_FILTERED), each.rows);
        // With -3 the caller's error pointer is left as it was, while the other results here clear
        // it.
        EXPECT_EQ(report.errors, each.result == -3 ? "(untouched)" : "");
    }
}

TEST(JsonImport, ShortFormsPassWhatTheyHave) {
    JsonReport report("a long, b long");
    const Slots& s = report.slots;
    IRowframeEx* const j = report.json;
    // Key b stands first on purpose. Import by position puts 1, 3, 5 into column a, while the
    // checked forms go by name and put 2, 4, 6 there, so the digits show which way a form took.
    const char16_t *t = uR"([{"b":1,"a":2},{"b":3,"a":4},{"b":5,"a":6}])", *e = nullptr;
    // The import runs while the argument is evaluated, so its rows are there when the body reads
    // them. The reset then empties the report for the next form. "1:/4" means one row imported,
    // none in the primary buffer and a 4 in the filter buffer.
    const auto added = [&](int count) {
        const std::string rows = report.rows() + "/" + report.rows(RF_FILTERED);
        report.send(RFM_RESET);
        return std::to_string(count) + ":" + rows;
    };
    EXPECT_EQ(added(s.ImportJson2(j, t, &e, 2, 2, 2, 2, 2)), "1:/4");
    EXPECT_EQ(added(s.ImportJson3(j, t, &e, 2, 1, 2, 2)), "2:/2 4");
    EXPECT_EQ(added(s.ImportJson4(j, t, &e, 2, 2, 2)), "1:/3");
    EXPECT_EQ(added(s.ImportJson5(j, t, &e, 2, 2)), "2:/3 5");
    EXPECT_EQ(added(s.ImportJson6(j, t, &e, 2)), "3:/1 3 5");
    EXPECT_EQ(added(s.ImportJson7(j, t, 2, 3, 3, 1, 1, 2)), "1:/null");
    EXPECT_EQ(added(s.ImportJson8(j, t, 2, 2, 2, 2, 2)), "1:/4");
    EXPECT_EQ(added(s.ImportJson9(j, t, 2, 1, 2, 2)), "2:/2 4");
    EXPECT_EQ(added(s.ImportJson10(j, t, 2, 2, 2)), "1:/3");
    EXPECT_EQ(added(s.ImportJson11(j, t, 2, 2)), "2:/3 5");
    EXPECT_EQ(added(s.ImportJson12(j, t, 9)), "3:1 3 5/");
    EXPECT_EQ(added(s.ImportJsonChecked1(j, t, &e, 2, 2, 2)), "1:/4");
    EXPECT_EQ(added(s.ImportJsonChecked2(j, t, &e, 2, 2)), "2:/4 6");
    EXPECT_EQ(added(s.ImportJsonChecked3(j, t, &e, 2)), "3:/2 4 6");
    EXPECT_EQ(added(s.ImportJsonChecked4(j, t, 2, 2, 2)), "1:/4");
    EXPECT_EQ(added(s.ImportJsonChecked5(j, t, 2, 2)), "2:/4 6");
    EXPECT_EQ(added(s.ImportJsonChecked6(j, t, 2)), "3:/2 4 6");
    EXPECT_EQ(added(s.ImportJsonChecked8(j, t)), "3:2 4 6/");
}

TEST(JsonImport, ByNameWhateverTheOrderAndCase) {
    JsonReport report("id long, name char(9)");
    // With both "ID" and "id" present, the value under the exact name counts, which gives 3. The
    // array [5] and the object with only an unknown key add no row, so six items make four rows.
    EXPECT_EQ(report.byName(R"([{"name":"a","x":"y","id":1},{"id":2,"x":"y","name":"b"},{"ID":0,"id":3},)"
                            R"({"NAME":"d"},[5],{"x":6}])"),
              4);
    EXPECT_EQ(report.plain(),
              R"([{"id":1,"name":"a"},{"id":2,"name":"b"},{"id":3,"name":null},{"id":null,"name":"d"}])");
    // By name, the mapping method in the text plays no part: 5 is accepted here, although import
    // by position refuses a 2 with -8.
    EXPECT_EQ(report.byName(dataObject(R"("primary-rows":[{"row-status":0,"columns":{"id":[9]}}])", "5")), 1);
}

TEST(JsonImport, ByMetaIndex) {
    JsonReport report("a long, b long, c long");
    // The index is zero-based, so x goes to column c and y to column a. Entries with index 5 or -1
    // have no column and their values are dropped, and the entry 7 is passed over.
    EXPECT_EQ(report.byPosition(dataObject(
                  R"("meta-columns":[{"name":"x","index":2},{"name":"y","index":0},{"name":"far","index":5},)"
                  R"({"name":"low","index":-1},7],"primary-rows":[{"row-status":0,"columns":{"x":[3]}},)"
                  R"({"row-status":0,"columns":{"low":[8],"far":[9],"x":[6],"y":[4]}}])",
                  "1")),
              2);
    EXPECT_EQ(report.plain(), R"([{"a":null,"b":null,"c":3},{"a":4,"b":null,"c":6}])");
}

TEST(JsonImport, NoValueMovesPastAColumnThatIsNotFilled) {
    // Only a and z can take a value: photo is a blob, gone is destroyed below and twice is
    // computed. Position import of [1,2] must therefore put 2 into z, and so must reading back the
    // export, which does list photo as null.
    const std::u16string definition = uR"(release 25; table(column=(type=long name=a dbname="a")
        column=(type=blob name=photo dbname="photo") column=(type=long name=gone dbname="gone")
        column=(compute="a * 2" name=twice) column=(type=long name=z dbname="z")))";
    JsonReport source(definition);
    ASSERT_EQ(source.modify(u"destroy column gone"), "");
    ASSERT_EQ(source.byPosition("[[1,2]]"), 1);
    const std::string expected = R"([{"a":1,"photo":null,"z":2}])", whole = source.whole();
    EXPECT_EQ(source.plain(), expected);
    // The destroyed column keeps an entry without a name, so its index 2 stays occupied.
    EXPECT_THAT(whole, HasSubstr(R"({"name":"","index":2,"datatype":"unknown","nullable":1})"));
    const std::string byIndex = std::string(whole).replace(whole.find("method\":0"), 9, "method\":1");
    for (const std::string& text : {expected, whole, byIndex}) {
        for (const auto import : {&JsonReport::byPosition, &JsonReport::byName}) {
            source.send(RFM_RESET);
            EXPECT_EQ((source.*import)(text), 1);
            EXPECT_EQ(source.plain(), expected) << text;
        }
    }
}

TEST(JsonImport, StatusAndOriginalsArrive) {
    const std::string body = R"("primary-rows":[{"row-status":1,"columns":{"i":[1],"s":[null,1,"old"]}},)"
                             R"({"row-status":2,"columns":{"i":[2],"s":[null]}},)"
                             R"({"row-status":3,"columns":{"i":[3,1,null],"s":[null]}}],)"
                             R"("filter-rows":[{"row-status":0,"columns":{"i":[4],"s":["d"]}}],)"
                             R"("delete-rows":[{"row-status":1,"columns":{"i":[5],"s":["e",1,null]}}])";
    JsonReport report("i long, s char(4)");
    EXPECT_EQ(report.byPosition(dataObject(body)), 5);
    EXPECT_EQ(report.body(), body);
    report.send(RFM_RESET);
    EXPECT_EQ(report.imported(&Slots::ImportJson6, dataObject(body), RF_DELETED), 1);
    // Rows are counted within each buffer. Only the primary buffer has a third row, so one row
    // arrives and the shorter buffers cause no error. Row 4 exists in none of them, hence -2.
    EXPECT_EQ(report.imported(&Slots::ImportJson5, dataObject(body), RF_JSON_ALL, 3), 1);
    EXPECT_EQ(report.imported(&Slots::ImportJson5, dataObject(body), RF_JSON_ALL, 4), -2);
    EXPECT_EQ(report.rows() + "/" + report.rows(RF_DELETED) + "/" + report.rows(RF_FILTERED), "3/5/");
}

TEST(JsonImport, AModelStoreSortsItsRowsIntoBuffers) {
    const std::string text =
        modelStore(R"("rows":[{"row-status":4,"columns":[[1]]},{"row-status":7,"columns":[[2]]}])");
    const std::string one = R"(":[{"row-status":0,"columns":{"i":[1]}}])",
                      two = R"(":[{"row-status":0,"columns":{"i":[2]}}])";
    const std::pair<int, std::string> cases[] = {{-1, "\"primary-rows" + two + ",\"delete-rows" + one},
                                                 {0, "\"primary-rows" + two},
                                                 {1, "\"delete-rows" + one},
                                                 {2, "\"filter-rows" + two}};
    for (const auto& [buffer, body] : cases) {
        JsonReport report("i long");
        EXPECT_EQ(report.imported(&Slots::ImportJson6, text, buffer), buffer < 0 ? 2 : 1);
        EXPECT_EQ(report.body(), body);
    }
}

TEST(JsonImport, AFlatObjectIsOneRowThatIsNotModified) {
    JsonReport report("i long, s char(4) initial=\"new\"", R"(data(1, "a", 2, "b"))");
    const char16_t* errors = nullptr;
    // The result is the place of the new row, not a count: it goes in before row 2 and becomes row
    // 2 itself. The 5 does not fit a string, so s keeps its initial value, and the message says
    // row 0.
    EXPECT_EQ(report.slots.ImportJsonRows3(report.json, uR"({"s":5,"i":7})", 2, &errors), 2);
    EXPECT_THAT(ShrToUtf8(errors), HasSubstr("Row 0, node \"s\""));
    EXPECT_THAT(report.body(), HasSubstr(R"({"row-status":0,"columns":{"i":[7],"s":["new"]}})"));
    EXPECT_EQ(report.byName(R"({"i":8})"), 1);
    EXPECT_EQ(report.slots.ImportJsonRows2(report.json, uR"({"i":9})", 0, RF_FILTERED), 1);
    EXPECT_EQ(report.slots.ImportJsonRows4(report.json, uR"([{"i":9}])", 0), -5);
    EXPECT_EQ(report.byName(R"({"i":{}})"), -5);
    EXPECT_EQ(report.rows() + "/" + report.rows(RF_FILTERED), "1 7 2 8/9");
}

TEST(JsonImport, TheErrorText) {
    JsonReport report("i long, n long");
    // Each buffer gives four errors: a bad value, a bad original, an item without a row status,
    // and an n that is no array. Only the first item becomes a row, so the result is 2 for both
    // buffers.
    const std::string bad = R"([{"row-status":1,"columns":{"i":["x"],"n":[1,1,"y"]}},{"columns":[[1]]},)"
                            R"({"row-status":0,"columns":{"i":[1],"n":2}}])";
    EXPECT_EQ(report.byPosition(dataObject(R"("filter-rows":)" + bad + R"(,"delete-rows":)" + bad)), 2);
    const auto ofBuffer = [](const std::string& name, const std::string& key) {
        return "\r\nRow 1, node \"i\"  in the JSON object has a different data type from column 1 in the " + name +
               " buffer.\r\nRow 1, node \"n\"  in the JSON object has a different original data type from column 2 in "
               "the " +
               name + " buffer.\r\nFailed to get item 3 at node \"" + key + "\".";
    };
    // The missing status is reported first for both buffers, ahead of the errors found in their
    // values, where Delete comes before Filter.
    EXPECT_EQ(report.errors, "Total errors: 8\r\nFailed to get item 2 at node \"filter-rows\".\r\n"
                             "Failed to get item 2 at node \"delete-rows\"." +
                                 ofBuffer("Delete", "delete-rows") + ofBuffer("Filter", "filter-rows"));

    std::string many = "[[\"x\"]";
    for (int row = 1; row < 40'000; ++row)
        many += ",[\"x\"]";
    // Rows 39991 to 40000 give ten errors, which are still listed in full. With all 40000, the
    // total stays exact but the list stops after ten and ends in dots. That makes 11 line breaks:
    // one after the total, nine between messages and one before the dots.
    report.imported(&Slots::ImportJson5, many + "]", 0, 39'991);
    EXPECT_THAT(report.errors, testing::AllOf(HasSubstr("Row 40000, "), EndsWith("buffer. ")));
    report.byPosition(many + "]");
    EXPECT_THAT(report.errors, testing::AllOf(HasSubstr("Total errors: 40000\r\n"), EndsWith("buffer. \r\n...")));
    EXPECT_EQ(std::ranges::count(report.errors, '\n'), 11);
}

TEST(JsonImport, EveryCutOfATextIsRefused) {
    JsonReport report("i long, s char(9)");
    const std::string text =
        dataObject(R"("primary-rows":[{"row-status":1,"columns":{"i":[-1.5e1],"s":["\u00e9\n",1,true]}}])");
    // Every proper prefix must fail as JSON, including cuts inside the escape, the exponent and
    // the literal true. Only the whole text is accepted, also behind a byte order mark.
    for (size_t length = 0; length < text.size(); ++length)
        ASSERT_EQ(report.byPosition(text.substr(0, length)), -4) << length;
    EXPECT_EQ(report.byPosition("\ufeff" + text), 1);
}

} // namespace
