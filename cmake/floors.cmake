# Warnings, sanitizers and the linker that every target of ours shares.
add_library(house INTERFACE)
target_include_directories(house INTERFACE ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/include)
target_compile_options(house INTERFACE -Wall -Wextra -Wno-missing-field-initializers -fPIC -pthread)
if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
  target_compile_options(house INTERFACE -Wno-undefined-var-template)
  string(REGEX MATCH "^[0-9]+" clangVersion ${CMAKE_CXX_COMPILER_VERSION})
  find_program(clangLinker NAMES ld.lld-${clangVersion} ld.lld REQUIRED)
  target_link_options(house INTERFACE --ld-path=${clangLinker})
elseif(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
  # These see overruns inside the standard library's own strings that are not there.
  target_compile_options(house INTERFACE -Wno-array-bounds -Wno-restrict -Wno-stringop-overflow -Wno-stringop-overread
                                         -Wno-maybe-uninitialized)
  find_program(quickLinker ld.lld)
  if(quickLinker)
    target_link_options(house INTERFACE -fuse-ld=lld)
  endif()
endif()
# What users get opens files of strangers: an overrun of memory ends it before anybody can make use of that.
set(forUsers $<CONFIG:Release,RelWithDebInfo,MinSizeRel>)
target_compile_options(house INTERFACE $<${forUsers}:-fstack-protector-strong> $<${forUsers}:-U_FORTIFY_SOURCE>
                                       $<${forUsers}:-D_FORTIFY_SOURCE=2>)
target_link_options(house INTERFACE $<${forUsers}:LINKER:-z,now>)
# It is optimised as one, across all files, which saves a fifth of the time of a PDF. Programs that are linked of the same
# files find them optimised in the folder.
if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
  target_compile_options(house INTERFACE $<${forUsers}:-flto=thin>)
  target_link_options(house INTERFACE $<${forUsers}:-flto=thin>
                                      $<${forUsers}:LINKER:--thinlto-cache-dir=${PROJECT_BINARY_DIR}/optimised>)
  # The linker needs no table of symbols in a library. To make one, ar asks the plugins of all LLVMs of the machine, and
  # older ones complain about each file.
  set(CMAKE_CXX_ARCHIVE_CREATE "<CMAKE_AR> qcS <TARGET> <LINK_FLAGS> <OBJECTS>")
  set(CMAKE_CXX_ARCHIVE_APPEND "<CMAKE_AR> qS <TARGET> <LINK_FLAGS> <OBJECTS>")
  set(CMAKE_CXX_ARCHIVE_FINISH "")
endif()
if(ROWFRAME_FUZZER)
  target_compile_options(house INTERFACE -fsanitize=fuzzer-no-link)
endif()
if(ROWFRAME_SANITIZE)
  target_compile_options(house INTERFACE -fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  # Every test program holds the whole engine; its relocations and debug tables would be half of it.
  target_link_options(house INTERFACE -fsanitize=address,undefined LINKER:--compress-debug-sections=zlib
                                      $<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:-no-pie>)
endif()

set(qtDefinitions QT_NO_KEYWORDS QT_NO_CAST_FROM_ASCII)
include(${CMAKE_CURRENT_LIST_DIR}/precompile.cmake)

# add_room(NAME FOLDER ... [QT] [LINKS ...]): one static library of all sources below the folders, which stands on the
# room added before it. The build fails when it includes a header of a room added later, or when it does not link,
# whole, with the rooms below it alone.
function(add_room name)
  cmake_parse_arguments(room "QT" "" "LINKS" ${ARGN})
  set(folders ${room_UNPARSED_ARGUMENTS})
  list(TRANSFORM folders APPEND /*.cpp OUTPUT_VARIABLE sourcePatterns)
  list(TRANSFORM folders APPEND /*.h OUTPUT_VARIABLE headerPatterns)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${sourcePatterns} ${headerPatterns})
  if(NOT sources)
    return()
  endif()
  add_library(${name} STATIC ${sources})
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
  target_link_libraries(${name} PUBLIC house ${topRoom} ${room_LINKS})
  if(room_QT)
    target_compile_definitions(${name} PRIVATE ${qtDefinitions})
    precompile(${name} QT)
  elseif(name MATCHES ^rf)
    precompile(${name} MODEL)
  else()
    precompile(${name})
  endif()

  list(APPEND builtFolders ${folders})
  list(JOIN builtFolders "," allowed)
  add_custom_command(OUTPUT rooms/${name}.checked DEPENDS ${sources} cmake/check-includes VERBATIM
    COMMAND cmake/check-includes ${allowed} ${folders} WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}
    COMMAND ${CMAKE_COMMAND} -E touch ${PROJECT_BINARY_DIR}/rooms/${name}.checked COMMENT "Checking the includes of ${name}")
  if(NOT ROWFRAME_SANITIZE) # the same answer, at ten times the size
    add_executable(${name}_alone cmake/alone.cpp ${PROJECT_BINARY_DIR}/rooms/${name}.checked)
    set_target_properties(${name}_alone PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/rooms)
    target_link_libraries(${name}_alone PRIVATE "$<LINK_LIBRARY:WHOLE_ARCHIVE,${name}>")
  endif()

  set(builtFolders ${builtFolders} PARENT_SCOPE)
  set(topRoom ${name} PARENT_SCOPE)
endfunction()

# What a test needs around it, also when it is started without ctest (tests/support/main.cpp): no display, the same fonts,
# drivers, language and settings on every machine, no words but of failures, and no blame for the leaks of other
# libraries. gcc's leak checker does not follow the memory that later libraries keep for each thread: where that begins 16
# bytes into a page, it would fall over it.
set(testEnvironment ROWFRAME_SOURCES=${PROJECT_SOURCE_DIR}
                    QT_QPA_PLATFORM=offscreen
                    FONTCONFIG_FILE=${PROJECT_SOURCE_DIR}/tests/machine/fonts.conf
                    ODBCSYSINI=${PROJECT_SOURCE_DIR}/tests/machine
                    XDG_CONFIG_HOME=${PROJECT_BINARY_DIR}/settings
                    LC_ALL=C.UTF-8
                    PYTHONDONTWRITEBYTECODE=1
                    GTEST_BRIEF=1
                    LSAN_OPTIONS=print_suppressions=0:intercept_tls_get_addr=0:suppressions=${CMAKE_CURRENT_LIST_DIR}/leaks-of-others.txt)

# add_floor_tests(FOLDER LINKS ...): one test program of all sources below tests/FOLDER.
function(add_floor_tests folder)
  cmake_parse_arguments(tests "" "" "LINKS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${folder}/*.cpp)
  if(NOT sources)
    return()
  endif()
  string(REPLACE "/" "_" target "${folder}_tests")
  add_executable(${target} ${sources})
  target_link_libraries(${target} PRIVATE ${tests_LINKS} test_support GTest::gmock)
  if(folder MATCHES ^rf/)
    precompile(${target} TESTS MODEL)
  else()
    precompile(${target} TESTS)
  endif()
  get_property(moduleFiles GLOBAL PROPERTY moduleFiles)
  set_property(TARGET ${target} PROPERTY LINK_DEPENDS ${moduleFiles}) # it needs them when it runs, not to compile
  add_test(NAME ${target} COMMAND ${target})
  set_tests_properties(${target} PROPERTIES TIMEOUT 1800)
endfunction()

# add_module(NAME LINKS ...): NAME.so, of all sources of the current folder. It lies beside the library.
add_custom_target(modules)
function(add_module name)
  cmake_parse_arguments(module "" "" "LINKS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
  add_library(${name} MODULE ${sources})
  set_target_properties(${name} PROPERTIES PREFIX "" SUFFIX ".so")
  target_link_libraries(${name} PRIVATE house ${module_LINKS})
  precompile(${name})
  add_dependencies(modules ${name})
  set_property(GLOBAL APPEND PROPERTY moduleFiles $<TARGET_FILE:${name}>)
  install(TARGETS ${name} DESTINATION ${CMAKE_INSTALL_LIBDIR}/rowframe)
endfunction()

# add_guarded_program(NAME LINKS ...): the same as a program of its own, for what may crash (platform/process/guarded_program.h).
function(add_guarded_program name)
  cmake_parse_arguments(program "" "" "LINKS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
  add_executable(${name} ${sources})
  target_link_libraries(${name} PRIVATE house ${program_LINKS})
  target_compile_definitions(${name} PRIVATE $<$<BOOL:${ROWFRAME_SANITIZE}>:ROWFRAME_SANITIZE>)
  precompile(${name})
  add_dependencies(modules ${name})
  set_property(GLOBAL APPEND PROPERTY moduleFiles $<TARGET_FILE:${name}>)
  install(TARGETS ${name} DESTINATION ${CMAKE_INSTALL_LIBDIR}/rowframe)
endfunction()
