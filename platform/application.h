// Text and pictures need an application object. A host with windows has one; for any other, the first use makes one
// that needs no display.
#pragma once

void cvEnsureApplication();
