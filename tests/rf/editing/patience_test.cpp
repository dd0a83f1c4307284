// Work that takes long can be given up at the window.
#include "include/rowframe/dialogs.h"
#include "include/rowframe/files.h"
#include "platform/desktop/clipboard.h"
#include "platform/dialogs/user.h"
#include "rf/data/patience.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "tests/rf/editing/form.h"
#include "tests/support/test_database.h"

#include <QApplication>
#include <QInputMethodEvent>
#include <QShortcut>
#include <QTest>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <qpa/qwindowsysteminterface.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

namespace {

// Below the box, which the user of Form would click.
void clickWhileWorking(QWindow& window, CVPoint point) {
    QTest::mouseClick(&window, Qt::LeftButton, {}, {point.x, point.y});
}

// Gives a test two tables and a form that Alt+L fills and Alt+S saves. The retrieve counts from 1
// to the number in the table many, so one update of that table sets how many rows come and how
// long it takes.
class Patience : public DatabaseTest {
protected:
    Patience() {
        database.run(u"create table t (id integer primary key, a integer); insert into t values (1, 1), (2, 2);"
                     u"create table many (n integer); insert into many values (2)");
        // A wait for a lock has to last until Escape ends it, and not run into a timeout of the
        // connection before.
        transaction = database.connect(u"Timeout=300");
        std::u16string definition = formOf({{"id", "long", "", "key=yes"}, {"a", "long"}},
                                           button("load", 2, "header", 100) + button("save", 13, "header", 180));
        // Goes in front of the bracket that closes the table's part, so that retrieve and update
        // become its last attributes.
        definition.insert(definition.find(u") column(band"),
                          uR"(retrieve="with recursive c (id) as (select 1 union all select id + 1 from c where id < )"
                          uR"((select n from many)) select id, id from c" update="t")");
        form.emplace(definition);
        // A test that replaces the form has to set the transaction again, as it belongs to the
        // window.
        rfSetTrans(form->window, transaction.get());
    }
    // Has to be called before the key that starts the work, as that key press does not return
    // until the work has ended.
    void giveUpNext() {
        form->inNextDialog([this] { form->press("Escape"); });
    }

