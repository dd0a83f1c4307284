/*
 * Works the dialogs as a person would and checks what they leave behind in rows, messages and
 * returned strings. A Form shows a report, and inNextDialog takes a script for the dialog that
 * opens next, so the script has to be set before the call that opens it. That call comes back when
 * the dialog is closed, which is why scripts end with a key, a button or a command that closes it.
 * Some scripts send commands to the dialog procedures instead of using keys and mouse, and have to
 * get the same result.
 */
#include "include/rowframe/generate.h"
#include "platform/files.h"
#include "resources/dialogs/graph_pages.h"
#include "resources/dialogs/tables.h"
#include "rf/control/dialogs/placed_report.h"
#include "rf/engine/expr/function_templates.h"
#include "rf/engine/report/host/host_settings.h"
#include "tests/rf/dialogs/people.h"

#include <QAbstractButton>
#include <QAccessible>
#include <QApplication>
#include <QWidget>

#include <filesystem>
#include <fstream>

namespace {
// Decides the answer of CV_UtilGetCVTargetName below. It lasts as long as the process, so a test
// that sets it has to set it back.
bool isDeveloping = false;
}

// C linkage and default visibility keep the plain name of this function visible outside the test
// program, so that it can be looked up by that name.
extern "C" __attribute__((visibility("default"))) const char16_t* CV_UtilGetCVTargetName() {
    return isDeveloping ? u"target" : nullptr;
}

