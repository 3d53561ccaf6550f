#!/bin/sh
# Runs a command inside the tool chain's tree, with this machine's files at their
# own paths. Runs as root, in a mount namespace of its own that ends with the command:
#   enter.sh TREE FOLDER UID GID GROUPS COMMAND...
set -eu
tree=$1 folder=$2 uid=$3 gid=$4 groups=$5
shift 5

bindFolder() {
    [ -d "$tree$1" ] || mkdir -p "$tree$1"
    mount --rbind "$1" "$tree$1"
}

# Everything but the system itself: home, projects, game data, devices, displays.
for dir in /*; do
    case $dir in
    /bin | /boot | /etc | /lib* | /lost+found | /sbin | /usr | /var) continue ;;
    esac
    if [ -d "$dir" ] && [ ! -L "$dir" ]; then bindFolder "$dir"; fi
done
# Some keep their home or their projects among the system's folders.
for dir in "$HOME" "${XDG_CACHE_HOME:-/}" "${folder%/*}"; do
    case $dir in
    /usr/?* | /var/?*) bindFolder "$dir" ;;
    esac
done

for file in /etc/hosts /etc/resolv.conf; do
    if [ -f "$file" ] && [ -f "$tree$file" ]; then mount --bind "$file" "$tree$file"; fi
done

export PATH=/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin
if [ "$uid" = 0 ]; then
    exec chroot "$tree" env -C "$folder" -- "$@"
fi
for file in /etc/passwd /etc/group; do mount --bind "$file" "$tree$file"; done
exec chroot --userspec="+$uid:+$gid" --groups="$groups" "$tree" env -C "$folder" -- "$@"
