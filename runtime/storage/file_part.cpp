/*
 * Refills a window from a stretch of a file, keeping the bytes that the reader has not yet used.
 */
#include "runtime/storage/file_part.h"

std::string_view ShrFileWindow::extend(std::string_view rest, size_t count) {
    const size_t left = rest.size() + unread();
    if (count > left)
        return rest;
    // The rest lies in this very window, perhaps overlapping its new place, and must move before
    // the resize.
    if (!rest.empty())
        std::memmove(m_window.data(), rest.data(), rest.size());
    m_window.resize(std::clamp(kSize, count, left));
    const std::span<char> fresh = std::span(m_window).subspan(rest.size());
    if (!m_unread.file->read(m_unread.offset, fresh))
        return {};
    skip(fresh.size());
    return m_window;
}

void ShrFileWindow::skip(size_t count) {
    m_unread.offset += count;
    m_unread.size -= count;
}
