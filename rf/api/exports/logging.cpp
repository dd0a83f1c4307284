// Exported functions: the log.
#include "rf/api/entry.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/host_function.h"
#include "runtime/log.h"
#include "runtime/text/text.h"

#include <list>
#include <mutex>
#include <string>

namespace {

// Passes log records on to one function of the host. rfInitLog makes one for each function it is
// given.
class HostLog : public ShrLogAppender {
public:
    explicit HostLog(RFLog write) : m_write(write) {}
    void write(const ShrLogRecord& record) override {
        // The copy adds the ending zero and lives only until the call returns, so the host must
        // copy a text it wants to keep.
        m_write(int32_t(record.severity), std::u16string(record.text).c_str());
    }

private:
    const ShrHostFunction<RFLog> m_write;
};

} // namespace

void rfInitLog(RFLog write) {
    const RFExportedCall call;
    if (!write)
        return;
    // Never destroyed, because the log is still used while the process ends.
    static std::mutex mutex;
    // A list never moves its elements, so appenders added earlier keep their address when another
    // is added.
    static auto& logs = *new std::list<HostLog>;
    // Two threads may call at once, and both change the list.
    std::lock_guard lock(mutex);
    ShrAddLogAppender(logs.emplace_back(write));
}

int16_t rfStorageDump(RFWindow window, int32_t mark) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& report) {
        // The count is 64 bits wide and goes into the message as text.
        const auto bytes = int64_t(report.instance.columns->shownRows()->bytesUsed());
        ShrLog(ShrLogSeverity::info,
               rfFormatMessage(
                   u"Storage %ld: %ld rows shown, %ld filtered and %ld deleted in %s bytes.",
                   {mark, report.RowCount(), report.FilteredCount(), report.DeletedCount(), ShrIntegerText(bytes)}));
        return 0;
    });
}
