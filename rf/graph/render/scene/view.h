// How the box of a 3-D chart is seen: turned about its centre, made smaller, and in perspective.
#pragma once

#include "platform/draw/geometry.h"

// Pixels to the right, down, and away from the viewer.
struct QMCPPPOINT {
    int x = 0, y = 0, z = 0;

    CVPoint flat() const { return {x, y}; }
    bool operator==(const QMCPPPOINT&) const = default;
};

class QMCPPVIEW {
public:
    struct Box {
        int depth = 0;
        CVPoint centre;
        int elevation = 0, rotation = 0, perspective = 0;
        double scale = 0.8;
        CVPoint shift = {};     // of what is seen
        bool isUpright = false; // as in a drawing: what stands does not lean
        double stretch = 1;     // from side to side
    };

    QMCPPVIEW() = default; // of a flat chart: points stay where they are
    explicit QMCPPVIEW(const Box&);

    // `grain`: both points are in so many parts of a pixel.
    QMCPPPOINT ProjectPoint(QMCPPPOINT, int grain = 1) const;
    double GetScale() const { return m_box.scale; }

private:
    struct Turn {
        explicit Turn(int degrees = 0);
        double cos, sin;
    };

    bool m_isFlat = true;
    Box m_box;
    Turn m_elevation, m_rotation;
};
