// What all graphic objects of a report have in common. An object is its definition: there is no second record.
#pragma once

#include "rf/engine/definition/object.h"
#include "platform/draw/geometry.h"
#include "rf/engine/objects/settings.h"

#include <memory>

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

using RFRect = CVRect;

// What screen readers are told about an object.
struct RFAccessibility {
    RFProperty name, description;
    int32_t role = 0;
};

// Given by the statement for an object that the tab key passes over.
inline constexpr int16_t kNotInTabOrder = 32766;

class RFGob : public RFVisualObject {
public:
    explicit RFGob(RFObjectKind kind) : kind(kind) {}

    void WriteSyntax(RFSyntaxWriter&) const override;
    void beforeChange(RFModifyContext&, const RFAttribute&) override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;

    const RFObjectKind kind;
    std::u16string name; // lower case; empty for an unnamed object
    RFProperty visible;  // none: always
    RFProperty tag;
    RFProperty pointer;
    RFTooltip tooltip;
    RFBand* band = nullptr; // owns the object
    RFFlags<RFObjectFlag> flags;
    int16_t slideGroup = 0; // only objects of one group make room for each other: the copies of a label are one

    // Position and size for the instance's evaluation row, in pixels of the band.
    virtual int32_t GetX(RFInstance&) const = 0;
    virtual int32_t GetY(RFInstance&) const = 0;
    virtual int32_t GetWidth(RFInstance&) const = 0;
    virtual int32_t GetHeight(RFInstance&) const = 0;
    virtual RFRect GetBounds(RFInstance&) const;
    // What the content needs in a row counted from 0.
    virtual int32_t GetAutoHeight(RFInstance& instance, int /*row*/) const { return GetHeight(instance); }
    virtual int32_t GetRowWidth(RFInstance& instance, int /*row*/) const { return GetWidth(instance); }
    virtual int32_t GetBorderStyle(RFInstance&) const { return 0; }
    // As designed, without evaluating anything; in pixels.
    virtual int32_t GetUnitX(const RFInstance&) const = 0;
    virtual int32_t GetUnitWidth(const RFInstance&) const = 0;
    // Right edge as designed, in report units and without the border.
    virtual int32_t designedRight() const = 0;
};

// An object given by its corner and its size: every kind but the line.
class RFBoxGob : public RFGob {
public:
    using RFGob::RFGob;

    RFProperty x, y, width, height;
    RFProperty border; // kinds that have one: 0 none, 1 shadow, 2 box, 3 sizing frame, 4 underline, 5 lowered, 6 raised

    int32_t GetX(RFInstance&) const override;
    int32_t GetY(RFInstance&) const override;
    int32_t GetWidth(RFInstance&) const override;
    int32_t GetHeight(RFInstance&) const override;
    int32_t GetBorderStyle(RFInstance&) const override;
    int32_t GetUnitX(const RFInstance&) const override;
    int32_t GetUnitWidth(const RFInstance&) const override;
    int32_t designedRight() const override;
};

// A box with lettering in a font of its own.
class RFLetteredGob : public RFBoxGob {
public:
    using RFBoxGob::RFBoxGob;

    RFFont font;
    RFBackground background;
    RFEffects effects;
    RFProperty color; // of the lettering
    RFAccessibility accessibility;
};

// A box filled by one text: a label, the item of a column, the value of a computed field.
class RFTextualGob : public RFLetteredGob {
public:
    using RFLetteredGob::RFLetteredGob;

    RFProperty alignment; // 0 left, 1 right, 2 centred, 3 justified
    RFHtmlLink htmlLink;
    RFProperty valueIsHtml;
    RFProperty appendedHtml;
    int16_t tabSequence = 0;
};

// Puts a new object into the band that its statement named. Without a band the statement is wrong: the context has the
// error then and nothing comes back.
RFGob* rfSyntaxAddObjectToBand(RFCompileContext&, std::unique_ptr<RFGob>);
