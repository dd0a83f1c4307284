// Whatever sizes, places and settings a report is given, and however its window is driven meanwhile, it can be painted
// and printed in any script, and that comes to an end. Every byte of the input is a choice.
#include "runtime/text/text.h"
#include "tests/fuzz/choices.h"

#include <rowframe.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <rowframe/editing.h>
#include <rowframe/interfaces.h>
#include <string>
#include <unistd.h>
#include <vector>

namespace {

// Builds a report from the tables of fragments below, opens it in a window and drives it with up
// to forty random steps. Choices turns the input into picks: anyDefinition joins fragments into a
// definition, Library writes the child reports to disk, and doSomething changes, paints, clicks,
// prints or exports the window. The picks are drawn from one stream, so adding a draw, moving one
// or resizing a table changes what a saved input means from that point on. The steps share the
// window, and what one changes stays for the next.
constexpr const char* kStyles[] = {
    "processing=0",
    "processing=1",
    "processing=0 rows_per_detail=3",
    "processing=0 print.columns=2 print.columns.width=150",
    "processing=2 label.width=120 label.height=60 label.rows=3 label.columns=2",
    "processing=8",
    "processing=9",
    "processing=5",
};
// The first entry has to stay empty, not merely groupless text: anyDefinition takes an empty
// string as the sign that the bands header.1 and trailer.1 do not exist.
constexpr const char* kGroups[] = {
    "",
    R"(group(level=1 by=("town") header.height=15 trailer.height=15))",
    R"(group(level=1 by=("town") header.height=15 trailer.height=0 newpage=yes)
       group(level=2 by=("note") header.height=0 trailer.height=15 header.height.autosize=yes))",
};
// Two of the four entries are empty, so half of the picks leave the tree out.
constexpr const char* kTrees[] = {
    "",
    "",
    " tree(type=1 indent=12 showconnectlines=yes showleafnodeconnectlines=yes selectnodebymouse=yes) ",
    " tree(type=1 indent=12 showconnectlines=yes showtreenodeicon=yes defaultexpandtolevel=2 rtollayout=yes) ",
};
// The children are made of the same choices as the report; "inner" has none of its own, "outer" has "inner".
constexpr const char* kChildren[] = {"", "", "inner", "outer"};
// The names with a dot belong to the first group level and can only be used when kGroups gave a
// group.
constexpr const char* kBands[] = {"detail",  "detail",     "header",   "footer",
                                  "summary", "foreground", "header.1", "trailer.1"};
constexpr const char* kTable = R"( header(height=20) detail(height=20) footer(height=15) summary(height=15)
table(column=(type=char(20) name=town dbname="town") column=(type=char(200) name=note dbname="note")
      column=(type=long name=size dbname="size" values="small	1/large	2/")) )";
// The six rows repeat Ayr and Cork, so that grouping by town gives groups of more than one row.
// The notes cover a long text, a null, an empty string and one with line breaks, and one size is
// null; the sizes add up to 7.
constexpr const char* kObjects = R"srf(
text(name=title band=header text="Towns" x="0" y="0" width="60" height="16")
column(name=town band=detail id=1 x="0" y="0" width="60" height="16" tabsequence=1)
column(name=note band=detail id=2 x="64" y="0" width="60" height="16" tabsequence=2 height.autosize=yes)
column(name=size band=detail id=3 x="128" y="0" width="60" height="16" tabsequence=3 radiobuttons.columns=2)
compute(name=total band=summary expression="sum(size for all)" x="128" y="0" width="60" height="14")
compute(name=number band=footer expression="page() + pagecount()" x="0" y="0" width="60" height="14")
roundrectangle(name=box band=background x="5" y="5" width="50" height="50" ellipsewidth="9" ellipseheight="9")
line(name=rule band=detail x1="0" y1="18" x2="190" y2="18")
data("Ayr", "by the sea, with a harbour and a long beach", 1, "Ayr", null, 2, "Bath", "hot springs", 2,
     "Cork", "a~r~nb~r~nc", null, "Cork", "", 1, "Derby", "mills", 1,))srf";

constexpr const char* kObjectNames[] = {"title", "town", "note", "size", "total", "number", "box", "rule", "child"};
// These are combined freely with kObjectNames, so many requests do not suit their object, such as
// x2 on a text, or name a child that the report does not have. Such a request has to be survived
// as well.
constexpr const char* kObjectNumbers[] = {"x",
                                          "y",
                                          "width",
                                          "height",
                                          "x2",
                                          "y2",
                                          "border",
                                          "alignment",
                                          "visible",
                                          "font.height",
                                          "font.escapement",
                                          "font.width",
                                          "pen.width",
                                          "brush.hatch",
                                          "width.autosize",
                                          "radiobuttons.columns",
                                          "tabsequence",
                                          "background.brushmode",
                                          "background.gradient.repetition.count"};
