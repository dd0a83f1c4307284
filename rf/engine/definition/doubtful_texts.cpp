/*
 * Checks the texts of a definition that are easily written wrong, such as formats, masks, lists of
 * choices, font heights, actions of buttons, sort keys of groups and validations. Functions that
 * look for a fault return its message, or an empty text, and their callers add the name of the
 * object or column and pass it to rfTellDoubt. That function, which the other checks of doubts
 * share, remembers its texts in the state of the instance and logs a text once. One entry point
 * goes through the whole report, and another looks at a single attribute of one object.
 */
#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/initial_values.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/operations/sql_habits.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/format/format_fault.h"
#include "runtime/log.h"
#include "runtime/text/guess.h"
#include "runtime/text/pieces.h"
#include "runtime/text/text.h"
#include "runtime/value/null_code.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

namespace {

// Lives in the states of the instance, so another instance starts with an empty set and tells its
// doubts anew.
struct Told {
    std::set<std::u16string> texts;
};

// Of what a field shows. None: nobody knows before there are rows.
RFValueType shownType(const RFInstance& instance, const RFGob& object) {
    // A column object has the type of its table column, whatever name it bears itself.
    if (object.kind == RFObjectKind::column)
        return instance.columns->columns[size_t(static_cast<const RFColumnGob&>(object).column)].type;
    const RFProperty* const expression =
        object.kind == RFObjectKind::compute ? &static_cast<const RFComputeGob&>(object).expression : nullptr;
    if (!expression || !*expression || !(*expression)->tree)
        return RFValueType::none;
    // The types of expressions are finer than those of values here: number and decimal are both
    // numbers. What is left over gives none, as for a missing expression.
    switch ((*expression)->tree->type) {
    case RFExprType::text:
        return RFValueType::string;
    case RFExprType::number:
    case RFExprType::decimal:
        return RFValueType::number;
    case RFExprType::date:
        return RFValueType::datetime;
    case RFExprType::time:
        return RFValueType::time;
    default:
        return RFValueType::none;
    }
}

void tellFormats(RFInstance& instance, RFGob& object, std::u16string_view changed) {
    // Settled once for the object, since it holds for all of its properties that the loop visits.
    const RFValueType type = shownType(instance, object);
    // A code table or a list shows words in the place of numbers.
    const bool hasWords = object.kind == RFObjectKind::column && !rfIsText(type) &&
                          (!static_cast<RFColumnGob&>(object).codeTable(instance).entries.empty() ||
                           static_cast<RFColumnGob&>(object).edit.control().listsReport);
    // A format for numbers would be held against words here, and a blob is not shown through a
    // format.
    if (type == RFValueType::blob || hasWords)
        return;
    rfForEachProperty(object, changed, [&](RFProperty& property, const RFAttribute& attribute) {
        // Masks of numbers are checked in the same way as formats. Those of other types go through
        // faultOfMask, so a mask is not judged twice.
        const bool isFormat = attribute.kind == RFExprKind::displayFormat || attribute.name == u"format"; // of a chart
        const bool isMask = attribute.name == u"editmask.mask" && rfIsNumeric(type);
        if (!property || !(isFormat || isMask))
            return;
        // What follows a tab is not part of the format. Without a tab, find gives npos, and substr
        // then takes the whole text.
        const std::u16string_view format =
            std::u16string_view(property->source).substr(0, property->source.find(u'\t'));
        if (const std::u16string fault = ShrFaultOfFormat(format, type); !fault.empty())
            rfTellDoubt(instance, rfNameForAuthors(instance, object) + u": " + std::u16string(attribute.name) + u"=" +
                                      ShrNamed(format) + u". " + fault);
    });
}

// A mask into which nothing can be typed leaves a plain editor. That of a number is read with the formats.
std::u16string faultOfMask(const RFInstance& instance, const RFColumnGob& column) {
    // Null when the column is edited in another way. A mask that is an expression has no fixed
    // text to judge.
    const auto* const edit = column.editAs<RFEditMaskSettings>();
    if (!edit || !edit->mask || !edit->mask->isConstant())
        return {};
    const std::u16string& mask = edit->mask->source;
    const RFColumnDef& definition = instance.columns->columns[size_t(column.column)];
    // Text, dates and times end here: either the mask fits the column, or rfUnusableMask words the
    // fault. What follows is about numbers.
    if (!rfIsNumeric(definition.type))
        return rfIsMaskOf(instance, column, mask) ? u"" : rfUnusableMask(mask);
    constexpr int kAnyScale = 10; // such as decimal(30), which takes each value as it comes
    // A scale of 2 counts and one of 30 does not, for such a column is not bound to a number of
    // decimals.
    const bool hasDecimals =
        definition.type == RFValueType::decimal && definition.scale > 0 && definition.scale < kAnyScale;
    // Without any "#" the text is not taken for a mask of digits, and nothing is said about its
    // decimals.
    const bool isWhole = mask.find(u'#') != mask.npos && mask.find(u'.') == mask.npos;
    // The mask "###,###" on a column with scale 2 gets the advice "###,###.00", one zero for each
    // decimal. With a code table people deal with words, so the digits of the mask do not matter.
    return hasDecimals && isWhole && !column.edit.has(RFEditOption::codeTable)
               ? u"editmask.mask=" + ShrNamed(mask) + u" takes no decimals, and its column has some. Write " +
                     ShrNamed(mask + u"." + std::u16string(size_t(definition.scale), u'0')) + u"."
               : u"";
}

// Buttons or a list without choices show nothing.
std::u16string faultOfChoices(const RFInstance& instance, const RFColumnGob& column) {
    // The control tells how the column is edited, and the code table what there is to choose from.
    const RFEditControl& control = column.edit.control();
    const size_t choices = column.codeTable(instance).entries.size();
    // Tested in this order because the number of columns matters when there are at least two
    // buttons to lay out.
    if (control.hasButtons)
        return choices == 0       ? u"There are no buttons, for its column of the table has no values=\"One/Two/\"."
               : choices == 1     ? u"A single button is not shown; a checkbox is for yes and no."
               : column.limit < 1 ? u"radiobuttons.columns must be 1 or more, or no button is shown."
                                  : u"";
    // A list that another report fills has no entries here and is not empty for that reason. Where
    // people may type a value themselves, an empty list still leaves them a way.
    const bool isEmpty = control.isList && !control.listsReport && choices == 0;
    return isEmpty && !column.edit.has(RFEditOption::allowEdit)
               ? u"Its list is empty, for its column of the table has no values=\"One/Two/\"."
               : u"";
}

void tellEditor(RFInstance& instance, const RFGob& object) {
    if (object.kind != RFObjectKind::column)
        return;
    const auto& column = static_cast<const RFColumnGob&>(object);
    // The two faults are independent, so both can be told of one column.
    for (const std::u16string& fault : {faultOfChoices(instance, column), faultOfMask(instance, column)})
        if (!fault.empty())
            rfTellDoubt(instance, rfNameForAuthors(instance, object) + u": " + fault);
}

void tellAction(RFInstance& instance, const RFGob& object) {
    if (object.kind != RFObjectKind::button)
        return;
    const RFProperty& action = static_cast<const RFButtonGob&>(object).action;
    // An action that is missing or an expression is read as 0, for its value is not known before
    // there are rows.
    const int32_t code = action && action->isConstant() ? rfDesignedValue(action) : 0;
    // The test relies on none and queryClear being the lowest and the highest code. An action
    // added outside these two has to move the bound, or its buttons would be reported.
    if (code < int32_t(RFButtonAction::none) || code > int32_t(RFButtonAction::queryClear))
        rfTellDoubt(instance, rfNameForAuthors(instance, object) + u": There is no action=" + ShrNamed(action->source) +
                                  u", so the button does nothing. 13 saves, 2 retrieves.");
}

// Points are negative: a positive height is in the unit of the report, and 16 thousandths of a centimetre are a dot.
void tellFont(RFInstance& instance, const RFGob& object) {
    constexpr int kLegible = 4; // pixels of a screen
    // Objects without letters give null here, and then no height and no doubt.
    const auto* const lettered = dynamic_cast<const RFLetteredGob*>(&object);
    const RFProperty height = lettered ? lettered->font.height : nullptr;
    const int32_t units = height && height->isConstant() ? rfDesignedValue(height) : 0;
    // Negative heights, 0 and 1 are left alone. A height of 12 that comes to less than 4 pixels in
    // the unit of the report was probably meant in points, so the message offers "-12".
    if (units > 1 && instance.units.toPixelsY(units) < kLegible)
        rfTellDoubt(instance, rfNameForAuthors(instance, object) + u": font.height=" + ShrNamed(height->source) +
                                  u" is too small to be read. In points it is " +
                                  ShrNamed(u"-" + ShrIntegerText(units)) + u".");
}

using Choices = std::vector<RFCodeTableEntry>;

// Several choices that are read as one, because no "/" parts them.
std::u16string faultOfSeparators(const RFColumnDef& column, const Choices& choices) {
    // The first of these signs is taken for the one that should part the choices.
    const size_t comma = column.values.find_first_of(u",;|");
    // A "/" at the end shows that one choice was meant, whatever signs it contains: "Yes, please/"
    // is not told.
    if (comma == column.values.npos || choices.size() != 1 || column.values.ends_with(u'/'))
        return {};
    // Replaces one kind of sign. "One,Two,Three" becomes "One/Two/Three", and the message adds the
    // last "/".
    std::u16string several = column.values;
    std::ranges::replace(several, column.values[comma], u'/');
    return u"values=" + ShrNamed(column.values) + u" is a single choice. Did you mean " + ShrNamed(several + u"/") +
           u"?";
}

// "Open=1/Paid=2/", where a tab should stand.
std::u16string faultOfCodes(const RFColumnDef& column, const Choices& choices) {
    const auto hasSign = [](const RFCodeTableEntry& choice) {
        return choice.display.find(u'=') != choice.display.npos;
    };
    // One tab anywhere shows that the author knows how codes are written, so an equals sign is
    // then part of a word.
    const bool hasCodes = column.values.find(u'\t') != column.values.npos;
    // The test for an empty list is needed, because all_of is true when there is nothing to look
    // at.
    return choices.empty() || hasCodes || !std::ranges::all_of(choices, hasSign)
               ? u""
               : u"values=" + ShrNamed(column.values) +
                     u" stores all that people see. Between a word and its code stands \"~t\".";
}

// "n/a~tN/Yes~tY/", where "n" became a choice of its own.
std::u16string faultOfSlash(const RFColumnDef& column, const Choices& choices) {
    // The "/" in front lets the first choice be found by the same pattern as those after another
    // choice.
    const std::u16string all = u'/' + column.values;
    // In "n/a~tN/Yes~tY/" the choice "n" has its own text as value, and the text has "/n/a" with a
    // tab behind it. The advice is therefore "n//a". Writing i + 1 < size() also keeps an empty
    // list out, where size() - 1 would wrap around.
    for (size_t i = 0; i + 1 < choices.size(); ++i)
        if (choices[i].value == choices[i].display &&
            all.find(u'/' + choices[i].display + u'/' + choices[i + 1].display + u'\t') != all.npos)
            return u"Its choice " + ShrNamed(choices[i].display) + u" has no code. Did you mean " +
                   ShrNamed(choices[i].display + u"//" + choices[i + 1].display) + u"? One \"/\" parts the choices.";
    return {};
}

// Looks up the first choice with the same value and compares what is shown. With "Open~t1/New~t1/"
// the second finds "Open" and is told. A choice that is repeated with the same word does no harm
// and passes. The column is not needed, but tellChoices calls all these functions in one way.
std::u16string faultOfTwins(const RFColumnDef&, const Choices& choices) {
    for (const RFCodeTableEntry& choice : choices)
        if (const auto first = std::ranges::find(choices, choice.value, &RFCodeTableEntry::value);
            first->display != choice.display)
            return u"Its choices " + ShrNamed(first->display) + u" and " + ShrNamed(choice.display) + u" both store " +
                   ShrNamed(choice.value) + u", which is shown as the first of them.";
    return {};
}

std::u16string faultOfLength(const RFColumnDef& column, const Choices& choices) {
    const std::u16string initial = rfInitialText(column.initial);
    // The length of a text column is one more than the characters it takes: for char(2) it is 3,
    // and the room is 2. Other types, and a length of 1 or less, set no limit.
    const size_t room = rfIsText(column.type) && column.length > 1 ? size_t(column.length) - 1 : SIZE_MAX;
    const auto isLong = [&](const RFCodeTableEntry& choice) {
        // The code for null is not stored as text, so its length does not matter.
        return choice.value.size() > room && choice.value != kNullCode;
    };
    const auto choice = std::ranges::find_if(choices, isLong);
    const bool isChoice = choice != choices.end();
    // A choice goes before the initial value if both are too long. The room in the message is a
    // real limit, since no text is longer than SIZE_MAX and that case does not get here.
    return isChoice || initial.size() > room
               ? u"There is no room in char(" + ShrIntegerText(int64_t(room)) + u") for " +
                     ShrNamed(isChoice ? choice->value : initial) + u", which its " +
                     (isChoice ? u"choices" : u"initial=") + u" would store."
               : u"";
}

std::u16string faultOfInitial(const RFColumnDef& column, const Choices& choices) {
    const std::u16string initial = rfInitialText(column.initial);
    // An initial value that is stored by one of the choices is as it should be.
    if (initial.empty() || std::ranges::count(choices, initial, &RFCodeTableEntry::value) > 0)
        return {};
    const std::u16string given = u"initial=" + ShrNamed(column.initial);
    // For "Open~t1/" an initial "Open" is the word that people see, and the message gives the code
    // "1" instead.
    const auto shown = std::ranges::find(choices, initial, &RFCodeTableEntry::display);
    if (shown != choices.end())
        return given + u" is what people see. Write what is stored: " + ShrNamed(shown->value) + u".";
    // An unknown value is told for texts alone, and where the control of the column is a choice.
    // The column may have no object, which has to be tested first.
    const bool isChoice = column.object && column.object->edit.control().isChoice && rfIsText(column.type);
    return isChoice && !choices.empty() ? given +
                                              u" is none of its choices, and would be stored. Write one of them, "
                                              u"such as " +
                                              ShrNamed(choices.front().value) + u"."
                                        : u"";
}

// The first fault may be the cause of the others.
void tellChoices(RFInstance& instance, const RFColumnDef& column) {
    // The array sets the order in which faults are looked for, and the return leaves after the
    // first. "One,Two" on a short column would otherwise be told for its length too, although the
    // comma is the cause.
    const Choices choices = rfReadCodeTable(column.values);
    for (const auto faultOf :
         {faultOfSeparators, faultOfCodes, faultOfSlash, faultOfTwins, faultOfLength, faultOfInitial})
        if (const std::u16string fault = faultOf(column, choices); !fault.empty())
            return rfTellDoubt(instance, ShrNamed(column.name) + u": " + fault);
}

// Of a copied line that kept its place. One of the two cannot be seen.
void tellCoveredFields(RFInstance& instance) {
    // The key is the band with x and y, as equal coordinates in different bands do not meet. The
    // fields are borrowed for the time of this function.
    std::map<std::tuple<const RFBand*, int32_t, int32_t>, const RFColumnGob*> places;
    instance.report->forEachObject([&](const RFGob& object) {
        if (object.kind != RFObjectKind::column || rfIsGrid(instance.presentation))
            return;
        const auto& field = static_cast<const RFColumnGob&>(object);
        // Fields that grow or slide may end up elsewhere than they were designed, so equal
        // coordinates prove nothing.
        const bool makesRoom = field.flags.hasAny({RFObjectFlag::heightAutosize, RFObjectFlag::slideUpDirectlyAbove,
                                                   RFObjectFlag::slideUpAllAbove, RFObjectFlag::slideLeft});
        const auto isFixed = [](const RFProperty& place) { return place && place->isConstant(); };
        // Any visible property takes the field out, even a constant one: two fields in one place
        // may well take turns. Positions given by expressions cannot be compared here.
        if (field.visible || makesRoom || !isFixed(field.x) || !isFixed(field.y))
            return;
        // try_emplace keeps the first field of a place. A third one in the same spot is therefore
        // told against the first, and not against the second.
        const auto [place, isFree] =
            places.try_emplace({field.band, rfDesignedValue(field.x), rfDesignedValue(field.y)}, &field);
        if (!isFree)
            rfTellDoubt(instance, rfNameForAuthors(instance, field) + u": It stands in the same place as " +
                                      ShrNamed(rfNameForAuthors(instance, *place->second)) + u", and covers it.");
    });
}

// A wrong sort key does not stop the definition from compiling, so this is where its author hears
// of it.
void tellGroupOrders(RFInstance& instance) {
    for (const auto& group : instance.report->groups) {
        std::u16string message;
        // Called for the message alone; the keys that it reads are not used here.
        rfReadSortKeys(instance, group->sort, true, message);
        if (message.empty())
            continue;
        std::u16string remark;
        // The message covers the whole sort, so the keys are tried one by one, until one of them
        // yields a remark that explains more.
        for (const std::u16string_view key : ShrSqlSplitList(group->sort))
            if (remark.empty())
                remark = rfExprRemark(instance, key);
        // Levels start at 0, and the definition counts groups from 1.
        rfTellDoubt(instance, u"group " + ShrIntegerText(group->level + 1) + u": sort=" + ShrNamed(group->sort) +
                                  u" does not compile, and is left out." + remark);
    }
}

// Takes the column and its number, because the references of an expression know columns by number.
void tellRules(RFInstance& instance, const RFColumnDef& column, int number) {
    tellChoices(instance, column);
    // A text that begins with ":" is meant as an argument, so the message speaks of an argument
    // and not of a value.
    if (!rfIsInitialKnown(*instance.columns, number))
        rfTellDoubt(instance,
                    ShrNamed(column.name) + u": initial=" + ShrNamed(column.initial) +
                        (column.initial.starts_with(u':') ? u" names no argument."
                                                          : u" is no value for this column, so new rows have none."));
    if (!column.validation || !column.validation->tree)
        return;
    const RFExprReferences rule = rfExprCollectReferences(*column.validation->tree);
    // For a column amount, the rule "amount > 0" names the column itself and is told, while
    // "real(gettext()) > 0" is not. A rule that has both passes, since it may compare old and new.
    if (std::ranges::count(rule.columns, number) > 0 && std::ranges::count(rule.functions, u"GETTEXT") == 0)
        rfTellDoubt(instance, ShrNamed(column.name) + u": validation=" + ShrNamed(column.validation->source) +
                                  u" looks at the value before the change. What is typed is gettext(): write "
                                  u"real(gettext()) for a number.");
}

} // namespace

