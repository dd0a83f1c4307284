// Every kind of object and of report, through every way that leads out of the engine.
#include "examples/table_control.h"
#include "include/rowframe/accessibility.h"
#include "include/rowframe/design.h"
#include "include/rowframe/hosted.h"
#include "include/rowframe/paths.h"
#include "include/rowframe/storage.h"
#include "tests/rf/files/saved_report.h"
#include "tests/support/test_database.h"

#include <QAccessible>
#include <fstream>
#include <gmock/gmock.h>
#include <sstream>

namespace {

// `shows` is what a reader finds on the page, `name` the object that shows it.
struct Example {
    // Also becomes the name of the test, with underscores for spaces, so it must be unique among
    // the examples.
    std::string kind;
    int type;
    // The settings go inside the parentheses of rowframe(...), the statements after them;
    // definition() joins the two.
    std::string settings, statements, name, shows;
    // Words from html, xhtml, xml, xslfo and reader. Each needs a space after it, the last one
    // too, because isMadeOf looks for the word together with that space.
    std::string leavesOut = {}; // outputs that are not made of it
};

const std::string kBands = "header(height=20) detail(height=60) footer(height=0) summary(height=0) ";
// The order of the columns gives the numbers that objects refer to by id: 1 is id, 2 is name, 3 is
// body and 4 is sign. A column put in between would shift those in the examples below.
const std::string kTable = R"(table(column=(type=long name=id dbname="people.id" key=yes update=yes)
    column=(type=char(20) name=name dbname="people.name" update=yes)
    column=(type=blob name=body dbname="people.body") column=(type=blob name=sign dbname="people.sign")
    retrieve="select id, name from people order by id" update="people") )";
// Has a space at both ends, so it can stand between other attributes or before a closing
// parenthesis.
const std::string kPlace = R"( x="0" y="0" width="200" height="50" )";
const std::string kName = "column(band=detail name=who id=2 tabsequence=10" + kPlace + ") ";

// What an example shows comes from the first row of the fixture's table: the compute joins 'Dear '
// and Ada, and the nested report gets the id 1 as its argument and answers "Child of 1". The ink
// example looks for Ada from the column beside it, since the sign column holds null in both rows.
const Example kExamples[] = {
    {"column", RF_OBJECT_COLUMN, "", kBands + kTable + kName, "who", "Ada"},
    {"compute", RF_OBJECT_COMPUTE, "",
     kBands + kTable + "compute(band=detail name=field expression=\"'Dear ' + name\"" + kPlace + ")", "field",
     "Dear Ada", "xml "},
    {"graph", RF_OBJECT_GRAPH, "",
     "header(height=0) detail(height=0) footer(height=0) summary(height=300) " + kTable +
         R"(graph(band=summary name=chart graphtype="7" title="Visits" category="name" values="id" x="0" y="0" width="300" height="280"))",
     "chart", "Visits", "xml xslfo "},
    {"graph report", RF_OBJECT_GRAPH, "processing=3",
     "header(height=0) detail(height=300) footer(height=0) summary(height=0) " + kTable +
         R"(graph(band=background name=chart graphtype="7" title="Visits" category="name" values="id" x="0" y="0" width="300" height="280"))",
     "chart", "Visits", "xml xslfo "},
    {"nested report", RF_OBJECT_REPORT, "",
     kBands + kTable + "report(band=detail name=kin dataobject=\"kin\" nest_arguments=((\"id\"))" + kPlace + ")", "kin",
     "Child of 1", "html xml xslfo "},
    {"composite", RF_OBJECT_REPORT, "processing=5",
     "header(height=0) detail(height=80) table(column=(type=char(1) name=nothing dbname=\"nothing\") unbound=\"yes\") "
     "report(band=detail name=people dataobject=\"people\"" +
         kPlace + ")",
     "people", "Ada", "html xslfo "},
    {"tree", RF_OBJECT_COLUMN, "processing=8",
     kBands + kTable +
         "group(level=1 header.height=20 trailer.height=0 by=(\"name\")) tree(type=1 indent=20 defaultexpandtolevel=2) "
         "column(band=header.1 name=who id=2 x=\"20\" y=\"0\" width=\"90\" height=\"18\") column(band=detail "
         "name=number id=1 x=\"40\" y=\"0\" width=\"90\" height=\"18\")",
     "who", "Ada"},
    {"crosstab", RF_OBJECT_COLUMN, "processing=4 crosstab.dynamic=yes",
     kBands + "table(column=(type=char(20) name=name dbname=\"name\") column=(type=long name=id dbname=\"id\") "
              "retrieve=\"select name, id from people order by id\" sort=\"name A\") "
              "crosstab(band=foreground crosstabonly=yes sourcenames=\"name, id\" rows=\"name\" columns=\"id\" "
              "values=\"sum(id for crosstab)\") "
              "column(band=detail name=name id=1 x=\"0\" y=\"0\" width=\"90\" height=\"18\") "
              "column(band=detail name=id id=2 x=\"100\" y=\"0\" width=\"90\" height=\"18\")",
     "name", "Ada"},
    {"letter", RF_OBJECT_COLUMN, "processing=7",
     R"(detail(text="{\rtf1 Dear {\field{\*\fldinst MERGEFIELD name}{\fldrslt }}\par}") )" + kTable +
         "column(name=name id=2 tabsequence=10) ",
     "name", "Dear Ada", "html xhtml xml xslfo "},
    {"rich text column", RF_OBJECT_COLUMN, "",
     kBands + kTable + "column(band=detail name=who id=2 tabsequence=10 richedit.autoselect=no" + kPlace + ") ", "who",
     "Ada", "reader "},
    {"blob", RF_OBJECT_BLOB, "",
     kBands + kTable + kName +
         "tableblob(band=detail filetype=\"rtf\" name=paper id=3 table=\"people\" keyclause=\"id = :id\" x=\"210\" "
         "y=\"0\" "
         "width=\"200\" height=\"50\")",
     "paper", "Paper of Ada", "html xhtml xml xslfo "},
    {"ink", RF_OBJECT_INKPIC, "",
     kBands + kTable + kName +
         "inkpic(band=detail name=signature id=4 table=\"people\" keyclause=\"id = :id\" backimage=\"\" x=\"210\" "
         "y=\"0\" width=\"200\" height=\"50\")",
     "signature", "Ada", "reader "},
    {"hosted control", RF_OBJECT_OLE, "", kBands + kTable + "ole(band=header name=box target=\"name\"" + kPlace + ")",
     "box", "Ada", "html xhtml xslfo "},
};

