import { existsSync, readdirSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, isAbsolute, join } from 'node:path';
import { isExecutable, isExistingFile } from './look-up.ts';

interface Machine {
  readonly home: string;
  readonly platform: string;
  readonly arch: string;
}

const thisMachine = (): Machine => ({ home: homedir(), platform: process.platform, arch: process.arch });

const DESKTOP_CODEX = [
  '/Applications/ChatGPT.app/Contents/Resources/codex-cli/bin/codex',
  '/Applications/ChatGPT.app/Contents/Resources/codex',
];

const firstThere = (paths: readonly string[]): string | undefined => paths.find((path) => existsSync(path));

/** A Node version manager installs into a folder that only the search path knows. A relative one could be anybody's. */
const onSearchPath = (name: string): string | undefined =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .filter((folder) => isAbsolute(folder))
    .map((folder) => join(folder, name))
    .find((path) => isExistingFile(path) && isExecutable(path));

/** An absolute path is an installed program; the bare name means that it was not found. */
export function findBin(name: string, machine: Machine = thisMachine()): string {
  const newest = name === 'claude' && machine.platform === 'darwin' ? newestClaude(machine) : undefined;
  const folders = [join(machine.home, '.local/bin'), '/usr/local/bin', '/opt/homebrew/bin', '/usr/bin'];
  return newest ?? firstThere(folders.map((folder) => join(folder, name))) ?? onSearchPath(name) ?? name;
}

/** The desktop app's own client first: it keeps up with the current models, a stand-alone one may not. */
export function findCodex(machine: Machine = thisMachine()): string {
  const alone = [join(machine.home, '.local/bin'), '/usr/local/bin', '/opt/homebrew/bin', '/usr/bin'];
  return (
    firstThere([...DESKTOP_CODEX, ...alone.map((folder) => join(folder, 'codex'))]) ??
    onSearchPath('codex') ??
    'codex'
  );
}

/** What runs the speech engine's script. */
export const findScriptRuntime = (): string =>
  firstThere(['/usr/local/bin/node', '/opt/homebrew/bin/node', '/usr/bin/node']) ?? 'node';

interface Build {
  readonly path: string;
  readonly version: readonly number[];
}

/** The newest complete build among the editor extension's and the local one. */
function newestClaude({ home, arch }: Machine): string | undefined {
  try {
    const builds = extensionBuilds(join(home, '.vscode/extensions'), arch);
    const local = join(home, '.local/bin/claude');
    const version = existsSync(local) && /\/(\d+)\.(\d+)\.(\d+)$/.exec(realpathSync(local));
    if (version) builds.push({ path: local, version: version.slice(1).map(Number) });
    return builds.sort(newestFirst).find(({ path }) => isExecutable(path))?.path;
  } catch {
    return undefined;
  }
}

function extensionBuilds(folder: string, arch: string): Build[] {
  return readdirSync(folder).flatMap((entry) => {
    const parts = /^anthropic\.claude-code-(\d+)\.(\d+)\.(\d+)-darwin-(arm64|x64)$/.exec(entry);
    if (parts?.[4] !== arch) return [];
    const path = join(folder, entry, 'resources/native-binary/claude');
    return [{ path, version: parts.slice(1, 4).map(Number) }];
  });
}

function newestFirst(a: Build, b: Build): number {
  const differs = a.version.findIndex((part, index) => part !== b.version[index]);
  return differs < 0 ? 0 : (b.version[differs] ?? 0) - (a.version[differs] ?? 0);
}
