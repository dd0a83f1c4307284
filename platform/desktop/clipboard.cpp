#include "platform/desktop/clipboard.h"

#include "platform/desktop/application.h"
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

void cvSetClipboardText(std::u16string_view text, std::u16string_view html) {
    cvEnsureApplication();
    auto* content = new QMimeData; // the clipboard's from now on
    content->setText(QStringView(text).toString());
    if (!html.empty())
        content->setHtml(QStringView(html).toString());
    QGuiApplication::clipboard()->setMimeData(content);
}

std::u16string cvClipboardHtml() {
    cvEnsureApplication();
    const QMimeData* content = QGuiApplication::clipboard()->mimeData();
    return content ? content->html().toStdU16String() : std::u16string();
}

CVPicture cvClipboardPicture() {
    cvEnsureApplication();
    const QImage image = QGuiApplication::clipboard()->image();
    return image.isNull() ? CVPicture() : CVPicture(image);
}

bool cvSetClipboardPicture(const CVPicture& picture) {
    cvEnsureApplication();
    QClipboard* clipboard = QGuiApplication::clipboard();
    clipboard->setImage(picture.qt());
    return clipboard->mimeData() && clipboard->mimeData()->hasImage();
}
