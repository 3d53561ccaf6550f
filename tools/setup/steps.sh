# shellcheck shell=bash
# Shared by the scripts that set the tool chain up: what they say, and where its packages come from.

release=forky

step=
say() { printf 'corvane set-up: %s\n' "$*" >&2; }
begin() { step=$1; say "$step"; }
trap '[ $? -eq 0 ] || say "FAILED: ${step:-start}. Run the same command again once this is mended."' EXIT

# The first package mirror that carries the release we need: the one that the user names, or one of the machine's own.
findMirror() {
    local uri
    echo "None of this machine's package sources offers Debian \"$release\":" >"$TMPDIR/log"
    for uri in ${DEBIAN_MIRROR:-} $(apt-get update --print-uris | sed -n "s|^'\(.*\)/dists/.*|\1|p" | awk '!seen[$0]++'); do
        if /usr/lib/apt/apt-helper -qq -o APT::Sandbox::User=root download-file "$uri/dists/$release/InRelease" "$TMPDIR/release" >>"$TMPDIR/log" 2>&1 &&
            grep -qx 'Origin: Debian' "$TMPDIR/release"; then
            printf '%s\n' "$uri"
            return
        fi
    done
    cat "$TMPDIR/log" >&2
    return 1
}
