/*
 * Reads, writes, answers and changes the "tree(" statement of a report. The tree's own names go
 * through its attribute table; other names are split into a level number and the rest. The names
 * in kLevel then belong to an entry of the tree's levels, and the remaining ones are passed to the
 * header of the group with that number. Numbers count from 1, so level 2 is levels[1] and
 * groups[1]. After a change, the stored nodes are marked stale and the needed repaint or layout is
 * requested.
 */
#include "rf/engine/definition/bands/tree.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/tree/tree_nodes.h"

namespace {

using rfattribute::ownerAs;

// Two names lead to the same expanded icon. The second is understood but unwritten, so the icon
// doesn't appear twice in the statement.
constexpr RFAttribute kLevel[] = {
    property<&RFTreeLevel::expandedIcon>(u"expandedtreenodeiconname", RFExprKind::text),
    property<&RFTreeLevel::expandedIcon>(u"treenodeiconname", RFExprKind::text).unwritten(),
    property<&RFTreeLevel::collapsedIcon>(u"collapsedtreenodeiconname", RFExprKind::text)
        .spelled(u"collapsedtreenodeIconname"),
    property<&RFTreeLevel::expandedTransparentColor>(u"expandedtreenodeicontranscolor")
        .otherwise(kNoTransparentColor)
        .unlisted(),
    property<&RFTreeLevel::collapsedTransparentColor>(u"collapsedtreenodeicontranscolor")
        .otherwise(kNoTransparentColor)
        .unlisted(),
};

// Levels carry no number in the text: each "level=(" adds one at the end, and its place is its
// number. A level is added only when it was read up to its closing parenthesis.
constexpr RFAttributeCodec kLevels = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        auto level = std::make_unique<RFTreeLevel>();
        bool isRead = context.scanner.expect(ShrTokenClass::open) && level->attributes().parse(context, *level) &&
                      context.scanner.expect(ShrTokenClass::close);
        if (isRead)
            ownerAs<RFTree>(member)->levels.push_back(std::move(level));
        return isRead;
    },
    nullptr,
    [](RFSyntaxWriter& writer, std::u16string_view, const RFAttribute&, const void* member) {
        for (const auto& level : ownerAs<RFTree>(member)->levels)
            level->WriteSyntax(writer);
    },
    [](const RFAttribute&, void* member, const RFPropertyVisitor& visit) {
        // The icons and colors of the levels may be expressions, and a walk over the tree's
        // properties finds them only through here.
        for (const auto& level : ownerAs<RFTree>(member)->levels)
            level->attributes().forEachProperty(*level, visit);
    }};

// Two switches that are written together, once either was given. One of them is answered as a number.
template <auto Member, bool AnswersNumber>
constexpr RFAttributeCodec kOption = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* owner) {
        // The yes/no codec expects the address of the switch, while this codec gets the owner, so
        // the address is formed here.
        const bool isRead = rfattribute::kYesNo.parse(context, attribute, &(ownerAs<RFTree>(owner)->*Member));
        // Remembers that the switch was given, even as "no", so that it is written back.
        ownerAs<RFTree>(owner)->hasOptions |= isRead;
        return isRead;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        const bool isOn = ownerAs<RFTree>(owner)->*Member;
        AnswersNumber ? context.answerInteger(isOn) : context.answerYesNo(isOn);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        const RFTree& tree = *ownerAs<RFTree>(owner);
        // The switches are tested as well, so one that is on gets written however it was set. If
        // either is on, both are written.
        if (tree.hasOptions || tree.selectsNodeByMouse || tree.isRightToLeft)
            writer.word(name, tree.*Member ? u"yes" : u"no");
    }};

