// The hosted control that shows XPS documents: one page, as large as fits. While it is open, Page Up and Page Down turn
// the pages. The program rowframe-xps reads the documents.
#pragma once

#include "include/rowframe/hosted.h"

const RFHostedControl& rfXpsViewer();
