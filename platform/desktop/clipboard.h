// The text or the picture on the clipboard.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

class CVPicture;
class QMimeData;

// Nothing when it holds no text.
std::optional<std::u16string> cvClipboardText();
// Programs that know HTML, such as those for letters and mails, take that instead.
void cvSetClipboardText(std::u16string_view text, std::u16string_view html = {});
std::u16string cvClipboardHtml(); // empty when there is none

CVPicture cvClipboardPicture();
// False when there is no clipboard that takes it.
bool cvSetClipboardPicture(const CVPicture& picture);

// What it held when somebody pasted, for a paste that had to wait: people may have copied something else since. While
// this lives, it is what the functions above give.
class CVCopiedThen {
public:
    using Content = std::shared_ptr<const QMimeData>;
    static Content now();

    explicit CVCopiedThen(Content content); // null: nothing was pasted
    ~CVCopiedThen();
    CVCopiedThen(const CVCopiedThen&) = delete;
    static const QMimeData* atWork(); // null when the clipboard itself counts

private:
    const Content m_outer;
};
