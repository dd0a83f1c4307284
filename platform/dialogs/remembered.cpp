/*
 * Keeps lists of optional texts in an INI file in the user's configuration folder, one group for
 * each key. A group holds the count and, under its index, each text that is present, so a missing
 * text stays distinct from an empty one.
 */
#include "platform/dialogs/remembered.h"

#include "platform/dialogs/modal.h"

#include <QFile>
#include <QSettings>
#include <QStandardPaths>

namespace {

class Group : public QSettings {
public:
    explicit Group(std::u16string_view key)
        : QSettings(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
                        QStringLiteral("/rowframe/remembered.ini"),
                    IniFormat) {
        // A slash would open a nested group, so "a/b" is stored as "a%2Fb".
        beginGroup(QString::fromLatin1(cvQtText(key).toUtf8().toPercentEncoding()));
    }
};

const QString kCount = QStringLiteral("count");

} // namespace

std::optional<CVRememberedTexts> cvRemembered(std::u16string_view key) {
    const Group group(key);
    if (!group.contains(kCount))
        return {};
    // The count comes from a file that may have been edited; the clamp turns -5 into 0 and bounds
    // the allocation.
    CVRememberedTexts texts(size_t(std::clamp(group.value(kCount).toInt(), 0, INT16_MAX)));
    for (size_t i = 0; i < texts.size(); ++i)
        if (group.contains(QString::number(i)))
            texts[i] = group.value(QString::number(i)).toString().toStdU16String();
    return texts;
}

void cvRemember(std::u16string_view key, const CVRememberedTexts& texts) {
    Group group(key);
    // An empty name removes the whole group. Otherwise a text that is now missing would come back
    // with its old value.
    group.remove(QString());
    group.setValue(kCount, int(texts.size()));
    for (size_t i = 0; i < texts.size(); ++i)
        if (texts[i])
            group.setValue(QString::number(i), cvQtText(*texts[i]));
    // Writes the file now, so that it exists when its permissions are narrowed to the owner.
    group.sync();
    QFile::setPermissions(group.fileName(), QFile::ReadOwner | QFile::WriteOwner);
}

void cvForget(std::u16string_view key) {
    Group(key).remove(QString());
}
