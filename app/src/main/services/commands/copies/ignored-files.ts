// What a command did in places that git ignores. What the person and their scripts keep there comes into the project like
// anything else, deletions too: an import that left its export behind would add it again the next time. Libraries, caches
// and what a build writes stay away, and nobody misses them.
import { createReadStream } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { outputOf } from '../../../../control-core/commands/program-output.ts';
import { readStepRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { breathe } from '../../../core/breathe.ts';
import { isFolder } from '../../../core/look-up.ts';
import { disk, isThere, isWithin } from '../../../core/safe/index.ts';
import {
  DELETED,
  haveSameBytes,
  ignoredOf,
  isUnfit,
  type writtenFiles,
} from '../../evidence/runs/native-run-check.ts';
import {
  hasSkippedSegment,
  isData,
  isDatabase,
  isMadeKind,
  isOfficeKind,
  JUDGED_MAX_BYTES,
  MADE_MAX_BYTES,
} from '../../files/index.ts';
import { filesIn, missingIn } from './gone-files.ts';
import type { Layer } from './open-project.ts';

/** More of them are a cache, and would hold up whatever else the command has changed. */
const WRITTEN_MAX = 40;
/** Of letters and bills there are many. */
const PAPERS_MAX = 2000;
/** Of each the old bytes are kept. */
const DELETED_MAX = 500;
const MOVED_MAX = 2000;
const [LINE_END, OPEN_BRACE] = [10, 123];
const TEXTS = /\.(?:[ct]sv|html?|md|svg|txt)$/i;
/** A page without its new script would no longer work, nor a Go project whose `vendor` has only the list of its libraries. */
const OF_A_BUILD =
  /\.(?:[cm]?js|css|map|pyc|class|jar|o|a|so|dylib|dll|exe|rlib|rmeta|wasm|go|rs|php|rb)$|pyvenv\.cfg$/i;
/** Nobody misses them, and the next run makes them anew. */
const PASSING =
  /(?:^|\/)te?mp\/|\.(?:log\.\w+|aux|bbl|blg|fls|out|toc|fdb_latexmk|synctex\.gz|tsbuildinfo)$/i;
/** A script may keep there what it has done. What else is new in it and can't come, nobody misses. */
const IN_CACHE = /(?:^|\/)cache\//i;

const isPaper = (file: string) =>
  isOfficeKind(file) || (/\.(?:[ct]sv|md|txt)$/i.test(file) && !IN_CACHE.test(file));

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
  /** A link such as `out/latest` stays: no command brings a new one. */
  const goneFrom = async (names: readonly string[]) =>
    (await Promise.all(names.map((each) => filesIn(layer, each))))
      .flat()
      .filter((file) => !disk().lstat(join(project, file))?.isSymbolicLink());
  if (!name.endsWith('/')) {
    const isGone = (await lstat(join(changes, name))).isCharacterDevice();
    return isGone ? { made: [], gone: await goneFrom([name]) } : { made: [name], gone: [] };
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
  return { made: namesOf((entry) => entry.isFile()), gone: await goneFrom(missing) };
}

const sizeOf = (path: string) => disk().stat(path)?.size ?? 0;
const headOf = (path: string, size: number) => (size > 0 ? disk().head(path, size) : Buffer.alloc(0));
const isCode = (file: string) => OF_A_BUILD.test(file);

/** The old names of the files that were moved, by their new ones. */
async function movesAmong({ project, changes }: Layer['view'], { made, gone }: Place) {
  const moves = new Map<string, string>();
  if (gone.length === 0 || gone.length > MOVED_MAX) return moves;
  const bySize = new Map<number, string[]>();
  for (const name of made) {
    await breathe();
    if (isThere(join(project, name))) continue;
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

/** What the person has sent along, to be kept there. */
async function sentAmong({ view, attached }: Layer, files: readonly string[]): Promise<Set<string>> {
  const sent = new Set<string>();
  for (const file of attached.length > 0 ? files : []) {
    const path = join(view.changes, file);
    const size = sizeOf(path);
    for (const each of size > 0 ? attached.filter((one) => sizeOf(one) === size) : [])
      if (await haveSameBytes(each, path)) sent.add(file);
  }
  return sent;
}

/** A log that begins anew with each run is nothing to go by. In one that grows, a script may look up what it has done. */
function isLedger({ view: { project, changes } }: Layer, file: string): boolean {
  const [before, now] = [join(project, file), join(changes, file)];
  const size = sizeOf(before);
  return size < sizeOf(now) && size < MADE_MAX_BYTES && headOf(now, size).equals(headOf(before, size));
}

type Chosen = Pick<IgnoredFiles, 'kept' | 'left'>;

/** Which of these files a command can bring. */
async function chosenOf(
  { view: { project, changes } }: Layer,
  written: readonly string[],
  sent: ReadonlySet<string>,
  most = WRITTEN_MAX,
): Promise<Chosen> {
  const [kept, left]: [string[], string[]] = [[], []];
  const papers = written.filter(isPaper).length;
  const hasPapers = papers <= Math.max(most, PAPERS_MAX);
  const hasOthers = written.length - papers <= most;
  const files = written.filter((file) => (isPaper(file) ? hasPapers : hasOthers));
  let bytes = 0;
  for (const file of files) {
    const path = join(changes, file);
    bytes += Math.max(sizeOf(path), sizeOf(join(project, file)));
    const isTooLong = sizeOf(path) > JUDGED_MAX_BYTES && !isMadeKind(file) && !isData(file);
    const isKept = sent.has(file) || (!isTooLong && !(await isUnfit(path)));
    (isKept ? kept : left).push(file);
  }
  return bytes > MADE_MAX_BYTES ? { kept: [], left: files } : { kept, left };
}

const stemOf = (file: string) => file.replace(/\.[^./]+$/, '');

/** A shelf of Python lies in three files of one name: it comes whole or not at all. */
function wholeSets({ kept, left }: Chosen): Chosen {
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
  const known = (await Promise.all(written.deleted.map((name) => filesIn(layer, name)))).flat();
  const moves = await movesAmong(layer.view, {
    made: [...written.files, ...all.made],
    gone: [...known, ...all.gone],
  });
  // Of a build nothing comes: it may give its script a new name, and a page that stays as it was would lack it.
  const built = new Set(
    places
      .filter(({ made }) => made.some(isCode) && made.some((file) => !moves.has(file)))
      .flatMap(({ made, gone }) => [...made, ...gone]),
  );
  for (const move of moves) if (move.some((file) => built.has(file))) moves.delete(move[0]);
  const moved = new Set(moves.values());

  const sent = await sentAmong(layer, all.made);
  const isOld = (file: string) => isThere(join(layer.view.project, file));
  const isPlanned = plannedBy(layer);
  const arrives = (file: string) => layer.keepsResults || isPlanned(file);
  const isPassing = (file: string) => IN_CACHE.test(file) && !arrives(file) && !isOld(file);
  const made = all.made.filter(
    (file) => sent.has(file) || !(built.has(file) || moves.has(file) || isPassing(file)),
  );
  const isResult = (file: string) => sent.has(file) || isMadeKind(file) || TEXTS.test(file);
  const isNote = (file: string) => (/\.log$/i.test(file) ? isLedger(layer, file) : !PASSING.test(file));
  const notes = made.filter((file) => !isResult(file) && isNote(file));
  const gone = places
    .filter((place) => !place.gone.some((file) => isCode(file) && !moved.has(file)))
    .flatMap((place) => place.gone.filter((file) => !(built.has(file) || PASSING.test(file))));

  // Tests and builds write their reports beside.
  const isScript = readStepRunSignals(layer.line).runClass === 'NONE';
  const deleted = deletedOf(
    layer,
    gone.filter((file) => !moved.has(file)),
  );
  // Of what git knows a command deletes nothing, but the plan may name a table that git ignores.
  const lost = [...(await ignoredOf(layer.view.project, known)), ...deleted.kept.filter(arrives)];
  const arriving = [...written.files, ...[...made.filter(isResult), ...notes].filter(arrives)];
  // No deletion and no shortened table comes while something that the same run wrote stays away.
  const isLoss = lost.some((file) => !IN_CACHE.test(file)) || (await hasShorter(layer.view, arriving));
  // A script notes whom it has written to: that, too, stands only together with all that it has made, however many files
  // these are.
  const isRecord = (file: string) => (isData(file) || isDatabase(file)) && isOld(file);
  const isOneWork = isLoss || written.files.some(isRecord);

  let found: Omit<IgnoredFiles, 'settled'>;
  // What the plan doesn't name is then held by the publisher, whose word says what to name.
  if (layer.keepsResults || (isScript && isOneWork)) {
    const most = isOneWork ? Number.POSITIVE_INFINITY : WRITTEN_MAX;
    const results = await chosenOf(layer, made.filter(isResult), sent, most);
    const state = wholeSets(await chosenOf(layer, notes, sent, most));
    const unfit = [...results.left, ...state.left].filter((file) => !IN_CACHE.test(file) || isOld(file));
    // Nor does a table grow while the script's note of that stays old: then all of the run is refused.
    const whole = isLoss ? unfit : state.left.filter(isOld);
    found = {
      kept: [...results.kept, ...state.kept, ...moves.keys(), ...whole],
      gone: [...deleted.kept, ...all.gone.filter((file) => moved.has(file))],
      left: [...unfit.filter((file) => !whole.includes(file)), ...deleted.left],
    };
  } else {
    const planned = [...moves].filter((move) => move.every(isPlanned));
    const results = await chosenOf(
      layer,
      made.filter((file) => isResult(file) && isPlanned(file)),
      sent,
      Number.POSITIVE_INFINITY,
    );
    const taken = new Set(planned.map(([, old]) => old));
    const stayed = gone.filter((file) => !taken.has(file));
    // The plan has to name these first: without the script's note of it the same work would be done again.
    const old = notes.filter(isOld);
    found = {
      kept: [...results.kept, ...planned.map(([name]) => name), ...(isScript ? old : [])],
      gone: all.gone.filter((file) => taken.has(file)),
      left: [...results.left, ...(isScript ? [] : old), ...stayed.map(asDeleted)],
    };
  }
  const told = new Set([...found.kept, ...found.left]);
  return {
    ...found,
    left: found.left.toSorted(),
    settled: names.filter((_, at) => places[at]?.made.every((file) => told.has(file))),
  };
}

/** Whether one of these tables has lost rows, a JSON text records, or a database its room for them. */
async function hasShorter({ project, changes }: Layer['view'], files: readonly string[]): Promise<boolean> {
  for (const file of files.filter((each) => isData(each) || isDatabase(each))) {
    const [before, now] = [join(project, file), join(changes, file)];
    if (sizeOf(now) >= sizeOf(before)) continue;
    if (isDatabase(file) || (await recordsIn(now)) < (await recordsIn(before))) return true;
  }
  return false;
}

async function recordsIn(path: string): Promise<number> {
  let records = 0;
  for await (const bytes of createReadStream(path))
    for (const byte of bytes as Buffer) if (byte === LINE_END || byte === OPEN_BRACE) records += 1;
  return records;
}

/** Of an ignored folder that the plan names without naming a file in it, as "inbox", it covers what lies there. */
function plannedBy({ named, view: { project, changes } }: Layer): (file: string) => boolean {
  const files = named.filter((path) => !isFolder(path) && !isFolder(join(changes, relative(project, path))));
  const whole = named.filter((path) => !files.some((file) => file !== path && isWithin(file, path)));
  return (file) => whole.some((folder) => isWithin(join(project, file), folder));
}

const asDeleted = (file: string) => file + DELETED;

/** So a line has other programs take files away beside their work, as `zip -m`. */
const TAKES_AWAY = /\s--(?:delete|remove)|\s-sdel\b|\bzip\s+-\w*m|\b(?:fd|fdfind|parallel)\s.*\brm\b/;

/**
 * What a script of the project deletes goes from it. What the agent deletes in its own words is the person's to delete:
 * `rm -r out` names only the folder.
 */
function deletedOf({ view: { project }, line }: Layer, files: readonly string[]): Chosen {
  const isOutput = TAKES_AWAY.test(line) ? () => false : outputOf(line);
  const partsOf = (file: string) => (/\b(?:rm|rmdir|rimraf)\s/.test(line) ? file.split('/') : [file]);
  const kept = files.filter((file) => partsOf(file).every(isOutput));
  const isFew = kept.length <= DELETED_MAX;
  const bytes = isFew ? kept.reduce((sum, file) => sum + sizeOf(join(project, file)), 0) : 0;
  if (!isFew || bytes > MADE_MAX_BYTES) return { kept: [], left: files.map(asDeleted) };
  return { kept, left: files.filter((file) => !kept.includes(file)).map(asDeleted) };
}
