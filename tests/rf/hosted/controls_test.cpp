/*
 * Registers controls under a class name, embeds them in an object of a small report and checks
 * what reaches them, or what they leave on the printed page. Data travels from the report's rows
 * through the object's target into a control's callbacks, mostly while the report is drawn or
 * saved as PDF, so a test has to render before it looks. Registrations are shared by the whole
 * process and go by name. A Listener therefore has to outlive the report that uses it, which is
 * why it is declared first. The last tests end objects and reports from within those callbacks.
 */
#include "include/rowframe/paths.h"
#include "include/rowframe/storage.h"
#include "rf/api/assembly.h"
#include "rf/hosted/controls/registry.h"
#include "rf/hosted/objects/ole.h"
#include "rf/storage/library.h"
#include "runtime/storage/bytes.h"
#include "tests/rf/hosted/hosted.h"

#include <list>

namespace {

// The attributes land just before the closing parenthesis of the object, so they can add to it but
// not leave it. Five rows fall into four groups, because only neighbours with the same city join:
// Rome with 1 and 2, Oslo with 4, =Rome{ with null, and Rome again with 8. The expected strings
// below rest on these rows.
std::u16string withOle(const std::string& attributes, const std::string& band = "header") {
    return ShrFromUtf8(
        R"(release 25; rowframe(units=1) header(height=90) detail(height=60) table(column=(type=char(20) name=city dbname="city")
        column=(type=number name=n dbname="n")) group(level=1 header.height=0 trailer.height=0 by=("city"))
        data("Rome", 1, "Rome", 2, "Oslo ~"N~"", 4, "=Rome{", null, "Rome", 8) ole(name=box x="0" y="0" width="300" height="58" band=)" +
        band + " " + attributes + ")");
}

// A control that writes down what it gets, and does what a test wants in every call.
struct Listener {
    // Several live at a time, each with a site that ends with it.
    struct Control {
        Listener& listener;
        const RFControlSite* site;
    };
    static Control& of(void* control) { return *static_cast<Control*>(control); }

    explicit Listener(const char16_t* name, const char16_t* type = nullptr, uint32_t flags = 0) : name(name) {
        // Static and without captures, so that the callbacks below can use it and still turn into
        // plain function pointers. It writes down first and runs the test's deed last, since the
        // deed may end the report. The listener itself must still be there afterwards.
        static constexpr auto hear = [](void* control, const std::string& what) {
            Listener& self = of(control).listener;
            self.heard += what;
            if (self.during)
                self.during();
            return 1;
        };
        const RFHostedControl table = {
            .class_name = name,
            .user_type = type,
            .flags = flags,
            .user = this,
            .create =
                [](void* user, const RFControlSite* site) {
                    Listener& self = *static_cast<Listener*>(user);
                    // The address of the list element becomes the handle that the host passes
                    // back. The site is kept twice: here for this control, and in the listener for
                    // the control created last.
                    void* control = &self.controls.emplace_back(Control{self, self.site = site});
                    // Calls that bring no data add an empty string, so the record holds only
                    // tables and cells, while the deed of the test still runs in them.
                    return hear(control, ""), control;
                },
            .destroy = [](void* control) { hear(control, ""); },
            .load = [](void* control, const void*, uint32_t) { return hear(control, ""); },
            .save = [](void* control, uint32_t* length) -> const void* { return hear(control, ""), *length = 1, "x"; },
            .draw = [](void* control, const RFControlCanvas*) { hear(control, ""); },
            .set_table = [](void* control, int32_t,
                            const char* text) { return hear(control, text + std::string("|")); },
            .set_cell =
                [](void* control, int32_t row, int32_t column, const RFHostValue* value) {
                    // Text is written as it is, a long in digits, and any other type is read
                    // through its number pointer and cut to an integer.
                    const std::string text =
                        value->type == RF_TYPE_TEXT
                            ? ShrToUtf8(value->text)
                            : std::to_string(value->type == RF_TYPE_LONG ? value->long_integer : int(*value->number));
                    return hear(control, std::to_string(row) + "," + std::to_string(column) + ":" + text + " ");
                },
            .activate =
                [](void* control, int32_t request, int32_t) {
                    // Read before the deed runs, so a deed that changes the answer affects the
                    // next request and not this one.
                    const int32_t answer = request == RF_CONTROL_CLOSE ? of(control).listener.closing : 1;
                    return hear(control, ""), answer;
                },
            .mouse = [](void* control, uint32_t, int32_t, int32_t) { return hear(control, ""); },
            .key = [](void* control, int32_t,
                      const char16_t*) { return tell(*of(control).site, RF_NOTICE_CHANGED), hear(control, ""); }};
        // The callbacks get back the address of this object as their user pointer, so a Listener
        // must stay where it was built until its destructor takes the name out again.
        rfRegisterControl(&table);
    }
    ~Listener() { rfUnregisterControl(name); }
    RFControlNotice tell(int32_t code) const { return tell(*site, code); }
    // A notice goes both ways: the code says what is asked, and the site may fill in the other
    // fields, which the caller reads from the returned copy.
    static RFControlNotice tell(const RFControlSite& site, int32_t code) {
        RFControlNotice notice = {code};
        site.notify(&notice, site.record);
        return notice;
    }

