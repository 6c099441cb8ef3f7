set(needs_display ON)
