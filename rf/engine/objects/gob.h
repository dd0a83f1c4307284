// What all graphic objects of a report have in common. An object is its definition: there is no second record.
#pragma once

#include "platform/draw/text/font.h"
#include "rf/engine/definition/object.h"
#include "rf/engine/objects/settings.h"

#include <memory>
#include <optional>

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

    // Reads the object's statement from behind its "(" up to its ")". False when it is wrong.
    bool parse(RFCompileContext& context) { return readAttributes(context) && finishStatement(context); }
    // The same checks for an object whose values came from an image.
    bool finishLoading(RFCompileContext& context) { return finishStatement(context); }
    void WriteSyntax(RFSyntaxWriter&) const override;
    void beforeChange(RFModifyContext&, const RFAttribute&) override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;

    // The object has got its place in its band.
    virtual void join(RFCompileContext&);
    // Everything that its expressions may name is known now.
    virtual void Bind(RFCompileContext&);
    // The object is about to lose its place.
    virtual void Release(RFInstance&);
    // The host has ended the report: what it holds of the object is released. The object itself may still be in use.
    virtual void reportEnded() {}

    const RFObjectKind kind;
    bool isField() const { return kind == RFObjectKind::column || kind == RFObjectKind::compute; } // an RFDataGob
    std::u16string name;    // lower case; empty for an unnamed object
    RFProperty visible;     // none: always
    bool isLeftOut = false; // hides the object as well: in a grid's hidden column, or where copies stand for it
    RFProperty tag;
    RFProperty pointer;
    RFTooltip tooltip;
    RFBand* band = nullptr; // owns the object
    RFFlags<RFObjectFlag> flags;
    int16_t slideGroup = 0;         // only objects of one group make room for each other: the copies of a label are one
    RFGob* labelOriginal = nullptr; // of a copy on a sheet of labels: the object of the definition

    // Position and size in a row counted from 0, in pixels of the band.
    virtual int32_t GetX(RFInstance&, int row) const = 0;
    virtual int32_t GetY(RFInstance&, int row) const = 0;
    virtual int32_t GetWidth(RFInstance&, int row) const = 0;
    virtual int32_t GetHeight(RFInstance&, int row) const = 0;
    // What the content needs.
    virtual int32_t GetAutoHeight(RFInstance& instance, int row) const { return GetHeight(instance, row); }
    virtual int32_t GetRowWidth(RFInstance& instance, int row) const { return GetWidth(instance, row); }
    virtual int32_t GetBorderStyle(RFInstance&, int /*row*/) const { return 0; }
    // As designed, without evaluating anything; in pixels.
    virtual int32_t GetUnitX(const RFInstance&) const = 0;
    virtual int32_t GetUnitWidth(const RFInstance&) const = 0;

    // Widens the report's content when the object, as designed, reaches further right. False when it does not.
    bool widenContent(RFInstance&, int32_t borderStyle) const;
    virtual int32_t designedRight() const = 0; // in report units, without the border
    virtual int32_t designedBorder() const { return 0; }

protected:
    virtual bool readAttributes(RFCompileContext&);
    // Checks what was given, and fills in what follows from it.
    virtual bool finishStatement(RFCompileContext&);

private:
    void noticePointer(RFInstance&) const;
};

// An object given by its corner and its size: every kind but the line.
class RFBoxGob : public RFGob {
public:
    using RFGob::RFGob;

    RFProperty x, y, width, height;
    RFProperty border; // kinds that have one: 0 none, 1 shadow, 2 box, 3 sizing frame, 4 underline, 5 lowered, 6 raised
    std::optional<int32_t> gridWidth; // in report units: of a grid column that is shown wider than defined