constexpr RFAttribute kTree[] = {
    integer<&RFTree::type>(u"type").alwaysWritten().unlisted(),
    yesNo<&RFTree::showsLines>(u"showconnectlines").alwaysWritten(),
    yesNo<&RFTree::showsLeafLines>(u"showleafnodeconnectlines").spelled(u"showleafnodeconnectLines").alwaysWritten(),
    integer<&RFTree::indent>(u"indent").alwaysWritten(),
    yesNo<&RFTree::showsIcons>(u"showtreenodeicon").alwaysWritten(),
    integer<&RFTree::expandedLevels>(u"defaultexpandtolevel").alwaysWritten(),
    integer<&RFTree::buttonAlignment>(u"stateiconalignmode").alwaysWritten(),
    custom(u"selectnodebymouse", kOption<&RFTree::selectsNodeByMouse, false>),
    custom(u"rtollayout", kOption<&RFTree::isRightToLeft, true>),
    custom(u"level", kLevels).unlisted().statementOnly(),
};

// "level.2.height" and "leaf.treenodeiconname".
struct LevelPath {
    int number = 0; // from 1; 0: no such path
    // Points into the path that was split and must not outlive it.
    std::u16string_view attribute;
};

// Splits "level.2.height" into 2 and "height"; further dots stay in the attribute. "leaf" stands
// for the level behind the last group, so with three groups it is 4; in a tree that doesn't follow
// the groups it is the last of the levels, and 0 if there are none. A number that can't be read
// gives 0 as well.
LevelPath splitPath(const RFTree& tree, std::u16string_view path) {
    size_t dot = path.find(u'.');
    if (dot == path.npos)
        return {};
    if (path.substr(0, dot) == u"leaf") {
        bool isByGroups = tree.type == RFTreeType::byGroups;
        return {int(isByGroups ? tree.report.groups.size() + 1 : tree.levels.size()), path.substr(dot + 1)};
    }
    size_t end = path.find(u'.', dot + 1);
    if (path.substr(0, dot) != u"level" || end == path.npos)
        return {};
    auto number = RFValue::parse(path.substr(dot + 1, end - dot - 1), RFValueType::longInteger);
    return {number ? number->view().longInteger : 0, path.substr(end + 1)};
}

// Null for a number outside the groups, which includes that of the leaves: with two groups, 3 has
// no group.
RFGroup* groupOf(const RFTree& tree, const LevelPath& path) {
    bool exists = path.number >= 1 && path.number <= int(tree.report.groups.size());
    return exists ? tree.report.groups[size_t(path.number) - 1].get() : nullptr;
}

// Decides who answers for a path: the level itself for its icons and colors, the group's header
// for the rest. The comparison is exact, with the names as kLevel has them.
bool isLevelAttribute(std::u16string_view name) {
    auto names = [&](const RFAttribute& attribute) { return attribute.name == name; };
    return std::any_of(std::begin(kLevel), std::end(kLevel), names);
}

// Modify fills the levels up to the number it is given, so without a bound one large number would
// allocate as many objects.
constexpr int kMostLevels = 1000;

} // namespace

// The tables are made from the rows alone, since no tree may exist. The "#" stands for the number
// of a level; "treenodeiconname" is listed for the leaves, the other names for the levels.
std::vector<std::u16string> rfTreeAttributeNames() {
    static const RFAttributeTable tree({own<RFTree>(kTree)});
    static const RFAttributeTable level({own<RFTreeLevel>(kLevel)});
    std::vector<std::u16string> names;
    for (std::u16string_view name : tree.listedNames())
        names.push_back(u"tree." + std::u16string(name));
    for (std::u16string_view name : level.listedNames())
        names.push_back((name == u"treenodeiconname" ? u"tree.leaf." : u"tree.level.#.") + std::u16string(name));
    return names;
}

const RFAttributeTable& RFTreeLevel::attributes() const {
    static const RFAttributeTable table({own<RFTreeLevel>(kLevel)});
    return table;
}

void RFTreeLevel::WriteSyntax(RFSyntaxWriter& writer) const {
    writer.raw(u"\r\nlevel=(");
    attributes().write(writer, *this);
    writer.raw(u") ");
}

const RFAttributeTable& RFTree::attributes() const {
    static const RFAttributeTable table({own<RFTree>(kTree)});
    return table;
}

