/*
 * Judges each column of a select by its type, format, key flag and heading, to tell whether a
 * total, an average or a yes or no suits it. The heading is taken from the text object above the
 * column, brought into one spelling and held against an ordered table of words; that verdict and
 * the type together fill a SelectedColumn. formatFor then turns such a record into a format, where
 * an empty answer leaves the column as it is. The report is only asked here, not changed.
 */
#include "app/finishing/columns.h"

#include "app/text.h"

#include <algorithm>
#include <array>

namespace {

enum class Meaning { amount, measure, label, answer };

// Totals of some numbers say nothing: of labels, which name or place things or moments, and of measures, which are a
// relation already. Headings are compared in small letters, with a blank around each word and a full stop behind the
// last. The first rule that fits counts.
struct Rule {
    // The blanks and the full stop are anchors: " id ." fits only as the last word, so it finds
    // "Customer_ID" but not "ID count", while "nummer ." without a blank in front also fits the
    // end of "Kundennummer".
    std::string_view words;
    Meaning meaning;
};
// Order matters where patterns overlap: "umsatz ." has to stand before "satz .", or it would count
// as a measure, and " total " before " price ", so that "Total price" is added up. A new rule goes
// in front of those that it is an exception to.
constexpr Rule kRules[] = {
    {" is ", Meaning::answer},        {" has ", Meaning::answer},         {" number of ", Meaning::amount},
    {" avg", Meaning::measure},       {" average ", Meaning::measure},    {" mean ", Meaning::measure},
    {" median ", Meaning::measure},   {" min ", Meaning::measure},        {" minimum ", Meaning::measure},
    {" max ", Meaning::measure},      {" maximum ", Meaning::measure},    {"rate ", Meaning::measure},
    {" ratio ", Meaning::measure},    {" percent", Meaning::measure},     {" pct ", Meaning::measure},
    {" per ", Meaning::measure},      {"prozent ", Meaning::measure},     {"umsatz .", Meaning::amount},
    {"satz .", Meaning::measure},     {"quote .", Meaning::measure},      {" total ", Meaning::amount},
    {" sum", Meaning::amount},        {" count ", Meaning::amount},       {" price ", Meaning::measure},
    {"preis ", Meaning::measure},     {" density ", Meaning::measure},    {" latitude ", Meaning::label},
    {" longitude ", Meaning::label},  {" temperature", Meaning::measure}, {" humidity ", Meaning::measure},
    {" pressure ", Meaning::measure}, {" id .", Meaning::label},          {" key .", Meaning::label},
    {" code .", Meaning::label},      {" no .", Meaning::label},          {" nr .", Meaning::label},
    {"number .", Meaning::label},     {"nummer .", Meaning::label},       {" zip .", Meaning::label},
    {" plz .", Meaning::label},       {" phone .", Meaning::label},       {" customer .", Meaning::label},
    {" product .", Meaning::label},   {" employee .", Meaning::label},    {" user .", Meaning::label},
    {" version .", Meaning::label},   {" position .", Meaning::label},    {" rank .", Meaning::label},
    {" level .", Meaning::label},     {" score .", Meaning::measure},     {" rating .", Meaning::measure},
    {" grade .", Meaning::measure},   {" priority .", Meaning::label},    {" center .", Meaning::label},
    {" centre .", Meaning::label},    {" age .", Meaning::measure},       {"year .", Meaning::label},
    {"jahr .", Meaning::label},       {" quarter .", Meaning::label},     {"quartal .", Meaning::label},
    {" month .", Meaning::label},     {"monat .", Meaning::label},        {" week .", Meaning::label},
    {"woche .", Meaning::label},      {" day .", Meaning::label},         {" hour .", Meaning::label},
    {"番号 .", Meaning::label},       {" published .", Meaning::label},   {" released .", Meaning::label},
    {" founded .", Meaning::label},   {" built .", Meaning::label},       {" born .", Meaning::label},
    {" since .", Meaning::label},     {" author .", Meaning::label},      {"年 .", Meaning::label},
    {"価格 .", Meaning::measure},     {"単価 .", Meaning::measure},       {" شناسه .", Meaning::label},
    {" سال .", Meaning::label},       {" قیمت .", Meaning::measure},
};

Meaning meaningOf(const std::string& heading) {
    std::string words = " ";
    // Only A to Z change, byte by byte, so letters of other scripts reach the table as they were.
    for (const char c : heading)
        words += c == '\n' || c == '\r' || c == '_' ? ' ' : c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
    words += " .";
    const auto* const rule =
        std::ranges::find_if(kRules, [&](const Rule& each) { return words.find(each.words) != words.npos; });
    // A heading that no rule knows, such as "Sales", counts as an amount.
    return rule == std::end(kRules) ? Meaning::amount : rule->meaning;
}

// Headings of columns that share a name have none; they stand over their columns.
std::string headingObjectOf(const Report& report, const std::string& column) {
    // The object named after the column comes first; failing that, the first text with the same x,
    // compared as the report spells it. An empty name says that there is no heading.
    if (report.answerTo(column + "_t.type") == "text")
        return column + "_t";
    const std::string x = report.answerTo(column + ".x");
    for (const std::string& object : split(report.describe("rowframe.objects"), '\t'))
        if (report.answerTo(object + ".type") == "text" && report.answerTo(object + ".x") == x)
            return object;
    return "";
}

// An answer with several lines comes in quotes.
std::string headingOf(const Report& report, const std::string& object) {
    const std::string text = object.empty() ? "" : report.answerTo(object + ".text");
    // A heading of one line that begins with a quote keeps it. Both conditions together need two
    // characters, so the length cannot fall below zero.
    return text.starts_with('"') && text.find('\n') != text.npos ? text.substr(1, text.size() - 2) : text;
}

} // namespace

