# The DLL that scripts of the tests call.
add_library(outside SHARED script/dll/outside.cpp)
target_link_libraries(outside PRIVATE own_code)
set_target_properties(outside PROPERTIES PREFIX "" OUTPUT_NAME outside_x64 RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
add_dependencies(test_script outside)
set(parts 2)
