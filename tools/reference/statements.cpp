/*
 * Prints the reference of the statements as Markdown on standard output. chapters() collects the
 * statements with a row for each attribute it accepts, and both printing functions start from it.
 * rfPrintContents writes the links; rfPrintStatements writes the sections, whose rows go through
 * Families::shortened, then leaveToEarlierOnes, then print, which merges equal rows into tables.
 * That order matters: the second step knows the links made by the first by their null line
 * pointer.
 */
#include "tools/reference/chapters.h"

#include "rf/api/assembly.h"
#include "rf/engine/report/extensions.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"
#include "tools/reference/forms.h"
#include "tools/reference/meanings.h"

#include <algorithm>
#include <cctype>
#include <iostream>
#include <map>
#include <tuple>
#include <utility>
#include <vector>

namespace {

constexpr std::string_view kEverywhere = "statement, Describe, Modify";

struct Row {
    std::string form, fallback, meaning;
    std::string places = std::string(kEverywhere); // where the attribute may stand
    const RFMeaning* line = nullptr;
    // Leaves out line, so attributes with different entries in the meanings still count as the
    // same when they print alike.
    bool operator==(const Row& other) const {
        return std::tie(form, fallback, meaning, places) ==
               std::tie(other.form, other.fallback, other.meaning, other.places);
    }
};
using Rows = std::map<std::u16string, Row>; // by the attribute's name

struct Chapter {
    RFSubject subject;
    Rows rows;
};

// The order here and the separator of rfAddToList must reproduce kEverywhere exactly: print()
// drops the places only when the strings are equal, and addRows expects "statement" at the front.
std::string placesOf(const RFAttribute& attribute) {
    std::string places;
    if (attribute.inStatement && attribute.codec->parse)
        rfAddToList(places, "statement");
    if (attribute.describable && attribute.codec->describe)
        rfAddToList(places, "Describe");
    if (attribute.modifiable && attribute.codec->parse)
        rfAddToList(places, "Modify");
    return places;
}

void addRows(Chapter& chapter, const RFAttributeTable& table) {
    const RFSubject& subject = chapter.subject;
    const RFDefaults defaults(subject, table);
    table.forEachAttribute([&](std::u16string_view name, const RFAttribute& attribute) {
        // An attribute without any place gets no row. Within an opening such as column=( only
        // those count that the statement itself takes, and their places become kEverywhere, which
        // prints no remark.
        const std::string places = placesOf(attribute);
        if (places.empty() || (!subject.opening.empty() && !places.starts_with("statement")))
            return;
        const RFMeaning& line = rfMeaningOf(subject.path, name);
        Row row{.form = rfFormOf(subject, name, attribute),
                .meaning = std::string(line.line),
                .places = subject.opening.empty() ? places : std::string(kEverywhere),
                .line = &line};
        // What is open to Describe alone cannot be set, so no default is looked up for it; the
        // meanings may still supply one below.
        if (rfIsRequired(subject, name, attribute))
            row.fallback = "**required**";
        else if (places != "Describe")
            row.fallback = defaults.of(name, attribute);
        if (row.fallback.empty() && !line.fallback.empty())
            row.fallback = "`" + std::string(line.fallback) + "`";
        // A new name gets an empty row here, and its null line tells it from one that an earlier
        // table filled. Otherwise the form of the statement is kept, and "statement" followed by
        // "Describe" becomes "statement, Describe".
        Row& known = chapter.rows[std::u16string(name)];
        if (known.line && known.places.starts_with("statement")) { // another table serves requests for it
            row.form = known.form;
            row.places = (places.starts_with("statement") ? "" : "statement, ") + places;
        }
        known = row;
    });
}

std::vector<Chapter> chapters() {
    std::u16string error;
    const auto instance = rfCompile(u"release 25; table()", error);
    std::vector<Chapter> chapters;
    for (const RFStatement* statement : rfStatements(*instance)) {
        const std::u16string keyword(statement->keyword);
        chapters.push_back({{keyword, statement}});
        if (keyword == u"table")
            chapters.push_back({{u"table.column", statement, u"column=("}});
    }
    // The key is the address of the meaning, so chapters follow the order of the meanings in
    // memory, not their names. rfPrintContents depends on this order for its headings.
    std::ranges::sort(chapters, {}, [](const Chapter& chapter) { return &rfMeaningOfStatement(chapter.subject.path); });
    for (Chapter& chapter : chapters) {
        if (const RFAttributeTable* table = rfTableOf(chapter.subject))
            addRows(chapter, *table);
        if (chapter.subject.path == u"rowframe")
            addRows(chapter, rfExtensions().reportAnswers);
    }
    return chapters;
}

// Families: settings that many statements have, and some several times, such as those of a font. They are told once.
class Families {
public:
    explicit Families(const std::vector<Chapter>& chapters) {
        std::map<std::u16string_view, std::vector<Row>> found;
        for (const Chapter& chapter : chapters)
            for (const auto& [name, row] : chapter.rows)
                if (rfFamilyOf(*row.line))
                    found[row.line->name].push_back(row);
        // The row with the most equals stands for the setting. On a tie max_element keeps the
        // first, which comes from the earliest chapter.
        for (const auto& [name, rows] : found) // the most usual form and default
            m_members[name] =
                *std::ranges::max_element(rows, {}, [&](const Row& row) { return std::ranges::count(rows, row); });
    }

