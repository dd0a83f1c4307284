/*
 * Builds the tree of elements for reading aloud while a report is painted. begin and end keep a
 * stack of what is being painted; partOf finds the element for its top, and tell passes that on to
 * the recorder, so that all drawing up to the next change belongs to it. A band's elements are
 * made together in reading order when it is first met, then looked up again by band and row.
 * Numbers come from add alone and run on over all sheets, with 0 for the document or for
 * decoration. Plans, which depend on the definition, last for one sheet, while Shown, the state of
 * a report being read, outlives it.
 */
#include "rf/output/pdf/read_recorder.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/paint/items/choice_item.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/render_driver.h"
#include "runtime/database/describe/describe.h"

#include <algorithm>
#include <array>

// Keeps answers that depend on the definition but not on the row, so that they are worked out once
// per sheet.
struct RFReadRecorder::Plan {
    explicit Plan(RFInstance& instance) : table(instance), title(rfTitleOf(instance)) {}

    const RFReadTable table;
    const RFTextGob* const title;
    std::map<const RFBand*, std::vector<const RFGob*>> orders;
    std::map<const RFGob*, const RFTextGob*> labels;

    const std::vector<const RFGob*>& orderOf(const RFBand& band) {
        // The new entry marks the band as done, even if its order is empty. References into a map
        // stay valid when others are added, so callers may hold on to the result.
        const auto [order, isNew] = orders.try_emplace(&band);
        if (isNew)
            order->second = rfReadingOrder(band.instance, band);
        return order->second;
    }
    const RFTextGob* labelOf(const RFGob& object) {
        const auto [label, isNew] = labels.try_emplace(&object);
        // An object that is no RFDataGob is remembered with a null label.
        if (const auto* field = isNew ? dynamic_cast<const RFDataGob*>(&object) : nullptr)
            label->second = rfLabelOf(*field);
        return label->second;
    }
};

struct RFReadRecorder::Shown {
    RFInstance& instance;
    const int parent; // the element that holds it; 0: the document
    const int level;  // of its title
    const RFGob* title = nullptr;
    int page = -1; // where it stands on the strip of all rows
    int firstPage = -1;
    std::u16string heads; // what its headers say of the rows
    int rows = 0;         // the element of all of them
    // The key's number is the row, 0 for bands that stand on every page, or kTitle. An object
    // painted twice finds its first element here and is not read twice.
    std::map<std::pair<const RFBand*, int>, Line> lines;
};

