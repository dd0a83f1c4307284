/*
 * Builds reports from definition text, adds or retrieves rows, and compares the XML, schema or DTD
 * they write with the expected text. The definitions are put together from strings: columns first,
 * then further objects, then the export template, and single settings are changed afterwards. The
 * later tests load their rows from a database, so that column types and nulls come from its
 * description of the result. Many tests also hand the report to a round trip or a validity check,
 * so one set of rows tests the writer, the schema and the reader.
 */
#include "rf/engine/definition/table/table.h"
#include "rf/engine/rows/store/blob_cell.h"
#include "tests/rf/xml/xml_fixture.h"
#include "tests/support/logged.h"
#include "tests/support/test_database.h"

#include <csignal>
#include <gmock/gmock.h>
#include <sys/resource.h>

using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Comma and point swap their usual roles here, so a number that went through the regional format
// would show 1.5 as 1,5 and fail the comparison.
const char16_t* const kGerman = u"[intl]\nsDecimal=,\nsThousand=.\niDate=1";

TEST_F(Xml, EveryTypeHoldsUnderItsSchemaAndComesBackInEveryRegion) {
    for (const char16_t* region : {u"[intl]\nsDecimal=.\nsThousand=,", kGerman}) {
        // The override lives for one turn of the loop, so the second region is not laid over the
        // first.
        const ShrSettingsOverride regional(region);
        SavedReport report(kAwkwardColumns);
        // The report still has no rows here; the empty document has to come back as well as the
        // full one.
        expectRoundTrip(report, kAwkwardColumns);
        addAwkwardRows(report);
        expectRoundTrip(report, kAwkwardColumns);

        const std::u16string others = tableOf(u"real r, ulong u, timestamp stamp, number n");
        SavedReport other(others);
        // These values sit at the edges of their types: 4000000000 is beyond a signed 32-bit
        // number (2147483647) but fits an unsigned one, and 0.30000000000000004 needs 17
        // significant digits to come back as the same double.
        other.add({u"0.1", u"4000000000", u"00ff", u"0.30000000000000004"});
        expectRoundTrip(other, others);
    }
}

TEST_F(Xml, TheDefaultTemplateFollowsColumnsAndGroups) {
    SavedReport plain(tableOf(u"long id, blob picture, datetime at, char(9) odd"));
    // This is no valid element name: it starts with a digit and has blanks and an ampersand. The
    // digit gets an underscore in front and the three other characters become one each, which
    // gives _1___2. The fourth column has index 4, so these indexes count from 1.
    plain.instance->columns->columns[4].name = u"1 & 2";
    // XML 1.0 has no way to write the character 1, so it is left out. The carriage return must be
    // written as &#13;, because a parser turns a bare one into a line feed. The blob column gets
    // no element in the default template.
    plain.add({u"1", nullptr, u"2024-03-05 14:07:09.00025", u"a\1\r"});
    EXPECT_EQ(plain.describe(u"rowframe.data.xml"),
              R"(<?xml version="1.0" encoding="UTF-16LE" standalone="no"?><data><data_row><id>1</id>)"
              "<at>2024-03-05 14:07:09.000250</at><_1___2>a&#13;</_1___2></data_row></data>");

    SavedReport grouped(staff(2));
    grouped.add({u"1", u"x", u"A", u"B", nullptr, nullptr});
    set(grouped, u"expandemptytags=yes");
    // The shared part starts in the middle of the row's name, so the check of the file does not
    // depend on how its root and rows are called.
    const std::string written = "_row><a>A</a><data_group1><b>B</b><data_group2><id>1</id><name>x</name>";
    EXPECT_EQ(textOf(grouped), "<data><data" + written + "<c/><d/></data_group2></data_group1></data_row></data>");
    ASSERT_EQ(grouped.save(folder / "data.xml", RF_SAVE_XML), 1);
    // The empty tags are expanded in the saved file but not in the text above, so both forms of
    // the null columns c and d are expected.
    EXPECT_THAT(ShrToUtf8(ShrDecodeText(folder.read("data.xml"))), HasSubstr(written + "<c></c><d></d>"));
}

TEST_F(Xml, GroupsOfEveryDepthComeBack) {
    for (int groups = 1; groups <= 4; ++groups)
        for (const char16_t* heads : {u"headgroups=1", u"headgroups=0"}) {
            // The headgroups setting changes how the groups are laid out, so both values are tried
            // at each depth from 1 to 4.
            SavedReport report(staff(groups));
            set(report, heads);
            expectRoundTrip(report, staff(groups));
            addStaff(report);
            // With rows present the second definition is staff(0), which has no groups: values
            // that stand once in a group's element have to come back in the single rows.
            expectRoundTrip(report, staff(0));
        }
}

