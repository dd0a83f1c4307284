#include "rf/engine/rows/changes/ledger.h"

#include "platform/keyed_hash.h"
#include "rf/engine/rows/changes/receipts.h"
#include "rf/engine/rows/changes/row_record.h"
#include "rf/engine/rows/store/row_identity.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace {

// Keeps the last ones, for answers that come late, and all that have named a row: it keeps its name.
void append(std::vector<RFFormerCopy>& copies, const std::vector<RFFormerCopy>& later) {
    constexpr ptrdiff_t kMostCopies = 100;
    copies.insert(copies.end(), later.begin(), later.end());
    if (std::ssize(copies) <= kMostCopies)
        return;
    int32_t lastNamed = 0;
    const auto namesNone = [&](const RFFormerCopy& former) {
        return former.lastNumber <= std::exchange(lastNamed, std::max(lastNamed, former.lastNumber));
    };
    const auto last = copies.end() - kMostCopies;
    copies.erase(std::remove_if(copies.begin(), last, namesNone), last);
}

// Whoever has the row in one of these versions, and sends it, hears that it is saved.
void nameSenders(RFReceipts::Receipt& receipt, const RFRowOrigin& origin) {
    const RFRowLabel& label = origin.label;
    receipt.versions = {{label.copy, label.version}, {rfCopyDigest(label.copy), label.version}};
    receipt.messages = {{label.copy, origin.message}};
    if (!origin.isOfFile())
        return;
    receipt.versions[rfNameOfVersion(label.version)] = label.version;
    const uint64_t writer = origin.names()[1].copy;
    if (!origin.isEdited) // and all earlier versions of who wrote the file
        for (const uint64_t name : {writer, rfCopyDigest(writer)})
            receipt.versions[name] = label.version;
}

// The receipt has the sender's own values. What somebody else has set, here or in the table, is news for the sender,
// except in the columns by which the row is found.
void noteValues(RFReceipts::Receipt& receipt, const RFRow& row, const RFRowAccount& account, const RFColumnTable& table,
                bool isAsItCame) {
    const std::vector<RFValueType>& types = table.rows().columns();
    receipt.written.resize(types.size());
    for (int column = 1; column < int(types.size()); column++) {
        const bool isSet = isAsItCame && !account.filledIn.contains(column) && !account.overtaken.contains(column);
        const bool isOfSender = row.hasOriginal(column) && (isSet || rfIsKey(table.columns[size_t(column)]));
        if (rfTravels(types[size_t(column)]) && (receipt.isNew || isOfSender))
            receipt.written[size_t(column)] = row.item(column).view(types[size_t(column)]);
    }
    for (const auto& [column, made] : account.made)
        receipt.made[column] = RFReceipts::digestForMark({made.first, made.second});
    const bool isInserted = receipt.isNew && row.isNew();
    if (isAsItCame && (isInserted || RFRowIdentity(table).comparesUnchanged())) // nobody else can have changed them
        for (const int column : account.filledIn)
            receipt.made[column] = RFReceipts::digestForMark({RFValue(row.item(column).view(types[size_t(column)]))});
}

} // namespace

RFRowName rfNameOf(const RFRowLabel& row, const std::vector<RFFormerCopy>& formerCopies) {
    const auto first =
        std::ranges::find_if(formerCopies, [&](const RFFormerCopy& former) { return row.number <= former.lastNumber; });
    return {rfCopyDigest(first == formerCopies.end() ? row.copy : first->copy), row.number};
}

const std::vector<RFFormerCopy>& RFRowOrigin::senders() const {
    static const std::vector<RFFormerCopy> kNone;
    return line ? *line : kNone;
}

std::vector<RFRowLabel> RFRowOrigin::names() const {
    std::vector<RFRowLabel> names = {label};
    for (const RFFormerCopy& sender : std::views::reverse(senders()))
        if (sender.copy != label.copy && label.number <= sender.lastNumber)
            names.push_back({sender.copy, label.number, label.version});
    return names;
}

