/*
 * Reads, describes, changes and writes the attributes of report objects by means of tables. Each
 * row of a table names an attribute and its codec, a set of functions that handle one kind of
 * member through an untyped pointer. RFAttributeTable finds the row by name, checks what the row
 * permits, gets the member from the object and hands it to the codec. Parsing a definition,
 * modifying a running report, describing and writing thus share the same rows. The member must
 * have the type its codec expects, as nothing checks it at run time.
 */
#include "rf/engine/definition/attributes/attributes.h"

#include "rf/engine/definition/mistakes.h"
#include "rf/engine/definition/object.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/text/hash.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <bit>
#include <bitset>

namespace rfattribute {

namespace {

bool parseProperty(RFCompileContext& context, const RFAttribute& attribute, void* member) {
    auto property =
        attribute.plain ? context.readPlainProperty() : context.readProperty(attribute.kind, attribute.axis);
    // No result means a mistake; a result that holds no property is a valid answer and is treated
    // below.
    if (!property)
        return false;
    if (*property || !context.isModifying()) // a request without a value takes nothing away
        at<RFProperty>(member) = std::move(*property);
    return true;
}

void describeProperty(RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
    context.answerProperty(at<RFProperty>(member).get(), attribute.fallbackText);
}

void writeProperty(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* member) {
    // A required attribute has to appear in the text, so an unset one is written with empty
    // quotes.
    if (attribute.required && !at<RFProperty>(member))
        return writer.quoted(name, u"");
    // When the writer wants the values that count, an unset integer is written with its fallback,
    // in words if the table has a text for it.
    if (!at<RFProperty>(member) && writer.writesWhatCounts && attribute.kind == RFExprKind::longInteger)
        return writer.quoted(name, attribute.fallbackText.empty() ? ShrIntegerText(attribute.fallback)
                                                                  : std::u16string(attribute.fallbackText));
    writer.property(name, at<RFProperty>(member).get());
}

bool parseText(RFCompileContext& context, const RFAttribute&, void* member) {
    auto text = context.readText();
    // The member is changed only after the text was read, so a failed read leaves the old value.
    if (text)
        at<std::u16string>(member) = std::move(*text);
    return text.has_value();
}

void describeText(RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
    const auto& text = at<std::u16string>(member);
    // Empty text counts as unset and is answered with the fallback, which is not escaped.
    if (text.empty())
        return context.answerText(attribute.fallbackText);
    context.answerText(attribute.escaped ? rfSyntaxEscapeText(text) : text);
}

void writeText(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* member) {
    // Empty text is left out, except where the attribute is required or its fallback is to be
    // written.
    if (attribute.writesFallback || attribute.required || !at<std::u16string>(member).empty())
        writer.quoted(name, at<std::u16string>(member));
}

bool parseWord(RFCompileContext& context, const RFAttribute&, void* member) {
    auto word = context.readWord();
    if (word)
        at<std::u16string>(member) = std::move(*word);
    return word.has_value();
}

void writeWord(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
    if (rfIsPlainName(at<std::u16string>(member))) // one in quotes is the column's: the table has it
        writer.word(name, at<std::u16string>(member));
}

// Passes a missing text on as a missing number, so the caller needs just one check.
std::optional<int32_t> integerInText(const std::optional<std::u16string>& text) {
    auto value = text ? RFValue::parse(*text, RFValueType::longInteger) : std::nullopt;
    return value ? std::optional(value->view().longInteger) : std::nullopt;
}

template <typename Number>
bool parseInteger(RFCompileContext& context, const RFAttribute& attribute, void* member) {
    auto value = context.readInteger();
    // A number in quotes is accepted only in a definition, not in a request to a running report.
    if (!value && attribute.quotable && !context.isModifying())
        value = integerInText(context.readText());
    const RFRange& range = context.isModifying() ? attribute.modifyRange : attribute.range;
    // The cast there and back refuses numbers that do not fit the member. For int16_t, 40000 turns
    // into -25536 and is refused. For uint32_t, -1 comes back as -1 and passes if the range allows
    // it.
    if (!value || !range.contains(*value) || int32_t(Number(*value)) != *value)
        return false;
    at<Number>(member) = Number(*value);
    return true;
}

template <typename Number>
void describeInteger(RFDescribeContext& context, const RFAttribute&, const void* member) {
    context.answerInteger(int64_t(at<Number>(member)));
}

// A value equal to the fallback is left out, since reading the text again gives the fallback
// anyway, unless the row asks for it to be written.
bool isWritten(const RFAttribute& attribute, int64_t value) {
    return attribute.writesFallback || value != attribute.fallback;
}

template <typename Number>
void writeInteger(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* member) {
    if (isWritten(attribute, int64_t(at<Number>(member))))
        writer.integer(name, int64_t(at<Number>(member)));
}

// Several attributes may share one word: only the bits of this one change.
template <typename Word>
void setBit(const RFAttribute& attribute, void* member, bool on) {
    Word& word = at<Word>(member);
    word = on ? Word(word | attribute.bit) : Word(word & ~attribute.bit);
}

template <typename Word>
bool hasBit(const RFAttribute& attribute, const void* member) {
    return (at<Word>(member) & attribute.bit) != 0;
}

bool readSwitch(RFCompileContext& context, auto apply) {
    auto value = context.readInteger();
    if (value)
        apply(*value != 0);
    return value.has_value();
}

bool readYesNo(RFCompileContext& context, auto apply) {
    auto value = context.readBoolean();
    if (value)
        apply(*value);
    return value.has_value();
}

void writeSwitch(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, bool on) {
    // The switch is compared as 0 or 1, so the fallback of such an attribute has to be one of
    // these.
    if (isWritten(attribute, on))
        writer.word(name, on ? u"1" : u"0");
}

void writeYesNo(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, bool on) {
    if (isWritten(attribute, on))
        writer.word(name, on ? u"yes" : u"no");
}

// Returns the matching keyword from the row, ignoring case, or null. Some keywords are valid in a
// definition but not in a request, and these are refused while modifying.
const RFKeyword* readKeyword(RFCompileContext& context, const RFAttribute& attribute) {
    auto word = context.readWord();
    if (!word)
        return nullptr;
    auto found = std::find_if(attribute.words.begin(), attribute.words.end(),
                              [&](const RFKeyword& keyword) { return ShrEqualsIgnoringCase(keyword.word, *word); });
    return found == attribute.words.end() || (context.isModifying() && !found->isForRequests) ? nullptr : &*found;
}

template <typename Number>
bool parseChoice(RFCompileContext& context, const RFAttribute& attribute, void* member) {
    const RFKeyword* keyword = readKeyword(context, attribute);
    if (keyword)
        at<Number>(member) = Number(keyword->value);
    return keyword != nullptr;
}

std::u16string_view wordOf(const RFAttribute& attribute, int value) {
    // The first keyword with the value wins. Where two words mean the same value, both can be read
    // but the earlier one is written and described.
    for (const RFKeyword& keyword : attribute.words)
        if (keyword.value == value)
            return keyword.word;
    return attribute.fallbackText;
}

template <typename Number>
void describeChoice(RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
    context.answerText(wordOf(attribute, int(at<Number>(member))));
}

template <typename Number>
void writeChoice(RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* member) {
    if (int value = int(at<Number>(member)); isWritten(attribute, value))
        writer.word(name, wordOf(attribute, value));
}

} // namespace

// The one codec here with a fourth function, through which expressions are found. The others leave
// it null, so callers test it before use.
const RFAttributeCodec kProperty = {parseProperty, describeProperty, writeProperty,
                                    [](const RFAttribute& attribute, void* member, const RFPropertyVisitor& visit) {
                                        visit(at<RFProperty>(member), attribute);
                                    }};
const RFAttributeCodec kText = {parseText, describeText, writeText};
// Described like text, but read and written as a bare word.
const RFAttributeCodec kWord = {parseWord, describeText, writeWord};

template <typename Number>
const RFAttributeCodec NumberCodecs<Number>::integer = {parseInteger<Number>, describeInteger<Number>,
                                                        writeInteger<Number>};

template <typename Word>
const RFAttributeCodec NumberCodecs<Word>::flag = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* member) {
        return readSwitch(context, [&](bool on) { setBit<Word>(attribute, member, on); });
    },
    [](RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
        context.answerText(hasBit<Word>(attribute, member) ? u"1" : u"0");
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* member) {
        writeSwitch(writer, name, attribute, hasBit<Word>(attribute, member));
    }};

