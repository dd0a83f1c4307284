// A report among the widgets of a Qt program.
#pragma once
#include <rowframe/editing.h>
#include <rowframe/storage.h>

#include <QDebug>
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
        if (!report)
            qWarning().noquote() << QString::fromUtf16(rfGetFailure());
        DS_SetNotifyFunc(report, hear);
        const RFWindow parent = rfAdoptWindow(RF_QT_WIDGET, reinterpret_cast<uintptr_t>(this), nullptr);
        m_window = rfCreateWindowEx(RF_EX_FLAT_CONTROLS | RF_EX_FORM_HABITS, nullptr, nullptr, RF_VISIBLE | style, 0, 0,
                                    width(), height(), parent, nullptr, nullptr, report);
    }
    ~ReportWidget() override { rfDestroyWindow(m_window); }

    RFWindow window() const { return m_window; }
    // False when what was typed is refused: the user has been told, and can mend it.
    bool acceptText() { return rfWinProc(m_window, RFM_ACCEPTTEXT, 0, 0) == 1; }
    int row() const { return int(rfWinProc(m_window, RFM_GETROW, 0, 0)); }
    void goTo(int row) {
        if (row > 0 && row != this->row())
            rfWinProc(m_window, RFM_SCROLLTOROW, 0, row);
    }

    QSize sizeHint() const override { return {320, 240}; }

    // Each event of the report, with its arguments. Gives the answer, which is mostly 0.
    std::function<int(int event, const int64_t* arguments)> heard;

protected:
    void resizeEvent(QResizeEvent*) override { rfSendMessage(m_window, RF_WM_SIZE, 0, RF_PAIR(width(), height())); }
    void focusInEvent(QFocusEvent*) override { rfSendMessage(m_window, RF_WM_SETFOCUS, 0, 0); }

private:
    static int64_t hear(RFWindow, uint32_t, uint32_t event, RFWindow, void* widget, RFInstance* report) {
        const ReportWidget& self = *static_cast<ReportWidget*>(widget);
        if (self.heard)
            rfSetRC(0, self.heard(int(event >> 16), rfGetNotifyArgs(0, report)), report);
        return 0;
    }

    RFWindow m_window = 0;
};