bool RFEarlierItems::has(int column, const RFValueView& value) const {
    return std::ranges::any_of(
        values, [&](const auto& each) { return each.first == column && rfIsSameValue(each.second, value); });
}

const RFValue* RFEarlierItems::before(int column, const RFValueView& now) const {
    const auto last = std::ranges::find_if(values.rbegin(), values.rend(), [&](const auto& each) {
        return each.first == column && !rfIsSameValue(each.second, now);
    });
    return last == values.rend() ? nullptr : &last->second;
}

RFRowLedger::~RFRowLedger() {
    if (!m_gone || !m_hasSentChanges)
        return;
    allRowsLeave();
    append(*m_gone, m_former);
}

void RFRowLedger::goOnFrom(const std::vector<RFFormerCopy>& copies) {
    m_former.clear();
    append(m_former, copies);
}

std::vector<RFFormerCopy> RFRowLedger::formerCopies() const {
    std::vector<RFFormerCopy> copies = m_former;
    if (m_gone)
        append(copies, *m_gone);
    return copies;
}

void RFRowLedger::rowChanges(RFRow& row) {
    const bool isFirst = isAsItWasOpened(row);
    if (isFirst) {
        m_accounts[row.id].seen = seenOfOthers(row);
        m_accounts[row.id].hasChanged = true;
        if (row.isNew() && account(row.id).origin) // others who have the file may have saved it as it was there
            noteEarlier(row);
    }
    if (isKnownAsItIs(row)) {
        RFItemAuthors authors = authorsOf(row);
        authors.erase(0); // a row that changes is not deleted any more
        m_accounts[row.id].authors = std::move(authors);
        if (has(row, RFRowStanding::sent) && row.changes > account(row.id).answered) {
            auto& unanswered = m_accounts[row.id].unanswered;
            unanswered[row.changes] = sentVersionOf(row);
            // Most full states are backups, and a program may change rows for days without saving them.
            constexpr size_t kMostVersions = 100;
            if (unanswered.size() > kMostVersions)
                unanswered.erase(unanswered.begin());
        }
        if (has(row, RFRowStanding::taken) && !saves) // its user may send it, too
            noteEarlier(row);
        m_standings[size_t(row.place)] = has(row, RFRowStanding::named) ? RFRowStanding::named : RFRowStanding();
    }
    row.changes += isFirst ? firstStep() : 1;
    m_lastVersion = std::max(m_lastVersion, row.changes);
}

void RFRowLedger::noteEarlier(const RFRow& row) {
    const RFSentVersion version = sentVersionOf(row);
    for (const int column : version.given)
        if (rfTravels(m_store.columns()[size_t(column)]))
            m_accounts[row.id].earlier.values.emplace_back(column, version.values[size_t(column)]);
    for (const auto& [column, blob] : version.blobs)
        if (rfBlobCell(row.item(column))->isChanged)
            m_accounts[row.id].earlier.blobs[column].push_back(rfBlobDigest(blob.read().value_or("")));
}

bool RFRowLedger::isAsItWasOpened(const RFRow& row) const {
    const std::optional<RFRowOrigin>& origin = account(row.id).origin;
    if (origin)
        return origin->way == RFRowOrigin::Way::opened && origin->changes == row.changes;
    return !account(row.id).hasChanged && !m_former.empty() && row.id <= m_former.back().lastNumber;
}

// A file may be opened twice, and its rows changed in other ways each time. No two such versions have the same number.
int32_t RFRowLedger::firstStep() {
    constexpr uint64_t kLongest = 1 << 16;
    return 1 + int32_t(name() % kLongest);
}

void RFRowLedger::itemIsSet(const RFRow& row, int column) {
    const auto found = m_accounts.find(row.id);
    if (found == m_accounts.end())
        return;
    RFRowAccount& account = found->second;
    account.contested.erase(column);
    if (row.isNew()) // it is another one now
        account.contested.clear();
    account.filledIn.erase(column);
    account.authors.erase(column);
    if (const auto shown = account.shown.extract(column))
        account.earlier.values.emplace_back(column, shown.mapped());
}