    const char16_t* name;
    const RFControlSite* site = nullptr; // of the last one
    // A list, because its elements keep their addresses while others are added. Nothing is removed
    // when a control is destroyed, so a handle can still be followed in calls that are under way
    // at that moment.
    std::list<Control> controls;
    std::string heard;
    // Runs in every callback, also in those that write nothing down. What it captures by reference
    // must outlive the report, or it has to be emptied before.
    std::function<void()> during;
    // Answer to RF_CONTROL_CLOSE alone; other requests get 1.
    int32_t closing = 1;
};

// Takes a temporary, which lives to the end of the caller's full expression and so stays
// registered until the report in here is gone.
std::string fed(Listener&& control, const std::string& attributes, const std::string& band = "header") {
    const HostedReport report(withOle(attributes, band));
    rfOleEmbed(report.window, u"box", control.name, "x", 1);
    pdfPages(report);
    return control.heard;
}

TEST(OleTransfer, TextTables) {
    // Tabs part the columns and a line break ends each row. Text stands in quotes with inner
    // quotes doubled, so Oslo "N" becomes "Oslo ""N""", and a null number leaves its place empty.
    // The bar comes from the Listener and marks the end of one delivery.
    const std::string all = "\"Rome\"\t1\r\n\"Rome\"\t2\r\n\"Oslo \"\"N\"\"\"\t4\r\n\"=Rome{\"\t\r\n\"Rome\"\t8\r\n|";
    EXPECT_EQ(fed(Listener(u"Any"), R"(target="city, n" groupby="city")"), all);
    // The user type counts here and not the class name, whatever its case: the table gets an empty
    // line where headings would stand.
    EXPECT_EQ(fed(Listener(u"Any", u"microsoft GRAPH 97"), R"(target="city, n")"), "\r\n" + all);
    EXPECT_EQ(fed(Listener(u"Any", nullptr, RF_CONTROL_TAKES_HEADINGS), R"(target="city, n")"),
              "\"city\"\t\"n\"\r\n" + all);
    // Before the text arrives, the cell in the far corner of the table is set, row 5 and column 2.
    EXPECT_EQ(fed(Listener(u"Excel.Sheet.5"), R"(target="city, n")"), "5,2:99 " + all);
    // Grouping by a condition gives two rows, false before true: 4 for Oslo together with the null
    // of =Rome{, then 1 + 2 + 8 = 11 for Rome. The literal needs its own delimiter because the
    // target has a parenthesis followed by a quote.
    EXPECT_THAT(fed(Listener(u"Any"), R"x(target="sum(n for object)" groupby="left(city, 1) = 'R'")x"), "4\r\n11\r\n|");
}

