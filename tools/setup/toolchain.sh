# shellcheck shell=bash
# Shared by ./dev, ./test and ./play: runs commands inside the tool chain.
# Where the machine itself has what the project needs, that is the tool chain.
# Elsewhere it is a private tree in the user's cache folder, made on first use.

project=$(realpath "${BASH_SOURCE[0]%/*}/../..")
export HOME=${HOME:-~}
cache=${XDG_CACHE_HOME:-$HOME/.cache}/corvane

# One compiler cache for all work trees: paths are taken relative to the work tree.
export CCACHE_DIR=${CCACHE_DIR:-$cache/ccache}
export CCACHE_BASEDIR=${CCACHE_BASEDIR:-$project}
export CCACHE_NOHASHDIR=${CCACHE_NOHASHDIR:-true}
export CCACHE_MAXSIZE=${CCACHE_MAXSIZE:-10G}

machineSuffices() {
    [ -e /etc/corvane-toolchain ] && return # already inside the tree
    pkg-config --atleast-version=3.4 sdl3 2>/dev/null &&
        type cmake ninja ccache glslangValidator >/dev/null &&
        printf '#include <version>\n#if !__cpp_lib_print\n#error\n#endif\n' |
        "${CXX:-c++}" -std=c++23 -E -x c++ - >/dev/null 2>&1
}

# Replaces this shell by the command, so that signals and exit codes are the command's own.
execInToolchain() {
    if machineSuffices; then exec "$@"; fi

    local tree sum asRoot=()
    if [ "$EUID" != 0 ]; then
        asRoot=(sudo --preserve-env)
        if ! command -v sudo >/dev/null; then
            echo 'corvane set-up: this needs root. Install sudo, or SDL 3.4 or later, a C++23 compiler,' \
                'CMake, Ninja, ccache and glslang on this machine.' >&2
            exit 1
        fi
    fi

    sum=$(sha256sum "$project/tools/setup/packages")
    tree=$cache/toolchain-${sum:0:12}
    if [ ! -d "$tree" ]; then
        mkdir -p "$cache"
        # Set-up ends with this shell, however that ends: nothing goes on behind the user's back.
        "${asRoot[@]}" setpriv --pdeathsig KILL \
            unshare --mount --propagation private --pid --fork --kill-child --mount-proc \
            "$project/tools/setup/make_tree.sh" "$cache" "$tree" >&2
    fi

    local IFS=,
    exec "${asRoot[@]}" unshare --mount --propagation private "$project/tools/setup/enter.sh" \
        "$tree" "$PWD" "$EUID" "${GROUPS[0]}" "${GROUPS[*]}" "$@"
}

# continueInToolchain "$0" "$@": the rest of the calling script runs inside the tool chain.
continueInToolchain() {
    if ! machineSuffices; then execInToolchain "$@"; fi
}

# build PRESET [TARGET...]: shows its progress on a terminal and while all is new,
# otherwise only what goes wrong.
build() {
    local preset=$1 folder=$project/build/$1 quiet=()
    shift
    if [ ! -f "$folder/build.ninja" ]; then (cd "$project" && cmake --preset "$preset"); fi
    if [ -f "$folder/complete" ] && [ ! -t 1 ]; then quiet=(--quiet); fi
    cmake --build "$folder" ${1:+--target "$@"} -- "${quiet[@]}"
    touch "$folder/complete"
}