template <typename Word>
const RFAttributeCodec NumberCodecs<Word>::yesNoFlag = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* member) {
        return readYesNo(context, [&](bool on) { setBit<Word>(attribute, member, on); });
    },
    [](RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
        context.answerYesNo(hasBit<Word>(attribute, member));
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* member) {
        writeYesNo(writer, name, attribute, hasBit<Word>(attribute, member));
    }};

// For a member that is a bool of its own, so no bit of the attribute is involved.
const RFAttributeCodec kYesNo = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        return readYesNo(context, [&](bool on) { at<bool>(member) = on; });
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) { context.answerYesNo(at<bool>(member)); },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* member) {
        writeYesNo(writer, name, attribute, at<bool>(member));
    }};

template <typename Number>
const RFAttributeCodec NumberCodecs<Number>::choice = {parseChoice<Number>, describeChoice<Number>,
                                                       writeChoice<Number>};

template <typename Word>
int bitsOf(const RFAttribute& attribute, const void* member) {
    // The bits stay at their place in the word, so keyword values must be given in place too, not
    // shifted down.
    return int(at<Word>(member) & attribute.bit);
}

template <typename Word>
const RFAttributeCodec NumberCodecs<Word>::choiceOfBits = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* member) {
        const RFKeyword* keyword = readKeyword(context, attribute);
        if (keyword)
            at<Word>(member) = Word((at<Word>(member) & ~attribute.bit) | uint32_t(keyword->value));
        return keyword != nullptr;
    },
    [](RFDescribeContext& context, const RFAttribute& attribute, const void* member) {
        context.answerText(wordOf(attribute, bitsOf<Word>(attribute, member)));
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* member) {
        if (int value = bitsOf<Word>(attribute, member); isWritten(attribute, value))
            writer.word(name, wordOf(attribute, value));
    }};

