#include "app/rows/json.h"

#include "app/events.h"
#include "app/files.h"
#include "app/text.h"

#include <rowframe/engine.h>

#include <fstream>
#include <stdexcept>

namespace {

constexpr char kNoRows[] = "the rows of this kind of report cannot be JSON";

auto interfaceOf(const Report& report) {
    auto* json = static_cast<IRowframeEx*>(CreateRowframeInterface(report.instance(), RF_EXTENDED_INTERFACE));
    if (!json)
        throw std::bad_alloc();
    return std::unique_ptr<IRowframeEx, int32_t (*)(IRowframeEx*)>(json, json->slots->DeleteThis);
}

// One message needs no count above it.
std::string complaintOf(std::string errors) {
    std::erase(errors, '\r');
    const size_t lineEnd = errors.find('\n');
    return lineEnd == errors.rfind('\n') ? errors.substr(lineEnd + 1) : errors;
}

// A zero would end the text early, and another encoding would spoil its letters.
std::u16string readText(const std::string& file) {
    const std::string bytes = readFile(file);
    std::u16string text = toUtf16(bytes);
    if (bytes.find('\0') != bytes.npos || (text.find(u'\ufffd') != text.npos && toUtf8(text) != bytes))
        throw std::runtime_error(file + " is not a text in UTF-8");
    return text;
}

} // namespace

// Some rows at a time: each answer is an array of them, and empty behind the last one.
void saveJson(const Report& report, const std::string& name) {
    constexpr int kRowsAtATime = 2000;
    const auto json = interfaceOf(report);
    OutputFile file(name);
    file.write("[");
    for (int first = 1;; first += kRowsAtATime) {
        const char16_t* const text = json->slots->ExportJson6(json.get(), RF_PRIMARY, first, first + kRowsAtATime - 1);
        if (!text)
            throw std::runtime_error("could not write " + name + ": " + kNoRows);
        const std::string rows = toUtf8(text);
        if (rows.empty() && first <= report.rowCount()) { // some are missing, and the user does not want the others
            events().areErrorsKnown = true;
            throw std::runtime_error("could not write " + name);
        }
        if (rows.empty())
            break;
        file.write(first == 1 ? "" : ",");
        file.write(std::string_view(rows).substr(1, rows.size() - 2));
    }
    file.write("]");
    file.commit();
}

// It says what it is before its rows, of which there may be millions.
bool isDocument(const std::string& file) {
    constexpr size_t kBeginning = 1 << 16;
    std::string text(kBeginning, '\0');
    std::ifstream input(file, std::ios::binary);
    text.resize(size_t(input.read(text.data(), std::streamsize(text.size())).gcount()));
    return text.find("70c86603-983b-4bd9-adbc-259436e43cbd") != text.npos ||
           text.find("6476d6ed-1e62-4441-a5bb-9a6ac62d0256") != text.npos;
}

void importDocument(Report& report, const std::string& file, bool hasNames) {
    const auto json = interfaceOf(report);
    const std::u16string text = readText(file);
    const char16_t* errors = nullptr;
    const auto import = hasNames ? json->slots->ImportJsonChecked7 : json->slots->ImportJson13;
    const int result = import(json.get(), text.c_str(), &errors);
    if (errors)
        throw std::runtime_error(file + ": " + complaintOf(toUtf8(errors)));
    if (result == RF_JSON_WRONG_STYLE)
        throw std::runtime_error(kNoRows);
    if (result == RF_JSON_INVALID)
        throw std::runtime_error("cannot import " + file + " without the module cvjson.so");
    if (result < 0)
        throw std::runtime_error(file + " is JSON, but neither an array of rows nor an export");
}
