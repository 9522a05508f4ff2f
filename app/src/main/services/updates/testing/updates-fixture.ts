import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { toolsOf } from '../run-tool.ts';

export const BUNDLE_ID = 'org.example.varnolt';

/** Stand-ins for the system's tools. A bundle's signature is a file that names its signer. */
const TOOLS = {
  codesign: `
for bundle; do :; done
signer=$(cat "$bundle/signer") || exit 1
[ "$1" = -d ] && { echo "designated => $signer"; exit; }
[ -e "$bundle/changed" ] && exit 1
case $4 in -R=*) [ "$4" = "-R=$signer" ];; esac`,
  plutil: 'sed -n "s/^$2=//p" "$4"',
  ditto: `
case $1 in
  -x) tar -xf "$3" -C "$4";;
  -c) tar -cf "$6" -C "$(dirname "$5")" "$(basename "$5")";;
  *) cp -R "$1" "$2";;
esac`,
  open: '"$1/Contents/MacOS/VARNOLT" >> "$HOME/opened"',
  // The host is a folder of this machine.
  ssh: 'for command; do :; done; sh -c "$command"',
  scp: `for target; do from=$to; to=$target; done; cp "$from" "$(echo "$to" | cut -d: -f2)"`,
};

/** Writes the stand-ins and answers the folder that belongs on the search path. */
export function installTools(home: string, tools: Record<string, string> = TOOLS): string {
  const folder = join(home, 'tools');
  mkdirSync(folder, { recursive: true });
  for (const [name, script] of Object.entries(tools))
    writeFileSync(join(folder, name), `#!/bin/bash\n${script}\n`, { mode: 0o755 });
  return folder;
}

/** Found by their names alone, on whatever machine the tests run. */
export const runTool = toolsOf('stand-ins');

const SIGNER = `identifier "${BUNDLE_ID}" and certificate leaf[subject.OU] = MAKER`;

/** A bundle whose program tells its version, if the whole of it is there. */
export function makeBundle(
  folder: string,
  version: string,
  { signer = SIGNER, id = BUNDLE_ID } = {},
): string {
  const bundle = join(folder, 'VARNOLT.app');
  const contents = join(bundle, 'Contents');
  mkdirSync(join(contents, 'MacOS'), { recursive: true });
  writeFileSync(join(bundle, 'signer'), signer);
  writeFileSync(
    join(contents, 'Info.plist'),
    `CFBundleIdentifier=${id}\nCFBundleShortVersionString=${version}\n`,
  );
  writeFileSync(join(contents, 'version'), version);
  const program = '#!/bin/sh\ncat "$(dirname "$0")/../version"\n';
  writeFileSync(join(contents, 'MacOS', 'VARNOLT'), program, { mode: 0o755 });
  return bundle;
}

export const sha256 = (data: Buffer): string => createHash('sha256').update(data).digest('hex');

/** Serves a folder at \`/mac/\`. */
export async function serveFolder(folder: string) {
  const server = createServer((request, response) => {
    const file = join(folder, new URL(request.url ?? '', 'http://host').pathname.replace('/mac/', '/'));
    if (existsSync(file)) response.end(readFileSync(file));
    else response.writeHead(404).end();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => server.close(),
  };
}

/** A process in the place of the running workspace. */
export function runningWorkspace() {
  const child = spawn('sleep', ['60'], { stdio: 'ignore' });
  return { pid: child.pid as number, quit: () => void child.kill() };
}
