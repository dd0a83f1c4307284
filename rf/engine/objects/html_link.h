#pragma once

#include "rf/engine/objects/settings.h"

// The arguments of an RFHtmlLink, which more than one statement has.
extern const RFAttributeCodec rfHtmlLinkArguments;
