// What retrieves and updates ask the user. Nothing comes back when the user gives up or is missing. They throw when the
// report ends meanwhile.
#pragma once

#include "platform/desktop/kept_input.h"
#include "rf/engine/rows/store/data_buffer.h"
#include "runtime/reason.h"

#include <optional>
#include <string>
#include <vector>

class CVTransaction;
struct RFInstance;
struct RFRetrieveValue;

// A row for which an update failed.
struct RFRefusedRow {
    RFBufferKind buffer;
    int32_t id;
    std::u16string reason; // in words
    int column = 0;        // where it can be mended, if that is known
    ShrFailureKind kind = ShrFailureKind::other;
    bool quotesServer = false;        // the reason is not in our words
    std::u16string forStrangers = {}; // then the same without names of the database, if there are words for that
    bool isGone = false;              // the database has no such row any more
    bool wasTold = false;             // and nobody has changed the row since: an earlier answer has said more
    // How many other rows were saved without this one, when that was so, and how many more were refused.
    std::optional<int> othersSaved = {};
    int othersRefused = 0;
};

// By the last update that failed; none when no row is to blame.
struct RFLastRefusal { // among the states of a report
    std::optional<RFRefusedRow> row;
};

struct RFUserQuestions {
    std::optional<std::vector<RFRetrieveValue>> (*arguments)(RFInstance&);
    // Gives the select with the criteria.
    std::optional<std::u16string> (*criteria)(RFInstance&, const std::u16string& select, CVTransaction&);
    // Shows the row and why it cannot be saved. True when the user gives up what was changed in it.
    bool (*givesUpRow)(RFInstance&, const RFRefusedRow&);
    CVStillMeant (*whatIsSeen)(RFInstance&); // for what people type and click until the work is over
};

// Held by every retrieve. After "Cancel All" nobody is asked for arguments until the outermost one is over.
class RFArgumentPrompts {
public:
    RFArgumentPrompts() { ++s_retrieves; }
    ~RFArgumentPrompts() { s_areCancelled &= --s_retrieves > 0; }
    RFArgumentPrompts(const RFArgumentPrompts&) = delete;

    static void cancel() { s_areCancelled = s_retrieves > 0; }
    static bool areCancelled() { return s_areCancelled; }

private:
    static inline thread_local int s_retrieves = 0;
    static inline thread_local bool s_areCancelled = false;
};
