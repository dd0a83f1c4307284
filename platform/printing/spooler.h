// The commands of the print spooler. They are asked in English.
#pragma once

#include <QByteArray>
#include <QStringList>

struct CVSpoolerAnswer {
    bool isGood = false; // false also when there is no such command
    QByteArray text;     // what it printed; after a failure its complaint
};

// Takes a job, which may be large.
CVSpoolerAnswer cvGiveToSpooler(const QStringList& arguments);
// A question about printers. They seldom change, while a server may lay out many reports in a second, so an answer
// serves for a while. A window may wait for it: a spooler that is silent is not asked again for some minutes.
CVSpoolerAnswer cvAskSpooler(const QString& command, const QStringList& arguments);
bool cvIsSpoolerStopped(); // it then has no printers, and says nothing else
void cvForgetSpoolerAnswers();
