# Sourced by the commands beside it: goes to the repository's top folder and installs the packages that the build misses.
for argument; do
    if [[ $argument == -* ]]; then # --help: what stands at the top of the command
        sed -n '2,/^[^#]/s/^# \?//p' "$0"
        exit
    fi
done
called_from=$PWD
cd "$(dirname "${BASH_SOURCE[0]}")/.."
source scripts/libraries.sh

install_missing_packages() {
    local missing=() package as_root=()
    if ! command -v apt-get >/dev/null; then
        echo "No apt-get here: if the build misses something, install what Debian calls $*" >&2
        return
    fi
    for package; do
        [[ $(dpkg-query -W -f '${Status}' "$package" 2>/dev/null) == *" installed" ]] || missing+=("$package")
    done
    [[ ${#missing[@]} -eq 0 ]] && return
    echo "Installing ${missing[*]}"
    [[ $EUID -eq 0 ]] || as_root=(sudo)
    "${as_root[@]}" apt-get -q update || true # some list may fail that none of these comes from
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
        apt-get -q -y -o DPkg::Lock::Timeout=300 install --no-install-recommends "${missing[@]}"
}

# build PRESET [TARGET...]: configures and builds, with Ninja's progress.
build() {
    local preset=$1 began=$SECONDS
    shift
    [[ $preset != windows ]] || source scripts/setup-windows.sh
    local folder=build-$preset
    [[ $preset != release ]] || folder=build
    local cache=$folder/CMakeCache.txt
    if [[ -e $cache && ! $(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$cache") -ef . ]]; then
        echo "$PWD/$folder was made for another folder. Remove it and try again" >&2
        exit 1
    fi
    cmake --preset "$preset"
    cmake --build --preset "$preset" ${1:+--target "$@"}
    echo "The $preset build took $((SECONDS - began)) seconds"
}

install_missing_packages cmake ninja-build g++ ccache libtinyxml-dev libsamplerate0-dev libfontconfig-dev \
    libfreetype-dev libpng-dev libx11-dev libxext-dev fonts-lato libgtest-dev libgmock-dev libbenchmark-dev dpkg-dev
# Elsewhere the modules need the system's own.
if command -v apt-get >/dev/null; then
    has_juce || fetch_juce || true # CMake tells what to do then
    libraries_made linux || make_libraries linux true
fi
