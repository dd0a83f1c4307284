// rowframe-pictures: reads the picture on its standard input by whatever plugin Qt has for it, and writes its frames as
// platform/draw/pictures/picture.cpp reads them.
#include "modules/guarded.h"
#include "platform/draw/pictures/sheet_size.h"

#include <QtCore/QBuffer>
#include <QtCore/QCoreApplication>
#include <QtCore/QDataStream>
#include <QtCore/QFile>
#include <QtGui/QImage>
#include <QtGui/QImageReader>

int main(int count, char** words) {
    limitThisProcess();
    const QCoreApplication application(count, words); // knows where plugins lie
    constexpr int kMegabytes = 768;                   // a drawing of 200 megapixels
    QImageReader::setAllocationLimit(kMegabytes);
    QFile input;
    if (!input.open(STDIN_FILENO, QIODevice::ReadOnly))
        return 1;
    QByteArray content = input.readAll();
    QBuffer buffer(&content);
    QImageReader reader(&buffer);
    reader.setAutoTransform(true);
    if (const QSize size = reader.size(); cvSizeOnSheet(size) != size)
        reader.setScaledSize(cvSizeOnSheet(size));
    QByteArray answer;
    QDataStream frames(&answer, QIODevice::WriteOnly);
    constexpr qint64 kMostPixels = 64'000'000;
    for (qint64 pixels = 0; pixels < kMostPixels;) {
        const QImage image = reader.read();
        if (image.isNull())
            break;
        pixels += qint64(image.width()) * image.height();
        frames << image << qint32(reader.nextImageDelay());
        if (!reader.supportsAnimation())
            break;
    }
    return !answer.isEmpty() && writeAnswer(answer.constData(), size_t(answer.size())) ? 0 : 1;
}
