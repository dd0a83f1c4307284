// Draws the texts of a report and invalidates its window. Without a window, invalidating does nothing.
#pragma once

#include "platform/draw/device.h"
#include "platform/draw/text/text.h"
#include "rf/engine/render/marks.h"
#include "rf/engine/render/pictures.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/instance.h"
#include "runtime/theme.h"

// The window that shows a report, as far as the engine knows it.
class RFReportView {
public:
    virtual ~RFReportView() = default;
    virtual void Invalidate(const CVRect& area, bool erases) = 0;
    virtual void invalidateAll(bool erases) = 0;
    virtual void Update() = 0; // paints at once what is invalid
    // For an animated picture: invalidates the area when the next frame is due.
    virtual void invalidateLater(const CVRect& /*area*/, std::chrono::milliseconds) {}

    // Draws the mark of the current row again.
    virtual void ShowCurrentRow() {}
    virtual void scrollToCurrentItem() {}
    virtual void editorChanged() {}
    virtual void finishComposing() {}
    virtual void finishWriting() {}
};

class RFRenderingEngine : public RFDisplay {
public:
    explicit RFRenderingEngine(RFInstance& instance) : m_instance(instance) {}

    void attachView(RFReportView* view);
    RFReportView* view() const { return m_view; }
    bool isInWindow() const override { return m_view != nullptr; }

    // Only a report in a window has a theme. It is read when the window comes, and again when told that it changed.
    const ShrTheme* theme() const { return m_theme ? &*m_theme : nullptr; }
    void reopenTheme();
    // Uses flat controls if the user has not chosen a theme.
    void preferFlatControls();

    // Text in a cell. The transparency is between 0 and 100. The functions return the size of the text.
    struct Text {
        std::u16string_view text;
        CVRect rect;
        const CVFont& font;
        CVTextFlags flags;
        CVColor color = kBlack;
        int transparency = 0;
        const CVLineBreaks* breaks = nullptr;
    };
    virtual CVSize DrawText(CVDevice& device, const Text& text);
    // Draws a text that is turned by the font's escapement. It is centred in its rectangle. A slanting line in a
    // rectangle that is only as high as the line begins at a corner and leaves it.
    CVSize DrawEscapedText(CVDevice& device, const Text& text);

    void Invalidate(const CVRect& area, bool erases = true);
    void invalidateAll(bool erases = true) override;
    void refreshObject(const RFGob&, int row) override;
    void refreshCurrentItem() override;
    void editorChanged() override;
    void finishComposing() override;
    void finishWriting() override;
    void forget(const RFGob& object) override { marks.forget(object); }
    void ShowCurrentRow() override;
    void scrollToCurrentItem() override;
    void Update();
    void invalidateLater(const CVRect& area, std::chrono::milliseconds delay);

    RFPictures pictures;
    RFMarks marks;

private:
    bool hasWindow() const;
    void refresh(const RFGob&, int row, int margin);

    RFInstance& m_instance;
    RFReportView* m_view = nullptr;
    std::optional<ShrTheme> m_theme;
    bool m_prefersFlatControls = false;
};

inline RFRenderingEngine& rfRendererOf(const RFInstance& instance) {
    return static_cast<RFRenderingEngine&>(*instance.display);
}

// The point about which text in a rectangle turns.
CVPoint rfTextRotationOrigin(const CVRect& rect, CVTextFlags flags);
