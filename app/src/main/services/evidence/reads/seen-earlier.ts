// What an agent has read in earlier turns of a conversation, as long as it is as it was: it needn't read that again, nor after a
// restart. Its program remembers by conversation, too: a chat whose old one is lost goes on in a new one, which knows nothing.
import { join } from 'node:path';
import { orElse } from '../../../core/attempt.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { userDataDir } from '../../../core/user-data.ts';
import { recordFile, writeInTheEnd } from '../../files/index.ts';
import type { ReadMap } from './agent-read-map.ts';
import type { ReadRecord } from './read-records.ts';

const CONVERSATIONS_MAX = 64;
/** On the disk, which is written at the end of each turn. */
const STORED_MAX = 16;
const STORED_FILES_MAX = 100;

type SeenFiles = ReturnType<ReadMap['seenFiles']>;
interface Stored {
  readonly reads: [string, ReadRecord][];
  readonly searched: string[];
}

const file = recordFile(() => join(userDataDir(), 'seen-files.json'), { damaged: 'replace', mode: 0o600 });
/** By the conversation's name with its program. */
let seen: Map<string, SeenFiles> | undefined;

function stored(): Map<string, SeenFiles> {
  const conversations = Object.entries(file.read()) as [string, Stored][];
  return new Map(
    conversations.map(([id, { reads, searched }]) => [
      id,
      { reads: new Map(reads), searched: new Set(searched) },
    ]),
  );
}
const known = () => (seen ??= orElse(stored, new Map()));

function save(): void {
  const conversations = [...known()].slice(-STORED_MAX).map(([id, { reads, searched }]) => {
    const last = [...reads].slice(-STORED_FILES_MAX);
    return [id, { reads: last, searched: last.flatMap(([real]) => (searched.has(real) ? real : [])) }];
  });
  writeInTheEnd('[evidence] seen files are not noted', () => file.write(Object.fromEntries(conversations)));
}

export function keepSeen(conversation: string, readMap: ReadMap): void {
  known().delete(conversation);
  dropOldest(known().set(conversation, readMap.seenFiles()), CONVERSATIONS_MAX);
  save();
}

export function recallSeen(conversation: string, readMap: ReadMap): void {
  const earlier = known().get(conversation);
  if (earlier) readMap.recallFiles(earlier);
}

/** Its program has cut its memory down, or deletes it. */
export function forgetSeen(conversation: string): void {
  if (known().delete(conversation)) save();
}