// GoogleTest finds this by its name and the namespace of Example, and prints the kind instead of
// the bytes of the struct when a test fails.
void PrintTo(const Example& example, std::ostream* out) {
    *out << example.kind;
}

// Returns what the command writes to its standard output. The loop ends when fread gives 0, and
// the pointer's deleter closes the pipe; the exit status is not looked at, so a command that fails
// shows itself by missing text.
std::string run(const std::string& command) {
    std::string output;
    std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "r"), pclose);
    for (char part[4096]; const size_t length = fread(part, 1, sizeof part, pipe.get());)
        output.append(part, length);
    return output;
}

// Gives each test its own folder, database and an opened report that already has its rows. Tests
// that need a report without rows or connection make another one with open().
class Crossings : public testing::TestWithParam<Example> {
protected:
    Crossings() {
        register_table_controls();
        // Bob has neither a body nor a signature, so the second row also takes blobs that are null
        // through the outputs.
        database.run(u"create table people (id integer primary key, name varchar(20), body blob, sign blob); "
                     u"insert into people values (1, 'Ada', '{\\rtf1 Paper of Ada}', null), (2, 'Bob', null, null)");
        transaction = database.connect();
        // The definitions are written before the report opens, as the examples name them by
        // dataobject. This one takes a number and makes text of it in the select, so its row shows
        // which argument arrived.
        define("kin", kBands + "table(column=(type=char(20) name=says dbname=\"says\") arguments=((\"of\", number)) "
                               "retrieve=\"select 'Child of ' || :of as says\") "
                               "column(band=detail name=says id=1 x=\"0\" y=\"0\" width=\"150\" height=\"18\")");
        define("people", kBands + kTable + kName);
        report = open(definition());
        // The report needs its connection before it can retrieve.
        rfSetTrans(report->window, transaction.get());
        // Not an ASSERT, because those return from the function and a constructor does not allow
        // that.
        EXPECT_GE(rfRetrieve(report->window, nullptr, 0), 0);
        // The control is put in at run time and is no part of definition(), so reports that a test
        // opens from that text have an empty box.
        if (GetParam().type == RF_OBJECT_OLE)
            rfOleEmbed(report->window, u"box", u"Table", nullptr, 0);
    }

