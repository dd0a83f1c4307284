// The files that go with a page. Those of one report form a series, numbered from a random start; each generation takes
// the next number and removes what only its predecessor needed. A file never changes once it is published: pages share
// a name without number only while they want the same bytes there, so none ever gets another's rows or rules.
#pragma once

#include "platform/rows_by.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

struct RFInstance;

enum class RFPublishedKind { css, secondCss, xsl, controlScript, data, rowsScript };
inline constexpr size_t kPublishedKinds = cvValueCount<RFPublishedKind>();

// What a report remembers of its last generation.
struct RFPublishingSeries {
    struct File {
        std::u16string path = {}, address = {};
        size_t hash = 0;
        bool isOwn = false; // no other report uses it
    };
    int32_t id = 0;     // 0: it has published nothing
    int32_t number = 0; // of the last generation
    std::array<File, kPublishedKinds> files;

    std::optional<int> treeStart;                           // the first row of a page that had nodes
    std::vector<int32_t> treeNodes;                         // that were open
    std::map<std::pair<int, int32_t>, int32_t> nodeNumbers; // by level and the first row's id
};

class RFPublisher {
public:
    // The old dialect of XSL has names of its own. A client object that is named has its script apart from others.
    RFPublisher(RFInstance&, bool hasOldDialect, std::u16string_view clientObject);
    ~RFPublisher(); // without commit(), what was written goes again
    RFPublisher(const RFPublisher&) = delete;

    bool isFirstGeneration() const { return m_last.id == 0; }
    int32_t generationId() const { return m_next.id; }
    int32_t generationCount() const { return m_next.number - m_next.id; }
    RFPublishingSeries& series() { return m_next; }
    const RFPublishingSeries& lastSeries() const { return m_last; }

    // The last generation has published just this, and it is still there.
    bool hasPublished(RFPublishedKind, std::string_view content) const;
    // Gives the address. What is not numbered serves later generations too. After a failure commit() fails.
    std::u16string publish(RFPublishedKind, std::string_view content, bool isNumbered);
    bool commit();

private:
    struct Place {
        std::u16string folder, base, prefix; // the first two end with their slash
        bool isComplete = false;
    };
    RFPublishingSeries::File ResolvePublishedFile(RFPublishedKind, std::optional<int32_t> number) const;
    bool isTaken(int32_t number) const;
    void complain(std::u16string_view text) const;

    RFInstance& m_instance;
    RFPublishingSeries& m_last;
    RFPublishingSeries m_next;
    std::array<Place, kPublishedKinds> m_places;
    const bool m_hasOldDialect;
    const std::u16string m_ownControl; // empty: reports share the script
    bool m_isForSession = false, m_hasFailed = false;
    std::vector<std::u16string> m_written;
};
