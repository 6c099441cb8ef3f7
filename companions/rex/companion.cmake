enable_language(RC)
companion(rex "REX Shared Library_x64")
target_sources(rex PRIVATE rex/Version.rc)