TEST(OleTransfer, Ranges) {
    // The object stands in five detail rows. With -2 each gets its own row, with 1 the rows of its
    // group, so 1 and 2 arrive twice, and with -1 in the header the whole table comes at once.
    EXPECT_EQ(fed(Listener(u"Any"), R"(target="n" range=-2)", "detail"), "1\r\n|2\r\n|4\r\n|\r\n|8\r\n|");
    EXPECT_EQ(fed(Listener(u"Any"), R"(target="n" range=1)", "detail"), "1\r\n2\r\n|1\r\n2\r\n|4\r\n|\r\n|8\r\n|");
    EXPECT_EQ(fed(Listener(u"Any"), R"(target="n" range=-1)"), "1\r\n2\r\n4\r\n\r\n8\r\n|");
    EXPECT_EQ(fed(Listener(u"Any"), R"(target="n")", "detail"), "1\r\n2\r\n4\r\n\r\n8\r\n|"); // once
}

TEST(OleTransfer, FollowsTheItemsThatItsTargetNames) {
    Listener control(u"Any");
    const HostedReport report(withOle(R"(target="n")"));
    rfOleEmbed(report.window, u"box", u"Any", "x", 1);
    // The comma renders first and then takes the record, leaving it empty, so each call returns
    // only what came since the one before.
    const auto news = [&] { return pdfPages(report), std::exchange(control.heard, {}); };
    // Throws away the first delivery, which comes whether or not anything changed.
    news();
    // The target names only n, so a new city must not cause another delivery. A new n in row 1
    // does, and so does deleting row 2, and then the whole table is sent again.
    rfSetItemString(report.window, 5, 1, u"Bern");
    EXPECT_EQ(news(), "");
    const double seven = 7;
    rfSetItemDouble(report.window, 1, 2, &seven);
    EXPECT_EQ(news(), "7\r\n2\r\n4\r\n\r\n8\r\n|");
    report.send(RFM_DELETEROW, 0, 2);
    EXPECT_EQ(news(), "7\r\n4\r\n\r\n8\r\n|");
}

TEST(OleTransfer, CellsAndRichText) {
    // Again the far corner comes first, 2,2 for the group of two rows and 1,2 for a group of one.
    // Text that starts with an equals sign gets an apostrophe in front, and the null number
    // arrives as empty text.
    EXPECT_THAT(fed(Listener(u"Any", nullptr, RF_CONTROL_TAKES_CELLS), R"(target="city, n" range=1)", "detail"),
                testing::AllOf(testing::StartsWith("2,2:137 1,1:Rome 1,2:1 2,1:Rome 2,2:2 "),
                               HasSubstr("1,2:137 1,1:'=Rome{ 1,2: ")));
    const std::string rtf = fed(Listener(u"Word.Document.8"), R"(target="city, n")");
    EXPECT_THAT(rtf, testing::StartsWith(R"({\rtf1\ansi \deff4\deflang1033{\fonttbl{\f4\froman)"));
    // Rows after the first leave out \plain and the choice of font, which the first row has
    // already made.
    const auto later = [](const std::string& city, const std::string& n) {
        return R"( \trowd \trgaph108\trleft-108  \cellx1157 \cellx2657 \pard \intbl )" + city + R"(\cell )" + n +
               R"(\cell \pard \intbl \row)";
    };
    // Compares from the first table row on, so a change in the length of what stands before the
    // rows moves this offset. A brace in the data has to come out escaped, or it would open a
    // group.
    EXPECT_EQ(
        rtf.substr(1274),
        R"(\trowd \trgaph108\trleft-108  \cellx1157 \cellx2657 \pard\plain \intbl \f4\fs20 Rome\cell 1\cell \pard \intbl \row)" +
            later("Rome", "2") + later("Oslo \"N\"", "4") + later("=Rome\\{", "") + later("Rome", "8") +
            R"( \pard \par }|)");
}

// Only the pointer is kept, so the text must outlive the call; the tests pass literals.
RFHostValue textValue(const char16_t* text) {
    return {.text = text, .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT};
}
RFHostValue longValue(int32_t number) {
    return {.long_integer = number, .form = RF_FORM_LONG, .type = RF_TYPE_LONG};
}

RFHostValue rootOf(const HostedReport& report) {
    return {.pointer = rfCreateObjectStorage(report.window, nullptr, nullptr), .type = RF_TYPE_OBJECT};
}

