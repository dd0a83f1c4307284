// What the user is asked before, and told during, a print job.
#pragma once

#include "platform/desktop/kept_input.h"
#include "platform/printing/printers.h"

#include <functional>
#include <memory>

enum class CVPageSet { all, even, odd };

struct CVPageCount {
    int all = 0;
    int from = 0, to = 0; // of the letter, the invoice or the page that is shown; 0: that is all
};

struct CVPrintChoice {
    CVPrinterSettings settings;
    bool isCollated = false;
    std::function<CVPageCount(const CVPrinterSettings&)> countPages; // which depend on the paper
    std::u16string pages;                                            // "1-3,5"; empty: all
    CVPageSet pageSet = CVPageSet::all;                              // of those
};

// Nothing when the user gives up.
std::optional<CVPrintChoice> cvAskHowToPrint(const CVPrintChoice& before);

// Stays open while a job runs. What people type and click in other windows waits until it is gone (kept_input.h).
class CVProgressDialog {
public:
    CVProgressDialog(std::u16string_view caption, std::function<void()> cancel, CVStillMeant isStillMeant);
    ~CVProgressDialog();
    void show(std::u16string_view text);

private:
    class Window;
    std::unique_ptr<Window> m_window;
};
