// Where the categories stand along their axis, in steps from the first one. They follow each other; but dates and times
// in their order have as much room between them as there is time, so that days without rows are seen.
#pragma once

#include <vector>

class BGRGRAPH;

class BGRCategoryPlaces {
public:
    explicit BGRCategoryPlaces(const BGRGRAPH&);

    double of(int position) const; // from 0; the nearest neighbours are a step apart
    double count() const;          // of the steps that the axis has room for, one for each place
    double usualStep() const;      // from one to the next, on the average
    bool areEven() const { return m_places.empty(); }
    // Whether a line may lead there from the place before. A line across months without rows would suggest values.
    bool isNearLast(int position) const { return areEven() || of(position) - of(position - 1) <= m_longest; }

private:
    const int m_count;
    std::vector<double> m_places; // none: they follow each other
    double m_longest = 1;         // the longest step that a line goes across
};

// Whether lines lead back in time, because the dates of the categories stand in no order.
bool zivLeadsBackInTime(const BGRGRAPH&);
