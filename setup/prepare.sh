# Sourced by ./run and ./test: what both do before their own work.

as_root() {
  if [ "$(id -u)" = 0 ]; then "$@"; else sudo "$@"; fi
}

# install_packages LIST...: installs those that are missing, without what they only recommend.
# With everything installed this asks nothing and takes a fraction of a second.
install_packages() {
  local missing=() name
  for name in $(grep -hv '^#' "$@"); do
    [ "$(dpkg-query -W -f '${db:Status-Status}' "$name" 2>/dev/null)" = installed ] ||
      missing+=("$name")
  done
  [ ${#missing[@]} -gt 0 ] || return 0
  echo "Installing: ${missing[*]}"
  # Another clone on this machine may lack them too; its apt-get would refuse to start meanwhile.
  in_turn /var/lib/dpkg install_now "${missing[@]}"
}

install_now() {
  as_root apt-get update -q &&
    as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -q --no-install-recommends \
      -o DPkg::Lock::Timeout=600 "$@"
}

# in_turn DIR COMMAND...: with the folder for itself. Two terminals would spoil each other's files,
# so the later one waits.
in_turn() {
  mkdir -p "$1"
  (
    flock -n 8 || { echo "$1 is in use in another terminal; waiting for it." >&2 && flock 8; }
    "${@:2}" 8<&-
  ) 8< "$1"
}

configure_and_build() {
  local dir=$1
  shift
  [ -f "$dir/build.ninja" ] || cmake -S . -B "$dir" -G Ninja "$@"
  cmake --build "$dir" --parallel "$(nproc)"
}

# build_tree DIR [cmake option...]: configures once, then builds on all cores.
build_tree() { in_turn "$1" configure_and_build "$@"; }
