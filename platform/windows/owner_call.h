// Whoever owns a window may end it in any call that it gets, even inside a message box opened from there, while the
// widget's own code is still running further down. For the platform itself.
#pragma once

#include "platform/process/library_call.h"

class QObject;

// Held during every call from a widget to its owner.
class CVOwnerCall {
public:
    CVOwnerCall();
    ~CVOwnerCall();
    CVOwnerCall(const CVOwnerCall&) = delete;

private:
    CVLibraryCall m_call;
};

// Deletes the object: at once, or when no such call runs any more.
void cvRetire(QObject*);
