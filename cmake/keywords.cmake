# The dictionary: compiles dictionary/keywords/ and the lists taken from this system into one image, which lies
# packed inside the library (target readykwo) and plain beside it, for hosts that patch it.
enable_language(ASM)

function(system_list VARIABLE PATH PACKAGE)
  if(NOT EXISTS ${PATH})
    message(FATAL_ERROR "${PATH} is missing: install the package ${PACKAGE}")
  endif()
  set(${VARIABLE} ${PATH} PARENT_SCOPE)
endfunction()
system_list(PUBLIC_SUFFIX_LIST /usr/share/publicsuffix/public_suffix_list.dat publicsuffix)
system_list(MIME_TYPES /etc/mime.types media-types)
system_list(LOCALES /usr/share/i18n/locales locales)

ostrel_tool(ostrel-keywords lint)
ostrel_tool(ostrel-wordlists core)

set(word_lists ${CMAKE_BINARY_DIR}/wordlists.kw)
add_custom_command(
  OUTPUT ${word_lists}
  COMMAND ostrel-wordlists ${word_lists} ${PUBLIC_SUFFIX_LIST} ${MIME_TYPES} ${LOCALES}
  DEPENDS ostrel-wordlists ${PUBLIC_SUFFIX_LIST} ${MIME_TYPES}
  VERBATIM)

file(GLOB keyword_sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/dictionary/keywords/*.kw)
file(GLOB keyword_includes CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/dictionary/keywords/*.inc)
set(keyword_image ${CMAKE_BINARY_DIR}/ostrel-keywords.dat)
set(packed_image ${CMAKE_BINARY_DIR}/ostrel-keywords.packed)
add_custom_command(
  OUTPUT ${keyword_image} ${packed_image}
  COMMAND ostrel-keywords -a -w -o ${keyword_image} ${keyword_sources} ${word_lists}
  COMMAND ostrel-keywords -a -w -z -o ${packed_image} ${keyword_sources} ${word_lists}
  DEPENDS ostrel-keywords ${keyword_sources} ${keyword_includes} ${word_lists}
  VERBATIM)

set(pieces ${CMAKE_SOURCE_DIR}/dictionary/keywords/readykwo.S)
set_source_files_properties(${pieces} PROPERTIES OBJECT_DEPENDS ${packed_image}
                            COMPILE_DEFINITIONS "IMAGE=\"${packed_image}\"")
add_library(readykwo OBJECT ${pieces})
target_link_libraries(ostrel PRIVATE readykwo)

install(TARGETS ostrel-keywords)
install(FILES ${keyword_image} DESTINATION share/ostrel)
