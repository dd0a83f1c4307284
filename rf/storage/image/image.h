// A compiled definition as a flat list of numbered records: what libraries and report files hold.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/storage/image/entries.h"

#include <memory>
#include <optional>
#include <string>

// The rows of the definition go with it as long as the report has not been started. Nothing when the definition has
// something for which images have no place. The report stays as it is.
std::optional<std::string> rfImageSaveReport(RFInstance&, int version = kImageVersion);

// Of either byte order and any version: the caller decides which it takes. Null when the image is damaged.
std::unique_ptr<RFInstance> rfImageLoadReport(const RFExtensions&, std::string_view image, VmContext* host);

// The bytes of an image that comes without a length. It has to be trusted.
std::string_view rfImageInMemory(const void* image);
