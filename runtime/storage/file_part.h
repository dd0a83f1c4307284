// A stretch of a file, read through a small window: fresh memory for all of it would cost more than the reading.
#pragma once

#include "platform/input_file.h"
#include "runtime/storage/bytes.h"

struct ShrFilePart {
    std::shared_ptr<const CVInputFile> file;
    uint64_t offset = 0, size = 0;
};

class ShrFileWindow final : public ShrByteSource {
public:
    static constexpr size_t kSize = 128 << 10; // it grows for what is taken at once

    explicit ShrFileWindow(ShrFilePart part) : m_unread(std::move(part)) {}

    std::string_view extend(std::string_view rest, size_t count) override;
    size_t unread() const override { return m_unread.size; }
    void skip(size_t count) override;

private:
    ShrFilePart m_unread;
    std::string m_window;
};
