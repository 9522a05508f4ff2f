// The states in which agents and programs have left what people type into, by their digests. Without one, nobody can tell what
// somebody has done in the file since, but nothing else is lost.
import { mkdirSync, renameSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../../core/attempt.ts';
import { namesIn } from '../../core/look-up.ts';
import { isThere } from '../../core/safe/index.ts';
import { readFileSync } from '../../core/safe/patient-fs.ts';
import { userDataDir } from '../../core/user-data.ts';
import { statesInUse } from './agents-left.ts';

const FILES_MAX = 5_000;
const MAX_BYTES = 512 * 1024 * 1024;
/** No state has this name, so one that was left here goes with the next that are pruned. */
const DRAFT = 'draft';

const folder = () => join(userDataDir(), 'left-states');
/** An agent may still mend what its command has undone. */
const held = new Set<string>();

/** Nothing where it is no longer kept. */
export function keptState(state: string): string | undefined {
  const path = join(folder(), state);
  return state && isThere(path) ? path : undefined;
}

export const holdState = (state: string): unknown => held.add(state);

/** `from`: the text, or where the bytes of a document are. */
export function keepState(state: string, from: { readonly text: string } | { readonly at: string }): void {
  attempt('[actions] how a file was left is not kept', () => {
    const path = join(folder(), state);
    const now = new Date();
    if (isThere(path)) return utimesSync(path, now, now);
    mkdirSync(folder(), { recursive: true, mode: 0o700 });
    // A full disk takes only a part. What is missing there would pass for the person's words.
    const draft = join(folder(), DRAFT);
    writeFileSync(draft, 'text' in from ? from.text : readFileSync(from.at), { mode: 0o600 });
    return renameSync(draft, path);
  });
}

/** Those with which no file is compared any more go first, then the oldest. */
export function pruneStates(): void {
  const inUse = statesInUse();
  const kept = namesIn(folder()).flatMap((name) => {
    const path = join(folder(), name);
    if (inUse.has(name) || held.has(name)) return { path, ...statSync(path) };
    rmSync(path, { force: true });
    return [];
  });
  let bytes = 0;
  for (const [at, { path, size }] of kept.sort((one, other) => other.mtimeMs - one.mtimeMs).entries()) {
    bytes += size;
    if (at >= FILES_MAX || bytes > MAX_BYTES) rmSync(path, { force: true });
  }
}