constexpr const char* kReportNumbers[] = {"header.height",
                                          "detail.height",
                                          "footer.height",
                                          "summary.height",
                                          "header.1.height",
                                          "trailer.1.height",
                                          "zoom",
                                          "tree.indent",
                                          "tree.type",
                                          "tree.stateiconalignmode",
                                          "print.preview.zoom",
                                          "print.margin.left",
                                          "print.margin.top",
                                          "print.margin.bottom",
                                          "print.columns",
                                          "print.columns.width",
                                          "print.scale",
                                          "print.orientation",
                                          "label.rows",
                                          "label.columns",
                                          "label.width",
                                          "label.height",
                                          "horizontalscrollposition",
                                          "horizontalscrollposition2",
                                          "horizontalscrollsplit",
                                          "verticalscrollposition"};
// Against the rows in kObjects, the filter size = 1 keeps three rows, size = 7 keeps none, and the
// empty one lifts the filter again. The destroy requests make later steps name objects that are
// gone. The created text is 90 high in a detail band that starts at 20, and far wider than the
// window.
constexpr const char* kChanges[] = {"rowframe.print.preview=yes",
                                    "rowframe.print.preview=no",
                                    "rowframe.print.preview.rulers=yes",
                                    "rowframe.detail.height.autosize=yes",
                                    "rowframe.header.height.autosize=yes",
                                    "rowframe.sparse='town'",
                                    "size.slideup=allabove",
                                    "size.slideleft=yes",
                                    "rule.slideup=directlyabove",
                                    "note.slideleft=yes",
                                    "rowframe.table.filter='size = 1'",
                                    "rowframe.table.filter='size = 7'",
                                    "rowframe.table.filter=''",
                                    "rowframe.table.sort='note d'",
                                    "child.height.autosize=no",
                                    "child.slideup=allabove",
                                    "child.newpage=yes",
                                    "child.trail_footer=no",
                                    "child.dataobject='outer'",
                                    "rowframe.summary.height.autosize=yes",
                                    "destroy child",
                                    "destroy note",
                                    "destroy title",
                                    "destroy column town",
                                    "note.edit.password=yes",
                                    R"(create text(band=detail text="new" x="200" y="0" width="900" height="90"))"};
// Small counts stand beside negative and extreme values. The lowest is INT32_MIN + 1, so every
// number here can be negated without overflow.
constexpr int32_t kNumbers[] = {0, 1, 2, 3, 7, 40, 150, 900, -1, -300, 32767, 100000, INT32_MAX, INT32_MIN + 1};
// None of these takes an address.
constexpr uint32_t kMessages[] = {
    RF_WM_HSCROLL,      RF_WM_VSCROLL,      RF_WM_SETREDRAW,     RF_WM_PAINT,  RF_WM_KEYDOWN,   RFM_DELETEROW,
    RFM_INSERTROW,      RFM_SORT,           RFM_FILTER,          RFM_RESET,    RFM_SCROLLTOROW, RFM_SCROLLNEXTROW,
    RFM_SCROLLPRIORROW, RFM_SCROLLNEXTPAGE, RFM_SCROLLPRIORPAGE, RFM_NAVIGATE, RFM_NAVIGATE3,   RFM_SELECTROW};

// The answer of rfModify is freed without being looked at, since a refused request is an ordinary
// outcome here.
void modify(RFWindow window, const std::string& request) {
    rfStgFree(window, rfModify(window, ShrFromUtf8(request).c_str()));
}

// Characters of one block of Unicode, whether it is in use or not, mixed with what joins, turns and breaks text.
std::u16string anyText(Choices& choose) {
    // This is an array of UTF-16 units, so the last symbol takes two elements and a single pick
    // can add half of a surrogate pair.
    constexpr char16_t kSpecial[] = u" a1(\t\r\n&\u0301\u200D\u200F\u202E\u2067\uFE0F\uFEFF\U0001F680";
    // One pick in four moves to the plane that starts at 0x10000. In the lower plane the block may
    // also fall within 0xD800 to 0xDFFF, which gives surrogates without a partner.
    const size_t plane = choose.below(4) == 0 ? 0x10000 : 0, block = plane + choose.below(256) * 256;
    std::u16string text;
    for (size_t length = choose.below(24); length > 0; --length) {
        // Above 0xFFFF a character is split into two units. 0xD7C0 is 0xD800 less the 0x40 that
        // 0x10000 >> 10 contributes, so 0x1F680 gives 0xD7C0 + 0x7D = 0xD83D and 0xDC00 + 0x280 =
        // 0xDE80.
        const size_t character = block + choose.below(256);
        if (choose.below(5) == 0)
            text += choose.of(kSpecial);
        else if (plane == 0)
            text += char16_t(character);
        else
            text += {char16_t(0xD7C0 + (character >> 10)), char16_t(0xDC00 + (character & 0x3FF))};
    }
    return text;
}

