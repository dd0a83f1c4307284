// A long text in which the same pieces come again and again, or are known only at the end. They are held once.
#pragma once

#include <functional>
#include <string>
#include <vector>

using RFTextSink = std::function<void(std::u16string_view)>;

class RFSplicedText {
public:
    RFSplicedText& operator<<(std::u16string_view text) {
        m_open.own += text;
        return *this;
    }
    // It must live, and may change, until the text is poured.
    RFSplicedText& splice(const std::u16string& piece) {
        m_open.splices.push_back({m_open.own.size(), &piece});
        if (m_open.splices.size() == kSplicesPerChunk) {
            m_full.push_back(m_open);
            m_open.own.clear();
            m_open.splices.clear();
        }
        return *this;
    }

    void pour(const RFTextSink& sink) const {
        for (const Chunk& chunk : m_full)
            chunk.pour(sink);
        m_open.pour(sink);
    }

private:
    // One growing array would be copied again and again.
    static constexpr size_t kSplicesPerChunk = 512;
    struct Chunk {
        void pour(const RFTextSink& sink) const {
            size_t done = 0;
            for (const auto& [at, piece] : splices) {
                sink(std::u16string_view(own).substr(done, at - done));
                sink(*piece);
                done = at;
            }
            sink(std::u16string_view(own).substr(done));
        }

        std::u16string own;
        std::vector<std::pair<size_t, const std::u16string*>> splices;
    };

    std::vector<Chunk> m_full;
    Chunk m_open;
};
