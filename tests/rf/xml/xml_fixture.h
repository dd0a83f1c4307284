// Reports with templates, and xmllint as the judge of what they write.
#pragma once

#include "rf/engine/report/rowframe.h"
#include "runtime/text/code_page.h"
#include "tests/rf/files/saved_report.h"

#include <cstdio>

// What the command printed, and "failed" behind it unless it succeeded.
inline std::string outputOf(const std::string& command) {
    // The parentheses make the redirection cover the whole command. Without them, in `cd x &&
    // tool` the error output of `cd` alone would escape, because `2>&1` would belong to the last
    // part.
    std::FILE* pipe = popen(("(" + command + ") 2>&1").c_str(), "r");
    std::string output;
    for (int c; (c = std::fgetc(pipe)) != EOF;)
        output += char(c);
    // pclose gives the exit state of the shell, and zero stands for success. The word follows the
    // output without a line break, so callers can look for it at the very end, as with "failed$".
    return pclose(pipe) == 0 ? output : output + "failed";
}

// Chosen for export and import.
inline std::u16string withTemplate(std::u16string_view xml, std::u16string_view more = {}) {
    // The XML becomes a quoted value within the definition, so its own quotes have to be escaped.
    // What `more` holds lands inside the parentheses of the template, behind its xml.
    return u" export.xml(usetemplate=\"t\" template=(name=\"t\" xml=\"" + rfSyntaxEscapeText(xml) + u"\" " +
           std::u16string(more) + u")) import.xml(usetemplate=\"t\") ";
}

inline std::u16string namespaceOption(std::u16string_view prefix) {
    return u"options=\"<options><schema><rootname>all</rootname><prefix>" + std::u16string(prefix) +
           u"</prefix><uri>urn:staff</uri></schema></options>\"";
}

inline const std::u16string kPlace = u" x=\"0\" y=\"0\" width=\"200\" height=\"60\" ";

// The columns that the groups go by are not the first ones.
inline std::u16string staff(int groups) {
    // The columns are numbered from 1, so a to d have the ids 3 to 6.
    std::u16string text = tableOf(u"long id, char(20) name, char(9) a, char(9) b, char(9) c, char(9) d");
    for (int level = 1; level <= groups; ++level) {
        // Level 1 goes by a and shows id 3, level 4 goes by d and shows id 6. More than four
        // groups would name a column that the table lacks; none gives the bare table.
        const std::u16string column(1, char16_t(u'a' + level - 1));
        text += u" group(level=" + ShrIntegerText(level) + u" by=(\"" + column + u"\")) column(band=detail id=" +
                ShrIntegerText(level + 2) + kPlace + u"name=" + column + u")";
    }
    return text;
}

// From the third row on, one level changes at a time, from the innermost outwards: d, then c, then
// b, then a. The missing name, the missing b and the name with markup signs test nulls and
// escaping.
inline void addStaff(SavedReport& report) {
    report.add({u"1", u"Ann", u"A", u"B", u"C", u"D"});
    report.add({u"2", nullptr, u"A", u"B", u"C", u"D"});
    report.add({u"3", u"Cy & <Co>", u"A", u"B", u"C", u"E"});
    report.add({u"4", u"Di", u"A", u"B", u"F", u"E"});
    report.add({u"5", u"Ed", u"A", u"G", u"F", u"E"});
    report.add({u"6", u"Flo", u"H", nullptr, u"F", u"E"});
}

class Xml : public Files {
protected:
    // "data.xml" and its like, without the declaration.
    static std::string textOf(const SavedReport& report, std::u16string_view what = u"xml") {
        const std::string text = report.describe((u"rowframe.data." + std::u16string(what)).c_str());
        // The two characters of "?>" are skipped as well. Text without a declaration comes back
        // whole.
        return text.substr(text.find("?>") == text.npos ? 0 : text.find("?>") + 2);
    }
    static void set(const SavedReport& report, const std::u16string& setting) {
        EXPECT_EQ(report.modify((u"rowframe.export.xml." + setting).c_str()), "");
    }
    std::string run(const std::string& command) const { return outputOf("cd " + folder.path + " && " + command); }

    // With a schema and with a DTD, inline and apart, indented and not: xmllint finds nothing, and then `check` runs
    // while the rows are in "rows.xml".
    void expectValid(const SavedReport& report, const std::function<void()>& check = {}) const {
        // A schema inside the file is the first child of the root and the rows are the second.
        // They are taken apart, since xmllint wants the schema as a file of its own.
        const std::string taken = "xmllint --xpath '/*/*[1]' rows.xml >in.xsd && xmllint --xpath '/*/*[2]' rows.xml "
                                  ">in.xml && xmllint --noout --schema in.xsd in.xml";
        // With a schema xmllint reports success in words on the error output, which outputOf
        // catches; with a DTD it stays silent. So the expected verdict differs, and a failure
        // would add "failed" to either.
        const std::tuple<std::u16string, std::u16string, std::string, std::string> ways[] = {
            {u"1", u"0", taken, "in.xml validates\n"},
            {u"1", u"1", "xmllint --noout --schema rows.xsd rows.xml", "rows.xml validates\n"},
            {u"2", u"0", "xmllint --noout --valid rows.xml", ""},
            {u"2", u"1", "xmllint --noout --valid rows.xml", ""}};
        for (const auto& [type, isApart, judge, verdict] : ways) {
            set(report, u"metadatatype=" + type);
            set(report, u"savemetadata=" + isApart);
            set(report, u"includewhitespace=" + isApart);
            run("rm -f rows.*"); // a schema that older rows do not name would stay
            ASSERT_EQ(report.save(folder / "rows.xml", RF_SAVE_XML), 1) << report.message();
            SCOPED_TRACE(ShrToUtf8(ShrDecodeText(folder.read("rows.xml"))).substr(0, 3000));
            EXPECT_EQ(run(judge), verdict);
            if (check)
                check();
        }
        set(report, u"metadatatype=0");
        set(report, u"includewhitespace=0");
    }

    void expectRoundTrip(const SavedReport& report, const std::u16string& definition) const {
        // The copy is imported inside the check, so the round trip is made for the four ways of
        // writing the metadata while their file is still there.
        expectValid(report, [&] {
            SavedReport copy(definition);
            const int rows = rfRowCount(report.window, RF_PRIMARY);
            // An import without rows answers with its own code and not with 0.
            EXPECT_EQ(copy.import(folder / "rows.xml", RF_IMPORT_BY_ENDING), rows > 0 ? rows : RF_IMPORT_NO_ROWS);
            EXPECT_EQ(copy.values(), report.values());
        });
    }
};
