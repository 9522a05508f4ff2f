// What a command did in places that git ignores. What the person and their scripts keep there comes into the project like
// anything else, deletions too: an import that left its export behind would add it again the next time. Libraries, caches
// and what a build writes stay away, and nobody misses them.
import { lstat, readdir } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { isFolder } from '../../../core/look-up.ts';
import { disk, isThere } from '../../../core/safe/index.ts';
import { DELETED, haveSameBytes, isUnfit, type writtenFiles } from '../../evidence/runs/native-run-check.ts';
import {
  hasSkippedSegment,
  isData,
  isMadeKind,
  JUDGED_MAX_BYTES,
  MADE_MAX_BYTES,
} from '../../files/index.ts';
import { filesIn, missingIn } from './gone-files.ts';
import type { Layer } from './open-project.ts';

/** So many are a cache, and would hold up whatever else the command has changed. */
const CACHE_FILES = 40;
/** Of each the old bytes are kept. */
const DELETED_FILES = 500;
const TEXTS = /\.(?:[ct]sv|html?|md|svg|txt)$/i;
/** A page without its new script would no longer work, nor a Go project whose `vendor` has only the list of its libraries. */
const OF_A_BUILD =
  /\.(?:[cm]?js|css|map|pyc|class|jar|o|a|so|dylib|dll|exe|rlib|rmeta|wasm|go|rs|php|rb)$|pyvenv\.cfg$/i;
/** Nobody misses them, and the next run makes them anew. */
const PASSING =
  /(?:^|\/)(?:cache|te?mp)\/|\.(?:log\.\w+|aux|bbl|blg|fls|out|toc|fdb_latexmk|synctex\.gz|tsbuildinfo)$/i;

const isServiceName = (name: string) =>
  hasSkippedSegment(name) || name.split('/').some((part) => part.startsWith('.'));

/** All names are relative to the project. */
interface IgnoredFiles {
  /** They come into the project. */
  readonly kept: readonly string[];
  /** They go from it. */
  readonly gone: readonly string[];
  /** No command brings these: the project has what it had there before. */
  readonly left: readonly string[];
  /** The places of which nothing else is to be told. */
  readonly settled: readonly string[];
}

interface Place {
  /** Files that the command wrote there. */
  readonly made: readonly string[];
  readonly gone: readonly string[];
}

async function lookInto(layer: Layer, name: string): Promise<Place> {
  const { project, changes } = layer.view;
  if (!name.endsWith('/')) {
    const isGone = (await lstat(join(changes, name))).isCharacterDevice();
    return isGone ? { made: [], gone: await filesIn(layer, name) } : { made: [name], gone: [] };
  }
  const entries = await readdir(join(changes, name), { recursive: true, withFileTypes: true });
  const namesOf = (isIt: (entry: (typeof entries)[number]) => boolean) =>
    entries
      .filter(isIt)
      .map((entry) => relative(changes, join(entry.parentPath, entry.name)))
      .filter((inner) => !hasSkippedSegment(inner));
  const folders = [name, ...namesOf((entry) => entry.isDirectory())];
  const missing = await missingIn(
    layer,
    folders.filter((folder) => isFolder(join(project, folder))),
  );
  const gone = await Promise.all(missing.map((each) => filesIn(layer, each)));
  return { made: namesOf((entry) => entry.isFile()), gone: gone.flat() };
}

const sizeOf = (path: string) => disk().stat(path)?.size ?? 0;
const headOf = (path: string, size: number) => (size > 0 ? disk().head(path, size) : Buffer.alloc(0));

/** The old names of the files that were moved, by their new ones. */
async function movesAmong({ project, changes }: Layer['view'], { made, gone }: Place) {
  const moves = new Map<string, string>();
  const bySize = new Map<number, string[]>();
  for (const name of made.filter((each) => !isThere(join(project, each)))) {
    const size = sizeOf(join(changes, name));
    bySize.set(size, [...(bySize.get(size) ?? []), name]);
  }
  for (const old of gone) {
    const size = sizeOf(join(project, old));
    for (const name of size > 0 ? (bySize.get(size) ?? []) : [])
      if (!moves.has(name) && (await haveSameBytes(join(changes, name), join(project, old)))) {
        moves.set(name, old);
        break;
      }
  }
  return moves;
}

/** A log that begins anew with each run is nothing to go by. In one that grows, a script may look up what it has done. */
function isLedger({ view: { project, changes } }: Layer, file: string): boolean {
  const [before, now] = [join(project, file), join(changes, file)];
  const size = sizeOf(before);
  return size < sizeOf(now) && size < MADE_MAX_BYTES && headOf(now, size).equals(headOf(before, size));
}

