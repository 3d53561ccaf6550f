#!/bin/bash
# Installs the tool chain into the system itself. For containers: they may not mount a private tree.
set -euo pipefail

here=$(dirname "$(realpath "$0")")
# shellcheck source=tools/setup/steps.sh
source "$here/steps.sh"
TMPDIR=$(mktemp -d)
export TMPDIR DEBIAN_FRONTEND=noninteractive

# Changed settings stay. Files that moved to other packages since the container's release may be replaced.
apt=(apt-get -qq -y --no-install-recommends -o DPkg::Lock::Timeout=300
    -o Acquire::Check-Valid-Until=false -o APT::Sandbox::User=root
    -o Dpkg::Options::=--force-confold -o Dpkg::Options::=--force-overwrite)
begin "looking for the tool chain in this container's package sources"
"${apt[@]}" update
version=$(apt-cache -o Dir::State::status=/dev/null policy libsdl3-dev | sed -n 's/^  Candidate: \([0-9].*\)/\1/p')
if dpkg --compare-versions "$version" lt 3.4; then # also without any
    # The newer release is asked this once: the container's own sources stay as they are.
    mirror=$(DEBIAN_MIRROR='' findMirror) # the packages of another system don't fit
    say "this raises hundreds of the container's own packages to Debian \"$release\", Python and OpenSSL too"
    if [ -t 0 ]; then
        say 'Ctrl+C within ten seconds leaves them alone'
        sleep 10
    fi
    echo "deb $mirror $release main" >"$TMPDIR/sources"
    mkdir -p "$TMPDIR/lists/partial"
    apt+=(-o Dir::Etc::SourceList="$TMPDIR/sources" -o Dir::Etc::SourceParts=/dev/null
        -o Dir::State::Lists="$TMPDIR/lists")
    "${apt[@]}" update
fi

begin 'installing the tool chain into this container, which may not mount one of its own (about 1.5 GB, two minutes)'
{
    # An interrupted run leaves packages half installed. With the terminal as its input, apt would outlive one,
    # stopped, and keep dpkg's lock.
    dpkg --configure -a --force-confold
    "${apt[@]}" --fix-broken install
    xargs -a "$here/packages" "${apt[@]}" install
} </dev/null >"$TMPDIR/log" 2>&1 || {
    tail -n 20 "$TMPDIR/log" >&2
    exit 1
}
rm -r "$TMPDIR"
say 'the tool chain is ready'
