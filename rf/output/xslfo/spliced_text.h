// A long text in which the same pieces come again and again, or are known only at the end. They are held once.
#pragma once

#include <functional>
#include <string>
#include <vector>

using RFTextSink = std::function<void(std::u16string_view)>;

class RFSplicedText {
public:
    RFSplicedText& operator<<(std::u16string_view text) {
        m_own += text;
        return *this;
    }
    RFSplicedText& operator<<(char16_t c) {
        m_own += c;
        return *this;
    }
    // It must live, and may change, until the text is poured.
    RFSplicedText& splice(const std::u16string& piece) {
        m_splices.push_back({m_own.size(), &piece});
        return *this;
    }

    void pour(const RFTextSink& sink) const {
        size_t done = 0;
        for (const auto& [at, piece] : m_splices) {
            sink(std::u16string_view(m_own).substr(done, at - done));
            sink(*piece);
            done = at;
        }
        sink(std::u16string_view(m_own).substr(done));
    }

private:
    std::u16string m_own;
    std::vector<std::pair<size_t, const std::u16string*>> m_splices;
};
