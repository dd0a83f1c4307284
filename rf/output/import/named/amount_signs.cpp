/*
 * Works out, for one row at a time, which field has the amount and whether it must be put below or
 * above 0. findSources turns the parts of the select's answer into sources of the target; it has
 * to run before the methods that go through these sources for the row that m_rows stands on. A
 * sign of 0 leaves the amount as it is written. Where one row is not enough to tell what a minus
 * means, signsBeside counts the amounts of the whole file, once for each pair of fields, and the
 * counts are shared through m_signs.
 */
#include "rf/output/import/named/amount_signs.h"

#include "rf/output/import/named/book_sides.h"
#include "rf/output/import/named/name_mapping.h"
#include "runtime/text/characters.h"
#include "runtime/text/folding.h"
#include "runtime/text/number_input.h"

#include <algorithm>

using Source = RFImportTarget::Source;

// Looks for a digit other than 0 instead of converting: "0.05" is an amount, while "0.00" and a
// blank field are none.
static bool isNotZero(std::u16string_view amount) {
    return shrWithPlainSigns(amount).find_first_of(u"123456789") != std::u16string::npos;
}

bool RFAmountSigns::findSources(RFImportTarget& target) const {
    for (const auto& [text, isTaken] : target.said->parts) {
        // The last equals sign splits the part: "State=FAILED" gives the field "State" and the
        // word "FAILED". Without one, `equals` is the length of the text. `known` is the count
        // before this part, so an unchanged size later on means that no field matched it.
        const size_t equals = std::min(text.rfind(u'='), text.size()), known = target.sources.size();
        const std::u16string heading = rfPlainName(text), beside = rfPlainName(text.substr(0, equals));
        // Goes on after a match, so a part gives one source for each field whose name fits. The
        // whole text is compared first; only then is it split into field and word.
        for (size_t other = 0; other < m_rows.names.size() && !text.empty(); ++other)
            if (const std::u16string name = rfPlainName(m_rows.names[other]); name == heading && target.isNumber)
                target.sources.push_back({Source::Kind::amount, other, {}, isTaken});
            else if (name == heading && target.isMoment && !isTaken)
                target.sources.push_back({Source::Kind::timeBeside, other, {}, isTaken});
            else if (equals < text.size() && name == beside)
                target.sources.push_back({Source::Kind::wordBeside, other, text.substr(equals + 1), isTaken});
        const RFDecimal number = isTaken ? RFDecimal::null() : RFDecimal::fromText(text);
        // Only a whole number that is no heading is added, so "1000" counts and "1.5" does not.
        // With several of them the last one stays.
        if (target.sources.size() == known && target.isNumber && number.units() && number.scale() == 0) {
            target.added = *number.units();
            continue;
        }
        if (target.sources.size() == known && target.isNumber && rfTellsSideBehind(text))
            target.sources.push_back({Source::Kind::wordBehind, target.field, text, isTaken});
        // A text or a day does without a part that matches nothing; a number does not.
        if (target.sources.size() == known && !text.empty() && target.isNumber)
            return false;
    }
    return true;
}

// One that says only what the signs say tells nothing: all amounts beside "credit" have a minus, and none beside
// "debit".
bool RFAmountSigns::tellsSides(size_t side, size_t amount) {
    const RFFieldFacts::Values& words = m_facts.of(side);
    if (words.hasWords || !rfTellsSide(m_rows.names[side], m_rows.trimmed(side), words.hasTaken && words.hasGiven))
        return false;
    bool hasOwnSigns = true, hasGiven = false;
    // For example, a field with only "credit" and blanks, and a plain "20.00" beside a blank.
    if (const ByWord& all = signsBeside(amount, side); !words.hasTaken && all.contains(u"") && all.at(u"").plain > 0)
        return false; // where nothing stands, it may have gone out
    for (const auto& [word, signs] : signsBeside(amount, side))
        if (const std::optional<bool> isTaken = rfIsTaken(word)) {
            // Stays true while no amount beside a debit word has a sign and each one beside a
            // credit word has. With "5.00" beside "debit" and "-7.00" beside "credit" the words
            // add nothing. Words that rfIsTaken does not know are passed over.
            hasOwnSigns &= (*isTaken ? signs.withSign : signs.plain) == 0;
            hasGiven |= !*isTaken;
        }
    return !hasOwnSigns || !hasGiven;
}

