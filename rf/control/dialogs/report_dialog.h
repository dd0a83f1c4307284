// What all dialogs of a report share: they end with the report, show its help, and can be sent commands by hosts.
#pragma once

#include "platform/dialogs/dialog.h"
#include "rf/engine/definition/settings/report_settings.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"

class RFReportDialog : protected CVDialogOwner {
public:
    // The window of the report, if it has one.
    static CVParent ownerOf(const RFInstance&);
    static bool mayOpen(const RFInstance&);
    // What exported dialog procedures do: a command is carried out, as a click on the control that it names or as
    // its notice, by the dialog of this table that opened last. 1 when there is one.
    static int64_t procedure(const CVDialogTemplate&, uint32_t message, int64_t first);
    static bool sendKey(const CVDialogTemplate&, const CVKeyStroke&); // true when that dialog itself takes it

    void command(int id, int code);
    // Shows it until end() gives the result; 0 after Cancel. Throws when the report ended meanwhile.
    int run(const CVParent& owner = {});

protected:
    RFReportDialog(RFInstance&, const CVDialogTemplate&, int helpButton, std::u16string RFHelpSettings::*topic);
    ~RFReportDialog() override;

    // For all but Cancel and Help, and only while the report is there. May throw when it ends.
    virtual void heard(int id, CVNotice) = 0;
    // A host's command with the number of a notice; false when that is no more than a click. May throw as well.
    virtual bool commanded(int /*id*/, int /*code*/) { return false; }
    virtual bool scrolled(int /*request*/, int /*thumb*/) { return false; } // by RF_WM_VSCROLL; false without a bar
    void end(int result) { m_dialog.end(result); }
    // Titled as the report says, else with this message. Throws when the report ended meanwhile.
    void warn(std::u16string_view text, RFMessage usualTitle = RFMessage::errorTitle);
    bool hasReport() const { return m_hasReport; }

    RFInstance& m_instance;
    CVDialog m_dialog;
    bool m_hasReport = true;

private:
    struct Ender;
    static RFReportDialog* lastOf(const CVDialogTemplate&);
    void noticed(int id, CVNotice) final;

    const CVDialogTemplate& m_table;
    const int m_helpButton;
    std::u16string RFHelpSettings::*const m_topic;
};

// The report whose columns a filter or sort can name: the one that the rows belong to.
RFInstance& rfColumnSource(RFInstance&);
// The numbers of those that can be sorted and filtered by.
std::vector<int> rfListedColumns(const RFInstance&);
