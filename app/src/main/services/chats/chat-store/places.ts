import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { mkdirsDurable } from '../../files/index.ts';

let userDataDir = (): string => {
  throw new Error('The chat store has no folder yet');
};
const madeHere = new Set<string>();

export function setUserDataDir(getter: () => string): void {
  userDataDir = getter;
}

// Only joins names: the callers have checked the ids.
export const chatsRoot = (): string => join(userDataDir(), 'chats');
export const agentDir = (agent: string): string => join(chatsRoot(), agent);
export const indexPath = (agent: string): string => join(agentDir(agent), 'index.json');
export const journalPath = (agent: string, chatId: string): string =>
  join(agentDir(agent), `${chatId}.jsonl`);
export const attDir = (agent: string, chatId: string): string => join(agentDir(agent), 'att', chatId);

export function ensureAgentDir(agent: string): void {
  const dir = agentDir(agent);
  // Once a run even for a folder that is there: it may be left from a start that died before it was fixed on disk.
  if (madeHere.has(dir) && existsSync(dir)) return;
  mkdirsDurable(dir, 0o700);
  madeHere.add(dir);
}
