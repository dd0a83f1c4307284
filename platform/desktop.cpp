/*
 * Hands a file to the desktop's own program for it, provided that the file is found and there is a
 * display.
 */
#include "platform/desktop.h"

#include "platform/application.h"
#include "platform/files.h"

#include <QtCore/QFileInfo>
#include <QtCore/QUrl>
#include <QtGui/QDesktopServices>

bool cvOpenWithDesktop(std::u16string_view file, std::u16string_view section) {
    auto found = cvFindFile(file);
    if (!found || !cvHasDisplay())
        return false;
    // A file address knows no working directory, so the path must be absolute.
    QUrl address = QUrl::fromLocalFile(QFileInfo(QString::fromStdU16String(*found)).absoluteFilePath());
    if (!section.empty())
        address.setFragment(QStringView(section).toString());
    return QDesktopServices::openUrl(address);
}