// insert() tells whether the text is new, so the lookup and the remembering are one step. Checks
// may run again after a change without filling the log. The whole text is the key: another object
// name makes another doubt.
void rfTellDoubt(RFInstance& instance, const std::u16string& text) {
    if (instance.states.of<Told>().texts.insert(text).second)
        ShrLog(ShrLogSeverity::warning, text);
}

// Visits all properties of the object for an empty name, and otherwise those of the one attribute.
void rfForEachProperty(RFGob& object, std::u16string_view attribute, const RFPropertyVisitor& visit) {
    if (attribute.empty())
        return object.attributes().forEachProperty(object, visit);
    const auto [row, member] = object.attributes().memberOf(object, attribute);
    // An unknown attribute, or one whose codec holds no properties, is passed over in silence.
    // Callers need not check the name before.
    if (row && member && row->codec->forEachProperty)
        row->codec->forEachProperty(*row, member, visit);
}

void rfTellSparseNames(RFInstance& instance) {
    std::u16string_view names = instance.report->settings.sparse;
    // ShrTakePiece shortens the view by one name at a time, which ends the loop. The text in the
    // settings stays as it is.
    while (!names.empty()) {
        const std::u16string_view name = ShrTakePiece(names, u'\t');
        // An entry that begins with a digit is taken for a number and is not looked up as a name.
        const bool isNumber = !name.empty() && name[0] >= u'0' && name[0] <= u'9';
        // Objects are looked up in lower case, while the message shows the name as it was written.
        // Empty pieces between two tabs are skipped.
        if (!name.empty() && !isNumber && !instance.report->FindObjectByName(ShrLower(name)))
            rfTellDoubt(instance, u"sparse: " + rfUnknownObject(instance, name));
    }
}

