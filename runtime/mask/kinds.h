// The kinds of edit mask, for ShrEditMask::create.
#pragma once

#include "runtime/mask/edit_mask.h"

// Each function makes one kind of mask, which the caller owns; the text and number makers return
// null for settings they cannot guide.
std::unique_ptr<ShrEditMask> shrMakeTextMask(const ShrMaskSettings&, const ShrRegion&);
std::unique_ptr<ShrEditMask> shrMakeNumberMask(const ShrMaskSettings&, const ShrRegion&);
std::unique_ptr<ShrEditMask> shrMakeDateTimeMask(const ShrMaskSettings&, const ShrRegion&);
std::unique_ptr<ShrEditMask> shrMakeChoiceMask(const ShrMaskSettings&, const ShrRegion&);
