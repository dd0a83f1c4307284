# What "cmake --install" puts where. Modules lie in a folder of their own beside the library (platform/process/module.cpp).
include(CMakePackageConfigHelpers)

install(TARGETS rowframe EXPORT rowframe INCLUDES DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
install(TARGETS rowframe-program)
install(DIRECTORY include/ TYPE INCLUDE)
install(DIRECTORY docs/ DESTINATION ${CMAKE_INSTALL_DOCDIR}/docs)
install(DIRECTORY examples/ DESTINATION ${CMAKE_INSTALL_DOCDIR}/examples PATTERN CMakeLists.txt EXCLUDE PATTERN __pycache__ EXCLUDE)
install(FILES README.md TYPE DOC)

install(FILES ${PROJECT_BINARY_DIR}/rowframe.1 DESTINATION ${CMAKE_INSTALL_MANDIR}/man1)
install(FILES /usr/share/doc/rapidjson-dev/copyright TYPE DOC RENAME rapidjson.txt OPTIONAL) # it is compiled in

# Python finds modules of Debian's packages in one folder for all its versions, and others in that of its own.
find_package(Python3 REQUIRED)
set(python python${Python3_VERSION_MAJOR}.${Python3_VERSION_MINOR})
if(CMAKE_INSTALL_PREFIX STREQUAL /usr)
  set(python python3)
endif()
set(ROWFRAME_PYTHON_DIR lib/${python}/dist-packages CACHE PATH "Where Python looks for rowframe.py")
install(FILES examples/rowframe.py DESTINATION ${ROWFRAME_PYTHON_DIR})

file(RELATIVE_PATH libraryFromProgram ${CMAKE_INSTALL_FULL_BINDIR} ${CMAKE_INSTALL_FULL_LIBDIR})
set_target_properties(rowframe-program PROPERTIES INSTALL_RPATH $ORIGIN/${libraryFromProgram})

set(package ${CMAKE_INSTALL_LIBDIR}/cmake/rowframe)
install(EXPORT rowframe NAMESPACE rowframe:: FILE rowframe-config.cmake DESTINATION ${package})
write_basic_package_version_file(rowframe-config-version.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${PROJECT_BINARY_DIR}/rowframe-config-version.cmake DESTINATION ${package})

file(RELATIVE_PATH headersFromLibrary ${CMAKE_INSTALL_FULL_LIBDIR} ${CMAKE_INSTALL_FULL_INCLUDEDIR})
configure_file(cmake/rowframe.pc.in rowframe.pc @ONLY)
install(FILES ${PROJECT_BINARY_DIR}/rowframe.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)

# Everybody may use it, also when whoever installs it keeps new folders private.
set(bin ${CMAKE_INSTALL_BINDIR})
set(lib ${CMAKE_INSTALL_LIBDIR})
set(share ${CMAKE_INSTALL_DATADIR})
set(folders ". ${bin} ${lib} ${lib}/rowframe ${lib}/pkgconfig ${lib}/cmake ${package} ${share} ${share}/rowframe ${share}/doc ${CMAKE_INSTALL_DOCDIR} \
${CMAKE_INSTALL_MANDIR} ${CMAKE_INSTALL_MANDIR}/man1 lib/${python} ${ROWFRAME_PYTHON_DIR}")
install(CODE "execute_process(COMMAND chmod go+rx ${folders} WORKING_DIRECTORY \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}\")")