namespace {

constexpr int kTitle = -1; // stands for the row of a title in a layer, which is read before the headers

// These stand on every page.
bool isOfPage(const RFBand& band) {
    return band.kind == RFBandKind::header || band.kind == RFBandKind::footer || rfIsLayerBand(band);
}

bool isTitleInLayer(const RFGob* object, const RFGob* title) {
    // The null test comes first because a report may have no title, and the band is reached
    // through it.
    return object && object == title && rfIsLayerBand(*title->band);
}

// A group's header is repeated on the pages over which the group goes on.
bool isRepeated(const RFBand& band, int row) {
    // Groups from the returned index on begin at this row; those before it merely go on. If it is
    // 1, header 0 is a repetition and header 1 is new. At row 0 nothing can be a repetition.
    return band.kind == RFBandKind::groupHeader && row > 0 &&
           size_t(band.index) < rfFirstGroupAt(*band.instance.report, row, &RFGroupBreak::firstBeginning);
}

bool isHosted(const RFGob& object) {
    using enum RFObjectKind;
    return object.kind == tableBlob || object.kind == ole || object.kind == inkPicture || object.kind == custom;
}

// For columns and computes the kind does not settle it: the column's option or the kind of the
// expression does. A compute without an expression is no picture.
bool isPicture(const RFGob& object) {
    switch (object.kind) {
    case RFObjectKind::bitmap:
    case RFObjectKind::graph:
        return true;
    case RFObjectKind::column:
        return static_cast<const RFColumnGob&>(object).options.has(RFDataOption::isPicture);
    case RFObjectKind::compute: {
        const RFProperty& expression = static_cast<const RFComputeGob&>(object).expression;
        return expression && expression->kind == RFExprKind::bitmap;
    }
    default:
        return false;
    }
}

bool isHeard(const RFGob& object) {
    return rfIsRead(object) || object.kind == RFObjectKind::groupBox || isHosted(object);
}

// What is read for a check box or radio button: which one is marked. Nothing for other objects.
std::optional<std::u16string> choiceWords(RFInstance& instance, const RFGob& object, int row) {
    if (object.kind != RFObjectKind::column || !instance.columns->primary.isRow(row))
        return std::nullopt;
    const auto& column = static_cast<const RFColumnGob&>(object);
    if (!rfIsChoiceItem(instance, column, row))
        return std::nullopt;
    const bool isCheckBox = !column.edit.control().hasButtons;
    std::u16string words;
    for (const RFChoice& choice : rfLayOutChoices(instance, column, row, rfDefinedRect(instance, object, row))) {
        if (!isCheckBox && choice.state == RFChoiceState::chosen)
            return choice.label;
        // A chosen box labelled Paid gives the ticked sign, a space and "Paid"; without a label
        // the sign stands alone. The last sign is for a state that is neither chosen nor open.
        const char16_t* const box = choice.state == RFChoiceState::chosen ? u"\u2611"
                                    : choice.state == RFChoiceState::open ? u"\u2610"
                                                                          : u"\u25A3";
        if (isCheckBox)
            words = choice.label.empty() ? box : box + (u' ' + choice.label);
    }
    return words;
}

// A value of the rows, not a date or the number of the page.
bool tellsOfRows(const RFGob& object) {
    if (object.kind == RFObjectKind::column)
        return true;
    if (object.kind != RFObjectKind::compute)
        return false;
    const RFProperty& expression = static_cast<const RFComputeGob&>(object).expression;
    if (!expression || !expression->tree)
        return false;
    const RFExprReferences names = rfExprCollectReferences(*expression->tree);
    constexpr std::array<std::u16string_view, 3> kPaging = {u"PAGE", u"PAGEABS", u"PAGECOUNT"};
    const bool isOfPage = names.hasPageAggregate || std::ranges::any_of(names.functions, [&](std::u16string_view name) {
                              return std::ranges::find(kPaging, name) != kPaging.end();
                          });
    // One paging function rules out the whole expression, even if it names columns too.
    return !isOfPage && (!names.columns.empty() || !names.computedFields.empty() || names.hasAggregate);
}

int letterSize(const RFGob& object) {
    const auto* text = dynamic_cast<const RFTextualGob*>(&object);
    // The sign of the height is dropped, so -12 and 12 are the same size.
    return text ? std::abs(rfDesignedValue(text->font.height)) : 0;
}

// What names a group: the largest words of its header, with those beside them.
std::vector<const RFGob*> headingOf(const std::vector<const RFGob*>& objects) {
    const auto largest = std::ranges::max_element(objects, {}, [](const RFGob* object) { return letterSize(*object); });
    std::vector<const RFGob*> heading;
    // Tested before the first use of largest, which is the end for an empty band. A size of 0
    // means that no object has letters.
    if (largest == objects.end() || letterSize(**largest) == 0)
        return heading;
    // Of several equally large objects the first in reading order sets the height. With sizes 14,
    // 14 and 9 at y 4 and another 14 at y 30, the first two form the heading.
    const int32_t y = rfDesignedValue(static_cast<const RFBoxGob*>(*largest)->y);
    std::ranges::copy_if(objects, std::back_inserter(heading), [&](const RFGob* object) {
        return letterSize(*object) == letterSize(**largest) &&
               rfDesignedValue(static_cast<const RFBoxGob*>(object)->y) == y;
    });
    return heading;
}

} // namespace

