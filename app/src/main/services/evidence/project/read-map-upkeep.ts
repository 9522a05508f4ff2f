import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { attempt, orElse } from '../../../core/attempt.ts';
import { agent } from '../../../core/i18n.ts';
import { pathResolved, resolveSafe } from '../../../core/safe/index.ts';
import { isStudioPage, pictureLines, textMaxBytes } from '../../files/index.ts';
import { type ChangeForm, resultingText } from '../changes/agent-change-facts.ts';
import { noteHeldBrief } from '../changes/area-brief.ts';
import { lineAt } from '../changes/text-findings.ts';
import {
  fileSnapshot,
  gapsIn,
  isLongLine,
  lineEndOffset,
  merged,
  type OwnWrite,
  type ReadMap,
} from '../reads/agent-read-map.ts';
import { changedLines, changedPart, leftAlone } from './changed-part.ts';
import { relOfPath } from './project-snapshot.ts';

/** Below what any agent program shows of an output, with room for what stands around it. */
const PART_MAX_BYTES = 25_000;
const NEAR_LENGTH = 4000;
const READINGS_MAX = 20;

type Ranges = readonly (readonly [number, number])[];
type OwnChange = ChangeForm & {
  readonly kind: string;
  /** A command made it: in the agent's own words, or as the output of a program, which it hasn't seen. */
  readonly byCommand?: 'OWN_WORDS' | 'OUTPUT';
};

interface Verdict {
  readonly outcome: string;
  readonly codes?: readonly string[];
}

/** `change` is null where the agent saw no bytes, as with a file that a command made. */
export function noteVerdict(
  readMap: ReadMap | null | undefined,
  target: string,
  change: OwnChange | null | undefined,
  verdict: Verdict,
): void {
  if (!readMap || !target) return;
  // Without the expectation the turn only has to read the part again.
  attempt('[read map]', () => {
    if (verdict.outcome === 'DELIVERED' && change)
      readMap.expectOwnWrite(target, fileAfter(readMap, resolveSafe(target), change));
    else if (verdict.outcome === 'HELD') noteHeldBrief(readMap, target, verdict.codes);
  });
}

/** What the turn will know of what its command changes or makes. To be asked before the write, and noted after it. */
export function knownAfterCommand(
  readMap: ReadMap,
  target: string,
  kind: string,
  newText: string,
  isOutput: boolean,
): () => void {
  const real = resolveSafe(target);
  if (kind !== 'EDIT') return () => {};
  const byCommand = isOutput ? 'OUTPUT' : 'OWN_WORDS';
  const change = { kind: 'EDIT', format: 'WHOLE_FILE', newText, oldTexts: null, byCommand } as const;
  const file = orElse(() => fileAfter(readMap, real, change), null);
  return () => {
    readMap.expectOwnWrite(real, file);
    readMap.followPerson(real);
  };
}

function fileAfter(readMap: ReadMap, real: string, change: OwnChange): OwnWrite | null {
  if (change.kind === 'CREATE_DIRECTORY') return null;
  const before = change.kind === 'CREATE' ? { text: '', revision: null } : fileSnapshot(real);
  const after = before && resultingText(change, before.text, textMaxBytes(real));
  if (!before || typeof after !== 'string') return null;
  const { confirmedRead } = readMap.readStateOf(real);
  const carried = confirmedRead && confirmedRead.revision === before.revision ? confirmedRead.ranges : [];
  const isWhole = change.kind === 'CREATE' || change.format === 'WHOLE_FILE';
  const total = after.length;
  const known: Ranges = change.byCommand
    ? knownOfCommand(before.text, after, carried, change.byCommand === 'OWN_WORDS')
    : isWhole
      ? [[0, total]]
      : knownAfter(before.text, after, carried, isOnePiece(change));
  // Who has read any line of a studio's page knows its pictures, also those that a command has put there.
  const pictures = carried.length > 0 && isStudioPage(real) ? pictureLines(after) : [];
  const ranges = merged([...known, ...pictures]);
  return { revision: sha256Hex(after), total, ranges, fullFile: gapsIn([[0, total]], ranges).length === 0 };
}

/** The lines that the command left alone. Who knew the others knows what their own words made of them, too. */
function knownOfCommand(before: string, after: string, carried: Ranges, isOwn: boolean): Ranges {
  const left = leftAlone(before, after, carried);
  if (!isOwn || gapsIn(changedLines(before, after), carried).length > 0) return left;
  return [...left, ...gapsIn([[0, after.length]], leftAlone(before, after, [[0, before.length]]))];
}

/** The agent knows such a piece whole: it named the old text and wrote the new one. */
function isOnePiece({ format, newText, replacements, oldTexts }: OwnChange): boolean {
  if (format === 'UNIFIED_DIFF') return newText?.match(/^@@ /gm)?.length === 1;
  return replacements
    ? replacements.length === 1 && replacements[0]?.replaceAll !== true
    : oldTexts?.length === 1;
}

/** What was read moves with the change. An unknown middle between two pieces is never passed off as read. */
function knownAfter(before: string, after: string, carried: Ranges, onePiece: boolean): Ranges {
  const { head, beforeEnd, afterEnd } = changedPart(before, after);
  const shift = afterEnd - beforeEnd;
  const kept = carried.flatMap(
    ([from, to]): Ranges => [
      [from, Math.min(to, head)],
      [Math.max(from, beforeEnd) + shift, to + shift],
    ],
  );
  return onePiece || gapsIn([[head, beforeEnd]], carried).length === 0 ? [...kept, [head, afterEnd]] : kept;
}

