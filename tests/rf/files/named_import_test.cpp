/*
 * Drives the import by name: text in CSV, tab-separated, JSON or XML form, or a file that a report
 * saved, is read into a report whose columns are found by the names in the file. Many cases go
 * through NamedImport::import, which returns either the rows as text or the reason for a refusal,
 * so one string per case settles both. Where an import succeeds but is unsure, the tests read
 * rowframe.import.doubts, and one of them feeds the suggested answer back as a column's dbalias
 * and imports again. The time zone and the log appenders are shared by the whole process.
 */
#include "rf/output/import/named/name_mapping.h"
#include "runtime/log.h"
#include "tests/rf/files/saved_report.h"

#include <ctime>
#include <regex>

namespace {

// Fields and columns are lists with commas; a column's further names stand behind "=".
std::vector<std::u16string> partsOf(std::u16string_view text, char16_t separator) {
    // Cuts at each separator and keeps empty pieces: ",a" gives an empty text and "a", which a
    // case below needs for a field without a heading. text is a view, so moving its front past a
    // separator copies nothing.
    std::vector<std::u16string> parts;
    for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1))
        parts.emplace_back(text.substr(0, end));
    // What is left behind the last separator is a part as well, so the result has at least one
    // element, and front() on it is valid even for an empty text.
    parts.emplace_back(text);
    return parts;
}

// mapping has one entry for each field of the file, in the file's order: the index of the report's
// column, or -1 for none. Fields b,a with columns a,b give {1, 0}. Fields a,colour,b with columns
// a,b,c give {0, -1, 1}; that c gets nothing is no obstacle.
TEST(NameMapping, NamesDecide) {
    // Nearer names go first. orderNo finds order_no when it is alone, but stays out when the file
    // has order_no itself. Zip-Code and zipCode are equally near to zip_code, and neither gets it.
    // A currency may be dropped from a heading, so Amount EUR fits amount, unless Amount stands
    // beside it or Amount USD competes with it. Fields a and A both fit the column a too closely
    // to drop either, and that stops the mapping.
    const struct {
        const char16_t *fields, *columns;
        std::vector<int> mapping;
        const char16_t* obstacle;
    } cases[] = {
        {u"b,a", u"a,b", {1, 0}, u""},
        {u"NAME, First \r\n  Name ", u"first=First Name,name", {1, 0}, u""},
        {u"Unit Price,unit_price2", u"unit_price=Unit Price,unit_price2", {0, 1}, u""},
        {u"a,colour,b", u"a,b,c", {0, -1, 1}, u""},
        {u",a", u"a,b", {-1, 0}, u""},
        {u"orderNo,Unit-Price,cust.id", u"cust_id,order_no,unit_price", {1, 2, 0}, u""},
        {u"orderNo,order_no,Zip-Code,zipCode", u"order_no,zip_code", {-1, 0, -1, -1}, u""},
        {u"a,b", u"a=b,b=a", {0, 1}, u""}, // its own name counts before a heading
        {u"Größe", u"größe", {0}, u""},
        {u"Libellé,Empfänger,#Kwota", u"kwota,libelle,empfaenger", {1, 2, 0}, u""},
        {u"Bokföringsdag,Größe", u"groesse,bokforingsdag", {1, 0}, u""},
        {u"Amount (EUR),fee (€),Fee", u"fee,amount", {1, -1, 0}, u""},
        {u"Tytu\u0142,Nadawca / Odbiorca,L\u00F8n,Amount (EUR)",
         u"nadawca_odbiorca,tytul,lon,amount_eur,amount",
         {1, 0, 2, 3},
         u""},
        {u"Name*,Billable?,Billable hours", u"billable,name", {1, 0, -1}, u""},
        {u"Preis in €,Amount EUR,Balance [USD],Cena w zł,Suma lei",
         u"suma,cena,balance,amount,preis",
         {4, 3, 2, 1, 0},
         u""},
        {u"Amount EUR,Amount USD,Total all,Price old,EUR", u"amount,total,price", {-1, -1, -1, -1, -1}, u"no name"},
        {u"Amount EUR,Amount", u"amount", {-1, 0}, u""},
        {u"Amount EUR,Amount received,Þjónusta", u"amount,thjonusta", {0, -1, 1}, u""},
        {u"TOTAL ALL,TOTAL NEW,PRODUCT TOP,Hours Mo,Hours Fr,a",
         u"total,product,hours,a",
         {-1, -1, -1, -1, -1, 3},
         u""},
        {u"Price (old),price (new),a", u"a,price", {-1, -1, 0}, u""},
        {u"금액,a", u"고유,a", {-1, 1}, u""}, // their letters begin alike
        {u"\u0126las", u"hlas", {0}, u""},
        {u"x,y", u"a,b", {}, u"no name fits a column. The file has: x, y. The report has: a, b"},
        {u"a,b,A", u"a,b", {}, u"\"a\" and \"A\" both fit the column a. The file has: a, b, A. The report has: a, b"},
        {u"first,First Name", u"first=First Name", {}, u"\"first\" and \"First Name\" both fit the column first."},
        {u"total", u"net=Total,gross=Total", {}, u"\"total\" fits several columns."},
    };
    for (const auto& [fields, columns, mapping, obstacle] : cases) {
        // The first name of a column is its own and the others are headings that it goes by as
        // well, so first=First Name is found by either spelling. If the file has both, the two
        // compete for one column, and one of the cases expects that as an obstacle.
        std::vector<RFColumnNames> names;
        for (const std::u16string& column : partsOf(columns, u','))
            names.push_back(partsOf(column, u'='));
        // The callback gets the index of a column and answers no for a column called product and
        // yes for the others. In the case that has such a column, PRODUCT TOP stays unmapped, as
        // its expected -1 says.
        const RFNameMapping result = rfMapByName(
            partsOf(fields, u','), names, [&](int column) { return names[size_t(column)].front() != u"product"; });
        // The cases give the beginning of a message, and every text begins with an empty one.
        // Hence the next check: a message is there exactly if the case names one, so a mapping
        // that fails where it should work is noticed.
        EXPECT_TRUE(result.obstacle.starts_with(obstacle)) << ShrToUtf8(result.obstacle);
        EXPECT_EQ(result.obstacle.empty(), *obstacle == 0) << ShrToUtf8(result.obstacle);
        // With an obstacle the columns are not compared, so a mapping that such a case lists has
        // no effect.
        if (*obstacle == 0) {
            EXPECT_EQ(result.columns, mapping) << ShrToUtf8(fields);
        }
    }
}

// Gives each case a report of its own and one text to compare. Rows come back as values() writes
// them: fields parted by |, null spelled out, and a line end behind each row. A refusal comes back
// as its message without the path. A case that wants rows and gets a refusal therefore shows the
// reason in the failed comparison.
class NamedImport : public Files {
protected:
    // The rows, or why there are none.
    std::string import(const std::u16string& columns, const std::string& file, std::string_view bytes,
                       bool hasNames = true) const {
        // The report is built anew for each call, so no row of an earlier case can remain in it,
        // even where the cases share the name of a file.
        SavedReport report(columns);
        const std::u16string path = folder.write(file, bytes);
        // Zero rows are a success too and give an empty text, which is what a file with headings
        // alone expects. A result below zero is a failure.
        if (rfImportByName(report.window, path.c_str(), hasNames) >= 0)
            return report.values();
        // A message begins with the path of the file and a colon. The path depends on the folder
        // of the test, so it is checked here and cut off, and the cases hold what follows it.
        const std::string reason = ShrToUtf8(rfGetFailure()), place = ShrToUtf8(path) + ": ";
        EXPECT_TRUE(reason.starts_with(place)) << reason;
        // substr throws if it is to start behind the end, which a message shorter than the path
        // would cause. With the minimum such a message gives an empty text, and the check above
        // reports it.
        return reason.substr(std::min(place.size(), reason.size()));
    }
};

// The columns a, b and c all take text, so these cases show how lines are cut and what becomes
// null, apart from numbers and dates. A column that the file lacks comes out as null, while a
// quoted empty field comes out as empty text: "1","" gives 1||null.
TEST_F(NamedImport, LinesOfEveryKind) {
    // Neighbouring cases mark the borders. An empty line is dropped between records of two
    // columns, but with one column it is a record without a value. A last line with too few fields
    // and no line end is refused as cut off, 4;5 after 1;2;3, but 5 after 1;2 and 3;4 is taken, as
    // those lines are short of the third heading, too. In CSV, NULL beside a quoted "x" is no
    // value, while in x,NULL without quotes it is a text.
    const struct {
        const char *file, *text, *rows;
    } cases[] = {
        {"t.csv", "b,a\n1,2\n", "2|1|null\n"},
        {"t.csv",
         "\xEF\xBB\xBF"
         "a,b\r\n1,2\r\n",
         "1|2|null\n"},
        {"t.csv",
         "\xFF\xFE"
         "a\0,\0b\0\n\0"
         "1\0,\0"
         "2\0",
         "1|2|null\n"},
        {"t.csv", "a,b\r1,2\r3,4", "1|2|null\n3|4|null\n"},
        {"t.csv", "a;b\n1;2,5\n", "1|2,5|null\n"},
        {"t.csv", "\"a\",\"b\"\n\"1\",\"\"\n", "1||null\n"},
        {"t.csv", "a,b\n\"1,\"\"2\"\"\n3\",4\n", "1,\"2\"\n3|4|null\n"},
        {"t.csv", "a,b\n\"1\r\n2\",\"3\r4\"\n", "1\r\n2|3\r4|null\n"},
        {"t.csv", "a, b\n\"1\", \"2,3\" \n 4 ,5\n", "1|2,3|null\n 4|5|null\n"},
        {"t.csv", "a, b, c\n11, TSV Neu, \"x\"\n12,  Aue, \n", "11|TSV Neu|x\n12| Aue|null\n"},
        {"t.csv", "a,b\n19\" wheel,2\n", "19\" wheel|2|null\n"},
        {"t.csv", "a,b\nA1  ,x\nB12 ,y\n", "A1|x|null\nB12|y|null\n"}, // filled up to a width
        {"t.csv", "a,b\n\n1,2\n\n,\n3,4\n,\n,\n\n", "1|2|null\n3|4|null\n"},
        {"t.csv", "a,b,,\n1,2,,\n3\n", "1|2|null\n3|null|null\n"},
        {"t.csv", "\"a\",\"b\",\"\",\"\"\n\"1\",\"2\",\"x\",\"\"\n", "1|2|null\n"},
        {"t.csv", "a,b,\n1,2,50,\n",
         "line 2 has 3 values, and the first line has 2. A value with a separator in it needs quotes. Where only a "
         "heading is missing, --no-headings goes by the order of the columns"},
        {"t.csv", "a\n1\n\n3\n", "1|null|null\nnull|null|null\n3|null|null\n"},
        {"t.csv", "a,b\r\n1,2\r\n\x1a", "1|2|null\n"},
        {"t.csv", "a,b\n", ""},
        {"t.csv", "sep=|\na|b\n1;2,3|4\n", "1;2,3|4|null\n"},
        {"t.csv", "Account\n\nFrom;a\n\nx;b;a\n1;2,5;3\n", "3|2,5|null\n"},
        {"t.csv", "a;b\n1;2\na;b\n3;4\n", "1|2|null\n3|4|null\n"},
        {"t.csv", "Account\nFrom;a\n1;2\n",
         "no name fits a column. The file has: Account. The report has: a, b, c. Line 2 has: From, a"},
        // Cut off, unless other lines end early, too
        {"t.csv", "a;b;c\n1;2;3\n4;5",
         "line 3 is cut off: it has 2 of 3 fields, and no end. End the line if it is whole"},
        {"t.txt", "a\tb\n1\t2\n3", "line 3 is cut off: it has 1 of 2 fields, and no end. End the line if it is whole"},
        {"t.csv", "a;b;c\n1;2\n3;4\n5", "1|2|null\n3|4|null\n5|null|null\n"},
        {"t.csv", "a,b\n1,2\n3,4,5\n",
         "line 3 has 3 values, and the first line has 2. A value with a separator in it needs quotes. Where only a "
         "heading is missing, --no-headings goes by the order of the columns"},
        {"t.csv", "a,b\n\"x\ny\",2\n3,\"19\"\" wheel\n5,6\n", "line 4 has a quote that is never closed"},
        {"t.csv", "a,b\n1,\"he said \"no\" and left\"\n", "1|he said \"no\" and left|null\n"},
        {"t.csv", "a,b\n1,\"\\N\"\n2,\\N\n",
         "line 3 has \\N, a database's own sign for no value: save it as CSV with empty fields"},
        // No value, as databases and their clients write it
        {"t.csv", "a,b\n\"x\",NULL\n\"NULL\",\"\"\n", "x|null|null\nNULL||null\n"},
        {"t.csv", "a,b\nx,NULL\n", "x|NULL|null\n"},
        {"t.csv", "a,b\n\"Ann Lee\",None\nBob,x\n", "Ann Lee|None|null\nBob|x|null\n"}, // a blank has quotes, too
        {"t.csv", "a,b\nx,\\N\n", "x|null|null\n"},
        {"t.csv", "a,b\n\"x \\\"y\\\", z\\\\\",\\N\n1,\"\"\n", "x \"y\", z\\|null|null\n1||null\n"},
        {"t.txt", "a\tb\n\"1\"\t\\N\nx\\\\y\\\tz\t\n", "\"1\"|null|null\nx\\y\tz||null\n"},
        {"t.txt", "a\tb\n1\\n2\tNULL\n", "1\n2|null|null\n"},
        {"t.txt", "a\tb\r\n1\tNULL\r\n", "1|NULL|null\n"},
        {"t.txt", "a\tb\r\n\"1\n2\"\tNULL\r\n", "1\n2|NULL|null\n"},
        {"t.txt", "a\tb\n\"1/2\"\" pipe\"\tNULL\nC:\\new\t2\n", "1/2\" pipe|null|null\nC:\\new|2|null\n"},
        {"t.txt", "a\tb\n\"1\n2\"\tNULL\n", "1\n2|null|null\n"},
        {"t.csv", "a\tb\n1\\n2\tNULL\n", "1\n2|null|null\n"},
        {"t.csv", "a\tb\tc, d\n1\t2\t3,5\n", "1|2|null\n"},
        {"t.csv", "a\tx, y\n1\t3,5\n", "1|null|null\n"},
        {"t.csv", "a|b\n1,2|3\n", "1,2|3|null\n"},
        // As shops keep spreadsheets from making numbers of texts
        {"t.csv", "a,b,c\n=\"01\",\"=\"\"02\"\"\",=\"x\"\n", "01|02|=\"x\"\n"},
        // The best headings, not the first that fit once
        {"t.csv", "Payer,,c\nb,a,\n1,2,3\n", "2|1|3\n"},
        {"t.csv", "a;Report\nx\n\nx;b;a\n1;2;3\n", "3|2|null\n"},
        {"t.csv", "a\nb\n\nb,a\n1,2\n", "2|1|null\n"},
        {"t.txt", "b\ta\n\"1\t2\"\t\"3\" \"4\"\n", "\"3\" \"4\"|1\t2|null\n"},
        {"t.txt", "a\tb\n\"1\n", "line 2 has a quote that is never closed"},
        {"t.csv", "", "it is empty"},
        {"t.csv", "\n\n", "it is empty"},
    };
    // Some of the literals have to stay split. A hex or octal escape takes in the digits behind
    // it, so \xBF would run on into the a of the heading, and \0 followed by 1 would be the
    // character 1 instead of a zero and a digit.
    for (const auto& [file, text, rows] : cases) {
        // The UTF-16 text has zero bytes, and a view made from the pointer would end at the first
        // of them. Its length is therefore given: a mark of 2 bytes and 7 characters of 2 bytes
        // make 16. A second text that begins with this mark would need the same length.
        const std::string_view bytes =
            std::string_view(text).starts_with("\xFF\xFE") ? std::string_view(text, 16) : std::string_view(text);
        EXPECT_EQ(import(tableOf(u"char(30) a, char(30) b, char(30) c"), file, bytes), rows) << text;
    }
    // Nine bytes: the mark, then a, the line end and x in full, and of y the first byte alone. The
    // odd length is what the case is about.
    constexpr std::string_view kHalf("\xFF\xFE"
                                     "a\0\n\0x\0y",
                                     9);
    EXPECT_EQ(import(tableOf(u"char(30) a"), "t.csv", kHalf), "line 2 is cut off: it ends with half a character");
}

// Joins the texts of all warnings into one string with nothing between them, so the tests search
// for a part of a message. Records of another severity are dropped.
struct Warnings final : ShrLogAppender {
    void write(const ShrLogRecord& record) override {
        if (record.severity == ShrLogSeverity::warning)
            texts += ShrToUtf8(record.text);
    }
    std::string texts;
};

// The first line is a title and not the headings, and Preis in EUR has to find preis with the
// currency left out. The value 5.00 then comes back as 5, without its zeros.
TEST_F(NamedImport, HeadingsBelowATitleMayNameACurrency) {
    EXPECT_EQ(import(tableOf(u"char(9) artikel, decimal(2) preis"), "t.csv", "Liste\n\nArtikel;Preis in EUR\nx;5.00\n"),
              "x|5\n");
}

TEST_F(NamedImport, WhatStaysEmptyOrIsInAnotherCurrencyIsTold) {
    // The log goes on using this object after the call, as the texts read below show, and the test
    // does not take it off the log again. So it has to outlive the test, which a local object
    // would not.
    static Warnings warnings;
    ShrAddLogAppender(warnings);
    import(tableOf(u"char(9) item, decimal(2) amount"), "t.csv",
           "item,amount,Money,Kind\nTea,5,EUR,VAT\nCup,7,USD,TAX\n");
    // Money changes from EUR to USD between the rows and fits no column, so whoever imports has to
    // be told. Kind has three capitals in each row as well, VAT and TAX, and must not pass for a
    // currency.
    EXPECT_NE(warnings.texts.find("Money has EUR and USD"), std::string::npos);
    EXPECT_EQ(warnings.texts.find("Kind has"), std::string::npos);
    // The texts grow with each import. Cleared here, they hold the warnings of the next import
    // alone.
    warnings.texts.clear();
    import(tableOf(u"char(9) item, decimal(2) amount"), "t.csv", "item,Amount (EUR),Paid in\nTea,5,EUR\nCup,7,USD\n");
    // The values are EUR and USD again, but this time the heading of the amount names EUR, and for
    // Paid in no such warning may come.
    EXPECT_EQ(warnings.texts.find("Paid in has"), std::string::npos) << warnings.texts;
}

TEST_F(NamedImport, AnAmountThatMayBeCutOffIsTold) {
    static Warnings warnings;
    ShrAddLogAppender(warnings);
    for (const auto& [text, isTold] : {std::pair{"a,n\nx,101.25\ny,10", true},
                                       {"a,n\nx,101.25\ny,", true},
                                       {"a,n\nx,101.25\ny,10\n", false},
                                       {"a,n\nx,101.25\ny,10.50", false},
                                       {"a,n\nx,101.25\ny,7\nz,10", false},
                                       {"n,a\n5,20261211\n7,2026121", true},
                                       {"n,a\n5,12\n7,3", false}}) {
        // The appender collects over the whole loop, so a warning left from the case before would
        // make the next one look told.
        warnings.texts.clear();
        import(tableOf(u"char(9) a, decimal(2) n"), "t.csv", text);
        // Both directions are checked: the warning has to come where it is due and to stay away
        // elsewhere.
        EXPECT_EQ(warnings.texts.find("Line 3 may be cut off") != std::string::npos, isTold) << text;
    }
}

