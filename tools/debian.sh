#!/bin/sh
# Installs a package of Debian or Ubuntu, as root: sh tools/debian.sh NAME
export DEBIAN_FRONTEND=noninteractive
# Nothing can be installed before what an interrupted installation left is finished.
dpkg --configure -a </dev/null >/dev/null 2>&1
apt-get update >/dev/null 2>&1
# A new system is often busy with its own updates: wait for them.
apt-get install -y --no-install-recommends -o DPkg::Lock::Timeout=600 "$1" >/dev/null