// Saves the first page alone, which keeps the step short however many pages the settings produce.
// The range is emptied afterwards, or later steps would go on with that one page. The process id
// in the name keeps parallel runs from writing to the same file.
void savePdf(RFWindow window) {
    const auto file =
        std::filesystem::temp_directory_path() / ("rowframe_showing_" + std::to_string(getpid()) + ".pdf");
    modify(window, "rowframe.print.page.range='1'");
    rfSavePdf(window, file.u16string().c_str());
    modify(window, "rowframe.print.page.range=''");
    std::filesystem::remove(file);
}

// Calls the tree operations through the table of function pointers that CreateSemanticFunctions
// returns. The row comes from kNumbers and the level is 0 to 3, so both may lie outside the
// report, and the report need not be a tree at all.
void foldSomething(RFInstance* instance, Choices& choose) {
    ICV_RF_SemanticFunctions* const methods = CreateSemanticFunctions();
    const int32_t row = choose.of(kNumbers), level = int32_t(choose.below(4));
    int32_t result = 0;
    const auto& slots = *methods->slots;
    // These three share one signature and can be picked from an array; TreeSelectNode takes an
    // extra argument and is called by itself.
    const decltype(slots.TreeExpand) operations[] = {slots.TreeExpand, slots.TreeCollapse, slots.TreeExpandRecursive};
    if (choose.below(4) == 0)
        slots.TreeSelectNode(methods, instance, row, level, 1, &result);
    else
        choose.of(operations)(methods, instance, row, level, &result);
}

// Joins one pick from each table into the source of a report; with a child name it adds a nested
// report as well. The picks are separate declarators, which C++ evaluates from left to right, so
// the same input gives the same definition with any compiler. As arguments of one call they would
// have no fixed order.
std::string anyDefinition(Choices& choose, const std::string& child) {
    const std::string style = choose.of(kStyles), groups = choose.of(kGroups), tree = choose.of(kTrees);
    std::string definition = "release 25; rowframe(units=1 " + style + ")" + kTable + groups + tree + kObjects;
    if (child.empty())
        return definition;
    const std::string band = choose.of(kBands);
    // A child meant for trailer.1 in a report without groups goes to detail instead, while one
    // meant for footer stays there.
    const bool isThere = !groups.empty() || band.find('.') == band.npos;
    // The child is declared only 2 high, but it and the detail band size themselves to their
    // content, so the nested report can push the layout apart.
    return definition + " detail(height=20 height.autosize=yes) report(name=child dataobject=\"" + child +
           "\" band=" + (isThere ? band : "detail") + R"( x="10" y="18" width="190" height="2" height.autosize=yes))";
}

// A folder with the two children, while the report lives.
struct Library {
    // Inner gets no child and outer gets inner, so the nesting is at most three reports deep and
    // cannot loop. Each stream is a temporary that closes at the end of its statement, so both
    // files are complete when the constructor returns.
    explicit Library(Choices& choose) {
        std::filesystem::create_directory(folder);
        std::ofstream(folder / "inner.srf") << anyDefinition(choose, "");
        std::ofstream(folder / "outer.srf") << anyDefinition(choose, "inner");
    }
    ~Library() { std::filesystem::remove_all(folder); }

    // The initializer here runs before the constructor's body, which already needs the path.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowframe_showing_" + std::to_string(getpid()));
};

// As a table, and live with every object at its place.
void makeWebPages(RFWindow window) {
    // The browser setting is not put back, so after this step the report keeps the second one.
    for (const std::string browser : {"", "Mozilla/4.0 (compatible; MSIE 6.0)"}) {
        modify(window,
               "rowframe.htmlrf=yes rowframe.htmlgen.rendergraph=yes rowframe.htmlgen.browser='" + browser + "'");
        rfStgFree(0, rfDescribe(window, u"rowframe.data.html"));
    }
}