RFOutcome RFTree::Describe(RFDescribeContext& context, std::u16string_view name) const {
    // The tree's own names come first; only a name it doesn't know is taken for a path.
    if (RFOutcome outcome = RFObject::Describe(context, name); outcome != RFOutcome::notMine)
        return outcome;
    LevelPath path = splitPath(*this, name);
    if (path.number < 1)
        return RFOutcome::notMine;
    if (!isLevelAttribute(path.attribute)) {
        const RFGroup* group = groupOf(*this, path);
        return group ? group->Describe(context, u"header." + std::u16string(path.attribute)) : RFOutcome::notMine;
    }
    if (path.number <= int(levels.size()))
        return levels[size_t(path.number) - 1]->Describe(context, path.attribute);
    // A level that nobody has set up is no error. Its icon names are answered with an empty text,
    // its colors with nothing, and both count as done.
    if (path.attribute.ends_with(u"iconname"))
        context.answerText(u"");
    return RFOutcome::done;
}

RFOutcome RFTree::Modify(RFModifyContext& context, std::u16string_view name) {
    if (RFOutcome outcome = RFObject::Modify(context, name); outcome != RFOutcome::notMine)
        return outcome;
    LevelPath path = splitPath(*this, name);
    // In a tree by groups nothing lies behind the leaves, so larger numbers mean them: with two
    // groups, level 7 becomes 3. This must come before the test against the limit.
    if (type == RFTreeType::byGroups)
        path.number = std::min(path.number, int(report.groups.size()) + 1);
    if (path.number < 1 || path.number > kMostLevels)
        return RFOutcome::notMine;
    if (!isLevelAttribute(path.attribute)) {
        RFGroup* group = groupOf(*this, path);
        return group ? group->Modify(context, u"header." + std::u16string(path.attribute)) : RFOutcome::notMine;
    }
    // Levels before the wanted one are filled with defaults, so that the index below exists: from
    // one level to level 4, three are added.
    while (int(levels.size()) < path.number)
        levels.push_back(std::make_unique<RFTreeLevel>());
    // The change happens in the level object, so the tree's afterChange doesn't see it and the
    // repaint is asked for here.
    context.effects.set(RFModifyEffect::repaint);
    return levels[size_t(path.number) - 1]->Modify(context, path.attribute);
}

void RFTree::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    // Levels count from 1, so 0 and negative numbers become 1. rfSyntaxParseTree does the same
    // after reading.
    expandedLevels = std::max(expandedLevels, 1);
    context.effects.set(RFModifyEffect::repaint);
    // The nodes are state of the instance and may not have been made yet. When they exist, they
    // still reflect the old settings.
    if (RFTreeNodes* nodes = report.instance.states.find<RFTreeNodes>()) {
        nodes->markStale();
        // With selection by mouse switched off, no node may stay selected.
        if (attribute.name == u"selectnodebymouse" && !selectsNodeByMouse)
            nodes->select(std::nullopt);
    }
    if (attribute.name == u"type")
        context.effects.set(RFModifyEffect::relayout);
    // Both change how much room the tree takes beside the text, so the widths must be measured
    // again.
    if (attribute.name == u"indent" || attribute.name == u"showtreenodeicon")
        context.effects.set(RFModifyEffect::gridAutosize);
}

void RFTree::WriteSyntax(RFSyntaxWriter& writer) const {
    writer.raw(u"tree(");
    attributes().write(writer, *this);
    writer.raw(u"\r\n) ");
}

bool rfSyntaxParseTree(RFCompileContext& context) {
    RFRowframe& report = *context.instance.report;
    // A further "tree(" statement goes on with the same tree: it overwrites what it names and adds
    // its levels behind those already read.
    if (!report.tree)
        report.tree = std::make_unique<RFTree>(report);
    bool isRead = report.tree->attributes().parse(context, *report.tree);
    report.tree->expandedLevels = std::max(report.tree->expandedLevels, 1);
    return isRead;
}
