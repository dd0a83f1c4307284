// The one surface that everything is drawn on: a picture, a page of a PDF file or of a printer, a recorded page.
// Painters know only this class and never ask which kind they have.
//
// What covers which pixels is the same everywhere:
// - fillRect fills exactly the pixels of the rectangle.
// - drawShape keeps its outline inside the rectangle. Without a pen it leaves out the last column and the last row, so
//   that a shape with and one without an outline can lie on top of each other.
// - drawLine leaves out its last pixel.
// - Lines and drawPolygon run through the middles of pixels, fillPolygon and clipPolygon along their corners.
#pragma once

#include "platform/draw/color.h"
#include "platform/draw/geometry.h"
#include "platform/draw/region.h"
#include "platform/draw/structure.h"

#include <memory>
#include <span>
#include <string_view>

class CVFont;
class CVPicture;

enum class CVPenStyle : std::int8_t { solid, dash, dot, dashDot, dashDotDot, none };

struct CVPen {
    CVPenStyle style = CVPenStyle::solid;
    int width = 1; // 0 counts as 1
    CVColor color = kBlack;
    CVColor gapColor = kWhite; // between the strokes of a styled pen
    bool fillsGaps = false;

    static CVPen none() { return {CVPenStyle::none}; }
    static CVPen solid(CVColor color, int width = 1) { return {CVPenStyle::solid, width, color}; }
    bool operator==(const CVPen&) const = default;
};

enum class CVBrushStyle : std::int8_t {
    none,
    solid,
    horizontal,
    vertical,
    forwardDiagonal,  // falls to the right
    backwardDiagonal, // rises to the right
    cross,
    diagonalCross,
};

struct CVBrush {
    CVBrushStyle style = CVBrushStyle::solid;
    CVColor color = kWhite;
    CVColor gapColor = kWhite; // between the lines of a hatch
    bool fillsGaps = false;
    int transparency = 0;

    static CVBrush none() { return {CVBrushStyle::none}; }
    static CVBrush solid(CVColor color, int transparency = 0) {
        return {CVBrushStyle::solid, color, kWhite, false, transparency};
    }
    bool operator==(const CVBrush&) const = default;
};

enum class CVShapeKind : std::int8_t { rectangle, roundRectangle, ellipse };

struct CVShape {
    CVRect rect;
    CVShapeKind kind = CVShapeKind::rectangle;
    CVSize corner = {}; // width and height of the ellipse that rounds the corners

    static CVShape rectangle(const CVRect& rect) { return {rect}; }
    static CVShape ellipse(const CVRect& rect) { return {rect, CVShapeKind::ellipse}; }
    static CVShape roundRectangle(const CVRect& rect, CVSize corner) {
        return {rect, CVShapeKind::roundRectangle, corner};
    }
    bool operator==(const CVShape&) const = default;
};

// Part of a disc, counter-clockwise from the radial through `from` to that through `to`. Equal radials: all of it.
struct CVSlice {
    CVPoint centre;
    int radius = 0;
    CVPoint from, to;
};

// Whether a device of pixels smooths edges. Sharp: each pixel is covered or not.
enum class CVEdges : std::int8_t { smooth, sharp };

enum class CVGradientKind : std::int8_t { horizontal, vertical, angular, elliptic, rectangular };

struct CVGradient {
    CVGradientKind kind = CVGradientKind::horizontal;
    CVColor from = kWhite, to = kBlack;
    int fromTransparency = 0, toTransparency = 0;
    double angle = 0;    // degrees, clockwise: the way the colours run, beside what the kind says
    int focus = 0;       // percent of the way at which `to` is reached, and back from there; 0: at the end
    int scale = 100;     // percent of `to` that is reached
    int spread = 100;    // percent of the way over which the colours change; `from` fills the rest
    int repetitions = 1; // how often the colours run over the area
    bool operator==(const CVGradient&) const = default;
};

enum class CVDeviceKind : std::int8_t { picture, printer, pdf, recording };

