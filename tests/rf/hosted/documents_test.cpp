// Documents of an office program, which reads them again after somebody has written in them here.
#include "tests/rf/hosted/hosted.h"

#include <filesystem>

namespace {

const std::string kOffice = "soffice -env:UserInstallation=file://$PWD/profile --headless --convert-to ";

std::string asLiteral(std::string_view text) {
    std::string literal = "\"";
    for (const char c : text)
        literal += c == '"' || c == '~' ? std::string{'~', c} : std::string{c};
    return literal + '"';
}

TEST(Documents, StayAsTheyAreAroundWhatIsTyped) {
    const Folder folder;
    outputOf(folder,
             "mkdir after && python3 $ROWFRAME_SOURCES/tests/rf/hosted/documents.py && " + kOffice + "rtf *.fodt");
    int documents = 0;
    for (const auto& entry : std::filesystem::directory_iterator(folder.path)) {
        if (entry.path().extension() != ".rtf")
            continue;
        const std::string name = entry.path().filename();
        Form form(formOf({{"note", "char(900000)", "richedit.autoselect=no"}},
                         "data(" + asLiteral(folder.read(name)) + ")", {}, 60));
        for (int i = 0; i < 40; ++i) {
            form.type(u"Q");
            form.press("Right, Right, Right");
        }
        form.send(RFM_ACCEPTTEXT);
        folder.write("after/" + name, form.item(1, 1));
        ++documents;
    }
    EXPECT_GE(documents, 10);
    // Where an empty line is written otherwise, numbers are drawn by lot, or the moment is told, nothing has changed.
    const std::string differences =
        outputOf(folder, kOffice + "fodt --outdir read *.rtf && " + kOffice + "fodt --outdir reread after/*.rtf && " +
                             R"(grep -c Q reread/*.fodt && sed -i -E 's/Q//g; s/^ +//; s,></text:p>,/>,g;)"
                             R"( s/(xml:id|text:date-value)="[^"]*"//g; /Rsid|<meta:/d' read/*.fodt reread/*.fodt &&)"
                             " (diff -r read reread | cut -c1-300 >differences; cat differences)");
    EXPECT_THAT(folder.read("differences"), "") << differences;
}

} // namespace
