# Sourced before the Windows build: installs its compiler and Wine, and makes the libraries that Debian has no packages
# of for Windows. They stay in a cache folder, where cmake/windows.cmake finds them.

windows_libraries=~/.cache/ovrin/windows

# build_library NAME FOLDER [SETTING...]: with CMake.
build_library() {
    local name=$1 folder=$2 log=$work/$1.log
    shift 2
    cmake -S "$folder" -B "$work/build-$name" -G Ninja -DCMAKE_TOOLCHAIN_FILE="$PWD/cmake/windows.cmake" \
        -DCMAKE_BUILD_TYPE=Release -DCMAKE_INSTALL_PREFIX="$work/made" -DBUILD_SHARED_LIBS=OFF "$@" >"$log" 2>&1 &&
        cmake --build "$work/build-$name" --target install >>"$log" 2>&1 || {
        tail -n 40 "$log" >&2
        return 1
    }
}

# Debian's sources, with package lists of our own: the machine's set-up stays as it is.
fetch_sources() {
    local list options
    mkdir -p "$work"/{lists/partial,parts}
    for list in /etc/apt/sources.list.d/debian.sources /etc/apt/sources.list; do
        [[ ! -e $list ]] || sed 's/^Types:.*/Types: deb-src/; s/^deb /deb-src /' "$list" >"$work/parts/${list##*/}"
    done
    [[ ! -e $work/parts/sources.list ]] || mv "$work/parts/sources.list" "$work/parts/debian.list"
    options=(-q -o Dir::Etc::sourcelist=/dev/null -o Dir::Etc::sourceparts="$work/parts"
             -o Dir::State::lists="$work/lists" -o Acquire::Retries=3)
    apt-get "${options[@]}" update && (cd "$work" && apt-get "${options[@]}" source "$@")
}

make_windows_libraries() (
    set -e
    work=$(mktemp -d)
    trap 'rm -rf "$work"' EXIT
    chmod 755 "$work" # apt reads its lists as another user
    echo "Making the libraries for Windows"
    fetch_sources tinyxml libsamplerate libpng1.6 benchmark >"$work/sources.log" 2>&1 || {
        tail "$work/sources.log" >&2
        exit 1
    }
    mkdir "$work/tinyxml"
    cat >"$work/tinyxml/CMakeLists.txt" <<END
cmake_minimum_required(VERSION 3.22)
project(tinyxml CXX)
file(GLOB sources $work/tinyxml-*/tinyxml*.cpp)
file(GLOB header $work/tinyxml-*/tinyxml.h)
add_library(tinyxml STATIC \${sources})
target_compile_definitions(tinyxml PRIVATE TIXML_USE_STL)
install(TARGETS tinyxml)
install(FILES \${header} DESTINATION include)
END
    build_library tinyxml "$work/tinyxml"
    build_library samplerate "$work"/libsamplerate-* -DBUILD_TESTING=OFF -DLIBSAMPLERATE_EXAMPLES=OFF
    build_library png "$work"/libpng1.6-* -DPNG_SHARED=OFF -DPNG_TESTS=OFF
    build_library gtest /usr/src/googletest
    build_library benchmark "$work"/benchmark-* -DBENCHMARK_ENABLE_TESTING=OFF -DGIT_VERSION=0.0.0
    mkdir -p "${windows_libraries%/*}"
    cp -r "$work/made" "$windows_libraries.new"
    rm -rf "$windows_libraries"
    mv "$windows_libraries.new" "$windows_libraries" # whole or not at all
)

install_missing_packages g++-mingw-w64-x86-64-posix libz-mingw-w64-dev wine wine64 dpkg-dev
[[ -e $windows_libraries/lib/libpng.a ]] || make_windows_libraries
