#include "runtime/export/encoded_text.h"

#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

std::string ShrEncodedText(std::u16string_view text, ShrEncoding encoding) {
    if (encoding == ShrEncoding::utf8)
        return ShrToUtf8(text);
    if (encoding != ShrEncoding::utf16LowFirst && encoding != ShrEncoding::utf16HighFirst)
        return ShrWideToMultiByte(text);
    std::string bytes = "\xFF\xFE" + ShrToUtf16Bytes(text);
    for (size_t at = 0; encoding == ShrEncoding::utf16HighFirst && at < bytes.size(); at += 2)
        std::swap(bytes[at], bytes[at + 1]);
    return bytes;
}
