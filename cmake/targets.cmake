# The three kinds of target that the folders are made of.

# qt7_library(NAME LIBRARY...): all sources of this folder as a static library.
function(qt7_library name)
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  if(NOT sources)
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE ${ARGN})
    return()
  endif()
  add_library(${name} STATIC ${sources})
  target_link_libraries(${name} PUBLIC ${ARGN})
endfunction()

# qt7_program(NAME SOURCES FILE... [LIBRARIES LIBRARY...] [DESTINATION DIR])
# Installed as NAME and NAME.exe, because callers use both names.
function(qt7_program name)
  cmake_parse_arguments(arg "" "DESTINATION" "SOURCES;LIBRARIES" ${ARGN})
  if(NOT arg_DESTINATION)
    set(arg_DESTINATION u/qt7/xeq)
  endif()
  add_executable(${name} ${arg_SOURCES})
  target_link_libraries(${name} PRIVATE ${arg_LIBRARIES})
  install(TARGETS ${name} RUNTIME DESTINATION ${arg_DESTINATION})
  install(CODE "
    file(CREATE_LINK ${name} \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/${arg_DESTINATION}/${name}.exe\"
         SYMBOLIC)")
endfunction()

# qt7_tests(NAME LIBRARY...): all GoogleTest sources of this folder as the test program test_NAME.
function(qt7_tests name)
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  if(NOT sources)
    return()
  endif()
  add_executable(test_${name} ${sources})
  target_link_libraries(test_${name} PRIVATE ${ARGN} GTest::gmock GTest::gtest_main)
  if(QT7_SANITIZE)
    # Test code is most of the build's work; what it calls stays under both sanitizers.
    target_compile_options(test_${name} PRIVATE -O0 -fno-sanitize=undefined)
  endif()
  # tests/support/vocabulary.h copies the built databases from there.
  target_compile_definitions(test_${name} PRIVATE QT7_VOCABULARY="${QT7_VOCABULARY}")
  add_dependencies(test_${name} vocabulary settings)
  gtest_discover_tests(test_${name} TEST_PREFIX "${name}." DISCOVERY_MODE PRE_TEST
                       DISCOVERY_TIMEOUT 120 PROPERTIES TIMEOUT 300)
endfunction()
