// Two people edit and save the same table at random, and a plain model says what the database must have after each
// step.
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

#include <array>
#include <random>
#include <set>

namespace {

using Text = std::optional<std::string>;
enum Column { id = 1, name, note, times, body, extra, columnEnd };
using Values = std::array<Text, columnEnd>;
using Rows = std::map<std::string, Values>; // by key

enum class Keys { typed, counted, made };

// What a report may do.
struct Rules {
    int where = 0;
    bool isInPlace = false;
    Keys keys = Keys::typed;
};

// A row as somebody sees it: what the database had, and what it is to become.
struct Edited {
    Values base, now;
    std::array<bool, columnEnd> isChanged = {};
    bool isNew = false;

    bool hasOtherKey() const { return !isNew && now[id] != base[id]; }
    // A key that was set to what it was is no change.
    bool isModified() const { return isNew || hasOtherKey() || isChanged[name] || isChanged[note] || isChanged[body]; }
    void set(Column column, const std::string& value) {
        now[column] = value;
        isChanged[column] = true;
    }
};

// All or nothing. Every statement counts in "times", as the triggers do.
class Model {
public:
    Model(Rows& stored, const Rules& rules) : m_stored(stored), m_rows(stored), m_rules(rules) {}

    bool save(std::vector<Edited>& rows, std::vector<Edited>& deleted) {
        std::vector<Edited> result = rows;
        const bool isDone = std::ranges::all_of(deleted, [&](Edited& row) { return remove(row); }) &&
                            std::ranges::all_of(result, [&](Edited& row) { return !isMoved(row) || move(row); }) &&
                            std::ranges::all_of(result, [&](Edited& row) { return !row.isModified() || write(row); });
        if (!isDone)
            return false;
        for (Edited& row : result)
            if (row.isModified())
                row = {m_rows[*row.now[id]], m_rows[*row.now[id]]};
        rows = result;
        deleted.clear();
        m_stored = m_rows;
        return true;
    }

private:
    bool isMoved(const Edited& row) const { return !m_rules.isInPlace && row.hasOtherKey(); }
    Values* find(const Text& key) {
        const auto found = m_rows.find(key.value_or(""));
        return found == m_rows.end() ? nullptr : &found->second;
    }
    // The row, if it still is what the mode asks for, and not another one that has just got its key.
    Values* findBase(const Edited& row) {
        Values* const found = m_given.contains(*row.base[id]) ? nullptr : find(row.base[id]);
        for (const Column column : {name, note, times})
            if (found && (m_rules.where == 1 || (m_rules.where == 2 && row.isChanged[column])) &&
                (*found)[column] != row.base[column])
                return nullptr;
        return found;
    }
    bool mayWriteBlob(const Edited& row, const Values& found) const {
        return m_rules.where == 0 || !row.isChanged[body] || found[body] == row.base[body] ||
               found[body] == row.now[body];
    }
    static void count(Values& row) {
        if (row[times])
            row[times] = std::to_string(std::stoi(*row[times]) + 1);
    }

