// xlsx, through libxlsxwriter, which holds one row at a time in memory. Where a disk is full it loses open files, and
// complains to whoever reads the host's errors: so it gets as far as a disk only where there is room.
#include "modules/workbook/workbook.h"
#include "platform/file_error.h"
#include "platform/files.h"
#include "runtime/text/rough_width.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <fcntl.h>
#include <map>
#include <sys/mman.h>
#include <unistd.h>
#include <utility>
#include <xlsxwriter.h>

namespace {

// Readers take "_x0041_" for the letter A, unless its first character is written that way itself. A line ends with a
// line feed alone: anything else would be seen.
std::string escaped(std::string text) {
    for (size_t at = 0; (at = text.find("\r\n", at)) != text.npos;)
        text.erase(at, 1);
    const auto isDigit = [](char c) { return std::isxdigit(uint8_t(c)) != 0; };
    for (size_t at = text.find("_x"); at != text.npos; at = text.find("_x", at + 2))
        if (at + 6 < text.size() && text[at + 6] == '_' && std::all_of(&text[at + 2], &text[at + 6], isDigit)) {
            text.insert(at, "_x005F");
            at += 6;
        }
    return text;
}

// How many lines a text takes in the widest column, about.
int linesOf(std::u16string_view text) {
    constexpr int kRoom = kWidestText * 10;
    constexpr char16_t kFirstWideLetter = 0x2e80; // a line may end at each of them
    int lines = 1, line = 0, word = 0;            // how wide what stands in the last ones is
    for (const char16_t c : text) {
        const int width = ShrRoughWidth(c);
        word = c == u' ' ? 0 : c >= kFirstWideLetter ? width : word + width;
        line += width;
        if (c == u'\n') {
            ++lines;
            line = word = 0;
        } else if (line > kRoom && c != u' ') {
            ++lines;
            line = word = word > kRoom ? width : word;
        }
    }
    return lines;
}

class Xlsx final : public Workbook {
public:
    explicit Xlsx(std::u16string_view file) : m_file(file) {}
    ~Xlsx() override {
        if (m_sheet && m_book && m_sheet->optimize_tmpfile)
            std::fclose(std::exchange(m_sheet->optimize_tmpfile, nullptr)); // nothing else does, but saving
        if (m_book)
            lxw_workbook_free(m_book);
        if (m_packed >= 0)
            close(m_packed);
    }

    bool open() {
        lxw_workbook_options options = {.constant_memory = LXW_TRUE};
        const bool hasRoom = CVScratchFile().isOpen(); // the library needs some, and would complain in words of its own
        m_book = hasRoom && m_file.isOpen() ? workbook_new_opt(packedPath().c_str(), &options) : nullptr;
        m_sheet = m_book ? workbook_add_worksheet(m_book, nullptr) : nullptr;
        for (size_t i = 0; m_sheet && i < std::size(m_formats); ++i) {
            if (!(m_formats[i] = newLook()))
                return false;
            if (i == 0)
                continue;
            format_set_num_format(m_formats[i], std::string(kShrCellFormats[i]).c_str());
            format_set_align(m_formats[i], LXW_ALIGN_LEFT); // dates stand under their headings, as on pages
        }
        m_wrapped = m_sheet ? newLook() : nullptr;
        if (!m_wrapped)
            return false;
        format_set_text_wrap(m_wrapped);
        return true;
    }

