// A kind of object from a room above at which the tab key can stop derives from this, too.
#pragma once

#include "rf/engine/objects/gob.h"

class RFFocusable {
public:
    virtual int16_t& placeInTabOrder() = 0;
    virtual const RFProperty& enabledProperty() const = 0; // none: it always is

protected:
    ~RFFocusable() = default;
};