// In CSV the lines are the rows; here the import has to find out which elements or objects are.
// The expected rows show what it chose. Where two lists fit alike, as r and s that both hold an a,
// it refuses and names them.
TEST_F(NamedImport, ElementsAndMembersAreFields) {
    // An inner r with a and b is taken before its g that has a alone, but a g with a and b stays
    // the row although its r has a and c. What lies around a row can still fill its columns: the
    // orders below "in" get c from their customer, which is 9, and not the 0 of the whole file.
    // The customer without a c leaves null there. A list inside a record makes no further rows if
    // the record itself is the row.
    const struct {
        const char *file, *text, *rows;
    } cases[] = {
        {"t.json", R"([{"a": 1, "b": []}, {"a": {}, "b": 2}])", "1|null|null\nnull|2|null\n"},
        {"t.xml", "<w><r><b>1</b><a>2</a></r><r><c>3</c></r></w>", "2|1|null\nnull|null|3\n"},
        {"t.xml", "<w><r c='1' a='2'/><r b='3'><a>4</a></r></w>", "2|null|1\n4|3|null\n"},
        {"t.xml", "<w><g><b>1</b><r><a>2</a></r><r a='3'/></g><g b='4'><r><a>5</a></r></g></w>",
         "2|1|null\n3|1|null\n5|4|null\n"},
        {"t.xml", "<w><r><x:a xmlns:x='u' unit='kg'>1</x:a></r></w>", "1|null|null\n"},
        {"t.xml", "<w><a>1</a><a>2</a></w>", "1|null|null\n2|null|null\n"},
        {"t.xml", "<w><b>1</b><a>2</a></w>", "2|1|null\n"},
        // A record is one row, whatever lies in it or beside it
        {"t.xml", "<w><r><a>1</a><b>2</b><p><q c='3'/><q c='4'/></p></r><r><a>5</a></r></w>",
         "1|2|null\n5|null|null\n"},
        {"t.xml", "<r><a>1</a><b>2</b><p><q c='3'/><q c='4'/></p></r>", "1|2|null\n"},
        {"t.xml", "<w><h><c>x</c></h><r><a>1</a><b>2</b></r><r><a>3</a></r></w>", "1|2|null\n3|null|null\n"},
        {"t.xml",
         "<w><rs><r><a>1</a></r><r><a>2</a></r></rs><ss><s><a>3</a><b>4</b><x><a>5</a></x></s><s><a>6</a></s></ss></w>",
         "3|4|null\n6|null|null\n"},
        {"t.xml", "<w><r><n>1</n></r><r><n>2</n><s><a>3</a><b>4</b></s></r></w>", "3|4|null\n"},
        // Also where each group has one of them alone
        {"t.xml", "<w><g><a>x</a><r><a>1</a><b>2</b></r></g><g><a>y</a><r><a>3</a><b>4</b></r></g></w>",
         "1|2|null\n3|4|null\n"},
        {"t.xml", "<w><g a='x'><s><r a='1'><b>2</b></r></s></g><g a='y'/></w>", "1|2|null\n"},
        {"t.xml", "<w><r><s><a>x</a></s><a>1</a><b>2</b></r><r><a>3</a></r></w>", "1|2|null\n3|null|null\n"},
        {"t.xml", "<w><g a='x' b='1'><r a='2' c='3'/></g><g a='y' b='4'><r a='5' c='6'/></g></w>",
         "x|1|null\ny|4|null\n"},
        {"t.xml", "<w><r><a>1</a></r><r><a>2</a></r><s><a>3</a></s><s><a>4</a></s></w>",
         "it has several lists of rows with such names: r, s. Save one alone, or let a select decide, as in: select a "
         "as \"r a\""},
        {"t.xml", "<w><r><a>Chair<br/>red</a><b>H<i>2</i>O</b></r></w>", "Chair\nred|H2O|null\n"},
        {"t.xml", "<w><r><a>1</a><a>2</a></r></w>",
         "row 1 has several values for a. A select without this column takes the rest"},
        {"t.xml", "<w><r><x>1</x></r></w>", "no name fits a column. The file has: x. The report has: a, b, c"},
        {"t.xml",
         "<w xmlns:xsi='u'><r><field name='b' xsi:nil='true'/><field name='a'/></r><r><column "
         "name='c'>1</column></r></w>",
         "|null|null\nnull|null|1\n"},
        // A database's own: what stands around its rows describes them
        {"t.xml",
         "<dump><db name='x'><about name='t'><field Field='a'/><field Field='b'/></about><data name='t'>"
         "<row><field name='b'>1</field></row><row><field name='a'>2</field></row></data></db></dump>",
         "null|1|null\n2|null|null\n"},
        {"t.xml",
         "<dump><info><a>x</a></info><db name='x'><a name='t'><column name='a'>1</column></a>"
         "<u name='u'><column name='a'>2</column></u></db></dump>",
         "it has the rows of several tables: t, u. Save one alone"},
        {"t.xml", "<r><t name='a'><field name='b'>1</field></t><t name='a'><a/></t></r>",
         "null|1|null\nnull|null|null\n"},
        {"t.json", R"([{"type": "header"}, {"a": "t", "data": [{"a": 1, "b": 2}, {"a": 3, "b": null}]}])",
         "1|2|null\n3|null|null\n"},
        {"t.json", R"([{"data": [{"a": 1}]}, {"data": [{"a": 2}]}])",
         "it has several lists of rows with such names. Save one alone"},
        {"t.json", R"([{"a": 1, "parts": [{"a": 3}]}])", "1|null|null\n"},
        // The orders of all customers, with what a customer says of them
        {"t.json",
         R"({"c": 0, "all": [{"a": 1, "c": 9, "x": {"in": [{"a": 2, "b": 3}, {"a": 4}]}}, {"a": 5, "x": {"in": []}},
             {"a": 6, "x": {"in": [{"b": 7}]}}]})",
         "2|3|9\n4|null|9\nnull|7|null\n"},
        {"t.json", R"([{"a": "x", "r": {"a": 1, "b": 2}}, {"a": "y", "r": {"a": 3}}])", "1|2|null\n3|null|null\n"},
        {"t.json", R"([{"a": "x", "r": {"a": 1}}, {"a": "y", "r": [{"a": 3, "b": 4}]}])", "1|null|null\n3|4|null\n"},
        {"t.json", R"([{"a": 1, "b": 2, "r": {"a": 3, "c": 4}}])", "1|2|null\n"},
        {"t.json", R"([{"a": 1, "r": {"b": 3, "c": 4}}])", "1|3|4\n"},
        {"t.json", R"([{"r": [{"a": 1}], "s": [{"a": 2}]}])",
         "it has several lists of rows with such names: r, s. Save one alone, or let a select decide, as in: select a "
         "as \"r a\""},
        {"t.json", R"({"b": {"0": 1, "1": null}, "a": {"0": "x", "1": "y"}})", "x|1|null\ny|null|null\n"},
        {"t.json", R"({"a": ["x", "y"], "b": [1, null]})", "x|1|null\ny|null|null\n"},
        {"t.json", R"({"c": "Ulm", "units": {"a": "h"}, "hourly": {"a": ["10:00", "11:00"], "b": [0, 1.5]}})",
         "10:00|0|null\n11:00|1.5|null\n"},
        {"t.jsonl", "{\"a\": \"}\\n{\"}\n{\"b\": 2}\n\n", "}\n{|null|null\nnull|2|null\n"},
        {"t.json", R"({"count": 1, "data": [{"b": "1"}], "links": {}})", "null|1|null\n"},
        {"t.json", R"({"page": 1, "data": {"next": null, "items": [{"a": 1}, {"a": 2}]}})",
         "1|null|null\n2|null|null\n"},
        {"t.json", R"({"b": [{"a": 1}]})", "1|null|null\n"},
        {"t.json", R"([{"b": "1", "a": 2.50}, {"c": true, "a": null}])", "2.50|1|null\nnull|null|true\n"},
        {"t.json", R"({"B": "1"})", "null|1|null\n"},
        {"t.jsonl", R"({"a": {"$oid": "5f"}, "b": {"$numberDecimal": "2.50"}})", "5f|2.50|null\n"},
        {"t.json", R"([{"a": 1}, {"a": [1, 2]}])",
         "row 2 has several values for a. A select without this column takes the rest"},
        {"t.json", R"([{"a": 1, "a": 2}])",
         "row 1 has several values for a. A select without this column takes the rest"},
        {"t.json", R"([{"a": "\u0000"}])", "row 1 has a text with a zero or half a character"},
        {"t.json", R"([[1]])", "row 1 has no names"},
        {"t.json", "[]", ""},
    };
    // The expected text is a table's rows or a message, and for [] it is empty: a list without
    // records is a success with no rows.
    for (const auto& [file, text, rows] : cases)
        EXPECT_EQ(import(tableOf(u"char(30) a, char(30) b, char(30) c"), file, text), rows) << text;
    // Without names the position decides: [3] fills a and leaves b null. With names, the list
    // [[1]] in the table above is refused for having none.
    EXPECT_EQ(import(tableOf(u"char(30) a, char(30) b"), "t.json", R"([["1", 2], [3]])", false), "1|2\n3|null\n");
    // Above, with a and b outside and a and c in r, the outer record is the row. Now r fills three
    // columns and the outer record two, and the import refuses instead of choosing. The outer
    // record has no name of its own and is called the outermost.
    EXPECT_EQ(import(tableOf(u"long a, long b, long c, long d"), "t.json",
                     R"([{"a": 1, "b": 2, "r": {"a": 3, "c": 4, "d": 5}}])"),
              "it has several lists of rows with such names: r, the outermost. Save one alone");
    // y and x fit no column, and with hasNames false they need not: the first element goes to a
    // and the second to b.
    EXPECT_EQ(import(tableOf(u"char(30) a, char(30) b"), "t.xml", "<w><r><y>1</y><x>2</x></r></w>", false), "1|2\n");
}

// Orders of a shop, in XML and in JSON.
TEST_F(NamedImport, OfOtherRecordsOnlyWhatIsCalledSoBelongsToARow) {
    // Pieces of an order, put together by the cases. item is a list of one, items a list of two of
    // which the second has no qty. The customer has an id and a name that could pass for the
    // order's own, and a zip is found in address and in other.
    const std::string customer = "<customer><id>5</id><name>Ann</name><email>a@x</email></customer>",
                      address = "<address><zip>01067</zip></address>", other = "<other><zip>99999</zip></other>",
                      item = "<items><item><sku>s1</sku><qty>2</qty></item></items>",
                      items = "<items><item><sku>s1</sku><qty>2</qty></item><item><sku>s2</sku></item></items>";
    // The same pieces as members of an object. Both forms have to say the same, since a case has
    // one expected text for XML and JSON.
    const std::string customerJson = R"("customer": {"id": 5, "name": "Ann", "email": "a@x"})",
                      addressJson = R"("address": {"zip": "01067"})", otherJson = R"("other": {"zip": "99999"})",
                      itemJson = R"("items": [{"sku": "s1", "qty": 2}])",
                      itemsJson = R"("items": [{"sku": "s1", "qty": 2}, {"sku": "s2"}])";
    // A value from another record counts for a row if the name says whose it is. For an order with
    // the customer 5, Ann, the columns id and name stay null, while customer_id and customer_name
    // get 5 and Ann. If all the columns fit the customer, the customer is the row. zip is taken
    // from a lone address, but of address and other neither is chosen, and other_zip names one.
    const struct {
        std::u16string columns;
        std::string xml, json, rows;
    } cases[] = {
        {u"long id, char(9) no, char(9) name, char(9) zip", customer + address, customerJson + ", " + addressJson,
         "null|7|null|01067\n"},
        {u"char(9) no, char(9) customer_name, long customer_id", customer + item, customerJson + ", " + itemJson,
         "7|Ann|5\n"},
        {u"long id, char(9) name, char(9) email", customer + items, customerJson + ", " + itemsJson, "5|Ann|a@x\n"},
        {u"long id, char(9) sku, char(9) name, long qty, char(9) no", customer + item, customerJson + ", " + itemJson,
         "null|s1|null|2|7\n"},
        {u"long id, char(9) sku, char(9) name, long qty, char(9) no", customer + items, customerJson + ", " + itemsJson,
         "null|s1|null|2|7\nnull|s2|null|null|7\n"},
        {u"char(9) customer_no, char(9) name, char(9) sku",
         "<customer_no>K1</customer_no><items><item><name>Chair</name><sku>s1</sku></item></items>",
         R"("customer_no": "K1", "items": [{"name": "Chair", "sku": "s1"}])", "K1|Chair|s1\n"},
        {u"char(9) order_no, char(9) sku", items, itemsJson, "7|s1\n7|s2\n"},
        {u"char(9) customer, char(9) address", "<customer><email>a@x</email></customer>" + address,
         R"("customer": {"email": "a@x"}, )" + addressJson, "a@x|01067\n"},
        // Of two addresses neither is certain
        {u"char(9) no, char(9) zip", address + other, addressJson + ", " + otherJson, "7|null\n"},
        {u"char(9) no, char(9) other_zip", address + other, addressJson + ", " + otherJson, "7|99999\n"},
    };
    for (const auto& [columns, xml, json, rows] : cases) {
        // The order's own number, 7, stands before the pieces in both formats. In JSON a count
        // lies beside the list as something that is no row.
        EXPECT_EQ(import(tableOf(columns), "t.xml", "<orders><order><no>7</no>" + xml + "</order></orders>"), rows)
            << xml;
        EXPECT_EQ(import(tableOf(columns), "t.json", R"({"count": 1, "orders": [{"no": 7, )" + json + "}]}"), rows)
            << json;
    }
    // The record has a city of its own, x, and two objects with one. The alias billing city names
    // the object as well, so Ulm has to come in and neither x nor Bonn.
    const std::u16string renamed = uR"(release 25; table(column=(type=char(9) name=billing_city dbname="t.city"
                                       dbalias="billing city")))";
    EXPECT_EQ(import(renamed, "t.json", R"([{"city": "x", "billing": {"city": "Ulm"}, "shipping": {"city": "Bonn"}}])"),
              "Ulm\n");
    // In JSON, name and price lie one object deeper than the id, in attributes, and still belong
    // to the article. In the XML below, the sale is the row: it has the price, and the id of the
    // day around it is not its id.
    const std::u16string article = tableOf(u"long id, char(9) name, long price");
    EXPECT_EQ(import(article, "t.json", R"({"data": [{"id": 7, "attributes": {"name": "Chair", "price": 5}}]})"),
              "7|Chair|5\n");
    EXPECT_EQ(import(article, "t.xml", "<w><day><id>7</id><sale><price>5</price><x/></sale></day></w>"),
              "null|null|5\n");
    // What is called like the table is its row, and the addresses of an order do not double it.
    const auto tableCalled = [](const std::u16string& table) {
        // update holds the name of the table, and that is what the calls below vary. The two
        // columns stay the same, so a different row is due to the name alone.
        return u"release 25; table(column=(type=char(9) name=name dbname=\"name\") "
               u"column=(type=char(9) name=zip dbname=\"zip\") update=\"" +
               table + u"\")";
    };
    // Records of four kinds have a name or a zip here: the order, its addresses, its items and its
    // customer. The columns name and zip alone would not tell them apart.
    const char* const orders = R"({"orders": [{"name": "O7", "addresses": [{"zip": "1"}, {"zip": "2"}],
                                               "items": [{"name": "Chair"}], "customer": {"name": "Ann"}}]})";
    // The order is one row although it has two addresses, and its zip stays null because neither
    // address is certain.
    EXPECT_EQ(import(tableCalled(u"orders"), "t.json", orders), "O7|null\n");
    EXPECT_EQ(import(tableCalled(u"customer"), "t.json", orders), "Ann|null\n");
    // The name of the table may also stand in an attribute. The row before it has a name as well,
    // but the element with name='customer' holds what is asked for.
    const char* const dump = "<dump><row><field name='name'>x</field></row><table name='customer'>"
                             "<column name='name'>Ann</column></table></dump>";
    EXPECT_EQ(import(tableCalled(u"customer"), "t.xml", dump), "Ann|null\n");
    // Here the member "name" beside "data" says which table a list belongs to. The list of the
    // orders comes first and has a name too, and is passed over.
    const char* const tables = R"([{"type": "header"}, {"type": "table", "name": "orders", "data": [{"name": "x"}]},
                                   {"type": "table", "name": "customer", "data": [{"name": "Ann", "zip": "1"}]}])";
    EXPECT_EQ(import(tableCalled(u"customer"), "t.json", tables), "Ann|1\n");
    // One item in each order, without a list around it: it is called like the table, and the number like the order.
    const std::u16string itemTable = u"release 25; table(column=(type=char(9) name=order_no dbname=\"order_no\") "
                                     u"column=(type=char(9) name=sku dbname=\"sku\") column=(type=long name=id "
                                     u"dbname=\"id\") update=\"items\")";
    // The number 7 comes from the order around the item, since order_no names the order. Its
    // id='5' is not the id of the item, so the column id stays null.
    EXPECT_EQ(import(itemTable, "t.xml", "<w><order id='5'><orderNo>7</orderNo><item><sku>s1</sku></item></order></w>"),
              "7|s1|null\n");
    // With name as the one column, an item and the customer fit alike. The refusal lists both and
    // writes out a select that would decide between them.
    EXPECT_EQ(
        import(tableOf(u"char(9) name"), "t.json", R"([{"items": [{"name": "x"}], "customer": {"name": "y"}}])"),
        "it has several lists of rows with such names: items, customer. Save one alone, or let a select decide, as "
        "in: select name as \"items name\"");
}

// The rows are the records that have what the table and the select ask for.
TEST_F(NamedImport, WhatIsAskedForDecidesAboutTheRows) {
    // Builds a table from pairs of a column and the alias that the select gives it. With an empty
    // alias no dbalias is written at all, so the column is found by its own name.
    const auto table = [](const char16_t* name,
                          std::initializer_list<std::pair<const char16_t*, const char16_t*>> all) {
        std::u16string text = u"release 25; table(";
        for (const auto& [column, field] : all)
            text += std::u16string(u"column=(type=char(9) name=") + column + u" dbname=\"" + column + u"\"" +
                    (*field == 0 ? u"" : std::u16string(u" dbalias=\"") + field + u"\"") + u") ";
        return text + u"update=\"" + name + u"\")";
    };
    // no, day and vat are on the bill alone and text on the positions alone. sum is on both, so it
    // shows which record became the row: 7 and 2 for the positions, 9 for the bill.
    const char* const bills = R"({"bills": [{"no": "B1", "day": "Mon", "sum": "9", "vat": "2", "positions":
                                                [{"text": "Desk", "sum": "7"}, {"text": "Lamp", "sum": "2"}]}]})";
    EXPECT_EQ(
        import(table(u"positions", {{u"no", u""}, {u"day", u""}, {u"text", u""}, {u"sum", u""}}), "t.json", bills),
        "B1|Mon|Desk|7\nB1|Mon|Lamp|2\n");
    // With vat asked for instead of text, the bill has all four columns and makes one row out of
    // the same file.
    EXPECT_EQ(import(table(u"bills", {{u"no", u""}, {u"day", u""}, {u"sum", u""}, {u"vat", u""}}), "t.json", bills),
              "B1|Mon|9|2\n");
    // An alias of two words leads into an inner list: names given is the member given below names.
    // Both lists have one entry, so the person around them stays the row, and Ann and a@x come in
    // together.
    EXPECT_EQ(import(table(u"people", {{u"given", u"names given"}, {u"mail", u"mails value"}}), "t.json",
                     R"({"all": [{"names": [{"given": "Ann", "by": 1}], "mails": [{"value": "a@x"}]},
                                 {"names": [{"given": "Bob", "by": 1}], "mails": [{"value": "b@x"}]}]})"),
              "Ann|a@x\nBob|b@x\n");
    // Invoice ID means the ID of the element Invoice, R7. The column id stays null instead of
    // taking the ID of a Line, which would turn one invoice into two rows.
    EXPECT_EQ(import(table(u"invoices", {{u"id", u""}, {u"no", u"Invoice ID"}, {u"day", u""}}), "t.xml",
                     "<Invoice><ID>R7</ID><Day>Mon</Day><Line><ID>1</ID></Line><Line><ID>2</ID></Line></Invoice>"),
              "null|R7|Mon\n");
}

