import type { ChatMessage } from './chat-records.ts';
import { shownWork } from './done-work.ts';
import type { Params } from './strings/entry.ts';
import { listOf, recordOf, textOf } from './values.ts';

type Say = (key: string, params?: Params) => string;

const MARKS = {
  stopped: 'chat.stopMark',
  failed: 'chat.failedMark',
  died: 'chat.diedMark',
  reloaded: 'chat.reloadedMark',
} as const;

const DONE_SHOWN = 8;

/** A saved answer as the person reads it. The stored text is the agent's alone; why it was cut is added here. */
export const withCutMark = ({ text = '', cut }: ChatMessage, t: Say): string =>
  cut ? `${text}\n\n*${t(MARKS[cut])}*` : text;

/** What a cut answer had changed by then, for its agent; empty when there was nothing. */
export function doneBefore({ cut, done = [] }: Pick<ChatMessage, 'cut' | 'done'>, t: Say): string {
  if (!cut || done.length === 0) return '';
  const rows = done.slice(0, DONE_SHOWN).map((work) => `- ${work}`);
  const n = done.length - DONE_SHOWN;
  if (n > 0) rows.push(`- ${t('turnReport.more', { n })}`);
  return `${t('chat.doneBefore')}\n${rows.join('\n')}`;
}

/** For an agent whose work was cut off. */
export const CHECK_WHAT_IS_DONE =
  'Check what is already done (files, your previous steps) and continue from where you stopped. ' +
  'Do not redo finished steps.';

/** For a model by key: what it had done by then. Asked to go on, it would do that once more. */
export function stepsBefore({ cut, steps = [] }: Pick<ChatMessage, 'cut' | 'steps'>): string {
  if (!cut || steps.length === 0) return '';
  const rows = steps.map((step) => `- ${step}`);
  const fate =
    cut === 'stopped'
      ? 'The user stopped your work on the message above. Do not redo finished steps.'
      : `Your work on the message above was cut off. ${CHECK_WHAT_IS_DONE}`;
  return `[From the workspace] ${fate} Your steps until then:\n${rows.join('\n')}`;
}

/** For the agent: what the person said on the cards of a cut answer, perhaps too late for it to be heard. */
export function saidBefore({ cut, work }: Pick<ChatMessage, 'cut' | 'work'>): string {
  const words = listOf(work?.items)
    .map(recordOf)
    .filter(({ p }) => p === 1);
  if (!cut || words.length === 0) return '';
  return `[From the workspace] Before that was cut off, the user also said on your cards:\n${words.map(({ text }) => `- ${textOf(text)}`).join('\n')}`;
}

/** A cut answer's note for who is away and can't unfold its steps. */
function cutNote(message: ChatMessage, t: Say, home?: string): string {
  const done = shownWork(message.done ?? [], home);
  return [withCutMark({ ...message, text: '' }, t).trim(), doneBefore({ ...message, done }, t)]
    .filter(Boolean)
    .join('\n\n');
}

/**
 * What stands under an answer for who is away: the workspace's own words on it, as at the desk, and why it was cut. `home` is
 * the chat's project.
 */
export function noteUnder(message: ChatMessage, t: Say, home?: string): string {
  const asides = listOf(recordOf(message.work).items)
    .map(recordOf)
    .filter(({ k }) => k === 'aside')
    .map(({ text }) => `*${textOf(text)}*`);
  return [...asides, cutNote(message, t, home)].filter(Boolean).join('\n\n');
}
