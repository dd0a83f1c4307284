// Columns that stay empty, and the fields that may be meant for them.
#include "rf/output/import/named/questions.h"

#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/named/name_mapping.h"
#include "runtime/text/folding.h"

#include <algorithm>

// The rows keep these two texts themselves. An empty one means there is nothing to tell, so it
// adds no doubt.
void RFFileQuestions::askForFile(Asked& asked) const {
    for (const std::u16string* const doubt : {&m_rows.doubt, &m_rows.doubtAtEnd})
        if (!doubt->empty())
            asked.doubts.add(*doubt);
}

// Each entry pairs a column that got nothing with the fields that might fill it. Where a select
// can decide, the first of these fields serves as its example, so a list with isOnce set must not
// be empty.
void RFFileQuestions::askForForeign(Asked& asked) const {
    for (const auto& [column, foreign] : m_rows.foreign)
        asked.doubts.add(
            storedName(column) + u" stays empty, and may be one of these, which may belong to something else: " +
            rfListOfNames(foreign.fields) +
            (foreign.isOnce ? u". A select decides, as in: " + rfSelectAs(m_report, {{column, foreign.fields[0]}})
                            : u". No name tells which: a select without this column takes the rest"));
}

// "Artikel-Nr." is not known to be the key "nr".
void RFFileQuestions::askForKeys(Asked& asked) const {
    for (const int column : m_fields.empty) {
        const std::u16string key = storedName(column);
        // An identity column is numbered by the database, so it may stay empty without a question.
        const bool isNumbered = columnOf(column).flags.has(RFColumnFlag::identity);
        const auto isLike = [&](const std::u16string& stranger) { return rfEndsWithWord(stranger, key); };
        const auto like = std::ranges::find_if(m_strangers, isLike);
        if (!isKey(column))
            continue;
        // Many names end with "id", as "customer id" does, so a numbered key of that name would
        // fit nearly all of them. It gets no question here, and none from the branch below either,
        // as that leaves out numbered keys.
        if (like != m_strangers.end() && !(isNumbered && rfPlainName(key) == u"id"))
            asked.doubts.add(*like + u" may be the key " + key + u", and is left out. If it is: " +
                             rfSelectAs(m_report, {{column, *like}}));
        else if (!isNumbered && m_emptyColumns.has(m_report, column))
            asked.doubts.add(u"No field fits the key " + key + u", which stays empty. A select can name one, as in: " +
                             rfSelectAs(m_report, {{column, u"Number"}}));
    }
}

// Offers the name of the lists for the first empty column that is no key; further empty columns
// are not mentioned. Without such a name there is nothing to offer.
void RFFileQuestions::askForPart(Asked& asked) const {
    const auto empty = std::ranges::find_if(m_fields.empty, [this](int column) { return !isKey(column); });
    if (!m_rows.part.empty() && empty != m_fields.empty.end())
        asked.doubts.add(storedName(*empty) + u" stays empty, and may be what the file calls its lists, such as \"" +
                         m_rows.part + u"\". If it is: " + rfSelectAs(m_report, {{*empty, std::u16string(kRFNoName)}}));
}

// {"type": "customer", "id": 5, "name": "Ann"} among orders
void RFFileQuestions::askForOtherKind(Asked& asked) const {
    // Numbers are looked at before texts. The first field outside the keys gives the example for
    // the select, and the return ends both loops, so one call adds one doubt at most.
    for (const std::vector<Field>* const fields : {&m_fields.numbers, &m_fields.texts})
        for (const Field& field : *fields)
            if (m_hasKnownKind && !m_otherKind.empty() && !isKey(field.column))
                return asked.doubts.add(
                    ShrUpper(m_otherKind.substr(0, 1)) + m_otherKind.substr(1) +
                    u" has nothing for these columns, and may be a record of another kind. If it is none of these: " +
                    select(field, {{u"", true}}));
}