// Of all amounts that are not 0.
const RFAmountSigns::ByWord& RFAmountSigns::signsBeside(size_t amount, size_t side) {
    // A map keeps its entries in place, so the returned reference stays valid when other pairs are
    // added.
    const auto [known, isNew] = m_signs.try_emplace({amount, side});
    ByWord& signs = known->second;
    if (isNew)
        m_facts.readAgain([&](const RFNamedRows& rows) {
            // The entry is made before the amount is looked at, so that a column of zeros has one
            // too, which tellsDebts relies on. A field beside itself has all its amounts under the
            // empty word.
            Signs& beside = signs[side == amount ? u"" : shrFolded(rows.trimmed(side))];
            const std::u16string_view text = rows.trimmed(amount);
            if (isNotZero(text))
                ++(rfHasSign(text) ? beside.withSign : beside.plain);
        });
    return signs;
}

bool RFAmountSigns::hasAmount(size_t field) const {
    return isNotZero(m_rows.trimmed(field));
}

bool RFAmountSigns::hasOpposite(size_t field) const {
    for (size_t other = 0; other < m_rows.names.size(); ++other)
        if (hasAmount(other) && rfArePair(m_rows.names[field], m_rows.names[other]))
            return true;
    return false;
}

bool RFAmountSigns::isLeftOutBeside(const RFImportTarget& target) const {
    const auto isIt = [this](const Source& source) {
        return source.isTaken && source.kind == Source::Kind::wordBeside &&
               rfIsAsSaid(m_rows.trimmed(source.field), source.word);
    };
    return !target.isNumber && std::ranges::any_of(target.sources, isIt);
}

std::u16string RFAmountSigns::withTime(const RFImportTarget& target) const {
    // Day and time must both be filled in this row, or else the result is empty.
    for (const Source& source : target.sources)
        if (const std::u16string_view day = m_rows.trimmed(target.field), time = m_rows.trimmed(source.field);
            source.kind == Source::Kind::timeBeside && !day.empty() && !time.empty())
            return std::u16string(day) + u' ' + std::u16string(time);
    return {};
}

std::u16string_view RFAmountSigns::textOf(const RFImportTarget& target) const {
    std::u16string_view text = m_rows.trimmed(target.field);
    // Only a blank field gives way to another. A "0.00" stays here, whereas `find` goes on to the
    // field that has an amount.
    for (const Source& source : target.sources)
        if (text.empty() && source.isAmount())
            text = m_rows.trimmed(source.field);
    return text;
}

RFAmountSigns::Amount RFAmountSigns::find(const RFImportTarget& target) {
    Amount amount{target.field};
    if (!target.isNumber)
        return amount;
    const auto isSide = [this](size_t side) { return rfIsTaken(m_rows.trimmed(side)).has_value(); };
    // The first side with a known word decides, even if it says credit, which leaves the sign at
    // 0. The sources come afterwards and may replace this sign.
    if (const auto side = std::ranges::find_if(target.sides, isSide);
        side != target.sides.end() && rfIsTaken(m_rows.trimmed(*side)) == true)
        amount.sign = signOfTaken(amount.field, *side);
    std::optional<size_t> unknown; // its word is not among those that the select has
    bool isKnown = false;
    for (const auto& [kind, field, word, isTaken] : target.sources) {
        const std::u16string_view text = m_rows.trimmed(field);
        if (kind == Source::Kind::wordBehind) {
            amount.sign = signByWordBehind(field, word, isTaken);
        } else if (kind == Source::Kind::amount && hasAmount(field)) {
            // A zero in the first field is no conflict: "0.00" and "12.00" give the second, "5.00"
            // and "12.00" refuse the row.
            if (hasAmount(amount.field)) {
                amount.obstacle =
                    (u" has two amounts: " + std::u16string(m_rows.trimmed(amount.field)) + u" and ").append(text);
                amount.isNone = true;
                return amount;
            }
            // Replaces field and sign together, for a sign found so far belonged to the other
            // field. Words that come later are then applied to the new field.
            amount = {field, isTaken ? signOfTaken(field, field) : 0};
        } else if (kind == Source::Kind::wordBeside && rfIsAsSaid(text, word)) {
            // One match is enough: when the select names two words of a field, the one that does
            // not fit must not get the row refused.
            isKnown = true;
            amount.sign = isTaken ? signOfTaken(amount.field, field) : 0;
        } else if (kind == Source::Kind::wordBeside && !(text.empty() && isTaken)) { // beside "Debit" it may be blank
            unknown = field;
        }
    }
    if (unknown && !isKnown && hasAmount(amount.field))
        refuseWord(amount, target, *unknown);
    // Comes last, since it only concerns an amount in the target's own field whose sign nothing
    // else has settled.
    if (amount.field == target.field && amount.sign == 0 && rfHasSign(m_rows.trimmed(amount.field)) &&
        tellsDebts(target))
        amount.sign = 1;
    return amount;
}

