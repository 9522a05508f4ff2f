// Texts that can't be written now, as on a full disk. Each stays in its document, also over a restart, until it can be.
import { isRecord, textOf } from '../../shared/values.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';
import { openStudios } from './studio-state.ts';

/** The main process knows it: a close of the window asks first while not even this can be written. */
const KEY = 'studio:waiting';

interface WaitingText {
  readonly text: string;
  /** The state of the file that was being changed. */
  readonly mtimeMs: number;
}

let texts: Map<string, WaitingText> | undefined;
/** What tells the person of it. It would be untrue once nothing waits. */
let notice: HTMLElement | undefined;

export function noticeWaiting(element: HTMLElement): void {
  notice = element;
}

/** The texts that wait to be saved, by document path. */
export function waitingTexts(): ReadonlyMap<string, WaitingText> {
  texts ??= new Map(
    Object.entries(readStoredRecord(KEY)).flatMap(([path, kept]) =>
      isRecord(kept) ? [[path, { text: textOf(kept.text), mtimeMs: Number(kept.mtimeMs) }]] : [],
    ),
  );
  return texts;
}

/** Nothing: the document's text no longer waits. */
export function keepWaiting(path: string, waiting?: WaitingText): void {
  const all = new Map(waitingTexts());
  if (!all.delete(path) && !waiting) return;
  if (waiting) all.set(path, waiting);
  texts = all;
  writeStored(KEY, all.size > 0 ? JSON.stringify(Object.fromEntries(all)) : null);
  if (all.size === 0) notice?.remove();
  for (const { stage, file } of openStudios()) {
    const mark = stage.querySelector<HTMLElement>('.studio-waiting');
    if (mark) mark.hidden = !all.has(file?.path ?? '');
  }
}
