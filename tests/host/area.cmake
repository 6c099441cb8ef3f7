# These tests drive the built DLL as a host does; the plug-in's classes serve only to make and read its data.
target_link_libraries(test_host PRIVATE plug_host plugin)
add_dependencies(test_host Halvorin_x64 companions incomplete_kelvara make_impulse_run)
set(needs_display ON)
set(parts 3)
