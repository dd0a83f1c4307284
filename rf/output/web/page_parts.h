// What the definition says about links, fields and paging, read the same way for pages of every markup.
#pragma once

#include "rf/engine/expr/web_paging.h"
#include "rf/engine/report/instance.h"
#include "rf/output/bands/item_preparer.h"
#include "rf/output/bands/render_driver.h"
#include "rf/output/web/markup.h"
#include "rf/output/web/web_args.h"

class RFButtonGob;

// Addresses, for a row counted from 0
std::u16string rfWebArgumentText(RFInstance&, int row, const RFProperty&);
// Nothing when there is none, or when a row's value would make it run script.
std::optional<std::u16string> rfWebLinkAddress(RFInstance&, int row, const RFHtmlLink&);
std::u16string rfWebSelfLink(RFInstance&, int row);
// What the form of a live page posts: the link's own arguments, the action, and the context that the script fills in.
struct RFWebPostedField {
    std::u16string name, value = {};
};
std::vector<RFWebPostedField> rfWebPostedFields(const RFWebGenArgs&, int row);
// What a button of a page without script leads to.
std::u16string rfWebPostBackAddress(const RFWebGenArgs&, const RFButtonGob&, int row, std::u16string_view action,
                                    std::u16string_view context);
// Empty for a button without a picture.
std::u16string rfWebButtonPicture(const RFWebGenArgs&, const RFButtonGob&, int row, std::u16string_view action);

// The rows of the page that begins with `firstRow`, or as near there as it can.
RFRenderedRows rfWebRowsFrom(RFInstance&, int firstRow);

struct RFWebListEntry {
    std::u16string_view display, data;
};
// Of a column's drop-down report, else of its code table.
std::vector<RFWebListEntry> rfWebListEntries(RFInstance&, const RFColumnGob&);
// A longer one stands in the page once, and a field gets it when somebody comes there (fillList in the client script).
inline constexpr size_t kLongestListInField = 50;
// Screen readers are told of the lists in further rows once the page is there (tellLists in the client script).
inline constexpr int kRowsToldAtOnce = 5;
// Null for a value that is not listed.
const RFWebListEntry* rfWebChosenEntry(RFInstance&, const RFColumnGob&, const RFWebItem&,
                                       std::span<const RFWebListEntry>);
// An item whose value cannot be chosen: a filter of the list may hide it, and then it keeps its word.
RFWebListEntry rfWebUnlistedEntry(RFInstance&, const RFColumnGob&, const RFWebItem&);

// Where a check box or radio button and its label stand in a cell of their item.
struct RFWebChoicePlaces {
    RFWebStyle box, label;
};
RFWebChoicePlaces rfWebChoicePlaces(const RFItemPreparer&, const RFWebStyle& item, const CVRect& cell, bool hasText,
                                    bool isTextLeft);

// While it lives, the report's pages are those that the browser turns.
class RFWritingPage {
public:
    RFWritingPage(RFInstance&, int firstRow, int endRow, int rowsPerPage);
    ~RFWritingPage();
    RFWritingPage(const RFWritingPage&) = delete;

private:
    void set(const RFWebPaging&);

    RFInstance& m_instance;
    const RFWebPaging m_before; // a page may stand in another
};
