/*
 * Draws, erases, undoes, saves and loads ink in a blob column, and judges the outcome by screen
 * pixels and by the blob of the row. The tests build an InkForm and move the pointer over it;
 * finished strokes land in the blob, which ink() parses and the slots read or write. Pen tests
 * send a tablet event before the mouse events, because pressure and eraser come from the one and
 * the position from the others. ContrastDesktop answers a desktop setting on a private bus and has
 * to be running before a form draws.
 */
#define QT_NO_KEYWORDS // "slots" is a member of our interfaces
#include "platform/draw/painter_device.h"
#include "rf/hosted/ink/ink.h"
#include "tests/rf/hosted/hosted.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QDBusVirtualObject>
#include <QProcess>
#include <QTabletEvent>
#include <QThread>
#include <QWidget>

namespace {

constexpr uint32_t kRed = 0xFF0000;

struct InkForm : Form {
    // Further properties can follow in more, since the text here leaves its bracket open. Colour
    // 255 is red: definitions hold red in the lowest byte, the screen's kRed in the highest.
    explicit InkForm(const std::string& more = {}, uint32_t extendedStyle = 0)
        : Form(blobReport("inkpic(backimage=\"\" ink.color=255 ink.width=106 " + more), 0, extendedStyle) {}
    // Ask only for a row whose blob holds ink, as value() takes a result for granted.
    RFInk ink(int row = 1) const { return RFInk::read(blobOf(*this, row)).value(); }
};

TEST(Ink, IsDrawnWithTheMouseInItsColourAndWidth) {
    InkForm form;
    form.drag({120, 120}, {220, 120});
    EXPECT_EQ(blobOf(form, 1), "");
    ASSERT_EQ(form.ink(2).strokes.size(), 1u);
    // Points count in hundredths of a millimetre from the left edge of the cell, which is at pixel
    // 100: 20 * 2540 / 96 = 529.
    EXPECT_EQ(form.ink(2).strokes[0].points.front().x, 529); // 20 pixels
    EXPECT_EQ(rfGetNextModifiedRow(form.window, 0, 0), 2);
    // A width of 106 is 106 * 96 / 2540 = 4 pixels. The line is 100 long and its round ends add
    // the area of about 3 more.
    EXPECT_NEAR(Screen(form).count(kRed), 4 * 103, 12);

    form.modify(u"shown.ink.pentip=1 shown.ink.height=530 shown.ink.color=65280");
    form.drag({120, 40}, {220, 40});
    // The rectangular tip is 4 pixels wide and 20 high, so it sweeps 100 + 4 pixels in length at a
    // height of 20.
    EXPECT_NEAR(Screen(form).count(0x00FF00), 20 * 104, 130);

    const Folder folder;
    rfSavePdf(form.window, (folder / "ink.pdf").c_str());
    EXPECT_EQ(outputOf(folder, "pdfimages -list ink.pdf | wc -l"), "2\n"); // only its headings
    EXPECT_THAT(outputOf(folder, "pdftocairo -svg ink.pdf -"),
                testing::ContainsRegex("stroke[:=]\"?rgb\\(100%, ?0%, ?0%"));
}

TEST(Ink, IsTakenBackStrokeByStrokeAndStaysAChangeWhenOthersAre) {
    InkForm form("", RF_EX_FORM_HABITS);
    const auto changedRow = [&] { return rfGetNextModifiedRow(form.window, 0, 0); };
    form.click({30, 10});
    form.drag({120, 20}, {220, 20});
    form.drag({120, 40}, {220, 40});
    // Two presses may cost only one undo step: the single Ctrl+Z below brings both strokes back.
    form.press("Delete");
    form.press("Delete");
    EXPECT_EQ(blobOf(form, 1), "");
    EXPECT_EQ(form.item(1, 2), "Ann") << "the keys are with the ink";
    form.press("Ctrl+Z");
    form.click({30, 10});
    form.type(u"Eve\t");
    // Undo is one sequence for the whole form: this takes back the typed name, and the next two go
    // on to the strokes drawn before it.
    form.press("Ctrl+Z");
    EXPECT_EQ(form.item(1, 2), "Ann");
    EXPECT_EQ(form.ink().strokes.size(), 2u);
    EXPECT_EQ(changedRow(), 1);
    form.press("Ctrl+Z");
    EXPECT_EQ(form.ink().strokes.size(), 1u);
    form.press("Ctrl+Z");
    EXPECT_EQ(blobOf(form, 1), "");
    EXPECT_EQ(changedRow(), 0);
}

TEST(Ink, FollowsThePressureOfAPen) {
    for (const bool isIgnored : {false, true}) {
        InkForm form(isIgnored ? "ink.ignorepressure=yes" : "");
        // The event brings only the pressure, its position is empty, so a mouse event has to
        // follow each press and move.
        const auto feel = [&](QEvent::Type type, double pressure) {
            QTabletEvent event(type, QPointingDevice::primaryPointingDevice(), {}, {}, pressure, 0, 0, 0, 0, 0, {},
                               Qt::LeftButton, Qt::LeftButton);
            QApplication::sendEvent(form.widget(Form::kWindow), &event);
        };
        feel(QEvent::TabletPress, 0.25);
        form.pressMouse(Form::kWindow, {120, 40});
        form.moveMouse(Form::kWindow, {160, 40});
        feel(QEvent::TabletMove, 1);
        form.moveMouse(Form::kWindow, {220, 40});
        feel(QEvent::TabletRelease, 0);
        form.releaseMouse(Form::kWindow, {220, 40});
        const Screen screen(form);
        // Up to x 160 the pressure is 0.25, after that 1. The spot 3 pixels below the line is
        // reached only by the thick part, and by neither part when pressure is ignored.
        EXPECT_EQ(screen.at(140, 40), kRed);
        EXPECT_NE(screen.at(140, 43), kRed);
        EXPECT_EQ(screen.at(190, 43) == kRed, !isIgnored);
    }
}

TEST(Ink, IsErasedByAPenThatIsHeldUpsideDown) {
    const QPointingDevice pen(QStringLiteral("pen"), 1, QInputDevice::DeviceType::Stylus,
                              QPointingDevice::PointerType::Eraser, QInputDevice::Capability::Pressure, 1, 1);
    for (const bool isOn : {false, true}) {
        InkForm form(isOn ? "inkpic.autoerase=yes" : "");
        form.drag({120, 40}, {220, 40});
        QTabletEvent touch(QEvent::TabletPress, &pen, {}, {}, 0.5, 0, 0, 0, 0, 0, {}, Qt::LeftButton, Qt::LeftButton);
        QApplication::sendEvent(form.widget(Form::kWindow), &touch);
        form.drag({170, 30}, {170, 50});
        // The eraser crosses the line at x 170, yet x 140 is looked at: a touched stroke goes as a
        // whole, and stays when autoerase is off.
        EXPECT_EQ(Screen(form).at(140, 40) == kRed, !isOn);
    }
}

TEST(Ink, IsErasedByStrokesOrWhereItIsTouched) {
    InkForm form;
    form.drag({120, 20}, {220, 20});
    form.drag({120, 60}, {220, 60});
    // With erasermode 1 the line is cut just where it is touched, so 150 and 190 stay. With 0,
    // below, a click at 200 also clears 130.
    form.modify(u"shown.inkpic.editmode=1 shown.inkpic.erasermode=1");
    form.drag({170, 5}, {170, 35});
    EXPECT_NE(Screen(form).at(170, 20), kRed);
    EXPECT_EQ(Screen(form).at(150, 20), kRed);
    EXPECT_EQ(Screen(form).at(190, 20), kRed);
    form.modify(u"shown.inkpic.erasermode=0");
    form.click({200, 60});
    EXPECT_NE(Screen(form).at(130, 60), kRed);
    EXPECT_EQ(Screen(form).at(150, 20), kRed);
}

// A desktop that is set to high contrast, on a bus of its own.
class ContrastDesktop : public QDBusVirtualObject {
public:
    // The order matters: the address has to be read before the variable can be set, and the object
    // moves to its own running thread before it is registered, so that it can answer while the
    // test's thread waits.
    ContrastDesktop() {
        m_bus.start(QStringLiteral("dbus-daemon"),
                    {QStringLiteral("--session"), QStringLiteral("--nofork"), QStringLiteral("--print-address")});
        EXPECT_TRUE(m_bus.waitForReadyRead());
        const QByteArray address = m_bus.readLine().trimmed();
        qputenv("DBUS_SESSION_BUS_ADDRESS", address);
        moveToThread(&m_thread);
        m_thread.start();
        QDBusConnection services =
            QDBusConnection::connectToBus(QString::fromLatin1(address), QStringLiteral("services"));
        EXPECT_TRUE(services.registerVirtualObject(QStringLiteral("/org/freedesktop/portal/desktop"), this));
        EXPECT_TRUE(services.registerService(QStringLiteral("org.freedesktop.portal.Desktop")));
    }
    // Waiting for the thread and the process keeps either from being destroyed while it still
    // runs.
    ~ContrastDesktop() override {
        qunsetenv("DBUS_SESSION_BUS_ADDRESS");
        QDBusConnection::disconnectFromBus(QStringLiteral("services"));
        m_thread.quit();
        m_thread.wait();
        m_bus.terminate();
        m_bus.waitForFinished();
    }

private:
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& question, const QDBusConnection& bus) override {
        const bool isKnown = question.arguments() ==
                             QVariantList{QStringLiteral("org.freedesktop.appearance"), QStringLiteral("contrast")};
        // The number is wrapped in two variants, the shape in which the portal's Read method
        // replies.
        const QDBusVariant answer(QVariant::fromValue(QDBusVariant(isKnown ? 1u : 0u)));
        return bus.send(question.createReply(QVariant::fromValue(answer)));
    }