    // Puts one row that leads to the family in the place of those that say no more than it does.
    Rows shortened(const Rows& rows) const {
        Rows left;
        for (const auto& [name, row] : rows) {
            const RFMeaning* const family = rfFamilyOf(*row.line);
            // Only the default decides: a setting with an unusual one keeps its own row, so the
            // difference is not lost behind the link. at() throws for names that the constructor
            // did not see, so the rows must come from the same chapters.
            if (!family || m_members.at(row.line->name).fallback != row.fallback) {
                left.emplace(name, row);
                continue;
            }
            // The first character of a line's name stands for the prefix. With "header.font.face"
            // (16 characters) and a line name of that character and "font.face" (10), 16 + 1 - 10
            // = 7 leaves "header.".
            const std::u16string prefix = name.substr(0, name.size() + 1 - row.line->name.size());
            const std::string title = titleOf(*family);
            // Several settings land on this one key and become one row. Its line stays null, which
            // marks it as a link.
            left[prefix + std::u16string(family->name.substr(1)) + u"…"].meaning =
                "see [" + title + "](#" + title + ")";
        }
        return left;
    }

    const std::map<std::u16string_view, Row>& members() const { return m_members; }
    static std::string titleOf(const RFMeaning& family) {
        return ShrToUtf8(family.name.substr(1, family.name.size() - 2));
    }

private:
    std::map<std::u16string_view, Row> m_members; // by the name of the line
};

// Attributes that say the same: "header.color" and "trailer.color".
struct Line {
    std::vector<std::u16string> names;
    Row row;

    // The part that all names begin with, such as "print.", or else the parts that one thing has in common, such as
    // "header." and "trailer."
    std::vector<std::u16string> prefixes() const {
        // Without a dot, npos + 1 wraps to 0: first is empty, every name begins with it, and there
        // are no prefixes.
        const std::u16string first = names.front().substr(0, names.front().find(u'.') + 1);
        if (std::ranges::all_of(names, [&](const std::u16string& name) { return name.starts_with(first); }))
            return first.empty() ? std::vector<std::u16string>() : std::vector{first};
        // Measures the ending that all names share. "header.color" and "trailer.color" share the 8
        // characters "er.color", so the search for a dot starts at 12 - 8 = 4 and finds it at 6.
        // The 5 characters after it are cut off, which leaves "header." and "trailer.".
        size_t common = names.front().size();
        for (const std::u16string& name : names) {
            const auto [own, other] =
                std::mismatch(name.rbegin(), name.rend(), names.front().rbegin(), names.front().rend());
            common = std::min(common, size_t(own - name.rbegin()));
        }
        const size_t end = names.front().find(u'.', names.front().size() - common);
        std::vector<std::u16string> prefixes;
        if (end != std::u16string::npos)
            for (const std::u16string& name : names)
                prefixes.push_back(name.substr(0, name.size() - (names.front().size() - end - 1)));
        return prefixes;
    }
};

std::string listOf(const std::vector<std::u16string>& names, std::u16string_view ending = {}) {
    std::string list;
    for (const std::u16string& name : names)
        rfAddToList(list, rfCode(name + std::u16string(ending)));
    return list;
}

void printHead() {
    std::cout << "\n| attribute | value | default | meaning |\n|---|---|---|---|\n";
}

void print(const std::string& names, const Row& row) {
    std::cout << "| " << names << " | " << row.form << " | " << row.fallback << " | " << row.meaning
              << (row.places == kEverywhere ? "" : " *(" + row.places + ")*") << " |\n";
}

void print(const Rows& rows) {
    std::vector<Line> lines;
    for (const auto& [name, row] : rows) {
        const auto same = std::ranges::find(lines, row, &Line::row);
        if (same == lines.end())
            lines.push_back({{name}, row});
        else
            same->names.push_back(name);
    }
    // Parts such as printing, or the axes of a graph, have a table of their own.
    const auto isSmall = [](const std::vector<Line>& part) { return part.size() < 5; };
    std::map<std::vector<std::u16string>, std::vector<Line>> parts;
    for (const Line& line : lines)
        parts[line.prefixes()].push_back(line);
    // Has to run before lines are erased: a line whose part is dropped here, for having no prefix
    // or fewer than five lines, must stay in the main table.
    std::erase_if(parts, [&](const auto& part) { return part.first.empty() || isSmall(part.second); });
    std::erase_if(lines, [&](const Line& line) { return parts.contains(line.prefixes()); });

    printHead();
    for (const Line& line : lines)
        print(listOf(line.names), line.row);
    for (const auto& [prefixes, ofPart] : parts) {
        std::cout << "\n" << listOf(prefixes, u"…") << ":\n";
        printHead();
        // With several prefixes, the rest of the first name serves for all: "color" for
        // "header.color" and "trailer.color".
        for (const Line& line : ofPart) // searches find a whole name where there is one
            print(prefixes.size() == 1 ? listOf(line.names)
                                       : rfCode(line.names.front().substr(prefixes.front().size())),
                  line.row);
    }
}

struct Told {
    std::string title;
    bool isObject;
    Rows rows;
};

// Takes out what an earlier statement of the kind has in the same way, and says so.
void leaveToEarlierOnes(Rows& rows, bool isObject, const std::vector<Told>& told) {
    // told holds what those sections kept after their own pass, so a row is credited to the
    // section that prints it, not to one that only refers there.
    for (const Told& earlier : told) {
        std::vector<std::u16string> shared;
        std::erase_if(rows, [&](const auto& row) {
            const auto same = earlier.rows.find(row.first);
            const bool isFamily = !row.second.line;
            const bool isShared =
                !isFamily && earlier.isObject == isObject && same != earlier.rows.end() && same->second == row.second;
            if (isShared)
                shared.push_back(row.first);
            return isShared;
        });
        if (!shared.empty())
            std::cout << "\nAs for " << earlier.title << ": " << listOf(shared) << ".\n";
    }
}

std::string titleOf(const RFSubject& subject) {
    return subject.opening.empty() ? "`" + ShrToUtf8(subject.path) + "(…)`" : "`table(column=(…))`";
}

} // namespace

