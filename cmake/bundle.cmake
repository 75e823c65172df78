# A module as the bundle that hosts load: NAME.vst3 in the build folder. Its library exports what the list of each
# system names, and nothing else: several of ours live in one process.
set(exports ${PROJECT_SOURCE_DIR}/src/vst3/exports)

function(make_bundle module)
  set(bundle ${CMAKE_BINARY_DIR}/${module}.vst3/Contents)
  if(WIN32)
    string(APPEND bundle /${CMAKE_SYSTEM_PROCESSOR}-win)
    set(suffix .vst3)
    target_sources(${module} PRIVATE ${exports}.def)
  else()
    string(APPEND bundle /${CMAKE_SYSTEM_PROCESSOR}-linux)
    set(suffix .so)
    target_link_options(${module} PRIVATE LINKER:--version-script=${exports}.map
      LINKER:-z,nodelete) # the X library may call a window's handler of errors after the host has closed the module
    set_property(TARGET ${module} PROPERTY LINK_DEPENDS ${exports}.map)
  endif()
  set_target_properties(${module} PROPERTIES
    PREFIX "" SUFFIX ${suffix} LIBRARY_OUTPUT_DIRECTORY ${bundle} CXX_VISIBILITY_PRESET default)
  if(NOT OVRIN_SANITIZE) # whose runtime lies in the program that loads the module
    target_link_options(${module} PRIVATE LINKER:--no-undefined)
    if(NOT WIN32) # desktops may have an older C++ library; what we don't use of ours would want a newer C library
      target_link_options(${module} PRIVATE -static-libstdc++ -static-libgcc LINKER:--gc-sections)
    endif()
  endif()

  # The factory data lies beside the library.
  set(stamp ${CMAKE_CURRENT_BINARY_DIR}/${module}_data.stamp)
  add_custom_command(OUTPUT ${stamp}
    COMMAND ${CMAKE_COMMAND} -E rm -rf ${bundle}/OvrinData
    COMMAND ${CMAKE_COMMAND} -E copy_directory ${CMAKE_BINARY_DIR}/OvrinData ${bundle}/OvrinData
    COMMAND ${CMAKE_COMMAND} -E touch ${stamp}
    DEPENDS factory_data ${CMAKE_BINARY_DIR}/data/factory_data.stamp
    COMMENT "Putting the factory data into the bundle of ${module}")
  add_custom_target(${module}_data DEPENDS ${stamp})
  add_dependencies(${module} ${module}_data)
endfunction()
