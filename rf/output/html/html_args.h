// The settings of one HTML page, and the markup that its browser gets.
#pragma once

#include "rf/output/bands/web_style.h"
#include "rf/output/web/web_args.h"

struct RFHTMLGenArgs : RFWebGenArgs {
    explicit RFHTMLGenArgs(RFInstance&);

    bool isLive = false; // the page mirrors the report in its script, and posts changes back
    bool hasStyleSheet = false;
    bool isLevel4 = false; // objects have ids and places
    std::u16string title;  // of a page that is a file of its own
    bool isSpoken = true;  // with attributes for screen readers; data.htmltable has none, as hosts know its text

    // Of a table
    bool noWrap = false;
    int border = kUnset, cellSpacing = kUnset, cellPadding = kUnset;
    bool hasWidth = true;

    // Of a plain form; rows count from 0
    std::optional<std::u16string> formAction;
    int formFirstRow = -1, formEndRow = -1;

    bool hasEvents() const { return isLive && generateScript; }
    bool isPrinted() const { return displayOnly && !isLive; } // as the program saves it
    // The script attaches the events when the page is there: elements are only marked.
    bool hooksEvents() const { return dynamicEventHook && browser.isMsie() && !childRendering; }
};
