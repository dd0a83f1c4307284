/* A report inside the window of a host that knows nothing but Xlib. Keys go to the report after a click or F2, and come
 * back to the host behind its last item. What happens is printed; Q ends it.
 *
 *     example-xlib-host
 */
#include <rowframe/editing.h>

#include <X11/Xlib.h>
#include <X11/keysym.h>
#include <poll.h>
#include <stdio.h>

/* Places a compiled report of two columns inside a plain Xlib window and prints what happens. main
   makes the window, has the library adopt it by number and creates the report as its child; the
   report's events then come to hear as messages to the parent. One loop serves both sides in turn,
   the library's messages and the host's own X events. */
static const char16_t kDefinition[] =
    u"release 25; rowframe(units=1 color=16777215) header(height=0) detail(height=40) footer(height=0) "
    u"summary(height=0)"
    u" table(column=(type=char(40) name=name dbname=\"name\") column=(type=char(40) name=town dbname=\"town\"))"
    u" column(band=detail id=1 tabsequence=1 border=\"5\" x=\"10\" y=\"10\" width=\"180\" height=\"20\")"
    u" column(band=detail id=2 tabsequence=2 border=\"5\" x=\"210\" y=\"10\" width=\"180\" height=\"20\")"
    u" data(\"Ada\", \"London\",)";

static Display* display;
static Window own;

static void printText(const char16_t* text) {
    for (; *text; ++text)
        printf(*text < 128 ? "%c" : "\\u%04x", *text);
    putchar('\n');
}

static int64_t hear(RFWindow parent, uint32_t message, int64_t first, int64_t second) {
    /* The event's number stands in the upper half of first, and second is the report's window,
       which rfGetNotifyArgs needs below. */
    const int event = message == RF_WM_COMMAND ? (int)(first >> 16) : 0;
    (void)parent;
    if (event == RF_ITEM_CHANGING) {
        printf("report: ");
        printText((const char16_t*)rfGetNotifyArgs((RFWindow)second, NULL)[2]);
    } else if (event == RF_FOCUS_GOT || event == RF_FOCUS_LOST) {
        puts(event == RF_FOCUS_GOT ? "report has the keys" : "host has the keys");
    }
    return 0;
}

int main(void) {
    setvbuf(stdout, NULL, _IOLBF, 0);
    display = XOpenDisplay(NULL);
    if (!display)
        return fputs("There is no display.\n", stderr), 1;
    own = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 440, 120, 0, 0, 0xE4EBF5);
    XStoreName(display, own, "Xlib host");
    XSelectInput(display, own, KeyPressMask);
    XMapWindow(display, own);
    /* Xlib holds requests back, and the window must exist at the server before it is adopted by
       its number. */
    XSync(display, False);

    const RFWindow parent = rfAdoptWindow(RF_X11_WINDOW, own, hear);
    const RFWindow report = rfCreateWindowEx(RF_EX_FLAT_CONTROLS, NULL, NULL, RF_VISIBLE | RF_BORDER, 20, 40, 400, 40,
                                             parent, NULL, NULL, rfCompile(kDefinition, NULL, NULL));
    if (!parent || !report)
        return fputs("The report got no window.\n", stderr), 1;

    for (KeySym key = NoSymbol; key != XK_q && rfProcessMessages();) {
        if (!XPending(display)) {
            /* Waits for the host's events for at most 20 milliseconds, then goes round again so
               that the report's messages are not held up. */
            poll(&(struct pollfd){ConnectionNumber(display), POLLIN, 0}, 1, 20);
            continue;
        }
        XEvent event;
        XNextEvent(display, &event);
        /* Index 0 ignores Shift, so q and Q both end the loop. */
        key = event.type == KeyPress ? XLookupKeysym(&event.xkey, 0) : NoSymbol;
        if (key == XK_F2)
            rfSendMessage(report, RF_WM_SETFOCUS, 0, 0);
        else if (key != NoSymbol)
            printf("host: %s\n", XKeysymToString(key));
    }
    /* The adopted window goes first, while the display connection that made it is still open. */
    rfDestroyWindow(parent);
    XCloseDisplay(display);
    return 0;
}