TEST_F(Xml, BandsRepeatByRowsAndGroups) {
    // The six rows have the ids 1 to 5 under A and 6 under H. Text beside the detail element
    // repeats with it, as the dash does. An unmarked heading before the rows is written again for
    // the next group, while a total after them is written once: 1+2+3+4+5+6 is 21. A field before
    // the rows of a group has the value of its first row and one after them that of its last, so n
    // is 1 and then 5. An unknown band name stays in the output as a plain attribute.
    const struct {
        int groups;
        const char16_t* xml;
        const char* written;
    } cases[] = {
        {0, u"<r>id</r>", "<r>1</r>"},
        {0, u"<r __cvband='detail'><i __cvband='other'>id</i></r>",
         R"(<r __cvband="detail"><i __cvband="other">1</i></r>)"},
        {0, u"<r><h __cvband='group'>name</h><i __cvband='detail'>id</i>'-'</r>",
         "<r><h>Ann</h><i>1</i>-<i>2</i>-<i>3</i>-<i>4</i>-<i>5</i>-<i>6</i>-</r>"},
        {1, u"<r><h>a</h><i __cvband='detail'>id</i></r>",
         "<r><h>A</h><i>1</i><i>2</i><i>3</i><i>4</i><i>5</i><h>H</h><i>6</i></r>"},
        {1, u"<r><h>a</h><g><i __cvband='group'/></g><end>sum(id for all)</end></r>",
         "<r><h>A</h><g><i/><i/><i/><i/><i/></g><h>H</h><g><i/></g><end>21</end></r>"},
        {3,
         u"<r><x a='a'><y __cvband='group'><z __cvband='group' n='~tcount(id for group 3)'><i "
         u"__cvband='detail'/></z></y></x></r>",
         R"(<r><x a="A"><y><z n="3"><i/><i/><i/></z><z n="1"><i/></z></y><y><z n="1"><i/></z></y></x>)"
         R"(<x a="H"><y><z n="1"><i/></z></y></x></r>)"},
        {1,
         u"<r><g __cvband='group'><n>id</n><b><i __cvband='detail'>id</i></b><n>id</n>"
         u"<sum>cumulativesum(id for group 1)</sum></g></r>",
         "<r><g><n>1</n><b><i>1</i><i>2</i><i>3</i><i>4</i><i>5</i></b><n>5</n><sum>15</sum></g>"
         "<g><n>6</n><b><i>6</i></b><n>6</n><sum>6</sum></g></r>"},
        {1, u"<r><g><![CDATA[a]]><i __cvband='detail'/></g></r>",
         "<r><g><![CDATA[A]]><i/><i/><i/><i/><i/></g><g><![CDATA[H]]><i/></g></r>"},
    };
    for (const auto& [groups, xml, written] : cases) {
        SavedReport report(staff(groups) + withTemplate(xml));
        addStaff(report);
        EXPECT_EQ(textOf(report), written);
        expectValid(report);
    }
}

TEST_F(Xml, TextsStandForObjectsAndExpressions) {
    // Under this region half, with its format 0.00, would be shown as 1,50. The XML has to hold
    // 1.5, so neither the region nor the format may reach it.
    const ShrSettingsOverride german(kGerman);
    // In the label the part after the tab is an expression that replaces the x before it, so the
    // row with id 3 gives "no. 3".
    const std::u16string objects =
        u" compute(band=detail name=half expression=\"id / 2\" format=\"0.00\"" + kPlace +
        u") compute(band=detail name=next expression=\"relativedate(day, 1)\" format=\"yy\"" + kPlace +
        u") compute(band=detail name=tomorrow expression=\"relativedate(today(), 1)\"" + kPlace +
        u") text(band=detail name=label text=\"x~t'no. ' + id\"" + kPlace +
        u") bitmap(band=detail name=logo filename=\"c:~\\img~\\a.bmp\"" + kPlace + u")";
    // The column plain is expected without metadata and typed with a schema, where a computed date
    // gets a time part. Texts that are no usable expression stay as they are, so 01067 keeps its
    // zero. The value ]]> cannot stand inside one CDATA section, as it would end it, and is
    // therefore split over two.
    const struct {
        const char16_t* xml;
        const char *plain, *typed;
    } cases[] = {
        {u"half ", "1.5", "1.5"},
        {u"id / 2", "1.5", "1.5"},
        {u"next", "2024-03-01", "2024-03-01T00:00:00"},
        {u"day", "2024-02-29", "2024-02-29"},
        {u"time('8:05')", "08:05:00", "08:05:00"},
        {u"tomorrow", "2024-02-10", "2024-02-10T00:00:00"},
        {u"id > 2", "true", "true"},
        {u"label", "no. 3", "no. 3"},
        {u"logo", "c:/img/a.bmp", "c:/img/a.bmp"},
        {u"just words", "just words", "just words"},
        {u"01067", "01067", "01067"},
        {u"030-1234 (0)", "030-1234 (0)", "030-1234 (0)"},
        {u"'DAY'", "DAY", "DAY"},
        {u"<![CDATA[x~t']]' + '>']]>", "<![CDATA[]]]]><![CDATA[>]]>", "]]"},
        {u"<![CDATA[id]]><!--c--><?p d?>", "<![CDATA[id]]><!--c--><?p d?>", "id"},
    };
    for (const auto& [xml, plain, typed] : cases) {
        // The template has line breaks and blanks between its tags and a comment after the root.
        // The breaks vanish from the output, and the comment moves in front of the root.
        SavedReport report(
            tableOf(u"long id, date day") + objects +
            withTemplate(u"<r>\n <v __cvband='detail'>" + std::u16string(xml) + u"</v>\n</r><!--end-->"));
        // The first row has a null date and a different id. The closing </r> in the pattern below
        // ties the match to the last row, the one with id 3.
        report.add({u"1", nullptr});
        report.add({u"3", u"2024-02-29"});
        report.instance->printStart = RFDateTime::dateTime(2024, 2, 9, 13, 5, 0); // as in a print job: the day is fixed
        EXPECT_THAT(textOf(report), StartsWith("<!--end--><r>"));
        EXPECT_THAT(textOf(report), HasSubstr("<v>" + std::string(plain) + "</v></r>"));
        expectValid(report);
        set(report, u"metadatatype=1");
        // With a schema the tags around the value may look different, so the value alone is looked
        // for.
        EXPECT_THAT(textOf(report), HasSubstr(typed));
    }
}