// An attribute has a name of its own, and a group may stand for one value.
TEST_F(NamedImport, AnElementIsItsText) {
    // What an element gives depends on what it holds. remark with lang='de' and no text gives null
    // and not de, while price with value='5' beside a currency gives 5. A customer with id 5 and
    // name Ann gives 5 to a column of type long and nothing to one of type char. An attribute can
    // be asked for as well: phone_type and type both get mobile, and phone keeps its number.
    const struct {
        std::u16string columns;
        const char *file, *text, *rows;
    } cases[] = {
        // As we write the groups of a report
        {u"char(9) name, char(9) sku", "t.xml",
         "<g><g_row><name>Ann</name><g_group1><sku>a</sku></g_group1><g_group1><sku>b</sku></g_group1></g_row>"
         "<g_row><name>Bob</name><g_group1/></g_row></g>",
         "Ann|a\nAnn|b\nBob|null\n"},
        {u"char(9) no, char(9) remark", "t.xml", "<w><r><no>1</no><remark lang='de'/></r><r><no>2</no></r></w>",
         "1|null\n2|null\n"},
        {u"char(9) no, decimal(2) discount", "t.xml", "<w><r><no>1</no><discount currency='EUR'/></r></w>", "1|null\n"},
        {u"char(9) no, char(9) phone", "t.xml",
         "<w><r><no>1</no><contact><phone type='mobile'>+49</phone></contact></r></w>", "1|+49\n"},
        {u"char(9) phone, char(9) phone_type", "t.xml", "<w><r><phone type='mobile'>+49</phone></r></w>",
         "+49|mobile\n"},
        {u"char(9) phone, char(9) type", "t.xml", "<w><r><phone type='mobile'>+49</phone></r></w>", "+49|mobile\n"},
        {u"char(9) no, decimal(2) price", "t.xml", "<w><r no='1'><price value='5' currency='EUR'/></r></w>", "1|5\n"},
        {u"char(9) no, decimal(2) total", "t.json", R"([{"no": "1", "total": {"value": "5.00", "currency": "EUR"}}])",
         "1|5\n"},
        {u"char(9) no, long customer", "t.json", R"([{"no": "1", "customer": {"id": 5, "name": "Ann"}}])", "1|5\n"},
        {u"long id, long customer", "t.json", R"([{"id": 1, "customer": {"id": 5, "name": "Ann"}}])", "1|5\n"},
        {u"long id, char(9) name", "t.jsonl", R"({"_id": {"$oid": "5f"}, "id": 1, "name": "Ann"})", "1|Ann\n"},
        {u"char(9) order_id, char(9) sku", "t.json",
         R"({"orders": [{"id": 1, "items": [{"id": 7, "sku": "a"}, {"id": 8, "sku": "b"}]}]})", "1|a\n1|b\n"},
        {u"char(9) order_id, char(9) sku", "t.xml",
         "<ORDER><HEAD><ORDER_ID>1</ORDER_ID></HEAD><LIST><ITEM><SKU>a</SKU></ITEM><ITEM><SKU>b</SKU></ITEM></LIST></"
         "ORDER>",
         "1|a\n1|b\n"},
        {u"char(9) no, char(9) customer", "t.json", R"([{"no": "1", "customer": {"id": 5, "name": "Ann"}}])",
         "1|null\n"},
        {u"char(9) amt, char(20) ustrd", "t.xml",
         "<w><e><Amt>1</Amt><RmtInf><Ustrd>Invoice</Ustrd><Ustrd>of May</Ustrd></RmtInf></e></w>",
         "1|Invoice\nof May\n"},
        // Each payment has one of the two
        {u"char(9) amt, char(9) nm", "t.xml",
         "<w><e><Amt>1</Amt><p><Dbtr><Nm>Ann</Nm></Dbtr></p></e><e><Amt>2</Amt><p><Cdtr><Nm>Bob</Nm></Cdtr></p></e></"
         "w>",
         "1|Ann\n2|Bob\n"},
        {u"char(9) no, char(9) customer_city", "t.json",
         R"([{"no": "1", "customer": {"id": 5, "address": {"city": "Ulm"}}}])", "1|Ulm\n"},
    };
    // Two cases near the end put a value together or pick the one that is there. Two Ustrd beside
    // each other become one text with a line end between them. The name comes from Dbtr in the
    // first payment and from Cdtr in the second, as each payment has one of the two.
    for (const auto& [columns, file, text, rows] : cases)
        EXPECT_EQ(import(tableOf(columns), file, text), rows) << text;
}

// What fills most columns is a row. To be called like the table only decides between those that fit alike.
TEST_F(NamedImport, ANameAloneMakesNoRow) {
    const auto tableCalled = [](const std::u16string& table, std::initializer_list<const char16_t*> columns) {
        std::u16string text = u"release 25; table(";
        // The list holds plain pointers. Copying each into a string is what lets + join it with
        // the literals around it.
        for (const std::u16string column : columns)
            text += u"column=(type=char(10) name=" + column + u" dbname=\"" + column + u"\") ";
        return text + u"update=\"" + table + u"\")";
    };
    // A Bal fills amt alone and an Ntry up to three columns, so the entries are the rows and the
    // balances 9 and 8 stay out. The day lies one element deeper, as Dt in the first entry and as
    // DtTm in the second. The second entry has no Ref and gets null.
    EXPECT_EQ(import(tableCalled(u"bank", {u"amt", u"bookgdt", u"ref"}), "t.xml",
                     "<Stmt><Bal><Amt>9</Amt></Bal><Bal><Amt>8</Amt></Bal><Ntry><Amt>5</Amt><BookgDt><Dt>2026-01-31</"
                     "Dt></BookgDt>"
                     "<Ref>x</Ref></Ntry><Ntry><Amt>6</Amt><BookgDt><DtTm>2026-02-01</DtTm></BookgDt></Ntry></Stmt>"),
              "5|2026-01-31|x\n6|2026-02-01|null\n");
    // The table is called prices and the file has an object price, but of the three columns that
    // object has net alone. The article around it is the row, and net is fetched from inside.
    EXPECT_EQ(import(tableCalled(u"prices", {u"sku", u"name", u"net"}), "t.json",
                     R"([{"sku": "s1", "name": "Chair", "price": {"net": "5", "gross": "6"}}])"),
              "s1|Chair|5\n");
    // The same shape in XML and with German words, preise for the table and preis for the element,
    // so the rule does not hang on English.
    EXPECT_EQ(import(tableCalled(u"preise", {u"nr", u"name", u"netto"}), "t.xml",
                     "<liste><artikel><nr>1</nr><name>Stuhl</name><preis><netto>5</netto></preis></artikel></liste>"),
              "1|Stuhl|5\n");
    // A name can help with a heading, though: in a table called companies, Company name is the
    // column name.
    EXPECT_EQ(import(tableCalled(u"companies", {u"name", u"city"}), "t.csv", "Company name;City\nAnn Ltd;Ulm\n"),
              "Ann Ltd|Ulm\n");
}

// [...] and {"data": [...]} do not call their records anything: the file may.
TEST_F(NamedImport, WhatTheRowsAreIsSaidOrRefused) {
    // id and title fit a product and its variants alike, but sku is on the variants alone. So a
    // product fills two of the columns and a variant all three, while the table is called after
    // the products.
    const std::u16string products = u"release 25; table(column=(type=long name=id dbname=\"id\") column=(type=char(9) "
                                    u"name=title dbname=\"title\") column=(type=char(9) name=sku dbname=\"sku\") "
                                    u"update=\"products\")";
    // The pieces from which the cases build the expected refusals. They differ in what the outer
    // list is called and in the advice, which is either a select or a name for the file.
    const std::string rows = R"([{"id": 1, "title": "Phone", "variants": [{"id": 7, "title": "Red", "sku": "s1"}]}])",
                      refusal = "it has several lists of rows with such names: variants, ",
                      way = ". Save one alone, or ", byName = "name the file after the table",
                      bySelect =
                          "let a select decide, as in: select id, title as \"variants title\", sku from products";
    // The same records are accepted where something says products: the name of the file, also with
    // -2026 behind it, or the member that holds the list. In t.json, bare or under data, they are
    // refused. Files without records differ, too. An empty products beside a title gives no rows
    // and no failure, but beside a status and a message, or with data null, it is a failure.
    const struct {
        std::string file, text, answer;
    } cases[] = {
        {"products-2026.json", rows, "1|Phone|null\n"},
        {"products.json", "{\"data\": " + rows + "}", "1|Phone|null\n"},
        {"t.json", "{\"products\": " + rows + "}", "1|Phone|null\n"},
        {"t.json", rows, refusal + "the outermost" + way + bySelect},
        {"t.json", "{\"data\": " + rows + "}", refusal + "data" + way + bySelect},
        {"t.json", R"([{"id": 1, "title": "Phone", "variants": [{"sku": "s1"}, {"sku": "s2"}]}])",
         refusal + "the outermost" + way + byName}, // it would be there twice, without its id
        // An answer without rows
        {"t.json", R"({"products": [], "title": "Page 1"})", ""},
        {"t.json", R"({"status": "error", "message": "Try again", "products": []})", "it has no rows"},
        {"t.json", R"({"data": null, "title": "Page 1"})", "it has no rows"},
        {"t.xml", "<answer><title>Page 1</title><products/></answer>", "it has no rows"},
        {"t.json", R"([{"id": 1, "title": "Phone", "products": []}])", "1|Phone|null\n"}, // a set without parts
        {"t.json", R"([{"sku": "s1", "title": "Phone", "product": null}])", "null|Phone|s1\n"},
    };
    // The name of the file is part of the case here, so it is printed with the text when a
    // comparison fails.
    for (const auto& [file, text, answer] : cases)
        EXPECT_EQ(import(products, file, text), answer) << file << text;
    // Each address would be a row, without the customer's id and name
    EXPECT_NE(import(tableOf(u"long id, char(9) name, char(9) zip, char(9) city, char(9) street"), "t.json",
                     R"([{"id": 1, "name": "Ann", "addresses": [{"zip": "1", "city": "Ulm", "street": "x"}]}])")
                  .find("several lists of rows with such names: addresses, the outermost"),
              std::string::npos);
}

// On some days there is one, and on others none.
TEST_F(NamedImport, TheEntriesOfABankAreItsRows) {
    // Both kinds of record have an Amt and a date. In an entry the date lies in BookgDt, in a
    // balance in a Dt around another Dt.
    const std::string entry = "<Ntry><Amt>5</Amt><BookgDt><Dt>2026-03-02</Dt></BookgDt></Ntry>",
                      balances = "<Bal><Amt>9</Amt><Dt><Dt>2026-03-01</Dt></Dt></Bal>"
                                 "<Bal><Amt>8</Amt><Dt><Dt>2026-03-02</Dt></Dt></Bal>";
    // Puts the content behind the two balances of statement 7 and closes the statement. It is
    // joined as plain text, so the content can itself close the statement and open another, as one
    // call below does.
    const auto day = [&](const std::string& content) {
        return "<Document><Stmt><Id>7</Id>" + balances + content + "</Stmt></Document>";
    };
    const std::u16string entries = tableOf(u"long Id, decimal(2) Amt, date BookgDt");
    // Two entries are a list and one is not, but both files have to give the same kind of row. Id
    // stays null, because 7 is the number of the statement and not of an entry.
    EXPECT_EQ(import(entries, "t.xml", day(entry + entry)), "null|5|2026-03-02\nnull|5|2026-03-02\n");
    EXPECT_EQ(import(entries, "t.xml", day(entry)), "null|5|2026-03-02\n");
    // The content closes statement 7 and opens statement 8, which the tags from the lambda then
    // close. Each statement has one entry, and both entries become rows.
    EXPECT_EQ(import(entries, "t.xml", day(entry + "</Stmt><Stmt><Id>8</Id>" + entry)),
              "null|5|2026-03-02\nnull|5|2026-03-02\n");
    // The balances have an Amt and could fill that column, but then they would come in as
    // payments. The import has to fail instead.
    EXPECT_EQ(import(entries, "t.xml", day("")), "it has no rows");
    // Asked for Dt and not for BookgDt, the very file that was refused gives its balances as rows.
    EXPECT_EQ(import(tableOf(u"decimal(2) Amt, date Dt"), "t.xml", day("")), "9|2026-03-01\n8|2026-03-02\n");
}

// Whole, or refused with the reason.
TEST_F(NamedImport, AValueGetsTheSameAnswerFromEachFormat) {
    // In force until the test ends, as the object is local to it. Text is thus read with a comma
    // for fractions, while a number in JSON keeps its point by the rules of JSON.
    const ShrSettingsOverride german(u"[intl]\nsDecimal=,\nsThousand=.\niDate=1\nsShortDate=dd.mm.yyyy");
    // The rule is an expression of the report: it turns the entered text into a number, and 0
    // fails it.
    const std::u16string rule = u" validation=\"real(gettext()) > 0\"";
    // A case names either what is stored or the reason of a refusal. 2:20:30 AM PST is eight hours
    // behind UTC and is stored as 10:20:30. A date column keeps the day as it is written: 9:20:30
    // PM PST on 31 January is 1 February in UTC, and 31 January is stored. A time column refuses a
    // date with a time, as the date would be lost. With a list of values the shown name counts:
    // large gives 2, and huge is refused.
    const struct {
        std::u16string column;
        const char *value, *stored, *reason;
    } cases[] = {
        {u"char(4) v", "abcd", "abcd", ""},
        {u"char(4) v", "abcde", "", "it has 5 characters, and the column takes 4"},
        {u"decimal(2) v", "12", "12", ""},
        {u"decimal(0) v", "many", "", "whole numbers are written like "},
        {u"long v", "true", "1", ""},
        {u"date v", "2026-01-31", "2026-01-31", ""},
        {u"date v", "2026-01-31 00:00:00", "2026-01-31", ""},
        {u"date v", "2026-01-31 10:20", "2026-01-31", ""},
        {u"time v", "2026-01-31 10:20", "", "the column keeps no date"},
        {u"datetime v", "2026-01-31 10:20:30+00", "2026-01-31 10:20:30", ""},
        {u"datetime v", "2026-01-31T10:20:30Z", "2026-01-31 10:20:30", ""},
        {u"datetime v", "2026-01-31 10:20:30 UTC", "2026-01-31 10:20:30", ""},
        {u"datetime v", "31 Jan 2026 2:20:30 AM PST", "2026-01-31 10:20:30", ""},
        {u"date v", "31 Jan 2026 9:20:30 PM PST", "2026-01-31", ""},
        {u"long v", "Aus", "0", ""},
        {u"long v values=\"Paid\t1/Open\t0/\"", "ja", "1", ""},
        {u"long v values=\"Paid\t1/Open\t0/\"", "N", "0", ""},
        {u"long v values=\"Yes\t1/No\t0/\"", "x", "1", ""}, // as people tick a list
        {u"long v values=\"Small\t1/Large\t2/\"", "large", "2", ""},
        {u"long v values=\"Small\t1/Large\t2/\"", "huge", "", "it takes Small, Large"},
        {u"long v" + rule, "0", "", "the rule is real(gettext()) > 0"},
        {u"long v" + rule + u" validationmsg=\"'Order one at least'\"", "0", "", "Order one at least"},
    };
    // Moments with a zone are turned into local time, so the expected hours need a known zone.
    // tzset makes the C library read the changed variable. The setting belongs to the process and
    // stays after the test.
    setenv("TZ", "UTC", 1);
    tzset();
    // Each value goes through four formats and has to be stored or refused alike in all of them.
    // What stands before and behind holds the quotes and tags, so a value must not contain a
    // character that one of the formats takes for its own.
    for (const auto& [column, value, stored, reason] : cases)
        for (const auto& [file, before, behind] : {std::tuple{"t.csv", "v\n", "\n"},
                                                   {"t.txt", "v\n", "\n"},
                                                   {"t.json", "[{\"v\": \"", "\"}]"},
                                                   {"t.xml", "<w><r v='", "'/></w>"}}) {
            // before and value are both pointers, which + cannot join, so the first is made a
            // string. A refusal repeats the value in quotes and names the column before it gives
            // the reason, and that whole part is searched.
            const std::string result = import(tableOf(column), file, std::string(before) + value + behind);
            if (*reason == 0)
                EXPECT_EQ(result, std::string(stored) + "\n") << file << value;
            else
                EXPECT_NE(result.find("\"" + std::string(value) + "\" is not valid for v: " + reason), result.npos)
                    << file << " " << result;
        }
    // Begins right behind the quote that opens the value in the message. Four digits behind the
    // point are refused by decimal(2) and not rounded.
    const char* fraction = "1.2345\" is not valid for v: the column keeps 2 digits behind the point";
    EXPECT_NE(import(tableOf(u"decimal(2) v"), "t.json", "[{\"v\": 1.2345}]").find(fraction), std::string::npos);
    // The same value with the comma of the region. The field has quotes because the comma would
    // otherwise end it.
    EXPECT_NE(import(tableOf(u"decimal(2) v"), "t.csv", "v\n\"1,2345\"\n").find("keeps 2 digits"), std::string::npos);
    // Three digits fit decimal(3) exactly. Under these settings a point could stand for thousands,
    // but a number in JSON is not read that way.
    EXPECT_EQ(import(tableOf(u"decimal(3) v"), "t.json", "[{\"v\": 1.234}]"), "1.234\n");
    // As SQLite writes its numbers; one that is exact up to there has more digits than the column.
    EXPECT_EQ(import(tableOf(u"decimal(2) v"), "t.json", "[{\"v\": -0.050000000000000002775}]"), "-0.05\n");
    // Nineteen digits behind the point are one too many even for decimal(18), so the number is
    // refused rather than shortened.
    EXPECT_NE(import(tableOf(u"decimal(18) v"), "t.json", "[{\"v\": 0.1234567890123456789}]").find("keeps 18 digits"),
              std::string::npos);
}

TEST_F(NamedImport, OfARefusedRowNothingStays) {
    // In both files the second record has a usable a, z, and fails at n: two is no number, and [2,
    // 3] are several values.
    for (const auto& [file, text] : {std::pair{"t.csv", "a,n,b\nx,1,y\nz,two,y\n"},
                                     {"t.json", R"([{"a": "x", "n": 1, "b": "y"}, {"a": "z", "n": [2, 3]}])"}}) {
        SavedReport report(tableOf(u"char(9) a, long n, char(9) b"));
        // The answer is a refusal, yet the first record has already become a row. A caller must
        // not take the refusal to mean that the report is unchanged.
        EXPECT_EQ(rfImportByName(report.window, folder.write(file, text).c_str(), 1), RF_IMPORT_REJECTED);
        // The first row is whole, and nothing of the second is there: z must not be left behind in
        // a row that is half filled.
        EXPECT_EQ(report.values(), "x|1|y\n") << text;
    }
}