    // The window gets the bare pointer, so the transaction is declared before form and destroyed
    // after it.
    std::unique_ptr<CVTransaction> transaction;
    // Optional, as the definition has to be put together first, and as some tests put a form of
    // their own in its place.
    std::optional<Form> form;
};
INSTANTIATE_TEST_SUITE_P(Database, Patience,
                         testing::Values(TestDatabaseKind::sqlite, TestDatabaseKind::postgres,
                                         TestDatabaseKind::mariaDb),
                         testDatabaseName);

TEST_P(Patience, EndsSavingWhileSomebodyElseHasTheLock) {
    form->press("Alt+L");
    ASSERT_EQ(rfRowCount(form->window, RF_PRIMARY), 2);
    form->click(cell(2, 2));
    form->press("Ctrl+A");
    form->type(u"7");
    // A second connection changes row 2 and leaves its transaction open. The save needs the same
    // row, or with SQLite the same database, and waits until that transaction ends.
    const auto other = database.connect();
    ASSERT_TRUE(ShrDbExecuteImmediate(*other, u"update t set a = 5 where id = 2"));
    giveUpNext();
    form->press("Alt+S");
    EXPECT_TRUE(form->messages.empty()) << "who gave up knows it";
    // The text and its modified mark have to outlast the ended save, or the next Alt+S would have
    // nothing to write.
    EXPECT_EQ(form->item(2, 2), "7");
    EXPECT_EQ(form->send(RFM_MODIFIEDCOUNT), 1);
    // Frees the lock and takes back the 5, so the second save finds the row as it was read.
    ASSERT_TRUE(ShrDbRollback(*other));
    form->press("Alt+S");
    EXPECT_EQ(database.query(u"select a from t"), "1\n7\n");
}

// Who types on while a save waits finds all of it where it belongs, and has cancelled nothing.
TEST_P(Patience, LosesNoKeyAndLetsNoneAnswer) {
    form->press("Alt+L");
    form->click(cell(2, 2));
    form->press("Ctrl+A");
    form->type(u"7");
    const auto other = database.connect();
    ASSERT_TRUE(ShrDbExecuteImmediate(*other, u"update t set a = 5 where id = 2"));
    // Taken before the box comes, as the clicks have to go to the window and not to whatever is
    // active then.
    QWindow& window = *form->widget(Form::kWindow)->windowHandle();
    form->inNextDialog([&] {
        // Space would press a focused button of the box. Up leads from row 2 to row 1, where
        // Ctrl+A and 1125 replace the 1; the click leads back to row 2 for the 9.
        form->press("Space, Up, Ctrl+A");
        form->type(u"1125");
        clickWhileWorking(window, cell(2, 2));
        form->press("Ctrl+A");
        form->type(u"9");
        form->press("Tab");
        // Without this the save would go on waiting. It comes last, so that all of the typing
        // falls into the wait.
        ASSERT_TRUE(ShrDbRollback(*other));
    });
    form->press("Alt+S");
    EXPECT_TRUE(form->messages.empty());
    // The save has written the 7 it began with; 1125 and 9 reach the rows after it and are not in
    // the database.
    EXPECT_EQ(database.query(u"select a from t"), "1\n7\n");
    // The held keys come in over several rounds of the event loop, and the 9 is the last of them.
    // The limit turns a lost key into a failure instead of an endless wait.
    for (int round = 0; round < 100 && form->item(2, 2) == "7"; ++round)
        form->wait();
    EXPECT_EQ(form->describe(u"rowframe.data"), "1\t1125\r\n2\t9");
}

// A message that came at once would cut what is typed, and lead its end to the refused row.
TEST_P(Patience, LetsPeopleFinishTheirWordBeforeARefusal) {
    // Makes the database refuse the save: row 1 gets a 2, which row 2 has already.
    database.run(u"create unique index one on t (a)");
    form->press("Alt+L");
    form->click(cell(1, 2));
    form->press("Ctrl+A");
    form->type(u"2");
    // Queues the keys as the desktop would and returns at once, so they arrive while the save is
    // running.
    const auto type = [&](const QString& keys) {
        using Desktop = QWindowSystemInterface;
        // A digit's character code is also its Qt key, but a tab's is not, so Key_Tab has to be
        // named.
        for (const QChar key : keys)
            Desktop::handleKeyEvent<Desktop::AsynchronousDelivery>(
                form->widget(Form::kWindow)->windowHandle(), QEvent::KeyPress,
                key == u'\t' ? int(Qt::Key_Tab) : key.unicode(), {}, key);
    };
    bool isFinished = false;
    form->during = [&](int event, const int64_t*) {
        if (event != RF_UPDATE_START)
            return;
        // Two tabs lead from a in row 1 over id to a in row 2, where 7 is the beginning of the
        // word. The rest follows 300 ms later, after a pause as people make them.
        type(QStringLiteral("\t\t7"));
        QTimer::singleShot(300, [&] {
            type(QStringLiteral("89"));
            isFinished = true;
        });
    };
    // Runs when the refusal is shown, which must be after the 89.
    form->inNextMessageBox([&] { EXPECT_TRUE(isFinished); });
    form->press("Alt+S");
    EXPECT_EQ(form->messages.size(), 1u);
    // All three digits are in one item, in row 2, although the refusal concerns row 1.
    EXPECT_TRUE(QTest::qWaitFor([&] { return form->edited() == "789"; })) << form->edited();
    EXPECT_EQ(form->at(), At(2, 2));
}

TEST_P(Patience, EndsARetrieveThatGoesOnForEver) {
    if (isMariaDb())
        GTEST_SKIP() << "it counts to 1000 only";
    form->press("Alt+L");
    // So many rows that the retrieve can end in this test only by being given up.
    database.run(u"update many set n = 2000000000");
    giveUpNext();
    form->press("Alt+L");
    EXPECT_TRUE(form->messages.empty());
    // How many rows there are depends on the database: one that sends rows while it counts has
    // brought a part, while with the other the two old rows are still there.
    EXPECT_GE(rfRowCount(form->window, RF_PRIMARY), 2);

    // A file of these rows would look like one of all: somebody has to want it.
    const auto file = std::filesystem::path(testing::TempDir()) / "rowframe_part.csv";
    std::filesystem::remove(file);
    const auto save = [&] { return rfSaveAs(form->window, file.u16string().c_str(), RF_SAVE_CSV, RF_UTF8); };
    if (GetParam() == TestDatabaseKind::sqlite) { // the other one counts to the end before it gives the first row
        // The first question is answered with Escape, which must write nothing. The second save
        // has no handler, so its question gets Return and the file is written.
        form->inNextMessageBox([&] { form->press("Escape"); });
        EXPECT_LT(save(), 0);
        EXPECT_FALSE(std::filesystem::exists(file));
        EXPECT_GE(save(), 0) << "Return is Yes";
        EXPECT_THAT(form->messages, testing::Each(testing::StartsWith("Only the first ")));
    }

    // A retrieve that comes to its end replaces the part, and its three rows are all there are.
    database.run(u"update many set n = 3");
    form->press("Alt+L");
    EXPECT_EQ(rfRowCount(form->window, RF_PRIMARY), 3);
    EXPECT_GE(save(), 0);
}

TEST_P(Patience, AsksOnceWhetherAPartOfTheRowsIsWritten) {
    database.run(u"update many set n = 9");
    // Ends the retrieve from within, at a row's event, so the test needs neither a box nor a long
    // query.
    form->during = [](int event, const int64_t*) {
        if (event == RF_RETRIEVE_ROW)
            RFPatience::end();
    };
    ASSERT_LT(form->send(RFM_RETRIEVE, 1), 9);
    form->modify(u"rowframe.htmlgen.displayonly=yes");
    const auto file = std::filesystem::path(testing::TempDir()) / "rowframe_once";
    // The messages are compared after each file and must still be the same one: the answer given
    // for the CSV file holds for the PDF and the page too.
    for (const int type : {RF_SAVE_CSV, RF_SAVE_PDF, RF_SAVE_HTML_PAGE}) {
        EXPECT_GE(rfSaveAs(form->window, file.u16string().c_str(), type, RF_UTF8), 0);
        EXPECT_THAT(form->messages, ElementsAre(testing::StartsWith("Only the first "))) << type;
    }
    // The page was written last, over the other two, so it is what the file holds now.
    std::ostringstream page;
    page << std::ifstream(file).rdbuf();
    EXPECT_THAT(page.str(), testing::ContainsRegex("Only the first [0-9] rows")) << "its readers were not asked";
}

// Each comes at once, and all of them in some seconds.
TEST_P(Patience, EndsTheRetrieveOfManyNestedReports) {
    if (!isSqlite())
        GTEST_SKIP() << "they come in the same way";
    const auto folder = std::filesystem::path(testing::TempDir()) / "rowframe_patience";
    std::filesystem::create_directory(folder);
    // The stream is a temporary and closes at the end of this statement, so the file is complete
    // before the report is looked up.
    std::ofstream(folder / "kid.srf")
        << R"(release 25; detail(height=20) table(column=(type=long name=n dbname="n") retrieve="with recursive c (n) as )"
           R"((select 1 union all select n + 1 from c where n < 30000) select max(n) from c"))";
    std::u16string definition = formOf(
        {{"id", "long"}}, R"(report(band=detail name=kid dataobject="kid" x="90" y="0" width="90" height="18"))");
    // 2000 rows, each with a nested report that counts to 30000 on its own. No single query lasts
    // long enough for a box, so the patience has to span all of them.
    definition.insert(definition.find(u") column(band"),
                      uR"(retrieve="with recursive c (id) as (select 1 union all select id + 1 from c where id < )"
                      uR"(2000) select id from c")");
    form.emplace(definition);
    rfSetTrans(form->window, transaction.get());
    const std::u16string library = folder.u16string();
    const char16_t* const libraries[] = {library.c_str()};
    rfSetLibrary(form->instance, libraries, 1);
    giveUpNext();
    // The rows of the outer report are all here; what was given up is the rest of the nested
    // retrieves.
    EXPECT_EQ(form->send(RFM_RETRIEVE), 2000);
    EXPECT_TRUE(form->messages.empty()) << "who gave up knows it";
}