    bool remove(const Edited& row) { return findBase(row) && m_rows.erase(*row.base[id]); }
    bool move(Edited& row) {
        const Values* const found = findBase(row);
        if (!found || (*found)[extra] || !mayWriteBlob(row, *found) || m_rules.keys == Keys::counted)
            return false;
        for (const Column column : {name, note, times, body})
            if (!row.isChanged[column])
                row.now[column] = (*found)[column];
        return m_rows.erase(*row.base[id]);
    }
    bool write(Edited& row) {
        if (row.now[name] == "bad")
            return false;
        const bool isInserted = row.isNew || isMoved(row);
        if (isInserted) {
            if (find(row.now[id]))
                return false;
            Values& made = m_rows[*row.now[id]] = row.now;
            made[body].reset();
            made[extra].reset();
        } else if (row.hasOtherKey() || row.isChanged[name] || row.isChanged[note]) {
            const Values* const found = findBase(row);
            if (!found || (row.hasOtherKey() && find(row.now[id])))
                return false;
            Values changed = *found;
            for (const Column column : {id, name, note})
                if (row.isChanged[column])
                    changed[column] = row.now[column];
            count(changed);
            m_rows.erase(*row.base[id]);
            m_rows[*row.now[id]] = changed;
        } else if (m_rules.where != 0 && !findBase(row)) {
            return false;
        }
        if (isInserted || row.hasOtherKey())
            m_given.insert(*row.now[id]);
        else if (m_given.contains(*row.now[id]))
            return false;
        if (!row.isChanged[body] && !(isInserted && row.now[body]))
            return true;
        Values* const found = find(row.now[id]);
        if (!found || (!isInserted && !mayWriteBlob(row, *found)))
            return false;
        (*found)[body] = row.now[body];
        count(*found);
        return true;
    }

    Rows& m_stored;
    Rows m_rows;
    const Rules& m_rules;
    std::set<std::string> m_given; // keys that rows have got in this save
};

class Histories : public ReportTest {
protected:
    struct User {
        std::unique_ptr<ReportHost> host;
        std::unique_ptr<RFInstance> instance;
        std::unique_ptr<CVTransaction> transaction;
        std::vector<Edited> rows, deleted;
    };

    void TearDown() override {
        for (User& user : m_users)
            user.instance = nullptr;
    }

    std::u16string asText(std::u16string_view column) const {
        return isPostgres()  ? u"convert_from(" + std::u16string(column) + u", 'UTF8')"
               : isMariaDb() ? u"convert(" + std::u16string(column) + u" using utf8mb4)"
                             : u"cast(" + std::u16string(column) + u" as text)";
    }
    Rows stored() {
        Rows rows;
        std::istringstream lines(
            database.query(u"select id, name, note, times, " + asText(u"body") + u", extra from t"));
        for (std::string line; std::getline(lines, line);) {
            Values row;
            std::istringstream fields(line);
            std::string field;
            for (int column = id; column < columnEnd && std::getline(fields, field, '|'); ++column)
                row[size_t(column)] = field == "null" ? Text() : field;
            rows[*row[id]] = row;
        }
        return rows;
    }

    void makeTable(Keys keys);
    void open(User& user, const Rules& rules);
    void retrieve(User& user);
    void edit(User& user, const Rules& rules);
    void save(User& user, const Rules& rules);
    void play(unsigned seed, const Rules& rules);
    int pick(int count) { return std::uniform_int_distribution(0, count - 1)(m_random); }
    std::string fresh(const char* kind) { return kind + std::to_string(++m_count); }

