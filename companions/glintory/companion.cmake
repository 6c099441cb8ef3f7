companion(glintory Glintory_x64)
