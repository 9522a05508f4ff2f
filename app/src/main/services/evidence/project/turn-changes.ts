// The one memory of what each window's running turn changed through the door.
import { basename, dirname } from 'node:path';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { afterChange } from './local-meaning-judge.ts';
import { readText, type TurnDuplicateLook, turnDuplicateLook, turnFindings } from './project-snapshot.ts';
import { noteChangeUnderMarks } from './stale-marks.ts';
import { type TurnQualityLook, turnQualityLook } from './turn-leftovers.ts';
import type { TurnChangeRecord } from './turn-record.ts';

export type { TurnChangeRecord, TurnQualityLook };

const TURN_CAP = 64;
const FILE_CAP = 512;

type WindowRef = string | null | undefined;

const turns = new Map<string, TurnChangeRecord>();
const keyOf = (providerId: string, window: WindowRef): string =>
  window ? `window:${window}` : `engine:${providerId}`;

function turnOf(key: string): TurnChangeRecord {
  const turn = turns.get(key) ?? {
    files: new Map(),
    overflow: false,
    opinions: [],
    excess: [],
    asked: 0,
    answered: 0,
    assignment: null,
  };
  turns.set(key, turn);
  dropOldest(turns, TURN_CAP);
  return turn;
}

/** Called before a change lands; for one that a run has already written, and for a moved file, with the text `before`. */
export function noteTurnChange(
  providerId: string,
  window: WindowRef,
  real: string | null | undefined,
  kind: string,
  assignment?: string | null,
  before?: string | null,
  { overlapsSettled = false, hadUnused = false } = {},
): void {
  if (typeof real !== 'string' || (kind !== 'EDIT' && kind !== 'CREATE')) return;
  const turn = turnOf(keyOf(providerId, window));
  if (assignment) turn.assignment = assignment;
  const known = turn.files.get(real);
  if (known) {
    known.created ||= kind === 'CREATE';
    known.overlapsSettled ||= overlapsSettled;
    known.hadUnused ||= hadUnused;
  } else if (turn.files.size >= FILE_CAP) turn.overflow = true;
  else {
    const text = before ?? readText(real);
    turn.files.set(real, {
      before: text,
      findings: turnFindings(real, text),
      overlapsSettled,
      hadUnused,
      judged: false,
      created: kind === 'CREATE',
      assignment,
    });
    // The watcher's event for that write may be long past.
    if (typeof before === 'string') afterChange(turn, real);
  }
}

/**
 * The files that the window's agent has created under this assignment; those beside the `target` also by their bare names.
 * A turn that was stopped before its answer leaves its files here, which the search for the next plan could find.
 */
export function madeUnder(
  assignment: string | null,
  providerId: string,
  window: WindowRef,
  target: string | null | undefined,
): string[] {
  const files = turns.get(keyOf(providerId, window))?.files ?? new Map<string, never>();
  return [...files].flatMap(([path, file]) => {
    if (!file.created || file.assignment !== assignment) return [];
    return dirname(path) === dirname(target ?? '') ? [path, basename(path)] : [path];
  });
}

/** The turns of all windows that changed this file and haven't answered yet. */
export const turnsHolding = (real: string): TurnChangeRecord[] =>
  [...turns.values()].filter(({ files }) => files.has(real));

/** A file has changed on disk: for a turn that was waiting for that, its change has landed. */
export function noteLanded(real: string): void {
  for (const turn of turnsHolding(real)) afterChange(turn, real);
  noteChangeUnderMarks(real);
}

/** Takes the window's turn, once, at its answer. */
export function turnLooks(
  providerId: string,
  window: WindowRef,
  answerText: unknown,
): { duplicateLook: TurnDuplicateLook | null; qualityLook: TurnQualityLook | null } {
  const key = keyOf(providerId, window);
  const turn = turns.get(key);
  turns.delete(key);
  return { duplicateLook: turnDuplicateLook(turn), qualityLook: turnQualityLook(turn, answerText) };
}