    QProcess m_bus;
    QThread m_thread;
};

TEST(Ink, IsBlackOrWhiteWhereTheDesktopWantsHighContrast) {
    const ContrastDesktop desktop;
    QThread::msleep(1100); // an earlier answer holds for a second
    // Ink turns black on the usual background and white on 8388608, a dark blue; with
    // highcontrastink=no it keeps its red.
    for (const auto& [more, color] :
         {std::pair("", 0u), {"inkpic.backcolor=8388608", kWhite}, {"inkpic.highcontrastink=no", kRed}}) {
        InkForm form(more);
        form.drag({120, 40}, {220, 40});
        EXPECT_EQ(Screen(form).at(170, 40), color) << more;
    }
}

TEST(Ink, IsNotDrawnWhereItMustNotBe) {
    for (const std::string off :
         {"enabled=no", "inkpic.inkenabled=no", "inkpic.editmode=2", "inkpic.collectionmode=1"}) {
        InkForm form(off);
        form.drag({120, 20}, {220, 20});
        EXPECT_EQ(blobOf(form, 1), "") << off;
    }
    InkForm form;
    putBlob(form, 1, "of another program");
    form.drag({120, 20}, {220, 20});
    EXPECT_EQ(blobOf(form, 1), "of another program");
    // The rows change places while the pen is down.
    form.pressMouse(Form::kWindow, {120, 120});
    // The stroke began in row 2, and the sort moves the foreign blob there. Releasing the mouse
    // must not write over whichever row now has that place.
    form.instance->report->SetSort(u"id d");
    form.instance->report->Sort();
    form.releaseMouse(Form::kWindow, {220, 120});
    EXPECT_EQ(blobOf(form, 2), "of another program");
}

