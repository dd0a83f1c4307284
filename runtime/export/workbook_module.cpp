// xlsx and xlsb are made by the workbook module, which gets every cell by row and column, both from 1.
#include "platform/files.h"
#include "runtime/export/sheet_cell.h"
#include "runtime/export/writers.h"
#include "runtime/log.h"
#include "runtime/module.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

constexpr std::string_view kModuleName = "CVRFExcel12Interop";
constexpr size_t kLongestText = 32767;
enum Form { kXlsx = 0, kXlsb = 1 };

// Finds the functions of the module by name and calls them with rows and columns from 1. Those
// that load() looks for are required; the others may stay null and are tested before each call.
class Module {
public:
    bool load() {
        uint8_t (*canWork)() = nullptr;
        return find(canWork, "TestEnviormentInfo") && canWork() && find(create, "CreateWorkBook") &&
               find(save, "Save") && find(m_destroy, "DestoryWorkBook") && find(setWidth, "SetColumnAttributes") &&
               find(m_setText, "SetStringValue") && find(m_setNumber, "SetNumValue") &&
               find(m_setDate, "SetDateValue") && find(m_setTime, "SetTimeValue") &&
               find(m_setDateTime, "SetDateTimeValue");
    }
    // m_destroy is still null when load() gave up before finding it. This body runs before
    // m_module is destroyed, so the function is still there to be called.
    ~Module() {
        if (m_destroy)
            m_destroy();
    }

    // write() calls this before the cells and again after them, so whatever is added here reaches
    // the module twice.
    void giveLook(const ShrExportJob& job) const {
        if (m_keepHeadings && job.options.hasHeadings)
            m_keepHeadings();
        if (m_setTitle && !job.options.title.empty())
            m_setTitle(job.options.title.c_str());
        if (m_beginAtRight && job.options.isFromRight)
            m_beginAtRight();
        for (int column = 0; m_setFormat && column < job.columnCount(); ++column) {
            const auto& [format, type] =
                std::tie(job.source.columns[size_t(column)].format, job.source.columns[size_t(column)].type);
            // A numeric column without a format of its own gets General; a column of another type
            // without one is left alone.
            if (!format.empty() || rfIsNumeric(type))
                m_setFormat(column + 1, format.empty() ? u"General" : format.c_str());
        }
    }

    void setText(int row, int column, std::u16string_view text) {
        // The view need not end in a zero, but the module takes a pointer to a text that does. The
        // member keeps its memory from cell to cell.
        m_text = text;
        m_setText(row, column, m_text.c_str());
    }

    void setValue(int row, int column, const RFValueView& value) {
        if (value.isNull())
            return m_setText(row, column, nullptr);
        // What is neither null nor a date or time must be numeric here, as the result is used
        // without a test. Both callers send texts to setText() instead.
        if (!rfIsDateTime(value.type))
            return m_setNumber(row, column, ShrCellNumberOf(value)->value);
        const RFDateTime& at = value.dateTime;
        // Months are stored from 0, and the module gets them from 1.
        if (value.type == RFValueType::date || !at.hasTime())
            return m_setDate(row, column, at.year(), at.month + 1, at.day);
        // The fraction is handed over ahead of the cell it belongs to. It stands behind the return
        // for dates, so that a time is sure to follow it.
        if (at.microseconds != 0 && m_setFraction)
            m_setFraction(at.microseconds);
        if (value.type == RFValueType::time || !at.hasDate())
            return m_setTime(row, column, at.hour, at.minute, at.second);
        m_setDateTime(row, column, at.year(), at.month + 1, at.day, at.hour, at.minute, at.second);
    }

    // Below the last row. People may filter the rows: what adds up a column goes with them.
    void setTotals(int row, std::span<const ShrExportTotal> totals, std::span<const double> sums) {
        constexpr double kNoise = 1e-9;
        if (m_beginTotals)
            m_beginTotals();
        for (size_t i = 0; i < totals.size(); ++i) {
            const RFValueView value = totals[i].value.view();
            // The total counts as the sum of its column when it agrees with what write() added up,
            // give or take a billionth: for 1000 that is 0.000001. Otherwise it goes out as a
            // plain value. Long numbers are written as texts and are not in sums, so as a rule
            // their columns fail this test. sums needs an entry for each total.
            const bool isOfColumn = totals[i].isSum && !value.isNull() &&
                                    std::abs(value.asNumber() - sums[i]) <= std::abs(sums[i]) * kNoise;
            if (m_setSum && isOfColumn)
                m_setSum(row, int(i) + 1, value.asNumber());
            else if (value.isNull() || rfIsText(value.type))
                setText(row, int(i) + 1, value.isNull() ? std::u16string_view() : value.text);
            else
                setValue(row, int(i) + 1, value);
        }
    }

    void tellReason(const std::u16string& file) const {
        // An empty reason is not logged. write() also comes here when rows are missing or consent
        // was not given.
        if (const std::string why = m_takeReason ? m_takeReason() : ""; !why.empty())
            ShrLog(ShrLogSeverity::error, file + u": " + ShrFromUtf8(why));
    }

