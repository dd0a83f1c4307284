// The library is a guest: whatever it needs for itself, it leaves the process of its host as it was. A host with Qt may
// end its application object and make another one, and print all the same.
#include <rowframe.h>

#include <QApplication>
#include <QLabel>
#include <QTimer>

#include <clocale>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <unistd.h>
#include <vector>

extern char** environ;

namespace {

constexpr char16_t kDefinition[] = uR"(release 25; rowframe(units=1) header(height=0) detail(height=40) footer(height=0)
    summary(height=0) table(column=(type=char(40) name=a dbname="a"))
    text(band=detail text="Größe" x="10" y="10" width="180" height="20" font.face="Sans" font.height="-13")
    column(band=detail id=1 x="200" y="10" width="180" height="20") data("a", "b"))";

int failures = 0;

void expect(bool isTrue, const char* what) {
    if (!isTrue)
        std::printf("FAILED: %s\n", what);
    failures += !isTrue;
}

void print() {
    const RFWindow report = rfCreateWindow(nullptr, nullptr, RF_DATA_STORE, 0, 0, 0, 0, 0, nullptr, nullptr,
                                           rfCompile(kDefinition, nullptr, nullptr));
    expect(rfSavePdf(report, u"guest.pdf") == 1, "a PDF is saved");
    expect(rfSavePictures(report, u"guest.png", 72) >= 0, "a picture is saved");
    rfDestroyWindow(report);
}

std::string process() {
    std::string all = std::string("locale ") + std::setlocale(LC_ALL, nullptr) + "\n";
    std::vector<char> folder(4096);
    all += getcwd(folder.data(), folder.size());
    for (char** variable = environ; *variable; ++variable)
        all += std::string("\n") + *variable;
    for (int signal = 1; signal < 32; ++signal) {
        struct sigaction action {};
        sigaction(signal, nullptr, &action);
        all += "\n" + std::to_string(signal) + " " + std::to_string(reinterpret_cast<uintptr_t>(action.sa_handler));
    }
    return all;
}

// Qt takes the words that it knows, so each application gets all of them.
void runApplication(std::vector<char*> words) {
    int count = int(words.size());
    const QApplication application(count, words.data());
    QLabel window(QStringLiteral("Host"));
    window.show();
    QTimer::singleShot(0, [] {
        print();
        QCoreApplication::quit();
    });
    QApplication::exec();
}

} // namespace

int main(int count, char** words) {
    if (count > 1) { // it has Qt
        print();
        expect(!QCoreApplication::instance(), "what is printed early leaves the application object to the host");
        runApplication({words, words + count});
        print();
        expect(!QCoreApplication::instance(), "the next application object finds none before it");
        runApplication({words, words + count});
    }
    const std::string before = process();
    print();
    const std::string after = process();
    expect(before == after, "the process is as it was");
    if (before != after)
        std::printf("%s\n--- became ---\n%s\n", before.c_str(), after.c_str());
    return failures > 0;
}
