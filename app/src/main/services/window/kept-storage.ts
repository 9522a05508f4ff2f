// A second copy of what the page has stored. On a full disk the browser deletes its own, with the list of projects,
// or writes nothing more into it.
import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { appBridge } from '../../../shared/channels/app.ts';
import { isNoSpace, messageOf } from '../../../shared/errors.ts';
import { oneAtATime } from '../../../shared/one-at-a-time.ts';
import { warn } from '../../core/log.ts';
import { type Registry, serve } from '../../core/serve.ts';

const AGAIN_MS = 10_000;
/** What holds the person's own words, and the films that their folders don't take. */
const WORDS = ['composer:unsent', 'files:unsaved', 'studio:waiting', 'studio:replaced', 'vnt.videoPrefs'];
/** How often the page has written. */
const COUNT = 'sundrel.storageWhole';
/** Each answer has its own: its plan, and its words until it ends. */
const OF_ANSWERS = ['vnt.planDoc.', 'sundrel.providerWords.'];
const UNFINISHED = '.tmp';
/** Takes all new entries and their count at once: a crash before the count's own file would make them pass for old. */
const NEXT = 'next';

/** Each entry has a file of its own. `save` is the step of the quit that writes what still waits. */
export function registerKeptStorage<Event>(
  registry: Registry<Event>,
  folder: string,
  pageStorage: string,
  /** Hears that the person's words find no room, and that they have found it. */
  tellUnsaved: (isUnsaved: boolean) => void = () => {},
) {
  /** By key; nothing for an entry that the page has removed. */
  const waiting = new Map<string, string | null>();
  let again: NodeJS.Timeout | undefined;
  let hasTakenOver = false;
  let hasTold = false;

  const fileOf = (key: string) => join(folder, createHash('sha256').update(key).digest('hex'));

  async function replace(file: string, content: unknown): Promise<void> {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    try {
      await writeFile(file + UNFINISHED, JSON.stringify(content), { mode: 0o600 });
      await rename(file + UNFINISHED, file);
    } catch (error) {
      // On a full disk the half file would hold the last room.
      await rm(file + UNFINISHED, { force: true });
      throw error;
    }
  }

  async function write(key: string, value: string | null): Promise<void> {
    const file = fileOf(key);
    // What was removed must not come back from an older storage; answers are too many to remember.
    if (value === null && OF_ANSWERS.some((start) => key.startsWith(start))) return rm(file, { force: true });
    await replace(file, [key, value]);
  }

  /** After a crash some entries may stand in `next` alone, which the first save replaces. */
  async function takeOver(): Promise<void> {
    if (hasTakenOver) return;
    const left = entriesIn(await readFile(join(folder, NEXT), 'utf8').catch(() => ''));
    for (const [key, value] of left) if (!waiting.has(key)) waiting.set(key, value);
    hasTakenOver = true;
  }

  const writeAll = oneAtATime(async () => {
    await takeOver();
    const next = [...waiting];
    if (next.length === 0) return;
    await replace(join(folder, NEXT), next);
    for (const [key, value] of next) {
      await write(key, value);
      if (waiting.get(key) === value) waiting.delete(key);
    }
    // An older workspace would take it for an entry, and this one for newer than what that one writes.
    await rm(join(folder, NEXT), { force: true });
  });

  /** Whether words of the person are in no file yet, since the disk takes none. */
  const hasLooseWords = () => again !== undefined && WORDS.some((key) => waiting.get(key));

  async function save(): Promise<void> {
    let isFull = false;
    try {
      await writeAll();
      again = undefined;
    } catch (error) {
      isFull = isNoSpace(error);
      if (!again) warn('[kept-storage]', messageOf(error));
      clearTimeout(again);
      again = setTimeout(save, AGAIN_MS).unref();
    }
    if (hasTold === (isFull && hasLooseWords())) return;
    hasTold = !hasTold;
    tellUnsaved(hasTold);
  }

  /** What stands in these files, and what is still to be written into them. */
  async function read(files: readonly string[]): Promise<Readonly<Record<string, string | null>>> {
    const texts = await Promise.all(files.map((file) => readFile(file, 'utf8').catch(() => '')));
    return Object.fromEntries([...texts.flatMap(entriesIn), ...waiting]);
  }

  async function readAll(): Promise<Readonly<Record<string, string | null>>> {
    const names = await readdir(folder).catch(() => []);
    const own = names.filter((name) => name !== NEXT && !name.endsWith(UNFINISHED));
    return read(own.map((name) => join(folder, name)));
  }

  /** A full disk spoils the browser's log in the middle: it drops what stood there, and keeps the later count. */
  async function hasDropped(): Promise<boolean> {
    const report = await readFile(join(pageStorage, 'LOG'), 'utf8').catch(() => '');
    return /dropping \d+ bytes/.test(report);
  }

  serve(registry, appBridge, {
    keepStored(_event, key, value, writes) {
      waiting.set(key, value);
      if (writes) waiting.set(COUNT, writes);
      void save();
    },
    async keptStored(_event, writes) {
      // Also takes over what a crash has left.
      await save();
      const count = Number((await read([fileOf(COUNT)]))[COUNT] ?? 0);
      if (writes > count) return null;
      return writes > 0 && writes === count && !(await hasDropped()) ? {} : readAll();
    },
  });
  return { save, hasLooseWords };
}

/** A power loss may leave a file empty. */
function entriesIn(text: string): [string, string | null][] {
  try {
    const content = JSON.parse(text);
    return Array.isArray(content[0]) ? content : [content];
  } catch {
    return [];
  }
}