    std::array<User, 2> m_users;
    Rows m_stored;
    std::mt19937 m_random;
    int m_count = 0;
    std::string m_log; // what happened so far
};
ROWFRAME_ON_EVERY_DATABASE(Histories);

void Histories::makeTable(Keys keys) {
    database.run(u"drop table if exists t");
    const std::u16string key = keys == Keys::typed     ? u"integer"
                               : keys == Keys::counted ? identityType()
                               : isPostgres()          ? u"varchar(40) default cast(gen_random_uuid() as varchar(40))"
                               : isMariaDb()           ? u"varchar(40) default (uuid())"
                                                       : u"varchar(40) default (lower(hex(randomblob(9))))";
    database.run(u"create table t (id " + key +
                 u" primary key, name varchar(40) check (name <> 'bad'), note varchar(40), times integer default 0, "
                 u"body " +
                 (isPostgres() ? u"bytea" : u"blob") + u", extra varchar(9))");
    const std::u16string_view trigger =
        isSqlite() ? u"create trigger tr after update on t begin update t set times = old.times + 1 where rowid = "
                     u"new.rowid; end"
        : isMariaDb() ? u"create trigger tr before update on t for each row set new.times = old.times + 1"
                      : u"create trigger tr before update on t for each row execute function counted()";
    const auto transaction = database.connect();
    if (isPostgres()) {
        ASSERT_TRUE(ShrDbExecuteImmediate(*transaction,
                                          u"create or replace function counted() returns trigger language plpgsql as "
                                          u"'begin new.times := old.times + 1; return new; end'"));
    }
    ASSERT_TRUE(ShrDbExecuteImmediate(*transaction, trigger) && ShrDbCommit(*transaction));
    for (User& user : m_users) {
        user.instance = nullptr;
        user.transaction = database.connect();
    }
}

void Histories::open(User& user, const Rules& rules) {
    const std::u16string_view key = rules.keys == Keys::typed     ? u"type=long"
                                    : rules.keys == Keys::counted ? u"type=long identity=yes"
                                                                  : u"type=char(40)";
    compile(
        u"column=(name=id dbname=\"t.id\" key=yes update=yes " + std::u16string(key) +
        u") column=(type=char(40) name=name dbname=\"t.name\" update=yes) column=(type=char(40) name=note "
        u"dbname=\"t.note\" update=yes) column=(type=long name=times dbname=\"t.times\" update=yes) "
        u"column=(type=blob name=body dbname=\"t.body\") retrieve=\"select id, name, note, times from t order by "
        u"id\" update=\"t\" updatekeyinplace=" +
        (rules.isInPlace ? u"yes" : u"no") + u" updatewhere=" + ShrIntegerText(rules.where) +
        u") detail(height=50) tableblob(band=detail id=5 table=\"t\" keyclause=\"id = :id\" filetype=\"img\" x=\"0\" "
        u"y=\"0\" width=\"9\" height=\"9\"");
    ASSERT_TRUE(instance);
    instance->report->SetTransaction(user.transaction.get());
    user.instance = std::move(instance);
    user.host = std::move(host);
    retrieve(user);
}

void Histories::retrieve(User& user) {
    ASSERT_EQ(user.instance->report->Retrieve(), int(m_stored.size()))
        << m_log << (messages.empty() ? "" : "\n" + messages.back());
    ASSERT_TRUE(ShrDbCommit(*user.transaction));
    user.rows.clear();
    user.deleted.clear();
    for (int row = 0; row < user.instance->columns->primary.rowCount(); ++row) {
        const Values& values = m_stored[ShrToUtf8(user.instance->columns->primary.item(row, id).asText())];
        user.rows.push_back({values, values});
    }
}

void Histories::edit(User& user, const Rules& rules) {
    RFColumnTable& columns = *user.instance->columns;
    const auto set = [&](int row, Column column, const std::string& text) {
        user.rows[size_t(row)].set(column, text);
        if (column == body)
            return columns.primary.changeBlob(row, body, text);
        columns.primary.SetItemKeepOriginal(row, column,
                                            *RFValue::parse(ShrFromUtf8(text), columns.columns[column].type));
    };
    const auto newKey = [&] {
        return rules.keys == Keys::typed     ? std::to_string(1 + pick(9))
               : rules.keys == Keys::counted ? std::to_string(++m_count + 1'000'000)
                                             : fresh("k");
    };
    const int count = int(user.rows.size()), action = pick(8);
    if (count == 0 || action == 0) {
        const int row = user.instance->report->InsertRow(0) - 1;
        user.rows.emplace_back().isNew = true;
        if (rules.keys == Keys::typed || (rules.keys == Keys::made && pick(2)))
            set(row, id, newKey());
        set(row, name, fresh("new"));
        return;
    }
    const int row = pick(count);
    if (action == 1) {
        const Edited& gone = user.rows[size_t(row)];
        if (!gone.isNew)
            user.deleted.push_back(gone);
        user.rows.erase(user.rows.begin() + row);
        ASSERT_EQ(user.instance->report->DeleteRow(row + 1), 1);
    } else if (action == 2) {
        if (!user.rows[size_t(row)].isNew || rules.keys == Keys::typed)
            set(row, id, newKey());
    } else if (action == 3) {
        set(row, body, fresh("body"));
    } else if (!user.rows[size_t(row)].isNew || action == 4) {
        set(row, action == 4 ? note : name, pick(20) ? fresh("text") : "bad");
    }
}

void Histories::save(User& user, const Rules& rules) {
    const bool isDone = user.instance->report->Update() == 0;
    ASSERT_TRUE(isDone ? ShrDbCommit(*user.transaction) : ShrDbRollback(*user.transaction)) << m_log;
    m_log += isDone ? " done" : " refused";
    const Rows now = stored();
    // The keys that the database made are found by their names, which come once.
    std::vector<Edited> rows = user.rows;
    for (Edited& row : rows) {
        if (!row.isNew)
            continue;
        row.now[times] = "0"; // nobody touched it, so the default counts
        const auto found =
            std::ranges::find_if(now, [&](const auto& entry) { return entry.second[name] == row.now[name]; });
        if (!row.now[id])
            row.now[id] = found == now.end() ? "none " + *row.now[name] : found->first;
    }
    Rows expected = m_stored;
    std::vector<Edited> deleted = user.deleted;
    ASSERT_EQ(Model(expected, rules).save(rows, deleted), isDone)
        << m_log << (messages.empty() ? "" : "\n" + messages.back());
    ASSERT_EQ(now, expected) << m_log;
    if (!isDone)
        return;
    m_stored = expected;
    user.rows = rows;
    user.deleted = deleted;
    for (size_t row = 0; row < rows.size(); ++row) {
        for (const Column column : {id, name, note, times}) {
            const RFValueView item = user.instance->columns->primary.item(int(row), column);
            ASSERT_EQ(item.isNull() ? Text() : ShrToUtf8(item.asText()), rows[row].now[column]) << m_log;
        }
    }
}

void Histories::play(unsigned seed, const Rules& rules) {
    m_random.seed(seed);
    m_log = "history " + std::to_string(seed) + ":";
    database.run(u"delete from t; insert into t " +
                 std::u16string(rules.keys == Keys::typed
                                    ? u"(id, name, note) values (1, 'one', 'x'), (2, 'two', null), (3, 'three', 'z')"
                                    : u"(name, note) values ('one', 'x'), ('two', null), ('three', 'z')"));
    m_stored = stored();
    for (User& user : m_users)
        open(user, rules);
    for (int step = 0; step < 25 && !HasFatalFailure(); ++step) {
        const int who = pick(2), action = pick(12);
        User& user = m_users[size_t(who)];
        m_log += who ? "\n  B" : "\n  A";
        if (action == 0) {
            m_log += " retrieves";
            retrieve(user);
        } else if (action == 1 && !m_stored.empty()) {
            m_log += " an outsider writes";
            database.run(
                u"update t set extra = " + std::u16string(pick(2) ? u"'x'" : u"null") + u" where name = '" +
                ShrFromUtf8(std::next(m_stored.begin(), pick(int(m_stored.size())))->second[name].value_or("")) + u"'");
            m_stored = stored();
        } else if (action < 5) {
            m_log += " saves:";
            save(user, rules);
        } else {
            edit(user, rules);
            m_log += " edits";
        }
    }
}

TEST_P(Histories, TheDatabaseHasWhatEachSaveSays) {
    const char* const wanted = std::getenv("ROWFRAME_HISTORIES");
    const int histories = wanted ? std::atoi(wanted) : 90;
    for (const Keys keys : {Keys::typed, Keys::counted, Keys::made}) {
        makeTable(keys);
        for (int seed = 0; seed < histories / 3 && !HasFatalFailure(); ++seed)
            play(unsigned(seed), {seed % 3, seed / 3 % 2 == 1, keys});
    }
}

} // namespace
