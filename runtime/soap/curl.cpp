/*
 * Opens libcurl and looks up its functions by name, failing alike for a missing library and a
 * missing function.
 */
#include "runtime/soap/curl.h"

#include "runtime/soap/error.h"

#include <dlfcn.h>

ShrCurl::Entry ShrCurl::find(const char* name) {
    // Tried once: a null handle stays null until the process ends.
    static void* const library = dlopen("libcurl.so.4", RTLD_NOW | RTLD_LOCAL);
    if (void* const address = library ? dlsym(library, name) : nullptr)
        return {address};
    throw ShrSoapError("The web cannot be asked without libcurl.so.4.");
}

const ShrCurl& ShrCurl::loaded() {
    static const ShrCurl functions;
    return functions;
}
