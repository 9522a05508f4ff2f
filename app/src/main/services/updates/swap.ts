import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { buildEnv } from '../../core/safe/index.ts';
import { writeFileAtomic } from '../files/index.ts';

/** At every moment a whole bundle stands in the installed one's place, but for the instant between two renames. */
export const SWAP_SCRIPT = `#!/bin/bash
# install-update.sh PROCESS NEW INSTALLED BACKUP
process=$1 new=$2 installed=$3 backup=$4
next=\${installed%.app}-next.app
old=\${installed%.app}-old.app

for ((second = 0; second < 600; second++)); do
  kill -0 "$process" 2>/dev/null || break
  sleep 1
done
kill -0 "$process" 2>/dev/null && exit 1

trap '' HUP INT TERM
rm -rf "$backup" "$next" "$old"
if ditto "$new" "$next"; then
  # A process of its own: when one of the two is killed, the other one puts a bundle in its place.
  (mv "$installed" "$old" && mv "$next" "$installed")
  [ -e "$installed" ] || mv "$old" "$installed"
  if [ -e "$next" ]; then
    rm -rf "$next"
    open "$installed"
    exit 1
  fi
  mv "$old" "$backup"
  rm -rf "$new"
else
  rm -rf "$next"
fi
open "$installed"
`;

interface Swap {
  /** Where the script and the backup stand. */
  readonly folder: string;
  /** The process that must have ended before. */
  readonly pid: number;
  readonly fresh: string;
  readonly installed: string;
}

/** Starts the script that waits for the workspace's end, changes the bundles and opens the workspace again. */
export async function startSwap({ folder, pid, fresh, installed }: Swap): Promise<void> {
  const script = join(folder, 'install-update.sh');
  writeFileAtomic(script, SWAP_SCRIPT, { mode: 0o700 });
  const backup = join(folder, 'VARNOLT-previous.app');
  const child = spawn('/bin/bash', [script, String(pid), fresh, installed, backup], {
    detached: true,
    stdio: 'ignore',
    env: buildEnv(),
  });
  await once(child, 'spawn');
  child.unref();
}
