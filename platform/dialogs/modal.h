// Running a dialog. For the platform itself.
#pragma once

#include "platform/windows/parent.h"

#include <QDialog>
#include <QString>

inline QString cvQtText(std::u16string_view text) {
    return QStringView(text).toString();
}

// The dialog does not become the owner's child, since the host may destroy that meanwhile. 0 when nobody is there.
int cvRunModal(QDialog& dialog, const CVParent& owner);
