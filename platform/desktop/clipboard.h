// The text or the picture on the clipboard.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class CVPicture;

// Nothing when it holds no text.
std::optional<std::u16string> cvClipboardText();
// Programs that know HTML, such as those for letters and mails, take that instead.
void cvSetClipboardText(std::u16string_view text, std::u16string_view html = {});
std::u16string cvClipboardHtml(); // empty when there is none

CVPicture cvClipboardPicture();
// False when there is no clipboard that takes it.
bool cvSetClipboardPicture(const CVPicture& picture);