// One step from the object "box".
std::string step(const HostedReport& report, auto function, std::vector<RFHostValue> arguments) {
    RFHostValue first[] = {rootOf(report), textValue(u"box"), longValue(0)};
    RFCall start = {.arguments = first, .count = 3};
    rfGetProperty(&start);
    // The object found by the first call becomes the first argument of the second, so callers list
    // only what follows it.
    arguments.insert(arguments.begin(), start.result);
    RFCall call = {.arguments = arguments.data(), .count = int32_t(arguments.size())};
    // Put into a string of its own before the results are released below. A result that is neither
    // text nor long is told by its type number, as in "type 16539".
    const std::string answer = !function(&call)                   ? "error " + std::to_string(call.error)
                               : call.result.type == RF_TYPE_TEXT ? ShrToUtf8(call.result.text)
                               : call.result.type == RF_TYPE_LONG ? std::to_string(call.result.long_integer)
                                                                  : "type " + std::to_string(call.result.type);
    // The second call goes first, since it was made on the object that the first one returned.
    for (RFCall* each : {&call, &start}) {
        rfDestroyObjectStorage(each);
        rfEndCall(each);
    }
    return answer;
}

const auto invoke = [](RFCall* call) { return rfInvokeMethod(call, 0); };

TEST(TableControl, TakesRowsAndAnswersPropertiesAndMethods) {
    register_table_controls();
    for (const char16_t* name : {u"Table", u"Sheet"}) {
        const HostedReport report(withOle(R"(target="city, n")"));
        ASSERT_EQ(rfOleEmbed(report.window, u"box", name, nullptr, 0), 0);
        // This first Cell call is expected to fail, while a later one answers after properties
        // have been read in between. Keep the order of these steps.
        EXPECT_EQ(step(report, invoke, {textValue(u"Cell"), longValue(1), longValue(1)}), "error 20539");
        EXPECT_EQ(step(report, rfGetProperty, {textValue(u"object"), longValue(1)}), "type 16539");
        EXPECT_EQ(step(report, rfGetProperty, {textValue(u"Rows"), longValue(1)}), "5");
        EXPECT_EQ(step(report, rfGetProperty, {textValue(u"range"), longValue(1)}), "0");
        EXPECT_EQ(step(report, invoke, {textValue(u"Cell"), longValue(3), longValue(1)}), "Oslo \"N\"");
        // The tab parts two cells, which the text of the page shows as words with spaces between
        // them, hence the pattern.
        step(report, [](RFCall* call) { return rfSetProperty(call, 2); },
             {textValue(u"Text"), textValue(u"set\there")});
        EXPECT_THAT(pdfPages(report)[0], testing::ContainsRegex("set +here"));
    }
}

TEST(TableControl, IsEditedInPlaceAndTravelsInReportFiles) {
    register_table_controls();
    Form form(withOle(""));
    const std::string_view cells = ShrBytesOf(u"a\tb\n");
    rfOleEmbed(form.window, u"box", u"Table", cells.data(), uint32_t(cells.size()));
    // Made only to paint the form before the mouse is used. The braces matter: with parentheses
    // this would declare a variable named form.
    Screen{form};
    form.doubleClick(Form::kWindow, {200, 10});
    EXPECT_THAT(form.events(), testing::IsSupersetOf({2352, 2342}));
    EXPECT_NE(rfOleGetControlInfo(form.window)->object, nullptr);
    // From here on input goes to the open control. Both ways of sending a character must reach it,
    // and Escape closes it but keeps the edit: c and d behind the b give the bcd looked for below.
    form.click({200, 10});
    form.type(u"c");
    form.send(RF_WM_CHAR, 'd');
    form.press("Escape");
    EXPECT_EQ(rfOleGetControlInfo(form.window)->object, nullptr);

    const Folder folder;
    ASSERT_GE(rfSaveAs(form.window, (folder / "a.kvr").c_str(), 12, 0), 0);
    const HostedReport other(withOle("binaryindex=1"));
    rfLoadDataOle((folder / "a.kvr").c_str(), other.instance);
    EXPECT_THAT(pdfPages(other)[0], testing::ContainsRegex("a +bcd"));
    // Written in lower case although the object says Table, since names match whatever their case.
    // After the reset no control can be made for the object, and its class name is drawn instead.
    // The other table tests register anew, so none depends on this one running last.
    rfUnregisterControl(u"table");
    rfOleReset(other.window, 1);
    EXPECT_THAT(pdfPages(other)[0], HasSubstr("Table")); // as a frame
}

