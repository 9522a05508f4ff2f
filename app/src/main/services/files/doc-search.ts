import { dirname, extname, join, relative } from 'node:path';
import { asSearched, type Sought, soughtIn } from '../../../shared/as-searched.ts';
import type { DocSearchAnswer, DocSearchHit } from '../../../shared/channels/files.ts';
import { kindOf } from '../../../shared/studio-docs.ts';
import { breathe } from '../../core/breathe.ts';
import type { DiskReader } from '../../core/disk-reader.ts';
import { type IgnoreRule, ignoreRules, isIgnored } from '../../core/ignore-rules.ts';
import { resolveSafe, silences } from '../../core/safe/index.ts';
import { enabledRoots, settleProjects, silentRoots } from './places.ts';
import { shortPictures } from './short-pictures.ts';
import { isStudioPage, PAGE_MAX_BYTES, readableText } from './text-file.ts';
import { type SeenFolder, type WalkBudget, walkProjects } from './walk-projects.ts';

/** Forty projects of a usual size. */
const MAX_ENTRIES = 200_000;
const MAX_HITS = 40;
/** Longer texts are read behind all others, and in pieces of this size. */
const PIECE = 512 * 1024;
/** Without the pictures that pages hold. */
const MAX_READ_BYTES = 24 * 1024 * 1024;
/** Once there are hits, the person sees after this time what was found so far. */
const MAX_MS_WITH_HITS = 2_500;
/** Without a hit the search goes on for longer: a busy machine or a disk that is read for the first time needs it. */
const MAX_MS = 30_000;
/** Long rows of figures would use up the search before the person's own words are read. */
const DATA = /\.(?:[ct]sv|jsonl?|log)$/i;
const QUERY_MIN = 2;
const QUERY_MAX = 200;

interface DocSearchDeps {
  readonly isSkippedName: (name: string) => boolean;
  readonly isOpenable: (path: string) => boolean;
  readonly textExt: readonly string[];
}

/** Only the newest search goes on: the person has typed further. */
let lastSearch = 0;

