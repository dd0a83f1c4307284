/*
 * Passes text and pictures between the program and Qt's clipboard, which needs the application
 * object that each function ensures first.
 */
#include "platform/clipboard.h"

#include "platform/application.h"
#include "platform/draw/pictures/picture.h"

#include <QtCore/QMimeData>
#include <QtGui/QClipboard>
#include <QtGui/QGuiApplication>
#include <QtGui/QImage>

std::optional<std::u16string> cvClipboardText() {
    cvEnsureApplication();
    const QMimeData* content = QGuiApplication::clipboard()->mimeData();
    if (!content || !content->hasText())
        return std::nullopt;
    return content->text().toStdU16String();
}

void cvSetClipboardText(std::u16string_view text) {
    cvEnsureApplication();
    QGuiApplication::clipboard()->setText(QStringView(text).toString());
}

CVPicture cvClipboardPicture() {
    cvEnsureApplication();
    const QImage image = QGuiApplication::clipboard()->image();
    // An empty clipboard, or one without a picture, gives an empty CVPicture.
    return image.isNull() ? CVPicture() : CVPicture(image);
}

bool cvSetClipboardPicture(const CVPicture& picture) {
    cvEnsureApplication();
    QClipboard* clipboard = QGuiApplication::clipboard();
    clipboard->setImage(picture.qt());
    // setImage() reports no failure, so the content is read back to learn whether the clipboard
    // took the picture.
    return clipboard->mimeData() && clipboard->mimeData()->hasImage();
}
