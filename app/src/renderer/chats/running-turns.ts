import { readStoredRecord, writeStored } from '../base/stored.ts';

const KEY = 'sundrel.providerTurns';

// Which chats of agents by key wait for an answer: the marks that a restart left are of answers it cut off.

const read = () => readStoredRecord(KEY) as Readonly<Record<string, string>>;

export const markRunning = (chatId: string, turnId: string): void =>
  writeStored(KEY, JSON.stringify({ ...read(), [chatId]: turnId }));

/** Answers the turn whose mark it took. With a turn id, a newer turn of the chat keeps its mark. */
export function clearRunning(chatId: string, turnId?: string): string | undefined {
  const { [chatId]: marked, ...others } = read();
  if (!marked || (turnId && marked !== turnId)) return undefined;
  writeStored(KEY, Object.keys(others).length > 0 ? JSON.stringify(others) : null);
  return marked;
}
