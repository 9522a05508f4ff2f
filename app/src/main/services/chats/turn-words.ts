import { stripMemoryMarkers } from '../../../shared/memory-marker.ts';
import { listOf, recordOf } from '../../../shared/values.ts';

/** A message that joined a running turn, and where in the turn's words it was said. */
export interface JoinedAt {
  readonly qid: string;
  /** Counts the turn's messages. */
  readonly part: number;
  readonly at: number;
  /** How many steps had been taken by then. */
  readonly steps?: number;
}

/** A step of the agent, and where in the turn's words it was taken. */
export interface StepAt {
  readonly text: string;
  readonly part: number;
  readonly at: number;
  /** Cut off, failed or not confirmed, as a window saves it; empty for a success. */
  readonly st?: 'a' | 'f' | 'u' | '';
  /** A later step has done its work. */
  readonly g?: 1;
  /** No step: what the person answered to a question of the agent, or where the agent's own answer to a message ends. */
  readonly answer?: 'words' | 'choice' | 'given';
  /** What it changed, as a report knows it. */
  readonly done?: readonly string[];
}

/** What a turn's latest message doesn't tell: the messages before it, those of the person, and the steps. */
export interface Said {
  readonly earlier: readonly string[];
  readonly joined: readonly JoinedAt[];
  readonly steps?: readonly StepAt[];
  /** The workspace's own words on the answer, which stand under it. */
  readonly asides?: readonly string[];
}

/** What the agent has just answered, and the messages that have joined its turn. */
export function lastReply({ text, earlier, joined, steps = [] }: Said & { readonly text: string }) {
  const part = earlier.length;
  const qids = joined.map(({ qid }) => qid);
  const from = Math.max(0, ...[...joined, ...steps].filter((each) => each.part === part).map(({ at }) => at));
  const words = stripMemoryMarkers(text.slice(from)).trim();
  return qids.length > 0 && words ? { qids, text: words } : undefined;
}

/** Code or a table: most likely the very thing that the person asked for. */
const CONTENT = /^ *(?:```|~~~|\|.*\|\s*$)/m;

/** The answer alone, out of all that was said in the turn. What a message of the person or a door cut off was one, too. */
export function withoutAsides(
  text: string,
  stepsAt: readonly number[],
  answersAt: readonly number[] = [],
): string {
  const answersEnd = new Set([...answersAt, text.length]);
  const ends = [...new Set([...stepsAt, ...answersEnd])].sort((a, b) => a - b);
  const parts = ends.map((end, index) => ({ end, words: text.slice(ends[index - 1] ?? 0, end).trim() }));
  const answers = parts.filter(({ end, words }) => words && (answersEnd.has(end) || CONTENT.test(words)));
  return stripMemoryMarkers(answers.map(({ words }) => words).join('\n\n') || text);
}

interface Item {
  readonly k: 'note' | 'user' | 'step' | 'aside';
  readonly text: string;
  l?: 1;
  readonly p?: 1;
  readonly st?: StepAt['st'];
  readonly g?: 1;
  readonly qid?: string;
}

/**
 * The feed of a turn, as far as words tell it, in the form in which a window saves it with the answer: `from` is where
 * the answer's last part begins. Nothing when the answer is all there is.
 */
export function workOfWords(
  text: string,
  { earlier, joined, steps = [], asides = [] }: Said,
): { items: Item[]; from?: number } | undefined {
  const items: Item[] = [];
  let lastNote: Item | undefined;
  // What the person's own message cut off stays in sight, and so does what is no mere remark.
  const note = (words: string, isInSight: boolean) => {
    if (!words.trim()) return;
    lastNote = { k: 'note', text: words.trim(), ...(isInSight && { l: 1 }) };
    items.push(lastNote);
  };
  const places = [
    ...joined.map((message) => ({ ...message, after: message.steps ?? 0 })),
    ...steps.map((step, before) => ({ ...step, after: before + 0.5 })),
  ].sort((a, b) => a.part - b.part || a.at - b.at || a.after - b.after);
  let from = 0;
  for (const [part, words] of [...earlier, text].entries()) {
    from = 0;
    const isLast = part === earlier.length;
    for (const each of places) {
      const { at, part: saidIn } = each;
      const isMessage = 'qid' in each;
      // A message that was written anew may be shorter now, or not be there yet.
      if (saidIn !== part && !(isLast && saidIn > part)) continue;
      const place = saidIn === part ? Math.max(from, Math.min(at, words.length)) : words.length;
      const isGiven = !isMessage && each.answer === 'given';
      note(words.slice(from, place), isMessage || isGiven || CONTENT.test(words.slice(from, place)));
      from = place;
      if (isGiven) continue;
      if (isMessage) items.push({ k: 'user', text: '', qid: each.qid });
      else if (each.answer === 'words') items.push({ k: 'note', text: each.text, l: 1, p: 1 });
      else if (each.answer) items.push({ k: 'note', text: each.text });
      else
        items.push({ k: 'step', text: each.text, ...(each.st && { st: each.st }), ...(each.g && { g: 1 }) });
    }
    if (!isLast) note(words.slice(from), false);
  }
  // Where a step was the end, the last words before it are shown.
  if (lastNote && !text.slice(from).trim()) lastNote.l = 1;
  for (const aside of asides) items.push({ k: 'aside', text: aside });
  return items.length > 0 ? { items, ...(from > 0 && { from }) } : undefined;
}

/** What an earlier run wrote down of it. Older drafts have nothing of the kind. */
export function readSaid(stored: { readonly [K in keyof Said]?: unknown }): Said {
  const isText = (value: unknown) => typeof value === 'string';
  const earlier = listOf(stored.earlier).filter(isText) as string[];
  const placed = (list: unknown, name: string) =>
    listOf(list)
      .map(recordOf)
      .filter((each) => isText(each[name]) && Number.isInteger(each.part) && Number.isInteger(each.at));
  const joined = placed(stored.joined, 'qid') as unknown as JoinedAt[];
  return { earlier, joined, steps: placed(stored.steps, 'text') as unknown as StepAt[] };
}