// The templates are defined in this file only, so each number type used by a table needs its line
// here, or linking fails.
template struct NumberCodecs<int16_t>;
template struct NumberCodecs<uint16_t>;
template struct NumberCodecs<int32_t>;
template struct NumberCodecs<uint32_t>;
template struct NumberCodecs<uint64_t>;

} // namespace rfattribute

namespace {

// Takes a token that is no value, unless the next statement of the request begins with it.
void skipValue(ShrTokenizer& scanner) {
    // Looks before taking: a column number or the end is left for whoever reads on.
    ShrTokenClass next = scanner.peek();
    if (next == ShrTokenClass::columnNumber || next == ShrTokenClass::end)
        return;
    auto token = scanner.next(next);
    // A star, a word with a dot, or one of the three verbs begins a statement. After a bad value,
    // "name.color" is put back and read next, while a stray "abc" is swallowed.
    bool beginsStatement =
        token == u"*" || (next == ShrTokenClass::word &&
                          (token->find(u'.') != token->npos || ShrEqualsIgnoringCase(*token, u"create") ||
                           ShrEqualsIgnoringCase(*token, u"destroy") || ShrEqualsIgnoringCase(*token, u"table")));
    if (beginsStatement)
        scanner.unget();
}

} // namespace

// Flattens the sections into entries and builds a hash table over them. Slots and m_withProperties
// point into m_entries, so all entries must be there before the first pointer is taken, and none
// may be added later.
RFAttributeTable::RFAttributeTable(std::vector<RFAttributeSection> sections) : m_sections(std::move(sections)) {
    for (const RFAttributeSection& section : m_sections) {
        for (const RFAttribute& attribute : section.rows) {
            std::u16string prefix(section.prefix);
            // An attribute is found by its name but may be written in another spelling; both get
            // the prefix of the section.
            std::u16string_view spelling = attribute.spelling.empty() ? attribute.name : attribute.spelling;
            m_entries.push_back(
                {&attribute, &section, prefix + std::u16string(attribute.name), prefix + std::u16string(spelling)});
            m_requiredCount += attribute.required;
        }
    }
    // A power of two, so that a mask can replace the remainder, and more than twice the number of
    // entries, so that searches meet an empty slot. 10 entries ask for 21 and get 32 slots.
    m_slots.resize(std::bit_ceil(2 * m_entries.size() + 1));
    for (const Entry& entry : m_entries) {
        // If a name occurs twice, slotOf returns the slot already taken and the first entry stays
        // the one that is found.
        if (size_t slot = slotOf(entry.name); !m_slots[slot])
            m_slots[slot] = &entry;
        if (entry.attribute->codec->forEachProperty)
            m_withProperties.push_back(&entry);
    }
}