// PostgreSQL's driver cannot be cancelled while it prepares a statement.
TEST_P(Patience, KeepsTheRowsWhenTheDatabaseAnswersTooLate) {
    if (GetParam() != TestDatabaseKind::postgres)
        GTEST_SKIP() << "the others can be";
    form->press("Alt+L");
    database.run(u"update many set n = 3");
    const auto other = database.connect();
    // The retrieve reads many and so has to wait for this lock.
    ASSERT_TRUE(ShrDbExecuteImmediate(*other, u"lock table many"));
    // Lets the database answer after two seconds, when Escape has been pressed. The thread is
    // declared after the connection it uses, so it is joined before that one goes.
    const std::jthread answer([&] {
        std::this_thread::sleep_for(std::chrono::seconds(2));
        ShrDbRollback(*other);
    });
    giveUpNext();
    form->press("Alt+L");
    EXPECT_TRUE(form->messages.empty());
    // The answer would have been three rows. It comes after somebody gave up, so the two old ones
    // stay.
    EXPECT_EQ(rfRowCount(form->window, RF_PRIMARY), 2);
}

// Work that takes until its box has come, and somebody has done something at the window meanwhile.
void workLong(
    Form& form, const std::function<void(QWindow&)>& meanwhile, const std::function<void()>& end = [] {}) {
    QWindow& window = *form.widget(Form::kWindow)->windowHandle();
    bool isDone = false;
    // Runs while the loop below is still working. It sets isDone at its end, so the work outlasts
    // all that meanwhile does.
    form.inNextDialog([&] {
        window.requestActivate(); // on a desktop the box leaves it the focus
        form.wait();
        meanwhile(window);
        isDone = true;
    });
    {
        // The work lasts as long as this object. Input that came meanwhile is brought to the form
        // after the closing bracket.
        const RFPatience patience(*form.instance, u"Working");
        // The loop does not return to the event loop, so it is goesOn that lets the box come and
        // its handler run. It gives false once the work is given up.
        while (!isDone && RFPatience::goesOn(0))
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        // Still part of the work: what it does to the rows happens before the held input is
        // delivered, and that is what the tests below are about.
        end();
    }
    // Held input comes in over several rounds of the event loop, and more than one where a message
    // or a click lies between.
    for (int round = 0; round < 50; ++round)
        form.wait();
}

