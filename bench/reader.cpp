// With a screen reader: Tab and the last cell among a million rows beside the same among fifty. And a scene of five
// pages beside bare Qt drawing five pictures with the same transforms.
#include "bench/ratio.h"
#include "include/rowframe/accessibility.h"
#include "platform/windows/frame.h"
#include "rf/control/control_window.h"
#include "rf/engine/rows/current/current_item.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/text/text.h"

#include <QAccessible>
#include <QApplication>
#include <QKeyEvent>
#include <QPainter>

#include <cmath>
#include <numbers>

namespace {

constexpr int kColumns = 4;

// Builds the definition text for kColumns text columns. They start at x = 0, 70, 140 and 210 with
// a width of 66, which leaves gaps of 4. Each tabsequence equals the column's id, and further
// objects given in `more` are put at the end.
std::u16string definitionWith(const std::string& more) {
    std::string table, objects;
    for (int i = 1; i <= kColumns; ++i) {
        const std::string number = std::to_string(i);
        table += "column=(type=char(30) name=c" + number + " dbname=\"c" + number + "\") ";
        objects += "column(band=detail id=" + number + " tabsequence=" + number + " x=\"" +
                   std::to_string(70 * (i - 1)) + "\" y=\"0\" width=\"66\" height=\"18\" font.height=\"-9\") ";
    }
    return ShrFromUtf8("release 25; rowframe(units=1) detail(height=20) table(" + table + ") " + objects + more);
}

struct Form {
    explicit Form(int rows, const std::string& more = {})
        : instance(rfCompile(definitionWith(more).c_str(), nullptr, nullptr)),
          handle(rfCreateWindow(nullptr, nullptr, RF_VISIBLE, 0, 0, 1000, 600, 0, nullptr, nullptr, instance)) {
        // Rows count from 0 here and columns from 1. A cell holds the last digit of its row
        // number, so row 123 has "3" in its four cells.
        for (int row = 0; row < rows; ++row)
            for (int column = 1; column <= kColumns; ++column)
                instance->columns->primary.PutItem(row, column, RFValueView::ofText(ShrIntegerText(row % 10)));
        // The cells went straight into the buffer, so the instance has to be told that its rows
        // were replaced before anything moves or is painted.
        rfInstanceRowsChanged(*instance, {RFRowsChange::replaced});
        rfGoToTop(*instance);
        QApplication::processEvents();
    }
    ~Form() { rfFree(instance); }
    CVWindow& window() const { return *rfWindowGetRowframeCtrl(handle)->window(); }

    // Declared before `handle` because members are initialised in this order and the window is
    // created from the instance.
    RFInstance* instance;
    RFWindow handle;
};

// Sends 60 Tabs and then 60 Shift+Tabs, so the steps back make up for the steps forward. At four
// columns a row 60 steps are worth 15 rows, which even the form of fifty rows has.
void tabAndRead(const Form& form) {
    auto* root = static_cast<QAccessibleInterface*>(CreateRowframeProvider(form.handle));
    form.window().frame().activateWindow();
    rfSendMessage(form.handle, RF_WM_SETFOCUS, 0, 0);
    QApplication::processEvents();
    for (const Qt::KeyboardModifier held : {Qt::NoModifier, Qt::ShiftModifier})
        for (int i = 0; i < 60; ++i) {
            QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, held);
            // The key goes to the widget with the focus, so the window must have been activated
            // and the events handled before the first one.
            QApplication::sendEvent(QApplication::focusWidget(), &tab);
            QApplication::processEvents();
            benchmark::DoNotOptimize(root->indexOfChild(root->focusChild()));
            benchmark::DoNotOptimize(root->child(root->childCount() - 1)->text(QAccessible::Value));
        }
}

void tabWithAClientAmongAMillionRows(benchmark::State& state) {
    const Form many(1000000), few(50);
    compareWithYardstick(
        state, [&] { tabAndRead(many); }, [&] { tabAndRead(few); });
}

void sceneOfFivePages(benchmark::State& state) {
    // The translation gives pages 1 to 5 the offsets -300, -150, 0, 150 and 300, the same as
    // (place - 2) * 150 in the yardstick.
    const Form form(200, R"rf(viewport3d(quality=1 pages.width=280 pages.height=400 pages.total.visible="5"
        rotation.y="30" translation.x="0~t(v3dgetpage() - 3) * 150"))rf");
    std::vector<QImage> pages(5, QImage(280, 400, QImage::Format_RGB32));
    // The copies share their pixels until they are written to, so filling them leaves five
    // separate pictures.
    for (QImage& page : pages)
        page.fill(Qt::gray);
    QImage bare(1000, 600, QImage::Format_RGB32);
    const auto ours = [&] {
        rfSendMessage(form.handle, RFM_PARENTBACKGROUNDCHANGED, 0, 0); // the scene is arranged again
        form.window().frame().refresh();
    };
    const auto yardstick = [&] {
        QPainter painter(&bare);
        painter.fillRect(bare.rect(), Qt::white);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        for (int place = 0; place < 5; ++place) {
            // A turn by 30 degrees seen from a distance of 500: the cosine narrows x, and the sine
            // in the third place makes the divisor. In the middle picture x = 140 becomes 121.2 /
            // 0.86 = 141 and x = -140 becomes -121.2 / 1.14 = -106.
            const QTransform seen(std::cos(std::numbers::pi / 6), 0, -0.5 / 500, 0, 1, 0, (place - 2) * 150, 0, 1);
            // The move to the middle of the 1000 by 600 image comes after the perspective, so it
            // is not divided.
            painter.setTransform(seen * QTransform::fromTranslate(500, 300));
            painter.drawImage(-140, -200, pages[size_t(place)]);
        }
    };
    compareWithYardstick(state, ours, yardstick);
}

BENCHMARK(tabWithAClientAmongAMillionRows)->Iterations(7)->Unit(benchmark::kMillisecond);
BENCHMARK(sceneOfFivePages)->Iterations(40)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