TEST_F(Xml, ATextThatIsCalledLikeAColumnIsTold) {
    // Names match without regard to case, so VAT gets the value of vat, in an element as well as
    // in an attribute, and the log says so. The same spelling, a longer text and a quoted constant
    // are no such surprise and stay silent.
    for (const auto& [xml, isTold] : {std::pair(u"<r><v>VAT</v></r>", true),
                                      {u"<r><v id='VAT'/></r>", true},
                                      {u"<r><v id='vat'>vat</v><v>VAT no.</v><v>'VAT'</v></r>", false}}) {
        SavedReport report(tableOf(u"long vat") + u" column(band=detail id=1 name=vat" + kPlace + u")" +
                           withTemplate(xml));
        report.add({u"19"});
        // Messages from loading the definition are taken out first, so that the check sees those
        // of the export.
        takeLogged();
        textOf(report);
        EXPECT_EQ(takeLogged().find("has \"VAT\", and gets the value of \"vat\"") != std::string::npos, isTold);
    }
}

TEST_F(Xml, AMisspeltNameIsTold) {
    // Each case replaces one part of a correct template by a misspelling. The part has to occur in
    // the template text, since replace throws when find has no result.
    for (const auto& [part, misspelt, told] :
         {std::tuple(u">town<", u">townn<", "the text \"townn\"; did you mean \"town\"?"),
          {u"usetemplate=\"t\"", u"usetemplate=\"u\"", "There is no XML template \"u\""}}) {
        // The second element holds ordinary words that resemble no column, next to the one that
        // gets misspelt.
        std::u16string chosen = withTemplate(u"<r><v>town</v><v>a city</v></r>");
        chosen.replace(chosen.find(part), std::u16string_view(part).size(), misspelt);
        SavedReport report(tableOf(u"char(9) town") + chosen);
        report.add({u"Bonn"});
        takeLogged();
        textOf(report);
        EXPECT_THAT(takeLogged(), HasSubstr(told));
    }
}

TEST_F(Xml, RowsAndValuesThatATemplateLeavesOutAreTold) {
    // An empty second part means that nothing may be logged. A text in an element is tried as an
    // expression, but in an attribute it needs a leading tab, so no='id' writes the letters id and
    // is told, while at='~tid' writes the value. A total over all rows loses nothing when written
    // once, so it needs no detail band.
    const std::pair<std::u16string_view, std::string> cases[] = {
        {u"<r><v __cvband='detail' no='1' at='~tid'><t>town</t></v></r>", ""},
        {u"<r><sum>sum(id for all)</sum></r>", ""},
        {u"<r><v><t>town</t></v></r>", "writes the first row alone. Write __cvband=\"detail\""},
        {u"<r><v __cvband='details'/></r>", "has __cvband=\"details\". It is \"detail\""},
        {u"<r><v __cvband='detail' no='id'/></r>", "For the value write ~~tid."},
        {u"<r><v __cvband='detail' no='~ttwon'/></r>", "expression \"twon\", which does not compile"},
        {u"<r><v __cvband='detail'>uper(town)</v></r>", "There is no function \"uper\"; did you mean \"upper\"?"},
        {u"<r><v __cvband='detail'>Bonn (Beuel)</v></r>", ""},
    };
    for (const auto& [xml, told] : cases) {
        SavedReport report(tableOf(u"long id, char(9) town") + withTemplate(xml));
        report.add({u"1", u"Bonn"});
        // Two rows are needed: without a detail band the first row is still written, and the loss
        // begins with the second.
        report.add({u"2", u"Köln"});
        takeLogged();
        textOf(report);
        const std::string said = takeLogged();
        // A match with an empty text succeeds on anything, so the silent cases depend on this
        // comparison.
        EXPECT_EQ(said.empty(), told.empty()) << said;
        EXPECT_THAT(said, HasSubstr(told));
    }
    // The template is defined here, but no setting chooses it, and the hint names the setting that
    // would.
    const SavedReport unchosen(tableOf(u"long id") + u" export.xml(template=(name=\"t\" xml=\"<r/>\"))");
    textOf(unchosen);
    EXPECT_THAT(takeLogged(), HasSubstr("Write export.xml(useTemplate=\"t\""));
}

