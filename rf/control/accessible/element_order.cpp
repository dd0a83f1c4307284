/*
 * Puts what a report shows into one numbered sequence and turns a number into an element and back.
 * The elements before and after the rows are gathered anew when asked for; those of the rows are
 * only counted, as running totals in m_starts, and one row's list is built when an index falls
 * into it. countRows refreshes these totals when shape() differs from the remembered m_shape, so
 * it has to run before m_starts is read. ofRow and countRows must agree on what a row holds, which
 * is why both go through forEachBandOfRow.
 */
#include "rf/control/accessible/element_order.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/render/paint/items/choice_item.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>

namespace {

// Keeps the totals within int and leaves almost as much again for the elements before and after
// the rows, which count() adds.
constexpr int64_t kMostElements = 1 << 30; // of all rows
// Asked only for objects without a column; a column is judged by its edit control instead.
constexpr RFObjectKind kUntoldKinds[] = {RFObjectKind::ellipse,    RFObjectKind::line,
                                         RFObjectKind::rectangle,  RFObjectKind::roundRectangle,
                                         RFObjectKind::inkPicture, RFObjectKind::custom};

void append(std::vector<RFElement>& all, const RFInstance& instance, const RFBand* band) {
    const std::vector<RFElement> more = rfElementsOfBand(instance, band);
    all.insert(all.end(), more.begin(), more.end());
}

// Row 7 on a line that starts with row 6 has place 1.
int placeOf(const RFInstance& instance, int row) {
    return row - RFStrip(instance).lineOf(row);
}

// An excluded row has no detail but can still carry headers and trailers of its groups.
bool hasDetail(const RFInstance& instance, int row) {
    return !instance.columns->primary.row(row).flags.has(RFRowFlag::excluded);
}

// Where rows stand side by side, group headers belong to the first of them and trailers to the last.
template <typename Visit>
void forEachBandOfRow(const RFInstance& instance, RFStrip& strip, int row, Visit visit) {
    if (instance.report->groups.empty())
        return hasDetail(instance, row) ? visit(*instance.report->detail) : void();
    // These are the bands of the whole line. The detail is shared by its rows and taken whatever
    // its band.row is; a header or trailer is taken only for its own row, or it would be read
    // again for each neighbour.
    for (const RFStripBand& band : strip.bandsOfLine(strip.lineOf(row)))
        if (band.band->kind == RFBandKind::detail ? hasDetail(instance, row)
                                                  : band.row == row && rfComesWithRows(*band.band))
            visit(*band.band);
}

// One detail band holds the objects for all rows of a line, so each object belongs to one place.
// Objects of other bands are not bound to a place.
bool standsAt(const RFElement& element, int place) {
    return element.object->band->kind != RFBandKind::detail || rfPlaceInLine(*element.object) == place;
}

int indexIn(const std::vector<RFElement>& elements, const RFElement& element) {
    const auto found = std::ranges::find(elements, element);
    return found == elements.end() ? -1 : int(found - elements.begin());
}

} // namespace

bool rfComesWithRows(const RFBand& band) {
    return band.kind == RFBandKind::detail || band.kind == RFBandKind::groupHeader ||
           band.kind == RFBandKind::groupTrailer;
}

std::vector<RFElement> rfElementsOfBand(const RFInstance& instance, const RFBand* band) {
    std::vector<RFElement> elements;
    // Lets callers pass on a foreground, summary or footer that the report may not have.
    if (!band)
        return elements;
    // The last row stands for all rows when a column is tested for choices, so a band has the same
    // elements on each row and can be counted once.
    const int lastRow = instance.columns->primary.rowCount() - 1;
    const bool isLabel = std::ranges::any_of(band->objects, [](const auto& object) { return object->labelOriginal; });
    for (const auto& object : band->objects) {
        if (isLabel && !object->labelOriginal) // only its copies are seen
            continue;
        const RFElement element{object.get()};
        const RFColumnGob* column = element.column();
        // Each entry of the code table is an element of its own: three entries give choices 0, 1
        // and 2, and an empty table gives none.
        if (column && column->edit.control().hasButtons && rfIsChoiceItem(instance, *column, lastRow)) {
            for (int choice = 0; choice < std::ssize(column->codeTable(instance).entries); ++choice)
                elements.push_back({object.get(), -1, choice});
        } else if (column ? !column->edit.control().isRichText : !std::ranges::count(kUntoldKinds, object->kind)) {
            elements.push_back(element);
        }
    }
    return elements;
}

RFElementOrder& RFElementOrder::of(RFInstance& instance) {
    return instance.states.of<RFElementOrder>(instance);
}

std::vector<RFElement> RFElementOrder::beforeRows() const {
    std::vector<RFElement> all = rfElementsOfBand(m_instance, m_instance.report->foreground.get());
    for (const auto& header : m_instance.report->headers)
        append(all, m_instance, header.get());
    return all;
}

std::vector<RFElement> RFElementOrder::ofRow(int row) const {
    std::vector<RFElement> all;
    RFStrip strip(m_instance);
    forEachBandOfRow(m_instance, strip, row, [&](const RFBand& band) { append(all, m_instance, &band); });
    // The detail brought the elements of the whole line. Those of neighbouring rows must go, just
    // as countRows adds only the count of the row's own place.
    std::erase_if(all, [&](const RFElement& element) { return !standsAt(element, placeOf(m_instance, row)); });
    // Until here the row is -1, which indexOf and contains take to mean outside the rows.
    for (RFElement& element : all)
        element.row = row;
    return all;
}