TEST(Ink, HasAPictureBehindIt) {
    const std::vector<std::byte> png = CVPictureDevice({20, 10}, 96, cvRgb(0, 0, 255)).picture().png();
    // The picture is 20 by 10 and the cell 200 by 78. Mode 0 fits it in proportion (78 * 2 = 156
    // wide), 1 centres it from x 190 to 209, 2 puts it in the corner, and 3 stretches it up to x
    // 299.
    for (const auto& [mode, pixels, x] :
         {std::tuple(0, 156 * 78, 100), {1, 200, 195}, {2, 200, 100}, {3, 200 * 78, 299}}) {
        const HostedReport report(blobReport("inkpic(backimage=\"\" inkpic.picturesizemode=" + std::to_string(mode)),
                                  0);
        rfMakeBlobCell(blobItem(report, 1)).picture =
            RFKeptBytes({reinterpret_cast<const char*>(png.data()), png.size()});
        EXPECT_EQ(Screen(report).count(0x0000FF), pixels) << mode;
        EXPECT_EQ(Screen(report).at(x, mode == 1 ? 39 : 0), 0x0000FFu) << mode;
    }
}

TEST(Ink, IsSavedClearedAndLoadedThroughTheSlots) {
    InkForm form;
    const Folder folder;
    form.drag({120, 20}, {220, 20});
    const std::string drawn = blobOf(form, 1);
    int32_t result = 0;
    CALL_SLOT(InkPictureSave, form.instance, u"SHOWN", 1, (folder / "ink").c_str(), 0, 0, &result);
    EXPECT_EQ(folder.read("ink"), drawn);
    // Row 3 is refused and leaves the -5 of the call before in result. Row 0 gives 1 at first and
    // -1 once the ink is gone.
    for (const auto& [row, isDone, answer] : {std::tuple(-2, 1, -5), {3, 0, -5}, {0, 1, 1}, {0, 1, -1}}) {
        EXPECT_EQ(CALL_SLOT(InkPictureReset, form.instance, u"shown", row, &result), isDone);
        EXPECT_EQ(result, answer) << row;
    }
    CALL_SLOT(InkPictureLoad, form.instance, u"shown", 2, (folder / "ink").c_str(), 0, 0, &result);
    void* block = nullptr;
    CALL_SLOT(InkPictureGetBlob, form.instance, u"shown", 2, &block, &result);
    ASSERT_EQ(result, 1);
    // The block starts with a length of four bytes, and the ink follows it. The caller has to free
    // it.
    EXPECT_EQ(std::string(static_cast<char*>(block) + 4, *static_cast<uint32_t*>(block)), drawn);
    rfStgFree(form.window, static_cast<char16_t*>(block));
}

} // namespace
