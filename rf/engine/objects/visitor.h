// Layout and painting walk over a report through this interface. 0 ends the walk.
#pragma once

// Gives a walk one method for each kind of report part, so that a part's Accept can pick the
// matching one without the walker testing kinds. All visits are pure virtual: a kind added here
// must be handled by every concrete visitor before it compiles. References suffice, so the parts
// are only declared.
class RFAddedGob;
class RFBand;
class RFBitmapGob;
class RFButtonGob;
class RFColumnGob;
class RFComputeGob;
class RFEllipseGob;
class RFGob;
class RFGroup;
class RFGroupBoxGob;
class RFLineGob;
class RFRectGob;
class RFReportGob;
class RFRoundRectGob;
class RFRowframe;
class RFTextGob;

class IRFVisitor {
public:
    virtual ~IRFVisitor() = default;

    virtual int VisitRowframe(RFRowframe&) = 0;
    virtual int VisitGroup(RFGroup&) = 0;
    // The six bands share the type RFBand, so the method called is what tells a visitor the role
    // of the band.
    virtual int VisitBackgroundBand(RFBand&) = 0;
    virtual int VisitDetailBand(RFBand&) = 0;
    virtual int VisitFooterBand(RFBand&) = 0;
    virtual int VisitForegroundBand(RFBand&) = 0;
    virtual int VisitHeaderBand(RFBand&) = 0;
    virtual int VisitSummaryBand(RFBand&) = 0;
    virtual int VisitBitmap(RFBitmapGob&) = 0;
    virtual int VisitButton(RFButtonGob&) = 0;
    virtual int VisitColumn(RFColumnGob&) = 0;
    virtual int VisitCompute(RFComputeGob&) = 0;
    virtual int VisitEllipse(RFEllipseGob&) = 0;
    virtual int VisitGroupBox(RFGroupBoxGob&) = 0;
    virtual int VisitLine(RFLineGob&) = 0;
    virtual int VisitRect(RFRectGob&) = 0;
    virtual int VisitReport(RFReportGob&) = 0;
    virtual int VisitRoundRect(RFRoundRectGob&) = 0;
    virtual int VisitText(RFTextGob&) = 0;
    virtual int visitAdded(RFAddedGob&) = 0; // a kind that a room above brings
};