RFReadRecorder::RFReadRecorder(const CVDeviceMetrics& metrics) : CVRecorder(metrics) {}
// Defined here because Plan and Shown are complete only in this file, and their unique_ptrs need
// that to delete them.
RFReadRecorder::~RFReadRecorder() = default;

// Hosts may change the definition between two sheets.
void RFReadRecorder::beginSheet() {
    // m_shown stays, so that rows on the next sheet can go on in the table begun on an earlier
    // one.
    m_plans.clear();
    tell(); // grounds and lines belong to no object
}

void RFReadRecorder::begin(const RFBand& band, const RFGob* object, int row) {
    // What lies inside decoration is decoration as well. An entry is pushed even then, because end
    // takes one off for each begin.
    const bool isHeard = m_open.empty() || m_open.back().element > 0;
    m_open.push_back(isHeard ? partOf(band, object, row, m_open.empty() ? 0 : m_open.back().element) : Part());
    tell();
}

void RFReadRecorder::end() {
    m_open.pop_back();
    tell();
}

void RFReadRecorder::beginParagraph(int number, const CVTextCell* around) {
    // Inside decoration, or outside any object, paragraphs get no element.
    const int text = m_open.empty() ? 0 : m_open.back().element;
    if (text == 0)
        return;
    // A new entry is 0, which no element has as its number. A paragraph met again under the same
    // text and number, for instance when it goes on elsewhere, keeps its element.
    int& paragraph = m_paragraphs[{text, number}];
    if (paragraph == 0)
        paragraph = add({.parent = around ? cellOf(text, *around) : text, .kind = CVElementKind::paragraph});
    setElement(paragraph, false);
}

// A row gets all its cells at once, also the empty ones.
int RFReadRecorder::cellOf(int text, const CVTextCell& cell) {
    int& table = m_tables[{text, cell.table}];
    // For a table within a cell the outer cell is made first. That adds to the same map, which
    // leaves the reference table valid.
    if (table == 0)
        table = add({.parent = cell.around ? cellOf(text, *cell.around) : text, .kind = CVElementKind::table});
    int& row = m_rows[{text, cell.row}];
    if (row == 0) {
        row = add({.parent = table, .kind = CVElementKind::row});
        for (int column = 0; column < cell.columns; ++column)
            add({.parent = row, .kind = CVElementKind::cell});
    }
    // Holds only because the cells were added straight after their row: with row 7 and three
    // columns they are 8, 9 and 10, and column 2 gives 10. Nothing may be added between them.
    return row + 1 + cell.column;
}

void RFReadRecorder::tell() {
    const Part part = m_open.empty() ? Part() : m_open.back();
    setElement(part.element, part.isPicture);
}

int RFReadRecorder::add(CVElement element) {
    // The first element is number 1. takeElements empties m_new but leaves m_count, so numbers
    // stay unique over all sheets. A parent has to exist before its children, as they refer to it
    // by number.
    m_new.push_back(std::move(element));
    return ++m_count;
}

RFReadRecorder::Plan& RFReadRecorder::planOf(RFInstance& instance) {
    std::unique_ptr<Plan>& plan = m_plans[&instance];
    if (!plan)
        plan = std::make_unique<Plan>(instance);
    return *plan;
}

RFReadRecorder::Part RFReadRecorder::partOf(const RFBand& band, const RFGob* object, int row, int parent) {
    // At this point m_open holds only the enclosing parts, as begin pushes the result afterwards.
    // The outermost report thus gets level 1, and one inside a single open object level 2.
    std::unique_ptr<Shown>& entry = m_shown[{&band.instance, parent}];
    if (!entry)
        entry = std::make_unique<Shown>(Shown{band.instance, parent, int(m_open.size()) + 1});
    Shown& shown = *entry;
    // Has to precede the search below: it may drop the lines of page bands and fill in those of
    // the headers.
    beginPage(shown);
    // A page whose headers say nothing new has its page bands painted as decoration.
    if (isOfPage(band) && shown.page != shown.firstPage)
        return {};
    const std::pair key(&band, isTitleInLayer(object, shown.title) ? kTitle : isOfPage(band) ? 0 : row);
    auto line = shown.lines.find(key);
    // A repeated group header gets an empty line, so all its objects turn out as decoration.
    if (line == shown.lines.end())
        line = shown.lines.emplace(key, isRepeated(band, row) ? Line() : readLine(shown, band, row)).first;
    // Objects that readLine passed over, such as invisible ones, are not in the line and become
    // decoration.
    const auto part = line->second.find(object);
    return part == line->second.end() ? Part() : part->second;
}

