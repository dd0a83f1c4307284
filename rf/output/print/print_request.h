// How a host wants a report printed; where and on what paper is a matter of the report's settings.
#pragma once

class RFRowframe;
struct RFHostPrinter;

struct RFPrintRequest {
    bool showsProgress = false; // with a button to cancel
    bool asksUser = false;
    const RFHostPrinter* hostPrinter = nullptr; // takes the sheets instead of a printer; nobody is asked or told then
};

// False when something was not printed: no printer, cancelled, failed.
bool rfPrintReport(RFRowframe&, const RFPrintRequest&);