struct CVDeviceMetrics {
    CVDeviceKind kind = CVDeviceKind::picture;
    int dpiX = 96, dpiY = 96; // pixels per inch
    CVSize size;              // of the whole sheet in pixels, with the border that a printer may not reach
    bool isColor = true;

    bool operator==(const CVDeviceMetrics&) const = default;
};

// Details of one line of text.
struct CVLineStyle {
    CVColor color = kBlack;
    int transparency = 0;
    double wordGap = 0; // added to every blank, for justified lines
    bool isRightToLeft = false;
    bool operator==(const CVLineStyle&) const = default;
};

class CVDevice {
public:
    CVDevice() = default;
    CVDevice(const CVDevice&) = delete;
    CVDevice& operator=(const CVDevice&) = delete;
    virtual ~CVDevice() = default;

    virtual const CVDeviceMetrics& metrics() const = 0;

    // Place and clip of what follows; save and restore come in pairs and nest. CVSavedState pairs them.
    virtual void save() = 0;
    virtual void restore() = 0;
    virtual void translate(double dx, double dy) = 0;
    virtual void scale(double x, double y) = 0;
    virtual void rotate(double degrees, CVPoint about) = 0; // clockwise
    virtual void clip(const CVRegion& region) = 0;          // narrows the present clip
    virtual void clipShape(const CVShape& shape) = 0;
    virtual void clipPolygon(std::span<const CVPoint> corners) = 0;
    // The smallest rectangle that can still be drawn on.
    virtual CVRect clipBounds() const = 0;

    virtual void fillRect(const CVRect& rect, CVColor color, int transparency = 0) = 0;
    virtual void fillGradient(const CVShape& shape, const CVGradient& gradient) = 0;
    virtual void invertRect(const CVRect& rect) = 0;
    virtual void drawShape(const CVShape& shape, const CVPen& pen, const CVBrush& brush) = 0;
    virtual void drawLine(CVPoint from, CVPoint to, const CVPen& pen) = 0;
    virtual void drawPolyline(std::span<const CVPoint> points, const CVPen& pen) = 0;
    virtual void drawPolygon(std::span<const CVPoint> points, const CVPen& pen, const CVBrush& brush) = 0;
    virtual void fillPolygon(std::span<const CVPoint> corners, const CVBrush& brush, CVEdges edges) = 0;
    // In one stroke: corners are joined, and dashes go on around them.
    virtual void strokePolyline(std::span<const CVPoint> points, const CVPen& pen, CVEdges edges) = 0;
    virtual void drawSlice(const CVSlice& slice, const CVPen& pen, const CVBrush& brush, CVEdges edges) = 0;
    // Stretches the part `source` of the picture over `target`.
    virtual void drawPicture(const CVPicture& picture, const CVRect& target, const CVRect& source,
                             int transparency = 0) = 0;
    // One line of text from x on, standing on the base line. Painters use ShrDrawText, which places and wraps.
    virtual void drawTextLine(std::u16string_view text, double x, double baseline, const CVFont& font,
                              const CVLineStyle& style) = 0;

    // What follows belongs to an element of the document (structure.h); with 0 it is decoration, which nobody reads
    // aloud. Of an element that is no picture only the text counts. Most devices have no use for it.
    virtual void setElement(int /*number*/, bool /*isPicture*/) {}
    // Called before each paragraph of a text that has several. They count from 0, also those that are not on this page.
    virtual void beginParagraph(int /*number*/, const CVTextCell* /*around*/) {}

    void drawPicture(const CVPicture& picture, CVPoint at);
    void drawPicture(const CVPicture& picture, const CVRect& target);
    void drawFocusRect(const CVRect& rect); // a dotted frame, one pixel wide
};

class CVSavedState {
public:
    explicit CVSavedState(CVDevice& device) : m_device(device) { m_device.save(); }
    ~CVSavedState() { m_device.restore(); }
    CVSavedState(const CVSavedState&) = delete;

private:
    CVDevice& m_device;
};