void rfTellDoubtfulTexts(RFInstance& instance) {
    // These four look at one object at a time. What follows needs several objects, the groups or
    // the columns of the table.
    instance.report->forEachObject([&](RFGob& object) {
        tellFormats(instance, object, {});
        tellEditor(instance, object);
        tellFont(instance, object);
        tellAction(instance, object);
    });
    tellCoveredFields(instance);
    tellGroupOrders(instance);
    rfTellSparseNames(instance);
    if (instance.report->table && !instance.report->table->filter.empty())
        rfTellOfSqlOrder(instance, instance.report->table->filter);
    // Column 0 is no real column. This goes over the table and not the objects, so columns that no
    // object shows are checked as well.
    for (int number = 1; number < instance.columns->count(); ++number)
        tellRules(instance, instance.columns->columns[size_t(number)], number);
}

void rfTellDoubtfulTexts(RFInstance& instance, RFGob& object, std::u16string_view attribute) {
    if (object.band) // otherwise it stands for a column that no object shows
        tellFormats(instance, object, attribute);
    // Validation and initial belong to the column of the table, although they are changed through
    // the object that shows it.
    if (object.kind != RFObjectKind::column || (attribute != u"validation" && attribute != u"initial"))
        return;
    const int number = static_cast<RFColumnGob&>(object).column;
    // Runs all rules of the column, not just the one for the changed attribute. Doubts that were
    // told before are held back by rfTellDoubt.
    tellRules(instance, instance.columns->columns[size_t(number)], number);
}
