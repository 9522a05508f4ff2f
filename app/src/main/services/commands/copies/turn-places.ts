// The /tmp and the HOME that the commands of one turn share. They are private: nothing of the person is in them.
import { existsSync, lstatSync, mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { ownTemp, removeFolder } from '../../evidence/runs/native-run-check.ts';
import { personsGitSettings } from './git-view.ts';
import { heldRuns } from './held-run.ts';
import type { Places } from './open-project.ts';

export interface TurnPlaces {
  /** A command with the network gets a home of its own: a `.curlrc` of an earlier one could send the project along. */
  open(withNetwork?: boolean): Promise<Places>;
  /** Where their /tmp lies, once a command has run. */
  tmp(): string | undefined;
  readonly held: ReturnType<typeof heldRuns>;
  /** The closed files of which the agent has heard. */
  readonly toldClosed: Set<string>;
  close(): void;
  /** For a command that has filled the disk: what outlives the turn goes too. */
  empty(): void;
}

/**
 * What compilers keep for the next time, by project. It outlives the turn, else the first build of each would begin from
 * nothing; no other project sees it, and it goes with the workspace.
 */
const kept = new Map<string, string>();

function keptOf(root: string): string {
  const known = kept.get(root);
  // A machine that runs for weeks clears its temporary folder.
  if (known && existsSync(join(known, 'cache'))) return known;
  const made = ownTemp('command-tmp');
  mkdirSync(join(made, 'cache'));
  kept.set(root, made);
  return made;
}

async function makeHome(folder: string): Promise<string> {
  const home = mkdtempSync(join(folder, 'home-'));
  mkdirSync(join(home, '.cache'));
  for (const [name, text] of Object.entries(await personsGitSettings()))
    writeFileSync(join(home, name), text);
  return home;
}

/** What is kept for the project's compilers, and for no other project. */
function buildsOf(root: string): Pick<Places, 'cache' | 'builds'> {
  const builds = keptOf(root);
  return { cache: join(builds, 'cache'), builds };
}

async function makePlaces(root: string): Promise<Places> {
  const folder = ownTemp('command-tmp');
  const tmp = join(folder, 'tmp');
  mkdirSync(tmp, { mode: 0o700 });
  const home = await makeHome(folder);
  return { tmp, home, homeAt: resolveSafe(homedir()), ...buildsOf(root) };
}

/** A command in another project of the same turn finds in /tmp what one in the `first` has left there. */
export function turnPlaces(root: string, first?: TurnPlaces): TurnPlaces {
  let places: Promise<Places> | undefined;
  let tmpAt: string | undefined;
  const held = heldRuns();
  async function ownOrFirst(): Promise<Places> {
    if (first) return { ...(await first.open()), ...buildsOf(root) };
    places ??= makePlaces(root);
    const made = await places;
    tmpAt = made.tmp;
    return made;
  }
  function close(): void {
    held.keep();
    const made = places;
    places = undefined;
    tmpAt = undefined;
    void made?.then(({ tmp }) => removeFolder(dirname(tmp))).catch(() => undefined);
  }
  return {
    held,
    toldClosed: new Set(),
    tmp: () => (first ? first.tmp() : tmpAt),
    async open(withNetwork = false) {
      const shared = await ownOrFirst();
      if (!withNetwork) return shared;
      const folder = dirname(shared.tmp);
      const home = await makeHome(folder);
      return { ...shared, home, cache: join(home, '.cache'), builds: mkdtempSync(join(folder, 'builds-')) };
    },
    close,
    empty() {
      first?.empty();
      close();
      const folder = kept.get(root);
      kept.delete(root);
      if (folder) void removeFolder(folder);
    },
  };
}

const NAMED_MAX = 10;
const TOOL_FOLDERS = { '/tmp': /^(?:v8|node)-compile-cache/, '~': /^\./ };

/** Settings, and what Go, R and macOS keep for themselves. */
const TOOLS_AT_HOME = /^(?:\.|(?:go|Library|R|snap)(?:\/|$))/;

/** What a command has put into folders that it takes for the person's own: theirs never get it. By the places there. */
export function writtenAtHome(
  startedMs: number,
  { home, homeAt }: Places,
  shown: readonly string[],
): string[] {
  const files: string[] = [];
  const folders = [''];
  for (const folder of folders)
    for (const entry of readdirSync(join(home, folder), { withFileTypes: true })) {
      const name = join(folder, entry.name);
      const isShown = shown.some((path) => isWithin(join(homeAt, name), path));
      if (isShown || TOOLS_AT_HOME.test(name) || files.length === NAMED_MAX) continue;
      if (entry.isDirectory()) folders.push(name);
      else if (lstatSync(join(home, name)).ctimeMs >= startedMs) files.push(join(homeAt, name));
    }
  return files;
}

/**
 * What a command has written in /tmp, and the settings that it has made at home. Folders that only hold something shown
 * there don't count, nor do the tools' caches and settings, unless `line` names them.
 */
export function writtenSince(
  startedMs: number,
  { tmp, home, homeAt }: Places,
  shown: readonly string[],
  line: string,
): string[] {
  const changed = (folder: string, at: string, as: keyof typeof TOOL_FOLDERS) =>
    readdirSync(folder, { withFileTypes: true })
      .filter(({ name }) => as === '/tmp' || name.startsWith('.'))
      .filter(({ name }) => lstatSync(join(folder, name)).ctimeMs >= startedMs)
      .filter(({ name }) => !shown.some((path) => isWithin(path, join(at, name))))
      .filter(
        (entry) => !(entry.isDirectory() && TOOL_FOLDERS[as].test(entry.name)) || line.includes(entry.name),
      )
      .map((entry) => `${as}/${entry.name}${entry.isDirectory() ? '/' : ''}`);
  return [...changed(tmp, '/tmp', '/tmp'), ...changed(home, homeAt, '~')].slice(0, NAMED_MAX);
}
