#!/bin/sh
# Installs a package of Debian or Ubuntu, as root: sh tools/debian.sh NAME
export DEBIAN_FRONTEND=noninteractive
apt-get update >/dev/null 2>&1
apt-get install -y --no-install-recommends "$1" >/dev/null
