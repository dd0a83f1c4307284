// From a chart to pixels, and from a click back to the chart. This build does not draw charts yet.
#include "rf/graph/model/graph.h"

int BGRGRAPH::Draw(CVDevice& device, const CVRect& place) {
    return DrawDirect(device, place);
}

int BGRGRAPH::DrawDirect(CVDevice&, const CVRect&) {
    return kGraphRefused;
}

int BGRGRAPH::RenderToCache() {
    return kGraphRefused;
}

int BGRGRAPH::CopyToClipboard() {
    return kGraphRefused;
}

BGRClickedObject BGRGRAPH::GetClickedObject(CVPoint) {
    return {.status = kGraphRefused};
}

std::vector<CVPoint> BGRGRAPH::GetPainterOutline(BGRObjectKind) {
    return {};
}