    void keepHeadings() override {
        for (lxw_format** const look : {&m_headings, &m_headingsOfNumbers}) {
            *look = workbook_add_format(m_book);
            if (*look)
                format_set_bold(*look);
        }
        if (m_headingsOfNumbers)
            format_set_align(m_headingsOfNumbers, LXW_ALIGN_RIGHT);
        worksheet_freeze_panes(m_sheet, 1, 0);
        worksheet_repeat_rows(m_sheet, 0, 0); // on each sheet of paper
    }
    void beginAtRight() override { worksheet_right_to_left(m_sheet); }
    void setFormat(int column, std::u16string_view format) override {
        lxw_format* const look = newLook();
        if (look)
            format_set_num_format(look, ShrToUtf8(format).c_str());
        m_ownFormats[column] = look;
    }
    void setWidth(int column, int characters) override {
        m_widths[column] = size_t(characters);
        check(worksheet_set_column(m_sheet, lxw_col_t(column), lxw_col_t(column), characters, nullptr));
    }
    // A text that is longer than its column goes on below.
    void addText(int row, int column, std::u16string_view text) override {
        const int lines = row == 0 ? 1 : linesOf(text);
        const bool isLong = lines > 1;
        if (isLong)
            makeRoom(row, lines);
        lxw_format* const heading = m_ownFormats.contains(column) ? m_headingsOfNumbers : m_headings;
        check(worksheet_write_string(m_sheet, lxw_row_t(row), lxw_col_t(column), escaped(ShrToUtf8(text)).c_str(),
                                     row == 0 ? heading
                                     : isLong ? m_wrapped
                                              : m_formats[0]));
    }
    void addNumber(int row, int column, const ShrCellNumber& number) override {
        const auto own = m_ownFormats.find(column);
        const bool isPlain = number.format == ShrCellFormat::general && own != m_ownFormats.end();
        check(worksheet_write_number(m_sheet, lxw_row_t(row), lxw_col_t(column), number.value,
                                     isPlain ? own->second : m_formats[size_t(number.format)]));
    }
    bool save() override {
        fitToPaper();
        if (!m_isSound || !cvNoteTemporary(hasRoomToPack()))
            return false;
        check(workbook_close(std::exchange(m_book, nullptr)));
        return m_isSound && takePacked() && m_file.commit();
    }

private:
    // In memory, where there is room. A system without this list packs into the file itself.
    std::string packedPath() const {
        const std::string path = "/proc/self/fd/" + std::to_string(m_packed);
        return m_packed >= 0 && access(path.c_str(), F_OK) == 0 ? path : m_file.path();
    }
    bool takePacked() {
        std::string piece(size_t(1) << 20, '\0');
        ssize_t count = 0;
        while (m_packed >= 0 && (count = read(m_packed, piece.data(), piece.size())) > 0)
            if (!m_file.write(std::string_view(piece).substr(0, size_t(count))))
                return false;
        return count == 0;
    }

    // The library does not look whether its rows reached their temporary file, nor whether those copies do that it
    // makes to pack them.
    bool hasRoomToPack() const {
        constexpr off_t kOtherParts = 1 << 16;
        const int rows = fileno(m_sheet->optimize_tmpfile);
        if (std::fflush(m_sheet->optimize_tmpfile) != 0 || std::ferror(m_sheet->optimize_tmpfile))
            return false;
        const off_t size = lseek(rows, 0, SEEK_END);
        errno = posix_fallocate(rows, size, size + kOtherParts);
        const int error = errno;
        const bool isAsBefore = ftruncate(rows, size) == 0;
        errno = error;
        return isAsBefore && error == 0;
    }

    // Beside a text of many lines, all begins with its first one.
    lxw_format* newLook() {
        lxw_format* const look = workbook_add_format(m_book);
        if (look)
            format_set_align(look, LXW_ALIGN_VERTICAL_TOP);
        return look;
    }

    // Excel would find the height by itself; others take a row without one to be as low as all.
    void makeRoom(int row, int lines) {
        constexpr double kHighest = 409;
        if (std::exchange(m_highRow, row) != row)
            m_linesOfRow = 1;
        if (lines <= m_linesOfRow)
            return;
        m_linesOfRow = lines;
        check(worksheet_set_row(m_sheet, lxw_row_t(row), std::min(lines * LXW_DEF_ROW_HEIGHT, kHighest), nullptr));
    }

    // Columns stand side by side on a sheet as long as their letters can be read.
    void fitToPaper() {
        constexpr size_t kUpright = 90, kMost = 200; // digits
        size_t width = 0;
        for (const auto& [column, own] : m_widths)
            width += own;
        if (width > kUpright)
            worksheet_set_landscape(m_sheet);
        if (width <= kMost)
            worksheet_fit_to_pages(m_sheet, 1, 0);
    }

    void check(lxw_error error) { m_isSound = m_isSound && error == LXW_NO_ERROR; }

    CVOutputFile m_file;
    const int m_packed = memfd_create("xlsx", MFD_CLOEXEC);
    lxw_workbook* m_book = nullptr;
    lxw_worksheet* m_sheet = nullptr;
    lxw_format* m_formats[std::size(kShrCellFormats)] = {};
    lxw_format *m_headings = nullptr, *m_headingsOfNumbers = nullptr, *m_wrapped = nullptr;
    std::map<int, size_t> m_widths;          // in characters, by column
    std::map<int, lxw_format*> m_ownFormats; // by column
    int m_highRow = -1, m_linesOfRow = 1;
    bool m_isSound = true;
};

} // namespace

std::unique_ptr<Workbook> makeXlsx(std::u16string_view file) {
    auto book = std::make_unique<Xlsx>(file);
    return book->open() ? std::move(book) : nullptr;
}
