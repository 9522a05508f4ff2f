// The /tmp and the HOME that the commands of one turn share. They are private: nothing of the person is in them.
import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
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
  open(): Promise<Places>;
  close(): void;
}

async function makePlaces(): Promise<Places> {
  const folder = ownTemp('command-tmp');
  const [tmp, home] = [join(folder, 'tmp'), join(folder, 'home')];
  for (const made of [tmp, home]) mkdirSync(made, { mode: 0o700 });
  writeFileSync(join(home, '.npmrc'), NPM_SETTINGS);
  for (const [name, text] of Object.entries(await personsGitSettings()))
    writeFileSync(join(home, name), text);
  return { tmp, home, homeAt: resolveSafe(homedir()) };
}

export function turnPlaces(): TurnPlaces {
  let places: Promise<Places> | undefined;
  return {
    open() {
      places ??= makePlaces();
      return places;
    },
    close() {
      const made = places;
      places = undefined;
      void made?.then(({ tmp }) => removeFolder(join(tmp, '..'))).catch(() => undefined);
    },
  };
}
