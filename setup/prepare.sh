# Sourced by ./run and ./test: installs missing packages, then offers build_tree.
# With everything installed this asks nothing and takes a fraction of a second.

install_missing_packages() {
  local missing=() as_root=() name
  [ "$(id -u)" = 0 ] || as_root=(sudo)
  for name in $(grep -v '^#' setup/packages.txt); do
    [ "$(dpkg-query -W -f '${db:Status-Status}' "$name" 2>/dev/null)" = installed ] ||
      missing+=("$name")
  done
  if [ ${#missing[@]} -gt 0 ]; then
    echo "Installing: ${missing[*]}"
    "${as_root[@]}" apt-get update -q
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -q "${missing[@]}"
  fi
  if ! locale -a 2>/dev/null | grep -qi '^de_DE\.utf-\?8$'; then
    "${as_root[@]}" localedef -i de_DE -f UTF-8 de_DE.UTF-8 || true
  fi
}

# build_tree DIR [cmake option...]: configures once, then builds on all cores.
build_tree() {
  local dir=$1
  shift
  [ -f "$dir/build.ninja" ] || cmake -S . -B "$dir" -G Ninja "$@"
  cmake --build "$dir" --parallel "$(nproc)"
}

install_missing_packages >&2
