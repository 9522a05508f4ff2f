// What one turn really received of which file. Every key is a real path.
import { dirname } from 'node:path';
import { isDigest } from '../../../../control-core/records/digests.ts';
import { archHasSwitched } from '../../../../shared/house/layouts.ts';
import { archIsHouseFile } from '../../../../shared/house/model.ts';
import { parseRecord, textOf } from '../../../../shared/values.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import { isStudioPage, isStudioText, pictureLines } from '../../files/index.ts';
import { isFormatted } from '../changes/formatted.ts';
import { stillStanding } from '../project/changed-part.ts';
import { type FileSnapshot, fileRevision, fileSnapshot } from './disk-snapshots.ts';
import {
  contentPortion,
  hitPortions,
  isAtLeast,
  isWholeLines,
  linesPortion,
  outputPortions,
  type ReadResult,
  type Slice,
  type SliceMetadata,
  slicePortion,
} from './read-portions.ts';
import {
  mergeRead,
  type PartialRead,
  type Portion,
  prefixEnd,
  type Range,
  type ReadRecord,
  type ReadState,
} from './read-records.ts';
import { createOwnChanges, type OwnChanges } from './taken-back.ts';

export { fileRevision, fileSnapshot } from './disk-snapshots.ts';
export { gapsIn, isLongLine, lineEndOffset, merged, type Range } from './read-records.ts';

/** What the turn will know once its own write, which the door let through, stands on disk. */
export interface OwnWrite {
  readonly revision: string;
  readonly total: number;
  readonly ranges: readonly Range[];
  readonly fullFile: boolean;
}

interface GeneralRead {
  readonly fullFile?: boolean;
  readonly readStart?: number;
  readonly readEnd?: number;
  readonly total?: number | null;
  /** Left out for an observation without content: the file's revision of now is taken then. */
  readonly revision?: string | null;
  readonly delivered?: boolean;
}

/** What a later turn of the chat still knows. */
interface SeenFiles {
  readonly reads: ReadonlyMap<string, ReadRecord>;
  readonly searched: ReadonlySet<string>;
}

export type ReadMap = ReturnType<typeof createReadMap>;

/** The turn knows what it wrote in this many of its latest writes. */
const EXPECT_CAP = 64;
const FORGOTTEN_KEYS_CAP = 64;
const TEXTS_CAP = 100;

const realPathOf = (target: unknown) => (textOf(target).trim() ? resolveSafe(textOf(target).trim()) : null);