// The file shows it in other rows, or its signs do.
TEST_F(NamedImport, DatesAndNullsAreReadAsTheWholeFileMeansThem) {
    // Slashes leave the order of day and month open, so another row has to settle it. 03/02/2026
    // is 3 February beside 13/02/2026 and 2 March beside 02/13/2026. With both beside it, or with
    // 12/02/2026, which settles nothing, it is refused. The short date of the region helps where
    // the file does not say, but a 02/13/2026 outweighs the region d/m/yyyy. NaN in the date
    // column is null and beside it in the text column as well, while NA there stays a text.
    const struct {
        const char *country, *text, *rows;
    } cases[] = {
        {"", "d\n2026-02-03\n3 Feb 2026\n03.02.2026\n", "null|2026-02-03\nnull|2026-02-03\nnull|2026-02-03\n"},
        {"", "d\n03/02/2026\n13/02/2026\n", "null|2026-02-03\nnull|2026-02-13\n"},
        {"", "d\n03/02/2026\n02/13/2026\n", "null|2026-03-02\nnull|2026-02-13\n"},
        {"", "d\n03/02/2026\n12/02/2026\n", "it may be 2026-02-03 or 2026-03-02"},
        {"", "d\n13/02/2026\n02/13/2026\n03/02/2026\n", "it may be 2026-02-03 or 2026-03-02"},
        {"", "d\n05-Apr-26\n30.01.26\n0000-00-00\n", "null|2026-04-05\nnull|2026-01-30\nnull|null\n"},
        {"[intl]\nsShortDate=m/d/yyyy", "d\n03/02/2026\n03.02.2026\n", "null|2026-03-02\nnull|2026-02-03\n"},
        {"[intl]\nsShortDate=d/m/yyyy", "d\n03/02/45\n", "null|2045-02-03\n"},
        {"[intl]\nsShortDate=d/m/yyyy", "d\n03/02/2026\n02/13/2026\n", "null|2026-03-02\nnull|2026-02-13\n"},
        {"", "t,d\nNaN,2026-01-31\nx,NaN\n", "null|2026-01-31\nx|null\n"},
        {"", "t,d\nNA,2026-01-31\n", "NA|2026-01-31\n"},
        {"", "d\nNov 2025\n2025-12\n01/2026\n", "null|2025-11-01\nnull|2025-12-01\nnull|2026-01-01\n"},
    };
    for (const auto& [country, text, rows] : cases) {
        // Local to one turn of the loop, so the settings of one case do not reach into the next.
        const ShrSettingsOverride user(ShrFromUtf8(country));
        const std::string result = import(tableOf(u"char(30) t, date d"), "t.csv", text);
        // An i stands for a refusal that begins with "it may be", and a part of the message is
        // enough. The expected rows begin with null or NA, so the letter tells the two apart; rows
        // that begin with an i would be taken for a refusal here.
        if (*rows == 'i')
            EXPECT_NE(result.find(rows), result.npos) << text << result;
        else
            EXPECT_EQ(result, rows) << text;
    }
    // Spreadsheets show January 2026 as "Jan-26"
    for (const auto& [text, isAsked] : {std::pair{"d\nJan-26\nFeb-26\n", true},
                                        {"d\nJan 26\nFeb 5\n", false},
                                        {"d\n11/25\n12/25\n", true},
                                        {"d\n11/25\n12/05\n", false}}) {
        // The two rows come in either way, and what differs is the question. Jan-26 with Feb-26,
        // or 11/25 with 12/25, may be days or months with their year. With Feb 5 or 12/05 in the
        // column no question is raised.
        SavedReport report(tableOf(u"date d"));
        EXPECT_EQ(rfImportByName(report.window, folder.write("t.csv", text).c_str(), 1), 2);
        EXPECT_EQ(report.describe(u"rowframe.import.doubts").find("a month with its year") != std::string::npos,
                  isAsked);
    }
}

// The field beside an amount says whether the bank took it.
TEST_F(NamedImport, DebitIsBelowZero) {
    // D puts a minus before 85.20 and turns a -3.50 beside it into 3.5. Where each amount with D
    // has its minus already, as -85.20 and -3.50, the signs stay. The heading counts as well:
    // under D/C, Soll/Haben or Strona the words tell the side, while under class or Title they are
    // plain text. So are they if the other row has a mark that is no side, as A beside D. A side
    // said twice, 7.00 DR with D, gives one minus.
    const struct {
        const char *file, *text, *rows;
    } cases[] = {
        {"t.csv", "a;D/C;b\n85.20;D;x\n2100.00;C;y\n-3.50;D;z\n500.-;D;u\n", "-85.2|x\n2100|y\n3.5|z\n-500|u\n"},
        {"t.csv", "a;D/C;b\n-85.20;D;x\n2100.00;C;y\n-3.50;D;z\n", "-85.2|x\n2100|y\n-3.5|z\n"},
        {"t.csv", "a;D/C;b\n-5;D;x\n1;C;y\n2;C;z\n", "-5|x\n1|y\n2|z\n"},
        {"t.csv", "a;D/C;S/H;b\n5;D;;x\n1;C;;y\n2;;S;z\n", "-5|x\n1|y\n-2|z\n"}, // each row has one of them
        {"t.csv", "a;Soll/Haben;b\n85,20;S;x\n1,00;H;y\n", "-85.2|x\n1|y\n"},
        {"t.csv", "a;D/C;b\n7.00 DR;D;x\n8.00 CR;C;y\n", "-7|x\n8|y\n"}, // said twice
        {"t.csv", "a;b\n85.20 DB;x\n1.00 CR;y\n", "-85.2|x\n1|y\n"},
        {"t.csv", "a;Af Bij;b\n85.20;Af;x\n1.00;Bij;y\n", "-85.2|x\n1|y\n"},
        {"t.csv", "a;class;b\n85.20;D;x\n2100.00;C;y\n", "85.2|x\n2100|y\n"},
        {"t.csv", "a;D/C;b\n85.20;D;x\n2100.00;A;y\n", "85.2|x\n2100|y\n"},
        {"t.csv", "a;Strona;b\n85.20;Wn;x\n1.00;Ma;y\n", "-85.2|x\n1|y\n"},
        {"t.csv", "a;Tipe;b\n85.20;DB;x\n1.00;CR;y\n", "-85.2|x\n1|y\n"},
        {"t.csv", "a;T\u00FCr;b\n85.20;Bor\u00E7;x\n1.00;ALACAK;y\n", "-85.2|x\n1|y\n"},
        {"t.csv", "a;\u03A7/\u03A0;b\n85.20;\u03A7;x\n1.00;\u03A0;y\n", "-85.2|x\n1|y\n"},
        {"t.csv",
         "a;\u03A4\u03CD\u03C0\u03BF\u03C2;b\n85.20;\u03A7\u03C1\u03AD\u03C9\u03C3\u03B7;x\n"
         "1.00;\u03A0\u0399\u03A3\u03A4\u03A9\u03A3\u0397;y\n",
         "-85.2|x\n1|y\n"},
        {"t.csv", "a;Type;b\n85.20;\u05D7\u05D5\u05D1\u05D4;x\n1.00;\u05D6\u05DB\u05D5\u05EA;y\n", "-85.2|x\n1|y\n"},
        // Marks that are none, and some that may be
        {"t.csv", "a;Country/Region;b\n85.20;D;x\n", "85.2|x\n"},
        {"t.csv", "a;Title;b\n85.20;Dr;x\n", "85.2|x\n"},
        {"t.csv", "a;Title;b\n85.20;Dr.;x\n", "85.2|x\n"},
        {"t.csv", "a;;b\n85.20;S;x\n", "85.2|x\n"},
        {"t.csv", "a;Type;b\n85.20;Dr;x\n1;Cr;y\n2;RC;z\n", "-85.2|x\n1|y\n-2|z\n"},
        // The payments of a collective entry have its side
        {"t.xml",
         "<w><e><a>9</a><i>DBIT</i><d><p><a>4</a><b>x</b></p><p><a>5</a><b>y</b></p></d></e>"
         "<e><a>1</a><i>CRDT</i><d><p><a>1</a><b>z</b></p></d></e></w>",
         "-4|x\n-5|y\n1|z\n"},
        {"t.csv", "a;Dr/Cr;b\n9;;opening\n85.20;Dr;x\n", "9|opening\n-85.2|x\n"},
        // One without an amount of its own, or without payments, has that of the entry
        {"t.xml",
         "<w><e><a>9</a><i>DBIT</i><d><p><a>4</a><b>x</b></p><p><a>5</a><b>y</b></p></d></e>"
         "<e><a>1</a><i>DBIT</i><d><p><b>z</b></p></d></e><e><a>2</a><i>CRDT</i></e></w>",
         "-4|x\n-5|y\n-1|z\n2|null\n"},
        {"t.json",
         R"([{"a": 9, "i": "DBIT", "d": {"p": [{"a": 4, "b": "x"}, {"a": 5, "b": "y"}]}},
             {"a": 1, "i": "DBIT", "d": {"p": [{"b": "z"}]}}, {"a": 2, "i": "CRDT"}])",
         "-4|x\n-5|y\n-1|z\n2|null\n"},
        {"t.xml", "<w><e><a>9</a><i>DBIT</i><p><b>x</b></p><p><b>y</b></p></e></w>",
         "row 1 has no a of its own, only one that it shares with others"},
        {"t.json", R"([{"a": 9, "i": "DBIT", "p": [{"b": "x"}, {"b": "y"}]}])",
         "row 1 has no a of its own, only one that it shares with others"},
        // In two currencies, which are mostly one
        {"t.xml",
         "<w><e><b>x</b><d><i><a>5</a></i><t><a>5</a></t></d></e><e><d><i><a>6</a></i><t><a>6</a></t></d></e></w>",
         "5|x\n6|null\n"},
        {"t.xml",
         "<w><e><b>x</b><d><i><a>5</a></i><t><a>5</a></t></d></e><e><d><i><a>6</a></i><t><a>7</a></t></d></e></w>",
         "row 2 has several values for a: t a, i a. A select decides, as in: select a as \"i a\""},
        {"t.json", R"([{"a": 9, "creditDebit": "Debit"}, {"a": 1, "creditDebit": "Credit"}])", "-9|null\n1|null\n"},
        {"t.xml", "<w><r><a>85.20</a><i>DBIT</i></r><r><a>1</a><i>CRDT</i></r></w>", "-85.2|null\n1|null\n"},
        {"t.json", R"([{"a": 85.20, "i": "DBIT"}, {"a": "1", "i": "CRDT"}])", "-85.2|null\n1|null\n"},
    };
    // An entry of 9 marked DBIT with payments of 4 and 5 gives a row for each payment, with the
    // side of the entry: -4 and -5. A single payment without an amount takes that of its entry,
    // and an entry without payments is a row itself. Two payments without amounts are refused,
    // since the 9 is for both together and would be counted twice.
    for (const auto& [file, text, rows] : cases)
        EXPECT_EQ(import(tableOf(u"decimal(2) a, char(9) b"), file, text), rows) << text;
}

// Columns day, item, qty and amount. Some have another name in the select.
std::u16string bookOf(const std::map<std::u16string, std::u16string>& names,
                      const std::u16string& amount = u"decimal(2)") {
    // names leads from a column's own name to the alias that the select gives it. A column that is
    // not in names gets no dbalias and is found by its own name.
    std::u16string columns;
    // The pairs hold pointers. The one from amount.c_str() stays valid because amount lives until
    // the function returns.
    for (const auto& [name, type] :
         {std::pair(u"day", u"date"), {u"item", u"char(20)"}, {u"qty", u"long"}, {u"amount", amount.c_str()}}) {
        const auto alias = names.find(name);
        columns += std::u16string(u"column=(type=") + type + u" name=" + name + u" dbname=\"" + name + u"\"" +
                   (alias == names.end() ? u"" : u" dbalias=\"" + alias->second + u"\"") + u") ";
    }
    // The table is called t, which is why the selects suggested in the messages end in "from t".
    return u"release 25; table(" + columns + u"update=\"t\")";
}

