// What a printer's queue can do, and the names by which it wants to be asked for that. One that does not say what it
// can do is asked by the usual names.
#pragma once

#include "platform/printing/printers.h"

#include <QMap>
#include <QPrinterInfo>
#include <QStringList>

class CVPrintQueue {
public:
    explicit CVPrintQueue(std::u16string_view printer);

    QPageSize paperFor(const CVPrinterSettings& settings) const;
    QMarginsF borderOf(const QPageSize& paper) const; // that stays white on it, in millimetres
    bool hasColor() const;
    bool hasBothSides() const;
    bool printsInColor(const CVPrinterSettings& settings) const;
    bool printsBothSides(const CVPrinterSettings& settings) const;
    std::vector<CVPrinterChoice> papers() const;
    std::vector<CVPrinterChoice> trays() const;

    // Why it cannot do what the job wants, or does nothing at all now; empty when all is well.
    QString objectionTo(const CVPrinterSettings& settings) const;
    QStringList optionsFor(const CVPrinterSettings& settings) const;

private:
    std::optional<QPageSize> ownPaper(int code) const;
    std::optional<QPageSize> offered(const QPageSize& paper) const;
    std::optional<QString> mediaFor(const CVPrinterSettings& settings) const;
    std::optional<QString> mediaOf(const QPageSize& paper) const;
    std::optional<QString> trayFor(int code) const;
    QStringList trayNames() const { return m_words.value(QStringLiteral("InputSlot")); }
    bool isKnown() const { return !m_info.isNull(); }

    QString m_name;
    QPrinterInfo m_info;
    // The words of its driver, like "InputSlot" with "Auto" and "Main". What somebody saved for the queue with
    // lpoptions stands in such words, and goes before the general ones of a job.
    QMap<QString, QStringList> m_words;
    bool m_isTwoSided = false; // unless a job says otherwise
};