// A statement of a credit card may count what one owes: all that was paid in has a minus, and nothing that went out.
bool RFAmountSigns::tellsDebts(const RFImportTarget& target) {
    const auto signsOf = [this](size_t field) { return signsBeside(field, field).at(u""); };
    const auto isOut = [](const Source& source) { return source.isTaken && source.isAmount(); };
    const auto out = std::ranges::find_if(target.sources, isOut);
    // With "-100.00" paid in and "30.00" gone out, the minus means paid in. A single plain amount
    // in the first field speaks against it, and a second field without amounts proves nothing.
    return out != target.sources.end() && signsOf(target.field).plain == 0 && signsOf(out->field).withSign == 0 &&
           signsOf(out->field).plain > 0;
}

void RFAmountSigns::refuseWord(Amount& amount, const RFImportTarget& target, size_t side) const {
    const std::u16string word(m_rows.trimmed(side)), &name = m_rows.names[side];
    if (word.empty()) {
        amount.obstacle = u" has an amount, and nothing in " + name + u" tells whether it went out";
        return;
    }
    // Works on a copy, so the target keeps its answer. The word is added as one more part, such as
    // "State=PENDING", and counts as gone out when rfMayGoOut cannot tell.
    RFSelectAnswer more = *target.said;
    const bool isTaken = rfMayGoOut(word).value_or(true);
    more.parts.push_back({name + u'=' + word, isTaken});
    amount.obstacle = u" has \"" + word + u"\" in " + name +
                      u", and the select does not say whether that went out. If it " +
                      (isTaken ? u"did: " : u"came in: ");
    amount.answer = more.name();
}

// "200.00CR" was paid in where the others have nothing behind them, or the other way round.
int RFAmountSigns::signByWordBehind(size_t amount, std::u16string_view word, bool isTaken) {
    const std::u16string_view known = rfSideBehind(m_rows.trimmed(amount)).word;
    // If the select names "CR" as paid in, a bare "200.00" gets -1 here and "200.00CR" stays as it
    // is. If it names "DR" as gone out, "50.00DR" gets -1 below and a bare "50.00" gets 0.
    if (known.empty())
        return isTaken ? 0 : signOfTaken(amount, amount);
    return isTaken && ShrEqualsIgnoringCase(known, word) ? -1 : 0;
}

// "-5.00" and "5.00CR" say themselves what they are, but for a payment that was cancelled: it has a minus where most
// others have none.
int RFAmountSigns::signOfTaken(size_t amount, size_t side) {
    const std::u16string text(m_rows.trimmed(amount));
    if (!rfHasSign(text))
        return rfIsBareAmount(text) ? -1 : 0;
    // Three plain amounts and one "-5.00" beside the same word give 1 for the latter. With as many
    // signed as plain ones the result is 0, and the minus stands.
    const ByWord& all = signsBeside(amount, side);
    const auto signs = all.find(side == amount ? u"" : shrFolded(m_rows.trimmed(side)));
    return signs != all.end() && signs->second.plain > signs->second.withSign ? 1 : 0;
}
