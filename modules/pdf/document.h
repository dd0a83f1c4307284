// One PDF document in the making: first its properties, then its pages, then the file or its bytes.
#pragma once

#include "modules/pdf_protection/protection.h"
#include "platform/draw/recording.h"
#include "platform/file_error.h"
#include "platform/pdf/pdf_file.h"
#include "platform/process/steps.h"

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
    // Pages are written while the next ones are made. False once one has failed, maybe an earlier one.
    bool addPage(CVRecording page);

    // Writes the file, or readies the bytes. Without it the document leaves nothing behind.
    bool finish();
    std::span<const std::byte> bytes() const { return m_bytes; }

    const std::u16string& error() const { return m_error; } // the last one, as "caption:message"

private:
    bool setStandard(std::u16string_view name);
    bool writePage(const CVRecording&);
    bool writeEnd();
    bool isInMemory() const { return m_keepsBytes || m_protection.isWanted(); }
    bool fail(std::u16string_view message);
    bool failToWrite(const CVFileErrors&);

    std::u16string m_error, m_file;
    CVPdfOptions m_options;
    Protection m_protection;
    bool m_keepsBytes = false;
    bool m_hasPages = false, m_isFinished = false;
    std::unique_ptr<CVPdfFile> m_output;
    std::vector<std::byte> m_bytes;
    CVSteps m_steps; // they end before all that they work with
};

} // namespace pdf
