// A page as a list of what was drawn on it. It can be drawn again on any device, as often as wanted and from any
// thread.
#pragma once

#include "platform/draw/device.h"
#include "platform/draw/structure.h"
#include "platform/draw/text/font.h"

#include <functional>
#include <memory>
#include <vector>

class CVPlaces;
class QSizeF;

class CVRecording {
public:
    const CVDeviceMetrics& metrics() const { return m_metrics; }
    bool isEmpty() const { return m_steps.empty() && m_lines.empty(); }
    void replay(CVDevice& device) const;

    std::vector<CVElement> elements; // of the document that first come up on this page

private:
    friend class CVRecorder;
    // Most of a page is text: its lines stand in a list of their own, which asks for no memory line by line.
    struct TextLine {
        std::size_t stepsBefore, length;
        double x, baseline;
        CVFont font;
        CVLineStyle style;
    };

    CVDeviceMetrics m_metrics;
    std::vector<std::function<void(CVDevice&)>> m_steps;
    std::vector<TextLine> m_lines;
    std::u16string m_characters; // of all lines
};

// Records. With the measures of a printer it stands for one that is not there.
class CVRecorder : public CVDevice {
public:
    explicit CVRecorder(const CVDeviceMetrics& metrics);
    ~CVRecorder() override;
    CVRecording take(); // the page so far; the next one starts empty
    void clear();       // drops the page so far, and keeps its memory for the next one

    const CVDeviceMetrics& metrics() const override { return m_recording.m_metrics; }
    void save() override;
    void restore() override;
    void translate(double dx, double dy) override;
    void scale(double x, double y) override;
    void rotate(double degrees, CVPoint about) override;
    void clip(const CVRegion& region) override;
    void clipShape(const CVShape& shape) override;
    void clipPolygon(std::span<const CVPoint> corners) override;
    CVRect clipBounds() const override;
    void fillRect(const CVRect& rect, CVColor color, int transparency = 0) override;
    void fillGradient(const CVShape& shape, const CVGradient& gradient) override;
    void invertRect(const CVRect& rect) override;
    void drawShape(const CVShape& shape, const CVPen& pen, const CVBrush& brush) override;
    void drawLine(CVPoint from, CVPoint to, const CVPen& pen) override;
    void drawPolyline(std::span<const CVPoint> points, const CVPen& pen) override;
    void drawPolygon(std::span<const CVPoint> points, const CVPen& pen, const CVBrush& brush) override;
    void fillPolygon(std::span<const CVPoint> corners, const CVBrush& brush, CVEdges edges) override;
    void strokePolyline(std::span<const CVPoint> points, const CVPen& pen, CVEdges edges) override;
    void drawSlice(const CVSlice& slice, const CVPen& pen, const CVBrush& brush, CVEdges edges) override;
    using CVDevice::drawPicture;
    void drawPicture(const CVPicture& picture, const CVRect& target, const CVRect& source,
                     int transparency = 0) override;
    void drawTextLine(std::u16string_view text, double x, double baseline, const CVFont& font,
                      const CVLineStyle& style) override;
    void setElement(int number, bool isPicture) override;

private:
    template <typename Step>
    void add(Step step);

    void holdPoints(const CVPicture& picture, QSizeF size);

    CVRecording m_recording;
    std::unique_ptr<CVPlaces> m_places;
    std::int64_t m_heldBytes = 0; // of pictures on this page
};
