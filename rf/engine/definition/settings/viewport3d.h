// How the pages of a report stand in a 3D view.
#pragma once

#include "rf/engine/definition/object.h"

class RFViewport3D : public RFObject {
public:
    const RFAttributeTable& attributes() const override;
    RFOutcome Describe(RFDescribeContext&, std::u16string_view name) const override;
    RFOutcome Modify(RFModifyContext&, std::u16string_view name) override;
    void WriteSyntax(RFSyntaxWriter&) const override;

    bool isGiven = false; // by the definition or a request; without it there is nothing to answer or write

    int32_t cameraDistance = 500, cameraElevation = 0, cameraRotation = 0;
    int32_t animationDuration = 0, animationTransitions = 0;
    int32_t turnsToClickedPage = 0;
    int32_t pagesWidth = 1000, pagesHeight = 1000;
    int32_t perspective = 0, quality = 0, isOrthogonal = 0, refreshesOnMouseOver = 0;

    // Evaluated for each page
    RFProperty visiblePages, focalPosition, reflection, rotationX, rotationY, rotationZ, scalingWidth, scalingHeight,
        translationX, translationY, translationZ, transparency;

    int32_t focalPage = 1; // of the running view
};

bool rfSyntaxParseViewport3D(RFCompileContext&);
