companion(kelvara Kelvara_x64)
# Plain loops over arrays: this level turns them into vector code.
target_compile_options(kelvara PRIVATE -O3)
