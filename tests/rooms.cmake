# Each room of the source tree uses those before it in this list, never those after it (docs/architecture.md).
cmake_minimum_required(VERSION 3.22)
set(rooms platform common/base common/dsp common/tuning common/parameters common/layout common/wavetable common/patch
          common/filters common/oscillators common/effects common/storage engine
          gui/window gui/skin gui/controls gui/mseg gui/editor
          vst3 effectsbank)

set(allowed "")
foreach(room ${rooms})
  list(APPEND allowed ${room})
  file(GLOB_RECURSE files ${SOURCES}/${room}/*.h ${SOURCES}/${room}/*.cpp)
  foreach(file ${files})
    file(STRINGS ${file} includes REGEX "^#include \"[a-z0-9]+/")
    foreach(include ${includes})
      string(REGEX REPLACE "^#include \"((common|gui)/[a-z]+|[a-z0-9]+)/.*" "\\1" used "${include}")
      if(NOT used IN_LIST allowed AND NOT used MATCHES "^(pluginterfaces)$")
        message(SEND_ERROR "${file} is in ${room}, which must not use ${used}")
      endif()
    endforeach()
  endforeach()
endforeach()
