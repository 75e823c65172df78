# Sourced before the Windows build: installs its compiler and Wine, and makes the libraries that Debian has no packages
# of for Windows. cmake/windows.cmake finds them.

build_windows_libraries() {
    build_library png "$work"/libpng1.6-* -DPNG_SHARED=OFF -DPNG_TESTS=OFF
    build_library gtest /usr/src/googletest
    build_library benchmark "$work"/benchmark-* -DBENCHMARK_ENABLE_TESTING=OFF -DGIT_VERSION=0.0.0
    if grep -q "MinGW is not supported" /usr/share/juce/modules/juce_core/system/juce_TargetPlatform.h; then
        fetch_older_juce
    fi
}

# JUCE refuses this compiler from version 8 on. The last release of the system with version 7 has it for us.
fetch_older_juce() {
    local release=bookworm
    [[ ! -e /etc/apt/sources.list.d/ubuntu.sources ]] || release=noble
    echo "  juce"
    apt_aside deb $release download juce-modules-source-data/$release >"$work/juce.log" 2>&1 || {
        tail "$work/juce.log" >&2
        return 1
    }
    dpkg-deb -x "$work"/juce-modules-source-data_*.deb "$work/juce"
    mkdir -p "$work/made/share"
    mv "$work/juce/usr/share/juce" "$work/made/share"
}

install_missing_packages g++-mingw-w64-x86-64-posix libz-mingw-w64-dev wine wine64
libraries_made windows || make_libraries windows build_windows_libraries libpng1.6 benchmark
