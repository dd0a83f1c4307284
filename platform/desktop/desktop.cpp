/*
 * Files are handed to the desktop's own opener as URLs, and the wish for strong contrast is read
 * from the settings portal over the session bus. The opener works anew at each call, while the
 * answer about contrast is kept in statics between calls.
 */
#include "platform/desktop/desktop.h"

#include "platform/desktop/application.h"
#include "platform/desktop/desktop_bus.h"
#include "platform/files.h"

#include <QtCore/QElapsedTimer>
#include <QtCore/QFileInfo>
#include <QtCore/QUrl>
#include <QtGui/QDesktopServices>

bool cvOpenWithDesktop(std::u16string_view file, std::u16string_view section) {
    auto found = cvFindFile(file);
    if (!found || !cvHasDisplay())
        return false;
    // A file URL needs the whole path. Section "x" of a.html then ends the address as "a.html#x".
    QUrl address = QUrl::fromLocalFile(QFileInfo(QString::fromStdU16String(*found)).absoluteFilePath());
    if (!section.empty())
        address.setFragment(QStringView(section).toString());
    return QDesktopServices::openUrl(address);
}

bool cvWantsHighContrast() {
    constexpr CVBusObject kSettings = {"org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop",
                                       "org.freedesktop.portal.Settings"};
    static QElapsedTimer sinceAnswer;
    static bool isWanted = false;
    if (sinceAnswer.isValid() && !sinceAnswer.hasExpired(1000))
        return isWanted;
    const QVariantList contrast{QStringLiteral("org.freedesktop.appearance"), QStringLiteral("contrast")};
    // Without an answer the variant is invalid and toUInt() gives 0, which counts as no. The clock
    // starts after failures too, so a missing portal isn't asked at every call.
    isWanted = cvUnpacked(cvAskService(cvSessionBus(), kSettings, "Read", contrast)).toUInt() == 1;
    sinceAnswer.start();
    return isWanted;
}
