# The two fonts of the interface are installed by the set-up and compiled into the program.
set(ROBOTO_FONTS /usr/share/fonts/truetype/roboto/unhinted/RobotoTTF)
set(LUCIDE_FONT ${CMAKE_SOURCE_DIR}/.packages/node_modules/lucide-static/font/lucide.ttf)

if(NOT EXISTS ${LUCIDE_FONT})
  message(STATUS "Fetching the icon font")
  execute_process(COMMAND bash -c ". tools/setup.sh && install_icons"
    WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} COMMAND_ERROR_IS_FATAL ANY)
endif()
