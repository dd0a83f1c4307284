// The rows of a text file, behind the line that names its columns.
#include "rf/output/import/import.h"
#include "rf/output/import/named/book_sides.h"
#include "rf/output/import/named/name_mapping.h"
#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/named/text/text_habits.h"
#include "runtime/log.h"
#include "runtime/text/characters.h"
#include "runtime/text/no_value.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <set>
#include <unordered_map>
#include <utility>

namespace {

using Kind = RFNamedValue::Kind;

std::u16string doubtOf(const ShrBrokenLetters& broken) {
    if (!broken.otherWord.empty())
        return u"Line " + ShrIntegerText(broken.firstLine) + u" has \"" + broken.word + u"\" in code page " +
               ShrIntegerText(broken.codePage) + u", as the file is read. In " + ShrIntegerText(broken.otherPage) +
               u" it is \"" + broken.otherWord + u"\": the setting CodePage decides";
    if (broken.codePage != kUtf8CodePage)
        return u"Line " + ShrIntegerText(broken.firstLine) +
               u" has signs among its letters: the file is read in code page " + ShrIntegerText(broken.codePage) +
               u", and may be in another country's, such as that of LC_ALL=pl_PL.UTF-8";
    const std::u16string others = ShrIntegerText(broken.count - 1);
    return u"Line " + ShrIntegerText(broken.firstLine) + u" has a letter that is not in UTF-8 like the rest" +
           (broken.count > 1 ? u", as " + others + u" more in the file" : u"") +
           u": half a letter is left out, another one read as older programs write it";
}

class TextRows final : public RFNamedRows {
public:
    TextRows(const RFNamedRequest& request, bool hasTabs)
        : m_request(request), m_hasTabs(hasTabs), m_habits(rfHabitsOfText(request.file, hasTabs, request.region)),
          m_lines(open()) {
        hasNames = request.hasNames;
        hasPlainNumbers = false;
        if (!m_lines.hasMore())
            throw RFUnreadableFile(RF_IMPORT_NO_TEXT, u"it is empty");
        readLine();
        if (const ShrBrokenLetters& broken = m_lines.brokenLetters(); broken.count > 0)
            (rfIsCodePageChosen() ? remark : doubt) = doubtOf(broken);
        if (m_habits.marks == RFTextLines::Marks::none)
            remark = u"Quotes inside of texts are not doubled: a text ends where a separator follows its quote";
        m_namesLine = m_rowLine;
        m_headings = m_lines.fields().size();
        separator = m_lines.separator();
        m_areFormulas = textOf(m_lines.fields()[0]).starts_with(kFormula);
        if (hasNames)
            names = lineAsNames();
        else
            assignPlaces();
        if (hasTabs && names.size() == 1 && names[0].find_first_of(u",;") != names[0].npos)
            hint = u". A .txt has tabs between its fields: with commas, call it .csv";
        if (!hasNames)
            m_lines = open();
    }

    // Banks and registries write a few lines about the file above its headings, and spreadsheets a line that groups
    // them. One word alone may be anything there.
    void findNames(const Columns& columns) override {
        constexpr int kMostLinesAbove = 50;
        const auto countFitting = [&](std::span<const std::u16string> line) {
            const std::vector<int> found = columns.find(line);
            std::set<int> fitting(found.begin(), found.end());
            fitting.erase(kNoColumn);
            return fitting.size();
        };
        size_t best = countFitting(names);
        if (best == names.size() && best > 1)
            return;
        std::vector<std::u16string> above = names;
        size_t widest = names.size();
        try {
            while (m_lines.hasMore() && m_lines.line() <= kMostLinesAbove) {
                m_lines.findSeparator(m_request.region);
                readLine();
                const std::vector<std::u16string> line = lineAsNames();
                for (const std::vector<std::u16string>& candidate : {line, withGapsFilled(line, above)})
                    if (const size_t fitting = countFitting(candidate); fitting > std::max<size_t>(best, 1)) {
                        best = fitting;
                        names = candidate;
                        m_namesLine = m_rowLine;
                    }
                if (line.size() > widest) { // the headings, if no name fits
                    widest = line.size();
                    hint = u". Line " + ShrIntegerText(m_rowLine) + u" has: " + rfListOfNames(line);
                }
                above = line;
            }
        } catch (const RFUnreadableFile&) { // reading the rows reports it, behind those that are sound
        }
        if (best > 0)
            hint.clear();
        m_lines = open();
        for (;;) {
            m_lines.findSeparator(m_request.region);
            readLine();
            if (m_rowLine >= m_namesLine)
                break;
            for (const RFTextLines::Field& field : m_lines.fields())
                preamble.append(m_lines.textOf(field)) += u' ';
        }
        m_headings = m_lines.fields().size();
        separator = m_lines.separator();
        leaveOutCopies();
    }

