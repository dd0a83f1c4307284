// Pictures that stand in space like sheets of paper, as a camera sees them. Lengths are pixels and angles degrees; x
// runs to the right, y down and z away from a camera that was not moved. The origin is seen in the middle of the view.
#pragma once

#include "platform/draw/pictures/picture.h"

#include <vector>

class CVPictureDevice;

struct CVVector {
    double x = 0, y = 0, z = 0;
};

// It looks at the origin.
struct CVCamera {
    static constexpr double kLifeSize = 500; // from this distance things have their own size

    double distance = kLifeSize;
    double rotation = 0, elevation = 0; // it has gone round to the right, and up
    bool isOrthogonal = false;
};

// Its middle is at the origin before it is scaled, turned about x, y and z, and moved.
struct CVSceneSheet {
    CVPicture picture;    // none: nothing stands here
    CVPicture reflection; // from cvReflectionOf, if it is to have any
    CVSize size;          // the picture may have fewer pixels
    double scaleX = 1, scaleY = 1;
    CVVector rotation, translation;
    int transparency = 0, reflectionStrength = 0; // percent
};

// The lower end of a picture as a polished floor would show it.
CVPicture cvReflectionOf(const CVPicture& picture);

struct CVScene {
    CVSize view;
    CVCamera camera;
    std::vector<CVSceneSheet> sheets;

    // Far ones first, by their middles. Of equally far ones the first lies on top.
    void render(CVPictureDevice& device) const;
    int sheetAt(CVPoint point) const; // the one that is seen there; -1 for none
    // A point of the view on a sheet that is seen there, from the sheet's upper left corner.
    CVPoint pointOnSheet(size_t sheet, CVPoint point) const;
    // Around what is in view of a part of a sheet, which counts from the sheet's upper left corner.
    CVRect boundsOf(size_t sheet, const CVRect& part) const;
};