TEST(PatienceForInput, BringsNothingToOtherRowsThanWereSeen) {
    // The same input in all cases: 7 for the record with id 1 and 8 for the one with id 3. What
    // differs is what end does to the rows before that input arrives.
    struct {
        const char* name;
        std::function<void(Form&)> end;
        const char* rows;
        // True where a record that was typed in has gone. One message is expected then, also in
        // the last case, where both texts are lost.
        bool isTextLost = false;
    } const cases[] = {
        {"the rows stay", [](Form&) {}, "1\t7\r\n2\tb\r\n3\t8"},
        {"the current record moves",
         [](Form& form) {
             // Turns the order round, so that id 1 is now row 3. The 7 has to follow its record
             // there and must not go to row 1, where it was typed.
             form.send(RFM_SETSORT, 0, address(u"id d"));
             form.send(RFM_SORT);
             rfSetCurrentRowCol(form.window, 3, 2);
         },
         "3\t8\r\n2\tb\r\n1\t7"},
        {"a row comes before them", [](Form& form) { rfInsertRow(form.window, 1); }, "\t\r\n1\t7\r\n2\tb\r\n3\t8"},
        {"it goes",
         [](Form& form) {
             // Filters out id 1 but leaves id 3: the 7 is lost, while the 8 still arrives.
             form.send(RFM_SETFILTER, 0, address(u"id > 1"));
             form.send(RFM_FILTER);
         },
         "2\tb\r\n3\t8", true},
        {"others come",
         [](Form& form) {
             // The new rows have the numbers of the old ones but are other rows, so neither 7 nor
             // 8 may show up in them.
             form.send(RFM_RESET);
             for (int row = 1; row <= 3; ++row)
                 rfInsertRow(form.window, 0);
         },
         "\t\r\n\t\r\n\t", true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Form form(formOf({{"id", "long"}, {"a"}}, R"(data(1, "a", 2, "b", 3, "c",))"));
        form.click(cell(1, 2));
        form.press("Ctrl+A");
        const auto typeAndClick = [&](QWindow& window) {
            form.type(u"7");
            clickWhileWorking(window, cell(3, 2));
            form.press("Ctrl+A");
            form.type(u"8");
        };
        workLong(form, typeAndClick, [&] { c.end(form); });
        // The 8 is still in the editor and not yet in the rows.
        form.send(RFM_ACCEPTTEXT);
        EXPECT_EQ(form.describe(u"rowframe.data"), c.rows);
        EXPECT_EQ(form.messages.size(), size_t(c.isTextLost));
    }
}

// Also when nobody has seen that the window worked.
TEST(PatienceForInput, BringsWhatWasTypedDuringShortWorkToItsRow) {
    Form form(formOf({{"id", "long"}, {"a"}}, R"(data(1, "a", 2, "b", 3, "c",))"));
    form.click(cell(1, 2));
    form.press("Ctrl+A");
    QWindow& window = *form.widget(Form::kWindow)->windowHandle();
    using Desktop = QWindowSystemInterface;
    const auto type = [&](QChar key) {
        Desktop::handleKeyEvent<Desktop::AsynchronousDelivery>(&window, QEvent::KeyPress, key.unicode(), {}, key);
    };
    {
        // Nothing here calls goesOn as workLong does; the input just waits in the queue of the
        // window system while the thread is busy.
        const RFPatience patience(*form.instance, u"Working");
        type(u'7');
        const QPoint point(cell(3, 2).x, cell(3, 2).y);
        // The first button argument is the state after the action: left is down after the press,
        // and nothing is after the release.
        for (const QEvent::Type action : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
            Desktop::handleMouseEvent<Desktop::AsynchronousDelivery>(
                &window, point, window.mapToGlobal(point),
                action == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, action);
        type(u'8');
        std::this_thread::sleep_for(std::chrono::milliseconds(80));
        // The input was queued for the old order, before the rows were turned round. Row 1 was id
        // 1 then and is id 3 now, yet the 7 belongs to id 1 and the 8 to id 3.
        form.send(RFM_SETSORT, 0, address(u"id d"));
        form.send(RFM_SORT);
        rfSetCurrentRowCol(form.window, 3, 2);
    }
    form.wait();
    form.send(RFM_ACCEPTTEXT);
    EXPECT_EQ(form.describe(u"rowframe.data"), "3\t8\r\n2\tb\r\n1\t7");
}

// Who types on does not know yet that the cursor had to stay.
TEST(PatienceForInput, PutsNothingInTheItemThatWasRefused) {
    Form form(formOf({{"a", "long"}, {"b", "long"}}, "data(1, 2, 3, 4,)"));
    form.click(cell(1, 1));
    form.press("Ctrl+A");
    workLong(form, [&](QWindow& window) {
        // x is no number, so the column refuses it and the tab cannot leave the item. The 7 was
        // meant for the next item and the 8 for row 2; neither may be added to the x.
        form.type(u"x\t7");
        clickWhileWorking(window, cell(2, 2));
        form.type(u"8");
    });
    // The messages come from the event loop, one after the other, and the one about the lost text
    // is the third.
    ASSERT_TRUE(QTest::qWaitFor([&] { return form.messages.size() == 3; }));
    EXPECT_THAT(form.messages[2], testing::StartsWith("Not all that you typed"));
    EXPECT_EQ(form.edited(), "x");
    EXPECT_EQ(form.describe(u"rowframe.data"), "1\t2\r\n3\t4");
}

// People copy something else while they wait.
TEST(PatienceForInput, PastesWhatWasCopiedWhenTheKeyWasPressed) {
    // The paste has to work with a plain column, with edit.autovscroll and with an edit mask.
    for (const char* look : {"", "edit.autovscroll=yes", "editmask.mask=\"XXXX\""}) {
        SCOPED_TRACE(look);
        Form form(formOf({{"a", "char(20)", look}, {"b"}}, "data(\"a\", \"b\",)"), 0, RF_EX_FORM_HABITS);
        form.click(cell(1, 1));
        form.press("Ctrl+A");
        workLong(form, [&](QWindow&) {
            // The clipboard changes between the key and its delivery. The text has to be taken
            // when the key is pressed, or "now" would be pasted.
            cvSetClipboardText(u"then");
            form.press("Ctrl+V, Tab");
            cvSetClipboardText(u"now");
        });
        EXPECT_EQ(form.describe(u"rowframe.data"), "then\tb");
        // Bringing the earlier text must not put it back on the clipboard, where people have their
        // later copy.
        EXPECT_EQ(cvClipboardText(), u"now");
    }
}

TEST(PatienceForInput, PressesAButtonWhereverTheRowsHaveMovedAndTheMouseIs) {
    constexpr int kAppendsRow = 11;
    Form form(formOf({{"a"}}, "data(\"a\",)" + button("new", kAppendsRow, "header", 100)));
    // Its handler sends events to the form's window, so it is declared after form and stops before
    // that goes.
    QTimer moves;
    const auto click = [&](QWindow& window) {
        // Hits the button in the header, which begins at x 100. The handler connected below does
        // nothing until the timer is started at the end of the work.
        clickWhileWorking(window, {110, 10});
        QObject::connect(&moves, &QTimer::timeout, &window, [&window] {
            QWindowSystemInterface::handleMouseEvent(&window, {10, 60}, window.mapToGlobal(QPoint(10, 60)), {}, {},
                                                     QEvent::MouseMove);
        });
    };
    workLong(form, click, [&] {
        rfInsertRow(form.window, 0);
        // An interval of 0 sends a move in each round of the event loop, so the mouse is elsewhere
        // when the held click is delivered.
        moves.start(0);
    });
    // One row from the definition, one from the work and one from the button.
    EXPECT_EQ(rfRowCount(form.window, RF_PRIMARY), 3);
}

TEST(PatienceForInput, ComesBehindTheMessageThatEndsTheWork) {
    Form form(formOf({{"a"}, {"b"}}, "data(\"a\", \"b\",)"));
    const auto type = [&](QWindow&) {
        form.press("Tab");
        form.type(u"new");
        // Registered during the work, as the message comes at its end. By then the tab and the
        // text are held, and they must neither answer the message nor get lost in it.
        form.inNextMessageBox([] {});
    };
    workLong(form, type, [] { cvShowMessageBox(u"Save", u"Refused."); });
    form.send(RFM_ACCEPTTEXT);
    EXPECT_EQ(form.describe(u"rowframe.data"), "a\tnew");
}

TEST(PatienceForInput, KeepsTheLettersOfInputMethodsInTheirPlace) {
    Form form(formOf({{"a"}, {"b", "char(90)", "richedit.limit=0"}}, R"(data("", "",))"));
    // Sends the letter straight to the object with the focus, past the queue in which the keys
    // wait.
    const auto compose = [](const QString& letter) {
        QInputMethodEvent composed;
        composed.setCommitString(letter);
        QApplication::sendEvent(QGuiApplication::focusObject(), &composed);
    };
    workLong(form, [&](QWindow& window) {
        using Desktop = QWindowSystemInterface;
        const auto queue = [&](Qt::Key key, const QString& text) {
            Desktop::handleKeyEvent<Desktop::AsynchronousDelivery>(&window, QEvent::KeyPress, key, {}, text);
        };
        // The ã is delivered at once, while the S before it is still in the queue. Kept in order
        // they give São; without that the ã would come first.
        queue(Qt::Key_S, QStringLiteral("S"));
        compose(QStringLiteral("ã"));
        queue(Qt::Key_O, QStringLiteral("o"));
        queue(Qt::Key_Tab, QStringLiteral("\t"));
        compose(QStringLiteral("ê"));
        // Lets the queued keys arrive while the work is still going on.
        form.wait();
    });
    form.send(RFM_ACCEPTTEXT);
    EXPECT_EQ(form.item(1, 1), "São");
    EXPECT_THAT(form.item(1, 2), testing::HasSubstr(R"(\'ea)")) << "ê as rich text writes it";
}

TEST(PatienceForInput, LetsTheMenusOfAHostWaitBehindWhatIsTyped) {
    Form form(formOf({{"a"}}, R"(data("",))"));
    QShortcut shortcut(QKeySequence(Qt::CTRL | Qt::Key_J), form.widget(Form::kWindow));
    std::string typedBefore;
    // Notes what the editor holds at the moment the shortcut fires, which shows its place between
    // the 7 and the 8.
    QObject::connect(&shortcut, &QShortcut::activated, &shortcut, [&] { typedBefore += form.edited() + ";"; });
    workLong(form, [&](QWindow& window) {
        form.type(u"7");
        using Desktop = QWindowSystemInterface;
        // Ctrl+J comes with the text of control character 10, a line feed.
        Desktop::handleKeyEvent<Desktop::AsynchronousDelivery>(&window, QEvent::KeyPress, Qt::Key_J,
                                                               Qt::ControlModifier, QStringLiteral("\n"));
        form.wait();
        form.type(u"8");
        EXPECT_EQ(typedBefore, "");
    });
    // It fired once, after the work, with the 7 already typed and the 8 still to come.
    EXPECT_EQ(typedBefore, "7;");
    EXPECT_EQ(form.edited(), "78");
}

// Who reloads goes on in their record, whatever others have inserted before it.
TEST_P(Patience, LeavesPeopleInTheirRecordWhenRowsAreReadAnew) {
    // The ids begin at 2, so that a row can be inserted before all of them later.
    database.run(
        u"create table stay (id integer primary key, a integer); insert into stay values (2, 1), (3, 2), (4, 3)");
    std::u16string definition =
        formOf({{"id", "long", "", "key=yes"}, {"a", "long"}}, button("load", 2, "header", 100));
    definition.insert(definition.find(u") column(band"),
                      uR"(retrieve="select id, a from stay order by id" update="stay")");
    form.emplace(definition, 0, RF_EX_FORM_HABITS);
    rfSetTrans(form->window, transaction.get());
    form->press("Alt+L");
    form->click(cell(2, 2));
    database.run(u"insert into stay values (1, 0)");
    form->press("Alt+L");
    // The record with id 3 was in row 2 and is in row 3, now that id 1 comes before it. The column
    // keeps its place as well.
    EXPECT_EQ(form->at(), At(3, 2));
    EXPECT_EQ(form->item(3, 1), "3");
    database.run(u"delete from stay where id = 3");
    form->press("Alt+L");
    EXPECT_EQ(form->at().first, 1) << "it is gone";
}

TEST(PatienceForInput, ClosesTheWindowWhenTheWorkIsOver) {
    Form form(formOf({{"a"}}, R"(data("",))"));
    const QWidget* const window = form.widget(Form::kWindow);
    // Asks the window to close in the middle of the work. It has to stay until the work is over,
    // as that still uses the form.
    const auto close = [&](QWindow& handle) {
        form.type(u"7");
        handle.close();
        form.wait();
        EXPECT_TRUE(window->isVisible());
    };
    // The work also removes the row that the 7 was typed in, and the window has to close all the
    // same.
    workLong(form, close, [&] { form.send(RFM_RESET); });
    EXPECT_FALSE(window->isVisible());
}

TEST(PatienceForPrinting, EndsAJobOfManyPages) {
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "rowframe_patience.pdf";
    std::filesystem::remove(file);
    Form form(formOf({{"id", "long"}}, button("print", 15, "header", 100)));
    for (int row = 0; row < 1000; ++row)
        rfInsertRow(form.window, 0);
    int pages = 0;
    // Makes each page take 300 ms, so that the job lasts long enough for the box.
    form.during = [&](int event, const int64_t*) {
        if (event != RF_PRINT_PAGE)
            return;
        ++pages;
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
    };
    form.modify((u"rowframe.print.filename='" + file.u16string() + u"'").c_str());
    form.inNextDialog([&] {
        EXPECT_THAT(form.title(), testing::HasSubstr(file.string()));
        form.press("Escape");
    });
    form.press("Alt+P");
    // More than three pages at 300 ms are over a second, which passes before the box comes. Fewer
    // than 15 are at most about four seconds, so Escape has to take effect soon.
    EXPECT_GT(pages, 3) << "nobody is told of a second";
    EXPECT_LT(pages, 15);
    EXPECT_TRUE(form.messages.empty()) << "who gave up knows it";
    // The pages that were printed before Escape must not stay behind as a file.
    EXPECT_FALSE(std::filesystem::exists(file));
}

// Who ends it finds all as it was before.
TEST(PatienceForCells, EndsWhatIsTakenBackAndDoneAgain) {
    constexpr int kRows = 80;
    Form form(formOf({{"a", "long"}, {"b", "long"}}, button("new", 11, "header", 180)), 0, RF_EX_FORM_HABITS);
    std::u16string cells;
    for (int row = 1; row <= kRows; ++row)
        cells += ShrIntegerText(row) + u"\t1\r\n";
    // Adds the one row from which the block starts; the paste adds the other 79. The text in
    // before is what the undo has to lead back to.
    form.press("Alt+N");
    const std::string before = form.rows();
    cvSetClipboardText(cells);
    form.press("Ctrl+V");
    const std::string pasted = form.rows();
    ASSERT_EQ(rfRowCount(form.window, RF_PRIMARY), kRows);
    bool isSlow = true;
    // Set after the paste, which so runs at full speed. With 15 ms for each of 160 items, a step
    // takes some 2.4 seconds.
    form.during = [&](int event, const int64_t*) {
        if (isSlow && event == RF_ITEM_CHANGING)
            std::this_thread::sleep_for(std::chrono::milliseconds(15));
    };
    // kept is what the rows must be when the step is ended, and changed when it runs to its end.
    // Ctrl+Y comes second, as it needs the finished Ctrl+Z.
    for (const auto& [key, kept, changed] :
         {std::tuple{"Ctrl+Z", pasted, before}, std::tuple{"Ctrl+Y", before, pasted}}) {
        const At place = form.at();
        isSlow = true;
        form.inNextDialog([&] { form.press("Escape"); });
        form.press(key);
        EXPECT_EQ(form.rows(), kept) << key;
        EXPECT_EQ(form.at(), place) << key;
        // The same key again, now quick: the ended step must still be there to be taken, and must
        // do all of its work.
        isSlow = false;
        form.press(key);
        EXPECT_EQ(form.rows(), changed) << key;
    }
    EXPECT_TRUE(form.messages.empty()) << "who gave up knows it";
}

// An expression that takes some tenths of a millisecond, also in an optimised build.
std::string slowNumber() {
    std::string sum = "0";
    // The sum is above 0, and callers count on that: with > 0 as a condition each row passes, and
    // 0 * ( ) takes the number out of a value again.
    for (int i = 0; i < 20; ++i)
        sum += " + len(fill('word ', 30000))";
    return sum;
}

TEST(PatienceForCells, EndsASearch) {
    Form form(formOf({{"id", "long"}},
                     "compute(band=detail name=t expression=\"fill('word ', 30000)\" x=\"90\" y=\"1\" "
                     "width=\"200\" height=\"18\")"),
              0, RF_EX_FORM_HABITS);
    for (int row = 0; row < 100'000; ++row) // for several seconds on a quick machine
        rfInsertRow(form.window, 0);
    const At place = form.at();
    form.inNextDialog([&] { form.press("Escape"); });
    // Each row has a long text to compute, and none has this word, so the search would have to go
    // through all of them.
    EXPECT_FALSE(rfFindText(form.window, u"nowhere"));
    EXPECT_EQ(form.at(), place);
    EXPECT_TRUE(form.messages.empty()) << "nobody knows yet that it is nowhere";
}

TEST(PatienceForCells, CutsNothingThatWasNotCopied) {
    Form form(formOf({{"id", "long"}}, "compute(band=detail name=t expression=\"" + slowNumber() +
                                           "\" x=\"90\" y=\"1\" width=\"200\" height=\"18\")"),
              0, RF_EX_FORM_HABITS);
    constexpr int kRows = 16000; // for several seconds on a quick machine
    for (int row = 1; row <= kRows; ++row)
        rfInsertRow(form.window, 0);
    form.click(cell(1, 1));
    form.type(u"7");
    // Leaves the item, so that the 7 is in the row before the cells are selected.
    form.press("Down");
    cvSetClipboardText(u"before");
    // The 16000 is written out here and has to change together with kRows. The selection includes
    // t, whose slow expression is what makes copying take long.
    form.modify(u"rowframe.selected='1/16000/id/t'");
    form.inNextDialog([&] { form.press("Escape"); });
    form.press("Ctrl+X");
    // All has to be copied before a cell is emptied. An ended cut leaves both the cells and the
    // clipboard as they were.
    EXPECT_EQ(form.item(1, 1), "7");
    EXPECT_EQ(cvClipboardText(), u"before");
}

// The window waits with its picture: to lay out all rows at each look would take longer than the work.
TEST(PatienceForCells, LaysChangedRowsOutOnce) {
    constexpr int kRows = 200;
    Form form(formOf({{"a"}, {"b", "char(20)", "height.autosize=yes"}}, button("new", 11, "header", 180)), 0,
              RF_EX_FORM_HABITS);
    form.modify(u"rowframe.detail.height.autosize=yes");
    // The two blocks differ in the second column only. The 1 in the first is pasted over an equal
    // 1.
    std::u16string before, now;
    for (int row = 1; row <= kRows; ++row) {
        before += u"1\ta\r\n";
        now += u"1\tword word word word\r\n";
    }
    form.press("Alt+N");
    cvSetClipboardText(before);
    form.press("Ctrl+V");
    ASSERT_EQ(rfRowCount(form.window, RF_PRIMARY), kRows);
    // A block starts at the current item, so the second one has to begin where the first did.
    form.press("Ctrl+Home");
    int changed = 0, laidOut = 0;
    form.during = [&](int event, const int64_t*) {
        if (event != RF_ITEM_CHANGING)
            return;
        // Counts the changes that find the layout up to date, which means that somebody laid the
        // rows out since the change before. The first change is left out, as the layout may well
        // be current until then.
        laidOut += changed++ > 0 && !form.instance->isLayoutStale;
        // 200 changes at 15 ms are three seconds, enough for the window to be looked at many
        // times.
        std::this_thread::sleep_for(std::chrono::milliseconds(15));
    };
    cvSetClipboardText(now);
    form.press("Ctrl+V");
    // 400 cells are pasted, but the 200 equal ones in the first column raise no event.
    EXPECT_EQ(changed, kRows);
    EXPECT_EQ(laidOut, 0);
    EXPECT_FALSE(form.instance->isLayoutStale);
}

TEST(PatienceForCells, EndsSortingAndFiltering) {
    constexpr int kRows = 16000; // for several seconds on a quick machine
    // The value of t is -id: row 1 has -1 and the last one -16000. Sorting by t would bring id
    // 16000 to the top, so a 1 in the first row shows that the old order is left.
    Form form(formOf({{"id", "long"}}, "compute(band=detail name=t expression=\"0 * (" + slowNumber() +
                                           ") - id\" x=\"90\" y=\"1\" width=\"80\" height=\"18\") text(band=header "
                                           "name=t_t text=\"t\" x=\"90\" y=\"1\" width=\"80\" "
                                           "height=\"18\")"),
              0, RF_EX_FORM_HABITS);
    for (int32_t row = 1; row <= kRows; ++row)
        rfSetItemLong(form.window, rfInsertRow(form.window, 0), 1, &row);
    const std::function<void()> works[] = {
        [&] {
            // Falls on the heading t_t, which reaches from x 90 to 170, and sorts by its column.
            form.click({120, 10});
        },
        [&] { EXPECT_LT(rfSortForUser(form.window, u"t a"), 0); },
        [&] { EXPECT_LT(rfFilterForUser(form.window, u"t < -10"), 0); },
    };
    // All three run on the same form, one after the other, which works as each has to leave the
    // rows as it found them.
    for (const auto& work : works) {
        bool isAsked = false;
        form.inNextDialog([&] {
            isAsked = true;
            form.press("Escape");
        });
        work();
        // Without this, work that did nothing at all would pass the checks below.
        EXPECT_TRUE(isAsked);
        EXPECT_EQ(rfRowCount(form.window, RF_PRIMARY), kRows);
        EXPECT_EQ(form.item(1, 1), "1");
        EXPECT_TRUE(form.instance->columns->sortKeys.empty()) << "no heading shows an order that the rows do not have";
    }
}

// Nobody takes the rows for those that the report wants, until somebody sorts or filters them again.
TEST_P(Patience, EndsWhatIsDoneWithNewRows) {
    if (isMariaDb())
        GTEST_SKIP() << "it counts to 1000 only";
    constexpr int kRows = 16000; // for several seconds on a quick machine
    database.run(u"update many set n = " + ShrIntegerText(kRows));
    // Set before the retrieve, so that filtering and sorting are part of what follows the reading
    // of the rows.
    form->send(RFM_SETSORT, 0, address(u"id d"));
    form->send(RFM_SETFILTER, 0, address(ShrFromUtf8("id > 100 and " + slowNumber() + " > 0").c_str()));
    giveUpNext();
    form->press("Alt+L");
    // Escape is meant for the filter. If it has hit the retrieve, the rows are a part and the
    // checks below do not apply.
    if (ShrToUtf8(rfMissingRowsNote(*form->instance)).ends_with("as their retrieve was ended."))
        GTEST_SKIP() << "the machine is so busy that people would have ended the retrieve before";
    EXPECT_EQ(rfRowCount(form->window, RF_PRIMARY), kRows);
    EXPECT_EQ(ShrToUtf8(rfMissingRowsNote(*form->instance)), "The rows are not filtered, as that was ended.");
    // Replaces the slow condition by a quick one. The sort that follows applies the filter too:
    // 100 of the 16000 rows go, and the first one left is id 101.
    form->send(RFM_SETFILTER, 0, address(u"id > 100"));
    EXPECT_GE(rfSortForUser(form->window, u"id a"), 0);
    EXPECT_EQ(rfRowCount(form->window, RF_PRIMARY), kRows - 100);
    EXPECT_EQ(form->item(1, 1), "101");
    EXPECT_EQ(rfMissingRowsNote(*form->instance), u"");
}

// A part of a file would look like all of it, and be saved.
TEST(PatienceForFiles, FailsAnImportThatTheUserEnds) {
    constexpr int kRows = 16000; // for several seconds on a quick machine
    // The slow number is in the validation of the column, so it is worked out for the imported
    // values and the import takes long.
    Form form(formOf({{"id", "long", "", "validation=\"" + slowNumber() + " > 0\""}}, ""), 0, RF_EX_FORM_HABITS);
    const auto file = std::filesystem::path(testing::TempDir()) / "rowframe_patience.csv";
    std::ofstream lines(file);
    lines << "id\n";
    for (int row = 1; row <= kRows; ++row)
        lines << row << '\n';
    // The stream stays in scope, so without this the last lines could still be in its buffer
    // during the import.
    lines.close();
    form.inNextDialog([&] { form.press("Escape"); });
    EXPECT_EQ(rfImportByName(form.window, file.u16string().c_str(), 1), RF_IMPORT_CANCELLED);
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_CANCELLED);
    EXPECT_LT(rfRowCount(form.window, RF_PRIMARY), kRows);
}

TEST(PatienceForPrinting, EndsItBeforeTheFirstPage) {
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "rowframe_patience.pdf";
    // Another test uses the same name, and its file would make the last check fail.
    std::filesystem::remove(file);
    std::u16string definition =
        formOf({{"id", "long"}}, "compute(band=detail name=t expression=\"fill('word ', 30000)\" x=\"90\" y=\"1\" "
                                 "width=\"200\" height=\"18\" height.autosize=yes)" +
                                     button("print", 15, "header", 100));
    // The 7 is the length of "detail(", so the attribute goes in right behind the bracket.
    definition.insert(definition.find(u"detail(") + 7, u"height.autosize=yes ");
    Form form(definition);
    for (int row = 0; row < 16000; ++row) // for several seconds on a quick machine
        rfInsertRow(form.window, 0);
    form.modify((u"rowframe.print.filename='" + file.u16string() + u"'").c_str());
    std::string asked;
    form.inNextDialog([&] {
        asked = form.title();
        form.press("Escape");
    });
    form.press("Alt+P");
    // The box names the laying out and not the file, so Escape came before a page was printed.
    EXPECT_EQ(asked, "Laying out pages");
    EXPECT_TRUE(form.messages.empty()) << "who gave up knows it";
    EXPECT_FALSE(std::filesystem::exists(file));
    // An ended job has to take the report out of its printing state again, or the window would go
    // on with it.
    EXPECT_FALSE(form.instance->units.isPrinting);
}

// Each row fills a few pages. Who gives up the way to the last one stays on theirs.
TEST(PatienceForPages, EndsThemBeforeTheLastOne) {
    std::u16string definition =
        formOf({{"id", "long"}}, "compute(band=detail name=t expression=\"fill('word ', 30000)\" x=\"90\" y=\"1\" "
                                 "width=\"200\" height=\"18\" height.autosize=yes)");
    definition.insert(definition.find(u"detail(") + 7, u"height.autosize=yes ");
    // The last page is asked for once by Ctrl+End and once as the scroll bar does it.
    for (const bool byKey : {true, false}) {
        Form form(definition); // a new one: what was laid out before Esc is kept, and the rest takes no time
        for (int row = 0; row < 64000; ++row) // for several seconds on a quick machine
            rfInsertRow(form.window, 0);
        form.modify(u"rowframe.print.preview=yes");
        form.control().bringUpToDate();
        // Only a part of the pages is laid out at first. The way to the last one needs the rest,
        // and that is the work to be given up.
        EXPECT_FALSE(form.instance->layout->isExact());
        EXPECT_GT(form.instance->pages.count(), 1);
        form.press("PgDown");
        // A place other than the top, so that staying there differs from being thrown back to the
        // beginning.
        const int sheet = form.instance->view.scrollY;
        EXPECT_GT(sheet, 0);
        form.inNextDialog([&] { form.press("Escape"); });
        if (byKey)
            form.press("Ctrl+End");
        else
            form.control().scrolling().VScroll(CVScrollStep::end);
        EXPECT_FALSE(form.instance->layout->isExact());
        EXPECT_EQ(form.instance->view.scrollY, sheet);
    }
}

} // namespace