std::vector<RFElement> RFElementOrder::afterRows() const {
    const RFRowframe& report = *m_instance.report;
    std::vector<RFElement> all;
    for (const RFBand* band : {report.summary.get(), report.footer.get(), report.background.get()})
        append(all, m_instance, band);
    return all;
}

// What the number of elements depends on. Values and pages count only with groups, because they change the group
// headers.
std::vector<int64_t> RFElementOrder::shape() const {
    const RFRowframe& report = *m_instance.report;
    std::vector<int64_t> shape{m_instance.columns->rowChanges, report.RowCount(), m_instance.rowsPerDetail};
    // One number for each detail element, so an added object changes the length and a moved one
    // the value.
    for (const RFElement& element : rfElementsOfBand(m_instance, report.detail.get()))
        shape.push_back(rfPlaceInLine(*element.object));
    if (!report.groups.empty())
        shape.insert(shape.end(), {m_instance.changeCount, m_instance.pages.pageHeight, m_instance.pages.totalHeight});
    return shape;
}

void RFElementOrder::countRows() {
    std::vector<int64_t> now = shape();
    // The first call always counts, because m_shape starts empty and shape() has at least three
    // numbers. From then on m_starts has at least its leading 0, so back() is valid.
    if (now == m_shape)
        return;
    const RFRowframe& report = *m_instance.report;
    // Each band is examined once here, and the loop over the rows only adds up numbers. There is
    // at least one place even if rowsPerDetail is 0.
    std::vector<int64_t> byPlace(size_t(std::max(1, m_instance.rowsPerDetail))), headers, trailers;
    // A place beyond the line is not counted; a negative one becomes a huge size_t and drops out
    // the same way.
    for (const RFElement& element : rfElementsOfBand(m_instance, report.detail.get()))
        if (const auto place = size_t(rfPlaceInLine(*element.object)); place < byPlace.size())
            ++byPlace[place];
    for (const auto& group : report.groups) {
        headers.push_back(std::ssize(rfElementsOfBand(m_instance, &group->header)));
        trailers.push_back(std::ssize(rfElementsOfBand(m_instance, &group->trailer)));
    }
    RFStrip strip(m_instance);
    // With two rows to a line, 3 elements at the first place, 2 at the second and no groups, three
    // rows give 0, 3, 5, 8.
    m_starts.assign(1, 0);
    int64_t sum = 0;
    for (int row = 0, rows = report.RowCount(); row < rows; ++row) {
        forEachBandOfRow(m_instance, strip, row, [&](const RFBand& band) {
            sum += band.kind == RFBandKind::detail
                       ? byPlace.at(size_t(row - strip.lineOf(row)))
                       : (band.kind == RFBandKind::groupHeader ? headers : trailers).at(size_t(band.index));
        });
        // Only the stored value is capped, while the sum goes on in 64 bits. The starts never
        // decrease, which the binary search in at() relies on.
        m_starts.push_back(int(std::min(sum, kMostElements)));
    }
    // Remembered last, so that a count broken off by an exception is made again on the next call.
    m_shape = std::move(now);
}

int RFElementOrder::count() {
    countRows();
    return int(beforeRows().size() + afterRows().size()) + m_starts.back();
}

std::optional<RFElement> RFElementOrder::at(int index) {
    const auto among = [](const std::vector<RFElement>& elements, int at) {
        return size_t(at) < elements.size() ? std::optional(elements[size_t(at)]) : std::nullopt;
    };
    const std::vector<RFElement> before = beforeRows();
    // Needs no count of the rows. A negative index ends here too and gives nothing, because its
    // size_t is past any size.
    if (index < std::ssize(before))
        return among(before, index);
    countRows();
    index -= int(before.size());
    if (index >= m_starts.back())
        return among(afterRows(), index - m_starts.back());
    // The last row that starts at or before the index, which skips rows without elements: with
    // starts 0, 3, 3, 5, index 3 leads to row 2, not to the empty row 1.
    const auto start = std::ranges::upper_bound(m_starts, index) - 1;
    return among(ofRow(int(start - m_starts.begin())), index - *start);
}

int RFElementOrder::indexOf(const RFElement& element) {
    const std::vector<RFElement> before = beforeRows();
    if (const int index = indexIn(before, element); index >= 0)
        return index;
    countRows();
    const int index = indexIn(element.row < 0 ? afterRows() : ofRow(element.row), element);
    // The reverse of at(): with 4 elements before the rows, a row start of 6 and position 1 in the
    // row, the index is 11.
    return index < 0 ? -1 : int(before.size()) + (element.row < 0 ? m_starts.back() : m_starts[element.row]) + index;
}

// Looks only into the element's own band or row, so it needs no totals and changes nothing that is
// remembered.
bool RFElementOrder::contains(const RFElement& element) const {
    return indexIn(element.row < 0 ? rfElementsOfBand(m_instance, element.object->band) : ofRow(element.row),
                   element) >= 0;
}