bool RFRowLedger::isChanged(const RFRow& row, int column) const {
    const RFBlobCell* const blob = rfIsBlob(m_store.columns()[size_t(column)]) ? rfBlobCell(row.item(column)) : nullptr;
    return row.hasOriginal(column) || (blob && blob->isChanged);
}

bool RFRowLedger::isChanged(const RFRow& row) const {
    for (int column = 1; column < int(m_store.columns().size()); column++) {
        const RFValueType type = m_store.columns()[size_t(column)];
        if (isChanged(row, column) &&
            (rfIsBlob(type) || !rfIsSameValue(row.item(column).view(type), row.original(column).view(type))))
            return true;
    }
    return false;
}

RFItemAuthor RFRowLedger::authorOf(const RFRow& row, int column) {
    const RFRowAccount& account = this->account(row.id);
    if (const auto told = account.authors.find(column); told != account.authors.end())
        return told->second;
    const bool isAsItCame = account.origin && account.origin->changes == row.changes;
    return isAsItCame ? RFItemAuthor{rfCopyDigest(account.origin->label.copy), account.origin->label.version}
                      : RFItemAuthor{rfCopyDigest(name()), row.changes};
}

RFItemAuthors RFRowLedger::authorsOf(const RFRow& row) {
    RFItemAuthors authors;
    if (row.flags.has(RFRowFlag::excluded))
        authors[0] = authorOf(row, 0);
    for (int column = 1; column < int(m_store.columns().size()); column++)
        if (row.isNew() || isChanged(row, column))
            authors[column] = authorOf(row, column);
    return authors;
}

bool RFRowLedger::wasHere(uint64_t author) {
    const std::vector<RFFormerCopy> former = formerCopies();
    return author == rfCopyDigest(name()) ||
           std::ranges::any_of(former, [&](const RFFormerCopy& each) { return author == rfCopyDigest(each.copy); });
}

RFSeenVersions RFRowLedger::seenOfOthers(const RFRow& row) const {
    RFSeenVersions seen = account(row.id).seen;
    if (!account(row.id).origin && isAsItWasOpened(row))
        seen.add({rfCopyDigest(m_former.back().copy), row.changes});
    return seen;
}

void RFRowLedger::itemIsFilledIn(const RFRow& row, int column) {
    if (const auto account = m_accounts.find(row.id); account != m_accounts.end())
        account->second.filledIn.insert(column);
}

void RFRowLedger::itemIsMade(const RFRow& row, int column, const RFValueView& given, const RFValueView& made) {
    const bool isSet = row.isNew() ? !given.isNull() : row.hasOriginal(column);
    if (const auto account = m_accounts.find(row.id); isSet && account != m_accounts.end())
        account->second.made[column] = {RFValue(given), RFValue(made)};
}

void RFRowLedger::keepReceipt(const RFRow& row, const ShrDbKeptPiece& within) {
    if (m_store.reports().empty() || !hasAccount(row.id))
        return;
    RFProcessReceipts receipts(RFReceipts::placeOf(*m_store.reports().front()), within);
    writeReceipts(row, receipts, [&](const RFRowOrigin& sender) {
        for (const RFRowLabel& label : sender.names()) // the refusal may have gone to an earlier copy of the sender
            if (const auto refused = m_refusals.find(label.copy); refused != m_refusals.end())
                std::erase_if(refused->second, [&](const auto& each) {
                    return each.first == label.number && each.second.version <= label.version;
                });
    });
    if (within) // it counts with the commit
        m_accounts[row.id].settled = row.changes;
}

void RFRowLedger::writeReceipts(const RFRow& row, RFReceiptStore& receipts,
                                const std::function<void(const RFRowOrigin&)>& isSavedFor) {
    const auto write = [&](const RFRowOrigin& sender) {
        if (writeReceipt(row, sender, receipts) && isSavedFor)
            isSavedFor(sender);
    };
    const RFRowAccount& account = this->account(row.id);
    if (account.origin)
        write(*account.origin);
    std::ranges::for_each(account.others, write);
}

