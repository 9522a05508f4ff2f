import type { ChatMessage } from '../../shared/chat-records.ts';
import { parseRecord } from '../../shared/values.ts';
import { readStored, readStoredRecord, writeStored } from '../base/stored.ts';
import { runMark } from '../send/follow-up-store.ts';
import { calls } from '../state/calls/index.ts';

const KEY = 'sundrel.providerTurns';
/** Between a turn's id and the run of the workspace in which it began. */
const RUN = '@';

// Which chats of agents by key wait for an answer: the marks that a restart left are of answers it cut off.

const read = () => readStoredRecord(KEY) as Readonly<Record<string, string>>;

export const markRunning = (chatId: string, turnId: string): void =>
  write({ ...read(), [chatId]: `${turnId}${RUN}${runMark()}` });

const WORDS = 'sundrel.providerWords.';

/** What a turn has shown and done so far: nobody else has it until its end, which removes it with `null`. */
export const keepAnswer = (turnId: string, answer: Partial<ChatMessage> | null): void =>
  writeStored(WORDS + turnId, answer && JSON.stringify(answer));

/** The marked turn of a chat, with its answer so far. `isSameRun`: the workspace has not ended since. */
export function markedTurn(chatId: string) {
  const [id = '', run] = read()[chatId]?.split(RUN) ?? [];
  const kept = readStored(WORDS + id) ?? '';
  // An older workspace kept the words alone.
  const answer: Partial<ChatMessage> = parseRecord(kept) ?? { text: kept };
  return id ? { id, answer, isSameRun: run === runMark() } : undefined;
}

/** The chats in which the last end of the workspace cut an answer off. */
export const chatsCutByRestart = (): string[] =>
  Object.entries(read()).flatMap(([chatId, mark]) =>
    mark === RUN || mark.endsWith(`${RUN}${runMark()}`) ? [] : chatId,
  );

/** Whether a restart cut the chat's last answer off, and the person has not gone on with it. */
export function isCutOff(chatId: string): boolean {
  const mark = read()[chatId];
  return mark !== undefined && (mark.startsWith(RUN) || !mark.endsWith(`${RUN}${runMark()}`));
}

/** The person is asked whether the work goes on. Until they answer or write something, the chat counts as cut off. */
export const markAsked = (chatId: string): void => write({ ...read(), [chatId]: `${RUN}${runMark()}` });

/** They went on with something else, and have seen the questions: the next start opens these chats no more. */
export function noteSeen(): void {
  const marks = Object.entries(read());
  if (marks.some(([, mark]) => mark.startsWith(RUN)))
    write(Object.fromEntries(marks.map(([chatId, mark]) => [chatId, mark.startsWith(RUN) ? RUN : mark])));
}

function write(marks: Readonly<Record<string, string>>): void {
  writeStored(KEY, Object.keys(marks).length > 0 ? JSON.stringify(marks) : null);
  calls.refreshProjectChats();
}

/**
 * Answers the turn whose mark it took, or an empty text where the person was asked before. With a turn id, a newer turn of
 * the chat keeps its mark.
 */
export function clearRunning(chatId: string, turnId?: string): string | undefined {
  const { [chatId]: mark, ...others } = read();
  const marked = mark?.split(RUN)[0];
  if (marked === undefined || (turnId && marked !== turnId)) return undefined;
  write(others);
  return marked;
}