// Returns the slot that holds the name or, if there is none, the empty slot where it would go. It
// steps to the next slot on a collision and wraps at the end; without an empty slot it would not
// end.
size_t RFAttributeTable::slotOf(std::u16string_view name) const {
    size_t slot = ShrHashText(name) & (m_slots.size() - 1);
    while (m_slots[slot] && !ShrIsSameText(m_slots[slot]->name, name))
        slot = (slot + 1) & (m_slots.size() - 1);
    return slot;
}

const RFAttributeTable::Entry* RFAttributeTable::find(std::u16string_view name) const {
    constexpr size_t kLongestName = 80;
    char16_t lowered[kLongestName];
    // Names longer than the local array, over 80 characters, count as unknown. Working on the
    // stack spares an allocation for each lookup.
    if (name.size() > kLongestName)
        return nullptr;
    std::transform(name.begin(), name.end(), lowered,
                   [](char16_t c) { return c >= u'A' && c <= u'Z' ? char16_t(c + 32) : c; });
    // An empty slot holds null, which is the answer for an unknown name.
    return m_slots[slotOf({lowered, name.size()})];
}

std::pair<const RFAttribute*, void*> RFAttributeTable::memberOf(RFObject& object, std::u16string_view name) const {
    const Entry* entry = find(name);
    // Both are null for an unknown name. A known attribute can still come with a null member, when
    // the object has no place for it.
    return {entry ? entry->attribute : nullptr, entry ? entry->memberOf(object) : nullptr};
}

// Reads what follows a name, in the order of the syntax: index, equals sign, value. On false the
// caller has to stop, as part of the text has been taken.
bool RFAttributeTable::parseValue(RFCompileContext& context, const Entry& entry, RFObject& object) {
    const RFAttribute& attribute = *entry.attribute;
    if (attribute.takesIndex && !rfReadIndex(context.scanner, context.index))
        return false;
    if (entry.section->ignoresParenthesis)
        context.scanner.expect(ShrTokenClass::open);
    void* member = entry.memberOf(object);
    // Refused before the value is read. A more helpful message is used if there is one for the
    // name.
    if (!attribute.inStatement || !member) {
        const std::u16string misplaced = rfMisplacedAttribute(entry.name);
        return context.refuse(misplaced.empty() ? u"\"" + entry.name + u"\" is only for requests to a running report."
                                                : misplaced);
    }
    if (!context.acceptEquals())
        return false;
    context.wanted = {};
    // Remembered because a failed codec may have moved on, while the message is about where the
    // value began.
    const size_t start = context.scanner.position();
    if (!attribute.codec->parse(context, attribute, member))
        return context.refuse(rfMistakeInValue(context, entry.name, attribute, start));
    context.remark.clear(); // of another form that was tried first
    return true;
}

