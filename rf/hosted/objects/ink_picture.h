// The `inkpic(` statement: a picture in each row that users draw on. The strokes are one blob of the row, and the
// picture behind them is another.
#pragma once

#include "rf/hosted/ink/ink.h"
#include "rf/hosted/objects/hosted_gob.h"
#include "rf/storage/image/places.h"

class RFInkPicGob : public RFBlobGob {
public:
    enum EditMode : int16_t { kDraw, kErase, kSelect };
    enum SizeMode : int16_t { kFitted, kCentred, kAsItIs, kStretched };
    static constexpr int16_t kGesturesOnly = 1, kErasesPoints = 1;

    RFInkPicGob() : RFBlobGob(RFObjectKind::inkPicture) {}

    const RFAttributeTable& attributes() const override;
    RFOutcome Describe(RFDescribeContext&, std::u16string_view name) const override;
    RFOutcome Modify(RFModifyContext&, std::u16string_view name) override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;
    void Paint(RFInstance&, int row, CVDevice&, const CVRect& place) override;

    bool takesPen() const;
    RFInkPen pen() const;
    // Converts a point of the window. Pressure is between 0 and 1; a mouse has none.
    RFInkPoint pointAt(RFInstance&, const CVRect& place, CVPoint point, std::optional<double> pressure) const;

    // Shown instead of the row's ink while the user draws.
    struct Sketch {
        int row;
        RFInk ink;
    };
    std::optional<Sketch> sketch;

    bool hasEraserEnd = false; // a pen that is held upside down erases
    bool showsWhileDrawn = true, isEnabled = true, hasHighContrast = true, takesInk = true;
    int32_t backColor = 0; // 0: none
    int16_t collectionMode = 0, editMode = kDraw, eraserMode = 0, pictureSizeMode = kFitted;
    int32_t eraserWidth = 212, marginX = 0, marginY = 0;
    bool isAntialiased = false, ignoresPressure = false;
    int32_t inkColor = 0, inkHeight = 0, inkWidth = 0; // 0: the usual
    int16_t penTip = 0, transparency = 0;

private:
    void paintPicture(RFInstance&, CVDevice&, const CVRect& place, const RFKeptBytes&) const;
};

void rfImageInkPicture(RFImageRecord, RFInkPicGob&);
inline constexpr RFImageKind kInkPictureImage =
    rfImageKind<RFInkPicGob, rfImageInkPicture>(RFObjectKind::inkPicture, kCommonObjectSize + 152);
