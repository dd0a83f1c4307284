# The files of resources/client become one text inside the library. Included, this adds the rule; the rule runs it.
if(CMAKE_SCRIPT_MODE_FILE)
  file(WRITE ${OUTPUT} "extern const char kClientTemplateText[] = R\"template(\n")
  foreach(part ${PARTS})
    file(READ ${part} text)
    file(APPEND ${OUTPUT} "${text}")
  endforeach()
  file(APPEND ${OUTPUT} ")template\";\n")
  return()
endif()

file(GLOB parts CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/resources/client/*.js)
set(joined ${PROJECT_BINARY_DIR}/client_template_text.cpp)
add_custom_command(OUTPUT ${joined} DEPENDS ${parts} ${CMAKE_CURRENT_LIST_FILE} VERBATIM
  COMMAND ${CMAKE_COMMAND} -DOUTPUT=${joined} "-DPARTS=${parts}" -P ${CMAKE_CURRENT_LIST_FILE})
# A library of its own: the sources of a target that makes one of them wait for every library below it.
add_library(client_template OBJECT ${joined})
target_link_libraries(client_template PRIVATE house)
target_sources(rf_output PRIVATE $<TARGET_OBJECTS:client_template>)
install(DIRECTORY resources/web/ DESTINATION ${CMAKE_INSTALL_DATADIR}/rowframe/web)
