// One PDF document in the making: first its properties, then its pages, then the file or its bytes.
#pragma once

#include "modules/pdf_protection/protection.h"
#include "platform/draw/recording.h"
#include "platform/file_error.h"
#include "platform/pdf/pdf_file.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace pdf {

class Document {
public:
    // False when the property is unknown or its value cannot be had: the document must not be written then.
    bool setProperty(std::u16string_view name, const char16_t* value);
    void setFile(std::u16string_view file) { m_file = file; }
    bool addPage(const CVRecording& page);

    // Writes the file, or readies the bytes. Without it the document leaves nothing behind.
    bool finish();
    std::span<const std::byte> bytes() const { return m_bytes; }

    std::u16string error; // the last one, as "caption:message"

private:
    bool setStandard(std::u16string_view name);
    bool isInMemory() const { return m_keepsBytes || m_protection.isWanted(); }
    bool fail(std::u16string_view message);
    bool failToWrite();

    std::u16string m_file;
    CVPdfOptions m_options;
    Protection m_protection;
    bool m_keepsBytes = false;
    bool m_isFinished = false;
    // From the first page on
    std::optional<CVFileErrors> m_errors;
    std::unique_ptr<CVPdfFile> m_output;
    std::vector<std::byte> m_bytes;
};

} // namespace pdf
