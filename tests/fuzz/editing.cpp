// Whatever keys and clicks a form gets, and whatever its host does in the events that they raise, nothing breaks. Every
// byte of the input is a choice.
#include "runtime/text/text.h"
#include "tests/fuzz/choices.h"

#include <rowframe/editing.h>

#include <bit>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace {

// LLVMFuzzerTestOneInput puts one of these into the parentheses of rowframe(units=1 ...) ahead of
// kForm, so the same form runs in three layouts.
constexpr const char* kStyles[] = {"processing=0", "processing=1 row.resize=1", "processing=0 rows_per_detail=2"};
// The columns with an edit style each have a different one, and column 2 stands in the band twice,
// the second time as again, so one value has two fields. The 24 data values make four rows of six;
// the blob g has none. The nulls lie in different columns from row to row.
constexpr const char* kForm = R"srf( header(height=20) detail(height=40) footer(height=20) summary(height=0)
table(column=(type=char(9) name=a dbname="a") column=(type=long name=b dbname="b" values="one~t1/two~t2/")
      column=(type=long name=c dbname="c") column=(type=date name=d dbname="d")
      column=(type=char(1) name=e dbname="e" values="&x~tx/&y~ty/") column=(type=long name=f dbname="f")
      column=(type=blob name=g dbname="t.g")
      retrieve="select a, b, c, d, e, f from t")
column(band=detail id=1 x="0" y="0" width="40" height="38" tabsequence=1 edit.required=yes tooltip.enabled="1" tooltip.tip="a")
column(band=detail id=2 x="40" y="0" width="40" height="18" tabsequence=2 ddlb.allowedit=yes ddlb.autocompletemode=suggestappend)
column(band=detail id=3 x="80" y="0" width="40" height="18" tabsequence=3 ddrf.name=list ddrf.displaycolumn=word ddrf.datacolumn=id)
column(band=detail id=4 x="120" y="0" width="40" height="18" tabsequence=4 editmask.mask="dd.mm.yy" editmask.spin=yes editmask.autoskip=yes)
column(band=detail id=5 x="160" y="0" width="40" height="18" tabsequence=5 radiobuttons.columns=2)
column(band=detail id=6 x="200" y="0" width="40" height="18" tabsequence=6 checkbox.text="&f" checkbox.on="1" checkbox.off="0")
column(band=detail id=2 name=again x="40" y="20" width="40" height="18" tabsequence=6 edit.codetable=yes)
button(name=drop band=detail text="&d" action="10" x="200" y="20" width="40" height="18" enabled=yes tabsequence=7)
button(name=add band=footer text="&n" action="12" x="0" y="0" width="40" height="18" enabled=yes tabsequence=8)
tableblob(name=letter band=detail filetype="rtf" id=7 table="t" keyclause="b = :b" x="120" y="20" width="80" height="18" tabsequence=9)
viewport3d(quality=0 pages.width=240 pages.height=90 pages.total.visible="2" refresh.on.mouseover=1 rotation.z="10"
           translation.y="0~t(v3dgetpage() - 1) * 90")
rectangle(name=box band=foreground x="60" y="100" width="40" height="30" moveable=1 resizeable=1)
data("a", 1, 1, 2026-01-31, "x", 1, "b", 2, 2, null, null, 0, null, null, 9, 2026-02-01, "y", null, "d", 1, 1, null, "x", 1,))srf";
// The report behind the ddrf of column c: word is shown and id is stored. One word begins with a
// quote and one is null. The form finds it by the name list, so the file that Library writes must
// keep that name.
constexpr const char* kList = R"srf(release 25; rowframe(units=1) detail(height=16)
table(column=(type=long name=id dbname="id") column=(type=char(9) name=word dbname="word"))
column(band=detail id=2 x="0" y="0" width="40" height="16") data(1, "one", 2, "~'two", 3, null,))srf";

