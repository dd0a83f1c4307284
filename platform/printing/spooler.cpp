/*
 * Runs the commands of CUPS as child processes and turns their output into answers. Questions go
 * through a cache under one mutex, which also remembers a spooler that fell silent; jobs bypass
 * both, since each must really be sent. Both paths end in one function that waits for the command
 * and kills it when patience runs out.
 */
#include "platform/printing/spooler.h"

#include <QFileInfo>
#include <QProcess>
#include <QStandardPaths>

#include <chrono>
#include <map>
#include <mutex>
#include <optional>

namespace {
using Clock = std::chrono::steady_clock;
constexpr std::chrono::seconds kBetweenLooks{10}, kPatience{3}, kAnswersServe{30};
constexpr std::chrono::minutes kSilenceLasts{5};

struct Remembered {
    CVSpoolerAnswer answer;
    Clock::time_point validUntil;
};
// Guards the two below and is held while a command runs: threads that ask meanwhile wait, then may
// find its answer or its silence.
std::mutex mutex;
std::map<QString, Remembered> answers;
Clock::time_point silentUntil;

// Nothing when it is silent. After each time without an answer `mayGoOn` decides.
std::optional<CVSpoolerAnswer> ask(
    const QString& command, const QStringList& arguments, std::chrono::milliseconds patience,
    bool (*mayGoOn)() = [] { return false; }) {
    // Trying to start what is not there would cost a descriptor.
    if (QStandardPaths::findExecutable(command).isEmpty())
        return CVSpoolerAnswer{false, "The command " + command.toUtf8() +
                                          " of CUPS is missing. On Debian it is in the package cups-client."};
    QProcess process;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QStringLiteral("LC_ALL"), QStringLiteral("C"));
    process.setProcessEnvironment(environment);
    process.start(command, arguments, QIODevice::ReadOnly);
    // waitForFinished() also returns false when the process has ended already, so the state
    // decides whether it is still running.
    while (!process.waitForFinished(int(patience.count())) && process.state() != QProcess::NotRunning)
        if (!mayGoOn()) {
            process.kill();
            process.waitForFinished();
            return std::nullopt;
        }
    if (process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0)
        return CVSpoolerAnswer{true, process.readAllStandardOutput()};
    return CVSpoolerAnswer{false, process.readAllStandardError()};
}

std::optional<CVSpoolerAnswer> askWhetherItRuns() {
    return ask(QStringLiteral("lpstat"), {QStringLiteral("-r")}, kPatience);
}

CVSpoolerAnswer silence() {
    return {false, "The print spooler does not answer."};
}
} // namespace

CVSpoolerAnswer cvGiveToSpooler(const QStringList& arguments) {
    // A large job on a slow network takes its time, while the spooler answers others.
    const auto isAwake = [] { return askWhetherItRuns().has_value(); };
    // After every ten seconds of waiting, lpstat gets three to reply. Any reply, even an error,
    // lets the job go on; without one lp is killed.
    return ask(QStringLiteral("lp"), arguments, kBetweenLooks, isAwake).value_or(silence());
}

CVSpoolerAnswer cvAskSpooler(const QString& command, const QStringList& arguments) {
    const std::lock_guard lock(mutex);
    // Another spooler may have been installed meanwhile.
    const QFileInfo file(QStandardPaths::findExecutable(command));
    // A new entry has the clock's epoch as its time and so counts as expired.
    Remembered& known = answers[arguments.join(u' ') + file.filePath() + QString::number(file.size())];
    if (Clock::now() < known.validUntil)
        return known.answer;
    if (Clock::now() < silentUntil)
        return silence();
    const std::optional<CVSpoolerAnswer> answer = ask(command, arguments, kPatience);
    // Failures are kept for thirty seconds too; only silence stops new questions for five minutes,
    // whatever the command.
    if (answer)
        known = {*answer, Clock::now() + kAnswersServe};
    else
        silentUntil = Clock::now() + kSilenceLasts;
    return answer.value_or(silence());
}

bool cvIsSpoolerStopped() {
    const CVSpoolerAnswer answer = cvAskSpooler(QStringLiteral("lpstat"), {QStringLiteral("-r")});
    // A failed answer, such as that of a missing command, does not count as stopped.
    return answer.isGood && answer.text.contains("not running");
}

void cvForgetSpoolerAnswers() {
    const std::lock_guard lock(mutex);
    answers.clear();
    silentUntil = {};
}
