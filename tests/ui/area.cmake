set(needs_display ON)
set(parts 2)