interface JudgedRead {
  readonly fragmentRanges?: Ranges | null | undefined;
  readonly fragmentEnd?: number | null | undefined;
  readonly currentRevision?: string | null | undefined;
  readonly confirmedRead?: { readonly revision: string | null; readonly ranges: Ranges } | null | undefined;
}

/** For the word of a held change: which lines to read. */
export function wordParams(target: unknown, facts: JudgedRead | null | undefined): { readLines: string } {
  const real = typeof target === 'string' && target ? resolveSafe(target) : null;
  const lines = real && pathResolved(real) ? unreadLines(real, facts ?? {}) : undefined;
  return { readLines: lines ?? agent('main.control.readPart') };
}

function unreadLines(
  real: string,
  { fragmentRanges, fragmentEnd, currentRevision, confirmedRead }: JudgedRead,
) {
  const changed: Ranges = fragmentRanges ?? (typeof fragmentEnd === 'number' ? [[0, fragmentEnd]] : []);
  const now = changed.length > 0 ? fileSnapshot(real) : null;
  if (!now || now.revision !== currentRevision) return undefined;
  const unread = gapsIn(changed, confirmedRead?.revision === now.revision ? confirmedRead.ranges : []);
  // Who has read any line of a studio's page knows its pictures.
  const pictures = isStudioPage(real) ? pictureLines(now.text) : [];
  const gaps = gapsIn(unread, pictures);
  const others: Ranges = unread.length > 0 ? [[0, 1]] : changed;
  return readingsOf(now.text, gaps.length > 0 ? gaps : others)
    .flatMap(([start, end]) => {
      const from = lineAt(now.text, start);
      return partsToRead(now.text, ...withPlace(now.text, from, Math.max(from, lineAt(now.text, end - 1))));
    })
    .join(', then by themselves ');
}

/** Places near each other are read at one go; what lies between distant ones, as in a lock file, is left out. */
function readingsOf(text: string, unread: Ranges): Ranges {
  const near = Math.max(NEAR_LENGTH, text.length / READINGS_MAX);
  const readings: [number, number][] = [];
  for (const [start, end] of unread.toSorted((a, b) => a[0] - b[0])) {
    const last = readings.at(-1);
    if (last && start - last[1] <= near && !hasLongLine(text, last[1], start))
      last[1] = Math.max(last[1], end);
    else readings.push([start, end]);
  }
  return readings;
}

/** Whether a line too long to be read lies whole between two places. */
function hasLongLine(text: string, from: number, to: number): boolean {
  const start = text.indexOf('\n', from - 1) + 1 || text.length;
  return text
    .slice(start, text.lastIndexOf('\n', to - 1) + 1)
    .split('\n')
    .some(isLongLine);
}

/**
 * What a shell prints proves no read while the file holds the same lines elsewhere, so such lines get their neighbours,
 * up to those too long to be read.
 */
function withPlace(text: string, from: number, to: number): [from: number, to: number] {
  const lines = text.split('\n');
  let [top, bottom] = [from, to];
  while (top > 1 && !isLongLine(lines[top - 2])) top--;
  while (bottom < lines.length && !isLongLine(lines[bottom])) bottom++;
  for (let more = 0; ; more = more * 2 + 1) {
    const [first, last] = [Math.max(top, from - more), Math.min(bottom, to + more)];
    const start = lineEndOffset(text, first - 1);
    const end = lineEndOffset(text, last);
    const printed = text.slice(start, end);
    const isAll = first === top && last === bottom;
    if (isAll || !text.includes(printed, text.indexOf(printed) + 1)) return [first, lineAt(text, end - 1)];
  }
}

/** An agent program cuts the middle out of a long output, so a long piece is to be read in parts. */
function partsToRead(text: string, first: number, last: number): string[] {
  const parts: { from: number; to: number; bytes: number }[] = [];
  const lines = text.split('\n').slice(first - 1, Math.max(first, last));
  for (const [index, line] of lines.entries()) {
    const bytes = Buffer.byteLength(line) + 1;
    const part = parts.at(-1);
    if (!part || part.bytes + bytes > PART_MAX_BYTES)
      parts.push({ from: first + index, to: first + index, bytes });
    else Object.assign(part, { to: first + index, bytes: part.bytes + bytes });
  }
  return parts.map(({ from, to }) =>
    from === to
      ? agent('main.control.readLine', { line: from })
      : agent('main.control.readLines', { from, to }),
  );
}

type PartialReads = () => readonly {
  readonly path: string;
  readonly covered: number;
  readonly total: number | null;
}[];

/** For the word of a held answer: the files that the turn read only in part. */
export function partialReadParams(partialReads: PartialReads | null | undefined): {
  readFiles: string[] | string;
} {
  let shares: string[] = [];
  attempt('[read map]', () => {
    shares = (partialReads?.() ?? []).map(({ path, covered, total }) =>
      agent('main.control.readShare', { name: relOfPath(path), n: covered, m: total ?? '?' }),
    );
  });
  return { readFiles: shares.length > 0 ? shares : agent('main.control.readFilesUnknown') };
}
