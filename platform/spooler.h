// The commands of the print spooler. They are asked in English.
#pragma once

#include <QByteArray>
#include <QStringList>

struct CVSpoolerAnswer {
    bool isGood = false; // false also when there is no such command
    QByteArray text;     // what it printed; after a failure its complaint
};

CVSpoolerAnswer cvAskSpooler(const QString& command, const QStringList& arguments);
// For questions about printers: they seldom change, while a server may lay out many reports in a second, so an answer
// serves for a while.
CVSpoolerAnswer cvAskSpoolerSeldom(const QString& command, const QStringList& arguments);
void cvForgetSpoolerAnswers();
