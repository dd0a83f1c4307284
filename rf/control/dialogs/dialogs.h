// Dialogs that ask the user for what a host leaves out. They return nothing when the user cancels, when the report is
// quiet or has no window, and when the program runs without a user. They throw when the report ended while its dialog
// was open.
#pragma once

#include "platform/windows/parent.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/above/questions.h"

#include <optional>
#include <string>

class CVTransaction;

std::optional<std::u16string> rfFilterDialog(RFInstance&);
std::optional<std::u16string> rfSortDialog(RFInstance&);

bool rfCrosstabDialog(RFInstance&); // true when the crosstab has got the user's lists

struct RFExpressionQuestion {
    std::u16string text;
    bool isRule = false; // it must be a condition
    bool mayBeEmpty = false;
    std::u16string title = {};
    CVParent owner = {}; // none: the report's window
};
std::optional<std::u16string> rfExpressionDialog(RFInstance&, const RFExpressionQuestion&);

std::optional<RFRetrieveArgList> rfRetrievalArgumentsDialog(RFInstance&);

// "\"Ann Lee\" cannot be saved". Empty when the row is gone.
std::u16string rfWhatIsRefused(RFInstance&, const RFRefusedRow&);
struct RFGivenUpRows { // among the states of a report, since its last save began
    int count = 0;
};
// Goes to the row and shows why the database refused it. True when the user discards the changes of that row.
bool rfRefusedRowDialog(RFInstance&, const RFRefusedRow&);
// The same where somebody else was faster: whose changes shall stay, in this row or in the others as well?
enum class RFConflictAnswer { later, mine, theirs, allMine, allTheirs };
RFConflictAnswer rfConflictDialog(RFInstance&, const RFRefusedRow&, int others);

struct RFCriteriaQuestion {
    std::u16string select;
    std::vector<RFRetrieveArgument> arguments = {}; // arguments of the select
    // With these every column takes criteria, which may refer to them as ":name".
    std::optional<std::vector<std::u16string>> names = {};
    CVTransaction* transaction = nullptr; // none: that of the report
};
// The select with the criteria. They are kept as the report's saved criteria, with which the next dialog starts.
std::optional<std::u16string> rfQueryCriteriaDialog(RFInstance&, const RFCriteriaQuestion&);

// As SetFilter and SetSort, for a host's text: the user is asked when it is null.
int rfSetFilterOrAsk(RFRowframe&, const char16_t* text);
int rfSetSortOrAsk(RFRowframe&, const char16_t* text);
