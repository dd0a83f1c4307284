// libcurl brings two dozen other libraries, and few reports ask the web. So it is loaded for the first request, and its
// functions stand here under their own names.
#pragma once

#include <curl/curl.h>

// A table of function pointers. The member initialisers fill it when the one instance is made, so
// a single function that is not found makes the whole construction throw.
class ShrCurl {
    // Converts itself to the pointer type of the member that it initialises, so find needs no type
    // argument.
    struct Entry {
        void* address;
        template <typename Function>
        operator Function*() const {
            return reinterpret_cast<Function*>(address);
        }
    };
    static Entry find(const char* name); // throws ShrSoapError when there is no libcurl

public:
    // The first call builds the table. If that throws, the next call begins again.
    static const ShrCurl& loaded();

    // decltype only takes the type from the header and makes no link to the library. Nothing
    // compares that type with the string, so both must name the same function.
    decltype(&curl_global_init) global_init = find("curl_global_init");
    decltype(&curl_free) free = find("curl_free");
    decltype(&curl_easy_init) easy_init = find("curl_easy_init");
    // Takes variable arguments, so values arrive unconverted: an option that wants a long must be
    // given a long, not an int.
    decltype(&curl_easy_setopt) easy_setopt = find("curl_easy_setopt");
    decltype(&curl_easy_getinfo) easy_getinfo = find("curl_easy_getinfo");
    decltype(&curl_easy_strerror) easy_strerror = find("curl_easy_strerror");
    decltype(&curl_easy_unescape) easy_unescape = find("curl_easy_unescape");
    decltype(&curl_easy_cleanup) easy_cleanup = find("curl_easy_cleanup");
    decltype(&curl_multi_init) multi_init = find("curl_multi_init");
    decltype(&curl_multi_add_handle) multi_add_handle = find("curl_multi_add_handle");
    decltype(&curl_multi_remove_handle) multi_remove_handle = find("curl_multi_remove_handle");
    decltype(&curl_multi_perform) multi_perform = find("curl_multi_perform");
    decltype(&curl_multi_poll) multi_poll = find("curl_multi_poll");
    decltype(&curl_multi_info_read) multi_info_read = find("curl_multi_info_read");
    decltype(&curl_multi_cleanup) multi_cleanup = find("curl_multi_cleanup");
    decltype(&curl_slist_append) slist_append = find("curl_slist_append");
    decltype(&curl_slist_free_all) slist_free_all = find("curl_slist_free_all");
    decltype(&curl_url) url = find("curl_url");
    decltype(&curl_url_get) url_get = find("curl_url_get");
    decltype(&curl_url_set) url_set = find("curl_url_set");
    decltype(&curl_url_cleanup) url_cleanup = find("curl_url_cleanup");

private:
    ShrCurl() = default;
};
