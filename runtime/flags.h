// Sets of named bits, for the floors above the platform.
#pragma once

#include "platform/flags.h"
