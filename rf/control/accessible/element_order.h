// The elements of a report in the order in which they are read: foreground, headers, each row with the headers and
// trailers of its groups, summary, footer, background. They are counted, not made.
#pragma once

#include "rf/control/accessible/element.h"

#include <cstdint>
#include <vector>

class RFBand;

// Those of one band in the order of its objects, without a row. Lines, shapes, ink pictures, custom controls and
// columns of rich text are none.
std::vector<RFElement> rfElementsOfBand(const RFInstance&, const RFBand*);
bool rfComesWithRows(const RFBand&);

class RFElementOrder {
public:
    explicit RFElementOrder(RFInstance& instance) : m_instance(instance) {}
    static RFElementOrder& of(RFInstance& instance); // which remembers how many there are

    // The report is laid out.
    int count();
    std::optional<RFElement> at(int index);
    int indexOf(const RFElement& element); // -1 when it is not among them
    bool contains(const RFElement& element) const;

private:
    std::vector<RFElement> beforeRows() const;
    std::vector<RFElement> ofRow(int row) const;
    std::vector<RFElement> afterRows() const;
    std::vector<int64_t> shape() const;
    void countRows();

    RFInstance& m_instance;
    std::vector<int64_t> m_shape; // all that the next one depends on
    std::vector<int> m_starts;    // how many the rows before each one have, and all rows
};
