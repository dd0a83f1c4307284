// What people write means the same by keys, from a host, out of the clipboard, in a file and in a search. The texts and
// their values stand in tests/offices/typed_texts.txt; tests/web/offices.py types them into pages.
#include "platform/desktop/clipboard.h"
#include "platform/files.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/query/criterion.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/current/typed_text.h"
#include "tests/rf/editing/form.h"
#include "tests/rf/files/saved_report.h"

#include <sstream>

namespace {

// `before` is the value that an item starts with. Item::value takes an unchanged item for a
// refusal, so no text in the list may mean this very value. `object` holds further settings of the
// column.
struct Kind {
    const char *type, *before, *object = "";
};
const std::map<std::string, Kind> kKinds = {
    {"share", {"decimal(4)", "7", "format=\"0.##%\""}},
    {"pieces", {"long", "7"}},
    {"price", {"decimal(2)", "7"}},
    {"weight", {"number", "7"}},
    {"day", {"date", "1999-01-02"}},
    {"clock", {"time", "01:02:03"}},
    {"moment", {"datetime", "1999-01-02 03:04:05"}},
};
// The ways return this for a refused text, so the list has to give the same sign where it expects
// a refusal.
constexpr const char* kRefused = "-";

// Members are filled by position, in allLines and in the tests below, so their order matters.
struct Line {
    std::string region, kind, value, inFile;
    std::u16string text;
};

std::vector<Line> allLines() {
    // ROWFRAME_SOURCES has to name the folder of the sources. A file that cannot be read gives no
    // lines, which the count in the first test catches.
    const std::string file = std::string(std::getenv("ROWFRAME_SOURCES")) + "/tests/offices/typed_texts.txt";
    std::istringstream texts(cvReadFile(ShrFromUtf8(file)).value_or(""));
    const std::string thisYear = std::to_string(RFDateTime::now().year());
    std::vector<Line> lines;
    std::string region;
    for (std::string line; std::getline(texts, line);) {
        // The first space ends the kind and the last ` = ` starts the value, so the text between
        // them may contain both. From `price 1,50 = 1.5, file -` come the text 1,50, the value 1.5
        // and a refusal in files.
        const size_t gap = line.find(' '), sign = line.rfind(" = ");
        if (line.empty() || line[0] == '#')
            continue;
        // A line without a value names the region of the lines that follow.
        if (sign == line.npos) {
            region = line;
            continue;
        }
        std::string value = line.substr(sign + 3);
        // A leading @ stands for the current year, so that texts without a year do not go out of
        // date.
        if (value[0] == '@')
            value.replace(0, 1, thisYear);
        constexpr std::string_view kInFile = ", file ";
        // A text may mean something else in a file. Where the line does not say so, the same value
        // holds.
        const size_t comma = value.find(kInFile);
        const std::string inFile = comma == value.npos ? value : value.substr(comma + kInFile.size());
        lines.push_back({region, line.substr(0, gap), value.substr(0, comma), inFile,
                         ShrFromUtf8(line.substr(gap + 1, sign - gap - 1))});
    }
    return lines;
}

FormColumn columnOf(const Line& line) {
    // `at` throws for an unknown kind, where `[]` would not compile on a constant map.
    const Kind& kind = kKinds.at(line.kind);
    return {"v", kind.type, kind.object};
}

// A form with one item, which keeps its value when a text is refused.
struct Item : Form {
    explicit Item(const Line& line)
        : Form(formOf({columnOf(line)}, std::string("data(") + kKinds.at(line.kind).before + ",)", "processing=1"), 0,
               RF_EX_FORM_HABITS) {
        instance->formats.setRegion(ShrRegion::named(ShrFromUtf8(line.region)));
    }
    std::string value(const Line& line) const {
        // Rows count from 0 here and columns from 1, while Form::item counts both from 1.
        const std::string now = ShrToUtf8(instance->columns->primary.item(0, 1).asText());
        return now == kKinds.at(line.kind).before ? kRefused : now;
    }
};

std::string byKeys(const Line& line) {
    Item item(line);
    item.type(line.text + u"\t");
    return item.value(line);
}

std::string byHost(const Line& line) {
    Item item(line);
    rfSetCurrentText(item.window, line.text.c_str());
    // No key leaves the item here, so the text has to be accepted explicitly.
    rfAcceptText(*item.instance->report);
    return item.value(line);
}

std::string byClipboard(const Line& line) {
    Item item(line);
    cvSetClipboardText(line.text);
    item.press("Ctrl+V, Tab");
    return item.value(line);
}

std::string byFile(const Line& line) {
    // One folder serves all the lines, and each line overwrites the same file.
    static const Folder folder;
    Item item(line);
    const std::u16string file = folder.write("t.tsv", "v\tw\n" + ShrToUtf8(line.text) + "\t1\n");
    if (rfImportByName(item.window, file.c_str(), 1) != 1)
        return kRefused;
    // The imported row comes behind the one that the form starts with, so its index is 1. A
    // refused text leaves a null there, not the old value.
    const RFValueView value = item.instance->columns->primary.item(1, 1);
    return value.isNull() ? kRefused : ShrToUtf8(value.asText());
}

// Of days and times, a search keeps the text, and reads it where it makes the select.
std::string bySearch(const Line& line) {
    Item item(line);
    const RFColumnDef& column = item.instance->columns->columns[1];
    const ShrRegion region = rfIsNumeric(column.type) ? rfRegionOfEditor(*item.instance, 0, *column.object, true)
                                                      : item.instance->formats.region();
    const auto meant = rfParseCriterion(line.text, column.type, region, rfDigitsKept(column));
    // A text that yields several values has no single meaning to compare.
    if (!meant || meant->values.size() != 1)
        return kRefused;
    // Numbers come out of the criterion in a form that needs no region. Days and times are still
    // as they were written, and need the region once more.
    const std::optional<RFValue> value =
        rfIsNumeric(column.type) ? RFValue::parse(meant->values[0], column.type)
                                 : ShrParseValue(meant->values[0], column.type, item.instance->formats.region());
    return value ? ShrToUtf8(value->view().asText()) : kRefused;
}

// Typed in one office, and opened in two others.
std::string bySavedSearch(const Line& line) {
    std::u16string definition = formOf({columnOf(line)}, "");
    // The select goes in just ahead of the first column. Were that place not found, `insert` would
    // throw.
    definition.insert(definition.find(u") column("), u" retrieve=\"select v from t\"");
    std::u16string saved;
    std::optional<std::string> first;
    // Only the first round types the text, in its own region. The others load what the round
    // before them saved, so each office reads the criteria and writes them anew.
    for (const std::string& region : {line.region, std::string("en_US"), std::string("de_DE")}) {
        const HostedReport host(definition);
        host.instance->formats.setRegion(ShrRegion::named(ShrFromUtf8(region)));
        host.instance->states.of<RFFormHabits>().turnOn(true);
        RFQueryMode& query = RFQueryMode::of(*host.instance);
        EXPECT_TRUE(query.Toggle());
        if (!first && !query.AcceptCriteriaText(line.text, 1, 0))
            return kRefused;
        query.loadCriteriaText(saved);
        saved = query.criteriaText();
        const auto meant = query.criterion(0, 1);
        const std::u16string value = meant && meant->values.size() == 1 ? meant->values[0] : u"lost";
        // Offices may write one criterion differently, so values are compared and not texts: as a
        // moment if it is one, else as a number, else as it stands.
        const std::optional<RFValue> moment = query.momentOf(value, 1),
                                     number = RFValue::parse(value, RFValueType::number);
        const std::string now = ShrToUtf8(moment ? moment->view().asText() : number ? number->view().asText() : value);
        // Both readings in one answer match no expected value, and the failure shows what changed
        // on the way.
        if (first.value_or(now) != now)
            return *first + ", then " + now;
        first = now;
    }
    const RFValueType type = Item(line).instance->columns->columns[1].type;
    const std::optional<RFValue> value = RFValue::parse(ShrFromUtf8(*first), type); // pieces may be searched by "> 2.5"
    return value ? ShrToUtf8(value->view().asText()) : kRefused;
}

constexpr std::pair<const char*, std::string (*)(const Line&)> kWays[] = {
    {"keys", byKeys},   {"a host", byHost},     {"the clipboard", byClipboard},
    {"a file", byFile}, {"a search", bySearch}, {"a saved search", bySavedSearch}};

TEST(Offices, WhatPeopleWriteMeansTheSameOnEveryWay) {
    const std::vector<Line> lines = allLines();
    // Keeps the test from passing on an empty or shortened list.
    EXPECT_GT(lines.size(), 190U);
    // Each way builds a form of its own, so no text affects the next. Only the file has a separate
    // expected value.
    for (const Line& line : lines)
        for (const auto& [way, read] : kWays)
            EXPECT_EQ(read(line), read == byFile ? line.inFile : line.value)
                << line.region << " " << line.kind << " \"" << ShrToUtf8(line.text) << "\" by " << way;
}

TEST(Offices, RulesReadTheNumberThatTheColumnTakes) {
    const Folder folder;
    for (const auto& [type, function] :
         {std::pair("long", "long"), {"long", "number"}, {"ulong", "dec"}, {"decimal(2)", "real"}})
        for (const auto& [text, value] : {std::pair("2.000", "7"), {"2000", "7"}, {"99", "99"}, {"２.０００", "7"}}) {
            // Rule and column have to read a text alike. In this region 2.000 may be 2 or 2000: a
            // rule that saw 2 would pass it, and the column could then take 2000. When the rule
            // refuses, the item keeps its 7.
            const std::string rule = std::string("validation=\"") + function + "(gettext()) <= 100\"";
            Form form(formOf({{"v", type, "", rule}}, "data(7)"), 0, RF_EX_FORM_HABITS);
            form.instance->formats.setRegion(ShrRegion::named(u"pt_PT"));
            form.type(ShrFromUtf8(text) + u"\t");
            EXPECT_EQ(form.item(1, 1), value) << type << " " << function << " " << text;
            const std::u16string file = folder.write("t.csv", std::string("v;w\n\"") + text + "\";1\n");
            rfImportByName(form.window, file.c_str(), 1);
            // The import adds row 2, where a text that breaks the rule leaves a null.
            EXPECT_EQ(form.item(2, 1), text == std::string("99") ? "99" : "null")
                << type << " " << function << " " << text;
        }
}

TEST(Offices, AFileMayNameOneCurrencyInSeveralWays) {
    const Folder folder;
    Item item({"pl_PL", "price"});
    const std::u16string file = folder.write("t.csv", "v;w\n1,50 zł;1\n2,50 PLN;1\n3,50 €;1\n");
    rfImportByName(item.window, file.c_str(), 1);
    // Row 1 is the form's own 7, so the second amount of the file stands in row 3, shown with the
    // region's comma.
    EXPECT_EQ(item.item(3, 1), "2,5");
    // The euro is not a name for this region's currency, so its amount is refused.
    EXPECT_EQ(item.item(4, 1), "null");
}

TEST(Offices, ARefusalTellsWhatATextMayMean) {
    // A text with two readings is refused and both are told: 05/04/26 may start with the day or
    // with the year. x1 has no reading, so the message gives an example to follow.
    for (const auto& [line, hint] : {std::pair(Line{"pt_PT", "weight", "", "", u"1.250"}, "It may be 1,250 or 1250."),
                                     {{"fr_CA", "day", "", "", u"12/7/26"}, "It may be 2026-07-12 or 2026-12-07."},
                                     {{"en_ZA", "day", "", "", u"05/04/26"}, "It may be 2026-04-05 or 2005-04-26."},
                                     {{"de_DE", "share", "", "", u"0,5"}, "It may be 0,5% or 50%. Write it like 12%."},
                                     {{"ar_SA", "weight", "", "", u"x1"}, "Write it like 1234.5."}}) {
        Item item(line);
        item.type(line.text + u"\t");
        ASSERT_EQ(item.messages.size(), 1U);
        EXPECT_THAT(item.messages[0], testing::HasSubstr(hint));
    }
}

} // namespace
