# Sourced before the Windows build: installs its compiler and Wine, and makes the libraries that Debian has no packages
# of for Windows. cmake/windows.cmake finds them.

build_windows_libraries() {
    build_library png "$work"/libpng1.6-* -DPNG_SHARED=OFF -DPNG_TESTS=OFF
    build_library gtest /usr/src/googletest
    build_library benchmark "$work"/benchmark-* -DBENCHMARK_ENABLE_TESTING=OFF -DGIT_VERSION=0.0.0
}

install_missing_packages g++-mingw-w64-x86-64-posix libz-mingw-w64-dev wine wine64
libraries_made windows || make_libraries windows build_windows_libraries libpng1.6 benchmark
