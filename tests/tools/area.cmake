# The first curves and the first impulse of the tools.
add_dependencies(test_tools editor_data tool_impulse bridge_plugin)
set(parts 3)
