// Exported functions: where the log goes.
#include "include/rowframe.h"
#include "runtime/log.h"

#include <list>
#include <mutex>
#include <string>

namespace {

class HostLog : public ShrLogAppender {
public:
    explicit HostLog(RFLog write) : m_write(write) {}
    void write(const ShrLogRecord& record) override {
        m_write(int32_t(record.severity), std::u16string(record.text).c_str());
    }

private:
    RFLog m_write;
};

} // namespace

void rfInitLog(RFLog write) {
    if (!write)
        return;
    // Whatever logs last, while the process ends, still finds them.
    static std::mutex mutex;
    static auto& logs = *new std::list<HostLog>;
    std::lock_guard lock(mutex);
    ShrAddLogAppender(logs.emplace_back(write));
}
