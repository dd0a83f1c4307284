#include "generate.h"

#include "text.h"

#include <rowframe/generate.h>
#include <rowframe/transaction.h>

#include <algorithm>
#include <cmath>
#include <sstream>
#include <stdexcept>
#include <strings.h>

namespace {

constexpr int kPoints = 9, kFewestPoints = 4, kTitlePoints = 14;
constexpr double kPaperInches[] = {210 / 25.4, 297 / 25.4};
constexpr double kUnitsAcross[] = {3072 / 7.0, 96, 1000, 2540}, kUnitsDown[] = {384, 96, 1000, 2540}; // an inch

using Transaction = std::unique_ptr<RFTransaction, decltype(&rfFreeTransaction)>;

Transaction connect(const Login& login) {
    const std::u16string vendor = toUtf16(login.vendor), database = toUtf16(login.database),
                         server = toUtf16(login.server);
    const std::u16string user = toUtf16(login.user), password = toUtf16(login.password),
                         parameters = toUtf16(login.parameters);
    const RFLogin texts{vendor.c_str(),   database.c_str(), server.c_str(), user.c_str(),
                        password.c_str(), nullptr,          nullptr,        parameters.c_str()};
    Transaction transaction(rfCreateTransaction(&texts), rfFreeTransaction);
    if (rfTransactionConnect(transaction.get()) != 0)
        throw std::runtime_error("cannot connect: " + toUtf8(rfTransactionError(transaction.get())));
    return transaction;
}

std::string generate(const Transaction& transaction, const std::string& select, const std::string& style) {
    char16_t error[256];
    char16_t* const text = rfSyntaxFromSQL(nullptr, nullptr, transaction.get(), toUtf16(select).c_str(), nullptr,
                                           toUtf16(style).c_str(), error);
    const std::string definition = text ? toUtf8(text) : "";
    rfSyntaxFree(nullptr, text);
    if (const std::string message = toUtf8(error); !message.empty() || !text)
        throw std::runtime_error(message.substr(0, message.find("\n\n")));
    return definition;
}

std::string inQuotes(const std::string& text) {
    std::string escaped;
    for (const char c : text)
        escaped.append(c == '"' || c == '~', '~').push_back(c);
    return '"' + escaped + '"';
}

std::vector<std::string> split(const std::string& text, char separator) {
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream >> std::ws, part, separator);)
        parts.push_back(part.substr(0, part.find_last_not_of(' ') + 1));
    return parts;
}

// By its number, its name in the report, or the one that it has in the database.
size_t columnNumber(const Report& plain, const std::vector<std::string>& columns, const std::string& wanted) {
    for (size_t number = 1; number <= columns.size(); ++number) {
        std::string inDatabase = plain.describe("#" + std::to_string(number) + ".dbname");
        std::erase_if(inDatabase, [](char c) { return c == '"' || c == '~'; });
        for (const std::string& name :
             {std::to_string(number), columns[number - 1], inDatabase, inDatabase.substr(inDatabase.find('.') + 1)})
            if (strcasecmp(name.c_str(), wanted.c_str()) == 0)
                return number;
    }
    std::string names;
    for (const std::string& name : columns)
        names += (names.empty() ? "" : ", ") + name;
    throw std::runtime_error("--group-by " + wanted + ": the select has no such column, only " + names);
}

std::string groupSection(const Transaction& transaction, const Options& options) {
    const Report plain({"--select", generate(transaction, options.select, "")});
    const std::vector<std::string> columns = split(plain.describe("rowframe.table.columns"), '\t');
    std::string section = " group(";
    for (const std::string& name : split(options.groupBy, ','))
        section += std::to_string(columnNumber(plain, columns, name)) + " ";
    return section + ")";
}

std::string styleOfWord(const std::string& word) {
    const std::string font = "(font.face='Arial' font.family=2 font.height=-" + std::to_string(kPoints);
    const std::string fonts = " column" + font + " font.weight=400) text" + font + " font.weight=700)";
    if (strcasecmp(word.c_str(), "label") == 0)
        return "style(type=label vertical_spread=0) rowframe(units=2 label.width=3600 label.height=2100 label.rows=5 "
               "label.columns=2)" +
               fonts;
    return "style(type=" + word +
           (strcasecmp(word.c_str(), "group") == 0
                ? " detail_top_margin=26 detail_bottom_margin=26 horizontal_spread=200"
                : "") +
           ") rowframe(units=3 print.margin.left=1500 print.margin.right=1500 print.margin.top=1500 "
           "print.margin.bottom=1500)" +
           fonts;
}

