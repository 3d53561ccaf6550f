# How the parts of the program are declared. Files are found by their folder:
# adding a source, a test or a benchmark needs no change in any CMake file.

option(CORVANE_WERROR "Treat warnings as errors" OFF)
set(CORVANE_SANITIZE "" CACHE STRING "Sanitisers to build with, e.g. address,undefined")

add_library(corvane_flags INTERFACE)
target_compile_options(corvane_flags INTERFACE
  -Wall -Wextra -Wshadow -Wnon-virtual-dtor -Woverloaded-virtual -Wimplicit-fallthrough
  $<$<BOOL:${CORVANE_WERROR}>:-Werror>)
target_compile_definitions(corvane_flags INTERFACE $<$<CONFIG:Debug>:CORVANE_CHECKS_WORLD>)
if(CORVANE_SANITIZE)
  target_compile_options(corvane_flags INTERFACE
    -fsanitize=${CORVANE_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
  target_link_options(corvane_flags INTERFACE -fsanitize=${CORVANE_SANITIZE})
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

# corvane_layer(NAME [USES LIBRARY...] [FLOORS FOLDER...]): the static library of src/NAME.
# An include of a folder that is not in USES stops the build, and so does one of a higher floor: FLOORS names the
# folders of src/NAME from the lowest to the highest.
set(CORVANE_LAYERS "" CACHE INTERNAL "")
function(corvane_layer name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "USES;FLOORS")
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${name}/*.cpp)
  if(NOT sources)
    file(GENERATE OUTPUT ${PROJECT_BINARY_DIR}/empty_${name}.cpp CONTENT "")
    set(sources ${PROJECT_BINARY_DIR}/empty_${name}.cpp)
  endif()
  add_library(${name} STATIC ${sources})
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${name} PUBLIC ${arg_USES} PRIVATE corvane_flags)

  list(APPEND CORVANE_LAYERS ${name})
  set(CORVANE_LAYERS "${CORVANE_LAYERS}" CACHE INTERNAL "")
  set(allowed ${name})
  foreach(use IN LISTS arg_USES)
    if(use IN_LIST CORVANE_LAYERS)
      list(APPEND allowed ${use})
    endif()
  endforeach()
  string(REPLACE ";" "," allowed "${allowed}")
  string(REPLACE ";" "," floors "${arg_FLOORS}")
  add_custom_target(${name}_includes
    COMMAND ${CMAKE_COMMAND} -DFOLDER=${PROJECT_SOURCE_DIR}/src/${name} -DALLOWED=${allowed}
            -DFLOORS=${floors} -P ${PROJECT_SOURCE_DIR}/cmake/check_includes.cmake
    VERBATIM)
  add_dependencies(${name} ${name}_includes)
endfunction()

# corvane_shaders(NAME): the shaders below src/NAME as SPIR-V, for "#embed" as "FILE.spv".
function(corvane_shaders name)
  set(folder ${PROJECT_BINARY_DIR}/shaders/${name})
  file(GLOB_RECURSE shaders CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${name}/*.frag
    ${PROJECT_SOURCE_DIR}/src/${name}/*.vert)
  file(GLOB_RECURSE included CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/*.glsl)
  set(compiled "")
  foreach(shader IN LISTS shaders)
    get_filename_component(file ${shader} NAME)
    add_custom_command(OUTPUT ${folder}/${file}.spv
      COMMAND ${GLSLANG} -V --quiet ${shader} -o ${folder}/${file}.spv
      DEPENDS ${shader} ${included} VERBATIM)
    list(APPEND compiled ${folder}/${file}.spv)
  endforeach()
  file(MAKE_DIRECTORY ${folder})
  add_custom_target(${name}_shaders DEPENDS ${compiled})
  add_dependencies(${name} ${name}_shaders)
  # Relative to the build folder, in which files are compiled: so work trees share the compiler cache.
  target_compile_options(${name} PRIVATE --embed-dir=shaders/${name})
endfunction()

# One test program for each folder below tests/ that holds *_test.cpp files; it links the
# layer it mirrors. *_bench.cpp files make a benchmark program beside it. CORVANE_SAMPLE_DIR names
# the folder of the generated sample game, whose data folder is "data" in it.
# Test suites named "Slow..." run in the release build alone.
function(corvane_tests root)
  include(GoogleTest)
  set(test_prefix "")
  if(CORVANE_SANITIZE)
    set(test_prefix "sanitize.")
  endif()
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${root}/*.cpp)
  set(folders "")
  foreach(file IN LISTS files)
    cmake_path(GET file PARENT_PATH folder)
    list(APPEND folders ${folder})
  endforeach()
  list(REMOVE_DUPLICATES folders)
  foreach(folder IN LISTS folders)
    cmake_path(RELATIVE_PATH folder BASE_DIRECTORY ${PROJECT_SOURCE_DIR}/${root} OUTPUT_VARIABLE relative)
    string(REGEX REPLACE "/.*" "" layer "${relative}")
    string(REPLACE "/" "_" name "${relative}")
    if(layer STREQUAL "support")
      continue()
    endif()
    set(libraries corvane_flags sample_game)
    if(TARGET ${layer})
      list(APPEND libraries ${layer})
    else()
      list(APPEND libraries platform)
    endif()

    file(GLOB tests CONFIGURE_DEPENDS ${folder}/*_test.cpp)
    file(GLOB benches CONFIGURE_DEPENDS ${folder}/*_bench.cpp)
    file(GLOB shared CONFIGURE_DEPENDS ${folder}/*.cpp)
    if(tests OR benches)
      list(REMOVE_ITEM shared ${tests} ${benches})
    endif()
    if(tests)
      add_executable(${name}_tests ${tests} ${shared})
      add_dependencies(${name}_tests sample)
      target_include_directories(${name}_tests PRIVATE ${PROJECT_SOURCE_DIR}/${root})
      target_compile_definitions(${name}_tests PRIVATE CORVANE_SAMPLE_DIR="${CMAKE_BINARY_DIR}/sample"
        CORVANE_SOURCE_DIR="${PROJECT_SOURCE_DIR}")
      target_link_libraries(${name}_tests PRIVATE ${libraries} GTest::gmock GTest::gtest_main)
      gtest_discover_tests(${name}_tests DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 600
        TEST_FILTER "-Slow*:*DISABLED_*" TEST_PREFIX "${test_prefix}" PROPERTIES TIMEOUT 1500)
      if(NOT CORVANE_SANITIZE)
        gtest_discover_tests(${name}_tests DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 600
          TEST_FILTER "Slow*-*DISABLED_*" TEST_LIST ${name}_slow PROPERTIES TIMEOUT 1500)
      endif()
    endif()
    if(benches)
      add_executable(${name}_bench ${benches} ${shared})
      add_dependencies(${name}_bench sample)
      target_include_directories(${name}_bench PRIVATE ${PROJECT_SOURCE_DIR}/${root})
      target_compile_definitions(${name}_bench PRIVATE CORVANE_SAMPLE_DIR="${CMAKE_BINARY_DIR}/sample"
        CORVANE_SOURCE_DIR="${PROJECT_SOURCE_DIR}")
      target_link_libraries(${name}_bench PRIVATE ${libraries} benchmark::benchmark_main)
    endif()
  endforeach()
endfunction()
