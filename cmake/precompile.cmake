# precompile(TARGET [QT|TESTS]): the target's sources find cmake/precompiled.h compiled.
#
# Normally every target compiles it for itself. With ROWFRAME_SHARED_HEADERS (clang only) it is compiled once into the
# user's cache folder: all work trees then compile with the same arguments, and ccache serves one from another.
option(ROWFRAME_SHARED_HEADERS "Share one precompiled header between all work trees (clang)" OFF)
set(precompiledHeader ${CMAKE_CURRENT_LIST_DIR}/precompiled.h)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${precompiledHeader})

function(shared_header kind result)
  string(TOUPPER "${CMAKE_BUILD_TYPE}" type)
  separate_arguments(flags UNIX_COMMAND "-std=c++20 -fPIC ${CMAKE_CXX_FLAGS} ${CMAKE_CXX_FLAGS_${type}}")
  list(APPEND flags -fvisibility=hidden -fvisibility-inlines-hidden -DROWFRAME_PRECOMPILE_${kind})
  if(kind STREQUAL QT)
    list(TRANSFORM Qt6Widgets_INCLUDE_DIRS PREPEND -isystem OUTPUT_VARIABLE folders)
    list(TRANSFORM qtDefinitions PREPEND -D OUTPUT_VARIABLE definitions)
    list(APPEND flags ${folders} ${definitions})
  elseif(kind STREQUAL TESTS)
    list(APPEND flags -DGTEST_HAS_PTHREAD=1)
  endif()
  file(READ ${precompiledHeader} text)
  string(MD5 key "${text} ${flags} ${CMAKE_CXX_COMPILER_VERSION} ${Qt6_VERSION} ${GTest_VERSION}")
  set(folder $ENV{HOME}/.cache/rowframe/${key})
  file(LOCK ${folder}.lock GUARD FUNCTION)
  if(NOT EXISTS ${folder}/precompiled.pch)
    file(WRITE ${folder}/precompiled.h "${text}")
    execute_process(COMMAND ${CMAKE_CXX_COMPILER} ${flags} -fpch-instantiate-templates -Xclang -fno-pch-timestamp
                            -x c++-header ${folder}/precompiled.h -o ${folder}/precompiled.pch
                    COMMAND_ERROR_IS_FATAL ANY)
  endif()
  set(${result} ${folder}/precompiled.pch PARENT_SCOPE)
endfunction()

function(precompile target)
  set(kind STANDARD ${ARGN})
  list(GET kind -1 kind)
  if(ROWFRAME_SHARED_HEADERS)
    shared_header(${kind} header)
    target_compile_options(${target} PRIVATE "$<$<COMPILE_LANGUAGE:CXX>:SHELL:-include-pch ${header}>")
  else()
    target_compile_definitions(${target} PRIVATE ROWFRAME_PRECOMPILE_${kind})
    target_precompile_headers(${target} PRIVATE "$<$<COMPILE_LANGUAGE:CXX>:${precompiledHeader}>")
  endif()
endfunction()
