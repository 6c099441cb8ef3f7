set(parts 2)
