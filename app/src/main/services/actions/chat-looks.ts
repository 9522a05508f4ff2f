// What the agent of a chat has seen of lists and documents, also in earlier answers and before a restart: it goes by the rows that
// it remembers.
import { join } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { redactSecrets } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import { recordFile, writeInTheEnd } from '../files/index.ts';

export interface Looks {
  /** Its commands, and when each took its copy of the project. */
  readonly lines: { readonly line: string; readonly at: number }[];
  /** How it has left them, and when. */
  readonly left: Map<string, { readonly revision: string; readonly at: number }>;
  /** The changes of others that it has heard of. */
  readonly told: Set<string>;
}

const CHATS_MAX = 50;
const LINES_MAX = 200;
/** On the disk, which is written after each command. */
const STORED = { chats: 16, lines: 30, chars: 2000, files: 100 };

const file = recordFile(() => join(userDataDir(), 'chat-looks.json'), { damaged: 'replace', mode: 0o600 });
let chats: Map<string, Looks> | undefined;

export const noLooks = (): Looks => ({ lines: [], left: new Map(), told: new Set() });

interface StoredLooks extends Pick<Looks, 'lines'> {
  readonly left: [string, { revision: string; at: number }][];
}

function stored(): Map<string, Looks> {
  const known = Object.entries(file.read()) as [string, StoredLooks][];
  return new Map(
    known.map(([chat, { lines, left }]) => [chat, { ...noLooks(), lines, left: new Map(left) }]),
  );
}
const known = (): Map<string, Looks> => (chats ??= orElse(stored, new Map()));

function save(): void {
  // Most turns run no command, and would push out those that have.
  const used = [...known()].filter(([, { lines, left }]) => lines.length + left.size > 0);
  const last = used.slice(-STORED.chats).map(([chat, { lines, left }]) => [
    chat,
    {
      lines: lines
        .slice(-STORED.lines)
        .map(({ line, at }) => ({ line: redactSecrets(line).slice(0, STORED.chars), at })),
      left: [...left].slice(-STORED.files),
    },
  ]);
  writeInTheEnd('[actions] looks are not noted', () => file.write(Object.fromEntries(last)));
}

export function looksIn(chatId: string, agent: string, project: string): Looks {
  const key = `${chatId} ${agent} ${project}`;
  const looks = known().get(key) ?? noLooks();
  known().delete(key);
  known().set(key, looks);
  dropOldest(known(), CHATS_MAX);
  return looks;
}

/** After each command. `written`: what the answer has written so far. */
export function noteLook(
  { lines, left }: Looks,
  line: string,
  at: number,
  written: ReadonlyMap<string, string>,
): void {
  lines.push({ line, at });
  if (lines.length > LINES_MAX) lines.shift();
  for (const [path, revision] of written)
    if (left.get(path)?.revision !== revision) left.set(path, { revision, at: Date.now() });
  save();
}

export function forgetLooks(chatId: string): void {
  const own = [...known().keys()].filter((key) => key.startsWith(`${chatId} `));
  for (const key of own) known().delete(key);
  if (own.length > 0) save();
}
