# A signal library with nearly everything missing, in a folder of its own.
add_library(incomplete_kelvara SHARED core/fake/Kelvara.cpp)
target_link_libraries(incomplete_kelvara PRIVATE own_code)
set_target_properties(incomplete_kelvara PROPERTIES PREFIX "" OUTPUT_NAME Kelvara_x64
    RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin/incomplete ARCHIVE_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/incomplete)
add_dependencies(test_core incomplete_kelvara)