// The first answer that is printed, but for "+", works, for the files of other days as well.
TEST_F(NamedImport, WhatNumbersShowTogetherIsAskedAbout) {
    const struct {
        // doubt is a part of the question that the first import raises, and rows is what the
        // second import gives once the suggested alias is in use.
        const char *text, *doubt, *rows;
        const char16_t* amount = u"decimal(2)";
    } cases[] = {
        {"item;qty;amount\nTea;1;10.43\nCup;2;24.12\nRazem;;34.55\n", "Line 4, \"Razem\", adds up lines 2 to 3",
         "null|Tea|1|10.43\nnull|Cup|2|24.12\n"},
        {"day;item;amount\n2026-01-01;Tea;2\n2026-01-01;Cup;3\n;Suma;5\n2026-01-08;Pot;7\n;Suma;7\n",
         "Line 4, \"Suma\", adds up lines 2 to 3",
         "2026-01-01|Tea|null|2\n2026-01-01|Cup|null|3\n2026-01-08|Pot|null|7\n"},
        {"day;item;amount\n2026-01-01;Anfangssaldo;900\n2026-01-02;Rent;-500\n2026-01-31;Endsaldo;400\n",
         "\"Endsaldo\", adds up lines 2 to 3", "2026-01-02|Rent|null|-500\n"},
        {"day;item;amount;Kind\n2026-01-01;Rent;500,-;OUT\n2026-01-02;Wage;900;IN\n", "Kind may tell what went out",
         "2026-01-01|Rent|null|-500\n2026-01-02|Wage|null|900\n"},
        {"day;item;amount;Art\n2026-01-01;Rent;500;Ausgaben\n2026-01-02;Tea;3;Ausgaben\n2026-01-03;Tea;-1;Ausgaben\n",
         "Art may tell what went out", "2026-01-01|Rent|null|-500\n2026-01-02|Tea|null|-3\n2026-01-03|Tea|null|1\n"},
        {"day;item;Paid out;Paid in\n2026-01-01;Rent;500;\n2026-01-02;Wage;;900\n", "Where Paid out went out",
         "2026-01-01|Rent|null|-500\n2026-01-02|Wage|null|900\n"},
        {"day;item;amount;Left;Art\n2026-01-01;Wage;900;950;Pr.\n2026-01-02;Rent;500;450;Ro.\n2026-01-03;Tea;5;455;Pr."
         "\n",
         "Line 3, \"Rent\", has an amount whose sign does not go with \"Left\"",
         "2026-01-01|Wage|null|900\n2026-01-02|Rent|null|-500\n2026-01-03|Tea|null|5\n"},
        // In any language that the user's region does not speak
        {"day;item;amount;Laji\n2026-01-01;Rent;500,00;OTTO\n2026-01-02;Wage;900,00;PANO\n2026-01-03;Tea;5,00;OTTO\n",
         "Laji may tell what went out",
         "2026-01-01|Rent|null|-500\n2026-01-02|Wage|null|900\n2026-01-03|Tea|null|-5\n"},
        // Tomorrow a record may have no day, and somebody may be called like the total
        {"day;item;amount\n2026-01-01;Tea;10.43\n2026-01-02;Cup;24.12\n;;34.55\n", "leave out each without item",
         "2026-01-01|Tea|null|10.43\n2026-01-02|Cup|null|24.12\n"},
        {"item;day;amount\nAnn;2026-01-01;10.43\nBob;2026-01-02;24.12\nAnn;;34.55\n", "leave out each without day",
         "2026-01-01|Ann|null|10.43\n2026-01-02|Bob|null|24.12\n"},
        // A pot may have no price tomorrow
        {"day;item;qty;amount\n;Bakery;;\n2026-01-01;Tea;1;2.10\n2026-01-02;Pot;1;3\n",
         "Line 2, \"Bakery\", has no day", "2026-01-01|Tea|1|2.1\n2026-01-02|Pot|1|3\n"},
        {"item;qty;amount\nBakery;;\nB1;1;2.10\nB2;1;3\nDrinks;;\nD1;1;2\n", "Line 2, \"Bakery\", has no amount",
         "null|B1|1|2.1\nnull|B2|1|3\nnull|D1|1|2\n"},
        {"day;item;amount;Name\n2026-01-01;Hasiera;900.10;\n2026-01-02;Rent;-500.05;Ann\n2026-01-02;Wage;20;Bob\n"
         "2026-01-31;Guztira;-480.05;\n2026-01-31;Amaiera;420.05;\n",
         "Line 6, \"Amaiera\", adds up lines 2 to 4", "2026-01-02|Rent|null|-500.05\n2026-01-02|Wage|null|20\n"},
        // A total that includes the tax, or stands above its rows, and one for each way
        {"item;qty;amount\nTea;1;10.43\nCup;2;24.12\n\u00C1n VSK;;29.03\nVSK;;5.52\nSamtals;;34.55\n",
         "Line 6, \"Samtals\", adds up lines 2 to 3", "null|Tea|1|10.43\nnull|Cup|2|24.12\n"},
        {"item;qty;amount\nSamtals;;34.55\nTea;1;10.43\nCup;2;24.12\n", "Line 2, \"Samtals\", adds up lines 3 to 4",
         "null|Tea|1|10.43\nnull|Cup|2|24.12\n"},
        {"day;item;amount\n2026-01-01;Ann;100.10\n2026-01-02;Shop;-20.57\n2026-01-02;Gas;-30.33\n"
         "2026-01-03;Bob;50.05\n;\u00DAt;-50.90\n;Inn;150.15\n",
         "Line 6, \"\u00DAt\", adds up lines 2 to 5",
         "2026-01-01|Ann|null|100.1\n2026-01-02|Shop|null|-20.57\n2026-01-02|Gas|null|-30.33\n"
         "2026-01-03|Bob|null|50.05\n"},
        // The answer leaves out no record: a refund is none of an account, and who has not paid yet is no part of a sum
        {"item;amount\nTea;10.43\nCup;24.12\nBack;-10.43\nPan;31.07\nSamtals;55.19\n",
         "Line 6, \"Samtals\", adds up lines 2 to 5",
         "null|Tea|null|10.43\nnull|Cup|null|24.12\nnull|Back|null|-10.43\nnull|Pan|null|31.07\n"},
        // Group after group, by small numbers, below headings
        {"item;qty;amount\nPsomi;;\nOliki;42;75.60\nLefko;18;39.60\nSynolo;60;115.20\nGlyka;;\nPita;3;45\nKeik;2;24\n"
         "Synolo;5;69\nGeniko;65;184.20\n",
         "Line 5, \"Synolo\", adds up lines 3 to 4",
         "null|Oliki|42|75.6\nnull|Lefko|18|39.6\nnull|Pita|3|45\nnull|Keik|2|24\n"},
        // The name tells, though tips are counted
        {"day;item;amount\n2026-01-01;Tea;4.40\n2026-01-01;Cup;3.50\n;Summe;11\n", "Line 4, \"Summe\", has no day",
         "2026-01-01|Tea|null|4.4\n2026-01-01|Cup|null|3.5\n"},
        // The day is written once, or stands above its records
        {"day;item;amount\n2026-01-01;Tea;2.50\n;Cup;6.80\n2026-01-02;Pan;2.50\n;Pot;1.50\n",
         "Line 3, \"Cup\", has no day",
         "2026-01-01|Tea|null|2.5\n2026-01-01|Cup|null|6.8\n2026-01-02|Pan|null|2.5\n2026-01-02|Pot|null|1.5\n"},
        {"day;item;amount\n2026-01-01;;\n;Tea;5.10\n;Cup;7.25\n2026-01-02;;\n;Pan;8.40\n",
         "Line 3, \"Tea\", has no day", "2026-01-01|Tea|null|5.1\n2026-01-01|Cup|null|7.25\n2026-01-02|Pan|null|8.4\n"},
        {"day;item;amount;Saldo\n2026-01-01;Hasiera;767;767\n2026-01-01;Fee;-1;766\n2026-01-02;Ann;44;810\n",
         "Line 2, \"Hasiera\", may be a balance", "2026-01-01|Fee|null|-1\n2026-01-02|Ann|null|44\n"},
        {"day;item;amount\n2026-01-01;Itxita;\n", "Line 2, \"Itxita\",", ""},
        // Shipping may be a row
        {"item;qty;amount\nTea;1;3\nCup;2;4.50\nSubtotal;;7.50\nShipping;;4.90\nTotal;;12.40\n",
         "Where \"Shipping\" is a row", "null|Tea|1|3\nnull|Cup|2|4.5\nnull|Shipping|null|4.9\n"},
        // It does not count what stands above it
        {"item;amount;day\nAnn;10.43;2026-01-01\nBob;24.12;2026-01-01\nNetto;28.79;\nMoms;5.76;\nSamtals;34.55;\n",
         "Line 6, \"Samtals\", adds up lines 2 to 3", "2026-01-01|Ann|null|10.43\n2026-01-01|Bob|null|24.12\n"},
        {"item;amount;day\nTea;10.43;2026-01-01\nCup;24.12;2026-01-01\nAzpi;34.55;\nPan;5.07;\nPot;6.01;\nAzpi;11.08;"
         "\n",
         "Line 4, \"Azpi\", adds up lines 2 to 3",
         "2026-01-01|Tea|null|10.43\n2026-01-01|Cup|null|24.12\nnull|Pan|null|5.07\nnull|Pot|null|6.01\n"},
        // Each person has a sum, also of one day alone
        {"item;day;qty;amount\nLi;2026-01-01;7;97.50\nLi denera;;;97.50\nAnn;2026-01-01;6;58.50\nAnn;2026-01-02;4;36\n"
         "Ann denera;;;94.50\nGuztira;;;192\n",
         "Line 6, \"Ann denera\", adds up lines 4 to 5",
         "2026-01-01|Li|7|97.5\n2026-01-01|Ann|6|58.5\n2026-01-02|Ann|4|36\n"},
        {"day;item;qty;amount\n2026-01-01;Tea;2;4.40\n;Be PVM;;3.64\n;PVM;;0.76\n;Total;;4.40\n",
         "Line 5, \"Total\", has the number of line 2", "2026-01-01|Tea|2|4.4\n"},
        // Tomorrow it has another name
        {"item;amount\nTea;10.43\nCup;24.12\nSamtals 1.1.;34.55\n", "each \"Samtals ...\"",
         "null|Tea|null|10.43\nnull|Cup|null|24.12\n"},
        {"day;item;amount\n;Tea;3.50\n;Cup;9.25\n;Pan;4.13\n2026-01-01;Samtals;16.88\n",
         "Line 5, \"Samtals\", adds up lines 2 to 4", "null|Tea|null|3.5\nnull|Cup|null|9.25\nnull|Pan|null|4.13\n"},
        // What begins unlike the records, and lacks more than that, or adds them up: also below one record, or none
        {"day;item;qty;amount\n;\u00DAt;;0\n;Samtals;;0\n", "Line 2, \"\u00DAt\", has no qty", ""},
        {"day;item;amount\n2026-01-01;Tea;-4.40\n2026-01-01;Cup;24.12\n;Eftir;900.10\n",
         "Line 4, \"Eftir\", has no day", "2026-01-01|Tea|null|-4.4\n2026-01-01|Cup|null|24.12\n"},
        {"item;day;qty;amount\nB1;2026-01-01;1;2.10\nB2;2026-01-01;2;\nBrau\u00F0;;;\nB3;2026-01-01;1;3\n",
         "Line 4, \"Brau\u00F0\", has no qty", "2026-01-01|B1|1|2.1\n2026-01-01|B2|2|null\n2026-01-01|B3|1|3\n"},
        // A balance tells what went out also where all did, or where the first payment alone did
        {"day;item;amount;D/P\n2026-01-01;Gos;20.50;Duguje\n2026-01-02;Laun;9.50;Potra\u017Euje\n",
         "Where Duguje went out", "2026-01-01|Gos|null|-20.5\n2026-01-02|Laun|null|9.5\n"},
        {"day;item;amount;Tegund;Sta\u00F0a\n2026-01-01;Gos;4.50;\u00DAttekt;95.50\n2026-01-02;Te;5;\u00DAttekt;90."
         "50\n",
         "Tegund may tell what went out", "2026-01-01|Gos|null|-4.5\n2026-01-02|Te|null|-5\n"},
        // Whole numbers are amounts where they add up, or a balance follows them
        {"day;item;qty;amount\n2026-01-01;Skyr;1;1290\n2026-01-01;Gos;2;840\n2026-01-02;Kaffi;4;2500\n;Samtals;7;4630"
         "\n",
         "Line 5, \"Samtals\", adds up lines 2 to 4",
         "2026-01-01|Skyr|1|1290\n2026-01-01|Gos|2|840\n2026-01-02|Kaffi|4|2500\n", u"long"},
        {"day;item;qty;\u00DAt;Inn;Sta\u00F0a\n2026-01-01;Laun;1;;350000;1350000\n"
         "2026-01-01;Gos;1;450;;1349550\n"
         "2026-01-02;Leiga;1;180000;;1169550\n",
         "amount stays empty, and the amounts may be in \u00DAt and Inn",
         "2026-01-01|Laun|1|350000\n2026-01-01|Gos|1|-450\n2026-01-02|Leiga|1|-180000\n", u"long"},
        {"day;item;amount;Sta\u00F0a;Tegund\n2026-01-01;Laun;350000;1350000;Inn\n2026-01-02;Leiga;180000;1170000;"
         "\u00DAt\n"
         "2026-01-03;Laun;450;1170450;Inn\n",
         "Line 3, \"Leiga\", has an amount whose sign does not go with",
         "2026-01-01|Laun|null|350000\n2026-01-02|Leiga|null|-180000\n2026-01-03|Laun|null|450\n", u"long"},
    };
    // Imports the same file twice: first without an alias, to read the question, then with the
    // answer that the question itself suggests. The second import has to give the expected rows
    // and leave no question open, so a suggestion that does not work or leads to another question
    // fails the case.
    for (const auto& [text, doubt, rows, amount] : cases) {
        std::map<std::u16string, std::u16string> names;
        const std::u16string path = folder.write("t.csv", text);
        SavedReport asked(bookOf(names, amount));
        rfImportByName(asked.window, path.c_str(), 1);
        std::string doubts = asked.describe(u"rowframe.import.doubts");
        EXPECT_NE(doubts.find(doubt), doubts.npos) << text << doubts;
        std::smatch answer;
        // Looks for a column, the word "as" and an alias in quotes whose last character is not a
        // plus. An answer like "item +" is thereby passed over, while "day +..." ends in a dot and
        // is accepted. answer points into doubts, so that string must stay as it is while answer
        // is in use.
        ASSERT_TRUE(std::regex_search(doubts, answer, std::regex("(\\w+) as \"([^\"]*[^+\"])\""))) << doubts;
        // Group 1 is the column and group 2 its alias, so day as "day +..." is kept under day and
        // becomes its dbalias in the next report.
        names[ShrFromUtf8(answer[1].str())] = ShrFromUtf8(answer[2].str());
        SavedReport answered(bookOf(names, amount));
        rfImportByName(answered.window, path.c_str(), 1);
        EXPECT_EQ(answered.values(), rows) << answer[2];
        EXPECT_EQ(answered.describe(u"rowframe.import.doubts"), "") << answer[2];
    }
    // A name is written once with the day beside it.
    EXPECT_EQ(import(bookOf({{u"day", u"day +..."}, {u"item", u"item +..."}}), "t.csv",
                     "item;day;qty;amount\nKarim;2026-01-01;1;4\n;;2;5\nJulie;2026-01-02;1;8\n"),
              "2026-01-01|Karim|1|4\n2026-01-01|Karim|2|5\n2026-01-02|Julie|1|8\n");
    // The third amount is the sum of the others in both turns, 1.17 + 2.25 = 3.42. The word Total
    // makes the difference: a sum alone may be chance.
    for (const auto& [item, isAsked] : {std::pair("Total", true), {"Large", false}}) { // programs write no other sums
        SavedReport report(bookOf({}));
        const std::string text = R"([{"item":"Small","amount":1.17},{"item":"Medium","amount":2.25},{"item":")" +
                                 std::string(item) + R"(","amount":3.42}])";
        rfImportByName(report.window, folder.write("t.json", text).c_str(), 1);
        EXPECT_EQ(!report.describe(u"rowframe.import.doubts").empty(), isAsked) << item;
    }
    // The day is the name of the list here and no value in the record. The column day stays null,
    // and the question has to point to what the list is called.
    SavedReport days(bookOf({}));
    rfImportByName(days.window,
                   folder.write("t.json", R"({"2026-01-05": [{"item": "Tea", "amount": 5, "qty": 1}]})").c_str(), 1);
    EXPECT_NE(
        days.describe(u"rowframe.import.doubts").find("day stays empty, and may be what the file calls its lists"),
        std::string::npos);
    // An empty line stands within both texts. Name,City with a record below it may be the headings
    // of a second table, while Cup,B2 as the last line passes for one more record.
    for (const auto& [text, isAsked] :
         {std::pair("a,b\nTea,green\n\nName,City\nAnn,Ulm\n", true), {"a,b\nTea,green\n\nCup,B2\n", false}}) {
        SavedReport stacked(tableOf(u"char(9) a, char(9) b"));
        rfImportByName(stacked.window, folder.write("t.csv", text).c_str(), 1);
        EXPECT_EQ(stacked.describe(u"rowframe.import.doubts").find("may begin another table") != std::string::npos,
                  isAsked);
    }
    // For these texts some question has to be raised, whatever its words. Among them are a sum in
    // a line without a name, 10.05 + 20.10 = 30.15; a total of 151 where the rounded amounts make
    // 150.8; and an opening balance of 900, from which -500 and -5 lead to 395.
    for (const char* const text :
         {"item;amount\na;10.05\nb;20.10\n;30.15\n", "day;item;qty;amount\n2026-01-01;Tea;2;4.40\n;Samtals;;4.40\n",
          "item;amount\na;1\nb;2\n\u0418\u0442\u043E\u0433\u043E;3\n",
          "day;item;amount;Kind\n2026-01-01;Rent;500;OUT\n", "day;item;amount;Deebet/Kreedit\n2026-01-01;Rent;500;D\n",
          "day;item;amount;Left\n2026-01-01;Hasiera;900;900\n2026-01-02;Rent;-500;400\n2026-01-03;Tea;-5;395\n",
          "day;item;amount;Deebet/Kreedit\n2026-01-01;Rent;500;D\n2026-01-02;Wage;900;K\n",
          "day;item;amount\n2026-01-01;Card payment;-5\n;Bakery Smith;\n2026-01-02;Rent;-500\n",
          "day;item;amount\n2026-01-31;Amaiera;400.05\n2026-01-02;Rent;-500.05\n2026-01-01;Hasiera;900.10\n",
          "item;qty;amount\nTea;1;10.43\nCup;2;24.12\nTotal;5;34.55\n",
          "item;amount;Kind\nRent;500.00;Debit\nWage;900.00;\n",
          // Rounded amounts, and what an account began with
          "item;amount\nTea;100.4\nCup;50.4\nTotal;151\n", "item;Net;Gross\nTea;10.50;12.60\n",
          "day;item;amount\n;Hasiera;1250\n2026-01-02;Rent;-500.05\n2026-01-03;Tea;-5\n",
          "day;item;amount;qty\n2026-01-01;Brought forward;900;900\n2026-01-02;Rent;-500;400\n2026-01-03;Tea;-5;395\n",
          "day;item;Tulot;Menot\n2026-01-01;Tea;1 050,50 \u20AC;\n2026-01-02;Cup;;7,10 \u20AC\n;Yht.;1 "
          "050,50;7,10\n"}) {
        SavedReport report(bookOf({}));
        rfImportByName(report.window, folder.write("t.csv", text).c_str(), 1);
        EXPECT_NE(report.describe(u"rowframe.import.doubts"), "") << text;
    }
    // Imports with an alias for one column, as a select would give it. In the aliases below, -Word
    // behind item leaves out the lines with that item, +... fills an empty field from the line
    // above, a lone - leaves out lines without a value, and In -Out takes one amount from two
    // columns.
    const auto importAs = [&](const char16_t* column, const char16_t* name, const char* text) {
        return import(bookOf({{column, name}}), "t.csv", text);
    };
    // Leaving out a line that is not in the file is no mistake, so the same select serves a day
    // without a total.
    EXPECT_EQ(importAs(u"item", u"item -Razem", "item;amount\nTea;2\n"), "null|Tea|null|2\n");
    // Ann is carried on to the line below. Total is left out and ends that: the 7 behind it gets
    // neither Ann nor Total, but null.
    EXPECT_EQ(importAs(u"item", u"item -Total +...", "item;amount\nAnn;5\n;6\nTotal;11\n;7\n"),
              "null|Ann|null|5\nnull|Ann|null|6\nnull|null|null|7\n");
    // Cakes has no amount and is left out, so a heading within the list does not become a row.
    EXPECT_EQ(importAs(u"amount", u"amount -", "item;amount\nCakes;\nTea;2\n"), "null|Tea|null|2\n");
    // With two columns for one amount, a line goes only if both are empty. Tea has 2 in Out, which
    // comes in as -2.
    EXPECT_EQ(importAs(u"amount", u"In -Out -", "item;In;Out\nCakes;;\nTea;;2\n"), "null|Tea|null|-2\n");
    // Fee is neither OUT nor IN, and a guess could give the amount a wrong sign. The refusal
    // writes out the whole select with -Kind=Fee added to it.
    EXPECT_EQ(importAs(u"amount", u"amount -Kind=OUT +Kind=IN", "amount;Kind\n2;OUT\n3;Fee\n"),
              "line 3 has \"Fee\" in Kind, and the select does not say whether that went out. If it did: select day, "
              "item, qty, amount as \"amount -Kind=OUT +Kind=IN -Kind=Fee\" from t");
    // Both columns are filled, and the import does not form a difference from them. It gives both
    // numbers and refuses.
    EXPECT_EQ(importAs(u"amount", u"In -Out", "In;Out\n2;3\n"), "line 2 has two amounts: 2 and 3");
    EXPECT_EQ(importAs(u"amount", u"In -Out", "In;Out\n;-3\n;-4\n5;0.00\n"),
              "null|null|null|-3\nnull|null|null|-4\nnull|null|null|5\n");
    // Beside the plain 3 and 5 the minus of the third amount has a meaning: it turns the
    // direction, and -3 in Out comes in as 3.
    EXPECT_EQ(importAs(u"amount", u"In -Out", "In;Out\n;3\n;5\n;-3\n"),
              "null|null|null|-3\nnull|null|null|-5\nnull|null|null|3\n");
    // The other way round, two of the three have a minus, which is then how the column writes what
    // went out. The plain 3 comes in as -3 like the first.
    EXPECT_EQ(importAs(u"amount", u"In -Out", "In;Out\n;-3\n;-5\n;3\n"),
              "null|null|null|-3\nnull|null|null|-5\nnull|null|null|-3\n");
    // This and the next repeat both cases with a mark in Kind in place of two columns. Either way
    // of writing has to lead to the same signs.
    EXPECT_EQ(importAs(u"amount", u"amount -Kind=OUT +Kind=IN", "amount;Kind\n3;OUT\n5;OUT\n-3;OUT\n"),
              "null|null|null|-3\nnull|null|null|-5\nnull|null|null|3\n");
    EXPECT_EQ(importAs(u"amount", u"amount -Kind=OUT +Kind=IN", "amount;Kind\n-3;OUT\n-5;OUT\n3;OUT\n"),
              "null|null|null|-3\nnull|null|null|-5\nnull|null|null|-3\n");
    // 3 with IN and -3 with OUT have their signs already, and the marks change neither of them.
    EXPECT_EQ(importAs(u"amount", u"amount -Kind=OUT +Kind=IN", "amount;Kind\n3;IN\n-3;OUT\n"),
              "null|null|null|3\nnull|null|null|-3\n");
    // The select says what went out and nothing of the rest, so a line with an empty Kind keeps
    // its amount as it is.
    EXPECT_EQ(importAs(u"amount", u"amount -Kind=OUT", "amount;Kind\n2;\n"), "null|null|null|2\n");
    // With a mark for each side an empty Kind fits neither, and the line is refused instead of
    // counted as income.
    EXPECT_EQ(importAs(u"amount", u"amount -Kind=OUT +Kind=IN", "amount;Kind\n2;\n"),
              "line 2 has an amount, and nothing in Kind tells whether it went out");
    // 45 is the length of the text that it is compared with. What the message says after that is
    // not checked here.
    EXPECT_EQ(importAs(u"amount", u"In -Out", "In;Aus\n2;\n").substr(0, 45),
              "the file has not all that the select names in");
    // The two digits are the Arabic ones for 1 and 2. They are read as 12, and the column Out
    // makes it -12.
    EXPECT_EQ(importAs(u"amount", u"In -Out", "In;Out\n;\u0661\u0662\n"), "null|null|null|-12\n");
    // Two amounts again, but this line has a name. The message therefore offers to leave it out by
    // that name, and keeps In -Out in the select that it suggests.
    EXPECT_EQ(importAs(u"amount", u"In -Out", "item;In;Out\nTotal;2;3\n"),
              "line 2 has two amounts: 2 and 3. If the line is no row, let a select leave it out: select day, item as "
              "\"item -Total\", qty, amount as \"In -Out\" from t");
    // Guztira is a name in another language, and the advice must be the same for it.
    EXPECT_NE(importAs(u"amount", u"In -Out", "day;item;In;Out\n;Guztira;2;3\n").find("\"item -Guztira\""),
              std::string::npos);
    // The date is what cannot be read here, 30 February or a date with an x behind it. The message
    // must not advise leaving out Clean, as that would drop a record for a wrong date.
    for (const char* const text : {"item;day\nClean;2026-02-30\n", "day;item\n5 Jan 2026 x;Clean\n"})
        EXPECT_EQ(importAs(u"amount", u"In -Out", text).find(" -Clean"), std::string::npos) << text;
    // The heading has a blank, a hyphen and a word in it, which looks like an alias that leaves
    // something out. It has to be found as a whole first.
    EXPECT_EQ(importAs(u"day", u"Order - Date", "Order - Date;amount\n2026-01-01;3\n"), "2026-01-01|null|null|3\n");
}

