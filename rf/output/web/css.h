// How style sheets write what elements share that look alike. HTML and XHTML pages take the same declarations.
#pragma once

#include "rf/output/bands/web_style.h"
#include "rf/output/web/web_args.h"

struct RFCssHabits {
    const RFWebBrowser& browser;
    bool keepsBlanks = true;    // else the page writes them as such that end no line
    bool growsByBorders = true; // an element is as wide as its content and its borders
};
// Each declaration has its semicolon.
std::u16string rfCssOf(const RFWebLook&, const RFCssHabits&);

// A stored colour. Internet Explorer knows those of the desktop.
std::u16string rfCssColor(uint32_t stored, const RFWebBrowser&);