// Handles a single attribute. notMine leaves an unknown name unread, so that another table can try
// it; failed means that the name belongs here but its value was wrong.
RFOutcome RFAttributeTable::parseOne(RFCompileContext& context, RFObject& object) const {
    context.lastTable = this;
    auto name = context.scanner.next(ShrTokenClass::word);
    if (!name)
        return RFOutcome::notMine;
    const Entry* entry = find(*name);
    if (!entry) {
        context.scanner.unget();
        // Several tables may be asked in turn: the remark of the last one counts.
        context.remark = rfMistakeInStatement(context);
        return RFOutcome::notMine;
    }
    return parseValue(context, *entry, object) ? RFOutcome::done : RFOutcome::failed;
}

bool RFAttributeTable::parse(RFCompileContext& context, RFObject& object) const {
    // Indexed by the place of an entry in m_entries. Required attributes must stand among the
    // first 512 entries, because test throws beyond that.
    std::bitset<512> given;
    size_t requiredGiven = 0;
    while (auto name = context.scanner.next(ShrTokenClass::word)) {
        const Entry* entry = find(*name);
        context.lastTable = this;
        if (!entry) {
            context.scanner.unget();
            // Here no other table is asked, so an unknown name is a mistake and not merely
            // notMine.
            return context.refuse(rfMistakeInStatement(context));
        }
        if (!parseValue(context, *entry, object))
            return false;
        size_t index = size_t(entry - m_entries.data());
        // A required attribute given twice counts once, or it could hide that another one is
        // missing. Its later value replaces the earlier.
        if (entry->attribute->required && !given.test(index)) {
            given.set(index);
            ++requiredGiven;
        }
    }
    if (context.scanner.peek() != ShrTokenClass::close)
        context.refuse(rfMistakeInStatement(context));
    // Comparing the counts is enough in the usual case; the entries are searched only to name the
    // first missing one.
    if (requiredGiven == m_requiredCount)
        return true;
    for (const Entry& entry : m_entries)
        if (entry.attribute->required && !given.test(size_t(&entry - m_entries.data())))
            return context.refuse(u"\"" + entry.name + u"\" is missing.");
    return false;
}

RFOutcome RFAttributeTable::describe(RFDescribeContext& context, const RFObject& object,
                                     std::u16string_view name) const {
    // Answered before the lookup, so an entry called "attributes" could not be described.
    if (name == u"attributes") {
        context.answerNames(listedNames());
        return RFOutcome::done;
    }
    const Entry* entry = find(name);
    if (!entry)
        return RFOutcome::notMine;
    // The name is known here, so this is a failure and no other table should be asked.
    if (!entry->attribute->describable || !entry->attribute->codec->describe)
        return RFOutcome::failed;
    if (entry->attribute->takesIndex && !rfReadIndex(context.scanner, context.index))
        return RFOutcome::failed;
    if (const void* member = entry->memberOf(object))
        entry->attribute->codec->describe(context, *entry->attribute, member);
    else
        context.answerText(u"?");
    return RFOutcome::done;
}

namespace {

bool hasExpression(const RFAttribute& attribute, void* member) {
    bool isFound = false;
    if (attribute.codec->forEachProperty)
        attribute.codec->forEachProperty(attribute, member, [&](RFProperty& property, const RFAttribute&) {
            // One property with a real expression is enough; constants and unset properties do not
            // count.
            isFound |= property && !property->isConstant();
        });
    return isFound;
}

} // namespace

