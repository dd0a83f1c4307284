// A report among the widgets of a Qt program.
#pragma once
#include <rowframe/editing.h>
#include <rowframe/storage.h>

#include <QWidget>
#include <functional>

inline const char16_t* asText(const QString& text) {
    return reinterpret_cast<const char16_t*>(text.utf16());
}

class ReportWidget : public QWidget {
public:
    // The report stands as NAME.srf in a folder.
    ReportWidget(const QString& folder, const QString& name, uint32_t style = 0) {
        const char16_t* const folders[] = {asText(folder)};
        RFInstance* const report = rfLoadLibrary(folders, 1, asText(name), this);
        DS_SetNotifyFunc(report, hear);
        const RFWindow parent = rfAdoptWindow(RF_QT_WIDGET, reinterpret_cast<uintptr_t>(this), nullptr);
        m_window = rfCreateWindowEx(RF_EX_FLAT_CONTROLS | RF_EX_FORM_HABITS, nullptr, nullptr, RF_VISIBLE | style, 0, 0,
                                    width(), height(), parent, nullptr, nullptr, report);
    }
    ~ReportWidget() override { rfDestroyWindow(m_window); }

    RFWindow window() const { return m_window; }
    int row() const { return int(rfWinProc(m_window, RFM_GETROW, 0, 0)); }
    void goTo(int row) {
        if (row > 0 && row != this->row())
            rfWinProc(m_window, RFM_SCROLLTOROW, 0, row);
    }

    std::function<void()> rowChanged; // another record is the current one

protected:
    void resizeEvent(QResizeEvent*) override { rfSendMessage(m_window, RF_WM_SIZE, 0, RF_PAIR(width(), height())); }
    void focusInEvent(QFocusEvent*) override { rfSendMessage(m_window, RF_WM_SETFOCUS, 0, 0); }

private:
    static int64_t hear(RFWindow, uint32_t, uint32_t event, RFWindow, void* widget, RFInstance*) {
        const ReportWidget& self = *static_cast<ReportWidget*>(widget);
        if (event >> 16 == RF_ROW_FOCUS_CHANGED && self.rowChanged)
            self.rowChanged();
        return 0;
    }

    RFWindow m_window = 0;
};
