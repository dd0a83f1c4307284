#include "report.h"

#include "login.h"
#include "rows_text.h"
#include "text.h"

#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace {

constexpr int kPictureResolution = 144;

// What the database said last. The library only tells while it reports the error.
std::string& lastDatabaseError() {
    static std::string text;
    return text;
}

int64_t onEvent(RFWindow window, uint32_t, uint32_t event, RFWindow, void*, RFInstance*) {
    constexpr int32_t kNoMessageBox = 1;
    if (event >> 16 != RF_DB_ERROR)
        return 0;
    std::u16string text(size_t(rfGetDBErrorLength(window)), u'\0');
    rfGetDBError(window, text.data(), int16_t(text.size()));
    lastDatabaseError() = toUtf8(text);
    rfSetRC(window, kNoMessageBox, nullptr);
    return 0;
}

std::string withDatabaseError(const std::string& what) {
    return lastDatabaseError().empty() ? what : what + ": " + lastDatabaseError();
}

std::string readFile(const std::string& name) {
    std::ifstream file(name, std::ios::binary);
    std::ostringstream text;
    if (!file || !(text << file.rdbuf()))
        throw std::runtime_error("cannot read " + name);
    return text.str();
}

void writeFile(const std::string& name, const std::string& text) {
    const std::string beside = name + ".part";
    std::ofstream file(beside, std::ios::binary);
    file << text;
    file.close();
    std::error_code error;
    if (file)
        std::filesystem::rename(beside, name, error);
    if (!file || error) {
        std::filesystem::remove(beside, error);
        throw std::runtime_error("cannot write " + name);
    }
}

} // namespace

Report::Report(const std::string& definitionFile, bool isSeen) {
    char16_t error[256] = {};
    m_report = rfCompile(toUtf16(readFile(definitionFile)).c_str(), error, nullptr);
    if (!m_report)
        throw std::runtime_error(definitionFile + ": " + (error[0] ? toUtf8(error) : "this is no report definition"));
    const uint32_t style = isSeen ? RF_HORIZONTAL_BAR | RF_VERTICAL_BAR | RF_LIVE_SCROLLING : RF_DATA_STORE;
    m_window = rfCreateWindow(nullptr, nullptr, style, 0, 0, 0, 0, 0, nullptr, nullptr, m_report);
}

Report::~Report() {
    rfFree(m_report);
}

void Report::connect(const std::string& target) {
    const Login login = readLogin(target);
    DS_SetNotifyFunc(m_report, onEvent);
    rfSetEventFlags(m_window, RF_WANTS_DB_ERROR, 0, nullptr);
    rfSetDBvendor(m_window, toUtf16(login.vendor).c_str());
    rfSetDBserver(m_window, toUtf16(login.server).c_str());
    rfSetDBdatabase(m_window, toUtf16(login.database).c_str());
    rfSetDBlogid(m_window, toUtf16(login.user).c_str());
    rfSetDBlogpass(m_window, toUtf16(login.password).c_str());
    rfSetDBparm(m_window, toUtf16(login.parameters).c_str());
}

void Report::retrieve(const std::vector<std::string>& arguments) {
    std::vector<std::u16string> texts;
    for (const std::string& argument : arguments)
        texts.push_back(toUtf16(argument));
    std::vector<const char16_t*> pointers;
    for (const std::u16string& text : texts)
        pointers.push_back(text.c_str());
    if (rfRetrieve(m_window, pointers.data(), int32_t(pointers.size())) < 0)
        throw std::runtime_error(withDatabaseError("the rows could not be retrieved"));
}

void Report::update() {
    if (rfUpdate(m_window) < 0)
        throw std::runtime_error(withDatabaseError("the changes could not be saved; the database is as it was"));
}

void Report::filter(const std::string& condition) {
    if (rfSetFilter(m_window, toUtf16(condition).c_str()) < 0)
        throw std::runtime_error("this filter is no condition: " + condition);
}

void Report::sort(const std::string& keys) {
    if (rfSetSort(m_window, toUtf16(keys).c_str()) < 0)
        throw std::runtime_error("cannot sort by " + keys);
}

void Report::modify(const std::string& request) {
    char16_t* error = rfModify(m_window, toUtf16(request).c_str());
    if (!error)
        return;
    const std::string message = toUtf8(error);
    rfStgFree(m_window, error);
    throw std::runtime_error("--modify " + request + ": " + message);
}

std::string Report::describe(const std::string& request) const {
    char16_t* answer = rfDescribe(m_window, toUtf16(request).c_str());
    const std::string text = answer ? toUtf8(answer) : "";
    rfStgFree(m_window, answer);
    return text;
}

std::vector<std::string> Report::columnNames() const {
    std::vector<std::string> names;
    for (int16_t column = 1; rfGetColumnType(m_window, column) != RF_NO_COLUMN; ++column)
        names.push_back(describe("#" + std::to_string(column) + ".name"));
    return names;
}

std::string Report::item(int row, int column) const {
    const int32_t length = rfGetItemLengthLong(m_window, row, int16_t(column), RF_PRIMARY, 0);
    if (length <= 0)
        return {};
    std::u16string text(size_t(length) + 1, u'\0');
    rfGetItemStringLong(m_window, row, int16_t(column), text.data(), length + 1, RF_PRIMARY, 0);
    text.pop_back();
    return toUtf8(text);
}

bool Report::isNumber(int column) const {
    constexpr int kNumber = 2, kFirstNumeric = 10;
    const int type = rfGetColumnType(m_window, int16_t(column));
    return type == kNumber || type >= kFirstNumeric;
}

void Report::show() {
    if (rfShowWindow(m_window) < 0)
        throw std::runtime_error("there is no display to show a window on: write a .pdf or .png instead");
}

std::string Report::save(const std::string& file) const {
    const std::string ending = std::filesystem::path(file).extension().string();
    const std::u16string name = toUtf16(file);
    if (ending == ".pdf") {
        if (rfSavePdf(m_window, name.c_str()) < 0)
            throw std::runtime_error("could not write " + file);
        return file;
    }
    if (ending == ".png") {
        const int pages = rfSavePictures(m_window, name.c_str(), kPictureResolution);
        if (pages < 0)
            throw std::runtime_error("could not write " + file);
        return pages == 1 ? file : file + " (" + std::to_string(pages) + " pages, a file each)";
    }
    if (ending == ".txt")
        writeFile(file, rowsWithTabs(*this));
    else if (ending == ".srf")
        writeFile(file, describe("rowframe.syntax"));
    else
        throw std::runtime_error(file + ": the name must end in .pdf, .png, .txt or .srf");
    return file;
}
