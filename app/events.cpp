/*
 * Receives the events of the library's reports and keeps what they told in one shared Events.
 * listenTo makes onEvent the receiver; for each event it changes that state, tells the progress,
 * or asks the code that decides, and it sets a return code where the library is to hold back its
 * own action or message box. The state outlives the event, so that withDatabaseError can later add
 * the last error to a failure.
 */
#include "app/events.h"

#include "app/consent.h"
#include "app/failures.h"
#include "app/progress.h"
#include "app/rows/import.h"
#include "app/text.h"
#include "app/window/window_input.h"

#include <rowframe/dialogs.h>
#include <rowframe/services.h>

#include <bit>
#include <utility>

namespace {

constexpr int32_t kIsDone = 1; // the answer to an event: the report does nothing more
// Kept from the start of printing, because the message for each page names the total as well.
int64_t pagesToPrint = 0;

int64_t onEvent(RFWindow window, uint32_t, uint32_t event, RFWindow, void*, RFInstance* instance) {
    constexpr int32_t kNoMessageBox = 1;
    const int64_t* arguments = rfGetNotifyArgs(window, instance);
    Events& now = events();
    // The kind of event is in the upper 16 bits.
    switch (event >> 16) {
    case RF_BUTTON_CLICKED:
        // The flag is cleared as it is read, so a second click without new rows in between tells
        // nothing. The click then counts as an edit too, hence the fall through.
        if (std::exchange(now.haveRowsCome, false))
            tellWhetherFiltered(window);
        [[fallthrough]];
    case RF_TEXT_EDITED:
    case RF_ITEM_CHANGING:
    case RF_CLICKED:
        now.wasEdited = true;
        // Of these events only a changed item makes new work; the |= keeps earlier work marked
        // when another one follows.
        now.hasNewWork |= (event >> 16) == RF_ITEM_CHANGING;
        break;
    case RF_ROW_FOCUS_CHANGED:
        // If keepWork gives false, the work stays new and the next change of row tries again. An
        // empty keepWork is not called, since that would throw.
        if (now.isShowing && now.keepWork && now.hasNewWork)
            now.hasNewWork = !now.keepWork();
        break;
    case RF_KEY_PRESSED:
        if (takeKey(window, arguments[0], arguments[1]))
            rfSetRC(window, kIsDone, instance);
        break;
    case RF_BUTTON_CLICKING:
        if (takeButton(window, *std::bit_cast<const RFObjectInfo*>(arguments[1])))
            rfSetRC(window, kIsDone, instance);
        break;
    case RF_DB_ERROR: {
        now.databaseError = toUtf8(reinterpret_cast<const char16_t*>(arguments[1]));
        const std::string_view mend = mendOf(now.databaseError);
        // Somebody who looks gets one box: ours with the advice if there is any, otherwise the
        // library's own. With nobody there, or when the error is known already, no box comes up,
        // and the text only waits in databaseError.
        const bool isTold = now.isShowing && !now.areErrorsKnown;
        if (isTold && !mend.empty())
            rfAskUser(window, toUtf16(now.databaseError + "\n\n" + std::string(mend)).c_str(), nullptr);
        if (!isTold || !mend.empty())
            rfSetRC(window, kNoMessageBox, instance);
        break;
    }
    case RF_WEB_SERVICE_CALLING:
        if (!mayCallService(window, toUtf8(reinterpret_cast<const char16_t*>(arguments[3]))))
            rfSetRC(window, kIsDone, instance);
        break;
    case RF_SETTINGS_READING:
        if (!mayReadSettings(window, toUtf8(reinterpret_cast<const char16_t*>(arguments[0]))))
            rfSetRC(window, kIsDone, instance);
        break;
    case RF_WEB_SERVICE_ERROR:
        // Shares the field with the database's errors, so withDatabaseError adds this one as well.
        now.databaseError = toUtf8(reinterpret_cast<const char16_t*>(arguments[5]));
        if (!now.isShowing || now.areErrorsKnown)
            rfSetRC(window, kNoMessageBox, instance);
        break;
    case RF_ITEM_REFUSED:
        if (isImporting() || now.areErrorsKnown)
            rfSetRC(window, kNoMessageBox, instance);
        break;
    case RF_UPDATE_START:
        // Otherwise a failure of this update could be explained with an error from before it.
        now.databaseError.clear();
        break;
    case RF_UPDATE_END:
        // Added and not assigned: 2 rows and then 3 make 5, until somebody sets the counts back.
        now.addedRows += arguments[0];
        now.changedRows += arguments[1];
        now.deletedRows += arguments[2];
        break;
    case RF_RETRIEVE_END:
        now.haveRowsCome = true;
        break;
    case RF_RETRIEVE_ROW:
        Progress::tell(std::to_string(arguments[0]) + " rows");
        break;
    case RF_PRINT_START:
        pagesToPrint = arguments[0];
        break;
    case RF_PRINT_PAGE:
        Progress::tell("page " + std::to_string(arguments[0]) + " of " + std::to_string(pagesToPrint));
        break;
    }
    // The same for each event; what the library has to refrain from is told through rfSetRC.
    return 0;
}

} // namespace

Events& events() {
    static Events theEvents;
    return theEvents;
}

void listenTo(RFInstance* instance) {
    DS_SetNotifyFunc(instance, onEvent);
}

std::string withDatabaseError(const std::string& what) {
    const std::string& error = events().databaseError;
    return error.empty() ? what : what + ": " + error;
}
