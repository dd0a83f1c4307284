// Documents of an office program, which reads them again after somebody has written in them here.
#include "tests/rf/hosted/hosted.h"

#include <filesystem>
#include <map>
#include <set>

namespace {

// The profile lies in the test's own folder, as the shell fills in $PWD after outputOf has changed
// to it. The text ends where the target format and the files have to follow.
const std::string kOffice = "soffice -env:UserInstallation=file://$PWD/profile --headless --convert-to ";

// A tilde goes before quotes and tildes, so a"b~ becomes "a~"b~~" and reads back unchanged.
std::string asLiteral(std::string_view text) {
    std::string literal = "\"";
    for (const char c : text)
        literal += c == '"' || c == '~' ? std::string{'~', c} : std::string{c};
    return literal + '"';
}

// Types into each document, then lets the office program read both the untouched and the edited
// file. With the typed letters taken out, the two readings must be the same.
TEST(Documents, StayAsTheyAreAroundWhatIsTyped) {
    const Folder folder;
    outputOf(folder, "mkdir after && cp $ROWFRAME_SOURCES/tests/fuzz/seeds/rich_text/office other.rtf && python3 "
                     "$ROWFRAME_SOURCES/tests/rf/hosted/documents.py && " +
                         kOffice + "rtf *.fodt");
    int documents = 0;
    for (const auto& entry : std::filesystem::directory_iterator(folder.path)) {
        if (entry.path().extension() != ".rtf")
            continue;
        const std::string name = entry.path().filename();
        Form form(formOf({{"note", "char(900000)", "richedit.autoselect=no"}},
                         "data(" + asLiteral(folder.read(name)) + ")", {}, 60));
        // Spreads up to 40 letters over the text, three characters apart, so that they fall into
        // differently formatted places.
        for (int i = 0; i < 40; ++i) {
            form.type(u"Q");
            form.press("Right, Right, Right");
        }
        // Brings the edit into the item, from which the next line reads it.
        form.send(RFM_ACCEPTTEXT);
        folder.write("after/" + name, form.item(1, 1));
        ++documents;
    }
    // Without this the test would pass on an empty folder.
    EXPECT_GE(documents, 10);
    // Where an empty line is written otherwise, numbers are drawn by lot, or the moment is told, nothing has changed.
    const std::string differences =
        outputOf(folder, kOffice + "fodt --outdir read *.rtf && " + kOffice + "fodt --outdir reread after/*.rtf && " +
                             R"(grep -c Q reread/*.fodt && sed -i -E 's/Q//g; s/^ +//; s,></text:p>,/>,g;)"
                             R"( s/(xml:id|text:date-value)="[^"]*"//g; /Rsid|<meta:/d' read/*.fodt reread/*.fodt &&)"
                             " (diff -r read reread | cut -c1-300 >differences; cat differences)");
    EXPECT_THAT(folder.read("differences"), "") << differences;
}

struct Place {
    double x, y;
};

// Of the words in the upper half of the first page that stand there once.
std::map<std::string, Place> placesOfWords(const Folder& folder, const std::string& pdf) {
    std::map<std::string, Place> places;
    std::set<std::string> several;
    std::istringstream lines(outputOf(folder, "pdftotext -l 1 -bbox " + pdf + " -"));
    for (std::string line; std::getline(lines, line);) {
        Place place = {};
        char word[100] = {};
        // Skipped fields do not count, so 3 means two coordinates and a word. The width of 99
        // leaves room for the closing zero. A word that cannot be added is already there and is
        // noted as repeated.
        if (std::sscanf(line.c_str(), " <word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%*f\" yMax=\"%*f\">%99[^<]", &place.x,
                        &place.y, word) == 3 &&
            place.y < 400 && std::strlen(word) > 1 && !places.emplace(word, place).second)
            several.insert(word);
    }
    // Repeated words go only at the end; removed earlier, a third occurrence would be taken for a
    // single one.
    std::erase_if(places, [&](const auto& word) { return several.contains(word.first); });
    return places;
}

TEST(Documents, StandOnPaperWhereTheOfficeProgramPutsThem) {
    const Folder folder;
    const std::vector<std::string> names = {"letterhead", "lists",   "table",  "from_right",
                                            "styles",     "remarks", "address"};
    outputOf(folder, "python3 $ROWFRAME_SOURCES/tests/rf/hosted/documents.py && " + kOffice + "rtf *.fodt && " +
                         kOffice + "pdf *.rtf");
    for (const std::string& name : names) {
        const HostedReport report(u"release 25; rowframe(units=1 processing=7 richtext.initialfile=\"" +
                                  ShrFromUtf8(folder.path + "/" + name) +
                                  u".rtf\") table(column=(type=char(9) name=name dbname=\"name\")) data(\"Ann\")");
        ASSERT_GE(rfSavePdf(report.window, (folder / "ours.pdf").c_str()), 0);
        const std::map<std::string, Place> ours = placesOfWords(folder, "ours.pdf");
        const std::map<std::string, Place> theirs = placesOfWords(folder, name + ".pdf");
        // Guards against a page without usable words, on which the loop below would check nothing.
        EXPECT_GE(theirs.size(), 3u) << name;
        for (const auto& [word, place] : theirs) {
            const auto found = ours.find(word);
            ASSERT_NE(found, ours.end()) << name << ": " << word;
            // In PDF points, with a little more room vertically than horizontally.
            EXPECT_NEAR(found->second.x, place.x, 6) << name << ": " << word;
            EXPECT_NEAR(found->second.y, place.y, 8) << name << ": " << word;
        }
    }
}

} // namespace
