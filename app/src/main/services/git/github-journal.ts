// Every sign-in, sign-out and silent loss of the sign-in, for the person to read. Nothing depends on its being written.
import { chmodSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { GithubJournalEntry } from '../../../shared/channels/git.ts';
import { parseRecord, textOf } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { userDataDir } from '../../core/user-data.ts';
import { appendLogLine } from '../files/log-line.ts';

/**
 * How many entries readJournal gives when the caller names no number.
 */
const JOURNAL_TAIL = 50;
const EVENTS = ['login', 'logout', 'missing'] as const;

const journalFile = () => join(userDataDir(), 'github-journal.jsonl');

export function appendJournal(event: GithubJournalEntry['event'], login: string): void {
  attempt('[github] journal', () => {
    appendLogLine(journalFile(), JSON.stringify({ ts: new Date().toISOString(), event, login }));
    // Runs after the append, since the first append may have just made the file; from then on only
    // its owner can read or write it.
    chmodSync(journalFile(), 0o600);
  });
}

/** The newest first. */
export function readJournal(limit = JOURNAL_TAIL): GithubJournalEntry[] {
  const lines = orElse(() => readFileSync(journalFile(), 'utf8'), '').split('\n');
  const entries = lines.flatMap((line) => {
    // A line cut short by a crash parses to nothing, becomes an empty record, matches none of
    // EVENTS and drops out, so one bad line doesn't cost the rest.
    const entry = parseRecord(line) ?? {};
    const event = EVENTS.find((word) => word === entry.event);
    return event ? [{ ts: textOf(entry.ts), event, login: textOf(entry.login) }] : [];
  });
  // Counted after the bad lines are gone. The limit has to be 1 or more, because slice(-0) would
  // take the whole list.
  return entries.slice(-limit).reverse();
}
