import { el } from '../base/el.ts';
import { setMd } from '../base/set-md.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { closeFeedFold } from '../feed/fold.ts';
import { modelProseRuns } from './self-talk.ts';
import { timelineAppend } from './turn-place.ts';

const written = new WeakMap<HTMLElement, string>();

/** A note's words as they were written: what it shows has lost their marks. */
export const writtenIn = (note: HTMLElement): string => written.get(note) ?? note.textContent ?? '';

/**
 * Words between the actions. They end the fold before them, so that the feed reads prose, fold, prose.
 * The engine's own prose may make several notes; the last one is given back.
 */
export function appendWorkNote(
  turn: FeedTurn,
  text: string,
  { modelProse = false } = {},
): HTMLElement | undefined {
  if (!text.trim()) return undefined;
  closeFeedFold(turn);
  const runs = modelProse ? modelProseRuns(text) : [{ text: text.trim(), service: false }];
  const notes = runs.map((run) => {
    const note = el('div', run.service ? 'work-note service' : 'work-note');
    setNoteText(note, run.text);
    timelineAppend(turn, note);
    return note;
  });
  return notes.at(-1);
}

/** Words to the person: they stay in sight, outside the fold, also when the turn is over. */
export function appendLiftedNote(turn: FeedTurn, text: string): void {
  const note = appendWorkNote(turn, text);
  if (note) liftNote(note);
}

/** Keeps a note in sight, outside the folded work. Its words are saved whole. */
export function liftNote(note: HTMLElement): void {
  note.classList.add('lifted');
  note.dataset.source = writtenIn(note);
}

/** What the person wrote in answer to a question. */
export function appendOwnWords(turn: FeedTurn, text: string): void {
  closeFeedFold(turn);
  timelineAppend(turn, ownWords(text));
}

export const ownWords = (text: string): HTMLElement => el('div', 'work-note lifted own-words', text);

/** Code and tables are saved whole. */
export function setNoteText(note: HTMLElement, text: string): void {
  setMd(note, text);
  written.set(note, text.trim());
  if (isContentNote(note)) note.dataset.source = text.trim();
}

/** Code or a table: most likely the very thing the person asked for. */
export const isContentNote = (note: Element): boolean =>
  !!note.querySelector('pre.code-block, .md-table-wrap');
