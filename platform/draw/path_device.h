// Shapes and lines, made of filled and stroked paths: the rules about which pixels they cover, for every device that
// knows paths.
#pragma once

#include "platform/draw/device.h"

class QPainterPath;
class QPen;

class CVPathDevice : public CVDevice {
public:
    void clipShape(const CVShape& shape) override;
    void clipPolygon(std::span<const CVPoint> corners) override;
    void drawShape(const CVShape& shape, const CVPen& pen, const CVBrush& brush) override;
    void drawLine(CVPoint from, CVPoint to, const CVPen& pen) override;
    void drawPolyline(std::span<const CVPoint> points, const CVPen& pen) override;
    void drawPolygon(std::span<const CVPoint> points, const CVPen& pen, const CVBrush& brush) override;
    void fillPolygon(std::span<const CVPoint> corners, const CVBrush& brush, CVEdges edges) override;
    void strokePolyline(std::span<const CVPoint> points, const CVPen& pen, CVEdges edges) override;
    void drawSlice(const CVSlice& slice, const CVPen& pen, const CVBrush& brush, CVEdges edges) override;

protected:
    virtual void clipPath(const QPainterPath& path) = 0;
    virtual void fillPath(const QPainterPath& path, CVColor color, int transparency) = 0;
    virtual void strokePath(const QPainterPath& path, const QPen& pen) = 0;
    CVEdges edges() const { return m_edges; } // of the path that is being filled or stroked

private:
    void fill(const QPainterPath& path, const CVBrush& brush, CVEdges edges = CVEdges::smooth);
    void hatch(const QPainterPath& path, const CVBrush& brush);
    void stroke(const QPainterPath& path, const CVPen& pen, CVEdges edges = CVEdges::smooth);

    CVEdges m_edges = CVEdges::smooth;
};