// What answers for one day is followed on each other one.
TEST_F(NamedImport, AnAnswerLosesNoRecord) {
    // The alias is an answer given before, and the file is that of another day. "item -Total ..."
    // leaves out Total 2 June but keeps Total Energies. "Zu -" leaves out the line whose 20 stands
    // in Ab, and a question has to offer "Zu -Ab -". An empty doubt means that no question may be
    // raised.
    const struct {
        const char16_t *column, *name;
        const char *text, *rows, *doubt;
    } cases[] = {
        {u"item", u"item -Total ...", "item;amount\nTotal Energies;5\nTotal 2 June;5\n", "null|Total Energies|null|5\n",
         ""},
        {u"amount", u"Zu -", "day;item;Zu;Ab;Rest\n2026-01-01;a;;;90\n2026-01-02;b;;20;70\n2026-01-03;c;5;;75\n",
         "2026-01-03|c|null|5\n", "amount as \"Zu -Ab -\""},
        {u"amount", u"Zu -Ab -", "day;item;Zu;Ab;Rest\n2026-01-01;a;;;90\n2026-01-02;b;;20;70\n",
         "2026-01-02|b|null|-20\n", ""},
        {u"amount", u"Zu -Ab", "item;Zu;Ab\na;1;0.00\nb;2;0.00\nc;0.00;-5\n",
         "null|a|null|1\nnull|b|null|2\nnull|c|null|-5\n", ""},
        {u"amount", u"Paid in -", "day;item;Paid in;Paid out\n2026-01-01;a;5;\n2026-01-02;b;;20\n",
         "2026-01-01|a|null|5\n2026-01-02|b|null|null\n", "may be in"},
        {u"amount", u"amount -", "item;amount;Rest\na;;100\nb;5;\nc;;95\n", "null|b|null|5\n", ""},
        {u"item", u"item -Total", "item;qty;amount\nDrinks;;\nTea;1;2.10\nCup;1;3\nTotal;2;5.10\n",
         "null|Drinks|null|null\nnull|Tea|1|2.1\nnull|Cup|1|3\n", "item as \"item -Total -Drinks\""},
        {u"item", u"item -Total", "item;Count\nTea;1\nTotal;1\n", "null|Tea|null|null\n", ""},
        // The sum of one payment has 0.00 for what went out
        {u"amount", u"Zu -Ab", "day;item;Zu;Ab;Rest\n2026-01-01;Tea;5.20;;95.20\n2026-01-01;Guztira;5.20;0.00;\n",
         "2026-01-01|Tea|null|5.2\n2026-01-01|Guztira|null|5.2\n", "item as \"item -Guztira\""},
        // A total has both amounts
        {u"item", u"item +", "day;item;Masuk;Keluar\n2026-01-01;a;5;\n2026-01-02;b;;20\n;Jumlah;5;20\n",
         "2026-01-01|a|null|null\n2026-01-02|b|null|null\nnull|Jumlah|null|null\n", "amount as \"Masuk -Keluar\""},
        {u"amount", u"Paid +/-", "item;Paid +/-\nTea;5\n", "null|Tea|null|5\n", ""}, // as the heading is
        {u"amount", u"Zu -Ab", "item;Zu;Ab\nTill;1;\nTill;2;0.00\nTill;3;0.00\n",
         "null|Till|null|1\nnull|Till|null|2\nnull|Till|null|3\n", ""},
        // Who is new today has a sum, too
        {u"item", u"item -Li denera -Guztira",
         "item;day;qty;amount\nLi;2026-01-01;7;97.50\nLi denera;;;97.50\nAnn;2026-01-01;6;58.50\nAnn denera;;;58.50\n"
         "Guztira;;;156\n",
         "2026-01-01|Li|7|97.5\n2026-01-01|Ann|6|58.5\nnull|Ann denera|null|58.5\n", "-Ann denera"},
        // Merged cells, and a fee that the last balance counts
        {u"item", u"item", "day;item;qty;amount\n2026-01-01;Tea;1;3.50\n;Cup;;3.50\n;Pan;;9\n",
         "2026-01-01|Tea|1|3.5\nnull|Cup|null|3.5\nnull|Pan|null|9\n",
         "If it has that of the line above: select day as \"day +...\""},
        // Who has not paid yet, and what a sum counts that is left out; and the days of lines that are
        {u"item", u"item", "item;amount\nAnn;20.50\nBea;\nCem;20.50\nSumme;41\n",
         "null|Ann|null|20.5\nnull|Bea|null|null\nnull|Cem|null|20.5\nnull|Summe|null|41\n", "item +Bea -Summe"},
        {u"item", u"item -Total",
         "day;item;amount\n2026-01-05;Cleaning;20\n2026-01-05;Hall hire;35.5\n;Total;55.5\n2026-01-12;Cleaning;20\n"
         "2026-01-12;Hall hire;35.5\n;Total;55.5\n",
         "2026-01-05|Cleaning|null|20\n2026-01-05|Hall hire|null|35.5\n2026-01-12|Cleaning|null|20\n"
         "2026-01-12|Hall hire|null|35.5\n",
         ""},
        {u"item", u"item -Total", "item;amount\nSoap;5.20\nCup;7.35\nTotal;12.55\nTin;3.10\nBox;4.25\nTotal;19.90\n",
         "null|Soap|null|5.2\nnull|Cup|null|7.35\nnull|Tin|null|3.1\nnull|Box|null|4.25\n", ""},
        {u"day", u"day +...", "day;item;amount\n2026-01-01;;\n;Tea;5.10\n2026-01-02;Pan;8.40\n;Pot;1.50\n",
         "2026-01-01|Tea|null|5.1\n2026-01-02|Pan|null|8.4\n2026-01-02|Pot|null|1.5\n", ""},
        // Both sides of a booking, as programs write them
        {u"day", u"day +...",
         "day;item;amount;No;By;To;Memo;Code;Kind;Note;Unit;Rate;State;Tag\n2026-01-01;Food;5.20;;;;;;;;;;n\n"
         ";Bank;-5.20;;;;;;;;;;n\n2026-01-02;Rent;820;;;;;;;;;;n\n;Bank;-820;;;;;;;;;;n\n",
         "2026-01-01|Food|null|5.2\n2026-01-01|Bank|null|-5.2\n2026-01-02|Rent|null|820\n2026-01-02|Bank|null|-820\n",
         ""},
        // A payment that was taken back; a balance that stands beside the last one of each day; and who owes what
        {u"day", u"Done",
         "Begun;Done;item;amount;Left\n2026-01-01;2026-01-02;Tea;-5;95\n2026-01-02;;Taxi;-7;\n"
         "2026-01-03;2026-01-03;Ann;20;115\n2026-01-04;2026-01-05;Rent;-50;65\n",
         "2026-01-02|Tea|null|-5\nnull|Taxi|null|-7\n2026-01-03|Ann|null|20\n2026-01-05|Rent|null|-50\n",
         "day as \"Done -\""},
        {u"item", u"item",
         "day;item;amount;Left\n2026-01-01;Tea;-5;95\n2026-01-02;Taxi;-7;\n2026-01-02;Bus;-8;80\n"
         "2026-01-03;Ann;20;100\n2026-01-04;Rent;-50;50\n",
         "2026-01-01|Tea|null|-5\n2026-01-02|Taxi|null|-7\n2026-01-02|Bus|null|-8\n2026-01-03|Ann|null|20\n"
         "2026-01-04|Rent|null|-50\n",
         ""},
        {u"item", u"item", "day;item;amount;Ann\n2026-01-01;Tea;5;2\n2026-01-02;Cup;6;3\n2026-01-03;Total balance;;5\n",
         "2026-01-01|Tea|null|5\n2026-01-02|Cup|null|6\n2026-01-03|Total balance|null|null\n", "item -Total balance"},
        {u"amount", u"Zu -", "day;qty;Zu;Ab;Rest\n2026-01-01;1;;;90\n2026-01-02;2;;20;70\n", "",
         "amount as \"Zu -Ab -\""},
        {u"item", u"item",
         "day;item;amount;Ref\n2026-01-01;Hasiera;1000;\n2026-01-02;Rent;-58.74;0300\n2026-01-02;Fee;-3.20;\n"
         "2026-01-03;Amaiera;938.06;\n",
         "2026-01-01|Hasiera|null|1000\n2026-01-02|Rent|null|-58.74\n2026-01-02|Fee|null|-3.2\n2026-01-03|Amaiera|null|"
         "938.06\n",
         "item -Amaiera -Hasiera"},
    };
    for (const auto& [column, name, text, rows, doubt] : cases) {
        SavedReport report(bookOf({{column, name}}));
        rfImportByName(report.window, folder.write("t.csv", text).c_str(), 1);
        // The rows are checked also where a question is raised: a doubt does not keep the import
        // from taking what it has.
        EXPECT_EQ(report.values(), rows) << text;
        const std::string doubts = report.describe(u"rowframe.import.doubts");
        // Where no doubt is expected the text has to be empty and not just free of certain words,
        // so an unexpected question of any kind fails the case.
        EXPECT_TRUE(*doubt ? doubts.find(doubt) != doubts.npos : doubts.empty()) << text << doubts;
    }
}

// The select names one of two columns: the other payments would have no amount.
TEST_F(NamedImport, HalfOfTheAmountsIsAskedAbout) {
    // answer is the alias that a question has to suggest, or null where none may be raised. A
    // balance can confirm the second column: 79.50 - 30.25 = 49.25 and 49.25 - 9.25 = 40, so Ab
    // holds what went out. In the next case 80 - 30.25 is 49.75 and not 39.25, so Rest is no
    // balance, and nothing is asked.
    const struct {
        const char16_t* name;
        const char *text, *answer;
    } cases[] = {
        {u"Paid in", "day;Paid in;Paid out\n2026-01-01;500;\n2026-01-02;;900\n", "amount as \"Paid in -Paid out\""},
        {u"Paid out", "day;Paid in;Paid out\n2026-01-01;500;\n2026-01-02;;900\n", "amount as \"Paid in -Paid out\""},
        {u"Zu", "day;Zu;Ab;Rest\n2026-01-01;;20.50;79.50\n2026-01-02;;30.25;49.25\n2026-01-02;;9.25;40\n",
         "amount as \"Zu -Ab\""},
        {u"Zu", "day;Zu;Ab;Rest\n2026-01-01;50;;80\n2026-01-02;;30.25;39.25\n", nullptr}, // no balance
        {u"Zu", "day;Zu;Ab\n2026-01-01;50;\n2026-01-02;;30\n2026-01-02;;9\n", "amount as \"Zu -Ab\""},
        {u"In stock", "day;In stock;Out on loan\n2026-01-01;4.50;\n2026-01-02;;3.20\n", nullptr},
        {u"Paid in +", "day;Paid in;Paid out\n2026-01-01;500;\n2026-01-02;;900\n", nullptr},
        {u"Paid in -Paid out", "day;Paid in;Paid out\n2026-01-01;500;\n2026-01-02;;900\n", nullptr},
    };
    for (const auto& [name, text, answer] : cases) {
        SavedReport report(bookOf({{u"amount", name}}));
        rfImportByName(report.window, folder.write("t.csv", text).c_str(), 1);
        const std::string doubts = report.describe(u"rowframe.import.doubts");
        // Two cases expect silence because the select has answered already: "Paid in +" insists on
        // one column, and "Paid in -Paid out" names both.
        EXPECT_TRUE(answer ? doubts.find(answer) != doubts.npos : doubts.empty()) << text << doubts;
    }
    // In JSON the other amount is a member of another record and not an empty field beside the
    // first. The doubt has to come there, too.
    SavedReport document(bookOf({{u"amount", u"paidIn"}}));
    rfImportByName(document.window, folder.write("t.json", R"([{"paidIn": 5}, {"paidOut": 7}])").c_str(), 1);
    EXPECT_NE(document.describe(u"rowframe.import.doubts"), "");
}

// The amounts are of type long here, and small whole numbers add up by chance: 1 + 2 = 3 for Home,
// Guest and Both, or 5 + 10 = 15. In these lists that must not make the last line a total.
TEST_F(NamedImport, OrdinaryWholeNumbersRaiseNoQuestion) {
    for (const char* const text : {
             "item;amount\nHome;1\nGuest;2\nBoth;3\n",
             "day;item;amount\n2026-01-01;Ann;1980\n2026-01-02;Bob;1975\n;Cy;2001\n",
             "day;item;amount;Left\n2026-01-01;Seats;2;8\n2026-01-02;Seats;3;5\n",
             "item;amount;Spare\nBolt;20;\nNut;;30\nPin;10;\n",
             "day;item;qty;amount\n2026-01-01;a;1;5\n2026-01-01;b;2;10\n2026-01-02;;3;15\n",
             "No;day;item;amount;Menu\n1;2026-01-01;Ann;1;Fish\n2;2026-01-01;Bob;1;Soup\n3;2026-01-02;Cy;1;Fish\n",
         }) {
        SavedReport report(bookOf({}, u"long"));
        // At least one row has to come in. Otherwise a file that was not read at all could pass
        // for one that raises no question.
        EXPECT_GT(rfImportByName(report.window, folder.write("t.csv", text).c_str(), 1), 0) << text;
        EXPECT_EQ(report.describe(u"rowframe.import.doubts"), "") << text;
    }
}

// The counterpart to the tests that expect a question: lists of people, goods and payments that
// merely resemble a sum, a side or a balance. An entry here keeps a new rule for doubts from
// reaching too far.
TEST_F(NamedImport, OrdinaryListsRaiseNoQuestion) {
    // Some come close. -12.35 - 20.40 = -32.75 and 2.17 + 3.25 = 5.42 add up, but the line with
    // the sum has every field that the others have. Checked and VAT have two words for the
    // payments and tell nothing of their side. Under Remaining, 900 goes down to 800 with an
    // amount of 100, as a balance would, and still nothing is asked.
    for (const char* const text : {
             "item;amount\nAnn;25\nBob;25\n",
             "item;amount\nAnn;\nBob;\n",
             // What has two words for each payment may tell something else
             "day;item;amount;Checked\n2026-01-01;a;5;yes\n2026-01-02;b;9;no\n2026-01-03;c;7;yes\n",
             "day;item;amount;VAT\n2026-01-01;a;5;A\n2026-01-02;b;9;B\n2026-01-03;c;7;A\n",
             "day;item;amount;By\n2026-01-01;a;5;Ann Lee\n2026-01-02;b;9;Bob Ray\n2026-01-03;c;7;Ann Lee\n",
             "day;item;amount\n2026-01-05;Ann;-12.35\n2026-01-05;Bob;-20.40\n2026-01-06;Cy;-32.75\n2026-01-07;Dee;-8."
             "10\n",
             // No person writes the seconds of each line
             "Made at;item;amount;Balance\n2026-01-01 10:20:30;Buy;5.25;105.25\n2026-01-01 10:20:31;Note;;105.25\n"
             "2026-01-02 09:00:05;Sell;-5;100.25\n",
             "day;item;amount\n2026-01-01;Ann;3.5\n2026-01-01;Bob;4.5\n2026-01-01;Cy;8\n2026-01-02;Ann;3.5\n"
             "2026-01-02;Bob;4.5\n2026-01-02;Cy;8\n",
             "day;item;qty;amount\n2026-01-01;Ann;4;\n2026-01-01;Bob;2;\n2026-01-02;Kim;6;\n",
             "item;qty;amount\n7up;20;1.5\nTea;10;2\nCake;5;\n",
             "item;amount\nSmall;1\nMedium;2\nLarge;3\n",
             "item;qty;amount\nFlour;300;0.40\nButter;200;2.10\nSugar;100;0.20\nWater;600;\n",
             "item;amount\nAnn Lee;25\nBob Summers;25\n",
             "item;amount;note\nAnn;20;new\nKim;20;\nJo Total;20;\n",
             "item;qty\nHome;1\nGuest;2\nBoth;3\n",
             "day;item;amount;note\n2026-01-01;Ann;4;build\n2026-01-01;Bob;4;build\n2026-01-02;Ann;8;\n",
             "day;item;amount;Paid by\n2026-01-01;Tea;4;Ann\n2026-01-01;Cup;5;Bob\n",
             "day;item;amount;Money\n2026-01-01;Tea;4;EUR\n2026-01-01;Cup;5;USD\n2026-01-02;Pot;9;EUR\n",
             "day;item;amount;Fee;Reference\n2026-01-01;Tea;4;;70001\n2026-01-02;Cup;5;;70002\n",
             "item;day;amount\nAnn;2026-01-01;4\nBob;;\n",
             "day;item;amount;Balance\n2026-01-02;Tea;-4;96\n2026-01-01;Cup;-5;100\n",
             "day;item;amount;Soll;Haben\n2026-01-01;Tea;4;1200;8400\n2026-01-02;Cup;5;1200;8300\n",
             "item;amount\nChalk;2.17\nLime;3.25\nGypsum;5.42\nSand;9\n",
             "item;Home;Mobile\nAnn;020794611;\nBob;;0771234567\n",
             "qty;item;amount\n1;Tea;2\n;Salt;\n2;Cup;3\n",
             "day;item;amount;By\n2026-01-01;Ulm;20;DB\n2026-01-02;Bonn;30;DB\n",
             "item;amount;Direction\nLane 1;4;in\nLane 2;5;out\n",
             "day;item;amount;Remaining\n2026-01-01;Loan;100;900\n2026-01-02;Loan;100;800\n",
             "day;item;amount;Status\n2026-01-01;Ann;100;Sent\n2026-01-02;Bob;50;Received\n",
             "day;item;amount;Status\n2026-01-01;Ann;100;Open\n2026-01-02;Bob;50;Paid\n2026-01-03;Cy;70;Open\n",
             "day;item;amount;Flokkur\n2026-01-01;Rent;500;HEIMILI\n2026-01-02;Wage;900;VINNA\n",
             "day;item;amount;l/100 km;Station\n2026-01-01;a;50;7.1;Shell\n2026-01-02;b;90;7.3;Aral\n",
             "Tel. 030 12345678;;;\nday;item;amount;Paid\n2026-01-01;a;50;yes\n2026-01-02;b;90;no\n",
             "item;day;qty;amount\nAnn;2026-01-01;1;4\nBob;2026-01-01;2;5\nCy;;;\n",
             "item;qty;amount\nZoe;;\nAnn;1;4\nBob;2;5\n",
             "FI21 1234 5600 0007 85;;;\nday;item;amount;Status\n2026-01-01;a;5;Done\n2026-01-02;b;-9;Done\n"
             "2026-01-03;c;7;Open\n",
             "day;item;qty;amount\n2026-01-01;a;1;5\n2026-01-01;;;\n2026-01-02;b;2;7\n",
             "item;qty;amount\nZoe;;\nAnn;1;4\nBob;;\nCy;2;5\n",
             "item;day;amount\nPaint;2026-01-01;1\nClean;2026-01-02;1\nCook;;2\n",
             "item;amount\nAnn;30\nBob;30\nCy;60\nDee;120\n",
             "item;amount;Klasse\nIda;40;D\nTom;60;H\n",
             "item;day;amount\nx;2026-01-01;4\n;2026-01-02;5\n",
             "day;item;amount;Card\n2026-01-01;Tea;5;Debit\n2026-01-01;Cup;-4;Debit\n2026-01-01;Pot;9;Credit\n",
         }) {
        SavedReport report(bookOf({}));
        EXPECT_GT(rfImportByName(report.window, folder.write("t.csv", text).c_str(), 1), 0) << text;
        EXPECT_EQ(report.describe(u"rowframe.import.doubts"), "") << text;
    }
    // The second record has an item and nothing else. In JSON a record may leave members out, and
    // that makes it neither a heading nor a total.
    SavedReport records(bookOf({}));
    rfImportByName(records.window,
                   folder.write("t.json", R"([{"day":"2026-01-05","item":"Tea","amount":5},{"item":"Pot"}])").c_str(),
                   1);
    EXPECT_EQ(records.describe(u"rowframe.import.doubts"), "");
    // The line All has the sum of the other two, 10.43 + 24.12 = 34.55, and no part. For this
    // table, whose columns are not those of bookOf, no question may come of it.
    SavedReport tree(tableOf(u"char(9) town, char(9) part, decimal(2) people"));
    rfImportByName(tree.window,
                   folder.write("t.csv", "town;part;people\nAll;;34.55\nUlm;All;10.43\nBonn;All;24.12\n").c_str(), 1);
    EXPECT_EQ(tree.describe(u"rowframe.import.doubts"), "");
}

