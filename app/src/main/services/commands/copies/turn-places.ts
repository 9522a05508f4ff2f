// The /tmp and the HOME that the commands of one turn share. They are private: nothing of the person is in them.
import { type Dirent, lstatSync, mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { isWithin, resolveSafe } from '../../../core/safe/index.ts';
import { ownTemp, removeFolder } from '../../evidence/runs/native-run-check.ts';
import { personsGitSettings } from './git-view.ts';
import { heldRuns } from './held-run.ts';
import type { Places } from './open-project.ts';

/** A command has no network most of the time. By itself npm would try for more than a minute before it says so. */
const NPM_SETTINGS = 'fetch-retries=0\n';

export interface TurnPlaces {
  /** A command with the network gets a home of its own: a `.curlrc` of an earlier one could send the project along. */
  open(withNetwork?: boolean): Promise<Places>;
  readonly held: ReturnType<typeof heldRuns>;
  close(): void;
}

async function makeHome(folder: string): Promise<string> {
  const home = mkdtempSync(join(folder, 'home-'));
  const settings = { '.npmrc': NPM_SETTINGS, ...(await personsGitSettings()) };
  for (const [name, text] of Object.entries(settings)) writeFileSync(join(home, name), text);
  return home;
}

async function makePlaces(): Promise<Places> {
  const folder = ownTemp('command-tmp');
  const tmp = join(folder, 'tmp');
  mkdirSync(tmp, { mode: 0o700 });
  return { tmp, home: await makeHome(folder), homeAt: resolveSafe(homedir()) };
}

export function turnPlaces(): TurnPlaces {
  let places: Promise<Places> | undefined;
  const held = heldRuns();
  return {
    held,
    async open(withNetwork = false) {
      places ??= makePlaces();
      const shared = await places;
      return withNetwork ? { ...shared, home: await makeHome(dirname(shared.tmp)) } : shared;
    },
    close() {
      held.keep();
      const made = places;
      places = undefined;
      void made?.then(({ tmp }) => removeFolder(dirname(tmp))).catch(() => undefined);
    },
  };
}

const NAMED_MAX = 10;
const isToolFolder = (entry: Dirent) => entry.isDirectory() && entry.name.startsWith('.');

/**
 * What a command has written outside the project. Folders that only hold something shown there don't count, nor do the
 * tools' caches and settings, unless `line` names them.
 */
export function writtenSince(
  startedMs: number,
  { tmp, home, homeAt }: Places,
  shown: readonly string[],
  line: string,
): string[] {
  const changed = (folder: string, at: string, as: string) =>
    readdirSync(folder, { withFileTypes: true })
      .filter(({ name }) => lstatSync(join(folder, name)).ctimeMs >= startedMs)
      .filter(({ name }) => !shown.some((path) => isWithin(path, join(at, name))))
      .filter((entry) => as === '/tmp' || !isToolFolder(entry) || line.includes(entry.name))
      .map((entry) => `${as}/${entry.name}${entry.isDirectory() ? '/' : ''}`);
  return [...changed(tmp, '/tmp', '/tmp'), ...changed(home, homeAt, '~')].slice(0, NAMED_MAX);
}