// Headers are heard again only on pages where they say something else.
void RFReadRecorder::beginPage(Shown& shown) {
    RFInstance& instance = shown.instance;
    // The scroll position tells pages apart; further objects of the same page change nothing.
    if (shown.page == instance.view.scrollY)
        return;
    shown.page = instance.view.scrollY;
    std::u16string heads;
    RFShownText buffer;
    // The inner max keeps the upper bound at 0 for a report without rows, since clamp needs bounds
    // in order. Whether the row exists is asked separately below.
    const int row = std::clamp(instance.view.firstRow, 0, std::max(instance.columns->primary.rowCount() - 1, 0));
    for (const auto& header : instance.report->headers)
        for (const auto& object : header->objects)
            if (tellsOfRows(*object) && instance.columns->primary.isRow(row))
                heads.append(static_cast<const RFTextualGob&>(*object).GetText(instance, row, buffer)) += u'\n';
    // If three pages are headed North, North and South, the second returns here and firstPage
    // stays with the first, so its headers are silent. The third goes on and becomes the new
    // firstPage.
    if (shown.firstPage >= 0 && (shown.page == shown.firstPage || heads == shown.heads))
        return;
    shown.firstPage = shown.page;
    shown.heads = heads;
    // Lines of rows are kept, so they are not read again; headers and footers get new elements.
    std::erase_if(shown.lines, [](const auto& line) { return isOfPage(*line.first.first); });
    beginReport(shown);
}

// Adds the title, the headers and then the place for the rows, all before the first object gets
// its part. The reading order therefore does not depend on which band is painted first.
void RFReadRecorder::beginReport(Shown& shown) {
    const RFRowframe& report = *shown.instance.report;
    Plan& plan = planOf(shown.instance);
    const int row = std::max(shown.instance.view.firstRow, 0);
    // Makes readRow open a new table under the new headings.
    shown.rows = 0;
    shown.title = plan.title;
    // Stored under kTitle, where partOf looks for it, apart from the other objects of its layer.
    if (isTitleInLayer(plan.title, plan.title))
        readFreely(shown, {plan.title}, row, shown.parent, shown.lines[{plan.title->band, kTitle}]);
    for (const auto& header : report.headers) {
        Line& line = shown.lines[{header.get(), 0}];
        if (rfIsLetterBand(*header))
            line[nullptr] = {add({.parent = shown.parent, .kind = CVElementKind::section})};
        readHeadings(shown, *header, row, line);
    }
    // Rows that form no table are gathered in a section, which follows the headers because it is
    // added after them.
    if (!plan.table.isTable())
        shown.rows = add({.parent = shown.parent, .kind = CVElementKind::section});
}

RFReadRecorder::Line RFReadRecorder::readLine(Shown& shown, const RFBand& band, int row) {
    Line line;
    Plan& plan = planOf(shown.instance);
    // Only rows read freely go into the section of all rows; in a table report, bands outside the
    // table stand beside it.
    const int parent = isOfPage(band) || plan.table.isTable() ? shown.parent : shown.rows;
    if (rfIsLetterBand(band))
        line[nullptr] = {add({.parent = parent, .kind = CVElementKind::section})};
    // Three ways to read a band: freely when it is outside the table, as headings when a table
    // begins with it, otherwise as rows of the open table.
    if (isOfPage(band) || !plan.table.holds(band))
        readFreely(shown, plan.orderOf(band), row, parent, line);
    else if (plan.table.beginsWith(band))
        shown.rows = 0, readHeadings(shown, band, row, line);
    else
        readRows(shown, plan.orderOf(band), row, CVElementKind::cell, line);
    return line;
}

