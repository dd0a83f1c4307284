# precompile(TARGET [QT|TESTS] [MODEL]): its sources find precompiled.h compiled, and with MODEL precompiled_model.h.
#
# Normally every target compiles it for itself. With ROWFRAME_SHARED_HEADERS (clang only) it is compiled once into the
# user's cache folder: all work trees then compile with the same arguments, and ccache serves one from another.
option(ROWFRAME_SHARED_HEADERS "Share one precompiled header between all work trees (clang)" OFF)
set(precompiledHeader ${CMAKE_CURRENT_LIST_DIR}/precompiled.h)
set(modelHeader ${CMAKE_CURRENT_LIST_DIR}/precompiled_model.h)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${precompiledHeader})

function(header_flags kind result)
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
  set(${result} ${flags} PARENT_SCOPE)
endfunction()

function(shared_header kind result)
  header_flags(${kind} flags)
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

# The headers of the model on top of that. They lie in the work tree, so each tree compiles them for itself; ccache
# knows them by a sum of their content, which is the same in all trees.
function(model_header kind result)
  set(header ${CMAKE_BINARY_DIR}/model_${kind}.pch)
  set(${result} ${header} PARENT_SCOPE)
  if(TARGET model_${kind})
    return()
  endif()
  shared_header(${kind} below)
  header_flags(${kind} flags)
  add_custom_command(OUTPUT ${header} DEPFILE ${header}.d COMMENT "Precompiling the model" VERBATIM
    COMMAND ${CMAKE_CXX_COMPILER} ${flags} -I${CMAKE_SOURCE_DIR} -I${CMAKE_SOURCE_DIR}/include -include-pch ${below}
            -fpch-instantiate-templates -Xclang -fno-pch-timestamp -MD -MF ${header}.d -x c++-header ${modelHeader} -o ${header}
    COMMAND sh -c "(echo ${below}; grep -o '${CMAKE_SOURCE_DIR}/[^ :]*[.]h' ${header}.d | xargs cat) | md5sum >${header}.sum")
  add_custom_target(model_${kind} DEPENDS ${header})
endfunction()

function(precompile target)
  cmake_parse_arguments(with "MODEL" "" "" ${ARGN})
  set(kind STANDARD ${with_UNPARSED_ARGUMENTS})
  list(GET kind -1 kind)
  if(NOT ROWFRAME_SHARED_HEADERS)
    target_compile_definitions(${target} PRIVATE ROWFRAME_PRECOMPILE_${kind})
    target_precompile_headers(${target} PRIVATE "$<$<COMPILE_LANGUAGE:CXX>:${precompiledHeader}>"
                              "$<$<AND:$<COMPILE_LANGUAGE:CXX>,$<BOOL:${with_MODEL}>>:${modelHeader}>")
    return()
  endif()
  if(with_MODEL)
    model_header(${kind} header)
    add_dependencies(${target} model_${kind})
    get_target_property(sources ${target} SOURCES)
    set_source_files_properties(${sources} PROPERTIES OBJECT_DEPENDS ${header})
  else()
    shared_header(${kind} header)
  endif()
  target_compile_options(${target} PRIVATE "$<$<COMPILE_LANGUAGE:CXX>:SHELL:-include-pch ${header}>")
endfunction()
