// The text or the picture on the clipboard.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class CVPicture;

// Nothing when it holds no text.
std::optional<std::u16string> cvClipboardText();
void cvSetClipboardText(std::u16string_view text);

CVPicture cvClipboardPicture();
// False when there is no clipboard that takes it.
bool cvSetClipboardPicture(const CVPicture& picture);
