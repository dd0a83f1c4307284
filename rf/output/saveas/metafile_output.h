// A report as one picture of shapes and text that holds all its rows.
#pragma once

#include "platform/draw/geometry.h"
#include "rf/engine/report/above/save_as.h"

struct RFMetafile {
    std::string bytes; // of a Windows metafile: without the placeable header
    CVSize hundredthsOfMillimetre;
};

// A size in pixels replaces the report's own, unless one side is 0. Nothing when the picture would be larger than
// 32,767 pixels, or the report is being printed. The report's view is as before afterwards.
std::optional<RFMetafile> rfBuildMetafile(RFRowframe& report, int format, CVSize size = {});

// The writer of both types.
int rfSaveAsMetafile(RFRowframe& report, const RFSaveAsInfo& info);
