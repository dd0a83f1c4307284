# cmake -D TARGET=FILE -P build-name.cmake: writes the commit and its day, as a C text, for --version. Sources that were
# unpacked from an archive of git know them from build-name.txt.
set(sources ${CMAKE_CURRENT_LIST_DIR}/..)
file(READ ${CMAKE_CURRENT_LIST_DIR}/build-name.txt name)
if(name MATCHES "Format")
  execute_process(COMMAND git -C ${sources} log -1 --format=%h,\ %as OUTPUT_VARIABLE name ERROR_QUIET)
  execute_process(COMMAND git -C ${sources} diff --quiet HEAD RESULT_VARIABLE isChanged ERROR_QUIET)
  if(name AND isChanged)
    string(APPEND name ", changed")
  endif()
endif()
string(REPLACE "\n" "" name "${name}")
if(name)
  set(name " (${name})")
endif()
file(CONFIGURE OUTPUT ${TARGET} CONTENT "\"${name}\"\n" @ONLY) # which leaves one alone that is the same