    int32_t GetX(RFInstance&, int row) const override;
    int32_t GetY(RFInstance&, int row) const override;
    int32_t GetWidth(RFInstance&, int row) const override;
    int32_t GetHeight(RFInstance&, int row) const override;
    int32_t GetBorderStyle(RFInstance&, int row) const override;
    int32_t GetUnitX(const RFInstance&) const override;
    int32_t GetUnitWidth(const RFInstance&) const override;
    int32_t designedRight() const override;
    int32_t designedBorder() const override;

protected:
    bool finishStatement(RFCompileContext&) override;
};

// A box with lettering in a font of its own.
class RFLetteredGob : public RFBoxGob {
public:
    using RFBoxGob::RFBoxGob;

    // In the size that the report is shown in now. Valid until the next call.
    const CVFont& fontAt(RFInstance&, int row) const;
    void afterChange(RFModifyContext&, const RFAttribute&) override;

    RFFont font;
    RFBackground background;
    RFEffects effects;
    RFProperty color; // of the lettering
    RFAccessibility accessibility;

private:
    mutable std::optional<CVFont> m_font;
    mutable uint32_t m_fontGeneration = 0; // RFInstance::metricsGeneration it was made for; 0: make it anew
};

// What an object shows, and the colour that its display format names for it: 0 for none.
struct RFShownText {
    std::u16string text;
    uint32_t formatColor = 0;
};

// A box filled by one text.
class RFTextualGob : public RFLetteredGob {
public:
    using RFLetteredGob::RFLetteredGob;

    // What the object shows in a row counted from 0. The buffer may hold it.
    virtual std::u16string_view GetText(RFInstance&, int row, RFShownText& buffer) const = 0;
    int32_t GetAutoHeight(RFInstance&, int row) const override;
    int32_t GetRowWidth(RFInstance&, int row) const override;
    int32_t lineHeight(RFInstance&, int row) const;                      // of the text when it is wrapped
    int32_t withLeastHeight(RFInstance&, int row, int32_t height) const; // at least its own, if the object keeps that

    RFProperty alignment; // 0 left, 1 right, 2 centred, 3 justified
    RFHtmlLink htmlLink;
    RFProperty valueIsHtml;
    RFProperty appendedHtml;
    int16_t tabSequence = 0;

protected:
    bool finishStatement(RFCompileContext&) override;
};

enum class RFDataOption : uint16_t {
    multiline = 0x0002,      // rich-text style
    lineRemove = 0x0004,     // rich-text style: an empty value takes its line with it
    crosstabRepeat = 0x0010, // the value stands in every cell of a crosstab
    isPicture = 0x0020,      // a column's item names a picture file
    criteriaOverridesEdit = 0x0040,
    criteriaRequired = 0x0080,
    useInternalLeading = 0x0100,
};

// A text that comes from the data: the item of a column, the value of a computed field.
class RFDataGob : public RFTextualGob {
public:
    using RFTextualGob::RFTextualGob;

    RFOutcome Describe(RFDescribeContext&, std::u16string_view name) const override;
    RFOutcome Modify(RFModifyContext&, std::u16string_view name) override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;

    RFProperty format;
    RFFlags<RFDataOption> options;
    int16_t widthAutosizeMode = 0; // of the grid styles: 0 none, 1 and 2 by the rows shown, 3 by all rows
};

// The widest value of some rows, counted from 0, with the box of a check box; in pixels.
int32_t rfMeasureWidestText(RFInstance&, const RFDataGob&, int firstRow, int lastRow);

// An object without `visible` is visible.
bool rfIsVisible(RFInstance&, const RFGob& object, int row);
// The object's `visible` is a plain 0.
bool rfIsHiddenByDesign(const RFGob& object);

// The constant part of a position, size or style; 0 for none.
int32_t rfDesignedValue(const RFProperty&);

// The word that begins an object's statement, and its answer to "type".
std::u16string_view rfObjectKeyword(RFObjectKind);

// Nothing when the statement is wrong.
template <typename Kind>
std::unique_ptr<RFGob> rfSyntaxParseObject(RFCompileContext& context) {
    auto object = std::make_unique<Kind>();
    return object->parse(context) ? std::move(object) : nullptr;
}