// False when nothing was saved.
bool RFRowLedger::writeReceipt(const RFRow& row, const RFRowOrigin& origin, RFReceiptStore& receipts) {
    const RFRowAccount& account = this->account(row.id);
    if (origin.way == RFRowOrigin::Way::posted || m_store.reports().empty())
        return false;
    RFColumnTable& table = *m_store.reports().front();
    const bool isAsItCame = row.changes == origin.changes;
    if (row.flags.has(RFRowFlag::excluded) && row.isNew() && origin.isNew) {
        receipts.noteGivenUp(origin.name, isAsItCame ? origin.label : RFRowLabel{name(), row.id, row.changes});
        return false;
    }
    RFReceipts::Receipt receipt{.isDeletion = row.flags.has(RFRowFlag::excluded), .isAskedFor = isAsItCame};
    const auto known = origin.isNew ? receipts.find(origin.name) : std::nullopt;
    receipt.isNew = !receipt.isDeletion && origin.isNew && !(known && known->isNew);
    nameSenders(receipt, origin);
    if (!isAsItCame &&
        origin.way == RFRowOrigin::Way::opened) // the others who have the file do not know what was typed
        receipt.messages[name()] = m_message + 1;
    if (receipt.isNew && !row.isNew()) // it was found in the table, and the sender has not heard who has changed it
        receipt.messages[0] = 0;
    for (const auto& [column, author] : account.authors)
        if (!receipt.hasItem(column, author))
            receipt.items[rfNameOfItem(author.copy, column)] = author.version;
    if (!receipt.isDeletion)
        noteValues(receipt, row, account, table, isAsItCame);
    if (!row.isNew() && !isChanged(row)) // the table had all of it already, so that nothing was made of it now
        receipt.made.clear();
    for (int column = 1; receipt.isNew && !row.isNew() && column < table.count(); column++)
        if (const std::optional<int64_t> made = receipts.madeOf(origin.name, column); made && !isChanged(row, column))
            receipt.made[column] = *made; // by who has inserted the row
    receipt.key =
        RFReceipts::keyIn(table, [&](int column) { return row.item(column).view(m_store.columns()[size_t(column)]); });
    receipts.keep(origin.name, receipt);
    return true;
}

void RFRowLedger::rowIsSaved(const RFRow& row) {
    if (!hasAccount(row.id))
        return;
    RFRowAccount& account = m_accounts[row.id];
    account.unanswered.clear();
    account.earlier = {};
    if (row.flags.has(RFRowFlag::written)) {
        if (account.requested == row.changes) // nobody else needs to save this version
            account.answered = row.changes;
        for (const auto& [column, author] : authorsOf(row))
            account.savedAuthors[column] = author;
        if (std::exchange(account.settled, row.changes) != row.changes) // somebody may have deleted the row since
            keepReceipt(row);
        else
            RFReceipts::ofProcess().lookForCommits();
    }
    account.authors.clear();
    account.shown.clear();
    account.others.clear();
}

void RFRowLedger::deletionIsSaved(const RFRow& row) {
    rowIsSaved(row);
    RFRowAccount& account = m_accounts[row.id];
    if (account.origin && !account.isOthersToDelete(row) && !m_store.reports().empty()) {
        std::vector<RFValue> key;
        for (const int column : RFRowIdentity(*m_store.reports().front()).keys)
            key.emplace_back(row.original(column).view(m_store.columns()[size_t(column)]));
        // Where nobody has inserted the row, another one may have its key.
        const bool wasStored = !row.isNew() || !account.origin->isNew;
        deletions.emplace_back(account.origin->label, wasStored ? rfKeyDigest(key) : "");
    }
    account.isGone = !account.isForOthers(); // of those `deletions` tells
    account.savers = RFOtherSavers::none;
}

void RFRowLedger::rowLeaves(const RFRow& row) {
    if (!account(row.id).isGone)
        m_accounts.erase(row.id);
    if (size_t(row.place) < m_standings.size())
        m_standings[size_t(row.place)] = {}; // another row gets the place
}