    bool next() override {
        if (!findRow())
            return false;
        noteHeadless();
        if (!m_lines.hasEnd() && m_lines.textOf(m_lines.fields().back()).ends_with(u'\uFFFD'))
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, place() + u" is cut off: it ends with half a character");
        // Spreadsheets leave out empty fields at the end of a line, but they always end the line.
        const bool isShort = m_lines.fields().size() < names.size();
        if (isShort && !m_lines.hasEnd() && !m_hasShortLines)
            throw RFUnreadableFile(RF_IMPORT_DAMAGED, place() + u" is cut off: it has " +
                                                          ShrIntegerText(int64_t(m_lines.fields().size())) + u" of " +
                                                          ShrIntegerText(int64_t(names.size())) +
                                                          u" fields, and no end. End the line if it is whole");
        m_hasShortLines |= isShort;
        noteIfShortened();
        values.clear();
        for (const RFTextLines::Field& field : m_lines.fields()) {
            const std::u16string_view text = textOf(field);
            values.emplace_back() = {kindOf(field, text), withoutFormula(text)};
        }
        values.resize(std::min(values.size(), names.size()));
        return true;
    }

    Place at() const override { return {u"line", m_rowLine}; }

private:
    RFTextLines open() const {
        RFTextLines lines(m_request.file, m_hasTabs);
        lines.marks = m_habits.marks;
        lines.none = m_habits.none;
        lines.findSeparator(m_request.region);
        while (lines.hasMore() && lines.isAtLineEnd())
            lines.takeLineEnd();
        return lines;
    }

    // Behind headings that are too few, the lines have more.
    void assignPlaces() {
        if (m_lines.hasMore())
            m_lines.readLine();
        m_headings = std::max(m_headings, m_lines.fields().size());
        names.assign(m_headings, {});
    }

    // Some programs write a field twice. With the same values in all lines, one is enough.
    void leaveOutCopies() {
        std::vector<std::pair<size_t, size_t>> copies;
        std::unordered_map<std::u16string_view, size_t> known;
        for (size_t field = 0; field < names.size(); ++field)
            if (const auto [first, isNew] = known.try_emplace(names[field], field); !isNew && !names[field].empty())
                copies.emplace_back(first->second, field);
        if (copies.empty())
            return;
        RFTextLines lines = open();
        const auto textOf = [&](size_t field) {
            return field < lines.fields().size() ? lines.textOf(lines.fields()[field]) : std::u16string_view();
        };
        try {
            while (lines.hasMore() && !copies.empty()) {
                lines.readLine();
                if (lines.line() > m_namesLine + 1)
                    std::erase_if(copies, [&](const auto& copy) { return textOf(copy.first) != textOf(copy.second); });
            }
        } catch (const RFUnreadableFile&) { // reading the rows reports it
        }
        for (const auto& [first, copy] : copies)
            names[copy].clear();
    }

    void readLine() {
        m_rowLine = m_lines.line();
        m_lines.readLine();
    }

