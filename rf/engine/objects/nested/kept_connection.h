// An owner that logs in itself does so once for itself and all its children: the connection stays open while any of
// these lives.
#pragma once

#include "rf/engine/report/instance.h"

class CVTransaction;

class RFKeptConnection {
public:
    // For any member of a family. It does nothing for a report that has no children and is none.
    explicit RFKeptConnection(const RFInstance& member);
    // The place of the connection, which may be empty yet. Null when nobody keeps one.
    static std::shared_ptr<CVTransaction>* find(const RFInstance& member);

private:
    std::shared_ptr<std::shared_ptr<CVTransaction>> m_place;
};
