import type { RunsNoTest } from '../../shared/turn-events.ts';
import { headOf } from '../../shared/utils-text.ts';
import { isContentNote, writtenIn } from '../turns/work-notes.ts';
import { asidesOf } from './answer-aside.ts';
import { decorateEarlierAnswer } from './answer-footer.ts';
import type { FeedTurn } from './feed-turn.ts';
import { isOpen, type StepRow, stepWeight, writtenByCommands } from './step-row.ts';

const WORK_LOG_MAX_ITEMS = 300;
const WORK_LOG_MAX_CHARS = 40_000;
const WORK_LOG_ITEM_MAX = 2000;

/** One entry of a turn's saved feed. A field is written only when it says something. */
export interface WorkItem {
  readonly k: 'note' | 'step' | 'user' | 'aside' | (string & {});
  readonly text: string;
  /** A quiet note. */
  readonly s?: 1;
  /** It stands outside the fold. */
  readonly l?: 1;
  /** The person's own words, in answer to a question. */
  readonly p?: 1;
  /** Stopped, failed or not confirmed. */
  readonly st?: 'a' | 'f' | 'u' | (string & {});
  /** It failed or was held, and a later step has done its work. */
  readonly g?: 1;
  /** How many actions the step stands for. */
  readonly n?: number;
  /** The files that the step changed. */
  readonly f?: readonly string[];
  /** Those that its commands changed. Older chats have them by their paths in the project. */
  readonly c?: readonly string[];
  /** What its commands ran, where none of them may have tested. */
  readonly r?: RunsNoTest;
  /** The message's place in the queue. */
  readonly qid?: string;
  /** Behind it begins an answer of its own, to the latest message. */
  readonly e?: 1;
}

export interface WorkLog {
  readonly items: readonly WorkItem[];
  /** Where in the answer's text the last part begins; what stands before it is told by the notes. */
  readonly from?: number;
  readonly cut?: true;
}

/** Words of the agent that stand outside the fold. */
export const isToPerson = ({ k, l, s, p }: WorkItem): boolean => k === 'note' && !!l && !s && !p;

/**
 * What of an answer is copied and read aloud: its last part, after the agent's notes that stand outside the fold. What
 * answered an earlier message, and was over when the agent was given the latest one, is no part of it.
 */
export function wordsInSight(last: string, work: WorkLog | null | undefined): string {
  // Older chats keep them in the answer's own text, too.
  const isNote = (item: WorkItem) => isToPerson(item) && !last.includes(item.text);
  const items = work?.items ?? [];
  const wordsFrom = (start: number) =>
    [...items.slice(start).filter(isNote), { text: last }]
      .map(({ text }) => text.trim())
      .filter(Boolean)
      .join('\n\n');
  return wordsFrom(items.findLastIndex(({ e }) => e) + 1) || wordsFrom(0);
}

const ITEMS = '.work-note, .step, .bubble-row.user';

/** Behind what the feed shows by now an answer of its own begins. What stands above it is copied by itself. */
export function markNextAnswer({ timelineEl }: Pick<FeedTurn, 'timelineEl'>): void {
  const rows = [...timelineEl.querySelectorAll<HTMLElement>(ITEMS)];
  for (const row of rows) {
    const item = rowItem(row);
    if (item && isToPerson(item)) decorateEarlierAnswer(row, item.text);
  }
  const last = rows.at(-1);
  if (last) last.dataset.ended = '';
}

/** Writes the feed down in its order, before it is folded. `isCutHere`: no step that is still open will be closed. */
export function collectWorkLog(
  turn: Pick<FeedTurn, 'preambleEl' | 'timelineEl' | 'answerEl'>,
  isCutHere = false,
): WorkLog | null {
  const found = turn.timelineEl.querySelectorAll<HTMLElement>(ITEMS);
  const all = [noteItem(turn.preambleEl), ...[...found].map((row) => itemOf(row, isCutHere))];
  const items: WorkItem[] = [];
  let length = 0;
  let cut = false;
  for (const item of all) {
    if (!item || (!item.text && item.k !== 'user')) continue;
    // What stands in sight is never left out.
    const isInSight = item.k === 'user' || item.l === 1;
    if (!isInSight && (items.length >= WORK_LOG_MAX_ITEMS || length >= WORK_LOG_MAX_CHARS)) {
      cut = true;
      continue;
    }
    items.push(item);
    if (!isInSight) length += item.text.length;
  }
  for (const aside of asidesOf(turn)) items.push({ k: 'aside', text: shownText(aside) });
  return items.length > 0 ? { items, ...(cut && { cut }) } : null;
}

function itemOf(element: HTMLElement, isCutHere: boolean): WorkItem | null {
  const found = rowItem(element);
  const item = isCutHere && found?.k === 'step' && isOpen(element) ? { ...found, st: STATES.aborted } : found;
  return item && 'ended' in element.dataset ? { ...item, e: 1 } : item;
}

function rowItem(element: HTMLElement): WorkItem | null {
  if (element.matches('.step')) return stepItem(element);
  if (element.matches('.work-note')) return noteItem(element);
  const { qid } = element.dataset;
  // Without an address it is the next question, no part of this turn.
  return qid ? { k: 'user', text: shownText(element.querySelector('.bubble-text')), qid } : null;
}

function noteItem(note: HTMLElement): WorkItem {
  const isLifted = note.classList.contains('lifted') || (note.matches('.work-note') && isContentNote(note));
  return {
    k: 'note',
    text: note.dataset.source ?? bounded(writtenIn(note)),
    ...(note.classList.contains('service') && { s: 1 }),
    ...(isLifted && { l: 1 }),
    ...(note.classList.contains('own-words') && { p: 1 }),
  };
}

const STATES = { aborted: 'a', failed: 'f', unconfirmed: 'u' } as const;

function stepItem(row: StepRow): WorkItem {
  const state = (Object.keys(STATES) as (keyof typeof STATES)[]).find((name) => row.classList.contains(name));
  const weight = stepWeight(row);
  const written = writtenByCommands(row);
  return {
    k: 'step',
    text: shownText(row.querySelector(':scope > span:not(.mark)') ?? row),
    ...(state && { st: STATES[state] }),
    ...(row.classList.contains('made-good') && { g: 1 }),
    ...(weight > 1 && { n: weight }),
    ...(row._changedFiles?.length && { f: row._changedFiles }),
    ...(written.length > 0 && { c: written }),
    ...(row._runs && { r: row._runs }),
  };
}

const shownText = (element: Element | null): string => bounded(element?.textContent ?? '');

function bounded(words: string): string {
  const text = words.trim();
  if (text.length <= WORK_LOG_ITEM_MAX) return text;
  return `${headOf(text, WORK_LOG_ITEM_MAX)}…`;
}