TEST_F(Xml, TimesAreWrittenAsEveryRegionReadsThem) {
    // A twelve-hour clock with points as separators would show 14:30:05 quite differently, yet the
    // XML has to use the 24-hour form with colons. The computed time is 60 seconds later,
    // 14:31:05.
    const ShrSettingsOverride twelveHours(u"[intl]\niTime=0\nsTime=.");
    SavedReport report(tableOf(u"long id, time at") +
                       u" compute(band=detail name=later expression=\"relativetime(at, 60)\"" + kPlace + u")" +
                       withTemplate(u"<r><v __cvband='detail'><a>at</a><b>later</b></v></r>"));
    report.add({u"1", u"14:30:05"});
    EXPECT_THAT(textOf(report), HasSubstr("<a>14:30:05</a><b>14:31:05</b>"));
}

TEST_F(Xml, BlobsAreHexadecimalDigits) {
    // Both objects show a blob looked up by a key clause and share the rest of their settings, so
    // each string is left open here and closed in the definition below.
    for (const std::u16string object : {u"tableblob(filetype=\"img\"", u"inkpic(backimage=\"\""}) {
        SavedReport report(tableOf(u"long id, blob body") + object +
                           u" band=detail id=2 name=shown table=\"t\" keyclause=\"id = :id\"" + kPlace + u")" +
                           withTemplate(u"<r><b __cvband='detail'>shown</b></r>"));
        // The length 5 is given because the bytes start with a zero, at which a plain C string
        // would end. The second content has four bytes and is expected as an empty element, like
        // the fourth row, which gets no content.
        const std::string contents[] = {{"\0\1\xAB\xFFz", 5}, "four", std::string(20'000, 'w')};
        for (int row = 0; row < 4; ++row)
            report.add({u"1"});
        // The blobs are put straight into the cells of column 2, because the values that add takes
        // are texts.
        for (int row = 0; row < 3; ++row)
            rfMakeBlobCell(report.instance->columns->primary.row(row).item(2)).content = RFKeptBytes(contents[row]);
        // The letter w is 0x77, so 20,000 of them become 40,000 digits 7. Comparing inside
        // EXPECT_TRUE keeps a failure from printing both long texts.
        EXPECT_TRUE(textOf(report) == "<r><b>0001ABFF7A</b><b/><b>" + std::string(40'000, '7') + "</b><b/></r>");
        EXPECT_THAT(textOf(report, u"xmlschema"), HasSubstr("xs:hexBinary"));
        expectValid(report);
    }
}

TEST_F(Xml, NamespacesHoldWithAndWithoutAPrefix) {
    // The element name occurs with a child, with an attribute and with bare text, so a single
    // declaration for that name would not fit its three uses.
    const std::u16string xml =
        u"<staff xml:lang='en' n='~trowcount()'><title kind='x'>'All'</title><name><by>'me'</by></name>"
        u"<list><p __cvband='detail' id='~tid'><name x='1'>name</name><at a='~ta' b='~tb'/></p>"
        u"<name>c</name><d><![CDATA[~td]]></d></list></staff>";
    for (const int groups : {0, 1})
        for (const std::u16string& options : {std::u16string(), namespaceOption(u""), namespaceOption(u"s")}) {
            SavedReport report(staff(groups) + withTemplate(xml, options));
            addStaff(report);
            // The second definition has neither namespace options nor groups, whatever the written
            // report has, so the values must be found without them.
            expectRoundTrip(report, staff(0) + withTemplate(xml));
        }
    // The null name makes the element nil, which needs the xsi prefix beside the report's own
    // prefix s. In the expected text r and n carry that prefix, and t does not.
    SavedReport report(staff(0) + withTemplate(u"<r><t>1</t><n __cvband='detail'>name</n></r>", namespaceOption(u"s")));
    report.add({u"1", nullptr});
    set(report, u"metadatatype=1");
    // With the schema kept inside the document, a new root holds both the schema and the rows.
    EXPECT_THAT(textOf(report), StartsWith("<all><xs:schema"));
    set(report, u"savemetadata=1");
    ASSERT_EQ(report.save(folder / "my rows.xml", RF_SAVE_XML), 1);
    // schemaLocation is a list separated by blanks, so the blank in the file name must be written
    // as %20, or the name would be read as two entries. The file itself keeps its blank.
    EXPECT_THAT(folder.read("my rows.xml"),
                HasSubstr(R"(xmlns:s="urn:staff" xsi:schemaLocation="urn:staff my%20rows.xsd"><t>1</t>)"
                          R"(<s:n xsi:nil="true"/></s:r>)"));
    EXPECT_THAT(folder.read("my rows.xsd"), HasSubstr("targetNamespace=\"urn:staff\""));
}

TEST_F(Xml, ATemplateMayBringItsOwnNamespaces) {
    // The three templates bring a default namespace, a prefix that also marks an attribute, and an
    // inner element that changes the default. Each is combined with the report's own namespace
    // options, so the two sets of declarations meet in one document.
    for (const std::u16string xml :
         {u"<r xmlns='urn:own'><t>1</t><p __cvband='detail'><id>id</id><n>name</n></p></r>",
          u"<q:r xmlns:q='urn:own'><q:p __cvband='detail' q:id='~tid'><n>name</n><q:n>a</q:n></q:p></q:r>",
          u"<r xmlns:f='urn:other'><p __cvband='detail'><f:id>id</f:id><n xmlns='urn:third'>name</n></p></r>"})
        for (const std::u16string& options : {std::u16string(), namespaceOption(u""), namespaceOption(u"s")}) {
            SavedReport report(staff(0) + withTemplate(xml, options));
            addStaff(report);
            expectValid(report);
        }
}

TEST_F(Xml, WhatAnEncodingConfusesComesBack) {
    // Some converters for the Japanese encodings read the bytes of backslash and tilde as yen sign
    // and overline, so the two members of a pair can collapse into one. The Vietnamese code page
    // has no Japanese letters at all.
    for (const std::u16string encoding : {u"Shift_JIS", u"EUC-JP", u"ISO-2022-JP", u"windows-1258"}) {
        const std::u16string definition =
            tableOf(u"char(30) a, char(30) b") +
            withTemplate(u"<r><p __cvband='detail'><a>a</a><![CDATA[~tb]]></p></r>", u"encoding=\"" + encoding + u"\"");
        SavedReport report(definition), copy(definition);
        report.add({u"C:\\x~\u00A5\u203E \u6771\u00A2", u"\\\u00A5"});
        ASSERT_EQ(report.save(folder / "f.xml", RF_SAVE_XML), 1);
        EXPECT_EQ(copy.import(folder / "f.xml", RF_IMPORT_BY_ENDING), 1);
        EXPECT_EQ(copy.values(), report.values()) << ShrToUtf8(encoding);
    }
}

TEST_F(Xml, SchemaAndDtdAreSpelledAsReadersKnowThem) {
    const SavedReport report(staff(0) + withTemplate(u"<emps><hdr>'x'</hdr><emp __cvband='detail' id='~tid'>"
                                                     u"<name>name</name><no k='1'>id</no></emp></emps>"));
    // The root comes first and the other elements follow in alphabetical order, with lines ending
    // in CR LF. The repeated emp appears as (emp)* because a report may have no rows.
    EXPECT_EQ(report.describe(u"rowframe.data.xmldtd"),
              "<?xml version=\"1.0\" encoding=\"UTF-16LE\"?><!ELEMENT emps (hdr, (emp)*)>\r\n"
              "<!ELEMENT emp (name, no)>\r\n<!ATTLIST emp\r\n\tid CDATA #REQUIRED>\r\n<!ELEMENT hdr (#PCDATA)>\r\n"
              "<!ELEMENT name (#PCDATA)>\r\n<!ELEMENT no (#PCDATA)>\r\n<!ATTLIST no\r\n\tk CDATA #REQUIRED>\r\n");
    // The element no has a number and an attribute, which a simple type cannot express, so it gets
    // a named complex type that extends xs:int. The attributes are strings, even id, whose value
    // comes from a number column.
    EXPECT_EQ(textOf(report, u"xmlschema"),
              R"(<xs:schema xmlns:xs="http://www.w3.org/2001/XMLSchema"><xs:element name="emps"><xs:complexType>)"
              R"(<xs:sequence><xs:element ref="hdr"/><xs:element ref="emp" minOccurs="0" maxOccurs="unbounded"/>)"
              R"(</xs:sequence></xs:complexType></xs:element><xs:element name="emp"><xs:complexType><xs:sequence>)"
              R"(<xs:element ref="name"/><xs:element name="no" type="no_type" nillable="true"/></xs:sequence>)"
              R"(<xs:attribute name="id" type="xs:string"/></xs:complexType></xs:element>)"
              R"(<xs:element name="hdr" type="xs:string" nillable="true"/>)"
              R"(<xs:element name="name" type="xs:string" nillable="true"/><xs:complexType name="no_type">)"
              R"(<xs:simpleContent><xs:extension base="xs:int"><xs:attribute name="k" type="xs:string"/>)"
              R"(</xs:extension></xs:simpleContent></xs:complexType></xs:schema>)");
}

TEST_F(Xml, TheTemplateSaysEncodingAndDocumentType) {
    // The encoding in the template's own declaration does not count: without an encoding setting
    // the file is UTF-8 and its declaration names none. In ISO-8859-1 é is the single byte E9,
    // while Ω is missing there and becomes the reference &#937;.
    const std::u16string xml =
        u"<?xml version='1.0' encoding='UTF-16LE'?><!DOCTYPE r><r><n __cvband='detail'>name</n></r>";
    const std::pair<std::u16string, std::string> cases[] = {
        {u"", "<?xml version=\"1.0\"?><!DOCTYPE r><r><n>éΩ</n></r>"},
        {u"encoding=\"ISO-8859-1\" publicid=\"p\" systemid=\"s.dtd\"",
         "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?><!DOCTYPE r PUBLIC \"p\" \"s.dtd\"><r><n>\xE9&#937;</n></r>"},
        {u"internalsubset=\"<!ELEMENT r ANY>\"",
         "<?xml version=\"1.0\"?><!DOCTYPE r [<!ELEMENT r ANY>]><r><n>éΩ</n></r>"}};
    for (const auto& [more, written] : cases) {
        SavedReport report(staff(0) + withTemplate(xml, more));
        report.add({u"1", u"éΩ"});
        set(report, more.empty() ? u"metadatatype=0" : u"metadatatype=2");
        EXPECT_EQ(report.save(folder / "f.xml", RF_SAVE_XML), 1);
        EXPECT_EQ(folder.read("f.xml"), written);
    }
    SavedReport report(staff(0));
    // The directory has a point in its name and the file has none, so the ending must be sought in
    // the last part of the path. Otherwise the schema would be saved as v1.xsd.
    std::filesystem::create_directory(folder.path + "/v1.2");
    set(report, u"metadatatype=1");
    set(report, u"savemetadata=1");
    EXPECT_EQ(report.save(folder / "v1.2/my list", RF_SAVE_XML), 1);
    // The first two bytes are the byte order mark of UTF-16LE.
    EXPECT_THAT(folder.read("v1.2/my list.xsd"), StartsWith("\xFF\xFE<"));
    // The root is named after the file, with an underscore for the blank that an element name
    // cannot have.
    EXPECT_EQ(run("xmllint --xpath 'name(/*)' 'v1.2/my list'"), "my_list\n");
    set(report, u"metadatatype=2");
    EXPECT_EQ(report.save(folder / "v1.2/my list", RF_SAVE_XML), 1);
    // Validation passes when xmllint prints nothing. The pattern stands for the file name with the
    // blank, which the shell would split if it were written out.
    EXPECT_EQ(run("cd v1.2 && xmllint --noout --valid my*list"), "");
    // A document names its DTD by a URI, in which a percent sign starts an escape, so this name
    // has to be escaped before it can be found again.
    EXPECT_EQ(report.save(folder / "Größe 50%", RF_SAVE_XML), 1);
    EXPECT_EQ(run("xmllint --noout --valid Gr*%"), "");
}

// The definition asks for the schema, and nobody names its file.
TEST_F(Xml, ASchemaReplacesOnlyTheOneOfTheOlderRows) {
    SavedReport report(staff(0));
    set(report, u"metadatatype=1");
    set(report, u"savemetadata=1");
    // The older f.xml does not refer to f.xsd, so that file belongs to somebody else and the save
    // must fail without touching either of the two.
    folder.write("f.xsd", "mine");
    folder.write("f.xml", "<rows/>");
    EXPECT_EQ(report.save(folder / "f.xml", RF_SAVE_XML), -1);
    EXPECT_EQ(folder.read("f.xsd") + folder.read("f.xml"), "mine<rows/>");
    // The second turn finds the schema written by the first, and since the older g.xml refers to
    // it, it may be replaced.
    for (int time = 0; time < 2; ++time)
        EXPECT_EQ(report.save(folder / "g.xml", RF_SAVE_XML), 1);
}

TEST_F(Xml, AFailureKeepsTheOlderFile) {
    // The failures come from different places: a tag that is not closed, an external entity, an
    // unknown encoding, an element name with a letter the encoding lacks, where no numeric
    // reference is allowed, and a subset whose text closes the document type early.
    const std::pair<std::u16string, std::string> cases[] = {
        {withTemplate(u"<r><a></r>"), "line 1"},
        {withTemplate(u"<!DOCTYPE r [<!ENTITY e SYSTEM '/etc/passwd'>]><r>&e;</r>"), "entity"},
        {withTemplate(u"<r/>", u"encoding=\"runes\""), "runes"},
        {withTemplate(u"<\u03A9/>", u"encoding=\"ISO-8859-1\""), "lacks a letter"},
        {withTemplate(u"<r/>", u"internalsubset=\"]><x\""), "document type"}};
    folder.write("f", "older");
    for (const auto& [settings, complaint] : cases) {
        const SavedReport report(staff(0) + settings);
        EXPECT_EQ(report.save(folder / "f", RF_SAVE_XML), -1);
        EXPECT_THAT(report.message(), HasSubstr(complaint));
    }

    SavedReport report(staff(1));
    addStaff(report);
    rlimit before = {};
    getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit is lowered. The hard limit keeps its value, as an ordinary process could
    // not raise it again afterwards.
    const rlimit fullDisk = {200, before.rlim_max};
    // Going over the limit sends SIGXFSZ, which by default ends the process. When it is ignored,
    // the write fails with an error that the save can report.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &fullDisk);
    // The results are stored and checked after the limit is lifted, because it holds for the whole
    // process, including test output that goes to a file.
    const int results[] = {report.save(folder / "f", RF_SAVE_XML), report.save(folder / "f", RF_SAVE_XSLFO)};
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);
    EXPECT_THAT(results, testing::Each(-1));
    EXPECT_EQ(folder.read("f"), "older");
    // One file means that the failed attempts left no partial or temporary file behind.
    EXPECT_EQ(folder.fileCount(), 1);
}

TEST_F(Xml, NumbersWithoutASignAreToldAsSuch) {
    TestDatabase database(TestDatabaseKind::mariaDb);
    // 65535 is the largest unsigned smallint and does not fit xs:short, which ends at 32767. The
    // column is declared as long, so the narrower type in the schema comes from the database.
    database.run(u"create table small (n smallint unsigned not null); insert into small values (65535)");
    std::u16string definition = tableOf(u"long n");
    // The last character of the table text is its closing parenthesis, so inserting before it puts
    // the select inside the table's settings.
    const SavedReport report(definition.insert(definition.size() - 1, u"retrieve=\"select n from small\""));
    report.instance->report->table->connection.login = database.login();
    ASSERT_EQ(report.instance->report->Retrieve(), 1);
    EXPECT_THAT(textOf(report, u"xmlschema"), HasSubstr(R"(name="n" type="xs:unsignedShort")"));
    expectValid(report);
}

class XmlOnDatabase : public Xml, public testing::WithParamInterface<TestDatabaseKind> {
protected:
    void SetUp() override {
        database.run(u"create table orders (id integer not null, price decimal(8,2), name varchar(9) not null);"
                     u"insert into orders values (1, 2.5, 'a'); insert into orders values (2, null, 'b');"
                     u"insert into orders values (3, 1, 'c')");
    }
    // The caller's text follows "from orders " and must bring the closing quote of the select
    // itself. It may go on with more table settings, as the nested report does with its arguments.
    static std::u16string orders(std::u16string_view rest) {
        std::u16string text = tableOf(u"number id, number price, char(9) name");
        text.insert(text.find(u"table("), u"rowframe(processing=0) ");
        return text.insert(text.size() - 1, u"retrieve=\"select id, price, name from orders " + std::u16string(rest));
    }
    void retrieve(const SavedReport& report) const {
        // The test folder serves as library, so a nested report is found by the name of a file
        // written there. Both assignments must come before Retrieve.
        report.instance->libraries = {ShrFromUtf8(folder.path)};
        report.instance->report->table->connection.login = database.login();
        // A failed ASSERT leaves this helper but not the test that called it, which goes on to its
        // own checks.
        ASSERT_GE(report.instance->report->Retrieve(), 0);
    }
    TestDatabase database{GetParam()};
};

TEST_P(XmlOnDatabase, TheDatabaseSaysTypesAndNullsUnlessTheRowsContradictIt) {
    SavedReport report(orders(u"order by id\""));
    retrieve(report);
    EXPECT_THAT(textOf(report, u"xmlschema"),
                HasSubstr(R"(<xs:element name="price" type="xs:decimal" nillable="true"/>)"
                          R"(<xs:element name="name" type="xs:string"/>)"));
    // The two databases describe an integer column differently, so either type is accepted, but
    // not a nillable one, since the column is declared not null.
    EXPECT_THAT(textOf(report, u"xmlschema"), testing::ContainsRegex(R"re(name="id" type="xs:(int|decimal)"/>)re"));
    expectValid(report);
    // These rows break what the database promised: a null where none is allowed, a number with an
    // exponent, which xs:decimal cannot hold, and a fraction for an integer column. The schema has
    // to widen to fit them.
    report.add({nullptr, u"1e+30", nullptr});
    report.add({u"0.5", nullptr, nullptr});
    expectValid(report);
}

TEST_P(XmlOnDatabase, AFieldThatRepeatsAColumnHasItsType) {
    database.run(u"create table parts (size smallint not null, made date not null);"
                 u"insert into parts values (5, '2024-02-29')");
    std::u16string definition = tableOf(u"number size, date made");
    definition.insert(definition.size() - 1, u"retrieve=\"select size, made from parts\"");
    // The field day is written as a date in spite of its format, because the type comes from the
    // column it repeats.
    SavedReport report(definition + u" compute(band=detail name=again expression=\"size\"" + kPlace +
                       u") compute(band=detail name=day expression=\"made\" format=\"yy\"" + kPlace + u")" +
                       withTemplate(u"<r><p __cvband='detail'><a>again</a><d>day</d></p></r>"));
    retrieve(report);
    const bool isSqlite = GetParam() == TestDatabaseKind::sqlite; // its integers have any size
    EXPECT_THAT(textOf(report, u"xmlschema"),
                HasSubstr(R"(name="a" type=")" + std::string(isSqlite ? "xs:decimal" : "xs:short") +
                          R"("/><xs:element name="d" type="xs:date"/>)"));
    expectValid(report);
    // 40000 is beyond the 32767 of a smallint, so the type seen above can no longer describe this
    // row.
    report.add({u"40000", u"2024-03-01"});
    expectValid(report);
}

TEST_P(XmlOnDatabase, AProcedureIsDescribedWithoutRunningAgain) {
    // SQLite has no stored functions or sequences, so there is nothing to check and the test
    // passes at once.
    if (GetParam() == TestDatabaseKind::sqlite)
        return;
    // Each run of the function draws a number from the sequence, which makes the sequence a
    // counter of its runs. One retrieve leaves it at 1, and a second run to learn the types would
    // move it to 2.
    database.run(u"create sequence calls; create function drawn() returns table (id integer) as "
                 u"'select nextval(''calls'')::integer' language sql");
    std::u16string definition = tableOf(u"number id");
    const SavedReport report(definition.insert(definition.size() - 1, u"procedure=\"execute drawn\""));
    retrieve(report);
    EXPECT_THAT(textOf(report, u"xmlschema"), HasSubstr(R"(name="id" type="xs:int")"));
    expectValid(report);
    EXPECT_EQ(database.query(u"select last_value from calls"), "1\n");
}

TEST_P(XmlOnDatabase, APaintedSelectThatCannotBeBuiltIsReported) {
    std::u16string definition = tableOf(u"number id");
    // Nothing is retrieved here. Asking for the schema alone leads to the select, and when that
    // cannot be built the number column falls back to xs:double.
    const SavedReport report(definition.insert(definition.size() - 1, u"retrieve=\"CVSELECT(nonsense\""));
    report.instance->report->table->connection.login = database.login();
    EXPECT_THAT(textOf(report, u"xmlschema"), HasSubstr("xs:double"));
    EXPECT_EQ(report.message(), "Arguments for select are invalid or incomplete.");
}

TEST_P(XmlOnDatabase, NestedReportsStandInTheirElements) {
    // The inner select takes the id of the outer row as n. For id 1 no row has a smaller id, so
    // below is empty, and for id 2 it holds the row with id 1.
    folder.write("lesser.srf", ShrToUtf8(orders(u"where id < :n order by id\" arguments=((\"n\", number))")));
    folder.write("all.srf", ShrToUtf8(orders(u"order by id\"") +
                                      withTemplate(u"<x n='~trowcount()'><id __cvband='detail'>name</id></x>")));
    const std::u16string objects = u" report(band=detail name=kids dataobject=\"lesser\" nest_arguments=((\"id\"))" +
                                   kPlace + u") report(band=detail name=whole dataobject=\"all\"" + kPlace + u")";
    // The element of the outer template replaces the root of the nested report and takes over its
    // attributes, so x with n="3" becomes w with n="3".
    const std::u16string xml = u"<r><o __cvband='detail'><id>id</id><below>kids</below><w>whole</w></o></r>";
    for (const std::u16string& options : {std::u16string(), namespaceOption(u"s")}) {
        const SavedReport report(orders(u"order by id\"") + objects + withTemplate(xml, options));
        retrieve(report);
        EXPECT_THAT(textOf(report),
                    StartsWith(R"(<r><o><id>1</id><below/><w n="3"><id>a</id><id>b</id><id>c</id></w></o>)"
                               "<o><id>2</id><below><lesser_row><id>1</id><price>2.5</price>"
                               "<name>a</name></lesser_row></below>"))
            << report.message();
        expectValid(report);
    }
    // This report has no template or select of its own and consists of the nested one, whose
    // element is called after its dataobject, all.
    const SavedReport composite(u"release 25; rowframe(processing=5) table(column=(type=char(1) name=a dbname=\"a\") "
                                u"unbound=\"yes\") report(band=detail name=whole dataobject=\"all\"" +
                                kPlace + u")");
    retrieve(composite);
    EXPECT_EQ(textOf(composite), R"(<data><all n="3"><id>a</id><id>b</id><id>c</id></all></data>)");
    expectValid(composite);
}

// MariaDB is not among the values, so the tests above run on SQLite and PostgreSQL, and the one
// for unsigned numbers opens its own database.
INSTANTIATE_TEST_SUITE_P(Database, XmlOnDatabase, testing::Values(TestDatabaseKind::sqlite, TestDatabaseKind::postgres),
                         testDatabaseName);

} // namespace
