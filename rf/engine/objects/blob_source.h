// An object that shows a blob column says where its blobs lie in the database: they are read and written row by row,
// apart from the select. The kinds themselves are in rf/hosted.
#pragma once

#include "rf/engine/objects/gob.h"
#include "rf/engine/rows/store/blob_cell.h"

class RFRowframe;

enum class RFBlobFileType : int32_t { ole = 0, rtf = 1, img = 2, xps = 3 };

struct RFBlobSource {
    virtual ~RFBlobSource() = default;

    int16_t column = 0;
    std::u16string table;
    std::u16string keyClause; // ":name" and ":#3" stand for the row's items
    RFBlobFileType fileType = RFBlobFileType::ole;
    RFProperty pictureColumn; // of ink
    int16_t rowInDetail = 0;
};

const RFBlobSource* rfBlobSourceOf(const RFGob&); // null for other objects
// For each blob column the first object that shows it.
std::vector<const RFGob*> rfBlobObjects(const RFRowframe&);
const RFGob* rfBlobObjectOf(const RFRowframe&, int column);
// The row that an object shows in the line that begins with a row; both count from 0.
int rfRowOfBlob(const RFGob&, int firstRow);
// Draws the blob again in every report that shows the row, counted from 0.
void rfBlobChanged(RFInstance&, int row, int column);
// The stored blob of a row counted from 0. Null when there is no such row, or it has no blob.
RFBlobCell* rfBlobCellOf(const RFInstance&, const RFBlobSource&, int row);
