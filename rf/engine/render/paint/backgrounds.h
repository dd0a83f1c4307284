// Backgrounds of a definition as the platform paints them.
#pragma once

#include "platform/draw/pictures/background.h"
#include "rf/engine/objects/settings.h"

struct RFInstance;

// The mode of a background whose colour is not painted.
inline constexpr int32_t kSeeThrough = 1;

// A stored colour with this bit means: no colour, what lies below stays visible.
inline constexpr uint32_t kNoColor = 1u << 29;

// The background that the definition gives the whole report. In a window a theme may replace its colour.
CVBackground rfReportBackground(const RFInstance& instance);
// What is seen behind a row: lines must stand out against it.
CVColor rfDetailBandColor(RFInstance& instance, int row);
// Of a band or an object in a row.
CVBackground rfReadBackground(RFInstance& instance, int row, const RFBackground& background);

void rfPaintBackground(const RFInstance& instance, CVDevice& device, const CVBackground& background,
                       const CVShape& shape, double angle = 0, CVPoint about = {});