TEST(TableControl, TakesItsDataFromBesideALibraryEntry) {
    register_table_controls();
    const Folder folder;
    const HostedReport report(withOle("binaryindex=2"));
    const std::string_view cells = ShrBytesOf(u"a\tb\n");
    rfOleEmbed(report.window, u"box", u"Table", cells.data(), uint32_t(cells.size()));
    RFOleGob& object = *rfOleObjects(*report.instance->report)[0];
    // The length has to be given because the literal holds zero bytes, at which a string made from
    // the bare pointer would end. The data of the object has to be found behind these five bytes.
    folder.write("boxes.bin", std::string("\1\0\0\0x", 5) + object.dataBlock);
    folder.write("boxes.srf", ShrToUtf8(withOle("binaryindex=2")));

    const std::u16string libraries[] = {folder / ""};
    const auto loaded = rfLibraryLoadReport(rfExtensions(), libraries, u"boxes", nullptr);
    ASSERT_TRUE(loaded);
    RFOleGob& again = *rfOleObjects(*loaded->report)[0];
    again.takeDataOfLibrary(*loaded);
    EXPECT_EQ(again.dataBlock, object.dataBlock);
}

// The report places no column of its own and its detail has no height, so the city names on the
// page can only come from the control. The object is declared one unit wide and high, yet more
// than 100 of the 80000 pixels must be painted.
TEST(TableControl, FillsAReportOfItsOwnStyle) {
    register_table_controls();
    const HostedReport report(uR"(release 25; rowframe(units=1 processing=6) detail(height=0)
        table(column=(type=char(9) name=city dbname="city")) data("Oslo", "Rome")
        ole(name=box band=background x="1" y="1" height="1" width="1" sizetodisplay=1 target="city"))");
    ASSERT_EQ(rfOleEmbed(report.window, u"box", u"Table", nullptr, 0), 0);
    EXPECT_THAT(pdfPages(report), testing::ElementsAre(testing::ContainsRegex("Oslo[ \n]+Rome")));
    EXPECT_LT(Screen(report).count(0xFFFFFF), 400 * 200 - 100);
}

