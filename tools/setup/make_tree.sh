#!/bin/bash
# Makes the private tree that holds the tool chain. Runs as root:
#   make_tree.sh CACHE TREE
# The tree is built as TREE.partial and renamed when complete, so TREE is either
# whole or absent. Only the holder of the lock makes one; any *.partial that it finds
# belongs to a run that was killed.
set -euo pipefail

here=$(dirname "$(realpath "$0")")
cache=$1
tree=$2
partial=$tree.partial
# shellcheck source=tools/setup/steps.sh
source "$here/steps.sh"

exec 9>"$cache/lock"
if ! flock --nonblock 9; then
    say 'another run is making the tool chain, waiting for it'
    flock 9
fi
[ ! -d "$tree" ] || exit 0

for leftover in "$cache"/*.partial; do
    [ -d "$leftover" ] || continue
    begin "removing $leftover, left by an interrupted run"
    rm -r --one-file-system "$leftover"
done
export TMPDIR=$cache/scratch.partial
mkdir "$TMPDIR"

if ! command -v mmdebstrap >/dev/null || [ ! -e /usr/share/keyrings/debian-archive-keyring.gpg ]; then
    begin 'installing mmdebstrap'
    install=(apt-get -qq -y --no-install-recommends -o DPkg::Lock::Timeout=300 install
        mmdebstrap debian-archive-keyring)
    export DEBIAN_FRONTEND=noninteractive
    # A fresh machine has no package index yet, an old one may name packages that are gone.
    "${install[@]}" >/dev/null 2>&1 || {
        apt-get -qq update
        "${install[@]}" >/dev/null
    }
fi

begin "looking for Debian \"$release\" on this machine's package mirror"
mirror=$(findMirror) || {
    say 'DEBIAN_MIRROR names one that does: DEBIAN_MIRROR=ADDRESS ./play'
    exit 1
}

# How apt reaches the network here (proxies, certificates, retries) holds for the tree too.
aptOptions=()
while IFS= read -r option; do
    aptOptions+=("--aptopt=$option")
done < <(apt-config dump | grep -E '^Acquire::(https?::|Check-|Force|Retries)' || true)

begin "fetching and unpacking the tool chain (about 1.5 GB, two minutes)"
mmdebstrap --variant=apt --mode=root --keyring=/usr/share/keyrings/debian-archive-keyring.gpg \
    --include="$(paste -sd, "$here/packages")" \
    "${aptOptions[@]}" \
    --aptopt='Acquire::Check-Valid-Until "false"' \
    --dpkgopt='force-unsafe-io' \
    --dpkgopt='path-exclude=/usr/share/man/*' \
    --dpkgopt='path-exclude=/usr/share/doc/*' \
    --dpkgopt='path-exclude=/usr/share/info/*' \
    --dpkgopt='path-exclude=/usr/share/locale/*' \
    "$release" "$partial" "$mirror"
# The options above may hold a proxy's password.
rm -f "$partial/etc/apt/apt.conf.d/99mmdebstrap"
touch "$partial/etc/corvane-toolchain"
mkdir "$partial/usr/machine" # for what enter.sh takes along

begin 'putting the tool chain in place'
rm -r "$TMPDIR"
mv -T "$partial" "$tree"
say 'the tool chain is ready'