    void (*create)(const char16_t* file, int form) = nullptr;
    void (*setWidth)(int column, int characters) = nullptr;
    int (*save)() = nullptr;

private:
    // The type of the pointer decides the signature of the call, so its declaration has to match
    // the function behind the name.
    template <typename Function>
    bool find(Function*& entry, const char* name) const {
        entry = m_module.entry<Function>(name);
        return entry != nullptr;
    }

    // Has to stay above the pointers below whose initializers look up their functions in it, as
    // members are initialized in the order of their declaration.
    const ShrModule m_module{kModuleName};
    void (*m_destroy)() = nullptr;
    void (*m_setText)(int, int, const char16_t*) = nullptr;
    void (*m_setNumber)(int, int, double) = nullptr;
    void (*m_setDate)(int, int, int, int, int) = nullptr;
    void (*m_setTime)(int, int, int, int, int) = nullptr;
    void (*m_setDateTime)(int, int, int, int, int, int, int, int) = nullptr;
    void (*m_keepHeadings)() = m_module.entry<void()>("KeepHeadings"); // modules without these make plain cells
    void (*m_setTitle)(const char16_t*) = m_module.entry<void(const char16_t*)>("SetTitle");
    void (*m_beginAtRight)() = m_module.entry<void()>("BeginAtRight");
    void (*m_setFormat)(int, const char16_t*) = m_module.entry<void(int, const char16_t*)>("SetColumnFormat");
    void (*m_beginTotals)() = m_module.entry<void()>("BeginTotals");
    void (*m_setSum)(int, int, double) = m_module.entry<void(int, int, double)>("SetSumValue");
    void (*m_setFraction)(int) = m_module.entry<void(int)>("SetNextFraction"); // without it, whole seconds
    const char* (*m_takeReason)() =
        m_module.entry<const char*()>("TakeReason"); // without it, the file fails in silence
    std::u16string m_text;
};

// Where a text looks like an escape, xlsx needs six characters more, and they count.
size_t roomFor(std::u16string_view text, Form form) {
    constexpr size_t kGrowth = 6;
    // An escape is _x, four hex digits and an underscore, which the next one may share. So each
    // takes at least six characters and adds six, and a text at most doubles: 16383 characters
    // become no more than 32766.
    if (form != kXlsx || text.size() <= kLongestText / 2)
        return kLongestText;
    size_t growth = 0;
    for (size_t at = text.find(u"_x"); at != text.npos; at = text.find(u"_x", at + 2))
        if (at + kGrowth < text.size() && text[at + kGrowth] == u'_' &&
            text.substr(at + 2, 4).find_first_not_of(u"0123456789ABCDEFabcdef") == text.npos)
            growth += kGrowth;
    // A text of 32760 characters with two escapes would need 32772, so it is cut to 32767 - 12 =
    // 32755. The reserve stops at half the limit, which leaves at least 16384 characters.
    return text.size() + growth <= kLongestText ? kLongestText : kLongestText - std::min(growth, kLongestText / 2);
}

// Cells keep 15 digits: two orders would get one number.
bool isLongNumber(const RFValueView& value) {
    // The smallest number with 16 digits. 1234567890123456 becomes a text, 123456789012345 stays a
    // number.
    constexpr double kSixteenDigits = 1e15;
    return value.type == RFValueType::decimal && !value.isNull() && value.decimal.scale() == 0 &&
           std::abs(value.decimal.toDouble()) >= kSixteenDigits;
}

bool write(ShrExportJob& job, Form form) {
    Module module;
    if (!module.load())
        return job.refuse(u"the module " + ShrFromUtf8(kModuleName) + u".so is missing");
    // The workbook has to exist before the look, the widths and the cells are given to it; saving
    // comes last.
    module.create(job.options.file.c_str(), form);
    module.giveLook(job);
    for (int column = 0; column < job.columnCount(); ++column)
        module.setWidth(column + 1, job.columnWidth(column));
    int lines = 0;
    std::vector<double> sums(size_t(job.columnCount()));
    job.forEachCell([&](int line, int column, const RFValueView& value) {
        // Ends up as the number of rows written, so the totals go into the row below: with 4 as
        // the last line, lines is 5 and the totals are in row 6. Without cells they are in row 1.
        lines = line + 1;
        if (isLongNumber(value))
            return module.setText(line + 1, column + 1, ShrValueText(value));
        job.noteNumber(value);
        sums[size_t(column)] += rfIsNumeric(value.type) && !value.isNull() ? value.asNumber() : 0;
        if (rfIsText(value.type) && !value.isNull())
            module.setText(line + 1, column + 1, job.cut(value.text, roomFor(value.text, form)));
        else
            module.setValue(line + 1, column + 1, value);
    });
    if (const std::vector<ShrExportTotal> totals = job.source.totals(); !totals.empty())
        module.setTotals(lines + 1, totals, sums);
    module.giveLook(job); // which the last rows may have decided
    // The order matters: consent is asked for only when the rows are complete, and nothing is
    // saved without it. The module reports success with a number above 0.
    const bool isSaved = job.hasAllRows() && CVFileConsent::ask() && module.save() > 0;
    if (!isSaved)
        module.tellReason(job.options.file);
    return isSaved;
}

} // namespace

bool ShrWriteXlsx(ShrExportJob& job) {
    return write(job, kXlsx);
}

bool ShrWriteXlsb(ShrExportJob& job) {
    return write(job, kXlsb);
}
