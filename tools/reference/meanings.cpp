/*
 * Holds the lines of the reference and looks them up by name for attributes, statements and
 * functions. Successful lookups go through find, which notes the line in usedLines; a word without
 * a line ends in findOrMiss, which notes it in missingLines. rfAreMeaningsComplete compares both
 * notes with the tables, so its verdict is right only after all chapters have made their lookups.
 */
#include "tools/reference/meanings.h"

#include "rf/engine/objects/columns/column_attributes.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <iostream>
#include <set>
#include <span>
#include <vector>

namespace {

// The vectors must not change after they are filled, since usedLines keeps the addresses of their
// elements.
const std::vector<RFMeaning> kAttributes = {
#include "resources/meanings/bands.inc"
#include "resources/meanings/columns.inc"
#include "resources/meanings/crosstab.inc"
#include "resources/meanings/graph.inc"
#include "resources/meanings/hosted.inc"
#include "resources/meanings/objects.inc"
#include "resources/meanings/print.inc"
#include "resources/meanings/report.inc"
#include "resources/meanings/services.inc"
#include "resources/meanings/table.inc"
#include "resources/meanings/web.inc"
};
const std::vector<RFMeaning> kStatements = {
#include "resources/meanings/statements.inc"
};
const std::vector<RFMeaning> kFunctions = {
#include "resources/meanings/functions.inc"
};

std::set<const RFMeaning*> usedLines;
std::set<std::u16string> missingLines;

const RFMeaning* find(std::span<const RFMeaning> lines, std::u16string_view name) {
    // The first line of a name wins. A second one with the same name in the same table is never
    // marked as used, so the final check reports it.
    const auto found = std::ranges::find(lines, name, &RFMeaning::name);
    if (found == lines.end())
        return nullptr;
    usedLines.insert(&*found);
    return &*found;
}

const RFMeaning& findOrMiss(std::span<const RFMeaning> lines, std::u16string_view name, std::u16string_view kind) {
    // Static, so the reference that is returned stays valid after the call.
    static constexpr RFMeaning kNone = {};
    if (const RFMeaning* line = find(lines, name))
        return *line;
    missingLines.insert(std::u16string(kind) + std::u16string(name));
    return kNone;
}

} // namespace

const RFMeaning& rfMeaningOf(std::u16string_view statement, std::u16string_view attribute) {
    const std::u16string path = std::u16string(statement) + u"." + std::u16string(attribute);
    if (const RFMeaning* line = find(kAttributes, path))
        return *line;
    if (const RFMeaning* line = find(kAttributes, attribute))
        return *line;
    // Tries ever shorter endings, beginning at the dot behind the statement. For "column" and
    // "font.height" these are ".font.height" and then ".height"; dots inside the statement's own
    // path are not tried.
    for (size_t dot = statement.size(); dot != path.npos; dot = path.find(u'.', dot + 1))
        if (const RFMeaning* line = find(kAttributes, std::u16string_view(path).substr(dot)))
            return *line;
    // An empty span can hold no match, so this call just records the full path as missing.
    return findOrMiss({}, path, u"attribute ");
}

const RFMeaning* rfFamilyOf(const RFMeaning& member) {
    for (const RFMeaning& line : kAttributes)
        if (line.name.ends_with(u'.') && member.name.starts_with(line.name))
            return find(kAttributes, line.name);
    return nullptr;
}

const RFMeaning& rfMeaningOfStatement(std::u16string_view keyword) {
    return findOrMiss(kStatements, keyword, u"statement ");
}

const RFMeaning& rfMeaningOfFunction(std::u16string_view name) {
    return findOrMiss(kFunctions, name, u"function ");
}

// One line tells them all.
static void checkEditStyles() {
    const std::string_view line = rfMeaningOf(u"column", u"edit.style").line;
    uint32_t number = 1;
    // Doubles the number until no edit style has it, so the styles must occupy successive bits. A
    // style whose name does not occur in the line is reported as missing.
    for (std::optional edit = RFColumnEdit::ofNumber(number); edit; edit = RFColumnEdit::ofNumber(number *= 2))
        if (const std::u16string name(rfEditStyleName(edit->style())); line.find(ShrToUtf8(name)) == line.npos)
            missingLines.insert(u"edit.style " + name);
}

bool rfAreMeaningsComplete() {
    // Has to come before the notes are read: it adds to missingLines and also marks the line of
    // edit.style as used.
    checkEditStyles();
    for (const std::u16string& word : missingLines)
        std::cerr << "resources/meanings/ has no line for the " << ShrToUtf8(word) << "\n";
    bool isEachUsed = true;
    for (const std::span<const RFMeaning> lines :
         {std::span(kAttributes), std::span(kStatements), std::span(kFunctions)})
        for (const RFMeaning& line : lines)
            if (!usedLines.contains(&line)) {
                std::cerr << "resources/meanings/ has a line for " << ShrToUtf8(line.name) << ", which there is not\n";
                // The loop goes on after the first unused line, so one run names them all.
                isEachUsed = false;
            }
    return missingLines.empty() && isEachUsed;
}