namespace {

using testing::HasSubstr;
using testing::IsEmpty;

// Four rows whose ids equal their row numbers, so a list such as "1 3 4" names rows and ids alike.
// The capital C shows how case counts: sorted by name it comes after a and b.
const std::u16string kLetters = formOf({{"id", "long"}, {"name"}}, R"(data(1, "b", 2, "a", 3, "b", 4, "C", ))");

// The middle of a line of a list, from 1; a half more is the gap below it.
CVPoint line(double number, int x = 20) {
    const int height = rfDialogLineHeight({u"", QFontInfo(QApplication::font()).pointSize()}) * 96 / 1000;
    return {x, int((number - 0.5) * height) + 1};
}

std::string spokenName(QWidget* control) {
    return QAccessible::queryAccessibleInterface(control)->text(QAccessible::Name).toStdString();
}

// Collects names and values of an element and all below it, depth first. A child may be null in
// Qt, and is then passed over.
std::string everythingSaid(const QAccessibleInterface& element) {
    std::string words =
        element.text(QAccessible::Name).toStdString() + ' ' + element.text(QAccessible::Value).toStdString() + '\n';
    for (int i = 0; i < element.childCount(); ++i)
        if (const QAccessibleInterface* child = element.child(i))
            words += everythingSaid(*child);
    return words;
}

// For strings that the caller owns: the text is copied first, then freed, so the pointer must not
// be used afterwards. Null becomes the word "null", which keeps it apart from an empty string.
std::string take(char16_t* text) {
    const std::string copy = text ? ShrToUtf8(text) : "null";
    rfStgFree(0, text);
    return copy;
}

// A folder of its own in the place of the user's settings.
struct OwnSettings {
    // To be declared before anything that reads settings, as the tests here do, so that it is also
    // the last to go. The destructor unsets the variable before it removes the folder.
    OwnSettings() {
        std::filesystem::create_directories(folder / "rowframe");
        setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
    }
    ~OwnSettings() {
        unsetenv("XDG_CONFIG_HOME");
        std::filesystem::remove_all(folder);
    }
    // Set before the constructor's body runs, although it is declared below it. The process number
    // keeps test programs that run at the same time out of each other's folder.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("dialogs-" + std::to_string(getpid()));
};

TEST(FilterDialog, BuildsAConditionFromItsLists) {
    Form form(kLetters);
    const auto& ids = kFilterDialog;
    form.inNextDialog([&] {
        EXPECT_EQ(form.title(), "Specify Filter");
        EXPECT_EQ(form.entries(ids.functions).size(), rfFunctionTemplates().size());
        EXPECT_FALSE(form.sees(ids.help));
        // A function is put in with its placeholder selected, so the column picked next takes the
        // place of the s. End then moves behind the closing parenthesis before button 109 adds its
        // operator.
        form.pick(ids.functions, u"upper(");
        EXPECT_EQ(form.selectedText(ids.text), " s ");
        form.pick(ids.columns, u"name");
        form.press("End");
        form.click(109);
        form.press("Return"); // not complete
        EXPECT_EQ(form.text(ids.text), "upper( name ) >= ");
        form.type(u"'B'");
        form.press("Alt+V, Return");
    });
    EXPECT_GE(rfSetFilter(form.window, nullptr), 0);
    EXPECT_EQ(form.rows(), "1 3 4");
    EXPECT_THAT(form.messages, ElementsAre(testing::_, "Filter is OK."));

    // The dialog opens with the filter now in force. A sum over rows is refused, and after Escape
    // both the filter and the rows are as before.
    form.inNextDialog([&] {
        EXPECT_EQ(form.text(ids.text), "upper( name ) >= 'B'");
        form.type(u" and sum(id) > 1\n");
        form.press("Escape");
    });
    EXPECT_EQ(form.send(RFM_SETFILTER), -1);
    EXPECT_EQ(form.messages.back(), "Expression cannot contain an aggregate function.");
    EXPECT_EQ(form.rows(), "1 3 4");

    form.inNextDialog([&] {
        // What is left is a single blank, which counts as no filter, so all four rows come back.
        form.press("Ctrl+A, Space");
        // The procedure of another kind of dialog answers 0 and leaves this one open, so that the
        // next line can still press its button.
        EXPECT_EQ(RF_SortDlgProc(0, RF_WM_COMMAND, kCancelButton, 0), 0);
        EXPECT_EQ(rfFilterDlgProc(0, RF_WM_COMMAND, kOkButton, 0), 1);
    });
    rfSetFilter(form.window, nullptr);
    EXPECT_EQ(form.rows(), "1 2 3 4");
}

TEST(ExpressionDialog, ChecksWithTheCompiler) {
    Form form(kLetters);
    char16_t* out = nullptr;
    form.inNextDialog([&] {
        // An empty expression is refused with a message and the dialog stays open. After sum( is
        // picked, typing id replaces the selected argument and leaves the rest of the template,
        // "for all", in place.
        form.press("Ctrl+A, Delete, Return");
        form.pick(kExpressionDialog.functions, u"sum(");
        form.type(u"id");
        form.press("Alt+V, Return");
    });
    EXPECT_EQ(rfExprDialog(form.window, u"1", nullptr, &out, 0), 0);
    EXPECT_EQ(take(out), "sum( id for all )");
    EXPECT_THAT(form.messages, ElementsAre("NULL expression is not valid.", "Expression is OK."));

    form.inNextDialog([&] {
        // Set inside the outer script, because the message box opens during the Return on the next
        // line and must be closed before the script can go on.
        form.inNextMessageBox([&] { rfMessageBoxDlgProc(0, RF_WM_COMMAND, kOkButton, 0); });
        form.press("Return"); // no condition
        rfModifyExprDlgProc(0, RF_WM_COMMAND, kCancelButton, 0);
    });
    EXPECT_EQ(rfValidationExprDialog(form.window, u"id + 1", nullptr, &out, 0), RF_REFUSED);
    form.inNextDialog([&] { form.press("Return"); });
    // A blank expression is accepted when the last argument is 1, and the result is then null and
    // not an empty string.
    EXPECT_EQ(rfValidationExprDialog(form.window, u" ", nullptr, &out, 1), 0);
    EXPECT_EQ(out, nullptr);
}

TEST(ExpressionDialog, NamesAndSelectsWhatIsUnknown) {
    Form form(kLetters);
    form.inNextDialog([&] {
        // The unknown name is selected after each refusal, so the next typing replaces just that.
        // Foo becomes lenn(name), then lenn becomes len, which leaves id > len(name) and name =
        // 'a'. Only row 2 fits, with 2 > 1 and the name a.
        form.type(u"id > Foo and name = 'a'\n");
        form.type(u"lenn(name)\n");
        EXPECT_EQ(form.selectedText(kFilterDialog.text), "lenn");
        form.type(u"len\n");
    });
    rfSetFilter(form.window, nullptr);
    EXPECT_EQ(form.rows(), "2");
    char16_t* out = nullptr;
    form.inNextDialog([&] { form.press("Return, Escape"); });
    rfExprDialog(form.window, u"if(id = 1, nme, 'x')", nullptr, &out, 0);
    EXPECT_THAT(form.messages,
                ElementsAre("Expression is not valid.\n\nThere is no 'Foo'.", HasSubstr("'lenn'"), HasSubstr("'nme'")));
}

TEST(ExpressionDialog, ItsProcedureWorksEveryControl) {
    Form form(kLetters);
    // Chooses the second column, counted from 0, sends the list's notification and then one
    // command for each button. The text is read before the cancel command, since the dialog's
    // controls are not to be used after that.
    const auto workAll = [&](auto procedure, const CVExpressionTemplate& ids, std::initializer_list<int> buttons) {
        form.widget(ids.columns)->setProperty("currentRow", 1);
        procedure(0, RF_WM_COMMAND, RF_PAIR(ids.columns, 1), 0);
        for (const int id : buttons)
            procedure(0, RF_WM_COMMAND, id, 0);
        const std::string text = form.text(ids.text);
        procedure(0, RF_WM_COMMAND, kCancelButton, 0);
        return text;
    };
    form.inNextDialog([&] {
        EXPECT_EQ(workAll(rfFilterDlgProc, kFilterDialog, {107, 108, 109, 110, 112, 113}),
                  " name  <  >  >=  <=  (  ) ");
    });
    rfSetFilter(form.window, nullptr);
    form.inNextDialog([&] {
        EXPECT_EQ(workAll(rfModifyExprDlgProc, kExpressionDialog, {114, 115, 116, 117, 118, 119}),
                  " name  +  -  (  *  /  ) ");
    });
    char16_t* out = nullptr;
    rfExprDialog(form.window, u"", nullptr, &out, 0);
}

TEST(FileBox, ItsProcedureCentresItWhereTheScreenHasRoom) {
    Form form(kLetters);
    form.control().window()->move({200, 300});
    form.inNextDialog([&] {
        QWidget* box = form.widget(Form::kWindow);
        // Moves the box out of the way first, so that its place afterwards can only come from the
        // procedure.
        box->move(900, 900);
        EXPECT_EQ(RF_Print_Filename_Proc(0, RF_WM_INITDIALOG, 0, 0), 0);
        const CVPoint middle = form.control().window()->toScreen({200, 100});
        EXPECT_LT((box->geometry().center() - QPoint(middle.x, middle.y)).manhattanLength(), 9);
        // The middle of the window now lies where a centred box would reach beyond the top left of
        // the screen, so the box has to stop at 0, 0.
        form.control().window()->move({-300, -100});
        EXPECT_EQ(RF_Print_Filename_Proc(0, RF_WM_INITDIALOG, 0, 0), 0);
        EXPECT_EQ(box->pos(), QPoint(0, 0));
        form.press("Escape");
    });
    form.send(RFM_SAVEAS);
}

TEST(FileBox, ATypedEndingNamesTheFormOfSavedRows) {
    // The first four bytes of a file tell which format was written. Nothing but the typed ending
    // differs between the two cases.
    const std::pair<const char*, std::string> cases[] = {{"rows.pdf", "%PDF"}, {"rows.xls", "\xd0\xcf\x11\xe0"}};
    for (const auto& [name, mark] : cases) {
        Form form(kLetters);
        const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / name;
        // A file left by an earlier run could otherwise satisfy the check, or lead to a question
        // about replacing it.
        std::filesystem::remove(file);
        form.inNextDialog([&] {
            form.press("Ctrl+A");
            form.type(file.u16string());
            form.press("Return");
        });
        form.send(RFM_SAVEAS);
        // Starts as four zero bytes, so if no file was written the comparison fails with a plain
        // message.
        std::string begin(4, 0);
        std::ifstream(file, std::ios::binary).read(begin.data(), 4);
        EXPECT_EQ(begin, mark) << name;
    }
}

TEST(PrintDialog, OffersWhatThePrintJobCanDo) {
    Form form(kLetters);
    QStringList offered;
    form.inNextDialog([&] {
        // Takes the buttons that are not hidden and strips the mark for the shortcut key from
        // their texts, so that they can be compared with plain words.
        for (const auto* choice : QApplication::activeModalWidget()->findChildren<QAbstractButton*>())
            if (!choice->isHidden())
                offered << choice->text().remove(QLatin1Char('&'));
        form.press("Escape");
    });
    form.send(RFM_PRINTDIALOG);
    EXPECT_TRUE(offered.contains(QStringLiteral("Pages from")));
    EXPECT_FALSE(offered.contains(QStringLiteral("Pages")) || offered.contains(QStringLiteral("Reverse")));
}

TEST(SortDialog, KeysAreDraggedInAboutAndOut) {
    using namespace sortDialog;
    Form form(kLetters);
    // Runs a script in the sort dialog and returns the resulting sort with the order of the rows.
    // The sort stays on the form, so each call below starts from the one before and their order
    // matters.
    const auto sorted = [&](std::function<void()> script) {
        form.inNextDialog(std::move(script));
        rfSetSort(form.window, nullptr);
        return form.describe(u"rowframe.table.sort") + "= " + form.rows();
    };
    EXPECT_EQ(sorted([&] {
                  form.drag(sources, line(1), keys, line(5));
                  form.pressMouse(sources, line(2));
                  // Taken while the button is down but before the pointer reaches the list, to
                  // compare with the picture that has the marker for the drop.
                  const QImage before = form.widget(keys)->grab().toImage();
                  form.moveMouse(keys, line(0.6));
                  EXPECT_NE(form.widget(keys)->grab().toImage(), before) << "no marker";
                  form.releaseMouse(keys, line(0.6));
                  form.click(keys, line(2, form.widget(keys)->width() - 45));
                  form.press("Return");
              }),
              "name A,id D= 2 3 1 4");
    EXPECT_EQ(sorted([&] {
                  form.drag(keys, line(1), keys, line(7));
                  form.click(kOkButton);
              }),
              "id D,name A= 4 3 2 1");
    EXPECT_EQ(sorted([&] {
                  form.drag(keys, line(1), sources, line(1));
                  form.inNextDialog([&] {
                      EXPECT_EQ(form.text(kExpressionDialog.text), "name");
                      form.press("Ctrl+A");
                      // For ids 1 to 4 this gives 11, 22, 3 and 14, so ascending order is 3, 1, 4,
                      // 2. The name that is added after it has no ties to settle.
                      form.type(u"mod(id, 3) * 10 + id\n");
                  });
                  form.doubleClick(keys, line(1));
                  form.drag(sources, line(2), keys, line(3));
                  form.click(kOkButton);
              }),
              "mod(id, 3) * 10 + id A,name A= 3 1 4 2");
    EXPECT_THAT(sorted([&] {
                    // Escape must also undo the removal that was already visible in the dialog, so
                    // the sort of the previous step remains.
                    form.drag(keys, line(1), sources, line(1));
                    form.press("Escape");
                }),
                HasSubstr("mod("));
}

TEST(SortDialog, PeopleTakeColumnsByTheirHeadings) {
    using namespace sortDialog;
    // With this style the list speaks the heading of nm, the text object nm_t, and offers no
    // button for editing. The sort that results still uses the column's own name.
    Form form(formOf({{"id", "long"}, {"nm"}},
                     R"(text(band=header name=nm_t text="Sur/name" x="84" y="0" width="80" height="18")
                        data(1, "b", 2, "a",))"),
              0, RF_EX_FORM_HABITS);
    form.inNextDialog([&] {
        EXPECT_FALSE(form.sees(toEdit));
        const auto* list = QAccessible::queryAccessibleInterface(form.widget(sources));
        ASSERT_TRUE(list);
        EXPECT_THAT(everythingSaid(*list), HasSubstr("Sur/name"));
        form.doubleClick(sources, line(2));
        form.click(kOkButton);
    });
    rfSetSort(form.window, nullptr);
    EXPECT_EQ(form.describe(u"rowframe.table.sort"), "nm A");
}

TEST(SortDialog, KeysDoWhatTheMouseDoes) {
    Form form(kLetters);
    form.inNextDialog([&] {
        form.press("Space, Down, Space, Space"); // id, and name twice
        // Tab goes to the keys, where Space turns id to descending. Ctrl+Down moves it below the
        // first name, Down goes on to the second name and Delete removes that one. The selection
        // is then on id, which F2 opens for editing, so it becomes -id and keeps its D.
        form.type(u"\t ");
        form.press("Ctrl+Down, Down, Delete");
        form.inNextDialog([&] { form.press("Ctrl+A"), form.type(u"-id\n"); });
        form.press("F2, Return");
    });
    rfSetSort(form.window, nullptr);
    EXPECT_EQ(form.describe(u"rowframe.table.sort"), "name A,-id D");
}

std::u16string withArguments(const std::string& arguments, const std::string& where) {
    return peopleReport("select * from people where " + where, "arguments=(" + arguments + ")");
}

using Asking = PeopleTest;

TEST_P(Asking, ArgumentsAreTypedCheckedAndScrolled) {
    using namespace argumentsDialog;
    // Five arguments for four visible lines, so the dialog has to scroll. The controls of a line
    // are found by adding step to those of the line above, and value + 3 * step is the last
    // visible one.
    Form form(withArguments(R"(("low", number), ("a", string), ("b", string), ("c", date), ("ids", numberlist))",
                            "id >= :low and id in (:ids) and name <> :b"));
    connect(form);
    form.inNextDialog([&] {
        EXPECT_TRUE(form.sees(bar) && form.isTicked(isNull) && !form.sees(remember));
        // The two tabs pass over a and reach b. Return is refused because x is no number, and the
        // typing of 2 then replaces the x.
        form.type(u"x\t\tBo\n");
        EXPECT_EQ(form.text(value), "x");
        form.type(u"2\n");
        EXPECT_EQ(form.focused(), value + 3 * step);
        EXPECT_EQ(form.text(position) + form.text(type + 3 * step), "2Number Array");
        EXPECT_EQ(spokenName(form.widget(value + 3 * step)), "ids, Number Array");
        EXPECT_EQ(spokenName(form.widget(isNull)), "a, Null");
        form.type(u"1, 2 3,z\n");
        // Commas and blanks both separate the numbers, so this is 1, 2, 3 and 6. With low at 2,
        // the rows 2, 3 and 6 remain.
        form.type(u"1, 2 3,6");
        form.turnWheel(1);
        EXPECT_EQ(form.text(value), "2");
        form.click(isNull + 2 * step);
        EXPECT_EQ(form.text(value + 2 * step), "");
        for (const auto& [request, first] : {std::pair{RF_SCROLL_BOTTOM, "2"}, {RF_SCROLL_LINE_BACK, "1"}}) {
            EXPECT_EQ(rfSelectArgDlgProc(0, RF_WM_VSCROLL, request, 0), 1);
            EXPECT_EQ(form.text(position), first);
        }
        form.click(value);
        // The shortcut ticks null for the argument that has the focus, and typing a value takes
        // the tick away again.
        form.press("Alt+N");
        EXPECT_TRUE(form.isTicked(isNull));
        form.type(u"2");
        EXPECT_FALSE(form.isTicked(isNull));
        form.press("Ctrl+End, Tab");
        EXPECT_EQ(form.focused(), kOkButton);
        form.press("Return");
    });
    EXPECT_EQ(found(form), "236");
    EXPECT_THAT(form.messages, ElementsAre("Argument 'low' needs a number, which 'x' is not.",
                                           "Please supply argument 'ids' with a value.", HasSubstr("'z'")));

    // Giving up the second time returns -1 and leaves the rows of the first retrieve in place.
    form.inNextDialog([&] { form.press("Escape"); });
    EXPECT_EQ(rfRetrieve(form.window, nullptr, 0), -1);
    EXPECT_EQ(form.rows(), "2 3 6");
}

TEST_P(Asking, PeopleFindWhatTheyChoseTheLastTime) {
    using namespace argumentsDialog;
    Form form(withArguments(R"(("low", number), ("day", date), ("name", string), ("ids", numberlist))",
                            "id >= :low and name <> :name and :day is not null and id in (:ids)"),
              0, RF_EX_FORM_HABITS);
    connect(form);
    form.inNextDialog([&] {
        EXPECT_TRUE(form.isTicked(isNull) && !form.sees(type));
        form.type(u"2\t2026-03-01\tBo\t2, 3, 6\n");
    });
    const std::string rows = found(form);
    // The same form asks again and starts with the earlier values. The list comes back with blanks
    // for the commas, and accepting it unchanged must find the same rows.
    form.inNextDialog([&] {
        EXPECT_EQ(form.text(value) + form.text(value + 2 * step) + form.text(value + 3 * step), "2Bo2 3 6");
        EXPECT_FALSE(form.isTicked(isNull + step));
        form.press("Return");
    });
    EXPECT_EQ(found(form), rows);
}

TEST_P(Asking, ArgumentsAreRememberedAndCancelledForAll) {
    const OwnSettings settings;
    const std::u16string definition = withArguments(R"(("low", number))", "id >= :low");
    Form form(definition);
    const HostedReport inner(definition, RF_VERTICAL_BAR);
    connect(form);
    form.modify(u"rowframe.message.title='People/all'");
    // The box for remembering is not shown in the tests above, where this is false. It has to be
    // true before the dialog opens, and goes back to false before the nested retrieves below.
    isDeveloping = true;
    form.inNextDialog([&] { form.type(u"5"), form.press("Alt+R, Return"); });
    EXPECT_EQ(found(form), "56");
    form.inNextDialog([&] { form.press("Alt+R, Return"); });
    EXPECT_EQ(found(form), "56");
    isDeveloping = false;

    // Starts a retrieve of the inner report as soon as that of the form ends. Just one script is
    // set for the two, so cancelling for all in the first dialog has to spare the inner report its
    // own.
    form.during = [&](int event, auto) {
        event == RF_RETRIEVE_END ? void(rfRetrieve(inner.window, nullptr, 0)) : void();
    };
    form.inNextDialog([&] { rfSelectArgDlgProc(0, RF_WM_COMMAND, argumentsDialog::cancelAll, 0); });
    EXPECT_EQ(rfRetrieve(form.window, nullptr, 0), -1);
    // Asked for by itself, the inner report gets a dialog again, so the earlier cancelling did not
    // last. Here Escape arrives through the procedure of the text field.
    form.inNextDialog([&] { RF_SubClassArgEditProc(0, RF_WM_KEYDOWN, int(CVKey::escape), 0); });
    EXPECT_EQ(rfRetrieve(inner.window, nullptr, 0), -1);
}

TEST_P(Asking, CriteriaAreAskedBeforeARetrieve) {
    Form form(peopleReport("select * from people", "", "criteria.dialog=yes", "criteria.required=yes"));
    connect(form);
    form.inNextDialog([&] {
        EXPECT_EQ(form.title(), "Specify Retrieval Criteria");
        // Refused because criteria.required asks for a value and none was given. The dialog stays
        // open for the typing that follows, whose O'Neil has a quote that must reach the database
        // as part of the name.
        form.press("Return");
        form.type(u"1\t\t4\tO'Neil\t2\tAl\n");
    });
    EXPECT_EQ(found(form), "14");
    EXPECT_THAT(form.messages,
                ElementsAre("One or more values for 'id' must be provided. Only equality (=) is allowed."));

    // The typed 3 replaces the first value, 1, while the 4 is still there, which gives the rows 3
    // and 4.
    form.inNextDialog([&] { form.type(u"3\n"); }); // starts with the last ones
    EXPECT_EQ(found(form), "34");
    form.inNextDialog([&] {
        rfQryDlgProc(0, RF_WM_COMMAND, RF_PAIR(criteriaDialog::grid, RF_TABBED_BACK_OUT), 0);
        EXPECT_EQ(form.focused(), kCancelButton);
        rfQryDlgProc(0, RF_WM_COMMAND, kCancelButton, 0);
    });
    EXPECT_EQ(rfRetrieve(form.window, nullptr, 0), -1);

    // A host may answer in place of the dialog: by returning 1 it has its changed select used for
    // the retrieve. No script is set here, since no dialog is expected. The text is a literal and
    // so outlives the call.
    form.instance->states.of<RFHostSettings>().askCriteria = [](RFInstance*, const char16_t*,
                                                                const char16_t** changed) {
        *changed = u"select * from people where id = 2";
        return 1;
    };
    EXPECT_EQ(found(form), "2");
}

TEST_P(Asking, DatesAreTypedInTheOrderThatTheirColumnShows) {
    Form form(peopleReport());
    connect(form);
    EXPECT_EQ(form.modify(u"born.criteria.dialog=yes"), "");
    // Read with the day first this is 1 June 1985, the birthday of person 2. With the month first
    // it would be 6 January.
    form.inNextDialog([&] { form.type(u"01.06.1985\n"); });
    EXPECT_EQ(found(form), "2");
}

// Only the database can tell what a new select compares its argument with, and that is after it was typed.
TEST_P(Asking, ANewSelectReadsADayAsItsPeopleTypeIt) {
    // Holds for as long as this object lives, and makes 1/6/1985 mean 1 June.
    const ShrSettingsOverride french(u"[intl]\nsShortDate=dd/MM/yyyy");
    ScriptedUser user;
    RFInstance* const select = rfOpenSelect(u"select id from people where born = :born", nullptr, nullptr);
    const RFWindow rows = rfCreateWindow(nullptr, nullptr, 0, 0, 0, 0, 0, 0, nullptr, nullptr, select);
    // The select was opened without a connection, so it needs this one before it can retrieve.
    select->report->SetTransaction(transaction.get());
    user.inNextDialog([&] { user.type(u"1/6/1985\n"); });
    EXPECT_EQ(rfRetrieve(rows, nullptr, 0), 1);
    // The select's own window is not used for the check. Its definition makes a second report,
    // which takes over the rows and is read instead. The definition is freed after that report was
    // made from it.
    char16_t* const definition = rfSelectDefinition(select);
    const HostedReport page(definition);
    rfTakeSelectedRows(page.window, select);
    EXPECT_EQ(page.item(1, 1), "2");
    rfSyntaxFree(nullptr, definition);
    rfDestroyWindow(rows);
}

TEST_P(Asking, AnArgumentStaysAValueOnItsWayThroughTheCriteriaDialog) {
    Form form(peopleReport("select * from people where name <> :who order by id", R"(arguments=(("who", string)))",
                           "criteria.dialog=yes"));
    connect(form);
    // The first name belongs to person 3, so of the ids below 4 just 1 and 2 remain. The others
    // hold quotes, comment marks, tildes, line breaks or the name of an argument. Taken as plain
    // values they equal no name, so all three rows have to come back.
    for (const char16_t* who : {u"Al", u"x' or 1=1 --", u"~\" union select :who ?", u"a\nb\t~n -- \\"}) {
        form.inNextDialog([&] { form.type(u"< 4\n"); });
        EXPECT_GT(rfRetrieve(form.window, &who, 1), 0) << form.message();
        EXPECT_EQ(form.rows(), who[0] == u'A' ? "1 2" : "1 2 3") << ShrToUtf8(who);
    }
}

TEST_P(Asking, CriteriaMayNameArguments) {
    Form form(peopleReport());
    // The dialog gets the address of head alone and finds the entry behind it in memory, so
    // nothing may stand between the two.
    struct {
        RFArgumentInfo head{1, 1};
        RFArgumentEntry entry{u"low", RF_ARGUMENT_NUMBER};
    } names;
    form.inNextDialog([&] {
        // There is no argument high, so leaving the field brings the one message counted below.
        // The field is then selected and overwritten with the name that exists.
        form.type(u"> :high\t");
        form.press("Ctrl+A");
        form.type(u"> :low\n");
    });
    // Criteria travel as one string with a tab between the columns. The leading tab puts Bo in the
    // second, and the two tabs at the end stand for columns left empty.
    EXPECT_EQ(take(rfQryDialog(form.window, u"select * from people", &names.head, u"\tBo", nullptr)), "> :low\tBo\t\t");
    EXPECT_EQ(form.messages.size(), 1u);
}

TEST_P(Asking, SavedCriteriaWriteNumbersAsSqlInEveryRegion) {
    const ShrSettingsOverride german(u"[intl]\nsDecimal=,\nsThousand=.");
    Form form(peopleReport());
    struct {
        RFArgumentInfo head{1, 1};
        RFArgumentEntry entry{u"low", RF_ARGUMENT_NUMBER};
    } names;
    // In saved criteria the point marks decimals whatever the region, so 1.125 keeps its value and
    // comes back as 1.1250. Typed text follows the region: there 1.125 means 1125, and 1,5 is
    // written back as 1.5.
    for (const auto& [saved, typed, expected] :
         {std::tuple{u"> 1.125\t\t\tor in (1.500, 2.25)", u"\n", "> 1.1250\t\t\tor in (1.5000, 2.25)"},
          {u"", u"> 1.125\n", "> 1125\t\t\t"},
          {u"", u"> 1,5\n", "> 1.5\t\t\t"}}) {
        form.inNextDialog([&] { form.type(typed); });
        EXPECT_EQ(take(rfQryDialog(form.window, u"select * from people", &names.head, saved, nullptr)), expected);
    }
}

// Repeats each Asking test for every database in the list, since arguments and criteria end up in
// that database's own SQL.
INSTANTIATE_TEST_SUITE_P(Database, Asking, kDatabasesWithStandardQuotes, testDatabaseName);

TEST(CriteriaPage, StandsInAHostsWindowAndIsCheckedOnApply) {
    Form form(peopleReport("select * from people", "", "criteria.dialog=yes", "criteria.required=yes"));
    form.send(RF_WM_SHOWWINDOW, 0);
    // The callbacks below are passed as plain function pointers and cannot capture, so they reach
    // these two as statics. As statics outlast a run of the test, both are cleared before use.
    static int applied;
    static std::string asked;
    applied = 0;
    asked.clear();
    char16_t* criteria = nullptr;
    // Tells the page which report and select it works for. The callback asks for the update, which
    // leaves the text in criteria for the caller to free.
    RFCriteriaPage record{.window = form.window,
                          .apply = [](RFCriteriaPage* page) { applied += rfInvokeCriteriaUpdate(page); },
                          .select = u"select * from people",
                          .criteria = &criteria};
    QWidget sheet;
    // Makes the empty widget a window that the page can stand in. Its function notes the requests
    // for focus and the button commands that the page sends to its host.
    const RFWindow page =
        rfAdoptWindow(RF_QT_WIDGET, std::bit_cast<uintptr_t>(&sheet),
                      [](RFWindow, uint32_t message, int64_t first, int64_t) -> int64_t {
                          if (message == RF_PAGE_FOCUS_WANTED || message == RF_WM_COMMAND)
                              asked += (message == RF_WM_COMMAND ? " push " : " focus ") + std::to_string(first);
                          return 0;
                      });
    ASSERT_EQ(RF_QMXcritDlgProc(page, RF_WM_INITDIALOG, 0, std::bit_cast<int64_t>(&record)), 1);
    sheet.show();
    const auto isRefused = [&] {
        // Starts at -1, so that an answer of 0 can be told from a notice that was not answered.
        RFPageNotice notice{RF_PAGE_APPLY, -1};
        RF_QMXcritDlgProc(page, RF_WM_NOTIFY, 0, std::bit_cast<int64_t>(&notice));
        return notice.is_refused;
    };
    // Refused because a value is required and the page is empty. Since applied is 1 after both
    // attempts, the refused one did not reach the callback.
    EXPECT_EQ(isRefused(), 1);
    form.type(u"7");
    EXPECT_EQ(isRefused(), 0);
    EXPECT_EQ(applied, 1);
    EXPECT_EQ(take(criteria), "7\t\t\t");
    // The page has no buttons of its own for these keys and passes them to its host, as command 1
    // and as a wish to move the focus.
    form.press("Return, Shift+Tab");
    EXPECT_EQ(asked, " push 1 focus 2");
    EXPECT_EQ(RF_QMXcritDlgProc(page, RF_WM_DESTROY, 0, 0), 1);
    rfDestroyWindow(page);
}

// Gives check a fresh report for each of five ways to open a dialog, and reduces their different
// results to one answer: whether the person accepted. The dialog does not open until check calls
// isAnswered, so it can set its script first. The definition has an argument, a sort and criteria,
// so that each dialog has something to show.
void forEveryDialog(const std::function<void(Form&, const std::function<bool()>& isAnswered)>& check) {
    using Open = bool (*)(RFWindow);
    for (const Open open :
         std::initializer_list<Open>{[](RFWindow window) { return rfSetFilter(window, nullptr) >= 0; },
                                     [](RFWindow window) { return rfSetSort(window, nullptr) >= 0; },
                                     [](RFWindow window) { return rfRetrieve(window, nullptr, 0) >= 0; },
                                     [](RFWindow window) {
                                         char16_t* const select =
                                             rfQryDialog(window, u"select * from people", nullptr, nullptr, nullptr);
                                         const bool isAnswered = select != nullptr;
                                         rfStgFree(0, select);
                                         return isAnswered;
                                     },
                                     [](RFWindow window) {
                                         char16_t* out = nullptr;
                                         const bool isAnswered = rfExprDialog(window, u"1", nullptr, &out, 0) == 0;
                                         rfStgFree(0, out);
                                         return isAnswered;
                                     }}) {
        Form form(peopleReport("select * from people where id = :id",
                               R"(arguments=(("id", number), ("since", date)) sort="name d, id a")",
                               "criteria.dialog=yes"));
        check(form, [&] { return open(form.window); });
    }
}

TEST(EveryDialog, EndsWithItsReport) {
    forEveryDialog([](Form& form, const auto& isAnswered) {
        // Destroys the report while its dialog is open. The waiting call has to return by itself
        // and count as not answered.
        form.inNextDialog([&] { rfDestroyWindow(form.window); });
        EXPECT_FALSE(isAnswered());
    });
}

TEST(EveryDialog, EndsWithItsReportAlsoUnderAnother) {
    Form sorted(kLetters);
    sorted.modify(u"rowframe.table.sort='id a'");
    // Three levels deep: the double click opens the expression dialog over the sort dialog, and
    // the unfinished expression brings up a message box. Destroying the report there has to close
    // all three, from the inside out, before the first call can return.
    sorted.inNextDialog([&] {
        sorted.inNextDialog([&] {
            sorted.inNextMessageBox([&] { rfDestroyWindow(sorted.window); });
            sorted.type(u" +\n");
        });
        sorted.doubleClick(sortDialog::keys, line(1));
    });
    EXPECT_LT(rfSetSort(sorted.window, nullptr), 0);
}

TEST(EveryDialog, SurvivesTheLossOfColumns) {
    forEveryDialog([](Form& form, const auto& isAnswered) {
        form.inNextDialog([&] {
            form.modify(u"destroy column pay destroy column name");
            form.press("Return");
            // Return may be refused now that columns are gone, or may have closed the dialog, so
            // Escape is sent just where one is still open.
            if (QApplication::activeModalWidget())
                form.press("Escape");
        });
        // Either answer will do. What counts is that the call returns and the report is not left
        // in query mode.
        isAnswered();
        EXPECT_EQ(form.describe(u"rowframe.querymode"), "no");
    });
}

TEST(EveryDialog, StaysAwayFromAQuietReport) {
    forEveryDialog([](Form& form, const auto& isAnswered) {
        // No script is set from here on, because no dialog may open. A faulty filter that is
        // passed in directly is refused too, but without a message.
        form.modify(u"rowframe.nouserprompt=yes");
        EXPECT_FALSE(isAnswered());
        EXPECT_LT(rfSetFilter(form.window, u"id >"), 0);
        EXPECT_THAT(form.messages, IsEmpty());
    });
}

TEST(EveryDialog, HasRoomForALargeFontAndOffersHelp) {
    forEveryDialog([](Form& form, const auto& isAnswered) {
        const QFont usual = QApplication::font();
        // Optional: if the variable names a folder, each dialog is saved there as a picture, named
        // by its title and the font size.
        const char* folder = getenv("ROWFRAME_PHOTOS");
        for (const int points : {usual.pointSize(), 20}) {
            QApplication::setFont(QFont(usual.family(), points));
            // The help button appears once a help file is named. Its number differs between the
            // dialogs, so finding one of those listed is enough.
            form.modify(u"rowframe.help.file='help.html'");
            form.inNextDialog([&] {
                EXPECT_THAT(form.cutTexts(), IsEmpty());
                EXPECT_TRUE(form.sees(114) || form.sees(116) || form.sees(122) || form.sees(131) || form.sees(112));
                if (folder)
                    form.photograph(folder + ("/" + form.title()) + std::to_string(points) + ".png");
                form.press("Escape");
            });
            EXPECT_FALSE(isAnswered());
        }
        // The font belongs to the whole application, so later tests would inherit the large one.
        QApplication::setFont(usual);
    });
}

TEST(ProfileRequest, IsAnsweredInAFile) {
    const OwnSettings settings;
    const HostedReport host(kLetters);
    const std::filesystem::path answer = settings.folder / "answer", saved = settings.folder / "saved";
    const auto ask = [&](int kind, const std::string& request) {
        // The stream is a temporary that closes at the end of this statement, so the request is
        // complete on disk before the message below is sent.
        std::ofstream(settings.folder / "rowframe/qmqarfi.ini") << "[Output]\nFilename=" << answer.string() << "\n"
                                                                << request;
        // A result of 0 means that the answer is in the file. Other results are returned as text,
        // so "-1" and "-5" can be compared in the same way.
        const int64_t result = host.send(RFM_SAVEROWSAS, kind);
        return result == 0 ? cvReadFile(answer.u16string()).value_or("") : std::to_string(result);
    };
    // The answer is UTF-16 with a byte order mark, so "2" takes four bytes. The length is given
    // because of the zero byte, and the literal is split because the digit would otherwise be read
    // as part of the hexadecimal escape.
    EXPECT_EQ(ask(1, "[Describe]\nCommand=rowframe.column.count"), std::string("\xFF\xFE"
                                                                               "2\0",
                                                                               4));
    EXPECT_EQ(ask(2, "[Item]\nRow=4\nColumn=2"), std::string("\xFF\xFE"
                                                             "C\0",
                                                             4));
    EXPECT_EQ(ask(2, "[Item]\nRow=9\nColumn=2"), "-1");
    // The rows go to a file of their own, and the answer holds nothing but the byte order mark.
    EXPECT_EQ(ask(3, "[Save]\nType=2\nHeadings=1\nFilename=" + saved.string()), "\xFF\xFE");
    EXPECT_THAT(cvReadFile(saved.u16string()).value_or(""), testing::StartsWith(std::string("\xFF\xFEi\0d\0,\0", 8)));
    EXPECT_EQ(ask(1, ""), "-5");
    EXPECT_EQ(ask(9, ""), "\xFF\xFE");
}

TEST(Dialogs, GiveEachControlANameForScreenReaders) {
    // The dialogs need someone to notify, but nothing is pressed here.
    struct : CVDialogOwner {
        void noticed(int, CVNotice) override {}
    } owner;
    for (const CVDialogTemplate* table : {&kFilterDialog.dialog, &kExpressionDialog.dialog, &sortDialog::kTable,
                                          &crosstabDialog::kTable, &criteriaDialog::kTable, &argumentsDialog::kTable,
                                          &graphpage::kTemplate, &axispage::kTemplate, &textpage::kTemplate}) {
        const CVDialog dialog(*table, owner);
        // The comparison relies on the order of the kinds: those before button are passed over, as
        // are arrows and pictures after it.
        for (const CVControl& control : table->controls)
            if (control.kind >= CVControlKind::button && control.kind != CVControlKind::arrows &&
                control.kind != CVControlKind::picture) {
                EXPECT_NE(spokenName(dialog.place(control.id).widget()), "") << control.id;
            }
    }
}

TEST(WindowText, NamesTheReport) {
    // The window's text names the report to load. The name has to match in case as well, as the
    // same text with TYP below creates no window.
    const RFWindow list =
        rfCreateWindow(nullptr, u"typ(sort_expr)", RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, nullptr);
    EXPECT_EQ(take(rfDescribe(list, u"rowframe.column.count")), "2");
    rfDestroyWindow(list);
    EXPECT_EQ(rfCreateWindow(nullptr, u"TYP(sort_expr)", RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr, nullptr), 0u);

    char16_t error[256];
    // With RF_REPORT_IN_RECORD the window gets the address of this array in place of an instance,
    // and takes the report from its third entry.
    RFInstance* record[3] = {nullptr, nullptr, rfCompile(kLetters.c_str(), error, nullptr)};
    const RFWindow window = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE | RF_REPORT_IN_RECORD, 0, 0, 0, 0, 0,
                                           nullptr, nullptr, reinterpret_cast<RFInstance*>(record));
    EXPECT_EQ(rfRowCount(window, RF_PRIMARY), 4);
    rfDestroyWindow(window);
}

} // namespace
