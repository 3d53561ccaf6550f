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

# What the project needs of a machine, each with a test of it. The first that fails is usually SDL.
needs() {
    printf '%s\n' \
        'SDL 3.4 or later | pkg-config --atleast-version=3.4 sdl3' \
        'a compiler for C++23 that knows #embed (GCC 15 or later) | compiles "#include <print>" "#ifndef __has_embed" "#error" "#endif"' \
        'CMake | command -v cmake' \
        'Ninja | command -v ninja' \
        'ccache | command -v ccache' \
        'glslangValidator | command -v glslangValidator' \
        'zlib | compiles "#include <zlib.h>"' \
        'liblzma | compiles "#include <lzma.h>"' \
        'the stb headers | compiles "#include <stb/stb_image.h>"' \
        'the DejaVu fonts | find /usr/share/fonts /usr/local/share/fonts -name DejaVuSans-Bold.ttf | grep -q .' \
        'GoogleTest | compiles "#include <gmock/gmock.h>"' \
        'Google Benchmark | compiles "#include <benchmark/benchmark.h>"'
}
compiles() {
    printf '%s\n' "$@" | "${CXX:-c++}" -std=c++23 -E -x c++ - >/dev/null
}

machineSuffices() {
    local need
    [ -e /etc/corvane-toolchain ] && return # already inside the tree
    while read -r need; do
        eval "${need#* | }" >/dev/null 2>&1 || return 1
    done < <(needs)
}

# "Ninja, the stb headers": what this machine lacks.
missingHere() {
    local need list=
    while read -r need; do
        eval "${need#* | }" >/dev/null 2>&1 || list+=", ${need%% | *}"
    done < <(needs)
    printf '%s' "${list#, }"
}

# In most containers not even the first process may. Where nothing is known, one can try.
mayMount() {
    local rights
    rights=$(sed -n 's/^CapBnd:[[:space:]]*/0x/p' /proc/1/status 2>/dev/null)
    ((${rights:--1} >> 21 & 1)) # CAP_SYS_ADMIN
}

asRoot() {
    if [ "$EUID" = 0 ]; then
        "$@"
    elif command -v sudo >/dev/null; then
        sudo --preserve-env "$@"
    else
        echo "corvane set-up: this needs root. Install sudo, or what this machine lacks: $(missingHere)." >&2
        exit 1
    fi
}

# Replaces this shell by the command, so that signals and exit codes are the command's own.
execInToolchain() {
    if machineSuffices; then exec "$@"; fi

    local sum tree
    sum=$(sha256sum "$project/tools/setup/packages")
    tree=$cache/toolchain-${sum:0:12}
    if ! mayMount || [ ! -d "$tree" ]; then
        if ! command -v apt-get >/dev/null; then
            echo "corvane set-up: this needs a Debian-like machine, or what this one lacks: $(missingHere)." >&2
            exit 1
        fi
        # A container that may not mount a tree gets the tool chain itself.
        if ! mayMount; then
            asRoot "$project/tools/setup/fill_container.sh"
            if machineSuffices; then exec "$@"; fi
            echo "corvane set-up: this container still lacks $(missingHere)." >&2
            exit 1
        fi
        mkdir -p "$cache"
        # Set-up ends with this shell, however that ends: nothing goes on behind the user's back.
        asRoot setpriv --pdeathsig KILL \
            unshare --mount --propagation private --pid --fork --kill-child --mount-proc \
            "$project/tools/setup/make_tree.sh" "$cache" "$tree" >&2
    fi

    # What is plugged in later is seen inside too.
    local IFS=, enter=(unshare --mount --propagation slave)
    local into=("$project/tools/setup/enter.sh" "$tree" "$PWD" "$EUID" "${GROUPS[0]}")
    if [ "$EUID" != 0 ]; then
        # Most users may be root in a name space of their own, and need no password to play.
        local own=("${enter[@]}" --user --map-root-user "${into[@]}" '')
        if "${own[@]}" true 2>/dev/null; then exec "${own[@]}" "$@"; fi
        enter=(sudo --preserve-env "${enter[@]}")
    fi
    exec "${enter[@]}" "${into[@]}" "${GROUPS[*]}" "$@"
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
    # Who may only read the work tree plays what its owner has built.
    if [ -f "$folder/complete" ] && [ ! -w "$folder" ] && [ ! -w "$project" ]; then return; fi
    if [ ! -f "$folder/build.ninja" ]; then (cd "$project" && cmake --preset "$preset"); fi
    if [ -f "$folder/complete" ] && [ ! -t 1 ]; then quiet=(--quiet); fi
    cmake --build "$folder" ${1:+--target "$@"} -- "${quiet[@]}"
    touch "$folder/complete"
}