// The scale belongs to the name: decimal(2) is not whole, and neither are number and real.
bool isWhole(const std::string& type) {
    return type == "decimal(0)" || type == "long" || type == "ulong" || type == "int";
}

SelectedColumn selectedColumn(const Report& report, const std::string& name) {
    const auto answer = [&](const char* attribute) { return report.answerTo(name + attribute); };
    const std::string type = answer(".coltype"), band = answer(".band");
    SelectedColumn column{.name = name, .headingObject = headingObjectOf(report, name)};
    const std::string heading = headingOf(report, column.headingObject);
    column.heading = toUtf16(heading);
    column.isText = type.starts_with("char");
    column.isMoment = type.starts_with("date") || type.starts_with("time");
    column.isWhole = isWhole(type);
    column.isNumber = column.isWhole || type.starts_with("decimal") || type == "number" || type == "real";
    // Without a heading the name is judged: order_no becomes " order no ." and so a label.
    const Meaning meaning = meaningOf(heading.empty() ? name : heading);
    // A key is neither totalled nor averaged, whatever its heading says.
    const bool isKey = answer(".key") == "yes" || answer(".format") == kKeyFormat;
    column.isMeasure = column.isNumber && meaning == Meaning::measure && !isKey;
    column.isAnswer = column.isWhole && (meaning == Meaning::answer || answer(".format") == kAnswerFormat);
    // Has to come before adds: a whole column "Active" with the answer format fits no rule, so it
    // means an amount and would be added up if it still counted as a number.
    column.isNumber &= !column.isAnswer;
    column.adds = column.isNumber && meaning == Meaning::amount && !isKey;
    const size_t dot = band.rfind('.'); // header.1, or tree.level.1
    // "detail" has no dot and gives 0, "tree.level.2" gives 2. Digits have to follow the last dot,
    // or stoi throws.
    column.groupLevel = dot == band.npos ? 0 : std::stoi(band.substr(dot + 1));
    return column;
}

std::vector<SelectedColumn> selectedColumns(const Report& report) {
    std::vector<SelectedColumn> columns;
    for (const std::string& name : split(report.describe("rowframe.table.columns"), '\t'))
        if (report.answerTo(name + ".band") != "!")
            columns.push_back(selectedColumn(report, name));
    return columns;
}

std::string formatFor(const Report& report, const SelectedColumn& column) {
    const std::string type = report.answerTo(column.name + ".coltype"),
                      format = report.answerTo(column.name + ".format");
    const bool isPlain = format == "[general]" || format == "?";
    if (type.starts_with("datetime") && format == "[shortdate] [time]")
        return "[general]"; // which leaves midnight out
    // Any other format that an answer has is kept, since adds is false for it and the last line
    // then gives nothing.
    if (column.isAnswer && (isPlain || format == kAnswerFormat))
        return kAnswerFormat;
    // 1234567 is shown as 1,234,567, while a year stays 2024, because it is a label.
    return column.isWhole && column.adds && isPlain ? "#,##0" : "";
}
