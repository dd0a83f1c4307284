#include "rf/engine/rows/changes/ledger.h"

#include "rf/engine/rows/changes/row_record.h"

#include <algorithm>

// A saving copy that deletes the row and inserts it again gets two numbers for it, one after the other.
bool RFRowAccount::hasTwin(size_t number, int32_t version) const {
    return number != 0 && !numbers.contains(number) && std::ranges::any_of(numbers, [&](const auto& known) {
               const auto [first, last] = std::minmax(known.second, version);
               return std::ranges::none_of(deletions,
                                           [&](int32_t deletion) { return first < deletion && deletion <= last; });
           });
}

void RFRowLedger::rowChanges(RFRow& row) {
    if (isKnownAsItIs(row)) {
        RFRowAccount& account = m_accounts[row.id];
        if (has(row, RFRowStanding::taken))
            account.taken = row.changes;
        else
            account.unanswered[row.changes] = m_store.versionOf(row);
        // Most full states are backups, and a program may change rows for days without saving them.
        constexpr size_t kMostVersions = 100;
        if (account.unanswered.size() > kMostVersions)
            account.unanswered.erase(account.unanswered.begin());
        m_standings[size_t(row.place)] = has(row, RFRowStanding::named) ? RFRowStanding::named : RFRowStanding();
    }
    m_lastVersion = std::max(m_lastVersion, ++row.changes);
}

void RFRowLedger::rowIsSaved(const RFRow& row) {
    if (!hasAccount(row.id))
        return;
    RFRowAccount& account = m_accounts[row.id];
    account.unanswered.clear();
    if (row.flags.has(RFRowFlag::written))
        account.outdated.insert(account.outdated.end(), account.came.begin(), account.came.end());
    account.came.clear();
}

void RFRowLedger::deletionIsSaved(const RFRow& row) {
    rowIsSaved(row);
    RFRowAccount& account = m_accounts[row.id];
    account.isGone = true;
    account.taken = has(row, RFRowStanding::taken) ? row.changes : RFRow::kNever;
}

void RFRowLedger::rowLeaves(const RFRow& row) {
    if (!account(row.id).isGone)
        m_accounts.erase(row.id);
    if (size_t(row.place) < m_standings.size())
        m_standings[size_t(row.place)] = {}; // another row gets the place
}

void RFRowLedger::allRowsLeave() {
    if (!m_standings.empty() && !m_store.reports().empty()) {
        const RFColumnTable& table = *m_store.reports().front();
        for (RFDataBuffer* buffer : const_cast<RFColumnTable&>(table).buffers())
            for (int index = 0; index < buffer->rowCount(); index++)
                if (const RFRow& row = buffer->row(index); has(row, RFRowStanding::sent) && row.isUnsaved())
                    m_givenUp.emplace(row.id, row.changes, rfRowDigest(table, m_store.versionOf(row)));
        for (const auto& [id, account] : m_accounts)
            for (const auto& [name, version] : account.unanswered)
                m_givenUp.emplace(id, name, rfRowDigest(table, version));
    }
    if (m_lastVersion > m_firstVersion)
        m_firstVersion = (lifeOf(m_lastVersion) + 1) * kVersionsOfLife;
    m_standings.clear();
    m_accounts.clear();
}

void RFRowLedger::columnsChange() {
    for (auto& [id, account] : m_accounts)
        account = {.isGone = account.isGone, .taken = account.taken};
}

void RFRowLedger::note(const RFRow& row, RFRowStanding standing) {
    if (size_t(row.place) >= m_standings.size())
        m_standings.resize(size_t(m_store.placeCount()));
    RFFlags<RFRowStanding>& known = m_standings[size_t(row.place)];
    if (standing == RFRowStanding::taken) {
        known = {RFRowStanding::named, standing};
        m_lastTaken = std::max(m_lastTaken, row.changes);
    } else if (standing != RFRowStanding::sent || !known.has(RFRowStanding::taken)) {
        known.set(standing);
    }
    // Once a row was sent, be it unchanged, a retrieve begins a new life.
    m_lastVersion = std::max(m_lastVersion, row.changes + (standing == RFRowStanding::sent));
}

void RFRowLedger::noteRequested(const RFRow& row) {
    note(row, RFRowStanding::sent);
    if (has(row, RFRowStanding::taken))
        return;
    RFRowAccount& account = m_accounts[row.id];
    if (row.flags.has(RFRowFlag::excluded) && account.requested != row.changes)
        account.deletions.push_back(row.changes);
    account.requested = row.changes;
}

int32_t RFRowLedger::taken(const RFRow& row) const {
    return has(row, RFRowStanding::taken) ? row.changes : account(row.id).taken;
}

std::optional<RFRowVersion> RFRowLedger::version(int32_t id, const RFRow* row, int32_t version) const {
    if (row && row->changes == version && isKnownAsItIs(*row))
        return m_store.versionOf(*row);
    const auto& earlier = account(id).unanswered;
    const auto found = earlier.find(version);
    return found == earlier.end() ? std::nullopt : std::optional(found->second);
}

const RFRowAccount& RFRowLedger::account(int32_t id) const {
    static const RFRowAccount kNone;
    const auto found = m_accounts.find(id);
    return found == m_accounts.end() ? kNone : found->second;
}

std::map<int32_t, int32_t> RFRowLedger::deletionsToTell() const {
    std::map<int32_t, int32_t> deletions;
    for (const auto& [id, account] : m_accounts)
        if (account.isGone && account.taken != RFRow::kNever)
            deletions[id] = account.taken;
    return deletions;
}

bool RFRowLedger::isGivenUpBySender(const RFRow& row) const {
    return has(row, RFRowStanding::taken) && lifeOf(row.changes) < lifeOf(m_lastTaken) && row.isUnsaved() &&
           !row.flags.has(RFRowFlag::written);
}

size_t rfRowDigest(const RFColumnTable& table, RFDigestOf what, const std::function<RFValueView(int column)>& valueOf) {
    RF_MI_DATA_BLOB stream;
    bool isEmpty = what == RFDigestOf::numbers;
    for (int column = 1; column < table.count(); column++) {
        const RFColumnDef& definition = table.columns[size_t(column)];
        const bool isNumber = definition.flags.has(RFColumnFlag::identity);
        if (!rfTravels(definition.type) || isNumber != (what == RFDigestOf::numbers))
            continue;
        isEmpty &= valueOf(column).isNull();
        rfWriteItem(stream, valueOf(column));
    }
    const std::vector<std::byte> bytes = stream.takeBytes();
    return isEmpty ? 0 : std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

size_t rfRowDigest(const RFColumnTable& table, const RFRowVersion& version) {
    const auto valueOf = [&](int column) { return version.values[size_t(column)].view(); };
    return version.exists() ? rfRowDigest(table, RFDigestOf::values, valueOf) : 0;
}