export function createReadMap() {
  const reads = new Map<string, ReadRecord>();
  /** Files in an old encoding or without a text. Nobody can tell what of them was shown. */
  const opened = new Set<string>();
  /** Files of which only a search has shown some lines: nobody has looked into them. */
  const searched = new Set<string>();
  const briefs = new Set<string>();
  const expected = new Map<string, OwnWrite>();
  const forgottenKeys = new Set<string>();
  /** Files that a tool has cut short, until the agent goes back to them. A part that it chose itself is no such reading. */
  const cutShort = new Map<string, PartialRead>();
  /** What was read last, as the turn knows it. */
  const texts = new Map<string, FileSnapshot>();
  /** What the agent knew before its memory was compacted: its own changes stay its own. */
  const knownOnce = new Map<string, ReadRecord>();
  const own = createOwnChanges((real) => (reads.get(real) ?? knownOnce.get(real))?.revision ?? null);
  let compactionCount = 0;

  const keepText = (real: string, now: FileSnapshot) => dropOldest(texts.set(real, now), TEXTS_CAP);

  /** An own write counts as known only when exactly what was expected stands on disk. */
  function settle(): void {
    for (const [real, want] of expected) {
      const now = fileSnapshot(real);
      if (now?.revision !== want.revision) continue;
      const known = texts.get(real);
      // What only broke the lines anew took no text away that somebody could bring back.
      const isOnlyFormatted =
        known && known.revision !== now.revision && isFormatted(real, known.text, now.text);
      if (!isOnlyFormatted) own.note(real);
      keepText(real, now);
      reads.set(real, { ...want, confirmed: want.ranges });
      expected.delete(real);
    }
  }

  /** Of a file that was changed meanwhile the turn still knows the lines that stand there as before. */
  function carryOver(real: string, now: FileSnapshot): void {
    const record = reads.get(real);
    const known = texts.get(real);
    if (!record || !known || record.revision !== known.revision || now.revision === known.revision) return;
    if (archIsHouseFile(real) && archHasSwitched(parseRecord(known.text), parseRecord(now.text))) return;
    const still = (ranges: readonly Range[]) => stillStanding(known.text, now.text, ranges);
    const [ranges, confirmed] = [still(record.ranges), still(record.confirmed)];
    const total = now.text.length;
    reads.set(real, { ...record, fullFile: false, revision: now.revision, ranges, confirmed, total });
  }

  /**
   * A studio's house or text is known on without being read again. To be asked before a change is judged, and right after
   * its write: the person may draw or type on, or take it back.
   */
  function followPerson(real: string): void {
    settle();
    if (!archIsHouseFile(real) && !isStudioText(real)) return;
    const record = reads.get(real);
    const now = record && fileSnapshot(real);
    if (!now || !record || (record.revision !== now.revision && own.hasReplaced(real, now.revision))) return;
    carryOver(real, now);
    if (reads.get(real)?.revision !== now.revision) return;
    keepText(real, now);
    // The turn knows it as it stands.
    own.keep(real, now.revision);
  }

  /** A service may add to a file between the agent's reading and its command. What it has read there still counts. */
  function followOthers(target: string): void {
    settle();
    const real = resolveSafe(target);
    const now = reads.has(real) ? fileSnapshot(real) : null;
    if (!now || own.hasReplaced(real, now.revision)) return;
    carryOver(real, now);
    if (reads.get(real)?.revision === now.revision) keepText(real, now);
  }

  function addPortions(real: string | null, ...portions: readonly (Portion | null | false)[]): void {
    const given = portions.filter((portion) => portion !== null && portion !== false);
    if (!real || given.length === 0) return;
    searched.delete(real);
    cutShort.delete(real);
    settle();
    // A fresh read is truer than an expectation.
    expected.delete(real);
    followPerson(real);
    const revision = given[0]?.revision;
    const now = reads.get(real)?.revision === revision ? null : fileSnapshot(real);
    if (now && now.revision === revision) {
      // Else each edit of a file that another program has changed would cost a reading of its own.
      carryOver(real, now);
      keepText(real, now);
    }
    for (const portion of given) reads.set(real, mergeRead(reads.get(real), portion));
    followPerson(real);
  }

  /** For all but these parts the file stays as unread as it was. */
  function addParts(real: string, portions: readonly Portion[]): void {
    const isNew = !reads.has(real) || searched.has(real);
    addPortions(real, ...portions);
    if (isNew && reads.has(real)) searched.add(real);
  }

  function compareWithFile(
    target: unknown,
    portionsOf: (file: FileSnapshot) => Portion | Portion[] | null,
  ): void {
    const real = realPathOf(target);
    const file = real && fileSnapshot(real);
    if (real && !file) opened.add(real);
    const portions = [(file && portionsOf(file)) || []].flat();
    if (!file || portions.length === 0) return;
    const known = { total: file.text.length, revision: file.revision, delivered: true };
    const pictures = isStudioPage(real) ? pictureLines(file.text) : [];
    addPortions(real, ...portions, ...pictures.map(([start, end]) => ({ ...known, start, end })));
  }

  function noteRead(target: unknown, read: GeneralRead = {}): void {
    const real = realPathOf(target);
    const start = isAtLeast(read.readStart, 0) ? read.readStart : 0;
    const end = isAtLeast(read.readEnd, 0) ? read.readEnd : 0;
    if (!real || start > end) return;
    const revision = 'revision' in read ? read.revision : fileRevision(real);
    addPortions(real, {
      ...read,
      start,
      end,
      total: read.total ?? null,
      revision: isDigest(revision) ? revision : null,
    });
  }

  /** A tool has left out what the agent had asked for. To be noted after what came. */
  function noteCutShort(real: string): void {
    const { fullFile = true, confirmed = [], total = null } = reads.get(real) ?? {};
    const covered = confirmed.reduce((sum, [from, to]) => sum + to - from, 0);
    if (!fullFile) cutShort.set(real, { path: real, covered, total });
  }

  function expectOwnWrite(target: unknown, file: OwnWrite | null): void {
    const real = realPathOf(target);
    if (!real) return;
    cutShort.delete(real);
    expected.delete(real);
    if (file) dropOldest(expected.set(real, file), EXPECT_CAP);
  }

  /** True the first time in a turn. */
  function noteAreaBrief(area: unknown): boolean {
    const isNew = textOf(area) !== '' && !briefs.has(textOf(area));
    if (isNew) briefs.add(textOf(area));
    return isNew;
  }

  function empty(): void {
    for (const store of [reads, opened, searched, briefs, expected, texts]) store.clear();
  }

  /** The agent's memory of the turn was compacted. An event with a key counts once. */
  function forget(key: string | null = null): boolean {
    if (key && forgottenKeys.has(key)) return false;
    if (key) {
      forgottenKeys.add(key);
      dropOldest(forgottenKeys, FORGOTTEN_KEYS_CAP);
    }
    settle();
    for (const [real, read] of reads) knownOnce.set(real, read);
    empty();
    compactionCount++;
    return true;
  }

  function readStateOf(target: unknown): ReadState {
    settle();
    const real = resolveSafe(String(target ?? '').trim());
    const record = reads.get(real);
    return {
      read: record
        ? { fullFile: record.fullFile, readEnd: prefixEnd(record.ranges), revision: record.revision }
        : null,
      confirmedRead: record
        ? { revision: record.revision, ranges: record.confirmed.map(([from, to]) => [from, to]) }
        : null,
      areaBriefServed: briefs.has(dirname(real)),
      readsInTurn: reads.size - searched.size,
      hasRead: (path) => (reads.has(path) && !searched.has(path)) || opened.has(path),
    };
  }

  const upkeep = Object.freeze({
    expectOwnWrite,
    noteAreaBrief,
    forget,
    compactions: () => compactionCount,
    partialReads: (): PartialRead[] => [...cutShort.values()],
  });

  return {
    ...upkeep,
    /** A portion that the workspace's own reader delivered; false when it is malformed. */
    noteReadSlice(target: unknown, metadata: SliceMetadata, slice: Slice): boolean {
      const real = realPathOf(target);
      const portion = slicePortion(metadata, slice);
      addPortions(real, portion);
      if (real && slice.truncated) noteCutShort(real);
      return real !== null && portion !== false;
    },
    noteRead,
    noteReadLines(
      target: unknown,
      firstLine?: number | null,
      lastLine?: number | null,
      defaultLines?: number,
    ): void {
      const first = isAtLeast(firstLine, 1) ? firstLine : 1;
      const ceiling =
        !Number.isInteger(lastLine) && isAtLeast(defaultLines, 1) ? first + defaultLines - 1 : Infinity;
      compareWithFile(target, (file) =>
        linesPortion(file, first, isAtLeast(lastLine, first) ? lastLine : ceiling),
      );
    },
    noteReadContent: (target: unknown, result: ReadResult): void =>
      compareWithFile(target, (file) => contentPortion(file, result)),
    noteReadOutput: (target: unknown, content: string): void =>
      compareWithFile(target, (file) => outputPortions(file, content)),
    noteCutShort,
    /** A program has gone through the file. */
    noteLook: (real: string): void => void cutShort.delete(real),
    /** Such lines may be changed. */
    noteHits(target: unknown, lines: ReadonlySet<string>): void {
      const real = realPathOf(target);
      const file = real && fileSnapshot(real);
      if (file) addParts(real, hitPortions(file, lines));
    },
    /**
     * Whoever quotes whole lines as they stand knows them, and would learn nothing by reading them once more. Answers whether
     * the file has changed since it was read. Where the agent has worked itself, somebody may have taken that back.
     */
    noteQuote(real: string, parts: readonly Range[]): boolean {
      const file = fileSnapshot(real);
      const record = reads.get(real);
      if (!file || !record || archIsHouseFile(real) || own.mayBeGone(real)) return false;
      const { revision, text } = file;
      if (!parts.every((part) => isWholeLines(text, part))) return false;
      const known = { total: text.length, revision, delivered: true };
      addParts(
        real,
        parts.map(([start, end]) => ({ start, end, ...known })),
      );
      return record.revision !== revision;
    },
    seenFiles(): SeenFiles {
      settle();
      return { reads: new Map(reads), searched: new Set(searched) };
    },
    recallFiles(earlier: SeenFiles): void {
      for (const [real, record] of earlier.reads) {
        if (reads.has(real)) continue;
        reads.set(real, record);
        if (earlier.searched.has(real)) searched.add(real);
      }
    },
    followPerson,
    followOthers,
    knownText: (real: string) => texts.get(real)?.text,
    ownChanges(): OwnChanges {
      settle();
      return own;
    },
    /** Right before the turn's own move takes this real path away: nobody has taken its changes there back. */
    noteOwnRemoval(real: string): void {
      settle();
      own.forget(real);
      // Whatever comes to stand there has to be read.
      reads.delete(real);
    },
    /** To be asked before the turn's own move, and noted after it: what was read of the file is known under its new name. */
    ownMove(from: string, to: string): () => void {
      settle();
      const read = reads.get(resolveSafe(from));
      const noteMoved = own.moved(resolveSafe(from));
      return () => {
        const real = resolveSafe(to);
        noteMoved(real);
        if (read && read.revision === fileRevision(real)) reads.set(real, read);
      };
    },
    /** A turn starts knowing nothing; only the count of compactions goes on. */
    markTurn(): void {
      empty();
      for (const store of [cutShort, knownOnce, own]) store.clear();
    },
    partialReadCount: (): number => cutShort.size,
    readStateOf,
  };
}
