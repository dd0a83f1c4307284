// Tools that cannot call the library put a request into the file qmqarfi.ini, beside the user's settings, and send
// message 1362. The answer goes to the file that the request names, as UTF-16.
#pragma once

class RFRowframe;

// Kind 1 describes, 2 reads an item, 3 saves the rows. 0, or the code of what failed.
int rfServeProfileRequest(RFRowframe&, int kind);
