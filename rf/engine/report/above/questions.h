// What a retrieve asks the user. Nothing comes back when the user gives up or is missing. Both throw when the report
// ends meanwhile.
#pragma once

#include <optional>
#include <string>
#include <vector>

class CVTransaction;
struct RFInstance;
struct RFRetrieveValue;

struct RFUserQuestions {
    std::optional<std::vector<RFRetrieveValue>> (*arguments)(RFInstance&);
    // Gives the select with the criteria.
    std::optional<std::u16string> (*criteria)(RFInstance&, const std::u16string& select, CVTransaction&);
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
