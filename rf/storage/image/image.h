// A compiled definition as a flat list of numbered records: what libraries and report files hold.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/storage/image/entries.h"

#include <memory>
#include <optional>
#include <string>

// Makes the image of a report's definition, without changing the report. It has the rows of the definition as long as
// the report was not started. Nothing when the definition has something that images cannot hold.
std::optional<std::string> rfImageSaveReport(RFInstance&, int version = kImageVersion);

// Loads an image of either byte order and any version; the caller checks the version. Null when the image is damaged.
std::unique_ptr<RFInstance> rfImageLoadReport(const RFExtensions&, std::string_view image, VmContext* host);

// The bytes of an image whose length is not given. The image must come from a trusted source, because its own lengths
// are used.
std::string_view rfImageInMemory(const void* image);
