# These tests drive the built DLL as a host does; the plug-in's classes serve only to make and read its data.
target_link_libraries(test_host PRIVATE plug_host plugin)
add_dependencies(test_host Halvorin_x64 companions incomplete_kelvara make_impulse_run)
set(parts 6)

# Register.exe, with a signal library that others may have installed.
add_library(old_kelvara SHARED host/fake/OldKelvara.cpp)
target_link_libraries(old_kelvara PRIVATE own_code)
set_target_properties(old_kelvara PROPERTIES PREFIX "" RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
target_link_libraries(test_host PRIVATE shared_files)
add_dependencies(test_host Register render make_demo_run old_kelvara)
