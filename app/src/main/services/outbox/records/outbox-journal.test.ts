/*
 * Checks the outbox journal against real files in a temporary home: what is written comes back in
 * order, torn tails are mended, and failures are reported as damage. Each test spoils the file or
 * makes disk calls fail, then reads or writes again and looks at the bytes and at `home.damaged`.
 * A crash's usual traces must not count as damage, while an unreadable file or a failed repair
 * must.
 */
import fs, {
  appendFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { StLine } from '../outbox-types.ts';
import { type Home, openHome } from '../testing/outbox-fixture.ts';
import { journalPath, readRaw, rewriteJournal, saveEvidence, spoolDir, writeLine } from './outbox-journal.ts';

let home: Home;
beforeEach(() => {
  home = openHome();
});
afterEach(() => home.remove());

const line = (qid: string): StLine => ({ t: 'st', at: 1, qid, s: 'sent' });
const text = (qid: string): string => `${JSON.stringify(line(qid))}\n`;

/** The disk refuses these calls while `work` runs. */
function whileFailing(calls: readonly ('fsyncSync' | 'ftruncateSync')[], work: () => void): void {
  const { fsyncSync, ftruncateSync } = fs;
  for (const call of calls) {
    fs[call] = () => {
      throw new Error('EIO');
    };
  }
  // Named imports of `node:fs` see the replaced functions only after this sync. The second one in
  // `finally` is needed as well, or later tests would keep the failing calls.
  syncBuiltinESMExports();
  try {
    work();
  } finally {
    Object.assign(fs, { fsyncSync, ftruncateSync });
    syncBuiltinESMExports();
  }
}

test('lines reach a private journal and come back in order', () => {
  expect(readRaw()).toEqual({ raw: '', readFailed: false });
  writeLine(line('q1'));
  writeLine(line('q2'));
  expect(readRaw()).toEqual({ raw: text('q1') + text('q2'), readFailed: false });
  // The mask drops the file type bits and leaves the permissions: 0o600 is read and write for the
  // owner alone.
  expect(statSync(journalPath()).mode & 0o777).toBe(0o600);
  expect(statSync(spoolDir()).mode & 0o777).toBe(0o700);
  expect(home.damaged).toBe(false);
});

// The first tail is complete JSON, so it is kept and gets its line feed. The second lacks the last
// of the two bytes of "щ" and is cut away.
test.each([
  ['a whole line without its line feed', text('q2').trimEnd(), text('q1') + text('q2')],
  ['a line cut inside a character', Buffer.from('{"t":"st","qid":"щ').subarray(0, -1), text('q1')],
])('a crash left %s', (_, tail, mended) => {
  writeLine(line('q1'));
  appendFileSync(journalPath(), tail);
  expect(readRaw().raw).toBe(mended);
  // Reading mends the file itself, so the next line is not glued to the tail.
  expect(readFileSync(journalPath(), 'utf8')).toBe(mended);
  expect(home.damaged).toBe(false);
});

test('a journal that is one cut line becomes empty and takes lines again', () => {
  mkdirSync(join(home.dir, 'outbox'));
  writeFileSync(journalPath(), '{"t":"pu');
  expect(readRaw().raw).toBe('');
  writeLine(line('q1'));
  expect(readRaw().raw).toBe(text('q1'));
});

test('an unreadable journal is damage, not an empty one', () => {
  // A folder in the journal's place makes the read fail with an error other than a missing file.
  mkdirSync(journalPath(), { recursive: true });
  expect(readRaw()).toEqual({ raw: '', readFailed: true });
  expect(home.damaged).toBe(true);
});

test('a line after a tail that could not be cut off is not lost with it', () => {
  writeLine(line('q1'));
  appendFileSync(journalPath(), '{"t":"pu');
  whileFailing(['ftruncateSync'], () => expect(readRaw().raw).toBe(`${text('q1')}{"t":"pu`));
  expect(home.damaged).toBe(true);
  writeLine(line('q2'));
  // If q2 were appended straight to the torn tail, no element of the split would equal it.
  expect(readFileSync(journalPath(), 'utf8').split('\n')).toContain(text('q2').trimEnd());
});

test('a refused line whose rollback is not confirmed is damage and still refused', () => {
  writeLine(line('q1'));
  // The failing sync refuses the line, and the failing truncation then leaves its rollback
  // unconfirmed.
  whileFailing(['fsyncSync', 'ftruncateSync'], () => expect(() => writeLine(line('q2'))).toThrow('EIO'));
  expect(home.damaged).toBe(true);
});

test('folders that could not be made are made by the next line', () => {
  whileFailing(['fsyncSync'], () => expect(() => writeLine(line('q1'))).toThrow('EIO'));
  // The folder goes after a failed write, so a `writeLine` that took it for made would fail on the
  // next line.
  rmSync(join(home.dir, 'outbox'), { recursive: true, force: true });
  writeLine(line('q1'));
  expect(existsSync(journalPath())).toBe(true);
  expect(home.damaged).toBe(false);
});

test('a damaged journal is kept as evidence and written anew from its good lines', () => {
  writeLine(line('q1'));
  const damaged = `${text('q1')}garbage\n${text('q2')}`;
  writeFileSync(journalPath(), damaged);
  // The copy has to come before the rewrite, which replaces the damaged content. The rewrite takes
  // lines without their line feeds.
  saveEvidence('run7');
  rewriteJournal([text('q1').trimEnd(), text('q2').trimEnd()]);
  writeLine(line('q3'));
  expect(readRaw().raw).toBe(text('q1') + text('q2') + text('q3'));
  expect(readFileSync(`${journalPath()}.corrupt-run7`, 'utf8')).toBe(damaged);
});
