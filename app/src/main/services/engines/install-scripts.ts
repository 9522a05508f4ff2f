// Constant texts: names and addresses reach them as variables only. Nothing downloaded is run or unpacked unverified.

const PREPARE = `
set -euo pipefail
dir=$(mktemp -d)
trap 'rm -rf "$dir"' EXIT

# The checksum file holds one sum, or a list with the file names behind the sums.
verify() {
  curl -fsSL "$VN_CHECKSUM_URL" -o "$dir/sums"
  want=$( (grep -F "$2" "$dir/sums" || cat "$dir/sums") | grep -Eio '[0-9a-f]{64}' | head -n 1)
  have=$(shasum -a 256 "$1" | cut -d ' ' -f 1)
  if [ -z "$want" ] || [ "$(echo "$want" | tr A-F a-f)" != "$have" ]; then
    echo "The checksum of the download does not match" >&2
    exit 1
  fi
}
`;

/**
 * The installer goes to a file first instead of straight into bash, so its sum is compared before
 * a line of it runs. On a mismatch verify exits the whole script, and the last line isn't reached.
 */
export const CLAUDE_SCRIPT = `${PREPARE}
curl -fsSL "$VN_DOWNLOAD_URL" -o "$dir/install.sh"
verify "$dir/install.sh" install.sh
/bin/bash "$dir/install.sh"
`;

/**
 * The archive's name also picks its line from a list of sums. The unpacked file must bear that
 * name without .tar.gz, or the first mv fails.
 */
export const CODEX_SCRIPT = `${PREPARE}
curl -fsSL "$VN_DOWNLOAD_URL/$VN_CODEX_NAME.tar.gz" -o "$dir/codex.tgz"
verify "$dir/codex.tgz" "$VN_CODEX_NAME.tar.gz"
tar -xzf "$dir/codex.tgz" -C "$dir"
mkdir -p "$HOME/.local/bin"
# Replaced in one step: a half-written file never carries the name.
mv "$dir/$VN_CODEX_NAME" "$HOME/.local/bin/codex.part"
chmod +x "$HOME/.local/bin/codex.part"
mv "$HOME/.local/bin/codex.part" "$HOME/.local/bin/codex"
`;
