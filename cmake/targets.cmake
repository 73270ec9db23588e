# The three kinds of target that the folders are made of.

# The sources of this folder, and of those sub-folders that have no CMakeLists.txt of their own.
function(qt7_sources result)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  file(GLOB lists CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*/CMakeLists.txt)
  foreach(list IN LISTS lists)
    get_filename_component(folder ${list} DIRECTORY)
    file(GLOB_RECURSE foreign ${folder}/*.cpp)
    list(REMOVE_ITEM sources "" ${foreign})
  endforeach()
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# qt7_library(NAME LIBRARY...): those sources as a static library. It may include headers of the
# libraries that it lists, and of no others.
function(qt7_library name)
  qt7_sources(sources)
  if(NOT sources)
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE ${ARGN})
    return()
  endif()
  add_library(${name} STATIC ${sources})
  target_link_libraries(${name} PUBLIC ${ARGN})
endfunction()

# qt7_wiring(NAME SOURCE LIBRARY...): one wiring for several programs, each of which lists NAME.
function(qt7_wiring name source)
  add_library(${name} OBJECT ${source})
  target_link_libraries(${name} PUBLIC ${ARGN})
endfunction()

# qt7_program(NAME SOURCES FILE... [LIBRARIES LIBRARY...] [DESTINATION DIR] [ALSO_AS OTHER])
# Installed as NAME and NAME.exe, because callers use both names.
function(qt7_program name)
  cmake_parse_arguments(arg "" "DESTINATION;ALSO_AS" "SOURCES;LIBRARIES" ${ARGN})
  if(NOT arg_DESTINATION)
    set(arg_DESTINATION u/qt7/xeq)
  endif()
  add_executable(${name} ${arg_SOURCES})
  target_link_libraries(${name} PRIVATE ${arg_LIBRARIES})
  install(TARGETS ${name} RUNTIME DESTINATION ${arg_DESTINATION})
  set(links ${name}.exe)
  if(arg_ALSO_AS)
    list(APPEND links ${arg_ALSO_AS} ${arg_ALSO_AS}.exe)
  endif()
  foreach(link IN LISTS links)
    install(CODE "
      file(CREATE_LINK ${name} \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/${arg_DESTINATION}/${link}\"
           SYMBOLIC)")
  endforeach()
endfunction()

# qt7_tests(NAME LIBRARY...): all GoogleTest sources of this folder as the test program test_NAME.
# It gets the roles of tests/support/wiring.cpp, unless it is wired as a tool or a plain program.
function(qt7_tests name)
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  if(NOT sources)
    return()
  endif()
  add_executable(test_${name} ${sources})
  target_link_libraries(test_${name} PRIVATE ${ARGN} GTest::gmock GTest::gtest_main)
  if(NOT qt7_toolkit IN_LIST ARGN AND NOT qt7_tool_wiring IN_LIST ARGN)
    target_link_libraries(test_${name} PRIVATE qt7_test_wiring)
  endif()
  if(QT7_SANITIZE)
    # Test code is most of the build's work; what it calls stays under both sanitizers.
    target_compile_options(test_${name} PRIVATE -O0 -fno-sanitize=undefined)
  endif()
  add_dependencies(test_${name} vocabulary settings)
  gtest_discover_tests(test_${name} TEST_PREFIX "${name}." DISCOVERY_MODE PRE_TEST
                       DISCOVERY_TIMEOUT 120 PROPERTIES TIMEOUT 300)
endfunction()
