// From a chart to pixels, and from a click back to the chart.
#include "platform/desktop/clipboard.h"
#include "platform/draw/painter_device.h"
#include "rf/engine/report/wait_cursor.h"
#include "rf/graph/render/draw_root.h"

namespace {

constexpr int kNoClipboard = -2;
constexpr int kLongestSide = 1 << 20;       // even on paper
// Counted in dots, not pixels: 4000 by 3000 pixels are 27 million at a density of 1.5 and pass,
// but 48 million at 2 do not.
constexpr double kMostCachedDots = 1 << 25; // larger charts are drawn anew each time

// Made on first use and then kept by the graph. The root refers back to the graph, so it must not
// be used after the graph is gone.
QMCPPDRAWROOT& rootOf(BGRGRAPH& graph) {
    if (!graph.drawRoot)
        graph.drawRoot = std::make_shared<QMCPPDRAWROOT>(graph);
    return *graph.drawRoot;
}

// A function in a label may ask for the chart to be drawn while it is.
class Drawing {
public:
    // Check isDrawing before making one: the destructor clears the flag whatever it was, so a
    // nested one would end the protection of the outer drawing too early.
    explicit Drawing(QMCPPDRAWROOT& root) : m_root(root) { m_root.isDrawing = true; }
    ~Drawing() { m_root.isDrawing = false; }
    Drawing(const Drawing&) = delete;

private:
    QMCPPDRAWROOT& m_root;
};

void takeSize(BGRGRAPH& graph, const CVRect& place, double dotsPerPixel) {
    // The exchange stores the new scale even if the graph is dirty already, since |= evaluates its
    // right side in any case.
    graph.isDirty |= std::exchange(graph.dotsPerPixel, dotsPerPixel) != dotsPerPixel;
    // A place turned inside out gives 0 rather than a negative size.
    const CVSize size = {std::clamp(place.width(), 0, kLongestSide), std::clamp(place.height(), 0, kLongestSide)};
    if (std::exchange(graph.size, size) == size)
        return;
    graph.isDirty = true;
    graph.ReleaseDirectXSession();
}

// Whether the cached picture can be shown. If only the title has changed, it is put into that picture first.
bool reuseCache(BGRGRAPH& graph) {
    QMCPPDRAWROOT& root = rootOf(graph);
    if (graph.isDirty || !root.cachedPicture || root.isDrawing)
        return false;
    // Evaluating the title may call back into the chart, so this needs the same guard as a full
    // drawing.
    const Drawing drawing(root);
    // The mark is cleared even if the title cannot be replaced; the caller then draws everything
    // anew, title included.
    return !std::exchange(graph.isTitleDirty, false) || root.redrawTitle();
}

} // namespace

int BGRGRAPH::RenderToCache() {
    QMCPPDRAWROOT& root = rootOf(*this);
    if (root.isDrawing)
        return zivRefuse(u"The chart is being drawn just now.");
    // Stays set until the end, so that a refusal below leaves the chart marked for drawing.
    isDirty = true;
    isTitleDirty = false;
    root.cachedPicture = {};
    if (size.width <= 0 || size.height <= 0 ||
        double(size.width) * size.height * root.density * root.density > kMostCachedDots)
        return zivRefuse(u"The chart has no size that can be drawn.");
    const Drawing drawing(root);
    // Taken before anything is evaluated. If a function in a label changes the chart meanwhile,
    // the versions differ at the end and the chart stays dirty.
    const uint64_t drawn = version();
    const CVRect whole = CVRect::at(0, 0, size.width, size.height);
    const auto surface =
        colors.background & kTransparentColor ? CVPictureDevice::withoutGround : CVPictureDevice::dense;
    root.BuildDrawList();
    CVPictureDevice device = surface(size, root.density);
    root.paint(device);
    root.cachedPicture = device.picture();
    // Only the chart fades, not its ground: a second surface gets a fresh ground, and the finished
    // picture is laid over it with the transparency.
    if (transparency > 0) {
        CVPictureDevice faded = surface(size, root.density);
        // The source is measured in dots and the target in pixels: at a density of 2, a chart 400
        // wide is a picture 800 wide.
        const CVSize dots = root.cachedPicture.size();
        root.FillBackground(faded);
        faded.drawPicture(root.cachedPicture, whole, CVRect::at(0, 0, dots.width, dots.height), transparency);
        root.cachedPicture = faded.picture();
    }
    isDirty = version() != drawn;
    return kGraphDone;
}

