// Each copy of a report that sends or takes changes has a name of its own, which nobody else can have. A retrieve
// begins with new rows, and so with a new name. Whoever opens a full state or a report file is a new copy, too: it goes
// on with the numbers of the rows and with what nobody has saved yet, and knows what its former copies had sent until
// the file was written. What they save later is news, as from anybody else.
#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

uint64_t rfNewCopyName();

// One version of one row, by which every copy can name it.
struct RFRowLabel {
    uint64_t copy = 0;   // 0 for one that does not tell its name
    int32_t number = 0;  // the row's id there
    int32_t version = 0; // how often it had changed
    bool operator==(const RFRowLabel&) const = default;
};

// The name of a row, which goes with it wherever it travels: the first copy that had it, as a digest, and its number
// there. By this every process knows what it has saved of the row, whoever has sent that.
struct RFRowName {
    uint64_t copy = 0;
    int32_t number = 0;
    auto operator<=>(const RFRowName&) const = default;
};

// Who has set an item as it is now: a copy, as a digest, and the version that its row got there. It goes with the item
// wherever that travels: who has saved it once does not write it again over what came later.
struct RFItemAuthor {
    uint64_t copy = 0;
    int32_t version = 0;
    bool operator==(const RFItemAuthor&) const = default;
};
using RFItemAuthors = std::map<int, RFItemAuthor>; // by column; 0 for who has deleted the row

// Which versions of a row somebody has seen: the last one of each copy, by its digest. It goes with the row, too. Of
// two changes the one counts whose author had seen the other.
class RFSeenVersions {
public:
    bool has(const RFItemAuthor& change) const {
        const auto last = m_versions.find(change.copy);
        return last != m_versions.end() && change.version <= last->second;
    }
    void add(const RFItemAuthor& change) {
        const auto [last, isNew] = m_versions.try_emplace(change.copy, change.version);
        last->second = std::max(last->second, change.version);
        constexpr size_t kMostCopies = 100; // versions go on from copy to copy: the lowest is the oldest
        if (m_versions.size() > kMostCopies)
            m_versions.erase(std::ranges::min_element(m_versions, {}, &std::pair<const uint64_t, int32_t>::second));
    }
    void add(const RFSeenVersions& others) {
        for (const auto& [copy, version] : others.m_versions)
            add({copy, version});
    }
    const std::map<uint64_t, int32_t>& byCopies() const { return m_versions; }

private:
    std::map<uint64_t, int32_t> m_versions;
};

// An earlier name of a copy.
struct RFFormerCopy {
    uint64_t copy = 0;
    int32_t lastNumber = 0; // rows up to this one are still here, by the same numbers; a retrieve leaves none
    int32_t message = 0;    // the last one that it sent
};

// The earlier copies of a nested report. Its rows go with each retrieve of its parent, and those that come next go on
// from these.
using RFGoneCopies = std::shared_ptr<std::vector<RFFormerCopy>>;
