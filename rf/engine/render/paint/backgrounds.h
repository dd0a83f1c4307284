// Backgrounds of a definition as the platform paints them.
#pragma once

#include "platform/draw/pictures/background.h"
#include "rf/engine/objects/settings.h"

struct RFInstance;

// Stored colours with this mark leave what lies below.
inline constexpr uint32_t kNoColor = 1u << 29;

// In a window the theme's colour may stand for it.
CVBackground rfReportBackground(const RFInstance& instance);
// What is seen behind the evaluation row: lines must stand out against it.
CVColor rfDetailBandColor(RFInstance& instance);
// Of a band or an object, for the evaluation row.
CVBackground rfReadBackground(RFInstance& instance, const RFBackground& background);

void rfPaintBackground(const RFInstance& instance, CVDevice& device, const CVBackground& background,
                       const CVShape& shape, double angle = 0, CVPoint about = {});
