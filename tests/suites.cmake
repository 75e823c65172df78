# Runs when a test program for another system was built, and writes what CTest does with it: a test for each suite, or
# for each test that has many cases. An emulator takes longer to start a program than most tests to run.
execute_process(COMMAND ${EMULATOR} ${PROGRAM} --gtest_list_tests
                OUTPUT_VARIABLE listed TIMEOUT 60 COMMAND_ERROR_IS_FATAL ANY)
string(REGEX REPLACE " *#[^\n]*" "" listed "${listed}") # types and values
string(REPLACE "\n" ";" lines "${listed}")
foreach(line ${lines})
  if(line MATCHES "^([^ ]+)[.]$")
    set(suite ${CMAKE_MATCH_1})
  elseif(line MATCHES "^  ([^/]+)/")
    list(APPEND filters "${suite}.${CMAKE_MATCH_1}/*")
  elseif(line MATCHES "^  ")
    list(APPEND filters "${suite}.*")
  endif()
endforeach()
list(REMOVE_DUPLICATES filters)

set(tests "")
foreach(filter ${filters})
  string(REGEX REPLACE "[./][*]$" "" name "${PREFIX}${filter}")
  string(APPEND tests "add_test([[${name}]] [[${EMULATOR}]] [[${PROGRAM}]] [[--gtest_filter=${filter}]])\n"
                      "set_tests_properties([[${name}]] PROPERTIES TIMEOUT 600)\n")
endforeach()
file(WRITE ${TESTS} "${tests}")