// Measures of the report, and one request that changes many of them.
class Measures {
public:
    explicit Measures(Report& report)
        : m_report(report), objects(split(report.describe("rowframe.visualobjects"), '\t')) {}

    int of(const std::string& property) const { return std::atoi(m_report.answerTo(property).c_str()); }
    void set(const std::string& property, double value) {
        m_request += property + "=" + std::to_string(std::lround(value)) + " ";
    }
    void apply(const std::string& more = {}) { m_report.modify(std::exchange(m_request, {}) + more); }

    int width() const {
        int right = 0;
        for (const std::string& object : objects)
            right = std::max(right, of(object + ".x") + of(object + ".width"));
        return right;
    }

private:
    Report& m_report;
    std::string m_request;

public:
    const std::vector<std::string> objects;
};

void shrink(Measures& measures, double factor) {
    for (const std::string& object : measures.objects) {
        for (const char* length : {".x", ".y", ".width", ".height"})
            measures.set(object + length, measures.of(object + length) * factor);
        if (const int height = measures.of(object + ".font.height"))
            measures.set(object + ".font.height", std::trunc(height * factor + std::copysign(1e-6, height)));
    }
    for (const char* band : {"header", "header.1", "detail", "trailer.1", "summary", "footer"})
        if (const std::string height = "rowframe." + std::string(band) + ".height"; measures.of(height) > 0)
            measures.set(height, std::ceil(measures.of(height) * factor));
    measures.apply();
}

// A zoom would not be part of the definition, so the objects themselves become smaller, a point at a time.
int fitToPaper(Report& report) {
    Measures measures(report);
    const auto room = [&](bool isLandscape) {
        return kPaperInches[isLandscape] * kUnitsAcross[measures.of("rowframe.units")] * 0.995 -
               measures.of("rowframe.print.margin.left") - measures.of("rowframe.print.margin.right");
    };
    const int width = measures.width();
    const bool isLandscape = width > room(false) || measures.of("rowframe.print.orientation") == 1;
    measures.apply(
        "rowframe.print.paper.size=9 rowframe.export.pdf.nativepdf.useprintspec=yes rowframe.print.orientation=" +
        std::string(isLandscape ? "1" : "2"));
    if (width > room(isLandscape))
        shrink(measures, std::max<double>(std::floor(kPoints * room(true) / width), kFewestPoints) / kPoints);
    return int(room(isLandscape));
}

void addTitle(Report& report, const std::string& title, int width) {
    Measures measures(report);
    const int height = int(kUnitsDown[measures.of("rowframe.units")] * 2 * kTitlePoints / 72);
    for (const std::string& object : measures.objects)
        if (report.describe(object + ".band") == "header")
            measures.set(object + ".y", measures.of(object + ".y") + height);
    measures.set("rowframe.header.height", measures.of("rowframe.header.height") + height);
    measures.apply("create text(band=foreground text=" + inQuotes(title) + " x='0' y='0' width='" +
                   std::to_string(width) + "' height='" + std::to_string(height) +
                   "' font.face='Arial' font.weight='700' font.height='-" + std::to_string(kTitlePoints) +
                   "' background.mode='2' background.color='1073741824')");
}

} // namespace

std::string generateDefinition(const Options& options, const Login& login) {
    const Transaction transaction = connect(login);
    const std::string word = !options.style.empty() ? options.style : options.groupBy.empty() ? "grid" : "group";
    std::string style = word.find('(') == word.npos ? styleOfWord(word) : word;
    if (!options.groupBy.empty())
        style += groupSection(transaction, options);
    if (!options.title.empty())
        style += " title(" + inQuotes(options.title) + ")";
    try {
        return generate(transaction, options.select, style);
    } catch (const std::runtime_error& error) {
        if (word.find('(') == word.npos && std::string_view(error.what()).starts_with("Style string"))
            throw std::runtime_error(
                "--style " + word +
                ": the styles are grid, tabular, form, label, group, tree, gridtree, graph and richtext");
        throw;
    }
}

void finishGenerated(Report& report, const Options& options) {
    constexpr std::string_view kStylesOfRows = "0189"; // the others lay out their pages themselves
    if (!options.title.empty())
        report.modify("rowframe.print.documentname=" + inQuotes(options.title));
    const std::string style = report.describe("rowframe.processing");
    if (kStylesOfRows.find(style) == kStylesOfRows.npos)
        return;
    const int width = fitToPaper(report);
    const bool hasTitle = style == "0" && report.answerTo("rowframe.header.1.height") != "!";
    if (!options.title.empty() && !hasTitle)
        addTitle(report, options.title, width);
}