TEST(TableControl, ServesAsBlobAndAsCustomObject) {
    register_table_controls();
    // The text leaves the parenthesis of its last object open, because blobReport adds further
    // attributes and closes it. The declaration and the comment in the xaml must be passed over to
    // reach the element, whose prefix does not count.
    Form form(blobReport(
        R"(custom(band=detail id=2 xaml="<?xml?><!-- <no> --><my:Table/>" contentproperty="Text" x="0" y="30" width="90" height="30")
                            tableblob(oleclass="Table" clientname="c")"));
    putBlob(form, 1, "odd");
    EXPECT_EQ(rfOleActivateItem(form.window, 1, 3, 0), 0);
    EXPECT_EQ(rfOleDeactivate(form.window, 0, 0), 0); // it did not open
    // Rows are 80 pixels high and the blob starts at x 100, so this point lies in the blob of row
    // 2, which is still empty. The click on row 1 afterwards leaves the control, and that stores
    // what was typed.
    form.doubleClick(Form::kWindow, {150, 90});
    form.type(u"new");
    form.click({20, 10});
    EXPECT_EQ(blobOf(form, 1), "odd");
    EXPECT_EQ(blobOf(form, 2), (RFStoredObject{u"Table", ShrBytesOf(u"new\n")}.stored()));
    EXPECT_THAT(pdfPages(form)[0], testing::ContainsRegex("Bob +new\\s+Bob"));
    // The described syntax must compile again and can then be described once more.
    EXPECT_THAT(HostedReport(ShrFromUtf8(form.describe(u"rowframe.syntax"))).describe(u"rowframe.syntax"),
                HasSubstr("text("));
}

TEST(Controls, FollowTheColumnThatTheyShow) {
    Listener control(u"Any");
    Form form(formOf({{"city"}}, R"(data("Rome",) custom(band=detail id=1 xaml="<Any/>" contentproperty="Text" x="200"
                                    y="1" width="90" height="18"))"));
    form.wait();
    bool isDrawn = false;
    // Set only after the first wait, so that calls made for the first showing do not count.
    control.during = [&] { isDrawn = true; };
    rfSetItemString(form.window, 1, 1, u"Oslo");
    form.wait();
    EXPECT_TRUE(isDrawn);
}

TEST(Controls, ShareTheirCanvasWithFunctionsThatPaintAField) {
    RFContext* const context = rfCreateContext();
    const uint16_t number = RF_TYPE_LONG;
    const auto stripe = [](void*, RFCall* call) {
        RFControlCanvas canvas;
        const int32_t left = call->arguments[1].long_integer;
        EXPECT_EQ(rfGetPaintCanvas(call->arguments[0].long_integer, &canvas), 1);
        EXPECT_EQ(canvas.width, 60);
        // The right edge is not included, which makes five columns. The area is far taller than
        // the field, so it has to be cut to the field's height of 20.
        const int32_t area[] = {left, 0, left + 5, 200};
        canvas.fill(&canvas, area, 0x0000FF);
        call->result = {.text = u"", .form = RF_FORM_POINTER, .type = RF_TYPE_TEXT};
    };
    const uint16_t types[] = {number, number};
    EXPECT_EQ(rfContextAddFunction(context, u"stripe", nullptr, RF_TYPE_TEXT, types, 2, stripe, nullptr), 0);
    char16_t error[256] = {};
    RFInstance* const instance = rfCompile(
        u"release 25; rowframe(units=1) header(height=0) detail(height=80) "
        u"table(column=(type=long name=id dbname=\"id\")) data(1) compute(band=detail x=\"30\" y=\"10\" width=\"60\" "
        u"height=\"20\" expression=\"paint(stripe(getpaintdc(), getpaintrectx()))\")",
        error, context);
    ASSERT_NE(instance, nullptr) << ShrToUtf8(error);
    const RFWindow window =
        rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 400, 200, 0, nullptr, nullptr, instance);
    std::vector<uint32_t> pixels(400 * 200, 0xFFFFFFFF);
    const RFCanvas canvas{pixels.data(), 400, 200, 1600};
    rfPaintDC(window, &canvas, nullptr);
    // 5 columns by 20 rows give 100 pixels. The color has red in its lowest byte, whereas the
    // pixels have it above green and blue, so 0x0000FF shows up as 0xFFFF0000. The next line finds
    // the field's top left corner at x 30, y 10.
    EXPECT_EQ(std::ranges::count(pixels, 0xFFFF0000), 5 * 20);
    EXPECT_EQ(pixels[10 * 400 + 30], 0xFFFF0000);
    RFControlCanvas later;
    // Outside of painting there is no canvas to be had.
    EXPECT_EQ(rfGetPaintCanvas(1, &later), 0);
    // The window goes before the context, whose function its expression calls.
    rfDestroyWindow(window);
    rfFreeContext(context);
}

TEST(Controls, ThatAreBusyAreAskedOnceMoreAndHearOfTheirSite) {
    Listener control(u"Any");
    Form form(withOle("clientname=\"Prices\" type=3"));
    rfOleEmbed(form.window, u"box", u"Any", "x", 1);
    Screen{form};
    form.doubleClick(Form::kWindow, {20, 10});
    EXPECT_EQ(ShrToUtf8(control.site->client_name) + ShrToUtf8(control.site->owner_name), "PricesRowframe");
    EXPECT_EQ(control.tell(50).window, form.window);
    EXPECT_EQ(control.tell(52).rectangle[2], 300);
    rfOleGetControlInfo(form.window)->host_value = 77;
    EXPECT_EQ(control.tell(73).number, 77);
    int asked = 0;
    control.closing = RF_CONTROL_BUSY;
    control.during = [&] { ++asked; };
    // A busy control stops the closing, which returns 0, and is asked again while the form waits.
    // Only when it answers 1 does closing succeed.
    EXPECT_EQ(rfOleDeactivate(form.window, 0, 0), 0);
    form.wait();
    EXPECT_GE(asked, 2);
    control.closing = 1;
    EXPECT_EQ(rfOleDeactivate(form.window, 0, 0), 1);
}

TEST(Controls, MayDoAnythingWhileTheyEndWithTheirObjectOrReport) {
    using Deed = std::function<void(Form&, Listener&)>;
    const Deed endReport = [](Form& form, Listener&) { rfDestroyWindow(form.window); };
    // The second part names the object that the first has just destroyed.
    const Deed endObject = [](Form& form, Listener&) { form.modify(u"destroy box box.x=1"); };
    const Deed tellAll = [](Form&, Listener& control) {
        for (int code = 0; code < 90; ++code)
            control.tell(code);
    };
    for (const Deed& ending : {endObject, endReport}) {
        for (const Deed& deed : {endReport, endObject, tellAll, Deed([](Form&form, Listener&) { Screen{form}; })}) {
            for (const bool isOpen : {false, true}) {
                Listener control(u"Any");
                Form form(withOle(R"(target="n")"));
                rfOleEmbed(form.window, u"box", u"Any", "x", 1);
                Screen{form};
                if (isOpen)
                    form.doubleClick(Form::kWindow, {20, 10});
                int calls = 0;
                control.during = [&] {
                    // Only the first call does the deed, or a deed that calls the control again
                    // would go round in circles. The count of 1 below shows that nothing, not even
                    // painting in the middle of the ending, reaches the control again.
                    if (++calls == 1)
                        deed(form, control);
                };
                ending(form, control);
                EXPECT_EQ(calls, 1);
                EXPECT_THAT(form.describe(u"box.type"), Not(HasSubstr("ole")));
                // The deed refers to the counter, which goes out of scope before the form does.
                control.during = nullptr;
            }
        }
    }
}

TEST(Controls, MayEndTheReportInAnyCall) {
    const std::u16string definitions[] = {
        withOle(R"(target="city")"), withOle(R"(target="city" range=-2)", "detail"),
        blobReport(
            R"(custom(band=detail id=2 xaml="<Any/>" x="0" y="30" width="9" height="9") tableblob(oleclass="Any" clientname="c")")};
    const Form bystander(withOle("")); // a key that ends the form is let go here
    for (const std::u16string& definition : definitions) {
        // Each round ends the report one call later than the round before. It goes on as long as
        // the last round got as far as its chosen call: if the steps make 7 calls, round 8 is the
        // first that the report survives, and the loop stops there. 29 is the upper limit.
        for (int last = 1, calls = last; calls >= last - 1 && last < 30; ++last) {
            Listener control(u"Any");
            Form form(definition);
            // Fails for the definition without an object named box, which gets its data as a blob
            // instead.
            if (rfOleEmbed(form.window, u"box", u"Any", "x", 1) != 0)
                putBlob(form, 1, "x");
            // Calls made while embedding are not counted.
            calls = 0;
            control.during = [&] { ++calls == last&& rfDestroyWindow(form.window); };
            const Folder folder;
            // The point 150, 10 lies in the object of the first two definitions and in the blob of
            // the third, so the same steps serve them.
            const std::function<void()> steps[] = {[&] { Screen{form}; },
                                                   [&] { form.send(RF_WM_LBUTTONDBLCLK, 0, RF_PAIR(150, 10)); },
                                                   [&] { form.send(RF_WM_LBUTTONDOWN, 0, RF_PAIR(150, 10)); },
                                                   [&] { form.type(u"k"); },
                                                   [&] { rfOleDeactivate(form.window, 0, 0); },
                                                   [&] { rfSavePdf(form.window, (folder / "a.pdf").c_str()); },
                                                   [&] { rfOleReset(form.window, 1); }};
            // Once the report is gone, the remaining steps are left out.
            for (const auto& each : steps)
                if (calls < last)
                    each();
            EXPECT_EQ(rfInstanceIsAlive(form.instance), calls < last);
            control.during = nullptr;
        }
    }
}

} // namespace