// As banks, shops, spreadsheets and clients of databases write them.
TEST_F(NamedImport, FilesOfManyWritersComeIn) {
    // Neighbouring cases show where a line stops being a record. "This list is made by the office"
    // is dropped below the records, but above them it is refused, with 31 characters for a column
    // of 9. Of two lines that could be the headings the better one wins: Name;Ann Lee;Currency;EUR
    // has two of the names, and the line further down has all four.
    const struct {
        const char16_t* columns;
        // Values are brought to what the column holds. 10% becomes 0.1 and a lone - becomes null.
        // 0.059999999 becomes 0.06 in decimal(2). The blanks that fill up "Tea" are cut before its
        // length is held against the 4 of the column.
        const char *file, *text, *rows;
    } cases[] = {
        {u"date day, char(9) name, decimal(2) amount, char(9) currency", "t.csv",
         "Name;Ann Lee;Currency;EUR\n\nDay;Name;Amount;Currency\n2026-01-05;Shop;-5;EUR\n", "2026-01-05|Shop|-5|EUR\n"},
        {u"date day, char(9) item, decimal(2) net, decimal(2) tax", "t.csv",
         "Day,Item,Amount,\n,,Net,Tax\n2026-01-05,Tea,1.00,0.07\n", "2026-01-05|Tea|1|0.07\n"},
        {u"char(9) item, decimal(2) amount", "t.csv", "item;Amount/EUR\nTea;5.50\n", "Tea|5.5\n"},
        {u"char(9) item, decimal(2) amount", "t.csv", "item;Amount (EUR);Amount (EUR) refunded\nTea;20;5\n",
         "Tea|20\n"},
        {u"char(9) item, decimal(2) amount", "t.csv", "no,item,amount\t\n1,Tea,5.50\n", "Tea|5.5\n"},
        {u"char(9) item, char(9) note", "t.csv", "item,note\nTea,=\"\"\n", "Tea|\n"},
        {u"char(9) item, char(9) note, long n", "t.csv", "item,note,n\n\"x \\\"y\\\" z\",,5\n", "x \"y\" z|null|5\n"},
        {u"long id, char(9) name, char(9) member", "t.csv",
         "\"id\",\"name\",\"member\"\n1,NULL,true\n2,\"Bob\",false\n", "1|null|true\n2|Bob|false\n"},
        {u"char(9) item, char(9) city, decimal(2) amount", "t.csv", "item,city,city,amount\nTea,Ulm,Ulm,5\nCup,,,7\n",
         "Tea|Ulm|5\nCup|null|7\n"},
        {u"char(9) item, decimal(4) share", "t.csv", "item;share\nTea;10%\nCup;-\nPot;5%\n",
         "Tea|0.1\nCup|null\nPot|0.05\n"},
        {u"char(9) word", "t.txt", "word\nHill, Ann\n", "Hill, Ann\n"},
        {u"char(9) word, long n", "t.txt", "word;n\nTea; 5\n", "Tea|5\n"},
        {u"char(9) word, long n", "t.txt", "\n  word  ,id,n\n\"Tea, hot\",a,5\n", "Tea, hot|5\n"},
        {u"char(9) word, long n", "t.txt", "Stock\n-----\n|word |n|\n-----\n|Tea|5|\n", "Tea|5\n"},
        {u"char(9) word, long n", "t.tsv", "word\tn\nTea\t5\n", "Tea|5\n"},
        {u"char(4) item, decimal(2) amount", "t.csv", "item,amount\n\"Tea       \",\"5.50\"\t\n \nCup,+ $7.00\n",
         "Tea|5.5\nCup|7\n"},
        {u"char(4) item, decimal(2) amount", "t.csv", "=\"Item\",=\"Amount\"\n=\"B1\",0.059999999\n", "B1|0.06\n"},
        {u"char(4) item, date day, decimal(2) amount", "t.csv", "item,day,amount\nTea,n/a,--\nCup,-,5\n",
         "Tea|null|null\nCup|null|5\n"},
        {u"char(9) item, decimal(2) amount, decimal(2) rest", "t.csv",
         "item,借贷,amount,rest\nTea,借 Dr,5,90\nPay,贷 Cr,7,97\n", "Tea|-5|90\nPay|7|97\n"},
        {u"date day, char(9) state, decimal(2) amount", "t.csv", "day,state,amount\nOpen,Open,5\n0000-01-01,Done,7\n",
         "null|Open|5\nnull|Done|7\n"},
        {u"date day, char(9) item, decimal(2) rate", "t.xml",
         "<rates "
         "day='2026-01-05'><row><item>USD</item><rate>1.08</rate></row><row><item>JPY</item><rate>158.21</rate></row>"
         "</rates>",
         "2026-01-05|USD|1.08\n2026-01-05|JPY|158.21\n"},
        // Lines that are no records, whatever language they are in
        {u"char(9) item, date day, decimal(2) amount", "t.csv",
         "item,day,amount\n#item,#date+paid,#value\nTea,2026-01-05,5\n", "Tea|2026-01-05|5\n"},
        {u"char(9) item, date day, decimal(2) amount", "t.csv",
         "item,day,amount\nArtikel,Tag,Betrag\nTea,2026-01-05,5\n", "Tea|2026-01-05|5\n"},
        {u"date day, char(9) item, decimal(2) amount", "t.csv",
         "day;item;amount;Rest\n2026-01-05;Tea;5;\nKontostand;;;95,00\nGesamt;;5;\n* Not yet booked on 5 January;;;\n",
         "2026-01-05|Tea|5\n"},
        {u"char(9) item, date day, decimal(2) amount", "t.csv",
         "item;day;amount\nTea;2026-01-05;5\nThanks;;\nThis list is made by the office;;\n", "Tea|2026-01-05|5\n"},
        {u"char(9) item, date day, decimal(2) amount", "t.csv",
         "item;day;amount\nThis list is made by the office;;\nTea;2026-01-05;5\n",
         "line 2: \"This list is made by the office\" is not valid for item: it has 31 characters, and the column "
         "takes 9"},
        {u"char(9) item, date day, decimal(2) amount", "t.csv", "item;day;amount\nTea;open;open\n",
         "line 2: \"open\" is not valid for amount: numbers are written like 1,234.5 here"},
        {u"date day, char(9) item", "t.csv", "day;item\nsoon;Call Ann\n",
         "line 2: \"soon\" is not valid for day: dates are written like 12/31/2026 or 2026-12-31 here. If the line is "
         "no "
         "row, let a select leave it out: select day as \"day -soon\""},
        {u"char(9) name, char(9) path", "t.txt", "name\tpath\nNULL\tx\nBob\t\\N\n", "NULL|x\nBob|null\n"},
        {u"char(9) name, char(9) path", "t.txt", "name\tpath\nNULL\tSHOP\\sue\n", "NULL|SHOP\\sue\n"},
        {u"char(9) name, char(9) path", "t.txt", "name\tpath\nAnn\t\"hello\nBob\tNULL\n", "Ann|\"hello\nBob|null\n"},
        {u"char(9) item, decimal(2) amount", "t.json",
         R"([{"item": "a", "amount": 1.5}, {"item": "b", "amount": "2,50"}])", "a|1.5\nb|2.5\n"},
        {u"decimal(2) tax_amount, decimal(2) amount", "t.json", R"([{"no": 1, "tax": {"amount": 19}, "total": 119}])",
         "19|null\n"},
        {u"char(9) item, decimal(2) price", "t.json", R"([{"item": "a", "price": {"price": 5.5, "currency": "EUR"}}])",
         "a|5.5\n"},
        {u"char(9) name, char(9) city", "t.xml",
         "<rows><row id='3'><column name='name'>Ann</column><column name='city'>Ulm</column></row></rows>",
         "Ann|Ulm\n"},
        {u"char(9) name, char(9) city", "t.xml",
         "<l xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance'><t><name xsi:nil='0'>Ann</name><city>Ulm</city></t>"
         "<t><name>NULL</name><city>Hof</city></t></l>",
         "Ann|Ulm\nNULL|Hof\n"},
        {u"char(9) title, char(9) description", "t.xml",
         "<l xmlns:m='u'><item><title>A</title><description>one</description><m:description>big</m:description></item>"
         "<item><title>B</title><m:description>small</m:description></item></l>",
         "A|one\nB|null\n"},
        {u"char(9) title, char(9) room", "t.json",
         R"({"days": [{"rooms": {"Red Room": [{"title": "A", "room": "Red"}], "2nd": [{"title": "B", "room": "2nd"}]}}]})",
         "A|Red\nB|2nd\n"},
        {u"long id, char(9) name", "t.json", R"([{"id": 815}, {"id": 816, "x": 1}])", "815|null\n816|null\n"},
        {u"char(9) message", "t.json", R"({"message": "Bad credentials"})",
         "it has no rows, but an answer: {\"message\":\"Bad credentials\"}. A record stands in brackets, as in "
         "[{...}]"},
        {u"char(9) message", "t.json", R"([{"message": "Hello"}])", "Hello\n"},
        {u"char(9) id, char(9) name", "t.json",
         R"({"records": [{"id": "r1", "fields": {"Name": "Chair"}}, {"id": "r2", "fields": {"Name": "Desk"}}]})",
         "r1|Chair\nr2|Desk\n"},
        {u"long id, char(9) item_name", "t.xml",
         "<Order><ID>O7</ID><OrderLine><LineItem><ID>1</ID><Item><Name>Lamp</Name></Item></LineItem></OrderLine>"
         "<OrderLine><LineItem><ID>2</ID><Item><Name>Cup</Name></Item></LineItem></OrderLine></Order>",
         "1|Lamp\n2|Cup\n"},
        {u"char(9) artist, char(9) name", "t.json",
         R"([{"artist": {"mbid": "x", "#text": "Air"}, "name": "A"}, {"artist": {"mbid": "y", "#text": "Can"}, "name": "B"}])",
         "Air|A\nCan|B\n"},
        {u"char(9) time, decimal(1) rain", "t.json",
         R"({"daily_units": {"time": "date", "rain": "mm"}, "daily": {"time": ["Mon", "Tue"], "rain": [0.5, 2]}})",
         "Mon|0.5\nTue|2\n"},
        // Names may be data, or stand above the values
        {u"char(9) name, long fee", "t.json",
         R"({"-Nab1": {"name": "Ann", "fee": 5}, "-Nab2": {"name": "Bob", "fee": 7}})", "Ann|5\nBob|7\n"},
        {u"char(9) name, long fee", "t.json", R"([["fee", "name"], ["5", "Ann"], ["7", "Bob"]])", "Ann|5\nBob|7\n"},
        {u"char(9) text, char(9) xml_url", "t.xml",
         "<opml><body><outline text='all'><outline text='A' xmlUrl='u1'/><outline text='B' xmlUrl='u2'/></outline>"
         "</body></opml>",
         "A|u1\nB|u2\n"},
        {u"char(9) name, char(9) type", "t.xml",
         "<fields><field name='a' type='int'/><field name='b' type='text'/></fields>", "a|int\nb|text\n"},
    };
    // In some of the JSON cases the name of a member is data: -Nab1 or 2nd holds a record or a
    // list, and no column has to be called so. Where the rows are lists, the first one gives the
    // names, so fee, name above 5, Ann comes in as Ann|5.
    for (const auto& [columns, file, text, rows] : cases)
        EXPECT_EQ(import(tableOf(columns), file, text), rows) << text;
}

// An alias goes before what the import would choose by itself: before a heading that is called
// like the column, before better headings further down, and before another column that could claim
// the heading.
TEST_F(NamedImport, TheSelectHasTheLastWord) {
    const auto importAs = [&](const char16_t* name, const char* text) {
        return import(bookOf({{u"amount", name}}), "t.csv", text);
    };
    // The heading Amount fits the column amount, but the alias says Net, so 10 comes in and not
    // 11.90.
    EXPECT_EQ(importAs(u"Net", "item;Amount;Net\nTea;11.90;10\n"), "null|Tea|null|10\n");
    EXPECT_EQ(importAs(u"Net", "Net;Report\n\nitem;Amount\nTea;11.90\n"),
              "line 3: \"item\" is not valid for amount: numbers are written like 1,234.5 here. If another "
              "list begins there, take it out of the file");
    // If no heading is called Net, nothing takes its place, not even Amount. In the second text
    // Net is a value below item, which does not make it a heading.
    for (const char* const text : {"item;Amount\nTea;11.90\n", "item;qty;Amount\nTea;1;11.90\nNet;;\n"})
        EXPECT_NE(
            importAs(u"Net", text).find("it has no \"Net\", which the select names for amount. The file has: item, "),
            std::string::npos)
            << text;
    // Day fits the column day as well, but the alias gives it to item. day stays null and does not
    // claim the same heading.
    EXPECT_EQ(import(bookOf({{u"item", u"Day"}}), "t.csv", "Day;qty\nMonday;2\n"), "null|Monday|2|null\n");
    // Two headings that differ in their capitals alone are told apart here: day goes to the column
    // day, and DAY, as the alias spells it, to item.
    EXPECT_EQ(import(bookOf({{u"item", u"DAY"}}), "t.csv", "day;DAY;qty;amount\n2026-01-31;Saturday;2;5\n"),
              "2026-01-31|Saturday|2|5\n"); // as it was saved
}

// What came in is above 0, whatever minus a statement of debts gives it.
TEST_F(NamedImport, PaymentsToACardComeIn) {
    // Takes what is in Credit as it is and gives what is in Debit a minus.
    const std::u16string book = bookOf({{u"amount", u"Credit -Debit"}});
    const auto importLines = [&](const std::string& lines) {
        return import(book, "t.csv", "Day;Item;Debit;Credit\n" + lines);
    };
    // The one credit is written -300.00, with no plain credit beside it. The minus is then the way
    // in which the statement writes such a payment, and 300 came in.
    EXPECT_EQ(importLines("2026-01-02;Taxi;14.80;\n2026-01-03;Thank you;;-300.00\n"),
              "2026-01-02|Taxi|null|-14.8\n2026-01-03|Thank you|null|300\n");
    // Here a plain 300 in the same column shows that credits are written without a minus, so the
    // -300 is one that was taken back and stays below zero.
    EXPECT_EQ(importLines("2026-01-02;Taxi;14.80;\n2026-01-03;Wages;;300\n2026-01-04;Taken back;;-300\n"),
              "2026-01-02|Taxi|null|-14.8\n2026-01-03|Wages|null|300\n2026-01-04|Taken back|null|-300\n");
    // The last line has the word Balance in Credit and nothing else. It is dropped and not refused
    // as an amount that is no number.
    EXPECT_EQ(importLines("2026-01-02;Taxi;14.80;\n;;;Balance\n"), "2026-01-02|Taxi|null|-14.8\n");
}

// The total of an order is not that of each item, and the name of a contact is not that of the company.
TEST_F(NamedImport, WhatIsSaidAroundARowMayBeOfSomethingElse) {
    // The 50 of the order is the total of both items, 1 * 10 + 2 * 20. Repeated in each row it
    // would add up to 100.
    SavedReport items(tableOf(u"long no, char(9) sku, long qty, decimal(2) price, decimal(2) total"));
    rfImportByName(items.window,
                   folder
                       .write("t.json", R"([{"no": 7, "total": 50, "items": [{"sku": "a", "qty": 1, "price": 10},
                                                                              {"sku": "b", "qty": 2, "price": 20}]}])")
                       .c_str(),
                   1);
    // The number of the order is repeated for each item, but its total is not. That column stays
    // null, and the doubts have to name it, so the gap does not go unseen.
    EXPECT_EQ(items.values(), "7|a|1|10|null\n7|b|2|20|null\n");
    EXPECT_NE(items.describe(u"rowframe.import.doubts").find("total stays empty"), std::string::npos);
    // The seller has two elements called Name, one below Names and one below Contact. The calls
    // vary the alias that has to lead to one of them.
    const auto sellerAs = [&](const std::u16string& name) {
        return import(u"release 25; table(column=(type=char(9) name=seller dbname=\"seller\" dbalias=\"" + name +
                          u"\") column=(type=long name=no dbname=\"no\"))",
                      "t.xml",
                      "<l><bill><no>1</no><Seller><Party><Names><Name>Desk AG</Name></Names><Contact><Name>Ann</Name>"
                      "<Phone>5</Phone></Contact></Party></Seller></bill></l>");
    };
    // The alias leaves out the steps between Seller and Name. It gets the name of the company and
    // not that of the contact.
    EXPECT_EQ(sellerAs(u"Seller Name"), "Desk AG|1\n");
    // With Contact among the words the other element is meant, and Ann comes in.
    EXPECT_EQ(sellerAs(u"Seller Party Contact Name"), "Ann|1\n");
    // The column code goes by the alias ware, a name that the cases below put in different places
    // in and around the record.
    const std::u16string code = uR"(release 25; table(column=(type=char(9) name=name dbname="name")
                                    column=(type=char(9) name=code dbname="code" dbalias="ware")))";
    // A ware that is the only one fills the column, and so does the record's own ware before that
    // of the shop. Two that fit alike leave null and raise a question that mentions goods ware. A
    // list with a single entry counts like an object, so goods gives y with one entry and null
    // with two.
    for (const auto& [beside, rows, isAsked] :
         {std::tuple{R"("goods": {"id": 1, "ware": "y"}, "shop": {"ware": "z"})", "x|null\n", true},
          {R"("ware": "own", "shop": {"ware": "z"})", "x|own\n", false},
          {R"("goods": {"id": 1, "ware": "y"})", "x|y\n", false},
          {R"("goods": [{"id": 1, "ware": "y"}])", "x|y\n", false},
          {R"("goods": [{"id": 1, "ware": "y"}, {"id": 2, "ware": "z"}])", "x|null\n", true}}) {
        SavedReport report(code);
        rfImportByName(report.window, folder.write("t.json", std::string(R"([{"name": "x", )") + beside + "}]").c_str(),
                       1);
        EXPECT_EQ(report.values(), rows) << beside;
        EXPECT_EQ(report.describe(u"rowframe.import.doubts").find("goods ware") != std::string::npos, isAsked)
            << beside;
    }
    // lat stands once beside the list and not in its records. The select names it, and both rows
    // get 48.4.
    EXPECT_EQ(import(uR"(release 25; table(column=(type=number name=lat dbname="lat" dbalias="lat")
                                           column=(type=long name=n dbname="n")))",
                     "t.json", R"({"lat": 48.4, "days": [{"n": 1}, {"n": 2}]})"),
              "48.4|1\n48.4|2\n");
    // The second record has neither a no nor a total, so it is probably of another kind. It is
    // pointed out by its number.
    SavedReport kinds(tableOf(u"long no, decimal(2) total"));
    rfImportByName(kinds.window, folder.write("t.json", R"([{"no": 7, "total": 5}, {"name": "Ann"}])").c_str(), 1);
    EXPECT_NE(kinds.describe(u"rowframe.import.doubts").find("Row 2 has nothing for these columns"), std::string::npos);
}

// The key is marked as an identity, whose numbers the database gives. A text like b7-01 is
// therefore dropped, and the row comes in with null, where another column of type long would
// refuse it. A 7 is a number and is kept.
TEST_F(NamedImport, WordsAreNoNumbersThatADatabaseGives) {
    const std::u16string table = u"release 25; table(column=(type=long key=yes identity=yes name=id dbname=\"id\") "
                                 u"column=(type=char(9) name=item dbname=\"item\"))";
    EXPECT_EQ(import(table, "t.csv", "ID;item\nb7-01;Tea\nb7-02;Cup\n"), "null|Tea\nnull|Cup\n");
    EXPECT_EQ(import(table, "t.csv", "ID;item\n7;Tea\n"), "7|Tea\n");
}

// A database may give other numbers than the file has.
TEST_F(NamedImport, AKeyWithALongerNameIsAskedAbout) {
    // Artikel-Nr. is longer than the name of the key nr and is taken for it, which is worth a
    // question. For Customer ID and the key id no question is raised.
    for (const auto& [key, heading, isAsked] :
         {std::tuple(u"nr", "Artikel-Nr.", true), {u"id", "Customer ID", false}}) {
        SavedReport report(std::u16string(u"release 25; table(column=(type=long key=yes identity=yes name=") + key +
                           u" dbname=\"" + key + u"\") column=(type=char(9) name=item dbname=\"item\"))");
        // heading is a plain pointer, so what follows it has to be a std::string for + to work.
        rfImportByName(report.window, folder.write("t.csv", heading + std::string(";item\n700;Tea\n")).c_str(), 1);
        EXPECT_EQ(!report.describe(u"rowframe.import.doubts").empty(), isAsked) << heading;
    }
}

// The balance that a table keeps has no side.
TEST_F(NamedImport, DebitIsNoWordForTheBalance) {
    // D and C give the amount its side and leave the balance alone. The numbers bear it out: 1000
    // - 12.30 = 987.70, and 987.70 + 10 = 997.70.
    const std::u16string table = tableOf(u"date day, decimal(2) amount, decimal(2) balance");
    // The mark stands before the amount, between the two numbers, or behind both. In the last text
    // the balance is its nearer neighbour and still must not get a minus.
    for (const char* const text : {"day;D/C;amount;balance\n2026-01-01;D;12.30;987.70\n2026-01-02;C;10;997.70\n",
                                   "day;amount;D/C;balance\n2026-01-01;12.30;D;987.70\n2026-01-02;10;C;997.70\n",
                                   "day;amount;balance;D/C\n2026-01-01;12.30;987.70;D\n2026-01-02;10;997.70;C\n"})
        EXPECT_EQ(import(table, "t.csv", text), "2026-01-01|-12.3|987.7\n2026-01-02|10|997.7\n") << text;
}

TEST_F(NamedImport, DebitIsBelowZeroInWholeAmounts) {
    // The balance settles what the -2 means. It rises from 95 to 97, so this D came back and is
    // stored as 2. From 97 to 90 the 7 went out and is stored as -7.
    EXPECT_EQ(import(tableOf(u"decimal(2) a, decimal(2) rest"), "t.csv", "a;D/C;rest\n5;D;95\n-2;D;97\n7;D;90\n"),
              "-5|95\n2|97\n-7|90\n");
    // yen is the one column of numbers, so the side can belong to nothing else, and whole amounts
    // get their sign as well.
    EXPECT_EQ(import(tableOf(u"char(9) a, long yen"), "t.csv", "a;yen;D/C\nx;1200;D\ny;300;C\n"), "x|-1200\ny|300\n");
    // With two columns of type long nothing tells whose side the D is, and both numbers stay as
    // they are written.
    EXPECT_EQ(import(tableOf(u"long a, long b"), "t.csv", "a;b;D/C\n1;1200;D\n"), "1|1200\n");
}

