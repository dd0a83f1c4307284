// A chart as a heap of simple shapes and texts, each of which knows what it stands for. The scene puts them in order,
// paints them, and tells which lies under a point.
#pragma once

#include "rf/graph/render/scene/lettering.h"
#include "rf/graph/render/scene/view.h"

#include <climits>
#include <deque>
#include <span>

class BGRGRAPH;

// Higher layers are painted first. Without one, a flat shape comes last, and one in space where its distance says.
inline constexpr int kNoLayer = INT_MIN;
inline constexpr int kBackLayer = 99'999, kFrontLayer = -1;

// What a click on a shape answers.
struct BGRMeaning {
    BGRObjectKind clicked = BGRObjectKind::graph, part = clicked;
    int series = 0, point = 0;
};

enum class BGRColorChoice : uint8_t { color, background, shade, light };

// What is common to the shapes of one thing.
struct BGRDRAWOBJECT {
    BGRMeaning meaning;
    QMCPPDRAWCONTEXT colors;
    int layer = kNoLayer;
    bool isHidden = false;   // only there to be clicked
    uint8_t grain = 1;       // its faces are given in so many parts of a pixel: whole ones make a curve wobble on paper
    bool isSeamless = false; // one of many pieces: its outline has the colour of its inside
    bool isVeil = false;     // what lies behind is seen through it

    BGRDRAWOBJECT under(int layers) const {
        return {meaning, colors, layer == kNoLayer ? layer : layer + layers, isHidden, grain, isSeamless, isVeil};
    }
};

enum class BGRShape : uint8_t { polyline, polygon, slice, symbol, stamp, text, spots };

struct QMCPPDRAWPRIMITIVE : BGRDRAWOBJECT {
    BGRShape shape = BGRShape::polyline;
    BGRColorChoice choice = BGRColorChoice::color;
    int detail = 0; // a pen code, a radius, a size, a symbol, or the number of a text
    size_t firstPoint = 0, pointCount = 0;
    int nearest = 0, farthest = 0;
};

struct BGRPlacedText {
    const BGRLettering* lettering; // of the scene
    BGRShownText shown;
    CVPoint at;
    BGRTextAlignment alignment;
    std::vector<CVPoint> clip; // none: all of it is seen
};

// How a chart wants its shapes painted.
// A solid line of a grid: paler than the axes where nobody gave it a colour.
inline constexpr int kGridLine = int(BGRLineStyle::none) + 1;

struct BGRPaintRules {
    bool isModernLook = false;
    bool isSmooth = false;     // the modern look of a flat type
    bool isInSpace = false;    // the modern look of the others
    bool smoothsEdges = false; // of both
    bool smoothsPolygons = false, outlinesSlices = false;
    CVColor ground = kWhite;
    std::array<CVColor, 16> seriesColors = {}; // printers without colours hatch these in turn
};
BGRPaintRules zivPaintRulesOf(const BGRGRAPH&);
CVBrush zivBrushOf(int fill, CVColor color, CVColor gaps); // plain, or with the lines of a hatch in that colour

class BGRScene {
public:
    // Empties it. Pies go by the nearest corner of a face, all others by the farthest.
    void reset(const QMCPPVIEW&, bool ordersByFarthest);

    // Flat, and over everything in space. A pen code holds a BGRLineStyle in its low byte and a width above it.
    void addLine(const BGRDRAWOBJECT&, CVPoint from, CVPoint to, int pen);
    void addPolyline(const BGRDRAWOBJECT&, std::span<const CVPoint>, int pen);
    void addPolygon(const BGRDRAWOBJECT&, std::span<const CVPoint>, BGRColorChoice = BGRColorChoice::color);
    void addRectangle(const BGRDRAWOBJECT&, const CVRect&);
    // Nothing for one that is too narrow to be seen.
    bool addSlice(const BGRDRAWOBJECT&, CVPoint centre, int radius, double start, double end); // false: too thin
    // A symbol is smooth, and filled with the background where it is hollow; a stamp is of one colour.
    void addSymbol(const BGRDRAWOBJECT&, const CVRect&, int symbol);
    void addStamp(const BGRDRAWOBJECT&, CVPoint centre, int size, int symbol);

    // Squares that are only there to be clicked, for the object's point and those that follow it.
    void addSpots(BGRDRAWOBJECT, std::span<const CVPoint> centres, int size);
    // The outline is what a click hits. A text in space takes its turn at the middle of the depth.
    const BGRLettering& lettering(const QMCPPDISPLAYDEF& look) { return m_letterings.emplace_back(look); }
    void addText(const BGRDRAWOBJECT&, BGRPlacedText, const CVRect& outline, bool isInSpace = false);

    // In space. A face is left out when its corners do not run clockwise as they are seen.
    void addPolyline3D(const BGRDRAWOBJECT&, std::span<const QMCPPPOINT>, int pen,
                       BGRColorChoice = BGRColorChoice::color);
    void addPolygon3D(const BGRDRAWOBJECT&, std::span<const QMCPPPOINT>, BGRColorChoice);
    void addFace(const BGRDRAWOBJECT&, std::span<const QMCPPPOINT>, BGRColorChoice);

    // Once, after the last shape.
    void order();
    // The first text of that kind says something else, in the same box.
    void replaceText(BGRObjectKind, BGRShownText);
    void PaintAll(CVDevice&, const BGRPaintRules&, const std::optional<CVRect>& near = {}) const;
    std::optional<BGRMeaning> FindObjectAt(CVPoint) const;
    std::optional<CVRect> boundsOfText(BGRObjectKind) const;
    const std::vector<BGRPlacedText>& texts() const { return m_texts; }

private:
    friend class BGRScenePainter;
    using Primitives = std::vector<QMCPPDRAWPRIMITIVE>;

    QMCPPDRAWPRIMITIVE& add(Primitives&, const BGRDRAWOBJECT&, BGRShape, std::span<const CVPoint>, int detail);
    QMCPPDRAWPRIMITIVE& project(const BGRDRAWOBJECT&, BGRShape, std::span<const QMCPPPOINT>, BGRColorChoice);
    std::span<const CVPoint> pointsOf(const QMCPPDRAWPRIMITIVE& primitive) const {
        return std::span(m_points).subspan(primitive.firstPoint, primitive.pointCount);
    }
    void orderSpace();
    std::optional<int> spotAt(const QMCPPDRAWPRIMITIVE&, CVPoint) const; // from 0
    const QMCPPDRAWPRIMITIVE* findText(BGRObjectKind) const;
    bool HitTest(const QMCPPDRAWPRIMITIVE&, CVPoint) const;

    QMCPPVIEW m_view;
    bool m_ordersByFarthest = true;
    Primitives m_flat, m_inSpace;
    std::vector<const QMCPPDRAWPRIMITIVE*> m_order; // as they are painted
    std::vector<CVPoint> m_points;
    std::vector<BGRPlacedText> m_texts;
    std::deque<BGRLettering> m_letterings;
};

CVRect zivBoundsOf(std::span<const CVPoint>); // right and bottom are those of the outermost points
// Of a circle. Angles are in radians, clockwise from the left.
CVPoint zivPointAtAngle(CVPoint centre, double radius, double angle);
// Along its arc, about every five pixels, with both ends. Only those for an arc that is shorter.
std::vector<CVPoint> zivArcPoints(CVPoint centre, int radius, double start, double end, int grain = 1);
// Twice the area of a polygon; below 0 when its corners run clockwise on the screen.
int64_t zivSignedArea(std::span<const CVPoint>);
