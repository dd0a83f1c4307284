/*
 * Holds what objects on blob columns share: checks on the definition, access to a row's bytes, and
 * attribute sections that the object kinds put into their tables. Changes go into the row store
 * first and are then announced through rfBlobChanged, both for a new value and for one that is put
 * back.
 */
#include "rf/hosted/objects/hosted_gob.h"

#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

namespace {

constexpr RFAttribute kFocus[] = {
    yesNoFlag<&RFGob::flags>(u"focusrectangle", RFObjectFlag::focusRectangle),
    tabSequence<&RFHostedGob::tabSequence>(),
    enabled<&RFHostedGob::enabled>(),
};
constexpr RFAttribute kBorder[] = {property<&RFBoxGob::border>(u"border").refreshes(RFModifyEffect::horizontalExtent)};

// Definitions are written without deleted columns, so that later columns get smaller numbers.
constexpr RFAttributeCodec kColumnNumber = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* member) {
        return rfattribute::NumberCodecs<int16_t>::integer.parse(context, attribute, member);
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerInteger(*static_cast<const int16_t*>(member));
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        const size_t number = size_t(*static_cast<const int16_t*>(member));
        // If column 2 was deleted, columnNumbers can map 3 to 2. A number outside the list is
        // written as it is.
        writer.integer(name, number < writer.columnNumbers.size() ? writer.columnNumbers[number] : int(number));
    }};

constexpr RFAttribute kColumn[] = {custom<&RFBlobSource::column>(u"id", kColumnNumber).isRequired().notModifiable()};
constexpr RFAttribute kPlace[] = {
    text<&RFBlobSource::table>(u"table").isRequired().answersEscaped(),
    text<&RFBlobSource::keyClause>(u"keyclause").isRequired().answersEscaped(),
};

} // namespace

bool RFBlobGob::finishStatement(RFCompileContext& context) {
    // The column must exist before its type is looked up. A rowsPerDetail of 0 counts as 1, so
    // then only row 0 is accepted.
    const RFColumnTable& columns = *context.instance.columns;
    return columns.isColumn(column) && columns.columns[size_t(column)].isBlob() && rowInDetail >= 0 &&
           rowInDetail < std::max(1, context.instance.rowsPerDetail) && RFHostedGob::finishStatement(context);
}

void RFBlobGob::change(RFInstance& instance, int row, std::string_view bytes) const {
    RFColumnTable& columns = *instance.columns;
    // Does nothing, and reports nothing, in query mode or when the row or blob column does not
    // exist.
    if (instance.isQueryMode || !columns.primary.isRow(row) || !columns.isColumn(column) ||
        !columns.columns[size_t(column)].isBlob())
        return;
    columns.primary.changeBlob(row, column, bytes);
    rfBlobChanged(instance, row, column);
}

void RFBlobGob::putBack(RFInstance& instance, int row, const RFKeptBytes& before) const {
    // Unlike change(), this checks neither row nor column: pass a row that change() accepted and
    // that still exists.
    instance.columns->primary.putBlobBack(row, column, before);
    rfBlobChanged(instance, row, column);
}

std::optional<std::string> RFBlobGob::bytesOf(const RFInstance& instance, int row) const {
    const RFBlobCell* cell = rfBlobCellOf(instance, *this, row);
    // A missing cell counts as an empty blob, so callers can tell it from one that cannot be read.
    return cell ? cell->content.read() : std::string();
}

RFAttributeSection rfFocusSection() {
    return own(kFocus);
}

RFAttributeSection rfBorderSection() {
    return own(kBorder);
}

RFAttributeSection rfBlobColumnSection() {
    // These rows refer to members of RFBlobSource, a second base class, so ofBlobSource converts
    // the object's address first.
    return ofBlobSource(kColumn);
}

RFAttributeSection rfBlobPlaceSection() {
    return ofBlobSource(kPlace);
}

CVRect rfFittedRect(CVSize picture, const CVRect& place) {
    // The smaller ratio keeps the whole picture visible: 200 by 100 in a place of 100 by 100
    // becomes 100 by 50. Small pictures are enlarged. Neither side of the picture may be 0.
    const double scale = std::min(double(place.width()) / picture.width, double(place.height()) / picture.height);
    return CVRect::at(place.left, place.top, int(picture.width * scale + 0.5), int(picture.height * scale + 0.5));
}
