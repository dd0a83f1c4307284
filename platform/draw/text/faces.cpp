/*
 * Lists the font families that Qt knows, once the application that its font database needs exists.
 */
#include "platform/draw/text/faces.h"

#include "platform/desktop/application.h"

#include <QFontDatabase>

std::vector<std::u16string> cvFontFaces() {
    cvEnsureApplication(false);
    std::vector<std::u16string> faces;
    for (const QString& family : QFontDatabase::families())
        faces.push_back(family.toStdU16String());
    return faces;
}