void RFRowLedger::allRowsLeave() {
    for (const auto& [id, account] : m_accounts) {
        if (account.awaitsAnswer())
            m_givenUp.emplace(id, account.requested);
        for (const auto& [number, version] : account.unanswered)
            m_givenUp.emplace(id, number);
    }
    for (RFFormerCopy& former : m_former)
        former.lastNumber = 0;
    if (m_message > 0)
        append(m_former, {{name(), 0, m_message}});
    m_name = 0;
    m_message = 0;
    if (m_lastVersion > m_firstVersion)
        m_firstVersion = (lifeOf(m_lastVersion) + 1) * kVersionsOfLife;
    m_standings.clear();
    m_accounts.clear();
    untaken.clear();
}

void RFRowLedger::columnsChange() {
    for (auto& [id, account] : m_accounts)
        account = {.isGone = account.isGone, .origin = account.origin, .isLeftOut = account.isLeftOut};
}

uint64_t RFRowLedger::name() {
    if (m_name == 0)
        m_name = rfNewCopyName();
    return m_name;
}

std::optional<int32_t> RFRowLedger::ownNumber(const RFRowLabel& label) {
    if (label.copy == name())
        return label.number;
    for (const RFFormerCopy& former : formerCopies())
        if (former.copy == label.copy)
            return label.number <= former.lastNumber ? label.number : 0;
    return std::nullopt;
}

void RFRowLedger::note(const RFRow& row, RFRowStanding standing) {
    if (size_t(row.place) >= m_standings.size())
        m_standings.resize(size_t(m_store.placeCount()));
    RFFlags<RFRowStanding>& known = m_standings[size_t(row.place)];
    if (standing == RFRowStanding::taken)
        known = {RFRowStanding::named, standing};
    else if (standing != RFRowStanding::sent || !known.has(RFRowStanding::taken) || !saves)
        known.set(standing);
    m_hasSentChanges |= standing == RFRowStanding::sent;
    // Once a row was sent, even unchanged, the next retrieve begins with higher versions.
    m_lastVersion = std::max(m_lastVersion, row.changes + (standing == RFRowStanding::sent));
}

void RFRowLedger::noteOrigin(const RFRow& row, RFRowOrigin origin) {
    RFRowAccount& account = m_accounts[row.id];
    if (origin.isEdited)
        account.seen.add({rfCopyDigest(origin.label.copy), origin.label.version});
    account.origin = std::move(origin);
    account.origin->changes = row.changes;
    account.settled = RFRow::kNever;
    account.made.clear();
    account.filledIn.clear();
    account.overtaken.clear();
    account.overtakenBlobs.clear();
}

void RFRowLedger::noteOther(const RFRow& row, RFRowOrigin sender) {
    RFRowAccount& account = m_accounts[row.id];
    std::erase_if(account.others, [&](const RFRowOrigin& each) { return each.name == sender.name; });
    if (!account.origin)
        account.origin = std::move(sender);
    else if (account.origin->name != sender.name)
        account.others.push_back(std::move(sender));
}

void RFRowLedger::noteRequested(const RFRow& row) {
    note(row, RFRowStanding::sent);
    if (has(row, RFRowStanding::taken) && saves)
        return;
    RFRowAccount& account = m_accounts[row.id];
    account.requested = row.changes;
}

void RFRowLedger::refuse(const RFRowLabel& row, RFRowVersion found) {
    if (Refusal& known = m_refusals[row.copy][row.number]; row.version >= known.version)
        known = {row.version, std::move(found)};
}

const RFRowLedger::Refusal* RFRowLedger::refusal(const RFRowLabel& row) const {
    const std::map<int32_t, Refusal>& ofCopy = refusals(row.copy);
    const auto found = ofCopy.find(row.number);
    return found == ofCopy.end() ? nullptr : &found->second;
}

const std::map<int32_t, RFRowLedger::Refusal>& RFRowLedger::refusals(uint64_t copy) const {
    static const std::map<int32_t, Refusal> kNone;
    const auto found = m_refusals.find(copy);
    return found == m_refusals.end() ? kNone : found->second;
}

