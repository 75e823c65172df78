# Sourced by the set-ups: makes libraries that go into our modules whole, from Debian's sources. Its packages have none
# for Windows, and those for Linux fit programs only. They stay in a cache folder of each system, where CMake finds them.

libraries_folder=~/.cache/ovrin

# libraries_made SYSTEM: on this release, as one that is upgraded since has other compilers.
libraries_made() {
    [[ -e $libraries_folder/$1/$(codename) ]]
}

# build_library NAME FOLDER [SETTING...]: with CMake.
build_library() {
    local name=$1 folder=$2 log=$work/$1.log
    shift 2
    echo "  $name"
    cmake -S "$folder" -B "$work/build-$name" -G Ninja -DCMAKE_BUILD_TYPE=Release -DCMAKE_INSTALL_PREFIX="$work/made" \
        -DBUILD_SHARED_LIBS=OFF -DCMAKE_POSITION_INDEPENDENT_CODE=ON -DCMAKE_POLICY_VERSION_MINIMUM=3.5 \
        "${system_settings[@]}" "$@" >"$log" 2>&1 &&
        cmake --build "$work/build-$name" --target install >>"$log" 2>&1 || {
        tail -n 40 "$log" >&2
        return 1
    }
}

# apt_aside KIND RELEASE ARGUMENT...: apt-get in $work, which ends with the shell, and with lists of our own of that
# release's packages (deb) or their sources (deb-src): the machine's set-up stays as it is.
apt_aside() {
    local kind=$1 release=$2 suites="$(codename)|(old)*stable|testing|unstable|sid" list options
    shift 2
    work=$(mktemp -d)
    trap 'rm -rf "$work"' EXIT
    chmod 755 "$work" # apt reads its lists as another user
    mkdir -p "$work"/{lists/partial,parts}
    for list in /etc/apt/sources.list.d/{debian,ubuntu}.sources /etc/apt/sources.list; do
        [[ ! -e $list ]] || sed -E "s/^Types:.*/Types: $kind/; s/^deb /$kind /; s/(\s)($suites)\b/\1$release/g" \
            "$list" >"$work/parts/${list##*/}"
    done
    options=(-q -o Dir::Etc::sourcelist=/dev/null -o Dir::Etc::sourceparts="$work/parts"
             -o Dir::State::lists="$work/lists" -o Acquire::Retries=3 -o APT::Default-Release=)
    (
        cd "$work"
        apt-get "${options[@]}" update || true # some list may fail that none of these comes from
        apt-get "${options[@]}" "$@"
    ) >"$work/apt.log" 2>&1 || {
        tail "$work/apt.log" >&2
        echo "Couldn't download what the build needs: apt-get $*" >&2
        exit 1
    }
}

codename() (
    source /etc/os-release
    echo "$VERSION_CODENAME"
)

# JUCE's sources are of version 7 on every system (cmake/juce says why), from its last release that has them.
has_juce() {
    [[ -e $libraries_folder/juce || -e /usr/share/juce/modules/juce_events/native/juce_linux_EventLoopInternal.h ]]
}
fetch_juce() (
    release=bookworm
    ! grep -q ^ID=ubuntu /etc/os-release || release=noble
    echo "Fetching JUCE 7"
    apt_aside deb $release download juce-modules-source-data/$release
    mkdir -p "$libraries_folder"
    dpkg-deb -x "$work"/juce-modules-source-data_*.deb "$libraries_folder/juce.new" &&
        mv "$libraries_folder/juce.new" "$libraries_folder/juce" # whole or not at all
)

# The two that every system's modules carry.
build_common_libraries() {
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
}

# make_libraries SYSTEM BUILD SOURCE...: fetches these sources too, and calls BUILD for what else the system wants.
make_libraries() (
    set -e
    system=$1 build=$2
    shift 2
    echo "Making the libraries for $system, from sources of the system's packages"
    apt_aside deb-src "$(codename)" source tinyxml libsamplerate "$@"
    system_settings=()
    [[ $system != windows ]] || system_settings=(-DCMAKE_TOOLCHAIN_FILE="$PWD/cmake/windows.cmake")
    build_common_libraries
    "$build"
    mkdir -p "$libraries_folder"
    rm -rf "$libraries_folder/$system.new"
    cp -r "$work/made" "$libraries_folder/$system.new"
    touch "$libraries_folder/$system.new/$(codename)"
    rm -rf "${libraries_folder:?}/$system"
    mv "$libraries_folder/$system.new" "$libraries_folder/$system" # whole or not at all
)
