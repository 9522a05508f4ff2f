// Earlier builds kept media with each chat. This brings them into the project's library, and follows no link.
import { basename, extname, join, relative } from 'node:path';
import { MEDIA_FOLDERS } from '../../../shared/media/names.ts';
import { isRecord } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { resolveSafe } from '../../core/safe/index.ts';
import { lstatSync, mkdirSync, readdirSync, renameSync } from '../../core/safe/patient-fs.ts';
import { writeFileAtomic } from '../files/index.ts';
import { changeIndex, readIndex } from './media-index.ts';
import { readJson } from './media-util.ts';

const { shared, media, refs, jobs, video, timeline, sound, ownVoice } = MEDIA_FOLDERS;
const CHAT_NAME_MAX = 40;
const FREE_NAME_TRIES = 99;

/** The folders below the media folder, each with the index of its files. */
const MOVED: readonly (readonly [folder: string, index?: string])[] = [
  ['', '.media.json'],
  [refs],
  [video, '.video.json'],
  [join(video, '.posters')],
  [join(video, 'LUT')],
  [sound, '.sound.json'],
  [join(sound, ownVoice)],
];

type Renames = Map<string, string>;

const entriesOf = (folder: string) => orElse(() => readdirSync(folder, { withFileTypes: true }), []);
/**
 * Looks at the entry itself, so a link whose target is gone still counts as a taken name.
 */
const exists = (path: string): boolean => lstatSync(path, { throwIfNoEntry: false }) !== undefined;

/**
 * Goes chat by chat: the files move first, then their index entries follow under the names they
 * arrived with, and last the chat's montages are corrected. A file that could not be moved is in
 * no map, so neither its entry nor its mentions change.
 */
export function moveIntoLibrary(studios: string): void {
  const project = join(studios, '..');
  const realProject = resolveSafe(project);
  // The project itself may be reached through a link, since its resolved path is the base of the
  // comparison. A link anywhere below it makes the two paths differ, and that folder is left
  // alone.
  const hasNoLink = (folder: string) => resolveSafe(folder) === join(realProject, relative(project, folder));

  for (const chat of entriesOf(studios)) {
    const old = join(studios, chat.name, media);
    if (!chat.isDirectory() || chat.name === shared || chat.name.startsWith('.') || !exists(old)) continue;
    const renames: Renames = new Map();
    for (const [folder, index] of MOVED) {
      const [from, to] = [join(old, folder), join(studios, shared, media, folder)];
      if (!hasNoLink(from) || !hasNoLink(to)) continue;
      const pairs = moveFolder(from, to, chat.name);
      if (index && pairs.size > 0) mergeIndex(join(from, index), join(to, index), pairs);
      // Only changed names are gathered, over all folders of the chat. Montages stay where they
      // are, so a file that kept its name needs no correction.
      for (const [name, newName] of pairs) if (name !== newName) renames.set(name, newName);
    }
    const montages = join(old, video, timeline);
    if (renames.size > 0 && hasNoLink(montages)) renameInMontages(montages, renames);
  }
}

/** Answers the name under which each moved file arrived. One that can't be moved stays. */
function moveFolder(from: string, to: string, chat: string): Renames {
  const pairs: Renames = new Map();
  for (const entry of entriesOf(from)) {
    const { name } = entry;
    // Index files begin with a dot and stay behind, to be merged afterwards. Subfolders are no
    // files, so they wait for their own line in the list above.
    if (!entry.isFile() || name.startsWith('.') || name === jobs || name === timeline) continue;
    attempt(`[media] ${name} stays with its chat`, () => {
      mkdirSync(to, { recursive: true });
      const newName = freeName(to, name, chat);
      if (!newName) return;
      renameSync(join(from, name), join(to, newName));
      // Noted only after the rename went through: a failure skips this line, and the loop goes on
      // with the next file.
      pairs.set(name, newName);
    });
  }
  return pairs;
}

/**
 * For `a.png` from the chat `Trip` it tries `a.png`, `a (Trip).png`, `a (Trip) 2.png` and so on up
 * to 99. When all are taken it answers nothing, and the file stays with its chat.
 */
function freeName(folder: string, name: string, chat: string): string | undefined {
  if (!exists(join(folder, name))) return name;
  const ext = extname(name);
  const base = `${basename(name, ext)} (${chat.slice(0, CHAT_NAME_MAX)})`;
  return Array.from({ length: FREE_NAME_TRIES }, (_, n) => `${base}${n > 0 ? ` ${n + 1}` : ''}${ext}`).find(
    (candidate) => !exists(join(folder, candidate)),
  );
}

function mergeIndex(from: string, to: string, pairs: Renames): void {
  const source = readIndex(from);
  changeIndex(to, (target) => {
    // What the library already has wins, its `items` as a whole included. That is why the entries
    // of the moved files are added one by one below.
    Object.assign(target, { ...source, ...target });
    for (const [name, newName] of pairs) target.items[newName] ??= source.items[name];
  });
}

function renameInMontages(folder: string, renames: Renames): void {
  function renamed(value: unknown): unknown {
    // Only a string that is a file name as a whole is replaced. Longer texts that contain the
    // name, and the keys of objects, stay as they are.
    if (typeof value === 'string') return renames.get(value) ?? value;
    if (Array.isArray(value)) return value.map(renamed);
    if (!isRecord(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, renamed(field)]));
  }
  for (const entry of entriesOf(folder)) {
    if (!entry.isFile() || !entry.name.endsWith('.json')) continue;
    const file = join(folder, entry.name);
    const montage = readJson(file, null);
    const fixed = JSON.stringify(renamed(montage));
    // A montage without a renamed file gives the same text twice and is not written again.
    if (fixed !== JSON.stringify(montage)) attempt('[media] montage', () => writeFileAtomic(file, fixed));
  }
}