/** Finds files by name, and only then by text. `more` says that it stopped at its budgets, or left out a very long text or a disk that doesn't answer. */
export async function search(
  query: unknown,
  deps: DocSearchDeps,
  isPatient = false,
): Promise<DocSearchAnswer> {
  const wanted = asSearched(typeof query === 'string' ? query.trim().slice(0, QUERY_MAX) : '');
  if (wanted.length < QUERY_MIN) return { ok: true, hits: [], more: false };

  lastSearch += 1;
  const thisSearch = lastSearch;
  await settleProjects();
  const start = Date.now();
  /** By its real path: a link to a file is no second one. */
  const hits = new Map<string, DocSearchHit>();
  const isEarly = () => !isPatient && hits.size > 0 && Date.now() - start > MAX_MS_WITH_HITS;
  const isOver = () => thisSearch !== lastSearch || isEarly() || Date.now() - start > MAX_MS;
  const budget: WalkBudget = { entries: MAX_ENTRIES, isOver };
  /** Those with each of the words, for when none says them as they were typed. */
  const loose = new Map<string, DocSearchHit>();
  const answer = (more: boolean): DocSearchAnswer => {
    const found = hits.size > 0 ? hits : loose;
    return {
      ...{ ok: true, hits: [...found.values()].slice(0, MAX_HITS), more },
      isEarly: more && hits.size < MAX_HITS && isEarly(),
    };
  };
  const keep = (hit: DocSearchHit, { isWhole, snippet }: Sought) => {
    const list = isWhole ? hits : loose;
    const real = resolveSafe(hit.path);
    if (!list.has(real)) list.set(real, { ...hit, snippet });
    return hits.size >= MAX_HITS;
  };

  /** `turn`: how many texts of its project come before it. */
  const texts: { hit: DocSearchHit; disk: DiskReader; rank: number; turn: number; isLast?: true }[] = [];
  const madeNames: (readonly [DocSearchHit, Sought])[] = [];
  const madeIn = ignoredByGit();
  const counts = new Map<string, number>();
  // One of them may be back before the search ends, which has not seen it.
  const leftOut = silentRoots();
  const silencesBefore = silences();
  const isPassedOver = (name: string) => name.startsWith('.') || deps.isSkippedName(name);
  for await (const seen of walkProjects(enabledRoots(), isPassedOver, budget)) {
    const { root, folder, files, disk } = seen;
    const isMadeName = await madeIn(seen);
    for (const name of files) {
      const path = join(folder, name);
      const hit = { path, name, rel: relative(dirname(root), path), snippet: '' };
      const found = soughtIn(name, wanted);
      const isMade = isMadeName(name);
      if (found && deps.isOpenable(path)) {
        const byName = { ...found, snippet: '' };
        if (isMade) madeNames.push([hit, byName]);
        else if (keep(hit, byName)) return answer(true);
      }
      if (found?.isWhole || !deps.textExt.includes(extname(name).toLowerCase())) continue;
      const turn = counts.get(root) ?? 0;
      counts.set(root, turn + 1);
      texts.push({ hit, disk, rank: isMade ? 2 : Number(DATA.test(name)), turn });
    }
  }

  for (const [hit, found] of madeNames) if (keep(hit, found)) return answer(true);

  let bytesLeft = MAX_READ_BYTES;
  // The projects take turns: a large one would use up the search before a small one is read.
  texts.sort((one, other) => one.rank - other.rank || one.turn - other.turn);
  const tooLarge: string[] = [];
  for (const each of texts) {
    if (bytesLeft <= 0 || isOver()) return answer(true);
    const { hit, disk, isLast } = each;
    const { size = 0 } = (await disk.stat(hit.path).catch(() => undefined)) ?? {};
    if (!isLast && size > (isStudioPage(hit.path) ? PAGE_MAX_BYTES : PIECE)) {
      texts.push({ ...each, isLast: true });
      continue;
    }
    if (!deps.isOpenable(hit.path)) continue;
    if (isLast && size > bytesLeft) {
      tooLarge.push(hit.name);
      continue;
    }
    const text = await textOf(hit.path, disk);
    bytesLeft -= Buffer.byteLength(text);
    const found = await soughtInPieces(text, wanted, kindOf(hit.name) === 'page');
    if (found && keep(hit, found)) return answer(true);
  }
  const isCut = budget.isSpent === true || leftOut.length > 0 || silences() > silencesBefore;
  return { ...answer(isCut || tooLarge.length > 0), ...(!isCut && tooLarge.length > 0 && { tooLarge }) };
}

/** Built copies would stand above the sources. To be asked for each folder of the walk, the upper ones first. */
function ignoredByGit() {
  const rulesOf = new Map<string, readonly IgnoreRule[]>();
  const ignored = new Set<string>();
  return async ({ root, folder, disk }: SeenFolder): Promise<(name: string) => boolean> => {
    if (folder === root)
      rulesOf.set(root, ignoreRules((await disk.text(join(root, '.gitignore')).catch(() => '')) ?? ''));
    const rules = rulesOf.get(root) ?? [];
    const place = relative(root, folder);
    if (place && (ignored.has(dirname(folder)) || isIgnored(rules, place, true))) ignored.add(folder);
    return (name) => ignored.has(folder) || isIgnored(rules, join(place, name), false);
  };
}

async function textOf(path: string, disk: DiskReader): Promise<string> {
  try {
    return shortPictures(readableText(Buffer.from((await disk.bytes(path)) ?? []))).shown;
  } catch {
    return '';
  }
}

/** A table of many thousand rows would hold up everybody else. */
async function soughtInPieces(text: string, wanted: string, isPage: boolean): Promise<Sought | undefined> {
  let loose: Sought | undefined;
  for (let at = 0; at < text.length; at += PIECE) {
    await breathe();
    const piece = text.slice(at, at + PIECE + QUERY_MAX);
    const found = (isPage ? soughtIn(shownOn(piece), wanted) : undefined) ?? soughtIn(piece, wanted);
    if (found?.isWhole) return found;
    loose ??= found;
  }
  return loose;
}

/** The words of a page without its source. */
const shownOn = (page: string): string =>
  page
    .replace(/<!--[\s\S]*?(?:-->|$)|<(style|script)\b[\s\S]*?(?:<\/\1>|$)/gi, ' ')
    .replace(/<\/?(?:[abi]|em|strong|span|mark|small)\b[^<>]*>/gi, '')
    .replace(/<[^>]*(?:>|$)|&nbsp;/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
