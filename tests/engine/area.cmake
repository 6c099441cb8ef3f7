set(parts 3)
