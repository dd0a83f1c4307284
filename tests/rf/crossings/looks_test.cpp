// What paper shows of an attribute, web pages, XSL-FO and the editor show, too. Whoever adds one finds here where it
// has no place yet.
#include "rf/control/edit/editor_plan.h"
#include "rf/engine/definition/attributes/attributes.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/objects/columns/column.h"
#include "tests/rf/files/saved_report.h"
#include "tests/rf/layout/painted_report.h"
#include "tests/support/picture_difference.h"

#include <gmock/gmock.h>

#include <map>
#include <regex>
#include <sstream>

namespace {

// Holds the whole detail band: it is 60 high, and the last object ends at 200 + 55 = 255.
constexpr CVSize kPaper = {260, 60};
// One object of each kind, side by side without overlapping, so a change to one stays visible.
// Each is named after its kind, and the lists below use those names.
const std::string kObjects = R"(detail(height=60)
    text(band=detail name=text text="Label" x="5" y="5" width="60" height="20")
    column(band=detail name=column id=1 tabsequence=10 x="70" y="5" width="60" height="20")
    compute(band=detail name=compute expression="name + '!'" x="135" y="5" width="60" height="20")
    button(band=detail name=button text="Press" x="200" y="5" width="55" height="20"))";

const std::string kNotOnWebPages =
    "text.font.width text.background.brushmode column.background.brushmode column.font.width column.font.escapement "
    "compute.font.width compute.background.brushmode button.font.width button.transparency "
    "button.background.transparency button.background.brushmode ";
// The test goes through the keys of this map, so a format added to its pages is not checked until
// it has an entry here. Every word ends with a space, which without() needs for the last one.
const std::map<std::string, std::string> kWithoutPlace = {
    // It lies where the item is, and shows what is stored.
    {"editor", "column.slideleft column.x column.y column.height column.width column.border column.format "
               "column.bitmapname column.background.brushmode column.transparency "},
    {"html", kNotOnWebPages},
    {"xhtml", kNotOnWebPages},
    {"xslfo", "text.font.pitch text.font.width text.font.escapement text.background.brushmode "
              "column.background.brushmode column.font.pitch column.font.width column.font.escapement "
              "compute.font.pitch compute.font.width compute.font.escapement compute.background.brushmode "
              "button.font.pitch button.font.width button.transparency button.background.transparency "
              "button.background.brushmode "}};

// Publishes style sheets to a folder of its own, where page() collects them, so two reports never
// mix theirs.
struct Report : PaintedReport {
    Report() : PaintedReport(kObjects, {{"Ada"}}) {
        const std::u16string settings = u"rowframe.htmlrf=no rowframe.htmlgen.htmlversion='4.0' "
                                        u"rowframe.cssgen.resourcebase='/' rowframe.cssgen.publishpath='";
        EXPECT_FALSE(rfInstanceModify(*instance, settings + folder / "" + u"'"));
    }

    CVPicture onPaper() { return paint(kPaper.width, kPaper.height); }
    // With its style sheet, and without the number that names both.
    std::string page(const std::string& format) {
        // Describing the page is what writes the sheets, so it comes before the folder is read.
        std::string text = ShrToUtf8(rfInstanceDescribe(*instance, u"rowframe.data." + ShrFromUtf8(format)));
        for (const auto& sheet : std::filesystem::directory_iterator(folder.path)) {
            text += folder.read(sheet.path().filename().string());
            // Otherwise the sheet of one format would be added to the page of the next.
            std::filesystem::remove(sheet);
        }
        // Turns webRF12 into webRF and webRF_rows12 into webRF_rows, so pages of two reports that
        // look the same are equal.
        return std::regex_replace(text, std::regex("(webRF(_rows)?)[0-9]+"), "$1");
    }
    // Without a plan the default look stands in, which then compares like any other.
    CVEditorLook editor() {
        const auto plan =
            rfEditorPlan(*instance, static_cast<const RFColumnGob&>(*report().FindObjectByName(u"column")));
        return plan ? plan->look : CVEditorLook();
    }

    const Folder folder;
};

// Those of the object itself, whatever edit style a column has.
std::vector<std::u16string> lookAttributes(const RFGob& object) {
    std::vector<std::u16string> names;
    object.attributes().forEachAttribute([&](std::u16string_view name, const RFAttribute& attribute) {
        // The part before the first dot, or the whole name if it has none: "font.width" gives
        // "font" and is kept, "x" gives itself and is kept, while "edit.limit" would give "edit"
        // and is dropped.
        const std::u16string_view group = name.substr(0, std::min(name.find(u'.'), name.size()));
        const bool isOfLook = group == name || group == u"font" || group == u"background";
        if (isOfLook && attribute.written && attribute.modifiable && attribute.describable)
            names.emplace_back(name);
    });
    return names;
}

// The words of a list that are not in the other one.
std::string without(const std::string& others, const std::string& list) {
    // Spaces around the word make it match as a whole. With "a.x " as the others and "a.x a.y " as
    // the list, "a.y " is left.
    std::string rest;
    std::istringstream words(list);
    for (std::string word; words >> word;)
        if ((' ' + others).find(' ' + word + ' ') == others.npos)
            rest += word + ' ';
    return rest;
}

TEST(Looks, OfPaperHaveAPlaceElsewhereButThese) {
    Report usual;
    const CVPicture paper = usual.onPaper();
    std::map<std::string, std::string> pages;
    for (const std::string format : {"html", "xhtml", "xslfo"}) {
        pages[format] = usual.page(format);
        // A second report must give the same page. If pages differed by themselves, each attribute
        // would seem to have a place.
        EXPECT_EQ(pages[format], Report().page(format));
    }
    const CVEditorLook editor = usual.editor();

    std::map<std::string, std::string> missing;
    // A page that stays as it was does not show the change. The editor is asked about the column
    // alone, the one object it is made for.
    const auto compare = [&](Report& changed, const std::string& attribute) {
        for (const auto& [format, text] : pages)
            if (changed.page(format) == text)
                missing[format] += attribute + " ";
        if (attribute.starts_with("column.") && changed.editor() == editor)
            missing["editor"] += attribute + " ";
    };
    usual.report().forEachObject([&](RFGob& object) {
        for (const std::u16string& name : lookAttributes(object)) {
            const std::u16string attribute = object.name + u"." + name;
            // Fresh for each attribute, so that earlier changes do not count for this one.
            Report changed;
            // Tries values until one is accepted and changes the paper. A refused value makes
            // rfInstanceModify return something true, and the painting is then skipped. If no
            // value changes the paper, the attribute is not compared at all.
            for (const char16_t* value : {u"yes", u"'1'", u"'2'", u"'255'", u"'900'", u"'-20'", u"'Courier'"}) {
                if (rfInstanceModify(*changed.instance, attribute + u"=" + value) ||
                    cvPictureDifference(paper, changed.onPaper(), 0) == 0)
                    continue;
                compare(changed, ShrToUtf8(attribute));
                // One visible value is enough, and stopping here keeps an attribute from being
                // listed twice.
                break;
            }
        }
    });
    for (const auto& [place, known] : kWithoutPlace) {
        // The two checks keep the list exact: a new gap fails the first, and an entry that has
        // since found its place fails the second until it is removed.
        EXPECT_EQ(without(known, missing[place]), "") << "is seen on paper, but has no place here: " << place;
        EXPECT_EQ(without(missing[place], known), "") << "has one now: " << place;
    }
}

} // namespace
