// What somebody above must know before rows are saved. It is asked within the transaction of the save, before that
// writes anything, and when nobody else does so: its answer stays true until all is written.
#pragma once

#include <functional>
#include <string>

class CVTransaction;
class RFRowframe;

struct RFSaveCheck {                                                   // among the states of a report
    std::function<std::u16string(RFRowframe&, CVTransaction&)> refuse; // says why; empty when the rows can be saved
};
