// Writes pages into a PDF file, with text that can be searched and copied.
#pragma once

#include "platform/draw/sheet_target.h"

#include <memory>
#include <string>
#include <vector>

struct CVPdfOptions {
    CVSize page{794, 1123}; // in pixels of the resolution
    int dpi = 96;
    std::u16string title, creator;
    bool isArchive = false;          // the PDF/A form, for keeping
    bool keepsPicturesExact = false; // otherwise photographs may lose what nobody sees
};

class CVPdfFile final : public CVSheetTarget {
public:
    // The file appears under its name when everything was written; until then nothing is touched.
    CVPdfFile(std::u16string_view file, const CVPdfOptions& options);
    // Keeps the document in memory.
    explicit CVPdfFile(const CVPdfOptions& options);
    ~CVPdfFile() override;

    const CVDeviceMetrics& metrics() const override;
    CVDevice* beginSheet() override;
    bool endSheet() override;
    bool finish() override;
    std::vector<std::byte> takeBytes(); // of a finished document in memory

private:
    class Device;
    std::unique_ptr<Device> m_device;
};
