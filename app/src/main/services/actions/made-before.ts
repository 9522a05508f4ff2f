// What an agent has made for a message stays its own while nobody has written since: also when a restart or an error has cut its
// work off, and it goes on.
import { join } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile, writeInTheEnd } from '../files/index.ts';
import type { OwnFiles } from './file-access.ts';

const MESSAGES_MAX = 16;
const FILES_MAX = 500;

const file = recordFile(() => join(userDataDir(), 'made-files.json'), { damaged: 'replace', mode: 0o600 });
let byMessage: Map<string, [path: string, revision: string][]> | undefined;
const known = (): NonNullable<typeof byMessage> =>
  (byMessage ??= orElse(() => new Map(Object.entries(file.read()) as never), new Map()));

const save = () =>
  writeInTheEnd('[actions] made files are not noted', () => file.write(Object.fromEntries(known())));

/** At the end of each turn. */
export function keepMade(messageRef: string, made: OwnFiles): void {
  if (made.size === 0 && !known().delete(messageRef)) return;
  if (made.size > 0) dropOldest(known().set(messageRef, [...made].slice(-FILES_MAX)), MESSAGES_MAX);
  save();
}

export function recallMade(messageRef: string, made: OwnFiles): void {
  for (const [path, revision] of known().get(messageRef) ?? []) made.set(path, revision);
}

export function forgetMade(messageRefs: readonly string[]): void {
  if (messageRefs.filter((ref) => known().delete(ref)).length > 0) save();
}
