// Columns that show a value once, and not again in the rows below that repeat it.
#pragma once

#include <vector>

class RFGob;
struct RFInstance;

class RFRepeatedValues {
public:
    explicit RFRepeatedValues(RFInstance& instance); // reads which objects the definition names

    bool isUsed() const { return !m_objects.empty(); }
    // Compares a row with the one above it. An object is hidden only as long as all those named before it repeat, too.
    void moveTo(int row);
    bool hides(const RFGob& object) const;

private:
    bool beginsAnew(int row) const;
    bool repeats(const RFGob& object, int row) const;

    RFInstance& m_instance;
    std::vector<const RFGob*> m_objects; // in the order of the definition
    size_t m_hidden = 0;                 // so many of them repeat
};
