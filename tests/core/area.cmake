# Signal libraries in folders of their own: one with nearly everything missing, and the real one as a processor without
# AVX2 runs it.
add_library(incomplete_kelvara SHARED core/fake/Kelvara.cpp)
add_library(baseline_kelvara SHARED ${CMAKE_SOURCE_DIR}/companions/kelvara/processor.cpp
    $<FILTER:$<TARGET_OBJECTS:kelvara>,EXCLUDE,processor>)
target_compile_definitions(baseline_kelvara PRIVATE BASELINE_ONLY)
foreach(kind incomplete baseline)
    target_link_libraries(${kind}_kelvara PRIVATE own_code)
    set_target_properties(${kind}_kelvara PROPERTIES PREFIX "" OUTPUT_NAME Kelvara_x64
        RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin/${kind} ARCHIVE_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/${kind})
    add_dependencies(test_core ${kind}_kelvara)
endforeach()