    // Spreadsheets write a separator for each column that they ever had, and some banks more values than headings.
    // Where the headings have no place for a value, a separator has parted it.
    void noteHeadless() {
        if (m_lines.filled() <= names.size())
            return;
        if (m_lines.fields().size() != m_headings)
            throw RFUnreadableFile(
                RF_IMPORT_DAMAGED,
                place() + u" has " + ShrIntegerText(int64_t(m_lines.filled())) + u" values, and " +
                    (m_namesLine == 1 ? u"the first line" : u"line " + ShrIntegerText(m_namesLine)) + u" has " +
                    ShrIntegerText(int64_t(names.size())) +
                    (hasNames ? u". A value with a separator in it needs quotes. Where only a heading is missing, "
                                u"--no-headings goes by the order of the columns"
                              : u""));
        for (const RFTextLines::Field& field : std::span(m_lines.fields()).subspan(names.size()))
            if (const std::u16string_view word = ShrTrim(m_lines.textOf(field)); word.size() > 1 && rfIsTaken(word))
                doubt = u"Line " + ShrIntegerText(m_rowLine) + u" has \"" + std::u16string(word) +
                        u"\" in a column without a heading, which may tell what went out. Call that column \"D/C\"";
        if (!std::exchange(m_isHeadlessTold, true))
            ShrLog(ShrLogSeverity::warning, place() + u" has values without a heading, which are left out");
    }

    std::vector<std::u16string> lineAsNames() const {
        std::vector<std::u16string> line;
        for (const RFTextLines::Field& field : std::span(m_lines.fields()).first(m_lines.filled()))
            line.emplace_back(insideFormula(m_lines.textOf(field)));
        return line;
    }

    // A heading may reach over both lines, and stands in the upper one.
    static std::vector<std::u16string> withGapsFilled(std::vector<std::u16string> line,
                                                      const std::vector<std::u16string>& above) {
        line.resize(std::max(line.size(), above.size()));
        for (size_t i = 0; i < above.size(); ++i)
            if (line[i].empty())
                line[i] = above[i];
        return line;
    }

    // Warns when the last line may be cut off inside an amount or a day, as what is left looks like one, too.
    void noteIfShortened() {
        constexpr size_t kShortestCode = 6; // numbers of pieces may have one digit less than all above them
        const std::u16string_view last = m_lines.textOf(m_lines.fields().back());
        const bool isNumber = last.find_first_not_of(u"0123456789.,-/:") == last.npos;
        const size_t sign = isNumber ? last.find_last_of(u".,") : last.npos;
        const size_t decimals = sign == last.npos ? 0 : last.size() - sign - 1,
                     length = isNumber && sign == last.npos ? last.size() : 0;
        if (!m_lines.hasEnd() && m_hasLastFields &&
            (decimals < m_fewestDecimals || (m_lengthOfAll >= kShortestCode && isNumber && length < m_lengthOfAll)))
            doubtAtEnd = u"Line " + ShrIntegerText(m_rowLine) + u" may be cut off: it has no end, and \"" +
                         std::u16string(last) + u"\" is shorter than all above it. End the line if it is whole";
        m_fewestDecimals = m_hasLastFields ? std::min(m_fewestDecimals, decimals) : decimals;
        m_lengthOfAll = m_hasLastFields && m_lengthOfAll != length ? 0 : length;
        m_hasLastFields = true;
    }

    // ="01067" keeps a spreadsheet from making a number of it.
    std::u16string_view withoutFormula(std::u16string_view text) const {
        if (text.size() > 1 && text[0] == u'\'' && text.find_first_not_of(u"0123456789/.-:", 1) == text.npos)
            return text.substr(1); // '05/01/2026 does the same
        const std::u16string_view kept = insideFormula(text);
        return m_areFormulas || std::ranges::none_of(kept, [](char16_t c) { return c == u'"' || ShrIsAlphabetic(c); })
                   ? kept
                   : text;
    }

    static std::u16string_view insideFormula(std::u16string_view text) {
        const bool isFormula = text.size() > kFormula.size() && text.starts_with(kFormula) && text.back() == u'"';
        return isFormula ? text.substr(kFormula.size(), text.size() - kFormula.size() - 1) : text;
    }