// Changes one attribute of a running report; the scanner stands at the new value. Unlike in
// parseValue, neither an index nor an equals sign is read here.
RFOutcome RFAttributeTable::modify(RFModifyContext& context, RFObject& object, std::u16string_view name) const {
    const Entry* entry = find(name);
    if (!entry)
        return RFOutcome::notMine;
    void* member = entry->memberOf(object);
    if (!entry->attribute->modifiable || !entry->attribute->codec->parse || !member) {
        context.refuse(u"\"" + entry->name + u"\" cannot be changed in a running report.");
        return RFOutcome::failed;
    }
    // Has to be asked before parsing, which overwrites the property.
    bool hadExpression = hasExpression(*entry->attribute, member);
    // Called before the value is known to be good, so it can run without afterChange following.
    object.beforeChange(context, *entry->attribute);
    size_t valueStart = context.scanner.position();
    context.wanted = {};
    if (!entry->attribute->codec->parse(context, *entry->attribute, member)) {
        if (!entry->attribute->forgiving) {
            context.refuse(rfMistakeInValue(context, entry->name, *entry->attribute, valueStart));
            return RFOutcome::failed;
        }
        // A forgiving attribute reports success for a bad value. If the codec took nothing, the
        // token is skipped here, or the next statement would begin with it.
        if (context.scanner.position() == valueStart)
            skipValue(context.scanner);
        return RFOutcome::done;
    }
    // Effects add up over the statements of a request: what an earlier one asked for is not lost.
    context.effects = RFFlags<RFModifyEffect>::fromWord(context.effects.word() | entry->attribute->effects.word());
    // An expression replaced by a constant counts too, as does a constant replaced by an
    // expression.
    context.changesExpression = hadExpression || hasExpression(*entry->attribute, member);
    object.afterChange(context, *entry->attribute);
    return RFOutcome::done;
}

void RFAttributeTable::write(RFSyntaxWriter& writer, const RFObject& object) const {
    // Entries are written in the order of the tables. Left out are those not meant for writing,
    // those whose section does not apply to this object, and those without a member.
    for (const Entry& entry : m_entries)
        if (entry.attribute->written && entry.attribute->codec->write &&
            (!entry.section->isWritten || entry.section->isWritten(object)))
            if (const void* member = entry.memberOf(object))
                entry.attribute->codec->write(writer, entry.writtenName, *entry.attribute, member);
}

// The views point at the names in m_entries and are valid as long as the table.
std::vector<std::u16string_view> RFAttributeTable::listedNames() const {
    std::vector<std::u16string_view> names;
    auto addSorted = [&](auto isWanted) {
        // Sorts only the names added by this call, so the blocks before it stay in place.
        size_t start = names.size();
        for (const Entry& entry : m_entries)
            if (entry.attribute->listed && isWanted(entry))
                names.push_back(entry.name);
        std::sort(names.begin() + start, names.end());
    };
    // Sections with place 0 come first, mixed in one alphabet. Those with a positive place follow
    // one by one, each sorted in itself: places 2, 0, 1 are listed as 0, 1, 2. A negative place is
    // not listed.
    addSorted([](const Entry& entry) { return entry.section->listPlace == 0; });
    std::vector<const RFAttributeSection*> groups;
    for (const RFAttributeSection& section : m_sections)
        if (section.listPlace > 0)
            groups.push_back(&section);
    // Stable, so sections with the same place keep the order in which they were given.
    std::stable_sort(groups.begin(), groups.end(),
                     [](const auto* a, const auto* b) { return a->listPlace < b->listPlace; });
    for (const RFAttributeSection* section : groups)
        addSorted([&](const Entry& entry) { return entry.section == section; });
    return names;
}

void RFAttributeTable::forEachProperty(RFObject& object, const RFPropertyVisitor& visit) const {
    for (const Entry* entry : m_withProperties) {
        void* member = entry->memberOf(object);
        // The member may be read as a property only when the codec is kProperty; under another
        // codec it has a different type, and that codec decides what to visit.
        bool isUnset =
            !member || (entry->attribute->codec == &rfattribute::kProperty && !rfattribute::at<RFProperty>(member));
        if (!isUnset)
            entry->attribute->codec->forEachProperty(*entry->attribute, member, visit);
    }
}

void RFAttributeTable::forEachAttribute(
    const std::function<void(std::u16string_view name, const RFAttribute&)>& visit) const {
    // Goes through all entries, including those that are not listed or written.
    for (const Entry& entry : m_entries)
        visit(entry.name, *entry.attribute);
}
