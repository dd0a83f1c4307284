/*
 * Text, HTML and pictures pass between the program and the clipboard here, as Qt's mime data. The
 * functions that read ask contentNow(), which prefers what a living CVCopiedThen holds to the real
 * clipboard; those that write go to the real one regardless. now() makes a copy that later changes
 * of the clipboard don't touch, and a CVCopiedThen built from it stands in front until it is
 * destroyed.
 */
#include "platform/desktop/clipboard.h"

#include "platform/desktop/application.h"
#include "platform/draw/pictures/picture.h"

#include <QtCore/QMimeData>
#include <QtGui/QClipboard>
#include <QtGui/QGuiApplication>
#include <QtGui/QImage>

#include <utility>

namespace {

CVCopiedThen::Content copiedThen;

// The pointer is only borrowed, from copiedThen or from the clipboard, so use it at once and don't
// keep it: the next change of either may end it.
const QMimeData* contentNow() {
    cvEnsureApplication();
    return copiedThen ? copiedThen.get() : QGuiApplication::clipboard()->mimeData();
}

} // namespace

std::optional<std::u16string> cvClipboardText() {
    const QMimeData* content = contentNow();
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
    const QMimeData* content = contentNow();
    return content ? content->html().toStdU16String() : std::u16string();
}

CVPicture cvClipboardPicture() {
    const QMimeData* content = contentNow();
    // Image data that Qt can't turn into a QImage gives a null image too, and so an empty picture.
    const QImage image = content ? qvariant_cast<QImage>(content->imageData()) : QImage();
    return image.isNull() ? CVPicture() : CVPicture(image);
}

bool cvSetClipboardPicture(const CVPicture& picture) {
    cvEnsureApplication();
    QClipboard* clipboard = QGuiApplication::clipboard();
    clipboard->setImage(picture.qt());
    // setImage() reports nothing, so the clipboard is read back to learn whether it took the
    // picture.
    return clipboard->mimeData() && clipboard->mimeData()->hasImage();
}

// Of the other formats a program may offer dozens, and takes its time to make each of them.
CVCopiedThen::Content CVCopiedThen::now() {
    const QMimeData* const content = contentNow();
    auto copy = std::make_shared<QMimeData>();
    if (!content)
        return copy;
    // A picture is copied only where there is no text: of cells offered as both, the text alone is
    // kept.
    if (content->hasText())
        copy->setText(content->text());
    else if (content->hasImage())
        copy->setImageData(content->imageData());
    if (content->hasHtml())
        copy->setHtml(content->html());
    for (const QString& format : content->formats())
        if (format.startsWith(QLatin1String("application/x-rowframe")))
            copy->setData(format, content->data(format));
    return copy;
}

// These nest like a stack: with A and then B alive, the end of B brings A back, so they must end
// in the reverse of their order. A null content lets the real clipboard through, even inside
// another one.
CVCopiedThen::CVCopiedThen(Content content) : m_outer(std::exchange(copiedThen, std::move(content))) {}

CVCopiedThen::~CVCopiedThen() {
    copiedThen = m_outer;
}

const QMimeData* CVCopiedThen::atWork() {
    return copiedThen.get();
}