// Does one step, picked from sixteen numbers. The changes to settings, the messages and the typed
// text have two numbers each and so come up twice as often as the rest; 10 has no case of its own
// and is the one that prints. Both numbers are drawn before the switch, even for steps that use
// neither.
void doSomething(RFWindow window, Choices& choose) {
    constexpr int32_t kSide = 240;
    // The canvas points into this buffer, which is allocated once and keeps its pixels from one
    // painting to the next.
    static std::vector<uint32_t> pixels(kSide * kSide);
    const RFCanvas canvas{pixels.data(), kSide, kSide, kSide * sizeof(uint32_t)};
    const int32_t first = choose.of(kNumbers), second = choose.of(kNumbers);
    switch (choose.below(16)) {
    case 0:
    case 1: {
        const std::string object = choose.of(kObjectNames);
        return modify(window, object + "." + choose.of(kObjectNumbers) + "='" + std::to_string(first) + "'");
    }
    case 2:
    case 3: {
        // A sheet of a thousand labels makes every later step slow, so it is seldom asked for.
        const std::string setting = choose.of(kReportNumbers);
        // The remainder keeps label rows and columns between -4 and 4: 900 becomes 0 and 32767
        // becomes 2. Only when second is INT32_MAX, one entry of fourteen, does the full number go
        // through.
        const bool isKeptSmall = (setting == "label.rows" || setting == "label.columns") && second != INT32_MAX;
        return modify(window, "rowframe." + setting + "=" + std::to_string(isKeptSmall ? first % 5 : first));
    }
    case 4:
    case 5:
        return modify(window, choose.of(kChanges));
    case 6:
    case 7:
        // Of kNumbers only 1 leaves a remainder of 1 here (40 leaves 2, 900 leaves 7, -1 leaves
        // -1), so nothing but 1 is ever sent. A new entry in kNumbers must keep that true.
        if (second % 19 == 1) // a larger number would be the address of a picture
            return void(rfSendMessage(window, RFM_SETROWFOCUSINDICATOR, first & 3, second));
        return void(rfSendMessage(window, choose.of(kMessages), first, second));
    case 8: {
        int32_t row = 0;
        int16_t column = 0;
        rfGetRowColUnderPoint(window, first, second, &row, &column);
        // The remainder keeps both sides between -399 and 399: 900 becomes 100, while -300 stays
        // negative and is sent as it is.
        return void(rfSendMessage(window, RF_WM_SIZE, 0, RF_PAIR(first % 400, second % 400)));
    }
    case 9:
        return void(rfPaintDC(window, &canvas, nullptr));
    case 11:
    case 12: {
        // Columns 1 and 2 are town and note, the two that hold text.
        const int16_t column = int16_t(1 + choose.below(2));
        return void(rfSetItemString(window, 1, column, anyText(choose).c_str()));
    }
    case 14:
        return foldSomething(rfGetProgram(window), choose);
    case 15: {
        const int64_t point = RF_PAIR(choose.below(64), choose.below(120));
        // Button down and up at the same point make a complete click.
        rfSendMessage(window, RF_WM_LBUTTONDOWN, 0, point);
        return void(rfSendMessage(window, RF_WM_LBUTTONUP, 0, point));
    }
    case 13:
        makeWebPages(window);
        return savePdf(window);
    default: {
        // The callback answers 2, 1 and then 0, so the third call is the first to get a zero;
        // without that limit a report of very many pages could take too long.
        int sheetsLeft = 3;
        const RFHostPrinter printer{canvas, 96, [](void* left) { return --*static_cast<int*>(left); }, &sheetsLeft};
        rfPrintObject(rfGetProgram(window), 0, &printer);
    }
    }
}

} // namespace

// Runs one input from definition to cleanup. The picks for the report come first, then those for
// the two children, the window style and the steps. The library folder is set before the window is
// made, because the definition refers to its child only by name.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Choices choose(data, size);
    const std::string definition = anyDefinition(choose, choose.of(kChildren));
    RFInstance* instance = rfCompile(ShrFromUtf8(definition).c_str(), nullptr, nullptr);
    const Library library(choose);
    // The array below holds a pointer into this string, so it needs a variable that outlives the
    // call, not a temporary.
    const std::u16string folder = library.folder.u16string();
    const char16_t* const libraries[] = {folder.c_str()};
    rfSetLibrary(instance, libraries, 1);
    const uint32_t style = RF_HORIZONTAL_BAR | RF_VERTICAL_BAR | (choose.below(2) ? RF_SPLIT_PANES : 0) |
                           (choose.below(4) ? 0 : RF_RIGHT_TO_LEFT);
    const RFWindow window = rfCreateWindow(nullptr, nullptr, style, 0, 0, 200, 120, 0, nullptr, nullptr, instance);
    if (window == 0)
        std::abort();
    // The loop also ends when the input runs out, so a short input makes few steps and a long one
    // cannot run on.
    constexpr int kMostSteps = 40;
    for (int step = 0; step < kMostSteps && choose.areLeft(); ++step)
        doSomething(window, choose);
    // The report is freed while the folder is still there; library removes it only when the
    // function returns.
    rfFree(instance);
    return 0;
}
