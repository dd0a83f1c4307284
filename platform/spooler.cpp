/*
 * Runs a command of the print spooler and gives back its output or its complaint. The seldom
 * variant puts a store of answers before this, shared by all threads under one mutex.
 */
#include "platform/spooler.h"

#include <QFileInfo>
#include <QProcess>
#include <QStandardPaths>

#include <chrono>
#include <map>
#include <mutex>

namespace {
using Clock = std::chrono::steady_clock;
constexpr int kPatience = 30'000; // milliseconds

struct Remembered {
    CVSpoolerAnswer answer;
    Clock::time_point validUntil;
};
// Held while a command runs, so a second thread with the same question waits and then finds the
// answer.
std::mutex mutex;
std::map<QString, Remembered> answers;
} // namespace

CVSpoolerAnswer cvAskSpooler(const QString& command, const QStringList& arguments) {
    // Trying to start what is not there would cost a descriptor.
    if (QStandardPaths::findExecutable(command).isEmpty())
        return {false,
                "The command " + command.toUtf8() + " of CUPS is missing. On Debian it is in the package cups-client."};
    QProcess process;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QStringLiteral("LC_ALL"), QStringLiteral("C"));
    process.setProcessEnvironment(environment);
    process.start(command, arguments, QIODevice::ReadOnly);
    // After a timeout, the destructor of the process kills the command.
    if (!process.waitForFinished(kPatience))
        return {false, "The print spooler does not answer."};
    // The exit code means something only after a normal exit, so a crash is ruled out first.
    if (process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0)
        return {true, process.readAllStandardOutput()};
    return {false, process.readAllStandardError()};
}

CVSpoolerAnswer cvAskSpoolerSeldom(const QString& command, const QStringList& arguments) {
    const std::lock_guard lock(mutex);
    // Another spooler may have been installed meanwhile.
    const QFileInfo file(QStandardPaths::findExecutable(command));
    // A new question gets an entry whose time has long run out, so it is asked at once.
    Remembered& known = answers[arguments.join(u' ') + file.filePath() + QString::number(file.size())];
    // The command runs before the clock is read, so the 30 seconds count from the answer. Failures
    // are kept as long.
    if (Clock::now() >= known.validUntil)
        known = {cvAskSpooler(command, arguments), Clock::now() + std::chrono::seconds(30)};
    return known.answer;
}

void cvForgetSpoolerAnswers() {
    const std::lock_guard lock(mutex);
    answers.clear();
}