void RFRowLedger::forgetRefusals(uint64_t copy, const std::map<int32_t, bool>& named) {
    constexpr size_t kMostCopies = 1000; // most of them never come back
    if (m_refusals.size() > kMostCopies)
        m_refusals.clear();
    std::erase_if(m_refusals[copy], [&](const auto& row) { return !named.contains(row.first); });
}

void RFRowLedger::noteRefusal(const RFRow& row, int32_t version, const std::set<int>& contested) {
    RFRowAccount& account = m_accounts[row.id];
    account.answered = std::max(account.answered, version);
    // A colleague who was given the changes may save them yet.
    if (!row.isNew() && isKnownAsItIs(row))
        noteEarlier(row);
    account.earlier = row.isNew() ? RFEarlierItems() : earlierItems(row.id);
    std::erase_if(account.earlier.blobs, [&](const auto& each) { return !isChanged(row, each.first); });
    account.unanswered.erase(account.unanswered.begin(), account.unanswered.upper_bound(version));
    account.refused = row.changes;
    if (row.isNew()) // somebody has looked, once it is changed
        account.savers = RFOtherSavers::none;
    account.contested.insert(contested.begin(), contested.end());
    if (size_t(row.place) < m_standings.size())
        m_standings[size_t(row.place)] = RFRowStanding::named;
}

bool RFRowLedger::isRefused(const RFRow& row) const {
    const RFRowAccount& account = this->account(row.id);
    return account.refused == row.changes ||
           (!row.flags.hasAny({RFRowFlag::excluded, RFRowFlag::isNew}) &&
            std::ranges::any_of(account.contested, [&](int column) { return isChanged(row, column); }));
}

void RFRowLedger::passOverDeletion(RFRow& row) {
    row.flags.set(RFRowFlag::isNew);
    RFRowAccount& account = m_accounts[row.id];
    account.origin->way = RFRowOrigin::Way::taken;
    account.savers = RFOtherSavers::none;
}

std::optional<RFSentVersion> RFRowLedger::version(int32_t id, const RFRow* row, int32_t version) const {
    if (row && row->changes == version && isKnownAsItIs(*row))
        return sentVersionOf(*row);
    const auto& earlier = account(id).unanswered;
    const auto found = earlier.find(version);
    return found == earlier.end() ? std::nullopt : std::optional(found->second);
}

RFSentVersion RFRowLedger::sentVersionOf(const RFRow& row) const {
    RFSentVersion version{m_store.versionOf(row)};
    for (int column = 1; version.exists() && column < int(m_store.columns().size()); column++)
        if (!rfIsBlob(m_store.columns()[size_t(column)]) && (row.isNew() || row.hasOriginal(column)))
            version.given.push_back(column);
    return version;
}

RFEarlierItems RFRowLedger::earlierItems(int32_t id) const {
    RFEarlierItems items = account(id).earlier;
    const auto add = [](auto& known, const auto& value, auto isSame) {
        if (std::ranges::none_of(known, [&](const auto& each) { return isSame(each, value); }))
            known.push_back(value);
    };
    for (const auto& [number, version] : account(id).unanswered) {
        for (const int column : version.given)
            if (rfTravels(m_store.columns()[size_t(column)]))
                add(items.values, std::pair(column, version.values[size_t(column)]), [](const auto& a, const auto& b) {
                    return a.first == b.first && rfIsSameValue(a.second, b.second);
                });
        for (const auto& [column, blob] : version.blobs)
            add(items.blobs[column], rfBlobDigest(blob.read().value_or("")), std::equal_to());
    }
    return items;
}

const RFRowAccount& RFRowLedger::account(int32_t id) const {
    static const RFRowAccount kNone;
    const auto found = m_accounts.find(id);
    return found == m_accounts.end() ? kNone : found->second;
}

std::string rfBlobDigest(std::string_view bytes) {
    return cvKeyedHash("", bytes).substr(0, 32);
}
