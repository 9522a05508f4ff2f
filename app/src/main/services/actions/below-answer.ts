// What the person is told below an answer, unless the agent has mended it by then: which files were written anew though somebody
// had worked in them, what documents no longer show, and what tables have in their old rows.
import { inShort, isTypedKind } from '../files/index.ts';
import type { FoundFile } from './file-access.ts';
import type { FileTurn } from './file-turn.ts';
import { cellsInPersonsWords } from './made-in-words.ts';
import type { CopyChange } from './manifest.ts';
import { keepsOldOf } from './own-output.ts';

/** `copy`: where the old file is kept. */
export function noteAnew({ anew, first }: FileTurn, { path, work }: CopyChange, copy?: string): void {
  if (!work) return;
  const { isThere, isKept, isBack, isRun } = work;
  const missing = work.missing ?? (isRun ? '' : undefined);
  const told = anew.get(path);
  const { state = '' } = first.get(path) ?? {};
  const isFirst = told?.state !== state;
  const isLasting = told !== undefined && isFirst;
  if (isBack) anew.set(path, { word: 'isBack', state, missing, isLasting, copy });
  else if (isThere && isKept === false && isFirst)
    anew.set(path, { word: 'anew', state, missing, isLasting, copy: told?.copy ?? copy });
  else if (isKept && !isFirst && !told?.isLasting) anew.delete(path);
}

/** With a file tool, too, the agent may put back what its command has left out. */
export function notePutBack({ anew }: FileTurn, path: string): void {
  const told = anew.get(path);
  if (told?.word === 'anew' && !told.isLasting) anew.delete(path);
}

/** What a line of the agent's own has taken out of a document. A program may well draw fewer pictures than the day before. */
export function noteLost({ lost }: FileTurn, change: CopyChange): void {
  if (!change.lost) return;
  const { path, outputKind } = change;
  const { things, looks } = change.lost;
  const gone = [...new Set([...things, ...looks])].join('; ');
  // A list without its formulas looks as before. Which of several pictures has gone, nobody can tell for certain.
  const unseen = looks.filter((look) => look.startsWith('(Formula:)'));
  const kinds = new Set(
    [...things, ...unseen].map((thing) =>
      thing.replace(/^\((Picture|Chart|Comment|Text box|Shape|Formula)\b.*/, '($1)'),
    ),
  );
  lost.delete(path);
  if (gone && !outputKind) lost.set(path, { gone, things: [...kinds].join(', ') });
}

/**
 * "Price: 10 → 12 (3)", "Pay: 56 → 57 (Ott, +1)", "Name: Zoë → Zoe, Siân → Sian", "Mail: gone (3)" or "rows: 12 → 8". Most
 * orders change a single row.
 */
const IN_ROWS = /^[^→]+: (?:.*(?:\+\d+|\((?!1\))\d+)\)|.+ → .+, .+ → .+|.+ → .+, \+\d+|gone|\d+ → \d+)$/;

export function noteCells(
  { cells }: Pick<FileTurn, 'cells'>,
  { path, cells: changed = [], isLonger }: Pick<CopyChange, 'path' | 'cells' | 'isLonger'>,
): void {
  // With a new row none of the old ones is as it was again.
  if (isLonger) return;
  // Of the words of a letter only the agent hears.
  const inMany = changed.filter((each) => IN_ROWS.test(each)).map(cellsInPersonsWords);
  if (inMany.length > 0) cells.set(path, inShort(inMany));
  else cells.delete(path);
}

/** With this a shorter file is compared: the answer's own run may have made it longer. `copy`: the newest that is kept. */
export function startOf(turn: FileTurn, change: CopyChange, copy?: string): FoundFile | undefined {
  const { path, beforeRevision, made } = change;
  const isOfAnswer = turn.written.get(path) === beforeRevision;
  const found = { before: made?.before, copy: keepsOldOf(turn, change) && copy };
  return isOfAnswer ? turn.starts.get(path) : turn.starts.set(path, found).get(path);
}

/** A table or a page that has fewer lines than at the start, or other data that is smaller. What is new in this answer has lost nothing. */
export function isShorter({ path, made }: CopyChange, start: FoundFile | undefined): boolean {
  const { before } = start ?? made ?? {};
  const { lines, size = 0 } = made ?? {};
  if (!before || lines === undefined) return false;
  return isTypedKind(path) ? (before.lines ?? 0) > lines : before.size > size;
}