void rfPrintContents() {
    std::vector<std::string_view> parts = {"The report and its bands", "Objects", "Files and web pages"};
    // Starts as true so that a first chapter that is no object opens a part at once. Each change
    // of kind uses up a heading, so the sorted chapters may change at most three times; front()
    // needs one left.
    bool isInObjects = true;
    for (const auto& [subject, rows] : chapters()) {
        std::string place = titleOf(subject);
        // Keeps letters and digits as the anchor of the heading, so the title of table.column
        // gives "tablecolumn". The parameter is unsigned because isalnum is undefined for negative
        // values, which the bytes of "…" can be as plain char.
        std::erase_if(place, [](unsigned char c) { return !std::isalnum(c); });
        const bool isObject = subject.statement->parseObject;
        if (isObject != std::exchange(isInObjects, isObject)) {
            std::cout << "\n\n**" << parts.front() << ":** ";
            parts.erase(parts.begin());
        } else {
            std::cout << " · ";
        }
        std::cout << "[" << ShrToUtf8(subject.path) << "](#" << place << ")";
    }
    std::cout << "\n\n**For all of them:** [font, gradient, tooltip](#shared-settings) · [expressions](#expressions) ·"
                 " [functions](#functions)\n";
}

void rfPrintStatements() {
    const std::vector<Chapter> all = chapters();
    const Families families(all);
    std::vector<Told> told;
    for (const auto& [subject, allRows] : all) {
        const std::string title = titleOf(subject);
        std::cout << "\n### " << title << "\n\n" << rfMeaningOfStatement(subject.path).line << "\n";
        const bool isObject = subject.statement->parseObject;
        Rows rows = families.shortened(allRows);
        leaveToEarlierOnes(rows, isObject, told);
        if (!rows.empty())
            print(rows);
        told.push_back({title, isObject, rows});
    }

    std::cout << "\n### Shared settings\n";
    const RFMeaning* last = nullptr;
    for (const auto& [name, row] : families.members()) {
        const RFMeaning* const family = rfFamilyOf(*row.line);
        // Members come sorted by name, and a heading is printed whenever the family changes, so
        // those of one family have to be neighbours.
        if (family != last) {
            std::cout << "\n#### " << Families::titleOf(*family) << "\n\n" << family->line << "\n";
            printHead();
        }
        last = family;
        print(rfCode(name.substr(1)), row);
    }
}
