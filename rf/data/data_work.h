// What a report does with its source, as other threads see it: they may end it, and touch nothing else of the report.
#pragma once

#include "runtime/database/waiting.h"
#include "runtime/reason.h"

#include <memory>
#include <optional>

struct RFInstance;

class RFDataWork {
public:
    enum class Kind { begins, fetchesMore };
    explicit RFDataWork(RFInstance& report, Kind kind = Kind::begins);
    ~RFDataWork();
    RFDataWork(const RFDataWork&) = delete;

    // More rows can be had on demand.
    void leaveRows();

    // Ends what another thread does for the report, or the rows that it left: whether there was any such thing. Nothing
    // when the report has worked on this thread, or never; then it may be asked itself. It may be gone already.
    static std::optional<bool> endElsewhere(const RFInstance* report);

private:
    struct Seen;
    const std::shared_ptr<Seen> m_seen;
    const ShrHostCall m_call;
    ShrDbWaiting m_waiting;
    bool m_isOutermost = false;
};