constexpr const char* kChanges[] = {"destroy a",
                                    "destroy c",
                                    "destroy column b",
                                    "destroy box",
                                    "destroy drop",
                                    "c.ddrf.allowedit=yes c.ddrf.autocompletemode=suggestappend",
                                    "c.ddrf.name=other",
                                    "c.ddrf.showlist=yes",
                                    "b.ddlb.allowedit=no",
                                    "b.values='z~t9/'",
                                    "d.edit.limit=2",
                                    "a.protect='1'",
                                    "d.editmask.ddcalendar=yes",
                                    "rowframe.readonly=yes",
                                    "rowframe.querymode=yes",
                                    "rowframe.querymode=no",
                                    "rowframe.querysort=yes",
                                    "rowframe.queryclear=yes",
                                    "rowframe.print.preview=yes rowframe.print.preview.rulers=yes",
                                    "rowframe.print.preview=no",
                                    "rowframe.horizontalscrollsplit=90",
                                    "rowframe.selected='1/2/a/b'",
                                    "destroy letter",
                                    "rowframe.viewport3d.quality=1",
                                    "rowframe.viewport3d.quality=0"};
// A value that stands here more than once is drawn more often: 9 has three of the 18 places and 40
// has two.
constexpr int kKeys[] = {8, 9, 9, 9, 13, 27, 33, 34, 35, 36, 37, 38, 39, 40, 40, 46, 110, 115};
// Being an array made from a literal, this has 14 elements: the 13 characters and the closing
// zero.
constexpr char16_t kLetters[] = u"ot12 ~'%.xdnf";
// Presses and releases of the left button stand twice, so that clicks and drags come about more
// often than the other messages.
constexpr uint32_t kMouse[] = {RF_WM_MOUSEMOVE, RF_WM_LBUTTONDOWN,   RF_WM_LBUTTONDOWN, RF_WM_LBUTTONUP,
                               RF_WM_LBUTTONUP, RF_WM_LBUTTONDBLCLK, RF_WM_RBUTTONDOWN};
constexpr uint32_t kOrders[] = {RFM_DELETEROW,     RFM_INSERTROW,   RFM_SCROLLTOROW, RFM_ACCEPTTEXT,   RFM_SORT,
                                RFM_RESETEDITTEXT, RF_WM_KILLFOCUS, RF_WM_SETFOCUS,  RF_WM_CANCELMODE, RF_WM_PAINT};

// The choices of the running input. The event function hear gets no pointer of its own through
// which they could be passed. They live on the stack of LLVMFuzzerTestOneInput, which sets this
// before it makes the window.
Choices* choices = nullptr;

// A folder with the two reports that the form can name, written once and removed with the object.
// The process number in its name keeps fuzzers that run side by side from removing each other's
// files.
struct Library {
    Library() {
        std::filesystem::create_directories(folder);
        // The stream is a temporary, so the file is complete and closed at the end of the
        // statement.
        std::ofstream(folder / "list.srf") << kList;
        std::ofstream(folder / "other.srf") << kList;
    }
    ~Library() { std::filesystem::remove_all(folder); }
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("editing-" + std::to_string(getpid()));
};

// The address travels as the 64-bit message parameter, and bit_cast compiles only where a pointer
// has that size. The literal lives as long as the program, so its address stays good.
RFWindow childOf(RFWindow window) {
    return RFWindow(rfSendMessage(window, RFM_GETCHILDHWND, 0, std::bit_cast<int64_t>(&u"c")));
}

// What a host may do at a bad moment. Of 32 choices 18 send an order, 11 modify the report, one
// resets the child of c, one destroys that child, and the last destroys the window itself. After
// that last one the callers go on using the same handle, which is part of the test.
void interfere(RFWindow window, Choices& choose) {
    const size_t what = choose.below(32);
    if (what < 18)
        rfSendMessage(window, choose.of(kOrders), 0, int64_t(choose.below(4)));
    else if (what < 29)
        rfStgFree(window, rfModify(window, ShrFromUtf8(choose.of(kChanges)).c_str()));
    else if (what < 31)
        rfSendMessage(childOf(window), what == 29 ? uint32_t(RFM_RESET) : uint32_t(RF_WM_DESTROY), 0, 0);
    else
        rfDestroyWindow(window);
}

