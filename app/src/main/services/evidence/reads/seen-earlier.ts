// What an agent has read in earlier turns of its chat, as long as it is as it was: it needn't read that again, nor after a
// restart.
import { join } from 'node:path';
import { attempt, orElse } from '../../../core/attempt.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { recordFile } from '../../files/index.ts';
import type { ReadMap } from './agent-read-map.ts';
import type { ReadRecord } from './read-records.ts';

const CHATS_MAX = 64;
/** On the disk, which is written at the end of each turn. */
const STORED_CHATS_MAX = 16;
const STORED_FILES_MAX = 100;
/** These go on with all that their tools have told them. A chat model gets only the words of earlier turns. */
const REMEMBERS_FILES = ['claude', 'codex'];

type SeenFiles = ReturnType<ReadMap['seenFiles']>;
interface Stored {
  readonly reads: [string, ReadRecord][];
  readonly searched: string[];
}

const file = recordFile(() => join(userDataDir(), 'seen-files.json'), { damaged: 'replace', mode: 0o600 });
/** By chat. What its agent's memory lost in a compaction is in none. */
let seen: Map<string, SeenFiles> | undefined;

function stored(): Map<string, SeenFiles> {
  const chats = Object.entries(file.read()) as [string, Stored][];
  return new Map(
    chats.map(([id, { reads, searched }]) => [id, { reads: new Map(reads), searched: new Set(searched) }]),
  );
}
const known = () => (seen ??= orElse(stored, new Map()));

function save(): void {
  const chats = [...known()].slice(-STORED_CHATS_MAX).map(([id, { reads, searched }]) => {
    const last = [...reads].slice(-STORED_FILES_MAX);
    return [id, { reads: last, searched: last.flatMap(([real]) => (searched.has(real) ? real : [])) }];
  });
  attempt('[evidence] seen files are not noted', () => file.write(Object.fromEntries(chats)));
}

export function keepSeen(chatId: string, agent: string, readMap: ReadMap | undefined): void {
  if (!readMap || !REMEMBERS_FILES.includes(agent)) return;
  known().delete(chatId);
  dropOldest(known().set(chatId, readMap.seenFiles()), CHATS_MAX);
  save();
}

export function recallSeen(chatId: string, agent: string, readMap: ReadMap | undefined): void {
  const earlier = REMEMBERS_FILES.includes(agent) && known().get(chatId);
  if (earlier) readMap?.recallFiles(earlier);
}

export function forgetSeen(chatId: string): void {
  if (known().delete(chatId)) save();
}
