set(needs_display ON)
# The first curves of the tools.
add_dependencies(test_tools editor_data)
