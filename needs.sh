# Sourced by run and test: installs from Debian's packages what the build needs and this machine lacks.
needed_packages="g++ cmake ninja-build pkg-config libpng-dev libfreetype-dev fonts-liberation libgtest-dev libbenchmark-dev"
missing_packages=""
for package in $needed_packages; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'install ok installed' ||
        missing_packages="$missing_packages $package"
done
if [ -n "$missing_packages" ]; then
    as_root=""
    [ "$(id -u)" = 0 ] || as_root="sudo -n"
    if ! { $as_root apt-get update -qq && DEBIAN_FRONTEND=noninteractive $as_root apt-get install -y -qq \
        --no-install-recommends $missing_packages; } >/dev/null 2>&1; then
        echo "Please install these packages first:$missing_packages" >&2
        exit 1
    fi
fi