/** Which of these files come into the project. */
async function chosenOf(
  { view: { project, changes } }: Layer,
  files: readonly string[],
  isSent: (file: string) => boolean,
) {
  const [kept, left]: [string[], string[]] = [[], []];
  if (files.length > CACHE_FILES) return { kept, left };
  let bytes = 0;
  for (const file of files) {
    const path = join(changes, file);
    bytes += Math.max(sizeOf(path), sizeOf(join(project, file)));
    const isTooLong = sizeOf(path) > JUDGED_MAX_BYTES && !isMadeKind(file) && !isData(file);
    const isKept = isSent(file) || (!isTooLong && !(await isUnfit(path)));
    (isKept ? kept : left).push(file);
  }
  return bytes > MADE_MAX_BYTES ? { kept: [], left: files } : { kept, left };
}

const stemOf = (file: string) => file.replace(/\.[^./]+$/, '');

/** A shelf of Python lies in three files of one name: it comes whole or not at all. */
function wholeSets({ kept, left }: Pick<IgnoredFiles, 'kept' | 'left'>) {
  const torn = new Set(left.map(stemOf));
  const isTorn = (file: string) => torn.has(stemOf(file));
  return { kept: kept.filter((file) => !isTorn(file)), left: [...left, ...kept.filter(isTorn)] };
}

export async function ignoredFiles(
  layer: Layer,
  written: Awaited<ReturnType<typeof writtenFiles>>,
): Promise<IgnoredFiles> {
  const isLookedAt = layer.keepsResults || layer.isPlanned;
  const names = isLookedAt ? written.ignored.filter((name) => !isServiceName(name)) : [];
  if (names.length === 0) return { kept: [], gone: [], left: [], settled: [] };
  const places = await Promise.all(names.map((name) => lookInto(layer, name)));
  const all = { made: places.flatMap(({ made }) => made), gone: places.flatMap(({ gone }) => gone) };
  const known = await Promise.all(written.deleted.map((name) => filesIn(layer, name)));
  const moves = await movesAmong(layer.view, {
    made: [...written.files, ...all.made],
    gone: [...known.flat(), ...all.gone],
  });
  const isCode = (file: string) => OF_A_BUILD.test(file);
  // Of a build nothing comes: it may give its script a new name, and a page that stays as it was would lack it.
  const built = new Set(
    places
      .filter(({ made }) => made.some(isCode) && made.some((file) => !moves.has(file)))
      .flatMap(({ made, gone }) => [...made, ...gone]),
  );
  for (const move of moves) if (move.some((file) => built.has(file))) moves.delete(move[0]);

  const sent = await sentFiles(layer, all.made);
  const isSent = (file: string) => sent.has(file);
  const made = all.made.filter((file) => isSent(file) || !(built.has(file) || moves.has(file)));
  const isResult = (file: string) => isSent(file) || isMadeKind(file) || TEXTS.test(file);
  const results = await chosenOf(layer, made.filter(isResult), isSent);
  const isNote = (file: string) => (/\.log$/i.test(file) ? isLedger(layer, file) : !PASSING.test(file));
  const notes = made.filter((file) => !isResult(file) && isNote(file));
  const state = wholeSets(await chosenOf(layer, notes, isSent));

  const moved = new Set(moves.values());
  const gone = places
    .filter((place) => !place.gone.some((file) => isCode(file) && !moved.has(file)))
    .flatMap((place) => place.gone.filter((file) => !(built.has(file) || PASSING.test(file))));
  const deleted = gone.filter((file) => !moved.has(file));
  const bytes = deleted.reduce((sum, file) => sum + sizeOf(join(layer.view.project, file)), 0);
  const isTooMuch = deleted.length > DELETED_FILES || bytes > MADE_MAX_BYTES;
  const undeleted = (files: readonly string[]) => files.map((file) => file + DELETED);
  const isOld = (file: string) => isThere(join(layer.view.project, file));
  const unfit = [...results.left, ...state.left];
  // An export doesn't go while the archive that took it can't come: then all of the run is refused.
  const archives = deleted.length > 0 && !isTooMuch ? unfit.filter((file) => !isOld(file)) : [];
  const found: Omit<IgnoredFiles, 'settled'> = layer.keepsResults
    ? {
        kept: [...results.kept, ...state.kept, ...moves.keys(), ...archives],
        gone: [...(isTooMuch ? [] : deleted), ...all.gone.filter((file) => moved.has(file))],
        left: [
          ...unfit.filter((file) => !archives.includes(file)),
          ...undeleted(isTooMuch ? deleted : []),
        ].sort(),
      }
    : { kept: [], gone: [], left: [...notes.filter(isOld), ...undeleted(gone)].sort() };
  const told = new Set([...found.kept, ...found.left]);
  return { ...found, settled: names.filter((_, at) => places[at]?.made.every((file) => told.has(file))) };
}

/** What the person has sent along, to be kept there. */
async function sentFiles({ view, attached }: Layer, files: readonly string[]): Promise<Set<string>> {
  const sent = new Set<string>();
  for (const file of files) {
    const path = join(view.changes, file);
    const size = sizeOf(path);
    for (const each of size > 0 ? attached.filter((one) => sizeOf(one) === size) : [])
      if (await haveSameBytes(each, path)) sent.add(file);
  }
  return sent;
}
