// What the model and its painters know of printing and previewing.
#pragma once

#include "platform/draw/geometry.h"

// While the print preview is on, it stands between the window and the report's view.
class RFPreviewMode {
public:
    virtual ~RFPreviewMode() = default;

    // Before a layout: takes over the report's view, or gives it back, as the settings say.
    virtual void followSettings() = 0;
    // After a layout: stays on its sheet, as far as that still exists.
    virtual void settle() = 0;
    // Lays the report out when that is due. Data stores, which nobody paints, do so when they are asked for pages.
    virtual void bringUpToDate() = 0;
    virtual void setWindowSize(CVSize size) = 0;
};

// The job that prints a report just now.
class RFRunningJob {
public:
    void cancel() { m_isCancelled = m_isUnwanted = true; } // by the host or a user, before the next object is painted
    bool isCancelled() const { return m_isCancelled; }
    // Painters call it between rows, so that a slow sheet does not freeze the application. Throws when the sheet cannot
    // go on: the job was cancelled, or the report changed or ended meanwhile.
    virtual void PumpPrintMessages() = 0;

protected:
    ~RFRunningJob() = default;
    bool m_isCancelled = false, m_isUnwanted = false;
};