// Called for the events of the window. Of 24 choices one interferes from inside the event, and 21
// to 23 set the return code 1 to 3; the rest let the event pass. An interference can raise events
// itself, so this may be entered again before it returns.
int64_t hear(RFWindow window, uint32_t, uint32_t, RFWindow, void*, RFInstance*) {
    const size_t what = choices->below(24);
    if (what == 1)
        interfere(window, *choices);
    else if (what > 20)
        rfSetRC(window, int32_t(what - 20), nullptr);
    return 0;
}

// One step of the user. Of 16 choices 0 to 4 press a key, 5 to 7 type a character, 8 to 13 use the
// mouse, 14 handles waiting messages and 15 interferes.
void use(RFWindow window, Choices& choose) {
    const size_t what = choose.below(16);
    // Asked for at odd choices, but used for keys alone: 1 sends the key to the editor, 3 sends it
    // there as RF_EM_QUIETKEY. Where there is no editor, both become a plain key press in the
    // window.
    const auto editor = RFWindow(what % 2 ? rfSendMessage(window, RFM_GETEDITORWINDOW, 0, 0) : 0);
    if (what < 5) {
        rfSendMessage(editor ? editor : window,
                      what == 3 && editor ? uint32_t(RF_EM_QUIETKEY) : uint32_t(RF_WM_KEYDOWN), choose.of(kKeys), 0);
    } else if (what < 8) {
        rfSendMessage(window, what == 7 ? RF_WM_SYSCHAR : RF_WM_CHAR, choose.of(kLetters), 0);
    } else if (what < 14) {
        const uint32_t message = choose.of(kMouse);
        // The window is 230 by 170, so an x of 230 to 255 lies to the right of it. The draws stand
        // in statements of their own, with one left in the call, because the order in which
        // arguments are evaluated is not fixed and the same input must give the same steps.
        const int64_t held = int64_t(choose.below(16)), x = int64_t(choose.below(256));
        rfSendMessage(what == 13 ? childOf(window) : window, message, held, RF_PAIR(x, choose.below(170)));
    } else if (what == 14) {
        rfProcessMessages();
    } else {
        interfere(window, choose);
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // Made at the first input and kept for the later ones, then removed as the process ends.
    static const Library library;
    Choices choose(data, size);
    choices = &choose;
    RFInstance* instance =
        rfCompile(ShrFromUtf8(std::string("release 25; rowframe(units=1 ") + choose.of(kStyles) + ")" + kForm).c_str(),
                  nullptr, nullptr);
    const std::u16string folder = library.folder.u16string();
    // This holds a pointer into folder, which is why folder is a named variable and not a
    // temporary.
    const char16_t* libraries[] = {folder.c_str()};
    rfSetLibrary(instance, libraries, 1);
    const RFWindow window =
        rfCreateWindow(nullptr, nullptr, RF_VISIBLE | RF_VERTICAL_BAR | RF_HORIZONTAL_BAR | RF_SPLIT_PANES, 0, 0, 230,
                       170, 0, nullptr, nullptr, instance);
    // The form is fixed except for its style, so a window that does not open is an error whatever
    // the input.
    if (window == 0)
        std::abort();
    rfSendMessage(window, RF_WM_SETFOCUS, 0, 0);
    // Set after the window is made and focused, so that the events of opening it use up no
    // choices.
    DS_SetNotifyFunc(instance, hear);
    while (choose.areLeft())
        use(window, choose);
    // The steps may have destroyed the window already, so this can be the second time. hear is
    // still set, and choose still lives, for events that are raised here or while the last
    // messages are handled.
    rfDestroyWindow(window);
    rfProcessMessages();
    return 0;
}
