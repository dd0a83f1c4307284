// A Qt program with a field of its own below a report. It prints what reaches each.
#include <rowframe/editing.h>

#include <QApplication>
#include <QLineEdit>

#include <cstdio>

namespace {

constexpr char16_t kDefinition[] = uR"(release 25; rowframe(units=1) header(height=0) detail(height=40) footer(height=0)
    summary(height=0) table(column=(type=char(40) name=a dbname="a") column=(type=char(40) name=b dbname="b"))
    column(band=detail id=1 tabsequence=1 x="10" y="10" width="180" height="20")
    column(band=detail id=2 tabsequence=2 x="210" y="10" width="180" height="20") data("", "",))";

// Prints the text of a change in the report while it is being typed. The last argument carries the
// handle of the report that sent the message.
int64_t hear(RFWindow, uint32_t message, int64_t first, int64_t report) {
    // The upper half of the first argument holds the notification code, so the lower 16 bits are
    // shifted away before the comparison.
    if (message == RF_WM_COMMAND && first >> 16 == RF_ITEM_CHANGING) {
        const auto* text = reinterpret_cast<const char16_t*>(rfGetNotifyArgs(RFWindow(report), nullptr)[2]);
        std::printf("report: %s\n", QString::fromUtf16(text).toUtf8().data());
    }
    return 0;
}

} // namespace

int main(int count, char** words) {
    // Line buffering sends each line on at once, even when the output is a pipe.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const QApplication application(count, words);
    QWidget host;
    host.setWindowTitle(QStringLiteral("Qt host"));
    host.resize(440, 120);
    // Wrapping the widget gives the report a parent window, whose messages then reach hear.
    const RFWindow parent = rfAdoptWindow(RF_QT_WIDGET, reinterpret_cast<uintptr_t>(&host), hear);
    rfCreateWindow(nullptr, nullptr, RF_VISIBLE, 20, 10, 400, 40, parent, nullptr, nullptr,
                   rfCompile(kDefinition, nullptr, nullptr));
    // Declared after the host and so destroyed before it. In the other order the host would delete
    // a child that lives on the stack.
    QLineEdit own(&host);
    own.move(20, 70);
    QObject::connect(&own, &QLineEdit::returnPressed, [&] { std::printf("host: %s\n", own.text().toUtf8().data()); });
    host.show();
    const int result = QApplication::exec();
    // The adopted window is given up while the widget behind it still exists.
    rfDestroyWindow(parent);
    return result;
}