// What stands above the headings is read before their table.
void RFReadRecorder::readHeadings(Shown& shown, const RFBand& band, int row, Line& line) {
    Plan& plan = planOf(shown.instance);
    std::vector<const RFGob*> headings, others;
    // Once a table is open, everything in a further header counts as a heading. The split is
    // finished before readRows can open the table, so one band is judged by one rule.
    const auto isHeading = [&](const RFGob* object) { return shown.rows > 0 || plan.table.isHeading(*object); };
    std::ranges::partition_copy(plan.orderOf(band), std::back_inserter(headings), std::back_inserter(others),
                                isHeading);
    readFreely(shown, others, row, shown.parent, line);
    if (plan.table.isTable())
        readRows(shown, headings, row, CVElementKind::headerCell, line);
}

// Each line of a band is a row, such as the totals below each other. Fields are side by side, at whatever height.
void RFReadRecorder::readRows(Shown& shown, std::vector<const RFGob*> objects, int row, CVElementKind cells,
                              Line& line) {
    // Removed first, so that an unheard object cannot begin a row or take up a cell. The list is a
    // copy, and the plan's order stays whole.
    std::erase_if(objects, [&](const RFGob* object) {
        return !isHeard(*object) || !rfIsVisibleInLine(shown.instance, *object, row);
    });
    for (auto first = objects.begin(); first != objects.end();) {
        // Each object is compared with the first of its row, not with its neighbour. In a detail
        // band none ends the row, so all its fields share one.
        const auto end = std::find_if(first, objects.end(), [&](const RFGob* object) {
            return object->band->kind != RFBandKind::detail && rfStandsBelow(*object, **first);
        });
        readRow(shown, {first, end}, row, cells, line);
        first = end;
    }
}

void RFReadRecorder::readRow(Shown& shown, std::span<const RFGob* const> objects, int row, CVElementKind cells,
                             Line& line) {
    const RFReadTable& table = planOf(shown.instance).table;
    // The table is made with its first row, so a band with nothing to read leaves no empty table.
    if (shown.rows == 0)
        shown.rows = add({.parent = shown.parent, .kind = CVElementKind::table});
    const int wholeRow = add({.parent = shown.rows, .kind = CVElementKind::row});
    // column is the next free column, cell the element filled last.
    int column = 0, cell = 0;
    const auto leaveEmpty = [&](int end) {
        for (; column < end; ++column)
            add({.parent = wholeRow, .kind = CVElementKind::cell});
    };
    for (const RFGob* object : objects) {
        const std::optional<RFReadTable::Cells> place = table.cellsOf(*object);
        // An object that begins before the next free column shares the last cell. With five
        // columns and places 0 to 1, 2 to 4 and 3 to 4 (ends excluded), column 1 is left empty,
        // the second object spans two, the third joins it, and one empty cell closes the row.
        if (cell == 0 || !place || place->first >= column) {
            leaveEmpty(place ? place->first : column);
            const int span = place ? place->end - place->first : 1;
            // Heading rows keep their header cells; only in other rows can a cell name its line.
            const bool isName = cells == CVElementKind::cell && place && table.namesLine(*place);
            cell = add({.parent = wholeRow, .kind = isName ? CVElementKind::lineHeaderCell : cells, .columns = span});
            column += span;
        }
        // A drawing is an element inside the cell, whereas text belongs to the cell itself.
        line[object] = readDrawing(shown.instance, *object, row, cell).value_or(Part{cell});
    }
    // Fills the row up to the table's full width, so that later columns are not missing.
    leaveEmpty(table.columnCount());
}

