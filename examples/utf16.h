/* The library speaks UTF-16, and the rest of a program UTF-8. Both need setlocale(LC_CTYPE, "C.UTF-8"). */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <uchar.h>
#include <wchar.h>

/* To be freed. */
static inline char16_t* utf16(const char* text) {
    char16_t* result = (char16_t*)calloc(strlen(text) + 1, sizeof(char16_t));
    char16_t* end = result;
    mbstate_t state = {0};
    for (const char* stop = text + strlen(text); text < stop;) {
        size_t used = mbrtoc16(end, text, (size_t)(stop - text), &state);
        if (used > (size_t)(stop - text) && used != (size_t)-3)
            break;
        text += used == (size_t)-3 ? 0 : used;
        ++end;
    }
    return result;
}

static inline void print16(const char16_t* text) {
    char bytes[8];
    mbstate_t state = {0};
    for (; *text; ++text)
        fwrite(bytes, 1, c16rtomb(bytes, *text, &state) % sizeof bytes, stdout);
}