    std::string definition() const {
        return "release 25; rowframe(units=1 " + GetParam().settings + ") " + GetParam().statements;
    }
    void define(const std::string& name, const std::string& statements) const {
        // The stream is a temporary that closes at the end of the statement, so the file is
        // complete before anyone reads it.
        std::ofstream(folder.path + "/" + name + ".srf") << "release 25; rowframe(units=1) " << statements;
    }
    // Makes a report from the text and tells it where the .srf files lie, but neither connects it
    // nor retrieves.
    std::unique_ptr<HostedReport> open(const std::string& text) const {
        auto opened = std::make_unique<HostedReport>(ShrFromUtf8(text));
        // Kept in a variable because the array below only points to its characters, which must
        // last through the call.
        const std::u16string library = folder / "";
        const char16_t* const libraries[] = {library.c_str()};
        rfSetLibrary(opened->instance, libraries, 1);
        return opened;
    }
    // For the compute, "xml " is found in its list, so xml is not made of it; "html " is not
    // found, so html is.
    static bool isMadeOf(const std::string& output) {
        return GetParam().leavesOut.find(output + ' ') == std::string::npos;
    }
    // Takes the text back out of a PDF, so a test sees what a reader of the page would. Each call
    // writes the same file again, and the text is returned before the next one does.
    std::string printed(RFWindow window) const {
        EXPECT_GE(rfSavePdf(window, (folder / "report.pdf").c_str()), 0);
        return run("pdftotext -layout '" + folder.path + "/report.pdf' -");
    }
    std::string saved(const char* name, int type) const {
        EXPECT_GT(rfSaveAs(report->window, (folder / name).c_str(), type, RF_UTF8), 0);
        return folder.read(name);
    }

    // Members go in reverse order: first the report, then its connection, then the database, and
    // the folder with the files last.
    const Folder folder;
    TestDatabase database{TestDatabaseKind::sqlite};
    std::unique_ptr<CVTransaction> transaction;
    std::unique_ptr<HostedReport> report;
};

TEST_P(Crossings, PagesAndWindows) {
    EXPECT_THAT(printed(report->window), testing::HasSubstr(GetParam().shows));
    std::vector<uint32_t> pixels(400 * 200, 0xFFFFFFFF);
    // 1600 is the length of a row in bytes, 400 pixels of four bytes, and has to change with the
    // width.
    const RFCanvas canvas{pixels.data(), 400, 200, 1600};
    rfPaintDC(report->window, &canvas, nullptr);
    // The canvas starts white, so its lowest bytes are 0xFF and a report that paints nothing
    // counts 0. More than 20 dark pixels mean that something was drawn, not that it is the right
    // thing.
    EXPECT_GT(std::ranges::count_if(pixels, [](uint32_t pixel) { return (pixel & 0xFF) < 0x80; }), 20);
}

TEST_P(Crossings, ReportFilesOpenWithoutTheirDatabase) {
    const std::string before = printed(report->window);
    ASSERT_GE(rfSaveAs(report->window, (folder / "a.kvr").c_str(), RF_SAVE_REPORT, 0), 0);
    // With the definitions gone, nested reports have to come from the saved file itself.
    std::filesystem::remove(folder.path + "/kin.srf");
    std::filesystem::remove(folder.path + "/people.srf");
    RFInstance* loaded = rfLoadFile((folder / "a.kvr").c_str(), nullptr);
    ASSERT_TRUE(loaded);
    // This window gets neither a transaction nor a library, so rows and nested reports can come
    // from nowhere but the file.
    const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, loaded);
    EXPECT_GE(rfLoadData((folder / "a.kvr").c_str(), window), 0);
    rfLoadDataOle((folder / "a.kvr").c_str(), loaded);
    // Compares the whole text, not just what the example shows, so a lost second row is noticed,
    // too.
    EXPECT_EQ(printed(window), before);
    rfFree(loaded);
}

TEST_P(Crossings, LibrariesKeepTheDefinition) {
    RFStorage* storage = nullptr;
    const std::u16string library = folder / "a.cvl";
    ASSERT_EQ(CVStgCreateDocfile(library.c_str(), 0, 0, &storage), 0);
    // The new library is committed and let go first; rfSaveLibrary then opens it by its path.
    storage->functions->Commit(storage, 0);
    storage->functions->Release(storage);
    const auto fresh = open(definition());
    ASSERT_EQ(rfSaveLibrary(fresh->instance, library.c_str(), u"entry"), 1);
    const char16_t* const libraries[] = {library.c_str()};
    RFInstance* loaded = rfLoadLibrary(libraries, 1, u"entry", nullptr);
    ASSERT_TRUE(loaded);
    const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, loaded);
    char16_t* syntax = rfDescribe(window, u"rowframe.syntax");
    // Both sides are the engine's own wording of the definition. The text of definition() would
    // not do, as the engine may write the same thing differently.
    EXPECT_EQ(ShrToUtf8(syntax), fresh->describe(u"rowframe.syntax"));
    // The text from rfDescribe is the caller's to give back, here while its window still exists.
    rfStgFree(window, syntax);
    rfFree(loaded);
}

