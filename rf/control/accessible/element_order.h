// The elements of a report in the order in which they are read: foreground, headers, each row with the headers and
// trailers of its groups, summary, footer, background. Elements are only made when a client asks for them.
#pragma once

#include "rf/control/accessible/element.h"

#include <cstdint>
#include <vector>

class RFBand;

// The elements of one band in the order of its objects, with no row set. Lines, shapes, ink pictures, custom controls
// and columns of rich text are left out.
std::vector<RFElement> rfElementsOfBand(const RFInstance&, const RFBand*);
bool rfComesWithRows(const RFBand&);

class RFElementOrder {
public:
    explicit RFElementOrder(RFInstance& instance) : m_instance(instance) {}
    static RFElementOrder& of(RFInstance& instance); // kept with the report, because it remembers the counts

    // The report must be laid out.
    int count();
    std::optional<RFElement> at(int index);
    int indexOf(const RFElement& element); // -1 when it is not among them
    bool contains(const RFElement& element) const;
    std::vector<RFElement> beforeRows() const;
    std::vector<RFElement> afterRows() const;

private:
    std::vector<RFElement> ofRow(int row) const;
    std::vector<int64_t> shape() const;
    void countRows();

    RFInstance& m_instance;
    std::vector<int64_t> m_shape; // everything that `m_starts` depends on
    std::vector<int> m_starts;    // the number of elements before each row, and in the end of all rows
};
