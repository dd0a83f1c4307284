// Rows whose select asks for no order. Some databases then give the one that was just saved last, and people would look
// for it where it stood.
#pragma once

#include <string>
#include <unordered_map>

class RFRowframe;

class RFKeptOrder {
public:
    explicit RFKeptOrder(RFRowframe&); // as the rows stand now, which are saved
    void restore();                    // once they were retrieved anew; those that came since stand behind them

private:
    RFRowframe& m_owner;
    std::unordered_map<std::u16string, int> m_places; // by the keys; empty where somebody wants another order
};
