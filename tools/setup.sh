# Sourced by ./lumentide and ./test: installs what is missing and builds.

say() { printf '%s\n' "$*" >&2; }

# Runs a command as root, through sudo where that is needed.
as_root() { if [ "$(id -u)" = 0 ]; then "$@"; else sudo "$@"; fi; }

# Installs the packages of packages.txt that are not there yet.
install_packages() {
  local wanted installed missing
  wanted=$(sed 's/#.*//' packages.txt | awk 'NF { print $1 }')
  # Debian's npm conflicts with other installations of Node.js, so it is taken only where there is none.
  command -v npm >/dev/null || wanted="$wanted npm"
  installed=$(dpkg-query -W -f='${Package} ${Status}\n' $wanted 2>/dev/null | sed -n 's/ .* ok installed$//p')
  missing=$(printf '%s\n' $wanted | grep -vxF "$installed") || true
  [ -n "$missing" ] || return 0
  say "Installing" $missing
  as_root apt-get update -qq >&2
  as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing >&2
}

# The icon font comes from npm; the build compiles it into the program.
install_icons() {
  local folder=.packages version=0.395.0
  [ -f "$folder/node_modules/lucide-static/font/lucide.ttf" ] && return 0
  say "Fetching the icon font"
  npm install --silent --no-audit --no-fund --no-save --no-package-lock --prefix "$folder" "lucide-static@$version" >&2
}

# Configures when there is a reason to, and builds the given targets; takes a moment when nothing changed.
build() {
  local log=build/configure.log quiet=--quiet
  mkdir -p build
  if [ -f build/build.ninja ] && [ -z "${CI:-}" ]; then
    ninja -C build build.ninja >"$log" 2>&1 || { cat "$log" >&2; return 1; }
  else
    say "Configuring"
    cmake --preset default ${CI:+-DLUMENTIDE_WERROR=ON} >"$log" 2>&1 || { cat "$log" >&2; return 1; }
  fi

  say "Building"
  if [ -t 2 ]; then quiet=; fi
  ninja -C build $quiet "$@" >&2
}
