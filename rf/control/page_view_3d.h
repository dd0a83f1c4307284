// The 3D view: some consecutive pages of a report are painted into pictures, which stand in a scene as the statement
// "viewport3d" says. The place of a page in the scene counts from 1; the current page stands at the focal place.
#pragma once

#include "platform/draw/pictures/scene.h"
#include "platform/windows/input.h"

#include <functional>
#include <map>
#include <optional>

class RFRowframeCtrl;
struct RFInstance;

bool rfShows3DView(const RFInstance&);

class RF3DPageView {
public:
    explicit RF3DPageView(RFRowframeCtrl& control);

    void Paint(CVPictureDevice& device);
    void takeMouse(const CVMouseEvent& event);
    void turnBy(int pages);                          // and not beyond the report
    void TrackPointer(std::optional<CVPoint> point); // none: it has left the window
    // Calls back with the point of the page that is seen there, if any. Meanwhile the report is laid out as on that
    // page.
    void lookAt(CVPoint point, const std::function<void(CVPoint)>& look);
    // Repaints the pages, because pressed objects look different.
    void marksChanged() { m_isRemarked = true, ReleaseBackBuffer(); }
    void ReleaseBackBuffer() { m_arrangedAt.reset(); } // the scene is arranged again, from the same pictures
    void showBlankPages(); // pages built from now on show only the report's background, at every place

    // For screen readers
    const CVScene& scene() const { return m_scene; }
    // A new number each time the pages were arranged. Nothing while they must be arranged again.
    std::optional<uint32_t> arrangement() const;
    // The current page first. Meanwhile the report is laid out and scrolled as that sheet shows it.
    void forEachSheet(const std::function<void(size_t)>& visit);

private:
    // The state of report and view for which the pictures were painted.
    struct Edition {
        uint32_t changes = 0;
        int places = 0;
        CVSize page, view;
        double density = 1;
        bool operator==(const Edition&) const = default;
    };
    struct Page {
        CVPicture picture, reflection;   // none outside the report
        std::optional<int32_t> position; // of the rows on it
    };

    uint32_t reportChanges() const;
    void arrange();
    void BuildPages(int64_t first);
    std::optional<int32_t> positionOf(int64_t page);
    void scrollTo(int32_t position);
    CVPicture paintPage(int32_t position);
    CVSceneSheet sheetOf(Page& page);
    void SelectPageAtPointer(CVPoint point);
    void selectPage(int64_t page);

    RFRowframeCtrl& m_control;
    RFInstance& m_instance;
    Edition m_edition;
    std::vector<int32_t> m_positions; // of the pages on the strip of rows, as far as they were needed
    std::map<int64_t, Page> m_pages;  // those in the scene, by their numbers from 1
    CVPicture m_background;
    CVScene m_scene;
    std::optional<uint32_t> m_arrangedAt; // the instance's count of changes
    int64_t m_firstPage = 1;              // at the first place
    uint32_t m_arrangements = 0;
    double m_density = 1; // of the screen
    int m_placeAtPointer = 0;
    bool m_isBlank = false;
    bool m_isRemarked = false;
};
