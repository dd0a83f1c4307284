// All script of a web page comes from the template in resources/client: named sections, with conditions and
// arguments. resources/client/README.md tells its syntax.
#pragma once

#include "rf/output/web/markup.h"
#include "rf/output/web/web_args.h"

#include <span>

// The text of all its files, in UTF-8. The build makes it.
extern const char kClientTemplateText[];

// What "$" and a character stand for. Texts enter as they are: whoever gives them has escaped them for their place.
struct RFHTMLTemplateArgs {
    int row = -1, column = -1, rowOffset = 0;          // $R, $C, $I
    std::u16string_view object = u"no_name";           // $G
    std::array<int, 5> numbers = {-1, -1, -1, -1, -1}; // $0 to $4
    std::array<bool, 5> flags = {};                    // $5 to $9
    std::u16string_view a = {}, b = {}, d = {}, e = {}, s = {};
    bool autoSelect = false;
};

class RFClientTemplate {
public:
    explicit RFClientTemplate(const RFWebGenArgs&); // gives the conditions, $N and $M

    // Nothing for a name that the template does not hold.
    void ExpandSection(RFMarkup&, std::u16string_view section, const RFHTMLTemplateArgs& = {}) const;

private:
    const RFWebGenArgs& m_args;
    uint32_t m_conditions = 0;
};

// The section that has a function of the library; empty when none has it.
std::u16string_view rfSectionWith(std::u16string_view function);
// The sections that stand in a script file, in their order.
std::span<const std::u16string_view> rfSectionsOfFile(RFScriptFile);
// The library for pages of every kind, or the groups of it that are named.
std::u16string rfClientLibrary(std::span<const RFScriptFile>, RFWebGenArgs switches);
