// Report units to pixels and back. Every position and size of a definition is in the report's unit.
#pragma once

#include <cstdint>

enum class RFUnitKind : int16_t { engine = 0, pixels = 1, thousandthsInch = 2, thousandthsCentimetre = 3 };

struct RFUnits {
    RFUnitKind kind = RFUnitKind::engine;
    int screenX = 96, screenY = 96;   // pixels per inch
    int printerX = 96, printerY = 96; // of the sheet that was measured last
    int zoom = 100;                   // 0 and 100: none
    bool isPrinting = false;
    bool isPreview = false; // measures as printing does: its zoom enlarges the finished page

    bool isOnPaper() const { return isPrinting || isPreview; } // the printer's resolution counts

    int32_t toPixelsX(int32_t units) const;
    int32_t toPixelsY(int32_t units) const;
    int32_t fromPixelsX(int32_t pixels) const;
    int32_t fromPixelsY(int32_t pixels) const;
    // The least length that is at least so many pixels: for sizes that must hold what was measured.
    int32_t coveringPixelsX(int32_t pixels) const;
    int32_t coveringPixelsY(int32_t pixels) const;
};
