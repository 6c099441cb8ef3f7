target_link_libraries(test_vst3 PRIVATE hosting)
# The modules that the tests host: one with two plug-ins, and a bundle with one.
foreach(module Pair Single)
    add_library(vst3_${module} SHARED vst3/module/Module.cpp)
    target_link_libraries(vst3_${module} PRIVATE own_code)
    set_target_properties(vst3_${module} PROPERTIES PREFIX "" SUFFIX .vst3 OUTPUT_NAME ${module}
        RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin/vst3)
    add_dependencies(test_vst3 vst3_${module})
endforeach()
target_compile_definitions(vst3_Single PRIVATE SINGLE_CLASS)
set_target_properties(vst3_Single PROPERTIES
    RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin/vst3/Single.vst3/Contents/x86_64-win)

# The host program, with these modules and with foreign ones when somebody has built some.
add_dependencies(test_vst3 run_vst3)
add_test(NAME vst3_host COMMAND ${CMAKE_CURRENT_SOURCE_DIR}/vst3/host.sh ${CMAKE_SOURCE_DIR}/cmake
                                ${CMAKE_BINARY_DIR}/bin ${CMAKE_SOURCE_DIR}/build/foreign)
set_tests_properties(vst3_host PROPERTIES TIMEOUT 300)
