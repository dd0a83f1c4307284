// The text on the clipboard.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Nothing when it holds no text.
std::optional<std::u16string> cvClipboardText();
void cvSetClipboardText(std::u16string_view text);