// Their column shows the sign of the fraction, or other columns do, or else the region.
TEST_F(NamedImport, NumbersAreReadAsTheWholeFileMeansThem) {
    // The two regions have the signs for fractions and thousands swapped. Without a hint in the
    // file, 1.250 is 1250 in the first and 1.25 in the second.
    const std::u16string german = u"[intl]\nsDecimal=,\nsThousand=.", american = u"[intl]\nsDecimal=.\nsThousand=,";
    // In the German region 1.250 is 1250 beside 2,5 in its column, but 1.25 beside 2.5. A column
    // that has both 2,5 and 2.5 is refused at the second. The hint may come from another column:
    // 12.5 in b makes the 1.250 in a a fraction. 1,000 in the whole numbers of n is taken beside
    // such a 2.5 and refused where nothing in the file speaks for it.
    const struct {
        std::u16string country;
        // Letters behind a number are read if they tell a side: 12.50 DR is -12.5 and 3.5CR is
        // 3.5. Others, as in 45 s or 61.5 dB, are refused with a select that would take the bare
        // number. -12,50 S has two signs and is refused, too. 19% is 0.19 where the whole column
        // has percent signs, but beside a plain 7 it could be 19 as well.
        const char *text, *rows;
    } cases[] = {
        {german, "a;b;n\n1.250;1;1.000\n2,5;2;3\n", "1250|1|1000\n2.5|2|3\n"},
        {german, "a;b;n\n1.250;1;1,000\n2.5;2;3\n", "1.25|1|1000\n2.5|2|3\n"},
        {german, "a;b;n\n1.250;12.5;1\n", "1.25|12.5|1\n"},
        {german, "a;b;n\n1.250;12,5;1\n0.5;1.250;1\n", "1.25|12.5|1\n0.5|1250|1\n"},
        {german, "a;b;n\n1.250;1;1.234\n", "1250|1|1234\n"},
        {german, "a;b;n\n2,5;1;1\n2.5;1;1\n",
         "line 3: \"2.5\" is not valid for a: numbers are written like 1.234,5 here"},
        {german, "a;b;n\n1;1;1,000\n",
         "line 2: \"1,000\" is not valid for n: whole numbers are written like 1.234 here"},
        {german, "a;b;n\n1;...;-\n", "1|null|null\n"},
        {american, "a;b;n\n1.234,5;1,250;1.000\n", "1234.5|1.25|1000\n"},
        {german, "a,b\n1.125,1.250\n", "1.125|1.25|null\n"}, // commas between the fields have points beside them
        {german, "a;b\n1.234,50 EUR;2 $\n5 EUR;3 $\n", "1234.5|2|null\n5|3|null\n"},
        {american, "a\n$1.50\n2 EUR\n", "line 3: \"2 EUR\" is not valid for a: the amounts above it are in $"},
        {american, "a;b;n\n\"1,250\";1.250;3.0\n", "1250|1.25|3\n"},
        {german, "Use, in litres\n\na;b;n\n1,719;1;1\n", "1.719|1|1\n"}, // the commas of a title say nothing
        {american, "a;b\n45 s;1\n",
         "line 2: \"45 s\" is not valid for a: a number with \"s\" behind it. If it is 45: select a as \"a +\""},
        {american, "a;b\n38 S;1\n",
         "line 2: \"38 S\" is not valid for a: a number with \"S\" behind it. If it is 38: select a as \"a +\""},
        {american, "a;b\n61.5 dB;1\n",
         "line 2: \"61.5 dB\" is not valid for a: a number with \"dB\" behind it. If it is 61.5: select a as \"a +\""},
        {german, "a;b\n1 234 567,89;1'234'567.89\n", "1234567.89|1234567.89|null\n"},
        // As banks write what they take and give
        {german, "a;b\n1.250,50 S;12.50 DR\n2,50H;3.5CR\n4,5+;5 EUR S\n500,- S;5\n",
         "-1250.5|-12.5|null\n2.5|3.5|null\n4.5|-5|null\n-500|5|null\n"},
        {american, "a;b\n\"1,23,456.00 Dr\";2 Cr\n", "-123456|2|null\n"},
        {german, "a;b\n-12,50 S;1\n",
         "line 2: \"-12,50 S\" is not valid for a: a number with \"S\" behind it. If it is -12,50: select a as \"a "
         "+\""},
        {german, "a;b\n -   ;-\n2,5;- \u20AC\n", "null|null|null\n2.5|0|null\n"}, // as spreadsheets show zero
        {german, "a;b\n19%;1\n7%;0,5\n", "0.19|1|null\n0.07|0.5|null\n"},
        {german, "a\n19%\n7\n",
         "line 2: \"19%\" is not valid for a: it may be 0,19 or 19, as others of its column have no %"},
    };
    for (const auto& [country, text, rows] : cases) {
        // Lives for one turn of the loop, so a case in the German region does not change how the
        // next one is read.
        const ShrSettingsOverride user(country);
        EXPECT_EQ(import(tableOf(u"decimal(3) a, number b, long n"), "t.csv", text), rows) << text;
    }
}

// The numbers count from the start of 1970, and nothing in the file says whether in seconds or in
// milliseconds. Their size has to tell.
TEST_F(NamedImport, MomentsAreCountedInSecondsOrMilliseconds) {
    // 981158400 and 981158400000 are the same moment, midnight in UTC on 3 February 2001. 0 is 1
    // January 1970 and not null. The 250 at the end of the milliseconds is kept as a fraction of a
    // second, and 981190799.9997 is rounded up to the full second.
    const struct {
        const char *text, *rows;
    } cases[] = {
        {R"([{"d": 981158400, "t": 981190800}])", "2001-02-03|2001-02-03 10:00:00\n"},
        {R"([{"d": 981158400000, "t": 981190800250}, {"d": 0}])",
         "2001-02-03|2001-02-03 10:00:00.250000\n1970-01-01|null\n"},
        {R"([{"d": 981158400}, {"d": -62135596800}])", "2001-02-03|null\n0001-01-01|null\n"}, // "never"
        {R"([{"t": 981190799.9997}])", "null|2001-02-03 10:00:00\n"},
        {R"({"d": {"0": 981158400000}, "t": {"0": 0}})", "2001-02-03|1970-01-01 00:00:00\n"},
    };
    // Paris is an hour ahead of UTC in February, so 981190800, which is 9:00 in UTC, has to come
    // in as 10:00. With the zone at UTC a conversion that is left out would go unnoticed.
    setenv("TZ", "Europe/Paris", 1);
    tzset();
    for (const auto& [text, rows] : cases)
        EXPECT_EQ(import(tableOf(u"date d, datetime t"), "t.json", text), rows) << text;
    // The zone belongs to the process, so Paris must not stay for the tests that follow. The
    // checks above do not end the test when they fail, so this is reached after a failed one, too.
    setenv("TZ", "UTC", 1);
    tzset();
}

// As the window would, which offers nothing else.
TEST_F(NamedImport, ChoicesTakeWhatTheyKnow) {
    // Each column limits its values in its own way: paid by the two values of its check box, way
    // by codes behind the shown names, size by a plain list, and note by edit.required. The
    // initial values show whether the import has left a column alone.
    const std::u16string report = uR"(release 25; table(column=(type=char(1) name=paid dbname="paid" initial="N")
        column=(type=char(1) name=way dbname="way" initial="P" values="Post~tP/Express~tE/")
        column=(type=char(9) name=size dbname="size" values="Small/Large/")
        column=(type=char(9) name=note dbname="note" initial="x"))
        column(band=detail id=1 x="0" y="0" width="9" height="9" checkbox.text="Paid" checkbox.on="Y" checkbox.off="N")
        column(band=detail id=2 x="9" y="0" width="9" height="9" radiobuttons.columns=2)
        column(band=detail id=3 x="18" y="0" width="9" height="9" ddlb.useasborder=yes)
        column(band=detail id=4 x="27" y="0" width="9" height="9" edit.required=yes))";
    // The shown name Post is stored as its code P, and e, y and large become E, Y and Large. note
    // keeps its initial x while the file has no such column. An empty field or NULL in a column
    // that the file has gives null, and not the initial N or P. If note itself is an empty field,
    // it is refused, since a value is required.
    const struct {
        const char *text, *rows;
    } cases[] = {
        {"paid,way,size\nY,Post,Small\ny,e,large\n", "Y|P|Small|x\nY|E|Large|x\n"},
        {"paid,way,size\n,NULL,\n\"\",NULL,\n", "null|null|null|x\nnull|null|null|x\n"},
        {"paid\n1\n", "line 2: \"1\" is not valid for paid: it takes Y, N"},
        {"way\nQ\n", "line 2: \"Q\" is not valid for way: it takes Post, Express"},
        {"size\nHuge\n", "line 2: \"Huge\" is not valid for size: it takes Small, Large"},
        {"way,note\nP,\n", "line 2: null is not valid for note: a value is required"},
    };
    for (const auto& [text, rows] : cases)
        EXPECT_EQ(import(report, "t.csv", text), rows) << text;
}

// The columns have names that are alike in every way that a format knows.
TEST_F(NamedImport, WhatWasSavedComesBackInAnyOrder) {
    // The pairs are alike on purpose of the test: a b and a-b differ in one sign, and the two
    // customer names in their last part alone, which lies beyond the ten letters that a field name
    // in dBase III can have.
    const std::u16string there = uR"(release 25; table(
        column=(type=char(9) name=a_b dbname="t.~"a b~"") column=(type=char(9) name=a_b_1 dbname="t.~"a-b~"")
        column=(type=long name=customer_name_first dbname="t.customer_name_first")
        column=(type=long name=customer_name_last dbname="t.customer_name_last")
        column=(type=decimal(2) name=unit_price dbname="t.~"Unit Price~"")))";
    // The same columns in reverse order. An import that goes by position would put values into
    // wrong columns and not come out even by chance.
    const std::u16string back = uR"(release 25; table(
        column=(type=decimal(2) name=unit_price dbname="t.~"Unit Price~"")
        column=(type=long name=customer_name_last dbname="t.customer_name_last")
        column=(type=long name=customer_name_first dbname="t.customer_name_first")
        column=(type=char(9) name=a_b_1 dbname="t.~"a-b~"") column=(type=char(9) name=a_b dbname="t.~"a b~"")))";
    SavedReport report(there);
    report.add({u"x", u"y", u"1", u"2", u"3.5"});
    report.add({u"x2", nullptr, u"12", u"22", nullptr});
    // A negative type writes the headings as well; the first line of texts.csv below shows it. XML
    // and dBase files carry names by themselves.
    for (const auto& [file, type] : {std::pair{"f.csv", -RF_SAVE_CSV},
                                     {"f.txt", -RF_SAVE_TEXT},
                                     {"f.xml", RF_SAVE_XML},
                                     {"f.dbf", RF_SAVE_DBASE3}}) {
        report.save(folder / file, type);
        SavedReport copy(back);
        EXPECT_EQ(rfImportByName(copy.window, (folder / file).c_str(), 1), 2) << file << ShrToUtf8(rfGetFailure());
        // The values that were added, read from right to left. The second row has null in a text
        // and in a number, and both have to survive every format.
        EXPECT_EQ(copy.values(), "3.5|2|1|y|x\nnull|22|12|null|x2\n") << file;
    }
    // The columns have one name in the table and another in the select, Sold thing for item and
    // Net for amount. Whichever of them a format writes, a report with the same select has to find
    // its columns again.
    const std::u16string renamed =
        uR"(release 25; table(column=(type=char(9) name=item dbname="t.item" dbalias="Sold thing")
                              column=(type=long name=amount dbname="t.amount" dbalias="Net")))";
    SavedReport sales(renamed);
    sales.add({u"Tea", u"5"});
    for (const auto& [file, type] :
         {std::pair{"n.csv", -RF_SAVE_CSV}, {"n.xml", RF_SAVE_XML}, {"n.dbf", RF_SAVE_DBASE3}}) {
        sales.save(folder / file, type);
        SavedReport copy(renamed);
        EXPECT_EQ(rfImportByName(copy.window, (folder / file).c_str(), 1), 1) << file << ShrToUtf8(rfGetFailure());
        EXPECT_EQ(copy.values(), "Tea|5\n") << file;
    }
    // An empty text, the text NULL, null and the text \N are easily mixed up in CSV. The two rows
    // hold one of each.
    SavedReport texts(tableOf(u"char(9) a, char(9) b"));
    texts.add({u"", u"NULL"});
    texts.add({nullptr, u"\\N"});
    texts.save(folder / "texts.csv", -RF_SAVE_CSV);
    // The quotes tell them apart: "" is an empty text, nothing at all is null, and NULL or \N in
    // quotes is the text itself.
    EXPECT_EQ(folder.read("texts.csv"), "a,b\r\n\"\",\"NULL\"\r\n,\"\\N\"\r\n");
    // The same bytes under another name give the four values back unchanged.
    EXPECT_EQ(import(tableOf(u"char(9) a, char(9) b"), "texts2.csv", folder.read("texts.csv")), "|NULL\nnull|\\N\n");
    // A select may give two columns one name.
    const std::u16string twice = uR"(release 25; table(column=(type=long name=id dbname="o.id")
        column=(type=long name=nr dbname="c.id")))";
    // Both headings are id, so the name alone cannot decide. The first goes to the first column of
    // that name and the second to the second.
    EXPECT_EQ(import(twice, "twice.csv", "id,id\n1,2\n"), "1|2\n");
    // Databases write the signs of a name as numbers.
    EXPECT_EQ(import(back, "db.xml", "<w><r><a_x0020_b>y</a_x0020_b><Unit_x0020_Price>2</Unit_x0020_Price></r></w>"),
              "2|null|null|null|y\n");
    // Ten letters do not tell which of the two it is.
    SavedReport one(uR"(release 25; table(column=(type=long name=n dbname="t.customer_name_last")))");
    one.add({u"1"});
    one.save(folder / "one.dbf", RF_SAVE_DBASE3);
    // Cut to ten letters the name is customer_n, which fits the first and the last name alike, so
    // the import refuses to choose. The temporary report lives until the end of the whole
    // expression, so its window is still there during the import.
    EXPECT_EQ(rfImportByName(SavedReport(back).window, (folder / "one.dbf").c_str(), 1), RF_IMPORT_BAD_NAMES);
}

TEST_F(NamedImport, WhatIsPrintedNamesAColumn) {
    // The headings are taken from the texts in the header. last_name_t leads to last_name by its
    // name, as that column is not placed in the detail band at all. The text other leads to
    // first_name because both stand at x = 50. ~r~n is a line break and matches a blank in the
    // file, and && is a printed &.
    const std::u16string report = uR"(release 25; table(column=(type=char(9) name=last_name dbname="last_name")
        column=(type=char(9) name=first_name dbname="first_name"))
        text(name=last_name_t band=header text="Family~r~nName" x="0" y="0" width="9" height="9")
        text(name=other band=header text="Called && Known" x="50" y="0" width="9" height="9")
        column(name=first_name band=detail id=2 x="50" y="0" width="9" height="9"))";
    // The file has the two the other way round, so Lee goes to the first column and Ann to the
    // second.
    EXPECT_EQ(import(report, "t.csv", "Called & Known,Family Name\nAnn,Lee\n"), "Lee|Ann\n");
}

// A long file is read in portions, which end between two rows.
TEST_F(NamedImport, JsonOfAnyLengthIsRead) {
    // Makes a text of about 1.1 million bytes. A file that fits into one portion would not test
    // where the portions are cut.
    constexpr int kRows = 40'000;
    std::string text = "[", rows;
    for (int i = 0; i < kRows; ++i) {
        // The value holds brackets, a brace and an escaped backslash right before its closing
        // quote. A search for the end of a record that loses track of strings or of escapes would
        // stop in the middle of it.
        text += R"({"a": "],[{\\", "b": )" + std::to_string(i) + "},\n";
        rows += "],[{\\|" + std::to_string(i) + "|null\n";
    }
    const std::u16string table = tableOf(u"char(30) a, char(30) b, char(30) c");
    // text ends with a comma, so one more record completes the list. Its c shows that the last
    // portion was read as well.
    EXPECT_EQ(import(table, "t.json", text + R"({"c": "last"}])"), rows + "null|null|last\n");
    // Without the opening bracket, and without the commas that the loop takes out, the same
    // records stand one to a line.
    std::string lines = text.substr(1);
    // Erasing the comma moves the line end into its place, so the search can go on from the same
    // position.
    for (size_t comma = 0; (comma = lines.find(",\n", comma)) != lines.npos;)
        lines.erase(comma, 1);
    EXPECT_EQ(import(table, "t.jsonl", lines), rows);
    std::string groups, inner; // the rows of each stand in a list
    for (int i = 0; i < kRows; ++i) {
        // The first group opens the outer list, and each later one begins with a comma. The number
        // goes into a, so a row that is lost or doubled at a cut shows in the comparison.
        groups += (i > 0 ? ",{\"r\": [{\"a\": " : "[{\"r\": [{\"a\": ") + std::to_string(i) + ", \"b\": 1}]}";
        inner += std::to_string(i) + "|1|null\n";
    }
    EXPECT_EQ(import(table, "t.json", groups + "]"), inner);
    // A comma must not stand before the closing bracket. That bracket is the character right
    // behind text, so counted from 1 its place is text.size() + 1. The message has to count
    // through the whole file and not through the portion alone.
    EXPECT_EQ(import(table, "t.json", text + "]"), "Invalid value (character " + std::to_string(text.size() + 1) + ")");
}

// So is one of XML, between two groups.
TEST_F(NamedImport, XmlOfAnyLengthIsRead) {
    constexpr int kGroups = 20'000;
    // A hundred letters in each group bring the file to more than two million bytes.
    const std::string note(100, 'x');
    std::string text = "<sales><about>Sales</about>", rows;
    for (int i = 0; i < kGroups; ++i) {
        const std::string number = std::to_string(i);
        text += "<day><a>" + number + "</a><sale><b>" + note + "</b></sale><sale><b>\u00e9</b></sale></day>\n";
        rows += number + "|" + note + "|null\n" + number + "|\u00e9|null\n";
    }
    const std::u16string table = tableOf(u"char(30) a, char(200) b, char(30) c");
    // The last day has no a. Its row must have null there and not the number of the day before.
    EXPECT_EQ(import(table, "t.xml", text + "<day><sale><c>last</c></sale></day></sales>"), rows + "null|null|last\n");
    // The text breaks off while sales is still open. Each group is one line, so the end lies on
    // line kGroups + 1, and the lines have to be counted over all portions.
    EXPECT_NE(import(table, "t.xml", text).find("(line " + std::to_string(kGroups + 1)), std::string::npos);
}

// One element with 200,000 attributes, and 200,000 records whose element has a name of its own.
// Comparing each name with all the others would take some 20 billion steps for either file.
TEST_F(NamedImport, ManyNamesTakeNoLonger) {
    std::string attributes = "<w><r", elements = "<w>";
    for (int i = 0; i < 200000; ++i) {
        attributes += " a" + std::to_string(i) + "='1'";
        elements += "<r><a" + std::to_string(i) + "/></r>";
    }
    const std::clock_t begin = std::clock(); // others may use the machine, too
    // Many attributes in one element are refused by a message of their own, and that has to happen
    // quickly as well.
    EXPECT_NE(import(tableOf(u"long a1"), "t.xml", attributes + "/></w>").find("too many attributes"),
              std::string::npos);
    // The elements are empty, so a null is found in the rows if the import has worked. The rows
    // themselves are not compared, as the time is what counts here.
    EXPECT_NE(import(tableOf(u"long a1"), "t.xml", elements + "</w>").find("null"), std::string::npos);
    // Dividing whole numbers drops the fraction, so the test asks for less than 20 full seconds of
    // processor time for both imports together. The texts were built before the clock was read and
    // do not count.
    EXPECT_LT((std::clock() - begin) / CLOCKS_PER_SEC, 20);
}

} // namespace
