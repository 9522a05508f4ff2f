/*
 * Times the `media:list` handler on a folder of 500 pictures and 50 jobs, beside plain reads of
 * the same files. The data directory, the enabled root and the provider keys are set before
 * `registerPhotos` runs. The handler is caught at registration and called directly, so no window
 * or message passing is in the figure.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { configurePlaces } from '../src/main/services/files/index.ts';
import type { Desk } from '../src/main/services/media/media-desk.ts';
import { registerPhotos } from '../src/main/services/media/photo/media-studio.ts';
import { dirsOf } from '../src/main/services/media/photo/photo-plan.ts';
import { saveProviderKey } from '../src/main/services/providers/provider-keys.ts';
import { figure, median } from './figure.ts';

/**
 * The temporary directory may itself be a symbolic link; resolving it first gives `root` and all
 * paths built from it their real form.
 */
const root = mkdtempSync(join(realpathSync(tmpdir()), 'varnolt-bench-'));
process.env.VARNOLT_USER_DATA = join(root, 'data');
configurePlaces({ getEnabledRoots: () => [root] });
for (const provider of ['wavespeed', 'apimart', 'fal']) saveProviderKey(provider, 'a-key-for-the-bench');

const dir = join(root, 'Студия', 'Чат');
const { media, jobs, index } = dirsOf(dir);
for (const folder of [media, jobs]) mkdirSync(folder, { recursive: true });
const job = { prompt: 'A lighthouse at dusk, seen from the sea', model: 'nano-banana-pro', count: 3 };
const names = Array.from({ length: 500 }, (_, n) => `20260101-000000-${n}.jpg`);
for (const name of names) writeFileSync(join(media, name), 'picture');
writeFileSync(
  index,
  JSON.stringify({ items: Object.fromEntries(names.map((name) => [name, job])) }, null, 2),
);
for (let n = 0; n < 50; n++)
  writeFileSync(
    join(jobs, `${n}.json`),
    JSON.stringify({ ...job, cheaper: 'seedream', better: 'gpt-image' }),
  );

let list: (event: never, dir: never) => unknown = () => undefined;
/**
 * Keeps the `media:list` handler and lets other channels pass. It must be registered before the
 * timing, or `list` would still be the function that returns undefined.
 */
const handle = (channel: string, answer: typeof list) => {
  if (channel === 'media:list') list = answer;
};
registerPhotos({ handle, on: handle, validateSender: () => true }, {} as Desk);

/**
 * The least a listing reads: a stat for each picture, and 51 JSON files parsed, the index and 50
 * jobs.
 */
function readAll(): void {
  for (const name of readdirSync(media)) statSync(join(media, name));
  for (const file of [index, ...readdirSync(jobs).map((name) => join(jobs, name))])
    JSON.parse(readFileSync(file, 'utf8'));
}
figure(
  'listing 500 pictures and 50 jobs with their alternatives',
  await median(51, () => list({} as never, dir as never)),
  await median(51, readAll),
);
rmSync(root, { recursive: true });