TEST_P(Crossings, DesignToolsPathsAndReadersFindTheObject) {
    RFInfoContext context = {};
    RFRegionInfo region = {};
    std::vector<int> types;
    rfInfoBegin(report->instance, &context);
    // The outer loop goes from region to region and the inner one through the objects of the
    // current region. The context carries the position of both, so it must stay the same from
    // rfInfoBegin to rfInfoEnd.
    for (int more = rfInfoRegionFirst(&context, &region); more; more = rfInfoRegionNext(&context, &region))
        for (const void* object = rfInfoGetFirstObject(&context); object; object = rfInfoGetNextObject(&context))
            types.push_back(rfInfoGetObjectType(&context, object));
    rfInfoEnd(&context);
    EXPECT_THAT(types, testing::Contains(GetParam().type));

    const std::u16string name = ShrFromUtf8(GetParam().name);
    EXPECT_EQ(report->describe((name + u".name").c_str()), GetParam().name);
    // The storage of the object comes first in the path, then the object's name.
    // rfDestroyObjectStorage takes the whole call, so the array must outlive it.
    RFHostValue path[] = {{.pointer = rfCreateObjectStorage(report->window, nullptr, nullptr), .type = RF_TYPE_OBJECT},
                          {.text = name.c_str(), .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT},
                          {.long_integer = 0, .form = RF_FORM_LONG, .type = RF_TYPE_LONG}};
    RFCall call = {.arguments = path, .count = 3};
    EXPECT_EQ(rfGetProperty(&call), 1);
    rfDestroyObjectStorage(&call);
    rfEndCall(&call);

    // This report gets no library and no embedded control. What follows looks for the name of the
    // object, not for what it shows.
    const HostedReport seen(ShrFromUtf8(definition()), 0);
    rfSetTrans(seen.window, transaction.get());
    rfRetrieve(seen.window, nullptr, 0);
    const auto* root = static_cast<QAccessibleInterface*>(CreateRowframeProvider(seen.window));
    ASSERT_TRUE(root);
    // Collects the direct children as name=value with a space between them; the text is printed if
    // the check fails.
    std::string told;
    for (int i = 0; i < root->childCount(); ++i)
        told += root->child(i)->text(QAccessible::Name).toStdString() + "=" +
                root->child(i)->text(QAccessible::Value).toStdString() + " ";
    EXPECT_EQ(told.find(GetParam().name) != told.npos, isMadeOf("reader")) << told;
}

TEST_P(Crossings, WebPagesAndDocuments) {
    ASSERT_EQ(report->modify(u"rowframe.htmlrf=no rowframe.htmlgen.htmlversion='4.0' rowframe.htmlgen.displayonly=yes "
                             u"rowframe.htmlgen.rendergraph=yes"),
              "");
    // Style sheets and scripts go to the folder of the test, which is removed along with it.
    for (const std::u16string kind : {u"css", u"js"})
        ASSERT_EQ(report->modify((u"rowframe." + kind + u"gen.resourcebase='/r' rowframe." + kind +
                                  u"gen.publishpath='" + folder / "" + u"'")
                                     .c_str()),
                  "");
    // A graph reaches web pages as an embedded picture, so its title is not there as text and the
    // picture's prefix is looked for instead.
    const bool isGraph = GetParam().type == RF_OBJECT_GRAPH;
    for (const std::string output : {"html", "xhtml", "xml", "xslfo"}) {
        const std::string text = report->describe(ShrFromUtf8("rowframe.data." + output).c_str());
        const bool isThere = text.find(isGraph ? "data:image/png" : GetParam().shows) != text.npos;
        // Checks both ways: an output that starts to show an object it used to leave out fails
        // here until the word is taken from leavesOut.
        EXPECT_EQ(isThere, isMadeOf(output)) << output << "\n" << text.substr(0, 2000);
    }
}

// Names of tests may hold letters, digits and underscores but no spaces, so "graph report" becomes
// graph_report.
INSTANTIATE_TEST_SUITE_P(Of, Crossings, testing::ValuesIn(kExamples), [](const auto& info) {
    std::string name = info.param.kind;
    std::ranges::replace(name, ' ', '_');
    return name;
});

} // namespace
