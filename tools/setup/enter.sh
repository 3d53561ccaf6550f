#!/bin/sh
# Runs a command inside the tool chain: this machine's own files at their own paths,
# with the system's folders taken from TREE. Runs as root, or as the user in a name space in which he is root,
# in a mount namespace of its own that ends with the command:
#   enter.sh TREE FOLDER UID GID GROUPS COMMAND...
set -eu
tree=$1 folder=$2 uid=$3 gid=$4 groups=$5
shift 5
root=$tree/mnt
# These name libraries that were made for the machine's own programs.
unset LD_LIBRARY_PATH LD_PRELOAD

mount --rbind / "$root"
for dir in usr etc var; do mount --bind "$tree/$dir" "$root/$dir"; done
# Where these are no links into /usr, they are the system's folders too.
for dir in bin lib lib64 sbin; do
    [ -L "/$dir" ] || mount --bind "$tree/usr/$dir" "$root/$dir"
done

# Some keep their home or their projects among the system's folders.
for dir in "$HOME" "${XDG_CACHE_HOME:-}" "${folder%/*}"; do
    case $dir in
    /usr/?* | /var/?*)
        mkdir -p "$root$dir"
        mount --rbind "$dir" "$root$dir"
        ;;
    esac
done

# NVIDIA's own graphics driver must fit the machine's kernel: it comes along.
icd=$(find /usr/share/vulkan /etc/vulkan -name 'nvidia_icd*.json' 2>/dev/null | head -n 1)
if [ -n "$icd" ]; then
    machine=$root/usr/machine
    mount -t tmpfs none "$machine"
    mkdir "$machine/usr" "$machine/driver"
    mount --rbind /usr "$machine/usr"
    cp "$icd" "$machine/driver/icd.json"
    find "/usr/lib/$(uname -m)-linux-gnu" -maxdepth 1 -name '*nvidia*' -xtype f | while read -r file; do
        ln -s "/usr/machine$(realpath "$file")" "$machine/driver/${file##*/}"
    done
    export LD_LIBRARY_PATH=/usr/machine/driver VK_ADD_DRIVER_FILES=/usr/machine/driver/icd.json
fi

own='hosts resolv.conf'
[ "$uid" = 0 ] || own="$own passwd group"
for file in $own; do
    if [ -f "/etc/$file" ] && [ -f "$tree/etc/$file" ]; then
        mount --bind "/etc/$file" "$root/etc/$file"
    fi
done

# The machine's time zone is a link into its /usr.
zone=$(readlink -m /etc/localtime)
export TZ="${TZ:-${zone#/usr/share/zoneinfo/}}"

export PATH=/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin
if [ "$uid" = 0 ]; then
    exec chroot "$root" env -C "$folder" -- "$@"
elif [ -n "$groups" ]; then
    exec chroot --userspec="+$uid:+$gid" --groups="$groups" "$root" env -C "$folder" -- "$@"
fi
# In a name space of the user's own, which keeps his groups.
exec unshare --user --map-user="$uid" --map-group="$gid" --keep-caps chroot "$root" \
    setpriv --inh-caps=-all --ambient-caps=-all env -C "$folder" -- "$@"
