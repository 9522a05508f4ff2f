import { headOf } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';
import type { HistoryEntry } from '../state/windows.ts';

const PROVIDER_SUMMARY_MAX = 4000;
const LINE_MAX = 700;
const CUT = '\n…\n';

const tail = (text: string, length: number): string => text.slice(-length).replace(/^[\uDC00-\uDFFF]/, '');

/** One message in short; nothing for an empty one. */
function providerSummaryText({ role, content }: Pick<HistoryEntry, 'role' | 'content'>): string {
  const text = headOf(content.replace(/\s+/g, ' ').trim(), LINE_MAX);
  return text && `${t(role === 'assistant' ? 'compact.contextAgent' : 'compact.contextUser')}: ${text}`;
}

/** Keeps the oldest and the newest part: the first facts of a long chat survive many folds. */
export function limitProviderSummary(text: string): string {
  if (text.length <= PROVIDER_SUMMARY_MAX) return text;
  const room = PROVIDER_SUMMARY_MAX - CUT.length;
  return headOf(text, Math.ceil(room / 2)) + CUT + tail(text, Math.floor(room / 2));
}

export const mergeProviderSummary = (current: string, messages: readonly HistoryEntry[]): string =>
  limitProviderSummary([current.trim(), ...messages.map(providerSummaryText)].filter(Boolean).join('\n'));

/** The summary in the form in which it is sent: a first question and its answer. */
export const providerSummaryPair = (summary: string): HistoryEntry[] => [
  { role: 'user', content: `${t('compact.contextPrefix')}\n${summary}`, _contextSummary: true },
  { role: 'assistant', content: t('compact.contextAccepted'), _contextSummary: true },
];

/** How many messages of the chat the summary covers once these are folded into it. */
export function providerSummaryThrough(through: number | undefined, folded: readonly HistoryEntry[]): number {
  const known = Number.isSafeInteger(through) && (through as number) >= 0 ? (through as number) : 0;
  return folded.reduce((most, { _chatIndex = -1 }) => Math.max(most, _chatIndex + 1), known);
}