int BGRGRAPH::Draw(CVDevice& device, const CVRect& place) {
    if (rootOf(*this).isDrawing)
        return zivRefuse(u"The chart is being drawn just now.");
    // The scale is relative to 96 dots per inch, so 144 gives 1.5. Size and density must be taken
    // before reuseCache, as either may make the cached picture stale.
    takeSize(*this, place, device.metrics().dpiX / 96.);
    const double density = cvDensityOf(device);
    isDirty |= std::exchange(drawRoot->density, density) != density; // on another screen now
    if (!reuseCache(*this)) {
        // Lives to the end of this block and so also covers the fallback to DrawDirect.
        std::optional<RFCursor> waiting;
        if (home.instance)
            waiting.emplace(*home.instance);
        if (RenderToCache() != kGraphDone)
            return DrawDirect(device, place);
    }
    device.drawPicture(drawRoot->cachedPicture, CVRect::at(place.left, place.top, size.width, size.height));
    return kGraphDone;
}

// Paints straight onto the device without touching the cached picture. Draw comes here when
// RenderToCache refuses, for instance because the chart has too many dots.
int BGRGRAPH::DrawDirect(CVDevice& device, const CVRect& place) {
    QMCPPDRAWROOT& root = rootOf(*this);
    if (root.isDrawing)
        return zivRefuse(u"The chart is being drawn just now.");
    const Drawing drawing(root);
    takeSize(*this, place, device.metrics().dpiX / 96.);
    // The scene is rebuilt here while the cached picture is not, so a pending title may no longer
    // be patched into that picture alone.
    isDirty |= isTitleDirty; // the layout may differ from that of the cached picture now
    ReleaseDirectXSession();
    root.BuildDrawList();
    // With an empty place nothing is painted, but the scene is built and can still answer clicks.
    if (!place.isEmpty()) {
        const CVSavedState saved(device);
        // The clip is set before the origin moves, because the place is given in the coordinates
        // of the device. The saved state undoes both at the end of the block.
        device.clip(place);
        device.translate(place.left, place.top);
        root.paint(device);
    }
    ReleaseDirectXSession();
    return kGraphDone;
}

int BGRGRAPH::CopyToClipboard() {
    // Renders only if the cached picture cannot be reused, at the size and density last taken.
    if (!reuseCache(*this) && RenderToCache() != kGraphDone)
        return kGraphRefused;
    CVPictureDevice device = CVPictureDevice::dense(size, drawRoot->density); // other programs may not see through it
    device.drawPicture(drawRoot->cachedPicture, CVRect::at(0, 0, size.width, size.height));
    return cvSetClipboardPicture(device.picture()) ? kGraphDone : kNoClipboard;
}

BGRClickedObject BGRGRAPH::GetClickedObject(CVPoint point) {
    const QMCPPDRAWROOT& root = rootOf(*this);
    // Looks in the scene as last built; nothing is drawn for a click.
    const std::optional<BGRMeaning> found = root.scene().FindObjectAt(point);
    // The scene may be older than the graph: a hit on series 4 when only 3 are left is passed
    // over, and the plot area is tested instead.
    if (found && found->series <= GetSeriesCount())
        return {kGraphDone, found->clicked, found->series, found->point, found->part};
    const BGRObjectKind kind = zivHitTestPlotArea(*this, root, point);
    return {.kind = kind, .part = kind};
}

std::vector<CVPoint> BGRGRAPH::painterOutline(BGRObjectKind kind) {
    return zivPainterOutline(*this, rootOf(*this), kind);
}
