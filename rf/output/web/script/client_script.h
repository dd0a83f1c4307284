// The script that mirrors a report in a live page: its state, rows, columns and objects. Each function appends script
// alone; whoever writes the markup gives it its place.
#pragma once

#include "rf/output/web/script/client_template.h"
#include "rf/output/web/script/expr_script.h"

#include <set>
#include <unordered_map>
#include <unordered_set>

class RFBand;
class RFColumnGob;
class RFComputeGob;
class RFDataGob;
class RFGob;
struct RFWebListEntry;
enum class RFButtonAction : int32_t;

// How pages number the bands.
struct RFWebBand {
    int kind = 0;   // 0 detail, 1 header, 2 footer, 3 summary, 4 and 5 header and trailer of a group
    int level = -1; // of a group, from 0

    static RFWebBand of(const RFBand&);
};
// "htmlrf_detail_3"
void rfAppendBandElementId(RFMarkup&, std::u16string_view client, const RFBand&, int row);
// What a button posts. Empty when it has no action, or the page does not offer it.
std::u16string_view rfWebActionName(RFButtonAction, const RFWebGenArgs&);
// Buttons for what a page cannot do are left out.
bool rfIsButtonOnPage(RFButtonAction, const RFWebGenArgs&);
// "#7a96df", of a stored colour.
std::u16string rfWebColorText(uint32_t color);

class RFClientScript {
public:
    explicit RFClientScript(const RFWebGenArgs& args) : sections(args), m_args(args), m_instance(*args.instance) {}

    // A section of the library, once for a page. When it stands in a file, that is added to `dueFiles` instead.
    void WriteScriptFunction(RFMarkup&, std::u16string_view section);
    // Addresses that must be loaded before the script written so far; each comes up once.
    std::vector<std::u16string> dueFiles;

    // The client object
    void writeControlState(RFMarkup&, bool isPositioned, std::u16string_view paging);
    void writeControlInfo(RFMarkup&, int renderFormat, bool hasFormats = true);
    void writeContext(RFMarkup&, std::u16string_view context);
    void writeClientColumns(RFMarkup&); // with the objects that show them, and what is computed from them
    void writeOptions(RFMarkup&, const RFColumnGob&, std::span<const RFWebListEntry>); // of a list
    void WriteClientRow(RFMarkup&, int row);
    void WriteClientRowInfo(RFMarkup&, int row, bool hasRow);

    // The copies of a label go by the name of their original; an object without a name gets one.
    const std::u16string& nameOf(const RFGob&);
    bool isDefined(const RFGob&) const;

    const RFClientTemplate sections;

private:
    struct Formats {
        std::u16string function = u"null", display = u"null", edit = u"null";
    };
    void WriteClientColumn(RFMarkup&, int column);
    void DefineClientColumnObject(RFMarkup&, const RFColumnGob&);
    void DefineClientCompute(RFMarkup&, const RFComputeGob&);
    void writeCodeTable(RFMarkup&, const RFColumnGob&, RFHTMLTemplateArgs);
    Formats formatsOf(RFMarkup&, const RFDataGob&, RFValueType);
    std::u16string formatOf(RFMarkup&, const RFDataGob&, const RFProperty&, std::u16string_view purpose);
    // Gives the function's name, or "null".
    std::u16string WriteExprFunction(RFMarkup&, std::u16string_view object, std::u16string_view purpose,
                                     const RFProperty&);
    void writeRowKey(RFMarkup&, int row);

    const RFWebGenArgs& m_args;
    RFInstance& m_instance;
    std::set<std::u16string_view> m_written;
    std::set<std::u16string> m_files, m_functions;
    std::unordered_map<const RFGob*, std::u16string> m_madeNames;
    std::unordered_set<const RFGob*> m_tried, m_defined;
    RFMarkup m_key;
};
