// Something that a room above makes of many rows at once and keeps, as the chart of a graph. A report that has one
// retrieves all its rows.
#pragma once

#include <memory>
#include <vector>

struct RFRowsEvent;

class RFRowDigest {
public:
    virtual ~RFRowDigest() = default;
    virtual void rowsChanged(const RFRowsEvent&) = 0; // runs no host code
};

// Among the states of an instance.
struct RFRowDigests {
    void add(const std::shared_ptr<RFRowDigest>& digest) {
        forgetEnded();
        m_digests.push_back(digest);
    }
    void rowsChanged(const RFRowsEvent& event) {
        forgetEnded();
        for (size_t i = 0; i < m_digests.size(); i++)
            if (const auto digest = m_digests[i].lock())
                digest->rowsChanged(event);
    }
    bool isEmpty() {
        forgetEnded();
        return m_digests.empty();
    }

private:
    void forgetEnded() {
        std::erase_if(m_digests, [](const auto& digest) { return digest.expired(); });
    }

    std::vector<std::weak_ptr<RFRowDigest>> m_digests;
};
