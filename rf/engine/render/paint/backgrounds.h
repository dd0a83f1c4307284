// Backgrounds of a definition as the platform paints them.
#pragma once

#include "platform/draw/pictures/background.h"
#include "rf/engine/objects/settings.h"

struct RFInstance;

// Stored colours with this mark leave what lies below.
inline constexpr uint32_t kNoColor = 1u << 29;

// In a window the theme's colour may stand for it.
CVBackground rfReportBackground(const RFInstance& instance);
// What is seen behind a row: lines must stand out against it.
CVColor rfDetailBandColor(RFInstance& instance, int row);
// Of a band or an object in a row.
CVBackground rfReadBackground(RFInstance& instance, int row, const RFBackground& background);

void rfPaintBackground(const RFInstance& instance, CVDevice& device, const CVBackground& background,
                       const CVShape& shape, double angle = 0, CVPoint about = {});
