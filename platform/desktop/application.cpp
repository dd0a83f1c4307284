#include "platform/desktop/application.h"

#include "platform/desktop/host_program.h"
#include "platform/process/kept_letters.h"

#include <QAccessible>
#include <QApplication>
#include <QEvent>
#include <QEventLoop>
#include <QPointer>
#include <QThread>
#include <QThreadPool>
#include <QTimer>

#include <algorithm>
#include <atomic>
#include <clocale>
#include <cstdio>
#include <fcntl.h>
#include <mutex>
#include <string>
#include <system_error>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {
constexpr unsigned kPictureStack = 256 << 10;
std::atomic<int> endedApplications = 0;
std::atomic<QCoreApplication*> guestApplication = nullptr;
std::mutex making;

// The display platforms that Qt tries in turn. The last one always works.
QByteArray platformsFor(bool forWindows) {
    QByteArray platforms;
    if (forWindows && qEnvironmentVariableIsSet("WAYLAND_DISPLAY"))
        platforms += "wayland;";
    if (forWindows && qEnvironmentVariableIsSet("DISPLAY"))
        platforms += "xcb;";
    return platforms + "offscreen";
}

// The region and the platform of the process are its host's, which Qt would set.
class KeptProcess {
public:
    explicit KeptProcess(const QByteArray& platforms)
        : m_hasPlatform(qEnvironmentVariableIsSet("QT_QPA_PLATFORM")), m_platform(qgetenv("QT_QPA_PLATFORM")) {
        for (const int category : {LC_NUMERIC, LC_TIME, LC_COLLATE, LC_MONETARY, LC_MESSAGES, LC_PAPER, LC_NAME,
                                   LC_ADDRESS, LC_TELEPHONE, LC_MEASUREMENT, LC_IDENTIFICATION})
            m_locales.emplace_back(category, std::setlocale(category, nullptr));
        // Qt ends the process where none of them works, as a desktop's does not for cron.
        qputenv("QT_QPA_PLATFORM", m_hasPlatform ? m_platform + ";offscreen" : platforms);
    }
    ~KeptProcess() {
        if (m_hasPlatform)
            qputenv("QT_QPA_PLATFORM", m_platform);
        else
            qunsetenv("QT_QPA_PLATFORM");
        for (const auto& [category, locale] : m_locales)
            std::setlocale(category, locale.c_str());
    }
    KeptProcess(const KeptProcess&) = delete;
    KeptProcess& operator=(const KeptProcess&) = delete;

private:
    const CVKeptLetters m_letters; // which a login to a database may be changing just now
    std::vector<std::pair<int, std::string>> m_locales;
    bool m_hasPlatform;
    QByteArray m_platform;
};

// Qt remarks on every font that it tries in vain for a script. What no font can show, the engine tells by itself.
void silenceFontSearch() {
    static std::atomic<QtMessageHandler> former = nullptr;
    former = qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& text) {
        if (const QtMessageHandler next = former; next && !text.contains(QLatin1String("OpenType support missing")))
            next(type, context, text);
    });
}

// Without its own files Qt ends the whole process.
void requireFreeFiles() {
    constexpr int kNeeded = 4;
    int opened[kNeeded];
    std::ranges::generate(opened, [] { return open("/", O_PATH | O_CLOEXEC); });
    const auto free = std::ranges::count_if(opened, [](int file) { return file >= 0 && close(file) == 0; });
    if (free < kNeeded)
        throw std::system_error(EMFILE, std::generic_category(), "Nothing can be drawn");
}

void makeApplication(bool forWindows) {
    requireFreeFiles();
    static int argumentCount = 1;
    static char name[] = "rowframe";
    static char* arguments[] = {name, nullptr};
    // Qt warns when a server lacks what only windows need. Whoever prints a report should not read that.
    const QtMessageHandler before = qInstallMessageHandler([](QtMsgType type, const auto&, const QString& text) {
        const bool isAboutFolders = text.startsWith(QLatin1String("QStandardPaths"));
        if ((type == QtCriticalMsg && !isAboutFolders) || type == QtFatalMsg)
            std::fputs(qPrintable(text + QLatin1Char('\n')), stderr);
    });
    const KeptProcess kept(platformsFor(forWindows));
    // Lives as long as the process, unless it is a guest: fonts and pictures may outlast everything else.
    QCoreApplication* const made = new QApplication(argumentCount, arguments);
    if (!forWindows && (endedApplications > 0 || cvIsHostOfQt()))
        guestApplication = made;
    qInstallMessageHandler(before);
    // Qt shares the work on large pictures among threads, and waits forever for one that finds no room for its stack.
    if (!cvIsHostOfQt())
        QThreadPool::globalInstance()->setStackSize(kPictureStack);
    // The host goes on when the user has closed a window.
    QGuiApplication::setQuitOnLastWindowClosed(false);
}
} // namespace

void cvEnsureApplication(bool forWindows) {
    const std::lock_guard lock(making);
    static std::once_flag first;
    std::call_once(first, silenceFontSearch);
    if (!QCoreApplication::instance())
        makeApplication(forWindows);
    static QPointer<QCoreApplication> known;
    if (known == QCoreApplication::instance())
        return;
    known = QCoreApplication::instance();
    QObject::connect(known, &QObject::destroyed, [] { ++endedApplications; });
}

void cvEndGuestApplication() {
    if (!guestApplication)
        return;
    const std::lock_guard lock(making);
    QCoreApplication* const guest = guestApplication;
    if (!guest || guest != QCoreApplication::instance() || guest->thread() != QThread::currentThread())
        return;
    guestApplication = nullptr;
    delete guest;
}

int cvEndedApplications() {
    return endedApplications;
}

namespace {
// Notices the wish to end and leaves it to the application's own loop.
class EndWatcher : public QObject {
public:
    EndWatcher() { QCoreApplication::instance()->installEventFilter(this); }
    bool eventFilter(QObject*, QEvent* event) override {
        m_isEnding |= event->type() == QEvent::Quit;
        return false;
    }
    // Qt keeps objects that were retired outside of its events until a loop begins inside one. Hosts that bring their
    // own loop never begin one.
    bool event(QEvent*) override {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return true;
    }
    bool isEnding() const { return m_isEnding; }

private:
    bool m_isEnding = false;
};
} // namespace

bool cvHasDisplay() {
    cvEnsureApplication();
    return QGuiApplication::platformName() != QLatin1String("offscreen");
}

bool cvProcessMessages(std::chrono::milliseconds untilReadersAreAnswered) {
    const QCoreApplication* application = QCoreApplication::instance();
    if (!application || QThread::currentThread() != application->thread())
        return true;
    EndWatcher watcher;
    QCoreApplication::processEvents();
    if (untilReadersAreAnswered.count() > 0 && QAccessible::isActive()) {
        QEventLoop answering;
        QTimer::singleShot(untilReadersAreAnswered, &answering, &QEventLoop::quit);
        answering.exec();
    }
    QEvent anyEvent(QEvent::User);
    QCoreApplication::sendEvent(&watcher, &anyEvent);
    return !watcher.isEnding();
}
