#include "platform/clipboard.h"

#include "platform/application.h"

#include <QtCore/QMimeData>
#include <QtGui/QClipboard>
#include <QtGui/QGuiApplication>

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
