#include "platform/files.h"

#include <QSaveFile>

bool cvReplaceFile(std::u16string_view file, std::span<const std::byte> content) {
    QSaveFile target(QStringView(file).toString());
    if (!target.open(QIODevice::WriteOnly))
        return false;
    const auto* bytes = static_cast<const char*>(static_cast<const void*>(content.data()));
    return target.write(bytes, qint64(content.size())) == qint64(content.size()) && target.commit();
}