    // The next line with a value. Empty lines are rows where there is one column alone.
    bool findRow() {
        for (isBelowBlank = false; !m_lines.isAtEndOfFile(); isBelowBlank = true) {
            readLine();
            const bool isHeading = names.size() > 1 && m_lines.textOf(m_lines.fields()[0]) == names[0] &&
                                   lineAsNames() == names; // once more, as on each page
            const auto isFilled = [this](const RFTextLines::Field& field) {
                return !ShrTrim(m_lines.textOf(field)).empty() || field.isText;
            };
            const bool hasValue = m_lines.filled() > 0 && std::ranges::any_of(m_lines.fields(), isFilled);
            if ((hasValue && !isHeading) || names.size() < 2)
                return true;
        }
        return false;
    }

    // Many programs fill values up to a width. Blanks before a value may tell its level in an outline.
    std::u16string_view textOf(const RFTextLines::Field& field) const {
        const std::u16string_view text = m_lines.textOf(field);
        if (field.isText)
            return text;
        const bool hasBlank = m_habits.hasBlanks && &field != m_lines.fields().data() && text.starts_with(u' ');
        return text.substr(0, text.find_last_not_of(u' ') + 1).substr(hasBlank && !ShrTrim(text).empty());
    }

    Kind kindOf(const RFTextLines::Field& field, std::u16string_view text) const {
        if (m_habits.marks == RFTextLines::Marks::backslashes)
            return field.isText ? Kind::text : Kind::null;
        const std::u16string_view word = ShrTrim(text);
        if (field.isText || !shrStandsForNoValue(word))
            return field.isText || !text.empty() ? Kind::text : Kind::empty;
        if (word != kShrNoValueOfDatabases)
            return m_habits.quotesTexts ? Kind::null : Kind::nullOrWord;
        if (m_habits.hasBackslashes) // other signs have backslashes, too, which would stay in the texts
            throw RFUnreadableFile(
                RF_IMPORT_DAMAGED,
                place() + u" has \\N, a database's own sign for no value: save it as CSV with empty fields");
        return Kind::null;
    }

    static constexpr std::u16string_view kFormula = u"=\"";
    const RFNamedRequest m_request;
    const bool m_hasTabs;
    const RFTextHabits m_habits;
    RFTextLines m_lines;

    int m_rowLine = 1, m_namesLine = 1;
    size_t m_headings = 0;      // with the blank ones at their end
    bool m_areFormulas = false; // the headings, and so all values
    bool m_isHeadlessTold = false;
    bool m_hasShortLines = false;
    bool m_hasLastFields = false;                   // of lines above
    size_t m_fewestDecimals = 0, m_lengthOfAll = 0; // of these; no length where they have several
};

} // namespace

std::unique_ptr<RFNamedRows> rfOpenCsvRows(const RFNamedRequest& request) {
    return std::make_unique<TextRows>(request, false);
}

// Offices of statistics write semicolons into a .txt, bookkeeping programs |, and timetables and some banks commas. One
// comma alone may belong to a heading there, and several to the texts of a single column, but not as many in each.
static bool hasTabsBetween(const RFNamedRequest& request) {
    RFLongText text(ShrTextPieces::ofFile(request.file).value_or(ShrTextPieces()));
    const std::u16string_view beginning = text.beginning();
    std::vector<ptrdiff_t> commas; // in each line, but for the last one, which may go on
    for (std::u16string_view lines = ShrTrim(beginning); !lines.empty();) {
        const size_t end = std::min(lines.find_first_of(u"\r\n"), lines.size());
        commas.push_back(std::ranges::count(lines.substr(0, end), u','));
        lines = ShrTrim(lines.substr(end));
    }
    const size_t count = commas.size();
    const bool hasCommas = (request.hasNames && count > 0 && commas[0] > 1) ||
                           (count > 2 && commas[count - 2] > 1 && commas[count - 2] == commas[count - 3]);
    return beginning.find(u'\t') != beginning.npos ||
           (std::ranges::count(beginning, u';') < 2 && std::ranges::count(beginning, u'|') < 2 && !hasCommas);
}

std::unique_ptr<RFNamedRows> rfOpenTabbedRows(const RFNamedRequest& request) {
    return std::make_unique<TextRows>(request, hasTabsBetween(request));
}
