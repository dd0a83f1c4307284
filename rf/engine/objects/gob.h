// What all graphic objects of a report have in common. An object is its definition: there is no second record.
#pragma once

#include "rf/engine/definition/object.h"
#include "rf/engine/objects/settings.h"

class RFBand;

// The numbers stand in images and host records.
enum class RFObjectKind : uint16_t {
    bitmap = 0,
    column = 1,
    compute = 2,
    ellipse = 3,
    line = 4,
    rectangle = 5,
    roundRectangle = 6,
    text = 7,
    tableBlob = 8,
    graph = 9,
    crosstab = 10,
    report = 11,
    ole = 12,
    button = 13,
    groupBox = 14,
    inkPicture = 15,
    custom = 16,
};

enum class RFObjectFlag : uint16_t {
    keepsMinimumHeight = 0x0001,
    focusRectangle = 0x0002,
    rightToLeft = 0x0010,
    widthAutosize = 0x0020,
    firstNewspaperColumnOnly = 0x0040, // "hidesnaked"
    slideUpDirectlyAbove = 0x0080,
    slideUpAllAbove = 0x0100,
    slideLeft = 0x0200,
    sizeToDisplay = 0x0400,
    heightAutosize = 0x0800,
    labelCopy = 0x1000,
    moveable = 0x2000,
    resizeable = 0x4000,
};

struct RFRect {
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    int32_t width() const { return right - left; }
    int32_t height() const { return bottom - top; }
    bool isEmpty() const { return right <= left || bottom <= top; }
};

class RFGob : public RFVisualObject {
public:
    explicit RFGob(RFObjectKind kind) : kind(kind) {}

    const RFObjectKind kind;
    std::u16string name; // lower case; empty for an unnamed object
    RFProperty visible;  // none: always
    RFProperty tag;
    RFProperty pointer;
    RFTooltip tooltip;
    RFBand* band = nullptr; // owns the object
    RFFlags<RFObjectFlag> flags;

    // Position and size for the instance's evaluation row, in pixels of the band.
    virtual int32_t GetX(RFInstance&) const = 0;
    virtual int32_t GetY(RFInstance&) const = 0;
    virtual int32_t GetWidth(RFInstance&) const = 0;
    virtual int32_t GetHeight(RFInstance&) const = 0;
    virtual int32_t GetBorderStyle(RFInstance&) const { return 0; }
};
