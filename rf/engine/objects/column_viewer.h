// An object that shows the items of a column, although none of its expressions names them.
#pragma once

struct RFColumnViewer {
    virtual ~RFColumnViewer() = default;
    virtual int viewedColumn() const = 0;
};
