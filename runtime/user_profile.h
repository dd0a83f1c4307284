// The user's settings together with the region made of them, replaced as one.
#pragma once

#include "runtime/region.h"
#include "runtime/settings.h"

struct ShrUserProfile {
    explicit ShrUserProfile(ShrSettings given)
        : settings(std::move(given)), region(ShrRegion::fromSettings(settings)) {}

    ShrSettings settings;
    ShrRegion region;
};

std::shared_ptr<const ShrUserProfile> shrUserProfile();
