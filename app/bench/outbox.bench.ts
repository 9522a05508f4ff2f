/*
 * Times one submit into a busy lane and one load of a long journal, each beside the bare file
 * work. The submits come first, and the last line they leave in the journal becomes the bare
 * write. The journal is then replaced with 10,000 generated messages, which are loaded again and
 * again.
 */
import {
  closeSync,
  fsyncSync,
  mkdtempSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { journalPath } from '../src/main/services/outbox/records/outbox-journal.ts';
import * as records from '../src/main/services/outbox/records/outbox-record.ts';
import { run as load } from '../src/main/services/outbox/records/outbox-recovery.ts';
import { buildStLine } from '../src/main/services/outbox/records/outbox-states.ts';
import { newRecord } from '../src/main/services/outbox/testing/outbox-fixture.ts';
import { openRun } from '../src/main/services/outbox/testing/outbox-run-fixture.ts';
import { figure, median } from './figure.ts';

const dir = mkdtempSync(join(tmpdir(), 'outbox-bench-'));
const run = await openRun(dir);

// The engine never answers, so the chat's lane stays busy.
run.engine.start = () => new Promise(() => {});
// Takes the lane, so the submits timed below wait behind it.
run.submit('the first message');
const text = 'x'.repeat(500);
const submit = await median(300, () => run.submit(text));
const line = `${readFileSync(journalPath(), 'utf8').trimEnd().split('\n').at(-1)}\n`;
const fd = openSync(join(dir, 'bare'), 'a');
const bare = await median(300, () => {
  writeSync(fd, line);
  fsyncSync(fd);
});
figure('one submit into a busy lane, beside its write and fsync', submit, bare);

/**
 * Each message gets five lines, its `put` and four states, so the journal holds 50,000. They are
 * spread over 50 chats, 200 messages in each.
 */
const lives = Array.from({ length: 10_000 }, (_, seq) => {
  const rec = newRecord({ qid: `q${seq}`, crid: `m${seq}`, seq, text, chatId: `c${seq % 50}` });
  const steps = (['dispatching', 'sent', 'accepted', 'completed'] as const).map((state) =>
    buildStLine(rec, state, { attemptId: `at${seq}`, appTurnId: `t${seq}` }, seq),
  );
  return [{ t: 'put', at: seq, rec }, ...steps].map((entry) => `${JSON.stringify(entry)}\n`).join('');
});
writeFileSync(journalPath(), lives.join(''));
const loaded = await median(9, () => {
  // Drops the records in memory, so that each load begins with none.
  records.reset();
  load();
});
// A load that left messages out would look fast, so the count is checked before the figure is
// printed.
if (records.recCount() !== lives.length) throw new Error('not loaded');
/**
 * The closing newline leaves an empty last piece, which is passed over because `JSON.parse` throws
 * on it.
 */
const read = await median(9, () =>
  readFileSync(journalPath(), 'utf8')
    .split('\n')
    .map((entry) => entry && JSON.parse(entry)),
);
figure('a load of 10,000 messages, beside reading their lines', loaded, read);

closeSync(fd);
rmSync(dir, { recursive: true });
process.exit();
