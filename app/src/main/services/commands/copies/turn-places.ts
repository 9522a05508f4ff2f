// The /tmp and the HOME that the commands of one turn share. They are private: nothing of the person is in them.
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { resolveSafe } from '../../../core/safe/index.ts';
import { ownTemp, removeFolder } from '../../evidence/runs/native-run-check.ts';
import { personsGitSettings } from './git-view.ts';

/** A command has no network most of the time. By itself npm would try for more than a minute before it says so. */
const NPM_SETTINGS = 'fetch-retries=0\n';

export interface Places {
  readonly tmp: string;
  readonly home: string;
  /** Where the command finds its home: the person's own path. */
  readonly homeAt: string;
}

export interface TurnPlaces {
  /** A command with the network gets a home of its own: a `.curlrc` of an earlier one could send the project along. */
  open(withNetwork?: boolean): Promise<Places>;
  close(): void;
}

async function makePlaces(): Promise<Places> {
  const folder = ownTemp('command-tmp');
  const tmp = join(folder, 'tmp');
  mkdirSync(tmp, { mode: 0o700 });
  return { tmp, home: await makeHome(folder), homeAt: resolveSafe(homedir()) };
}

async function makeHome(folder: string): Promise<string> {
  const home = mkdtempSync(join(folder, 'home-'));
  writeFileSync(join(home, '.npmrc'), NPM_SETTINGS);
  for (const [name, text] of Object.entries(await personsGitSettings()))
    writeFileSync(join(home, name), text);
  return home;
}

export function turnPlaces(): TurnPlaces {
  let places: Promise<Places> | undefined;
  return {
    async open(withNetwork = false) {
      places ??= makePlaces();
      const shared = await places;
      return withNetwork ? { ...shared, home: await makeHome(dirname(shared.tmp)) } : shared;
    },
    close() {
      const made = places;
      places = undefined;
      void made?.then(({ tmp }) => removeFolder(join(tmp, '..'))).catch(() => undefined);
    },
  };
}
