// Exported functions: reports on paper, as PDF and as pictures.
#include "rf/api/entry.h"
#include "rf/output/print/pdf_job.h"
#include "rf/output/print/picture_pages.h"

// Gives 1 on success, RF_FAILED when the file could not be made, and RF_UNKNOWN for a missing or
// empty file name.
int32_t rfSavePdf(RFWindow window, const char16_t* file) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        if (!file || !*file)
            return RF_UNKNOWN;
        return rfPdfSaveAs(rowframe.instance, file) ? 1 : RF_FAILED;
    });
}

int32_t rfSavePictures(RFWindow window, const char16_t* file, int32_t dotsPerInch) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        if (!file || !*file)
            return RF_UNKNOWN;
        // Unlike rfSavePdf, this passes on the number that rfSaveAsPictures returns; RF_FAILED
        // stands for no number.
        return rfSaveAsPictures(rowframe, file, dotsPerInch).value_or(RF_FAILED);
    });
}

// Printing takes no file name, so the window is the only thing that can be unknown.
int32_t rfPrint(RFWindow window) {
    return rfWithWindow<int32_t>(window, RF_UNKNOWN,
                                 [](RFRowframe& rowframe) { return rowframe.Print() ? 1 : RF_FAILED; });
}
