// The workspace's own look at the target of a change. What the agent says it has read is never asked.
import { basename, dirname } from 'node:path';
import type { ProposalKind } from '../../../control-core/words/context-facts.ts';
import { foldName } from '../../../control-core/words/names.ts';
import { isMissing } from '../../../shared/errors.ts';
import { disk, isSecretFile } from '../../core/safe/index.ts';
import {
  type ChangeForm,
  lineChange,
  lineCountOf,
  resultingText,
} from '../evidence/changes/agent-change-facts.ts';
import { qualityFacts } from '../evidence/changes/code-quality-facts.ts';
import { documentEditFacts, documentFacts } from '../evidence/changes/document-home-facts.ts';
import { changedLines, changedPart } from '../evidence/project/changed-part.ts';
import {
  isOfSeries,
  namesakes,
  proposalDuplicates,
  type ScanLook,
} from '../evidence/project/project-snapshot.ts';
import type { TargetContext } from '../evidence/project/proposal-context-facts.ts';
import { lineEndOffset } from '../evidence/reads/agent-read-map.ts';
import { isBinaryName, isSkippedName, textMaxBytes } from '../files/index.ts';
import { readCurrent } from './write-belt.ts';

export type TargetFacts = TargetContext;
type Range = readonly [number, number];

/** With more namesakes their name is a habit. */
const FEW = 2;
const UNREAD = { hash: null, fragmentEnd: null, siblings: null, lines: null } as const;

/** `oldTexts` are the replaced pieces, `oldLineEnd` the last line that a patch touches; with neither, all is written over. */
export function targetFacts(
  real: string,
  kind: ProposalKind,
  oldTexts: readonly string[] | null,
  oldLineEnd: number | null,
  change: ChangeForm,
): TargetFacts {
  if (kind === 'CREATE_DIRECTORY') return { ...UNREAD, siblings: scanSiblings(real, true) };
  if (kind === 'CREATE') return newFileFacts(real, resultingText(change, '', textMaxBytes(real)));
  const current = readCurrent(real);
  if (!current.ok) return { ...UNREAD, duplicates: proposalDuplicates(real, null, null) };
  const { content, hash } = current;
  // A patch has no known start, so everything before its end has to be proven as read.
  const prefix: Range = [0, oldLineEnd === null ? content.length : lineEndOffset(content, oldLineEnd)];
  const ranges = oldTexts ? rangesOf(content, oldTexts) : [prefix];
  return { hash, ...editFacts(real, content, change, ranges, false) };
}

/** For the whole text that a command gave a file: as with an edit, only what differs has to be known. */
export function replacementFacts(real: string, after: string, isWhole = false): TargetFacts {
  const current = readCurrent(real, isWhole);
  if (!current.ok) return { ...UNREAD, duplicates: proposalDuplicates(real, null, null) };
  const { content, hash } = current;
  const change = { format: 'WHOLE_FILE', newText: after } as const;
  return { hash, ...editFacts(real, content, change, changedLines(content, after), false) };
}

/** For a file that a run has already written. */
export function appliedTargetFacts(
  real: string,
  kind: ProposalKind,
  before: string | null,
  after: string,
  beforeHash: string | null,
): TargetFacts & { readonly oldFragment: string; readonly newFragment: string } {
  if (kind === 'CREATE' || before === null) {
    const facts = newFileFacts(real, after);
    const names = facts.siblings.names.filter((name) => name !== basename(real));
    return { ...facts, siblings: { ...facts.siblings, names }, oldFragment: '', newFragment: after };
  }
  const { head, beforeEnd, afterEnd } = changedPart(before, after);
  return {
    hash: beforeHash,
    ...editFacts(real, before, { format: 'WHOLE_FILE', newText: after }, [[head, beforeEnd]], true),
    oldFragment: before.slice(head, beforeEnd),
    newFragment: after.slice(head, afterEnd),
  };
}

/**
 * No agent reads these, and no text does their job: `.git`, a PDF beside the letter in Word, a table for Excel beside its
 * CSV.
 */
const isUnread = (name: string) => isSkippedName(name) || isBinaryName(name) || isSecretFile(name);

/**
 * The files of other folders that have the name of a new one, and may do its job. An empty one does none. A name that
 * several folders have is a habit of the project, such as `__init__.py`, and one of them shows it.
 */
function likelyNamesakes(real: string): ScanLook {
  if (isUnread(real)) return { state: 'SCANNED', paths: [] };
  const { state, paths, oneOfMany } = namesakes(real);
  const filled = (oneOfMany ? [oneOfMany] : paths).filter(
    (path) => !isOfSeries(path, real) && disk().stat(path)?.size !== 0,
  );
  if (!oneOfMany && paths.length <= FEW) return { state, paths: filled };
  return { state: 'SCANNED', paths: filled.slice(0, 1), oneOfMany: filled[0] };
}

const newFileFacts = (real: string, text: string | null) => ({
  ...UNREAD,
  siblings: scanSiblings(real, false),
  namesakes: likelyNamesakes(real),
  quality: qualityFacts(real, null, text),
  document: documentFacts(real, text),
  duplicates: proposalDuplicates(real, null, text),
});

function editFacts(
  real: string,
  before: string,
  change: ChangeForm,
  ranges: readonly Range[] | null,
  hasLanded: boolean,
) {
  const after = resultingText(change, before, textMaxBytes(real));
  return {
    fragmentEnd: ranges && Math.max(0, ...ranges.map(([, end]) => end)),
    fragmentRanges: ranges,
    siblings: null,
    lines: lineCountOf(before),
    lineGrowth: lineChange(change, before, textMaxBytes(real)),
    quality: qualityFacts(real, before, after),
    document: documentEditFacts(real, before, after, hasLanded),
    duplicates: proposalDuplicates(real, before, after),
  };
}

/** Null as soon as one piece has no single place; here overlapping places count too. */
function rangesOf(content: string, pieces: readonly string[]): Range[] | null {
  const ranges = pieces.map((piece): Range | null => {
    const start = piece ? content.indexOf(piece) : -1;
    return start < 0 || content.includes(piece, start + 1) ? null : [start, start + piece.length];
  });
  return ranges.every((range) => range !== null) ? ranges : null;
}

/**
 * What could do the job of a new file or folder, or is in its way: no folder does that of a script, and no text that of a
 * picture. A folder that can't be listed is never reported as an empty one.
 */
function scanSiblings(real: string, isFolder: boolean): { state: string; names: string[] } {
  const isInTheWay = (name: string) => foldName(name) === foldName(basename(real));
  try {
    return {
      state: 'SCANNED',
      names: disk()
        .list(dirname(real))
        .filter(
          ([name, isOther]) => isInTheWay(name) || (isOther === isFolder && ![name, real].some(isUnread)),
        )
        .map(([name]) => name),
    };
  } catch (error) {
    return { state: isMissing(error) ? 'PARENT_MISSING' : 'SCAN_FAILED', names: [] };
  }
}