void RFReadRecorder::readFreely(Shown& shown, const std::vector<const RFGob*>& objects, int row, int parent,
                                Line& line) {
    // The objects are taken to be of one band, so the first one speaks for all.
    const RFBand* band = objects.empty() ? nullptr : objects.front()->band;
    const bool isOfGroup = band && band->kind == RFBandKind::groupHeader;
    const std::vector<const RFGob*> heading = isOfGroup ? headingOf(objects) : std::vector<const RFGob*>();
    int groupHeading = 0;
    for (const RFGob* object : objects) {
        if (!isHeard(*object) || !rfIsVisibleInLine(shown.instance, *object, row))
            continue;
        // A drawing without words still counts as dealt with: it is stored as decoration and gets
        // no paragraph.
        if (const std::optional<Part> drawing = readDrawing(shown.instance, *object, row, parent)) {
            line[object] = *drawing;
        } else if (std::ranges::find(heading, object) != heading.end()) {
            // All words of the heading share one element, made at the first visible one. In the
            // outermost report, whose title has level 1, group 0 gets level 2 and group 1 level 3.
            if (groupHeading == 0)
                groupHeading =
                    add({.parent = parent, .kind = CVElementKind::heading, .level = shown.level + 1 + band->index});
            line[object] = {groupHeading};
        } else {
            // Such an object is only a container: its paragraphs or the nested report's elements
            // are added under it later, as it is painted.
            const bool hasParts = object->kind == RFObjectKind::report || rfShowsRichText(shown.instance, *object);
            // A value is read with its label, which also stands alone where the value is blank.
            const RFTextGob* const label = hasParts ? nullptr : planOf(shown.instance).labelOf(*object);
            // A label that is the title or part of the group's heading stays a heading, and its
            // value is read as a paragraph of its own.
            const bool isLabel = label && label != shown.title && std::ranges::find(heading, label) == heading.end();
            // Finds the label only if it came earlier in this line. Otherwise the value cannot go
            // inside it and becomes a paragraph.
            const auto before = isLabel ? line.find(label) : line.end();
            const CVElementKind kind = object == shown.title  ? CVElementKind::heading
                                       : hasParts             ? CVElementKind::section
                                       : before != line.end() ? CVElementKind::span
                                                              : CVElementKind::paragraph;
            line[object] = {add({.parent = before == line.end() ? parent : before->second.element,
                                 .kind = kind,
                                 .level = shown.level})};
        }
    }
}

// Nothing for an object whose text is read.
std::optional<RFReadRecorder::Part> RFReadRecorder::readDrawing(RFInstance& instance, const RFGob& object, int firstRow,
                                                                int parent) {
    const int row = rfRowMeantBy(object, firstRow);
    const auto inWords = [&](CVElementKind kind, std::u16string words) {
        // Without words no element is made, and the result is decoration rather than nothing.
        return words.empty() ? Part() : Part{add({.parent = parent, .kind = kind, .words = std::move(words)}), true};
    };
    // Asked before isPicture, so a column shown as a choice is read by its state even if it is
    // also marked as a picture.
    if (std::optional<std::u16string> words = choiceWords(instance, object, row))
        return inWords(CVElementKind::paragraph, *std::move(words));
    if (isPicture(object))
        return inWords(CVElementKind::picture, rfPictureInFull(instance, object, row));
    // Without a name there is nothing to ask the description by, so the object is left to be read
    // as text.
    if (!isHosted(object) || object.name.empty())
        return std::nullopt;
    const std::u16string words = rfInstanceDescribe(instance, object.name + u".accessiblename");
    // An answer of a single character is not taken for a name.
    if (words.size() > 1)
        return inWords(CVElementKind::picture, words);
    const bool isDrawn = object.kind == RFObjectKind::inkPicture; // others show texts
    // An ink picture falls back on its own name; other hosted objects return nothing and are read
    // as text.
    return isDrawn ? std::optional(inWords(CVElementKind::picture, ShrNameNormalize(object.name))) : std::nullopt;
}
